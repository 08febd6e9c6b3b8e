/*
 * Lets the user choose how a text file is divided into cells and shows the effect on its first
 * rows. The controls hold the options: each click on a box and each choice of a separator reads
 * the file anew with what GetOptions takes from them. LoadFromConfig and SaveToConfig move the
 * same options from and to the settings. PreviewFirstTextFile picks the file, and until it has
 * found one the grid stays unfilled, whichever call comes first.
 */
#include "import/forms/text_format_page.h"

#include "import/import_order.h"

#include "ui/choice_edits.h"
#include "ui/data_grid.h"
#include "ui/form_helpers.h"

#include "base/file_system.h"
#include "base/file_types.h"
#include "config/config_facade.h"

#include <QCheckBox>
#include <QHeaderView>
#include <QLabel>

// The reader counts from column A here, so empty columns at the left stay visible, and the number
// returned fits the captions of the grid.
int FillPreviewGrid(TCVStringGrid &grid, const QString &fileName, const TCVAsciiImportOptions &options, bool trimLeft)
{
    constexpr int maxRows = 30;
    constexpr int widestColumn = 50; // in characters
    constexpr int longestCell = 1000;
    const WaitCursor waiting;
    TCVExcel table;
    table.TrimLeft = trimLeft;
    table.FromColumnA = true;
    table.SetAsciiOptions(options);
    table.SetMaxRows(maxRows);
    table.Open(fileName);

    QList<TListViewColDesc> columns;
    for (int col = 1; col <= table.ColCount(); ++col)
        columns.append({.caption = QString::number(col)});
    grid.Clear();
    grid.SetColumns(columns);
    QStringList cells;
    // Both limits are needed: a file of 12 rows gives 12, and one of 500 gives 30, whatever
    // RowCount says after SetMaxRows.
    for (int row = 0; row < std::min(maxRows, table.RowCount()); ++row) {
        table.GetRow(row, table.ColCount(), cells);
        for (QString &cell : cells)
            cell.truncate(longestCell); // a quotation that never ends holds the rest of its file
        grid.AddRow(cells);
    }
    // The limit must be set before the columns are fitted, or one long text would push the other
    // columns out of view.
    grid.horizontalHeader()->setMaximumSectionSize(TextWidth(grid, widestColumn));
    grid.FitColumns();
    if (options.MultiLine)
        grid.FitRows();
    return table.FirstUsedColumn();
}

TFormFormatExcelAscii::TFormFormatExcelAscii(QObject *owner)
    : TVakForm(owner), m_separator(new DropDownList), m_removeQuotes(new QCheckBox(u"!!Hochkommata entfernen"_s)),
      m_multiLine(new QCheckBox(u"!!Unterstützung mehrzeiliger Texte (\\n -> CRLF)"_s)),
      m_ansiAsUtf8(new QCheckBox(u"!!Datei ohne UTF-8-Signatur als UTF-8 interpretieren"_s)), m_grid(new TCVStringGrid)
{
    setObjectName(u"FormFormatExcelAscii"_s);
    setWindowTitle(u"!!Format der ASCII Datei..."_s);
    auto *panel = new QWidget;
    panel->setObjectName(u"PanelMain"_s);
    m_separator->setObjectName(u"ComboBoxTrennzeichen"_s);
    m_separator->addItems(TextSeparators);
    m_removeQuotes->setObjectName(u"CheckBoxHochkomma"_s);
    m_multiLine->setObjectName(u"CheckBoxMultiLine"_s);
    m_ansiAsUtf8->setObjectName(u"CheckBoxAnsiAsUTF8"_s);
    m_grid->setObjectName(u"StringGrid"_s);

    auto *separatorLabel = new QLabel(u"!!Trennzeichen:"_s);
    separatorLabel->setBuddy(m_separator);
    auto *separator = new QHBoxLayout;
    separator->addWidget(separatorLabel);
    separator->addWidget(m_separator);
    separator->addStretch();
    auto *layout = new QVBoxLayout(panel);
    layout->addLayout(separator);
    for (QCheckBox *box : {m_removeQuotes, m_multiLine, m_ansiAsUtf8}) {
        layout->addWidget(box);
        // The signal clicked comes from the user, not from setChecked. So LoadFromConfig can set
        // all three boxes and read the file once, at its end, instead of after each box.
        connect(box, &QCheckBox::clicked, this, Guarded([this] { ShowPreview(); }));
    }
    layout->addWidget(new QLabel(u"!!Vorschau:"_s));
    layout->addWidget(m_grid, 1);
    SetMainPanel(panel);
    PrepareLayout();
    // For the same reason activated and not currentIndexChanged, which setCurrentIndex would also
    // emit.
    connect(m_separator, &QComboBox::activated, this, Guarded([this] { ShowPreview(); }));
}

void TFormFormatExcelAscii::LoadFromConfig(TVakConfig &config, const QString &key)
{
    const TCVAsciiImportOptions options = LoadTextFormat(config, key);
    // A separator that is not in the list gives -1 and so selects the first entry. That is also
    // the way of the tab itself, as the list has just its label; a semicolon gives 1.
    m_separator->setCurrentIndex(std::max(0, int(TextSeparators.indexOf(options.Separator))));
    m_removeQuotes->setChecked(options.RemoveQuotes);
    m_multiLine->setChecked(options.MultiLine);
    m_ansiAsUtf8->setChecked(options.AnsiAsUtf8);
    ShowPreview();
}

void TFormFormatExcelAscii::SaveToConfig(TVakConfig &config, const QString &key) const
{
    SaveTextFormat(config, key, GetOptions());
}

TCVAsciiImportOptions TFormFormatExcelAscii::GetOptions() const
{
    // The first entry is a label and not a separator, so its place is turned into a real tab. An
    // empty selection, place -1, means the tab as well.
    return {.Separator = m_separator->currentIndex() > 0 ? m_separator->currentText() : u"\t"_s,
            .RemoveQuotes = m_removeQuotes->isChecked(),
            .MultiLine = m_multiLine->isChecked(),
            .AnsiAsUtf8 = m_ansiAsUtf8->isChecked()};
}

void TFormFormatExcelAscii::PreviewFirstTextFile(const QStringList &files)
{
    const auto isText = [](const QString &file) { return !IsExcelFileExt(UniExtractFileExt(file)); };
    const auto isNoXls = [](const QString &file) { return UpperCaseText(UniExtractFileExt(file)) != ".XLS"_L1; };
    // Two passes in the order of the list: first a file without an Excel extension, then one that
    // is at least not .XLS. When neither finds one, the earlier file and its preview stay.
    auto file = std::ranges::find_if(files, isText);
    if (file == files.end())
        file = std::ranges::find_if(files, isNoXls);
    if (file == files.end())
        return;
    m_fileName = *file;
    ShowPreview();
}

void TFormFormatExcelAscii::ShowPreview()
{
    if (!m_fileName.isEmpty())
        FillPreviewGrid(*m_grid, m_fileName, GetOptions());
}

#include "moc_text_format_page.cpp"
