/*
 * Writes a database table to XML files and reads such files back, also to rebuild a table whose
 * structure has changed. ExportTable takes the rows from a block reader; RowWriter turns each into
 * an element and puts blobs into files of their own, and an index written last names the parts.
 * ImportTableFromXml goes the other way: it checks the files, has ConvertTable adapt the
 * structure, then replaces the rows in one transaction through an insert cache. ConvertTable joins
 * both directions, with a temporary folder between them. Progress and cancelling run through one
 * callback, which ProgressReport calls at intervals.
 */
#include "db/table_xml.h"

#include "base/ciphers.h"
#include "base/file_system.h"
#include "base/number_date_text.h"
#include "base/path_map.h"
#include "base/shared_file.h"
#include "base/translation.h"
#include "base/user_interaction.h"
#include "config/dom_config_file.h"
#include "db/backend_base.h"
#include "db/block_reader.h"
#include "db/database_routines.h"

#include <QBuffer>

namespace
{
// Counts accepted rows: 20,500 of them give parts of 10,000, 10,000 and 500.
constexpr int rowsPerPart = 10'000;
// BlobFolder divides the running blob number by this to find the folder.
constexpr int blobsPerFolder = 1'000;
// Import side only: TInsertCache::Add calls Flush when this many records have gathered.
constexpr int rowsPerBatch = 50;

// Both the index and the parts begin with this and are closed by documentEnd in WriteTableFile.
const QByteArray documentStart = "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n<CORVANE Version=\"1.1\">\n";
const QByteArray documentEnd = "</CORVANE>\n";
// Marks an attribute that holds a file name and not a value: a blob field X is exported as X.blob.
// Export, check and import must use the same suffix.
const QString blobSuffix = u".blob"_s;

// Calls the progress only as often as a person can follow.
class ProgressReport
{
public:
    // Keeps a reference to the callback, which therefore has to outlive this object. An empty
    // callback is allowed; nothing is then reported or cancelled.
    ProgressReport(const TableProgress &progress, int intervalMs) : m_progress(progress), m_intervalMs(intervalMs)
    {
        m_timer.start();
    }

    // Takes a function and not a text, so the text is put together only when a report is due. With
    // 300 ms, a call 120 ms after the last report does nothing.
    template <typename MakeText>
    void Step(int position, int maxPosition, MakeText makeText)
    {
        if (m_progress && m_timer.hasExpired(m_intervalMs))
            Report(position, maxPosition, makeText());
    }
    // Reports without regard to the interval and starts it anew. The callback gets m_cancelled
    // itself and can set it, so a wish to cancel is noticed only when a report takes place.
    void Report(int position, int maxPosition, const QString &text)
    {
        if (m_progress)
            m_progress(m_cancelled, position, maxPosition, text);
        m_timer.restart();
    }
    bool Cancelled() const { return m_cancelled; }

private:
    const TableProgress &m_progress;
    const int m_intervalMs;
    QElapsedTimer m_timer;
    bool m_cancelled = false;
};

void AppendAttribute(QByteArray &xml, const QByteArray &name, const QString &value)
{
    // Most values need no escaping and skip EscapeXmlText. Line ends and tabs count as special
    // because an XML reader turns them into spaces when they stand unescaped in an attribute.
    const bool plain = std::ranges::none_of(value, [](QChar ch) {
        return ch < u' ' || ch == u'"' || ch == u'&' || ch == u'\'' || ch == u'<' || ch == u'>' || ch.isSurrogate() ||
               ch >= u'\xFFFE';
    });
    xml += ' ';
    xml += name;
    xml += "=\"";
    xml += plain ? value.toUtf8() : EscapeXmlText(value).toUtf8();
    xml += '"';
}

// Closes the document in the caller's buffer, so a buffer can be written once and has to be set up
// again for the next file. Without a key text the XML is written as it is.
void WriteTableFile(const QString &fileName, QByteArray &xml, const QString &keyText)
{
    xml += documentEnd;
    if (keyText.isEmpty()) {
        ReplaceAtomically(fileName, xml);
        return;
    }
    // The encrypted form is also written through ReplaceAtomically, streamed from the buffer in
    // memory.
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
    // Numbers up to 999 stay in the table's own folder. Number 1,000 gives 1, padded to 01; number
    // 300,000 gives 300, hexadecimal 12C, padded to 012C and split into the levels 01 and 2C.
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
        // The key fields come from the description, while WriteBlob needs them to find a row in
        // the table as stored.
        RemoveMissingFields(database, table, m_keyFields);
    }

