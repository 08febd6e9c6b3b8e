/*
 * Runs the pages of the start dialog and links them to the host. ShowStartDialog makes the form
 * once, keeps it in startForm and afterwards only embeds, activates or releases it. A page reports
 * a start through its OnStart, which leads to PageStart: this calls the host, saves the filter
 * filled by the pages and opens the module. The callbacks to the host read the node and module
 * from the current page, so that page must still hold its selection while they run.
 */
#include "serialstart/start_dialog.h"

#include "hostlink/app_events.h"
#include "hostlink/host_link.h"
#include "serialstart/machine_search.h"
#include "ui/form_helpers.h"

#include "base/translation.h"
#include "db/record_filter.h"

void TFormMultiPageStart::CreatePageControl(QLayout &layout)
{
    m_pageControl = new QTabWidget;
    m_pageControl->setObjectName(u"PageControl"_s);
    layout.addWidget(m_pageControl);
    connect(m_pageControl, &QTabWidget::currentChanged, this, Guarded([this] { ActivatePages(true); }));
}

void TFormMultiPageStart::AddPage(TFormDetailStartFormBase *page, const QString &caption, const QString &configKey)
{
    m_pages.push_back(page);
    page->SetConfigKey(configKey);
    auto *sheet = new QWidget;
    {
        // Adding the first tab moves the current index from -1 to 0. The signal would run
        // ActivatePages before the page is embedded.
        const QSignalBlocker blocker(m_pageControl); // the first page is shown, not activated
        m_pageControl->addTab(sheet, caption);
    }
    page->EmbedInto(sheet);
    page->OnSelectionChange = [this](auto &) { PagesChanged(); };
    page->OnStart = [this](auto &) { PageStart(); };
}

void TFormMultiPageStart::SetStartParameters(const QString &parameter1, const QString &parameter2)
{
    m_parameter1 = parameter1;
    m_parameter2 = parameter2;
    for (TFormDetailStartFormBase *page : m_pages)
        page->SetStartParameters(parameter1, parameter2);
}

TFormDetailStartFormBase &TFormMultiPageStart::CurrentPage() const
{
    // Needs at least one page: without one the index is -1, which becomes a huge size_t, and at()
    // throws.
    return *m_pages.at(size_t(m_pageControl->currentIndex()));
}

void TFormMultiPageStart::ActivatePages(bool active)
{
    // The other pages are told too, so the one that was left becomes inactive when the tab
    // changes.
    for (TFormDetailStartFormBase *page : m_pages)
        page->SetPageActive(active && page == &CurrentPage());
    PagesChanged();
}

void TFormMultiPageStart::ReleasePages()
{
    for (TFormDetailStartFormBase *page : m_pages)
        page->ReleasePage();
}

void TFormMultiPageStart::DatabaseChanged()
{
    ReleasePages();
    // Without a connection the pages are only released. They get their parameters when a later
    // call finds the database connected.
    if (GetDbs().GetConnected())
        ResendStartParameters();
}

void TFormMultiPageStart::LanguageChanged()
{
    TVakForm::LanguageChanged();
    ResendStartParameters();
}

// Fails where nothing can be saved, as on a full disk.
static void CheckFilterCanBeSaved(TVakConfig &config)
{
    // The key lies below that of the filter state, so the trial writes to the same place as the
    // real save in StoreFilterFromPage.
    const QString trial = Settings::filterStateKey + "\\Trial"_L1;
    config.WriteBool(trial, true);
    config.DeleteKey(trial);
}

// In this order: the host goes to the machine, then the filter changes, then the module opens. No machine opens whose
// filter cannot be saved: the former one's would choose its parts.
void TFormMultiPageStart::PageStart()
{
    PagesChanged();
    CheckFilterCanBeSaved(GetConfig());
    if (OnStart)
        OnStart();
    StoreFilterFromPage();
    CurrentPage().SetPageActive(false);
    // A page that returns true from StartSelected has dealt with the opening itself. Only
    // otherwise is the module handed on.
    if (!CurrentPage().StartSelected() && OnStartModule)
        OnStartModule();
    accept();
}

