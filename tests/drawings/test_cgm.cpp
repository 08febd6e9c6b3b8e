/*
 * Checks the CGM reader on two levels. The first tests hand bytes from CgmWriter, or stored files,
 * straight to ReadCgm and look at the shapes, pictures and exceptions that come back. The later
 * ones write TwoObjects to a temporary folder, load it into a TCVIsoViewGear and follow its links
 * through marking, clicking, hints and hiding. The names, attributes and places in TwoObjects are
 * the source of the values expected there.
 */
#include "drawings/cgm_gear.h"

#include "cgm_writer.h"
#include "support/event_loop.h"
#include "support/stored_temp_dir.h"

#include <gtest/gtest.h>

#include <QTest>

namespace
{
// Two objects, one in an object without a name.
QByteArray TwoObjects()
{
    // With y turned over in a drawing 500 high, "a" covers 100 to 300 across and 100 to 400 down,
    // and "b" 600 to 900 across. The view tests rely on (200, 250) lying in "a" and (750, 250) in
    // "b".
    return CgmWriter()
        .Add(5, 22, CgmWriter::Numbers({1})) // filled
        .BeginObject("frame")
        .BeginObject("a", {{"name", "7"}, {"partno", "0700"}})
        .Rectangle(100, 100, 300, 400)
        .EndObject()
        .EndObject()
        .BeginObject("b", {{"name", "8"}})
        .Rectangle(600, 100, 900, 400)
        .EndObject()
        .Finish();
}

void ExpectDamaged(const QByteArray &file)
{
    EXPECT_THROW(ReadCgm(file), CVException) << file.toHex().constData();
}
} // namespace

TEST(Cgm, ReadsWhatOtherProgramsWrite)
{
    const struct {
        const char *file;
        size_t shapes;
    } drawings[] = {{"gnuplot.cgm", 65}, {"plotutils.cgm", 10}};
    for (const auto &[name, shapes] : drawings) {
        QFile file(QStringLiteral(SOURCE_DIR "/tests/drawings/data/") + QLatin1StringView(name));
        ASSERT_TRUE(file.open(QIODevice::ReadOnly));
        const CgmDrawing drawing = ReadCgm(file.readAll());
        EXPECT_EQ(drawing.shapes.size(), shapes) << name;
        for (const CgmShape &shape : drawing.shapes) {
            // A level or upright line has a bounding rectangle without height or width, which
            // QRectF::contains refuses. One unit more makes it count, and the wider extent leaves
            // room for that unit.
            const QRectF place = shape.path.boundingRect().adjusted(0, 0, 1, 1);
            EXPECT_TRUE(drawing.extent.adjusted(-2, -2, 2, 2).contains(place)) << name;
        }
    }
}

