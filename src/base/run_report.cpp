#include "base/run_report.h"

#include "base/number_date_text.h"
#include "base/translation.h"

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
    Show();
}

void RunReport::Show()
{
    ShowPosition(m_text, m_position, m_max);
    m_shown.start(); // showing takes time as well
}

void RunReport::ShowMessage(const QString &text, TMessageLogType type, bool)
{
    if (type == mlWarning || type == mlError)
        qWarning("%s", qUtf8Printable(text));
}

void RunReport::Restart()
{
    m_text.clear();
    m_position = 0;
    m_max = 0;
    m_shown.invalidate();
    m_cancelled = false;
}

QString RowsDoneText(qint64 rows)
{
    return IntToTextGrouped(rows) + u' ' + TranslateWideText(u"!!Datensätze wurden verarbeitet"_s);
}
