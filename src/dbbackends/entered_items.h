#pragma once

#include "db/model/database_description.h"
#include "dbbackends/sql_session.h"

// One kind of what users of a viewer enter, such as quotations. The rows of an item have its key in all tables of the
// kind, as a quotation and its positions do.
class EnteredItems
{
public:
    static std::vector<EnteredItems> Describe(const TVakDataBaseDescription &description, bool hasCommonBasket);

    const QStringList &GetTables() const { return m_tables; }
    const QString &GetName() const { return m_tables.front(); }
    const QString &GetKey(const QString &table) const { return m_keys[m_tables.indexOf(table)]; } // empty in a basket
    bool IsOfOneUser() const { return m_isOfOneUser; } // nobody else needs them, as settings

    // Where his tables are linked as MINE_... and those of all as THEIR_...: makes views that show both together.
    void Show(SqlSession &sheet) const;
    // Where the tables of another edition are linked as FROM_...: adds what is missing. What is here, too, and was
    // saved later there is named and stays; without a list it is replaced. False when nothing was taken over.
    bool TakeOver(SqlSession &session, QStringList *different) const;

private:
    QStringList m_tables;
    QStringList m_keys; // of the tables
    QString m_caption;  // by which people know an item
    bool m_isOfOneUser = false;
};
