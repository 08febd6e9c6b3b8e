#pragma once

#include "catalogprint/orders/order_list_adapter.h"
#include "catalogprint/single_layout.h"

// How the catalogue prints orders. Its pages and sections follow each other; sections can be for one type of order.
class TPrintConfigBestell : public SinglePrintLayout
{
public:
    // Set it before the layout is loaded; it can stay empty.
    OrderListProviders ProviderTable;
    // Raises CVException before the layout is loaded.
    TVakBestellListeBase &GetAdapter() const;

    QString GetClassName() const override { return u"TPrintConfigBestell"_s; }
    QString GetTypeCaption() const override { return u"!!Bestellung"_s; }
    QString GetConfigKey() const override { return u"VIEWER\\Print\\Bestell"_s; }
    bool AcceptsChildClass(const QString &registeredName) const override;
    void LoadFromConfig(TVakConfig &config, const QString &path) override;
    int GetConfigKind() const override { return 2; }
    quint8 GetDataKind() const override { return 2; }
    QString EditDatabaseField(const QStringList &tables, const QString &current, quint16 fieldTypes,
                              int level) override;
    void GetPageMarkerNames(QStringList &names) const override;
    QString GetPageMarkerCaption(const QString &name) const override;

protected:
    bool PrintContent() override;

private:
    std::unique_ptr<TVakBestellListeBase> m_adapter;
};

// The order that a run prints, with the places that its tables have reached.
class TPrintDataObjectBestell : public TPrintDataObjectBase
{
public:
    // The adapter must be prepared; the order is loaded when the run begins.
    TPrintDataObjectBestell(const PrintServices &services, std::unique_ptr<TVakBestellListeBase> adapter);

    QString OrderKey;
    bool AsOrder = true;
    QString Language; // of all texts

    struct List {
        int index = 0;
        int columnPart = 0;

        bool operator==(const List &) const = default;
    };
    List Positions;
    List Charges;
    int GetPositionCount() const { return m_adapter->GetPositionCount(); }
    int GetChargeCount() const { return m_adapter->GetChargeCount(); }
    int GetOrderType() const { return m_adapter->GetOrderType(); }
    bool HasOwnAddress() const { return m_adapter->HasOwnAddress(); }
    QString GetDealerLogoFile() const { return m_adapter->GetDealerLogoFile(); }

    QString GetFunctionValue(const QString &name, bool placeholder) override;
    QString GetViewerLanguage() override { return Language; }
    QString GetDrawingFileName() override { return {}; }
    QString GetPluginFieldValue(const QString &table, const QString &field) override;
    QString GetLanguageCode(const QString &) override { return Language; }
    void FillFieldValues(const std::vector<TPrintPropertyTextDataField *> &fields) override;
    bool NeedsWholeLine(const TPrintPropertyTextDataField &field) const override;
    void PrepareData() override;
    bool PageFlowAllows(const TPageDataFlowValue &dataFlow) override;
    std::unique_ptr<TPrintDataObjectDataStateObject> CreateDataState() override;
    void RestoreDataState(const TPrintDataObjectDataStateObject &state) override;

private:
    const std::unique_ptr<TVakBestellListeBase> m_adapter;
};
