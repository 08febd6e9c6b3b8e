/*
 * Converts numbers and dates to text and back, in a stored form that does not depend on the locale
 * and in the form that people see and type. Tests that need a certain locale set it as the default
 * for a scope. Dates are floating-point day counts, built by At for comparison. Some readers
 * return 0 or a default for bad text and others throw, and the tests pin down which does what.
 */
#include "base/number_date_text.h"

#include <gtest/gtest.h>

namespace
{
// UTC has no clock changes, so each combination of date and time given here exists.
TDateTime At(int year, int month, int day, int hour = 0, int minute = 0, int second = 0)
{
    return ToDateTime(QDateTime(QDate(year, month, day), QTime(hour, minute, second), Qt::UTC));
}

// The member is initialised before the constructor body runs and so still catches the former
// default, which the destructor puts back even when a test leaves its scope early.
class DefaultLocale
{
public:
    explicit DefaultLocale(const QLocale &locale) { QLocale::setDefault(locale); }
    ~DefaultLocale() { QLocale::setDefault(m_before); }

private:
    const QLocale m_before;
};
} // namespace

TEST(NumberDateText, TellsIntegers)
{
    // Only ASCII digits with an optional leading minus pass; a plus, a blank or an Arabic digit
    // does not. The large numbers are the 32-bit limit, one above it, and one above the 64-bit
    // limit.
    const struct {
        QStringView text;
        bool is32Bit;
        bool is64Bit;
    } cases[] = {{u"-5", true, true},         {u"5-", false, false},        {u"+5", false, false},
                 {u"-", false, false},        {u"", false, false},          {u" 5", false, false},
                 {u"2147483647", true, true}, {u"2147483648", false, true}, {u"9223372036854775808", false, false},
                 {u"٣", false, false}};
    for (const auto &test : cases) {
        EXPECT_EQ(IsIntegerText(test.text), test.is32Bit) << test.text.toString().toStdString();
        EXPECT_EQ(IsInt64Text(test.text), test.is64Bit) << test.text.toString().toStdString();
    }
}

TEST(NumberDateText, WritesIntegers)
{
    // Column names have no zero digit: 26 is Z, the two-letter names end with 702, and 703 is AAA.
    // A percentage of a total of 0 is taken as if the total were 1. In floating point 29 / 100 *
    // 100 falls just below 29, so cutting it off would show 28%.
    const std::pair<QString, QString> cases[] = {
        {IntToTextGrouped(1234567), u"1.234.567"_s},
        {IntToTextGrouped(-999), u"-999"_s},
        {IntToRomanText(1994), u"MCMXCIV"_s},
        {IntToRomanText(0), u""_s},
        {IntToColumnName(26), u"Z"_s},
        {IntToColumnName(28, true), u"ab"_s},
        {IntToColumnName(703), u"AAA"_s},
        {IntToColumnName(0), u" "_s},
        {IntToColumnName(-1), u""_s},
        {ColumnLetter(27), u""_s},
        {PercentText(1, 3), u"33%"_s},
        {PercentText(5, 0), u"500%"_s},
        {PercentText(29, 100), u"29%"_s},
        {IntToHexText(0xAB, 4), u"00AB"_s},
    };
    for (const auto &[text, expected] : cases)
        EXPECT_EQ(text, expected);
}

