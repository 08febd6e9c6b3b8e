/*
 * Gathers the fields of table cells and row filters and turns cells into text. For a record the
 * filter fields need their values first; then HideFilteredRows decides which rows show, and only
 * those give fields and get texts.
 */
#include "catalogprint/table_texts.h"

PrintFields GetCellFields(const TPrintTableObjectRows &rows, int column)
{
    PrintFields fields;
    for (int row = 0; row < rows.GetRowCount(); ++row) {
        if (rows.GetRow(row).Hidden)
            continue;
        // The list holds pointers to the fields inside the cells, so values written through it
        // reach the cell texts.
        const PrintFields ofCell = rows.GetCell(column, row).Text->Fields.GetFields();
        fields.insert(fields.end(), ofCell.begin(), ofCell.end());
    }
    return fields;
}

PrintFields GetCellFields(const TPrintTableObjectRows &rows)
{
    PrintFields fields;
    for (int column = 0; column < rows.GetColumnCount(); ++column) {
        const PrintFields ofColumn = GetCellFields(rows, column);
        fields.insert(fields.end(), ofColumn.begin(), ofColumn.end());
    }
    return fields;
}

void SetCellTexts(const TPrintTableObjectRows &rows, const QStringList &languages, const QString &language)
{
    for (int row = 0; row < rows.GetRowCount(); ++row) {
        for (int column = 0; !rows.GetRow(row).Hidden && column < rows.GetColumnCount(); ++column) {
            TPrintTableObjectCell &cell = rows.GetCell(column, row);
            cell.CellText = cell.Text->GetText(languages, language);
        }
    }
}

PrintFields GetRowFilterFields(const TPrintTableObjectRows &rows)
{
    PrintFields fields;
    // Hidden rows are included, because their state comes from an earlier record and the filter
    // may show them for the next one.
    for (int row = 0; row < rows.GetRowCount(); ++row) {
        const PrintFields ofRow = rows.GetRow(row).RowFilter->GetFields();
        fields.insert(fields.end(), ofRow.begin(), ofRow.end());
    }
    return fields;
}

void HideFilteredRows(const TPrintTableObjectRows &rows)
{
    for (int row = 0; row < rows.GetRowCount(); ++row)
        rows.GetRow(row).Hidden = !rows.GetRow(row).RowFilter->Matches();
}

bool IsPageFunction(const TPrintPropertyTextDataField &field)
{
    // Page numbers are recognised by the field itself, chapters only by the name of the function.
    return field.IsPageNumber() || (field.Kind == fkFunction && field.Value == "Chapters"_L1);
}
