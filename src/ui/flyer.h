#pragma once

#include "base/text_table.h"

// What a tool tip says in two columns, captions and values, such as the fields of the row under the mouse. It is as
// large as its texts; long values are wrapped. Texts may be HTML snippets (base/html_snippets.h).
class TFlyer
{
public:
    // Grows to the cell.
    void SetCell(int col, int row, const QString &text);
    QString GetCell(int col, int row) const { return m_cells.GetCell(col, row); }
    void Clear() { m_cells = {}; }
    // Captions stand at the right of their column otherwise.
    void SetFirstColumnLeft(bool left) { m_firstColumnLeft = left; }
    int MaxTextWidth = 300; // in pixels

    // For tool tips; empty without cells.
    QString ToHtml() const;
    // At the mouse, until it is moved on or pressed.
    void ShowFlyer(bool show) const;

private:
    T2DStringArray m_cells;
    bool m_firstColumnLeft = false;
};
