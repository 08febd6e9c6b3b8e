/*
 * Builds a new medium in a hidden subfolder and then swaps it in by renames, so that what lay
 * there before can be put back. NewMedium lists the moves it makes; when Exchange fails on the
 * way, MoveBack undoes them from the last to the first. A note file in the medium's folder marks
 * its content as not whole: it is written before the first move and deleted after the last. The
 * free functions read that note for others. Both hidden folders go with the NewMedium object.
 */
#include "media/cd/medium_folder.h"

#include "base/file_system.h"
#include "base/path_map.h"
#include "base/shared_file.h"
#include "base/translation.h"
#include "config/config_facade.h"
#include "config/user_folder.h"
#include "dbbackends/h2_backend.h"

#include <fcntl.h>
#include <unistd.h>

namespace
{
// Listings and people do not see it.
const QString newFolder = u"\\.new-medium"_s;
const QString formerFolder = u"\\.former-medium"_s;
const QString dataFolder = u"\\Data"_s;

// Else a disk that is taken away could hold the names of the new files without their content.
void SyncDisk(const QString &folder)
{
    const int handle = open(QFile::encodeName(PathMap::ToNative(folder)).constData(), O_RDONLY | O_CLOEXEC);
    if (handle < 0)
        return;
    const auto release = qScopeGuard([handle] { close(handle); });
    if (syncfs(handle) != 0) // only now a stick or a share may tell that it fails
        throw EWriteError(folder);
}

// A slow disk takes minutes for that. False when the user cancels meanwhile.
bool WriteToDisk(const QString &folder, RunReport &report)
{
    QStringList files;
    FindFilesToList(files, folder, u"*"_s, true, true);
    const auto add = [](qint64 sum, const QString &file) { return sum + QueryFileSize(file); };
    // Each byte counts twice, once for each pass. Files of 3 MiB and 1 MiB give a total of 8 MiB:
    // the first pass starts four portions and ends at 4 MiB, where the second, which waits for
    // them, goes on.
    report.Step(TranslateWideText(u"!!Der Datenträger wird beschrieben"_s),
                2 * std::accumulate(files.begin(), files.end(), qint64(0), add));
    qint64 done = 0;
    // All begin before one is waited for: small files go together. Portions, so that the window lives on.
    for (const unsigned how : {SYNC_FILE_RANGE_WRITE, SYNC_FILE_RANGE_WAIT_BEFORE}) {
        for (const QString &name : std::as_const(files)) {
            QFile file(PathMap::ToNative(name));
            if (!file.open(QIODevice::ReadOnly))
                continue;
            constexpr qint64 portion = 1 << 20;
            for (qint64 start = 0; start < file.size(); start += portion) {
                sync_file_range(file.handle(), start, portion, how);
                report.Position(done + start);
                if (report.Cancelled())
                    return false;
            }
            done += file.size();
        }
    }
    // The passes above write content only; names and sizes of the files follow here.
    SyncDisk(folder);
    return true;
}

void MarkAsUnfinished(const QString &folder)
{
    if (QFileInfo(PathMap::ToNative(GetUnfinishedNote(folder))).isSymLink()) // somebody else's, to any file
        UniDeleteFile(GetUnfinishedNote(folder));
    ReplaceAtomically(PathMap::ToNative(GetUnfinishedNote(folder)), GetUnfinishedText().toUtf8() + "\r\n");
}

bool UnmarkAsUnfinished(const QString &folder)
{
    return UniDeleteFile(GetUnfinishedNote(folder));
}
} // namespace

QString GetUnfinishedText()
{
    return TranslateWideText(u"!!Dieses Medium ist nicht vollständig. Es muss neu erstellt werden."_s);
}

QString GetUnfinishedNote(const QString &folder)
{
    return folder + "\\UNFERTIG.txt"_L1;
}

bool IsMediumUnfinished(const QString &folder)
{
    return IsExistingFile(GetUnfinishedNote(folder));
}

void CheckMediumIsComplete(const QString &folder)
{
    if (!IsMediumUnfinished(folder))
        return;
    // Whoever makes a medium holds the lock of its note. A note that nobody has locked was left by
    // a run that ended early.
    const bool isBeingMade = FileLock::IsLocked(GetUnfinishedNote(folder));
    throw CVException(isBeingMade ? TranslateWideText(u"!!Dieses Medium wird gerade erstellt. Bitte warten Sie, bis es "
                                                      "vollständig ist."_s)
                                  : GetUnfinishedText());
}

bool IsMedium(const QString &folder)
{
    const QString projectFile = folder + "\\Vak.cvk"_L1;
    // The note alone decides when it is there, as a half exchanged medium can lack its project
    // file.
    if (IsMediumUnfinished(folder) || !IsExistingFile(projectFile))
        return IsMediumUnfinished(folder);
    try {
        TVakConfigExe config;
        config.SetMainConfigFile(projectFile, true);
        return UserFolder::IsMedium(config);
    } catch (const std::exception &) { // a damaged one can be the catalogue of an author
        return false;
    }
}

