/*
 * Carries the settings of a catalogue, the files they name and its documents into an export folder
 * and back. Each setting key is first given an owner: what belongs to the catalogue is copied,
 * what belongs to the place is left as it is in the target, and mixed branches are descended into.
 * Export and import use the same recursive copy with source and target exchanged. The values of
 * the exported settings are then tried as file names. Documents go separately, row by row through
 * the table DOKU.
 */
#include "host/authoring/exchanged_files.h"

#include "base/path_copy.h"
#include "base/path_map.h"
#include "base/paths.h"
#include "base/translation.h"
#include "catalog/document_copy.h"
#include "config/medium_identity.h"
#include "config/program_settings.h"
#include "db/block_reader.h"
#include "db/model/database_types.h"

namespace
{
const QString variants = u"Variants"_s;

// The folder of the settings in an export, and their file in it. What they name lies there as it lay in the catalogue.
QString SettingsFolder(const QString &folder)
{
    return folder + u"\\settings"_s;
}
QString SettingsFile(const QString &folder)
{
    return SettingsFolder(folder) + u"\\settings.xml"_s;
}

enum class Owner { Catalogue, Place, Both };

// Whether a setting belongs to the catalogue wherever it lies, to this one place, or has settings of both below it.
Owner FindOwner(const QString &key)
{
    // Made once, at the first call. It holds a key below DATABASE for each type of database, so
    // the branches of all types stay in their place, not only that of the type in use.
    static const QStringList ofPlace = [] {
        QStringList keys = {Settings::databaseType.key, Settings::pdfFolder.key, Settings::useLocalFolder.key,
                            Settings::plantVariantsKey};
        for (const DatabaseType &type : AllDatabaseTypes())
            keys << u"DATABASE\\"_s + type.id;
        return keys;
    }();
    // A variant has the same settings below its name.
    const bool isInVariant = key == variants || key.startsWith(variants + u'\\');
    // Takes off the first two parts, the word and the name of the variant: Variants\A\DATABASE
    // becomes DATABASE, while Variants and Variants\A leave nothing and so count as mixed.
    const QString name = isInVariant ? key.section(u'\\', 2) : key;
    if (name.isEmpty())
        return Owner::Both;
    if (ofPlace.contains(name, Qt::CaseInsensitive) ||
        key.section(u'\\', -1).contains(u"password"_s, Qt::CaseInsensitive))
        return Owner::Place;
    // A key above one of the place is mixed, as DATABASE is above the types. The backslash in the
    // comparison keeps a mere beginning such as DATA from counting.
    return std::ranges::any_of(ofPlace,
                               [&](const QString &k) { return k.startsWith(name + u'\\', Qt::CaseInsensitive); })
               ? Owner::Both
               : Owner::Catalogue;
}

void CopySettings(TVakConfig &source, TVakConfig &target, const QString &parent = {})
{
    const QStringList names = source.ReadSubKeys(parent);
    // First goes what the source does not have. Only keys of the catalogue are deleted; mixed ones
    // stay even when the source lacks them, for they may hold settings of the place.
    for (const QString &name : target.ReadSubKeys(parent)) {
        if (const QString key = ChildKey(parent, name);
            !names.contains(name, Qt::CaseInsensitive) && FindOwner(key) == Owner::Catalogue &&
            key != Settings::programFolder.key) // exports of former versions lack it
            target.DeleteKey(key);
    }
    for (const QString &name : names) {
        const QString key = ChildKey(parent, name);
        const Owner owner = FindOwner(key);
        if (owner == Owner::Catalogue)
            target.CopyFrom(source, key);
        else if (owner == Owner::Both)
            CopySettings(source, target, key);
    }
}

// Passwords are for this computer and its authors.
void DeletePasswords(TVakConfig &config)
{
    for (const QString &key : config.ReadSubKeysRecursive({})) {
        if (FindOwner(key) == Owner::Place)
            config.DeleteKey(key);
    }
}

// Both folders are those of catalogues or exports. A file that is there stays.
void CopyNamedFile(const QString &name, const QString &from, const QString &to)
{
    // Both ends are checked, since a relative name can lead out of its folder by its .. parts.
    const QString source = from + u'\\' + name;
    const QString target = to + u'\\' + name;
    if (!name.isEmpty() && !IsFullPathName(name) && PathMap::IsInside(from, source) && PathMap::IsInside(to, target) &&
        IsExistingFile(source) && !PathExists(target))
        CopyFileWithOptions(source, target, false);
}

void CopyNamedFiles(TVakConfig &settings, const QString &from, const QString &to)
{
    // No setting says that it is a file name, so every value is tried. A number or a caption drops
    // out because no such file exists.
    for (const QString &key : settings.ReadSubKeysRecursive({}))
        CopyNamedFile(settings.ReadString(key), from, to);
}
} // namespace

