#include "dbbackends/h2_locks.h"

#include "base/app_loop.h"
#include "base/paths.h"
#include "base/system_environment.h"
#include "base/translation.h"

namespace
{
const QString announcementKind = u".waitforwrite"_s;
const QString waitingKind = u".waiting"_s;
const QString readerKind = u".read"_s;
const QString writerKind = u".write"_s;
} // namespace

TH2LockObject::TH2LockObject(const QString &folder, const QString &name, bool readOnly)
    : m_folder(folder), m_name(name), m_readOnly(readOnly)
{
}

void TH2LockObject::LockForRead()
{
    Release();
    Wait([&] {
        if (!FileLock::IsLocked(LockName(announcementKind)))
            m_lock = FileLock::TryLock(LockName(), FileLock::Shared);
        return m_lock != nullptr;
    });
    Mark(readerKind);
}

void TH2LockObject::LockForWrite()
{
    if (m_readOnly)
        throw CVException(TranslateWideText(u"!!Die Datenbank ist schreibgeschützt. Daten können nicht gespeichert "
                                            "werden. Verzeichnis:"_s) +
                          u' ' + m_folder);
    Release();
    const auto giveUp = qScopeGuard([&] {
        if (!m_lock)
            Release();
    });
    // Who has waited longer goes first, but nobody waits for ever.
    for (QDeadlineTimer limit(300); !limit.hasExpired() && FileLock::IsLocked(LockName(waitingKind));)
        QThread::msleep(5);
    Wait([&] {
        m_announcement = FileLock::TryLock(LockName(announcementKind), FileLock::Exclusive);
        return m_announcement != nullptr;
    });
    Wait([&] {
        m_lock = FileLock::TryLock(LockName(), FileLock::Exclusive);
        return m_lock != nullptr;
    });
    Mark(writerKind);
}

void TH2LockObject::Release()
{
    m_marker.reset();
    m_lock.reset();
    m_announcement.reset();
}

bool TH2LockObject::IsOtherWaiting() const
{
    // A reader disturbs only writers.
    return FileLock::IsLocked(LockName(m_announcement ? waitingKind : announcementKind));
}

void TH2LockObject::Mark(const QString &kind)
{
    const QString user = GetLoginUserName(false).replace(u'.', u'_');
    m_marker = FileLock::TryLock(LockName(u'.' + ReplaceInvalidFileNameChars(user) + kind), FileLock::Shared);
}

void TH2LockObject::Wait(const std::function<bool()> &attempt)
{
    if (attempt())
        return;
    const auto waiting = FileLock::TryLock(LockName(waitingKind), FileLock::Shared);
    const auto attemptAgain = [&] {
        AppLoop::ProcessMessages(); // another database object of this program may have to give way
        return attempt();
    };
    const QString title = TranslateWideText(u"!!Datenbank ist belegt"_s);
    if (!RetryWhileLocked(attemptAgain, title, [&] { return GetLockMessage(); }))
        throw CVException(GetLockMessage());
}

QString TH2LockObject::GetLockMessage() const
{
    QString message = TranslateWideText(u"!!Die Datenbank wird von einem anderen Benutzer exklusiv gesperrt!"_s) +
                      u"\r\n"_s + TranslateWideText(u"!!Es wird gewartet, bis die Sperre wieder aufgehoben wird."_s);
    QStringList users;
    for (const auto &[kind, text] : {std::pair(writerKind, u"!!schreibend"_s), std::pair(readerKind, u"!!lesend"_s)}) {
        for (const QString &name : FileLock::LockedNames(m_folder, m_name + u".*"_s + kind))
            users << name.mid(m_name.size() + 1).chopped(kind.size()) + u" ("_s + TranslateWideText(text) + u')';
    }
    if (!users.isEmpty())
        message += u"\r\n\r\n"_s + TranslateWideText(u"!!Von folgenden Benutzern wird die Datenbank gesperrt:"_s) +
                   u"\r\n"_s + users.join(u"\r\n"_s);
    return message;
}
