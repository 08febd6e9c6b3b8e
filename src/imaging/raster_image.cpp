/*
 * Holds a picture in one of a few fixed formats and loads, changes and writes it. Load finds the
 * type, decodes the bytes and gives the result to SetImage, which normalizes it and fills in a
 * resolution. The edits make a new picture and hand it to Replace, which keeps the resolution.
 * ExportImage chooses the writer by the type and options that loading or SetExportFormat left
 * behind. Drawings of 1 bit a pixel have their own code for shrinking and turning, which skips the
 * empty background.
 */
#include "imaging/raster_image.h"

#include "base/file_system.h"
#include "base/path_map.h"
#include "base/translation.h"
#include "imaging/raster_formats.h"

#include <QPainter>

#include <cmath>

namespace
{
// People see these codes in messages.
enum ImportResult { irDone = 0, irDamaged = 2, irOutOfMemory = 8 };

constexpr double MetersPerInch = 0.0254;
constexpr int DefaultDpi = 96;

// Rounds to the nearest number, and GetDpiX rounds again on the way back, so the value survives:
// 96 dpi become 3780 dots per meter, which read as 96.012 and give 96.
int PerMeter(int dpi)
{
    return int(dpi / MetersPerInch + 0.5);
}

QImage OnWhite(const QImage &image)
{
    QImage result = NewImage(image.width(), image.height(), QImage::Format_RGB32);
    result.fill(Qt::white);
    result.setDotsPerMeterX(image.dotsPerMeterX());
    result.setDotsPerMeterY(image.dotsPerMeterY());
    QPainter painter(&result);
    painter.drawImage(0, 0, image);
    return result;
}

QRgb OnWhite(QRgb color)
{
    // Mixes with white by opacity: black with alpha 128 gives 255 - 255 * 128 / 255 = 127, and
    // alpha 0 gives white.
    const auto blend = [&](int channel) { return 255 - (255 - channel) * qAlpha(color) / 255; };
    return qRgb(blend(qRed(color)), blend(qGreen(color)), blend(qBlue(color)));
}

// Into one of the four formats that RasterImage holds, without transparency.
QImage Normalized(QImage image)
{
    switch (image.format()) {
    case QImage::Format_MonoLSB:
        image.convertTo(QImage::Format_Mono);
        [[fallthrough]];
    case QImage::Format_Mono:
    case QImage::Format_Indexed8:
        // The pixels are indexes here, so blending the colours of the table is enough and the
        // picture keeps its depth.
        if (image.hasAlphaChannel())
            for (int i = 0; i < image.colorCount(); i++)
                image.setColor(i, OnWhite(image.color(i)));
        return image;
    case QImage::Format_Invalid:
    case QImage::Format_Grayscale8:
    case QImage::Format_RGB32:
        return image;
    case QImage::Format_Grayscale16:
        return std::move(image).convertToFormat(QImage::Format_Grayscale8);
    default:
        return image.hasAlphaChannel() ? OnWhite(image) : std::move(image).convertToFormat(QImage::Format_RGB32);
    }
}

// BitsToGreys looks at the red channel alone, so a table with real colours must not get there.
bool HasOnlyGreys(const QImage &image)
{
    const QList<QRgb> colors = image.colorTable();
    return std::all_of(colors.begin(), colors.end(),
                       [](QRgb c) { return qRed(c) == qGreen(c) && qGreen(c) == qBlue(c); });
}

// Counts the pixels of a row that are no background, stretch by stretch: most of a drawing is empty. Positions are in
// 1/256 pixels.
class PixelCounter
{
public:
    // The bits of the background are all set, or none.
    PixelCounter(const QImage &image, bool background)
        : m_background(background ? 0xff : 0), m_before(size_t(image.bytesPerLine() + 1))
    {
    }

