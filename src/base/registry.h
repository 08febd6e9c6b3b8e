#pragma once

#include "base/registry_store.h"

// Single values of the registry, and the folders that the system gives the user. Keys are paths below the root, with or
// without a leading "\"; an empty name is the key's default value.

using RegRoot = RegistryStore::Root;

bool RegKeyOpens(RegRoot root, const QString &key);
inline bool RegKeyPresent(RegRoot root, const QString &key)
{
    return RegKeyOpens(root, key);
}
bool RegValuePresent(RegRoot root, const QString &key, const QString &name);

// Raises CVException when the value is missing or no text.
QString RegReadText(RegRoot root, const QString &key, const QString &name);
// The default only for a missing value; one that is no text raises CVException.
QString RegReadTextDef(RegRoot root, const QString &key, const QString &name, const QString &defaultValue = {});
// The default also for a value that is no number.
quint32 RegReadDoubleWordDef(RegRoot root, const QString &key, const QString &name, quint32 defaultValue);
// The default only for a missing value; one that is no number gives 0.
quint32 RegReadNumberDef(RegRoot root, const QString &key, const QString &name, quint32 defaultValue);
// False, and the list as it was, when there is no list of texts. The key is taken as it is, without a leading "\".
bool RegReadMultiText(RegRoot root, const QString &key, const QString &name, QStringList &list);

// Raises CVException when the key is missing or cannot be written.
void RegWriteValueText(RegRoot root, const QString &key, const QString &name, const QString &value);
// Creates the key when needed; false when it cannot be written.
bool RegSetKeyDefaultText(RegRoot root, const QString &key, const QString &text);
// Creates the key when needed and empties its default value. Raises CVException when it cannot be written.
void RegWriteText(RegRoot root, const QString &key, const QString &name, const QString &value);
void RegWriteNumberAsText(RegRoot root, const QString &key, const QString &name, qint64 number);

// A place in the registry from which keys can be given relative to the one opened last.
class TCVInstRegistry
{
public:
    RegRoot RootKey() const { return m_rootKey; }
    void SetRootKey(RegRoot value);

    // The key's path below the root; nothing when it is missing. A key with a leading "\" counts from the root, any
    // other from the current key.
    std::optional<QString> OpenKeyForRead(const QString &key) const;
    bool KeyExistsForRead(const QString &key) const { return OpenKeyForRead(key).has_value(); }
    // Makes the key the current one. False when it is missing and not to be created, or cannot be created.
    bool OpenKey(const QString &key, bool canCreate);
    QString CurrentPath() const { return m_currentPath; }

private:
    QString FullPath(const QString &key) const;

    RegRoot m_rootKey = RegistryStore::CurrentUser;
    QString m_currentPath;
};

// 0 classes root, 1 current configuration, 2 current user, 3 dynamic data, 4 local machine, 5 users; any other number
// changes nothing.
void SetRootKeyByIndex(TCVInstRegistry &registry, int number);
// Never raises: what cannot be read gives the default.
QString RegReadStringByRoot(int rootNumber, const QString &key, const QString &name, const QString &defaultValue);

// Folders in the stored form, without "\" at the end.

// By the numbers that shell folders have, such as 0 for the desktop and 5 for the documents; empty for one that this
// system does not have.
QString GetSpecialFolderPath(int folderId);
// The user's documents folder, where logs and settings of the user lie. It is made when it is missing.
QString GetPersonalFolder();
// The registered folder, for systems that tell no documents folder.
QString GetPersonalFolderFromRegistry(const QString &currentDir);
// The folder, or with useOverride the one that the installation has set in its place.
QString ReadPersonalDirSetting(const QString &folder, bool useOverride);
