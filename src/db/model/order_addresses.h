#pragma once

#include "db/model/multi_language_text.h"

#include <array>

class TVakRecord;

struct TBestellTyp {
    int Nr = 0;
    bool Checked = false;
    TVakMultiSprache Texte; // the caption
};

// The kinds of order that are configured, such as order, inquiry and quotation.
struct TBestellTypen {
    // The first checked one, -1 when there is none.
    int GetCheckedIndex() const;
    // The last type with that number, or null.
    const TBestellTyp *FindByNr(int nr) const;

    std::vector<TBestellTyp> items;
};

enum AdressKind : quint8 { akSupplier = 0, akBuyer = 1, akBill = 2, akDeliver = 3 };
constexpr int AdressKindCount = 4;

// As it is stored.
QString GetAdressKindName(AdressKind kind);
// The kind of a stored name; nothing for another text.
std::optional<AdressKind> FindAdressKind(const QString &name);
// Translated; the alternative asks who orders and from whom.
QString GetAdressKindCaption(AdressKind kind, bool alternative);
QString GetAdressKindXmlTag(AdressKind kind);
QString GetAdressKindConfigKey(AdressKind kind);

enum AdressField {
    afKndID = 0,
    afName = 1,
    afName2 = 2,
    afContact = 3,
    afStreet = 4,
    afZip = 5,
    afCity = 6,
    afCountry = 7,
    afPhone = 8,
    afFax = 9,
    afEmail = 10,
    afUrl = 11,
    afAdressId = 12
};
constexpr int AdressFieldCount = 13;

QString GetAdressFieldName(int index);
QString GetAdressFieldCaption(int index, const QString &language);
// 0 when no field has exactly that name.
int IndexOfAdressField(const QString &name);
// Orders keep an address in columns that are named by a prefix and a number from 1 on. The field behind the number.
constexpr int AdressColumnCount = 12;
int AdressFieldOfColumn(int number);

class TVakBestAdress
{
public:
    // An index outside the fields reads empty and writes nothing.
    QString GetField(int index) const;
    void SetField(int index, const QString &text);
    void Assign(const TVakBestAdress &source) { *this = source; }
    // These leave the address id out; the kind does not count.
    bool SameAddress(const TVakBestAdress &other) const;
    bool IsEmpty() const;
    // From the header of an order. Raises CVException when a column is missing.
    void LoadFromRecord(AdressKind adressKind, const TVakRecord &record);

    AdressKind kind = akSupplier;

private:
    friend void ClearBestAdress(TVakBestAdress &address);
    std::array<QString, AdressFieldCount> m_fields;
};

// The kind stays.
void ClearBestAdress(TVakBestAdress &address);

using RequiredAdressFields = std::array<bool, AdressFieldCount>;
// What applies when nothing is configured.
RequiredAdressFields DefaultRequiredAdressFields(AdressKind kind);

// The addresses that a user has saved, and which of their fields must be filled.
class TBestAdressRecords
{
public:
    // False, and nothing is added, when the address is empty or listed already.
    bool Add(const TVakBestAdress &address);
    bool Contains(const TVakBestAdress &address) const;
    void Delete(int index);
    void Clear();
    int Count() const { return int(m_items.size()); }
    // Null for -1.
    const TVakBestAdress *GetItem(int index) const;
    bool IsRequired(int fieldIndex) const { return required.at(fieldIndex); }
    // Whether the list differs from what is stored.
    bool GetModified() const { return m_modified; }
    void SetModified(bool modified) { m_modified = modified; }

    RequiredAdressFields required = {};

private:
    std::vector<TVakBestAdress> m_items;
    bool m_modified = true;
};

// The index of the first required field that is empty, or for a mail address is none; -1 when all are filled.
int FirstMissingRequiredField(const TVakBestAdress &address, const TBestAdressRecords &list);
