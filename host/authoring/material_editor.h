#pragma once

#include "db/model/versioned_key.h"

class TVakForm;

// The part with its texts in all languages. It can get another number, which then stands wherever the part is used. The
// key is the new one afterwards. False when the user cancels.
bool EditMaterial(TVakForm &owner, VersionedKey &part);
// A new one; the key is only a proposal.
bool CreateMaterial(TVakForm &owner, VersionedKey &part);
