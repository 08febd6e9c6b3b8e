/*
 * Drives the catalogue program through scripts of text commands and compares what it prints; a few
 * tests work on Catalogue objects directly. In the raw output of RunProgram a command gives its
 * result, if it has one, and then "ok", so the expected texts must count the acknowledgements of
 * silent commands too. Answers leaves those lines out and returns just the results. What a run
 * saves lives in its data folder: tests that pass the same folder to several runs check what is
 * kept between starts, so the order of those runs matters.
 */
#include "host/catalogue.h"
#include "host/run_program.h"
#include "support/read_only_folder.h"

#include "base/file_system.h"
#include "db/record_filter.h"
#include "support/catalogue/test_catalogue.h"
#include "support/run_tool.h"
#include "support/scripted_user.h"
#include "support/small_disk.h"

#include <QTemporaryDir>

TEST(Catalogue, IsMadeAtTheFirstStartAndAnewWhenItIsDamaged)
{
    // Shared by all the starts below: the second has to find the setting of the first, and the
    // third the file damaged in between.
    const QTemporaryDir data;
    const QString countParts = u"sql select count(*) as PARTS from MAT\n"_s;
    const QString change = u"config VIEWER\\Kennung OWN\n"_s;
    const ProgramRun first = RunProgram({}, countParts + change, data.path());
    EXPECT_EQ(first.exitCode, 0);
    // The query prints the column heading, then the count, so section 1 is the number. It is kept
    // as text to be compared with the count after the repair.
    const QString parts = first.output.section(u'\n', 1, 1);
    // An error message in place of the number fails here as well, since toInt gives 0 for it.
    EXPECT_GT(parts.toInt(), 50) << qPrintable(first.output);

    // Later starts open it as the user has left it.
    EXPECT_EQ(RunProgram({}, u"config VIEWER\\Kennung"_s, data.path()).output, u"OWN\nok\n"_s);

    // Truncating drops the whole database, so that just the seven bytes written below remain. The
    // file is there but cannot be opened as a database, which is a different case from a missing
    // one.
    QFile database(data.filePath(u"cataloghost/sample/Data/TSData.mv.db"_s));
    ASSERT_TRUE(database.open(QIODevice::WriteOnly | QIODevice::Truncate));
    database.write("damaged");
    // Closing writes out the buffered bytes before the next start reads the file.
    database.close();
    // The click answers the question that the damaged file raises at the start. After it the same
    // count as at the first start shows that the sample data are complete again.
    const ProgramRun damaged = RunProgram({}, u"click btnYes\n"_s + countParts, data.path());
    EXPECT_EQ(damaged.output, u"ok\nPARTS\n"_s + parts + u"\nok\n"_s);
}

TEST(Catalogue, OpensOnAFullDisk)
{
    const QTemporaryDir folder;
    const QString reason = u"get LabelContent\nclick btnOk\n"_s;
    // This disk is too small even for the first start, which has to end with a message. The scope
    // of the if matters: it ends this disk before the larger one is put on the same folder.
    if (const SmallDisk disk(folder.path(), 300); disk) {
        const ProgramRun run = RunProgram({}, reason, folder.path());
        EXPECT_TRUE(run.output.contains(u": The disk is full\nok"_s)) << qPrintable(run.output);
        // Has to be checked while the small disk is still in place, as the folder shows other
        // contents afterwards.
        EXPECT_FALSE(QFile::exists(folder.filePath(u"cataloghost/sample.new"_s))) << "it would keep the disk full";
    }
    const SmallDisk disk(folder.path(), 12000);
    if (!disk)
        GTEST_SKIP() << "mounting is not allowed here";
    // This start makes the catalogue while there is still room. Only then is the disk filled, so
    // that the next run tests opening an existing catalogue and not making one.
    EXPECT_EQ(RunProgram({}, u"windows\n"_s, folder.path()).exitCode, 0);
    disk.Fill();
    // Looking at a machine needs no room.
    const ProgramRun run = RunProgram({},
                                      u"set edtModel HL25\nset edtSerNo 318\nclick Btn_start_Ser\nwait 5000 btnOk\n"
                                      "click btnOk\nget Filter\nclick ShowEverything\nget Heading\n"_s,
                                      folder.path());
    // Five silent commands give the first five lines. The filter text with its own "ok" follows,
    // then the "ok" of ShowEverything, then the heading. The wait is among the five: it lets the
    // message with btnOk come up before it is clicked.
    EXPECT_EQ(run.output, u"ok\nok\nok\nok\nok\nShowing only what fits: Serial number: 318\nok\nok\n"
                          "Yard loader HL 25\nok\n"_s);
}

