#pragma once

#include "media/copy/copy_documents.h"

// Copies nodes of the circuit diagrams with the diagrams below them.
class SchematicCopier
{
public:
    SchematicCopier(RecordCopier &records, DocumentCopier &documents) : m_records(records), m_documents(documents) {}

    // Also gives them a way down from the root. An update tells which ways are gone, too.
    void CopySelected(const QList<CopyPlace> &places);

private:
    void CopySchematicTree(const CopyPlace &place);
    void CopySchemaEntry(const VersionedKey &entry);
    void CopySchema(const VersionedKey &schema);
    void CopySchematicParents(const CopyPlace &place);

    RecordCopier &m_records;
    DocumentCopier &m_documents;
    QSet<VersionedKey> m_nodes;   // that were copied whole
    QSet<QStringList> m_rows;     // single ones of other nodes
    QSet<VersionedKey> m_entries; // that were copied
    QSet<VersionedKey> m_schemas;
};
