#include "media/transfer/forms/connection_form.h"

#include "base/paths.h"
#include "ui/dialog_frame.h"
#include "ui/form_helpers.h"
#include "ui/saving.h"
#include "ui/value_edits.h"

namespace
{
QString TitleOf(TConnectionConfigType kind)
{
    switch (kind) {
    case umDownload:
        return u"!!Konfiguration Download..."_s;
    case umUpload:
        return u"!!Konfiguration Upload..."_s;
    default:
        return u"!!Konfiguration..."_s;
    }
}

QWidget *NewPage(std::initializer_list<QWidget *> groups)
{
    auto *page = new QWidget;
    auto *layout = new QVBoxLayout(page);
    for (QWidget *group : groups)
        layout->addWidget(group);
    layout->addStretch();
    return ScrollWhereTooSmall(page);
}
} // namespace

TFormConnectionCfg::TFormConnectionCfg(QObject *owner, const QString &caption, const ConnectionPlace &place)
    : TVakForm(owner), m_place(place), m_pages(Named(u"PC_Protocol"_s, new QTabWidget))
{
    setObjectName(u"FormConnectionCfg"_s);
    setWindowTitle(caption);
    // In the order of TCVebCopyProtocol.
    m_pages->addTab(MakeHttpPage(), u"!!Http/Https"_s);
    m_pages->addTab(MakeFtpPage(), u"!!FTP"_s);
    m_pages->addTab(MakeFilePage(), u"!!Dateisystem"_s);
    m_pages->setTabVisible(wpFtp, !place.httpOnly);
    m_pages->setTabVisible(wpFile, !place.httpOnly);

    auto *buttons = new TCVButtonPanel(dsDialog, {btOK, btAbbrechen});
    buttons->OnClickOk = [this] {
        if (SaveSettings())
            accept();
    };
    const bool isOfUser = !place.userRootKey.isEmpty() || place.rootKey.contains("USER"_L1);
    if (isOfUser && !GetConfig().GetPelmarIstRunning())
        buttons->AddCustomButton(u"btnReset"_s, u"!!Zurücksetzen"_s, [this] { Reset(); });
    QVBoxLayout *layout = LayOutDialog(this, new TCVTitle(TitleOf(place.kind)), buttons);
    for (const ConnectionPlace::Option &option : place.options) {
        auto *box = new QCheckBox(option.caption);
        box->setToolTip(option.hint);
        std::visit(
            [&](const auto &setting) {
                Named(setting.key.section(u'\\', -1), box);
                m_options.Join(
                    setting, [box] { return box->isChecked(); }, [box](auto value) { box->setChecked(value > 0); });
            },
            option.setting);
        layout->addWidget(box);
    }
    layout->addWidget(m_pages);
    PrepareLayout();
    resize(sizeHint().boundedTo(screen()->availableSize() * 0.9));

    m_options.Load(GetConfig());
    connect(m_pages, &QTabWidget::currentChanged, this, &TFormConnectionCfg::MarkActivePage);
    LoadSettings();
    m_loaded = m_connection;
    MarkActivePage();
}

QWidget *TFormConnectionCfg::MakeHttpPage()
{
    auto *address = new QGroupBox(u"!!Http-Zugang"_s);
    AddText(*new QFormLayout(address), u"!!Basis-URL"_s, u"ed_BasisUrl"_s, m_connection.HttpUrl);

    auto *login = new QGroupBox(u"!!Einstellungen zu Https"_s);
    auto *layout = new QFormLayout(login);
    AddText(*layout, u"!!Benutzerkennung"_s, u"ed_HttpUser"_s, m_connection.HttpUserId);
    AddText(*layout, u"!!Passwort"_s, u"ed_HttpPass"_s, m_connection.HttpPassword);
    auto *withCert = Named(u"cb_withCert"_s, new QCheckBox(u"!!mit Zertifikatüberprüfung"_s));
    layout->addRow(withCert);
    connect(withCert, &QCheckBox::toggled, this, [this](bool checked) { m_connection.HttpWithCert = checked; });
    m_show.push_back([this, withCert] { withCert->setChecked(m_connection.HttpWithCert); });

    return NewPage({address, login,
                    MakeProxyGroup(m_connection.HttpProxy, u"!!Proxy-Einstellungen des Systems verwenden"_s,
                                   {u"cbxAutoProxyHttp"_s, u"Grp_HttpProxy"_s, u"ed_HttpProxySrv"_s,
                                    u"ed_HttpProxyPort"_s, u"ed_HttpProxyUser"_s, u"ed_HttpProxyPassword"_s})});
}

