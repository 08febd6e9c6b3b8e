/*
 * Keeps a PNG as a QImage together with its colour type and transparent colour, and edits, scales
 * and converts such pictures. Loading walks the chunks up to the pixels, lets Qt decode the data
 * and brings the image into the one format that belongs to the colour type; saving adds the
 * transparent colour to what Qt has encoded. The routines at the end take a copy of Pixels, change
 * it and hand it back through SetPixels, so they have to keep its format. A palette holds its
 * transparency as alpha in the colour table, whereas grey and RGB pictures hold it only in
 * m_transparentColor.
 */
#include "imaging/png_picture.h"

#include "base/file_system.h"
#include "imaging/codecs.h"

#include <QBuffer>
#include <QtEndian>

#include <zlib.h>

#include <cmath>

// Also serves as the mask of the alpha bits; its complement selects the colour.
static constexpr QRgb Opaque = 0xff000000;

// Calls back for every pixel of an image of 32 bits.
template <typename Change>
static void ForEachPixel(QImage &image, Change change)
{
    for (int y = 0; y < image.height(); y++) {
        // scanLine detaches the image from its copies, so a change here does not reach a picture
        // that shares the pixels.
        auto *line = reinterpret_cast<QRgb *>(image.scanLine(y));
        for (int x = 0; x < image.width(); x++)
            change(line[x]);
    }
}

static QImage WithoutColor(const QImage &image, QRgb color)
{
    QImage result = image.convertToFormat(QImage::Format_ARGB32);
    // The key gets full alpha because opaque pixels carry it in this format; without it a key
    // given with alpha 0 would match none of them.
    ForEachPixel(result, [key = color | Opaque](QRgb &pixel) {
        if (pixel == key)
            pixel = 0;
    });
    return result;
}

QImage BitmapPicture::ToImage() const
{
    return TransparentColor ? WithoutColor(Image, *TransparentColor) : Image;
}

void BitmapPicture::MakeTransparent()
{
    // An empty image has no bottom row; its height of 0 would ask for row -1.
    if (!Image.isNull())
        TransparentColor = Image.pixel(0, Image.height() - 1);
}

// Stops at the first pixel data, as the header and the transparency chunk stand before it. A chunk
// is four bytes of size, four of type, the data and four of check sum; the sums are skipped.
PngHeader ReadPngHeader(QIODevice &stream)
{
    const CVException invalid(u"Invalid PNG file"_s);
    if (stream.read(8) != QByteArrayView("\x89PNG\r\n\x1a\n"))
        throw invalid;
    PngHeader header;
    for (bool first = true;; first = false) {
        const QByteArray chunk = stream.read(8);
        if (chunk.size() < 8)
            throw invalid;
        const quint32 size = qFromBigEndian<quint32>(chunk.constData());
        const QByteArrayView type = QByteArrayView(chunk).last(4);
        // The header chunk must come first and only once: this fails both when the first chunk is
        // another one and when a later one is a header again.
        if (first != (type == QByteArrayView("IHDR")))
            throw invalid;
        if (type == QByteArrayView("IDAT") || type == QByteArrayView("IEND"))
            return header;
        if (first || type == QByteArrayView("tRNS")) {
            // Transparency has at most 256 bytes, one for each palette entry. A chunk that claims
            // more fails the comparison below without being read whole.
            const QByteArray data = stream.read(std::min(size, 256u));
            if (data.size() != qsizetype(size) || (first && size != 13))
                throw invalid;
            if (first) {
                // Width and height take the first eight of the 13 bytes.
                header.bitDepth = uchar(data[8]);
                header.colorType = uchar(data[9]);
            } else {
                header.transparency = data;
            }
            stream.skip(4);
        } else if (stream.skip(qint64(size) + 4) != qint64(size) + 4) {
            // The sum is made in 64 bits, since a size near the 32-bit limit would wrap around
            // when 4 is added.
            throw invalid;
        }
    }
}