TEST(NumberDateText, StoredFloatsIgnoreTheLocale)
{
    const DefaultLocale german(QLocale(QLocale::German, QLocale::Germany));
    EXPECT_EQ(FloatToTextDot(1.5), u"1.5"_s);
    EXPECT_EQ(FloatToTextDot(0.1 + 0.2), u"0.3"_s);
    EXPECT_EQ(FloatToTextDot(1e20), u"1E20"_s);
    EXPECT_EQ(FloatToTextDot(-1.5e-7), u"-1.5E-7"_s);
    // Either a comma or a point may mark the decimals, but not both in one text. What cannot be
    // read, including infinity and an overflow, gives 0 and no error.
    const std::pair<QString, double> numbers[] = {{u"1,5"_s, 1.5},   {u" 1.5 "_s, 1.5}, {u"1E3"_s, 1000},
                                                  {u"1.234,5"_s, 0}, {u""_s, 0},        {u"inf"_s, 0},
                                                  {u"1e999"_s, 0},   {u"1٫5"_s, 1.5}};
    for (const auto &[text, value] : numbers)
        EXPECT_EQ(TextToFloatDot(text), value) << text.toStdString();
    // An unknown format letter is treated as fixed decimals, here one, filled with blanks to a
    // width of 8.
    EXPECT_EQ(FormatFloatText('x', 8, 1, 1234.56), u"  1234,6"_s);
    // One decimal is padded to two, while longer ones and whole numbers stay as they are.
    EXPECT_EQ(ToLocaleDecimalText(u"12.5"_s), u"12,50"_s);
    EXPECT_EQ(ToLocaleDecimalText(u"12,567"_s), u"12,567"_s);
    EXPECT_EQ(ToLocaleDecimalText(u"12"_s), u"12"_s);
}

TEST(NumberDateText, ReadsWhatPeopleType)
{
    // A row without a number must be refused. A point that could mean thousands is judged by its
    // surroundings: in German 1.200 is 1200, but 1.50 lacks a group of three, 0.125 starts with
    // zero and 1200.000 has four digits in front, so those are decimals. The Indian grouping
    // 1,20,000 is accepted for hi_IN and refused for en_US.
    const struct {
        const char *locale;
        QString text;
        std::optional<double> number;
    } cases[] = {
        {"de_DE", u"1.200"_s, 1200},      {"de_DE", u"1.200,50"_s, 1200.5}, {"de_DE", u"-12.345.678"_s, -12345678},
        {"de_DE", u"1.50"_s, 1.5},        {"de_DE", u"0.125"_s, 0.125},     {"de_DE", u"0,125"_s, 0.125},
        {"de_DE", u"1200.000"_s, 1200},   {"de_DE", u"1,200.50"_s, {}},     {"de_DE", u"12a"_s, {}},
        {"de_AT", u"1.200"_s, 1200},      {"de_AT", u"1.200,50"_s, 1200.5}, {"de_AT", u"1 200,50"_s, 1200.5},
        {"de_CH", u"1'200.50"_s, 1200.5}, {"de_CH", u"1.125"_s, 1.125},     {"de_CH", u"1,125"_s, 1.125},
        {"fr_FR", u"1 200,5"_s, 1200.5},  {"fr_FR", u"1.125"_s, 1.125},     {"sv_SE", u"1.125"_s, 1.125},
        {"pl_PL", u"1 200"_s, 1200},      {"pl_PL", u"1.125"_s, 1.125},     {"en_GB", u"1,200.50"_s, 1200.5},
        {"en_US", u"1,200"_s, 1200},      {"en_US", u"1,50"_s, 1.5},        {"en_US", u"1,20,000"_s, {}},
        {"hi_IN", u"1,20,000"_s, 120000}, {"hi_IN", u"1,200,000"_s, 1.2e6}, {"ar_KW", u"1.125"_s, 1.125},
        {"fa_IR", u"25,000"_s, 25000},    {"fa_IR", u"۱٬۲۰۰٫۵"_s, 1200.5},  {"fr_CH", u"1'200.50"_s, 1200.5},
        {"de_DE", u"1 200,50"_s, 1200.5}, {"en_GB", u"1 200.50"_s, 1200.5}, {"de_DE", u"1.200.50"_s, {}}};
    for (const auto &test : cases) {
        const DefaultLocale locale(QLocale(QLatin1StringView(test.locale)));
        double number = 0;
        EXPECT_EQ(TryTypedNumber(test.text, number), test.number.has_value()) << test.locale << qPrintable(test.text);
        // After a refusal the number must still be the 0 set above.
        EXPECT_EQ(number, test.number.value_or(0)) << test.locale << qPrintable(test.text);
    }
    // What is shown can be entered again everywhere.
    for (const QLocale &locale :
         QLocale::matchingLocales(QLocale::AnyLanguage, QLocale::AnyScript, QLocale::AnyCountry)) {
        const DefaultLocale changed(locale);
        double number = 0;
        // Three decimals look just like a group of thousands, so confused separators would turn
        // 12.345 into 12345.
        EXPECT_TRUE(TryTypedNumber(FormatFloatText('f', 0, 3, 12.345), number));
        EXPECT_EQ(number, 12.345) << locale.name().toStdString();
    }
}

