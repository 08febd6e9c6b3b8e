/*
 * Drives the part search form as a user would, with typed text, keys and button clicks, and reads
 * the outcome from its result tree. Searches and the lookup of a part's places go on in the
 * background, so the helpers wait in Finish before a test looks at the tree. Tree contents are
 * compared as one string built by Text, in which brackets hold the children of an open item. What
 * the form asks of the host, jumps as well as orders, is gathered in the list asked and compared
 * in order.
 */
#include "search/forms/part_search_page.h"

#include "catalog/viewer_start.h"
#include "hostlink/app_events.h"
#include "support/event_loop.h"
#include "support/sample_forms.h"
#include "support/scripted_user.h"
#include "ui/data_tree.h"
#include "ui/form_helpers.h"

#include <QLabel>
#include <QPushButton>
#include <QTest>

namespace
{
class PartSearchPage : public SampleForms
{
protected:
    PartSearchPage()
    {
        // Orders go into the same list as the host calls that hostLog writes, so one comparison
        // covers both and their order.
        gAppEvents.OnShowParts = [this](TVakForm *, const TVakRecords &parts, bool, bool, const TNavigationPath *) {
            asked << u"order "_s + parts.GetRecord(0).Value(u"M_MATNR"_s);
            return true;
        };
        page = std::make_unique<TFormSearchPart>(&owner);
        page->SetApplySerialFilter(true);
        page->SetConfigKey(u"Plugin\\BrannokStart\\PartsSearch"_s);
        page->SetPageActive(true);
        // The start form reports a filter change before it starts the selected target. Doing the
        // same here shows that the selection outlives that change.
        page->OnStart = [](TFormDetailStartFormBase &started) {
            started.FilterChanged(nullptr); // the start sets the filter first
            EXPECT_TRUE(started.StartSelected());
        };
        page->show();
        page->activateWindow();
    }

    // The first column, in brackets what an open item shows below it.
    static QString Text(const QTreeWidgetItem &parent)
    {
        QStringList texts;
        for (int i = 0; i < parent.childCount(); ++i) {
            const QTreeWidgetItem &item = *parent.child(i);
            texts << item.text(0) + (item.isExpanded() ? u'(' + Text(item) + u')' : QString());
        }
        return texts.join(u' ');
    }
    QString Result() const { return Text(*Tree().invisibleRootItem()); }

    DataTree &Tree() const { return *page->findChild<DataTree *>(u"TreeView"_s); }
    QPushButton &Button(const QString &name) const { return *page->findChild<QPushButton *>(name); }
    // Waits in two steps: the cancel button goes off when the search is over, and the "..." items
    // vanish when the places of opened parts have been found. Checking only the first would let a
    // test read a tree that is still filling.
    void Finish()
    {
        ASSERT_TRUE(WaitUntil([this] { return !Button(u"BtnCancel"_s).isEnabled(); }));
        ASSERT_TRUE(WaitUntil([this] { return !Result().contains(u"..."_s); }));
    }
    // Sets both fields each time, so an empty argument clears what the former search left there.
    void Search(const QString &number, const QString &text)
    {
        for (const auto &[field, value] : {std::pair{u"M_MATNR"_s, number}, {u"M_TEXTNR"_s, text}})
            page->findChild<FieldEdit *>(u"Edit_"_s + field)->SetValue(value);
        auto *edit = page->findChild<FieldEdit *>(u"Edit_M_TEXTNR"_s);
        edit->setFocus();
        // Return reaches the start button only while the focus is in the field and the button is
        // the default one. Both come about through events, so the key has to wait for them.
        ASSERT_TRUE(WaitUntil([&] { return HasFocusWithin(edit) && Button(u"ButtonStart"_s).isDefault(); }));
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_Return);
        Finish();
    }
    // The child is fetched after Finish because the first child is a "..." item until the places
    // are known. The part must have at least one place.
    DataTreeItem &Open(DataTreeItem &item)
    {
        item.setExpanded(true);
        Finish();
        return *item.Child(0);
    }

    std::unique_ptr<TFormSearchPart> page;
    QStringList asked;
    // Has to stay below asked: members are initialised in the order of their declaration, and this
    // one is given that list.
    const HostLog hostLog{asked};
};
} // namespace

