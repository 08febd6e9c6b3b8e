#include "db/order_list_callbacks.h"

#include "base/wide_text.h"
#include "db/api_records.h"

namespace
{
constexpr int CallbackBufferSize = 40000;

// A buffer that a provider writes a text into.
class CallbackBuffer
{
public:
    char16_t *Data() { return m_characters.data(); }
    QString Text() const { return QString::fromUtf16(m_characters.data()); }

private:
    std::vector<char16_t> m_characters = std::vector<char16_t>(CallbackBufferSize + 1);
};

const char16_t *WideChars(const QString &text)
{
    return reinterpret_cast<const char16_t *>(text.utf16());
}
} // namespace

int GetOrderListCallbackCount(const OrderListProviders &providers)
{
    return int(providers.size());
}

const OrderListCallbacks *GetOrderListCallbackEntry(const OrderListProviders &providers, int index)
{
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
    std::array<CallbackBuffer, 4> buffers;
    provider->fieldTexts(fieldIndex, buffers[0].Data(), buffers[1].Data(), buffers[2].Data(), buffers[3].Data(),
                         WideChars(language), CallbackBufferSize);
    group = buffers[0].Text();
    fieldName = buffers[1].Text();
    caption = buffers[2].Text();
    extra = buffers[3].Text();
}

void CallOrderListValueCallback(const OrderListProviders &providers, int index, const QString &group,
                                const QString &fieldName, const TVakRecord &orderRecord, const TVakRecord &rowRecord,
                                bool flag, QString &value)
{
    const OrderListCallbacks *provider = GetOrderListCallbackEntry(providers, index);
    if (!provider || !provider->fieldValue)
        return;
    CallbackBuffer buffer;
    using ApiText = std::unique_ptr<char16_t, decltype(&FreeWideChars)>;
    const ApiText order(RecordToApiText(orderRecord), FreeWideChars);
    const ApiText row(RecordToApiText(rowRecord), FreeWideChars);
    provider->fieldValue(WideChars(group), WideChars(fieldName), order.get(), row.get(), buffer.Data(),
                         CallbackBufferSize, flag ? -1 : 0);
    value = buffer.Text();
}
