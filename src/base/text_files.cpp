/*
 * Reads and writes text files line by line in ANSI, UTF-8 or UTF-16, and detects, strips or
 * compares the starts of files. The reader takes the encoding from the byte order mark; NextLine
 * then cuts lines out of m_buffer, Fill refills it, and ReadLine decodes. Unread bytes lie between
 * m_begin and m_end, so the file's own position runs ahead of the reader's, and the position
 * methods make up for that. The writer fixes its encoding when it opens the file and encodes each
 * line with it.
 */
#include "base/text_files.h"

#include "base/path_copy.h"
#include "base/shared_file.h"
#include "base/wide_text.h"

#include <QtEndian>

// Reading starts with small blocks, which are cheap when few lines are wanted, and doubles them up
// to 262144 bytes for long runs.
static constexpr qsizetype smallestBlock = 4096;
static constexpr qsizetype largestBlock = 1 << 18;

TUnicodeFileReader::TUnicodeFileReader(const QString &fileName, bool assumeUtf8)
{
    OpenFile(fileName);
    // Detection gives ekAnsi when it finds no mark, so the caller's assumption never overrides a
    // mark.
    if (assumeUtf8 && m_encoding == ekAnsi)
        m_encoding = ekUtf8;
}

void TUnicodeFileReader::OpenFile(const QString &fileName)
{
    CloseFile();
    OpenToRead(m_file, fileName, QIODevice::Unbuffered);
    m_encoding = DetectStreamEncoding(m_file);
}

void TUnicodeFileReader::CloseFile()
{
    m_file.close();
    m_begin = m_end = 0;
    m_blockSize = smallestBlock;
}

// Reads the next block behind what is left of the last one; false at the end of the file.
bool TUnicodeFileReader::Fill()
{
    if (!m_file.isOpen())
        return false;
    // Moves the unread bytes to the front, so that a line which crosses the end of a block becomes
    // contiguous. From here on m_end is their number.
    m_end -= m_begin;
    memmove(m_buffer.data(), m_buffer.constData() + m_begin, size_t(m_end));
    m_begin = 0;
    // Allows for twice the rest, so that a very long line does not enlarge the buffer at each
    // block: with 5000 bytes left and a block of 8192 it grows to 18192.
    if (m_buffer.size() < m_end + m_blockSize)
        m_buffer.resize(2 * m_end + m_blockSize);
    const qint64 size = m_file.read(m_buffer.data() + m_end, m_blockSize);
    if (size < 0)
        throw EReadError(m_file);
    m_end += size;
    m_blockSize = std::min(2 * m_blockSize, largestBlock);
    return size > 0;
}

bool TUnicodeFileReader::Eof()
{
    // May read a block to find out. A line end at the very end of the file is not followed by
    // another, empty line.
    return m_begin == m_end && !Fill();
}

// The bytes up to the next line end, valid until the next call.
QByteArrayView TUnicodeFileReader::NextLine()
{
    const qsizetype unitSize = IsUtf16() ? 2 : 1;
    // The units are searched as they stand in the file; on a little-endian machine a big-endian
    // line feed reads as 0x0A00.
    const QChar lineEnd(m_encoding == ekUtf16Be ? u'\x0A00' : u'\n');
    // searched counts the bytes of the rest that are known to hold no line end, so they are not
    // scanned again after a refill.
    for (qsizetype searched = 0;;) {
        const QByteArrayView rest(m_buffer.constData() + m_begin, m_end - m_begin);
        const QByteArrayView block = rest.sliced(searched);
        // A miss stays negative in UTF-16 too, as -1 becomes -2.
        const qsizetype end =
            unitSize == 1
                ? block.indexOf('\n')
                : QStringView(reinterpret_cast<const char16_t *>(block.data()), block.size() / 2).indexOf(lineEnd) * 2;
        if (end >= 0) {
            m_begin += searched + end + unitSize;
            return rest.first(searched + end);
        }
        // Half a unit at the end of a block must be searched again with its second byte: of 4097
        // bytes only 4096 count as searched.
        searched = rest.size() - rest.size() % unitSize;
        if (!Fill()) {
            // What remains at the end of the file is the last line. Fill has moved it to the front
            // of the buffer, which is why the view starts there.
            m_begin = m_end;
            return {m_buffer.constData(), m_end};
        }
    }
}

QString TUnicodeFileReader::ReadLine(bool *isDamaged)
{
    const QByteArrayView line = NextLine();
    ++m_lineCount;
    if (isDamaged)
        *isDamaged = false;
    return IsUtf16() ? DecodeUtf16(line) : Decode8Bit(line, isDamaged);
}

