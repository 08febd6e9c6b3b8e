#pragma once

#include "catalogprint/orders/simple_basket.h"
#include "db/model/order_addresses.h"

class TVakRecords;

// The user's basket: one order, which the database keeps until it is emptied. Every change is stored at once. Parts are
// named in the language of the catalogue's data, also when that has changed since.
class Basket
{
public:
    static const QString OrderKey;

    // Where the header of an order keeps a field of an address, by the number of the field's column.
    static QString GetAddressColumn(AdressKind kind, int number);

    // The database stays open as long.
    explicit Basket(TVakDbs &database);

    // Parts as the library hands them over: with their numbers, and their place in the catalogue where they have one.
    // Of what is there already from the same place there are more then. Returns the entry of the last one, and how many
    // were there.
    struct Added {
        int entry = 0;
        double former = 0;
    };
    Added Add(const TVakRecords &parts);
    QList<int> GetEntries() const; // without what another window of the user has added meanwhile
    void Remove(const QList<int> &entries);
    void SetQuantity(int entry, double quantity);
    void SetNote(int entry, const QString &note);

    const TSimpleSB &GetContents() const { return m_contents; }

    struct Header {
        int type = 0; // of the order, see TBestellTypen
        QString subject;

        bool operator==(const Header &) const = default;
    };
    Header GetHeader() const;
    // Takes over the user's default addresses.
    void SetHeader(const Header &header);

private:
    QStringList KeyOf(int entry) const;
    Added AddToEntries(const TVakRecords &parts);
    void AddPart(const TVakRecord &part, int number, double quantity);
    void Update(int entry, const TVakRecord &values);
    void Reload();
    void TranslateTexts();

    TVakDbs &m_database;
    const QString m_user;
    const QString m_language;
    TVakRecords m_rows; // of the entries
    TSimpleSB m_contents;
};
