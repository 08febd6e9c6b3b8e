/*
 * Brings drawing files into a form fit for the catalogue and stores them in its pool.
 * PrepareDrawingFile passes pictures on to PrepareRasterFile, converts XVL and SVG files and
 * leaves other models as they are. A prepared name is either the source itself or a temporary
 * file, and callers compare the two names to know whether to delete it. Failures travel as
 * exceptions up to ImportDrawingFile, which makes messages of them, and LoadConfiguredImage, which
 * shows nothing instead.
 */
#include "drawings/drawing_import.h"

#include "base/file_system.h"
#include "base/file_types.h"
#include "base/path_map.h"
#include "base/translation.h"
#include "drawings/gear3d.h"
#include "drawings/gear_factory.h"
#include "drawings/svg_prepare.h"
#include "drawings/xvl_converter.h"
#include "imaging/picture_convert.h"

#include <QLabel>

namespace
{
const QString xvlSettings = u"DATABASE\\IMAGES\\XVL\\"_s;

// Only adds warnings; the picture is taken over all the same.
void CheckLimits(const QString &source, const RasterImage &picture, TVakConfig &config, QStringList &messages)
{
    if (!config.Read(Settings::imageWarnings))
        return;
    const auto warn = [&](const QString &text) {
        messages << WideFormatText(TranslateText(text), {PathMap::ToNative(source)});
    };
    // The setting counts in KB. 33554432 * 1024 does not fit into an int, hence the 64 bits.
    if (QueryFileSize(source) > qint64(config.Read(Settings::imageWarningsSize)) * 1024)
        warn(u"!!Datei %s überschreitet Grenzwert Dateigröße"_s);
    const bool isBw = picture.GetColorDepth() < 2;
    // With limits of 9000 and 3000, a scan of 4000 x 2000 passes with one bit per pixel but is
    // reported in colour. A side exactly at the limit passes.
    const int limit = config.Read(isBw ? Settings::imageWarningsBw : Settings::imageWarningsColor);
    if (qMax(picture.GetImageWidth(), picture.GetImageHeight()) > limit)
        warn(u"!!Datei %s überschreitet Grenzwerte"_s);
}

// Into a new temporary file. Without a format the picture is written the way it was stored.
QString ExportPicture(RasterImage &picture, const QString &ext, int format = 0)
{
    const QString fileName = MakeTempFileName(ext);
    picture.SetExportFormat(format);
    picture.ExportImage(fileName);
    return fileName;
}

// One bit per pixel goes straight to fax compression. Anything else is written as both PNG and
// JPEG, and the smaller file stays, so the caller cannot know the extension beforehand.
QString ExportSmallest(RasterImage &picture)
{
    if (picture.GetColorDepth() == 1)
        return ExportPicture(picture, u"tif"_s, efTiffGroup4);
    QString png = ExportPicture(picture, u"png"_s, efPng);
    QString jpeg = ExportPicture(picture, u"jpg"_s, efJpeg);
    // After the swap the variable png names the smaller file, whichever format it has, and jpeg
    // the one to delete. With equal sizes the PNG stays.
    if (QueryFileSize(jpeg) < QueryFileSize(png))
        std::swap(png, jpeg);
    UniDeleteFile(jpeg);
    return png;
}

// Gives back the source when the bitmap cannot be loaded, so the result is not always a temporary
// file.
QString ExportTransparentPng(const QString &source, const QString &ext)
{
    BitmapPicture bitmap;
    if (!LoadFileIntoBitmap(source, bitmap))
        return source;
    const QString fileName = MakeTempFileName(ext);
    PngPicture(bitmap).SaveToFile(fileName);
    return fileName;
}

// Cameras and picture archives write such headers, which other programs stumble over.
QString GetHeaderMessage(int type, int flavour)
{
    // An empty result also tells PrepareRasterFile that a JPEG can stay as it is; any text makes
    // it write the file anew.
    if (type != ptJpeg)
        return {};
    return flavour == 1   ? u"!!JPEG mit EXIF-Header wird gewandelt"_s
           : flavour == 2 ? u"!!JPEG mit IPTC-Header wird gewandelt"_s
                          : QString();
}

// A model that this viewer cannot read is kept all the same: others may know it.
void CheckModel(const QString &source, const TMapStrToStr &params, QStringList &messages)
{
    const std::unique_ptr<TCVImageView> view(GetGearClass(GetFileExtWithoutDot(source))(nullptr));
    // Only views derived from Gear3D can tell a load error; for others there is nothing to check.
    const auto *model = qobject_cast<const Gear3D *>(view.get());
    if (!model)
        return;
    // Passwords are among these, so they are set before the file is loaded.
    view->CopyParams(params);
    view->LoadFromFile(source);
    if (const QString error = model->GetLoadError(); !error.isEmpty())
        messages << TranslateText(u"!!Fehler in Datei:"_s) + u' ' + PathMap::ToNative(source) + u", "_s + error;
}

void DeleteUnlessSource(const QString &fileName, const QString &source)
{
    if (fileName != source)
        UniDeleteFile(fileName);
}
} // namespace