QWidget *TFormConnectionCfg::MakeFtpPage()
{
    auto *server = new QGroupBox(u"!!FTP-Zugang"_s);
    auto *layout = new QFormLayout(server);
    AddText(*layout, u"!!FTP-Server"_s, u"ed_Ftpserver"_s, m_connection.FtpServer);
    AddText(*layout, u"!!FTP-Port"_s, u"ed_FtpPort"_s, m_connection.FtpPort);
    AddText(*layout, u"!!FTP-Benutzerkennung"_s, u"ed_FtpUser"_s, m_connection.FtpUserId);
    AddText(*layout, u"!!FTP-Passwort"_s, u"Ed_FtpPass"_s, m_connection.FtpPassword);
    AddText(*layout, u"!!FTP-Ordner"_s, u"Ed_FTPFolder"_s, m_connection.FtpFolder);
    auto *passive = Named(u"cb_FtpPassive"_s, new QCheckBox(u"!!Passiv-Modus"_s));
    layout->addRow(passive);
    connect(passive, &QCheckBox::clicked, this, [this](bool checked) { m_connection.FtpPassive = checked; });
    m_show.push_back([this, passive] { // a proxy is always passive
        passive->setChecked(m_connection.FtpPassive || m_connection.FtpProxy.WithProxy);
        passive->setEnabled(!m_connection.FtpProxy.WithProxy);
    });
    return NewPage({server, MakeProxyGroup(m_connection.FtpProxy, u"!!Automatische Proxy-Konfiguration"_s,
                                           {u"cbxAutoProxyFtp"_s, u"grp_FtpProxy"_s, u"ed_FtpProxySrv"_s,
                                            u"ed_FtpProxyPort"_s, u"ed_FtpProxyUser"_s, u"ed_FtpProxyPassword"_s})});
}

QWidget *TFormConnectionCfg::MakeFilePage()
{
    auto *group = new QGroupBox(u"!!Dateisystem"_s);
    auto *folder = Named(u"ed_Dir"_s, new PathEdit(PathEdit::Folder));
    (new QFormLayout(group))->addRow(u"!!Basis-Verzeichnis"_s, folder);
    folder->OnChange = [this, folder] { m_connection.FileFolder = StripTrailingDelimiters(folder->GetValue()); };
    m_show.push_back([this, folder] { folder->SetValue(m_connection.FileFolder); });
    return NewPage({group});
}

void TFormConnectionCfg::AddText(QFormLayout &layout, const QString &caption, const QString &name, QString &value,
                                 const QGroupBox *box)
{
    auto *edit = Named(name, new QLineEdit);
    edit->setMinimumWidth(TextWidth(*this, 40));
    if (name.contains("pass"_L1, Qt::CaseInsensitive))
        edit->setEchoMode(QLineEdit::Password);
    layout.addRow(caption, edit);
    const auto isShown = [box] { return !box || box->isChecked(); };
    connect(edit, &QLineEdit::textChanged, this, [isShown, &value](const QString &text) {
        if (isShown())
            value = text;
    });
    m_show.push_back([isShown, edit, &value] { edit->setText(isShown() ? value : QString()); });
}

