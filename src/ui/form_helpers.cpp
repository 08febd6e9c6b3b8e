#include "ui/form_helpers.h"

#include "base/file_system.h"

namespace
{
QPointer<QWidget> mainWindow;
QString applicationTitle;

// Gives the main window its own title back as soon as people see the window again.
class MinimizedTitle : public QObject
{
public:
    explicit MinimizedTitle(QWidget *window) : QObject(window), m_window(window), m_title(window->windowTitle())
    {
        window->installEventFilter(this);
    }
    ~MinimizedTitle() override
    {
        if (m_window)
            m_window->setWindowTitle(m_title);
    }

protected:
    bool eventFilter(QObject *, QEvent *event) override
    {
        if (event->type() == QEvent::WindowStateChange && !m_window->isMinimized())
            deleteLater();
        return false;
    }

private:
    const QPointer<QWidget> m_window;
    const QString m_title;
};

QPointer<MinimizedTitle> minimizedTitle;

// Whether Tab reaches a before b: rows from top to bottom, in a row from left to right.
bool ComesAfter(const QRect &a, const QRect &b)
{
    if (a.top() > b.bottom())
        return true;
    if (b.top() > a.bottom())
        return false;
    return a.left() != b.left() ? a.left() > b.left() : a.top() > b.top();
}

// Those that have parts of their own which Tab does not go through.
bool IsSingleControl(const QWidget *control)
{
    return qobject_cast<const QComboBox *>(control) || qobject_cast<const QAbstractSpinBox *>(control) ||
           qobject_cast<const QTabBar *>(control) ||
           (qobject_cast<const QAbstractScrollArea *>(control) && !qobject_cast<const QScrollArea *>(control));
}

// To a part of its own, such as the line of an edit with buttons. Qt takes both for a place where Tab stops, so that
// the order has to hold both, one after the other.
bool HandsFocusOn(const QWidget *control)
{
    return control->focusProxy() && control->isAncestorOf(control->focusProxy());
}

void CollectTabStops(QWidget *parent, QWidgetList &stops)
{
    // Places are known only once the window is shown; the layout tells them now. Pages of tabs have no size yet.
    if (QLayout *layout = parent->layout(); layout && !parent->isVisible())
        layout->setGeometry({{}, parent->size().expandedTo(layout->sizeHint())});
    QWidgetList controls;
    for (QObject *child : parent->children()) {
        auto *control = qobject_cast<QWidget *>(child);
        if (control && !control->isWindow())
            controls << control;
    }
    if (const auto *pages = qobject_cast<QTabWidget *>(parent)) // places its tabs only once it is shown
        controls.move(controls.indexOf(pages->tabBar()), 0);
    // "Comes after" is no order that could be sorted by, the number of controls before each is.
    std::map<const QWidget *, int> places;
    for (const QWidget *control : controls) {
        places[control] = int(std::count_if(controls.cbegin(), controls.cend(), [&](const QWidget *other) {
            return ComesAfter(control->geometry(), other->geometry());
        }));
    }
    std::stable_sort(controls.begin(), controls.end(),
                     [&](const QWidget *a, const QWidget *b) { return places.at(a) < places.at(b); });
    for (QWidget *control : controls) {
        if (control->focusPolicy() & Qt::TabFocus && (!control->focusProxy() || HandsFocusOn(control)))
            stops << control;
        if (!IsSingleControl(control))
            CollectTabStops(control, stops);
    }
}
} // namespace

UsualCursor::UsualCursor()
{
    for (; QApplication::overrideCursor(); QApplication::restoreOverrideCursor())
        m_replaced.prepend(*QApplication::overrideCursor());
}

UsualCursor::~UsualCursor()
{
    for (const QCursor &cursor : m_replaced)
        QApplication::setOverrideCursor(cursor);
}

QWidget *GetMainWindow()
{
    return mainWindow;
}

void SetMainWindow(QWidget *window)
{
    mainWindow = window;
}

QString GetApplicationTitle()
{
    return applicationTitle.isEmpty() && mainWindow ? GetFormTitle(mainWindow) : applicationTitle;
}

void SetApplicationTitle(const QString &title)
{
    applicationTitle = title;
}

void SetApplicationTitleWhenMinimized(const QString &title)
{
    if (!mainWindow || !mainWindow->isMinimized() || title.isEmpty()) {
        delete minimizedTitle;
        return;
    }
    if (!minimizedTitle)
        minimizedTitle = new MinimizedTitle(mainWindow);
    mainWindow->setWindowTitle(title);
}

void UpdateMainFormNow()
{
    if (mainWindow)
        mainWindow->repaint();
}

