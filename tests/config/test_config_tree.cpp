#include "base/exceptions.h"
#include "config/config_tree.h"

namespace
{
// The text of key A after reading the document; the errors when it is damaged.
QString ReadA(const QByteArray &document)
{
    TCVKConnector tree;
    QStringList errors;
    return tree.LoadFromData(document, errors, u"a.cvk"_s) ? tree.ReadText(u"A"_s) : errors.join(u'|');
}
} // namespace

TEST(ConfigTree, WritesTheFormatOfTheFiles)
{
    TCVKConnector tree;
    tree.WriteAttribute({}, u"Version"_s, u"1.1"_s);
    const QByteArray start = "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\r\n<CORVANE Version=\"1.1\">";
    EXPECT_EQ(tree.ToByteArray(), start + "</CORVANE>");

    tree.WriteText(u"A\\Größe"_s, u"s<\"Maß\" & 'x'>\r\n2\t"_s);
    tree.WriteAttribute(u"A"_s, u"b"_s, u"&quot;\n"_s);
    tree.WriteText(u"C"_s, u"l"_s);
    EXPECT_EQ(tree.ToByteArray(),
              start + "\r\n<A b=\"&amp;quot;&#x0A;\">\r\n<Größe>s&lt;&quot;Maß&quot; &amp; &apos;x&apos;"
                      "&gt;&#x0D;&#x0A;2\t</Größe>\r\n</A>\r\n<C>l</C>\r\n</CORVANE>");

    TCVKConnector copy;
    QStringList errors;
    ASSERT_TRUE(copy.LoadFromData(tree.ToByteArray(), errors, {}));
    EXPECT_EQ(copy.ReadText(u"A\\Größe"_s), u"s<\"Maß\" & 'x'>\r\n2\t"_s);
    EXPECT_EQ(copy.ReadAttribute(u"A"_s, u"b"_s), u"&quot;\n"_s);
    EXPECT_EQ(copy.ToByteArray(), tree.ToByteArray());
}

// What is written must be at once what another program reads.
TEST(ConfigTree, KeepsTextAsItReadsBack)
{
    const struct {
        QString written;
        QString read;
    } cases[] = {
        {u"sa\nb"_s, u"sa\r\nb"_s},        {u"sa\r\nb"_s, u"sa\r\nb"_s},     {u"sa\rb"_s, u"sa\rb"_s},
        {u"sa\tb"_s, u"sa\tb"_s},          {u"sa\tb\x01"_s, u"sa b "_s},     {u"s 😀\xFFFF"_s, u"s 😀¿"_s},
        {u"s"_s + QChar(0xD83D), u"s¿"_s}, {u"s&\uFEFFa"_s, u"s&\uFEFFa"_s},
    };
    for (const auto &test : cases) {
        TCVKConnector tree;
        EXPECT_TRUE(tree.WriteText(u"A"_s, test.written));
        EXPECT_FALSE(tree.WriteText(u"A"_s, test.written));
        EXPECT_EQ(tree.ReadText(u"A"_s), test.read);
        EXPECT_EQ(ReadA(tree.ToByteArray()), test.read);
    }
}

TEST(ConfigTree, ReadsFilesOfOtherOrigin)
{
    const struct {
        QByteArray document;
        QString text;
    } cases[] = {
        {"\xEF\xBB\xBF<?xml version='1.0'?><R><A>sä</A></R>", u"sä"_s},
        {"<R>\n<!-- <A>s0</A> -->\n<A x='1'\n y=\"&#50;\" >s1</A ><A>s2</A>\n</R>\n", u"s1"_s},
        {"<R><A>\n  s1\n  <B/>\n</A></R>", u"  s1\r\n  "_s},
        {"<R><A>s&#x41;&#66;&foo;&gt;</A></R>", u"sAB>"_s},
        {"<!DOCTYPE R SYSTEM \"a>b.dtd\" [<!-- ' ]> --><!ENTITY own \"]>\">]>\n<R><A>s1&own;2</A></R>", u"s12"_s},
        {"<R><A>s<![CDATA[<b>&amp;]]]]>&lt;</A></R>", u"s<b>&amp;]]<"_s},
        {"<R><A>s\xED\xA0\xBD\xED\xB8\x80</A></R>", u"s😀"_s}, // as older files hold it
        {"<?xml version=\"1.0\" encoding=\"ISO-8859-1\"?><R><A>s\xE4</A></R>", u"sä"_s},
    };
    for (const auto &test : cases)
        EXPECT_EQ(ReadA(test.document), test.text) << test.document.constData();
}

