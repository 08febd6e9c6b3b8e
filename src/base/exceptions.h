#pragma once

#include <QString>
#include <QStringList>

#include <array>
#include <cerrno>
#include <exception>

class QIODevice;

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
