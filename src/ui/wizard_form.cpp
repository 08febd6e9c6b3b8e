/*
 * Leads the user through a stack of pages to a last one that shows the progress and messages of a
 * run. Pages and captions are added in step, so one index finds both. The buttons move by
 * GetNextPage and ShowPage; StartRun goes to the last page, calls Run and then brings the buttons
 * back. ShowPosition serves events during the run, which lets a cancel reach reject. Pages have to
 * be added before the first ShowPage, because the button states follow from the page count.
 */
#include "ui/wizard_form.h"

#include "ui/dialog_frame.h"
#include "ui/form_helpers.h"
#include "ui/progress_dialogs.h"
#include "ui/run_log.h"

#include "base/app_loop.h"
#include "base/translation.h"

#include <QScreen>
#include <QScrollArea>
#include <QScrollBar>
#include <QSplitter>

namespace
{
// As large as its content needs, except where the highest page would push the buttons out of a small screen.
class ScrolledPage : public QScrollArea
{
public:
    explicit ScrolledPage(QWidget &content)
    {
        setFrameShape(NoFrame);
        setFocusPolicy(Qt::NoFocus);
        setWidgetResizable(true);
        setWidget(&content);
    }

    QSize minimumSizeHint() const override
    {
        const QSize needed = widget()->minimumSizeHint();
        const QSize available = screen()->availableSize() * 0.6;
        // With 1000 pixels of screen height available, a page that needs 700 gets 600 and scrolls.
        // The vertical bar then takes width from the content, so its width is added here.
        const int scrollBar = needed.height() > available.height() ? verticalScrollBar()->sizeHint().width() : 0;
        return {needed.width() + scrollBar, std::min(needed.height(), available.height())};
    }
};
} // namespace

WizardForm::WizardForm(QObject *owner)
    : TVakForm(owner), m_title(new TCVTitle), m_pages(new QStackedWidget),
      m_buttons(new TCVButtonPanel(dsWizard, {btUebernehmen, btSchliessen, btZurueck, btWeiter, btStarten}))
{
    m_pages->setObjectName(u"Notebook"_s);
    // Going back skips CheckPage, so a page with incomplete input can be left in this direction.
    m_buttons->OnClickZurueck = [this] { ShowPage(GetNextPage(-1)); };
    m_buttons->OnClickWeiter = [this] {
        if (CheckPage())
            ShowPage(GetNextPage(1));
    };
    m_buttons->OnClickStarten = [this] {
        if (CheckPage())
            StartRun();
    };
    m_buttons->OnClickUebernehmen = [this] {
        if (CheckPage())
            SaveSettings();
    };
    LayOutDialog(this, m_title, m_buttons)->addWidget(m_pages);
}

void WizardForm::AddPage(const QString &name, const QString &caption, QWidget *content)
{
    if (content->layout())
        content->layout()->setContentsMargins({}); // the form has them
    m_pages->addWidget(Named(name, new ScrolledPage(*content)));
    m_captions << caption;
}

void WizardForm::AddRunPage(const QString &name, const QString &caption, const QString &logName,
                            const QString &textName, QWidget *preview)
{
    m_log = Named(logName, new TCVRunLog);
    m_progress = new TCVRunProgress(textName);
    auto *parts = new QSplitter(Qt::Vertical);
    parts->setChildrenCollapsible(false);
    const auto addPart = [parts](const QString &partCaption, QWidget *content, int share) {
        auto *part = new QWidget;
        auto *layout = new QVBoxLayout(part);
        layout->setContentsMargins({});
        auto *label = new QLabel(partCaption);
        label->setBuddy(content);
        layout->addWidget(label);
        layout->addWidget(content);
        parts->addWidget(part);
        // The part just added has the last index. With a preview, extra height is shared 2 to 1 in
        // its favour.
        parts->setStretchFactor(parts->count() - 1, share);
    };
    if (preview)
        addPart(u"!!Vorschau"_s, preview, 2);
    addPart(u"!!Meldungen"_s, m_log, 1);
    auto *page = new QWidget;
    auto *layout = new QVBoxLayout(page);
    layout->addWidget(parts, 1);
    layout->addWidget(m_progress);
    AddPage(name, caption, page);
}

QStringList WizardForm::GetLog() const
{
    return m_log->GetLines();
}