TEST(NumberDateText, ShowsVariantsInTheLocalesForm)
{
    const DefaultLocale german(QLocale(QLocale::German, QLocale::Germany));
    // A missing value and a null object both give an empty text. Truth values are not translated,
    // even under a German locale.
    const std::pair<QVariant, QString> cases[] = {
        {QVariant(), u""_s},
        {1.5, u"1,5"_s},
        {42, u"42"_s},
        {true, u"True"_s},
        {QDate(1985, 3, 5), u"05.03.1985"_s},
        {QDateTime(QDate(1985, 3, 5), QTime(7, 8, 9)), u"05.03.1985 07:08:09"_s},
        {QVariant::fromValue<QObject *>(nullptr), u""_s},
    };
    for (const auto &[value, text] : cases)
        EXPECT_EQ(VariantToText(value), text);
}

TEST(NumberDateText, ReadsStamps)
{
    const TDateTime third = At(2023, 11, 3);
    // This fixes the origin of the day count, 30 December 1899, which the other date tests then
    // rely on through At.
    EXPECT_EQ(third, 45233);
    EXPECT_EQ(StampToDateTime("20231103T141500"), At(2023, 11, 3, 14, 15));
    EXPECT_EQ(StampToDateTime("2023-11-03"), third);
    EXPECT_EQ(StampToDateTime("20231103"), third);
    // A stamp that is too short gives 0, whereas one of full length with an impossible day, hour
    // or year, or with letters, throws.
    EXPECT_EQ(StampToDateTime("2023110"), 0);
    for (const char *wrong : {"20230230", "2023ab01", "20231103T250000", "00000101"})
        EXPECT_THROW(StampToDateTime(wrong), EConvertError) << wrong;
    // The default replaces a date that does not exist; letters among the digits still throw.
    EXPECT_EQ(StampToDateDef(u"20230230"_s, 7), 7);
    EXPECT_EQ(StampToDateDef(u"2023"_s, 7), At(1, 1, 1));
    EXPECT_THROW(StampToDateDef(u"2023ab01"_s, 7), EConvertError);
    EXPECT_FALSE(IsCompactDate(u"20231100"_s));
    EXPECT_TRUE(IsCompactDate(u"20231101"_s));
}

TEST(NumberDateText, StampsOfHoursThatTheClockLeavesOutComeBack)
{
    const QByteArray zone = qgetenv("TZ");
    qputenv("TZ", "Europe/Berlin");
    // The C library reads the variable again only when told to, so each change of it is followed
    // by this call.
    tzset();
    // In Berlin the clock jumped from 2:00 to 3:00 that night. A conversion through local time
    // would move 2:30 to another hour.
    const QByteArray stamp = "20240331T023000";
    EXPECT_EQ(DateTimeToStamp(StampToDateTime(stamp)), stamp);
    qputenv("TZ", zone);
    tzset();
}

