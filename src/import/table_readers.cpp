/*
 * Gives spreadsheets and separated text files one set of calls. Open picks a reader by the name's
 * extension or the content, and TCVExcel passes its questions on to it, answering with empty
 * values while nothing is open. The text reader takes every cell through GotoRow, which keeps
 * where each row starts, seeks back for a row already passed and reads forward for a new one. That
 * reading also gathers the unreadable cells in an ordered set, so for a text file GetRow and
 * TakeErrors know only those of the rows read so far.
 */
#include "import/table_readers.h"

#include "import/sheet_file.h"

#include "base/file_system.h"
#include "base/file_types.h"
#include "base/string_lists.h"
#include "base/text_files.h"
#include "base/user_interaction.h"

// One kind of table file, open.
class TCVIntBase
{
public:
    virtual ~TCVIntBase() = default;

    virtual int ColCount() = 0;
    virtual int RowCount() = 0;
    // The text reader overrides this, since its RowCount reads the whole file.
    virtual bool HasRow(int row) { return row < RowCount(); }
    virtual QString GetCell(int col, int row) = 0;

    // As row and column. Both kinds of files find them in the order of the rows.
    virtual const std::set<std::pair<int, int>> &Unreadable() const = 0;
    virtual int FirstRowNumber() const { return 1; }
    virtual int FirstUsedColumn() const { return 1; }
};

namespace
{
class TCVIntExcel : public TCVIntBase
{
public:
    TCVIntExcel(const QString &fileName, int maxRows, bool fromColumnA) : m_sheet(fileName, maxRows, fromColumnA) {}

    int ColCount() override { return m_sheet.UsedRange().columns; }
    // Counts the empty row behind the used ones too, so 10 used rows give 11 and HasRow(10) is
    // still true.
    int RowCount() override { return m_sheet.UsedRange().rows + 1; }
    QString GetCell(int col, int row) override { return m_sheet.GetText(col, row); }
    const std::set<std::pair<int, int>> &Unreadable() const override { return m_sheet.Unreadable(); }
    int FirstRowNumber() const override { return m_sheet.UsedRange().firstRow; }
    int FirstUsedColumn() const override { return m_sheet.FirstUsedColumn(); }

private:
    const SheetFile m_sheet;
};

class TCVIntBigText : public TCVIntBase
{
public:
    TCVIntBigText(const QString &fileName, const TCVAsciiImportOptions &options, int maxRows)
        : m_options(options), m_maxRows(maxRows), m_file(fileName, options.AnsiAsUtf8)
    {
    }

    int ColCount() override;
    int RowCount() override
    {
        GotoRow(std::numeric_limits<int>::max());
        return int(m_rowStarts.size());
    }
    bool HasRow(int row) override { return GotoRow(row); }
    QString GetCell(int col, int row) override;
    const std::set<std::pair<int, int>> &Unreadable() const override { return m_unreadable; }

private:
    bool GotoRow(int row);
    void ReadRow(int row);

    const TCVAsciiImportOptions m_options;
    const int m_maxRows;
    TUnicodeFileReader m_file;
    std::vector<qint64> m_rowStarts; // of the rows read so far
    bool m_atEnd = false;            // all rows have been read
    int m_row = -1;                  // the one whose cells are held
    QStringList m_cells;
    int m_colCount = -1; // not known yet
    std::set<std::pair<int, int>> m_unreadable;
};

// Turns \n into CR LF and \\n into a plain \n. The longer mark is taken whole, or its second
// backslash would begin a \n of its own: a\\nb\nc gives a\nb, a line break and c.
QString DecodeLineBreaks(const QString &text)
{
    QString result;
    for (qsizetype i = 0; i < text.size(); ++i) {
        const QStringView rest = QStringView(text).sliced(i);
        if (rest.startsWith("\\\\n"_L1)) {
            result += "\\n"_L1;
            i += 2;
        } else if (rest.startsWith("\\n"_L1)) {
            result += "\r\n"_L1;
            ++i;
        } else {
            result += text[i];
        }
    }
    return result;
}

int TCVIntBigText::ColCount()
{
    constexpr int sampleRows = 31;
    if (m_colCount >= 0)
        return m_colCount;
    m_colCount = 0;
    // Without a limit this samples 31 rows; a limit of 100 widens that to 100, and one of 10 ends
    // it after 10, because GotoRow then fails.
    for (int row = 0; row < std::max(sampleRows, m_maxRows) && GotoRow(row); ++row)
        m_colCount = std::max(m_colCount, int(m_cells.size()));
    return m_colCount;
}

QString TCVIntBigText::GetCell(int col, int row)
{
    if (!GotoRow(row))
        return {};
    const QString text = m_cells.value(col);
    return m_options.MultiLine && text.contains("\\n"_L1) ? DecodeLineBreaks(text) : text;
}

// False when the file has no such row.
bool TCVIntBigText::GotoRow(int row)
{
    if (row == m_row)
        return true;
    if (row < 0)
        return false;
    if (size_t(row) < m_rowStarts.size()) {
        m_file.SetPosition(m_rowStarts[size_t(row)]);
        ReadRow(row);
        return true;
    }
    if (m_atEnd)
        return false;
    // Behind the last row that was read.
    if (const int last = int(m_rowStarts.size()) - 1; m_row != last) {
        // After rows 0 to 9 were read and row 3 was revisited, asking for row 12 reads row 9
        // again, which leaves the file at the start of row 10.
        m_file.SetPosition(m_rowStarts.back());
        ReadRow(last);
    }
    while (m_row < row) {
        // Rows count from 0, so a limit of 5 stops when row 4 is held.
        if (m_file.Eof() || (m_maxRows > 0 && m_row == m_maxRows - 1)) {
            m_atEnd = true;
            return false;
        }
        // Taken before reading, because a quotation can spread a row over several lines.
        m_rowStarts.push_back(m_file.GetPosition());
        ReadRow(m_row + 1);
    }
    return true;
}

// From the current position of the file.
void TCVIntBigText::ReadRow(int row)
{
    constexpr QChar quote(u'"');
    m_row = row;
    bool isDamaged = false;
    QString line = m_file.ReadLine(&isDamaged);
    if (m_options.RemoveQuotes && line.contains(quote)) {
        QuotedTextSplitter splitter(m_options.Separator, quote);
        splitter.Add(line);
        // A quotation still open takes in the next line, joined by CR LF: with semicolons as
        // separators, the lines a;"b and c";d become one row of three cells.
        while (splitter.IsInQuotes() && !m_file.Eof()) {
            bool isLineDamaged = false;
            line = m_file.ReadLine(&isLineDamaged);
            isDamaged = isDamaged || isLineDamaged;
            splitter.Add("\r\n"_L1 + line);
        }
        const bool isOpen = splitter.IsInQuotes(); // the cell holds the rest of the file
        m_cells = splitter.Finish();
        if (isOpen)
            m_unreadable.emplace(row, int(m_cells.size()) - 1);
    } else {
        m_cells = SplitText(line, m_options.Separator);
    }
    if (!isDamaged)
        return;
    // A replacement character counts only in a row with a damaged line; in a sound row it is the
    // file's own text.
    for (int col = 0; col < m_cells.size(); ++col) {
        if (!m_cells[col].contains(QChar::ReplacementCharacter))
            continue;
        m_cells[col].clear();
        m_unreadable.emplace(row, col);
    }
}
} // namespace

