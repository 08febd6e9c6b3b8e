/*
 * Converts plain text to HTML and back, wraps snippets in formatting and picks pictures out of
 * them, and compares the results with literals. Text that does not both begin with the opening
 * html tag and end with the closing one must leave the formatters unchanged.
 */
#include "base/html_snippets.h"

#include <gtest/gtest.h>

TEST(HtmlSnippets, EncodesWhatBreaksHtmlAndDecodesItAgain)
{
    // The last row is one character beyond 16 bits: its two surrogates must give the single number
    // 128295.
    const std::pair<QString, QString> cases[] = {
        {u"plain.text"_s, u"plain.text"_s}, {u"a<b ä"_s, u"a&#60;b&#160;&#228;"_s}, {u"\"&>"_s, u"&#34;&#38;&#62;"_s},
        {u"x\r\ny"_s, u"x<br>y"_s},         {u"&#60;"_s, u"&#38;#60;"_s},           {u"\U0001F527"_s, u"&#128295;"_s},
    };
    for (const auto &[text, html] : cases) {
        EXPECT_EQ(HtmlEncodeText(text, true, true), html);
        EXPECT_EQ(HtmlToText(TextToHtml(text)), text);
    }
    EXPECT_EQ(HtmlEncodeText(u"x y\r\n"_s, false, true), u"x y"_s);
    // Without line break tags a CR LF pair becomes a hard space, or nothing if the second argument
    // is false; a lone LF or CR vanishes.
    EXPECT_EQ(HtmlEncodeText(u"x\r\ny\nz\r"_s, true, false), u"x&#160;yz"_s);
    EXPECT_EQ(HtmlEncodeText(u"x\r\ny"_s, false, false), u"xy"_s);
}

TEST(HtmlSnippets, ReadsDamagedHtmlAsFarAsItGoes)
{
    // A number that cannot be read ends the decoding, so the 66 behind it stays encoded. Two
    // numbers that form a surrogate pair join into one character.
    const std::pair<QString, QString> cases[] = {
        {u"<html>1&#60;2<br>3</html>"_s, u"1<2\r\n3"_s},
        {u"<b>5</b> < 6"_s, u"5 < 6"_s},
        {u"&#x41;&#$42;&#67;&amp;"_s, u"ABC&amp;"_s},
        {u"&#65;&#no;&#66;"_s, u"A&#no;&#66;"_s},
        {u"&#65;&#66"_s, u"A&#66"_s},
        {u"&#55357;&#56615;"_s, u"\U0001F527"_s},
        {u"&#4294967295;"_s, u"&#4294967295;"_s},
    };
    for (const auto &[html, text] : cases)
        EXPECT_EQ(HtmlToText(html), text);
}

TEST(HtmlSnippets, FormatsSnippetsOnly)
{
    EXPECT_EQ(AlignHtmlSnippet(u"<html>5</html>"_s, 4), u"<html><p align=\"right\">5</p></html>"_s);
    EXPECT_EQ(ColorHtmlSnippet(u"<html>5</html>"_s, Qt::red), u"<html><font color=\"#ff0000\">5</font></html>"_s);
    for (const QString &text : {u"5"_s, u"<html>5"_s, u" <html>5</html>"_s}) {
        EXPECT_EQ(AlignHtmlSnippet(text, 3), text);
        EXPECT_EQ(ColorHtmlSnippet(text, Qt::red), text);
        EXPECT_EQ(HtmlSnippetToText(text, true), text);
        EXPECT_EQ(StripHtmlEnvelope(text), text);
    }
}

TEST(HtmlSnippets, FindsPictures)
{
    const QString pictures = ImageHtmlSnippet(u"a.png"_s) + TextToHtml(u"b"_s) + ImageHtmlSnippet(u"c.png"_s);
    EXPECT_EQ(GetImgSrc(pictures), u"a.png"_s);
    EXPECT_EQ(GetAllImgSrcs(pictures), u"a.png;c.png"_s);
    EXPECT_EQ(GetImgSrc(u"<html><img src=\"a.png</html>"_s), u""_s);

    const QString boolean = ImageHtmlSnippet(u"TEILE,AKTIV,BOOL_Ja"_s) + TextToHtml(u"x\r\ny"_s);
    EXPECT_EQ(HtmlSnippetToText(boolean, true), u"Jax y"_s);

    // An underscore introduces a UTF-8 byte in hexadecimal, so a real one is doubled. The colon of
    // the drive stays, the other becomes _3A.
    EXPECT_EQ(EncodeFileNameForHtml(u"C:\\a_b c.png"_s), "C:\\a__b_20c.png");
    EXPECT_EQ(EncodeFileNameForHtml(u"ä:/"_s), "_C3_A4_3A_2F");
}
