/*
 * Drives the table editor and its dialogs on a small table and compares the table's cells with
 * what the editor should have made of them. The fixture builds a layout with three columns in
 * three kinds of rows and opens the form on it. Tests then drag headers, run menu commands or set
 * the spin boxes, and read the result from the table rather than from the grid. Menu commands go
 * through OpenMenu, so they are judged in the state in which a user would find them. Texts like
 * "a201 b301 c401" describe a row: each column's text, then its width.
 */
#include "print/forms/filter_dialogs.h"
#include "print/forms/table_editor.h"
#include "support/modal_window.h"
#include "support/print/number_table.h"
#include "support/scripted_user.h"
#include "support/stored_temp_dir.h"

#include <QCheckBox>
#include <QComboBox>
#include <QHeaderView>
#include <QLabel>
#include <QMenu>
#include <QPushButton>
#include <QSpinBox>
#include <QTableWidget>
#include <QTest>

namespace
{
using Rows = TPrintTableObjectRows;

// The order of the members matters: they are destroyed from the last to the first, so the form
// goes before the layout it edits, and the layout before its configuration. table and grid only
// point into these two.
struct TableEditor : testing::Test {
    TableEditor()
    {
        config.SetMainConfigFile(folder.Path(u"a.cvk"_s), true);
        layout->SetConfig(config);
        // The copied rows, columns and cells are shared by the whole program. Without this, what
        // an earlier test copied would still be on offer for pasting.
        TTableCopyObject::Current().Clear();
        table = &layout->AddChild<TPrintSection>().AddChild<TPrintPage>().AddChild<NumberTable>();
        for (int kind : {Rows::Header, Rows::Data, Rows::Sections}) {
            // Column 0 gets the text a, column 1 b and so on, in all three blocks, so a moved
            // column can be recognized by its letter.
            for (int column = 0; column < table->GetColumnCount(); ++column)
                SetText(kind, column, 0, QString(QChar(u'a' + column)));
        }
        // The widths are 201, 301 and 401. They are odd because a pixel stands for two units, so a
        // width that was needlessly read back from the grid would come out even.
        for (int column = 0; column < table->GetColumnCount(); ++column)
            table->SetColumnInfo(column, {.Width = 201.0 + 100 * column});
        form.reset(CreateEditForm(*table, nullptr));
        form->OnPropertyChanged = [this] { ++changes; };
        // The form has to be shown, since tests ask for the visibility of its parts and for
        // positions in the grid.
        form->show();
        grid = &Find<QTableWidget>(*form, u"DataGrid"_s);
    }

    void SetText(int kind, int column, int row, const QString &text)
    {
        TPrintPropertyTextDataField field;
        field.Kind = fkFunction;
        field.Value = text;
        table->GetRowBlock(kind).GetCell(column, row).Text->Fields.AddField(field);
    }
    // Texts and widths of the columns in the first row of a block.
    QString Columns(int kind) const
    {
        QStringList columns;
        const Rows &rows = table->GetRowBlock(kind);
        for (int column = 0; column < rows.GetColumnCount(); ++column) {
            TPrintTableObjectCell &cell = rows.GetCell(column, 0);
            // A cell without text is written as "-", so a new column of width 300 reads "-300".
            const auto fields = cell.Text->Fields.GetFields();
            columns << (fields.empty() ? u"-"_s : fields.front()->Value) + QString::number(cell.Width->Value);
        }
        return columns.join(u' ');
    }
    void ExpectColumns(const QString &expected) const
    {
        // The blocks have to agree on their columns at all times, even though the grid shows only
        // one of them.
        for (int kind : {Rows::Header, Rows::Data, Rows::Sections})
            EXPECT_EQ(Columns(kind), expected) << kind;
    }

