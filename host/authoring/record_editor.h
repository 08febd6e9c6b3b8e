#pragma once

#include "catalog/document_record.h"

class TVakForm;

// Dialogs for a single record of the catalogue, with its texts in all languages. It can get another number, which then
// stands wherever it is used. The key is the new one afterwards. False when the user cancels.
bool EditMaterial(TVakForm &owner, VersionedKey &part);
// A new one; the key is only a proposal.
bool CreateMaterial(TVakForm &owner, VersionedKey &part);
// Its title, plant and the rules for showing it, not the file.
bool EditDocument(TVakForm &owner, LocalizedKey &document);
