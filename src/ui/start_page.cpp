#include "ui/start_page.h"

#include "db/record_filter.h"

void TFormDetailStartFormBase::GetSelectedNode(QString &node, QString &version)
{
    const Target target = GetSelectedTarget();
    node = target.node;
    version = target.version;
}

void TFormDetailStartFormBase::GetSelectedModule(QString &module, QString &version)
{
    module.clear();
    version.clear();
}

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
