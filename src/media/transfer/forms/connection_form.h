#pragma once

#include "media/transfer/connection_settings.h"
#include "ui/setting_edits.h"
#include "ui/vak_form.h"

class QFormLayout;
class QGroupBox;
class QTabWidget;

// What a connection form edits.
struct ConnectionPlace {
    QString rootKey; // see TConnectionConfig
    TConnectionConfigType kind = umDownload;
    QString userRootKey = {}; // where the user keeps his own settings; empty: all are the same
    bool httpOnly = false;
    // Boxes above the pages: what else is decided there.
    struct Option {
        std::variant<Setting<bool>, Setting<int>> setting; // a number is 1 while the box is ticked, else 0
        QString caption;                                   // marked, as the hint
        QString hint = {};
    };
    std::vector<Option> options = {};
};

// Where the user sets a connection: a page for each protocol. The one that is open on OK counts.
class TFormConnectionCfg : public TVakForm
{
    Q_OBJECT

public:
    TFormConnectionCfg(QObject *owner, const QString &caption, const ConnectionPlace &place);

private:
    QWidget *MakeHttpPage();
    QWidget *MakeFtpPage();
    QWidget *MakeFilePage();
    // An edit for a value of m_connection. In a box that is not checked it is empty, but the value stays.
    void AddText(QFormLayout &layout, const QString &caption, const QString &name, QString &value,
                 const QGroupBox *box = nullptr);
    // The names: the box for the system's settings, that for manual ones, and the edits in it.
    QGroupBox *MakeProxyGroup(ConnectionProxy &proxy, const QString &automaticCaption, const QStringList &names);

    void LoadSettings();
    void ShowSettings();
    bool SaveSettings(); // false when the user wants to go on
    // Shows what the catalogue came with.
    void Reset();
    void MarkActivePage();

    const ConnectionPlace m_place;
    SettingEdits m_options;
    TConnectionConfig m_connection; // always as the controls show it, but for the protocol
    TConnectionConfig m_loaded;
    std::vector<std::function<void()>> m_show; // for each control
    QTabWidget *const m_pages;
};

// True when the user has changed the settings.
bool ShowConnectionConfig(QObject *owner, const QString &caption, const ConnectionPlace &place);
