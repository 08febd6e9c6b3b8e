#include "support/catalogue/test_catalogue.h"

TEST(NativeDatabase, StoresAndReadsRows)
{
    TestCatalogue catalogue;
    TVakDbsExe &database = catalogue.database;
    TVakRecords records;
    for (int i = 0; i < 1000; ++i)
        records.Add({{u"M_MATNR"_s, QString::number(i)}, {u"M_VER"_s, u"A"_s}, {u"M_BESTNR"_s, u"Größe 😀"_s}});
    QStringList warnings;
    database.InsertRecords(u"MAT"_s, records, &warnings);
    EXPECT_EQ(warnings, QStringList());
    EXPECT_EQ(database.GetTableRecordCount(u"MAT"_s), 1000);
    TVakRecord record;
    ASSERT_TRUE(database.GetRecord(record, u"MAT"_s, {u"M_MATNR"_s, u"M_VER"_s}, {u"77"_s, u"A"_s}));
    EXPECT_EQ(record.Value(u"M_BESTNR"_s), u"Größe 😀"_s);
    EXPECT_EQ(database.GetAllRecords(records, u"MAT"_s), 1000);
}
