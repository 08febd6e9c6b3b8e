#include "catalog/document_links.h"

#include "base/paths.h"
#include "base/translation.h"
#include "db/catalogue_selects.h"
#include "db/database_routines.h"
#include "db/record_filter.h"

#include <deque>

namespace
{
bool FiltersDocuments(TVakDbs &database)
{
    return database.GetFilter().FiltersTable(database.GetConfig(), u"DOKU"_s);
}

TKapitelVerwendung CollectUsage(TVakDbs &database, TVakRecords rows, bool applyFilter)
{
    TKapitelVerwendung usage;
    std::deque<QStringList> nodes;
    QSet<QStringList> known;
    for (;;) {
        if (applyFilter)
            ApplyDisplayFilter(database, u"KAPITEL"_s, rows);
        for (const TVakRecord &row : rows) {
            const QStringList node = row.GetValues({u"K_SPRACH"_s, u"K_KNOTEN"_s, u"K_KNVER"_s}, false);
            // Old catalogues keep every language to itself.
            const QString subNodeLanguage = row.HasField(u"K_VSPRACH"_s) ? row.Value(u"K_VSPRACH"_s) : node[0];
            usage.Add(node[0], node[1], node[2], row.Value(u"K_LFDNR"_s), subNodeLanguage, row.Value(u"K_VKNOTEN"_s),
                      row.ValueOrEmpty(u"K_VKNVER"_s));
            if (!known.contains(node)) {
                known.insert(node);
                nodes.push_back(node);
            }
        }
        if (nodes.empty())
            return usage;
        const QStringList node = nodes.front();
        nodes.pop_front();
        database.ReadKapitelRowsByReference(rows, node[0], node[1], node[2]);
    }
}
} // namespace

TVakRecords ReadDocumentLinks(TVakDbs &database, const DocumentLinkKey &key, bool applyFilter)
{
    TVakRecords links;
    database.GetRecords(
        links, u"DOKULINK"_s,
        {u"D_KVARI"_s, u"D_KVER"_s, u"D_MATNR"_s, u"D_MVER"_s, u"D_SPRACH"_s, u"D_KNOTEN"_s, u"D_KNVER"_s},
        {key.module, key.moduleVersion, key.part, key.partVersion, key.language, key.node, key.nodeVersion});
    if (!applyFilter || links.Count() == 0)
        return links;
    ApplyDisplayFilter(database, u"DOKULINK"_s, links);
    if (FiltersDocuments(database)) {
        for (int i = links.Count() - 1; i >= 0; --i) {
            const TVakRecord &link = links.GetRecord(i);
            TVakRecord document;
            if (database.ReadDokuRecord(document, link.Value(u"D_DSPRACH"_s), link.Value(u"D_NR"_s),
                                        link.Value(u"D_VER"_s)) &&
                !PassesDisplayFilter(database, u"DOKU"_s, document))
                links.Delete(i);
        }
    }
    return links;
}

