/*
 * Reads, changes and rewrites ini files in a temporary folder, and checks typed values, numbered
 * lists and comma texts that are kept in memory. Changes stay in the object until Finish writes
 * them, so the tests that look at the file call Finish first. Lookups ignore the case of sections
 * and keys, except that ValueExists is strict about the key.
 */
#include "base/ini_files.h"

#include "base/text_files.h"
#include "support/stored_temp_dir.h"

#include <gtest/gtest.h>

TEST(IniFiles, KeepsEverythingOfADamagedFile)
{
    const StoredTempDir dir;
    const QString name =
        dir.Write("a.ini", "; by hand\r\n[Main]\r\nA=1\r\n\r\n[Other]\r\nX=0x1F\r\n[MAIN]\r\na=9\r\nB=2\r\n");
    TBigIniFile ini(name);
    EXPECT_EQ(ini.ReadSections(), QStringList({"Main", "Other"}));
    // The file holds Main twice, in different case, and the key a in both. The first value wins,
    // so 1 and not 9 is read, while B is found although it stands in the second block.
    EXPECT_EQ(ini.ReadInteger("main", "a", 0), 1);
    EXPECT_EQ(ini.ReadInteger("main", "b", 0), 2);
    EXPECT_EQ(ini.ReadInteger("Other", "x", 0), 31);
    EXPECT_TRUE(ini.ValueExists("MAIN", "B"));
    EXPECT_FALSE(ini.ValueExists("MAIN", "b"));
    ini.Finish();
    // The two Main blocks are written as one, and the shadowed a=9 is kept as well. The comment
    // before the first section stays in front.
    EXPECT_EQ(dir.Read("a.ini"), "; by hand\r\n\r\n[Main]\r\nA=1\r\na=9\r\nB=2\r\n\r\n[Other]\r\nX=0x1F\r\n\r\n");
}

TEST(IniFiles, AddsASecondFile)
{
    const StoredTempDir dir;
    TBigIniFile ini(dir.Write("a.ini", "[Main]\r\nA=1\r\n"));
    // This miss comes before the second load on purpose: whatever the object remembers from it
    // must not hide the B that the next file brings.
    EXPECT_EQ(ini.ReadInteger("Main", "B", 0), 0);
    ini.LoadFromFile(dir.Write("b.ini", "[main]\r\nA=9\r\nB=2\r\n"));
    EXPECT_EQ(ini.ReadInteger("Main", "A", 0), 1);
    EXPECT_EQ(ini.ReadInteger("Main", "B", 0), 2);
}

TEST(IniFiles, WritesOnlyChanges)
{
    const StoredTempDir dir;
    const QString name = dir.Write("a.ini", "\xEF\xBB\xBF[Main]\nTitle=Größe\n");
    TBigIniFile ini(name);
    // The value is the one already stored, so Finish has nothing to write. The UTF-8 mark still
    // being there proves it, because a rewrite gives UTF-16, as seen below.
    ini.WriteString("MAIN", "Title", "Größe");
    ini.Finish();
    EXPECT_TRUE(dir.Read("a.ini").startsWith("\xEF\xBB\xBF"_ba));

    ini.WriteString("Main", "title", "Ω");
    ini.WriteInteger("New", "N", -5);
    EXPECT_LT(ini.DeleteKey("New", "missing"), 0);
    ini.Finish();
    EXPECT_EQ(dir.Read("a.ini"), EncodeTextFile("[Main]\r\ntitle=Ω\r\n\r\n[New]\r\nN=-5\r\n\r\n", ekUtf16Le));
    // An empty key stands for the section as a whole, which is removed.
    ini.WriteString("New", {}, {});
    EXPECT_FALSE(ini.SectionExists("New"));
}