TEST(Catalogue, OpensWhereNobodyMayWriteAndSaysSo)
{
    const QTemporaryDir folder;
    const ReadOnlyFolder data(folder.path());
    // Without the right to mount, the folder would stay writable and the message expected below
    // would not come.
    if (!data)
        GTEST_SKIP() << "mounting is not allowed here";
    const QStringList answers = Answers({}, u"get LabelInstruction\nclick OK\nwindows\n"_s, folder.path());
    // Three commands give two results, as the click has none. This must be an ASSERT, because the
    // lines below index into the list.
    ASSERT_EQ(answers.size(), 2);
    EXPECT_TRUE(answers[0].startsWith(u"Nothing can be saved"_s)) << qPrintable(answers[0]);
    EXPECT_EQ(answers[1], u"MainWindow: \"Parts catalogue\""_s);
}

TEST(Catalogue, StaysOpenWhenAnotherFileIsNone)
{
    SampleCatalogue sample;
    // The sample lets go of its database before a Catalogue opens the same one. The other tests
    // with a SampleCatalogue keep this order too.
    sample.database.SetConnected(false);
    const QString projectFile = sample.folder.Path(u"catalogue.cvk"_s);
    WriteStringToFile(sample.folder.Path(u"other.cvk"_s), "damaged");

    Catalogue catalogue(false);
    catalogue.Open(projectFile);
    // Two ways to fail: a file that does not exist and one whose contents are no project. After
    // each the former project must be in use again, both its settings and its database; the count
    // of six records needs a working connection and not just the right path.
    for (const QString &other : {u"missing.cvk"_s, u"other.cvk"_s}) {
        EXPECT_THROW(catalogue.Open(sample.folder.Path(other)), CVException);
        EXPECT_EQ(catalogue.Config().GetMainConfigFile(), projectFile);
        EXPECT_EQ(catalogue.Database().GetTableRecordCount(u"U_SERNO"_s), 6);
    }

    // Where the one before is gone too, each is named.
    EXPECT_TRUE(UniDeleteFile(projectFile));
    // With the former project deleted, going back to it fails as well. That second failure is told
    // to the user, who must be in place before Open is called, while the failure of the requested
    // file is thrown to the caller.
    ScriptedUser user;
    user.Expect(u"catalogue.cvk"_s);
    try {
        catalogue.Open(sample.folder.Path(u"missing.cvk"_s));
        // Reached only if Open returns without throwing, which would otherwise pass unnoticed.
        ADD_FAILURE();
    } catch (const CVException &e) {
        EXPECT_TRUE(GetExceptionTextW(e).contains(u"missing.cvk"_s));
    }
}

TEST(Catalogue, OpensThroughALinkOnTheDesktop)
{
    SampleCatalogue sample;
    sample.database.SetConnected(false);
    const QString projectFile = sample.folder.Path(u"catalogue.cvk"_s);
    const StoredTempDir desktop;
    // The desktop folder holds nothing but the link, so the catalogue can be found only by
    // following it to the target.
    ASSERT_TRUE(QFile::link(PathMap::ToNative(projectFile), desktop.Native(u"Machines.cvk"_s)));
    Catalogue catalogue(false);
    catalogue.Open(desktop.Path(u"Machines.cvk"_s));
    // The path of the target has to be reported, not that of the link.
    EXPECT_EQ(catalogue.Config().GetMainConfigFile(), projectFile);
}

TEST(Viewer, FindsAMachineByItsSerialNumberAndShowsOnlyWhatFitsIt)
{
    // Both placeholders are filled by one call of arg: %1 is the serial number, %2 the engine as
    // it is named in the tree.
    const QString start = u"set edtModel HL25\nset edtSerNo %1\nclick Btn_start_Ser\nget Heading\nget Filter\n"
                          "select Structure \"Yard loader HL 25\" \"Parts catalogue\" \"%2\"\nget PartsList\n"_s;
    // Two machines of the same model on either side of a change at number 300. MO-100 is valid for
    // 1-299, so 120 gets it with alternator 1010400, while 318 gets MO-200 with 1010410.
    const struct {
        QString serialNumber;
        QString engine;
        QString alternator;
        QString otherAlternator;
    } cases[] = {{u"120"_s, u"MO-100 (Diesel engine 18 kW)"_s, u"1010400"_s, u"1010410"_s},
                 {u"318"_s, u"MO-200 (Diesel engine 36 kW)"_s, u"1010410"_s, u"1010400"_s}};
    for (const auto &machine : cases) {
        const ProgramRun run = RunProgram({}, start.arg(machine.serialNumber, machine.engine));
        EXPECT_EQ(run.exitCode, 0);
        EXPECT_TRUE(run.output.contains(u"Yard loader HL 25\nok\n"_s)) << qPrintable(run.output);
        EXPECT_TRUE(run.output.contains(u"Serial number: "_s + machine.serialNumber));
        EXPECT_TRUE(run.output.contains(machine.alternator));
        // Finding the right alternator is not enough: an unfiltered list could hold both, so the
        // other one must be absent.
        EXPECT_FALSE(run.output.contains(machine.otherAlternator));
    }
}

