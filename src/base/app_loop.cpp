#include "base/app_loop.h"

#include "base/logs.h"

#include <QAbstractEventDispatcher>

namespace
{
// Runs the idle handlers in the zero timer that follows a batch of events. The host and the library each have one.
class IdleWork : public QObject
{
public:
    explicit IdleWork(QObject *parent) : QObject(parent)
    {
        setObjectName(u"IdleWork"_s);
        // Only a loop that is about to wait has run out of events. ProcessMessages never waits, so idle work rests in
        // it.
        const QAbstractEventDispatcher *dispatcher = QAbstractEventDispatcher::instance();
        connect(dispatcher, &QAbstractEventDispatcher::awake, this, [this] { m_waiting = false; });
        connect(dispatcher, &QAbstractEventDispatcher::aboutToBlock, this, [this] {
            m_waiting = true;
            if (std::exchange(m_eventsSeen, false))
                m_timer.start(0, this);
        });
        QCoreApplication::instance()->installEventFilter(this);
    }

    void Add(QObject *context, std::function<bool()> slice)
    {
        m_handlers.push_back(std::make_shared<Handler>(context, std::move(slice)));
        m_eventsSeen = true;
    }

protected:
    bool eventFilter(QObject *watched, QEvent *event) override
    {
        // The timers of idle work itself must not count, or host and library would keep each other busy for ever.
        if (event->type() != QEvent::Timer || watched->objectName() != objectName())
            m_eventsSeen = true;
        return false;
    }

    void timerEvent(QTimerEvent *) override
    {
        m_timer.stop();
        if (!m_waiting) {
            m_eventsSeen = true;
            return;
        }
        bool more = false;
        const auto handlers = m_handlers; // a slice may open a dialog, in whose loop others are added and run
        for (const std::shared_ptr<Handler> &handler : handlers) {
            if (handler->context && !handler->running)
                more |= RunSlice(*handler);
        }
        std::erase_if(m_handlers, [](const auto &handler) { return !handler->context; });
        if (more)
            m_timer.start(0, this);
    }

private:
    struct Handler {
        Handler(QObject *context, std::function<bool()> slice) : context(context), slice(std::move(slice)) {}
        QPointer<QObject> context;
        std::function<bool()> slice;
        bool running = false;
    };

    static bool RunSlice(Handler &handler)
    {
        handler.running = true;
        const auto done = qScopeGuard([&] { handler.running = false; });
        try {
            return handler.slice();
        } catch (const std::exception &e) {
            handler.context.clear();
            ReportUnhandled(e);
            return false;
        }
    }

    std::vector<std::shared_ptr<Handler>> m_handlers;
    QBasicTimer m_timer;
    bool m_eventsSeen = true;
    bool m_waiting = false;
};

// While it lives, input for anything but one dialog and what belongs to it is dropped, as a modal dialog does it.
class DialogInput : public QObject
{
public:
    explicit DialogInput(QObject *dialog) : m_dialog(dialog), m_outer(std::exchange(innermost, this))
    {
        QCoreApplication::instance()->installEventFilter(this);
    }
    ~DialogInput() override { innermost = m_outer; }

protected:
    bool eventFilter(QObject *watched, QEvent *event) override
    {
        // A question that appears meanwhile runs a loop of its own and needs an answer.
        if (innermost != this || thread()->loopLevel() != m_loopLevel || !IsInput(watched, *event))
            return false;
        for (const QObject *object = watched; object; object = object->parent()) {
            if (object == m_dialog)
                return false;
        }
        event->ignore();
        return true;
    }

private:
    static bool IsInput(const QObject *watched, const QEvent &event)
    {
        switch (event.type()) {
        case QEvent::Shortcut:
            return true;
        case QEvent::KeyPress:
        case QEvent::KeyRelease:
        case QEvent::ShortcutOverride:
        case QEvent::InputMethod:
        case QEvent::MouseButtonPress:
        case QEvent::MouseButtonRelease:
        case QEvent::MouseButtonDblClick:
        case QEvent::MouseMove:
        case QEvent::Wheel:
        case QEvent::ContextMenu:
        case QEvent::TouchBegin:
        case QEvent::TabletPress:
        case QEvent::DragEnter:
        case QEvent::Drop:
            // Windows pass their events on to the widgets in them; those tell whom they belong to.
            return event.spontaneous() && watched->isWidgetType();
        case QEvent::Close: // a widget cannot tell who closes its window
            return watched->isWidgetType();
        default:
            return false;
        }
    }

    static inline DialogInput *innermost = nullptr;
    const QPointer<QObject> m_dialog;
    DialogInput *const m_outer;
    const int m_loopLevel = thread()->loopLevel();
};
} // namespace

static IdleWork &Idle()
{
    static QPointer<IdleWork> idle;
    if (!idle)
        idle = new IdleWork(QCoreApplication::instance());
    return *idle;
}

void AppLoop::AddIdleHandler(QObject *context, std::function<bool()> slice)
{
    Idle().Add(context, std::move(slice));
}

void AppLoop::WakeIdle()
{
    // Any event does, because idle work follows each.
    Post(QCoreApplication::instance(), [] {});
}

void AppLoop::Post(QObject *context, std::function<void()> call)
{
    const auto guarded = [call = std::move(call)] {
        try {
            call();
        } catch (const std::exception &e) {
            ReportUnhandled(e);
        }
    };
    QMetaObject::invokeMethod(context, guarded, Qt::QueuedConnection);
}

void AppLoop::ProcessMessages(QObject *dialog)
{
    const QCoreApplication *application = QCoreApplication::instance();
    if (!application || QThread::currentThread() != application->thread())
        return; // the windows are not this thread's
    std::optional<DialogInput> onlyDialog;
    if (dialog) {
        onlyDialog.emplace(dialog);
        // Input that was left out before stays in Qt's queue for X11 until something else happens there.
        QAbstractEventDispatcher::instance()->wakeUp();
    }
    // What is typed and clicked waits until the run is over, unless there is a dialog for it.
    const QEventLoop::ProcessEventsFlags flags = dialog ? QEventLoop::AllEvents : QEventLoop::ExcludeUserInputEvents;
    // Events lead to others, and some timers never rest, so there is an end to it.
    constexpr int maxRounds = 10;
    for (int round = 0; round < maxRounds && QAbstractEventDispatcher::instance()->processEvents(flags); ++round) {
    }
}

bool AppLoop::WaitUntil(const std::function<bool()> &condition, int limitMs, QObject *dialog)
{
    const QDeadlineTimer limit(limitMs);
    while (!condition()) {
        if (limit.hasExpired())
            return false;
        ProcessMessages(dialog);
        QThread::msleep(2);
    }
    return true;
}