    void SetRow(const uchar *row)
    {
        m_row = row;
        m_end = 0;
    }
    // Goes on to the next pixels. False when the rest of the row is empty.
    bool FindNext()
    {
        const size_t rowEnd = m_before.size() - 1;
        // Skips empty words, then takes words up to the next empty one. The search starts at the
        // last m_end, which is why SetRow sets that to zero.
        for (m_start = m_end; m_start < rowEnd && IsEmptyWord(m_start);)
            m_start += WordSize;
        for (m_end = m_start; m_end < rowEnd && !IsEmptyWord(m_end);)
            m_end += WordSize;
        m_before[m_start] = 0;
        for (size_t i = m_start; i < m_end; i++)
            m_before[i + 1] = m_before[i] + BitCounts[Byte(i)];
        return m_start < m_end;
    }
    size_t FirstByte() const { return m_start; }
    qint64 End() const { return qint64(m_end) << 11; }
    // Since the beginning of the stretch.
    qint64 CountBefore(qint64 position) const
    {
        const qint64 pixel = position >> 8;
        const size_t byte = size_t(pixel >> 3);
        if (byte < m_start)
            return 0;
        if (byte >= m_end)
            return qint64(m_before[m_end]) << 8;
        // The leftmost pixel is the highest bit. For position 2688, the middle of pixel 10, byte
        // is 1 and bit is 5: shifting by 6 leaves pixels 8 and 9 to count, and pixel 10 adds 128
        // if drawn.
        const int bit = 7 - (pixel & 7);
        return (qint64(m_before[byte] + BitCounts[Byte(byte) >> (bit + 1)]) << 8) +
               (Byte(byte) >> bit & 1) * (position & 255);
    }

private:
    static constexpr size_t WordSize = 4; // rows are whole words

    uchar Byte(size_t index) const { return m_row[index] ^ m_background; }
    bool IsEmptyWord(size_t index) const
    {
        quint32 word;
        memcpy(&word, m_row + index, WordSize);
        return word == m_background * 0x01010101u;
    }

