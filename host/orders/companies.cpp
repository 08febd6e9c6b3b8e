/*
 * Keeps a sorted list of all addresses with their companies and writes changes back to the two
 * tables behind it. For comparing, an address becomes a map of tables, fields and texts; Save
 * merges three of these, from the list as last read, from the caller and from the database as it
 * is now. The list is therefore also the record of what the user has seen, and is read anew only
 * when a change is through or Delete checks it. Reload replaces its elements, so pointers from
 * Find and GetAddresses end there.
 */
#include "host/orders/companies.h"

#include "base/merge.h"
#include "base/translation.h"
#include "db/catalogue_db.h"
#include "db/native_db.h"

#include <QUuid>

namespace
{
const QString companyTable = u"USERTAB"_s;
const QString addressTable = u"ADDRESS"_s;
const QString addedId = u"ADDED"_s; // begins the ids of those that FindOrAdd adds

// By their tables.
using AddressRows = QMap<QString, QMap<QString, QString>>;
// Each stored field gets an entry, also when its text is empty, so two results can be compared
// field by field.
AddressRows ToRows(const TVakBestAdress &texts)
{
    AddressRows rows;
    for (const StoredAddressField &field : GetStoredAddressFields())
        rows[field.table][field.name] = texts.GetField(field.field);
    return rows;
}

// Under the first value of the record, which names the row. A new row when there is none.
void SaveRow(TVakDbs &database, TVakDatenSatz &row, TVakRecord values, const QMap<QString, QString> &texts)
{
    for (const auto &[name, text] : texts.asKeyValueRange())
        values.SetValue(name, text);
    // The first value has to be the row's key, as the row is looked up by it alone.
    const bool isNew = !row.LoadByKey(database, {values.GetField(0).GetAsString()});
    // Only the fields in values are set; the others keep what the database has.
    for (int i = 0; i < values.FieldCount(); ++i)
        row.GetRecord().SetValue(values.Names().at(i), values.Values().at(i));
    if (isNew)
        row.Insert(database, nullptr);
    else if (row.IsModified()) // who may only read a customer can have further addresses of his own for him
        row.Update(database, nullptr);
}

// As it is in the list, a new one with what it shares with others of its company.
AddressRows FindRows(const std::vector<CompanyAddress> &list, const CompanyAddress &wanted)
{
    // A table that is missing in the result means that there is no such row. A new address of a
    // known company has just the company's row, a new company has neither.
    AddressRows rows;
    for (const CompanyAddress &address : list) {
        if (address.company == wanted.company)
            rows[companyTable] = ToRows(address.texts)[companyTable];
        if (address.id == wanted.id)
            rows[addressTable] = ToRows(address.texts)[addressTable];
    }
    return rows;
}
} // namespace

// A field that is not described, or has no positive length, counts as unlimited: 32767 characters.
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

// Empty parts leave no comma behind: name A, no street, zip 10 and city B give "A, 10 B".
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

// Expects a field that GetStoredAddressFields lists, since the result of the search is used
// without asking.
int Companies::GetMaxLength(AdressField field) const
{
    const StoredAddressField &stored = *std::ranges::find(GetStoredAddressFields(), field, &StoredAddressField::field);
    return GetFieldLength(m_database.GetConfig(), stored.table, stored.name);
}

Companies::Companies(TVakDbs &database) : m_database(database)
{
    Reload();
}

// The hash points into the local list of companies, which must not change until the loop is done.
// An address whose company is missing is left out.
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
        if (const TVakRecord *company = companyOf.value(row.Value(u"A_UID"_s))) // else somebody else has deleted him
            m_addresses.push_back(MakeCompanyAddress(row, *company));
    }
}

// The pointer holds until the next Save, Delete or adding FindOrAdd, which read the list anew.
const CompanyAddress *Companies::Find(const QString &id) const
{
    const auto found = std::ranges::find(m_addresses, id, &CompanyAddress::id);
    return found == m_addresses.end() ? nullptr : &*found;
}