    // Appends one element for each record. The columns are looked up again only when the field
    // names differ from those of the record before, so rows of the same form share one lookup.
    void AppendRecord(QByteArray &xml, const TVakRecord &record)
    {
        if (record.Names() != m_names)
            FindColumns(record.Names());
        xml += "<Record";
        for (const Column &column : m_columns) {
            if (!column.blob) {
                // A blob that does not exist leaves out its attribute, and the import then has no
                // file to load for it.
                AppendAttribute(xml, column.attribute, record.Values().at(column.index));
            } else if (const QString file = WriteBlob(column, record); !file.isEmpty()) {
                // The attribute holds the path below the export folder: mid skips the folder and
                // the backslash after it. RequireFile puts both in front again, so the folder can
                // be moved as a whole.
                AppendAttribute(xml, column.attribute, file.mid(m_folder.size() + 1));
                m_writtenFiles << file;
            }
        }
        xml += ">\n</Record>\n";
    }

private:
    struct Column {
        int index;
        QByteArray attribute;
        bool blob;
        bool heldAsText; // a blob in a memo column
    };

    // Goes by the names of the record and skips those that the description does not know. Indexes
    // refer to the full list, so a skipped name leaves a gap: of A, B and C without B, the columns
    // have indexes 0 and 2.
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
            if (!IsXmlName(name))
                throw CVException(WideFormatText(TranslateWideText(u"!!\"%s\" kann kein Name in XML sein"_s), {name}));
            const bool blob = field->GetFieldType() == dtBlob;
            // Stays dtBlob for ordinary fields, for which the database is not asked, so heldAsText
            // can become true for blob fields alone.
            quint8 type = dtBlob;
            int length = 0;
            bool caseInsensitive = false;
            if (blob)
                m_database.GetFieldInfo(m_table, name, type, length, caseInsensitive, false);
            m_columns.push_back({i, (blob ? name + blobSuffix : name).toUtf8(), blob, type == dtMemo});
        }
    }

    // Returns the file; empty when there is no blob.
    QString WriteBlob(const Column &column, const TVakRecord &record)
    {
        // Counts calls and not files, so a row without a blob uses up a number too. The first blob
        // has number 1.
        ++m_blobNumber;
        QString folder = m_folder;
        if (m_blobSubFolders) {
            folder += u'\\' + BlobFolder(m_table, m_blobNumber);
            UniForceDirectories(folder);
        }
        const QString file = MakeRandomFileName(folder, u"blob"_s);
        if (column.heldAsText) {
            // The record already has the text of a memo column, so it is written directly: two
            // bytes for each UTF-16 unit, without a mark in front. An empty text still gives a
            // file, of size 0.
            const QString &text = record.Values().at(column.index);
            WriteStringToFile(file, QByteArray(reinterpret_cast<const char *>(text.utf16()), text.size() * 2));
            return file;
        }
        const bool written = m_database.ExportBlobToFile(m_table, m_keyFields, record.GetValueList(m_keyFields),
                                                         m_names.at(column.index), file);
        // Success alone is not enough; an attribute must not name a file that is not there, or the
        // check on import would fail.
        return written && IsExistingFile(file) ? file : QString();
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

// The files of a table in an export folder, all of them there and readable.
struct TableFiles {
    QStringList parts;
    int rowCount = 0;
};

// Turns a document that could not be read into an exception that names the file.
std::unique_ptr<XmlNode> ReadTableFile(const QString &fileName, const QString &keyText)
{
    // The opened file is a temporary that lives until the end of this statement, long enough for
    // ReadDocument.
    auto document = TVakConfigXML::ReadDocument(*OpenFileForReading(fileName), keyText);
    if (!document)
        throw CVException(TranslateWideText(u"!!Fehler in Datei:"_s) + u' ' + UniExtractFileName(fileName));
    return document;
}

// Names in an export come from outside: they must not lead out of its folder.
QString RequireFile(const QString &folder, const QString &name, QStringList *usedFiles)
{
    const QString file = folder + u'\\' + name;
    if (!PathMap::IsInside(folder, file) || !IsExistingFile(file))
        throw CVException(TranslateWideText(u"!!Datei wurde nicht gefunden:"_s) + u' ' + file);
    if (usedFiles)
        *usedFiles << file;
    return file;
}

bool IsRecord(const XmlNode &node)
{
    return node.name == "Record"_L1;
}

// Goes through all files before an import changes the database, and collects their names in
// usedFiles if the caller wants them. A missing index, part or blob throws here, when the old rows
// are still in the table.
TableFiles CheckTableFiles(const QString &table, const QString &folder, const TableImportOptions &options,
                           ProgressReport &progress)
{
    TableFiles files;
    const auto index = ReadTableFile(RequireFile(folder, table + u".XML"_s, options.usedFiles), options.keyText);
    for (const auto &node : index->children) {
        if (node->name == "File"_L1)
            files.parts << RequireFile(folder, node->Attribute(u"Name"_s), options.usedFiles);
    }
    const QString text = TranslateWideText(u"!!Importdaten werden geprüft"_s);
    // The maximum of -1 stands for progress without a known end; ConvertTable hides its bar for
    // it. The text counts the parts instead.
    progress.Report(0, -1, text);
    for (int i = 0; i < files.parts.size() && !progress.Cancelled(); ++i) {
        const auto part = ReadTableFile(files.parts.at(i), options.keyText);
        for (const auto &node : part->children) {
            if (!IsRecord(*node))
                continue;
            ++files.rowCount;
            for (const auto &[name, value] : node->attributes) {
                if (name.endsWith(blobSuffix))
                    RequireFile(folder, value, options.usedFiles);
            }
        }
        // The result of cancelling shows in the loop condition, so the part just read is still
        // counted in full.
        progress.Step(0, -1, [&] { return text + WideFormatText(u" (%d/%d)"_s, {i + 1, files.parts.size()}); });
    }
    return files;
}

// A batch with a row that is there already is inserted row by row without it.
class ImportCache : public TInsertCache
{
public:
    using TInsertCache::TInsertCache;

    // Rests on TInsertCache::Flush keeping the records when the insert throws. They are then
    // tested by primary key and inserted singly, so one known key among 50 does not cost the other
    // 49.
    void Flush() override
    {
        try {
            TInsertCache::Flush();
            return;
        } catch (const std::exception &) {
        }
        for (const TVakRecord &record : m_records) {
            if (!m_database.RecordExistsByPrimaryKey(m_table, record))
                m_database.InsertRecord(m_table, record, nullptr);
        }
        m_records.Clear();
    }
};

// Catalogues before version 3 had no mark for parts that can be ordered, those before 3.2 one language for a chapter,
// its sub-chapter and its document.
void ConvertOldRecord(const QString &table, TVakRecord &record, double sourceVersion, double currentVersion)
{
    // Takes effect when the import crosses version 3: from 2.9 to 3.2 it does, from 3.1 to 3.2 or
    // from an unset source version of 0 it does not.
    if (table == "KATALOG"_L1 && sourceVersion > 0 && sourceVersion < 3 && currentVersion >= 3)
        record.SetValue(u"K_BESTFLAG"_s, u"1"_s);
    // Depends on the current version alone. A chapter with K_SPRACH set and K_DSPRACH empty gets
    // the former as the latter, and a value that is there stays.
    if (currentVersion < 3.2 || (table != "KAPITEL"_L1 && table != "DOKULINK"_L1))
        return;
    const QString prefix = table.left(1) + u'_';
    for (const QString &field : {u"VSPRACH"_s, u"DSPRACH"_s}) {
        if (record.ValueOrEmpty(prefix + field).isEmpty())
            record.SetValue(prefix + field, record.ValueOrEmpty(prefix + u"SPRACH"_s));
    }
}

// Texts that databases hold as blobs were once exported as text files, which their mark and last line end tell.
std::optional<QString> ReadOldTextBlob(const QString &fileName)
{
    const auto file = OpenFileForReading(fileName);
    if (file->peek(2) != "\xFE\xFF"_ba || file->size() % 2)
        return {};
    const QByteArray bytes = file->readAll();
    // The literal keeps its zero bytes because _ba takes the length along. Text files without this
    // ending are treated as ordinary blobs.
    if (!bytes.endsWith("\0\r\0\n"_ba))
        return {};
    const QString text = QStringDecoder(QStringDecoder::Utf16BE)(bytes);
    // The decoder has already removed the mark in front; the two characters cut off here are the
    // closing line end.
    return text.chopped(2);
}

// Finds the row by the key values of the record, so the caller has to flush the cache first. Old
// text files are decoded and written as text, others from the file, and empty files not at all.
// Messages are joined into one exception.
void ImportBlob(TVakDbsBase &database, const QString &table, const QString &field, const TVakRecord &record,
                const QString &fileName)
{
    const QStringList keyFields = database.GetConfig().GetDataBaseDescription()->GetPrimaryKeyFields(table);
    const QStringList keyValues = record.GetValueList(keyFields);
    QStringList messages;
    if (const auto text = ReadOldTextBlob(fileName))
        database.WriteBlobText(table, keyFields, keyValues, field, *text, &messages);
    else if (QueryFileSize(fileName) > 0)
        database.WriteBlobFromFile(table, keyFields, keyValues, field, fileName, &messages);
    if (!messages.isEmpty())
        throw CVException(messages.join(u"\r\n"_s));
}

// Makes the rows of the files the content of the table, in one transaction. False when the run was cancelled.
bool ReplaceRows(TVakDbsBase &database, const TVakDataBaseTable &table, const QString &folder, const TableFiles &files,
                 const TableImportOptions &options, ProgressReport &progress, bool requireAllRows)
{
    // These four are built in one pass and belong together: positions gives the index for names
    // and emptyValues, and blob fields are kept apart.
    QStringList names;
    QStringList emptyValues;
    QHash<QString, int> positions;
    QHash<QString, QString> blobFields; // by the attribute that names the file
    for (const TVakDataBaseField &field : table.fields) {
        if (field.GetFieldType() == dtBlob) {
            blobFields.insert(field.GetName() + blobSuffix, field.GetName());
            continue;
        }
        positions.insert(field.GetName(), int(names.size()));
        names << field.GetName();
        // Defaults for attributes missing in a record: 0 for integers, the current time for
        // T_STAMP, else an empty text.
        emptyValues << (field.IsInteger() ? u"0"_s : field.GetName() == "T_STAMP"_L1 ? NowToHexStamp() : QString());
    }

    // The rows stay as old as they are, nobody needs to hear of each, and all are written or none.
    TVakDbsDataBase *backEnd = database.GetVakDbsDataBase();
    // Taken from the back end and set to 0 for the time of the import, then put back by the guard.
    // A database without a back end of this kind skips both steps.
    const int maxTransactionRows = backEnd ? std::exchange(backEnd->maxTransactionRows, 0) : 0;
    const bool notification = database.GetDbsNotification();
    const bool keepTimeStamp = database.GetKeepTimeStamp();
    // Declared before the transaction, so it runs after the transaction has ended, whether by
    // Commit, by cancelling or by an exception.
    const auto restore = qScopeGuard([&] {
        database.SetDbsNotification(notification);
        database.SetKeepTimeStamp(keepTimeStamp);
        if (backEnd)
            backEnd->maxTransactionRows = maxTransactionRows;
    });
    database.SetDbsNotification(false);
    database.SetKeepTimeStamp(true);

    DbTransaction transaction(database);
    database.DeleteAllRecords(table.name);
    const double version = database.GetConfig().GetDataBaseVersion();
    ImportCache cache(database, table.name);
    cache.OnWarning = options.onWarning;
    int rowCount = 0;
    for (const QString &fileName : files.parts) {
        const auto part = ReadTableFile(fileName, options.keyText);
        for (const auto &node : part->children) {
            if (!IsRecord(*node))
                continue;
            // Starts from the defaults for each record, so a value cannot slip from one row into
            // the next.
            QStringList values = emptyValues;
            std::vector<std::pair<QString, QString>> blobs;
            for (const auto &[name, value] : node->attributes) {
                if (const auto position = positions.constFind(name); position != positions.cend())
                    values[*position] = value;
                else if (const auto field = blobFields.constFind(name); field != blobFields.cend())
                    blobs.emplace_back(*field, value);
            }
            TVakRecord record(names, values);
            // A callback set by the caller replaces the built-in conversion. It runs before the
            // record enters the cache, and the blobs below use the key it leaves behind.
            if (options.onConvertRecord)
                options.onConvertRecord(table.name, record, options.sourceVersion);
            else
                ConvertOldRecord(table.name, record, options.sourceVersion, version);
            cache.Add(record);
            if (!blobs.empty())
                cache.Flush(); // a blob needs its row
            for (const auto &[field, file] : blobs)
                ImportBlob(database, table.name, field, record, RequireFile(folder, file, nullptr));
            progress.Step(++rowCount, files.rowCount, [&] {
                return IntToTextGrouped(rowCount) + u' ' + TranslateWideText(u"!!von"_s) + u' ' +
                       IntToTextGrouped(files.rowCount) + u' ' +
                       TranslateWideText(u"!!Datensätze wurden verarbeitet"_s);
            });
            // Returns before Commit, so the old rows are not given up for a part of the new ones.
            if (progress.Cancelled())
                return false;
        }
    }
    cache.Flush();
    // The cache skips rows with a key that is already there. A rebuild must not lose any: 1,000
    // read and 999 stored throws before Commit. An import takes the 999.
    if (const int stored = database.GetTableRecordCount(table.name); requireAllRows && stored != rowCount) {
        throw CVException(WideFormatText(
            TranslateWideText(u"!!Von %d Datensätzen der Tabelle %s passen nur %d in ihre neue Struktur"_s),
            {rowCount, table.name, stored}));
    }
    transaction.Commit();
    return true;
}

// Of the described table what the database has, as it has it.
TVakDataBaseTable DescribeStoredTable(TVakDbsBase &database, const TVakDataBaseTable &described)
{
    TVakDataBaseTable stored = described;
    std::erase_if(stored.fields, [&](TVakDataBaseField &field) {
        quint8 type = 0;
        int length = 0;
        bool caseInsensitive = false;
        if (!database.GetFieldInfo(described.name, field.GetName(), type, length, caseInsensitive, true))
            return true;
        // The stored length replaces the described one, so the table can be restored as it was: a
        // string described with 100 but stored with 60 gets 60.
        if (type == dtString && field.GetFieldType() == dtString) {
            field.LaengenTyp = ltUserDefined;
            field.SetSize(length);
        }
        return false;
    });
    QStringList indexes;
    database.GetTableIndexes(described.name, indexes);
    // Compares the fields joined by commas, so A,B and B,A are different indexes, while a,b equals
    // A,B.
    const auto isMissing = [&](const TVakDataBaseIndex &index) {
        return !indexes.contains(index.Fields.join(u','), Qt::CaseInsensitive);
    };
    std::erase_if(stored.indexes, isMissing);
    std::erase_if(stored.userIndexes, isMissing);
    return stored;
}

// Creates the table anew and fills it with the rows that were exported from it.
void RebuildTable(TVakDbsBase &database, const TVakDataBaseTable &table, const QString &folder, const TableFiles &files,
                  const TableImportOptions &options, ProgressReport &progress)
{
    // A description of its own with a single table, because the structure may be the stored one
    // and not that of the configuration.
    TVakDataBaseDescription description;
    description.AddTable(table.name, {}, 0) = table;
    if (!database.CreateTables(description, {table.name}, false, nullptr))
        throw CVException(TranslateWideText(u"!!Die Datenbank kann nicht geöffnet werden"_s));
    ReplaceRows(database, table, folder, files, options, progress, true);
}
} // namespace

