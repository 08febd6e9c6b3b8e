/*
 * Answers questions about the user, the machine, its processes and the command line from POSIX
 * calls, /proc, Qt and the registry store, in the form that Windows callers expect. The functions
 * keep no state of their own and mostly stand alone; the rights checks build on each other, and
 * both error texts go through SystemText. Failures mostly show as empty, zero or false results
 * instead of exceptions.
 */
#include "base/system_environment.h"

#include "base/number_date_text.h"
#include "base/path_map.h"
#include "base/paths.h"
#include "base/registry.h"
#include "base/wide_text.h"

#include <QFontDatabase>

#include <cerrno>
#include <csignal>
#include <cstring>
#include <dlfcn.h>
#include <grp.h>
#include <pwd.h>
#include <syslog.h>
#include <unistd.h>

bool IsUserAdmin()
{
    // The effective user counts, so a program that was started with raised rights is recognised
    // too.
    return geteuid() == 0;
}

bool CanBecomeAdministrator()
{
    if (IsUserAdmin() || !IsUacEnabled())
        return false;
    // The first call, with size 0, only gives the number of groups, and the second fills the list.
    // A failure gives -1, which max turns into an empty list and thus into false.
    std::vector<gid_t> groups(size_t(std::max(0, getgroups(0, nullptr))));
    groups.resize(size_t(std::max(0, getgroups(int(groups.size()), groups.data()))));
    return std::ranges::any_of(groups, [](gid_t group) {
        const struct group *entry = getgrgid(group);
        // getgrgid may reuse its storage, so the name is compared before the next group is looked
        // up. A group without an entry does not count.
        return entry && QByteArrayList{"sudo", "wheel", "admin"}.contains(entry->gr_name);
    });
}

bool IsUacEnabled()
{
    return !QStandardPaths::findExecutable(u"pkexec"_s).isEmpty();
}

QString GetLocalComputerName()
{
    return QSysInfo::machineHostName().section(u'.', 0, 0).left(15);
}

QString GetLoginUserName(bool withDomain, bool useComputerName)
{
    // Accounts of a domain are named "DOMAIN\name" by the system already. Some have only a number.
    const passwd *account = getpwuid(getuid());
    const QString name = account ? QString::fromLocal8Bit(account->pw_name) : u"QVD-Default-User-%1"_s.arg(getuid());
    if (!withDomain)
        return name.section(u'\\', -1);
    // A name that already holds a backslash has its domain and must not get a second one.
    return useComputerName && !name.contains(u'\\') ? GetLocalComputerName() + u'\\' + name : name;
}

quint64 TotalPhysicalMemory()
{
    // Each factor is widened before the multiplication, which could overflow a 32-bit long.
    return quint64(sysconf(_SC_PHYS_PAGES)) * quint64(sysconf(_SC_PAGESIZE));
}

double TimeZoneBiasDays()
{
    constexpr double secondsPerDay = 86400;
    // Qt counts the offset from UTC eastwards, hence the minus: two hours ahead of UTC gives -7200
    // / 86400, about -0.083. Daylight saving time is included while it applies.
    return -QDateTime::currentDateTime().offsetFromUtc() / secondsPerDay;
}

QString ModuleFileNameAnsi()
{
    Dl_info module = {};
    // Looks up the module that contains this very function, so a library finds its own file and
    // not that of the program that loaded it.
    dladdr(reinterpret_cast<const void *>(&ModuleFileNameAnsi), &module);
    return PathMap::FromNative(QFileInfo(QFile::decodeName(module.dli_fname)).absoluteFilePath());
}

QString GetIEVersion(bool full)
{
    const QString version = RegReadTextDef(RegistryStore::LocalMachine, u"Software\\Microsoft\\Internet Explorer"_s,
                                           u"Version"_s, u"11.0"_s);
    return full ? version : version.left(4);
}

bool IsIEVersionAtLeast(const QString &version)
{
    // A version that is registered as empty counts as no browser at all.
    const QString installed = GetIEVersion(true);
    return !installed.isEmpty() && CompareVersionStrings(installed, version) >= 0;
}

int GetComServerVersion(const QString &progId)
{
    const QString current = RegReadStringByRoot(0, progId + u"\\CurVer"_s, {}, {});
    // Text behind the last dot that is not a number gives 0, as a missing entry does.
    return current.section(u'.', -1).toInt();
}

QStringList FillFontNameList()
{
    return QFontDatabase::families();
}

