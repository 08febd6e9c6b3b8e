#include "config/user_folder.h"

#include "base/file_system.h"
#include "base/installation_keys.h"
#include "base/path_copy.h"
#include "base/path_map.h"
#include "base/registry.h"
#include "base/shared_file.h"
#include "base/wide_text.h"
#include "config/config_native.h"
#include "config/medium_identity.h"
#include "config/program_settings.h"

#include <sys/stat.h>
#include <unistd.h>

namespace
{
const QString databaseFile = u"TSLocal.mv.db"_s; // in the folder for data

// The company that gets the orders, as the catalogue names it.
QString ReadMaker(IVakConfigNat &config)
{
    const WithoutUserFile asNamed(config);
    return config.ReadString(u"USER\\Bestellung\\EMPFAENGER1"_s);
}

// Stays the same in later editions, also when they have more languages.
QString DescribeMedium(IVakConfigNat &config)
{
    const QString folder = PathMap::ToNative(UniExtractFileDir(config.GetMainConfigFile()));
    const bool hasKeys = QFile::exists(InstallationKeys::GetPublishedFile(folder)); // those of its maker
    const QString name = u"VIEWER\\ProgName"_s, root = u"DATABASE\\Rootknoten"_s;
    QStringList marks = {
        hasKeys ? QString::fromLatin1(InstallationKeys::OfCatalogue(folder).Get(InstallationKeys::ValueKeyText).toHex())
                : ReadMaker(config),
        config.ReadString(ChildKey(name, config.ReadSubKeys(name).value(0)))};
    for (const QString &path : config.ReadSubKeysRecursive(root)) {
        if (!path.startsWith("LanguageDependent"_L1))
            marks << path + u'=' + config.ReadString(ChildKey(root, path));
    }
    return marks.join(u'\n');
}

void CheckIsFree(const QString &folder)
{
    if (!FileLock::LockedNames(folder, u"*"_s).isEmpty())
        throw CVException(folder + u" is in use"_s);
}

// Also to another disk; nothing is there in part.
void Move(const QString &from, const QString &to)
{
    CheckIsFree(from);
    UniForceDirectories(UniExtractFileDir(to));
    if (UniRenameFile(from, to) || !PathExists(from)) // another program was quicker
        return;
    const QString copy = to + u".new"_s;
    DeleteDirectory(copy, true);
    const bool isCopied = UniDirectoryExists(from) ? TCVPathCopy::CopyTree(from, copy) : UniCopyFile(from, copy, false);
    if (!isCopied || !UniRenameFile(copy, to)) {
        DeleteDirectory(copy, true);
        UniDeleteFile(copy);
        throw EFCreateError(to);
    }
    if (UniDirectoryExists(from))
        DeleteDirectory(from, true);
    else
        UniDeleteFile(from);
}

bool HoldsDatabase(const QString &folder)
{
    return IsExistingFile(folder + u'\\' + UserFolder::dataFolder + u'\\' + databaseFile);
}

// As the sample, whose database lies where media have that of their users.
bool IsCatalogue(const QString &folder)
{
    return !ListFilesInDirectory(folder, u"*.cvk"_s).isEmpty();
}

bool HoldsUserFiles(const QString &folder)
{
    return !IsCatalogue(folder) && (IsExistingFile(folder + u'\\' + UserFolder::settingsFile) ||
                                    IsExistingFile(folder + u'\\' + UserFolder::authorFile) || HoldsDatabase(folder));
}

// Drives and what belongs to the program lie beside the folders of media.
bool CanHoldMedia(const QString &name)
{
    static const QStringList others = {u"registry"_s, u"Log"_s, UserFolder::second};
    return !others.contains(name) && !name.startsWith("drive_"_L1);
}

// A catalogue can name any path for them, also none.
QStringList FindUserFolders(const QString &programs)
{
    QStringList folders = {programs};
    for (const QString &program : FindFoldersByMode(programs, FullTopOnly)) {
        if (CanHoldMedia(UniExtractFileName(program)))
            folders += QStringList(program) + FindFoldersByMode(program, FullRecursive);
    }
    folders.removeIf([](const QString &folder) { return !HoldsUserFiles(folder); });
    return folders;
}

// Media without an identifier had their database in the place of the sample's. Only theirs has quotations, and it names
// its tables in plain text.
void CopyDatabaseOfSample(const QString &programs, const QString &documents)
{
    const QString sample = programs + u'\\' + Settings::sampleFolder;
    const QString data = sample + u'\\' + UserFolder::dataFolder;
    QFile database(PathMap::ToNative(data + u'\\' + databaseFile));
    if (!database.open(QIODevice::ReadOnly) || !database.readAll().contains("ORDERTAB"))
        return;
    CheckIsFree(data);
    const QString copy = sample + u'\\' + UserFolder::second;
    const auto tidyUp = qScopeGuard([&] { DeleteDirectory(copy, true); });
    UniForceDirectories(copy + u'\\' + UserFolder::dataFolder);
    for (const QString &file : ListFilesInDirectory(data, databaseFile + u'*'))
        CopyFileWithOptions(file, copy + u'\\' + UserFolder::dataFolder, false);
    UserFolder::TakeOver(copy, documents + u'\\' + Settings::sampleFolder, {UserFolder::dataFolder});
}

dev_t GetDevice(const QString &folder)
{
    struct stat info = {};
    return stat(QFile::encodeName(PathMap::ToNative(folder)), &info) == 0 ? info.st_dev : 0;
}

void MoveMedia(const QString &programs, const QString &documents)
{
    const QStringList folders = FindUserFolders(programs);
    qint64 size = 0;
    for (const QString &folder : folders) { // all or none
        const QString data = folder + u'\\' + UserFolder::dataFolder;
        CheckIsFree(data);
        for (const QString &file : ListFilesInDirectory(data) + ListFilesInDirectory(folder))
            size += QueryFileSize(file);
    }
    UniForceDirectories(documents);
    if (GetDevice(programs) != GetDevice(documents) && GetFreeSpace(documents) < 2 * size)
        throw CVException(documents + u": no room"_s);
    for (const QString &folder : folders) {
        const QString target = documents + folder.mid(programs.size());
        UserFolder::TakeOver(folder, target);
        // The author of the sample and those of its copies had the same.
        const QString author = u'\\' + UserFolder::authorFile;
        if (IsExistingFile(folder + author) && UniForceDirectories(target))
            UniCopyFile(folder + author, target + author, true);
    }
}
} // namespace

