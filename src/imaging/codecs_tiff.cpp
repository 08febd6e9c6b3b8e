/*
 * Reads a TIFF picture from bytes into a QImage and writes a QImage as TIFF bytes, both through
 * libtiff. A TiffFile holds the bytes in a Memory that the callbacks present to the library as a
 * file, and Check turns a failed call into a CVException with the first message the library gave.
 * Decoding copies single samples of 1 or 8 bits as they are, with a colour table, and leaves other
 * pictures to the library's RGBA reader. Encoding sets the tags first, then writes the rows from
 * top to bottom, and Finish must come last.
 */
#include "imaging/codecs.h"

#include "base/translation.h"

#include <tiffio.h>

#include <cstring>

namespace
{
// Limits a single allocation inside the library and also the tile buffer in ReadPixels: 1 << 30
// bytes are 1 GiB.
constexpr tmsize_t MaxBlock = 1 << 30;

// The position may lie beyond the end: Read then returns 0, and Write fills the gap with zeros.
struct Memory {
    QByteArray data;
    toff_t position = 0;
};

// Gives fewer bytes than asked for at the end of the data. With 10 bytes, position 8 and size 4,
// rest is 2, so 2 bytes are copied and the position becomes 10.
tsize_t Read(thandle_t handle, void *buffer, tsize_t size)
{
    Memory &memory = *static_cast<Memory *>(handle);
    const toff_t rest = memory.position < toff_t(memory.data.size()) ? memory.data.size() - memory.position : 0;
    const toff_t count = std::min<toff_t>(size, rest);
    std::memcpy(buffer, memory.data.constData() + memory.position, count);
    memory.position += count;
    return count;
}

tsize_t Write(thandle_t handle, void *buffer, tsize_t size)
{
    Memory &memory = *static_cast<Memory *>(handle);
    // Grows the data only when the write passes its end, since the library also goes back to patch
    // offsets it wrote earlier. With 10 bytes, 4 more at position 8 make 12, while 4 at position 0
    // leave 10.
    if (toff_t(memory.data.size()) < memory.position + size)
        memory.data.resize(memory.position + size, '\0');
    std::memcpy(memory.data.data() + memory.position, buffer, size);
    memory.position += size;
    return size;
}

// The offset type is unsigned, so a step backwards arrives as a huge number, and the sum wraps
// round to the right position.
toff_t Seek(thandle_t handle, toff_t offset, int whence)
{
    Memory &memory = *static_cast<Memory *>(handle);
    const toff_t base = whence == SEEK_SET ? 0 : whence == SEEK_CUR ? memory.position : memory.data.size();
    return memory.position = base + offset;
}

toff_t Size(thandle_t handle)
{
    return static_cast<Memory *>(handle)->data.size();
}

// There is nothing to release, as the Memory belongs to the TiffFile. Finish relies on the bytes
// outliving the closed file.
int Close(thandle_t)
{
    return 0;
}

// Lets the library read straight from the data.
int Map(thandle_t handle, void **base, toff_t *size)
{
    // constData does not detach, so a file opened for reading shares the bytes of the caller's
    // array instead of copying them.
    const Memory &memory = *static_cast<Memory *>(handle);
    *base = const_cast<char *>(memory.data.constData());
    *size = memory.data.size();
    return 1;
}

// Map hands out a plain pointer into the data, so there is nothing to undo.
void Unmap(thandle_t, void *, toff_t) {}

// Keeps the first error instead of printing it; warnings are about tags that we don't need.
int KeepError(TIFF *, void *text, const char *, const char *format, va_list arguments)
{
    // The text is formatted at once because the arguments are valid only during the call. Keeping
    // a message does not throw by itself; that happens when a later Check fails. Returning 1 tells
    // the library that the message is dealt with, so its global handler stays silent.
    if (static_cast<QString *>(text)->isEmpty())
        *static_cast<QString *>(text) = QString::vasprintf(format, arguments);
    return 1;
}

int IgnoreWarning(TIFF *, void *, const char *, const char *, va_list)
{
    return 1;
}

// The library keeps the addresses of m_memory and m_error from the constructor on, so an object
// must stay where it was made and must not be moved.
class TiffFile
{
public:
    // Mode "r" reads the data, "w" starts a new file.
    explicit TiffFile(const char *mode, const QByteArray &data = {}) : m_memory{data}
    {
        // The options are needed only while the file is opened, as the library takes over their
        // settings.
        const std::unique_ptr<TIFFOpenOptions, void (*)(TIFFOpenOptions *)> options(TIFFOpenOptionsAlloc(),
                                                                                    TIFFOpenOptionsFree);
        TIFFOpenOptionsSetErrorHandlerExtR(options.get(), KeepError, &m_error);
        TIFFOpenOptionsSetWarningHandlerExtR(options.get(), IgnoreWarning, nullptr);
        TIFFOpenOptionsSetMaxSingleMemAlloc(options.get(), MaxBlock);
        m_file.reset(TIFFClientOpenExt("", mode, &m_memory, Read, Write, Seek, Close, Size, Map, Unmap, options.get()));
        Check(m_file != nullptr);
    }