QString Companies::Save(CompanyAddress address, const EOthersChanges::Answer &answer)
{
    // An address without company becomes the own one of a new company, as both get the same id.
    if (address.id.isEmpty())
        address.id = NewId();
    if (address.company.isEmpty())
        address.company = address.id;
    DbTransaction transaction(m_database);
    // The company's row is held before the current state is read, so the merge works on what will
    // still be there when it writes.
    HoldRows(m_database, companyTable, {u"U_ID"_s}, {address.company});
    const AddressRows mine = ToRows(address.texts);
    // A second list reads the database as it is now. m_addresses stays the state that the user
    // saw, also when an exception leaves here, so a repeated call with the answer starts from the
    // same base.
    const AddressRows stored = FindRows(Companies(m_database).m_addresses, address);
    QStringList both, lines;
    AddressRows rows = MergeChanges(FindRows(m_addresses, address), mine, stored, answer.keepMine, both);
    // The merge names a conflict by table, tab and field, and a deleted row by its table alone.
    // For a field the line shows what the others have stored.
    for (const StoredAddressField &field : GetStoredAddressFields()) {
        if (both.contains(field.table + u'\t' + field.name))
            lines << GetAdressFieldCaption(field.field, m_database.GetConfig().GetViewerLanguage()) + u" \""_s +
                         stored[field.table][field.name] + u'"';
    }
    if (both.contains(companyTable) || both.contains(addressTable))
        lines << TranslateText(u"!!Der Datensatz wurde inzwischen gelöscht"_s);
    EOthersChanges::RequireAnswer(lines, answer);
    if (rows.contains(addressTable)) { // else it stays deleted
        // When the company was deleted meanwhile, its row is written again with all of the
        // caller's texts, not only with the changed ones.
        if (!stored.contains(companyTable))
            rows[companyTable] = mine[companyTable];
        // The company is named after its own address. A further one, with id 2 and company 1,
        // leaves the name alone unless the company has to be created again.
        if (address.id == address.company || !stored.contains(companyTable))
            rows[companyTable][u"U_COMPANY"_s] = rows[addressTable][u"A_NAME"_s];
        TOrderUser company;
        SaveRow(m_database, company, {{u"U_ID"_s, address.company}}, rows[companyTable]);
        TAddress row;
        SaveRow(m_database, row, {{u"A_ID"_s, address.id}, {u"A_UID"_s, address.company}}, rows[addressTable]);
    }
    transaction.Commit();
    Reload();
    return address.id;
}

// The id is computed from the texts, so equal texts give equal ids everywhere. If that id is in
// use although no address has these texts, the address behind it has changed, and a random id is
// taken instead.
CompanyAddress Companies::FindOrAdd(const TVakBestAdress &texts)
{
    const auto isMeant = [&](const CompanyAddress &address) { return address.texts.SameAddress(texts); };
    const auto found = std::ranges::find_if(m_addresses, isMeant);
    if (found != m_addresses.end())
        return *found;
    // Who adds it in another copy adds the same one, so it is there once when both come together.
    QStringList all;
    for (const StoredAddressField &field : GetStoredAddressFields())
        all << texts.GetField(field.field);
    QString id = addedId + QUuid::createUuidV5(QUuid(), all.join(u'\n')).toString(QUuid::Id128);
    if (std::ranges::count(m_addresses, id, &CompanyAddress::company) > 0)
        id = addedId + QUuid::createUuid().toString(QUuid::Id128); // it was changed meanwhile
    const BulkWriting withoutTime(m_database, true);               // or copies would ask which of them is newer
    return *Find(Save({.company = id, .id = id, .texts = texts}));
}

// Ids from NewId consist of small hexadecimal digits and hyphens, so they cannot begin like the
// added ones.
bool Companies::IsCustomer(const CompanyAddress &address)
{
    return !address.id.startsWith(addedId);
}

// The id must be in the list. The address is copied because Reload replaces the element it came
// from.
void Companies::Delete(const QString &id)
{
    const CompanyAddress seen = *Find(id);
    DbTransaction transaction(m_database);
    HoldRows(m_database, companyTable, {u"U_ID"_s}, {seen.company});
    // Taken before Reload, to compare what the user saw with what is stored. When they differ the
    // exception leaves the new list in place, so a second attempt is measured against that.
    const AddressRows former = FindRows(m_addresses, seen);
    Reload();
    if (FindRows(m_addresses, seen) != former)
        throw CVException(TranslateText(u"!!Inzwischen hat jemand anders \"%1\" geändert oder gelöscht. Bitte prüfen "
                                        "Sie, ob es noch gelöscht werden soll."_s)
                              .arg(GetAddressName(seen.texts)));
    TAddress address;
    address.LoadByKey(m_database, {seen.id});
    if (address.IsReferenced(m_database))
        throw CVException(TranslateText(u"!!Die Adresse steht in einem Angebot."_s));
    TOrderUser company;
    company.LoadById(m_database, seen.company);
    // A company does not stay without addresses: the last one takes it along.
    if (company.Addresses.Count() == 1)
        company.Delete(m_database); // with the address
    else
        address.Delete(m_database);
    transaction.Commit();
    Reload();
}
