#pragma once

#include "base/run_report.h"

#include <QStringList>

#include <functional>

// Keeps what a run tells.
class TestReport : public RunReport
{
public:
    using RunReport::Cancel;

    // Called each time that people would see the run go on.
    std::function<void()> onShow = [] {};

    QStringList messages; // "[W] " and "[E] " stand before warnings and errors
    QString text;
    qint64 position = 0;
    qint64 max = 0;

protected:
    void ShowPosition(const QString &newText, qint64 newPosition, qint64 newMax) override
    {
        text = newText;
        position = newPosition;
        max = newMax;
        onShow();
    }
    void ShowMessage(const QString &message, TMessageLogType type, bool) override
    {
        messages << (type == mlError ? u"[E] "_s : type == mlWarning ? u"[W] "_s : QString()) + message;
    }
};
