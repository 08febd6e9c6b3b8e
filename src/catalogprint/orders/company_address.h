#pragma once

#include "catalogprint/orders/order.h"

// An address of a company that quotations and orders name: of a customer, the dealer or his supplier.
struct CompanyAddress {
    QString company; // in USERTAB
    QString id;      // in ADDRESS
    TVakBestAdress texts;
    QString companyName = {}; // whatever the address is called
};

// Where the texts of an address lie. Some are the same for all addresses of the company.
struct StoredAddressField {
    AdressField field;
    QString table;
    QString name;
};
const std::vector<StoredAddressField> &GetStoredAddressFields();
CompanyAddress MakeCompanyAddress(const TVakRecord &address, const TVakRecord &company); // of their rows

// An address of an order and its company, as they were saved with it.
CompanyAddress GetOrderAddress(const TOrder &order, AdressKind kind);
void SetOrderAddress(TOrder &order, AdressKind kind, const CompanyAddress &address);
// As it is now, or as it was saved when it is gone: what people see of it, in windows and on paper.
CompanyAddress ReadOrderAddress(TVakDbsBase &database, const TOrder &order, AdressKind kind);

// Where the goods go: to the customer or, unless he gets an order directly, to the dealer.
AdressKind GetDeliveryKind(const TOrder &order, OrderSide side);
