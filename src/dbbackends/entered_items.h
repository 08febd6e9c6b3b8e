#pragma once

#include "db/model/database_description.h"
#include "dbbackends/sql_session.h"

// One kind of what users of a viewer enter, such as quotations, and how what has changed in one H2 database comes into
// another. The rows of an item have the same key, as a quotation and its positions do, and are always taken as a whole.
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

    QStringList GetTables() const;
    // Fields that only one side has are left alone.
    void KeepFields(const QString &table, const QStringList &present);

    // For the keys of items that differ between two places.
    QString SelectChanged(const QString &place, const QString &other) const;

    // Those with the selected keys, for as long as the session lives. False when there are none.
    bool Choose(SqlSession &session, const QString &keys) const;
    QString SelectChosen() const { return "select * from CHOSEN_"_L1 + m_parts.front().table; }
    // Gives the chosen ones in a place the form that they have there. To be called within a transaction.
    void Take(SqlSession &session, const QString &place) const;
    // Gives an item a key that is free here and there, and a quotation a number of its own. Returns its name for
    // people, if it has one.
    QString Rename(SqlSession &session, const QStringList &key) const;

private:
    struct Part {
        QString table;
        QStringList key;
        QStringList fields;
        QStringList blobs;
    };

    bool IsTaken(SqlSession &session, const QStringList &key) const;

    std::vector<Part> m_parts;
    QString m_name; // the field by which people know them
};
