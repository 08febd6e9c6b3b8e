/*
 * Holds a set of settings files, each bound to a key prefix, and passes an operation on to the
 * enabled file whose prefix fits the key best. A main file has to be bound first: its empty prefix
 * catches the keys that no other file claims, and without a match the lookup raises. Cache
 * brackets and change ids run over all bound files instead. The methods for the user's file stand
 * apart: they work on that file through objects of their own, and those that update it then let
 * the file bound to "USER" load again.
 */
#include "config/config_store.h"

#include "base/file_system.h"
#include "base/path_map.h"
#include "base/translation.h"
#include "base/user_interaction.h"
#include "config/config_file.h"
#include "config/medium_identity.h"
#include "config/program_settings.h"
#include "config/user_folder.h"
#include "config/user_settings.h"

// One file and the part of the key tree it answers for. The pointer keeps the file at one address
// when m_files grows, so a reference from FindFile survives a further SetFileForKey, but not
// Clear.
struct TVakConfigNat::BoundFile {
    QString prefix;
    std::unique_ptr<TVakConfigXMLFast> file;
    // Only FindFile passes over a disabled file; it stays loaded and still takes part in cache
    // brackets and change ids.
    bool disabled = false;
};

namespace
{
// A disk that was full can leave an empty file behind: it counts as missing.
bool HasContent(const QString &fileName)
{
    return FileStamp::Of(fileName).size > 0;
}

// It holds logins. Where several share the folder they also share the file.
void HideFromOthers(const QString &fileName)
{
    const QString file = PathMap::ToNative(fileName);
    const QFile::Permissions folder = QFile::permissions(QFileInfo(file).path());
    // Group and others lose their access unless they may write to the folder, which marks a shared
    // one. In a folder with mode 755, a file with 644 ends up with 600.
    QFile::Permissions refused;
    if (!(folder & QFile::WriteGroup))
        refused |= QFile::ReadGroup | QFile::WriteGroup;
    if (!(folder & QFile::WriteOther))
        refused |= QFile::ReadOther | QFile::WriteOther;
    const QFile::Permissions present = QFile::permissions(file);
    if (present & refused)
        QFile::setPermissions(file, present & ~refused);
}

// The type is dropped, so IsEqual compares the texts of values but not their types.
QString RawText(IVakConfigNat &config, const QString &key)
{
    int type = 0;
    QString value;
    config.ReadRawData(key, type, value);
    return value;
}
} // namespace

// Constructor and destructor are defined here because handling m_files needs the complete
// BoundFile.
TVakConfigNat::TVakConfigNat() = default;

TVakConfigNat::~TVakConfigNat() = default;

TVakConfigXMLFast &TVakConfigNat::FindFile(const QString &key)
{
    const BoundFile *best = nullptr;
    for (const BoundFile &bound : m_files) {
        // "USER\Preis" fits both the main file and one bound to "USER"; the longer prefix wins. Of
        // two files with the same prefix the one bound first wins, so to exchange a file the old
        // binding has to go first.
        if (!bound.disabled && key.startsWith(bound.prefix) && (!best || bound.prefix.size() > best->prefix.size()))
            best = &bound;
    }
    if (!best) {
        throw CVException(
            u"Programmfehler: Dem Konfigurationsobjekt wurde noch keine Konfigurationsdatei zugewiesen"_s);
    }
    return *best->file;
}

void TVakConfigNat::Clear()
{
    // Unlike SetMainConfigFile, this leaves the name in m_mainConfigFile.
    m_files.clear();
}

void TVakConfigNat::ClearFiles()
{
    m_files.clear();
}

void TVakConfigNat::RefreshDom()
{
    // The empty key leads to the main file alone; a file bound to "USER" is not read again here.
    FindFile({}).CheckAndLoad();
}

void TVakConfigNat::BeginCache()
{
    // Counts the brackets that are open. If the third file raises, it is 2, and the handler closes
    // the second and the first again. The set of files must stay the same until EndCache, which
    // closes a bracket on each bound file.
    size_t begun = 0;
    try {
        for (; begun < m_files.size(); ++begun)
            m_files[begun].file->BeginCache();
    } catch (...) {
        while (begun > 0)
            m_files[--begun].file->EndCache();
        throw;
    }
}

void TVakConfigNat::EndCache()
{
    // One file that cannot be written must not keep the others from being saved.
    std::exception_ptr failure;
    for (const BoundFile &bound : m_files) {
        try {
            bound.file->EndCache();
        } catch (...) {
            // The first failure is the one reported; later ones are dropped.
            if (!failure)
                failure = std::current_exception();
        }
    }
    if (failure)
        std::rethrow_exception(failure);
}

