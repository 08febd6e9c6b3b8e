#pragma once

#include "base/exceptions.h"
#include "base/number_date_text.h"
#include "base/paths.h"

#include <QFile>
#include <QFileInfo>
#include <QPixmap>

// Files and folders by paths in the stored form. Tests answer false where something cannot be read; nothing raises
// unless its comment says so.

QString GetApplicationExeName();
// Without trailing "\".
QString GetApplicationDir();
// A file or folder that is installed with the programs: beside the running one, else beside this library, which
// programs of others load from where it lies. Where it is missing, the name that it has beside the program.
QString FindInstalled(const QString &name);
QString UniGetCurrentDir();
bool UniSetCurrentDir(const QString &path);

// Existence, attributes, dates and sizes.
bool IsExistingFile(const QString &fileName); // false for a folder
bool PathExists(const QString &path);         // whether the name is taken, also by a link that leads nowhere
bool UniDirectoryExists(const QString &path);
inline bool IsDirectoryPath(const QString &path)
{
    return UniDirectoryExists(path);
}
bool IsHiddenFile(const QString &path); // true also for what cannot be read
enum FileAttr { faReadOnly = 1, faHidden = 2, faDirectory = 16 };
bool HasFileAttr(const QString &name, int attr);
// Local time; false for a folder or a missing file.
bool GetFileWriteTime(const QString &fileName, TDateTime &dateTime);
// -1 for a folder or a missing file.
qint64 QueryFileSize(const QString &fileName);
inline qint64 GetFileSizeByName(const QString &name)
{
    return QueryFileSize(name);
}
// In bytes, for this user. More than any disk holds where the system cannot tell it.
qint64 GetFreeSpace(const QString &folder);
// Date and time packed into 32 bits, in steps of two seconds, local time; -1 for a missing file. Stored with copied
// files and compared, because media keep no finer time.
qint32 DosDateTime(const QDateTime &local);
QDateTime FromDosDateTime(qint32 dosDateTime);
qint32 QueryFileAge(const QString &fileName);
int SetFileAgeByName(const QString &fileName, qint32 dosDateTime); // 0 or the system's error code
// Whether the target has to be copied anew: it is missing or older.
bool SourceIsNewer(const QString &target, const QString &source);
// False for network, optical and removable drives, whose files are better copied before they are shown.
bool IsOnFixedDrive(const QString &path);
// Whether the folder lies, or would lie, on a share that a file manager has opened (GVFS). Files can be made there, but
// not changed.
bool IsOnShareOfFileManager(const QString &folder);
// A disc or a locked stick: nobody can write there, as long as it is that. On a share others may.
bool IsOnDisc(const QString &folder);
// Whether other disks or shares are mounted right below: these may not answer when they are looked at.
bool HasMounts(const QString &folder);
// Whether the file, or a new one of that name, cannot be written. With ignoreSharing a lock of another program is none.
bool IsFileWriteProtected(const QString &fileName, bool ignoreSharing);
// Creates the file's folder when needed.
bool CanWriteFile(const QString &fileName);

// Names for temporary files. The file is not made; the name is free at the moment.
QString GetTempDirectory(); // raises CVException when it cannot be written
QString MakeRandomFileName(const QString &dir, const QString &ext);
QString MakeTempFileName(const QString &ext);
QString MakeTempFileNameIn(const QString &ext, const QString &subDir);
bool IsDirectoryWritable(const QString &dir); // creates it when missing
bool CreateWritableDirectory(const QString &dir);
bool CanCreateFileIn(const QString &dir);

// Such a name for the caller's own use: whatever has become a file under it is deleted with the object.
class TempFile
{
public:
    explicit TempFile(const QString &ext) : m_name(MakeTempFileName(ext)) {}
    ~TempFile();
    Q_DISABLE_COPY_MOVE(TempFile)
    operator const QString &() const { return m_name; }

private:
    const QString m_name;
};

// A new file that is deleted when the stream goes. Only this user can read it unless it is shared. Raises
// EFCreateError.
class TTempFileStream : public QFile
{
public:
    explicit TTempFileStream(const QString &fileName, bool shared = false);
    ~TTempFileStream() override;
    const QString &FileName() const { return m_fileName; }

private:
    QString m_fileName;
};

// Changing files and folders.
// With all missing parents. An empty path raises CVException.
bool UniForceDirectories(const QString &path);
bool UniDeleteFile(const QString &name);
bool UniRemoveDir(const QString &path);                             // an empty one
bool UniRenameFile(const QString &oldName, const QString &newName); // never over an existing file
// A read-only file can be deleted as it is here, so the flag makes no difference.
inline bool ForceDeleteFile(const QString &fileName, bool /*clearReadOnly*/)
{
    return UniDeleteFile(fileName);
}
bool DeleteFileAndClearName(QString &fileName); // clears the name when the file is gone
inline void DeleteFileQuiet(const QString &fileName)
{
    UniDeleteFile(fileName);
}

