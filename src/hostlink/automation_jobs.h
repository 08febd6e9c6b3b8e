#pragma once

// The long jobs that the authoring program can do by itself, for a batch: the host hands over a name and six texts.

enum class JobKind { ImportProducts, ImportDocumentation, MakeStructure, MakeMedium, MakeUpdate, UpdateReference };

struct AutomationJob {
    JobKind kind;
    const char *name;
    const char *texts; // what each one means, in their order
    const char *purpose;
    int logFile;           // its place among the texts, from 0
    const char *fileNames; // "1" at the place of each text that names files or a folder
};

std::span<const AutomationJob> AutomationJobs();
// Null when there is none of that name.
const AutomationJob *FindAutomationJob(const QByteArray &name);
// A job for each line, and how the texts are written.
QString DescribeAutomationJobs();

// The texts with whole file names. Who calls a job names files as everywhere, from the current folder.
QStringList ExpandFileNames(const AutomationJob &job, QStringList texts);

// The log that a job's texts name. That of an earlier run goes at once: whatever happens, it tells of this one.
class JobLog
{
public:
    JobLog(const AutomationJob &job, const QStringList &texts);

    // Each job writes its log by itself. Behind it come the messages that it could only show to people, also why it did
    // not even start.
    void Complete(QStringList messages) const;

private:
    const QString m_fileName; // empty: none is wanted
};
