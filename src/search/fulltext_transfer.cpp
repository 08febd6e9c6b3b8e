/*
 * Changes, copies and merges whole indexes. ChangeIndex is the frame for changes: it locks the
 * folder, clears up after an interrupted run, lets the given function write, and for a rebuild
 * puts a second folder in the place of the first. SharedIndex surrounds the writing, and its
 * destructor settles file names and access once the writer is gone. A copy for another catalogue
 * takes over the files and prunes them or, when the passwords differ, writes each text anew. A
 * merge copies entries of an update into the installed index.
 */
#include "search/fulltext_transfer.h"

#include "search/fulltext_process.h"

#include "base/file_system.h"
#include "base/path_copy.h"
#include "base/path_map.h"
#include "base/shared_file.h"
#include "base/translation.h"
#include "config/config_facade.h"

#include <cstdio>
#include <fcntl.h>

namespace
{
const QString indexName = u"\\Lucene"_s; // below the folder of a catalogue
const QString writtenByOthers = u"!!Ein anderes Programm schreibt gerade in den Volltextindex"_s;

void Tell(RunReport &report, const QString &text, TMessageLogType type = mlNormal)
{
    report.Message(TranslateText(text), type);
}

void TellCount(RunReport &report, const QString &text, qsizetype count)
{
    report.Message(WideFormatText(TranslateText(text), {count}));
}

bool Fail(RunReport &report, const TCVLuceneBase &index, TMessageLogType type = mlError)
{
    report.Message(index.GetLastError(), type);
    return false;
}

bool ExchangeFolders(const QString &a, const QString &b)
{
    // Linux swaps both names in one step, so neither is missing in between. Both must exist on one
    // file system that supports this; else ReplaceIndex falls back to renaming.
    return renameat2(AT_FDCWD, QFile::encodeName(PathMap::ToNative(a)).constData(), AT_FDCWD,
                     QFile::encodeName(PathMap::ToNative(b)).constData(), RENAME_EXCHANGE) == 0;
}

// Settings can name any folder, and network disks put their own things into all of them.
bool IsOfIndex(const QString &file)
{
    // Fits names such as _1a.cfs, _1a_2.del, segments_5 or password.check, but not notes.txt.
    // DeleteIndex deletes what fits, so a pattern that is too wide would cost foreign files.
    static const QRegularExpression ownName(
        u"^(_[0-9a-z]+(_[0-9a-z]+)?\\.(cf[sx]|fdt|fdx|fnm|frq|prx|nrm|ti[is]|tv[dfx]|"
        "del|[fs]\\d+)|segments(_[0-9a-z]+|\\.gen)|write\\.lock|password\\.check)$"_s,
        QRegularExpression::CaseInsensitiveOption);
    return ownName.match(UniExtractFileName(file)).hasMatch();
}

// Only the files of the index go; the rest moves into its new folder.
void DeleteIndex(const QString &folder, const QString &newFolder)
{
    // Hidden and special entries must be moved too, as rmdir fails while anything is left.
    const auto all = QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot;
    for (const QFileInfo &entry : QDir(PathMap::ToNative(folder)).entryInfoList(all)) {
        const QString file = folder + u'\\' + entry.fileName();
        // A folder is moved even if its name fits. Moved things get a free name, so they overwrite
        // nothing; without newFolder they stay where they are.
        if (!entry.isDir() && IsOfIndex(file))
            UniDeleteFile(file);
        else if (UniDirectoryExists(newFolder))
            UniRenameFile(file, FindFreeName(newFolder + u'\\' + entry.fileName(), PathExists));
    }
    QDir().rmdir(PathMap::ToNative(folder)); // if it is empty
}

// In one step, where the file system can do that.
bool ReplaceIndex(const QString &folder, const QString &by, const QString &old)
{
    if (!UniDirectoryExists(folder))
        return UniRenameFile(by, folder);
    if (ExchangeFolders(by, folder)) {
        // After the exchange the name in "by" leads to the former index.
        DeleteIndex(by, folder);
        return true;
    }
    // If the program ends between these two renames, folder is missing and old holds the index;
    // the next ChangeIndex renames it back.
    if (!UniRenameFile(folder, old))
        return false;
    if (!UniRenameFile(by, folder)) {
        UniRenameFile(old, folder);
        return false;
    }
    DeleteIndex(old, folder);
    return true;
}

// File by file, for a folder that cannot be exchanged.
bool ReplaceFilesOfIndex(const QString &folder, const QString &by)
{
    // Both indexes can have files of the same name, such as the segments_1 that SharedIndex
    // leaves, so the old ones go first.
    for (const QString &file : ListFilesInDirectory(folder, u"*"_s)) {
        if (IsOfIndex(file))
            UniDeleteFile(file);
    }
    return std::ranges::all_of(ListFilesInDirectory(by, u"*"_s), [&](const QString &file) {
        return UniRenameFile(file, folder + u'\\' + UniExtractFileName(file));
    });
}

bool CopyDocument(TCVLuceneBase &writer, TCVLucene &reader, const QString &key, RunReport &report)
{
    // Null is a text that could not be read; an empty one is a valid entry, such as that of a
    // scan, and gets copied.
    const QString content = reader.GetContent(key);
    if (!content.isNull() && writer.AddTextFile(key, content, reader.GetModified(key), reader.GetSourceTime(key)))
        return true;
    report.Message(WideFormatText(TranslateText(u"!!Fehler beim hinzufügen Dokument \"%s\""_s), {key}), mlError);
    return Fail(report, content.isNull() ? static_cast<TCVLuceneBase &>(reader) : writer);
}

// Whether all texts of the reader's index, but those, are in the writer's now.
bool CopyDocuments(TCVLuceneBase &writer, TCVLucene &reader, const QSet<QString> &excluded, RunReport &report)
{
    const TCVLucene::Reading reading(reader);
    if (!reading)
        return Fail(report, reader, mlWarning);
    const QStringList keys = reader.GetAllKeys();
    report.Step({}, keys.size());
    for (qsizetype i = 0; i < keys.size(); ++i) {
        report.Position(i);
        if (!excluded.contains(keys[i]) && !CopyDocument(writer, reader, keys[i], report))
            return false;
    }
    Tell(report, u"!!Volltext aktualisiert"_s);
    return true;
}
} // namespace

