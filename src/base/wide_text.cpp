/*
 * Provides the basic work on texts: case mapping, comparison, formatting from a pattern,
 * searching, cutting, trimming, wildcards and copies into raw buffers. Case mapping and the
 * comparisons that ignore case share two tables, filled at their first use, so they agree on which
 * characters are equal and a mapped text keeps its length; the searches rely on that to use
 * positions from a mapped copy in the original. Formatting goes through Formatter, which walks the
 * pattern once and takes its arguments by a running index. LastPos, SubTextAt and LastCharMatching
 * count positions from 1, with 0 for none, while IndexOfTextInArray counts from 0.
 */
#include "base/wide_text.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QLocale>

#include <cmath>

const QStringList InvalidFileNameChars = {u"<"_s, u">"_s, u":"_s, u"\""_s, u"/"_s, u"\\"_s, u"|"_s, u"?"_s, u"*"_s};

// Case

namespace
{
using CaseTable = std::array<char16_t, 0x10000>;

// Each mapping function gets a table of its own, built once. It maps single UTF-16 units, so the
// halves of a surrogate pair stay as they are, and so does "ß", which has no single upper-case
// counterpart here.
template <char32_t (*map)(char32_t)>
const CaseTable &CaseTableFor()
{
    static const CaseTable table = [] {
        CaseTable filled;
        // The counter is wider than the table's entries: a char16_t would wrap to 0 after 0xFFFF
        // and the loop would never end.
        for (char32_t ch = 0; ch < filled.size(); ++ch)
            filled[ch] = char16_t(map(ch));
        return filled;
    }();
    return table;
}

const CaseTable &UpperTable()
{
    return CaseTableFor<QChar::toUpper>();
}

const CaseTable &LowerTable()
{
    return CaseTableFor<QChar::toLower>();
}

// Shares the text when nothing in it changes, as for most keys.
QString MapText(const QString &text, const CaseTable &table)
{
    const QStringView view(text);
    const auto changes = [&table](QChar ch) { return table[ch.unicode()] != ch.unicode(); };
    const qsizetype first = std::find_if(view.begin(), view.end(), changes) - view.begin();
    if (first == view.size())
        return text;
    QString result = text;
    // data() detaches the copy, so the caller's text stays untouched. The units before first are
    // known to stay the same.
    for (QChar *ch = result.data() + first, *end = result.data() + result.size(); ch != end; ++ch)
        *ch = table[ch->unicode()];
    return result;
}

// Gives -1, 0 or 1 by the value of the mapped units, not by the rules of a language. A null ends a
// text, as in C.
template <typename Map>
int CompareMapped(QStringView a, QStringView b, Map map)
{
    const qsizetype common = std::min(a.size(), b.size());
    for (qsizetype i = 0; i < common; ++i) {
        const char16_t left = map(a[i].unicode());
        const char16_t right = map(b[i].unicode());
        if (left != right)
            return left < right ? -1 : 1;
        // Both texts end here, whatever follows: "ab", null, "x" equals "ab", null, "y".
        if (left == 0)
            return 0;
    }
    // At most one text is longer than the common part, and it is the greater one unless it goes on
    // with a null. "ab" against "abc" gives 0 - 1 = -1.
    const auto hasMore = [common](QStringView text) { return text.size() > common && text[common] != u'\0'; };
    return int(hasMore(a)) - int(hasMore(b));
}
} // namespace

QChar UpperCaseChar(QChar ch)
{
    return UpperTable()[ch.unicode()];
}

QChar LowerCaseChar(QChar ch)
{
    return LowerTable()[ch.unicode()];
}

QString UpperCaseText(const QString &text)
{
    return MapText(text, UpperTable());
}

QString LowerCaseText(const QString &text)
{
    return MapText(text, LowerTable());
}

int CompareTextOrdinal(QStringView a, QStringView b)
{
    return CompareMapped(a, b, [](char16_t ch) { return ch; });
}

int CompareTextNoCase(QStringView a, QStringView b)
{
    // Mapping to upper case also settles the order of signs between the two cases: "_" (0x5F)
    // comes after "B" (0x42), although it lies before "b" (0x62). The table is fetched once for
    // the whole comparison.
    return CompareMapped(a, b, [&table = UpperTable()](char16_t ch) { return table[ch]; });
}