QString TUnicodeFileReader::DecodeUtf16(QByteArrayView line) const
{
    // An odd last byte is dropped by the division.
    QString text(reinterpret_cast<const QChar *>(line.data()), line.size() / 2);
    if (m_encoding == ekUtf16Be)
        qbswap<2>(text.constData(), text.size(), text.data());
    if (text.endsWith('\r'))
        text.chop(1);
    text.remove('\r');
    text.remove(QChar(0));
    return text;
}

QString TUnicodeFileReader::Decode8Bit(QByteArrayView line, bool *isDamaged)
{
    // Taking off the usual carriage return here lets most lines do without the copy below.
    if (line.endsWith('\r'))
        line.chop(1);
    // Borrows the bytes of m_buffer. The replacements detach the array first, so the buffer itself
    // stays unchanged.
    QByteArray bytes = QByteArray::fromRawData(line.data(), line.size());
    if (bytes.contains('\r') || bytes.contains('\0'))
        bytes.replace('\r', "").replace('\0', "");

    if (IsUtf8()) {
        const QString text = Utf8ToText(bytes);
        // An empty text from bytes that are not empty is the sign of a coding error.
        if (!text.isEmpty() || bytes.isEmpty())
            return text;
        // A caller that passes isDamaged gets the line with replacement characters and no entry in
        // the errors. Without it the line is lost and only the error, with its line number, is
        // kept.
        if (isDamaged) {
            *isDamaged = true;
            return QString::fromUtf8(bytes);
        }
        m_errors << WideFormatText(u"%s in Line %d: [%s]"_s,
                                   {u"Error in UTF8-Coding"_s, m_lineCount, AnsiToText(bytes)});
        return {};
    }
    switch (m_ansiConversion) {
    case acOem:
        return AnsiToText(OemToAnsiText(bytes));
    case acCp1252:
        return Cp1252ToText(bytes);
    case acAnsi:
        break;
    }
    return AnsiToText(bytes);
}

qint32 TUnicodeFileReader::GetFileDate() const
{
    return DosDateTime(m_file.fileTime(QFile::FileModificationTime));
}

qint64 TUnicodeFileReader::GetPosition() const
{
    // The unread bytes have been taken from the file but not yet given out, so they are
    // subtracted.
    return m_file.pos() - (m_end - m_begin);
}

void TUnicodeFileReader::SetPosition(qint64 position)
{
    const qint64 blockStart = m_file.pos() - m_end;
    // A position within the buffer needs no reading. With 4096 bytes buffered behind a mark of 3,
    // the file stands at 4099 and the buffer starts at 3, so position 103 sets m_begin to 100.
    if (position >= blockStart && position <= m_file.pos()) {
        m_begin = position - blockStart;
        return;
    }
    m_file.seek(position);
    m_begin = m_end = 0;
    m_blockSize = smallestBlock; // few lines are read at each of many positions
}

QIODevice *TUnicodeFileReader::GetStream()
{
    if (!m_file.isOpen())
        return nullptr;
    // Takes back the reading ahead, so that the caller goes on at the next unread line. With the
    // buffer emptied, a later ReadLine starts where the caller has left the file.
    m_file.seek(GetPosition());
    m_begin = m_end = 0;
    return &m_file;
}

// Kinds without a mark give an empty array, which can be written or put in front like any other.
static QByteArray ByteOrderMark(EncodingKind kind)
{
    switch (kind) {
    case ekUtf8Bom:
        return "\xEF\xBB\xBF"_ba;
    case ekUtf16Be:
        return "\xFE\xFF"_ba;
    case ekUtf16Le:
        return "\xFF\xFE"_ba;
    case ekAnsi:
    case ekUtf8:
        break;
    }
    return {};
}

static QByteArray EncodeText(const QString &text, EncodingKind kind)
{
    if (kind == ekAnsi)
        return TextToAnsi(text);
    if (kind == ekUtf8 || kind == ekUtf8Bom)
        return TextToUtf8(text);
    QByteArray bytes(text.size() * 2, Qt::Uninitialized);
    if (kind == ekUtf16Be)
        qToBigEndian<quint16>(text.utf16(), text.size(), bytes.data());
    else
        qToLittleEndian<quint16>(text.utf16(), text.size(), bytes.data());
    return bytes;
}

// utf8 goes before bigEndian, and neither counts without unicode.
TUnicodeFileWriter::TUnicodeFileWriter(const QString &fileName, bool unicode, bool utf8, bool bigEndian, bool append)
    : m_encoding(!unicode    ? ekAnsi
                 : utf8      ? ekUtf8Bom
                 : bigEndian ? ekUtf16Be
                             : ekUtf16Le)
{
    OpenFile(fileName, append);
}

