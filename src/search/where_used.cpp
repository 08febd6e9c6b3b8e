#include "search/where_used.h"

#include "base/string_lists.h"
#include "base/user_interaction.h"
#include "db/database_routines.h"
#include "db/model/sql_select.h"
#include "search/substitution.h"

#include <QElapsedTimer>

namespace
{
QString GetModuleKey(const TVakRecord &row)
{
    return JoinWithTab2(row.ValueOrEmpty(u"K_VARI"_s), row.ValueOrEmpty(u"K_VER"_s));
}
} // namespace

TSearchPartVerwendungCalcObject::TSearchPartVerwendungCalcObject(TVakDbs &database, Kind kind, const QString &number,
                                                                 const QString &version, const QStringList &topModules)
    : m_database(database), m_kind(kind), m_number(number), m_version(version),
      m_topModules(topModules.begin(), topModules.end())
{
}

bool TSearchPartVerwendungCalcObject::Execute(int budgetMs)
{
    QElapsedTimer timer;
    timer.start();
    if (!m_collected)
        CollectStart();
    while (!m_queue.empty()) {
        if ((budgetMs > 0 && timer.hasExpired(budgetMs)) || (OnCancelQuery && OnCancelQuery()))
            return false;
        ProcessModule(m_queue.extract(m_queue.begin()).value());
    }
    return true;
}

void TSearchPartVerwendungCalcObject::CollectStart()
{
    const WaitCursor waitCursor;
    if (m_kind == wuAssembly) {
        m_queue.insert(JoinWithTab2(m_number, m_version));
    } else if (m_kind == wuSubstitute) {
        TVakRecords rows;
        FindSubstituteUsages(m_database, rows, m_number, m_version, true);
        for (const TVakRecord &row : rows)
            m_queue.insert(GetModuleKey(row));
    } else {
        ReadModules(u"K_MATNR"_s, u"K_MVER"_s, m_number, m_version,
                    [this](const QString &module) { m_queue.insert(module); });
    }
    m_collected = true;
}

void TSearchPartVerwendungCalcObject::ProcessModule(const QString &key)
{
    m_done.insert(key);
    QString number;
    QString version;
    SplitAtTab(key, number, version);
    if ((number.isEmpty() && version.isEmpty()) || IsRootModuleKey({number, version}) || m_topModules.contains(key)) {
        m_hierarchy.emplace(key, QString());
        return;
    }
    ReadModules(u"K_SACH"_s, u"K_SVER"_s, number, version, [&](const QString &parent) {
        if (parent == key) // its own header
            return;
        m_hierarchy.emplace(parent, key);
        if (!m_done.contains(parent))
            m_queue.insert(parent);
    });
}

template <typename UseModule>
void TSearchPartVerwendungCalcObject::ReadModules(const QString &numberField, const QString &versionField,
                                                  const QString &number, const QString &version, UseModule useModule)
{
    TSqlSelect select;
    select.SetMainTable(RowTable);
    select.fields.AddFields(RowTable, {u"K_VARI"_s, u"K_VER"_s, u"K_SACH"_s, u"K_SVER"_s});
    select.where.AddValueCompare({}, RowTable, numberField, u"="_s, number);
    select.where.AddValueCompare(u"and"_s, RowTable, versionField, u"="_s, version);
    const OpenQuery query(m_database, m_database.OpenSqlSelect(select));
    TVakRecord row;
    for (; !m_database.IsEof(query); m_database.NextRecord(query)) {
        m_database.GetAbfrageRecord(query, row);
        if (!OnRecordFilter || OnRecordFilter(row))
            useModule(GetModuleKey(row));
    }
}

QStringList TSearchPartVerwendungCalcObject::GetTopModules() const
{
    QStringList modules;
    for (const auto &[module, child] : m_hierarchy) {
        if (m_topModules.contains(module) && (modules.isEmpty() || modules.last() != module))
            modules << module;
    }
    return modules;
}

QStringList TSearchPartVerwendungCalcObject::GetChildren(const QStringList &path) const
{
    QStringList children;
    const auto [begin, end] = m_hierarchy.equal_range(path.last());
    for (auto pair = begin; pair != end; ++pair) {
        const QString &child = pair->second;
        const bool isStart = m_kind == wuAssembly && child == JoinWithTab2(m_number, m_version);
        if (!child.isEmpty() && !isStart && !path.contains(child))
            children << child;
    }
    return children;
}