TEST(Viewer, LeadsFromDrawingAndListToTheAssembliesInside)
{
    const ProgramRun run = RunProgram({}, u"set edtModel HL20\nset edtSerNo 345\nclick Btn_start_Ser\n"
                                          "select PartsList \"Lift arm\"\nkey Return\nget Heading\n"
                                          "select PartsList HY-130\nkey Return\nget Heading\n"
                                          "get Structure\n"_s);
    // After the first heading come three acknowledgements: its own, that of the selection and that
    // of the Return key which opens the row.
    EXPECT_TRUE(run.output.contains(u"HU-100 (Lift arm)\nok\nok\nok\nHY-130 (Lift cylinder)\nok\n"
                                    "Yard loader HL 20\n  Parts catalogue\n"_s))
        << qPrintable(run.output);
    // The tree indents by two spaces a level: machine 0, parts catalogue 2, lift arm 4, lift
    // cylinder 6. Opening rows in the list must therefore have opened the tree down to the same
    // assembly.
    EXPECT_TRUE(run.output.contains(u"    HU-100 (Lift arm)\n      HY-130 (Lift cylinder)\n"_s));
}

TEST(Viewer, GoesBackToTheAssemblyBeforeButNotToAnotherMachine)
{
    // Selecting the machine itself in the tree adds no step: the first Back returns to the lift
    // arm, the second to the heading of the machine, and Forward to the lift arm again. Opening a
    // machine of another model then has to empty this history.
    const ProgramRun run = RunProgram({}, u"set edtModel HL20\nset edtSerNo 345\nclick Btn_start_Ser\n"
                                          "select PartsList \"Lift arm\"\nkey Return\n"
                                          "select Structure \"Yard loader HL 20\"\nclick Back\nget Heading\n"
                                          "click Back\nget Heading\nclick Forward\nget Heading\nclick ShowStart\n"
                                          "set edtModel HL25\nset edtSerNo 120\nclick Btn_start_Ser\nclick Back\n"_s);
    EXPECT_TRUE(run.output.contains(u"HU-100 (Lift arm)\nok\nok\nYard loader HL 20\nok\nok\n"
                                    "HU-100 (Lift arm)\nok\n"_s))
        << qPrintable(run.output);
    // A refused command prints its error and no "ok", so this has to be the very end of the
    // output.
    EXPECT_TRUE(run.output.endsWith(u"error: \"Back\" is disabled\n"_s)) << qPrintable(run.output);
    EXPECT_TRUE(RunProgram({}, u"components\n"_s).output.contains(u"Back: Back"_s)) << "it speaks another language";
}

TEST(Viewer, GoesFromTheSearchToTheMachineOfThePlace)
{
    const QString search = u"trigger File Search...\nset Edit_M_MATNR %1\nclick ButtonStart\nwait 300\n"
                           "key Down\nkey Return\nwait 300\n"_s; // to the first place
    // Goes on from the found part to its place in another machine: the row KM.10 is opened with
    // Right, and the entry below it is chosen with Return. The waits give the window time to fill
    // the rows before the next key.
    const QString sweeper = search.arg(u"1010100"_s) + u"select TreeView 1010100 KM.10\nkey Right\nwait 300\nkey Down\n"
                                                       "key Return\nget Heading\nget Filter\nget Structure\n"_s;
    QStringList answers;
    // Once with a machine open and once from the start window. The result has to be the same, so
    // the serial number 345 entered for the HL 20 must not filter the sweeper.
    for (const QString &before : {u"set edtModel HL20\nset edtSerNo 345\nclick Btn_start_Ser\n"_s, QString()}) {
        answers = Answers({}, before + sweeper);
        // The tree has more lines than its root, hence just the first three answers are compared.
        EXPECT_EQ(answers.mid(0, 3),
                  (QStringList{u"MO-100 (Diesel engine 18 kW)"_s, u"Showing everything."_s, u"Sweeper KM 10"_s}))
            << "the number was that of another machine";
    }

    // The window comes back as it was left.
    answers = Answers({}, u"set edtModel HL25\nset edtSerNo 12\nclick Btn_start_Ser\n"_s + search.arg(u"1010110"_s) +
                              u"key Return\nget LabelInstruction\nkey Return\nget Heading\nclick ShowEverything\n"
                              "trigger File Search...\nwait 300\nkey Return\nget Heading\n"_s);
    // Number 12 lies in 1-299, so MO-200 is hidden: the jump ends in a message and the heading
    // stays. With everything shown, the search is opened again and Return alone reaches the place,
    // without a number being entered anew.
    EXPECT_EQ(answers, (QStringList{u"MO-200 is hidden by the current filter."_s, u"Yard loader HL 25"_s,
                                    u"MO-200 (Diesel engine 36 kW)"_s}));
}