QString TVakConfigNat::GetCurrentChangeId()
{
    // One sum stands for all files, so ids can be compared only while the same files are bound.
    int states = 0;
    for (const BoundFile &bound : m_files)
        states += bound.file->ForeignStates();
    return QString::number(states);
}

void TVakConfigNat::SetDllCallBackFunction(ConfigHostCall)
{
    throw CVException(u"Funktion: SetDllCallBackFunction kann in Exe nicht verwendet werden"_s);
}

void TVakConfigNat::SetDllUTF8Mode(bool)
{
    throw CVException(u"Funktion: SetDllUTF8Mode kann in Exe nicht verwendet werden"_s);
}

bool TVakConfigNat::ReadRawData(const QString &key, int &type, QString &value)
{
    return FindFile(key).ReadRawData(key, type, value);
}

QString TVakConfigNat::ReadString(const QString &key, const QString &defaultValue)
{
    return FindFile(key).ReadString(key, defaultValue);
}

QStringList TVakConfigNat::ReadStringList(const QString &key)
{
    return FindFile(key).ReadStringList(key);
}

void TVakConfigNat::WriteString(const QString &key, const QString &value)
{
    FindFile(key).WriteString(key, value);
}

void TVakConfigNat::WriteBool(const QString &key, bool value)
{
    FindFile(key).WriteBool(key, value);
}

bool TVakConfigNat::ReadBool(const QString &key, bool defaultValue)
{
    return FindFile(key).ReadBool(key, defaultValue);
}

void TVakConfigNat::WriteStringList(const QString &key, const QStringList &list)
{
    FindFile(key).WriteStringList(key, list);
}

void TVakConfigNat::WriteSubKeys(const QString &key, const QStringList &names)
{
    FindFile(key).WriteSubKeys(key, names);
}

void TVakConfigNat::DeleteKey(const QString &key)
{
    FindFile(key).DeleteKey(key);
}

void TVakConfigNat::DeleteAttribute(const QString &key, const QString &name)
{
    FindFile(key).DeleteAttribute(key, name);
}

void TVakConfigNat::DeleteValue(const QString &key)
{
    FindFile(key).DeleteValue(key);
}

QStringList TVakConfigNat::ReadSubKeys(const QString &key)
{
    return FindFile(key).ReadSubKeys(key);
}

QStringList TVakConfigNat::ReadSubKeysRecursive(const QString &key)
{
    // The walk stays inside the one file that holds the key: from the root it lists the "USER"
    // keys of the main file, even when another file is bound to "USER".
    return FindFile(key).ReadSubKeysRecursive(key);
}

int TVakConfigNat::ReadInteger(const QString &key, int defaultValue)
{
    return FindFile(key).ReadInteger(key, defaultValue);
}

void TVakConfigNat::WriteInteger(const QString &key, int value)
{
    FindFile(key).WriteInteger(key, value);
}

void TVakConfigNat::WriteRect(const QString &key, const QRect &rect)
{
    FindFile(key).WriteRects(key, {rect});
}

void TVakConfigNat::ReadRect(const QString &key, QRect &rect)
{
    // An empty list makes value() return the caller's own rectangle, which therefore stays as it
    // was.
    rect = FindFile(key).ReadRects(key).value(0, rect);
}

void TVakConfigNat::WriteVersion(double value)
{
    FindFile({}).WriteVersion(value);
}

double TVakConfigNat::ReadVersion()
{
    return FindFile({}).ReadVersion();
}

QStringList TVakConfigNat::ReadAttributeList(const QString &key)
{
    return FindFile(key).ReadAttributeList(key);
}

QString TVakConfigNat::ReadAttribute(const QString &key, const QString &name)
{
    return FindFile(key).ReadAttribute(key, name);
}

void TVakConfigNat::WriteAttribute(const QString &key, const QString &name, const QString &value)
{
    FindFile(key).WriteAttribute(key, name, value);
}

void TVakConfigNat::WriteProgVersiontoCVK(const QString &key, const QString &version)
{
    // The key merely selects the file; it is not passed on.
    FindFile(key).WriteProgVersion(version);
}

QString TVakConfigNat::GetFileNameForKey(const QString &key)
{
    return FindFile(key).FileName();
}

bool TVakConfigNat::SetFileForKey(const QString &keyPrefix, const QString &fileName, bool raiseOnError)
{
    try {
        auto file = std::make_unique<TVakConfigXMLFast>();
        // Loading comes before the binding, so a file that fails to load never enters m_files and
        // the others stay usable.
        file->AssignFile(fileName);
        m_files.push_back({keyPrefix, std::move(file)});
        return true;
    } catch (const std::exception &) {
        if (raiseOnError)
            throw;
        return false;
    }
}

