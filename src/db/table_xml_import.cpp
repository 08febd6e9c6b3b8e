/*
 * Checks the XML files of a table, makes their rows its content and rebuilds tables whose
 * structure has changed. CheckTableFiles reads everything once without writing; ReplaceRows reads
 * the files again inside one transaction, where StoredRows tells which rows can stay and NewRows
 * holds the others back until obsolete ones are deleted. TableConversion exports the old rows to a
 * folder of its own, creates the table anew and fills it from there or through the caller's
 * import. From creation to commit that folder holds the only copy of the old rows.
 */
#include "db/table_xml.h"

#include "base/file_system.h"
#include "base/file_types.h"
#include "base/number_date_text.h"
#include "base/path_map.h"
#include "base/shared_file.h"
#include "base/translation.h"
#include "base/user_interaction.h"
#include "db/backend_base.h"
#include "db/database_setup.h"
#include "db/stored_rows.h"
#include "db/xml_rows.h"

namespace
{
constexpr int rowsPerBatch = 50;

// The files of a table in an export folder, all of them there and readable.
struct TableFiles {
    QStringList parts;
    int rowCount = 0;
    bool hasRowsWithoutKey = false; // without any field of it
    QSet<QString> otherElements;    // that were passed over
    QSet<QString> otherFields;
};

// Reads every row of the listed parts without writing to the database, so that damage shows while
// the old content is still there. After a cancelled run the counts and sets cover only what was
// read; CheckImport and ImportTableFromXml therefore ask the report before they rely on them.
TableFiles CheckTableFiles(const TVakDataBaseTable &table, const QString &folder, const TableImportOptions &options,
                           RunReport &report)
{
    const QString index = RequireExportFile(folder, table.name + u".XML"_s);
    TableFiles files;
    for (const QString &name : ReadXmlIndex(index, options.keyText, &files.otherElements))
        files.parts << RequireExportFile(folder, name);
    QStringList usedFiles = QStringList(index) + files.parts;
    const QString text = TranslateWideText(u"!!Importdaten werden geprüft"_s);
    report.Step(text, files.parts.size());
    XmlRowReader reader(table);
    TVakRecord record;
    const TVakDataBaseIndex *key = table.GetPrimaryIndex();
    const auto hasField = [&reader](const QString &field) { return reader.HasField(field); };
    for (int i = 0; i < files.parts.size() && !report.Cancelled(); ++i) {
        for (reader.Open(files.parts.at(i), options.keyText); reader.Next(record); ++files.rowCount) {
            // Only a row without any of the key fields is noted: with a key of A and B, a row that
            // has just A passes. A table without a primary index never sets this, so RequireRows
            // may use the index without asking for null.
            files.hasRowsWithoutKey |= key && std::ranges::none_of(key->Fields, hasField);
            for (const XmlRowReader::Blob &blob : reader.GetBlobs()) {
                if (!blob.file.isEmpty())
                    usedFiles << RequireExportFile(folder, blob.file);
            }
        }
        report.Position(i + 1, [&] { return text + WideFormatText(u" (%d/%d)"_s, {i + 1, files.parts.size()}); });
    }
    // Appended, not assigned, so one list can collect the files of several tables.
    if (options.usedFiles)
        *options.usedFiles += usedFiles;
    files.otherElements += reader.GetOtherElements();
    files.otherFields = reader.GetOtherFields();
    return files;
}

QString SortedList(const QSet<QString> &names)
{
    QStringList list = names.values();
    list.sort();
    return list.join(", "_L1);
}

// Empty when there are none.
QString OtherFieldsText(const QString &table, const TableFiles &files)
{
    return files.otherFields.isEmpty()
               ? QString()
               : WideFormatText(TranslateWideText(u"!!Die Tabelle %s hat keine solchen Felder: %s"_s),
                                {table, SortedList(files.otherFields)});
}

// Other programs write names that are nearly right. What is passed over would be missing afterwards.
void RequireRows(const TVakDataBaseTable &table, const TableFiles &files)
{
    QString problem;
    // Only the first problem found is told. Unknown elements come first because a misspelt File
    // element also leaves the list of parts empty, and this message names the cause.
    if (!files.otherElements.isEmpty())
        problem = WideFormatText(TranslateWideText(u"!!Tabelle %s: Unbekannte Elemente: %s. Dateien müssen <File "
                                                   "Name=\"...\"/> heißen, Zeilen <Record .../>."_s),
                                 {table.name, SortedList(files.otherElements)});
    else if (files.parts.isEmpty())
        problem = WideFormatText(TranslateWideText(u"!!Tabelle %s: In %s stehen keine Dateien, wie <File "
                                                   "Name=\"...\"/>"_s),
                                 {table.name, table.name + u".XML"_s});
    else if (files.hasRowsWithoutKey)
        problem = WideFormatText(TranslateWideText(u"!!Tabelle %s: Es gibt Zeilen ohne Schlüssel (%s)"_s),
                                 {table.name, table.GetPrimaryIndex()->Fields.join(", "_L1)}) +
                  u"\r\n"_s + OtherFieldsText(table.name, files);
    // Trimmed because the line break before the text about other fields stays at the end when
    // there are none.
    if (!problem.isEmpty())
        throw CVException(problem.trimmed());
}

// A table that the other database lacked has left no files. That is no reason to lose rows.
TableFiles CheckImport(TVakDbsBase &database, const TVakDataBaseTable &table, const QString &folder,
                       const TableImportOptions &options, RunReport &report)
{
    // If the table has rows, a missing T.XML is not excused here: CheckTableFiles then raises. If
    // it has none, the empty result has no parts, and the import goes on with nothing to insert.
    const bool hasRows = database.TableExists(table.name) && database.GetTableRecordCount(table.name) > 0;
    if (!hasRows && !IsExistingFile(folder + u'\\' + table.name + u".XML"_s))
        return {};
    TableFiles files = CheckTableFiles(table, folder, options, report);
    if (!report.Cancelled())
        RequireRows(table, files);
    return files;
}

// A batch with a row that is there already is inserted row by row without it.
class ImportCache : public TInsertCache
{
public:
    using TInsertCache::TInsertCache;

