/*
 * Turns a select held as objects into the SQL text of one database and collects its values on the
 * way. BuildSelectSql stores the options, empties the parameter list and calls GetSelectSql, which
 * joins the clauses. Conditions are walked recursively down to their operands, where AddParameter
 * stores a value and returns what stands for it in the text. The number or place of a parameter
 * comes from that shared list, so clauses and operands must be rendered in the order in which they
 * stand in the text. The dialect classes override single steps, chiefly for the row limit and for
 * comparing text.
 */
#include "db/model/sql_dialects.h"

#include "base/wide_text.h"

namespace
{
// Stands for a value in a sub-select until the statement around it numbers the parameters. Nobody writes it by chance.
const QString Placeholder = u"<<param_#+_insert_§|_here>>"_s;

// Works on its own copy of the text and shifts A to Z only; an umlaut in a name keeps its case.
QString LowerCaseAscii(QString text)
{
    for (QChar &ch : text) {
        if (ch >= u'A' && ch <= u'Z')
            ch = QChar(ch.unicode() + ('a' - 'A'));
    }
    return text;
}

// A callback that is not set gives an empty text, not the text unchanged. Names and values would
// vanish from the statement, so the owner must set the callbacks before it builds.
QString Map(const TVakSqlStatement::TextMap &map, const QString &text)
{
    return map ? map(text) : QString();
}

QString LimitAtEnd(const TSqlSelect &select, const QString &separator)
{
    return select.Limit > 0 ? u"limit"_s + separator + QString::number(select.Limit) : QString();
}

// Only whether a negation is there counts; its wording is not written. The parentheses make it
// cover the whole comparison.
QString Negate(const TSqlSimpleCondition &condition, const QString &text)
{
    return condition.negation.isEmpty() ? text : u"not( "_s + text + u" )"_s;
}

// A quoted value asks for exactly this text, so it is compared and not searched.
void MakeQuotedLikeExact(TSqlSimpleCondition &condition)
{
    if (condition.operatorText != "like"_L1 || !condition.right.IsValue())
        return;
    // A null view means that the value is not quoted, and the condition stays a search. An empty
    // view that is not null still becomes a comparison with the empty text.
    const QStringView exact = QuotedText(condition.right.value);
    if (exact.isNull())
        return;
    condition.right.value = exact.toString();
    condition.operatorText = u"="_s;
}

// Each run of characters that the database's 8-bit text may hold in another form becomes one wildcard.
QString ReplaceNonAscii(const QString &value)
{
    // "Müller" becomes "M*ller" and "Größe" becomes "Gr*e", as neighbours share one wildcard. A
    // "*" already in the value joins such a run: "ä*b" gives "*b".
    QString result;
    for (const QChar ch : value) {
        if (ch.unicode() < 128 && ch != u'*')
            result += ch;
        else if (!result.endsWith(u'*'))
            result += u'*';
    }
    return result;
}
} // namespace

QString TVakSqlStatement::BuildSelectSql(IVakDbsFieldInfo &fieldInfo, const QString &, const TSqlSelect &select,
                                         bool placeholderMode, bool useParameters)
{
    // The options are kept in members because AddParameter reads them far below this call. The
    // list is emptied so that an object used again starts numbering at 0.
    m_placeholderMode = placeholderMode;
    m_useParameters = useParameters;
    m_parameters.clear();
    return GetSelectSql(fieldInfo, select);
}

QString TVakSqlStatement::GetSelectSql(IVakDbsFieldInfo &fieldInfo, const TSqlSelect &select)
{
    // One after the other: the parameters are numbered in the order of the text.
    QString sql = GetSelectClause(fieldInfo, select);
    sql += GetFromClause(fieldInfo, select);
    sql += GetWhereClause(fieldInfo, select);
    sql += GetOrderByClause(select);
    return sql;
}

void TVakSqlStatement::SetLineBreaks(bool lineBreaks)
{
    m_separator = lineBreaks ? u"\r\n"_s : u" "_s;
}

