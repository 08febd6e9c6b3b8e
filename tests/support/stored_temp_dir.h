#pragma once

#include "base/path_map.h"

#include <QFile>
#include <QTemporaryDir>

#include <sys/stat.h>

// A temporary folder whose paths have the stored form.
class StoredTempDir
{
public:
    QString Path(const QString &name = {}) const
    {
        const QString folder = PathMap::FromNative(m_dir.path());
        return name.isEmpty() ? folder : folder + '\\' + name;
    }
    QString Native(const QString &name = {}) const { return m_dir.filePath(name); }

    // The name has "/" between its parts; missing folders are made.
    QString Write(const QString &name, const QByteArray &content = "x") const
    {
        QDir().mkpath(QFileInfo(Native(name)).path());
        QFile file(Native(name));
        if (!file.open(QIODevice::WriteOnly) || file.write(content) != content.size())
            throw std::runtime_error(qPrintable(file.errorString()));
        return Path(QString(name).replace('/', '\\'));
    }
    QByteArray Read(const QString &name) const
    {
        QFile file(Native(name));
        return file.open(QIODevice::ReadOnly) ? file.readAll() : "<missing>"_ba;
    }

    // The rights of a file; 0 when it is missing.
    mode_t Mode(const QString &name) const
    {
        struct stat info = {};
        return stat(QFile::encodeName(Native(name)).constData(), &info) == 0 ? info.st_mode & 07777 : 0;
    }

private:
    QTemporaryDir m_dir;
};
