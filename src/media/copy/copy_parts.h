#pragma once

#include "db/read_ahead.h"
#include "media/copy/copy_documents.h"

// Copies parts with their properties, prices, documents and what can replace them.
class PartCopier
{
public:
    PartCopier(RecordCopier &records, DocumentCopier &documents) : m_records(records), m_documents(documents) {}

    // Reads what copying these parts asks for one by one.
    void ReadParts(ReadAhead &readAhead, const QList<VersionedKey> &parts);
    // False when the record filter hides it.
    bool CopyMaterial(const VersionedKey &part);
    void CopyAllMaterials();
    // Those that belong to the price list and to no part.
    void CopyPriceListHeader();
    // What replaces parts in this assembly only.
    void CopyAssemblyChains(const VersionedKey &assembly, const TVakRecords &entries);

private:
    void CopyReplacements(const TVakRecords &chains);
    void CopyChainsFrom(const VersionedKey &part, const VersionedKey &set);
    void CopySubstitutionSet(const VersionedKey &set);

    RecordCopier &m_records;
    DocumentCopier &m_documents;
    QHash<VersionedKey, bool> m_parts; // the answers so far
    QSet<VersionedKey> m_sets;         // that were copied
};
