/*
 * Turns operations on tables into SQL and runs it on the sessions that GetSession supplies. Names
 * of tables and fields cannot be parameters, so they are checked with CheckedName before they
 * enter the text, while values are encoded and passed for the "?" in the same order. Reads go
 * through Select, and OpenQuery keeps their rows under a handle in m_queries until CloseQuery.
 * Inserts go through Write, which enters the transaction level on the session only when something
 * is written, and RunWrite repeats them while another user is in the way. EndLevel closes the
 * levels again.
 */
#include "dbbackends/sql_backend.h"

#include "base/app_loop.h"
#include "base/java_bridge.h"
#include "base/number_date_text.h"
#include "base/shared_file.h"
#include "base/translation.h"
#include "config/config_facade.h"
#include "dbbackends/db_message_log.h"

#include <QRegularExpression>

namespace
{
QString JoinFieldNames(const TVakDbsDataBase &backEnd, const QStringList &fields)
{
    QStringList names;
    for (const QString &field : fields)
        names << backEnd.GetDbFieldName(CheckedName(field));
    return names.join(u',');
}

QString Placeholders(qsizetype count)
{
    return QStringList(count, u"?"_s).join(u',');
}

// Integer columns take nothing but numbers.
QString EncodeNumber(const QString &value)
{
    // Starts at 0, and whatever it holds afterwards is written back in digits, so the column gets
    // a number in any case. " 42 " becomes "42".
    qint32 number = 0;
    TryTextToInteger(value.trimmed(), number);
    return QString::number(number);
}
} // namespace

// Lets through letters of any script, digits and the underscore. "Größe_2" passes, while "a b",
// "a.b" and an empty name throw. The result is the argument itself, so it must not be kept longer
// than a temporary passed in.
const QString &CheckedName(const QString &name)
{
    const auto isNameChar = [](QChar ch) { return ch.isLetterOrNumber() || ch == u'_'; };
    if (name.isEmpty() || !std::all_of(name.begin(), name.end(), isNameChar))
        throw CVException(TranslateWideText(u"!!Ungültiger Name:"_s) + u' ' + name);
    return name;
}

// Values belong to fields by their position alone, so a different count would bind them to the
// wrong ones.
void CheckValueCount(const QStringList &fields, const QStringList &values, const QString &place)
{
    if (fields.size() != values.size())
        throw CVException(place + TranslateWideText(u"!!Anzahl der Feldwerte entspricht nicht der Anzahl Feldnamen"_s));
}

// For the fields A and B and "=" this gives " where (A = ?) and (B = ?)", so the values must come
// in the order of the fields. Without fields there is no condition, and the statement reaches
// every row of the table.
QString BuildWhereClause(const TVakDbsDataBase &backEnd, const QStringList &fields, const QString &sqlOperator)
{
    QStringList conditions;
    for (const QString &field : fields)
        conditions << u'(' + backEnd.GetDbFieldName(CheckedName(field)) + u' ' + sqlOperator + u" ?"_s +
                          backEnd.GetLikeEscapeClause(sqlOperator) + u')';
    return conditions.isEmpty() ? u" "_s : u" where "_s + conditions.join(u" and "_s);
}

QString GetOrderByClause(const TVakDbsDataBase &backEnd, const QStringList &fields)
{
    // The blank in front is needed, because callers append the clause directly to what comes
    // before.
    return fields.isEmpty() ? u" "_s : u" order by "_s + JoinFieldNames(backEnd, fields);
}

