#pragma once

#include "base/exceptions_streams.h"

// A file that is written step by step, and what there is to say about it.
class TFileExporter
{
public:
    virtual ~TFileExporter() = default;

    const QString &GetFileName() const { return m_fileName; }
    void SetFileName(const QString &fileName) { m_fileName = fileName; }
    // Each text once.
    const QStringList &GetMessages() const { return m_messages; }
    virtual void AddMessage(const QString &text)
    {
        if (!m_messages.contains(text))
            m_messages.append(text);
    }
    virtual void Close() = 0;

private:
    QString m_fileName;
    QStringList m_messages;
};