    // The base class clears m_records only after InsertRecords has returned, so after an exception
    // the whole batch is still there to be tried singly. Of two rows with the same new key the
    // first is inserted; the second is then found to exist and only reported. As Flush is virtual,
    // a batch that fills up in Add takes this way too.
    void Flush() override
    {
        try {
            TInsertCache::Flush();
            return;
        } catch (const std::exception &) {
        }
        const QString text =
            TranslateWideText(u"!!Ein Datensatz der Tabelle %s fehlt, weil es seinen Schlüssel schon gibt: %s"_s);
        const QStringList key = m_database.GetConfig().GetDataBaseDescription()->GetPrimaryKeyFields(m_table);
        for (const TVakRecord &record : m_records) {
            if (!m_database.RecordExistsByPrimaryKey(m_table, record))
                m_database.InsertRecord(m_table, record, nullptr); // its warnings are told already
            else
                m_report.Message(WideFormatText(text, {m_table, record.GetValueList(key).join(u' ').trimmed()}),
                                 mlWarning);
        }
        m_records.Clear();
    }
};

// Catalogues before version 3 had no mark for parts that can be ordered, those before 3.2 one language for a chapter,
// its sub-chapter and its document: they lack the other two fields.
void ConvertOldRecord(const QString &table, TVakRecord &record, const XmlRowReader &source, double sourceVersion,
                      double currentVersion)
{
    // A source version of 0 means the current one, so such rows are not treated as old. A KATALOG
    // row from version 2.5 gets the mark when it comes into 3.2; one from version 3 keeps what it
    // has.
    if (table == "KATALOG"_L1 && sourceVersion > 0 && sourceVersion < 3 && currentVersion >= 3)
        record.SetValue(u"K_BESTFLAG"_s, u"1"_s);
    if (currentVersion < 3.2 || (table != "KAPITEL"_L1 && table != "DOKULINK"_L1))
        return;
    // The first letter of the table gives the prefix: KAPITEL leads to K_VSPRACH, K_DSPRACH and
    // K_SPRACH, DOKULINK to the same names with D_.
    const QString prefix = table.left(1) + u'_';
    const bool isOld = sourceVersion > 0 && sourceVersion < 3.2;
    for (const QString &field : {prefix + u"VSPRACH"_s, prefix + u"DSPRACH"_s}) {
        // In rows of an old catalogue an empty field is filled from the common language as well.
        // In rows of the current version only a field that the file does not name is filled, so a
        // value that is there but empty stays empty.
        if (isOld ? record.ValueOrEmpty(field).isEmpty() : !source.HasField(field))
            record.SetValue(field, record.ValueOrEmpty(prefix + u"SPRACH"_s));
    }
}

// Texts that databases hold as blobs were once exported as text files, which their mark and last line end tell.
std::optional<QString> ReadOldTextBlob(const QString &fileName)
{
    const auto file = OpenFileForReading(fileName);
    // The mark is that of UTF-16 with the high byte first, where each unit has two bytes; an odd
    // size therefore rules text out. Whatever fails these tests is returned as no text and is
    // imported as a plain file.
    if (file->peek(2) != "\xFE\xFF"_ba || file->size() % 2)
        return {};
    const QByteArray bytes = file->readAll();
    if (!bytes.endsWith("\0\r\0\n"_ba))
        return {};
    // The decoder drops the mark, and chopping two characters removes the line end. The bytes FE
    // FF 00 41 00 0D 00 0A give "A"; without the 00 41 the result is an empty text, which is still
    // written as text.
    const QString text = QStringDecoder(QStringDecoder::Utf16BE)(bytes);
    return text.chopped(2);
}

// The row must be in the database already, as the blob is addressed by its primary key values. A
// file of size 0 writes nothing. Messages from writing are raised, which leaves ReplaceRows before
// its commit, so a blob that fails undoes the whole import.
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

// Other programs name the file of a drawing, which tells what it is.
void CompleteDrawingType(TVakRecord &drawing, const std::vector<XmlRowReader::Blob> &blobs)
{
    const QString typeField = u"P_IMGTYPE"_s;
    // A type that the row brings along is kept. Otherwise only the first blob counts, and its
    // extension is taken only if IsGearFileExt accepts it.
    if (blobs.empty() || !drawing.HasField(typeField) || !drawing.Value(typeField).isEmpty())
        return;
    if (const QString type = GetFileExtWithoutDot(blobs.front().file); IsGearFileExt(type))
        drawing.SetValue(typeField, type);
}

// The rows that come new into a table. They wait until those that shall go are gone: for some servers keys that differ
// in capitals are the same.
class NewRows
{
public:
    NewRows(TVakDbsBase &database, const QString &table, const QString &folder, StoredRows &stored, RunReport &report)
        : m_database(database), m_table(table), m_folder(folder), m_stored(stored), m_cache(database, table, report)
    {
    }

