/*
 * Decides before a medium is made whether its order leads to anything that can be copied.
 * CheckContent examines either the chosen nodes or, without any, the start point. For nodes it
 * walks the navigation structure with FindInStructure and collects in a Content what the entries
 * lead to. Existence always means that a row with the key passes the filter, so what is filtered
 * out counts as missing.
 */
#include "media/cd/media_content.h"

#include "base/translation.h"
#include "config/program_settings.h"
#include "db/record_filter.h"

#include <QScopedValueRollback>

namespace
{
// A node with an assembly that is filtered out and a chapter that exists is missing: it names
// assemblies but has none. A node with the chapter alone is not.
struct Content {
    bool namesAssemblies = false;
    bool hasAssembly = false;
    bool hasOther = false; // documents or circuit diagrams

    // Documents of a machine that is gone are not enough, but a medium can hold documentation alone.
    bool IsMissing() const { return namesAssemblies ? !hasAssembly : !hasOther; }
    // Over several nodes one existing assembly is enough, even if another node names one that is
    // gone.
    void Add(const Content &other)
    {
        namesAssemblies |= other.namesAssemblies;
        hasAssembly |= other.hasAssembly;
        hasOther |= other.hasOther;
    }
};

struct Source {
    TVakDbs &database;
    const TVakFilter &filter;
};

bool HasRows(const Source &source, const QString &table, const QStringList &keyFields, const QStringList &keyValues)
{
    TVakRecords rows;
    source.database.GetRecords(rows, table, keyFields, keyValues);
    // The database selects by key alone; the filter is applied to the rows that come back.
    return std::ranges::any_of(rows, [&](const TVakRecord &row) { return source.filter.PassesFilter(table, row); });
}

bool HasAssembly(const Source &source, const VersionedKey &assembly)
{
    return HasRows(source, RowTable, {u"K_VARI"_s, u"K_VER"_s}, assembly.Values());
}

bool HasChapter(const Source &source, const QString &chapter)
{
    return source.database.GetConfig().Read(Settings::withDocuments) &&
           HasRows(source, u"KAPITEL"_s, {u"K_KNOTEN"_s}, {chapter});
}

bool HasSchematics(const Source &source, const VersionedKey &node)
{
    return IsEDocuSupported(source.database.GetConfig()) &&
           HasRows(source, u"ESTRUCT"_s, {u"ES_KEY"_s, u"ES_KEYVER"_s}, node.Values());
}

Content FindContent(const Source &source, const VersionedKey &node)
{
    Content content;
    FindInStructure(source.database, {node}, [&](const TVakRecord &entry) {
        const QString type = entry.ValueOrEmpty(u"S_TYP"_s);
        const VersionedKey target = entry.GetKey(u"S_KVARI"_s, u"S_KVER"_s);
        // Set even if the assembly does not exist, since IsMissing needs to know that one was
        // expected.
        content.namesAssemblies |= type == "K"_L1;
        // A plain assignment suffices, because the first assembly found ends the search.
        content.hasAssembly = type == "K"_L1 && HasAssembly(source, target);
        // Finding a document does not end the search, as a later assembly entry can still change
        // the result. Once it is true, no more chapters or diagrams are looked up.
        content.hasOther = content.hasOther || (type == "D"_L1 && HasChapter(source, target.number)) ||
                           (type == "E"_L1 && HasSchematics(source, target));
        return content.hasAssembly;
    });
    return content;
}

bool HasDocumentation(const TVakViewerStartPoint &start, const Source &source)
{
    // Without separate documents for each language there is one position; otherwise one enabled
    // chapter that exists is enough.
    if (!start.LanguageDependentDoku)
        return HasChapter(source, start.DokuPosition.GetPositionKnoten());
    for (int i = 0; i < start.DokuRootData.GetCount(); ++i) {
        const TDokuKapitelPositionForKnotenData &item = start.DokuRootData.GetItem(i);
        if (item.Enabled && HasChapter(source, item.position.GetPositionKnoten()))
            return true;
    }
    return false;
}

bool HasContent(const TVakViewerStartPoint &start, const Source &source)
{
    const TEDocuPosition &schematics = start.EDocuPosition;
    return (start.PartsEnabled && HasAssembly(source, start.Module)) ||
           (start.DokuEnabled && HasDocumentation(start, source)) ||
           (start.EDocuEnabled && HasSchematics(source, {schematics.GetKey(), schematics.GetVersion()}));
}

void ReportMissingNode(const VersionedKey &node, RunReport &report)
{
    const QString text = u"!!Der Knoten \"%s\" fehlt in der Navigationsstruktur oder ist leer"_s;
    report.Message(WideFormatText(TranslateWideText(text), {node.Values().join(u' ').trimmed()}), mlError);
}
} // namespace

bool FindInStructure(TVakDbs &source, QList<VersionedKey> nodes,
                     const std::function<bool(const TVakRecord &entry)> &isFound)
{
    // Holds the starting nodes too, so that nodes which open each other cannot keep the search
    // going forever.
    QSet<VersionedKey> visited(nodes.begin(), nodes.end());
    while (!nodes.isEmpty()) {
        TVakRecords entries;
        // Takes nodes from the front and appends opened ones at the end, so upper levels come
        // first.
        source.GetRecords(entries, StructureTable, {u"S_KNOTEN"_s, u"S_VER"_s}, nodes.takeFirst().Values());
        for (const TVakRecord &entry : entries) {
            if (isFound(entry))
                return true;
            const VersionedKey opened = entry.GetKey(u"S_VKNOTEN"_s, u"S_VVER"_s);
            if (!opened.IsEmpty() && !visited.contains(opened)) {
                visited.insert(opened);
                nodes << opened;
            }
        }
    }
    return false;
}

bool CheckContent(const MediaOrder &order, TVakDbs &database, const TVakFilter &filter, RunReport &report)
{
    const Source source{database, filter};
    // Lasts for the whole check, because the helpers read settings from the same configuration.
    const QScopedValueRollback variant(database.GetConfig().ReadVariant, order.variant);
    if (order.nodes.isEmpty()) {
        QString problem = FindStartProblem(order.start, database).text;
        if (problem.isEmpty() && !HasContent(order.start, source))
            problem = TranslateWideText(u"!!Für das Medium ist nichts ausgewählt"_s);
        if (!problem.isEmpty())
            report.Message(problem, mlError);
        return problem.isEmpty();
    }
    Content all;
    for (const VersionedKey &node : order.nodes) {
        const Content content = FindContent(source, node);
        // Each missing node is reported, but the result depends on all together: of three nodes,
        // one can be empty and the check still succeeds.
        if (content.IsMissing())
            ReportMissingNode(node, report);
        all.Add(content);
    }
    return !all.IsMissing();
}
