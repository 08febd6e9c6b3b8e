/*
 * Exports a table as numbered XML files of up to 10,000 rows, an index that lists them, and a file
 * for each blob that is not empty. ExportTable reads the rows, lets a filter refuse some and has
 * RowWriter append the others to a buffer, which finishPart writes out and enters in the index.
 * The old index is deleted first and the new one written last, so a run that was stopped leaves
 * none. All files written are gathered in m_writtenFiles, also those of a run that ends early.
 */
#include "db/table_xml.h"

#include "base/ciphers.h"
#include "base/file_system.h"
#include "base/number_date_text.h"
#include "base/shared_file.h"
#include "base/translation.h"
#include "base/user_interaction.h"
#include "config/dom_config_file.h"
#include "db/block_reader.h"
#include "db/database_routines.h"

#include <QBuffer>

namespace
{
constexpr int rowsPerPart = 10'000;
constexpr int blobsPerFolder = 1'000;

const QByteArray documentStart = "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n<CORVANE Version=\"1.1\">\n";
const QByteArray documentEnd = "</CORVANE>\n";

// start is " NAME=\"".
void AppendAttribute(QByteArray &xml, const QByteArray &start, const QString &value)
{
    xml += start;
    const qsizetype begin = xml.size();
    // Room for one byte per character, enough as long as all are plain ASCII without special
    // meaning in XML. At the first other one the copy is dropped and the whole value escaped: in
    // "M8 & M10" three characters are copied, then it starts again.
    xml.resize(begin + value.size());
    char *out = xml.data() + begin;
    for (const QChar ch : value) {
        if (ch < u' ' || ch > u'~' || ch == u'"' || ch == u'&' || ch == u'\'' || ch == u'<' || ch == u'>') {
            xml.resize(begin);
            xml += EscapeXmlText(value).toUtf8();
            break;
        }
        *out++ = ch.toLatin1();
    }
    xml += '"';
}

QByteArray AttributeStart(const QString &name)
{
    return ' ' + name.toUtf8() + "=\"";
}

void WriteTableFile(const QString &fileName, QByteArray &xml, const QString &keyText)
{
    // Goes into the caller's buffer, which has to be cut back before it is used again.
    xml += documentEnd;
    if (keyText.isEmpty()) {
        ReplaceAtomically(fileName, xml);
        return;
    }
    ReplaceAtomically(fileName, [&](QIODevice &device) {
        QBuffer plain(&xml);
        plain.open(QIODevice::ReadOnly);
        EncryptStreamWithText(plain, device, keyText);
    });
}

// Blobs\T, and from the thousandth on a folder level for each two hexadecimal digits of the thousands.
QString BlobFolder(const QString &table, int blobNumber)
{
    QString folder = u"Blobs\\"_s + table;
    // Blob 999 lies in Blobs\T, blob 1,000 in Blobs\T\01, and blob 300,000 in Blobs\T\01\2C, as
    // 300 is 12C in hexadecimal and gets a zero in front.
    const int thousands = blobNumber / blobsPerFolder;
    if (thousands == 0)
        return folder;
    QString digits = QString::number(thousands, 16).toUpper();
    if (digits.size() % 2)
        digits.prepend(u'0');
    for (qsizetype i = 0; i < digits.size(); i += 2)
        folder += u'\\' + digits.mid(i, 2);
    return folder;
}

// Turns the rows of one table into elements, and their blobs into files.
class RowWriter
{
public:
    RowWriter(TVakDbsBase &database, const QString &table, const QString &folder, bool blobSubFolders,
              QStringList &writtenFiles)
        : m_database(database), m_table(table), m_folder(folder), m_blobSubFolders(blobSubFolders),
          m_writtenFiles(writtenFiles),
          m_keyFields(database.GetConfig().GetDataBaseDescription()->GetPrimaryKeyFields(table))
    {
        // The description can name key fields that the table in this database does not have;
        // reading a blob by them would fail.
        RemoveMissingFields(database, table, m_keyFields);
    }

    void AppendRecord(QByteArray &xml, const TVakRecord &record)
    {
        // The columns are worked out again only when a record has other names than the one before,
        // as they refer to values by position.
        if (record.Names() != m_names)
            FindColumns(record.Names());
        xml += "<Record";
        for (const Column &column : m_columns) {
            if (!column.blob) {
                AppendAttribute(xml, column.attributeStart, record.Values().at(column.index));
            } else if (const QString file = WriteBlob(column, record); !file.isEmpty()) {
                // The path is stored relative to the export folder; the 1 is for the backslash
                // after it.
                AppendAttribute(xml, column.attributeStart, file.mid(m_folder.size() + 1));
                m_writtenFiles << file;
            }
        }
        xml += ">\n</Record>\n";
    }

private:
    struct Column {
        int index;
        QByteArray attributeStart;
        bool blob;
        bool heldAsText; // a blob in a memo column
    };

    void FindColumns(const QStringList &names)
    {
        const auto description = m_database.GetConfig().GetDataBaseDescription();
        m_names = names;
        m_columns.clear();
        for (int i = 0; i < names.size(); ++i) {
            const QString &name = names.at(i);
            const TVakDataBaseField *field = description->FindField(m_table, name);
            if (!field)
                continue;
            // Names go into the file without being escaped, so an unusable one has to stop the
            // export here.
            if (!IsXmlName(name))
                throw CVException(WideFormatText(TranslateWideText(u"!!\"%s\" kann kein Name in XML sein"_s), {name}));
            const bool blob = field->GetFieldType() == dtBlob;
            // Stays dtBlob for other fields, which makes heldAsText false for them. For blobs the
            // database is asked, because its column can be a memo although the description says
            // blob.
            quint8 type = dtBlob;
            int length = 0;
            bool caseInsensitive = false;
            if (blob)
                m_database.GetFieldInfo(m_table, name, type, length, caseInsensitive, false);
            m_columns.push_back({i, AttributeStart(blob ? name + BlobSuffix : name), blob, type == dtMemo});
        }
    }

