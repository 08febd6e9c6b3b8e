#include "host/program_style.h"

static bool IsFractional(qreal pixelRatio)
{
    return pixelRatio != qRound(pixelRatio);
}

ProgramStyle::ProgramStyle() : QProxyStyle(u"Fusion"_s) {}

int ProgramStyle::pixelMetric(PixelMetric metric, const QStyleOption *option, const QWidget *widget) const
{
    const int size = QProxyStyle::pixelMetric(metric, option, widget);
    const bool isFrame = metric == PM_DefaultFrameWidth && qobject_cast<const QAbstractScrollArea *>(widget);
    return isFrame && IsFractional(widget->devicePixelRatioF()) ? size + 1 : size;
}

void ProgramStyle::drawPrimitive(PrimitiveElement element, const QStyleOption *option, QPainter *painter,
                                 const QWidget *widget) const
{
    if (element != PE_Frame || !IsFractional(painter->device()->devicePixelRatioF())) {
        QProxyStyle::drawPrimitive(element, option, painter, widget);
        return;
    }
    // Filled lines reach at least one pixel each.
    const QRect &frame = option->rect;
    const QColor color = option->palette.window().color().darker(140);
    painter->fillRect(QRect(frame.left(), frame.top(), frame.width(), 1), color);
    painter->fillRect(QRect(frame.left(), frame.bottom(), frame.width(), 1), color);
    painter->fillRect(QRect(frame.left(), frame.top(), 1, frame.height()), color);
    painter->fillRect(QRect(frame.right(), frame.top(), 1, frame.height()), color);
}
