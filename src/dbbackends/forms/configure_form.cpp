/*
 * Holds what the dialogs for setting up a database have in common, and opens the right one for a
 * back end. The type name picks the form; it loads the settings and the login and runs until it is
 * accepted or given up. On OK, TakeOver checks the input, and StoreSettings writes it, connects
 * anew if there was a connection and makes missing tables. When one of these steps fails or people
 * decline, the former settings and the connection are brought back and the dialog stays open.
 */
#include "dbbackends/forms/configure_form.h"

#include "base/number_date_text.h"
#include "base/translation.h"
#include "dbbackends/database_settings.h"
#include "dbbackends/forms/h2_config_dialog.h"
#include "dbbackends/forms/login_dialog.h"
#include "dbbackends/forms/mssql_config_dialog.h"
#include "dbbackends/forms/mysql_config_dialog.h"
#include "dbbackends/forms/oracle_config_dialog.h"
#include "dbbackends/h2_backend.h"
#include "dbbackends/mssql_backend.h"
#include "dbbackends/mysql_backend.h"
#include "dbbackends/native_database.h"
#include "dbbackends/oracle_backend.h"
#include "ui/dialog_frame.h"
#include "ui/form_helpers.h"
#include "ui/small_dialogs.h"

namespace
{
bool ShowSettings(TVakDbsDataBaseSQL &backEnd)
{
    const auto make = GetConfigureForms().find(backEnd.GetDatabaseType());
    // A type without a form counts like a dialog that was not accepted.
    if (make == GetConfigureForms().end())
        return false;
    const std::unique_ptr<TConfigureForm> dialog = make->second(backEnd, GetMainWindow());
    dialog->LoadSettings();
    return dialog->ShowModal();
}

// After a failure: what went wrong first is what people need to know.
void Try(const std::function<void()> &step)
{
    // This runs while a scope guard is being destroyed, where an exception that gets out would end
    // the process. So it is logged, and the next step still has its turn.
    try {
        step();
    } catch (const std::exception &e) {
        qWarning("The former database is not back: %s", qUtf8Printable(GetExceptionTextW(e)));
    }
}

// The cast is not checked: the type name under which a form is entered must belong to back ends of
// this class.
template <typename Form, typename BackEnd>
std::unique_ptr<TConfigureForm> Make(TVakDbsDataBaseSQL &backEnd, QObject *owner)
{
    return std::make_unique<Form>(static_cast<BackEnd &>(backEnd), owner);
}
} // namespace

void InstallDatabaseDialogs()
{
    GetDatabaseDialogs().configure = ShowSettings;
    GetDatabaseDialogs().login = [](const QString &typeName, const QString &server, const QString &database,
                                    QString &user, QString &password) {
        return TVakLoginDialog(typeName, server, database, user, password).Execute(user, password);
    };
}

ConfigureForms &GetConfigureForms()
{
    // Callers get the map itself, so forms that they add or replace count for the rest of the
    // process.
    static ConfigureForms forms = {
        {u"H2Database"_s, Make<TDialogH2Config, TVakDbsDataBaseH2>},
        {u"ADOMSSQL"_s, Make<TDialogADOMSSQLConfig, TVakDbsDatabaseADOMSSQL>},
        {u"OracleNative"_s, Make<TDialogOracleConfigNative, TVakDbsDatabaseSQLOracleNative>},
        {u"MySQLNative"_s, Make<TDialogMySQLDACConfig, TVakDbsDataBaseMySQLDAC>},
    };
    return forms;
}

TConfigureForm::TConfigureForm(TVakDbsDataBaseSQL &backEnd, QObject *owner)
    : TVakForm(owner), m_backEnd(backEnd), m_maxTransactionRows(new QSpinBox)
{
    m_maxTransactionRows->setObjectName(u"EditMaxTransaktion"_s);
    m_maxTransactionRows->setRange(0, 10'000'000);
    // A spin box shows this text in place of its minimum, so the range has to begin with 0, which
    // the setting takes as any number.
    m_maxTransactionRows->setSpecialValueText(TranslateText(u"!!Unbegrenzt"_s));
    m_maxTransactionRows->setToolTip(
        u"!!Ohne Wirkung: Was zusammengehört, wird immer als Ganzes gespeichert, wie viele Datensätze es auch sind."_s);
}

