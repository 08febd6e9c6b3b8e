#pragma once

#include "db/plugin_hooks.h"
#include "media/copy/copy_records.h"

// Copies the files of documents, with all that they need, to the places that they have in the copy.
class DocumentFileCopier
{
public:
    explicit DocumentFileCopier(RecordCopier &records);

    // In an update only what the receivers lack or have in an older version. False when there was nothing to copy. A
    // file from outside the catalogue's folder of documents gets a place in that of the copy, which the record then
    // names. Raises CVException when the disk is full; other failures become messages.
    bool CopyFile(TVakRecord &document);

private:
    struct File {
        QString source; // empty for documents of the web and for none
        QString target;
    };

    File FindFile(TVakRecord &document);
    QString GetTargetFolder(const QString &language) const;
    QString FindPlace(const TVakRecord &document, const QString &source);
    QString GetFreeName(const QString &name, const QString &source);
    bool IsDue(const File &file, const QString &storedFile) const;
    void CopyDocFile(const DocumentFileCopy &file);
    void CopyWordFile(const File &file);

    RecordCopier &m_records;
    const QString m_sourceFolder;
    const QString m_targetFolder;
    const QString m_importFolder; // where the import of documents takes them from
    const bool m_servesImported;  // what the local server shows comes from there
    const int m_maxNameLength;    // that a record can hold
    QSet<QString> m_toldMessages;
    QHash<QString, QString> m_sources; // of the files in the copy, by their names in upper case
};