// The colour that the header of a grey or RGB picture names, in eight bits a channel.
static std::optional<QRgb> KeyColor(const PngHeader &header)
{
    // The chunk stores 16 bits a channel whatever the depth. At 4 bits a value of 5 becomes 5 *
    // 255 / 15 = 85; at 16 bits the high byte is taken.
    const auto channel = [&](int index) {
        const int value = qFromBigEndian<quint16>(header.transparency.constData() + 2 * index);
        return header.bitDepth == 16 ? value >> 8 : value * 255 / ((1 << header.bitDepth) - 1);
    };
    if (header.colorType == COLOR_GRAYSCALE && header.transparency.size() == 2)
        return qRgb(channel(0), channel(0), channel(0));
    if (header.colorType == COLOR_RGB && header.transparency.size() == 6)
        return qRgb(channel(0), channel(1), channel(2));
    return {};
}

// The transparent entry of a palette, when there is one and all others are opaque.
static std::optional<QRgb> SingleTransparentColor(const QImage &image)
{
    std::optional<QRgb> found;
    for (const QRgb color : image.colorTable()) {
        if (qAlpha(color) == 255)
            continue;
        // A half-transparent entry or a second transparent one cannot be told by a single colour.
        // HasPartialTransparency then reports the picture.
        if (qAlpha(color) != 0 || found)
            return {};
        found = color | Opaque;
    }
    return found;
}

PngPicture::PngPicture(const QImage &image)
{
    switch (image.format()) {
    case QImage::Format_Invalid:
        break;
    case QImage::Format_Mono:
    case QImage::Format_MonoLSB:
    case QImage::Format_Indexed8:
        m_colorType = COLOR_PALETTE;
        // One-bit images get a byte for each pixel too, so that palette pictures have a single
        // format.
        m_image = image.convertToFormat(QImage::Format_Indexed8);
        m_transparentColor = SingleTransparentColor(m_image);
        break;
    case QImage::Format_Grayscale8:
        m_colorType = COLOR_GRAYSCALE;
        m_image = image;
        break;
    default:
        m_colorType = image.hasAlphaChannel() ? COLOR_RGBALPHA : COLOR_RGB;
        m_image = image.convertToFormat(image.hasAlphaChannel() ? QImage::Format_ARGB32 : QImage::Format_RGB32);
    }
}

// The conversion to RGB32 makes this an RGB picture, for which SetTransparentColor just stores the
// colour. An empty bitmap gives an empty picture without one.
PngPicture::PngPicture(const BitmapPicture &bitmap) : PngPicture(bitmap.Image.convertToFormat(QImage::Format_RGB32))
{
    if (bitmap.TransparentColor)
        SetTransparentColor(*bitmap.TransparentColor);
}

void PngPicture::LoadFromData(const QByteArray &data)
{
    QBuffer buffer;
    buffer.setData(data);
    buffer.open(QIODevice::ReadOnly);
    // Works on local variables up to the last lines, so an exception from reading or decoding
    // leaves the old picture in place.
    const PngHeader header = ReadPngHeader(buffer);
    QImage image = DecodeWithQt(data, ptPng);

    switch (header.colorType) {
    case COLOR_GRAYSCALE:
        // The transparent grey has lost its value in the table that Qt has made.
        if (image.depth() <= 8 && image.colorCount() > 1) {
            // Writes an even scale into the table: of 16 entries, number 5 becomes 5 * 255 / 15 =
            // 85, just as KeyColor computes it, so that pixels and key match. In one-bit images
            // entry 0 is white: (1 - 0) * 255 / 1 = 255.
            const int last = image.colorCount() - 1;
            const bool whiteFirst = image.depth() == 1;
            for (int i = 0; i <= last; i++) {
                const int grey = (whiteFirst ? last - i : i) * 255 / last;
                image.setColor(i, qRgb(grey, grey, grey));
            }
        }
        // Alpha is dropped here because the transparent grey is taken from the header below.
        if (image.hasAlphaChannel())
            image.convertTo(QImage::Format_RGB32);
        image.convertTo(QImage::Format_Grayscale8);
        break;
    case COLOR_PALETTE:
        image.convertTo(QImage::Format_Indexed8);
        break;
    default:
        // Grey with alpha is held as ARGB32 as well; only the colour type tells it from RGBA.
        image.convertTo(header.colorType >= COLOR_GRAYSCALEALPHA ? QImage::Format_ARGB32 : QImage::Format_RGB32);
    }
    m_colorType = header.colorType;
    m_transparentColor = m_colorType == COLOR_PALETTE ? SingleTransparentColor(image) : KeyColor(header);
    m_image = image;
}

void PngPicture::LoadFromStream(QIODevice &stream)
{
    LoadFromData(ReadPictureData(stream));
}

