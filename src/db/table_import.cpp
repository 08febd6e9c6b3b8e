/*
 * Fills a database table from an XML export folder and rebuilds a table whose stored structure
 * differs from its description. ImportTableFromXml has CheckTableFiles read the index and its
 * parts, lets ConvertTable bring the structure up to date, and then calls ReplaceRows, which
 * empties and fills the table in one transaction. ConvertTable sends the rows of the table itself
 * through a folder: it exports them, creates the table anew and reads them back with the same
 * functions. Records pass through a converter and then the insert cache, which hands them on in
 * batches. The order matters, since the files must be proved readable before rows are deleted.
 */
#include "db/table_xml.h"

#include "base/file_system.h"
#include "base/number_date_text.h"
#include "base/path_map.h"
#include "base/shared_file.h"
#include "base/translation.h"
#include "base/user_interaction.h"
#include "config/dom_config_file.h"
#include "db/backend_base.h"
#include "db/database_routines.h"

namespace
{
// TInsertCache::Add writes once this many rows have gathered: 120 rows go out as 50, 50 and, with
// the closing Flush, 20.
constexpr int rowsPerBatch = 50;

// The files of a table in an export folder, all of them there and readable.
struct TableFiles {
    QStringList parts;
    int rowCount = 0;
};

// A null document becomes an exception with the file's name, so callers use the result without a
// check.
std::unique_ptr<XmlNode> ReadTableFile(const QString &fileName, const QString &keyText)
{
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
    // CheckTableFiles passes the caller's list; ReplaceRows passes null, so that the blobs are not
    // listed a second time.
    if (usedFiles)
        *usedFiles << file;
    return file;
}

bool IsRecord(const XmlNode &node)
{
    return node.name == "Record"_L1;
}

// Reads the index, each part and the names of the blobs before the table is touched, so a missing
// or unreadable file ends the import while the old rows are still there. The row count serves the
// progress text; ReplaceRows counts for itself.
TableFiles CheckTableFiles(const QString &table, const QString &folder, const TableImportOptions &options,
                           RunReport &report)
{
    TableFiles files;
    const auto index = ReadTableFile(RequireFile(folder, table + u".XML"_s, options.usedFiles), options.keyText);
    for (const auto &node : index->children) {
        if (node->name == "File"_L1)
            files.parts << RequireFile(folder, node->Attribute(u"Name"_s), options.usedFiles);
    }
    const QString text = TranslateWideText(u"!!Importdaten werden geprüft"_s);
    report.Step(text, files.parts.size());
    // Cancelling leaves rowCount too small, so ImportTableFromXml asks Cancelled() before it goes
    // on with the result.
    for (int i = 0; i < files.parts.size() && !report.Cancelled(); ++i) {
        const auto part = ReadTableFile(files.parts.at(i), options.keyText);
        for (const auto &node : part->children) {
            if (!IsRecord(*node))
                continue;
            ++files.rowCount;
            for (const auto &[name, value] : node->attributes) {
                if (name.endsWith(BlobSuffix))
                    RequireFile(folder, value, options.usedFiles);
            }
        }
        report.Position(i + 1, [&] { return text + WideFormatText(u" (%d/%d)"_s, {i + 1, files.parts.size()}); });
    }
    return files;
}

// A batch with a row that is there already is inserted row by row without it.
class ImportCache : public TInsertCache
{
public:
    using TInsertCache::TInsertCache;

