/*
 * Changes Qt's Fusion style at a few hooks and passes the rest on to QProxyStyle. Some hooks
 * enlarge margins and sizes; others paint lines in place of Fusion's, or on top of them, through
 * the static helpers. Two pairs have to stay in step: at a fractional scale pixelMetric makes room
 * for the frame that drawPrimitive then paints itself, and the cellMargin that sizeFromContents
 * adds to a header is what drawControl takes off again.
 */
#include "host/program_style.h"

constexpr int cellMargin = 3; // more than Fusion has

static bool IsFractional(qreal pixelRatio)
{
    // At 1.5 qRound gives 2, so the ratio is fractional; at 1.0 and 2.0 both sides are equal.
    return pixelRatio != qRound(pixelRatio);
}

// Filled lines reach at least one pixel each.
static void DrawFrame(QPainter &painter, const QRect &frame, const QColor &color)
{
    painter.fillRect(QRect(frame.left(), frame.top(), frame.width(), 1), color);
    // QRect::bottom() is top + height - 1, so the line lies inside the frame: at y 19 for a top of
    // 0 and a height of 20. right() counts the same way.
    painter.fillRect(QRect(frame.left(), frame.bottom(), frame.width(), 1), color);
    painter.fillRect(QRect(frame.left(), frame.top(), 1, frame.height()), color);
    painter.fillRect(QRect(frame.right(), frame.top(), 1, frame.height()), color);
}

static void DrawFocus(QPainter &painter, const QStyleOption &option)
{
    DrawFrame(painter, option.rect, option.palette.highlight().color().darker(140));
}

// Fusion's outlines are darker than the window, so that nobody sees an empty box on a dark desktop.
static void OutlineOnDark(QPainter &painter, const QStyleOption &option, bool isRound)
{
    QColor line = option.palette.text().color();
    // Text lighter than its background marks a dark palette; black on white, 0 against 255, ends
    // here.
    if (line.lightness() < option.palette.base().color().lightness())
        return;
    line.setAlpha(option.state & QStyle::State_Enabled ? 140 : 70);
    if (!isRound)
        return DrawFrame(painter, option.rect, line);
    // The painter is the caller's, so hint, pen and brush have to be put back. DrawFrame needs no
    // such care, as fillRect leaves the state alone.
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(line);
    painter.setBrush(Qt::NoBrush);
    painter.drawEllipse(QRectF(option.rect).adjusted(1, 1, -1, -1));
    painter.restore();
}

ProgramStyle::ProgramStyle() : QProxyStyle(u"Fusion"_s) {}

// A list without the keyboard has a paler selection.
void ProgramStyle::polish(QPalette &palette)
{
    QProxyStyle::polish(palette);
    const QColor chosen = palette.color(QPalette::Active, QPalette::Highlight);
    const QColor base = palette.color(QPalette::Active, QPalette::Base);
    // One part selection to two parts background: 0 and 255 give (0 + 510) / 3 = 170.
    const auto mix = [](int a, int b) { return (a + 2 * b) / 3; };
    palette.setColor(
        QPalette::Inactive, QPalette::Highlight,
        QColor(mix(chosen.red(), base.red()), mix(chosen.green(), base.green()), mix(chosen.blue(), base.blue())));
    // On the pale selection the colour for selected text could lack contrast, so the usual text
    // colour takes its place.
    palette.setColor(QPalette::Inactive, QPalette::HighlightedText, palette.color(QPalette::Active, QPalette::Text));
    QColor hint = palette.color(QPalette::Active, QPalette::Text); // some dark desktops leave it black
    hint.setAlpha(128);
    palette.setColor(QPalette::PlaceholderText, hint);
}

int ProgramStyle::pixelMetric(PixelMetric metric, const QStyleOption *option, const QWidget *widget) const
{
    const int size = QProxyStyle::pixelMetric(metric, option, widget);
    if (metric == PM_FocusFrameHMargin) // beside the texts of cells
        return size + cellMargin;
    // qobject_cast gives null for a null widget too, so the next line uses the widget only when
    // there is one.
    const bool isFrame = metric == PM_DefaultFrameWidth && qobject_cast<const QAbstractScrollArea *>(widget);
    return isFrame && IsFractional(widget->devicePixelRatioF()) ? size + 1 : size;
}