bool HasNoCasedLetters(const QString &text)
{
    // A letter with two cases differs between the tables; digits, signs and ideographs do not. An
    // empty text gives true.
    return std::all_of(text.begin(), text.end(), [](QChar ch) { return UpperCaseChar(ch) == LowerCaseChar(ch); });
}

bool HasLowerCaseLetter(const QString &text)
{
    // Only a to z count, so "ä" alone gives false.
    return std::any_of(text.begin(), text.end(), [](QChar ch) { return CharInRange(ch, u'a', u'z'); });
}

// Formatting

QString GeneralFloatText(double value, int precision, int minExponentDigits)
{
    if (std::isnan(value))
        return u"NAN"_s;
    if (std::isinf(value))
        return value < 0 ? u"-INF"_s : u"INF"_s;
    const QString text = QString::number(value, 'g', precision);
    const qsizetype mark = text.indexOf(u'e');
    if (mark < 0)
        return text;
    // toInt reads the sign as well: "e-05" gives -5, "e+20" gives 20.
    const int exponent = QStringView(text).mid(mark + 1).toInt();
    // A plus sign is dropped and the exponent filled up: with three digits 1e+20 becomes "1E020"
    // and 1e-05 becomes "1E-005".
    return text.left(mark) + (exponent < 0 ? u"E-"_s : u"E"_s) +
           QString::number(std::abs(exponent)).rightJustified(minExponentDigits, u'0');
}

namespace
{
// The digits of value × 10^decimals, rounded half away from zero in the decimal form that people see: 1.005 becomes
// 1.01, although its binary neighbour lies below.
QByteArray ScaledDigits(double magnitude, int decimals)
{
    // The 15 digits used below would not reach down to the units here, so the whole number is
    // written out and the decimals are zeros.
    if (magnitude >= 1e15)
        return QByteArray::number(magnitude, 'f', 0) + QByteArray(decimals, '0');
    // Fifteen significant digits turn 1.005 back into 1.00500000000000; this step removes the
    // binary error before anything is rounded.
    const QByteArray scientific = QByteArray::number(magnitude, 'e', 14); // d.dddddddddddddde+xx
    QByteArray digits = scientific.left(1) + scientific.mid(2, 14);
    // How many digits to keep: those before the point and the decimals. 1.005 with 2 decimals has
    // exponent 0, so 3 are kept, "100", and the next one, "5", rounds them up to "101".
    const qsizetype count = scientific.mid(17).toInt() + 1 + decimals;
    // Even the first digit lies more than one place behind the last decimal, so it cannot round
    // up. With a count of 0 it still can: 0.005 with 2 decimals gives "1", that is 0.01.
    if (count < 0)
        return "0";
    if (count >= digits.size())
        return digits + QByteArray(count - digits.size(), '0');
    const bool roundUp = digits[count] >= '5';
    digits.truncate(count);
    if (!roundUp)
        return digits;
    // Nines carry into the digit before them and are put back as zeros: 1.995 keeps "199", shrinks
    // to "1", becomes "2" and is filled up to "200".
    while (digits.endsWith('9'))
        digits.chop(1);
    // Nothing but nines, or no digit kept at all: the carry makes a new first digit, so 9.999 with
    // 2 decimals gives "1000", shown as 10.00.
    if (digits.isEmpty())
        return '1' + QByteArray(count, '0');
    ++digits[digits.size() - 1];
    return digits.leftJustified(count, '0');
}

QString FixedFloatText(double value, int decimals, bool grouped)
{
    if (!std::isfinite(value))
        return GeneralFloatText(value, 15, 0);
    // At least one digit must stand before the point: 0.05 gives "5", filled up to "005" and then
    // split into "0" and "05".
    const QByteArray digits = ScaledDigits(std::fabs(value), decimals).rightJustified(decimals + 1, '0');
    const QLocale locale;
    QString text = QString::fromLatin1(digits.left(digits.size() - decimals));
    while (text.size() > 1 && text.startsWith(u'0'))
        text.remove(0, 1);
    if (grouped) {
        // Working from the right keeps the remaining positions valid: 1234567 gets separators at 4
        // and then at 1.
        for (qsizetype pos = text.size() - 3; pos > 0; pos -= 3)
            text.insert(pos, locale.groupSeparator());
    }
    if (decimals > 0)
        text += locale.decimalPoint() + QString::fromLatin1(digits.right(decimals));
    // A negative value that rounds to zero loses its sign: -0.001 with 2 decimals is "0.00".
    const bool isZero = digits.count('0') == digits.size();
    return value < 0 && !isZero ? u'-' + text : text;
}

QString ScientificFloatText(double value, int precision)
{
    if (!std::isfinite(value))
        return GeneralFloatText(value, 15, 0);
    // Here precision counts all significant digits, while Qt counts those after the point; hence
    // one less, and at least one digit in total.
    const QString text = QString::number(value, 'e', std::max(precision, 1) - 1);
    const qsizetype mark = text.indexOf(u'e');
    // Unlike GeneralFloatText this keeps the plus sign: 1500 with precision 3 becomes "1.50E+003".
    return text.left(mark) + u'E' + text[mark + 1] + text.mid(mark + 2).rightJustified(3, u'0');
}

// Reads specifiers of the form %[index:][-][width][.precision]type. It only views the format and
// the arguments, so both must outlive it, and it serves for one Run because the positions are not
// reset.
class Formatter
{
public:
    Formatter(const QString &format, std::span<const FormatArg> args) : m_format(format), m_args(args) {}

