/*
 * Reads and changes the transparency of GIF files without decoding their pixels, and writes a
 * bitmap as a GIF of one frame. For the first two tasks a walk over the blocks notes where each
 * frame has its description, control block and colour table, and the bytes are then read or
 * changed at these offsets. Writing goes through giflib, with a table of 256 colours whose last
 * entry is set aside for transparency.
 */
#include "imaging/codecs.h"

#include "base/translation.h"

#include <QSet>

#include <gif_lib.h>

namespace
{
// Offsets count from the start of the walked data. Bytes inserted before a frame make its offsets
// stale.
struct Frame {
    qsizetype start = 0;    // of its description
    qsizetype control = -1; // of its graphic control block, -1 without one
    qsizetype colors = 0;   // of its colour table
    // An index into the colour table, not a colour.
    int firstPixel = 0;
};

// Walks the blocks of a GIF. Nothing is decoded, so no file can ask for more memory than it has itself.
class GifBlocks
{
public:
    // Does the whole walk and raises for damaged data, so an existing object has a complete list
    // of frames. It keeps a reference only: the data must outlive it.
    explicit GifBlocks(const QByteArray &data) : m_data(data)
    {
        if (!data.startsWith("GIF"))
            throw Damaged();
        // The signature takes 6 bytes and the screen description 7; its flags at offset 10 tell
        // whether a global colour table follows.
        m_at = 13;
        const qsizetype globalColors = m_at;
        SkipColors(Byte(10));
        Frame frame;
        // Data that stops after a complete block without the end mark 0x3b is accepted.
        while (m_at < data.size() && Byte(m_at) != 0x3b) {
            const qsizetype start = m_at;
            if (Byte(start) == 0x21) {
                // A control block precedes the frame it belongs to, so it is noted until the next
                // image description. Of several, the last one counts.
                if (Byte(start + 1) == 0xf9 && Byte(start + 2) == 4)
                    frame.control = start;
                m_at += 2;
                ReadBlocks();
            } else if (Byte(start) == 0x2c) {
                m_at += 10;
                frame.start = start;
                // A frame's own table begins right after its description of 10 bytes; without one
                // the global table applies.
                frame.colors = Byte(start + 9) & 0x80 ? m_at : globalColors;
                SkipColors(Byte(start + 9));
                frame.firstPixel = FirstPixel();
                m_frames.push_back(frame);
                // Otherwise a following frame without a control block would inherit this one's.
                frame = {};
            } else {
                throw Damaged();
            }
        }
    }

    const std::vector<Frame> &Frames() const { return m_frames; }

private:
    static CVException Damaged() { return CVException(TranslateText(u"!!Fehler beim Laden des Bildes"_s)); }

    int Byte(qsizetype at) const
    {
        // The position may have been moved past the end by a skipped table or block; the check
        // here catches that at the next read.
        if (at >= m_data.size())
            throw Damaged();
        return uchar(m_data[at]);
    }

    void SkipColors(int flags)
    {
        // The low three bits give the size: 7 means 2 << 7 = 256 entries, hence 768 bytes.
        if (flags & 0x80)
            m_at += 3 * (2 << (flags & 7));
    }

    // Goes past the sub-blocks and returns their first bits, the lowest first.
    quint32 ReadBlocks()
    {
        quint32 bits = 0;
        int count = 0;
        while (const int size = Byte(m_at)) {
            // Collects at most four bytes, across sub-blocks if the first is shorter, while the
            // outer loop still goes on to the terminating zero.
            for (int i = 1; i <= size && count < 4; i++)
                bits |= quint32(Byte(m_at + i)) << 8 * count++;
            m_at += 1 + size;
        }
        m_at++;
        return bits;
    }

    // The first code stands for a pixel as it is, but for a code that clears the table before it.
    int FirstPixel()
    {
        // Codes start one bit wider than pixels. With 2 pixel bits and a first byte of 0x8c, the
        // lowest three bits are 4, the clear code; the next three give pixel 1. The limit of 8
        // keeps both codes within 18 bits, so the four collected bytes suffice.
        const int pixelBits = std::clamp(Byte(m_at++), 1, 8);
        const quint32 bits = ReadBlocks();
        const quint32 mask = (2u << pixelBits) - 1;
        const quint32 clear = 1u << pixelBits;
        return ((bits & mask) == clear ? bits >> (pixelBits + 1) : bits) & (clear - 1);
    }

    const QByteArray &m_data;
    qsizetype m_at = 0;
    std::vector<Frame> m_frames;
};

int Append(GifFileType *file, const GifByteType *bytes, int count)
{
    // Returning the full count tells giflib that everything was written.
    static_cast<QByteArray *>(file->UserData)->append(reinterpret_cast<const char *>(bytes), count);
    return count;
}
} // namespace

std::optional<QRgb> GifTransparentColor(const QByteArray &data)
{
    const GifBlocks blocks(data);
    if (blocks.Frames().empty())
        return {};
    const Frame &frame = blocks.Frames().front();
    // Within the control block, offset 3 holds the flags, with transparency in the lowest bit, and
    // offset 6 the transparent index.
    if (frame.control < 0 || !(data[frame.control + 3] & 1))
        return {};
    const qsizetype color = frame.colors + 3 * uchar(data[frame.control + 6]);
    // The index may point behind a short table, so the end of the data is checked before the
    // colour is read.
    if (color + 3 > data.size())
        return {};
    return qRgb(uchar(data[color]), uchar(data[color + 1]), uchar(data[color + 2]));
}

