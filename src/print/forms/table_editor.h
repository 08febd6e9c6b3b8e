#pragma once

#include "print/forms/property_list.h"
#include "print/table_clipboard.h"

class QComboBox;
class QHeaderView;
class QLabel;
class QMenu;
class QSpinBox;
class QSplitter;

// Lays out a table: its own properties at the top, its rows and columns to scale, and the properties of the selected
// cells at the bottom. Every change is made in the table at once.
class TFormPrintPropertyDlgTableConfig : public TPrintPropertyForm
{
    Q_OBJECT

public:
    explicit TFormPrintPropertyDlgTableConfig(QObject *owner);

    // Once, before it is shown. The table must live as long as the form.
    void SetTable(TPrintTableObject &table);
    void RefreshProperties() override { DataToGrid(); }

private:
    class Grid;
    // What a command of the menu is for; a header has no row or no column.
    struct Place {
        TTableCopyObject::Kind kind = TTableCopyObject::Cell;
        int column = -1;
        int row = -1;
    };

    QWidget *NewGridPanel();
    void ConnectGrid();
    void AddMenuCommands();
    int GetRowType() const;
    TPrintTableObjectRows &GetRows() const { return m_table->GetRowBlock(GetRowType()); }
    void DataToGrid();
    void GridFromTable();
    void SetCounts();
    void RefreshCellProperties();
    void OnPropertiesChanged();
    void TableChanged();
    void MoveSection(QHeaderView &header, int from, int to);
    void EditColumn(int column);
    void EditRow(int row);
    void ShowMenu(const Place &place, QPoint screenPoint);
    void Copy();
    void Delete();
    void Paste();

    TPrintTableObject *m_table = nullptr;
    bool m_updating = false; // the grid is being filled
    Place m_clicked;
    QSplitter *const m_parts;
    QWidget *const m_tablePanel;
    QComboBox *const m_rowType;
    QSpinBox *const m_rowCount;
    QSpinBox *const m_columnCount;
    Grid *const m_grid;
    QLabel *const m_noRows;
    QLabel *const m_cellCaption;
    QWidget *const m_cellPanel;
    TFormPrintObjectProperties *const m_tableProperties;
    TFormPrintObjectProperties *const m_cellProperties;
    QMenu *const m_menu;
    QAction *m_cut = nullptr;
    QAction *m_paste = nullptr;
    QAction *m_delete = nullptr;
};

// Lets the user change width and kind of a column; false when cancelled.
bool ShowColumnProperties(TPrintTableColumnInfo &info, quint8 massSystem, bool showMatrix);
