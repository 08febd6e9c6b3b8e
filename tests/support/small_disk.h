#pragma once

#include <QFile>

#include <sys/mount.h>

// A disk of its own in a folder while this lives, small enough to be filled. Check that it worked: not every machine
// allows it.
class SmallDisk
{
public:
    SmallDisk(const QString &nativePath, int kiloBytes, const char *device = "tmpfs")
        : m_path(QFile::encodeName(nativePath))
    {
        const QByteArray options = "size=" + QByteArray::number(kiloBytes) + 'k';
        m_isMounted = mount(device, m_path.constData(), "tmpfs", 0, options.constData()) == 0;
    }
    ~SmallDisk()
    {
        if (m_isMounted)
            umount2(m_path.constData(), MNT_DETACH);
    }
    SmallDisk(const SmallDisk &) = delete;
    SmallDisk &operator=(const SmallDisk &) = delete;
    explicit operator bool() const { return m_isMounted; }

    // Until not one byte more can be written.
    void Fill() const
    {
        QFile file(QFile::decodeName(m_path) + u"/filling"_s);
        if (file.open(QIODevice::WriteOnly | QIODevice::Unbuffered)) {
            while (file.write(QByteArray(4096, 'x')) > 0) {
            }
        }
    }

private:
    const QByteArray m_path;
    bool m_isMounted = false;
};