bool TVakConfigNat::SetFileDisabled(const QString &keyPrefix, bool disabled)
{
    bool found = false;
    // Disabling "USER" also covers a file without a name bound to, say, "USER\X". By its longer
    // prefix it would otherwise go on answering for its keys.
    for (BoundFile &bound : m_files) {
        const bool isNamed = bound.prefix == keyPrefix;
        // What is kept in memory stands for a part of the file.
        if (isNamed || (bound.file->FileName().isEmpty() && bound.prefix.startsWith(keyPrefix + u'\\')))
            bound.disabled = disabled;
        found |= isNamed;
    }
    return found;
}

bool TVakConfigNat::HasAttributeOnPath(const QString &key, const QString &name, const QString &value)
{
    return FindFile(key).HasAttributeOnPath(key, name, value);
}

bool TVakConfigNat::IsReadOnly(bool showMessage)
{
    // HasFiles is asked first because FindFile raises when nothing is bound.
    if (!HasFiles() || !FindFile({}).IsReadOnly())
        return false;
    if (showMessage) {
        MessageDialog(TranslateWideText(u"!!Die Projekt-Konfigurationsdatei ist scheibgeschützt!"_s) + u"\r\n"_s +
                          TranslateWideText(u"!!Es sind keine Änderungen möglich."_s),
                      mtWarning, {mbOK});
    }
    return true;
}

bool TVakConfigNat::IsEqual(IVakConfigNat &other, const QString &key)
{
    const QStringList children = ReadSubKeys(key);
    // The lists are compared in order, so the same children in another sequence count as a
    // difference. Deeper levels are read only when this one agrees.
    if (RawText(*this, key) != RawText(other, key) || ReadAttributeList(key) != other.ReadAttributeList(key) ||
        children != other.ReadSubKeys(key))
        return false;
    return std::all_of(children.begin(), children.end(),
                       [&](const QString &child) { return IsEqual(other, ChildKey(key, child)); });
}

// Catalogues that name no folder, or that of the sample from which they were copied, have one of their own for this
// file. All else that belongs to users stays where it has always been.
QString TVakConfigNat::UserCfgFile()
{
    const QString shared = GetUserDirectory();
    // Read without the default that the setting declares, so that a catalogue that names no folder
    // gives empty text.
    const QString named = ReadString(Settings::programFolder.key);
    const bool isOwn = named == Settings::sampleFolder ? UserFolder::IsSample(m_mainConfigFile) : !named.isEmpty();
    // With the folder "Shop" the file lies in "Shop" below the personal directory. With an empty
    // setting, the name from UserFolder::GetName takes that place.
    return (isOwn ? shared : shared + u'\\' + UserFolder::GetName(*this)) + u'\\' + UserFolder::settingsFile;
}

QString TVakConfigNat::MakeUserCfg(const QString &sourceFile)
{
    const QString userFile = UserCfgFile();
    // Speaks for the latest call alone: it turns true when this call itself puts the new file in
    // place.
    m_newUserCfg = false;
    // This has to come before HasContent, which looks at the size alone and would accept a damaged
    // file.
    PutAsideWhenDamaged(userFile);
    // Runs on each way out from here, so a file that already exists has its permissions narrowed
    // too.
    const auto keepPrivate = qScopeGuard([&] { HideFromOthers(userFile); });
    if (HasContent(userFile))
        return userFile;

    // Made under another name, so that it is complete as soon as it exists.
    const QString directory = UniExtractFileDir(userFile);
    UniForceDirectories(directory);
    // The new file lies in the same directory as the final one, so that putting it in place is a
    // mere rename.
    const QString newFile = MakeRandomFileName(directory, u"cfg"_s);
    const auto tidyUp = qScopeGuard([&] {
        UniDeleteFile(newFile);
        FileLock::DeleteCompanion(newFile);
    });
    TVakConfigXMLFast source;
    source.AssignFile(sourceFile);
    TVakConfigXMLFast user;
    user.AssignFile(newFile);
    UserSettings::KeepTrust(user, [&] { user.CopyFrom(source, u"USER"_s); });
    // This part came along with the copy of "USER"; a new user starts without it.
    user.DeleteKey(u"USER\\UserSettings"_s);
    // Another program may have been quicker.
    const auto lock = LockWithTimeOut(userFile, FileLock::Exclusive, true);
    // The first check ran without the lock, so it is repeated. If a file with content has appeared
    // since, that one is used, and tidyUp removes the one made here.
    if (!HasContent(userFile)) {
        // At this point the file is missing or empty, so no settings are lost by clearing the name
        // for the rename.
        UniDeleteFile(userFile);
        if (!UniRenameFile(newFile, userFile))
            throw EFCreateError(userFile);
        m_newUserCfg = true;
    }
    return userFile;
}

