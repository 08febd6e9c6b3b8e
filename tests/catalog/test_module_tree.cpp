/*
 * Checks the tree in which the assemblies of the catalogue are opened and selected. Tests add
 * entries to the sample database, set a root, and then open the tree level by level to read it
 * back as one string, or let the view go to an assembly by its number. The selection of the view
 * serves as the result in both cases. Changes to the database reach the tree only after an update,
 * a new root or DatabaseChanged.
 */
#include "catalog/forms/module_tree.h"

#include "support/modal_window.h"
#include "support/sample_forms.h"

namespace
{
class ModuleTree : public SampleForms
{
protected:
    void AddEntry(const QString &assembly, int number, const QString &opens)
    {
        // Running number and sequence number are the same, so the expected order follows from the
        // number alone.
        Insert(RowTable, {{u"K_VARI"_s, assembly},
                          {u"K_LFDNR"_s, QString::number(number)},
                          {u"K_SEQNR"_s, QString::number(number)},
                          {u"K_SACH"_s, opens}});
    }
    // The assemblies that can be reached by opening, each with what lies below it in brackets.
    QString Modules(DataTreeItem &item)
    {
        // Opened before the children are counted, as opening is what brings them in.
        item.setExpanded(true);
        tree.Reveal(item);
        // An item without a node is a mere notice, so its text is shown in angle brackets. For the
        // others the selection is read, which Reveal has just moved to the item.
        const QString module = item.Get<TreeNode>() ? view.GetSelectedModule().number : u'<' + item.text(0) + u'>';
        QString below;
        for (int i = 0; i < item.childCount(); ++i)
            below += Modules(*item.Child(i));
        return below.isEmpty() ? module : module + u'(' + below + u')';
    }

    TFormVakTreeView view{&owner};
    // Must stay behind the view, in which it is looked up.
    DataTree &tree = *view.findChild<DataTree *>();
};
} // namespace

TEST_F(ModuleTree, OpensDownToWhatRepeatsItself)
{
    // Inserted out of order: the tree must show 1, 2, 10 and leave out the part at 3.
    AddEntry(u"T"_s, 2, u"B"_s);
    AddEntry(u"T"_s, 10, u"HY-110"_s);
    AddEntry(u"T"_s, 1, u"A"_s);
    AddEntry(u"T"_s, 3, {}); // a part
    AddEntry(u"B"_s, 1, u"T"_s);
    view.SetRoot({u"T"_s}, u"!!Gesamter Katalog"_s);
    EXPECT_EQ(tree.TopItem(0)->text(0), u"Gesamter Katalog"_s);
    // B opens T again. The repeated T still appears, but holds only the notice, which also ends
    // the recursion of Modules.
    EXPECT_EQ(Modules(*tree.TopItem(0)), u"T(AB(T(<Rekursion entdeckt!>))HY-110)"_s);

    AddEntry(u"B"_s, 2, u"A"_s);
    // Leaves one entry in T and one in B, both with number 2, hence the single line from T through
    // B to A.
    AddFilter(RowTable, u"K_LFDNR"_s, u"2"_s);
    view.SetUseFilter(true);
    view.SetRoot({u"T"_s}, {});
    EXPECT_EQ(Modules(*tree.TopItem(0)), u"T(B(A))"_s);
}

TEST_F(ModuleTree, ShowsWhatWasChangedMeanwhile)
{
    AddEntry(u"T"_s, 2, u"HY-110"_s);
    view.SetRoot({u"T"_s}, u"!!Gesamter Katalog"_s);
    // Added after the tree was built, so it shows only through the update command.
    AddEntry(u"T"_s, 1, u"HY-100"_s);
    Find<QAction>(*view.GetMainPanel(), u"menuItemUpdate"_s).trigger();
    // Nine characters reach just past "HY-100(", so what the sample data holds below it does not
    // matter.
    EXPECT_EQ(Modules(*tree.TopItem(0)).left(9), u"T(HY-100("_s);
    ASSERT_TRUE(view.SelectModule({u"HY-110"_s}));
    EXPECT_TRUE(view.GetSelectedCaption().startsWith(u"HY-110 ("_s)) << view.GetSelectedCaption().toStdString();
}

TEST_F(ModuleTree, LeadsToAnAssembly)
{
    int selections = 0;
    view.SetRoot({u"0"_s}, u"!!Gesamter Katalog"_s);
    // Set after the root, so that only the selections that follow are counted. Passing through the
    // levels above HY-110 must not be reported, only the arrival.
    view.OnSelectionChanged = [&] { ++selections; };
    ASSERT_TRUE(view.SelectModule({u"HY-110"_s}));
    EXPECT_EQ(view.GetSelectedModule(), VersionedKey{u"HY-110"_s});
    EXPECT_TRUE(view.GetSelectedCaption().contains(u"HY-110"_s)) << view.GetSelectedCaption().toStdString();
    EXPECT_EQ(selections, 1);
    // A failed search leaves the former selection in place.
    EXPECT_FALSE(view.SelectModule({u"missing"_s}));
    EXPECT_EQ(view.GetSelectedModule(), VersionedKey{u"HY-110"_s});
    EXPECT_TRUE(view.SelectModule({u"0"_s}));
    EXPECT_EQ(view.GetSelectedModule(), VersionedKey{u"0"_s});

    // Without a connection the selection is empty. After reconnecting, the view returns to its
    // root without another call of SetRoot.
    database.SetConnected(false);
    view.DatabaseChanged();
    EXPECT_EQ(view.GetSelectedModule(), VersionedKey());
    database.SetConnected(true);
    view.DatabaseChanged();
    EXPECT_EQ(view.GetSelectedModule(), VersionedKey{u"0"_s});
}
