#include "host/host_application.h"

#include "base/logs.h"
#include "ui/program_colors.h"

bool HostApplication::notify(QObject *receiver, QEvent *event)
{
    bool result = false;
    ShowingErrors([&] { result = QApplication::notify(receiver, event); });
    return result;
}

bool HostApplication::event(QEvent *event)
{
    const bool result = QApplication::event(event);
    if (event->type() == QEvent::ApplicationPaletteChange)
        FollowPaletteChange();
    return result;
}

void ShowingErrors(const std::function<void()> &call)
{
    try {
        call();
    } catch (const std::exception &e) {
        ReportUnhandled(e);
    }
}
