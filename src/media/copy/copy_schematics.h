#pragma once

#include "media/copy/copy_records.h"
#include "media/copy/copy_selection.h"

// Copies nodes of the circuit diagrams with the diagrams below them.
class SchematicCopier
{
public:
    explicit SchematicCopier(RecordCopier &records) : m_records(records) {}

    // Also gives them a way down from the root.
    void CopySelected(const QList<CopyPlace> &places);

private:
    void CopySchematicTree(const CopyPlace &place);
    void CopySchemaEntry(const VersionedKey &entry);
    void CopySchema(const VersionedKey &schema);
    void CopySchematicParents(const CopyPlace &place);

    RecordCopier &m_records;
    QSet<VersionedKey> m_nodes;   // that were copied whole
    QSet<QStringList> m_rows;     // single ones of other nodes
    QSet<VersionedKey> m_entries; // that were copied
    QSet<VersionedKey> m_schemas;
};
