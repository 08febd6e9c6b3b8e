#pragma once

#include "base/exceptions.h"
#include "base/streams.h"

class ECVInvalidCompressionException : public CVException
{
public:
    using CVException::CVException;
};

// Kinds of compressed data: 0, 1 and 2 are zlib streams that differ only in the level their header names (78 9C, 78 DA,
// 78 01), 3 is gzip. Any other raises ECVInvalidCompressionException.

// Compresses the whole source to the current position of the destination.
void CompressStream(QIODevice &source, QIODevice &dest, int kind);
// Nothing happens when the file does not exist.
void CompressFile(const QString &source, const QString &target, int kind);
void CompressFileInPlace(const QString &fileName, int kind);
void CompressMemoryStream(TFastMemoryStream &stream, int kind);

// What the next bytes are; the position stays.
bool IsZlibHeader(QIODevice &stream);
bool IsGzipHeader(QIODevice &stream);
bool IsCompressedStream(QIODevice &stream);

// Both streams are used from their current positions. Damaged data, a wrong checksum or another format give false, and
// leave position and content of both streams as they were.
[[nodiscard]] bool DecompressZlibStream(QIODevice &source, QIODevice &dest);
[[nodiscard]] bool DecompressGzipStream(QIODevice &source, QIODevice &dest);
[[nodiscard]] bool DecompressStreamDetect(QIODevice &source, QIODevice &dest, bool tryGzipFirst, bool &wasGzip);
[[nodiscard]] bool DecompressStream(QIODevice &source, QIODevice &dest, bool tryGzipFirst);
// False when the source is missing. When it is damaged the target is there, but empty.
[[nodiscard]] bool DecompressFileDetect(const QString &source, const QString &target, bool tryGzipFirst, bool &wasGzip);
[[nodiscard]] bool DecompressFile(const QString &source, const QString &target, bool tryGzipFirst);
// On success the stream holds the decompressed data alone, its position at the beginning; else it stays as it was. More
// than maxSize bytes count as damage: few compressed ones can stand for more than there is memory.
[[nodiscard]] bool DecompressMemoryStream(TFastMemoryStream &stream, qint64 maxSize = qint64(1) << 30);