    // Limits the memory: the 100,000th waiting row makes all of them go into the table, while
    // later rows of the files are still unread.
    void Add(const TVakRecord &row, const std::vector<XmlRowReader::Blob> &blobs)
    {
        constexpr size_t mostWaiting = 100'000;
        m_waiting.push_back({row, blobs});
        if (m_waiting.size() == mostWaiting)
            Write();
    }
    // The deletion comes first so that a new key cannot collide with that of a row on its way out.
    // The call at the end of ReplaceRows is needed even when nothing waits, since it also removes
    // the stored rows that the files no longer have.
    void Write()
    {
        m_stored.DeleteOthers();
        for (const Row &row : m_waiting)
            Insert(row);
        m_cache.Flush();
        m_waiting.clear();
    }

private:
    struct Row {
        TVakRecord record;
        std::vector<XmlRowReader::Blob> blobs;
    };

    void Insert(const Row &row)
    {
        // Rows without blobs gather in the cache and go in together. A row with blobs ends the
        // batch early, taking the rows held before it along.
        m_cache.Add(row.record);
        if (!row.blobs.empty())
            m_cache.Flush(); // a blob needs its row
        for (const XmlRowReader::Blob &blob : row.blobs) {
            if (!blob.file.isEmpty())
                ImportBlob(m_database, m_table, blob.field, row.record, RequireExportFile(m_folder, blob.file));
        }
    }