    // What the menu offers at a column, a row (the other is -1) or a cell.
    QMenu &OpenMenu(int column, int row)
    {
        // Row -1 means the head of a column, column -1 the head of a row, and two valid numbers a
        // cell. Run(2, -1, ...) thus acts on the whole third column.
        QHeaderView *header = row < 0 ? grid->horizontalHeader() : column < 0 ? grid->verticalHeader() : nullptr;
        // Five pixels inside the section, so that the position belongs to it and not to its
        // border.
        const QPoint cell(grid->columnViewportPosition(std::max(column, 0)) + 5,
                          grid->rowViewportPosition(std::max(row, 0)) + 5);
        // The signal is sent directly instead of a right click. The handler finds the place from
        // the position alone, as it would for a user.
        if (header)
            header->customContextMenuRequested(cell);
        else
            grid->customContextMenuRequested(cell);
        auto &menu = Find<QMenu>(*form, u"PopupMenuGrid"_s);
        // Closed again so that it does not stay open over the form; its actions keep the state
        // they were given for this place.
        menu.close();
        return menu;
    }
    void Run(int column, int row, const QString &command)
    {
        QAction *action = OpenMenu(column, row).findChild<QAction *>(command);
        // Checked first, so that no test can run a command that a user could not have chosen
        // there.
        ASSERT_TRUE(action->isVisible() && action->isEnabled()) << qPrintable(command);
        action->trigger();
    }
    bool Offers(int column, int row, const QString &command)
    {
        const QAction *action = OpenMenu(column, row).findChild<QAction *>(command);
        return action->isVisible() && action->isEnabled();
    }

    StoredTempDir folder;
    TVakConfigExe config;
    std::unique_ptr<Layout> layout = MakePrintObject<Layout>();
    NumberTable *table = nullptr;
    std::unique_ptr<TPrintPropertyForm> form;
    QTableWidget *grid = nullptr;
    int changes = 0;
};

// Presses, moves in ten steps and releases along the middle of the header. The moves are built by
// hand to carry the pressed left button. For a drag from 100 to 36 the first step lands on 94 and
// the last exactly on 36, as the multiplication comes before the division. Events still waiting
// are handled before it returns.
void DragHeader(QHeaderView &header, int from, int to)
{
    QWidget *area = header.viewport();
    const int y = header.height() / 2;
    QTest::mousePress(area, Qt::LeftButton, {}, {from, y});
    for (int step = 1; step <= 10; ++step) {
        const QPoint place(from + (to - from) * step / 10, y);
        QMouseEvent move(QEvent::MouseMove, place, area->mapToGlobal(place), Qt::NoButton, Qt::LeftButton, {});
        QCoreApplication::sendEvent(area, &move);
    }
    QTest::mouseRelease(area, Qt::LeftButton, {}, {to, y});
    QCoreApplication::processEvents();
}
} // namespace

TEST_F(TableEditor, DraggingSizesAndMovesColumnsInAllRows)
{
    ExpectColumns(u"a201 b301 c401"_s);
    QHeaderView &header = *grid->horizontalHeader();
    // The last pixel of the first column, where the header takes a press as resizing and not as
    // moving.
    const int edge = header.sectionViewportPosition(1) - 1;
    DragHeader(header, edge, edge - 64);
    // After 64 pixels to the left 37 remain, which are 74 units.
    ExpectColumns(u"a74 b301 c401"_s); // what was not dragged keeps its odd width
    // The press lies well inside the first column, away from its border. The release lies 150
    // pixels into the last one, which is about 200 wide, so its middle is passed and the column
    // lands behind it.
    DragHeader(header, header.sectionViewportPosition(0) + 15, header.sectionViewportPosition(2) + 150);
    ExpectColumns(u"b301 c401 a74"_s);
    // The header has to return to its natural order after the move. The columns changed places in
    // the table itself, and an order left in the header would move them a second time on display.
    EXPECT_EQ(header.logicalIndex(0), 0);
    EXPECT_EQ(grid->columnWidth(2), 37);
    EXPECT_GT(changes, 1);
}

