/*
 * Checks the export of tables to XML, their import, their conversion to a changed description and
 * the reading of rows in blocks. Most tests fill a table, keep its rows as sorted text, run one of
 * these operations and compare the rows afterwards, which shows both that data survives and that a
 * failed run changes nothing. The folder exports links the steps: Export fills it, a test may
 * alter its files, and the import reads what is there. An index such as KATALOG.XML names the part
 * files, such as KATALOG1.XML, that hold the records.
 */
#include "db/table_xml.h"

#include "base/file_system.h"
#include "db/block_reader.h"
#include "db/database_setup.h"
#include "support/catalogue/test_catalogue.h"
#include "support/scripted_user.h"
#include "support/test_report.h"

namespace
{
const QString pool = u"POOL"_s;

struct Tables : testing::Test, TestCatalogue {
    TVakDbs &db = database;

    // The key fields are built from i so that no two rows share a key: row 12 gets K_VARI x, an
    // empty K_VER and K_LFDNR 2. The length of K_VARI grows by one with every ten rows, and for
    // the first ten it is empty.
    void InsertParts(int count)
    {
        TVakRecords rows;
        for (int i = 0; i < count; ++i) {
            // K_POS mixes characters that XML must escape, a line break, a tab, a character that
            // takes two UTF-16 units and a non-ASCII letter, so the comparisons of rows also test
            // the escaping.
            rows.Add({{u"K_VARI"_s, QString(i / 10, u'x')},
                      {u"K_VER"_s, i % 2 ? u"1"_s : QString()},
                      {u"K_LFDNR"_s, QString::number(i % 10)},
                      {u"K_POS"_s, u"a\"b<c>&'\r\n\t\U0001F529 ß"_s + QString::number(i)},
                      {u"K_SEQNR"_s, QString::number(i)}});
        }
        db.InsertRecords(RowTable, rows, nullptr);
    }
    // The row comes first, because the blob is then written into the row found by this key. Empty
    // content leaves a row without a blob, which is a case of its own for export and import.
    void InsertDrawing(const QString &image, const QByteArray &content)
    {
        const QStringList key = {u"P_IMAGES"_s, u"P_VER"_s, u"P_SPRACH"_s, u"P_USAGE"_s};
        db.InsertRecord(pool, {{key[0], image}, {key[1], {}}, {key[2], u"DE"_s}, {key[3], {}}}, nullptr);
        if (content.isEmpty())
            return;
        QBuffer stream;
        stream.setData(content);
        stream.open(QIODevice::ReadOnly);
        db.WriteBlobFromStream(pool, key, {image, {}, u"DE"_s, {}}, u"P_DATA"_s, stream, nullptr);
    }
    QByteArray Drawing(const QString &image)
    {
        QBuffer stream;
        stream.open(QIODevice::ReadWrite);
        db.ReadBlob(pool, {u"P_IMAGES"_s}, {image}, u"P_DATA"_s, stream);
        return stream.data();
    }
    // Every row as text, in a fixed order.
    QStringList Rows(const QString &table)
    {
        TVakRecords records;
        db.GetAllRecords(records, table);
        QStringList rows;
        for (const TVakRecord &record : records)
            rows << record.Values().join(u'|');
        rows.sort();
        return rows;
    }
    // Returns the number of files written. RowTable gives 2, the index and one part. The files
    // stay in exports for the import that follows.
    int Export(const QString &table, const QString &keyText = {})
    {
        TExportTableToXMLClass exporter(db, exports.Path());
        exporter.BlobSubFolders = true;
        EXPECT_TRUE(exporter.ExportTable(table, keyText, nullptr));
        return int(exporter.WrittenFiles().size());
    }

    // Changes the description alone. The table in the database keeps its old structure until a
    // conversion or an import rebuilds it.
    void SetFieldSize(const QString &name, int size)
    {
        TVakDataBaseDescription description;
        config.AssignDataBaseDescription(description);
        TVakDataBaseField &field = *description.FindTable(RowTable)->FindField(name);
        field.LaengenTyp = ltUserDefined;
        field.SetSize(size);
        config.WriteDataBaseDescription(description);
    }

