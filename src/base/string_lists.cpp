/*
 * Converts string lists to and from blocks of marked, zero-terminated items, and joins and splits
 * texts at separators. The functions for wide and for ANSI lists convert the list and then rely on
 * one writer or reader per character size. Splitting goes through SplitTextCore, which searches
 * plainly where no quotes matter and otherwise feeds a QuotedTextSplitter; that one carries an
 * open field from one Add to the next until Finish.
 */
#include "base/string_lists.h"

namespace
{
void CheckItem(char16_t firstUnit)
{
    if (firstUnit != u's')
        throw CVException(u"Wrong Format NullBasedString"_s);
}

// Serves byte arrays and wide views alike by searching for a zero of the text's own unit type.
// Measuring and copying both use it, so the computed size and the written block agree.
template <typename Text>
qsizetype LengthToNull(const Text &text)
{
    const auto end = text.indexOf(typename Text::value_type(0));
    return end < 0 ? text.size() : end;
}
} // namespace

qsizetype NullBasedStringSize(const QByteArrayList &list)
{
    // Each item costs its length plus the letter and its zero, and the list one more zero: "ab"
    // and "c" give 1 + 4 + 3 = 8 bytes.
    qsizetype size = list.isEmpty() ? 2 : 1;
    for (const QByteArray &item : list)
        size += LengthToNull(item) + 2;
    return size;
}

void AnsiStringsToNullBasedString(char *buffer, qsizetype bufferSize, const QByteArrayList &list)
{
    const qsizetype size = NullBasedStringSize(list);
    if (size > bufferSize)
        throw CVException(WideFormatText(u"The list needs %d bytes, the buffer has %d"_s, {size, bufferSize}));
    for (const QByteArray &item : list) {
        const qsizetype length = LengthToNull(item);
        *buffer++ = 's';
        memcpy(buffer, item.constData(), size_t(length));
        buffer += length;
        *buffer++ = 0;
    }
    *buffer = 0;
    // The line above wrote the first of the two zeros of an empty list. NullBasedStringSize has
    // counted 2 bytes for it, so this one fits.
    if (list.isEmpty())
        buffer[1] = 0;
}

void WideStringsToNullBasedString(char *buffer, qsizetype bufferSize, const QStringList &list, int mode)
{
    // The conversion comes first because the size check counts encoded bytes, not characters.
    AnsiStringsToNullBasedString(buffer, bufferSize, WideStringsToAnsiStrings(list, mode));
}

QByteArrayList NullBasedStringToAnsiStrings(const char *block)
{
    QByteArrayList list;
    // A null block counts as an empty list. An empty item does not end the loop, because its
    // letter "s" still stands there.
    while (block && *block) {
        CheckItem(uchar(*block));
        list.append(QByteArray(block + 1));
        block += list.last().size() + 2;
    }
    return list;
}

QStringList NullBasedStringToWideStrings(const char *block, bool utf8)
{
    return AnsiStringsToWideStrings(NullBasedStringToAnsiStrings(block), utf8);
}

char16_t *TextsToNullBasedStringW(std::span<const QStringView> items)
{
    // Counted in characters. Starting at 2 for any list covers the empty one and leaves a spare
    // zero behind the others.
    qsizetype size = 2;
    for (const QStringView item : items)
        size += LengthToNull(item) + 2;
    char16_t *const block = AllocWideChars(size); // zero-filled
    char16_t *next = block;
    for (const QStringView item : items) {
        const qsizetype length = LengthToNull(item);
        *next++ = u's';
        MoveWideChars(item.utf16(), next, length);
        // The skipped character is the item's end; it is already zero from the allocation.
        next += length + 1;
    }
    return block;
}

char16_t *WideStringsToNullBasedStringW(const QStringList &list)
{
    // The views point into the strings of list and copy no text; list outlives the call.
    return TextsToNullBasedStringW(QVarLengthArray<QStringView>(list.begin(), list.end()));
}

char16_t *AnsiStringsToNullBasedStringW(const QByteArrayList &list)
{
    return WideStringsToNullBasedStringW(AnsiStringsToWideStrings(list, false));
}

QStringList NullBasedStringWToWideStrings(const char16_t *block)
{
    QStringList list;
    // The end is a null view, not an empty one: an empty item gives a view of length 0 that still
    // points into the block, and reading goes on.
    for (QStringView item = NextNullBasedItem(block); !item.isNull(); item = NextNullBasedItem(block))
        list.append(item.toString());
    return list;
}

