#pragma once

#include "db/catalogue_db.h"

// The navigation structure and that of the circuit diagrams are nodes that open each other: a row lies in one node and
// leads to another, which rows in other nodes may open too.
struct NodeTable {
    QString name;
    QStringList lieIn;       // the fields that name the node in which a row lies
    QStringList opens;       // and the one that it leads to
    QString runningNumber;   // of a row in its node
    QString sequenceNr = {}; // which comes before the running number, in databases that have it
};
const NodeTable &GetStructureTable();
const NodeTable &GetSchematicTable();

// What lies in the node and passes the record filter, in its order.
TVakRecords ReadNodeEntries(TVakDbs &database, const NodeTable &table, const VersionedKey &node);

// From the root down to the node, with both. Empty when no rows that pass the record filter lead there.
QList<VersionedKey> FindNodePath(TVakDbs &database, const NodeTable &table, const VersionedKey &root,
                                 const VersionedKey &node);
