/*
 * Checks the structure tree by turning it into text: Nodes() opens every item and writes one line
 * for each, indented by level and with the state of its box. Click() and Item() use the same walk
 * to reach nodes that have not been read yet. The tests compare this text, the nodes reported as
 * selected and the label of missing nodes, with one and with several nodes allowed. The tree is
 * filled from the sample rows and from what a test inserts before it calls LoadStructure.
 */
#include "serialstart/structure_tree.h"

#include "db/plugin_filter.h"

#include "support/sample_forms.h"

#include <QCheckBox>
#include <QLabel>

namespace
{
using Keys = QList<VersionedKey>;

class StructureTree : public SampleForms
{
protected:
    void InsertEntry(const QString &node, const QString &number, const QString &opens, const QString &type = u"S"_s)
    {
        Insert(u"STRUKT"_s, {{u"S_KNOTEN"_s, node},
                             {u"S_LFDNR"_s, number},
                             {u"S_SEQNR"_s, u"1"_s},
                             {u"S_VKNOTEN"_s, opens},
                             {u"S_TYP"_s, type}});
    }
    // All nodes that can be reached by opening, each with the state of its box: x, - and o for ticked, grey and not.
    QString Nodes(DataTreeItem &item, int level = 0)
    {
        const auto *node = item.Get<TNodeObject>();
        if (!node)
            return u"?"_s;
        // Without multiple selection an item has no box and the value is invalid, so only its name
        // is written. Otherwise the number of the state is the index below: 0 for unticked, 1 for
        // grey, 2 for ticked.
        const QVariant box = item.data(0, Qt::CheckStateRole);
        QString text = QString(level, u' ') + node->opens.number;
        if (box.isValid())
            text += QStringList{u" o"_s, u" -"_s, u" x"_s}.at(box.toInt());
        // Must come before childCount(), as children are read on opening. The recursion ends
        // although nodes may lie in themselves, because the tree gives a repeated node no
        // children.
        item.setExpanded(true);
        for (int i = 0; i < item.childCount(); ++i)
            text += u'\n' + Nodes(*item.Child(i), level + 1);
        return text;
    }
    QString Nodes() { return Nodes(*tree.TopItem(0)); }
    DataTreeItem &Item(const QString &node)
    {
        // Called for its side effect: it opens the whole tree, so that the iterator also meets
        // items that were not read before. A node that occurs several times gives its first item.
        Nodes();
        for (QTreeWidgetItemIterator it(&tree); *it; ++it) {
            auto *item = static_cast<DataTreeItem *>(*it);
            if (item->Get<TNodeObject>()->opens.number == node)
                return *item;
        }
        throw std::runtime_error("no such node");
    }
    void Click(const QString &node)
    {
        DataTreeItem &item = Item(node);
        // A grey box becomes ticked, as only a fully ticked one is unticked. OnCheck is called by
        // hand because SetCheck does not stand for a click of the user.
        item.SetCheck(item.checkState(0) == Qt::Checked ? Qt::Unchecked : Qt::Checked);
        tree.OnCheck(item, 0);
    }
    QString Missing() const
    {
        const auto &label = *view.GetMainPanel()->findChild<QLabel *>(u"lblMissing"_s);
        // Only the names after the first colon are returned, so the tests do not depend on the
        // words before it.
        return label.isHidden() ? QString() : label.text().section(u": "_s, 1);
    }

    TVakStructTreeView view{&owner};
    // Taken from the view, so it has to be declared after it.
    DataTree &tree = *view.GetMainPanel()->findChild<DataTree *>();
};
} // namespace