    QString Run()
    {
        QString result;
        result.reserve(m_format.size() + 16 * qsizetype(m_args.size()));
        for (;;) {
            const qsizetype percent = m_format.indexOf(u'%', m_pos);
            if (percent < 0)
                return result += m_format.mid(m_pos);
            result += m_format.mid(m_pos, percent - m_pos);
            m_pos = percent + 1;
            if (Skip(u'%'))
                result += u'%';
            else
                AppendSpecifier(result);
        }
    }

private:
    // Moves on only when the character stands there, so optional parts can be tried one after the
    // other.
    bool Skip(char16_t ch)
    {
        if (m_pos >= m_format.size() || m_format[m_pos] != ch)
            return false;
        ++m_pos;
        return true;
    }

    // A number in the format or, for "*", the next argument; missing when neither stands there.
    int ReadNumber(int missing)
    {
        if (Skip(u'*'))
            return int(IntArg(NextArg()));
        const qsizetype start = m_pos;
        int value = 0;
        // The cap keeps a long row of digits from overflowing: 65535 * 10 + 9 still fits into an
        // int.
        for (; m_pos < m_format.size() && CharInRange(m_format[m_pos], u'0', u'9'); ++m_pos)
            value = std::min(value * 10 + m_format[m_pos].unicode() - u'0', 0xFFFF);
        return m_pos > start ? value : missing;
    }

    void AppendSpecifier(QString &result)
    {
        // This may be a width or an argument's index; only the colon tells. "%1:s" takes the
        // second argument, and later specifiers go on from the third.
        int width = ReadNumber(0);
        if (Skip(u':')) {
            m_nextArg = size_t(width);
            width = 0;
        }
        const bool leftJustified = Skip(u'-');
        // The number may still follow an index or a minus sign, as in "%0:5d" and "%-5d".
        if (width == 0)
            width = ReadNumber(0);
        // -1 stands for no precision, which each type treats in its own way; a bare "." means 0.
        const int precision = Skip(u'.') ? ReadNumber(0) : -1;
        if (m_pos >= m_format.size())
            Fail();
        const char16_t type = LowerCaseChar(m_format[m_pos++]).unicode();
        // Read after width and precision, so that "%*.*f" takes its three arguments in the order
        // written.
        const QString text = ArgText(type, precision);
        result += leftJustified ? text.leftJustified(width) : text.rightJustified(width);
    }