QString TVakConfigNat::UpdateUserCfg()
{
    const QString userFile = UserCfgFile();
    if (HasContent(userFile)) {
        TVakConfigXMLFast &project = FindFile({});
        TVakConfigXMLFast user;
        user.AssignFile(userFile);
        ConfigCache cache(user);
        for (const QString &key : {u"USER\\DeleteLocal"_s, u"USER\\Bestellung"_s, u"USER\\BestellAdressen"_s,
                                   u"USER\\ShowItemsOnImage"_s, u"USER\\Preis"_s}) {
            // What the project does not have stays: it may be the user's own, as the order addresses.
            if (project.KeyExists(key))
                user.CopyFrom(project, key);
        }
        if (project.KeyExists(UserSettings::downloadKey))
            UserSettings::CopyDownload(project, user);
        UserSettings::RememberCatalogue(project, user);
        UserSettings::CopySerialNumberFilters(project, user);
        cache.Finish();
    }
    // The changes were made through a second object on the same file, so the bound one has to read
    // them from disk. They are there by now, because Finish has run.
    FindFile(u"USER"_s).CheckAndLoad();
    // The general download key is spared, as it holds what was just copied. The deletion goes
    // through the bound file and so must follow its reload.
    if (const QString key = UserSettings::GetDownloadKey(*this); key != UserSettings::downloadKey)
        DeleteKey(key); // it begins with what was copied
    return userFile;
}

bool TVakConfigNat::CompareAndUpdateUserCfg(const QString &projectFile)
{
    bool copied = false;
    const QString userFile = UserCfgFile();
    if (HasContent(userFile)) {
        TVakConfigXMLFast project;
        project.AssignFile(projectFile);
        TVakConfigXMLFast user;
        user.AssignFile(userFile);
        ConfigCache cache(user);
        UserSettings::CopyChanges(project, user);
        // Read after CopyChanges, so that keys it may have added count as known.
        const QStringList userPaths = user.ReadSubKeysRecursive(u"USER"_s);
        QSet<QString> known(userPaths.begin(), userPaths.end());
        QString copiedRoot;
        for (const QString &path : project.ReadSubKeysRecursive(u"USER"_s)) {
            // Keys come before their children, so the last copied root is enough to remember:
            // after "A" was copied whole, "A\B" is skipped. The backslash at the end of copiedRoot
            // keeps "AB" from passing for a child of "A". Testing copied first matters because
            // every path begins with the empty root.
            if (known.contains(path) || (copied && path.startsWith(copiedRoot)) || UserSettings::IsPartOfEntry(path))
                continue;
            UserSettings::KeepTrust(user, [&] { user.CopyFrom(project, u"USER\\"_s + path); });
            copiedRoot = path + u'\\';
            copied = true;
        }
        UserSettings::CopySerialNumberFilters(project, user);
        cache.Finish();
    }
    FindFile(u"USER"_s).CheckAndLoad();
    // Tells whether the loop added keys, not whether CopyChanges altered something.
    return copied;
}

bool TVakConfigNat::KeyExists(const QString &key)
{
    return FindFile(key).KeyExists(key);
}

bool TVakConfigNat::SetMainConfigFile(const QString &fileName, bool raiseOnError)
{
    // Checked before the files are released, so a refused name leaves the present ones bound. It
    // raises even without raiseOnError.
    if (fileName.contains(u'?'))
        throw CVException(TranslateWideText(u"!!Ungültiger Dateiname übergeben"_s));
    // From here on the old files are gone even if the new one cannot be loaded. The name stays
    // empty then, and operations on keys raise until a file is bound.
    m_files.clear();
    m_mainConfigFile.clear();
    if (fileName.isEmpty() || !SetFileForKey({}, fileName, raiseOnError))
        return false;
    m_mainConfigFile = fileName;
    return true;
}

QStringList TVakConfigNat::ExtractTexte(const QStringList &languages)
{
    // Takes texts from the main file alone, not from files bound to other prefixes.
    return FindFile({}).ExtractTexte(languages);
}

void TVakConfigNat::WriteRawData(const QString &key, int type, const QString &value)
{
    FindFile(key).WriteRawData(key, type, value);
}
