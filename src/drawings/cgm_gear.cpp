#include "drawings/cgm_gear.h"

#include "base/paths.h"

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
    const QString name = GetPlayer().GetName(part);
    return name.isEmpty() || LinkSource.AttributeName.isEmpty()
               ? name
               : GetPlayer().GetAttribute(part, {}, LinkSource.AttributeName);
}

QStringList TCVIsoViewGear::GetLinkPathOf(int part) const
{
    QStringList ids;
    for (; part >= 0; part = GetPlayer().GetParent(part))
        ids.prepend(GetPlayer().GetId(part));
    return ids;
}

CgmPlayer::Mark TCVIsoViewGear::GetMark(int part) const
{
    const TGearLink *link = GetLinkOf(part);
    if (!link)
        return {Qt::red};
    // While it is only picked, it is not marked yet.
    TGearLink marked = *link;
    marked.Marked = true;
    const auto [color, style] = GetLinkLook(marked);
    return {style == lsNone ? QColor() : color, style == lsEllipseFull || style == lsFull};
}

QSize MeasureCgmFile(const QString &fileName, const QSize &size)
{
    TCVIsoViewGear view;
    view.LoadFromFile(fileName);
    return view.IsImageLoaded() ? view.GetFittingSize(size) : QSize();
}

QImage RenderCgmFile(const QString &fileName, const QSize &size)
{
    TCVIsoViewGear view;
    view.LoadFromFile(fileName);
    if (!view.IsImageLoaded())
        return {};
    view.resize(view.GetFittingSize(size));
    return view.RenderToGraphic(view.size());
}

#include "moc_cgm_gear.cpp"