    QString ArgText(char16_t type, int precision)
    {
        const FormatArg &arg = NextArg();
        switch (type) {
        case u'd': {
            const qint64 value = IntArg(arg);
            // Negated as unsigned, because the smallest qint64 has no positive counterpart.
            const quint64 magnitude = value < 0 ? 0 - quint64(value) : quint64(value);
            // Precision is the least number of digits without the sign: -5 with ".3" gives "-005".
            // With -1 nothing is filled up.
            const QString digits = QString::number(magnitude).rightJustified(precision, u'0');
            return value < 0 ? u'-' + digits : digits;
        }
        case u'u':
            return QString::number(UnsignedArg(arg)).rightJustified(precision, u'0');
        case u'x':
            return QString::number(UnsignedArg(arg), 16).toUpper().rightJustified(precision, u'0');
        case u'p':
            return QString::number(UnsignedArg(arg), 16).toUpper().rightJustified(8, u'0');
        case u's': {
            const QString &text = Arg<QString>(arg);
            // For texts precision is an upper limit: "abcdef" with ".3" gives "abc".
            return precision >= 0 ? text.left(precision) : text;
        }
        case u'f':
        case u'n':
            return FixedFloatText(Arg<double>(arg), precision >= 0 ? precision : 2, type == u'n');
        case u'm':
            // A precision of -1 leaves the number of decimals to the locale.
            return QLocale().toCurrencyString(Arg<double>(arg), {}, precision);
        case u'e':
            // QString::number writes a point in every locale, so it is exchanged afterwards.
            return ScientificFloatText(Arg<double>(arg), precision >= 0 ? precision : 15)
                .replace(u'.', QLocale().decimalPoint());
        case u'g':
            return GeneralFloatText(Arg<double>(arg), precision >= 0 ? precision : 15, 3)
                .replace(u'.', QLocale().decimalPoint());
        default:
            Fail();
        }
    }

    const FormatArg &NextArg()
    {
        // Catches both too few arguments and an explicit index beyond the last one.
        if (m_nextArg >= m_args.size())
            Fail();
        return m_args[m_nextArg++];
    }

    // Nothing is converted: an integer given for "%f" throws, as does a number given for "%s".
    template <typename T>
    const T &Arg(const FormatArg &arg)
    {
        const T *value = std::get_if<T>(&arg.Value());
        if (!value)
            Fail();
        return *value;
    }

    qint64 IntArg(const FormatArg &arg) { return Arg<qint64>(arg); }
    // A negative 32-bit argument is held as a 64-bit number; cutting it back makes -1 print as
    // FFFFFFFF and not as sixteen F.
    quint64 UnsignedArg(const FormatArg &arg) { return arg.Is32Bit() ? quint32(IntArg(arg)) : quint64(IntArg(arg)); }

    [[noreturn]] void Fail() const
    {
        throw EConvertError(u"Format '"_s + m_format.toString() + u"' invalid or incompatible with argument"_s);
    }

    const QStringView m_format;
    const std::span<const FormatArg> m_args;
    qsizetype m_pos = 0;
    size_t m_nextArg = 0;
};
} // namespace

QString WideFormatText(const QString &format, std::span<const FormatArg> args)
{
    return Formatter(format, args).Run();
}

// Searching, replacing and cutting

void CutAtNullText(QString &text)
{
    const qsizetype end = text.indexOf(QChar(u'\0'));
    if (end >= 0)
        text.truncate(end);
}

void CutAtNullAnsi(QByteArray &text)
{
    const qsizetype end = text.indexOf('\0');
    if (end >= 0)
        text.truncate(end);
}

QByteArray BackslashToSlash(const QByteArray &text)
{
    return QByteArray(text).replace('\\', '/');
}

QByteArray SlashToBackslash(const QByteArray &text)
{
    return QByteArray(text).replace('/', '\\');
}

// Bit 1 of flags replaces all occurrences and not just the first, bit 2 ignores case. "aXbx" with
// "x" to "-" gives "aXb-" for 0 and "a-b-" for 3.
QString ReplaceTextFlags(const QString &text, const QString &oldText, const QString &newText, int flags)
{
    const bool all = flags & 1;
    const bool ignoreCase = flags & 2;
    if (oldText.isEmpty())
        return text;
    // Searched in the mapped copy but cut from text, so what is not replaced keeps its case.
    const QString searched = ignoreCase ? UpperCaseText(text) : text;
    const QString sought = ignoreCase ? UpperCaseText(oldText) : oldText;
    QString result;
    qsizetype start = 0;
    for (qsizetype found; (found = searched.indexOf(sought, start)) >= 0;) {
        result += QStringView(text).mid(start, found - start);
        result += newText;
        // Goes on behind the occurrence, so the inserted newText is never searched itself.
        start = found + sought.size();
        if (!all)
            break;
    }
    // The sought text is not empty, so a start of 0 means that nothing was found.
    return start == 0 ? text : result += QStringView(text).mid(start);
}

