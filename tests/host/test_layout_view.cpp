/*
 * Checks the editing of print layouts at two levels. LayoutView gets simulated mouse drags, and
 * the positions in the print objects are compared with worked-out rectangles. LayoutEditor is
 * operated through its tree and its buttons, found by object name, and the layout objects are read
 * afterwards. The tests keep references and pointers into the layouts, so they see directly what
 * the editor changes.
 */
#include "catalogprint/catalogue_config.h"
#include "host/authoring/layout_editor.h"
#include "host/authoring/layout_view.h"
#include "print/text_object.h"
#include "support/sample_forms.h"
#include "support/scripted_user.h"
#include "ui/data_tree.h"

#include <QTest>

TEST(LayoutView, MovesAndSizesWhatIsDragged)
{
    const auto layout = MakePrintObject<TPrintConfig>();
    auto &page = layout->AddChild<TPrintSection>().AddChild<TPrintPage>();
    auto &text = page.AddChild<TPrintDataTextObject>();
    // A reference, so the comparisons below see what a drag writes. Positions count tenths of a
    // millimetre: 500 is 50 mm.
    TPrintPosition &position = text.Pos->Position;
    position = {.X = 500, .Y = 500, .Width = 1000, .Height = 1000};
    LayoutView view;
    // The page of 210 x 297 mm has a margin of 10 pixels on every side, hence 230 x 317 and the
    // corner at (10, 10).
    view.resize(230, 317); // a pixel is a millimetre
    view.ShowObject(&page);
    int changes = 0;
    // Pressing on the text selects it, and the view must then show it as the selected object.
    view.OnSelect = [&](TPrintPageObject &object) { view.ShowObject(&object); };
    view.OnChange = [&] { ++changes; };
    const auto drag = [&](QPoint from, QPoint to) {
        QTest::mousePress(&view, Qt::LeftButton, {}, from);
        QTest::mouseMove(&view, to);
        QTest::mouseRelease(&view, Qt::LeftButton, {}, to);
    };
    const QPoint corner(10, 10);
    // Seized inside, the text moves: 20 pixels right and 10 up turn (500, 500) into (700, 400),
    // and the size stays.
    drag(corner + QPoint(100, 100), corner + QPoint(120, 90));
    EXPECT_EQ(position.GetRect(), QRectF(700, 400, 1000, 1000));
    // (170, 140) is the lower right corner, 700 + 1000 and 400 + 1000. Pulling it by (-20, 20)
    // changes the size to 800 x 1200 and leaves the position alone.
    drag(corner + QPoint(170, 140), corner + QPoint(150, 160));
    EXPECT_EQ(position.GetRect(), QRectF(700, 400, 800, 1200));
    // At the upper left corner the opposite edge stays: X grows by 100, the width shrinks by 100,
    // and the right edge remains at 1500.
    drag(corner + QPoint(70, 40), corner + QPoint(80, 40));
    EXPECT_EQ(position.GetRect(), QRectF(800, 400, 700, 1200));
    // One change for a whole drag, not one for every mouse event.
    EXPECT_EQ(changes, 3);
    // It stays on the page.
    drag(corner + QPoint(100, 100), corner + QPoint(300, 400));
    // The move would lead to (2800, 3400). It ends at 2100 - 700 = 1400 and 2970 - 1200 = 1770,
    // with the size kept.
    EXPECT_EQ(position.GetRect(), QRectF(1400, 1770, 700, 1200));
    // The lower right corner now coincides with that of the page, so pulling it outwards changes
    // nothing.
    drag(corner + QPoint(210, 297), corner + QPoint(300, 400));
    EXPECT_EQ(position.GetRect(), QRectF(1400, 1770, 700, 1200));

    // The selected text is painted above another one that lies in the same place.
    auto &other = page.AddChild<TPrintDataTextObject>();
    other.Pos->Position = {.X = 1400, .Y = 1770, .Width = 700, .Height = 1200};
    // Both texts lie under the mouse; the selected one must take the drag and move by -100 in both
    // directions.
    drag(corner + QPoint(170, 220), corner + QPoint(160, 210));
    EXPECT_EQ(position.GetRect(), QRectF(1300, 1670, 700, 1200));
    EXPECT_EQ(other.Pos->Position.X, 1400);
}

