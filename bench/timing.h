/*
 * Measures the elapsed time of one call to work, in seconds.
 */
#pragma once

#include <QElapsedTimer>

template <typename Work>
double Seconds(Work work)
{
    QElapsedTimer timer;
    timer.start();
    work();
    return timer.nsecsElapsed() / 1e9;
}
