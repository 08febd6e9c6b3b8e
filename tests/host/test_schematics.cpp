/*
 * Drives the program with scripts of text commands and compares the lines it prints with a list of
 * expected ones. The first tests go back and forth between circuit diagrams, parts lists and
 * documents; the later ones pass records, files and whole tables through the import. Where a test
 * needs data of its own, it changes a SampleCatalogue, closes its connection and passes the path
 * of the project file to the program. A script runs from top to bottom in one run of the program,
 * so the expected lines follow the order of its commands, and a command that shows a grid adds a
 * line for each row.
 */
#include "base/path_map.h"
#include "base/shared_file.h"
#include "host/run_program.h"

#include "db/table_xml.h"
#include "support/catalogue/test_catalogue.h"

// Circuit diagrams and the import of data, in the real program.

static const QString openMachine = u"set edtModel HL25\nset edtSerNo 345\nclick Btn_start_Ser\n"_s;

TEST(Schematics, AndDrawingsLeadToEachOther)
{
    // The six expected lines come from five "get" commands, since SchematicParts has two rows.
    // After "hotspot -G2" the first Back must end at the drawing and the second at the parts list,
    // so the order of these steps is itself under test.
    EXPECT_EQ(Answers({}, openMachine + u"select PartsList \"Diesel engine 36 kW\"\nkey Return\n"
                                        "select Sheets \"Sheet 2\"\nhotspot -M1 open\n"
                                        "get SchematicHeading\nwait 300\nget SchematicParts\n"
                                        "select SchematicItems Alternator\nwait 300\nselect SchematicParts MO-200\n"
                                        "key Return\nget Heading\nhotspot -G2\n"
                                        "click Back\nget SchematicHeading\nclick Back\nget Heading\n"_s),
              (QStringList{u"Electrical system"_s, u"1010500\tStarter motor\t1"_s,
                           u"MO-200\tMO-200 (Diesel engine 36 kW)\t"_s, u"MO-200 (Diesel engine 36 kW)"_s,
                           u"Electrical system"_s, u"MO-200 (Diesel engine 36 kW)"_s}));
}

TEST(Schematics, LetTheUserChooseWhereThereAreSeveral)
{
    const QString openLoader = u"set edtModel RL40\nset edtSerNo 12\nclick Btn_start_Ser\n"_s;
    // Two work lights match -E1, so the script has to pick a row of GridLinks. That "windows" then
    // lists the main window alone shows that the choice has closed its own window.
    EXPECT_EQ(
        Answers({}, openLoader + u"hotspot -E1 open\nget GridLinks\nselect GridLinks \"Work light, right\"\n"
                                 "key Return\nwindows\nhotspot \"I H2\"\n"
                                 "get SchematicParts\n"_s),
        (QStringList{u"-E1 left \tWork light, left\t2\tLighting and horn\tElectrical system"_s,
                     u"-E1 right \tWork light, right\t2\tLighting and horn\tElectrical system"_s,
                     u"MainWindow: \"Wheel loader RL 40, 12 - Parts catalogue\""_s, u"6010700\tBeacon 55 W\t1"_s}));
    // 01.00.00 stands for two assemblies here. Choosing MO-200 and confirming leads to its parts
    // list; after Back the same question is cancelled, and the heading must still be that of
    // HY-110, where the hotspot was clicked.
    EXPECT_EQ(Answers({}, openMachine + u"select Structure \"Yard loader HL 25\" \"Parts catalogue\" "
                                        "\"HY-100 (Hydraulic system)\" \"HY-110 (Gear pump 11 cm³)\"\n"
                                        "hotspot 01.00.00 open\nget gridResults\nselect gridResults MO-200\n"
                                        "click btnOk\nget Heading\nclick Back\nhotspot 01.00.00 open\n"
                                        "click btnAbbrechen\nget Heading\n"_s),
              (QStringList{u"MO-100\t01.00.00\tDiesel engine 18 kW"_s, u"MO-200\t01.00.00 / 02\tDiesel engine 36 kW"_s,
                           u"MO-200 (Diesel engine 36 kW)"_s, u"HY-110 (Gear pump 11 cm³)"_s}));
}

