#pragma once

#include "base/exceptions_streams.h"
#include "base/run_report.h"

#include <QIODevice>

// Fetches files over HTTP and HTTPS. Windows stay alive meanwhile; for input they wait. Certificates are checked.
class FileTransfer
{
public:
    int TimeoutSeconds = 10;      // without any data
    bool AbsoluteTimeout = false; // the same limit is for the whole transfer

    // Follows redirections. Raises CVException for every answer but the whole file, and when the report is cancelled;
    // the target then holds any part of it, but never the page with which a server says that it has none. The report
    // gets positions in bytes.
    void Get(const QString &url, QIODevice &target, RunReport &report = RunReport::None());

    // Of the last answer, such as 404 and "Not Found"; 0 without one.
    int GetStatus() const { return m_status; }
    const QString &GetStatusText() const { return m_statusText; }

private:
    int m_status = 0;
    QString m_statusText;
};