QString ReplaceAllText(const QString &text, const QString &oldText, const QString &newText)
{
    // Qt would insert newText around all characters if oldText were empty.
    return oldText.isEmpty() ? text : QString(text).replace(oldText, newText);
}

QByteArray ReplaceAllAnsi(const QByteArray &text, const QByteArray &oldText, const QByteArray &newText)
{
    return oldText.isEmpty() ? text : QByteArray(text).replace(oldText, newText);
}

bool ReplaceFirstText(QString &text, const QString &oldText, const QString &newText)
{
    // An empty oldText would be found at 0 and put newText in front.
    const qsizetype found = oldText.isEmpty() ? -1 : text.indexOf(oldText);
    if (found < 0)
        return false;
    text.replace(found, oldText.size(), newText);
    return true;
}

QString RemoveText(const QString &text, const QString &sub)
{
    if (sub.isEmpty() || !text.contains(sub))
        return text;
    // What removals join is seen at once, because only the end of the result can hold a new occurrence.
    QString result;
    result.reserve(text.size());
    // Removing "ab" from "aabb" first leaves "a" and then, with the last "b", nothing; a single
    // pass over the text would leave "ab".
    for (QChar ch : text) {
        result += ch;
        if (ch == sub.back() && result.endsWith(sub))
            result.chop(sub.size());
    }
    return result;
}

QString RemoveChar(const QString &text, QChar ch)
{
    return QString(text).remove(ch);
}

int LastPos(const QString &sub, const QString &text)
{
    // An absent sub gives -1 + 1 = 0; "b" in "abcb" gives 4.
    return sub.isEmpty() ? 0 : int(text.lastIndexOf(sub)) + 1;
}

int CountOccurrences(const QString &sub, const QString &text)
{
    // Overlapping occurrences count too: "aa" is found twice in "aaa".
    return sub.isEmpty() ? 0 : int(text.count(sub));
}

int CountChar(const QString &text, QChar ch)
{
    return int(text.count(ch));
}

int CountCharsInSet(const QString &text, const QByteArray &set)
{
    // Without the limit a larger code would be cut to its low byte: U+0141 would pass for "A"
    // (0x41).
    return int(std::count_if(text.begin(), text.end(),
                             [&set](QChar ch) { return ch.unicode() < 256 && set.contains(char(ch.unicode())); }));
}

bool TextHasChar(QChar ch, const QString &text)
{
    return text.contains(ch);
}

bool AnsiTextHasChar(char ch, const QByteArray &text)
{
    return text.contains(ch);
}

bool TextStartsWith(const QString &text, const QString &affix)
{
    return affix.isEmpty() || text.startsWith(affix);
}

bool TextEndsWith(const QString &text, const QString &affix)
{
    return affix.isEmpty() || text.endsWith(affix);
}

QString RemovePrefix(const QString &text, const QString &affix)
{
    return TextStartsWith(text, affix) ? text.mid(affix.size()) : text;
}

QString RemoveSuffix(const QString &text, const QString &affix)
{
    return TextEndsWith(text, affix) ? text.chopped(affix.size()) : text;
}

QString TextBeforeChar(const QString &text, QChar ch)
{
    // A missing character gives an empty text; left(-1) would return all of it. TextAfterChar does
    // the opposite and returns the whole text then.
    return text.left(std::max<qsizetype>(text.indexOf(ch), 0));
}

QString TextAfterChar(const QString &text, QChar ch)
{
    return text.mid(text.indexOf(ch) + 1);
}

bool SubTextAt(const QString &text, const QString &sub, int pos)
{
    // The sub must fit in completely; the bounds are checked first because mid() would quietly
    // shorten the piece.
    return pos >= 1 && pos - 1 + sub.size() <= text.size() && QStringView(text).mid(pos - 1, sub.size()) == sub;
}

QString LeftText(const QString &text, int count)
{
    // Qt returns the whole text for a negative count; here it gives an empty one.
    return text.left(std::max(count, 0));
}

QString RightText(const QString &text, int count)
{
    return text.right(std::max(count, 0));
}

