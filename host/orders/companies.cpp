#include "host/orders/companies.h"

#include "base/translation.h"
#include "db/catalogue_db.h"
#include "db/native_db.h"

#include <QUuid>

namespace
{
struct StoredField {
    AdressField field;
    QString name;
};

const std::vector<StoredField> companyFields = {{afKndID, u"U_CUSTNO"_s}, {afName2, u"U_NAME"_s}, {afUrl, u"U_URL"_s}};
const std::vector<StoredField> addressFields = {
    {afName, u"A_NAME"_s},   {afContact, u"A_CONTACT"_s},  {afStreet, u"A_STREET"_s}, {afZip, u"A_ZIPCODE"_s},
    {afCity, u"A_CITY"_s},   {afCountry, u"A_COUNTRY"_s},  {afPhone, u"A_PHONE"_s},   {afFax, u"A_FAX"_s},
    {afEmail, u"A_EMAIL"_s}, {afAdressId, u"A_ADRESSID"_s}};

void ReadTexts(const TVakRecord &record, const std::vector<StoredField> &fields, TVakBestAdress &texts)
{
    for (const StoredField &field : fields)
        texts.SetField(field.field, record.ValueOrEmpty(field.name));
}

// Under the first value of the record, which names the row. A new row when there is none.
void SaveRow(TVakDbs &database, TVakDatenSatz &row, TVakRecord values, const std::vector<StoredField> &fields,
             const TVakBestAdress &texts)
{
    for (const StoredField &field : fields)
        values.SetValue(field.name, texts.GetField(field.field));
    const bool isNew = !row.LoadByKey(database, {values.GetField(0).GetAsString()});
    for (int i = 0; i < values.FieldCount(); ++i)
        row.GetRecord().SetValue(values.Names().at(i), values.Values().at(i));
    if (isNew)
        row.Insert(database, nullptr);
    else
        row.Update(database, nullptr);
}
} // namespace

int GetFieldLength(TVakConfig &config, const QString &table, const QString &field)
{
    constexpr int anyLength = 32767; // as fields have it
    const auto description = config.GetDataBaseDescription();
    const TVakDataBaseField *found = description->FindField(table, field);
    return found && found->GetMaxLength() > 0 ? found->GetMaxLength() : anyLength;
}

QString GetAddressName(const TVakBestAdress &address)
{
    const QString company = address.GetField(afName);
    return company.isEmpty() ? address.GetField(afName2) : company;
}

QString GetAddressLine(const TVakBestAdress &address)
{
    const QString city = (address.GetField(afZip) + u' ' + address.GetField(afCity)).trimmed();
    QStringList parts = {GetAddressName(address), address.GetField(afStreet), city};
    parts.removeAll(QString());
    return parts.join(", "_L1);
}

QString Companies::NewId()
{
    return QUuid::createUuid().toString(QUuid::WithoutBraces);
}

int Companies::GetMaxLength(AdressField field) const
{
    const std::pair<QString, const std::vector<StoredField> &> tables[] = {{u"USERTAB"_s, companyFields},
                                                                           {u"ADDRESS"_s, addressFields}};
    for (const auto &[table, fields] : tables) {
        const auto stored = std::ranges::find(fields, field, &StoredField::field);
        if (stored != fields.end())
            return GetFieldLength(m_database.GetConfig(), table, stored->name);
    }
    return GetFieldLength(m_database.GetConfig(), {}, {});
}

Companies::Companies(TVakDbs &database) : m_database(database)
{
    Reload();
}

void Companies::Reload()
{
    TVakRecords companies, addresses;
    m_database.GetRecords(companies, u"USERTAB"_s, {}, {});
    m_database.GetRecords(addresses, u"ADDRESS"_s, {}, {});
    addresses.SortByFieldKinds({u"A_NAME"_s, u"A_CITY"_s}, {feAutomatic, feAutomatic});
    QHash<QString, const TVakRecord *> companyOf;
    for (const TVakRecord &company : companies)
        companyOf.insert(company.Value(u"U_ID"_s), &company);
    m_addresses.clear();
    for (const TVakRecord &row : addresses) {
        CompanyAddress &address = m_addresses.emplace_back();
        address.company = row.Value(u"A_UID"_s);
        address.id = row.Value(u"A_ID"_s);
        ReadTexts(row, addressFields, address.texts);
        if (const TVakRecord *company = companyOf.value(address.company))
            ReadTexts(*company, companyFields, address.texts);
    }
}

const CompanyAddress *Companies::Find(const QString &id) const
{
    const auto found = std::ranges::find(m_addresses, id, &CompanyAddress::id);
    return found == m_addresses.end() ? nullptr : &*found;
}

QString Companies::Save(CompanyAddress address)
{
    for (QString *id : {&address.company, &address.id}) {
        if (id->isEmpty())
            *id = NewId();
    }
    DbTransaction transaction(m_database);
    TOrderUser company;
    SaveRow(m_database, company, {{u"U_ID"_s, address.company}}, companyFields, address.texts);
    // Named as in its first address.
    if (company.GetCompany().isEmpty()) {
        company.GetRecord().SetValue(u"U_COMPANY"_s, address.texts.GetField(afName));
        company.Update(m_database, nullptr);
    }
    TAddress row;
    SaveRow(m_database, row, {{u"A_ID"_s, address.id}, {u"A_UID"_s, address.company}}, addressFields, address.texts);
    transaction.Commit();
    Reload();
    return address.id;
}

CompanyAddress Companies::FindOrAdd(const TVakBestAdress &texts)
{
    const auto isMeant = [&](const CompanyAddress &address) { return address.texts.SameAddress(texts); };
    const auto found = std::ranges::find_if(m_addresses, isMeant);
    return found != m_addresses.end() ? *found : *Find(Save({.company = {}, .id = {}, .texts = texts}));
}

void Companies::Delete(const QString &id)
{
    TAddress address;
    address.LoadByKey(m_database, {id});
    if (address.IsReferenced(m_database))
        throw CVException(TranslateText(u"!!Die Adresse steht in einem Angebot."_s));
    TOrderUser company;
    company.LoadById(m_database, Find(id)->company);
    if (company.Addresses.Count() == 1)
        company.Delete(m_database); // with the address
    else
        address.Delete(m_database);
    Reload();
}
