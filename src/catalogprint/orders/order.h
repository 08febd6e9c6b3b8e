#pragma once

#include "base/containers.h"
#include "catalog/parts_list_type.h"
#include "db/data_record.h"
#include "db/model/order_addresses.h"

class TVakDbs;

// Quotations and the orders that come of them, with their users and addresses: the tables ORDERTAB, ORDERITEM, USERTAB
// and ADDRESS, see order_tables.h. Each has one field that names a row.

// What the customer is offered, and what is ordered. Rows that other programs have written can be both.
enum OrderSide : quint8 { osQuote = 0, osOrder = 1 };

class TVakOrderBaseDatenSatz : public TVakDatenSatz
{
public:
    using TVakDatenSatz::TVakDatenSatz;

    bool IsValidKeyValue(const QString &field, const QString &value) const override;
    bool IsReferenced(TVakDbsBase &) const override { return false; }
    // Adds the record's cells to a row of an export.
    virtual bool WriteExportRow(TVakDbsBase &database, QStringList &row) const { return true; }

protected:
    void UpdateReferences(TVakDbsBase &) override {}
    void DeleteReferences(TVakDbsBase &) override {}

    QString Text(const QString &field) const { return GetRecord().ValueOrEmpty(field); }
    bool Flag(const QString &field) const;
    QString SavedId() const; // under which the database has the record; else the one that it will get
    // Whether a row of the orders names this record in one of the fields.
    bool IsInOrders(TVakDbsBase &database, const QStringList &fields) const;
    // Where the key has changed, the rows of the table that named the old one name the new one.
    void RenameIn(TVakDbsBase &database, const QString &table, const QString &field);
};

class TAddress : public TVakOrderBaseDatenSatz
{
public:
    TAddress() : TVakOrderBaseDatenSatz(u"ADDRESS"_s) {}

    QString GetId() const { return Text(u"A_ID"_s); }
    QString GetName() const { return Text(u"A_NAME"_s); }
    QString GetContact() const { return Text(u"A_CONTACT"_s); }
    QString GetStreet() const { return Text(u"A_STREET"_s); }
    QString GetZipCode() const { return Text(u"A_ZIPCODE"_s); }
    QString GetCity() const { return Text(u"A_CITY"_s); }
    QString GetCountry() const { return Text(u"A_COUNTRY"_s); }
    QString GetPhone() const { return Text(u"A_PHONE"_s); }
    QString GetFax() const { return Text(u"A_FAX"_s); }
    QString GetEMail() const { return Text(u"A_EMAIL"_s); }
    QString GetAdressId() const { return Text(u"A_ADRESSID"_s); }

    bool IsReferenced(TVakDbsBase &database) const override;
};

class TAddressList
{
public:
    void Clear() { m_items.clear(); }
    void LoadForUser(TVakDbsBase &database, const QString &userId); // adds them
    int Count() const { return int(m_items.size()); }
    const TAddress &GetAddress(int index) const { return m_items.at(size_t(index)); }
    const TAddress *FindById(const QString &id) const; // null when there is none

private:
    std::vector<TAddress> m_items;
};

class TOrderUser : public TVakOrderBaseDatenSatz
{
public:
    TOrderUser() : TVakOrderBaseDatenSatz(u"USERTAB"_s) {}

    TAddressList Addresses;

    QString GetId() const { return Text(u"U_ID"_s); }
    QString GetName() const { return Text(u"U_NAME"_s); }
    QString GetUrl() const { return Text(u"U_URL"_s); }
    QString GetCustNo() const { return Text(u"U_CUSTNO"_s); }
    QString GetCompany() const { return Text(u"U_COMPANY"_s); }

    bool LoadById(TVakDbsBase &database, const QString &id) { return LoadByKey(database, {id}); }
    bool LoadByKey(TVakDbsBase &database, const QStringList &keyValues) override;
    bool IsReferenced(TVakDbsBase &database) const override;

protected:
    void UpdateReferences(TVakDbsBase &database) override;
    void DeleteReferences(TVakDbsBase &database) override;
};

// The amounts of one side of an item. Total prices are those of the line.
class TBasketItemCalcData
{
public:
    TBasketItemCalcData(TVakRecord &record, OrderSide side) : m_record(record), m_isOrder(side == osOrder) {}

