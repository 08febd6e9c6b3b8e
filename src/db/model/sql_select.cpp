/*
 * Builds the parts of a select statement, prints them as text and tests rows already read against
 * its condition. Setters fill operands, simple conditions hold two operands around an operator,
 * and groups nest both kinds of condition to form a tree. RowMatchesSelectCondition turns column
 * names into "TABLE.FIELD" and passes them down that tree, where each simple condition answers
 * False, Unknown or True. The groups combine these answers with min and max, which relies on the
 * enum order False, Unknown, True. Unknown counts as a match, so a row is dropped only on a
 * definite False.
 */
#include "db/model/sql_select.h"

#include "base/wide_text.h"

namespace
{
// Unknown stays Unknown: negating a condition that could not be decided does not decide it.
SqlTruth Not(SqlTruth truth)
{
    return truth == SqlTruth::Unknown ? truth : truth == SqlTruth::True ? SqlTruth::False : SqlTruth::True;
}
} // namespace

void TSqlField::SetField(const QString &newTable, const QString &newField)
{
    table = newTable;
    field = newField;
}

QString TSqlField::GetAsString() const
{
    return table + u'.' + field;
}

QString OrderModeToText(SqlOrderMode mode)
{
    return mode == omAscending ? u"asc"_s : mode == omDescending ? u"desc"_s : QString();
}

QString TSqlOrderByField::GetAsString() const
{
    const QString name = TSqlField::GetAsString();
    // A case-insensitive descending entry on T.F gives "Upper(T.F) desc"; with omNone the text
    // ends in a blank, because the separator is added regardless of the mode.
    return (caseSensitive ? name : u"Upper("_s + name + u')') + u' ' + OrderModeToText(orderMode);
}

void TSqlFieldList::AddFields(const QString &table, const QStringList &names)
{
    for (const QString &name : names)
        AddField(table, name);
}

void TSqlOrderByFieldList::AddOrderField(const QString &table, const QString &field, SqlOrderMode mode)
{
    TSqlOrderByField entry(table, field);
    entry.orderMode = mode;
    m_fields.append(entry);
}

// Keeps the function set earlier but drops the old value, so a field operand carries no leftover
// literal.
void TSqlOperand::SetField(const TSqlField &newField)
{
    kind = Field;
    field = newField;
    value.clear();
}

void TSqlOperand::SetFunctionField(const QString &newFunction, const TSqlField &newField)
{
    SetField(newField);
    function = newFunction;
}

void TSqlOperand::SetValue(const QString &newValue)
{
    Clear();
    value = newValue;
    function.clear();
}

void TSqlOperand::SetFunctionValue(const QString &newFunction, const QString &newValue)
{
    // SetValue empties the function, so the new one has to be stored after this call.
    SetValue(newValue);
    function = newFunction;
}

void TSqlOperand::SetNull()
{
    SetValue({});
    // SetValue makes the kind Value, so the real kind must be set after it; SetSubSelect and
    // SetAbsent depend on the same order.
    kind = Null;
}

void TSqlOperand::SetSubSelect(const QString &sql)
{
    SetValue(sql);
    kind = SubSelect;
}

void TSqlOperand::SetAbsent()
{
    SetValue({});
    kind = Absent;
}

// Returns to an empty literal, the same kind a new operand has. The function survives; SetValue
// clears it separately.
void TSqlOperand::Clear()
{
    kind = Value;
    field.Clear();
    value.clear();
}

QString TSqlOperand::GetNullAsString() const
{
    if (kind != Null)
        throw CVException(u"TSqlOperand.GetNullAsString: Operand is not null."_s);
    return u"null"_s;
}

QString TSqlOperand::GetAsString() const
{
    switch (kind) {
    case Field:
        return field.GetAsString();
    case Null:
        return GetNullAsString();
    case Absent:
        return {};
    default:
        return u'\'' + value + u'\'';
    }
}

// The size check keeps a lone quote, which is both first and last character, from counting as a
// quoted text. For "' ab '" the six characters lose their quotes, leaving " ab ", and trimming
// gives "ab". Callers tell "not quoted" by isNull, not by isEmpty.
QStringView QuotedText(const QString &value)
{
    if (value.size() < 2 || !value.startsWith(u'\'') || !value.endsWith(u'\''))
        return {};
    return QStringView(value).mid(1, value.size() - 2).trimmed();
}

