/*
 * Converts numbers, Booleans and dates to text and back. Dates meet in TDateTime: ToDateTime
 * builds the number, and DecodeDateTime takes it apart again for the stamps. The stamp readers cut
 * out digits with ReadStampDate and let a date through to ToDateTime after IsValidDate has
 * accepted it; the YYYYMMDD functions have looser rules of their own, and the hexadecimal stamps
 * do their own arithmetic. Number parsing ends in TryTextToFloatDot, for which TryTypedNumber
 * first brings typed text into one form. Stored forms use fixed patterns, shown ones ask QLocale.
 */
#include "base/number_date_text.h"

#include "base/translation.h"

#include <QLocale>

#include <cmath>

namespace
{
constexpr qint64 MsPerDay = 24 * 60 * 60 * 1000;
constexpr QDate DayZero = QDate::fromJulianDay(2415019); // 30 December 1899

// As UTC, because local time leaves hours out: a stamp in such an hour must come back as it was.
QDateTime DecodeDateTime(TDateTime value)
{
    // The fraction counts forwards from midnight, also before day zero.
    const double days = std::floor(value);
    // The rounded fraction can reach a full day; addMSecs then carries it into the next date.
    // -1.25 has the floor -2 and the fraction 0.75, which gives 28 December 1899, 18:00.
    return QDateTime(DayZero.addDays(qint64(days)), QTime(0, 0), Qt::UTC)
        .addMSecs(std::llround((value - days) * MsPerDay));
}

int RequireInt(QStringView text)
{
    bool ok;
    const int value = text.toInt(&ok);
    if (!ok)
        throw EConvertError(WideFormatText(TranslateWideText(u"!!\"%s\" ist keine ganze Zahl"_s), {text.toString()}));
    return value;
}

[[noreturn]] void RaiseNoDate(const QString &text)
{
    throw EConvertError(WideFormatText(TranslateWideText(u"!!\"%s\" ist kein gültiges Datum"_s), {text}));
}

// QDate also knows years before the first; dates of this system do not.
bool IsValidDate(const QDate &date)
{
    return date.isValid() && date.year() >= 1 && date.year() <= 9999;
}

// "yyyymmdd" or, with any characters between the parts, "yyyy-mm-dd". Raises for anything but digits; the date can be
// invalid.
QDate ReadStampDate(QStringView text)
{
    // Ten characters mean one between the parts, so month and day start at 5 and 8; any other
    // length reads them at 4 and 6. A stamp with a time behind its eight digits can therefore be
    // passed whole.
    const int gap = text.size() == 10 ? 1 : 0;
    return QDate(RequireInt(text.mid(0, 4)), RequireInt(text.mid(4 + gap, 2)), RequireInt(text.mid(6 + 2 * gap, 2)));
}
} // namespace

TDateTime ToDateTime(const QDateTime &local)
{
    // Only the clock reading counts, not the zone. Without the cast the division would be one of
    // integers and lose the time: 18:00 is 64,800,000 / 86,400,000 = 0.75.
    return ToDateTime(local.date()) + double(local.time().msecsSinceStartOfDay()) / MsPerDay;
}

TDateTime ToDateTime(const QDate &date)
{
    // daysTo gives 0 for an invalid date, which looks like day zero, so callers check the date
    // first.
    return double(DayZero.daysTo(date));
}

QDateTime FromDateTime(TDateTime value)
{
    const QDateTime decoded = DecodeDateTime(value);
    // Built anew from date and time, so that the clock reading stays as it is; converting from UTC
    // would shift it by the zone.
    return QDateTime(decoded.date(), decoded.time());
}

TDateTime Now()
{
    return ToDateTime(QDateTime::currentDateTime());
}

qint64 RoundCommercial(long double x)
{
    // The cast cuts towards zero, so the half goes in the direction of the sign: -2.5 becomes -3.0
    // and stays -3. The result must fit into 64 bits.
    return qint64(x >= 0 ? x + 0.5L : x - 0.5L);
}

QString BoolToDigitText(bool value)
{
    return value ? u"1"_s : u"0"_s;
}

bool TextToBool(QStringView text)
{
    // Only the first character decides: "Yes" and "10" are true, " 1" is false.
    return !text.isEmpty() && "1JjTtWwXxYy"_L1.contains(text[0]);
}