QGroupBox *TFormConnectionCfg::MakeProxyGroup(ConnectionProxy &proxy, const QString &automaticCaption,
                                              const QStringList &names)
{
    auto *group = new QGroupBox(u"!!Proxy-Einstellungen"_s);
    auto *automatic = Named(names[0], new QCheckBox(automaticCaption));
    auto *manual = Named(names[1], new QGroupBox(u"!!Manuelle Proxy-Konfiguration"_s));
    manual->setCheckable(true);
    auto *layout = new QVBoxLayout(group);
    layout->addWidget(automatic);
    layout->addWidget(manual);
    connect(automatic, &QCheckBox::clicked, this, [this, &proxy](bool checked) {
        proxy.AutoDetect = checked;
        proxy.WithProxy = proxy.WithProxy && !checked;
        ShowSettings();
    });
    connect(manual, &QGroupBox::toggled, this, [this, &proxy](bool checked) {
        proxy.WithProxy = checked;
        ShowSettings();
    });
    m_show.push_back([automatic, manual, &proxy] {
        automatic->setChecked(proxy.AutoDetect);
        manual->setEnabled(!proxy.AutoDetect);
        manual->setChecked(proxy.WithProxy);
    });

    auto *fields = new QFormLayout(manual);
    AddText(*fields, u"!!Server"_s, names[2], proxy.Host, manual);
    AddText(*fields, u"!!Port"_s, names[3], proxy.Port, manual);
    AddText(*fields, u"!!Benutzerkennung"_s, names[4], proxy.UserId, manual);
    AddText(*fields, u"!!Passwort"_s, names[5], proxy.Password, manual);
    return group;
}

void TFormConnectionCfg::LoadSettings()
{
    if (m_place.userRootKey.isEmpty())
        m_connection.LoadFromConfig(GetConfig(), m_place.rootKey, m_place.kind);
    else
        m_connection.LoadFromConfigOrUser(GetConfig(), m_place.rootKey, m_place.kind, m_place.userRootKey);
    m_pages->setCurrentIndex(m_place.httpOnly ? wpHttp : m_connection.Protocol);
    ShowSettings();
}

void TFormConnectionCfg::ShowSettings()
{
    for (const std::function<void()> &show : m_show)
        show();
}

bool TFormConnectionCfg::SaveSettings()
{
    m_connection.Protocol = TCVebCopyProtocol(m_pages->currentIndex());
    if (!m_place.userRootKey.isEmpty()) {
        m_options.Store(GetConfig());
        m_connection.SaveToUser(GetConfig(), m_place.rootKey, m_place.kind, m_place.userRootKey);
        return true;
    }
    return SaveWithOthersChanges([this](const EOthersChanges::Answer &answer) {
        TConnectionConfig connection = m_connection;
        TConnectionConfig stored;
        ConfigCache cache(GetConfig()); // reads what others have saved just now
        stored.LoadFromConfig(GetConfig(), m_place.rootKey, m_place.kind);
        EOthersChanges::RequireAnswer(connection.MergeOthersChanges(m_loaded, stored, answer.keepMine), answer);
        m_options.Store(GetConfig());
        connection.SaveToConfig(GetConfig(), m_place.rootKey, m_place.kind);
        cache.Finish();
    });
}

void TFormConnectionCfg::Reset()
{
    const WithoutUserFile asNamed(GetConfig());
    LoadSettings();
}

void TFormConnectionCfg::MarkActivePage()
{
    for (int i = 0; i < m_pages->count(); ++i) {
        const bool isActive = i == m_pages->currentIndex();
        m_pages->setTabIcon(i, GetNamedPicture(isActive ? u"ImgGreenMarker_12"_s : u"ImgGrayMarker_12"_s).Icon());
    }
}

bool ShowConnectionConfig(QObject *owner, const QString &caption, const ConnectionPlace &place)
{
    return TFormConnectionCfg(owner, caption, place).ShowModal();
}

#include "moc_connection_form.cpp"
