/*
 * Checks that the fallback language, kept both as a setting and as a criterion of the stored
 * filter, is right whether it is changed by a call, by its dialog or on the page of the start
 * dialog. After that come the ways in which fields of a product set criteria and in which that
 * assignment is edited. The filter of the fixture is loaded once and doesn't follow later changes
 * of the configuration, so FilterLanguage loads a new one at each call.
 */
#include "serialstart/fallback_language.h"
#include "serialstart/product_filter.h"

#include "support/modal_window.h"
#include "support/scripted_user.h"

#include "support/sample_forms.h"
#include "ui/value_edits.h"

namespace
{
class StartSettings : public SampleForms
{
protected:
    StartSettings()
    {
        filter.LoadFromConfig(config, nullptr);
        config.WriteString(u"USER\\Update\\Download\\Http\\URL"_s, u"https://localhost/updates"_s);
    }

    // An inactive criterion gives an empty list, just like an active one without values. The
    // criterion has to exist, since the result of the search is used unchecked.
    QStringList FilterLanguage()
    {
        TVakFilter stored;
        stored.LoadFromConfig(config, nullptr);
        const TVakFilterTyp *criterion = stored.FindByName(u"Rueckfallsprache"_s);
        return criterion->FilterAktiv ? criterion->FilterValue : QStringList();
    }

    TVakFilter filter;
    ScriptedUser user;
};
const QString languageKey = u"USER\\Plugin\\BrannokStart\\SetFallbackLanguage"_s;
} // namespace

TEST_F(StartSettings, FallbackLanguageIsKeptInSettingAndFilter)
{
    EXPECT_EQ(GetBrannokFallbackLanguage(config), u"EN"_s);
    SetBrannokFallbackLanguage(config, u"EN"_s, nullptr); // the same: no hint, but the filter gets it
    EXPECT_EQ(FilterLanguage(), QStringList(u"EN"_s));
    // The expected hint is scripted before the call that shows it, as the call waits for the
    // answer.
    user.Expect(u"nach Aktualisierungen zu suchen"_s);
    SetBrannokFallbackLanguage(config, u"DE"_s, nullptr);
    EXPECT_EQ(FilterLanguage(), QStringList(u"DE"_s));
    EXPECT_EQ(config.ReadString(languageKey), u"DE"_s);

    user.Expect(u"nach Aktualisierungen zu suchen"_s);
    SetBrannokFallbackLanguage(config, u"EN"_s, &filter); // whoever gave the filter saves it
    EXPECT_EQ(filter.FindByName(u"Rueckfallsprache"_s)->FilterValue, QStringList(u"EN"_s));
    // The change went to the given filter, so the stored one still says DE. That difference is
    // what the next step needs: an author gets DE from the stored filter although EN was set last.
    EXPECT_EQ(FilterLanguage(), QStringList(u"DE"_s));

    // Authors go by the filter.
    config.SetPelmarIstRunning(true);
    EXPECT_EQ(GetBrannokFallbackLanguage(config), u"DE"_s);
    // This key names the criterion to go by. "gone" matches none, so reading falls back to the
    // setting, which is EN, and setting DE must still reach that key.
    config.WriteString(u"Plugin\\BrannokStart\\General\\FallbackLanguage"_s, u"gone"_s);
    EXPECT_EQ(GetBrannokFallbackLanguage(config), u"EN"_s);
    SetBrannokFallbackLanguage(config, u"DE"_s, nullptr);
    EXPECT_EQ(config.ReadString(languageKey), u"DE"_s);
}

TEST_F(StartSettings, FallbackLanguageOfTheDialogCountsAfterOK)
{
    // Returns a handler that holds its own copy of the button name, since it runs after this call
    // has ended. English must be checked at both openings; at the second one this shows that the
    // cancelled choice was not kept.
    const auto choose = [](const QString &button) {
        return [=](QDialog &form) {
            EXPECT_TRUE(form.findChild<QRadioButton *>(u"rgrEnglish"_s)->isChecked());
            form.findChild<QRadioButton *>(u"rgrGerman"_s)->click();
            form.findChild<QPushButton *>(button)->click();
        };
    };
    WhenModal(choose(u"btnAbbrechen"_s));
    ShowFallbackLanguageDialog(&owner);
    EXPECT_EQ(GetBrannokFallbackLanguage(config), u"EN"_s);
    user.Expect(u"nach Aktualisierungen zu suchen"_s);
    WhenModal(choose(u"btnOk"_s));
    ShowFallbackLanguageDialog(&owner);
    EXPECT_EQ(GetBrannokFallbackLanguage(config), u"DE"_s);

    // On the page of the start dialog it counts at once.
    TFormStartConfigurationDialog page(&owner);
    page.SetStartParameters({}, {});
    EXPECT_TRUE(page.GetMainPanel()->findChild<QRadioButton *>(u"rgrGerman"_s)->isChecked());
    user.Expect(u"nach Aktualisierungen zu suchen"_s);
    // The click alone changes the language here, with no OK to follow.
    page.GetMainPanel()->findChild<QRadioButton *>(u"rgrEnglish"_s)->click();
    EXPECT_EQ(FilterLanguage(), QStringList(u"EN"_s));
}