bool IsDigitChars(QStringView text)
{
    // A lone "-" passes here, because all_of is true for an empty range. IsIntegerText and
    // IsInt64Text still refuse it through the conversion that follows.
    const QStringView digits = text.startsWith(u'-') ? text.mid(1) : text;
    return !text.isEmpty() &&
           std::all_of(digits.begin(), digits.end(), [](QChar ch) { return CharInRange(ch, u'0', u'9'); });
}

bool IsIntegerText(QStringView text)
{
    bool ok = false;
    // toInt alone would also take a plus sign and blanks around the number. Its own part is the
    // range: "2147483648" has the right characters but fails.
    if (IsDigitChars(text))
        std::ignore = text.toInt(&ok);
    return ok;
}

bool IsInt64Text(QStringView text)
{
    bool ok = false;
    if (IsDigitChars(text))
        std::ignore = text.toLongLong(&ok);
    return ok;
}

bool TryTextToInteger(const QString &text, qint32 &value)
{
    const bool dollar = text.startsWith(u'$');
    const bool isHex = dollar || text.startsWith("0x"_L1, Qt::CaseInsensitive);
    bool ok = false;
    // Hexadecimal goes through an unsigned number so that all 32 bits can be written: "$FFFFFFFF"
    // is -1, while toInt would stop at "$7FFFFFFF".
    const qint32 number = isHex ? qint32(text.mid(dollar ? 1 : 2).toUInt(&ok, 16)) : text.toInt(&ok);
    if (ok)
        value = number;
    return ok;
}

bool IsNumberChars(QStringView text)
{
    // Tells only which characters occur, not whether they form a number: "1-2.3" passes.
    return !text.isEmpty() && std::all_of(text.begin(), text.end(), [](QChar ch) {
        return CharInRange(ch, u'0', u'9') || "+,-."_L1.contains(ch);
    });
}

QString IntToTextGrouped(qint64 n)
{
    QString text = QString::number(n);
    const qsizetype first = n < 0 ? 1 : 0;
    // Works from the right, so places not yet reached keep their index: 1234567 becomes 1234.567,
    // then 1.234.567. The limit keeps a point from following the minus sign, as in -123.
    for (qsizetype pos = text.size() - 3; pos > first; pos -= 3)
        text.insert(pos, u'.');
    return text;
}

QString IntToHexText(qint64 value, int digits)
{
    // A negative value is written in two's complement with 16 digits. The count of digits is a
    // minimum; longer text is not cut.
    return QString::number(quint64(value), 16).toUpper().rightJustified(digits, u'0');
}

QString IntToRomanText(int n, bool lower)
{
    // Must stay in descending order with the subtractive pairs in between, because the loop takes
    // the largest that fits: 1994 gives M, CM, XC, IV. Zero and negative numbers give empty text.
    static constexpr std::pair<int, const char *> numerals[] = {
        {1000, "M"}, {900, "CM"}, {500, "D"}, {400, "CD"}, {100, "C"}, {90, "XC"}, {50, "L"},
        {40, "XL"},  {10, "X"},   {9, "IX"},  {5, "V"},    {4, "IV"},  {1, "I"}};
    QString text;
    for (const auto &[value, numeral] : numerals) {
        for (; n >= value; n -= value)
            text += QLatin1StringView(numeral);
    }
    return lower ? text.toLower() : text;
}

QString ColumnLetter(int n)
{
    return n <= 26 ? IntToColumnName(n) : QString();
}

QString IntToColumnName(int n, bool lower)
{
    if (n == 0)
        return u" "_s;
    QString name;
    // Columns have no digit for zero, hence n - 1 in both places: 28 gives B from 27 % 26, then 27
    // / 26 = 1 gives A, so "AB". 26 is "Z" and ends there.
    for (; n > 0; n = (n - 1) / 26)
        name.prepend(QChar((lower ? u'a' : u'A') + (n - 1) % 26));
    return name;
}

QString PercentText(qint64 part, qint64 total)
{
    // The division cuts off, so 199 of 200 shows 99% and not yet 100%. An empty total counts as 1
    // to avoid dividing by zero.
    return QString::number(part * 100 / std::max<qint64>(total, 1)) + u'%';
}

int IndexOfInt(int key, std::span<const int> values)
{
    const auto found = std::find(values.begin(), values.end(), key);
    return found == values.end() ? -1 : int(found - values.begin());
}

bool IntInArray(int key, std::span<const int> values)
{
    return IndexOfInt(key, values) >= 0;
}