void ExportSettings(TVakConfig &config, const QString &folder)
{
    TVakConfigExe project; // without what this user has chosen
    project.SetMainConfigFile(config.GetMainConfigFile(), true);
    UniForceDirectories(SettingsFolder(folder));
    TVakConfigExe exported;
    exported.SetMainConfigFile(SettingsFile(folder), false);
    ConfigCache cache(exported);
    CopySettings(project, exported);
    // Keys of the place were skipped on the way down, but a branch of the catalogue is copied
    // without a look at what lies below it, and that may include a password.
    DeletePasswords(exported);
    cache.Finish();
    CopyNamedFiles(exported, UniExtractFileDir(config.GetMainConfigFile()), SettingsFolder(folder));
}

bool ImportSettings(const QString &folder, const QString &projectFile)
{
    if (!IsExistingFile(SettingsFile(folder)))
        return false;
    TVakConfigExe exported;
    exported.SetMainConfigFile(SettingsFile(folder), true);
    TVakConfigExe project;
    project.SetMainConfigFile(projectFile, true);
    ConfigCache cache(project);
    // Read before the copy, which can replace both.
    const QString ownFolder = project.Read(Settings::programFolder);
    const QString ownIdentifier = project.Read(Settings::catalogueIdentifier);
    CopySettings(exported, project);
    if (exported.Read(Settings::programFolder) == Settings::sampleFolder) { // a catalogue of its own begins with it
        project.Write(Settings::programFolder, ownFolder);
        project.Write(Settings::catalogueIdentifier, ownIdentifier);
    }
    cache.Finish();
    CopyNamedFiles(exported, SettingsFolder(folder), UniExtractFileDir(projectFile));
    return true;
}

void CopyDocuments(TVakDbs &database, const QString &from, const QString &to, RunReport &report, bool tellMissing)
{
    report.Step(TranslateWideText(u"!!Dokumente werden kopiert"_s), database.GetTableRecordCount(u"DOKU"_s));
    QSet<QString> copied;
    int count = 0;
    TVakDbsBlockReader reader;
    reader.Open(database, u"DOKU"_s);
    for (TVakRecord document; !report.Cancelled() && reader.Next(document);) {
        report.Position(++count);
        const QString name = document.ValueOrEmpty(u"D_FILE"_s);
        const QString source = from + u'\\' + name;
        if (name.isEmpty() || IsHttpUrl(name) || IsFullPathName(name) || !PathMap::IsInside(from, source) ||
            copied.contains(name))
            continue;
        // Noted before the file is looked for: when several rows name the same missing file, it is
        // told once.
        copied.insert(name);
        if (!IsExistingFile(source)) {
            if (tellMissing)
                report.Message(WideFormatText(TranslateWideText(u"!!Datei %s wurde nicht gefunden"_s),
                                              {PathMap::ToNative(source)}),
                               mlWarning);
            continue;
        }
        // New for each document, so that errors are told with its own path. They become warnings,
        // and the next document follows.
        TCVErrorCascade errors;
        CopyDocumentWithReferences(source, to + u'\\' + name, {.importedFolder = from, .isNewEdition = true}, &errors);
        for (int i = 0; i < errors.Count(); ++i)
            report.Message(PathMap::ToNative(source) + u": "_s + TranslateWideText(errors.GetError(i).Message),
                           mlWarning);
    }
}

QString ExportedDocuments(const QString &folder)
{
    return folder + u"\\documents"_s;
}
