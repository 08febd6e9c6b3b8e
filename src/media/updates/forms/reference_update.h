#pragma once

#include "dbbackends/native_database.h"
#include "ui/setting_edits.h"
#include "ui/wizard_form.h"

class QRadioButton;
class TFormUpdateManagerNew;

// Brings a reference catalogue up to date: the state of the catalogue that the users have, with which the next update
// is compared.
class TFormImportUpdateNew : public WizardForm
{
    Q_OBJECT

public:
    explicit TFormImportUpdateNew(QObject *owner);

    void ShowPage(int page) override;
    bool CheckPage() override;

protected:
    bool CanStart() const override;
    void UpdateButtons() override;
    void Run() override;
    void SaveSettings() override;
    void reject() override;

private:
    QWidget *NewDestinationPage();
    QWidget *NewImportPage();
    QString GetUpdateFolder() const; // empty: updates come from the server
    void CheckForUpdates();
    bool IsBusy() const { return IsRunning() || m_isChecking; }

    SettingEdits m_settings;
    PathEdit *const m_projectFile;
    QRadioButton *const m_fromFolder;
    QGroupBox *const m_withLog;
    PathEdit *const m_logFile;

    TVakConfigExe m_referenceConfig;
    TVakDbsExe m_reference;
    TFormUpdateManagerNew *const m_manager;
    bool m_isChecking = false; // which updates there are
};

// The command of the authoring program's menu.
void ShowUpdateImport(QObject *mainWindow);
