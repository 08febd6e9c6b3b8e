/*
 * Finds out how assemblies lie in each other by following rows of parts lists: a row leads down
 * from the list it belongs to (K_VARI) to the assembly it names (K_SACH), and up when read the
 * other way. FindNearest is the search that paths, sets of assemblies above and the upward tests
 * of the cache share. TModuleSearchCache expands from its root one assembly at a time and notes
 * keys as white (below) or black (not below). While that is incomplete, IsBelowRoot also searches
 * upwards and adds what it learns to the same sets.
 */
#include "catalog/module_hierarchy.h"

#include "base/translation.h"
#include "db/edit_bracket.h"
#include "db/model/sql_select.h"
#include "db/record_filter.h"

#include <QElapsedTimer>

namespace
{
const QStringList listFields = {u"K_VARI"_s, u"K_VER"_s};  // of the parts list that a row belongs to
const QStringList openFields = {u"K_SACH"_s, u"K_SVER"_s}; // of the assembly that it opens
const QString kindField = u"K_ART"_s;                      // empty in rows that open one

// Every assembly that a search has reached, with the one that it was reached from.
using Steps = QHash<VersionedKey, VersionedKey>;

// Visits the nearest first, and each only once however many ways lead there, until one is the goal.
template <typename IsGoal, typename GetNext>
std::optional<VersionedKey> FindNearest(const VersionedKey &start, Steps &steps, IsGoal isGoal, GetNext getNext)
{
    // The start counts as reached, which ends cycles that lead back to it, but it is never tested
    // as the goal. Callers with a goal have to deal with that case beforehand.
    steps.insert(start, {});
    QList<VersionedKey> waiting = {start};
    for (qsizetype i = 0; i < waiting.size(); ++i) {
        // A copy, since appending to the list below can move its elements while the inner loop
        // still needs this one.
        const VersionedKey module = waiting.at(i);
        for (const VersionedKey &next : getNext(module)) {
            if (next.IsEmpty() || steps.contains(next))
                continue;
            steps.insert(next, module);
            if (isGoal(next))
                return next;
            waiting << next;
        }
    }
    return std::nullopt;
}

// The assemblies that rows name, without reading the rest of the rows.
QList<VersionedKey> ReadModules(TVakDbsBase &database, const QStringList &wanted, const QStringList &keyFields,
                                const QStringList &keyValues, int limit = -1)
{
    TSqlSelect select;
    select.SetMainTable(RowTable);
    select.fields.AddFields(RowTable, wanted);
    for (qsizetype i = 0; i < keyFields.size(); ++i)
        select.where.AddValueCompare(u"and"_s, RowTable, keyFields.at(i), u"="_s, keyValues.at(i));
    select.Limit = limit;
    QList<VersionedKey> modules;
    const OpenQuery query(database, database.OpenSqlSelect(select));
    for (; !database.IsEof(query); database.NextRecord(query))
        modules.append({database.GetFieldValueByIndex(query, 0), database.GetFieldValueByIndex(query, 1)});
    return modules;
}

bool IsUsedAlmostEverywhere(TVakDbsBase &database, const VersionedKey &module)
{
    constexpr int many = 500;
    // The limit ends the reading at 500 rows, so that an assembly used in many thousands of lists
    // costs no more than one used in 500.
    return ReadModules(database, listFields, openFields, module.Values(), many).size() >= many;
}
} // namespace

// Whether the filter has fields of the part table is asked only once, here, and the answers for
// parts are kept as well. So an object of this class must not be used on after the filter has
// changed.
EntryFilter::EntryFilter(TVakDbs &database)
    : m_database(database),
      m_testsParts(!database.GetFilter().GetFilteredFields(database.GetConfig(), {PartTable}).isEmpty())
{
}

