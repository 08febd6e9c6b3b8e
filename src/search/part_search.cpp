/*
 * Finds parts step by step: a query delivers candidates, and TPartSearch::Next checks each one
 * against all criteria and drops parts it has already reported. OpenQuery takes the candidates
 * from the search index if that covers the search, otherwise from a paged select on the parts or
 * on their texts. The queries may therefore give too much, but each has to deliver its rows in an
 * order that its paging can resume. TTopModules separately collects modules from the structure
 * table in time slices, keeping its open query between calls.
 */
#include "search/part_search.h"

#include "base/user_interaction.h"
#include "base/wide_text.h"
#include "catalog/viewer_start.h"
#include "db/catalogue_selects.h"
#include "db/record_filter.h"
#include "search/part_index.h"

#include <QElapsedTimer>

namespace
{
const QStringList partKey = {u"M_MATNR"_s, u"M_VER"_s};
const QString textLanguage = u"S_SPRACH"_s;
// Only the rows of a text query have this field. TPartSearch::Next relies on that: where it is
// empty, there is no text to remember.
const QString foundText = u"S_BENENN"_s;
} // namespace

// A source of candidates. It may give a part twice or one that does not match, since
// TPartSearch::Next sorts these out.
class TPartSearch::TAbstractSearchQuery
{
public:
    virtual ~TAbstractSearchQuery() = default;
    // False at the end.
    virtual bool Next(TVakRecord &record) = 0;
};

// Reads page by page, each a bit longer than the one before, for the database would make people wait for all rows at
// once.
class TPartSearch::TVakDbsSearchQuery : public TPartSearch::TAbstractSearchQuery
{
public:
    // The select gives its rows in the order of the field, which has the values of selectedField.
    TVakDbsSearchQuery(TVakDbs &database, const TSqlSelect &select, const TSqlField &orderField,
                       const QString &selectedField)
        : m_database(database), m_condition(select.where), m_select(select), m_orderField(orderField),
          m_selectedField(selectedField)
    {
        m_select.Limit = 1;
        OpenPage();
    }

    bool Next(TVakRecord &record) override
    {
        // A page that ends before its limit was the last one. Otherwise the next page starts at
        // the last value read, with ">=" and not ">", because the limit may have cut through rows
        // that share this value. Such rows come again, and m_found in TPartSearch drops the
        // repeats.
        if (m_database.IsEof(*m_query)) {
            if (m_rows < m_select.Limit)
                return false;
            constexpr int maxPage = 2000;
            // The limits run 1, 2, 4 and so on up to 2048 and then stay. If a whole page had only
            // the value it started with, the same limit would give the same page forever, so it
            // doubles further.
            if (m_select.Limit < maxPage || m_last == m_start) // unless more rows than a page have the same value
                m_select.Limit *= 2;
            m_start = m_last;
            // Starts from the original condition again, so that the lower bounds of earlier pages
            // do not pile up.
            m_select.where = m_condition;
            m_select.where.AddValueCompare(u"and"_s, m_orderField.table, m_orderField.field, u">="_s, m_start);
            OpenPage();
            if (m_database.IsEof(*m_query)) // rows were deleted meanwhile
                return false;
        }
        m_database.GetAbfrageRecord(*m_query, record);
        m_database.NextRecord(*m_query);
        // The select has to contain this field, or the next page would not know where to begin.
        m_last = record.Value(m_selectedField);
        ++m_rows;
        return true;
    }

private:
    void OpenPage()
    {
        m_rows = 0;
        m_query.emplace(m_database, m_database.OpenSqlSelect(m_select));
    }

    TVakDbs &m_database;
    const TSqlCondition m_condition;
    TSqlSelect m_select;
    const TSqlField m_orderField;
    const QString m_selectedField;
    std::optional<::OpenQuery> m_query;
    QString m_start;
    QString m_last;
    int m_rows = 0; // of the page
};

