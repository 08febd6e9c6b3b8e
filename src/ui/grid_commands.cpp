#include "ui/grid_commands.h"

#include "ui/data_grid.h"
#include "ui/guarded.h"

bool IsKeyToDelete(const QKeySequence &key)
{
    return !key.isEmpty() && key[0].key() == Qt::Key_Delete;
}

GridCommands::GridCommands(DataGrid &grid, Qt::Orientation orientation) : m_grid(grid)
{
    if (!grid.Delegate().PopupMenu)
        grid.SetPopupMenu(new QMenu(&grid));
    auto *layout =
        new QBoxLayout(orientation == Qt::Horizontal ? QBoxLayout::LeftToRight : QBoxLayout::TopToBottom, this);
    layout->setContentsMargins({});
    layout->addStretch();
}

QAction *GridCommands::Add(const QString &name, const QString &caption, const std::function<void()> &run,
                           const QKeySequence &key)
{
    QAction *action = m_grid.Delegate().PopupMenu->addAction(caption);
    action->setShortcut(key);
    action->setShortcutContext(Qt::WidgetShortcut);
    m_grid.addAction(action);
    connect(action, &QAction::triggered, this, Guarded([this, run] {
                m_grid.EndEditing();
                m_grid.setFocus(); // a button that turns grey would give the keyboard to its neighbour
                run();
            }));

    auto *button = new QPushButton(caption);
    button->setObjectName(name);
    if (IsKeyToDelete(key))
        button->setFocusPolicy(Qt::NoFocus);
    connect(button, &QPushButton::clicked, action, &QAction::trigger);
    connect(action, &QAction::changed, button, [action, button] {
        button->setEnabled(action->isEnabled());
        button->setVisible(action->isVisible());
    });
    auto *buttons = static_cast<QBoxLayout *>(layout());
    buttons->insertWidget(buttons->count() - 1, button);
    return action;
}
