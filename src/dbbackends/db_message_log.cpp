/*
 * Logs messages in one list for the process; a text is compared with the last entry alone, so A,
 * B, A gives three entries.
 */
#include "dbbackends/db_message_log.h"

static QList<DbMessage> messages;

void LogDbMessage(const QString &text, qint64 durationMs, const QString &result)
{
    if (!messages.isEmpty() && messages.constLast().text == text)
        return;
    if (messages.size() == 100)
        messages.removeFirst();
    messages.append({text, durationMs, result});
}

const QList<DbMessage> &GetDbMessages()
{
    return messages;
}

QString GetLastDbMessage()
{
    return messages.isEmpty() ? QString() : messages.constLast().text;
}
