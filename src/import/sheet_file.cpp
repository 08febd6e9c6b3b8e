/*
 * Reads a spreadsheet into a sorted list of its non-empty cells, and writes tables of texts. The
 * content of the file decides which reader is used; xls goes through Java in both directions. Both
 * readers hand over cell after cell to one function in the constructor, which measures the used
 * range and keeps the texts. Only when all cells have come is the range fixed and the index of the
 * rows built, on which GetText relies.
 */
#include "import/sheet_file.h"

#include "import/xlsx_file.h"

#include "base/file_system.h"
#include "base/java_bridge.h"
#include "base/number_date_text.h"
#include "base/path_map.h"
#include "base/shared_file.h"
#include "base/translation.h"

#include <QDataStream>
#include <QLocale>

namespace
{
JavaMethods xlsFile("catalogue/XlsFile");
const auto readXls = xlsFile.Static<QByteArray>("read", "(Ljava/lang/String;)[B");
const auto writeXls = xlsFile.Static<QByteArray>("write", "(I[Ljava/lang/String;)[B");

// The Java side tells failures through the array itself: empty, or one letter in place of the
// cells. As fail always throws, the return is reached only with cells.
QByteArray LoadXlsFile(const QString &fileName)
{
    const QString path = PathMap::ToNative(fileName);
    const QByteArray cells = readXls.Call(path);
    const auto fail = [&path](const QString &text) {
        throw CVException(WideFormatText(TranslateWideText(text), {path}));
    };
    if (cells.isEmpty())
        fail(u"!!Die Datei %s kann nicht als Tabelle gelesen werden"_s);
    if (cells == "p")
        fail(u"!!Die Datei %s ist mit einem Kennwort geschützt. Bitte speichern Sie die Tabelle ohne Kennwort."_s);
    if (cells == "o")
        fail(u"!!Das Format der Datei %s wird nicht gelesen. Bitte speichern Sie die Tabelle als xlsx."_s);
    return cells;
}

// The bytes hold the date system once, then for each cell its row, column and kind, followed by a
// value that depends on the kind. QDataStream reads numbers as big-endian, so the Java side has to
// write them that way.
void ReadXlsFile(const QString &fileName, const std::function<void(SheetCell &&cell)> &take)
{
    const QByteArray bytes = LoadXlsFile(fileName);
    QDataStream stream(bytes);
    bool from1904;
    stream >> from1904;
    while (!stream.atEnd()) {
        SheetCell cell;
        qint8 kind;
        stream >> cell.row >> cell.column >> kind;
        // The bytes count from 0, while SheetCell counts from 1.
        ++cell.row;
        ++cell.column;
        cell.kind = SheetCell::Kind(kind);
        // Other kinds bring no value. Reading one too many or too few would shift all cells after
        // it.
        if (cell.kind == SheetCell::Text)
            stream >> cell.text;
        else if (cell.kind == SheetCell::Number || cell.kind == SheetCell::Date || cell.kind == SheetCell::Boolean)
            stream >> cell.number;
        if (cell.kind == SheetCell::Date)
            cell.number = FromSheetDate(cell.number, from1904);
        take(std::move(cell));
    }
}

// Days alone, a time alone, or both.
QString DateText(TDateTime value)
{
    constexpr int secondsPerDay = 24 * 60 * 60;
    // Rounds to whole seconds before splitting, so that a time just below a full second is not cut
    // to the one before. 45000.25 becomes day 45000 and 21600 seconds, which is 15 March 2023 at
    // 6:00.
    const qint64 seconds = qRound64(value * secondsPerDay);
    const qint64 days = seconds / secondsPerDay;
    const QTime time = QTime::fromMSecsSinceStartOfDay(int(seconds % secondsPerDay) * 1000);
    const QDate date = QDate(1899, 12, 30).addDays(days);
    if (value < 0 || date.year() > 9999)
        return VariantToText(value);
    // Day 0 means that there is only a time: 0.25 is shown as 6:00 without a date.
    if (days == 0)
        return QLocale().toString(time, LongTimeFormat());
    return VariantToText(time == QTime(0, 0) ? QVariant(date) : QVariant(QDateTime(date, time, Qt::UTC)));
}

QString CellText(const SheetCell &cell)
{
    switch (cell.kind) {
    case SheetCell::Text:
        // Carriage returns go first, so that lines that already end with CR LF do not get a second
        // CR.
        return cell.text.contains(u'\n') || cell.text.contains(u'\r')
                   ? QString(cell.text).remove(u'\r').replace(u'\n', "\r\n"_L1)
                   : cell.text;
    case SheetCell::Number:
        return VariantToText(cell.number);
    case SheetCell::Date:
        return DateText(cell.number);
    case SheetCell::Boolean:
        return VariantToText(cell.number != 0);
    // Both give an empty text, so they never become stored cells; the constructor notes the
    // unreadable ones separately.
    case SheetCell::Formatted:
    case SheetCell::Unreadable:
        break;
    }
    return {};
}

bool IsZipFile(const QString &fileName)
{
    // An xlsx file is a ZIP archive, which starts with these four bytes.
    return OpenFileForReading(fileName)->read(4) == "PK\x03\x04";
}

// The first and last of some columns or rows.
struct Bounds {
    // Starts above every position, so the first cell always sets it. Without any cell first stays
    // greater than last, by which the constructor notices an empty sheet.
    int first = std::numeric_limits<int>::max();
    int last = 0;
    int lastFilled = 0;

