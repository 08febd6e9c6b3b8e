/*
 * Checks how a list of updates numbers its entries, stores them as a tab-separated table, and
 * merges what two writers did to the same table. The fixture points one list at a temporary
 * folder. Tests change that list, save it, and compare what a second, freshly loaded list or the
 * raw bytes of update.txt show. Two list objects on one folder stand for two authors, so the order
 * of their loads and saves decides who wins a conflict. The last test instead fills a small disk
 * to make storing the installed updates fail.
 */
#include "media/updates/update_list.h"

#include "support/catalogue/test_catalogue.h"
#include "support/small_disk.h"
#include "support/stored_temp_dir.h"

#include "base/file_system.h"
#include "base/number_date_text.h"
#include "config/config_facade.h"

#include <gtest/gtest.h>

namespace
{
class UpdateList : public testing::Test
{
protected:
    UpdateList() { list.Folder = dir.Path(u"updates"_s); }
    // Returns a new object, so what a test sees through it came from storage and not from the
    // memory of the first list.
    TVakUpdates Reloaded()
    {
        TVakUpdates other;
        // The trailing separator makes each reload also prove that a folder may be given with one.
        other.Folder = list.Folder + u'\\';
        EXPECT_TRUE(other.Load());
        return other;
    }
    QByteArray Content()
    {
        QByteArray content;
        ReadFileToString(list.Folder + u"\\update.txt"_s, content);
        return content;
    }

    StoredTempDir dir;
    TVakUpdates list;
};
} // namespace

TEST_F(UpdateList, NumbersGoOnFromTheLastOneThatIsANumber)
{
    // An entry that is no number is skipped while an earlier one is: 00012 followed by Winter
    // gives 00013. With Winter alone counting starts at 10000, not at 00001 as in an empty list.
    // Five digits are a minimum width, so 123456 is not cut.
    const struct {
        QStringList numbers;
        QString next;
    } cases[] = {{{}, u"00001"_s},
                 {{u"00099"_s}, u"00100"_s},
                 {{u"00012"_s, u"Winter"_s}, u"00013"_s},
                 {{u"Winter"_s}, u"10000"_s},
                 {{u"123456"_s}, u"123457"_s}};
    for (const auto &[numbers, next] : cases) {
        list.Clear();
        for (const QString &number : numbers)
            list.Insert(list.Count()).UpdNr = number;
        EXPECT_EQ(list.NextUpdNr(), next);
    }
}

// Who has installed the update that had it would never get the new one.
TEST_F(UpdateList, ANumberNeverComesBack)
{
    // This gives 00001 to 00004. Index 3 is 00004, so the highest remaining entry is 00003, yet
    // the next number must be 00005.
    for (int i = 0; i < 4; ++i)
        list.Add();
    list.Save();
    TVakUpdates other = Reloaded();
    other.Delete(3);
    EXPECT_EQ(other.NextUpdNr(), u"00005"_s);
    other.Save();
    list.MergeOthersChanges();
    EXPECT_EQ(list.NextUpdNr(), u"00005"_s);
    while (list.Count() > 0)
        list.Delete(0);
    // The table has no entries now, so the new object that answers 00005 can only know the last
    // number from something stored besides the rows.
    list.Save();
    EXPECT_EQ(Reloaded().Add().UpdNr, u"00005"_s);

    // Also one that was taken back before it was deleted, in a list of other programs.
    dir.Write(u"updates/prices.txt"_s);
    dir.Write(u"updates/update.txt"_s, "Nr\tK\tDatum\tB\tZ\tv\tTyp\r\n00007\tHL\t20260131\tx\tprices.txt\t0\tP\r\n");
    other = Reloaded();
    other.Delete(0);
    other.Save();
    EXPECT_EQ(Reloaded().NextUpdNr(), u"00008"_s);

    // Nor in another folder, as on a new computer.
    SampleCatalogue source;
    // Each number is also the name of a fresh folder. The second list still starts at 00002,
    // because the catalogue, which both share, remembers 00001.
    for (const QString &number : {u"00001"_s, u"00002"_s}) {
        TVakUpdates updates;
        updates.Catalogue = &source.database;
        updates.Folder = dir.Path(number);
        updates.Load();
        EXPECT_EQ(updates.Add().UpdNr, number);
        updates.Save();
    }
}