class TPartSearch::TSearchIndexQuery : public TPartSearch::TAbstractSearchQuery
{
public:
    TSearchIndexQuery(TVakDbs &database, const TMatKeys &keys) : m_database(database), m_keys(keys) {}

    bool Next(TVakRecord &record) override
    {
        // Keys for which the database gives no record are skipped, so false means that the keys
        // are used up.
        while (m_position < m_keys.Count()) {
            const TMatKey &key = m_keys.GetKey(m_position++);
            if (m_database.GetRecord(record, PartTable, partKey, key.Values()))
                return true;
        }
        return false;
    }

private:
    TVakDbs &m_database;
    // A copy, because the keys in OpenQuery are gone when it returns.
    const TMatKeys m_keys;
    int m_position = 0;
};

TPartSearch::TPartSearch() = default;

TPartSearch::~TPartSearch() = default;

void TPartSearch::Start(TVakDbs &database, const TStuecklistenFelder &columns, const QStringList &criteria,
                        const QString &language, const QStringList &wantedFields)
{
    Stop();
    // Only the address is kept, so the database has to outlive the search and later calls of
    // ReadText.
    m_database = &database;
    m_columns = columns;
    m_criteria = criteria;
    m_wantedFields = wantedFields;
    m_language = language;
    m_found.clear();
    m_texts.clear();
    // Comes last, since OpenQuery reads the members set above.
    m_query = OpenQuery();
}

std::unique_ptr<TPartSearch::TAbstractSearchQuery> TPartSearch::OpenQuery()
{
    // True if a column name occurs a second time: with the columns A, B, A the third one is found
    // at position 0, which is less than 2. The index is then passed over, as it wants all criteria
    // to match, while such columns can be alternatives.
    bool hasAlternatives = false;
    for (int i = 0; i < m_columns.Count(); ++i)
        hasAlternatives = hasAlternatives || m_columns.IndexOfFeld(m_columns.GetFeld(i).GetName()) < i;
    TMatKeys keys;
    if (!m_criteria.isEmpty() && !hasAlternatives && keys.Search(*m_database, m_columns, m_language, m_criteria))
        return std::make_unique<TSearchIndexQuery>(*m_database, keys);

    TSqlDbsSelect select;
    select.SetMainTable(PartTable);
    select.fields.AddFields(PartTable, partKey + QStringList(u"M_BESTFLAG"_s));
    QStringList fields = m_wantedFields;
    for (int i = 0; i < m_columns.Count(); ++i)
        fields << m_columns.GetFeld(i).GetFieldName();
    for (const QString &field : std::as_const(fields)) {
        if (!select.fields.Contains(PartTable, field))
            select.fields.AddField(PartTable, field);
    }
    if (!m_criteria.isEmpty()) {
        // The database looks at one column; the longest text leaves the fewest candidates.
        const auto longest = std::max_element(m_criteria.begin(), m_criteria.end(),
                                              [](const QString &a, const QString &b) { return a.size() < b.size(); });
        // Criteria and columns run in parallel, so the position of the longest criterion is that
        // of its column. With "ab*" and "screw" it is column 1; among equal lengths the first is
        // taken.
        const TStuecklistenFeld &column = m_columns.GetFeld(int(longest - m_criteria.begin()));
        if (column.multiLanguage) {
            m_searchedText = column.GetFieldName();
            return OpenTextQuery(select, column, *longest);
        }
        // Only the criteria for this column name narrow the select. The others are left to
        // RecordMatchesCriteria.
        for (int i = 0; i < m_columns.Count(); ++i) {
            if (m_columns.GetFeld(i).GetName() == column.GetName())
                select.AddFieldCondition(*m_database, PartTable, m_criteria[i], column);
        }
    }
    // The paging depends on this order, as each page goes on from the last M_MATNR.
    select.orderBy.AddOrderField(PartTable, partKey[0], omAscending);
    return std::make_unique<TVakDbsSearchQuery>(*m_database, select, TSqlField(PartTable, partKey[0]), partKey[0]);
}

