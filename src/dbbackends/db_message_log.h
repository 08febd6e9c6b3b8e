#pragma once

#include "db/model/sql_select.h"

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

// Whether the row can meet the condition of the select. names are those of the row's columns, for a select of all
// fields; otherwise the select names them.
bool RowMatchesSelectCondition(const TSqlSelect &select, const QStringList &names, const QStringList &values);

// Whom the login dialog offers first. Only the name is remembered.
QString ReadLastLoginName();
void WriteLastLoginName(const QString &user);