    StoredTempDir exports;
};
} // namespace

TEST_F(Tables, AreReadInBlocksWhileOthersChangeThem)
{
    InsertParts(25);
    const QStringList all = Rows(RowTable);
    // With 25 rows these sizes give one row per block, an exact multiple, a single row left over,
    // one full block and a block larger than the table.
    for (const int blockSize : {1, 5, 24, 25, 100}) {
        TVakDbsBlockReader reader(blockSize);
        ASSERT_TRUE(reader.Open(db, RowTable));
        QStringList rows;
        for (TVakRecord record; reader.Next(record);)
            rows << record.Values().join(u'|');
        // Both lists are sorted, so the test does not depend on the order in which the reader
        // delivers the rows.
        rows.sort();
        EXPECT_EQ(rows, all) << blockSize;
    }

    // The row at the end of a block goes or changes before the next one is read.
    const QStringList key = {u"K_VARI"_s, u"K_VER"_s, u"K_LFDNR"_s};
    TVakDbsBlockReader reader(5);
    reader.Open(db, RowTable);
    TVakRecord record;
    int count = 0;
    while (reader.Next(record)) {
        // With blocks of 5, rows 5 and 10 are the last of their blocks, where the reader must go
        // on from a row that is gone or altered. The count stays 25, since the deleted row had
        // already been delivered and the changed one must not come twice.
        if (++count == 5)
            db.DeleteRecords(RowTable, key, record.GetValueList(key));
        else if (count == 10)
            db.UpdateRecord(RowTable, key, record.GetValueList(key), {{u"K_POS"_s, u"new"_s}}, nullptr);
    }
    EXPECT_EQ(count, 25);

    // A failed Open must also end the earlier reading, so that Next gives no rows of the former
    // table.
    EXPECT_FALSE(reader.Open(db, u"NO_TABLE"_s));
    EXPECT_FALSE(reader.Next(record));
}

TEST_F(Tables, ComeBackEqual)
{
    InsertParts(30);
    // The zero byte and the bytes that are not valid UTF-8 would be lost if the blob were handled
    // as text.
    const QByteArray picture = "II*\0\xFF\xFE"_ba;
    InsertDrawing(u"1"_s, picture);
    InsertDrawing(u"2"_s, {});
    // The first round exports without a key, the second with one. The second starts from what the
    // first import restored, so an error there would carry over.
    for (const QString &key : {QString(), u"secret"_s}) {
        const QStringList parts = Rows(RowTable);
        const QStringList drawings = Rows(pool);
        EXPECT_EQ(Export(RowTable, key), 2);
        Export(pool, key);
        // The import has to put three things right: changed rows, missing rows and, for the pool,
        // an emptied table.
        db.UpdateRecord(RowTable, {u"K_LFDNR"_s}, {u"3"_s}, {{u"K_POS"_s, u"changed"_s}}, nullptr);
        db.DeleteRecords(RowTable, {u"K_LFDNR"_s}, {u"1"_s});
        db.DeleteAllRecords(pool);

        QStringList usedFiles;
        EXPECT_TRUE(ImportTableFromXml(db, RowTable, exports.Path(), {.keyText = key, .usedFiles = &usedFiles}));
        EXPECT_TRUE(ImportTableFromXml(db, pool, exports.Path(), {.keyText = key}));
        // The index and the part are both reported as used.
        EXPECT_EQ(usedFiles.size(), 2);
        EXPECT_EQ(Rows(RowTable), parts);
        EXPECT_EQ(Rows(pool), drawings);
        EXPECT_EQ(Drawing(u"1"_s), picture);
    }
}