    TVakDbsBase &m_database;
    const QString m_table;
    const QString m_folder;
    StoredRows &m_stored;
    ImportCache m_cache;
    std::vector<Row> m_waiting;
};

// Makes the rows of the files the content of the table, all or none, however many they are. False when the run was
// cancelled.
bool ReplaceRows(TVakDbsBase &database, const TVakDataBaseTable &table, const QString &folder, const TableFiles &files,
                 const TableImportOptions &options, RunReport &report, bool requireAllRows)
{
    // Declared before the transaction and thus destroyed after it, so bulk writing lasts until the
    // commit or rollback is over.
    const BulkWriting bulk(database, true);
    // Each way out before Commit, whether by cancelling or by an exception, gives up all changes.
    // The deletions of NewRows rest on this too.
    DbTransaction transaction(database);
    StoredRows storedRows(database, table);
    NewRows newRows(database, table.name, folder, storedRows, report);
    const double version = database.GetConfig().GetDataBaseVersion();
    report.Step({}, files.rowCount);
    int rowCount = 0;
    XmlRowReader reader(table);
    TVakRecord record;
    for (const QString &fileName : files.parts) {
        for (reader.Open(fileName, options.keyText); reader.Next(record);) {
            if (options.onConvertRecord)
                options.onConvertRecord(table.name, record, options.sourceVersion);
            else
                ConvertOldRecord(table.name, record, reader, options.sourceVersion, version);
            // The adaptions come before Keep, so that stored rows are compared with the row in its
            // final form.
            if (table.name == "POOL"_L1)
                CompleteDrawingType(record, reader.GetBlobs());
            if (!storedRows.Keep(record, reader.GetBlobs(), folder))
                newRows.Add(record, reader.GetBlobs());
            report.Position(++rowCount, [&] {
                return CountText(rowCount) + u' ' + TranslateWideText(u"!!von"_s) + u' ' + RowsDoneText(files.rowCount);
            });
            if (report.Cancelled())
                return false;
        }
    }
    newRows.Write();
    // ImportCache passes over rows whose key exists, which a rebuild must not accept. If 100 rows
    // were read and two of them have the same key once it is cut to its new length, 99 are stored
    // and this raises before the commit. An import from outside passes false and is content with
    // the warnings.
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
    // The predicate does more than choose: in text fields that stay it replaces the configured
    // length by that of the column. A field configured with 40 characters whose column has 60 is
    // described with 60, so the old values fit when the former table is created again.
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
    // Indexes are recognised by their fields, joined as in "A,B" and compared without regard to
    // capitals, not by a name.
    const auto isMissing = [&](const TVakDataBaseIndex &index) {
        return !indexes.contains(index.Fields.join(u','), Qt::CaseInsensitive);
    };
    std::erase_if(stored.indexes, isMissing);
    std::erase_if(stored.userIndexes, isMissing);
    return stored;
}

std::unique_ptr<RunReport> ReportConversion(const QString &table, bool showDialog)
{
    if (!showDialog)
        return std::make_unique<RunReport>();
    const QString title = TranslateWideText(u"!!Datenbanktabelle wird konvertiert:"_s) + u' ' + table;
    return UserInteraction::Current().StartProgress(title, false, false);
}

// Rebuilds a table in its described structure. Until its rows are safe again the only copy of them lies in files beside
// the database: whoever finds the table empty and the files complete goes on where another run was ended.
class TableConversion
{
public:
    // Puts the new rows into the rebuilt table; false when it was cancelled.
    using Import = std::function<bool()>;

    TableConversion(TVakDbsBase &database, const TVakDataBaseTable &table) : m_database(database), m_table(table)
    {
        TVakConfig &config = database.GetConfig();
        // The path depends only on the configuration and the table, so a later run finds the files
        // that an ended one left behind.
        const QString userFolder = config.GetLocalDataBaseFolder();
        m_folder =
            (userFolder.isEmpty() ? config.GetCatalogUserDirectory() : userFolder) + u"\\Conversion\\"_s + table.name;
    }

