/*
 * Checks the text functions group by group: formatting, case, encodings, hexadecimal digits,
 * searching, wildcards, URLs and copies into fixed buffers. Most tests compare calls or tables of
 * inputs with the results expected. The default locale and the ANSI code page outlast the test
 * that sets them, so the tests that change them set them again at the end. Positions found in a
 * text count from 1, and 0 means nothing found.
 */
#include "base/wide_text.h"

#include <gtest/gtest.h>

TEST(WideText, FormatsLikeTheStoredTextsExpect)
{
    const QLocale before;
    QLocale::setDefault(QLocale(QLocale::German, QLocale::Germany));
    // German separators make 3.14159 come out as 3,14 and 1234567.5 as 1.234.567,50. Precision
    // means digits at least for whole numbers (-7 with %.3d gives -007), characters at most for
    // text and all significant digits for %e. Rounding goes by the decimal form: 1.005 gives 1,01
    // although the stored double lies just below it.
    const struct {
        QString expected;
        QString format;
        // An index moves the place where plain specifiers go on: after %1:s and %0:s the next %s
        // takes argument 1, so a and b give "b a b". Each star in %*.*f uses up an argument of its
        // own, here width 6 and precision 2 before the value 3.14159.
        std::vector<FormatArg> args;
    } cases[] = {
        {u"Seite 3 von 10, 50 %"_s, u"Seite %d von %s, %d %%"_s, {3, u"10"_s, 50}},
        {u"00000042|-007|FFFFFFFF|4294967295"_s, u"%8.8d|%.3d|%x|%u"_s, {42, -7, -1, -1}},
        {u"FFFFFFFFFFFFFFFF|0000001F"_s, u"%x|%p"_s, {qint64(-1), 0x1F}},
        {u"    ab|ab    |ab|"_s, u"%6s|%-6s|%.2s|"_s, {"ab", "ab", "abc"}},
        {u"b a b"_s, u"%1:s %0:s %s"_s, {"a", "b"}},
        {u"  3,14| 2,50"_s, u"%*.*f|%5f"_s, {6, 2, 3.14159, 2.5}},
        {u"%s %d"_s, u"%s"_s, {u"%s %d"_s}}, // what is inserted is not read again
        {u"1.234.567,50|-1.234|0,00"_s, u"%n|%.0n|%f"_s, {1234567.5, -1234.0, -0.001}},
        {u"1,01|10,00|0,1|1"_s, u"%f|%f|%.1f|%.0f"_s, {1.005, 9.999, 0.05, 0.5}},
        {u"100000000000000000000,0"_s, u"%.1f"_s, {1e20}},
        {u"1,2345E+003|1E020|0,0001|1,5"_s, u"%.5e|%g|%g|%g"_s, {1234.5, 1e20, 0.0001, 1.5}},
    };
    for (const auto &test : cases)
        EXPECT_EQ(WideFormatText(test.format, test.args), test.expected) << test.format.toStdString();
    QLocale::setDefault(before);

    EXPECT_THROW(WideFormatText(u"%d"_s, {"text"}), EConvertError);
    EXPECT_THROW(WideFormatText(u"%s %s"_s, {"one"}), EConvertError);
    EXPECT_THROW(WideFormatText(u"%"_s, {1}), EConvertError);
    EXPECT_THROW(WideFormatText(u"%y"_s, {1}), EConvertError);
}

TEST(WideText, MapsCaseWithoutChangingLengths)
{
    // Full Unicode mapping would make SS of ß and FI of the ligature; mapping one unit to one
    // keeps positions and lengths valid.
    EXPECT_EQ(UpperCaseText(u"Maß für ﬁ, ÿ, я"_s), u"MAß FÜR ﬁ, Ÿ, Я"_s);
    EXPECT_EQ(LowerCaseText(u"ÄÖÜ İ X"_s).size(), 7);
    EXPECT_EQ(CompareTextNoCase(u"Größe", u"GRÖßE"), 0);
    EXPECT_EQ(CompareTextNoCase(u"ab", u"ABC"), -1);
    EXPECT_EQ(CompareTextNoCase(u"_", u"a"), 1); // by the upper-case forms
    EXPECT_EQ(CompareTextOrdinal(u"b", u"B"), 1);
    EXPECT_EQ(CompareTextOrdinal(QStringView(u"ab\0c", 4), QStringView(u"ab\0d", 4)), 0);
    EXPECT_EQ(CompareTextOrdinal(QStringView(u"ab\0c", 4), u"ab"), 0);
    EXPECT_TRUE(HasNoCasedLetters(u"12-漢"_s));
    EXPECT_FALSE(HasNoCasedLetters(u"1a"_s));
}

