#pragma once

#include "base/exceptions.h"
#include "base/streams.h"

#include <QFile>

// Text files line by line, and their byte-order marks.

enum EncodingKind : quint8 {
    ekAnsi = 0,    // the ANSI code page
    ekUtf8 = 1,    // without mark
    ekUtf8Bom = 2, // with mark
    ekUtf16Be = 3, // with mark
    ekUtf16Le = 4  // with mark
};

// Reads lines of any length. The mark tells the encoding; without one the text is 8-bit. LF ends a line; CR and zero
// characters are dropped wherever they stand. Not to be used while somebody else writes the file.
class TUnicodeFileReader
{
public:
    // How 8-bit lines are read that are not UTF-8.
    enum TAnsiConversion : quint8 { acAnsi = 0, acOem = 1, acCp1252 = 2 };

    TUnicodeFileReader() = default;
    // With assumeUtf8 a file without mark is read as UTF-8.
    explicit TUnicodeFileReader(const QString &fileName, bool assumeUtf8 = false);

    void OpenFile(const QString &fileName); // raises EFOpenError
    void CloseFile();
    bool Eof();
    // Empty at the end of the file. A line that is no valid UTF-8 comes back empty and is added to the errors. A caller
    // who asks for it gets it, with U+FFFD for the bytes that are wrong.
    QString ReadLine(bool *isDamaged = nullptr);

    const QStringList &Errors() const { return m_errors; }
    int LineCount() const { return m_lineCount; } // lines returned so far
    bool IsUtf16() const { return m_encoding == ekUtf16Be || m_encoding == ekUtf16Le; }
    bool IsUtf8() const { return m_encoding == ekUtf8 || m_encoding == ekUtf8Bom; }
    void SetAnsiConversion(TAnsiConversion conversion) { m_ansiConversion = conversion; }
    qint32 GetFileDate() const; // packed, see DosDateTime

    // Byte positions of the next line, for coming back to it.
    qint64 GetPosition() const;
    void SetPosition(qint64 position);
    // The open file, positioned at the next line; null while none is open.
    QIODevice *GetStream();

private:
    bool Fill();
    QByteArrayView NextLine();
    QString DecodeUtf16(QByteArrayView line) const;
    QString Decode8Bit(QByteArrayView line, bool *isDamaged);

    QFile m_file;
    QByteArray m_buffer;
    qsizetype m_begin = 0;
    qsizetype m_end = 0;
    qsizetype m_blockSize = 0;
    QStringList m_errors;
    int m_lineCount = 0;
    EncodingKind m_encoding = ekAnsi;
    TAnsiConversion m_ansiConversion = acAnsi;
};

// The whole file. Without a mark it is read as UTF-8 when it is that, else as ANSI. Raises EFOpenError.
QStringList ReadTextLines(const QString &fileName);

// Writes lines, each ended by CR LF; UTF-16 little endian unless told otherwise. An existing file is emptied at once:
// what must not be lost is written with SaveTextToFile or ReplaceAtomically.
class TUnicodeFileWriter
{
public:
    TUnicodeFileWriter() = default;
    TUnicodeFileWriter(const QString &fileName, bool unicode, bool utf8, bool bigEndian, bool append);
    TUnicodeFileWriter(const QString &fileName, EncodingKind kind);
    ~TUnicodeFileWriter(); // closes; a failure is only logged

    void SetEncodingKind(EncodingKind kind) { m_encoding = kind; }
    void SetOemCodePage(bool oem) { m_oemCodePage = oem; } // for ANSI lines
    // Creates missing folders. Appending keeps the file's encoding: that of its mark, else UTF-8 when the writer is set
    // to it and the file is valid UTF-8, else ANSI. Raises EFCreateError.
    void OpenFile(const QString &fileName, bool append = false);
    void WriteLine(const QString &text); // raises EStreamError
    void Flush();                        // the same; others can read the file so far
    void CloseFile();                    // raises EStreamError when something could not be written
    void SetFileDate(qint32 dosDateTime);
    QIODevice *GetStream();

private:
    QFile m_file;
    EncodingKind m_encoding = ekUtf16Le;
    bool m_oemCodePage = false;
};

// The text and one line end as a whole new file, which replaces an existing one in one step.
void SaveTextToFile(const QString &fileName, const QString &text, EncodingKind kind);
// The same as bytes, with the mark that belongs to the kind.
QByteArray EncodeTextFile(const QString &text, EncodingKind kind);

// By the mark at the current position alone, so never ekUtf8. The stream is left behind the mark.
EncodingKind DetectStreamEncoding(QIODevice &stream);
inline EncodingKind DetectStreamEncodingAndSkipBom(QIODevice &stream)
{
    return DetectStreamEncoding(stream);
}
EncodingKind DetectTextFileEncoding(const QString &fileName); // ekAnsi when the file does not exist
bool SkipUtf8Bom(QIODevice &stream);
bool FileHasUtf8Bom(const QString &fileName);
// Removes the mark when it stands at the current position, with everything before it; the position stays.
bool StripUtf8BomFromStream(TFastMemoryStream &stream);
bool StripUtf8BomFromFile(const QString &fileName);

// Whether the next bytes are "<?xml versio" in 8 bits, or "<?xml" in UTF-16 behind its mark.
bool StreamStartsWithXmlDeclaration(QIODevice &stream);
bool IsXmlFile(const QString &fileName); // raises EFOpenError
// Whether "<?xml" stands in the first 40 bytes.
bool StreamContainsXmlDeclaration(QIODevice &stream);

// Whether both streams have the same size and, from where they stand, the same next 100 bytes.
bool SameStartAs(QIODevice &a, QIODevice &b);
// Copies unless the target has the source's date, size and first 100 bytes. True when an existing target was replaced.
bool CopyFileIfChanged(const QString &source, const QString &target);
// For a new edition: what differs is written over and gets the time of now, by which indexes and updates find it. A
// copy has the time of its source. True when a file was written over.
bool ReplaceChangedFile(const QString &source, const QString &target);

// Lines joined with CR LF, none after the last; UTF-16 little endian with mark, or the ANSI code page.
void SaveWideStringsToFile(const QStringList &list, const QString &fileName, bool unicode);
