#pragma once

#include <QStringList>

// The last 100 selects that were given as SQL, in this process: text, milliseconds and whether a row was found. A
// select that is run again and again is logged once.
struct DbMessage {
    QString text;
    qint64 durationMs;
    QString result; // "1", "0", or empty after a failure
};
void LogDbMessage(const QString &text, qint64 durationMs, const QString &result);
inline void LogDbQuery(const QString &text, qint64 durationMs, bool found)
{
    LogDbMessage(text, durationMs, found ? u"1"_s : u"0"_s);
}
const QList<DbMessage> &GetDbMessages();
QString GetLastDbMessage(); // empty when there is none
