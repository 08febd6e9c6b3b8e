#pragma once

#include "ui/cell_delegate.h"
#include "ui/flyer.h"

#include <QTableView>

// How a cell looks; what is left alone follows the grid.
struct CellStyle {
    TPicture picture;                    // in front of the text
    std::optional<Qt::CheckState> check; // shows a box
    bool enabled = true;                 // otherwise grey, and neither box nor text can be changed
    bool editable = true;                // otherwise nothing can be entered here although the column has an editor
    bool bold = false;
    QColor background;
    QColor textColor;
};

// A column with all that belongs to it.
struct GridColumn {
    TListViewColDesc description;
    std::function<QString(int row)> text;
    std::function<void(int row, const QString &text)> take = {}; // what was entered; without it nothing can be
    int maxLength = 0;                                           // of what is entered; 0: any length
};

// The grid that shows all tables. It keeps no data but asks its functions for the cells in view, so that a million rows
// cost no more than ten. Rows and columns count from 0; columns keep their number when people move them.
//
// Whole rows are selected, several by the usual rules unless SetMultiSelect says otherwise. Space changes a box or
// follows a link, Ctrl+C copies the selected rows.
//
// Where cells can be edited, typing replaces the text of the current one, or of the next one in its row that can be
// edited; F2 or a double click corrects it. Enter takes what was entered and stays; with nothing being entered it is
// the form's. Tab takes it and goes to the next such cell, row by row, and leaves the grid after the last one. What is
// refused comes back in its cell, and what was clicked meanwhile does not happen. Other grids are searched by typing,
// first in the current column.
class DataGrid : public QTableView
{
    Q_OBJECT

public:
    explicit DataGrid(QWidget *parent = nullptr);
    ~DataGrid() override;

    void SetColumns(const QList<TListViewColDesc> &columns);
    // In place of OnCellText, OnEdit and SetEditor. onTaken is called after a column has taken a text.
    void SetColumns(std::vector<GridColumn> columns, std::function<void(int row)> onTaken);
    int ColumnCount() const { return int(m_columns.size()); }
    // As wide as the texts in view, or as the user has dragged them.
    void FitColumns();
    // Those in which a visible row has no room now.
    void WidenColumns();
    // Selected rows stay selected as long as they exist.
    void SetRowCount(int count);
    // After they have changed: selects this one or the last; without it the selected one or, when that is gone, the one
    // in its place.
    void ShowRows(int count, int selected = -1);
    int RowCount() const { return m_rowCount; }
    // What stands there while there are no rows.
    void SetEmptyText(const QString &text) { m_emptyText = text; }
    // After texts have changed.
    void Refresh() { viewport()->update(); }
    // Rows are one line high unless this is called, once the texts are there. For small grids only.
    void FitRows() { resizeRowsToContents(); }

    // Asked for the cells that are shown or copied. Keep them quick; what they raise is shown in the cell.
    std::function<QString(int row, int column)> OnCellText;
    std::function<void(int row, int column, CellStyle &style)> OnCellStyle;
    // Fills the hint for a cell; link is that under the mouse.
    std::function<void(TFlyer &hint, int row, int column, const QString &link)> OnCellHintNeeded;

    // What the user did. What these raise is shown.
    std::function<void()> OnSelect;                   // the selection, which may have become empty, is another one
    std::function<void(int row)> OnActivate;          // double click or Enter
    std::function<void(int row, int column)> OnCheck; // pressed a box; the grid shows what OnCellStyle says then
    std::function<void(int row, int column, const QString &link)> OnLink;
    std::function<void(int row, int column, const QString &text)> OnEdit;

    // Makes the editor for a cell of the column, see cell_delegate.h. Null leaves the cell as it is.
    using EditorFactory = std::function<QWidget *(QWidget *parent, int row, int column)>;
    void SetEditor(int column, EditorFactory factory) { m_editors[column] = std::move(factory); }
    // Takes over what is being entered. Call it before using what was edited.
    void EndEditing() { m_delegate->EndEditing(); }