TEST_F(StartSettings, FieldsOfAProductSetCriteria)
{
    // The rows run in order on one filter. The third finds the values of the second and has to
    // clear them. "12;x;34" is split at the semicolon into 12, x and 34, and x is dropped because
    // it is no number. Without a separator "LW,BA" stays one value.
    const struct {
        QString name, value, separator;
        QStringList values;
        bool active;
    } cases[] = {
        {u"Anwendung"_s, u"LW,BA"_s, u","_s, {u"LW"_s, u"BA"_s}, true},
        {u"Anwendung"_s, u"LW,BA"_s, {}, {u"LW,BA"_s}, true},
        {u"Anwendung"_s, {}, u","_s, {}, true}, // still active, without values it hides nothing
        {u"Seriennummer"_s, u"12;x;34"_s, u";"_s, {u"12"_s, u"34"_s}, true},
        {u"Rueckfallsprache"_s, {}, {}, {}, false},
    };
    filter.FindByName(u"Rueckfallsprache"_s)->FilterAktiv = false;
    for (const auto &c : cases) {
        SetFilterValues(filter, c.name, c.value, c.separator);
        EXPECT_EQ(filter.FindByName(c.name)->FilterValue, c.values);
        EXPECT_EQ(filter.FindByName(c.name)->FilterAktiv, c.active);
    }
    // A name without a criterion has to be passed over quietly.
    SetFilterValues(filter, u"gone"_s, u"1"_s, {});
}

TEST_F(StartSettings, ConfigurationOfProductFiltersIsEdited)
{
    TFilterConfigurationList list;
    const QString key = u"Plugin\\BrannokStart\\ProductHierarchy\\Filter"_s;
    list.LoadFromConfig(config, key);
    list.Options = QStringList{u"U_PRODUCTS"_s};
    ASSERT_EQ(list.GetCount(), 1);
    EXPECT_EQ(list.GetItem(0).GetCellText(0, u"EN"_s), u"P_ANWENDUNG -> Application"_s);

    // The first OK is refused because the field is empty, and the form must stay open for the
    // correction. The second one closes it.
    WhenModal([this](QDialog &form) {
        EXPECT_EQ(form.findChild<QComboBox *>(u"cbxSeparator"_s)->currentText(), u","_s);
        auto *field = form.findChild<TextFieldEdit *>(u"EditDataBaseField"_s);
        auto *ok = form.findChild<QPushButton *>(u"btnOk"_s);
        field->SetValue({});
        user.Expect(u"Das Feld darf nicht leer sein"_s);
        ok->click();
        EXPECT_TRUE(form.isVisible());
        field->SetValue(u"P_SORT"_s);
        form.findChild<QComboBox *>(u"cbxSeparator"_s)->setCurrentIndex(0);
        // Numbers have texts in the database, enumerations are of another type.
        user.Enter(u"Rückfallsprache"_s);
        form.findChild<TextFieldEdit *>(u"EditFilter"_s)->findChild<QToolButton *>()->click();
        ok->click();
    });
    EXPECT_TRUE(list.EditItem(list.GetItem(0), owner));
    list.SaveToConfig(config, key);
    EXPECT_EQ(config.ReadString(key + "\\Elem0\\DatabaseField"_L1), u"P_SORT"_s);
    // The name is chosen as the user reads it, with ü, but stored in the spelling by which
    // FindByName finds the criterion.
    EXPECT_EQ(config.ReadString(key + "\\Elem0\\FilterName"_L1), u"Rueckfallsprache"_s);
    // The first entry of the separator box stands for none and is stored as an empty text.
    EXPECT_EQ(config.ReadString(key + "\\Elem0\\Separator"_L1), QString());
}
