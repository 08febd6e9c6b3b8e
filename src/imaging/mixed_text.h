#pragma once

#include "imaging/png_picture.h"

#include <QFont>
#include <QPointF>
#include <QRectF>

#include <array>
#include <functional>
#include <memory>

// Texts with small pictures in them, as the print engine writes them: a picture stands in the text as its name between
// two "#", a real "#" as "##". Such a text is split into lines of characters and pictures, wrapped into a box, turned
// by any angle and placed. Lengths count device units, angles tenths of a degree, clockwise.

QString EscapeMixedStringText(const QString &text);
// Without its pictures.
QString MixedStringToPlainText(const QString &text);
void ListMixedStringImageNames(const QString &text, QStringList &names);

// A character or a picture.
class TMixedStringGraphicElement
{
public:
    explicit TMixedStringGraphicElement(QChar ch) : m_char(ch) {}
    TMixedStringGraphicElement(const BitmapPicture &bitmap, const QSize &size) { SetPicture(bitmap, size); }

    bool IsPicture() const { return m_bitmap != nullptr; }
    bool IsSpace() const { return !m_bitmap && m_char == u' '; }
    QChar GetChar() const { return m_char; }
    QSize GetSize() const { return m_size; } // of the picture
    const BitmapPicture &GetBitmap() const { return *m_bitmap; }
    void SetChar(QChar ch) { *this = TMixedStringGraphicElement(ch); }
    void SetPicture(const BitmapPicture &bitmap, const QSize &size);

private:
    QChar m_char;
    QSize m_size;
    std::shared_ptr<const BitmapPicture> m_bitmap;
};

using TMixedStringGraphic = std::vector<TMixedStringGraphicElement>; // one line
using TMixedStringGraphicList = std::vector<TMixedStringGraphic>;

// Paints the named picture into the bitmap and gives its size in tenths of the font height.
using MixedPictureProvider =
    std::function<void(const QString &name, BitmapPicture &bitmap, double &width, double &height)>;

// Without a provider the pictures are left out.
void BuildMixedLines(TMixedStringGraphicList &lines, const QString &text, double fontHeight,
                     const MixedPictureProvider &provider = {});

struct MixedTextStyle {
    QString faceName;
    double fontHeight = 0; // negative: of the characters, positive: of the line
    bool bold = false;
    bool italic = false;
    bool strikeOut = false;
    bool underline = false;
    int angle = 0;
    double charWidth = 0; // the fixed advance of every character, 0: as the font has it
    bool wordWrap = false;
    double lineSpacing = 1;
    quint8 hAlign = 0; // 0 left, 1 right, else centred
    quint8 vAlign = 0; // 0 top, 1 bottom, else centred
};

// The font that the layout measures with; draw with the same one.
QFont MixedTextFont(const MixedTextStyle &style);

// The corners of a block of text: top left, top right, bottom right and bottom left before it is turned.
using Quad = std::array<QPointF, 4>;

// Wraps the lines when the style asks for it and places the block in the box.
void LayoutMixedText(TMixedStringGraphicList &lines, Quad &quad, const QRectF &box, const MixedTextStyle &style);
// Lines joined with CR LF, none wider than the width unless a single character is.
QString WrapTextToWidth(const QString &text, const QFont &font, int width);
QString MixedLinesToText(const TMixedStringGraphicList &lines);

// Measures of the first count elements, of all when it is negative.
int MixedLineWidth(const QFont &font, const TMixedStringGraphic &line, int count, double charWidth);
int MixedLineHeight(const QFont &font, const TMixedStringGraphic &line, int count);
void MixedLinesBoundingQuad(const QFont &font, Quad &quad, const TMixedStringGraphicList &lines, double lineSpacing,
                            double charWidth);
// Cuts after spaces, commas, colons and semicolons. These return false when not even one character fits.
bool WrapMixedLine(const QFont &font, const TMixedStringGraphic &line, TMixedStringGraphicList &lines, double charWidth,
                   int maxWidth);
bool WrapMixedLines(const QFont &font, const TMixedStringGraphicList &lines, TMixedStringGraphicList &wrapped,
                    double charWidth, int maxWidth);

Quad RectToQuad(const QRectF &rect);
// About the origin.
void RotateQuad(Quad &quad, int angle);
QPointF RotateVector(const QPointF &vector, int angle);
void AlignQuad(Quad &quad, const QRectF &box, quint8 hAlign, quint8 vAlign);
double QuadOverflowSquared(const Quad &quad, const QRectF &box);

// What was drawn, for output that is no device, such as PDF.
struct TCVDrawSimpleOutputObject {
    double X = 0;
    double Y = 0;
    QSizeF size; // of a picture
    QString Text;
    std::optional<BitmapPicture> Bitmap;

    bool IsText() const { return !Bitmap; }
    void SetBitmap(const BitmapPicture &bitmap) { Bitmap = bitmap; }
};

struct TCVDrawSimpleOutput {
    std::vector<TCVDrawSimpleOutputObject> Items;
    QRgb TextColor = 0xff000000;
    QFont Font;
    int angle = 0;
    QRectF clipRect; // empty when nothing is clipped

    int Count() const { return int(Items.size()); }
    const TCVDrawSimpleOutputObject &GetItem(int index) const { return Items.at(index); }
    void Add(TCVDrawSimpleOutputObject item) { Items.push_back(std::move(item)); }
    void SetFont(const QFont &font) { Font = font; }
};
