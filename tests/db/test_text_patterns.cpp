/*
 * Checks regular expression matching, the filling of replacement templates, the extraction of one
 * group and the widening of search texts. A TCVRegExpr gets its pattern first and its input text
 * second, and answers from both. The plain flag numbers given to ApplySearchWildcards are the same
 * bits that GetSearchWildcardFlags puts together from a configuration file.
 */
#include "db/text_patterns.h"

#include "config/config_facade.h"
#include "support/stored_temp_dir.h"

#include <gtest/gtest.h>

TEST(TextPatterns, MatchesWholeTextsAndFillsTemplates)
{
    // With two groups in the pattern, $12 means group 1 followed by a 2, $3 is empty and an
    // escaped dollar stays, so each ab becomes [a2]$1. An invalid pattern matches nothing and
    // leaves the text as it was.
    const struct {
        QString expression;
        QString text;
        bool whole;
        QString replacement;
        QString result;
    } cases[] = {
        {u"^(\\d{3})(\\d{3})$"_s, u"123456"_s, true, u"$2-$1"_s, u"456-123"_s},
        {u"a|ab"_s, u"ab"_s, false, u"x"_s, u"xb"_s},
        {u"(a)(b)"_s, u"ab-ab"_s, false, u"[$12$3]\\$1"_s, u"[a2]$1-[a2]$1"_s},
        {u"AB"_s, u"ab"_s, false, u"x"_s, u"ab"_s},
        {u"(ab"_s, u"ab"_s, false, u"x"_s, u"ab"_s},
    };
    for (const auto &c : cases) {
        TCVRegExpr expression(c.expression);
        expression.SetInputText(c.text);
        EXPECT_EQ(expression.MatchesWhole(false), c.whole) << qPrintable(c.expression);
        EXPECT_EQ(expression.ReplaceMatches(c.replacement, true), c.result) << qPrintable(c.expression);
    }
    TCVRegExpr expression(u"AB"_s);
    expression.SetInputText(u"ab"_s);
    EXPECT_TRUE(expression.MatchesWhole(true));
    // The match without regard to case stays in force, so ab is replaced; with false the template
    // is taken literally.
    EXPECT_EQ(expression.ReplaceMatches(u"$1"_s, false), u"$1"_s);
}

TEST(TextPatterns, ExtractsAGroup)
{
    EXPECT_EQ(ExtractRegExprMatch(u"Nr\\. (\\d+)"_s, u"Teil Nr. 47"_s, 1, true), u"47"_s);
    EXPECT_EQ(ExtractRegExprMatch(u"(x"_s, u"x"_s, 0, true), u"Keine Übereinstimmung gefunden"_s);
    EXPECT_EQ(ExtractRegExprMatch(u"y"_s, u"x"_s, 0, false), QString());
}

TEST(TextPatterns, WidensSearchTexts)
{
    // Bit 1 widens the front, 2 the end, 4 leaves a text with a * alone, and 8 turns spaces into
    // *.
    const struct {
        quint8 flags;
        QString text;
        QString result;
    } cases[] = {
        {15, u"4711"_s, u"*4711*"_s}, {15, u"47*1"_s, u"47*1"_s}, {15, u"a b"_s, u"*a*b*"_s},
        {8, u"a b"_s, u"a*b"_s},      {3, u"a?"_s, u"*a?*"_s},
    };
    for (const auto &c : cases)
        EXPECT_EQ(ApplySearchWildcards(c.text, c.flags), c.result) << qPrintable(c.text);

    StoredTempDir folder;
    TVakConfigExe config;
    config.SetMainConfigFile(folder.Path(u"a.cvk"_s), true);
    EXPECT_EQ(GetSearchWildcardFlags(config), 0);
    config.WriteBool(u"DATABASE\\Suche\\WildcardSettings\\WildCardEnd"_s, true);
    config.WriteBool(u"DATABASE\\Suche\\WildcardSettings\\SpaceToWildCard"_s, true);
    EXPECT_EQ(GetSearchWildcardFlags(config), 10);
    // Once written, this setting outranks the two above: 6 or 15 comes out instead of 10.
    config.WriteBool(u"DATABASE\\Suche\\SucheSchnell"_s, true);
    EXPECT_EQ(GetSearchWildcardFlags(config), 6);
    config.WriteBool(u"DATABASE\\Suche\\SucheSchnell"_s, false);
    EXPECT_EQ(GetSearchWildcardFlags(config), 15);
}