    double GetPrice() const { return Get("PRICE"_L1); }
    double GetItemPrice() const { return Get("ITEMPRICE"_L1); }
    double GetQuantity() const { return Get("QUANT"_L1); }
    double GetDiscount() const { return Get("DISCOUNT"_L1); } // per cent
    double GetItemTax() const { return Get("ITEMTAX"_L1); }   // per cent
    void SetItemPrice(double value) { Set("ITEMPRICE"_L1, value); }
    void SetQuantity(double value) { Set("QUANT"_L1, value); }
    void SetQuantityUnit(double value) { Set("QUANTU"_L1, value); }
    void SetDiscount(double value) { Set("DISCOUNT"_L1, value); }
    void SetLimit(double value) { Set("LIMIT"_L1, value); }
    void SetItemTax(double value) { Set("ITEMTAX"_L1, value); }
    void SetPrice(double value) { Set("PRICE"_L1, value); }
    void CalculatePrice(); // of the quantity, less the discount, in whole cents

private:
    QString Field(QLatin1StringView name) const { return (m_isOrder ? "OI_O"_L1 : "OI_Q"_L1) + name; }
    double Get(QLatin1StringView name) const;
    void Set(QLatin1StringView name, double value) { m_record.SetFloatValue(Field(name), value); }

    TVakRecord &m_record;
    const bool m_isOrder;
};

// A part in an order. Of the catalogue's data it keeps the texts that were shown when it was ordered, by the names of
// their fields.
class TBasketItem : public TVakOrderBaseDatenSatz
{
public:
    TBasketItem() : TVakOrderBaseDatenSatz(u"ORDERITEM"_s) {}

    // Names of details.
    inline static const QString CataloguePrice = u"PREISE.P_PREIS"_s;
    inline static const QString Remark = u"BESTELL.AddData"_s;

    TMapStrToStr Details;

    QString GetKVari() const { return Text(u"OI_KVARI"_s); }
    QString GetKVer() const { return Text(u"OI_KVER"_s); }
    QString GetKLfdNr() const { return Text(u"OI_KLFDNR"_s); }
    QString GetMatNr() const { return Text(u"OI_MATNR"_s); }
    QString GetMVer() const { return Text(u"OI_MVER"_s); }
    void SetOrderId(const QString &id) { GetRecord().SetValue(u"OI_OID"_s, id); }
    void SetLfdNr(const QString &number) { GetRecord().SetValue(u"OI_LFDNR"_s, number); }
    bool IsOrder() const { return Flag(u"OI_ISORDER"_s); }
    bool IsQuote() const { return Flag(u"OI_ISQUOTE"_s); }
    bool IsOn(OrderSide side) const { return side == osOrder ? IsOrder() : IsQuote(); }
    TListKind GetItemType() const { return ListKindFromName(Text(u"OI_TYPE"_s)); }
    QString GetDetail(const QString &name) const { return Details.GetValueDef(name); }
    // What the catalogue has no price for is sold on request, until somebody enters one. It counts 0 in the sums.
    bool HasPrice(OrderSide side) const;
    TBasketItemCalcData Values(OrderSide side) { return {GetRecord(), side}; }
    const TBasketItemCalcData Values(OrderSide side) const { return const_cast<TBasketItem *>(this)->Values(side); }
    // The text of "TABLE.FIELD"; quantities are those of the side. ValueForm: as it is stored, where the item has that.
    QString GetFieldText(const QString &name, bool valueForm, OrderSide side) const;

    void LoadFromRecord(TVakDbsBase &database, const TVakRecord &record, bool takeOverAsOriginal) override;
    bool LoadByKey(TVakDbsBase &database, const QStringList &keyValues) override;
    void Insert(TVakDbsBase &database, QStringList *warnings) override;
    void Update(TVakDbsBase &database, QStringList *warnings) override;
};

class TBasket
{
public:
    int Count() const { return int(m_items.size()); }
    TBasketItem &GetItem(int index) { return m_items.at(size_t(index)); }
    const TBasketItem &GetItem(int index) const { return m_items.at(size_t(index)); }
    TBasketItem &Add(TBasketItem item) { return m_items.emplace_back(std::move(item)); }
    void Delete(int index) { m_items.erase(m_items.begin() + index); }
    void Clear() { m_items.clear(); }
    int CountOfKind(OrderSide side) const;
    int IndexOfNth(OrderSide side, int n) const; // -1 when there are not so many

    void LoadForOrder(TVakDbsBase &database, const QString &orderId); // adds the items
    // Parts are stored with the names that they had in one language. They get those of the catalogue's data, unless the
    // part has another name by now.
    void TranslateNames(TVakDbs &database);
    // In place of those that are stored, numbered from 1. In one transaction.
    void SaveForOrder(TVakDbsBase &database, const QString &orderId);

