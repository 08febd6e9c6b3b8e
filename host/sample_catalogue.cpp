/*
 * Makes the user's own sample catalogue from the program's sample folder and opens it.
 * MakeSampleFolder builds under a lock in a second folder beside the target, where FillFolder
 * copies the files, writes the project file and fills the database; only a complete folder takes
 * the target's place. FillFolder also stores a checksum of the source in the project file, which
 * OpenSampleCatalogue compares after opening, to offer a new copy when it differs.
 */
#include "host/sample_catalogue.h"

#include "host/catalogue.h"

#include "base/file_system.h"
#include "base/path_copy.h"
#include "base/path_map.h"
#include "base/translation.h"
#include "base/user_interaction.h"
#include "config/config_file.h"
#include "config/program_settings.h"
#include "config/user_folder.h"
#include "config/user_settings.h"
#include "db/sample_reader.h"
#include "search/fulltext_run.h"

#include <QDirIterator>
#include <QLockFile>

namespace
{
const QString versionKey = u"INSTALL\\SampleVersion"_s; // of the folder that the catalogue was made from

QString SourceFolder()
{
    const QString program = QCoreApplication::applicationDirPath();
    const QString installed = program + "/sample"_L1;
    // With the program in /work/build/bin this second place is /work/sample.
    return QFileInfo::exists(installed) ? installed : QDir::cleanPath(program + "/../../sample"_L1);
}

QString TargetFolder()
{
    return PathMap::DataFolder() + u'/' + Settings::sampleFolder;
}

QString ProjectFile(const QString &nativeFolder)
{
    return PathMap::FromNative(nativeFolder + "/catalogue.cvk"_L1);
}

QString SourceVersion()
{
    QStringList files;
    for (QDirIterator it(SourceFolder(), QDir::Files, QDirIterator::Subdirectories); it.hasNext();) {
        const QString file = it.next();
        // The path counts from the source folder on, so the place of installation does not matter,
        // but a renamed file changes the version as much as a changed one.
        files << file.mid(SourceFolder().size()) + QString::number(FileCrc32(file), 16);
    }
    // A folder is listed in no fixed order; unsorted, the same files could give another checksum.
    files.sort();
    return QString::number(TextChecksum(files.join(u' ')), 16);
}

void FillFolder(const QString &folder, RunReport &report)
{
    for (const QString &name : QDir(SourceFolder()).entryList(QDir::AllEntries | QDir::NoDotAndDotDot))
        CopyFromSample(name, folder);
    TVakConfigExe config;
    config.SetMainConfigFile(ProjectFile(folder), true);
    config.WriteString(versionKey, SourceVersion());
    config.Write(Settings::programFolder, Settings::sampleFolder);
    for (const auto &language : {Settings::viewerLanguage, Settings::databaseLanguage, Settings::documentLanguage})
        config.Write(language, GetTranslationLanguage());

    // The index comes after the tables have their rows, and the connection ends before the caller
    // renames the folder.
    TVakDbsExe database;
    database.SetConfig(&config);
    database.CreateDatabase(true);
    database.SetConnected(true);
    FillTablesFromTexts(database, folder, report);
    UpdateCatalogueIndex(database, report);
    database.SetConnected(false);
}

// Under another name until it is complete.
void MakeSampleFolder(bool replace)
{
    const QString target = TargetFolder();
    const QString unfinished = target + ".new"_L1;
    QDir().mkpath(PathMap::DataFolder());
    // The lock file lies beside the folder, which is deleted and renamed below, and it needs the
    // data folder made above.
    QLockFile lock(unfinished + ".lock"_L1);
    lock.lock(); // another program may be making it
    // Asked only under the lock: a program that waited here finds the other's finished folder and
    // leaves.
    if (!replace && QFile::exists(target))
        return;
    // Nor does it stay on a disk that is full.
    const auto discard = qScopeGuard([&] { QDir(unfinished).removeRecursively(); });
    const auto report =
        UserInteraction::Current().StartProgress(TranslateText(u"!!Der Beispielkatalog wird angelegt"_s), false, false);
    report->Step(TranslateText(u"!!Ein kleiner Katalog, in dem alles ausprobiert werden kann."_s));
    try {
        QDir(unfinished).removeRecursively();
        FillFolder(unfinished, *report);
        const QString settings = u'/' + UserFolder::settingsFile; // with the user's address and language
        // Must come before the old folder goes. At the first start there is no such file, and copy
        // just returns false.
        QFile::copy(target + settings, unfinished + settings);
        // Removed only now, so a failure while filling leaves the old catalogue as it was. After
        // the rename the guard finds nothing to remove.
        QDir(target).removeRecursively();
        if (!UniRenameFile(PathMap::FromNative(unfinished), PathMap::FromNative(target)))
            throw EFolderCreateError(PathMap::FromNative(target));
    } catch (const std::exception &e) {
        throw CVException(TranslateText(u"!!Der Beispielkatalog lässt sich nicht anlegen:"_s) + u"\r\n\r\n"_s +
                          GetExceptionTextW(e));
    }
}

TMsgDlgBtn AskToMakeAnew(const QString &reason)
{
    return MessageDialogOwned(
        reason + u"\r\n\r\n"_s +
            TranslateText(u"!!Soll er neu angelegt werden? Was in ihm geändert wurde, geht verloren."_s),
        mtConfirmation, {mbYes, mbNo}, mbNo);
}
} // namespace

