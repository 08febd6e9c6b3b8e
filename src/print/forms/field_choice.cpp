/*
 * Lets the user pick a print field from the caller's tables and from virtual ones that are built
 * anew for each call. ChoosePrintField gathers the plugin fields through GetPluginTables, which
 * runs on ForEachPluginField, then fits both sets of tables to the level of texts and hands them
 * to the selection dialog. No state is kept here between calls.
 */
#include "print/forms/field_choice.h"

#include "db/plugin_filter.h"
#include "print/print_tree.h"
#include "ui/field_selection.h"

#include "base/translation.h"

namespace
{
// The level of texts that have more or other fields than those of the catalogue.
enum TextLevel { DrawingTexts = 5, PageIndexTexts = 6, SectionTexts = 7 };

TVirtualUserTables GetPluginTables(TPrintConfigBase &config, int level)
{
    TVirtualUserTables tables;
    constexpr int texts = 0;
    ForEachPluginField(config, level, texts, [&](const TPluginPrintFieldDef &field) {
        tables.FindOrAdd(u'[' + field.table + u']', field.tableCaption)
            .AddField(u'[' + field.field + u']', field.fieldCaption);
    });
    return tables;
}

void AddColumns(TVirtualUserTables &tables, const QString &name, const QString &caption)
{
    constexpr int columns = 10;
    TVirtualUserTable &table = tables.FindOrAdd(name, TranslateText(caption));
    // Counts from 1, so the names run from Column1 to Column10 and each caption ends in the same
    // number as its name.
    for (int i = 1; i <= columns; ++i)
        table.AddField(u"Column%1"_s.arg(i), TranslateText(u"!!Spalte"_s) + u" %1"_s.arg(i));
}
} // namespace

void ForEachPluginField(TPrintConfigBase &config, int usage, int fieldType,
                        const std::function<void(const TPluginPrintFieldDef &field)> &call)
{
    TPluginApiWrapper *plugins = GetFilterWrapper();
    // Without a wrapper the condition fails at once and the callback never runs.
    for (int plugin = 0; plugins && plugin < plugins->GetPluginCount(); ++plugin) {
        for (int i = 0; i < plugins->GetTableCount(plugin); ++i) {
            if (plugins->IsTableAvailable(plugin, i, usage, fieldType, config.GetConfigKind()))
                call(plugins->GetTableInfo(plugin, i, config.GetConfig().GetViewerLanguage()));
        }
    }
}

QString ChoosePrintField(TPrintConfigBase &config, QStringList tables, const QString &current, quint16 fieldTypes,
                         int level)
{
    TVirtualUserTables virtualTables;
    if (level != SectionTexts)
        virtualTables = GetPluginTables(config, level);
    if (level == DrawingTexts) {
        tables << u"IMAGES"_s;
    } else if (level == PageIndexTexts) {
        AddColumns(virtualTables, u"PageIndex"_s, u"!!Seitenverzeichnis"_s);
    } else if (level == SectionTexts) {
        // The list came by value, so the caller's own tables stay as they were.
        tables.clear();
        AddColumns(virtualTables, u"Sections"_s, u"!!Abschnittstexte"_s);
    }
    // The selection holds just a pointer to virtualTables, which must therefore live until the
    // dialog has returned.
    const FieldSelection selection{.tables = tables,
                                   .typeMask = fieldTypes,
                                   .addTextTypes = true,
                                   .includeMultiLanguage = true,
                                   .virtualTables = &virtualTables};
    QString field;
    return ShowSelectFieldDialog(config.GetConfig(), selection, current, field) ? field : QString();
}