    bool IsNeeded() const
    {
        // A matching structure is not enough: a run that ended between creating the table and
        // committing its rows leaves a table that is up to date but empty, with the rows still in
        // the files.
        return !IsTableUpToDate(m_database, m_table.name) || !IndexesMatchDescription(m_database, m_table.name, true) ||
               WasInterrupted();
    }

    // Without an import the table keeps its rows. False when it is left as it was: the import was cancelled, or the
    // user does not want values to be cut.
    bool Run(bool showDialog, const TableImportOptions &conversion, const Import &import)
    {
        // Creating a table commits what was written before.
        if (m_database.GetTransactionLevel() > 0) {
            throw CVException(WideFormatText(
                TranslateWideText(u"!!Die Struktur der Tabelle %s kann nicht in einer Transaktion geändert werden"_s),
                {m_table.name}));
        }
        // The folder must exist before it can be locked. Whether a conversion is needed is asked
        // again under the lock, because another program may have finished it during the wait.
        UniForceDirectories(m_folder);
        const auto lock = LockWithTimeOut(m_folder, FileLock::Exclusive, showDialog);
        if (!IsNeeded())
            return !import || import(); // another program has done it
        // Decides whether to export. After an ended run the table is empty or gone, and a new
        // export would replace the complete files with nothing.
        m_isOnlyCopy = WasInterrupted();
        if (!m_isOnlyCopy && !m_database.TableExists(m_table.name)) {
            Create(m_table);
            return !import || import();
        }
        // The flag is read when Run ends, not here, so Rebuild decides whether the files may go.
        // Created after the lock, the guard runs before the lock is released, also when an
        // exception leaves Run.
        const auto deleteFiles = qScopeGuard([&] {
            if (!m_isOnlyCopy)
                DeleteDirectoryTree(m_folder, true);
        });
        const auto report = ReportConversion(m_table.name, showDialog);
        // The old rows are exported even if an import brings new ones, as the way back when it
        // fails or is cancelled. Cut values are of interest only without an import, as the old
        // rows are not to stay otherwise.
        return (m_isOnlyCopy || Export(showDialog, !import, *report)) && Rebuild(conversion, import, *report);
    }

private:
    bool WasInterrupted() const
    {
        // The export writes this index last, so it stands for a complete set of files. If the
        // table still has rows, the files are not needed: the run ended before the table was
        // replaced or after the commit.
        return IsExistingFile(m_folder + u'\\' + m_table.name + u".XML"_s) &&
               (!m_database.TableExists(m_table.name) || m_database.GetTableRecordCount(m_table.name) == 0);
    }

    void Create(const TVakDataBaseTable &structure) const
    {
        // The structure is passed in a description of its own, since Rebuild also creates the
        // former one, which the configuration does not hold.
        TVakDataBaseDescription description;
        description.AddTable(structure.name, {}, 0) = structure;
        if (!m_database.CreateTables(description, {structure.name}, false, nullptr))
            throw CVException(TranslateWideText(u"!!Die Datenbank kann nicht geöffnet werden"_s));
    }

    // On a disk that gets full the rows could neither come into the new table nor back into the old one.
    void CheckRoom() const
    {
        constexpr qint64 reserve = 1'000'000;
        if (IsOnDatabaseServer(m_database.GetConfig()))
            return; // its disk is another one
        QStringList files;
        FindFilesToList(files, m_folder, u"*.*"_s, false, true);
        // Room for twice the size of the files plus the reserve: files of 10,000,000 bytes in all
        // need 21,000,000 bytes free.
        qint64 needed = reserve;
        for (const QString &file : std::as_const(files))
            needed += 2 * QueryFileSize(m_folder + u'\\' + file);
        if (GetFreeSpace(m_folder) < needed) {
            throw CVException(WideFormatText(
                TranslateWideText(u"!!Für die neue Struktur der Tabelle %s ist auf dem Datenträger zu wenig Platz"_s),
                {m_table.name}));
        }
    }