QString TVakSqlStatement::GetParameterName(int index) const
{
    if (index < 0 || index >= ParameterCount())
        throw CVException(u"TVakSqlStatement.GetParameterName: Falscher Indexwert: "_s + QString::number(index));
    return m_namedParameters ? u"p_"_s + QString::number(index) : u"?"_s;
}

void TVakSqlStatement::GetParameters(QStringList &names, QStringList &values) const
{
    names.clear();
    values.clear();
    // AddParameter collects the values even when they are written as literals. They are held back
    // here, as the text then has no places to bind them to.
    if (!m_useParameters)
        return;
    for (int i = 0; i < ParameterCount(); ++i)
        names.append(GetParameterName(i));
    values = m_parameters;
}

// The callbacks and the kind of parameter names stay. With m_useParameters off, a direct call of
// GetSelectSql writes literals; BuildSelectSql sets the option anew.
void TVakSqlStatement::Clear()
{
    SetLineBreaks(false);
    m_parameters.clear();
    m_useParameters = false;
}

// Takes over the collected parameters and the options that shape names and text, but not the
// callbacks: those of this object stay in force.
void TVakSqlStatement::Assign(const TVakSqlStatement &statement)
{
    m_parameters = statement.m_parameters;
    m_namedParameters = statement.m_namedParameters;
    m_separator = statement.m_separator;
    m_useParameters = statement.m_useParameters;
}

QString TVakSqlStatement::AddParameter(const QString &encodedValue)
{
    // Appended first in every mode, so the index is the size less one: the first value becomes
    // :p_0, the second :p_1. As a literal, it's is written 'it''s', so that its quote does not end
    // the text.
    m_parameters.append(encodedValue);
    if (!m_useParameters)
        return u'\'' + QString(encodedValue).replace(u'\'', u"''"_s) + u'\'';
    if (m_placeholderMode)
        return Placeholder;
    return m_namedParameters ? u":p_"_s + QString::number(m_parameters.size() - 1) : u"?"_s;
}

QString TVakSqlStatement::GetFieldsSql(const TSqlSelect &select)
{
    if (select.fields.Count() == 0)
        return u"*"_s;
    QStringList fields;
    for (int i = 0; i < select.fields.Count(); ++i)
        fields.append(GetFieldSql({}, select.fields.GetField(i)));
    return fields.join(u',');
}

QString TVakSqlStatement::GetSelectClause(IVakDbsFieldInfo &, const TSqlSelect &select)
{
    if (select.CountOnly)
        return u"select count(*) "_s + m_separator;
    // This clause holds names and keywords but no values, so changing its letter case cannot alter
    // a value.
    return LowerCaseAscii((select.Distinct ? u"select distinct "_s : u"select "_s) + m_separator +
                          GetFieldsSql(select));
}

QString TVakSqlStatement::GetFromClause(IVakDbsFieldInfo &fieldInfo, const TSqlSelect &select)
{
    QString sql =
        m_separator + u" from "_s + m_separator + Map(OnMapTableName, select.GetMainTable()) + u' ' + m_separator;
    for (int i = 0; i < select.joins.Count(); ++i)
        sql += GetJoinSql(fieldInfo, select, select.joins.GetJoin(i)) + u' ';
    return sql;
}

QString TVakSqlStatement::GetJoinSql(IVakDbsFieldInfo &fieldInfo, const TSqlSelect &select, const TSqlJoin &join)
{
    // Indexed with the join type, so the order must follow the enumeration up to LeftOuter. A type
    // behind that puts a marker word into the statement instead of raising an exception.
    static const QString words[] = {u"inner join "_s, u"left join "_s, u"left outer join "_s};
    QString sql = join.type <= TSqlJoin::LeftOuter ? words[join.type] : u"Error_In_JoinType "_s;
    sql += (join.table.isEmpty() ? u"????"_s : Map(OnMapTableName, join.table)) + u' ';
    if (!join.alias.isEmpty())
        sql += u' ' + Map(OnMapAliasName ? OnMapAliasName : OnMapTableName, join.alias) + u' ';
    // The values of the join condition are collected here, and so come before those of the where
    // clause.
    return sql + u"on "_s + m_separator + u"( "_s + GetConditionSql(fieldInfo, select, join.on) + u" )"_s + m_separator;
}

