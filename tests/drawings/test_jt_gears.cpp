/*
 * Checks the two JT views, TCVNewJTGear and the older TCVJTGear, on a sample cab and on a small
 * model. The cases follow a link from its stored path to the marked part, then to the options, the
 * detail window and the printed picture that build on it. Viewer settings are shared beyond a
 * single view, so the fixture loads them afresh before and after each case. Where a viewer cannot
 * be used, the view shows a message label in place of the model.
 */
#include "drawings/jt_gears.h"

#include "drawings/drawing_links.h"

#include "support/event_loop.h"
#include "support/stored_temp_dir.h"

#include "base/file_system.h"
#include "config/config_facade.h"

#include <gtest/gtest.h>

namespace
{
const QString Cab = PathMap::FromNative(QStringLiteral(SOURCE_DIR "/sample/drawings/KA-100.jt"));

QStringList ReadTexts(TCVImageView &view)
{
    THotSpotLinksArray links;
    view.LoadHotspots(links);
    QStringList texts;
    for (int row = 0; row < links.LinkCount(); ++row)
        texts << links.GetText(row);
    return texts;
}

class JtGears : public testing::Test
{
protected:
    JtGears() { Configure(nullptr); }
    // The loaded viewer versions outlive the fixture, so a case that changed them must put the
    // defaults back for the next one.
    ~JtGears() override { Configure(nullptr); }

    // With these settings and no others.
    void Configure(const std::function<void(TVakConfig &config)> &write)
    {
        TVakConfigExe config;
        config.SetMainConfigFile(dir.Path(u"catalogue.cvk"_s), true);
        if (write)
            write(config);
        LoadViewerVersions(config);
        // The file goes once its settings are loaded; otherwise the next call would start with
        // what this one wrote.
        UniDeleteFile(dir.Path(u"catalogue.cvk"_s));
    }

    const StoredTempDir dir;
};
} // namespace

TEST_F(JtGears, LinksFindTheirPartsByThePathAlone)
{
    TCVNewJTGear view;
    view.LinkSource.AttributeName = u"Description"_s;
    view.LoadFromFile(Cab);
    ASSERT_TRUE(view.IsImageLoaded());
    EXPECT_EQ(ReadTexts(view),
              (QStringList{u"Windscreen"_s, u"Wiper blade"_s, u"Seat"_s, u"Mirrors"_s, u"Work lights"_s}));

    TGearLink link;
    link.Text = u"Sitz"_s;
    // Neither the text nor the value fits the part, so the path alone can lead to it.
    link.ExtInfo = u"XVL2:\rPath=3\rValue=another seat"_s;
    view.AddLink(link);
    view.MarkLinksByText(u"Sitz"_s);
    const auto &player = *view.findChild<ModelPlayer *>();
    ASSERT_EQ(player.GetSelection().size(), 1);
    EXPECT_EQ(player.GetId(player.GetSelection().first()), u"3"_s);
}

// Below the first level with several parts each level counts.
TEST_F(JtGears, LevelsAreCountedFromTheFirstThatBranches)
{
    // The part top stands alone, so counting starts at a and b. Level 2 adds a1 but not the deeper
    // a2, and AllLevels brings in top as well.
    const QString model =
        dir.Write(u"a.jt"_s, "<Model><Part name=\"top\"><Part name=\"a\"><Part name=\"a1\"><Part name=\"a2\"/>"
                             "</Part></Part><Part name=\"b\"/></Part></Model>");
    const struct {
        int level;
        bool all;
        QStringList texts;
    } cases[] = {
        {1, false, {u"a"_s, u"b"_s}}, {1, true, {u"top"_s, u"a"_s, u"b"_s}}, {2, false, {u"a"_s, u"a1"_s, u"b"_s}}};
    for (const auto &[level, all, texts] : cases) {
        TCVNewJTGear view;
        view.LinkSource.Level = level;
        view.LinkSource.AllLevels = all;
        view.LoadFromFile(model);
        EXPECT_EQ(ReadTexts(view), texts);
    }
}

// What the older viewer cannot do it leaves.
TEST_F(JtGears, OptionsChangeTheView)
{
    const auto differs = [](TCVImageView &view, quint8 option) {
        view.LoadFromFile(Cab);
        view.resize(300, 300);
        view.show();
        TGearLink link;
        link.Text = u"3"_s;
        link.ExtInfo = u"XVL1:\rPath=3\rValue=3"_s;
        view.AddLink(link);
        view.SetViewOptions(0);
        // A part has to be marked before the pictures are taken, as voZoomToMarked has nothing to
        // zoom to without one.
        view.MarkLinksByText(u"3"_s);
        const QImage before = view.RenderToGraphic({300, 300});
        view.SetViewOptions(option);
        const bool changed = view.RenderToGraphic({300, 300}) != before;
        view.SetViewOptions(0);
        // Switching the option off has to restore the very same picture, so that no shifted camera
        // or changed part stays behind.
        EXPECT_EQ(view.RenderToGraphic({300, 300}), before);
        return changed;
    };
    for (const quint8 option : {voTransparent, voZoomToMarked}) {
        TCVNewJTGear view;
        EXPECT_TRUE(differs(view, option)) << option;
        TCVJTGear older;
        EXPECT_FALSE(differs(older, option)) << option;
    }
}

