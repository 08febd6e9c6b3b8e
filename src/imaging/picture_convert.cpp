/*
 * Recognises, decodes, scales and converts picture files, and prepares imported ones for web
 * pages. The type comes from the content, not from the extension, and decides whether LoadGif,
 * PngPicture or RasterImage does the work. A BitmapPicture marks transparency by one key colour,
 * while a PngPicture can hold degrees of it, so the routes differ in what they preserve. The
 * helpers raise CVException, which many of the public functions turn into false or an empty
 * result. ImportImageFile joins the steps: convert to a work file, shrink it, copy it to the
 * target.
 */
#include "imaging/picture_convert.h"

#include "base/file_system.h"
#include "base/path_map.h"
#include "base/translation.h"
#include "imaging/raster_formats.h"

#include <QBuffer>
#include <QImageReader>
#include <QPainter>
#include <QSet>

namespace
{
constexpr QSize LargestWebPicture(1300, 1000);
constexpr QSize IconSize(16, 16);

// What the given routine returns, or a plain value when it raises.
template <typename Routine>
auto OrNothing(Routine routine) -> decltype(routine())
{
    // Only CVException becomes the plain value, such as false, an empty string or no colour. Other
    // exceptions pass through to the caller.
    try {
        return routine();
    } catch (const CVException &) {
        return {};
    }
}

QByteArray ReadFile(const QString &fileName)
{
    return ReadPictureData(*OpenFileForReading(fileName));
}

// Without copying it.
class DataStream : public QBuffer
{
public:
    explicit DataStream(const QByteArray &data)
    {
        setData(data);
        open(ReadOnly);
    }
};

CVException CannotLoad(const QString &fileName)
{
    return CVException(TranslateText(u"!!Fehler beim Laden des Bildes"_s) + u": "_s + fileName);
}

RasterImage LoadRaster(const QString &fileName, bool upright = false)
{
    RasterImage raster;
    if (!raster.LoadFromFile(fileName, upright))
        throw CVException(raster.GetLastErrorText() + u' ' + fileName);
    return raster;
}

// The colour itself, or one beside it that no pixel has: black lines would vanish with a black background, and where
// nothing is transparent the background is seen.
QRgb FindUnusedColor(const QImage &image, QRgb color)
{
    // The lines are read as QRgb below, so the image must have 32 bits per pixel.
    QSet<QRgb> used;
    QRgb last = 0;
    for (int y = 0; y < image.height(); y++) {
        const auto *line = reinterpret_cast<const QRgb *>(image.constScanLine(y));
        for (int x = 0; x < image.width(); x++) {
            // Adds a colour only where it changes along the way, which spares the set a lookup for
            // each pixel of an even area.
            if (line[x] != last)
                used << line[x];
            last = line[x];
        }
    }
    // Counts up in the lowest bits, so the result stays close to the wanted colour: if 0xff000000
    // is used, 0xff000001 is next. Exclusive or cannot carry into the next channel as an addition
    // could: 0xff0000ff becomes 0xff0000fe. Each step gives a new colour, so the search ends once
    // the used ones are passed.
    QRgb change = 0;
    while (used.contains(color ^ change))
        change++;
    return color ^ change;
}

// The picture with its transparent pixels in the colour that the file itself gives them.
BitmapPicture LoadGif(const QByteArray &data)
{
    std::optional<QRgb> key = GifTransparentColor(data);
    QImage image = DecodeWithQt(data, ptGif);
    // Without an alpha channel there is nothing to fill, and the key is passed on as the file has
    // it.
    if (key && image.hasAlphaChannel()) {
        image.convertTo(QImage::Format_ARGB32);
        // The key may change here, so the fill below and the returned picture must both use the
        // new one. Otherwise opaque pixels of the same colour would turn transparent as well.
        key = FindUnusedColor(image, *key);
        QImage filled(image.size(), QImage::Format_RGB32);
        filled.fill(*key);
        QPainter(&filled).drawImage(0, 0, image);
        image = filled;
    }
    return {image.convertToFormat(QImage::Format_RGB32), key};
}

// name: for the message alone.
BitmapPicture DecodeBitmap(const QByteArray &data, const QString &name = {})
{
    BitmapPicture bitmap;
    DataStream stream(data);
    const int type = RasterTypeOfStream(stream);
    switch (type) {
    case ptGif:
        return LoadGif(data);
    case ptPng: {
        PngPicture png;
        png.LoadFromData(data);
        PngToBitmap(png, bitmap);
        return bitmap;
    }
    case ptIcon:
        PngToBitmap(PngPicture(DecodeWithQt(data, ptIcon)), bitmap);
        return bitmap;
    default:
        RasterImage raster;
        if (!raster.LoadImageFromStream(stream))
            throw CVException(raster.GetLastErrorText() + u' ' + name);
        bitmap.Image = raster.Image().convertToFormat(QImage::Format_RGB32);
        // A JPEG file cannot hold transparency, so it is left out here.
        if (type != ptJpeg)
            bitmap.MakeTransparent();
        return bitmap;
    }
}

BitmapPicture LoadBitmap(const QString &fileName)
{
    return DecodeBitmap(ReadFile(fileName), fileName);
}

QSize TargetSize(const QSize &size, int width, int height, bool shrinkOnly)
{
    // When only shrinking, each side is bounded by itself: 2000 x 500 within 1300 x 1000 gives
    // 1300 x 500, and 800 x 600 stays. Otherwise the size is taken as given, even if it enlarges.
    return shrinkOnly ? size.boundedTo({width, height}) : QSize(width, height);
}

// Removes the transparency, or adds it by the colour in the corner when there is none.
void SetWebTransparency(PngPicture &png, bool transparency)
{
    // The corner is the bottom left one, but the top left one for pictures with a palette. A
    // picture that is transparent already keeps what it has.
    if (!transparency)
        png.RemoveTransparency();
    else if (!png.IsTransparent())
        MakePngColorTransparent(png, png.Pixels().pixel(0, png.ColorType() == COLOR_PALETTE ? 0 : png.Height() - 1));
}

QString SavePng(const PngPicture &png, const QString &folder, const QString &name)
{
    const QString target = NormalDir(folder) + name + u".png"_s;
    png.SaveToFile(target);
    return target;
}

QString ConvertToPng(const QString &source, const QString &folder, const QString &name, bool transparency)
{
    // The conversion drops any alpha, so transparency can come only from the corner colour
    // afterwards. Errors are raised here, and ConvertToWebFormat catches them.
    PngPicture png(LoadRaster(source).Image().convertToFormat(QImage::Format_RGB32));
    SetWebTransparency(png, transparency);
    return SavePng(png, folder, name);
}

// A file that is there already stays.
QString CopyToTarget(const QString &source, const QString &folder, const QString &name)
{
    const QString target = NormalDir(folder) + name + UniExtractFileExt(source);
    if (!IsExistingFile(target))
        WriteStringToFile(target, ReadFile(source));
    return target;
}
} // namespace

