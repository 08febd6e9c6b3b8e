/*
 * Runs an import within one database transaction and decides at the end whether it is stored. The
 * function given to Execute calls ClearTables, which notes the tables that had rows, then
 * ReadRows, which hands over the rows and counts them, and RequireRows, which judges the counts.
 * ClearTables must come before ReadRows, because the noted tables decide how strictly wrong rows
 * and rows behind an empty one are treated. A refusal sets a flag that nothing resets, so it
 * prevents the commit even if the function returns true.
 */
#include "import/import_run.h"

#include "base/number_date_text.h"
#include "base/path_map.h"
#include "base/translation.h"
#include "base/user_interaction.h"
#include "db/database_setup.h"

#include <QScopedValueRollback>

ImportRun::ImportRun(TVakDbs &database, RunReport &report, const RunLog &log)
    : LoggedRun(report, log, database.GetConfig().GetTimeStampLogFile()), m_database(database)
{
}

bool ImportRun::Execute(const std::function<bool()> &import)
{
    // Clears the title however the import ends, also after an exception.
    const auto restoreTitle = qScopeGuard([] { UserInteraction::Current().ShowMinimizedTitle({}); });
    const BulkWriting quietRows(m_database);
    std::optional<QuietConnection> connection;
    // Connecting anew would store an open transaction.
    if (m_database.GetNotifyChangeDataBase() && m_database.GetTransactionLevel() == 0)
        connection.emplace(m_database);
    const bool isStored = ExecuteInTransaction(import);
    // Reached only when nothing was thrown; after an exception the destructor of the connection
    // has to do.
    if (connection)
        connection->Finish();
    return isStored;
}

bool ImportRun::ExecuteInTransaction(const std::function<bool()> &import)
{
    bool isStored = false;
    try {
        DbTransaction transaction(m_database);
        // The order matters: the tables are looked at last, when all else speaks for storing.
        // Otherwise a cancelled or failed import would also complain about empty tables. Without
        // Commit the transaction undoes the changes when it goes out of scope.
        if (import() && !Cancelled() && HasFilledTables()) {
            transaction.Commit();
            isStored = true;
        }
    } catch (const std::exception &e) {
        // The transaction ended with the try block, so the changes are already undone here. The
        // message comes before LogResult so that its summary counts this error too.
        Message(GetExceptionTextW(e), mlError);
        LogResult(false);
        throw;
    }
    LogResult(isStored);
    return isStored;
}

bool ImportRun::HasFilledTables()
{
    const auto description = m_database.GetConfig().GetDataBaseDescription();
    // Tables that were empty before are not in the list and may stay empty. After one refusal the
    // others are not counted any more, since one reason is enough.
    for (const QString &table : std::as_const(m_emptied)) {
        if (!m_isRefused && m_database.GetTableRecordCount(table) == 0)
            Refuse(WideFormatText(TranslateWideText(u"!!Für die Tabelle \"%s\" enthalten die Dateien nichts. Die "
                                                    "Datenbank bleibt, wie sie ist."_s),
                                  {description->FindTable(table)->GetDisplayText()}));
    }
    return !m_isRefused;
}

void ImportRun::Refuse(const QString &reason)
{
    m_isRefused = true;
    Message(reason, mlError);
}

// The import function may complain about notes that it is tried on; while the flag is set, these
// texts go no further.
void ImportRun::ShowMessage(const QString &text, TMessageLogType type, bool highlight)
{
    if (!m_isBehindTable) // what is wrong with notes
        LoggedRun::ShowMessage(text, type, highlight);
}

void ImportRun::LogResult(bool isStored)
{
    if (isStored)
        LogFramed(TranslateWideText(u"!!Import erfolgreich abgeschlossen"_s));
    else if (WasCancelled())
        LogFramed(TranslateWideText(u"!!Import wurde vom Benutzer abgebrochen"_s), mlWarning);
    else
        LogFramed(TranslateWideText(u"!!Import mit Fehler abgebrochen"_s));
    if (GetErrorCount() > 0 || GetWarningCount() > 0) {
        const QString summary = TranslateWideText(u"!!Der Import wurde mit %d Fehlern und %d Warnungen beendet"_s);
        Message(WideFormatText(summary, {GetErrorCount(), GetWarningCount()}), mlNormal, !isStored);
    }
}

void ImportRun::CountRow()
{
    m_speed.Increment();
    // The text is made in a function, so that the title and the rate are worked out when Position
    // wants to show them and not for each row.
    Position(m_speed.Count(), [this] {
        UserInteraction::Current().ShowMinimizedTitle(CountText(m_speed.Count()) + m_speed.GetRateText());
        return m_speed.GetText();
    });
}

