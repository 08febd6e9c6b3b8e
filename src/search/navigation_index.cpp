/*
 * Finds every pair of an assembly and one below it and stores them as numbers in TREEMOD, with the
 * numbers themselves in TREEID. LoadHierarchy turns the rows of the catalogue into a graph,
 * FindPairs walks it from the root, and SaveIndex writes only what differs from the stored index.
 * LoadIds has to run before LoadHierarchy, because GetModule gives a new number to every key it
 * does not know. With clearOld the two steps that read the old index are left out, so that
 * everything counts as new. Writing is left to SaveIndex, which runs inside the transaction of
 * IndexBuild::Save.
 */
#include "search/navigation_index.h"

#include "base/number_date_text.h"
#include "base/wide_text.h"
#include "db/model/sql_select.h"
#include "db/table_xml.h"

namespace
{
const QString idTable = u"TREEID"_s;
const QString pairTable = u"TREEMOD"_s;
const QString idField = u"T_ID"_s;
const QString parentField = u"T_PARENT"_s;
const QString childField = u"T_CHILD"_s;
const QStringList moduleFields = {u"T_VARI"_s, u"T_VER"_s};

using Graph = std::vector<std::vector<int>>; // for each node those directly below it

// An assembly and one below it, by their stored numbers, in a form that sorts fast.
using Pair = quint64;

// Sorts by parent first, then by child: parent 2 and child 5 give 2 * 4294967296 + 5 = 8589934597.
// The cast of the child to quint32 keeps a sign from spreading into the upper half.
Pair MakePair(int parent, int child)
{
    return Pair(quint32(parent)) << 32 | quint32(child);
}

// std::unique removes only equal neighbours, so the list has to be sorted first.
void SortOnce(auto &list)
{
    std::sort(list.begin(), list.end());
    list.erase(std::unique(list.begin(), list.end()), list.end());
}

// What can be reached from the start, each node after all that lead to it as long as there is no cycle.
std::vector<int> SortFromTop(const Graph &below, int start)
{
    // A walk in depth with its own stack, so that a deep hierarchy cannot exhaust that of the
    // program. A node is put down once everything below it is done, and reversing the list puts it
    // in front. With 0 above 1 and 2, and 2 above 1, the nodes finish as 1, 2, 0 and the result is
    // 0, 2, 1.
    std::vector<int> order;
    std::vector<bool> seen(below.size());
    std::vector<std::pair<int, size_t>> path = {{start, 0}}; // with the next one to visit below each
    seen[start] = true;
    while (!path.empty()) {
        auto &[node, next] = path.back();
        if (next == below[node].size()) {
            order.push_back(node);
            path.pop_back();
            continue;
        }
        // The counter moves on before emplace_back, which can move the elements of path and leave
        // node and next dangling.
        const int child = below[node][next++];
        if (!seen[child]) {
            seen[child] = true;
            path.emplace_back(child, 0);
        }
    }
    std::reverse(order.begin(), order.end());
    return order;
}

// For each node the nearest other one that every way from the top, node 0, leads through. Nodes are sorted from the
// top.
std::vector<int> FindGates(const Graph &below)
{
    // -1 means that no way to the node has been found yet. Node 0 is its own gate, so every climb
    // along the gates ends there.
    std::vector<int> gates(below.size(), -1);
    gates[0] = 0;
    bool changed = true;
    while (changed) { // once, and once more to see that nothing changes, unless there are cycles
        changed = false;
        for (int node = 0; node < int(below.size()); ++node) {
            for (const int child : below[node]) {
                // Climbs from the new way and from the gate known so far until both meet. A gate
                // has a smaller number than its node, so the larger one steps up. With 0 above 1
                // and 2, and both above 3, node 3 first gets gate 1; coming from 2, the climb goes
                // from 2 to 0 and from 1 to 0, and 0 becomes the gate.
                int gate = node;
                for (int other = gates[child] < 0 ? node : gates[child]; gate != other;) {
                    if (gate > other)
                        gate = gates[gate];
                    else
                        other = gates[other];
                }
                changed = changed || gates[child] != gate;
                gates[child] = gate;
            }
        }
    }
    return gates;
}

// The state of one build. Two kinds of numbers must not be mixed up: nodes of m_below are places
// in m_modules, while m_oldPairs and m_pairs hold the id of a module, as the tables do.
class NavigationIndex
{
public:
    NavigationIndex(TVakDbsBase &database, IndexBuild &build) : m_database(database), m_build(build) {}