TEST(Schematics, LeadToThePartsListsThatHaveThePart)
{
    // The script goes straight from Return to the heading, with no step that picks from a list, so
    // KA-100 must open without a question.
    EXPECT_EQ(Answers({}, u"set edtModel RL40\nset edtSerNo 12\nclick Btn_start_Ser\n"
                          "select Structure \"Wheel loader RL 40\" \"Circuit diagram\" \"Electrical system\"\n"
                          "select SchematicItems \"Work light, left\"\nwait 600\nselect SchematicParts KA-100\n"
                          "key Return\nget Heading\n"_s),
              QStringList(u"KA-100 (Cab)"_s));
}

TEST(Schematics, LeadToThePartsListsThatTheFilterLeaves)
{
    // Two assemblies of the lift cylinder have the brush unit; the first is not that of this machine.
    SampleCatalogue sample;
    // The values are taken by value because K_ART is emptied in them before they are written. The
    // record to change is found by the pair of K_VARI and K_POS.
    const auto putInto = [&](const QString &assembly, const QString &position, TVakRecord values) {
        values.SetValue(u"K_ART"_s, {});
        sample.database.UpdateRecord(u"KATALOG"_s, {u"K_VARI"_s, u"K_POS"_s}, {assembly, position}, values, nullptr);
    };
    // The brush unit KB-100 goes into both MO-100 and HY-131. HY-130 holds MO-100 only for the
    // numbers 1 to 299, and the script enters 318, so the way through MO-100 falls away. One place
    // is left, and the script can read the heading without choosing.
    putInto(u"MO-100"_s, u"4"_s, {{u"K_SACH"_s, u"KB-100"_s}});
    putInto(u"HY-131"_s, u"1"_s, {{u"K_SACH"_s, u"KB-100"_s}});
    putInto(u"HY-130"_s, u"1"_s, {{u"K_SACH"_s, u"MO-100"_s}, {u"K_SERIEVON"_s, u"1"_s}, {u"K_SERIEBIS"_s, u"299"_s}});
    sample.database.UpdateRecord(u"EPARTS"_s, {u"EP_PARTNO"_s}, {u"6010100"_s}, {{u"EP_LINKPARTNO"_s, u"5020100"_s}},
                                 nullptr);
    // The program opens the same catalogue next, so the connection of this test is closed first.
    sample.database.SetConnected(false);
    EXPECT_EQ(Answers({sample.folder.Native(u"catalogue.cvk"_s)},
                      u"set edtModel HL25\nset edtSerNo 318\nclick Btn_start_Ser\n"
                      "select Structure \"Yard loader HL 25\" \"Circuit diagram\" \"Electrical system\"\n"
                      "select SchematicItems Battery\nwait 600\nselect SchematicParts KB-100\n"
                      "key Return\nget Heading\n"_s),
              QStringList(u"KB-100 (Brush unit)"_s));
}

TEST(Schematics, HaveDocuments)
{
    // The placeholder takes the key of the entry: SP-1 in one call below and NONE in the other.
    const QString record = u"\"list:EH_SCHEMAENTRY|%1|EH_SCHEMAENTRYVER|\""_s;
    // The last two lines come from "windows": the document opens in a window of its own while the
    // main window stays open with its machine.
    EXPECT_EQ(Answers({}, openMachine +
                              u"call 984 SCHEMATICS\ncall 984 schematics\n"
                              "call 992 SCHEMATICS 0 "_s +
                              record.arg(u"SP-1"_s) + u"\ncall 992 SCHEMATICS 0 "_s + record.arg(u"NONE"_s) +
                              u"\nselect Structure \"Yard loader HL 25\" \"Circuit diagram\" \"Electrical system\"\n"
                              "click SchematicDocument\nwindows\n"_s),
              (QStringList{u"1"_s, u"0"_s, u"-1"_s, u"-1"_s, u"0"_s, u"-1"_s, u"0"_s, u"-1"_s, u"0"_s, u"-1"_s,
                           u"PdfWindow: \"Wiring HL 25, RL 40\""_s,
                           u"MainWindow: \"Yard loader HL 25, 345 - Parts catalogue\""_s}));
}

