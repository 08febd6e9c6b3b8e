#pragma once

#include "catalogprint/orders/company_address.h"

// What can be printed of a quotation or an order, by names "SECTION.FIELD", and the texts of one that is loaded. The
// sections are POS (the items), ADDCHARGES, Supplier, Buyer, Bill and Deliver (addresses) and MISC; headings have the
// section HEADER.
class TVakOrderData
{
public:
    OrderSide Kind = osQuote; // what is printed; set it before Load

    // Without an order the columns of both sides are offered.
    void LoadFieldNames(TVakConfig &config);
    void Load(const QString &orderId, TVakConfig &config, TVakDbs &database);
    bool IsQuoteFinal() const { return m_order.IsQuoted(); }
    bool IsOrderFinal() const { return m_order.IsOrdered(); }
    bool HasOwnAddress() const
    {
        return !m_order.GetDealerAddress().isEmpty() && (Kind == osQuote || !m_order.GetSupplierAddress().isEmpty());
    }
    int GetItemCount() const { return int(m_items[Kind].size()); }
    int GetAddChargeCount() const { return m_order.Charges.Count(); }

    // ForCharges: for the table of the additional charges, which shows them and MISC; all else shows all but them.
    enum FieldMode { ForAll = 0, ForCharges = 2 };
    QStringList GetSections(int mode) const;
    QStringList GetSectionFields(const QString &section, int mode) const;
    // Translated; those of the items into the given language.
    QString GetSectionCaption(const QString &section) const;
    QString GetHeaderCaption(const QString &name) const;
    QString GetFieldCaption(const QString &section, const QString &field, const QString &language) const;

    // As people read it. The row counts the items of this side from 0. For a field of the items fieldName says from
    // which field of the database the value comes.
    QString GetValue(int row, int chargeIndex, const QString &name, TVakConfig &config, QString &fieldName) const;
    QString GetHeaderValue(const QString &name) const; // a file name, or empty

private:
    const TStuecklistenFeldTyp *FindColumn(const QString &key) const;
    QString GetItemValue(int row, const QString &key, TVakConfig &config, QString &fieldName) const;
    QString GetChargeValue(int index, const QString &field, TVakConfig &config) const;
    QString GetMiscValue(int row, QString field, TVakConfig &config) const;
    double GetSum(const QString &field) const;
    QString GetAddressValue(const QString &role, const QString &field) const;
    QString FormatPrice(TVakConfig &config, double value) const;
    QString AddCurrency(TVakConfig &config, const QString &price) const;

    QStringList m_fieldNames;
    TStuecklistenFelderTyp m_basketFields;
    TOrder m_order;
    std::array<std::vector<int>, 2> m_items;                 // of each side, as places in the basket
    std::array<CompanyAddress, AdressKindCount> m_addresses; // by their kinds
    TVakDbsBase *m_database = nullptr;
};