QString TVakSqlStatement::GetWhereClause(IVakDbsFieldInfo &fieldInfo, const TSqlSelect &select)
{
    if (select.where.Count() == 0)
        return {};
    return u"where "_s + m_separator + GetConditionSql(fieldInfo, select, select.where);
}

QString TVakSqlStatement::GetOrderByClause(const TSqlSelect &select)
{
    if (select.orderBy.Count() == 0)
        return {};
    QStringList entries;
    for (int i = 0; i < select.orderBy.Count(); ++i) {
        const TSqlOrderByField &field = select.orderBy.GetField(i);
        // A field that is not case sensitive is sorted by upper(table.field), so that "b" does not
        // end up behind "C" merely because of its case.
        entries.append(GetFieldSql(field.caseSensitive ? QString() : u"upper"_s, field) + u' ' +
                       OrderModeToText(field.orderMode));
    }
    return LowerCaseAscii(u" order by "_s + m_separator + entries.join(u','));
}

QString TVakSqlStatement::GetFieldSql(const QString &function, const TSqlField &field)
{
    const QString name = Map(OnMapTableName, field.table) + u'.' + Map(OnMapFieldName, field.field);
    return function.isEmpty() ? name : function + u'(' + name + u')';
}

QString TVakSqlStatement::EncodeValue(const QString &value, bool like)
{
    // Two quotes stand for the empty text. Oracle has none and stores a blank.
    return Map(like ? OnEncodeLikeValue : OnEncodeValue, value == "''"_L1 ? QString() : value);
}

QString TVakSqlStatement::GetValueSql(const QString &value, bool like)
{
    return AddParameter(EncodeValue(value, like));
}

QString TVakSqlStatement::GetFunctionValueSql(const QString &function, const QString &value, bool like)
{
    const QString text = GetValueSql(value, like);
    // The function is written around the parameter, as in upper(:p_0); the stored value itself
    // stays as encoded. A function name of blanks counts as none.
    return function.trimmed().isEmpty() ? text : function + u'(' + text + u')';
}

// An empty result means that there is no operand, and the callers turn that into InvalidCondition.
// A value is added to the parameters by this call, so call it once for each place in the text. The
// like flag matters for values only.
QString TVakSqlStatement::GetOperandSql(const TSqlOperand &operand, bool like)
{
    switch (operand.kind) {
    case TSqlOperand::Absent:
        return {};
    case TSqlOperand::Null:
        return u"null"_s;
    case TSqlOperand::SubSelect:
        return u'(' + operand.value + u')';
    case TSqlOperand::Value:
        return GetFunctionValueSql(operand.function, operand.value, like);
    default:
        return GetFieldSql(operand.function, operand.field);
    }
}

QString TVakSqlStatement::GetConditionSql(IVakDbsFieldInfo &fieldInfo, const TSqlSelect &select,
                                          const TSqlCondition &condition)
{
    QString sql;
    for (int i = 0; i < condition.Count(); ++i) {
        const TSqlConditionItem &item = condition.GetItem(i);
        // Each item gets parentheses of its own behind its link word, so a nested condition keeps
        // its grouping whatever links stand around it. A negation encloses the whole list.
        sql += u' ' + item.link + u" ("_s;
        if (const auto *simple = std::get_if<TSqlSimpleCondition>(&item.content))
            sql += GetSimpleConditionSql(fieldInfo, select, *simple) + u" )"_s + m_separator;
        else
            sql += GetConditionSql(fieldInfo, select, std::get<TSqlCondition>(item.content)) + u" )"_s;
    }
    return condition.negation.isEmpty() ? sql : u"not("_s + sql + u')';
}

