#pragma once

#include "db/db_base.h"

// What the exports of tables as XML have in common: a file holds up to 10,000 rows, each an element "Record" with an
// attribute for each field. A blob lies in a file beside it, which the attribute "FIELD.blob" names.

constexpr int RowsPerXmlFile = 10'000;

// A new file as far as its first element.
inline const QByteArray XmlFileStart = "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n<CORVANE Version=\"1.1\">\n";

struct XmlFileWrapping {
    QString keyText = {}; // enciphers the file
    bool compress = false;
};
// Ends the text and makes it the content of the file, all or nothing.
void WriteXmlFile(const QString &fileName, QByteArray &xml, const XmlFileWrapping &wrapping);

// The index of a table lists its files.
void AppendFileToXmlIndex(QByteArray &index, const QString &name);
// Their names, as they stand there. Raises CVException when the index is damaged or enciphered with another key. Other
// elements are passed over.
QStringList ReadXmlIndex(const QString &fileName, const QString &keyText, QSet<QString> *otherElements = nullptr);
// The path of a file that an export names. Such names come from outside: one that leads out of the folder raises
// CVException, like that of a missing file.
QString RequireExportFile(const QString &folder, const QString &name);

struct XmlRowOptions {
    bool blobSubFolders = false;      // the blobs of a large table spread over folders of their own
    bool marksEmptyBlobs = false;     // by an attribute without a file
    QStringList *blobFiles = nullptr; // gets every file that is written
};

// Turns rows of a table into elements and writes their blobs. Fields that are not described stay out.
class XmlRowWriter
{
public:
    // The folder must exist, and the database live as long.
    XmlRowWriter(TVakDbsBase &database, const QString &table, const QString &folder, const XmlRowOptions &options);

    void AppendRecord(QByteArray &xml, const TVakRecord &record);

private:
    struct Column {
        int index;
        QByteArray attributeStart;
        bool isBlob;
        bool isHeldAsText; // a blob in a memo column
    };

    void FindColumns(const QStringList &names);
    QString WriteBlob(const Column &column, const TVakRecord &record);

    TVakDbsBase &m_database;
    const QString m_table;
    const QString m_folder;
    const XmlRowOptions m_options;
    QStringList m_keyFields;
    QStringList m_names; // that the columns belong to
    std::vector<Column> m_columns;
    int m_blobNumber = 0;
};

// Reads the rows of a table file by file. They have all described fields but for blobs; what the file lacks is empty.
// Everything raises CVException for a file that is damaged or enciphered with another key.
class XmlRowReader
{
public:
    explicit XmlRowReader(const TVakDataBaseTable &table);

    void Open(const QString &fileName, const QString &keyText);
    // False at the end of the file, and before one is open.
    bool Next(TVakRecord &record);

    // Of the row that was read last.
    struct Blob {
        QString field;
        QString file; // its name in the export; empty for a blob without content
    };
    const std::vector<Blob> &GetBlobs() const { return m_blobs; }
    // Whether the file has the field for it.
    bool HasField(const QString &name) const;
    // What was passed over in all files.
    const QSet<QString> &GetOtherElements() const { return m_otherElements; }
    const QSet<QString> &GetOtherFields() const { return m_otherFields; }

private:
    struct Column {
        QString attribute;
        int place; // of the field in the row; -1 for blobs
        QString blobField;
    };

    // Null for an attribute that is not described.
    const Column *FindColumn(QStringView attribute, size_t position);
    void CheckErrors() const;

    std::vector<Column> m_columns; // in the order of the attributes, as far as it is known
    QStringList m_names;
    QStringList m_emptyValues;
    QString m_fileName;
    QBuffer m_text;
    std::unique_ptr<QXmlStreamReader> m_xml;
    std::vector<Blob> m_blobs;
    std::vector<bool> m_found;
    QSet<QString> m_otherElements;
    QSet<QString> m_otherFields;
};
