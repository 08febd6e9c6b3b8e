#pragma once

#include "base/shared_file.h"

// Lets several programs share the files of one H2 database: many read or one writes. Whoever has to wait is seen by
// those who hold the database, so that they can give way; new readers leave precedence to a waiting writer.
class TH2LockObject
{
public:
    // The folder has the stored form.
    TH2LockObject(const QString &folder, const QString &name, bool readOnly);

    // These wait as long as another program holds the database; the user can go on waiting or close the program, then
    // they raise. A lock that is held already is exchanged.
    void LockForRead();
    void LockForWrite(); // raises at once for a read-only folder
    void Release();

    // Whether another program waits for what this one holds.
    bool IsOtherWaiting() const;

private:
    void Wait(const std::function<bool()> &attempt);
    void Mark(const QString &kind);
    QString GetLockMessage() const; // for people, with the users that hold the database
    QString LockName(const QString &kind = {}) const { return m_folder + u'\\' + m_name + kind; }

    const QString m_folder;
    const QString m_name;
    const bool m_readOnly;
    std::unique_ptr<FileLock> m_lock;
    std::unique_ptr<FileLock> m_announcement; // of a writer, from before it waits until it has written
    std::unique_ptr<FileLock> m_marker;       // names the user to those who wait
};
