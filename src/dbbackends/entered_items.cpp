#include "dbbackends/entered_items.h"

#include "base/wide_text.h"
#include "dbbackends/h2_files.h"

namespace
{
struct Kind {
    std::vector<std::pair<QString, QString>> tables; // with the key of its items
    QString name = {};
    bool isOfOneUser = false;
};
const std::vector<Kind> kinds = {{{{u"BESTELL"_s, {}}, {u"SBDETAIL"_s, {}}, {u"BEST_H"_s, {}}}, {}, true},
                                 {{{u"USERSETTINGS"_s, {}}}, {}, true},
                                 {{{u"SBADR"_s, u"A_ID"_s}}},
                                 {{{u"USERTAB"_s, u"U_ID"_s}}, u"U_COMPANY"_s},
                                 {{{u"ADDRESS"_s, u"A_ID"_s}}, u"A_NAME"_s}, // before the quotations, which name them
                                 {{{u"ORDERTAB"_s, u"O_ID"_s}, {u"ORDERITEM"_s, u"OI_OID"_s}}, u"O_DISPID"_s},
                                 // Everybody numbers his notes from 1 on, so they are told apart by what they say.
                                 {{{u"NOTIZ"_s, u"N_SPRACH,N_TYP,N_KVARI,N_KVER,N_DVER,N_KLFDNR,N_TITEL,N_TEXT"_s}}}};

const QString mine = u"MINE_"_s, theirs = u"THEIR_"_s, from = u"FROM_"_s;

// For statements: whoever has made the table can have given them any name.
QStringList ListFields(SqlSession &session, const QString &table)
{
    return SelectColumn(session, "select quote_ident(COLUMN_NAME) from INFORMATION_SCHEMA.COLUMNS where TABLE_SCHEMA = "
                                 "'PUBLIC' and TABLE_NAME = %1 order by ORDINAL_POSITION"_L1.arg(Quoted(table)));
}
} // namespace

std::vector<EnteredItems> EnteredItems::Describe(const TVakDataBaseDescription &description)
{
    std::vector<EnteredItems> all;
    for (const Kind &kind : kinds) {
        EnteredItems items;
        items.m_isOfOneUser = kind.isOfOneUser;
        for (const auto &[name, key] : kind.tables) {
            const TVakDataBaseTable *table = description.FindTable(name);
            if (!table)
                continue;
            items.m_tables << name;
            Part &part = items.m_parts.emplace_back(name, key.split(u','));
            part.key.removeIf([&](const QString &field) { return !table->FindField(field); }); // of later ones
            items.m_isItsText = part.key.size() > 1;
            if (table->FindField(kind.name))
                items.m_nameField = kind.name;
        }
        if (!items.m_parts.empty())
            all.push_back(items);
    }
    return all;
}

// Another database can lack one.
QString EnteredItems::SelectLists(SqlSession &session, QStringList lists) const
{
    lists.removeIf([&](const QString &list) { return !HasTable(session, list); });
    return lists.isEmpty() ? u"select '', 0 where 1=2"_s : "select * from "_L1 + lists.join(" union select * from "_L1);
}

bool EnteredItems::IsEmpty(SqlSession &session) const
{
    return !HasTable(session, GetName()) ||
           SelectValue(session, "select 1 from %1 fetch first row only"_L1.arg(GetName())).isEmpty();
}

void EnteredItems::MakeLists(SqlSession &session) const
{
    for (const QString &list : GetLists())
        session.Execute("create table if not exists %1 (ITEM varchar, FORM decimal(38))"_L1.arg(list));
}

// When something was saved is no part of its form, and neither is an empty field, which other editions can lack.
QString EnteredItems::SelectForms(SqlSession &session, const QString &place, const QString &items) const
{
    QStringList rows;
    for (const Part &part : m_parts) {
        const QString table = place + part.table;
        QStringList values;
        for (const QString &field : ListFields(session, table)) {
            if (field != "\"T_STAMP\""_L1)
                values << "%1 || nullif(nullif(concat(%2, ''), ''), '0')"_L1.arg(Quoted(field), field);
        }
        values.sort(); // others have them in another order
        if (!values.isEmpty())
            rows << "select %1 as ITEM, cast(substring(hash('SHA-1', concat_ws(',', %2)), 1, 8) as bigint) as FORM "
                    "from %3"_L1.arg(part.GetKey(), values.join(u','), table) +
                        (items.isEmpty() ? QString() : " where %1 in (%2)"_L1.arg(part.GetKey(), items));
    }
    return "select ITEM, sum(FORM) as FORM from ("_L1 + rows.join(" union all "_L1) + ") group by ITEM"_L1;
}