    static constexpr auto BitCounts = [] {
        std::array<uchar, 256> counts = {};
        for (int i = 1; i < 256; i++)
            counts[i] = uchar(counts[i / 2] + i % 2);
        return counts;
    }();
    const uchar m_background;
    const uchar *m_row = nullptr;
    size_t m_start = 0; // bytes
    size_t m_end = 0;
    // Drawn pixels from the start of the stretch up to each byte. Entries outside m_start to m_end
    // may be left from earlier stretches.
    std::vector<int> m_before;
};

// Each pixel of the result has the mean grey of the area that it covers. QImage would first make a picture of 32 bits a
// pixel, a gigabyte for a large drawing.
QImage BitsToGreys(const QImage &image, const QRect &part, const QSize &size)
{
    const auto border = [](int start, int length, int index, int count) {
        // Multiplying before dividing keeps the fractions: 10 pixels onto 4 columns give borders
        // at 0, 640, 1280, 1920 and 2560, so a column covers 2.5 pixels. Neighbours share a
        // border, so nothing is counted twice.
        return (qint64(start) << 8) + (qint64(length) << 8) * index / count;
    };
    std::vector<qint64> columns(size.width() + 1);
    for (int x = 0; x <= size.width(); x++)
        columns[x] = border(part.left(), part.width(), x, size.width());
    // In which each byte of a row begins.
    std::vector<int> columnOfByte(size_t(image.bytesPerLine()));
    for (size_t byte = 0, x = 0; byte < columnOfByte.size(); byte++) {
        // With borders 640 apart, byte 1 begins at 2048 and so in column 3. Bytes right of the
        // part get size.width(), at which the loop over the columns ends at once.
        while (x + 1 < columns.size() && columns[x + 1] <= qint64(byte) << 11)
            x++;
        columnOfByte[byte] = int(x);
    }

    const bool background = qRed(image.color(1)) > qRed(image.color(0));
    const double empty = qRed(image.color(background));
    const double drawn = qRed(image.color(!background));
    QImage result = NewImage(size.width(), size.height(), QImage::Format_Grayscale8);
    PixelCounter counter(image, background);
    std::vector<qint64> sums(size.width());
    for (int y = 0; y < size.height(); y++) {
        const qint64 top = border(part.top(), part.height(), y, size.height());
        const qint64 bottom = border(part.top(), part.height(), y + 1, size.height());
        std::fill(sums.begin(), sums.end(), 0);
        for (qint64 row = top >> 8; row << 8 < bottom; row++) {
            // The share of the row that lies in this line: 5 rows onto 2 have a border at 640, so
            // row 2 gives 128 to either line.
            const qint64 weight = std::min(bottom, (row + 1) << 8) - std::max(top, row << 8);
            counter.SetRow(image.constScanLine(int(row)));
            while (counter.FindNext()) {
                int x = columnOfByte[counter.FirstByte()];
                // Not zero where the part begins within the stretch: this takes off the drawn
                // pixels left of it.
                qint64 before = counter.CountBefore(columns[x]);
                for (; x < size.width() && columns[x] < counter.End(); x++) {
                    const qint64 next = counter.CountBefore(columns[x + 1]);
                    sums[x] += (next - before) * weight;
                    before = next;
                }
            }
        }
        uchar *line = result.scanLine(y);
        for (int x = 0; x < size.width(); x++) {
            // Sums and area are both in 1/65536 pixels. Black on white with half of the area drawn
            // gives 255 - 127.5 + 0.5 = 128.
            const double area = double(columns[x + 1] - columns[x]) * double(bottom - top);
            line[x] = uchar(empty + (drawn - empty) * (double(sums[x]) / area) + 0.5);
        }
    }
    return result;
}

QImage Stretched(const QImage &image, const QRect &part, const QSize &size)
{
    const bool smaller = size.width() < part.width() || size.height() < part.height();
    if (smaller && image.format() == QImage::Format_Mono && HasOnlyGreys(image) && size.width() <= part.width() &&
        size.height() <= part.height())
        return BitsToGreys(image, part, size);

    // A view on the part saves copying it, where its rows start at whole bytes.
    const int bytes = image.depth() / 8;
    QImage source = part == image.rect() ? image
                    : bytes == 0         ? image.copy(part)
                                         : QImage(image.constScanLine(part.top()) + qsizetype(part.left()) * bytes,
                                                  part.width(), part.height(), image.bytesPerLine(), image.format());
    // A picture made from raw bytes has no colour table, so its indexes would have no colours.
    if (bytes == 1)
        source.setColorTable(image.colorTable());
    QImage result =
        source.scaled(size, Qt::IgnoreAspectRatio, smaller ? Qt::SmoothTransformation : Qt::FastTransformation);
    if (image.format() == QImage::Format_Grayscale8)
        result.convertTo(QImage::Format_Grayscale8);
    return result;
}

// Drawings are nearly all background, so only the other bits are moved.
QImage TurnedBits(const QImage &image, bool clockwise)
{
    QImage result = NewImage(image.height(), image.width(), QImage::Format_Mono);
    result.setColorTable(image.colorTable());
    // The choice affects speed, not the result: the bits that differ from the fill are flipped,
    // whichever it is. The lighter colour usually leaves fewer of them.
    const bool background = qGray(image.color(1)) > qGray(image.color(0));
    result.fill(background);
    uchar *bits = result.bits();
    const qsizetype rowSize = result.bytesPerLine();
    const uchar empty = background ? 0xff : 0;
    for (int y = 0; y < image.height(); y++) {
        const uchar *line = image.constScanLine(y);
        // Clockwise, the top row becomes the right column: with a height of 100, row 0 goes to
        // column 99, and its pixel x to row x.
        const int column = clockwise ? image.height() - 1 - y : y;
        const uchar bit = uchar(0x80 >> (column & 7));
        for (int byte = 0; byte < (image.width() + 7) / 8; byte++) {
            if (line[byte] == empty)
                continue;
            // The last byte may have unused bits behind the width, which would land outside the
            // result.
            for (int x = byte * 8; x < std::min(byte * 8 + 8, image.width()); x++)
                if ((line[byte] ^ empty) & 0x80 >> (x & 7))
                    bits[(clockwise ? x : image.width() - 1 - x) * rowSize + column / 8] ^= bit;
        }
    }
    return result;
}
} // namespace

