#include "base/translation.h"
#include "base/wide_text.h"

#include <QStringDecoder>
#include <QStringEncoder>
#include <QUuid>

// The conversions of wide_text.h between wide text, bytes, hexadecimal digits and URLs.

namespace
{
// An 8-bit code page as two tables. Unmappable characters become "?".
struct CodePage {
    explicit CodePage(const QString &characters) : toByte(0x10000, '?')
    {
        for (int byte = 255; byte >= 0; --byte) {
            toWide[size_t(byte)] = characters[byte];
            if (characters[byte] != QChar::ReplacementCharacter)
                toByte[characters[byte].unicode()] = char(byte);
        }
    }

    QByteArray Encode(const QString &text) const
    {
        QByteArray result(text.size(), Qt::Uninitialized);
        std::transform(text.begin(), text.end(), result.begin(), [this](QChar ch) { return toByte[ch.unicode()]; });
        return result;
    }

    QString Decode(const QByteArray &bytes) const
    {
        QString result(bytes.size(), Qt::Uninitialized);
        std::transform(bytes.begin(), bytes.end(), result.begin(), [this](char byte) { return toWide[uchar(byte)]; });
        return result;
    }

    std::array<QChar, 256> toWide;
    QByteArray toByte;
};

const CodePage &Cp1252()
{
    static const CodePage page = [] {
        QString characters(256, Qt::Uninitialized);
        for (int byte = 0; byte < 256; ++byte)
            characters[byte] = QChar(byte);
        // The bytes that the code page leaves undefined stand for the character of the same value.
        return CodePage(characters.replace(0x80, 32,
                                           u"\u20AC\x81\u201A\u0192\u201E\u2026\u2020\u2021\u02C6\u2030\u0160\u2039"
                                           u"\u0152\x8D\u017D\x8F\x90\u2018\u2019\u201C\u201D\u2022\u2013\u2014"
                                           u"\u02DC\u2122\u0161\u203A\u0153\x9D\u017E\u0178"_s));
    }();
    return page;
}

// What the 256 bytes stand for in a code page.
QString CharactersOf(const QByteArray &decoderName)
{
    QByteArray bytes(256, Qt::Uninitialized);
    for (int byte = 0; byte < 256; ++byte)
        bytes[byte] = char(byte);
    QStringDecoder decoder(decoderName.constData());
    return decoder(bytes);
}

const CodePage &OemPage()
{
    static const CodePage page(CharactersOf("IBM850"));
    return page;
}

// The ANSI page, when it is not windows-1252: tables, or the name of one with characters of several bytes.
std::unique_ptr<const CodePage> ansiTables;
QByteArray ansiMultiByteName;

int HexValue(char16_t digit)
{
    if (digit >= u'0' && digit <= u'9')
        return digit - u'0';
    if (digit >= u'a' && digit <= u'f')
        return digit - u'a' + 10;
    if (digit >= u'A' && digit <= u'F')
        return digit - u'A' + 10;
    return -1;
}

// The byte that two digits stand for, -1 when they are none.
int HexByte(char16_t high, char16_t low)
{
    const int upper = HexValue(high);
    const int lower = HexValue(low);
    return upper < 0 || lower < 0 ? -1 : upper * 16 + lower;
}

char RequireHexByte(QStringView pair)
{
    const int byte = HexByte(pair[0].unicode(), pair[1].unicode());
    if (byte < 0)
        throw EConvertError(
            WideFormatText(TranslateWideText(u"!!\"%s\" ist keine Hexadezimalzahl"_s), {pair.left(2).toString()}));
    return char(byte);
}
} // namespace

void SetAnsiCodePage(const QByteArray &decoderName)
{
    if (!QStringDecoder(decoderName.constData()).isValid())
        throw CVException(WideFormatText(TranslateWideText(u"!!Die Codepage \"%s\" ist unbekannt"_s),
                                         {QString::fromLatin1(decoderName)}));
    ansiTables.reset();
    ansiMultiByteName.clear();
    if (decoderName.compare("windows-1252", Qt::CaseInsensitive) == 0)
        return;
    const QString characters = CharactersOf(decoderName);
    const bool oneByteEach = characters.size() == 256 && characters.count(QChar::ReplacementCharacter) < 128;
    if (oneByteEach)
        ansiTables = std::make_unique<CodePage>(characters);
    else
        ansiMultiByteName = decoderName;
}

QByteArray TextToAnsi(const QString &text)
{
    if (ansiMultiByteName.isEmpty())
        return (ansiTables ? *ansiTables : Cp1252()).Encode(text);
    QStringEncoder whole(ansiMultiByteName.constData());
    QByteArray result = whole(text);
    if (!whole.hasError())
        return result;
    result.clear();
    for (QChar ch : text) {
        QStringEncoder single(ansiMultiByteName.constData());
        const QByteArray bytes = single(QStringView(&ch, 1));
        result += single.hasError() ? QByteArray("?") : bytes;
    }
    return result;
}

QString AnsiToText(const QByteArray &text)
{
    if (ansiMultiByteName.isEmpty())
        return (ansiTables ? *ansiTables : Cp1252()).Decode(text);
    return QStringDecoder(ansiMultiByteName.constData())(text);
}

QByteArray AnsiToOemText(const QByteArray &text)
{
    return OemPage().Encode(AnsiToText(text));
}

QByteArray OemToAnsiText(const QByteArray &text)
{
    return TextToAnsi(OemPage().Decode(text));
}

QByteArray TextToUtf8(const QString &text)
{
    return text.toUtf8();
}

