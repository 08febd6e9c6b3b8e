#pragma once

#include "base/exceptions.h"
#include "base/streams.h"

#include <QByteArray>
#include <QString>
#include <QStringList>

#include <span>
#include <variant>

// Text routines. Wide text is UTF-16 and is searched and compared by code unit. Positions count from 1, 0 means "not
// found"; everything that takes or returns a position says so by the name pos.

class FormatArg
{
public:
    template <typename T>
    requires std::is_integral_v<T> || std::is_enum_v<T> FormatArg(T value)
        : m_value(qint64(value)), m_is32Bit(sizeof(T) <= 4)
    {
    }
    FormatArg(double value) : m_value(value) {}
    FormatArg(const QString &value) : m_value(value) {}
    FormatArg(const char *latin1) : m_value(QString::fromLatin1(latin1)) {}
    FormatArg(const void *pointer) : m_value(qint64(pointer)) {}

    const std::variant<qint64, double, QString> &Value() const { return m_value; }
    // What u and x print of a negative number depends on its width.
    bool Is32Bit() const { return m_is32Bit; }

private:
    std::variant<qint64, double, QString> m_value;
    bool m_is32Bit = false;
};

// %[index:][-][width][.precision]type with the types d u x e f g n m p s; width and precision may be "*". One pass:
// what is inserted is not read again. Raises EConvertError when format and arguments do not fit.
QString WideFormatText(const QString &format, std::span<const FormatArg> args);
inline QString WideFormatText(const QString &format, std::initializer_list<FormatArg> args)
{
    return WideFormatText(format, std::span(args.begin(), args.size()));
}

// The shortest general form with up to precision digits and "." in every locale: 1.5, 1E20.
QString GeneralFloatText(double value, int precision, int minExponentDigits);

// Case mapping per code unit, so that lengths stay and stored keys keep matching: "ß" stays "ß".
QChar UpperCaseChar(QChar ch);
QChar LowerCaseChar(QChar ch);
QString UpperCaseText(const QString &text);
QString LowerCaseText(const QString &text);

// -1, 0 or 1 by code unit, up to the first zero character.
int CompareTextOrdinal(QStringView a, QStringView b);
int CompareTextNoCase(QStringView a, QStringView b);
inline bool SameTextNoCase(QStringView a, QStringView b)
{
    return CompareTextNoCase(a, b) == 0;
}
bool HasNoCasedLetters(const QString &text);
bool HasLowerCaseLetter(const QString &text);

// The code pages of 8-bit texts: ANSI is windows-1252 unless set, OEM is IBM850. Never the system's locale. To be set
// at start, before other threads run; an unknown name raises CVException.
void SetAnsiCodePage(const QByteArray &decoderName);
QByteArray TextToAnsi(const QString &text); // unmappable characters become "?"
QString AnsiToText(const QByteArray &text);
QByteArray AnsiToOemText(const QByteArray &text);
QByteArray OemToAnsiText(const QByteArray &text);
// Real UTF-8. Reading also takes surrogate pairs stored as two three-byte sequences, as older files have them; any
// other malformed input makes the whole result empty.
QByteArray TextToUtf8(const QString &text);
QString Utf8ToText(QByteArrayView text);
// The fixed Windows-1252 table, whatever the ANSI code page is.
char UnicodeToCp1252Char(QChar ch);
QChar Cp1252ToUnicodeChar(char ch);
QByteArray TextToCp1252(const QString &text);
QString Cp1252ToText(const QByteArray &text);
QByteArray TextToLowBytes(const QString &text);

void CutAtNullText(QString &text);
void CutAtNullAnsi(QByteArray &text);
QByteArray BackslashToSlash(const QByteArray &text);
QByteArray SlashToBackslash(const QByteArray &text);

QByteArray TextBytesToHex(const QString &text);
QByteArray BytesToHex(const QByteArray &bytes);
QByteArray HexToBytes(const QByteArray &hex);
qint32 HexToInt(const QByteArray &hex);
void HexToStream(const QString &hex, TFastMemoryStream &stream);
QByteArray StreamToHex(QIODevice &stream);
quint32 TextChecksum(const QString &text);
QString NewGuidText();

