/*
 * Checks two ways from an SVG file to a picture: RenderSvgFile returns it in memory and throws on
 * a damaged drawing, ConvertSvgFile writes it to disk and returns false. The drawings are written
 * to a temporary folder first.
 */
#include "drawings/svg_render.h"

#include "support/java_test.h"
#include "support/stored_temp_dir.h"

namespace
{
class SvgPictures : public JavaTest
{
protected:
    // The left half is red and the right half is left unpainted, so one pixel on each side shows
    // both scale and background.
    static QByteArray Drawing(const QByteArray &more = {})
    {
        return "<svg xmlns=\"http://www.w3.org/2000/svg\" viewBox=\"0 0 400 200\">"
               "<rect width=\"200\" height=\"200\" fill=\"red\"/>" +
               more + "</svg>";
    }
    StoredTempDir dir;
};
} // namespace

TEST_F(SvgPictures, FitIntoTheSizeWhateverTheDrawingsOwnSize)
{
    const QString small = dir.Write(u"small.svg"_s, Drawing());
    const QString large = dir.Write(u"large.svg"_s, Drawing("<desc>" + QByteArray(2'000'000, 'x') + "</desc>"));
    for (const QString &fileName : {small, large}) {
        const QImage picture = RenderSvgFile(fileName, {300, 100});
        // The smaller factor counts: 300/400 is 0.75 and 100/200 is 0.5, so 400 by 200 becomes 200
        // by 100. Red then ends at x = 100, between the two pixels read below.
        ASSERT_EQ(picture.size(), QSize(200, 100)) << qPrintable(fileName);
        EXPECT_EQ(picture.pixel(90, 50), 0xFFFF0000);
        EXPECT_EQ(picture.pixel(110, 50), 0xFFFFFFFF);
    }
    const ExpectedJavaErrors quiet;
    for (const QByteArray &damaged : {"<svg"_ba, "<svg>" + QByteArray(2'000'000, ' ')})
        EXPECT_THROW(RenderSvgFile(dir.Write(u"damaged.svg"_s, damaged), {100, 100}), CVException);
}

TEST_F(SvgPictures, AreWrittenByAProgramOfTheirOwnOrNotAtAll)
{
    const QString target = dir.Path(u"new folder\\picture"_s);
    const QString native = dir.Native(u"new folder/picture"_s);
    // The _ba literal knows its length, so the zero byte in the TIFF signature is compared, too.
    const std::pair<SvgPictureKind, QByteArray> cases[] = {{skPng, "\x89PNG"_ba}, {skTiff, "MM\0*"_ba}};
    for (const auto &[kind, start] : cases) {
        ASSERT_TRUE(ConvertSvgFile(dir.Write(u"a drawing.svg"_s, Drawing()), target, kind, 500));
        QFile file(native);
        ASSERT_TRUE(file.open(QIODevice::ReadOnly));
        EXPECT_EQ(file.read(4), start);
    }
    // The picture of the last round would otherwise make the check for a file left by the failed
    // conversion meaningless.
    QFile::remove(native);
    EXPECT_FALSE(ConvertSvgFile(dir.Write(u"damaged.svg"_s, "<svg><g></svg>"), target, skPng, 500));
    EXPECT_FALSE(QFile::exists(native));
}
