#include "plugin/plugin.h"

#include "base/logs.h"
#include "base/path_copy.h"
#include "base/string_lists.h"
#include "base/translation.h"
#include "catalog/document_links.h"
#include "catalog/viewer_start.h"
#include "config/medium_identity.h"
#include "db/api_records.h"
#include "db/plugin_filter.h"
#include "hostlink/host_panels.h"
#include "hostlink/host_records.h"
#include "media/updates/forms/update_manager.h"
#include "plugin/import_files.h"
#include "serialstart/customer_start_form.h"
#include "serialstart/fallback_language.h"

namespace
{
QString Text(HostText text)
{
    return QString::fromUtf16(text);
}

QString Path(HostText path)
{
    return FromHostPath(Text(path));
}

// Looks for documents in the language and, when there are none, in the fallback language.
template <typename Find>
auto WithFallbackLanguage(QString &language, Find find)
{
    auto found = find();
    if (!found) {
        language = GetBrannokFallbackLanguage(GetPlugin().config);
        found = find();
    }
    return found;
}

void OfferDocuments(THostCallbackRecord &record)
{
    using namespace HostCallback;
    OfferToHost(
        record, HasDocuments,
        [](HostText module, HostText version, HostText part, HostText partVersion, HostText second,
           HostText secondVersion, HostText language, qintptr, qintptr, HostBool *flag) {
            *flag = 0;
            DocumentLinkKey key = {Text(language), {Text(module), Text(version)}, {Text(part), Text(partVersion)}};
            return WithFallbackLanguage(key.language, [&] {
                QString title;
                return FindDocumentsForItem(GetPlugin().database, key, {Text(second), Text(secondVersion)}, true,
                                            title);
            });
        });
    OfferToHost(record, GetDocumentLinks,
                [](HostText module, HostText version, HostText part, HostText partVersion, HostText language,
                   HostText node, HostText nodeVersion, qintptr, HostBool *flag) {
                    *flag = 0;
                    DocumentLinkKey key = {Text(language),
                                           {Text(module), Text(version)},
                                           {Text(part), Text(partVersion)},
                                           {Text(node), Text(nodeVersion)}};
                    TVakRecords links;
                    WithFallbackLanguage(key.language, [&] {
                        links = ReadDocumentLinks(GetPlugin().database, key, true);
                        return links.Count() > 0;
                    });
                    return RecordsToApiArray(links);
                });
}

void OfferImportFiles(THostCallbackRecord &record)
{
    using namespace HostCallback;
    OfferToHost(record, HostCallback::IsImportTableHandled,
                [](HostText table) { return ::IsImportTableHandled(Text(table)); });
    OfferToHost(record, HostCallback::AdjustImportRecord, [](HostText table, HostText text, char16_t **newRecord) {
        TVakRecord row;
        ApiTextToRecord(text, row);
        const bool changed = ::AdjustImportRecord(Text(table), row);
        if (changed)
            *newRecord = RecordToApiText(row);
        return changed;
    });
    OfferToHost(record, PrepareImportGraphicFile,
                [](HostText rootFolder, HostText, HostText, char16_t *fileName, char16_t *messageBuffer) {
                    QString name = Text(fileName);
                    QStringList messages;
                    PrepareImportGraphic(GetPlugin().config, Path(rootFolder), name, messages);
                    CopyTextToWideBuffer(name, fileName, HostTextCapacity);
                    CopyLinesToBuffer(messages, messageBuffer);
                    return true;
                });
    OfferToHost(record, HostCallback::CopyImportFile,
                [](qintptr, qintptr, qintptr, qintptr, HostText source, HostText target, char16_t *messageBuffer) {
                    QStringList messages;
                    const bool copied = ::CopyImportFile(Path(source), Path(target), messages);
                    CopyLinesToBuffer(messages, messageBuffer);
                    return copied;
                });
}

void OfferAuthoringCallbacks(THostCallbackRecord &record)
{
    using namespace HostCallback;
    OfferToHost(record, CopyDocument,
                [](HostText, HostText, HostText, HostText source, HostText target, HostText, qintptr,
                   char16_t **messages, HostBool *handled) {
                    *handled = ToHostBool(true);
                    try {
                        CopyFileWithProgress(Path(source), Path(target));
                        return true;
                    } catch (const std::exception &e) {
                        *messages = WideStringsToNullBasedStringW({GetExceptionTextW(e)});
                        return false;
                    }
                });
    // The program's own media and updates would lack what the library adds.
    OfferToHost(record, CanCreateMedia, [](qintptr, char16_t *messages) {
        CopyLinesToBuffer({TranslateWideText(u"!!Verwendung über Standard-Erstellung nicht möglich. Bitte Funktion aus "
                                             "Menu Plug-ins verwenden!"_s)},
                          messages);
        return false;
    });
    OfferToHost(record, IsEmptyText, [](qintptr, HostText text) { return Text(text).isEmpty(); });
    OfferToHost(record, RunCommand,
                [](const char *command, HostText p1, HostText p2, HostText p3, HostText p4, HostText p5, HostText p6,
                   qintptr, qintptr, qintptr, qintptr) {
                    return RunAutomationCommand(command, {Text(p1), Text(p2), Text(p3), Text(p4), Text(p5), Text(p6)});
                });
    OfferImportFiles(record);
}

// Whether the viewer is to begin with the start dialog. Not for training catalogues with a single entry that leads
// nowhere else.
bool IsStartDialogNeeded()
{
    Plugin &plugin = GetPlugin();
    if (plugin.config.Read(Settings::dvdKind) != DvdKind::Training)
        return true;
    const QList<VersionedKey> roots = ReadStrukturRootNodes(plugin.config);
    if (roots.size() != 1)
        return true;
    const VersionedKey &root = roots.first();
    TVakRecords rows;
    plugin.database.GetRecords(rows, u"STRUKT"_s, {u"S_KNOTEN"_s, u"S_VER"_s}, root.Values());
    return std::any_of(rows.begin(), rows.end(),
                       [&](const TVakRecord &row) { return row.GetKey(u"S_KNOTEN"_s, u"S_VER"_s) != root; });
}

void OfferViewerCallbacks(THostCallbackRecord &record)
{
    using namespace HostCallback;
    OfferToHost(record, CheckStart, [] { return IsStartDialogNeeded(); });
    OfferToHost(record, AdjustStart,
                [](HostText text1, HostText text2, HostBool *changed, char16_t *result1, qint32 capacity1,
                   char16_t *result2, qint32 capacity2) {
                    GetPlugin().config.GetViewerLanguage();
                    CopyTextToWideBuffer(Text(text1), result1, capacity1);
                    CopyTextToWideBuffer(Text(text2), result2, capacity2);
                    *changed = 0;
                    return true;
                });
    OfferToHost(record, HostCallback::ShowStartDialog, [](const THostStartDialogRecord *request) {
        Plugin &plugin = GetPlugin();
        plugin.config.GetViewerLanguage();
        ::ShowStartDialog(plugin.mainWindow, TFormBrannokStartDlgEinstiegMain::New, *request);
        return true;
    });
    OfferToHost(record, CheckUpdates, [](HostBool *reload, HostBool *marksChanged) {
        Plugin &plugin = GetPlugin();
        plugin.config.GetViewerLanguage();
        const UpdateCheckResult result = CheckUpdatesAtStart(&plugin.mainWindow);
        *reload = ToHostBool(result.reload);
        *marksChanged = ToHostBool(result.marksChanged);
        return 0;
    });
    GetHostLink().Take(record, StartCatalogue);
}

// What the customer shows above a parts list: the function of an assembly, and the serial numbers that it is made for.
constexpr const char16_t *headings[] = {u"HeaderText", u"HeaderText2"};
constexpr const char16_t *headingCaptions[] = {u"!!Überschrift Funktion ", u"!!Überschrift Seriennummer"};

QString GetHeadingText(const QString &name, const TNavigationPath &path, const VersionedKey &assembly)
{
    if (name != headings[0] && name != headings[1])
        return {};
    TVakDbs &database = GetPlugin().database;
    TVakRecord row;
    if (path.Count() < 2) {
        database.GetRecord(row, u"KATALOG"_s, {u"K_VARI"_s, u"K_VER"_s}, assembly.Values());
        return row.ValueOrEmpty(u"K_FUNKTION"_s);
    }
    // The row that links the last assembly into the one above it.
    const TModuleId &parent = path.GetModuleId(path.Count() - 2);
    if (!database.GetRecord(row, u"KATALOG"_s, {u"K_VARI"_s, u"K_VER"_s, u"K_LFDNR"_s},
                            parent.module.Values() << parent.runningNumber))
        return {};
    if (name == headings[0])
        return row.ValueOrEmpty(u"K_FUNKTION"_s);
    return row.ValueOrEmpty(u"K_SERIEVON"_s) + u'-' + row.ValueOrEmpty(u"K_SERIEBIS"_s);
}

void OfferHeadings(THostCallbackRecord &record)
{
    using namespace HostCallback;
    OfferToHost(record, GetEmptyText, [](qintptr, qintptr, qintptr, qintptr, char16_t *result) {
        *result = 0;
        return true;
    });
    OfferToHost(record, GetHeadingCount, [] { return qint32(std::size(headings)); });
    OfferToHost(record, GetHeadingInfo,
                [](qint32 index, char16_t *group, char16_t *name, char16_t *groupCaption, char16_t *caption,
                   HostText language, qint32 capacity) {
                    if (index < 0 || index >= int(std::size(headings)))
                        return;
                    CopyTextToWideBuffer(u"BrannokExtension"_s, group, capacity);
                    CopyTextToWideBuffer(Text(headings[index]), name, capacity);
                    CopyTextToWideBuffer(TranslateText(u"!!BRANNOK Online"_s, Text(language)), groupCaption, capacity);
                    CopyTextToWideBuffer(TranslateText(Text(headingCaptions[index]), Text(language)), caption,
                                         capacity);
                });
    OfferToHost(
        record, HostCallback::GetHeadingText,
        [](qintptr, HostText name, HostText modules, HostText versions, HostText runningNumbers, HostText assembly,
           HostText assemblyVersion, qintptr, qintptr, qintptr, char16_t *text, qint32 capacity) {
            try {
                TNavigationPath path;
                path.SetFromNullStringLists(modules, versions, runningNumbers);
                CopyTextToWideBuffer(::GetHeadingText(Text(name), path, {Text(assembly), Text(assemblyVersion)}), text,
                                     capacity);
            } catch (const std::exception &e) {
                // The host asks while it draws: no time for a message.
                qWarning("A heading could not be read: %s", qUtf8Printable(GetExceptionTextW(e)));
            }
        });
}

// Names joined by carriage returns; one that does not fit is left out with all that follow.
void CopyNames(const QStringList &names, char16_t *buffer, int capacity)
{
    QString text;
    for (const QString &name : names) {
        if (text.size() + name.size() + 2 > capacity)
            break;
        text += (text.isEmpty() ? u""_s : u"\r"_s) + name;
    }
    CopyTextToWideBuffer(text, buffer, capacity);
}

void OfferRecordFilter(THostCallbackRecord &record)
{
    using namespace HostCallback;
    if (!PluginFilterExists()) {
        RegisterFilterWrapperClass([] { return std::make_unique<TBrannokApiWrapper>(GetPlugin().printFields); });
        InstallPluginFilter([]() -> TVakDbsBase * { return &GetPlugin().database; });
    }
    OfferToHost(record, FilterExists, [] { return PluginFilterExists(); });
    OfferToHost(record, GetFilterFields, [](char16_t *fields, qint32 capacity) {
        QStringList names;
        const bool known = GetPluginFilterFields(names);
        if (known)
            CopyNames(names, fields, capacity);
        return known;
    });
    OfferToHost(record, FilterPasses, [](HostText table, HostText rowText) {
        try {
            if (!GetGlobalFilterObject()->HandlesTable(Text(table)))
                return true;
            TVakRecord row;
            ApiTextToRecord(rowText, row);
            return PluginFilterPasses(Text(table), row);
        } catch (const std::exception &e) {
            ReportUnhandled(e);
            return true; // rather too much than nothing
        }
    });
    OfferToHost(record, SetFilterEnabled, [](HostBool on) { GetGlobalFilterObject()->SetEnabled(on); });
}

// For the host's own prints.
void OfferPrintFields(THostCallbackRecord &record)
{
    using namespace HostCallback;
    OfferToHost(record, GetPrintFieldCount, [] { return qint32(CustomerPrintFields::Fields.size()); });
    OfferToHost(record, IsPrintFieldOffered, [](qint32 index, qint32 usage, qint32 fieldType, qint32 configKind) {
        return PluginPrintFieldApplies(CustomerPrintFields::Fields, index, usage, fieldType, configKind);
    });
    OfferToHost(record, GetPrintFieldInfo,
                [](qint32 index, char16_t *table, char16_t *field, char16_t *tableCaption, char16_t *fieldCaption,
                   qintptr, qint32 capacity) {
                    GetPluginPrintFieldTexts(CustomerPrintFields::Fields, index, table, field, tableCaption,
                                             fieldCaption, capacity);
                });
    OfferToHost(record, GetPrintFieldValue,
                [](HostText table, HostText field, qint32 valueKind, qint32 configKind, HostText recordTable,
                   HostText recordText, HostText language, char16_t *value, qint32 capacity) {
                    TVakRecord row;
                    ApiTextToRecord(recordText, row);
                    CopyTextToWideBuffer(GetPlugin().printFields.GetValue({.table = Text(table),
                                                                           .field = Text(field),
                                                                           .valueKind = valueKind,
                                                                           .configKind = configKind,
                                                                           .recordTable = Text(recordTable),
                                                                           .record = row,
                                                                           .language = Text(language)}),
                                         value, capacity);
                });
    OfferToHost(record, EndPrint, [] { GetPlugin().printFields.Clear(); });
}
} // namespace

void OnFillHostRecord(THostCallbackRecord &record, bool authoring)
{
    OfferDocuments(record);
    if (authoring)
        OfferAuthoringCallbacks(record);
    else
        OfferViewerCallbacks(record);
    OfferMenuStates(record);
    OfferHeadings(record);
    OfferSchematics(record);
    InstallRelInfoCallbacks(record);
    OfferRecordFilter(record);
    OfferPrintFields(record);
    RegisterViewerPrintCallbacks(record);
}
