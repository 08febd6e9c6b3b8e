/*
 * Collects texts in a grid and turns them into an HTML table for a tool tip, measuring each value
 * to decide whether it may wrap.
 */
#include "ui/flyer.h"

#include "base/html_snippets.h"
#include "imaging/draw_tools.h"

// The grid never shrinks: writing to column 0, row 5 of a grid with 2 columns and 3 rows makes it
// 2 by 6.
void TFlyer::SetCell(int col, int row, const QString &text)
{
    m_cells.SetColCount(std::max(m_cells.ColCount(), col + 1));
    m_cells.SetRowCount(std::max(m_cells.RowCount(), row + 1));
    m_cells.SetCell(col, row, text);
}

QString TFlyer::ToHtml() const
{
    QString html;
    for (int row = 0; row < m_cells.RowCount(); ++row) {
        html += "<tr>"_L1;
        for (int col = 0; col < m_cells.ColCount(); ++col) {
            const QString &text = m_cells.GetCell(col, row);
            // A single column holds values, not captions, and may therefore wrap.
            const bool isCaption = col == 0 && m_cells.ColCount() > 1;
            const QString plain = HtmlSnippetToText(text, false);
            // Only long values get a width: the others keep the flyer as narrow as they are.
            const bool isLong = !isCaption && GetMultiLineTextExtent(QToolTip::font(), plain).width() > MaxTextWidth;
            // All three places are filled in one call, so a "%1" inside a cell's text is not taken
            // for a place.
            html += "<td%1%2>%3</td>"_L1.arg(
                isCaption && !m_firstColumnLeft ? " align=\"right\""_L1 : ""_L1,
                isLong ? u" width=\"%1\""_s.arg(MaxTextWidth) : u" style=\"white-space: nowrap\""_s,
                IsHtmlSnippet(text) ? StripHtmlEnvelope(text) : HtmlEncodeText(text, false, true));
        }
        html += "</tr>"_L1;
    }
    return html.isEmpty() ? html : "<table cellpadding=\"2\">"_L1 + html + "</table>"_L1;
}

void TFlyer::ShowFlyer(bool show) const
{
    // An empty text hides the tool tip, so showing a flyer without cells also removes the one on
    // display.
    QToolTip::showText(QCursor::pos(), show ? ToHtml() : QString());
}