QString FloatToTextDot(double x)
{
    return GeneralFloatText(x, 15, 0);
}

bool TryTextToFloatDot(const QString &text, double &value)
{
    bool ok;
    value = text.contains(u',') ? QString(text).replace(u',', u'.').toDouble(&ok) : text.toDouble(&ok);
    if (!ok) // Arabic and Persian systems write neither, and others read what they have stored
        value = QString(text).replace(u'\u066B', u'.').toDouble(&ok);
    ok = ok && std::isfinite(value);
    if (!ok)
        value = 0;
    return ok;
}

double TextToFloatDot(const QString &text)
{
    double value;
    // The result can be ignored: value is written either way, as 0 when the text is no number.
    TryTextToFloatDot(text, value);
    return value;
}

bool TryTypedNumber(const QString &text, double &value)
{
    const QLocale locale;
    const QChar decimal = locale.decimalPoint() == ","_L1 ? u',' : u'.'; // keyboards lack all others
    // One form of each mark: "." for decimals, "," for the other one of the two.
    const auto plain = [=](QString part) {
        // The locale's decimal mark must be tested before the general "." and ",". In German
        // "1.200,5" becomes "1,200.5".
        for (QChar &ch : part)
            ch = ch.isSpace()                                  ? u' '
                 : ch == u'\u2019'                             ? u'\''
                 : ch == decimal || ch == u'\u066B'            ? u'.'
                 : ch == u'.' || ch == u',' || ch == u'\u066C' ? u','
                 : ch.digitValue() >= 0                        ? QChar(u'0' + ch.digitValue())
                                                               : ch;
        return part;
    };
    const QString number = plain(text.trimmed());
    // The first mark must return between all groups, and the decimal mark must differ from it. A
    // number that starts with 0 is not grouped, so "0.125" keeps its decimals in German too. Group
    // 4 is filled only by pairs of digits.
    static const QRegularExpression grouped(
        u"^[+-]?[1-9]\\d{0,2}([, '])((\\d{3}\\1)*|(\\d\\d\\1)+)\\d{3}((?!\\1)[.,]\\d*)?$"_s);
    const QRegularExpressionMatch match = grouped.match(number);
    const QString mark = match.captured(1);
    const auto isUsual = [&] {
        // Blanks and apostrophes mean nothing else; "." and "," are usual as in the whole language, also in Austria.
        const QString marks = plain(locale.groupSeparator() + QLocale(locale.language()).groupSeparator());
        const bool isIndian = !match.captured(4).isEmpty(); // "1,00,000"
        // A locale that groups in pairs writes 1,00,000 with eight characters; groups of three
        // alone give seven.
        return (mark != ","_L1 || marks.contains(mark)) && (!isIndian || locale.toString(100'000).size() > 7);
    };
    // In German "1.200" arrives as "1,200", matches and loses its mark: 1200. "1.50" arrives as
    // "1,50", does not match, and TryTextToFloatDot reads its comma as the decimal mark: 1.5.
    return TryTextToFloatDot(match.hasMatch() && isUsual() ? QString(number).remove(mark) : number, value);
}

QString FormatFloatText(char formatChar, int width, int precision, double x)
{
    const QString format = formatChar == 'g' ? u"%*.*g"_s : formatChar == 'n' ? u"%*.*n"_s : u"%*.*f"_s;
    return WideFormatText(format, {width, precision, x});
}

bool HasDecimalMark(const QString &text)
{
    return text.contains(u',') || text.contains(u'.');
}

QString ToLocaleDecimalText(const QString &text)
{
    if (!HasDecimalMark(text))
        return text;
    const QLocale locale;
    // The locale tells its currency's decimals only by writing an amount.
    const int decimals = int(locale.toCurrencyString(0.0, u" "_s).count(locale.zeroDigit())) - 1;
    const QChar mark = text.contains(u',') ? u',' : u'.';
    return TextBeforeChar(text, mark) + locale.decimalPoint() +
           PadRightTextW(TextAfterChar(text, mark), decimals, u'0');
}

QByteArray DateTimeToStamp(TDateTime d)
{
    // QDateTime::toString does not use the user's locale, so the digits are ASCII and fit into
    // Latin-1. MM is the month, mm the minute.
    return DecodeDateTime(d).toString(u"yyyyMMdd'T'HHmmss"_s).toLatin1();
}

QString DateToCompactText(TDateTime d)
{
    return DecodeDateTime(d).toString(u"yyyyMMdd"_s);
}

QString DateTimeToIsoText(TDateTime d)
{
    return DecodeDateTime(d).toString(u"yyyy-MM-dd HH:mm:ss"_s);
}

QString NowStamp(bool withTime)
{
    return QDateTime::currentDateTime().toString(withTime ? u"yyyyMMddHHmm"_s : u"yyyyMMdd"_s);
}

TDateTime StampToDateTime(const QByteArray &text)
{
    const QString stamp = QString::fromLatin1(text);
    const bool withTime = stamp.size() == 15 && stamp[8] == u'T';
    // Text of any other length, also empty text, counts as no date and gives 0 instead of raising.
    if (!withTime && stamp.size() != 8 && stamp.size() != 10)
        return 0;
    const QDate date = ReadStampDate(stamp);
    QTime time(0, 0);
    if (withTime) {
        const QStringView digits = QStringView(stamp).mid(9);
        time = QTime(RequireInt(digits.mid(0, 2)), RequireInt(digits.mid(2, 2)), RequireInt(digits.mid(4, 2)));
    }
    if (!IsValidDate(date) || !time.isValid())
        RaiseNoDate(stamp);
    // UTC as in DecodeDateTime: a local time that the change to summer time leaves out would be
    // moved, and the stamp would not come back the same.
    return ToDateTime(QDateTime(date, time, Qt::UTC));
}

TDateTime StampToDateDef(const QString &text, TDateTime fallback)
{
    // The fallback is for digits that form no date, such as "20240231". Another length gives 1
    // January of the year 1.
    if (text.size() != 8 && text.size() != 10)
        return ToDateTime(QDate(1, 1, 1));
    const QDate date = ReadStampDate(text);
    return IsValidDate(date) ? ToDateTime(date) : fallback;
}

TDateTime CompactDateToDateTime(const QString &text)
{
    // Whatever follows the eight digits is ignored. Shorter text leaves a part empty, for which
    // RequireInt raises.
    const QDate date = ReadStampDate(QStringView(text).left(8));
    if (!IsValidDate(date))
        RaiseNoDate(text);
    return ToDateTime(date);
}

bool IsCompactDate(const QString &text)
{
    // Refuses a year or month alone, such as "20240000", which TryDecodeYYYYMMDD accepts. The
    // calendar is not asked.
    return text.size() == 8 && IsIntegerText(text) && !text.endsWith("00"_L1);
}

TDateTime ParseDateByFormat(const QString &dateText, const QString &format, const QString &separator)
{
    // Systems have digits of their own, and write blanks, words or invisible marks, which people leave out.
    QStringList numbers(1);
    // Goes by whole code points, because some digits need two QChars. A digit extends the last
    // number, a blank or a character of format or separator ends it, and anything else raises.
    for (const char32_t ch : dateText.toUcs4()) {
        if (const int digit = QChar::digitValue(ch); digit >= 0)
            numbers.last() += QString::number(digit);
        else if (!QChar::isSpace(ch) && !(format + separator).contains(QChar::fromUcs4(ch)))
            RaiseNoDate(dateText);
        else if (!numbers.last().isEmpty())
            numbers << QString();
    }
    // A mark at the end, as in "31.12.2024.", leaves an empty number behind.
    numbers.removeAll(QString());
    if (numbers.size() != 3)
        RaiseNoDate(dateText);
    const qsizetype places[] = {format.indexOf(u'd'), format.indexOf(format.contains(u'M') ? u'M' : u'm'),
                                format.indexOf(u'y')};
    const auto numberAt = [&](qsizetype place) {
        // The count of letters further left is the index of the number: in "yyyy-MM-dd" the places
        // are 0, 5 and 8, so the year is number 0 and the day number 2.
        return numbers.value(std::ranges::count_if(places, [=](qsizetype p) { return p < place; }));
    };
    QString year = numberAt(places[2]);
    if (year.size() == 1)
        throw CVException(u"Wrong year format"_s);
    // Two digits belong to the current century, also when that lies ahead: within the 2000s "99"
    // is 2099.
    if (year.size() == 2)
        year.prepend(QString::number(QDate::currentDate().year() / 100));
    const QDate date(RequireInt(year), RequireInt(numberAt(places[1])), RequireInt(numberAt(places[0])));
    if (!IsValidDate(date))
        RaiseNoDate(dateText);
    return ToDateTime(date);
}

QString ShortDateFormat()
{
    QString format = QLocale().dateFormat(QLocale::ShortFormat).remove(u'\''); // around words
    if (format.contains("MMM"_L1)) // the name of the month, which nobody could type
        return u"yyyy-MM-dd"_s;
    // The test comes first because replace would turn "yyyy" into eight letters.
    return format.contains("yyyy"_L1) ? format : format.replace("yy"_L1, "yyyy"_L1);
}

QString LongTimeFormat()
{
    return QLocale().timeFormat(QLocale::LongFormat).remove(u't').trimmed();
}

QString AppendTimeStamp(const QString &text)
{
    // Read once, so that all stamps of a run look alike.
    static const QString format = ShortDateFormat() + u' ' + LongTimeFormat();
    return WideFormatText(u"%s (%s)"_s, {text, QLocale().toString(QDateTime::currentDateTime(), format)});
}

QString VariantToText(const QVariant &value)
{
    const QLocale locale;
    switch (value.typeId()) {
    case QMetaType::Bool:
        return value.toBool() ? u"True"_s : u"False"_s;
    case QMetaType::Double:
    case QMetaType::Float:
        return GeneralFloatText(value.toDouble(), 15, 0).replace(u'.', locale.decimalPoint());
    case QMetaType::QDate:
        return locale.toString(value.toDate(), ShortDateFormat());
    case QMetaType::QDateTime:
        return locale.toString(value.toDateTime(), ShortDateFormat() + u' ' + LongTimeFormat());
    default:
        return value.toString();
    }
}

QString DateToYYYYMMDD(TDateTime date)
{
    return DateToCompactText(date);
}

bool TryDecodeYYYYMMDD(const QString &text, int &year, int &month, int &day)
{
    const QStringView view(text);
    if (view.size() < 8 || !IsIntegerText(view.mid(0, 4)) || !IsIntegerText(view.mid(4, 2)) ||
        !IsIntegerText(view.mid(6, 2)))
        return false;
    year = view.mid(0, 4).toInt();
    month = view.mid(4, 2).toInt();
    day = view.mid(6, 2).toInt();
    // IsIntegerText lets a minus sign through: "2024-1-1" arrives here with month -1. From here on
    // the three values are set even when the result is false.
    if (year < 0 || month < 0 || month > 12 || day < 0)
        return false;
    // A year or a month alone, with zeros for the rest, counts as valid.
    const QDate firstDay(QDate::isLeapYear(year) ? 2000 : 2001, month, 1);
    const int daysInMonth = month == 0 ? 31 : firstDay.daysInMonth();
    return day <= daysInMonth;
}

bool IsValidYYYYMMDD(const QString &text)
{
    int year, month, day;
    return TryDecodeYYYYMMDD(text, year, month, day);
}

TDateTime YYYYMMDDToDate(const QString &text)
{
    int year, month, day;
    // Unreadable text gives today at midnight. Text that decodes but is no full date, such as
    // "20240000", gives the present moment below.
    if (!TryDecodeYYYYMMDD(text, year, month, day))
        return ToDateTime(QDate::currentDate());
    const QDate date(year, month, day);
    return date.isValid() ? ToDateTime(date) : Now();
}

// Days since 16 December 1959 and 65535ths of a day, four hexadecimal digits each.
static constexpr int HexStampDayZero = 21900;

QString DateTimeToHexStamp(TDateTime value)
{
    const double days = std::floor(value);
    // Noon of 1 January 2024 is 45292.5: 23392 days are 5B60, and 32767.5 rounds to 8000, so
    // "5B608000". The factor 65535 keeps the fraction within four digits. Days outside 0 to 65535
    // need more than four, and the stamp could not be split again.
    return IntToHexText(qint64(days) - HexStampDayZero, 4) + IntToHexText(RoundCommercial((value - days) * 65535), 4);
}

QString NowToHexStamp()
{
    return DateTimeToHexStamp(Now());
}

TDateTime HexStampToDateTime(const QString &text)
{
    const QByteArray digits = text.toLatin1();
    // The first four digits are the days. One step of the rest is about 1.3 seconds, so a time
    // comes back only that roughly.
    return HexToInt(digits.left(4)) + HexStampDayZero + HexToInt(digits.mid(4)) / 65535.0;
}

QString IntToStr5(int value)
{
    return WideFormatText(u"%5.5d"_s, {value});
}