QString TVakSqlStatement::GetSimpleConditionSql(IVakDbsFieldInfo &, const TSqlSelect &,
                                                const TSqlSimpleCondition &condition)
{
    // The rewriting is done on a copy, so the select of the caller stays as it was and can be
    // rendered again.
    TSqlSimpleCondition copy = condition;
    MakeQuotedLikeExact(copy);
    return copy.operatorText == "like"_L1 ? GetLikeConditionSql(copy) : GetCompareConditionSql(copy);
}

QString TVakSqlStatement::GetLikeConditionSql(const TSqlSimpleCondition &condition)
{
    // Left and right are rendered in separate statements because C++ leaves the order open within
    // one expression, and both may add a parameter.
    const QString left = GetOperandSql(condition.left);
    const QString right = GetOperandSql(condition.right, true);
    if (left.isEmpty() || right.isEmpty())
        return InvalidCondition;
    QString text = left + u" like "_s + right;
    // The escape clause belongs to the comparison, inside the parentheses of a negation.
    if (condition.right.IsValue())
        text += u' ' + Map(OnGetLikeSuffix, u"like"_s);
    return Negate(condition, text);
}

QString TVakSqlStatement::GetCompareConditionSql(const TSqlSimpleCondition &condition)
{
    const QString left = GetOperandSql(condition.left);
    QString right = GetOperandSql(condition.right);
    const bool exists = condition.operatorText == "exists"_L1;
    // Only "exists" does without a left side: its text is just the operator and the sub-select.
    if ((left.isEmpty() && !exists) || right.isEmpty() || condition.operatorText.isEmpty())
        return InvalidCondition;
    if (exists) {
        // The placeholders are replaced from left to right, one for each value. With two
        // parameters collected before, a sub-select with two values gets :p_2 and :p_3. The search
        // goes on behind the inserted text, because in placeholder mode that text is again a
        // placeholder and would otherwise be found a second time.
        qsizetype from = 0;
        for (const QString &value : condition.subSelectParameters) {
            const qsizetype at = right.indexOf(Placeholder, from);
            const QString parameter = AddParameter(value);
            if (at < 0)
                continue;
            right.replace(at, Placeholder.size(), parameter);
            from = at + parameter.size();
        }
    }
    return Negate(condition, left + u' ' + condition.operatorText + u' ' + right);
}

QString TVakMSSQLSqlStatement::GetSelectClause(IVakDbsFieldInfo &fieldInfo, const TSqlSelect &select)
{
    if (select.CountOnly)
        return TVakSqlStatement::GetSelectClause(fieldInfo, select);
    // The limit stands behind "distinct" and before the fields, as in "select distinct top 10". A
    // count is left to the base class and gets no limit.
    return LowerCaseAscii((select.Distinct ? u"select distinct "_s : u"select "_s) + m_separator +
                          GetTopClause(select) + m_separator + GetFieldsSql(select));
}

QString TVakMSSQLSqlStatement::GetTopClause(const TSqlSelect &select)
{
    return select.Limit > 0 ? u" top "_s + QString::number(select.Limit) : QString();
}

QString TVakH2DatabaseSqlStatement::BuildSelectSql(IVakDbsFieldInfo &fieldInfo, const QString &databaseType,
                                                   const TSqlSelect &select, bool placeholderMode, bool useParameters)
{
    const QString sql =
        TVakSqlStatement::BuildSelectSql(fieldInfo, databaseType, select, placeholderMode, useParameters);
    // The limit has to follow the order by clause, so it is added to the finished text.
    return sql + m_separator + GetTopClause(select);
}

QString TVakH2DatabaseSqlStatement::GetSelectClause(IVakDbsFieldInfo &fieldInfo, const TSqlSelect &select)
{
    // Names the base class on purpose: the direct parent would put GetTopClause, which is a
    // "limit" in this dialect, in front of the fields.
    return TVakSqlStatement::GetSelectClause(fieldInfo, select);
}

