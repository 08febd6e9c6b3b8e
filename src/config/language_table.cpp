#include "config/language_table.h"

#include "base/translation.h"
#include "base/wide_text.h"
#include "imaging/draw_tools.h"

#include <QLocale>

std::span<const LanguageTableRow> BuiltInLanguageTable()
{
    static const LanguageTableRow rows[] = {
        {u"DE"_s, u"!!Deutsch"_s, u"Deutsch"_s},
        {u"EN"_s, u"!!Englisch"_s, u"English"_s},
        {u"FR"_s, u"!!Französisch"_s, u"Français"_s},
        {u"ES"_s, u"!!Spanisch"_s, u"Español"_s},
        {u"IT"_s, u"!!Italienisch"_s, u"Italiano"_s},
        {u"PT"_s, u"!!Portugiesisch"_s, u"Português"_s},
        {u"PB"_s, u"!!Portugiesisch (Brasilien)"_s, u"Português (Brasil)"_s},
        {u"NL"_s, u"!!Niederländisch"_s, u"Nederlands"_s},
        {u"DA"_s, u"!!Dänisch"_s, u"Dansk"_s},
        {u"FI"_s, u"!!Finnisch"_s, u"Suomi"_s},
        {u"NO"_s, u"!!Norwegisch"_s, u"Norsk"_s},
        {u"SV"_s, u"!!Schwedisch"_s, u"Svenska"_s},
        {u"US"_s, u"!!Englisch (USA)"_s, u"English (US)"_s},
        {u"EL"_s, u"!!Griechisch"_s, u"Ελληνικά"_s},
        {u"BG"_s, u"!!Bulgarisch"_s, u"Български"_s},
        {u"ET"_s, u"!!Estnisch"_s, u"Eesti"_s},
        {u"HR"_s, u"!!Kroatisch"_s, u"Hrvatski"_s},
        {u"LV"_s, u"!!Lettisch"_s, u"Latviešu"_s},
        {u"LT"_s, u"!!Litauisch"_s, u"Lietuvių"_s},
        {u"PL"_s, u"!!Polnisch"_s, u"Polski"_s},
        {u"RO"_s, u"!!Rumänisch"_s, u"Română"_s},
        {u"RU"_s, u"!!Russisch"_s, u"Русский"_s},
        {u"SK"_s, u"!!Slowakisch"_s, u"Slovenčina"_s},
        {u"SL"_s, u"!!Slowenisch"_s, u"Slovenščina"_s},
        {u"CS"_s, u"!!Tschechisch"_s, u"Čeština"_s},
        {u"TR"_s, u"!!Türkisch"_s, u"Türkçe"_s},
        {u"HU"_s, u"!!Ungarisch"_s, u"Magyar"_s},
        {u"SR"_s, u"!!Serbisch"_s, u"Српски"_s},
        {u"UK"_s, u"!!Ukrainisch"_s, u"Українська"_s},
        {u"AR"_s, u"!!Arabisch"_s, u"العربية"_s},
        {u"HE"_s, u"!!Hebräisch"_s, u"עברית"_s},
        // The code that Hebrew had before 1989; older catalogues use it.
        {u"IW"_s, u"!!Hebräisch"_s, u"עברית"_s},
        {u"JA"_s, u"!!Japanisch"_s, u"日本語"_s},
        {u"KO"_s, u"!!Koreanisch"_s, u"한국어"_s},
        {u"ZH"_s, u"!!Chinesisch"_s, u"中文"_s},
        {u"FA"_s, u"!!Persisch"_s, u"فارسی"_s},
    };
    return rows;
}

QStringList BuiltInLanguageCodes()
{
    QStringList codes;
    for (const LanguageTableRow &row : BuiltInLanguageTable())
        codes.append(row.code);
    return codes;
}

QString GetLanguageOfComputer()
{
    return QLocale().language() == QLocale::German ? u"DE"_s : u"EN"_s;
}

int IndexOfLanguage(const QString &code)
{
    const auto rows = BuiltInLanguageTable();
    const auto found = std::ranges::find(rows, UpperCaseText(code), &LanguageTableRow::code);
    return found == rows.end() ? -1 : int(found - rows.begin());
}

QString GetLanguageCaption(const QString &code, bool aligned)
{
    const int index = IndexOfLanguage(code);
    if (index < 0)
        return {};
    const auto rows = BuiltInLanguageTable();
    if (!aligned)
        return rows[index].nativeName;
    int widest = 0;
    for (const LanguageTableRow &row : rows)
        widest = std::max(widest, GetScreenTextWidth(TranslateWideText(row.caption)));
    const QString caption = TranslateWideText(rows[index].caption);
    constexpr int gap = 22; // pixels
    const int blanks = (widest + gap - GetScreenTextWidth(caption)) / std::max(1, GetScreenTextWidth(u" "_s)) + 1;
    return caption + QString(blanks, u' ') + u'(' + rows[index].nativeName + u')';
}
