/*
 * Runs a dialog that edits print layouts: a tree of their objects, a view of the page and the
 * properties of the selected object. The selection in the tree leads: selecting in the view
 * selects there, and ShowSelected then rebuilds the properties, the view and the state of the
 * commands. Items refer to the objects themselves, so each command changes the objects and the
 * tree in step. Changes reach the objects at once; m_isModified notes them and decides whether OK
 * saves and whether cancelling asks.
 */
#include "host/authoring/layout_editor.h"

#include "host/authoring/layout_view.h"

#include "base/translation.h"
#include "print/forms/property_list.h"
#include "ui/data_tree.h"
#include "ui/dialog_frame.h"
#include "ui/grid_commands.h"
#include "ui/guarded.h"
#include "ui/message_dialogs.h"

#include <QMenu>
#include <QSplitter>

namespace
{
struct LayoutItem : TreeItemData {
    explicit LayoutItem(TPrintConfigBaseObject &object) : object(object) {}
    // Not owned, so the item must not be used after its object is gone.
    TPrintConfigBaseObject &object;
};

bool AskLayoutName(QString &name)
{
    return ExecuteInputQuery(TranslateText(u"!!Drucklayouts"_s), TranslateText(u"!!Name"_s), name) && !name.isEmpty();
}

// The property list does not show the name of a layout. One that stands alone has none.
bool RenameLayout(const DataTreeItem &item)
{
    auto *layout = dynamic_cast<TPrintConfigBase *>(&item.Get<LayoutItem>()->object);
    QString name = layout ? layout->Name->Value : QString();
    if (!layout || !layout->GetParent() || !AskLayoutName(name))
        return false;
    layout->Name->Value = name;
    return true;
}

// The parent of the item, which at the top is none that people see.
QTreeWidgetItem &GetSiblings(const DataTreeItem &item)
{
    return item.parent() ? *item.parent() : *item.treeWidget()->invisibleRootItem();
}

// What is unfolded stays so.
void MoveItem(DataTreeItem &item, int place)
{
    QTreeWidget &tree = *item.treeWidget();
    QList<QTreeWidgetItem *> unfolded;
    // Qt forgets what is unfolded when an item is taken out of the tree, so it is noted before.
    for (QTreeWidgetItemIterator it(&tree); *it; ++it) {
        if ((*it)->isExpanded())
            unfolded << *it;
    }
    // Taking the item out can change the selection; unblocked, ShowSelected would run in the
    // middle of the move. The caller has to select the item again.
    const QSignalBlocker blocker(tree);
    QTreeWidgetItem &siblings = GetSiblings(item);
    // The place counts without the item. In A B C, moving B to place 2 leaves A C and then gives A
    // C B.
    siblings.insertChild(place, siblings.takeChild(siblings.indexOfChild(&item)));
    for (QTreeWidgetItem *folded : std::as_const(unfolded))
        folded->setExpanded(true);
}

// Pages of the layout forget the printers that go with the object.
void ForgetPrinters(TPrintConfigBase &layout, const TPrintConfigBaseObject &object)
{
    if (dynamic_cast<const TPrintDevSetup *>(&object))
        layout.ObjectRemoved(object);
    for (const TPrintConfigBaseObject *child : object.ChildrenOfClass<TPrintConfigBaseObject>())
        ForgetPrinters(layout, *child);
}
} // namespace