QString TVakH2DatabaseSqlStatement::GetTopClause(const TSqlSelect &select)
{
    return LimitAtEnd(select, m_separator);
}

QString TVakH2DatabaseSqlStatement::GetSimpleConditionSql(IVakDbsFieldInfo &fieldInfo, const TSqlSelect &select,
                                                          const TSqlSimpleCondition &condition)
{
    TSqlSimpleCondition copy = condition;
    MakeQuotedLikeExact(copy);
    const bool like = copy.operatorText == "like"_L1;
    const bool fieldLeft = copy.left.IsField() && copy.right.IsValue();
    const bool fieldRight = copy.left.IsValue() && copy.right.IsField();
    // Goes on only for a field compared with a value. The value may stand on the left for "="
    // alone, because the second comparison below writes the field first, and only "=" may be
    // turned round.
    if (!(fieldLeft && (like || copy.operatorText == '='_L1)) && !(fieldRight && copy.operatorText == '='_L1))
        return TVakSqlStatement::GetSimpleConditionSql(fieldInfo, select, copy);

    TSqlOperand &field = fieldLeft ? copy.left : copy.right;
    TSqlOperand &value = fieldLeft ? copy.right : copy.left;
    quint8 fieldType = 0;
    int length = 0;
    bool caseInsensitive = false;
    // The description is asked for the real table, not the alias. An unknown column, or one that
    // minds the letter case, needs no special treatment. Type and length are not used.
    if (!fieldInfo.GetFieldInfo(select.GetTableOfAlias(field.field.table), field.field.field, fieldType, length,
                                caseInsensitive, true) ||
        !caseInsensitive)
        return TVakSqlStatement::GetSimpleConditionSql(fieldInfo, select, copy);

    // The column compares without regard to case by itself, and finds the row in its index.
    if (field.function == "upper"_L1) {
        // With such a column, upper(t.name) = upper('abc') becomes t.name = 'abc', which gives the
        // same rows.
        field.function.clear();
        if (value.function == "upper"_L1)
            value.function.clear();
        return TVakSqlStatement::GetSimpleConditionSql(fieldInfo, select, copy);
    }

    // The letter case matters: the second comparison is on a text that is no longer of the column's type.
    const QString negation = std::exchange(copy.negation, QString());
    // The first comparison finds abc and ABC, the second keeps abc. The value is rendered in both,
    // so it is in the parameter list twice, once for each "?".
    QString sql = u" ( ("_s + TVakSqlStatement::GetSimpleConditionSql(fieldInfo, select, copy) + u")  and  ("_s;
    sql += u"substring("_s + GetFieldSql({}, field.field) + u",0) "_s + copy.operatorText + u' ' +
           GetOperandSql(value, like);
    // The second comparison is put together by hand, so it needs its own suffix; the first got one
    // from GetLikeConditionSql.
    if (like)
        sql += u' ' + Map(OnGetLikeSuffix, u"like"_s);
    sql += u") ) "_s;
    return negation.isEmpty() ? sql : u" not"_s + sql;
}

QString TVakOracleSqlStatement::GetFieldSql(const QString &function, const TSqlField &field)
{
    // Oracle's rownum is a pseudo column that belongs to no table, so it gets neither a table
    // prefix nor a function or name mapping.
    if (field.field.compare("rownum"_L1, Qt::CaseInsensitive) == 0)
        return field.field;
    return TVakSqlStatement::GetFieldSql(function, field);
}