    operator TIFF *() const { return m_file.get(); }

    // Falls back to a general message when the library failed without reporting an error.
    void Check(bool success) const
    {
        if (!success)
            throw CVException(m_error.isEmpty() ? TranslateText(u"!!Fehler beim Laden des Bildes"_s) : m_error);
    }

    // T must be the very type that the library stores for the tag, because the pointer passes
    // through variable arguments unchecked: uint32_t for the width, uint16_t for the bits per
    // sample, float for a resolution. A wider value than T would be written past the variable. A
    // tag with neither a value nor a default gives 0.
    template <typename T>
    T Tag(int tag) const
    {
        T value = 0;
        TIFFGetFieldDefaulted(m_file.get(), tag, &value);
        return value;
    }

    QByteArray Finish()
    {
        // Flushing comes first because TIFFClose returns no result, so a failed write could not be
        // noticed there. After the reset the object holds no file and must not be passed to the
        // library again.
        Check(TIFFFlush(m_file.get()));
        m_file.reset();
        return m_memory.data;
    }

private:
    // m_file stands last so that it is destroyed first: closing may still call back into m_memory
    // and report to m_error.
    Memory m_memory;
    QString m_error;
    std::unique_ptr<TIFF, void (*)(TIFF *)> m_file{nullptr, TIFFClose};
};

QList<QRgb> ColorTable(const TiffFile &tiff, int bits)
{
    // 1 bit gives 2 entries and 8 bits give 256, so count - 1 below is not zero.
    const int count = 1 << bits;
    const int photometric = tiff.Tag<uint16_t>(TIFFTAG_PHOTOMETRIC);
    QList<QRgb> table(count);
    uint16_t *red, *green, *blue;
    if (photometric == PHOTOMETRIC_PALETTE) {
        // The three arrays belong to the library and must not be freed here.
        tiff.Check(TIFFGetField(tiff, TIFFTAG_COLORMAP, &red, &green, &blue));
        // Some programs write values of 8 bits where 16 belong.
        const auto isShort = [&](const uint16_t *values) { return *std::max_element(values, values + count) < 256; };
        // One channel reaching 256 is enough to treat all three as 16 bits: 65535 >> 8 is 255. If
        // all stay below 256, the values are taken unchanged.
        const int shift = isShort(red) && isShort(green) && isShort(blue) ? 0 : 8;
        for (int i = 0; i < count; i++)
            table[i] = qRgb(red[i] >> shift, green[i] >> shift, blue[i] >> shift);
    } else {
        for (int i = 0; i < count; i++) {
            // Spreads the indexes evenly over 0 to 255. With 1 bit they become 0 and 255; with 8
            // bits index 10 stays 10, or becomes 245 where 0 means white.
            const int grey = (photometric == PHOTOMETRIC_MINISWHITE ? count - 1 - i : i) * 255 / (count - 1);
            table[i] = qRgb(grey, grey, grey);
        }
    }
    return table;
}

// Pixels of one sample are stored as QImage has them.
void ReadPixels(const TiffFile &tiff, QImage &image)
{
    if (!TIFFIsTiled(tiff)) {
        // The library writes a whole scanline into the image's row, so a longer one would run past
        // it.
        tiff.Check(TIFFScanlineSize(tiff) <= image.bytesPerLine());
        for (int y = 0; y < image.height(); y++)
            tiff.Check(TIFFReadScanline(tiff, image.scanLine(y), y) == 1);
        return;
    }
    // A size too large for an int turns negative here and is refused by the check below.
    const int width = tiff.Tag<uint32_t>(TIFFTAG_TILEWIDTH);
    const int height = tiff.Tag<uint32_t>(TIFFTAG_TILELENGTH);
    const tsize_t rowSize = TIFFTileRowSize(tiff);
    const tsize_t tileSize = TIFFTileSize(tiff);
    // The order matters: rowSize is known to be positive before it divides. The quotient ensures
    // that the buffer holds all the rows that are copied from it.
    tiff.Check(width > 0 && height > 0 && rowSize > 0 && tileSize / rowSize >= height && tileSize <= MaxBlock);
    const auto tile = std::make_unique_for_overwrite<uchar[]>(tileSize);
    for (int y = 0; y < image.height(); y += height)
        for (int x = 0; x < image.width(); x += width) {
            tiff.Check(TIFFReadTile(tiff, tile.get(), x, y, 0, 0) > 0);
            // The byte where the tile begins in a row: x = 256 gives 32 at 1 bit per pixel and 256
            // at 8 bits.
            const qsizetype start = qsizetype(x) * image.depth() / 8;
            // Tiles at the right and bottom borders reach beyond the image and are cut. In rows of
            // 300 bytes, a tile of 256 starting at byte 256 contributes 44.
            const qsizetype count = std::min<qsizetype>(rowSize, image.bytesPerLine() - start);
            for (int row = 0; row < std::min(height, image.height() - y); row++)
                std::memcpy(image.scanLine(y + row) + start, tile.get() + row * rowSize, count);
        }
}
} // namespace

