/*
 * Picks the view class for JT drawings by the configured viewer version and remembers, for the
 * whole process, the class that a drawing was loaded in. LoadImageFromStream records that class;
 * SelectJTGearClass compares it with the wanted one and answers with the block view when they
 * differ.
 */
#include "drawings/jt_gears.h"

#include "base/translation.h"
#include "ui/program_colors.h"

namespace
{
TGearClass &ActiveJTGearClass()
{
    static TGearClass active = nullptr;
    return active;
}
} // namespace

TGearClass SelectJTGearClass()
{
    const TGearClass wanted = GetViewerVersion(vkJt) == 1 ? MakeView<TCVNewJTGear> : MakeView<TCVJTGear>;
    // Null means that no class is recorded yet, so either version can still be chosen.
    return ActiveJTGearClass() && ActiveJTGearClass() != wanted ? MakeView<TCVImageViewerBlock> : wanted;
}

bool TCVNewJTGear::LoadImageFromStream(QIODevice &stream, const QString &ext)
{
    // Recorded before the base class loads, so a drawing that fails there counts too. An empty
    // stream or an absent viewer leaves the choice open.
    if (!stream.atEnd() && !GetInstalledViewer(vkJt).isEmpty())
        ActiveJTGearClass() = m_class;
    return Gear3D::LoadImageFromStream(stream, ext);
}

void TCVNewJTGear::ShowViewerMissing()
{
    ShowViewerMissingPanel(u"!!JT-Viewer"_s, GetViewerDownload(vkJt), u"Corvane JT-Installer"_s);
}

QString TCVNewJTGear::GetLinkValueOf(int part) const
{
    return IsLinkValueAttribute() ? GetPlayer().GetAttribute(part, {}, LinkSource.AttributeName)
                                  : GetPlayer().GetName(part);
}

void TCVNewJTGear::ApplyParams(ModelPlayer &player)
{
    TColor bottom;
    // Without a readable bottom colour the player keeps its background.
    if (!TryTextToColor(GetParam(u"BGColorBottom"_s), bottom))
        return;
    TColor top = bottom;
    TryTextToColor(GetParam(u"BGColorTop"_s), top);
    player.SetBackground(ResolveColor(top), ResolveColor(bottom));
}

QImage TCVJTGear::RenderToGraphic(const QSize &)
{
    return TCVNewJTGear::RenderToGraphic(size());
}

void TCVJTGear::ApplyOptions(quint8 options)
{
    TCVNewJTGear::ApplyOptions(quint8(options & ~(voTransparent | voComments)));
}

TCVImageViewerBlock::TCVImageViewerBlock(QWidget *parent) : TCVImageView(parent)
{
    ShowMessagePanel(u"<p style=\"font-size:large; font-weight:bold\">%1</p>"_s.arg(TranslateText(
        u"!!Zur Anzeige dieser Zeichnung mit dem konfigurierten Viewer ist ein Neustart der Anwendung nötig!"_s)));
}

#include "moc_jt_gears.cpp"