// Most of a table that comes anew every night is the same as before.
TEST_F(Tables, ImportsWriteOnlyWhatHasChanged)
{
    InsertParts(25);
    for (const QString &image : {u"1"_s, u"2"_s, u"3"_s})
        InsertDrawing(image, "picture"_ba + image.toUtf8());
    const QString stamp = u"T_STAMP"_s;
    const QString old = u"00000001"_s;
    // Counts the rows that still bear the old stamp. A row that the import writes loses it, so the
    // count tells how many were left alone.
    const auto countOld = [&](const QString &table) {
        TVakRecords records;
        db.GetRecords(records, table, {stamp}, {old});
        return records.Count();
    };
    for (const QString &table : {RowTable, pool})
        Export(table);
    const BulkWriting bulk(db, true);
    for (const QString &table : {RowTable, pool})
        db.UpdateRecordLike(table, {stamp}, {u"*"_s}, {{stamp, old}}, nullptr);
    ASSERT_EQ(countOld(RowTable), 25);
    db.UpdateRecord(RowTable, {u"K_SEQNR"_s}, {u"11"_s}, {{u"K_POS"_s, u"changed"_s}}, nullptr);
    db.UpdateRecord(RowTable, {u"K_SEQNR"_s}, {u"20"_s}, {{u"K_VARI"_s, u"XX"_s}}, nullptr); // a key in capitals
    db.DeleteRecords(RowTable, {u"K_SEQNR"_s}, {u"12"_s});
    db.InsertRecord(RowTable, {{u"K_VARI"_s, u"more"_s}}, nullptr);
    QBuffer other;
    other.setData("picturE2"_ba);
    other.open(QIODevice::ReadOnly);
    // The new content has the same length as the old and differs in the case of one letter, so
    // comparing sizes would not reveal the change.
    db.WriteBlobFromStream(pool, {u"P_IMAGES"_s}, {u"2"_s}, u"P_DATA"_s, other, nullptr);

    for (const QString &table : {RowTable, pool})
        EXPECT_TRUE(ImportTableFromXml(db, table, exports.Path(), {}));
    // Of 25 rows the import has to write three: 11 with its changed text, 20 with its changed key
    // and 12, which was deleted. That leaves 22 with the old stamp; the added row goes, so the
    // total is 25 again.
    EXPECT_EQ(countOld(RowTable), 22);
    EXPECT_EQ(countOld(pool), 2);
    EXPECT_EQ(db.GetTableRecordCount(RowTable), 25);
    EXPECT_FALSE(db.RecordExists(RowTable, {u"K_POS"_s}, {u"changed"_s}));
    EXPECT_EQ(Drawing(u"2"_s), "picture2"_ba);
}

TEST_F(Tables, ImportsTellWhatTheyLeaveOut)
{
    InsertParts(3);
    Export(RowTable);
    const QString part = u"KATALOG1.XML"_s;
    // Two records with one key: the first is stored and the second is reported, which makes 4 rows
    // with the 3 exported ones.
    const QByteArray twice = "<Record K_VARI=\"twice\" K_POS=\"1\">\n</Record>\n";
    exports.Write(part, exports.Read(part).replace("</CORVANE>", twice + twice + "</CORVANE>"));
    TestReport report;
    EXPECT_TRUE(ImportTableFromXml(db, RowTable, exports.Path(), {}, report));
    EXPECT_EQ(
        report.messages,
        QStringList{u"[W] Ein Datensatz der Tabelle KATALOG fehlt, weil es seinen Schlüssel schon gibt: twice"_s});
    EXPECT_EQ(db.GetTableRecordCount(RowTable), 4);
}

TEST_F(Tables, ComeFromOtherProgramsInOtherForms)
{
    InsertParts(3);
    const QStringList rows = Rows(RowTable);
    Export(RowTable);
    for (const QString &name : {u"KATALOG.XML"_s, u"KATALOG1.XML"_s}) {
        const QByteArray xml = exports.Read(name);
        const QByteArray withoutFirstLine = xml.mid(xml.indexOf('\n') + 1);
        // The encoding named in the file is changed along with its bytes, so that the two agree.
        const QString text = QString::fromUtf8(xml).replace(u"UTF-8"_s, u"UTF-16"_s);
        const QByteArray wide = QStringEncoder(QStringEncoder::Utf16LE, QStringEncoder::Flag::WriteBom)(text);
        for (const QByteArray &form : {withoutFirstLine, wide}) {
            // The index keeps its last form, UTF-16, while the forms of the part are tried, so
            // mixed encodings within one export are covered too.
            exports.Write(name, form);
            EXPECT_TRUE(ImportTableFromXml(db, RowTable, exports.Path(), {}));
            EXPECT_EQ(Rows(RowTable), rows);
            // Gives the next import something to restore. Otherwise the rows would be equal even
            // if the file had not been read.
            db.DeleteRecords(RowTable, {u"K_SEQNR"_s}, {u"1"_s});
        }
    }
}