QString UserFolder::GetName(IVakConfigNat &config)
{
    const bool isNamed = !config.ReadString(Settings::catalogueIdentifier.key).isEmpty();
    if (isNamed || config.GetPelmarIstRunning() || IsSample(config.GetMainConfigFile()))
        return CatalogueFolderName(config);
    return u"QVD-"_s + QString::number(TextChecksum(DescribeMedium(config)), 16);
}

void UserFolder::TakeOver(const QString &from, const QString &to, const QStringList &names)
{
    for (const QString &name : names) {
        const QString source = from + u'\\' + name;
        QString target = to + u'\\' + name;
        if (!PathExists(source) || (name == dataFolder && !HoldsDatabase(from)))
            continue;
        if (PathExists(target)) {
            if (name == updatesFolder) // nobody enters anything there
                continue;
            target = to + u'\\' + second + u'\\' + name;
        }
        if (PathExists(target)) // the catalogue was not opened since
            throw EFCreateError(target, EEXIST);
        Move(source, target);
    }
}

void UserFolder::TakeOverCommon(IVakConfigNat &config, const QString &name)
{
    const QString shared = config.GetUserDirectory();
    const QString common = StripTrailingDelimiters(shared + u'\\' + CatalogueFolderName(config));
    const QString own = shared + u'\\' + GetName(config);
    if (own == common || IsCatalogue(common))
        return;
    try {
        if (name != settingsFile || common != shared) // those of there are another catalogue's
            TakeOver(common, own, {name});
        TakeOver(common + u'\\' + second, own, {name});
    } catch (const std::exception &e) { // another program uses it
        qWarning("What media without an identifier have in common stays where it is: %s",
                 qUtf8Printable(GetExceptionTextW(e)));
    }
}

QString UserFolder::GetSampleFolder()
{
    return PathMap::FromNative(PathMap::DataFolder()) + u'\\' + Settings::sampleFolder;
}

bool UserFolder::IsSample(const QString &projectFile)
{
    return SameTextNoCase(UniExtractFileDir(projectFile), GetSampleFolder());
}

void UserFolder::LeaveSampleFolder(bool isAboutToGo)
{
    const QString key = u"SOFTWARE\\Corvane\\Viewer\\CVPersonalDir"_s;
    const QString name = u"PersonalDir"_s;
    const QString own = PathMap::FromNative(PathMap::DataFolder());
    const QString named = StripTrailingDelimiters(RegReadTextDef(RegistryStore::CurrentUser, key, name));
    const bool isNamed = named == own || named.endsWith("\\.local\\share\\cataloghost"_L1);
    if (!isNamed && !isAboutToGo)
        return;
    QStringList folders = {own};
    if (isNamed && named != own) // that of another user, or of this one under a former name
        folders << named;
    for (const QString &folder : std::as_const(folders)) {
        if (QFileInfo(PathMap::ToNative(folder)).ownerId() != getuid())
            continue;
        MoveMedia(folder, GetPersonalFolder());
        if (isNamed) // else this was done before
            CopyDatabaseOfSample(folder, GetPersonalFolder());
    }
    if (isNamed)
        RegistryStore::Instance().DeleteValue(RegistryStore::CurrentUser, key, name);
}