QStringView NextNullBasedItem(const char16_t *&block)
{
    if (!block || !*block)
        return {};
    CheckItem(*block);
    // Reaches to the item's zero and points into the block, so it is valid only as long as the
    // block is.
    const QStringView item(block + 1);
    block += item.size() + 2;
    return item;
}

QByteArrayList WideStringsToAnsiStrings(const QStringList &list, int mode)
{
    QByteArrayList result;
    result.reserve(list.size());
    for (const QString &item : list)
        result.append(mode == 1 ? TextToUtf8(item) : TextToAnsi(item));
    return result;
}

QStringList AnsiStringsToWideStrings(const QByteArrayList &list, bool utf8)
{
    QStringList result;
    result.reserve(list.size());
    for (const QByteArray &item : list)
        result.append(utf8 ? Utf8ToText(item) : AnsiToText(item));
    return result;
}

void RemoveTextsFromList(QStringList &list, const QStringList &texts)
{
    list.removeIf([&texts](const QString &item) { return texts.contains(item); });
}

void RemoveDuplicateAnsiStrings(QByteArrayList &list, bool sortFirst)
{
    // Sorting ignores case but the search for duplicates does not: "b", "A", "a", "b" becomes "A",
    // "a", "b". The stable sort keeps texts that differ only in case in their old order.
    if (sortFirst) {
        std::stable_sort(list.begin(), list.end(), [](const QByteArray &a, const QByteArray &b) {
            return CompareTextNoCase(AnsiToText(a), AnsiToText(b)) < 0;
        });
    }
    QSet<QByteArray> seen;
    // The items are visited from front to back, so the first of several equal ones stays. A set
    // that has not grown after the insertion already held the item.
    list.removeIf([&seen](const QByteArray &item) {
        const qsizetype before = seen.size();
        seen.insert(item);
        return seen.size() == before;
    });
}

QString JoinWideStrings(const QStringList &list, const QString &sep, bool trailingSep)
{
    const QString joined = list.join(sep);
    // An empty list stays an empty text, while a list with one empty item gives the separator
    // alone.
    return trailingSep && !list.isEmpty() ? joined + sep : joined;
}

QString JoinTextArray(const QStringList &texts, const QString &sep)
{
    return texts.join(sep);
}

QByteArray JoinAnsiStrings(const QByteArrayList &list, const QByteArray &sep, bool trailingSep)
{
    const QByteArray joined = list.join(sep);
    return trailingSep && !list.isEmpty() ? joined + sep : joined;
}

QString JoinLines(const QStringList &list)
{
    return list.join("\r\n"_L1);
}

QString JoinWithTab(const QStringList &texts)
{
    return texts.join(u'\t');
}

QString JoinWithTab2(const QString &a, const QString &b)
{
    return a + u'\t' + b;
}

QString JoinWithTab3(const QString &a, const QString &b, const QString &c)
{
    return a + u'\t' + b + u'\t' + c;
}

QStringList SplitText(const QString &text, const QString &sep, bool addEmptyLast, QChar quoteChar)
{
    bool allQuotesClosed;
    return SplitTextCore(text, sep, allQuotesClosed, addEmptyLast, quoteChar);
}

static QStringList SplitUnquoted(QStringView text, const QString &sep, bool addEmptyLast)
{
    QStringList list;
    qsizetype start = 0;
    // An empty separator is found at any position and would never move start forward, so the text
    // then stays one item.
    if (!sep.isEmpty()) {
        for (qsizetype end; (end = text.indexOf(sep, start)) >= 0; start = end + sep.size())
            list.append(text.mid(start, end - start).toString());
    }
    // With ";" the text "a;b;" gives "a" and "b", and a third, empty item only with addEmptyLast.
    // That option has no effect with separators of several characters.
    if (start < text.size() || (addEmptyLast && sep.size() == 1))
        list.append(text.mid(start).toString());
    return list;
}

// What stands between the quotes of a field that begins and ends with one, blanks around them aside.
static QString UnquoteField(const QString &field, QChar quoteChar)
{
    qsizetype start = 0;
    qsizetype end = field.size();
    while (start < end && field[start] == u' ')
        ++start;
    while (end > start && field[end - 1] == u' ')
        --end;
    // At least two characters are needed, or a lone quote would count as both the opening and the
    // closing one. A field that is not quoted keeps its blanks.
    if (end - start < 2 || field[start] != quoteChar || field[end - 1] != quoteChar)
        return field;
    return field.mid(start + 1, end - start - 2);
}

