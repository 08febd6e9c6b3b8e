/*
 * Operates the editor for the columns of a parts list through its grid and buttons, then checks
 * what reaches the configuration. In the grid each row is a setting and each column a field of the
 * list, followed by an empty column. The fixture writes three fields under a test key; a test then
 * sets the rows, loads, edits and reads the result back through Saved. Modal dialogs block their
 * caller, so their answers are arranged before the action that opens them. The last two tests do
 * the same for the matrix dialog and the part search setup.
 */
#include "catalog/forms/column_editor.h"
#include "catalog/forms/part_search_setup.h"
#include "ui/data_grid.h"
#include "ui/data_tree.h"

#include "base/language_plugins.h"
#include "base/translation.h"
#include "support/event_loop.h"
#include "support/modal_window.h"
#include "support/sample_forms.h"
#include "support/scripted_user.h"

#include <QHeaderView>
#include <QPushButton>
#include <QtTest/QTest>

namespace
{
const QString typeKey = u"DATABASE\\Test"_s;

class ColumnEditor : public SampleForms
{
protected:
    // Both key fields start as K_POS, so a test can change one and see that the other stays.
    // Loading is left to the tests, which choose the rows first.
    ColumnEditor()
    {
        TStuecklistenFelder columns;
        for (const QString &name : {u"KATALOG.K_POS"_s, u"MAT.M_TEXTNR"_s, u"KATALOG.K_WERK"_s})
            columns.AddFeld(std::make_unique<TStuecklistenFeld>(name));
        columns.KeyFeld = u"KATALOG.K_POS"_s;
        columns.KeyFeld3D = u"KATALOG.K_POS"_s;
        config.WriteStuecklistenFelder(typeKey, columns);
        editor.SetConfigKey(typeKey);
    }
    // This saves the editor on every call and reads into a new list, so nothing can come from the
    // editor's memory.
    TStuecklistenFelder Saved()
    {
        editor.Save();
        TStuecklistenFelder columns;
        config.ReadStuecklistenFelder(typeKey, columns);
        return columns;
    }
    QString SavedNames()
    {
        QStringList names;
        const TStuecklistenFelder columns = Saved();
        for (int i = 0; i < columns.Count(); ++i)
            names << columns.GetFeld(i).GetFieldName();
        return names.join(u' ');
    }
    // Presses a box or types a text.
    void Press(TFeldRows row, int column) { grid.OnCheck(rows.indexOf(row), column); }
    // The handlers are called directly with the index of the row in the fixture's list, so that
    // list has to be the one given to SetRows.
    void Type(TFeldRows row, int column, const QString &text) { grid.OnEdit(rows.indexOf(row), column, text); }
    // An empty result means that the cell has no usable box. An unticked box is still a value, so
    // EXPECT_TRUE(Box(...)) asks whether there is a box, not whether it is ticked.
    std::optional<Qt::CheckState> Box(TFeldRows row, int column)
    {
        CellStyle style;
        grid.OnCellStyle(rows.indexOf(row), column, style);
        return style.enabled ? style.check : std::nullopt;
    }
    // Chooses the field in the dialog that opens; none cancels.
    static void Answer(const QString &field)
    {
        // The field is captured by value, because the handler runs when the dialog opens, after
        // this function has returned.
        WhenModal([field](QDialog &dialog) {
            auto *tree = dialog.findChild<DataTree *>();
            for (QTreeWidgetItemIterator item(tree); *item && !field.isEmpty(); ++item) {
                if ((*item)->data(0, Qt::UserRole) == field)
                    tree->Reveal(static_cast<DataTreeItem &>(**item));
            }
            field.isEmpty() ? dialog.reject() : dialog.accept();
        });
    }

    // The editor must be declared before the grid, which is looked up in it during initialization.
    TFormStkListeFelderIntern editor{&owner};
    DataGrid &grid = *editor.findChild<DataGrid *>();
    QList<TFeldRows> rows = {frFeldName, frBreite,   frText,        frPosFeld,           frSprache,
                             frVisible,  frSortFeld, frExactSearch, frSearchDisjunctive, frCase};
};
} // namespace

