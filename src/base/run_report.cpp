/*
 * Passes the state of a long run to whoever displays it, and makes texts for that. Step, like the
 * inline Position and Cancelled, ends in Show, which calls the virtual ShowPosition and then
 * restarts the timer that spaces out further displays. KeptMessages passes positions on through
 * ShowIn but holds messages back until Take.
 */
#include "base/run_report.h"

#include "base/number_date_text.h"
#include "base/translation.h"

#include <QLocale>

RunReport &RunReport::None()
{
    thread_local RunReport none;
    return none;
}

void RunReport::Step(const QString &text, qint64 max)
{
    if (!text.isEmpty())
        m_text = text;
    m_position = 0;
    m_max = max;
    // Skips IsDue, so a new part appears even within 100 ms of the last display.
    Show();
}

void RunReport::Show()
{
    ShowPosition(m_text, m_position, m_max);
    m_shown.start(); // showing takes time as well
}

void RunReport::ShowMessage(const QString &text, TMessageLogType type, bool)
{
    if (type == mlError)
        qCritical("%s", qUtf8Printable(text));
    else if (type == mlWarning)
        qWarning("%s", qUtf8Printable(text));
}

void RunReport::Restart()
{
    m_text.clear();
    m_position = 0;
    m_max = 0;
    // An invalid timer makes IsDue true, so the next Position or Cancelled shows at once.
    m_shown.invalidate();
    m_cancelled = false;
}

void RunReport::ShowIn(RunReport &other)
{
    other.m_text = m_text;
    other.m_position = m_position;
    other.m_max = m_max;
    other.Show();
    // Read after Show, because the display may cancel during it; an earlier cancel is kept.
    m_cancelled = m_cancelled || other.m_cancelled;
}

void WarnOfNames(RunReport &report, const QString &text, const QStringList &names)
{
    constexpr qsizetype mostNames = 20;
    QString named = names.mid(0, mostNames).join(", "_L1);
    if (names.size() > mostNames)
        named += u' ' + WideFormatText(TranslateText(u"!!... und %s weitere"_s), {CountText(names.size() - mostNames)});
    if (!names.isEmpty())
        report.Message(text + u' ' + named, mlWarning);
}

QStringList KeptMessages::Take()
{
    if (m_others > 0)
        m_messages << WideFormatText(TranslateText(u"!!... und %s weitere"_s), {CountText(m_others)});
    m_others = 0;
    return std::exchange(m_messages, {});
}

void KeptMessages::ShowMessage(const QString &text, TMessageLogType type, bool)
{
    constexpr qsizetype mostMessages = 1000;
    if (m_onlyProblems && type != mlWarning && type != mlError)
        return;
    // Of 1005 messages, 1000 are kept and m_others becomes 5, which Take turns into one last line.
    if (m_messages.size() < mostMessages)
        m_messages << text;
    else
        ++m_others;
}

QString CountText(qint64 count)
{
    return IntToTextGrouped(count).replace(u'.', QLocale(GetTranslationLanguage()).groupSeparator());
}

QString RowsDoneText(qint64 rows)
{
    return CountText(rows) + u' ' + TranslateWideText(u"!!Datensätze wurden verarbeitet"_s);
}

QString TCVSpeedCounter::GetRateText()
{
    constexpr int windowMs = 10'000;
    constexpr int windowRows = 100;
    if (!m_window.isValid())
        m_window.start();
    // With fewer than 100 new rows the window grows and the last rate stays. 500 rows in 12,000 ms
    // give 2500 a minute, and restart begins the next window.
    if (m_window.hasExpired(windowMs) && m_count - m_windowCount >= windowRows) {
        m_rate = double(m_count - m_windowCount) * 60'000 / double(m_window.restart());
        m_windowCount = m_count;
    }
    return m_rate < 0 ? QString() : WideFormatText(u" (%.1f/min)"_s, {m_rate});
}

QString TCVSpeedCounter::GetText(const QString &context)
{
    const QString text = RowsDoneText(m_count) + GetRateText();
    return context.isEmpty() ? text : text + " ("_L1 + context + u')';
}
