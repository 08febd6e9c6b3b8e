/*
 * Makes exceptions with translated messages and stack traces, and supplies a memory stream and
 * stream helpers that raise them. TFastMemoryStream keeps one malloc block: SetCapacity is the
 * only place that resizes it, SetSize and writeData call it before they touch new bytes, and
 * QIODevice keeps the position. The helpers turn short or failed transfers on a QIODevice into
 * EReadError or EWriteError, whose texts are built from the file name and errno. Whole files are
 * written through ReplaceAtomically.
 */
#include "base/exceptions_streams.h"

#include "base/file_system.h"
#include "base/path_map.h"
#include "base/shared_file.h"
#include "base/translation.h"
#include "base/wide_text.h"

#include <cstring>
#include <cxxabi.h>
#include <dlfcn.h>
#include <execinfo.h>

// Only addresses are taken here; looking up names is left to StackTrace, so an exception that is
// caught and dropped does not pay for it.
CVException::CVException(const QString &message)
    : m_message(message), m_utf8(message.toUtf8()), m_frameCount(backtrace(m_frames.data(), int(m_frames.size())))
{
}

QStringList CVException::StackTrace() const
{
    QStringList lines;
    for (int i = 1; i < m_frameCount; ++i) {
        const auto address = quintptr(m_frames[i]);
        Dl_info info = {};
        dladdr(m_frames[i], &info);
        QString symbol;
        if (info.dli_sname) {
            int status = 0;
            std::unique_ptr<char, decltype(&free)> name(abi::__cxa_demangle(info.dli_sname, nullptr, nullptr, &status),
                                                        &free);
            // The offset is counted from the start of the function, the one in the line below from
            // the start of the module, which does not change with the load address.
            symbol = QString::fromLatin1(status == 0 ? name.get() : info.dli_sname) +
                     QString::asprintf(" + 0x%lx", ulong(address - quintptr(info.dli_saddr)));
        }
        const QString module = QString::fromUtf8(info.dli_fname ? info.dli_fname : "?").section(QLatin1Char('/'), -1);
        lines << QString::asprintf("[%016lX] ", ulong(address)) + module +
                     QString::asprintf(" + 0x%lx ", ulong(address - quintptr(info.dli_fbase))) + symbol;
    }
    return lines;
}

QString GetExceptionTextW(const std::exception &e)
{
    const auto *own = dynamic_cast<const CVException *>(&e);
    return own ? own->Message() : QString::fromUtf8(e.what());
}

// Texts belong to the user-interface thread; others get them in German.
static QString TextForThisThread(const QString &marked)
{
    const QCoreApplication *application = QCoreApplication::instance();
    // Without an application there is no user-interface thread to respect, so any thread may
    // translate.
    const bool canTranslate = !application || QThread::currentThread() == application->thread();
    return canTranslate ? TranslateWideText(marked) : StripMarker(marked);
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
    default:
        return qt_error_string(error);
    }
}

static QString Reason(int error)
{
    return error == 0 ? QString() : ": "_L1 + SystemErrorText(error);
}

