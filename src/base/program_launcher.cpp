/*
 * Starts other programs through QProcess and opens documents with the desktop's own program.
 * StartDetached and Start both go through Prepare, which resolves program and folder and raises
 * before anything runs. Start gives the program a process group, and Close relies on that group to
 * end it together with its helpers; Run joins Start, a polling wait and Close. OpenDocument sorts
 * addresses by scheme and files by kind, raises or asks where needed, and hands the rest to Show,
 * which runs xdg-open and lets go of it with Release.
 */
#include "base/program_launcher.h"

#include "base/app_loop.h"
#include "base/file_types.h"
#include "base/path_map.h"
#include "base/program_starter.h"
#include "base/translation.h"
#include "base/user_interaction.h"
#include "base/wide_text.h"

#include <QMimeDatabase>

#include <cerrno>
#include <csignal>
#include <sys/prctl.h>
#include <unistd.h>

// The text joins the translated sentence with the system's words for the code. The code is kept as
// a number as well, because StartOrRaise puts it into a caller's own message.
EProgramStartError::EProgramStartError(const QString &program, int errorCode)
    : CVException(WideFormatText(TranslateWideText(u"!!Programm %s kann nicht gestartet werden"_s), {program}) +
                  u" ("_s + qt_error_string(errorCode) + u')'),
      m_errorCode(errorCode)
{
}

namespace
{
// The native path of a program that can be run.
QString FindProgram(const QString &program)
{
    // A bare name such as "xdg-open" is looked up on the search path; one with either kind of
    // slash is taken as a path and goes through PathMap.
    if (!program.contains(u'/') && !program.contains(u'\\')) {
        const QString found = QStandardPaths::findExecutable(program);
        if (found.isEmpty())
            throw EProgramStartError(program, ENOENT);
        return found;
    }
    const QString path = PathMap::ToNative(program);
    if (access(QFile::encodeName(path).constData(), X_OK) != 0)
        throw EProgramStartError(program, errno);
    // Folders carry the execute right too, as the right to enter them, so access alone would let
    // them pass.
    if (QFileInfo(path).isDir())
        throw EProgramStartError(program, EACCES);
    return path;
}

void Prepare(QProcess &process, const QString &program, const QStringList &arguments, const QString &workDir)
{
    process.setProgram(FindProgram(program));
    process.setArguments(arguments);
    // Without a folder the program inherits the current one. The check comes before the start, so
    // that a wrong or missing folder is reported as ENOTDIR and not as a general failure.
    if (!workDir.isEmpty()) {
        const QString folder = PathMap::ToNative(workDir);
        if (!QFileInfo(folder).isDir())
            throw EProgramStartError(program, ENOTDIR);
        process.setWorkingDirectory(folder);
    }
}
} // namespace

qint64 ProgramLauncher::StartDetached(const QString &program, const QStringList &arguments, const QString &workDir)
{
    QProcess process;
    Prepare(process, program, arguments, workDir);
    // The standard output is this program's, which answers scripts there.
    process.setStandardOutputFile(QProcess::nullDevice());
    // A detached program is not watched by QProcess: the id is all that the caller gets, and the
    // exit code is lost.
    qint64 processId = 0;
    if (!process.startDetached(&processId))
        throw EProgramStartError(program, ENOEXEC);
    return processId;
}

void ProgramLauncher::Start(QProcess &process, const QString &program, const QStringList &arguments,
                            const QString &workDir, const StartOptions &options)
{
    Prepare(process, program, arguments, workDir);
    // The modifier runs in the child between fork and exec, so the parent's id has to be captured
    // here, before the fork.
    process.setChildProcessModifier([endsWithThisProgram = options.endsWithThisProgram, parent = getpid()] {
        // A group of its own, because many programs are scripts that start the real one.
        setpgid(0, 0);
        // The death signal works only from the moment it is set. If this program ended before
        // that, the child already has another parent, getppid differs from the captured id, and
        // the child ends itself.
        if (endsWithThisProgram && (prctl(PR_SET_PDEATHSIG, SIGKILL) != 0 || getppid() != parent))
            _exit(1);
    });
    process.start(options.hasInput ? QIODevice::ReadWrite : QIODevice::ReadOnly);
    // Waits until exec has succeeded or failed, so that a failure is raised here and not noticed
    // later by the caller.
    if (!process.waitForStarted(-1))
        throw EProgramStartError(program, ENOEXEC);
}

