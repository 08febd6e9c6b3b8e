#pragma once

#include "db/db_base.h"

// Where the catalogue names an assembly, a part or a drawing, beside the rows that their records keep in step
// themselves. Call these in the transaction that writes the new key, which nothing in the catalogue has any more. A
// table whose own key knows it already, such as a price list with the part's new number, keeps what it has.
void MoveAssemblyReferences(TVakDbsBase &database, const VersionedKey &from, const VersionedKey &to);
void MovePartReferences(TVakDbsBase &database, const VersionedKey &from, const VersionedKey &to);
void MoveDrawingReferences(TVakDbsBase &database, const VersionedKey &from, const VersionedKey &to);
// What a machine finds because it has its number. There may be none, or others that have the new one: then nothing is
// moved.
enum class MachineDocument { Chapter, Schematics };
bool CanMoveMachineDocument(TVakDbsBase &database, MachineDocument kind, const VersionedKey &from,
                            const VersionedKey &to);
bool MoveMachineDocument(TVakDbsBase &database, MachineDocument kind, const VersionedKey &from, const VersionedKey &to);
// Notes and prices, in the transaction that deletes the assembly or the part: another one may get its number.
void DeleteAssemblyData(TVakDbsBase &database, const VersionedKey &assembly);
void DeletePartData(TVakDbsBase &database, const VersionedKey &part);
// Of the assembly or the part that the fields name. Links that a deleted owner of the new key has left go first.
void MoveDocumentLinks(TVakDbsBase &database, const QStringList &ownerFields, const VersionedKey &from,
                       const VersionedKey &to);