    // The base class clears its records only after a successful insert, so after an exception the
    // whole batch is still here. Of 50 rows with one key already stored, 49 go in and the other is
    // skipped. The test by key also covers rows that the failed batch may have stored.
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
    // A source version of 0 skips this step. An import from 2.5 into 3.0 sets the flag to 1, one
    // from 3.0 into 3.2 leaves it alone.
    if (table == "KATALOG"_L1 && sourceVersion > 0 && sourceVersion < 3 && currentVersion >= 3)
        record.SetValue(u"K_BESTFLAG"_s, u"1"_s);
    if (currentVersion < 3.2 || (table != "KAPITEL"_L1 && table != "DOKULINK"_L1))
        return;
    // KAPITEL gives K_, so empty K_VSPRACH and K_DSPRACH take the value of K_SPRACH; DOKULINK
    // gives D_. Fields with a value keep it, whatever the source version.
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
    // peek does not move the position, so readAll below still starts at the mark. UTF-16 needs two
    // bytes for each unit, hence an odd size cannot be such a text.
    if (file->peek(2) != "\xFE\xFF"_ba || file->size() % 2)
        return {};
    const QByteArray bytes = file->readAll();
    if (!bytes.endsWith("\0\r\0\n"_ba))
        return {};
    const QString text = QStringDecoder(QStringDecoder::Utf16BE)(bytes);
    // Drops the last line end, two characters: the bytes FE FF 00 41 00 0D 00 0A give the text A.
    return text.chopped(2);
}

// The row has to be stored before this call, because the blob is addressed by the primary key
// values of the record. A file of size 0 writes nothing. A message from the database counts as
// failure, and the exception leaves ReplaceRows before its Commit.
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

// Makes the rows of the files the content of the table, all or none, however many they are. False when the run was
// cancelled.
bool ReplaceRows(TVakDbsBase &database, const TVakDataBaseTable &table, const QString &folder, const TableFiles &files,
                 const TableImportOptions &options, RunReport &report, bool requireAllRows)
{
    QStringList names;
    QStringList emptyValues;
    QHash<QString, int> positions;
    QHash<QString, QString> blobFields; // by the attribute that names the file
    for (const TVakDataBaseField &field : table.fields) {
        if (field.GetFieldType() == dtBlob) {
            blobFields.insert(field.GetName() + BlobSuffix, field.GetName());
            continue;
        }
        // Positions count the fields without blobs, in step with names and emptyValues. For the
        // fields A, a blob B and C, C gets position 1.
        positions.insert(field.GetName(), int(names.size()));
        names << field.GetName();
        // These values stand in for attributes that a record lacks, and each record starts from a
        // copy of them.
        emptyValues << (field.IsInteger() ? u"0"_s : field.GetName() == "T_STAMP"_L1 ? NowToHexStamp() : QString());
    }

    // Declared before the transaction, so it is destroyed after it and still holds when the
    // transaction ends.
    const BulkWriting bulk(database, true);
    DbTransaction transaction(database);
    database.DeleteAllRecords(table.name);
    const double version = database.GetConfig().GetDataBaseVersion();
    ImportCache cache(database, table.name, report);
    report.Step({}, files.rowCount);
    int rowCount = 0;
    for (const QString &fileName : files.parts) {
        const auto part = ReadTableFile(fileName, options.keyText);
        for (const auto &node : part->children) {
            if (!IsRecord(*node))
                continue;
            QStringList values = emptyValues;
            std::vector<std::pair<QString, QString>> blobs;
            for (const auto &[name, value] : node->attributes) {
                // An attribute that matches neither a field nor a blob is passed over, so exports
                // with additional columns can be read.
                if (const auto position = positions.constFind(name); position != positions.cend())
                    values[*position] = value;
                else if (const auto field = blobFields.constFind(name); field != blobFields.cend())
                    blobs.emplace_back(*field, value);
            }
            TVakRecord record(names, values);
            // The callback takes the place of ConvertOldRecord; the two are not combined. Keys for
            // the blobs below come from the record as converted here.
            if (options.onConvertRecord)
                options.onConvertRecord(table.name, record, options.sourceVersion);
            else
                ConvertOldRecord(table.name, record, options.sourceVersion, version);
            cache.Add(record);
            if (!blobs.empty())
                cache.Flush(); // a blob needs its row
            for (const auto &[field, file] : blobs)
                ImportBlob(database, table.name, field, record, RequireFile(folder, file, nullptr));
            report.Position(++rowCount, [&] {
                return IntToTextGrouped(rowCount) + u' ' + TranslateWideText(u"!!von"_s) + u' ' +
                       RowsDoneText(files.rowCount);
            });
            // Leaving without Commit gives up the deletion as well as the new rows.
            if (report.Cancelled())
                return false;
        }
    }
    cache.Flush();
    // Rows skipped by ImportCache make the numbers differ. With 120 read and 118 stored, a rebuild
    // throws before Commit, while an import accepts the 118.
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
    // Drops the described fields that the database lacks. Strings take the stored length:
    // described with 80 and stored with 40, the field becomes 40 long. Other fields keep their
    // described type.
    std::erase_if(stored.fields, [&](TVakDataBaseField &field) {
        quint8 type = 0;
        int length = 0;
        bool caseInsensitive = false;
        if (!database.GetFieldInfo(described.name, field.GetName(), type, length, caseInsensitive, true))
            return true;
        if (type == dtString && field.GetFieldType() == dtString) {
            field.LaengenTyp = ltUserDefined;
            field.SetSize(length);
        }
        return false;
    });
    QStringList indexes;
    database.GetTableIndexes(described.name, indexes);
    // An index is known by its field list, joined by commas, so the order of its fields counts and
    // upper or lower case does not.
    const auto isMissing = [&](const TVakDataBaseIndex &index) {
        return !indexes.contains(index.Fields.join(u','), Qt::CaseInsensitive);
    };
    std::erase_if(stored.indexes, isMissing);
    std::erase_if(stored.userIndexes, isMissing);
    return stored;
}

// Creates the table anew and fills it with the rows that were exported from it.
void RebuildTable(TVakDbsBase &database, const TVakDataBaseTable &table, const QString &folder, const TableFiles &files,
                  const TableImportOptions &options, RunReport &report)
{
    TVakDataBaseDescription description;
    // The description holds this one table, so CreateTables gets no other to work on.
    description.AddTable(table.name, {}, 0) = table;
    if (!database.CreateTables(description, {table.name}, false, nullptr))
        throw CVException(TranslateWideText(u"!!Die Datenbank kann nicht geöffnet werden"_s));
    ReplaceRows(database, table, folder, files, options, report, true);
}

// Without a dialog a plain RunReport is returned, so callers need no test for null.
std::unique_ptr<RunReport> ReportConversion(const QString &table, bool showDialog)
{
    if (!showDialog)
        return std::make_unique<RunReport>();
    const QString title = TranslateWideText(u"!!Datenbanktabelle wird konvertiert:"_s) + u' ' + table;
    return UserInteraction::Current().StartProgress(title, false, false);
}
} // namespace

