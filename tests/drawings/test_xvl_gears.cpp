/*
 * Runs the two XVL views, TCVXVLGearIE and TCVXvlGearNew, on a small model with two axles and
 * checks links, clicks, visibility, animations, viewer versions and printing. The fixture writes
 * the model to a file, opens it in a view and reads results from the ModelPlayer inside that view.
 * The viewer versions are loaded into state that outlives a view, so a test that changes them has
 * to set a usable version again at its end.
 */
#include "drawings/xvl_gears.h"

#include "drawings/drawing_links.h"

#include "support/event_loop.h"
#include "support/stored_temp_dir.h"

#include "config/config_facade.h"

#include <gtest/gtest.h>

#include <QTest>

namespace
{
// Both axles have a part called Wheel, so only the way to it tells them apart. The rear one is
// hidden by the model itself.
const QByteArray TwoAxles = "<Model><Part name=\"Loader\">"
                            "<Part name=\"1 %Front\"><Box width=\"2\" height=\"2\" depth=\"2\"/><Part name=\"Wheel\">"
                            "<Box x=\"-9\" y=\"-9\" z=\"5\" width=\"20\" height=\"20\" depth=\"9\"/></Part></Part>"
                            "<Part name=\"2 %Rear\"><Part name=\"Wheel\" visible=\"false\"/></Part></Part>"
                            "<Animation name=\"ProcAnim_1\" seconds=\"0.1\"/><Animation name=\"Turn\" seconds=\"0.1\"/>"
                            "</Model>";

class XvlGears : public testing::Test
{
protected:
    template <typename View>
    std::unique_ptr<View> Open(const QByteArray &model = TwoAxles)
    {
        auto view = std::make_unique<View>();
        view->LoadFromFile(dir.Write(u"a.xv3"_s, model));
        EXPECT_TRUE(view->IsImageLoaded());
        return view;
    }
    // The view owns the player, so the reference is good only as long as the view lives.
    // findChild() gives null without a player, so the view must have one.
    static ModelPlayer &PlayerOf(TCVImageView &view) { return *view.findChild<ModelPlayer *>(); }
    static void AddLink(TCVImageView &view, const QString &text, const QStringList &path, const QString &value = {})
    {
        TGearLink link;
        link.Text = text;
        link.ExtInfo = MakeLinkKey(path, value, false);
        view.AddLink(link);
    }
    // Marking shows as a selection in the player. A slash joins the names because they contain
    // spaces and percent signs themselves.
    static QStringList MarkedPaths(TCVImageView &view, const QString &text)
    {
        view.MarkLinksByText(text);
        QStringList paths;
        for (int part : PlayerOf(view).GetSelection())
            paths << PlayerOf(view).GetPath(part).join(u'/');
        return paths;
    }

    const StoredTempDir dir;
};
} // namespace

TEST_F(XvlGears, EachViewerFindsThePartsOfLinksInItsWay)
{
    // The older view wants both path and value to fit: with the value 9 it finds nothing for "1
    // %Front". The new one ignores the value and still finds "2 %Rear" when the parent has another
    // name. For the Wheel under "2 %Rear" it selects that one alone and not its namesake in front.
    // A path of only the root selects nothing in either.
    const struct {
        QStringList path;
        QString value;
        QStringList inOlder;
        QStringList inNew;
    } cases[] = {
        {{u"Loader"_s, u"1 %Front"_s}, u"1"_s, {u"Loader/1 %Front"_s}, {u"Loader/1 %Front"_s}},
        {{u"Loader"_s, u"1 %Front"_s}, u"9"_s, {}, {u"Loader/1 %Front"_s}},
        {{u"Moved"_s, u"2 %Rear"_s}, u"2"_s, {}, {u"Loader/2 %Rear"_s}},
        {{u"Loader"_s, u"2 %Rear"_s, u"Wheel"_s}, u"Wheel"_s, {}, {u"Loader/2 %Rear/Wheel"_s}},
        {{u"Loader"_s}, u"Loader"_s, {}, {}},
    };
    for (const auto &[path, value, inOlder, inNew] : cases) {
        // A new view for each case keeps the links of earlier cases out.
        const auto older = Open<TCVXVLGearIE>();
        AddLink(*older, u"a"_s, path, value);
        EXPECT_EQ(MarkedPaths(*older, u"a"_s), inOlder) << qPrintable(path.join(u'/'));
        const auto view = Open<TCVXvlGearNew>();
        AddLink(*view, u"a"_s, path, value);
        EXPECT_EQ(MarkedPaths(*view, u"a"_s), inNew) << qPrintable(path.join(u'/'));
    }
}