int ProgramStyle::styleHint(StyleHint hint, const QStyleOption *option, const QWidget *widget,
                            QStyleHintReturn *returnData) const
{
    if (hint == SH_DialogButtonBox_ButtonsHaveIcons) // those of our own dialogs have none
        return false;
    return QProxyStyle::styleHint(hint, option, widget, returnData);
}

// Controls that stand side by side are equally high.
QSize ProgramStyle::sizeFromContents(ContentsType type, const QStyleOption *option, const QSize &contents,
                                     const QWidget *widget) const
{
    QSize size = QProxyStyle::sizeFromContents(type, option, contents, widget);
    const auto *button = qstyleoption_cast<const QStyleOptionButton *>(option);
    // expandedTo takes the larger of each dimension, and the 0 leaves the height alone. Contents
    // 60 wide with characters of 7 on average get at least 60 + 28 = 88.
    if (type == CT_PushButton && button && !button->text.isEmpty())
        size = size.expandedTo({contents.width() + 4 * option->fontMetrics.averageCharWidth(), 0});
    if (type == CT_HeaderSection)
        size.rwidth() += 2 * cellMargin;
    // A lower limit only: with small icons of 16 it is 24, and a control that is higher already
    // stays so.
    if (type == CT_PushButton || type == CT_LineEdit || type == CT_ComboBox || type == CT_SpinBox)
        size = size.expandedTo({0, pixelMetric(PM_SmallIconSize, option, widget) + 8});
    return size;
}

void ProgramStyle::drawPrimitive(PrimitiveElement element, const QStyleOption *option, QPainter *painter,
                                 const QWidget *widget) const
{
    if (element == PE_Frame && IsFractional(painter->device()->devicePixelRatioF())) {
        DrawFrame(*painter, option->rect, option->palette.window().color().darker(140));
    } else if (element == PE_FrameFocusRect) { // Fusion lays a veil over the text
        // Without the keyboard state nothing is painted, not even Fusion's own focus mark.
        if (option->state & State_KeyboardFocusChange)
            DrawFocus(*painter, *option);
    } else {
        QProxyStyle::drawPrimitive(element, option, painter, widget);
        if (element == PE_IndicatorCheckBox || element == PE_IndicatorItemViewItemCheck ||
            element == PE_IndicatorRadioButton)
            OutlineOnDark(*painter, *option, element == PE_IndicatorRadioButton);
    }
}

void ProgramStyle::drawControl(ControlElement element, const QStyleOption *option, QPainter *painter,
                               const QWidget *widget) const
{
    if (const auto *header = qstyleoption_cast<const QStyleOptionHeader *>(option);
        header && element == CE_HeaderLabel) {
        // Headings stand above the texts of their cells.
        QStyleOptionHeader label = *header;
        // The margins go before the text is shortened: a section 80 wide leaves 74 for it.
        label.rect.adjust(cellMargin, 0, -cellMargin, 0);
        label.text = label.fontMetrics.elidedText(label.text, Qt::ElideRight, label.rect.width());
        QProxyStyle::drawControl(element, &label, painter, widget);
        return;
    }
    QProxyStyle::drawControl(element, option, painter, widget);
    const auto *button = qstyleoption_cast<const QStyleOptionButton *>(option);
    const bool isLink = button && button->features & QStyleOptionButton::CommandLinkButton;
    if (element == CE_PushButton && isLink && option->state & State_HasFocus)
        DrawFocus(*painter, *option);
}

// Selected icons keep their colours; the others fade as texts do.
QPixmap ProgramStyle::generatedIconPixmap(QIcon::Mode mode, const QPixmap &pixmap, const QStyleOption *) const
{
    if (mode != QIcon::Disabled)
        return pixmap;
    QPixmap faded(pixmap.size());
    // size() counts device pixels, so the ratio must be set before painting: 32 pixels at ratio 2
    // are 16 units wide in both pixmaps, and the copy covers the whole.
    faded.setDevicePixelRatio(pixmap.devicePixelRatio());
    // A new pixmap has undefined contents.
    faded.fill(Qt::transparent);
    QPainter painter(&faded);
    painter.setOpacity(0.3);
    painter.drawPixmap(0, 0, pixmap);
    return faded;
}
