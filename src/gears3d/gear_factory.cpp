/*
 * Chooses by the file extension which view shows a drawing and which function renders it for
 * printing. GetGearClass and RenderDrawingToPicture both look into the table of gears, where the
 * first entry that accepts the extension wins. Its 3D renderers load the file into a view without
 * a parent and take the picture from there. Where no picture comes out, one with a message can
 * take its place.
 */
#include "gears3d/gear_factory.h"

#include "gears3d/cgm_gear.h"
#include "gears3d/jt_gears.h"
#include "gears3d/via3d_gear.h"
#include "gears3d/xvl_gears.h"
#include "viewers/raster_view.h"
#include "viewers/svg_gear.h"
#include "viewers/svg_render.h"

#include "base/file_system.h"
#include "base/system_environment.h"
#include "base/translation.h"

namespace
{
// Through a view that nobody sees.
QImage RenderThroughView(TGearClass gearClass, const QString &fileName, const QSize &size)
{
    const std::unique_ptr<TCVImageView> view(gearClass(nullptr));
    view->resize(size);
    view->LoadFromFile(fileName);
    return view->RenderToGraphic(size);
}

TCVImageView *MakeXvlView(QWidget *parent)
{
    // Selects the class anew for each view, while the table holds only this function.
    return SelectXvlGearClass()(parent);
}

QImage RenderXvlFile(const QString &fileName, const QSize &size)
{
    return RenderThroughView(MakeXvlView, fileName, size);
}

QImage Render3DViaFile(const QString &fileName, const QSize &size)
{
    // Each side is limited by itself, so 4000 x 500 becomes 1000 x 500 and the proportions can
    // change.
    return RenderThroughView(MakeView<TCV3DViaGear>, fileName, size.boundedTo({1000, 1000}));
}

TCVImageView *MakeJtView(QWidget *parent)
{
    return SelectJTGearClass()(parent);
}

QImage RenderJtFile(const QString &fileName, const QSize &size)
{
    return RenderThroughView(MakeJtView, fileName, size.boundedTo({4000, 4000}));
}

struct Gear {
    bool (*isFor)(QStringView ext);
    TGearClass make;
    // Null, and a null picture, mean that the format cannot be printed.
    QImage (*render)(const QString &fileName, const QSize &size);
};
const Gear gears[] = {
    {IsSvgFileExt, MakeView<TCVSvgGear>, RenderSvgFile},
    {IsXvlFileExt, MakeXvlView, RenderXvlFile},
    {IsJtFileExt, MakeJtView, RenderJtFile},
    {IsIsoViewFileExt, MakeView<TCVIsoViewGear>, nullptr},
    {Is3DViaFileExt, MakeView<TCV3DViaGear>, Render3DViaFile},
};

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
    // The font grows until the text takes half the width of the picture; drawn from 250, it then
    // lies about in the middle. The limit of 100 ends the loop for a text that stays narrow.
    for (int size = 8; QFontMetrics(font, &picture).horizontalAdvance(text) < 500 && size < 100; ++size)
        font.setPointSize(size);
    QPainter painter(&picture);
    painter.setFont(font);
    painter.drawText(250, 250 + painter.fontMetrics().ascent(), text);
    return picture;
}
} // namespace

TGearClass GetGearClass(const QString &ext)
{
    const Gear *gear = FindGear(ext);
    return gear ? gear->make : MakeView<TCVGearDll>;
}

void RenderDrawingToPicture(const QString &fileName, const QString &outFile, QSize &size)
{
    const QString ext = GetFileExtWithoutDot(fileName);
    if (!IsExistingFile(fileName) || !IsGearFileExt(ext))
        return;
    const Gear *gear = FindGear(ext);
    QImage picture = gear && gear->render ? gear->render(fileName, size) : QImage();
    if (picture.isNull()) {
        // The message is written only to these picture formats. For other names no file is made
        // here and size stays unchanged.
        if (!IsExtInList(GetFileExtWithoutDot(outFile), {"bmp"_L1, "png"_L1, "jpg"_L1}))
            return;
        picture = RenderPlaceholderPicture(ext);
    }
    SavePicture(picture, outFile);
    // The wanted size goes in and the real one comes out, 1000 x 1000 for the message.
    size = picture.size();
}