    // Returns the file; empty when there is no blob.
    QString WriteBlob(const Column &column, const TVakRecord &record)
    {
        // Blobs that turn out empty are counted too, so a folder can hold fewer than a thousand
        // files.
        ++m_blobNumber;
        QString folder = m_folder;
        if (m_blobSubFolders) {
            folder += u'\\' + BlobFolder(m_table, m_blobNumber);
            UniForceDirectories(folder);
        }
        const QString file = MakeRandomFileName(folder, u"blob"_s);
        if (column.heldAsText) {
            const QString &text = record.Values().at(column.index);
            // Each character of the memo holds two bytes of the blob; they are written as they lie
            // in memory, without conversion to another encoding.
            WriteStringToFile(file, QByteArray(reinterpret_cast<const char *>(text.utf16()), text.size() * 2));
            return file;
        }
        m_database.ExportBlobToFile(m_table, m_keyFields, record.GetValueList(m_keyFields), m_names.at(column.index),
                                    file);
        // The export shows only afterwards whether there was a blob. Without one the file goes,
        // and the record gets no attribute.
        if (QueryFileSize(file) > 0)
            return file;
        UniDeleteFile(file);
        return {};
    }

    TVakDbsBase &m_database;
    const QString m_table;
    const QString m_folder;
    const bool m_blobSubFolders;
    QStringList &m_writtenFiles;
    QStringList m_keyFields;
    QStringList m_names; // that the columns belong to
    std::vector<Column> m_columns;
    int m_blobNumber = 0;
};
} // namespace

bool TExportTableToXMLClass::ExportTable(const QString &table, const QString &keyText, QStringList *warnings,
                                         RunReport &report)
{
    m_writtenFiles.clear();
    if (!m_database.TableExists(table))
        return false;
    UniForceDirectories(m_folder);
    const QString base = m_folder + u'\\' + table;
    // Should this run be stopped, an older index must not list its files.
    UniDeleteFile(base + u".XML"_s);

    const int rowCount = m_database.GetTableRecordCount(table);
    QByteArray index = documentStart;
    QByteArray part = documentStart;
    int partCount = 0;
    int rowsRead = 0;
    report.Step({}, rowCount);
    const auto write = [&](const QString &fileName, QByteArray &xml) {
        report.Position(rowsRead, [&] {
            return WideFormatText(TranslateWideText(u"!!Datei \"%s\" wird gespeichert"_s),
                                  {UniExtractFileName(fileName)});
        });
        WriteTableFile(fileName, xml, keyText);
        m_writtenFiles << fileName;
    };
    const auto finishPart = [&] {
        const QString name = table + QString::number(++partCount) + u".XML"_s;
        write(m_folder + u'\\' + name, part);
        index += "<File";
        AppendAttribute(index, AttributeStart(u"Name"_s), name);
        index += "/>\n";
        // Cuts off the rows and the end tag that WriteTableFile has added, and leaves the start
        // for the next part.
        part.resize(documentStart.size()); // keeps its memory
    };

    RowWriter writer(m_database, table, m_folder, BlobSubFolders, m_writtenFiles);
    TVakDbsBlockReader reader;
    reader.Open(m_database, table);
    TVakRecord record;
    int rowsInPart = 0;
    while (!report.Cancelled() && reader.Next(record)) {
        // Counted before the filter, so that rows it refuses do not look like missing ones in the
        // comparison with rowCount.
        ++rowsRead;
        bool accept = true;
        if (OnFilterRecord)
            OnFilterRecord(table, record, accept);
        if (accept) {
            writer.AppendRecord(part, record);
            if (++rowsInPart == rowsPerPart) {
                finishPart();
                rowsInPart = 0;
            }
        }
        report.Position(rowsRead, [&] { return ShowCounts ? RowsDoneText(rowsRead) : QString(); });
    }
    reader.Close();
    // Parts and blobs written so far stay in the folder and in m_writtenFiles, for the caller to
    // deal with.
    if (report.Cancelled())
        return false;
    // Writes the rest, even if it has no rows: an empty table T gives T1.XML without records, and
    // one with exactly 10,000 accepted rows gives a full T1.XML and an empty T2.XML.
    finishPart();

    if (rowsRead != rowCount) {
        const QString message = WideFormatText(
            TranslateWideText(u"!!Die Tabelle %s enthält %s Datensätze. Es wurden aber %s Datensätze exportiert."_s),
            {table, QString::number(rowCount), QString::number(rowsRead)});
        if (warnings)
            *warnings << (WarningPrefix ? u"[W] "_s : QString()) + message;
        // Cancelling leaves the parts without an index, like a stopped run.
        if (AskOnMismatch && MessageDialogOwned(message, mtWarning, {mbCancel, mbIgnore}, mbCancel) == mbCancel)
            return false;
    }
    // Comes after all parts, so that whoever finds an index also finds the files that it lists.
    write(base + u".XML"_s, index);
    return true;
}