// Gives -1 for a file that cannot be read, so that the checks below can compare the type without
// handling errors. The other three values are needed for the call alone.
int RasterTypeOfFile(const QString &fileName)
{
    try {
        int compression, flavour, bitsPerSample;
        return DetectPictureFileFormat(fileName, compression, flavour, bitsPerSample);
    } catch (const CVException &) {
        return -1;
    }
}

// Gives -1 for a stream that is not open for reading. Unlike the variant for files, it lets
// exceptions through.
int RasterTypeOfStream(QIODevice &stream)
{
    int compression;
    return stream.isReadable() ? DetectPictureFormat(stream, compression) : -1;
}

bool IsGifFile(const QString &fileName)
{
    return RasterTypeOfFile(fileName) == ptGif;
}

bool IsPngFile(const QString &fileName)
{
    return RasterTypeOfFile(fileName) == ptPng;
}

bool IsJpegFile(const QString &fileName)
{
    return RasterTypeOfFile(fileName) == ptJpeg;
}

QString RasterExtensionOfFile(const QString &fileName)
{
    return OrNothing(
        [&] { return IsExistingFile(fileName) ? RasterExtensionOfStream(*OpenFileForReading(fileName)) : QString(); });
}

QString RasterExtensionOfStream(QIODevice &stream)
{
    // Too short to be recognised as a picture.
    if (stream.size() < 4)
        return {};
    const int type = RasterTypeOfStream(stream);
    // The extension is kept with its dot, which is cut off here. The entry is used unchecked, so
    // each type that the detection can return must be in the table of formats.
    return type < 0 ? QString() : FindRasterFormat(type)->extension.sliced(1);
}