// The list in memory tells whose form counts.
void EnteredItems::Show(SqlSession &sheet) const
{
    const QString list = "SHOWN_"_L1 + GetName();
    sheet.Execute("create table if not exists %1 (ITEM varchar primary key, IS_THEIRS boolean)"_L1.arg(list));
    if (HasTable(sheet, mine + GetName())) {
        sheet.Execute("create local temporary table HIS as "_L1 + SelectForms(sheet, mine));
        sheet.Execute("insert into %1 select ITEM, true from (select * from HIS intersect (%2))"_L1.arg(
            list, SelectLists(sheet, {mine + GetReplaced(), theirs + GetGiven()})));
        sheet.Execute(
            "insert into %1 select distinct ITEM, false from (select * from HIS union (%2)) where ITEM not in "
            "(select ITEM from %1)"_L1.arg(list, SelectLists(sheet, {mine + GetReplaced(), mine + GetGiven()})));
        sheet.Execute(u"drop table HIS"_s);
    }
    for (const Part &part : m_parts) {
        const QStringList places = {theirs, mine};
        QStringList fields, selects;
        for (const QString &place : places)
            fields += ListFields(sheet, place + part.table);
        fields.removeDuplicates(); // another edition can have some in addition
        for (const QString &place : places) {
            const QStringList present = ListFields(sheet, place + part.table);
            if (present.isEmpty())
                continue;
            QStringList values;
            for (const QString &field : std::as_const(fields))
                values << (present.contains(field) ? field : "null as "_L1 + field);
            selects << "select %1 from %2 where %3 not in (select ITEM from SHOWN_%4 where %5 IS_THEIRS)"_L1.arg(
                values.join(u','), place + part.table, part.GetKey(), GetName(), place == mine ? ""_L1 : "not"_L1);
        }
        if (!selects.isEmpty())
            sheet.Execute("create view "_L1 + part.table + " as "_L1 + selects.join(" union all "_L1));
    }
}

QString EnteredItems::SelectItems(const QString &table, const QString &where) const
{
    return "select distinct %1 as ITEM from %2"_L1.arg(std::ranges::find(m_parts, table, &Part::table)->GetKey(),
                                                       table) +
           where;
}

QString EnteredItems::GetItem(const QString &table, const TVakRecord &row) const
{
    QStringList key;
    for (const QString &field : std::ranges::find(m_parts, table, &Part::table)->key)
        key << row.ValueOrEmpty(field);
    return key.join(u'/');
}

QStringList EnteredItems::ListUnchanged(SqlSession &sheet, const QString &items, const QStringList &values) const
{
    return SelectColumn(
        sheet,
        "select ITEM from (%1) where ITEM not in (select ITEM from SHOWN_%2 where not IS_THEIRS)"_L1.arg(items,
                                                                                                         GetName()),
        values);
}

void EnteredItems::TakeOver(SqlSession &own, SqlSession &sheet, const QString &items) const
{
    own.EnterLevel(1);
    Copy(own, items);
    own.Execute("insert into %1 "_L1.arg(GetReplaced()) + SelectForms(own, {}, items));
    own.LeaveLevel(1, true);
    sheet.Execute("merge into SHOWN_%1 select distinct C1, false from (values %2)"_L1.arg(GetName(), items));
}

void EnteredItems::Copy(SqlSession &session, const QString &items) const
{
    for (const Part &part : m_parts) {
        const QString where = " where %1 in (%2)"_L1.arg(part.GetKey(), items), source = from + part.table;
        QStringList fields = ListFields(session, part.table);
        const QStringList there = ListFields(session, source);
        fields.removeIf([&](const QString &field) { return !there.contains(field); });
        session.Execute("delete from "_L1 + part.table + where);
        QString values = fields.join(u',');
        values.replace(
            "\"N_LFDNR\""_L1, // others can have numbered a note on the same in the same way
            "case when exists (select 1 from NOTIZ there where there.N_TYP = FROM_NOTIZ.N_TYP and there.N_KVARI = "
            "FROM_NOTIZ.N_KVARI and there.N_LFDNR = FROM_NOTIZ.N_LFDNR) then cast(10000 + rand() * 89999 as int) "
            "|| '' else N_LFDNR end"_L1);
        if (!fields.isEmpty())
            session.Execute(
                "insert into %1 (%2) select %3 from %4"_L1.arg(part.table, fields.join(u','), values, source) + where);
    }
}

