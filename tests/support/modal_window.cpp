/*
 * Queues an action that runs once the event loop of a modal dialog turns, so the call must come
 * before the one that opens the dialog. A dialog left open is reported and closed, or the test
 * would hang in it.
 */
#include "support/modal_window.h"

#include <QtTest/QTest>
#include <gtest/gtest.h>

void WhenModal(const std::function<void(QDialog &window)> &act)
{
    QTimer::singleShot(0, [act] {
        const QPointer<QDialog> window = qobject_cast<QDialog *>(QApplication::activeModalWidget());
        if (!window) {
            ADD_FAILURE() << "No modal window is open";
            return;
        }
        EXPECT_TRUE(QTest::qWaitForWindowActive(window.get()));
        act(*window);
        // The action may have deleted the dialog; the QPointer is null then.
        if (window && window->isVisible()) {
            ADD_FAILURE() << "The window is still open: " << qPrintable(window->windowTitle());
            window->done(0);
        }
    });
}

void PressWhenModal(Qt::Key key, Qt::KeyboardModifiers modifiers)
{
    WhenModal([=](QDialog &window) {
        QWidget *focus = QApplication::focusWidget();
        QTest::keyClick(focus ? focus : &window, key, modifiers);
    });
}
