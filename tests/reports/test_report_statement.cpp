#include "reports/report_statement.h"

#include "base/exceptions.h"

namespace
{
// The values are those of the parameters A, B and so on.
QString MakeText(const QString &sql, const QStringList &values)
{
    TMapStrToStr parameters;
    for (qsizetype i = 0; i < values.size(); ++i)
        parameters.SetValue(QString(QChar(u'A' + int(i))), values[i]);
    try {
        const ReportStatement statement = MakeReportStatement(sql, parameters);
        return (QStringList(statement.sql) + statement.values).join(u'|');
    } catch (const CVException &) {
        return u"refused"_s;
    }
}
} // namespace

TEST(ReportStatement, FindsItsParameters)
{
    const std::pair<QString, QStringList> cases[] = {
        {u"select 1 from MAT where M_MATNR='#Nummer#' AND M_VER='#Version#'"_s, {u"Nummer"_s, u"Version"_s}},
        {u"select '#b#', '#a#', '#b#'"_s, {u"a"_s, u"b"_s}},
        {u"select '#a#b#c#'"_s, {u"a"_s, u"c"_s}},
        {u"select '#'"_s, {}},
    };
    for (const auto &[sql, names] : cases)
        EXPECT_EQ(FindReportParameters(sql).Keys(), names) << qPrintable(sql);
}

TEST(ReportStatement, KeepsValuesApartFromTheQuestion)
{
    const struct {
        QString sql;
        QStringList values;
        QString text;
    } cases[] = {
        {u"select 1 where x='#A#' or y='#A#'"_s,
         {u"a' or '1'='1"_s},
         u"select 1 where x=? or y=?|a' or '1'='1|a' or '1'='1"_s},
        {u"select 1 where x like '%#A#''#B#_'"_s, {u"#B#"_s, u"2"_s}, u"select 1 where x like ?|%#B#'2_"_s},
        {u"select 'it''s -- no comment; #'"_s, {}, u"select 'it''s -- no comment; #'"_s},
        {u"select 1 where x in (#A#)"_s, {u"1, -2,K_VER"_s}, u"select 1 where x in (1, -2,K_VER)"_s},
        {u"select 1-#A# from T#B#"_s, {u"-2"_s, {}}, u"select 1- -2 from T"_s},
        {u"select 1 where x=#A#"_s, {u"1 or 1=1"_s}, u"refused"_s},
        {u"select 1 where x=#A#"_s, {u"1;delete"_s}, u"refused"_s},
        {u"select \"#A#\""_s, {u"a\" from MAT --"_s}, u"refused"_s},
        {u"#A# from MAT"_s, {u"delete"_s}, u"refused"_s},
        {u"select 1 /* #A# */ from MAT -- #A#\nwhere 1=1;"_s, {u"*/ \n;"_s}, u"select 1   from MAT  where 1=1"_s},
        {u"select 'open #A#"_s, {u"'"_s}, u"refused"_s},
        {u"select '\\' or ' into outfile'"_s, {}, u"select ? or ' into outfile'|\\"_s}, // the backslash hides no quote
    };
    for (const auto &[sql, values, text] : cases)
        EXPECT_EQ(MakeText(sql, values), text) << qPrintable(sql);
}

TEST(ReportStatement, IsASingleQuestion)
{
    for (const QString &sql :
         {u"select 1; delete from MAT"_s, u"select 1;'x'"_s, u"delete from MAT"_s, u"/**/update MAT set M_VER=''"_s,
          u"with x as (select 1) delete from MAT"_s, u"select * INTO x from MAT"_s, u"call 1"_s, u"selected"_s,
          u"select * from old table(delete from MAT)"_s, u"select 1 drop table MAT"_s,
          u"select load_file('/etc/passwd')"_s, u"select \"\\\", \" into outfile 'x' -- \""_s,
          u"select 1 # '\n into outfile \"x\" -- '"_s, u""_s})
        EXPECT_EQ(MakeText(sql, {}), u"refused"_s) << qPrintable(sql);
    for (const QString &sql : {u" SELECT M_DELETED, 'delete' as \"update\" from MAT;\n-- done"_s,
                               u"with x as (select 1) select * from x"_s, u"(select 1) union (select 2)"_s})
        EXPECT_NE(MakeText(sql, {}), u"refused"_s) << qPrintable(sql);
}