// False means cancelled; errors come as exceptions. A table that the description does not know
// counts as done.
bool ImportTableFromXml(TVakDbsBase &database, const QString &table, const QString &folder,
                        const TableImportOptions &options, RunReport &report)
{
    const auto description = database.GetConfig().GetDataBaseDescription();
    const TVakDataBaseTable *described = description->FindTable(table);
    if (!described)
        return true; // this catalogue has no such table any more
    // Left empty when there is no index and no row to lose. ReplaceRows then reads no parts and
    // leaves an empty table.
    TableFiles files;
    // A table that the other database lacked has left no files. That is no reason to lose rows.
    if (IsExistingFile(folder + u'\\' + table + u".XML"_s) ||
        (database.TableExists(table) && database.GetTableRecordCount(table) > 0))
        files = CheckTableFiles(table, folder, options, report);
    if (report.Cancelled())
        return false;

    const WaitCursor cursor;
    // A change of the structure cannot be rolled back, so it comes first and keeps the rows.
    ConvertTable(database, table, false);
    return ReplaceRows(database, *described, folder, files, options, report, false);
}

void ConvertTable(TVakDbsBase &database, const QString &table, bool showDialog,
                  const ConvertImportedRecord &onConvertRecord)
{
    TVakConfig &config = database.GetConfig();
    const auto description = config.GetDataBaseDescription();
    const TVakDataBaseTable *described = description->FindTable(table);
    if (!described)
        return;

    // While the table is rebuilt, the only copy of its rows lies here, beside the database. Whoever finds the table
    // empty and the files complete goes on where another run was ended.
    const QString userFolder = config.GetLocalDataBaseFolder();
    const QString folder =
        (userFolder.isEmpty() ? config.GetCatalogUserDirectory() : userFolder) + u"\\Conversion\\"_s + table;
    // The index file is the sign of a finished export. Together with a missing or empty table it
    // means that the rows exist in the folder alone.
    const auto wasInterrupted = [&] {
        return IsExistingFile(folder + u'\\' + table + u".XML"_s) &&
               (!database.TableExists(table) || database.GetTableRecordCount(table) == 0);
    };
    const auto nothingToDo = [&] {
        return IsTableUpToDate(database, table) && IndexesMatchDescription(database, table, true) && !wasInterrupted();
    };
    if (nothingToDo())
        return;
    UniForceDirectories(folder);
    const auto lock = LockWithTimeOut(folder, FileLock::Exclusive, showDialog);
    // Asked again under the lock, since the state may have changed while this program waited for
    // it.
    if (nothingToDo())
        return; // another program has done it
    const bool resume = wasInterrupted();
    if (!resume && !database.TableExists(table)) {
        database.CreateTables(*description, {table}, false, nullptr);
        return;
    }

    const auto report = ReportConversion(table, showDialog);
    TableImportOptions options = {.onConvertRecord = onConvertRecord};
    // Decides whether the guard below may delete the folder. It starts true when resuming, so even
    // a failing check of the files leaves them in place.
    bool isOnlyCopy = resume;
    const auto deleteFiles = qScopeGuard([&] {
        if (!isOnlyCopy)
            DeleteDirectoryTree(folder, true);
    });
    if (!resume) {
        // Clears what an earlier run left, so that old parts do not mix with the new export.
        DeleteDirectoryTree(folder, false);
        TExportTableToXMLClass exporter(database, folder);
        QStringList warnings;
        // A warning stops the conversion here, while the table is still untouched.
        exporter.ExportTable(table, {}, &warnings, *report);
        if (!warnings.isEmpty())
            throw CVException(warnings.join(u"\r\n"_s));
    }
    const TableFiles files = CheckTableFiles(table, folder, options, *report);
    // Must be read before the rebuild, which replaces the structure it describes.
    const TVakDataBaseTable stored = DescribeStoredTable(database, *described);
    const auto rebuild = [&](const TVakDataBaseTable &structure) {
        // Set before the table is created anew and reset only when all rows are back. An exception
        // in between leaves it true and the files stay.
        isOnlyCopy = true;
        RebuildTable(database, structure, folder, files, options, *report);
        isOnlyCopy = false;
    };
    try {
        rebuild(*described);
    } catch (const std::exception &e) {
        const QString reason = GetExceptionTextW(e);
        try {
            if (resume)
                throw; // nobody knows the former structure any more
            // A callback that does nothing, not an empty one: with an empty one ReplaceRows would
            // turn to ConvertOldRecord and change the rows.
            options.onConvertRecord = [](const QString &, TVakRecord &, double) {}; // as they were
            rebuild(stored);
        } catch (const std::exception &) {
            const QString message =
                TranslateWideText(u"!!Die Tabelle %s konnte nicht konvertiert werden. Ihr Inhalt liegt im Ordner %s"_s);
            throw CVException(WideFormatText(message, {table, PathMap::ToNative(folder)}) + u"\r\n"_s + reason);
        }
        // The former structure and rows are back, but the caller still gets the first error, since
        // the conversion did not take place.
        throw;
    }
}

// Flush is virtual, so a full batch in an ImportCache takes its way with the retry row by row.
// Fewer than 50 rows stay here until the owner calls Flush.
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
    // The guard runs on success and on an exception alike, so the warnings of a failed batch are
    // reported too. It must follow the declaration of warnings, which it reads when it runs.
    const auto report = qScopeGuard([&] {
        for (const QString &warning : warnings)
            m_report.Message(warning, mlWarning);
    });
    m_database.InsertRecords(m_table, m_records, &warnings);
    m_records.Clear();
}
