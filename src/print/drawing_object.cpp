/*
 * Prepares the drawing files of a print run and places them on the page. PrintObject works out the
 * box, has LoadDrawingForPrint provide a file that the page engine can print, and then draws
 * frame, background and picture. Loaded results stay in the data object's Drawings, so a drawing
 * that recurs is neither converted nor reported again. Raster files are cropped and turned in
 * temporary copies, while other drawings are, where possible, only measured and hand their angle
 * to the engine. For a static drawing PrepareForRecord has to run before PrintObject, because it
 * settles which file is shown.
 */
#include "print/drawing_object.h"

#include "base/file_system.h"
#include "base/file_types.h"
#include "base/path_copy.h"
#include "base/translation.h"
#include "config/medium_files.h"
#include "imaging/picture_convert.h"
#include "imaging/png_picture.h"
#include "imaging/raster_image.h"
#include "print/page_engine.h"
#include "print/print_forms.h"

namespace
{
// Serves lengths on the page as well as the pixels of a crop area.
int Tenths(double length)
{
    return int(RoundCommercial(length));
}

// Where a part of a length lies in it: at its start, its end or in the middle.
double Anchored(double start, double length, double part, quint8 place)
{
    constexpr quint8 atStart = 0;
    constexpr quint8 atEnd = 1;
    // A part longer than its space has no room left and begins at the start. With length 100 and
    // part 40 the room is 60, so the offset is 0, 60 or, in the middle, 30.
    const double room = std::max(length - part, 0.0);
    return start + (place == atStart ? 0 : place == atEnd ? room : room / 2);
}

// The name is registered before anything is written, so the data object knows the file even when
// the export fails halfway.
QString NewTempFile(TPrintDataObjectBase &data, const QString &extension)
{
    const QString fileName = MakeTempFileName(extension);
    data.AddTempFile(fileName);
    return fileName;
}

// Gives the extension without its point; a name without a point comes back whole, since
// lastIndexOf then yields -1.
QString FileExtension(const QString &fileName)
{
    return fileName.mid(fileName.lastIndexOf(u'.') + 1);
}

// Turns percentages into whole pixels and keeps at least one pixel on each axis. Of 200 pixels, 25
// to 75 percent give 50 to 150; a start at 100 percent is held at 199, with the end at 200.
QRect CropRect(const QSize &size, const TPrintCropArea &area)
{
    const auto range = [](int length, double from, double to) {
        const int first = std::clamp(Tenths(length / 100.0 * from), 0, length - 1);
        return std::pair(first, std::max(std::min(Tenths(length / 100.0 * to), length), first + 1));
    };
    const auto [left, right] = range(size.width(), area.Left, area.Right);
    const auto [top, bottom] = range(size.height(), area.Top, area.Bottom);
    return {left, top, right - left, bottom - top};
}

// By how many degrees a drawing is turned that then fits the box better.
int GetTurnAngle(const QSize &size, const QSizeF &box)
{
    // Only the orientations count, not how well the sizes match. A 300 x 100 drawing in a 100 x
    // 200 box gives 270, a 100 x 300 drawing in a 200 x 100 box gives 90, and a square drawing is
    // not turned.
    const bool isHighBox = box.width() > 0 && box.height() > box.width();
    const bool isAcross = isHighBox ? size.width() > size.height() : size.height() > size.width();
    return !isAcross ? 0 : isHighBox ? 270 : 90;
}

// Replaces drawing.fileName by a temporary copy for each change, so the source file stays
// untouched. When the file cannot be read, only the error is set and the size stays as it was.
void LoadRaster(TPrintDataObjectBase &data, PrintDrawing &drawing, const QSizeF &box, bool turn,
                const TPrintCropArea &cropArea)
{
    RasterImage image;
    if (!image.LoadFromFile(drawing.fileName)) {
        drawing.error = image.GetLastErrorText();
        return;
    }
    // Cropping comes before measuring, so that the angle is chosen for the part that is shown and
    // not for the whole picture.
    if (cropArea.Active) {
        image.Crop(CropRect(image.Image().size(), cropArea));
        drawing.fileName = NewTempFile(data, FileExtension(drawing.fileName));
        image.ExportImage(drawing.fileName);
    }
    drawing.size = image.Image().size();
    const int angle = turn ? GetTurnAngle(drawing.size, box) : 0;
    if (angle == 0)
        return;
    const QString source = drawing.fileName;
    // Checked on the file that is about to be turned, which may be the cropped copy. A transparent
    // picture is turned from file to file into a PNG; the others are turned in memory and keep
    // their extension.
    const bool isTransparent = IsTransparentImage(source);
    drawing.fileName = NewTempFile(data, isTransparent ? u"png"_s : FileExtension(source));
    if (isTransparent) {
        RotateImageFile(angle, source, drawing.fileName);
    } else {
        image.Rotate(angle);
        image.ExportImage(drawing.fileName);
    }
    // The size was taken before the turn, so its sides have to change places.
    drawing.size.transpose();
}

// Drawings are only measured here, and drawn when their page is painted. False where that is not possible.
bool MeasureDrawing(PrintDrawing &drawing, const QSizeF &box, bool turn)
{
    drawing.size = PrintForms::Call(&PrintForms::measureDrawing, drawing.fileName, LargestDrawing);
    // The file itself is not turned: the angle is kept for the engine, while the size already
    // describes the turned drawing that PlaceDrawing has to fit in.
    drawing.turned = turn ? GetTurnAngle(drawing.size, box) : 0;
    if (drawing.turned != 0)
        drawing.size.transpose();
    return !drawing.size.isEmpty();
}
} // namespace

