/*
 * Answers which documents, links and chapter entries of a catalogue belong together, by querying
 * KAPITEL, DOKU and DOKULINK. Where the display filter also tests documents, chapter entries are
 * read joined with their DOKU row in ReadWithDocuments; otherwise KAPITEL is read alone and
 * filtered afterwards. The two functions for chapter usage gather only the first rows and leave
 * the way up through the chapters to CollectUsage. Plain text helpers for local addresses and
 * document lists stand at the end.
 */
#include "catalog/document_links.h"

#include "base/paths.h"
#include "base/translation.h"
#include "db/catalogue_selects.h"
#include "db/parts_list_rows.h"
#include "db/record_filter.h"

#include <deque>

namespace
{
bool FiltersDocuments(TVakDbs &database)
{
    return database.GetFilter().FiltersTable(database.GetConfig(), u"DOKU"_s);
}

// The key is language, chapter and its version, or only the first of them.
ChapterDocuments ReadWithDocuments(TVakDbs &database, const QStringList &key, bool applyFilter)
{
    TVakDokuSqlSelect select;
    TStuecklistenFelder columns;
    select.BuildKapitelDokuSelect(database, columns, key);
    ChapterDocuments result;
    for (const OpenQuery query(database, database.OpenSqlSelect(select)); !database.IsEof(query);
         database.NextRecord(query)) {
        TVakRecord entry, document;
        ReadPartsListRowIntoRecord(database, query, u"KAPITEL"_s, entry, columns);
        ReadPartsListRowIntoRecord(database, query, u"DOKU"_s, document, columns);
        // A hit counts only if both halves pass. Skipping before either is added keeps the two
        // lists parallel: the document at index i belongs to the entry at index i.
        if (applyFilter &&
            !(PassesDisplayFilter(database, u"KAPITEL"_s, entry) && PassesDisplayFilter(database, u"DOKU"_s, document)))
            continue;
        result.entries.Add(std::move(entry));
        result.documents.Add(std::move(document));
    }
    return result;
}

// Walks upwards breadth first. The chapters in which the current rows lie go into a queue, and for
// each of them the entries that open it become the next rows. If an entry lies in C, C is opened
// from B and B from A, the rounds queue C, B and A, and the walk ends when nothing opens A.
// Without any rows the result is empty.
TKapitelVerwendung CollectUsage(TVakDbs &database, TVakRecords rows, bool applyFilter)
{
    TKapitelVerwendung usage;
    using Chapter = std::pair<QString, VersionedKey>; // with its language
    std::deque<Chapter> nodes;
    QSet<Chapter> known;
    for (;;) {
        // Filtering comes before the chapters are queued, so a hidden entry also closes the way to
        // whatever is reached only through it.
        if (applyFilter)
            ApplyDisplayFilter(database, u"KAPITEL"_s, rows);
        for (const TVakRecord &row : rows) {
            const Chapter node(row.ValueOrEmpty(u"K_SPRACH"_s), row.GetKey(u"K_KNOTEN"_s, u"K_KNVER"_s));
            // Old catalogues keep every language to itself.
            const QString subNodeLanguage = row.HasField(u"K_VSPRACH"_s) ? row.Value(u"K_VSPRACH"_s) : node.first;
            usage.Add(node.first, node.second, row.Value(u"K_LFDNR"_s), subNodeLanguage,
                      row.GetKey(u"K_VKNOTEN"_s, u"K_VKNVER"_s));
            // Each row goes into the usage, but its chapter is queued once. Chapters that open
            // each other would otherwise keep the loop running forever.
            if (!known.contains(node)) {
                known.insert(node);
                nodes.push_back(node);
            }
        }
        if (nodes.empty())
            return usage;
        // This is a copy, not a reference, because the element is gone after pop_front.
        const auto [language, node] = nodes.front();
        nodes.pop_front();
        database.ReadKapitelRowsByReference(rows, language, node);
    }
}
} // namespace

