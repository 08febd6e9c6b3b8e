#pragma once

#include <QElapsedTimer>
#include <QString>

#include <concepts>

// The numbers stand in stored settings and are known to callers outside.
enum TMessageLogType : quint8 { mlNormal = 0, mlWarning = 1, mlError = 2, mlInfo = 3 };

// What a long run tells while it works, and whether it shall go on. A run takes one by reference and need not know who
// is behind it: a window (UserInteraction::StartProgress, WizardForm), a log file (LogReport) or a test. This class
// itself is for runs that nobody watches: warnings and errors go to standard error.
//
//     report.Step(TranslateWideText(u"!!Dokumente werden kopiert"_s), count);
//     for (int i = 0; i < count && !report.Cancelled(); ++i) {
//         ...
//         report.Position(i + 1);
//     }
//
// All texts are translated. Position and Cancelled are cheap enough for every row: people see them, and are asked, only
// as often as they can follow. A run belongs to one thread, and a window's to that of the user interface.
class RunReport
{
public:
    RunReport() = default;
    virtual ~RunReport() = default;
    Q_DISABLE_COPY(RunReport)

    // For callers that have no report. Each thread has its own.
    static RunReport &None();

    // Begins a part of the run, which is shown at once. The positions that follow go from 0 to max; 0: nobody knows how
    // many. An empty text leaves the one that is there.
    void Step(const QString &text, qint64 max = 0);
    void Position(qint64 position)
    {
        if (IsDue(position))
            Show();
    }
    // Shows another text with the position. It is made only when it is needed.
    void Position(qint64 position, std::invocable auto makeText)
    {
        if (!IsDue(position))
            return;
        m_text = makeText();
        Show();
    }
    // A line for the log of the run, never left out. A highlighted one stands out there, with its time.
    void Message(const QString &text, TMessageLogType type = mlNormal, bool highlight = false)
    {
        ShowMessage(text, type, highlight);
    }
    // Once true it stays so: the run ends as soon as what it has written is sound.
    bool Cancelled()
    {
        if (IsDue(m_position))
            Show();
        return m_cancelled;
    }

protected:
    // Shows how far the run is and serves the window it is shown in, so that the user can call Cancel.
    virtual void ShowPosition(const QString &text, qint64 position, qint64 max) {}
    virtual void ShowMessage(const QString &text, TMessageLogType type, bool highlight);
    void Cancel() { m_cancelled = true; }
    bool WasCancelled() const { return m_cancelled; }
    // For a window that is used for another run.
    void Restart();
    // For a report that stands before another one, which it shows what it was told. It is cancelled together with it.
    void ShowIn(RunReport &other);

private:
    bool IsDue(qint64 position)
    {
        constexpr int intervalMs = 100;
        const bool isEnd = position == m_max && m_position != m_max;
        m_position = position;
        return isEnd || !m_shown.isValid() || m_shown.hasExpired(intervalMs);
    }
    void Show();

    QString m_text;
    qint64 m_position = 0;
    qint64 m_max = 0;
    QElapsedTimer m_shown;
    bool m_cancelled = false;
};

// Stands before the report of a run and keeps its messages, or only warnings and errors, for the end.
class KeptMessages : public RunReport
{
public:
    explicit KeptMessages(RunReport &shown, bool onlyProblems = false) : m_shown(shown), m_onlyProblems(onlyProblems) {}

    QStringList Take();

protected:
    void ShowPosition(const QString &, qint64, qint64) override { ShowIn(m_shown); }
    void ShowMessage(const QString &text, TMessageLogType type, bool) override;

private:
    RunReport &m_shown;
    const bool m_onlyProblems;
    QStringList m_messages;
    qint64 m_others = 0;
};

// A warning that ends with names, of many only with the first; nothing without any.
void WarnOfNames(RunReport &report, const QString &text, const QStringList &names);
// "1.234", with the separators of the program's language.
QString CountText(qint64 count);
// "1.234 Datensätze wurden verarbeitet", for the position of runs over rows.
QString RowsDoneText(qint64 rows);

// How many rows a run has done, and how many it does in a minute.
class TCVSpeedCounter
{
public:
    qint64 Count() const { return m_count; }
    void Increment() { ++m_count; }
    // The context, where there is one, stands behind it.
    QString GetText(const QString &context = {});
    // " (1234.5/min)"; empty until it is known.
    QString GetRateText();

private:
    qint64 m_count = 0;
    qint64 m_windowCount = 0; // when the window began
    double m_rate = -1;       // not known yet
    QElapsedTimer m_window;
};