QImage DecodeTiff(const QByteArray &data)
{
    const TiffFile tiff("r", data);
    const auto width = tiff.Tag<uint32_t>(TIFFTAG_IMAGEWIDTH);
    const auto height = tiff.Tag<uint32_t>(TIFFTAG_IMAGELENGTH);
    const int bits = tiff.Tag<uint16_t>(TIFFTAG_BITSPERSAMPLE);
    const int photometric = tiff.Tag<uint16_t>(TIFFTAG_PHOTOMETRIC);

    QImage image;
    // One sample of 1 or 8 bits has the same row layout as Format_Mono or Format_Indexed8, so
    // these pictures keep their stored values and need no conversion to RGBA.
    if (tiff.Tag<uint16_t>(TIFFTAG_SAMPLESPERPIXEL) == 1 && (bits == 1 || bits == 8) &&
        photometric <= PHOTOMETRIC_PALETTE) {
        image = NewImage(width, height, bits == 1 ? QImage::Format_Mono : QImage::Format_Indexed8);
        image.setColorTable(ColorTable(tiff, bits));
        ReadPixels(tiff, image);
        // The table holds nothing but greys here, so nothing is lost. Where 0 means white, a
        // stored 10 has the table entry 245 and becomes the grey 245.
        if (bits == 8 && photometric != PHOTOMETRIC_PALETTE)
            image.convertTo(QImage::Format_Grayscale8);
    } else {
        image = NewImage(width, height, QImage::Format_RGBA8888_Premultiplied);
        char error[1024] = "";
        TIFFRGBAImage reader;
        if (!TIFFRGBAImageBegin(&reader, tiff, 1, error))
            throw CVException(QString::fromLocal8Bit(error));
        // As stored: whoever wants the picture upright turns it by its orientation tag.
        reader.orientation = reader.req_orientation = ORIENTATION_TOPLEFT;
        // The reader fills one unbroken block of 4 bytes per pixel, which fits because rows of
        // this format need no padding. It delivers colours already multiplied by alpha, hence the
        // premultiplied format.
        const bool done = TIFFRGBAImageGet(&reader, reinterpret_cast<uint32_t *>(image.bits()), width, height);
        // Released before the check, which may throw.
        TIFFRGBAImageEnd(&reader);
        tiff.Check(done);
    }

    const int unit = tiff.Tag<uint16_t>(TIFFTAG_RESOLUTIONUNIT);
    // 300 dots per inch become 11811 per metre. Without an absolute unit the factor is 0. The
    // upper bound of 1e7 keeps the rounded result within an int.
    const double unitsPerMeter = unit == RESUNIT_INCH ? 1000 / 25.4 : unit == RESUNIT_CENTIMETER ? 100 : 0;
    image.setDotsPerMeterX(qRound(std::clamp(tiff.Tag<float>(TIFFTAG_XRESOLUTION) * unitsPerMeter, 0.0, 1e7)));
    image.setDotsPerMeterY(qRound(std::clamp(tiff.Tag<float>(TIFFTAG_YRESOLUTION) * unitsPerMeter, 0.0, 1e7)));
    return image;
}