void LoadLinkSourceSettings(TVakConfig &config, TLinkSource &linkSource)
{
    // Starts from the defaults, because the fields below are filled only when their settings are
    // switched on.
    linkSource = {};
    if (config.ReadAttribute(xvlSettings + u"LinkField"_s, u"Typ"_s) == "CustomProp"_L1) {
        linkSource.AttributeGroup = config.ReadString(xvlSettings + u"LinkField\\Section"_s);
        linkSource.AttributeName = config.ReadString(xvlSettings + u"LinkField\\Key"_s);
    }
    if (config.ReadBoolAttribute(xvlSettings + u"RegEx"_s, u"Active"_s, false)) {
        linkSource.KeyExpression = config.ReadString(xvlSettings + u"RegEx\\Value"_s);
        linkSource.KeyExpressionGroup = config.ReadInteger(xvlSettings + u"RegEx\\Group"_s, 0);
    }
    linkSource.Level = config.ReadInteger(xvlSettings + u"ImportLevel"_s, 1);
    linkSource.AllLevels = config.ReadBool(xvlSettings + u"LinkTopLevel"_s, false);
}

void LoadXvlSecurityParams(TVakConfig &config, TMapStrToStr &params)
{
    const QString key = u"VIEWER\\XVLViewer\\Security\\"_s;
    params.SetValue(u"FilePassword"_s, config.ReadEncryptedString(key + u"FilePassword"_s));
    params.SetValue(u"AccessControlUser"_s, config.ReadEncryptedString(key + u"AccessControl\\User"_s));
    params.SetValue(u"AccessControlPassword"_s, config.ReadEncryptedString(key + u"AccessControl\\Password"_s));
}

QString PrepareRasterFile(const QString &source, TVakConfig &config, QStringList *messages,
                          const DrawingPreparation &options)
{
    QStringList unread;
    // Lets the code below add notes without asking each time whether the caller wants them.
    QStringList &notes = messages ? *messages : unread;
    int compression, flavour, bitsPerSample;
    const int type = DetectPictureFileFormat(source, compression, flavour, bitsPerSample);
    const QString headerMessage = GetHeaderMessage(type, flavour);
    if (!headerMessage.isEmpty()) {
        const QString text = TranslateText(headerMessage);
        notes << (options.displayName.isEmpty() ? text : u"%1 (%2)"_s.arg(text, options.displayName));
    }

    RasterImage picture;
    // Loaded even when the source is returned unchanged in the end: this is how an unreadable file
    // is noticed, and the limits need its measures.
    if (!picture.LoadFromFile(source, !headerMessage.isEmpty()))
        throw CVException(TranslateText(u"!!Fehler in Datei:"_s) + u' ' + PathMap::ToNative(source) + u", "_s +
                          (IsExtInList(GetFileExtWithoutDot(source), {"PDF"_L1})
                               ? TranslateText(u"!!Eine PDF-Datei kann keine Zeichnung sein."_s)
                               : picture.GetLastErrorText()));
    // Stays 0 for all but TIFF files with an orientation. Below, any other angle means that the
    // source cannot be used as it stands.
    int angle = 0;
    if (type == ptTiff && GetTiffOrientation(source, angle))
        picture.Rotate(angle);
    CheckLimits(source, picture, config, notes);

    const QString ext = GetFileExtWithoutDot(source);
    // With keepExtension a BMP file becomes PNG data in a file that still ends in "bmp".
    const QString pngExt = options.keepExtension ? ext : u"png"_s;
    switch (type) {
    case ptBmp:
    case ptGif:
        return options.keepTransparency ? ExportTransparentPng(source, pngExt) : ExportPicture(picture, pngExt, efPng);
    case ptPng:
        // A PNG is written anew only if it is transparent and the caller does not want that.
        return !options.keepTransparency && IsTransparentImage(source) ? ExportPicture(picture, ext, efPng) : source;
    case ptJpeg:
        return headerMessage.isEmpty() ? source : ExportPicture(picture, ext, efJpeg);
    case ptTiff:
        // None, a weak one, or one that cannot be written.
        if (compression == 3 || compression == 64 || compression == 192 || (compression == 0 && angle != 0))
            return ExportSmallest(picture);
        // Other compressions are kept: an upright file stays untouched, a turned one is written
        // the way it was stored.
        return angle == 0 ? source : ExportPicture(picture, ext);
    case ptIcon:
        return source;
    default: // other programs may not know it
        return ExportPicture(picture, pngExt, efPng);
    }
}

