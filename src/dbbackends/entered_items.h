#pragma once

#include "db/model/database_description.h"
#include "dbbackends/sql_session.h"

// One kind of what users of a viewer enter, such as quotations, and how it passes from one H2 database to another. The
// rows of an item have the same key, as a quotation and its positions do, and are always taken as a whole.
//
// The same tables lie in several places, told apart by what their names begin with.
class EnteredItems
{
public:
    inline static const QString here;
    inline static const QString there = QStringLiteral("THERE_"); // in the other database, linked into this one
    inline static const QString known = QStringLiteral("KNOWN_"); // as both had them once

    // All kinds of which the description has tables.
    static std::vector<EnteredItems> Describe(const TVakDataBaseDescription &description);

    const QString &GetTable() const { return m_parts.front().table; }
    QStringList GetTables() const;
    bool AreOfUser() const; // as baskets
    // Fields that only one side has are left alone.
    void KeepFields(const QString &table, const QStringList &present);

    QString SelectKeys() const;
    // For their keys: items that have rows in one place which are not in the other; of which that is so either way.
    QString SelectNew(const QString &place, const QString &other) const;
    QString SelectChanged(const QString &place, const QString &other) const;

    // Those with the selected keys, for as long as the session lives. False when there are none.
    bool Choose(SqlSession &session, const QString &keys) const;
    QString SelectChosen() const { return "select * from CHOSEN_"_L1 + GetTable(); }
    // Gives the chosen ones the form that they have there. To be called within a transaction.
    void Take(SqlSession &session) const;
    // Remembers all as they are there.
    void Remember(SqlSession &session) const;
    // Gives an item the other key or, when that is taken here or there, the next one that is free.
    void Rename(SqlSession &session, const QStringList &key, QStringList newKey) const;

private:
    struct Part {
        QString table;
        QStringList key;
        QStringList fields;
        QStringList blobs;
    };

    bool IsTaken(SqlSession &session, const QStringList &key) const;

    std::vector<Part> m_parts;
};
