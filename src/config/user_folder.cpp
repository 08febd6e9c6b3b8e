#include "config/user_folder.h"

#include "base/file_system.h"
#include "base/installation_keys.h"
#include "base/path_copy.h"
#include "base/path_map.h"
#include "base/shared_file.h"
#include "base/wide_text.h"
#include "config/config_file.h"
#include "config/config_native.h"
#include "config/medium_identity.h"
#include "config/program_settings.h"
#include "config/user_settings.h"

#include <map>

namespace
{
const QString formerUnnamed = u"QVD-"_s; // begins the names that the version before gave to media without an identifier
const QString second = u"Second"_s;      // what it had found in two places lies there

// The company that gets the orders, as the catalogue names it.
QString ReadMaker(IVakConfigNat &config)
{
    const WithoutUserFile asNamed(config);
    return config.ReadString(u"USER\\Bestellung\\EMPFAENGER1"_s);
}

// In each language.
QStringList ReadProgramNames(IVakConfigNat &config)
{
    const QString key = u"VIEWER\\ProgName"_s;
    QStringList names;
    for (const QString &language : config.ReadSubKeys(key))
        names << config.ReadString(ChildKey(key, language));
    return names.isEmpty() ? QStringList(QString()) : names;
}

QString GetSum(const QString &text)
{
    return QString::number(TextChecksum(text), 16);
}

// People copy their home folder, and give it other names.
QString BelowHome(const QString &folder)
{
    const QString home = PathMap::FromNative(QDir::homePath());
    return UpperCaseText(folder.startsWith(home + u'\\') ? folder.mid(home.size()) : folder);
}

bool HoldsDatabase(const QString &folder)
{
    return IsExistingFile(folder + u'\\' + UserFolder::dataFolder + u'\\' + UserFolder::databaseFile);
}

// As the sample, whose database lies where media have that of their users.
bool IsCatalogue(const QString &folder)
{
    return !ListFilesInDirectory(folder, u"*.cvk"_s).isEmpty();
}

// Media without an identifier had their database in the place of the sample's. Only theirs has quotations, and it names
// its tables in plain text.
bool HoldsQuotations(const QString &folder)
{
    QFile database(PathMap::ToNative(folder + u'\\' + UserFolder::dataFolder + u'\\' + UserFolder::databaseFile));
    return database.open(QIODevice::ReadOnly) && database.readAll().contains("ORDERTAB");
}

bool HoldsUserFiles(const QString &folder)
{
    return !IsCatalogue(folder) && (IsExistingFile(folder + u'\\' + UserFolder::settingsFile) ||
                                    IsExistingFile(folder + u'\\' + UserFolder::authorFile) || HoldsDatabase(folder));
}

// What the version before made of a medium without an identifier. Another edition could have another name.
QString GetFormerName(IVakConfigNat &config)
{
    const QString folder = PathMap::ToNative(UniExtractFileDir(config.GetMainConfigFile()));
    const bool hasKeys = QFile::exists(InstallationKeys::GetPublishedFile(folder));
    const QString root = u"DATABASE\\Rootknoten"_s;
    QStringList marks = {
        hasKeys ? QString::fromLatin1(InstallationKeys::OfCatalogue(folder).Get(InstallationKeys::ValueKeyText).toHex())
                : ReadMaker(config),
        ReadProgramNames(config).constFirst()};
    for (const QString &path : config.ReadSubKeysRecursive(root)) {
        if (!path.startsWith("LanguageDependent"_L1))
            marks << path + u'=' + config.ReadString(ChildKey(root, path));
    }
    return formerUnnamed + GetSum(marks.join(u'\n'));
}

// When this edition was never opened with that version, those of all media of the same maker, the one that was used
// last first: nothing there tells which product it was.
QStringList FindFormerNames(IVakConfigNat &config)
{
    const QString documents = config.GetUserDirectory(), maker = ReadMaker(config);
    const QString name = GetFormerName(config);
    if (UniDirectoryExists(documents + u'\\' + name) || maker.isEmpty())
        return {name};
    std::multimap<qint64, QString, std::greater<>> names; // by their last use
    for (const QString &folder : FindFoldersByMode(documents, RelativeTopOnly)) {
        const QString settings = documents + u'\\' + folder + u'\\' + UserFolder::settingsFile;
        if (!folder.startsWith(formerUnnamed) || !IsWholeConfigFile(settings))
            continue;
        TVakConfigXMLFast user;
        user.AssignFile(settings);
        if (UserSettings::GetKnownMaker(user) == maker)
            names.emplace(FileStamp::Of(settings).modified, folder);
    }
    QStringList found;
    for (const auto &[use, folder] : names)
        found << folder;
    return found;
}
} // namespace

