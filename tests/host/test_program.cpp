/*
 * Drives the host program by scripts, in its authoring and its viewing form, and judges it by
 * output and exit code. Answers serves where the answers are enough; RunProgram gives the raw
 * text, in which an "ok" follows a command that succeeded and an "error:" line ends the run.
 * Several tests pass one folder to successive runs, so that what the first run stored decides what
 * the next one shows.
 */
#include "host/run_program.h"

#include "base/path_map.h"
#include "config/config_store.h"
#include "support/stored_temp_dir.h"

#include <QTemporaryDir>

TEST(Program, SpeaksTheLanguageThatIsChosen)
{
    const QTemporaryDir data;
    // After Deutsch is chosen the menu has German captions, so the way back leads through Datei
    // and Sprache. A trigger with the wrong caption would end the script.
    const QStringList answers = Answers({u"--authoring"_s},
                                        u"trigger File Language Deutsch\nconfig USER\\DataBaseSprache\n"
                                        "trigger Datei Sprache English\nwindows\n"_s,
                                        data.path());
    EXPECT_EQ(answers, (QStringList{u"DE"_s, u"MainWindow: \"catalogue.cvk (%1) - TESSARO Atelion\""_s.arg(
                                                 data.filePath(u"cataloghost/sample"_s))}));
    EXPECT_EQ(RunProgram({}, u"windows"_s).output, u"MainWindow: \"Parts catalogue\"\nok\n"_s);
}

TEST(Program, ShowsTheTextsOfTheCatalogueInLanguagesOfItsOwn)
{
    const QTemporaryDir data;
    const QString change = u"trigger File Language Français\n"_s;
    const QString show = u"set edtModel HL20\nset edtSerNo 345\nclick Btn_start_Ser\nget Heading\n"_s;
    const QStringList heading = {u"Chargeur de ferme HL 20"_s};
    // Only the first run chooses French. The second one gets the same folder and must find the
    // choice there.
    EXPECT_EQ(Answers({}, change + show, data.path()), heading);
    EXPECT_EQ(Answers({}, show, data.path()), heading);

    // An author does not choose for the others.
    const QString file = data.filePath(u"cataloghost/sample/catalogue.cvk"_s);
    // Reads the setting with a new configuration object at each call, so that it sees what the
    // file holds at that moment and not values kept from before.
    const auto inProject = [&] {
        TVakConfigNat config;
        config.SetMainConfigFile(PathMap::FromNative(file), true);
        return config.ReadString(u"USER\\DataBaseSprache"_s);
    };
    const QString before = inProject();
    const QString ask = u"config USER\\DataBaseSprache\n"_s;
    // The author's choice lasts into his next run, yet the project file keeps its old value: the
    // choice is stored in his data folder for him alone.
    EXPECT_EQ(Answers({u"--authoring"_s}, u"language FR\n"_s + ask, data.path()), QStringList(u"FR"_s));
    EXPECT_EQ(Answers({u"--authoring"_s}, ask, data.path()), QStringList(u"FR"_s));
    EXPECT_EQ(inProject(), before);
}

TEST(Program, ShowsMenusInLanguagesThatTheTextsLack)
{
    const QTemporaryDir data;
    const QString folder = data.filePath(u"new"_s);
    // Makes a catalogue whose texts have the given language, in a folder named after it such as
    // newDE, then goes to German and back to English by the menu. The check mark proves that
    // English can be chosen although the catalogue was not made with it. Returns the menu list for
    // further checks.
    const auto chooseEnglish = [&](const QString &textLanguage) {
        const QString name = folder + textLanguage;
        Answers({u"--authoring"_s}, u"new-catalogue \"%1\" New %2\n"_s.arg(name, textLanguage), data.path());
        const QStringList answers = Answers({name + u"/catalogue.cvk"_s},
                                            u"language DE\ntrigger Datei Sprache English\nmenus\n"_s, data.path());
        EXPECT_TRUE(answers.contains(u"File Language English (checked)"_s)) << qPrintable(answers.join(u'\n'));
        return answers;
    };
    EXPECT_FALSE(chooseEnglish(u"DE"_s).contains(u"File Language Français"_s)) << "the maker has not named it";
    chooseEnglish(u"FR"_s);
}

