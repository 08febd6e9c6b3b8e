#include "host/host_application.h"

#include "base/translation.h"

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
        ShowError(GetExceptionTextW(e));
    }
}

void ShowError(const QString &message)
{
    QMessageBox box(QMessageBox::Critical, TranslateText(u"!!Fehler"_s), message, QMessageBox::Ok,
                    QApplication::activeWindow());
    box.setTextFormat(Qt::PlainText);
    box.exec();
}
