#pragma once

#include "db/db_base.h"

// Where the catalogue names an assembly, a part or a drawing, beside the rows that their records keep in step
// themselves. Call these in the transaction that writes the new key. A table that knows the new key already, such as a
// price list with the part's new number, keeps what it has.
void MoveAssemblyReferences(TVakDbsBase &database, const VersionedKey &from, const VersionedKey &to);
void MovePartReferences(TVakDbsBase &database, const VersionedKey &from, const VersionedKey &to);
void MoveDrawingReferences(TVakDbsBase &database, const VersionedKey &from, const VersionedKey &to);
