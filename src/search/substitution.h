#pragma once

#include "db/catalogue_db.h"

// Parts that can take each other's place. They belong to substitution sets (S_ITEMS); chains (S_CHAIN) lead from a
// part, or from one set, to the next set and say where in the catalogue the substitution holds.

// The rows of KATALOG where the part can be built in for another one, by K_VARI and K_VER. skipSelf leaves out the
// links that lead from the part's own set back to it.
void FindSubstituteUsages(TVakDbs &database, TVakRecords &records, const VersionedKey &part, bool skipSelf);

// All parts that can replace others; none when there are too many to know them all.
std::optional<QSet<VersionedKey>> ReadFewSubstitutes(TVakDbs &database);
// For people; empty for nothing.
struct Replacements {
    QString numbers; // with their quantities
    QString text;    // with the names, too
};
// What can come in the place of the part, and where it only holds in one assembly. Of a row of KATALOG only what holds
// there.
Replacements DescribeReplacements(TVakDbs &database, const VersionedKey &part, const QString &language,
                                  const TVakRecord *row = nullptr);

// Plain rows of S_CHAIN, by SC_ST_DEST_SORT.
// Those of a part that hold in every assembly. Returns their number.
int ReadPartChains(TVakDbsBase &database, TVakRecords &records, const VersionedKey &part);
// Those that lead from a set, forwards or backwards, whatever the part or assembly. False when there are none.
bool ReadSetChains(TVakDbsBase &database, TVakRecords &records, const VersionedKey &set, bool backFlag);
