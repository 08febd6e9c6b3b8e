/*
 * Takes the program from its command line to its exit code. RunHost first sets up what Qt reads
 * while the application is constructed, then builds the catalogue, the window and the script
 * commands. From there it prints the help, runs a job whose result becomes the exit code, or stays
 * in the event loop with the window and perhaps a script. The catalogue is opened by a call posted
 * to that loop. The objects live on the stack of RunHost, so their order of declaration decides
 * which of them goes first at the end.
 */
#include "host/program.h"

#include "host/authoring/table_exchange.h"
#include "host/catalogue.h"
#include "host/host_application.h"
#include "host/library/run_job.h"
#include "host/main_window.h"
#include "host/program_style.h"
#include "host/sample_catalogue.h"
#include "host/scripts/callback_commands.h"
#include "host/scripts/catalogue_commands.h"
#include "host/scripts/drawing_commands.h"
#include "host/scripts/media_commands.h"
#include "host/scripts/print_commands.h"
#include "host/scripts/program_commands.h"
#include "host/scripts/search_commands.h"
#include "host/scripts/window_commands.h"
#include "host/temporary_home.h"

#include "catalog/forms/document_services.h"
#include "catalog/forms/drawing_services.h"
#include "catalogprint/forms/catalogue_print.h"
#include "dbbackends/forms/configure_form.h"
#include "drawings/svg_scene.h"
#include "serialstart/filter_dialog.h"
#include "ui/message_dialogs.h"
#include "ui/program_colors.h"

#include "base/app_loop.h"
#include "base/host_services.h"
#include "base/java_vm.h"
#include "base/language_plugins.h"
#include "base/logs.h"
#include "base/path_map.h"
#include "base/system_environment.h"
#include "base/translation.h"
#include "base/unattended_run.h"
#include "config/language_table.h"
#include "config/path_settings.h"
#include "hostlink/automation_jobs.h"

#include <cstdio>
#include <pwd.h>
#include <unistd.h>

namespace
{
class OwnServices : public HostServices
{
public:
    explicit OwnServices(PluginLibrary &library) : m_library(&library) {}