QString RasterExtensionOfData(const QByteArray &data)
{
    DataStream stream(data);
    return RasterExtensionOfStream(stream);
}

bool IsTransparentImage(const QString &fileName)
{
    // An unreadable file has type -1 and ends in the default branch, so it counts as not
    // transparent.
    return OrNothing([&] {
        switch (RasterTypeOfFile(fileName)) {
        case ptGif:
            return GifTransparentColor(ReadFile(fileName)).has_value();
        case ptPng:
            return ReadPngHeader(*OpenFileForReading(fileName)).IsTransparent();
        default:
            return false;
        }
    });
}

// No value can mean an opaque picture, another format or a file that could not be read; the caller
// cannot tell these apart.
std::optional<QRgb> GetTransparentColor(const QString &fileName)
{
    return OrNothing([&]() -> std::optional<QRgb> {
        const int type = RasterTypeOfFile(fileName);
        if (type == ptGif)
            return GifTransparentColor(ReadFile(fileName));
        if (type != ptPng)
            return {};
        PngPicture png;
        png.LoadFromFile(fileName);
        return GetPngKeyColor(png);
    });
}

bool LoadFileIntoBitmap(const QString &fileName, BitmapPicture &bitmap)
{
    return OrNothing([&] {
        // Assigned only after loading has succeeded, so the caller's bitmap keeps its content on
        // failure.
        bitmap = LoadBitmap(fileName);
        return true;
    });
}

bool LoadPictureAsPng(const QByteArray &data, PngPicture &png)
{
    return OrNothing([&] {
        DataStream stream(data);
        const int type = RasterTypeOfStream(stream);
        // PNG and icons do not go through a bitmap, because its single key colour could not hold
        // their partly transparent pixels.
        if (type == ptPng)
            png.LoadFromData(data);
        else if (type == ptIcon)
            png = PngPicture(DecodeWithQt(data, ptIcon));
        else
            png = PngPicture(DecodeBitmap(data));
        return true;
    });
}

bool LoadPictureFileAsPng(const QString &fileName, PngPicture &png)
{
    return OrNothing([&] { return LoadPictureAsPng(ReadFile(fileName), png); });
}

// A name that is no existing file is taken for a named picture. An unknown one gives the fallback
// picture and still returns true, so false means that an existing file could not be decoded.
bool LoadPictureFile(const QString &fileName, TPicture &picture)
{
    if (!IsExistingFile(fileName)) {
        AssignNamedPicture(fileName, picture);
        return true;
    }
    if (IsPngFile(fileName)) {
        PngPicture png;
        if (!LoadPictureFileAsPng(fileName, png))
            return false;
        picture = TPicture(png);
        return true;
    }
    BitmapPicture bitmap;
    if (!LoadFileIntoBitmap(fileName, bitmap))
        return false;
    picture = TPicture(bitmap);
    return true;
}

bool GifFileToPng(const QString &fileName, PngPicture &png)
{
    return OrNothing([&] {
        const BitmapPicture gif = LoadGif(ReadFile(fileName));
        png = PngPicture(gif.Image);
        // Hits exactly the transparent pixels, since LoadGif has chosen a colour that no other
        // pixel has.
        if (gif.TransparentColor)
            MakePngColorTransparent(png, *gif.TransparentColor);
        return true;
    });
}

