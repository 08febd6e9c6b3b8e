// Where page objects and bands lie, and how editors show them.

#include "print/print_tree.h"

#include "base/font_data.h"
#include "base/logs.h"
#include "base/translation.h"
#include "print/page_engine.h"

#include <QPainter>

namespace
{
constexpr int handleSize = 3; // pixels on each side of a corner

// Moves one side range into another, where it may start but not end before it.
void FitRange(double &from, double &to, double clipFrom, double clipTo)
{
    const auto move = [&](double by) {
        from += by;
        to += by;
    };
    if (from < clipFrom)
        move(clipFrom - from);
    if (to > clipTo)
        move(clipTo - to);
    from = std::max(from, clipFrom);
}

QRectF FitRectInto(const QRectF &rect, const QRectF &clip)
{
    double left = rect.left();
    double top = rect.top();
    double right = rect.right();
    double bottom = rect.bottom();
    FitRange(left, right, clip.left(), clip.right());
    FitRange(top, bottom, clip.top(), clip.bottom());
    return {QPointF(left, top), QPointF(right, bottom)};
}

// Corners count 1 and 2 along the top, 3 and 4 along the bottom, odd numbers on the left. The far
// sides use x plus width, because QRect::right() is one pixel less and would miss the line that
// drawRect paints.
QPoint CornerOf(const QRect &rect, int corner)
{
    return {corner % 2 == 1 ? rect.left() : rect.x() + rect.width(),
            corner <= 2 ? rect.top() : rect.y() + rect.height()};
}

QRect HandleAt(QPoint corner)
{
    return {corner - QPoint(handleSize, handleSize), QSize(2 * handleSize, 2 * handleSize)};
}
} // namespace

// The base call comes first. The members keep the addresses of what AddProperty returns and are
// used below without a null check, so this must have run before placing, painting or printing.
void TPrintPageObject::CreateProperties()
{
    TPrintPropertyObject::CreateProperties();
    Pos = &AddProperty<TPrintPropertyPosition>(u"Pos"_s, u"!!Position"_s);
    Align = &AddProperty<TPrintPropertyAlign>(u"Align"_s, u"!!Ausrichtung"_s);
    Filter = &AddProperty<TPrintPropertyRowFilter>(u"Filter"_s, u"!!Filter"_s);
    PrintOnPages = &AddProperty<TPrintPropertySatz>(u"PrintOnPages"_s, u"!!Auf diesen Seiten drucken"_s);
}

bool TPrintPageObject::ShouldPrint()
{
    const auto *band = dynamic_cast<const TPrintBand *>(GetParent());
    // While a band merely continues unfinished texts, its other objects stay out. This leaves
    // m_filtered as it was, since the filter is not evaluated on such a page.
    if (band && band->OnlyGoesOn && !HasPendingOutput())
        return false;
    ResolveFilterFields(*GetDataObject(), *Filter);
    m_filtered = !Filter->Matches();
    if (m_filtered)
        return false;
    // Compares with the side that is refused, so objects for both sides pass on either page.
    const quint8 otherSide = ActPageIsRight() ? TPrintPropertySatz::BackPages : TPrintPropertySatz::FrontPages;
    return PrintOnPages->Value != otherSide;
}

TPrintLayoutManager *TPrintPageObject::GetParentLayoutManager() const
{
    if (auto *band = dynamic_cast<TPrintBand *>(GetParent()))
        return &band->LayoutManager;
    if (auto *page = dynamic_cast<TPrintPage *>(GetParent()))
        return &page->LayoutManager;
    return nullptr;
}

void TPrintPageObject::BeginPlacement()
{
    m_placed = true;
    TPrintLayoutManager *manager = GetParentLayoutManager();
    // The run works on a copy. Pos keeps the position from the layout, so a repeated page starts
    // from the same place and not from a height that grew on the page before.
    WorkPosition = manager ? manager->Place(Pos->Position, false, false) : Pos->Position;
}

void TPrintPageObject::EndPlacement()
{
    // Reports the final position to the parent's manager. WorkPosition may have a new height by
    // now, as TPrintBand::PrintObject sets it after its children, so this must follow the
    // printing.
    if (TPrintLayoutManager *manager = GetParentLayoutManager())
        manager->Place(WorkPosition, true, true);
}

// Climbs through the parents: a band answers GetContainerInnerRect and GetUsedRectInner with this
// same method. The object is moved to the parent's corner and then fitted into what the parent can
// use. A call before BeginPlacement is logged but still gets an answer from the old WorkPosition.
QRectF TPrintPageObject::GetPrintRect(bool useMaxHeight) const
{
    if (!m_placed)
        DebugOutput(GetClassName() + u" wurde Printpos nicht ausgedruckt"_s);
    QRectF rect = WorkPosition.GetRect();
    if (useMaxHeight && WorkPosition.AutoHeight)
        rect.setHeight(WorkPosition.MaxHeight);
    if (!GetParent())
        return rect;
    return FitRectInto(rect.translated(GetParent()->GetContainerInnerRect()), GetParent()->GetUsedRectInner());
}