    JNIEnv *GetJniEnv() override { return JavaVm::Env(); }
    QStringList GetHostValueList(const QString &name) override
    {
        return m_library ? m_library->valueLists.value(name) : QStringList();
    }
    QStringList GetHostTextList(const QString &name) override
    {
        return m_library ? m_library->textLists.value(name) : QStringList();
    }

private:
    // Becomes null when the library is destroyed; the lists are then empty.
    const QPointer<PluginLibrary> m_library;
};

// Timers of the system start programs without it.
void EnsureHome()
{
    // Goes by the effective user. A HOME that is set stays, and without an account entry it
    // remains unset.
    const passwd *account = getpwuid(geteuid());
    if (qEnvironmentVariableIsEmpty("HOME") && account)
        qputenv("HOME", account->pw_dir);
}

// What Qt says of a platform without windows, which is nobody's concern. Else a good job would make cron send a mail.
bool IsAboutMissingWindows(const QString &message)
{
    return message.contains("propagateSizeHints"_L1) || message.contains("XDG_RUNTIME_DIR"_L1);
}

// The handler that was in place before ours. RunHost sets it before it installs ReportMessage,
// which calls it without a check.
QtMessageHandler usualReport = nullptr;
bool isForDevelopers = true; // who runs a job wants to know why it failed, and nothing of a good one

void ReportMessage(QtMsgType type, const QMessageLogContext &context, const QString &message)
{
    // With a job only critical and fatal messages pass; otherwise all do except those about
    // missing windows.
    if (!IsAboutMissingWindows(message) && (isForDevelopers || type == QtCriticalMsg || type == QtFatalMsg))
        usualReport(type, context, message);
}

// Without a usable display Qt ends the program with several lines about its plug-ins; one is enough.
void ReportMissingDisplay(QtMsgType type, const QMessageLogContext &, const QString &message)
{
    const bool aboutDisplay = message.contains("platform plugin"_L1) || message.contains("connect to display"_L1);
    if (type == QtFatalMsg && aboutDisplay)
        fputs("cataloghost: there is no display to open a window on\n", stderr);
    else if (!aboutDisplay && !IsAboutMissingWindows(message))
        fprintf(stderr, "%s\n", qUtf8Printable(message));
    // Qt would abort after a fatal message. Leaving here ends the process with code 1 instead,
    // without running destructors.
    if (type == QtFatalMsg)
        _exit(1);
}

// Runs that nobody watches need no display.
void ChoosePlatform(std::span<char *> arguments)
{
    // Looks at the raw arguments, because the parser needs the application and the platform must
    // be chosen before that exists. Comparing only the beginning finds both "--script file" and
    // "--script=file".
    const bool watched = std::none_of(arguments.begin(), arguments.end(), [](const char *argument) {
        const QByteArrayView text(argument);
        return text == "--help" || text.startsWith("--script") || text.startsWith("--job");
    });
    // A display or a platform that the environment names has precedence.
    if (!watched && qEnvironmentVariableIsEmpty("DISPLAY") && qEnvironmentVariableIsEmpty("WAYLAND_DISPLAY") &&
        qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM"))
        qputenv("QT_QPA_PLATFORM", "offscreen");
}

// Without a file the sample.
void OpenCatalogue(Catalogue &catalogue, const QString &file)
{
    if (file.isEmpty())
        OpenSampleCatalogue(catalogue);
    else
        catalogue.Open(PathMap::FromNative(QFileInfo(file).absoluteFilePath()));
}

// With these the update manager starts the program.
bool IsUpdateSwitch(const QString &argument)
{
    return argument.startsWith("-UPDATE:"_L1) || argument == "-RESTARTAFTERUPDATE"_L1;
}

// Returns the exit code. Nobody can answer a message, whatever fails.
int RunJobAlone(MainWindow &window, const QStringList &job, const std::function<void()> &openCatalogue)
{
    const UnattendedRun unattended;
    try {
        // Stands outside the inner block, because the log written there needs the job. If this
        // call throws, only the message is shown and the result is 1.
        const AutomationJob &known = RequireJob(job.first());
        try {
            openCatalogue();
        } catch (const std::exception &e) { // the library, which writes the log else, is not asked
            ShowExceptionMessage(e);
            // The log gets the texts without the name in front, and the messages gathered up to
            // now, after the exception has been shown.
            JobLog(known, job.mid(1)).Complete(unattended.GetMessages());
            return 1;
        }
        RunJob(window.Library(), job);
        return 0;
    } catch (const std::exception &e) {
        ShowExceptionMessage(e);
        return 1;
    }
}

struct CommandLine {
    QString help; // the text, when it is asked for
    bool isAuthoring = false;
    bool isOlder = false;
    QString script;    // its file, or "-"
    QStringList job;   // its name and its texts
    QString catalogue; // the project file; empty: the sample
};

CommandLine ReadCommandLine(const QCoreApplication &application)
{
    QCommandLineParser parser;
    parser.setApplicationDescription(u"Opens machine-parts catalogues."_s);
    // An option of our own, not the built-in one of the parser, which would print and end the
    // program before RunHost can add the jobs and script commands.
    const QCommandLineOption help(u"help"_s, u"Show this text."_s);
    const QCommandLineOption authoring(u"authoring"_s, u"Start the authoring program in place of the viewer."_s);
    const QCommandLineOption script(u"script"_s, u"Run the commands of a file; - is standard input."_s, u"file"_s);
    const QCommandLineOption job(u"job"_s, u"Let the authoring program do a job by itself, with the texts, and end."_s,
                                 u"name"_s);
    const QCommandLineOption older(u"older-program"_s, u"Offer the library only what programs of years ago did."_s);
    parser.addOptions({authoring, older, script, job, help});
    parser.addPositionalArgument(u"catalogue"_s, u"Project file to open in place of the sample catalogue."_s,
                                 u"[FILE.cvk [TEXT...]]"_s);
    QStringList arguments = application.arguments();
    // The parser ends the program at options that it does not know, so these are taken out first.
    arguments.removeIf(IsUpdateSwitch);
    parser.process(arguments);
    const QStringList texts = parser.positionalArguments();
    // The first text is the catalogue and the rest belong to the job: "--job name a.cvk x y" gives
    // the catalogue a.cvk and the job name, x, y. A job implies authoring, even without that
    // option.
    return {.help = parser.isSet(help) ? parser.helpText() : QString(),
            .isAuthoring = parser.isSet(authoring) || parser.isSet(job),
            .isOlder = parser.isSet(older),
            .script = parser.value(script),
            .job = parser.isSet(job) ? QStringList(parser.value(job)) + texts.mid(1) : QStringList(),
            .catalogue = texts.value(0)};
}

void AddScriptCommands(ScriptRunner &script, MainWindow &window, Catalogue &catalogue)
{
    for (const QList<ScriptCommand> &commands :
         {WindowCommands(script), ProgramCommands(window), CatalogueCommands(catalogue), DrawingCommands(catalogue),
          CallbackCommands(window.Library()), TableCommands(catalogue, window.Library()), SearchCommands(catalogue),
          PrintCommands(catalogue), MediaCommands(catalogue)})
        script.AddCommands(commands);
}

void ShowUpdatesAtStart(MainWindow &window)
{
    // The switch was removed only from the copy of the arguments that went to the parser, so it
    // can still be asked for here.
    if (HasCommandLineSwitch(u"UPDATE:"_s))
        window.ShowUpdates();
    else
        window.ShowNewUpdates();
}
} // namespace

int RunHost(int argc, char **argv, QList<ScriptCommand> (*moreCommands)(Catalogue &))
{
    // This and ChoosePlatform change environment variables, which must be done before the
    // application is constructed.
    EnsureHome();
    ChoosePlatform(std::span(argv, size_t(argc)));
    // Stands in only while the application is constructed, which is when Qt reports a missing
    // display. The handler it replaces is kept for ReportMessage.
    usualReport = qInstallMessageHandler(ReportMissingDisplay);
    HostApplication application(argc, argv);
    qInstallMessageHandler(ReportMessage);
    QApplication::setStyle(new ProgramStyle);
    ApplyTheme();
    const CommandLine wanted = ReadCommandLine(application);
    const bool isJob = !wanted.job.isEmpty();
    const bool isScript = !wanted.script.isEmpty();
    // Can be set only now that the command line is read; messages before this are not held back
    // for a job.
    isForDevelopers = !isJob;

    std::optional<TemporaryHome> home; // authors have keys in theirs that must not be lost
    // A job counts as authoring, so it too works in the real home. The temporary one lasts until
    // RunHost returns.
    if (!wanted.isAuthoring)
        home.emplace();
    PathSettings::Load().Apply();
    // The last to go: what uses Java stands below.
    const auto endJava = qScopeGuard([] { JavaVm::Destroy(); });
    // Registered by its address. Declared above the catalogue and the window, it outlives both.
    TCVLPluginManager languages;
    InstallLanguagePluginManager(&languages);
    Catalogue catalogue(wanted.isAuthoring);
    MainWindow window(wanted.isAuthoring ? Role::Authoring : Role::Viewer, catalogue, wanted.isOlder);
    InstallUserWindows(&window);
    InstallCataloguePrint(catalogue.Config());
    if (!isJob) // else nobody can log in
        InstallDatabaseDialogs();
    InstallDrawingServices();
    InstallDocumentServices();
    InstallViewerFilterDialog();
    // Declared after the window and the catalogue that its commands are made from, so it is
    // destroyed before them.
    ScriptRunner script;
    AddScriptCommands(script, window, catalogue);
    if (moreCommands)
        script.AddCommands(moreCommands(catalogue));
    // Waits until all commands are added, as their help is part of the text. No catalogue is
    // opened for it.
    if (!wanted.help.isEmpty()) {
        printf("%s\nJobs, with their texts:\n%s\n"
               "Commands of a script, one a line; double quotes hold words together:\n%s",
               qUtf8Printable(wanted.help), qUtf8Printable(DescribeAutomationJobs()), qUtf8Printable(script.Help()));
        return 0;
    }

    try {
        window.SetLanguage(GetLanguageOfComputer());
        window.ShowWhileOpening();
        JavaVm::Start(JavaVm::AllJars());
        HostServices::Install(std::make_unique<OwnServices>(window.Library()));
        if (isScript)
            script.Start(wanted.script);
    } catch (const std::exception &e) {
        // Throws the caught exception again in the place where the catalogue would be opened. A
        // failed start is thus shown and written to the log of the job like a failed opening, and
        // gives 1.
        if (isJob)
            return RunJobAlone(window, wanted.job, [] { throw; });
        // A script has its errors on the standard error stream, where its caller can read them,
        // and not in a window.
        if (isScript)
            fprintf(stderr, "cataloghost: %s\n", qUtf8Printable(GetExceptionTextW(e)));
        else
            ReportUnhandled(e);
        return 1;
    }
    // From the event loop, so that people and scripts can answer what is asked meanwhile.
    AppLoop::Post(&window, [&] {
        // Runs on each way out, also when opening the catalogue throws or a job ends the loop.
        const auto ended = qScopeGuard([&] { window.OpeningEnded(); });
        const auto openCatalogue = [&] { OpenCatalogue(catalogue, wanted.catalogue); };
        // The loop is running by now, so this makes exec return the result of the job. Called
        // before exec, it would have no effect.
        if (isJob)
            return QApplication::exit(RunJobAlone(window, wanted.job, openCatalogue));
        openCatalogue();
        // Only the viewer has a temporary home to tell of.
        if (home)
            home->TellUser();
        PrepareSvgScenes();
        // Authors and scripts are not shown updates; a job has left already.
        if (!wanted.isAuthoring && !isScript)
            ShowUpdatesAtStart(window);
    });
    // The posted call refers to local variables. They stay valid because RunHost waits here until
    // the loop ends.
    return QApplication::exec();
}
