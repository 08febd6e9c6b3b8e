/*
 * Drives the raster and SVG views with mouse, wheel and key events and checks zoom, scrolling,
 * links, hints and messages. RasterView starts with a picture of 2000 x 1000 in a view of 500 x
 * 500. At zoom 100 it is shown as 500 x 250 with 125 free above and below, so one pixel of the
 * view is four of the picture, and the expected numbers follow from that. The SVG tests make their
 * own views and count in thousandths of a unit. Clicks are reported through the event loop, which
 * therefore runs before they are checked.
 */
#include "documents/doc_server.h"
#include "drawings/raster_view.h"
#include "drawings/svg_gear.h"

#include "support/event_loop.h"
#include "support/java_test.h"
#include "support/picture_file.h"
#include "support/stored_temp_dir.h"

#include <QTest>

namespace
{
TGearLink Link(const QString &text, const QRect &place)
{
    TGearLink link;
    link.Text = text;
    link.Place = place;
    return link;
}

template <typename View>
void Load(View &view, QByteArray file)
{
    // The buffer and its bytes end with this function, so the view must have read them by then.
    QBuffer stream(&file);
    stream.open(QIODevice::ReadOnly);
    view.LoadImageFromStream(stream);
}

// A picture of 2000 x 1000 pixels in a view of 500 x 500.
class RasterView : public testing::Test
{
protected:
    RasterView()
    {
        view.resize(500, 500);
        view.show();
        Load(view, PictureFile(2000, 1000));
        viewport = view.findChild<QAbstractScrollArea *>(u"ScrollBox"_s)->viewport();
    }
    void MoveMouse(const QPoint &point, Qt::MouseButtons buttons = {})
    {
        // Sent straight to the viewport, so the effect is there when the call returns. The real
        // mouse pointer does not move.
        QMouseEvent event(QEvent::MouseMove, point, viewport->mapToGlobal(point), Qt::NoButton, buttons, {});
        QCoreApplication::sendEvent(viewport, &event);
    }
    void Wheel(int delta)
    {
        // A delta of 120 is one notch of a usual wheel.
        QWheelEvent event(QPointF(9, 9), QPointF(9, 9), {}, {0, delta}, {}, {}, Qt::NoScrollPhase, false);
        QCoreApplication::sendEvent(viewport, &event);
    }

    TCVGearDll view;
    QWidget *viewport;
};

class SvgView : public JavaTest
{
};
} // namespace

TEST_F(RasterView, FitsTheDrawingAndZoomsAroundItsMiddle)
{
    // The free strip above is 125 high, so the picture begins here. The middle gives (250 - 125) *
    // 4 = 500 for y.
    EXPECT_EQ(view.ClientToImage({0, 125}), QPoint(0, 0));
    EXPECT_EQ(view.ClientToImage({250, 250}), QPoint(1000, 500));
    // A null rectangle stands for the whole drawing being visible.
    EXPECT_TRUE(view.GetVisibleImageRect().isNull());

    int told = 0;
    view.OnZoomChange = [&](int zoom) { told = zoom; };
    Wheel(-120);
    // 100 is the lower end for the wheel, but the handler is still told.
    EXPECT_EQ(told, 100);
    Wheel(120);
    EXPECT_EQ(told, 120);
    view.SetZoom(5500);
    Wheel(120);
    // 6000 is the upper limit; a full step from 5500 would go beyond it.
    EXPECT_EQ(view.GetZoom(), 6000);
    EXPECT_NEAR(view.GetVisibleImageRect().center().x(), 1000, 2);
    view.SetViewOptions(voNoWheelZoom);
    // Turning back would reduce the zoom if the option did not switch the wheel off.
    Wheel(-120);
    EXPECT_EQ(view.GetZoom(), 6000);

    view.SetZoom(100);
    // The width allows 500 / 125 = 4 times and the height about 8 times; the smaller one counts,
    // so that the whole rectangle fits.
    EXPECT_EQ(view.ZoomToRect({0, 125, 125, 62}), 400);
    EXPECT_TRUE(view.GetVisibleImageRect().contains({250, 126}));
    // A single pixel would need 50000 and is held at the limit.
    EXPECT_EQ(view.ZoomToRect({0, 0, 1, 1}), 6000);
}

