/*
 * Gives the start pages their common ground: setting up the filter in the configuration, and
 * passing events on to handlers, which may be unset.
 */
#include "ui/start_page.h"

#include "db/record_filter.h"

void TFormDetailStartFormBase::FillFilter(TVakFilter &filter)
{
    filter.ApplyPresetState(&GetConfig(), true, false);
}

void TFormDetailStartFormBase::ApplyStartFilter()
{
    TVakFilter filter;
    filter.LoadFromConfig(GetConfig(), nullptr);
    FillFilter(filter);
    filter.SaveStateToConfig(GetConfig());
    // Comes after saving, so that whoever reads the configuration on this call finds the new
    // filter.
    GetDbs().NotifyFilterChanged();
}

void TFormDetailStartFormBase::DoSelectionChange()
{
    if (OnSelectionChange)
        OnSelectionChange(*this);
}

void TFormDetailStartFormBase::DoStart()
{
    if (OnStart)
        OnStart(*this);
}

void TFormDetailStartFormBase::DoShowPicture(const TPicture &picture)
{
    if (OnPicture)
        OnPicture(*this, picture);
}

#include "moc_start_page.cpp"
