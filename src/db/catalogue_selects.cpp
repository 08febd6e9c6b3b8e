/*
 * Assembles select statements over the catalogue's tables as fields, joins, conditions and sort
 * order, which later become SQL text. The methods of TSqlDbsSelect add joins and conditions piece
 * by piece, and the Build methods of the derived classes combine them into whole statements. Each
 * Build method clears the select first, directly or through the method it calls, so extra
 * conditions have to be added after it. The list of joins is shared state: its length also
 * supplies the aliases under which translated texts are joined.
 */
#include "db/catalogue_selects.h"

namespace
{
const QString conjunction = u"and"_s;
const QString disjunction = u"or"_s;
const QString equal = u"="_s;
const QString unequal = u"<>"_s;
const QString like = u"like"_s;
} // namespace

// Joins table under alias where all the field pairs match. The first name of a pair belongs to
// leftTable, the second to the joined table; qualifying the second by alias is what allows a table
// to be joined to itself.
void TSqlDbsSelect::AddKeyJoin(TSqlJoin::Type type, const QString &leftTable, const QString &table,
                               const QString &alias, FieldPairs pairs)
{
    TSqlCondition on;
    for (const auto &[left, right] : pairs)
        on.AddFieldCompare(conjunction, leftTable, left, equal, alias, right);
    TSqlJoin join;
    join.SetJoin(type, leftTable, table, alias, on);
    joins.Add(join);
}

// An inner join drops rows that have no matching MAT row; the left outer join keeps them with null
// material fields.
void TSqlDbsSelect::AddMatJoin(const QString &rowTable, const QString &alias, bool inner)
{
    AddKeyJoin(inner ? TSqlJoin::Inner : TSqlJoin::LeftOuter, rowTable, u"MAT"_s, alias,
               {{u"K_MATNR"_s, u"M_MATNR"_s}, {u"K_MVER"_s, u"M_VER"_s}});
}

// Joins KAPITEL to the rows that refer to it: the node key on the left is matched with the K_V...
// fields on the right. A node that is referred to three times therefore yields three rows, and one
// without references yields a single row with nulls under alias.
void TSqlDbsSelect::AddKapitelReferenceJoin(const QString &table, const QString &alias)
{
    AddKeyJoin(TSqlJoin::LeftOuter, table, u"KAPITEL"_s, alias,
               {{u"K_SPRACH"_s, u"K_VSPRACH"_s}, {u"K_KNOTEN"_s, u"K_VKNOTEN"_s}, {u"K_KNVER"_s, u"K_VKNVER"_s}});
}

void TSqlDbsSelect::AddDokulinkReferenceJoin(const QString &table, const QString &alias)
{
    AddKeyJoin(TSqlJoin::LeftOuter, table, u"DOKULINK"_s, alias,
               {{u"D_SPRACH"_s, u"D_VSPRACH"_s}, {u"D_KNOTEN"_s, u"D_VKNOTEN"_s}, {u"D_KNVER"_s, u"D_VKNVER"_s}});
}

// The language of the document comes from D_DSPRACH of the link; D_SPRACH of DOKULINK belongs to
// the link's own key and must not be used here.
void TSqlDbsSelect::AddDokuJoinFromDokulink(const QString &alias)
{
    AddKeyJoin(TSqlJoin::LeftOuter, u"DOKULINK"_s, u"DOKU"_s, alias,
               {{u"D_DSPRACH"_s, u"D_SPRACH"_s}, {u"D_NR"_s, u"D_NR"_s}, {u"D_VER"_s, u"D_VER"_s}});
}

// The document version is K_NRVER, not K_KNVER, which is the version of the chapter node.
void TSqlDbsSelect::AddDokuJoinFromKapitel(const QString &alias)
{
    AddKeyJoin(TSqlJoin::LeftOuter, u"KAPITEL"_s, u"DOKU"_s, alias,
               {{u"K_DSPRACH"_s, u"D_SPRACH"_s}, {u"K_NR"_s, u"D_NR"_s}, {u"K_NRVER"_s, u"D_VER"_s}});
}

