/*
 * Runs the same expectations against four types of database, so that callers of TVakDbsExe get the
 * same results whichever one is behind it. The fixture builds a catalogue of the type that the
 * test parameter names, and the tests work through its `database`. Rows go in as TVakRecord values
 * and come back through the reading calls or an open query; part numbers are compared as sorted
 * lists, so that the order in which a server returns them does not matter. The last test is not
 * repeated per type: it asks about drivers.
 */
#include "support/catalogue/test_catalogue.h"

#include "db/backend_base.h"
#include "support/java_test.h"

namespace
{
const QString version = u"M_VER"_s;
const QString orderNumber = u"M_BESTNR"_s;
const QStringList materialKey = {PartNumber, version};

// The version is A for each row made here, so two calls with the same value make the same key. The
// tests of duplicates rely on that.
TVakRecord Material(const QString &value, const QString &order = {})
{
    return {{PartNumber, value}, {version, u"A"_s}, {orderNumber, order}};
}

// What every type of database must do.
struct NativeDatabase : testing::TestWithParam<QString> {
    QStringList Numbers(const TVakRecords &records) const // sorted
    {
        QStringList numbers;
        for (const TVakRecord &record : records)
            numbers << record.Value(PartNumber);
        numbers.sort();
        return numbers;
    }
    QStringList Numbers()
    {
        TVakRecords records;
        database.GetAllRecords(records, PartTable);
        return Numbers(records);
    }
    QByteArray ReadImage(const QString &name)
    {
        TFastMemoryStream stream;
        database.ReadBlob(u"POOL"_s, {u"P_IMAGES"_s}, {name}, u"P_DATA"_s, stream);
        return stream.Data();
    }

    // Must stand before `database`, which refers to a member of it: members are made in the order
    // of their declaration.
    TestCatalogue catalogue{GetParam()};
    TVakDbsExe &database = catalogue.database;
};

INSTANTIATE_TEST_SUITE_P(Types, NativeDatabase,
                         testing::Values(u"H2Database"_s, u"MySQLNative"_s, u"ADOMSSQL"_s, u"OracleNative"_s),
                         [](const auto &test) { return test.param.toStdString(); });
} // namespace

TEST_P(NativeDatabase, StoresAndReadsRows)
{
    TVakRecords records;
    for (int i = 0; i < 1000; ++i)
        records.Add(Material(QString::number(i), u"Größe 😀"_s));
    QStringList warnings;
    EXPECT_EQ(database.InsertRecords(PartTable, records, &warnings), 1000);
    EXPECT_EQ(warnings, QStringList());
    EXPECT_EQ(database.GetTableRecordCount(PartTable), 1000);

    TVakRecord record;
    ASSERT_TRUE(database.GetRecord(record, PartTable, materialKey, {u"77"_s, u"A"_s}));
    EXPECT_EQ(record.Value(orderNumber), u"Größe 😀"_s);
    EXPECT_EQ(record.Value(u"T_STAMP"_s).size(), 8);
    EXPECT_EQ(record.Value(u"M_STATUS"_s), QString());
    EXPECT_FALSE(database.GetRecord(record, PartTable, materialKey, {u"77"_s, u"B"_s}));
    EXPECT_TRUE(database.RecordExists(PartTable, {PartNumber}, {u"999"_s}));
    EXPECT_FALSE(database.RecordExists(PartTable, {PartNumber}, {u"1000"_s}));

    database.UpdateRecord(PartTable, materialKey, {u"77"_s, u"A"_s}, {{orderNumber, u"new"_s}}, nullptr);
    database.DeleteRecords(PartTable, materialKey, {u"78"_s, u"A"_s});
    EXPECT_EQ(database.GetRecords(records, PartTable, {orderNumber}, {u"new"_s}), 1);
    database.UpdateRecord(PartTable, {PartNumber}, {u"77"_s}, {{orderNumber, {}}}, nullptr);
    // Two single quotes as a value ask for an empty field. Row 77 is the one match, since its
    // order number has just been cleared.
    EXPECT_EQ(database.GetRecordsByAnyFields(records, PartTable, {orderNumber}, {u"''"_s}, false), 1);
    EXPECT_EQ(database.GetAllRecords(records, PartTable), 999);
    // No key fields and no values mean each row, hence 999 hits.
    database.UpdateRecord(PartTable, {}, {}, {{u"M_STATUS"_s, u"1"_s}}, nullptr);
    EXPECT_EQ(database.GetRecords(records, PartTable, {u"M_STATUS"_s}, {u"1"_s}), 999);
    const ExpectedJavaErrors expected;
    EXPECT_THROW(database.InsertRecord(PartTable, Material(u"77"_s), nullptr), CVException);
    // A field name that holds SQL must be refused and not become part of the statement. The count
    // at the end shows that the table is still there.
    EXPECT_THROW(database.InsertRecord(PartTable, {{u"M_MATNR) values ('x'); drop table mat; --"_s, u"1"_s}}, nullptr),
                 CVException);
    // Two fields with one value do not fit, nor does a value without a field. Were the second call
    // carried out without its condition, it would empty the table.
    EXPECT_THROW(database.CreateAbfrage(PartTable, materialKey, {u"1"_s}), CVException);
    EXPECT_THROW(database.DeleteRecords(PartTable, {}, {u"1"_s}), CVException);
    EXPECT_EQ(database.GetTableRecordCount(PartTable), 999);
}