// Only texts can be searched, so they come first; a part then comes once for each language that matches. Which one
// counts is seen later: a condition on the language would keep H2 from reading the texts in the order of their index.
std::unique_ptr<TPartSearch::TAbstractSearchQuery>
TPartSearch::OpenTextQuery(TSqlSelect &select, const TStuecklistenFeld &column, const QString &text) const
{
    const QString conjunction = u"and"_s;
    const QString upper = u"upper"_s;
    const TSqlField textNumber(TextTable, u"S_TEXTNR"_s);
    select.SetMainTable(TextTable);
    select.fields.AddFields(TextTable, {textLanguage, foundText});
    TSqlCondition on;
    // The part column holds the number of its text, so the join leads from each text found to the
    // parts that use it.
    on.AddFieldCompare({}, PartTable, column.GetFieldName(), u"="_s, TextTable, textNumber.field);
    TSqlJoin join;
    join.SetJoin(TSqlJoin::Inner, TextTable, PartTable, PartTable, on);
    select.joins.Add(join);

    select.where.AddValueCompare({}, TextTable, u"S_FELD"_s, u"="_s, column.GetName());
    select.where.AddFunctionCompare(conjunction, upper, TextTable, u"S_BENENN"_s, u"like"_s, upper, text);
    // The condition fixes S_FELD to one value, so the rows still come in the order of the text
    // number, as the paging needs.
    select.orderBy.AddOrderField(TextTable, u"S_FELD"_s, omAscending); // as the index has it
    select.orderBy.AddOrderField(TextTable, textNumber.field, omAscending);
    // The text number is read from the part column, which the join makes equal to it.
    return std::make_unique<TVakDbsSearchQuery>(*m_database, select, textNumber, column.GetFieldName());
}

void TPartSearch::Stop()
{
    // The database and the remembered texts stay, so ReadText can still be used after the end of a
    // search.
    m_query.reset();
}

// False can mean that this candidate does not belong to the result or that the search is over.
// Callers have to go on while IsSearching is true.
bool TPartSearch::Next(TVakRecord &record)
{
    if (!m_query)
        return false;
    try {
        if (!m_query->Next(record)) {
            Stop();
            return false;
        }
        // Without a text in the language, another one counts.
        const QString text = record.ValueOrEmpty(foundText).trimmed();
        // Remembers the text that came with the row, which saves ReadText a query. A row in
        // another language is not remembered: ReadText then fetches the text that counts for
        // m_language, and the part is dropped if that one does not match.
        if (!text.isEmpty() && record.Value(textLanguage) == m_language)
            m_texts[m_searchedText] = {record.Value(m_searchedText), text};
        if (!RecordMatchesCriteria(record))
            return false;
        const qsizetype known = m_found.size();
        m_found.insert(record.GetKey(partKey[0], partKey[1]));
        // The set grows only for a new key, so a part that comes again from an overlapping page or
        // through another language is not reported twice.
        return m_found.size() > known;
    } catch (...) {
        Stop(); // the same row would raise again and again
        throw;
    }
}

QString TPartSearch::ReadText(const QString &field, const QString &textNumber)
{
    // A new entry has an empty number, so an empty textNumber gives an empty text without asking
    // the database.
    Text &text = m_texts[field];
    if (text.number != textNumber)
        text = {textNumber, m_database->GetFieldLanguageText(PartTable, field, m_language, textNumber, true)};
    return text.text;
}