void TSqlSimpleCondition::SetFieldCompare(const QString &leftTable, const QString &leftField,
                                          const QString &newOperator, const QString &rightTable,
                                          const QString &rightField)
{
    left.SetField({leftTable, leftField});
    operatorText = newOperator;
    right.SetField({rightTable, rightField});
}

void TSqlSimpleCondition::SetValueCompare(const QString &table, const QString &field, const QString &newOperator,
                                          const QString &value)
{
    left.SetField({table, field});
    operatorText = newOperator;
    right.SetValue(value);
}

void TSqlSimpleCondition::SetFunctionCompare(const QString &leftFunction, const QString &table, const QString &field,
                                             const QString &newOperator, const QString &rightFunction,
                                             const QString &value)
{
    left.SetFunctionField(leftFunction, {table, field});
    operatorText = newOperator;
    right.SetFunctionValue(rightFunction, value);
}

void TSqlSimpleCondition::SetIsNull(const QString &table, const QString &field)
{
    left.SetField({table, field});
    operatorText = u"is"_s;
    right.SetNull();
}

void TSqlSimpleCondition::SetExists(const QString &subSelect)
{
    left.SetAbsent();
    operatorText = u"exists"_s;
    right.SetSubSelect(subSelect);
}

void TSqlSimpleCondition::Clear()
{
    left.Clear();
    right.Clear();
    operatorText.clear();
    negation.clear();
}

// The left operand starts out as a value, so a condition that was never filled reports no field.
QStringList TSqlSimpleCondition::GetValueFields() const
{
    return right.IsValue() && !left.IsValue() ? QStringList(left.field.GetAsString()) : QStringList();
}

bool TSqlSimpleCondition::Evaluate(const QStringList &names, const QStringList &values) const
{
    return Test(names, values) != SqlTruth::False;
}

SqlTruth TSqlSimpleCondition::Test(const QStringList &names, const QStringList &values) const
{
    const bool unequal = operatorText == "<>"_L1;
    // Only a field compared with a non-empty literal through "<>", "=" or "like" can be decided
    // here. Field-to-field comparisons, "is", "exists" and other operators give Unknown, so they
    // never drop a row by themselves.
    if (!left.IsField() || !right.IsValue() || right.value.isEmpty() ||
        !(unequal || operatorText == '='_L1 || operatorText == "like"_L1))
        return SqlTruth::Unknown;
    // The lookup is exact, letter case included. A column that is missing, or has no value at its
    // place, leaves the condition undecided instead of failing it.
    const qsizetype index = names.indexOf(left.field.GetAsString());
    if (index < 0 || index >= values.size())
        return SqlTruth::Unknown;

    const QString rowValue = left.function == "upper"_L1 ? UpperCaseText(values[index]) : values[index];
    // The view taken by QuotedText points into this string, so it must stay a named local until
    // the comparison is done.
    const QString value = right.function == "upper"_L1 ? UpperCaseText(right.value) : right.value;
    const QStringView exact = QuotedText(value);
    // Quotes ask for plain equality; without them even "=" goes through the wildcard match, just
    // as "like" does.
    const bool matches = exact.isNull() ? MatchesWildcard(rowValue, value, 0, false) : rowValue == exact;
    // The inequality flips the result for "<>". With row value "abc" and literal "'abc'", matches
    // is true: "=" gives true != false, so True, while "<>" gives true != true, so False. A
    // negation then turns that False into True.
    const SqlTruth truth = matches != unequal ? SqlTruth::True : SqlTruth::False;
    return negation.isEmpty() ? truth : Not(truth);
}

QString TSqlSimpleCondition::GetAsString() const
{
    const QString leftText = left.GetAsString();
    const QString rightText = right.GetAsString();
    if (leftText.isEmpty() || rightText.isEmpty() || operatorText.isEmpty())
        return InvalidCondition;
    const QString text = leftText + u' ' + operatorText + u' ' + rightText;
    return negation.isEmpty() ? text : negation + u" ( "_s + text + u" )"_s;
}