TEST_F(Tables, EmptyLanguagesAreFilledOnlyForOldCatalogues)
{
    const QString chapters = u"KAPITEL"_s;
    db.InsertRecord(chapters, {{u"K_SPRACH"_s, u"DE"_s}, {u"K_KNOTEN"_s, u"0"_s}}, nullptr);
    const QStringList rows = Rows(chapters);
    Export(chapters);
    // The same export is imported three times. With 5.9 or no version the empty fields stay empty;
    // with 3.1 K_VSPRACH and K_DSPRACH take over DE from K_SPRACH.
    EXPECT_TRUE(ImportTableFromXml(db, chapters, exports.Path(), {.sourceVersion = 5.9}));
    EXPECT_TRUE(ImportTableFromXml(db, chapters, exports.Path(), {}));
    EXPECT_EQ(Rows(chapters), rows);
    EXPECT_TRUE(ImportTableFromXml(db, chapters, exports.Path(), {.sourceVersion = 3.1}));
    EXPECT_TRUE(db.RecordExists(chapters, {u"K_VSPRACH"_s, u"K_DSPRACH"_s}, {u"DE"_s, u"DE"_s}));
}

TEST_F(Tables, ImportsReplaceRowsThatDoNotFitAnyMore)
{
    InsertParts(12);
    const QStringList wanted = Rows(RowTable);
    Export(RowTable);
    db.DeleteAllRecords(RowTable);
    InsertParts(30);
    const QStringList rows = Rows(RowTable);
    // Cut to one letter, xx becomes x, so row 20 would get the key of row 10. The 12 exported rows
    // have at most one x and still fit, which is why the import can succeed where the conversion
    // cannot.
    SetFieldSize(u"K_VARI"_s, 1); // two assemblies would get one number
    EXPECT_THROW(ConvertTable(db, RowTable, false), CVException);

    const auto fail = [](const QString &, TVakRecord &, double) { throw CVException(u"no"_s); };
    EXPECT_THROW(ImportTableFromXml(db, RowTable, exports.Path(), {.onConvertRecord = fail}), CVException);
    {
        // The import has to refuse while a transaction is open around it. The same call succeeds
        // below, once this scope has ended.
        const DbTransaction transaction(db);
        EXPECT_THROW(ImportTableFromXml(db, RowTable, exports.Path(), {}), CVException);
    }
    EXPECT_EQ(Rows(RowTable), rows);
    EXPECT_TRUE(ImportTableFromXml(db, RowTable, exports.Path(), {}));
    EXPECT_EQ(Rows(RowTable), wanted);
    // Replacing the rows also brought the table to the new structure, so no conversion is needed
    // afterwards.
    EXPECT_TRUE(IsTableUpToDate(db, RowTable));
}

TEST_F(Tables, ValuesAreNotCutUnasked)
{
    InsertParts(12);
    const QStringList rows = Rows(RowTable);
    SetFieldSize(u"K_POS"_s, 3);
    // With false nobody is asked, and the loss of text ends the conversion with an exception. With
    // true the user decides: cancelling returns false and keeps the rows, ignoring cuts the values
    // to their first three characters.
    EXPECT_THROW(ConvertTable(db, RowTable, false), CVException);
    ScriptedUser user;
    // The answer has to be laid down before the call that asks. All 12 values of K_POS are longer
    // than 3, hence the number in the question.
    user.Expect(u"12 Werte"_s, mbCancel);
    EXPECT_FALSE(ConvertTable(db, RowTable, true));
    EXPECT_EQ(Rows(RowTable), rows);
    user.Expect(u"12 Werte"_s, mbIgnore);
    EXPECT_TRUE(ConvertTable(db, RowTable, true));
    EXPECT_TRUE(db.RecordExists(RowTable, {u"K_POS"_s}, {u"a\"b"_s}));
}

