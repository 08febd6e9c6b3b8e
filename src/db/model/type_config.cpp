/*
 * Turns configured display settings into answers for showing and editing values: the order of
 * pictures, separators between enumeration values, date formats and masks, and format variants.
 * The date methods all rest on GetDateFormat, which picks the system's format or the one for a
 * language. ReplaceDateParts swaps the parts of that format for other texts, and the hint, the
 * input mask and the digit order are each made by it; the positions of day, month and year are
 * then read from the digit order. Nothing is cached, so a changed setting takes effect with the
 * next call.
 */
#include "db/model/type_config.h"

#include "base/number_date_text.h"
#include "base/translation.h"

TPicConfig &TPicConfigs::Add()
{
    return m_items.emplace_back();
}

int TPicConfigs::AddItem(const QString &name, int position)
{
    m_items.push_back({name, position});
    return Count() - 1;
}

const TPicConfig *TPicConfigs::GetItem(int index) const
{
    // The pointer leads into the vector, so adding or clearing entries makes it invalid.
    return index >= 0 && index < Count() ? &m_items[index] : nullptr;
}

int TPicConfigs::IndexOfName(const QString &name) const
{
    // The first match wins when a name was added twice; AddItem does not prevent that.
    const auto item =
        std::find_if(m_items.begin(), m_items.end(), [&](const TPicConfig &item) { return item.name == name; });
    return item == m_items.end() ? -1 : int(item - m_items.begin());
}

QString TPicConfigs::NameOfPosition(int position) const
{
    const auto item =
        std::find_if(m_items.begin(), m_items.end(), [=](const TPicConfig &item) { return item.position == position; });
    return item == m_items.end() ? QString() : item->name;
}

int TPicConfigs::PositionOfName(const QString &name) const
{
    const int index = IndexOfName(name);
    // -1 stands for an unknown name and also for an entry that still has its default position, so
    // SortNames treats both alike.
    return index < 0 ? -1 : m_items[index].position;
}

bool TPicConfigs::SortNames(QStringList &result, const QStringList &names) const
{
    QList<std::pair<int, QString>> placed;
    QStringList unplaced;
    for (const QString &name : names) {
        const int position = PositionOfName(name);
        if (position == -1)
            unplaced.append(name);
        else
            placed.append({position, name});
    }
    // Pairs sort by position, then by name, which puts equal pairs side by side for the comparison
    // of neighbours below.
    std::sort(placed.begin(), placed.end());

    // The names have been read completely by now, so result may even be the same list as names.
    result.clear();
    bool unique = true;
    for (int i = 0; i < placed.size(); ++i) {
        // A name that was passed twice is no conflict: (3, A), (3, A) stays unique, while (3, A),
        // (3, B) does not.
        unique = unique && (i == 0 || placed[i].first != placed[i - 1].first || placed[i] == placed[i - 1]);
        result.append(placed[i].second);
    }
    result += unplaced;
    return unique;
}

QString TSoEnumTypeConfig::GetSeparator(bool singleLine, bool html) const
{
    if (!m_lineBreak)
        return m_separator;
    // A single line takes precedence over HTML.
    return singleLine ? u" "_s : html ? u"<br>"_s : u"\r\n"_s;
}

void TSoEnumTypeConfig::SetSeparator(const QString &separator)
{
    m_separator = m_lineBreak ? QString() : separator;
}

void TSoEnumTypeConfig::SetLineBreak(bool lineBreak)
{
    // Switching line breaks on drops the separator and switching them off does not bring it back,
    // so SetSeparator has to come after SetLineBreak(false).
    m_lineBreak = lineBreak;
    if (lineBreak)
        m_separator.clear();
}

QString TDateTypeConfig::GetDateFormat(const QString &language) const
{
    // The system's format is the same for every language.
    if (useSystemFormat)
        return ShortDateFormat();
    const QString format = formats.GetText(language);
    // A configured format may write the month as "m"; the methods below look for "M" only.
    return format.isEmpty() ? u"dd\".\"MM\".\"yyyy"_s : QString(format).replace(u'm', u'M');
}

QString TDateTypeConfig::GetDateFormatText(const QString &language, bool removeQuotes) const
{
    const QString format = GetDateFormat(language);
    return removeQuotes ? RemoveChar(format, u'"') : format;
}

bool TDateTypeConfig::HasDay(const QString &language) const
{
    return GetDateFormat(language).contains(u'd');
}

bool TDateTypeConfig::HasMonth(const QString &language) const
{
    return GetDateFormat(language).contains(u'M');
}

bool TDateTypeConfig::HasYear(const QString &language) const
{
    // A lone "y" does not count as a year.
    return GetDateFormat(language).contains("yy"_L1);
}

bool TDateTypeConfig::HasTwoDigitDay(const QString &language) const
{
    return GetDateFormat(language).contains("dd"_L1);
}

bool TDateTypeConfig::HasTwoDigitMonth(const QString &language) const
{
    return GetDateFormat(language).contains("MM"_L1);
}

bool TDateTypeConfig::HasFourDigitYear(const QString &language) const
{
    return GetDateFormat(language).contains("yyyy"_L1);
}

QString TDateTypeConfig::GetDateSeparator(const QString &language) const
{
    const QString format = GetDateFormat(language);
    if (useSystemFormat) {
        // The system's format is searched for its first character that is not a letter:
        // "yyyy-MM-dd" gives "-".
        const auto ch = std::find_if(format.begin(), format.end(), [](QChar ch) { return !ch.isLetter(); });
        return ch == format.end() ? QString() : QString(*ch);
    }
    // Splitting dd"."MM"."yyyy at the quotes gives dd, ., MM, ., yyyy, so the second piece is the
    // first quoted text. More than two pieces means that there is a complete pair of quotes;
    // otherwise a point is assumed.
    const QStringList parts = format.split(u'"');
    return parts.size() > 2 ? parts[1] : u"."_s;
}