// Replaces ":name" by "?" and puts the values in the order of the marks. With k = 5, "a = :k and b
// = ':k' and c = :k" becomes "a = ? and b = ':k' and c = ?" with the values 5 and 5.
QString PlaceParameters(const QString &sql, const QStringList &names, QStringList &values)
{
    // Quoted text is matched first and as a whole, so a colon inside it does not begin a name.
    static const QRegularExpression textOrName(u"'[^']*'|\"[^\"]*\"|:(\\w+)"_s,
                                               QRegularExpression::UseUnicodePropertiesOption);
    QString placed;
    QStringList placedValues;
    qsizetype end = 0;
    for (auto it = textOrName.globalMatch(sql); it.hasNext();) {
        const auto match = it.next();
        const qsizetype index = match.hasCaptured(1) ? names.indexOf(match.captured(1)) : -1;
        // Quoted text and names that are not in the list stay in the SQL as they are. They are
        // copied along with the next piece, because end does not move.
        if (index < 0)
            continue;
        placed += sql.sliced(end, match.capturedStart() - end) + u'?';
        placedValues << values.value(index);
        end = match.capturedEnd();
    }
    // No match can end at 0, so nothing was replaced. The values then keep the order in which the
    // caller gave them.
    if (end == 0)
        return sql; // written with "?"
    values = placedValues;
    return placed + sql.sliced(end);
}

// Expects the name of the index in the first column, its field in the second, and the rows of one
// index next to each other. (I1, A), (I1, B), (I2, C) give "A,B" and "C". The rows are used up
// afterwards.
QStringList JoinIndexColumns(ResultSet &rows)
{
    QStringList indexes;
    QString index;
    for (; !rows.IsEof(); rows.Next()) {
        const QStringList &row = rows.Row();
        if (!indexes.isEmpty() && row[0] == index)
            indexes.last() += u',' + row[1];
        else
            indexes << row[1];
        index = row[0];
    }
    return indexes;
}

TVakDbsDataBaseSQL::~TVakDbsDataBaseSQL() = default;

void TVakDbsDataBaseSQL::ReadClock(SqlSession &session, const QString &sql)
{
    QDateTime time;
    try {
        // 23 characters reach from the year to the milliseconds, and further digits would not be
        // understood. The Z makes Qt read the text as UTC and not as local time.
        time = QDateTime::fromString(SelectValue(session, sql).left(23) + u'Z', Qt::ISODateWithMs); // with milliseconds
    } catch (const std::exception &e) {
        qWarning("The server does not tell its time: %s", qUtf8Printable(GetExceptionTextW(e)));
    }
    // Positive when the server is ahead of this computer. If its time could not be read, both
    // clocks are taken to agree.
    m_clockAhead = time.isValid() ? ToDateTime(time) - Now() : 0;
}

TMapStrToFieldInfo TVakDbsDataBaseSQL::ReadTableFieldInfos(const QString &table)
{
    TMapStrToFieldInfo infos;
    // A missing table gives an empty map here, where the select would throw.
    if (!TableExists(table))
        return infos;
    // The condition is never true, so no rows come, only the names and types of the columns.
    const auto rows = Select(table, u"select * from "_s + GetDbTableName(CheckedName(table)) + u" WHERE 1=2"_s);
    for (qsizetype i = 0; i < rows->Names().size(); ++i)
        infos.insert(rows->Names()[i], rows->GetColumns().infos[i]);
    return infos;
}

// The first statement creates the table with its primary key, the others create the remaining
// indexes, so they have to run in this order.
QStringList TVakDbsDataBaseSQL::GetCreateTableSql(const TVakDataBaseTable &table, QStringList *messages)
{
    CheckTable(table, messages);
    const QString name = GetDbTableName(CheckedName(table.name));
    const TVakDataBaseIndex *primary = table.GetPrimaryIndex();
    QStringList columns;
    for (const TVakDataBaseField &field : table.fields)
        columns << GetDbFieldName(CheckedName(field.GetName())) + u' ' + GetColumnType(table, field);
    if (primary)
        columns << u" primary key("_s + JoinFieldNames(*this, primary->Fields) + u')';
    QStringList statements = {u"create table "_s + GetNewTableName(table.name) + u" ("_s + columns.join(u',') + u')' +
                              GetTableOptions()};
    // The number in the name is the place of the index in the description, and the primary index
    // counts too. If that is number 0 of table T, the next one is called T1.
    for (int i = 0; i < table.IndexCount(); ++i) {
        const TVakDataBaseIndex &index = table.GetIndex(i);
        if (&index != primary)
            statements << (index.Unique ? u"create unique index "_s : u"create index "_s) + name + QString::number(i) +
                              u" on "_s + name + u" ("_s + JoinFieldNames(*this, index.Fields) + u')';
    }
    return statements;
}

