/*
 * Makes the messages of the library's exceptions and records where they were raised. The file and
 * stream classes pass a marked text, a path and an error number to FileFailure or StreamFailure,
 * which translate the text and add the reason from SystemErrorText; the finished text goes to
 * CVException. That constructor stores bare addresses, and StackTrace looks up their names only
 * when asked.
 */
#include "base/exceptions.h"

#include "base/path_map.h"
#include "base/translation.h"

#include <cxxabi.h>
#include <dlfcn.h>
#include <execinfo.h>

// The UTF-8 copy is a member because what() hands out a pointer into it. At most 40 frames fit;
// callers further out are cut off.
CVException::CVException(const QString &message)
    : m_message(message), m_utf8(message.toUtf8()), m_frameCount(backtrace(m_frames.data(), int(m_frames.size())))
{
}

QStringList CVException::StackTrace() const
{
    QStringList lines;
    // Frame 0 is the constructor that called backtrace, so the trace begins with its caller.
    for (int i = 1; i < m_frameCount; ++i) {
        const auto address = quintptr(m_frames[i]);
        Dl_info info = {};
        dladdr(m_frames[i], &info);
        QString symbol;
        if (info.dli_sname) {
            int status = 0;
            // __cxa_demangle allocates with malloc, hence free as the deleter. A plain C name
            // gives a nonzero status and is shown as it stands.
            std::unique_ptr<char, decltype(&free)> name(abi::__cxa_demangle(info.dli_sname, nullptr, nullptr, &status),
                                                        &free);
            symbol = QString::fromLatin1(status == 0 ? name.get() : info.dli_sname) +
                     QString::asprintf(" + 0x%lx", ulong(address - quintptr(info.dli_saddr)));
        }
        // Where dladdr finds no module, info stays zeroed: the name becomes "?" and the offset is
        // the full address.
        const QString module = QString::fromUtf8(info.dli_fname ? info.dli_fname : "?").section(QLatin1Char('/'), -1);
        lines << QString::asprintf("[%016lX] ", ulong(address)) + module +
                     QString::asprintf(" + 0x%lx ", ulong(address - quintptr(info.dli_fbase))) + symbol;
    }
    return lines;
}

QString GetExceptionTextW(const std::exception &e)
{
    // The cast also finds derived classes such as EReadError.
    const auto *own = dynamic_cast<const CVException *>(&e);
    return own ? own->Message() : QString::fromUtf8(e.what());
}

QString SystemErrorText(int error)
{
    switch (error) {
    case ENOSPC:
        return TextForThisThread(u"!!Der Datenträger ist voll"_s);
    case EDQUOT:
        return TextForThisThread(u"!!Ihr Speicherplatz ist aufgebraucht"_s);
    case EACCES:
    case EPERM:
        return TextForThisThread(u"!!Das Recht dazu fehlt"_s);
    case EROFS:
        return TextForThisThread(u"!!Der Datenträger ist schreibgeschützt"_s);
    case ENOENT:
        return TextForThisThread(u"!!Datei oder Ordner nicht vorhanden"_s);
    case EEXIST:
        return TextForThisThread(u"!!Es gibt schon eine Datei dieses Namens"_s);
    case EISDIR:
        return TextForThisThread(u"!!Es ist ein Ordner"_s);
    case EIO:
        return TextForThisThread(u"!!Der Datenträger ist gestört"_s);
    case ELOOP:
        return TextForThisThread(u"!!Dort liegt eine Verknüpfung, die jemand anderes angelegt haben kann. Bitte "
                                 "löschen Sie sie."_s);
    default:
        return qt_error_string(error);
    }
}

static QString Reason(int error)
{
    // With error 0 there is no reason to give, so the colon is left out too.
    return error == 0 ? QString() : ": "_L1 + SystemErrorText(error);
}

static QString FileFailure(const QString &marked, const QString &fileName, int error)
{
    // The reason is joined on after formatting, so a percent sign in it is not taken for a
    // placeholder.
    return WideFormatText(TextForThisThread(marked), {PathMap::ToNative(fileName)}) + Reason(error);
}

EFCreateError::EFCreateError(const QString &fileName, int error)
    : EStreamError(FileFailure(u"!!Datei %s kann nicht erstellt werden"_s, fileName, error))
{
}

EFolderCreateError::EFolderCreateError(const QString &folder, int error)
    : EStreamError(FileFailure(u"!!Ordner %s kann nicht erstellt werden"_s, folder, error))
{
}

EFOpenError::EFOpenError(const QString &fileName, int error)
    : EStreamError(FileFailure(u"!!Datei %s kann nicht geöffnet werden"_s, fileName, error))
{
}

// Streams in memory have no name, and nothing that the system could tell about them.
static QString StreamFailure(const QString &marked, const QString &fileName, int error)
{
    const QString text = TextForThisThread(marked);
    return fileName.isEmpty() ? text : text + ": "_L1 + PathMap::ToNative(fileName) + Reason(error);
}

static QString NameOf(const QIODevice &stream)
{
    const auto *file = qobject_cast<const QFileDevice *>(&stream);
    return file ? file->fileName() : QString();
}

EReadError::EReadError(const QString &fileName, int error)
    : EStreamError(StreamFailure(u"!!Stream-Lesefehler"_s, fileName, error))
{
}

// errno is read here, as the default argument of the other constructor, so no other system call
// should come between the failure and this object.
EReadError::EReadError(const QIODevice &stream) : EReadError(NameOf(stream)) {}

EWriteError::EWriteError(const QString &fileName, int error)
    : EStreamError(StreamFailure(u"!!Stream-Schreibfehler"_s, fileName, error))
{
}

EWriteError::EWriteError(const QIODevice &stream) : EWriteError(NameOf(stream)) {}
