#include "dbbackends/entered_items.h"

#include "base/number_date_text.h"
#include "base/wide_text.h"
#include "dbbackends/h2_files.h"

namespace
{
const QString quotationNumber = u"O_DISPID"_s;

struct Kind {
    std::vector<std::pair<QString, QString>> tables; // with the key of its items, whose last field can be counted on
    QString name = {};
};
const std::vector<Kind> kinds = {
    {{{u"BESTELL"_s, u"B_USER,B_SATZID,B_LFDNR"_s}, {u"SBDETAIL"_s, u"B_USER,B_SATZID,B_LFDNR"_s}}},
    {{{u"BEST_H"_s, u"B_USER,B_SATZID"_s}}},
    {{{u"NOTIZ"_s, u"N_SPRACH,N_TYP,N_KVARI,N_KVER,N_DVER,N_KLFDNR,N_LFDNR"_s}}, u"N_TITEL"_s},
    {{{u"ORDERTAB"_s, u"O_ID"_s}, {u"ORDERITEM"_s, u"OI_OID"_s}}, quotationNumber},
    {{{u"USERTAB"_s, u"U_ID"_s}, {u"ADDRESS"_s, u"A_UID"_s}}, u"U_COMPANY"_s},
    {{{u"SBADR"_s, u"A_ID"_s}}},
    {{{u"USERSETTINGS"_s, u"US_USERID"_s}}}};

QString Where(const QStringList &key)
{
    return " where "_L1 + key.join(" = ? and "_L1) + " = ?"_L1;
}

QString Join(const QStringList &fields)
{
    return fields.join(u',');
}
} // namespace

std::vector<EnteredItems> EnteredItems::Describe(const TVakDataBaseDescription &description)
{
    std::vector<EnteredItems> all;
    for (const Kind &kind : kinds) {
        EnteredItems items;
        for (const auto &[name, key] : kind.tables) {
            const TVakDataBaseTable *table = description.FindTable(name);
            if (!table)
                continue;
            Part part{.table = name, .key = key.split(u','), .fields = {}, .blobs = {}};
            part.key.removeIf([&](const QString &field) { return !table->HasField(field); }); // of a later version
            for (const TVakDataBaseField &field : table->fields)
                (field.GetFieldType() == dtBlob ? part.blobs : part.fields) << field.GetName();
            if (table->HasField(kind.name))
                items.m_nameField = kind.name;
            items.m_parts.push_back(part);
        }
        items.m_isCustomer = kind.name == "U_COMPANY"_L1 && description.FindField(u"ORDERTAB"_s, u"O_UID"_s);
        if (!items.m_parts.empty())
            all.push_back(items);
    }
    return all;
}

QStringList EnteredItems::GetTables() const
{
    QStringList tables;
    for (const Part &part : m_parts)
        tables << part.table;
    return tables;
}

void EnteredItems::KeepFields(const QString &table, const QStringList &present)
{
    for (Part &part : m_parts) {
        for (QStringList *fields : {&part.fields, &part.blobs}) {
            if (part.table == table)
                fields->removeIf([&](const QString &field) { return !present.contains(field); });
        }
    }
}

QString EnteredItems::SelectStates() const
{
    QStringList rows;
    for (const Part &part : m_parts) {
        // Another blob comes with another time stamp, which else means nothing.
        QStringList values = part.fields;
        if (part.blobs.isEmpty())
            values.removeAll("T_STAMP"_L1);
        for (QString &value : values)
            value = "'%1 ' || nullif(%1 || '', '')"_L1.arg(value);
        rows << "select %1, ora_hash(concat_ws(',', %2)) as STATE from %3"_L1.arg(Join(part.key), Join(values),
                                                                                  part.table);
    }
    const QString key = Join(m_parts.front().key);
    return "select %1, sum(STATE) as STATE from (%2) group by %1"_L1.arg(key, rows.join(" union all "_L1));
}

QString EnteredItems::SelectLost() const
{
    const QString had = "select * from (%1 union %2)"_L1.arg(SelectKnown(), SelectSeen());
    const QString key = Join(m_parts.front().key);
    const QString deleted = "select %1,0 from (%2) except select %1,0 from %3"_L1.arg(key, had, GetName());
    return "(%1 except (%2)) union (%3)"_L1.arg(had, SelectStates(), deleted);
}

QString EnteredItems::SelectKeys(const QString &states) const
{
    return "select distinct %1 from (%2)"_L1.arg(Join(m_parts.front().key), states);
}

QString EnteredItems::SelectChanged(const QString &states, const QString &others) const
{
    return SelectKeys("(%1 except %2) union all (%2 except %1)"_L1.arg(states, others));
}

QString EnteredItems::SelectNew(const QString &own, const QString &states) const
{
    // What was changed back somewhere counts as changed in each copy. It comes all the same, unless it was deleted.
    const QString keys = "(%1) union (%2 except %3 except %4)"_L1.arg(
        SelectKeys("%1 except %2 except %3 except %4"_L1.arg(own, states, SelectKnown(), SelectSeen())),
        SelectKeys(own), SelectKeys(states), SelectKeys(SelectSeen() + " where STATE = 0"_L1));
    return m_isCustomer
               ? "%1 union (select O_UID from ORDERTAB intersect select U_ID from %2USERTAB except select U_ID "
                 "from USERTAB)"_L1.arg(keys, from) // quotations bring theirs
               : keys;
}

