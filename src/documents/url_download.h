#pragma once

#include "base/file_transfer.h"

// Fetches a document from the web into a file and collects what went wrong, for whoever reports on a whole run.
class TCVDownloadUrl
{
public:
    void SetTimeout(int seconds) { m_transfer.TimeoutSeconds = seconds; }
    void SetAbsoluteTimeout(bool on) { m_transfer.AbsoluteTimeout = on; }

    // The file is there, whole, only when the result is true; an older one of that name stays until then.
    bool Download(const QString &url, const QString &fileName);
    // Of all downloads so far.
    const QStringList &Messages() const { return m_messages; }

private:
    FileTransfer m_transfer;
    QStringList m_messages;
};
