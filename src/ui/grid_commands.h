#pragma once

#include <QWidget>

class DataGrid;

// Delete, with or without others. Tab and Enter must not lead on to a button that has such a key.
bool IsKeyToDelete(const QKeySequence &key);

// What can be done with the rows of a grid: a row of buttons, or several of them, the grid's menu, and keys while the
// grid has the focus. It takes what is being entered, and has the keyboard afterwards.
class GridCommands : public QWidget
{
public:
    explicit GridCommands(DataGrid &grid, Qt::Orientation orientation = Qt::Horizontal);

    // What it raises is shown. The caption is marked.
    QAction *Add(const QString &name, const QString &caption, const std::function<void()> &run,
                 const QKeySequence &key = {});

private:
    DataGrid &m_grid;
};