void TFormMultiPageStart::StoreFilterFromPage()
{
    TVakFilter filter;
    // Begins with the saved filter, so that what the pages do not set is kept.
    filter.LoadFromConfig(GetConfig(), nullptr);
    CurrentPage().FillFilter(filter);
    // The current page has filled the filter first; the others may only add their extras to it.
    for (TFormDetailStartFormBase *page : m_pages) {
        if (page != &CurrentPage())
            page->FillFilterExtra(filter);
    }
    filter.SaveStateToConfig(GetConfig());
    // Comes after the save, so that a listener who reads the configuration finds the new filter.
    GetDbs().NotifyFilterChanged();

    const QStringList missing = FindMissingFilterFields(GetConfig(), filter);
    // exchange stores the new list and returns the former one, so the same list is reported once
    // in a row. With the lists {A}, {A}, {}, {A} from four starts, the message appears at the
    // first and the fourth.
    if (std::exchange(m_missingFields, missing) != missing && !missing.isEmpty()) {
        ShowMessageWithList(TranslateText(u"!!Der Filter prüft Felder, die es im Katalog nicht mehr gibt. Es können "
                                          "auch Teile und Dokumente erscheinen, die nicht zur Maschine gehören."_s),
                            missing);
    }
}

namespace
{
// Made at the host's first request; the library's main window owns it.
QPointer<TFormMultiPageStart> startForm;

struct Languages {
    explicit Languages(const TVakForm &form)
        : viewer(form.GetViewerLanguage()), dataBase(form.GetDataBaseLanguage()), doku(form.GetDokuLanguage())
    {
    }
    bool operator==(const Languages &) const = default;

    QString viewer;
    QString dataBase;
    QString doku;
};
// The languages at the last completed call, with which the next one finds out whether the form has
// to be translated again.
std::optional<Languages> shownLanguages;

// The result points into the buffer of the text and holds only while that string lives unchanged.
// The reference is not const, so a temporary cannot be passed by mistake.
char16_t *HostChars(QString &text)
{
    return text.isEmpty() ? nullptr : reinterpret_cast<char16_t *>(text.data());
}

void StartRequested()
{
    auto *procedure = GetHostLink().procedures.Get(HostCallback::StartCatalogue);
    if (!procedure)
        return;
    // Has to be a local copy that outlives CallHost, since the record holds bare pointers into its
    // strings.
    VersionedKey node = startForm->GetStartNode();
    const THostStartRecord start{.node = HostChars(node.number), .nodeVersion = HostChars(node.version)};
    CallHost(procedure, &start);
}

void StartModuleRequested()
{
    gAppEvents.OnShowAssembly(startForm, startForm->GetStartModule());
}
} // namespace

void ShowStartDialog(TVakForm &mainWindow, StartFormClass formClass, const THostStartDialogRecord &request)
{
    // A host may know fewer fields.
    const auto has = [&request](int field) { return field * 4 < request.size; };
    const auto text = [](HostText chars) { return chars ? QString::fromUtf16(chars) : QString(); };
    // Fields count as four bytes each, and one beyond the given size must not be read. With a size
    // of 12, has(2) is true as 8 < 12, but has(3) is false as 12 is not less than 12.
    QWidget *const parent = has(1) ? request.parent : nullptr;

    const WaitCursor waiting;
    SetTranslationLanguage(mainWindow.GetViewerLanguage());
    const Languages languages(mainWindow);
    if (startForm) {
        if (languages != shownLanguages) {
            startForm->LanguageChanged();
            startForm->ForEachOwnedForm([](TVakForm &form) {
                form.LanguageChanged();
                return true;
            });
        }
        // Without a parent this makes all pages inactive, as the dialog is about to be hidden.
        startForm->ActivatePages(parent);
    } else {
        // Stays in the unique_ptr until it is set up. If a step throws, the form is destroyed,
        // startForm is still null and the next call makes a new one.
        std::unique_ptr<TFormMultiPageStart> form(formClass(&mainWindow));
        form->OnStart = StartRequested;
        form->OnStartModule = StartModuleRequested;
        form->SetStartParameters(has(2) ? text(request.parameter1) : QString(),
                                 has(3) ? text(request.parameter2) : QString());
        startForm = form.release();
    }
    // Set only after LanguageChanged has gone through, so a failure there is tried again at the
    // next call.
    shownLanguages = languages;

    startForm->EmbedInto(parent);
    if (!parent)
        startForm->ReleasePages();
    else if (QWidget *last = startForm->GetMainPanel()->focusWidget()) {
        last->setFocus(); // where the user was last time
        if (auto *edit = qobject_cast<QLineEdit *>(last))
            edit->selectAll(); // the next number replaces the former one
    }
}

#include "moc_start_dialog.cpp"