void PngPicture::LoadFromFile(const QString &fileName)
{
    LoadFromStream(*OpenFileForReading(fileName));
}

QByteArray PngPicture::SaveToData() const
{
    QByteArray data = EncodeWithQt(m_image, ptPng);
    // Palettes are complete at this point, as their transparency is alpha in the colour table.
    // Pictures with alpha have no transparent colour, so only grey and RGB go on.
    if (!m_transparentColor || m_colorType == COLOR_PALETTE)
        return data;

    // Qt writes no transparent colour. Its chunk stands after the header: size, type, values and check sum.
    QByteArray chunk;
    QDataStream out(&chunk, QIODevice::WriteOnly);
    const QRgb color = *m_transparentColor;
    // The size counts the values alone: three of two bytes, or one. QDataStream writes big endian
    // by default, which PNG needs.
    out << quint32(m_colorType == COLOR_RGB ? 6 : 2);
    out.writeRawData("tRNS", 4);
    if (m_colorType == COLOR_RGB)
        out << quint16(qRed(color)) << quint16(qGreen(color)) << quint16(qBlue(color));
    else
        out << quint16(qGray(color));
    const auto *bytes = reinterpret_cast<const Bytef *>(chunk.constData());
    // The check sum covers type and values but not the size, hence the 4 bytes left out.
    out << quint32(crc32(0, bytes + 4, uInt(chunk.size() - 4)));
    // 8 bytes of signature, then the header chunk with 4 + 4 + 13 + 4 = 25.
    constexpr int headerEnd = 33;
    return data.insert(headerEnd, chunk);
}

void PngPicture::SaveToStream(QIODevice &stream) const
{
    const QByteArray data = SaveToData();
    WriteToStream(stream, data.constData(), data.size());
}

void PngPicture::SaveToFile(const QString &fileName) const
{
    WriteStringToFile(fileName, SaveToData());
}

QImage PngPicture::ToImage() const
{
    return m_transparentColor && m_colorType != COLOR_PALETTE ? WithoutColor(m_image, *m_transparentColor) : m_image;
}

bool PngPicture::HasPartialTransparency() const
{
    // Decided by type, not by pixels: a picture with an alpha channel counts even if it is opaque
    // everywhere.
    return m_colorType >= COLOR_GRAYSCALEALPHA ||
           (m_colorType == COLOR_PALETTE && !m_transparentColor && m_image.hasAlphaChannel());
}

void PngPicture::SetTransparentColor(QRgb color)
{
    if (!HasImage() || m_colorType >= COLOR_GRAYSCALEALPHA)
        return;
    m_transparentColor = color | Opaque;
    if (m_colorType != COLOR_PALETTE)
        return;
    bool found = false;
    for (int i = 0; i < m_image.colorCount(); i++) {
        // Only the first entry of this colour becomes transparent, even if the palette has it
        // twice. The others are made opaque, so earlier transparency is lost.
        const bool transparent = !found && (m_image.color(i) | Opaque) == *m_transparentColor;
        m_image.setColor(i, transparent ? m_image.color(i) & ~Opaque : m_image.color(i) | Opaque);
        found |= transparent;
    }
    // The palette lacks the colour: the picture is now fully opaque and has no key.
    if (!found)
        m_transparentColor.reset();
}

void PngPicture::RemoveTransparency()
{
    m_transparentColor.reset();
    if (m_colorType == COLOR_PALETTE) {
        for (int i = 0; i < m_image.colorCount(); i++)
            m_image.setColor(i, m_image.color(i) | Opaque);
    } else if (m_colorType >= COLOR_GRAYSCALEALPHA) {
        m_image.convertTo(QImage::Format_RGB32);
        // Has to be tested before the type is lowered below, which turns 4 into 0 (grey) and 6
        // into 2 (RGB).
        if (m_colorType == COLOR_GRAYSCALEALPHA)
            m_image.convertTo(QImage::Format_Grayscale8);
        m_colorType -= COLOR_GRAYSCALEALPHA;
    }
}

void PngPicture::CreateAlpha()
{
    if (!HasImage() || (m_colorType != COLOR_GRAYSCALE && m_colorType != COLOR_RGB))
        return;
    // Types with alpha have no transparent colour, and pixels that had it become opaque.
    m_transparentColor.reset();
    m_image.convertTo(QImage::Format_ARGB32);
    m_colorType += COLOR_GRAYSCALEALPHA;
}

