#include "media/copy/copy_structure.h"

#include "base/translation.h"

namespace
{
// Updates can be made from the same reference one after the other: none may take the place of another one's node.
QString GetOwnNumber(const VersionedKey &node)
{
    return QString::number(10'000 + TextChecksum(node.Values().join(u'\t')) % 90'000);
}
} // namespace

void StructureCopier::CopySelected()
{
    const QList<VersionedKey> nodes = m_selection.nodes;
    for (const VersionedKey &node : nodes)
        CopyStructureNode(node);
    for (const VersionedKey &node : nodes) {
        if (!m_records.IsCancelled())
            AttachStructureNode(node);
    }
}

void StructureCopier::CopyStructureNode(const VersionedKey &node)
{
    if (m_nodes.contains(node) || m_records.IsCancelled())
        return;
    m_nodes.insert(node);
    for (const TVakRecord &row : m_records.CopyRecords(StructureTable, {u"S_KNOTEN"_s, u"S_VER"_s}, node.Values())) {
        const VersionedKey opened = row.GetKey(u"S_VKNOTEN"_s, u"S_VVER"_s);
        m_places.insert(node.Values() << row.ValueOrEmpty(u"S_LFDNR"_s));
        if (!opened.IsEmpty()) {
            m_opened.insert(opened);
            CopyStructureNode(opened);
        }
        SelectTarget(row);
        m_records.CountRow();
    }
}

void StructureCopier::SelectTarget(const TVakRecord &row)
{
    const QString type = row.ValueOrEmpty(u"S_TYP"_s);
    const VersionedKey target = row.GetKey(u"S_KVARI"_s, u"S_KVER"_s);
    const CopyPlace place{target, row.ValueOrEmpty(u"S_KLFDNR"_s)};
    if (type == "K"_L1)
        m_selection.assemblies << target;
    else if (type == "D"_L1)
        m_selection.chapters << place;
    else if (type == "E"_L1)
        m_selection.schematics << place;
}

// Puts a node that nothing in the copy opens directly below the root. In an update it has the place that the receivers
// know, and a new one lies in its group, if they have that.
void StructureCopier::AttachStructureNode(const VersionedKey &node)
{
    const QStringList openFields = {u"S_VKNOTEN"_s, u"S_VVER"_s};
    TVakRecord row;
    if (node.IsRoot() || m_opened.contains(node) ||
        !m_records.GetSource().GetRecord(row, StructureTable, openFields, node.Values()))
        return;
    m_opened.insert(node);
    TVakDbs *reference = m_records.GetSettings().reference;
    const VersionedKey group = row.GetKey(u"S_KNOTEN"_s, u"S_VER"_s);
    TVakRecord place;
    if (reference && reference->GetRecord(place, StructureTable, openFields, node.Values())) {
        for (const QString &field : {u"S_KNOTEN"_s, u"S_VER"_s, u"S_TYP"_s, u"S_LFDNR"_s})
            row.SetValue(field, place.ValueOrEmpty(field));
    } else if (reference && reference->RecordExists(StructureTable, openFields, group.Values())) {
        row.SetValue(u"S_LFDNR"_s, FindFreeNumber(group, row.ValueOrEmpty(u"S_LFDNR"_s)));
    } else {
        const VersionedKey root{u"0"_s};
        row.SetKey(u"S_KNOTEN"_s, u"S_VER"_s, root);
        row.SetValue(u"S_TYP"_s, u"B"_s);
        row.SetValue(u"S_LFDNR"_s, FindFreeNumber(root, reference ? GetOwnNumber(node) : QString()));
    }
    m_records.CopyRecord(StructureTable, row);
}

// The given one, if it is free.
QString StructureCopier::FindFreeNumber(const VersionedKey &group, QString number)
{
    TVakDbs *reference = m_records.GetSettings().reference;
    const auto isTaken = [&](const QStringList &place) {
        return m_places.contains(place) ||
               (reference && reference->RecordExists(StructureTable, {u"S_KNOTEN"_s, u"S_VER"_s, u"S_LFDNR"_s}, place));
    };
    for (int i = 1; number.isEmpty() || isTaken(group.Values() << number); ++i)
        number = QString::number(i).rightJustified(5, u'0');
    m_places.insert(group.Values() << number);
    return number;
}
