#pragma once

#include "db/catalogue_db.h"

// The customer's products from company to series (tables U_PRODUCTS and U_PRODTEXT).

struct TProductNode {
    QString P_KEYID; // names the node, "0" the one above all
    QString P_KEY;
    VersionedKey module; // the machine that a series stands for
    QString text;        // in the language asked for, else the key
    QString picture;     // by its name; empty when there is none
};

// What lies directly below a node, in its order, as far as the record filter shows it.
std::vector<TProductNode> ReadProducts(TVakDbs &database, const QString &parentId, const QString &language);

// Sets the criteria that the configured list below the key takes from the product's row.
void ApplyProductFilters(TVakDbs &database, const QString &configKey, const TProductNode &product, TVakFilter &filter);