TEST(Import, TakesVersionsAndMarksOffTheNames)
{
    // A version is an underscore with two digits or a dash at the end of a name, before the
    // extension: manual_07.pdf becomes manual.pdf, but 12345_070 with its three digits stays.
    // _LOWRES goes together with the version. Values with a folder before the file name stay as
    // they are, even A\TOP_03.tif. In ESTRUCT the outcome depends on ES_KEY: with AB_1 the value
    // N_01 is kept, with ABCD_1 it becomes N, while ES_KEY itself is not shortened.
    const struct {
        const char *table, *record, *adjusted; // null: nothing changes
    } cases[] = {
        {"DOKU", "D_NR|12345_07|D_FILE|manual_07.pdf", "D_NR|12345|D_FILE|manual.pdf"},
        {"DOKU", "D_NR|12345_070|D_FILE|manual.pdf", nullptr},
        {"DOKU", "D_NR|12345_-", "D_NR|12345"},
        {"DOKU", "D_NR|12345|D_SPRACH|Z2", "D_NR|12345|D_SPRACH|US"},
        {"DOKU", "D_FILE|A_01\\manual.pdf", nullptr},
        {"IMAGES", "I_IMAGES|drawing_03_LOWRES.tif", "I_IMAGES|drawing.tif"},
        {"IMAGES", "I_IMAGES|A\\TOP_03.tif", nullptr},
        {"ESTRUCT", "ES_KEY|AB_1|ES_KEYDEST|N_01", nullptr},
        {"ESTRUCT", "ES_KEY|ABCD_1|ES_KEYDEST|N_01", "ES_KEY|ABCD_1|ES_KEYDEST|N"},
        {"MAT", "M_MATNR|1_01", nullptr},
    };
    QString script;
    QStringList expected;
    // Script and expectation grow in the same pass, so a new case needs nothing but its row in the
    // table.
    for (const auto &c : cases) {
        script += u"call 1004 %1 \"list:%2\"\n"_s.arg(QLatin1StringView(c.table), QLatin1StringView(c.record));
        if (c.adjusted)
            expected << QString::fromLatin1(c.adjusted);
        expected << (c.adjusted ? u"-1"_s : u"0"_s);
    }
    EXPECT_EQ(Answers({u"--authoring"_s}, script), expected);
}