PrintDrawing LoadDrawingForPrint(TPrintDataObjectBase &data, const QString &fileName, const QSizeF &box, bool turn,
                                 const TPrintCropArea &cropArea)
{
    const bool isHighBox = box.height() > box.width();
    // The box enters the key only by its orientation, since the angle depends on nothing else of
    // it: 0 without turning, 1 for a wide or square box, 2 for a high one. Boxes of different
    // sizes thus share one result.
    const QString key = u"%1|%2|%3|%4|%5|%6|%7"_s.arg(fileName)
                            .arg(turn ? 1 + isHighBox : 0)
                            .arg(cropArea.Active)
                            .arg(cropArea.Left)
                            .arg(cropArea.Top)
                            .arg(cropArea.Right)
                            .arg(cropArea.Bottom);
    if (const auto known = data.Drawings.find(key); known != data.Drawings.end())
        return known->second;
    PrintDrawing drawing{.fileName = fileName, .size = {}, .error = {}};
    try {
        const bool isPicture = !IsGearFileExt(u'.' + FileExtension(fileName));
        // Measuring is tried only for a drawing that is no picture and is not cropped, as cropping
        // needs pixels. When measuring fails, the drawing takes the raster way too.
        if (isPicture || cropArea.Active || !MeasureDrawing(drawing, box, turn)) {
            if (!isPicture) {
                // The drawing becomes a PNG first, because LoadRaster reads only raster files.
                drawing.fileName = NewTempFile(data, u"png"_s);
                PngPicture(DrawForPrint(fileName, 0)).SaveToFile(drawing.fileName);
            }
            LoadRaster(data, drawing, box, turn, cropArea);
        }
    } catch (const std::exception &e) {
        // An empty size is the sign of failure, for the message below as well as for PrintObject.
        drawing.size = {};
        drawing.error = GetExceptionTextW(e);
    }
    // Error texts may contain the path that was opened; the user gets the shown name in its place.
    drawing.error.replace(fileName, data.GetShownName(fileName));
    if (drawing.size.isEmpty())
        data.GetReport().Message(TranslateText(u"!!Datei nicht im richtigen Dateiformat:"_s) + u"\r\n"_s +
                                     data.GetShownName(fileName),
                                 mlWarning);
    // Failures are kept too, so a broken file is neither read nor reported again under the same
    // key.
    return data.Drawings[key] = drawing;
}