// The root is edited in place and must outlive the dialog.
LayoutEditor::LayoutEditor(QObject *owner, TPrintConfigBaseObject &root)
    : TVakForm(owner), m_root(root), m_buttons(new TCVButtonPanel(dsDialog, {btOK, btAbbrechen})), m_tree(new DataTree),
      m_view(new LayoutView), m_propertyPanel(new QWidget), m_addMenu(new QMenu(this))
{
    setObjectName(u"LayoutEditor"_s);
    setWindowTitle(u"!!Drucklayouts"_s);
    // Without changes OnSave is not asked. When it returns false, the dialog stays open with the
    // changes.
    m_buttons->OnClickOk = [this] {
        if (!m_isModified || OnSave())
            accept();
    };

    m_tree->setObjectName(u"Objects"_s);
    m_tree->OnItemText = [](const DataTreeItem &item, int) {
        return TranslateText(item.Get<LayoutItem>()->object.GetTypeCaption()).trimmed();
    };
    m_tree->OnSelect = [this] { ShowSelected(); };
    m_tree->OnActivate = [this](const DataTreeItem &item) { m_isModified |= RenameLayout(item); };
    auto *treeButtons = new QGridLayout;
    auto *addButton = new QPushButton(u"!!Hinzufügen"_s);
    addButton->setObjectName(u"Add"_s);
    addButton->setAutoDefault(false);
    addButton->setMenu(m_addMenu);
    treeButtons->addWidget(addButton, 0, 0);
    const auto add = [&](const QString &name, const QString &caption, int row, int column, const QKeySequence &key,
                         const std::function<void()> &run) {
        QAction *command = AddListCommand(*m_tree, caption, run, key);
        treeButtons->addWidget(NewCommandButton(name, command), row, column);
        return command;
    };
    m_copy = add(u"Copy"_s, u"!!Kopieren"_s, 0, 1, {}, [this] { CopyObject(); });
    m_moveUp = add(u"MoveUp"_s, u"!!Nach oben"_s, 1, 0, Qt::ALT | Qt::Key_Up, [this] { MoveObject(-1); });
    m_moveDown = add(u"MoveDown"_s, u"!!Nach unten"_s, 1, 1, Qt::ALT | Qt::Key_Down, [this] { MoveObject(1); });
    m_delete = add(u"Delete"_s, u"!!Löschen"_s, 2, 0, Qt::Key_Delete, [this] { DeleteObject(); });
    connect(m_addMenu, &QMenu::aboutToShow, this, Guarded(this, &LayoutEditor::FillAddMenu));

    m_view->OnSelect = [this](TPrintPageObject &object) { SelectObject(object); };
    m_view->OnChange = [this] {
        m_isModified = true;
        if (m_properties)
            m_properties->RefreshProperties();
    };

    auto *objects = new QWidget;
    auto *objectLayout = new QVBoxLayout(objects);
    objectLayout->setContentsMargins({});
    objectLayout->addWidget(m_tree, 1);
    objectLayout->addLayout(treeButtons);
    auto *parts = new QSplitter;
    parts->addWidget(objects);
    parts->addWidget(m_view);
    parts->addWidget(m_propertyPanel);
    parts->setSizes({3000, 5000, 5500}); // a ratio
    LayOutDialog(this, nullptr, m_buttons)->addWidget(parts, 1);
    ResizeToText(220, 50);
    PrepareLayout();

    // Of a list, the children stand at the top and the list itself has no item; a root that is no
    // list is the top item itself.
    for (int i = 0; IsList() && i < m_root.GetChildCount(); ++i)
        AddItem(nullptr, m_root.GetChild(i));
    if (!IsList())
        AddItem(nullptr, m_root);
    m_tree->expandAll();
    // Revealing the first item leads to ShowSelected through OnSelect. An empty list has nothing
    // to select, so it is called directly, to switch the commands off.
    if (DataTreeItem *first = m_tree->TopItem(0))
        m_tree->Reveal(*first);
    else
        ShowSelected();
}

LayoutEditor::~LayoutEditor() = default;

void LayoutEditor::SetPreview(const std::function<void(TPrintConfigBase &layout)> &preview)
{
    m_buttons->AddCustomButton(u"Preview"_s, u"!!Druckvorschau"_s, [this, preview] {
        TPrintConfigBaseObject *selected = GetSelected();
        if (TPrintConfigBase *layout = selected ? GetPrintConfigBase(*selected) : nullptr)
            preview(*layout);
    });
    m_buttons->SetCustomButtonsLeft(true);
    TranslateComponentTree(m_buttons);
}