TVakRecords ReadDocumentLinks(TVakDbs &database, const DocumentLinkKey &key, bool applyFilter)
{
    TVakRecords links;
    QStringList fields = {u"D_KVARI"_s,  u"D_KVER"_s,   u"D_MATNR"_s, u"D_MVER"_s,
                          u"D_SPRACH"_s, u"D_KNOTEN"_s, u"D_KNVER"_s};
    QStringList values = key.module.Values() + key.part.Values() + QStringList(key.language) + key.node.Values();
    const auto description = database.GetConfig().GetDataBaseDescription();
    // Fields and values are parallel lists and shrink together. Going backwards, a removal does
    // not shift the indexes still to come. If D_MVER is missing, a key without a part version is
    // searched by the remaining fields, while one with version "2" finds nothing.
    for (qsizetype i = fields.size(); i-- > 0;) {
        if (description->FindField(u"DOKULINK"_s, fields[i]))
            continue;
        if (!values[i].isEmpty())
            return links; // an older catalogue, whose links cannot say this
        fields.removeAt(i);
        values.removeAt(i);
    }
    database.GetRecords(links, u"DOKULINK"_s, fields, values);
    if (!applyFilter || links.Count() == 0)
        return links;
    ApplyDisplayFilter(database, u"DOKULINK"_s, links);
    if (FiltersDocuments(database)) {
        for (int i = links.Count() - 1; i >= 0; --i) {
            const TVakRecord &link = links.GetRecord(i);
            TVakRecord document;
            // Only a document that was read and fails the filter hides its link; a link whose
            // document cannot be read stays.
            if (database.ReadDokuRecord(document, link.Value(u"D_DSPRACH"_s), link.GetKey(u"D_NR"_s, u"D_VER"_s)) &&
                !PassesDisplayFilter(database, u"DOKU"_s, document))
                links.Delete(i);
        }
    }
    return links;
}

bool FindDocumentsForItem(TVakDbs &database, const DocumentLinkKey &item, const VersionedKey &secondModule,
                          bool applyFilter, QString &text)
{
    const QString &language = item.language;
    const std::pair<bool, DocumentLinkKey> searches[] = {
        {!item.module.IsEmpty(), {language, item.module, item.part}},
        {!item.part.IsEmpty(), {language, {}, item.part}},
        {!secondModule.IsEmpty(), {language, secondModule}},
    };
    text.clear();
    int total = 0;
    // The key is a copy, so its node can be changed below without touching the table of searches.
    for (auto [isWanted, key] : searches) {
        if (!isWanted)
            continue;
        const TVakRecords links = ReadDocumentLinks(database, key, applyFilter);
        int count = links.Count();
        total += count;
        // A single link can itself be a node with links in it, so those are counted too. One link
        // with three below it makes a total of 4, and its title gives way to the text for several
        // documents.
        if (total == 1 && count == 1) {
            const TVakRecord &link = links.GetRecord(0);
            text = GetDokuLinkTitle(database, link);
            key.node = link.GetKey(u"D_VKNOTEN"_s, u"D_VKNVER"_s);
            count = ReadDocumentLinks(database, key, applyFilter).Count();
            total += count;
        }
        if (count > 0)
            break;
    }
    if (total > 1)
        text = TranslateWideText(u"!!Mehrere Dokumente vorhanden"_s);
    return total > 0;
}

QString GetDokuLinkTitle(TVakDbs &database, const TVakRecord &link)
{
    if (const QString &text = link.Value(u"D_TEXT"_s); !text.isEmpty())
        return text;
    TVakRecord document;
    database.ReadDokuRecord(document, link.Value(u"D_DSPRACH"_s), link.GetKey(u"D_NR"_s, u"D_VER"_s));
    if (const QString title = document.ValueOrEmpty(u"D_TITEL"_s); !title.isEmpty())
        return title;
    return TranslateWideText(u"!!Datei:"_s) + " ["_L1 + UniExtractFileName(document.ValueOrEmpty(u"D_FILE"_s)) + u']';
}

