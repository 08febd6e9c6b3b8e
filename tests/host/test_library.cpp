/*
 * Checks the plugin library from outside. One test reads its symbol table with nm; the others
 * start the program through Answers with arguments and a script of one command per line, and
 * compare the lines that come back. Answers arrive in the order of the commands, so an expected
 * list can be read beside its script.
 */
#include "host/run_program.h"

#include "base/path_map.h"

#include <QProcess>
#include <QTemporaryDir>

// The library in the real program: what it shows has come through the boundary.

TEST(Library, ExportsNothingOfItsOwnButThreeFunctions)
{
    QProcess list;
    // nm sorts by name unless told otherwise, hence the alphabetical order of the expected list.
    // One more global symbol defined in the library fails the test.
    list.start(u"nm"_s, {u"-D"_s, u"--extern-only"_s, u"--defined-only"_s,
                         QStringLiteral(BUILD_DIR "/bin/libcatalogplugin.so")});
    // -1 waits without a time limit. The result is also false when nm cannot be started, so the
    // test ends here and not with a puzzling empty list.
    ASSERT_TRUE(list.waitForFinished(-1));
    QStringList names;
    for (const QByteArray &line : list.readAllStandardOutput().split('\n')) {
        // The output ends with a line break, which leaves an empty last piece after the split. The
        // name follows the last blank of a line.
        if (!line.isEmpty())
            names << QString::fromLatin1(line.mid(line.lastIndexOf(' ') + 1));
    }
    EXPECT_EQ(names, (QStringList{u"GetUTF8Mode"_s, u"InitW"_s, u"SetUTF8Mode"_s}));
}

TEST(Library, AddsItsCommandsInTheLanguageOfTheUser)
{
    EXPECT_EQ(Answers({},
                      u"trigger Brannok \"Fallback language for the documentation...\"\nwindows\nclick btnAbbrechen\n"
                      "language DE\n"
                      "trigger Brannok \"Rückfallsprache für Dokumentation einstellen...\"\nwindows\n"
                      "click btnAbbrechen\nlanguage EN\n"_s),
              (QStringList{u"FormFallBackLanguage: \"Fallback language for the documentation\" (modal)"_s,
                           u"MainWindow: \"Parts catalogue\""_s,
                           u"FormFallBackLanguage: \"Rückfallsprache für Dokumentation einstellen\" (modal)"_s,
                           u"MainWindow: Teilekatalog"_s}));
    EXPECT_EQ(
        Answers({u"--authoring"_s}, u"trigger Plug-ins \"Brannok - Preview start dialog...\"\nwindows\n"_s).first(),
        u"FormBrannokStartDlgEinstiegMain: \"Open the catalogue\" (modal)"_s);
}

TEST(Library, TakesPathsFromScriptsAsFromPeople)
{
    const QTemporaryDir data, updates;
    const QString script = u"trigger Plug-ins \"Brannok - Create updates...\"\nset edDir_Download %1\nclick btnOk\n"
                           "config PELMAR\\Update\\Downloadpath\n"_s;
    // The script types a native path, while the setting read back by config has the form that
    // FromNative gives.
    EXPECT_EQ(Answers({u"--authoring"_s}, script.arg(updates.path()), data.path()).last(),
              PathMap::FromNative(updates.path()));
}

TEST(Library, AnswersTheProgram)
{
    // All calls run in one script, and their answers are joined to one list. A case must therefore
    // list every answer of its call, as the four of 440, or the comparison of those after it
    // shifts.
    const struct {
        const char *call;
        QStringList answers;
    } cases[] = {
        // Versions that the library accepts
        {"304 6.0.27.0", {u"-1"_s}},
        {"304 6.0.26.9", {u"0"_s}},
        {"304 6.1", {u"-1"_s}},
        {"304 5.9.0.0", {u"0"_s}},
        // Headings: their texts, and one of a machine
        {"436", {u"2"_s}},
        {"440 0 DE 100", {u"BrannokExtension"_s, u"HeaderText"_s, u"BRANNOK Online"_s, u"Überschrift Funktion "_s}},
        {"1024 0 HeaderText2 list:HL.25|MO-100 list:| list:00001| MO-100 \"\" 0 0 0 100", {u"1-299"_s}},
        {"1024 0 HeaderText2 list:HL.25 list: list: MO-100 \"\" 0 0 0 100", {u"01.00.00"_s}},
        // Texts of the program
        {"88 !!Teilekatalog", {u"Parts catalogue"_s, u"-1"_s}},
        {"288 MAT list:M_MATNR|1", {u"-1"_s}},
    };
    QString script;
    QStringList expected;
    for (const auto &[call, answers] : cases) {
        script += u"call "_s + QString::fromUtf8(call) + u'\n';
        expected += answers;
    }
    EXPECT_EQ(Answers({}, script), expected);
}

TEST(Library, ShowsItsFailuresAndGoesOn)
{
    // The message of the failed call is read from its window, which has to be closed before the
    // next call. The 2 is what 436 answers without a failure before it.
    EXPECT_EQ(Answers({}, u"call 200 5\nget LabelInstruction\nclick btnOk\ncall 436\n"_s),
              (QStringList{u"Indexfehler bei Handles (DoRelInfoFree)"_s, u"2"_s}));
}

TEST(Library, WorksWithOlderPrograms)
{
    const QStringList answers = Answers({u"--older-program"_s}, u"set edtModel HL20\nset edtSerNo 345\n"
                                                                "click Btn_start_Ser\ncommands\nget Heading\n"_s);
    EXPECT_EQ(answers, (QStringList{u"start\tHL.20\t"_s, u"E\tHL.20\t\t\t"_s, u"Yard loader HL 20"_s}));
}