TEST(Import, FindsTheFilesOfAdjustedRecords)
{
    StoredTempDir folder;
    // The time is set after the content, because writing would make the file as new as the test
    // run. The day decides below which of two pictures is the newer one.
    const auto write = [&](const QString &name, const QByteArray &content, int day) {
        folder.Write("pictures/"_L1 + name, content);
        QFile file(folder.Native(u"pictures/"_s + name));
        ASSERT_TRUE(file.open(QIODevice::ReadWrite));
        file.setFileTime(QDateTime(QDate(2020, 1, day), QTime(12, 0)), QFileDevice::FileModificationTime);
    };
    // manual_07.pdf exists only with its version and plain.pdf only without. Drawing 12345 has an
    // older picture with hotspots and a newer one without. 123456.png is the newest of all but
    // belongs to another number, so a search by the first digits alone would wrongly take it.
    write(u"manual_07.pdf"_s, "with version", 1);
    write(u"plain.pdf"_s, "without", 1);
    write(u"12345_01.png"_s, "old", 1);
    write(u"12345_01.sen"_s, "old", 1);
    write(u"12345_02_LOWRES.png"_s, "new", 2);
    write(u"123456.png"_s, "another drawing", 3);
    const QString path = folder.Path(u"pictures"_s);
    // Each "call 1004" decides how the copies after it find their source. After D_NR|1_07, which
    // loses its version, a request for manual.pdf is met by manual_07.pdf; after D_NR|1, which
    // stays unchanged, plain.pdf is taken under its own name. later.copy is written three times,
    // first from plain.pdf and then twice from manual_07.pdf. The two "config" lines set a value
    // and print nothing.
    const QStringList answers =
        Answers({u"--authoring"_s}, u"config PELMAR\\IMPORT\\Excel\\BildPfad pictures\n"
                                    "call 1004 DOKU \"list:D_NR|1_07\"\n"
                                    "call 576 0 0 0 0 \"%1\\manual.pdf\" \"%1\\manual.copy\"\n"
                                    "call 1004 DOKU \"list:D_NR|1\"\n"
                                    "call 576 0 0 0 0 \"%1\\plain.pdf\" \"%1\\plain.copy\"\n"
                                    "call 576 0 0 0 0 \"%1\\plain.pdf\" \"%1\\later.copy\"\n"
                                    "call 1004 DOKU \"list:D_NR|1_07\"\n"
                                    "call 576 0 0 0 0 \"%1\\manual.pdf\" \"%1\\later.copy\"\n"
                                    "call 576 0 0 0 0 \"%1\\manual.pdf\" \"%1\\later.copy\"\n"
                                    "call 580 \"%2\" \"\" \"\" text:12345.tif\n"
                                    "call 580 \"%2\" \"\" \"\" text:..\\12345.tif\n"
                                    "config PELMAR\\IMPORT\\Excel\\BildPfad \"\"\n"_s.arg(path, folder.Path()));
    // For 12345.tif the call gives the name of the newer picture, then a message about the older
    // one and another about the hotspot file that the newer one lacks. The name that leads out of
    // the folder comes back unchanged with a message.
    EXPECT_EQ(answers, (QStringList{u"D_NR|1"_s, u"-1"_s, u"-1"_s, u"0"_s, u"-1"_s, u"-1"_s, u"D_NR|1"_s, u"-1"_s,
                                    u"-1"_s, u"-1"_s, u"12345_02_LOWRES.PNG"_s,
                                    u"Old picture found! (%1/12345_01.png)\r"_s.arg(PathMap::ToNative(path)),
                                    u"No hotspot file found! (%1/12345_02_LOWRES.sen)"_s.arg(PathMap::ToNative(path)),
                                    u"-1"_s, u"..\\12345.tif"_s, u"Invalid drawing: ../12345.tif"_s, u"-1"_s}));
    QFile copy(folder.Native(u"pictures/manual.copy"_s));
    ASSERT_TRUE(copy.open(QIODevice::ReadOnly));
    EXPECT_EQ(copy.readAll(), "with version");
    // The source is from 1 January 2020, so this time cannot have been taken over from it.
    EXPECT_EQ(QFileInfo(copy).lastModified(), QDateTime(QDate(2013, 1, 8), QTime(10, 0)));
    // Without a version in its name it has the time of its source; what replaces others is later than these.
    const auto timeOf = [&](const QString &name) {
        return QFileInfo(folder.Native(u"pictures/"_s + name)).lastModified();
    };
    EXPECT_EQ(timeOf(u"plain.copy"_s), QDateTime(QDate(2020, 1, 1), QTime(12, 0)));
    EXPECT_EQ(folder.Read(u"pictures/later.copy"_s), "with version");
    // The first later.copy has the time of plain.pdf, 12:00:00. Two copies replace it, and each
    // has to be later than the one before, which ends at 12:00:02 although manual.copy from the
    // same source is dated 2013.
    EXPECT_EQ(timeOf(u"later.copy"_s), timeOf(u"plain.copy"_s).addSecs(2));
    // The older picture is renamed with $$ in front rather than deleted, and the other drawing
    // stays where it is.
    EXPECT_TRUE(QFile::exists(folder.Native(u"pictures/123456.png"_s)));
    EXPECT_FALSE(QFile::exists(folder.Native(u"pictures/12345_01.png"_s)));
    EXPECT_EQ(QDir(folder.Native(u"pictures"_s)).entryList({u"$$12345_01_*"_s}).size(), 2); // with its hotspots
}