// Whether all cells of the row can be read that the import needs.
static bool IsReadable(const TCVExcel &reader, int row, int columns, const TExcelUmsetzListe &mapping)
{
    for (int col = 0; col < columns; ++col) {
        // Columns beyond the mapping are needed, while mapped ones without a field are not. With
        // five columns read and three mapped, the second of them empty, the columns 0, 2, 3 and 4
        // must be readable.
        const bool isNeeded = col >= mapping.Count() || !mapping.Columns[size_t(col)].IsEmpty();
        if (isNeeded && reader.IsUnreadable(col, row))
            return false;
    }
    return true;
}

// People leave rows empty between a title and the table, or between its parts, and above notes and sums.
int ImportRun::CountIgnoredRows(const TCVExcel &reader, int emptyRow, int columns, const ImportTable &table,
                                const ImportRow &import)
{
    int count = 0;
    bool isMissed = false;
    QStringList cells;
    {
        // The inner block must end before the messages below: while the flag is set, ShowMessage
        // drops them, and the reason for a refusal would be lost. The rollback also resets the
        // flag when the import function throws.
        const QScopedValueRollback behind(m_isBehindTable, true);
        for (int row = emptyRow + 1; reader.HasRow(row); ++row) {
            // More empty rows are passed over and not counted.
            if (!reader.GetRow(row, columns, cells))
                continue;
            ++count;
            // Trying a row can write it to the database. That does no harm, as a row that is taken
            // leads to Refuse, which undoes all. After the first such row no other is tried, and
            // without emptied tables none is, because there the rows read so far are kept.
            isMissed = isMissed || (!m_emptied.isEmpty() && IsReadable(reader, row, columns, table.mapping) &&
                                    import(row + table.firstRowNumber, cells));
        }
    }
    if (count == 0)
        return 0;
    const QString text =
        WideFormatText(TranslateWideText(u"!!Zeile %d ist leer und beendet die Datei. Nicht eingelesen wurden die "
                                         "Zeilen dahinter: %s"_s),
                       {emptyRow + table.firstRowNumber, CountText(count)});
    if (isMissed)
        Refuse(text + u". "_s +
               TranslateWideText(u"!!Darunter sind Zeilen der Tabelle. Die Datenbank bleibt, wie sie ist."_s));
    else
        Message(text, mlWarning);
    return count;
}

RowCounts ImportRun::ReadRows(const ImportTable &table, int columns, const ImportRow &import)
{
    RowCounts rows;
    TCVExcel reader;
    reader.SetAsciiOptions(table.textOptions);
    reader.TrimLeft = table.trimLeft;
    // Without a mapping the columns count from the first filled one. With a mapping they count
    // from A, unless it says otherwise and the table allows that.
    reader.FromColumnA = table.mapping.Count() > 0 && (table.mapping.CountsFromColumnA || !table.mayCountFromFirstUsed);
    QStringList cells;
    for (const QString &file : table.files) {
        if (Cancelled())
            return rows;
        Message(WideFormatText(TranslateWideText(table.openingText), {PathMap::ToNative(file)}), mlNormal, true);
        reader.Open(file);
        // The mapping counts from the first filled column, but the reader counts from A. Both mean
        // the same as long as A is filled. For a table in B to D, the first mapped column would be
        // A instead of B and all values would land one field off, so the import ends here and
        // Execute undoes it.
        if (reader.FromColumnA && !table.mapping.CountsFromColumnA && reader.FirstUsedColumn() > 1)
            throw CVException(
                WideFormatText(TranslateWideText(u"!!Die Spalte A von %s ist leer. Als die Spalten zugeordnet wurden, "
                                                 "zählten sie noch ab der ersten gefüllten. Bitte ordnen Sie sie im "
                                                 "Import-Assistenten neu zu."_s),
                               {PathMap::ToNative(file)}));
        ReportReaderErrors(reader.TakeErrors());
        // CountRow asks whether the run is cancelled; asking here too would leave it no time to show its text.
        int row = table.hasHeader;
        // GetRow returns false for an empty row and at the end of the file. The place where it
        // stopped is handed to CountIgnoredRows, which looks for more behind it.
        for (; !WasCancelled() && reader.GetRow(row, columns, cells); ++row) {
            CountRow();
            ++rows.total;
            const int errors = GetErrorCount();
            const bool isReadable = IsReadable(reader, row, columns, table.mapping);
            rows.taken += isReadable && import(row + table.firstRowNumber, cells);
            // A row is wrong when the import function has logged an error for it, whatever it
            // returned. One refused without an error is neither taken nor wrong: of 10 rows, 6 can
            // be taken, 1 wrong, and 3 meant for something else.
            rows.wrong += !isReadable || GetErrorCount() > errors;
        }
        if (!WasCancelled())
            rows.total += CountIgnoredRows(reader, row, columns, table, import);
        ReportReaderErrors(reader.TakeErrors()); // of a text file, which is read row by row
    }
    if (!WasCancelled() && !table.files.isEmpty())
        Message(WideFormatText(TranslateWideText(u"!!%s von %s Zeilen wurden übernommen"_s),
                               {CountText(rows.taken), CountText(rows.total)}));
    return rows;
}