// Returns false when the table does not exist, the run is cancelled or the user cancels at a
// mismatch; in the latter two cases parts may remain, but no index. A key text encrypts the XML
// files, while blobs are written without it.
bool TExportTableToXMLClass::ExportTable(const QString &table, const QString &keyText, QStringList *warnings)
{
    m_writtenFiles.clear();
    if (!m_database.TableExists(table))
        return false;
    UniForceDirectories(m_folder);
    const QString base = m_folder + u'\\' + table;
    // Should this run be stopped, an older index must not list its files.
    UniDeleteFile(base + u".XML"_s);

    ProgressReport progress(OnProgress, 100);
    // Counted before reading starts, so rows added or removed meanwhile show up as a mismatch at
    // the end.
    const int rowCount = m_database.GetTableRecordCount(table);
    QByteArray index = documentStart;
    QByteArray part = documentStart;
    int partCount = 0;
    const auto write = [&](const QString &fileName, QByteArray &xml) {
        progress.Report(
            0, -1,
            WideFormatText(TranslateWideText(u"!!Datei \"%s\" wird gespeichert"_s), {UniExtractFileName(fileName)}));
        WriteTableFile(fileName, xml, keyText);
        // Noted after the write has succeeded. Blobs are entered by RowWriter before the part that
        // names them, and the index comes last.
        m_writtenFiles << fileName;
    };
    const auto finishPart = [&] {
        // Parts are numbered from 1: the table KAPITEL has KAPITEL1.XML, KAPITEL2.XML and so on,
        // and the index KAPITEL.XML.
        const QString name = table + QString::number(++partCount) + u".XML"_s;
        write(m_folder + u'\\' + name, part);
        index += "<File";
        AppendAttribute(index, "Name", name);
        index += "/>\n";
        part = documentStart;
    };

    RowWriter writer(m_database, table, m_folder, BlobSubFolders, m_writtenFiles);
    TVakDbsBlockReader reader;
    reader.Open(m_database, table);
    TVakRecord record;
    int rowsRead = 0;
    int rowsInPart = 0;
    // Asks for cancelling first, so no further row is fetched afterwards.
    while (!progress.Cancelled() && reader.Next(record)) {
        // Counts rows that the filter rejects as well, because the number is compared with the
        // whole table below.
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
        progress.Step(rowsRead, rowCount, [&] {
            return ShowCounts
                       ? IntToTextGrouped(rowsRead) + u' ' + TranslateWideText(u"!!Datensätze wurden verarbeitet"_s)
                       : QString();
        });
    }
    reader.Close();
    if (progress.Cancelled())
        return false;
    // Writes the rest, even if it has no rows. An empty table thus gets one part, and exactly
    // 10,000 rows give a second one without records.
    finishPart();

    if (rowsRead != rowCount) {
        const QString message = WideFormatText(
            TranslateWideText(u"!!Die Tabelle %s enthält %s Datensätze. Es wurden aber %s Datensätze exportiert."_s),
            {table, QString::number(rowCount), QString::number(rowsRead)});
        // The warning is passed on even when the user chooses to ignore the mismatch. ConvertTable
        // takes it as a reason to stop before it touches the table.
        if (warnings)
            *warnings << (WarningPrefix ? u"[W] "_s : QString()) + message;
        if (AskOnMismatch && MessageDialogOwned(message, mtWarning, {mbCancel, mbIgnore}, mbCancel) == mbCancel)
            return false;
    }
    // The index comes last, so its presence tells that the parts it names have been written.
    write(base + u".XML"_s, index);
    return true;
}

