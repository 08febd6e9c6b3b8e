/*
 * Converts between PCX files and images. Decoding checks the header, picks an image format and
 * colour table, then unpacks row by row into a buffer that holds all planes of a row and turns
 * that into pixels. Encoding fills the header, packs each plane of a row by itself and appends a
 * colour table for pictures with one byte per pixel.
 */
#include "imaging/codecs.h"

#include "base/translation.h"

#include <QtEndian>

// A header of 128 bytes, then the rows: each plane of a row by itself, equal bytes in runs. Pictures of 256 colours
// have their table at the end of the file.

namespace
{
constexpr int HeaderSize = 128;
constexpr int TableSize = 769; // with the byte 12 in front

// Does not check the length: the caller makes sure that 3 * count bytes exist from start on.
QList<QRgb> ColorsAt(const QByteArray &data, qsizetype start, int count)
{
    QList<QRgb> colors;
    for (qsizetype at = start; colors.size() < count; at += 3)
        colors.append(qRgb(uchar(data[at]), uchar(data[at + 1]), uchar(data[at + 2])));
    return colors;
}

void AppendRow(QByteArray &data, const QByteArray &row)
{
    for (qsizetype at = 0; at < row.size();) {
        qsizetype end = at + 1;
        // A run's length has six bits, so it ends at 63 and a longer one is split.
        while (end < row.size() && end - at < 63 && row[end] == row[at])
            end++;
        // A byte from 0xc0 on would be read as a run length, so it is written as a run even when
        // single: 05 05 05 C1 becomes C3 05 C1 C1.
        if (end - at > 1 || uchar(row[at]) >= 0xc0)
            data.append(char(0xc0 | (end - at)));
        data.append(row[at]);
        at = end;
    }
}
} // namespace

QImage DecodePcx(const QByteArray &data)
{
    const CVException damaged(TranslateText(u"!!Fehler beim Laden des Bildes"_s));
    if (data.size() < HeaderSize)
        throw damaged;
    const auto word = [&](int at) { return int(qFromLittleEndian<quint16>(data.constData() + at)); };
    const int bits = uchar(data[3]);
    const int planes = uchar(data[65]);
    const int planeSize = word(66);
    // The corners are inclusive: 0 to 639 makes 640 pixels. Reversed corners give less than 1 and
    // are refused below.
    const int width = word(8) - word(4) + 1;
    const int height = word(10) - word(6) + 1;
    // A fourth plane is unpacked with the others but does not enter the pixels.
    const bool color = bits == 8 && planes >= 3;
    const bool valid = (bits == 1 && planes >= 1 && planes <= 4) || ((bits == 2 || bits == 4) && planes == 1) ||
                       (bits == 8 && (planes == 1 || planes == 3 || planes == 4));
    // The minimum plane size keeps the pixel loops inside the row buffer: 10 pixels of 1 bit need
    // (10 + 7) / 8 = 2 bytes.
    if (!valid || width < 1 || height < 1 || planeSize < (width * bits + 7) / 8)
        throw damaged;

    const bool bilevel = bits == 1 && planes == 1;
    QImage image = NewImage(width, height,
                            bilevel ? QImage::Format_Mono
                            : color ? QImage::Format_RGB32
                                    : QImage::Format_Indexed8);
    if (bilevel)
        image.setColorTable({0xff000000, 0xffffffff});
    else if (bits == 8 && planes == 1 && data.size() >= HeaderSize + TableSize && data[data.size() - TableSize] == 12)
        image.setColorTable(ColorsAt(data, data.size() - TableSize + 1, 256));
    else if (!color && bits < 8)
        image.setColorTable(ColorsAt(data, 16, 16));
    else if (!color)
        throw damaged;

    QByteArray row(qsizetype(planeSize) * planes, '\0');
    qsizetype at = HeaderSize;
    // Run and value live outside the loops, so a run may go on into the next plane or the next
    // row.
    int run = 0;
    char value = 0;
    for (int y = 0; y < height; y++) {
        for (char &byte : row) {
            if (run == 0) {
                if (at >= data.size())
                    throw damaged;
                value = data[at++];
                run = 1;
                if (uchar(value) >= 0xc0) {
                    // A length of 0 is taken as 1; otherwise the counter would drop below zero and
                    // never stop the run at the right byte.
                    run = std::max(1, value & 0x3f);
                    if (at >= data.size())
                        throw damaged;
                    value = data[at++];
                }
            }
            byte = value;
            run--;
        }
        const auto *source = reinterpret_cast<const uchar *>(row.constData());
        uchar *line = image.scanLine(y);
        if (color) {
            // The planes lie one after another in the buffer: red, green, blue.
            for (int x = 0; x < width; x++)
                reinterpret_cast<QRgb *>(line)[x] = qRgb(source[x], source[planeSize + x], source[2 * planeSize + x]);
        } else if (bilevel || bits == 8) {
            std::copy_n(source, (width * bits + 7) / 8, line);
        } else {
            for (int x = 0; x < width; x++) {
                const int bit = x * bits;
                int index = 0;
                // Takes the pixel's bits from each plane, the leftmost pixel in the highest bits.
                // With four planes of 1 bit, a pixel set in planes 0 and 2 gets index 1 + 4 = 5.
                // With 4 bits and one plane, pixel 1 is the low half of byte 0.
                for (int plane = 0; plane < planes; plane++)
                    index |= (source[plane * planeSize + bit / 8] >> (8 - bits - bit % 8) & ((1 << bits) - 1)) << plane;
                line[x] = uchar(index);
            }
        }
    }
    // The header counts dots per inch: 300 becomes 11811 per metre, which EncodePcx rounds back to
    // 300.
    image.setDotsPerMeterX(qRound(word(12) / 0.0254));
    image.setDotsPerMeterY(qRound(word(14) / 0.0254));
    return image;
}

