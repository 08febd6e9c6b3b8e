/*
 * Reads trees whose rows link a node to the one it lies in. The table and its fields come in as a
 * NodeTable, so the same code serves STRUKT and ESTRUCT. ReadNodeEntries goes one level down and
 * sorts what it finds, FindNodePath climbs from a node to the root, and both apply the display
 * filter to the rows.
 */
#include "catalog/node_table.h"

#include "db/record_filter.h"

const NodeTable &GetStructureTable()
{
    static const NodeTable table = {
        u"STRUKT"_s, {u"S_KNOTEN"_s, u"S_VER"_s}, {u"S_VKNOTEN"_s, u"S_VVER"_s}, u"S_LFDNR"_s, u"S_SEQNR"_s};
    return table;
}

const NodeTable &GetSchematicTable()
{
    static const NodeTable table = {
        u"ESTRUCT"_s, {u"ES_KEY"_s, u"ES_KEYVER"_s}, {u"ES_KEYDEST"_s, u"ES_KEYDESTVER"_s}, u"ES_LFDNR"_s};
    return table;
}

TVakRecords ReadNodeEntries(TVakDbs &database, const NodeTable &table, const VersionedKey &node)
{
    TVakRecords rows;
    database.GetRecords(rows, table.name, table.lieIn, node.Values());
    ApplyDisplayFilter(database, table.name, rows);
    // ESTRUCT has no sequence field here, so its entries are sorted by running number alone, like
    // those of STRUKT before version 4.6.
    if (!table.sequenceNr.isEmpty() && database.GetConfig().GetDataBaseVersion() >= 4.6)
        rows.SortByFieldKinds({table.sequenceNr, table.runningNumber}, {feAutomatic, feAutomatic});
    else
        rows.SortByFieldKinds({table.runningNumber}, {feAutomatic});
    return rows;
}

QList<VersionedKey> FindNodePath(TVakDbs &database, const NodeTable &table, const VersionedKey &root,
                                 const VersionedKey &node)
{
    if (node.IsEmpty())
        return {};
    // Straight up, and back only where a way ends: a node can lie in thousands of others.
    QHash<VersionedKey, VersionedKey> next = {{node, {}}}; // on the way down
    for (QList<VersionedKey> waiting = {node}; !waiting.isEmpty();) {
        const VersionedKey reached = waiting.takeLast();
        if (reached == root) {
            QList<VersionedKey> path = {root};
            // Each node leads to the one below it, so the path runs from the root to the node. If
            // both are the same, it holds just that one.
            while (path.last() != node)
                path << next[path.last()];
            return path;
        }
        TVakRecords rows;
        database.GetRecords(rows, table.name, table.opens, reached.Values());
        ApplyDisplayFilter(database, table.name, rows);
        // Backwards, because the last one added is taken first: of the rows P and Q, Q is added
        // before P, and P is followed first.
        for (int i = rows.Count() - 1; i >= 0; --i) {
            const VersionedKey above = rows.GetRecord(i).GetKey(table.lieIn[0], table.lieIn[1]);
            if (next.contains(above))
                continue;
            next.insert(above, reached);
            waiting << above;
        }
    }
    return {};
}