TEST_F(RasterView, WhatWasAskedForStaysInTheMiddle)
{
    view.AddLink(Link(u"1"_s, {1450, 250, 100, 100}));
    // At zoom 100 there is nothing to scroll yet. The view has to remember the middle of the link,
    // (1500, 300), and bring it there once it is zoomed or resized.
    view.CenterOnLink(view.GetLink(0));
    const auto expectInTheMiddle = [&] {
        const QPoint middle = view.ClientToImage(viewport->rect().center());
        EXPECT_NEAR(middle.x(), 1500, 5);
        EXPECT_NEAR(middle.y(), 300, 5);
    };
    view.SetZoom(600);
    expectInTheMiddle();
    view.resize(300, 400);
    expectInTheMiddle();
}

TEST_F(RasterView, DragsWhenZoomedAndClicksWhenNot)
{
    QString clicked;
    view.OnLinkClick = [&](TGearLink *link) { clicked += link->Text; };
    view.AddLink(Link(u"1"_s, {900, 400, 200, 200}));
    view.AddLink(Link(u"2"_s, {0, 0, 2000, 1000}));
    MoveMouse({250, 250});
    QTest::mouseClick(viewport, Qt::LeftButton, {}, {250, 250});
    QCoreApplication::processEvents();
    EXPECT_EQ(clicked, u"1"_s); // the first of those that lie there

    view.SetZoom(400);
    // At zoom 400 a pixel of the view is one of the picture, so dragging 50 to the left moves the
    // visible part 50 to the right.
    const QPoint before = view.ClientToImage({0, 0});
    QTest::mousePress(viewport, Qt::LeftButton, {}, {250, 250});
    MoveMouse({200, 250}, Qt::LeftButton);
    EXPECT_EQ(viewport->parentWidget()->cursor().shape(), Qt::ClosedHandCursor);
    QTest::mouseRelease(viewport, Qt::LeftButton, {}, {200, 250});
    EXPECT_EQ(view.ClientToImage({0, 0}), before + QPoint(50, 0));
    // Releasing the button after a drag must not count as a click on a link.
    EXPECT_EQ(clicked, u"1"_s);

    QList<int> pages;
    view.OnScrollPage = [&](int offset) { pages << offset; };
    for (Qt::Key key : {Qt::Key_PageUp, Qt::Key_PageDown, Qt::Key_End, Qt::Key_Home})
        QTest::keyClick(viewport->parentWidget(), key);
    QCoreApplication::processEvents();
    // A single step for the page keys. End and Home give offsets larger than any number of pages,
    // so the receiver must limit them.
    EXPECT_EQ(pages, (QList<int>{-1, 1, 2147483647, -2147483646}));
}

TEST_F(RasterView, HasTheKeyboardWhileTheMouseIsOverItOrADialogOfIts)
{
    QLineEdit field(&view);
    field.show();
    view.activateWindow();
    // Focus works in the active window, so there is no point in going on without it.
    ASSERT_TRUE(WaitUntil([&] { return view.isActiveWindow(); }));
    field.setFocus();
    // The real pointer is moved along with the event, because the steps below differ in where it
    // is when the mouse leaves.
    QCursor::setPos(viewport->mapToGlobal(QPoint(250, 250)));
    MoveMouse({250, 250});
    const QWidget *box = viewport->parentWidget();
    EXPECT_EQ(view.focusWidget(), box);
    QEvent leave(QEvent::Leave);
    QCoreApplication::sendEvent(viewport, &leave); // as when a dialog opens
    EXPECT_EQ(view.focusWidget(), box);
    // Outside the view of 500 x 500.
    QCursor::setPos(viewport->mapToGlobal(QPoint(600, 600)));
    QFocusEvent back(QEvent::FocusIn, Qt::ActiveWindowFocusReason);
    QCoreApplication::sendEvent(viewport->parentWidget(), &back); // the dialog was left with the mouse elsewhere
    // The focus returns to the field that had it before the mouse came.
    EXPECT_EQ(view.focusWidget(), &field);
    QCursor::setPos(viewport->mapToGlobal(QPoint(200, 200)));
    MoveMouse({200, 200});
    EXPECT_EQ(view.focusWidget(), box);
    QCursor::setPos(viewport->mapToGlobal(QPoint(600, 600)));
    QCoreApplication::sendEvent(viewport, &leave);
    EXPECT_EQ(view.focusWidget(), &field);
}

