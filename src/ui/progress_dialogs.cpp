/*
 * Shows the progress of work that runs in the same thread as the windows. The bars hold and scale
 * the numbers; TCVRunWindow adds fitting, showing and a limited serving of events, and two dialogs
 * build on it, one to cancel the work and one to end or continue the program. The work calls Start
 * first and then ProcessAndCheckAborted or ProcessAndCheckExit again and again, because clicks are
 * handled only while events are served.
 */
#include "ui/progress_dialogs.h"

#include "ui/dialog_frame.h"
#include "ui/form_helpers.h"

#include "base/app_loop.h"

TCVProgressBar::TCVProgressBar(QWidget *parent) : QProgressBar(parent)
{
    setObjectName(u"ProgressBar"_s);
    Update();
}

void TCVProgressBar::SetPosition(int position)
{
    // The lower limit is applied last and so wins when the maximum lies below it.
    m_position = std::max(std::min(position, m_max), m_min);
    Update();
}

void TCVProgressBar::SetMin(int min)
{
    m_min = min;
    SetPosition(m_position);
}

void TCVProgressBar::SetMax(int max)
{
    m_max = max;
    // Fits the position to the new limits: 80 becomes 50 when the maximum drops to 50, and does
    // not return to 80 when it rises again.
    SetPosition(m_position);
}

void TCVProgressBar::ShowPosition(qint64 position, qint64 max)
{
    // Scales sizes that an int cannot hold. For a maximum of 5,000,000,000 the unit is 2 + 1 = 3
    // and the bar runs to 1,666,666,666; for 1000 it is 1 and nothing changes. The + 1 also
    // prevents a division by zero.
    const qint64 unit = max / std::numeric_limits<int>::max() + 1;
    SetMax(int(max / unit));
    SetPosition(int(position / unit));
    setVisible(max > 0);
}

QString TCVProgressBar::text() const
{
    // Subtracted as double, since the distance between two ints can exceed an int. Position 30
    // from 0 to 40 gives 75 %, an empty range 0 %.
    const double range = double(m_max) - m_min;
    return u"%1 %"_s.arg(range > 0 ? qRound((double(m_position) - m_min) / range * 100) : 0);
}

void TCVProgressBar::Update()
{
    // Qt takes an empty range for work of unknown length.
    const bool empty = m_max <= m_min;
    // Only Qt sees the substitute 0 to 1; the fields keep what was set.
    setRange(empty ? 0 : m_min, empty ? 1 : m_max);
    setValue(empty ? 0 : m_position);
}

TCVBiAutoProgress::TCVBiAutoProgress(QWidget *parent) : QProgressBar(parent)
{
    setTextVisible(false);
    SetEnableAnimation(false);
    hide();
}

void TCVBiAutoProgress::SetEnableAnimation(bool enable)
{
    // A range from 0 to 0 makes Qt show endless motion; 0 to 1 stops it.
    setRange(0, enable ? 0 : 1);
}

TCVRunProgress::TCVRunProgress(const QString &textName, QWidget *parent)
    : QWidget(parent), m_text(Named(textName, new QLabel)), m_bar(Named(u"ProgressBar"_s, new TCVProgressBar)),
      m_busy(Named(u"Animate"_s, new TCVBiAutoProgress))
{
    // With Ignored, a long text does not widen the window.
    m_text->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred); // it changes all the time
    m_bar->hide();
    m_busy->SetEnableAnimation(true);
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(m_text);
    layout->addWidget(m_bar);
    layout->addWidget(m_busy);
}

void TCVRunProgress::ShowPosition(const QString &text, qint64 position, qint64 max)
{
    m_text->setText(text);
    m_bar->ShowPosition(position, max);
    // Takes the place of the bar when no maximum is known, so one of the two shows at a time.
    m_busy->setVisible(max <= 0);
}

void TCVRunProgress::Clear()
{
    m_text->clear();
    m_bar->hide();
    m_busy->hide();
}

TCVRunWindow::TCVRunWindow(QObject *owner) : TCVForm(owner)
{
    // Leaves a title without a close button.
    setWindowFlags(Qt::Dialog | Qt::CustomizeWindowHint | Qt::WindowTitleHint);
    // Events are served in the middle of the work; this keeps the user from operating other
    // windows of the program meanwhile.
    setWindowModality(Qt::ApplicationModal);
}

