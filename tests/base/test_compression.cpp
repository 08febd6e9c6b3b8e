/*
 * Packs byte arrays in memory and on disk, unpacks them again and compares the bytes, then tries
 * input that cannot be unpacked. Compressed supplies the packed bytes for the memory tests, and
 * the kind number given to it picks the header and with it the format. Unpacking goes either
 * through DecompressMemoryStream, which works in place under a size limit, or through
 * DecompressStreamDetect, which reads from one stream, appends to another and reports whether it
 * met gzip. The file test runs in its own temporary folder and its steps build on each other.
 */
#include "base/compression.h"
#include "support/stored_temp_dir.h"

#include <gtest/gtest.h>

namespace
{
QByteArray Compressed(const QByteArray &content, int kind)
{
    TFastMemoryStream stream;
    stream.write(content);
    CompressMemoryStream(stream, kind);
    // The packed bytes replace the content in the same stream, which is left at its start and can
    // be read at once.
    EXPECT_EQ(stream.pos(), 0);
    return stream.Data();
}

QByteArray Noise(int size)
{
    QByteArray noise(size, '\0');
    // The fixed seed gives the same bytes in each run. Noise hardly shrinks, so the packed data
    // are about as long as the content.
    QRandomGenerator random(1);
    for (char &byte : noise)
        byte = char(random.generate());
    return noise;
}

TEST(Compression, KindsDifferInTheirHeader)
{
    const struct {
        int kind;
        QByteArray header;
    } cases[] = {{0, "\x78\x9C"}, {1, "\x78\xDA"}, {2, "\x78\x01"}, {3, "\x1F\x8B\x08"}};
    for (const auto &[kind, header] : cases) {
        for (const QByteArray &content :
             {QByteArray(), QByteArray("a"), QByteArray(65536, 'x'), QByteArray(300000, 'y'), Noise(200000)}) {
            const QByteArray data = Compressed(content, kind);
            EXPECT_TRUE(data.startsWith(header));
            TFastMemoryStream stream;
            stream.write(data);
            stream.seek(0);
            EXPECT_TRUE(IsCompressedStream(stream));
            EXPECT_EQ(stream.pos(), 0);
            // A limit one byte too small must fail and leave the packed data whole, because the
            // next attempt reads the same stream. For empty content the limit is -1, which must
            // fail too.
            EXPECT_FALSE(DecompressMemoryStream(stream, content.size() - 1));
            EXPECT_EQ(stream.Data(), data);
            EXPECT_TRUE(DecompressMemoryStream(stream, content.size()));
            EXPECT_EQ(stream.Data(), content);
        }
    }
    // For so short a text kinds 0 and 2 differ only in the two header bytes that mid(2) cuts off.
    EXPECT_EQ(Compressed("abcabcabc", 0).mid(2), Compressed("abcabcabc", 2).mid(2));
}

// A failed attempt must not leave a part of its result in front of the next one's.
TEST(Compression, DamagedDataLeaveBothStreamsAlone)
{
    const QByteArray content(200000, 'x');
    const QByteArray gzip = Compressed(content, 3);
    QByteArray wrongChecksum = gzip;
    // A gzip stream ends with four bytes of CRC-32 and four of length, so the sixth byte from the
    // end belongs to the checksum.
    wrongChecksum[gzip.size() - 6] = char(wrongChecksum[gzip.size() - 6] ^ 1);
    QByteArray wrongZlib = Compressed(content, 0);
    wrongZlib.back() = char(wrongZlib.back() ^ 1);
    for (const QByteArray &data : {wrongChecksum, gzip.chopped(1), gzip.left(5), wrongZlib, QByteArray("plain text"),
                                   QByteArray("\x1F\x8B"), QByteArray()}) {
        for (bool tryGzipFirst : {false, true}) {
            QBuffer source;
            source.setData("before" + data);
            source.open(QIODevice::ReadOnly);
            // Six is the length of "before": reading starts where the source stands, and a failure
            // must return there and not to 0.
            source.seek(6);
            TFastMemoryStream dest;
            dest.write("kept");
            bool wasGzip = true;
            EXPECT_FALSE(DecompressStreamDetect(source, dest, tryGzipFirst, wasGzip));
            EXPECT_EQ(source.pos(), 6);
            EXPECT_EQ(dest.Data(), "kept");
        }
    }
}

TEST(Compression, FindsGzipWithoutBeingTold)
{
    QBuffer source;
    // Made by other programs: two parts in one file.
    source.setData(Compressed("first ", 3) + Compressed("second", 3));
    source.open(QIODevice::ReadOnly);
    TFastMemoryStream dest;
    bool wasGzip = false;
    EXPECT_TRUE(DecompressStreamDetect(source, dest, false, wasGzip));
    EXPECT_TRUE(wasGzip);
    EXPECT_EQ(dest.Data(), "first second");
}

TEST(Compression, Files)
{
    const StoredTempDir dir;
    const QString plain = dir.Write(u"plain"_s, "text");
    const QString packed = dir.Write(u"packed"_s, "old");
    const QString missing = dir.Path(u"missing"_s);

    EXPECT_THROW(CompressFile(plain, packed, 4), ECVInvalidCompressionException);
    // A missing source is no error, and the target keeps its content.
    CompressFile(missing, packed, 3);
    EXPECT_EQ(dir.Read(u"packed"_s), "old");
    CompressFileInPlace(missing, 3);
    EXPECT_FALSE(QFile::exists(dir.Native(u"missing"_s)));

    CompressFile(plain, packed, 3);
    CompressFileInPlace(plain, 3);
    EXPECT_EQ(dir.Read(u"plain"_s), dir.Read(u"packed"_s));
    EXPECT_TRUE(DecompressFile(packed, plain, true));
    EXPECT_EQ(dir.Read(u"plain"_s), "text");
    // The plain file holds "text" again, which is not gzip. Unlike the stream functions, this one
    // leaves an empty target after the failure.
    EXPECT_FALSE(DecompressFile(plain, packed, true));
    EXPECT_EQ(dir.Read(u"packed"_s), "");
    EXPECT_FALSE(DecompressFile(missing, packed, true));
}
} // namespace
