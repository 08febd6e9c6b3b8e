#pragma once

#include "db/model/sql_select.h"

#include <functional>

// Answers questions about columns while a statement is rendered.
class IVakDbsFieldInfo
{
public:
    virtual ~IVakDbsFieldInfo() = default;
    // False when the column is not known. fieldType is the type code of the database description.
    virtual bool GetFieldInfo(const QString &table, const QString &field, quint8 &fieldType, int &length,
                              bool &caseInsensitive, bool lengthInChars) = 0;
};

// Renders a select as the SQL text of one database dialect. Values become parameters; only a text for the log holds
// them as literals. The owner sets the callbacks, builds, and executes the text with the collected parameters.
class TVakSqlStatement
{
public:
    using TextMap = std::function<QString(const QString &text)>;

    TVakSqlStatement() = default;
    virtual ~TVakSqlStatement() = default;
    TVakSqlStatement(const TVakSqlStatement &) = delete;
    TVakSqlStatement &operator=(const TVakSqlStatement &) = delete;

    // Names as the database writes them. Without OnMapAliasName aliases go through OnMapTableName.
    TextMap OnMapFieldName;
    TextMap OnMapTableName;
    TextMap OnMapAliasName;
    // Values in their stored form; the one for "like" also turns the wildcards into those of SQL and escapes them.
    TextMap OnEncodeValue;
    TextMap OnEncodeLikeValue;
    // Called with "like"; gives what follows such a comparison, as the escape clause. May be missing.
    TextMap OnGetLikeSuffix;

    // With placeholderMode the text is a sub-select for TSqlCondition::AddExists, and the statement that embeds it
    // numbers the parameters. databaseType is not read by any dialect.
    virtual QString BuildSelectSql(IVakDbsFieldInfo &fieldInfo, const QString &databaseType, const TSqlSelect &select,
                                   bool placeholderMode, bool useParameters);
    // The same with the options and parameters as they stand.
    virtual QString GetSelectSql(IVakDbsFieldInfo &fieldInfo, const TSqlSelect &select);

    // Whether clauses are separated by line breaks, for the log, instead of blanks.
    void SetLineBreaks(bool lineBreaks);
    int ParameterCount() const { return int(m_parameters.size()); }
    QString GetParameterValue(int index) const { return m_parameters.at(index); }
    // "p_" and the index, or "?" where parameters are known by their place.
    QString GetParameterName(int index) const;
    // Both empty when the values stand in the text.
    void GetParameters(QStringList &names, QStringList &values) const;
    void Clear();
    void Assign(const TVakSqlStatement &statement);

protected:
    virtual QString GetSelectClause(IVakDbsFieldInfo &fieldInfo, const TSqlSelect &select);
    virtual QString GetFromClause(IVakDbsFieldInfo &fieldInfo, const TSqlSelect &select);
    virtual QString GetWhereClause(IVakDbsFieldInfo &fieldInfo, const TSqlSelect &select);
    virtual QString GetOrderByClause(const TSqlSelect &select);
    virtual QString GetTopClause(const TSqlSelect &) { return {}; }
    virtual QString GetJoinSql(IVakDbsFieldInfo &fieldInfo, const TSqlSelect &select, const TSqlJoin &join);
    virtual QString GetFieldSql(const QString &function, const TSqlField &field);
    virtual QString GetValueSql(const QString &value, bool like);
    virtual QString GetFunctionValueSql(const QString &function, const QString &value, bool like);
    virtual QString GetSimpleConditionSql(IVakDbsFieldInfo &fieldInfo, const TSqlSelect &select,
                                          const TSqlSimpleCondition &condition);
    virtual QString GetLikeConditionSql(const TSqlSimpleCondition &condition);
    virtual QString GetCompareConditionSql(const TSqlSimpleCondition &condition);

    QString GetConditionSql(IVakDbsFieldInfo &fieldInfo, const TSqlSelect &select, const TSqlCondition &condition);
    QString GetFieldsSql(const TSqlSelect &select);
    QString GetOperandSql(const TSqlOperand &operand, bool like = false);
    QString EncodeValue(const QString &value, bool like);
    // Adds a value in its stored form to the parameters and returns what stands for it in the text.
    QString AddParameter(const QString &encodedValue);

    QString m_separator = QStringLiteral(" ");
    bool m_useParameters = true;
    bool m_namedParameters = true;
    bool m_placeholderMode = false;

private:
    QStringList m_parameters;
};

class TVakMSSQLSqlStatement : public TVakSqlStatement
{
public:
    TVakMSSQLSqlStatement() { m_namedParameters = false; }

protected:
    QString GetSelectClause(IVakDbsFieldInfo &fieldInfo, const TSqlSelect &select) override;
    QString GetTopClause(const TSqlSelect &select) override;
};

class TVakH2DatabaseSqlStatement : public TVakMSSQLSqlStatement
{
public:
    QString BuildSelectSql(IVakDbsFieldInfo &fieldInfo, const QString &databaseType, const TSqlSelect &select,
                           bool placeholderMode, bool useParameters) override;

protected:
    QString GetSelectClause(IVakDbsFieldInfo &fieldInfo, const TSqlSelect &select) override;
    QString GetTopClause(const TSqlSelect &select) override;
    QString GetSimpleConditionSql(IVakDbsFieldInfo &fieldInfo, const TSqlSelect &select,
                                  const TSqlSimpleCondition &condition) override;
};

class TVakOracleSqlStatement : public TVakSqlStatement
{
protected:
    QString GetFieldSql(const QString &function, const TSqlField &field) override;
    QString GetWhereClause(IVakDbsFieldInfo &fieldInfo, const TSqlSelect &select) override;
};

// For databases that hold 8-bit text: characters beyond ASCII are searched as wildcards, and the rows checked again.
class TVakNonUnicodeDBSqlStatement : public TVakSqlStatement
{
protected:
    QString GetFunctionValueSql(const QString &function, const QString &value, bool like) override;
    QString GetSimpleConditionSql(IVakDbsFieldInfo &fieldInfo, const TSqlSelect &select,
                                  const TSqlSimpleCondition &condition) override;
};

class TVakADSSqlStatement : public TVakNonUnicodeDBSqlStatement
{
};

class TVakMYSQLSqlStatement : public TVakNonUnicodeDBSqlStatement
{
public:
    QString GetSelectSql(IVakDbsFieldInfo &fieldInfo, const TSqlSelect &select) override;

protected:
    QString GetTopClause(const TSqlSelect &select) override;
};

class TVakMySQLUniSqlStatement : public TVakSqlStatement
{
public:
    QString GetSelectSql(IVakDbsFieldInfo &fieldInfo, const TSqlSelect &select) override;

protected:
    QString GetTopClause(const TSqlSelect &select) override;
};

// Makes a statement of one dialect.
using TVakSqlStatementClass = std::unique_ptr<TVakSqlStatement> (*)();

// One line "name = value" for each pair.
QString JoinNameValueLines(const QStringList &names, const QStringList &values);