SharedIndex::SharedIndex(const QString &folder) : m_folder(folder)
{
    if (!MakeSharedFolder(PathMap::ToNative(folder)))
        throw EFolderCreateError(folder);
}

SharedIndex::~SharedIndex()
{
    const QStringList states = ListFilesInDirectory(m_folder, u"segments_*"_s);
    if (states.size() == 1) {                          // else a writer was killed, and the next one tidies up
        // Lucene finds the current state by the number in these names. If segments_7 becomes
        // segments_1, a segments.gen that still says 7 would contradict it, so it goes first.
        UniDeleteFile(m_folder + u"\\segments.gen"_s); // has the number, too
        UniRenameFile(states[0], m_folder + u"\\segments_1"_s);
        // NewOnly fails on a file that exists, so a password.check with content is kept.
        QFile(PathMap::ToNative(m_folder + u"\\password.check"_s)).open(QIODevice::NewOnly); // empty without one
    }
    // Comes last, to include the files renamed and created above.
    ShareFilesOf(m_folder);
}

bool ChangeIndex(const QString &indexFolder, bool rebuild, RunReport &report,
                 const std::function<bool(const QString &folder)> &write)
{
    // An administrator can have linked it to a larger disk, and a stranger to what somebody has there.
    const QFileInfo named(PathMap::ToNative(indexFolder));
    const bool isLinked = named.isSymLink();
    const QString folder = isLinked ? PathMap::FromNative(PathMap::FollowLinks(indexFolder)) : indexFolder;
    // The link is followed to an index or to an empty folder, but not to one that holds other
    // things.
    if (isLinked && !IndexExists(folder) && !QDir(named.filePath()).isEmpty()) {
        report.Message(EFCreateError(indexFolder, ELOOP).Message(), mlError);
        return false;
    }
    // Held until the function returns, as a second run would use the same old and new folders.
    const auto lock = FileLock::TryLock(folder, FileLock::Exclusive);
    if (!lock) {
        Tell(report, writtenByOthers, mlError);
        return false;
    }
    // What lies beside a linked folder is somebody else's, or on another disk.
    const QString prefix = folder + (isLinked ? u"\\_"_s : u"_"_s);
    // For a folder X these are X_Old and X_Merge beside it, for a linked one X\_Old and X\_Merge
    // inside.
    const QString old = prefix + u"Old"_s;
    const QString newFolder = prefix + u"Merge"_s;
    for (const QString &own : {old, newFolder}) {
        // DeleteIndex would go through such a link and delete index files at its target, so the
        // link itself goes first.
        if (QFileInfo(PathMap::ToNative(own)).isSymLink())
            UniDeleteFile(own);
    }
    // This state is left when a run ended between the two renames in ReplaceIndex: the only index
    // is then in old. Otherwise what is in old is a leftover.
    if (!UniDirectoryExists(folder) && IndexExists(old))
        UniRenameFile(old, folder);
    else
        DeleteIndex(old, folder);
    DeleteIndex(newFolder, folder);
    if (!rebuild) {
        const SharedIndex shared(folder);
        return write(folder);
    }

    Tell(report, u"!!Volltextindex neu aufbauen"_s);
    // Runs on success, too: after ReplaceFilesOfIndex it removes the emptied folder.
    const auto discard = qScopeGuard([&] { DeleteIndex(newFolder, folder); });
    {
        // The block ends before the folders change places, so the destructor still finds its files
        // under newFolder.
        const SharedIndex shared(newFolder);
        if (!write(newFolder))
            return false;
    }
    Tell(report, u"!!Volltextindex neu aufgebaut. Verschiebe Verzeichnisse"_s);
    if (isLinked ? ReplaceFilesOfIndex(folder, newFolder) : ReplaceIndex(folder, newFolder, old))
        return true;
    Tell(report, u"!!Fehler beim Verschieben!"_s, mlError);
    return false;
}