// The texts run day, separator, year, month; as all are strings, the compiler does not notice a
// mix-up.
QString TDateTypeConfig::ReplaceDateParts(const QString &language, const QString &dayText, bool quotedSeparator,
                                          const QString &separatorText, const QString &yearText,
                                          const QString &monthText) const
{
    const QString format = GetDateFormat(language);
    const QString separator = GetDateSeparator(language);
    // The longer form is chosen where the format has it, so that "dd" is replaced once as a whole
    // and not as two single days. With quotedSeparator the quotes are part of what is replaced and
    // vanish with it.
    const std::pair<QString, QString> parts[] = {{quotedSeparator ? u'"' + separator + u'"' : separator, separatorText},
                                                 {format.contains("dd"_L1) ? u"dd"_s : u"d"_s, dayText},
                                                 {format.contains("MM"_L1) ? u"MM"_s : u"M"_s, monthText},
                                                 {format.contains("yyyy"_L1) ? u"yyyy"_s : u"yy"_s, yearText}};

    // In one pass, since the texts may hold the letters of the format.
    QString result;
    for (qsizetype i = 0; i < format.size();) {
        const QStringView rest = QStringView(format).mid(i);
        const auto part = std::find_if(std::begin(parts), std::end(parts), [&](const auto &part) {
            // An empty separator would match everywhere and advance by nothing, and the loop would
            // never end.
            return !part.first.isEmpty() && rest.startsWith(part.first);
        });
        if (part == std::end(parts)) {
            result += format[i++];
        } else {
            result += part->second;
            i += part->first.size();
        }
    }
    return result;
}

QString TDateTypeConfig::GetDateMaskText(const QString &language) const
{
    return MaskTextWith(language, TranslateWideText(u"!!Tag"_s, language), TranslateWideText(u"!!Jahr"_s, language),
                        TranslateWideText(u"!!Monat"_s, language));
}

QString TDateTypeConfig::GetEditMask(const QString &language) const
{
    QString separator;
    // Each character gets its own backslash, so dd"."MM"."yyyy becomes 99\.99\.9999.
    for (QChar ch : GetDateSeparator(language))
        separator += u'\\' + QString(ch);
    return ReplaceDateParts(language, u"99"_s, true, separator, HasFourDigitYear(language) ? u"9999"_s : u"99"_s,
                            u"99"_s);
}

QString TDateTypeConfig::MaskTextWith(const QString &language, const QString &dayText, const QString &yearText,
                                      const QString &monthText) const
{
    return ReplaceDateParts(language, dayText, true, GetDateSeparator(language), yearText, monthText);
}

QString TDateTypeConfig::GetDigitOrder(const QString &language) const
{
    const QString separator = GetDateSeparator(language);
    // The system's format has its separators without quotes; searched for with quotes they would
    // not be found and would stay in the result. Day and month get two letters even where the
    // format has one: d"/"M"/"yy gives ddMMyy.
    return ReplaceDateParts(language, u"dd"_s, !useSystemFormat, {}, HasFourDigitYear(language) ? u"yyyy"_s : u"yy"_s,
                            u"MM"_s);
}

int TDateTypeConfig::DayPos(const QString &language) const
{
    // Counted from 1, with 0 for a format without a day, since indexOf then gives -1. For ddMMyyyy
    // the day is at 1, the month at 3 and the year at 5.
    return int(GetDigitOrder(language).indexOf(u'd')) + 1;
}

int TDateTypeConfig::MonthPos(const QString &language) const
{
    return int(GetDigitOrder(language).indexOf(u'M')) + 1;
}

int TDateTypeConfig::YearPos(const QString &language) const
{
    return int(GetDigitOrder(language).indexOf("yy"_L1)) + 1;
}

void TFormatStringTypeConfig::AddFormat(const QString &expression, const TVakMultiSprache &visual)
{
    m_formats.push_back({expression, {}});
    m_formats.back().visual.MergeNonEmptyTexts(visual);
}

void TFormatStringTypeConfig::Clear()
{
    *this = {};
}

QString TFormatStringTypeConfig::GetFormatInDb(int index) const
{
    return index >= 0 && index < FormatCount() ? m_formats[index].expression : QString();
}

const TVakMultiSprache *TFormatStringTypeConfig::GetFormatVis(int index) const
{
    // Valid until formats are added or cleared.
    return index >= 0 && index < FormatCount() ? &m_formats[index].visual : nullptr;
}

bool TFormatStringTypeConfig::IsEmpty() const
{
    // Not the opposite of HasSettings: a lone storedValueExpression or visualFormat leaves this
    // true, and a variant without any text makes it false, though HasSettings does not count it.
    return storedFormat.isEmpty() && m_formats.empty() && charsToRemove.isEmpty();
}

bool TFormatStringTypeConfig::HasSettings() const
{
    return !storedFormat.isEmpty() || !storedValueExpression.isEmpty() || !charsToRemove.isEmpty() ||
           !visualFormat.AllTextsEmpty() || std::any_of(m_formats.begin(), m_formats.end(), [](const Variant &variant) {
               return !variant.expression.isEmpty() || !variant.visual.AllTextsEmpty();
           });
}
