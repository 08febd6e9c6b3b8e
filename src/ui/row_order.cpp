/*
 * Works out in which order rows belong, judged by what their cells show; moving them is left to
 * the caller. Each cell becomes a key, a number if it can be read as one and otherwise a collation
 * key. The direction comes from the header, whose changed indicator also calls the sort function.
 */
#include "ui/row_order.h"

#include "ui/guarded.h"

#include "base/html_snippets.h"

#include <QCollator>
#include <QHeaderView>

namespace
{
// Either number or text is set, and ComesBefore relies on it.
struct RowKey {
    int row;
    std::optional<double> number;
    std::optional<QCollatorSortKey> text;
};

// Cells show numbers as the user writes them, or as they are stored.
std::optional<double> ToNumber(const QString &text)
{
    // The first locale that can read the text decides: "1.234" is 1234 on a German system, but
    // 1.234 on an English one.
    static const std::array<QLocale, 3> locales = {QLocale(), QLocale::c(), QLocale(QLocale::German)};
    const QChar first = text.isEmpty() ? QChar() : text.front();
    if (!first.isDigit() && first != u'-' && first != u'+')
        return std::nullopt;
    for (const QLocale &locale : locales) {
        bool isNumber = false;
        const double number = locale.toDouble(text, &isNumber);
        if (isNumber)
            return number;
    }
    return std::nullopt;
}

bool ComesBefore(const RowKey &a, const RowKey &b)
{
    if (a.number && b.number)
        return *a.number < *b.number;
    if (a.number || b.number)
        return a.number.has_value();
    return *a.text < *b.text;
}
} // namespace

void SortOnClick(QHeaderView &header, std::function<void()> sort)
{
    header.setSectionsClickable(true);
    // Done before connecting, so that it doesn't sort yet.
    header.setSortIndicator(-1, Qt::AscendingOrder);
    header.setSortIndicatorShown(true);
    QObject::connect(&header, &QHeaderView::sortIndicatorChanged, &header, Guarded(std::move(sort)));
}

std::vector<int> GetRowOrder(const QHeaderView &header, int count, const std::function<QString(int row)> &text)
{
    // The language of the system; without one, letters with and without accents still stand together.
    QCollator alphabet(QLocale().language() == QLocale::C ? QLocale(QLocale::German) : QLocale());
    alphabet.setNumericMode(true);
    std::vector<RowKey> keys;
    keys.reserve(size_t(count));
    for (int row = 0; row < count; ++row) {
        const QString shown = HtmlSnippetToText(text(row), false).trimmed();
        RowKey key = {row, ToNumber(shown), {}};
        if (!key.number)
            key.text = alphabet.sortKey(shown);
        keys.push_back(std::move(key));
    }
    const bool descending = header.sortIndicatorOrder() == Qt::DescendingOrder;
    // Swapping the arguments, instead of reversing the result, keeps equal rows in their places in
    // descending order, too.
    std::stable_sort(keys.begin(), keys.end(), [descending](const RowKey &a, const RowKey &b) {
        return descending ? ComesBefore(b, a) : ComesBefore(a, b);
    });
    std::vector<int> order;
    for (const RowKey &key : keys)
        order.push_back(key.row);
    return order;
}