TEST_P(NativeDatabase, RollsBackEachLevelAlone)
{
    database.StartTransaction();
    database.InsertRecord(PartTable, Material(u"outer"_s), nullptr);
    // Opens level 2. Its rollback takes `inner` and the row in NOTIZ with it, though they lie in
    // two databases, and leaves `outer`, which belongs to level 1.
    database.StartTransaction();
    database.InsertRecord(PartTable, Material(u"inner"_s), nullptr);
    database.InsertRecord(u"NOTIZ"_s, {{u"N_LFDNR"_s, u"1"_s}}, nullptr); // lies in the user's database
    EXPECT_EQ(database.GetTableRecordCount(u"NOTIZ"_s), 1);
    database.RollbackTransaction();
    EXPECT_EQ(Numbers(), QStringList{u"outer"_s});
    EXPECT_EQ(database.GetTableRecordCount(u"NOTIZ"_s), 0);
    database.StartTransaction();
    database.InsertRecord(PartTable, Material(u"second"_s), nullptr);
    database.CommitTransaction();
    EXPECT_EQ(database.GetTransactionLevel(), 1);
    database.CommitTransaction();
    // One commit more than there are levels does nothing: the level stays at 0 and does not fall
    // below it.
    database.CommitTransaction();
    EXPECT_EQ(database.GetTransactionLevel(), 0);
    EXPECT_EQ(Numbers(), QStringList({u"outer"_s, u"second"_s}));

    database.StartTransaction();
    database.DeleteAllRecords(PartTable);
    TVakRecords records;
    // Two rows of one key: the second fails and the first must go with it. Within the transaction
    // the table stays empty, as the deletion still counts. After the rollback `outer` and `second`
    // are back, and the same failure outside a transaction leaves just these two.
    records.Add(Material(u"a"_s));
    records.Add(Material(u"a"_s));
    const ExpectedJavaErrors expected;
    EXPECT_THROW(database.InsertRecords(PartTable, records, nullptr), CVException);
    EXPECT_EQ(Numbers(), QStringList());
    database.RollbackTransaction();
    EXPECT_THROW(database.InsertRecords(PartTable, records, nullptr), CVException);
    EXPECT_EQ(Numbers(), QStringList({u"outer"_s, u"second"_s}));

    // Disconnecting stores what is open.
    database.StartTransaction();
    database.InsertRecord(PartTable, Material(u"third"_s), nullptr);
    database.SetConnected(false);
    EXPECT_EQ(database.GetTransactionLevel(), 0);
    database.SetConnected(true);
    EXPECT_EQ(database.GetTableRecordCount(PartTable), 3);
}

