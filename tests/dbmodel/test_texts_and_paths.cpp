/*
 * Checks three small value types by their results alone: texts kept by language, the path of
 * modules that leads to a place in the catalogue, and option flags written as names. Texts are
 * looked up, merged and compared, with a counter on their change event. The path is written as
 * text and as three raw character lists and read back from both.
 */
#include "base/wide_text.h"
#include "db/model/multi_language_text.h"
#include "db/model/navigation_path.h"

namespace
{
TVakMultiSprache MakeText(std::initializer_list<std::pair<QString, QString>> texts)
{
    TVakMultiSprache text;
    for (const auto &[code, value] : texts)
        text.SetText(code, value);
    return text;
}
} // namespace

TEST(MultiLanguageText, FallsBackToOtherLanguages)
{
    // Codes are stored in capitals and keep the order in which they were set. EN exists but is
    // empty, so its fallback goes on to DE, although FR comes first in the list.
    const TVakMultiSprache text = MakeText({{u"fr"_s, u"vis"_s}, {u"DE"_s, u"Schraube"_s}, {u"EN"_s, u""_s}});
    EXPECT_EQ(text.GetLanguages(), QStringList({u"FR"_s, u"DE"_s, u"EN"_s}));
    EXPECT_EQ(text.GetText(u"Fr"_s), u"vis"_s);
    EXPECT_EQ(text.GetText(u"IT"_s), u""_s);
    EXPECT_EQ(text.GetTextWithFallback(u"EN"_s), u"Schraube"_s);
    EXPECT_EQ(text.GetTextWithFallback(u"IT"_s, {u"es"_s, u"fr"_s}), u"vis"_s);
}

TEST(MultiLanguageText, MergesAndCompares)
{
    const TVakMultiSprache a = MakeText({{u"DE"_s, u"a"_s}});
    // An empty entry counts for Equals but not for SameTexts.
    const TVakMultiSprache withEmpty = MakeText({{u"EN"_s, u""_s}, {u"DE"_s, u"a"_s}});
    EXPECT_FALSE(a.Equals(withEmpty));
    EXPECT_TRUE(a.SameTexts(withEmpty));
    EXPECT_FALSE(withEmpty.Equals(MakeText({{u"FR"_s, u""_s}, {u"DE"_s, u"a"_s}})));
    EXPECT_FALSE(a.SameTexts(MakeText({{u"DE"_s, u"a"_s}, {u"EN"_s, u"b"_s}})));

    int changes = 0;
    TVakMultiSprache text = MakeText({{u"DE"_s, u"alt"_s}, {u"FR"_s, u"vieux"_s}});
    // Set after the first texts, so filling them is not counted. The merge, the update and the
    // assignment then add one each, which makes 3, however many languages they touch.
    text.OnChange = [&changes](TVakMultiSprache &) { ++changes; };
    TVakMultiSprache source = MakeText({{u"DE"_s, u""_s}, {u"EN"_s, u"new"_s}});
    source.SetTextId(u"00007"_s);
    text.MergeNonEmptyTexts(source);
    EXPECT_EQ(text.GetTexts(), QStringList({u"alt"_s, u"vieux"_s, u"new"_s}));
    EXPECT_EQ(text.GetTextId(), u"00007"_s);
    text.UpdateExistingLanguages(MakeText({{u"DE"_s, u"neu"_s}, {u"IT"_s, u"nuovo"_s}}));
    EXPECT_EQ(text.GetTexts(), QStringList({u"neu"_s, u"vieux"_s, u"new"_s}));
    text = source; // the event stays
    EXPECT_TRUE(text.Equals(source));
    EXPECT_EQ(changes, 3);
    text.ClearTexts();
    EXPECT_TRUE(text.AllTextsEmpty());
    EXPECT_TRUE(text.HasLanguage(u"en"_s));
}

TEST(NavigationPath, TravelsAsTextAndAsLists)
{
    TNavigationPath path;
    path.AddModuleId({u"100"_s, u"A"_s}, u"00001"_s);
    path.InsertModuleId(0, {u"0"_s});
    EXPECT_EQ(path.GetAsText(), u"0\t\r\n100\tA"_s);

    TNavigationPath read;
    read.AddModuleId({u"old"_s});
    // Reading replaces the old entry. The blank line becomes an empty module, the last line break
    // adds none, and fields after the second are left out.
    StrToNavigationPath(u"0\r\n\r\n100\tA\t00001\tmore\r\n"_s, read);
    ASSERT_EQ(read.Count(), 3);
    EXPECT_EQ(read.GetModuleId(0), TModuleId{{u"0"_s}});
    EXPECT_EQ(read.GetModuleId(1), TModuleId());
    EXPECT_EQ(read.GetModuleId(2), path.GetModuleId(1));

    char16_t *modules, *versions, *numbers;
    // The three lists belong to the caller, who frees each with FreeWideChars. They carry the
    // number 00001 too, which the text form leaves out, so the path read back is equal.
    path.GetNullStringLists(modules, versions, numbers);
    read.SetFromNullStringLists(modules, versions, numbers);
    EXPECT_EQ(read, path);
    read.SetFromNullStringLists(modules, versions, nullptr);
    EXPECT_EQ(read.GetModuleId(1), (TModuleId{{u"100"_s, u"A"_s}}));
    for (char16_t *list : {modules, versions, numbers})
        FreeWideChars(list);
    TNavigationPath().GetNullStringLists(modules, versions, numbers);
    EXPECT_FALSE(modules || versions || numbers);
}

TEST(RelatedInfo, NamesItsOptions)
{
    // The names come in a fixed order, not in the one written here.
    EXPECT_EQ(RelatedInfoOptionsToText(reoFlyerVisible | reoDefVisible), u"reoDefVisible,reoFlyerVisible"_s);
    EXPECT_EQ(RelatedInfoOptionsToText({}), u""_s);
}
