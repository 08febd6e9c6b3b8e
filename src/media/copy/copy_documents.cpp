#include "media/copy/copy_documents.h"

namespace
{
QStringList ReadDocumentLanguages(const RecordCopier &records, const TDokuRootKnotenData &start)
{
    QStringList languages;
    for (int i = 0; i < start.GetCount(); ++i) {
        const TDokuKapitelPositionForKnotenData &item = start.GetItem(i);
        if (item.Enabled)
            languages << item.language << item.position.GetSprache();
    }
    if (start.GetCount() > 0)
        return languages;
    TVakConfig &config = records.GetSettings().GetLanguageConfig();
    return records.GetSettings().allLanguages ? config.GetAllLanguages() : config.GetDokuLanguages();
}
} // namespace

DocumentCopier::DocumentCopier(RecordCopier &records, const CopySelection &selection)
    : m_records(records), m_files(records), m_languages(ReadDocumentLanguages(records, selection.documentStart)),
      m_withLinks(records.GetSource().GetConfig().Read(Settings::withDocumentLinks))
{
}

bool DocumentCopier::CopyDocument(const QString &language, const VersionedKey &document)
{
    const LocalizedKey key{language, document};
    const auto known = m_documents.constFind(key);
    if (known != m_documents.cend())
        return *known;
    TVakRecord record;
    const bool exists = m_records.GetSource().ReadDokuRecord(record, language, document);
    const bool isShown = !exists || m_records.PassesFilter(u"DOKU"_s, record);
    m_documents.insert(key, isShown);
    if (exists && isShown) {
        m_copied << key;
        const bool hasNewFile = m_files.CopyFile(record);
        m_records.CopyRecord(u"DOKU"_s, record, !hasNewFile);
    }
    return isShown;
}

static const QStringList linkKeyOfPart = {u"D_KVARI"_s, u"D_KVER"_s, u"D_MATNR"_s, u"D_MVER"_s};

TVakRecords DocumentCopier::ReadMaterialDocLinks(const VersionedKey &part)
{
    return m_withLinks ? m_records.ReadRecords(u"DOKULINK"_s, linkKeyOfPart, {{}, {}, part.number, part.version})
                       : TVakRecords();
}

void DocumentCopier::CopyMaterialDocLinks(const VersionedKey &part)
{
    if (m_withLinks)
        CopyLinks(ReadMaterialDocLinks(part), linkKeyOfPart, {{}, {}, part.number, part.version});
}

void DocumentCopier::CopyAssemblyDocLinks(const VersionedKey &assembly, const TVakRecords &entries)
{
    const QStringList keyFields = {u"D_KVARI"_s, u"D_KVER"_s};
    if (!m_withLinks)
        return;
    TVakRecords links;
    for (const TVakRecord &link : m_records.ReadRecords(u"DOKULINK"_s, keyFields, assembly.Values())) {
        const VersionedKey part = link.GetKey(u"D_MATNR"_s, u"D_MVER"_s);
        if (part.IsEmpty() || entries.IndexOfValues({u"K_MATNR"_s, u"K_MVER"_s}, part.Values()) >= 0)
            links.Add(link);
    }
    CopyLinks(std::move(links), keyFields, assembly.Values());
}

void DocumentCopier::CopyLinks(TVakRecords links, const QStringList &keyFields, const QStringList &keyValues)
{
    TVakRecords copied;
    for (TVakRecord &link : links) {
        if (m_languages.contains(link.ValueOrEmpty(u"D_SPRACH"_s)) &&
            CopyDocument(link.ValueOrEmpty(u"D_DSPRACH"_s), link.GetKey(u"D_NR"_s, u"D_VER"_s)))
            copied.Add(std::move(link));
    }
    m_records.CopyRecordList(u"DOKULINK"_s, copied, keyFields, keyValues);
}
