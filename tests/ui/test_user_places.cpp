/*
 * Checks that a splitter comes back as the user left it, by making the same window three times.
 * Each window is hidden before the next one appears, and the width of its left part is compared
 * with what the one before had.
 */
#include "ui/user_places.h"

#include <QHBoxLayout>
#include <QTest>
#include <gtest/gtest.h>

namespace
{
struct PlacedWindow : QWidget {
    PlacedWindow()
    {
        setObjectName(u"PlacedWindow"_s);
        for (int i = 0; i < 2; ++i)
            splitter->addWidget(new QTextEdit);
        (new QHBoxLayout(this))->addWidget(splitter);
        resize(400, 300);
        // Made after the default size is set and before the window is shown, so a kept place can
        // replace that size.
        new WindowPlace(*this, WindowPlace::WithPosition);
        show();
    }
    void Drag(int distance)
    {
        QSplitterHandle &handle = *splitter->handle(1);
        const QPoint from = handle.rect().center();
        const QPoint to = from + QPoint(distance, 0);
        QTest::mousePress(&handle, Qt::LeftButton, {}, from);
        // During a move the held button belongs in the set of buttons, not in the one that caused
        // the event. Without it the handle would not follow.
        QMouseEvent move(QEvent::MouseMove, to, handle.mapToGlobal(to), Qt::NoButton, Qt::LeftButton, {});
        QCoreApplication::sendEvent(&handle, &move);
        QTest::mouseRelease(&handle, Qt::LeftButton, {}, to);
    }
    int GetLeftWidth() const { return splitter->sizes().first(); }

    QSplitter *const splitter = new QSplitter;
};
} // namespace

TEST(UserPlaces, PartsKeepTheirSizesButAreNeverShutAtTheStart)
{
    int width = 0;
    {
        PlacedWindow window;
        width = window.GetLeftWidth() - 50;
        window.Drag(-50);
        EXPECT_EQ(window.GetLeftWidth(), width);
        window.hide();
    }
    {
        PlacedWindow window;
        EXPECT_EQ(window.GetLeftWidth(), width);
        // Drags past the left edge, which shuts the left part completely.
        window.Drag(-300);
        EXPECT_EQ(window.GetLeftWidth(), 0);
        window.hide();
    }
    // A width of 0 is not taken over: the part opens with the last width it had while it was
    // visible.
    EXPECT_EQ(PlacedWindow().GetLeftWidth(), width);
}
