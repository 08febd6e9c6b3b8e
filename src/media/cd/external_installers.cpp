/*
 * Reads and writes the extra programs that an installer runs, as a numbered list in a
 * configuration. The list passes each entry its position as number, and the entry takes its key
 * names for loading and for saving from one set built from that number, so that both directions
 * always agree. The list and the parameters of each entry have a Count attribute of their own.
 * Saving the list replaces the whole stored branch.
 */
#include "media/cd/external_installers.h"

namespace
{
const QString listKey = u"INSTALL\\ExtInstaller"_s;
const QString countName = u"Count"_s;

// The settings of one installer, below its key.
struct Keys {
    // Number 2 gives INSTALL\ExtInstaller\Install2, and its first parameter lies at
    // INSTALL\ExtInstaller\Install2\Params\Param0.
    explicit Keys(int number) : key(listKey + u"\\Install"_s + QString::number(number)) {}

    QString Param(int index) const { return params + u"\\Param"_s + QString::number(index); }

    // Must stay the first member: those below are initialised from it in the order of their
    // declaration.
    QString key;
    QString params = key + u"\\Params"_s;
    QString name = key + u"\\InstName"_s;
    Setting<FilePath> program = Setting<FilePath>{u"InstallExe"_s}.Of(key);
    Setting<QString> explorer = Setting<QString>{u"NeedIEVer"_s, u"4.0"_s}.Of(key);
    Setting<QString> dotNet = Setting<QString>{u"NeedDotNetVer"_s}.Of(key);
    Setting<QString> java = Setting<QString>{u"NeedJavaVer"_s}.Of(key);
    Setting<QString> system = Setting<QString>{u"NeedBSVer"_s, u"Win98"_s}.Of(key);
    Setting<bool> admin = Setting<bool>{u"NeedAdmin"_s, false}.Of(key);
    Setting<bool> reboot = Setting<bool>{u"NeedReboot"_s, false}.Of(key);
    Setting<bool> copyToTemp = Setting<bool>{u"CopyInstToTemp"_s, false}.Of(key);
    Setting<bool> noSkip = Setting<bool>{u"NoSkip"_s, true}.Of(key);
};
} // namespace

int TVakExtInstall::AddParam(const Param &param)
{
    m_params << param;
    return ParamCount() - 1;
}

bool TVakExtInstall::GetParam(int index, Param &param) const
{
    if (index < 0 || index >= ParamCount())
        return false;
    param = m_params[index];
    return true;
}

bool TVakExtInstall::LoadFromConfig(TVakConfig &config, int number)
{
    // Comes before the check of the key, so that a second load does not append to the parameters
    // of the first.
    ClearParams();
    const Keys keys(number);
    if (!config.KeyExists(keys.key))
        return false;
    config.ReadMultiSprache(keys.name, InstName);
    NeedIEVer = config.Read(keys.explorer);
    NeedDotNetVer = config.Read(keys.dotNet);
    NeedJavaVer = config.Read(keys.java);
    NeedAdmin = config.Read(keys.admin);
    NeedReboot = config.Read(keys.reboot);
    CopyInstToTemp = config.Read(keys.copyToTemp);
    NoSkip = config.Read(keys.noSkip);
    NeedBSVer = config.Read(keys.system);
    InstallExe = config.Read(keys.program);
    // The same key as for the line above, but read as plain text. SaveToConfig writes InstallExe
    // and leaves this one out.
    StoredInstallExe = config.ReadString(keys.program.key);
    const int count = config.ReadIntegerAttribute(keys.params, countName, 0);
    for (int i = 0; i < count; ++i) {
        const auto attribute = [&](const QString &name) { return config.ReadAttribute(keys.Param(i), name); };
        // A parameter without a value is dropped, and the later ones move up: of three with an
        // empty Param1, two remain with the indices 0 and 1, and are saved as Param0 and Param1.
        if (const QString value = attribute(u"Value"_s); !value.isEmpty())
            AddParam({value, attribute(u"Variable"_s), attribute(u"PostValue"_s), attribute(u"Condition"_s)});
    }
    return true;
}

void TVakExtInstall::SaveToConfig(TVakConfig &config, int number) const
{
    const Keys keys(number);
    ConfigCache cache(config);
    config.Write(keys.explorer, NeedIEVer);
    config.Write(keys.dotNet, NeedDotNetVer);
    config.Write(keys.java, NeedJavaVer);
    config.Write(keys.admin, NeedAdmin);
    config.Write(keys.reboot, NeedReboot);
    config.Write(keys.copyToTemp, CopyInstToTemp);
    config.Write(keys.noSkip, NoSkip);
    config.Write(keys.system, NeedBSVer);
    config.Write(keys.program, InstallExe);
    config.WriteMultiSprache(keys.name, InstName);
    config.WriteIntegerAttribute(keys.params, countName, ParamCount());
    for (int i = 0; i < ParamCount(); ++i) {
        const Param &param = m_params[i];
        config.WriteAttribute(keys.Param(i), u"Value"_s, param.value);
        config.WriteAttribute(keys.Param(i), u"Variable"_s, param.variable);
        config.WriteAttribute(keys.Param(i), u"PostValue"_s, param.postValue);
        config.WriteAttribute(keys.Param(i), u"Condition"_s, param.condition);
    }
    cache.Finish();
}

void TVakExtInstList::Delete(int index)
{
    if (Items(index))
        m_entries.erase(m_entries.begin() + index);
}

// The pointer leads into the vector, so Add, Delete, Clear and LoadFromConfig can make it invalid.
TVakExtInstall *TVakExtInstList::Items(int index)
{
    return index >= 0 && index < Count() ? &m_entries[index] : nullptr;
}

void TVakExtInstList::LoadFromConfig(TVakConfig &config)
{
    Clear();
    const int count = config.ReadIntegerAttribute(listKey, countName, 0);
    // An entry whose key is missing stays in the list with its defaults, so that the position
    // remains the stored number.
    for (int i = 0; i < count; ++i)
        m_entries.emplace_back().LoadFromConfig(config, i);
}

void TVakExtInstList::SaveToConfig(TVakConfig &config) const
{
    ConfigCache cache(config);
    // Without this, a list that shrank from three entries to two would leave Install2 behind.
    config.DeleteKey(listKey);
    for (int i = 0; i < Count(); ++i)
        m_entries[i].SaveToConfig(config, i);
    config.WriteIntegerAttribute(listKey, countName, Count());
    cache.Finish();
}
