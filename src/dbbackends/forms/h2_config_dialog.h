#pragma once

#include "dbbackends/forms/configure_form.h"

class PathEdit;
class QGroupBox;
class QLineEdit;
class TVakDbsDataBaseH2;

// Where the catalogue's H2 databases lie: in folders, or on a server.
class TDialogH2Config : public TConfigureForm
{
    Q_OBJECT

public:
    TDialogH2Config(TVakDbsDataBaseH2 &backEnd, QObject *owner);

    void LoadSettings() override;

protected:
    bool CheckSettings() override;

private:
    bool CheckDatabaseName();
    // A mistyped folder would look like a catalogue that has lost everything.
    bool CheckFolders();

    QRadioButton *const m_localMode;
    QRadioButton *const m_serverMode;
    PathEdit *const m_dataFolder;
    PathEdit *const m_localFolder;
    QLineEdit *const m_server;
    QSpinBox *const m_port;
    QLineEdit *const m_database;
    QLineEdit *const m_password;
};