TEST_F(TableEditor, CopiesRowsColumnsAndCells)
{
    Run(2, -1, u"Kopieren1"_s);
    // A copied column can go only to the head of a column, not to a row or a cell.
    EXPECT_FALSE(Offers(-1, 0, u"Einfgen1"_s));
    EXPECT_FALSE(Offers(0, 0, u"Einfgen1"_s));
    Run(0, -1, u"Einfgen1"_s);
    EXPECT_EQ(Columns(Rows::Data), u"c401 a201 b301 c401"_s);
    // The new column comes in front of the chosen one in every block with its width, but the text
    // went only to the block on display.
    EXPECT_EQ(Columns(Rows::Header), u"-401 a201 b301 c401"_s);

    Run(1, 0, u"Kopieren1"_s);
    Run(2, 0, u"Einfgen1"_s);
    // Pasting a cell replaces the content and leaves the width of the column: the text a arrives,
    // and 301 stays.
    EXPECT_EQ(Columns(Rows::Data), u"c401 a201 a301 c401"_s);

    table->GetRowBlock(Rows::Data).SetTableRowHeight(0, 77);
    // The row is copied while it has four cells, c a a c. One column is then deleted, so the
    // pasted row takes the first three texts and drops the last, with the widths that the three
    // columns have now.
    Run(-1, 0, u"Kopieren1"_s);
    Run(1, -1, u"Lschen1"_s);
    Run(-1, 0, u"Einfgen1"_s);
    EXPECT_EQ(Columns(Rows::Data), u"c401 a301 a401"_s); // as many cells as there are
    EXPECT_EQ(table->GetRowBlock(Rows::Data).GetRowHeight(0), 77);
    EXPECT_EQ(grid->rowCount(), 2);
}

TEST_F(TableEditor, TheLastColumnAndTheLastDataRowStay)
{
    EXPECT_FALSE(Offers(-1, 0, u"Lschen1"_s));
    EXPECT_FALSE(Offers(-1, 0, u"Ausschneiden1"_s));
    // Goes past the menu to the table itself: with its only data row deleted, the columns must
    // still be known.
    table->GetRowBlock(Rows::Data).DeleteRow(0);
    ExpectColumns(u"a201 b301 c401"_s);
    // The classes have to be registered before CloneInto, which needs them to create the copy.
    RegisterPrintClasses();
    RegisterPrintClass<NumberTable>(u"NumberTable"_s);
    auto &copy = static_cast<NumberTable &>(table->CloneInto(*table->GetParent()));
    copy.GetRowBlock(Rows::Data).DeleteRow(0);
    EXPECT_EQ(copy.GetColumnCount(), 3);
    Run(0, -1, u"Lschen1"_s);
    Run(0, -1, u"Lschen1"_s);
    // Two of three columns are gone now, and the menu no longer offers to delete the remaining
    // one.
    EXPECT_FALSE(Offers(0, -1, u"Lschen1"_s));
    ExpectColumns(u"c401"_s);
}

TEST_F(TableEditor, NewColumnsStayWithinTheTable)
{
    // The three columns take 903 of 1203, so 300 are left for the fourth. Nothing is left for the
    // fifth, which shares these 300 with the fourth, 150 each.
    table->Pos->Position.Width = 1203;
    auto &count = Find<QSpinBox>(*form, u"EditColCount"_s);
    count.setValue(4);
    ExpectColumns(u"a201 b301 c401 -300"_s);
    count.setValue(5);
    ExpectColumns(u"a201 b301 c401 -150 -150"_s);
}

TEST_F(TableEditor, HeaderRowsThatComeBackHaveTheColumnsOfTheTable)
{
    // Wide enough for a fourth column. Although 2000 - 903 = 1097 would be free at the end, a new
    // column gets just 500.
    table->Pos->Position.Width = 2000;
    auto &rowType = Find<QComboBox>(*form, u"ComboRowType"_s);
    auto &rowCount = Find<QSpinBox>(*form, u"EditRowCount"_s);
    EXPECT_EQ(rowType.count(), 2);
    EXPECT_EQ(rowType.currentText(), u"Datenzeilen"_s);
    EXPECT_EQ(rowCount.minimum(), 1);
    // Header rows may be reduced to none, unlike data rows, whose minimum is 1. With no row left
    // the label takes the place of the grid.
    rowType.setCurrentIndex(0);
    rowCount.setValue(0);
    EXPECT_FALSE(grid->isVisible());
    EXPECT_TRUE(Find<QLabel>(*form, u"PanelNoRows"_s).isVisible());
    rowCount.setValue(1);
    EXPECT_TRUE(grid->isVisible());
    // The texts are lost with the row, but the widths come from the table and not from the deleted
    // cells.
    EXPECT_EQ(Columns(Rows::Header), u"-201 -301 -401"_s);
    Find<QSpinBox>(*form, u"EditColCount"_s).setValue(4);
    EXPECT_EQ(Columns(Rows::Data), u"a201 b301 c401 -500"_s);
}