bool EntryFilter::Passes(const TVakRecord &row)
{
    if (!m_database.GetFilter().PassesFilter(RowTable, row))
        return false;
    if (!m_testsParts)
        return true;
    const VersionedKey part = row.GetKey(u"K_MATNR"_s, u"K_MVER"_s);
    const auto known = m_parts.constFind(part);
    // The key of the part decides: further rows with the same part get the first answer without
    // another test. Rows without a part share the entry of the empty key.
    return known != m_parts.constEnd() ? *known : *m_parts.insert(part, m_database.MaterialPassesFilter(row));
}

QList<VersionedKey> FindModulePath(TVakDbs &database, const VersionedKey &root, const VersionedKey &target,
                                   bool useFilter)
{
    // FindNearest does not test its start, so a root that is its own target is answered here, with
    // an empty path.
    if (root == target || !database.BaugruppeExists(target))
        return {};
    EntryFilter filter(database);
    const auto readRows = [&](const QStringList &keyFields, const QStringList &keyValues, const QStringList &wanted) {
        TVakRecords rows;
        // An empty K_ART is part of the key, so rows of parts that merely name an assembly do not
        // lead on.
        database.GetRecords(rows, RowTable, keyFields + QStringList(kindField), keyValues + QStringList(QString()));
        QList<VersionedKey> modules;
        for (const TVakRecord &row : rows) {
            if (!useFilter || filter.Passes(row))
                modules << row.GetKey(wanted[0], wanted[1]);
        }
        return modules;
    };
    Steps steps;
    QList<VersionedKey> path;
    // What is used almost everywhere has too much above it, unless there is little below the root.
    if (IsUsedAlmostEverywhere(database, target) && GetModuleSearchCache(database, root)->IsSmallerThan(501)) {
        // The limit of 501 lets through a root with at most 500 known assemblies, itself included.
        // From there the search goes down.
        const auto readBelow = [&](const VersionedKey &module) {
            return readRows(listFields, module.Values(), openFields);
        };
        if (FindNearest(
                root, steps, [&](const VersionedKey &module) { return module == target; }, readBelow)) {
            // Each step points to the assembly above it. With root R, list A and target T the loop
            // prepends A, then R, and the path is R, A.
            for (VersionedKey step = target; step != root;) {
                step = steps.value(step);
                path.prepend(step);
            }
        }
        return path;
    }
    const auto readAbove = [&](const VersionedKey &module) {
        return readRows(openFields, module.Values(), listFields);
    };
    if (FindNearest(
            target, steps, [&](const VersionedKey &module) { return module == root; }, readAbove)) {
        // This search ran upwards, so each step points to the one below: R leads to A and A to T.
        // Appending gives R, A again, and the loop ends before the target is added.
        for (VersionedKey step = root; step != target; step = steps.value(step))
            path << step;
    }
    return path;
}

QSet<VersionedKey> GetAssembliesAbove(TVakDbsBase &database, const VersionedKey &assembly)
{
    Steps steps;
    const auto readAbove = [&](const VersionedKey &module) {
        // Rows that open nothing have no number there.
        return module.number.isEmpty() ? QList<VersionedKey>()
                                       : ReadModules(database, listFields, openFields, module.Values());
    };
    // No assembly is the goal, so the search goes on until nothing new turns up. The keys of the
    // steps are then the result, the start among them.
    FindNearest(
        assembly, steps, [](const VersionedKey &) { return false; }, readAbove);
    return {steps.keyBegin(), steps.keyEnd()};
}

