#pragma once

#include <QWidget>

class QAbstractItemView;
class QPushButton;

// Delete, with or without others. Tab and Enter must not lead on to a button that has such a key.
bool IsKeyToDelete(const QKeySequence &key);

// What can be done with the rows of a list: an entry of its menu, and a key while it has the focus. It takes what is
// being entered, and the list has the keyboard afterwards. What it raises is shown. The caption is marked.
QAction *AddListCommand(QAbstractItemView &list, const QString &caption, const std::function<void()> &run,
                        const QKeySequence &key = {});

// Its button, without a place yet.
QPushButton *NewCommandButton(const QString &name, QAction *command);

// Such commands, with a row of buttons, or several of them.
class GridCommands : public QWidget
{
public:
    explicit GridCommands(QAbstractItemView &list, Qt::Orientation orientation = Qt::Horizontal);

    QAction *Add(const QString &name, const QString &caption, const std::function<void()> &run,
                 const QKeySequence &key = {});

private:
    QAbstractItemView &m_list;
};
