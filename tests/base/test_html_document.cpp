/*
 * Turns HTML and XML pages into plain text and into lists of the files that they need, and
 * compares both with fixed results. TextOf covers HTML. ShowXml adds a style sheet instruction to
 * the XML and hands over a loader, so the sheet comes from memory and the address asked for is
 * checked on the way. Template wraps a piece of output into a whole style sheet. Reading takes a
 * deadline and throws when it is passed, when the XML is broken or when the sheet tries to write a
 * file.
 */
#include "base/html_document.h"

#include "base/path_map.h"

#include <gtest/gtest.h>

namespace
{
const QDeadlineTimer noLimit(QDeadlineTimer::Forever);

QString TextOf(const QByteArray &page)
{
    return HtmlDocument::FromHtml(page, noLimit).text;
}

HtmlDocument ShowXml(const QByteArray &content, const QByteArray &styleSheet,
                     const QDeadlineTimer &limit = QDeadlineTimer(QDeadlineTimer::Forever))
{
    const auto load = [&](const QString &address) {
        EXPECT_EQ(address, u"C:\\docs\\style.xsl"_s);
        return styleSheet;
    };
    const QByteArray instruction = "<?xml-stylesheet type='text/xsl' href='style.xsl'?>";
    return HtmlDocument::FromXml("<?xml version='1.0'?>" + (styleSheet.isEmpty() ? "" : instruction) + content,
                                 u"C:\\docs\\a.xml"_s, load, limit);
}

QByteArray Template(const QByteArray &content, const QByteArray &output = "")
{
    // The prefix x is declared as an extension so that a sheet can try to write files with
    // x:document.
    return "<?xml version='1.0'?><xsl:stylesheet version='1.0' xmlns:xsl='http://www.w3.org/1999/XSL/Transform' "
           "xmlns:x='http://exslt.org/common' extension-element-prefixes='x'>" +
           output + "<xsl:template match='/'>" + content + "</xsl:template></xsl:stylesheet>";
}
} // namespace

TEST(HtmlDocument, HasTheTextThatPeopleSee)
{
    // The literals are split before the letter e because it would otherwise count as a further
    // digit of the hex escape. A page that names iso-8859-1 is read as windows-1252, as browsers
    // do, so \x84 and \x93 become quotation marks.
    const struct {
        QByteArray page;
        QString text;
    } cases[] = {
        {"<title>No</title><script>var no;</script><style>p{}</style><p>Oil&nbsp;7&#x20AC;</p>\n<p>a<b>b</b>c",
         u"Oil 7€\r\nabc"_s},
        {"<table><tr><td>1<td>2<tr><td>3</table>x<br>y", u"1 2\r\n3\r\nx\r\ny"_s},
        {"Gr\xC3\xB6\xC3\x9F"
         "e",
         u"Größe"_s},
        {"Gr\xF6\xDF"
         "e",
         u"Größe"_s},
        {"<meta charset=iso-8859-1>\x84"
         "Gr\xF6\xDF"
         "e\x93",
         u"„Größe“"_s},
        {"<meta http-equiv=content-type content='text/html; charset=windows-1251'>\xCC\xE0\xF1\xEB\xEE", u"Масло"_s},
        {QByteArray("\xFF\xFE<\0b\0>\0\xF6\0", 10), u"ö"_s},
        {"<meta charset=utf-8>\xC3\xB6 \xF6", u"ö \uFFFD"_s},
        {"", u""_s},
        {QByteArray("a\0b<", 4), u"a b<"_s},
    };
    for (const auto &[page, text] : cases)
        EXPECT_EQ(TextOf(page), text) << page.constData();
    // Deeper than any page of a sound program.
    EXPECT_EQ(TextOf(QByteArray("<b><div>").repeated(20000) + "deep"), u"deep"_s);
}

TEST(HtmlDocument, NamesWhatThePageIsMadeOf)
{
    const HtmlDocument page = HtmlDocument::FromHtml(
        "<base href='sub/'><link rel=stylesheet href=a.css><link rel=next href=no.htm><style>@import 'b.css';</style>"
        "<body background=c.png><a href=no.htm><img src='d&amp;e.png'></a><script src=f.js></script>"
        "<div style='background:url(\"g.png\")'></div><iframe src=h.htm></iframe>"
        "<object data=i.svg><param name=Movie value='j.swf?k=l.xml'><embed src=m.pdf></object>",
        noLimit);
    EXPECT_EQ(page.base, u"sub/"_s);
    // Links to other pages are left out. What style rules name comes after what the tags name, so
    // b.css stands behind f.js. The base is reported on its own and not joined to the names.
    EXPECT_EQ(page.files, (QStringList{u"a.css"_s, u"c.png"_s, u"d&e.png"_s, u"f.js"_s, u"b.css"_s, u"g.png"_s}));
    EXPECT_EQ(page.players, (QStringList{u"i.svg"_s, u"j.swf?k=l.xml"_s, u"m.pdf"_s}));
    EXPECT_EQ(page.frames, QStringList{u"h.htm"_s});
}

