#pragma once

#include "db/db_base.h"

// Selects that know the catalogue's tables: the joins that its queries need again and again, texts with their fallback
// languages, and search values for configured columns. Open them with TVakDbsBase::OpenSqlSelect.

class TSqlDbsSelect : public TSqlSelect
{
public:
    // The material of a parts-list row. inner drops rows without one.
    void AddMatJoin(const QString &rowTable, const QString &alias, bool inner);
    // The row that refers to a chapter node, or to a node of document links.
    void AddKapitelReferenceJoin(const QString &table, const QString &alias);
    void AddDokulinkReferenceJoin(const QString &table, const QString &alias);
    void AddDokuJoinFromDokulink(const QString &alias);
    void AddDokuJoinFromKapitel(const QString &alias);
    // The text of a multi-language field in a language or, with fallback, in the first fallback language that has one.
    // upper compares language and field without regard to case.
    void AddSpracheJoin(const QString &table, const QString &tableAlias, const QString &spracheAlias,
                        const QString &textField, const QString &language, bool upper, TVakDbsBase &database,
                        bool fallback);
    // What a user searches for in a column. "*" and "?" are wildcards, text in single quotes is meant as it stands;
    // several values of a disjunctive column widen the search. Nothing happens for an empty value.
    void AddFieldCondition(TVakDbsBase &database, const QString &tableAlias, const QString &value,
                           const TStuecklistenFeld &column);

protected:
    // Joins the text of a column and returns the field that holds it; for other columns the column's own field.
    TSqlField AddColumnField(const QString &table, const QString &tableAlias, const TStuecklistenFeld &column,
                             TVakDbsBase &database, bool upper);

private:
    using FieldPairs = std::initializer_list<std::pair<QString, QString>>;
    void AddKeyJoin(TSqlJoin::Type type, const QString &leftTable, const QString &table, const QString &alias,
                    FieldPairs pairs);
};

// "not exists" of a sub-select, as a condition.
TSqlCondition CreateNotExistsCondition(const TSqlSelect &subSelect, TVakDbsBase &database);

// Nodes that nothing refers to. fieldNames receives the names of the selected fields.
class TAtelionSqlSelect : public TSqlDbsSelect
{
public:
    void BuildUnreferencedKapitelSelect(const TStuecklistenFelder &columns, QStringList &fieldNames,
                                        TVakDbsBase &database);
    void BuildUnreferencedDokulinkSelect(const TStuecklistenFelder &columns, QStringList &fieldNames,
                                         TVakDbsBase &database);
    void BuildUnreferencedDokulinkSelectWithoutRoot(const TStuecklistenFelder &columns, QStringList &fieldNames,
                                                    TVakDbsBase &database);

private:
    void BuildUnreferenced(const QString &table, const QString &prefix, const QString &alias,
                           const TStuecklistenFelder &columns, QStringList &fieldNames, TVakDbsBase &database);
};

class TPartsListSqlSelect : public TAtelionSqlSelect
{
public:
    void AddColumn(const QString &tableAlias, const TStuecklistenFeld &column, TVakDbsBase &database, bool upper);
    void AddValueCondition(const QString &table, const QString &field, const QString &value);
};

// Documents with all their fields; columns receives one column for each selected field.
class TVakDokuSqlSelect : public TSqlDbsSelect
{
public:
    // Linked to a part at a node. values: D_KVARI, D_KVER, D_MATNR, D_MVER, D_DSPRACH, D_KNOTEN, D_KNVER.
    void BuildDokulinkDokuSelect(TVakDbsBase &database, TStuecklistenFelder &columns, const QStringList &values);
    // Of a chapter node. values: K_SPRACH, K_KNOTEN, K_KNVER.
    void BuildKapitelDokuSelect(TVakDbsBase &database, TStuecklistenFelder &columns, const QStringList &values);

private:
    void SelectFieldsAndKey(TVakDbsBase &database, const QString &linkTable, TStuecklistenFelder &columns,
                            const QStringList &keyFields, const QStringList &values);
};
