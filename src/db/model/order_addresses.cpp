/*
 * Holds fixed tables that describe the address kinds and address fields of an order, and the logic
 * for a single address and for a user's saved addresses. Enum values index both tables, so rows
 * and enums must keep the same order. An address is filled from an order record through the column
 * prefix of its kind. The saved list takes an address only if it has content and is not there yet,
 * and adding, deleting and clearing mark the list as modified. The check for missing fields
 * combines an address with the list's required flags.
 */
#include "db/model/order_addresses.h"

#include "base/translation.h"
#include "db/model/record.h"

namespace
{
struct KindInfo {
    QString name;
    QString caption;
    QString alternativeCaption;
    QString xmlTag;
    QString configKey;
    QString columnPrefix;
    std::vector<AdressField> requiredFields;
};

// One row for each AdressKind, in enum order. A supplier needs afName where a buyer needs afName2;
// bill and delivery addresses require nothing by default.
const std::array<KindInfo, AdressKindCount> Kinds = {{
    {u"Empfänger"_s,
     u"!!Empfänger"_s,
     u"!!Wo wird bestellt"_s,
     u"Supplier"_s,
     u"\\EMPFAENGER"_s,
     u"B_EMPF"_s,
     {afName, afStreet, afZip, afCity}},
    {u"Absender"_s,
     u"!!Absender"_s,
     u"!!Wer bestellt"_s,
     u"Buyer"_s,
     u"\\ABSENDER"_s,
     u"B_ABS"_s,
     {afName2, afStreet, afZip, afCity}},
    {u"Rechnungsempfänger"_s,
     u"!!Rechnungsempfänger"_s,
     u"!!Rechnungsempfänger"_s,
     u"Bill"_s,
     u"\\RECHNUNG"_s,
     u"B_RECH"_s,
     {}},
    {u"Lieferadressen"_s, u"!!Lieferadressen"_s, u"!!Lieferadressen"_s, u"Deliver"_s, u"\\LIEFER"_s, u"B_LIEF"_s, {}},
}};

struct FieldInfo {
    QString name;
    QString caption;
};

// In the order of AdressField, whose values are the indexes: index 5 is afZip and gives "Zip".
const std::array<FieldInfo, AdressFieldCount> Fields = {{
    {u"KndID"_s, u"!!Kundennummer"_s},
    {u"Name"_s, u"!!Firma"_s},
    {u"Name2"_s, u"!!Name"_s},
    {u"Contact"_s, u"!!Kontakt / Abteilung"_s},
    {u"Street"_s, u"!!Straße / Postfach"_s},
    {u"Zip"_s, u"!!PLZ"_s},
    {u"City"_s, u"!!Ort"_s},
    {u"Country"_s, u"!!Land"_s},
    {u"Phone"_s, u"!!Telefon"_s},
    {u"Fax"_s, u"!!Fax"_s},
    {u"Email"_s, u"!!E-Mail"_s},
    {u"Url"_s, u"!!URL"_s},
    {u"AdressId"_s, u"!!Adress-ID"_s},
}};
} // namespace

int TBestellTypen::GetCheckedIndex() const
{
    const auto typ = std::find_if(items.begin(), items.end(), [](const TBestellTyp &typ) { return typ.Checked; });
    return typ == items.end() ? -1 : int(typ - items.begin());
}

const TBestellTyp *TBestellTypen::FindByNr(int nr) const
{
    // Searches from the back, so the later of two types with the same number wins. The pointer
    // leads into items and becomes invalid when that vector reallocates.
    const auto typ = std::find_if(items.rbegin(), items.rend(), [=](const TBestellTyp &typ) { return typ.Nr == nr; });
    return typ == items.rend() ? nullptr : &*typ;
}

QString GetAdressKindName(AdressKind kind)
{
    return Kinds.at(kind).name;
}

std::optional<AdressKind> FindAdressKind(const QString &name)
{
    for (int kind = 0; kind < AdressKindCount; ++kind)
        if (Kinds[kind].name == name)
            return AdressKind(kind);
    return std::nullopt;
}

QString GetAdressKindCaption(AdressKind kind, bool alternative)
{
    return TranslateWideText(alternative ? Kinds.at(kind).alternativeCaption : Kinds.at(kind).caption);
}

QString GetAdressKindXmlTag(AdressKind kind)
{
    return Kinds.at(kind).xmlTag;
}