TEST(Cgm, ShapesStandWhereTheFileSays)
{
    using W = CgmWriter;
    // The circle (element 12) has its centre at (100, 100) and a radius of 40: it reaches up to
    // 140 in the file, so its top is at 500 - 140 = 360 and its size is 80 x 80. The half drawn
    // quarter (25) ends at 45 degrees, at 100 + 40 * 0.7071 = 128.28 in both directions, so its
    // top is at 371.72.
    const struct {
        int number;
        QByteArray parameters;
        QRectF place; // y goes up in the file and down in the drawing, which is 500 high
    } elements[] = {
        {1, W::Numbers({0, 0, 100, 50}), {0, 450, 100, 50}},
        {7, W::Numbers({0, 0, 100, 0, 100, 50}), {0, 450, 100, 50}},
        {8, W::Numbers({0, 0, 1, 9, 0, 1, 9, 9, 3, 50, 50, 1, 60, 50, 1, 60, 60, 3}), {0, 440, 60, 60}},
        {12, W::Numbers({100, 100, 40}), {60, 360, 80, 80}},
        // Quarters of a circle: from the right to the top, back, and through a point between.
        {15, W::Numbers({100, 100, 1, 0, 0, 1, 40}), {100, 360, 40, 40}},
        {20, W::Numbers({100, 100, 0, 1, 1, 0, 40}), {100, 360, 40, 40}},
        {13, W::Numbers({140, 100, 128, 128, 100, 140}), {100, 360, 40, 40}},
        {18, W::Numbers({100, 100, 180, 100, 100, 140, 1, 0, 0, 1}), {100, 360, 80, 40}},
        {19, W::Numbers({100, 100, 180, 100, 100, 140, 1, 0, 0, 1, 0}), {100, 360, 80, 40}},
        {26, W::Numbers({1, 0, 0, 0, 40, 100, 40, 100, 0}), {0, 470, 100, 30}},
        {23, W::Numbers({50, 100, 0, 0, 100, 0}), {0, 450, 100, 50}},
        {24, W::Numbers({3, 3, 0, 0, 50, 100, 100, 0}) + W::Reals({0, 0, 0, 1, 1, 1, 0, 1}), {0, 450, 100, 50}},
        // A quarter of a circle, of which half is drawn.
        {25,
         W::Numbers({3, 3, 140, 100, 140, 140, 100, 140}) + W::Reals({0, 0, 0, 1, 1, 1, 0, 0.5, 1, M_SQRT1_2, 1}),
         {128.28, 371.72, 11.72, 28.28}},
        // 2 x 1 pixels of 8 bits.
        {9, W::Numbers({0, 100, 200, 0, 200, 100, 2, 1, 8, 1, 0x0001}), {0, 400, 200, 100}},
    };
    for (const auto &[number, parameters, place] : elements) {
        const CgmDrawing drawing = ReadCgm(CgmWriter().Add(4, number, parameters).Finish());
        // Stops the test here, because front() of an empty list is undefined.
        ASSERT_EQ(drawing.shapes.size(), 1U) << number;
        const QRectF found = drawing.shapes.front().path.boundingRect();
        // The differences of both corners are summed, and less than one unit may remain, since
        // places such as 128.28 are rounded.
        const QPointF error = found.topLeft() - place.topLeft() + found.bottomRight() - place.bottomRight();
        EXPECT_LT(error.manhattanLength(), 1)
            << number << ' ' << found.x() << ' ' << found.y() << ' ' << found.width() << ' ' << found.height();
    }
}

TEST(Cgm, NumbersHaveTheFormThatTheFileSets)
{
    using W = CgmWriter;
    // 0, 0, 2 and 1 as coordinates, with y going down: the rectangle fills the drawing.
    const struct {
        // The leading 0 stands for floating point and 1 for fixed point; the two widths follow. In
        // the third case each coordinate is a whole word and a word for the fraction, so 2, 0 is
        // the number 2.
        QByteArray form;
        QByteArray numbers;
    } cases[] = {
        {W::Numbers({0, 9, 23}), QByteArray::fromHex("0000000000000000400000003f800000")},
        {W::Numbers({0, 12, 52}), QByteArray(16, '\0') + QByteArray::fromHex("40000000000000003ff0000000000000")},
        {W::Numbers({1, 16, 16}), W::Numbers({0, 0, 0, 0, 2, 0, 1, 0})},
        {W::Numbers({1, 32, 32}), W::Numbers({0, 0, 0, 0, 0, 0, 0, 0, 0, 2, 0, 0, 0, 1, 0, 0})},
    };
    for (const auto &[form, numbers] : cases) {
        W file;
        // The kind of coordinates and their form must come before the numbers that use them. The
        // second extent replaces the 1000 x 500 that the constructor wrote with whole numbers.
        file.Add(1, 3, W::Numbers({1})).Add(3, 2, form).Add(2, 6, numbers).Add(4, 11, numbers);
        const CgmDrawing drawing = ReadCgm(file.Finish());
        EXPECT_EQ(drawing.extent, QRectF(0, 0, 2, 1)) << form.toHex().constData();
        EXPECT_EQ(drawing.shapes.front().path.boundingRect(), drawing.extent);
    }
}