QString EnteredItems::Keep(SqlSession &session, const QString &name, const QString &select) const
{
    session.Execute("drop table if exists "_L1 + name + GetName());
    session.Execute("create local temporary table %1 as %2"_L1.arg(name + GetName(), select));
    return "select * from "_L1 + name + GetName();
}

bool EnteredItems::Choose(SqlSession &session, const QString &keys) const
{
    return !session.Select(Keep(session, "CHOSEN_"_L1, keys))->IsEof(); // H2 would look for them again with each row
}

void EnteredItems::Take(SqlSession &session) const
{
    if (m_isCustomer) // who is deleted there stays for his quotations here
        session.Execute("delete from CHOSEN_USERTAB where U_ID in (select O_UID from ORDERTAB) and U_ID not in (select "
                        "U_ID from %1USERTAB)"_L1.arg(from));
    for (const Part &part : m_parts) {
        const QString chosen = " where (%1) in (%2)"_L1.arg(Join(part.key), SelectChosen());
        session.Execute("delete from "_L1 + part.table + chosen);
        session.Execute("insert into %1 (%2) select %2 from %3"_L1.arg(part.table, Join(part.fields + part.blobs),
                                                                       from + part.table) +
                        chosen);
    }
}

void EnteredItems::MakeKnown(SqlSession &session) const
{
    QStringList key = m_parts.front().key;
    for (QString &field : key) // another edition can have longer ones
        field = "cast(%1 as varchar) as %1"_L1.arg(field);
    for (const auto name : {"KNOWN_"_L1, "SEEN_"_L1})
        session.Execute("create table if not exists %1 as select %2,STATE from (%3) with no data"_L1.arg(
            name + GetName(), Join(key), SelectStates()));
}

bool EnteredItems::HasSeen(SqlSession &session) const
{
    return HasTable(session, "SEEN_"_L1 + GetName());
}

QString EnteredItems::GetStamp(SqlSession &session) const
{
    return SelectValue(session, "select REMARKS from INFORMATION_SCHEMA.TABLES where TABLE_NAME = ?"_L1,
                       {"KNOWN_"_L1 + GetName()});
}

void EnteredItems::SetStamp(SqlSession &session, const QString &stamp) const
{
    session.Execute("comment on table KNOWN_%1 is '%2'"_L1.arg(GetName(), stamp));
}

void EnteredItems::Remember(SqlSession &session, const QString &states) const
{
    session.Execute("delete from KNOWN_"_L1 + GetName());
    session.Execute("insert into KNOWN_%1 %2"_L1.arg(GetName(), states));
}

void EnteredItems::Forget(SqlSession &session, const QString &keys, const QString &kept) const
{
    session.Execute("delete from KNOWN_%1 where (%2) in (%3) and (%2,STATE) not in (%4)"_L1.arg(
        GetName(), Join(m_parts.front().key), keys, kept));
}

void EnteredItems::See(SqlSession &session, const QString &states) const
{
    session.Execute("insert into SEEN_%1 select * from (%2) except %3"_L1.arg(GetName(), states, SelectSeen()));
}

bool EnteredItems::IsTaken(SqlSession &session, const QStringList &key) const
{
    const Part &part = m_parts.front();
    return std::ranges::any_of(QStringList{QString(), from}, [&](const QString &place) {
        return !session.Select("select 1 from "_L1 + place + part.table + Where(part.key), key)->IsEof();
    });
}

QString EnteredItems::Rename(SqlSession &session, const QStringList &key) const
{
    QStringList newKey = key;
    for (QString &last = newKey.last(); IsTaken(session, newKey);)
        last = (last.isEmpty() || IsIntegerText(last))
                   ? QString::number(last.toInt() + 1).rightJustified(last.size(), u'0')
                   : NewGuidText();
    for (const Part &part : m_parts)
        session.Update("update %1 set %2 = ?"_L1.arg(part.table, part.key.join(" = ?, "_L1)) + Where(part.key),
                       std::array{newKey + key});
    if (m_parts.back().table == "ADDRESS"_L1) // quotations name them, so only those change that theirs would meet
        session.Update("update ADDRESS set A_ID = cast(random_uuid() as varchar) where A_UID = ? and A_ID in "
                       "(select A_ID from %1ADDRESS)"_L1.arg(from),
                       std::array{newKey});
    if (m_nameField.isEmpty() || m_nameField == quotationNumber)
        return {};
    const Part &part = m_parts.front();
    return SelectValue(session, "select %1 from %2"_L1.arg(m_nameField, part.table) + Where(part.key), newKey);
}

QStringList EnteredItems::GiveOwnNumbers(SqlSession &session) const
{
    if (m_nameField != quotationNumber)
        return {};
    const QString known = "(select O_ID from KNOWN_ORDERTAB)"_L1, number = "O_DISPID || '-' || left(O_ID, 4)"_L1;
    const QString taken =
        " where O_ID not in %1 and O_DISPID in (select O_DISPID from ORDERTAB where O_ID in %1)"_L1.arg(known);
    const QStringList numbers = SelectColumn(session, "select "_L1 + number + " from ORDERTAB"_L1 + taken);
    session.Execute("update ORDERTAB set O_DISPID = "_L1 + number + taken);
    return numbers;
}