QString GetAdressKindConfigKey(AdressKind kind)
{
    return Kinds.at(kind).configKey;
}

QString GetAdressFieldName(int index)
{
    return Fields.at(index).name;
}

QString GetAdressFieldCaption(int index, const QString &language)
{
    return TranslateWideText(Fields.at(index).caption, language);
}

int IndexOfAdressField(const QString &name)
{
    for (int i = 0; i < AdressFieldCount; ++i)
        if (Fields[i].name == name)
            return i;
    return 0;
}

int AdressFieldOfColumn(int number)
{
    // Columns 1 to 11 hold the fields of the same index, afName to afUrl. Column 12 holds afKndID,
    // whose own index 0 is not a column number. The number 12 therefore never means afAdressId
    // here, although that field has index 12.
    return number == AdressColumnCount ? afKndID : number;
}

QString TVakBestAdress::GetField(int index) const
{
    return index >= 0 && index < AdressFieldCount ? m_fields[index] : QString();
}

void TVakBestAdress::SetField(int index, const QString &text)
{
    if (index >= 0 && index < AdressFieldCount)
        m_fields[index] = text;
}

void ClearBestAdress(TVakBestAdress &address)
{
    address.m_fields = {};
}

bool TVakBestAdress::SameAddress(const TVakBestAdress &other) const
{
    // The range ends before afAdressId, so fields 0 to 11 are compared. This relies on afAdressId
    // being the last field; one added behind it would not take part.
    return std::equal(m_fields.begin(), m_fields.begin() + afAdressId, other.m_fields.begin());
}

bool TVakBestAdress::IsEmpty() const
{
    // Compares with a default address, so an address that has nothing but an id counts as empty,
    // while one with only blanks in a field does not.
    return SameAddress({});
}

void TVakBestAdress::LoadFromRecord(AdressKind adressKind, const TVakRecord &record)
{
    kind = adressKind;
    // For a buyer this reads B_ABS1 to B_ABS12. No column supplies the address id, so it keeps the
    // value it had before.
    for (int number = 1; number <= AdressColumnCount; ++number)
        m_fields[AdressFieldOfColumn(number)] = record.Value(Kinds.at(kind).columnPrefix + QString::number(number));
}

RequiredAdressFields DefaultRequiredAdressFields(AdressKind kind)
{
    RequiredAdressFields required = {};
    for (AdressField field : Kinds.at(kind).requiredFields)
        required[field] = true;
    return required;
}

bool TBestAdressRecords::Add(const TVakBestAdress &address)
{
    // Contains goes by SameAddress, so an address that differs from a saved one only in its id or
    // kind is refused as a duplicate.
    if (address.IsEmpty() || Contains(address))
        return false;
    m_items.push_back(address);
    m_modified = true;
    return true;
}

bool TBestAdressRecords::Contains(const TVakBestAdress &address) const
{
    return std::any_of(m_items.begin(), m_items.end(),
                       [&](const TVakBestAdress &item) { return item.SameAddress(address); });
}

void TBestAdressRecords::Delete(int index)
{
    if (index < 0 || index >= Count())
        return;
    m_items.erase(m_items.begin() + index);
    m_modified = true;
}

void TBestAdressRecords::Clear()
{
    // The required flags go as well, not just the addresses; afterwards no field is required until
    // they are set again.
    required = {};
    m_items.clear();
    m_modified = true;
}

const TVakBestAdress *TBestAdressRecords::GetItem(int index) const
{
    // Other indexes outside the list make at() throw std::out_of_range. The pointer leads into the
    // vector, so it must not be kept across Add, Delete or Clear.
    return index == -1 ? nullptr : &m_items.at(index);
}

int FirstMissingRequiredField(const TVakBestAdress &address, const TBestAdressRecords &list)
{
    for (int i = 0; i < AdressFieldCount; ++i) {
        const QString text = address.GetField(i);
        // A mail address must pass a check of its form; for other fields it is enough that
        // something remains after trimming. An optional mail address may therefore be malformed,
        // since the result counts only for required fields.
        const bool filled = i == afEmail ? IsSimpleMailAddress(TextToAnsi(text)) : !TrimText(text).isEmpty();
        if (list.IsRequired(i) && !filled)
            return i;
    }
    return -1;
}