TCVRunWindow::~TCVRunWindow()
{
    // Override cursors form a stack, so only the one pushed in ShowNow may be taken off.
    if (m_changedCursor)
        QApplication::restoreOverrideCursor();
}

// Layouts of parts tell those around them of new texts only while they are visible.
static void ActivateLayouts(QWidget &widget)
{
    // Children come first, so that each outer layout reckons with the new sizes of the inner ones.
    for (QObject *child : widget.children()) {
        if (child->isWidgetType())
            ActivateLayouts(static_cast<QWidget &>(*child));
    }
    if (widget.layout())
        widget.layout()->activate();
}

void TCVRunWindow::FitToTexts()
{
    ActivateLayouts(*this);
    const QSize screenSize = screen()->availableSize() * 0.9;
    // The window grows but does not shrink, which keeps it steady while texts change: at 400 wide
    // with a need of 350 it stays at 400. The limit is nine tenths of the screen. The width is
    // settled first because the height of wrapped text depends on it.
    const int width = std::min(std::max(this->width(), layout()->totalSizeHint().width()), screenSize.width());
    const int needed =
        layout()->hasHeightForWidth() ? layout()->totalHeightForWidth(width) : layout()->totalSizeHint().height();
    const int height = std::min(std::max(this->height(), needed), screenSize.height());
    if (size() == QSize(width, height))
        return;
    resize(width, height);
    if (isVisible())
        CenterWindow(*this, frameGeometry()); // whole on the screen
}

void TCVRunWindow::ShowNow()
{
    FitToTexts();
    // Pushed once, however often the window is shown; the destructor takes it back.
    if (QApplication::overrideCursor() && !m_changedCursor) {
        QApplication::setOverrideCursor(Qt::ArrowCursor); // the window can be used
        m_changedCursor = true;
    }
    show();
    // The work may not come back for long, and until the window system is ready there is nothing to see.
    constexpr int exposeLimitMs = 200;
    AppLoop::WaitUntil([this] { return windowHandle()->isExposed(); }, exposeLimitMs, this);
    ServeEvents();
}

void TCVRunWindow::ShowText(QLabel &label, const QString &text)
{
    label.setText(BreakLongWords(text, label.fontMetrics(), label.minimumWidth()));
    // While hidden, the text is only stored; ShowNow fits the window later.
    if (!isVisible())
        return;
    FitToTexts();
    // Paints at once; update() would wait until events are served.
    label.repaint();
}

void TCVRunWindow::ServeEvents()
{
    constexpr int intervalMs = 20;
    // Lets work call this for every small step: events are served at the first call and then only
    // after a pause of 20 ms. The clock starts after the serving, so time spent on events does not
    // count as pause.
    if (m_served.isValid() && !m_served.hasExpired(intervalMs))
        return;
    AppLoop::ProcessMessages(this);
    m_served.start();
}

TCVFortDLG::TCVFortDLG(QObject *owner)
    : TCVRunWindow(owner), m_title(new TCVTitle), m_picture(new QLabel), m_text(new QLabel), m_bar(new TCVProgressBar),
      m_buttons(new TCVButtonPanel(dsDialog, {btAbbrechen}))
{
    setObjectName(u"CVFortDLG"_s);
    m_picture->setObjectName(u"Image1"_s);
    m_text->setObjectName(u"LabelText"_s);
    m_text->setTextFormat(Qt::PlainText);
    m_text->setWordWrap(true);
    m_text->setMinimumWidth(TextWidth(*this, 50));
    // Room for three lines, so that shorter texts do not change the height.
    m_text->setMinimumHeight(fontMetrics().lineSpacing() * 3);
    SetPicture(u"ImgInfo_64"_s);

    QVBoxLayout *layout = LayOutDialog(this, m_title, m_buttons);
    QHBoxLayout *message = NewMessageLayout(m_picture);
    message->addWidget(m_text, 1);
    layout->addLayout(message);
    layout->addWidget(m_bar);
    layout->addStretch();
    m_buttons->OnClickAbbrechen = [this] { Cancel(); };
    PrepareLayout();
}

void TCVFortDLG::Start(const QString &title, bool showCancel, bool showProgressBar, bool delayed)
{
    Restart();
    m_started.start();
    m_showPending = delayed;
    setWindowTitle(GetApplicationTitle());
    m_title->SetCaption(title);
    m_buttons->setVisible(showCancel);
    m_bar->setVisible(showProgressBar);
    // An empty range, shown as 0 % until the real maximum arrives.
    m_bar->SetMax(0);
    layout()->activate(); // without what is hidden now
    adjustSize();
    // When delayed, ProcessAndCheckAborted shows the window later, so short work runs without a
    // flicker.
    if (!delayed)
        ShowNow();
}