QString GifFileToBmp(const QString &fileName, const QString &folder, const QString &name)
{
    return OrNothing([&] {
        const QString target = NormalDir(folder) + name + u".bmp"_s;
        RasterImage raster = LoadRaster(fileName);
        raster.SetExportFormat(efBmp);
        raster.ExportImage(target);
        return target;
    });
}

QString IconFileToBmp(const QString &fileName, const QString &folder, const QString &name, bool transparent)
{
    return OrNothing([&] {
        const QString target = NormalDir(folder) + name + u".BMP"_s;
        // Only the pixels go on to the export; the key colour that LoadBitmap found is not handed
        // over.
        RasterImage raster = transparent ? RasterImage(LoadBitmap(fileName).Image) : LoadRaster(fileName);
        raster.SetExportFormat(efBmp);
        raster.ExportImage(target);
        return target;
    });
}

// Raises an exception for an empty bitmap or a side below 1. The key colour stays as it is while
// the pixels are mixed, so use ScaleBitmapKeepTransparency for pictures that have one.
void ScaleBitmap(BitmapPicture &bitmap, int width, int height, bool shrinkOnly)
{
    if (bitmap.IsEmpty() || width < 1 || height < 1)
        throw CVException(TranslateText(u"!!Fehler beim Laden des Bildes"_s));
    RasterImage raster(bitmap.Image);
    const QSize size = TargetSize(bitmap.Image.size(), width, height, shrinkOnly);
    raster.Resample(size.width(), size.height());
    bitmap.Image = raster.Image().convertToFormat(QImage::Format_RGB32);
}

void ScaleBitmapKeepTransparency(BitmapPicture &bitmap, int width, int height, bool shrinkOnly)
{
    const QSize size = TargetSize(bitmap.Image.size(), width, height, shrinkOnly);
    // Without a key colour or a change of size no edges can blur. An empty size goes the same way,
    // so that ScaleBitmap raises its error for it.
    if (!bitmap.TransparentColor || size == bitmap.Image.size() || size.isEmpty()) {
        ScaleBitmap(bitmap, width, height, shrinkOnly);
        return;
    }
    // Scaled with alpha, so that the transparent colour does not run into the edges.
    PngPicture png(bitmap.ToImage().scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation));
    QImage image = png.Pixels();
    for (int y = 0; y < image.height(); y++) {
        auto *line = reinterpret_cast<QRgb *>(image.scanLine(y));
        // A bitmap knows no degrees of transparency, so the middle decides: alpha 127 becomes the
        // key colour, alpha 128 keeps its own colour. Both end up opaque.
        for (int x = 0; x < image.width(); x++)
            line[x] = (qAlpha(line[x]) < 128 ? *bitmap.TransparentColor : line[x]) | 0xff000000;
    }
    bitmap.Image = image.convertToFormat(QImage::Format_RGB32);
}

void ResizePng(PngPicture &png, int width, int height, bool shrinkOnly)
{
    const QSize size = TargetSize(png.Pixels().size(), width, height, shrinkOnly);
    if (size == png.Pixels().size() || !png.HasImage())
        return;
    // Soft edges need scaling with alpha. Pictures that are either opaque or clear go through a
    // bitmap and keep hard edges.
    if (png.HasPartialTransparency()) {
        png = PngPicture(png.ToImage().scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation));
        return;
    }
    BitmapPicture bitmap;
    PngToBitmap(png, bitmap);
    ScaleBitmapKeepTransparency(bitmap, width, height, shrinkOnly);
    png = PngPicture(bitmap);
}

