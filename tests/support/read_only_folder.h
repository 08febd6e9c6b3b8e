#pragma once

#include <QFile>

#include <sys/mount.h>

// A folder that nobody can write to while this lives, not even root. Check that it worked: not every machine allows it.
class ReadOnlyFolder
{
public:
    explicit ReadOnlyFolder(const QString &nativePath) : m_path(QFile::encodeName(nativePath))
    {
        const char *path = m_path.constData();
        m_isMounted = mount(path, path, nullptr, MS_BIND, nullptr) == 0;
        m_isReadOnly = m_isMounted && mount(nullptr, path, nullptr, MS_REMOUNT | MS_BIND | MS_RDONLY, nullptr) == 0;
    }
    ~ReadOnlyFolder()
    {
        if (m_isMounted)
            umount2(m_path.constData(), MNT_DETACH);
    }
    ReadOnlyFolder(const ReadOnlyFolder &) = delete;
    ReadOnlyFolder &operator=(const ReadOnlyFolder &) = delete;
    explicit operator bool() const { return m_isReadOnly; }

private:
    const QByteArray m_path;
    bool m_isMounted = false;
    bool m_isReadOnly = false;
};