void RasterImage::SetImage(QImage image)
{
    m_image = Normalized(std::move(image));
    // Qt gives pictures without a resolution that of the screen.
    static const int unknown = QImage(1, 1, QImage::Format_Mono).dotsPerMeterX();
    if (m_image.dotsPerMeterX() == unknown) {
        m_image.setDotsPerMeterX(PerMeter(DefaultDpi));
        m_image.setDotsPerMeterY(PerMeter(DefaultDpi));
    }
}

void RasterImage::Replace(QImage image)
{
    // QImage gives a null picture when memory runs out. Throwing before m_image is touched keeps
    // the old picture.
    if (image.isNull())
        throw PictureTooLargeError();
    image.setDotsPerMeterX(m_image.dotsPerMeterX());
    image.setDotsPerMeterY(m_image.dotsPerMeterY());
    m_image = Normalized(std::move(image));
}

bool RasterImage::LoadFromFile(const QString &fileName, bool upright)
{
    QFile file(PathMap::ToNative(fileName));
    if (file.open(QIODevice::ReadOnly))
        return Load(file, upright);
    *this = {};
    m_lastImportResult = irDamaged;
    return false;
}

bool RasterImage::LoadImageFromStream(QIODevice &stream)
{
    return Load(stream, false);
}

bool RasterImage::Load(QIODevice &stream, bool upright)
{
    *this = {};
    try {
        int compression;
        const int type = DetectPictureFormat(stream, compression);
        stream.seek(0);
        const QByteArray data = ReadPictureData(stream);
        SetImage(FindRasterFormat(type)->read(data, upright));
        // Set after the picture, so that a failed load leaves the values of an empty object, TIFF
        // and 0.
        m_fileType = type;
        m_exportOptions = compression;
    } catch (const PictureTooLargeError &) {
        m_lastImportResult = irOutOfMemory;
    } catch (const CVException &) {
        m_lastImportResult = irDamaged;
    }
    return HasImage();
}

QString RasterImage::GetLastErrorText() const
{
    if (m_lastImportResult == irDone)
        return {};
    const QString text =
        m_lastImportResult == irOutOfMemory ? u"!!Nicht genügend Speicher verfügbar"_s : u"!!Fehler beim Laden:"_s;
    return TranslateText(text) + u" (%1)"_s.arg(m_lastImportResult);
}

int RasterImage::GetColorDepth() const
{
    return HasImage() ? std::min(m_image.depth(), 24) : 1;
}

int RasterImage::GetDpiX() const
{
    return HasImage() ? int(m_image.dotsPerMeterX() * MetersPerInch + 0.5) : DefaultDpi;
}

int RasterImage::GetDpiY() const
{
    return HasImage() ? int(m_image.dotsPerMeterY() * MetersPerInch + 0.5) : DefaultDpi;
}

void RasterImage::SetDpiX(int dpi)
{
    m_image.setDotsPerMeterX(PerMeter(dpi));
}

void RasterImage::SetDpiY(int dpi)
{
    m_image.setDotsPerMeterY(PerMeter(dpi));
}

void RasterImage::EnsurePrintResolution()
{
    if (GetDpiX() == 0 || GetDpiX() > 2000) {
        SetDpiX(300);
        SetDpiY(300);
    }
}

void RasterImage::Resample(int width, int height)
{
    if (HasImage() && width > 0 && height > 0 && QSize(width, height) != m_image.size())
        Replace(Stretched(m_image, m_image.rect(), QSize(width, height)));
}

QImage RasterImage::Scaled(const QRect &part, const QSize &size) const
{
    const QRect inside = part & m_image.rect();
    return inside.isEmpty() || size.isEmpty() ? QImage() : Stretched(m_image, inside, size);
}

