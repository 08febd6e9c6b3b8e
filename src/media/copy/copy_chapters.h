#pragma once

#include "media/copy/copy_documents.h"

// Copies chapters of the documentation with all below them.
class ChapterCopier
{
public:
    ChapterCopier(RecordCopier &records, DocumentCopier &documents);

    // Those that no other one contains get a way down to them from the root.
    void CopySelected(const CopySelection &selection);

    // Names of the chapters with documents that the copy lacks: general ones, and those of machines that are copied.
    QStringList FindMissing(const QSet<VersionedKey> &machines,
                            const std::function<bool(const VersionedKey &machine)> &isCopied);

private:
    void CopyChapter(const LocalizedKey &chapter);
    bool CopyChapterEntry(const TVakRecord &entry);
    void CopyChapterParents(const LocalizedKey &chapter);
    QStringList Fields(std::initializer_list<QString> names) const;
    QStringList Values(const LocalizedKey &chapter) const;

    RecordCopier &m_records;
    DocumentCopier &m_documents;
    const bool m_isVersioned;
    QSet<LocalizedKey> m_chapters; // that were copied whole
    QSet<LocalizedKey> m_loose;    // selected ones that no other in the copy contains
    QSet<QStringList> m_onPaths;   // entries that lead to others
};
