/*
 * A form for embedding offers the start type, filter, variant and tablet variant of an export,
 * each in a box of its own. The outer form adds start types, calls LoadOptions with the key of the
 * export and is told of changes through the callbacks, which may be left empty. Whether a box is
 * hidden is more than appearance: HasOptions, GetTabletVariant and SaveTabletVariant decide by it.
 */
#include "serialstart/export_options.h"

#include "ui/choice_edits.h"
#include "ui/form_helpers.h"

#include "base/translation.h"
#include "db/record_filter.h"
#include "imaging/named_pictures.h"

#include <QButtonGroup>
#include <QGroupBox>
#include <QLabel>
#include <QListWidget>
#include <QRadioButton>
#include <QScopedValueRollback>
#include <QToolButton>

TFormDlgExportStartOpt::TFormDlgExportStartOpt(QObject *owner)
    : TVakForm(owner), m_startTypes(Named(u"RadioStartTyp"_s, new QGroupBox)), m_startButtons(new QButtonGroup(this)),
      m_filter(Named(u"gb_filter"_s, new QGroupBox(u"!!Filter"_s))), m_filterState(Named(u"Lb_Filter"_s, new QLabel)),
      m_editFilter(Named(u"sb_filter"_s, new QToolButton)),
      m_configs(Named(u"Gb_Configs"_s, new QGroupBox(u"!!spezielle Konfiguration"_s))),
      m_configList(Named(u"ListBoxConfigs"_s, new QListWidget)),
      m_tablet(
          Named(u"gbx_TabletVariant"_s, new QGroupBox(u"!!Eigene Konfiguration für den Tablet Katalog verwenden"_s))),
      m_tabletVariant(Named(u"cb_VariantForTabletViewer"_s, new DropDownList))
{
    setObjectName(u"FormDlgExportStartOpt"_s);
    setWindowTitle(u"!!Startoptionen"_s);
    new QVBoxLayout(m_startTypes);
    m_editFilter->setIcon(GetNamedPicture(u"ImgFilter"_s).Icon());
    m_editFilter->setToolTip(u"!!Filter einstellen"_s);
    m_editFilter->setCheckable(true);
    auto *filter = new QHBoxLayout(m_filter);
    filter->addWidget(m_filterState, 1);
    filter->addWidget(m_editFilter);
    (new QVBoxLayout(m_configs))->addWidget(m_configList);
    m_tablet->setCheckable(true);
    (new QVBoxLayout(m_tablet))->addWidget(m_tabletVariant);

    auto *panel = Named(u"PanelMain"_s, new QWidget);
    auto *layout = new QVBoxLayout(panel);
    layout->setContentsMargins({});
    for (QWidget *section : {m_startTypes, m_filter, m_configs, m_tablet})
        layout->addWidget(section);
    layout->addStretch();
    SetMainPanel(panel);
    PrepareLayout();

    // A change from one type to another signals twice, with false for the old button and true for
    // the new one. Testing checked makes that one call.
    connect(m_startButtons, &QButtonGroup::idToggled, this, Guarded([this](int, bool checked) {
                if (checked && OnStartTypChange)
                    OnStartTypChange();
            }));
    connect(m_editFilter, &QToolButton::clicked, this, Guarded([this] { EditFilter(); }));
    // LoadOptions rebuilds the list and so changes the row itself; m_isLoading keeps that from
    // being reported as a choice.
    connect(m_configList, &QListWidget::currentRowChanged, this, Guarded([this] {
                if (!m_isLoading && OnConfigChange)
                    OnConfigChange();
            }));
}

void TFormDlgExportStartOpt::AddStartTyp(const QString &caption)
{
    // The number of buttons so far becomes the id, so types count from 0 in the order they are
    // added. GetStartTyp returns this id.
    const int index = int(m_startButtons->buttons().size());
    auto *button = new QRadioButton(TranslateText(caption));
    button->setObjectName(u"RadioStartTyp%1"_s.arg(index));
    m_startButtons->addButton(button, index);
    m_startTypes->layout()->addWidget(button);
    UpdateStartTypes();
}

int TFormDlgExportStartOpt::GetStartTyp() const
{
    return m_startButtons->checkedId();
}

void TFormDlgExportStartOpt::SetStartTyp(int index)
{
    if (QAbstractButton *button = m_startButtons->button(index))
        button->setChecked(true);
}

void TFormDlgExportStartOpt::SetStartTypEnabled(int index, bool enabled)
{
    if (QAbstractButton *button = m_startButtons->button(index))
        button->setEnabled(enabled);
}

