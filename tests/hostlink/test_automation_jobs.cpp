#include "hostlink/automation_jobs.h"

// As everywhere on a command line; only the texts that name files change.
TEST(AutomationJobs, NameFilesFromTheCurrentFolder)
{
    const QString here = QDir::currentPath();
    const struct {
        QByteArray job;
        QStringList texts;
        QStringList expanded;
    } cases[] = {
        {"ExportCDByStruct",
         {u"medium"_s, u"HL.20"_s, {}, u"1"_s, u"KAT"_s, u"../log"_s},
         {here + u"/medium"_s, u"HL.20"_s, {}, u"1"_s, u"KAT"_s, QFileInfo(here).path() + u"/log"_s}},
        {"ImportDocumentation", {u"<a.xls|/b.csv>"_s, {}}, {u'<' + here + u"/a.xls|/b.csv>"_s, {}}},
        {"CreateUpdate",
         {u"C:\\m\\Vak.cvk"_s, {}, {}, u"%UPDATES%/new"_s},
         {u"C:\\m\\Vak.cvk"_s, {}, {}, u"%UPDATES%/new"_s}},
    };
    for (const auto &[job, texts, expanded] : cases)
        EXPECT_EQ(ExpandFileNames(*FindAutomationJob(job), texts), expanded);
}