TUnicodeFileWriter::TUnicodeFileWriter(const QString &fileName, EncodingKind kind) : m_encoding(kind)
{
    OpenFile(fileName);
}

TUnicodeFileWriter::~TUnicodeFileWriter()
{
    // A destructor must not throw, so an error in the last flush is only logged here. Call
    // CloseFile first to get it as an exception.
    try {
        CloseFile();
    } catch (const std::exception &e) {
        qWarning("%s: %s", qUtf8Printable(m_file.fileName()), e.what());
    }
}

static bool IsValidUtf8File(const QString &fileName)
{
    TUnicodeFileReader reader(fileName, true);
    // Called without isDamaged, because only then does ReadLine collect errors; the first one ends
    // the check. A file marked as UTF-16 passes, since its lines are not checked.
    while (reader.Errors().isEmpty() && !reader.Eof())
        reader.ReadLine();
    return reader.Errors().isEmpty();
}

QStringList ReadTextLines(const QString &fileName)
{
    // The file is read twice, so that its lines are decoded either all as UTF-8 or all as ANSI,
    // never a mixture.
    TUnicodeFileReader reader(fileName, IsValidUtf8File(fileName));
    QStringList lines;
    while (!reader.Eof())
        lines << reader.ReadLine();
    return lines;
}

void TUnicodeFileWriter::OpenFile(const QString &fileName, bool append)
{
    CloseFile();
    if (const QString folder = UniExtractFileDir(fileName); !folder.isEmpty())
        UniForceDirectories(folder);
    // A file with contents keeps its own encoding, whatever was asked for, and gets no second
    // mark. A missing or empty one is started anew below.
    if (append && QueryFileSize(fileName) > 0) {
        const EncodingKind found = DetectTextFileEncoding(fileName);
        const bool isUtf8 = m_encoding == ekUtf8 || m_encoding == ekUtf8Bom;
        // Without a mark the file may still be UTF-8. It is continued as such only if UTF-8 was
        // asked for and its present contents are valid; otherwise it stays ANSI.
        m_encoding = found == ekAnsi && isUtf8 && IsValidUtf8File(fileName) ? ekUtf8 : found;
        OpenToWrite(m_file, fileName, QIODevice::WriteOnly | QIODevice::Append);
    } else {
        // Two programs with one log do not write over each other's lines.
        OpenToWrite(m_file, fileName, QIODevice::WriteOnly | QIODevice::Truncate | QIODevice::Append);
        m_file.write(ByteOrderMark(m_encoding));
    }
}

void TUnicodeFileWriter::WriteLine(const QString &text)
{
    QByteArray bytes = EncodeText(text + "\r\n"_L1, m_encoding);
    if (m_encoding == ekAnsi && m_oemCodePage)
        bytes = AnsiToOemText(bytes);
    if (m_file.write(bytes) != bytes.size())
        throw EWriteError(m_file);
}

void TUnicodeFileWriter::CloseFile()
{
    if (!m_file.isOpen())
        return;
    // Closes the file even when Flush throws.
    const auto close = qScopeGuard([this] { m_file.close(); });
    Flush();
}
void TUnicodeFileWriter::Flush()
{
    // Lines may wait in the file's buffer until now, so an error in writing them can show up here
    // instead of in WriteLine.
    if (!m_file.flush())
        throw EWriteError(m_file);
}

void TUnicodeFileWriter::SetFileDate(qint32 dosDateTime)
{
    // Lines still in the buffer would change the time again when they are written later.
    m_file.flush();
    m_file.setFileTime(FromDosDateTime(dosDateTime), QFile::FileModificationTime);
}

QIODevice *TUnicodeFileWriter::GetStream()
{
    return m_file.isOpen() ? &m_file : nullptr;
}

QByteArray EncodeTextFile(const QString &text, EncodingKind kind)
{
    return ByteOrderMark(kind) + EncodeText(text, kind);
}

void SaveTextToFile(const QString &fileName, const QString &text, EncodingKind kind)
{
    if (const QString folder = UniExtractFileDir(fileName); !folder.isEmpty())
        UniForceDirectories(folder);
    // The line end is added in any case, even to a text that already has one.
    ReplaceAtomically(fileName, EncodeTextFile(text + "\r\n"_L1, kind));
}

EncodingKind DetectStreamEncoding(QIODevice &stream)
{
    // Three bytes are enough for the longest mark.
    const QByteArray start = stream.peek(3);
    for (const EncodingKind kind : {ekUtf8Bom, ekUtf16Be, ekUtf16Le}) {
        const QByteArray mark = ByteOrderMark(kind);
        if (start.startsWith(mark)) {
            // Leaves the stream behind the mark, at the first byte of text. Without a mark it does
            // not move, and ekAnsi stands for "no mark".
            stream.skip(mark.size());
            return kind;
        }
    }
    return ekAnsi;
}