    void LoadIds();
    void LoadHierarchy();
    void LoadOldIndex();
    // What the index is to hold.
    void FindPairs();
    void SaveIndex(bool clearOld);

private:
    struct Module {
        VersionedKey key;
        int id;
        bool isStored; // in TREEID
        bool isUsed;   // in KATALOG
    };

    int GetModule(const VersionedKey &key);
    template <typename ReadRow>
    void ReadInPages(TSqlSelect select, ReadRow readRow);
    void SaveIDs();

    TVakDbsBase &m_database;
    IndexBuild &m_build;
    std::vector<Module> m_modules;
    QHash<VersionedKey, int> m_places; // in the list of modules
    // Numbers taken by stored and by new assemblies, so that GetModule gives none of them out
    // again.
    QSet<int> m_usedIds;
    // Further numbers of a key that already has one; SaveIDs deletes their rows.
    QStringList m_duplicateIds;
    Graph m_below;
    std::vector<Pair> m_oldPairs; // these two are sorted
    std::vector<Pair> m_pairs;
};

// Reads a large table in the order of the first field, in pages, so that no query holds all of it. Rows where a page
// begins come twice.
template <typename ReadRow>
void NavigationIndex::ReadInPages(TSqlSelect select, ReadRow readRow)
{
    constexpr int pageStep = 500'000;
    const TSqlField field = select.fields.GetField(0);
    select.orderBy.AddOrderField(field.table, field.field, omAscending);
    // Each page starts from the caller's condition again; otherwise the bounds of all former pages
    // would pile up in it.
    const TSqlCondition condition = select.where;
    select.Limit = pageStep;
    qint64 count = 0;
    QString start;
    while (true) {
        const OpenQuery query(m_database, m_database.OpenSqlSelect(select));
        int rows = 0;
        QString last;
        for (; !m_database.IsEof(query); m_database.NextRecord(query)) {
            last = m_database.GetFieldValueByIndex(query, 0);
            readRow(query, last);
            ++rows;
            m_build.Count(++count);
            if (m_build.Cancelled())
                return;
        }
        // A page that is not full was the last one.
        if (rows < select.Limit)
            return;
        // The same query would return the same page for ever. If the first value has 700,000 rows,
        // the second page begins and ends with it, the limit grows to 1,000,000, and the third
        // page gets past it. The limit stays raised.
        if (last == start) // it fills more than a page
            select.Limit += pageStep;
        start = last;
        select.where = condition;
        // With > the remaining rows of the last value would be lost. The price is rows that come
        // twice, which every readRow has to bear: LoadIds looks for known keys, the others leave
        // it to SortOnce.
        select.where.AddValueCompare(u"and"_s, field.table, field.field, u">="_s, start);
    }
}

void NavigationIndex::LoadIds()
{
    TSqlSelect select;
    select.SetMainTable(idTable);
    select.fields.AddField(idTable, idField);
    select.fields.AddFields(idTable, moduleFields);
    ReadInPages(select, [this](DbQuery query, const QString &text) {
        const int id = text.toInt();
        const VersionedKey key = {m_database.GetFieldValueByIndex(query, 1), m_database.GetFieldValueByIndex(query, 2)};
        const auto known = m_places.constFind(key);
        if (known == m_places.constEnd()) {
            m_places.insert(key, int(m_modules.size()));
            // Not used until LoadHierarchy meets the key; what stays unused is deleted by SaveIDs.
            m_modules.push_back({key, id, true, false});
            m_usedIds.insert(id);
        } else if (m_modules[*known].id != id) {
            // The first number read for a key stays. The same number again is only a row that was
            // read twice and is no duplicate.
            m_duplicateIds << text;
        }
    });
}

int NavigationIndex::GetModule(const VersionedKey &key)
{
    constexpr quint32 idCount = (1 << 30) - 1;
    const auto known = m_places.constFind(key);
    if (known != m_places.constEnd()) {
        m_modules[*known].isUsed = true;
        return *known;
    }
    // The tab keeps A1 with version 2 apart from A with version 12. The remainder is below 2^30 -
    // 1, so it fits an int and leaves room to count up: when 7 and 8 are taken, a remainder of 7
    // becomes 9.
    int id = int(TextChecksum(key.number + u'\t' + key.version) % idCount);
    while (m_usedIds.contains(id))
        ++id;
    m_usedIds.insert(id);
    m_modules.push_back({key, id, false, true});
    return *m_places.insert(key, int(m_modules.size()) - 1);
}

void NavigationIndex::LoadHierarchy()
{
    TSqlSelect select;
    select.SetMainTable(RowTable);
    select.fields.AddFields(RowTable, {u"K_SACH"_s, u"K_SVER"_s, u"K_VARI"_s, u"K_VER"_s});
    // Negated as a whole: a row is left out only when both fields are empty, and one filled field
    // is enough to keep it.
    TSqlCondition isPart;
    isPart.AddValueCompare({}, RowTable, u"K_SACH"_s, u"="_s, {});
    isPart.AddValueCompare(u"and"_s, RowTable, u"K_SVER"_s, u"="_s, {});
    isPart.ToggleNot();
    select.where.AddCondition({}, isPart);
    ReadInPages(select, [this](DbQuery query, const QString &sach) {
        const int child = GetModule({sach, m_database.GetFieldValueByIndex(query, 1)});
        const int parent =
            GetModule({m_database.GetFieldValueByIndex(query, 2), m_database.GetFieldValueByIndex(query, 3)});
        // GetModule may just have added one or two modules, and the graph needs a node for each
        // before it is indexed.
        m_below.resize(m_modules.size());
        if (parent != child) // the header names the assembly itself
            m_below[parent].push_back(child);
    });
    // Without any row the modules from LoadIds would still have no node.
    m_below.resize(m_modules.size());
    // An assembly can occur in several rows of the same parent, and rows at the start of a page
    // come twice.
    for (std::vector<int> &children : m_below)
        SortOnce(children);
}

void NavigationIndex::LoadOldIndex()
{
    TSqlSelect select;
    select.SetMainTable(pairTable);
    select.fields.AddFields(pairTable, {parentField, childField});
    ReadInPages(select, [this](DbQuery query, const QString &parent) {
        m_oldPairs.push_back(MakePair(parent.toInt(), m_database.GetFieldValueByIndex(query, 1).toInt()));
    });
    // std::set_difference needs sorted lists and counts repeated elements. A pair that is here
    // twice and once in m_pairs would look outdated and be deleted although it is needed.
    SortOnce(m_oldPairs);
}

void NavigationIndex::FindPairs()
{
    // The root is the key with number 0 and no version. If no row names it, m_pairs stays empty,
    // and SaveIndex removes all old pairs.
    const int root = m_places.value({u"0"_s}, -1);
    if (root < 0 || !m_modules[root].isUsed)
        return;
    const std::vector<int> order = SortFromTop(m_below, root);
    // Nodes that cannot be reached keep place 0. That does no harm, as only children of reached
    // nodes are looked up, and these are reached themselves.
    std::vector<int> places(m_modules.size());
    for (int i = 0; i < int(order.size()); ++i)
        places[order[i]] = i;
    // The same graph with its nodes numbered from the top, root 0, as FindGates needs it.
    Graph below(order.size());
    for (size_t i = 0; i < order.size(); ++i) {
        for (const int child : m_below[order[i]])
            below[i].push_back(places[child]);
    }

    // Every assembly looks once at each that lies below it, however many ways lead there. What leads to the assembly in
    // any case does not lie below it, although it can be reached through a cycle.
    const std::vector<int> gates = FindGates(below);
    // Holds for each node the top whose walk met it last, so nothing has to be cleared between
    // walks. A node is marked when it is put on the stack, not when it is taken off, and so gets
    // there once.
    std::vector<int> seenFrom(order.size(), -1);
    std::vector<int> open;
    for (int top = 0; top < int(order.size()) && !m_build.Cancelled(); ++top) {
        // Marks all gates above the assembly as seen, so that the walk does not climb into them.
        // With 0 above 1, 1 above 2 and 2 above 1 again, the gates of 2 are 1 and 0: from 2 only
        // the pair 2, 2 results, from 1 the pairs 1, 1 and 1, 2.
        for (int gate = top; gate != 0;) {
            gate = gates[gate];
            seenFrom[gate] = top;
        }
        seenFrom[top] = top;
        open = {top};
        while (!open.empty()) {
            const int node = open.back();
            open.pop_back();
            m_pairs.push_back(MakePair(m_modules[order[top]].id, m_modules[order[node]].id));
            for (const int child : below[node]) {
                if (std::exchange(seenFrom[child], top) != top)
                    open.push_back(child);
            }
        }
        m_build.Count(qint64(m_pairs.size()));
    }
    // SaveIndex compares sorted lists. After a cancel the list is incomplete, and Execute does not
    // go on to Save.
    SortOnce(m_pairs);
}

void NavigationIndex::SaveIDs()
{
    qsizetype done = 0;
    // Both passes of forEach count every module, also those they skip: 3 duplicates and 100
    // modules make 203 positions.
    m_build.StartStep(u"!!Baugruppen-IDs werden gespeichert"_s,
                      m_duplicateIds.size() + 2 * qsizetype(m_modules.size()));
    // This has to come before the inserts. LoadIds does not enter these numbers in m_usedIds, so a
    // new assembly may have got one, and its row would be deleted as well.
    for (int i = 0; i < m_duplicateIds.size() && !m_build.Cancelled(); ++i) {
        m_database.DeleteRecords(idTable, {idField}, {m_duplicateIds[i]});
        m_build.Position(++done);
    }
    const auto forEach = [&](auto condition, auto call) {
        for (size_t i = 0; i < m_modules.size() && !m_build.Cancelled(); ++i) {
            if (condition(m_modules[i]))
                call(m_modules[i]);
            m_build.Position(++done);
        }
    };
    forEach([](const Module &module) { return !module.isUsed; },
            [this](const Module &module) { m_database.DeleteRecords(idTable, moduleFields, module.key.Values()); });
    TInsertCache rows(m_database, idTable);
    const QStringList fields = QStringList(idField) + moduleFields;
    forEach([](const Module &module) { return !module.isStored; },
            [&](const Module &module) {
                rows.Add({fields, {QString::number(module.id), module.key.number, module.key.version}});
            });
    rows.Flush();
}

void NavigationIndex::SaveIndex(bool clearOld)
{
    // The lists hold nothing of these tables then, as the steps that load them were left out; all
    // modules and pairs are inserted below.
    if (clearOld) {
        m_build.Message(u"!!Alter Index wird gelöscht"_s);
        for (const QString &table : {idTable, pairTable})
            m_database.DeleteAllRecords(table);
    }
    SaveIDs();

    const QStringList fields = {parentField, childField};
    const auto write = [&](const QString &message, const std::vector<Pair> &pairs, auto writePair) {
        if (m_build.Cancelled())
            return;
        m_build.StartStep(message, qsizetype(pairs.size()));
        for (size_t i = 0; i < pairs.size() && !m_build.Cancelled(); ++i) {
            // Undoes MakePair: 8589934597 becomes 2 and 5.
            writePair(QStringList{QString::number(int(pairs[i] >> 32)), QString::number(int(quint32(pairs[i])))});
            m_build.Position(qsizetype(i) + 1);
        }
    };
    // With the old pairs 1-2 and 1-3 and the new ones 1-2 and 1-4, only 1-4 is inserted and only
    // 1-3 deleted. If a cancel stops this halfway, the next build without clearOld compares with
    // what it finds and does the rest.
    const auto difference = [](const std::vector<Pair> &pairs, const std::vector<Pair> &without) {
        std::vector<Pair> result;
        std::set_difference(pairs.begin(), pairs.end(), without.begin(), without.end(), std::back_inserter(result));
        return result;
    };
    TInsertCache rows(m_database, pairTable);
    write(u"!!Index wird gespeichert"_s, difference(m_pairs, m_oldPairs), [&](const QStringList &values) {
        rows.Add({fields, values});
    });
    rows.Flush();
    write(u"!!Alte Indexdatensätze werden gelöscht"_s, difference(m_oldPairs, m_pairs),
          [&](const QStringList &values) { m_database.DeleteRecords(pairTable, fields, values); });
}

// The fields of the index must hold every key of an assembly.
bool CheckDescription(TVakConfig &config, const IndexBuild &build)
{
    const auto description = config.GetDataBaseDescription();
    // A field that is too small does not end the loop, so one run reports both; a missing one ends
    // it at once.
    bool sound = true;
    for (const auto &[name, source] : {std::pair{moduleFields[0], u"K_VARI"_s}, {moduleFields[1], u"K_VER"_s}}) {
        const TVakDataBaseField *field = description->FindField(idTable, name);
        const TVakDataBaseField *sourceField = description->FindField(RowTable, source);
        if (!field || !sourceField) {
            build.Message(u"!!Fehler in Datenbankkonfiguration: Felder der Tabelle TREEID sind nicht vorhanden"_s,
                          mlError);
            return false;
        }
        // If T_VARI held 20 characters and K_VARI 30, a key of 25 would not fit.
        if (field->GetSize() >= sourceField->GetSize())
            continue;
        sound = false;
        build.Message(name == moduleFields[0] ? u"!!Fehler in Datenbankkonfiguration: Feld TREEID.T_VARI ist zu klein"_s
                                              : u"!!Fehler in Datenbankkonfiguration: Feld TREEID.T_VER ist zu klein"_s,
                      mlError);
    }
    return sound;
}
} // namespace