TEST(Viewer, GoesThroughTheWindowWithTab)
{
    QString script = u"set edtModel HL20\nset edtSerNo 345\nclick Btn_start_Ser\nselect PartsList \"Wheel\"\n"_s;
    // The focus is asked for before each Tab. The first answer is therefore the list where the
    // selection has left it, and ten rounds name ten stops; where the last Tab leads is not
    // checked.
    for (int i = 0; i < 10; ++i)
        script += u"focus\nkey Tab\n"_s;
    EXPECT_EQ(Answers({}, script).join(u' '), u"PartsList Documents1 Documents2 EditFilter ShowEverything ShowStart "
                                              "ShowCatalogue ShowTexts ShowBasket Structure"_s);
}

TEST(Viewer, SaysWhatReplacesAPartOfTheList)
{
    // The names after Structure lead down the tree level by level, so the assembly is reached
    // without opening each one above it in turn.
    const QString show = u"set edtModel HL20\nset edtSerNo 12\nclick Btn_start_Ser\nselect Structure "
                         "\"Yard loader HL 20\" \"Parts catalogue\" \"HU-100 (Lift arm)\" \"HY-130 (Lift cylinder)\" "
                         "%1\nselect PartsList %2\nget Replacement\n"_s;
    // The replacement is a set: one of 2050200 together with two of 2050300.
    EXPECT_EQ(Answers({}, show.arg(u"\"HY-131 (Piston with seals)\""_s, u"2050190"_s)),
              QStringList(u"Can be replaced by: 2050200 + 2 × 2050300"_s));
}

TEST(Viewer, ShowsWhatTheLibraryKnowsOfAPartsList)
{
    const ProgramRun run =
        RunProgram({}, u"set edtModel HL25\nset edtSerNo 120\nclick Btn_start_Ser\n"
                       "select PartsList \"Front axle\"\nkey Space\nwindows\n" // has no documents
                       "select PartsList \"Diesel engine 18 kW\"\nkey Space\nmenus\n"
                       "trigger \"Maintenance schedule\"\nwait 5000 PdfWindow\nwindows\n"
                       "select Structure \"Yard loader HL 25\" \"Parts catalogue\" \"MO-100 (Diesel engine 18 kW)\"\n"
                       "get HeadingLines\n"_s);
    // For the front axle the Space key opens nothing, so the main window stands alone. For the
    // engine it opens a menu with two documents, and the chosen one appears as a window of its
    // own, listed first.
    EXPECT_TRUE(run.output.endsWith(u"ok\nMainWindow: \"Yard loader HL 25, 120 - Parts catalogue\"\nok\n"
                                    "ok\nok\n\"Maintenance schedule\"\n\"Tightening torques\"\nok\n"
                                    "ok\nok\nPdfWindow: \"Maintenance schedule\"\n"
                                    "MainWindow: \"Yard loader HL 25, 120 - Parts catalogue\"\nok\n"
                                    "ok\nHeading function: 01.00.00\nHeading serial number: 1-299\nok\n"_s))
        << qPrintable(run.output);
}

TEST(Viewer, KeepsTheSelectedPartWithItsNotesWhenTheFilterChanges)
{
    const QStringList answers =
        Answers({}, u"set edtModel HL25\nset edtSerNo 318\nclick Btn_start_Ser\n"
                    "select Structure \"Yard loader HL 25\" \"Parts catalogue\" \"HY-100 (Hydraulic system)\" "
                    "\"HY-120 (Control valve)\"\nselect PartsList \"Relief valve 210 bar\"\nclick ShowEverything\n"
                    "get Heading\nget Notes\nlanguage FR\nget Notes\nlanguage EN\nget Filter\n"_s);
    EXPECT_EQ(answers.first(), u"HY-120 (Control valve)"_s);
    // The notes are asked for twice, in French and in English, and the line must come both times.
    // Going back to English is also needed for the filter text compared last.
    EXPECT_EQ(answers.count(u"Retrofit"_s), 2) << "also where it is not translated\n"
                                               << qPrintable(answers.join(u'\n'));
    EXPECT_EQ(answers.last(), u"Showing everything."_s);
}

