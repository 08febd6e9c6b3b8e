#pragma once

#include "base/path_map.h"

// A folder for the files of one test; paths in the stored form.
class ConfigFolder : public testing::Test
{
protected:
    QString Path(const QString &name) const { return PathMap::FromNative(m_folder.filePath(name)); }

    void WriteFile(const QString &name, const QByteArray &content) const
    {
        QFile file(m_folder.filePath(name));
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(content);
    }

    QByteArray FileContent(const QString &name) const
    {
        QFile file(m_folder.filePath(name));
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    }

    QTemporaryDir m_folder;
};