TEST_F(PartSearchPage, FindsPartsAndTheirPlaces)
{
    EXPECT_FALSE(Button(u"ButtonStart"_s).isEnabled());
    Search(u"10101"_s, u"ölfilter"_s);
    // A number typed without a wildcard also finds longer ones here: "10101" leads to 1010100 and
    // 1010110. Each comes twice, once as itself and once for the parts it can replace.
    EXPECT_EQ(Result(), u"1010100 1010100 1010110 1010110"_s); // both can also stand in for others
    Search({}, u"spray"_s);
    EXPECT_EQ(Result(), QString());
    EXPECT_TRUE(page->findChild<QWidget *>(u"PanelNotFound"_s)->isVisible());
    Search(u"1010090"_s, {});
    DataTreeItem &part = *Tree().TopItem(0);
    DataTreeItem &machine = Open(part);
    DataTreeItem &engine = Open(machine);
    EXPECT_EQ(Result(), u"1010090(HL.20(MO-100) HL.25 KM.10)"_s);

    // Opening items selects no place, so there is nothing to go to yet.
    EXPECT_FALSE(Button(u"ButtonGoTo"_s).isEnabled());
    Tree().Reveal(engine);
    // The target of a place further down still names the machine at the top of its branch as the
    // node.
    EXPECT_EQ(page->GetSelectedTarget().node.number, u"HL.20"_s);
    Button(u"ButtonGoTo"_s).click();
    Tree().Reveal(machine);
    Button(u"ButtonGoTo"_s).click();
    // The first two entries come from the one click on the engine: the machine, then the assembly
    // with the part in it. The click on the machine adds only the last entry.
    EXPECT_EQ(asked, (QStringList{u"BP\tHL.20\t\tMO-100\t"_s, u"E\tMO-100\t\t1010090\t"_s, u"BP\tHL.20\t"_s}));
}

TEST_F(PartSearchPage, LeavesOutWhatTheHostHides)
{
    hostLog.SetTextList(u"PARTS_LIST"_s, {u"MAT.M_TEXTNR"_s});
    // The key is the same as in the constructor. It is set again because the fields were already
    // made there, before the host's list existed.
    page->SetConfigKey(u"Plugin\\BrannokStart\\PartsSearch"_s);
    EXPECT_TRUE(page->findChild<FieldEdit *>(u"Edit_M_MATNR"_s));
    EXPECT_FALSE(page->findChild<FieldEdit *>(u"Edit_M_TEXTNR"_s));
}

TEST_F(PartSearchPage, OrdersWhatCanBeOrdered)
{
    Search(u"10100*"_s, {});
    // The second search must replace the result of the first, otherwise the first item would be
    // another part than the one ordered below.
    Search(u"1010100"_s, {});
    Tree().Reveal(*Tree().TopItem(0));
    Button(u"btnOrder"_s).click();
    EXPECT_EQ(asked, QStringList(u"order 1010100"_s));
    Search(u"1010090"_s, {});
    Tree().Reveal(*Tree().TopItem(0));
    // The button depends on the selected part: 1010090 exists but can't be ordered.
    EXPECT_FALSE(Button(u"btnOrder"_s).isEnabled());
}

TEST_F(PartSearchPage, ForgetsThePlacesOfOtherMachines)
{
    Search(u"1010090"_s, {});
    Open(*Tree().TopItem(0));
    database.DeleteRecords(u"STRUKT"_s, {u"S_KVARI"_s}, {u"HL.20"_s});
    page->FilterChanged(nullptr);
    // The filter change closes the part and drops the places found before. Opening it again looks
    // them up anew, now without the deleted rows for HL.20.
    ASSERT_TRUE(WaitUntil([this] { return Result() == "1010090"_L1; }));
    Open(*Tree().TopItem(0));
    EXPECT_EQ(Result(), u"1010090(Gesamter Katalog HL.25 KM.10)"_s);
}

TEST_F(PartSearchPage, GoesOnAfterTheCatalogueWasChangedWhilePlacesAreLookedFor)
{
    Search(u"1010090"_s, {});
    DataTreeItem &part = *Tree().TopItem(0);
    part.setExpanded(true);
    // Read without waiting, so that the placeholder is still there. It gets selected next, and the
    // filter changes while the places are being looked for.
    ASSERT_EQ(Result(), u"1010090(...)"_s);
    Tree().Reveal(*part.Child(0));
    page->FilterChanged(nullptr);
    // The selected placeholder goes away when the places arrive, and the selection has to move on
    // to the first of them.
    ASSERT_TRUE(WaitUntil([this] { return Tree().GetSelectedItem()->text(0) == "MO-100"_L1; })) << "the first place";

    TVakRecord other;
    database.GetRecord(other, u"MAT"_s, {u"M_MATNR"_s}, {u"1010090"_s});
    // A copy under another number changes the catalogue without matching the search for 1010090,
    // so the result must stay the same.
    other.SetValue(u"M_MATNR"_s, u"1010080"_s);
    database.InsertRecord(u"MAT"_s, other, nullptr);
    page->FilterChanged(nullptr);
    // Filter change and new search follow directly on each other, so the selection has to be found
    // again through both.
    page->SearchAgain();
    ASSERT_TRUE(WaitUntil([this] { return Tree().GetSelectedItem()->text(0) == "MO-100"_L1; }));
    EXPECT_EQ(Result(), u"1010090(HL.20(MO-100) HL.25 KM.10)"_s);
}

