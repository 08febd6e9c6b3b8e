#include "catalogprint/single_layout.h"

#include "print/whole_subtree.h"

void SinglePrintLayout::CreateProperties()
{
    TPrintConfigBase::CreateProperties();
    DisableProperties({Font, PageSize, Duplex});
    Font->PrintFont = {.Size = 8, .Name = GetDefaultTextFontName(), .UseSystemFont = true};
    PageSize->PageSize.SetPageType(TPageSizeValue::PrinterDefault);
    ResetDefaults();
}

void SinglePrintLayout::ResetDefaults()
{
    FreeChildren();
    QuerDruck->Value = true;
    POffset->Offset = {};
}

void SinglePrintLayout::LoadFromConfig(TVakConfig &config, const QString &path)
{
    ResetDefaults();
    if (config.KeyExists(path)) // else portrait format would be read, which is not written
        TPrintConfigBase::LoadFromConfig(config, path);
}

void SinglePrintLayout::LoadStored(TVakConfig &config)
{
    SetConfig(config);
    LoadFromConfig(config, GetConfigKey());
}

void SinglePrintLayout::SaveStored(TVakConfig &config) const
{
    SavePrintTree(*this, config, GetConfigKey());
}
