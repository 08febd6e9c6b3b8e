#pragma once

#include "base/language_plugins.h"
#include "catalogprint/customer_print_fields.h"
#include "db/field_types.h"
#include "db/user_rights.h"
#include "hostlink/host_config.h"
#include "hostlink/host_database.h"
#include "hostlink/main_window.h"

// The objects that all parts of the library share. They are made when the host first calls InitW and live until the
// program ends.
class Plugin
{
public:
    // Raises CVException; then nothing is left behind.
    explicit Plugin(QWidget *hostWindow);
    ~Plugin();

    // Whether the host is the authoring program.
    bool IsAtelion() const { return m_isAtelion; }
    // In the user's language.
    void SetPluginWindowTitle();
    // Read again what the library keeps of the database, or the user's record filter alone.
    void ReadDatabase();
    void ReloadFilter();

private:
    // What the whole library finds without being given it, from here until the end.
    struct Services {
        explicit Services(QWidget *hostWindow);
        ~Services();

        TCVLPluginManager languages;
    } m_services;

public:
    TVakConfigDll config;
    TVakDbsDll database;
    TVakUserAdmin userAdmin;
    TVisObject values;
    CustomerPrintFields printFields{database, values};
    TFormDllMainWindow mainWindow; // the first to go, with all forms

private:
    bool m_isAtelion = false;
    bool m_loadingFilter = false;
};

// Raises CVException before the first InitW and after the program's end.
Plugin &GetPlugin();
// Whether 8-bit texts for the host are UTF-8 or in the ANSI code page.
bool UTF8Mode();

// What InitW does with each record that the host brings.
void OnBuildMenus(bool isAtelion);
void OfferMenuStates(THostCallbackRecord &record);
void RegisterViewerPrintCallbacks(THostCallbackRecord &record);
void ExchangeCallbacks(THostCallbackRecord &record);
void OnFillHostRecord(THostCallbackRecord &record, bool isAtelion);
void OfferSchematics(THostCallbackRecord &record);

// Runs a job of the authoring program without a person: it asks nothing and shows no message, its log says all. False
// when it failed or there is no such command.
bool RunAutomationCommand(const QByteArray &name, const QStringList &texts);

// After the database has changed.
void ClearSchematicDocumentCache();
