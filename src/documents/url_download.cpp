/*
 * Streams a URL into the file that ReplaceAtomically offers; an exception from there ends up as
 * text in the messages and turns the result into false.
 */
#include "documents/url_download.h"

#include "base/shared_file.h"

bool TCVDownloadUrl::Download(const QString &url, const QString &fileName)
{
    try {
        ReplaceAtomically(fileName, [&](QIODevice &file) { m_transfer.Get(url, file); });
        return true;
    } catch (const std::exception &e) {
        if (m_transfer.GetStatus() != 0 && m_transfer.GetStatus() != 200)
            m_messages << u"StatusCode: %1, Message: %2"_s.arg(m_transfer.GetStatus()).arg(m_transfer.GetStatusText());
        m_messages << GetExceptionTextW(e);
        return false;
    }
}
