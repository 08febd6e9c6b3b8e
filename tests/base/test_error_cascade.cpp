/*
 * Fills error lists, joins them and compares the texts that they give for a log line and for a
 * message box. ScriptedUser stands in for the person at the screen: the expected message is
 * announced first, and what was shown is read from it afterwards.
 */
#include "base/error_cascade.h"

#include "base/number_date_text.h"
#include "support/scripted_user.h"

#include <gtest/gtest.h>

TEST(ErrorCascade, FormatsItsEntries)
{
    TCVErrorCascade errors;
    // There are three fields but two values, and the field without a value gets no detail line.
    errors.AddFieldError(u"!!Fehler"_s, {u"K_VARI"_s, u"K_VER"_s, u"K_LFDNR"_s}, mlWarning, {u"1"_s, u"A"_s});
    errors.AddLines({u"a"_s, u"b"_s}, mlNormal);
    EXPECT_FALSE(errors.HasErrors());
    EXPECT_EQ(errors.GetError(0).Details, (QStringList{u" K_VARI : 1"_s, u" K_VER : A"_s}));

    TCVErrorCascade all;
    EXPECT_EQ(all.AddErrorText(u"first"_s, {u"detail"_s}), 0);
    all.AddCascade(errors);
    // A list can be added to itself: the 1 + 3 entries become 8, and the copying must not run on
    // into what it adds.
    all.AddCascade(all);
    EXPECT_TRUE(all.HasErrors());
    ASSERT_EQ(all.Count(), 8);

    // Half a day added to the date gives 12:00:00.
    const TCVError entry = {u"!!Fehler"_s, ToDateTime(QDate(2024, 2, 29)) + 0.5, {u"x"_s, u"y"_s}, mlError};
    EXPECT_EQ(entry.GetText(u"DE"_s), u"[Fehler] 2024-02-29 12:00:00 | Fehler x y "_s);
    TCVError plain = entry;
    plain.Severity = mlNormal;
    EXPECT_EQ(plain.GetText(u"DE"_s), u"2024-02-29 12:00:00 | Fehler x y "_s);
}

TEST(ErrorCascade, ShowsItsEntriesAsDetails)
{
    TCVErrorCascade errors;
    errors.AddErrorText(u"the cause"_s);
    ScriptedUser user;
    user.Expect(u"Der Import ist fehlgeschlagen\r\ndisk full"_s);
    const CVException failure(u"disk full"_s);
    errors.ShowCascade(u"Der Import ist fehlgeschlagen"_s, &failure, mtError);
    ASSERT_EQ(user.shown.size(), 2);
    EXPECT_TRUE(user.shown[1].startsWith(u"[Fehler] "_s)) << qPrintable(user.shown[1]);
}
