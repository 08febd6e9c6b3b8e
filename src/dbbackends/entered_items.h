#pragma once

#include "db/model/database_description.h"
#include "dbbackends/sql_session.h"

// One kind of what users of a viewer enter, such as quotations, and how what has changed in one H2 database comes into
// another. The rows of an item have the same key, as a quotation and its positions do, and are always taken as a whole.
// The other database's tables are linked into this one, with "FROM_" before their names.
class EnteredItems
{
public:
    inline static const QString from = QStringLiteral("FROM_");

    // All kinds of which the description has tables.
    static std::vector<EnteredItems> Describe(const TVakDataBaseDescription &description);

    const QString &GetName() const { return m_parts.front().table; }
    QStringList GetTables() const;
    // Fields that only one side has are left alone.
    void KeepFields(const QString &table, const QStringList &present);

    // The keys of all items, each with a number that changes with it.
    QString SelectStates() const;
    // The same as the other database had them once.
    QString SelectKnown() const { return "select * from KNOWN_"_L1 + GetName(); }
    // What the user has entered, and what he has changed or deleted since, here or in another copy. Deleted ones have
    // the state 0, too.
    QString SelectOwn() const { return "%1 except %2"_L1.arg(SelectStates(), SelectKnown()); }
    QString SelectLost() const;
    QString SelectKeys(const QString &states) const;
    // The keys of those that differ between two such selects.
    QString SelectChanged(const QString &states, const QString &others) const;
    // The keys of what has been entered in the other database and never was here.
    QString SelectNew(const QString &own, const QString &states) const;
    // Keeps what is selected for as long as the session lives, and returns a select of that.
    QString Keep(SqlSession &session, const QString &name, const QString &select) const;

    // Those with the selected keys, for as long as the session lives. False when there are none.
    bool Choose(SqlSession &session, const QString &keys) const;
    QString SelectChosen() const { return "select * from CHOSEN_"_L1 + GetName(); }
    // Gives the chosen ones the form that they have in the other database, but a quotation keeps its customer. To be
    // called within a transaction.
    void Take(SqlSession &session) const;
    // What the other database had, with a text that tells its state.
    void MakeKnown(SqlSession &session) const;
    QString GetStamp(SqlSession &session) const;
    void SetStamp(SqlSession &session, const QString &stamp) const;
    void Remember(SqlSession &session, const QString &states) const;
    // Those with these keys, but for some of their states.
    void Forget(SqlSession &session, const QString &keys, const QString &kept) const;
    // What the user has had does not come again from another copy. The catalogue keeps that of all who have entered
    // something in it, for its next editions.
    bool HasSeen(SqlSession &session) const;
    QString SelectSeen() const { return "select * from SEEN_"_L1 + GetName(); }
    void See(SqlSession &session, const QString &states) const;
    // Gives an item a key that is free here and there. Returns its name for people, if that stays as it is.
    QString Rename(SqlSession &session, const QStringList &key) const;
    // Quotations that only this database has get another number where the others use it, too. Returns the new ones.
    QStringList GiveOwnNumbers(SqlSession &session) const;

private:
    struct Part {
        QString table;
        QStringList key;
        QStringList fields;
        QStringList blobs;
    };

    bool IsTaken(SqlSession &session, const QStringList &key) const;

    std::vector<Part> m_parts;
    QString m_nameField; // by which people know them
    bool m_isCustomer = false;
};
