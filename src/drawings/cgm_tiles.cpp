/*
 * Checks the measures of tile arrays and decodes tiles of two colours into one-bit images. Fax
 * data is wrapped in a TIFF file in memory so that RasterImage can decode it; tiles of one colour
 * are filled, and plain bits are copied cell by cell.
 */
#include "drawings/cgm_tiles.h"

#include "imaging/raster_image.h"

#include <QBuffer>
#include <QtEndian>

namespace
{
// Around the data of a fax, which says nothing of its size.
QByteArray MakeTiff(int compression, const QSize &size, const QByteArray &data)
{
    constexpr quint16 group3 = 3, group4 = 4;
    const struct {
        quint16 tag;
        quint32 value;
    } entries[] = {{256, quint32(size.width())},
                   {257, quint32(size.height())},
                   {258, 1}, // bit a cell
                   {259, compression == ctFaxGroup4 ? group4 : group3},
                   {262, 0}, // white is 0
                   {273, 8}, // where the data stands
                   {277, 1},
                   {278, quint32(size.height())},
                   {279, quint32(data.size())},
                   {292, compression == ctFaxGroup3Flat ? 1U : 0U}};
    QByteArray file = "II*\0"_ba;
    const auto add = [&file](auto number) {
        number = qToLittleEndian(number);
        file.append(reinterpret_cast<const char *>(&number), sizeof number);
    };
    // The directory follows the data and has to begin at an even offset: 5 bytes of data are
    // filled up to 6, so it stands at 8 + 6 = 14. Entry 279 keeps the true length, 5.
    const QByteArray even = data.size() % 2 ? data + '\0' : data;
    add(quint32(8 + even.size()));
    file += even;
    add(quint16(std::size(entries)));
    for (const auto &[tag, value] : entries) {
        constexpr quint16 longNumber = 4;
        add(tag);
        add(longNumber);
        add(quint32(1));
        add(value);
    }
    add(quint32(0));
    return file;
}

QImage ReadFax(int compression, const QSize &size, const QByteArray &data)
{
    // Some programs begin the data at an even byte; no fax begins with zeros of that length.
    const bool isFilled = compression == ctFaxGroup4 && data.startsWith('\0');
    QByteArray file = MakeTiff(compression, size, isFilled ? data.mid(1) : data);
    QBuffer stream(&file);
    stream.open(QIODevice::ReadOnly);
    RasterImage fax;
    if (!fax.LoadImageFromStream(stream))
        return {};
    QImage cells = fax.Image().convertToFormat(QImage::Format_Mono);
    // The image may come with either order of colours; afterwards the darker one has index 1, as
    // in the other branches of ReadTwoColorTile.
    if (qGray(cells.color(0)) < qGray(cells.color(1)))
        cells.invertPixels(); // 1 is black
    return cells;
}
} // namespace

bool CgmTileArray::IsValid() const
{
    constexpr int maxTiles = 1'000'000;
    constexpr int maxSide = 1'000'000;
    // Multiplied in 64 bits, since two large counts would overflow an int before they could be
    // compared.
    return !count.isEmpty() && !tile.isEmpty() && qint64(count.width()) * count.height() <= maxTiles &&
           tile.width() <= maxSide && tile.height() <= maxSide && qint64(count.width()) * tile.width() <= maxSide &&
           qint64(count.height()) * tile.height() <= maxSide;
}

QImage ReadTwoColorTile(int compression, const QSize &size, int rowPadding, const QByteArray &data)
{
    if (compression >= ctFaxGroup4 && compression <= ctFaxGroup3Flat)
        return ReadFax(compression, size, data);
    QImage cells(size, QImage::Format_Mono);
    if (cells.isNull())
        return {};
    cells.fill(compression == ctForeground ? 1 : 0);
    if (compression == ctBackground || compression == ctForeground)
        return cells;
    const qint64 padding = qMax(1, rowPadding);
    // Rounds a row up to the padding: 10 cells with a padding of 16 take 16 bits. A padding of 0
    // counts as 1.
    const qint64 rowBits = (size.width() + padding - 1) / padding * padding;
    // The last row may lack its filling: 3 such rows need 2 * 16 + 10 = 42 bits, so 6 bytes are
    // enough.
    if (compression != ctPlain || data.size() * 8 < rowBits * (size.height() - 1) + size.width())
        return {};
    for (int y = 0; y < size.height(); ++y) {
        for (int x = 0; x < size.width(); ++x) {
            const qint64 bit = rowBits * y + x;
            // The highest bit of a byte is its leftmost cell.
            if (data[bit / 8] >> (7 - bit % 8) & 1)
                cells.setPixel(x, y, 1);
        }
    }
    return cells;
}
