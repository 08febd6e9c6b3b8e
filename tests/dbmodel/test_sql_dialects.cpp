/*
 * Checks how select statements are rendered for different databases. A TSqlSelect describes the
 * query, and a statement object made for the database type turns it into text and collects the
 * parameters, using callbacks that map names and encode values. Some tests compare the text
 * itself. The last one collects many statements in a script, lets H2 run it in one go and compares
 * the rows found, so it needs Java and the H2 library on the machine.
 */
#include "db/model/database_types.h"

#include "base/wide_text.h"

namespace
{
// The column K_NAME compares without regard to case.
class FieldInfo : public IVakDbsFieldInfo
{
public:
    // Fields of other tables are reported as unknown by the result. The type and the length are
    // left as the caller set them.
    bool GetFieldInfo(const QString &table, const QString &field, quint8 &, int &, bool &caseInsensitive, bool) override
    {
        caseInsensitive = field == "K_NAME"_L1;
        return table == "KATALOG"_L1;
    }
};

// As the database layer does it: names in lower case, wildcards of SQL escaped.
std::unique_ptr<TVakSqlStatement> NewStatement(const QString &databaseType, bool unicode = false)
{
    // The lookup returns a factory, which is empty for an unknown name, so the type must be
    // spelled exactly. The callbacks have to be set before a statement is built.
    auto statement = GetSqlStatementClass(databaseType, unicode)();
    statement->OnMapFieldName = statement->OnMapTableName = [](const QString &name) { return name.toLower(); };
    statement->OnEncodeValue = [](const QString &value) { return value; };
    statement->OnEncodeLikeValue = [](QString value) {
        // The exclamation mark must be escaped first, or the marks added for % and _ would be
        // doubled. Only then do * and ? become wildcards, so they stay unescaped: a_* turns into
        // a!_%.
        for (const QChar ch : u"!%_"_s)
            value.replace(ch, u'!' + QString(ch));
        return value.replace(u'*', u'%').replace(u'?', u'_');
    };
    statement->OnGetLikeSuffix = [](const QString &) { return u"escape '!'"_s; };
    return statement;
}

TSqlSelect SelectOfPositions()
{
    TSqlSelect select;
    select.fields.AddField(u"KATALOG"_s, u"K_POS"_s);
    select.SetMainTable(u"KATALOG"_s);
    return select;
}

// The two flags say that this is no sub-select and whether values become parameters or stand in
// the text.
QString Build(TVakSqlStatement &statement, const TSqlSelect &select, bool useParameters = true)
{
    FieldInfo info;
    return statement.BuildSelectSql(info, {}, select, false, useParameters);
}
} // namespace

TEST(SqlDialects, WriteTheLimitInTheirOwnWay)
{
    TSqlSelect select = SelectOfPositions();
    select.where.AddValueCompare(u"and"_s, u"KATALOG"_s, u"K_VARI"_s, u"="_s, u"X"_s);
    select.orderBy.AddOrderField(u"KATALOG"_s, u"K_POS"_s, omAscending);
    select.Limit = 10;
    // This middle part is common to the dialects. The comparison is exact, so the double blanks
    // count as well.
    const QString from = u"katalog.k_pos  from  katalog  where    (katalog.k_vari = "_s;
    const struct {
        QString databaseType;
        QString expected;
    } cases[] = {
        {u"ADSTABLE"_s, u"select  "_s + from + u":p_0 )  order by  katalog.k_pos asc"_s},
        {u"ADOMSSQL"_s, u"select   top 10 "_s + from + u"? )  order by  katalog.k_pos asc"_s},
        {u"OracleNative"_s, u"select  "_s + from + u":p_0 )  and (rownum<11) order by  katalog.k_pos asc"_s},
        {u"H2Database"_s, u"select  "_s + from + u"? )  order by  katalog.k_pos asc limit 10"_s},
        {u"MySQLNative"_s, u"select  "_s + from + u":p_0 )  order by  katalog.k_pos asc limit 10"_s},
    };
    for (const auto &test : cases) {
        const auto statement = NewStatement(test.databaseType);
        EXPECT_EQ(Build(*statement, select), test.expected);
        QStringList names, values;
        statement->GetParameters(names, values);
        EXPECT_EQ(values, QStringList(u"X"_s));
        // Dialects with positional parameters report a question mark as the name, the others p_0.
        EXPECT_EQ(names, QStringList(test.expected.contains(u'?') ? u"?"_s : u"p_0"_s));
        EXPECT_THROW(statement->GetParameterName(1), CVException);
    }
    EXPECT_FALSE(GetSqlStatementClass(u"h2database"_s));

    // The limit of Oracle must hold for both sides of an "or".
    select.where.AddValueCompare(u"or"_s, u"KATALOG"_s, u"K_VARI"_s, u"="_s, u"Y"_s);
    // Since and binds more tightly than or, the limit would apply only to the comparison with Y
    // without the outer brackets.
    EXPECT_TRUE(Build(*NewStatement(u"OracleNative"_s), select).contains(u":p_1 ) ) and (rownum<11)"_s));
}

