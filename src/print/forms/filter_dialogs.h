#pragma once

#include "print/forms/text_field_editor.h"
#include "print/row_filter.h"

class TCVFloatSpinEdit;
class QCheckBox;
class QTableWidget;

struct PrintRowSettings {
    double height = 100; // tenths of a millimetre
    bool autoHeight = true;
};

// Edits a filter as a row of fields and operators, and above it the height of a table row when there is one.
class TFormDlgPrintRowProperty : public TVakForm
{
    Q_OBJECT

public:
    // With OK the filter changes, and the row, which can be null.
    TFormDlgPrintRowProperty(TPrintPropertyRowFilter &filter, const TextFieldSources &sources, quint8 massSystem,
                             PrintRowSettings *row);

private:
    QWidget *NewRowPanel();
    QWidget *NewFilterPanel();
    void AddCommands(QMenu &menu);
    void FilterToGrid(int selected);
    int GetSelected() const;
    void Insert(const TPrintPropertyRowFilter::Item &item);
    void AddField();
    void EditItem();
    void MoveItem(int from, int to);
    void DeleteItem();
    void Test();
    void TakeOver();

    TPrintPropertyRowFilter &m_edited;
    TPrintPropertyRowFilter m_filter;
    TPrintConfigBase &m_root;
    const TextFieldSources m_sources;
    const quint8 m_massSystem;
    PrintRowSettings *const m_row;
    TCVFloatSpinEdit *const m_height;
    QCheckBox *const m_autoHeight;
    QTableWidget *const m_grid;
};

// Edits a field or operator of a filter; false when cancelled.
bool EditFilterItem(TPrintPropertyRowFilter::Item &item, TPrintConfigBase &root, const TextFieldSources &sources);

void RegisterFilterEditors();
