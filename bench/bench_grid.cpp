/*
 * Times DataGrid and TCVStringGrid against plain Qt on large tables: opening, scrolling and
 * sorting. For the first two, both sides ask CellText for a cell when they need it, the grid
 * through a callback and the plain view through PlainModel, so neither is handed a million stored
 * rows. CompareWith gets the grid's work first and the plain work second.
 */
#include "compare_with.h"
#include "ui/data_grid.h"

#include <QApplication>
#include <QCollator>
#include <QHeaderView>
#include <QScrollBar>

namespace
{
constexpr int RowCount = 1'000'000;
constexpr int ColumnCount = 6;

// Columns 0 and 1 hold numbers, so row 5 gives 50 and 51. The others go round the four texts:
// column 3 of row 5 gets texts[8 % 4], Zylinderschraube.
QString CellText(int row, int column)
{
    static const QString texts[] = {u"Zylinderschraube"_s, u"DIN 912"_s, u"M8 x 40"_s, u"verzinkt"_s};
    return column < 2 ? QString::number(row * 10 + column) : texts[(row + column) % 4];
}

class PlainModel : public QAbstractTableModel
{
public:
    using QAbstractTableModel::QAbstractTableModel;
    int rowCount(const QModelIndex &) const override { return RowCount; }
    int columnCount(const QModelIndex &) const override { return ColumnCount; }
    QVariant data(const QModelIndex &index, int role) const override
    {
        return role == Qt::DisplayRole ? CellText(index.row(), index.column()) : QVariant();
    }
};

void Show(QTableView &view)
{
    view.resize(1000, 700);
    view.show();
    // Showing and laying out happen in these events, and repaint draws at once, where update would
    // leave the painting for later, outside the measured time.
    QApplication::processEvents();
    view.viewport()->repaint();
}

std::unique_ptr<QTableView> OpenGrid()
{
    auto grid = std::make_unique<DataGrid>();
    grid->OnCellText = CellText;
    grid->SetColumns(QList<TListViewColDesc>(ColumnCount, {u"Spalte"_s, 12}));
    grid->SetRowCount(RowCount);
    Show(*grid);
    return grid;
}

// With as many rows in view.
std::unique_ptr<QTableView> OpenPlainView()
{
    auto view = std::make_unique<QTableView>();
    view->verticalHeader()->hide();
    view->verticalHeader()->setMinimumSectionSize(1);
    view->verticalHeader()->setDefaultSectionSize(CalcGridRowHeight(view->font()));
    // setModel does not take the model over; the view deletes it as its parent.
    view->setModel(new PlainModel(view.get()));
    Show(*view);
    return view;
}

void Scroll(QTableView &view)
{
    QScrollBar &bar = *view.verticalScrollBar();
    for (int step = 0; step < 100; ++step) {
        // Even steps jump and odd ones go on by 3: 0, 3, 19946, 19949 and so on up to 977357,
        // still below the million.
        bar.setValue(step % 2 ? bar.value() + 3 : step * 9973);
        view.viewport()->repaint();
    }
}

void OpenAMillionRows(benchmark::State &state)
{
    CompareWith(state, OpenGrid, OpenPlainView);
}
BENCHMARK(OpenAMillionRows)->Unit(benchmark::kMillisecond);

void ScrollAMillionRows(benchmark::State &state)
{
    const auto grid = OpenGrid();
    const auto view = OpenPlainView();
    CompareWith(
        state, [&] { Scroll(*grid); }, [&] { Scroll(*view); });
}
BENCHMARK(ScrollAMillionRows)->Unit(benchmark::kMillisecond);

// By a column of texts; the plain side sorts the same texts by the same alphabet.
void SortAHundredThousandRows(benchmark::State &state)
{
    constexpr int count = 100'000;
    // 7919 and 100,000 have no common divisor, so each number from 0 to 99,999 comes once, but
    // scattered: row 1 gets 7919, row 13 gets 2947.
    const auto textOf = [](int row) { return u"Teil %1"_s.arg(row * 7919LL % count); };
    TCVStringGrid grid;
    grid.SetColumns({{u"Benennung"_s, 30}});
    grid.SetSortable();
    for (int row = 0; row < count; ++row)
        grid.AddRow({textOf(row)});
    bool descending = false;
    const auto sortGrid = [&] {
        // Turned at each call, so that the grid is not asked for the order it already has.
        descending = !descending;
        grid.horizontalHeader()->setSortIndicator(0, descending ? Qt::DescendingOrder : Qt::AscendingOrder);
    };
    const auto sortTexts = [&] {
        QCollator alphabet(QLocale(QLocale::German));
        alphabet.setNumericMode(true);
        std::vector<QCollatorSortKey> keys;
        for (int row = 0; row < count; ++row)
            keys.push_back(alphabet.sortKey(textOf(row)));
        std::stable_sort(keys.begin(), keys.end());
    };
    CompareWith(state, sortGrid, sortTexts);
}
BENCHMARK(SortAHundredThousandRows)->Unit(benchmark::kMillisecond);
} // namespace

int main(int argc, char **argv)
{
    return RunBenchmarks<QApplication>(argc, argv);
}