TEST(Program, OpensItsCommonForms)
{
    // The command without a name lists the forms, so the script below covers a new form without a
    // change here.
    const QStringList names = RunFormSamples(u"form"_s).output.split(u'\n', Qt::SkipEmptyParts);
    // Guards against a run that fails or lists next to nothing, with which the loop would test
    // hardly anything and still pass.
    ASSERT_GT(names.size(), 10);
    QString script;
    for (const QString &name : names.mid(0, names.size() - 1)) // without the "ok"
        script += u"form %1\ncomponents\n"_s.arg(name);
    const ProgramRun run = RunFormSamples(script);
    // A run stops at its first failure, so the end of the output tells which form it was.
    EXPECT_EQ(run.exitCode, 0) << qPrintable(run.output.right(500));
}

TEST(Program, RunsAJavaMachine)
{
    // The last line is no command and would fail if it were reached. Two "ok" lines, for the
    // property and for quit, show that the script ended there.
    const ProgramRun run = RunProgram({}, u"java-property java.specification.version\nquit\nnever run\n"_s);
    EXPECT_EQ(run.exitCode, 0);
    EXPECT_EQ(run.output, u"17\nok\nok\n"_s);
}

TEST(Program, EndsWithTheFirstFailure)
{
    // The second command must leave no trace in the output, as a script does not go on after a
    // failure.
    const ProgramRun run = RunProgram({}, u"get NoSuchThing\nwindows\n"_s);
    EXPECT_EQ(run.exitCode, 1);
    EXPECT_EQ(run.output, u"error: no open window shows \"NoSuchThing\"\n"_s);
}

TEST(Program, ShowsTheColumnsThatAuthorsSet)
{
    const StoredTempDir folder;
    const ProgramRun authoring = RunProgram({u"--authoring"_s},
                                            u"trigger File \"Parts lists and part search...\"\n"
                                            "select Types Assembly\n"
                                            "click ButtonDeleteColumn\n"
                                            "click btnOk\n"_s,
                                            folder.Native());
    EXPECT_EQ(authoring.exitCode, 0) << qPrintable(authoring.output);
    const ProgramRun viewer =
        RunProgram({},
                   u"set edtModel RL40\n"
                   "click Btn_start_Ser\n"
                   "select Structure \"Wheel loader RL 40\" \"Parts catalogue\" \"FA-100 (Front axle)\"\n"
                   "get PartsList\n"_s,
                   folder.Native());
    // The line break before the number demands that it opens its row, with no other column ahead
    // of it.
    EXPECT_TRUE(viewer.output.contains(u"\n3010100\tAxle housing\t1\tST"_s)) << qPrintable(viewer.output);
}

TEST(Program, ShowsTheSearchTabsThatAuthorsSet)
{
    const StoredTempDir folder;
    // The new page is added at the end of the list, and two clicks on btnUp bring it to the front.
    Answers({u"--authoring"_s},
            u"trigger File \"Parts lists and part search...\"\nselect Pages \"Search window\"\nclick btnNew\n"
            "select cbxPageId \"Circuit diagram search\"\nset EditTitle Diagrams\nclick btnOk\n"
            "click btnUp\nclick btnUp\nclick btnOk\n"_s,
            folder.Native());
    const QString components = RunProgram({}, u"trigger File Search...\ncomponents\n"_s, folder.Native()).output;
    // The tree lists children right after their parent, so both lines matched together mean that
    // EDocu is the first tab.
    EXPECT_TRUE(components.contains(u"QTabWidget Pages\n  QWidget EDocu\n"_s)) << qPrintable(components);
}

