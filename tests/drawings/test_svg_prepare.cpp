/*
 * Feeds small drawings from a temporary folder to PrepareSvgFile and checks the copy it makes:
 * scripts are gone, linked pictures are embedded, and entities and encodings are resolved to
 * UTF-8. Prepare() serves the tests that only need markup inside an SVG root; it reads the copy
 * back and deletes it. Messages pile up in the fixture's errors list from call to call, so a test
 * that counts them depends on the order of its calls.
 */
#include "drawings/svg_prepare.h"
#include "drawings/svg_scene.h"

#include "base/compression.h"
#include "base/file_system.h"
#include "support/java_test.h"
#include "support/picture_file.h"
#include "support/stored_temp_dir.h"

namespace
{
class SvgPreparation : public JavaTest
{
protected:
    QByteArray Prepare(const QByteArray &content)
    {
        const QString source = dir.Write(u"drawing.svg"_s, "<svg xmlns=\"http://www.w3.org/2000/svg\" "
                                                           "xmlns:xlink=\"http://www.w3.org/1999/xlink\">" +
                                                               content + "</svg>");
        QString result = PrepareSvgFile(source, &errors, false);
        // The result is deleted below, so it has to be a file other than the source.
        EXPECT_NE(result, source);
        QByteArray copy;
        ReadFileToString(result, copy);
        DeleteFileAndClearName(result);
        return copy;
    }

    StoredTempDir dir;
    QStringList errors;
};
} // namespace

TEST_F(SvgPreparation, NothingActiveRemains)
{
    // Browsers drop the leading space and the line feed (&#10;) from an address, so the split word
    // would still run as a script. The set element would bring in such an address later, here in
    // mixed case.
    const QByteArray copy = Prepare("<script>evil()</script><g onclick=\"evil()\" onfocusin=\"evil()\" fill=\"red\">"
                                    "<a xlink:href=\" java&#10;script:evil()\"><text>a<tspan>b</tspan> c</text></a>"
                                    "<set attributeName=\"href\" to=\"JavaScript:evil()\"/></g>");
    // One search covers all five places, since each of them carries the same word.
    EXPECT_FALSE(copy.contains("evil")) << copy.constData();
    EXPECT_TRUE(copy.contains("fill=\"red\"")) << copy.constData();
    EXPECT_TRUE(copy.contains("<text>a<tspan>b</tspan> c</text>")) << copy.constData();
    EXPECT_TRUE(errors.isEmpty());
}

TEST_F(SvgPreparation, PicturesComeAlongAndOtherFilesDoNot)
{
    // The name on disk has a space where the link has %20, so the link must be decoded before the
    // file is looked up.
    dir.Write(u"parts/a pump.png"_s, PictureFile(4, 4));
    // It has the extension of a picture but not the content. The link has to stay a link, or the
    // text would end up in the copy.
    dir.Write(u"secret.png"_s, "user:password");
    const QByteArray copy = Prepare("<image width=\"10\" height=\"10\" xlink:href=\"parts/a%20pump.png\"/>"
                                    "<image xlink:href=\"secret.png\"/><image xlink:href=\"missing.png\"/>"
                                    "<image xlink:href=\"data:image/png;base64,AA==\"/>");
    // iVBOR is how a PNG file begins in base64. The line break before it is written as character
    // references, because an XML parser turns a plain one in an attribute into a space.
    EXPECT_TRUE(copy.contains("xlink:href=\"data:image/png;base64,&#13;&#10;iVBOR")) << copy.constData();
    for (const char *kept : {"\"secret.png\"", "\"missing.png\"", "\"data:image/png;base64,AA==\""})
        EXPECT_TRUE(copy.contains(kept)) << kept;
    EXPECT_EQ(SvgScene(copy).Render({0, 0, 10, 10}, {10, 10}).pixel(5, 5), QColor(Qt::darkGreen).rgb());

    // Another drawing brings its own pictures, and one that is damaged does no harm.
    dir.Write(u"parts/pump.svg"_s,
              "<svg xmlns=\"http://www.w3.org/2000/svg\" viewBox=\"0 0 9 9\"><script>evil()</script>"
              "<image width=\"9\" height=\"9\" href=\"a pump.png\"/><image href=\"pump.svg\"/></svg>");
    // The link "a pump.png" above is relative to the folder parts, where pump.svg lies. The
    // drawing also includes itself, which must not recurse without end.
    dir.Write(u"damaged.svg"_s, "user:password");
    const QByteArray outer =
        Prepare("<image width=\"10\" height=\"10\" href=\"parts/pump.svg\"/><image href=\"damaged.svg\"/>");
    EXPECT_TRUE(outer.contains("\"damaged.svg\"")) << outer.constData();
    // What has stayed behind is named: before, "secret.png" and "missing.png", here the drawing itself, too.
    ASSERT_EQ(errors.size(), 4) << qPrintable(errors.join(u'\n'));
    EXPECT_TRUE(errors[0].contains(u"drawing.svg: Grafik (secret.png)"_s)) << qPrintable(errors[0]);
    EXPECT_TRUE(errors[2].contains(u"(pump.svg)"_s)) << qPrintable(errors[2]);
    // The green has come through two levels: the PNG inside pump.svg, and that inside the outer
    // drawing.
    EXPECT_EQ(SvgScene(outer).Render({0, 0, 10, 10}, {10, 10}).pixel(5, 5), QColor(Qt::darkGreen).rgb());
}