TEST_F(PartSearchPage, FindsMachinesWithoutAStructure)
{
    database.DeleteRecords(u"STRUKT"_s, {u"S_TYP"_s}, {u"K"_s});
    // With neither these rows nor root nodes there is no structure to arrange machines by, so they
    // have to stand directly below the part.
    WriteStrukturRootNodes(config, {});
    Search(u"1010090"_s, {});
    DataTreeItem &machine = Open(*Tree().TopItem(0));
    EXPECT_EQ(Result(), u"1010090(HL.20 HL.25 KM.10)"_s);
    Tree().Reveal(machine);
    Button(u"ButtonGoTo"_s).click();
    EXPECT_EQ(asked, QStringList(u"BP\tHL.20\t"_s));
}

TEST_F(PartSearchPage, LeadsWithEnterFromAPartToItsFirstPlace)
{
    Search(u"1010090"_s, {});
    QTest::keyClick(QApplication::focusWidget(), Qt::Key_Down); // from the field to the result
    // Return on a part does three things: it opens the part, opens the first machine and selects
    // the first place in it. Then the button for going there becomes the default, so a second
    // Return would jump.
    QTest::keyClick(&Tree(), Qt::Key_Return);
    Finish();
    ASSERT_TRUE(WaitUntil([this] { return Button(u"ButtonGoTo"_s).isDefault(); }));
    EXPECT_EQ(Result(), u"1010090(HL.20(MO-100) HL.25 KM.10)"_s);
    EXPECT_EQ(Tree().GetSelectedItem()->text(0), u"MO-100"_s);
    // The place stays when the filter changes, and what is typed there is the next search.
    page->FilterChanged(nullptr);
    Finish();
    ASSERT_TRUE(WaitUntil([this] { return Tree().GetSelectedItem()->text(0) == "MO-100"_L1; }));
    // Keys typed in the tree go to the number field and begin a new entry. That is why the checks
    // below expect "2" and then "3" and not "12" and "123".
    QTest::keyClicks(&Tree(), u"1"_s);
    EXPECT_EQ(page->findChild<FieldEdit *>(u"Edit_M_MATNR"_s)->GetValue(), u"1"_s);
    Tree().setFocus();
    QApplication::setActiveWindow(nullptr); // another program has come to the front
    QTest::keyClicks(&Tree(), u"2"_s);
    EXPECT_EQ(page->findChild<FieldEdit *>(u"Edit_M_MATNR"_s)->GetValue(), u"2"_s);
    Button(u"ButtonStart"_s).setFocus(); // as the button was with which the former part was ordered
    QTest::keyClicks(&Button(u"ButtonStart"_s), u"3"_s);
    EXPECT_EQ(page->findChild<FieldEdit *>(u"Edit_M_MATNR"_s)->GetValue(), u"3"_s);
}

TEST_F(PartSearchPage, SaysWhatReplacesAPart)
{
    // The label speaks about the selected item, so the item has to be revealed before the label is
    // read.
    const auto said = [this](int item) {
        Tree().Reveal(*Tree().TopItem(item));
        return page->findChild<QLabel *>(u"lblReplacement"_s)->text();
    };
    Search(u"1010090"_s, {});
    EXPECT_EQ(said(0), u"Kann ersetzt werden durch: 1010100 Ölfilter"_s);
    Search(u"2050190"_s, {});
    // Several parts can replace one together: they are joined by a plus sign, with the quantity in
    // front when it is more than one, and the assembly to which the replacement is limited in
    // brackets.
    EXPECT_EQ(said(0), u"Kann ersetzt werden durch: 2050200 Kolbendichtung 50 mm + 2 × 2050300 Führungsring 50 mm "
                       "(nur in HY-131 Kolben mit Dichtungen)"_s);
    Search(u"1010110"_s, {});
    EXPECT_EQ(said(0), QString());
    // The second item for the same number stands for the part as a replacement, so it shows a hint
    // where the first one stays empty.
    EXPECT_EQ(said(1), u"Hier steht, wo dieses Teil ein anderes ersetzen kann."_s);
}

TEST_F(PartSearchPage, CanBeStopped)
{
    page->StartSearch(); // all parts
    EXPECT_TRUE(page->IsSearching());
    // The click ends the search at once, without a turn of the event loop. Finish then lets
    // whatever is still on its way run out.
    Button(u"BtnCancel"_s).click();
    EXPECT_FALSE(page->IsSearching());
    Finish();

    // An error is shown once.
    page->StartSearch();
    ScriptedUser user;
    user.Expect({});
    // Setting the filter after the start is early enough, as results are only worked on once
    // Finish runs the event loop. It throws for any record it gets, yet one message is all that
    // may appear.
    page->OnResultFilter = [](const TVakRecord &) -> bool { throw CVException(u"no"_s); };
    Finish();
    EXPECT_EQ(user.shown, QStringList(u"no"_s));
}
