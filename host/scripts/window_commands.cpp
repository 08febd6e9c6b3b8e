/*
 * Lets scripts see and operate the open windows as a person would: list them, read and set values,
 * click, type, choose menu entries and wait. Components are looked up by object name or visible
 * text each time, so no pointer is kept from one command to the next. What changes something goes
 * through ReachableComponent or CheckReachable, which refuse parts that a modal window blocks,
 * while reading works behind such a window, too. WindowCommands ties the functions to their names,
 * and "wait" hands its condition to the runner.
 */
#include "host/scripts/window_commands.h"

#include "host/host_application.h"

#include "base/path_map.h"
#include "base/paths.h"

#include <QtTest/QTest>

namespace
{
// As people read it: without the mark of the key.
QString VisibleText(const QString &text)
{
    // The character after the mark stays, so "&Open" becomes "Open" and "Save && close" becomes
    // "Save & close".
    static const QRegularExpression keyMark(u"&(.)"_s);
    return QString(text).replace(keyMark, u"\\1"_s);
}

// As a script writes it.
QString Quoted(const QString &text)
{
    // Quotes are added only where splitting a script line needs them: Open stays as it is, while
    // Save as becomes "Save as". An empty text needs them to count as an argument at all.
    if (!text.isEmpty() && !text.contains(u' ') && !text.contains(u'"'))
        return text;
    return u'"' + QString(text).replace(u'"', u"\\\""_s).replace(u'\n', u' ') + u'"';
}

// The open windows, the one that has the user's attention first.
QWidgetList OpenWindows()
{
    // One window can be both the modal and the active one, hence the test for duplicates.
    // FrontWindow and the searches by name rely on this order.
    QWidgetList windows;
    for (QWidget *first :
         {QApplication::activePopupWidget(), QApplication::activeModalWidget(), QApplication::activeWindow()}) {
        if (first && !windows.contains(first))
            windows << first;
    }
    for (QWidget *window : QApplication::topLevelWidgets()) {
        if (window->isVisible() && window->windowType() != Qt::ToolTip && !windows.contains(window))
            windows << window;
    }
    return windows;
}

QString WindowName(const QWidget *window)
{
    // Windows without an object name go by their class, so that a script can still name them.
    return window->objectName().isEmpty() ? QString::fromLatin1(window->metaObject()->className())
                                          : window->objectName();
}

QWidget *FrontWindow()
{
    const QWidgetList windows = OpenWindows();
    if (windows.isEmpty())
        throw CVException(u"no window is open"_s);
    return windows.first();
}

QWidget *FindWindow(const QString &name)
{
    // The frontmost match wins when several windows share a name or title.
    for (QWidget *window : OpenWindows()) {
        if (WindowName(window) == name || window->windowTitle() == name)
            return window;
    }
    throw CVException(u"no window \"%1\" is open"_s.arg(name));
}

// By its name or else its text; null when no open window shows it.
QWidget *FindComponent(const QString &name)
{
    for (const QWidget *window : OpenWindows()) {
        // Within one window an object name wins over a text, wherever the two stand, so a text is
        // only remembered until all parts are seen. A text in a front window still wins over a
        // name in a window behind it.
        QWidget *withText = nullptr;
        for (QWidget *component : window->findChildren<QWidget *>()) {
            if (!component->isVisible())
                continue;
            if (component->objectName() == name)
                return component;
            if (!withText && VisibleText(component->property("text").toString()) == name)
                withText = component;
        }
        if (withText)
            return withText;
    }
    return nullptr;
}

void CheckReachable(const QWidget *component)
{
    // Walks up from the component's window through the windows that own it. A list or dialog
    // opened from the modal window leads back to it and passes; the main window behind it ends at
    // null. Without a modal window the loop does not run.
    const QWidget *modal = QApplication::activeModalWidget();
    const QWidget *window = component->window();
    while (modal && window && window != modal)
        window = window->parentWidget() ? window->parentWidget()->window() : nullptr;
    if (!window) {
        const QString text = modal->property("text").toString();
        throw CVException(u"the window %1 waits for an answer first: %2"_s.arg(
            Quoted(WindowName(modal)), text.isEmpty() ? modal->windowTitle() : text));
    }
}

QWidget *VisibleComponent(const QString &name)
{
    QWidget *component = FindComponent(name);
    if (!component)
        throw CVException(u"no open window shows \"%1\""_s.arg(name));
    return component;
}

QWidget *ReachableComponent(const QString &name)
{
    // A window blocked by a modal one does not report its parts as disabled, so both checks are
    // needed.
    QWidget *component = VisibleComponent(name);
    CheckReachable(component);
    if (!component->isEnabled())
        throw CVException(u"\"%1\" is disabled"_s.arg(name));
    return component;
}

// Where the cell shows HTML this is its text.
QString CellText(const QModelIndex &cell)
{
    const QVariant text = cell.data(Qt::AccessibleTextRole);
    return (text.isValid() ? text : cell.data()).toString();
}

// The rows that a list, table or tree shows, columns separated by tabs, lower levels indented.
void AppendRows(QStringList &lines, QAbstractItemView *view, const QModelIndex &parent, const QString &indent)
{
    const QAbstractItemModel *model = view->model();
    const auto *tree = qobject_cast<QTreeView *>(view);
    // A view can be without a model; it then has no rows.
    for (int row = 0; model && row < model->rowCount(parent); ++row) {
        QStringList cells;
        for (int column = 0; column < model->columnCount(parent); ++column)
            cells << CellText(model->index(row, column, parent)).replace(u'\n', u' ');
        lines << indent + cells.join(u'\t');
        // Children hang on the first column. Only expanded branches are followed, so the answer
        // holds what the tree shows.
        const QModelIndex index = model->index(row, 0, parent);
        if (tree && tree->isExpanded(index))
            AppendRows(lines, view, index, indent + u"  "_s);
    }
}

// What the user has entered or chosen, else the text that the component shows.
QStringList Value(QWidget *component)
{
    if (auto *view = qobject_cast<QAbstractItemView *>(component)) {
        QStringList rows;
        AppendRows(rows, view, view->rootIndex(), {});
        return rows;
    }
    // Comes before the user property, which for a QTextEdit is its HTML.
    if (const auto *edit = qobject_cast<QTextEdit *>(component))
        return edit->toPlainText().split(u'\n');
    const auto *button = qobject_cast<QAbstractButton *>(component);
    const QMetaProperty entered = component->metaObject()->userProperty();
    // The user property of a button is its checked state. For a checkable one that is the value,
    // "true" or "false"; a plain push button would always give "false", so its text is used.
    if (entered.isValid() && (!button || button->isCheckable()))
        return entered.read(component).toString().split(u'\n');
    // Long words of messages have places to break.
    return component->property("text").toString().remove(QChar(0x200B)).split(u'\n');
}

void AppendComponents(QStringList &lines, const QWidget *parent, const QString &indent)
{
    for (QObject *child : parent->children()) {
        auto *component = qobject_cast<QWidget *>(child);
        // Dialogs can be children of another window, but they are windows of their own and are
        // listed as such.
        if (!component || component->isWindow() || !component->isVisible())
            continue;
        // Parts that Qt makes for itself are left out, but not what they contain.
        const bool own = !component->objectName().startsWith("qt_"_L1);
        if (own) {
            QString line = indent + QString::fromLatin1(component->metaObject()->className());
            if (!component->objectName().isEmpty())
                line += u' ' + Quoted(component->objectName());
            const QString text = VisibleText(component->property("text").toString());
            if (!text.isEmpty())
                line += u": "_s + Quoted(text);
            lines << line + (component->isEnabled() ? u""_s : u" (disabled)"_s);
        }
        // What lies in a part that was left out moves up to the level of that part, so the indent
        // has no gaps.
        AppendComponents(lines, component, own ? indent + u"  "_s : indent);
    }
}

// The index below the parent whose text this is, at any depth when deep.
QModelIndex FindItem(QAbstractItemModel *model, const QModelIndex &parent, const QString &text, bool deep)
{
    // Some models load rows on demand, and rowCount would not yet include those.
    while (model->canFetchMore(parent))
        model->fetchMore(parent);
    // All rows of this level are compared before any of their children, so an item wins over one
    // of the same text below its siblings.
    for (int row = 0; row < model->rowCount(parent); ++row) {
        for (int column = 0; column < model->columnCount(parent); ++column) {
            const QModelIndex index = model->index(row, column, parent);
            if (CellText(index) == text)
                return index;
        }
    }
    for (int row = 0; deep && row < model->rowCount(parent); ++row) {
        const QModelIndex found = FindItem(model, model->index(row, 0, parent), text, deep);
        if (found.isValid())
            return found;
    }
    return {};
}

void SelectInView(QAbstractItemView *view, const QStringList &path)
{
    // The first text may stand at any depth, the following ones directly below the item found
    // before. "select tree Pump Seal" finds Pump anywhere, then Seal among its children.
    QModelIndex item = view->rootIndex();
    for (const QString &text : path) {
        // The text may have matched in a later column, but children belong to the first.
        const QModelIndex parent = item.siblingAtColumn(0);
        if (auto *tree = qobject_cast<QTreeView *>(view); tree && parent.isValid())
            tree->expand(parent);
        item = FindItem(view->model(), parent, text, item == view->rootIndex());
        if (!item.isValid())
            throw CVException(u"there is no item \"%1\""_s.arg(text));
    }
    // Scrolling comes first, because visualRect is relative to the viewport and the click has to
    // fall inside it. A tree also opens the branches above the item here.
    view->scrollTo(item);
    const QRect place = view->visualRect(item);
    if (place.isEmpty())
        throw CVException(u"the item \"%1\" is hidden"_s.arg(path.last()));
    // A real click makes the view select the item and send the signals that a user's click sends.
    QTest::mouseClick(view->viewport(), Qt::LeftButton, {}, place.center());
}

void SelectInList(QComboBox *list, const QString &text)
{
    const int index = list->findText(text);
    if (index < 0)
        throw CVException(u"there is no item \"%1\""_s.arg(text));
    ShowingErrors([&] {
        // Setting the index does not send the two activated signals, which Qt keeps for choices by
        // the user. They are sent by hand so that code waiting for such a choice runs.
        list->setCurrentIndex(index);
        Q_EMIT list->activated(index);
        Q_EMIT list->textActivated(text);
    });
}

void SelectTab(QTabBar *tabs, const QString &text)
{
    for (int index = 0; index < tabs->count(); ++index) {
        // A disabled tab counts as missing, since a person could not select it either.
        if (VisibleText(tabs->tabText(index)) == text && tabs->isTabEnabled(index)) {
            ShowingErrors([&] { tabs->setCurrentIndex(index); });
            return;
        }
    }
    throw CVException(u"there is no tab \"%1\" to select"_s.arg(text));
}

QStringList Select(const QStringList &arguments)
{
    QWidget *component = ReachableComponent(arguments.first());
    // The items of a tab widget are in its tab bar.
    if (auto *pages = qobject_cast<QTabWidget *>(component))
        component = pages->tabBar();
    if (auto *view = qobject_cast<QAbstractItemView *>(component))
        SelectInView(view, arguments.mid(1));
    else if (auto *list = qobject_cast<QComboBox *>(component))
        SelectInList(list, arguments.at(1));
    else if (auto *tabs = qobject_cast<QTabBar *>(component))
        SelectTab(tabs, arguments.at(1));
    else
        throw CVException(u"\"%1\" has no items"_s.arg(arguments.first()));
    return {};
}

QStringList SetValue(const QStringList &arguments)
{
    const auto &[name, value] = std::tie(arguments.at(0), arguments.at(1));
    QWidget *component = ReachableComponent(name);
    // A component without such a property gives false and passes.
    if (component->property("readOnly").toBool())
        throw CVException(u"\"%1\" is read-only"_s.arg(name));
    auto *list = qobject_cast<QComboBox *>(component);
    // A list that cannot be edited takes only what it already contains. An editable one is handled
    // through its line edit below.
    if (list && !list->isEditable()) {
        SelectInList(list, value);
        return {};
    }
    bool taken = true;
    ShowingErrors([&] {
        // The component that had the focus loses it, as when a person moves on to the next field.
        component->setFocus();
        if (auto *edit = list ? list->lineEdit() : qobject_cast<QLineEdit *>(component)) {
            edit->selectAll();
            edit->insert(value); // unlike setText this counts as typed
        } else if (auto *text = qobject_cast<QTextEdit *>(component)) {
            text->selectAll();
            text->insertPlainText(value);
        } else if (auto *button = qobject_cast<QAbstractButton *>(component); button && button->isCheckable()) {
            // Clicked only if the state differs, as a click toggles. "false", "0" and an empty
            // value mean unchecked, other texts checked.
            if (button->isChecked() != QVariant(value).toBool())
                button->click();
        } else {
            // People type the native form. The library has a class of this name, too, and no cast finds that one.
            const bool isPath = component->inherits("PathEdit") && !IsHttpUrl(value);
            // Fails when there is no user property or the text cannot be converted to its type.
            // The other branches leave taken at true.
            taken =
                component->metaObject()->userProperty().write(component, isPath ? PathMap::FromNative(value) : value);
        }
    });
    if (!taken)
        throw CVException(u"\"%1\" does not take \"%2\""_s.arg(name, value));
    return {};
}

QStringList Click(const QStringList &arguments)
{
    QWidget *component = ReachableComponent(arguments.first());
    if (auto *button = qobject_cast<QAbstractButton *>(component)) {
        ShowingErrors([&] { button->click(); });
        return {};
    }
    // For a composite component this is the inner part in its middle, such as the viewport of a
    // scroll area. Without one the component itself gets the click.
    QWidget *part = component->childAt(component->rect().center()); // that a click in the middle reaches
    QTest::mouseClick(part ? part : component, Qt::LeftButton);
    return {};
}

QWidget *KeyReceiver()
{
    // A menu takes keys without the focus, and a window that has just opened may still be waiting for it.
    const QWidget *popup = QApplication::activePopupWidget();
    const QWidget *window = popup ? popup : QApplication::activeModalWidget();
    // In a popup or modal window its own focus widget is asked for, even if the application has
    // not moved the focus there yet.
    QWidget *component = window ? window->focusWidget() : QApplication::focusWidget();
    if (!component)
        component = FrontWindow();
    if (!popup) // it takes every key, whatever window it belongs to
        CheckReachable(component);
    return component;
}

// Its own name, or that of what it belongs to.
QStringList NameFocus(const QStringList &)
{
    const QWidget *component = KeyReceiver();
    // Climbs until a name is found that Qt did not give, or until the window itself is reached.
    while (component->parentWidget() &&
           (component->objectName().isEmpty() || component->objectName().startsWith("qt_"_L1)))
        component = component->parentWidget();
    return {WindowName(component)};
}

QStringList TypeText(const QStringList &arguments)
{
    // The receiver is looked up for each character, as one may move the focus or open a window.
    // The key code comes from the capital letter while the text keeps its case: "a" is sent as
    // Key_A with the text "a".
    for (const QChar ch : arguments.first())
        QTest::sendKeyEvent(QTest::Click, KeyReceiver(), Qt::Key(ch.toUpper().unicode()), QString(ch), Qt::NoModifier);
    return {};
}

QStringList PressKeys(const QStringList &arguments)
{
    const QKeySequence keys = QKeySequence::fromString(arguments.first());
    if (keys.isEmpty() || keys[0].key() == Qt::Key_unknown)
        throw CVException(u"there is no key \"%1\""_s.arg(arguments.first()));
    // A sequence such as "Ctrl+K, Ctrl+C" is sent one combination after the other, again with the
    // receiver looked up each time.
    for (int i = 0; i < keys.count(); ++i)
        QTest::keyClick(KeyReceiver(), keys[uint(i)].key(), keys[uint(i)].keyboardModifiers());
    return {};
}

// An open context menu, else the menu bar.
QWidget *CurrentMenu()
{
    if (auto *popup = qobject_cast<QMenu *>(QApplication::activePopupWidget()))
        return popup;
    // The first window from the front that has a menu bar is taken, so a dialog without one does
    // not hide that of the main window.
    for (const QWidget *window : OpenWindows()) {
        if (auto *menuBar = window->findChild<QMenuBar *>())
            return menuBar;
    }
    throw CVException(u"no window has a menu"_s);
}

// Each entry as the arguments for "trigger".
void AppendMenu(QStringList &lines, const QWidget *menu, const QString &path)
{
    for (const QAction *action : menu->actions()) {
        if (!action->isVisible() || action->isSeparator())
            continue;
        const QString entry = path + Quoted(VisibleText(action->text()));
        if (QMenu *submenu = action->menu()) {
            // Menus that are filled only when they open get their entries at this signal. Without
            // it they could be listed as empty or out of date.
            Q_EMIT submenu->aboutToShow();
            AppendMenu(lines, submenu, entry + u' ');
        } else {
            lines << entry + (action->isChecked() ? u" (checked)"_s : u""_s) +
                         (action->isEnabled() ? u""_s : u" (disabled)"_s);
        }
    }
}

QStringList Trigger(const QStringList &path)
{
    QWidget *menu = CurrentMenu();
    CheckReachable(menu);
    // Decided once for the whole path: in an open context menu the submenus are clicked, too.
    const bool isPopup = qobject_cast<QMenu *>(menu);
    for (const QString &text : path) {
        // After an entry without a submenu menu is null. A further text then finds no actions and
        // fails as an unknown entry.
        const QList<QAction *> actions = menu ? menu->actions() : QList<QAction *>();
        const auto entry = std::find_if(actions.cbegin(), actions.cend(), [&](const QAction *action) {
            return action->isVisible() && VisibleText(action->text()) == text;
        });
        if (entry == actions.cend())
            throw CVException(u"there is no menu entry \"%1\""_s.arg(text));
        QAction *action = *entry;
        if (!action->isEnabled())
            throw CVException(u"the menu entry \"%1\" is disabled"_s.arg(text));
        // Read before the entry is chosen, as choosing it can close the menu or change its
        // entries.
        QMenu *submenu = action->menu();
        if (isPopup) // an open menu itself has to learn what was chosen
            QTest::mouseClick(menu, Qt::LeftButton, {}, static_cast<QMenu *>(menu)->actionGeometry(action).center());
        else if (submenu)
            Q_EMIT submenu->aboutToShow();
        else
            ShowingErrors([&] { action->trigger(); });
        // The next text is looked for one level down: "trigger File Save" goes from the bar to the
        // File menu and triggers Save there.
        menu = submenu;
    }
    return {};
}

QStringList ListWindows(const QStringList &)
{
    QStringList lines;
    for (const QWidget *window : OpenWindows())
        lines << Quoted(WindowName(window)) + u": "_s + Quoted(window->windowTitle()) +
                     (window->isModal() ? u" (modal)"_s : u""_s);
    return lines;
}

QStringList ListComponents(const QStringList &arguments)
{
    QStringList lines;
    // Without a name the window in front is listed.
    AppendComponents(lines, arguments.isEmpty() ? FrontWindow() : FindWindow(arguments.first()), {});
    return lines;
}

QStringList SaveWindow(const QStringList &arguments)
{
    QWidget *window = arguments.size() > 1 ? FindWindow(arguments.at(1)) : FrontWindow();
    // grab() has the window paint itself, so other windows in front of it do not appear in the
    // picture.
    if (!window->grab().save(arguments.first(), "PNG"))
        throw CVException(u"\"%1\" cannot be written"_s.arg(arguments.first()));
    return {};
}
} // namespace