QRectF TPrintPageObject::GetPrintRectRelative() const
{
    // The qualified call avoids TPrintBand's override, which returns the band's own corner.
    // Subtracting that would put every band at 0, 0.
    return GetPrintRect(false).translated(-TPrintPropertyObject::GetContainerInnerRect());
}

// Counterpart of GetPrintRect for the editors. It reads Pos instead of WorkPosition, so it needs
// no print run, but it does need the positions that ApplyLayout stored.
QRectF TPrintPageObject::GetDesignRect() const
{
    const QRectF rect = Pos->Position.GetRect();
    return GetParent() ? FitRectInto(rect.translated(GetParent()->GetContainerRect()), GetParent()->GetUsedRect())
                       : rect;
}

QRectF TPrintPageObject::GetDesignRectRelative() const
{
    return GetDesignRect().translated(-TPrintPropertyObject::GetContainerRect());
}

QRectF TPrintPageObject::GetPageClippedPosition() const
{
    QRectF rect = GetPrintRect(false);
    if (const auto *page = FindParentOfClass<TPrintPage>())
        rect.translate(page->GetPageOffset(!ActPageIsRight()));
    const double width = GetEngine()->PageWidth();
    // Limits the horizontal sides alone. With a page width of 2100, a range of 2000 to 2200
    // becomes 2000 to 2100, and one wholly to the right of the page collapses to zero width at
    // 2100.
    rect.setLeft(std::clamp(rect.left(), 0.0, width));
    rect.setRight(std::clamp(rect.right(), 0.0, width));
    return rect;
}

void TPrintPageObject::ApplyLayout(TPrintLayoutManager &manager)
{
    // A band derives its automatic height here, and the manager has to see that height when it
    // places the band. The result overwrites the stored position.
    CalculatePosition();
    Pos->Position = manager.Place(Pos->Position, true, false);
}

QRect TPrintPageObject::GetLayoutPixelRect(const TPrintPainter &painter) const
{
    const QRectF rect = GetDesignRect().translated(painter.GetPageOrigin());
    const QPoint corner(painter.ToPixelX(rect.left()), painter.ToPixelY(rect.top()));
    const QPoint opposite(painter.ToPixelX(rect.right()), painter.ToPixelY(rect.bottom()));
    // Both corners are converted on their own instead of scaling the width, so objects that share
    // an edge on the page share its pixel too. The size is the plain difference, as QRect would
    // count a second corner point as inside.
    return {corner, QSize(opposite.x() - corner.x(), opposite.y() - corner.y())};
}

void TPrintPageObject::DrawLayoutFrame(const TPrintPainter &painter) const
{
    QPainter &canvas = *painter.Canvas;
    const bool isSelected = painter.IsSelected(*this);
    canvas.save();
    canvas.setBrush(Qt::NoBrush);
    canvas.setPen(isSelected ? QColor(255, 0, 0) : QColor(192, 192, 192));
    // A frame that is not selected never covers what lies below it.
    canvas.setCompositionMode(isSelected ? QPainter::CompositionMode_SourceOver : QPainter::CompositionMode_Darken);
    const QRect rect = GetLayoutPixelRect(painter);
    canvas.drawRect(rect);
    for (int corner = 1; painter.ShowHandles(*this) && corner <= 4; ++corner)
        canvas.drawRect(HandleAt(CornerOf(rect, corner)));
    canvas.restore();
}

void TPrintPageObject::DrawLayoutCaption(const QString &text, const TPrintPainter &painter) const
{
    constexpr double textHeight = 48;
    QPainter &canvas = *painter.Canvas;
    canvas.save();
    QFont font;
    // Qt accepts only pixel sizes above zero, and a strongly reduced view could scale the text
    // down to nothing.
    font.setPixelSize(std::max(1, painter.ScaleNonZero(textHeight)));
    canvas.setFont(font);
    canvas.setPen(Qt::black);
    const QRect rect = GetLayoutPixelRect(painter);
    canvas.drawText(rect, Qt::AlignCenter | Qt::TextSingleLine,
                    canvas.fontMetrics().elidedText(text, Qt::ElideRight, rect.width()));
    canvas.restore();
}

void TPrintPageObject::PaintLayout(const TPrintPainter &painter) const
{
    DrawLayoutFrame(painter);
    DrawLayoutCaption(TranslateText(GetTypeCaption()), painter);
}