// Formats other than Mono, RGB32 and Indexed8 are written as one grey byte per pixel, so the
// caller has to pass an image whose rows look like that.
QByteArray EncodeTiff(const QImage &image, int compression)
{
    const bool bilevel = image.format() == QImage::Format_Mono;
    const bool color = image.format() == QImage::Format_RGB32;
    const bool palette = image.format() == QImage::Format_Indexed8;
    int scheme = COMPRESSION_NONE;
    // The fax schemes can only encode bilevel pixels, so the same codes mean PackBits for other
    // images. A code not listed leaves the picture uncompressed.
    switch (compression) {
    case 64:
        scheme = COMPRESSION_LZW;
        break;
    case 128:
        scheme = bilevel ? COMPRESSION_CCITTFAX3 : COMPRESSION_PACKBITS;
        break;
    case 160:
        scheme = bilevel ? COMPRESSION_CCITTFAX4 : COMPRESSION_PACKBITS;
        break;
    case 192:
        scheme = COMPRESSION_PACKBITS;
        break;
    }

    TiffFile tiff("w");
    TIFFSetField(tiff, TIFFTAG_IMAGEWIDTH, image.width());
    TIFFSetField(tiff, TIFFTAG_IMAGELENGTH, image.height());
    TIFFSetField(tiff, TIFFTAG_BITSPERSAMPLE, bilevel ? 1 : 8);
    TIFFSetField(tiff, TIFFTAG_SAMPLESPERPIXEL, color ? 3 : 1);
    TIFFSetField(tiff, TIFFTAG_COMPRESSION, scheme);
    TIFFSetField(tiff, TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG);
    TIFFSetField(tiff, TIFFTAG_PHOTOMETRIC,
                 bilevel   ? PHOTOMETRIC_MINISWHITE
                 : color   ? PHOTOMETRIC_RGB
                 : palette ? PHOTOMETRIC_PALETTE
                           : PHOTOMETRIC_MINISBLACK);
    TIFFSetField(tiff, TIFFTAG_ORIENTATION, ORIENTATION_TOPLEFT);
    TIFFSetField(tiff, TIFFTAG_RESOLUTIONUNIT, RESUNIT_INCH);
    TIFFSetField(tiff, TIFFTAG_XRESOLUTION, image.dotsPerMeterX() * 0.0254);
    TIFFSetField(tiff, TIFFTAG_YRESOLUTION, image.dotsPerMeterY() * 0.0254);
    // The library derives its default from the scanline size, so the width, bits, samples and
    // layout must be set before. A bilevel picture asks for its full height, which puts it into a
    // single strip.
    TIFFSetField(tiff, TIFFTAG_ROWSPERSTRIP, TIFFDefaultStripSize(tiff, bilevel ? image.height() : 0));
    if (palette) {
        // The library reads 256 entries per channel whatever the image's colour count, so the
        // unused ones stay 0.
        uint16_t red[256] = {}, green[256] = {}, blue[256] = {};
        for (int i = 0; i < image.colorCount(); i++) {
            // 257 spreads 8 bits over 16: 255 becomes 65535 and 1 becomes 257. ColorTable shifts
            // them back by 8 to the same values.
            red[i] = qRed(image.color(i)) * 257;
            green[i] = qGreen(image.color(i)) * 257;
            blue[i] = qBlue(image.color(i)) * 257;
        }
        TIFFSetField(tiff, TIFFTAG_COLORMAP, red, green, blue);
    }

    QImage pixels = image;
    // The file declares 0 as white, so the bits are turned over when colour 0 is the darker one.
    // The caller's image is untouched, as pixels detaches from it.
    if (bilevel && qGray(image.color(0)) < qGray(image.color(1)))
        pixels.invertPixels();
    for (int y = 0; y < image.height(); y++) {
        // Colour rows are converted from 4 to 3 bytes per pixel one by one, which avoids a second
        // full image. Such a copy has just row 0.
        const QImage row = color ? pixels.copy(0, y, pixels.width(), 1).convertedTo(QImage::Format_RGB888) : pixels;
        tiff.Check(TIFFWriteScanline(tiff, const_cast<uchar *>(row.constScanLine(color ? 0 : y)), y) == 1);
    }
    return tiff.Finish();
}