TEST(Viewer, FollowsTheDisplayFilterAtOnceAndKeepsIt)
{
    // The list is read for number 50 and again after the change to 318, both in one run, so that
    // the lists before and after the filter change can be compared.
    QStringList answers =
        Answers({}, u"set edtModel HL25\nset edtSerNo 50\nclick Btn_start_Ser\nget PartsList\nclick EditFilter\n"
                    "click Filter_Bestellbar_ExtText\nset Bestellbar Yes\n"
                    "click ...\nset ed_value 318\nclick Btn_change\nclick btnSchliessen\n"
                    "click btnOk\nget PartsList\nget Structure\nget Filter\n"_s);
    // Of the two lists just the second, for 318, may have the row, so exactly one match is right.
    // The tabs around the name keep the line of the tree from counting.
    EXPECT_EQ(answers.filter(u"\tCab\t"_s).size(), 1); // only machines from 300 on have one
    EXPECT_TRUE(answers.contains(u"    KA-100 (Cab)"_s));
    EXPECT_EQ(answers.last(), u"Showing only what fits: Serial number: 318   Can be ordered: Yes"_s);
    // The next time no machine is open yet, and its number says nothing.
    EXPECT_EQ(Answers({}, u"get Filter\nclick ShowEverything\n"_s),
              QStringList(u"Showing only what fits: Can be ordered: Yes"_s));
}

TEST(Viewer, LeavesTheFilterOfOtherWindowsAlone)
{
    SampleCatalogue sample;
    sample.database.SetConnected(false);
    Catalogue first(false), second(false);
    // Saving has to come before reloading, since the catalogue reads its filter back from the
    // settings. The criterion has to exist in the sample, as the result of FindByName is used
    // without a check.
    const auto choose = [](Catalogue &catalogue, const QString &number) {
        TVakFilter filter;
        filter.LoadFromConfig(catalogue.Config(), nullptr);
        TVakFilterTyp &criterion = *filter.FindByName(u"Seriennummer"_s);
        criterion.FilterValue = {number};
        criterion.FilterAktiv = true;
        filter.SaveStateToConfig(catalogue.Config());
        catalogue.ReloadFilter();
    };
    for (Catalogue *catalogue : {&first, &second})
        catalogue->Open(sample.folder.Path(u"catalogue.cvk"_s));
    choose(first, u"318"_s);
    // This is the last choice to be saved, so it is the one a catalogue opened later starts with.
    // The first must still show 318 after its reload and not pick up 17.
    choose(second, u"17"_s);
    first.ReloadFilter(); // as after a change of language
    EXPECT_TRUE(first.DescribeFilter().contains(u": 318 "_s)) << qPrintable(first.DescribeFilter());
    Catalogue later(false);
    later.Open(sample.folder.Path(u"catalogue.cvk"_s));
    EXPECT_TRUE(later.DescribeFilter().contains(u": 17 "_s)) << qPrintable(later.DescribeFilter());
}

TEST(Viewer, GoesBackWhenTheFilterHasChosenAnotherEntryOfTheSameAssembly)
{
    SampleCatalogue sample; // from number 300 on the engine gets an entry of its own
    // Turns the entry of MO-200 in the HL.25 into a second entry of MO-100. The record is found by
    // its old values and must be changed while the database is still connected.
    sample.database.UpdateRecord(u"KATALOG"_s, {u"K_VARI"_s, u"K_SACH"_s}, {u"HL.25"_s, u"MO-200"_s},
                                 {{u"K_SACH"_s, u"MO-100"_s}, {u"K_MATNR"_s, u"MO-100"_s}}, nullptr);
    sample.database.SetConnected(false);
    // For 318 the filter picks the second entry of MO-100, and showing everything may pick the
    // first. As both are the same assembly, Back must lead to the machine at once and not to
    // MO-100 again.
    EXPECT_EQ(Answers({sample.folder.Native(u"catalogue.cvk"_s)},
                      u"set edtModel HL25\nset edtSerNo 318\nclick Btn_start_Ser\n"
                      "select PartsList \"Diesel engine 18 kW\"\nkey Return\nget Heading\nclick ShowEverything\n"
                      "click Back\nget Heading\n"_s),
              (QStringList{u"MO-100 (Diesel engine 18 kW)"_s, u"Yard loader HL 25"_s}));
    // Nor does it matter after an edit which entry has led there.
    EXPECT_EQ(Answers({sample.folder.Native(u"catalogue.cvk"_s), u"--authoring"_s},
                      u"select Structure \"Whole catalogue\" \"Agricultural machines\" \"Yard loader HL 25\"\n"
                      "select PartsList \"Diesel engine 18 kW\"\nkey Down\nkey Return\n"
                      "trigger Edit \"Edit assembly...\"\nset K_MENGE 3\nclick btnOk\nget Heading\n"
                      "click Back\nget Heading\n"_s),
              (QStringList{u"MO-100 (Diesel engine 18 kW)"_s, u"Yard loader HL 25"_s}));
}

