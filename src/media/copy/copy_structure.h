#pragma once

#include "media/copy/copy_records.h"
#include "media/copy/copy_selection.h"

// Copies nodes of the navigation structure with all below them, and adds to the selection what they lead to.
class StructureCopier
{
public:
    StructureCopier(RecordCopier &records, CopySelection &selection) : m_records(records), m_selection(selection) {}

    void CopySelected();
    void CopyStructureNode(const VersionedKey &node);

private:
    void SelectTarget(const TVakRecord &row);
    void SelectDocuments();
    void AttachStructureNode(const VersionedKey &node);
    void LeaveOwnPlace(const TVakRecord &row);
    bool IsNewToReceivers(const VersionedKey &node) const;
    TVakRecord GetOwnPlace(const TVakRecord &row) const;
    QString NextRootNumber();

    RecordCopier &m_records;
    CopySelection &m_selection;
    QSet<VersionedKey> m_nodes;  // that were copied
    QSet<VersionedKey> m_opened; // by rows that were copied
    QSet<QString> m_rootNumbers; // of the rows directly below the root
};