static QString FileFailure(const QString &marked, const QString &fileName, int error)
{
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
    // A stream without a name drops the error as well, since errno may then stem from something
    // unrelated.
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

EReadError::EReadError(const QIODevice &stream) : EReadError(NameOf(stream)) {}

EWriteError::EWriteError(const QString &fileName, int error)
    : EStreamError(StreamFailure(u"!!Stream-Schreibfehler"_s, fileName, error))
{
}

EWriteError::EWriteError(const QIODevice &stream) : EWriteError(NameOf(stream)) {}

// Both steps are powers of two, which the bit mask in SetCapacity relies on. Unbuffered keeps
// QIODevice from holding its own copy of bytes that SetSize or a write may change.
TFastMemoryStream::TFastMemoryStream(bool largeSteps) : m_growthStep(largeSteps ? 32768 : 8192)
{
    open(QIODevice::ReadWrite | QIODevice::Unbuffered);
}

TFastMemoryStream::~TFastMemoryStream()
{
    free(m_block);
}

void TFastMemoryStream::SetCapacity(qint64 capacity)
{
    // Rounds up to whole steps: with a step of 8192, 10000 becomes (10000 + 8191) & ~8191 = 16384.
    // A capacity equal to the current size is taken exactly, which trims the block to its content.
    if (capacity > 0 && capacity != m_size)
        capacity = (capacity + m_growthStep - 1) & ~qint64(m_growthStep - 1);
    if (capacity == m_capacity)
        return;
    if (capacity == 0) {
        free(m_block);
        m_block = nullptr;
    } else {
        // On failure realloc leaves the old block alone, and no member has changed yet, so the
        // stream keeps its content when this raises.
        void *block = realloc(m_block, size_t(capacity));
        if (!block)
            throw EStreamError(
                TextForThisThread(u"!!Expandieren des Speicher-Stream wegen Speichermangel nicht möglich"_s));
        m_block = static_cast<char *>(block);
    }
    m_capacity = capacity;
    // A capacity below the size cuts the content; otherwise size() would reach past the block.
    m_size = std::min(m_size, m_capacity);
}

void TFastMemoryStream::SetSize(qint64 size)
{
    SetCapacity(size);
    // realloc leaves added memory undefined. Growing from 100 to 5000 bytes clears bytes 100 to
    // 4999.
    if (size > m_size)
        memset(m_block + m_size, 0, size_t(size - m_size));
    m_size = size;
    // After a cut the position may lie behind the new end; it moves back to the end.
    if (pos() > m_size)
        seek(m_size);
}

qint64 TFastMemoryStream::readData(char *data, qint64 maxSize)
{
    // A position behind the end makes the difference negative, which clamps to 0. The position is
    // not moved here, as QIODevice does that with the returned count.
    const qint64 count = std::clamp<qint64>(m_size - pos(), 0, maxSize);
    if (count > 0)
        memcpy(data, m_block + pos(), size_t(count));
    return count;
}

qint64 TFastMemoryStream::writeData(const char *data, qint64 size)
{
    if (size <= 0)
        return 0;
    const qint64 end = pos() + size;
    if (end > m_capacity)
        SetCapacity(end);
    // A seek may have gone past the end: with size 10, position 20 and 5 bytes to write, bytes 10
    // to 19 are cleared and the size becomes 25.
    if (pos() > m_size)
        memset(m_block + m_size, 0, size_t(pos() - m_size));
    memcpy(m_block + pos(), data, size_t(size));
    // Overwriting in the middle must not shorten the stream.
    m_size = std::max(m_size, end);
    return size;
}

void TFastMemoryStream::LoadFromFile(const QString &fileName)
{
    const std::unique_ptr<QFile> file = OpenFileForReading(fileName);
    // The file is already open here, so a failure to open it leaves the old content untouched. The
    // block must have its full size before the read goes straight into it.
    SetSize(file->size());
    if (file->read(m_block, m_size) != m_size)
        throw EReadError(*file);
    seek(0);
}

void TFastMemoryStream::SaveToFile(const QString &fileName) const
{
    // fromRawData wraps the block without copying it, so the block must not change during the
    // call.
    ReplaceAtomically(fileName, QByteArray::fromRawData(m_block, m_size));
}

std::unique_ptr<QFile> OpenFileForReading(const QString &fileName)
{
    auto file = std::make_unique<QFile>();
    OpenToRead(*file, fileName);
    return file;
}

qint64 ReadFromStream(QIODevice &stream, char *buffer, qint64 size)
{
    qint64 done = 0;
    while (done < size) {
        // One read may deliver less than asked, so the rest is requested again. A count of 0 ends
        // the loop, and the caller must compare the result with size.
        const qint64 count = stream.read(buffer + done, size - done);
        if (count < 0)
            throw EReadError(stream);
        if (count == 0)
            break;
        done += count;
    }
    return done;
}

void WriteToStream(QIODevice &stream, const char *data, qint64 size)
{
    // A partial write counts as a failure too; what was written by then stays in the stream.
    if (stream.write(data, size) != size)
        throw EWriteError(stream);
}

void SetStreamSize(QIODevice &stream, qint64 size)
{
    // dynamic_cast, because TFastMemoryStream has no Q_OBJECT for qobject_cast to work with.
    if (auto *memory = dynamic_cast<TFastMemoryStream *>(&stream))
        memory->SetSize(size);
    else if (auto *buffer = qobject_cast<QBuffer *>(&stream))
        buffer->buffer().resize(size);
    else if (auto *file = qobject_cast<QFileDevice *>(&stream); file && !file->resize(size))
        throw EWriteError(stream);
}

qint64 RoundCommercial(long double x)
{
    // The cast cuts off the fraction, so half is added away from zero first: 2.5 becomes 3, -2.5
    // becomes -3 and 2.4 becomes 2. The result must fit in qint64.
    return qint64(x >= 0 ? x + 0.5L : x - 0.5L);
}

void SaveWideStringsToFile(const QStringList &list, const QString &fileName, bool unicode)
{
    const QString text = list.join(QStringLiteral("\r\n"));
    if (!unicode) {
        ReplaceAtomically(fileName, TextToAnsi(text));
        return;
    }
    QByteArray content("\xFF\xFE");
    // size() counts UTF-16 units of two bytes each, so "ab" makes a file of 2 + 4 = 6 bytes.
    // utf16() gives the machine's byte order, which matches the mark on little-endian machines.
    content.append(reinterpret_cast<const char *>(text.utf16()), text.size() * 2);
    ReplaceAtomically(fileName, content);
}
