/*
 * Checks how stored Windows paths and native paths are turned into each other, using a real
 * temporary folder. The fixture maps drive K to that folder and puts one file in it, so tests can
 * ask in other letter cases and compare with the spelling on disk. Further tests change files
 * between two questions, go from native back to stored, and ask whether a path stays within a
 * folder once links are followed. Drives and servers are set through static calls and outlast a
 * test, so tests that add some point them elsewhere at the end.
 */
#include "base/path_map.h"

#include <gtest/gtest.h>

namespace
{
class PathMapTest : public testing::Test
{
protected:
    PathMapTest()
    {
        PathMap::SetDrive(u'k', m_folder.path());
        QDir(m_folder.path()).mkpath(u"Bilder/Motor"_s);
        Write(u"Bilder/Motor/Zylinder.PNG"_s);
    }

    QString Native(const QString &relative) const { return m_folder.filePath(relative); }

    void Write(const QString &relative)
    {
        QFile file(Native(relative));
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    }

    void Link(const QString &target, const QString &relative) { ASSERT_TRUE(QFile::link(target, Native(relative))); }

    const QTemporaryDir m_folder;
};
} // namespace

TEST_F(PathMapTest, FindsNativePaths)
{
    // Parts found on disk take its spelling, and what is missing keeps the stored one: in
    // K:\bilder\Neu\Motor only bilder is corrected. Two dots cancel the part before them even if
    // that part does not exist.
    const std::pair<QString, QString> cases[] = {
        {u"K:\\Bilder\\Motor\\Zylinder.PNG"_s, Native(u"Bilder/Motor/Zylinder.PNG"_s)},
        {u"k:\\BILDER\\motor\\ZYLINDER.png"_s, Native(u"Bilder/Motor/Zylinder.PNG"_s)},
        {u"K:\\bilder\\Neu\\Motor"_s, Native(u"Bilder/Neu/Motor"_s)},
        {u"K:\\bilder\\motor\\"_s, Native(u"Bilder/Motor/"_s)},
        {u"K:\\Neu\\..\\bilder"_s, Native(u"Bilder"_s)},
        {u"K:bilder"_s, Native(u"Bilder"_s)},
        {u"K:\\"_s, m_folder.path() + u'/'},
        {Native(u"bilder\\motor"_s), Native(u"Bilder/Motor"_s)},
        {u"Z:\\"_s, u"/"_s},
        {u"Z:\\ETC\\passwd"_s, u"/etc/passwd"_s},
        {u"\\\\server\\share\\a.pdf"_s, u"//server/share/a.pdf"_s},
        {u"no such\\file"_s, u"no such/file"_s},
        {u""_s, u""_s},
    };
    for (const auto &[stored, native] : cases)
        EXPECT_EQ(PathMap::ToNative(stored), native) << stored.toStdString();
}

// Each question leaves a listing behind, and each change comes in the same moment.
TEST_F(PathMapTest, SeesAtOnceWhatOtherProgramsChange)
{
    const auto run = [&](const QString &command) {
        EXPECT_EQ(std::system(qPrintable(u"cd '%1/Bilder' && "_s.arg(m_folder.path()) + command)), 0);
    };
    const QString asked = u"K:\\BILDER\\neu.png"_s;
    const QString missing = Native(u"Bilder/neu.png"_s);
    EXPECT_EQ(PathMap::ToNative(asked), missing);
    // Each command builds on the state left by the one before. After the third, Neu.png and
    // NEU.png both exist. The last puts a new folder in the place of Bilder, so a listing tied to
    // the old folder would miss nEu.png.
    const std::pair<QString, QString> changes[] = {
        {u"touch Neu.png"_s, u"Neu.png"_s},
        {u"mv Neu.png NEU.png"_s, u"NEU.png"_s},
        {u"touch Neu.png"_s, u"NEU.png"_s}, // the first of both
        {u"rm NEU.png"_s, u"Neu.png"_s},
        {u"rm Neu.png"_s, u"neu.png"_s},
        {u"mv Motor NEU.png"_s, u"NEU.png"_s},
        {u"mv ../Bilder ../Alt; mkdir ../Bilder; touch ../Bilder/nEu.png"_s, u"nEu.png"_s},
    };
    for (const auto &[command, name] : changes) {
        run(command);
        EXPECT_EQ(PathMap::ToNative(asked), Native(u"Bilder/"_s + name)) << qPrintable(command);
    }
}

// More changes than the system keeps notices of.
TEST_F(PathMapTest, SeesNewFilesAfterVeryManyChanges)
{
    // The answer is not needed, but asking leaves a listing without Neu.png, on which the last
    // answer must not rest.
    PathMap::ToNative(u"K:\\bilder\\neu.png"_s);
    for (int i = 0; i < 20000; ++i) {
        Write(u"Bilder/a"_s);
        QFile::remove(Native(u"Bilder/a"_s));
    }
    Write(u"Bilder/Neu.png"_s);
    EXPECT_EQ(PathMap::ToNative(u"K:\\bilder\\neu.png"_s), Native(u"Bilder/Neu.png"_s));
}