// The first thing that an unattended run asks of Java.
TEST(Program, SaysThatATableIsDamaged)
{
    const QTemporaryDir folder;
    const QString table = folder.filePath(u"uses.xls"_s);
    const QString log = folder.filePath(u"import.log"_s);
    QFile file(table);
    // The name promises a workbook, but the content is an HTML table without a single row.
    ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write("<html><table></table></html>") > 0);
    file.close();
    EXPECT_EQ(Answers({u"--authoring"_s}, u"call 300 ImportDocumentation %1 \"\" %2\n"_s.arg(table, log)),
              QStringList(u"0"_s));
    QFile written(log);
    ASSERT_TRUE(written.open(QIODevice::ReadOnly));
    // The log is UTF-16, and the decoder takes the byte order from a mark at its start if there is
    // one. The file is opened without text mode, which keeps the \r\n that the message is compared
    // with.
    const QString text = QStringDecoder(QStringDecoder::Utf16)(written.readAll());
    EXPECT_TRUE(text.contains(u"The file %1 cannot be read as a table\r\n"_s.arg(table))) << qPrintable(text);
}

TEST(Program, ShowsImportedPricesOfTheListThatIsChosen)
{
    const StoredTempDir folder;
    // The first row has a decimal comma, which the viewer later shows as 21.50. The second row
    // lacks its part number and must be reported as row 2, counted without the headings.
    folder.Write(u"prices.csv"_s, "number;price;currency;country\n3010500;21,5;CHF;CH\n;1;CHF;CH\n");
    // The separator has to be set before the wizard opens. On the page of the fields a column is
    // chosen first and then its meaning; column 1 is the current one at the start and needs no
    // choice.
    const QString authoring = u"config PELMAR\\IMPORT\\Preise\\PreisFelderFormat\\Trennzeichen 1\n"
                              "trigger Import \"Import prices...\"\n"
                              "type %1\n"
                              "click btnWeiter\n"
                              "click btnWeiter\n"
                              "select ComboSysFeld1 \"Part number\"\n"
                              "select ComboSpalte 2\nselect ComboSysFeld1 Price\n"
                              "select ComboSpalte 3\nselect ComboSysFeld1 \"Currency code\"\n"
                              "select ComboSpalte 4\nselect ComboSysFeld1 \"Country code\"\n"
                              "click btnWeiter\nclick btnStarten\nget ListBoxLog\nclick btnSchliessen\n"_s;
    const ProgramRun import =
        RunProgram({u"--authoring"_s}, authoring.arg(folder.Native(u"prices.csv"_s)), folder.Native());
    EXPECT_TRUE(import.output.contains(u"row: 2 Part number must not be empty"_s)) << qPrintable(import.output);
    const ProgramRun viewer =
        RunProgram({},
                   u"set edtModel RL40\n"
                   "click Btn_start_Ser\n"
                   "select Structure \"Wheel loader RL 40\" \"Parts catalogue\" \"FA-100 (Front axle)\"\n"
                   "trigger File \"Choose price list...\"\n"
                   "click All\n"
                   "select Grid1 CH\n"
                   "click btnOk\n"
                   "key Return\n" // the currency for quotations has changed, too
                   "get PartsList\n"_s,
                   folder.Native());
    // The tabs on both sides make sure that the price fills a field by itself and is not part of
    // another number.
    EXPECT_TRUE(viewer.output.contains(u"\t21.50\t"_s)) << qPrintable(viewer.output);
}

TEST(Program, RenamesACustomerOnlyWithHisOwnAddress)
{
    const QString name = u"Edit_E_Firma2: \"Jonas Bachmann\""_s;
    const QString shown = name + u" (disabled)"_s;
    const ProgramRun run = RunProgram({}, u"select PageControl Search\n"
                                          "set Edit_M_MATNR 1020300\nclick ButtonStart\nselect TreeView 1020300\n"
                                          "click btnOrder\nclick Quote\nclick ChooseBill\n"
                                          "select Addresses Wangen\nclick Edit\ncomponents\nkey Escape\n"
                                          "click NewAddress\ncomponents\nkey Escape\n"
                                          "select Addresses Isny\nclick Edit\ncomponents\nkey Escape\n"_s);
    // The disabled field contains the same text, so this count includes it. Of three forms two
    // show the name disabled, which leaves one, at his own address, where it can be changed.
    EXPECT_EQ(run.output.count(name), 3) << qPrintable(run.output);
    EXPECT_EQ(run.output.count(shown), 2) << "at each further one";
}