    // Lets a click on a heading sort the rows, see row_order.h. Whoever has the data puts it into the new order: the
    // row at place N was row order[N]. The selection moves along.
    void SetSortable(std::function<void(const std::vector<int> &order)> reorder);
    // After new rows came.
    void SortAgain();

    // Opens with a right click, which also selects, or with the menu key. Unless another one is set, it offers to copy,
    // below what AddListCommand adds.
    void SetPopupMenu(QMenu *menu) { m_delegate->PopupMenu = menu; }

    void SetMultiSelect(bool multiSelect);
    // The current row, -1 when there is none.
    int GetSelectedRow() const { return m_delegate->SelectedIndex().row(); }
    // Selects this row alone and scrolls to it. Raises CVException for a row that does not exist.
    void SelectRow(int row);
    // These alone, as far as there are such rows. The first one comes into view.
    void SetSelectedRows(const QList<int> &rows);
    // Buttons and commands of menus that work on the selected row; they are grey while there is none.
    void SetRowCommands(const QObjectList &commands);
    int GetSelectedCount() const;
    QList<int> GetSelectedRows() const; // in ascending order

    QString GetCellText(int row, int column) const { return OnCellText ? OnCellText(row, column) : QString(); }
    // To the clipboard, with tabs between the columns.
    void CopySelectedRowsToClipboard(bool withHeader, bool plainText = true) const;
    void CopyAllToClipboard(bool withHeader, bool plainText = true) const;
    void CopyColumnToClipboard(int column, bool onlySelected, bool plainText = true) const;
    void CopyFocusedCellToClipboard(int column, bool plainText = true) const;
    // Adds "Kopieren" for cell, row, column and everything, as far as there is something to copy. The column is that
    // under the mouse when the menu opened.
    QMenu *AddCopyMenu(QMenu &menu);

    CellDelegate &Delegate() const { return *m_delegate; }

protected:
    void changeEvent(QEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    void currentChanged(const QModelIndex &current, const QModelIndex &previous) override;
    void focusInEvent(QFocusEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    void inputMethodEvent(QInputMethodEvent *event) override;
    void keyboardSearch(const QString &text) override;
    bool focusNextPrevChild(bool next) override;
    void closeEditor(QWidget *editor, QAbstractItemDelegate::EndEditHint hint) override;
    QModelIndex moveCursor(CursorAction action, Qt::KeyboardModifiers modifiers) override;

private:
    class Model;
    friend class Model;

    CellDelegate *UseModel();
    void ScaleToFont();
    void UpdateRowCommands();
    bool IsEditable(const QModelIndex &cell) const;
    void GoToEditable();
    bool GoToNextEditable(bool forward);

    QList<TListViewColDesc> m_columns;
    int m_rowCount = 0;
    QString m_emptyText;
    bool m_isCounting = false;
    bool m_hasNewSelection = false;
    std::map<int, EditorFactory> m_editors;
    QList<QPointer<QObject>> m_rowCommands;
    std::function<void(const std::vector<int> &order)> m_reorder;
    // Last: the view asks for the others as soon as it has its model.
    Model *const m_model;
    CellDelegate *const m_delegate;
};

// A grid that keeps its texts, each with the value that it stands for.
class TCVStringGrid : public DataGrid
{
    Q_OBJECT

public:
    explicit TCVStringGrid(QWidget *parent = nullptr);

    void Clear();
    // A click on a heading sorts the rows.
    void SetSortable();
    // Without values the texts are the values.
    void AddRow(const QStringList &texts, const QStringList &values = {});
    void SetRow(int row, const QStringList &texts, const QStringList &values = {});
    void DeleteRow(int row);
    // The value; empty outside the grid.
    QString GetCellValue(int column, int row) const;

private:
    struct Row {
        QStringList texts;
        QStringList values;
    };
    std::vector<Row> m_rows;
};
