#include "dbbackends/forms/configure_form.h"

#include "base/translation.h"
#include "dbbackends/database_settings.h"
#include "dbbackends/forms/h2_config_dialog.h"
#include "dbbackends/forms/login_dialog.h"
#include "dbbackends/h2_backend.h"
#include "dbbackends/native_database.h"
#include "ui/dialog_frame.h"
#include "ui/form_helpers.h"

static void ShowSettings(TVakDbsDataBaseSQL &backEnd)
{
    if (auto *h2 = dynamic_cast<TVakDbsDataBaseH2 *>(&backEnd)) {
        TDialogH2Config dialog(*h2, GetMainWindow());
        dialog.LoadSettings();
        dialog.ShowModal();
    }
}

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
    static ConfigureForms forms;
    return forms;
}

TConfigureForm::TConfigureForm(TVakDbsDataBaseSQL &backEnd, QObject *owner)
    : TVakForm(owner), m_backEnd(backEnd), m_maxTransactionRows(new QSpinBox)
{
    m_maxTransactionRows->setObjectName(u"EditMaxTransaktion"_s);
    m_maxTransactionRows->setRange(0, 10'000'000);
    m_maxTransactionRows->setSpecialValueText(TranslateText(u"!!Unbegrenzt"_s));
}

void TConfigureForm::Arrange(QLayout *controls, QFormLayout *fields)
{
    m_settings.Add(Settings::maxTransactionRows.Of(m_backEnd.GetConfigSection()), m_maxTransactionRows);
    fields->addRow(u"!!Anzahl der maximalen Datensätze pro Transaktion"_s, m_maxTransactionRows);
    auto *buttons = new TCVButtonPanel(dsDialog, {btOK, btAbbrechen});
    buttons->OnClickOk = [this] { TakeOver(); };
    m_place = LayOutDialog(this, nullptr, buttons);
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
}

void TConfigureForm::StoreSettings()
{
    const auto restore = m_settings.Remember(Config());
    m_settings.Store(Config());
    if (!m_backEnd.IsConnected())
        return;
    try {
        Reconnect();
    } catch (const std::exception &) {
        restore();
        try {
            Reconnect();
        } catch (const std::exception &e) { // what went wrong first is what people need to know
            qWarning("The database could not be opened again: %s", qUtf8Printable(GetExceptionTextW(e)));
        }
        throw;
    }
}

void TConfigureForm::Reconnect()
{
    m_backEnd.Disconnect();
    DbLogin login;
    m_backEnd.Connect(login);
}

QString TConfigureForm::GetConfigureValue(TDBConfigureValue value) const
{
    return value == maxTransactionRows ? QString::number(m_maxTransactionRows->value()) : QString();
}

void TConfigureForm::SetConfigureValue(TDBConfigureValue value, const QString &text)
{
    if (value == maxTransactionRows)
        m_maxTransactionRows->setValue(text.toInt());
}

void TConfigureForm::TakeOver()
{
    if (!CheckSettings())
        return;
    if (StoresSettings)
        StoreSettings();
    accept();
}

#include "moc_configure_form.cpp"