void StoreFulltextPassword(TVakConfig &config, const QString &password)
{
    if (password.isEmpty())
        config.DeleteKey(Settings::fulltextPasswordKey);
    else
        config.WriteEncryptedString(Settings::fulltextPasswordKey, password);
}

// Copying

bool TVakCopyLuceneWorker::Run(RunReport &report)
{
    Tell(report, u"!!Lucene-Volltextindex wird kopiert"_s);
    DeleteDirectoryTree(TargetFolder, true);
    TCVLucene source(m_sourceConfig.Read(Settings::fulltextFolder),
                     m_sourceConfig.ReadEncryptedString(Settings::fulltextPasswordKey));
    const bool hasSamePassword = source.Password == Password;
    if (!hasSamePassword && TargetConfig)
        StoreFulltextPassword(*TargetConfig, Password);
    if (!IndexExists(source.IndexPath)) {
        Tell(report, u"!!Es ist kein gültiger Lucene-Volltextindex vorhanden!"_s, mlWarning);
        return true;
    }

    const bool hasReference = !ReferenceFolder.isEmpty() && IndexExists(ReferenceFolder + indexName);
    TCVLucene reference(hasReference ? ReferenceFolder + indexName : QString(), Password);
    QStringList known;
    if (hasReference) {
        Tell(report, u"!!Bestimmung gültiger Dokumente"_s);
        if (reference.ReadOpen() != 0)
            return Fail(report, reference);
        known = reference.GetAllKeys();
        TellCount(report, u"!!%d Dokumente im Volltext vorhanden"_s, known.size());
    }
    // Leaves out what the reference already has with the same text. If it has A with "x", then A
    // with "x" is skipped, while A with "z" and an unknown B are taken. The reference is asked for
    // known keys only, so it is open whenever it is needed.
    const auto belongs = [&, known = QSet<QString>(known.begin(), known.end())](const QString &key, TCVLucene &index) {
        return (!OnAcceptKey || OnAcceptKey(key)) &&
               (!known.contains(key) || reference.GetContent(key) != index.GetContent(key));
    };
    const SharedIndex shared(TargetFolder);
    // Files encrypted with another password cannot be taken over as they are.
    std::optional<qsizetype> count =
        hasSamePassword ? Prune(source.IndexPath, belongs, report) : Rebuild(source, belongs, report);
    if (report.Cancelled()) {
        Tell(report, u"!!Abbruch durch Benutzer!"_s);
        // The count of a cancelled run is partial; without it the folder is deleted below and the
        // result is false.
        count.reset();
    } else if (count) {
        TellCount(report, u"!!%d Dokumente im Volltext gültig"_s, *count);
    }
    // No folder is left after a failure or when no document belongs there, but only the failure
    // returns false.
    if (count.value_or(0) == 0)
        DeleteDirectoryTree(TargetFolder, true);
    return count.has_value();
}