QString TVakDbsDataBaseSQL::GetColumnType(const TVakDataBaseTable &table, const TVakDataBaseField &field) const
{
    const ColumnTypes types = GetColumnTypes(table, field);
    switch (field.GetFieldType()) {
    case dtMemo:
    case dtPicture:
    case dtEnumSet:
        return types.longText;
    case dtBlob:
        return types.blob;
    case dtBoolean:
        return types.boolean;
    case dtInteger:
        return types.integer;
    // Every field type without a case above is stored as text.
    default:
        return types.text;
    }
}

void TVakDbsDataBaseSQL::CreateTable(const TVakDataBaseTable &table, QStringList *messages)
{
    // Built before anything is dropped: if the description is refused with an exception, the old
    // table is still there.
    const QStringList statements = GetCreateTableSql(table, messages);
    ForgetFieldInfos();
    ++m_writes;
    SqlSession &session = GetSession(table.name, true);
    // An existing table is dropped together with its rows. Nothing here copies them into the new
    // one.
    if (TableExists(table.name))
        session.Execute(u"drop table "_s + GetNewTableName(table.name));
    for (const QString &sql : statements)
        session.Execute(sql);
}

QStringList TVakDbsDataBaseSQL::GetCreateTableScript(const TVakDataBaseTable &table, QStringList *messages)
{
    ReadSettings();
    QStringList lines;
    const QStringList statements = GetCreateTableSql(table, messages);
    // The script drops the table without asking whether it exists, unlike CreateTable.
    for (const QString &sql : QStringList(u"drop table "_s + GetNewTableName(table.name)) + statements)
        lines << QString() << sql + u';' << QString();
    return lines;
}

void TVakDbsDataBaseSQL::EndLevel(bool commit)
{
    // LeaveLevel gets the old level, but m_level is lowered before it runs. From 2 it is called
    // with 2 while m_level is 1 already, so the level counts as ended even if the commit throws.
    // At 0 nothing happens.
    if (m_level > 0)
        LeaveLevel(m_level--, commit);
}

// Calls write until it succeeds, fails for another reason, or RetryWhileLocked gives up. It can
// therefore run several times and must start from the beginning each time.
void TVakDbsDataBaseSQL::RunWrite(SqlSession &session, const std::function<void()> &write)
{
    const auto attempt = [&] {
        // Read anew for each attempt and before write, because write itself enters a level. At 0
        // nothing has been written in this transaction so far.
        const bool isFirst = session.GetLevel() == 0;
        try {
            write();
            return true;
        } catch (const ECVJNIException &e) {
            // Other errors go on to the caller. A transaction that the server has undone is begun
            // again, and after any other conflict the same write is simply tried once more.
            const Conflict conflict = FindConflict(e.ErrorCode);
            if (conflict == Conflict::None)
                throw;
            if (conflict == Conflict::Undone)
                BeginAgain(session, isFirst);
        }
        // Keeps the windows alive between the attempts. Other code of the program can run in here,
        // before the write is done.
        AppLoop::ProcessMessages();
        return false;
    };
    // A function and not a text, so the users who hold the lock are looked up at the time when the
    // message is needed.
    const auto message = [this] {
        const QStringList writers = FindWriters();
        return TranslateWideText(u"!!Die Datenbank wird von einem anderen Benutzer exklusiv gesperrt!"_s) + u"\r\n"_s +
               TranslateWideText(u"!!Es wird gewartet, bis die Sperre wieder aufgehoben wird."_s) +
               (writers.isEmpty()
                    ? QString()
                    : u"\r\n\r\n"_s + TranslateWideText(u"!!Von folgenden Benutzern wird die Datenbank gesperrt:"_s) +
                          u"\r\n"_s + writers.join(u"\r\n"_s));
    };
    if (!RetryWhileLocked(attempt, TranslateWideText(u"!!Datenbank ist belegt"_s), message))
        throw CVException(message());
}