    // From the files.
    bool Rebuild(TableImportOptions options, const Import &import, RunReport &report)
    {
        // Done before the table is touched, so files that cannot be read raise while an
        // uninterrupted run still has its rows in the database.
        const TableFiles files = CheckTableFiles(m_table, m_folder, options, report);
        // Takes the options by reference: the converter set further down applies to the second
        // call. The options are this method's own copy, so the caller's stay as they are.
        const auto keepRows = [&](const TVakDataBaseTable &structure) {
            return ReplaceRows(m_database, structure, m_folder, files, options, report, true);
        };
        // After a run that was ended nobody knows the former structure any more.
        const bool resumed = m_isOnlyCopy;
        if (!resumed)
            CheckRoom();
        // Must be read before Create, which replaces the structure it describes.
        const TVakDataBaseTable former = resumed ? m_table : DescribeStoredTable(m_database, m_table);

        std::exception_ptr failure;
        QString reason;
        // Set before Create, since from there on the old rows may be gone from the database. It is
        // cleared only when rows have been committed; a cancelled import returns false and leaves
        // it set, which leads to the restoring below.
        m_isOnlyCopy = true;
        try {
            Create(m_table);
            m_isOnlyCopy = !(import ? import() : keepRows(m_table));
        } catch (const std::exception &e) {
            failure = std::current_exception();
            reason = GetExceptionTextW(e);
        }
        if (!m_isOnlyCopy)
            return true;
        try {
            // After an ended run the former structure is taken to be the configured one, so a
            // second try would meet the same table again. Raising here leads to the handler below,
            // which names the folder.
            if (failure && resumed && !import)
                std::rethrow_exception(failure);
            // An empty function, not none: without one ReplaceRows would call ConvertOldRecord,
            // which can fill fields of rows that are to go back unchanged.
            options.onConvertRecord = [](const QString &, TVakRecord &, double) {}; // as they were
            Create(former);
            keepRows(former);
            m_isOnlyCopy = false;
        } catch (const std::exception &e) {
            // The flag is still set here, so the guard in Run leaves the folder that the message
            // names. The first failure is told in preference to that of the restoring, as it is
            // the cause.
            const QString message =
                TranslateWideText(u"!!Die Tabelle %s konnte nicht konvertiert werden. Ihr Inhalt liegt im Ordner %s"_s);
            throw CVException(WideFormatText(message, {m_table.name, PathMap::ToNative(m_folder)}) + u"\r\n"_s +
                              (reason.isEmpty() ? GetExceptionTextW(e) : reason));
        }
        // The former table is back with its rows, and the caller still learns why the conversion
        // failed. Without a failure the import was cancelled, which is reported as false.
        if (failure)
            std::rethrow_exception(failure);
        return false;
    }

    // The fields whose new length is shorter than that of their column.
    std::vector<std::pair<QString, int>> FindShorterFields() const
    {
        // Pairs of name and new size. A text column of 60 characters whose field now has 40 is
        // listed with 40; other types are passed over.
        std::vector<std::pair<QString, int>> fields;
        for (const TVakDataBaseField &field : m_table.fields) {
            quint8 type = 0;
            int length = 0;
            bool caseInsensitive = false;
            if (m_database.GetFieldInfo(m_table.name, field.GetName(), type, length, caseInsensitive, true) &&
                type == dtString && length > field.GetSize())
                fields.emplace_back(field.GetName(), field.GetSize());
        }
        return fields;
    }

