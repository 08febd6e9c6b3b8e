/*
 * Answers by name, as readable text, for each value that a printed quotation or order can show.
 * Load reads the order, its addresses and translated part names, sorts the basket's items by side
 * and ends with LoadFieldNames, which builds the list of names offered for choice. GetSections and
 * GetSectionFields read that list, while GetValue splits a name at its first dot and passes the
 * rest to the method for that section. Kind decides which columns, items and sums are used, so it
 * has to be set before Load. The tables at the top supply the captions and say where a value is
 * found.
 */
#include "catalogprint/orders/order_data.h"

#include "catalogprint/orders/simple_basket.h"

#include "base/number_date_text.h"
#include "base/translation.h"
#include "config/catalogue_texts.h"
#include "config/program_settings.h"
#include "db/delivery_terms.h"

namespace
{
struct OrderField {
    QString name;
    QString caption;
};

// The source tells GetMiscValue where to look: in a field of the order's record, in the order's
// details, or in a calculation.
struct MiscField : OrderField {
    enum Source { OfOrder, OfDetails, Computed };
    Source source = OfOrder;
};

// Entries without a source are fields of the order's record, since OfOrder is the default. The
// first entry also supplies the caption for an unknown name. A new Computed entry needs its own
// branch in GetMiscValue or a line in GetSum.
const std::vector<MiscField> miscFields = {
    {{u"O_DISPID"_s, u"!!Angebotsnummer"_s}},
    {{u"O_COMMENT"_s, u"!!Kommentar"_s}},
    {{u"O_CTIME"_s, u"!!Erstellungsdatum"_s}},
    {{u"O_CUSER"_s, u"!!Ersteller"_s}},
    {{u"O_QFTIME"_s, u"!!Erstellungsdatum Angebot"_s}},
    {{u"O_QFUSER"_s, u"!!Ersteller Angebot"_s}},
    {{u"O_OFTIME"_s, u"!!Erstellungsdatum Bestellung"_s}},
    {{u"O_OFUSER"_s, u"!!Ersteller Bestellung"_s}},
    {{u"O_BASEWKZ"_s, u"!!Basiswährung"_s}},
    {{u"O_BASELKZ"_s, u"!!Basis-Länderkennzeichen"_s}},
    {{u"O_USEWKZ"_s, u"!!Verwendete Währung"_s}},
    {{u"O_USELKZ"_s, u"!!Verwendetes Länderkennzeichen"_s}},
    {{u"O_FACTOR"_s, u"!!Umrechnungsfaktor"_s}},
    {{u"DeliveryTerm"_s, u"!!Versandart"_s}, MiscField::OfDetails},
    {{u"NamedPlace"_s, u"!!Bestimmungsort"_s}, MiscField::OfDetails},
    {{u"PaymentTerm"_s, u"!!Zahlungsbedingungen"_s}, MiscField::OfDetails},
    {{u"Validity"_s, u"!!Angebot gültig bis"_s}, MiscField::OfDetails},
    {{u"TransportType"_s, u"!!Versandart"_s}, MiscField::OfDetails},
    {{u"AdditionalComments"_s, u"!!Zusatzvereinbarungen"_s}, MiscField::OfDetails},
    {{u"DiscountGroup"_s, u"!!Rabatt-Gruppe:"_s}, MiscField::OfDetails},
    {{u"OrderNumber"_s, u"!!Bestellnummer"_s}, MiscField::OfDetails},
    {{u"POS-NO"_s, u"!!Bestellpositionsnummer"_s}, MiscField::Computed},
    {{u"ITEMSUM-NoTax"_s, u"!!Zwischensumme Warenkorbeinträge"_s}, MiscField::Computed},
    {{u"ITEMSUM-Tax"_s, u"!!Steuer Warenkorbeinträge"_s}, MiscField::Computed},
    {{u"ITEMSUM-Total"_s, u"!!Summe Warenkorbeinträge"_s}, MiscField::Computed},
    {{u"AddCharge-NoTax"_s, u"!!Zwischensumme Zusatzkosten"_s}, MiscField::Computed},
    {{u"AddCharge-Tax"_s, u"!!Steuer Zusatzkosten"_s}, MiscField::Computed},
    {{u"AddCharge-Total"_s, u"!!Summe Zusatzkosten"_s}, MiscField::Computed},
    {{u"TOTAL-NOTAX"_s, u"!!Summe vor Steuer"_s}, MiscField::Computed},
    {{u"TOTAL-TAX"_s, u"!!Steuer"_s}, MiscField::Computed},
    {{u"TOTAL-PRICE"_s, u"!!Gesamtsumme"_s}, MiscField::Computed},
    {{u"CURRENCY"_s, u"!!Währung"_s}, MiscField::Computed},
};

// These names are looked up without their section, so "HEADER.HEADER-TOTALS" is found as
// "HEADER-TOTALS". LoadFieldNames does not offer them.
const std::vector<OrderField> headerFields = {
    {u"HEADER-INFO"_s, u"!!Zusatzinformationen"_s}, {u"HEADER-TOTALS"_s, u"!!Summen"_s},
    {u"HEADER-ADDCHARGES"_s, u"!!Zusatzkosten"_s},  {u"HEADER-ADRESS"_s, u"!!Adressen"_s},
    {u"HEADER-BASKET"_s, u"!!Warenkorb"_s},         {u"DEALER-LOGO"_s, u"!!Firmenlogo"_s},
};

const std::vector<OrderField> chargeFields = {
    {u"TEXT"_s, u"!!Text"_s}, {u"AMOUNT"_s, u"!!Betrag"_s}, {u"TAX"_s, u"!!Steuer"_s}};

// By the kind of address.
const std::vector<OrderField> addressRoles = {{u"Supplier"_s, u"!!Lieferant"_s},
                                              {u"Buyer"_s, u"!!Händler"_s},
                                              {u"Bill"_s, u"!!Rechnungsadresse"_s},
                                              {u"Deliver"_s, u"!!Lieferadresse"_s}};

// The number is the place of the text within an address. AdressFieldCount, the default, means that
// the value is not one of those texts.
struct AddressField : OrderField {
    int field = AdressFieldCount;
};

// Company has no number because GetAddressValue takes it from companyName and not from the address
// texts.
const std::vector<AddressField> addressFields = {
    {{u"KndID"_s, u"!!Kundennummer"_s}, afKndID},
    {{u"Name"_s, u"!!Name"_s}, afName},
    {{u"UserName"_s, u"!!Benutzer"_s}, afName2},
    {{u"Contact"_s, u"!!Kontakt / Abteilung"_s}, afContact},
    {{u"Street"_s, u"!!Straße / Postfach"_s}, afStreet},
    {{u"Zip"_s, u"!!PLZ"_s}, afZip},
    {{u"City"_s, u"!!Ort"_s}, afCity},
    {{u"Country"_s, u"!!Country"_s}, afCountry},
    {{u"Phone"_s, u"!!Telefon"_s}, afPhone},
    {{u"Fax"_s, u"!!Fax"_s}, afFax},
    {{u"Email"_s, u"!!E-Mail"_s}, afEmail},
    {{u"Url"_s, u"!!URL"_s}, afUrl},
    {{u"Company"_s, u"!!Firma"_s}},
    {{u"AddrId"_s, u"!!Kunden-ID"_s}, afAdressId},
};

// Gives a pointer into the table itself, or null for an unknown name. GetAddressValue works out
// the position of a role from this pointer, so it must not become a pointer to a copy.
template <typename Field>
const Field *FindOrderField(const std::vector<Field> &fields, const QString &name)
{
    const auto found = std::ranges::find(fields, name, &Field::name);
    return found == fields.end() ? nullptr : &*found;
}

// That of the first one for an unknown name.
template <typename Field>
QString CaptionOf(const std::vector<Field> &fields, const QString &name)
{
    // The table must have at least one entry, as front() supplies the caption when nothing is
    // found.
    const Field *found = FindOrderField(fields, name);
    return TranslateText((found ? *found : fields.front()).caption);
}
} // namespace

