/*
 * Offers a basket as an order list for printing, through the interface of TVakBestellListeBase.
 * The order type is the one switch: order, request and quote are tests of the same number, so no
 * more than one of them holds at a time. Positions are counted straight from the basket, while
 * their values are looked up by position, charge, key and language.
 */
#pragma once

#include "catalogprint/orders/order_list_adapter.h"
#include "catalogprint/orders/simple_basket.h"

class OrderLayout;
class TPrintBand;

// An order of the basket.
class TVakBestellListeNormal : public TVakBestellListeBase
{
public:
    void Prepare(TVakConfig &config) override;
    void BuildLayout(TPrintConfigBestell &layout) override;
    void LoadOrder(const QString &orderKey, bool asOrder, TVakDbs &database) override;
    bool IsOrder() const override { return GetOrderType() == 0; }
    bool IsRequest() const override { return GetOrderType() == 1; }
    bool IsQuote() const override { return GetOrderType() == 2; }
    int GetOrderType() const override;
    TBestellTypen GetOrderTypes() const override;
    // The buyer's address is needed in each case, the supplier's only outside quotes: with the
    // buyer filled and the supplier empty, a quote gives true, an order or request false.
    bool HasOwnAddress() const override
    {
        return !m_addresses[akBuyer].IsEmpty() && (IsQuote() || !m_addresses[akSupplier].IsEmpty());
    }
    QStringList GetFieldGroups(int fieldKind) const override;
    QStringList GetGroupFields(const QString &group, int fieldKind) const override;
    QString GetGroupCaption(const QString &group) const override;
    QString GetFieldCaption(const QString &group, const QString &field, const QString &language) const override;
    QString GetFieldKey(const QString &text) const override;
    int GetPositionCount() const override { return m_basket.GetCount(); }
    // Constant, so a loop over the charges of this list does nothing.
    int GetChargeCount() const override { return 0; }
    TPrintDatabaseTextValue GetFieldValue(int position, int charge, const QString &key,
                                          const QString &language) const override;

private:
    TPrintDatabaseTextValue GetPositionValue(int position, const QString &field) const;
    QString GetMiscValue(int position, const QString &field, const QString &language) const;
    QString FormatPrice(const QString &value, const QString &language) const;
    void AddGeneralFields(const OrderLayout &builder, TPrintBand &header) const;
    // Of the plug-ins, which name their own groups.
    template <typename Visit>
    void ForEachProviderField(const QString &language, const Visit &visit) const;

    TVakConfig *m_config = nullptr;
    QStringList m_keys;
    TSimpleSB m_basket;
    TVakRecord m_order; // of BEST_H
    TStuecklistenFelder m_generalFields;
    // One slot for each AdressKind, which is also the index.
    std::array<TVakBestAdress, AdressKindCount> m_addresses;
};
