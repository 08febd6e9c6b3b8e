/*
 * Checks how price texts are recognised and brought into the form they are stored in, how a stored
 * price is shown with the currency, rate and decimals of a country, and how several values share
 * one field by means of SOE tags.
 */
#include "db/model/enum_set.h"
#include "db/price_text.h"

#include "config/config_facade.h"
#include "support/stored_temp_dir.h"

#include <gtest/gtest.h>

TEST(PriceText, TellsPricesFromOtherTexts)
{
    // A comma or a point may separate the decimals, but not both in one text. What is no price is
    // stored as 0.00, just like a real 0.
    const struct {
        QString text;
        bool valid;
        QString stored;
    } cases[] = {
        {u"12,5"_s, true, u"12.5"_s},      {u"12.50"_s, true, u"12.50"_s},       {u"0"_s, true, u"0.00"_s},
        {u"1.234,56"_s, false, u"0.00"_s}, {u"auf Anfrage"_s, false, u"0.00"_s}, {u""_s, false, u"0.00"_s},
    };
    for (const auto &c : cases) {
        EXPECT_EQ(IsValidPriceText(c.text), c.valid) << qPrintable(c.text);
        EXPECT_EQ(NormalizePriceForStorage(c.text, nullptr), c.stored) << qPrintable(c.text);
    }
    // Computers elsewhere read them as well.
    const auto restore = qScopeGuard([before = QLocale()] { QLocale::setDefault(before); });
    QLocale::setDefault(QLocale(QLocale::Persian, QLocale::Iran));
    EXPECT_EQ(NormalizePriceForStorage(u"12٫50"_s, nullptr), u"12.50"_s);
}

TEST(PriceText, ShowsAmountsInTheCurrencyOfTheField)
{
    StoredTempDir folder;
    TVakConfigExe config;
    config.SetMainConfigFile(folder.Path(u"a.cvk"_s), true);
    TLandCodeRecs countries;
    countries.AddOrUpdate({.Land = u"DE"_s, .Wkz = u"EUR"_s, .Text = u"auf Anfrage"_s}, nullptr);
    countries.AddOrUpdate({.Land = u"CH"_s, .Wkz = u"CHF"_s, .Rate = 2.0}, nullptr);
    countries.SaveToConfig(config);

    TPriceTypeConfig price;
    price.useSystemSettings = false;
    price.decimals = 3;
    const auto shown = [&](const QString &value) { return FormatPriceText(value, &config, &price); };
    EXPECT_EQ(shown(u"12.5"_s), u"EUR 12,500"_s);
    // A text that is no price is shown unchanged, without a currency.
    EXPECT_EQ(shown(u"1.234,56"_s), u"1.234,56"_s);
    EXPECT_EQ(shown(u""_s), u""_s);
    price.showAlternativeText = true;
    // A zero price gives way to the text of the country.
    EXPECT_EQ(shown(u"0.00"_s), u"auf Anfrage"_s);
    price.useDefaultCurrency = false;
    price.landCode = u"CH"_s;
    // The rate divides: 12.5 / 2.0 is 6.25, shown with three decimals.
    EXPECT_EQ(shown(u"12.5"_s), u"CHF 6,250"_s);
}

TEST(EnumSet, EncodesAndSplits)
{
    // Both separators split the list, and the empty part between the two commas is dropped.
    EXPECT_EQ(EncodeSoeList(u"A;B,,C"_s), u"<SOE>A</SOE><SOE>B</SOE><SOE>C</SOE>"_s);
    EXPECT_EQ(SplitSoeValues(u"x<SOE>A</SOE>y"_s), (QStringList{u"x"_s, u"A"_s, u"y"_s}));
    // An unclosed tag still splits, with the empty text before it as an entry of its own, but the
    // whole does not count as an SOE value.
    EXPECT_EQ(SplitSoeValues(u"<SOE>A"_s), (QStringList{u""_s, u"A"_s}));
    EXPECT_FALSE(IsSoeValue(u"<SOE>A"_s));
    EXPECT_TRUE(IsSoeValue(u""_s));
}
