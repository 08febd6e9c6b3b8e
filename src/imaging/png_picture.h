#pragma once

#include <QImage>

#include <optional>

class QIODevice;

// A picture without alpha in which one colour can stand for "transparent".
struct BitmapPicture {
    QImage Image;
    std::optional<QRgb> TransparentColor;

    bool IsEmpty() const { return Image.isNull(); }
    // For drawing: pixels of the transparent colour are transparent.
    QImage ToImage() const;
    // As bitmap files mean it: the pixel at the bottom left has the transparent colour.
    void MakeTransparent();
};

enum PngColorType {
    COLOR_GRAYSCALE = 0,
    COLOR_RGB = 2,
    COLOR_PALETTE = 3,
    COLOR_GRAYSCALEALPHA = 4,
    COLOR_RGBALPHA = 6,
};

// A PNG with what QImage alone loses: its colour type, and the colour that stands for "transparent". Eight bits a
// channel; finer pictures are rounded. Copies are cheap.
class PngPicture
{
public:
    PngPicture() = default;
    // RGB, or RGBA when the image has transparent pixels; images with a palette keep it.
    explicit PngPicture(const QImage &image);
    explicit PngPicture(const BitmapPicture &bitmap);

    // These raise CVException for what is no PNG, damaged or too large; the picture stays as it was.
    void LoadFromData(const QByteArray &data);
    void LoadFromStream(QIODevice &stream); // from the current position to the end
    void LoadFromFile(const QString &fileName);
    QByteArray SaveToData() const;
    void SaveToStream(QIODevice &stream) const;
    void SaveToFile(const QString &fileName) const;

    bool HasImage() const { return !m_image.isNull(); }
    int Width() const { return m_image.width(); }
    int Height() const { return m_image.height(); }
    int ColorType() const { return m_colorType; }

    // Grayscale8, Indexed8, RGB32 or ARGB32, as the colour type asks.
    const QImage &Pixels() const { return m_image; }
    // Keeps colour type and transparent colour; the image must have the same format as before.
    void SetPixels(const QImage &image) { m_image = image; }
    // For drawing: with all transparency as alpha.
    QImage ToImage() const;

    bool IsTransparent() const { return HasPartialTransparency() || m_transparentColor; }
    // Alpha values, or a palette with more than one transparent colour.
    bool HasPartialTransparency() const;
    std::optional<QRgb> TransparentColor() const { return m_transparentColor; }
    // Nothing for pictures with alpha.
    void SetTransparentColor(QRgb color);
    void RemoveTransparency();
    // Adds an alpha channel, opaque everywhere; nothing for palettes.
    void CreateAlpha();

private:
    QImage m_image;
    int m_colorType = COLOR_RGB;
    std::optional<QRgb> m_transparentColor;
};

// Level 255 makes a picture grey, 0 leaves it nearly as it is. Grey pictures stay.
void GreyOutPng(PngPicture &png, quint8 level);
// For RGB and RGBA pictures.
void ReplacePngColor(PngPicture &png, QRgb fromColor, QRgb toColor);
void MakePngColorTransparent(PngPicture &png, QRgb color);
// Pixels become opaque or fully transparent; half-transparent ones are drawn on white before.
void CopyPngWithBinaryAlpha(const PngPicture &source, PngPicture &target);
void PngToBitmap(const PngPicture &png, BitmapPicture &bitmap);
// The colour that stands for "transparent" when the picture becomes a bitmap; none for an empty picture.
std::optional<QRgb> GetPngKeyColor(const PngPicture &png);
// Clockwise by 90 or 270 degrees. Other angles raise CVException.
void RotatePng(PngPicture &png, int angle);
// For RGB and RGBA pictures, and for those of a single row or column. Others raise CVException.
void StretchPng(PngPicture &png, int width, int height);