// Empties a folder and its sub-folders and, with removeDirs, removes it. Links are removed, never followed. Returns 1
// when the folder should have gone and is still there. Windows stay alive.
int DeleteDirectoryTree(const QString &dir, bool removeDirs, bool keepFiles = false, QStringList *errorList = nullptr);
inline int DeleteDirectory(const QString &dir, bool removeDirs, bool keepFiles = false,
                           QStringList *errorList = nullptr)
{
    return DeleteDirectoryTree(dir, removeDirs, keepFiles, errorList);
}
// With removeDirs also the folders that became empty. False unless every matching file is gone.
bool DeleteFilesInDirectory(const QString &dir, const QString &mask, bool removeDirs, bool recursive);

// Contents.
// These raise EFOpenError and EFCreateError.
void OpenToRead(QFile &file, const QString &fileName, QIODevice::OpenMode extra = {});
void OpenToWrite(QFile &file, const QString &fileName, QIODevice::OpenMode mode);
// Whether an open file lies in a folder, or is it, of which PathMap::FollowLinks has told the place before: whoever can
// write there can put a link in the place of any path, at any moment.
bool IsOpenIn(const QString &place, const QFile &file);
int CreateFileRaw(const QString &fileName); // -1 on failure
qint64 WriteFileRaw(int handle, const void *buffer, qint64 count);
void CloseFileRaw(int handle);
// Leaves the data alone when the file does not exist; raises when it cannot be read.
void ReadFileToString(const QString &fileName, QByteArray &data);
void WriteStringToFile(const QString &fileName, const QByteArray &data);
// The resource ":/TYPE/NAME" of this library. Raises CVException when there is none.
bool SaveResourceToFile(const QString &resName, const QString &resType, const QString &fileName);
// The picture of an icon file, or the icon of the file's type.
QPixmap ExtractIconFromFile(const QString &fileName, bool large, int index);
// A missing file counts as an empty name: two of them are equal. Raises CVException when a file cannot be opened.
bool CompareFiles(const QString &fileA, const QString &fileB);
quint32 FileCrc32(const QString &fileName); // 0 when the file does not exist
bool FileCrcInList(const QString &fileName, std::span<const quint32> values);
// Appends to a UTF-16 log. A log of more than maxSize bytes is first renamed to "name_2.ext", over the one before.
void WriteTextToFileCapped(const QString &fileName, const QString &text, bool withTimestamp, qint64 maxSize,
                           bool blankLineAfter);

// The version of a program or library stands in a text beside it, "<file>.version": the version in the first line, the
// product's name in the second. Those for Windows carry both inside. Else empty. No name: the running program.
QString GetFileVersionText(const QString &fileName = {});
QString GetProductNameLower(const QString &fileName);

// Loads a library by its path, never by a search; null on failure. Flags as for dlopen, 0 for the usual ones.
void *UniLoadLibraryEx(const QString &name, int flags);
inline void *UniLoadLibrary(const QString &name)
{
    return UniLoadLibraryEx(name, 0);
}

// Listing. Masks ignore case, "*.*" is every file. Names come sorted, the files of a folder before those of its
// sub-folders. No folder means the current one; a missing one gives nothing.
enum ListMode { FullRecursive = 0, RelativeRecursive = 1, RelativeTopOnly = 2, FullTopOnly = 3 };
void FindFilesToList(QStringList &list, const QString &dir, const QString &mask = QStringLiteral("*.*"),
                     bool fullNames = true, bool recursive = false, bool processMessages = false);
void FindFilesByMode(QStringList &list, const QString &dir, const QString &mask, ListMode mode);
QStringList ListFilesInDirectory(const QString &dir, const QString &mask = QStringLiteral("*.*"));
QByteArrayList ListFilesInDirectoryAnsi(const QString &dir, const QString &mask = QStringLiteral("*.*"));
QStringList FindFoldersByMode(const QString &dir, ListMode mode, bool upperCase = false);
// Leaves out the files of the folders in excludedDirs (full, upper case, no trailing "\") with their sub-folders, and
// the files in excludedFiles (upper case, relative to the program's folder). Returns the size of all files listed, -1
// without excludedFiles.
qint64 FindFilesExcluding(const QString &dir, const QString &mask, ListMode mode, QStringList &upperNames,
                          QStringList &names, const QStringList &excludedDirs, const QStringList *excludedFiles);
QString FirstFileInDirectory(const QString &dir, const QString &mask, ListMode mode); // upper case
// Calls back for every file and folder of one folder until the callback returns false. The folder ends with "\".
void EnumerateDirectory(const QString &dir, const QString &mask,
                        const std::function<bool(const QString &folder, const QFileInfo &entry)> &callback);
// By last-write time, equal ones by name.
void SortFilesByDate(QStringList &list, bool descending);
