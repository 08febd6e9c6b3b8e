#include "base/registry.h"

#include "base/file_system.h"
#include "base/path_map.h"

namespace
{
QString WithoutRoot(const QString &key)
{
    return key.startsWith(u'\\') ? key.mid(1) : key;
}

std::optional<RegistryStore::Value> ReadValue(RegRoot root, const QString &key, const QString &name)
{
    return RegistryStore::Instance().Read(root, WithoutRoot(key), name);
}

std::optional<QString> ReadText(RegRoot root, const QString &key, const QString &name)
{
    const auto value = ReadValue(root, key, name);
    return value && value->typeId() == QMetaType::QString ? std::optional(value->toString()) : std::nullopt;
}

CVException CannotOpen(const QString &key, const QString &name, const QString &purpose)
{
    return CVException(u"Unable to open key \""_s + key + u'\\' + name + u"\" for "_s + purpose);
}
} // namespace

bool RegKeyOpens(RegRoot root, const QString &key)
{
    return RegistryStore::Instance().KeyExists(root, WithoutRoot(key));
}

bool RegValuePresent(RegRoot root, const QString &key, const QString &name)
{
    return ReadValue(root, key, name).has_value();
}

QString RegReadText(RegRoot root, const QString &key, const QString &name)
{
    if (const auto text = ReadText(root, key, name))
        return *text;
    throw CannotOpen(key, name, u"read"_s);
}

QString RegReadTextDef(RegRoot root, const QString &key, const QString &name, const QString &defaultValue)
{
    return RegValuePresent(root, key, name) ? RegReadText(root, key, name) : defaultValue;
}

quint32 RegReadDoubleWordDef(RegRoot root, const QString &key, const QString &name, quint32 defaultValue)
{
    const auto value = ReadValue(root, key, name);
    return value && value->typeId() == QMetaType::UInt ? value->toUInt() : defaultValue;
}

quint32 RegReadNumberDef(RegRoot root, const QString &key, const QString &name, quint32 defaultValue)
{
    return RegValuePresent(root, key, name) ? RegReadDoubleWordDef(root, key, name, 0) : defaultValue;
}

bool RegReadMultiText(RegRoot root, const QString &key, const QString &name, QStringList &list)
{
    const auto value = RegistryStore::Instance().Read(root, key, name);
    if (!value || value->typeId() != QMetaType::QStringList)
        return false;
    list = value->toStringList();
    return true;
}

void RegWriteValueText(RegRoot root, const QString &key, const QString &name, const QString &value)
{
    if (!RegKeyOpens(root, key))
        throw CannotOpen(key, name, u"write"_s);
    RegistryStore::Instance().Write(root, WithoutRoot(key), name, value);
}

bool RegSetKeyDefaultText(RegRoot root, const QString &key, const QString &text)
{
    try {
        RegistryStore::Instance().Write(root, WithoutRoot(key), {}, text);
        return true;
    } catch (const CVException &) {
        return false;
    }
}

void RegWriteText(RegRoot root, const QString &key, const QString &name, const QString &value)
{
    if (!RegSetKeyDefaultText(root, key, {}))
        throw CannotOpen(key, name, u"write"_s);
    RegWriteValueText(root, key, name, value);
}

void RegWriteNumberAsText(RegRoot root, const QString &key, const QString &name, qint64 number)
{
    RegWriteText(root, key, name, QString::number(number));
}

void TCVInstRegistry::SetRootKey(RegRoot value)
{
    m_rootKey = value;
    m_currentPath.clear();
}

QString TCVInstRegistry::FullPath(const QString &key) const
{
    if (key.startsWith(u'\\') || m_currentPath.isEmpty())
        return WithoutRoot(key);
    return key.isEmpty() ? m_currentPath : m_currentPath + u'\\' + key;
}

std::optional<QString> TCVInstRegistry::OpenKeyForRead(const QString &key) const
{
    const QString path = FullPath(key);
    return RegistryStore::Instance().KeyExists(m_rootKey, path) ? std::optional(path) : std::nullopt;
}

bool TCVInstRegistry::OpenKey(const QString &key, bool canCreate)
{
    const QString path = FullPath(key);
    if (!RegistryStore::Instance().KeyExists(m_rootKey, path)) {
        if (!canCreate)
            return false;
        try {
            RegistryStore::Instance().CreateKey(m_rootKey, path);
        } catch (const CVException &) {
            return false;
        }
    }
    m_currentPath = path;
    return true;
}

void SetRootKeyByIndex(TCVInstRegistry &registry, int number)
{
    static constexpr RegRoot roots[] = {RegistryStore::ClassesRoot,  RegistryStore::CurrentConfig,
                                        RegistryStore::CurrentUser,  RegistryStore::DynData,
                                        RegistryStore::LocalMachine, RegistryStore::Users};
    if (number >= 0 && number < int(std::size(roots)))
        registry.SetRootKey(roots[number]);
}

QString RegReadStringByRoot(int rootNumber, const QString &key, const QString &name, const QString &defaultValue)
{
    TCVInstRegistry registry;
    SetRootKeyByIndex(registry, rootNumber);
    return ReadText(registry.RootKey(), key, name).value_or(defaultValue);
}

QString GetSpecialFolderPath(int folderId)
{
    static constexpr std::pair<int, QStandardPaths::StandardLocation> folders[] = {
        {0x00, QStandardPaths::DesktopLocation},     {0x02, QStandardPaths::ApplicationsLocation},
        {0x05, QStandardPaths::DocumentsLocation},   {0x0D, QStandardPaths::MusicLocation},
        {0x0E, QStandardPaths::MoviesLocation},      {0x10, QStandardPaths::DesktopLocation},
        {0x14, QStandardPaths::FontsLocation},       {0x1A, QStandardPaths::GenericConfigLocation},
        {0x1C, QStandardPaths::GenericDataLocation}, {0x20, QStandardPaths::GenericCacheLocation},
        {0x27, QStandardPaths::PicturesLocation},    {0x28, QStandardPaths::HomeLocation},
    };
    for (const auto &[id, location] : folders) {
        if (id == folderId)
            return StripTrailingDelimiters(PathMap::FromNative(QStandardPaths::writableLocation(location)));
    }
    return {};
}

QString GetPersonalFolder()
{
    constexpr int personalId = 5;
    QString folder = GetSpecialFolderPath(personalId);
    if (folder.isEmpty())
        folder = StripTrailingDelimiters(GetPersonalFolderFromRegistry(UniGetCurrentDir()));
    QDir().mkpath(PathMap::ToNative(folder));
    return folder;
}

QString GetPersonalFolderFromRegistry(const QString &currentDir)
{
    constexpr int currentUser = 2;
    const QString explorer = u"\\SOFTWARE\\Microsoft\\Windows\\CurrentVersion\\Explorer\\"_s;
    const QString fallback = currentDir.left(2) + u"\\Personal"_s;
    const QString folder = RegReadStringByRoot(currentUser, explorer + u"Shell Folders"_s, u"Personal"_s, fallback);
    return folder.isEmpty()
               ? RegReadStringByRoot(currentUser, explorer + u"User Shell Folders"_s, u"Personal"_s, fallback)
               : folder;
}

QString ReadPersonalDirSetting(const QString &folder, bool useOverride)
{
    if (!useOverride)
        return folder;
    const QString replacement =
        ReadText(RegistryStore::CurrentUser, u"SOFTWARE\\Corvane\\Viewer\\CVPersonalDir"_s, u"PersonalDir"_s)
            .value_or(QString());
    return replacement.isEmpty() ? folder : replacement;
}
