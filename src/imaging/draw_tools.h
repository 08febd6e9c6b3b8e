#pragma once

#include "imaging/named_pictures.h"

#include <QFont>

class QPainter;
class QTextDocument;

// Measures of texts in pixels. Italic texts are a little wider than their characters advance, for the last one leans
// over.
QSize GetTextExtentItalic(const QFont &font, const QString &text);
inline int GetDCTextWidth(const QFont &font, const QString &text)
{
    return GetTextExtentItalic(font, text).width();
}
// 0 x 0 for an empty text.
QSize GetCanvasTextExtent(const QPainter &canvas, const QString &text);
inline QSize GetFontTextExtent(const QFont &font, const QString &text)
{
    return GetTextExtentItalic(font, text);
}
// The widest line, and the heights of all.
QSize GetMultiLineTextExtent(const QFont &font, const QString &text);
int GetFontCharWidth(const QFont &font);                      // of an "A", at least 1
int GetFontTextWidth(const QFont &font, const QString &text); // at least 1
int GetFontLineHeight(const QFont &font);
// In the font of the program's forms; estimated in a program without forms.
int GetScreenTextWidth(const QString &text);

// Transparent pixels are left out.
void StretchDrawTransparent(QPainter &canvas, const BitmapPicture &bitmap, const QRectF &rect);
// Draws the picture at the top left of the rectangle, cut at its bottom, and moves the rectangle past it: to the right,
// or backwards to the left.
void DrawPictureAndAdvance(QPainter &canvas, QRect &rect, const TPicture &picture, bool backwards);

// Which picture of the laid-out text lies at the point; the first is 0. -1 when none does.
int FindHtmlImageAt(const QTextDocument &document, int x, int y);
