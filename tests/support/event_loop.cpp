/*
 * Runs an event loop that tests the condition every 2 ms; the final call decides the result.
 */
#include "support/event_loop.h"

bool WaitUntil(const std::function<bool()> &condition)
{
    QEventLoop loop;
    QTimer check;
    const QDeadlineTimer limit(5000);
    QObject::connect(&check, &QTimer::timeout, [&] {
        if (condition() || limit.hasExpired())
            loop.quit();
    });
    check.start(2);
    loop.exec();
    return condition();
}
