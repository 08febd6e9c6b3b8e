/*
 * Walks the circuit diagram structure down from each chosen place and copies its rows, the entries
 * they name, and the diagrams of those entries. Afterwards it climbs from each place towards the
 * root and copies one row per level, so that the place can be reached. Sets kept for the whole run
 * remember what was handled, because the record copier does not look whether a row was written
 * before. In an update the last step tells which structure rows are gone.
 */
#include "media/copy/copy_schematics.h"

#include "base/translation.h"
#include "config/program_settings.h"

namespace
{
const QString structureTable = u"ESTRUCT"_s;

// The tables of a diagram, and what the fields with its key begin with.
struct SchemaTable {
    QString table;
    QString prefix;
};
// The prefix gives the key fields: ETREE with ET is searched by ET_SCHEMA and ET_SCHEMAVER.
const std::vector<SchemaTable> schemaTables = {
    {u"ESCHEMAHEAD"_s, u"EH"_s}, {u"ETREE"_s, u"ET"_s},     {u"ESHEET"_s, u"ES"_s}, {u"EHOTSPOT"_s, u"EH"_s},
    {u"EITEMS"_s, u"EI"_s},      {u"EITEMDATA"_s, u"ED"_s}, {u"ELINKS"_s, u"EL"_s}, {u"ECONNECTIONS"_s, u"EC"_s},
    {u"EMECHLINK"_s, u"EM"_s},   {u"EPARTLINK"_s, u"EP"_s}, {u"EPARTS"_s, u"EP"_s}, {u"EPARTDATA"_s, u"ED"_s},
    {u"ETRANS"_s, u"ET"_s},
};
} // namespace

void SchematicCopier::CopySelected(const QList<CopyPlace> &places)
{
    if (!places.isEmpty())
        m_records.GetReport().Message(TranslateWideText(u"!!Schaltpläne werden durchsucht"_s));
    // All ways down come before the first way up. A way up enters its rows in m_rows without
    // following them, and a single entry found there would be skipped together with its diagram.
    for (const CopyPlace &place : places)
        CopySchematicTree(place);
    for (const CopyPlace &place : places)
        CopySchematicParents(place);
    m_records.CompareTable(structureTable, false);
}

void SchematicCopier::CopySchematicTree(const CopyPlace &place)
{
    QStringList keyFields = {u"ES_KEY"_s, u"ES_KEYVER"_s};
    QStringList keyValues = place.node.Values();
    if (m_nodes.contains(place.node) || m_records.IsCancelled())
        return;
    if (place.runningNumber.isEmpty()) {
        // Entered before its rows are read, so a node that leads back to itself ends the
        // recursion.
        m_nodes.insert(place.node);
    } else {
        keyFields << u"ES_LFDNR"_s;
        keyValues << place.runningNumber;
        if (m_rows.contains(keyValues))
            return;
    }
    for (const TVakRecord &row : m_records.ReadRecords(structureTable, keyFields, keyValues)) {
        const QStringList rowKey = place.node.Values() + QStringList{row.ValueOrEmpty(u"ES_LFDNR"_s)};
        // A row that came alone before its whole node is not written again, but what it leads to
        // is still followed.
        if (!m_rows.contains(rowKey)) {
            m_rows.insert(rowKey);
            m_records.CopyRecord(structureTable, row);
        }
        m_records.CountRow();
        CopySchemaEntry(row.GetKey(u"ES_DESTSCHEMAENTRY"_s, u"ES_DESTSCHEMAENTRYVER"_s));
        // Passed on without a running number: the inner node is copied whole, even when a single
        // entry was chosen above it.
        if (const VersionedKey inner = row.GetKey(u"ES_KEYDEST"_s, u"ES_KEYDESTVER"_s); !inner.IsEmpty())
            CopySchematicTree({inner, {}});
    }
}

void SchematicCopier::CopySchemaEntry(const VersionedKey &entry)
{
    if (entry.IsEmpty() || m_entries.contains(entry) || m_records.IsCancelled())
        return;
    m_entries.insert(entry);
    // The document of a diagram has its number; no chapter needs to name it.
    if (m_records.GetSource().GetConfig().Read(Settings::withDocuments)) {
        for (const QString &language : m_documents.GetLanguages())
            m_documents.CopyDocument(language, entry);
    }
    const QStringList keyFields = {u"EH_SCHEMAENTRY"_s, u"EH_SCHEMAENTRYVER"_s};
    for (const TVakRecord &row : m_records.CopyRecords(u"ESCHEMAENTRY"_s, keyFields, entry.Values()))
        CopySchema(row.GetKey(u"EH_SCHEMA"_s, u"EH_SCHEMAVER"_s));
}

void SchematicCopier::CopySchema(const VersionedKey &schema)
{
    if (schema.IsEmpty() || m_schemas.contains(schema))
        return;
    m_schemas.insert(schema);
    for (const auto &[table, prefix] : schemaTables) {
        m_records.CopyRecords(table, {prefix + "_SCHEMA"_L1, prefix + "_SCHEMAVER"_L1}, schema.Values());
        m_records.CountRow();
    }
    ++m_records.counts.schematics;
}

void SchematicCopier::CopySchematicParents(const CopyPlace &place)
{
    // The nodes of this climb alone; meeting one again means that the structure runs in a circle.
    QSet<VersionedKey> path;
    for (VersionedKey inner = place.node; !inner.IsRoot() && !m_records.IsCancelled();) {
        if (path.contains(inner)) {
            m_records.GetReport().Message(
                WideFormatText(u"%s (%s: %s/%s/%s)"_s,
                               {TranslateWideText(u"!!Rekursion entdeckt!"_s), TranslateWideText(u"!!Strukturknoten"_s),
                                inner.number, inner.version, place.runningNumber}),
                mlWarning);
            return;
        }
        path.insert(inner);
        const TVakRecords rows =
            m_records.ReadRecords(structureTable, {u"ES_KEYDEST"_s, u"ES_KEYDESTVER"_s}, inner.Values());
        if (rows.Count() == 0)
            return;
        // One way up is enough: of several rows that open the node, the first is taken.
        const TVakRecord &row = rows.GetRecord(0);
        inner = row.GetKey(u"ES_KEY"_s, u"ES_KEYVER"_s);
        const QStringList rowKey = inner.Values() + QStringList{row.ValueOrEmpty(u"ES_LFDNR"_s)};
        // The row is there already, with its whole node or alone, so the climb can end here.
        if (m_nodes.contains(inner) || m_rows.contains(rowKey))
            return;
        m_rows.insert(rowKey);
        m_records.CopyRecord(structureTable, row);
    }
}