TEST(WideText, ReadsAndWritesUtf8)
{
    const QString emoji = u"a😀ä"_s;
    EXPECT_EQ(TextToUtf8(emoji), QByteArray("a\xF0\x9F\x98\x80\xC3\xA4"));
    // Damaged input gives an empty text as a whole, without replacement characters: a cut-off
    // sequence, the first half of a surrogate pair with no second, or F4 90 80 80, which would be
    // U+110000 and past the last code point. The second row holds the emoji as its two surrogates
    // D83D and DE00, three bytes each.
    const struct {
        QByteArray bytes;
        QString text;
    } cases[] = {
        {"a\xF0\x9F\x98\x80\xC3\xA4", emoji},
        {"a\xED\xA0\xBD\xED\xB8\x80\xC3\xA4", emoji}, // as older files store it
        {"\xEF\xBB\xBFx", u"\uFEFFx"_s},
        {"a\xC3", {}},
        {"a\xE4 b", {}},
        {"\xC0\xAF", {}}, // an overlong "/"
        {"\xED\xA0\xBD\xFF", {}},
        {"\xF4\x90\x80\x80", {}},
    };
    for (const auto &test : cases)
        EXPECT_EQ(Utf8ToText(test.bytes), test.text) << test.bytes.toHex(' ').toStdString();
}

TEST(WideText, ConvertsCodePages)
{
    // Byte 81 has no character in Windows-1252, so U+0081 passes through as it is, while U+0080
    // becomes a question mark because byte 80 belongs to the euro sign.
    EXPECT_EQ(TextToCp1252(u"€\x81\x80Ωä"_s), QByteArray("\x80\x81??\xE4"));
    EXPECT_EQ(Cp1252ToText("\x9F\x8D\xFF"), u"Ÿ\x8Dÿ"_s);
    EXPECT_EQ(AnsiToOemText("\xE4\xDF"), QByteArray("\x84\xE1"));
    EXPECT_EQ(OemToAnsiText("\x84\xE1"), QByteArray("\xE4\xDF"));

    SetAnsiCodePage("windows-1251");
    EXPECT_EQ(TextToAnsi(u"Жä"_s), QByteArray("\xC6?"));
    EXPECT_EQ(AnsiToText("\xC6"), u"Ж"_s);
    SetAnsiCodePage("windows-932");
    EXPECT_EQ(TextToAnsi(u"aä漢b"_s), QByteArray("a?\x8A\xBF"
                                                 "b"));
    EXPECT_EQ(AnsiToText("\x8A\xBF"), u"漢"_s);
    SetAnsiCodePage("UTF-8");
    EXPECT_EQ(AnsiToText(TextToAnsi(u"aä漢"_s)), u"aä漢"_s);
    EXPECT_THROW(SetAnsiCodePage("no-such-page"), CVException);
    SetAnsiCodePage("windows-1252");
    EXPECT_EQ(TextToAnsi(u"ä€"_s), QByteArray("\xE4\x80"));
}

TEST(WideText, ConvertsHexadecimalDigits)
{
    EXPECT_EQ(TextBytesToHex(u"AB€"_s), "414280");
    // A pair that is no number becomes a zero byte and an odd digit count gives nothing, whereas
    // HexToStream below drops a spare last digit and throws on a bad one.
    EXPECT_EQ(HexToBytes("41zz42"), QByteArray("A\0B", 3));
    EXPECT_EQ(HexToBytes("414"), "");
    // Values are taken as 32 bits with sign, so FFFFFFFE is -2. The value sets the limit and not
    // the digit count: 000000001 is 1, but 100000000 needs 33 bits and gives 0, as bad digits do.
    const std::pair<const char *, qint32> numbers[] = {{"ff", 255}, {"$10", 16}, {"FFFFFFFE", -2}, {"100000000", 0},
                                                       {"", 0},     {"DEL", 0},  {"000000001", 1}};
    for (const auto &[hex, value] : numbers)
        EXPECT_EQ(HexToInt(hex), value) << hex;

    TFastMemoryStream stream;
    HexToStream(u"48616C6C6f5"_s, stream);
    EXPECT_EQ(stream.Data(), "Hallo");
    EXPECT_EQ(StreamToHex(stream), "48616C6C6F");
    EXPECT_THROW(HexToStream(u"4x"_s, stream), EConvertError);

    // Search indexes on the disk hold these numbers.
    EXPECT_EQ(TextChecksum({}), 0u);
    EXPECT_EQ(TextChecksum(u"Motor"_s), 0xe2f148b6u);
}