void LayoutEditor::reject()
{
    if (!m_isModified || ConfirmLoss(TranslateText(u"!!Sollen die Änderungen an den Drucklayouts verworfen werden?"_s)))
        TVakForm::reject();
}

TPrintConfigBaseObject *LayoutEditor::GetSelected() const
{
    const DataTreeItem *item = m_tree->GetSelectedItem();
    return item ? &item->Get<LayoutItem>()->object : nullptr;
}

DataTreeItem *LayoutEditor::AddItem(DataTreeItem *parent, TPrintConfigBaseObject &object)
{
    DataTreeItem *item = m_tree->Add(parent, {}, {}, std::make_unique<LayoutItem>(object));
    // The rows and cells of tables are edited with them.
    for (TPrintPropertyObject *child : object.ChildrenOfClass<TPrintPropertyObject>())
        AddItem(item, *child);
    return item;
}

void LayoutEditor::SelectObject(TPrintConfigBaseObject &object)
{
    for (QTreeWidgetItemIterator it(m_tree); *it; ++it) {
        auto *item = static_cast<DataTreeItem *>(*it);
        if (&item->Get<LayoutItem>()->object == &object)
            m_tree->Reveal(*item);
    }
}

void LayoutEditor::ShowSelected()
{
    TPrintConfigBaseObject *object = GetSelected();
    // It may be what has just been changed in it that leads here.
    if (m_properties) {
        // Out of the panel at once, so that the old form is not in the way of the new one, but
        // deleted only when control is back in the event loop.
        m_properties->EmbedInto(nullptr);
        m_properties->deleteLater();
    }
    m_properties = object ? CreateEditForm(*object, this) : nullptr;
    if (m_properties) {
        m_properties->EmbedInto(m_propertyPanel);
        m_properties->OnPropertyChanged = [this] {
            m_isModified = true;
            m_view->ShowObject(GetSelected());
            m_tree->viewport()->update();
        };
    }
    m_view->ShowObject(object);
    const TPrintConfigBaseObject *parent = object ? object->GetParent() : nullptr;
    // Stays -1 at the root or without a selection, and both moves are then off. With three
    // siblings, index 2 can go up but not down, as 2 + 1 is not below 3.
    const int index = parent ? parent->IndexOfComponent(*object) : -1;
    // CopyObject, DeleteObject and MoveObject use the selection and its parent without asking
    // whether they exist; they rely on the commands being off when either is missing.
    m_copy->setEnabled(parent && object->CanAddTo(*parent));
    m_delete->setEnabled(parent);
    m_moveUp->setEnabled(index > 0);
    m_moveDown->setEnabled(index >= 0 && index + 1 < parent->GetChildCount());
}

void LayoutEditor::FillAddMenu()
{
    m_addMenu->clear();
    TPrintConfigBaseObject *selected = GetSelected();
    for (const QString &name : GetPrintClassNames()) {
        // In a list, a layout goes to the root whatever is selected; other objects need a selected
        // one that accepts their class.
        const bool isLayout = IsList() && IsRegisteredPrintClassOf<TPrintConfigBase>(name) && m_root.CanHoldClass(name);
        if (!isLayout && !(selected && selected->AcceptsChildClass(name)))
            continue;
        // Whether an object fits can depend on its place, so a sample of the class is made,
        // prepared for its future parent, asked, and destroyed at the end of the turn.
        const std::unique_ptr<TPrintConfigBaseObject> sample = GetRegisteredPrintClass(name)->create();
        PreparePrintObject(*sample, isLayout ? &m_root : selected);
        if (isLayout || sample->CanAddTo(*selected))
            m_addMenu->addAction(TranslateText(sample->GetTypeCaption()).trimmed(), this,
                                 Guarded([this, name] { AddObject(name); }));
    }
}

