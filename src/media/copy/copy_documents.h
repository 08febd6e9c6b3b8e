#pragma once

#include "catalog/document_record.h"
#include "media/copy/copy_files.h"
#include "media/copy/copy_selection.h"

namespace Settings
{
inline const Setting<bool> withDocumentLinks{u"VIEWER\\MitDokuLink"_s, true};
} // namespace Settings

// Copies documents and what leads to them.
class DocumentCopier
{
public:
    DocumentCopier(RecordCopier &records, const CopySelection &selection);

    // Those that the copy has documents in.
    const QStringList &GetLanguages() const { return m_languages; }
    // With its file. False when the record filter hides it.
    bool CopyDocument(const QString &language, const VersionedKey &document);
    // That are in the copy.
    const QList<LocalizedKey> &GetCopied() const { return m_copied; }
    TVakRecords ReadMaterialDocLinks(const VersionedKey &part);
    void CopyMaterialDocLinks(const VersionedKey &part);
    // Links of the assembly itself and of the parts in its list.
    void CopyAssemblyDocLinks(const VersionedKey &assembly, const TVakRecords &entries);

private:
    void CopyLinks(TVakRecords links, const QStringList &keyFields, const QStringList &keyValues);

    RecordCopier &m_records;
    DocumentFileCopier m_files;
    const QStringList m_languages;
    const bool m_withLinks;
    QHash<LocalizedKey, bool> m_documents; // the answers so far
    QList<LocalizedKey> m_copied;
};