TEST_F(UpdateList, WhatIsBuiltAgainIsANewUpdate)
{
    const struct {
        QString description;
        bool isBuilt;
        bool isAvailable;
        QString number; // when it is built now
        int count;
    } cases[] = {{u"published"_s, true, true, u"00003"_s, 3},
                 {u"taken back"_s, true, false, u"00003"_s, 3},
                 {u"called available too early"_s, false, true, u"00003"_s, 3},
                 {u"new"_s, false, false, u"00002"_s, 2}};
    for (const auto &[description, isBuilt, isAvailable, number, count] : cases) {
        SCOPED_TRACE(qPrintable(description));
        list = TVakUpdates();
        list.Folder = dir.Path(description);
        list.Add();
        TVakUpdateItem &update = list.Add();
        update.Beschreibung = description;
        // A taken back update is first saved as available and then switched off, so that both
        // states pass through Save.
        update.Verfuegbar = isBuilt || isAvailable;
        if (isBuilt)
            dir.Write(description + u"/update_00002.zip"_s);
        list.Save();
        update.Verfuegbar = isAvailable;
        list.Save();
        list.MakeNewest(1, {});
        // No Save comes between, so MakeNewest must have stored its result itself.
        const TVakUpdates stored = Reloaded();
        ASSERT_EQ(stored.Count(), count);
        EXPECT_EQ(stored.Items(count - 1).UpdNr, number);
        EXPECT_EQ(stored.Items(1).Beschreibung, description);
        // The reference follows the entry being built: with a count of 3 it has become the last
        // one, 00003, while index 1 keeps the old entry with the same description.
        EXPECT_EQ(update.UpdNr, number);
    }
    // Known numbers alone also force a new one: 00002 was neither built nor available here, but
    // moves to index 2 as 00008, one above 00007.
    list.MakeNewest(1, {u"00007"_s, u"00007DE"_s}); // which media know from another list
    EXPECT_EQ(list.Items(2).GetZipFileName(), u"update_00008.zip"_s);
}

TEST_F(UpdateList, AllTextsComeBackFromTheFile)
{
    const QStringList descriptions{u"\"Neue\" Bremsen für Größe 3"_s, u"Hydraulik\tund\r\nMotor"_s, u"Łańcuch 🚜"_s};
    for (const QString &description : descriptions) {
        list.Clear();
        TVakUpdateItem &item = list.Add();
        item.Katalogkennung = u"HL"_s;
        item.Beschreibung = description;
        item.ExtCols = {u"a"_s, {}, u"c"_s, {}};
        TVakUpdateItem &prices = list.Add();
        prices.Typ = UpdateTypes::prices;
        prices.Verfuegbar = false;
        list.Save();

        const TVakUpdates read = Reloaded();
        ASSERT_EQ(read.Count(), 2);
        // Tabs and line breaks separate cells and rows, so each becomes one space, with \r\n
        // counting as one break.
        EXPECT_EQ(read.Items(0).Beschreibung, QString(description).replace(u"\r\n"_s, u" "_s).replace(u'\t', u' '));
        EXPECT_EQ(read.Items(0).Zipdatei, u"update_"_s + item.UpdNr + u".zip"_s);
        // An empty column in the middle keeps its place; empty ones at the end are dropped.
        EXPECT_EQ(read.Items(0).ExtCols, QStringList({u"a"_s, {}, u"c"_s}));
        // The table holds only the day, so the time, the fraction of the value, is lost.
        EXPECT_EQ(read.Items(0).Datum, std::floor(item.Datum));
        EXPECT_EQ(read.Items(1).Zipdatei, QString());
        EXPECT_FALSE(read.Items(1).Verfuegbar);
    }
}

// Viewers that were delivered long ago read the file in this form.
TEST_F(UpdateList, WritesTheTableThatOtherProgramsRead)
{
    TVakUpdateItem &item = list.Add();
    item.Datum = CompactDateToDateTime(u"20260131"_s);
    item.Beschreibung = u"Größe"_s;
    item.Groesse = u"[20 KByte]"_s;
    item.ExtCols = {u"NeedAdmin=1"_s};
    list.Save();
    const QList<QByteArray> lines = Content().split('\n');
    // Header, one row, and the empty piece after the final line break.
    ASSERT_EQ(lines.size(), 3);
    EXPECT_TRUE(lines[0].endsWith("\tExtCol1\r"));
    // Umlauts are single bytes here, not UTF-8. The literal is split because the e is a hex digit
    // and would otherwise be read as part of \xDF.
    EXPECT_EQ(lines[1], "00001\t\t20260131\tGr\xF6\xDF"
                        "e\tupdate_00001.zip\t1\tD\t[20 KByte]\tNeedAdmin=1\r");
}

