#pragma once

#include "media/copy/copy_worker.h"

// The customer's worker takes the structure's node for the documentation along, whatever is selected, and notes its
// runs in the log of the command line, where one is set.
class TBrannokCopyDBWorker : public TVakCopyDBWorker
{
public:
    // The name stands in the log, such as "ExportCD".
    TBrannokCopyDBWorker(const QString &runName, const CopySettings &settings, const CopySelection &selection,
                         RunReport &report);
    ~TBrannokCopyDBWorker() override;

protected:
    void AfterCopy() override;

private:
    void ReportMissing();
    void AppendCmdLineLog(const QString &line);

    const QString m_runName;
    QString m_logFile; // empty: none
    const bool m_isUnicodeLog;
};
