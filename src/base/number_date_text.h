#pragma once

#include "base/wide_text.h"

#include <QDate>
#include <QDateTime>

// Numbers, Booleans and dates as text. Forms that are stored ignore the locale of the user; forms that are shown use
// it.

// Days since 30 December 1899, the time of day as the fraction.
using TDateTime = double;

TDateTime ToDateTime(const QDateTime &local);
TDateTime ToDateTime(const QDate &date);
QDateTime FromDateTime(TDateTime value); // local time
TDateTime Now();

// Rounds half away from zero.
qint64 RoundCommercial(long double x);

QString BoolToDigitText(bool value);
bool TextToBool(QStringView text);
inline bool IntToBool(qint32 value)
{
    return value != 0;
}
inline qint32 BoolToInt(bool value)
{
    return value ? 1 : 0;
}
inline bool LongBoolToBool(qint32 value)
{
    return value != 0;
}
inline qint32 BoolToLongBool(bool value)
{
    return value ? 1 : 0;
}
bool IsDigitChars(QStringView text);
bool IsIntegerText(QStringView text);
bool IsInt64Text(QStringView text);
bool IsNumberChars(QStringView text);
// Decimal, or hexadecimal behind "$" or "0x". False, and the value as it was, when the text is no such number.
bool TryTextToInteger(const QString &text, qint32 &value);
QString IntToTextGrouped(qint64 n);
QString IntToHexText(qint64 value, int digits);
QString IntToRomanText(int n, bool lower = false);
QString ColumnLetter(int n);
QString IntToColumnName(int n, bool lower = false);
QString PercentText(qint64 part, qint64 total);
int IndexOfInt(int key, std::span<const int> values);
bool IntInArray(int key, std::span<const int> values);

QString FloatToTextDot(double x);
// "," and the Arabic decimal mark count as ".". False, and value 0, when the text is no number.
bool TryTextToFloatDot(const QString &text, double &value);
double TextToFloatDot(const QString &text);
// What people type: thousands may be grouped by blanks and apostrophes, or by the mark of the user's language, so that
// "1.200" is 1200 in German, and "1.50" still 1.5.
bool TryTypedNumber(const QString &text, double &value);
QString FormatFloatText(char formatChar, int width, int precision, double x);
bool HasDecimalMark(const QString &text);
QString ToLocaleDecimalText(const QString &text);

QByteArray DateTimeToStamp(TDateTime d); // yyyymmddThhnnss
QString DateToCompactText(TDateTime d);  // yyyymmdd
QString DateTimeToIsoText(TDateTime d);  // yyyy-mm-dd hh:nn:ss
QString NowStamp(bool withTime);         // yyyymmddhhnn or yyyymmdd
// These raise EConvertError for digits that are no number or form no date, unless they say otherwise.
TDateTime StampToDateTime(const QByteArray &text);
TDateTime StampToDateDef(const QString &text, TDateTime fallback);
TDateTime CompactDateToDateTime(const QString &text);
bool IsCompactDate(const QString &text);
// The format, for QLocale::toString, tells the order of the numbers; the separator may stand between them as well.
TDateTime ParseDateByFormat(const QString &dateText, const QString &format, const QString &separator);
// The locale's, for QLocale::toString, always in numbers and with a year of four digits.
QString ShortDateFormat();
QString LongTimeFormat(); // the locale's, without the time zone
QString AppendTimeStamp(const QString &text);
QString VariantToText(const QVariant &value);

// Compact dates and hexadecimal time stamps of catalogue rows.
QString DateToYYYYMMDD(TDateTime date);
bool TryDecodeYYYYMMDD(const QString &text, int &year, int &month, int &day);
bool IsValidYYYYMMDD(const QString &text);
TDateTime YYYYMMDDToDate(const QString &text);
QString DateTimeToHexStamp(TDateTime value);
QString NowToHexStamp();
TDateTime HexStampToDateTime(const QString &text);
QString IntToStr5(int value);