bool FindDocumentsForItem(TVakDbs &database, const DocumentLinkKey &item, const QString &secondModule,
                          const QString &secondModuleVersion, bool applyFilter, QString &text)
{
    const auto isGiven = [](const QString &number, const QString &version) {
        return !number.isEmpty() || !version.isEmpty();
    };
    const QString &language = item.language;
    const std::pair<bool, DocumentLinkKey> searches[] = {
        {isGiven(item.module, item.moduleVersion),
         {language, item.module, item.moduleVersion, item.part, item.partVersion}},
        {isGiven(item.part, item.partVersion), {language, {}, {}, item.part, item.partVersion}},
        {isGiven(secondModule, secondModuleVersion), {language, secondModule, secondModuleVersion}},
    };
    text.clear();
    int total = 0;
    for (auto [isWanted, key] : searches) {
        if (!isWanted)
            continue;
        const TVakRecords links = ReadDocumentLinks(database, key, applyFilter);
        int count = links.Count();
        total += count;
        if (total == 1 && count == 1) {
            const TVakRecord &link = links.GetRecord(0);
            text = GetDokuLinkTitle(database, link);
            key.node = link.Value(u"D_VKNOTEN"_s);
            key.nodeVersion = link.Value(u"D_VKNVER"_s);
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
    database.ReadDokuRecord(document, link.Value(u"D_DSPRACH"_s), link.Value(u"D_NR"_s), link.Value(u"D_VER"_s));
    if (const QString title = document.ValueOrEmpty(u"D_TITEL"_s); !title.isEmpty())
        return title;
    return TranslateWideText(u"!!Datei:"_s) + " ["_L1 + UniExtractFileName(document.ValueOrEmpty(u"D_FILE"_s)) + u']';
}

TVakRecords ReadChapterEntries(TVakDbs &database, const QString &language, const QString &node,
                               const QString &nodeVersion, bool applyFilter)
{
    TVakRecords entries;
    if (applyFilter && FiltersDocuments(database)) {
        entries = ReadChapterDocuments(database, language, node, nodeVersion, true).entries;
    } else {
        database.ReadKapitelRowsOfNode(entries, language, node, nodeVersion);
        if (applyFilter)
            ApplyDisplayFilter(database, u"KAPITEL"_s, entries);
    }
    if (database.GetConfig().GetDataBaseVersion() >= 4.6)
        entries.SortByFieldKinds({u"K_SEQNR"_s, u"K_LFDNR"_s}, {feAutomatic, feAutomatic});
    else
        entries.SortByFieldKinds({u"K_LFDNR"_s}, {feAutomatic});
    return entries;
}

ChapterDocuments ReadChapterDocuments(TVakDbs &database, const QString &language, const QString &node,
                                      const QString &nodeVersion, bool applyFilter)
{
    TVakDokuSqlSelect select;
    TStuecklistenFelder columns;
    select.BuildKapitelDokuSelect(database, columns, {language, node, nodeVersion});
    ChapterDocuments result;
    for (const OpenQuery query(database, database.OpenSqlSelect(select)); !database.IsEof(query);
         database.NextRecord(query)) {
        TVakRecord entry, document;
        ReadPartsListRowIntoRecord(database, query, u"KAPITEL"_s, entry, columns);
        ReadPartsListRowIntoRecord(database, query, u"DOKU"_s, document, columns);
        if (applyFilter &&
            !(PassesDisplayFilter(database, u"KAPITEL"_s, entry) && PassesDisplayFilter(database, u"DOKU"_s, document)))
            continue;
        result.entries.Add(std::move(entry));
        result.documents.Add(std::move(document));
    }
    return result;
}

TKapitelVerwendung GetChapterUsage(TVakDbs &database, const TDokuKapitelPosition &start, bool applyFilter)
{
    TVakRecords rows;
    const QString &language = start.GetPositionSprache();
    if (start.IsNode()) {
        database.ReadKapitelRowsByReference(rows, language, start.GetPositionKnoten(), start.GetPositionKnVer());
    } else {
        TVakRecord entry;
        if (database.ReadKapitelRecord(entry, language, start.GetPositionKnoten(), start.GetPositionKnVer(),
                                       start.GetEntryLfdNr()))
            rows.Add(std::move(entry));
    }
    return CollectUsage(database, std::move(rows), applyFilter);
}

TKapitelVerwendung GetChapterUsageOfDocument(TVakDbs &database, const QString &language, const QString &number,
                                             const QString &version, const std::optional<QString> &nodeVersion,
                                             bool applyFilter)
{
    TVakRecords rows;
    database.ReadKapitelRowsOfDocument(rows, language, number, version);
    for (int i = rows.Count() - 1; nodeVersion && i >= 0; --i) {
        if (rows.GetRecord(i).ValueOrEmpty(u"K_KNVER"_s) != *nodeVersion)
            rows.Delete(i);
    }
    return CollectUsage(database, std::move(rows), applyFilter);
}

bool IsLocalDocumentUrl(const QString &url)
{
    return IsHttpUrl(url) && url.startsWith("http://127.0.0.1"_L1);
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
    for (const QString &entry : QString(text).replace(u',', u';').split(u';')) {
        QStringList parts;
        for (const QString &part : entry.split("$$"_L1))
            parts << part.trimmed();
        rows.AddRow(parts);
    }
    return rows;
}