TEST(Cgm, PicturesAreReadInEachForm)
{
    using W = CgmWriter;
    // 3 x 2 cells of the colours 0 and 1, white and black: the first one is black, then the last one.
    const QByteArray place = W::Numbers({0, 2, 3, 0, 3, 2, 3, 2});
    const struct {
        int bits;
        int mode;
        // Each row fills whole 16 bit words. With 1 bit, 8000 is the row 100 and 2000 the row 001.
        // In mode 0 a row consists of runs, a count of 16 bits and a colour: 0001 01 0002 00 is
        // one black cell and two white ones.
        QByteArray cells;
    } cases[] = {{1, 1, QByteArray::fromHex("80002000")},
                 {4, 1, QByteArray::fromHex("10000010")},
                 {8, 1, QByteArray::fromHex("0100000000000100")},
                 {8, 0, QByteArray::fromHex("000101000200000200000101")}};
    for (const auto &[bits, mode, cells] : cases) {
        const CgmDrawing drawing = ReadCgm(W().Add(4, 9, place + W::Numbers({bits, mode}) + cells).Finish());
        const QImage &picture = drawing.shapes.front().picture;
        QString found;
        for (int cell = 0; cell < 6; ++cell)
            found += picture.pixelColor(cell % 3, cell / 3) == Qt::black ? u'1' : u'0';
        EXPECT_EQ(found, u"100001"_s) << bits << ' ' << mode;
    }
    // A large scan in black and white needs little memory.
    const QByteArray rows = (W::Numbers({32000}) + QByteArray::fromHex("8000")).repeated(2000);
    // The first 12 bytes of place are the three corners without the counts 3 and 2, which are
    // replaced by 32000 and 2000. Each row is a single black run, so the file itself stays small.
    const CgmDrawing scan = ReadCgm(W().Add(4, 9, place.first(12) + W::Numbers({32000, 2000, 1, 0}) + rows).Finish());
    // One bit for each cell: 32000 / 8 = 4000 bytes a row, times 2000 rows. With 32 bits it would
    // be 256 million bytes.
    EXPECT_EQ(scan.shapes.front().picture.sizeInBytes(), 8'000'000);
    EXPECT_EQ(scan.shapes.front().picture.pixelColor(31999, 1999), Qt::black);
}

TEST(Cgm, PicturesOfTilesAreReadInEachForm)
{
    using W = CgmWriter;
    // Two tiles of 8 x 2 cells in a row. The picture begins in the third column and ends before the last one.
    const QByteArray array = W::Numbers({100, 400, 0, 1, 2, 1, 8, 2}) + W::Reals({10, 10}) + W::Numbers({2, 0, 13, 2});
    // The array has 2 x 8 = 16 columns, of which 2 are skipped and 13 shown, so the tiles keep 6
    // and 7. Where a tile ends in F001, these are its rows 11110000 and 00000001; the other forms
    // pack the same cells.
    const struct {
        int element;
        QByteArray tile;
    } cases[] = {{28, W::Numbers({5, 8}) + QByteArray::fromHex("000100f001")},
                 {28, W::Numbers({5, 0}) + QByteArray::fromHex("000100f001")},
                 {28, W::Numbers({2, 0}) + QByteArray::fromHex("00010026ae2a002002")},
                 {28, W::Numbers({3, 0}) + QByteArray::fromHex("000100000135760001f4")},
                 {29, W::Numbers({5, 8, 1}) + QByteArray::fromHex("00f001")}};
    for (const auto &[element, tile] : cases) {
        W file;
        // Both tiles have the same bytes and hold no position. Where a tile lies follows from its
        // turn within the array, and so the second stands to the right of the first.
        file.Add(0, 19, array).Add(4, element, tile).Add(4, element, tile).Add(0, 20);
        const CgmDrawing drawing = ReadCgm(file.Finish());
        ASSERT_EQ(drawing.shapes.size(), 2U) << tile.toHex().constData();
        QString cells;
        for (const CgmShape &shape : drawing.shapes) {
            // Two rows of the visible width, read from left to right: 12 cells for the first tile
            // and 14 for the second.
            for (int cell = 0; cell < shape.picture.width() * 2; ++cell) {
                const QPoint place(cell % shape.picture.width(), cell / shape.picture.width());
                cells += shape.picture.pixelColor(place) == Qt::black ? u'1' : u'0';
            }
            cells += u' ';
        }
        EXPECT_EQ(cells, u"110000000001 11110000000000 "_s) << tile.toHex().constData();
        // Cells are 10 units wide and high. The array starts at y = 400, which is 100 from the
        // top, and 6 columns make 60 units; the second tile goes on at 160.
        EXPECT_EQ(drawing.shapes[0].path.boundingRect(), QRectF(100, 100, 60, 20));
        EXPECT_EQ(drawing.shapes[1].path.boundingRect(), QRectF(160, 100, 70, 20));
        EXPECT_FALSE(drawing.isIncomplete);
    }
    const QByteArray unknown = W::Numbers({8, 8}) + QByteArray::fromHex("000100f001");
    // An unknown form of packing does not reject the drawing, it marks it as incomplete. A tile
    // outside an array is an error.
    EXPECT_TRUE(ReadCgm(W().Add(0, 19, array).Add(4, 28, unknown).Finish()).isIncomplete);
    ExpectDamaged(W().Add(4, 28, unknown).Finish());
}

