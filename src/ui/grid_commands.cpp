/*
 * Binds a function to a list view as one QAction that carries its key, its menu entry and its
 * call. Buttons only trigger that action and follow its state, so enabling or hiding the action
 * that GridCommands::Add returns reaches them too.
 */
#include "ui/grid_commands.h"

#include "ui/cell_delegate.h"
#include "ui/guarded.h"

// Only the first stroke counts, without its modifiers: Del and Shift+Del both give true, an empty
// key false.
bool IsKeyToDelete(const QKeySequence &key)
{
    return !key.isEmpty() && key[0].key() == Qt::Key_Delete;
}

QAction *AddListCommand(QAbstractItemView &list, const QString &caption, const std::function<void()> &run,
                        const QKeySequence &key)
{
    // Kept by the action for later calls, so the list needs its final delegate before commands are
    // added.
    auto *cells = qobject_cast<CellDelegate *>(list.itemDelegate());
    auto *action = new QAction(caption, &list);
    action->setShortcut(key);
    action->setShortcutContext(Qt::WidgetShortcut);
    list.addAction(action);
    if (!cells) {
        list.setContextMenuPolicy(Qt::ActionsContextMenu);
    } else {
        if (!cells->PopupMenu)
            cells->PopupMenu = new QMenu(&list);
        // New entries go in front of the copy menu, in the order they are added; without one, the
        // null puts them at the end.
        const auto *copy = cells->PopupMenu->findChild<QMenu *>(u"miCopy"_s, Qt::FindDirectChildrenOnly);
        cells->PopupMenu->insertAction(copy ? copy->menuAction() : nullptr, action);
    }
    QObject::connect(action, &QAction::triggered, &list, Guarded([&list, cells, run] {
                         if (cells)
                             cells->EndEditing();
                         list.setFocus(); // a button that turns grey would give the keyboard to its neighbour
                         run();
                     }));
    return action;
}

QPushButton *NewCommandButton(const QString &name, QAction *command)
{
    auto *button = new QPushButton(command->text());
    button->setObjectName(name);
    if (IsKeyToDelete(command->shortcut()))
        button->setFocusPolicy(Qt::NoFocus);
    QObject::connect(button, &QPushButton::clicked, command, &QAction::trigger);
    // Runs at changes only, so a state set before the button exists is not taken over.
    QObject::connect(command, &QAction::changed, button, [command, button] {
        button->setEnabled(command->isEnabled());
        button->setVisible(command->isVisible());
    });
    return button;
}

GridCommands::GridCommands(QAbstractItemView &list, Qt::Orientation orientation) : m_list(list)
{
    auto *layout =
        new QBoxLayout(orientation == Qt::Horizontal ? QBoxLayout::LeftToRight : QBoxLayout::TopToBottom, this);
    layout->setContentsMargins({});
    layout->addStretch();
}

QAction *GridCommands::Add(const QString &name, const QString &caption, const std::function<void()> &run,
                           const QKeySequence &key)
{
    QAction *action = AddListCommand(m_list, caption, run, key);
    auto *buttons = static_cast<QBoxLayout *>(layout());
    // The stretch stays last: with two buttons the count is 3, and the new one goes to place 2.
    buttons->insertWidget(buttons->count() - 1, NewCommandButton(name, action));
    return action;
}
