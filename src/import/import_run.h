#pragma once

#include "base/logged_run.h"
#include "db/catalogue_db.h"
#include "import/column_mapping.h"
#include "import/table_readers.h"

// Files that are read in the same way.
struct ImportTable {
    QStringList files;
    bool isRequired = true; // at least one file
    TCVAsciiImportOptions textOptions;
    bool hasHeader = true; // the first row of each
    bool trimLeft = true;  // white space at the start of cells
    TExcelUmsetzListe mapping;
    bool mayCountFromFirstUsed = false; // as a mapping says that is from before; else such a file is refused
    int firstRowNumber = 1;             // of the first row, with or without a heading, in messages
    QString openingText = u"!!Datei: %s wird eingelesen"_s; // for the log, with the name of each file
};

struct RowCounts {
    int taken = 0; // into the database
    int wrong = 0; // with errors; others can belong to parts that the catalogue does not have
    int total = 0; // in the files, also those that were not read
};

// An import from files: what it does is stored as a whole or, when it fails or is cancelled, not at all. Tables that it
// has emptied keep their rows when nothing sensible would take their place, as with an empty or another file at night.
// It is the report of the import, counts errors and warnings, and passes everything on to the report behind it and to a
// log file.
//
//     ImportRun run(database, report, {.fileName = logFile});
//     const bool isStored = run.Execute([&] {
//         if (!run.ClearTables({u"PREISE"_s}))
//             return false;
//         return run.RequireRows(run.ReadRows(table, table.mapping.Count(), [&](int row, const QStringList &cells) {
//             if (!run.CheckRequiredField(cells.at(0), u"!!Materialnummer"_s, row + 1))
//                 return false; // a wrong row costs only itself
//             ...
//             return true;
//         }));
//     });
class ImportRun : public LoggedRun
{
public:
    // What is given must live as long.
    ImportRun(TVakDbs &database, RunReport &report, const RunLog &log = {});

    // Calls the import within one transaction; while it runs, nobody learns of its changes. True when all is stored:
    // the import returned true, was not cancelled, and has left no table empty that had rows. What it raises is undone,
    // logged, and raised again.
    bool Execute(const std::function<bool()> &import);

    // Also says now and then how many there were, and how fast.
    void CountRow();
    // Calls the function for each row of the files, with its number for messages and that many cells. A row is left out
    // when a cell that the mapping needs cannot be read; the log names these cells. An empty row ends its file, with a
    // warning when more rows follow. Where tables were emptied these are tried, too: when one of them would be taken,
    // nothing is stored. Nothing follows once the run is cancelled. The function returns whether the row was taken; the
    // log tells how many were.
    RowCounts ReadRows(const ImportTable &table, int columns,
                       const std::function<bool(int row, const QStringList &cells)> &import);
    // False, with an error, when none was taken or, where tables were emptied, half of them are wrong.
    bool RequireRows(const RowCounts &rows);
    // Whether the row stands behind an empty one, where people write notes.
    bool IsBehindTable() const { return m_isBehindTable; }
    // Nothing is stored, for this reason.
    void Refuse(const QString &reason);

    void LogRowError(int row, const QString &text);
    // False, with an error for the row, when the value is empty. The caption is marked.
    bool CheckRequiredField(const QString &value, const QString &caption, int row);
    // The same when the value of one of the fields is too long for the table: cut, it would mean another row.
    bool CheckKeyFits(const QString &table, const QStringList &keyFields, const QStringList &keyValues, int row);
    // The errors of a table reader.
    void ReportReaderErrors(const QStringList &errors);
    void LogTablesAffected(const QStringList &tables);
    // False, with an error, when one of them cannot be emptied.
    bool ClearTables(const QStringList &tables);

    TVakDbs &GetDbs() const { return m_database; }

protected:
    void ShowMessage(const QString &text, TMessageLogType type, bool highlight) override;

private:
    using ImportRow = std::function<bool(int row, const QStringList &cells)>;

    int CountIgnoredRows(const TCVExcel &reader, int emptyRow, int columns, const ImportTable &table,
                         const ImportRow &import);
    bool ExecuteInTransaction(const std::function<bool()> &import);
    bool HasFilledTables();
    void LogResult(bool isStored);

    TVakDbs &m_database;
    TCVSpeedCounter m_speed;
    QStringList m_emptied; // tables that had rows
    bool m_isBehindTable = false;
    bool m_isRefused = false;
};

// "<a.xls|b.xls>" or a single name, as automation commands give files. The paths can be native.
QStringList SplitFileListText(const QString &text);
