#include "media/cd/medium_folder.h"

#include "base/file_system.h"
#include "base/installation_keys.h"
#include "base/path_map.h"
#include "base/shared_file.h"
#include "base/translation.h"
#include "config/user_folder.h"
#include "media/cd/user_entries.h"

#include <fcntl.h>
#include <unistd.h>

namespace
{
// Listings and people do not see it.
const QString newFolder = u"\\.new-medium"_s;

// Else a disk that is taken away could hold the names of the new files without their content.
void SyncDisk(const QString &folder)
{
    const int handle = open(QFile::encodeName(PathMap::ToNative(folder)).constData(), O_RDONLY | O_CLOEXEC);
    if (handle < 0)
        return;
    syncfs(handle);
    close(handle);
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

void MarkAsUnfinished(const QString &folder)
{
    ReplaceAtomically(PathMap::ToNative(GetUnfinishedNote(folder)), GetUnfinishedText().toUtf8() + "\r\n");
}

bool UnmarkAsUnfinished(const QString &folder)
{
    return UniDeleteFile(GetUnfinishedNote(folder));
}

void CheckMediumIsComplete(const QString &folder)
{
    if (!IsMediumUnfinished(folder))
        return;
    const bool isBeingMade = FileLock::IsLocked(GetUnfinishedNote(folder));
    throw CVException(isBeingMade ? TranslateWideText(u"!!Dieses Medium wird gerade erstellt. Bitte warten Sie, bis es "
                                                      "vollständig ist."_s)
                                  : GetUnfinishedText());
}

bool IsMedium(const QString &folder)
{
    const QString projectFile = folder + "\\Vak.cvk"_L1;
    if (IsMediumUnfinished(folder) || !IsExistingFile(projectFile))
        return IsMediumUnfinished(folder);
    try {
        TVakConfigExe config;
        config.SetMainConfigFile(projectFile, true);
        return UserFolder::IsMedium(config);
    } catch (const std::exception &) { // a damaged one can be replaced as well
        return QFile::exists(InstallationKeys::GetPublishedFile(PathMap::ToNative(folder)));
    }
}

NewMedium::NewMedium(const QString &mediumFolder)
    : m_mediumFolder(mediumFolder), m_folder(mediumFolder + newFolder),
      m_formerFolder(UserEntries::GetFormerFolder(mediumFolder)), m_hasFormer(IsMedium(mediumFolder))
{
    DeleteRest(mediumFolder);
    if (!UniForceDirectories(m_folder))
        throw EFolderCreateError(m_folder);
}

void NewMedium::DeleteRest(const QString &mediumFolder)
{
    DeleteDirectoryTree(mediumFolder + newFolder, true);
}

bool NewMedium::Exchange(const QStringList &parts, const std::function<bool(const QString &formerFolder)> &takeEntries)
{
    SyncDisk(m_folder);
    auto putBack = qScopeGuard([this] { MoveBack(); });
    MarkAsUnfinished(m_mediumFolder);
    UserEntries::MoveDataAside(m_mediumFolder);
    if (!takeEntries(m_formerFolder))
        return false;
    for (const QString &part : parts) {
        if (PathExists(m_mediumFolder + part))
            Move(m_mediumFolder + part, m_formerFolder + "\\Medium"_L1 + part);
    }
    MoveFilesOf({});
    // Now its entries are in the new one. There it goes with what is left of that folder.
    if (UniDirectoryExists(m_formerFolder))
        Move(m_formerFolder, m_folder + "\\Medium.alt"_L1);
    if (!UnmarkAsUnfinished(m_mediumFolder))
        throw EFCreateError(GetUnfinishedNote(m_mediumFolder));
    putBack.dismiss();
    SyncDisk(m_mediumFolder); // before the former files are deleted
    return true;
}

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
            const QString kept = FindFreeName(target, PathExists);
            Move(target, kept);
            Move(m_folder + name, target);
            m_renamed.emplace_back(target, kept);
        } else {
            Move(target, m_formerFolder + "\\Medium"_L1 + name);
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

// Where that is not possible the note stays, and what users have entered lies aside.
void NewMedium::MoveBack()
{
    while (!m_moves.empty()) {
        const auto &[from, to] = m_moves.back();
        if (!UniRenameFile(to, from))
            return;
        m_moves.pop_back();
    }
    if (UserEntries::MoveDataBack(m_mediumFolder))
        UnmarkAsUnfinished(m_mediumFolder);
}