TEST_F(XvlGears, APartStandsForTheWholeOnlyWhenWanted)
{
    const auto view = Open<TCVXvlGearNew>();
    AddLink(*view, u"a"_s, {u"Loader"_s, u"1 %Front"_s});
    QStringList clicked;
    // A click that belongs to no link arrives with a null pointer, noted here as a dash.
    view->OnLinkClick = [&](TGearLink *link) { clicked << (link ? link->Text : u"-"_s); };
    view->resize(300, 300);
    view->show();
    // The linked part itself is out of the way now, so the click in the middle of the window hits
    // a wheel.
    PlayerOf(*view).ShowOnly(PlayerOf(*view).GetPartsNamed(u"Wheel"_s));
    // Without the option the wheel has no link of its own. With voNearestLinked the click goes up
    // to the nearest linked part above it, "1 %Front".
    for (const quint8 options : {quint8(0), quint8(voNearestLinked)}) {
        view->SetViewOptions(options);
        QTest::mouseClick(&PlayerOf(*view), Qt::LeftButton, {}, {150, 150});
        QCoreApplication::processEvents();
    }
    EXPECT_EQ(clicked, (QStringList{u"-"_s, u"a"_s}));
    // The linked part is selected, not the wheel that was hit.
    EXPECT_EQ(PlayerOf(*view).GetSelection(), PlayerOf(*view).GetPartsNamed(u"1 %Front"_s));
}

TEST_F(XvlGears, WhatTheDrawingHidesStaysHidden)
{
    const auto view = Open<TCVXvlGearNew>();
    AddLink(*view, u"a"_s, {u"Loader"_s, u"1 %Front"_s});
    view->SetLinkVisible(u"a"_s, false);
    EXPECT_FALSE(view->IsLinkVisible(u"a"_s));
    // This takes back what SetLinkVisible() has hidden, but not what the model hides.
    view->ShowAllParts();
    EXPECT_TRUE(view->IsLinkVisible(u"a"_s));
    // The parts come in the order of the model, so the last wheel is the hidden one at the rear.
    const QList<int> wheels = PlayerOf(*view).GetPartsNamed(u"Wheel"_s);
    EXPECT_FALSE(PlayerOf(*view).IsVisible(wheels.last()));
    // In the detail window too, unless it is what the window shows.
    PlayerOf(*view).ShowOnly(PlayerOf(*view).GetRoots());
    EXPECT_FALSE(PlayerOf(*view).IsVisible(wheels.last()));
    PlayerOf(*view).ShowOnly(wheels);
    EXPECT_TRUE(PlayerOf(*view).IsVisible(wheels.last()));
}

TEST_F(XvlGears, AnimationsPlayAndTurnBack)
{
    const auto view = Open<TCVXvlGearNew>();
    ModelPlayer &player = PlayerOf(*view);
    QStringList names;
    EXPECT_TRUE(view->GetAnimationNames(names));
    // ProcAnim_1 is in the model, too, but is not offered by name.
    EXPECT_EQ(names, QStringList{u"Turn"_s});
    view->PlayAnimation(0);
    // Waits for the animation to run out, which takes a tenth of a second.
    const auto ends = [&] { return WaitUntil([&] { return player.GetAnimationState() == ModelPlayer::Stopped; }); };
    view->ControlAnimation(acBackwards); // it is at its start
    EXPECT_EQ(player.GetAnimationState(), ModelPlayer::Stopped);
    // Each command starts where the round before ended: forwards to the end, back to the start,
    // and forwards again. That is why playing backwards works here, unlike above.
    for (const AnimationCommand command : {acPlay, acBackwards, acPlay}) {
        view->ControlAnimation(command);
        EXPECT_EQ(player.GetAnimationState(), ModelPlayer::Playing);
        view->ControlAnimation(acPause);
        EXPECT_EQ(player.GetAnimationState(), ModelPlayer::Paused);
        // A second pause resumes the animation; without it the end would not be reached.
        view->ControlAnimation(acPause);
        EXPECT_TRUE(ends());
    }
}

TEST_F(XvlGears, TooOldAViewerIsAMissingOne)
{
    // Each version gets a configuration file of its own, and loading it replaces the versions for
    // views opened afterwards.
    const auto install = [&](const QString &version) {
        TVakConfigExe config;
        config.SetMainConfigFile(dir.Path(version + u".cvk"_s), true);
        config.WriteString(u"VIEWER\\InstalledViewer\\XVL"_s, version);
        LoadViewerVersions(config);
    };
    install(u"9.1"_s);
    TCVXvlGearNew view;
    view.LoadFromFile(dir.Write(u"a.xv3"_s, TwoAxles));
    EXPECT_FALSE(view.IsImageLoaded());
    EXPECT_TRUE(view.findChild<QLabel *>(u"Message"_s)->text().contains(u"XVL Player Version 10"_s));
    // The older view still accepts version 9.1; Open() itself checks that the model is loaded.
    Open<TCVXVLGearIE>();
    // Leaves a version that the new view accepts, as the tests that run later share this state.
    install(u"13.0"_s);
}

TEST_F(XvlGears, PasswordsOpenDrawingsForPrintingToo)
{
    const QString drawing = dir.Write(u"a.xv3"_s, "<Model password=\"a\"/>");
    // The job lives across both rounds: the password is added at the end of the first, so only the
    // second can open the drawing.
    DrawingJob job;
    for (const int width : {1000, 30}) { // the first says that it cannot be printed
        // The size is overwritten by the call. A page with the message is 1000 wide, while the
        // opened drawing keeps the 30 asked for.
        QSize size(30, 20);
        RenderDrawingForPrint(drawing, dir.Path(u"a.png"_s), size, job);
        EXPECT_EQ(size.width(), width);
        job.params.SetValue(u"FilePassword"_s, u"a"_s);
    }
}
