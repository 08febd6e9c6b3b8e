#pragma once

#include <QObject>

#include <functional>

// Work on the user-interface thread beside the events: idle work in slices, calls from worker threads, and waits that
// keep the windows alive.
namespace AppLoop
{
// Called whenever the event queue has run empty. It does one slice of at most about 100 ms and returns whether more is
// left; then it is called again soon. It ends with its context. An exception is shown once and ends the handler.
void AddIdleHandler(QObject *context, std::function<bool()> slice);
// Lets idle handlers run again that had nothing left to do; from any thread.
void WakeIdle();

// Queues a call for the user-interface thread; from any thread. It is dropped when the context is gone by then. An
// exception is shown.
void Post(QObject *context, std::function<void()> call);

// Handles what is waiting in the event queue; idle work rests. During a long run pass the run's own dialog: then only
// it and what belongs to it take input. Without a dialog all input waits until the run is over. A question that comes
// up meanwhile can always be answered. Does nothing in other threads.
void ProcessMessages(QObject *dialog = nullptr);

// Serves events as above until the condition holds; false when the limit has passed first.
bool WaitUntil(const std::function<bool()> &condition, int limitMs, QObject *dialog = nullptr);
} // namespace AppLoop
