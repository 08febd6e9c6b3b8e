#pragma once

#include "base/exceptions_streams.h"

#include <QIODevice>

// Fetches files over HTTP and HTTPS. Windows stay alive meanwhile; for input they wait. Certificates are checked.
class FileTransfer
{
public:
    int TimeoutSeconds = 10;      // without any data
    bool AbsoluteTimeout = false; // the same limit is for the whole transfer
    // A total of 0 is not known. False ends the transfer, which then raises.
    std::function<bool(qint64 done, qint64 total)> OnProgress;

    // Follows redirections. Raises CVException for every answer but the whole file; the target then holds any part of
    // it, but never the page with which a server says that it has none.
    void Get(const QString &url, QIODevice &target);

    // Of the last answer, such as 404 and "Not Found"; 0 without one.
    int GetStatus() const { return m_status; }
    const QString &GetStatusText() const { return m_statusText; }

private:
    int m_status = 0;
    QString m_statusText;
};