// Relies on Kind and on the order that is loaded by then, so Load calls it last. The list is built
// anew at each call, in the order in which the sections are later offered.
void TVakOrderData::LoadFieldNames(TVakConfig &config)
{
    m_basketFields = ReadOrderColumns(config, u"DATABASE\\BestellfelderSimple"_s, u"DATABASE\\Bestellfelder"_s);
    // Choosing osOrder is not enough for the columns of an order: it must also have been ordered.
    // Until then a loaded one gets those of the quotation.
    const bool isLoaded = !m_order.GetId().isEmpty();
    const bool isOrder = Kind == osOrder && IsOrderFinal();
    const auto addColumns = [&](const QString &side) {
        const QString key = "QUOTATION\\"_L1 + side + "\\BasketItemFields"_L1;
        m_basketFields.AddMissingColumns(ReadOrderColumns(config, key + "Ex"_L1, key));
    };
    // Without a loaded order both conditions hold and both sets are added. With one, exactly one
    // of them holds.
    if (!isLoaded || !isOrder)
        addColumns(u"Quote"_s);
    if (!isLoaded || isOrder)
        addColumns(u"Order"_s);

    m_fieldNames.clear();
    for (const TStuecklistenFeldTyp &column : m_basketFields.Columns)
        m_fieldNames << "POS."_L1 + column.GetAllKindFieldNames();
    for (const OrderField &field : chargeFields)
        m_fieldNames << "ADDCHARGES."_L1 + field.name;
    for (const OrderField &role : addressRoles) {
        for (const AddressField &field : addressFields)
            m_fieldNames << role.name + u'.' + field.name;
    }
    for (const MiscField &field : miscFields)
        m_fieldNames << "MISC."_L1 + field.name;
    // A name stands for a field to choose, so it may occur only once, even if several columns or
    // tables yield it.
    m_fieldNames.removeDuplicates();
}