TEST(HtmlDocument, AddressesBecomePaths)
{
    const struct {
        QString page;
        QString address;
        QString expected;
    } cases[] = {
        {u"C:\\docs\\a b.htm"_s, u"img/b%20c.png?v=2#x"_s, u"C:\\docs\\img\\b c.png"_s},
        {u"C:\\docs\\100%.htm"_s, u".\\img\\..\\..\\b.png"_s, u"C:\\b.png"_s},
        {u"C:\\docs\\a.htm"_s, u"file:///C:/Docs/a%20b.htm"_s, u"C:\\Docs\\a b.htm"_s},
        {u"C:\\docs\\a.htm"_s, u"D:\\x\\b.png"_s, u"D:\\x\\b.png"_s},
        {u"C:\\docs\\a.htm"_s, u"%DCbersicht.gif"_s, u"C:\\docs\\Übersicht.gif"_s},
        {u"C:\\docs\\a.htm"_s, u"%C3%9Cbersicht.gif"_s, u"C:\\docs\\Übersicht.gif"_s},
        {u"C:\\docs\\a.htm"_s, u"file:////server/share/x.htm"_s, u"\\\\server\\share\\x.htm"_s},
        {u"\\\\server\\share\\a.htm"_s, u"img/x.png"_s, u"\\\\server\\share\\img\\x.png"_s},
        {u"C:\\docs\\a.htm"_s, u"file:///home/b.png"_s, PathMap::FromNative(u"/home/b.png"_s)},
        {u"http://127.0.0.1:3000/docs/a.htm"_s, u"img/b%20c.png?x"_s, u"http://127.0.0.1:3000/docs/img/b c.png"_s},
        {u"C:\\docs\\a.htm"_s, u"mailto:a@b.c"_s, u""_s},
        {u"C:\\docs\\a.htm"_s, u"data:image/png;base64,AAAA"_s, u""_s},
    };
    // Escapes are decoded in the address but not in the page's own path, so the folder of
    // "100%.htm" is found. %C3%9C is valid UTF-8 and %DC is not, so the latter is read as a
    // single-byte character, and both give Ü. Query and fragment are cut off, and addresses that
    // name no file give an empty text.
    for (const auto &[page, address, expected] : cases)
        EXPECT_EQ(ResolveAddress(page, address), expected) << qPrintable(address);
}

TEST(HtmlDocument, XmlIsShownThroughItsStyleSheet)
{
    const QByteArray document = "<doc><title>Oil</title><text><![CDATA[a < b]]></text></doc>";
    EXPECT_EQ(ShowXml(document, {}).text, u"Oil\r\na < b"_s);
    const QByteArray page = "<html><img src='a.png'/><p><xsl:value-of select='//title'/> ö</p></html>";
    // The sheet asks for latin1, yet the ö must arrive unharmed in the text.
    const HtmlDocument shown = ShowXml(document, Template(page, "<xsl:output method='html' encoding='latin1'/>"));
    EXPECT_EQ(shown.text, u"Oil ö"_s);
    EXPECT_EQ(shown.files, QStringList{u"a.png"_s});
    // With text output the "<b>" is content and must not be read as a tag.
    EXPECT_EQ(ShowXml(document, Template("a &lt;b>", "<xsl:output method='text'/>")).text, u"a <b>"_s);
}

TEST(HtmlDocument, XmlReadsAndWritesNothingElse)
{
    QTemporaryDir folder;
    const QByteArray file = QFile::encodeName(folder.filePath(u"secret"_s));
    QFile secret(folder.filePath(u"secret"_s));
    // Without the flush the word could still sit in the buffer of QFile, and a reader of the file
    // would find nothing to betray.
    ASSERT_TRUE(secret.open(QIODevice::WriteOnly) && secret.write("secret") && secret.flush());
    EXPECT_FALSE(
        ShowXml("<!DOCTYPE a [<!ENTITY b SYSTEM '" + file + "'>]><a>x&b;y</a>", {}).text.contains(u"secret"_s));
    // The named DTD is not loaded, but &nbsp; is understood all the same.
    EXPECT_EQ(ShowXml("<!DOCTYPE a SYSTEM 'a.dtd'><a>Oil&nbsp;filter</a>", {}).text, u"Oil filter"_s);
    EXPECT_THROW(ShowXml("<a/>", Template("<x:document href='" + file + ".new'><b/></x:document>")), CVException);
    EXPECT_FALSE(QFile::exists(secret.fileName() + u".new"_s));
}

TEST(HtmlDocument, TakesNoLongerThanItsTime)
{
    const QByteArray rows = "<r>" + QByteArray("<a/>").repeated(20000) + "</r>";
    const auto expectEnd = [](const std::function<void(const QDeadlineTimer &)> &read) {
        QElapsedTimer time;
        time.start();
        EXPECT_THROW(read(QDeadlineTimer(200)), CVException);
        // The bound is far above the 200 milliseconds to leave room for slow machines, yet low
        // enough to catch a limit that is checked only at the end.
        EXPECT_LT(time.elapsed(), 5000);
    };
    expectEnd([](auto &limit) {
        // No </i> has a matching start, so a plain search would go through all the open <b>
        // elements for each of them.
        HtmlDocument::FromHtml(QByteArray("<b>").repeated(500000) + QByteArray("</i>").repeated(500000), limit);
    });
    expectEnd([&](auto &limit) {
        // Two nested loops over 20000 elements make 400 million steps.
        ShowXml(rows,
                Template("<xsl:for-each select='//a'><xsl:for-each select='//a'><b/></xsl:for-each></xsl:for-each>"),
                limit);
    });
    expectEnd([&](auto &limit) {
        // Here the work lies within a single expression, so checking the time only between
        // template steps would not end it.
        ShowXml(rows, Template("<xsl:value-of select='count(//a[count(//a[count(//a)>3])>5])'/>"), limit);
    });
    EXPECT_THROW(ShowXml("<a>", {}), CVException);
    // The document is sound here, and the broken style sheet alone must cause the exception.
    EXPECT_THROW(ShowXml("<a/>", "<?xml version='1.0'?><b>"), CVException);
}