QList<ScriptCommand> WindowCommands(ScriptRunner &runner)
{
    const auto menus = [](const QStringList &) {
        QStringList lines;
        AppendMenu(lines, CurrentMenu(), {});
        return lines;
    };
    const auto get = [](const QStringList &arguments) { return Value(VisibleComponent(arguments.first())); };
    const auto wait = [&runner](const QStringList &arguments) {
        const QString component = arguments.value(1);
        const QString text = arguments.value(2);
        // Names are captured by value, because the runner goes on testing this after the command
        // has returned. The component is looked up anew at each test, since it may appear or
        // vanish meanwhile.
        const auto isShown = [component, text] {
            QWidget *found = component.isEmpty() ? nullptr : FindComponent(component);
            return found && (text.isEmpty() || Value(found).join(u'\n').contains(text));
        };
        // With no component the condition is never met and the failure text is empty, so "wait
        // 500" is answered with "ok" after half a second. With one, the limit makes the script
        // fail.
        runner.WaitFor(isShown, arguments.first().toInt(),
                       component.isEmpty() ? QString()
                                           : u"no open window shows \"%1\""_s.arg(text.isEmpty() ? component : text));
        return QStringList();
    };
    return {
        {u"menus"_s, u""_s, u"list the entries of the menu bar or of an open context menu"_s, menus},
        {u"trigger"_s, u"ENTRY..."_s, u"choose a menu entry by its text, after those of its menus"_s, Trigger},
        {u"windows"_s, u""_s, u"list the open windows, the one in front first"_s, ListWindows},
        {u"components"_s, u"[WINDOW]"_s, u"list what a window contains"_s, ListComponents},
        {u"get"_s, u"COMPONENT"_s, u"print the value, text or rows of a component"_s, get},
        {u"set"_s, u"COMPONENT VALUE"_s, u"enter a value"_s, SetValue},
        {u"click"_s, u"COMPONENT"_s, u"click a button or anything else"_s, Click},
        {u"select"_s, u"COMPONENT TEXT..."_s, u"choose in a list, tree or tab bar; in a tree one text for each level"_s,
         Select},
        {u"type"_s, u"TEXT"_s, u"type a text where the cursor is"_s, TypeText},
        {u"key"_s, u"KEYS"_s, u"press keys, such as Return or Ctrl+S"_s, PressKeys},
        {u"focus"_s, u""_s, u"name the component that gets the keys"_s, NameFocus},
        {u"wait"_s, u"MILLISECONDS [COMPONENT [TEXT]]"_s,
         u"wait, at most until the component can be seen, with the text"_s, wait},
        {u"screenshot"_s, u"FILE [WINDOW]"_s, u"save the picture of a window as PNG"_s, SaveWindow},
    };
}