void RasterImage::Crop(const QRect &rect)
{
    if (!m_image.rect().contains(rect) || rect.width() < 2 || rect.height() < 2)
        return;
    // Worked out before Replace, after which m_image has the size of the part. From 1000 x 800 at
    // 300 dpi, a part of 500 x 400 gets 150 dpi. With unequal shares the smaller one counts.
    const double share = std::min(double(rect.width()) / m_image.width(), double(rect.height()) / m_image.height());
    const int dpi = std::max(10, int(GetDpiX() * share));
    Replace(m_image.copy(rect));
    SetDpiX(dpi);
    SetDpiY(dpi);
}

void RasterImage::Rotate(double degrees)
{
    // Brings the angle between -180 and 180, so 270 degrees become -90 and a 1-bit drawing can use
    // TurnedBits.
    const int tenths = int(RoundCommercial(std::remainder(degrees, 360.0) * 10));
    if (!HasImage() || tenths == 0)
        return;
    // A right angle moves whole pixels, so nothing needs smoothing. At other angles the corners
    // come back transparent, and Replace makes them white.
    const bool rightAngle = tenths % 900 == 0;
    if (m_image.format() == QImage::Format_Mono && std::abs(tenths) == 900)
        Replace(TurnedBits(m_image, tenths > 0));
    else
        Replace(m_image.transformed(QTransform().rotate(tenths / 10.0),
                                    rightAngle ? Qt::FastTransformation : Qt::SmoothTransformation));
}

void RasterImage::ConvertColorDepth(int bits)
{
    if (!HasImage() || bits == GetColorDepth())
        return;
    const QImage::Format format = bits == 1               ? QImage::Format_Mono
                                  : bits > 8              ? QImage::Format_RGB32
                                  : m_image.isGrayscale() ? QImage::Format_Grayscale8
                                                          : QImage::Format_Indexed8;
    Replace(m_image.convertToFormat(format, Qt::ThresholdDither));
}

void RasterImage::SetExportFormat(int code)
{
    // Where fileType is 0 the options name the format: after efJpeg, ExportImage looks up 128 as
    // the type.
    const struct {
        int code, options, fileType;
    } formats[] = {{efBmp, 8, 0},
                   {efJpeg, 128, 0},
                   {efPcx, 64, 0},
                   {efPng, 2, ptPng},
                   {efTiff, 32, ptTiff},
                   {efTiffPackBits, 192, ptTiff},
                   {efTiffGroup4, 160, ptTiff}};
    for (const auto &format : formats)
        if (format.code == code) {
            m_exportOptions = format.options;
            m_fileType = format.fileType;
        }
}

void RasterImage::ExportImage(const QString &fileName) const
{
    if (!HasImage())
        throw CVException(TranslateText(u"!!Fehler beim Laden des Bildes"_s));
    // Types without a code of their own here stand in the options.
    const int type = m_fileType ? m_fileType : m_exportOptions;
    const RasterFormat *format = FindRasterFormat(type);
    // PNG stands in for a type without a row. The bytes are complete before the file is touched,
    // so a failing encoder leaves it alone.
    WriteStringToFile(fileName, (format ? format : FindRasterFormat(ptPng))->write(m_image, m_exportOptions));
}

void RasterImage::SaveImageToFile(const QString &fileName, int maxSize) const
{
    RasterImage copy = *this;
    copy.EnsurePrintResolution();
    QSize size = m_image.size();
    // With a maxSize of 1000, 3000 x 2000 goes over 1500 x 1000 to 750 x 500. Without the lower
    // limit of 2, a maxSize of 0 would loop forever, as 0 >= 0 stays true.
    while (std::max(size.width(), size.height()) >= std::max(2, maxSize))
        size = QSize(size.width() / 2, size.height() / 2);
    copy.Resample(std::max(1, size.width()), std::max(1, size.height()));
    // Asked after resampling, since a 1-bit drawing may have become greys by then, which Group 4
    // cannot hold.
    copy.SetExportFormat(copy.GetColorDepth() == 1 ? efTiffGroup4 : efTiffPackBits);
    copy.ExportImage(fileName);
}