void GetSystemFont(int kind, QFont &font)
{
    constexpr int smallCaption = 1;
    constexpr int messageBox = 4;
    // The two captions share the title font and the other kinds the general one. GetSystemFontName
    // passes a default font, whose family it returns for an unknown kind.
    if (kind >= 0 && kind <= messageBox)
        font = QFontDatabase::systemFont(kind <= smallCaption ? QFontDatabase::TitleFont : QFontDatabase::GeneralFont);
}

QString GetSystemFontName(int kind)
{
    QFont font;
    GetSystemFont(kind, font);
    return font.family();
}

QList<int> FindProcessIdsByExeName(const QString &exeName)
{
    QList<int> ids;
    const QString path = PathMap::ToNative(exeName);
    for (const QString &entry : QDir(u"/proc"_s).entryList(QDir::Dirs)) {
        bool isProcess = false;
        // Only the directories of /proc whose names are numbers belong to processes.
        const int id = entry.toInt(&isProcess);
        if (!isProcess)
            continue;
        QString program = QFile::symLinkTarget(u"/proc/"_s + entry + u"/exe"_s);
        if (program.isEmpty()) { // of another user
            QFile commandLine(u"/proc/"_s + entry + u"/cmdline"_s);
            // The arguments in cmdline are separated by zeros, so reading up to the first zero
            // gives the program alone.
            if (commandLine.open(QIODevice::ReadOnly))
                program = QFile::decodeName(commandLine.readAll().constData());
        }
        if (SameTextNoCase(program.section(u'/', -1), exeName) || SameTextNoCase(program, path))
            ids << id;
    }
    return ids;
}

bool TerminateProcessById(int id)
{
    // True means that the signal was sent; the process may still exist for a moment.
    return id > 0 && kill(id, SIGKILL) == 0; // other numbers stand for groups of processes
}

// Null for a code that the system does not know.
static const char *SystemText(int code)
{
    // strerror makes up a text even for an unknown code, so strerrordesc_np, which gives null
    // there, decides. The text still comes from strerror, because that one follows the language of
    // the locale.
    return strerrordesc_np(code) ? strerror(code) : nullptr;
}

QString LastErrorText()
{
    // Saved first, since the calls below may change errno.
    const int code = errno;
    if (code == 0)
        return {};
    const char *text = SystemText(code);
    return u"\r\n"_s + (text ? u"Message: "_s + QString::fromLocal8Bit(text) + u", "_s : QString()) +
           u"ErrorCode = 0x"_s + IntToHexText(code, 8);
}

QString SysErrorText(int code)
{
    const char *text = SystemText(code);
    return text ? QString::fromLocal8Bit(text) + u" (%1)"_s.arg(code) : QString();
}

void ReportEventLog(const QString &source, const QString &text, int kind, quint32 eventId)
{
    static constexpr int priorities[] = {LOG_ERR, LOG_WARNING, LOG_INFO};
    constexpr int failureAudit = 4;
    // The table is indexed by kind. Kind 3 lies outside of it and is reported as a successful
    // audit, like any other unlisted number.
    const int priority = kind >= 0 && kind < int(std::size(priorities)) ? LOG_USER | priorities[kind]
                         : kind == failureAudit                         ? LOG_AUTH | LOG_WARNING
                                                                        : LOG_AUTH | LOG_NOTICE;
    // The texts are passed as arguments, so percent signs in them are not read as format codes.
    syslog(priority, "%s: %s (%u)", qUtf8Printable(source), qUtf8Printable(text), eventId);
}

int LoadAvailableServerList(quint32, QStringList &list)
{
    constexpr int noBrowserService = 6118;
    list.clear();
    return noBrowserService;
}

QString CommandLineText()
{
    static const QRegularExpression beforeQuote(u"(\\\\*)\""_s), atEnd(u"(\\\\+)\\z"_s);
    QStringList parameters = QCoreApplication::arguments().mid(1);
    for (QString &parameter : parameters)
        parameter = u'"' + parameter.replace(beforeQuote, u"\\1\\1\\\""_s).replace(atEnd, u"\\1\\1"_s) + u'"';
    return parameters.join(u' ');
}

bool HasCommandLineSwitch(const QString &name)
{
    const QStringList parameters = QCoreApplication::arguments().mid(1);
    return std::any_of(parameters.begin(), parameters.end(), [&](const QString &parameter) {
        // A second slash marks a native path, so "/home/x" is no switch while "/quiet" is one.
        const bool isPath = parameter.startsWith(u'/') && parameter.indexOf(u'/', 1) > 0;
        // Only as many characters as name has are compared, so "log" also matches "-LogFile".
        return parameter.size() > 1 && (parameter[0] == u'-' || parameter[0] == u'/') && !isPath &&
               SameTextNoCase(QStringView(parameter).mid(1, name.size()), name);
    });
}
