#include "reports/forms/result_grid.h"

#include "base/file_system.h"
#include "base/text_files.h"
#include "base/translation.h"
#include "import/table_readers.h"
#include "print/list_printer.h"
#include "reports/user_reports.h"
#include "ui/data_grid.h"
#include "ui/message_dialogs.h"
#include "ui/tool_bars.h"

#include <QHeaderView>
#include <QLabel>
#include <QMenu>
#include <QRegularExpression>

namespace
{
const QStringList sheetExtensions = {u".XLS"_s, u".XLSX"_s, u".XLSM"_s, u".XLSB"_s};
} // namespace

TFormReportGridResult::TFormReportGridResult(QObject *owner)
    : TVakForm(owner), m_grid(new DataGrid),
      m_noRows(new QLabel(u"!!Die Suche ist abgeschlossen. Es liegen keine Ergebnisse vor."_s))
{
    setObjectName(u"FormReportGridResult"_s);
    m_grid->setObjectName(u"gridResult"_s);
    m_noRows->setObjectName(u"pnlNoResult"_s);

    auto *menu = new QMenu(this);
    menu->setObjectName(u"menuGrid"_s);
    m_grid->AddCopyMenu(*menu);
    const auto add = [&](const QString &name, const QString &picture, const QString &caption, const auto method) {
        QAction *action = menu->addAction(GetNamedPicture(picture).Icon(), caption, this, Guarded(this, method));
        action->setObjectName(name);
        return action;
    };
    m_export = add(u"miExport"_s, u"ImgExportDatabase"_s, u"!!Exportieren..."_s, &TFormReportGridResult::Export);
    m_print = add(u"miPrint"_s, u"ImgPrinter"_s, u"!!Drucken..."_s, &TFormReportGridResult::Print);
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
    m_grid->OnCellText = [this](int row, int column) { return m_report ? m_report->GetCell(column, row) : QString(); };
    Clear();
    PrepareLayout();
}

void TFormReportGridResult::Clear()
{
    m_report = nullptr;
    m_grid->SetRowCount(0);
    m_grid->SetColumns({});
    m_noRows->hide();
    m_export->setEnabled(false);
    m_print->setEnabled(false);
}

void TFormReportGridResult::ShowResult(const TReportsQueryObject &report)
{
    Clear();
    m_report = &report;
    m_title = report.GetCaption();
    for (int i = 0; i < report.GetParamCount(); ++i)
        m_title += u' ' + report.GetParamName(i) + u'=' + report.GetParamValue(i);
    QList<TListViewColDesc> columns;
    for (int column = 0; column < report.GetColCount(); ++column)
        columns << TListViewColDesc{.caption = report.GetColumnName(column)};
    const bool hasRows = report.GetRowCount() > 0;
    m_grid->SetColumns(columns);
    m_grid->SetRowCount(report.GetRowCount());
    m_grid->FitColumns();
    m_noRows->setHidden(hasRows);
    m_export->setEnabled(hasRows);
    m_print->setEnabled(hasRows);
}

void TFormReportGridResult::Export()
{
    static const QRegularExpression notInFileNames(u"[\\n\\r\"*/:<>?\\[\\]\\\\|]"_s);
    QString fileName = QString(m_title).replace(notInFileNames, u"_"_s) + u".xls"_s;
    if (!ExecuteSaveFileDialog(u"xls"_s,
                               TranslateText(u"!!Excel und ASCII Dateien (*.xls*,*.txt,*.seq,*.asc,*.csv)|"
                                             "*.xls*;*.txt;*.seq;*.asc;*.csv"_s),
                               {}, {}, fileName))
        return;
    const WaitCursor waiting;
    UniForceDirectories(UniExtractFileDir(fileName));
    if (sheetExtensions.contains(UpperCaseText(UniExtractFileExt(fileName))))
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
    printer.Execute(GridToStringArray(*m_grid, {.hiddenColumns = true}), false);
}

#include "moc_result_grid.cpp"