// The server has undone the transaction. What came before in it must not be missing from what is stored.
void TVakDbsDataBaseSQL::BeginAgain(SqlSession &session, bool isFirstWrite)
{
    // Only this one write was lost, so after leaving the level the next attempt can do all of it
    // again.
    if (isFirstWrite) {
        session.LeaveLevel(1, false);
        return;
    }
    // Closing the session keeps later writes of the same transaction from being stored without the
    // earlier ones.
    session.Close();
    throw CVException(
        TranslateWideText(u"!!Ein anderer Benutzer hat zur selben Zeit dieselben Daten geändert. Was zuletzt geändert "
                          "wurde, ist nicht gespeichert."_s));
}

// Runs write in the current level, or in a level of its own if there are several rows, so that
// either all of them are stored or none.
void TVakDbsDataBaseSQL::Write(const QString &table, int rowCount,
                               const std::function<void(SqlSession &session)> &write)
{
    ++m_writes;
    SqlSession &session = GetSession(table, true);
    // One row needs no level of its own, as a single statement has nothing half done to take back.
    if (rowCount == 1) {
        RunWrite(session, [&] {
            session.EnterLevel(m_level);
            write(session);
        });
        return;
    }
    // Outside a transaction this is level 1. Inside level 1 it is 2, so a failure takes back these
    // rows and not what was written before them. m_level itself does not change.
    const int level = m_level + 1;
    RunWrite(session, [&] {
        // Stands inside the repeated part, because the level was left after a failed attempt and
        // has to be entered again.
        session.EnterLevel(level);
        try {
            write(session);
        } catch (...) {
            // A failure to undo is only logged. The first exception has to reach RunWrite, which
            // decides by its error code whether to try again.
            try {
                session.LeaveLevel(level, false);
            } catch (const std::exception &e) {
                qWarning("Rows could not be taken back: %s", qUtf8Printable(GetExceptionTextW(e)));
            }
            throw;
        }
    });
    // Outside RunWrite on purpose of order: the rows are complete by now, and a commit that fails
    // is reported to the caller instead of writing the rows a second time.
    session.LeaveLevel(level, true);
}

void TVakDbsDataBaseSQL::InsertRecords(const QString &table, std::span<const TVakRecord> records)
{
    if (records.empty())
        return;
    const auto description = GetConfig().GetDataBaseDescription();
    const TVakDataBaseTable *described = description->FindTable(table);
    Write(table, int(records.size()), [&](SqlSession &session) {
        // Neighbouring records with the same field names share one statement. Names (A, B), (A,
        // B), (A) give two statements, with two rows and one. The counter lives inside the
        // function, so a repeated attempt starts with the first record again.
        for (size_t first = 0; first < records.size();) {
            const QStringList &names = records[first].Names();
            // A row that was read has no blobs, only a text in their place.
            QStringList written;
            std::vector<std::pair<qsizetype, bool>> columns; // the place of the value, and whether it is a number
            for (qsizetype i = 0; i < names.size(); ++i) {
                const TVakDataBaseField *field = described ? described->FindField(names[i]) : nullptr;
                if (field && field->GetFieldType() == dtBlob)
                    continue;
                written << names[i];
                // The place in the record is kept, because written gets shorter than names as soon
                // as a blob is left out.
                columns.emplace_back(i, field && field->IsInteger());
            }

            std::vector<QStringList> rows;
            rows.reserve(records.size() - first);
            // Moves the counter of the outer loop. The first record always matches its own names,
            // so each round takes at least one and the outer loop ends.
            for (; first < records.size() && records[first].Names() == names; ++first) {
                const QStringList &values = records[first].Values();
                QStringList &row = rows.emplace_back();
                row.reserve(written.size());
                for (const auto &[index, isNumber] : columns)
                    row << (isNumber ? EncodeNumber(values[index]) : EncodeStringValue(values[index]));
            }
            session.Update(u"insert into "_s + GetDbTableName(CheckedName(table)) + u" ("_s +
                               JoinFieldNames(*this, written) + u") values ("_s + Placeholders(written.size()) + u')',
                           rows);
        }
    });
}

