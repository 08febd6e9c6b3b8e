/*
 * Keeps one table of picture formats and answers two questions from it: which format a file's
 * first bytes belong to, and which one has a given type number. The table is built at first use
 * and then stays, so callers may keep the references and pointers. Its rows hold the functions
 * that read and write, which saves a switch on the type.
 */
#include "imaging/raster_formats.h"

namespace
{
template <PictureType type>
QImage ReadWithQt(const QByteArray &data, bool upright)
{
    return DecodeWithQt(data, type, upright);
}

template <PictureType type>
QByteArray WriteWithQt(const QImage &image, int)
{
    return EncodeWithQt(image, type);
}

// The count keeps zero bytes in a mark. Without it the icon mark would end before its first byte,
// and an empty mark fits every file.
QByteArrayView Bytes(const char *text, qsizetype count)
{
    return {text, count};
}

const std::vector<RasterFormat> &Formats()
{
    static const std::vector<RasterFormat> formats = {
        {ptTiff,
         "TIF"_L1,
         ".tif"_L1,
         {Bytes("MM\0*", 4), Bytes("II*\0", 4)},
         [](const QByteArray &data, bool) { return DecodeTiff(data); },
         EncodeTiff},
        {ptBmp, "BMP"_L1, ".bmp"_L1, {"BM"}, ReadWithQt<ptBmp>, WriteWithQt<ptBmp>, "bmp"},
        {ptGif,
         "GIF"_L1,
         ".gif"_L1,
         {"GIF"},
         ReadWithQt<ptGif>,
         [](const QImage &image, int) {
             return EncodeGif({image, {}});
         },
         "gif"},
        {ptPcx,
         "PCX"_L1,
         ".pcx"_L1,
         {"\x0a?\x01"},
         [](const QByteArray &data, bool) { return DecodePcx(data); },
         [](const QImage &image, int) { return EncodePcx(image); }},
        {ptJpeg, "JPG"_L1, ".jpg"_L1, {"\xff\xd8"}, ReadWithQt<ptJpeg>, WriteWithQt<ptJpeg>, "jpeg"},
        {ptPng, "PNG"_L1, ".png"_L1, {"\x89PNG\r\n\x1a\n"}, ReadWithQt<ptPng>, WriteWithQt<ptPng>, "png"},
        {ptIcon, {}, ".ico"_L1, {Bytes("\0\0\1\0", 4)}, ReadWithQt<ptIcon>, WriteWithQt<ptIcon>, "ico"},
    };
    return formats;
}

bool Begins(QByteArrayView start, QByteArrayView mark)
{
    // The size is tested first, because std::equal reads as many bytes from the start as the mark
    // has.
    return start.size() >= mark.size() &&
           std::equal(mark.begin(), mark.end(), start.begin(),
                      [](char wanted, char found) { return wanted == '?' || wanted == found; });
}
} // namespace

const RasterFormat &RasterFormatOfStart(QByteArrayView start)
{
    for (const RasterFormat &format : Formats()) {
        for (const QByteArrayView mark : format.marks) {
            if (Begins(start, mark))
                return format;
        }
    }
    // The fallback is simply the first row, so TIFF must stay at the top.
    return Formats().front();
}

const RasterFormat *FindRasterFormat(int type)
{
    for (const RasterFormat &format : Formats()) {
        if (format.type == type)
            return &format;
    }
    return nullptr;
}
