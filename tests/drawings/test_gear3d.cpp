/*
 * Drives the 3D views with a sample model and with small models written on the spot. Hotspots are
 * read from a loaded view and put back as links, which then have to lead to the right parts of its
 * ModelPlayer child. Clicks on that child come back through OnLinkClick, and deleting the view
 * there must work. The last case has four views wait for one another's loads.
 */
#include "drawings/xvl_gears.h"

#include "support/event_loop.h"
#include "support/stored_temp_dir.h"

#include <gtest/gtest.h>

#include <QTest>

namespace
{
const QString Sample = PathMap::FromNative(QStringLiteral(SOURCE_DIR "/sample/drawings/HLK.xv3"));

// Rows are added in their own order, so in a view that has no links yet row 4 becomes GetLink(4).
void AddHotspotsAsLinks(TCVImageView &view)
{
    THotSpotLinksArray links;
    view.LoadHotspots(links);
    for (int row = 0; row < links.LinkCount(); ++row) {
        TGearLink link;
        link.Text = links.GetText(row);
        link.ExtInfo = links.GetExtInfo(row);
        view.AddLink(link);
    }
}
} // namespace

TEST(Gear3D, HotspotsFindTheirPartsAgain)
{
    TCVXVLGearIE view;
    view.LinkSource.Level = 1;
    view.LoadFromFile(Sample);
    ASSERT_TRUE(view.IsImageLoaded());
    EXPECT_TRUE(view.GetViewFlags() & vfAnimation);
    AddHotspotsAsLinks(view);
    ASSERT_EQ(view.GetLinkCount(), 6);
    EXPECT_EQ(view.GetLink(4).Text, u"5"_s);

    auto &player = *view.findChild<ModelPlayer *>();
    view.MarkLinksByText(u"5"_s);
    ASSERT_EQ(player.GetSelection().size(), 1);
    const int arm = player.GetSelection().first();
    // The link text is just the number at the front of the part's full name, yet marking it
    // selects the whole part.
    EXPECT_EQ(player.GetName(arm), u"5 %Lift arm"_s);
    view.SetLinkVisible(u"5"_s, false);
    EXPECT_FALSE(view.IsLinkVisible(u"5"_s));
    // Hiding a link has to reach the parts below its own, so a child of the arm is asked here.
    EXPECT_FALSE(player.IsVisible(player.GetChildren(arm).first()));
    view.ShowAllParts();
    EXPECT_TRUE(view.IsLinkVisible(u"5"_s));

    // What belongs to a part with a link stands for it.
    TGearLink *clicked = nullptr;
    view.OnLinkClick = [&](TGearLink *link) { clicked = link; };
    view.resize(300, 300);
    view.show();
    // With the arm itself hidden, the click in the middle of the 300 x 300 view can hit nothing
    // but its children.
    player.ShowOnly(player.GetChildren(arm));
    QTest::mouseClick(&player, Qt::LeftButton, {}, {150, 150});
    QCoreApplication::processEvents();
    EXPECT_EQ(clicked, &view.GetLink(4));
}

TEST(Gear3D, AClickMayDeleteTheView)
{
    const StoredTempDir dir;
    // The QPointer turns null when the view is deleted, which lets the test see the moment without
    // touching a dangling pointer.
    QPointer<TCVXvlGearNew> view = new TCVXvlGearNew;
    view->LoadFromFile(dir.Write(u"a.xv3"_s, "<Model><Part name=\"1\"><Box width=\"9\" height=\"9\" depth=\"9\"/>"
                                             "</Part></Model>"));
    ASSERT_TRUE(view->IsImageLoaded());
    view->resize(300, 300);
    view->show();
    view->OnLinkClick = [&](TGearLink *) { delete view; };
    QTest::mouseClick(view->findChild<ModelPlayer *>(), Qt::LeftButton, {}, {150, 150});
    EXPECT_TRUE(view); // its event was still running
    // The handler runs from the event loop after the mouse event has returned, so the view dies
    // here and not inside mouseClick.
    QCoreApplication::processEvents();
    EXPECT_FALSE(view);
}

TEST(Gear3D, EveryEndOfALoadStartsTheNextView)
{
    const StoredTempDir dir;
    const auto load = [&](Gear3D &view, const QByteArray &model) {
        view.AsyncLoading = true;
        view.LoadFromFile(dir.Write(u"a.xv3"_s, model));
    };
    auto closed = std::make_unique<TCVXvlGearNew>();
    TCVXvlGearNew damaged;
    TCVXvlGearNew emptied;
    TCVXvlGearNew last;
    // 1000000 ms are almost 17 minutes, so this load keeps the others waiting until its view is
    // destroyed.
    load(*closed, "<Model loadMilliseconds=\"1000000\"/>");
    load(damaged, "<Model");
    load(emptied, "<Model loadMilliseconds=\"1000000\"/>");
    load(last, "<Model/>");
    QTest::qWait(50);
    EXPECT_FALSE(last.IsImageLoaded());
    // Three ends follow in turn: the first view is destroyed, the second fails on its damaged
    // model, and the third is given an empty file name in the middle of its long load. The last
    // view loads once all three have made way.
    closed.reset();
    EXPECT_TRUE(WaitUntil([&] { return damaged.findChild<QLabel *>(u"Message"_s) != nullptr; }));
    emptied.LoadFromFile({});
    EXPECT_TRUE(WaitUntil([&] { return last.IsImageLoaded(); }));
}
