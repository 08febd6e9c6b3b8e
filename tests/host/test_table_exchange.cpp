/*
 * Moves a catalogue through a folder of exported tables into a newly created one and checks what
 * arrives, what is reported and what stays untouched. The fixture shares two folders between its
 * steps: Export fills tables, and RunInNewCatalogue creates a catalogue in target and goes on with
 * the given script in the same run. Tests that need other input write or change files in tables
 * before they import.
 */
#include "host/run_program.h"

#include "support/catalogue/test_catalogue.h"
#include "support/small_disk.h"

namespace
{
struct TableExchange : testing::Test {
    // Of the sample catalogue, in which a setting was changed.
    void Export()
    {
        SampleCatalogue sample;
        // The program opens this same catalogue next, so the connection of the test is given up
        // first.
        sample.database.SetConnected(false);
        Answers({u"--authoring"_s, sample.folder.Native(u"catalogue.cvk"_s)},
                u"config VIEWER\\Kennung MOVED\nconfig INSTALL\\INSTDIR Moved\nexport-tables \"%1\"\n"_s.arg(tables));
    }
    QStringList RunInNewCatalogue(const QString &script)
    {
        return Answers({u"--authoring"_s}, u"new-catalogue \"%1\" New DE\n"_s.arg(target) + script);
    }

    // Has to stay the first member, because the two paths below are made from it and members are
    // initialised in the order of their declaration.
    StoredTempDir folder;
    const QString tables = folder.Native(u"tables"_s);
    const QString target = folder.Native(u"target"_s);
};
} // namespace

TEST_F(TableExchange, MovesSettingsAndDocumentsToo)
{
    Export();
    const QString import = u"import-tables \"%1\"\n"_s.arg(tables);
    // The first import answers MOVED, Moved and the 90 parts below their column heading. Then the
    // setting is changed to LATER, and a second import into the same catalogue must not set it
    // back to MOVED.
    EXPECT_EQ(RunInNewCatalogue(import +
                                u"config VIEWER\\Kennung\nconfig INSTALL\\INSTDIR\n"
                                "sql select count(*) from MAT\nconfig VIEWER\\Kennung LATER\n"_s +
                                import + u"config VIEWER\\Kennung\n"_s),
              (QStringList{u"MOVED"_s, u"Moved"_s, u"COUNT(*)"_s, u"90"_s, u"LATER"_s}));
    const QStringList documents = QDir(target + u"/documents"_s).entryList(QDir::Files);
    EXPECT_TRUE(documents.contains(u"ba-hoflader-de.html"_s) && documents.contains(u"hoflader.png"_s))
        << qPrintable(documents.join(u' '));

    // Where its users have their settings, when a former version has not exported that.
    const QString settings = u"tables/settings/settings.xml"_s;
    folder.Write(settings, folder.Read(settings).replace("<INSTDIR>sMoved</INSTDIR>", ""));
    // The catalogue is created anew with the name New. As the tables no longer have an INSTDIR,
    // that name has to remain its value.
    EXPECT_TRUE(QDir(target).removeRecursively());
    EXPECT_EQ(RunInNewCatalogue(import + u"config INSTALL\\INSTDIR\n"_s), QStringList(u"New"_s));
}

