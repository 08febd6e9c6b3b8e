#include "host/catalogue.h"
#include "host/run_program.h"

#include "base/file_system.h"
#include "support/catalogue/test_catalogue.h"

#include <QTemporaryDir>

TEST(Catalogue, IsMadeAtTheFirstStartAndAnewWhenItIsDamaged)
{
    const QTemporaryDir data;
    const QString countParts = u"sql select count(*) as PARTS from MAT\n"_s;
    const QString change = u"config VIEWER\\Kennung OWN\n"_s;
    const ProgramRun first = RunProgram({}, countParts + change, data.path());
    EXPECT_EQ(first.exitCode, 0);
    const QString parts = first.output.section(u'\n', 1, 1);
    EXPECT_GT(parts.toInt(), 50) << qPrintable(first.output);

    // Later starts open it as the user has left it.
    EXPECT_EQ(RunProgram({}, u"config VIEWER\\Kennung"_s, data.path()).output, u"OWN\nok\n"_s);

    QFile database(data.filePath(u"cataloghost/sample/Data/TSData.mv.db"_s));
    ASSERT_TRUE(database.open(QIODevice::WriteOnly | QIODevice::Truncate));
    database.write("damaged");
    database.close();
    const ProgramRun damaged = RunProgram({}, u"click btnYes\n"_s + countParts, data.path());
    EXPECT_EQ(damaged.output, u"ok\nPARTS\n"_s + parts + u"\nok\n"_s);
}

TEST(Catalogue, StaysOpenWhenAnotherFileIsNone)
{
    SampleCatalogue sample;
    sample.database.SetConnected(false);
    const QString projectFile = sample.folder.Path(u"catalogue.cvk"_s);
    WriteStringToFile(sample.folder.Path(u"other.cvk"_s), "damaged");

    Catalogue catalogue(false);
    catalogue.Open(projectFile);
    for (const QString &other : {u"missing.cvk"_s, u"other.cvk"_s}) {
        EXPECT_THROW(catalogue.Open(sample.folder.Path(other)), CVException);
        EXPECT_EQ(catalogue.Config().GetMainConfigFile(), projectFile);
        EXPECT_EQ(catalogue.Database().GetTableRecordCount(u"U_SERNO"_s), 6);
    }
}
