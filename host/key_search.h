#pragma once

#include "db/model/versioned_key.h"

class TVakForm;

// These let the user look for something of the catalogue by its number. False, and the key as it was, when the user
// cancels. A part can also be made there.
bool ChoosePart(TVakForm &owner, VersionedKey &part);
bool ChooseAssembly(TVakForm &owner, VersionedKey &assembly);
bool ChooseDrawing(TVakForm &owner, VersionedKey &drawing); // of the pool
// By its title, among those of the language.
bool ChooseDocument(TVakForm &owner, const QString &language, VersionedKey &document);
