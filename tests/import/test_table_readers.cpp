#include "import/table_readers.h"

#include "support/java_test.h"
#include "support/scripted_user.h"
#include "support/stored_temp_dir.h"

#include "base/wide_text.h"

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
