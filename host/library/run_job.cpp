/*
 * Checks a job and runs it through the library's RunCommand procedure. The procedure, the name and
 * the number of texts are tested before anything starts.
 */
#include "host/library/run_job.h"

#include "host/library/plugin_library.h"

#include "base/exceptions.h"
#include "base/unattended_run.h"
#include "hostlink/automation_jobs.h"

const AutomationJob &RequireJob(const QString &name)
{
    if (const AutomationJob *job = FindAutomationJob(name.toUtf8()))
        return *job;
    throw CVException(u"there is no job %1, but these:\n%2"_s.arg(name, DescribeAutomationJobs()));
}

void RunJob(const PluginLibrary &library, const QStringList &job)
{
    constexpr int textCount = 6;
    auto *run = library.Find(HostCallback::RunCommand);
    if (!run)
        throw CVException(u"only the authoring program has jobs"_s);
    RequireJob(job.value(0));
    // The name counts too: seven entries pass, eight do not.
    if (job.size() > 1 + textCount)
        throw CVException(u"a job takes no more than %1 texts"_s.arg(textCount));
    const UnattendedRun unattended;
    // Past the end value() gives an empty text, so a job with two texts passes four empty ones.
    const auto text = [&job](int number) { return job.value(number).toStdU16String(); };
    if (!run(job.value(0).toUtf8().constData(), text(1).c_str(), text(2).c_str(), text(3).c_str(), text(4).c_str(),
             text(5).c_str(), text(6).c_str(), 0, 0, 0, 0))
        throw CVException(u"the job %1 failed"_s.arg(job.value(0)));
}