bool ImportRun::RequireRows(const RowCounts &rows)
{
    // The reason is in the log already; a second one would only confuse.
    if (m_isRefused)
        return false;
    if (rows.taken == 0)
        Refuse(TranslateWideText(u"!!Die Dateien enthalten nichts, was übernommen werden kann. Die Datenbank bleibt, "
                                 "wie sie ist."_s));
    else if (!m_emptied.isEmpty() && rows.wrong * 2 >= rows.total)
        Refuse(WideFormatText(TranslateWideText(u"!!%s von %s Zeilen sind fehlerhaft. Die Datenbank bleibt, wie sie "
                                                "ist."_s),
                              {CountText(rows.wrong), CountText(rows.total)}));
    return !m_isRefused;
}

void ImportRun::LogRowError(int row, const QString &text)
{
    Message(TranslateWideText(u"!!Fehler in Importdaten Zeile:"_s) + u' ' + QString::number(row) + u' ' + text,
            mlError);
}

bool ImportRun::CheckRequiredField(const QString &value, const QString &caption, int row)
{
    if (value.isEmpty())
        LogRowError(row,
                    WideFormatText(TranslateWideText(u"!!%s darf nicht leer sein"_s), {TranslateWideText(caption)}));
    return !value.isEmpty();
}

bool ImportRun::CheckKeyFits(const QString &table, const QStringList &keyFields, const QStringList &keyValues, int row)
{
    // Fields and values belong together by place, so there must be a value for each field. The
    // first one that is too long ends the check.
    for (qsizetype i = 0; i < keyFields.size(); ++i) {
        if (m_database.ValueFitsField(keyValues.at(i), table, keyFields.at(i)))
            continue;
        const QString name = m_database.GetConfig().GetFieldDisplayName(table, keyFields.at(i));
        LogRowError(
            row, WideFormatText(TranslateWideText(u"!!\"%s\" ist zu lang für das Feld %s"_s), {keyValues.at(i), name}));
        return false;
    }
    return true;
}

void ImportRun::ReportReaderErrors(const QStringList &errors)
{
    const QString inCell = TranslateWideText(u"!!Fehler in Importdatei bei Spalte %s, Zeile %s"_s);
    for (const QString &error : errors) {
        // The reader gives errors in cells as column and row: "3:17" becomes column 3, row 17. A
        // text without a number before the colon is logged as it is.
        const QString column = error.section(u':', 0, 0);
        Message(IsIntegerText(column) ? WideFormatText(inCell, {column, error.section(u':', 1)}) : error, mlError);
    }
}

void ImportRun::LogTablesAffected(const QStringList &tables)
{
    const auto description = m_database.GetConfig().GetDataBaseDescription();
    QStringList captions;
    for (const QString &table : tables) {
        if (const TVakDataBaseTable *described = description->FindTable(table))
            captions << described->GetDisplayText();
    }
    Message(TranslateWideText(u"!!Dieser Import betrifft folgende Tabellen: "_s) + captions.join(", "_L1));
}

bool ImportRun::ClearTables(const QStringList &tables)
{
    for (const QString &table : tables) {
        // Must be asked before the deletion, as afterwards nobody can tell which tables had rows.
        if (m_database.TableExists(table) && m_database.GetTableRecordCount(table) > 0)
            m_emptied << table;
    }
    return DeleteTables(m_database, tables, *this);
}

QStringList SplitFileListText(const QString &text)
{
    QStringList files = {text};
    if (text.startsWith(u'<') && text.contains(u'>'))
        files = text.sliced(1, text.lastIndexOf(u'>') - 1).split(u'|');
    // For "<a.xls|b.xls>" the closing bracket is at place 12, so the 11 characters from place 1
    // are split at the bar. "<>", an empty text and doubled bars leave empty names, which are
    // dropped here.
    files.removeAll(QString());
    std::ranges::transform(files, files.begin(), PathMap::FromNative);
    return files;
}
