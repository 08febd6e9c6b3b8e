#pragma once

#include <QString>

#include <vector>

class QIODevice;

// What a picture file is, told from its first bytes, whatever its name says. Nothing here raises: short and damaged
// files give the defaults.

// The types of raster files; the numbers are stored and compared.
enum PictureType {
    ptBmp = 8,
    ptTiff = 16,
    ptGif = 32,
    ptPcx = 64,
    ptJpeg = 128,
    ptPng = 256,
    ptIcon = 32768,
};

// Returns the type; TIFF for what is not recognised. Compression is the export option that writes a TIFF the same way:
// 3 none, 64 LZW, 128 CCITT, 160 Group 4, 192 PackBits, 0 another or no TIFF. Flavour is the header of a JPEG (-1 none
// that is known, 0 JFIF, 1 EXIF, 2 IPTC, 3 Adobe) or the byte order of a TIFF (0 big endian, 1 little endian). Reads
// from the start of the stream and leaves its position anywhere.
int DetectPictureFormat(QIODevice &stream, int &compression, int &flavour, int &bitsPerSample);
int DetectPictureFormat(QIODevice &stream, int &compression);
// TIFF for a missing file.
int DetectPictureFileFormat(const QString &fileName, int &compression, int &flavour, int &bitsPerSample);

// ".bmp"; ".tif" for unknown types.
QString FileTypeExtension(int type);
// "BMP"; empty for unknown types.
QString FileTypeName(int type);

// The value of a tag in the first directory of a TIFF, 0 without it.
int GetTiffTagValue(QIODevice &stream, int tag);

struct TTiffTag {
    quint16 Tag = 0;
    quint16 FieldType = 0;
    quint32 Count = 0;
    quint32 Value = 0;
};

// The tags of the first directory of a TIFF file.
class TTiffFormat
{
public:
    // False when the file is no TIFF. A directory that is cut off gives the tags before the cut.
    bool ReadTags(const QString &fileName);
    // All zero when the tag is absent.
    TTiffTag FindTag(int tag) const;

    std::vector<TTiffTag> Tags;
    bool BigEndian = false;
};

// By how many degrees, clockwise, the picture has to be turned to stand upright. False for mirrored pictures.
bool GetTiffOrientation(const QString &fileName, int &angle);
