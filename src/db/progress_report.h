#pragma once

#include <QElapsedTimer>
#include <QString>

#include <functional>

// Called with how far a run is; maxPosition -1: unknown. Setting cancel stops the run.
using RunProgress = std::function<void(bool &cancel, int position, int maxPosition, const QString &text)>;

// Calls the progress only as often as a person can follow.
class ProgressReport
{
public:
    ProgressReport(const RunProgress &progress, int intervalMs) : m_progress(progress), m_intervalMs(intervalMs)
    {
        m_timer.start();
    }

    template <typename MakeText>
    void Step(int position, int maxPosition, MakeText makeText)
    {
        if (m_progress && m_timer.hasExpired(m_intervalMs))
            Report(position, maxPosition, makeText());
    }
    void Report(int position, int maxPosition, const QString &text)
    {
        if (m_progress)
            m_progress(m_cancelled, position, maxPosition, text);
        m_timer.restart();
    }
    bool Cancelled() const { return m_cancelled; }

private:
    const RunProgress &m_progress;
    const int m_intervalMs;
    QElapsedTimer m_timer;
    bool m_cancelled = false;
};