void ResizeImageFile(const QString &source, const QString &target, int width, bool shrinkOnly, int height)
{
    // Each branch has read the source before it writes the target, so both may be the same file;
    // ImportImageFile relies on this. Errors are raised, not turned into a result.
    const int type = RasterTypeOfFile(source);
    if (type == ptPng) {
        PngPicture png;
        png.LoadFromFile(source);
        // Gives StretchPng true colours, as scaling can make mixed colours that a palette lacks.
        // This happens even if the size stays, so such a file is saved in 32 bits either way.
        if (png.ColorType() != COLOR_RGB && png.ColorType() != COLOR_RGBALPHA)
            png = PngPicture(png.ToImage().convertToFormat(QImage::Format_ARGB32));
        const QSize size = TargetSize(png.Pixels().size(), width, height, shrinkOnly);
        if (size != png.Pixels().size())
            StretchPng(png, size.width(), size.height());
        png.SaveToFile(target);
    } else if (type == ptGif) {
        BitmapPicture bitmap = LoadBitmap(source);
        // Noted before scaling, for the last step to restore the same state in the new file.
        const bool transparent = bitmap.TransparentColor.has_value();
        ScaleBitmapKeepTransparency(bitmap, width, height, shrinkOnly);
        WriteStringToFile(target, EncodeGif(bitmap));
        // Reads the file just written and saves it with or without transparency as name.gif in the
        // same folder, which is the target itself when that has this extension.
        ConvertWebImage(target, UniExtractFileDir(target), StripFileExtension(target, true), transparent);
    } else {
        RasterImage raster = LoadRaster(source);
        const QSize size = TargetSize(raster.Image().size(), width, height, shrinkOnly);
        raster.Resample(size.width(), size.height());
        raster.ExportImage(target);
    }
}

void RotateImageFile(int angle, const QString &source, const QString &target)
{
    PngPicture png;
    // Both loaders report failure by false, which becomes an exception with the file name here.
    if (!(IsGifFile(source) ? GifFileToPng(source, png) : LoadPictureFileAsPng(source, png)))
        throw CannotLoad(source);
    RotatePng(png, angle);
    png.SaveToFile(target);
}

// True means that the file was examined, not that it was changed; false means that it could not be
// read or saved.
bool MakePngOpaqueIfAllOpaque(const QString &fileName)
{
    return OrNothing([&] {
        PngPicture png;
        png.LoadFromFile(fileName);
        const QImage image = png.ToImage().convertToFormat(QImage::Format_ARGB32);
        for (int y = 0; y < image.height(); y++) {
            const auto *line = reinterpret_cast<const QRgb *>(image.constScanLine(y));
            // One pixel below 255 is enough to keep the transparency, so the search ends there and
            // the file is not written.
            if (std::any_of(line, line + image.width(), [](QRgb pixel) { return qAlpha(pixel) < 255; }))
                return true;
        }
        if (png.IsTransparent()) {
            png.RemoveTransparency();
            png.SaveToFile(fileName);
        }
        return true;
    });
}

QString ConvertToWebFormat(const QString &source, const QString &folder, const QString &name, bool gifAsPng,
                           bool transparency)
{
    // The extension of the result depends on the type of the source, so callers must go on with
    // the returned path. An empty one means failure.
    return OrNothing([&]() -> QString {
        int compression, flavour, bitsPerSample;
        const int type = DetectPictureFileFormat(source, compression, flavour, bitsPerSample);
        PngPicture png;
        switch (type) {
        case ptTiff:
            if (compression == 64)
                return {};
            return ConvertToPng(source, folder, name, transparency);
        case ptGif:
            if (!gifAsPng)
                return GifToWebGif(source, folder, name, transparency);
            if (!GifFileToPng(source, png))
                return {};
            SetWebTransparency(png, true);
            return SavePng(png, folder, name);
        case ptJpeg:
            // Despite its name the flag turns JPEG files into PNG as well, without transparency,
            // which they cannot have.
            if (gifAsPng)
                return ConvertToPng(source, folder, name, false);
            if (flavour == 1 || flavour == 2) {
                const QString target = NormalDir(folder) + name + u".jpg"_s;
                RasterImage raster = LoadRaster(source, true);
                raster.ConvertColorDepth(24);
                raster.SetExportFormat(efJpeg);
                raster.ExportImage(target);
                return target;
            }
            // Copying the bytes avoids a second lossy compression.
            return CopyToTarget(source, folder, name);
        case ptPng:
            png.LoadFromFile(source);
            // Pictures with a palette are written anew in 32 bits; others are copied unchanged.
            if (png.ColorType() != COLOR_PALETTE)
                return CopyToTarget(source, folder, name);
            return SavePng(PngPicture(png.ToImage().convertToFormat(QImage::Format_ARGB32)), folder, name);
        case ptIcon:
            // The icon's own transparency is tried first, and only when it is wanted. If that
            // fails, the general way uses the corner colour instead.
            if (!transparency || !LoadPictureFileAsPng(source, png))
                return ConvertToPng(source, folder, name, transparency);
            return SavePng(png, folder, name);
        default:
            return ConvertToPng(source, folder, name, transparency);
        }
    });
}

