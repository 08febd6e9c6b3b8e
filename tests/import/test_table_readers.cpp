#include "import/table_readers.h"

#include "support/java_test.h"
#include "support/scripted_user.h"
#include "support/stored_temp_dir.h"

#include "base/zip_archive.h"

#include <QLocale>

namespace
{
class TableFiles : public JavaTest
{
protected:
    TableFiles() { QLocale::setDefault(QLocale(QLocale::German, QLocale::Germany)); }
    ~TableFiles() override { QLocale::setDefault(QLocale::c()); }

    // The rows of a file, each as its cells with "|" between them.
    QStringList Rows(const TCVExcel &table)
    {
        QStringList rows;
        QStringList cells;
        for (int row = 0; row < table.RowCount(); ++row) {
            table.GetRow(row, table.ColCount(), cells);
            rows << cells.join(u'|');
        }
        return rows;
    }
    QStringList Rows(const QByteArray &content, const TCVAsciiImportOptions &options = {.Separator = u";"_s})
    {
        dir.Write(u"a.txt"_s, content);
        TCVExcel table;
        table.SetAsciiOptions(options);
        table.Open(dir.Path(u"a.txt"_s));
        return Rows(table);
    }

    StoredTempDir dir;
};
} // namespace

// One table, written by several programs: it begins at B3, has an empty column, formulas, dates and merged cells.
TEST_F(TableFiles, SpreadsheetsOfOtherProgramsGiveWhatTheirUsersSee)
{
    struct {
        const char *file;
        QString sum; // a formula, for which one program stores no result
        QStringList errors;
        bool hasFormattedCell = true;
    } const cases[] = {{"openpyxl.xlsx", u""_s, {u"2:6"_s, u"6:6"_s}},
                       {"libreoffice.xlsx", u"19,5"_s, {u"6:6"_s}},
                       {"libreoffice.xls", u"19,5"_s, {u"6:6"_s}},
                       {"xlwt.xls", u"19,5"_s, {u"6:6"_s}, false}};
    for (const auto &test : cases) {
        SCOPED_TRACE(test.file);
        TCVExcel table;
        table.Open(QStringLiteral(SOURCE_DIR "/tests/import/files/") + QLatin1StringView(test.file));
        const QString end = test.hasFormattedCell ? u"||"_s : QString();
        QStringList rows = {u"Teil|Preis||ab|Uhrzeit|gültig|Text"_s + end,
                            u"0815|12,5||29.02.2024|14:30:00|True|zwei\r\nZeilen"_s + end,
                            u"4711|7||31.12.2023 23:59:30|00:00:01|False|Ä & <ß> 日本"_s + end,
                            u"Summe|"_s + test.sum + u"||31.01.1900|||0,3"_s + end,
                            u"verbunden|1E-5|||||123456789012345"_s + end};
        if (test.hasFormattedCell)
            rows << u"||||||||"_s << u"||||||||"_s;
        EXPECT_EQ(Rows(table), rows << QString(rows.back().count(u'|'), u'|'));
        EXPECT_EQ(table.TakeErrors(), test.errors);
        EXPECT_TRUE(table.TakeErrors().isEmpty());
        EXPECT_TRUE(table.IsUnreadable(5, 3));
        EXPECT_FALSE(table.IsUnreadable(5, 2));
    }
}

TEST_F(TableFiles, TextFilesAreDividedAsTheirOptionsSay)
{
    const TCVAsciiImportOptions plain{.Separator = u";"_s};
    const TCVAsciiImportOptions quoted{.Separator = u";"_s, .RemoveQuotes = true};
    const TCVAsciiImportOptions escaped{.Separator = u"##"_s, .MultiLine = true, .AnsiAsUtf8 = true};
    const struct {
        QByteArray content;
        TCVAsciiImportOptions options;
        QStringList rows;
    } cases[] = {
        {"", plain, {}},
        {"a;\"b;c\";d\n;x;\n", plain, {u"a|\"b|c\"|d"_s, u"|x||"_s}},
        {"a;\"b;c\";d\r\n;x;\r\n", quoted, {u"a|b;c|d"_s, u"|x|"_s}},
        {"a;\"say \"\"b\"\"\nand c\";d\ne;f\"g;h", quoted, {u"a|say \"b\"\r\nand c|d"_s, u"e|f\"g|h"_s}},
        {"a;\"b\nc;d\ne", quoted, {u"a|\"b\r\nc;d\r\ne"_s}},
        {"a\r;  b c \t;d", plain, {u"a|b c|d"_s}},
        {"x\\ny##C:\\\\new##\xC3\xA4", escaped, {u"x\r\ny|C:\\new|ä"_s}},
        {"\xE4;\x80", plain, {u"ä|€"_s}},
        {"\xEF\xBB\xBF\xC3\xA4;b", plain, {u"ä|b"_s}},
        {QByteArray("\xFF\xFE\xE4\0;\0\n\0b\0", 10), plain, {u"ä"_s, u"b"_s}},
        {QByteArray("\xFE\xFF\0\xE4\0;\0\n\0b", 10), plain, {u"ä"_s, u"b"_s}},
    };
    for (const auto &test : cases)
        EXPECT_EQ(Rows(test.content, test.options), test.rows) << test.content.toStdString();
}

