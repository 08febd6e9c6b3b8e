/*
 * Turns price texts into whole amounts of 1/10000 and back, keeps the list of countries with their
 * currencies in the configuration, and formats dates. A price to be shown loses its currency code,
 * is checked, becomes an amount, is converted by the rates of two countries if need be, and then
 * gets its decimals, separator and code. The look-ups behind this read the configuration directly,
 * so a changed TLandCodeRecs has no effect on them until SaveToConfig has written it under
 * ConfigKey.
 */
#include "db/price_text.h"

#include "base/number_date_text.h"
#include "base/translation.h"
#include "config/config_facade.h"
#include "config/program_settings.h"

const QString TLandCodeRecs::ConfigKey = u"USER\\Preis\\LandCodes"_s;

namespace
{
QString PriceKey(const QString &key, int index)
{
    return key + u"\\Item"_s + QString::number(index);
}

TCurrencyRec ReadEntry(TVakConfig &config, const QString &item)
{
    TCurrencyRec entry;
    entry.Land = config.ReadAttribute(item, u"Land"_s);
    entry.Wkz = config.ReadAttribute(item, u"Wkz"_s);
    entry.Text = config.ReadAttribute(item, u"Text"_s);
    entry.Spk = config.ReadAttribute(item, u"Spk"_s);
    entry.Visible = TextToBool(config.ReadAttribute(item, u"Visible"_s));
    // SetRate turns a stored 0 into 1.0, which keeps GetExchangeRate from dividing by zero.
    entry.SetRate(config.ReadFloatAttribute(item, u"Rate"_s, 1.0));
    entry.TaxRate = config.ReadFloatAttribute(item, u"TaxRate"_s, 0);
    // A rate other than 0 counts as entered even without the attribute. The attribute is needed to
    // tell an entered 0 from no entry.
    entry.HasTaxRate = entry.TaxRate != 0 || TextToBool(config.ReadAttribute(item, u"HasTaxRate"_s));
    config.ReadMultiSprache(item + u"\\CountryTxt"_s, entry.CountryTxt);
    return entry;
}

// One country of the configured list, for every price that is shown asks for it.
std::optional<TCurrencyRec> ReadCountry(TVakConfig &config, const QString &land)
{
    // Compares the country code first and reads the other values for the match alone. With
    // duplicate codes the first entry wins; a missing count reads as 0 and finds nothing.
    const int count = config.ReadAttribute(TLandCodeRecs::ConfigKey, u"Count"_s).toInt();
    for (int i = 0; i < count; ++i) {
        const QString item = PriceKey(TLandCodeRecs::ConfigKey, i);
        if (config.ReadAttribute(item, u"Land"_s) == land)
            return ReadEntry(config, item);
    }
    return {};
}

[[noreturn]] void RaiseInvalidPrice(const QString &text)
{
    throw CVException(WideFormatText(TranslateWideText(u"!!Preisformatierung - Ungültiger Preis: %s"_s), {text}));
}

[[noreturn]] void RaiseInvalidDate()
{
    throw CVException(u"Invalid date"_s);
}
} // namespace

void TLandCodeRecs::AddOrUpdate(const TCurrencyRec &values, const TVakMultiSprache *countryTxt)
{
    auto entry = std::ranges::find(m_items, values.Land, &TCurrencyRec::Land);
    if (entry == m_items.end())
        entry = m_items.insert(entry, TCurrencyRec{.Land = values.Land});
    // Taken before the assignment below, which would overwrite the names the entry already has. A
    // new entry without countryTxt therefore ends up with no names, whatever values.CountryTxt
    // holds.
    const TVakMultiSprache names = countryTxt ? *countryTxt : entry->CountryTxt;
    *entry = values;
    // The assignment copies Rate as it is; this replaces a 0 by 1.0.
    entry->SetRate(values.Rate);
    entry->CountryTxt = names;
}

void TLandCodeRecs::AppendCopies(const TLandCodeRecs &other)
{
    const std::vector<TCurrencyRec> copies = other.m_items; // other may be this list
    m_items.insert(m_items.end(), copies.begin(), copies.end());
}

