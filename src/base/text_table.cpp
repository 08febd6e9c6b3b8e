#include "base/text_table.h"

#include "base/number_date_text.h"

#include <QLocale>

#include <numeric>

QString MakeNaturalSortKey(const QString &text)
{
    const auto isDigit = [](QChar c) { return c >= u'0' && c <= u'9'; };
    const auto startsWord = [](const QString &key) {
        return key.size() == 1 || u" ,.;"_s.contains(key.at(key.size() - 2));
    };
    QString key;
    key.reserve(text.size() + 8);
    for (qsizetype i = 0; i < text.size();) {
        if (!isDigit(text.at(i))) {
            key += text.at(i++);
            continue;
        }
        const qsizetype start = i;
        while (i < text.size() && isDigit(text.at(i)))
            ++i;
        const QStringView digits = QStringView(text).sliced(start, i - start);
        if (digits.size() > 8) {
            key += digits;
            continue;
        }
        int number = digits.toInt();
        if (number > 0 && key.endsWith(u'-') && startsWord(key))
            number = 100000000 - number;
        key += QString::number(number).rightJustified(8, u'0');
    }
    return key;
}

int CompareNaturalNoCase(const QString &a, const QString &b)
{
    return CompareTextNoCase(MakeNaturalSortKey(a), MakeNaturalSortKey(b));
}

static bool ReadNumber(const QString &text, double &number)
{
    number = 0;
    const QStringView trimmed = QStringView(text).trimmed();
    if (trimmed.isEmpty())
        return true;
    bool ok = false;
    number = QLocale().toDouble(trimmed, &ok);
    return ok;
}

int CompareValues(const QString &a, const QString &b, enFeldTyp type)
{
    switch (type) {
    case feNormal:
        return CompareTextNoCase(a, b);
    case feZahl: {
        double numberA = 0;
        double numberB = 0;
        if (!ReadNumber(a, numberA) || !ReadNumber(b, numberB))
            return CompareTextNoCase(a, b);
        return numberA < numberB ? -1 : numberA > numberB;
    }
    case feBinary:
        return CompareTextOrdinal(a, b);
    default:
        return CompareNaturalNoCase(a, b);
    }
}

CellSortKey::CellSortKey(const QString &cell, enFeldTyp type)
{
    switch (type) {
    case feZahl:
        m_isText = !ReadNumber(cell, m_number);
        if (m_isText)
            m_text = UpperCaseText(cell);
        break;
    case feNormal:
        m_text = UpperCaseText(cell);
        break;
    case feBinary:
        m_text = cell;
        break;
    default:
        m_text = UpperCaseText(MakeNaturalSortKey(cell));
    }
}

int CellSortKey::Compare(const CellSortKey &other) const
{
    if (m_isText != other.m_isText)
        return m_isText ? 1 : -1;
    if (m_isText)
        return CompareTextOrdinal(m_text, other.m_text);
    return m_number < other.m_number ? -1 : m_number > other.m_number;
}

std::vector<int> SortedOrder(int rowCount, std::span<const SortColumn> columns,
                             const std::function<QString(int row, int column)> &cell)
{
    std::vector<int> order(rowCount);
    std::iota(order.begin(), order.end(), 0);
    std::vector<std::vector<CellSortKey>> keys(columns.size());
    for (size_t c = 0; c < columns.size(); ++c) {
        keys[c].reserve(rowCount);
        for (int row = 0; row < rowCount; ++row)
            keys[c].emplace_back(cell(row, columns[c].column), columns[c].type);
    }
    const auto less = [&](int a, int b) {
        for (size_t c = 0; c < columns.size(); ++c) {
            const int result = keys[c][a].Compare(keys[c][b]);
            if (result != 0)
                return columns[c].descending ? result > 0 : result < 0;
        }
        return false;
    };
    // Lists are often sorted again after a small change.
    if (!std::is_sorted(order.begin(), order.end(), less))
        std::stable_sort(order.begin(), order.end(), less);
    return order;
}

void T2DStringArray::Check(const QString &what, int value, int count) const
{
    if (value < 0 || value >= count) {
        throw CVException(
            u"T2DStringArray, Indexfehler %1: Wert %2 liegt nicht zwischen 0 und %3"_s.arg(what).arg(value).arg(count -
                                                                                                                1));
    }
}

void T2DStringArray::SetColCount(int count)
{
    if (count == m_colCount)
        return;
    m_colCount = count;
    for (QStringList &row : m_rows)
        row.resize(count);
}

void T2DStringArray::SetRowCount(int count)
{
    m_rows.resize(count, QStringList(m_colCount));
}

const QString &T2DStringArray::GetCell(int col, int row) const
{
    Check(u"Col"_s, col, m_colCount);
    Check(u"Row"_s, row, RowCount());
    return m_rows[row].at(col);
}

void T2DStringArray::SetCell(int col, int row, const QString &text)
{
    Check(u"Col"_s, col, m_colCount);
    Check(u"Row"_s, row, RowCount());
    m_rows[row][col] = text;
}

const QStringList &T2DStringArray::GetRow(int row) const
{
    Check(u"Row"_s, row, RowCount());
    return m_rows[row];
}

QStringList T2DStringArray::GetColumn(int col) const
{
    Check(u"Col"_s, col, m_colCount);
    QStringList column;
    column.reserve(RowCount());
    for (const QStringList &row : m_rows)
        column << row.at(col);
    return column;
}

void T2DStringArray::SetColumn(int col, const QStringList &texts)
{
    SetColCount(std::max(m_colCount, col + 1));
    SetRowCount(int(texts.size()));
    for (int row = 0; row < RowCount(); ++row)
        m_rows[row][col] = texts.at(row);
}

void T2DStringArray::AddRow(const QStringList &texts)
{
    SetColCount(std::max(m_colCount, int(texts.size())));
    m_rows.push_back(texts);
    m_rows.back().resize(m_colCount);
}

void T2DStringArray::AppendRows(const T2DStringArray &other)
{
    SetColCount(std::max(m_colCount, other.m_colCount));
    const int count = other.RowCount(); // other may be this table
    m_rows.reserve(m_rows.size() + count);
    for (int row = 0; row < count; ++row) {
        m_rows.push_back(other.m_rows[row]);
        m_rows.back().resize(m_colCount);
    }
}

void T2DStringArray::DeleteRow(int row)
{
    if (row >= 0 && row < RowCount())
        m_rows.erase(m_rows.begin() + row);
}

int T2DStringArray::FindRow(const QStringList &texts) const
{
    const auto count = std::min<qsizetype>(m_colCount, texts.size());
    const auto found = std::ranges::find_if(
        m_rows, [&](const QStringList &row) { return std::equal(row.begin(), row.begin() + count, texts.begin()); });
    return found == m_rows.end() ? -1 : int(found - m_rows.begin());
}

void T2DStringArray::SortTyped(const QList<int> &cols, const QList<bool> &descending, const QList<enFeldTyp> &types)
{
    std::vector<SortColumn> columns;
    for (qsizetype i = 0; i < cols.size(); ++i) {
        if (cols.at(i) >= 0 && cols.at(i) < m_colCount)
            columns.push_back({cols.at(i), descending.value(i, false), types.value(i, feNormal)});
    }
    const std::vector<int> order =
        SortedOrder(RowCount(), columns, [this](int row, int col) { return m_rows[row].at(col); });
    std::vector<QStringList> sorted;
    sorted.reserve(m_rows.size());
    for (const int row : order)
        sorted.push_back(std::move(m_rows[row]));
    m_rows = std::move(sorted);
}