TEST(IniFiles, ReadsBackTypedValues)
{
    TBiggerIniFile ini;
    const TDateTime time = ToDateTime(QDateTime(QDate(2031, 12, 24), QTime(18, 30, 5)));
    ini.WriteDateTime("S", "DateTime", time);
    ini.WriteDate("S", "Date", time);
    ini.WriteTime("S", "Time", time);
    ini.WriteFloat("S", "Float", 1.25);
    ini.WriteHexInteger("S", "Hex", -8);
    // Times are fractions of a day, so 1e-6 allows for less than a tenth of a second.
    EXPECT_NEAR(ini.ReadDateTime("S", "DateTime", 0), time, 1e-6);
    EXPECT_EQ(ini.ReadDate("S", "Date", 0), std::floor(time));
    EXPECT_NEAR(ini.ReadTime("S", "Time", 0), time - std::floor(time), 1e-6);
    EXPECT_EQ(ini.ReadFloat("S", "Float", 0), 1.25);
    EXPECT_EQ(ini.ReadHexInteger("S", "Hex", 0), -8);
    EXPECT_EQ(ini.ReadHexInteger("S", "None", -1), -1);
    EXPECT_EQ(ini.ReadInteger("S", "DateTime", 7), 7);
    ini.WriteString("S", "Hex", "no");
    // A missing key gives the default, but a text that is no hexadecimal number throws.
    // ReadInteger above is milder and returns its default 7 for the text of a date.
    EXPECT_THROW(ini.ReadHexInteger("S", "Hex", 0), EConvertError);

    const TFontData font{
        .name = "Courier New, \"wide\"", .size = 12, .italic = true, .color = TColor(0xFF000008), .pitch = 2};
    ini.WriteFont("S", "Font", font);
    // The name contains a comma and quotes, so it is quoted and its own quotes are doubled. The
    // system colour is stored by name, not by number.
    EXPECT_EQ(ini.ReadString("S", "Font"), "\"Courier New, \"\"wide\"\"\",12,0,1,0,0,clWindowText,1,2");
    TFontData read;
    ini.ReadFont("S", "Font", read);
    EXPECT_EQ(read, font);
}

TEST(IniFiles, KeepsNumberedLists)
{
    TBiggerIniFile ini;
    ini.WriteNumberedList("S", {"a", "b", "c"}, "File", 1, true);
    EXPECT_EQ(ini.ReadNumberedList("S", {}, "File", 1, true), QStringList({"a", "b", "c"}));
    // The new list is shorter than the old one: File2 and File3 must go, or they would linger
    // behind a count of 1.
    ini.WriteNumberedList("S", {"d"}, "File", 1, true);
    EXPECT_EQ(ini.ReadSectionValues("S"), QStringList({"FileCount=1", "File1=d"}));
    ini.RenameKey("S", "file1", "FILE1");
    EXPECT_EQ(ini.ReadSection("S"), QStringList({"FileCount", "FILE1"}));
}

TEST(IniFiles, ReadsCommaTexts)
{
    // Blanks after a comma are dropped, those inside an element stay. A comma at the end adds an
    // empty element, and a list of one empty element is written as a pair of quotes.
    const struct {
        QString text;
        QStringList elements;
        QString written;
    } cases[] = {{"a, b c", {"a", "b", "c"}, "a,b,c"},
                 {"\"x \"\"y\"\"\",", {"x \"y\"", ""}, "\"x \"\"y\"\"\","},
                 {"\"\"", {""}, "\"\""},
                 {",,", {"", "", ""}, ",,"}};
    for (const auto &c : cases) {
        TCommaSeparatedInfo info;
        info.SetCommaText(c.text);
        for (int i = 0; i < c.elements.size(); ++i)
            EXPECT_EQ(info.GetText(i), c.elements[i]);
        EXPECT_EQ(info.GetCommaText(), c.written);
    }
    TCommaSeparatedInfo info;
    info.SetCommaText("FF00,clred,$00123456,nonsense");
    // Plain digits are read as hexadecimal, red sits in the lowest byte, and an unknown name gives
    // 0.
    EXPECT_EQ(info.GetColor(0), 0xFF00);
    EXPECT_EQ(info.GetColor(1), 0xFF);
    EXPECT_EQ(info.GetColor(2), 0x123456);
    EXPECT_EQ(info.GetColor(3), 0);
}

TEST(BigIniFile, FindsTheOtherKeysAfterOneIsDeleted)
{
    TBigIniFile ini{QString()};
    for (const QString &key : {u"a"_s, u"b"_s, u"c"_s})
        ini.WriteString(u"S"_s, key, key);
    // Reading c before the deletion matters: c then moves from the third place to the second, and
    // a position remembered from this call would be stale.
    EXPECT_EQ(ini.ReadString(u"S"_s, u"c"_s, {}), u"c"_s);
    EXPECT_GE(ini.DeleteKey(u"S"_s, u"a"_s), 0);
    EXPECT_EQ(ini.ReadString(u"S"_s, u"a"_s, u"none"_s), u"none"_s);
    EXPECT_EQ(ini.ReadString(u"S"_s, u"c"_s, {}), u"c"_s);
    EXPECT_GE(ini.DeleteKey(u"S"_s, u"c"_s), 0);
    EXPECT_LT(ini.DeleteKey(u"S"_s, u"c"_s), 0);
    ini.WriteString(u"S"_s, u"d"_s, u"d"_s);
    EXPECT_EQ(ini.ReadSectionValues(u"S"_s), QStringList({u"b=b"_s, u"d=d"_s}));
    EXPECT_EQ(ini.ReadString(u"S"_s, u"d"_s, {}), u"d"_s);
}
