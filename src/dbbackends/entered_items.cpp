#include "dbbackends/entered_items.h"

#include "base/number_date_text.h"
#include "base/wide_text.h"

namespace
{
// The tables of each kind with the key of its items, whose last field can be counted on.
const std::vector<std::vector<std::pair<QString, QString>>> kinds = {
    {{u"BESTELL"_s, u"B_USER,B_SATZID,B_LFDNR"_s}, {u"SBDETAIL"_s, u"B_USER,B_SATZID,B_LFDNR"_s}},
    {{u"BEST_H"_s, u"B_USER,B_SATZID"_s}},
    {{u"NOTIZ"_s, u"N_TYP,N_KVARI,N_KVER,N_DVER,N_KLFDNR,N_LFDNR"_s}},
    {{u"ORDERTAB"_s, u"O_ID"_s}, {u"ORDERITEM"_s, u"OI_OID"_s}},
    {{u"USERTAB"_s, u"U_ID"_s}},
    {{u"ADDRESS"_s, u"A_ID"_s}},
    {{u"SBADR"_s, u"A_ID"_s}},
    {{u"USERSETTINGS"_s, u"US_USERID"_s}}};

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
    for (const auto &tables : kinds) {
        EnteredItems items;
        for (const auto &[name, key] : tables) {
            const TVakDataBaseTable *table = description.FindTable(name);
            if (!table)
                continue;
            Part part{.table = name, .key = key.split(u','), .fields = {}, .blobs = {}};
            part.key.removeIf([&](const QString &field) { return !table->HasField(field); }); // of a later version
            for (const TVakDataBaseField &field : table->fields)
                (field.GetFieldType() == dtBlob ? part.blobs : part.fields) << field.GetName();
            if (part.key.isEmpty()) // a table in a form of its own
                part.key = table->GetPrimaryIndex() ? table->GetPrimaryIndex()->Fields : part.fields;
            items.m_parts.push_back(part);
        }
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

bool EnteredItems::AreOfUser() const
{
    return m_parts.front().key.constFirst() == "B_USER"_L1;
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

QString EnteredItems::SelectKeys() const
{
    return "select distinct %1 from %2"_L1.arg(Join(m_parts.front().key), GetTable());
}

QString EnteredItems::SelectNew(const QString &place, const QString &other) const
{
    QStringList selects;
    for (const Part &part : m_parts) {
        // Another blob comes with another time stamp.
        selects << "select %1 from (select %2 from %3 except select %2 from %4)"_L1.arg(
            Join(part.key), Join(part.fields), place + part.table, other + part.table);
    }
    return selects.join(" union "_L1);
}

QString EnteredItems::SelectChanged(const QString &place, const QString &other) const
{
    return SelectNew(place, other) + " union "_L1 + SelectNew(other, place);
}

static void Replace(SqlSession &session, const QString &table, const QString &source, const QStringList &fields,
                    const QString &condition = {})
{
    session.Execute("delete from "_L1 + table + condition);
    session.Execute("insert into %1 (%2) select %2 from %3"_L1.arg(table, Join(fields), source) + condition);
}

bool EnteredItems::Choose(SqlSession &session, const QString &keys) const
{
    // H2 would look for them again with each row.
    session.Execute("drop table if exists CHOSEN_"_L1 + GetTable());
    session.Execute("create local temporary table CHOSEN_%1 as %2"_L1.arg(GetTable(), keys));
    return !session.Select(SelectChosen())->IsEof();
}

void EnteredItems::Take(SqlSession &session) const
{
    for (const Part &part : m_parts)
        Replace(session, part.table, there + part.table, part.fields + part.blobs,
                " where (%1) in (%2)"_L1.arg(Join(part.key), SelectChosen()));
}

void EnteredItems::Remember(SqlSession &session) const
{
    for (const Part &part : m_parts)
        Replace(session, known + part.table, there + part.table, part.fields);
}

bool EnteredItems::IsTaken(SqlSession &session, const QStringList &key) const
{
    const Part &part = m_parts.front();
    return std::ranges::any_of(QStringList{here, there}, [&](const QString &place) {
        return !session.Select("select 1 from "_L1 + place + part.table + Where(part.key), key)->IsEof();
    });
}

void EnteredItems::Rename(SqlSession &session, const QStringList &key, QStringList newKey) const
{
    for (QString &last = newKey.last(); IsTaken(session, newKey);)
        last = (last.isEmpty() || IsIntegerText(last))
                   ? QString::number(last.toInt() + 1).rightJustified(last.size(), u'0')
                   : NewGuidText();
    for (const Part &part : m_parts)
        session.Update("update %1 set %2 = ?"_L1.arg(part.table, part.key.join(" = ?, "_L1)) + Where(part.key),
                       std::array{newKey + key});
}