TEST_F(RasterView, AClickMayDeleteTheView)
{
    // A view of its own on the heap, as the one of the fixture is a member and must not be
    // deleted. QPointer turns null when it is gone.
    QPointer<TCVGearDll> other = new TCVGearDll;
    other->resize(500, 500);
    other->show();
    Load(*other, PictureFile(2000, 1000));
    other->AddLink(Link(u"1"_s, {900, 400, 200, 200}));
    other->OnLinkClick = [&](TGearLink *) { delete other; };
    QTest::mouseClick(other->findChild<ZoomBox *>()->viewport(), Qt::LeftButton, {}, {250, 250});
    EXPECT_TRUE(other); // its event was still running
    QCoreApplication::processEvents();
    EXPECT_FALSE(other);
}

TEST_F(RasterView, ZoomingInKeepsWhatWasClicked)
{
    view.AddLink(Link(u"1"_s, {1900, 0, 100, 100}));
    // The link is in the upper right corner, at about (487, 137) in the view. Zoomed around the
    // middle, 400 would show 750 to 1250 across, and the place clicked would be lost.
    QTest::mouseClick(viewport, Qt::LeftButton, {}, view.findChild<ZoomBox *>()->ToBox(QPoint(1950, 50)));
    Wheel(120);
    view.SetZoom(400);
    EXPECT_TRUE(view.GetVisibleImageRect().contains({1950, 50}));
}

TEST_F(RasterView, LetsPlacesForLinksBeDrawn)
{
    QString clicked;
    QRect drawn;
    view.OnLinkClick = [&](TGearLink *link) { clicked += link->Text; };
    // With this handler set, a plain drag draws a frame and no longer zooms.
    view.OnFrame = [&](const QRect &place) { drawn = place; };
    view.AddLink(Link(u"1"_s, {900, 400, 200, 200}));
    const auto drag = [&](Qt::KeyboardModifiers modifiers) {
        QTest::mousePress(viewport, Qt::LeftButton, modifiers, {250, 250});
        MoveMouse({300, 275}, Qt::LeftButton);
        QTest::mouseRelease(viewport, Qt::LeftButton, modifiers, {300, 275});
        // Returns the frame and clears it, so that the next drag cannot report an old one.
        return std::exchange(drawn, {});
    };
    // The end (300, 275) is (300 * 4, (275 - 125) * 4) in the picture.
    EXPECT_EQ(drag({}), QRect(QPoint(1000, 500), QPoint(1200, 600)));
    EXPECT_EQ(view.GetZoom(), 100);
    EXPECT_EQ(clicked, QString());
    MoveMouse({250, 250});
    QTest::mouseClick(viewport, Qt::LeftButton, {}, {250, 250});
    QCoreApplication::processEvents();
    EXPECT_EQ(clicked, u"1"_s);
    // With Shift the drag zooms into the frame, and the handler is not called.
    EXPECT_EQ(drag(Qt::ShiftModifier), QRect());
    EXPECT_GT(view.GetZoom(), 100);
}

TEST_F(RasterView, MarksAreSeenAtOnce)
{
    struct PaintCounter : QObject {
        bool eventFilter(QObject *, QEvent *event) override
        {
            // Adds 1 for a paint event and 0 for others; returning false lets the event go on to
            // the viewport.
            paints += event->type() == QEvent::Paint;
            return false;
        }
        int paints = 0;
    } counter;
    view.AddLink(Link(u"1"_s, {0, 0, 100, 100}));
    // Lets the paints still due happen before counting starts, so that those counted come from the
    // mark.
    QTest::qWait(1);
    viewport->installEventFilter(&counter);
    view.MarkLinksByText(u"1"_s);
    EXPECT_TRUE(WaitUntil([&] { return counter.paints > 0; }));
}

