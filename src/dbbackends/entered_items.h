#pragma once

#include "dbbackends/sql_session.h"

// One kind of what users of a viewer enter, such as quotations, as it lies in one H2 database. The rows of an item have
// the same key, as a quotation and its positions do, and are always taken as a whole. Each state of an item has a
// checksum, so lists of states tell what has come from where, and name nobody and nothing.
//
// The tables of another database are linked into this one, with "FROM_" before their names.
class EnteredItems
{
public:
    inline static const QString from = QStringLiteral("FROM_");

    // All kinds of which the database has tables.
    static std::vector<EnteredItems> Describe(SqlSession &session);

    const QString &GetName() const { return m_parts.front().table; }
    QStringList GetTables() const;
    bool IsOfOneUser() const { return m_isOfOneUser; } // nobody else sees them, as a basket

    bool IsEmpty(SqlSession &session) const;

    // Two lists of states lie beside the tables: those that came from the other database and are here as they came, and
    // those that need not come again.
    void MakeLists(SqlSession &session) const;
    bool HasLists(SqlSession &session) const;
    QString SelectSeen() const { return "select STATE from SEEN_"_L1 + GetName(); }
    // The keys of all items, or of those with these keys, each with the checksum of its state and its time.
    QString SelectStates(const QString &keys = {}) const;
    // Those that did not come from the other database, or were changed since.
    QString SelectOwn() const
    {
        return "select * from (%1) where STATE not in (%2)"_L1.arg(SelectStates(), SelectKnown());
    }
    QString SelectPast() const { return SelectKnown() + " union "_L1 + SelectSeen(); }
    // Of what came and is gone here.
    QString SelectLost() const { return "%1 except select STATE from (%2)"_L1.arg(SelectSeen(), SelectStates()); }

    // The other database: that of the copy which the user's own file shows, or that of the former edition, of which he
    // sees what has no other form here. There somebody can begin an empty one, so what it lacks stays here.
    enum class Peer { Shown, Beside, Former, NewFormer };
    // Takes what has changed in the other database since both met. What has changed here stays, and lies beside theirs
    // where both have changed the same. Returns the names of such items for people.
    //   there: a select of the states that it has; seenThere: of those that it has had from others.
    QStringList Join(SqlSession &session, const QString &there, const QString &seenThere, Peer peer) const;
    // After that: the time of the last thing that the other one lacks and never had; empty: there is none.
    QString GetNews(SqlSession &session, const QString &seenThere) const;
    // Takes what is selected there and never came before. What is lost there goes here, too.
    void Take(SqlSession &session, const QString &there, const QString &lostThere) const;
    // After that, in the other database: its own need not come back. Baskets are shared from now on.
    void SetGiven(SqlSession &session) const;
    void AddSeen(SqlSession &session, const QString &states) const;

private:
    struct Part {
        QString table;
        QStringList key;
        QStringList fields;
        QStringList blobs;
    };

    QString GetKey() const { return m_parts.front().key.join(u','); }
    QString SelectKnown() const { return "select STATE from KNOWN_"_L1 + GetName(); }
    // Keeps what is selected for as long as the session lives. In a condition, H2 would look into another database, or
    // work out a union, with each row.
    void Keep(SqlSession &session, const QString &list, const QString &select) const;
    QString Kept(const QString &list, const QString &fields = QStringLiteral("STATE")) const;
    // Items with the keys in CHANGED_ get the form that they have in the other database, those in GONE_ go.
    void Move(SqlSession &session) const;
    QString Rename(SqlSession &session, const QStringList &key) const;
    bool IsTaken(SqlSession &session, const QStringList &key) const;

    std::vector<Part> m_parts;
    QString m_nameField; // by which people know them
    bool m_isOfOneUser = false;
    bool m_isSingle = false;   // each user has but one
    bool m_isCustomer = false; // who is gone in the other database stays here for what the user has quoted to him
};