TEST_P(NativeDatabase, CutsValuesButNotPatterns)
{
    const QString full(24, u'x');
    QStringList warnings;
    database.InsertRecord(PartTable, Material(full + u"yz"_s), &warnings);
    ASSERT_EQ(warnings.size(), 1);
    EXPECT_TRUE(warnings[0].contains(full + u"yz"_s)) << qPrintable(warnings[0]);
    EXPECT_EQ(Numbers(), QStringList{full});
    // Values that are searched for are cut as stored ones are, so a text with the same first 24
    // characters finds the row, whatever follows them.
    EXPECT_TRUE(database.RecordExists(PartTable, {PartNumber}, {full + u"other"_s}));
    database.UpdateRecord(PartTable, {PartNumber}, {full + u"yz"_s}, {{orderNumber, u"found"_s}}, nullptr);
    EXPECT_TRUE(database.RecordExists(PartTable, {orderNumber}, {u"found"_s}));
    EXPECT_FALSE(database.ValueFitsField(full + u'y', PartTable, PartNumber));
    QString cut;
    EXPECT_FALSE(database.TruncateValueToField(u"ab"_s + full, PartTable, PartNumber, false, cut));
    EXPECT_EQ(cut, full);
    // A character of two units stays whole or goes.
    const QString screw = u"\U0001F529"_s;
    for (const bool keepStart : {true, false}) {
        // 23 units and a pair make 25, one too many for the field. Cutting one unit would leave
        // half a character, so the pair goes as a whole and 23 units remain.
        const QString rest = full.chopped(1);
        database.TruncateValueToField(keepStart ? rest + screw : screw + rest, PartTable, PartNumber, keepStart, cut);
        EXPECT_EQ(cut, rest);
    }
    for (const QString &field : {PartNumber, PartNumber.toLower()}) {
        EXPECT_TRUE(database.FieldExists(PartTable, field));
        EXPECT_TRUE(database.DbFieldExists(PartTable, field));
        EXPECT_FALSE(database.ValueFitsField(full + u'y', PartTable, field));
    }

    TVakRecords records;
    for (const QString &value : {u"50%_A"_s, u"50x_A"_s, u"50\\A"_s, u"0123456789"_s})
        records.Add(Material(value));
    database.InsertRecords(PartTable, records, nullptr);
    // Asks in two ways that must agree. The limit of 10 cuts nothing, as the table holds five
    // rows. The second call has to fill `found` anew, or its rows would be there twice.
    const auto find = [&](const QString &pattern) {
        TVakRecords found;
        database.GetRecordsMax(found, PartTable, {PartNumber}, {pattern}, 10);
        const QStringList numbers = Numbers(found);
        database.GetRecordsLikeByAnyFields(found, PartTable, {PartNumber}, {pattern}, true);
        EXPECT_EQ(Numbers(found), numbers) << qPrintable(pattern);
        return numbers;
    };
    // Here * and ? are the wildcards. Were % one as well, 50x_A and 50\A would be found, too.
    EXPECT_EQ(find(u"50%*"_s), QStringList{u"50%_A"_s});
    EXPECT_EQ(find(u"50?_A"_s), QStringList({u"50%_A"_s, u"50x_A"_s}));
    EXPECT_EQ(find(u"50\\*"_s), QStringList{u"50\\A"_s});
    EXPECT_EQ(find(u"*5678901234567890123456789012345*"_s), QStringList()); // longer than the column
    database.DeleteRecordsLike(PartTable, {PartNumber}, {u"0123456789012345678901234*"_s});
    database.DeleteRecordsLike(PartTable, {PartNumber}, {u"50%*"_s});
    // As a wildcard the underscore would match the backslash of 50\A. Taken as itself it matches
    // no row, and no order number becomes `hit`.
    database.UpdateRecordLike(PartTable, {PartNumber}, {u"50_A"_s}, {{orderNumber, u"hit"_s}}, nullptr);
    EXPECT_EQ(Numbers(), QStringList({u"0123456789"_s, u"50\\A"_s, u"50x_A"_s, full}));
    EXPECT_EQ(database.GetRecords(records, PartTable, {orderNumber}, {u"hit"_s}), 0);
}

TEST_P(NativeDatabase, SelectsKeyRanges)
{
    TVakRecords records;
    for (const char *key : {"1 5 0", "1 5 1", "1 6 9", "1 6 a", "2 0 0"}) {
        const QStringList parts = QString::fromLatin1(key).split(u' ');
        records.Add({{u"K_VARI"_s, parts[0]}, {u"K_VER"_s, parts[1]}, {u"K_LFDNR"_s, parts[2]}});
    }
    database.InsertRecords(u"KATALOG"_s, records, nullptr);
    const QStringList fields = {u"K_VARI"_s, u"K_VER"_s, u"K_LFDNR"_s};
    struct Case {
        QStringList from;
        QStringList to;
        int maxRows;
        QString expected;
    };
    // Keys are compared as a whole, field after field: 2 0 0 lies behind 1 5 1 although its second
    // and third fields are smaller. Both bounds belong to the range, so equal bounds give one row.
    // An empty bound leaves its end open, and a maximum of 0 sets no limit.
    for (const Case &range : {Case{{u"1"_s, u"5"_s, u"1"_s}, {u"1"_s, u"6"_s, u"9"_s}, 0, u"151 169"_s},
                              {{u"1"_s, u"5"_s, u"1"_s}, {}, 0, u"151 169 16a 200"_s},
                              {{}, {u"1"_s, u"6"_s, u"9"_s}, 2, u"150 151"_s},
                              {{u"2"_s, u"0"_s, u"0"_s}, {u"2"_s, u"0"_s, u"0"_s}, 0, u"200"_s},
                              {{}, {}, 0, u"150 151 169 16a 200"_s}}) {
        QStringList found;
        const OpenQuery query(
            database, database.CreateAbfrageFromTo(u"KATALOG"_s, fields, range.from, range.to, fields, range.maxRows));
        // A new query already stands on its first row, so the end is tested before anything is
        // read.
        for (; !database.IsEof(query); database.NextRecord(query))
            found << database.GetFieldValueByIndex(query, 0) + database.GetFieldValueByName(query, u"k_ver"_s) +
                         database.GetFieldValueByIndex(query, 2);
        EXPECT_EQ(found.join(u' '), range.expected);
    }
}