// Formats other than Mono and RGB32 are taken as one byte per pixel, so the caller must convert
// anything else before.
QByteArray EncodePcx(const QImage &image)
{
    const bool bilevel = image.format() == QImage::Format_Mono;
    const bool color = image.format() == QImage::Format_RGB32;
    // The width stops one earlier because the plane size is rounded up to an even number: 65535
    // would become 65536, too much for its 16 bits.
    if (image.width() > 0xfffe || image.height() > 0xffff)
        throw PictureTooLargeError();
    // A bilevel row of 5 pixels needs 1 byte and gets 2; a row of 101 bytes gets 102.
    const int planeSize = ((bilevel ? (image.width() + 7) / 8 : image.width()) + 1) & ~1;

    QByteArray data(HeaderSize, '\0');
    const auto setWord = [&](int at, int value) { qToLittleEndian<quint16>(quint16(value), data.data() + at); };
    data[0] = 10;
    data[1] = 5;
    data[2] = 1;
    data[3] = bilevel ? 1 : 8;
    // The upper left corner stays at 0, so the lower right one is the size less 1.
    setWord(8, image.width() - 1);
    setWord(10, image.height() - 1);
    setWord(12, qRound(image.dotsPerMeterX() * 0.0254));
    setWord(14, qRound(image.dotsPerMeterY() * 0.0254));
    data[65] = color ? 3 : 1;
    setWord(66, planeSize);
    setWord(68, 1);

    // Set bits are white.
    const char invert = bilevel && qGray(image.color(0)) > qGray(image.color(1)) ? '\xff' : '\0';
    // The padding byte at the end is not touched by the loops and stays zero in every row.
    QByteArray plane(planeSize, '\0');
    for (int y = 0; y < image.height(); y++) {
        const uchar *line = image.constScanLine(y);
        if (color) {
            // Red, green, blue, the order in which DecodePcx expects the planes.
            for (const int shift : {16, 8, 0}) {
                for (int x = 0; x < image.width(); x++)
                    plane[x] = char(reinterpret_cast<const QRgb *>(line)[x] >> shift);
                AppendRow(data, plane);
            }
        } else {
            // Bilevel rows go by whole bytes of 8 pixels. The inversion applies to them alone; for
            // other formats it is zero.
            for (int x = 0; x < (bilevel ? (image.width() + 7) / 8 : image.width()); x++)
                plane[x] = char(line[x] ^ invert);
            AppendRow(data, plane);
        }
    }
    if (!bilevel && !color) {
        data.append(char(12));
        // Always writes 256 entries, since the reader finds the table by its distance from the
        // end. Greyscale gets a ramp, and entries beyond the image's own table become black.
        for (int i = 0; i < 256; i++) {
            const QRgb entry = image.format() == QImage::Format_Grayscale8 ? qRgb(i, i, i)
                               : i < image.colorCount()                    ? image.color(i)
                                                                           : 0;
            data.append(char(qRed(entry)));
            data.append(char(qGreen(entry)));
            data.append(char(qBlue(entry)));
        }
    }
    return data;
}