TEST_F(Tables, OldTextBlobsAreRecognised)
{
    InsertDrawing(u"1"_s, "x"_ba);
    Export(pool);
    QDirIterator files(exports.Native(), {u"*.blob"_s}, QDir::Files, QDirIterator::Subdirectories);
    QFile blob(files.next());
    ASSERT_TRUE(blob.open(QIODevice::WriteOnly));
    // A byte order mark for big-endian UTF-16, the letter U+00E4 and a line break. The import
    // drops the mark and the line break at the end and turns the letter into little-endian order,
    // E4 00. Opening the file for writing has already removed its former content.
    blob.write("\xFE\xFF\0\xE4\0\r\0\n"_ba);
    blob.close();
    ImportTableFromXml(db, pool, exports.Path(), {});
    EXPECT_EQ(Drawing(u"1"_s), "\xE4\0"_ba);
}

TEST_F(Tables, DamagedExportsChangeNothing)
{
    InsertDrawing(u"1"_s, "picture"_ba);
    const auto rewrite = [&](const QString &name, const auto &change) {
        QByteArray content = exports.Read(name);
        change(content);
        exports.Write(name, content);
    };
    // Each entry spoils a fresh export in one way. Cutting 20 bytes removes more than the closing
    // tag of 10 characters. For the folder x the index points to a part one level up that does
    // exist, so the import must fail because of where it lies.
    const std::pair<const char *, std::function<void()>> damages[] = {
        {"no index", [&] { QFile::remove(exports.Native(u"POOL.XML"_s)); }},
        {"no part", [&] { QFile::remove(exports.Native(u"POOL1.XML"_s)); }},
        {"cut off", [&] { rewrite(u"POOL1.XML"_s, [](QByteArray &xml) { xml.chop(20); }); }},
        {"empty", [&] { rewrite(u"POOL1.XML"_s, [](QByteArray &xml) { xml.clear(); }); }},
        {"enciphered", [&] { Export(pool, u"key"_s); }},
        {"outside",
         [&] {
             exports.Write(u"x/POOL.XML"_s, exports.Read(u"POOL.XML"_s).replace("POOL1", "..\\POOL1"));
             exports.Write(u"x/POOL1.XML"_s, exports.Read(u"POOL1.XML"_s));
         }},
        {"no blob", [&] { QDir(exports.Native(u"Blobs"_s)).removeRecursively(); }},
    };
    for (const auto &[name, damage] : damages) {
        // Exports anew so that damage to the index, the part or the blobs does not carry over into
        // the next round.
        Export(pool);
        damage();
        // The comparison with a QByteArray compares the characters of name, not its address.
        const QString from = name == "outside"_ba ? exports.Path(u"x"_s) : exports.Path();
        EXPECT_THROW(ImportTableFromXml(db, pool, from, {}), CVException) << name;
        EXPECT_EQ(Drawing(u"1"_s), "picture"_ba) << name;
    }
}

