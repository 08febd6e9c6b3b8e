#pragma once

#include "db/catalogue_db.h"
#include "db/model/multi_language_text.h"

// What authors note about parts beside the fields of the catalogue: pairs of name and value.

struct TCustomProperty {
    QString name;
    QString language; // empty: the value holds for all
    QString value;
};

// An entry of a parts list with its part.
struct PartPlace {
    VersionedKey assembly;
    QString lfdNr;
    VersionedKey material;
};

// The properties of the part in this assembly, of the entry, and of the part everywhere, sorted by name. A value in the
// language goes before one for all languages, but the same name can come once from each of the three.
std::vector<TCustomProperty> GetCustomProperties(TVakDbsBase &database, const PartPlace &place,
                                                 const QString &language);

// A kind of notes that the catalogue offers.
struct TNoteCategory {
    QString Key;
    TVakMultiSprache Title;
};

// Those below the key, in their order.
std::vector<TNoteCategory> ReadNoteCategories(TVakConfig &config, const QString &key);
