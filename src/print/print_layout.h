#pragma once

#include "print/print_property.h"

class QPainter;
class TPrintPageObject;

// The free area of a page or band while objects dock to its sides.
class TPrintLayoutManager
{
public:
    void Init(double right, double bottom, double limit);
    void SetLimit(double limit) { m_limit = limit; }
    double GetAvailableHeight(const TPrintPosition &position) const;
    // The lowest edge of all that took its space.
    double GetMaxBottom() const { return m_maxBottom; }
    // Where an object comes to lie: docked, or where it is when it is free. With consume it takes its space from the
    // area; with useLimit it may reach down to the limit.
    TPrintPosition Place(const TPrintPosition &source, bool consume, bool useLimit);

private:
    double m_left = 0;
    double m_top = 0;
    double m_right = 0;
    double m_bottom = 0;
    double m_limit = 0; // how low objects may reach when it counts
    double m_maxBottom = 0;
};

// Scales a page into the window of an editor. Lengths are tenths of a millimetre.
class TPrintPainter
{
public:
    virtual ~TPrintPainter() = default;

    QPainter *Canvas = nullptr;

    void SetPageSize(double width, double height);
    void SetClientSize(int width, int height);
    int Scale(double length) const;
    int ScaleNonZero(double length) const; // at least a pixel
    int GetOffsetX() const;
    int GetOffsetY() const;
    int ToPixelX(double x) const { return Scale(x) + GetOffsetX(); }
    int ToPixelY(double y) const { return Scale(y) + GetOffsetY(); }

    virtual QPoint GetOrigin() const { return {0, 0}; }   // of the drawing area in the window, in pixels
    virtual QPoint GetMargin() const { return {10, 10}; } // kept free right of it and below
    virtual bool IsSelected(const TPrintPageObject &object) const { return false; }
    virtual bool ShowHandles(const TPrintPageObject &object) const { return false; }
    virtual bool ShowsBackPage() const { return true; }
    virtual QPointF GetPageOrigin() const { return {0, 0}; } // added to every object

private:
    double m_pageWidth = 0;
    double m_pageHeight = 0;
    int m_pixelWidth = 0;
    int m_pixelHeight = 0;
};

// A frame with its background on the engine's current page; the engine's pen and fill are as after a reset afterwards.
void DrawFrame(const TPrintFrame &frame, const QRectF &rect, TCVVPEngine &engine, std::optional<TColor> background);
// A line as a filled bar; the width counts tenths of a millimetre.
void DrawThickLine(TCVVPEngine &engine, int width, QPointF from, QPointF to);
