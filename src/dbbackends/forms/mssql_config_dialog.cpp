#include "dbbackends/forms/mssql_config_dialog.h"

#include "base/translation.h"
#include "dbbackends/database_settings.h"
#include "dbbackends/forms/encoding_box.h"
#include "dbbackends/forms/name_combo.h"
#include "dbbackends/mssql_backend.h"
#include "ui/form_helpers.h"

namespace
{
const std::pair<QString, QString> networkLibraries[] = {
    {{}, u"!!Automatische Auswahl"_s},
    {u"dbnmpntw"_s, u"!!Named Pipes"_s},
    {u"dbmssocn"_s, u"!!Socket-Verbindung TCP/IP"_s},
    {u"dbmsspxn"_s, u"!!SPX/IPX"_s},
    {u"dbmsvinn"_s, u"!!Banyan Vines"_s},
    {u"dbmsrpcn"_s, u"!!Multi-Protocol (RPC)"_s},
};
}

TDialogADOMSSQLConfig::TDialogADOMSSQLConfig(TVakDbsDatabaseADOMSSQL &backEnd, QObject *owner)
    : ServerConfigForm(backEnd, owner, Settings::msSqlServer, Settings::msSqlDatabase, u"master"_s),
      m_network(Named(u"cbxNetworkLibrary"_s, new DropDownList)),
      m_systemLogin(Named(u"cbxUseNTSecurity"_s, new QCheckBox(u"!!Windows-Authentifizierung verwenden"_s)))
{
    setObjectName(u"DialogADOMSSQLConfig"_s);
    setWindowTitle(u"!!MS-SQL-Datenbank konfigurieren"_s);
    m_server->setObjectName(u"edtDataSource"_s);
    m_server->setToolTip(u"<SERVER>\\<INSTANZNAME>,<PORT>"_s.toHtmlEscaped());
    m_database->setObjectName(u"edtInitialCatalog"_s);
    for (const auto &[value, caption] : networkLibraries)
        m_network->addItem(TranslateText(caption), value);
    const auto box = [](const QString &name, const QString &caption) { return Named(name, new QCheckBox(caption)); };
    QCheckBox *snapshots = box(u"cbxUseSnapShotIsolation"_s, u"!!Snapshot Isolation verwenden (falls möglich)"_s);
    QCheckBox *nativeClient = box(u"cbxUseNativeClient"_s, u"!!Native Client verwenden"_s);
    QCheckBox *maxTypes = box(u"cbxUseNVarcharMax"_s, u"!!nvarchar/varbinary(max) statt ntext/image verwenden"_s);

    m_values[netWorkLibrary] = m_network;
    m_settings.Join(
        Settings::msSqlNetwork, [this] { return m_network->currentData().toString(); },
        [this](const QString &library) { m_network->setCurrentIndex(std::max(0, m_network->findData(library))); });
    Add(useWindowsAuthentification, Settings::msSqlSystemLogin, m_systemLogin);
    Add(useSnapShotIsolation, Settings::msSqlSnapshots, snapshots);
    Add(useNativeClient, Settings::msSqlNativeClient, nativeClient);
    Add(useNVarcharMax, Settings::msSqlMaxTypes, maxTypes);
    auto *encoding = new EncodingBox({{pstString, u"!!ANSI-String"_s},
                                      {pstUTF8String, u"!!UTF-8 Codierung"_s},
                                      {pstWideString, u"!!Unicode-String"_s}});
    encoding->JoinWith(m_settings, backEnd.GetConfigSection());
    connect(m_network, &QComboBox::currentIndexChanged, this, [this] { ServerChanged(); });

    auto *place = new QGroupBox(u"!!Konfigurationsdaten"_s);
    auto *placeFields = new QFormLayout(place);
    placeFields->addRow(u"!!Server:"_s, m_server);
    placeFields->addRow(u"!!Datenbank:"_s, m_database);
    auto *more = new QGroupBox(u"!!Erweitert"_s);
    auto *moreFields = new QFormLayout(more);
    moreFields->addRow(u"!!Netzbibliothek:"_s, m_network);
    for (QCheckBox *option : {m_systemLogin, snapshots, nativeClient, maxTypes})
        moreFields->addRow(option);
    auto *controls = new QVBoxLayout;
    controls->addWidget(place);
    controls->addWidget(encoding);
    controls->addWidget(MakeLoginButton(true), 0, Qt::AlignLeft);
    controls->addWidget(more);
    Arrange(controls, new QFormLayout);
}

QStringList TDialogADOMSSQLConfig::LoadDatabases(const QString &server, const DbLogin &login)
{
    return LoadAvailableDatabases(server, m_network->currentData().toString(), login.user, login.password);
}

#include "moc_mssql_config_dialog.cpp"