// Other systems write names that are nearly right.
TEST_F(Tables, RowsStayWhenNothingCanTakeTheirPlace)
{
    InsertParts(3);
    const QStringList rows = Rows(RowTable);
    // Replaces index and part by the given content and returns the messages of an import that
    // succeeds. If the import throws, the exception passes through to the caller.
    const auto import = [&](const QByteArray &index, const QByteArray &part) {
        exports.Write(u"KATALOG.XML"_s, "<CORVANE>" + index + "</CORVANE>");
        exports.Write(u"KATALOG1.XML"_s, "<CORVANE>" + part + "</CORVANE>");
        TestReport report;
        EXPECT_TRUE(ImportTableFromXml(db, RowTable, exports.Path(), {}, report));
        return report.messages;
    };
    const QByteArray index = "<File Name=\"KATALOG1.XML\"/>";
    const QByteArray row = "<Record K_VARI=\"A\" K_LFDNR=\"1\"/>";
    // Pairs of index and part from which no usable row can be read. XML names are case-sensitive,
    // so file, record and k_vari are not the expected ones; other cases nest the rows too deep,
    // put values in child elements or name no part. The import must throw instead of emptying the
    // table.
    const std::pair<QByteArray, QByteArray> cases[] = {{row, row},
                                                       {"<file Name=\"KATALOG1.XML\"/>", row},
                                                       {index, "<record K_VARI=\"A\"/>"},
                                                       {index, "<Rows>" + row + "</Rows>"},
                                                       {index, "<Record k_vari=\"A\" K_POS=\"1\"/>"},
                                                       {index, "<Record><K_VARI>A</K_VARI></Record>"},
                                                       {index, "<Record K_VARI=\"A\"><K_POS>1</K_POS></Record>"},
                                                       {"", row}};
    for (const auto &[names, part] : cases) {
        EXPECT_THROW(import(names, part), CVException) << part.constData();
        EXPECT_EQ(Rows(RowTable), rows);
    }
    // One unknown field beside a known key is just a warning. The row is taken and replaces the
    // three old ones.
    EXPECT_EQ(import(index, "<Record K_VARI=\"A\" POS=\"1\"/>"),
              QStringList{u"[W] Die Tabelle KATALOG hat keine solchen Felder: POS"_s});
    EXPECT_EQ(db.GetTableRecordCount(RowTable), 1);
    // The stated count of 0 tells a truly empty table from a part in which nothing was recognised,
    // so here the rows may go.
    EXPECT_EQ(import(index, "<Count RecCount=\"0\"/>"), QStringList()); // a table without rows
    EXPECT_EQ(db.GetTableRecordCount(RowTable), 0);
}

TEST_F(Tables, DrawingsOfOtherSystemsAreWhatTheirFilesAre)
{
    exports.Write(u"POOL.XML"_s, "<CORVANE><File Name=\"POOL1.XML\"/></CORVANE>");
    exports.Write(u"POOL1.XML"_s, "<CORVANE><Record P_IMAGES=\"1\" P_DATA.blob=\"motor.svg\"/>"
                                  "<Record P_IMAGES=\"2\" P_DATA.blob=\"photo.png\"/></CORVANE>");
    exports.Write(u"motor.svg"_s, "<svg/>");
    exports.Write(u"photo.png"_s, "photo");
    EXPECT_TRUE(ImportTableFromXml(db, pool, exports.Path(), {}));
    // The records say nothing of P_IMGTYPE. The import sets it to svg for the first drawing and
    // leaves it empty for the second.
    EXPECT_TRUE(db.RecordExists(pool, {u"P_IMAGES"_s, u"P_IMGTYPE"_s}, {u"1"_s, u"svg"_s}));
    EXPECT_TRUE(db.RecordExists(pool, {u"P_IMAGES"_s, u"P_IMGTYPE"_s}, {u"2"_s, {}}));
}

TEST_F(Tables, FailedAndStoppedRunsChangeNothing)
{
    InsertParts(12);
    const QStringList rows = Rows(RowTable);
    Export(RowTable);
    // Fails at the row inserted last rather than at once, so that rows handled before it would
    // show if they were not taken back.
    const auto fail = [](const QString &, TVakRecord &record, double) {
        if (record.Value(u"K_SEQNR"_s) == "11"_L1)
            throw CVException(u"no"_s);
    };
    EXPECT_THROW(ImportTableFromXml(db, RowTable, exports.Path(), {.onConvertRecord = fail}), CVException);
    EXPECT_EQ(Rows(RowTable), rows);
    TestReport report;
    // Cancelled before the run begins. Stopping is no error: the import returns false instead of
    // throwing.
    report.Cancel();
    EXPECT_FALSE(ImportTableFromXml(db, RowTable, exports.Path(), {}, report));
    EXPECT_EQ(Rows(RowTable), rows);

    // A stopped export leaves no index, so nobody takes its files for the whole table.
    TExportTableToXMLClass exporter(db, exports.Path());
    // The complete export above has already left an index in this folder, so the stopped run must
    // remove that one too, not merely omit its own.
    EXPECT_FALSE(exporter.ExportTable(RowTable, {}, nullptr, report));
    EXPECT_FALSE(IsExistingFile(exports.Path(u"KATALOG.XML"_s)));
}

