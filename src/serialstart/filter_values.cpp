/*
 * Converts the values of a filter criterion between their stored form and the text people see, and
 * reads lists of them from text files. Only date kinds are reformatted, with the language and date
 * format that the constructor fixes once. A value leaves ToStoredValue or ReadFilterValues only
 * after IsSelectableFilterValue has accepted it for the kind; the one signals failure with an
 * empty string, the other with a CVException.
 */
#include "serialstart/filter_values.h"

#include "base/number_date_text.h"
#include "base/text_files.h"
#include "base/translation.h"
#include "db/model/filter_criteria.h"
#include "db/price_text.h"
#include "ui/date_edits.h"

FilterValueTexts::FilterValueTexts(TVakConfig &config, const QString &language, int kind)
    : m_kind(kind), m_language(language), m_dateFormat(ReadDateEntryFormat(config, language))
{
}

QString FilterValueTexts::ToDisplayValue(const QString &value) const
{
    // The check keeps text that is no selectable date away from FormatStoredDate.
    const bool isDate = IsDateFilterKind(m_kind) && IsSelectableFilterValue(m_kind, value);
    return isDate ? FormatStoredDate(&m_dateFormat, value, m_language) : value;
}

QString FilterValueTexts::ToStoredValue(const QString &text) const
{
    if (!IsRealFilterValue(text))
        return {};
    QString value = m_kind == fkNumeric ? TrimText(text) : text;
    if (IsDateFilterKind(m_kind)) {
        try {
            // Stored dates are YYYYMMDD, so 5 March 2024 becomes 20240305. Text that cannot be
            // parsed throws, which here only means that it is no value.
            value = DateToYYYYMMDD(ParseDateText(text, m_language, m_dateFormat));
        } catch (const CVException &) {
            return {};
        }
    }
    return IsSelectableFilterValue(m_kind, value) ? value : QString();
}

QString FilterValueTexts::GetErrorText() const
{
    if (!IsDateFilterKind(m_kind))
        return TranslateText(u"!!Die Eingabe ist keine Zahl aus den Ziffern 0 bis 9"_s);
    const QString format = m_dateFormat.GetDateFormatText(m_language, true);
    return TranslateText(u"!!Die Eingabe entspricht nicht dem  vorgesehenen Datumsformat"_s) + ": "_L1 +
           (m_dateFormat.useSystemFormat ? LowerCaseText(format) : format);
}

QString FilterValueTexts::GetSummaryText(const QStringList &values) const
{
    if (values.isEmpty())
        return NoFilterValueText();
    return values.size() == 1 ? ToDisplayValue(values.first()) : SeveralFilterValuesText();
}

QString NoFilterValueText()
{
    return TranslateWideText(u"!!<Kein>"_s);
}

QString SeveralFilterValuesText()
{
    return TranslateWideText(u"!!mehrere Werte"_s);
}

QStringList ReadFilterValues(const QString &fileName, const FilterValueTexts &texts)
{
    QStringList values = ReadTextLines(fileName);
    // A file of blank lines thus counts as empty: an error for dates, an empty list for other
    // kinds. The lines that stay are not trimmed.
    values.removeIf([](const QString &line) { return TrimText(line).isEmpty(); });
    values.removeDuplicates();
    const int kind = texts.GetKind();
    // Points into the list, so the list must not change from here on; the last message quotes the
    // line it points to.
    const auto wrong =
        std::ranges::find_if_not(values, [kind](const QString &value) { return IsSelectableFilterValue(kind, value); });
    if (IsDateFilterKind(kind) && (values.isEmpty() || wrong != values.end()))
        throw CVException(TranslateText(u"!!Dateiinhalt nicht im ISO 8601 - Datumsformat"_s));
    if (wrong != values.end())
        throw CVException(TranslateText(u"!!Die Datei enthält einen Wert, der keine Zahl ist:"_s) + u' ' + *wrong);
    return values;
}
