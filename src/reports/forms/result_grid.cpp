/*
 * Shows the answer of a report in a grid that fetches each cell from the report when it needs the
 * text. ShowResult stores a pointer to the report and does not own it; Clear drops the pointer,
 * and the owner must call it before the report changes or is destroyed. Copying, exporting and
 * printing are enabled only while there are rows, and Print relies on this when it uses the
 * pointer. The title made in ShowResult serves as the proposed file name and as the heading of the
 * print.
 */
#include "reports/forms/result_grid.h"

#include "base/file_system.h"
#include "base/file_types.h"
#include "base/text_files.h"
#include "base/translation.h"
#include "import/table_readers.h"
#include "print/list_printer.h"
#include "reports/user_reports.h"
#include "ui/data_grid.h"
#include "ui/form_helpers.h"
#include "ui/message_dialogs.h"
#include "ui/tool_bars.h"

#include <QHeaderView>
#include <QLabel>
#include <QMenu>
#include <QRegularExpression>

TFormReportGridResult::TFormReportGridResult(QObject *owner)
    : TVakForm(owner), m_grid(Named(u"gridResult"_s, new DataGrid)),
      m_noRows(Named(u"pnlNoResult"_s, new QLabel(u"!!Die Suche ist abgeschlossen. Es liegen keine Ergebnisse vor."_s)))
{
    setObjectName(u"FormReportGridResult"_s);

    auto *menu = Named(u"menuGrid"_s, new QMenu(this));
    m_commands << m_grid->AddCopyMenu(*menu)->menuAction();
    const auto add = [&](const QString &name, const QString &picture, const QString &caption, const auto method) {
        QAction *action = menu->addAction(GetNamedPicture(picture).Icon(), caption, this, Guarded(this, method));
        action->setObjectName(name);
        m_commands << action;
    };
    add(u"miExport"_s, u"ImgExportDatabase"_s, u"!!Exportieren..."_s, &TFormReportGridResult::Export);
    add(u"miPrint"_s, u"ImgPrinter"_s, u"!!Drucken..."_s, &TFormReportGridResult::Print);
    m_grid->SetPopupMenu(menu);
    auto *toolBar = new TCVEditToolBar;
    toolBar->BuildFromMenu(menu);

    auto *panel = new QWidget;
    auto *layout = new QVBoxLayout(panel);
    layout->setContentsMargins({});
    layout->addWidget(toolBar);
    layout->addWidget(m_noRows);
    layout->addWidget(m_grid, 1);
    SetMainPanel(panel);
    // Row and column go to the report in the opposite order. Without a report each cell is blank,
    // so the grid may ask at any time.
    m_grid->OnCellText = [this](int row, int column) { return m_report ? m_report->GetCell(column, row) : QString(); };
    Clear();
    PrepareLayout();
}

void TFormReportGridResult::Clear()
{
    // Goes first, so that a cell requested while the grid is being emptied is blank instead of
    // read from the old report.
    m_report = nullptr;
    m_grid->SetRowCount(0);
    m_grid->SetColumns({});
    ShowHasRows(false);
    // ShowHasRows(false) has just shown the message that nothing was found. Before a search there
    // is nothing to report, so it is hidden again.
    m_noRows->hide();
}

void TFormReportGridResult::ShowHasRows(bool hasRows)
{
    m_grid->horizontalHeader()->setVisible(hasRows);
    m_noRows->setHidden(hasRows);
    for (QAction *command : std::as_const(m_commands))
        command->setEnabled(hasRows);
}

void TFormReportGridResult::ShowResult(const TReportsQueryObject &report)
{
    Clear();
    m_report = &report;
    m_title = report.GetCaption();
    // Caption "Stock" with the parameter matno = 12 gives "Stock matno=12".
    for (int i = 0; i < report.GetParamCount(); ++i)
        m_title += u' ' + report.GetParamName(i) + u'=' + report.GetParamValue(i);
    QList<TListViewColDesc> columns;
    for (int column = 0; column < report.GetColCount(); ++column)
        columns << TListViewColDesc{.caption = report.GetColumnName(column)};
    m_grid->SetColumns(columns);
    m_grid->SetRowCount(report.GetRowCount());
    // Needs the rows and columns set above, since it measures cell texts.
    FitColumns();
    ShowHasRows(report.GetRowCount() > 0);
}

// To all rows: the grid looks only at the first ones.
void TFormReportGridResult::FitColumns()
{
    m_grid->FitColumns();
    const int widest = TextWidth(*m_grid, 60);
    for (int column = 0; column < m_grid->ColumnCount(); ++column) {
        // Finds the row with the most characters, starting from row 0, so that only one cell per
        // column has to be measured. Among equally long texts the first one counts.
        int longest = 0;
        for (int row = 1; row < m_grid->RowCount(); ++row) {
            if (m_report->GetCell(column, row).size() > m_report->GetCell(column, longest).size())
                longest = row;
        }
        const int width = m_grid->sizeHintForIndex(m_grid->model()->index(longest, column)).width() + 1;
        // Only widens. With a limit of 400, a column of 100 whose text needs 700 gets 400, while
        // one that already has 450 stays at 450.
        if (width > m_grid->columnWidth(column))
            m_grid->setColumnWidth(column, std::max(m_grid->columnWidth(column), std::min(width, widest)));
    }
}

void TFormReportGridResult::Export()
{
    static const QRegularExpression notInFileNames(u"[\\n\\r\"*/:<>?\\[\\]\\\\|]"_s);
    // Characters that file names cannot hold become "_", as parameter values may contain them:
    // "Stock day=1/2" is proposed as "Stock day=1_2.xls".
    QString fileName = QString(m_title).replace(notInFileNames, u"_"_s) + u".xls"_s;
    if (!ExecuteSaveFileDialog(u"xls"_s,
                               TranslateText(u"!!Excel und ASCII Dateien (*.xls*,*.txt,*.seq,*.asc,*.csv)|"
                                             "*.xls*;*.txt;*.seq;*.asc;*.csv"_s),
                               {}, {}, fileName))
        return;
    const WaitCursor waiting;
    UniForceDirectories(UniExtractFileDir(fileName));
    // The extension that the user chose decides the format; whatever is not an Excel extension is
    // written as text.
    if (IsExcelFileExt(UniExtractFileExt(fileName)))
        TCVExcel::SaveToExcel(fileName, GridToStringArray(*m_grid, {{.withHeader = true}}));
    else
        SaveTextToFile(fileName, GetGridText(*m_grid, {.withHeader = true}).chopped(2), ekUtf8Bom);
}

void TFormReportGridResult::Print()
{
    TCVSimplePrinter printer;
    printer.Title = m_title;
    printer.SetColumnCount(m_grid->ColumnCount());
    for (int column = 0; column < m_grid->ColumnCount(); ++column) {
        printer.SetColumnCaption(column, m_report->GetColumnName(column));
        printer.SetColumnWidth(column, m_grid->columnWidth(column));
    }
    // Hidden columns are included because captions and widths were set for every column of the
    // grid; leaving some out would shift the texts against them.
    printer.Execute(GridToStringArray(*m_grid, {.hiddenColumns = true}), true);
}

#include "moc_result_grid.cpp"
