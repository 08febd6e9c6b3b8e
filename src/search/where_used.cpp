/*
 * Searches upwards from a part or assembly and keeps the links it finds, to be read back
 * downwards. The first Execute fills the queue with the starting modules; then each module is
 * taken out and its parents are added, until the queue is empty or the slice ends. Queue, finished
 * modules and links stay in the object, so the next call goes on from there. GetTopModules and
 * GetChildren only read the links and are complete once Execute has returned true. The record
 * filter must be set before the first slice, because finished modules are not read again.
 */
#include "search/where_used.h"

#include "base/user_interaction.h"
#include "db/model/sql_select.h"
#include "db/parts_list_rows.h"
#include "search/substitution.h"

#include <QElapsedTimer>

namespace
{
VersionedKey GetModule(const TVakRecord &row)
{
    return row.GetKey(u"K_VARI"_s, u"K_VER"_s);
}
} // namespace

TSearchPartVerwendungCalcObject::TSearchPartVerwendungCalcObject(TVakDbs &database, Kind kind,
                                                                 const VersionedKey &searched,
                                                                 const QList<VersionedKey> &topModules)
    : m_database(database), m_kind(kind), m_searched(searched), m_topModules(topModules.begin(), topModules.end())
{
}

bool TSearchPartVerwendungCalcObject::Execute(int budgetMs)
{
    QElapsedTimer timer;
    timer.start();
    // Collecting is not interrupted, but its time counts. If it takes 80 ms of a budget of 50, the
    // first slice ends before any module is processed, and the next one starts with a fresh timer.
    if (!m_collected)
        CollectStart();
    while (!m_queue.empty()) {
        if ((budgetMs > 0 && timer.hasExpired(budgetMs)) || (OnCancelQuery && OnCancelQuery()))
            return false;
        // The extracted node lives until the call returns, so the reference to the module stays
        // valid while parents are added to the queue.
        ProcessModule(m_queue.extract(m_queue.begin()).value());
    }
    return true;
}

void TSearchPartVerwendungCalcObject::CollectStart()
{
    const WaitCursor waitCursor;
    if (m_kind == wuAssembly) {
        // An assembly is itself the start of the way up. For the other kinds the search starts at
        // the modules whose rows name the part.
        m_queue.insert(m_searched);
    } else if (m_kind == wuSubstitute) {
        TVakRecords rows;
        FindSubstituteUsages(m_database, rows, m_searched, true);
        for (const TVakRecord &row : rows)
            m_queue.insert(GetModule(row));
    } else {
        ReadRows(u"K_MATNR"_s, u"K_MVER"_s, m_searched,
                 [this](const TVakRecord &row) { m_queue.insert(GetModule(row)); });
    }
    m_collected = true;
}

void TSearchPartVerwendungCalcObject::ProcessModule(const VersionedKey &module)
{
    // Marked before its parents are read, so that a module that comes up again in a cycle is not
    // queued a second time.
    m_done.insert(module);
    if (module.IsEmpty() || module.IsRoot() || m_topModules.contains(module)) {
        // The empty child gives the module an entry even when the searched part lies directly in
        // it; otherwise GetTopModules would miss it. GetChildren skips the empty key.
        m_hierarchy.emplace(module, VersionedKey());
        return;
    }
    ReadRows(u"K_SACH"_s, u"K_SVER"_s, module, [&](const TVakRecord &row) {
        const VersionedKey parent = GetModule(row);
        if (parent == module) // its own header
            return;
        // The link is stored even if the parent is already done, because it is another way down.
        // Only the queueing below depends on m_done.
        m_hierarchy.emplace(parent, module);
        if (!GetInnerAssembly(row).IsEmpty())
            m_opened.emplace(parent, module);
        if (!m_done.contains(parent))
            m_queue.insert(parent);
    });
}

template <typename UseRow>
void TSearchPartVerwendungCalcObject::ReadRows(const QString &numberField, const QString &versionField,
                                               const VersionedKey &key, UseRow useRow)
{
    TSqlSelect select;
    select.SetMainTable(RowTable);
    // OnRecordFilter gets records with just these five fields; a filter that looks at others needs
    // them added here.
    select.fields.AddFields(RowTable, {u"K_VARI"_s, u"K_VER"_s, u"K_SACH"_s, u"K_SVER"_s, u"K_ART"_s});
    select.where.AddValueCompare({}, RowTable, numberField, u"="_s, key.number);
    select.where.AddValueCompare(u"and"_s, RowTable, versionField, u"="_s, key.version);
    const OpenQuery query(m_database, m_database.OpenSqlSelect(select));
    TVakRecord row;
    for (; !m_database.IsEof(query); m_database.NextRecord(query)) {
        m_database.GetAbfrageRecord(query, row);
        if (!OnRecordFilter || OnRecordFilter(row))
            useRow(row);
    }
}

QList<VersionedKey> TSearchPartVerwendungCalcObject::GetTopModules() const
{
    QList<VersionedKey> modules;
    for (const auto &[module, child] : m_hierarchy) {
        // The map is sorted by module, so equal ones are neighbours and comparing with the last
        // one is enough.
        if (m_topModules.contains(module) && (modules.isEmpty() || modules.last() != module))
            modules << module;
    }
    return modules;
}

QList<VersionedKey> TSearchPartVerwendungCalcObject::GetChildren(const QList<VersionedKey> &path) const
{
    QList<VersionedKey> children;
    // The path must have at least one module.
    const auto [begin, end] = m_hierarchy.equal_range(path.last());
    for (auto pair = begin; pair != end; ++pair) {
        const VersionedKey &child = pair->second;
        // The searched assembly is the goal, not a step on the way, so the list ends at the
        // modules that contain it.
        const bool isStart = m_kind == wuAssembly && child == m_searched;
        if (!child.IsEmpty() && !isStart && !path.contains(child))
            children << child;
    }
    return children;
}
