#pragma once

#include <QProxyStyle>

// Qt's Fusion style with frames that stay whole at any scale: at 150 % the contents of a list would cover half of its
// frame, and what is left of it can fall between two pixels of the screen.
class ProgramStyle : public QProxyStyle
{
public:
    ProgramStyle();

    int pixelMetric(PixelMetric metric, const QStyleOption *option, const QWidget *widget) const override;
    void drawPrimitive(PrimitiveElement element, const QStyleOption *option, QPainter *painter,
                       const QWidget *widget) const override;
};
