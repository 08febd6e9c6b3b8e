/*
 * Leads the user through printing an assembly: choose a configuration, choose languages where it
 * asks for them, then run. SetAssembly fills the first page with radio buttons whose ids are
 * indexes into m_configs.Items, and the other methods find the choice through that id.
 * UpdateButtons follows each change of the choice and decides which of the buttons leading to GoOn
 * can be clicked. Run gathers the job and hands it to PrintForms, with the dialog itself as the
 * report of its progress.
 */
#include "print/forms/viewer_print_dialog.h"

#include "base/app_loop.h"
#include "base/translation.h"
#include "db/catalogue_db.h"
#include "db/plugin_filter.h"
#include "print/forms/print_languages.h"
#include "print/print_forms.h"
#include "print/print_tree.h"
#include "ui/dialog_frame.h"
#include "ui/form_helpers.h"

#include <QButtonGroup>
#include <QGroupBox>
#include <QLabel>
#include <QListWidget>
#include <QProgressBar>
#include <QRadioButton>

// Page numbers for ShowPage and GetPage, in the order of the AddPage calls in the constructor. The
// third page, for the run, has no name here.
enum ViewerPrintPage { SelectionPage, LanguagePage };

TFormPrintViewerSelectDlg::TFormPrintViewerSelectDlg(QObject *owner)
    : WizardForm(owner), m_languages(new PrintLanguageChoice(GetConfig().GetDataBaseLanguages(), GetDataBaseLanguage()))
{
    setObjectName(u"FormPrintViewerSelectDlg"_s);
    setWindowTitle(u"!!Katalog drucken"_s);
    AddPage(u"TabSheetPrintSelection"_s, u"!!Was soll gedruckt werden?"_s, MakeSelectionPage());
    AddPage(u"TabSheetSelectLanguage"_s, u"!!Wählen Sie die gewünschte Sprache"_s, m_languages);
    AddPage(u"TabSheetZusammenStellung"_s, u"!!Katalogausdruck wird aufbereitet"_s, MakeRunPage());
    Buttons().OnClickWeiter = [this] { GoOn(); };
    Buttons().OnClickStarten = [this] { GoOn(); };
    ResizeToText(70, 18);
    PrepareLayout();
    ShowPage(SelectionPage);
}

// Defined here because the header only forward-declares TPrintConfigList, and unique_ptr needs the
// complete type to delete it.
TFormPrintViewerSelectDlg::~TFormPrintViewerSelectDlg() = default;

QWidget *TFormPrintViewerSelectDlg::MakeSelectionPage()
{
    auto *page = new QWidget;
    m_selectionBox = Named(u"RadioGroupSelection"_s, new QGroupBox);
    m_selection = new QButtonGroup(this);
    new QVBoxLayout(m_selectionBox);
    auto *layout = new QVBoxLayout(page);
    layout->addWidget(m_selectionBox);
    layout->addStretch();
    connect(m_selection, &QButtonGroup::idToggled, this, Guarded([this] { UpdateButtons(); }));
    return page;
}

QWidget *TFormPrintViewerSelectDlg::MakeRunPage()
{
    auto *page = new QWidget;
    m_messages = Named(u"lb_Meldung"_s, new QListWidget);
    m_messages->setFocusPolicy(Qt::NoFocus);
    m_message = Named(u"LabelMeldung"_s, new QLabel);
    m_progress = Named(u"ProgressBar"_s, new QProgressBar);
    // A hidden bar keeps its room, so the list above does not change its height when ShowPosition
    // hides or shows it.
    QSizePolicy keepsPlace = m_progress->sizePolicy();
    keepsPlace.setRetainSizeWhenHidden(true);
    m_progress->setSizePolicy(keepsPlace);
    auto *layout = new QVBoxLayout(page);
    layout->addWidget(m_messages, 1);
    layout->addWidget(m_message);
    layout->addWidget(m_progress);
    return page;
}

void TFormPrintViewerSelectDlg::SetAssembly(const VersionedKey &assembly)
{
    m_assembly = assembly;
    LoadConfigurations();
}

// Can be called again for another assembly: deleting the old buttons also takes them out of the
// group. Pointers from GetSelected lead into m_configs.Items and must not be kept across this
// call.
void TFormPrintViewerSelectDlg::LoadConfigurations()
{
    const WaitCursor waiting;
    const QString type = GetDbs().GetBaugruppenEbene(m_assembly);
    m_configs.LoadFromConfig(GetConfig());
    std::erase_if(m_configs.Items, [&](const TViewerPrintConfigElem &item) { return !item.IsActiveForType(type); });

    qDeleteAll(m_selection->buttons());
    for (const TViewerPrintConfigElem &item : m_configs.Items) {
        // A single & would mark a shortcut key, so it is doubled to be shown as itself.
        auto *button = new QRadioButton(item.Desc.GetTextWithFallback(GetViewerLanguage()).replace(u'&', "&&"_L1));
        m_selectionBox->layout()->addWidget(button);
        // The number of buttons before this one is its id, so the ids run 0, 1, 2 in step with
        // m_configs.Items.
        m_selection->addButton(button, int(m_selection->buttons().size()));
    }
    if (QAbstractButton *first = m_selection->button(0))
        first->setChecked(true);
    // Needed for an empty list as well, where no button gets checked and no signal comes.
    UpdateButtons();
}