void ProgramLauncher::Close(QProcess &process, int waitMs)
{
    // Start made the program the leader of its group, so its process id is the group's id too; the
    // minus sign in kill addresses the whole group.
    const auto group = pid_t(process.processId());
    if (group == 0)
        return; // it has ended
    kill(-group, SIGTERM);
    process.waitForFinished(waitMs);
    // Sent even when the program itself has closed in time, since helpers in its group may have
    // stayed behind. The wait after it collects the ended process, so that the caller can destroy
    // the QProcess.
    kill(-group, SIGKILL);
    process.waitForFinished(-1);
}

void ProgramLauncher::Release(std::unique_ptr<QProcess> process)
{
    // For a program that has ended, finished will not come again; the unique_ptr deletes the
    // object on return.
    if (process->state() == QProcess::NotRunning)
        return;
    // Its end would kill the program, so it owns itself until that has ended.
    QObject::connect(process.get(), &QProcess::finished, process.get(), &QObject::deleteLater);
    process.release();
}

ProgramLauncher::Result ProgramLauncher::Run(const QString &program, const QStringList &arguments,
                                             const QString &workDir, const std::function<bool()> &abort, int limitMs)
{
    constexpr int maxOutput = 1 << 20;
    constexpr int askMs = 20;

    QProcess process;
    process.setProcessChannelMode(QProcess::MergedChannels);
    Start(process, program, arguments, workDir);
    // Also runs when an exception leaves the function. After a normal end the process id is 0 and
    // Close does nothing; after an abort or the limit, the waiting time of 0 lets the kill follow
    // the request at once.
    const auto endAll = qScopeGuard([&] { Close(process, 0); });

    Result result;
    QElapsedTimer lastAsked;
    lastAsked.start();
    // waitForFinished also returns false for a process that has ended before, so the state is
    // asked too. Reading in each round keeps the pipe from filling up, which would block the
    // program.
    const auto hasEnded = [&] {
        const bool ended = process.waitForFinished(0) || process.state() == QProcess::NotRunning;
        result.output += process.readAll();
        // Keeps the tail: with 1,048,576 bytes held and 100 more read, the first 100 go.
        if (result.output.size() > maxOutput)
            result.output.remove(0, result.output.size() - maxOutput);
        // The clock restarts before the call, so abort is not asked more often than every 20 ms,
        // however often hasEnded runs. Once the program has ended, abort is not asked any more and
        // the exit code counts.
        if (!ended && abort && lastAsked.hasExpired(askMs)) {
            lastAsked.start();
            result.aborted = abort();
        }
        return ended || result.aborted;
    };
    if (!AppLoop::WaitUntil(hasEnded, limitMs))
        result.aborted = true;
    // For a crash QProcess gives the signal's number as exit code, so SIGKILL, 9, becomes 137. An
    // aborted run keeps 0, so callers must look at aborted first.
    if (!result.aborted)
        result.exitCode = process.exitCode() + (process.exitStatus() == QProcess::CrashExit ? 128 : 0);
    return result;
}

QStringList ProgramLauncher::SplitArguments(const QString &parameters)
{
    QStringList arguments;
    QString argument;
    bool isArgument = false; // "" is one too
    bool quoted = false;
    for (qsizetype i = 0; i < parameters.size(); ++i) {
        const QChar ch = parameters[i];
        // Blanks separate only outside quotes. Several in a row add no empty arguments, since
        // isArgument is false after the first.
        if (!quoted && (ch == u' ' || ch == u'\t')) {
            if (isArgument)
                arguments << std::exchange(argument, {});
            isArgument = false;
            continue;
        }
        isArgument = true;
        if (ch == u'\\') {
            // Before a quote, backslashes count in pairs: two give one "\" and the quote then
            // opens or closes, three give one "\" and a quote as text. Elsewhere, as in C:\Temp,
            // their number stays the same.
            qsizetype end = i;
            while (end < parameters.size() && parameters[end] == u'\\')
                ++end;
            const qsizetype count = end - i;
            const bool beforeQuote = end < parameters.size() && parameters[end] == u'"';
            argument += QString(beforeQuote ? count / 2 : count, u'\\');
            if (beforeQuote && count % 2 == 1)
                argument += parameters[end++];
            // The loop adds 1 itself, so i stays on the last character used up; a quote that was
            // not escaped is handled in the next round.
            i = end - 1;
        } else if (ch == u'"') {
            quoted = !quoted;
        } else {
            argument += ch;
        }
    }
    // The last argument has no blank behind it. Quotes still open at the end are closed by it.
    if (isArgument)
        arguments << argument;
    return arguments;
}