TEST_F(UpdateList, WhatIsNoDateHidesNoUpdates)
{
    dir.Write(u"updates/update.txt"_s, "Nr\tK\tDatum\tB\tZ\tv\tTyp\r\n1\tHL\t20261301\tx\ty\t1\tD\r\n"
                                       "2\tHL\t20260131\tx\ty\t1\tD\r\n");
    ASSERT_TRUE(list.Load());
    ASSERT_EQ(list.Count(), 2);
    // Month 13 is no date, so the row stays and gets the current time; 0.01 days allow about 14
    // minutes.
    EXPECT_NEAR(list.Items(0).Datum, Now(), 0.01);
    EXPECT_EQ(FromDateTime(list.Items(1).Datum).date(), QDate(2026, 1, 31));
}

TEST_F(UpdateList, ATableThatCannotBeReadLeavesTheList)
{
    list.Add();
    list.Save();
    dir.Write(u"updates/update.txt"_s, "<html>\r\n<body>404</body>\r\n");
    EXPECT_FALSE(list.Load());
    list.Folder = dir.Path(u"nowhere"_s);
    EXPECT_FALSE(list.Load());
    EXPECT_EQ(list.Count(), 0);
}

TEST_F(UpdateList, TwoAuthorsKeepTheUpdatesOfEachOther)
{
    list.Add().Beschreibung = u"first"_s;
    list.Add().Beschreibung = u"second"_s;
    list.Save();
    TVakUpdates other = Reloaded();
    // The first list still holds the old text and 00002 when it saves below. As it changed neither
    // since its own save, the other's edit and deletion must win, while its new 00003 is added in
    // number order before 00009.
    other.Items(0).Beschreibung = u"changed by the other"_s;
    other.Delete(1);
    other.Add().UpdNr = u"00009"_s;
    other.Save();
    list.Add().Beschreibung = u"third"_s;
    list.Save();

    QStringList read;
    const TVakUpdates result = Reloaded();
    for (int i = 0; i < result.Count(); ++i)
        read << result.Items(i).UpdNr + u' ' + result.Items(i).Beschreibung;
    EXPECT_EQ(read, QStringList({u"00001 changed by the other"_s, u"00003 third"_s, u"00009 "_s}));

    // Who comes second with a number gets the next one.
    other.Add().UpdNr = u"00003"_s;
    TVakUpdateItem &late = other.Items(other.Count() - 1);
    // Asks for the file name while the number is still 00003, so that the name has to follow when
    // Save renumbers the entry to 00010.
    late.GetZipFileName();
    other.Save();
    EXPECT_EQ(late.UpdNr + late.GetZipFileName(), u"00010update_00010.zip"_s);
    EXPECT_EQ(Reloaded().Items(2).Beschreibung, u"third"_s);
    // Save must merge in place: callers keep references to entries across it.
    EXPECT_EQ(&other.Items(other.Count() - 1), &late);

    list.MergeOthersChanges();
    list.Add(); // not stored yet
    other.Add();
    other.Save();
    // Index 4 is 00011, the number that the first list has also given to its unsaved entry.
    // Although the row is gone again, that entry must move on to 00012.
    other.Delete(4); // who was quick has it
    other.Save();
    list.Save();
    EXPECT_EQ(list.Items(list.Count() - 1).UpdNr, u"00012"_s);
}

TEST_F(UpdateList, SizesComeFromTheArchives)
{
    TVakUpdateItem &item = list.Add();
    list.Save();
    // 20980 bytes are shown as 20 KByte. The size in bytes is read back from that text, hence 20 *
    // 1024 = 20480 and not the exact length.
    dir.Write(u"updates/"_s + item.Zipdatei, QByteArray(20 * 1024 + 500, 'x'));
    list.SetShowZipSize(true);
    EXPECT_EQ(item.Groesse, u"[20 KByte]"_s);
    EXPECT_EQ(item.GetSizeInBytes(), 20480);
    EXPECT_EQ(TVakUpdates::FormatZipSize(-1), u"[0 KByte]"_s);
    EXPECT_EQ(TVakUpdates::ParseZipSize(u"viel"_s), 0);
}

// Else it would count as installed until the program ends.
TEST_F(UpdateList, ThatAnUpdateIsInstalledIsNeverKeptInMemoryAlone)
{
    const SmallDisk disk(dir.Native(), 64);
    if (!disk)
        GTEST_SKIP() << "disks cannot be mounted here";
    TVakConfigExe config;
    config.SetMainConfigFile(dir.Path(u"main.cvk"_s), true);
    QStringList numbers = {u"00001"_s};
    WriteUpdateList(config, numbers);
    // The first number has to be stored before the disk is full, so that there is an old value to
    // find after the failed write.
    disk.Fill();
    numbers << u"00002"_s;
    EXPECT_THROW(WriteUpdateList(config, numbers), CVException);
    EXPECT_EQ(config.Read(Settings::installedUpdates), QStringList(u"00001"_s));
}
