/*
 * Lets the print layout read a stored quotation or order through the general order list interface.
 * Most questions about fields, captions and counts go straight to m_data, and only the type of the
 * order, the value texts and the first layout are worked out here. An object has to be given its
 * configuration by Prepare or LoadOrder first.
 */
#pragma once

#include "catalogprint/orders/order_data.h"
#include "catalogprint/orders/order_list_adapter.h"

class OrderLayout;
class TPrintBand;

// A quotation, or the order that came of it.
class TVakBestellListeQuote : public TVakBestellListeBase
{
public:
    void Prepare(TVakConfig &config) override;
    void BuildLayout(TPrintConfigBestell &layout) override;
    void LoadOrder(const QString &orderKey, bool asOrder, TVakDbs &database) override;
    // The kind chosen when loading is not enough: an order that is not final is neither order nor
    // quotation here.
    bool IsOrder() const override { return m_data.Kind == osOrder && m_data.IsOrderFinal(); }
    bool IsQuote() const override { return m_data.Kind == osQuote && m_data.IsQuoteFinal(); }
    bool IsRequest() const override { return false; }
    // Gives -1 for whatever is not final, which matches none of the numbers in GetOrderTypes.
    int GetOrderType() const override { return IsOrder() ? 0 : IsQuote() ? 2 : -1; }
    TBestellTypen GetOrderTypes() const override;
    bool HasOwnAddress() const override { return m_data.HasOwnAddress(); }
    QString GetDealerLogoFile() const override { return m_data.GetHeaderValue(u"HEADER.DEALER-LOGO"_s); }
    QStringList GetFieldGroups(int fieldKind) const override { return m_data.GetSections(fieldKind); }
    QStringList GetGroupFields(const QString &group, int fieldKind) const override
    {
        return m_data.GetSectionFields(group, fieldKind);
    }
    QString GetGroupCaption(const QString &group) const override { return m_data.GetSectionCaption(group); }
    QString GetFieldCaption(const QString &group, const QString &field, const QString &language) const override
    {
        return m_data.GetFieldCaption(group, field, language);
    }
    int GetPositionCount() const override { return m_data.GetItemCount(); }
    int GetChargeCount() const override { return m_data.GetAddChargeCount(); }
    TPrintDatabaseTextValue GetFieldValue(int position, int charge, const QString &key,
                                          const QString &language) const override;

private:
    void BuildSection(TPrintConfigBestell &layout, bool asOrder) const;
    void AddTerms(const OrderLayout &builder, TPrintBand &header) const;
    void AddTotals(const OrderLayout &builder, TPrintBand &end) const;
    TStuecklistenFelder GetItemColumns(bool asOrder) const;

    // Not owned, and null until Prepare or LoadOrder sets it.
    TVakConfig *m_config = nullptr;
    TVakOrderData m_data;
};
