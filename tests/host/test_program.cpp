#include "base/exceptions_streams.h"

#include <QProcess>

namespace
{
struct Outcome {
    int exitCode;
    QString output;
};

// Starts the real program and gives it the script on standard input.
Outcome RunProgram(const QStringList &arguments, const QString &script)
{
    QProcess program;
    program.setProcessChannelMode(QProcess::ForwardedErrorChannel);
    program.start(QStringLiteral(BUILD_DIR "/bin/cataloghost"), arguments + QStringList{u"--script"_s, u"-"_s});
    program.write(script.toUtf8());
    program.closeWriteChannel();
    const bool ended = program.waitForFinished(60000) && program.exitStatus() == QProcess::NormalExit;
    return {ended ? program.exitCode() : -1, QString::fromUtf8(program.readAllStandardOutput())};
}
} // namespace

TEST(Program, SpeaksTheLanguageThatIsChosen)
{
    const Outcome run =
        RunProgram({}, u"trigger Datei Sprache English\nmenus\nget NoCatalogue\nlanguage DE\nwindows\n"_s);
    EXPECT_EQ(run.exitCode, 0);
    EXPECT_EQ(run.output, u"ok\n"
                          "File Language Deutsch\nFile Language English (checked)\nFile Exit\nok\n"
                          "No catalogue is open.\nok\n"
                          "ok\n"
                          "MainWindow: Teilekatalog\nok\n"_s);
    EXPECT_EQ(RunProgram({u"--authoring"_s}, u"windows"_s).output, u"MainWindow: Katalogbearbeitung\nok\n"_s);
}

TEST(Program, OpensItsCommonForms)
{
    const QStringList names = RunProgram({}, u"form"_s).output.split(u'\n', Qt::SkipEmptyParts);
    ASSERT_GT(names.size(), 10);
    QString script;
    for (const QString &name : names.mid(0, names.size() - 1)) // without the "ok"
        script += u"form %1\ncomponents\n"_s.arg(name);
    const Outcome run = RunProgram({}, script);
    EXPECT_EQ(run.exitCode, 0) << qPrintable(run.output.right(500));
}

TEST(Program, RunsAJavaMachine)
{
    const Outcome run = RunProgram({}, u"java-property java.specification.version\nquit\nnever run\n"_s);
    EXPECT_EQ(run.exitCode, 0);
    EXPECT_EQ(run.output, u"17\nok\nok\n"_s);
}

TEST(Program, EndsWithTheFirstFailure)
{
    const Outcome run = RunProgram({}, u"get NoSuchThing\nwindows\n"_s);
    EXPECT_EQ(run.exitCode, 1);
    EXPECT_EQ(run.output, u"error: no open window shows \"NoSuchThing\"\n"_s);
}