void LayoutEditor::AddObject(const QString &className)
{
    const bool isLayout = IsRegisteredPrintClassOf<TPrintConfigBase>(className);
    QString name;
    // Asked before anything is made, so cancelling leaves the list unchanged.
    if (isLayout && !AskLayoutName(name))
        return;
    DataTreeItem *parentItem = isLayout ? nullptr : m_tree->GetSelectedItem();
    TPrintConfigBaseObject *object = CreatePrintObject(className, isLayout ? m_root : *GetSelected());
    if (isLayout)
        static_cast<TPrintConfigBase *>(object)->Name->Value = name;
    m_isModified = true;
    m_tree->Reveal(*AddItem(parentItem, *object));
}

// The copy follows the original, as next year's book follows this year's.
void LayoutEditor::CopyObject()
{
    TPrintConfigBaseObject &object = *GetSelected();
    TPrintConfigBaseObject &parent = *object.GetParent();
    const auto *layout = dynamic_cast<const TPrintConfigBase *>(&object);
    QString name = layout ? layout->Name->Value + " 2"_L1 : QString();
    if (layout && !AskLayoutName(name))
        return;
    TPrintConfigBaseObject &copy = object.CloneInto(parent);
    if (layout)
        static_cast<TPrintConfigBase &>(copy).Name->Value = name;
    m_isModified = true;
    DataTreeItem *item = m_tree->GetSelectedItem();
    // The clone is at the end and moves forward by exchanges with its neighbour, which keeps the
    // others in order. With the original at 1 and the clone at 4, the exchanges 4-3 and 3-2 bring
    // it to 2.
    const int place = parent.IndexOfComponent(object) + 1;
    for (int i = parent.GetChildCount() - 1; i > place; --i)
        parent.ExchangeChildren(i, i - 1);
    DataTreeItem *added = AddItem(static_cast<DataTreeItem *>(item->parent()), copy);
    // The tree is counted by itself, since the rows and cells of tables have no items.
    MoveItem(*added, GetSiblings(*item).indexOfChild(item) + 1);
    m_tree->Reveal(*added);
}

void LayoutEditor::DeleteObject()
{
    TPrintConfigBaseObject &object = *GetSelected();
    DataTreeItem *item = m_tree->GetSelectedItem();
    // What lies in it goes, too, and there is no way back but to leave without saving.
    const QString question = u"!!Soll \"%1\" mit allem, was darin liegt, gelöscht werden?"_s;
    if (object.GetChildCount() > 0 && !ConfirmLoss(TranslateText(question).arg(item->text(0))))
        return;
    TPrintConfigBaseObject &parent = *object.GetParent();
    m_isModified = true;
    // This comes before TakeChild, while the object still leads to its layout.
    ForgetPrinters(*GetPrintConfigBase(object), object);
    // The view and the properties let go of the object before it is taken out. The form can be
    // deleted at once, as the command does not come from it.
    m_view->ShowObject(nullptr);
    delete m_properties;
    m_properties = nullptr;
    // The item goes first, for it leads to the object.
    const std::unique_ptr<TPrintConfigBaseObject> removed = parent.TakeChild(object);
    // This can change the selection and so run ShowSelected, which then counts the siblings
    // without the object. The object itself lives until the function ends.
    delete item;
}

void LayoutEditor::MoveObject(int offset)
{
    TPrintConfigBaseObject &object = *GetSelected();
    TPrintConfigBaseObject &parent = *object.GetParent();
    const int index = parent.IndexOfComponent(object);
    m_isModified = true;
    parent.ExchangeChildren(index, index + offset);
    DataTreeItem *item = m_tree->GetSelectedItem();
    MoveItem(*item, index + offset);
    // The same object is selected as before, so the signals are not needed; but its index is new,
    // and ShowSelected has to set the commands for it.
    const QSignalBlocker blocker(m_tree);
    m_tree->Reveal(*item);
    ShowSelected();
}

#include "moc_layout_editor.cpp"
