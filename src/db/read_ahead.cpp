#include "db/read_ahead.h"

#include "base/wide_text.h"
#include "db/db_base.h"
#include "db/model/database_types.h"

namespace
{
// Some databases take texts for equal that differ in case or in blanks at the end.
QStringList Folded(const QStringList &key)
{
    QStringList folded;
    for (const QString &value : key)
        folded << UpperCaseText(value.trimmed());
    return folded;
}

// H2 has no journeys to save with files, and looks through all rows for a list of keys: in a large table that takes far
// longer than to ask for each.
bool IsWorthwhile(TVakDbsBase &database)
{
    const DatabaseType *type = FindDatabaseType(database.GetConfig().GetDataBaseType());
    return !type || !type->IsFiles();
}
} // namespace

ReadAhead::ReadAhead(TVakDbsBase &database) : m_database(database), m_outer(database.SetReadAhead(this)) {}

ReadAhead::~ReadAhead()
{
    m_database.SetReadAhead(m_outer);
}

void ReadAhead::Read(const QString &table, const QStringList &keyFields, const QList<QStringList> &keys)
{
    if (!IsWorthwhile(m_database))
        return;
    constexpr qsizetype blockSize = 100; // databases limit the parameters of a statement
    const Question question{table, keyFields};
    const auto description = m_database.GetConfig().GetDataBaseDescription();
    const TVakDataBaseTable *described = description->FindTable(table);
    // The driver would fetch all blobs.
    if (!described || std::ranges::any_of(described->fields, [](const TVakDataBaseField &field) {
            return field.GetFieldType() == dtBlob;
        }))
        return;
    Answers &answers = m_answers[question];
    for (qsizetype first = 0; first < keys.size(); first += blockSize)
        ReadBlock(question, std::span(keys).subspan(first, std::min(blockSize, keys.size() - first)), answers);
}

void ReadAhead::ReadBlock(const Question &question, std::span<const QStringList> keys, Answers &answers)
{
    QHash<QStringList, QStringList> byFolded;
    for (const QStringList &key : keys) {
        answers[key];
        byFolded[Folded(key)] = key;
    }
    QStringList conditions, names, values;
    for (qsizetype field = 0; field < question.keyFields.size(); ++field) {
        QStringList different;
        for (const QStringList &key : keys)
            different << key[field];
        different.removeDuplicates();
        QStringList places;
        for (const QString &value : std::as_const(different)) {
            names << u"p%1"_s.arg(names.size());
            values << m_database.EncodeStringValue(value);
            places << u':' + names.constLast();
        }
        conditions << m_database.GetSqlFieldName(question.keyFields[field]) + u" in ("_s + places.join(u',') + u')';
    }
    const QString sql =
        u"select * from "_s + m_database.GetSqlTableName(question.table) + u" where "_s + conditions.join(u" and "_s);
    TVakRecords rows;
    const OpenQuery query(m_database, m_database.CreateAbfrageSqlString(sql, names, values));
    m_database.FetchAllRecords(query, rows);
    for (TVakRecord &row : rows) {
        const QStringList key = row.GetValues(question.keyFields, false);
        const auto answer = answers.find(key);
        if (answer != answers.end() && !row.IsDeleted())
            answer->Add(std::move(row));
        else if (const auto other = byFolded.constFind(Folded(key)); other != byFolded.cend())
            answers.remove(*other); // the database knows better whether this is the row
    }
}

void ReadAhead::ReadFor(const std::function<void()> &work)
{
    if (!IsWorthwhile(m_database))
        return;
    constexpr int maxRuns = 5; // what is asked for then is asked one by one
    const QScopedValueRollback noting(m_isNoting, true);
    for (int run = 0; run < maxRuns; ++run) {
        m_noted.clear();
        work();
        if (m_noted.isEmpty())
            return;
        const auto noted = std::exchange(m_noted, {});
        for (auto question = noted.cbegin(); question != noted.cend(); ++question)
            Read(question.key().table, question.key().keyFields, question.value());
    }
}

const TVakRecords *ReadAhead::Find(const QString &table, const QStringList &keyFields, const QStringList &keyValues)
{
    static const TVakRecords none;
    const Question question{table, keyFields};
    const auto answers = m_answers.constFind(question);
    if (answers != m_answers.cend()) {
        if (const auto answer = answers->constFind(keyValues); answer != answers->cend())
            return &*answer;
    }
    if (!m_isNoting)
        return m_outer ? m_outer->Find(table, keyFields, keyValues) : nullptr;
    m_noted[question] << keyValues;
    return &none;
}
