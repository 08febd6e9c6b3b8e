#pragma once

#include "dbbackends/sql_backend.h"
#include "ui/setting_edits.h"
#include "ui/vak_form.h"

class QFormLayout;
class QPushButton;
class QVBoxLayout;

// Lets the back ends show their login and their settings. Host and library call it once at start.
void InstallDatabaseDialogs();

// The settings of databases, for those who keep them apart from the live configuration.
enum TDBConfigureValue {
    serverMode,
    dataPath,
    localPath,
    serverName,
    server_Port,
    serverDatabase,
    serverTableSpace,
    serverAlias,
    supportTransactions,
    maxTransactionRows,
    netWorkLibrary,
    useWindowsAuthentification,
    useSnapShotIsolation,
    useCLOBS,
    useDeleteInsteadOfUpdate,
    useNativeClient,
    useNVarcharMax
};
constexpr int DBConfigureValueCount = 17;
using DBConfigureValues = std::array<QString, DBConfigureValueCount>;

// Base of the dialogs with the settings of one type of database. A descendant makes its controls, puts those that all
// have behind them and calls Arrange.
class TConfigureForm : public TVakForm
{
    Q_OBJECT

public:
    // Of the live configuration.
    virtual void LoadSettings();
    // The database is connected again with them, if it was connected, and gets its tables when it has none. When that
    // fails it raises, and the former settings are in force again; so they are when people want no new tables: false.
    bool StoreSettings();
    // Moves everything but the buttons.
    void EmbedInto(QWidget *parent) override;
    // With false OK only closes the dialog: its values are then set and read one by one. Each dialog knows only some.
    bool StoresSettings = true;
    QString GetConfigureValue(TDBConfigureValue value) const;
    void SetConfigureValue(TDBConfigureValue value, const QString &text);
    // Lets people enter the viewer's login that goes with these values; without it they edit that of the live
    // configuration. False, and the login as it was, when they cancel.
    using EditLogin = std::function<bool(bool showNTSecurity, QString &user, QString &password, bool &useNTSecurity)>;
    EditLogin OnEditLogin;

protected:
    TConfigureForm(TVakDbsDataBaseSQL &backEnd, QObject *owner);
    // The fields get the limit for the rows of a transaction as their last one.
    void Arrange(QLayout *controls, QFormLayout *fields);
    // False, after a message, keeps the dialog open.
    virtual bool CheckSettings() { return true; }
    // Once for each time that OK is chosen.
    bool AskForNewDatabase(const QStringList &places = {});

    // The control shows the setting and, for those who keep the values apart, this value.
    template <typename T, typename Edit>
    void Add(TDBConfigureValue value, const Setting<T> &setting, Edit *edit)
    {
        m_settings.Add(setting, edit);
        m_values[value] = edit;
    }
    // For the login that the viewer uses without asking.
    QPushButton *MakeLoginButton(bool showNTSecurity);

    TVakConfig &Config() const;
    TVakDbsDataBaseSQL &BackEnd() const { return m_backEnd; }

    SettingEdits m_settings; // what the descendant adds is loaded and stored with the rest
    std::map<TDBConfigureValue, QWidget *> m_values;
    DbLogin m_login; // the database is connected again with it

private:
    void EditViewerLogin(bool showNTSecurity);
    void TakeOver();
    void Reconnect();
    bool MakeMissingTables();

    TVakDbsDataBaseSQL &m_backEnd;
    QSpinBox *const m_maxTransactionRows;
    bool m_isNewDatabase = false;   // people want one
    QVBoxLayout *m_place = nullptr; // of the panel with everything but the buttons
};

// Makes the settings dialog of each type of database, by its id, for one of its back ends.
using ConfigureForms =
    std::map<QString, std::function<std::unique_ptr<TConfigureForm>(TVakDbsDataBaseSQL &backEnd, QObject *owner)>>;
ConfigureForms &GetConfigureForms();