    double NetTotal(OrderSide side) const;
    double TaxTotal(OrderSide side) const;
    double GrossTotal(OrderSide side) const;

private:
    std::vector<TBasketItem> m_items;
};

struct TAdditionalCharge {
    QString Description;
    double Amount = 0;
    double Tax = 0; // per cent
};

// What a quotation costs beside its items, such as freight.
class TAdditionalCharges
{
public:
    int Count() const { return int(m_items.size()); }
    TAdditionalCharge &GetCharge(int index) { return m_items.at(size_t(index)); }
    const TAdditionalCharge &GetCharge(int index) const { return m_items.at(size_t(index)); }
    void Delete(int index) { m_items.erase(m_items.begin() + index); }
    void Add(const TAdditionalCharge &charge) { m_items.push_back(charge); }
    void AddCharge(const QString &description, double tax, double amount) { Add({description, amount, tax}); }
    // With either decimal sign; what is no number counts 0.
    void AddChargeFromText(const QString &description, const QString &amount, const QString &tax);
    void Clear() { m_items.clear(); }

    QString SaveToText(const QString &separator) const;
    void LoadFromText(const QString &separator, const QString &text);

    double TaxableAmount() const;
    double UntaxedAmount() const;
    double NetTotal() const { return TaxableAmount() + UntaxedAmount(); }
    double TaxTotal() const;
    double GrossTotal() const;

private:
    std::vector<TAdditionalCharge> m_items;
};

class TOrder : public TVakOrderBaseDatenSatz
{
public:
    TOrder();

    TMapStrToStr Details;
    TBasket Basket;
    TAdditionalCharges Charges;
    std::array<TVakBestAdress, AdressKindCount> Addresses; // by their kinds
    std::shared_ptr<const TOrder> Loaded;                  // as it was read, to tell what was changed since

    QString GetId() const { return Text(u"O_ID"_s); }
    QString GetDispId() const { return Text(u"O_DISPID"_s); }
    QString GetCUser() const { return Text(u"O_CUSER"_s); }
    TDateTime GetQuoteTime() const;
    bool IsDirect() const { return Flag(u"O_DIRECT"_s); }
    QString GetUserId() const { return Text(u"O_UID"_s); }
    QString GetDealerAddress() const { return Text(u"O_DEALADR"_s); }
    QString GetDealerId() const { return Text(u"O_DEALERID"_s); }
    QString GetSupplierAddress() const { return Text(u"O_SUPPLADR"_s); }
    QString GetSupplierId() const { return Text(u"O_SUPPLID"_s); }
    QString GetBillId() const { return Text(u"O_BILLID"_s); }
    QString GetDeliveryId() const { return Text(u"O_DELIVID"_s); }
    QString GetCurrency() const { return Text(u"O_USEWKZ"_s); }
    QString GetDetail(const QString &name) const { return Details.GetValueDef(name); }
    QString GetFieldText(const QString &name) const { return Text(name); }
    bool IsQuoted() const { return !Text(u"O_QFTIME"_s).isEmpty(); }
    bool IsOrdered() const { return !Text(u"O_OFTIME"_s).isEmpty(); }
    bool IsOn(OrderSide side) const { return side == osOrder ? IsOrdered() : IsQuoted(); }

    // A quotation has the additional charges, an order does not.
    double NetTotal(OrderSide side) const;
    double TaxTotal(OrderSide side) const;
    double GrossTotal(OrderSide side) const;

    void Clear() override; // details, charges and addresses stay
    bool LoadById(TVakDbsBase &database, const QString &id) { return LoadByKey(database, {id}); }
    bool LoadByKey(TVakDbsBase &database, const QStringList &keyValues) override;
    void Insert(TVakDbsBase &database, QStringList *warnings) override;
    void Update(TVakDbsBase &database, QStringList *warnings) override;
    void SaveAddresses(TVakDbsBase &database);
    void LoadAddresses(TVakDbsBase &database);
    bool WriteExportRow(TVakDbsBase &database, QStringList &row) const override;

protected:
    void UpdateReferences(TVakDbsBase &database) override;
    void DeleteReferences(TVakDbsBase &database) override;

private:
    void SaveParts(TVakDbsBase &database);
};

// The price of one piece, with all decimals that it has, at least two: times the quantity it is what the line costs.
QString UnitPriceText(double price);
// Whether "TABLE.FIELD" is an amount of money of an item.
bool IsOrderPriceField(const QString &name);
