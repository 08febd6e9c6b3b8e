#include "media/copy/copy_parts.h"

#include "base/translation.h"
#include "db/block_reader.h"

namespace
{
const QString chainTable = u"S_CHAIN"_s;
const QString priceTable = u"PREISE"_s;
const QStringList priceKey = {u"P_MATNR"_s, u"P_MVER"_s};
const QStringList partKey = {PartNumber, u"M_VER"_s};
const QString propertyTable = u"CUSTPROP"_s;
const QStringList propertyKey = {u"C_KVARI"_s, u"C_KVER"_s, u"C_KLFDNR"_s, u"C_MATNR"_s, u"C_MVER"_s};

QStringList PropertyKeyOf(const VersionedKey &part)
{
    return {{}, {}, {}, part.number, part.version};
}
} // namespace

void PartCopier::ReadParts(ReadAhead &readAhead, const QList<VersionedKey> &parts)
{
    readAhead.ReadFor([&] {
        for (const VersionedKey &part : parts) {
            if (m_parts.contains(part))
                continue;
            for (const TVakRecord &row : m_records.ReadAll(PartTable, partKey, part.Values()))
                m_records.ReadTexts(PartTable, row);
            m_records.ReadAll(propertyTable, propertyKey, PropertyKeyOf(part));
            m_documents.ReadMaterialDocLinks(part);
            if (m_records.GetSettings().prices)
                m_records.ReadAll(priceTable, priceKey, part.Values());
        }
    });
}

bool PartCopier::CopyMaterial(const VersionedKey &part)
{
    const auto known = m_parts.constFind(part);
    if (known != m_parts.cend())
        return *known;
    const TVakRecords rows = m_records.ReadAll(PartTable, partKey, part.Values());
    const bool exists = rows.Count() > 0;
    const bool isShown = !exists || m_records.PassesFilter(PartTable, rows.GetRecord(0));
    m_parts.insert(part, isShown);
    if (!exists || !isShown)
        return isShown;
    m_records.CopyRecord(PartTable, rows.GetRecord(0));
    m_records.CopyRecords(propertyTable, propertyKey, PropertyKeyOf(part));
    m_documents.CopyMaterialDocLinks(part);
    CopyChainsFrom(part, {});
    if (m_records.GetSettings().prices)
        m_records.CopyRecords(priceTable, priceKey, part.Values());
    return true;
}

void PartCopier::CopyAllMaterials()
{
    constexpr qsizetype partsAtOnce = 500;
    m_records.GetReport().Message(TranslateWideText(u"!!Kopiere kompletten Materialstamm"_s));
    TVakDbsBlockReader reader;
    reader.Open(m_records.GetSource(), PartTable);
    for (bool isMore = true; isMore && !m_records.IsCancelled();) {
        QList<VersionedKey> parts;
        for (TVakRecord row; parts.size() < partsAtOnce && (isMore = reader.Next(row));)
            parts << row.GetKey(PartNumber, u"M_VER"_s);
        ReadAhead readAhead(m_records.GetSource());
        ReadParts(readAhead, parts);
        for (const VersionedKey &part : std::as_const(parts)) {
            CopyMaterial(part);
            m_records.CountRow();
        }
    }
    reader.Close();
}

void PartCopier::CopyPriceListHeader()
{
    const QStringList header = {u"$$$"_s, {}};
    TVakRecords rows;
    if (!m_records.GetSettings().prices)
        return;
    m_records.GetSource().GetRecords(rows, priceTable, priceKey, header);
    m_records.CopyRecordList(priceTable, rows, priceKey, header);
}

// Substitutions: chains lead from a part, or from a set of parts, to the sets that can take its place. Each begins in
// one place, so its rows come only once.

void PartCopier::CopyAssemblyChains(const VersionedKey &assembly, const TVakRecords &entries)
{
    const QStringList keyFields = {u"SC_VARI"_s, u"SC_VER"_s};
    const bool hasPositions = m_records.HasField(chainTable, u"SC_LFDNR"_s);
    TVakRecords chains;
    for (const TVakRecord &chain : m_records.ReadRecords(chainTable, keyFields, assembly.Values())) {
        const VersionedKey part = chain.GetKey(u"SC_MATNR"_s, u"SC_MVER"_s);
        const int entry = part.IsEmpty() ? entries.IndexOfValues({u"K_LFDNR"_s}, {chain.ValueOrEmpty(u"SC_LFDNR"_s)})
                                         : entries.IndexOfValues({u"K_MATNR"_s, u"K_MVER"_s}, part.Values());
        if (entry >= 0 || (part.IsEmpty() && !hasPositions))
            chains.Add(chain);
    }
    m_records.CopyRecordList(chainTable, chains, keyFields, assembly.Values());
    CopyReplacements(chains);
}

// One of the two is empty.
void PartCopier::CopyChainsFrom(const VersionedKey &part, const VersionedKey &set)
{
    QStringList keyFields = {u"SC_MATNR"_s, u"SC_MVER"_s, u"SC_VARI"_s, u"SC_VER"_s};
    if (m_records.HasField(chainTable, u"SC_LFDNR"_s))
        keyFields << u"SC_LFDNR"_s;
    QStringList keyValues = part.Values();
    keyValues.resize(keyFields.size());
    if (!set.IsEmpty()) {
        keyFields << u"SC_ST_SOURCE"_s << u"SC_ST_SOURCE_VER"_s;
        keyValues << set.Values();
    }
    CopyReplacements(m_records.CopyRecords(chainTable, keyFields, keyValues));
}

void PartCopier::CopyReplacements(const TVakRecords &chains)
{
    for (const TVakRecord &chain : chains)
        CopySubstitutionSet(chain.GetKey(u"SC_ST_DEST"_s, u"SC_ST_DEST_VER"_s));
}

void PartCopier::CopySubstitutionSet(const VersionedKey &set)
{
    if (set.IsEmpty() || m_sets.contains(set) || m_records.IsCancelled())
        return;
    m_sets.insert(set);
    m_records.CopyRecords(u"S_SET"_s, {u"ST_ST_NR"_s, u"ST_VER"_s}, set.Values());
    for (const TVakRecord &item : m_records.CopyRecords(u"S_ITEMS"_s, {u"SI_ST_NR"_s, u"SI_ST_VER"_s}, set.Values()))
        CopyMaterial(item.GetKey(u"SI_MATNR"_s, u"SI_MVER"_s));
    CopyChainsFrom({}, set);
}
