/*
 * Hands the print system's questions about extra fields on to the plug-in library.
 * InstallLibraryPrintFields registers a factory for the wrapper, and each question put to a
 * wrapper becomes one call through the library's callback record. Texts come back in UTF-16
 * buffers that are allocated here and filled there. Where the library lacks a procedure, the
 * answer is zero, false or an empty text.
 */
#include "host/library/library_print_fields.h"

#include "host/library/plugin_library.h"

#include "db/api_records.h"
#include "db/plugin_filter.h"

namespace
{
class LibraryPrintFields : public TBaseFilterWrapper
{
public:
    explicit LibraryPrintFields(const PluginLibrary &library) : m_library(library) {}

    // The filter is asked by the database itself.
    bool IsFilterActive() override { return false; }
    bool GetFilterFields(int, QStringList &) override { return false; }

    int GetTableCount(int) override { return m_library.Call(HostCallback::GetPrintFieldCount); }
    bool IsTableAvailable(int, int fieldIndex, int usage, int fieldType, int configKind) override
    {
        return m_library.Call(HostCallback::IsPrintFieldOffered, fieldIndex, usage, fieldType, configKind);
    }
    TPluginPrintFieldDef GetTableInfo(int, int fieldIndex, const QString &) override
    {
        constexpr int capacity = 200;
        // Filled with zeros, so a text that the library does not write reads as empty. The order
        // is that of the arguments: table, field, caption of the table, caption of the field.
        std::array<std::array<char16_t, capacity>, 4> texts = {};
        m_library.Call(HostCallback::GetPrintFieldInfo, fieldIndex, texts[0].data(), texts[1].data(), texts[2].data(),
                       texts[3].data(), 0, capacity);
        const auto text = [&](size_t i) { return QString::fromUtf16(texts[i].data()); };
        return {.table = text(0), .field = text(1), .tableCaption = text(2), .fieldCaption = text(3)};
    }
    QString GetFieldValue(int, const PluginFieldRequest &request) override
    {
        std::array<char16_t, HostTextCapacity> value = {};
        // Has a name because the call gets only its bare pointer.
        const ApiChars record(RecordToApiText(request.record));
        m_library.Call(HostCallback::GetPrintFieldValue, ApiText(request.table), ApiText(request.field),
                       request.valueKind, request.configKind, ApiText(request.recordTable), record.get(),
                       ApiText(request.language), value.data(), HostTextCapacity);
        return QString::fromUtf16(value.data());
    }
    void PrintDataDestroyed() override { m_library.Call(HostCallback::EndPrint); }

private:
    const PluginLibrary &m_library;
};
} // namespace

void InstallLibraryPrintFields(const PluginLibrary &library)
{
    // The factory keeps a reference, so the library must outlive the filter; its destructor
    // removes the filter first.
    RegisterFilterWrapperClass([&library] { return std::make_unique<LibraryPrintFields>(library); });
    InstallPluginFilter([]() -> TVakDbsBase * { return nullptr; });
}