TEST_F(StructureTree, TicksWhatLiesBelow)
{
    view.LoadStructure();
    view.SetMultiSelect(true);
    EXPECT_FALSE(view.HasSelection());
    DataTreeItem &all = *tree.TopItem(0)->Child(0);
    all.SetCheck(Qt::Checked); // before anything below is read
    tree.OnCheck(all, 0);
    // Everything below ALL took over its tick when it was read, so this click unticks HL.25 and
    // turns LT, ALL and the root grey.
    Click(u"HL.25"_s);
    EXPECT_EQ(Nodes(), u"0 -\n"
                       " ALL -\n"
                       "  LT -\n"
                       "   HL.20 x\n"
                       "   HL.25 o\n"
                       "   RL.40 x\n"
                       "  KT x\n"
                       "   KM.10 x\n"
                       " Stuel o\n"
                       " EDOKU o\n"
                       " DOKU o"_s);
    // Only the topmost ticked node of a branch is reported: KT stands for KM.10, while LT is grey
    // and its ticked children are named one by one.
    const Keys chosen = {{u"HL.20"_s}, {u"RL.40"_s}, {u"KT"_s}};
    EXPECT_EQ(view.GetSelectedNodes(), chosen);

    // The same again in another tree.
    const QString nodes = Nodes();
    view.LoadStructure();
    view.ShowRootNodes(chosen);
    EXPECT_EQ(Nodes(), nodes);
    view.ShowRootNodes({{u"LT"_s}}); // nothing of the former ones stays
    EXPECT_EQ(view.GetSelectedNodes(), Keys{{u"LT"_s}});
    // LT and KT are now both ticked, which ticks ALL and leaves it as the only answer. The root
    // stays grey because its other children are not ticked.
    Click(u"KT"_s);
    EXPECT_EQ(view.GetSelectedNodes(), Keys{{u"ALL"_s}});

    view.SetMultiSelectOptionVisible(false);
    EXPECT_FALSE(view.GetMultiSelect());
    EXPECT_FALSE(Nodes().contains(u" o"_s));
    tree.Reveal(Item(u"LT"_s));
    EXPECT_EQ(view.GetSelectedNodes(), Keys{{u"LT"_s}});
    // Switching to several nodes again ticks the item that was selected, so the choice survives
    // the change of mode.
    view.GetMainPanel()->findChild<QCheckBox *>()->click();
    EXPECT_EQ(view.GetSelectedNodes(), Keys{{u"LT"_s}});
}

// What is missing must not become the whole catalogue.
TEST_F(StructureTree, NamesMissingStartNodes)
{
    // These two rows exist but open only each other. No way leads to them from the root, so island
    // counts as missing.
    InsertEntry(u"lost"_s, u"1"_s, u"island"_s);
    InsertEntry(u"island"_s, u"1"_s, u"lost"_s);
    AddFilter(u"STRUKT"_s, u"S_WERK"_s, u"01"_s);
    view.LoadStructure();
    for (const bool several : {false, true}) {
        view.SetMultiSelect(several);
        // A list with one empty key means the root, whereas an empty list selects nothing. Of
        // several nodes those found are selected and the others named in the order given, with the
        // version behind the number if there is one.
        const struct {
            Keys nodes, selected;
            QString missing;
        } cases[] = {
            {{{u"RL.40"_s}}, {{u"RL.40"_s}}, {}},
            {{{u"gone"_s, u"A"_s}}, {}, u"gone A"_s},
            {{{u"KM.10"_s}}, {}, u"KM.10"_s}, // hidden by the filter
            {{{u"island"_s}}, {}, u"island"_s},
            {{{u"HL.20"_s}, {u"gone"_s}, {u"KT"_s}}, {{u"HL.20"_s}}, u"gone, KT"_s},
            {{{u"0"_s}}, {{u"0"_s}}, {}},
            {{{}}, {{u"0"_s}}, {}},
            {{}, {}, {}},
        };
        for (const auto &c : cases) {
            view.ShowRootNodes(c.nodes);
            EXPECT_EQ(view.GetSelectedNodes(), c.selected) << several << qPrintable(c.missing);
            EXPECT_EQ(Missing(), c.missing);
        }
    }
}

