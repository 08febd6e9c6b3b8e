#include "media/copy/copy_structure.h"

#include "catalog/structure_builder.h"

namespace
{
const QStringList openFields = {u"S_VKNOTEN"_s, u"S_VVER"_s};
const QStringList placeFields = {u"S_KNOTEN"_s, u"S_VER"_s, u"S_TYP"_s, u"S_LFDNR"_s};

QString GetOwnNumber(const TVakRecord &row)
{
    constexpr quint32 count = 36 * 36 * 36 * 36;
    const quint32 place = TextChecksum(row.GetValueList(openFields).join(u'\t')) % count;
    return u'z' + QString::number(place, 36).rightJustified(4, u'0');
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
    SelectDocuments();
}

void StructureCopier::CopyStructureNode(const VersionedKey &node)
{
    if (m_nodes.contains(node) || m_records.IsCancelled())
        return;
    m_nodes.insert(node);
    for (const TVakRecord &row : m_records.CopyRecords(StructureTable, {u"S_KNOTEN"_s, u"S_VER"_s}, node.Values())) {
        const VersionedKey opened = row.GetKey(u"S_VKNOTEN"_s, u"S_VVER"_s);
        if (node.IsRoot())
            m_rootNumbers.insert(row.ValueOrEmpty(u"S_LFDNR"_s));
        if (!opened.IsEmpty()) {
            m_opened.insert(opened);
            LeaveOwnPlace(row);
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

// People see those of a machine beside its parts lists also when they came after the structure, which does not name
// them then. Where it names none at all, its author wants none.
void StructureCopier::SelectDocuments()
{
    const QSet<VersionedKey> assemblies(m_selection.assemblies.begin(), m_selection.assemblies.end());
    if (!HasStructureEntry(m_records.GetSource(), seDocumentation, true))
        return;
    for (const VersionedKey &machine : ReadStructureMachines(m_records.GetSource())) {
        if (assemblies.contains(machine) || assemblies.contains({u"0"_s}))
            m_selection.chapters << CopyPlace{machine, {}};
    }
}

// Puts a node that nothing in the copy opens directly below the root. In an update it has the place that the receivers
// know.
void StructureCopier::AttachStructureNode(const VersionedKey &node)
{
    TVakRecord row;
    if (node.IsRoot() || m_opened.contains(node) ||
        !m_records.GetSource().GetRecord(row, StructureTable, openFields, node.Values()))
        return;
    m_opened.insert(node);
    TVakDbs *reference = m_records.GetSettings().reference;
    TVakRecord place;
    if (!reference)
        place = {{u"S_KNOTEN"_s, u"0"_s}, {u"S_VER"_s, {}}, {u"S_TYP"_s, u"B"_s}, {u"S_LFDNR"_s, NextRootNumber()}};
    else if (!reference->GetRecord(place, StructureTable, openFields, node.Values()))
        place = GetOwnPlace(row);
    for (const QString &field : placeFields)
        row.SetValue(field, place.ValueOrEmpty(field));
    m_records.CopyRecord(StructureTable, row);
}

// An earlier update can have brought the node alone. The reference has it then, if it was brought up to date: below the
// root it stays when the group comes.
void StructureCopier::LeaveOwnPlace(const TVakRecord &row)
{
    if (IsNewToReceivers(row.GetKey(u"S_VKNOTEN"_s, u"S_VVER"_s)))
        m_records.DeleteRecord(StructureTable, GetOwnPlace(row));
    else if (m_records.GetSettings().reference) // deletes what the source lacks
        m_records.CopyRecords(StructureTable, {u"S_KNOTEN"_s, u"S_VER"_s, u"S_LFDNR"_s},
                              {u"0"_s, {}, GetOwnNumber(row)});
}

bool StructureCopier::IsNewToReceivers(const VersionedKey &node) const
{
    TVakDbs *reference = m_records.GetSettings().reference;
    return reference && !reference->RecordExists(StructureTable, openFields, node.Values());
}

// Where an update puts a new node that comes alone: last in its group, if the receivers have that, else below the root.
// Several updates can be made from the same reference, while the numbers of the source change: so none of them is used.
TVakRecord StructureCopier::GetOwnPlace(const TVakRecord &row) const
{
    TVakRecord own;
    for (const QString &field : placeFields)
        own.SetValue(field, row.ValueOrEmpty(field));
    own.SetValue(u"S_LFDNR"_s, GetOwnNumber(row));
    if (IsNewToReceivers(row.GetKey(u"S_KNOTEN"_s, u"S_VER"_s))) {
        own.SetKey(u"S_KNOTEN"_s, u"S_VER"_s, VersionedKey{u"0"_s});
        own.SetValue(u"S_TYP"_s, u"B"_s);
    }
    return own;
}

QString StructureCopier::NextRootNumber()
{
    QString number;
    for (int i = 1; number.isEmpty() || m_rootNumbers.contains(number); ++i)
        number = QString::number(i).rightJustified(5, u'0');
    m_rootNumbers.insert(number);
    return number;
}
