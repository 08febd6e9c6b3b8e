#pragma once

#include "base/shared_file.h"

// Whether those who may write the file, and nobody else, may also make others beside it. All users must come to the
// same answer, and at any time: in a shared folder the file belongs to whoever replaced it last.
bool HasRightsOfFolder(const QString &nativeFile);

// Lets several programs share the files of one H2 database: many read or one writes. Whoever has to wait is seen by
// those who hold the database, so that they can give way; new readers leave precedence to a waiting writer.
//
// A writer that others keep waiting for long can go on with a working copy, "TSLocal.1.tmp" beside the database. All
// programs then use the copy, until one of them finds nobody else and copies it back.
class TH2LockObject
{
public:
    // The folder has the stored form. readOnly: nothing can be written there.
    TH2LockObject(const QString &folder, const QString &name, bool readOnly, bool allowTempCopy);

    // Called again and again during a wait, to let go what others may be waiting for.
    std::function<void()> OnWait;
    // After this time a writer makes a copy.
    int CopyAfterMs = 5000;

    // These wait as long as another program holds the database; the user can go on waiting or close the program, then
    // they raise. A lock that is held already is exchanged.
    void LockForRead();
    void LockForWrite(); // raises at once for a read-only folder
    // The same without a wait; false when it is not to be had.
    bool TryLockForWrite();
    void Release();
    void Wait(const std::function<bool()> &attempt);

    // Where the database is; known once it is locked.
    QString GetActiveDir() const { return GetDir(m_copy); }
    // Whether another program waits for what this one holds, or has gone on with a copy.
    bool MustRelease() const;
    // Exchanges all files in one step. They are written into the given folder; false when they shall stay. Needs the
    // lock of a writer. Cleanup then brings the new ones home.
    bool ReplaceFiles(const std::function<bool(const QString &folder)> &write);
    // Copies a working copy back and deletes those that nobody uses. Call it without a lock.
    void Cleanup();

private:
    QString GetDir(const QString &copy) const { return copy.isEmpty() ? m_folder : m_folder + u'\\' + copy; }
    // All locks lie in the database's own folder.
    std::unique_ptr<FileLock> TryLockCopy(const QString &copy, FileLock::Kind kind) const;
    QString LockName(const QString &kind) const { return m_folder + u'\\' + m_name + kind; }

    void Mark(const QString &kind);
    QString GetLockMessage() const; // for people, with the users that hold the database

    // These need the announcement.
    void SwitchToWorkingCopy();
    QString GetNewCopy() const; // a name that is free
    void CopyDatabase(const QString &target);

    QString ReadActiveCopy() const;
    void WriteActiveCopy(const QString &copy);

    const QString m_folder;
    const QString m_name;
    const bool m_readOnly;
    const bool m_allowTempCopy;
    QString m_copy; // the name of the working copy's folder; empty while there is none
    std::unique_ptr<FileLock> m_lock;
    std::unique_ptr<FileLock> m_announcement; // of a writer, from before it waits until it has written
    std::unique_ptr<FileLock> m_marker;       // names the user to those who wait
};