TEST(Viewer, ShowsNothingThatTheFilterHidesNowAlsoOnTheWayBack)
{
    // Replaces the serial number in an existing filter by %1, closes both dialogs and asks what is
    // shown then.
    const QString change = u"click EditFilter\nclick ...\nset ed_value %1\nclick Btn_change\nclick btnSchliessen\n"
                           "click btnOk\nget Heading\n"_s;
    // Number 12 leads through MO-100 to MO-110. With 345 MO-110 stays, as MO-200 contains it too,
    // but Back skips the hidden MO-100 and reaches the machine; Forward returns to MO-110. MO-200
    // is then opened and the number set back to 12, which hides it, so the machine is shown.
    EXPECT_EQ(Answers({}, u"set edtModel HL25\nset edtSerNo 12\nclick Btn_start_Ser\n"
                          "select PartsList \"Diesel engine 18 kW\"\nkey Return\n"
                          "select PartsList \"Fuel system\"\nkey Return\n"_s +
                              change.arg(345) +
                              u"click Back\nget Heading\nclick Forward\nget Heading\n"
                              "select Structure \"Yard loader HL 25\" \"Parts catalogue\" "
                              "\"MO-200 (Diesel engine 36 kW)\"\n"_s +
                              change.arg(12)),
              (QStringList{u"MO-110 (Fuel system)"_s, u"Yard loader HL 25"_s, u"MO-110 (Fuel system)"_s,
                           u"Yard loader HL 25"_s}))
        << "both engines have the fuel system";
    // A folder of its own keeps the filter set here from runs that use the common one.
    const QTemporaryDir data; // the filter stays
    // Here there is no serial number yet, so the criterion is switched on first and the value
    // added with Btn_neu instead of changed. The cab exists from 300 on, so 12 hides it and the
    // machine takes its place.
    EXPECT_EQ(Answers({u"--authoring"_s},
                      u"select Structure \"Whole catalogue\" \"Agricultural machines\" \"Yard loader HL 25\"\n"
                      "select PartsList Cab\nkey Return\nclick EditFilter\nclick Filter_Seriennummer_ExtText\n"
                      "click ...\nset ed_value 12\nclick Btn_neu\nclick btnSchliessen\nclick btnOk\nget Heading\n"_s,
                      data.path()),
              QStringList(u"Yard loader HL 25"_s))
        << "the cab of another machine is none of this one";
}

TEST(Viewer, GoesBackToTheAssembliesShownBefore)
{
    // Folders and a change of the filter are no steps on the way.
    const ProgramRun run = RunProgram({}, u"set edtModel HL25\nset edtSerNo 318\nclick Btn_start_Ser\n"
                                          "select PartsList \"Diesel engine 36 kW\"\nkey Return\n"
                                          "select PartsList \"Cooling system\"\nkey Return\nclick ShowEverything\n"
                                          "select Structure \"Yard loader HL 25\"\nget Contents\n"
                                          "click Back\nget Heading\nclick Back\nget Heading\nclick Back\nget Heading\n"
                                          "click Forward\nget Heading\nclick Back\nclick Back\n"_s);
    // The steps are machine, MO-200 and MO-120. From the folder, Back leads to MO-120, then to
    // MO-200, then to the machine; Forward gives MO-200. Of the last two clicks the first reaches
    // the machine again and the second finds no step left.
    EXPECT_TRUE(run.output.endsWith(u"Parts catalogue\nCircuit diagram\nDocumentation\nok\n"
                                    "ok\nMO-120 (Cooling system)\nok\nok\nMO-200 (Diesel engine 36 kW)\nok\n"
                                    "ok\nYard loader HL 25\nok\nok\nMO-200 (Diesel engine 36 kW)\nok\n"
                                    "ok\nerror: \"Back\" is disabled\n"_s))
        << qPrintable(run.output);
}

TEST(Viewer, KeepsTheBasketAndPrintsTheOrder)
{
    // Three runs share this folder: the first fills the basket, the second deletes the sender, the
    // third reads both back.
    const QTemporaryDir data;
    const ProgramRun order =
        RunProgram({},
                   u"config DATABASE\\Bestellung\\QuotationSystem False\nselect PageControl Search\nset Edit_M_TEXTNR "
                   u"\"Fuel filter\"\nclick ButtonStart\n"
                   "select TreeView 1020300\nclick btnOrder\ntype 4\nkey Return\nclick btnSchliessen\n"
                   "click btnOrder\nget Added\ntype 3\nkey Tab\nget Added\ntype \"Please by noon\"\nkey Return\n"
                   "get Total\nset Subject Spring\nclick btnSchliessen\n"_s,
                   data.path());
    // Ordering the part again adds one to the four. Typing 3 then sets the quantity instead of
    // adding to it, and leaving the field clears the message, hence the empty line. The total is 3
    // × 7.60 = 22.80.
    EXPECT_TRUE(order.output.contains(u"\nQuantity in the basket: 4 before, now 5\nok\nok\nok\n\nok\n"_s) &&
                order.output.contains(u"Total before tax: 22.80 EUR"_s))
        << qPrintable(order.output);
    RunProgram({}, u"trigger File \"Addresses for orders...\"\nselect Kinds Sender\nclick miDelete\nclick btnOk\n"_s,
               data.path());
    const ProgramRun later = RunProgram(
        {}, u"trigger File Basket...\nget Subject\nget Basket\nclick Print\nget lblPage\nget lblNote\n"_s, data.path());
    // Subject, quantity and note have outlived two restarts. The preview still opens without a
    // sender but says what is missing.
    EXPECT_EQ(later.output, u"ok\nSpring\nok\n1020300\tFuel filter\t3\tPlease by noon\t7.60 EUR\t22.80 EUR\nok\nok\n"
                            "1 / 1\nok\nThe sender or the recipient is missing here. You can enter both in the File "
                            "menu, \"Addresses for orders\".\nok\n"_s);
}