TEST(WideText, FindsReplacesAndCuts)
{
    EXPECT_EQ(ReplaceTextFlags(u"aXbxc"_s, u"x"_s, u"--"_s, 3), u"a--b--c"_s);
    EXPECT_EQ(ReplaceTextFlags(u"aXbxcx"_s, u"x"_s, u"--"_s, 0), u"aXb--cx"_s);
    EXPECT_EQ(ReplaceAllText(u"aa"_s, u""_s, u"x"_s), u"aa"_s);
    // Removing goes on until none is left: the first pass makes xabb, the second xb.
    EXPECT_EQ(RemoveText(u"xaababbabb"_s, u"ab"_s), u"xb"_s);
    EXPECT_EQ(LastPos(u"ab"_s, u"abab"_s), 3);
    EXPECT_EQ(LastPos(u"aa"_s, u"aaa"_s), 2);
    EXPECT_EQ(LastPos(u""_s, u"aaa"_s), 0);
    EXPECT_EQ(CountOccurrences(u"aa"_s, u"aaaa"_s), 3);
    // Ā is U+0100, whose low byte is 0; cutting it to a byte would match the zero in the set.
    EXPECT_EQ(CountCharsInSet(u"a1Āb2"_s, QByteArray("12\0", 3)), 2);
    EXPECT_TRUE(TextStartsWith({}, u""_s));
    EXPECT_EQ(TextBeforeChar(u"ab"_s, u'.'), QString());
    EXPECT_EQ(TextAfterChar(u"ab"_s, u'.'), u"ab"_s);
    EXPECT_TRUE(SubTextAt(u"abc"_s, u"bc"_s, 2));
    EXPECT_FALSE(SubTextAt(u"abc"_s, u"cd"_s, 3));
    EXPECT_FALSE(SubTextAt(u"abc"_s, u"a"_s, 0));
    EXPECT_TRUE(IsSimpleMailAddress("a.b@c-d.de"));
    EXPECT_FALSE(IsSimpleMailAddress("a@b@c"));
    EXPECT_FALSE(IsSimpleMailAddress("a b@c"));
}

TEST(WideText, MatchesCharacterPatterns)
{
    // Two dots make a range, open where an end is missing; without them each character listed
    // counts by itself. An empty pattern fits nothing.
    const struct {
        QString pattern;
        QString matching;
        QString other;
    } cases[] = {{u""_s, u""_s, u"a"_s},
                 {u"a"_s, u"a"_s, u"b"_s},
                 {u"b..d"_s, u"bcd"_s, u"ae."_s},
                 {u"..b"_s,
                  u"\x01"
                  "b"_s,
                  u"c"_s},
                 {u"b.."_s, u"b\uFFFF"_s, u"a"_s},
                 {u"xyz"_s, u"xz"_s, u"w"_s}};
    for (const auto &test : cases) {
        for (QChar ch : test.matching)
            EXPECT_TRUE(CharMatchesPatterns(ch, {u""_s, test.pattern})) << test.pattern.toStdString();
        for (QChar ch : test.other)
            EXPECT_FALSE(CharMatchesPatterns(ch, {test.pattern})) << test.pattern.toStdString();
    }
    EXPECT_EQ(LastCharMatching(u"0..9"_s, u"a1b2c"_s), 4);
    EXPECT_EQ(LastCharMatching(u"0..9"_s, u"abc"_s), 0);
}

TEST(WideText, TrimsAndShortens)
{
    EXPECT_EQ(TrimText(u"\u3000\t a b\u00A0\n"_s), u"a b"_s);
    EXPECT_EQ(TrimLeftText(u"  a "_s), u"a "_s);
    EXPECT_EQ(TrimRightText(u"  a "_s), u"  a"_s);
    EXPECT_EQ(ShortenEnd(u"abc defg"_s, 4), u"abc..."_s);
    EXPECT_EQ(ShortenMiddle(u"abcdefgh"_s, 5), u"ab ...... gh"_s);
    EXPECT_EQ(CapitalizeWords(u"hALLO, schöne-wELT"_s), u"Hallo, Schöne-Welt"_s);
    QString word = u"\"('Pumpe')!?"_s;
    TrimWordPunctuation(word);
    EXPECT_EQ(word, u"Pumpe"_s);
    QStringList removed;
    EXPECT_EQ(KeepFileNameChars(u"a:b*cü:"_s, &removed), u"abc"_s);
    // Going from the back, each character is noted once: the colon at the end, ü, then the star;
    // the first colon is already listed.
    EXPECT_EQ(removed, QStringList({u":"_s, u"ü"_s, u"*"_s}));
    // Backslash-n alone becomes a line break; with two or three backslashes before the n, one is
    // dropped and the rest stays.
    EXPECT_EQ(UnescapeLineBreaks(u"\\na\\nb\\\\nc\\\\\\nd"_s), u"\r\na\r\nb\\nc\\\\nd"_s);
}

