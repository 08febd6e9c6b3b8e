#pragma once

#include "base/language_plugins.h"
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

    bool IsAuthoring() { return m_isAuthoring; }
    // Reads the record filter of the user again.
    void ReloadFilter();
    // In the user's language.
    void ShowTitle();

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
    TFormDllMainWindow mainWindow; // the first to go, with all forms

private:
    void SetIcon();

    bool m_isAuthoring = false;
    bool m_loadingFilter = false;
};

// Raises CVException before the first InitW and after the program's end.
Plugin &GetPlugin();
bool GetUTF8ModeFlag();

// What InitW does with each record that the host brings.
void BuildMenus(bool authoring);
void ExchangeCallbacks(THostCallbackRecord &record);
void OfferCustomerCallbacks(THostCallbackRecord &record, bool authoring);
