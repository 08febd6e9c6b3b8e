#pragma once

#include "media/copy/copy_records.h"
#include "media/copy/copy_selection.h"

namespace Settings
{
inline const Setting<bool> withDocuments{u"VIEWER\\MitDoku"_s, true};
inline const Setting<bool> withDocumentLinks{u"VIEWER\\MitDokuLink"_s, true};
} // namespace Settings

// Copies documents and what leads to them.
class DocumentCopier
{
public:
    DocumentCopier(RecordCopier &records, const CopySelection &selection);

    // False when the record filter hides it.
    bool CopyDocument(const QString &language, const VersionedKey &document);
    void CopyMaterialDocLinks(const VersionedKey &part);
    // Links of the assembly itself and of the parts in its list.
    void CopyAssemblyDocLinks(const VersionedKey &assembly, const TVakRecords &entries);

private:
    void CopyLinks(TVakRecords links, const QStringList &keyFields, const QStringList &keyValues);

    RecordCopier &m_records;
    const QStringList m_languages;
    const bool m_withLinks;
    QHash<QStringList, bool> m_documents; // the answers so far
};
