/*
 * Shows a modal dialog around a catalogue tree and hands back what was picked. Each function
 * builds a TreeDialog on the stack, gives its tree the root before it selects the caller's present
 * value, and passes Run a test for what may be chosen. Run ties that test to the OK button. The
 * caller's argument is written only after Run has returned true, from the selection that the tree
 * still holds while the dialog lives.
 */
#include "serialstart/selection_dialogs.h"

#include "catalog/forms/module_tree.h"
#include "serialstart/chapter_tree.h"
#include "serialstart/schematics_tree.h"
#include "ui/dialog_frame.h"

namespace
{
// A dialog around one of the catalogue's trees.
template <typename Tree>
class TreeDialog : public TVakForm
{
public:
    TreeDialog(QObject *owner, const QString &name, const QString &caption)
        : TVakForm(owner), tree(new Tree(this)), m_buttons(new TCVButtonPanel(dsDialog, {btOK, btAbbrechen}))
    {
        setObjectName(name);
        setWindowTitle(caption);
        auto *panel = new QWidget;
        panel->setObjectName(u"PanelTree"_s);
        tree->EmbedInto(panel);
        LayOutDialog(this, nullptr, m_buttons)->addWidget(panel);
        PrepareLayout();
        ResizeToText(70, 30);
    }

    // OK is there only for what can be chosen: trees also hold notes.
    bool Run(const std::function<bool()> &canChoose)
    {
        QPushButton *ok = m_buttons->GetButton(btOK);
        // Copies canChoose, because the connection lives as long as the dialog while the parameter
        // may refer to a temporary of the caller.
        auto update = Guarded([=] { ok->setEnabled(canChoose()); });
        connect(qobject_cast<DataTree *>(tree->GetMainPanel()), &QTreeWidget::itemSelectionChanged, this, update);
        // The signal tells only of later changes, so the selection made before Run has to be
        // tested here.
        update();
        return ShowModal();
    }
    // Clicks the button instead of closing the dialog: click() does nothing on a disabled button,
    // so a double click cannot get round the test in Run.
    void Accept() { m_buttons->GetButton(btOK)->click(); }

    Tree *const tree;

private:
    TCVButtonPanel *const m_buttons;
};
} // namespace

bool SelectDokuKapitel(QObject *owner, TDokuKapitelPosition &position, const ChapterChoice &choice)
{
    TreeDialog<TVakKapitelTreeView> dialog(owner, u"FormDlgSelectDoku"_s, u"!!Wählen Sie das gewünschte Kapitel"_s);
    TVakKapitelTreeView &tree = *dialog.tree;
    tree.SetApplyFilter(choice.useFilter);
    tree.SetStartPosition(choice.root, choice.language);
    tree.SelectPosition(position);
    const auto canChoose = [&] {
        const TDokuKapitelPosition chosen = choice.chaptersOnly ? tree.GetSelectedNode() : tree.GetSelectedPosition();
        return !chosen.GetPositionKey().IsEmpty();
    };
    if (!dialog.Run(canChoose))
        return false;
    position = tree.GetSelectedPosition();
    return true;
}

bool SelectBaugruppe(QObject *owner, VersionedKey &module, const AssemblyChoice &choice)
{
    TreeDialog<TFormVakTreeView> dialog(owner, u"FormDlgSelectBaugruppe"_s, u"!!Wählen Sie die gewünschte Baugruppe"_s);
    TFormVakTreeView &tree = *dialog.tree;
    tree.SetUseFilter(choice.useFilter);
    tree.SetRoot(choice.root, dialog.GetRootNodeCaption(choice.language));
    tree.SelectModule(module);
    if (!dialog.Run([&] { return !tree.GetSelectedModule().IsEmpty(); }))
        return false;
    module = tree.GetSelectedModule();
    return true;
}

bool SelectSchematic(QObject *owner, TEDocuPosition &position, const SchematicChoice &choice)
{
    TreeDialog<TFormEDocuSchematicsTree> dialog(owner, u"FormEDocuDlgSelectSchematic"_s,
                                                u"!!Wählen Sie den gewünschten Schaltplan"_s);
    TFormEDocuSchematicsTree &tree = *dialog.tree;
    tree.SetRootPosition(choice.root);
    tree.SelectPosition(position);
    tree.OnDblClick = [&] { dialog.Accept(); };
    const auto canChoose = [&] {
        // An entry that shows no diagram passes with allowPositions and fails without it, as its
        // schematic key is empty.
        return choice.allowPositions ? tree.GetSelectedPosition().has_value() : !tree.GetSelectedSchematic().IsEmpty();
    };
    if (!dialog.Run(canChoose))
        return false;
    // Dereferenced without a test: with allowPositions, OK was enabled only while there was a
    // value.
    position = *tree.GetSelectedPosition();
    return true;
}