TEST_P(NativeDatabase, KeepsBlobsThatCannotBeReplaced)
{
    const QStringList key = {u"P_IMAGES"_s};
    const QStringList value = {u"a"_s};
    database.InsertRecord(u"POOL"_s, {{key[0], value[0]}}, nullptr);
    const QByteArray picture = QByteArray(300'000, 'p') + '\0' + "end";
    QStringList messages;
    catalogue.folder.Write(u"a.png"_s, picture);
    database.WriteBlobFromFile(u"POOL"_s, key, value, u"P_DATA"_s, catalogue.folder.Path(u"a.png"_s), &messages);
    EXPECT_EQ(messages, QStringList());
    EXPECT_EQ(ReadImage(u"a"_s), picture);

    // Rows that were read carry a text in place of their blob.
    TVakRecord record;
    ASSERT_TRUE(database.GetRecord(record, u"POOL"_s, key, value));
    EXPECT_EQ(record.Value(u"P_DATA"_s), u"(BLOB)"_s);
    // Saving the record as it was read must not put that text in place of the picture, nor into
    // the new row b.
    database.UpdateRecord(u"POOL"_s, key, value, record, nullptr);
    record.SetValue(key[0], u"b"_s);
    database.InsertRecord(u"POOL"_s, record, nullptr);
    EXPECT_EQ(ReadImage(u"b"_s), QByteArray());

    database.WriteBlobFromFile(u"POOL"_s, key, value, u"P_DATA"_s, catalogue.folder.Path(u"none.png"_s), &messages);
    EXPECT_EQ(messages.size(), 1);
    const qint64 limit = database.GetVakDbsDataBase()->GetMaxBlobSize();
    // Tried just where the limit is below 2 GB, as the stream has to hold one byte more than the
    // limit.
    if (limit < std::numeric_limits<qint32>::max()) {
        TFastMemoryStream tooLong;
        tooLong.SetSize(limit + 1);
        database.WriteBlobFromStream(u"POOL"_s, key, value, u"P_DATA"_s, tooLong, &messages);
        EXPECT_EQ(messages.size(), 2);
    }
    EXPECT_EQ(ReadImage(u"a"_s), picture);
    EXPECT_TRUE(database.ReadBlobToFile(u"POOL"_s, key, value, u"P_DATA"_s, catalogue.folder.Path(u"copy.png"_s)));
    EXPECT_EQ(catalogue.folder.Read(u"copy.png"_s), picture);
    database.WriteBlobFromFile(u"POOL"_s, key, value, u"P_DATA"_s, {}, nullptr);
    EXPECT_EQ(ReadImage(u"a"_s), QByteArray());
}

TEST_P(NativeDatabase, FiltersEveryRowAndTellsOfChanges)
{
    QStringList events;
    database.SetOnDbsNotification([&](DbNotificationKind kind, const QString &, const TVakRecord *record,
                                      const QStringList *fields, const QStringList *) {
        events << QString::number(kind) + (record ? u"r"_s : QString()) + (fields ? u"k"_s : QString());
    });
    TVakRecords records;
    for (const QString &value : {u"1"_s, u"2"_s, u"3"_s, u"4"_s})
        records.Add(Material(value));
    database.InsertRecords(PartTable, records, nullptr);
    database.UpdateRecord(PartTable, {PartNumber}, {u"1"_s}, {{version, u"B"_s}}, nullptr);
    database.DeleteAllRecords(u"KATALOG"_s);
    // The batch sends kind 0 for its four rows and then kind 1 for all four, not in pairs. The
    // update sends 2 and 3 with record and fields, the deletion of a whole table 4 and 5 with
    // neither.
    EXPECT_EQ(events.join(u' '), u"0r 0r 0r 0r 1r 1r 1r 1r 2rk 3rk 4 5"_s);

    database.SetOnDbsFilter([](IVakDbsNat &sender, const QString &table, DbQuery query, bool &skip) {
        EXPECT_EQ(table, PartTable);
        skip = skip || sender.GetFieldValueByName(query, PartNumber) < u"4"_s;
    });
    EXPECT_EQ(Numbers(), QStringList{u"4"_s});
    {
        // Opening the query passes over the filtered rows, so it stands on the last one at once.
        // The count is still four, as it includes the rows that the filter hides.
        const OpenQuery query(database, database.CreateAbfrageTable(PartTable, {PartNumber}, 0));
        ASSERT_FALSE(database.IsEof(query));
        EXPECT_EQ(database.GetFieldValueByName(query, PartNumber), u"4"_s);
        EXPECT_EQ(database.GetAbfrageRecordCount(query), 4);
        database.NextRecord(query);
        EXPECT_TRUE(database.IsEof(query));
    }
    // Has to go first: the filter hides row 2, so the last expectation would hold whatever the
    // stamp does.
    database.SetOnDbsFilter({});
    // Lets the given stamp be stored in place of the current time. A row with the stamp DEL counts
    // as deleted and is found no more.
    database.SetKeepTimeStamp(true);
    database.UpdateRecord(PartTable, {PartNumber}, {u"2"_s}, {{u"T_STAMP"_s, u"DEL"_s}}, nullptr);
    EXPECT_EQ(database.GetRecords(records, PartTable, {PartNumber}, {u"2"_s}), 0);
}

TEST_P(NativeDatabase, MakesTablesAsTheyAreDescribed)
{
    for (const TVakDataBaseTable &table : *catalogue.config.GetDataBaseDescription()) {
        QStringList messages;
        EXPECT_TRUE(database.CheckTableStructure(table.name, &messages, false)) << qPrintable(messages.join(u'\n'));
        EXPECT_TRUE(database.CheckTableIndexes(table.name, &messages, true)) << qPrintable(messages.join(u'\n'));
    }
    quint8 type = 0;
    int length = 0;
    bool caseInsensitive = false;
    ASSERT_TRUE(database.GetFieldInfo(PartTable, u"M_BESTFLAG"_s, type, length, caseInsensitive, true));
    // The type has to be that of the description: the scripts for the servers make such a field a
    // text of one character, which alone would not tell it from other texts.
    EXPECT_EQ(type, dtBoolean);
    EXPECT_FALSE(database.FieldExists(PartTable, u"NONE"_s));
    EXPECT_FALSE(database.TableExists(u"NONE"_s));

    database.InsertRecord(PartTable, Material(u"1"_s), nullptr);
    ASSERT_TRUE(database.CreateDatabase(true));
    database.SetConnected(true);
    EXPECT_EQ(database.GetTableRecordCount(PartTable), 0);
    EXPECT_TRUE(database.TableExists(u"NOTIZ"_s));
}

TEST(DatabaseTypes, SayWhichDriversAreMissing)
{
    TestCatalogue catalogue;
    TVakDbsExe &database = catalogue.database;
    QStringList ids;
    QStringList names;
    database.GetDatabaseTypes(ids, names, false);
    EXPECT_EQ(ids, QStringList({u"H2Database"_s, u"ADOMSSQL"_s, u"OracleNative"_s, u"MySQLNative"_s}));
    database.GetDatabaseTypes(ids, names, true);
    EXPECT_EQ(ids, QStringList());
    EXPECT_TRUE(database.IsCurrentDBDriverAvailable());
    EXPECT_TRUE(database.IsDBDriverAvailable(u"MySQLNative"_s));
    EXPECT_TRUE(database.GetDBDriverErrorText(u"ADOMSSQL"_s).contains(u"2.7"_s));

    const auto missing = [] { return false; };
    // Puts another function in the place of the driver check and restores the real one at the end,
    // as later tests use the same table of types. The plus turns the lambda into a plain function
    // pointer, so that both arguments have one type.
    const QScopedValueRollback driver(GetBackEndTypes().at(u"OracleNative"_s).isDriverInstalled, +missing);
    database.SetConnected(false);
    catalogue.config.WriteString(u"DATABASE\\TYP"_s, u"OracleNative"_s);
    EXPECT_THROW(database.SetConnected(true), CVException);
    EXPECT_FALSE(database.GetConnected());
}