TEST_F(ColumnEditor, EditsWhatItShowsAndLeavesTheRest)
{
    editor.SetRows(rows);
    editor.LoadSettings();
    EXPECT_TRUE(grid.GetCellText(0, 0).contains(u"Pos"_s));
    Type(frBreite, 0, u"80"_s);
    Type(frText, 0, u"Stelle"_s);
    // The space key works on the current cell, so this covers the keyboard, while the other boxes
    // are pressed through the handler.
    grid.setCurrentIndex(grid.model()->index(rows.indexOf(frVisible), 1));
    QTest::keyClick(&grid, Qt::Key_Space);
    // One column at most is the key field: choosing column 1 clears the box of column 0.
    Press(frPosFeld, 1);
    EXPECT_EQ(Box(frPosFeld, 0), Qt::Unchecked);
    EXPECT_FALSE(Box(frSortFeld, 0)); // only types of parts lists have one
    EXPECT_FALSE(Box(frSearchDisjunctive, 0));
    // Exact and disjunctive search exclude each other. Once the second is chosen, the box of the
    // first is gone.
    EXPECT_TRUE(Box(frExactSearch, 2));
    Press(frSearchDisjunctive, 2);
    EXPECT_FALSE(Box(frExactSearch, 2));
    TStuecklistenFelder columns = Saved();
    EXPECT_EQ(columns.GetFeld(0).Breite, 80);
    // Typing a width also ends the use of the standard width.
    EXPECT_FALSE(columns.GetFeld(0).StdBreite);
    EXPECT_EQ(columns.GetFeld(0).Text.GetText(u"DE"_s), u"Stelle"_s);
    EXPECT_FALSE(columns.GetFeld(1).Visible);
    EXPECT_EQ(columns.KeyFeld, u"MAT.M_TEXTNR"_s);
    EXPECT_EQ(columns.KeyFeld3D, u"KATALOG.K_POS"_s); // its row is not shown

    // Pressing the chosen box again leaves the list without a key field.
    Press(frPosFeld, 1);
    EXPECT_EQ(Saved().KeyFeld, QString());
    grid.setCurrentIndex(grid.model()->index(rows.indexOf(frText), 0));
    QTest::keyClick(&grid, Qt::Key_C, Qt::ControlModifier);
    EXPECT_EQ(QApplication::clipboard()->text(), u"Stelle"_s);
}

TEST_F(ColumnEditor, ColumnsAreAddedChangedMovedAndDeleted)
{
    editor.SetRows(rows);
    editor.LoadSettings();
    // A cancelled choice adds nothing, so the three fields and the empty column still make four.
    Answer({});
    Find<QPushButton>(*editor.GetMainPanel(), u"ButtonAddColumn"_s).click();
    EXPECT_EQ(grid.ColumnCount(), 4); // with the empty one
    Answer(u"KATALOG.K_MENGE"_s);
    Find<QPushButton>(*editor.GetMainPanel(), u"ButtonAddColumn"_s).click();
    EXPECT_EQ(SavedNames(), u"K_POS M_TEXTNR K_WERK K_MENGE"_s);

    // Behind the empty column is the last place.
    grid.horizontalHeader()->moveSection(0, 4);
    // Moving a section changes just the view at first. The wait ends when the header is back in
    // its natural order, which means that the editor has taken the move over into its columns.
    ASSERT_TRUE(WaitUntil([&] { return grid.horizontalHeader()->visualIndex(0) == 0; }));
    EXPECT_EQ(SavedNames(), u"M_TEXTNR K_WERK K_MENGE K_POS"_s);
    // K_MENGE is at index 2 by now and goes to the front.
    grid.horizontalHeader()->moveSection(2, 0);
    ASSERT_TRUE(WaitUntil([&] { return grid.horizontalHeader()->visualIndex(0) == 0; }));
    EXPECT_EQ(SavedNames(), u"K_MENGE M_TEXTNR K_WERK K_POS"_s);

    // A changed field may keep its heading or take the one of the new field. The first pass keeps
    // "Stelle" for K_MATNR; the second returns to K_MENGE and gets "Menge", so the names at the
    // end start with K_MENGE again.
    for (const auto &[answer, heading] : {std::pair{mbYes, u"Stelle"_s}, {mbNo, u"Menge"_s}}) {
        Type(frText, 0, u"Stelle"_s);
        ScriptedUser user;
        user.Expect(u"Sprachtexte behalten"_s, answer);
        Answer(answer == mbYes ? u"KATALOG.K_MATNR"_s : u"KATALOG.K_MENGE"_s);
        grid.OnLink(0, 0, {});
        EXPECT_EQ(Saved().GetFeld(0).Text.GetText(u"DE"_s), heading);
    }

    // The current cell decides which column the button deletes, here M_TEXTNR.
    grid.setCurrentIndex(grid.model()->index(0, 1));
    Find<QPushButton>(*editor.GetMainPanel(), u"ButtonDeleteColumn"_s).click();
    EXPECT_EQ(SavedNames(), u"K_MENGE K_WERK K_POS"_s);
}