namespace
{
// MayOpen opens Shown without a question, asks the user about Unknown and refuses Starter.
enum class DocumentKind { Shown, Unknown, Starter };

// Scripts of all languages are a kind of programs for the system, packages and starters are not.
bool IsStarter(const QMimeType &type)
{
    // Compared with inherits, so types derived from one of these count as well; that is how
    // scripts without an entry of their own are found.
    static const QStringList types = {u"application/javascript"_s,
                                      u"application/vnd.debian.binary-package"_s,
                                      u"application/vnd.flatpak"_s,
                                      u"application/vnd.flatpak.ref"_s,
                                      u"application/vnd.flatpak.repo"_s,
                                      u"application/vnd.microsoft.portable-executable"_s,
                                      u"application/vnd.snap"_s,
                                      u"application/x-desktop"_s,
                                      u"application/x-executable"_s,
                                      u"application/x-java"_s,
                                      u"application/x-java-archive"_s,
                                      u"application/x-java-jnlp-file"_s,
                                      u"application/x-ms-dos-executable"_s,
                                      u"application/x-msi"_s,
                                      u"application/x-pie-executable"_s,
                                      u"application/x-rpm"_s,
                                      u"application/x-sharedlib"_s,
                                      u"text/vbscript"_s,
                                      u"text/x-ms-regedit"_s,
                                      u"text/x-python"_s};
    return !type.inherits(u"application/json"_s) && // a kind of scripts for the system
           std::ranges::any_of(types, [&](const QString &name) { return type.inherits(name); });
}

// Where Wine is installed, these start as well.
bool IsWindowsStarter(const QString &extension)
{
    // The extension alone decides, in upper or lower case: "Setup.LNK" counts whatever the file
    // holds.
    static const QStringList extensions = {u"bat"_s, u"cmd"_s, u"com"_s, u"hta"_s, u"lnk"_s, u"pif"_s,
                                           u"ps1"_s, u"scr"_s, u"vbe"_s, u"jse"_s, u"wsf"_s};
    return extensions.contains(extension, Qt::CaseInsensitive);
}

// What people have in their catalogues and desktops only show.
bool IsShown(const QMimeType &type)
{
    static const QStringList families = {u"application/vnd.lotus-"_s,
                                         u"application/vnd.ms-"_s,
                                         u"application/vnd.oasis.opendocument."_s,
                                         u"application/vnd.openxmlformats-officedocument."_s,
                                         u"application/vnd.stardivision."_s,
                                         u"application/vnd.sun.xml."_s,
                                         u"audio/"_s,
                                         u"image/"_s,
                                         u"message/"_s,
                                         u"model/"_s,
                                         u"text/"_s,
                                         u"video/"_s};
    static const QStringList types = {u"application/epub+zip"_s,
                                      u"application/gzip"_s,
                                      u"application/json"_s,
                                      u"application/msword"_s,
                                      u"application/oxps"_s,
                                      u"application/pdf"_s,
                                      u"application/postscript"_s,
                                      u"application/rtf"_s,
                                      u"application/vnd.apple.keynote"_s,
                                      u"application/vnd.apple.numbers"_s,
                                      u"application/vnd.apple.pages"_s,
                                      u"application/vnd.rar"_s,
                                      u"application/vnd.visio"_s,
                                      u"application/vnd.wordperfect"_s,
                                      u"application/winhlp"_s,
                                      u"application/x-7z-compressed"_s,
                                      u"application/x-lha"_s,
                                      u"application/x-mimearchive"_s,
                                      u"application/x-mswrite"_s,
                                      u"application/x-ole-storage"_s, // the system does not know ".msg"
                                      u"application/x-tar"_s,
                                      u"application/xhtml+xml"_s,
                                      u"application/xml"_s,
                                      u"application/zip"_s};
    // Unlike in IsStarter, the name itself must match or begin with a family. A type that is
    // merely derived from application/zip is not shown on that account and leads to the question.
    const QString name = type.name();
    return types.contains(name) ||
           std::ranges::any_of(families, [&](const QString &family) { return name.startsWith(family); });
}

// A file counts by its name as desktops see it, and by its content, which others look at. Only texts of such a name
// stay texts: their words can look like a script.
DocumentKind FindKind(const QString &path, QString &description)
{
    const QMimeDatabase types;
    const QMimeType type = types.mimeTypeForFile(path);
    const QMimeType content = types.mimeTypeForFile(path, QMimeDatabase::MatchContent);
    const QString extension = QFileInfo(path).suffix();
    // Gives the file's kind for messages: the type's description alone without an extension, "XYZ"
    // for an unknown type with the extension xyz, otherwise both, with the extension in brackets.
    description = extension.isEmpty() ? type.comment()
                  : type.isDefault()  ? UpperCaseText(extension)
                                      : u"%1 (%2)"_s.arg(type.comment(), UpperCaseText(extension));
    // Checked before IsShown, so a starter wins over a family such as "text/". A program renamed
    // to "manual.pdf" is found by its content; a "notes.txt" that begins like a shell script
    // passes, because that content is a kind of plain text too.
    if (IsWindowsStarter(extension) || std::ranges::any_of(types.mimeTypesForFileName(path), IsStarter) ||
        IsStarter(type) || (IsStarter(content) && !content.inherits(u"text/plain"_s)))
        return DocumentKind::Starter;
    // Systems do not know all drawings and films that catalogues have.
    const bool isShown = IsShown(type) || IsGearFileExt(extension) || IsMediaFileExt(extension);
    return isShown ? DocumentKind::Shown : DocumentKind::Unknown;
}

// A catalogue can be a stranger's, and what it calls a manual can be anything.
bool MayOpen(const QString &path)
{
    QString description;
    const DocumentKind kind = FindKind(path, description);
    const QString details = u"\r\n\r\n"_s + path;
    if (kind == DocumentKind::Starter)
        throw CVException(TranslateWideText(u"!!Diese Datei wird nicht geöffnet, weil sie Programme starten kann:"_s) +
                          u' ' + description + details);
    if (kind == DocumentKind::Shown)
        return true;
    const QString question = TranslateWideText(u"!!Die Art dieser Datei ist für ein Dokument ungewöhnlich: %1. Öffnen "
                                               "Sie sie nur, wenn Sie wissen, was sie ist. Soll sie geöffnet werden?"_s)
                                 .arg(description);
    return MessageDialogOwned(question + details, mtConfirmation, {mbYes, mbNo}, mbNo) == mbYes;
}
} // namespace