bool TextInArray(const QString &text, const QStringList &texts)
{
    return texts.contains(text);
}

int IndexOfTextInArray(const QString &text, const QStringList &texts)
{
    return int(texts.indexOf(text));
}

bool HasWildcards(const QString &text)
{
    return text.contains(u'*') || text.contains(u'?');
}

bool HasListSeparator(const QString &text)
{
    return text.contains(u',') || text.contains(u';');
}

bool IsSimpleMailAddress(const QByteArray &text)
{
    const auto isAllowed = [](char ch) {
        return (ch >= '0' && ch <= '9') || (ch >= 'A' && ch <= 'Z') || (ch >= 'a' && ch <= 'z') || ch == '-' ||
               ch == '.' || ch == '_' || ch == '@';
    };
    return text.count('@') == 1 && std::all_of(text.begin(), text.end(), isAllowed);
}

bool CharInRange(QChar ch, QChar low, QChar high)
{
    return low <= ch && ch <= high;
}

static bool CharMatchesPattern(QChar ch, const QString &pattern)
{
    // "a..z" is a range with both ends included, "..z" starts at character 1 and so leaves out the
    // null, and "a.." has no upper end. Any other pattern is a plain set of characters.
    if (pattern.size() == 4 && pattern[1] == u'.' && pattern[2] == u'.')
        return CharInRange(ch, pattern[0], pattern[3]);
    if (pattern.size() == 3 && pattern.startsWith(".."_L1))
        return CharInRange(ch, u'\x1', pattern[2]);
    if (pattern.size() == 3 && pattern.endsWith(".."_L1))
        return ch >= pattern[0];
    return pattern.contains(ch);
}

bool CharMatchesPatterns(QChar ch, const QStringList &patterns)
{
    return std::any_of(patterns.begin(), patterns.end(),
                       [ch](const QString &pattern) { return CharMatchesPattern(ch, pattern); });
}

// Returns the position counted from 1, or 0 when nothing matches or the text is empty.
int LastCharMatching(const QString &pattern, const QString &text)
{
    int pos = int(text.size());
    while (pos > 0 && !CharMatchesPattern(text[pos - 1], pattern))
        --pos;
    return pos;
}

bool IsSpaceChar(QChar ch)
{
    const char16_t c = ch.unicode();
    // All control characters count as space, the null included; none from 0x21 to 0x9F does.
    if (c < 0xA0)
        return c < 33;
    return c == 0xA0 || c == 0x1680 || c == 0x180E || (c >= 0x2000 && c <= 0x200B) || c == 0x202F || c == 0x205F ||
           c == 0x3000 || c == 0xFEFF;
}

bool IsWhiteSpaceChar(QChar ch)
{
    const char16_t c = ch.unicode();
    // A smaller set than that of IsSpaceChar, which trimming uses: U+3000 and U+FEFF, for example,
    // do not count here.
    return c <= 32 || c == 0xA0 || (c >= 0x2000 && c <= 0x200B);
}

bool IsCjkIdeograph(QChar ch)
{
    const char16_t c = ch.unicode();
    // Tests one UTF-16 unit, so ideographs beyond U+FFFF, which come as surrogate pairs, are not
    // recognised.
    return (c >= 0x3400 && c <= 0x4DB5) || (c >= 0x4E00 && c <= 0x9FFF) || (c >= 0xF900 && c <= 0xFAFF);
}

// Trimming, padding and shortening

static QString TrimEnds(const QString &text, bool left, bool right)
{
    qsizetype start = 0;
    qsizetype end = text.size();
    // The test against start stops a text of nothing but spaces at length 0, and the second loop
    // then has nothing to do.
    while (right && end > start && IsSpaceChar(text[end - 1]))
        --end;
    while (left && start < end && IsSpaceChar(text[start]))
        ++start;
    return text.mid(start, end - start);
}

QString TrimText(const QString &text)
{
    return TrimEnds(text, true, true);
}

QString TrimLeftText(const QString &text)
{
    return TrimEnds(text, true, false);
}

QString TrimRightText(const QString &text)
{
    return TrimEnds(text, false, true);
}

QByteArray PadLeftText(const QByteArray &text, int width, char fill)
{
    return text.rightJustified(width, fill);
}

QByteArray PadRightText(const QByteArray &text, int width, char fill)
{
    return text.leftJustified(width, fill);
}