QString TVakOracleSqlStatement::GetWhereClause(IVakDbsFieldInfo &fieldInfo, const TSqlSelect &select)
{
    if (select.Limit <= 0)
        return TVakSqlStatement::GetWhereClause(fieldInfo, select);
    // A limit of 10 gives rownum<11. The sum is made in 64 bits, as the largest int plus 1 would
    // overflow.
    const QString limit = u"rownum<"_s + QString::number(qint64(select.Limit) + 1);
    if (select.where.Count() == 0)
        return u"where "_s + m_separator + limit;

    QString condition = GetConditionSql(fieldInfo, select, select.where);
    // "and" binds first: the limit must hold for every part of an "or".
    for (int i = 1; i < select.where.Count(); ++i) {
        // Starts at 1 because the first item has nothing before it to be linked to. Without the
        // parentheses, "a or b and (rownum<11)" would limit only the rows of b. An "or" deeper
        // down is already enclosed by GetConditionSql.
        if (select.where.GetLinkOperator(i) == "or"_L1) {
            condition = u'(' + condition + u')';
            break;
        }
    }
    return u"where "_s + m_separator + condition + m_separator + u"and"_s + m_separator + u'(' + limit + u')';
}

QString TVakNonUnicodeDBSqlStatement::GetFunctionValueSql(const QString &function, const QString &value, bool like)
{
    if (function.trimmed().isEmpty())
        return GetValueSql(value, like);
    // The database would change the case of the stored bytes, not of the text.
    const bool upper = function.compare("upper"_L1, Qt::CaseInsensitive) == 0;
    return AddParameter(upper ? UpperCaseText(EncodeValue(value, like)) : QString());
}

QString TVakNonUnicodeDBSqlStatement::GetSimpleConditionSql(IVakDbsFieldInfo &fieldInfo, const TSqlSelect &select,
                                                            const TSqlSimpleCondition &condition)
{
    TSqlSimpleCondition copy = condition;
    MakeQuotedLikeExact(copy);
    const QString &value = copy.right.value;
    // Only values with characters beyond ASCII are changed. An "=" on a field inside a function
    // becomes a search: upper(t.name) = "Müller" looks for "M*ller". This may find more rows than
    // were asked for. An "=" on the plain field stays exact.
    if (copy.right.IsValue() && std::any_of(value.begin(), value.end(), [](QChar ch) { return ch.unicode() >= 128; })) {
        if (copy.operatorText == '='_L1 && !copy.left.function.isEmpty()) {
            copy.operatorText = u"like"_s;
            copy.right.value = ReplaceNonAscii(value);
        } else if (copy.operatorText == "like"_L1) {
            copy.right.value = ReplaceNonAscii(value).replace(u'_', u'*');
        }
    }
    return TVakSqlStatement::GetSimpleConditionSql(fieldInfo, select, copy);
}

QString TVakMYSQLSqlStatement::GetSelectSql(IVakDbsFieldInfo &fieldInfo, const TSqlSelect &select)
{
    const QString sql = TVakSqlStatement::GetSelectSql(fieldInfo, select);
    // Added in GetSelectSql, which BuildSelectSql calls as a virtual method, so both ways of
    // building get the limit. Without one, only the separator follows.
    return sql + m_separator + GetTopClause(select);
}

QString TVakMYSQLSqlStatement::GetTopClause(const TSqlSelect &select)
{
    return LimitAtEnd(select, m_separator);
}

QString TVakMySQLUniSqlStatement::GetSelectSql(IVakDbsFieldInfo &fieldInfo, const TSqlSelect &select)
{
    // The same ending as in TVakMYSQLSqlStatement, but this class stands directly on the base, so
    // values beyond ASCII are not turned into wildcards.
    const QString sql = TVakSqlStatement::GetSelectSql(fieldInfo, select);
    return sql + m_separator + GetTopClause(select);
}

QString TVakMySQLUniSqlStatement::GetTopClause(const TSqlSelect &select)
{
    return LimitAtEnd(select, m_separator);
}

QString JoinNameValueLines(const QStringList &names, const QStringList &values)
{
    QString text;
    // Stops at the shorter list; names without a value, or values without a name, are left out.
    for (qsizetype i = 0; i < qMin(names.size(), values.size()); ++i)
        text += names[i] + u" = "_s + values[i] + u"\r\n"_s;
    return text;
}
