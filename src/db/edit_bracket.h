#pragma once

#include "db/db_base.h"

// The search indexes are built from the tables KATALOG and MAT. Code that changes these tables brackets its work; when
// the outermost bracket of the process closes after a change, indexes that were valid are marked invalid, provided that
// the catalogue is configured so. Otherwise the next build refreshes them.
//
//     SearchIndexEdit edit(database);
//     UpdateMatRecord(database, ...);
//     InsertKatalogRecord(database, ...);
//     edit.End();
class SearchIndexEdit
{
public:
    explicit SearchIndexEdit(TVakDbsBase &database);
    // Closes the bracket when a failure passes; that of marking an index is then only logged.
    ~SearchIndexEdit();
    void End();
    SearchIndexEdit(const SearchIndexEdit &) = delete;
    SearchIndexEdit &operator=(const SearchIndexEdit &) = delete;

private:
    TVakDbsBase *m_database;
};

// The writes for these two tables. Each has a bracket of its own, which counts as a change.
void InsertKatalogRecord(TVakDbsBase &database, const TVakRecord &record, QStringList *warnings);
void UpdateKatalogRecord(TVakDbsBase &database, const QStringList &keyFields, const QStringList &keyValues,
                         const TVakRecord &record, QStringList *warnings);
void DeleteKatalogRecord(TVakDbsBase &database, const QStringList &keyFields, const QStringList &keyValues);
void InsertMatRecord(TVakDbsBase &database, const TVakRecord &record, QStringList *warnings);
void UpdateMatRecord(TVakDbsBase &database, const QStringList &keyFields, const QStringList &keyValues,
                     const TVakRecord &record, QStringList *warnings);
void DeleteMatRecord(TVakDbsBase &database, const QStringList &keyFields, const QStringList &keyValues);

// Whether the index of the assembly hierarchy can be trusted.
bool IsSearchIndexValid(TVakDbsBase &database);
// Whether edits mark the indexes invalid.
bool IsSearchIndexAutoInvalidate(TVakConfig &config);
// Both indexes, that of the hierarchy and that of the part numbers.
void InvalidateSearchIndexes(TVakDbsBase &database);
