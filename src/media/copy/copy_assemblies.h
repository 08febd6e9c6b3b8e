#pragma once

#include "media/copy/copy_parts.h"

// Copies drawings with their hotspots, each once however many assemblies show it.
class DrawingCopier
{
public:
    explicit DrawingCopier(RecordCopier &records) : m_records(records) {}

    void CopyAssemblyImages(const VersionedKey &assembly);

private:
    void CopyPoolEntry(const VersionedKey &drawing);

    RecordCopier &m_records;
    QSet<VersionedKey> m_assemblies; // whose drawings were copied
    QSet<VersionedKey> m_drawings;
};

// Copies assemblies with their parts lists, drawings and all assemblies below them.
class AssemblyCopier
{
public:
    AssemblyCopier(RecordCopier &records, DocumentCopier &documents, PartCopier &parts)
        : m_records(records), m_documents(documents), m_parts(parts), m_drawings(records)
    {
    }

    // Those that no other one contains get a way down to them from the root of the catalogue.
    void CopySelected(const QList<VersionedKey> &assemblies);
    void CopyAssembly(const VersionedKey &assembly);
    bool IsCopied(const VersionedKey &assembly) const { return m_assemblies.contains(assembly); }

private:
    bool CopyEntryDetails(const TVakRecord &entry);
    void CopyAssemblyPath(const VersionedKey &assembly);

    RecordCopier &m_records;
    DocumentCopier &m_documents;
    PartCopier &m_parts;
    DrawingCopier m_drawings;
    QSet<VersionedKey> m_assemblies; // that were copied whole
    QSet<VersionedKey> m_onPaths;    // of which only the header and the ways down were copied
    QSet<VersionedKey> m_loose;      // selected ones that no other in the copy contains
};
