/*
 * Tells what a picture is from its first 32 bytes and reads the tags in the first directory of a
 * TIFF. DetectPictureFormat gets the type from RasterFormatOfStart and looks closer only at JPEG
 * and TIFF. The directory is read in two ways: GetTiffTagValue searches a stream and can fetch a
 * value that stands elsewhere, while TTiffFormat keeps the entries of a file for FindTag. Reads at
 * an offset go through BytesAt, which gives less or nothing beyond the end, so cut files lead to
 * zeros.
 */
#include "imaging/picture_format.h"

#include "base/file_system.h"
#include "imaging/raster_formats.h"

#include <QtEndian>

namespace
{
QByteArray BytesAt(QIODevice &stream, qint64 position, qint64 count)
{
    // The size is compared first because a seek beyond the end can succeed, on a file for
    // instance.
    return position < stream.size() && stream.seek(position) ? stream.read(count) : QByteArray();
}

template <typename T>
T Value(const char *bytes, bool bigEndian)
{
    return bigEndian ? qFromBigEndian<T>(bytes) : qFromLittleEndian<T>(bytes);
}

// 0 when the stream ends before the value.
template <typename T>
T ValueAt(QIODevice &stream, qint64 position, bool bigEndian)
{
    const QByteArray bytes = BytesAt(stream, position, sizeof(T));
    return bytes.size() == sizeof(T) ? Value<T>(bytes.constData(), bigEndian) : 0;
}

// The value field holds one long value, or shorter ones from its first byte on.
TTiffTag TagOf(const char *entry, bool bigEndian)
{
    TTiffTag tag = {Value<quint16>(entry, bigEndian), Value<quint16>(entry + 2, bigEndian),
                    Value<quint32>(entry + 4, bigEndian), Value<quint32>(entry + 8, bigEndian)};
    // A short value 5 stands in the first two of the four bytes, so in big endian order it reads
    // as 0x00050000; the shift makes it 5 again.
    if (bigEndian) {
        if (tag.FieldType == 1 || tag.FieldType == 6)
            tag.Value >>= 24;
        else if (tag.FieldType == 3 || tag.FieldType == 8)
            tag.Value >>= 16;
        else if (tag.FieldType == 0 || tag.FieldType > 12)
            tag.Value = 0;
    }
    // For two bytes the mask is 0xffff. Four bytes fill the field and need none, and a shift by 32
    // bits would be undefined.
    if (tag.FieldType == 1 && tag.Count >= 1 && tag.Count <= 3)
        tag.Value &= (1u << 8 * tag.Count) - 1;
    if (tag.FieldType == 3 && tag.Count == 1)
        tag.Value &= 0xffff;
    return tag;
}

int ExportOptionOfCompression(int compression)
{
    switch (compression) {
    case 1:
        return 3;
    case 2:
    case 3:
        return 128;
    case 4:
        return 160;
    case 5:
        return 64;
    case 32773:
        return 192;
    default:
        return 0;
    }
}

// Types without pixels, which are only named.
struct TypeName {
    int type;
    QLatin1StringView name;
    QLatin1StringView extension;
};
constexpr TypeName TypeNames[] = {{1, "WMF"_L1, ".wmf"_L1},
                                  {2, "DXF"_L1, ".dxf"_L1},
                                  {4, "EPS"_L1, ".eps"_L1},
                                  {512, "EMF"_L1, ".emf"_L1},
                                  {2048, ""_L1, ".flt"_L1}};

TypeName FindTypeName(int type)
{
    // A raster format without a name is passed over and gets the default below, unless the table
    // has its number.
    if (const RasterFormat *format = FindRasterFormat(type); format && !format->name.isEmpty())
        return {type, format->name, format->extension};
    for (const TypeName &entry : TypeNames)
        if (entry.type == type)
            return entry;
    return {type, {}, ".tif"_L1};
}
} // namespace

int DetectPictureFormat(QIODevice &stream, int &compression, int &flavour, int &bitsPerSample)
{
    compression = flavour = bitsPerSample = 0;
    // The padding lets the comparisons below run on short files, as slicing beyond the end is not
    // allowed. The longest comparison needs 19 bytes.
    const QByteArray start = BytesAt(stream, 0, 32).leftJustified(32, '\0');
    const auto has = [&](qsizetype at, QByteArrayView bytes) {
        return QByteArrayView(start).sliced(at).startsWith(bytes);
    };

    const int type = RasterFormatOfStart(start).type;
    if (type == ptJpeg) {
        // Only the first segment counts: its marker stands at byte 2, its name at byte 6, after
        // two bytes of length. A JFIF segment followed by an EXIF one gives 0.
        flavour = -1;
        if (has(2, "\xff\xe0") && has(6, "JFIF"))
            flavour = 0;
        if (has(2, "\xff\xe1") && has(6, "Exif"))
            flavour = 1;
        if (has(2, "\xff\xed") && has(6, "Photoshop 3.0"))
            flavour = 2;
        if (has(2, "\xff\xee") && has(6, "Adobe"))
            flavour = 3;
    }
    if (type == ptTiff) {
        // The length is given because a view of a plain literal would end before the zero byte.
        flavour = has(0, QByteArrayView("II*\0", 4));
        compression = ExportOptionOfCompression(GetTiffTagValue(stream, 259));
        bitsPerSample = GetTiffTagValue(stream, 258);
    }
    return type;
}

