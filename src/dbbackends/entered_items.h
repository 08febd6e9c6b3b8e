#pragma once

#include "db/model/database_description.h"
#include "db/model/record.h"
#include "dbbackends/sql_session.h"

// One kind of what users of a viewer enter, such as quotations. The rows of an item have its key in all tables of the
// kind, as a quotation and its positions do, and are always taken as a whole.
//
// Whoever may only read the others' items has a database that holds his own alone. It lies over theirs like a
// transparent sheet over a page: in a database in memory his tables are linked as MINE_..., theirs as THEIR_..., and a
// view with the name of the table shows both.
//
// Lists tell which items both have had, each with its form, a number for all that is in it: OWN_... what he has
// replaced or deleted of theirs, GIVEN_... what he has given to others, and in their database what they were given.
// Where his present form stands in OWN_... or in their list, he has changed nothing, or they have since: then theirs
// counts, also when they have deleted it. Else his does.
class EnteredItems
{
public:
    static std::vector<EnteredItems> Describe(const TVakDataBaseDescription &description);

    const QStringList &GetTables() const { return m_tables; }
    const QString &GetName() const { return m_tables.front(); }
    bool IsOfOneUser() const { return m_isOfOneUser; } // nobody else needs them, as a basket
    bool IsEmpty(SqlSession &session) const;
    QStringList GetLists() const { return {GetReplaced(), GetGiven()}; }
    void MakeLists(SqlSession &session) const;

    void Show(SqlSession &sheet) const;
    // Those that rows belong to: a statement for all that meet a condition, or the name of one.
    QString SelectItems(const QString &table, const QString &where) const;
    QString GetItem(const QString &table, const TVakRecord &row) const;
    // Of the items that are selected: in which he has changed nothing.
    QStringList ListUnchanged(SqlSession &sheet, const QString &items, const QStringList &values) const;
    // Before he changes them, in his database, where theirs are linked as FROM_...: "('...'),('...')".
    void TakeOver(SqlSession &own, SqlSession &sheet, const QString &items) const;

    // With these words before the names of his tables and of theirs: a number for all that he has and they lack; empty
    // when there is nothing.
    QString FindNews(SqlSession &session, const QString &his, const QString &theirs) const;
    // In their database, where his are linked as FROM_...: it gets that. What somebody else has changed, too, gets
    // another key and stands beside that. Returns the names of such items.
    QStringList Give(SqlSession &session, SqlSession &own) const;
    // There, with those of another edition in place of his: adds what is missing. False when nothing is.
    bool AddMissing(SqlSession &session) const;

private:
    struct Part {
        QString table;
        QStringList key;

        QString GetKey() const { return key.size() == 1 ? key[0] : u"concat_ws('/',"_s + key.join(u',') + u')'; }
    };

    QString GetReplaced() const { return u"OWN_"_s + GetName(); }
    QString GetGiven() const { return u"GIVEN_"_s + GetName(); }
    QString SelectLists(SqlSession &session, QStringList lists) const;
    QString SelectForms(SqlSession &session, const QString &place = {}, const QString &items = {}) const;
    QString Rename(SqlSession &own, const QString &item) const;
    void Take(SqlSession &session, const QString &given) const;
    // The items are texts, or a statement that selects them.
    void Copy(SqlSession &session, const QString &items) const;

    QStringList m_tables;
    std::vector<Part> m_parts;
    QString m_nameField; // by which people know them
    bool m_isOfOneUser = false;
    bool m_isItsText = false; // and never changes, as a note
};