bool TCVFortDLG::ProcessAndCheckAborted()
{
    constexpr int delayMs = 1000;
    if (isVisible()) {
        // Appears at the first call after a second has passed since Start. Work that ends sooner,
        // or does not call in, shows no window.
        ServeEvents();
    } else if (m_showPending && m_started.hasExpired(delayMs)) {
        m_showPending = false;
        ShowNow();
    }
    return WasCancelled();
}

void TCVFortDLG::ShowPosition(const QString &text, qint64 position, qint64 max)
{
    // Skips the fitting and painting when only the numbers have changed.
    if (text != m_text->text())
        SetText(text);
    // Also decides whether the bar is visible: a maximum above 0 shows it even if Start was told
    // to hide it.
    m_bar->ShowPosition(position, max);
    ProcessAndCheckAborted();
}

void TCVFortDLG::SetText(const QString &text)
{
    ShowText(*m_text, text);
}

void TCVFortDLG::SetMax(int max)
{
    m_bar->SetMax(max);
}

int TCVFortDLG::GetMax() const
{
    return m_bar->GetMax();
}

void TCVFortDLG::SetPosition(int position)
{
    m_bar->SetPosition(position);
}

void TCVFortDLG::SetBarVisible(bool visible)
{
    m_bar->setVisible(visible);
}

void TCVFortDLG::SetCancelCaption(const QString &caption)
{
    m_buttons->GetButton(btAbbrechen)->setText(caption);
    // Start may have hidden the buttons; a new caption brings them back.
    m_buttons->show();
}

void TCVFortDLG::SetPicture(const QString &name)
{
    ShowMessagePicture(*m_picture, name);
}

TCVTimeoutDLG::TCVTimeoutDLG(QObject *owner) : TCVRunWindow(owner), m_title(new TCVTitle), m_message(new QLabel)
{
    setObjectName(u"CVTimeoutDLG"_s);
    auto *picture = new QLabel;
    ShowMessagePicture(*picture, u"ImgInfo_64"_s);
    m_message->setObjectName(u"LabelMeldung"_s);
    m_message->setTextFormat(Qt::PlainText);
    m_message->setWordWrap(true);
    m_message->setMinimumWidth(TextWidth(*this, 50));
    auto *buttons = new TCVButtonPanel(dsCustom, {});
    buttons->AddCustomButton(u"ButtonExit"_s, u"!!Programm beenden"_s, [this] { m_exit = true; });
    buttons->AddCustomButton(u"ButtonContinue"_s, u"!!Programm fortsetzen"_s, [this] { m_continue = true; })
        ->setDefault(true);

    QHBoxLayout *message = NewMessageLayout(picture);
    message->addWidget(m_message, 1);
    LayOutDialog(this, m_title, buttons)->addLayout(message);
    PrepareLayout();
}

void TCVTimeoutDLG::reject()
{
    // Counts as continuing and does not close the window, since the base method is not called.
    m_continue = true;
}

void TCVTimeoutDLG::Start(const QString &title, int timeoutMs)
{
    // Zero or a negative time means no limit.
    m_limit = timeoutMs > 0 ? QDeadlineTimer(timeoutMs) : QDeadlineTimer(QDeadlineTimer::Forever);
    m_exit = false;
    setWindowTitle(GetApplicationTitle());
    m_title->SetCaption(title);
    const QWidgetList windows = QApplication::topLevelWidgets();
    const bool othersOnTop = std::any_of(windows.cbegin(), windows.cend(), [](const QWidget *window) {
        return window->isVisible() && window->windowFlags() & Qt::WindowStaysOnTopHint;
    });
    // Another window that stays on top would cover this one, so it joins them. Changing the flag
    // hides a visible window in Qt, hence before ShowNow.
    setWindowFlag(Qt::WindowStaysOnTopHint, othersOnTop);
    ShowNow();
}

void TCVTimeoutDLG::SetMessage(const QString &text)
{
    ShowText(*m_message, text);
}

bool TCVTimeoutDLG::ProcessAndCheckExit()
{
    if (isVisible())
        ServeEvents();
    // True after the exit button and equally once the time has run out, even if the window is
    // hidden.
    return m_exit || m_limit.hasExpired();
}

#include "moc_progress_dialogs.cpp"