// Encodes the values of key fields for a condition. It throws for a field that the description
// lacks and for a memo, which cannot be compared here, so a wrong key stops the operation before
// any SQL runs.
QStringList TVakDbsDataBaseSQL::EncodeValues(const QString &table, const QStringList &fields, const QStringList &values,
                                             bool like)
{
    CheckValueCount(fields, values); // fewer conditions would reach more rows
    const auto description = GetConfig().GetDataBaseDescription();
    QStringList encoded;
    for (qsizetype i = 0; i < fields.size(); ++i) {
        const TVakDataBaseField *field = description->FindField(table, fields[i]);
        if (!field)
            throw CVException(u"Feld für AddFeldWerteToDataSet nicht definiert. Feld: "_s + table + u'.' + fields[i]);
        if (field->GetFieldType() == dtMemo)
            throw CVException(u"Memo für AddFeldWerteToDataSet nicht erlaubt"_s);
        encoded << (like ? EncodeLikeValue(values[i]) : EncodeStringValue(values[i]));
    }
    return encoded;
}

void TVakDbsDataBaseSQL::UpdateRecord(const QString &table, const QStringList &keyFields, const QStringList &keyValues,
                                      const TVakRecord &record, bool like)
{
    // Without a field there would be nothing between "set" and "where".
    if (record.FieldCount() == 0)
        return;
    const auto description = GetConfig().GetDataBaseDescription();
    QStringList assignments;
    QStringList values;
    for (int i = 0; i < record.FieldCount(); ++i) {
        const TVakField field = record.GetField(i);
        assignments << GetDbFieldName(CheckedName(field.GetName())) + u" = ?"_s;
        values << (description->IsIntegerField(table, field.GetName()) ? EncodeNumber(field.GetAsString())
                                                                       : EncodeStringValue(field.GetAsString()));
    }
    const QStringList keys = EncodeValues(table, keyFields, keyValues, like);
    const QString where = BuildWhereClause(*this, keyFields, like ? u"like"_s : u"="_s);
    // The keys go last, as their "?" stand behind those of the assignments: "set A = ?, B = ?
    // where (ID = ?)" takes a, b, id.
    values += keys;
    const QString sql = u"update "_s + GetDbTableName(CheckedName(table)) + u" set "_s + assignments.join(u',') + where;
    // ChangeRows gets the condition with the keys alone, since the values of the assignments have
    // no "?" in it.
    ChangeRows(table, where, {&keys, 1}, [&](SqlSession &session) { session.Update(sql, {&values, 1}); });
}

void TVakDbsDataBaseSQL::DeleteRecords(const QString &table, const QStringList &keyFields,
                                       const QList<QStringList> &keys, bool like)
{
    if (keys.isEmpty())
        return;
    // One statement serves all keys, with one row of values for each. All are encoded first, so a
    // bad key throws before anything is deleted.
    std::vector<QStringList> rows;
    for (const QStringList &key : keys)
        rows.push_back(EncodeValues(table, keyFields, key, like));
    const QString where = BuildWhereClause(*this, keyFields, like ? u"like"_s : u"="_s);
    const QString sql = u"delete from "_s + GetDbTableName(CheckedName(table)) + where;
    ChangeRows(table, where, rows, [&](SqlSession &session) { session.Update(sql, rows); });
}

void TVakDbsDataBaseSQL::DeleteAllRecords(const QString &table)
{
    const QString sql = u"delete from "_s + GetDbTableName(CheckedName(table)) + GetConditionForAll(table);
    // One row without values, where DeleteRecords has a row for each key: the statement takes no
    // parameters.
    const QStringList noValues;
    ChangeRows(table, {}, {&noValues, 1}, [&](SqlSession &session) { session.Update(sql, {&noValues, 1}); });
}

