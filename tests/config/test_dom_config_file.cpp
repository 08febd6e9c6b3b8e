#include "config/dom_config_file.h"

#include "support/stored_temp_dir.h"

struct DomConfigFile : testing::Test, StoredTempDir {
};

TEST_F(DomConfigFile, WritesByKeysAndKeepsTheDocument)
{
    TVakConfigXML file;
    file.LoadFromFile(Path(u"New\\a.xml"_s));
    file.WriteString(u"\\A/B"_s, u"ü<&"_s);
    file.WriteInteger(u"A\\C"_s, -3);
    file.WriteBool(u"A\\D"_s, false);
    file.WriteAttributeValue(u"A"_s, u"Name"_s, u"\"x\"\r\n\t\x01"_s);
    EXPECT_TRUE(Read(u"New/a.xml"_s).contains("\n<C>i-3</C>\n")) << Read(u"New/a.xml"_s).constData();

    TVakConfigXML copy;
    copy.LoadFromFile(Path(u"New\\a.xml"_s));
    ASSERT_TRUE(copy.Loaded());
    const XmlNode *node = copy.Document().Child(u"A"_s);
    ASSERT_TRUE(node);
    EXPECT_EQ(node->Attribute(u"Name"_s), u"\"x\"\r\n\t"_s);
    EXPECT_EQ(TVakConfigXML::GetNodeText(*node->Child(u"B"_s)), u"sü<&"_s);
    EXPECT_EQ(node->ChildText(u"C"_s) + node->ChildText(u"D"_s), u"i-3bFalse"_s);

    const QByteArray before = Read(u"New/a.xml"_s);
    for (const QString &key : {u"a b"_s, u"A\\b>"_s, u"<"_s, u"A\\1"_s, u"é"_s, u"a&b"_s})
        EXPECT_THROW(file.WriteString(key, {}), CVException) << key.toStdString();
    EXPECT_EQ(Read(u"New/a.xml"_s), before);
}

TEST_F(DomConfigFile, WrapsTheWholeFile)
{
    TVakConfigXML file;
    file.Compressed = true;
    file.KeyText = u"secret"_s;
    file.LoadFromFile(Path(u"a.xml"_s));
    file.BeginCache();
    file.WriteString(u"A"_s, u"1"_s);
    const QByteArray before = Read(u"a.xml"_s);
    EXPECT_FALSE(before.contains("<?xml"));
    file.EndCache();
    EXPECT_NE(Read(u"a.xml"_s), before);

    TVakConfigXML copy;
    copy.KeyText = u"secret"_s;
    copy.LoadFromFile(Path(u"a.xml"_s));
    EXPECT_EQ(copy.Document().ChildText(u"A"_s), u"s1"_s);

    // Without the key nothing is read, and nothing may be written over the file.
    const QByteArray content = Read(u"a.xml"_s);
    TVakConfigXML other;
    other.LoadFromFile(Path(u"a.xml"_s));
    EXPECT_FALSE(other.Loaded());
    EXPECT_THROW(other.SaveToFile(), CVException);
    EXPECT_THROW(other.WriteString(u"A"_s, {}), CVException);
    EXPECT_EQ(Read(u"a.xml"_s), content);

    Write(u"damaged.xml"_s, "<?xml version=\"1.0\"?><CORVANE><A></CORVANE>");
    other.ShowErrors = false;
    EXPECT_THROW(other.LoadFromFile(Path(u"damaged.xml"_s)), CVException);
    EXPECT_FALSE(other.Loaded());
}

TEST(XmlText, EscapesAndUnescapes)
{
    EXPECT_EQ(EscapeXmlText(u"<a>&'\"\t\r\n\x01\xFFFF😀"_s), u"&lt;a&gt;&amp;&apos;&quot;&#x09;&#x0D;&#x0A;¿😀"_s);
    for (const QString &text : {u"&lt;"_s, u"&amp;lt;"_s, u"a\t\r\n<b>\"'&"_s})
        EXPECT_EQ(UnescapeXmlText(EscapeXmlText(text)), text);
    EXPECT_EQ(UnescapeXmlText(u"&#xD;&#xA;&x"_s), u"\r\n&x"_s);
}
