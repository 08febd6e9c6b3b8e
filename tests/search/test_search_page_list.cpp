/*
 * Loads, edits and saves the list of search pages that a catalogue offers, and checks how it fits
 * together with the older on and off switches in the settings. Load reads the stored list afresh
 * and returns the page names in order, so Save followed by Load shows what really reached the
 * settings. The last test works through the edit dialog, which is modal, so its steps are handed
 * over before it opens.
 */
#include "search/forms/search_page_list.h"

#include "search/search_pages.h"

#include "config/program_settings.h"
#include "support/modal_window.h"
#include "support/scripted_user.h"
#include "support/stored_temp_dir.h"
#include "ui/language_edits.h"

namespace
{
struct SearchPageList : testing::Test {
    SearchPageList() { config.SetMainConfigFile(folder.Path(u"project.cvk"_s), true); }

    // With the catalogue's settings.
    QString Load()
    {
        list.LoadFromConfig(config, Settings::searchPagesKey);
        QStringList names;
        for (int i = 0; i < list.GetCount(); ++i)
            names << list.GetItem(i).PageId;
        return names.join(u' ');
    }
    void Save() { list.SaveToConfig(config, Settings::searchPagesKey); }

    StoredTempDir folder;
    TVakConfigExe config;
    TPageConfigurationList list;
};
} // namespace

TEST_F(SearchPageList, BeginsWithWhatTheCatalogueHasSwitchedOn)
{
    config.WriteStringList(Settings::viewerLanguages.key, {u"DE"_s, u"EN"_s});
    EXPECT_EQ(Load(), u"Catalog"_s);
    EXPECT_EQ(list.GetItem(0).Captions.GetLanguages(), (QStringList{u"DE"_s, u"EN"_s}));
    SwitchSearchPages(config, {u"Documentation"_s, u"Combined"_s});
    EXPECT_EQ(Load(), u"Catalog Documentation Combined"_s);
    // The list follows the start setting as long as none has been saved: Documentation moves in
    // front of Catalog.
    config.WriteBool(u"VIEWER\\VolltextSucheStart"_s, true);
    EXPECT_EQ(Load(), u"Documentation Catalog Combined"_s);

    list.Delete(0);
    Save();
    // The defaults are the opposite of what is expected, so a switch that was not written at all
    // would make the check fail.
    EXPECT_FALSE(config.ReadBool(u"VIEWER\\MitVolltextSuche"_s, true));
    EXPECT_TRUE(config.ReadBool(u"VIEWER\\MitKombiSuche"_s, false));
    EXPECT_EQ(Load(), u"Catalog Combined"_s);
    list.Clear();
    Save();
    EXPECT_EQ(Load(), QString()) << "none at all is a choice too";
}

TEST_F(SearchPageList, LosesPagesThatTheCatalogueIsTooOldFor)
{
    Load();
    // Both names are stored as they are. The unknown one is gone after the next Load, while
    // Substitution goes only when the catalogue's version is lowered, without another Save in
    // between.
    for (const QString &name : {u"Substitution"_s, u"from a later version"_s})
        static_cast<TPageConfigurationItem &>(list.AddItem()).PageId = name;
    Save();
    EXPECT_EQ(Load(), u"Catalog Substitution"_s);
    config.SetDataBaseVersion(5.0);
    EXPECT_EQ(Load(), u"Catalog"_s);
}

TEST_F(SearchPageList, TakesEachPageOnce)
{
    TVakForm owner;
    owner.SetConfig(&config);
    Load();
    ScriptedUser user;
    const auto add = [&](const QString &pageId, const QString &message = {}) {
        TConfigItem &item = list.AddItem();
        // EditItem doesn't return until the dialog closes, so these steps have to be arranged
        // before it is called.
        WhenModal([&](QDialog &dialog) {
            auto &page = Find<QComboBox>(dialog, u"cbxPageId"_s);
            auto &ok = Find<QPushButton>(dialog, u"btnOk"_s);
            // No page is chosen yet, so the first click on OK must bring the message and leave the
            // dialog open.
            user.Expect(u"darf nicht leer sein"_s);
            ok.click();
            if (!message.isEmpty())
                user.Expect(message);
            page.setCurrentIndex(page.findData(pageId));
            // Qt sends activated only for a choice made by the user, not for setCurrentIndex.
            // Without it the title would not be filled in from the page.
            Q_EMIT page.activated(page.currentIndex());
            EXPECT_FALSE(Find<TCVSprachEdit>(dialog, u"EditTitle"_s).GetValue().isEmpty());
            ok.click();
        });
        return list.EditItem(item, owner);
    };
    EXPECT_TRUE(add(u"EDocu"_s));
    EXPECT_FALSE(add(u"Catalog"_s, u"schon vorhanden"_s));
    // The list now holds Catalog, EDocu and the refused item at index 2, because EditItem returns
    // false without removing it.
    list.Delete(2); // as the editor does then

    // Later only the title can be changed.
    WhenModal([](QDialog &dialog) {
        EXPECT_FALSE(Find<QComboBox>(dialog, u"cbxPageId"_s).isEnabled());
        Find<TCVSprachEdit>(dialog, u"EditTitle"_s).SetValue(u"Pläne"_s);
        Find<QPushButton>(dialog, u"btnOk"_s).click();
    });
    EXPECT_TRUE(list.EditItem(list.GetItem(1), owner));
    Save();
    TPageConfigurationList copy;
    copy.Assign(list);
    // The copy has the edited title too, shown after the page's own name.
    EXPECT_EQ(copy.GetItem(1).GetCellText(0, u"DE"_s), u"Schaltplansuche -> Pläne"_s);
}
