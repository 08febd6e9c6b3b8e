#pragma once

#include "catalogprint/orders/company_address.h"

class TVakDbs;

// What the column takes; fields take no more, so that nothing is cut unseen.
int GetFieldLength(TVakConfig &config, const QString &table, const QString &field);

QString GetAddressName(const TVakBestAdress &address); // the company's, or that of a person without one
QString GetAddressLine(const TVakBestAdress &address); // as lists and questions name it

// All addresses that the catalogue keeps. A company can have several, for deliveries for instance; its number, the name
// of who orders and its web page are the same in all of them, and entered with its own one, which has its id.
class Companies
{
public:
    explicit Companies(TVakDbs &database);

    const std::vector<CompanyAddress> &GetAddresses() const { return m_addresses; } // by name
    const CompanyAddress *Find(const QString &id) const;                            // null when there is none
    // Without an id it is new, without a company that one too. Returns the id. What others have changed since the list
    // was read stays; raises EOthersChanges where both have changed the same, until the answer knows it.
    QString Save(CompanyAddress address, const EOthersChanges::Answer &answer = {});
    // The dealer or his supplier, as his settings have them; added when nobody has these texts.
    CompanyAddress FindOrAdd(const TVakBestAdress &texts);
    // All but those that were added so.
    static bool IsCustomer(const CompanyAddress &address);
    // Raises CVException when an order names it, or somebody else has changed it since the list was read.
    void Delete(const QString &id);

    static QString NewId();
    int GetMaxLength(AdressField field) const;

private:
    void Reload();

    TVakDbs &m_database;
    std::vector<CompanyAddress> m_addresses;
};
