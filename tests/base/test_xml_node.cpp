/*
 * Writes trees of nodes as XML, reads them back and compares, then feeds the reader documents it
 * must refuse and the writer content that XML cannot hold. The round trip runs with three sets of
 * write options, and writing the copy again must give the same bytes.
 */
#include "base/xml_node.h"

TEST(XmlNode, ReadsBackWhatItWrote)
{
    XmlNode root(u"Größe"_s);
    root.SetAttribute(u"z"_s, u"<\"&'>\r\n\t "_s);
    root.SetAttribute(u"a"_s, u"1"_s);
    root.SetAttribute(u"z"_s, root.Attribute(u"z"_s) + u"😀"_s);
    root.AddChild(u"Text"_s, u"  a\r\nb\rc]]>&amp;\n "_s);
    root.AddChild(u"Blank"_s, u"  "_s);
    XmlNode &mixed = root.AddChild(u"Mixed"_s, u"own"_s);
    mixed.AddChild(u"B"_s).AddChild(u"C"_s);
    root.AddChild(u"Text"_s);

    for (const XmlNode::WriteOptions &options :
         {XmlNode::WriteOptions{}, XmlNode::WriteOptions{.encoding = "UTF-16", .indent = 2},
          XmlNode::WriteOptions{.declaration = false, .lineBreaks = false}}) {
        const QByteArray document = root.ToByteArray(options);
        const auto copy = XmlNode::Read(document);
        EXPECT_EQ(copy->name, root.name);
        EXPECT_EQ(copy->attributes, root.attributes);
        // Line breaks and indents put between the children must not come back as text of the root,
        // while the two blanks in Blank must stay.
        EXPECT_EQ(copy->text, QString());
        ASSERT_EQ(copy->children.size(), 4u);
        EXPECT_EQ(copy->ChildText(u"Text"_s), root.ChildText(u"Text"_s));
        EXPECT_EQ(copy->ChildText(u"Blank"_s), u"  "_s);
        EXPECT_EQ(copy->ChildText(u"Mixed"_s), u"own"_s);
        EXPECT_EQ(copy->ToByteArray(options), document);
        EXPECT_EQ(copy->Clone()->ToByteArray(options), document);
    }
    // Mixed has text of its own, so breaks put inside it would become part of that text.
    EXPECT_TRUE(root.ToByteArray({}).contains("\n<Mixed>own<B><C/></B></Mixed>\n"));
}

TEST(XmlNode, RefusesDamagedDocumentsAndWhatXmlCannotHold)
{
    // The last one nests 100000 deep and must end in an exception, not in an exhausted stack.
    for (const QByteArray &document :
         {"<a>\n<b></a>"_ba, "<a>"_ba, ""_ba, "<a/><b/>"_ba, "<a>&x;</a>"_ba, QByteArray("<a>").repeated(100000)}) {
        EXPECT_THROW(XmlNode::Read(document), CVException) << document.left(20).constData();
    }
    try {
        XmlNode::Read("<a>\n<b></a>"_ba);
    } catch (const CVException &e) {
        EXPECT_TRUE(e.Message().contains(u'2')) << e.Message().toStdString(); // the line
    }
    EXPECT_THROW(XmlNode(u"a b"_s).ToByteArray({}), CVException);
    EXPECT_THROW(XmlNode(u"a"_s, u"\x01"_s).ToByteArray({}), CVException);
    EXPECT_THROW(XmlNode(u"a"_s, QString(QChar(0xD800))).ToByteArray({}), CVException);

    for (const QString &name : {u"a"_s, u"_1"_s, u"ä-b.c"_s, u"x:y"_s, u"名"_s})
        EXPECT_TRUE(IsXmlName(name)) << name.toStdString();
    for (const QString &name : {QString(), u"1"_s, u"-a"_s, u"a b"_s, u"a&"_s, u"a×"_s, QString(QChar(0xD800))})
        EXPECT_FALSE(IsXmlName(name)) << name.toStdString();
}