// Joins the text whose number is in textField, in the wanted language or, with fallback, in the
// first fallback language that has one. With language DE and fallbacks EN, FR, the EN text joins
// only if there is no DE text, and the FR text only if there is neither DE nor EN. All tests are
// part of the join condition; in the where clause they would remove rows that have no text at all.
void TSqlDbsSelect::AddSpracheJoin(const QString &table, const QString &tableAlias, const QString &spracheAlias,
                                   const QString &textField, const QString &language, bool upper, TVakDbsBase &database,
                                   bool fallback)
{
    const QString owner = table + u'.' + textField;
    TSqlCondition texts;
    {
        TSqlCondition primary;
        if (upper) {
            const QString function = u"upper"_s;
            primary.AddFunctionCompare(conjunction, function, spracheAlias, u"S_SPRACH"_s, equal, function, language);
            primary.AddFunctionCompare(conjunction, function, spracheAlias, u"S_FELD"_s, equal, function, owner);
        } else {
            primary.AddValueCompare(conjunction, spracheAlias, u"S_SPRACH"_s, equal, language);
            primary.AddValueCompare(conjunction, spracheAlias, u"S_FELD"_s, equal, owner);
            // An empty text must not count as a hit, because the fallback branches below ignore
            // empty texts too. Otherwise the empty text and a fallback text would both join and
            // double the row.
            primary.AddValueCompare(conjunction, spracheAlias, u"S_BENENN"_s, unequal, {});
        }
        texts.AddCondition(conjunction, primary);
    }

    // Each fallback language counts only where no language before it has a text.
    QStringList before = {language};
    const QStringList fallbacks = fallback ? database.GetConfig().GetLanguagesFallback() : QStringList();
    TSqlCondition others;
    for (const QString &code : fallbacks) {
        // The wanted language may also be in the fallback list; the primary condition already
        // covers it.
        if (code == language)
            continue;
        TSqlSelect earlier;
        earlier.SetMainTable(TextTable);
        earlier.fields.AddField(TextTable, u"S_FELD"_s);
        // Ties the subselect to the current row of the outer statement through tableAlias, so it
        // looks only at texts with the same number.
        earlier.where.AddFieldCompare(conjunction, TextTable, u"S_TEXTNR"_s, equal, tableAlias, textField);
        earlier.where.AddValueCompare(conjunction, TextTable, u"S_FELD"_s, equal, owner);
        TSqlCondition languages;
        for (const QString &earlierCode : before)
            languages.AddValueCompare(disjunction, TextTable, u"S_SPRACH"_s, equal, earlierCode);
        // The languages are added as one group, since their "or" must not mix with the "and" of
        // the other compares.
        earlier.where.AddCondition(conjunction, languages);
        earlier.where.AddValueCompare(conjunction, TextTable, u"S_BENENN"_s, unequal, {});

        TSqlCondition one;
        one.AddValueCompare(conjunction, spracheAlias, u"S_FELD"_s, equal, owner);
        one.AddValueCompare(conjunction, spracheAlias, u"S_SPRACH"_s, equal, code);
        one.AddValueCompare(conjunction, spracheAlias, u"S_BENENN"_s, unequal, {});
        one.AddCondition(conjunction, CreateNotExistsCondition(earlier, database));
        others.AddCondition(disjunction, one);
        // Only now does this language count as an earlier one; added before the subselect, it
        // would exclude itself.
        before << code;
    }
    if (others.Count() > 0)
        texts.AddCondition(disjunction, others);

    TSqlCondition on;
    on.AddFieldCompare(conjunction, tableAlias, textField, equal, spracheAlias, u"S_TEXTNR"_s);
    on.AddCondition(conjunction, texts);
    TSqlJoin join;
    join.SetJoin(TSqlJoin::LeftOuter, table, TextTable, spracheAlias, on);
    joins.Add(join);
}