QString ConvertWebImage(const QString &source, const QString &folder, const QString &name, bool transparency)
{
    // GIF and PNG keep their format and have only their transparency adjusted. For the others
    // gifAsPng is false, so a JPEG file stays one.
    switch (RasterTypeOfFile(source)) {
    case ptGif:
        return GifToWebGif(source, folder, name, transparency);
    case ptPng:
        return PngToWebPng(source, folder, name, transparency);
    default:
        return ConvertToWebFormat(source, folder, name, false, transparency);
    }
}

QString GifToWebGif(const QString &source, const QString &folder, const QString &name, bool transparency)
{
    return OrNothing([&] {
        const QString target = NormalDir(folder) + name + u".gif"_s;
        // The source is read completely before the target is written, so both may be the same
        // file, as in ResizeImageFile.
        WriteStringToFile(target, GifWithTransparency(ReadFile(source), transparency));
        return target;
    });
}

QString PngToWebPng(const QString &source, const QString &folder, const QString &name, bool transparency)
{
    return OrNothing([&] {
        PngPicture png;
        png.LoadFromFile(source);
        SetWebTransparency(png, transparency);
        return SavePng(png, folder, name);
    });
}

void ImportImageFile(const QString &source, const QString &targetFolder, const QString &targetName, QString &result,
                     QStringList *messages, bool gifAsPng, bool makeIcon, bool transparency)
{
    // Cleared first, so that each early return leaves the empty result that tells the caller of
    // the failure. The messages are optional and may be null.
    result.clear();
    const auto report = [&](const QString &text) {
        if (messages)
            messages->append(WideFormatText(TranslateText(text), {source}));
    };
    if (!IsExistingFile(source)) {
        report(u"!!Kann Datei %s nicht finden"_s);
        return;
    }

    // Only its folder and base name are used. The conversion picks the extension, so the work file
    // may end in .gif or .jpg, and all later steps use the path in converted.
    const QString work = MakeTempFileName(u"png"_s);
    const QString converted =
        ConvertToWebFormat(source, UniExtractFileDir(work), StripFileExtension(work, true), gifAsPng, transparency);
    if (converted.isEmpty()) {
        report(u"!!Grafik (%s) konnte nicht importiert werden."_s);
        return;
    }
    // Set up once there is a file to delete; it then works on every way out, also by an exception.
    const auto deleteWork = qScopeGuard([&] { DeleteFileQuiet(converted); });

    const QSize largest = makeIcon ? IconSize : LargestWebPicture;
    const QSize size = QImageReader(PathMap::ToNative(converted)).size();
    // True as soon as one side is too large: 1400 x 900 is bounded to 1300 x 900 and differs. A
    // size that cannot be read is -1 x -1, which the bound leaves alone, so nothing is scaled.
    if (size.boundedTo(largest) != size) {
        try {
            ResizeImageFile(converted, converted, largest.width(), true, largest.height());
        } catch (const CVException &e) {
            // The import still goes on to the copy below, so a message does not imply an empty
            // result.
            report(u"!!Grafik (%s) konnte nicht importiert werden."_s);
            if (messages)
                messages->append(e.Message());
        }
    }
    // Takes the extension from the work file, so the caller learns the final name only from the
    // result. If the copy fails, the result is empty and no message is added.
    result = OrNothing([&] {
        const QString target = NormalDir(targetFolder) + targetName + UniExtractFileExt(converted);
        WriteStringToFile(target, ReadFile(converted));
        return target;
    });
}
