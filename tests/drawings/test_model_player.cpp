/*
 * Exercises ModelPlayer by itself: loading with and without passwords, picking parts with the
 * mouse, and playing animations. A load ends later, from the event loop, so the fixture counts the
 * successes, keeps the last error and waits until the player is no longer busy. Visibility and
 * poses are judged by comparing saved pictures.
 */
#include "drawings/model_player.h"

#include "support/event_loop.h"

#include <QTest>

namespace
{
class Player : public testing::Test
{
protected:
    Player()
    {
        player.resize(400, 400);
        player.show();
        player.OnLoaded = [this] { ++loaded; };
        player.OnLoadFailed = [this](ModelPlayer::LoadError error) { failure = error; };
    }
    void Load(const QByteArray &model, const QString &password = {})
    {
        player.Load(model, {.password = password});
        WaitUntil([this] { return !player.IsBusy(); });
    }
    void LoadSample()
    {
        QFile file(QStringLiteral(SOURCE_DIR "/sample/drawings/HLK.xv3"));
        // A failed ASSERT leaves just this helper and not the test that called it.
        ASSERT_TRUE(file.open(QIODevice::ReadOnly));
        Load(file.readAll());
        ASSERT_TRUE(player.IsLoaded());
    }

    ModelPlayer player;
    int loaded = 0;
    int failure = 0;
};
} // namespace

TEST_F(Player, TellsTheEndOfEachLoadOnceAndLater)
{
    player.Load("<Model/>");
    EXPECT_TRUE(player.IsBusy());
    EXPECT_EQ(loaded, 0);
    Load("<Model/>");
    // The second load replaced the first while that was still running, and the first must not be
    // reported as well.
    EXPECT_EQ(loaded, 1);
    for (const QByteArray &damaged : {"<Model>"_ba, "<svg/>"_ba, ""_ba}) {
        // Reset in each round, so that the error of the round before cannot pass for this one.
        failure = 0;
        Load(damaged);
        EXPECT_EQ(failure, ModelPlayer::Unreadable);
        EXPECT_FALSE(player.IsLoaded());
    }
    Load("<Model password=\"a\"/>", u"b"_s);
    EXPECT_EQ(failure, ModelPlayer::WrongPassword);
    Load("<Model password=\"a\"/>", u"a"_s);
    EXPECT_EQ(loaded, 2);

    const QByteArray forOneUser = "<Model user=\"a\" userPassword=\"b\"/>";
    Load(forOneUser);
    // Without the user and password the load ends, but not as a success, so the count stays at 2.
    EXPECT_EQ(loaded, 2);
    player.Load(forOneUser, {.user = u"a"_s, .userPassword = u"b"_s});
    EXPECT_TRUE(WaitUntil([this] { return loaded == 3; }));
}

TEST_F(Player, PartsArePickedWhereTheyAreSeen)
{
    LoadSample();
    const int root = player.GetRoots().first();
    const int arm = player.GetChildren(root).at(4);
    const int bucket = player.GetChildren(arm).first();
    EXPECT_EQ(player.GetPath(bucket), (QStringList{u"Yard loader"_s, u"5 %Lift arm"_s, u"Bucket"_s}));

    // The player reports -1 for a click beside the model, so -2 shows that nothing was reported at
    // all.
    int picked = -2;
    player.OnPicked = [&](int part) { picked = part; };
    player.ShowOnly({bucket});
    // ShowOnly takes the list literally: the bucket is seen although the arm it belongs to is not.
    EXPECT_FALSE(player.IsVisible(arm));
    QTest::mouseClick(&player, Qt::LeftButton, {}, {200, 200});
    EXPECT_EQ(picked, bucket);
    EXPECT_EQ(player.GetSelection(), QList{bucket});
    QTest::mouseClick(&player, Qt::LeftButton, {}, {1, 1});
    EXPECT_EQ(picked, -1);

    const QImage alone = player.SaveImage({100, 100});
    player.ShowAll();
    EXPECT_NE(player.SaveImage({100, 100}), alone);
}

TEST_F(Player, PlaysForwardsAndBackAndRests)
{
    LoadSample();
    const QImage before = player.SaveImage({100, 100});
    player.Play(player.GetAnimations().at(1));
    player.Pause();
    EXPECT_EQ(player.GetAnimationState(), ModelPlayer::Paused);
    player.Resume();
    // The animation stops by itself at its end and stays in that pose until JumpToStart.
    EXPECT_TRUE(WaitUntil([this] { return player.GetAnimationState() == ModelPlayer::Stopped; }));
    EXPECT_NE(player.SaveImage({100, 100}), before);
    player.JumpToStart();
    EXPECT_EQ(player.SaveImage({100, 100}), before);
    // An event the model does not know has to be ignored; the test passes if the call simply
    // returns.
    player.FireUserEvent(u"unknown"_s);
}