TEST_F(RasterView, HintsFollowTheMouseAndStayInTheView)
{
    view.AddLink(Link(u"1"_s, {0, 0, 2000, 1000}));
    view.OnLinkHintTextNeeded = [](const TGearLink &link, bool, QString &hint) { hint = link.Text + u" < 2"_s; };
    const auto *hint = view.findChild<QLabel *>(u"LinkHint"_s);
    // Near opposite corners of the picture, where a hint at a fixed distance from the mouse would
    // leave the view.
    for (const QPoint &point : {QPoint(2, 130), QPoint(498, 370)}) {
        MoveMouse(point);
        EXPECT_TRUE(hint->isVisible());
        EXPECT_TRUE(view.rect().contains(hint->geometry()));
        EXPECT_FALSE(hint->geometry().contains(point));
    }
    // The label shows rich text, so the "<" from the link must be escaped.
    EXPECT_TRUE(hint->text().contains(u"&#60;"_s)) << qPrintable(hint->text());
    // In the free strip above the picture, which begins at 125.
    MoveMouse({250, 20});
    EXPECT_FALSE(hint->isVisible());
    view.SetZoom(200); // brings the link under the mouse
    EXPECT_TRUE(hint->isVisible());
}

TEST_F(RasterView, DamagedPicturesLeaveAMessageInPlaceOfTheDrawing)
{
    // The start of a GIF, but no picture behind it.
    Load(view, "GIF89a damaged");
    EXPECT_FALSE(view.IsImageLoaded());
    EXPECT_TRUE(view.findChild<QLabel *>(u"Message"_s)->isVisible());
    // A good picture takes the message away again.
    Load(view, PictureFile(10, 10));
    EXPECT_FALSE(view.findChild<QLabel *>(u"Message"_s)->isVisible());
    EXPECT_TRUE(viewport->isVisible());
}

TEST_F(SvgView, LinksLieWhereTheirTextsAreSeen)
{
    TCVSvgGear view;
    view.resize(400, 400);
    // The viewBox starts at 100 and the group moves its texts by 100, so they are seen at 50 from
    // the edge, with one unit for each pixel. The hidden 8 must not become a link.
    Load(view, "<svg xmlns=\"http://www.w3.org/2000/svg\" viewBox=\"100 100 400 400\">"
               "<g transform=\"translate(100 100)\"><text x=\"50\" y=\"50\"> 7 </text><text x=\"50\" y=\"250\">7</text>"
               "<g style=\"display:none\"><text x=\"50\" y=\"50\">8</text></g></g></svg>");
    ASSERT_TRUE(view.IsImageLoaded());
    THotSpotLinksArray links;
    view.LoadHotspots(links);
    ASSERT_EQ(links.LinkCount(), 2);
    EXPECT_EQ(links.GetText(0), u"7"_s);
    // In thousandths: x = 50 in the coordinates of the text is 50000, with one unit of tolerance.
    EXPECT_NEAR(links.GetLeft(0).toInt(), 50000, 1000);

    for (int row = 0; row < 2; ++row) {
        const QPoint topLeft(links.GetLeft(row).toInt(), links.GetTop(row).toInt());
        view.AddLink(Link(u"7"_s, {topLeft, QPoint(links.GetRight(row).toInt(), links.GetBottom(row).toInt())}));
    }
    view.show();
    QWidget *viewport = view.findChild<QAbstractScrollArea *>(u"ScrollBox"_s)->viewport();
    const auto linkAt = [&](const QPoint &point) {
        QMouseEvent event(QEvent::MouseMove, point, viewport->mapToGlobal(point), Qt::NoButton, {}, {});
        QCoreApplication::sendEvent(viewport, &event);
        return view.GetLinkAtCursor();
    };
    // Both links have the text 7, so the place decides which text each belongs to. The point is
    // just above the baseline at y = 50.
    EXPECT_EQ(linkAt({53, 46}), &view.GetLink(0));
    // What is framed there is stored in the coordinates of the text.
    const QRect framed(QPoint(300000, 310000), QPoint(320000, 330000));
    // The group's shift of 100 units is taken off for storing, and GetSeenPlace adds it again.
    EXPECT_EQ(view.GetPlaceFor(view.GetLink(0), framed), framed.translated(-100000, -100000));
    view.GetLink(0).Place = framed.translated(-100000, -100000);
    EXPECT_EQ(view.GetSeenPlace(view.GetLink(0)), framed);
    // Puts the first link back on its text for the checks that follow.
    view.GetLink(0).Place = {50000, 40000, 6000, 10000};
    EXPECT_EQ(linkAt({53, 246}), &view.GetLink(1));
    // The shift of the group alone, without the start of the viewBox, would put the first text
    // here.
    EXPECT_EQ(linkAt({153, 146}), nullptr);

    view.SetZoom(0);
    EXPECT_EQ(view.GetZoom(), 100);
    EXPECT_EQ(view.ClientToImage({0, 0}), QPoint(100000, 100000)); // as the drawing itself counts
    view.SetZoom(400);
    view.ScrollToImagePos({200000, 300000});
    // At zoom 400 there is room to scroll, so the point asked for comes to the upper left corner.
    EXPECT_EQ(view.GetVisibleImageRect().topLeft(), QPoint(200000, 300000));
    view.SetZoom(5000);
    // The limit here is 4000, lower than for raster pictures.
    EXPECT_EQ(view.GetZoom(), 4000);
}