EncodingKind DetectTextFileEncoding(const QString &fileName)
{
    if (!IsExistingFile(fileName))
        return ekAnsi;
    QFile file;
    OpenToRead(file, fileName);
    return DetectStreamEncoding(file);
}

bool SkipUtf8Bom(QIODevice &stream)
{
    const QByteArray mark = ByteOrderMark(ekUtf8Bom);
    return stream.peek(mark.size()) == mark && stream.skip(mark.size()) == mark.size();
}

bool FileHasUtf8Bom(const QString &fileName)
{
    return DetectTextFileEncoding(fileName) == ekUtf8Bom;
}

bool StripUtf8BomFromStream(TFastMemoryStream &stream)
{
    const qint64 position = stream.pos();
    const bool found = SkipUtf8Bom(stream);
    if (found) {
        // Copied before Clear, which frees the block. The mark is looked for at the current
        // position, and when it is found, what follows becomes the whole content; anything before
        // it goes too.
        const QByteArray rest = stream.readAll();
        stream.Clear();
        stream.write(rest);
    }
    stream.seek(std::min(position, stream.size()));
    return found;
}

bool StripUtf8BomFromFile(const QString &fileName)
{
    QFile file;
    OpenToRead(file, fileName);
    if (!SkipUtf8Bom(file))
        return false;
    ReplaceAtomically(fileName, file.readAll());
    return true;
}

bool StreamStartsWithXmlDeclaration(QIODevice &stream)
{
    // Twelve bytes fit all three forms: the start of the plain declaration, or a mark of 2 bytes
    // and five characters of 2 bytes each. So UTF-16 is recognised only with its mark, and a UTF-8
    // mark must be skipped beforehand.
    const QByteArray start = stream.peek(12);
    return start == "<?xml versio" || start == EncodeTextFile(u"<?xml"_s, ekUtf16Le) ||
           start == EncodeTextFile(u"<?xml"_s, ekUtf16Be);
}

bool IsXmlFile(const QString &fileName)
{
    QFile file;
    OpenToRead(file, fileName);
    return StreamStartsWithXmlDeclaration(file);
}

bool StreamContainsXmlDeclaration(QIODevice &stream)
{
    stream.seek(0);
    // The declaration may stand anywhere in these bytes, for example behind a mark. The stream is
    // left at its start.
    QByteArray start = stream.peek(40);
    CutAtNullAnsi(start);
    return start.contains("<?xml");
}

bool SameStartAs(QIODevice &a, QIODevice &b)
{
    // Moves both streams, but only when their sizes are equal.
    return a.size() == b.size() && a.read(100) == b.read(100);
}

static bool LooksUnchanged(const QString &source, const QString &target)
{
    // The cheap test comes first. Equal dates, sizes and first 100 bytes count as unchanged,
    // without reading the rest.
    if (QueryFileAge(source) != QueryFileAge(target))
        return false;
    QFile from;
    QFile to;
    OpenToRead(from, source);
    OpenToRead(to, target);
    return SameStartAs(from, to);
}

bool CopyFileIfChanged(const QString &source, const QString &target)
{
    const bool existed = IsExistingFile(target);
    if (existed && LooksUnchanged(source, target))
        return false;
    CopyFileWithProgress(source, target);
    // True only when an existing target was replaced; a new copy gives false, as an unchanged
    // target does.
    return existed;
}

bool ReplaceChangedFile(const QString &source, const QString &target)
{
    const bool existed = IsExistingFile(target);
    if (existed && CompareFiles(source, target))
        return false;
    CopyFileWithProgress(source, target);
    // A replaced target gets the present time; a new one keeps the date that the copying gave it.
    if (existed)
        SetFileAgeByName(target, DosDateTime(QDateTime::currentDateTime()));
    return existed;
}

void SaveWideStringsToFile(const QStringList &list, const QString &fileName, bool unicode)
{
    // No line end follows the last item, unlike in SaveTextToFile.
    const QString text = list.join(QStringLiteral("\r\n"));
    if (!unicode) {
        ReplaceAtomically(fileName, TextToAnsi(text));
        return;
    }
    QByteArray content("\xFF\xFE");
    // The units are copied in the machine's byte order, which matches the mark above on
    // little-endian machines.
    content.append(reinterpret_cast<const char *>(text.utf16()), text.size() * 2);
    ReplaceAtomically(fileName, content);
}
