/*
 * Searches a full-text index and keeps the hits that can be reached from the start node. Find
 * opens the index, then collects the titles of reachable documents in m_titles, and drops hits
 * without a title. Documents that are reached only through links of assemblies or parts wait in
 * m_links until a hit needs them, and AddLinked then moves them to the titles. The collected data
 * stays valid until the start or the index changes.
 */
#include "host/browsing/text_search.h"

#include "base/html_snippets.h"
#include "base/translation.h"
#include "catalog/document_links.h"
#include "catalog/node_table.h"
#include "config/program_settings.h"
#include "db/fallback_language.h"
#include "db/parts_list_rows.h"
#include "db/record_filter.h"

namespace
{
// Reads a few chapters one by one, and many at once.
class ChapterReader
{
public:
    explicit ChapterReader(TVakDbs &database) : m_database(database) {}

    // The first 30 calls, counted over all languages, each query one chapter. From the 31st on, a
    // language is loaded whole at its first use and then answered from memory. A chapter without
    // entries gives an empty result.
    TVakRecords Read(const LocalizedKey &chapter)
    {
        constexpr int few = 30;
        if (++m_count <= few)
            return ReadChapterEntries(m_database, chapter.language, chapter.key, true);
        auto language = m_languages.find(chapter.language);
        if (language == m_languages.end())
            language = m_languages.insert(chapter.language, ReadEntriesOfLanguage(m_database, chapter.language));
        return language->value(chapter.key);
    }

private:
    TVakDbs &m_database;
    int m_count = 0;
    QHash<QString, QHash<VersionedKey, TVakRecords>> m_languages;
};
} // namespace

void TextSearch::OpenIndex()
{
    // An index that is still current is kept, and with it the titles.
    if (m_index && m_index->IsCurrent())
        return;
    TVakConfig &config = m_database.GetConfig();
    const QString folder = config.Read(Settings::fulltextFolder);
    if (!IndexExists(folder))
        throw CVException(TranslateText(u"!!Die Texte der Dokumente dieses Katalogs sind noch nicht für die Suche "
                                        "aufbereitet."_s));
    auto index = std::make_unique<TCVLucene>(folder, config.ReadEncryptedString(Settings::fulltextPasswordKey));
    if (index->ReadOpen() != 0)
        throw CVException(index->GetLastError());
    // Replaced only after the new index has opened, so a failure throws before anything is
    // changed.
    m_index = std::move(index);
    m_titles.reset(); // it comes with other documents
}

// Those that the structure leads to from the start. Notes the assemblies.
QList<LocalizedKey> TextSearch::ReadChapters()
{
    m_assemblies.clear();
    m_parts.clear();
    const QString language = m_database.GetConfig().Read(Settings::documentLanguage);
    // Without a start, reading begins at chapter 0 and no assemblies are noted. AddLinked then
    // accepts links without looking at m_parts.
    if (m_start.IsEmpty())
        return {{language, {u"0"_s}}};
    QList<LocalizedKey> chapters;
    QList<VersionedKey> nodes = {m_start};
    QSet<VersionedKey> known = {m_start};
    // Goes by index because nodes grows during the loop. The known set keeps a node that is
    // reached twice, or a cycle, from being read again.
    for (qsizetype i = 0; i < nodes.size(); ++i) {
        for (const TVakRecord &row : ReadNodeEntries(m_database, GetStructureTable(), nodes[i])) {
            const VersionedKey inner = row.GetKey(u"S_VKNOTEN"_s, u"S_VVER"_s);
            if (row.Value(u"S_TYP"_s) == "D"_L1)
                chapters << LocalizedKey{language, row.GetKey(u"S_KVARI"_s, u"S_KVER"_s)};
            else if (row.Value(u"S_TYP"_s) == "K"_L1)
                m_assemblies << row.GetKey(u"S_KVARI"_s, u"S_KVER"_s);
            else if (!inner.IsEmpty() && !known.contains(inner)) {
                known << inner;
                nodes << inner;
            }
        }
    }
    return chapters;
}