QWidget *WizardForm::NewPageOf(TVakForm &form)
{
    auto *page = new QWidget;
    form.EmbedInto(page);
    form.GetMainPanel()->layout()->setContentsMargins({});
    return page;
}

int WizardForm::GetPageCount() const
{
    return m_pages->count();
}

int WizardForm::GetPage() const
{
    return m_pages->currentIndex();
}

// Skips pages that are not needed: from page 0 with page 1 left out, step 1 gives 2. From page 0,
// step -1 gives -1, which callers read as "none". A step of 0 would loop forever on a page that is
// not needed.
int WizardForm::GetNextPage(int step) const
{
    int page = GetPage() + step;
    while (page >= 0 && page < GetPageCount() && !IsPageNeeded(page))
        page += step;
    return page;
}

void WizardForm::ShowPage(int page)
{
    // The index changes first because UpdateButtons reads it through GetPage. The focus comes
    // last, since a button that is still disabled could not take it.
    m_pages->setCurrentIndex(page);
    ShowCaption(m_captions.at(page));
    UpdateButtons();
    if (!FocusFirstControl(m_pages->currentWidget()))
        m_buttons->GetButton(CanStart() ? btStarten : btWeiter)->setFocus();
}

void WizardForm::ShowCaption(const QString &caption)
{
    m_title->SetCaption(caption);
    TranslateComponentProperties(m_title);
}

void WizardForm::UpdateButtons()
{
    const int runPage = GetPageCount() - 1;
    const bool atRun = GetPage() == runPage;
    m_buttons->SetButtonVisible(btStarten, !atRun);
    // With one page before the run there are two pages, so runPage is 1 and these three stay
    // hidden.
    for (const TCVButtonType type : {btUebernehmen, btZurueck, btWeiter})
        m_buttons->SetButtonVisible(type, !atRun && runPage > 1);
    m_buttons->SetButtonVisible(btSchliessen, !m_running);
    m_buttons->SetButtonVisible(btEnde, m_running);
    m_buttons->GetButton(btZurueck)->setEnabled(GetNextPage(-1) >= 0);
    // The run page itself does not count as a next page here: only StartRun leads there.
    m_buttons->GetButton(btWeiter)->setEnabled(GetNextPage(1) < runPage);
    m_buttons->GetButton(btStarten)->setEnabled(CanStart());
    m_buttons->GetButton(CanStart() ? btStarten : btWeiter)->setDefault(true);
}

void WizardForm::StartRun()
{
    Restart();
    // Set before ShowPage, so that UpdateButtons already offers btEnde instead of btSchliessen.
    m_running = true;
    const auto finish = [this] {
        m_running = false;
        if (m_progress)
            m_progress->Clear();
        // Undoes the disabling in reject, so that a later run can be cancelled again.
        m_buttons->GetButton(btEnde)->setEnabled(true);
        // Run may have shown another page by now; that one keeps its own caption.
        const bool isRunPage = GetPage() == GetPageCount() - 1;
        const QString caption = WasCancelled() ? u"!!Abgebrochen"_s : u"!!Der Vorgang ist beendet"_s;
        ShowCaption(isRunPage ? caption : m_captions.at(GetPage()));
        UpdateButtons();
    };
    try {
        ShowPage(GetPageCount() - 1);
        Run();
    } catch (...) {
        // The wizard becomes usable again before the exception reaches the caller.
        finish();
        throw;
    }
    finish();
}

void WizardForm::reject()
{
    // During a run the dialog stays open: this only asks for the cancel, and closing works again
    // once Run has returned.
    if (!m_running) {
        TVakForm::reject();
        return;
    }
    if (!ConfirmCancel())
        return;
    Cancel();
    // To undo what was written can take longer than that.
    m_buttons->GetButton(btEnde)->setEnabled(false);
    ShowCaption(u"!!Wird abgebrochen..."_s);
    // Paints at once, as the run may not serve events again for a while.
    repaint();
}

void WizardForm::ShowPosition(const QString &text, qint64 position, qint64 max)
{
    if (m_progress)
        m_progress->ShowPosition(text, position, max);
    // Events are served even without a run page, so the wizard still reacts.
    AppLoop::ProcessMessages(this);
}

void WizardForm::ShowMessage(const QString &text, TMessageLogType type, bool highlight)
{
    if (m_log)
        m_log->Add(text, type, highlight);
    else
        RunReport::ShowMessage(text, type, highlight);
}

#include "moc_wizard_form.cpp"
