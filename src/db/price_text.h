#pragma once

#include "base/number_date_text.h"
#include "db/model/multi_language_text.h"
#include "db/model/type_config.h"

class TVakConfig;

// Amounts of money count 1/10000 of the unit.
using TCurrency = qint64;

// Prices that belong to no country are on offer under this name. Lists can also name it themselves.
inline const QString noCountry = u"XX"_s;

// A country with its currency, as prices are shown in it.
struct TCurrencyRec {
    QString Land; // the country code, by which the list is searched
    QString Wkz;  // the currency code, shown with formatted prices
    QString Text; // shown instead of a price of zero when that is configured
    QString Spk;  // the language of the country
    bool Visible = true;
    double Rate = 1.0;
    TVakMultiSprache CountryTxt;
    double TaxRate = 0;
    bool HasTaxRate = false; // somebody has entered it; it can be 0

    void SetRate(double rate) { Rate = rate == 0 ? 1.0 : rate; }
};

class TLandCodeRecs
{
public:
    static const QString ConfigKey; // "USER\Preis\LandCodes"

    void Add(const TCurrencyRec &entry) { m_items.push_back(entry); }
    // Gives the entry of the country all values; the names of the country only when they are given.
    void AddOrUpdate(const TCurrencyRec &values, const TVakMultiSprache *countryTxt);
    void AppendCopies(const TLandCodeRecs &other);
    void Assign(const TLandCodeRecs &other) { *this = other; }
    void Clear() { m_items.clear(); }
    void Delete(int index); // ignores one outside the list
    int Count() const { return int(m_items.size()); }
    // Null outside the list.
    TCurrencyRec *GetItem(int index);
    const TCurrencyRec *GetItem(int index) const;
    void CopyByLanguage(const QString &language, TLandCodeRecs &target) const;
    QString GetCurrencyCode(const QString &land) const;
    const TCurrencyRec *FindLand(const QString &land) const;
    bool HasLand(const QString &land) const { return FindLand(land); }

    void LoadFromConfig(TVakConfig &config, const QString &key = ConfigKey);
    void SaveToConfig(TVakConfig &config, const QString &key = ConfigKey) const;

private:
    std::vector<TCurrencyRec> m_items;
};

// A number with "," or "." as decimal separator and no thousands separators.
bool IsValidPriceText(const QString &text);
bool HasPriceSeparator(const QString &text);
// The separator of a valid price; null when it has none.
QChar GetPriceSeparatorChar(const QString &text);
// The decimal separator that prices are shown with.
QChar GetPriceSeparator(const TPriceTypeConfig &priceConfig);
// The text with the given separator; unchanged when it is no price, "0.00" when it is empty.
QString NormalizePriceText(const QString &text, QChar separator);
TCurrency PriceTextToCurrency(const QString &text); // 0 when the text is no price
QString FormatCurrencyValue(int width, int decimals, TCurrency value);
QString StripCurrencyCode(const QString &text, TVakConfig &config);
// Without a country the active currency's code.
QString AddCurrencyCode(const QString &price, TVakConfig *config, const QString &country);
// The form in which a stored price is shown. A value that is no price is shown as it is.
QString FormatPriceText(const QString &value, TVakConfig *config, const TPriceTypeConfig *priceConfig);
// The form in which an entered price is stored. What is no price becomes "0.00": ask IsValidPriceText before, so that
// nobody loses a value without knowing.
QString NormalizePriceForStorage(const QString &text, TVakConfig *config);
bool CheckPriceLength(const QString &text, const TPriceTypeConfig *priceConfig);
QString PadPriceDecimals(const QString &text, int decimals);
// The code of the country whose prices the user sees.
QString GetActiveCountry(TVakConfig &config);
QString GetActiveCountryText(TVakConfig *config);
// 1 where a country or its rate is not known.
double GetExchangeRate(const QString &countryA, const QString &countryB, TVakConfig *config);
QString GetCurrencyCode(const QString &country, TVakConfig *config);

// A stored date is "yyyymmdd".
QString FormatDateText(const QString &language, const TDateTypeConfig *dateConfig, TDateTime date);
TDateTime ParseDateText(const QString &text, const QString &language, const TDateTypeConfig &dateConfig);
// The text as it is when it is no date; date is set only when it is one.
QString FormatStoredDate(const TDateTypeConfig *dateConfig, const QString &text, const QString &language,
                         TDateTime *date = nullptr);