bool TPartSearch::RecordMatchesCriteria(const TVakRecord &record)
{
    const auto matches = [&](int index) {
        const TStuecklistenFeld &column = m_columns.GetFeld(index);
        QString value = record.ValueOrEmpty(column.GetFieldName());
        // Such a column holds only a text number; the criterion is meant for the text.
        if (column.multiLanguage)
            value = ReadText(column.GetFieldName(), value);
        return MatchesWildcard(value, m_criteria[index], 1, true);
    };
    // With the criteria "x*" and "y*" for the same disjunctive column, the value "y1" fails the
    // first, but the second stands in for it.
    const auto hasMatchingAlternative = [&](int index) {
        const TStuecklistenFeld &column = m_columns.GetFeld(index);
        for (int i = 0; column.SearchDisjunctive && i < m_columns.Count(); ++i) {
            if (i != index && m_columns.GetFeld(i).GetName() == column.GetName() && matches(i))
                return true;
        }
        return false;
    };
    // Needs a criterion for each column. Without columns every candidate matches.
    for (int i = 0; i < m_columns.Count(); ++i) {
        if (!matches(i) && !hasMatchingAlternative(i))
            return false;
    }
    return true;
}

bool IsPartUsed(TVakDbs &database, const VersionedKey &part)
{
    constexpr int enough = 10; // some may be filtered
    TVakRecords rows;
    return database.GetRecordsMax(rows, u"KATALOG"_s, {u"K_MATNR"_s, u"K_MVER"_s}, part.Values(), enough) > 0;
}

bool TTopModules::Load(TVakDbs &database, int budgetMs)
{
    if (m_loaded)
        return true;
    QElapsedTimer timer;
    timer.start();
    const QString vari = u"S_KVARI"_s;
    const QString ver = u"S_KVER"_s;
    // Only the first slice opens the query; later ones go on with it.
    if (!m_query) {
        const WaitCursor waitCursor;
        TSqlSelect select;
        select.SetMainTable(StructureTable);
        select.fields.AddFields(StructureTable, {vari, ver});
        // The filter judges the rows by these fields, so they have to be read too. Their names
        // come with the table in front, and section keeps what follows the first dot.
        if (ApplyFilter) {
            for (const QString &name : database.GetFilter().GetFilteredFields(database.GetConfig(), {StructureTable})) {
                const QString field = name.section(u'.', 1);
                if (!select.fields.Contains(StructureTable, field))
                    select.fields.AddField(StructureTable, field);
            }
        }
        select.where.AddValueCompare({}, StructureTable, u"S_TYP"_s, u"="_s, u"K"_s);
        m_query.emplace(database, database.OpenSqlSelect(select));
    }
    TVakRecord row;
    for (; !database.IsEof(*m_query); database.NextRecord(*m_query)) {
        // Checked before the row is taken, so the next slice begins with this very row and none is
        // lost. A negative budget never expires and reads everything in one go.
        if (timer.hasExpired(budgetMs))
            return false;
        database.GetAbfrageRecord(*m_query, row);
        const VersionedKey module = row.GetKey(vari, ver);
        // OnAccept is asked only about rows that pass the filter, and again for each further row
        // of the same module; the set keeps the module once.
        if ((!ApplyFilter || database.GetFilter().PassesFilter(StructureTable, row)) &&
            (!OnAccept || OnAccept(module, row)))
            m_modules.insert(module);
    }
    m_query.reset();
    if (m_modules.empty() && !HasStrukturRootNodes(database.GetConfig()))
        AddMachines(database);
    // Set only at the very end, so that a load broken off by an exception is not taken for
    // complete.
    m_loaded = true;
    return true;
}

// A catalogue that begins with its parts list can be without a structure that names them.
void TTopModules::AddMachines(TVakDbs &database)
{
    const QString table = u"U_PRODUCTS"_s;
    TVakRecords products;
    database.GetAllRecords(products, table);
    if (ApplyFilter)
        database.GetFilter().FilterRecords(table, products);
    for (const TVakRecord &product : products) {
        const VersionedKey machine = product.GetKey(u"P_MODNO"_s, u"P_MODVER"_s);
        if (!machine.IsEmpty())
            m_modules.insert(machine);
    }
    TVakViewerStartPoint start;
    start.LoadFromConfig(database.GetConfig(), {});
    m_modules.insert(start.Module);
}

void TTopModules::Reset()
{
    // Also drops a half-read query, which was opened with the former filter fields. The next Load
    // starts from the beginning.
    m_query.reset();
    m_modules.clear();
    m_loaded = false;
}
