/*
 * Checks which search pages a catalogue offers and what the input history suggests. The page test
 * goes from the switches through the catalogue's version to a stored page list, each step building
 * on the settings of the one before. The history test fills one history, saves it and loads it
 * into a second one, which is then filled beyond its limit.
 */
#include "search/search_history.h"
#include "search/search_pages.h"

#include "support/stored_temp_dir.h"

namespace
{
class SearchSettings : public testing::Test
{
protected:
    SearchSettings() { config.SetMainConfigFile(folder.Path(u"project.cvk"_s), true); }

    StoredTempDir folder;
    TVakConfigExe config;
};
} // namespace

TEST_F(SearchSettings, PagesDependOnTheCatalogue)
{
    const auto pages = [this] {
        QStringList names;
        for (const TAvailSearchPageItem &page : AvailSearchPages) {
            if (IsSearchPageOn(config, page))
                names << page.Name;
        }
        return names.join(u' ');
    };
    EXPECT_EQ(pages(), u"Catalog"_s);
    SwitchSearchPages(config, {u"Combined"_s, u"EDocu"_s});
    // EDocu stays off although it was switched on with Combined, so a switch alone doesn't decide.
    EXPECT_EQ(pages(), u"Catalog Combined"_s);
    EXPECT_EQ(IndexOfSearchPage(config, u"Combined"_s, true), 3);
    config.SetDataBaseVersion(4.7);
    // With true, pages that the catalogue's version lacks are not counted: at 4.7 one page before
    // Combined drops out and its index falls from 3 to 2. With false it stays 3. A page that is
    // left out or unknown gives -1.
    EXPECT_EQ(IndexOfSearchPage(config, u"Combined"_s, true), 2);
    EXPECT_EQ(IndexOfSearchPage(config, u"Combined"_s, false), 3);
    EXPECT_EQ(IndexOfSearchPage(config, u"EDocu"_s, true), -1);
    EXPECT_EQ(IndexOfSearchPage(config, u"none"_s, false), -1);

    // Which the author has chosen counts more than the switches.
    EXPECT_TRUE(IsSearchPageOffered(config, u"Combined"_s));
    // A single stored entry is enough to make the switches irrelevant: Combined is lost although
    // it is on, and Documentation is offered although it was not among the pages switched on.
    config.WriteString(Settings::searchPagesKey + u"\\Elem0\\PageId"_s, u"Documentation"_s);
    EXPECT_FALSE(IsSearchPageOffered(config, u"Combined"_s));
    EXPECT_TRUE(IsSearchPageOffered(config, u"Documentation"_s));
}

TEST_F(SearchSettings, HistoryOffersTheNewestValues)
{
    const auto suggest = [](const TAutoCompletionHistory &history, const QString &typed) {
        return history.GetHistorySuggestions(skParts, u"MAT"_s, u"M_MATNR"_s, typed).join(u' ');
    };
    TAutoCompletionHistory history(u"USER\\Suche"_s);
    // The empty value and the repeated one test that neither shows up as an extra suggestion.
    for (const QString &value : {u"xAB1"_s, u"ab2"_s, u"cd"_s, u""_s, u"xAB1"_s})
        history.AddHistoryValue(skParts, u"MAT"_s, u"M_MATNR"_s, value);
    history.AddHistoryValue(skDocu, u"MAT"_s, u"M_MATNR"_s, u"ab3"_s);
    // The typed text may stand anywhere in the value, in upper or lower case. The value ab3 is
    // missing because it belongs to the other kind of search.
    EXPECT_EQ(suggest(history, u"ab"_s), u"ab2 xAB1"_s);
    EXPECT_EQ(suggest(history, {}), QString());

    history.SaveHistory(config); // not enabled
    EXPECT_FALSE(config.KeyExists(u"USER\\Suche"_s));
    config.WriteBool(u"DATABASE\\Suche\\AutoCompletion"_s, true);
    history.SaveHistory(config);
    EXPECT_EQ(config.ReadString(u"USER\\Suche\\AutoCompletion\\SearchParts\\Feld0\\Name"_s), u"MAT.M_MATNR"_s);
    TAutoCompletionHistory next(u"USER\\Suche"_s);
    next.LoadHistory(config);
    EXPECT_EQ(suggest(next, u"ab"_s), u"ab2 xAB1"_s);

    // Adds n0 to n100, which pushes out both older values with "ab" but still keeps n0. Of the
    // many matches for "n" only the seven newest are suggested, n100 down to n94.
    for (int i = 0; i < 101; ++i)
        next.AddHistoryValue(skParts, u"MAT"_s, u"M_MATNR"_s, u"n%1"_s.arg(i));
    EXPECT_EQ(suggest(next, u"ab"_s), QString());
    EXPECT_EQ(suggest(next, u"n"_s), u"n100 n99 n98 n97 n96 n95 n94"_s);
    EXPECT_EQ(suggest(next, u"n0"_s), u"n0"_s);
}