TEST(SqlDialects, FindTextBeyondAsciiIn8BitDatabases)
{
    // With upper, the ü becomes a wildcard and the comparison a like, so M%LLER may find more rows
    // than asked for but does not miss Müller. Without a function, equality keeps the value as it
    // is. A value in quotes turns like into an exact comparison, and the quotes are dropped.
    const struct {
        QString function;
        QString operatorText;
        QString value;
        QString sql;
        QString parameter;
    } cases[] = {
        {u"upper"_s, u"="_s, u"Müller"_s, u"upper(k.f) like :p_0"_s, u"M%LLER"_s},
        {{}, u"="_s, u"Müller"_s, u"k.f = :p_0"_s, u"Müller"_s},
        {{}, u"like"_s, u"a_ÄÖ*"_s, u"k.f like :p_0"_s, u"a%%"_s},
        {{}, u"like"_s, u"'Müller'"_s, u"k.f = :p_0"_s, u"Müller"_s},
    };
    for (const auto &test : cases) {
        TSqlSelect select;
        // The function is given for both sides, but for the value it is already applied in the
        // parameter text and does not appear in the statement.
        select.where.AddFunctionCompare({}, test.function, u"K"_s, u"F"_s, test.operatorText, test.function,
                                        test.value);
        const auto statement = NewStatement(u"MySQLNative"_s);
        const QString sql = Build(*statement, select);
        EXPECT_TRUE(sql.contains(test.sql)) << sql.toStdString();
        EXPECT_EQ(statement->GetParameterValue(0), test.parameter);
    }
}

