#pragma once

#include "db/model/database_description.h"
#include "dbbackends/sql_session.h"

#include <map>
#include <memory>

// What users of a viewer have entered, as it stands in one database at one moment: lines of baskets, notes, quotations
// with their items, companies. Each is an item, of one row or of several that belong together.
class EnteredItems
{
public:
    using Description = std::shared_ptr<const TVakDataBaseDescription>;
    using GetSession = std::function<SqlSession &(const QString &table)>;

    // Of tables that the database has. It stays open for as long as this lives: attachments are read when they are
    // copied.
    EnteredItems(const Description &description, const QStringList &tables, const GetSession &getSession);
    // To compare with later: only keys and digests, since it also lies where others can read it.
    explicit EnteredItems(const QByteArray &saved = {});
    QByteArray Save() const;

    bool IsEmpty() const { return m_items.empty(); }

    // Whoever has something in a basket. An empty name stands for the basket that everybody shares.
    QStringList GetBasketOwners() const;
    // Gives a basket to somebody who has none.
    void RenameBasketOwner(const QString &former, const QString &owner);
    void KeepBasketsOf(const QStringList &owners);
    void RemoveSame(const EnteredItems &others);
    QStringList GetTables() const; // that have rows

private:
    friend class ItemsUpdate;

    struct Row {
        const TVakDataBaseTable *table;
        QStringList values; // in the order of the fields; a digest for a blob
        QByteArray digest;  // of all but its key
        SqlSession *source;
    };
    struct Item {
        QStringList scope;       // its kind, then its key without the number
        QString number;          // within the scope
        bool isNumbered = false; // else there is one in a scope
        std::vector<Row> rows;
        QByteArray part;    // a digest of what a line of a basket orders
        QByteArray content; // a digest of all but its key
    };
    using Items = std::map<std::pair<QStringList, QString>, Item>;

    void ReadTable(const TVakDataBaseTable &table, SqlSession &session);
    const Item *Find(const Item &item) const;
    const Item *FindSame(const Item &item) const; // whatever its number
    QString GetFreeNumber(const Item &item) const;

    Description m_description;
    QHash<QString, QStringList> m_columns; // by table
    Items m_items;
};

// What shall come from one database into another.
struct ItemsChange {
    const EnteredItems &source;
    const EnteredItems *base = nullptr;        // the source as it was the last time: only what has changed since counts
    const EnteredItems *given = nullptr;       // what the source has from the other one: the same, while it is there
    bool isStillSameFile = true;               // else what is missing there was not deleted by anybody
    std::vector<const EnteredItems *> refused; // what is there as well stays away
};

// What has to be changed for it in the other one. What was changed on both sides stays as it is there, and to do the
// same once more changes nothing.
class ItemsUpdate
{
public:
    ItemsUpdate(const ItemsChange &change, const EnteredItems &target);

    int CountNew() const { return int(m_added.size()); }
    // Both numbers of each quotation that had that of another one.
    const QStringList &GetRenumbered() const { return m_renumbered; }
    // What both have afterwards, as it stands in the other one.
    EnteredItems GetShared(const EnteredItems &source) const;
    // To be called within a transaction.
    void Write(const EnteredItems::GetSession &getSession) const;

private:
    using Item = EnteredItems::Item;

    void Take(const Item &item, const Item *base);
    void Remove(const Item &item);
    void Add(Item item);
    void JoinSubjects(Item present, const Item &item);
    void GiveFreeQuotationNumber(Item &item);
    void TakeQuotationNumber(const QString &number);
    void WriteTable(const TVakDataBaseTable &table, const QStringList &columns, SqlSession &session) const;

    EnteredItems m_result; // the target as it will be
    QSet<QString> m_quotationNumbers;
    int m_lastQuotation = 0;
    std::vector<Item> m_removed;
    std::vector<Item> m_added;
    QStringList m_renumbered;
};
