/*
 * Edits a copy of the filter, m_filter, that Reload takes from the configuration, with one
 * TCVFilterPanel for each criterion shown. The panels write into this copy, so closing the dialog
 * without OK or Übernehmen drops what they changed since. Apply checks the entries, has them
 * written to the copy, saves it and announces the change.
 */
#include "serialstart/filter_dialog.h"

#include "serialstart/filter_panel.h"

#include "ui/dialog_frame.h"
#include "ui/form_helpers.h"

#include "base/host_services.h"

#include <QScrollArea>

TFormSetViewerFilter::TFormSetViewerFilter(QObject *owner, TVakConfig &config)
    : TVakForm(owner), m_scrollBox(new QScrollArea)
{
    // Has to precede Reload and the making of the panels, which read from GetConfig.
    SetConfig(&config);
    setObjectName(u"FormSetViewerFilter"_s);
    setWindowTitle(u"!!Anzeigefilter setzen"_s);
    m_scrollBox->setObjectName(u"Scrollbox"_s);
    m_scrollBox->setWidgetResizable(true);
    m_scrollBox->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    auto *buttons = new TCVButtonPanel(dsDialog, {btOK, btAbbrechen, btUebernehmen});
    buttons->AddCustomButton(u"btnClearAll"_s, u"!!Alle deaktivieren"_s, [this] {
        for (TCVFilterPanel *panel : m_panels)
            panel->SetActive(false);
    });
    buttons->SetCustomButtonsLeft(true);
    buttons->OnClickOk = [this] {
        if (Apply())
            accept();
    };
    buttons->OnClickUebernehmen = [this] {
        if (!Apply())
            return;
        // The new panels follow the saved state, so criteria just switched on move to the top.
        // Being new widgets, they need the tab order sorted again.
        Reload();
        SortTabOrderByPosition(this);
    };
    LayOutDialog(this, nullptr, buttons)->addWidget(m_scrollBox);
    Reload();
    PrepareLayout();
    ResizeToText(80, 40);
}

// Active criteria come first.
void TFormSetViewerFilter::Reload()
{
    m_filter.LoadFromConfig(GetConfig(), nullptr);
    QStringList active, others;
    for (int i = 0; i < m_filter.Count(); ++i) {
        const TVakFilterTyp &criterion = std::as_const(m_filter).GetFilterTyp(i);
        if (!criterion.FilterHidden || GetConfig().GetPelmarIstRunning())
            (criterion.FilterAktiv ? active : others) << criterion.Filtername;
    }
    AddPanels(active + others, HostServices::Current().GetHostValueList(u"LockedFilter"_s));
    m_filter.Modified = false;
}

void TFormSetViewerFilter::AddPanels(const QStringList &names, const QStringList &locked)
{
    // These pointers do not own the panels; the content widget does, and it is replaced below.
    m_panels.clear();
    auto *content = new QWidget;
    auto *layout = new QVBoxLayout(content);
    for (const QString &name : names) {
        auto *panel = new TCVFilterPanel(*this, m_filter, name, locked.contains(name));
        layout->addWidget(panel);
        m_panels.push_back(panel);
    }
    layout->addStretch();
    m_scrollBox->setWidget(content); // frees the former panels
}

bool TFormSetViewerFilter::Apply()
{
    // The panels are checked before saving begins: if the third of three is refused, nothing is
    // saved for the first two either.
    for (TCVFilterPanel *panel : m_panels) {
        if (!panel->ValidateInput()) {
            m_scrollBox->ensureWidgetVisible(panel);
            return false;
        }
    }
    for (TCVFilterPanel *panel : m_panels)
        panel->ApplyToFilter();
    GetDbs().GetFilter().Modified = m_filter.Modified;
    m_filter.SaveStateToConfig(GetConfig());
    GetDbs().NotifyFilterChanged();
    return true;
}

void InstallViewerFilterDialog()
{
    // Held by the base class as a function, so that forms can open the dialog without including
    // it.
    TVakForm::ViewerFilterDialog = [](TVakForm &owner, TVakConfig &config, const QString &caption) {
        TFormSetViewerFilter form(&owner, config);
        if (!caption.isEmpty())
            form.SetCaption(caption);
        form.ShowModal();
    };
}

#include "moc_filter_dialog.cpp"
