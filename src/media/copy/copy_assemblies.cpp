#include "media/copy/copy_assemblies.h"

#include "catalog/module_hierarchy.h"
#include "db/parts_list_rows.h"

void DrawingCopier::CopyAssemblyImages(const VersionedKey &assembly)
{
    if (m_assemblies.contains(assembly)) // one that contains itself has several rows like a header
        return;
    m_assemblies.insert(assembly);
    for (const TVakRecord &sheet : m_records.CopyRecords(u"IMAGES"_s, {u"I_TIFFNAME"_s, u"I_VER"_s}, assembly.Values()))
        CopyPoolEntry(sheet.GetKey(u"I_IMAGES"_s, u"I_PVER"_s));
}

void DrawingCopier::CopyPoolEntry(const VersionedKey &drawing)
{
    if (m_drawings.contains(drawing))
        return;
    m_drawings.insert(drawing);
    m_records.CopyRecords(u"POOLENTRY"_s, {u"PE_IMAGES"_s, u"PE_VER"_s}, drawing.Values());
    const QStringList keyFields = {u"P_IMAGES"_s, u"P_VER"_s};
    m_records.counts.drawings += m_records.CopyRecordList(
        u"POOL"_s, m_records.ReadRecords(u"POOL"_s, keyFields, drawing.Values()), keyFields, drawing.Values());
    m_records.CopyRecords(u"LINKS"_s, {u"L_IMAGES"_s, u"L_VER"_s}, drawing.Values());
}

void AssemblyCopier::CopySelected(const QList<VersionedKey> &assemblies)
{
    for (const VersionedKey &assembly : assemblies) {
        if (!m_assemblies.contains(assembly)) {
            CopyAssembly(assembly);
            m_loose.insert(assembly);
        }
    }
    for (const VersionedKey &assembly : assemblies) {
        if (!m_loose.remove(assembly) || m_records.IsCancelled())
            continue;
        CopyAssemblyPath(assembly);
        // The receivers of an update still have it where it was.
        m_records.CopyRecordList(RowTable, {}, {u"K_SACH"_s, u"K_SVER"_s}, assembly.Values());
    }
}

void AssemblyCopier::CopyAssembly(const VersionedKey &assembly)
{
    if (m_assemblies.contains(assembly) || m_records.IsCancelled())
        return;
    m_assemblies.insert(assembly);
    const QStringList keyFields = {u"K_VARI"_s, u"K_VER"_s};
    TVakRecords entries;
    {
        TVakRecords rows = m_records.ReadRecords(RowTable, keyFields, assembly.Values());
        QList<VersionedKey> parts;
        for (const TVakRecord &row : std::as_const(rows))
            parts << row.GetKey(u"K_MATNR"_s, u"K_MVER"_s);
        ReadAhead readAhead(m_records.GetSource());
        m_parts.ReadParts(readAhead, parts);
        for (TVakRecord &row : rows) {
            if (CopyEntryDetails(row))
                entries.Add(std::move(row));
            m_records.CountRow();
        }
    }
    m_records.CopyRecordList(RowTable, entries, keyFields, assembly.Values());
    m_documents.CopyAssemblyDocLinks(assembly, entries);
    m_parts.CopyAssemblyChains(assembly, entries);
    m_records.CopyRecords(u"CUSTPROP"_s, {u"C_KVARI"_s, u"C_KVER"_s}, assembly.Values());

    for (const TVakRecord &entry : std::as_const(entries)) {
        const VersionedKey inner = GetInnerAssembly(entry);
        if (inner.IsEmpty() || inner == assembly)
            continue;
        m_loose.remove(inner);
        CopyAssembly(inner);
    }
}

// What a row of a parts list needs besides itself. False when the row is to be left out, since its part is hidden.
bool AssemblyCopier::CopyEntryDetails(const TVakRecord &entry)
{
    if (!m_parts.CopyMaterial(entry.GetKey(u"K_MATNR"_s, u"K_MVER"_s)))
        return false;
    if (TVakDbs::IsBaugruppenKopf(entry))
        m_drawings.CopyAssemblyImages(entry.GetKey(u"K_VARI"_s, u"K_VER"_s));
    return true;
}

// Copies the rows that lead from the root to an assembly, with the headers of the assemblies that they lie in.
void AssemblyCopier::CopyAssemblyPath(const VersionedKey &assembly)
{
    const QStringList rowKey = {u"K_VARI"_s, u"K_VER"_s, u"K_SACH"_s, u"K_SVER"_s};
    const auto copyRow = [&](const VersionedKey &outer, const VersionedKey &inner) {
        const TVakRecords rows = m_records.ReadRecords(RowTable, rowKey, outer.Values() + inner.Values());
        if (rows.Count() > 0 && CopyEntryDetails(rows.GetRecord(0)))
            m_records.CopyRecord(RowTable, rows.GetRecord(0));
    };
    const bool useFilter = m_records.GetSettings().filter == umNormal;
    const QList<VersionedKey> path = FindModulePath(m_records.GetSource(), {u"0"_s}, assembly, useFilter);
    VersionedKey inner = assembly;
    for (auto outer = path.crbegin(); outer != path.crend() && !m_assemblies.contains(*outer); ++outer) {
        copyRow(*outer, inner);
        if (m_onPaths.contains(*outer))
            return;
        m_onPaths.insert(*outer);
        copyRow(*outer, *outer);
        inner = *outer;
    }
}