QStringList SplitTextCore(const QString &text, const QString &sep, bool &allQuotesClosed, bool addEmptyLast,
                          QChar quoteChar)
{
    allQuotesClosed = true;
    if (quoteChar.isNull()) {
        const QStringView view(text);
        // With a separator of one character the text ends at its first zero. Without a zero
        // indexOf gives -1, for which left returns the whole view.
        return SplitUnquoted(sep.size() == 1 ? view.left(text.indexOf(QChar(u'\0'))) : view, sep, addEmptyLast);
    }
    if (!text.contains(quoteChar))
        return SplitUnquoted(text, sep, addEmptyLast);

    QuotedTextSplitter splitter(sep, quoteChar);
    splitter.Add(text);
    // False tells the caller that the text stopped inside a quoted field.
    allQuotesClosed = !splitter.IsInQuotes();
    return splitter.Finish(addEmptyLast);
}

// m_field collects the field with its outer quotes, which UnquoteField takes off later, while
// doubled quotes become one here. With ";" the text "a;""b""";c gives the fields a;"b" and c. A
// doubled quote and a separator are recognised only within one piece, so a piece must not end in
// the middle of either.
void QuotedTextSplitter::Add(const QString &text)
{
    for (qsizetype i = 0; i < text.size(); ++i) {
        const QChar ch = text[i];
        if (m_inQuotes) {
            m_field += ch;
            if (ch == m_quoteChar) {
                if (i + 1 < text.size() && text[i + 1] == m_quoteChar)
                    ++i;
                else
                    m_inQuotes = false;
            }
        } else if (!m_sep.isEmpty() && ch == m_sep[0] && QStringView(text).mid(i).startsWith(m_sep)) {
            m_list.append(UnquoteField(m_field, m_quoteChar));
            m_field.clear();
            m_atFieldStart = true;
            // One less than the separator's length, because the loop adds the last step.
            i += m_sep.size() - 1;
        } else {
            // A quote opens a quoted part only at the start of a field, after blanks at most; in
            // 5" pipe it is an ordinary character. This line needs m_atFieldStart as it was before
            // ch, so it must come before the next one.
            m_inQuotes = m_atFieldStart && ch == m_quoteChar;
            m_atFieldStart = m_atFieldStart && ch == u' ';
            m_field += ch;
        }
    }
}

QStringList QuotedTextSplitter::Finish(bool addEmptyLast)
{
    const QString last = UnquoteField(m_field, m_quoteChar);
    // last is empty for a field without characters and for an empty pair of quotes. Blanks behind
    // such a pair prevent the empty item.
    const bool endsWithField = m_field.isEmpty() || m_field.endsWith(m_quoteChar);
    if (!last.isEmpty() || (addEmptyLast && m_sep.size() == 1 && endsWithField))
        m_list.append(last);
    // Hands the collected list over and leaves m_field as it is, so the splitter is used up after
    // this.
    return std::move(m_list);
}

QStringList SplitLines(const QString &text)
{
    return SplitText(text, u"\r\n"_s);
}

QStringList SplitTextMultiSep(const QString &text, const QStringList &separators)
{
    // With fewer than two separators the result is empty, whatever the text holds.
    if (separators.size() < 2)
        return {};
    QString unified = text;
    // Brings the other separators to the first one, so that a single split is enough: with ";" and
    // "," the text "a,b;c" becomes "a;b;c".
    for (const QString &separator : separators.mid(1))
        unified = ReplaceAllText(unified, separator, separators[0]);
    return SplitText(unified, separators[0]);
}

QByteArrayList SplitAnsiText(const QByteArray &text, const QByteArray &sep)
{
    QByteArrayList list;
    qsizetype start = 0;
    if (!sep.isEmpty()) {
        for (qsizetype end; (end = text.indexOf(sep, start)) >= 0; start = end + sep.size())
            list.append(text.mid(start, end - start));
    }
    // An empty rest is dropped, so "a;b;" gives two items with ";".
    if (start < text.size())
        list.append(text.mid(start));
    return list;
}

bool SplitAtTab(const QString &text, QString &left, QString &right)
{
    const QString whole = text; // may be one of the results
    const qsizetype tab = whole.indexOf(u'\t');
    left = tab < 0 ? whole : whole.left(tab);
    right = tab < 0 ? u"Invalid String"_s : whole.mid(tab + 1);
    return tab >= 0;
}

void SplitAtTab4(const QString &text, QString &p1, QString &p2, QString &p3, QString &p4)
{
    // p4 carries the rest from step to step, which works because SplitAtTab copies its text before
    // it writes the results. Further tabs stay in p4. For two parts, "a" and "b", p1 and p2 get
    // them and p3 and p4 become "Invalid String".
    SplitAtTab(text, p1, p4);
    SplitAtTab(p4, p2, p4);
    SplitAtTab(p4, p3, p4);
}
