/*
 * Checks that rows written to XML arrive unchanged in another catalogue, and that broken or
 * foreign files leave it as it was. For each table there is an index such as ICONS.xml, which
 * names numbered files with the rows, ICONS000001.xml and so on; pictures lie beside them in files
 * of their own. The export is complete only after Finish, and the import starts from the index.
 * The last test has nothing to do with this path: it fills the template of a report page and
 * compares the text.
 */
#include "media/xml/xml_copy.h"
#include "media/xml/xml_import.h"

#include "base/text_files.h"
#include "copy_target.h"
#include "media/copy/copy_worker.h"
#include "media/xml/report_page.h"
#include "read_table.h"
#include "search/fulltext_index.h"
#include "support/test_report.h"

namespace
{
const QString icons = u"ICONS"_s;
const QString iconName = u"I_ICON"_s;
const QString pictureField = u"I_DATA"_s;
// Values for this key are passed as a list in the same order: K_VARI, K_VER, K_LFDNR.
const QStringList rowKey = {u"K_VARI"_s, u"K_VER"_s, u"K_LFDNR"_s};

void SetPicture(TVakDbs &database, const QString &icon, const QByteArray &picture)
{
    TFastMemoryStream stream;
    stream.write(picture);
    // The tests insert the row of an icon before they set its picture. Empty data leave a row
    // whose picture is empty.
    database.WriteBlobFromStream(icons, {iconName}, {icon}, pictureField, stream, nullptr);
}

QByteArray GetPicture(TVakDbs &database, const QString &icon)
{
    TFastMemoryStream stream;
    database.ReadBlob(icons, {iconName}, {icon}, pictureField, stream);
    return stream.readAll();
}

bool ImportAll(TVakDbs &database, const XmlExportOptions &update, RunReport &report)
{
    TBrannokImportXMLToTable importer(database, update.password, report);
    const auto description = database.GetConfig().GetDataBaseDescription();
    // The tables come in the order of the receiver's own description, and the first one that fails
    // ends the import.
    return std::all_of(description->begin(), description->end(),
                       [&](const TVakDataBaseTable &table) { return importer.Import(table.name, update.folder); });
}
} // namespace