TEST_F(PathMapTest, GivesStoredPaths)
{
    PathMap::SetDrive(u'M', Native(u"Bilder/Motor/"_s));
    // M lies within K's folder, so both fit Bilder/Motor/a.png and the deeper one must win. Only
    // whole parts match: Motor2 begins with Motor and still belongs to K.
    const std::pair<QString, QString> cases[] = {
        {Native(u"Bilder/a.png"_s), u"K:\\Bilder\\a.png"_s},
        {Native(u"Bilder/Motor/a.png"_s), u"M:\\a.png"_s},
        {Native(u"Bilder/Motor"_s), u"M:\\"_s},
        {Native(u"Bilder/Motor2"_s), u"K:\\Bilder\\Motor2"_s},
        {u"/home/u/a.pdf"_s, u"Z:\\home\\u\\a.pdf"_s},
        {u"/"_s, u"Z:\\"_s},
        {u"//server/share/a.pdf"_s, u"\\\\server\\share\\a.pdf"_s},
        {PathMap::ToNative(u"C:\\Docs\\a.pdf"_s), u"C:\\Docs\\a.pdf"_s},
        {u"a/b"_s, u"a\\b"_s},
        {u"C:\\Docs"_s, u"C:\\Docs"_s},
    };
    for (const auto &[native, stored] : cases)
        EXPECT_EQ(PathMap::FromNative(native), stored) << native.toStdString();
    PathMap::SetDrive(u'M', Native(u"unused"_s));
}

TEST_F(PathMapTest, FindsServersInFolders)
{
    // The longer server name must win, but again by whole parts: Katalog2 is not Katalog, so it is
    // looked for below the folder all.
    PathMap::SetServer(u"\\\\srv\\Katalog"_s, Native(u"Bilder"_s));
    PathMap::SetServer(u"\\\\srv"_s, Native(u"all"_s));
    const QString picture = Native(u"Bilder/Motor/Zylinder.PNG"_s);
    EXPECT_EQ(PathMap::ToNative(u"\\\\SRV\\katalog\\motor\\zylinder.png"_s), picture);
    EXPECT_EQ(PathMap::ToNative(u"\\\\srv\\Katalog2\\a"_s), Native(u"all/Katalog2/a"_s));
    EXPECT_EQ(PathMap::FromNative(picture), u"\\\\srv\\Katalog\\Motor\\Zylinder.PNG"_s);
    EXPECT_TRUE(PathMap::IsInside(u"\\\\srv\\Katalog"_s, picture));
    EXPECT_FALSE(PathMap::IsInside(u"\\\\srv\\Katalog"_s, u"\\\\srv\\Katalog\\..\\a"_s));
    for (const QString &name : {u"\\\\srv\\Katalog"_s, u"\\\\srv"_s})
        PathMap::SetServer(name, u"/unused"_s);
}

TEST_F(PathMapTest, TellsWhatLeavesAFolder)
{
    Link(u"/tmp"_s, u"Bilder/out"_s);
    Link(u"/no/such/target"_s, u"Bilder/dangling"_s);
    Link(u"Motor"_s, u"Bilder/in"_s);
    Link(u"loop"_s, u"Bilder/loop"_s);
    const QString folder = u"K:\\bilder"_s;
    // Relative paths count from the folder, and the file itself need not exist. A link is judged
    // by where it leads, so out is outside, and so are links with a missing target or one that
    // runs in a circle.
    const std::pair<QString, bool> cases[] = {
        {u"new\\a.txt"_s, true},
        {u""_s, true},
        {u"motor\\..\\a.txt"_s, true},
        {u"K:\\BILDER\\a.txt"_s, true},
        {Native(u"Bilder/a.txt"_s), true},
        {u"in/a.txt"_s, true},
        {u"..a"_s, true},
        {u"..\\a.txt"_s, false},
        {u"new/../../a.txt"_s, false},
        {u"K:\\Bilder2\\a.txt"_s, false},
        {u"/etc/passwd"_s, false},
        {u"\\a.txt"_s, false},
        {u"C:a.txt"_s, false},
        {u"out\\a.txt"_s, false},
        {u"OUT\\a.txt"_s, false},
        {u"in/../out/a.txt"_s, false},
        {u"dangling"_s, false},
        {u"loop\\a.txt"_s, false},
    };
    for (const auto &[path, inside] : cases)
        EXPECT_EQ(PathMap::IsInside(folder, path), inside) << path.toStdString();
    // A folder that cannot be resolved must hold nothing. If an empty result served as the prefix,
    // every path would seem to lie inside.
    EXPECT_FALSE(PathMap::IsInside(u"K:\\bilder\\loop"_s, u"/etc/passwd"_s));
    EXPECT_TRUE(PathMap::IsInside(u"Z:\\"_s, u"etc/passwd"_s));
    // What the system opens has a place.
    for (int i = 1; i < 45; ++i) {
        // Link number i needs i steps to reach Bilder. Linux gives up after 40, so the last of the
        // 44 links cannot be opened, and FollowLinks must return an empty path for exactly those.
        const QString link = u"link%1"_s.arg(i);
        Link(i == 1 ? u"Bilder"_s : u"link%1"_s.arg(i - 1), link);
        EXPECT_EQ(PathMap::FollowLinks(Native(link)).isEmpty(), !QFile::exists(Native(link))) << i;
    }
}