TEST(Viewer, AsksBeforeItOrdersWhatDoesNotFitTheOpenMachine)
{
    // The placeholder stands twice, for the search and for the row, and one call of arg fills
    // both.
    const QString order = u"set Edit_M_MATNR %1\nclick ButtonStart\nselect TreeView %1\nclick btnOrder\n"_s;
    // The question comes for 3020200 alone and is answered with No, so that part stays out.
    // 3020210 fits the machine and goes in unasked, with quantity 1.
    EXPECT_EQ(Answers({}, u"set edtModel HL20\nset edtSerNo 345\nclick Btn_start_Ser\ntrigger File Search...\n"_s +
                              order.arg(3020200) + u"get LabelInstruction\nclick btnNo\n"_s + order.arg(3020210) +
                              u"get Basket\n"_s),
              (QStringList{u"This does not fit what is shown now. Order it all the same?"_s,
                           u"3020210\tTyre 27x8.50-15\t1\t\t138.00 EUR\t138.00 EUR"_s}));
}

TEST(Viewer, MakesQuotationsAndOrdersOfTheBasket)
{
    const QTemporaryDir data;
    // Edits the current cell of a table; the Right keys before each use choose the column.
    const QString edit = u"key F2\ntype %1\nkey Return\n"_s;
    // Starting at the part number, two steps right reach the quantity, which becomes 3, and two
    // more the discount, which becomes 10 percent. The part removed from the quotation is expected
    // to be in the basket still.
    const ProgramRun quotation = RunProgram(
        {},
        u"select PageControl Search\nset Edit_M_MATNR 2010200\nclick ButtonStart\n"
        "select TreeView 2010200\nclick btnOrder\nclick btnSchliessen\n"
        "set Edit_M_MATNR 1020300\nclick ButtonStart\n"
        "select TreeView 1020300\nclick btnOrder\nclick Quote\n"
        "select Items 2010200\nclick RemoveItem\n"
        "select Items 1020300\nkey Right\nkey Right\n"_s +
            edit.arg(3) + u"key Right\nkey Right\n"_s + edit.arg(10) +
            u"select Notebook \"Additional charges\"\nclick AddCharge\nkey Right\n"_s + edit.arg(u"12.50"_s) +
            u"get Totals\nclick ChooseBill\nselect Addresses \"Industriering 7\"\nclick btnOk\n"
            "click btnOk\nget Basket\nclick btnSchliessen\nwindows\n"_s,
        data.path());
    // 3 × 7.60 = 22.80, less 10 percent is 20.52, plus the charge of 12.50 is 33.02. Tax at 19
    // percent is 6.27, which makes 39.29. The basket keeps just the part that the quotation has
    // not taken.
    EXPECT_TRUE(
        quotation.output.endsWith(u"Total before tax: 33.02    Tax: 6.27    Grand total: 39.29 EUR\n"
                                  "ok\nok\nok\nok\nok\n2010200\tReturn filter\t1\t\t21.50 EUR\t21.50 EUR\nok\nok\n"
                                  "MainWindow: \"Parts catalogue\"\nok\n"_s))
        << qPrintable(quotation.output);

    // The order that comes of it has neither the charges nor the discount.
    const ProgramRun order = RunProgram({},
                                        u"trigger File \"Quotations and orders...\"\nclick Order\nget Items\n"
                                        "get Totals\nclick Print\nget lblPage\nclick btnClose\nclick btnOk\n"
                                        "click Delete\nget LabelInstruction\nclick btnNo\n"
                                        "sql SELECT O_DISPID, O_UID FROM ORDERTAB WHERE O_OFTIME <> ''\n"_s,
                                        data.path());
    // Without discount and charge the sum is 22.80, the tax 4.33 and the total 27.13. The deletion
    // is declined, so the query at the end must still find the row with number 1.
    EXPECT_EQ(order.output, u"ok\nok\n1020300\tFuel filter\t3\t7.60\t0\t19\t22.80\t\nok\n"
                            "Total before tax: 22.80    Tax: 4.33    Grand total: 27.13 EUR\nok\nok\n1 / 1\nok\n"
                            "ok\nok\nok\nDelete quotation 1?\nok\nok\n"
                            "O_DISPID\tO_UID\n1\tK1\nok\n"_s);
}