void TVakDbsDataBaseSQL::WriteBlob(const QString &table, const QStringList &keyFields, const QStringList &keyValues,
                                   const QString &blobField, const QByteArray &blob)
{
    const QStringList values = EncodeValues(table, keyFields, keyValues, false);
    const QString where = BuildWhereClause(*this, keyFields, u"="_s);
    // An empty blob is stored as Null and has no "?". The pointer below must follow the same test,
    // or the number of parameters would not fit the text.
    const QString sql = u"update "_s + GetDbTableName(CheckedName(table)) + u" set "_s +
                        GetDbFieldName(CheckedName(blobField)) + (blob.isEmpty() ? u" = Null"_s : u" = ?"_s) + where;
    ChangeRows(table, where, {&values, 1}, [&](SqlSession &session) {
        session.Update(sql, {&values, 1}, blob.isEmpty() ? nullptr : &blob);
    });
}

QString TVakDbsDataBaseSQL::GetSelectSql(const QString &columns, const QString &rest, int maxRows) const
{
    // A maxRows of 0 or less means no limit. With 5 the text begins "select top 5 ". rest has to
    // begin with the table.
    return (maxRows > 0 ? u"select top %1 "_s.arg(maxRows) : u"select "_s) + columns + u" from "_s + rest;
}

bool TVakDbsDataBaseSQL::RecordExists(const QString &table, const QStringList &keyFields, const QStringList &keyValues)
{
    // A constant and at most one row are enough, as only the end of the rows is looked at.
    const QString sql =
        GetSelectSql(u"1"_s, GetDbTableName(CheckedName(table)) + BuildWhereClause(*this, keyFields, u"="_s), 1);
    return !Select(table, sql, EncodeValues(table, keyFields, keyValues, false))->IsEof();
}

int TVakDbsDataBaseSQL::CountRecords(const QString &table, const QStringList &keyFields, const QStringList &keyValues)
{
    const QString sql =
        u"select count(*) from "_s + GetDbTableName(CheckedName(table)) + BuildWhereClause(*this, keyFields, u"="_s);
    // A count without grouping gives exactly one row even when nothing matches, so the first value
    // is there.
    return Select(table, sql, EncodeValues(table, keyFields, keyValues, false))->Row().constFirst().toInt();
}

// An empty table means SQL that came from outside this class: its session is found from the text,
// and AdaptSql goes over it. SQL with a table was built for this database already and is passed
// unchanged.
std::unique_ptr<ResultSet> TVakDbsDataBaseSQL::Select(const QString &table, const QString &sql,
                                                      const QStringList &values, const SqlSession **used)
{
    for (;;) {
        try {
            // Fetched again in each round, because after IsReplaced the statement may need another
            // session. used therefore names the one that delivered the rows.
            SqlSession &session = table.isEmpty() ? GetSessionForSql(sql) : GetSession(table, false);
            if (used)
                *used = &session;
            return session.Select(table.isEmpty() ? AdaptSql(sql) : sql, values);
        } catch (const CVException &) {
            if (!IsReplaced())
                throw;
        }
    }
}

DbQuery TVakDbsDataBaseSQL::OpenQuery(const QString &table, const QString &sql, const QStringList &values)
{
    // A handle of a back end that is gone must not fit a query of the next.
    static DbQuery lastHandle = 0;
    const SqlSession *session = nullptr;
    auto rows = Select(table, sql, values, &session);
    // The address of the session is kept to find its queries when it closes. The handle is counted
    // up only after Select succeeded, so the first one is 1.
    m_queries.push_back({++lastHandle, table, session, std::move(rows)});
    return lastHandle;
}

DbQuery TVakDbsDataBaseSQL::OpenSelect(const QString &table, const QStringList &keyFields, const QStringList &keyValues,
                                       const QStringList &orderFields, int maxRows, bool like)
{
    const QStringList values = EncodeValues(table, keyFields, keyValues, like);
    const QString rest = GetDbTableName(CheckedName(table)) +
                         BuildWhereClause(*this, keyFields, like ? u"like"_s : u"="_s) +
                         GetOrderByClause(*this, orderFields);
    // GetAllColumns may put a text in the place of blobs. Whoever needs their contents uses
    // OpenWithBlobs, which selects "*".
    const QString sql = GetSelectSql(GetAllColumns(table), rest, maxRows);
    return OpenQuery(table, sql, values);
}

