#include "search/part_search.h"

#include "base/string_lists.h"
#include "base/user_interaction.h"
#include "base/wide_text.h"
#include "db/catalogue_selects.h"
#include "db/record_filter.h"
#include "search/part_index.h"

#include <QElapsedTimer>

namespace
{
const QString partTable = u"MAT"_s;
const QString textTable = u"SPRACHE"_s;
const QString structureTable = u"STRUKT"_s;
const QStringList partKey = {u"M_MATNR"_s, u"M_VER"_s};
} // namespace

class TPartSearch::Query
{
public:
    virtual ~Query() = default;
    // False at the end.
    virtual bool Next(TVakRecord &record) = 0;
};

class TPartSearch::DbsSearchQuery : public TPartSearch::Query
{
public:
    DbsSearchQuery(TVakDbs &database, DbQuery query) : m_database(database), m_query(database, query) {}

    bool Next(TVakRecord &record) override
    {
        if (m_database.IsEof(m_query))
            return false;
        m_database.GetAbfrageRecord(m_query, record);
        m_database.NextRecord(m_query);
        return true;
    }

private:
    TVakDbs &m_database;
    const ::OpenQuery m_query;
};

class TPartSearch::SearchIndexQuery : public TPartSearch::Query
{
public:
    SearchIndexQuery(TVakDbs &database, const TMatKeys &keys) : m_database(database), m_keys(keys) {}

    bool Next(TVakRecord &record) override
    {
        while (m_position < m_keys.Count()) {
            const TMatKey &key = m_keys.GetKey(m_position++);
            if (m_database.GetRecord(record, partTable, partKey, {key.matNr, key.ver}))
                return true;
        }
        return false;
    }

private:
    TVakDbs &m_database;
    const TMatKeys m_keys;
    int m_position = 0;
};

TPartSearch::TPartSearch() = default;

TPartSearch::~TPartSearch() = default;

void TPartSearch::Start(TVakDbs &database, const TStuecklistenFelder &columns, const QStringList &criteria,
                        const QString &language)
{
    Stop();
    m_database = &database;
    m_columns = columns;
    m_criteria = criteria;
    m_language = language;
    m_found.clear();
    m_query = OpenQuery();
}

std::unique_ptr<TPartSearch::Query> TPartSearch::OpenQuery()
{
    if (m_criteria.isEmpty())
        return std::make_unique<DbsSearchQuery>(*m_database, m_database->CreateAbfrageTable(partTable, {}, 0));
    bool hasAlternatives = false;
    for (int i = 0; i < m_columns.Count(); ++i)
        hasAlternatives = hasAlternatives || m_columns.IndexOfFeld(m_columns.GetFeld(i).GetName()) < i;
    TMatKeys keys;
    if (!hasAlternatives && keys.Search(*m_database, m_columns, m_language, m_criteria))
        return std::make_unique<SearchIndexQuery>(*m_database, keys);

    // The database looks at one column; the longest text leaves the fewest candidates.
    const auto longest = std::max_element(m_criteria.begin(), m_criteria.end(),
                                          [](const QString &a, const QString &b) { return a.size() < b.size(); });
    const TStuecklistenFeld &column = m_columns.GetFeld(int(longest - m_criteria.begin()));
    TSqlDbsSelect select;
    select.fields.AddFields(partTable, partKey + QStringList(u"M_BESTFLAG"_s));
    for (int i = 0; i < m_columns.Count(); ++i) {
        const QString &field = m_columns.GetFeld(i).GetFieldName();
        if (!select.fields.Contains(partTable, field))
            select.fields.AddField(partTable, field);
    }
    if (column.multiLanguage) {
        AddTextCondition(select, column, *longest);
    } else {
        select.SetMainTable(partTable);
        for (int i = 0; i < m_columns.Count(); ++i) {
            if (m_columns.GetFeld(i).GetName() == column.GetName())
                select.AddFieldCondition(*m_database, partTable, m_criteria[i], column);
        }
    }
    return std::make_unique<DbsSearchQuery>(*m_database, m_database->OpenSqlSelect(select));
}