TEST_F(TableEditor, ColumnDialogKeepsWhatItDoesNotShow)
{
    TPrintTableColumnInfo info{.Width = 100, .Matrix = true, .Temporary = true};
    WhenModal([](QDialog &dialog) {
        // 100 tenths of a millimetre are 0.3937 inches, rounded. Read back, this would give
        // 99.9998, so the width must remain untouched unless it was edited.
        EXPECT_EQ(Find<TCVFloatSpinEdit>(dialog, u"EditSize"_s).value(), 0.3937);
        EXPECT_FALSE(Find<QCheckBox>(dialog, u"cb_Matrix"_s).isVisible());
        Find<QCheckBox>(dialog, u"cb_Dynamic"_s).setChecked(true);
        Find<QPushButton>(dialog, u"btnOk"_s).click();
    });
    ASSERT_TRUE(ShowColumnProperties(info, msInches, false));
    EXPECT_EQ(info.Width, 100);
    EXPECT_TRUE(info.DynamicSize && info.Fixed && info.Temporary);
    // The hidden check box does not keep its value: where a matrix is not possible, OK clears it.
    EXPECT_FALSE(info.Matrix);
}

TEST_F(TableEditor, RowsGetTheirHeightAndFilterWithOkOnly)
{
    // Finds a command by its visible text and triggers it. A text that is not found fails the test
    // instead of passing in silence.
    const auto chooseCommand = [](const QDialog &dialog, const QString &text) {
        for (QAction *action : dialog.findChildren<QAction *>()) {
            if (action->text() == text)
                return action->trigger();
        }
        FAIL() << qPrintable(text);
    };
    // A database field like a fixed text, then the word is changed to one of those that the list once lacked.
    const auto build = [&](QDialog &dialog) {
        Find<TCVFloatSpinEdit>(dialog, u"EditSize"_s).setValue(1.23);
        auto &items = Find<QTableWidget>(dialog, u"GridFilter"_s);
        // Each item opens a dialog of its own from within the command, so its callback is
        // registered right before.
        WhenModal([](QDialog &item) {
            Find<QComboBox>(item, u"ComboArt"_s).setCurrentText(u"Text aus Datenbank"_s);
            Find<QPushButton>(item, u"btnOk"_s).click();
        });
        chooseCommand(dialog, u"Feld"_s);
        EXPECT_EQ(items.currentColumn(), 0);
        chooseCommand(dialog, u"like"_s);
        WhenModal([](QDialog &item) { Find<QPushButton>(item, u"btnOk"_s).click(); });
        chooseCommand(dialog, u"Feld"_s);
        ScriptedUser user;
        user.Enter(u"ABC"_s);
        // The test asks for a value of the field and gets ABC; the fixed text is empty. ABC is not
        // like an empty text, so the result is 0.
        user.Expect(u"\"ABC\"like\"\" = 0"_s);
        Find<QPushButton>(dialog, u"btnTest"_s).click();
        // The word between the two fields is deleted, and the first field is selected so that the
        // new word is inserted behind it.
        items.setCurrentCell(0, 1);
        chooseCommand(dialog, u"Löschen"_s);
        items.setCurrentCell(0, 0);
        chooseCommand(dialog, u">="_s);
        WhenModal([](QDialog &item) { Find<QPushButton>(item, u"btnOk"_s).click(); });
        chooseCommand(dialog, u"Bearbeiten"_s);
        // One step to the left and one back to the right: the new word has to stay selected while
        // it moves, or the second command would move something else.
        chooseCommand(dialog, u"nach links"_s);
        EXPECT_EQ(items.item(0, 0)->text(), u">="_s);
        chooseCommand(dialog, u"nach rechts"_s);
        EXPECT_EQ(items.item(0, 1)->text(), u">="_s);
    };
    const TPrintTableObjectRow &row = table->GetRowBlock(Rows::Data).GetRow(0);
    // Cancel comes first, on the untouched row: height 100, no filter and the plain title. OK then
    // takes the same steps and gives 1.23 cm = 123, three items and an F in the title.
    for (const bool ok : {false, true}) {
        WhenModal([&](QDialog &dialog) {
            build(dialog);
            Find<QPushButton>(dialog, ok ? u"btnOk"_s : u"btnAbbrechen"_s).click();
        });
        grid->verticalHeader()->sectionDoubleClicked(0);
        EXPECT_EQ(row.Height->Value, ok ? 123 : 100);
        EXPECT_EQ(row.RowFilter->Items.size(), ok ? 3 : 0);
        EXPECT_EQ(grid->verticalHeaderItem(0)->text(), ok ? u"1 F"_s : u"1"_s);
    }
}