void WarnOfClosedRows(TVakDbs &database, RunReport &report, const std::function<bool(const VersionedKey &)> &isMeant)
{
    // Not joined: databases would compare all parts that name the same with each other.
    const auto read = [&](const TSqlCondition &condition, const auto &use) {
        TSqlSelect select;
        select.SetMainTable(RowTable);
        select.fields.AddFields(RowTable, listFields + openFields);
        select.where = condition;
        const OpenQuery query(database, database.OpenSqlSelect(select));
        // Columns 0 and 1 hold the list and 2 and 3 the assembly named, in the order in which the
        // fields were selected.
        const auto key = [&](int field) {
            return VersionedKey{database.GetFieldValueByIndex(query, field),
                                database.GetFieldValueByIndex(query, field + 1)};
        };
        for (; !database.IsEof(query); database.NextRecord(query))
            use(key(0), key(2));
    };
    // A header row names its own list, so both pairs of fields agree in it. Such rows show which
    // assemblies exist.
    TSqlCondition isHeader, isClosed;
    for (int i = 0; i < 2; ++i)
        isHeader.AddFieldCompare(i ? u"and"_s : QString(), RowTable, listFields[i], u"="_s, RowTable, openFields[i]);
    isClosed.AddValueCompare({}, RowTable, kindField, u"<>"_s, {});
    isClosed.AddValueCompare(u"and"_s, RowTable, openFields[0], u"<>"_s, {});
    QSet<VersionedKey> assemblies;
    read(isHeader, [&](const VersionedKey &assembly, const VersionedKey &) { assemblies << assembly; });
    QStringList rows;
    // This needs the complete set from the first pass. A row that names a number without a header
    // is passed over, since there is no assembly that it could open.
    read(isClosed, [&](const VersionedKey &assembly, const VersionedKey &named) {
        if (assembly != named && assemblies.contains(named) && isMeant(assembly))
            rows << TrimText(assembly.number + u' ' + assembly.version) + u" > "_s +
                        TrimText(named.number + u' ' + named.version);
    });
    rows.sort();
    WarnOfNames(report,
                TranslateText(u"!!Diese Zeilen nennen eine Baugruppe, öffnen sie aber nicht, weil sie als Teile "
                              "gekennzeichnet sind (K_ART):"_s),
                rows);
}

TModuleSearchCache::TModuleSearchCache(TVakDbs &database, const VersionedKey &root) : m_database(database), m_root(root)
{
    Reset();
}

void TModuleSearchCache::Reset()
{
    m_below.Clear();
    m_valid.Clear();
    m_done.clear();
    // The root waits for its expansion and is white from the start, so it counts as lying below
    // itself and KnownCount begins at 1.
    m_queue = {m_root};
    m_below.AddWhite(m_root.number, m_root.version);
    m_valid.AddWhite(m_root.number, m_root.version);
    // Asked only here: an index that becomes valid or invalid later is noticed with the next
    // Reset.
    m_useSearchIndex = m_database.GetConnected() && IsSearchIndexValid(m_database);
}

// False when the handler has seen enough.
bool TModuleSearchCache::ExpandNext(const FoundHandler &onFound)
{
    // The set gives the smallest key, not the nearest assembly. The key moves from the queue to
    // the finished ones before its rows are read, so that a cycle cannot queue it again.
    const VersionedKey module = m_queue.extract(m_queue.begin()).value();
    m_done.insert(module);
    bool goOn = true;
    for (const VersionedKey &found : ReadModules(m_database, openFields, listFields + QStringList(kindField),
                                                 module.Values() + QStringList(QString()))) {
        // The header row of a list names the list itself and leads nowhere new.
        if (found.IsEmpty() || found == module)
            continue;
        // A key is in the queue or among the finished ones, never in both. That is why KnownCount
        // may simply add the two sizes.
        const bool isNew = !m_done.contains(found) && m_queue.insert(found).second;
        m_below.AddWhite(found.number, found.version);
        // After the handler has answered false it is not called again, but the loop goes on. The
        // module already counts as finished, so assemblies skipped here would not be found from it
        // later.
        if (isNew && onFound && goOn)
            goOn = onFound(found);
    }
    if (m_queue.empty())
        m_below.ClearBlack(); // what is not white does not lie below
    return goOn;
}

void TModuleSearchCache::Expand(int limitMs)
{
    QElapsedTimer time;
    time.start();
    while (!IsComplete()) {
        ExpandNext({});
        if (time.hasExpired(limitMs))
            return;
    }
}

