#pragma once

#include <QString>
#include <QStringList>

#include <variant>
#include <vector>

// A query as an object tree, without knowing any database; sql_dialects.h renders it. Copying copies the whole tree.
// Tables and fields are written as the caller gives them and compared exactly.

// Stands for a condition that cannot be written.
inline const QString InvalidCondition = u"( Invalid Condition )"_s;

class TSqlField
{
public:
    TSqlField(const QString &table = {}, const QString &field = {}) : table(table), field(field) {}

    void SetField(const QString &newTable, const QString &newField);
    void Clear() { SetField({}, {}); }
    QString GetAsString() const;
    bool operator==(const TSqlField &) const = default;

    QString table; // name or alias
    QString field;
};

enum SqlOrderMode : quint8 { omNone = 0, omAscending = 1, omDescending = 2 };

// "asc", "desc" or empty.
QString OrderModeToText(SqlOrderMode mode);

class TSqlOrderByField : public TSqlField
{
public:
    using TSqlField::TSqlField;

    void SetOrderMode(SqlOrderMode mode) { orderMode = mode; }
    QString GetAsString() const;

    SqlOrderMode orderMode = omNone;
    bool caseSensitive = true; // otherwise sorted through the function upper
};

class TSqlFieldList
{
public:
    void Add(const TSqlField &field) { m_fields.append(field); }
    void AddField(const QString &table, const QString &field) { Add({table, field}); }
    void AddFields(const QString &table, const QStringList &names);
    void AddCopiesOf(const TSqlFieldList &list) { m_fields += list.m_fields; }
    void Clear() { m_fields.clear(); }
    bool Contains(const QString &table, const QString &field) const { return m_fields.contains({table, field}); }
    int Count() const { return int(m_fields.size()); }
    const TSqlField &GetField(int index) const { return m_fields.at(index); }

private:
    QList<TSqlField> m_fields;
};

class TSqlOrderByFieldList
{
public:
    void Add(const TSqlOrderByField &field) { m_fields.append(field); }
    void AddOrderField(const QString &table, const QString &field, SqlOrderMode mode);
    void Clear() { m_fields.clear(); }
    int Count() const { return int(m_fields.size()); }
    const TSqlOrderByField &GetField(int index) const { return m_fields.at(index); }
    SqlOrderMode GetOrderMode(int index) const { return GetField(index).orderMode; }
    bool GetCaseSensitive(int index) const { return GetField(index).caseSensitive; }

private:
    QList<TSqlOrderByField> m_fields;
};

// One side of a comparison: a field, a literal value, null, a sub-select, or nothing (the left side of "exists").
class TSqlOperand
{
public:
    enum Kind { Field, Value, Null, SubSelect, Absent };

    // These leave the function alone where they take none, except that a value and null have none.
    void SetField(const TSqlField &newField);
    void SetFunctionField(const QString &newFunction, const TSqlField &newField);
    void SetValue(const QString &newValue);
    void SetFunctionValue(const QString &newFunction, const QString &newValue);
    void SetNull();
    void SetSubSelect(const QString &sql);
    void SetAbsent();
    void SetFunction(const QString &newFunction) { function = newFunction; }
    void Clear();
    void Assign(const TSqlOperand &operand) { *this = operand; }

    bool IsField() const { return kind == Field; }
    bool IsValue() const { return kind == Value; }
    // Raises when the operand is not null.
    QString GetNullAsString() const;
    // For display; the function is not shown.
    QString GetAsString() const;

    Kind kind = Value;
    TSqlField field;
    QString value;    // also the text of a sub-select
    QString function; // an SQL function around the operand, such as "upper"
};

// The text inside single quotes without the blanks next to them, which asks for exactly that text; null when the value
// is not quoted. The view lives as long as the value.
QStringView QuotedText(const QString &value);

// What is known of a condition on a row that was read: rows are dropped only when it surely fails.
enum class SqlTruth { False, Unknown, True };

class TSqlSimpleCondition
{
public:
    void SetFieldCompare(const QString &leftTable, const QString &leftField, const QString &newOperator,
                         const QString &rightTable, const QString &rightField);
    void SetValueCompare(const QString &table, const QString &field, const QString &newOperator, const QString &value);
    void SetFunctionCompare(const QString &leftFunction, const QString &table, const QString &field,
                            const QString &newOperator, const QString &rightFunction, const QString &value);
    void SetIsNull(const QString &table, const QString &field);
    void SetExists(const QString &subSelect);
    void Clear();
    void Assign(const TSqlSimpleCondition &condition) { *this = condition; }

    // "TABLE.FIELD" when a field is compared with a value.
    QStringList GetValueFields() const;
    // names are "TABLE.FIELD", values those of the row at the same places. True unless the condition surely fails.
    bool Evaluate(const QStringList &names, const QStringList &values) const;
    SqlTruth Test(const QStringList &names, const QStringList &values) const;
    // For display.
    QString GetAsString() const;

    QString negation; // "not" or empty
    TSqlOperand left;
    QString operatorText; // "=", "<>", "like", "is", "exists" or any other that SQL knows
    TSqlOperand right;
    QStringList subSelectParameters; // of "exists", in the order of their placeholders
};

