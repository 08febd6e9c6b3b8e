/*
 * Writes log lines to a rolling set of files and records failures that nobody handled. WriteLine
 * checks the folder, appends to the newest file or begins another, and then removes the oldest
 * ones beyond the limit. Failures go to a file of their own through LogAndShowException;
 * ReportUnhandled shows them itself when that method declines.
 */
#include "base/logs.h"

#include "base/file_system.h"
#include "base/number_date_text.h"
#include "base/registry.h"
#include "base/text_files.h"
#include "base/user_interaction.h"

#include <dlfcn.h>
#include <link.h>

TVakLog::TVakLog() : Directory(GetApplicationDir() + u"\\Log"_s) {}

void TVakLog::WriteLine(const QString &line)
{
    if (!CheckLogDirectory())
        return;
    try {
        // Looked up anew for every line, so that programs sharing the folder follow to a file that
        // one of them has begun.
        m_currentFile = GetNewestLogFile();
        if (m_currentFile.isEmpty() || IsLogFileFull(m_currentFile)) {
            const QString time = QDateTime::currentDateTime().toString(u"_yyyyMMdd_hhmmss"_s);
            // Has to match GetFileMask, or ListLogFiles would not find the file and the next line
            // would begin yet another.
            m_currentFile = Directory + u'\\' + Prefix + time + u".log"_s;
        }
        TUnicodeFileWriter writer;
        writer.SetEncodingKind(ekUtf8Bom);
        writer.OpenFile(m_currentFile, true);
        writer.WriteLine(line);
        writer.CloseFile();
        // Runs after writing, so a file just begun counts towards MaxFiles.
        DeleteOldFiles();
    } catch (const std::exception &e) {
        if (IsOptional)
            return;
        throw CVException(u"Fehler beim Schreiben der Logdatei: "_s + GetExceptionTextW(e));
    }
}

QString TVakLog::FormatLine(const QString &text, TMessageLogType kind, bool withTime) const
{
    if (text.isEmpty() || text == "----------"_L1)
        return text;
    QString line;
    if (withTime)
        line += u'[' + DateTimeToIsoText(Now()) + u"] "_s;
    if (!LinePrefix.isEmpty())
        line += LinePrefix + u' ';
    if (kind == mlWarning)
        line += u"[W] "_s;
    else if (kind == mlError)
        line += u"[E] "_s;
    // The order is time, LinePrefix, kind, text, as in "[time] prefix [E] text".
    return line + text;
}

bool TVakLog::CheckLogDirectory()
{
    // A missing folder is created, an existing one only tested.
    const bool usable = UniDirectoryExists(Directory) ? IsDirectoryWritable(Directory) : UniForceDirectories(Directory);
    if (!usable && !m_warned && !IsOptional) {
        m_warned = true;
        ShowErrorMessage(u"Cannot write log file!"_s);
    }
    return usable;
}

bool TVakLog::DeleteOldFiles()
{
    if (MaxFiles == -1 || !UniDirectoryExists(Directory))
        return true;
    QStringList files = ListLogFiles();
    bool deleted = true;
    // The list runs from oldest to newest. A name leaves it even when its deletion fails, so the
    // loop ends in any case.
    while (files.size() > MaxFiles)
        deleted &= UniDeleteFile(files.takeFirst());
    return deleted;
}

QStringList TVakLog::ListLogFiles() const
{
    QStringList files = ListFilesInDirectory(Directory, GetFileMask());
    SortFilesByDate(files, false);
    return files;
}

QString TVakLog::GetNewestLogFile() const
{
    const QStringList files = ListLogFiles();
    return files.isEmpty() ? QString() : files.last();
}

bool TVakLog::IsLogFileFull(const QString &fileName) const
{
    // The division drops the remainder: with a limit of 500, a file of 511999 bytes gives 499 and
    // takes another line, while one of 512000 is full. The last line may therefore carry a file
    // past the limit.
    return MaxSizeKB != -1 && QueryFileSize(fileName) / 1024 >= MaxSizeKB;
}

// A program always logs; the library only when the map file beside it switches that on. Looked up once.
static bool IsCrashLogEnabled()
{
    static const bool enabled = [] {
        Dl_info module = {};
        link_map *loaded = nullptr;
        // Asks for the module that contains this very function, which is the library when the code
        // runs inside one. For "/opt/app/libx.so" the file looked for is "/opt/app/libx.map".
        if (!dladdr1(reinterpret_cast<void *>(&IsCrashLogEnabled), &module, reinterpret_cast<void **>(&loaded),
                     RTLD_DL_LINKMAP))
            return false;
        const QString library = QFile::decodeName(loaded->l_name); // empty for the program itself
        const QFileInfo file(library);
        return library.isEmpty() || QFileInfo::exists(file.path() + u'/' + file.completeBaseName() + u".map"_s);
    }();
    return enabled;
}

bool LogAndShowException(const std::exception &e)
{
    const QString message = GetExceptionTextW(e);
    // An exception without a text is neither logged nor shown here.
    if (message.isEmpty() || !IsCrashLogEnabled())
        return false;
    // Only CVException carries a stack trace; for other exceptions that part of the entry stays
    // empty.
    const auto *own = dynamic_cast<const CVException *>(&e);
    const QStringList entry = {QDateTime::currentDateTime().toString(u"dd.MM.yyyy hh:mm"_s), {}, message, {},
                               own ? own->StackTrace().join(u"\r\n"_s) : QString(),          {}, u"---"_s};
    try {
        WriteTextToFileCapped(GetPersonalFolder() + u"\\QVDFail.log"_s, entry.join(u"\r\n"_s), true, 1 << 20, true);
    } catch (const std::exception &writing) {
        // The failure itself still has to be shown.
        qWarning("QVDFail.log: %s", qUtf8Printable(GetExceptionTextW(writing)));
    }
    ShowExceptionMessage(e);
    return true;
}

void ReportUnhandled(const std::exception &e)
{
    if (!LogAndShowException(e))
        ShowExceptionMessage(e);
}