void TLandCodeRecs::Delete(int index)
{
    if (GetItem(index))
        m_items.erase(m_items.begin() + index);
}

TCurrencyRec *TLandCodeRecs::GetItem(int index)
{
    return index >= 0 && index < Count() ? &m_items[index] : nullptr;
}

const TCurrencyRec *TLandCodeRecs::GetItem(int index) const
{
    return index >= 0 && index < Count() ? &m_items[index] : nullptr;
}

// Appends to target without clearing it. target must be another list, since appending can move the
// items that are being read.
void TLandCodeRecs::CopyByLanguage(const QString &language, TLandCodeRecs &target) const
{
    std::ranges::copy_if(m_items, std::back_inserter(target.m_items),
                         [&](const TCurrencyRec &entry) { return entry.Spk == language; });
}

QString TLandCodeRecs::GetCurrencyCode(const QString &land) const
{
    const TCurrencyRec *entry = FindLand(land);
    return entry ? entry->Wkz : QString();
}

// The pointer is good until the list next changes, because the entries lie in a vector.
const TCurrencyRec *TLandCodeRecs::FindLand(const QString &land) const
{
    const auto entry = std::ranges::find(m_items, land, &TCurrencyRec::Land);
    return entry == m_items.end() ? nullptr : &*entry;
}

void TLandCodeRecs::LoadFromConfig(TVakConfig &config, const QString &key)
{
    Clear();
    const int count = config.ReadAttribute(key, u"Count"_s).toInt();
    for (int i = 0; i < count; ++i)
        Add(ReadEntry(config, PriceKey(key, i)));
}

void TLandCodeRecs::SaveToConfig(TVakConfig &config, const QString &key) const
{
    ConfigCache bracket(config);
    // HasTaxRate is written below only when it is set, so an old one must not remain under an item
    // that has since lost its tax rate.
    config.DeleteKey(key);
    config.WriteAttribute(key, u"Count"_s, QString::number(Count()));
    for (int i = 0; i < Count(); ++i) {
        const QString item = PriceKey(key, i);
        const TCurrencyRec &entry = m_items[i];
        config.WriteAttribute(item, u"Land"_s, entry.Land);
        config.WriteAttribute(item, u"Wkz"_s, entry.Wkz);
        config.WriteAttribute(item, u"Text"_s, entry.Text);
        config.WriteAttribute(item, u"Spk"_s, entry.Spk);
        config.WriteAttribute(item, u"Visible"_s, BoolToDigitText(entry.Visible));
        config.WriteFloatAttribute(item, u"Rate"_s, entry.Rate);
        config.WriteFloatAttribute(item, u"TaxRate"_s, entry.TaxRate);
        if (entry.HasTaxRate)
            config.WriteAttribute(item, u"HasTaxRate"_s, BoolToDigitText(true));
        config.WriteMultiSprache(item + u"\\CountryTxt"_s, entry.CountryTxt);
    }
    bracket.Finish();
}

bool IsValidPriceText(const QString &text)
{
    double value = 0;
    // Both marks together mean a thousands separator, so "1.234,50" is refused.
    return !(text.contains(u'.') && text.contains(u',')) && TryTextToFloatDot(text, value);
}

bool HasPriceSeparator(const QString &text)
{
    return HasDecimalMark(text);
}

QChar GetPriceSeparatorChar(const QString &text)
{
    // An invalid text can contain a mark too, so both checks are needed before one is reported.
    if (!HasPriceSeparator(text) || !IsValidPriceText(text))
        return {};
    return text.contains(u',') ? u',' : u'.';
}

QChar GetPriceSeparator(const TPriceTypeConfig &priceConfig)
{
    const QString separator = priceConfig.useSystemSettings ? QLocale().decimalPoint() : priceConfig.decimalSeparator;
    return separator.isEmpty() ? QChar() : separator.front();
}

