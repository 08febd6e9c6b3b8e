/*
 * Calls the functions that providers of order list fields offer and turns their text buffers into
 * QString. Each call finds the provider by its index and checks that it has the function, so a
 * caller may pass an index without testing it first. The caller's strings are written only after
 * the provider has returned.
 */
#include "db/order_list_callbacks.h"

#include "base/wide_text.h"
#include "db/api_records.h"

namespace
{
// Sizes each buffer and is also told to the provider as maxChars, so the two can't drift apart.
constexpr int CallbackBufferSize = 40000;

ApiChars NewBuffer()
{
    return ApiChars(AllocApiWideBuffer(CallbackBufferSize));
}
} // namespace

int GetOrderListCallbackCount(const OrderListProviders &providers)
{
    return int(providers.size());
}

const OrderListCallbacks *GetOrderListCallbackEntry(const OrderListProviders &providers, int index)
{
    // QList::value gives null for an index outside the list, negative ones included; the calls
    // below take that as no provider.
    return providers.value(index);
}

int CallOrderListRowCountCallback(const OrderListProviders &providers, int index)
{
    const OrderListCallbacks *provider = GetOrderListCallbackEntry(providers, index);
    return provider && provider->fieldCount ? provider->fieldCount() : 0;
}

void CallOrderListTextCallback(const OrderListProviders &providers, int index, int fieldIndex, QString &group,
                               QString &fieldName, QString &caption, QString &extra, const QString &language)
{
    const OrderListCallbacks *provider = GetOrderListCallbackEntry(providers, index);
    if (!provider || !provider->fieldTexts)
        return;
    const std::array buffers = {NewBuffer(), NewBuffer(), NewBuffer(), NewBuffer()};
    provider->fieldTexts(fieldIndex, buffers[0].get(), buffers[1].get(), buffers[2].get(), buffers[3].get(),
                         ApiText(language), CallbackBufferSize);
    // Without a length fromUtf16 reads up to the first null character, so the provider must end
    // each text with one.
    group = QString::fromUtf16(buffers[0].get());
    fieldName = QString::fromUtf16(buffers[1].get());
    caption = QString::fromUtf16(buffers[2].get());
    extra = QString::fromUtf16(buffers[3].get());
}

void CallOrderListValueCallback(const OrderListProviders &providers, int index, const QString &group,
                                const QString &fieldName, const TVakRecord &orderRecord, const TVakRecord &rowRecord,
                                bool flag, QString &value)
{
    const OrderListCallbacks *provider = GetOrderListCallbackEntry(providers, index);
    if (!provider || !provider->fieldValue)
        return;
    const ApiChars buffer = NewBuffer();
    const ApiChars order(RecordToApiText(orderRecord));
    const ApiChars row(RecordToApiText(rowRecord));
    // True goes out as -1, not 1.
    provider->fieldValue(ApiText(group), ApiText(fieldName), order.get(), row.get(), buffer.get(), CallbackBufferSize,
                         flag ? -1 : 0);
    value = QString::fromUtf16(buffer.get());
}
