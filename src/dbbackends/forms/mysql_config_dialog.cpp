#include "dbbackends/forms/mysql_config_dialog.h"

#include "dbbackends/database_settings.h"
#include "dbbackends/forms/encoding_box.h"
#include "dbbackends/forms/name_combo.h"
#include "dbbackends/mysql_backend.h"
#include "ui/form_helpers.h"

TDialogMySQLDACConfig::TDialogMySQLDACConfig(TVakDbsDataBaseMySQLDAC &backEnd, QObject *owner)
    : ServerConfigForm(backEnd, owner, Settings::mySqlHost, Settings::mySqlDatabase, u"mysql"_s),
      m_port(Named(u"edtPort"_s, new QSpinBox))
{
    setObjectName(u"DialogMySQLDACConfig"_s);
    setWindowTitle(u"!!MySQL-Datenbank konfigurieren"_s);
    m_server->setObjectName(u"edtServer"_s);
    m_database->setObjectName(u"edtDatabase"_s);
    m_port->setRange(0, 65535);
    m_port->setValue(Settings::mySqlPort.defaultValue);
    auto *transactions = Named(u"cbxSupportTransaction"_s, new QCheckBox(u"!!Transaktionsunterstützung"_s));

    Add(server_Port, Settings::mySqlPort, m_port);
    Add(supportTransactions, Settings::mySqlTransactions, transactions);
    auto *encoding = new EncodingBox({{pstString, u"!!ANSI-String"_s}, {pstUTF8String, u"!!UTF-8 Codierung"_s}});
    encoding->JoinWith(m_settings, backEnd.GetConfigSection());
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

QStringList TDialogMySQLDACConfig::LoadDatabases(const QString &server, const DbLogin &login)
{
    return TVakDbsDataBaseMySQLDAC::LoadAvailableDatabases(server, m_port->value(), login.user, login.password);
}

#include "moc_mysql_config_dialog.cpp"
