/*
 * Checks that a database reached through a record of host functions answers like the database
 * itself. AskEverything runs the same writes, reads, blob transfers and questions about the
 * structure on both, and Answers compares the results line by line. Each run needs a fresh
 * TestCatalogue, as the steps change it and build on each other. OfferDatabase fills the function
 * record, which is then given to TVakDbsDll. The last test covers an absent host and one that
 * offers no function.
 */
#include "host/library/database_functions.h"
#include "hostlink/answers.h"
#include "hostlink/host_database.h"
#include "support/catalogue/test_catalogue.h"

#include "db/model/sql_select.h"

namespace
{
// Lists of values for this key have to follow the same order, number before version.
const QStringList key = {u"M_MATNR"_s, u"M_VER"_s};

// The version is the same for each part, so a query for version A finds the whole set.
TVakRecord Part(const QString &number, const QString &orderNumber)
{
    return {{u"M_MATNR"_s, number}, {u"M_VER"_s, u"A"_s}, {u"M_BESTNR"_s, orderNumber}};
}

// Walks the opened query to its end and notes the count first, then each record as a whole, by
// field name and by index. These are separate calls to the host, so each of them has to see the
// current record.
void AddQuery(Answers &answers, const char *question, TVakDbs &database, DbQuery opened)
{
    const OpenQuery query(database, opened);
    answers.Add(question, database.GetAbfrageRecordCount(query));
    for (; !database.IsEof(query); database.NextRecord(query)) {
        TVakRecord record;
        database.GetAbfrageRecord(query, record);
        answers.Add(question, record);
        answers.Add(question, database.GetFieldValueByName(query, u"M_BESTNR"_s));
        answers.Add(question, database.GetFieldValueByIndex(query, 0));
    }
}

// Leaves the parts that Read asks for. Of 1, 2, 3, 4, 5 and 30, the pattern 3* empties the order
// number of 3 and 30, then 4 is deleted by its key and 30 by the pattern ?0. So 1, 2, 3 and 5
// remain.
void Write(Answers &answers, TVakDbs &database)
{
    QStringList warnings;
    database.StartTransaction();
    database.InsertRecord(u"MAT"_s, Part(u"1"_s, u"Größe 😀"_s), &warnings);
    answers.Add("level", database.GetTransactionLevel());
    // Takes part 1 back, as otherwise inserting it again below would fail as a duplicate.
    database.RollbackTransaction();
    answers.Add("after rollback", database.GetTableRecordCount(u"MAT"_s));

    database.InsertRecord(u"MAT"_s, Part(u"1"_s, QString(500, u'x')), &warnings);
    TVakRecords parts;
    for (const char *number : {"2", "3", "4", "5", "30"})
        parts.Add(Part(QLatin1StringView(number), u"b"_s + QLatin1StringView(number)));
    answers.Add("inserted", database.InsertRecords(u"MAT"_s, parts, &warnings));
    database.UpdateRecord(u"MAT"_s, key, {u"2"_s, u"A"_s}, {{u"M_BESTNR"_s, u"Ä_%"_s}}, &warnings);
    database.UpdateRecordLike(u"MAT"_s, {u"M_MATNR"_s}, {u"3*"_s}, {{u"M_BESTNR"_s, u""_s}}, &warnings);
    database.DeleteRecords(u"MAT"_s, key, {u"4"_s, u"A"_s});
    database.DeleteRecordsLike(u"MAT"_s, {u"M_MATNR"_s}, {u"?0"_s});
    answers.Add("warnings", warnings);
    // The message of the exception is noted, so the text of a database error has to cross the host
    // functions unchanged.
    answers.AddFailure("twice", [&] { database.InsertRecord(u"MAT"_s, Part(u"1"_s, u"a"_s), nullptr); });
    answers.AddFailure("no table", [&] { database.DeleteAllRecords(u"NOTHING"_s); });

    database.SetKeepTimeStamp(true);
    answers.Add("keeps time stamp", database.GetKeepTimeStamp());
    // Switched back so that the later writes are made as usual.
    database.SetKeepTimeStamp(false);
}

// Relies on what Write has left: part 2 is there, 3 has an empty order number and 4 is gone.
void Read(Answers &answers, TVakDbs &database)
{
    TVakRecord record;
    answers.Add("found", database.GetRecord(record, u"MAT"_s, key, {u"2"_s, u"A"_s}));
    answers.Add("record", record);
    answers.Add("not found", database.GetRecord(record, u"MAT"_s, key, {u"99"_s, u"A"_s}));
    answers.Add("exists", database.RecordExists(u"MAT"_s, key, {u"3"_s, u"A"_s}));
    answers.Add("does not exist", database.RecordExists(u"MAT"_s, key, {u"4"_s, u"A"_s}));
    TVakRecords records;
    database.GetAllRecords(records, u"MAT"_s);
    answers.Add("all", records);
    database.GetRecords(records, u"MAT"_s, {u"M_VER"_s}, {u"A"_s});
    answers.Add("some", records.Count());
    // The stored value of part 2 is Ä_%, so finding it needs a comparison that ignores case for an
    // umlaut too.
    database.GetRecordsByAnyFields(records, u"MAT"_s, {u"M_BESTNR"_s}, {u"ä_%"_s}, true);
    answers.Add("any case", records);
    // Two key fields but one value: the call must fail with the same message on both ways.
    answers.AddFailure("lists of different length", [&] { database.GetRecords(records, u"MAT"_s, key, {u"1"_s}); });

    AddQuery(answers, "by key", database, database.CreateAbfrage(u"MAT"_s, {u"M_VER"_s}, {u"A"_s}, {u"M_BESTNR"_s}));
    AddQuery(answers, "by key, unlimited", database, database.CreateAbfrageMax(u"MAT"_s, key, {u"1"_s, u"A"_s}, 0));
    AddQuery(answers, "table", database, database.CreateAbfrageTable(u"MAT"_s, {u"M_MATNR"_s}, 0));
    AddQuery(answers, "range", database,
             database.CreateAbfrageFromTo(u"MAT"_s, {u"M_MATNR"_s}, {u"2"_s}, {u"3"_s}, {u"M_MATNR"_s}, 0));
    TSqlSelect select;
    select.SetMainTable(u"MAT"_s);
    AddQuery(answers, "select", database, database.CreateAbfrageSql(select));
    answers.AddFailure("damaged SQL", [&] { database.CreateAbfrageSqlString(u"select from"_s, {}, {}); });
}

// The record is inserted first, since a blob is written into an existing one. Reading before
// anything was written shows the answer for an empty field.
void UseBlobs(Answers &answers, TVakDbs &database, const StoredTempDir &folder)
{
    const QStringList enumKey = {u"E_NAME"_s, u"E_TOKEN"_s};
    const QStringList first = {u"Werk"_s, u"1"_s};
    QStringList warnings;
    database.InsertRecord(u"ENUM"_s, {{enumKey[0], first[0]}, {enumKey[1], first[1]}}, nullptr);
    const QString blobField = u"E_ICONDATA"_s;
    answers.Add("no blob", database.ReadBlobToFile(u"ENUM"_s, enumKey, first, blobField, folder.Path(u"none"_s)));

    // Zero bytes show that the content is passed with its length; handed over as a text it would
    // end at once.
    const QByteArray content(100'000, '\0');
    database.WriteBlobFromFile(u"ENUM"_s, enumKey, first, blobField, folder.Write(u"blob"_s, content), &warnings);
    TFastMemoryStream stream;
    stream.open(QIODevice::ReadWrite);
    answers.Add("blob", database.ReadBlob(u"ENUM"_s, enumKey, first, blobField, stream));
    answers.Add("as written", stream.Data() == content);
    // The stream still holds the 100,000 bytes that were read, and without emptying it they would
    // be stored along with abc.
    stream.SetSize(0);
    WriteToStream(stream, "abc", 3);
    database.WriteBlobFromStream(u"ENUM"_s, enumKey, first, blobField, stream, &warnings);
    answers.Add("to file", database.ReadBlobToFile(u"ENUM"_s, enumKey, first, blobField, folder.Path(u"copy"_s)));
    answers.Add("copy", QString::fromLatin1(folder.Read(u"copy"_s)));
    answers.Add("warnings", warnings);
}

// Must come after the other steps, because it creates the table MAT anew.
void AskForStructure(Answers &answers, TVakDbs &database)
{
    answers.Add("table", database.TableExists(u"MAT"_s));
    answers.Add("no table", database.TableExists(u"NOTHING"_s));
    answers.Add("field", database.FieldExists(u"MAT"_s, u"M_BESTNR"_s));
    for (const QString &field : {u"M_MATNR"_s, u"M_BESTNR"_s, u"M_NOTHING"_s}) {
        // Set again for each field, so that for the unknown M_NOTHING the noted type and length do
        // not come from the field before.
        quint8 type = 0;
        int length = 0;
        bool caseInsensitive = false;
        answers.Add("field info", database.GetFieldInfo(u"MAT"_s, field, type, length, caseInsensitive, true));
        answers.Add("type", type);
        answers.Add("length", length);
    }
    QStringList indexes;
    answers.Add("has indexes", database.GetTableIndexes(u"MAT"_s, indexes));
    answers.Add("indexes", indexes);
    const auto description = database.GetConfig().GetDataBaseDescription();
    database.CreateTable(*description->FindTable(u"MAT"_s), nullptr);
    // The count shows what has become of the parts that were in the table before.
    answers.Add("created anew", database.GetTableRecordCount(u"MAT"_s));

    QStringList ids;
    QStringList names;
    database.GetDatabaseTypes(ids, names, false);
    answers.Add("types", ids + names);
    answers.Add("features", database.GetDBFeatures());
    answers.Add("may create", database.HasCreateTablePermission());

    QString cut;
    answers.Add("fits", database.TruncateValueToField(u"short"_s, u"MAT"_s, u"M_BESTNR"_s, true, cut));
    answers.Add("short", cut);
    // Each ä is one character but two bytes in UTF-8, so both ways must agree on where the text is
    // cut.
    answers.Add("too long", database.TruncateValueToField(QString(600, u'ä'), u"MAT"_s, u"M_BESTNR"_s, true, cut));
    answers.Add("cut", cut);
    answers.Add("value fits", database.ValueFitsField(QString(600, u'ä'), u"MAT"_s, u"M_BESTNR"_s));
    answers.Add("names", {database.GetSqlTableName(u"MAT"_s), database.GetSqlFieldName(u"M_VER"_s),
                          database.GetSqlAliasName(u"MAT"_s), database.EncodeLikeValue(u"a*%"_s),
                          database.GetLikeEscapeClause(u"a%"_s)});
    // A quote is doubled inside an SQL text, so the answer has at least 40,000 characters and is
    // much longer than the question.
    answers.Add("long value", database.EncodeStringValue(QString(20'000, u'\'')));
}

Answers AskEverything(TVakDbs &database, const StoredTempDir &folder)
{
    Answers answers;
    answers.Add("connected", database.GetConnected());
    Write(answers, database);
    Read(answers, database);
    UseBlobs(answers, database, folder);
    AskForStructure(answers, database);
    // Disconnecting is the last step, since the questions before it need the connection.
    database.SetConnected(false);
    answers.Add("disconnected", database.GetConnected());
    return answers;
}
} // namespace

TEST(HostDatabase, AnswersAsTheDatabaseItself)
{
    TestCatalogue direct;
    const Answers expected = AskEverything(direct.database, direct.folder);
    // Makes sure that the direct run itself worked; two runs that fail alike would otherwise count
    // as equal.
    EXPECT_TRUE(expected.Lines().contains(u"exists: 1"_s) && expected.Lines().contains(u"copy: abc"_s));
    for (const bool older : {false, true}) {
        SCOPED_TRACE(older ? "older host" : "host");
        TestCatalogue catalogue;
        THostFunctionRecord functions;
        OfferDatabase(functions, catalogue.database);
        // Functions are taken out after OfferDatabase has filled the record. The answers must
        // still be the same, so TVakDbsDll has to manage without them.
        if (older)
            RemoveNewerDatabaseFunctions(functions);
        TVakDbsDll database;
        database.SetConfig(&catalogue.config);
        // The record is passed by address and declared before the database, so it is destroyed
        // after it.
        database.SetHostRecord(&functions);
        AskEverything(database, catalogue.folder).ExpectSame(expected);
    }
}

// Without a function from the host, questions get a plain default answer, while a write such as
// InsertRecord fails, so that its caller does not take lost data for stored data.
TEST(HostDatabase, DoesWithoutWhatTheHostLacks)
{
    TVakDbsDll database;
    TVakDbsNatDll inner;
    TVakRecord record = {{u"A"_s, u"1"_s}};
    TVakRecords records;
    records.Add(record);
    // Nobody is there, or somebody who offers nothing.
    THostFunctionRecord functions;
    functions.size = 4;
    // True only for a CVException with exactly this message. A call that returns counts as not
    // refused.
    const auto refuses = [](const std::function<void()> &call, const QString &message) {
        try {
            call();
            return false;
        } catch (const CVException &e) {
            return e.Message() == message;
        }
    };
    for (const THostFunctionRecord *host :
         {(const THostFunctionRecord *)nullptr, (const THostFunctionRecord *)&functions}) {
        inner.SetHostRecord(host);
        EXPECT_FALSE(inner.GetConnected());
        // Answering true here lets a loop over a query end at once when there is no host to
        // advance it.
        EXPECT_TRUE(inner.IsEof(0));
        EXPECT_TRUE(inner.HasCreateTablePermission());
        EXPECT_FALSE(inner.GetRecord(record, u"MAT"_s, {}, {}));
        // The list got one record above, and the call returns that number without emptying it.
        EXPECT_EQ(inner.GetRecords(records, u"MAT"_s, {}, {}), 1) << "left alone";
        EXPECT_EQ(inner.GetTableRecordCount(u"MAT"_s), 0);
        EXPECT_EQ(inner.GetSqlFieldName(u"M_VER"_s), QString());
        EXPECT_TRUE(refuses([&] { inner.InsertRecord(u"MAT"_s, record, nullptr); },
                            u"Funktion: InsertRecord ist nicht implementiert"_s));
        // An absent host and one that lacks the function differ here: with a host both calls fail,
        // without one the user is empty and Configure does nothing.
        if (host) {
            EXPECT_TRUE(refuses([&] { inner.DBSGetUser(); }, u"Funktion: DBSGetUser ist nicht implementiert"_s));
            EXPECT_TRUE(
                refuses([&] { inner.Configure(); }, u"Funktion: Configure kann in Plugin nicht verwendet werden"_s));
        } else {
            EXPECT_EQ(inner.DBSGetUser(), QString());
            inner.Configure();
        }
    }
    // No text fits; cutting ends all the same.
    functions.size = 404;
    functions.Set(HostFunction::ValueFitsField, [](HostText, HostText, HostText) { return HostBool(0); });
    // Starts with a text so that the empty result must come from the call. As the host accepts no
    // value, cutting has to stop at the empty text and report false.
    QString cut = u"x"_s;
    EXPECT_FALSE(inner.TruncateValueToField(u"abc"_s, u"MAT"_s, u"M_VER"_s, true, cut));
    EXPECT_EQ(cut, QString());
}
