/*
 * Checks which view class a file extension leads to, where the hotspots of a drawing come from,
 * and what rendering for print leaves on disk. Drawings are written into the fixture's directory,
 * read or rendered there, and judged by the links, the picture file and the size handed back.
 */
#include "drawings/drawing_links.h"
#include "drawings/gear_factory.h"

#include "cgm_writer.h"
#include "drawings/raster_view.h"
#include "drawings/svg_gear.h"
#include "support/java_test.h"
#include "support/picture_file.h"
#include "support/stored_temp_dir.h"

namespace
{
class GearFactory : public JavaTest
{
protected:
    StoredTempDir dir;
};
} // namespace

TEST_F(GearFactory, EachFormatHasItsView)
{
    // GetGearClass returns a creator, called here without a parent, so the unique_ptr has to own
    // the view. Comparing meta objects asks for exactly this class; a derived one with its own
    // meta object would not pass.
    const auto isFor = [](const QString &ext, const QMetaObject &type) {
        const std::unique_ptr<TCVImageView> view(GetGearClass(ext)(nullptr));
        return view->metaObject() == &type;
    };
    // The extension may come with or without its dot and in any mix of case, and an empty one gets
    // the same view as tif and png.
    EXPECT_TRUE(isFor(u".SvgZ"_s, TCVSvgGear::staticMetaObject));
    for (const QString &ext : {u"tif"_s, u".png"_s, u""_s})
        EXPECT_TRUE(isFor(ext, TCVGearDll::staticMetaObject));
}

TEST_F(GearFactory, HotspotsComeFromTheDrawingOrFromTheFileBesideIt)
{
    THotSpotLinksArray links;
    EXPECT_TRUE(ReadDrawingHotspots(dir.Write(u"a.tif"_s), links));
    EXPECT_EQ(links.LinkCount(), 0);
    // Written after the first read, so the same drawing goes from no hotspot to one.
    dir.Write(u"a.sen"_s, "1    2    3    4    N5");
    EXPECT_TRUE(ReadDrawingHotspots(dir.Path(u"a.tif"_s), links));
    EXPECT_EQ(links.LinkCount(), 1);

    const QByteArray drawing =
        "<svg xmlns=\"http://www.w3.org/2000/svg\" width=\"9\" height=\"9\"><text>6</text></svg>";
    EXPECT_TRUE(ReadDrawingHotspots(dir.Write(u"b.svg"_s, drawing), links));
    ASSERT_EQ(links.LinkCount(), 1);
    EXPECT_EQ(links.GetText(0), u"6"_s);
    // A damaged drawing returns false and also clears the row that b.svg left in the array.
    EXPECT_FALSE(ReadDrawingHotspots(dir.Write(u"c.svg"_s, "no drawing"), links));
    EXPECT_EQ(links.LinkCount(), 0);
}

TEST_F(GearFactory, PrintsWhatCanBePrintedAndSaysWhatCannot)
{
    const auto render = [&](const QString &drawing, const QString &picture) {
        // The size goes in as the box to fill and comes back as the size drawn. A file that was
        // not written loads as a null image of 0 x 0.
        QSize size(300, 300);
        RenderDrawingForPrint(drawing, dir.Path(picture), size);
        EXPECT_EQ(QImage(dir.Native(picture)).size(), QFile::exists(dir.Native(picture)) ? size : QSize(0, 0));
        return QImage(dir.Native(picture)).size();
    };
    const QString drawing = dir.Write(u"a.svg"_s, "<svg xmlns=\"http://www.w3.org/2000/svg\" viewBox=\"0 0 40 20\"/>");
    // The 40 x 20 view box fits into 300 x 300 at a scale of 7.5, which gives 300 x 150.
    EXPECT_EQ(render(drawing, u"a.png"_s), QSize(300, 150));
    EXPECT_EQ(render(dir.Write(u"a.tif"_s, PictureFile(9, 9)), u"b.png"_s), QSize(0, 0));
    // A cgm file without content still gives a picture, of 1000 x 1000 whatever was asked for,
    // while a missing one gives none.
    EXPECT_EQ(render(dir.Write(u"a.cgm"_s), u"c.jpg"_s), QSize(1000, 1000));
    EXPECT_EQ(render(dir.Path(u"a.cgm"_s), u"c.gif"_s), QSize(0, 0));
    const QByteArray cgm = CgmWriter().Rectangle(0, 0, 1000, 500).Finish();
    EXPECT_EQ(render(dir.Write(u"e.cgm"_s, cgm), u"e.png"_s), QSize(300, 150));
    const ExpectedJavaErrors quiet;
    EXPECT_THROW(render(dir.Write(u"d.svg"_s, "<svg"), u"d.png"_s), CVException);
    // The exception must not leave a half-made picture behind.
    EXPECT_FALSE(QFile::exists(dir.Native(u"d.png"_s)));
}