void TModuleSearchCache::ExpandUntil(int count)
{
    while (!IsComplete() && KnownCount() <= count)
        ExpandNext({});
}

void TModuleSearchCache::ExpandWithCallback(const FoundHandler &onFound)
{
    while (!IsComplete() && ExpandNext(onFound)) {
    }
}

bool TModuleSearchCache::IsSmallerThan(int count)
{
    ExpandUntil(count);
    // ExpandUntil stops early only when more than count are known. So true also means that the
    // search is complete, while false can come long before that.
    return KnownCount() < count;
}

int TModuleSearchCache::GetMaxSubmodules() const
{
    return m_database.GetConfig().ReadInteger(u"DATABASE\\Suche\\MaxSubmodulsSucheHierarchy"_s, 1000);
}

bool TModuleSearchCache::IdleWork()
{
    if (!m_database.GetConnected() || IsComplete() || KnownCount() > GetMaxSubmodules())
        return false;
    Expand(100);
    // Also true after the slice that completes the search; the next call then answers false.
    return true;
}

QList<VersionedKey> TModuleSearchCache::GetModules(bool full)
{
    if (full)
        ExpandWithCallback({});
    else
        Expand(1);
    QList<VersionedKey> modules;
    for (const auto &[number, version] : m_below.GetWhitePairs())
        modules.append({number, version});
    return modules;
}

bool TModuleSearchCache::IsBelowRoot(const VersionedKey &module)
{
    // Looking down pays as long as it takes no longer than the last look up did.
    static int budgetMs = 0;
    Expand(budgetMs);
    if (IsComplete())
        return m_below.IsWhite(module.number, module.version);
    QElapsedTimer time;
    time.start();
    const bool isBelow = FindUpwards(module);
    // If looking up took 120 ms, the next call may look down for 120 ms first. The cap of 500 ms
    // keeps one slow query from making later calls wait longer still. The budget is static and
    // thus shared by the caches of all roots.
    budgetMs = int(std::min(time.elapsed(), qint64(500)));
    return isBelow;
}

// Asks the index for a single pair instead of walking up. TREEMOD links a child and a parent by
// their T_ID, so TREEID is needed twice: under its own name for the module, and as IDPARENT for
// the root.
bool TModuleSearchCache::IsInIndex(const VersionedKey &module)
{
    const QString ids = u"TREEID"_s;
    const QString pairs = u"TREEMOD"_s;
    const QString parents = u"IDPARENT"_s;
    const auto join = [](const QString &table, const QString &alias, const QString &idAlias, const QString &pairField) {
        TSqlCondition on;
        on.AddFieldCompare({}, idAlias, u"T_ID"_s, u"="_s, u"TREEMOD"_s, pairField);
        TSqlJoin join;
        join.SetJoin(TSqlJoin::Inner, u"TREEID"_s, table, alias, on);
        return join;
    };
    TSqlSelect select;
    select.SetMainTable(ids);
    select.fields.AddField(ids, u"T_ID"_s);
    select.joins.Add(join(pairs, pairs, ids, u"T_CHILD"_s));
    select.joins.Add(join(ids, parents, parents, u"T_PARENT"_s));
    for (const auto &[table, key] : {std::pair{ids, module}, {parents, m_root}}) {
        select.where.AddValueCompare(u"and"_s, table, u"T_VARI"_s, u"="_s, key.number);
        select.where.AddValueCompare(u"and"_s, table, u"T_VER"_s, u"="_s, key.version);
    }
    select.Limit = 1;
    const OpenQuery query(m_database, m_database.OpenSqlSelect(select));
    return !m_database.IsEof(query);
}