// Defined here because the header only declares TSqlConditionItem before this class, while
// copying, moving or destroying the vector needs the complete type. The item in turn holds a
// TSqlCondition, so the two cannot both be complete first.
TSqlCondition::TSqlCondition() = default;
TSqlCondition::TSqlCondition(const TSqlCondition &) = default;
TSqlCondition::TSqlCondition(TSqlCondition &&) noexcept = default;
TSqlCondition &TSqlCondition::operator=(const TSqlCondition &) = default;
TSqlCondition &TSqlCondition::operator=(TSqlCondition &&) noexcept = default;
TSqlCondition::~TSqlCondition() = default;

// Dropping the first link matters to Test as well as to the text: a leading "or" would close an
// empty part that still counts as True, and the whole group would then be True whatever its items
// say.
void TSqlCondition::AddSimpleCondition(const QString &link, const TSqlSimpleCondition &condition)
{
    m_items.push_back({m_items.empty() ? QString() : link, condition});
}

// Stores a copy of the whole group, so later changes to the caller's object do not reach this
// tree.
void TSqlCondition::AddCondition(const QString &link, const TSqlCondition &group)
{
    m_items.push_back({m_items.empty() ? QString() : link, group});
}

void TSqlCondition::AddFieldCompare(const QString &link, const QString &leftTable, const QString &leftField,
                                    const QString &newOperator, const QString &rightTable, const QString &rightField)
{
    TSqlSimpleCondition condition;
    condition.SetFieldCompare(leftTable, leftField, newOperator, rightTable, rightField);
    AddSimpleCondition(link, condition);
}

void TSqlCondition::AddValueCompare(const QString &link, const QString &table, const QString &field,
                                    const QString &newOperator, const QString &value)
{
    TSqlSimpleCondition condition;
    condition.SetValueCompare(table, field, newOperator, value);
    AddSimpleCondition(link, condition);
}

void TSqlCondition::AddFunctionCompare(const QString &link, const QString &leftFunction, const QString &table,
                                       const QString &field, const QString &newOperator, const QString &rightFunction,
                                       const QString &value)
{
    TSqlSimpleCondition condition;
    condition.SetFunctionCompare(leftFunction, table, field, newOperator, rightFunction, value);
    AddSimpleCondition(link, condition);
}

void TSqlCondition::AddIsNull(const QString &link, const QString &table, const QString &field)
{
    TSqlSimpleCondition condition;
    condition.SetIsNull(table, field);
    AddSimpleCondition(link, condition);
}

void TSqlCondition::AddExists(const QString &link, const QString &subSelect, const QStringList &parameters)
{
    TSqlSimpleCondition condition;
    condition.SetExists(subSelect);
    condition.subSelectParameters = parameters;
    AddSimpleCondition(link, condition);
}

void TSqlCondition::ToggleNot()
{
    negation = negation.isEmpty() ? u"not"_s : QString();
}

void TSqlCondition::Clear()
{
    negation.clear();
    m_items.clear();
}

int TSqlCondition::Count() const
{
    return int(m_items.size());
}

// An index outside the list raises std::out_of_range, unlike GetLinkOperator, which returns an
// empty text.
const TSqlConditionItem &TSqlCondition::GetItem(int index) const
{
    return m_items.at(index);
}

QString TSqlCondition::GetLinkOperator(int index) const
{
    return index >= 0 && index < Count() ? m_items[index].link : QString();
}

// Looks only at left operands; a field on the right side of a comparison is not found. Items are
// searched in order, so a match inside an earlier nested group wins over a later direct one. The
// pointer refers into the tree and is not owned by the caller.
TSqlCondition *TSqlCondition::FindConditionOfField(const QString &table, const QString &field)
{
    for (TSqlConditionItem &item : m_items) {
        if (const auto *condition = std::get_if<TSqlSimpleCondition>(&item.content)) {
            if (condition->left.IsField() && condition->left.field == TSqlField(table, field))
                return this;
        } else if (TSqlCondition *found = std::get<TSqlCondition>(item.content).FindConditionOfField(table, field)) {
            return found;
        }
    }
    return nullptr;
}

// Goes through nested groups in item order and keeps duplicates, so a field compared twice is
// listed twice.
QStringList TSqlCondition::GetValueFields() const
{
    QStringList fields;
    for (const TSqlConditionItem &item : m_items)
        fields += std::visit([](const auto &condition) { return condition.GetValueFields(); }, item.content);
    return fields;
}