    // Writes the rows into the files. False when values do not fit any more and the user wants to keep them.
    bool Export(bool showDialog, bool keepsRows, RunReport &report) const
    {
        // Removes the remains of earlier runs. Run gets here only if WasInterrupted was false, so
        // no only copy is deleted.
        DeleteDirectoryTree(m_folder, false);
        TExportTableToXMLClass exporter(m_database, m_folder);
        int cutValues = 0;
        if (const auto shorter = FindShorterFields(); keepsRows && !shorter.empty()) {
            // Uses the filter just to look at each row; accept is left alone, so all rows are
            // exported. Values are counted, not rows: a row with two values that are too long adds
            // 2.
            exporter.OnFilterRecord = [&cutValues, shorter](const QString &, const TVakRecord &record, bool &) {
                for (const auto &[field, size] : shorter)
                    cutValues += record.ValueOrEmpty(field).size() > size;
            };
        }
        QStringList warnings;
        exporter.ExportTable(m_table.name, {}, &warnings, report);
        // What is a mere warning for other exports, such as a differing number of rows, stops the
        // conversion, because the table is about to be replaced by these files.
        if (!warnings.isEmpty())
            throw CVException(warnings.join(u"\r\n"_s));
        if (cutValues == 0)
            return true;
        const QString message = WideFormatText(
            TranslateWideText(u"!!%d Werte der Tabelle %s sind länger als ihre neuen Felder und werden gekürzt."_s),
            {cutValues, m_table.name});
        // Nothing has been changed yet, so raising or cancelling leaves the table as it was.
        if (!showDialog)
            throw CVException(message);
        return MessageDialogOwned(message, mtWarning, {mbCancel, mbIgnore}, mbCancel) == mbIgnore;
    }

    TVakDbsBase &m_database;
    // Belongs to the description, which the callers hold until the conversion is over.
    const TVakDataBaseTable &m_table;
    QString m_folder;
    bool m_isOnlyCopy = false; // the files are
};
} // namespace

// Runs the same checks as the import but writes nothing. The description must contain the table.
QString CheckTableXml(TVakDbsBase &database, const QString &table, const QString &folder, RunReport &report)
{
    const auto description = database.GetConfig().GetDataBaseDescription();
    return OtherFieldsText(table, CheckImport(database, *description->FindTable(table), folder, {}, report));
}

bool ImportTableFromXml(TVakDbsBase &database, const QString &table, const QString &folder,
                        const TableImportOptions &options, RunReport &report)
{
    const auto description = database.GetConfig().GetDataBaseDescription();
    const TVakDataBaseTable *described = description->FindTable(table);
    if (!described)
        return true; // this catalogue has no such table any more
    const TableFiles files = CheckImport(database, *described, folder, options, report);
    if (report.Cancelled())
        return false;
    if (const QString text = OtherFieldsText(table, files); !text.isEmpty())
        report.Message(text, mlWarning);

    const WaitCursor cursor;
    // Row counts may differ here, since rows with an existing key are skipped with a warning.
    const auto import = [&] { return ReplaceRows(database, *described, folder, files, options, report, false); };
    TableConversion conversion(database, *described);
    // The empty options are for the conversion's own files, which are written without a key text;
    // those of the caller are already bound in the import. If the structure is right, the rows are
    // replaced directly and the old ones are not exported first.
    return conversion.IsNeeded() ? conversion.Run(false, {}, import) : import();
}

// True also when there was nothing to do. Run gets no import, so the rows come back from the
// conversion's own export, adapted by the given function or by ConvertOldRecord.
bool ConvertTable(TVakDbsBase &database, const QString &table, bool showDialog,
                  const ConvertImportedRecord &onConvertRecord, double formerVersion)
{
    const auto description = database.GetConfig().GetDataBaseDescription();
    const TVakDataBaseTable *described = description->FindTable(table);
    if (!described)
        return true;
    TableConversion conversion(database, *described);
    return !conversion.IsNeeded() ||
           conversion.Run(showDialog, {.sourceVersion = formerVersion, .onConvertRecord = onConvertRecord}, {});
}

// The 50th row sends the batch off, through the Flush of the derived class if there is one.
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
    // Reports the warnings even if InsertRecords raises, which is why ImportCache need not collect
    // them again when it repeats the rows. The records are cleared only on success, so they are
    // still there for that.
    const auto report = qScopeGuard([&] {
        for (const QString &warning : warnings)
            m_report.Message(warning, mlWarning);
    });
    m_database.InsertRecords(m_table, m_records, &warnings);
    m_records.Clear();
}
