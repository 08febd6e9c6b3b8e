/*
 * Prints a table of texts as a list with a title, a header row and a page number on each page.
 * Execute settles the printer settings, PreparePage derives line height and column widths from the
 * paper, and DrawRows fills the pages before they are previewed or printed. The drawing methods
 * share m_y, the place where the next row begins, and the font set in the engine, which measuring
 * depends on too. A row that does not fit is split by TakeWhatFits and continued on the next page.
 */
#include "print/list_printer.h"

#include "base/translation.h"
#include "base/user_interaction.h"
#include "print/printer_settings.h"

#include <numeric>

namespace
{
constexpr int CellMargin = 5;      // at the left and the right
constexpr int CellExtraHeight = 6; // for the lines

// Commas and points count as well as blanks, so that a long enumeration such as A1,A2,A3 can be
// broken without a blank in it.
bool IsListDelimiter(QChar ch)
{
    return ch == u',' || ch == u'.' || ch == u' ' || ch == u'\r';
}
} // namespace

TCVSimplePrinter::TCVSimplePrinter()
{
    TitleFont.Size = 12;
}

void TCVSimplePrinter::Execute(const T2DStringArray &table, bool preview)
{
    PrintJobSettings settings{.printerName = GetDefaultPrinterName(), .collate = true};
    settings.devMode = GetDevModeForPrinter(settings.printerName, {});
    if (!settings.devMode.IsEmpty()) {
        PageSetup paper = settings.devMode.GetPaper();
        paper.Orientation = Orientation;
        settings.devMode.SetPaper(paper);
    }
    if (!preview && !ShowPrintDialog(nullptr, settings, 0, nullptr))
        return;
    // Comes after the dialog because the user may have changed printer or paper there, and the
    // whole layout depends on them. A preview skips the dialog and uses the default printer's
    // settings.
    PreparePage(settings.devMode);
    if (!DrawRows(table))
        return;
    m_engine.CurrentPage = 1;
    if (preview)
        m_engine.Preview(true);
    else
        m_engine.PrintPages(settings);
}

void TCVSimplePrinter::PreparePage(const DeviceMode &mode)
{
    PageSetup paper = mode.GetPaper();
    // Without printer settings Execute could not enter the wanted orientation, so it is set here.
    if (mode.IsEmpty())
        paper.Orientation = Orientation;
    m_engine.CloseDocument();
    m_engine.SetTitle(Title);
    m_engine.NewDocument();
    m_engine.SetPaperSize(paper.PaperSize);
    if (paper.PaperSize == CustomPaper) {
        const QSize size(paper.Width, paper.Height);
        // The engine gets a custom size already turned: 2100 x 2970 in landscape becomes 2970 x
        // 2100. Other papers are turned by SetOrientation.
        const QSize turned = paper.Orientation == Landscape ? size.transposed() : size;
        m_engine.SetPageWidth(turned.width());
        m_engine.SetPageHeight(turned.height());
    } else {
        m_engine.SetOrientation(paper.Orientation);
    }

    // The height of one line with a capital and a descender. MeasureCellHeight takes off both cell
    // margins, so they are added to the width here. A measured 40 with a spacing of 20 percent
    // gives 48.
    m_lineHeight =
        qRound(MeasureCellHeight(u"Wg"_s, m_engine.PageWidth() + 2 * CellMargin) * (1 + LineSpacingPercent / 100.0));
    const qint64 available = m_engine.PageWidth() - RightMargin - LeftMargin;
    qint64 sum = 0;
    for (const Column &column : m_columns)
        sum += column.width;
    // Shares the page out in proportion to the column widths, and half the sum is added to round
    // to the nearest. With 1900 available, widths of 10 and 20 become 633 and 1267. If all widths
    // are 0, the columns get 0 instead of a division by zero.
    for (Column &column : m_columns)
        column.pageWidth = sum > 0 ? int((available * column.width + sum / 2) / sum) : 0;
}