TEST(Cgm, DamagedFilesGiveAMessage)
{
    const QByteArray whole = TwoObjects();
    // The last four bytes are the two empty elements that close the picture and the file. Up to
    // there a cut must be noticed; what happens to a file that lacks just these ends is left open.
    for (qsizetype size = 0; size < whole.size() - 4; ++size)
        ExpectDamaged(whole.first(size));
    using W = CgmWriter;
    const QByteArray corners = W::Numbers({0, 0, 10, 10, 10, 0});
    // Pictures that claim more than there is, or more than memory holds; then an extent without size.
    ExpectDamaged(W().Add(4, 9, corners + W::Numbers({5000, 5000, 8, 1})).Finish());
    // More than a thousand million cells, backed by a few bytes.
    ExpectDamaged(W().Add(4, 9, corners + W::Numbers({32767, 32767, 8, 0, 32767, 1})).Finish());
    ExpectDamaged(W().Add(2, 6, W::Numbers({5, 5, 5, 9})).Finish());
    // Whole numbers of 7 bits are refused as well.
    ExpectDamaged(W().Add(1, 4, W::Numbers({7})).Finish());
    CgmWriter deep;
    // Nesting this deep must end in an exception, since an overflow of the stack could not be
    // caught here.
    for (int i = 0; i < 10'000; ++i)
        deep.BeginObject("a");
    ExpectDamaged(deep.Finish());
    // Any byte may be wrong; nothing worse than a message follows.
    for (qsizetype i = 0; i < whole.size(); ++i) {
        for (char wrong : {'\x00', '\x7F', '\xFF'}) {
            // A fresh copy each time, so that exactly one byte differs from the whole file.
            QByteArray file = whole;
            file[i] = wrong;
            // Some changes leave a readable file, so returning normally is fine too. An exception
            // of another type leaves the loop and fails the test.
            try {
                ReadCgm(file);
            } catch (const CVException &) {
            }
        }
    }
}

TEST(Cgm, ObjectsAreFoundByNameMarkedAndPicked)
{
    const StoredTempDir dir;
    TCVIsoViewGear view;
    // The size of the extent in the file, so points in the view can be read as points in the
    // drawing.
    view.resize(1000, 500);
    view.show();
    view.LinkSource.Level = 2;
    view.LoadFromFile(dir.Write(u"a.cgm"_s, TwoObjects()));
    ASSERT_TRUE(view.IsImageLoaded());
    THotSpotLinksArray links;
    view.LoadHotspots(links);
    // The objects with the names 7 and 8; "frame" has no attributes and gives no link.
    ASSERT_EQ(links.LinkCount(), 2);
    EXPECT_EQ(links.GetText(0), u"7"_s);
    EXPECT_EQ(links.GetExtInfo(0), u"XVL1:\rPath=frame\na\rValue=7"_s);
    TGearLink link;
    link.Text = u"pos 7"_s;
    // Neither the text nor the path fits an object. Value=7 does, and that must be enough to find
    // "a".
    link.ExtInfo = u"XVL1:\rPath=other\rValue=7"_s;
    link.ColorMarked = Qt::blue;
    link.Hint = u"Filter"_s;
    view.AddLink(link);

    const auto colorAt = [&](int x, int y) { return view.grab().toImage().pixelColor(x, y).name(); };
    EXPECT_EQ(colorAt(200, 250), u"#000000"_s);
    view.MarkLinksByText(u"pos 7"_s);
    EXPECT_EQ(colorAt(200, 250), u"#0000ff"_s);
    TGearLink nameless;
    nameless.Text = u"nameless"_s;
    nameless.ExtInfo = u"XVL1:\rPath=\rValue="_s;
    view.AddLink(nameless);
    // Marking another text takes the mark from the previous one, so the colour goes back to black
    // although no object is found.
    view.MarkLinksByText(u"nameless"_s);
    EXPECT_EQ(colorAt(200, 250), u"#000000"_s); // though it lies in an object without a name
    view.MarkLinksByText(u"pos 7"_s);

    // Differs from the empty text that a click without a link gives, and so shows that the handler
    // was called.
    QString clicked = u"none"_s;
    view.OnLinkClick = [&](TGearLink *found) { clicked = found ? found->Text : QString(); };
    auto &player = *view.findChild<CgmPlayer *>();
    // "b" lies at 750, but no link was added for it, so the handler gets a null pointer there.
    for (const auto &[x, text] : {std::pair{750, u""_s}, {200, u"pos 7"_s}}) {
        QTest::mouseClick(&player, Qt::LeftButton, {}, {x, 250});
        // The click is reported through the event loop.
        QCoreApplication::processEvents();
        EXPECT_EQ(clicked, text);
    }
    QTest::mouseMove(&player, {750, 250});
    const auto &hint = *view.findChild<QLabel *>(u"LinkHint"_s);
    EXPECT_FALSE(hint.isVisible());
    QTest::mouseMove(&player, {200, 250});
    // The hint may appear with a delay, so the test waits for it.
    EXPECT_TRUE(WaitUntil([&] { return hint.isVisible(); }));
    // "pos 7" is still marked from before, so its object is hidden and the white ground shows.
    view.HideSelectedParts();
    EXPECT_FALSE(view.IsLinkVisible(u"pos 7"_s));
    EXPECT_EQ(colorAt(200, 250), u"#ffffff"_s);
}

TEST(Cgm, LinksFindObjectsByTheirAttribute)
{
    const StoredTempDir dir;
    TCVIsoViewGear view;
    view.LinkSource.Level = 2;
    view.LinkSource.AttributeName = u"partno"_s;
    view.LoadFromFile(dir.Write(u"a.cgm"_s, TwoObjects()));
    THotSpotLinksArray links;
    view.LoadHotspots(links);
    // Object "b" has no such attribute and drops out.
    ASSERT_EQ(links.LinkCount(), 1);
    TGearLink link;
    // The link is made of what LoadHotspots returned, so this checks that its output leads back to
    // the object.
    link.Text = links.GetText(0);
    link.ExtInfo = links.GetExtInfo(0);
    view.AddLink(link);
    view.MarkLinksByText(u"0700"_s);
    const auto &player = *view.findChild<CgmPlayer *>();
    ASSERT_EQ(player.GetSelection().size(), 1);
    // The link was found by its part number, but the name still comes from the attribute "name".
    EXPECT_EQ(player.GetName(player.GetSelection().first()), u"7"_s);
}

TEST(Cgm, SaysWhatIsWrongWithAFile)
{
    const StoredTempDir dir;
    TCVIsoViewGear view;
    // Cut in the middle of the elements, which ReadCgm refuses.
    view.LoadFromFile(dir.Write(u"a.cgm"_s, TwoObjects().first(60)));
    EXPECT_FALSE(view.IsImageLoaded());
    EXPECT_TRUE(view.findChild<QLabel *>(u"Message"_s)->text().contains(u"beschädigt"_s));
}