// What H2 itself finds with the rendered statements. The values stand in the text here, as in the log.
TEST(SqlDialects, RunOnH2)
{
    const QString K = u"KATALOG"_s;
    QStringList script = {
        u"create table katalog(k_pos varchar(10), k_name varchar_ignorecase(20), k_vari varchar(20))"_s,
        u"create table mat(m_nr varchar(10), m_text varchar(20))"_s,
        u"insert into katalog values ('1','Abc','a_c'),('2','ABC','abc'),('3','O''Neil','100%'),('4','','')"_s,
        u"insert into mat values ('1','Welle'),('3','Rad')"_s};
    QStringList expected;
    // Queues one statement together with the positions it should find. The size of the expected
    // list numbers the case, so the script and the list must grow together.
    const auto add = [&](const TSqlSelect &select, const QString &positions) {
        const auto statement = NewStatement(u"H2Database"_s);
        statement->SetLineBreaks(true);
        // The label ends in a colon and the expected line in a line break, so case1 is not
        // mistaken for case10, nor the result 1 for 1 2.
        const QString name = u"case%1:"_s.arg(expected.size());
        // The positions are sorted inside the aggregate, so the row order of the query does not
        // show. Without coalesce, an empty result would make the whole line null and lose its
        // label.
        script.append(
            u"select '%1' || coalesce(listagg(k_pos, ' ') within group (order by k_pos), '') from ("_s.arg(name) +
            Build(*statement, select, false) + u')');
        expected.append(name + positions + u'\n');
    };

    // The column K_NAME ignores case in H2 itself, so the rendered statement has to enforce it:
    // Abc must find row 1 and not row 2. Quotes around a value mean exactly this text, so a pair
    // of quotes finds the empty value in row 4.
    const struct {
        QString function;
        QString field;
        QString operatorText;
        QString value;
        bool negated;
        QString positions;
    } comparisons[] = {
        {{}, u"K_NAME"_s, u"="_s, u"Abc"_s, false, u"1"_s}, // the letter case matters unless upper is asked for
        {u"upper"_s, u"K_NAME"_s, u"="_s, u"abC"_s, false, u"1 2"_s},
        {{}, u"K_NAME"_s, u"like"_s, u"A*c"_s, false, u"1"_s},
        {{}, u"K_NAME"_s, u"like"_s, u"'ABC'"_s, false, u"2"_s},
        {{}, u"K_NAME"_s, u"like"_s, u"A*c"_s, true, u"2 3 4"_s},
        {u"upper"_s, u"K_NAME"_s, u"like"_s, u"o'n*"_s, false, u"3"_s},
        {{}, u"K_VARI"_s, u"="_s, u"''"_s, false, u"4"_s},
        {{}, u"K_VARI"_s, u"like"_s, u"a_*"_s, false, u"1"_s}, // "_" and "%" are no wildcards
        {{}, u"K_VARI"_s, u"like"_s, u"a%"_s, true, u"1 2 3 4"_s},
        {u"upper"_s, u"K_VARI"_s, u"like"_s, u"a?c"_s, false, u"1 2"_s},
        {{}, u"K_VARI"_s, u"<>"_s, u"abc"_s, false, u"1 3 4"_s},
    };
    for (const auto &test : comparisons) {
        TSqlSimpleCondition condition;
        condition.SetFunctionCompare(test.function, K, test.field, test.operatorText, test.function, test.value);
        condition.negation = test.negated ? u"not"_s : QString();
        TSqlSelect select = SelectOfPositions();
        select.where.AddSimpleCondition({}, condition);
        add(select, test.positions);
    }

    TSqlSelect ordered = SelectOfPositions();
    ordered.Distinct = true;
    ordered.orderBy.AddOrderField(K, u"K_POS"_s, omDescending);
    // Descending order with a limit of 2 picks the rows 4 and 3, which the aggregate then lists as
    // 3 4. In ascending order the rows would be 1 and 2.
    ordered.Limit = 2;
    add(ordered, u"3 4"_s);

    TSqlCondition sameNumber;
    sameNumber.AddFieldCompare({}, K, u"K_POS"_s, u"="_s, u"M"_s, u"M_NR"_s);
    TSqlSelect joined = SelectOfPositions();
    TSqlJoin join;
    join.SetJoin(TSqlJoin::LeftOuter, K, u"MAT"_s, u"M"_s, sameNumber);
    joined.joins.Add(join);
    // Rows without a partner have null in the joined columns. The table mat holds 1 and 3, so 2
    // and 4 remain.
    joined.where.AddIsNull({}, u"M"_s, u"M_NR"_s);
    add(joined, u"2 4"_s);

    // A sub-select takes its parameters from the statement around it.
    TSqlSelect parts;
    parts.fields.AddField(u"MAT"_s, u"M_NR"_s);
    parts.SetMainTable(u"MAT"_s);
    // The comparison refers to the table of the outer statement, which ties the sub-select to the
    // current row.
    parts.where.AddFieldCompare({}, u"MAT"_s, u"M_NR"_s, u"="_s, K, u"K_POS"_s);
    parts.where.AddValueCompare(u"and"_s, u"MAT"_s, u"M_TEXT"_s, u"="_s, u"Rad"_s);
    const auto inner = NewStatement(u"H2Database"_s);
    FieldInfo info;
    const QString subSelect = inner->BuildSelectSql(info, {}, parts, true, true);
    QStringList names, values;
    inner->GetParameters(names, values);
    TSqlCondition exists;
    // The values must be passed in the order in which the sub-select collected them, as its
    // placeholders carry no names.
    exists.AddExists({}, subSelect, values);
    exists.ToggleNot();
    TSqlSelect unused = SelectOfPositions();
    unused.where.AddValueCompare({}, K, u"K_POS"_s, u"<>"_s, u"1"_s);
    unused.where.AddCondition(u"and"_s, exists);
    // The first condition drops row 1 and the negated sub-select drops row 3, whose text is Rad.
    add(unused, u"2 4"_s);
    const auto oracle = NewStatement(u"OracleNative"_s);
    const QString sql = Build(*oracle, unused);
    // The outer value comes first and takes p_0, so the placeholder from the H2 sub-select must be
    // renamed to p_1 here.
    EXPECT_TRUE(sql.contains(u"katalog.k_pos <> :p_0"_s) && sql.contains(u"mat.m_text = :p_1"_s)) << sql.toStdString();
    EXPECT_EQ(oracle->GetParameterValue(1), u"Rad"_s);

    // The database exists only in memory and ends with its connection, so tables, rows and queries
    // go through a single call, joined by semicolons.
    QProcess h2;
    h2.start(u"java"_s, {u"-XX:-UsePerfData"_s,
                         u"-cp"_s,
                         u"/usr/share/java/h2.jar"_s,
                         u"org.h2.tools.Shell"_s,
                         u"-url"_s,
                         u"jdbc:h2:mem:test"_s,
                         u"-user"_s,
                         u"sa"_s,
                         u"-password"_s,
                         {},
                         u"-sql"_s,
                         script.join(u';')});
    // This also fails if the process could not start or needs more than a minute. There would be
    // no output to compare, so the test stops here.
    ASSERT_TRUE(h2.waitForFinished(60000));
    const QString output = QString::fromUtf8(h2.readAllStandardOutput());
    // The shell prints headings and other lines too, so each expected line is searched for in the
    // whole output.
    for (const QString &line : expected)
        EXPECT_TRUE(output.contains(line)) << line.toStdString() << output.toStdString();
    EXPECT_EQ(QString::fromUtf8(h2.readAllStandardError()), QString());
}