// Where there is exactly one configuration, the first showing moves on by itself, to the languages
// or straight to the run. GoOn is posted so that the show event is finished first.
void TFormPrintViewerSelectDlg::showEvent(QShowEvent *event)
{
    WizardForm::showEvent(event);
    if (!std::exchange(m_wasShown, true) && m_configs.Items.size() == 1)
        AppLoop::Post(this, [this] { GoOn(); });
}

const TViewerPrintConfigElem *TFormPrintViewerSelectDlg::GetSelected() const
{
    const int index = m_selection->checkedId();
    return index < 0 ? nullptr : &m_configs.Items[size_t(index)];
}

// Loads the list on first use and keeps it. The result is null while nothing is selected or when
// the list has no configuration of that name.
TPrintConfigBase *TFormPrintViewerSelectDlg::GetSelectedPrintConfig()
{
    if (!m_printConfigs) {
        const WaitCursor waiting;
        m_printConfigs = MakePrintObject<TPrintConfigList>();
        m_printConfigs->LoadList(GetConfig());
    }
    const TViewerPrintConfigElem *selected = GetSelected();
    return selected ? m_printConfigs->FindConfig(selected->Config) : nullptr;
}

bool TFormPrintViewerSelectDlg::HasLanguageChoice() const
{
    const TViewerPrintConfigElem *selected = GetSelected();
    return selected && selected->LangOpt != 0;
}

void TFormPrintViewerSelectDlg::GoOn()
{
    if (GetPage() == SelectionPage && HasLanguageChoice()) {
        ShowPage(LanguagePage);
        return;
    }
    // Closes the dialog however StartRun ends, even by an exception. The step to the language page
    // has returned before and leaves it open.
    const auto close = qScopeGuard([this] { accept(); });
    StartRun();
}

void TFormPrintViewerSelectDlg::UpdateButtons()
{
    WizardForm::UpdateButtons();
    if (IsRunning())
        return;
    const bool isFound = GetSelectedPrintConfig();
    Buttons().SetButtonVisible(btUebernehmen, false);
    Buttons().GetButton(btStarten)->setEnabled(GetPage() == LanguagePage && isFound);
    Buttons().GetButton(btWeiter)->setEnabled(GetPage() == SelectionPage && isFound);
    Buttons().GetButton(btZurueck)->setEnabled(GetPage() == LanguagePage && m_configs.Items.size() > 1);
    if (HasLanguageChoice())
        m_languages->SetCount(GetSelected()->LangOpt);
}

// What the user has chosen stays; else the customer's code may have languages of its own.
QStringList TFormPrintViewerSelectDlg::GetPrintLanguages() const
{
    if (HasLanguageChoice())
        return m_languages->GetCodes();
    // A plugin may change these three entries in place; without one they are used as they are.
    QStringList languages = {GetViewerLanguage(), GetConfig().GetDataBaseLanguage(), GetViewerLanguage()};
    if (TBaseFilterWrapper *plugins = GetFilterWrapper())
        plugins->AdjustPrintLanguages(languages);
    return languages;
}

void TFormPrintViewerSelectDlg::Run()
{
    m_messages->clear();
    Step(TranslateText(u"!!Ausdruck gestartet"_s));
    TPrintConfigBase *config = GetSelectedPrintConfig();
    if (!config) {
        const TViewerPrintConfigElem *selected = GetSelected();
        ShowInfoMessage(TranslateText(u"!!Druckkonfiguration %s wurde nicht gefunden"_s)
                            .replace("%s"_L1, selected ? selected->Config : QString()));
        return;
    }
    const QStringList languages = GetPrintLanguages();
    // The configuration stays empty at first. The other parts are gathered before TakeChild
    // removes it from the list, so an exception while the control file is read leaves the list
    // whole.
    CataloguePrint print{.config = {},
                         .assembly = m_assembly,
                         .namedValues = ReadControlFileValues(GetSelected()->ControlFile),
                         .languages = languages,
                         .language = HasLanguageChoice() ? languages.value(0) : GetDataBaseLanguage()};
    // Whoever prints owns it from here on.
    print.config.reset(static_cast<TPrintConfigBase *>(m_printConfigs->TakeChild(*config).release()));
    print.config->SetConfig(GetConfig());
    PrintForms::Call(&PrintForms::printCatalogue, *this, std::move(print), static_cast<RunReport &>(*this));
}

void TFormPrintViewerSelectDlg::ShowPosition(const QString &text, qint64 position, qint64 max)
{
    m_progress->setVisible(max > 0);
    // A step that is reported many times gets one line in the list, while the label below shows
    // the text each time.
    if (!text.isEmpty() && text != u'0' && m_messages->findItems(text, Qt::MatchExactly).isEmpty()) {
        m_messages->addItem(text);
        m_messages->setCurrentRow(m_messages->count() - 1);
    }
    m_message->setText(text);
    m_progress->setRange(0, int(max));
    m_progress->setValue(int(position));
    WizardForm::ShowPosition(text, position, max);
}

#include "moc_viewer_print_dialog.cpp"