// Whether a former medium exists must be known before Exchange writes its note, for IsMedium says
// yes to each folder that has one.
NewMedium::NewMedium(const QString &mediumFolder)
    : m_mediumFolder(mediumFolder), m_folder(mediumFolder + newFolder), m_formerFolder(mediumFolder + formerFolder),
      m_hasFormer(IsMedium(mediumFolder))
{
    DeleteRest(mediumFolder);
    if (!UniForceDirectories(m_folder))
        throw EFolderCreateError(m_folder);
}

// Also what a killed run has left.
void NewMedium::DeleteRest(const QString &mediumFolder)
{
    for (const QString &folder : {newFolder, formerFolder})
        DeleteDirectoryTree(mediumFolder + folder, true);
}

// Once nobody has them open.
bool NewMedium::MoveData(const QString &mediumFolder)
{
    if (!UniDirectoryExists(mediumFolder + dataFolder))
        return false;
    UniForceDirectories(mediumFolder + formerFolder);
    TVakDbsDataBaseH2::MoveFiles(mediumFolder + dataFolder, mediumFolder + formerFolder + dataFolder);
    return true;
}

// Nothing of the medium is deleted before its data have moved, so a failure up to there takes a
// note away that was not there before. Afterwards the note stays, even on success: a NewMedium
// that is created next then takes what remains for a former medium.
void NewMedium::DeleteFormer(const QString &mediumFolder, const QStringList &parts)
{
    auto staysComplete = qScopeGuard([&, isComplete = !IsMediumUnfinished(mediumFolder)] {
        if (isComplete)
            UnmarkAsUnfinished(mediumFolder);
    });
    MarkAsUnfinished(mediumFolder);
    MoveData(mediumFolder);
    staysComplete.dismiss();
    DeleteRest(mediumFolder);
    for (const QString &part : parts) {
        if (UniDirectoryExists(mediumFolder + part) && DeleteDirectoryTree(mediumFolder + part, true) != 0)
            throw EFCreateError(mediumFolder + part);
    }
}

bool NewMedium::Exchange(const QStringList &parts, RunReport &report)
{
    if (!WriteToDisk(m_folder, report))
        return false;
    // The state is read before the note is written. The note goes only if every move was undone
    // and the medium was whole before.
    auto putBack = qScopeGuard([this, isComplete = !IsMediumUnfinished(m_mediumFolder)] {
        if (MoveBack() && isComplete)
            UnmarkAsUnfinished(m_mediumFolder);
    });
    MarkAsUnfinished(m_mediumFolder);
    // The data go first, as somebody may have them open: then there is hardly anything to undo.
    // This move does not pass through Move, so it is entered in the list here.
    if (MoveData(m_mediumFolder))
        m_moves.emplace_back(m_mediumFolder + dataFolder, m_formerFolder + dataFolder);
    for (const QString &part : parts) {
        if (PathExists(m_mediumFolder + part))
            Move(m_mediumFolder + part, m_formerFolder + part);
    }
    MoveFilesOf({});
    if (!UnmarkAsUnfinished(m_mediumFolder))
        throw EFCreateError(GetUnfinishedNote(m_mediumFolder));
    SyncDisk(m_mediumFolder); // before the former files are deleted
    // Up to here a failed flush also brings the former files back; from here on the destructor may
    // delete them.
    putBack.dismiss();
    return true;
}

// A free name takes the new entry with one rename, even a whole folder. Where both sides have a
// folder, its entries are handled one by one, so that other files in it stay.
void NewMedium::MoveFilesOf(const QString &subfolder)
{
    EnumerateDirectory(m_folder + subfolder, u"*"_s, [&](const QString &, const QFileInfo &entry) {
        const QString name = subfolder + u'\\' + entry.fileName();
        const QString target = m_mediumFolder + name;
        if (FileLock::IsCompanion(entry.fileName())) // others may hold the former one
            return true;
        if (!PathExists(target)) {
            Move(m_folder + name, target);
        } else if (entry.isDir() != UniDirectoryExists(target)) {
            throw EFCreateError(target, EEXIST);
        } else if (entry.isDir()) {
            MoveFilesOf(name);
        } else if (!m_hasFormer && !CompareFiles(target, m_folder + name)) {
            // Without a former medium, a file with other content is somebody else's and must not
            // get into the former folder, which the destructor deletes.
            const QString kept = FindFreeName(target, PathExists);
            Move(target, kept);
            Move(m_folder + name, target);
            m_renamed.emplace_back(target, kept);
        } else {
            Move(target, m_formerFolder + name);
            Move(m_folder + name, target);
        }
        return true;
    });
}

void NewMedium::Move(const QString &from, const QString &to)
{
    UniForceDirectories(UniExtractFileDir(to));
    if (!UniRenameFile(from, to))
        throw EFCreateError(to);
    m_moves.emplace_back(from, to);
}

// The order matters: a replaced file has two entries, target to former folder and then new folder
// to target. The second must be undone first to free the name. The first failure ends the way
// back, and the note stays.
bool NewMedium::MoveBack()
{
    for (; !m_moves.empty(); m_moves.pop_back()) {
        const auto &[from, to] = m_moves.back();
        if (!UniRenameFile(to, from))
            return false;
    }
    return true;
}
