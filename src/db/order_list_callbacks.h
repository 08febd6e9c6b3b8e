#pragma once

#include "db/model/record.h"

// Fields that other plug-ins provide for order lists. Each provider gives the addresses of its functions; any of them
// may be null. Texts are written into buffers of maxChars characters; records have the form of api_records.h.
struct OrderListCallbacks {
    int (*fieldCount)();
    void (*fieldTexts)(int index, char16_t *group, char16_t *fieldName, char16_t *caption, char16_t *extra,
                       const char16_t *language, int maxChars);
    void (*fieldValue)(const char16_t *group, const char16_t *fieldName, const char16_t *orderRecord,
                       const char16_t *rowRecord, char16_t *value, int maxChars, int flag);
};
using OrderListProviders = QList<const OrderListCallbacks *>;

// A provider that does not exist or lacks the function gives 0, and leaves the texts as they are.
int GetOrderListCallbackCount(const OrderListProviders &providers);
const OrderListCallbacks *GetOrderListCallbackEntry(const OrderListProviders &providers, int index);
int CallOrderListRowCountCallback(const OrderListProviders &providers, int index);
void CallOrderListTextCallback(const OrderListProviders &providers, int index, int fieldIndex, QString &group,
                               QString &fieldName, QString &caption, QString &extra, const QString &language);
void CallOrderListValueCallback(const OrderListProviders &providers, int index, const QString &group,
                                const QString &fieldName, const TVakRecord &orderRecord, const TVakRecord &rowRecord,
                                bool flag, QString &value);