struct TSqlConditionItem;

// Conditions linked by "and" and "or"; as in SQL, "and" binds first.
class TSqlCondition
{
public:
    TSqlCondition();
    TSqlCondition(const TSqlCondition &);
    TSqlCondition(TSqlCondition &&) noexcept;
    TSqlCondition &operator=(const TSqlCondition &);
    TSqlCondition &operator=(TSqlCondition &&) noexcept;
    ~TSqlCondition();

    // The first item's link is stored empty, whatever is given.
    void AddSimpleCondition(const QString &link, const TSqlSimpleCondition &condition);
    void AddCondition(const QString &link, const TSqlCondition &group);
    void AddItem(const QString &link, const TSqlSimpleCondition &item) { AddSimpleCondition(link, item); }
    void AddItem(const QString &link, const TSqlCondition &item) { AddCondition(link, item); }
    void AddFieldCompare(const QString &link, const QString &leftTable, const QString &leftField,
                         const QString &newOperator, const QString &rightTable, const QString &rightField);
    void AddValueCompare(const QString &link, const QString &table, const QString &field, const QString &newOperator,
                         const QString &value);
    void AddFunctionCompare(const QString &link, const QString &leftFunction, const QString &table,
                            const QString &field, const QString &newOperator, const QString &rightFunction,
                            const QString &value);
    void AddIsNull(const QString &link, const QString &table, const QString &field);
    // subSelect was rendered in placeholder mode; parameters are its values.
    void AddExists(const QString &link, const QString &subSelect, const QStringList &parameters);
    void ToggleNot();
    void Clear();
    void Assign(const TSqlCondition &group) { *this = group; }

    int Count() const;
    const TSqlConditionItem &GetItem(int index) const;
    // Empty for an index outside the list.
    QString GetLinkOperator(int index) const;
    // The group that directly holds a condition on this field, the first found in depth; null when there is none. Add
    // to it at once: it moves when a group around it grows.
    TSqlCondition *FindConditionOfField(const QString &table, const QString &field);
    QStringList GetValueFields() const;
    // See TSqlSimpleCondition.
    bool Evaluate(const QStringList &names, const QStringList &values) const;
    SqlTruth Test(const QStringList &names, const QStringList &values) const;
    QString GetAsString() const;

    QString negation; // "not" or empty; of the whole group

private:
    std::vector<TSqlConditionItem> m_items;
};

struct TSqlConditionItem {
    QString link; // "and", "or" or empty
    std::variant<TSqlSimpleCondition, TSqlCondition> content;
};

class TSqlJoin
{
public:
    enum Type : quint8 { Inner = 0, Left = 1, LeftOuter = 2 };

    void SetJoin(Type newType, const QString &newLeftTable, const QString &newTable, const QString &newAlias,
                 const TSqlCondition &condition);
    void Assign(const TSqlJoin &join) { *this = join; }
    void Clear();

    Type type = Inner;
    QString leftTable; // the other side; not written into SQL
    QString table;
    QString alias;
    TSqlCondition on;
};

class TSqlJoinList
{
public:
    void SetMainTable(const QString &name) { mainTable = name; }
    void Add(const TSqlJoin &join) { m_joins.push_back(join); }
    int Count() const { return int(m_joins.size()); }
    const TSqlJoin &GetJoin(int index) const { return m_joins.at(index); }
    void Clear();
    void Assign(const TSqlJoinList &list) { *this = list; }

    QString mainTable;

private:
    std::vector<TSqlJoin> m_joins;
};

class TSqlSelect
{
public:
    TSqlSelect() = default;
    TSqlSelect(const TSqlSelect &) = default;
    TSqlSelect &operator=(const TSqlSelect &) = default;
    virtual ~TSqlSelect() = default;

    int Limit = -1; // of rows; none when not above 0
    bool Distinct = false;
    bool CountOnly = false; // select count(*)
    // Back ends that compare less strictly than the condition says check the rows again with where.Evaluate.
    bool CheckRowsInClient = true;

    TSqlFieldList fields; // none: all
    TSqlJoinList joins;   // with the main table
    TSqlCondition where;
    TSqlOrderByFieldList orderBy;

    // Limit and the flags stay.
    void Clear();
    // Takes over what checking the rows needs: the flag for it, fields, joins and condition. The order becomes empty,
    // the rest stays. Copy the object for an equal select.
    void Assign(const TSqlSelect &select);
    void SetMainTable(const QString &name) { joins.SetMainTable(name); }
    QString GetMainTable() const { return joins.mainTable; }
    const TSqlJoin *FindJoinByAlias(const QString &alias) const;
    // The table behind an alias or the main table's own name; empty when the select has none.
    QString GetTableOfAlias(const QString &alias) const;
    bool SelectsAllFields() const { return fields.Count() == 0 && !CountOnly; }
    QStringList GetValueFields() const { return where.GetValueFields(); }
};

// Whether the row can meet the condition of the select. names are those of the row's columns, for a select of all
// fields; otherwise the select names them.
bool RowMatchesSelectCondition(const TSqlSelect &select, const QStringList &names, const QStringList &values);