TEST_F(SvgPreparation, OnlyAPackedDrawingWithoutChangesStaysAsItIs)
{
    const QByteArray plain = "<svg xmlns=\"http://www.w3.org/2000/svg\"><text>1</text></svg>";
    const QString source = dir.Write(u"drawing.svg"_s, plain);
    QString packed = PrepareSvgFile(source);
    QByteArray file;
    ReadFileToString(packed, file);
    EXPECT_TRUE(UnpackSvg(file).contains("<text>1</text>"));
    // A second pass hands back the same name, so there is just one file to delete below.
    EXPECT_EQ(PrepareSvgFile(packed), packed);
    DeleteFileAndClearName(packed);

    for (const QByteArray &damaged : {"GIF89a"_ba, "<svg><g></svg>"_ba}) {
        dir.Write(u"drawing.svg"_s, damaged);
        // Without this the second round would count the message of the first as well.
        errors.clear();
        EXPECT_EQ(PrepareSvgFile(source, &errors), QString());
        ASSERT_EQ(errors.size(), 1);
        EXPECT_TRUE(errors.first().endsWith(PathMap::ToNative(source)));
    }
    EXPECT_EQ(PrepareSvgFile(dir.Path(u"missing.svg"_s), &errors), QString());
}

TEST_F(SvgPreparation, EncodingsAndEntitiesAreReadAsBrowsersDo)
{
    // The namespace itself comes from an entity, so the root is an SVG element only if entities
    // are expanded in attributes, too.
    const auto document = [](const QString &encoding) {
        return u"<?xml version=\"1.0\" encoding=\"%1\"?>"
               "<!DOCTYPE svg [<!ENTITY ns \"http://www.w3.org/2000/svg\"><!ENTITY unit \"mm\">]>"
               "<svg xmlns=\"&ns;\"><text>\u00d8 5 &unit; &lt;</text></svg>"_s.arg(encoding);
    };
    const std::pair<QString, QByteArray> cases[] = {
        {u"UTF-8"_s, "\xEF\xBB\xBF" + document(u"UTF-8"_s).toUtf8()},
        {u"ISO-8859-1"_s, document(u"ISO-8859-1"_s).toLatin1()},
        {u"windows-1252"_s, document(u"windows-1252"_s).toLatin1()},
        {u"UTF-16"_s, QStringEncoder(QStringEncoder::Utf16LE, QStringEncoder::Flag::WriteBom)(document(u"UTF-16"_s))},
    };
    for (const auto &[encoding, file] : cases) {
        QString result = PrepareSvgFile(dir.Write(u"drawing.svg"_s, file), &errors, false);
        ASSERT_FALSE(result.isEmpty()) << qPrintable(encoding);
        QByteArray copy;
        ReadFileToString(result, copy);
        // The unit is replaced by its text, but &lt; has to stay escaped, or it would open a tag.
        EXPECT_TRUE(copy.contains("<text>\u00d8 5 mm &lt;</text>")) << qPrintable(encoding) << copy.constData();
        EXPECT_NO_THROW(SvgScene{copy});
        DeleteFileAndClearName(result);
    }
}
