/*
 * Checks how TCV3DViaGear connects links with the parts of a model, and the size that printing
 * reports. Links are added with a key made from a path; the effect is then read from the
 * ModelPlayer inside the view, as selected or visible parts.
 */
#include "drawings/via3d_gear.h"

#include "drawings/drawing_links.h"

#include "support/stored_temp_dir.h"

#include <gtest/gtest.h>

namespace
{
const QString LiftArm = PathMap::FromNative(QStringLiteral(SOURCE_DIR "/sample/drawings/HU-100.smg"));
} // namespace

TEST(Via3DGear, LinksNameAPartOrTheWayToIt)
{
    TCV3DViaGear view;
    view.LoadFromFile(LiftArm);
    THotSpotLinksArray links;
    view.LoadHotspots(links);
    ASSERT_EQ(links.LinkCount(), 5);
    // The fields of the key are separated by carriage returns.
    EXPECT_EQ(links.GetExtInfo(1), u"XVL1:\rPath=HU-2\rValue=2"_s);

    auto &player = *view.findChild<ModelPlayer *>();
    // The path decides: a wrong parent or an unknown part finds nothing, and so does "2", although
    // that is the text of the link.
    const struct {
        QString path;
        qsizetype found;
    } cases[] = {{u"HU-2"_s, 1}, {u"HL.HU-2"_s, 0}, {u"HU-9"_s, 0}, {u"2"_s, 0}};
    for (const auto &[path, found] : cases) {
        // Each round adds a link with the same text, so those of the round before have to go
        // first.
        view.ClearLinks();
        TGearLink link;
        link.Text = u"2"_s;
        link.ExtInfo = MakeLinkKey({path}, {}, false);
        view.AddLink(link);
        view.MarkLinksByText(u"2"_s);
        EXPECT_EQ(player.GetSelection().size(), found) << qPrintable(path);
    }
}

TEST(Via3DGear, AGroupIsVisibleAsLongAsAnyOfItsPartsIs)
{
    const StoredTempDir dir;
    TCV3DViaGear view;
    // Link paths such as T.A are made of ids, whereas GetPartsNamed() takes the names in lower
    // case.
    view.LoadFromFile(dir.Write(u"a.smg"_s, "<Model><Part id=\"T\" name=\"t\"><Part id=\"A\" name=\"a\">"
                                            "<Part id=\"B\" name=\"b\"/><Part id=\"C\" name=\"c\"/></Part>"
                                            "<Part id=\"D\" name=\"Unknown\"/></Part></Model>"));
    for (const QString &path : {u"T.A"_s, u"Other.A"_s}) {
        TGearLink link;
        link.Text = path;
        link.ExtInfo = MakeLinkKey({path}, {}, false);
        view.AddLink(link);
    }
    auto &player = *view.findChild<ModelPlayer *>();
    player.SetVisible(player.GetPartsNamed(u"b"_s).first(), false);
    // C is still visible, which is enough for its parent A.
    EXPECT_TRUE(view.IsLinkVisible(u"T.A"_s));
    player.SetVisible(player.GetPartsNamed(u"c"_s).first(), false);
    EXPECT_FALSE(view.IsLinkVisible(u"T.A"_s));
    EXPECT_FALSE(view.IsLinkVisible(u"Other.A"_s)); // there is none
    THotSpotLinksArray links;
    view.LoadHotspots(links);
    EXPECT_EQ(links.LinkCount(), 1);

    QSize size(1500, 800);
    // The size goes in as a wish and comes back as what was used: the width shrinks from 1500 to
    // 1000, the height stays.
    RenderDrawingForPrint(LiftArm, dir.Path(u"a.png"_s), size);
    EXPECT_EQ(size, QSize(1000, 800));
}
