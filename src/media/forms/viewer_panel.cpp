#include "media/forms/viewer_panel.h"

#include "ui/form_helpers.h"
#include "ui/value_edits.h"

#include "config/config_facade.h"

#include <QButtonGroup>
#include <QRadioButton>

TFormDlgSelectViewerPanel::TFormDlgSelectViewerPanel(QObject *owner)
    : TVakForm(owner), m_modes(new QButtonGroup(this)),
      m_program(Named(u"FilenameEditViewer"_s, new PathEdit(PathEdit::File)))
{
    setObjectName(u"FormDlgSelectViewerPanel"_s);
    setWindowTitle(u"!!Viewerwahl"_s);
    const struct {
        ViewerMode mode;
        QString name;
        QString caption;
    } buttons[] = {{vmDesktop, u"RadioButtonCDViewer"_s, u"!!CD Viewer"_s},
                   {vmCatalogue, u"RadioButtonJavaViewer"_s, u"!!Katalog Offline Viewer"_s},
                   {vmTablet, u"RadioButtonTablet"_s, u"!!Standard"_s},
                   {vmCustom, u"RadioButtonUserDefined"_s, u"!!Benutzerdefiniert"_s}};
    auto *panel = new QWidget;
    auto *layout = new QVBoxLayout(panel);
    layout->setContentsMargins({});
    auto *choices = new QHBoxLayout;
    for (const auto &[mode, name, caption] : buttons) {
        auto *button = Named(name, new QRadioButton(caption));
        m_modes->addButton(button, mode);
        choices->addWidget(button);
    }
    choices->addStretch();
    layout->addLayout(choices);
    layout->addWidget(m_program);
    m_program->SetDialog({.filter = u"!!Programm (*.exe)|*.exe"_s});
    m_program->OnChange = [this] {
        if (GetMode() == vmCustom)
            m_customProgram = m_program->GetValue();
    };
    SetMainPanel(panel);
    PrepareLayout();
    connect(m_modes, &QButtonGroup::idToggled, this, Guarded([this](int, bool checked) {
                if (checked)
                    ShowProgram();
            }));
}

void TFormDlgSelectViewerPanel::OfferCDViewerModes(bool withOfflineViewer)
{
    if (withOfflineViewer)
        SetOfferedModes({vmDesktop, vmCatalogue, vmCustom});
    else
        SetOfferedModes({vmDesktop, vmCustom});
}

void TFormDlgSelectViewerPanel::OfferTabletViewerModes()
{
    SetOfferedModes({vmTablet, vmCustom});
}

void TFormDlgSelectViewerPanel::SetOfferedModes(std::initializer_list<ViewerMode> modes)
{
    m_offered = modes;
    for (QAbstractButton *button : m_modes->buttons())
        button->setVisible(m_offered.contains(m_modes->id(button)));
    if (!m_offered.contains(GetMode()))
        m_modes->button(m_offered.first())->setChecked(true);
}

int TFormDlgSelectViewerPanel::GetMode() const
{
    return m_modes->checkedId();
}

void TFormDlgSelectViewerPanel::ShowProgram()
{
    m_program->setEnabled(GetMode() == vmCustom);
    m_program->SetValue(GetViewerProgram());
}

QString TFormDlgSelectViewerPanel::GetViewerProgram() const
{
    return ViewerProgramByMode(GetMode(), m_customProgram);
}

void TFormDlgSelectViewerPanel::LoadViewerSetting(const QString &key)
{
    const int mode = GetViewerProgramMode(GetConfig(), key, m_customProgram, m_offered.first());
    m_namedProgram = m_customProgram;
    m_modes->button(m_offered.contains(mode) ? mode : m_offered.first())->setChecked(true);
    ShowProgram();
}

void TFormDlgSelectViewerPanel::SaveViewerSetting(const QString &key)
{
    TVakConfig &config = GetConfig();
    ConfigCache cache(config);
    config.WriteFileName(key, m_customProgram);
    config.WriteInteger(key + "\\Mode"_L1, GetMode());
    cache.Finish();
}

#include "moc_viewer_panel.cpp"