// Adds the search value of one column to the where clause. An empty value means no restriction.
// The type of the field decides between "=" and "like" and whether both sides go through upper();
// for a field GetFieldInfo doesn't know, the value is compared without upper(), by "=" in an exact
// search and by "like" otherwise.
void TSqlDbsSelect::AddFieldCondition(TVakDbsBase &database, const QString &tableAlias, const QString &value,
                                      const TStuecklistenFeld &column)
{
    if (value.isEmpty())
        return;
    quint8 type = 0;
    int length = 0;
    bool caseInsensitive = false;
    const bool known =
        database.GetFieldInfo(column.GetTableName(), column.GetFieldName(), type, length, caseInsensitive, false);
    QString function;
    QString comparison;
    if (column.ExactSearch) {
        comparison = known && (type == dtMemo || type == dtEnumSet) ? like : equal;
    } else {
        if (known && (type == dtString || type == dtBoolean) && !HasNoCasedLetters(value))
            function = u"upper"_s;
        comparison = known && type == dtInteger ? equal : like;
    }
    // As a number "0*" would be an error; as texts the two can be compared.
    bool isNumber = true;
    if (known && type == dtInteger)
        value.trimmed().toInt(&isNumber);
    if (!isNumber) {
        // For an integer field, "12" converts and stays a plain "=", while "0*" fails and becomes
        // upper(field) like upper("0*"), or "=" in an exact search.
        function = u"upper"_s;
        comparison = column.ExactSearch ? equal : like;
    }
    if (!column.SearchDisjunctive) {
        where.AddFunctionCompare(conjunction, function, tableAlias, column.GetFieldName(), comparison, function, value);
        return;
    }
    const QString &table = column.GetTableName();
    // Several values for a disjunctive column are alternatives. The first call creates a group and
    // later calls extend it in place, so A and then B give (field = A or field = B), which is
    // still combined by "and" with the other columns.
    if (TSqlCondition *group = where.FindConditionOfField(table, column.GetFieldName())) {
        group->AddFunctionCompare(disjunction, function, table, column.GetFieldName(), comparison, function, value);
        return;
    }
    TSqlCondition group;
    group.AddFunctionCompare(conjunction, function, table, column.GetFieldName(), comparison, function, value);
    where.AddCondition(conjunction, group);
}

// Returns the field to select for a column, without adding it to fields. For a multi-language
// column it also adds the text join and returns the text in place of the text number.
TSqlField TSqlDbsSelect::AddColumnField(const QString &table, const QString &tableAlias,
                                        const TStuecklistenFeld &column, TVakDbsBase &database, bool upper)
{
    if (!column.multiLanguage)
        return {tableAlias, column.GetFieldName()};
    // The number of joins makes the alias unique: with one join present the next text is s1, and
    // as its join is then added, the one after is s2.
    const QString alias = u's' + QString::number(joins.Count());
    AddSpracheJoin(table, tableAlias, alias, column.GetFieldName(), column.Sprache, upper, database, true);
    return {alias, u"S_BENENN"_s};
}

// Embeds the subselect as SQL text together with its parameter values. They have to stay in the
// order GetParameters gives them, as the names aren't passed on.
TSqlCondition CreateNotExistsCondition(const TSqlSelect &subSelect, TVakDbsBase &database)
{
    const auto statement = database.CreateSqlStatement();
    const QString sql = statement->BuildSelectSql(database, database.GetDatabaseTyp(), subSelect, true, true);
    QStringList names;
    QStringList values;
    statement->GetParameters(names, values);
    TSqlCondition condition;
    condition.AddExists(conjunction, sql, values);
    condition.ToggleNot();
    return condition;
}

// Selects the rows of table to which no other row refers, by an outer self join that keeps only
// rows without a partner. fieldNames receives the selected fields in order, including the
// reference field at the end, so it has one entry more than columns.
void TAtelionSqlSelect::BuildUnreferenced(const QString &table, const QString &prefix, const QString &alias,
                                          const TStuecklistenFelder &columns, QStringList &fieldNames,
                                          TVakDbsBase &database)
{
    Clear();
    SetMainTable(table);
    if (table == "KAPITEL"_L1)
        AddKapitelReferenceJoin(table, alias);
    else
        AddDokulinkReferenceJoin(table, alias);
    for (int i = 0; i < columns.Count(); ++i)
        fields.Add(AddColumnField(table, table, columns.GetFeld(i), database, false));
    // A joined row has matched on this field, so it can't be null there; null means that no
    // referring row was found.
    const QString reference = prefix + u"VKNOTEN"_s;
    fields.AddField(alias, reference);
    where.AddIsNull(conjunction, alias, reference);

    // Taken from fields instead of columns, because a multi-language column is selected as
    // S_BENENN.
    fieldNames.clear();
    for (int i = 0; i < fields.Count(); ++i)
        fieldNames << fields.GetField(i).field;
    // Sorts by the parts of the key, but only by those that are among the requested columns.
    for (const QString &key : {u"SPRACH"_s, u"KNOTEN"_s, u"KNVER"_s, u"LFDNR"_s}) {
        if (columns.FindFeldByParts(table, prefix + key))
            orderBy.AddOrderField(table, prefix + key, omAscending);
    }
}

