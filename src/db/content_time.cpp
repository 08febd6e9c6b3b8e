/*
 * Turns times into UTC texts that sort in the order of time, and hands out new ones that grow even
 * when a clock lags.
 */
#include "db/content_time.h"

#include "db/db_base.h"

namespace
{
const QString format = u"yyyyMMdd'T'HHmmsszzz"_s;
const QString lastTimeKey = u"ContentTime"_s;
} // namespace

QString ContentTime::Of(const QDateTime &time)
{
    return time.toUTC().toString(format);
}

QDateTime ContentTime::ToTime(const QString &text)
{
    QDateTime time = QDateTime::fromString(text, format);
    // The text carries no zone: this keeps the clock reading and declares it UTC, where a
    // conversion would shift it.
    time.setTimeSpec(Qt::UTC);
    return time;
}

QString ContentTime::Next(TVakDbsBase &database, const QString &known)
{
    const QDateTime last = ToTime(std::max(database.ReadKeyValue(lastTimeKey), known));
    // With 10:00:00.000 noted and a clock at 09:58, the result is 10:00:00.001.
    const QString time = Of(std::max(QDateTime::currentDateTimeUtc(), last.addMSecs(1)));
    try {
        database.WriteKeyValue(lastTimeKey, time);
    } catch (const std::exception &e) { // whoever may only read can make media all the same
        qWarning("The time of this content is not noted: %s", qUtf8Printable(GetExceptionTextW(e)));
    }
    return time;
}
