/*
 * Packs and unpacks streams, files and memory with zlib, in the zlib or the gzip format. Packing
 * runs through CompressStream; unpacking runs through Decompress, which lets InflateTo do the work
 * and on failure puts both streams back. That return is what allows DecompressStreamDetect to try
 * one format after the other on the same source. File functions open the files around these, and
 * memory functions build the result in a second stream before they replace the first.
 */
#include "base/compression.h"

#include "base/file_system.h"
#include "base/path_map.h"
#include "base/shared_file.h"

#include <zlib.h>

// Between two calls zlib copies its window, so short pieces cost time.
static constexpr int chunkSize = 262144;
// Also the highest valid kind; the smaller ones index the level bytes in CompressStream.
static constexpr int gzipKind = 3;
// Added to the window size, it makes zlib write and read the gzip format.
static constexpr int gzipFormat = 16;

static void CheckKind(int kind)
{
    if (kind < 0 || kind > gzipKind)
        throw ECVInvalidCompressionException(u"Ungültige Kompression angegeben"_s);
}

void CompressStream(QIODevice &source, QIODevice &dest, int kind)
{
    CheckKind(kind);
    z_stream z = {};
    // 15 for zlib, 31 for gzip.
    const int windowBits = MAX_WBITS + (kind == gzipKind ? gzipFormat : 0);
    if (deflateInit2(&z, Z_DEFAULT_COMPRESSION, Z_DEFLATED, windowBits, 8, Z_DEFAULT_STRATEGY) != Z_OK)
        throw std::bad_alloc();
    const auto cleanUp = qScopeGuard([&z] { deflateEnd(&z); });
    const auto input = std::make_unique_for_overwrite<char[]>(chunkSize);
    const auto output = std::make_unique_for_overwrite<char[]>(chunkSize);
    source.seek(0);
    int flush = Z_NO_FLUSH;
    while (flush != Z_FINISH) {
        z.next_in = reinterpret_cast<Bytef *>(input.get());
        z.avail_in = uInt(ReadFromStream(source, input.get(), chunkSize));
        // A short read marks the end of the source. With exactly 262144 bytes the first read is
        // full and a second one of 0 bytes finishes the stream; an empty source likewise gives a
        // complete, empty one.
        flush = z.avail_in < chunkSize ? Z_FINISH : Z_NO_FLUSH;
        // A full output buffer may mean that zlib holds more, so it is called again until some
        // room is left.
        do {
            z.next_out = reinterpret_cast<Bytef *>(output.get());
            z.avail_out = chunkSize;
            deflate(&z, flush);
            const uInt count = chunkSize - z.avail_out;
            // The second byte of a zlib stream names the level of compression; readers only check it.
            static constexpr char levelBytes[] = {'\x9C', '\xDA', '\x01'};
            // The totals agree only for the first piece, which holds the header. Both header bytes
            // read as one number must be a multiple of 31, and all three values keep to that: 78
            // 9C is 30876, or 996 times 31. The data themselves are packed at the default level
            // for each kind.
            if (kind != gzipKind && z.total_out == count)
                output[1] = levelBytes[kind];
            WriteToStream(dest, output.get(), count);
        } while (z.avail_out == 0);
    }
}

void CompressFile(const QString &source, const QString &target, int kind)
{
    // Checked before the file is looked for, so a wrong kind raises even when there is nothing to
    // compress.
    CheckKind(kind);
    if (!IsExistingFile(source))
        return;
    const std::unique_ptr<QFile> file = OpenFileForReading(source);
    ReplaceAtomically(target, [&](QIODevice &dest) { CompressStream(*file, dest, kind); });
}

void CompressFileInPlace(const QString &fileName, int kind)
{
    CompressFile(fileName, fileName, kind);
}

// Takes over the bytes whatever the position of the content is, and leaves the stream at its
// beginning.
static void SetContent(TFastMemoryStream &stream, const TFastMemoryStream &content)
{
    stream.SetSize(content.size());
    stream.seek(0);
    stream.write(content.Memory(), content.size());
    stream.seek(0);
}

void CompressMemoryStream(TFastMemoryStream &stream, int kind)
{
    TFastMemoryStream compressed;
    CompressStream(stream, compressed, kind);
    SetContent(stream, compressed);
}

bool IsZlibHeader(QIODevice &stream)
{
    // A stream with fewer bytes left gives a shorter array, which equals none of these. Other
    // valid zlib headers, such as 78 5E, are not recognised here, though DecompressZlibStream
    // reads them.
    const QByteArray start = stream.peek(2);
    return start == "\x78\x01" || start == "\x78\x9C" || start == "\x78\xDA";
}

bool IsGzipHeader(QIODevice &stream)
{
    return stream.peek(3) == "\x1F\x8B\x08";
}

bool IsCompressedStream(QIODevice &stream)
{
    return IsGzipHeader(stream) || IsZlibHeader(stream);
}