bool TSqlCondition::Evaluate(const QStringList &names, const QStringList &values) const
{
    return Test(names, values) != SqlTruth::False;
}

SqlTruth TSqlCondition::Test(const QStringList &names, const QStringList &values) const
{
    // Returning before the negation is applied means that an empty group excludes no row, even
    // when it is negated.
    if (m_items.empty())
        return SqlTruth::True;
    SqlTruth any = SqlTruth::False; // of the parts between "or"
    SqlTruth all = SqlTruth::True;  // of the part that is being read
    for (const TSqlConditionItem &item : m_items) {
        // Each "or" closes the part read so far; any other link is treated as "and". For "a or b
        // and c" with False, True and Unknown, a makes all False, "or" leaves any False and resets
        // all to True, then b and c bring all to Unknown. The final max gives Unknown, so the row
        // is kept.
        if (item.link == "or"_L1) {
            any = std::max(any, all);
            all = SqlTruth::True;
        }
        all = std::min(all,
                       std::visit([&](const auto &condition) { return condition.Test(names, values); }, item.content));
    }
    const SqlTruth truth = std::max(any, all);
    return negation.isEmpty() ? truth : Not(truth);
}

QString TSqlCondition::GetAsString() const
{
    QString text;
    for (const TSqlConditionItem &item : m_items) {
        const QString itemText =
            std::visit([](const auto &condition) { return condition.GetAsString(); }, item.content);
        // Each item gets its own parentheses, so a second item reads " and (T.F = 'x' )". The
        // first has an empty link and thus starts with two blanks.
        text += u' ' + item.link + u" ("_s + itemText + u" )"_s;
        if (std::holds_alternative<TSqlSimpleCondition>(item.content))
            text += u"\r\n"_s;
    }
    return negation + text;
}

void TSqlJoin::SetJoin(Type newType, const QString &newLeftTable, const QString &newTable, const QString &newAlias,
                       const TSqlCondition &condition)
{
    type = newType;
    leftTable = newLeftTable;
    table = newTable;
    alias = newAlias;
    on = condition;
}

// The left table is kept, and an empty condition becomes the new "on".
void TSqlJoin::Clear()
{
    SetJoin(Inner, leftTable, {}, {}, {});
}

void TSqlJoinList::Clear()
{
    mainTable.clear();
    m_joins.clear();
}

// Clearing the joins also empties the main table name, so it has to be set again before the select
// is reused.
void TSqlSelect::Clear()
{
    fields.Clear();
    joins.Clear();
    where.Clear();
    orderBy.Clear();
}

void TSqlSelect::Assign(const TSqlSelect &select)
{
    CheckRowsInClient = select.CheckRowsInClient;
    fields = select.fields;
    joins = select.joins;
    where = select.where;
    orderBy.Clear();
}

// The first join with the alias wins. The pointer refers into the join list and is valid only
// while that list is unchanged.
const TSqlJoin *TSqlSelect::FindJoinByAlias(const QString &alias) const
{
    for (int i = 0; i < joins.Count(); ++i) {
        if (joins.GetJoin(i).alias == alias)
            return &joins.GetJoin(i);
    }
    return nullptr;
}

QString TSqlSelect::GetTableOfAlias(const QString &alias) const
{
    // The empty alias is answered here because FindJoinByAlias would otherwise match a join that
    // was given no alias.
    if (alias.isEmpty() || alias == joins.mainTable)
        return alias;
    const TSqlJoin *join = FindJoinByAlias(alias);
    return join ? join->table : QString();
}

bool RowMatchesSelectCondition(const TSqlSelect &select, const QStringList &names, const QStringList &values)
{
    QStringList fields;
    for (int i = 0; i < names.size(); ++i) {
        // Fields are paired with columns by position, so a select that does not take all fields
        // needs at least as many fields as there are names. When it takes all, every column is
        // credited to the main table: column "A" of main table "T" becomes "T.A". Conditions on
        // other tables then find no column and stay Unknown.
        const TSqlField field =
            select.SelectsAllFields() ? TSqlField(select.GetMainTable(), names[i]) : select.fields.GetField(i);
        fields << field.table + u'.' + field.field;
    }
    return select.where.Evaluate(fields, values);
}