// Returns false when the user cancels, and Execute then puts nothing out. An empty table still
// gives a page with title, header and footer.
bool TCVSimplePrinter::DrawRows(const T2DStringArray &table)
{
    const WaitCursor waiting;
    const auto report =
        UserInteraction::Current().StartProgress(TranslateText(u"!!Drucken..."_s) + ' ' + Title, true, true);
    report->Step({}, table.RowCount());
    m_pageNumber = 1;
    DrawTitle();
    DrawHeaderRow();
    for (int row = 0; row < table.RowCount(); ++row) {
        if (report->Cancelled())
            return false;
        // A row may begin as low as Bottom() itself, since the footer's line lies one line height
        // below it.
        if (m_y > Bottom())
            StartNewPage();
        DrawDataRow(table.GetRow(row));
        report->Position(row + 1, [&] {
            return WideFormatText(TranslateText(u"!!%d Einträge von %d aufbereitet"_s), {row + 1, table.RowCount()});
        });
    }
    DrawFooter();
    return true;
}

// As WriteCells writes it.
int TCVSimplePrinter::MeasureCellHeight(const QString &text, int width) const
{
    // Bold comes from the engine and not from BodyFont, so SelectFont has to be called before
    // measuring. The width is that of the whole column, including the cell margins.
    return m_engine
        .MeasureText({.text = text,
                      .box = QRectF(0, 0, width - 2 * CellMargin, 0),
                      .fontName = BodyFont.GetFamily(),
                      .fontSize = double(BodyFont.Size),
                      .bold = m_engine.FontBold,
                      .wordWrap = true})
        .height();
}

void TCVSimplePrinter::SelectFont(const TCVPrintFont &font, bool bold)
{
    m_engine.FontName = font.GetFamily();
    m_engine.FontSize = font.Size;
    m_engine.FontBold = bold;
}

void TCVSimplePrinter::DrawTitle()
{
    const int right = m_engine.PageWidth() - RightMargin;
    SelectFont(TitleFont, true);
    m_engine.PenWidth = 2;
    m_engine.WriteText(LeftMargin, 100, right, 160, Title, 0, 0, true, 1);
    m_engine.Line(LeftMargin, 150, right, 150);
    // The title and its line stand at fixed heights, so TopMargin has to be greater than 150 for
    // the list to begin below the line.
    m_y = TopMargin;
}

void TCVSimplePrinter::DrawFooter()
{
    const int top = Bottom() + m_lineHeight;
    const int right = m_engine.PageWidth() - RightMargin;
    SelectFont(FooterFont, true);
    m_engine.PenWidth = 2;
    m_engine.Line(LeftMargin, top, right, top);
    m_engine.WriteText(right - 200, top + 10, right, top + 60,
                       TranslateText(u"!!Seite"_s) + ' ' + QString::number(m_pageNumber), 1, 0, true, 1);
}

// The footer belongs to the page being left, so it is drawn before the number goes up and the page
// is added. Title and header row then set m_y and m_firstRowY for the new page.
void TCVSimplePrinter::StartNewPage()
{
    DrawFooter();
    ++m_pageNumber;
    m_engine.AddPage();
    DrawTitle();
    DrawHeaderRow();
}

void TCVSimplePrinter::DrawHeaderRow()
{
    constexpr TColor silver = 0xC0C0C0;
    SelectFont(BodyFont, true);
    m_engine.PenWidth = 1;
    QStringList captions;
    int height = m_lineHeight;
    for (const Column &column : m_columns) {
        captions << column.caption;
        // The tallest caption sets the height of the whole row. Captions are not split over pages
        // as data cells are.
        height = std::max(height, MeasureCellHeight(column.caption, column.pageWidth) + CellExtraHeight);
    }
    // Only the header is filled. The boxes come before the texts, which the fill would otherwise
    // cover, and the colour and transparency are set back for the data rows.
    const TColor fillColor = std::exchange(m_engine.FillColor, silver);
    m_engine.Transparent = false;
    DrawColumnFrames(height);
    m_engine.FillColor = fillColor;
    m_engine.Transparent = true;
    WriteCells(captions, height);
    m_y += height;
    // SplitToFit recognises by this that a row has the whole page to itself.
    m_firstRowY = m_y;
}