// Keeps a pointer to the database for GetHeaderValue, so the database must outlive the use of this
// object.
void TVakOrderData::Load(const QString &orderId, TVakConfig &config, TVakDbs &database)
{
    m_database = &database;
    m_order.LoadById(database, orderId);
    // The order has to be read before this, because each address is looked up from it.
    for (const AdressKind kind : {akSupplier, akBuyer, akBill, akDeliver})
        m_addresses[kind] = ReadOrderAddress(database, m_order, kind);
    m_order.Basket.TranslateNames(database);
    // Both lists are filled whatever Kind is. An item that is on both sides goes into both, and
    // the lists hold places in the basket: if only items 0 and 2 are ordered, the order's list is
    // {0, 2} and its row 1 is item 2.
    for (const OrderSide side : {osQuote, osOrder}) {
        m_items[side].clear();
        for (int i = 0; i < m_order.Basket.Count(); ++i) {
            if (m_order.Basket.GetItem(i).IsOn(side))
                m_items[side].push_back(i);
        }
    }
    LoadFieldNames(config);
}

// MISC passes in both modes. ADDCHARGES passes only for ForCharges, and the items and addresses
// only for the other modes.
static bool IsOffered(const QString &section, int mode)
{
    const bool isCharge = section == "ADDCHARGES"_L1;
    return mode == TVakOrderData::ForCharges ? isCharge || section == "MISC"_L1 : !isCharge;
}

// Each section appears once, at the place of its first field. The result is empty until
// LoadFieldNames has run.
QStringList TVakOrderData::GetSections(int mode) const
{
    QStringList sections;
    for (const QString &name : m_fieldNames) {
        const QString section = name.section(u'.', 0, 0);
        if (IsOffered(section, mode) && !sections.contains(section))
            sections << section;
    }
    return sections;
}

// Only the first dot separates the section. The rest keeps its own dots and bars, as FindColumn
// compares the whole key: "POS.A.B|C.D" gives "A.B|C.D".
QStringList TVakOrderData::GetSectionFields(const QString &section, int mode) const
{
    QStringList fields;
    for (const QString &name : m_fieldNames) {
        if (IsOffered(section, mode) && name.section(u'.', 0, 0) == section)
            fields << name.section(u'.', 1);
    }
    return fields;
}

// An unknown section gives an empty text, unlike an unknown field of the fixed tables, which gets
// the first caption.
QString TVakOrderData::GetSectionCaption(const QString &section) const
{
    if (section == "POS"_L1)
        return TranslateText(u"!!Bestellpositionen"_s);
    if (section == "MISC"_L1)
        return TranslateText(u"!!sonstige Bestellfelder"_s);
    if (section == "ADDCHARGES"_L1)
        return TranslateText(u"!!Zusatzkosten"_s);
    const OrderField *role = FindOrderField(addressRoles, section);
    return role ? TranslateText(role->caption) : QString();
}

QString TVakOrderData::GetHeaderCaption(const QString &name) const
{
    return CaptionOf(headerFields, name.section(u'.', 1));
}

// The language counts only for the items, whose captions come from the configured columns. The
// other captions go through TranslateText. A key without a column gives an empty text.
QString TVakOrderData::GetFieldCaption(const QString &section, const QString &field, const QString &language) const
{
    if (section == "MISC"_L1)
        return CaptionOf(miscFields, field);
    if (section == "ADDCHARGES"_L1)
        return CaptionOf(chargeFields, field);
    if (FindOrderField(addressRoles, section))
        return CaptionOf(addressFields, field);
    const TStuecklistenFeldTyp *column = section == "POS"_L1 ? FindColumn(field) : nullptr;
    return column ? column->Text.GetText(language) : QString();
}