void TConfigureForm::Arrange(QLayout *controls, QFormLayout *fields)
{
    Add(maxTransactionRows, Settings::maxTransactionRows.Of(m_backEnd.GetConfigSection()), m_maxTransactionRows);
    fields->addRow(u"!!Anzahl der maximalen Datensätze pro Transaktion"_s, m_maxTransactionRows);
    auto *buttons = new TCVButtonPanel(dsDialog, {btOK, btAbbrechen});
    // The button does not close the dialog by itself; TakeOver accepts when all has gone well.
    buttons->OnClickOk = [this] { TakeOver(); };
    m_place = LayOutDialog(this, nullptr, buttons);
    // The controls get a panel of their own, so that EmbedInto can move them elsewhere without the
    // buttons.
    auto *panel = new QWidget;
    panel->setObjectName(u"PanelControls"_s);
    auto *layout = new QVBoxLayout(panel);
    layout->setContentsMargins({});
    layout->addLayout(controls);
    layout->addLayout(fields);
    SetMainPanel(panel);
    PrepareLayout();
}

void TConfigureForm::EmbedInto(QWidget *parent)
{
    TVakForm::EmbedInto(parent);
    // Null ends the embedding, and the panel returns to the layout that Arrange has kept.
    if (!parent)
        m_place->addWidget(GetMainPanel()); // above the buttons
}

TVakConfig &TConfigureForm::Config() const
{
    return m_backEnd.GetConfig();
}

void TConfigureForm::LoadSettings()
{
    m_settings.Load(Config());
    m_login = m_backEnd.GetLogin();
}

bool TConfigureForm::StoreSettings()
{
    // Has to be remembered before Store overwrites it.
    const auto restore = m_settings.Remember(Config());
    const bool isConnected = m_backEnd.IsConnected();
    ConfigCache cache(Config()); // the next start reads them only when the database is complete
    // Works for an exception as well as for the early return. The settings come first, because
    // Reconnect is to find the former ones.
    auto takeBack = qScopeGuard([&] {
        Try(restore);
        if (isConnected)
            Try([this] { Reconnect(); });
    });
    m_settings.Store(Config());
    // Without a connection the settings are just stored, and no table is looked for or made.
    if (isConnected) {
        Reconnect();
        if (!MakeMissingTables())
            return false;
    }
    cache.Finish();
    // Last of all, so that a failure in Finish still brings the former state back.
    takeBack.dismiss();
    return true;
}

// False when people want no new catalogue there. What is there already stays.
bool TConfigureForm::MakeMissingTables()
{
    const QString mainTable = u"KATALOG"_s;
    const bool isCatalogue = m_backEnd.TableExists(mainTable);
    if (isCatalogue && !m_isNewDatabase)
        return true;
    // People may have agreed already through AskForNewDatabase during the same TakeOver, and are
    // not asked twice.
    if (!m_isNewDatabase && !AskForNewDatabase())
        return false;
    const WaitCursor waiting;
    const auto description = Config().GetDataBaseDescription();
    QStringList warnings;
    const auto make = [&](const TVakDataBaseTable &table) {
        if (!m_backEnd.TableExists(table.name))
            m_backEnd.CreateTable(table, &warnings);
    };
    for (const TVakDataBaseTable &table : *description) {
        // If there is a catalogue at this point, a new database was agreed to although KATALOG
        // exists. Then just the tables of user data are added, as far as they are missing.
        if (table.name != mainTable && (!isCatalogue || Config().IsUserDataTable(table.name)))
            make(table);
    }
    // When an earlier table fails, KATALOG is still missing, and the next attempt goes on with
    // what is not there yet.
    make(*description->FindTable(mainTable)); // the last one: with it, a database counts as complete
    if (!warnings.isEmpty())
        ShowMessageWithList(TranslateText(u"!!Die Tabellen sind angelegt."_s), warnings);
    return true;
}

