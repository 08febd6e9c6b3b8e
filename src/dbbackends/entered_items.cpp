/*
 * Describes what users enter as kinds of tables with key expressions, and builds the SQL that
 * shows or merges two sets of them. Describe narrows a fixed list to the tables and fields of a
 * given description; Show and TakeOver then work on one kind. Its first table names the kind and
 * decides in TakeOver which items are taken, and the other tables follow by key, except ADDRESS,
 * which decides for itself. The linked tables must be there under their prefixes before the call.
 */
#include "dbbackends/entered_items.h"

#include "base/wide_text.h"
#include "dbbackends/h2_files.h"

namespace
{
struct Kind {
    std::vector<std::pair<QString, QString>> tables; // with the key of its items
    QString caption = {};                            // by which people know an item
    bool isOfOneUser = false;
};
const std::vector<Kind> kinds = {
    {{{u"BESTELL"_s, {}}, {u"SBDETAIL"_s, {}}, {u"BEST_H"_s, {}}}, {}, true},
    {{{u"USERSETTINGS"_s, {}}}, {}, true},
    {{{u"SBADR"_s, u"A_ID"_s}}, u"A_NAME"_s},
    {{{u"USERTAB"_s, u"U_ID"_s}, {u"ADDRESS"_s, u"A_UID"_s}}, u"coalesce(nullif(U_COMPANY, ''), U_NAME)"_s},
    {{{u"ORDERTAB"_s, u"O_ID"_s}, {u"ORDERITEM"_s, u"OI_OID"_s}}, u"concat_ws(' ', O_DISPID, O_COMMENT)"_s},
    // Everybody numbers his notes from 1 on, so they are told apart by what they say.
    {{{u"NOTIZ"_s, u"N_SPRACH,N_TYP,N_KVARI,N_KVER,N_DVER,N_KLFDNR,N_TITEL,N_TEXT"_s}}}};
// An address without a name of its own goes by the name of the user it belongs to.
const QString captionOfAddress = u"coalesce(nullif(A_NAME, ''), (select U_NAME from USERTAB where U_ID = A_UID))"_s;

// For statements: whoever has made the table can have given them any name.
QStringList ListFields(SqlSession &session, const QString &table)
{
    // A table that does not exist gives an empty list, by which Show notices that one side is
    // missing.
    return SelectColumn(session, "select quote_ident(COLUMN_NAME) from INFORMATION_SCHEMA.COLUMNS where TABLE_SCHEMA = "
                                 "'PUBLIC' and TABLE_NAME = %1 order by ORDINAL_POSITION"_L1.arg(Quoted(table)));
}
} // namespace

std::vector<EnteredItems> EnteredItems::Describe(const TVakDataBaseDescription &description, bool hasCommonBasket)
{
    std::vector<EnteredItems> all;
    for (const Kind &kind : kinds) {
        EnteredItems items;
        items.m_caption = kind.caption;
        // A common basket belongs to everybody, but settings stay with one user even then.
        items.m_isOfOneUser = kind.isOfOneUser && !(hasCommonBasket && kind.tables.front().first == "BESTELL"_L1);
        for (const auto &[name, key] : kind.tables) {
            const TVakDataBaseTable *table = description.FindTable(name);
            if (!table)
                continue;
            QStringList fields = key.split(u',');
            fields.removeIf([&](const QString &field) { return !table->FindField(field); }); // of later ones
            items.m_tables << name;
            // One field is its own key, and several are joined to one text, as
            // concat_ws('/',N_SPRACH,N_TYP). Without a field the key is empty, which marks a
            // basket. Tables and keys must stay in step, because GetKey looks up one by the index
            // of the other.
            items.m_keys << (fields.size() < 2 ? fields.value(0) : u"concat_ws('/',"_s + fields.join(u',') + u')');
        }
        // A kind without tables is left out, so GetName has a first table to return.
        if (!items.m_tables.isEmpty())
            all.push_back(items);
    }
    return all;
}