// True only when zlib has reached the end of the data and found the checksum right; a source that
// runs out earlier gives false. The source is read in whole chunks, so on success its position may
// lie beyond the compressed data.
static bool InflateTo(QIODevice &source, QIODevice &dest, int format, qint64 maxSize)
{
    z_stream z = {};
    if (inflateInit2(&z, MAX_WBITS + format) != Z_OK)
        throw std::bad_alloc();
    const auto cleanUp = qScopeGuard([&z] { inflateEnd(&z); });
    const auto input = std::make_unique_for_overwrite<char[]>(chunkSize);
    const auto output = std::make_unique_for_overwrite<char[]>(chunkSize);
    // Refills only when all input is used up, because zlib may stop in the middle of it when the
    // output is full.
    const auto moreInput = [&] {
        if (z.avail_in == 0) {
            z.next_in = reinterpret_cast<Bytef *>(input.get());
            z.avail_in = uInt(ReadFromStream(source, input.get(), chunkSize));
        }
        return z.avail_in > 0;
    };
    while (moreInput()) {
        z.next_out = reinterpret_cast<Bytef *>(output.get());
        z.avail_out = chunkSize;
        const int result = inflate(&z, Z_NO_FLUSH);
        const qint64 count = chunkSize - z.avail_out;
        // Counted before writing, and over all gzip parts together, so the destination never
        // receives more than the limit.
        maxSize -= count;
        if ((result != Z_OK && result != Z_STREAM_END) || maxSize < 0)
            return false;
        WriteToStream(dest, output.get(), count);
        if (result != Z_STREAM_END)
            continue;
        // A gzip file may hold several parts, one after the other.
        if (format != gzipFormat || !moreInput() || *z.next_in != 0x1F)
            return true;
        // Keeps the format and the unread input, so the next part continues in the same buffer and
        // its output follows the first.
        inflateReset(&z);
    }
    return false;
}

static bool Decompress(QIODevice &source, QIODevice &dest, int format,
                       qint64 maxSize = std::numeric_limits<qint64>::max())
{
    const qint64 sourceStart = source.pos();
    const qint64 destStart = dest.pos();
    try {
        if (InflateTo(source, dest, format, maxSize))
            return true;
    } catch (const std::exception &) {
        // A stream that cannot be read or written is a failed attempt like any other.
    }
    // Removes the partial output, then puts both positions back for another attempt.
    SetStreamSize(dest, destStart);
    dest.seek(destStart);
    source.seek(sourceStart);
    return false;
}

bool DecompressZlibStream(QIODevice &source, QIODevice &dest)
{
    return Decompress(source, dest, 0);
}

bool DecompressGzipStream(QIODevice &source, QIODevice &dest)
{
    return IsGzipHeader(source) && Decompress(source, dest, gzipFormat);
}

bool DecompressStreamDetect(QIODevice &source, QIODevice &dest, bool tryGzipFirst, bool &wasGzip)
{
    // Becomes true only when the gzip attempt has succeeded, not when the header merely looked
    // like it.
    wasGzip = tryGzipFirst && DecompressGzipStream(source, dest);
    if (wasGzip || DecompressZlibStream(source, dest))
        return true;
    wasGzip = !tryGzipFirst && DecompressGzipStream(source, dest);
    return wasGzip;
}

bool DecompressStream(QIODevice &source, QIODevice &dest, bool tryGzipFirst)
{
    bool wasGzip = false;
    return DecompressStreamDetect(source, dest, tryGzipFirst, wasGzip);
}

bool DecompressFileDetect(const QString &source, const QString &target, bool tryGzipFirst, bool &wasGzip)
{
    wasGzip = false;
    if (!IsExistingFile(source))
        return false;
    const std::unique_ptr<QFile> file = OpenFileForReading(source);
    // Only after the source has been opened, so a source that cannot be opened does not cost the
    // old target.
    UniDeleteFile(target);
    QFile dest(PathMap::ToNative(target));
    // The flush brings out write errors that buffering has held back; they count as failure.
    return dest.open(QIODevice::WriteOnly) && DecompressStreamDetect(*file, dest, tryGzipFirst, wasGzip) &&
           dest.flush();
}

bool DecompressFile(const QString &source, const QString &target, bool tryGzipFirst)
{
    bool wasGzip = false;
    return DecompressFileDetect(source, target, tryGzipFirst, wasGzip);
}

bool DecompressMemoryStream(TFastMemoryStream &stream, qint64 maxSize)
{
    TFastMemoryStream content(true);
    const qint64 start = stream.pos();
    stream.seek(0);
    if (!Decompress(stream, content, IsGzipHeader(stream) ? gzipFormat : 0, maxSize)) {
        // Decompress went back to 0, where it began; this restores the caller's own position.
        stream.seek(start);
        return false;
    }
    SetContent(stream, content);
    return true;
}