TEST_F(ColumnEditor, VariantsKeepTheirSettingsWhenTheDialogIsCancelled)
{
    TCVLPluginManager languages;
    InstallLanguagePluginManager(&languages);
    TEbenenDaten type;
    type.SortFeld = u"KATALOG.K_SEQNR"_s;
    type.matrix.SetEnabled(true);
    type.matrix.Width = 5;
    type.matrix.headingText.SetText(u"XX"_s, u"other"_s);
    type.matrix.headingFields = {u"MAT.M_MATNR"_s, u"MAT.M_BESTNR"_s};
    // Cancelling comes first because both passes use the same object. After OK the fields are
    // swapped, and the second list item would no longer be M_BESTNR.
    for (const bool isOk : {false, true}) {
        WhenModal([&](QDialog &dialog) {
            EXPECT_EQ(Find<QListWidget>(dialog, u"ListFields"_s).item(1)->text(), u"%2 MAT.M_BESTNR"_s);
            Find<QSpinBox>(dialog, u"SpinEditWidth"_s).setValue(9);
            // The first heading field moves down without being selected here, so M_BESTNR becomes
            // the first.
            Find<QPushButton>(dialog, u"ButtonFieldDown"_s).click();
            Find<QPushButton>(dialog, u"ButtonDefaultColumns"_s).click();
            Find<QPushButton>(dialog, isOk ? u"btnOk"_s : u"btnAbbrechen"_s).click();
        });
        EXPECT_EQ(ShowMatrixConfig(&owner, type.matrix), isOk);
        EXPECT_EQ(type.matrix.Width, isOk ? 9 : 5);
        EXPECT_EQ(type.matrix.headingFields.first(), isOk ? u"MAT.M_BESTNR"_s : u"MAT.M_MATNR"_s);
        EXPECT_EQ(type.matrix.GetProductDialog()->Count() > 0, isOk);
        // Neither way of closing may lose the text in another language.
        EXPECT_EQ(type.matrix.headingText.GetText(u"XX"_s), u"other"_s);
    }
    // The manager is a local variable, so it is uninstalled before it goes out of scope.
    InstallLanguagePluginManager(nullptr);
}

TEST_F(ColumnEditor, PartSearchIsSetUp)
{
    const QString key = u"Plugin\\BrannokStart\\PartsSearch"_s;
    TFormSearchPartSetup setup(&owner);
    setup.SetSearchConfigKey(key);
    setup.LoadSettings();
    const QList<DataGrid *> grids = setup.GetMainPanel()->findChildren<DataGrid *>();
    // Row 2 of the second grid is the width of the first display field, as the value read back
    // shows.
    grids.at(1)->OnEdit(2, 0, u"33"_s);
    setup.SaveSettings();
    TStuecklistenFelder columns;
    config.ReadStuecklistenFelder(key + u"\\DisplayFields"_s, columns);
    EXPECT_EQ(columns.GetFeld(0).Breite, 33);
    // The default is false, so true can only come from the saved settings.
    EXPECT_TRUE(config.ReadBool(key + u"\\SearchInSubst"_s, false));
}
