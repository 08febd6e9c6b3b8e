/*
 * Moves the address of a company between its rows in USERTAB and ADDRESS, the order that names it
 * and the CompanyAddress struct. An order keeps both the ids and a copy of the texts, so it can
 * still show an address whose rows are gone. ReadOrderAddress starts from that copy and prefers
 * the current rows when both can be found.
 */
#include "catalogprint/orders/company_address.h"

#include "db/db_base.h"

namespace
{
const QString companyTable = u"USERTAB"_s;
const QString addressTable = u"ADDRESS"_s;

struct OrderFields {
    QString company;
    QString address;
};
// The last two share O_UID, so setting the company of one sets it for the other. The rows must
// follow the order of the AdressKind enum.
const OrderFields fieldsOf[] = {{u"O_SUPPLID"_s, u"O_SUPPLADR"_s},
                                {u"O_DEALERID"_s, u"O_DEALADR"_s},
                                {u"O_UID"_s, u"O_BILLID"_s},
                                {u"O_UID"_s, u"O_DELIVID"_s}}; // by the kind of address
} // namespace

const std::vector<StoredAddressField> &GetStoredAddressFields()
{
    static const std::vector<StoredAddressField> fields = {
        {afKndID, companyTable, u"U_CUSTNO"_s},     {afName2, companyTable, u"U_NAME"_s},
        {afUrl, companyTable, u"U_URL"_s},          {afName, addressTable, u"A_NAME"_s},
        {afContact, addressTable, u"A_CONTACT"_s},  {afStreet, addressTable, u"A_STREET"_s},
        {afZip, addressTable, u"A_ZIPCODE"_s},      {afCity, addressTable, u"A_CITY"_s},
        {afCountry, addressTable, u"A_COUNTRY"_s},  {afPhone, addressTable, u"A_PHONE"_s},
        {afFax, addressTable, u"A_FAX"_s},          {afEmail, addressTable, u"A_EMAIL"_s},
        {afAdressId, addressTable, u"A_ADRESSID"_s}};
    return fields;
}

CompanyAddress MakeCompanyAddress(const TVakRecord &address, const TVakRecord &company)
{
    CompanyAddress made{.company = address.ValueOrEmpty(u"A_UID"_s),
                        .id = address.ValueOrEmpty(u"A_ID"_s),
                        .texts = {},
                        .companyName = company.ValueOrEmpty(u"U_COMPANY"_s)};
    for (const StoredAddressField &field : GetStoredAddressFields())
        made.texts.SetField(field.field, (field.table == addressTable ? address : company).ValueOrEmpty(field.name));
    return made;
}

CompanyAddress GetOrderAddress(const TOrder &order, AdressKind kind)
{
    // The order has no field for the company's name, so the name within the saved texts has to
    // serve for it.
    const TVakBestAdress &texts = order.Addresses[kind];
    return {.company = order.GetFieldText(fieldsOf[kind].company),
            .id = order.GetFieldText(fieldsOf[kind].address),
            .texts = texts,
            .companyName = texts.GetField(afName)};
}

void SetOrderAddress(TOrder &order, AdressKind kind, const CompanyAddress &address)
{
    order.GetRecord().SetValue(fieldsOf[kind].company, address.company);
    order.GetRecord().SetValue(fieldsOf[kind].address, address.id);
    order.Addresses[kind] = address.texts;
    // The line before overwrote the slot's kind with that of the copied texts, so it is set again.
    order.Addresses[kind].kind = kind;
}

CompanyAddress ReadOrderAddress(TVakDbsBase &database, const TOrder &order, AdressKind kind)
{
    const CompanyAddress saved = GetOrderAddress(order, kind);
    TVakRecord address, company;
    // The order of the tests matters: the company is looked up by the A_UID of the address row
    // just read, not by the company id saved in the order.
    if (saved.id.isEmpty() || !database.GetRecord(address, addressTable, {u"A_ID"_s}, {saved.id}) ||
        !database.GetRecord(company, companyTable, {u"U_ID"_s}, {address.ValueOrEmpty(u"A_UID"_s)}))
        return saved;
    return MakeCompanyAddress(address, company);
}

AdressKind GetDeliveryKind(const TOrder &order, OrderSide side)
{
    return side == osQuote || order.IsDirect() ? akDeliver : akBuyer;
}
