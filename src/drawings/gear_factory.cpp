/*
 * Chooses by file extension which view class shows a drawing and how it becomes a picture. The
 * public functions look the format up in one table, gears. Formats with a render function are
 * drawn straight from the file; the others are loaded into a hidden view that then saves its
 * picture. Where no picture results, the printing functions fall back on a placeholder with a
 * message.
 */
#include "drawings/gear_factory.h"

#include "drawings/cgm_gear.h"
#include "drawings/jt_gears.h"
#include "drawings/raster_view.h"
#include "drawings/svg_gear.h"
#include "drawings/svg_render.h"
#include "drawings/via3d_gear.h"
#include "drawings/xvl_gears.h"

#include "base/file_system.h"
#include "base/file_types.h"
#include "base/translation.h"

namespace
{
TCVImageView *MakeXvlView(QWidget *parent)
{
    return SelectXvlGearClass()(parent);
}

TCVImageView *MakeJtView(QWidget *parent)
{
    return SelectJTGearClass()(parent);
}

constexpr int AnySize = std::numeric_limits<int>::max();
struct Gear {
    bool (*isFor)(QStringView ext);
    TGearClass make;
    int largestPicture;                                                     // its width and height in pixels
    QImage (*render)(const QString &fileName, const QSize &size) = nullptr; // null: through a view that nobody sees
    QSize (*measure)(const QString &fileName, const QSize &size) = nullptr; // of that picture
};
// FindGear takes the first row that matches, so the order matters if two tests accept the same
// extension.
const Gear gears[] = {
    {IsSvgFileExt, MakeView<TCVSvgGear>, AnySize, RenderSvgFile, MeasureSvgFile},
    {IsXvlFileExt, MakeXvlView, AnySize},
    {IsJtFileExt, MakeJtView, 4000},
    {IsIsoViewFileExt, MakeView<TCVIsoViewGear>, AnySize, RenderCgmFile, MeasureCgmFile},
    {Is3DViaFileExt, MakeView<TCV3DViaGear>, 1000},
};

// Null when that is not possible.
QImage RenderDrawing(const Gear &gear, const QString &fileName, const QSize &wanted, const TMapStrToStr &params)
{
    // Each side is limited by itself: 5000 x 3000 for a JT file becomes 4000 x 3000.
    const QSize size = wanted.boundedTo({gear.largestPicture, gear.largestPicture});
    if (gear.render || size.isEmpty())
        return gear.render ? gear.render(fileName, size) : QImage();
    const std::unique_ptr<TCVImageView> view(gear.make(nullptr));
    // Before loading, because passwords among the parameters are read when the load starts.
    // RenderToGraphic then needs the finished model, so LoadFromFile has to wait for it, as Gear3D
    // does without AsyncLoading.
    view->CopyParams(params);
    view->resize(size);
    view->LoadFromFile(fileName);
    return view->RenderToGraphic(size);
}

const Gear *FindGear(const QString &ext)
{
    const Gear *found =
        std::find_if(std::begin(gears), std::end(gears), [&](const Gear &gear) { return gear.isFor(ext); });
    return found == std::end(gears) ? nullptr : found;
}

QImage RenderPlaceholderPicture(const QString &ext)
{
    QImage picture(1000, 1000, QImage::Format_RGB32);
    picture.fill(Qt::white);
    const QString text = WideFormatText(TranslateText(u"!!Druck für Format \"%s\" nicht möglich"_s), {ext});
    QFont font;
    // Grows the font from 8 points until the text is at least 500 pixels wide, half the picture,
    // and stops at 99 points. A text that is wide enough from the start keeps the default font.
    for (int size = 8; QFontMetrics(font, &picture).horizontalAdvance(text) < 500 && size < 100; ++size)
        font.setPointSize(size);
    QPainter painter(&picture);
    painter.setFont(font);
    // drawText expects the baseline, so adding the ascent puts the top of the text at 250.
    painter.drawText(250, 250 + painter.fontMetrics().ascent(), text);
    return picture;
}
} // namespace

TGearClass GetGearClass(const QString &ext)
{
    const Gear *gear = FindGear(ext);
    return gear ? gear->make : MakeView<TCVGearDll>;
}

QImage DrawWholeDrawing(const QString &fileName, const QSize &size, const TMapStrToStr &params)
{
    const QString ext = GetFileExtWithoutDot(fileName);
    const Gear *gear = FindGear(ext);
    const QImage picture = gear ? RenderDrawing(*gear, fileName, size, params) : QImage();
    return picture.isNull() ? RenderPlaceholderPicture(ext) : picture;
}

QSize MeasureWholeDrawing(const QString &fileName, const QSize &size)
{
    const Gear *gear = IsExistingFile(fileName) ? FindGear(GetFileExtWithoutDot(fileName)) : nullptr;
    return gear && gear->measure ? gear->measure(fileName, size) : QSize();
}

void RenderDrawingToPicture(const QString &fileName, const QString &outFile, QSize &size, const TMapStrToStr &params)
{
    const QString ext = GetFileExtWithoutDot(fileName);
    if (!IsExistingFile(fileName) || !IsGearFileExt(ext))
        return;
    const Gear *gear = FindGear(ext);
    QImage picture = gear ? RenderDrawing(*gear, fileName, size, params) : QImage();
    if (picture.isNull()) {
        // The placeholder is only written for these endings. Otherwise no file appears and the
        // size stays as the caller gave it.
        if (!IsExtInList(GetFileExtWithoutDot(outFile), {"bmp"_L1, "png"_L1, "jpg"_L1}))
            return;
        picture = RenderPlaceholderPicture(ext);
    }
    SavePicture(picture, outFile);
    size = picture.size();
}