TEST_F(SvgView, DamagedDrawingsLeaveAMessageInPlaceOfTheDrawing)
{
    const ExpectedJavaErrors quiet;
    TCVSvgGear view;
    int loaded = 0;
    view.AsyncLoading = true;
    // Counts failed loads too: after the event loop has run there must be four.
    view.OnLoaded = [&] { ++loaded; };
    for (const QByteArray &file :
         {"<svg"_ba, "GIF89a"_ba, "<svg xmlns=\"http://www.w3.org/2000/svg\" viewBox=\"0 0 9e9 9\"></svg>"_ba,
          "<svg xmlns=\"http://www.w3.org/2000/svg\"/>"_ba}) {
        Load(view, file);
        // The last of the four is the valid one, and no other ends in "/>".
        EXPECT_EQ(view.IsImageLoaded(), file.endsWith("/>"));
        // The view was not shown, so isVisible would be false for the label either way; isHidden
        // tells its own state.
        EXPECT_EQ(view.findChild<QLabel *>(u"Message"_s)->isHidden(), view.IsImageLoaded());
    }
    QCoreApplication::processEvents();
    EXPECT_EQ(loaded, 4);

    // That it cannot be drawn may show only when it is painted.
    Load(view, "<svg xmlns=\"http://www.w3.org/2000/svg\" viewBox=\"0 0 9 9\"><rect width=\"9\" height=\"9\" "
               "fill=\"url(#p)\"/>"
               "<pattern id=\"p\" width=\"1e-6\" height=\"1e-6\" patternUnits=\"userSpaceOnUse\">"
               "<rect width=\"1\" height=\"1\"/></pattern></svg>");
    EXPECT_TRUE(view.IsImageLoaded());
    // Painting meets the pattern with its tiny tiles and fails; the message comes once the event
    // loop runs.
    view.grab();
    QCoreApplication::processEvents();
    EXPECT_FALSE(view.findChild<QLabel *>(u"Message"_s)->isHidden());
}

TEST_F(SvgView, DrawingsOpenFromTheWeb)
{
    const StoredTempDir dir;
    const QString url = BuildDocServerUrl(dir.Write(u"a.svg"_s, "<svg xmlns=\"http://www.w3.org/2000/svg\"/>"));
    TCVSvgGear view;
    view.LoadFromFile(url);
    // The view keeps the address as its file name, not the path behind it.
    EXPECT_EQ(view.GetFileName(), url);
    // Nothing is stored under this address, which must end in a message like a damaged file.
    view.LoadFromFile(url + 'x');
    EXPECT_FALSE(view.IsImageLoaded());
    EXPECT_FALSE(view.findChild<QLabel *>(u"Message"_s)->isHidden());
}
