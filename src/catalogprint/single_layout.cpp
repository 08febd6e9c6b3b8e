/*
 * Keeps a single print layout in the configuration and guards it against overwriting the changes
 * of others. LoadStored remembers the raw stored values next to the layout it reads, and
 * SaveUnlessChanged writes only if they are still the same.
 */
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
    // Loading again must not add to the sections of the previous load, so the children are freed
    // first.
    ResetDefaults();
    if (config.KeyExists(path)) // else portrait format would be read, which is not written
        TPrintConfigBase::LoadFromConfig(config, path);
}

void SinglePrintLayout::LoadStored(TVakConfig &config)
{
    SetConfig(config);
    const ConfigCache latest(config); // also what others have saved in the last seconds
    m_loaded = ReadStoredValues(config);
    LoadFromConfig(config, GetConfigKey());
}

QStringList SinglePrintLayout::ReadStoredValues(TVakConfig &config) const
{
    // Keys and values alternate in one flat list, so an added, removed or altered value makes the
    // lists differ.
    QStringList values;
    for (const QString &key : config.ReadSubKeysRecursive(GetConfigKey())) {
        int type;
        QString value;
        if (config.ReadRawData(GetConfigKey() + u'\\' + key, type, value))
            values << key << value;
    }
    return values;
}

bool SinglePrintLayout::SaveUnlessChanged(TVakConfig &config) const
{
    // Taken before the comparison and held until the return, so that check and saving belong
    // together.
    const auto turn = HoldPrintSettings(config);
    ConfigCache latest(config);
    if (ReadStoredValues(config) != m_loaded)
        return false;
    SaveStored(config);
    latest.Finish();
    return true;
}

void SinglePrintLayout::SaveStored(TVakConfig &config) const
{
    SavePrintTree(*this, config, GetConfigKey());
}