QString NormalizePriceText(const QString &text, QChar separator)
{
    if (text.isEmpty())
        return u"0.00"_s;
    // A null separator, as GetPriceSeparator returns when none is configured, also leaves the text
    // alone. Otherwise "12,5" with '.' becomes "12.5".
    if (!IsValidPriceText(text) || (separator != u'.' && separator != u','))
        return text;
    // Some systems write neither.
    return QString(text).replace(u'\u066B', separator).replace(u',', separator).replace(u'.', separator);
}

TCurrency PriceTextToCurrency(const QString &text)
{
    double value = 0;
    if (!TryTextToFloatDot(text, value))
        return 0;
    // Four decimals are kept: "12.5" becomes 125000, and digits beyond them are rounded.
    const double amount = value * 10000;
    // The limit lies just below the largest qint64, about 9.22e18, so the rounded amount still
    // fits. The negated comparison also catches a value that is not a number, for which a plain >=
    // would be false.
    if (!(std::abs(amount) < 9.2e18))
        RaiseInvalidPrice(text);
    return RoundCommercial(amount);
}

QString FormatCurrencyValue(int width, int decimals, TCurrency value)
{
    return FormatFloatText('f', width, decimals, double(value) / 10000);
}

QString StripCurrencyCode(const QString &text, TVakConfig &config)
{
    // Databases before 3.1 are cut at the blank, so "12.50 EUR" gives "12.50". Later ones lose the
    // active currency's code wherever it stands, so "EUR 12.50" gives the same.
    if (config.GetDataBaseVersion() < 3.1)
        return TextBeforeChar(text, u' ');
    const QString code = config.GetCurrency();
    return code.isEmpty() ? text : TrimText(QString(text).remove(code));
}

QString AddCurrencyCode(const QString &price, TVakConfig *config, const QString &country)
{
    if (!config)
        return price;
    const QString code = country.isEmpty() ? config->GetCurrency() : GetCurrencyCode(country, config);
    // Only older databases show the dollar sign; from 3.1 on the code itself is put in front, as
    // in "USD 12.50".
    if (code == "USD"_L1 && config->GetDataBaseVersion() < 3.1)
        return u"$ "_s + price;
    return code + u' ' + price;
}

QString FormatPriceText(const QString &value, TVakConfig *config, const TPriceTypeConfig *priceConfig)
{
    if (!config || !priceConfig || value.isEmpty())
        return value;
    const QString text = StripCurrencyCode(value, *config);
    // Returns value and not text, so that something that is no price keeps what was stripped from
    // it.
    if (!IsValidPriceText(text))
        return value;
    // The common setting decides about the currency code and the text for a zero price. Width,
    // decimals and separator still come from priceConfig.
    const bool global = config->Read(Settings::samePriceFormat);
    TCurrency amount = PriceTextToCurrency(text);
    // Tested on the rounded amount and before conversion, so "0.00001" counts as no price as well.
    // The text is that of the active country, even if the price would be shown in another
    // currency.
    if (amount == 0 && (global ? config->Read(Settings::showTextForNoPrice) : priceConfig->showAlternativeText))
        return GetActiveCountryText(config);

    const QString active = GetActiveCountry(*config);
    const bool ownCurrency = priceConfig->useDefaultCurrency || priceConfig->landCode == active;
    // Stored prices are in the active country's currency. With Rate 1 there and 0.5 for the
    // target, 10.00 is 100000 * 2 = 200000, shown as 20.00.
    if (!ownCurrency)
        amount = RoundCommercial(amount * GetExchangeRate(active, priceConfig->landCode, config));

    const int decimals = priceConfig->useSystemSettings ? 2 : priceConfig->decimals;
    // The formatted number is padded to its width; the blanks have to go before a currency code is
    // put in front.
    QString shown = FormatCurrencyValue(priceConfig->integerWidth, decimals, amount).remove(u' ');
    shown = NormalizePriceText(shown, GetPriceSeparator(*priceConfig));
    if (global ? config->Read(Settings::showCurrency) : priceConfig->showCurrency)
        shown = AddCurrencyCode(shown, config, ownCurrency ? QString() : priceConfig->landCode);
    return shown;
}

