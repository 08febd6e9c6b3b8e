#include "dbbackends/entered_items.h"

#include "base/number_date_text.h"
#include "base/wide_text.h"
#include "dbbackends/h2_files.h"

namespace
{
struct Kind {
    std::vector<std::pair<QString, QString>> tables; // with the key of its items, whose last field can be counted on
    QString name = {};
    bool isOfOneUser = false;
    bool isSingle = false;
};
const std::vector<Kind> kinds = {
    {{{u"BESTELL"_s, u"B_USER,B_SATZID,B_LFDNR"_s}, {u"SBDETAIL"_s, u"B_USER,B_SATZID,B_LFDNR"_s}}, {}, true},
    {{{u"BEST_H"_s, u"B_USER,B_SATZID"_s}}, {}, true, true},
    {{{u"NOTIZ"_s, u"N_SPRACH,N_TYP,N_KVARI,N_KVER,N_DVER,N_KLFDNR,N_LFDNR"_s}}},
    {{{u"ORDERTAB"_s, u"O_ID"_s}, {u"ORDERITEM"_s, u"OI_OID"_s}}, u"O_DISPID"_s},
    {{{u"USERTAB"_s, u"U_ID"_s}, {u"ADDRESS"_s, u"A_UID"_s}}, u"U_COMPANY"_s}, // after the quotations, which need them
    {{{u"SBADR"_s, u"A_ID"_s}}},
    {{{u"USERSETTINGS"_s, u"US_USERID"_s}}, {}, true, true}};

QString Where(const QStringList &key)
{
    return " where "_L1 + key.join(" = ? and "_L1) + " = ?"_L1;
}
} // namespace