// Copies the whole index and takes out what does not belong there.
std::optional<qsizetype> TVakCopyLuceneWorker::Prune(const QString &source, const Selection &belongs,
                                                     RunReport &report) const
{
    // Shared, so that several copies can run at once, but not while ChangeIndex holds its
    // exclusive lock.
    const auto lock = FileLock::TryLock(source, FileLock::Shared);
    if (!lock) {
        Tell(report, writtenByOthers, mlError);
        return {};
    }
    TCVPathCopy files;
    // IsOfIndex accepts this name, but in the copy the file would look like an open writer.
    files.ExcludedFolders = {u"write.lock"_s};
    files.Accepts = [folder = StripTrailingDelimiters(source)](const QString &file) {
        // Only files directly in the folder: with a linked index, files with fitting names can
        // also lie in \_Old and \_Merge below it.
        return UniExtractFileDir(file) == folder && IsOfIndex(file);
    };
    if (!files.Execute(source, TargetFolder, report))
        return {};
    TCVLucene copy(TargetFolder, Password);
    const auto fail = [&]() -> std::optional<qsizetype> {
        Fail(report, copy);
        return {};
    };
    if (copy.ReadOpen() != 0)
        return fail();
    // The keys are listed before the first removal, so removing does not disturb the loop.
    const QStringList keys = copy.GetAllKeys();
    TellCount(report, u"!!%d Dokumente im Volltext vorhanden"_s, keys.size());
    report.Step({}, keys.size());
    qsizetype count = 0;
    for (qsizetype i = 0; i < keys.size() && !report.Cancelled(); ++i) {
        report.Position(i);
        if (belongs(keys[i], copy))
            ++count;
        else if (!copy.RemoveDocument(keys[i]))
            return fail();
    }
    if (copy.ReadClose() != 0 || !copy.Touch())
        return fail();
    return count;
}

std::optional<qsizetype> TVakCopyLuceneWorker::Rebuild(TCVLucene &source, const Selection &belongs,
                                                       RunReport &report) const
{
    const auto writer = NewFulltextWriter(m_sourceConfig.Read(Settings::fulltextOwnProcess), TargetFolder, Password);
    Tell(report, u"!!Index für Update öffnen"_s);
    if (writer->WriteOpen(true) != 0) {
        Tell(report, u"!!Fehler bei Öffnen Lucene-Volltextindex"_s, mlError);
        Fail(report, *writer);
        return {};
    }
    const TCVLucene::Reading reading(source);
    if (!reading) {
        Fail(report, source);
        return {};
    }
    const QStringList keys = source.GetAllKeys();
    TellCount(report, u"!!%d Dokumente im Volltext vorhanden"_s, keys.size());
    report.Step({}, keys.size());
    qsizetype count = 0;
    for (qsizetype i = 0; i < keys.size() && !report.Cancelled(); ++i) {
        report.Position(i);
        // A text that cannot be copied gives a message and is not counted, but the run goes on. In
        // CopyDocuments the first such failure ends the merge.
        if (belongs(keys[i], source) && CopyDocument(*writer, source, keys[i], report))
            ++count;
    }
    Tell(report, u"!!Optimiere Index"_s);
    if (writer->WriteClose() != 0) {
        Fail(report, *writer);
        return {};
    }
    return count;
}

// Merging

bool TVakMergeLuceneWorker::Run(RunReport &report)
{
    Tell(report, u"!!Volltextindex aktualisieren"_s);
    if (!UniDirectoryExists(SourcePath))
        return true;
    TCVLucene update(SourcePath, Password);
    if (update.ReadOpen() != 0)
        return Fail(report, update, mlWarning);
    const QStringList keys = update.GetAllKeys();
    TellCount(report, u"!!%d Einträge zu aktualiseren"_s, keys.size());
    if (keys.isEmpty())
        return true;
    // An installed index with a password is written anew in a second folder. Without a password,
    // or without an index so far, the entries go straight into TargetPath.
    const bool rebuild = !Password.isEmpty() && IndexExists(TargetPath);
    return ChangeIndex(TargetPath, rebuild, report, [&](const QString &folder) {
        const auto writer = NewFulltextWriter(rebuild && External, folder, Password);
        if (writer->WriteOpen(!IndexExists(folder)) != 0) {
            Tell(report, u"!!Fehler bei Öffnen Lucene-Volltextindex"_s, mlError);
            return Fail(report, *writer);
        }
        // Reads TargetPath, not folder: during a rebuild the installed index stays there until
        // ChangeIndex replaces it.
        TCVLucene installed(TargetPath, Password);
        // Texts that the update brings are left out here. With A and B installed and B and C in
        // the update, A comes from the first and B and C from the second.
        if (rebuild && !CopyDocuments(*writer, installed, QSet<QString>(keys.begin(), keys.end()), report))
            return false;
        if (!CopyDocuments(*writer, update, {}, report))
            return false;
        Tell(report, u"!!Optimierung des Index"_s);
        // When this returns false in a rebuild, ChangeIndex discards the new folder and the
        // installed index stays.
        return writer->WriteClose() == 0 || Fail(report, *writer);
    });
}