TEST_F(TableEditor, FiltersCompareTheLevelAndKeepOtherFunctions)
{
    TPrintPropertyTextDataField page;
    page.Kind = fkFunction;
    page.Value = u"Page"_s;
    TPrintPropertyRowFilter::Item item = page;
    // Edits the same item each time, so one call starts with what the last one left.
    const auto edit = [&](const QStringList &offered, int chosen) {
        WhenModal([&](QDialog &dialog) {
            auto &functions = Find<QComboBox>(dialog, u"ComboFunction"_s);
            QStringList texts;
            for (int i = 0; i < functions.count(); ++i)
                texts << functions.itemText(i);
            EXPECT_EQ(texts, offered);
            EXPECT_EQ(functions.currentText(), u"Seitennummer"_s);
            functions.setCurrentIndex(chosen);
            Find<QPushButton>(dialog, u"btnOk"_s).click();
        });
        EXPECT_TRUE(EditFilterItem(item, *layout, {}));
        return std::get<TPrintPropertyTextDataField>(item).Value;
    };
    const QStringList functions = {u"Hierarchieebene"_s, u"Seitennummer"_s};
    // Has to run first: it leaves the page number in place, which the second call expects to find
    // selected.
    EXPECT_EQ(edit(functions, 1), u"Page"_s);
    EXPECT_EQ(edit(functions, 0), u"Hirarchy"_s);
}

TEST_F(TableEditor, NewCellsHaveFrameAndMarginsOfTheirNeighbours)
{
    const Rows &rows = table->GetRowBlock(Rows::Data);
    // Only the last cell of the first row is given a frame and a margin. The new column copies
    // them from its left neighbour, and the new row from the one above, so they reach the corner
    // in two steps.
    const int last = table->GetColumnCount() - 1;
    rows.GetCell(last, 0).Frame->Frame.Style = 1;
    rows.GetCell(last, 0).Align->Margins.setLeft(12);
    Find<QSpinBox>(*form, u"EditColCount"_s).setValue(last + 2);
    Find<QSpinBox>(*form, u"EditRowCount"_s).setValue(2);
    const TPrintTableObjectCell &corner = rows.GetCell(last + 1, 1);
    EXPECT_EQ(corner.Frame->Frame.Style, 1);
    EXPECT_EQ(corner.Align->Margins.left(), 12);
}

TEST_F(TableEditor, APageIsForDrawingsBetweenTwoSizes)
{
    TPrintPropertyAutoPageSize sizes;
    WhenModal([](QDialog &dialog) {
        EXPECT_EQ(Find<QComboBox>(dialog, u"ComboFrom"_s).currentText(), u"Keine Angabe"_s);
        Find<QComboBox>(dialog, u"ComboTo"_s).setCurrentText(u"DIN A3"_s);
        Find<QPushButton>(dialog, u"btnOk"_s).click();
    });
    ASSERT_TRUE(ShowAutoPageSize(sizes));
    // No choice is stored as 0, and A3 as 2.
    EXPECT_EQ(sizes.FromSize, 0);
    EXPECT_EQ(sizes.ToSize, 2);
}
