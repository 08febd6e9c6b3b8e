/*
 * Prints the assembly that a view shows, by filling the data for a parts list layout from the form
 * and the view, laying out the pages and opening their preview. For a print as seen, the sheet,
 * its visible part and, for a model, a picture of it are taken over from the view. The shorter
 * overload loads the stored layout and passes it to the other, which does the work.
 */
#include "host/browsing/parts_list_print.h"

#include "host/browsing/assembly_view.h"

#include "catalogprint/forms/catalogue_print.h"
#include "catalogprint/viewer_parts_list.h"
#include "drawings/drawing_view.h"
#include "ui/vak_form.h"

#include "base/file_system.h"
#include "base/translation.h"
#include "db/module_heading.h"
#include "db/plugin_filter.h"

namespace
{
// From shares of the sides to percent: a part at 0.25, 0.1 with a width and height of 0.5 gives
// left 25, top 10, right 75 and bottom 60. The whole drawing needs no cropping, so the area is
// inactive then.
TPrintCropArea GetCropArea(const QRectF &part)
{
    constexpr int percent = 100;
    return {.Active = part != QRectF(0, 0, 1, 1),
            .Left = part.left() * percent,
            .Top = part.top() * percent,
            .Right = part.right() * percent,
            .Bottom = part.bottom() * percent};
}

// The paper is for the model, not for the empty sides of a wide window.
QImage CutSides(const QImage &picture)
{
    // A column counts as empty when all its pixels equal its topmost one, so the background may
    // differ from column to column.
    const auto isEmpty = [&](int x) {
        for (int y = 0; y < picture.height(); ++y) {
            if (picture.pixel(x, y) != picture.pixel(0, y))
                return false;
        }
        return true;
    };
    // The limits never cross: a picture of nothing but background keeps its last column.
    int left = 0;
    int right = picture.width() - 1;
    while (left < right && isEmpty(left))
        ++left;
    while (right > left && isEmpty(right))
        --right;
    // With a height of 400 the margin is 20, so a model in columns 300 to 600 is copied from 280
    // to 620. The intersection keeps the margin within the picture.
    const int margin = picture.height() / 20;
    return picture.copy(QRect(QPoint(left - margin, 0), QPoint(right + margin, picture.height() - 1)) & picture.rect());
}
} // namespace

void PrintShownAssembly(const TVakForm &form, const AssemblyView &view, PrintedDrawings drawings)
{
    const auto layout = MakePrintObject<TPrintConfigStkListe>();
    layout->LoadStored(form.GetConfig());
    PrintShownAssembly(form, view, drawings, *layout);
}

void PrintShownAssembly(const TVakForm &form, const AssemblyView &view, PrintedDrawings drawings,
                        TPrintConfigStkListe &layout)
{
    // Checked before any data is gathered, since a layout without children has nothing to print.
    if (layout.GetChildCount() == 0)
        throw CVException(TranslateText(u"!!Dieser Katalog hat kein Drucklayout für Stücklisten."_s));
    TPrintDataObjectStkListe data(
        {.dbs = &form.GetDbs(), .visObject = &form.GetVisObject(), .plugins = form.GetFilterWrapper()});
    data.Module = view.GetAssembly();
    data.Path = view.GetWholePath();
    data.Language = form.GetViewerLanguage();
    data.PropertyLanguage = form.GetDataBaseLanguage();
    data.UseDisplayFilter = true;
    if (drawings == PrintedDrawings::AsSeen) {
        const ShownDrawing shown = view.GetShownDrawing();
        data.SingleSheet = true;
        data.SingleSheetIndex = shown.sheet;
        data.CropArea = GetCropArea(shown.part);
        if (!shown.model.isNull()) {
            // The path is registered with the data before the picture is written to it.
            data.SeenDrawing = MakeTempFileName(u"png"_s);
            data.AddTempFile(data.SeenDrawing);
            SavePicture(CutSides(shown.model), data.SeenDrawing);
        }
    } else {
        data.MatchBySheetField = true;
    }
    TCVVPEngine engine;
    engine.SetTitle(GetModuleHeadingLineIfHead(form.GetDbs(), form.GetVisObject(), form.GetFilterWrapper(), data.Module,
                                               form.GetRootNodeCaption({}), data.PropertyLanguage, data.Language,
                                               true));
    if (LayOutPages(layout, data, engine))
        engine.Preview(true);
}
