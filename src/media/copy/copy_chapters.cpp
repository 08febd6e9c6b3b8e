#include "media/copy/copy_chapters.h"

#include "base/translation.h"

namespace
{
const QString chapterTable = u"KAPITEL"_s;

QList<LocalizedKey> GetSelectedChapters(const CopySelection &selection, const QStringList &languages)
{
    QList<LocalizedKey> chapters;
    const TDokuRootKnotenData &start = selection.documentStart;
    for (int i = 0; i < start.GetCount(); ++i) {
        const TDokuKapitelPositionForKnotenData &item = start.GetItem(i);
        if (item.Enabled)
            chapters << LocalizedKey{item.position.GetSprache(), item.position.GetPositionKey()};
    }
    if (start.GetCount() > 0)
        return chapters;
    for (const CopyPlace &place : selection.chapters) {
        for (const QString &language : languages)
            chapters << LocalizedKey{language, place.node};
    }
    return chapters;
}
} // namespace

ChapterCopier::ChapterCopier(RecordCopier &records, DocumentCopier &documents)
    : m_records(records), m_documents(documents), m_isVersioned(records.HasField(chapterTable, u"K_KNVER"_s))
{
}

void ChapterCopier::CopySelected(const CopySelection &selection)
{
    const QList<LocalizedKey> chapters = GetSelectedChapters(selection, m_documents.GetLanguages());
    if (chapters.isEmpty())
        return;
    m_records.GetReport().Message(TranslateWideText(u"!!Kapitel werden durchsucht"_s));
    for (const LocalizedKey &chapter : chapters) {
        if (!m_chapters.contains(chapter)) {
            CopyChapter(chapter);
            m_loose.insert(chapter);
        }
    }
    for (const LocalizedKey &chapter : chapters) {
        if (!m_loose.remove(chapter) || m_records.IsCancelled())
            continue;
        CopyChapterParents(chapter);
        // The receivers of an update still have it where it was.
        m_records.CopyRecordList(chapterTable, {}, Fields({u"K_VSPRACH"_s, u"K_VKNOTEN"_s, u"K_VKNVER"_s}),
                                 Values(chapter));
    }
}

QStringList ChapterCopier::FindMissing(const QSet<VersionedKey> &machines,
                                       const std::function<bool(const VersionedKey &machine)> &isCopied)
{
    QSet<LocalizedKey> known = m_chapters;
    QStringList names;
    const std::function<void(const LocalizedKey &, const QString &, bool)> search =
        [&](const LocalizedKey &chapter, const QString &name, bool isInMachine) {
            if (known.contains(chapter) || (machines.contains(chapter.key) && !isCopied(chapter.key)))
                return;
            known.insert(chapter);
            for (const TVakRecord &entry : m_records.ReadRecords(
                     chapterTable, Fields({u"K_SPRACH"_s, u"K_KNOTEN"_s, u"K_KNVER"_s}), Values(chapter))) {
                const QString text = isInMachine ? name : entry.ValueOrEmpty(u"K_TEXT"_s);
                const VersionedKey inner = entry.GetKey(u"K_VKNOTEN"_s, u"K_VKNVER"_s);
                if (!inner.IsEmpty())
                    search({entry.ValueOrEmpty(u"K_VSPRACH"_s), inner}, text, isInMachine);
                else if (!entry.ValueOrEmpty(u"K_NR"_s).isEmpty())
                    names << (name.isEmpty() ? text : name);
            }
        };
    for (const QString &language : m_documents.GetLanguages()) {
        for (const VersionedKey &machine : machines)
            search({language, machine}, machine.number, true);
        search({language, {u"0"_s}}, {}, false);
    }
    names.removeDuplicates();
    names.sort();
    return names;
}

// The field of the version, the last of them, is missing in old catalogues.
QStringList ChapterCopier::Fields(std::initializer_list<QString> names) const
{
    return QStringList(names).mid(0, m_isVersioned ? -1 : qsizetype(names.size()) - 1);
}

QStringList ChapterCopier::Values(const LocalizedKey &chapter) const
{
    QStringList values = {chapter.language, chapter.key.number};
    if (m_isVersioned)
        values << chapter.key.version;
    return values;
}

void ChapterCopier::CopyChapter(const LocalizedKey &chapter)
{
    if (m_chapters.contains(chapter) || m_records.IsCancelled())
        return;
    m_chapters.insert(chapter);
    const QStringList keyFields = Fields({u"K_SPRACH"_s, u"K_KNOTEN"_s, u"K_KNVER"_s});
    TVakRecords entries;
    for (TVakRecord &entry : m_records.ReadRecords(chapterTable, keyFields, Values(chapter))) {
        if (CopyChapterEntry(entry))
            entries.Add(std::move(entry));
        m_records.CountRow();
    }
    m_records.CopyRecordList(chapterTable, entries, keyFields, Values(chapter));
    for (const TVakRecord &entry : std::as_const(entries)) {
        const LocalizedKey inner{entry.ValueOrEmpty(u"K_VSPRACH"_s), entry.GetKey(u"K_VKNOTEN"_s, u"K_VKNVER"_s)};
        if (inner.IsEmpty())
            continue;
        m_loose.remove(inner);
        CopyChapter(inner);
    }
}

// False when the entry is to be left out, since its document is hidden.
bool ChapterCopier::CopyChapterEntry(const TVakRecord &entry)
{
    const VersionedKey document = entry.GetKey(u"K_NR"_s, u"K_NRVER"_s);
    return document.IsEmpty() || m_documents.CopyDocument(entry.ValueOrEmpty(u"K_DSPRACH"_s), document);
}

// The entries that lead from the root to a chapter.
void ChapterCopier::CopyChapterParents(const LocalizedKey &chapter)
{
    const QStringList openFields = Fields({u"K_VSPRACH"_s, u"K_VKNOTEN"_s, u"K_VKNVER"_s});
    QSet<LocalizedKey> path;
    for (LocalizedKey inner = chapter; !inner.key.IsRoot();) {
        if (path.contains(inner)) {
            m_records.GetReport().Message(
                WideFormatText(u"%s (%s: %s/%s/%s)"_s,
                               {TranslateWideText(u"!!Rekursion entdeckt!"_s), TranslateWideText(u"!!Kapitelnummer"_s),
                                inner.key.number, inner.key.version, inner.language}),
                mlWarning);
            return;
        }
        path.insert(inner);
        const TVakRecords entries = m_records.ReadRecords(chapterTable, openFields, Values(inner));
        const auto entry = std::ranges::find_if(entries, [&](const TVakRecord &row) { return CopyChapterEntry(row); });
        if (entry == entries.end())
            return;
        inner = {entry->ValueOrEmpty(u"K_SPRACH"_s), entry->GetKey(u"K_KNOTEN"_s, u"K_KNVER"_s)};
        const QStringList place = Values(inner) + QStringList{entry->ValueOrEmpty(u"K_LFDNR"_s)};
        if (m_chapters.contains(inner) || m_onPaths.contains(place))
            return;
        m_onPaths.insert(place);
        m_records.CopyRecord(chapterTable, *entry);
    }
}