// The texts come first, for only they can be searched; a part comes once for each language that matches.
void TPartSearch::AddTextCondition(TSqlSelect &select, const TStuecklistenFeld &column, const QString &text) const
{
    const QString conjunction = u"and"_s;
    const QString upper = u"upper"_s;
    select.SetMainTable(textTable);
    TSqlCondition on;
    on.AddFieldCompare({}, partTable, column.GetFieldName(), u"="_s, textTable, u"S_TEXTNR"_s);
    TSqlJoin join;
    join.SetJoin(TSqlJoin::Inner, textTable, partTable, partTable, on);
    select.joins.Add(join);

    select.where.AddValueCompare({}, textTable, u"S_FELD"_s, u"="_s, column.GetName());
    TSqlCondition languages;
    for (const QString &language : QStringList(m_language) + m_database->GetConfig().GetLanguagesFallback())
        languages.AddValueCompare(u"or"_s, textTable, u"S_SPRACH"_s, u"="_s, language);
    select.where.AddCondition(conjunction, languages);
    select.where.AddFunctionCompare(conjunction, upper, textTable, u"S_BENENN"_s, u"like"_s, upper, text);
}

void TPartSearch::Stop()
{
    m_query.reset();
}

bool TPartSearch::Next(TVakRecord &record)
{
    if (!m_query)
        return false;
    try {
        if (!m_query->Next(record)) {
            Stop();
            return false;
        }
        if (!MatchesCriteria(record))
            return false;
        const qsizetype known = m_found.size();
        m_found.insert(record.GetValueList(partKey));
        return m_found.size() > known;
    } catch (...) {
        Stop(); // the same row would raise again and again
        throw;
    }
}

bool TPartSearch::MatchesCriteria(const TVakRecord &record) const
{
    const auto matches = [&](int index) {
        const TStuecklistenFeld &column = m_columns.GetFeld(index);
        QString value = record.ValueOrEmpty(column.GetFieldName());
        if (column.multiLanguage)
            value = m_database->GetFieldLanguageText(partTable, column.GetFieldName(), m_language, value, true);
        return MatchesWildcard(value, m_criteria[index], 1, true);
    };
    const auto hasMatchingAlternative = [&](int index) {
        const TStuecklistenFeld &column = m_columns.GetFeld(index);
        for (int i = 0; column.SearchDisjunctive && i < m_columns.Count(); ++i) {
            if (i != index && m_columns.GetFeld(i).GetName() == column.GetName() && matches(i))
                return true;
        }
        return false;
    };
    for (int i = 0; i < m_columns.Count(); ++i) {
        if (!matches(i) && !hasMatchingAlternative(i))
            return false;
    }
    return true;
}

bool IsPartUsed(TVakDbs &database, const QString &matNr, const QString &mVer)
{
    constexpr int enough = 10; // some may be filtered
    TVakRecords rows;
    return database.GetRecordsMax(rows, u"KATALOG"_s, {u"K_MATNR"_s, u"K_MVER"_s}, {matNr, mVer}, enough) > 0;
}

bool TTopModules::Load(TVakDbs &database, int budgetMs)
{
    if (m_loaded)
        return true;
    QElapsedTimer timer;
    timer.start();
    const QString vari = u"S_KVARI"_s;
    const QString ver = u"S_KVER"_s;
    if (!m_query) {
        const WaitCursor waitCursor;
        TSqlSelect select;
        select.SetMainTable(structureTable);
        select.fields.AddFields(structureTable, {vari, ver});
        if (ApplyFilter) {
            for (const QString &name : database.GetFilter().GetFilteredFields(database.GetConfig(), {structureTable})) {
                const QString field = name.section(u'.', 1);
                if (!select.fields.Contains(structureTable, field))
                    select.fields.AddField(structureTable, field);
            }
        }
        select.where.AddValueCompare({}, structureTable, u"S_TYP"_s, u"="_s, u"K"_s);
        m_query.emplace(database, database.OpenSqlSelect(select));
    }
    TVakRecord row;
    for (; !database.IsEof(*m_query); database.NextRecord(*m_query)) {
        if (timer.hasExpired(budgetMs))
            return false;
        database.GetAbfrageRecord(*m_query, row);
        if ((!ApplyFilter || database.GetFilter().PassesFilter(structureTable, row)) &&
            (!OnAccept || OnAccept(row.Value(vari), row.Value(ver), row)))
            m_modules.insert(JoinWithTab2(row.Value(vari), row.Value(ver)));
    }
    m_query.reset();
    m_loaded = true;
    return true;
}

void TTopModules::Reset()
{
    m_query.reset();
    m_modules.clear();
    m_loaded = false;
}
