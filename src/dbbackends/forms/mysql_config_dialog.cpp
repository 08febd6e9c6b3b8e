#include "dbbackends/forms/mysql_config_dialog.h"

#include "base/translation.h"
#include "dbbackends/database_settings.h"
#include "dbbackends/forms/encoding_box.h"
#include "dbbackends/forms/name_combo.h"
#include "dbbackends/mysql_backend.h"
#include "dbbackends/native_database.h"
#include "dbbackends/server_list.h"
#include "ui/form_helpers.h"

TDialogMySQLDACConfig::TDialogMySQLDACConfig(TVakDbsDataBaseMySQLDAC &backEnd, QObject *owner)
    : TConfigureForm(backEnd, owner), m_server(Named(u"edtServer"_s, new NameCombo)),
      m_port(Named(u"edtPort"_s, new QSpinBox)), m_database(Named(u"edtDatabase"_s, new NameCombo))
{
    setObjectName(u"DialogMySQLDACConfig"_s);
    setWindowTitle(u"!!MySQL-Datenbank konfigurieren"_s);
    m_server->setMinimumWidth(TextWidth(*this, 40));
    m_server->OnLookUp = [type = backEnd.GetDatabaseType()] { return LoadAvailableServerlist(type); };
    m_port->setRange(0, 65535);
    m_port->setValue(Settings::mySqlPort.defaultValue);
    m_database->OnLookUp = [this] { return LookUpDatabases(); };
    m_database->LookUpFailure = TranslateText(u"!!<Datenbanken nicht bestimmbar>"_s);
    auto *transactions = Named(u"cbxSupportTransaction"_s, new QCheckBox(u"!!Transaktionsunterstützung"_s));

    Add(serverName, Settings::mySqlHost, m_server->lineEdit());
    Add(server_Port, Settings::mySqlPort, m_port);
    Add(serverDatabase, Settings::mySqlDatabase, m_database->lineEdit());
    Add(supportTransactions, Settings::mySqlTransactions, transactions);
    auto *encoding = new EncodingBox({{pstString, u"!!ANSI-String"_s}, {pstUTF8String, u"!!UTF-8 Codierung"_s}});
    encoding->JoinWith(m_settings, backEnd.GetConfigSection());
    connect(m_server, &QComboBox::editTextChanged, this, [this] { ServerChanged(); });
    connect(m_port, &QSpinBox::valueChanged, this, [this] { m_database->Forget(); });

    auto *place = new QFormLayout;
    place->addRow(u"!!Server:"_s, m_server);
    place->addRow(u"!!Port:"_s, m_port);
    place->addRow(u"!!Datenbank:"_s, m_database);
    auto *box = new QGroupBox(u"!!Konfigurationsdaten"_s);
    box->setLayout(place);
    auto *controls = new QVBoxLayout;
    controls->addWidget(box);
    controls->addWidget(encoding);
    controls->addWidget(MakeLoginButton(false), 0, Qt::AlignLeft);
    controls->addWidget(transactions);
    auto *fields = new QFormLayout;
    Arrange(controls, fields);
    // Without transactions there is nothing to limit.
    auto *maxRows = findChild<QSpinBox *>(u"EditMaxTransaktion"_s);
    const auto enableMaxRows = [=](bool enable) {
        maxRows->setEnabled(enable);
        fields->labelForField(maxRows)->setEnabled(enable);
    };
    connect(transactions, &QCheckBox::toggled, this, enableMaxRows);
    enableMaxRows(false);
}

void TDialogMySQLDACConfig::ServerChanged()
{
    const bool isOwnServer = m_server->currentText() == Config().Read(Settings::mySqlHost);
    m_login = isOwnServer ? BackEnd().GetLogin() : DbLogin();
    m_database->Forget();
}

QStringList TDialogMySQLDACConfig::LookUpDatabases()
{
    const QString server = m_server->currentText();
    DbLogin login = m_login;
    if (server.isEmpty() ||
        (login.user.isEmpty() && !GetDatabaseDialogs().login(server, {}, u"mysql"_s, login.user, login.password)))
        return {};
    const QStringList names =
        TVakDbsDataBaseMySQLDAC::LoadAvailableDatabases(server, m_port->value(), login.user, login.password);
    m_login = login;
    return names;
}

bool TDialogMySQLDACConfig::CheckSettings()
{
    RememberServer(BackEnd().GetDatabaseType(), m_server->currentText());
    return true;
}

#include "moc_mysql_config_dialog.cpp"
