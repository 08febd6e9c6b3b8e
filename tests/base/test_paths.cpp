/*
 * Checks helpers that split, normalise and compare Windows paths as text, and others for versions,
 * sizes and environment variables. The tests create no files, so the path results follow from the
 * characters alone.
 */
#include "base/paths.h"

#include <gtest/gtest.h>

TEST(Paths, TakesNamesApart)
{
    // The extension keeps its dot, so the stripped name plus ext gives the whole name again. A dot
    // in a folder, as in C:\a.b\c, starts no extension.
    const struct {
        QString name, dir, file, ext;
    } cases[] = {{"C:\\Temp\\a.txt", "C:\\Temp", "a.txt", ".txt"},
                 {"C:\\a.b\\c", "C:\\a.b", "c", ""},
                 {"C:\\a.txt", "C:\\", "a.txt", ".txt"},
                 {"C:a.txt", "C:", "a.txt", ".txt"},
                 {"a.tar.gz", "", "a.tar.gz", ".gz"}};
    for (const auto &c : cases) {
        EXPECT_EQ(UniExtractFileDir(c.name), c.dir);
        EXPECT_EQ(UniExtractFileName(c.name), c.file);
        EXPECT_EQ(UniExtractFileExt(c.name), c.ext);
        EXPECT_EQ(StripFileExtension(c.name) + c.ext, c.name);
    }
    EXPECT_EQ(NormalDir("c"), "c:\\");
    EXPECT_EQ(NormalDir("C:"), "C:");
    EXPECT_EQ(NormalDir("C:\\Temp"), "C:\\Temp\\");
}

TEST(Paths, ResolvesRelativeOnes)
{
    EXPECT_EQ(ExpandRelativePath("..\\../c", "C:\\a\\b"), "C:\\c");
    EXPECT_EQ(ExpandRelativePath(".\\c", "C:\\a\\"), "C:\\a\\c");
    // Steps above a root are dropped, while a relative path keeps them: a/x\../..\../b uses up x
    // and a, and one step is left as ..\b.
    const std::pair<QString, QString> cases[] = {{"C:\\a\\b\\..\\c", "C:\\a\\c"},
                                                 {"C:\\a\\..\\..\\..\\c/d", "C:\\c\\d"},
                                                 {"a\\..\\b", "b"},
                                                 {"a/x\\../..\\../b", "..\\b"},
                                                 {"\\\\server\\share/.\\a", "\\\\server\\share\\a"},
                                                 {"C:", "C:"},
                                                 {"C:..\\a", "C:\\a"},
                                                 {"C:\\", "C:\\"},
                                                 {"C:\\a..b\\.c", "C:\\a..b\\.c"}};
    for (const auto &[path, normal] : cases)
        EXPECT_EQ(NormalPath(path), normal);
    EXPECT_EQ(NormalizePathOrUrl("http://server/a/b/../c"), "http://server/a/c");

    QString path = "C:\\DATA\\sub\\a.txt";
    EXPECT_TRUE(StripBaseDirectory("C:\\Data\\", path));
    EXPECT_EQ(path, "sub\\a.txt");
    path = "C:\\Database\\a.txt";
    EXPECT_FALSE(StripBaseDirectory("C:\\Data", path));
    EXPECT_EQ(path, "Database\\a.txt");
}

TEST(Paths, ExpandsVariablesInAnyLetterCase)
{
    qputenv("CATALOG_SHARE", "/srv/share");
    qputenv("Catalog_User", "huber");
    EXPECT_EQ(ExpandEnvironmentVariables("%catalog_share%\\%CATALOG_USER%\\100%"), "Z:\\srv\\share\\huber\\100%");
}

TEST(Paths, ComparesVersions)
{
    // Parts compare as numbers, since as text 1.10 would come before 1.9.
    EXPECT_GT(CompareVersionStrings("1.10", "1.9"), 0);
    EXPECT_LT(CompareVersionStrings("1.a", "1.b"), 0);
    EXPECT_EQ(CompareVersionStrings("4,1,2", "4.1"), 0);
    EXPECT_TRUE(VersionPrefixEqual("4, 1, 2", "4.1.3", 2));
    EXPECT_FALSE(VersionPrefixEqual("4.1.2", "4.1.3", 3));
}

TEST(Paths, FormatsSizes)
{
    // Bytes are shown up to 1024, yet kB divides by 1000: 1025 gives 1.025, rounded to 1.03, where
    // 1024 as divisor would give 1.00.
    EXPECT_EQ(FormatFileSize(1024), "1024 Byte");
    EXPECT_EQ(FormatFileSize(1025), "1.03 kB");
    EXPECT_EQ(FormatFileSize(5'000'000'000), "5.00 GB");
}