TEST(XmlUpdate, BringsAllThatTheAuthorHasChangedToItsReceivers)
{
    // Both catalogues start with the same contents, so whatever differs later comes from the
    // changes below: rows and pictures that are changed, emptied, removed or new.
    SampleCatalogue author;
    SampleCatalogue receiver;
    TVakDbs &database = author.database;
    const auto icon = [](const QString &name) { return TVakRecord{{iconName, name}}; };
    // Values are stored as XML attributes, where a parser turns plain line breaks and tabs into
    // spaces, so they must be written as references. The "&lt;" that is already in the text must
    // not become "<", and the character beyond 16 bits needs two units in a QString.
    const QString text = u"a\"b<>&'&lt;\r\n\t\U0001F529Größe\n"_s;
    database.UpdateRecord(RowTable, rowKey, {u"HY-131"_s, {}, u"00002"_s}, {{u"K_POS"_s, text}, {u"K_MENGE"_s, {}}},
                          nullptr);
    database.DeleteRecords(RowTable, rowKey, {u"HY-131"_s, {}, u"00003"_s});
    database.InsertRecord(
        RowTable, {{u"K_VARI"_s, u"HY-131"_s}, {u"K_VER"_s, {}}, {u"K_LFDNR"_s, u"00999"_s}, {u"K_POS"_s, u"neu"_s}},
        nullptr);
    SetPicture(database, u"HL"_s, "another picture");
    SetPicture(database, u"RL"_s, {});
    database.DeleteRecords(icons, {iconName}, {u"KM"_s});
    database.InsertRecord(icons, icon(u"NEW"_s), nullptr);
    // A zero byte and a byte that cannot occur in UTF-8 show that pictures are not treated as
    // text. The _ba literal keeps the zero, at which a plain C string would end.
    SetPicture(database, u"NEW"_s, "a\0\xFF"_ba);
    TVakRecords hotspots;
    database.GetAllRecords(hotspots, u"LINKS"_s);
    const QStringList linkKey = author.config.GetDataBaseDescription()->GetPrimaryKeyFields(u"LINKS"_s);
    // The text has 22 UTF-16 units, so this one value grows to 110,000 of them.
    database.UpdateRecord(u"LINKS"_s, linkKey, hotspots.GetRecord(0).GetValueList(linkKey),
                          {{u"L_EXTINFO"_s, text.repeated(5'000)}}, nullptr);

    TCVLucene texts(author.folder.Path(u"Lucene"_s)); // the receivers have none yet
    ASSERT_EQ(texts.WriteOpen(true), 0);
    texts.AddTextFile(u"key"_s, u"text"_s, 0);
    ASSERT_EQ(texts.WriteClose(), 0);

    CopySelection selection;
    selection.nodes << VersionedKey{u"0"_s};
    // The first round writes plain files, the second packed ones with a password. Both must lead
    // to the same rows.
    for (const bool isPacked : {false, true}) {
        const StoredTempDir folder;
        const XmlExportOptions options{
            .folder = folder.Path(u"update"_s), .password = isPacked ? u"secret"_s : QString(), .compress = isPacked};
        TVakCopyToXML target(database, options);
        // The export must not change the author's own settings, so the file is kept here for a
        // comparison.
        const QString settings = author.folder.Read(u"catalogue.cvk"_s);
        TestReport report;
        ASSERT_TRUE(TVakCopyDBWorker({.source = database,
                                      .target = target,
                                      .reference = &receiver.database,
                                      .password = options.password,
                                      .copyFullText = true},
                                     selection, report)
                        .Execute());
        EXPECT_EQ(author.folder.Read(u"catalogue.cvk"_s), settings);
        // The number can be read in the plain file, but not in the one with a password.
        EXPECT_EQ(folder.Read(u"update/KATALOG000001.xml"_s).contains("HY-131"), !isPacked);

        // It is not committed, so the end of the round takes back all that was imported. Without
        // that, the second import would find nothing left to change.
        DbTransaction transaction(receiver.database); // the second round finds the catalogue as the first did
        EXPECT_TRUE(ImportAll(receiver.database, options, report));
        // Both sides filter the same messages, so any bracketed one of another kind makes them
        // differ. Only the hint about what is not known is allowed.
        EXPECT_EQ(report.messages.filter(u"["_s), report.messages.filter(u"nicht kennt: 16."_s));
        const auto description = author.config.GetDataBaseDescription();
        for (const TVakDataBaseTable &table : *description)
            EXPECT_EQ(ReadTable(receiver.database, table.name, false), ReadTable(database, table.name, false))
                << table.name.toStdString();
        // The receiver had a picture here, and an empty one from the author must replace it, not
        // be skipped as missing.
        EXPECT_EQ(GetPicture(receiver.database, u"RL"_s), QByteArray());
        TVakRecord row;
        receiver.database.GetRecord(row, RowTable, rowKey, {u"HY-131"_s, {}, u"00002"_s});
        EXPECT_EQ(row.Value(u"K_POS"_s), text);
        EXPECT_TRUE(row.IsUpdated());
    }
}

TEST(XmlUpdate, DamageAndHostileNamesChangeNothing)
{
    TestCatalogue author;
    TestCatalogue receiver;
    const TVakRecord icon = {{iconName, u"A"_s}, {u"T_STAMP"_s, u"UPD"_s}};
    author.database.InsertRecord(icons, icon, nullptr);
    SetPicture(author.database, u"A"_s, "picture");
    const StoredTempDir folder;
    // This file is well formed and has a row for the table. If its path were followed, the icon X
    // would be imported, so only the check of the path can make this case fail.
    folder.Write(u"outside.xml"_s, "<?xml version=\"1.0\"?><CORVANE><Record I_ICON=\"X\"/></CORVANE>");
    folder.Write(u"outside.blob"_s, "secret");
    const QString update = folder.Path(u"update"_s);
    const auto write = [&] {
        TCVExpXmlObject writer(author.database, {.folder = update});
        TVakRecord row;
        author.database.GetRecord(row, icons, {iconName}, {u"A"_s});
        writer.WriteRecord(icons, icon); // the same row twice
        writer.WriteRecord(icons, row);
        // A table of this name does not exist in the receiver; its import is tried at the end of
        // the test.
        writer.WriteRecord(u"UNKNOWN"_s, icon);
        writer.Finish();
    };
    write();
    const QByteArray rows = folder.Read(u"update/ICONS000001.xml"_s);
    const QByteArray index = folder.Read(u"update/ICONS.xml"_s);
    const auto changed = [](QByteArray text, const char *pattern, const char *replacement) {
        // If the pattern were missing, the text would stay whole and the case would test nothing.
        EXPECT_TRUE(text.contains(pattern)) << pattern;
        return text.replace(pattern, replacement);
    };
    // The name of the picture file is not known beforehand, so it is cut out of the row: it starts
    // after the 7 characters of .blob=" and ends at the next quotation mark.
    const QByteArray blob = rows.mid(rows.indexOf(".blob=\"") + 7).split('"').first();
    ASSERT_EQ(folder.Read(u"update/"_s + QString::fromLatin1(blob)), "picture");

    // Each case replaces the file with the rows, the index or the password and leaves the others
    // intact, so just one thing is wrong at a time. The paths to the outside come with both kinds
    // of slashes, because the program stores its paths with backslashes.
    const struct {
        const char *name;
        QByteArray rows;
        QByteArray index;
        QString password;
    } cases[] = {
        {"cut", rows.left(rows.size() - 20), index, {}},
        {"empty file", "", index, {}},
        {"no XML", "<html><body>Not found</body></html>", index, {}},
        {"cut index", rows, index.left(index.size() - 20), {}},
        {"missing file", rows, changed(index, "ICONS000001", "ICONS000002"), {}},
        {"file outside", rows, changed(index, "ICONS000001", "../outside"), {}},
        {"file outside in the stored form", rows, changed(index, "ICONS000001", "..\\outside"), {}},
        {"folder as file", rows, changed(index, "ICONS000001.xml", "."), {}},
        {"blob outside", changed(rows, blob.constData(), "../outside.blob"), index, {}},
        {"missing blob", changed(rows, blob.constData(), "missing.blob"), index, {}},
        {"password", rows, index, u"another"_s},
    };
    // The receiver needs a row of its own. With an empty table nobody would notice that a failed
    // import had cleared it.
    receiver.database.InsertRecord(icons, {{iconName, u"B"_s}}, nullptr);
    const QStringList before = ReadTable(receiver.database, icons);
    for (const auto &test : cases) {
        folder.Write(u"update/ICONS000001.xml"_s, test.rows);
        folder.Write(u"update/ICONS.xml"_s, test.index);
        TestReport report;
        TImportXMLToTable importer(receiver.database, test.password, report);
        EXPECT_THROW(importer.Import(icons, update), CVException) << test.name;
        EXPECT_EQ(ReadTable(receiver.database, icons), before) << test.name;
        // A transaction left open would swallow whatever is written to this database next.
        EXPECT_EQ(receiver.database.GetTransactionLevel(), 0) << test.name;
    }

    // Fields and elements that this catalogue does not know are left out.
    folder.Write(
        u"update/ICONS000001.xml"_s,
        changed(rows, "<Record ", "<Other><Record I_ICON=\"X\"/></Other><Record X_NEW=\"1\" X_NEW.blob=\"..\" "));
    folder.Write(u"update/ICONS.xml"_s, index);
    TestReport report;
    TImportXMLToTable importer(receiver.database, {}, report);
    EXPECT_TRUE(importer.Import(icons, update));
    // A table that the catalogue does not know is passed over and is no error, so updates from a
    // newer catalogue can still be read.
    EXPECT_TRUE(importer.Import(u"UNKNOWN"_s, update));
    // These are A from the update and B from before. The row X within the unknown element was not
    // taken, and A stands twice in the file but only once in the table.
    EXPECT_EQ(receiver.database.GetTableRecordCount(icons), 2);
    EXPECT_EQ(GetPicture(receiver.database, u"A"_s), "picture");

    // A new export replaces the old one.
    write();
    // The folder still had the picture of the first export, which must not stay behind beside the
    // new one.
    EXPECT_EQ(QDir(folder.Native(u"update"_s)).entryList({u"*.blob"_s}).size(), 1);
    EXPECT_TRUE(importer.Import(icons, update));
}

TEST(XmlUpdate, LargeTablesGetSeveralFilesAndCanBeCancelled)
{
    TestCatalogue catalogue;
    const StoredTempDir folder;
    TCVExpXmlObject writer(catalogue.database, {.folder = folder.Path()});
    // This is twice the size of a file, so the rows fill two files to the last place.
    for (int i = 0; i < 20'000; ++i) {
        const QString number = QString::number(i);
        writer.WriteRecord(RowTable, {{u"K_VARI"_s, number}, {u"K_VER"_s, {}}, {u"K_LFDNR"_s, u"1"_s}});
    }
    writer.Finish();
    // After 10,000 rows a new file is begun at once, even if no row follows: 20,000 rows give two
    // full files and an empty third. A table without any rows, such as MAT, also gets its first
    // file.
    for (const auto &[file, rows] : {std::pair{u"KATALOG000001.xml"_s, 10'000},
                                     {u"KATALOG000002.xml"_s, 10'000},
                                     {u"KATALOG000003.xml"_s, 0},
                                     {u"MAT000001.xml"_s, 0}}) {
        const QByteArray content = folder.Read(file);
        EXPECT_EQ(content.count("<Record "), rows) << file.toStdString();
        EXPECT_TRUE(content.contains("<Count RecCount=\"" + QByteArray::number(rows) + "\"/>")) << file.toStdString();
    }
    TestReport report;
    report.onShow = [&] {
        // Waits until the import has made progress, so it is stopped in the middle and not before
        // its first row.
        if (report.position > 0)
            report.Cancel();
    };
    TImportXMLToTable importer(catalogue.database, {}, report);
    EXPECT_FALSE(importer.Import(RowTable, folder.Path()));
    // The maximum is reckoned from the three files at 10,000 rows each and so lies above the
    // 20,000 rows that are there.
    EXPECT_EQ(report.max, 30'000);
    // Rows that had been read before the stop are taken back as well.
    EXPECT_EQ(catalogue.database.GetTableRecordCount(RowTable), 0);

    TestReport second;
    // The first report stays cancelled, so the second attempt needs one of its own.
    EXPECT_TRUE(TImportXMLToTable(catalogue.database, {}, second).Import(RowTable, folder.Path()));
    EXPECT_EQ(catalogue.database.GetTableRecordCount(RowTable), 20'000);
}

TEST(XmlUpdate, WithoutAKeyNoRowIsTakenForAllRows)
{
    const QString table = u"U_LOOSE"_s;
    TestCatalogue catalogue;
    TVakDataBaseDescription description;
    catalogue.config.AssignDataBaseDescription(description);
    // The table gets no key. A search for the row to be replaced would then have no condition and
    // would fit every row.
    description.AddTable(table, {}, 0);
    description.AddField(table, u"L_TEXT"_s, {}, 10, dtString, 0, ltUserDefined, false);
    catalogue.config.WriteDataBaseDescription(description);
    // The table exists in the database only after the new description has been written and
    // applied, so this must come before the first row.
    catalogue.database.CreateDatabase(false);
    for (const QString &text : {u"a"_s, u"b"_s})
        catalogue.database.InsertRecord(table, {{u"L_TEXT"_s, text}}, nullptr);
    TCVExpXmlObject writer(catalogue.database, {.folder = catalogue.folder.Path(u"update"_s)});
    writer.WriteRecord(table, {{u"L_TEXT"_s, u"c"_s}});
    writer.Finish();
    TestReport report;
    TImportXMLToTable importer(catalogue.database, {}, report);
    EXPECT_THROW(importer.Import(table, catalogue.folder.Path(u"update"_s)), CVException);
    // The import was refused before it touched the rows that are there.
    EXPECT_TRUE(catalogue.database.RecordExists(table, {u"L_TEXT"_s}, {u"b"_s}));
}

TEST(XmlUpdate, DocumentsComeWithTheirTableUnlessTheyHavePackagesOfTheirOwn)
{
    TestCatalogue catalogue;
    catalogue.config.SetPdfPath(catalogue.folder.Path(u"Doku"_s));
    const StoredTempDir folder;
    // No rows are written, but Finish still creates the files of the tables, without which the
    // import of DOKU would have no index.
    TCVExpXmlObject(catalogue.database, {.folder = folder.Path()}).Finish();
    folder.Write(u"Doku/sub/a.pdf"_s, "new");
    TestReport report;
    EXPECT_TRUE(TBrannokImportXMLToTable(catalogue.database, {}, report).Import(u"DOKU"_s, folder.Path()));
    // The import succeeds without copying the document; "<missing>" is what Read returns for a
    // file that does not exist.
    EXPECT_EQ(catalogue.folder.Read(u"Doku/sub/a.pdf"_s), "<missing>");
    // The other importer reads the same folder and does copy the document, together with its
    // subfolder.
    EXPECT_TRUE(TImportXMLToTable(catalogue.database, {}, report).Import(u"DOKU"_s, folder.Path()));
    EXPECT_EQ(catalogue.folder.Read(u"Doku/sub/a.pdf"_s), "new");
}

TEST(XmlUpdate, ReportFillsTheAuthorsTemplate)
{
    TestCatalogue catalogue;
    const StoredTempDir folder;
    folder.Write(u"template/img/top.png"_s, "top");
    folder.Write(u"template/logo.gif"_s, "logo");
    UpdateReportPage page;
    // A field has a name, a caption and a value. The two last ones are columns of the table of
    // rows: the name with KATALOG in it finds its values, while the one without a table gets a
    // caption but stays empty in every row.
    page.fields = {{u"UPD.NO"_s, u"Nr. <ä>"_s, u"00012 ü"_s},
                   {u"UPD.LOGO"_s, {}, u"logo.gif"_s},
                   {u"UPDKAT.KATALOG.K_POS"_s, u"Größe"_s},
                   {u"UPDKAT.K_POS"_s, u"none"_s}};
    for (const QString &position : {u"1"_s, u"<b>"_s, QString()})
        page.catalogRows.Add({{u"K_POS"_s, position}});
    // Two signs on each side stand for the value, four for the caption. They are filled in only
    // where they take up a whole cell: with spaces around them the cell becomes empty, and outside
    // of a cell the text stays as it is. Six signs lead to a file, by its path or by a field that
    // names it, and the page then refers to it without a folder.
    const struct {
        QString line;
        QString expected;
    } cases[] = {
        {u"<td>##UPD.NO##</td>"_s, u"<td>00012&#160;&#252;</td>"_s},
        {u"<td>####UPD.NO####</td>"_s, u"<td>Nr.&#160;&#60;&#228;&#62;</td>"_s},
        {u"<td> ##UPD.NO## </td><b>#1 ä</b>"_s, u"<td>&nbsp;</td><b>#1 ä</b>"_s},
        {u"<p>Nr. ##UPD.NO##"_s, u"<p>Nr. ##UPD.NO##"_s},
        {u"<img src=\"######img/top.png\"><img"_s, u"<img src=\"top.png\"><img"_s},
        {u"<img src=\"######UPD.LOGO\">"_s, u"<img src=\"logo.gif\">"_s},
        {u"<####TABLE_DOCU>"_s, u"  <tr>\r\n  </tr>"_s},
        {u"  <####TABLE_CATALOG>"_s,
         u"  <tr>\r\n    <th>Gr&#246;&#223;e</th>\r\n    <th>none</th>\r\n  </tr>\r\n"
         "  <tr Class=\"evenrow\">\r\n    <td>1</td>\r\n    <td>&nbsp;</td>\r\n  </tr>\r\n"
         "  <tr Class=\"oddrow\">\r\n    <td>&#60;b&#62;</td>\r\n    <td>&nbsp;</td>\r\n  </tr>\r\n"
         "  <tr Class=\"evenrow\">\r\n    <td>&nbsp;</td>\r\n    <td>&nbsp;</td>\r\n  </tr>"_s},
    };
    const QString file = folder.Path(u"report\\UpdateReport.html"_s);
    // Neither an empty setting nor a file in a folder whose name starts with a dot is accepted as
    // a template.
    for (const QString &none : {QString(), folder.Write(u".private/key"_s)}) {
        catalogue.config.Write(Settings::updateReportTemplate, none);
        EXPECT_THROW(WriteUpdateReportPage(catalogue.config, file, page), CVException);
    }
    catalogue.config.Write(Settings::updateReportTemplate, folder.Path(u"template\\page.html"_s));
    for (const EncodingKind kind : {ekAnsi, ekUtf8, ekUtf8Bom, ekUtf16Le}) {
        QString text;
        QString expected;
        // All lines go into one page, so a tag left open in one of them must not spoil the next.
        for (const auto &test : cases) {
            text += test.line + u"\r\n"_s;
            expected += test.expected + u"\r\n"_s;
        }
        folder.Write(u"template/page.html"_s, EncodeTextFile(text, kind));
        WriteUpdateReportPage(catalogue.config, file, page);
        // The bytes are compared, so the page must keep the encoding of its template, including
        // the mark at its start.
        EXPECT_EQ(folder.Read(u"report/UpdateReport.html"_s), EncodeTextFile(expected, kind)) << kind;
    }
    // The picture lay in a subfolder of the template and now stands right beside the page, as the
    // shortened reference needs it.
    EXPECT_EQ(folder.Read(u"report/top.png"_s), "top");
    EXPECT_EQ(folder.Read(u"report/logo.gif"_s), "logo");
}
