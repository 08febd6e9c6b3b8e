#include "dbbackends/forms/h2_config_dialog.h"

#include "base/path_map.h"
#include "base/registry.h"
#include "base/translation.h"
#include "dbbackends/database_settings.h"
#include "dbbackends/h2_backend.h"
#include "ui/form_helpers.h"
#include "ui/value_edits.h"

namespace
{
// The mode with its settings, which can be changed only while it is chosen.
QLayout *Below(QRadioButton *mode, const QString &name, QFormLayout *settings)
{
    auto *box = new QGroupBox;
    box->setObjectName(name);
    box->setLayout(settings);
    box->setEnabled(mode->isChecked());
    QObject::connect(mode, &QRadioButton::toggled, box, &QWidget::setEnabled);
    auto *layout = new QVBoxLayout;
    layout->addWidget(mode);
    layout->addWidget(box);
    return layout;
}
} // namespace

TDialogH2Config::TDialogH2Config(TVakDbsDataBaseH2 &backEnd, QObject *owner)
    : TConfigureForm(backEnd, owner), m_localMode(Named(u"cbxLocalMode"_s, new QRadioButton(u"!!Lokaler Modus"_s))),
      m_serverMode(Named(u"cbxServerMode"_s, new QRadioButton(u"!!Server-Modus"_s))),
      m_dataFolder(Named(u"DirectoryEditData"_s, new PathEdit(PathEdit::Folder))),
      m_localFolder(Named(u"DirectoryEditLocal"_s, new PathEdit(PathEdit::Folder))),
      m_server(Named(u"edtServer"_s, new QLineEdit)), m_port(Named(u"edtPort"_s, new QSpinBox)),
      m_database(Named(u"edtServerPath"_s, new QLineEdit)), m_password(Named(u"edtPassword"_s, new QLineEdit))
{
    setObjectName(u"DialogH2Config"_s);
    setWindowTitle(u"!!H2-Datenbank konfigurieren"_s);
    for (PathEdit *edit : {m_dataFolder, m_localFolder}) {
        edit->SetDialog({.title = u"!!Datenbankverzeichnis auswählen"_s, .initialDir = GetSpecialFolderPath(0)});
        edit->setMinimumWidth(TextWidth(*this, 50));
    }
    m_localMode->setChecked(true);
    m_port->setRange(0, 65535);
    m_port->setToolTip(WideFormatText(TranslateText(u"!!Standard: %d"_s), {Settings::h2Port.defaultValue}));
    m_password->setEchoMode(QLineEdit::Password);
    m_password->setEnabled(false);
    m_password->setToolTip(u"!!Das Passwort kann nicht geändert werden!"_s);

    m_settings.Add(Settings::h2OnServer, m_serverMode);
    m_settings.Add(Settings::h2DataFolder, m_dataFolder);
    m_settings.Add(Settings::h2LocalFolder, m_localFolder);
    m_settings.Add(Settings::h2Server, m_server);
    m_settings.Add(Settings::h2Port, m_port);
    m_settings.Add(Settings::h2ServerDatabase, m_database);

    auto *local = new QFormLayout;
    local->addRow(u"!!Allgemein:"_s, m_dataFolder);
    local->addRow(u"!!Lokal:"_s, m_localFolder);
    auto *server = new QFormLayout;
    server->addRow(u"!!Server:"_s, m_server);
    server->addRow(u"!!Port:"_s, m_port);
    server->addRow(u"!!Datenbank:"_s, m_database);
    auto *fields = new QFormLayout;
    fields->addRow(u"!!Passwort:"_s, m_password);
    auto *controls = new QVBoxLayout;
    controls->addLayout(Below(m_localMode, u"gbxLocalMode"_s, local));
    controls->addLayout(Below(m_serverMode, u"gbxServerMode"_s, server));
    Arrange(controls, fields);
}

void TDialogH2Config::LoadSettings()
{
    TConfigureForm::LoadSettings();
    if (m_localFolder->GetValue().isEmpty())
        m_localFolder->SetValue(m_dataFolder->GetValue());
    QString password;
    if (BackEnd().GetLoginPassword(password))
        m_password->setText(u"********"_s); // says only that there is one
}

bool TDialogH2Config::CheckSettings()
{
    if (m_localFolder->GetValue().isEmpty())
        m_localFolder->SetValue(m_dataFolder->GetValue());
    return m_serverMode->isChecked() ? CheckDatabaseName() : CheckFolders();
}

bool TDialogH2Config::CheckFolders()
{
    QStringList missing;
    for (const QString &folder : TVakDbsDataBaseH2::FoldersWithoutDatabase(
             Config().ExpandFileName(Settings::h2DataFolder.key, m_dataFolder->GetValue()),
             Config().ExpandFileName(Settings::h2LocalFolder.key, m_localFolder->GetValue())))
        missing << PathMap::ToNative(folder);
    if (missing.isEmpty() || AskForNewDatabase(missing))
        return true;
    FocusControlSafe(m_dataFolder);
    return false;
}

bool TDialogH2Config::CheckDatabaseName()
{
    // The name becomes part of an address and of file names.
    constexpr auto forbidden = "!#$%&()+,-./:;=@[\\]^`{}~"_L1;
    const QString name = m_database->text();
    QStringList found;
    std::copy_if(name.crbegin(), name.crend(), std::back_inserter(found),
                 [&](QChar ch) { return forbidden.contains(ch); });
    found.removeDuplicates();
    if (found.isEmpty())
        return true;
    ShowErrorMessage(TranslateText(u"!!Es sind folgende Zeichen für den Datenbanknamen nicht erlaubt"_s) + u"\r\n"_s +
                     found.join(u' '));
    FocusControlSafe(m_database);
    return false;
}

#include "moc_h2_config_dialog.cpp"
