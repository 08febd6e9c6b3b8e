#include "print/forms/field_choice.h"

#include "db/plugin_filter.h"
#include "print/print_tree.h"
#include "ui/field_selection.h"

namespace
{
TVirtualUserTables GetPluginTables(TPrintConfigBase &config, int level)
{
    TVirtualUserTables tables;
    TPluginApiWrapper *plugins = GetFilterWrapper();
    constexpr int texts = 0;
    for (int plugin = 0; plugins && plugin < plugins->GetPluginCount(); ++plugin) {
        for (int i = 0; i < plugins->GetTableCount(plugin); ++i) {
            if (!plugins->IsTableAvailable(plugin, i, config.GetConfigKind(), texts, level))
                continue;
            const auto field = plugins->GetTableInfo(plugin, i, config.GetConfig().GetViewerLanguage());
            tables.FindOrAdd(u'[' + field.table + u']', field.tableCaption)
                .AddField(u'[' + field.field + u']', field.fieldCaption);
        }
    }
    return tables;
}
} // namespace

QString ChoosePrintField(TPrintConfigBase &config, QStringList tables, const QString &current, quint16 fieldTypes,
                         int level)
{
    constexpr int drawingsToo = 5;
    if (level == drawingsToo)
        tables << u"IMAGES"_s;
    const TVirtualUserTables pluginTables = GetPluginTables(config, level);
    const FieldSelection selection{.tables = tables,
                                   .typeMask = fieldTypes,
                                   .addTextTypes = true,
                                   .includeMultiLanguage = true,
                                   .virtualTables = &pluginTables};
    QString field;
    return ShowSelectFieldDialog(config.GetConfig(), selection, current, field) ? field : QString();
}