QString ReplaceTextFlags(const QString &text, const QString &oldText, const QString &newText, int flags);
QString ReplaceAllText(const QString &text, const QString &oldText, const QString &newText);
QByteArray ReplaceAllAnsi(const QByteArray &text, const QByteArray &oldText, const QByteArray &newText);
bool ReplaceFirstText(QString &text, const QString &oldText, const QString &newText);
QString RemoveText(const QString &text, const QString &sub);
QString RemoveChar(const QString &text, QChar ch);
int LastPos(const QString &sub, const QString &text);
int CountOccurrences(const QString &sub, const QString &text);
int CountChar(const QString &text, QChar ch);
int CountCharsInSet(const QString &text, const QByteArray &set);
bool TextHasChar(QChar ch, const QString &text);
bool AnsiTextHasChar(char ch, const QByteArray &text);
bool TextStartsWith(const QString &text, const QString &affix);
bool TextEndsWith(const QString &text, const QString &affix);
QString RemovePrefix(const QString &text, const QString &affix);
QString RemoveSuffix(const QString &text, const QString &affix);
QString TextBeforeChar(const QString &text, QChar ch);
QString TextAfterChar(const QString &text, QChar ch);
bool SubTextAt(const QString &text, const QString &sub, int pos);
QString LeftText(const QString &text, int count);
QString RightText(const QString &text, int count);
bool TextInArray(const QString &text, const QStringList &texts);
int IndexOfTextInArray(const QString &text, const QStringList &texts);
bool HasWildcards(const QString &text);
bool HasListSeparator(const QString &text);
bool IsSimpleMailAddress(const QByteArray &text);
bool CharInRange(QChar ch, QChar low, QChar high);
// A pattern is one character, a range "a..z", "..z" or "a..", or a set of characters.
bool CharMatchesPatterns(QChar ch, const QStringList &patterns);
int LastCharMatching(const QString &pattern, const QString &text);
extern const QStringList InvalidFileNameChars;

bool IsSpaceChar(QChar ch);
bool IsWhiteSpaceChar(QChar ch);
bool IsCjkIdeograph(QChar ch);

QString TrimText(const QString &text);
QString TrimLeftText(const QString &text);
QString TrimRightText(const QString &text);
QByteArray PadLeftText(const QByteArray &text, int width, char fill);
QByteArray PadRightText(const QByteArray &text, int width, char fill);
QString PadLeftTextW(const QString &text, int width, QChar fill);
QString PadRightTextW(const QString &text, int width, QChar fill);
QString ShortenEnd(const QString &text, int maxLen);
QString ShortenMiddle(const QString &text, int maxLen);
QString ShortenMiddle50(const QString &text);
QString CapitalizeWords(const QString &text);
void TrimWordPunctuation(QString &word);
// Removed characters go into removed, each once, in the order found from the end of the text.
QString KeepFileNameChars(const QString &text, QStringList *removed = nullptr);
QString UnescapeLineBreaks(const QString &text);

// "*" stands for any characters, "?" for one. caseMode 1 ignores case. Without wholeText the mask need only match the
// beginning. Allocates nothing; the time grows with the product of both lengths at worst, never faster.
bool MatchesWildcard(QStringView text, QStringView mask, int caseMode, bool wholeText);

void SplitSearchWords(const QString &text, QStringList &list);
QByteArray UrlEncodeChar(QChar ch);
QByteArray UrlEncodeText(const QString &text);
QString UrlDecodeText(const QString &text, bool utf8);

void CopyTextToClipboard(const QString &text);

// Zero-filled buffers of wide characters that cross the host's boundary; released only by FreeWideChars.
char16_t *AllocWideChars(qsizetype size);
void FreeWideChars(char16_t *chars);
char16_t *NewWideChars(const QString &text);
char16_t *CopyWideChars(char16_t *dest, const char16_t *source);
void MoveWideChars(const char16_t *source, char16_t *dest, qsizetype count);
qsizetype WideCharsLength(const char16_t *chars);
// Cuts the text so that the terminating zero always fits into maxChars. Nothing is written for maxChars 0.
void CopyTextToWideBuffer(const QString &text, char16_t *buffer, qsizetype maxChars);
// The same for bytes; returns the number of bytes before the zero.
qsizetype CopyTextToAnsiBuffer(char *dest, qsizetype maxBytes, const QByteArray &source);