// Returns 0 when no corner is hit. Handles of a small object overlap, and the last match in the
// list wins, so corner 2 goes before 4, 3 and 1.
int TPrintPageObject::HitCorner(const TPrintPainter &painter, QPoint point) const
{
    const QRect rect = GetLayoutPixelRect(painter);
    int hit = 0;
    for (const int corner : {1, 3, 4, 2}) {
        // One pixel more to the right and below, since drawRect paints its outline there: a handle
        // at 10, 10 covers 7 to 13, while its rectangle contains 7 to 12.
        if (HandleAt(CornerOf(rect, corner)).adjusted(0, 0, 1, 1).contains(point))
            hit = corner;
    }
    return hit;
}

std::optional<Qt::CursorShape> TPrintPageObject::GetResizeCursor(const TPrintPainter &painter, QPoint point) const
{
    const int corner = painter.ShowHandles(*this) ? HitCorner(painter, point) : 0;
    if (corner == 0)
        return std::nullopt;
    return corner == 1 || corner == 4 ? Qt::SizeFDiagCursor : Qt::SizeBDiagCursor;
}

void TPrintPage::LayoutChildren()
{
    TPrintLayoutManager manager;
    manager.Init(GetPrintWidth(), GetPrintHeight(), GetPrintHeight());
    for (int i = 0; i < GetChildCount(); ++i)
        GetChild(i).ApplyLayout(manager);
    TPrintPropertyObject::LayoutChildren();
}

void TPrintBand::CreateProperties()
{
    TPrintPageObject::CreateProperties();
    Pos->Position.AutoHeightAllowed = true;
    Font = &AddProperty<TPrintPropertyFont>(u"Font"_s, u"!!Schriftart"_s);
    BandDataControl = &AddProperty<TPrintPropertyBandDataControl>(u"BandDataControl"_s, u"!!Seite drucken, wenn"_s);
}

QString TPrintBand::GetTypeCaption() const
{
    return TranslateText(u"!!Gruppierung"_s) + u' ' + Name->Value;
}

bool TPrintBand::AcceptsChildClass(const QString &registeredName) const
{
    return IsRegisteredPrintClassOf<TPrintPageObject>(registeredName);
}

// Docked children add up, free ones count by their lowest edge, and the larger value wins. Docked
// heights of 100 and 50 with a free child at Y 120 and height 60 give 180, or 160 if that is
// MaxHeight. Without such children the height stays as it is.
void TPrintBand::CalculatePosition()
{
    TPrintPageObject::CalculatePosition();
    TPrintPosition &position = Pos->Position;
    if (!position.AutoHeight || position.Align > TPrintPosition::AtTop)
        return;
    double dockedHeight = 0;
    double bottom = 0;
    for (const TPrintPageObject *object : ChildrenOfClass<TPrintPageObject>()) {
        const TPrintPosition &child = object->Pos->Position;
        if (child.Align == TPrintPosition::AtTop || child.Align == TPrintPosition::AtBottom)
            dockedHeight += child.Height;
        else if (child.Align == TPrintPosition::Free)
            bottom = std::max(bottom, child.Y + child.Height);
    }
    if (const double height = std::max(dockedHeight, bottom); height > 0)
        position.Height = std::min(height, position.MaxHeight);
}

void TPrintBand::LayoutChildren()
{
    const QSizeF size = GetDesignRect().size();
    TPrintLayoutManager manager;
    manager.Init(size.width(), size.height(), size.height());
    for (int i = 0; i < GetChildCount(); ++i)
        GetChild(i).ApplyLayout(manager);
    TPrintPageObject::LayoutChildren();
}

QPointF TPrintBand::GetContainerRect() const
{
    return GetDesignRect().topLeft();
}

QPointF TPrintBand::GetContainerInnerRect() const
{
    return GetPrintRect(false).topLeft();
}

QRectF TPrintBand::GetUsedRect() const
{
    return GetDesignRect();
}

QRectF TPrintBand::GetUsedRectInner() const
{
    // Children are fitted into the height the band may still reach, not the one it has so far.
    // Otherwise they could not make it grow.
    return GetPrintRect(true);
}

// Draws no caption of its own, and shows just those children that belong on the side being viewed.
void TPrintBand::PaintLayout(const TPrintPainter &painter) const
{
    DrawLayoutFrame(painter);
    const quint8 otherSide = painter.ShowsBackPage() ? TPrintPropertySatz::FrontPages : TPrintPropertySatz::BackPages;
    for (const TPrintPageObject *object : ChildrenOfClass<TPrintPageObject>()) {
        if (object->PrintOnPages->Value != otherSide)
            object->PaintLayout(painter);
    }
}

std::optional<Qt::CursorShape> TPrintBand::GetResizeCursor(const TPrintPainter &painter, QPoint point) const
{
    std::optional<Qt::CursorShape> cursor = TPrintPageObject::GetResizeCursor(painter, point);
    for (const TPrintPageObject *object : ChildrenOfClass<TPrintPageObject>()) {
        // A child's handle goes before the band's, and a later child before an earlier one, in
        // line with the order in which PaintLayout draws them.
        if (const auto own = object->GetResizeCursor(painter, point))
            cursor = own;
    }
    return cursor;
}