int GetDrawingExtent(const QString &fileName)
{
    constexpr double tenthsPerInch = 254;
    RasterImage image;
    if (!IsExistingFile(fileName) || IsGearFileExt(u'.' + FileExtension(fileName)) || !image.LoadFromFile(fileName) ||
        image.GetDpiX() <= 0 || image.GetDpiY() <= 0)
        return 0;
    // Pixels divided by dots per inch give inches: 600 pixels at 300 dpi are 2 inches, or 508
    // tenths of a millimetre. Each axis uses its own resolution.
    return std::max(Tenths(image.GetImageWidth() * tenthsPerInch / image.GetDpiX()),
                    Tenths(image.GetImageHeight() * tenthsPerInch / image.GetDpiY()));
}

void TPrintDrawingObject::CreateProperties()
{
    TPrintPageObject::CreateProperties();
    Frame = &AddProperty<TPrintPropertyFrame>(u"Frame"_s, u"!!Rahmen"_s);
    Scale = &AddProperty<TPrintPropertyBool>(u"Scale"_s, u"!!Zeichnung einpassen"_s);
    // Value and default are set together, so that a new object fits its drawing and this still
    // counts as the default.
    Scale->Value = Scale->DefaultValue = true;
    Turn = &AddProperty<TPrintPropertyBool>(u"Turn"_s, u"!!automatische Zeichnungsdrehung"_s);
    BackColor = &AddProperty<TPrintPropertyColor>(u"BackColor"_s, u"!!Hintergrundfarbe"_s);
    Pos->Position.AutoHeightAllowed = true;
}

void TPrintDrawingObject::PrintError(const QString &text)
{
    TCVVPEngine &engine = *GetEngine();
    const QRect rect = GetPageClippedPosition().toRect();
    engine.ResetFont();
    engine.WriteText(rect.left(), rect.top(), rect.left() + rect.width(), rect.top() + rect.height(), text, 0, 0, true,
                     1);
}

bool TPrintDrawingObject::PrintObject()
{
    if (!ShouldPrint())
        return true;
    BeginPlacement();
    const TPrintPosition &position = Pos->Position;
    QRectF box(0, 0, WorkPosition.Width, WorkPosition.Height);
    if (position.AutoHeight) {
        const TPrintLayoutManager *manager = GetParentLayoutManager();
        // With automatic height this is only the upper limit: the largest height allowed, or less
        // when the layout has less left. It also decides whether the drawing is turned.
        box.setHeight(manager ? std::min(position.MaxHeight, manager->GetAvailableHeight(WorkPosition))
                              : position.MaxHeight);
    }
    const QString fileName = GetDrawingFile();
    if (fileName.isEmpty())
        return false;
    if (!IsExistingFile(fileName)) {
        PrintError(TranslateText(u"!!Zeichnung %s nicht gefunden!"_s)
                       .replace(u"%s"_s, GetDataObject()->GetShownName(fileName)));
        return false;
    }
    const PrintDrawing drawing = LoadDrawingForPrint(
        *GetDataObject(), fileName, ApplyInnerMargins(box, GetFrame(), *Align).size(), GetTurn(), GetCropArea());
    if (drawing.size.isEmpty()) {
        PrintError(TranslateText(u"!!Zeichnung %s kann nicht gedruck werden!"_s)
                       .replace(u"%s"_s, GetDataObject()->GetShownName(fileName)) +
                   u"\r\n"_s + drawing.error);
        return false;
    }
    // The final height follows the drawing within the limit found above, but MinHeight wins even
    // when less is available. It is set before the rectangle for frame and picture is fetched.
    if (position.AutoHeight)
        WorkPosition.Height = std::max(position.MinHeight, std::min(box.height(), GetDrawingAutoHeight(drawing.size)));
    const QRectF rect = GetPageClippedPosition();
    TCVVPEngine &engine = *GetEngine();
    const PrintColor &background = BackColor->Value;
    // Frame and background are drawn first, so that the picture lies on top of them.
    DrawFrame(GetFrame(), rect, engine, background.Transparent ? std::nullopt : std::optional(background.Color));
    const QRectF place = PlaceDrawing(rect, drawing.size);
    engine.Picture(Tenths(place.left()), Tenths(place.top()), Tenths(place.right()), Tenths(place.bottom()),
                   drawing.fileName, drawing.turned, GetDataObject()->GetShownName(fileName));
    EndPlacement();
    return true;
}