TEST_F(SampleForms, CopiesOfPagesFollowThemAndNothingUnfolds)
{
    RegisterPrintClasses();
    const auto layouts = MakePrintObject<TPrintConfigList>();
    auto &section = layouts->AddChild<TPrintConfig>().AddChild<TPrintSection>();
    for (const QString &name : {u"1"_s, u"2"_s}) {
        auto &page = section.AddChild<TPrintPage>();
        page.Name->Value = name;
        page.AddChild<TPrintDataTextObject>();
    }
    LayoutEditor editor(&owner, *layouts);
    auto &tree = *editor.findChild<DataTree *>(u"Objects"_s);
    QTreeWidgetItem *pages = tree.TopItem(0)->child(0);
    // Folded on purpose: copying and moving must not open it again. Reveal then selects this page
    // for the buttons.
    pages->child(0)->setExpanded(false);
    tree.Reveal(*static_cast<DataTreeItem *>(pages->child(0)));
    const auto click = [&](const QString &button) {
        editor.findChild<QPushButton *>(button)->click();
        QStringList names;
        // A page is written as its name and its number of children, so "21" is page 2 with one
        // text. The list comes from the section, not from the tree.
        for (const TPrintPage *page : section.ChildrenOfClass<TPrintPage>())
            names << page->Name->Value + QString::number(page->GetChildCount());
        return names.join(u' ');
    };
    // The copy follows its original directly, keeps its name, brings its text along and is
    // selected.
    EXPECT_EQ(click(u"Copy"_s), u"11 11 21"_s);
    EXPECT_EQ(pages->indexOfChild(tree.GetSelectedItem()), 1);
    EXPECT_EQ(click(u"MoveDown"_s), u"11 21 11"_s);
    EXPECT_EQ(pages->indexOfChild(tree.GetSelectedItem()), 2);
    // Page 1 is still folded. Page 2, now at index 1 because the copy moved past it, is still
    // open.
    EXPECT_FALSE(pages->child(0)->isExpanded());
    EXPECT_TRUE(pages->child(1)->isExpanded());
}

// Not those of other layouts, whose printers may have the same name.
TEST_F(SampleForms, PagesForgetThePrintersThatAreDeleted)
{
    const auto layouts = MakePrintObject<TPrintConfigList>();
    std::vector<TPrintPage *> pages;
    // Both layouts get a printer "Laser" and a page that refers to it by that name, so a search by
    // name alone would hit both pages.
    for (const QString &name : {u"A"_s, u"B"_s}) {
        auto &layout = layouts->AddChild<TPrintConfig>();
        layout.Name->Value = name;
        auto &setup = layout.AddChild<TPrintDeviceList>().AddChild<TPrintPaperDevice>().AddChild<TPrintDevSetup>();
        setup.Setup->Value.PrinterName = u"Laser"_s;
        pages.push_back(&layout.AddChild<TPrintSection>().AddChild<TPrintPage>());
        pages.back()->SpecialPrinter->Value = u"Laser"_s;
    }
    LayoutEditor editor(&owner, *layouts);
    auto &tree = *editor.findChild<DataTree *>(u"Objects"_s);
    tree.Reveal(*static_cast<DataTreeItem *>(tree.TopItem(1)->child(0))); // all devices
    ScriptedUser user;
    // The answer is laid down before the click, as the question comes up during it. With no, the
    // page keeps its printer.
    user.Expect(u"mit allem, was darin liegt"_s, mbNo);
    editor.findChild<QPushButton *>(u"Delete"_s)->click();
    EXPECT_EQ(pages[1]->SpecialPrinter->Value, u"Laser"_s);
    user.Expect(u"mit allem, was darin liegt"_s, mbYes);
    editor.findChild<QPushButton *>(u"Delete"_s)->click();
    // Layout B lost its devices, so its page is cleared; the page of A still names its own
    // "Laser".
    EXPECT_EQ(pages[0]->SpecialPrinter->Value, u"Laser"_s);
    EXPECT_EQ(pages[1]->SpecialPrinter->Value, QString());
}
