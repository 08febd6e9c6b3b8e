/*
 * Searches the print fields that plug-ins offer and passes their texts and conditions on to the
 * host, answering an index or plug-in number out of range with false or empty texts instead of
 * reading outside the list.
 */
#include "db/plugin_hooks.h"

#include "base/wide_text.h"

bool TPluginApiWrapper::IsPluginField(int plugin, const QString &table, const QString &field)
{
    if (plugin < 0 || plugin >= GetPluginCount())
        return false;
    const int count = GetTableCount(plugin);
    for (int i = 0; i < count; ++i) {
        // No language is passed, because the comparison needs the names and not the captions.
        const TPluginPrintFieldDef offered = GetTableInfo(plugin, i, {});
        if (offered.table == table && offered.field == field)
            return true;
    }
    return false;
}

void GetPluginPrintFieldTexts(std::span<const TPluginPrintFieldDef> fields, int index, char16_t *table, char16_t *field,
                              char16_t *tableCaption, char16_t *fieldCaption, int maxChars)
{
    static const TPluginPrintFieldDef none = {};
    const TPluginPrintFieldDef &texts = index >= 0 && index < int(fields.size()) ? fields[index] : none;
    CopyTextToWideBuffer(texts.table, table, maxChars);
    CopyTextToWideBuffer(texts.field, field, maxChars);
    CopyTextToWideBuffer(texts.tableCaption, tableCaption, maxChars);
    CopyTextToWideBuffer(texts.fieldCaption, fieldCaption, maxChars);
}

bool PluginPrintFieldApplies(std::span<const TPluginPrintFieldDef> fields, int index, int usage, int fieldType,
                             int configKind)
{
    if (index < 0 || index >= int(fields.size()) || configKind < 0 || configKind > 7)
        return false;
    const TPluginPrintFieldDef &field = fields[index];
    // The kind is a bit number: kind 3 tests 1 << 3 = 8, so configKinds 12 offers the field there
    // and 4 does not.
    if (!(field.configKinds & (1 << configKind)) || field.fieldType != fieldType)
        return false;
    // Usage 4 takes no texts; pictures are not bound to a usage.
    return fieldType == 1 || (fieldType == 0 && usage != 4);
}