QRectF TPrintDrawingObject::PlaceDrawing(const QRectF &rect, const QSize &size) const
{
    const QRectF box = ApplyInnerMargins(rect, GetFrame(), *Align);
    QSizeF placed = size;
    // Without scaling a drawing is only ever made smaller. A 400 x 200 drawing in a 100 x 100 box
    // gets the factor 0.25 and becomes 100 x 50; centred vertically, it starts 25 below the top of
    // the box.
    if (GetScale() || placed.width() > box.width() || placed.height() > box.height())
        placed *= std::min(box.width() / size.width(), box.height() / size.height());
    return {QPointF(Anchored(box.left(), box.width(), placed.width(), Align->GetHorizontalAlign()),
                    Anchored(box.top(), box.height(), placed.height(), Align->GetVerticalAlign())),
            placed};
}

double TPrintDrawingObject::GetDrawingAutoHeight(const QSize &size) const
{
    // The rectangle has no height, so the inner height is the negative sum of the upper and lower
    // margins, and subtracting it adds them. With width 100 and margins of 5, a 400 x 200 drawing
    // needs 90 * 200 / 400 + 10 = 55. The size must not be empty.
    const QRectF rect(0, 0, WorkPosition.Width, 0);
    const QRectF inner = ApplyInnerMargins(rect, GetFrame(), *Align);
    return inner.width() * size.height() / size.width() - inner.height();
}

void TPrintStaticDrawingObject::CreateProperties()
{
    TPrintDrawingObject::CreateProperties();
    FileName = &AddProperty<TPrintPropertyGraphic>(u"FileName"_s, u"!!Datei"_s);
    FileName->FileFilter = u"!!Dateien (*.tif, *.tiff, *.bmp, *.jpg, *.jpeg, *.png)|"
                           u"*.tif;*.tiff;*.bmp;*.jpg;*.jpeg;*.png"_s;
}

QString TPrintStaticDrawingObject::GetTypeCaption() const
{
    return TranslateText(u"!!statische Grafik"_s) + u' ' + Name->Value;
}

void TPrintStaticDrawingObject::PrepareForRecord()
{
    TPrintDataObjectBase &data = *GetDataObject();
    switch (FileName->SourceType) {
    case TPrintPropertyGraphic::FromControlFile:
        m_resolvedFile = data.GetNamedValue(FileName->FileName);
        return;
    case TPrintPropertyGraphic::FromMainAssembly:
        m_resolvedFile = data.GetDrawingFileName();
        return;
    case TPrintPropertyGraphic::FromPlugin: {
        // Split at the first point only, so "a.b.c" asks "a" for its field "b.c".
        const qsizetype point = FileName->FileName.indexOf(u'.');
        m_resolvedFile = data.GetPluginFieldValue(FileName->FileName.left(point), FileName->FileName.mid(point + 1));
        return;
    }
    }
    // Any other source is a fixed file, either one for all languages or one for each. UserLanguage
    // counts from 1, and value() gives an empty language when the run has fewer.
    m_resolvedFile = FileName->IsSingleFile()
                         ? FileName->FileName
                         : FileName->Files.GetText(data.GetLanguages().value(FileName->UserLanguage - 1));
}

void CopyPrintFiles(TPrintConfigBaseObject &object, IVakConfigNat &config, const QString &folder, QStringList &problems)
{
    const QString target = StripTrailingDelimiters(folder);
    object.ProcessFileReferences([&](QString &fileName, TPrintProperty &) {
        // The reference is emptied first and filled again only with the copy, so a picture that
        // could not be taken along does not go on pointing to its old place.
        const QString source = std::exchange(fileName, {});
        if (source.isEmpty())
            return;
        fileName = TakeAlong(config, source, target);
        if (fileName.isEmpty())
            problems << GetLeftBehindText(config, source);
    });
}