TEST(Viewer, GoesFromAFoundPartToItsPlace)
{
    // Steps to the first row below and opens it. Three rounds after opening the part itself lead
    // down the tree to a place that can be gone to.
    const QString openNext = u"key Down\nkey Right\n"_s;
    const ProgramRun run =
        RunProgram({}, u"select PageControl Search\nset Edit_M_TEXTNR \"Fuel filter\"\nclick ButtonStart\n"
                       "select TreeView 1020300\nkey Right\n"_s +
                           openNext.repeated(3) + u"click ButtonGoTo\ncommands\nget Heading\n"_s);
    // The place found lies in the HL.20 under MO-100 and there in MO-110, so the heading must be
    // that of the fuel system.
    EXPECT_TRUE(run.output.endsWith(u"BP\tHL.20\t\tMO-100\t\tMO-110\t\nE\tMO-110\t\t1020300\t\nok\n"
                                    "MO-110 (Fuel system)\nok\n"_s))
        << qPrintable(run.output);
}

TEST(Catalogue, BecomesABook)
{
    const QTemporaryDir folder;
    const QString file = folder.filePath(u"book.pdf"_s);
    const ProgramRun run = RunProgram({}, u"save-catalogue %1 Katalog HY-100\n"_s.arg(file));
    EXPECT_EQ(run.output, u"pages: 6\nok\n"_s);
    // With "-" as the target pdftotext writes the text to its standard output, where RunTool can
    // take it.
    const QString text = QString::fromUtf8(RunTool(u"pdftotext"_s, {file, u"-"_s}));
    // One text comes from a parts list, the other from the page numbering, whose total has to
    // agree with the six pages reported above.
    for (const char *part : {"Hydraulic oil tank 30 l", "Page 3 of 6"})
        EXPECT_TRUE(text.contains(QLatin1StringView(part))) << part << '\n' << qPrintable(text);
}

TEST(Viewer, PrintsTheOpenPartsList)
{
    const ProgramRun run =
        RunProgram({}, u"set edtModel HL25\nset edtSerNo 120\nclick Btn_start_Ser\n"
                       "select Structure \"Yard loader HL 25\" \"Parts catalogue\" \"MO-100 (Diesel engine 18 kW)\"\n"
                       "trigger Print \"Parts list and visible drawing...\"\nget lblPage\nclick btnClose\n"
                       "trigger Print \"Parts list with all drawings...\"\nget lblPage\nclick btnClose\n"_s);
    EXPECT_EQ(run.exitCode, 0) << qPrintable(run.output);
    // The previews are opened one after the other, so their page counts must appear in this order:
    // one page with the visible drawing, two with all drawings.
    EXPECT_LT(run.output.indexOf(u"1 / 1"_s), run.output.indexOf(u"1 / 2"_s)) << qPrintable(run.output);
}

TEST(PrintLayouts, AreBuiltFromNothingAndKept)
{
    const QTemporaryDir data;
    const QString file = data.filePath(u"new.pdf"_s);
    // Adds the configuration and its parts one by one, names it New and prints with it in the same
    // run, before it has been read back from the data folder.
    const QString build =
        u"trigger File \"Print layouts\" Catalogues...\nclick Add\ntrigger \"Print configuration\"\ntype New\n"
        "key Return\nclick Add\ntrigger \"Section for parts lists\"\nclick Add\ntrigger \"Parts list type\"\n"
        "click Add\ntrigger Page\n"
        "click Add\ntrigger \"Parts list\"\nclick btnOk\n"
        "trigger File \"Print catalogue...\"\nselect lbxItems New\nclick btnOk\nget cbSprache1\nclick btnOk\nget lblPage\nclick btnClose\n"_s;
    const ProgramRun run = RunProgram({u"--authoring"_s}, build, data.path());
    EXPECT_EQ(run.exitCode, 0) << qPrintable(run.output);
    // The number of pages does not matter here, just that the preview has a first page.
    EXPECT_TRUE(run.output.contains(u"1 / "_s)) << qPrintable(run.output);
    // A second start, without authoring, has to find the layout by its name, which shows that it
    // was saved.
    EXPECT_EQ(RunProgram({}, u"save-catalogue %1 New HY-110\n"_s.arg(file), data.path()).output, u"pages: 1\nok\n"_s);
}