QString PrepareDrawingFile(const QString &source, TVakConfig &config, QStringList *messages,
                           const DrawingPreparation &options)
{
    const QString ext = GetFileExtWithoutDot(source);
    if (!IsGearFileExt(ext))
        return PrepareRasterFile(source, config, messages, options);
    TMapStrToStr params;
    LoadXvlSecurityParams(config, params);
    // The check loads the whole model, so it is left out when nobody reads the messages.
    if (messages)
        CheckModel(source, params, *messages);
    QString prepared = source;
    if (IsXvlFileExt(ext)) {
        prepared = MakeConvertedXvlCopy(source, params);
    } else if (IsSvgFileExt(ext)) {
        QStringList missing;
        prepared = PrepareSvgFile(source, &missing);
        if (messages && !prepared.isEmpty()) // else what it says follows
            *messages << missing;
    }
    // Both converters report failure by an empty name.
    if (prepared.isEmpty())
        throw CVException(TranslateText(u"!!Fehler in Datei:"_s) + u' ' + PathMap::ToNative(source));
    return prepared;
}

bool ImportDrawingFile(TVakDbs &database, const VersionedKey &image, const QString &source, QStringList &messages,
                       const PoolImport &options)
{
    const QString shownSource = PathMap::ToNative(source);
    if (!IsExistingFile(source)) {
        messages << WideFormatText(TranslateText(u"!!Kann Datei %s nicht finden"_s), {shownSource});
        return false;
    }
    QString prepared;
    try {
        prepared =
            PrepareDrawingFile(source, database.GetConfig(), options.report ? &messages : nullptr,
                               {.displayName = u"%1/%2"_s.arg(image.number, image.version), .keepExtension = true});
    } catch (const std::exception &e) {
        // With report set the user gets the cause and then the general line; without it only the
        // general line, so a failure is never silent.
        if (options.report)
            messages << GetExceptionTextW(e);
        messages << TranslateText(u"!!Fehler beim Konvertieren der Datei: "_s) + shownSource;
        return false;
    }
    // Set up before the pool is written, so that the temporary file also goes when the database
    // raises.
    const auto deletePrepared = qScopeGuard([&] { DeleteUnlessSource(prepared, source); });
    QStringList poolMessages;
    const bool stored =
        database.WritePoolImageFromFile(image, &poolMessages, prepared, options.usage, options.language);
    // The pool knows only the prepared file, whose temporary name would tell the user nothing; the
    // messages get the source's name instead.
    for (QString &message : poolMessages)
        messages << message.replace(prepared, shownSource);
    return stored;
}

void LoadConfiguredImage(TVakConfig &config, const QString &key, QLabel &label)
{
    label.clear();
    const QString source = config.ReadFileName(key);
    TPicture picture;
    try {
        if (IsExistingFile(source)) {
            const QString prepared = PrepareDrawingFile(source, config, nullptr, {.keepTransparency = true});
            LoadPictureFile(prepared, picture);
            DeleteUnlessSource(prepared, source);
        }
    } catch (const std::exception &) {
        // A catalogue goes on without its logo.
    }
    // The picture is still empty when the file is missing or could not be prepared, and then the
    // label is hidden.
    if (!picture.IsEmpty())
        label.setPixmap(picture.Pixmap(label.devicePixelRatioF()));
    label.setVisible(!picture.IsEmpty());
}