// Only the end of xdg-open tells whether the system has a program for it. On some desktops that is when the document is
// closed.
static bool Show(const QUrl &url)
{
    // Encoded and passed as one argument, so a blank in a file name arrives as %20 and splits
    // nothing.
    const QStringList arguments = {url.toString(QUrl::FullyEncoded)};
    if (FindCaller()) // browsers do not start with administrator rights, or give them to a stranger's page
        return StartForCaller(u"xdg-open"_s, arguments);
    auto process = std::make_unique<QProcess>();
    process->setStandardOutputFile(QProcess::nullDevice());
    process->setStandardErrorFile(QProcess::nullDevice());
    // The address is copied into the handler, which runs after Show has returned.
    QObject::connect(process.get(), &QProcess::finished, [url](int exitCode) {
        if (exitCode != 0)
            ShowErrorMessage(TranslateWideText(u"!!Auf diesem Rechner fehlt ein Programm, das dies öffnet:"_s) +
                             u"\r\n\r\n"_s + url.toDisplayString(QUrl::PreferLocalFile));
    });
    // Start raises when xdg-open itself is missing. Otherwise Show returns true at once, and a
    // later failure reaches the user only through the handler above.
    ProgramLauncher::Start(*process, u"xdg-open"_s, arguments);
    ProgramLauncher::Release(std::move(process));
    return true;
}

bool ProgramLauncher::OpenDocument(const QString &fileOrUrl)
{
    const QUrl url(fileOrUrl);
    if (url.scheme().size() > 1 && !url.isLocalFile()) { // not a drive letter
        static const QStringList schemes = {u"http"_s, u"https"_s, u"mailto"_s};
        // QUrl gives the scheme in lower case, so "HTTPS:" matches as well.
        if (!schemes.contains(url.scheme()))
            throw CVException(TranslateWideText(u"!!Adressen dieser Art werden nicht geöffnet:"_s) + u' ' + fileOrUrl);
        return Show(url);
    }
    const QFileInfo file(url.isLocalFile() ? url.toLocalFile() : PathMap::ToNative(fileOrUrl));
    if (!file.exists())
        return false;
    // False is kept for a missing file: when the user answers no, this returns true without
    // calling Show. Folders skip MayOpen.
    return (!file.isDir() && !MayOpen(file.absoluteFilePath())) || Show(QUrl::fromLocalFile(file.absoluteFilePath()));
}