QByteArray GifWithTransparency(const QByteArray &data, bool transparent)
{
    const GifBlocks blocks(data);
    QByteArray result = data;
    // From the last frame to the first, because an inserted block shifts everything behind it,
    // while the offsets of earlier frames stay right.
    for (auto frame = blocks.Frames().rbegin(); frame != blocks.Frames().rend(); ++frame) {
        qsizetype control = frame->control;
        if (control < 0) {
            control = frame->start;
            // The length is given because the block contains zeros, which would end a plain
            // string.
            result.insert(control, QByteArrayView("\x21\xf9\x04\0\0\0\0\0", 8));
        }
        // Only the lowest bit changes; the other flags and the delay between the two bytes are
        // kept.
        result[control + 3] = char(transparent ? result[control + 3] | 1 : result[control + 3] & ~1);
        result[control + 6] = char(transparent ? frame->firstPixel : 0);
    }
    // The first version of the format has no transparency.
    return result.replace(0, 6, "GIF89a");
}

QByteArray EncodeGif(const BitmapPicture &bitmap)
{
    const QImage image = bitmap.Image.convertedTo(QImage::Format_RGB32);
    const int width = image.width();
    const int height = image.height();
    if (width > 0xffff || height > 0xffff)
        throw PictureTooLargeError();
    // Pixels of the converted image are opaque, so the key needs full alpha to compare equal to
    // them.
    const QRgb key = bitmap.TransparentColor.value_or(0) | 0xff000000;
    // The last entry of the table is kept for the transparent colour.
    constexpr int keyIndex = 255;

    QHash<QRgb, int> indexes;
    // Stops at the 256th colour, as only 255 entries are free. The transparent colour is not
    // counted.
    for (int y = 0; y < height && indexes.size() <= keyIndex; y++) {
        const auto *line = reinterpret_cast<const QRgb *>(image.constScanLine(y));
        for (int x = 0; x < width && indexes.size() <= keyIndex; x++)
            if ((!bitmap.TransparentColor || line[x] != key) && !indexes.contains(line[x]))
                indexes.insert(line[x], int(indexes.size()));
    }

    std::vector<GifByteType> pixels(size_t(width) * height);
    std::array<GifColorType, 256> colors = {};
    if (indexes.size() <= keyIndex) {
        for (auto entry = indexes.cbegin(); entry != indexes.cend(); ++entry)
            colors[entry.value()] = {GifByteType(qRed(entry.key())), GifByteType(qGreen(entry.key())),
                                     GifByteType(qBlue(entry.key()))};
        size_t at = 0;
        for (int y = 0; y < height; y++) {
            const auto *line = reinterpret_cast<const QRgb *>(image.constScanLine(y));
            // Only the transparent colour is absent from the hash, so the default value gives it
            // the last entry.
            for (int x = 0; x < width; x++)
                pixels[at++] = GifByteType(indexes.value(line[x], keyIndex));
        }
    } else {
        std::vector<GifByteType> planes[3];
        for (auto &plane : planes)
            plane.reserve(pixels.size());
        for (int y = 0; y < height; y++) {
            const auto *line = reinterpret_cast<const QRgb *>(image.constScanLine(y));
            for (int x = 0; x < width; x++) {
                planes[0].push_back(qRed(line[x]));
                planes[1].push_back(qGreen(line[x]));
                planes[2].push_back(qBlue(line[x]));
            }
        }
        // Offering 255 colours keeps the quantizer away from the last entry.
        int count = keyIndex;
        if (GifQuantizeBuffer(width, height, &count, planes[0].data(), planes[1].data(), planes[2].data(),
                              pixels.data(), colors.data()) != GIF_OK)
            throw PictureTooLargeError();
        size_t at = 0;
        // The quantizer treated the key like other colours, so its pixels are moved to the
        // reserved entry afterwards.
        for (int y = 0; y < height && bitmap.TransparentColor; y++) {
            const auto *line = reinterpret_cast<const QRgb *>(image.constScanLine(y));
            for (int x = 0; x < width; x++, at++)
                if (line[x] == key)
                    pixels[at] = keyIndex;
        }
    }
    // Lets GifTransparentColor find the same colour again in the written file.
    colors[keyIndex] = {GifByteType(qRed(key)), GifByteType(qGreen(key)), GifByteType(qBlue(key))};

    QByteArray result;
    int error = 0;
    GifFileType *file = EGifOpen(&result, Append, &error);
    const std::unique_ptr<ColorMapObject, void (*)(ColorMapObject *)> map(GifMakeMapObject(256, colors.data()),
                                                                          GifFreeMapObject);
    // Control blocks need version 89a.
    EGifSetGifVersion(file, true);
    bool done = EGifPutScreenDesc(file, width, height, 8, 0, map.get()) == GIF_OK;
    if (bitmap.TransparentColor) {
        // Flags with the transparency bit, two bytes of delay, then the transparent index.
        const GifByteType control[] = {1, 0, 0, keyIndex};
        done = done && EGifPutExtension(file, GRAPHICS_EXT_FUNC_CODE, sizeof control, control) == GIF_OK;
    }
    done = done && EGifPutImageDesc(file, 0, 0, width, height, false, nullptr) == GIF_OK;
    for (int y = 0; y < height && done; y++)
        done = EGifPutLine(file, pixels.data() + size_t(y) * width, width) == GIF_OK;
    // Closing stands on the left so that it also runs after a failed step; it releases the file
    // object and completes the data.
    done = EGifCloseFile(file, &error) == GIF_OK && done;
    if (!done)
        throw CVException(QString::fromLatin1(GifErrorString(error)));
    return result;
}
