#include "host/host_application.h"

#include "base/user_interaction.h"

bool HostApplication::notify(QObject *receiver, QEvent *event)
{
    bool result = false;
    ShowingErrors([&] { result = QApplication::notify(receiver, event); });
    return result;
}

void ShowingErrors(const std::function<void()> &call)
{
    try {
        call();
    } catch (const std::exception &e) {
        ShowExceptionMessage(e);
    }
}