QString UserFolder::GetName(IVakConfigNat &config)
{
    const bool isNamed = !config.ReadString(Settings::catalogueIdentifier.key).isEmpty();
    if (isNamed || config.GetPelmarIstRunning() || IsSample(config.GetMainConfigFile()))
        return CatalogueFolderName(config);
    QStringList folders;
    for (const QString &name : ReadProgramNames(config))
        folders << u"QVD_"_s + GetSum(ReadMaker(config) + u'\n' + name);
    // An edition can have a further language, which may come first.
    const auto present = std::ranges::find_if(
        folders, [&](const QString &folder) { return UniDirectoryExists(config.GetUserDirectory() + u'\\' + folder); });
    return present == folders.end() ? folders.constFirst() : *present;
}

bool UserFolder::IsMedium(IVakConfigNat &config)
{
    return config.KeyExists(Settings::mediumStart.key); // whatever it says
}

QString UserFolder::GetPlaceOfEntries(IVakConfigNat &config, const QString &folder)
{
    return IsMedium(config)
               ? folder
               : folder + u"\\Waiting\\"_s + GetSum(BelowHome(UniExtractFileDir(config.GetMainConfigFile())));
}

QStringList UserFolder::GetFormerPlaces(IVakConfigNat &config, const QString &folder)
{
    const QString documents = config.GetUserDirectory();
    if (config.GetMainConfigFile().isEmpty() || IsSample(config.GetMainConfigFile()))
        return {};
    const bool isShared = SameTextNoCase(folder, documents); // by all that name the same
    QStringList names(isShared ? QString() : CatalogueFolderName(config));
    if (!isShared && config.ReadString(Settings::catalogueIdentifier.key).isEmpty())
        names = FindFormerNames(config) + names + QStringList(second); // at first these had one for all
    const QString programs =
        PathMap::FromNative(PathMap::DataFolder()) + documents.mid(config.GetPersonalDirectory().size());
    QStringList places(folder + u'\\' + second);
    for (const QString &name : std::as_const(names)) {
        for (const QString &parent : {programs, documents})
            places << StripTrailingDelimiters(parent + u'\\' + name);
    }
    places.removeDuplicates();
    places.removeIf([&](const QString &place) {
        return SameTextNoCase(place, folder) || (IsCatalogue(place) && !HoldsQuotations(place));
    });
    return places;
}

QString UserFolder::GetCopyOfPlace(const QString &folder, const QString &place)
{
    return folder + u"\\Former\\"_s + GetSum(BelowHome(place));
}

void UserFolder::CopyFormerFile(IVakConfigNat &config, const QString &folder, const QString &name)
{
    const QString file = folder + u'\\' + name;
    for (const QString &place : GetFormerPlaces(config, folder)) {
        const QString former = place + u'\\' + name;
        if (QueryFileSize(file) > 0 || QueryFileSize(former) <= 0 || IsCatalogue(place))
            continue;
        UniForceDirectories(folder);
        QByteArray content;
        ReadFileToString(former, content);
        ReplaceAtomically(file, content);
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

void UserFolder::KeepFormerPlaces(const QString &sample, const QString &newSample)
{
    const auto copy = [](const QString &from, const QString &to) {
        if (!TCVPathCopy::CopyTree(from, to))
            throw EFCreateError(to);
    };
    for (const QString &folder : FindFoldersByMode(sample, FullRecursive)) {
        const QString target = newSample + folder.mid(sample.size());
        if (HoldsUserFiles(folder) && !UniDirectoryExists(target))
            copy(folder, target);
    }
    const QString data = u'\\' + second + u'\\' + dataFolder;
    if (HoldsQuotations(sample) && !PathExists(newSample + data))
        copy(sample + u'\\' + dataFolder, newSample + data);
}

bool UserFolder::IsFolderOfProgram(const QString &folder)
{
    return SameTextNoCase(folder, UniExtractFileDir(GetSampleFolder())) ||
           folder.endsWith("\\.local\\share\\cataloghost"_L1);
}
