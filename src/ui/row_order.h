#pragma once

class QHeaderView;

// Sorting by a click on a heading, for grids and trees of results. Lists whose order means something don't use it.

// The first click on a heading sorts in ascending order, the next one turns it round.
void SortOnClick(QHeaderView &header, std::function<void()> sort);

// The rows in their new order: numbers by value, then texts by the alphabet, where "M8" comes before "M10". Equal rows
// keep their places. Text gives what the cell shows; it is asked once for each row.
std::vector<int> GetRowOrder(const QHeaderView &header, int count, const std::function<QString(int row)> &text);