void TFormDlgExportStartOpt::SetStartTypesVisible(bool visible)
{
    m_showStartTypes = visible;
    UpdateStartTypes();
}

void TFormDlgExportStartOpt::UpdateStartTypes()
{
    // A single type leaves nothing to choose, so the box appears with the second one at the
    // earliest.
    m_startTypes->setVisible(m_showStartTypes && m_startButtons->buttons().size() > 1);
}

void TFormDlgExportStartOpt::LoadOptions(const QString &exportKey, bool offersTabletVariant)
{
    // Set until the method is left, also by an exception.
    const QScopedValueRollback loading(m_isLoading, true);
    TVakConfig &config = GetConfig();
    const QStringList variants = config.GetVariants();
    // Remembered for SaveTabletVariant, which writes below the key loaded last.
    m_exportKey = exportKey;
    m_configList->clear();
    m_configList->addItem(TranslateText(u"!![ Standardkonfiguration ]"_s));
    m_configList->addItems(variants);
    // Each load starts from the standard configuration again; an earlier choice has to be restored
    // with SelectVariant.
    m_configList->setCurrentRow(0);
    m_configs->setVisible(!variants.isEmpty());

    m_tabletVariant->clear();
    m_tabletVariant->addItems(variants);
    // A stored name that no longer exists gives -1, which max turns into the first variant. With
    // A, B available, a stored "B" selects index 1 and a stored "C" index 0.
    m_tabletVariant->setCurrentIndex(
        std::max(0, int(variants.indexOf(config.ReadString(exportKey + "\\TabletVariant"_L1)))));
    m_tablet->setChecked(config.ReadBool(exportKey + "\\TabletVariantEnabled"_L1, false));
    m_tablet->setVisible(offersTabletVariant && !variants.isEmpty());
    RefreshFilterState();
}

void TFormDlgExportStartOpt::RefreshFilterState()
{
    const TVakFilter &filter = GetDbs().GetFilter();
    m_filter->setVisible(ShowFilterState(&filter, m_filterState));
    m_editFilter->setChecked(filter.Defined && filter.HasActiveVisibleFilter());
}

void TFormDlgExportStartOpt::SetFilterCaption(const QString &caption)
{
    m_filter->setTitle(TranslateText(caption));
}

void TFormDlgExportStartOpt::EditFilter()
{
    if (OnEditFilter)
        OnEditFilter();
    else
        EditViewerFilter(GetDbs().GetFilter());
    // Clicking the checkable button has already flipped its mark. This sets it by the filter
    // again, even when nothing was changed, and before OnFilterChange is called.
    RefreshFilterState();
    if (OnFilterChange)
        OnFilterChange();
}

bool TFormDlgExportStartOpt::HasOptions() const
{
    // isHidden tells what setVisible decided for the box itself. isVisible would also be false as
    // long as the outer form is not shown, and the answer is needed before that too.
    return !(m_startTypes->isHidden() && m_filter->isHidden() && m_configs->isHidden() && m_tablet->isHidden());
}

QString TFormDlgExportStartOpt::GetSelectedVariant() const
{
    // Row 0 is the standard configuration, and before loading the row is -1; both give an empty
    // name.
    return m_configList->currentRow() > 0 ? m_configList->currentItem()->text() : QString();
}

void TFormDlgExportStartOpt::SelectVariant(const QString &name)
{
    const QList<QListWidgetItem *> found = m_configList->findItems(name, Qt::MatchFixedString | Qt::MatchCaseSensitive);
    // Outside LoadOptions a change of row made here also calls OnConfigChange.
    m_configList->setCurrentRow(found.isEmpty() ? 0 : m_configList->row(found.first()));
}

QString TFormDlgExportStartOpt::GetTabletVariant() const
{
    return m_tablet->isHidden() || !m_tablet->isChecked() ? QString() : m_tabletVariant->currentText();
}

void TFormDlgExportStartOpt::SaveTabletVariant()
{
    // A hidden box was not offered for this export, so its stored settings stay untouched.
    if (m_tablet->isHidden())
        return;
    TVakConfig &config = GetConfig();
    ConfigCache cache(config);
    config.WriteBool(m_exportKey + "\\TabletVariantEnabled"_L1, m_tablet->isChecked());
    // When the box is unticked, only the switch is written. The name stored earlier remains and is
    // preselected at the next load.
    if (m_tablet->isChecked())
        config.WriteString(m_exportKey + "\\TabletVariant"_L1, GetTabletVariant());
    cache.Finish();
}

#include "moc_export_options.cpp"