QString PadLeftTextW(const QString &text, int width, QChar fill)
{
    return text.rightJustified(width, fill);
}

QString PadRightTextW(const QString &text, int width, QChar fill)
{
    return text.leftJustified(width, fill);
}

QString ShortenEnd(const QString &text, int maxLen)
{
    // The limit applies before the dots are added: "abcdefgh" with 5 gives "abcde...", eight
    // characters.
    return text.size() > maxLen ? TrimText(LeftText(text, maxLen)) + u"..."_s : text;
}

QString ShortenMiddle(const QString &text, int maxLen)
{
    if (text.size() <= maxLen)
        return text;
    // Each side gets half, rounded down, and the dots with their blanks add 8: a limit of 50 can
    // give 25 + 8 + 25 = 58 characters.
    return TrimText(LeftText(text, maxLen / 2)) + u" ...... "_s + TrimText(RightText(text, maxLen / 2));
}

QString ShortenMiddle50(const QString &text)
{
    return ShortenMiddle(text, 50);
}

QString CapitalizeWords(const QString &text)
{
    QString result = LowerCaseText(text);
    for (qsizetype i = 0; i < text.size(); ++i) {
        // Neighbours are read from text and written to result, which have the same length. An
        // apostrophe starts no new word: "o'neil-SMITH" becomes "O'neil-Smith".
        if (i == 0 || "\r !,-.;?"_L1.contains(text[i - 1]))
            result[i] = UpperCaseChar(text[i]);
    }
    return result;
}

void TrimWordPunctuation(QString &word)
{
    // The sets differ by side: closing brackets go only at the end, opening ones only at the
    // front. Signs inside stay, so ("don't"), becomes don't.
    while (!word.isEmpty() && ",.;)-'\"!?:"_L1.contains(word.back()))
        word.chop(1);
    while (!word.isEmpty() && "\"'(-"_L1.contains(word.front()))
        word.remove(0, 1);
}

QString KeepFileNameChars(const QString &text, QStringList *removed)
{
    // Letters outside A to Z are dropped as well: "Müller: a" becomes "Mller a".
    const auto isKept = [](QChar ch) {
        return CharInRange(ch, u'0', u'9') || CharInRange(ch, u'A', u'Z') || CharInRange(ch, u'a', u'z') ||
               " !#$%&()+,-.;=@[]^_`{}~"_L1.contains(ch);
    };
    if (removed) {
        removed->clear();
        // From the end, each character once: "a/b:c/" lists "/" and then ":".
        for (qsizetype i = text.size() - 1; i >= 0; --i) {
            if (!isKept(text[i]) && !removed->contains(QString(text[i])))
                removed->append(text[i]);
        }
    }
    QString result = text;
    return result.removeIf([&isKept](QChar ch) { return !isKept(ch); });
}

QString UnescapeLineBreaks(const QString &text)
{
    if (!text.contains("\\n"_L1))
        return text;
    QString result;
    result.reserve(text.size());
    for (QStringView rest = text; !rest.isEmpty();) {
        // A doubled backslash before n stands for the two characters themselves. Taken in one
        // step, so that its second half is not read as a line break.
        if (rest.startsWith("\\\\n"_L1)) {
            result += "\\n"_L1;
            rest = rest.mid(3);
        } else if (rest.startsWith("\\n"_L1)) {
            result += "\r\n"_L1;
            rest = rest.mid(2);
        } else {
            result += rest.front();
            rest = rest.mid(1);
        }
    }
    return result;
}

// Wildcards and search words

template <typename Same>
static bool MatchMask(QStringView text, QStringView mask, bool wholeText, Same same)
{
    // t and m are the next characters to compare. For "aab" and "*ab" the star first takes
    // nothing; "a" fits, then "b" meets "a", so the star takes one character and "ab" is compared
    // again from t = 1, now with success.
    qsizetype t = 0;
    qsizetype m = 0;
    // Only the last star can need more characters: what stood before it fits already.
    qsizetype afterStar = -1;
    qsizetype starEnd = 0;
    while (t < text.size()) {
        // Otherwise the mask only has to fit the beginning: "ab" matches "abc".
        if (m == mask.size() && !wholeText)
            return true;
        if (m < mask.size() && mask[m] == u'*') {
            afterStar = ++m;
            starEnd = t;
            // A star at the end takes whatever is left.
            if (m == mask.size())
                return true;
        } else if (m < mask.size() && (mask[m] == u'?' || same(mask[m], text[t]))) {
            ++m;
            ++t;
        } else if (afterStar >= 0) {
            m = afterStar;
            t = ++starEnd;
        } else {
            return false;
        }
    }
    // The text is used up, and only stars can stand for nothing: "a" fits "a**" but not "a?".
    while (m < mask.size() && mask[m] == u'*')
        ++m;
    return m == mask.size();
}