std::vector<EnteredItems> EnteredItems::Describe(SqlSession &session)
{
    std::vector<EnteredItems> all;
    for (const Kind &kind : kinds) {
        EnteredItems items;
        items.m_isOfOneUser = kind.isOfOneUser;
        items.m_isSingle = kind.isSingle;
        for (const auto &[name, key] : kind.tables) {
            if (!HasTable(session, name))
                continue;
            const ResultSet::Columns columns = GetColumns(session, name);
            Part part{.table = name, .key = key.split(u','), .fields = {}, .blobs = {}};
            part.key.removeIf([&](const QString &field) { return !columns.names.contains(field); }); // of later ones
            for (qsizetype i = 0; i < columns.names.size(); ++i)
                (columns.infos[size_t(i)].fieldType == dtBlob ? part.blobs : part.fields) << columns.names[i];
            if (columns.names.contains(kind.name))
                items.m_nameField = kind.name;
            items.m_parts.push_back(part);
        }
        const auto quotations = std::ranges::find(all, "ORDERTAB"_L1, &EnteredItems::GetName);
        items.m_isCustomer = kind.name == "U_COMPANY"_L1 && quotations != all.end() && !quotations->IsEmpty(session) &&
                             GetColumns(session, u"ORDERTAB"_s).names.contains("O_UID"_L1);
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

bool EnteredItems::IsEmpty(SqlSession &session) const
{
    return session.Select("select 1 from %1 fetch first row only"_L1.arg(GetName()))->IsEof();
}

void EnteredItems::MakeLists(SqlSession &session) const
{
    for (const auto list : {"KNOWN_"_L1, "SEEN_"_L1})
        session.Execute("create table if not exists %1 (STATE decimal(38))"_L1.arg(list + GetName()));
}

bool EnteredItems::HasLists(SqlSession &session) const
{
    return HasTable(session, "SEEN_"_L1 + GetName());
}

QString EnteredItems::SelectStates(const QString &keys) const
{
    QStringList rows;
    for (const Part &part : m_parts) {
        // Another blob comes with another time stamp, which else means nothing.
        QStringList values = part.fields;
        if (part.blobs.isEmpty())
            values.removeAll("T_STAMP"_L1);
        values.sort(); // other editions have them in another order, and some in addition, which are empty or 0 then
        for (QString &value : values)
            value = "'%1 ' || nullif(nullif(%1 || '', ''), '0')"_L1.arg(value);
        const auto stamp = part.fields.contains("T_STAMP"_L1) ? "T_STAMP"_L1 : "'0'"_L1;
        rows << "select %1, cast(substring(hash('SHA-1', concat_ws(',', %2)), 1, 8) as bigint) as STATE, %3 as STAMP "
                "from %4"_L1.arg(part.key.join(u','), values.join(u','), stamp, part.table);
        if (!keys.isEmpty())
            rows.last() += " where (%1) in (%2)"_L1.arg(part.key.join(u','), keys);
    }
    return "select %1, sum(STATE) as STATE, max(STAMP) as STAMP from (%2) group by %1"_L1.arg(
        GetKey(), rows.join(" union all "_L1));
}

void EnteredItems::Keep(SqlSession &session, const QString &list, const QString &select) const
{
    session.Execute("drop table if exists "_L1 + list + GetName());
    session.Execute("create local temporary table %1 as %2"_L1.arg(list + GetName(), select));
}

QString EnteredItems::Kept(const QString &list, const QString &fields) const
{
    return "select %1 from %2"_L1.arg(fields, list + GetName());
}

QStringList EnteredItems::Join(SqlSession &session, const QString &there, const QString &seenThere, Peer peer) const
{
    const QString key = GetKey(), here = Kept("HERE_"_L1), changed = Kept("CHANGED_"_L1, key), known = SelectKnown();
    Keep(session, "HERE_"_L1, SelectStates());
    Keep(session, "THERE_"_L1, there);
    if (peer == Peer::NewFormer) { // only what is the same in both is known to be in common
        AddSeen(session, known + " except "_L1 + here);
        session.Execute("delete from KNOWN_"_L1 + GetName());
        session.Execute("insert into KNOWN_%1 %2 where STATE in (%3)"_L1.arg(GetName(), here, Kept("THERE_"_L1)));
    }
    Keep(session, "PAST_"_L1, (m_isCustomer ? SelectPast() : known) + " union "_L1 + seenThere);
    Keep(session, "CHANGED_"_L1,
         "%1 where STATE not in (%2) and STATE not in (%3) and STATE not in (%4)"_L1.arg(Kept("THERE_"_L1, key), here,
                                                                                         known, SelectSeen()) +
             (peer == Peer::Beside ? " and (%1) not in (%2)"_L1.arg(key, Kept("HERE_"_L1, key)) : QString()));
    const auto changedByBoth = session.Select(
        "%1 intersect %2 where STATE not in (%3)"_L1.arg(changed, Kept("HERE_"_L1, key), Kept("PAST_"_L1)));
    QStringList names;
    session.EnterLevel(1);
    for (; !changedByBoth->IsEof(); changedByBoth->Next()) {
        if (m_isSingle)
            session.Update("delete from CHANGED_"_L1 + GetName() + Where(m_parts.front().key),
                           std::array{changedByBoth->Row()});
        else
            names << Rename(session, changedByBoth->Row());
    }
    session.LeaveLevel(1, true);
    if (!names.isEmpty())
        Keep(session, "HERE_"_L1, SelectStates());

    const QString needed = m_isCustomer ? " or U_ID in (select O_UID from ORDERTAB where O_ID in (select O_ID from "
                                          "OWN_ORDERTAB)) and U_ID not in (%1)"_L1.arg(Kept("THERE_"_L1, key))
                                        : QString();
    Keep(session, "OWN_"_L1, "%1 where STATE not in (%2)%3"_L1.arg(Kept("HERE_"_L1, "*"_L1), known, needed));
    Keep(session, "GONE_"_L1,
         "%1 where STATE not in (%2) and (%3) not in (%4)"_L1.arg(Kept("HERE_"_L1, key), Kept("OWN_"_L1), key,
                                                                  Kept("THERE_"_L1, key)) +
             (peer == Peer::Shown ? QString() : u" and 1=2"_s));
    session.EnterLevel(1);
    AddSeen(session, "%1 except %2 where STATE not in (%3)"_L1.arg(known, here, Kept("OWN_"_L1)));
    Move(session);
    session.Execute(
        "delete from KNOWN_%1 where STATE in (%2) or STATE not in (%3 where (%4) not in (%5) and (%4) not in "
        "(%6))"_L1.arg(GetName(), Kept("OWN_"_L1), here, key, changed, Kept("GONE_"_L1, key)));
    session.Execute("insert into KNOWN_%1 select STATE from (%2) where STATE not in (%3)"_L1.arg(
        GetName(), SelectStates(changed), Kept("OWN_"_L1)));
    session.LeaveLevel(1, true);
    return names;
}

QString EnteredItems::GetNews(SqlSession &session, const QString &seenThere) const
{
    // The same part can be ordered again.
    Keep(session, "NEWS_"_L1,
         m_isOfOneUser ? "%1 union (%2 intersect (%3))"_L1.arg(Kept("OWN_"_L1), Kept("THERE_"_L1), SelectLost())
                       : "%1 except %2 except (%3)"_L1.arg(Kept("OWN_"_L1), Kept("THERE_"_L1), seenThere));
    return SelectValue(
        session, m_isOfOneUser ? Kept("NEWS_"_L1)
                               : "%1 where STATE in (%2)"_L1.arg(Kept("OWN_"_L1, "max(STAMP)"_L1), Kept("NEWS_"_L1)));
}

void EnteredItems::Take(SqlSession &session, const QString &there, const QString &lostThere) const
{
    const QString key = GetKey(), here = Kept("HERE_"_L1);
    Keep(session, "HERE_"_L1, SelectStates());
    Keep(session, "THERE_"_L1, there);
    Keep(session, "CHANGED_"_L1,
         "%1 where STATE not in (%2)"_L1.arg(Kept("THERE_"_L1, key), here) +
             (m_isOfOneUser ? QString() : " and STATE not in (%1)"_L1.arg(SelectSeen())));
    Keep(session, "PAST_"_L1, lostThere);
    Keep(session, "GONE_"_L1, "%1 where STATE in (%2)"_L1.arg(Kept("HERE_"_L1, key), Kept("PAST_"_L1)));
    session.EnterLevel(1);
    Move(session);
    AddSeen(session, Kept("THERE_"_L1));
    session.LeaveLevel(1, true);
}

void EnteredItems::SetGiven(SqlSession &session) const
{
    session.EnterLevel(1);
    if (m_isOfOneUser) {
        session.Execute("delete from SEEN_"_L1 + GetName());
        session.Execute("insert into KNOWN_%1 select STATE from (%2)"_L1.arg(GetName(), SelectOwn()));
    } else {
        AddSeen(session, "select STATE from (%1)"_L1.arg(SelectOwn()));
    }
    session.LeaveLevel(1, true);
}

void EnteredItems::AddSeen(SqlSession &session, const QString &states) const
{
    session.Execute("insert into SEEN_%1 %2 except %3"_L1.arg(GetName(), states, SelectSeen()));
}

void EnteredItems::Move(SqlSession &session) const
{
    const QString changed = Kept("CHANGED_"_L1, GetKey()), gone = Kept("GONE_"_L1, GetKey());
    for (const Part &part : m_parts) {
        const QString key = part.key.join(u',');
        for (const QString &keys : {changed, gone})
            session.Execute("delete from %1 where (%2) in (%3)"_L1.arg(part.table, key, keys));
        if (session.Select(changed)->IsEof())
            continue;
        QStringList fields = part.fields + part.blobs;
        const QStringList there = GetColumns(session, from + part.table).names;
        fields.removeIf([&](const QString &field) { return !there.contains(field); });
        session.Execute("insert into %1 (%2) select %2 from %3 where (%4) in (%5)"_L1.arg(
            part.table, fields.join(u','), from + part.table, key, changed));
    }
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
    const Part &part = m_parts.front();
    if (part.table == "ORDERTAB"_L1)
        session.Update("update ORDERTAB set O_DISPID = O_DISPID || '-' || left(O_ID, 4)"_L1 + Where(part.key),
                       std::array{newKey});
    return m_nameField.isEmpty()
               ? QString()
               : SelectValue(session, "select %1 from %2"_L1.arg(m_nameField, part.table) + Where(part.key), newKey);
}