TCVExcel::TCVExcel() = default;

// Defined here, where TCVIntBase is complete; the unique_ptr could not delete it in the header.
TCVExcel::~TCVExcel() = default;

void TCVExcel::Open(const QString &fileName)
{
    Close();
    // Lies before every cell, so TakeErrors begins anew. If a reader's constructor throws,
    // m_reader stays empty and the table has no rows.
    m_lastError = {-1, -1};
    const WaitCursor waiting;
    if (IsExcelFileExt(UniExtractFileExt(fileName)) || SheetFile::IsSheet(fileName))
        m_reader = std::make_unique<TCVIntExcel>(fileName, m_maxRows, FromColumnA);
    else
        m_reader = std::make_unique<TCVIntBigText>(fileName, m_options, m_maxRows);
}

void TCVExcel::Close()
{
    m_reader.reset();
}

int TCVExcel::ColCount() const
{
    return m_reader ? m_reader->ColCount() : 0;
}

int TCVExcel::RowCount() const
{
    return m_reader ? m_reader->RowCount() : 0;
}

bool TCVExcel::HasRow(int row) const
{
    return m_reader && m_reader->HasRow(row);
}

QString TCVExcel::GetCell(int col, int row) const
{
    const QString text = m_reader ? m_reader->GetCell(col, row) : QString();
    if (TrimLeft && TrimRight)
        return TrimText(text);
    return TrimLeft ? TrimLeftText(text) : TrimRight ? TrimRightText(text) : text;
}

bool TCVExcel::GetRow(int row, int count, QStringList &cells) const
{
    cells.clear();
    bool isFilled = false;
    for (int col = 0; col < count; ++col) {
        // Fetched even when an earlier cell had text, so cells always gets count entries, with
        // empty ones behind the row's end.
        cells << GetCell(col, row);
        isFilled = isFilled || !cells.back().isEmpty();
    }
    if (isFilled || !m_reader)
        return isFilled;
    // Looked up after the cells were read, as reading is what finds the damage in a text file.
    // With damage in row 4, column 2, lower_bound({4, 0}) gives (4, 2), and the row counts as
    // present.
    const auto error = m_reader->Unreadable().lower_bound({row, 0});
    return error != m_reader->Unreadable().end() && error->first == row;
}

int TCVExcel::FirstUsedColumn() const
{
    return m_reader ? m_reader->FirstUsedColumn() : 1;
}

bool TCVExcel::IsUnreadable(int col, int row) const
{
    return m_reader && m_reader->Unreadable().contains({row, col});
}

QStringList TCVExcel::TakeErrors()
{
    QStringList errors;
    if (!m_reader)
        return errors;
    const auto &unreadable = m_reader->Unreadable();
    // Pairs are ordered by row first, and those behind m_lastError are new. In a text file, row 4
    // and column 2 come out as 3:5; in a sheet that starts at row 3, the row is 7.
    for (auto cell = unreadable.upper_bound(m_lastError); cell != unreadable.end(); ++cell) {
        errors << QString::number(cell->second + 1) + u':' + QString::number(cell->first + m_reader->FirstRowNumber());
        m_lastError = *cell;
    }
    return errors;
}

bool TCVExcel::SaveToExcel(const QString &fileName, const T2DStringArray &table)
{
    const WaitCursor waiting;
    try {
        SheetFile::SaveTextTable(fileName, table);
        return true;
    } catch (const std::exception &e) {
        ShowExceptionMessage(e);
        return false;
    }
}