bool TModuleSearchCache::FindUpwards(const VersionedKey &module)
{
    const auto isBelow = [this](const VersionedKey &key) { return m_below.IsWhite(key.number, key.version); };
    if (isBelow(module))
        return true;
    // Once the search down is complete, whatever is not white lies elsewhere, and no query is
    // needed.
    if (module.IsEmpty() || IsComplete() || m_below.IsBlack(module.number, module.version))
        return false;
    // Holds the module from the start because the index leaves the steps alone: after its no, just
    // the module is marked black below. FindNearest adds whatever else it reached.
    Steps steps = {{module, {}}};
    const bool found =
        m_useSearchIndex ? IsInIndex(module) : FindNearest(module, steps, isBelow, [this](const VersionedKey &key) {
                                                   // A black assembly is a dead end that an earlier
                                                   // search has already followed to the top.
                                                   if (m_below.IsBlack(key.number, key.version))
                                                       return QList<VersionedKey>();
                                                   return ReadModules(m_database, listFields, openFields, key.Values());
                                               }).has_value();
    if (found) {
        m_below.AddWhite(module.number, module.version);
        return true;
    }
    // Nothing above it leads to the root either.
    for (auto step = steps.cbegin(); step != steps.cend(); ++step)
        m_below.AddBlack(step.key().number, step.key().version);
    return false;
}

// The answers in m_valid belong to the filter that was active when they were found. After a change
// of the filter they hold no longer, and Reset has to clear them.
bool TModuleSearchCache::IsBelowRootFiltered(const VersionedKey &module)
{
    const TVakFilter &filter = m_database.GetFilter();
    if (!IsBelowRoot(module))
        return false;
    // Without a test on rows or parts the plain answer is the filtered one, too, which saves a
    // search that reads whole records. An active plugin filter is asked for separately from the
    // filtered fields.
    const bool tests = filter.PluginFilterActive() ||
                       !filter.GetFilteredFields(m_database.GetConfig(), {RowTable, PartTable}).isEmpty();
    return !tests || FindUpwardsFiltered(module);
}

bool TModuleSearchCache::FindUpwardsFiltered(const VersionedKey &module)
{
    const auto isValid = [this](const VersionedKey &key) { return m_valid.IsWhite(key.number, key.version); };
    // Both marks are looked up before the search, which would not test the module itself. The root
    // is white from Reset on and so is the goal of the first search.
    if (m_valid.IsBlack(module.number, module.version))
        return false;
    if (isValid(module))
        return true;
    EntryFilter filter(m_database);
    const auto readAbove = [&](const VersionedKey &key) {
        QList<VersionedKey> modules;
        if (m_valid.IsBlack(key.number, key.version))
            return modules;
        TVakRecords rows;
        m_database.GetRecords(rows, RowTable, openFields, key.Values());
        for (const TVakRecord &row : rows) {
            const VersionedKey above = row.GetKey(listFields[0], listFields[1]);
            // The filter comes last, as it may have to test the part. FindUpwards keeps the search
            // among assemblies below the root, so that it does not climb through the rest of the
            // catalogue.
            if (above != key && FindUpwards(above) && filter.Passes(row))
                modules << above;
        }
        return modules;
    };
    Steps steps;
    if (FindNearest(module, steps, isValid, readAbove)) {
        m_valid.AddWhite(module.number, module.version);
        return true;
    }
    // The search has followed everything above these without meeting a valid assembly, so the
    // answer is no for all of them, not only for the module asked for.
    for (auto step = steps.cbegin(); step != steps.cend(); ++step)
        m_valid.AddBlack(step.key().number, step.key().version);
    return false;
}

std::shared_ptr<TModuleSearchCache> GetModuleSearchCache(TVakDbs &database, const VersionedKey &root)
{
    static std::vector<std::weak_ptr<TModuleSearchCache>> caches;
    // Only weak pointers are kept, so a cache lives as long as somebody holds it. The expired ones
    // go first, and the loop below can use what it locks without a test for null.
    std::erase_if(caches, [](const auto &cache) { return cache.expired(); });
    for (const auto &weak : caches) {
        const auto cache = weak.lock();
        if (cache->IsFor(database, root))
            return cache;
    }
    auto cache = std::make_shared<TModuleSearchCache>(database, root);
    caches.push_back(cache);
    return cache;
}