// --- Routines ---

void GreyOutPng(PngPicture &png, quint8 level)
{
    if (png.ColorType() == COLOR_GRAYSCALE || png.ColorType() == COLOR_GRAYSCALEALPHA)
        return;
    // Round halves to the even number.
    std::array<int, 256> ofColor, ofGrey;
    // Level 255 gives 0 and i, so only the grey is left. Level 0 gives 254 and 1 for i = 255,
    // together 255 again. At level 127 both are 127.5, rounded to 128, and the sum of 256 is why
    // the channels are limited below.
    for (int i = 0; i < 256; i++) {
        ofColor[i] = int(std::lrint(i / 256.0 * (255 - level)));
        ofGrey[i] = int(std::lrint(i / 256.0 * (level + 1)));
    }
    const auto greyed = [&](QRgb color) {
        const int grey = ofGrey[std::lrint(0.3 * qRed(color) + 0.59 * qGreen(color) + 0.11 * qBlue(color))];
        const auto channel = [&](int value) { return std::min(255, ofColor[value] + grey); };
        return qRgba(channel(qRed(color)), channel(qGreen(color)), channel(qBlue(color)), qAlpha(color));
    };

    QImage image = png.Pixels();
    // For a palette it is enough to change the colour table; the pixels are indexes into it.
    if (png.ColorType() == COLOR_PALETTE)
        for (int i = 0; i < image.colorCount(); i++)
            image.setColor(i, greyed(image.color(i)));
    else
        ForEachPixel(image, [&](QRgb &pixel) { pixel = greyed(pixel); });
    png.SetPixels(image);
}

void ReplacePngColor(PngPicture &png, QRgb fromColor, QRgb toColor)
{
    if (png.ColorType() != COLOR_RGB && png.ColorType() != COLOR_RGBALPHA)
        return;
    QImage image = png.Pixels();
    ForEachPixel(image, [=](QRgb &pixel) {
        // The mask leaves alpha out of the comparison, and the pixel keeps its own alpha with the
        // new colour.
        if (((pixel ^ fromColor) & ~Opaque) == 0)
            pixel = (pixel & Opaque) | (toColor & ~Opaque);
    });
    png.SetPixels(image);
}

void MakePngColorTransparent(PngPicture &png, QRgb color)
{
    if (png.ColorType() == COLOR_PALETTE) {
        png.SetTransparentColor(color);
        return;
    }
    // CreateAlpha does nothing for a picture that has alpha already, so the old channel is removed
    // first. Afterwards only the given colour is transparent.
    png.RemoveTransparency();
    png.CreateAlpha();
    QImage image = png.Pixels();
    ForEachPixel(image, [=](QRgb &pixel) {
        if (((pixel ^ color) & ~Opaque) == 0)
            pixel &= ~Opaque;
    });
    png.SetPixels(image);
}

void CopyPngWithBinaryAlpha(const PngPicture &source, PngPicture &target)
{
    // A single transparent colour is binary already, so the copy keeps type and palette. Other
    // pictures come out as RGBA.
    if (!source.HasPartialTransparency()) {
        target = source;
        return;
    }
    QImage image = source.Pixels().convertToFormat(QImage::Format_ARGB32);
    ForEachPixel(image, [](QRgb &pixel) {
        const int alpha = qAlpha(pixel);
        // Channel 100 with alpha 128 gives 255 - 155 * 128 / 255 = 178. Alpha 255 leaves the
        // channel as it is, alpha 0 makes it white.
        const auto onWhite = [=](int channel) { return 255 - (255 - channel) * alpha / 255; };
        pixel = qRgba(onWhite(qRed(pixel)), onWhite(qGreen(pixel)), onWhite(qBlue(pixel)), alpha ? 255 : 0);
    });
    target = PngPicture(image);
}

std::optional<QRgb> GetPngKeyColor(const PngPicture &png)
{
    // A black key is not used; such a picture gets a colour in the same way as one with alpha.
    if (png.TransparentColor() && png.TransparentColor() != Opaque)
        return png.TransparentColor();
    if (!png.HasImage())
        return {};
    // Beside that of the first pixel, which often is background: where edges are blended, it does not show.
    const QRgb first = png.Pixels().pixel(0, 0);
    // (10, 200, 250) gives (12, 198, 252). The limits keep channels in range: white gives (255,
    // 253, 255).
    return qRgb(std::min(255, qRed(first) + 2), std::max(0, qGreen(first) - 2), std::min(255, qBlue(first) + 2));
}