QString EnteredItems::FindNews(SqlSession &session, const QString &his, const QString &place) const
{
    session.Execute("create local temporary table NEWS as %1 except (%2)"_L1.arg(
        SelectForms(session, his), SelectLists(session, {his + GetReplaced(), place + GetGiven()})));
    session.Execute("create local temporary table THERE as "_L1 +
                    (HasTable(session, place + GetName()) ? SelectForms(session, place, u"select ITEM from NEWS"_s)
                                                          : u"select * from NEWS where 1=2"_s));
    const QString same = m_isItsText ? u"ITEM"_s : u"ITEM, FORM"_s;
    session.Execute("delete from NEWS where (%1) in (select %1 from THERE)"_L1.arg(same));
    return SelectValue(session, u"select sum(FORM) from NEWS"_s);
}

QStringList EnteredItems::Give(SqlSession &session, SqlSession &own) const
{
    FindNews(session, from, {});
    const QStringList changedByOthers =
        SelectColumn(session, "select * from THERE where ITEM in (select ITEM from NEWS) except (%1)"_L1.arg(
                                  SelectLists(session, {from + GetReplaced(), from + GetGiven()})));
    QStringList names;
    own.EnterLevel(1);
    for (const QString &item : changedByOthers) {
        const QString key = Rename(own, item);
        session.Update(u"update NEWS set ITEM = ? where ITEM = ?"_s, std::array{QStringList{key, item}});
        if (!m_nameField.isEmpty())
            names << SelectValue(
                own, "select %1 from %2 where %3 = ?"_L1.arg(m_nameField, GetName(), m_parts.front().GetKey()), {key});
    }
    own.Execute("insert into %1 %2 except select * from %1"_L1.arg(GetGiven(), SelectForms(own)));
    own.LeaveLevel(1, true);
    Take(session, SelectForms(session, from, u"select ITEM from NEWS"_s));
    return names;
}

bool EnteredItems::AddMissing(SqlSession &session) const
{
    if (!HasTable(session, from + GetName()))
        return false;
    const QString items = "select %1 as ITEM from "_L1.arg(m_parts.front().GetKey());
    session.Execute(
        "create local temporary table NEWS as %1 except %2"_L1.arg(items + from + GetName(), items + GetName()));
    const bool hasNews = !SelectValue(session, u"select 1 from NEWS fetch first row only"_s).isEmpty();
    if (hasNews)
        Take(session, SelectLists(session, {from + GetGiven()}));
    return hasNews;
}

// The items in NEWS. Theirs may already have a quotation with the same number that was entered apart; a quotation and
// its order were not.
void EnteredItems::Take(SqlSession &session, const QString &given) const
{
    MakeLists(session);
    session.EnterLevel(1);
    Copy(session, u"select ITEM from NEWS"_s);
    session.Execute("insert into %1 select * from (%2) except select * from %1"_L1.arg(GetGiven(), given));
    if (GetName() == "ORDERTAB"_L1) {
        const QString present = u"from ORDERTAB where O_ID not in (select ITEM from NEWS)"_s;
        session.Execute(
            "update ORDERTAB set O_DISPID = O_DISPID || '-' || lower(left(rawtohex(hash('SHA-1', O_CTIME)), "
            "4)) where O_ID in (select ITEM from NEWS) and O_DISPID in (select O_DISPID %1) and (O_DISPID, "
            "O_CTIME) not in (select O_DISPID, O_CTIME %1)"_L1.arg(present));
    }
    session.LeaveLevel(1, true);
}

// His form becomes an item of its own. Returns its key.
QString EnteredItems::Rename(SqlSession &own, const QString &item) const
{
    const QString key = NewGuidText();
    const std::array change{QStringList{key, item}};
    for (const Part &part : m_parts)
        own.Update("update %1 set %2 = ? where %2 = ?"_L1.arg(part.table, part.GetKey()), change);
    for (const QString &list : GetLists())
        own.Update("delete from %1 where ITEM = ?"_L1.arg(list), std::array{QStringList(item)});
    const std::array newKey{QStringList(key)};
    if (GetName() == "ORDERTAB"_L1)
        own.Update(u"update ORDERTAB set O_DISPID = O_DISPID || '-' || left(O_ID, 4) where O_ID = ?"_s, newKey);
    if (GetName() == "USERTAB"_L1) // people find customers by their addresses
        own.Update(u"insert into ADDRESS (A_ID, A_UID, A_NAME, T_STAMP) select U_ID, U_ID, U_COMPANY, T_STAMP from "
                   "USERTAB where U_ID = ?"_s,
                   newKey);
    if (GetName() == "ADDRESS"_L1) { // quotations that only he has were made with his form
        for (const QString &field : {u"O_BILLID"_s, u"O_DELIVID"_s, u"O_DEALADR"_s, u"O_SUPPLADR"_s})
            own.Update(
                "update ORDERTAB set %1 = ? where %1 = ? and O_ID not in (select ITEM from GIVEN_ORDERTAB)"_L1.arg(
                    field),
                change);
    }
    return key;
}