bool MatchesWildcard(QStringView text, QStringView mask, int caseMode, bool wholeText)
{
    // Only 1 ignores case; any other value compares exactly.
    if (caseMode != 1)
        return MatchMask(text, mask, wholeText, [](QChar a, QChar b) { return a == b; });
    return MatchMask(text, mask, wholeText,
                     [&upper = UpperTable()](QChar a, QChar b) { return upper[a.unicode()] == upper[b.unicode()]; });
}

void SplitSearchWords(const QString &text, QStringList &list)
{
    const QString upper = UpperCaseText(text);
    list.clear();
    qsizetype start = 0;
    const auto addWordBefore = [&](qsizetype end) {
        // Several blanks in a row therefore give no empty words.
        if (end > start)
            list.append(upper.mid(start, end - start));
    };
    for (qsizetype i = 0; i < upper.size(); ++i) {
        if (IsWhiteSpaceChar(upper[i])) {
            addWordBefore(i);
            start = i + 1;
        } else if (IsCjkIdeograph(upper[i])) {
            // An ideograph ends the word and belongs to it: "ab中c d" gives "AB中", "C" and "D".
            addWordBefore(i + 1);
            start = i + 1;
        }
    }
    // The last word has no separator behind it.
    addWordBefore(upper.size());
}

// Clipboard and raw buffers

void CopyTextToClipboard(const QString &text)
{
    QGuiApplication::clipboard()->setText(text);
}

char16_t *AllocWideChars(qsizetype size)
{
    // At least one unit, and all zero, so even a size of 0 gives a terminated empty text. The
    // block belongs to the caller and must go back through FreeWideChars, not delete.
    void *block = calloc(size_t(std::max<qsizetype>(size, 1)), sizeof(char16_t));
    Q_CHECK_PTR(block);
    return static_cast<char16_t *>(block);
}

void FreeWideChars(char16_t *chars)
{
    free(chars);
}

char16_t *NewWideChars(const QString &text)
{
    // The extra unit stays zero from the allocation and ends the text.
    char16_t *chars = AllocWideChars(text.size() + 1);
    MoveWideChars(QStringView(text).utf16(), chars, text.size());
    return chars;
}

char16_t *CopyWideChars(char16_t *dest, const char16_t *source)
{
    // The terminating null is copied too, so dest needs room for one unit more than the length.
    MoveWideChars(source, dest, WideCharsLength(source) + 1);
    return dest;
}

void MoveWideChars(const char16_t *source, char16_t *dest, qsizetype count)
{
    // move, not copy, so that source and dest may overlap.
    std::char_traits<char16_t>::move(dest, source, size_t(count));
}

qsizetype WideCharsLength(const char16_t *chars)
{
    return chars ? qsizetype(std::char_traits<char16_t>::length(chars)) : 0;
}

void CopyTextToWideBuffer(const QString &text, char16_t *buffer, qsizetype maxChars)
{
    if (maxChars <= 0)
        return;
    // One unit is kept for the null: with maxChars 5, "abcdef" is cut to "abcd".
    const qsizetype count = std::min(text.size(), maxChars - 1);
    MoveWideChars(QStringView(text).utf16(), buffer, count);
    buffer[count] = 0;
}

qsizetype CopyTextToAnsiBuffer(char *dest, qsizetype maxBytes, const QByteArray &source)
{
    if (maxBytes <= 0)
        return 0;
    const qsizetype count = std::min(source.size(), maxBytes - 1);
    memcpy(dest, source.constData(), size_t(count));
    dest[count] = 0;
    // The bytes copied, without the null; a value below the source's size tells that the text was
    // cut.
    return count;
}
