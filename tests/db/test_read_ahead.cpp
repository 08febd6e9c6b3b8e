/*
 * Checks that rows fetched in advance give the same answers as asking the database for each one.
 * ReadFor takes a function and learns from its questions what to fetch, while Read is given the
 * keys directly. From then on the database object itself answers from the kept rows, until the
 * ReadAhead is destroyed. Each test runs once for each of the two database types.
 */
#include "support/catalogue/test_catalogue.h"

#include "db/read_ahead.h"

// The rows are deleted once they were read, so whatever is found then was not asked for one by one.
class ReadAheadOf : public testing::TestWithParam<const char *>
{
};
INSTANTIATE_TEST_SUITE_P(Databases, ReadAheadOf, testing::Values("H2Database", "MySQLNative"));

TEST_P(ReadAheadOf, ReadsAtOnceWhatIsAskedForRowByRow)
{
    TestCatalogue catalogue(QString::fromLatin1(GetParam()));
    TVakDbs &database = catalogue.database;
    constexpr int count = 250;
    const QStringList partKey = {PartNumber, u"M_VER"_s};
    for (int i = 1; i <= count; ++i) {
        const QString number = QString::number(i);
        // Part 5 names part B5 in M_BESTNR, so the second key is unknown until the first row has
        // been read.
        database.InsertRecord(PartTable, {{PartNumber, number}, {u"M_VER"_s, {}}, {u"M_BESTNR"_s, u"B"_s + number}},
                              nullptr);
        database.InsertRecord(PartTable, {{PartNumber, u"B"_s + number}, {u"M_VER"_s, {}}}, nullptr);
    }
    // Each answer leads to the next question.
    const auto countFound = [&] {
        int found = 0;
        // Number 0 has no row. It is asked for all the same and must not be counted, so 250 of the
        // 251 questions succeed.
        for (int i = 0; i <= count; ++i) {
            TVakRecord part, other;
            if (database.GetRecord(part, PartTable, partKey, {QString::number(i), {}}) &&
                database.GetRecord(other, PartTable, partKey, {part.Value(u"M_BESTNR"_s), {}}))
                ++found;
        }
        return found;
    };
    {
        ReadAhead readAhead(database);
        // Reading only the keys asked for at first would not do: the keys with B appear only once
        // the first rows are there.
        readAhead.ReadFor(countFound);
        database.DeleteAllRecords(PartTable);
        EXPECT_EQ(countFound(), count);
        // Added after the reading, under a key that was not asked for. It must be looked up in the
        // database, not taken as missing because the kept rows lack it.
        database.InsertRecord(PartTable, {{PartNumber, u"new"_s}}, nullptr);
        EXPECT_TRUE(database.RecordExists(PartTable, {PartNumber}, {u"new"_s}));
        TVakRecord part;
        EXPECT_TRUE(database.GetRecord(part, PartTable, partKey, {u"new"_s, {}})) << "nobody has asked for it before";
    }
    // With the ReadAhead gone the questions reach the emptied table again.
    EXPECT_EQ(countFound(), 0);
}

TEST_P(ReadAheadOf, FindsEachRowOnceHoweverOftenItIsAskedFor)
{
    TestCatalogue catalogue(QString::fromLatin1(GetParam()));
    TVakDbs &database = catalogue.database;
    constexpr int count = 250;
    for (int i = 0; i < count; ++i)
        database.InsertRecord(PartTable, {{PartNumber, QString::number(i)}}, nullptr);
    const auto countScrews = [&] {
        int found = 0;
        for (int i = 0; i < count; ++i) {
            TVakRecords parts;
            // Every odd number asks for part 7, so one key comes up 125 times. If its row were
            // kept once per question, the sum would exceed 250.
            found += database.GetRecords(parts, PartTable, {PartNumber}, {i % 2 ? u"7"_s : QString::number(i)});
        }
        return found;
    };
    ReadAhead readAhead(database);
    readAhead.ReadFor(countScrews);
    EXPECT_EQ(countScrews(), count);
}

// Servers are asked for lists of each field, which also find what an earlier block has read.
TEST_P(ReadAheadOf, FindsEachVersionOnceAcrossItsBlocks)
{
    TestCatalogue catalogue(QString::fromLatin1(GetParam()));
    TVakDbs &database = catalogue.database;
    QList<QStringList> keys;
    const auto add = [&](int first, int last, const QString &version) {
        for (int i = first; i <= last; ++i) {
            keys << QStringList{QString::number(i), version};
            database.InsertRecord(PartTable, {{PartNumber, QString::number(i)}, {u"M_VER"_s, version}}, nullptr);
        }
    };
    // Numbers 1 to 100 exist with an empty version and with A, 101 to 120 only with the empty one.
    // Asking for lists of numbers and versions finds every combination, so a row can turn up for
    // more than one block.
    add(1, 120, {});
    add(1, 100, u"A"_s);
    ReadAhead readAhead(database);
    readAhead.Read(PartTable, {PartNumber, u"M_VER"_s}, keys);
    database.DeleteAllRecords(PartTable);
    for (const QStringList &key : std::as_const(keys)) {
        TVakRecords parts;
        // None would mean that a key was not read, two that a row was kept twice.
        EXPECT_EQ(database.GetRecords(parts, PartTable, {PartNumber, u"M_VER"_s}, key), 1) << key[0].toStdString();
    }
}