DbQuery TVakDbsDataBaseSQL::OpenWithBlobs(const QString &table, const QStringList &keyFields,
                                          const QStringList &keyValues)
{
    const QString sql =
        u"select * from "_s + GetDbTableName(CheckedName(table)) + BuildWhereClause(*this, keyFields, u"="_s);
    return OpenQuery(table, sql, EncodeValues(table, keyFields, keyValues, false));
}

// Selects the rows between two keys, both included, comparing field by field as in a sorted list.
// An empty list leaves that side open.
DbQuery TVakDbsDataBaseSQL::OpenFromTo(const QString &table, const QStringList &keyFields,
                                       const QStringList &fromValues, const QStringList &toValues,
                                       const QStringList &orderFields, int maxRows)
{
    const auto description = GetConfig().GetDataBaseDescription();
    const qsizetype count = keyFields.size();
    QStringList names;
    QList<bool> isNumber;
    for (const QString &field : keyFields) {
        names << GetDbFieldName(CheckedName(field));
        isNumber << description->IsIntegerField(table, field);
    }
    for (const QStringList &bounds : {fromValues, toValues}) {
        if (!bounds.isEmpty())
            CheckValueCount(keyFields, bounds);
    }

    QStringList values;
    // Adds the value at the moment when its "?" is written. It must be called once for each "?"
    // and in the order of the text, or the values would shift.
    const auto compare = [&](qsizetype field, const QString &sqlOperator, const QStringList &bounds) {
        values << (isNumber[field] ? EncodeNumber(bounds[field]) : EncodeStringValue(bounds[field]));
        return names[field] + u' ' + sqlOperator + u" ?"_s;
    };
    // Fields that both bounds fix are compared for equality, which an index serves best. Then, for (b, c) from (5, 0):
    // b >= 5 and not (b = 5 and c < 0).
    QStringList conditions;
    // Counts the leading fields that are equal in both bounds. From (1, 5) to (1, 9) gives a = 1
    // and b >= 5 and b <= 9.
    qsizetype first = 0;
    if (!fromValues.isEmpty() && !toValues.isEmpty()) {
        for (; first < count && fromValues[first] == toValues[first]; ++first)
            conditions << compare(first, u"="_s, fromValues);
    }
    const auto addBound = [&](const QStringList &bounds, const QString &inside, const QString &outside) {
        // If all fields are equal, the conditions above already say everything, and compare would
        // reach past the last field.
        if (bounds.isEmpty() || first == count)
            return;
        conditions << compare(first, inside, bounds);
        // Each round shuts out rows that equal the bound up to a field and lie outside in that
        // one. From (1, 2, 3): a >= 1, not (a = 1 and b < 2), not (a = 1 and b = 2 and c < 3). So
        // (1, 2, 1) falls out, while (2, 0, 0) stays.
        for (qsizetype last = first + 1; last < count; ++last) {
            QStringList terms;
            for (qsizetype i = first; i < last; ++i)
                terms << compare(i, u"="_s, bounds);
            terms << compare(last, outside, bounds);
            conditions << u"not ("_s + terms.join(u" and "_s) + u')';
        }
    };
    addBound(fromValues, u">="_s, u"<"_s);
    addBound(toValues, u"<="_s, u">"_s);

    const QString rest = GetDbTableName(CheckedName(table)) +
                         (conditions.isEmpty() ? QString() : u" where "_s + conditions.join(u" and "_s)) +
                         GetOrderByClause(*this, orderFields);
    const QString sql = GetSelectSql(GetAllColumns(table), rest, maxRows);
    return OpenQuery(table, sql, values);
}

