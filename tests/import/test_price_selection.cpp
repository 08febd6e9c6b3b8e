#include "import/forms/price_selection.h"

#include "import/price_import.h"

#include "support/modal_window.h"
#include "support/sample_forms.h"
#include "support/scripted_user.h"

#include "config/program_settings.h"
#include "ui/data_grid.h"

#include <QAbstractButton>

namespace
{
struct PriceSelection : SampleForms {
    PriceSelection()
    {
        TLandCodeRecs countries;
        for (const auto &[country, currency, language] :
             {std::tuple{u"DE"_s, u"EUR"_s, u"DE"_s}, {u"CH"_s, u"CHF"_s, u"DE"_s}, {u"US"_s, u"USD"_s, u""_s}})
            countries.Add({.Land = country, .Wkz = currency, .Spk = language});
        countries.SaveToConfig(config);
        config.Write(Settings::priceCountries, {u"DE"_s, u"US"_s});
    }

    static QStringList Rows(const QWidget &form)
    {
        const auto &grid = Find<DataGrid>(form, u"Grid1"_s);
        QStringList rows;
        for (int row = 0; row < grid.RowCount(); ++row)
            rows << grid.GetCellText(row, 0) + u' ' + grid.GetCellText(row, 1) + u' ' + grid.GetCellText(row, 2);
        return rows;
    }
    static QAbstractButton &Button(const QWidget &form, const QString &name)
    {
        return Find<QAbstractButton>(form, name);
    }
    QStringList Active() { return {config.Read(Settings::priceCountry), config.GetCurrency()}; }
};
} // namespace

TEST_F(PriceSelection, OffersWhatWasImported)
{
    TFormSelectPreise form(&owner);
    EXPECT_EQ(Rows(form), QStringList(u"DE DE EUR"_s));
    EXPECT_TRUE(Button(form, u"btnOk"_s).isEnabled());
    Button(form, u"All"_s).click();
    EXPECT_EQ(Rows(form), (QStringList{u"DE DE EUR"_s, u"Alle US USD"_s}));
    Find<DataGrid>(form, u"Grid1"_s).SelectRow(1);
    Button(form, u"btnOk"_s).click();
    EXPECT_EQ(Active(), (QStringList{u"US"_s, u"USD"_s}));

    TFormSelectPreise again(&owner);
    EXPECT_EQ(Find<DataGrid>(again, u"Grid1"_s).GetSelectedRow(), 1);
    Button(again, u"Btn_Vorgabe"_s).click();
    EXPECT_EQ(Rows(again).size(), 3);
    Button(again, u"btnAbbrechen"_s).click();
    EXPECT_EQ(Active(), (QStringList{u"US"_s, u"USD"_s}));
}

TEST_F(PriceSelection, WhoOnlyLooksChoosesNothing)
{
    config.DeleteKey(Settings::priceCountry.key);
    Button(TFormSelectPreise(&owner), u"btnOk"_s).click();
    EXPECT_FALSE(config.KeyExists(Settings::priceCountry.key)); // so the first import does it

    config.Write(Settings::priceCountry, u"US"_s);
    config.SetCurrency(u"USD"_s);
    config.Write(Settings::pricesWithoutCountry, true); // of the last list that was imported
    TFormSelectPreise form(&owner);
    EXPECT_EQ(Rows(form).size(), 2) << "those of the user's language lack it";
    Button(form, u"btnOk"_s).click();
    EXPECT_EQ(Active(), (QStringList{u"US"_s, u"USD"_s}));
}

TEST_F(PriceSelection, AllowsPricesWithoutCountry)
{
    config.Write(Settings::quotationSystem, false);
    config.Write(Settings::priceCountries, {u"US"_s});
    TFormSelectPreise form(&owner);
    EXPECT_EQ(Rows(form), QStringList(u"Alle US USD"_s)) << "there is none in the user's language";
    Button(form, u"OwnLanguage"_s).click();
    EXPECT_EQ(Rows(form), QStringList());
    EXPECT_FALSE(Button(form, u"btnOk"_s).isEnabled());
    Button(form, u"cb_NoLKZ"_s).click();
    Button(form, u"btnOk"_s).click();
    EXPECT_EQ(Active(), (QStringList{{}, {}}));
    EXPECT_TRUE(config.Read(Settings::pricesWithoutCountry));

    config.Write(Settings::quotationSystem, true);
    TFormSelectPreise forQuotations(&owner);
    EXPECT_TRUE(Button(forQuotations, u"cb_NoLKZ"_s).isChecked());
    EXPECT_FALSE(Button(forQuotations, u"cb_NoLKZ"_s).isEnabled());
    Button(forQuotations, u"All"_s).click();
    Find<DataGrid>(forQuotations, u"Grid1"_s).SelectRow(0);
    ScriptedUser user;
    user.Expect(u"Angebotssystem"_s);
    Button(forQuotations, u"btnOk"_s).click();
    EXPECT_EQ(config.ReadString(u"QUOTATION\\CurrencyConfig\\SelectedCurrency\\Wkz"_s), u"USD"_s);
}
