#pragma once

#include "db/xml_rows.h"

// The data of an update: rows of all tables in a folder of XML files. Table T has the files T000001.xml, T000002.xml
// ... and T.xml, which lists them. A deleted row has the time stamp "DEL", a new or changed one "UPD".

struct XmlExportOptions {
    QString folder = {};   // made when it is missing; an earlier export in it goes
    QString password = {}; // enciphers the XML files; blobs and documents stay readable
    bool compress = false;
};

// Writes such a folder. Rows may come in any order of their tables.
class TCVExpXmlObject
{
public:
    // With files for each table that the source describes. It gives the blobs of the rows and must live as long.
    TCVExpXmlObject(TVakDbsBase &source, const XmlExportOptions &options);

    // Ignores rows of a table that is not described. Everything raises CVException when the disk is full or a blob
    // cannot be read.
    void WriteRecord(const QString &table, const TVakRecord &record);
    // Before that no table has its list, so that nobody takes half an export for a whole one.
    void Finish();

private:
    struct Table {
        XmlRowWriter rows;
        QByteArray part = XmlFileStart; // that is being filled
        int rowsInPart = 0;
        QStringList files = {};
    };

    void FinishPart(const QString &name, Table &table);

    const QString m_folder;
    const XmlFileWrapping m_wrapping;
    std::map<QString, Table> m_tables;
};

// Reads the rows of one table from such a folder; a table without files has none. Everything raises CVException, with a
// text for people, for what is damaged, missing or enciphered with another password.
//
//     XmlExportReader reader(folder, password, *description->FindTable(u"KATALOG"_s));
//     for (TVakRecord row; reader.Next(row);)
//         ...
class XmlExportReader
{
public:
    XmlExportReader(const QString &folder, const QString &password, const TVakDataBaseTable &table);

    // For the progress: there are no more rows than this.
    qint64 GetMaxRowCount() const { return m_files.size() * qint64(RowsPerXmlFile); }
    // False at the end. A row has all described fields but for blobs.
    bool Next(TVakRecord &row);

    // Of the row that was read last. A blob that is not named is as it was.
    struct Blob {
        QString field;
        QString file; // its path; empty for a blob without content
    };
    std::vector<Blob> GetBlobs() const;

private:
    const QString m_folder;
    const QString m_password;
    QStringList m_files;
    qsizetype m_next = 0; // of the files
    XmlRowReader m_rows;
};
