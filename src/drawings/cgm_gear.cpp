/*
 * Joins a CgmPlayer to the link handling of Gear3D and turns drawing files into pictures. While it
 * is shown, the player calls back for the colour of a part and reports changes of zoom, and links
 * are matched by name or attribute. The two free functions at the end first try to read the file
 * as a drawing and paint it without a widget. When that fails, they load it into a temporary view,
 * whose own size then decides the size of the picture.
 */
#include "drawings/cgm_gear.h"

#include "base/file_system.h"
#include "base/paths.h"

#include <QGuiApplication>
#include <QPainter>

TCVIsoViewGear::TCVIsoViewGear(QWidget *parent)
    : Gear3D(vkCgm, 0x2001, parent, []() -> ModelPlayer * { return new CgmPlayer; })
{
    GetCgmPlayer().OnMarkNeeded = [this](int part) { return GetMark(part); };
    GetCgmPlayer().OnZoomChanged = [this] { FireZoomChange(); };
}

// Older viewers cannot hide objects.
quint16 TCVIsoViewGear::GetViewFlags() const
{
    const bool canHide = IsImageLoaded() && CompareVersionStrings(GetInstalledViewer(vkCgm), u"7.1"_s) >= 0;
    return canHide ? m_viewFlags | 0x4410 : m_viewFlags;
}

void TCVIsoViewGear::CenterOnLink(const TGearLink &link)
{
    if (const int part = FindPartOf(link); part >= 0)
        GetCgmPlayer().CenterOn(part);
}

QImage TCVIsoViewGear::RenderToGraphic(const QSize &)
{
    // The requested size is ignored, so a caller that wants another size must resize the view
    // first.
    return Gear3D::RenderToGraphic(size());
}

void TCVIsoViewGear::ShowViewerMissing()
{
    const QString link = GetViewerDownload(vkCgm);
    ShowViewerMissingPanel(u"!!IsoView"_s, link, link);
}

// Objects without a name are there for the structure alone.
QString TCVIsoViewGear::GetLinkValueOf(int part) const
{
    // Without a name the result is empty, even if the part has the attribute. With a name, the
    // attribute counts if one is set, else the name itself.
    const QString name = GetPlayer().GetName(part);
    return name.isEmpty() || LinkSource.AttributeName.isEmpty()
               ? name
               : GetPlayer().GetAttribute(part, {}, LinkSource.AttributeName);
}

QStringList TCVIsoViewGear::GetLinkPathOf(int part) const
{
    // Climbs from the part to the root and prepends, so the outermost id comes first: part 5 in
    // part 2 in part 0 gives the ids of 0, 2, 5.
    QStringList ids;
    for (; part >= 0; part = GetPlayer().GetParent(part))
        ids.prepend(GetPlayer().GetId(part));
    return ids;
}

CgmMark TCVIsoViewGear::GetMark(int part) const
{
    // A selected part without a link is red with its areas. For lsNone the colour is invalid,
    // which PaintShape takes as no change.
    const TGearLink *link = GetLinkOf(part);
    if (!link)
        return {Qt::red};
    // While it is only picked, it is not marked yet.
    TGearLink marked = *link;
    marked.Marked = true;
    const auto [color, style] = GetLinkLook(marked);
    return {style == lsNone ? QColor() : color, style == lsEllipseFull || style == lsFull};
}

namespace
{
// Nothing for other files, and for those that cannot be shown.
std::optional<CgmDrawing> ReadDrawing(const QString &fileName)
{
    QByteArray file;
    if (IsExistingFile(fileName))
        ReadFileToString(fileName, file);
    if (!IsBinaryCgm(file))
        return std::nullopt;
    try {
        return ReadCgm(file);
    } catch (const CVException &) {
        return std::nullopt;
    }
}

bool LoadModel(TCVIsoViewGear &view, const QString &fileName)
{
    view.LoadFromFile(fileName);
    return view.IsImageLoaded();
}
} // namespace

QSize MeasureCgmFile(const QString &fileName, const QSize &size)
{
    // Must go through the same FitCgm as RenderCgmFile, so that the measured size is that of the
    // picture.
    if (const std::optional<CgmDrawing> drawing = ReadDrawing(fileName))
        return FitCgm(*drawing, size);
    TCVIsoViewGear view;
    return LoadModel(view, fileName) ? view.GetFittingSize(size) : QSize();
}

QImage RenderCgmFile(const QString &fileName, const QSize &size)
{
    if (const std::optional<CgmDrawing> drawing = ReadDrawing(fileName)) {
        QImage picture(FitCgm(*drawing, size), QImage::Format_RGB32);
        QPainter painter(&picture);
        const QTransform place = PlaceCgm(*drawing, picture.size(), drawing->extent.center());
        PaintCgm(painter, *drawing, {picture.size(), place, GetVisibleParts(*drawing), {}}, QGuiApplication::font());
        return picture;
    }
    TCVIsoViewGear view;
    if (!LoadModel(view, fileName))
        return {};
    view.resize(view.GetFittingSize(size));
    return view.RenderToGraphic(view.size());
}

#include "moc_cgm_gear.cpp"