DbQuery TVakDbsDataBaseSQL::OpenSql(const QString &sql, const QStringList &values, const QString &logText)
{
    // The log shows logText in place of the SQL when there is one. A statement that fails is
    // logged as well, before its exception goes on.
    const QString &shown = logText.isEmpty() ? sql : logText;
    QElapsedTimer timer;
    timer.start();
    try {
        const DbQuery query = OpenQuery({}, sql, values);
        LogDbQuery(shown, timer.elapsed(), !GetResult(query).IsEof());
        return query;
    } catch (const std::exception &) {
        LogDbMessage(shown, timer.elapsed(), {});
        throw;
    }
}

void TVakDbsDataBaseSQL::CheckRows(DbQuery query, const TSqlSelect &select)
{
    std::unique_ptr<ResultSet> &rows = FindQuery(query).rows;
    // The old rows move into the new object, which takes their place under the same handle. select
    // is copied, as the test runs long after this call, and the back end must live as long as the
    // rows.
    rows = std::make_unique<CheckedRows>(std::move(rows), [this, select](const ResultSet &row) {
        QStringList values = row.Row();
        // The condition is meant for the text as people see it, so the stored form is decoded
        // before the comparison.
        for (QString &value : values)
            value = DecodeStringValue(value);
        return RowMatchesSelectCondition(select, row.Names(), values);
    });
}

// Throws for a handle that is closed or was not given out. Do not hold the reference across
// OpenQuery or CloseQuery, which change the list.
TVakDbsDataBaseSQL::Query &TVakDbsDataBaseSQL::FindQuery(DbQuery query)
{
    for (Query &candidate : m_queries) {
        if (candidate.handle == query)
            return candidate;
    }
    throw CVException(u"Unknown query %1"_s.arg(query));
}

void TVakDbsDataBaseSQL::CloseQuery(DbQuery query)
{
    // An unknown handle is passed over here, so closing a query twice does nothing the second
    // time.
    std::erase_if(m_queries, [query](const Query &candidate) { return candidate.handle == query; });
}

ResultSet &TVakDbsDataBaseSQL::GetResult(DbQuery query)
{
    return *FindQuery(query).rows;
}

const QString &TVakDbsDataBaseSQL::GetAbfrageTableName(DbQuery query)
{
    return FindQuery(query).table;
}

QString TVakDbsDataBaseSQL::GetFieldText(DbQuery query, int column)
{
    // A column outside the row gives an empty text instead of an error.
    return DecodeStringValue(GetResult(query).Row().value(column));
}

void TVakDbsDataBaseSQL::ReadRecord(DbQuery query, TVakRecord &record)
{
    const ResultSet &rows = GetResult(query);
    // The short way copies the row without DecodeStringValue. If that function learns to decode
    // something else, this condition has to know of it too, or GetFieldText and ReadRecord would
    // give different texts.
    if (m_persistStringType != pstUTF8String && !m_blanksForEmpty) {
        record.SetFields(rows.Names(), rows.Row());
        return;
    }
    QStringList values = rows.Row();
    for (QString &value : values)
        value = DecodeStringValue(value);
    record.SetFields(rows.Names(), values);
}

void TVakDbsDataBaseSQL::DetachQueries(const SqlSession &session)
{
    for (Query &query : m_queries) {
        if (query.session != &session)
            continue;
        // Cleared before Detach, so the query no longer belongs to the session even if that fails,
        // and a later session at the same address is not taken for it.
        query.session = nullptr;
        try {
            // A failure is only logged, so that the remaining queries are detached as well and the
            // session can be closed.
            query.rows->Detach();
        } catch (const std::exception &e) { // its connection is gone; whoever reads on learns of it
            qWarning("The rest of a query is lost: %s", qUtf8Printable(GetExceptionTextW(e)));
        }
    }
}

// Detached queries have no session any more and do not count, even if their rows are still being
// read.
bool TVakDbsDataBaseSQL::HasOpenQueries(const SqlSession &session) const
{
    return std::any_of(m_queries.begin(), m_queries.end(),
                       [&](const Query &query) { return query.session == &session; });
}