static bool FocusFirst(const QWidgetList &stops)
{
    const auto first = std::find_if(stops.cbegin(), stops.cend(),
                                    [](const QWidget *stop) { return !stop->isHidden() && stop->isEnabled(); });
    if (first == stops.cend())
        return false;
    (*first)->setFocus();
    return true;
}

void SortTabOrderByPosition(QWidget *control)
{
    if (control->isWindow() && !control->isVisible() && !control->testAttribute(Qt::WA_Resized))
        control->adjustSize();
    QWidgetList stops;
    CollectTabStops(control, stops);
    for (qsizetype i = 1; i < stops.size(); ++i) {
        QWidget *const former = stops.at(i - 1);
        if (!former->isAncestorOf(stops.at(i))) // its parts follow it already, and Qt would put this one behind them
            QWidget::setTabOrder(former, stops.at(i));
    }
    // The order is a ring; a window would begin with the control that was made first.
    if (control->isWindow() && !control->focusWidget())
        FocusFirst(stops);
}

bool FocusFirstControl(QWidget *parent)
{
    QWidgetList stops;
    CollectTabStops(parent, stops);
    return FocusFirst(stops);
}

void FocusControlSafe(QWidget *control)
{
    if (IsControlShowing(control))
        control->setFocus();
}

bool HasFocusWithin(const QWidget *control)
{
    const QWidget *focus = QApplication::focusWidget();
    return control && focus && (control == focus || control->isAncestorOf(focus));
}

void SetPlainHint(QWidget &control, const QString &text)
{
    control.setToolTip(text.isEmpty() ? text : Qt::convertFromPlainText(text));
}

QString GetFormTitle(const QWidget *form)
{
    if (!form)
        return {};
    const QString title = form->windowTitle();
    const qsizetype end = title.indexOf(" - "_L1);
    return end >= 0 && PathExists(title.mid(end + 3)) ? title.left(end) : title;
}

void CenterWindow(QWidget &window, const QRect &area)
{
    if (!window.isVisible() && !window.testAttribute(Qt::WA_Resized))
        window.adjustSize();
    const QScreen *screen = QGuiApplication::screenAt(area.center());
    const QRect limits = (screen ? screen : window.screen())->availableGeometry();
    QRect place = window.frameGeometry();
    place.moveCenter(area.center());
    place.moveRight(std::min(place.right(), limits.right()));
    place.moveBottom(std::min(place.bottom(), limits.bottom()));
    place.moveLeft(std::max(place.left(), limits.left()));
    place.moveTop(std::max(place.top(), limits.top()));
    window.move(place.topLeft());
}

void MoveWindowToMonitor(QWidget *window, int monitor)
{
    if (const QScreen *screen = QGuiApplication::screens().value(monitor))
        CenterWindow(*window, screen->availableGeometry());
}

void CenterOverActiveForm(QWidget *window)
{
    const QWidget *active = QApplication::activeWindow();
    CenterWindow(*window, active && active != window ? active->frameGeometry() : window->screen()->availableGeometry());
}

void ArrangeGroupBoxesInOrder(const QList<QGroupBox *> &boxes)
{
    if (boxes.isEmpty())
        return;
    const QWidget *parent = boxes.first()->parentWidget();
    auto *layout = parent ? qobject_cast<QBoxLayout *>(parent->layout()) : nullptr;
    if (!layout)
        return;
    QList<QGroupBox *> shown;
    std::vector<int> places;
    for (QGroupBox *box : boxes) {
        if (!box->isHidden() && layout->indexOf(box) >= 0) {
            shown << box;
            places.push_back(layout->indexOf(box));
        }
    }
    std::sort(places.begin(), places.end());
    for (size_t i = 0; i < places.size(); ++i) {
        layout->removeWidget(shown.at(i));
        layout->insertWidget(places.at(i), shown.at(i));
    }
}

int TextWidth(const QWidget &control, int characters)
{
    return control.fontMetrics().averageCharWidth() * characters;
}

QString GetUIFontName()
{
    return QApplication::font().family();
}

namespace
{
// Asks for the room that its content needs; Qt's own never asks for more than 24 lines.
class ContentArea : public QScrollArea
{
public:
    QSize sizeHint() const override { return widget()->sizeHint() + QSize(verticalScrollBar()->sizeHint().width(), 0); }
};
} // namespace

QWidget *ScrollWhereTooSmall(QWidget *content)
{
    auto *area = new ContentArea;
    area->setWidget(content);
    area->setWidgetResizable(true);
    area->setFrameShape(QFrame::NoFrame);
    area->setFocusPolicy(Qt::NoFocus); // that is for its controls
    // The pages of tabs have a colour of their own.
    for (QWidget *background : {area->viewport(), content})
        background->setAutoFillBackground(false);
    return area;
}