bool TConfigureForm::AskForNewDatabase(const QStringList &places)
{
    QString question =
        TranslateText(u"!!Hier gibt es keine Datenbank des Katalogs. Soll eine leere angelegt werden?"_s);
    if (!places.isEmpty())
        question += u"\r\n\r\n"_s + places.join(u"\r\n"_s);
    // The answer is kept for MakeMissingTables; TakeOver resets it, so each press of OK starts
    // without one.
    m_isNewDatabase = AskYesNo(question) == mbYes;
    return m_isNewDatabase;
}

void TConfigureForm::Reconnect()
{
    m_backEnd.Disconnect();
    m_backEnd.Connect(m_login);
    // Connect can come back without a connection and without an exception. Raising one here makes
    // StoreSettings take everything back.
    if (!m_backEnd.IsConnected()) // people gave up at the login
        throw CVException(TranslateText(u"!!Es besteht keine Verbindung zur Datenbank"_s));
}

QString TConfigureForm::GetConfigureValue(TDBConfigureValue value) const
{
    const auto found = m_values.find(value);
    if (found == m_values.end())
        return {};
    if (const auto *box = qobject_cast<QAbstractButton *>(found->second))
        return box->isChecked() ? u"1"_s : u"0"_s;
    if (const auto *number = qobject_cast<QSpinBox *>(found->second))
        return QString::number(number->value());
    if (const auto *choice = qobject_cast<QComboBox *>(found->second))
        return choice->currentData().toString();
    // Whatever is none of the kinds above must be a line edit, since this cast is not checked. A
    // new kind of control needs its own branch here and in SetConfigureValue.
    return static_cast<QLineEdit *>(found->second)->text();
}

void TConfigureForm::SetConfigureValue(TDBConfigureValue value, const QString &text)
{
    const auto found = m_values.find(value);
    if (found == m_values.end())
        return;
    auto *number = qobject_cast<QSpinBox *>(found->second);
    if (number && text.isEmpty())
        return; // it shows what is usual
    // A choice is found by the data of its entries, not by what they show. For an unknown text
    // findData gives -1, which becomes 0, the first entry.
    if (auto *box = qobject_cast<QAbstractButton *>(found->second))
        box->setChecked(TextToBool(text));
    else if (number)
        number->setValue(text.toInt());
    else if (auto *choice = qobject_cast<QComboBox *>(found->second))
        choice->setCurrentIndex(std::max(0, choice->findData(text)));
    else
        static_cast<QLineEdit *>(found->second)->setText(text);
}

QPushButton *TConfigureForm::MakeLoginButton(bool showNTSecurity)
{
    auto *button = Named(u"ButtonLoginInfos"_s, new QPushButton(u"!!Anmeldeinformationen"_s));
    // In a dialog, Enter could otherwise press this button instead of OK.
    button->setAutoDefault(false);
    connect(button, &QPushButton::clicked, this, Guarded([=, this] { EditViewerLogin(showNTSecurity); }));
    return button;
}

void TConfigureForm::EditViewerLogin(bool showNTSecurity)
{
    // With OnEditLogin set, the changes go into m_login, which the next Reconnect uses; otherwise
    // EditLoginInfos gets the configuration to work with.
    if (!OnEditLogin)
        return EditLoginInfos(m_backEnd.GetDatabaseType(), showNTSecurity, Config(), this);
    bool useNTSecurity = false;
    OnEditLogin(showNTSecurity, m_login.user, m_login.password, useNTSecurity);
}

void TConfigureForm::TakeOver()
{
    m_isNewDatabase = false;
    // The order counts: nothing is stored before the check has passed. A form that does not store
    // settings is accepted right after it, and its values can be read with GetConfigureValue.
    if (CheckSettings() && (!StoresSettings || StoreSettings()))
        accept();
}

#include "moc_configure_form.cpp"
