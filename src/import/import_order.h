#pragma once

#include "import/import_run.h"

// What an import is asked to do. A wizard makes an order from its pages, a job or an update from the settings that were
// used last, and all of them hand it to the same run.
struct ImportOrder {
    virtual ~ImportOrder() = default;

    // What must be right before anything is changed in the database: adds a line for each problem. The base checks the
    // files and the log file.
    virtual void Check(TVakDbs &database, QStringList &problems) const;
    // Inside the run's transaction; false undoes it.
    virtual bool Import(ImportRun &run) const = 0;

    RunLog log;

protected:
    virtual std::vector<const ImportTable *> GetTables() const = 0;
};

struct ImportResult {
    bool isStored = false;
    int errors = 0;
    int warnings = 0;
};

// What the import raises comes back once all is undone; the result is set all the same.
void RunImport(TVakDbs &database, const ImportOrder &order, RunReport &report, ImportResult &result);
// Without a person: raises only what the log does not have.
ImportResult RunImportAlone(TVakDbs &database, const ImportOrder &order, RunReport &report = RunReport::None());

// Empty when there are files and none is missing. They stand below each other, or in one line.
QString FindFileProblem(const ImportTable &table, bool inOneLine);

// The settings of one kind of files, as the pages of a wizard keep them.

struct ImportKeys {
    QString files;
    QString format = {};  // how text files are divided
    QString mapping = {}; // empty: the columns are fixed
};

// Settings name a separator by its place; the first one is a tab.
extern const QStringList TextSeparators;
TCVAsciiImportOptions LoadTextFormat(TVakConfig &config, const QString &key);
void SaveTextFormat(TVakConfig &config, const QString &key, const TCVAsciiImportOptions &options);

// The mapping with what belongs to it: the heading and the white space.
void LoadColumns(TVakConfig &config, const QString &key, ImportTable &table);
void SaveColumns(TVakConfig &config, const QString &key, const ImportTable &table);

ImportTable LoadImportTable(TVakConfig &config, const ImportKeys &keys, const std::vector<AnzRec> &systemFields = {});
