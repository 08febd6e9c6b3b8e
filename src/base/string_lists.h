#pragma once

#include "base/wide_text.h"

#include <QByteArrayList>

// Lists of texts cross the host's boundary as one block: per item the letter "s", the item and a zero; then a final
// zero. An empty list is two zeros. An item is cut at its first zero. A damaged block raises CVException.

// The size of a caller's buffer, in bytes, that holds the list as AnsiStringsToNullBasedString writes it.
qsizetype NullBasedStringSize(const QByteArrayList &list);
// Raises CVException, and writes nothing, when the list does not fit.
void AnsiStringsToNullBasedString(char *buffer, qsizetype bufferSize, const QByteArrayList &list);
// mode 1: UTF-8, else the ANSI code page.
void WideStringsToNullBasedString(char *buffer, qsizetype bufferSize, const QStringList &list, int mode);
QByteArrayList NullBasedStringToAnsiStrings(const char *block);
QStringList NullBasedStringToWideStrings(const char *block, bool utf8);

// The caller releases the block with FreeWideChars.
char16_t *TextsToNullBasedStringW(std::span<const QStringView> items);
char16_t *WideStringsToNullBasedStringW(const QStringList &list);
char16_t *AnsiStringsToNullBasedStringW(const QByteArrayList &list);
QStringList NullBasedStringWToWideStrings(const char16_t *block);
// For reading an item at a time: moves block behind it. Null at the end of the list.
QStringView NextNullBasedItem(const char16_t *&block);

QByteArrayList WideStringsToAnsiStrings(const QStringList &list, int mode);
QStringList AnsiStringsToWideStrings(const QByteArrayList &list, bool utf8);
void RemoveTextsFromList(QStringList &list, const QStringList &texts);
void RemoveDuplicateAnsiStrings(QByteArrayList &list, bool sortFirst);

QString JoinWideStrings(const QStringList &list, const QString &sep, bool trailingSep = false);
QString JoinTextArray(const QStringList &texts, const QString &sep);
QByteArray JoinAnsiStrings(const QByteArrayList &list, const QByteArray &sep, bool trailingSep = false);
QString JoinLines(const QStringList &list);
QString JoinWithTab(const QStringList &texts);
QString JoinWithTab2(const QString &a, const QString &b);
QString JoinWithTab3(const QString &a, const QString &b, const QString &c);

// Splits at sep. Between quote characters, which may be doubled, sep does not count; a null quoteChar means no quoting.
QStringList SplitText(const QString &text, const QString &sep, bool addEmptyLast = false, QChar quoteChar = {});
QStringList SplitTextCore(const QString &text, const QString &sep, bool &allQuotesClosed, bool addEmptyLast,
                          QChar quoteChar);
// The same for a text that comes piece by piece, because quotes may hold line breaks.
class QuotedTextSplitter
{
public:
    QuotedTextSplitter(const QString &sep, QChar quoteChar) : m_sep(sep), m_quoteChar(quoteChar) {}

    void Add(const QString &text);
    bool IsInQuotes() const { return m_inQuotes; }
    QStringList Finish(bool addEmptyLast = false);

private:
    const QString m_sep;
    const QChar m_quoteChar;
    QStringList m_list;
    QString m_field;
    bool m_inQuotes = false;
    bool m_atFieldStart = true;
};
QStringList SplitLines(const QString &text);
QStringList SplitTextMultiSep(const QString &text, const QStringList &separators);
QByteArrayList SplitAnsiText(const QByteArray &text, const QByteArray &sep);
// Without a tab left is the text, right "Invalid String", and the result false.
bool SplitAtTab(const QString &text, QString &left, QString &right);
void SplitAtTab4(const QString &text, QString &p1, QString &p2, QString &p3, QString &p4);