    void Take(int position, bool isFilled)
    {
        first = std::min(first, position);
        last = std::max(last, position);
        if (isFilled)
            lastFilled = std::max(lastFilled, position);
    }
    // A format of whole columns or rows reaches to the end of the sheet, which is not meant.
    int Count(int sheetSize, int usualSize) const
    {
        // If a format covers columns 1 to 16384, the count is 256 with the last filled column at
        // 12, but 300 with it at 300. Otherwise columns 3 to 6 simply count 4.
        return first == 1 && last == sheetSize ? std::max(usualSize, lastFilled) : last - first + 1;
    }
};
} // namespace

bool SheetFile::IsSheet(const QString &fileName)
{
    // The second signature is that of the OLE compound file, the container of xls.
    return IsZipFile(fileName) || OpenFileForReading(fileName)->read(4) == "\xD0\xCF\x11\xE0";
}

SheetFile::SheetFile(const QString &fileName, int maxRows, bool fromColumnA)
{
    Bounds columns;
    Bounds rows;
    std::vector<std::pair<int, int>> unreadable;
    const auto take = [&](SheetCell &&cell) {
        // Taken before the limit of rows applies, so that cells further down still widen the
        // columns.
        columns.Take(cell.column, cell.kind != SheetCell::Formatted);
        rows.Take(cell.row, cell.kind != SheetCell::Formatted);
        // Counts from the first used row, not from the top: with a limit of 10 and a first row 5,
        // rows 5 to 14 are kept. This needs the topmost row to arrive first.
        if (maxRows > 0 && cell.row - rows.first >= maxRows)
            return;
        if (cell.kind == SheetCell::Unreadable)
            unreadable.emplace_back(cell.row, cell.column);
        else if (QString text = CellText(cell); !text.isEmpty())
            m_cells.push_back({cell.row, cell.column, std::move(text)});
    };
    IsZipFile(fileName) ? ReadXlsxFile(fileName, take) : ReadXlsFile(fileName, take);
    // One cell alone is no table.
    if (columns.first >= columns.last && rows.first >= rows.last)
        throw CVException(TranslateWideText(u"!!Fehler beim ermitteln der Zellenanzahl in Dokument: "_s) + "\r\n"_L1 +
                          PathMap::ToNative(fileName));

    m_firstUsedColumn = columns.first;
    // Must precede Count, which then includes the empty columns on the left: columns 3 to 6 become
    // 6 instead of 4.
    if (fromColumnA)
        columns.first = 1;
    m_used = {columns.first, rows.first, columns.Count(16384, 256), rows.Count(1048576, 65536)};
    if (maxRows > 0)
        m_used.rows = std::min(m_used.rows, maxRows);
    // Positions relative to the range can be told only now that its first row and column are
    // final.
    for (const auto &[row, column] : unreadable)
        m_unreadable.emplace(row - m_used.firstRow, column - m_used.firstColumn);
    SortCells();
}

// Sorts only when the reader has not delivered the cells in order, then notes where each row
// begins.
void SheetFile::SortCells()
{
    const auto position = [](const Cell &cell) { return std::pair(cell.row, cell.column); };
    if (!std::ranges::is_sorted(m_cells, {}, position))
        std::ranges::stable_sort(m_cells, {}, position);
    m_rowStarts.reserve(size_t(m_used.rows) + 1);
    size_t next = 0;
    // Runs one step past the last row, so that every row has an end. Three rows with 2, 0 and 3
    // cells give 0, 2, 2, 5; equal neighbours mean an empty row.
    for (int row = 0; row <= m_used.rows; ++row) {
        while (next < m_cells.size() && m_cells[next].row < m_used.firstRow + row)
            ++next;
        m_rowStarts.push_back(next);
    }
}

// Searches only the cells of the row, by halving. A column beyond the range needs no check of its
// own, as no cell is found for it.
QString SheetFile::GetText(int column, int row) const
{
    if (column < 0 || row < 0 || row >= m_used.rows)
        return {};
    const auto begin = m_cells.begin() + qsizetype(m_rowStarts[size_t(row)]);
    const auto end = m_cells.begin() + qsizetype(m_rowStarts[size_t(row) + 1]);
    const auto cell = std::ranges::lower_bound(begin, end, column + m_used.firstColumn, {}, &Cell::column);
    return cell != end && cell->column == column + m_used.firstColumn ? cell->text : QString();
}

void SheetFile::SaveTextTable(const QString &fileName, const T2DStringArray &table)
{
    const bool isXlsx = UpperCaseText(UniExtractFileExt(fileName)) == ".XLSX"_L1;
    // The limits are those of a sheet in each format; they are checked before anything is written.
    const int maxColumns = isXlsx ? 16384 : 256;
    const int maxRows = isXlsx ? 1048576 : 65536;
    if (table.ColCount() > maxColumns || table.RowCount() > maxRows)
        throw CVException(TranslateWideText(
            isXlsx ? u"!!Die Tabelle ist zu groß für das Format xlsx. Bitte speichern Sie sie als Text."_s
                   : u"!!Die Tabelle ist zu groß für das Format xls. Bitte speichern Sie sie als xlsx."_s));
    if (isXlsx)
        return WriteXlsxFile(fileName, table);
    QStringList cells;
    // The cells go over as one flat list, row after row, and the column count lets the other side
    // split it again. Each row must therefore bring exactly that many texts.
    for (int row = 0; row < table.RowCount(); ++row)
        cells << table.GetRow(row);
    // The whole file is made in memory before the replacement begins, so an exception while making
    // it leaves an existing file as it was.
    ReplaceAtomically(fileName, writeXls.Call(table.ColCount(), cells));
}
