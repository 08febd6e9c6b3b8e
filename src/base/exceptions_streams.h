#pragma once

#include <QFile>
#include <QString>
#include <QStringList>

#include <array>
#include <cerrno>
#include <exception>
#include <functional>
#include <memory>

// The exception of the whole library. Its text is for people and is shown through GetExceptionTextW.
class CVException : public std::exception
{
public:
    explicit CVException(const QString &message);
    CVException(const CVException &) = default;
    CVException &operator=(const CVException &) = default;
    ~CVException() override = default;

    const QString &Message() const { return m_message; }
    // The message in UTF-8, for code that only knows std::exception.
    const char *what() const noexcept override { return m_utf8.constData(); }
    // Where the exception was made, one line per frame, innermost first.
    QStringList StackTrace() const;

private:
    QString m_message;
    QByteArray m_utf8;
    std::array<void *, 40> m_frames;
    int m_frameCount;
};

// Raised by the database back ends when a database cannot be opened or created.
class CVDBException : public CVException
{
public:
    using CVException::CVException;
};

// A text that is no number, date or hexadecimal byte where one is needed.
class EConvertError : public CVException
{
public:
    using CVException::CVException;
};

// An index outside a list.
class EListError : public CVException
{
public:
    using CVException::CVException;
};

// What went wrong with a file or stream. The classes below make the whole text: translated, with the path as people
// know it and the reason that the system gave. Make them right after the failure, while the system's error stands.
class EStreamError : public CVException
{
public:
    using CVException::CVException;
};

// A file that could not be created or opened for writing.
class EFCreateError : public EStreamError
{
public:
    explicit EFCreateError(const QString &fileName, int error = errno);
};

class EFolderCreateError : public EStreamError
{
public:
    explicit EFolderCreateError(const QString &folder, int error = errno);
};

// A file that could not be opened for reading.
class EFOpenError : public EStreamError
{
public:
    explicit EFOpenError(const QString &fileName, int error = errno);
};

// An open file or another stream that could not be read.
class EReadError : public EStreamError
{
public:
    explicit EReadError(const QString &fileName, int error = errno);
    explicit EReadError(const QIODevice &stream);
};

class EWriteError : public EStreamError
{
public:
    explicit EWriteError(const QString &fileName, int error = errno);
    explicit EWriteError(const QIODevice &stream);
};

// The reason for a failed call of the system, in the user's language.
QString SystemErrorText(int error = errno);

// The text to show for any exception: the whole message of a CVException, else what() read as UTF-8.
QString GetExceptionTextW(const std::exception &e);

// Days since 30 December 1899, the time of day as the fraction.
using TDateTime = double;

enum TConnectionConfigType { umNoDef = 0, umDownload = 1, umUpload = 2 };

// A memory stream that grows in coarse steps.
class TFastMemoryStream : public QIODevice
{
public:
    explicit TFastMemoryStream(bool largeSteps = false);

    qint64 size() const override { return m_size; }
    bool isSequential() const override { return false; }
    void SetSize(qint64 size);
    qint64 Capacity() const { return m_capacity; }
    void SetCapacity(qint64 capacity);
    void Clear() { SetSize(0); }
    QByteArray Data() const { return QByteArray(m_block, m_size); }
    const char *Memory() const { return m_block; }
    void LoadFromFile(const QString &fileName);
    void SaveToFile(const QString &fileName) const;
    ~TFastMemoryStream() override;

protected:
    qint64 readData(char *data, qint64 maxSize) override;
    qint64 writeData(const char *data, qint64 size) override;

private:
    const int m_growthStep;
    char *m_block = nullptr;
    qint64 m_size = 0;
    qint64 m_capacity = 0;
};

// By its stored or native path. Raises EFOpenError.
std::unique_ptr<QFile> OpenFileForReading(const QString &fileName);
// These raise EStreamError where the device only returns less. Reading fills the buffer unless the stream ends before.
qint64 ReadFromStream(QIODevice &stream, char *buffer, qint64 size);
void WriteToStream(QIODevice &stream, const char *data, qint64 size);
// Cuts or extends a file or memory stream, or raises EStreamError; other devices stay as they are.
void SetStreamSize(QIODevice &stream, qint64 size);

// Trace hook at start, end and error points; it has no effect.
inline void DebugOutput(const QString &) {}

// Rounds half away from zero.
qint64 RoundCommercial(long double x);

inline bool LongBoolToBool(qint32 value)
{
    return value != 0;
}
inline qint32 BoolToLongBool(bool value)
{
    return value ? 1 : 0;
}

// Lines joined with CR LF, none after the last; UTF-16 little endian with mark, or the ANSI code page.
void SaveWideStringsToFile(const QStringList &list, const QString &fileName, bool unicode);
