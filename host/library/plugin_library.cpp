/*
 * Fills the two records of procedures through which the program and the plug-in library call each
 * other. The constructor offers the program's functions and sets default callbacks; Load then
 * opens the library and passes the callback record to its InitW, and from then on Find and Call
 * reach what stands there. As plain procedures cannot hold an object, they go through three
 * pointers that the constructor sets, so two of these objects must not exist side by side. Signals
 * of the catalogue are passed on as callbacks.
 */
#include "host/library/plugin_library.h"

#include "host/catalogue.h"
#include "host/library/config_functions.h"
#include "host/library/database_functions.h"
#include "host/library/library_print_fields.h"
#include "host/main_window.h"

#include "base/host_services.h"
#include "base/language_plugins.h"
#include "base/string_lists.h"
#include "base/translation.h"
#include "db/api_records.h"
#include "db/model/navigation_path.h"
#include "db/plugin_filter.h"

#include <dlfcn.h>

namespace
{
constexpr auto hostVersion = u"6.0.27.0";

// The procedures carry no objects, so they find them here.
PluginLibrary *library = nullptr;
MainWindow *mainWindow = nullptr;
Catalogue *catalogue = nullptr;

// What scripts have set, else the state of the program.
std::optional<QString> GetValue(const QString &name)
{
    // A value that was set wins over the program's state even when it is empty, because its
    // presence is asked and not its text.
    if (library->values.contains(name))
        return library->values.value(name);
    const VersionedKey *assembly = mainWindow->GetAssembly();
    if (name == "ActiveKatalogKVari"_L1 && assembly)
        return assembly->number;
    if (name == "ActiveKatalogKVer"_L1 && assembly)
        return assembly->version;
    // No value is not the same as an empty one: GetNamedValue then answers false and leaves the
    // caller's buffer as it was.
    return std::nullopt;
}

// Answers true even when the user declines the question in MainWindow::OrderFound.
HostBool OrderParts(HostRecordSet records)
{
    TVakRecords parts;
    ApiTextsToRecords(records, parts);
    mainWindow->OrderFound(parts);
    return ToHostBool(true);
}
} // namespace

THostFunctionRecord *GetExportFunktionRecordW()
{
    // Null before a PluginLibrary is made and after it is gone.
    return library ? &library->functions : nullptr;
}

void AddMenuItem(const char *menu, const char *caption, const char *hint, void (*callback)())
{
    mainWindow->AddLibraryCommand(Utf8ToText(menu), Utf8ToText(caption), Utf8ToText(hint), callback);
}

qint32 ExecTranslateW(HostText text, char16_t *result)
{
    const QString translated = TranslateText(ToQString(text));
    CopyTextToWideBuffer(translated, result, HostTextCapacity);
    // The length without the closing zero, for which one place of the buffer is kept: a text of
    // exactly HostTextCapacity characters is reported as one less.
    return qint32(std::min<qsizetype>(translated.size(), HostTextCapacity - 1));
}

PluginLibrary::PluginLibrary(MainWindow &window, Catalogue &shown, bool older)
{
    // The pointers come first, since OfferFunctions already reads the catalogue through one of
    // them.
    library = this;
    mainWindow = &window;
    catalogue = &shown;
    OfferConfig(shown.Config());
    OfferFunctions(older);
    OfferCallbacks();
    if (older)
        callbacks.size = HostCallback::LanguageChanged.number;

    // Until Load has run these calls do nothing. The window connects its own slots later, so at
    // each change the library hears of it before the window shows it.
    for (const auto signal : {&Catalogue::Changed, &Catalogue::Reconnected})
        connect(&shown, signal, this, [this] { Call(HostCallback::DatabaseChanged); });
    connect(&shown, &Catalogue::FilterChanged, this, [this] { Call(HostCallback::FilterChanged); });
    connect(&shown, &Catalogue::LanguageChanged, this, [this] { Call(HostCallback::LanguageChanged); });
}

PluginLibrary::~PluginLibrary()
{
    // Before anything else goes, because the filter's factory refers to this object.
    RemovePluginFilter();
    library = nullptr;
}

