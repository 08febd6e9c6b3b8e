/*
 * Compares texts by several rules, and keeps and sorts a table of texts. Sorting turns the cells
 * of each row into one run of bytes whose plain byte order is the wanted order, so numbers are
 * read once per cell and not once per comparison. From these runs comes a list of row positions,
 * and only then are the rows moved. The table's methods rely on every row having exactly
 * m_colCount texts.
 */
#include "base/text_table.h"

#include "base/number_date_text.h"

#include <QLocale>

#include <bit>
#include <cmath>
#include <cstring>

QString MakeNaturalSortKey(const QString &text)
{
    const auto isDigit = [](QChar c) { return c >= u'0' && c <= u'9'; };
    const auto startsWord = [](const QString &key) {
        // The key ends with the minus here, so the character before it decides. In "A-5" the minus
        // is a hyphen and 5 stays positive.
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
        // Leading zeros count as digits, so "000000012" is copied as it stands. Up to eight digits
        // always fit into an int.
        if (digits.size() > 8) {
            key += digits;
            continue;
        }
        int number = digits.toInt();
        // Subtracting turns the order round: -12 becomes 99999988 and -5 becomes 99999995, so -12
        // sorts first.
        if (number > 0 && key.endsWith(u'-') && startsWord(key))
            number = 100000000 - number;
        QChar widened[8];
        for (int place = 7; place >= 0; --place, number /= 10)
            widened[place] = QChar(u'0' + number % 10);
        key.append(widened, 8);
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
    // NaN is refused because it is neither less nor greater than any number and would compare as
    // equal to all.
    return ok && !std::isnan(number);
}

int CompareValues(const QString &a, const QString &b, enFeldTyp type)
{
    switch (type) {
    case feNormal:
        return CompareTextNoCase(a, b);
    case feZahl: {
        double numberA = 0;
        double numberB = 0;
        // Mixed texts have no single order under this rule: "10" stands before "5x" and "5x"
        // before "9" as texts, but 9 before 10 as numbers. SortedOrder therefore separates numbers
        // from other texts.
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

// Appends bytes that order as the cell does, so that sorting only compares memory: rows compare by their columns' bytes
// one after the other, because no cell's bytes are the beginning of another's.
static void AppendSortKey(std::vector<uchar> &key, const QString &cell, const SortColumn &column)
{
    const size_t start = key.size();
    // Writes each code unit in one to three bytes as UTF-8 does, which keeps the order of the
    // units in a byte comparison. Halves of surrogate pairs are written singly, so the order is by
    // code unit, not by code point.
    const auto appendText = [&key](const QString &text, auto map) {
        for (const QChar ch : text) {
            const char16_t unit = map(ch).unicode();
            if (unit == 0)
                break; // as in all comparisons of texts
            if (unit < 0x80) {
                key.push_back(uchar(unit));
            } else if (unit < 0x800) {
                key.insert(key.end(), {uchar(0xC0 | unit >> 6), uchar(0x80 | (unit & 0x3F))});
            } else {
                key.insert(key.end(),
                           {uchar(0xE0 | unit >> 12), uchar(0x80 | (unit >> 6 & 0x3F)), uchar(0x80 | (unit & 0x3F))});
            }
        }
        // No unit writes a zero byte, so this end is less than anything that could stand in its
        // place: "ab" comes before "abc", and the next column counts only when the texts are
        // equal.
        key.push_back(0);
    };
    double number = 0;
    switch (column.type) {
    case feZahl:
        if (ReadNumber(cell, number)) {
            auto bits = std::bit_cast<quint64>(number + 0.0); // no negative zero
            // The bits of positive doubles already rise with the value, so setting the top bit
            // puts them above the negative ones. Negative ones are inverted because their bits
            // rise with the magnitude: -2 gives 3FFF..., -1 gives 400F..., 1 gives BFF0....
            bits = bits >> 63 ? ~bits : bits | 1ull << 63;
            // Puts numbers before other texts, which get 1. A descending column inverts this byte
            // too, so there the other texts come first.
            key.push_back(0);
            for (int shift = 56; shift >= 0; shift -= 8)
                key.push_back(uchar(bits >> shift));
            break;
        }
        key.push_back(1);
        [[fallthrough]];
    case feNormal:
        appendText(cell, UpperCaseChar);
        break;
    case feBinary:
        appendText(cell, [](QChar ch) { return ch; });
        break;
    default:
        appendText(MakeNaturalSortKey(cell), UpperCaseChar);
    }
    // Inverting the cell's bytes reverses its order. This includes the closing zero, which becomes
    // 255, so that "abc" comes before "ab"; the bytes of earlier columns stay as they are.
    if (column.descending)
        std::transform(key.begin() + start, key.end(), key.begin() + start, std::bit_not<uchar>());
}

std::vector<int> SortedOrder(int rowCount, std::span<const SortColumn> columns,
                             const std::function<QString(int row, int column)> &cell)
{
    struct Row {
        // An offset and no pointer, because the bytes move when the vector grows.
        size_t start;
        size_t size;
        int position;
    };
    std::vector<uchar> keys;
    std::vector<Row> rows;
    rows.reserve(rowCount);
    for (int row = 0; row < rowCount; ++row) {
        const size_t start = keys.size();
        for (const SortColumn &column : columns)
            AppendSortKey(keys, cell(row, column.column), column);
        rows.push_back({start, keys.size() - start, row});
    }
    const auto less = [&keys](const Row &a, const Row &b) {
        const int result = std::memcmp(keys.data() + a.start, keys.data() + b.start, std::min(a.size, b.size));
        // The position as last criterion keeps equal rows in their old order, which std::sort
        // alone does not promise.
        return result != 0 ? result < 0 : a.position < b.position;
    };
    // Lists are often sorted again after a small change.
    if (!std::is_sorted(rows.begin(), rows.end(), less))
        std::sort(rows.begin(), rows.end(), less);

    std::vector<int> order(rowCount);
    std::transform(rows.begin(), rows.end(), order.begin(), [](const Row &row) { return row.position; });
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

void SortStringsNatural(QStringList &texts)
{
    const SortColumn text = {.type = feAutomatic};
    QStringList sorted;
    for (const int place : SortedOrder(int(texts.size()), {&text, 1}, [&](int row, int) { return texts.at(row); }))
        sorted << texts.at(place);
    texts = sorted;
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
    // Rows beyond the list are dropped with all their columns: two texts leave two rows of a table
    // of five.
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
    // Texts beyond the last column are not compared, and an empty list matches the first row if
    // there is one.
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
    // Each position occurs once in the order, so no row is moved from twice.
    for (const int row : order)
        sorted.push_back(std::move(m_rows[row]));
    m_rows = std::move(sorted);
}
