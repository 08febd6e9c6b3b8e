/*
 * Drives the page as a user would. Options come from a configuration, a text file is previewed in
 * a grid, and each click on an option must show in that grid at once. The options then go through
 * a second key into another page, which must end up with the same ones.
 */
#include "import/forms/text_format_page.h"

#include "support/modal_window.h"
#include "support/stored_temp_dir.h"

#include "config/config_facade.h"
#include "ui/data_grid.h"

#include <QAbstractButton>
#include <QComboBox>

TEST(TextFormatPage, ShowsHowAFileIsDivided)
{
    const StoredTempDir folder;
    TVakConfigExe config;
    config.SetMainConfigFile(folder.Path(u"a.cvk"_s), true);
    config.WriteInteger(u"K\\Trennzeichen"_s, 2);
    QByteArray content = "a,\"b,c\"\n";
    // Makes 101 lines in all, more than the 30 rows that the preview keeps.
    for (int i = 0; i < 100; ++i)
        content += "x;y\\nz\n";
    const QString file = folder.Write(u"a.txt"_s, content);

    TFormFormatExcelAscii page;
    page.LoadFromConfig(config, u"K"_s);
    EXPECT_EQ(page.GetOptions(), TCVAsciiImportOptions{.Separator = u","_s});
    page.PreviewFirstTextFile({folder.Path(u"missing.XLS"_s), folder.Path(u"missing.xlsx"_s), file});
    const auto &grid = Find<DataGrid>(page, u"StringGrid"_s);
    EXPECT_EQ(grid.RowCount(), 30);
    EXPECT_EQ(grid.ColumnCount(), 3);
    // While quotes count as text, both commas of the first line divide it into three columns;
    // without them "b,c" is one field.
    Find<QAbstractButton>(page, u"CheckBoxHochkomma"_s).click();
    EXPECT_EQ(grid.ColumnCount(), 2);
    EXPECT_EQ(grid.GetCellText(0, 1), u"b,c"_s);
    auto &separator = Find<QComboBox>(page, u"ComboBoxTrennzeichen"_s);
    separator.setCurrentIndex(1);
    // setCurrentIndex doesn't emit activated, which Qt keeps for a choice by the user.
    Q_EMIT separator.activated(1);
    Find<QAbstractButton>(page, u"CheckBoxMultiLine"_s).click();
    EXPECT_EQ(grid.GetCellText(1, 1), u"y\r\nz"_s);
    EXPECT_GT(grid.rowHeight(1), grid.rowHeight(0));

    page.SaveToConfig(config, u"L"_s);
    TFormFormatExcelAscii other;
    other.LoadFromConfig(config, u"L"_s);
    EXPECT_EQ(other.GetOptions(),
              (TCVAsciiImportOptions{.Separator = u";"_s, .RemoveQuotes = true, .MultiLine = true}));
    separator.setCurrentIndex(0);
    EXPECT_EQ(page.GetOptions().Separator, u"\t"_s);
}
