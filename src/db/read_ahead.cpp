/*
 * Replaces many single look-ups of records by a few queries for blocks of keys. Run first lets the
 * work run on trial: Find notes the keys it cannot answer and returns an empty list, Read fetches
 * them, and the work starts again until nothing new is noted or the limit of runs is reached. Then
 * the work runs once more for its result. It must therefore bear being repeated and finding no
 * records in the trial runs. Objects for the same database nest, and an inner one passes on what
 * it cannot answer once it no longer notes keys.
 */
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
} // namespace

// Takes the place of the current object at the database and remembers that one for the destructor.
// Objects must therefore end in the reverse order of their creation.
ReadAhead::ReadAhead(TVakDbsBase &database) : m_database(database), m_outer(database.SetReadAhead(this)) {}

ReadAhead::~ReadAhead()
{
    m_database.SetReadAhead(m_outer);
}

void ReadAhead::Run(TVakDbsBase &database, const std::function<void()> &work)
{
    ReadAhead readAhead(database);
    readAhead.ReadFor(work);
    // Noting is over here, so Find now returns null for an unknown key instead of an empty list,
    // unless an outer object answers.
    work();
}

void ReadAhead::Read(const QString &table, const QStringList &keyFields, const QList<QStringList> &keys)
{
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
    // 250 keys give blocks of 100, 100 and 50. The limit counts keys, so two key fields can need
    // 200 parameters.
    for (qsizetype first = 0; first < keys.size(); first += blockSize)
        ReadBlock(question, std::span(keys).subspan(first, std::min(blockSize, keys.size() - first)), answers);
}

void ReadAhead::ReadBlock(const Question &question, std::span<const QStringList> keys, Answers &answers)
{
    QHash<QStringList, QStringList> byFolded;
    for (const QStringList &key : keys) {
        const QStringList folded = Folded(key);
        // Of "abc" and "ABC" in one block only the first is asked for. The other gets no entry,
        // since the rows could not be told apart by their folded keys.
        if (answers.contains(key) || byFolded.contains(folded))
            continue;
        byFolded[folded] = key;
        // Creates an empty answer. If no row arrives, it stays and says that there is no such
        // record.
        answers[key];
    }
    if (byFolded.isEmpty())
        return;
    QStringList names, values;
    // Names and values grow together, so that p0 belongs to the first value. Building the SQL text
    // fills both lists, which is why the query is opened after it.
    const auto placeFor = [&](const QString &value) {
        names << u"p%1"_s.arg(names.size());
        values << m_database.EncodeStringValue(value);
        return QString(u':' + names.constLast());
    };
    const DatabaseType *type = FindDatabaseType(m_database.GetDatabaseTyp());
    const QString sql = type && type->IsFiles() ? GetJoinSql(question, byFolded.values(), placeFor)
                                                : GetListSql(question, byFolded.values(), placeFor);
    TVakRecords rows;
    const OpenQuery query(m_database, m_database.CreateAbfrageSqlString(sql, names, values));
    m_database.FetchAllRecords(query, rows);
    for (TVakRecord &row : rows) {
        const QStringList key = row.GetValues(question.keyFields, false);
        const auto asked = byFolded.constFind(Folded(key));
        if (asked == byFolded.cend())
            continue; // lists of several fields also find rows of other keys, which may have been read before
        const auto answer = answers.find(*asked);
        // An earlier row has already removed the answer; adding this one would present an
        // incomplete result as complete.
        if (answer == answers.end())
            continue;
        // If "abc" was asked for and a row "ABC" comes back, the whole answer is dropped and Find
        // treats the key as unknown.
        if (*asked == key && !row.IsDeleted())
            answer->Add(std::move(row));
        else
            answers.erase(answer); // the database knows better whether this is the row
    }
}

// Builds one list for each field. The keys (A,1) and (B,2) give "in (A,B)" and "in (1,2)", which
// also matches (A,2); ReadBlock discards such rows.
QString ReadAhead::GetListSql(const Question &question, const QList<QStringList> &keys, const PlaceFor &placeFor) const
{
    QStringList conditions;
    for (qsizetype field = 0; field < question.keyFields.size(); ++field) {
        QStringList different;
        for (const QStringList &key : keys)
            different << key[field];
        different.removeDuplicates();
        QStringList places;
        for (const QString &value : std::as_const(different))
            places << placeFor(value);
        conditions << m_database.GetSqlFieldName(question.keyFields[field]) + u" in ("_s + places.join(u',') + u')';
    }
    return u"select * from "_s + m_database.GetSqlTableName(question.table) + u" where "_s +
           conditions.join(u" and "_s);
}

// Makes each key a row of a small table, so that combinations nobody asked for do not match. Two
// keys of two fields give (values (:p0,:p1),(:p2,:p3)) k(k0,k1), joined on both columns.
QString ReadAhead::GetJoinSql(const Question &question, const QList<QStringList> &keys, const PlaceFor &placeFor) const
{
    QStringList rows, columns, conditions;
    for (const QStringList &key : keys) {
        QStringList places;
        for (const QString &value : key)
            places << placeFor(value);
        rows << u'(' + places.join(u',') + u')';
    }
    for (const QString &field : question.keyFields) {
        columns << u"k%1"_s.arg(columns.size());
        conditions << m_database.GetSqlFieldName(field) + u'=' + columns.constLast();
    }
    const QString table = m_database.GetSqlTableName(question.table);
    return u"select %1.* from (values %2) k(%3) join %1 on %4"_s.arg(table, rows.join(u','), columns.join(u','),
                                                                     conditions.join(u" and "_s));
}

void ReadAhead::ReadFor(const std::function<void()> &work)
{
    // Several runs are needed because a key can come from a record that an earlier run had to
    // fetch first. The limit also ends the loop for tables that Read skips, whose keys are noted
    // again in each run.
    constexpr int maxRuns = 5; // what is asked for then is asked one by one
    // Restores the flag even when work throws.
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
        // An empty list is an answer too and is returned as such. The pointer leads into the
        // stored answers, so it should not be kept across a further Read.
        if (const auto answer = answers->constFind(keyValues); answer != answers->cend())
            return &*answer;
    }
    if (!m_isNoting)
        return m_outer ? m_outer->Find(table, keyFields, keyValues) : nullptr;
    // The same key may be noted repeatedly; ReadBlock drops the repetitions.
    m_noted[question] << keyValues;
    return &none;
}
