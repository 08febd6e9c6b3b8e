#include "catalogprint/single_layout.h"

#include "catalogprint/parts_list_data.h"
#include "db/catalogue_db.h"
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

QString GetRunValue(const TPrintDataObjectBase &data, const QString &function, bool placeholder)
{
    if (function == "Page"_L1)
        return placeholder ? u"1000"_s : data.GetPageNumberText(data.GetActPage());
    if (function == "AllPages"_L1)
        return placeholder ? u"1000"_s : data.GetPageCountText(data.GetActPage());
    if (function == "CD_Kennung"_L1 || function == "CD_KennungLang"_L1)
        return data.GetDbs().GetConfig().GetKennung(function == "CD_KennungLang"_L1);
    return GetDateFunctionValue(function);
}
