#include "catalogprint/catalogue_config.h"
#include "host/authoring/layout_view.h"
#include "print/text_object.h"

#include <QTest>

#include <gtest/gtest.h>

TEST(LayoutView, MovesAndSizesWhatIsDragged)
{
    const auto layout = MakePrintObject<TPrintConfig>();
    auto &page = layout->AddChild<TPrintSection>().AddChild<TPrintPage>();
    auto &text = page.AddChild<TPrintDataTextObject>();
    TPrintPosition &position = text.Pos->Position;
    position = {.X = 500, .Y = 500, .Width = 1000, .Height = 1000};
    LayoutView view;
    view.resize(230, 317); // a pixel is a millimetre
    view.ShowObject(&page);
    int changes = 0;
    view.OnSelect = [&](TPrintPageObject &object) { view.ShowObject(&object); };
    view.OnChange = [&] { ++changes; };
    const auto drag = [&](QPoint from, QPoint to) {
        QTest::mousePress(&view, Qt::LeftButton, {}, from);
        QTest::mouseMove(&view, to);
        QTest::mouseRelease(&view, Qt::LeftButton, {}, to);
    };
    const QPoint corner(10, 10);
    drag(corner + QPoint(100, 100), corner + QPoint(120, 90));
    EXPECT_EQ(position.GetRect(), QRectF(700, 400, 1000, 1000));
    drag(corner + QPoint(170, 140), corner + QPoint(150, 160));
    EXPECT_EQ(position.GetRect(), QRectF(700, 400, 800, 1200));
    drag(corner + QPoint(70, 40), corner + QPoint(80, 40));
    EXPECT_EQ(position.GetRect(), QRectF(800, 400, 700, 1200));
    EXPECT_EQ(changes, 3);
}