// The key is the complete list of names for all kinds of entry, the same text that LoadFieldNames
// put after "POS.". The pointer is valid until the columns are loaded again.
const TStuecklistenFeldTyp *TVakOrderData::FindColumn(const QString &key) const
{
    const auto found = std::ranges::find(m_basketFields.Columns, key, &TStuecklistenFeldTyp::GetAllKindFieldNames);
    return found == m_basketFields.Columns.end() ? nullptr : &*found;
}

// Only a field of the items sets fieldName, so it is cleared first to keep the name of an earlier
// call from remaining. A section that is none of the three named here is taken as the role of an
// address.
QString TVakOrderData::GetValue(int row, int chargeIndex, const QString &name, TVakConfig &config,
                                QString &fieldName) const
{
    fieldName.clear();
    const QString section = name.section(u'.', 0, 0);
    const QString field = name.section(u'.', 1);
    if (section == "POS"_L1)
        return GetItemValue(row, field, config, fieldName);
    if (section == "ADDCHARGES"_L1)
        return GetChargeValue(chargeIndex, field, config);
    if (section == "MISC"_L1)
        return GetMiscValue(row, field, config);
    return GetAddressValue(section, field);
}

// A row outside the items of this side gives an empty text and leaves fieldName empty. The row is
// first turned into a place in the basket through m_items.
QString TVakOrderData::GetItemValue(int row, const QString &key, TVakConfig &config, QString &fieldName) const
{
    if (row < 0 || row >= GetItemCount())
        return {};
    const TBasketItem &item = m_order.Basket.GetItem(m_items[Kind][size_t(row)]);
    // The name depends on the kind of this item, so two rows of one column can report different
    // fields.
    if (const TStuecklistenFeldTyp *column = FindColumn(key))
        fieldName = column->GetKindFieldName(item.GetItemType(), false);

    // A column names one field for each kind of entry, mostly the same one. An item has the values of its own kind.
    QStringList parts = key.split(u'|');
    // Without this a column that names the same field for several kinds would print its value
    // several times: "A.B|A.B|C.D" leaves "A.B" and "C.D".
    parts.removeDuplicates();
    QStringList values;
    for (const QString &part : parts) {
        // A second dot marks such a name. Only its first two parts are used, so "A.B.C" reads
        // "A.B", and the mark asks GetFieldText for the value form.
        const bool isFromHigherLevel = part.count(u'.') > 1;
        const QString field = part.section(u'.', 0, 1);
        QString value = item.GetFieldText(field, isFromHigherLevel, Kind);
        // The order of the tests matters. A missing price must be blank and not a formatted 0, and
        // a unit price is caught before the other amounts so that it keeps its decimals: 0.125 is
        // not cut to two.
        if (IsOrderPriceField(field) && !item.HasPrice(Kind))
            value.clear();
        else if (field.endsWith("ITEMPRICE"_L1))
            value = AddCurrency(config, UnitPriceText(TextToFloatDot(value)));
        else if (IsOrderPriceField(field))
            value = FormatPrice(config, TextToFloatDot(value));
        else if (IsQuantityField(field) || field.endsWith("DISCOUNT"_L1))
            value = ToLocaleDecimalText(value);
        values << value;
    }
    // Fields that have nothing for this item leave no blank line. If several have a value, each
    // gets its own line.
    values.removeAll(QString());
    return values.join("\r\n"_L1);
}

// An index outside the charges, or an unknown field, gives an empty text. Only the amount gets a
// currency; the tax is a percentage.
QString TVakOrderData::GetChargeValue(int index, const QString &field, TVakConfig &config) const
{
    if (index < 0 || index >= GetAddChargeCount())
        return {};
    const TAdditionalCharge &charge = m_order.Charges.GetCharge(index);
    if (field == "TEXT"_L1)
        return charge.Description;
    if (field == "AMOUNT"_L1)
        return FormatPrice(config, charge.Amount);
    return field == "TAX"_L1 ? FormatFloatText('f', 0, 1, charge.Tax) + " %"_L1 : QString();
}