bool TVakSearchIndexCreator::Execute(TVakDbsBase &database, bool clearOld, IndexBuildMode mode, RunReport &report)
{
    IndexBuild build(database, u"SearchIndex"_s, report);
    // Checked before Run writes its marks, so that an index that is valid stays so when the
    // configuration is wrong.
    if (!CheckDescription(database.GetConfig(), build))
        return false;
    return build.Run(mode, [&] {
        NavigationIndex index(database, build);
        const auto step = [&](const QString &message, void (NavigationIndex::*load)()) {
            if (build.Cancelled())
                return;
            build.StartStep(message);
            (index.*load)();
        };
        if (!clearOld)
            step(u"!!Lade Baugruppen-IDs"_s, &NavigationIndex::LoadIds);
        step(u"!!Ermittele Hierarchie"_s, &NavigationIndex::LoadHierarchy);
        if (!clearOld)
            step(u"!!Lade alten Index"_s, &NavigationIndex::LoadOldIndex);
        // All that takes long comes before the transaction, which keeps other programs waiting.
        if (!build.Cancelled())
            index.FindPairs();
        if (!build.Cancelled())
            build.Save({{u"SearchIndexValidDate"_s, DateToYYYYMMDD(Now())}}, [&] { index.SaveIndex(clearOld); });
    });
}
