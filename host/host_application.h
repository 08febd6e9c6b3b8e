#pragma once

#include <QApplication>

// The application of the host. Nothing that its windows or the library's commands throw ends the program: it is shown.
class HostApplication : public QApplication
{
public:
    using QApplication::QApplication;

    bool notify(QObject *receiver, QEvent *event) override;

protected:
    bool event(QEvent *event) override;
};

// Calls and shows an exception; for calls that do not come from an event.
void ShowingErrors(const std::function<void()> &call);