void EnteredItems::Show(SqlSession &sheet) const
{
    for (const QString &table : m_tables) {
        const QStringList places = {u"THEIR_"_s + table, u"MINE_"_s + table};
        QStringList fields, selects;
        for (const QString &place : places)
            fields += ListFields(sheet, place);
        fields.removeDuplicates(); // another edition can have some in addition
        for (const QString &place : places) {
            const QStringList present = ListFields(sheet, place);
            QStringList values;
            // Both sides of a union need the same columns in the same order. If THEIR_ has A, B
            // and MINE_ has A, C, the selects are A, B, null as C and A, null as B, C.
            for (const QString &field : std::as_const(fields))
                values << (present.contains(field) ? field : "null as "_L1 + field);
            if (!present.isEmpty())
                selects << "select "_L1 + values.join(u',') + " from "_L1 + place;
        }
        if (!selects.isEmpty())
            sheet.Execute("create view "_L1 + table + " as "_L1 + selects.join(" union all "_L1));
    }
}

bool EnteredItems::TakeOver(SqlSession &session, QStringList *different) const
{
    if (m_keys.front().isEmpty() || !HasTable(session, "FROM_"_L1 + GetName())) // baskets stay where they are
        return false;
    const QString news = u"select ITEM from NEWS"_s;
    bool hasNews = false;
    session.EnterLevel(1);
    for (qsizetype i = 0; i < m_tables.size(); ++i) {
        const QString &table = m_tables[i];
        const bool isAddress = table == "ADDRESS"_L1; // each of a customer is changed by itself
        const QString key = isAddress ? u"A_ID"_s : m_keys[i];
        // The list of items is made for the first table and again for ADDRESS. ORDERITEM uses that
        // of ORDERTAB, and so does the update of the numbers at the end, so NEWS must not be
        // renewed in between.
        if (i == 0 || isAddress) {
            session.Execute(u"drop table if exists NEWS"_s);
            // An item is listed when it is missing here or was saved later there. Stamps of 5
            // there and 3 here list it, 5 and 5 do not; one that exists only here has no THERE,
            // and the comparison with null leaves it out.
            session.Execute(
                "create local temporary table NEWS (ITEM varchar primary key) as select ITEM from (select %1 as ITEM, "
                "T_STAMP as THERE, null as HERE from FROM_%2 union all select %1, null, T_STAMP from %2) group by ITEM "
                "having max(HERE) is null or max(HERE) < max(THERE)"_L1.arg(key, table));
            // Must come before the delete below: what NEWS and the table here have in common is
            // just what that delete takes out.
            if (different && !m_caption.isEmpty()) // notes that say the same are the same
                *different += SelectColumn(session, "select %1 from %2 where %3 in (%4)"_L1.arg(
                                                        isAddress ? captionOfAddress : m_caption, table, key, news));
            if (different)
                session.Execute("delete from NEWS where ITEM in (select %1 from %2)"_L1.arg(key, table));
            hasNews = hasNews || !SelectValue(session, news + " fetch first row only"_L1).isEmpty();
        }
        const QStringList there = ListFields(session, "FROM_"_L1 + table);
        QStringList fields = ListFields(session, table);
        // An edition can lack fields of the other, so those are copied that both have.
        fields.removeIf([&](const QString &field) { return !there.contains(field); });
        // Only the selected values change, not the list of target fields. A note whose number is
        // taken here gets a random one of five digits.
        const QString values = fields.join(u',').replace(
            "\"N_LFDNR\""_L1, // others can have numbered a note on the same in the same way
            "case when exists (select 1 from NOTIZ there where there.N_TYP = FROM_NOTIZ.N_TYP and there.N_KVARI = "
            "FROM_NOTIZ.N_KVARI and there.N_LFDNR = FROM_NOTIZ.N_LFDNR) then cast(10000 + rand() * 89999 as int) "
            "|| '' else N_LFDNR end"_L1);
        // An item is replaced as a whole: positions that were removed there disappear here too,
        // and the insert meets no old rows with the same key.
        session.Execute("delete from %1 where %2 in (%3)"_L1.arg(table, key, news));
        session.Execute("insert into %1 (%2) select %3 from FROM_%1 where %4 in (%5)"_L1.arg(table, fields.join(u','),
                                                                                             values, key, news));
    }
    // Quotations with one number were entered apart, but for a quotation and its order.
    if (GetName() == "ORDERTAB"_L1)
        session.Execute(
            "update ORDERTAB set O_DISPID = O_DISPID || '-' || lower(left(rawtohex(hash('SHA-1', O_CTIME)), 4)) where "
            "O_ID in (%1) and O_DISPID in (select O_DISPID %2) and (O_DISPID, O_CTIME) not in (select O_DISPID, "
            "O_CTIME %2)"_L1.arg(news, "from ORDERTAB where O_ID not in (select ITEM from NEWS)"_L1));
    session.LeaveLevel(1, true);
    return hasNews;
}
