/*
 * Loads, saves and shows two print settings that consist of many stored values. The form style
 * keeps a list of boxes, whose line widths are read and written through one shared table of keys.
 * The plug-in setting is a small config of its own, copied out of and into the subtree below the
 * property's key. What the plug-in setting means is known to the plug-in code alone, so showing,
 * editing and applying it go through the filter wrapper and do nothing where there is none.
 */
#include "print/special_properties.h"

#include "base/translation.h"
#include "db/plugin_filter.h"

namespace
{
// Ties a key to the member it fills. Loading and saving run over the same entries, so they cannot
// drift apart, and a further line needs one more entry.
struct BoxLine {
    QLatin1StringView key;
    int TPrintPropertyFormularFieldElement::*width;
};
constexpr BoxLine boxLines[] = {{"\\LineLeft\\Size"_L1, &TPrintPropertyFormularFieldElement::LineLeft},
                                {"\\LineRight\\Size"_L1, &TPrintPropertyFormularFieldElement::LineRight},
                                {"\\LineTop\\Size"_L1, &TPrintPropertyFormularFieldElement::LineTop},
                                {"\\LineBottom\\Size"_L1, &TPrintPropertyFormularFieldElement::LineBottom}};
} // namespace

void TPrintPropertyFormularFieldStyle::LoadFromConfig(TVakConfig &config, const QString &key)
{
    // Without this the stored boxes would be added to the one that a new property already has.
    Fields.clear();
    for (const QString &name : config.ReadSubKeys(key + "\\Fields"_L1)) {
        TPrintPropertyFormularFieldElement &field = Fields.emplace_back();
        // The fallback is the member's own initial value, so a missing key leaves LineTop at 0 and
        // the other lines at 1.
        for (const BoxLine &line : boxLines)
            field.*line.width = config.ReadInteger(key + "\\Fields\\"_L1 + name + line.key, field.*line.width);
    }
    // Keeps the rule that there is at least one box, also for a configuration that has none
    // stored.
    if (Fields.empty())
        Fields.emplace_back();
    Width = config.ReadFloat(key + "\\Width"_L1, DefaultWidth);
    Height = config.ReadFloat(key + "\\Height"_L1, DefaultHeight);
}

void TPrintPropertyFormularFieldStyle::SaveToConfig(TVakConfig &config, const QString &key) const
{
    // The names count from 1, so the first box is stored under "No1". Loading takes the names as
    // it finds them and does not depend on this pattern.
    for (size_t i = 0; i < Fields.size(); ++i) {
        for (const BoxLine &line : boxLines)
            config.WriteInteger(key + "\\Fields\\No"_L1 + QString::number(i + 1) + line.key, Fields[i].*line.width);
    }
    config.WriteFloat(key + "\\Width"_L1, Width);
    config.WriteFloat(key + "\\Height"_L1, Height);
}

QString TPrintPropertyFormularFieldStyle::GetDisplayText() const
{
    // Draws the boxes as text: three of them give " |_|_|_|" after the caption.
    return TranslateText(u"!!Format:"_s) + " |"_L1 + u"_|"_s.repeated(qsizetype(Fields.size()));
}

void TPrintPropertyPlugin::BeforePrint(const QString &data)
{
    if (TPluginApiWrapper *plugins = GetFilterWrapper())
        plugins->TransferProperty(Name, Settings, data, TPluginApiWrapper::tdBeforePrint);
}

void TPrintPropertyPlugin::AfterPrint(const QString &data)
{
    if (TPluginApiWrapper *plugins = GetFilterWrapper())
        plugins->TransferProperty(Name, Settings, data, TPluginApiWrapper::tdAfterPrint);
}

bool TPrintPropertyPlugin::IsEqual(const TPrintProperty &other) const
{
    const TVakMemoryConfig &settings = Same(other).Settings;
    // The keys are compared first, in their order. A key on one side alone is thus found there,
    // and the texts need to be compared in one direction only.
    return Settings.GetKeys() == settings.GetKeys() && std::ranges::all_of(Settings.GetKeys(), [&](const QString &key) {
               return Settings.ReadString(key) == settings.ReadString(key);
           });
}

void TPrintPropertyPlugin::LoadFromConfig(TVakConfig &config, const QString &key)
{
    Settings.Clear();
    for (const QString &path : config.ReadSubKeysRecursive(key)) {
        // Levels of the tree that only hold further keys have no text and are skipped. An empty
        // text is therefore the same as a missing one.
        if (const QString text = config.ReadString(key + u'\\' + path); !text.isEmpty())
            Settings.WriteString(path, text);
    }
}

void TPrintPropertyPlugin::SaveToConfig(TVakConfig &config, const QString &key) const
{
    ConfigCache cache(config);
    // Has to come before the writing, as it clears the whole subtree; that way keys dropped from
    // Settings vanish from the config too.
    config.DeleteSubKeys(key);
    for (const QString &path : Settings.GetKeys()) {
        if (const QString text = Settings.ReadString(path); !text.isEmpty())
            config.WriteString(key + u'\\' + path, text);
    }
    cache.Finish();
}

QString TPrintPropertyPlugin::GetDisplayText() const
{
    TPluginApiWrapper *plugins = GetFilterWrapper();
    return plugins ? plugins->GetPropertyText(Name, Settings) : QString();
}

bool TPrintPropertyPlugin::DoEdit(QPoint screenPoint)
{
    TPluginApiWrapper *plugins = GetFilterWrapper();
    // The plug-in gets Settings itself to work on. Just the answer 1 counts as edited.
    return plugins && plugins->EditProperty(screenPoint.x(), screenPoint.y(), Name, Settings) == 1;
}