TVakRecords ReadChapterEntries(TVakDbs &database, const QString &language, const VersionedKey &node, bool applyFilter)
{
    TVakRecords entries;
    if (applyFilter && FiltersDocuments(database)) {
        entries = ReadChapterDocuments(database, language, node, true).entries;
    } else {
        database.ReadKapitelRowsOfNode(entries, language, node);
        if (applyFilter)
            ApplyDisplayFilter(database, u"KAPITEL"_s, entries);
    }
    // K_SEQNR takes part in the order only from database version 4.6 on; there K_LFDNR decides
    // between equal values.
    if (database.GetConfig().GetDataBaseVersion() >= 4.6)
        entries.SortByFieldKinds({u"K_SEQNR"_s, u"K_LFDNR"_s}, {feAutomatic, feAutomatic});
    else
        entries.SortByFieldKinds({u"K_LFDNR"_s}, {feAutomatic});
    return entries;
}

QHash<VersionedKey, TVakRecords> ReadEntriesOfLanguage(TVakDbs &database, const QString &language)
{
    TVakRecords rows;
    if (FiltersDocuments(database)) {
        rows = ReadWithDocuments(database, {language}, true).entries;
    } else {
        database.GetRecords(rows, u"KAPITEL"_s, {u"K_SPRACH"_s}, {language});
        ApplyDisplayFilter(database, u"KAPITEL"_s, rows);
    }
    QHash<VersionedKey, TVakRecords> entries;
    for (const TVakRecord &row : rows)
        entries[{row.Value(u"K_KNOTEN"_s), row.ValueOrEmpty(u"K_KNVER"_s)}].Add(row);
    return entries;
}

ChapterDocuments ReadChapterDocuments(TVakDbs &database, const QString &language, const VersionedKey &node,
                                      bool applyFilter)
{
    return ReadWithDocuments(database, {language, node.number, node.version}, applyFilter);
}

TKapitelVerwendung GetChapterUsage(TVakDbs &database, const TDokuKapitelPosition &start, bool applyFilter)
{
    TVakRecords rows;
    const QString &language = start.GetPositionSprache();
    // A node starts with the entries that open it, a single entry with itself. If that entry
    // cannot be read, the rows stay empty and so does the usage.
    if (start.IsNode()) {
        database.ReadKapitelRowsByReference(rows, language, start.GetPositionKey());
    } else {
        TVakRecord entry;
        if (database.ReadKapitelRecord(entry, language, start.GetPositionKey(), start.GetEntryLfdNr()))
            rows.Add(std::move(entry));
    }
    return CollectUsage(database, std::move(rows), applyFilter);
}

TKapitelVerwendung GetChapterUsageOfDocument(TVakDbs &database, const QString &language, const VersionedKey &document,
                                             const std::optional<QString> &nodeVersion, bool applyFilter)
{
    TVakRecords rows;
    database.ReadKapitelRowsOfDocument(rows, language, document);
    // Without a node version the loop does not run at all. A version that is given but empty is a
    // condition too: it keeps only the rows whose K_KNVER is empty.
    for (int i = rows.Count() - 1; nodeVersion && i >= 0; --i) {
        if (rows.GetRecord(i).ValueOrEmpty(u"K_KNVER"_s) != *nodeVersion)
            rows.Delete(i);
    }
    return CollectUsage(database, std::move(rows), applyFilter);
}

bool IsLocalDocumentUrl(const QString &url)
{
    static const QRegularExpression form(u"^http://127\\.0\\.0\\.1(:\\d+)?(/|$)"_s);
    return form.match(url).hasMatch();
}

QString GetLocalDocumentPath(const QString &url)
{
    if (!IsLocalDocumentUrl(url))
        return {};
    const qsizetype slash = url.indexOf(u'/', QLatin1StringView("http://").size());
    return slash < 0 ? QString() : url.mid(slash + 1).replace(u'/', u'\\');
}

T2DStringArray ParseDocumentList(const QString &text)
{
    T2DStringArray rows;
    rows.SetColCount(4);
    if (text.isEmpty())
        return rows;
    // Commas separate entries just as semicolons do: "12$$1, 13" gives a row with 12 and 1 and a
    // row with 13. An empty entry, as after a closing semicolon, still adds a row.
    for (const QString &entry : QString(text).replace(u',', u';').split(u';')) {
        QStringList parts;
        for (const QString &part : entry.split("$$"_L1))
            parts << part.trimmed();
        rows.AddRow(parts);
    }
    return rows;
}
