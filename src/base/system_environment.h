#pragma once

#include <QFont>

// What the library asks of the system that it runs on.

// Rules that depend on the age of the system get the answers of a new one.
constexpr bool IsWindowsNT()
{
    return true;
}
constexpr bool IsWindows2000OrLater()
{
    return true;
}
constexpr bool IsWindowsXPOrLater()
{
    return true;
}
constexpr bool IsWindowsVistaOrLater()
{
    return true;
}
constexpr bool Is64BitWindows()
{
    return sizeof(void *) == 8;
}

// Whether the program runs with the rights of the administrator.
bool IsUserAdmin();
// Whether the user can be asked to confirm such rights for one program (see ShellExecuteVerb).
bool IsUacEnabled();
// Whether that would help: the system asks only the members of some groups for their own password.
bool CanBecomeAdministrator();
// The account's name, never empty; withDomain puts its domain in front, "DOMAIN\name". An account without one gets the
// computer's name there, but only with useComputerName.
QString GetLoginUserName(bool withDomain, bool useComputerName = false);
QString GetLocalComputerName(); // at most 15 characters
quint64 TotalPhysicalMemory();  // bytes
// UTC minus local time at present, in days.
double TimeZoneBiasDays();
// The full name of this library, in the stored form.
QString ModuleFileNameAnsi();

// The browser is a new one unless the registry says otherwise. Only the first 4 characters unless full.
QString GetIEVersion(bool full);
bool IsIEVersionAtLeast(const QString &version);
// 12 for "Word.Application.12"; 0 when no version is registered.
int GetComServerVersion(const QString &progId);

// The installed font families.
QStringList FillFontNameList();
// 0 caption, 1 small caption, 2 menu, 3 status bar, 4 message box; any other kind leaves the font alone.
void GetSystemFont(int kind, QFont &font);
QString GetSystemFontName(int kind);

// By the name of the program's file or its full path, stored or native, in any letter case.
QList<int> FindProcessIdsByExeName(const QString &exeName);
// Ends the process at once; false when that is not possible.
bool TerminateProcessById(int id);

// For errno as it stands: empty for 0, else a line break, the system's text and the code.
QString LastErrorText();
// The system's text with the code in brackets; empty for an unknown code.
QString SysErrorText(int code);
// Kind: 0 error, 1 warning, 2 information, 4 failed audit, any other successful audit.
void ReportEventLog(const QString &source, const QString &text, int kind, quint32 eventId);
// The servers of a type (4: SQL) that the network's browser service reports, and its status. This system has no such
// service, which gives 6118 and no servers.
int LoadAvailableServerList(quint32 serverType, QStringList &list);

// The program's parameters in one line, those with a blank in double quotes.
QString CommandLineText();
// Whether a parameter is "-" or "/" and a word that begins with the switch, in any letter case.
bool HasCommandLineSwitch(const QString &name);