TEST(Import, ReplacesTablesAndBringsTheirDocuments)
{
    SampleCatalogue source;
    // The exported table has no DE records, so the count of 0 after the import shows that the
    // table was replaced and not merged.
    source.database.DeleteRecords(u"DOKU"_s, {u"D_SPRACH"_s}, {u"DE"_s});
    // This record has both things that the import adjusts: Z2 must arrive as US, and news_07 and
    // news_07.txt without their version.
    source.database.InsertRecord(
        u"DOKU"_s, {{u"D_SPRACH"_s, u"Z2"_s}, {u"D_NR"_s, u"news_07"_s}, {u"D_FILE"_s, u"news_07.txt"_s}}, nullptr);
    StoredTempDir folder;
    ASSERT_TRUE(TExportTableToXMLClass(source.database, folder.Path()).ExportTable(u"DOKU"_s, {}, nullptr));
    folder.Write(u"documents/news_07.txt"_s, "news");
    const QTemporaryDir data;
    // The whole output is needed here, with its "ok" and "error" lines, and so is a data folder
    // that outlives the run, because the imported document is looked for in it.
    const ProgramRun run =
        RunProgram({u"--authoring"_s},
                   u"import-tables \"%1\"\nsql select D_SPRACH, D_FILE from DOKU where D_NR = 'news'\n"
                   "sql select count(*) from DOKU where D_SPRACH = 'DE'\n"
                   "import-tables \"%1/documents\"\n"_s.arg(folder.Native()),
                   data.path());
    EXPECT_TRUE(run.output.contains(u"D_SPRACH\tD_FILE\nUS\tnews.txt\nok\n"_s)) << qPrintable(run.output);
    // The folder of the documents holds no tables, so the second import must fail with a message,
    // and it comes last so that the output ends with it.
    EXPECT_TRUE(run.output.endsWith(u"\n0\nok\nerror: There are no tables in this folder.\n"_s))
        << qPrintable(run.output);
    EXPECT_TRUE(run.output.contains(u"File "_s)); // those that the other system did not send
    EXPECT_TRUE(QFile::exists(data.filePath(u"cataloghost/sample/documents/news.txt"_s)));
}

// An author gives a field more characters before the tables come back.
TEST(Import, TakesBackWhatTheProgramHasExported)
{
    SampleCatalogue source;
    // The version in this name must survive. Unlike the tables of another system in the test
    // before, those that the program exported itself come back without being adjusted, so the
    // query below still finds news_07.
    source.database.InsertRecord(
        u"DOKU"_s, {{u"D_SPRACH"_s, u"DE"_s}, {u"D_NR"_s, u"news_07"_s}, {u"D_FILE"_s, u"news_07.txt"_s}}, nullptr);
    source.database.SetConnected(false);
    const QString file = source.folder.Native(u"catalogue.cvk"_s);
    const QString tables = source.folder.Native(u"tables"_s);
    Answers({u"--authoring"_s, file}, u"export-tables \"%1\"\n"_s.arg(tables));

    const QString projectFile = source.folder.Path(u"catalogue.cvk"_s);
    const QByteArray project = OpenFileForReading(projectFile)->readAll();
    // Without this check the replacement could find nothing to replace, and the test would pass
    // with the field as long as before.
    ASSERT_TRUE(project.contains("DefaultLenMatNr=\"30\""));
    ReplaceAtomically(projectFile, QByteArray(project).replace("DefaultLenMatNr=\"30\"", "DefaultLenMatNr=\"40\""));
    EXPECT_EQ(
        Answers({u"--authoring"_s, file}, u"import-tables \"%1\"\nsql select D_FILE from DOKU where D_NR = 'news_07'\n"
                                          "sql select count(*) from MAT\n"_s.arg(tables)),
        (QStringList{u"D_FILE"_s, u"news_07.txt"_s, u"COUNT(*)"_s, u"90"_s}));
    // The folder still holds the tables of the first export, and a second one must refuse to write
    // among them.
    EXPECT_EQ(RunProgram({u"--authoring"_s, file}, u"export-tables \"%1\"\n"_s.arg(tables)).exitCode, 1); // not empty
}