TEST_F(JtGears, DetailWindowShowsTheMarkedParts)
{
    TCVNewJTGear view;
    view.LoadFromFile(Cab);
    TGearLink link;
    link.Text = u"3"_s;
    link.ExtInfo = u"XVL1:\rPath=3\rValue=3"_s;
    view.AddLink(link);
    view.MarkLinksByText(u"3"_s);
    view.ShowDetailWindow(true);
    ASSERT_TRUE(view.IsDetailWindowShown());
    // The view has a ModelPlayer of its own, so the window is looked up by name first and its
    // player within it.
    const auto &detail = *view.findChild<QWidget *>(u"DetailWindow"_s)->findChild<ModelPlayer *>();
    // The window loads its model separately, and its parts can be compared only after that has
    // ended.
    EXPECT_TRUE(WaitUntil([&] { return detail.IsLoaded(); }));
    for (int part = 0; part < detail.GetPartCount(); ++part)
        EXPECT_EQ(detail.IsVisible(part), detail.GetId(part).startsWith(u'3'));
    // It stays open for the next drawing.
    view.LoadFromFile(Cab);
    EXPECT_TRUE(view.IsDetailWindowShown());
    view.ShowDetailWindow(false);
    // Once closed by request, the window must not come back with the next drawing.
    view.LoadFromFile(Cab);
    EXPECT_FALSE(view.IsDetailWindowShown());
}

TEST_F(JtGears, PicturesForPrintingHaveALimit)
{
    QSize size(5000, 3000);
    RenderDrawingForPrint(Cab, dir.Path(u"a.png"_s), size);
    // The limit cuts the width alone. Keeping the proportions of 5000 x 3000 would have given 4000
    // x 2400.
    EXPECT_EQ(size, QSize(4000, 3000));
    EXPECT_EQ(QImage(dir.Native(u"a.png"_s)).size(), size);
}

TEST_F(JtGears, OneProcessHoldsOneOfTheTwoViewers)
{
    TCVNewJTGear first;
    first.LoadFromFile(Cab);
    // The first view stays alive with its model while the settings switch to the other viewer,
    // which this process can then no longer load.
    Configure([](TVakConfig &config) { config.Write(Settings::jtViewerVersion, 2); });
    const std::unique_ptr<TCVImageView> second(GetGearClass(u"jt"_s)(nullptr));
    second->LoadFromFile(Cab);
    // "Neustart" is German for a restart, which the message has to mention.
    EXPECT_TRUE(second->findChild<QLabel *>(u"Message"_s)->text().contains(u"Neustart"_s));
    // Nothing is known about its hotspots.
    THotSpotLinksArray links;
    // False keeps "unknown" apart from a drawing that was read and has no hotspots.
    EXPECT_FALSE(ReadDrawingHotspots(Cab, links));
}

TEST_F(JtGears, MissingViewerIsNamedWithItsLink)
{
    // A stranger's catalogue can name anything.
    for (const auto &[link, isShown] :
         {std::pair(u"https://example.com/viewer"_s, true), std::pair(dir.Path(u"viewer.sh"_s), false),
          std::pair(u"file://"_s + dir.Native(u"viewer.sh"_s), false)}) {
        // Each round starts from fresh settings, so the link of the round before cannot show up on
        // this page.
        Configure([&](TVakConfig &config) {
            config.WriteString(u"VIEWER\\InstalledViewer\\JT"_s, u"-"_s);
            config.WriteString(u"VIEWER\\ViewerDownload\\JT"_s, link);
        });
        TCVNewJTGear view;
        view.LoadFromFile(Cab);
        EXPECT_FALSE(view.IsImageLoaded());
        const QString page = view.findChild<QLabel *>(u"Message"_s)->text();
        // The comparison binds tighter than the &&: the viewer must be named in all three rounds,
        // but the link, in its quotes, may appear for the web address alone. A local path or file
        // link could start a script on a click.
        EXPECT_TRUE(page.contains(u"JT-Viewer"_s) && page.contains(u'"' + link + u'"') == isShown) << qPrintable(page);
    }
}