void PngToBitmap(const PngPicture &png, BitmapPicture &bitmap)
{
    if (!png.IsTransparent()) {
        bitmap = {png.Pixels().convertToFormat(QImage::Format_RGB32), {}};
        return;
    }
    // Taken from the source, because the copy below may have its first pixel blended with white.
    const QRgb key = GetPngKeyColor(png).value_or(Opaque);
    PngPicture binary;
    CopyPngWithBinaryAlpha(png, binary);
    // ToImage turns a transparent colour into alpha, so both kinds of transparency arrive at the
    // loop as alpha 0.
    QImage image = binary.ToImage().convertToFormat(QImage::Format_ARGB32);
    ForEachPixel(image, [=](QRgb &pixel) {
        // What is visible must not disappear because it has the key's colour.
        pixel = qAlpha(pixel) == 0 ? key : pixel == key ? pixel ^ 1 : pixel;
    });
    bitmap = {image.convertToFormat(QImage::Format_RGB32), key};
}

void RotatePng(PngPicture &png, int angle)
{
    if (angle != 90 && angle != 270)
        throw CVException(u"RotateTransFile: only 270 and 90 deg is supported"_s);
    // Quarter turns only move pixels, so the format stays as SetPixels needs it, while width and
    // height change places.
    png.SetPixels(png.Pixels().transformed(QTransform().rotate(angle)));
}

void StretchPng(PngPicture &png, int width, int height)
{
    if (!png.HasImage() || width < 1 || height < 1)
        return;
    // Mixing needs two rows and two columns. Smaller pictures are scaled by Qt and come out as
    // RGBA, with a transparent colour turned into alpha.
    if (png.Width() < 2 || png.Height() < 2) {
        png = PngPicture(png.ToImage().convertToFormat(QImage::Format_ARGB32).scaled(width, height));
        return;
    }
    if (png.ColorType() != COLOR_RGB && png.ColorType() != COLOR_RGBALPHA)
        throw CVException(u"Only COLOR_RGBALPHA and COLOR_RGB formats are supported"_s);

    // Each pixel is mixed from the four around its place in the source.
    struct Place {
        int index;
        float share;
    };
    const auto placesOf = [](int target, int source) {
        std::vector<Place> places(target);
        // From 3 to 4 pixels the factor is 4 / 2 = 2, and the positions are 0, 0.5, 1 and 1.5:
        // indexes 0, 0, 1, 1 with shares 0, 0.5, 0, 0.5.
        const float factor = float(target) / float(source - 1);
        for (int i = 0; i < target; i++) {
            const float position = float(i) / factor;
            // The limit keeps index + 1 inside the source, which the loop below reads as the right
            // or lower neighbour.
            const int index = std::min(int(position), source - 2);
            places[i] = {index, position - float(index)};
        }
        return places;
    };
    const std::vector<Place> columns = placesOf(width, png.Width());
    const std::vector<Place> rows = placesOf(height, png.Height());
    const QImage &source = png.Pixels();
    QImage target = NewImage(width, height, source.format());
    for (int y = 0; y < height; y++) {
        const auto [row, down] = rows[y];
        const uchar *upper = source.constScanLine(row);
        const uchar *lower = source.constScanLine(row + 1);
        uchar *line = target.scanLine(y);
        for (int x = 0; x < width; x++) {
            const auto [column, right] = columns[x];
            // Upper left, upper right, lower left and lower right; together they make 1. With
            // right = 0.5 and down = 0 they are 0.5, 0.5, 0 and 0.
            const float shares[] = {(1 - right) * (1 - down), right * (1 - down), (1 - right) * down, right * down};
            // A pixel has four bytes in both formats, so at + 4 is the same channel of the next
            // pixel. Alpha is mixed like the colours.
            for (int at = 4 * column; at < 4 * column + 4; at++) {
                const float sum = float(upper[at]) * shares[0] + float(upper[at + 4]) * shares[1] +
                                  float(lower[at]) * shares[2] + float(lower[at + 4]) * shares[3];
                *line++ = uchar(std::lrint(sum));
            }
        }
    }
    png.SetPixels(target);
}