// Cancelling gives false and failures throw. True is also returned for a table without a
// description, for which nothing is done.
bool ImportTableFromXml(TVakDbsBase &database, const QString &table, const QString &folder,
                        const TableImportOptions &options)
{
    const auto description = database.GetConfig().GetDataBaseDescription();
    const TVakDataBaseTable *described = description->FindTable(table);
    if (!described)
        return true; // this catalogue has no such table any more
    ProgressReport progress(options.onProgress, 300);
    // Stays without parts if there is neither an index nor a stored row; the table then ends up
    // created and empty. With rows in the table and no index, the check throws and the rows
    // remain.
    TableFiles files;
    // A table that the other database lacked has left no files. That is no reason to lose rows.
    if (IsExistingFile(folder + u'\\' + table + u".XML"_s) ||
        (database.TableExists(table) && database.GetTableRecordCount(table) > 0))
        files = CheckTableFiles(table, folder, options, progress);
    if (progress.Cancelled())
        return false;

    const WaitCursor cursor;
    // A change of the structure cannot be rolled back, so it comes first and keeps the rows.
    ConvertTable(database, table, false);
    // Does not insist on the number of rows, since an export may hold several records with one
    // key.
    return ReplaceRows(database, *described, folder, files, options, progress, false);
}

// Does nothing when structure and indexes agree with the description, and merely creates a table
// that is missing. Otherwise it exports the rows, creates the table anew and imports them.
void ConvertTable(TVakDbsBase &database, const QString &table, bool showDialog,
                  const ConvertImportedRecord &onConvertRecord)
{
    const auto description = database.GetConfig().GetDataBaseDescription();
    const TVakDataBaseTable *described = description->FindTable(table);
    if (!described || (IsTableUpToDate(database, table) && IndexesMatchDescription(database, table, true)))
        return;
    if (!database.TableExists(table)) {
        database.CreateTables(*description, {table}, false, nullptr);
        return;
    }

    std::unique_ptr<ProgressDisplay> display;
    if (showDialog) {
        const QString title = TranslateWideText(u"!!Datenbanktabelle wird konvertiert:"_s) + u' ' + table;
        display = UserInteraction::Current().StartProgress(title, false, true, false);
    }
    // The flag for cancelling has no name here and is never set, so a conversion runs to its end
    // and ReplaceRows cannot stop halfway after the table was created anew.
    const TableProgress onProgress = [&](bool &, int position, int maxPosition, const QString &text) {
        if (!display)
            return;
        display->SetText(text);
        display->SetBarVisible(maxPosition > 0);
        display->SetMax(std::max(0, maxPosition));
        display->SetPosition(position);
        display->GetAborted(); // serves its window
    };

    // Until the rows are back in the table, these files are the only copy.
    const QString folder = GetTempDirectory() + u'\\' + table + u'_' + NewGuidText();
    // Deletes the folder on every way out, exceptions included, until dismiss is called below.
    auto deleteFolder = qScopeGuard([&] { DeleteDirectoryTree(folder, true); });
    TExportTableToXMLClass exporter(database, folder);
    exporter.OnProgress = onProgress;
    QStringList warnings;
    exporter.ExportTable(table, {}, &warnings);
    // An incomplete export must not replace the table; at this point it still has its rows.
    if (!warnings.isEmpty())
        throw CVException(warnings.join(u"\r\n"_s));

    TableImportOptions options;
    options.onProgress = onProgress;
    options.onConvertRecord = onConvertRecord;
    options.onWarning = [](const QString &warning) { qWarning("%s", qUtf8Printable(warning)); };
    ProgressReport progress(options.onProgress, 100);
    const TableFiles files = CheckTableFiles(table, folder, options, progress);
    // Has to come before the rebuild, as it asks the database for the structure that is about to
    // go.
    const TVakDataBaseTable stored = DescribeStoredTable(database, *described);
    try {
        RebuildTable(database, *described, folder, files, options, progress);
    } catch (const std::exception &e) {
        const QString reason = GetExceptionTextW(e);
        try {
            // Set to a function that does nothing, because ReplaceRows takes an empty one as the
            // call for ConvertOldRecord.
            options.onConvertRecord = [](const QString &, TVakRecord &, double) {}; // as they were
            RebuildTable(database, stored, folder, files, options, progress);
        } catch (const std::exception &) {
            // Both attempts have failed, so the folder is kept, and the message gives its place
            // and the first error.
            deleteFolder.dismiss();
            throw CVException(
                WideFormatText(
                    TranslateWideText(
                        u"!!Die Tabelle %s konnte nicht konvertiert werden. Ihr Inhalt liegt im Ordner %s"_s),
                    {table, PathMap::ToNative(folder)}) +
                u"\r\n"_s + reason);
        }
        // Passes on the first error after the old structure was restored; the guard then deletes
        // the folder, as the rows are back in the table.
        throw;
    }
}

// Writes as soon as the batch is full, by the Flush of the derived class if there is one. Whoever
// fills the cache has to call Flush at the end for the remaining rows.
void TInsertCache::Add(const TVakRecord &record)
{
    m_records.Add(record);
    if (m_records.Count() >= rowsPerBatch)
        Flush();
}

void TInsertCache::Flush()
{
    if (m_records.Count() == 0)
        return;
    QStringList warnings;
    // Shared by both ways out, so warnings reach OnWarning also when the insert throws.
    const auto report = [&] {
        for (const QString &warning : warnings) {
            if (OnWarning)
                OnWarning(warning);
        }
    };
    try {
        m_database.InsertRecords(m_table, m_records, &warnings);
    } catch (...) {
        report();
        throw;
    }
    // Reached only after a successful insert. On an exception the records stay, which ImportCache
    // needs for its second attempt.
    m_records.Clear();
    report();
}
