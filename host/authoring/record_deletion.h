#pragma once

#include "db/model/versioned_key.h"

class TVakDbs;
class TVakForm;

// The assemblies that show a drawing of the pool, for people.
QStringList GetDrawingUses(TVakDbs &database, const VersionedKey &drawing, const VersionedKey &except = {});

// These let the user choose a part or a drawing of the pool that is no longer needed. One that is still used stays, and
// the user learns where. False when nothing was deleted.
bool DeletePart(TVakForm &owner);
// Of a drawing that is used the file of one language can go while there are others.
bool DeleteDrawing(TVakForm &owner);
// With its parts list, sheets and places. Raises CVException when somebody else has changed them while the user was
// asked.
bool DeleteAssembly(TVakDbs &database, const VersionedKey &assembly);
