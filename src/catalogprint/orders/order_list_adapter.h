#pragma once

#include "catalog/parts_list_type.h"
#include "db/model/order_addresses.h"
#include "db/order_list_callbacks.h"
#include "print/print_data.h"

class TPrintConfigBestell;

// What order lists print: one kind of order with its fields, by names "GROUP.FIELD". There is an adapter for the basket
// and one for quotations; a print layout has one to offer the fields, a print run another with the order that it
// prints.
class TVakBestellListeBase
{
public:
    virtual ~TVakBestellListeBase() = default;

    // These outlive the adapter. Without providers there are only its own fields.
    OrderListProviders ProviderTable;
    TVisObject *VisObject = nullptr; // shows prices

    // Makes the fields known; call it before all others. The settings outlive the adapter.
    virtual void Prepare(TVakConfig &config) = 0;
    // Adds what a new layout begins with.
    virtual void BuildLayout(TPrintConfigBestell &layout) = 0;
    // An order that was never placed has only its quotation; asOrder prints the other side.
    virtual void LoadOrder(const QString &orderKey, bool asOrder, TVakDbs &database) = 0;

    virtual bool IsOrder() const = 0;
    virtual bool IsQuote() const = 0;
    virtual bool IsRequest() const = 0;
    virtual int GetOrderType() const = 0; // one of GetOrderTypes; -1 when none applies
    virtual TBestellTypen GetOrderTypes() const = 0;
    virtual bool HasOwnAddress() const = 0; // of who orders and, but for quotations, of who is to deliver
    virtual QString GetDealerLogoFile() const { return {}; }

    // fieldKind is 2 in the table of additional charges, else 0.
    virtual QStringList GetFieldGroups(int fieldKind) const = 0;
    virtual QStringList GetGroupFields(const QString &group, int fieldKind) const = 0;
    virtual QString GetGroupCaption(const QString &group) const = 0; // translated
    virtual QString GetFieldCaption(const QString &group, const QString &field, const QString &language) const = 0;
    virtual QString GetFieldKey(const QString &text) const { return text; } // of a name that a layout has stored

    virtual int GetPositionCount() const = 0;
    virtual int GetChargeCount() const = 0;
    // For a place outside the lists the value is empty.
    virtual TPrintDatabaseTextValue GetFieldValue(int position, int charge, const QString &key,
                                                  const QString &language) const = 0;
};

// For quotations where the catalogue has them, else for the basket.
std::unique_ptr<TVakBestellListeBase> NewOrderListAdapter(TVakConfig &config);