TEST(ConfigTree, RefusesDamagedFilesAndKeepsTheOldState)
{
    const struct {
        QByteArray document;
        QString place;
    } cases[] = {
        {"", u"Zeile 1, Spalte 1:"_s},
        {"<R>\r\n<A>s1</A>\r\n<B>sä", u"Zeile 3, Spalte 6:"_s}, // cut off
        {"<R>\n<A>s1</B></R>", u"Zeile 2, Spalte 8:"_s},
        {"<R><A>a & b;</A></R>", u"Zeile 1, Spalte 9:"_s},
        {QByteArray("<R><A>a\0b</A></R>", 17), u"Zeile 1, Spalte 8:"_s},
        {"<R><A>&#1;</A></R>", u"Zeile 1, Spalte 7:"_s}, // it could not be written again
        {"<R><A>\xE4</A></R>", u"Zeile 1, Spalte 7:"_s},
        {"<R><A 1=\"2\"/></R>", u"Zeile 1, Spalte 7:"_s},
        {"<R></R><R/>", u"Zeile 1, Spalte 8:"_s},
        {"<!DOCTYPE R [<!ENTITY a '>'>\n<R/>", u"Zeile 1, Spalte 1:"_s},
        {"<R><A><![CDATA[s1</A></R>", u"Zeile 1, Spalte 7:"_s},
        {QByteArray("<A>").repeated(100000), u"zu tief verschachtelt"_s},
    };
    for (const auto &test : cases) {
        TCVKConnector tree;
        tree.WriteText(u"A"_s, u"sold"_s);
        QStringList errors;
        EXPECT_FALSE(tree.LoadFromData(test.document, errors, u"a.cvk"_s));
        ASSERT_EQ(errors.size(), 1);
        EXPECT_TRUE(errors[0].startsWith(u"a.cvk"_s) && errors[0].contains(test.place)) << errors[0].toStdString();
        EXPECT_EQ(tree.ReadText(u"A"_s), u"sold"_s);
    }
}

TEST(ConfigTree, RefusesKeysThatAreNoElementNames)
{
    TCVKConnector tree;
    const QByteArray before = tree.ToByteArray();
    for (const QString &key : {u"A\\Ebene 1"_s, u"A\\\\B"_s, u"\\A"_s, u"A\\1"_s, u"A\\<"_s, u"A\\b&c\\D"_s}) {
        EXPECT_THROW(tree.WriteText(key, u"s"_s), CVException) << key.toStdString();
        EXPECT_FALSE(tree.NodeExists(key));
    }
    EXPECT_THROW(tree.WriteAttribute(u"A"_s, u"a b"_s, {}), CVException);
    EXPECT_EQ(tree.ToByteArray(), before);
}

TEST(ConfigTree, FindsTheFirstOfEqualNamesAmongMany)
{
    TCVKConnector tree;
    bool created = false;
    TCVKNodeElement &list = tree.FindOrCreateNode(u"List"_s, created);
    for (int i = 0; i < 100; ++i)
        list.AddChildNamed(u"K%1"_s.arg(i)).SetText(QString::number(i));
    list.AddChildNamed(u"K7"_s).SetText(u"second"_s);
    EXPECT_EQ(tree.ReadText(u"List\\K7"_s), u"7"_s);
    EXPECT_EQ(tree.ReadText(u"List\\K99"_s), u"99"_s);
    tree.DeleteNode(u"List\\K7"_s);
    EXPECT_EQ(tree.ReadText(u"List\\K7"_s), u"second"_s);
    tree.DeleteNode(u"List\\K7"_s);
    EXPECT_FALSE(tree.NodeExists(u"List\\K7"_s));
    list.AddChildNamed(u"K7"_s).SetText(u"third"_s);
    EXPECT_EQ(tree.ReadText(u"List\\K7"_s), u"third"_s);
    EXPECT_EQ(tree.GetChildNames(u"List"_s).size(), 100);

    tree.WriteAttribute(u"List"_s, u"Valid"_s, u"true"_s);
    EXPECT_TRUE(tree.HasAttributeOnPath(u"List\\Missing\\Key"_s, u"Valid"_s, u"true"_s));
    EXPECT_FALSE(tree.HasAttributeOnPath(u"Other"_s, u"Valid"_s, u"true"_s));
}
