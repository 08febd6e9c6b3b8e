/*
 * Checks how a picture's format and a TIFF's orientation are told from content. Tiff() builds
 * small heads in either byte order; Detect() runs bytes through a buffer and joins the returned
 * type with the three output values into one string, so that a table row can name them together.
 * GetTiffOrientation takes a file name, so its data is written to a temporary folder first.
 */
#include "imaging/picture_format.h"

#include <gtest/gtest.h>

namespace
{
// The head of a TIFF with the given entries: tag, field type, count and value field.
QByteArray Tiff(bool bigEndian, const QList<QList<quint32>> &entries, const QByteArray &rest = {})
{
    QByteArray bytes = bigEndian ? "MM" : "II";
    QDataStream out(&bytes, QIODevice::Append);
    out.setByteOrder(bigEndian ? QDataStream::BigEndian : QDataStream::LittleEndian);
    // The directory starts at offset 8, right behind this header. No offset of a next directory
    // follows the entries, so for one entry the rest begins at 8 + 2 + 12 = 22.
    out << quint16(42) << quint32(8) << quint16(entries.size());
    for (const QList<quint32> &entry : entries) {
        out << quint16(entry[0]) << quint16(entry[1]) << entry[2];
        // One or two 16-bit values stand in the value field itself, from its first byte on.
        // Written as 32 bits in big-endian order, an 8 would have zeros there instead.
        if (entry[1] == 3 && entry[2] <= 2)
            out << quint16(entry[3]) << quint16(0);
        else
            out << entry[3];
    }
    return bytes + rest;
}

QString Detect(QByteArray data)
{
    QBuffer stream(&data);
    stream.open(QIODevice::ReadOnly);
    // Not preset, so DetectPictureFormat has to fill these even for data it does not know.
    int compression, flavour, bits;
    const int type = DetectPictureFormat(stream, compression, flavour, bits);
    return u"%1 %2 %3 %4"_s.arg(type).arg(compression).arg(flavour).arg(bits);
}
} // namespace

TEST(PictureFormat, IsToldFromTheContent)
{
    // Exif and Adobe are split from the text before them because E and A are hex digits and would
    // be read as part of \x10.
    const struct {
        QByteArray data;
        const char *typeCompressionFlavourBits;
    } cases[] = {
        {"", "16 0 0 0"},
        {"some text", "16 0 0 0"},
        {"BM whatever", "8 0 0 0"},
        {"GIF89a", "32 0 0 0"},
        {QByteArray("\0\0\1\0\1\0", 6), "32768 0 0 0"},
        {"\x0a\x05\x01\x08", "64 0 0 0"},
        {"\x89PNG\r\n\x1a\n", "256 0 0 0"},
        {QByteArray("\xff\xd8\xff\xdb", 4), "128 0 -1 0"},
        {QByteArray("\xff\xd8\xff\xe0\0\x10JFIF", 10), "128 0 0 0"},
        {QByteArray("\xff\xd8\xff\xe1\0\x10"
                    "Exif",
                    10),
         "128 0 1 0"},
        {QByteArray("\xff\xd8\xff\xed\0\x10Photoshop 3.0", 19), "128 0 2 0"},
        {QByteArray("\xff\xd8\xff\xee\0\x10"
                    "Adobe",
                    11),
         "128 0 3 0"},
        {Tiff(true, {{258, 3, 1, 8}, {259, 3, 1, 5}}), "16 64 0 8"},
        {Tiff(false, {{258, 3, 1, 1}, {259, 3, 1, 4}}), "16 160 1 1"},
        {Tiff(false, {{259, 4, 1, 32773}}), "16 192 1 0"},
        // Three values stand at an offset: here behind the directory of one entry.
        {Tiff(false, {{258, 3, 3, 22}}, QByteArray("\x08\0\x08\0\x08\0", 6)), "16 0 1 8"},
        {Tiff(true, {{258, 3, 3, 1000000}}), "16 0 0 0"},
        {Tiff(true, {{259, 3, 1, 5}}).left(20), "16 0 0 0"},
    };
    for (const auto &c : cases)
        EXPECT_EQ(Detect(c.data), QString::fromLatin1(c.typeCompressionFlavourBits)) << c.data.toHex().constData();
}

TEST(PictureFormat, OrientationOfTiffFiles)
{
    const QTemporaryDir folder;
    const QString file = folder.filePath(u"a.tif"_s);
    const auto orientationOf = [&](const QByteArray &data) {
        QFile out(file);
        EXPECT_TRUE(out.open(QIODevice::WriteOnly));
        out.write(data);
        out.close();
        // 1 is none of the expected angles, so a result of 0 shows that the function wrote it.
        int angle = 1;
        const bool upright = GetTiffOrientation(file, angle);
        return std::pair(angle, upright);
    };

    EXPECT_EQ(orientationOf(Tiff(false, {{256, 3, 1, 10}})), std::pair(0, true));
    // Value 2 is a mirrored picture, which no turn makes upright: hence false with an angle of 0.
    for (const bool bigEndian : {false, true}) {
        EXPECT_EQ(orientationOf(Tiff(bigEndian, {{274, 3, 1, 3}})), std::pair(180, true));
        EXPECT_EQ(orientationOf(Tiff(bigEndian, {{274, 3, 1, 6}})), std::pair(90, true));
        EXPECT_EQ(orientationOf(Tiff(bigEndian, {{274, 3, 1, 8}})), std::pair(-90, true));
        EXPECT_EQ(orientationOf(Tiff(bigEndian, {{274, 3, 1, 2}})), std::pair(0, false));
    }
    EXPECT_EQ(orientationOf("no picture"), std::pair(0, true));
    int angle;
    EXPECT_TRUE(GetTiffOrientation(u"Z:\\missing.tif"_s, angle));
}