TEST_F(TableFiles, TextFilesCanBeReadInAnyOrder)
{
    QByteArray content;
    for (int i = 0; i < 100; ++i)
        content += "\"" + QByteArray::number(i) + "\n\";" + (i == 50 ? "\xFF;b\n" : "a\n");
    TCVExcel table;
    table.SetAsciiOptions({.Separator = u";"_s, .RemoveQuotes = true, .AnsiAsUtf8 = true});
    table.Open(dir.Write(u"a.csv"_s, content));
    for (const int row : {70, 3, 99, 71, 0, 100, -1, 50})
        EXPECT_EQ(table.GetCell(0, row), row < 0 || row > 99 ? QString() : QString::number(row));
    EXPECT_EQ(table.RowCount(), 100);
    EXPECT_EQ(table.ColCount(), 2);
    EXPECT_EQ(table.TakeErrors(), QStringList(u"2:51"_s));
    EXPECT_EQ(table.GetCell(2, 50), u"b"_s);

    // A row that cannot be read does not end the table, as an empty one does.
    QStringList cells;
    table.Open(dir.Write(u"a.csv"_s, "\xFF\n;\nb\n"));
    EXPECT_TRUE(table.GetRow(0, 2, cells));
    EXPECT_FALSE(table.GetRow(1, 2, cells));
    EXPECT_EQ(cells, (QStringList{{}, {}}));

    // Nor does one with a quotation that never ends go unnoticed.
    table.Open(dir.Write(u"a.csv"_s, "a\n\"b\nc\n"));
    EXPECT_EQ(table.RowCount(), 2);
    EXPECT_EQ(table.TakeErrors(), QStringList(u"1:2"_s));

    table.SetMaxRows(30);
    table.Open(dir.Write(u"a.csv"_s, content));
    EXPECT_EQ(table.RowCount(), 30);
}

TEST_F(TableFiles, SpreadsheetsAreWrittenAsTexts)
{
    T2DStringArray table;
    table.AddRow({u"Nr"_s, u"Text"_s});
    table.AddRow({u"007"_s, u"ä & <b>\r\nneu"_s});
    table.AddRow({u"1,50"_s, u"_x0041_\x01."_s});
    for (const QString &name : {u"a.XLSX"_s, u"a.xls"_s}) {
        ASSERT_TRUE(TCVExcel::SaveToExcel(dir.Path(name), table));
        TCVExcel saved;
        saved.Open(dir.Path(name));
        EXPECT_EQ(Rows(saved), (QStringList{u"Nr|Text"_s, u"007|ä & <b>\r\nneu"_s, u"1,50|_x0041_\x01."_s, u"|"_s}));
        saved.SetMaxRows(1);
        saved.Open(dir.Path(name));
        EXPECT_EQ(saved.RowCount(), 2);
    }
    ScriptedUser user;
    user.Expect(u"a.xls"_s);
    QDir().mkpath(dir.Native(u"folder/a.xls"_s));
    EXPECT_FALSE(TCVExcel::SaveToExcel(dir.Path(u"folder\\a.xls"_s), table));
    table.SetRowCount(70'000);
    user.Expect(u"xlsx"_s);
    EXPECT_FALSE(TCVExcel::SaveToExcel(dir.Path(u"a.xls"_s), table));
}

TEST_F(TableFiles, SayWhyTheyCannotBeRead)
{
    T2DStringArray table;
    table.AddRow({u"one cell"_s});
    ASSERT_TRUE(TCVExcel::SaveToExcel(dir.Path(u"one.xlsx"_s), table));
    QByteArray damaged = dir.Read(u"one.xlsx"_s);
    dir.Write(u"damaged.xlsx"_s, damaged.chopped(100));
    dir.Write(u"text.xls"_s, "a;b");
    const auto binary = ZipArchive::Create(dir.Path(u"binary.xlsb"_s));
    binary->AddData(u"_rels/.rels"_s, "<Relationships><Relationship Id=\"1\" Type=\"x/officeDocument\" "
                                      "Target=\"xl/workbook.bin\"/></Relationships>");
    binary->Finish();
    const std::pair<QString, QString> cases[] = {{u"one.xlsx"_s, u"Zellenanzahl"_s},
                                                 {u"damaged.xlsx"_s, u"damaged.xlsx"_s},
                                                 {u"text.xls"_s, u"kann nicht als Tabelle gelesen werden"_s},
                                                 {u"binary.xlsb"_s, u"als xlsx"_s},
                                                 {u"excel95.xls"_s, u"als xlsx"_s},
                                                 {u"protected.xls"_s, u"ohne Kennwort"_s},
                                                 {u"protected.xlsx"_s, u"ohne Kennwort"_s},
                                                 {u"missing.txt"_s, u"missing.txt"_s}};
    for (const auto name : {"excel95.xls"_L1, "protected.xls"_L1, "protected.xlsx"_L1})
        QFile::copy(QStringLiteral(SOURCE_DIR "/tests/import/files/") + name, PathMap::ToNative(dir.Path(name)));
    testing::internal::CaptureStderr();
    for (const auto &[name, reason] : cases) {
        try {
            TCVExcel().Open(dir.Path(name));
            ADD_FAILURE() << qPrintable(name);
        } catch (const CVException &e) {
            EXPECT_TRUE(e.Message().contains(reason)) << qPrintable(e.Message());
        }
    }
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
}
