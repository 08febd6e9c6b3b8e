#pragma once

#include "db/catalogue_db.h"

// Where the files of the document pool came from: whoever brings them again finds their documents by that, not by
// names. The list lies in the pool and goes wherever that goes, but not onto media.
class DocumentSources
{
public:
    explicit DocumentSources(TVakDbs &database);

    // The path from which a document's file was copied; its own for one that was not, or before there was a list.
    QString Find(const QString &file) const;
    // Whether it came with its whole folder.
    bool IsOfFolder(const QString &file) const;
    // The place, below the pool, is that of a file, or of a folder for all that comes into it.
    void Note(const QString &place, const QString &source);

private:
    QString FindFolder(const QString &file) const;

    TVakDbs &m_database;
    const QString m_list;
    QHash<QString, QString> m_sources; // by the place in capitals
};