// Notes belong to the user and lie in a database of their own.
TEST_F(Tables, AreRebuiltWhenTheirStructureChanges)
{
    InsertParts(12);
    db.InsertRecord(u"NOTIZ"_s, {{u"N_SPRACH"_s, u"DE"_s}, {u"N_LFDNR"_s, u"1"_s}, {u"N_TITEL"_s, u"a"_s}}, nullptr);
    const std::pair<QString, QString> fields[] = {{RowTable, u"K_POS"_s}, {u"NOTIZ"_s, u"N_TITEL"_s}};
    TVakDataBaseDescription description;
    config.AssignDataBaseDescription(description);
    for (const auto &[table, name] : fields) {
        TVakDataBaseField &field = *description.FindTable(table)->FindField(name);
        field.LaengenTyp = ltUserDefined;
        field.SetSize(60);
    }
    // Both fields are changed in one go, so while the first table is converted the second still
    // has its old structure and must be reported as such.
    config.WriteDataBaseDescription(description);

    for (const auto &[table, name] : fields) {
        const QStringList rows = Rows(table);
        EXPECT_FALSE(IsTableUpToDate(db, table));
        const auto fail = [](const QString &, TVakRecord &, double) { throw CVException(u"no"_s); };
        // The failed conversion must leave the rows as they were and the table still marked as out
        // of date, so that the next call does the work.
        EXPECT_THROW(ConvertTable(db, table, false, fail), CVException);
        EXPECT_EQ(Rows(table), rows);
        EXPECT_FALSE(IsTableUpToDate(db, table));

        ConvertTable(db, table, false);
        EXPECT_EQ(Rows(table), rows);
        EXPECT_TRUE(IsTableUpToDate(db, table));
        // Rebuilding the table must also give it its indexes again; equal rows alone would not
        // show their loss.
        EXPECT_TRUE(IndexesMatchDescription(db, table, true));
    }
}

TEST_F(Tables, AreRebuiltByTheNextRunWhenOneWasEnded)
{
    InsertParts(12);
    const QStringList rows = Rows(RowTable);
    TVakDataBaseDescription description;
    config.AssignDataBaseDescription(description);
    description.FindTable(RowTable)->FindField(u"K_POS"_s)->SetSize(60);
    config.WriteDataBaseDescription(description);

    // Without its file the run can neither finish nor go back.
    QString file;
    // Runs in the middle of the conversion, finds the file in which the rows are kept meanwhile
    // and renames it before failing. Its path is kept in file, so that the test can put it back.
    const auto fail = [&](const QString &, TVakRecord &, double) {
        QDirIterator files(folder.Native(), {u"KATALOG1.XML"_s}, QDir::Files, QDirIterator::Subdirectories);
        file = files.next();
        QFile::rename(file, file + u'_');
        throw CVException(u"no"_s);
    };
    EXPECT_THROW(ConvertTable(db, RowTable, false, fail), CVException);
    // The table is left empty here; its rows exist only in the renamed file.
    EXPECT_EQ(Rows(RowTable), QStringList());
    QFile::rename(file + u'_', file);
    // With the file back in place, the next conversion takes the rows from it rather than from the
    // empty table, and deletes it when it is done.
    ConvertTable(db, RowTable, false);
    EXPECT_EQ(Rows(RowTable), rows);
    EXPECT_FALSE(QFile::exists(file));
}