QString TVakOrderData::GetMiscValue(int row, QString field, TVakConfig &config) const
{
    // Both names give the same date: that of the order once it is ordered, else that of the
    // quotation. This is decided by the state of the order and not by Kind. The field is replaced
    // before the lookup so that the date format below still applies.
    if (field == "O_QFTIME"_L1 || field == "O_OFTIME"_L1)
        field = IsOrderFinal() ? u"O_OFTIME"_s : IsQuoteFinal() ? u"O_QFTIME"_s : field;
    const MiscField *misc = FindOrderField(miscFields, field);
    if (!misc)
        return {};
    if (misc->source == MiscField::OfOrder) {
        const QString value = m_order.GetFieldText(field);
        return field == "O_QFTIME"_L1 || field == "O_OFTIME"_L1 ? OrderDateText(value) : value;
    }
    if (misc->source == MiscField::OfDetails) {
        const QString value = m_order.GetDetail(field);
        return field == "Validity"_L1       ? OrderDateText(value)
               : field == "DeliveryTerm"_L1 ? TranslateText(GetDeliveryTermDescription(value))
                                            : value;
    }
    // Rows count from 0 and printed positions from 1, so row 0 gives "1". The row is not checked
    // against the number of items.
    if (field == "POS-NO"_L1)
        return QString::number(row + 1);
    return field == "CURRENCY"_L1 ? m_order.GetCurrency() : FormatPrice(config, GetSum(field));
}

// Works out all nine sums at each call and picks one. The sums of the charges do not depend on
// Kind, whereas the totals come from the order, which counts charges for a quotation only.
double TVakOrderData::GetSum(const QString &field) const
{
    const TBasket &basket = m_order.Basket;
    const TAdditionalCharges &charges = m_order.Charges;
    const std::pair<QLatin1StringView, double> sums[] = {
        {"ITEMSUM-NoTax"_L1, basket.NetTotal(Kind)},   {"ITEMSUM-Tax"_L1, basket.TaxTotal(Kind)},
        {"ITEMSUM-Total"_L1, basket.GrossTotal(Kind)}, {"AddCharge-NoTax"_L1, charges.NetTotal()},
        {"AddCharge-Tax"_L1, charges.TaxTotal()},      {"AddCharge-Total"_L1, charges.GrossTotal()},
        {"TOTAL-NOTAX"_L1, m_order.NetTotal(Kind)},    {"TOTAL-TAX"_L1, m_order.TaxTotal(Kind)},
        {"TOTAL-PRICE"_L1, m_order.GrossTotal(Kind)}};
    // The name must be in the list, since the result of the search is used without a test.
    // GetMiscValue sees to that by passing on only the Computed names that it has not handled
    // itself.
    return std::ranges::find_if(sums, [&](const auto &sum) { return sum.first == field; })->second;
}

// Both the role and the field must be known, else the text is empty. This also catches names with
// an unknown section from GetValue.
QString TVakOrderData::GetAddressValue(const QString &role, const QString &field) const
{
    const OrderField *knownRole = FindOrderField(addressRoles, role);
    const AddressField *known = FindOrderField(addressFields, field);
    if (!knownRole || !known)
        return {};
    // The position in addressRoles is used as the kind, so that table must keep the order of
    // AdressKind: the third entry, Bill, has the position 2.
    const auto kind = AdressKind(knownRole - addressRoles.data());
    // The delivery address can be that of another kind, which GetDeliveryKind chooses from the
    // order and the side. The other roles use their own.
    const CompanyAddress &address = m_addresses[kind == akDeliver ? GetDeliveryKind(m_order, Kind) : kind];
    return field == "Company"_L1 ? address.companyName : address.texts.GetField(known->field);
}

// For amounts with two decimals. Unit prices go straight to AddCurrency instead, with the text
// that UnitPriceText made.
QString TVakOrderData::FormatPrice(TVakConfig &config, double value) const
{
    return AddCurrency(config, FormatFloatText('f', 0, 2, value));
}

// Takes a finished text, so it can follow either way of formatting. The currency is the order's
// own, put after a space, and appears only if prices are enabled and the setting asks for it.
QString TVakOrderData::AddCurrency(TVakConfig &config, const QString &price) const
{
    const bool withCurrency = IsPriceEnabled(config) && config.Read(Settings::showCurrency);
    return price + (withCurrency ? u' ' + m_order.GetCurrency() : QString());
}

// Compares the whole name, section included, unlike GetHeaderCaption. The logo is the only heading
// with a value, and before Load there is no database to take its file name from, so the result is
// empty.
QString TVakOrderData::GetHeaderValue(const QString &name) const
{
    return name == "HEADER.DEALER-LOGO"_L1 && m_database
               ? m_database->GetConfig().ReadFileName(u"QUOTATION\\Misc\\DealerLogo"_s)
               : QString();
}
