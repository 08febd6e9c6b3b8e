/*
 * Sets up tool bars whose style decides icon size and where captions stand. Buttons come from
 * single commands or from the actions of a menu, and both ways end in actionEvent, which names the
 * new button and sets its focus. The bar for a menu watches that menu's events and builds itself
 * anew when an entry is added or removed.
 */
#include "ui/tool_bars.h"

#include "ui/grid_commands.h"

#include "base/translation.h"
#include "imaging/named_pictures.h"

TCVToolBar::TCVToolBar(QWidget *parent, TCVToolbarStyleType style) : QToolBar(parent)
{
    setMovable(false);
    SetToolbarStyleType(style);
}

void TCVToolBar::SetToolbarStyleType(TCVToolbarStyleType style)
{
    m_style = style;
    const QStyle &look = *this->style();
    const int large = look.pixelMetric(QStyle::PM_LargeIconSize, nullptr, this);
    const int small = look.pixelMetric(QStyle::PM_SmallIconSize, nullptr, this);
    const int size = style == tstMarker ? large : small;
    setIconSize({size, size});
    setToolButtonStyle(style == tstMarker    ? Qt::ToolButtonTextUnderIcon
                       : style == tstWindows ? Qt::ToolButtonFollowStyle
                                             : Qt::ToolButtonIconOnly);
}

QAction *TCVToolBar::AddCommand(const QString &name, const QString &picture, const QString &caption)
{
    auto *action = new QAction(GetNamedPicture(picture).Icon(), caption, this);
    // Must come before addAction, because actionEvent copies the name to the button at that moment
    // and does not follow later changes.
    action->setObjectName(name);
    TranslateComponentProperties(action); // and again when the language changes
    addAction(action);
    return action;
}

void TCVToolBar::actionEvent(QActionEvent *event)
{
    // The base class makes the button for a new action, so widgetForAction finds it after this
    // call and not before.
    QToolBar::actionEvent(event);
    auto *button = qobject_cast<QToolButton *>(widgetForAction(event->action()));
    if (event->type() != QEvent::ActionAdded || !button)
        return;
    button->setObjectName(event->action()->objectName());
    // Without focus, a click on such a command leaves the focus in the field or list that it is to
    // act on.
    button->setFocusPolicy(IsKeyToDelete(event->action()->shortcut()) ? Qt::NoFocus : Qt::TabFocus);
    if (event->action()->menu())
        button->setPopupMode(QToolButton::InstantPopup);
}

void TCVEditToolBar::BuildFromMenu(QMenu *menu)
{
    // A menu shown earlier must no longer reach this filter. The pointer is null when that menu
    // has been deleted meanwhile.
    if (m_menu)
        m_menu->removeEventFilter(this);
    m_menu = menu;
    if (menu)
        menu->installEventFilter(this);
    Resync();
}

void TCVEditToolBar::SetShowCaptions(bool show)
{
    setToolButtonStyle(show ? Qt::ToolButtonTextBesideIcon : Qt::ToolButtonIconOnly);
}

bool TCVEditToolBar::eventFilter(QObject *watched, QEvent *event)
{
    // The menu changes its list of entries before it tells of them.
    if (watched == m_menu && (event->type() == QEvent::ActionAdded || event->type() == QEvent::ActionRemoved))
        Resync();
    return TCVToolBar::eventFilter(watched, event);
}

void TCVEditToolBar::Resync()
{
    // This takes the actions off the bar without deleting them; they still belong to the menu.
    clear();
    const QList<QAction *> actions = m_menu ? m_menu->actions() : QList<QAction *>();
    for (QAction *action : actions) {
        if (!action->isSeparator())
            addAction(action);
    }
}
