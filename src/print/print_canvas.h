#pragma once

#include "imaging/mixed_text.h"

#include <QCache>
#include <QPainter>

#include <functional>

// Texts and drawings on one page of any output: printer, PDF file, preview or the forms that edit layouts. Lengths are
// tenths of a millimetre from the top left corner of the sheet.

struct PrintPicture {
    QImage image; // null for a file that is damaged
    bool isPhoto = false;
};

// Drawings that are no pictures get at most so many pixels.
constexpr QSize LargestDrawing(4000, 4000);
// Turned clockwise, by degrees, and no larger than the size then. Raises CVException.
QImage DrawForPrint(const QString &fileName, int turned, const QSize &size = LargestDrawing);

// The pictures of one document. Each is read once while there is room, so that a PDF file stores a logo once. Drawings
// are drawn here, when a page needs them: a book has hundreds, and each takes 50 MB as a picture.
class PrintPictures
{
public:
    PrintPictures();
    // Nothing for a missing file, and for a drawing that cannot be drawn. Drawings get the pixels that their place on
    // the sheet needs, so that files stay small.
    std::optional<PrintPicture> Find(const QString &fileName, const QSize &place, int turned = 0);
    // For screens, which draw the same picture again and again.
    QImage Scale(const QImage &picture, const QSize &size);

private:
    QCache<QString, PrintPicture> m_pictures;
    QCache<QString, QImage> m_scaled;
};

// A text and how it lies in its box.
struct PrintText {
    QString text; // see mixed_text.h
    QRectF box;
    QString fontName;
    double fontSize = 10; // points; one counts as 3.6 tenths of a millimetre
    bool bold = false;
    bool italic = false;
    bool underline = false;
    bool strikeOut = false;
    QRgb color = 0xff000000;
    quint8 alignment = 0;   // of each line in the block: 0 left, 1 right, else centred
    quint8 hPlace = 0;      // of the block in the box: 0 left, 1 right, else centred
    quint8 vPlace = 0;      // 0 top, 1 bottom, else centred
    int rotation = 0;       // tenths of a degree, clockwise
    double charSpacing = 0; // the fixed advance of every character, 0: as the font has it
    bool wordWrap = false;
    double lineSpacing = 1;
};

// Every output shows the same runs at the same places, because a text is laid out once, at this many units a tenth of a
// millimetre, and then only scaled.
constexpr int PrintTextScale = 10;

// The runs and pictures of a text in these units. Without a provider its pictures are left out.
TCVDrawSimpleOutput ArrangePrintText(const PrintText &text, const MixedPictureProvider &pictures);
// How large the block is, in tenths of a millimetre; the width counts for wrapping, the height of the box not.
QSize MeasurePrintText(const PrintText &text, const MixedPictureProvider &pictures);

class PrintCanvas
{
public:
    // The painter counts device pixels from the corner of the sheet. Both live longer than the canvas. What lies
    // outside the painter's clip costs no time.
    PrintCanvas(QPainter &painter, PrintPictures &pictures, double dpiX, double dpiY);

    // In device pixels, as wide as every line is at least. Printers and screens count pen widths in their pixels; PDF
    // files have none and count tenths of a millimetre.
    void SetPenUnit(double pixels) { m_penUnit = pixels; }
    // Pictures are scaled before they are drawn, for screens: smoother and quicker.
    void SetPreview(bool preview) { m_preview = preview; }

    int ToDeviceX(double length) const { return int(length * m_dpiX / 254); }
    int ToDeviceY(double length) const { return int(length * m_dpiY / 254); }

    void Line(QPoint from, QPoint to, int penWidth, QRgb color);
    // The corners are given; without a pen width it has no frame, without a fill colour it is not filled.
    void Box(QPoint corner, QPoint opposite, int penWidth, QRgb color, std::optional<QRgb> fillColor);
    // Fitted into the box and centred. A missing file and a drawing that cannot be drawn give a crossed frame, and
    // false. Only drawings can be turned.
    bool Picture(const QRect &box, const QString &fileName, int turned = 0);
    void Picture(const QRect &box, const PrintPicture &picture);
    // A drawing that could not be drawn, with a text for people.
    std::function<void(const QString &message)> OnFailure;
    // Cut at the borders of its box.
    void Text(const PrintText &text, const MixedPictureProvider &pictures);

private:
    QPoint ToDevice(QPoint point) const { return {ToDeviceX(point.x()), ToDeviceY(point.y())}; }
    QRect ToDevice(const QRect &box) const;
    bool IsVisible(const QRectF &box) const;
    void SetPen(int width, QRgb color);
    void DrawItems(const TCVDrawSimpleOutput &output);

    QPainter &m_painter;
    PrintPictures &m_pictures;
    const double m_dpiX;
    const double m_dpiY;
    const std::optional<QRectF> m_visible; // in device pixels
    double m_penUnit = 1;
    bool m_preview = false;
};