TEST_F(StructureTree, KeepsBoxesThatTheCustomerLocks)
{
    struct Customer : TBaseFilterWrapper {
        bool IsStructNodeCheckable(const VersionedKey &node, const QString &, const VersionedKey &opened,
                                   QString &hint) override
        {
            hint = u"in "_s + node.number;
            return opened.number != "LT"_L1;
        }
    };
    RegisterFilterWrapperClass([] { return std::make_unique<Customer>(); });
    InstallPluginFilter([]() -> TVakDbsBase * { return nullptr; });
    // The registration holds for the whole program, so it is undone even if the test ends early,
    // or later tests would meet this customer.
    const auto remove = qScopeGuard([] {
        RemovePluginFilter();
        RegisterFilterWrapperClass({});
    });
    view.LoadStructure();
    view.SetMultiSelect(true);
    // Ticking ALL passes over the locked LT and all that lies in it, so ALL can only become grey.
    // Unticking and ticking KT must lead back to the same state.
    Click(u"ALL"_s);
    Click(u"KT"_s);
    Click(u"KT"_s);
    EXPECT_EQ(Item(u"LT"_s).toolTip(0), u"in ALL"_s);
    EXPECT_FALSE(Item(u"LT"_s).IsCheckEnabled());
    EXPECT_EQ(Nodes().section(u'\n', 1, 7), u" ALL -\n"
                                            "  LT o\n"
                                            "   HL.20 o\n"
                                            "   HL.25 o\n"
                                            "   RL.40 o\n"
                                            "  KT x\n"
                                            "   KM.10 x"_s);
}

TEST_F(StructureTree, ShowsNodesInTheirOrderAndNoneTwice)
{
    // Inserted as 10 and 9 but expected as 9 and 10, since the order goes by value and not by
    // text.
    for (const QString &number : {u"10"_s, u"9"_s})
        InsertEntry(u"X"_s, number, u"N"_s + number);
    InsertEntry(u"X"_s, u"11"_s, {}, u"K"_s);
    // X lies in N9 and N10 in itself. Each is shown once more below and not opened again, which
    // keeps the tree finite.
    InsertEntry(u"N9"_s, u"1"_s, u"X"_s);
    InsertEntry(u"N10"_s, u"1"_s, u"N10"_s);
    view.LoadStructure({u"X"_s}, {});
    EXPECT_EQ(Nodes(), u"X\n N9\n  X\n N10\n  N10"_s);
    view.LoadStructure({u"X"_s}, {.allTypes = true});
    EXPECT_EQ(tree.TopItem(0)->childCount(), 3);

    // Pictures stand side by side.
    const auto widthOf = [&](const QString &icon) {
        Insert(u"STRUKT"_s, {{u"S_KNOTEN"_s, icon}, {u"S_VKNOTEN"_s, u"N"_s}, {u"S_ICON"_s, icon}});
        view.LoadStructure({icon}, {});
        // The picture is set only when the item is loaded, which is done here by hand. Without a
        // picture the width is 0.
        tree.OnLoad(*tree.TopItem(0)->Child(0));
        return tree.TopItem(0)->Child(0)->data(0, Qt::DecorationRole).value<QPixmap>().width();
    };
    const int one = widthOf(u"HL"_s);
    EXPECT_GT(one, 0);
    EXPECT_EQ(widthOf(u"HL,RL"_s), one + widthOf(u"RL"_s));
    EXPECT_EQ(widthOf(u"gone"_s), 0);

    // Without a root the first item is what lies in the node.
    const auto firstShown = [this] { return tree.model()->index(0, 0, tree.rootIndex()); };
    view.LoadStructure({u"LT"_s}, {.withRoot = false});
    EXPECT_TRUE(tree.rootIndex().isValid());
    view.SetMultiSelect(true);
    // LT is the hidden root of the view, so its three ticked children are reported themselves and
    // not summed up as LT, which cannot be selected either.
    for (const QString &node : {u"HL.20"_s, u"HL.25"_s, u"RL.40"_s})
        EXPECT_TRUE(view.SelectNode({node}, true));
    EXPECT_EQ(view.GetSelectedNodes(), (Keys{{u"HL.20"_s}, {u"HL.25"_s}, {u"RL.40"_s}}));
    EXPECT_FALSE(view.SelectNode({u"LT"_s}, true));
    EXPECT_TRUE(view.SelectNode({}, false));
    EXPECT_EQ(tree.currentIndex(), firstShown());
    // Nothing lies in this node, so hiding it would leave an empty view; the top item is shown
    // instead.
    view.LoadStructure({u"HL.20"_s}, {.withRoot = false}); // a machine
    EXPECT_FALSE(tree.rootIndex().isValid());
    EXPECT_EQ(firstShown().data(), u"gesamte Struktur"_s);
}