void PluginLibrary::OfferFunctions(bool older)
{
    using namespace HostFunction;
    OfferDatabase(functions, catalogue->Database());
    functions.Set(GetJavaEnvironment, [] { return HostServices::Current().GetJniEnv(); });
    functions.Set(GetDataBaseLanguage, [](char16_t *language, qint32 capacity) {
        CopyTextToWideBuffer(catalogue->Config().GetDataBaseLanguage(), language, capacity);
    });
    functions.Set(GetDokuLanguage, [](char16_t *language, qint32 capacity) {
        CopyTextToWideBuffer(catalogue->Config().GetDokuLanguage(), language, capacity);
    });
    functions.Set(Translate, [](HostText text, HostText language, char16_t *result, qint32 capacity) {
        CopyTextToWideBuffer(TranslateText(ToQString(text), ToQString(language)), result, capacity);
    });
    functions.Set(SetValueList, [](HostText name, HostText list) {
        library->valueLists.insert(ToQString(name), NullBasedStringWToWideStrings(list));
    });
    functions.Set(GetValueList, [](HostText name, char16_t *list, qint32 capacity) {
        const auto found = library->valueLists.constFind(ToQString(name));
        // An unknown name gives false and leaves the buffer alone; a known list without entries
        // gives true.
        if (found != library->valueLists.constEnd())
            CopyListToWideBuffer(*found, list, capacity);
        return ToHostBool(found != library->valueLists.constEnd());
    });
    // An unknown name gives an empty list and no sign of failure.
    functions.Set(GetTextList, [](HostText name, char16_t **list) {
        *list = WideStringsToNullBasedStringW(library->textLists.value(ToQString(name)));
    });
    // Has to follow the entries above, as it takes some of them back.
    if (older) {
        RemoveNewerDatabaseFunctions(functions);
        functions.Set(GetTextList, nullptr);
        functions.Set(Translate, nullptr);
    }
}

// What the library takes out of the record.
void PluginLibrary::OfferCallbacks()
{
    using namespace HostCallback;
    callbacks.Set(GetNamedValue, [](HostText name, char16_t *value, qint32 capacity) {
        const auto found = GetValue(ToQString(name));
        if (found)
            CopyTextToWideBuffer(*found, value, capacity);
        return ToHostBool(found.has_value());
    });
    // What the notification says is not looked at: each one loads the filter again.
    callbacks.Set(DatabaseNotification, [](QWidget *, qint32, qint32) { catalogue->ReloadFilter(); });
    callbacks.Set(FindTextId,
                  [](HostText, HostText text) { return GetLanguagePluginManager()->IndexOfText(ToQString(text)); });
    callbacks.Set(GetTextById, [](HostText language, qint32 id, char16_t *text) {
        CopyTextToWideBuffer(GetLanguagePluginManager()->GetText(ToQString(language), id), text, HostTextCapacity);
        return ToHostBool(true);
    });
    callbacks.Set(HostCallback::StartCatalogue, [](const THostStartRecord *start) {
        mainWindow->StartCatalogue({ToQString(start->node), ToQString(start->nodeVersion)});
    });
    callbacks.Set(StartDialogState, [](HostBool state) {
        mainWindow->LogCommand({u"start dialog"_s, state ? u"1"_s : u"0"_s});
    });
    // The path and the flags are ignored, so this does the same as ShowParts.
    callbacks.Set(ShowPartsWithPath, [](HostRecordSet records, HostBool, HostBool, HostText, HostText, HostText) {
        return OrderParts(records);
    });
    callbacks.Set(ShowParts, [](HostRecordSet records, HostBool, HostBool) { return OrderParts(records); });
    callbacks.Set(ShowRelatedInfo, [](const TRelInfoRecord *record) {
        mainWindow->LogCommand({u"related information"_s, ToQString(record->dataKey), ToQString(record->text)});
    });
}

void PluginLibrary::Load()
{
    const QString fileName = QCoreApplication::applicationDirPath() + u"/libcatalogplugin.so"_s;
    // Local, so that the library never uses the host's copies of the folders that both contain, nor the other way
    // round.
    void *handle = dlopen(QFile::encodeName(fileName).constData(), RTLD_NOW | RTLD_LOCAL);
    // A missing file and a missing InitW both end as null here, and dlerror tells which it was.
    auto *init = handle ? reinterpret_cast<InitWProcedure *>(dlsym(handle, "InitW")) : nullptr;
    if (!init)
        throw CVException(QString::fromLocal8Bit(dlerror()));
    init(mainWindow, &callbacks);
    // Call ignores the record until this is set, so it stands after InitW has seen the record and
    // before the first call.
    m_loaded = true;
    Call(HostCallback::CheckHostVersion, hostVersion);
    RegisterWindow(u"MAINWINDOW"_s, mainWindow);
    InstallLibraryPrintFields(*this);
}

void PluginLibrary::RegisterWindow(const QString &name, QWidget *window)
{
    // Without effect before Load, so windows must be registered after it.
    Call(HostCallback::RegisterWindow, ApiText(name), window);
}