// Reads valid UTF-8 and surrogates stored as three-byte sequences; empty for anything else.
static QString DecodeWithStoredSurrogates(QByteArrayView text)
{
    QString result;
    for (qsizetype i = 0; i < text.size();) {
        const uchar lead = uchar(text[i]);
        const int length = lead < 0x80 ? 1 : lead < 0xC0 ? 0 : lead < 0xE0 ? 2 : lead < 0xF0 ? 3 : lead < 0xF8 ? 4 : 0;
        if (length == 0 || i + length > text.size())
            return {};
        char32_t code = length == 1 ? lead : lead & (0x7F >> length);
        for (int k = 1; k < length; ++k) {
            const uchar next = uchar(text[i + k]);
            if ((next & 0xC0) != 0x80)
                return {};
            code = code << 6 | (next & 0x3F);
        }
        constexpr char32_t smallest[] = {0, 0, 0x80, 0x800, 0x10000};
        if (code < smallest[length] || code > 0x10FFFF)
            return {};
        if (code < 0x10000)
            result += QChar(char16_t(code));
        else
            result += QChar::fromUcs4(code);
        i += length;
    }
    return result;
}

QString Utf8ToText(QByteArrayView text)
{
    if (!text.isValidUtf8())
        return DecodeWithStoredSurrogates(text);
    // QString drops a mark at the beginning, which is a character of the text here.
    constexpr QByteArrayView mark = "\xEF\xBB\xBF";
    const bool hasMark = text.startsWith(mark);
    return hasMark ? QChar(QChar::ByteOrderMark) + QString::fromUtf8(text.sliced(mark.size()))
                   : QString::fromUtf8(text);
}

char UnicodeToCp1252Char(QChar ch)
{
    return Cp1252().toByte[ch.unicode()];
}

QChar Cp1252ToUnicodeChar(char ch)
{
    return Cp1252().toWide[uchar(ch)];
}

QByteArray TextToCp1252(const QString &text)
{
    return Cp1252().Encode(text);
}

QString Cp1252ToText(const QByteArray &text)
{
    return Cp1252().Decode(text);
}

QByteArray TextToLowBytes(const QString &text)
{
    QByteArray result(text.size(), Qt::Uninitialized);
    std::transform(text.begin(), text.end(), result.begin(), [](QChar ch) { return char(ch.unicode()); });
    return result;
}

QByteArray TextBytesToHex(const QString &text)
{
    return BytesToHex(TextToAnsi(text));
}

QByteArray BytesToHex(const QByteArray &bytes)
{
    return bytes.toHex().toUpper();
}

QByteArray HexToBytes(const QByteArray &hex)
{
    if (hex.size() % 2 != 0)
        return {};
    QByteArray result(hex.size() / 2, Qt::Uninitialized);
    for (qsizetype i = 0; i < result.size(); ++i)
        result[i] = char(std::max(HexByte(uchar(hex[2 * i]), uchar(hex[2 * i + 1])), 0));
    return result;
}

qint32 HexToInt(const QByteArray &hex)
{
    quint64 value = 0;
    for (char ch : hex.startsWith('$') ? hex.mid(1) : hex) {
        const int digit = HexValue(uchar(ch));
        value = value << 4 | quint64(digit);
        if (digit < 0 || value > 0xFFFFFFFF)
            return 0;
    }
    return qint32(value);
}

void HexToStream(const QString &hex, TFastMemoryStream &stream)
{
    QByteArray bytes(hex.size() / 2, Qt::Uninitialized);
    for (qsizetype i = 0; i < bytes.size(); ++i)
        bytes[i] = RequireHexByte(QStringView(hex).mid(2 * i));
    stream.seek(0);
    stream.write(bytes);
}

QByteArray StreamToHex(QIODevice &stream)
{
    if (!stream.seek(0))
        throw EReadError(stream);
    return BytesToHex(stream.readAll());
}

quint32 TextChecksum(const QString &text)
{
    static constexpr std::array<quint32, 256> table = [] {
        std::array<quint32, 256> filled{};
        for (quint32 i = 0; i < 256; ++i) {
            quint32 value = i << 24;
            for (int bit = 0; bit < 8; ++bit)
                value = value << 1 ^ (value >> 31 ? 0x04C11DB7 : 0);
            filled[i] = value;
        }
        return filled;
    }();
    if (text.isEmpty())
        return 0;
    quint32 result = 0xFFFFFFFF;
    const auto add = [&result](quint32 byte) { result = table[result >> 24] ^ result << 8 ^ byte; };
    for (QChar ch : text) {
        add(ch.cell());
        add(ch.row());
    }
    for (int i = 0; i < 4; ++i)
        add(0);
    return result;
}

QString NewGuidText()
{
    return QUuid::createUuid().toString(QUuid::Id128).toUpper();
}

QByteArray UrlEncodeChar(QChar ch)
{
    return UrlEncodeText(ch);
}

QByteArray UrlEncodeText(const QString &text)
{
    return TextToUtf8(text).toPercentEncoding("/:\\", "~");
}

QString UrlDecodeText(const QString &text, bool utf8)
{
    QString result;
    result.reserve(text.size());
    for (qsizetype i = 0; i < text.size(); ++i) {
        if (text[i] != u'%') {
            result += text[i];
            continue;
        }
        if (i + 2 >= text.size())
            break;
        result += Cp1252ToUnicodeChar(RequireHexByte(QStringView(text).mid(i + 1)));
        i += 2;
    }
    if (!utf8)
        return result;
    QByteArray bytes(result.size(), Qt::Uninitialized);
    std::transform(result.begin(), result.end(), bytes.begin(),
                   [](QChar ch) { return ch.unicode() < 256 ? char(ch.unicode()) : UnicodeToCp1252Char(ch); });
    return Utf8ToText(bytes);
}