void TCVSimplePrinter::DrawColumnFrames(int height)
{
    int x = LeftMargin;
    for (const Column &column : m_columns) {
        m_engine.Box(x, m_y, x + column.pageWidth, m_y + height);
        x += column.pageWidth;
    }
}

void TCVSimplePrinter::WriteCells(const QStringList &texts, int height)
{
    int x = LeftMargin;
    for (int i = 0; i < GetColumnCount(); ++i) {
        const int right = x + m_columns[i].pageWidth;
        // A list shorter than the columns is allowed: value() gives an empty text for a missing
        // one, and texts[i] is reached only where the entry exists.
        if (!texts.value(i).isEmpty())
            m_engine.WriteText(x + CellMargin, m_y, right - CellMargin, m_y + height, texts[i], 0, 0, true, 1);
        x = right;
    }
}

// On as many pages as its texts need.
void TCVSimplePrinter::DrawDataRow(QStringList cells)
{
    // Missing cells become empty and surplus ones are dropped, so TakeWhatFits can index one cell
    // for each column.
    cells.resize(GetColumnCount());
    for (;;) {
        // Set anew in each round, because StartNewPage leaves the header's bold font behind, which
        // would change the measuring.
        SelectFont(BodyFont, false);
        m_engine.PenWidth = 1;
        QStringList texts;
        const int height = TakeWhatFits(cells, texts);
        // No frames are drawn when nothing fits in the rest of the page; the row then begins on
        // the next one.
        if (!texts.join(QString()).isEmpty())
            DrawColumnFrames(height);
        WriteCells(texts, height);
        m_y += height;
        if (cells.join(QString()).isEmpty())
            return;
        StartNewPage();
    }
}

// Moves the beginnings of the cells to the texts. Returns the height of the row.
int TCVSimplePrinter::TakeWhatFits(QStringList &cells, QStringList &texts) const
{
    int height = m_lineHeight;
    for (int i = 0; i < GetColumnCount(); ++i) {
        const int width = m_columns[i].pageWidth;
        const QString cell = cells[i].trimmed();
        // Each cell is cut on its own, so a short one may be finished while its neighbour goes on
        // over the page.
        const QString text = SplitToFit(cell, width, Bottom() - m_y - CellExtraHeight);
        texts << text.trimmed();
        cells[i] = cell.mid(text.size()).trimmed();
        if (!text.isEmpty())
            height = std::max(height, MeasureCellHeight(texts.last(), width) + CellExtraHeight);
    }
    return height;
}

// The longest beginning that is not higher than the room. It ends with a word, or within the first one where not even
// that fits. The first row of a page takes at least one character, for no page has more room.
QString TCVSimplePrinter::SplitToFit(const QString &text, int width, int room) const
{
    const auto fits = [&](qsizetype length) { return MeasureCellHeight(text.left(length), width) <= room; };
    if (text.isEmpty() || fits(text.size()))
        return text;
    std::vector<qsizetype> lengths = {0};
    for (qsizetype i = 1; i < text.size(); ++i) {
        if (IsListDelimiter(text[i - 1]))
            lengths.push_back(i);
    }
    // The binary search relies on longer beginnings never being lower. Entry 0 counts as fitting.
    // For "Bolt, M8 steel" the lengths are 0, 5, 6 and 9; if 6 fits and 9 does not, the text is
    // cut after "Bolt, ".
    const auto longest = [&] { return *(std::partition_point(lengths.begin() + 1, lengths.end(), fits) - 1); };
    qsizetype length = longest();
    if (length == 0) {
        // Not even the first word fits, so each shorter length within it is tried: 0 to 4 for
        // "Bolt,". A text without delimiters is one word.
        const qsizetype firstWord = lengths.size() > 1 ? lengths[1] : text.size();
        lengths.resize(size_t(firstWord));
        std::iota(lengths.begin(), lengths.end(), 0);
        length = longest();
    }
    // The one character taken at the top of a page makes DrawDataRow's loop end, as the rest gets
    // shorter with each page.
    return text.left(std::max<qsizetype>(length, m_y == m_firstRowY ? 1 : 0));
}
