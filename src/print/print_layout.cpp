/*
 * Works out where the objects of a page lie and draws their frames. TPrintLayoutManager starts
 * from one free rectangle; each Place with consume cuts a strip off one side, so the order of the
 * calls decides which object gets which space. TPrintPainter turns lengths into pixels of a window
 * and needs both SetPageSize and SetClientSize before its results mean anything. DrawFrame and
 * DrawThickLine write filled boxes to the engine and put its pen and fill back afterwards.
 */
#include "print/print_layout.h"

#include "base/number_date_text.h"
#include "print/page_engine.h"

namespace
{
int Rounded(double length)
{
    return int(RoundCommercial(length));
}

void ResetPen(TCVVPEngine &engine)
{
    engine.PenWidth = 0;
    engine.PenColor = 0xFFFFFF;
    engine.Transparent = true;
    engine.FillColor = 0xFFFFFF;
}
} // namespace

void TPrintLayoutManager::Init(double right, double bottom, double limit)
{
    *this = {};
    m_right = right;
    m_bottom = bottom;
    m_limit = limit;
}

// A docked object starts at the top of the free area, a free one at its own Y. The result is
// negative when that start already lies below the limit.
double TPrintLayoutManager::GetAvailableHeight(const TPrintPosition &position) const
{
    return m_limit - (position.Align != TPrintPosition::Free ? m_top : position.Y);
}

// With a free area of 1900 by 2700, an object AtTop of height 300 gets the full width and moves
// m_top to 300; an object AtLeft of width 500 placed next is then 2400 high. A free object matches
// no case and comes back unchanged, but with consume it still counts for m_maxBottom.
TPrintPosition TPrintLayoutManager::Place(const TPrintPosition &source, bool consume, bool useLimit)
{
    TPrintPosition placed = source;
    const double width = m_right - m_left;
    const double height = m_bottom - m_top;
    switch (source.Align) {
    case TPrintPosition::AtTop:
        // The limit replaces the free height here, so the object may reach past m_bottom or be cut
        // off above it.
        placed.Height = std::min(useLimit ? GetAvailableHeight(source) : height, source.Height);
        placed.Width = width;
        placed.X = m_left;
        placed.Y = m_top;
        if (consume)
            m_top += placed.Height;
        break;
    case TPrintPosition::AtBottom:
        placed.Height = std::min(height, source.Height);
        placed.Width = width;
        placed.X = m_left;
        placed.Y = m_bottom - placed.Height;
        if (consume)
            m_bottom -= placed.Height;
        break;
    case TPrintPosition::AtLeft:
    case TPrintPosition::AtRight:
        placed.Width = std::min(width, source.Width);
        placed.Height = height;
        placed.X = source.Align == TPrintPosition::AtLeft ? m_left : m_right - placed.Width;
        placed.Y = m_top;
        if (consume)
            (source.Align == TPrintPosition::AtLeft ? m_left : m_right) +=
                source.Align == TPrintPosition::AtLeft ? placed.Width : -placed.Width;
        break;
    }
    if (consume)
        m_maxBottom = std::max(placed.Y + placed.Height, m_maxBottom);
    return placed;
}

void TPrintPainter::SetPageSize(double width, double height)
{
    m_pageWidth = width;
    m_pageHeight = height;
}

// At least 10 pixels remain, however small the window, so that the scale stays above zero.
void TPrintPainter::SetClientSize(int width, int height)
{
    m_pixelWidth = std::max(10, width - GetOrigin().x() - GetMargin().x());
    m_pixelHeight = std::max(10, height - GetOrigin().y() - GetMargin().y());
}

// The smaller ratio wins, so the whole page fits: a page of 2100 by 2970 in 420 by 297 pixels
// gives 0.2 and 0.1, and a length of 500 becomes 50. The 0.01 prevents a division by zero while no
// page size is set.
int TPrintPainter::Scale(double length) const
{
    return Rounded(length *
                   std::min(m_pixelHeight / std::max(m_pageHeight, 0.01), m_pixelWidth / std::max(m_pageWidth, 0.01)));
}

int TPrintPainter::ScaleNonZero(double length) const
{
    const int scaled = Scale(length);
    return scaled != 0 ? scaled : length > 0 ? 1 : -1;
}

// Half of the width that the scaled page leaves over goes to its left, which centres it.
int TPrintPainter::GetOffsetX() const
{
    return (m_pixelWidth - Scale(m_pageWidth)) / 2 + GetOrigin().x();
}

int TPrintPainter::GetOffsetY() const
{
    return (m_pixelHeight - Scale(m_pageHeight)) / 2 + GetOrigin().y();
}

// The bar is also longer than the line at both ends, so that the sides of a frame close at the
// corners. With width 3, one unit lies before the line and two behind it: y = 100 gives a box from
// 99 to 102.
void DrawThickLine(TCVVPEngine &engine, int width, QPointF from, QPointF to)
{
    const QRectF line = QRectF(from, to).normalized();
    const int thickness = std::max(1, width);
    const int before = thickness / 2;
    const int behind = thickness - before;
    // Without a pen, whose width differs from one output to the next.
    engine.PenWidth = 0;
    engine.FillColor = clBlack;
    engine.Transparent = false;
    engine.Box(Rounded(line.left() - before), Rounded(line.top() - before), Rounded(line.right() + behind),
               Rounded(line.bottom() + behind));
    ResetPen(engine);
}

void DrawFrame(const TPrintFrame &frame, const QRectF &rect, TCVVPEngine &engine, std::optional<TColor> background)
{
    if (background) {
        engine.PenWidth = 0;
        engine.FillColor = *background;
        engine.Transparent = false;
        engine.Box(std::max(0, Rounded(rect.left())), Rounded(rect.top()), Rounded(rect.right()),
                   Rounded(rect.bottom()));
        ResetPen(engine);
    }
    if (frame.Style == TPrintFrame::NoFrame)
        return;
    // A full frame ignores the visibility of the sides and takes the width of the left one for all
    // four.
    const bool full = frame.Style == TPrintFrame::FullFrame;
    const auto draw = [&](const TPrintFrame::Side &side, QPointF from, QPointF to) {
        if (full || side.Visible)
            DrawThickLine(engine, full ? frame.Left.Width : side.Width, from, to);
    };
    draw(frame.Top, rect.topLeft(), rect.topRight());
    draw(frame.Bottom, rect.bottomLeft(), rect.bottomRight());
    draw(frame.Left, rect.topLeft(), rect.bottomLeft());
    draw(frame.Right, rect.topRight(), rect.bottomRight());
}
