#pragma once

#include <QWidget>

class QGroupBox;

// Takes the wait cursor away while it lives: a window that asks something during a long operation can be used.
class UsualCursor
{
public:
    UsualCursor();
    ~UsualCursor();
    UsualCursor(const UsualCursor &) = delete;
    UsualCursor &operator=(const UsualCursor &) = delete;

private:
    QList<QCursor> m_replaced;
};

// The window that people know as the program, and its title.
QWidget *GetMainWindow();
void SetMainWindow(QWidget *window);
QString GetApplicationTitle();
void SetApplicationTitle(const QString &title);
void SetApplicationTitleWhenMinimized(const QString &title); // empty: the own title again
void UpdateMainFormNow();

// Gives a new component its name.
template <typename Widget>
Widget *Named(const QString &name, Widget *widget)
{
    widget->setObjectName(name);
    return widget;
}
// Tab goes through the controls row by row, from left to right. Controls in the same place keep their order.
void SortTabOrderByPosition(QWidget *control);
// In the order of Tab; false when there is none that takes the focus.
bool FocusFirstControl(QWidget *parent);
// It and everything around it are visible.
inline bool IsControlShowing(const QWidget *control)
{
    return control && control->isVisible();
}
// Only when it is showing.
void FocusControlSafe(QWidget *control);
bool HasFocusWithin(const QWidget *control);
template <typename Widget>
Widget *FindParentOfClass(const QWidget *control)
{
    QWidget *parent = control ? control->parentWidget() : nullptr;
    while (parent && !qobject_cast<Widget *>(parent))
        parent = parent->parentWidget();
    return qobject_cast<Widget *>(parent);
}

// What people have entered, as it is: in other hints tags count.
void SetPlainHint(QWidget &control, const QString &text);

// Without the name of a file that follows " - ".
QString GetFormTitle(const QWidget *form);
// In the middle of the area, but whole on its screen.
void CenterWindow(QWidget &window, const QRect &area);
void MoveWindowToMonitor(QWidget *window, int monitor);
// Or in the middle of the screen.
void CenterOverActiveForm(QWidget *window);
// Lets the visible boxes of one parent follow each other as given.
void ArrangeGroupBoxesInOrder(const QList<QGroupBox *> &boxes);

// The width of so many average characters in the font of the control.
int TextWidth(const QWidget &control, int characters);
// The names of the program's font and of that for texts in documents.
QString GetUIFontName();
inline QString GetAltFontName()
{
    return GetUIFontName();
}

// Shows the content, with scroll bars where the screen has no room for all of it.
QWidget *ScrollWhereTooSmall(QWidget *content);
