#pragma once

#include "search/fulltext_index.h"

class QProcess;

// Writes a full-text index in a Java process of its own, which ends with this program. It takes documents without an
// answer: whether it could add them, WriteClose tells.
class TCVLuceneExtWorker : public TCVLuceneBase
{
public:
    explicit TCVLuceneExtWorker(const QString &folder, const QString &password = {});
    ~TCVLuceneExtWorker() override;

    bool IsWriting() const override;

private:
    int OpenWriter(bool create) override;
    int CloseWriter() override;
    void CancelWriter() override;
    bool AddText(const QString &key, const QString &content, qint64 modified, const QString &source) override;

    bool IsRunning() const;
    bool Send(const QStringList &fields);
    int EndProcess();

    const std::unique_ptr<QProcess> m_process;
};

// In this process or, where the catalogue wants that, in another one.
std::unique_ptr<TCVLuceneBase> NewFulltextWriter(bool ownProcess, const QString &folder, const QString &password);
