#pragma once

#include "db/catalogue_db.h"

// The rows of parts lists, as they are read and sorted.

// Columns for all fields of the table.
void FillStuecklistenFelderFromTable(TStuecklistenFelder &columns, const QString &table, TVakConfig &config);
// The fields of one table from the current row of a query that selects the columns in their order.
void ReadPartsListRowIntoRecord(TVakDbsBase &database, DbQuery query, const QString &table, TVakRecord &record,
                                const TStuecklistenFelder &columns);

// By their places in the parts list.
void SortEntriesByPlace(TVakDbsBase &database, TVakRecords &rows);
// The rows of one parts list as people see them: by the texts of the field that its type is sorted by, then by their
// places. The result is these texts, in that order; without such a field those of the places.
QStringList SortPartsList(TVakDbs &database, const QString &level, TVakRecords &rows);
// The entries that pass the record filter, in their order, and the type of the list.
TVakRecords ReadPartsList(TVakDbs &database, const VersionedKey &assembly, TEbenenDaten &level);
// The assembly that an entry names: where books and searches find it.
inline VersionedKey GetNamedAssembly(const TVakRecord &entry)
{
    return entry.GetKey(u"K_SACH"_s, u"K_SVER"_s);
}
// The one that it opens; empty for parts, which have a K_ART, whatever else they name.
inline VersionedKey GetInnerAssembly(const TVakRecord &entry)
{
    return entry.ValueOrEmpty(u"K_ART"_s).isEmpty() ? GetNamedAssembly(entry) : VersionedKey();
}