TEST(NumberDateText, ParsesTypedDates)
{
    // The format decides the order of day and month, and a small mm means the month as well. A
    // year of two digits lands in this century, and blanks after the separator are allowed.
    const struct {
        QString text;
        QString format;
        QString separator;
    } cases[] = {{u"3.11.2023"_s, u"dd.MM.yyyy"_s, u"."_s},
                 {u"3.11.23"_s, u"dd.mm.yyyy"_s, u"."_s},
                 {u"11/3/2023"_s, u"M/d/yy"_s, u"/"_s},
                 {u"2023-11-03"_s, u"yyyy-MM-dd"_s, u"-"_s},
                 {u"3. 11. 23"_s, u"d. M. yyyy"_s, u"."_s}};
    for (const auto &test : cases)
        EXPECT_EQ(ParseDateByFormat(test.text, test.format, test.separator), At(2023, 11, 3))
            << test.text.toStdString();
    // Refused are a day that does not exist, a missing year, a blank inside the year, a year of
    // one digit and a foreign separator.
    EXPECT_THROW(ParseDateByFormat(u"31.2.2023"_s, u"dd.MM.yyyy"_s, u"."_s), EConvertError);
    EXPECT_THROW(ParseDateByFormat(u"3.11"_s, u"dd.MM.yyyy"_s, u"."_s), EConvertError);
    EXPECT_THROW(ParseDateByFormat(u"3.11.20 23"_s, u"dd.MM.yyyy"_s, u"."_s), EConvertError);
    EXPECT_THROW(ParseDateByFormat(u"3.11.3"_s, u"dd.MM.yyyy"_s, u"."_s), CVException);
    EXPECT_THROW(ParseDateByFormat(u"3/11/2023"_s, u"dd.MM.yyyy"_s, u"."_s), EConvertError);

    // What any system shows.
    for (const QLocale &locale :
         QLocale::matchingLocales(QLocale::AnyLanguage, QLocale::AnyScript, QLocale::AnyCountry)) {
        const DefaultLocale changed(locale);
        const QString text = locale.toString(QDate(2023, 11, 3), ShortDateFormat());
        // The separator is left empty, so it must be found without help from the caller. Some
        // locales also write the date with digits of their own.
        EXPECT_EQ(ParseDateByFormat(text, ShortDateFormat(), {}), At(2023, 11, 3)) << text.toStdString();
    }
}

TEST(NumberDateText, KnowsCompactDates)
{
    // The first eight characters decide, and text after them is ignored. 2024 is a leap year and
    // 2023 is not, so 29 February passes only once.
    for (const QString &valid : {u"20240229"_s, u"20241231"_s, u"20240301 and more"_s})
        EXPECT_TRUE(IsValidYYYYMMDD(valid)) << valid.toStdString();
    for (const QString &invalid : {u"20230229"_s, u"20240431"_s, u"2024010"_s, u"abcd0131"_s, u"2024-1-1"_s})
        EXPECT_FALSE(IsValidYYYYMMDD(invalid)) << invalid.toStdString();
    EXPECT_EQ(YYYYMMDDToDate(DateToYYYYMMDD(At(2024, 3, 5))), At(2024, 3, 5));
    // Unreadable text gives today's date, not 0 and no exception.
    EXPECT_EQ(YYYYMMDDToDate(u"nonsense"_s), ToDateTime(QDate::currentDate()));
}

TEST(NumberDateText, WritesHexStamps)
{
    // The last four digits are the fraction of the day, so noon is half of 10000 hexadecimal,
    // 8000. The day part is 0 on this date, which is day 21900 in the usual count.
    EXPECT_EQ(DateTimeToHexStamp(At(1959, 12, 16, 12)), u"00008000"_s);
    const TDateTime time = At(2024, 3, 5, 17, 30, 10);
    // One step of the fraction lasts about 1.3 seconds, so the time comes back only to that
    // precision.
    EXPECT_NEAR(HexStampToDateTime(DateTimeToHexStamp(time)), time, 1.0 / 65535);
    EXPECT_EQ(DateTimeToHexStamp(time).size(), 8);
}