void TAtelionSqlSelect::BuildUnreferencedKapitelSelect(const TStuecklistenFelder &columns, QStringList &fieldNames,
                                                       TVakDbsBase &database)
{
    BuildUnreferenced(u"KAPITEL"_s, u"K_"_s, u"kverw"_s, columns, fieldNames, database);
}

void TAtelionSqlSelect::BuildUnreferencedDokulinkSelect(const TStuecklistenFelder &columns, QStringList &fieldNames,
                                                        TVakDbsBase &database)
{
    BuildUnreferenced(u"DOKULINK"_s, u"D_"_s, u"dlverw"_s, columns, fieldNames, database);
}

void TAtelionSqlSelect::BuildUnreferencedDokulinkSelectWithoutRoot(const TStuecklistenFelder &columns,
                                                                   QStringList &fieldNames, TVakDbsBase &database)
{
    // Has to come before the root condition, since it clears the select.
    BuildUnreferencedDokulinkSelect(columns, fieldNames, database);
    TSqlCondition root;
    root.AddValueCompare(conjunction, u"DOKULINK"_s, u"D_KNOTEN"_s, equal, u"0"_s);
    root.AddValueCompare(conjunction, u"DOKULINK"_s, u"D_KNVER"_s, equal, {});
    // Negates both compares together, so a node "0" with a different version stays in the result.
    root.ToggleNot();
    where.AddCondition(conjunction, root);
}

void TPartsListSqlSelect::AddColumn(const QString &tableAlias, const TStuecklistenFeld &column, TVakDbsBase &database,
                                    bool upper)
{
    fields.Add(AddColumnField(column.GetTableName(), tableAlias, column, database, upper));
}

void TPartsListSqlSelect::AddValueCondition(const QString &table, const QString &field, const QString &value)
{
    where.AddValueCompare(conjunction, table, field, equal, value);
}

// Selects all described fields of the link table and then of DOKU, adding a column for each field
// so that both lists run in step. This holds only if columns is empty on entry, as it isn't
// cleared here. The alias "d" must be the one the caller used for its DOKU join.
void TVakDokuSqlSelect::SelectFieldsAndKey(TVakDbsBase &database, const QString &linkTable,
                                           TStuecklistenFelder &columns, const QStringList &keyFields,
                                           const QStringList &values)
{
    const auto description = database.GetConfig().GetDataBaseDescription();
    for (const auto &[table, alias] : {std::pair{linkTable, linkTable}, {u"DOKU"_s, u"d"_s}}) {
        const TVakDataBaseTable *described = description->FindTable(table);
        // A table missing from the description contributes no fields.
        for (int i = 0; described && i < described->FieldCount(); ++i) {
            const QString &field = described->GetField(i).GetName();
            fields.AddField(alias, field);
            columns.AddFeld(std::make_unique<TStuecklistenFeld>(table + u'.' + field));
        }
    }
    // values may be shorter than keyFields and then restricts only the leading fields: two values
    // for DOKULINK compare D_KVARI and D_KVER. It must not be longer, as keyFields is indexed by
    // the same counter.
    for (qsizetype i = 0; i < values.size(); ++i)
        where.AddValueCompare(conjunction, linkTable, keyFields.at(i), equal, values.at(i));
}

// The values must follow the order of the key fields listed below, beginning with D_KVARI.
void TVakDokuSqlSelect::BuildDokulinkDokuSelect(TVakDbsBase &database, TStuecklistenFelder &columns,
                                                const QStringList &values)
{
    Clear();
    SetMainTable(u"DOKULINK"_s);
    AddDokuJoinFromDokulink(u"d"_s);
    SelectFieldsAndKey(
        database, u"DOKULINK"_s, columns,
        {u"D_KVARI"_s, u"D_KVER"_s, u"D_MATNR"_s, u"D_MVER"_s, u"D_DSPRACH"_s, u"D_KNOTEN"_s, u"D_KNVER"_s}, values);
}

// Here the values are language, node and node version, in this order; giving only the first two
// selects every version of the node.
void TVakDokuSqlSelect::BuildKapitelDokuSelect(TVakDbsBase &database, TStuecklistenFelder &columns,
                                               const QStringList &values)
{
    Clear();
    SetMainTable(u"KAPITEL"_s);
    AddDokuJoinFromKapitel(u"d"_s);
    SelectFieldsAndKey(database, u"KAPITEL"_s, columns, {u"K_SPRACH"_s, u"K_KNOTEN"_s, u"K_KNVER"_s}, values);
}