TEST(WideText, MatchesWildcards)
{
    const struct {
        QStringView text;
        QStringView mask;
        int caseMode;
        // When false, the mask only has to fit a beginning of the text, as Mot fits Motor.pdf.
        bool wholeText;
        bool matches;
    } cases[] = {
        {u"Motor.pdf", u"*.PDF", 1, true, true},
        {u"Motor.pdf", u"*.PDF", 0, true, false},
        {u"Motor.pdf", u"Mot", 0, false, true},
        {u"Motor.pdf", u"Mot", 0, true, false},
        {u"", u"*", 0, true, true},
        {u"a", u"", 0, true, false},
        {u"a", u"", 0, false, true},
        {u"", u"", 0, true, true},
        {u"abc", u"a?c", 0, true, true},
        {u"abcd", u"a?c", 0, true, false},
        {u"aXbXbc", u"a*b?", 0, true, true},
        {u"ab", u"a**?*", 0, true, true},
        {u"a", u"a*?", 0, true, false},
        {u"a*b", u"a*b", 0, true, true},
        {u"mississippi", u"m*iss*pi", 0, true, true},
        {u"xay", u"*a", 0, false, true},
    };
    for (const auto &test : cases) {
        EXPECT_EQ(MatchesWildcard(test.text, test.mask, test.caseMode, test.wholeText), test.matches)
            << test.text.toString().toStdString() << " " << test.mask.toString().toStdString();
    }
    // Would take years, or the whole stack, when every star were tried with every length.
    EXPECT_FALSE(MatchesWildcard(QString(100000, u'a'), u"*a*a*a*a*a*a*a*a*a*a*b", 1, true));
}

TEST(WideText, SplitsSearchWords)
{
    QStringList words = {u"old"_s};
    SplitSearchWords(u"Hallo,  pumpe\t漢字ab x漢"_s, words);
    // A Chinese character that starts a word stands alone; behind a letter, as in x漢, it stays
    // with the word. The old content of the list is gone.
    EXPECT_EQ(words, QStringList({u"HALLO,"_s, u"PUMPE"_s, u"漢"_s, u"字"_s, u"AB"_s, u"X漢"_s}));
}

TEST(WideText, EncodesUrls)
{
    EXPECT_EQ(UrlEncodeText(u"a b/ä~😀\\_-.:%"_s), "a%20b/%C3%A4%7E%F0%9F%98%80\\_-.:%25");
    EXPECT_EQ(UrlDecodeText(u"%C3%A4+b"_s, true), u"ä+b"_s);
    EXPECT_EQ(UrlDecodeText(u"%C3%A4"_s, false), u"Ã¤"_s);
    EXPECT_EQ(UrlDecodeText(u"a%2"_s, false), u"a"_s);
    EXPECT_EQ(UrlDecodeText(u"%E2%82%AC"_s, true), u"€"_s);
    EXPECT_THROW(UrlDecodeText(u"%zz"_s, false), EConvertError);
}

TEST(WideText, EndsHostBuffersInsideTheirLimit)
{
    char16_t buffer[5] = u"####";
    // The limit of 3 includes the closing zero, so two characters fit and the fourth place keeps
    // its mark.
    CopyTextToWideBuffer(u"abc"_s, buffer, 3);
    EXPECT_EQ(QStringView(buffer, 4), QStringView(u"ab\0#", 4));
    CopyTextToWideBuffer(u"x"_s, buffer, 0);
    EXPECT_EQ(buffer[0], u'a');
    char bytes[] = "####";
    EXPECT_EQ(CopyTextToAnsiBuffer(bytes, 3, "abc"), 2);
    EXPECT_EQ(QByteArray(bytes, 4), QByteArray("ab\0#", 4));
}