QString NormalizePriceForStorage(const QString &text, TVakConfig *config)
{
    // Each spelling of zero, such as "0" or "0,000", is stored as "0.00". Other prices keep their
    // digits and get a point, so "12,5" becomes "12.5".
    if (IsValidPriceText(text))
        return PriceTextToCurrency(text) == 0 ? u"0.00"_s : NormalizePriceText(text, u'.');
    // An empty text that gets here may stay empty unless PreisNoEmpty is set; without a
    // configuration it becomes "0.00" too.
    if (text.isEmpty() && config && !config->ReadBool(u"VIEWER\\Preis\\PreisNoEmpty"_s, false))
        return text;
    return u"0.00"_s;
}

bool CheckPriceLength(const QString &text, const TPriceTypeConfig *priceConfig)
{
    // The 1 is for the separator: width 5 with 2 decimals accepts up to 8 characters without a
    // closer look.
    if (!priceConfig || text.size() <= priceConfig->integerWidth + priceConfig->decimals + 1)
        return true;
    const QChar separator = GetPriceSeparatorChar(text);
    // A longer text passes when its integer part fits, so "12345.6789" is accepted for width 5.
    // Surplus decimals do not count, but a long text without separator is refused.
    return !separator.isNull() && text.indexOf(separator) <= priceConfig->integerWidth;
}

QString PadPriceDecimals(const QString &text, int decimals)
{
    const QString number = HasPriceSeparator(text) ? text : text + u'.';
    const QChar separator = number.contains(u',') ? u',' : u'.';
    // For two decimals "12.5" is filled up to 2 + 1 + 2 = 5 characters, "12.50", and "12" becomes
    // "12.00". Surplus decimals are not cut off.
    return number.leftJustified(number.indexOf(separator) + 1 + decimals, u'0');
}

QString GetActiveCountry(TVakConfig &config)
{
    return config.Read(Settings::priceCountry);
}

QString GetActiveCountryText(TVakConfig *config)
{
    if (!config)
        return {};
    const auto active = ReadCountry(*config, GetActiveCountry(*config));
    return active ? active->Text : QString();
}

double GetExchangeRate(const QString &countryA, const QString &countryB, TVakConfig *config)
{
    if (!config)
        return 1;
    const auto a = ReadCountry(*config, countryA);
    const auto b = ReadCountry(*config, countryB);
    // The first country's rate is divided by the second's, so swapping the arguments inverts the
    // factor.
    return a && b ? a->Rate / b->Rate : 1;
}

QString GetCurrencyCode(const QString &country, TVakConfig *config)
{
    if (!config)
        return {};
    const auto entry = ReadCountry(*config, country);
    return entry ? entry->Wkz : QString();
}

QString FormatDateText(const QString &language, const TDateTypeConfig *dateConfig, TDateTime date)
{
    const QDate day = FromDateTime(date).date();
    if (!day.isValid())
        RaiseInvalidDate();
    // The stored formats quote their separators with double quotes.
    QString format = dateConfig ? dateConfig->GetDateFormat(language) : u"dd\".\"MM\".\"yyyy"_s;
    // Qt marks literal text in a format with single quotes, so dd"."MM has to become dd'.'MM.
    return QLocale().toString(day, format.replace(u'"', u'\''));
}

TDateTime ParseDateText(const QString &text, const QString &language, const TDateTypeConfig &dateConfig)
{
    return ParseDateByFormat(text, dateConfig.GetDateFormatText(language, true), dateConfig.GetDateSeparator(language));
}

QString FormatStoredDate(const TDateTypeConfig *dateConfig, const QString &text, const QString &language,
                         TDateTime *date)
{
    // Without dateConfig even a valid date is returned as stored, and date is not set.
    if (!dateConfig || !IsValidYYYYMMDD(text))
        return text;
    const TDateTime value = YYYYMMDDToDate(text);
    if (date)
        *date = value;
    return FormatDateText(language, dateConfig, value);
}