TEST_F(TableExchange, PagesOfOtherSystemsBringTheirPictures)
{
    folder.Write(u"tables/DOKU.XML"_s, "<CORVANE Version=\"1.1\"><File Name=\"DOKU1.XML\"/></CORVANE>");
    folder.Write(u"tables/DOKU1.XML"_s, "<CORVANE Version=\"1.1\"><Record D_SPRACH=\"DE\" D_NR=\"1\" "
                                        "D_FILE=\"manuals\\1.html\"/></CORVANE>");
    // The picture 1.png is named only in the stylesheet, so the import has to follow links from
    // page to stylesheet to picture. The link to DOKU1.XML leads out of the documents folder and
    // must not be copied; gone.png does not exist and must be named in the answer.
    folder.Write(
        u"tables/documents/manuals/1.html"_s,
        "<html><link rel=\"stylesheet\" href=\"../1.css\"><img src=\"../../DOKU1.XML\"><img src=\"gone.png\">");
    folder.Write(u"tables/documents/1.css"_s, "body { background: url(pictures/1.png) }");
    folder.Write(u"tables/documents/pictures/1.png"_s);
    const QString answer = RunInNewCatalogue(u"import-tables \"%1\"\n"_s.arg(tables)).join(u'\n');
    EXPECT_TRUE(QFile::exists(target + u"/documents/1.css"_s)) << qPrintable(answer);
    EXPECT_TRUE(QFile::exists(target + u"/documents/pictures/1.png"_s)) << qPrintable(answer);
    EXPECT_FALSE(QFile::exists(target + u"/DOKU1.XML"_s));
    EXPECT_TRUE(answer.contains(u"gone.png"_s)) << qPrintable(answer);

    // Somebody else's project file can name any folder.
    RunProgram({u"--authoring"_s, target + u"/catalogue.cvk"_s},
               u"config DATABASE\\Doku\\PDFPath ..\\.config\nimport-tables \"%1\"\n"_s.arg(tables));
    // Seen from target, ..\.config is a folder beside it, so it would appear here if the import
    // had used the setting.
    EXPECT_FALSE(QFile::exists(folder.Native(u".config"_s)));
}

TEST_F(TableExchange, TellsWhatDoesNotFit)
{
    Export();
    QByteArray parts = folder.Read(u"tables/MAT1.XML"_s);
    const QByteArray number(200, '1'); // both are cut to one
    // Both numbers have 201 characters and differ in the last one, so after the cut the second has
    // the key of the first.
    parts.replace("</CORVANE>", "<Record M_MATNR=\"" + number + "2\"/><Record M_MATNR=\"" + number + "3\"/></CORVANE>");
    folder.Write(u"tables/MAT1.XML"_s, parts);
    QByteArray rows = folder.Read(u"tables/KATALOG1.XML"_s); // of a part and an assembly at once
    folder.Write(u"tables/KATALOG1.XML"_s, rows.replace("K_SACH=\"MO-110\" K_SVER=\"\" K_ART=\"\" K_POS=\"1\"",
                                                        "K_SACH=\"MO-110\" K_SVER=\"\" K_ART=\"1\" K_POS=\"1\""));
    const QString answer = RunInNewCatalogue(u"import-tables \"%1\"\n"_s.arg(tables)).join(u'\n');
    EXPECT_EQ(answer.count(u"MAT.M_MATNR"_s), 2) << qPrintable(answer);
    EXPECT_TRUE(answer.contains(u"(K_ART): MO-100 > MO-110"_s)) << qPrintable(answer);
    // The last line of the answer has no line break behind it, so endsWith counts the number
    // there. Together the uncut number must end exactly one line.
    EXPECT_EQ(answer.count(QString::fromLatin1(number) + u"3\n"_s) + answer.endsWith(u'3'), 1) << qPrintable(answer);
}

TEST_F(TableExchange, FailedExportsLeaveWhatWasThere)
{
    const SmallDisk disk(folder.Native(), 300);
    if (!disk)
        GTEST_SKIP() << "mounting is not allowed here";
    // Written after the disk is mounted on the folder, as a file from before would be covered by
    // it.
    folder.Write(u".hidden"_s, "own");
    const ProgramRun run = RunProgram({u"--authoring"_s}, u"export-tables \"%1\"\n"_s.arg(folder.Native()));
    EXPECT_EQ(run.exitCode, 1);
    // Hidden is needed to see the file at all. The exact list also shows that no half-written
    // table is left behind.
    EXPECT_EQ(QDir(folder.Native()).entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot),
              QStringList{u".hidden"_s});
}