int DetectPictureFormat(QIODevice &stream, int &compression)
{
    int flavour, bitsPerSample;
    return DetectPictureFormat(stream, compression, flavour, bitsPerSample);
}

int DetectPictureFileFormat(const QString &fileName, int &compression, int &flavour, int &bitsPerSample)
{
    // The other overload clears these too, but is not reached for a missing file.
    compression = flavour = bitsPerSample = 0;
    if (!IsExistingFile(fileName))
        return ptTiff;
    return DetectPictureFormat(*OpenFileForReading(fileName), compression, flavour, bitsPerSample);
}

QString FileTypeExtension(int type)
{
    return FindTypeName(type).extension;
}

QString FileTypeName(int type)
{
    return FindTypeName(type).name;
}

int GetTiffTagValue(QIODevice &stream, int tag)
{
    const QByteArray mark = BytesAt(stream, 0, 4);
    const bool bigEndian = mark.size() == 4 && mark.startsWith("MM") && mark[3] == 42;
    const qint64 directory = ValueAt<quint32>(stream, 4, bigEndian);
    const int count = ValueAt<quint16>(stream, directory, bigEndian);
    // With the directory at offset 8 and a count of 3, these are the 36 bytes from offset 10 on. A
    // cut leaves fewer, and the loop takes whole entries only.
    const QByteArray entries = BytesAt(stream, directory + 2, 12 * qint64(count));

    for (qsizetype at = 0; at + 12 <= entries.size(); at += 12) {
        const char *entry = entries.constData() + at;
        if (Value<quint16>(entry, bigEndian) != tag)
            continue;
        const int fieldType = Value<quint16>(entry + 2, bigEndian);
        const quint32 values = Value<quint32>(entry + 4, bigEndian);
        const quint32 offset = Value<quint32>(entry + 8, bigEndian);
        // Up to two short values stand in the entry itself; three, the bits of red, green and blue, stand elsewhere.
        if (fieldType == 3 && (values == 1 || values == 2))
            return Value<quint16>(entry + 8, bigEndian);
        if (fieldType == 3 && values == 3)
            return ValueAt<quint16>(stream, offset, bigEndian);
        // A single long value fills the offset field itself; of several, the first is fetched from
        // that offset.
        if (fieldType == 4 && values > 0)
            return values == 1 ? offset : ValueAt<quint32>(stream, offset, bigEndian);
        // The first entry with the tag decides, even when its field type is not handled here.
        return 0;
    }
    return 0;
}

bool TTiffFormat::ReadTags(const QString &fileName)
{
    // Cleared before the first return, so that a failed call leaves no tags of an earlier file.
    Tags.clear();
    BigEndian = false;
    if (!IsExistingFile(fileName))
        return false;
    const std::unique_ptr<QFile> file = OpenFileForReading(fileName);

    const QByteArray start = file->read(8);
    BigEndian = start.startsWith(QByteArrayView("MM\0*", 4));
    // The size has to be tested first, because the number is read from bytes 2 and 3.
    if (start.size() < 8 || (!BigEndian && qFromLittleEndian<quint16>(start.constData() + 2) != 42))
        return false;

    const qint64 directory = ValueAt<quint32>(*file, 4, BigEndian);
    const int count = ValueAt<quint16>(*file, directory, BigEndian);
    const QByteArray entries = BytesAt(*file, directory + 2, 12 * qint64(count));
    for (qsizetype at = 0; at + 12 <= entries.size(); at += 12)
        Tags.push_back(TagOf(entries.constData() + at, BigEndian));
    return true;
}

TTiffTag TTiffFormat::FindTag(int tag) const
{
    for (const TTiffTag &entry : Tags)
        if (entry.Tag == tag)
            return entry;
    return {};
}

bool GetTiffOrientation(const QString &fileName, int &angle)
{
    TTiffFormat format;
    // The result can be ignored: after a failure there are no tags, the orientation is 0, and the
    // picture counts as upright.
    format.ReadTags(fileName);
    const quint32 orientation = format.FindTag(274).Value;
    angle = orientation == 3 ? 180 : orientation == 6 ? 90 : orientation == 8 ? -90 : 0;
    // 0 (no tag) and 1 are upright. 2, 4, 5 and 7 are mirrored and have left the angle at 0, which
    // gives false.
    return orientation <= 1 || angle != 0;
}