void TextSearch::ReadDocuments()
{
    // Both must hold: OpenIndex resets the titles for a new index, and a changed start makes them
    // outdated.
    if (m_titles && m_readStart == m_start)
        return;
    QHash<QString, QString> titles;
    QList<LocalizedKey> chapters = ReadChapters();
    QSet<LocalizedKey> known(chapters.begin(), chapters.end());
    ChapterReader reader(m_database);
    for (qsizetype i = 0; i < chapters.size(); ++i) {
        const TVakRecords entries = reader.Read(chapters[i]);
        for (const TVakRecord &row : entries) {
            const LocalizedKey document{row.Value(u"K_DSPRACH"_s), row.GetKey(u"K_NR"_s, u"K_NRVER"_s)};
            // A document with several entries keeps the title that was read last.
            if (!document.IsEmpty())
                titles.insert(MakeDocumentKey(document), row.Value(u"K_TEXT"_s));
            // Old catalogues keep every language to itself.
            const LocalizedKey inner{row.HasField(u"K_VSPRACH"_s) ? row.Value(u"K_VSPRACH"_s) : chapters[i].language,
                                     row.GetKey(u"K_VKNOTEN"_s, u"K_VKNVER"_s)};
            if (inner.IsEmpty() || known.contains(inner))
                continue;
            known.insert(inner);
            chapters << inner;
        }
    }
    // Set before the links are read, because the loop below leaves out documents that already have
    // a title.
    m_titles = std::move(titles);

    m_links.clear();
    TVakConfig &config = m_database.GetConfig();
    QStringList languages = {config.Read(Settings::documentLanguage), GetBrannokFallbackLanguage(config)};
    // Where both languages are the same, this spares a second reading.
    languages.removeDuplicates();
    QSet<std::pair<VersionedKey, VersionedKey>> linked; // assemblies and parts that have some in the language
    for (const QString &language : std::as_const(languages)) {
        TVakRecords links;
        m_database.GetRecords(links, u"DOKULINK"_s, {u"D_SPRACH"_s}, {language});
        ApplyDisplayFilter(m_database, u"DOKULINK"_s, links);
        // A copy from before this language, so that the links of one place in the same language
        // don't exclude each other. If a part has two links in the document language and one in
        // the fallback language, the first two are kept and the third is skipped.
        const auto known = linked;
        for (const TVakRecord &link : std::as_const(links)) {
            const std::pair place(link.GetKey(u"D_KVARI"_s, u"D_KVER"_s), link.GetKey(u"D_MATNR"_s, u"D_MVER"_s));
            const QString key = MakeDocumentKey({link.Value(u"D_DSPRACH"_s), link.GetKey(u"D_NR"_s, u"D_VER"_s)});
            if (!known.contains(place) && !m_titles->contains(key))
                m_links[key].Add(link);
            linked << place;
        }
    }
    m_readStart = m_start;
}

void TextSearch::ReadParts()
{
    // Starts from the assemblies that ReadChapters noted and follows the parts lists down to the
    // inner ones. m_parts ends up with both assemblies and parts.
    m_parts.unite({m_assemblies.begin(), m_assemblies.end()});
    QSet<VersionedKey> known = m_parts;
    for (qsizetype i = 0; i < m_assemblies.size(); ++i) {
        QString level;
        TVakRecords rows;
        m_database.ReadStuecklisteRecords(level, rows, true, false, m_assemblies[i]);
        for (const TVakRecord &row : std::as_const(rows)) {
            const VersionedKey assembly = GetInnerAssembly(row);
            // The inner assembly may be empty, and then the empty key goes in too. That changes
            // nothing, as isOffered accepts empty keys before it looks here.
            m_parts << assembly << row.GetKey(u"K_MATNR"_s, u"K_MVER"_s);
            if (assembly.IsEmpty() || known.contains(assembly))
                continue;
            known << assembly;
            m_assemblies << assembly;
        }
    }
    // Makes later calls do nothing until ReadChapters notes assemblies again.
    m_assemblies.clear();
}

// To the titles, when an assembly or a part leads to it. Only for documents that are found: few searches need parts.
void TextSearch::AddLinked(const QString &key)
{
    // Taken out, so each document is judged once. Later searches find its title or no links.
    const TVakRecords links = m_links.take(key);
    if (links.Count() == 0)
        return;
    ReadParts();
    const auto isOffered = [this](const VersionedKey &part) {
        // An empty key means that the link doesn't name that side. A link with an assembly but no
        // part thus depends on the assembly alone.
        return m_start.IsEmpty() || part.IsEmpty() || m_parts.contains(part);
    };
    const auto offered = std::ranges::find_if(links, [&](const TVakRecord &link) {
        return isOffered(link.GetKey(u"D_KVARI"_s, u"D_KVER"_s)) && isOffered(link.GetKey(u"D_MATNR"_s, u"D_MVER"_s));
    });
    const LocalizedKey document = SplitDocumentKey(key);
    TVakRecord row;
    // The first offered link gives the title. A document that has no record or is hidden by the
    // display filter gets none, and Find leaves it out.
    if (offered != links.end() && m_database.ReadDokuRecord(row, document.language, document.key) &&
        PassesDisplayFilter(m_database, u"DOKU"_s, row))
        m_titles->insert(key, GetDokuLinkTitle(m_database, *offered));
}

std::vector<FoundText> TextSearch::Find(const QString &words)
{
    // Must come before ReadDocuments, because a new index discards the titles.
    OpenIndex();
    ReadDocuments();
    m_words = words;
    std::vector<FoundText> found;
    for (const QString &key : m_index->FindDocumentKeys(words)) {
        // Must come before the lookup, as it may add the title. The hits keep the order of the
        // index.
        AddLinked(key);
        const auto title = m_titles->constFind(key);
        if (title != m_titles->constEnd())
            found.push_back({key, *title});
    }
    return found;
}

QString TextSearch::GetContext(const FoundText &text, int length)
{
    // Needs an earlier Find, which opens the index and sets the words. The words are those of the
    // latest search, even for a text from an older one.
    return EncloseInHtml(m_index->GetContext(text.key, m_words, length));
}