void CopyFromSample(const QString &name, const QString &folder)
{
    const QString source = SourceFolder();
    const auto copy = [&](const QString &file) {
        // mid keeps the slash: with a source of /p/sample, the file /p/sample/db/a.txt ends up as
        // folder + /db/a.txt.
        CopyFileWithOptions(PathMap::FromNative(file), PathMap::FromNative(folder + file.mid(source.size())), false);
    };
    const QString path = source + u'/' + name;
    if (QFileInfo(path).isFile())
        return copy(path);
    // Only files are visited, so an empty folder is not copied.
    for (QDirIterator it(path, QDir::Files, QDirIterator::Subdirectories); it.hasNext();)
        copy(it.next());
}

void FillTablesFromTexts(TVakDbsBase &database, const QString &nativeFolder, RunReport &report)
{
    const SampleTables tables =
        ReadSampleTables(PathMap::FromNative(nativeFolder), *database.GetConfig().GetDataBaseDescription());
    report.Step({}, qint64(tables.size()));
    int written = 0;
    // One table at a time, so that the progress moves. If one fails, the exception skips the
    // removal below and the texts remain.
    for (const auto &table : tables) {
        WriteSampleTables(database, {table});
        report.Position(++written);
    }
    // From here on the database holds what they said.
    for (const QFileInfo &text : QDir(nativeFolder).entryInfoList({u"*.txt"_s, u"*.md"_s}, QDir::Files))
        QFile::remove(text.filePath());
}

void OpenSampleCatalogue(Catalogue &catalogue)
{
    MakeSampleFolder(false);
    try {
        catalogue.Open(ProjectFile(TargetFolder()));
    } catch (const std::exception &e) {
        // If the user declines, the function returns normally, and the caller gets no exception.
        if (AskToMakeAnew(GetExceptionTextW(e)) == mbYes)
            RemakeSampleCatalogue(catalogue);
        return;
    }
    const QString version = SourceVersion();
    if (catalogue.Config().ReadString(versionKey) == version)
        return;
    const TMsgDlgBtn answer = AskToMakeAnew(TranslateText(u"!!Das Programm hat einen neueren Beispielkatalog."_s));
    if (answer == mbYes)
        RemakeSampleCatalogue(catalogue);
    else if (answer == mbNo)
        catalogue.Config().WriteString(versionKey, version);
}

void RemakeSampleCatalogue(Catalogue &catalogue)
{
    // The folder that holds the project is about to be deleted. If making the new one fails, the
    // exception leaves the catalogue closed.
    catalogue.Close();
    MakeSampleFolder(true);
    catalogue.Open(ProjectFile(TargetFolder()));
}
