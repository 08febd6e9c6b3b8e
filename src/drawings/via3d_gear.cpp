/*
 * Adapts the general 3D view to 3DVIA models, mostly by adjusting what Gear3D returns. Parts are
 * matched by their ids: FindPartsOf leads from a link to its parts and checks them against the
 * path that GetIdPath builds from the tree. Whether a link is visible is worked out from the
 * lowest parts beneath it.
 */
#include "drawings/via3d_gear.h"

#include <QGuiApplication>

TCV3DViaGear::TCV3DViaGear(QWidget *parent) : Gear3D(vk3DVia, 0x549D, parent)
{
    m_viewFlags = vf3D | vfDetailWindow; // until a drawing is there
}

bool TCV3DViaGear::LoadImageFromStream(QIODevice &stream, const QString &ext)
{
    // Adds nothing but the default extension in the declaration, which applies to calls made
    // through this class.
    return Gear3D::LoadImageFromStream(stream, ext);
}

void TCV3DViaGear::ShowViewerMissing()
{
    ShowViewerMissingPanel(u"!!SolidWorks Composer Player"_s, GetViewerDownload(vk3DVia),
                           u"SolidWorks Composer Player"_s);
}

void TCV3DViaGear::ApplyOptions(quint8 options)
{
    Gear3D::ApplyOptions(quint8(options & ~voComments));
}

// The right button turns models in this viewer.
TGearLink *TCV3DViaGear::GetLinkAtCursor() const
{
    return QGuiApplication::mouseButtons() & Qt::RightButton ? nullptr : Gear3D::GetLinkAtCursor();
}

// Links

// Its exporters call parts without a name so.
QString TCV3DViaGear::GetLinkValueOf(int part) const
{
    const QString name = GetPlayer().GetName(part);
    return name.isEmpty() || name == "Unknown"_L1 ? QString() : Gear3D::GetLinkValueOf(part);
}

// When the model has several parts at its top, these do not count.
Gear3D::LevelRules TCV3DViaGear::GetLevelRules() const
{
    LevelRules rules = Gear3D::GetLevelRules();
    // The comparison counts as 0 or 1, so two or more roots add exactly one level.
    rules.levels += GetPlayer().GetRoots().size() > 1;
    return rules;
}

QString TCV3DViaGear::GetIdPath(int part) const
{
    const QString id = GetPlayer().GetId(part);
    const int parent = GetPlayer().GetParent(part);
    const QString above = parent < 0 ? QString() : GetIdPath(parent);
    // An id that already contains the path above it stands alone: below "A.7", both "12" and
    // "A.7.12" give "A.7.12".
    return above.isEmpty() || id.contains(above) ? id : above + u'.' + id;
}

QList<int> TCV3DViaGear::FindPartsOf(const TGearLink &link)
{
    QList<int> parts = Gear3D::FindPartsOf(link);
    const QString path = GetLinkPath(link.ExtInfo);
    // Ids may contain dots themselves, so it is open where the last one begins. For "A.B.C" the
    // tails "B.C" and "C" are tried in turn, until one finds parts.
    for (qsizetype dot = path.indexOf(u'.'); dot >= 0 && parts.isEmpty(); dot = path.indexOf(u'.', dot + 1)) {
        TGearLink last;
        last.ExtInfo = MakeLinkKey({path.mid(dot + 1)}, {}, false);
        parts = Gear3D::FindPartsOf(last);
        // The same id can occur elsewhere in the tree; only parts whose whole path is that of the
        // link remain.
        parts.removeIf([&](int part) { return GetIdPath(part) != path; });
    }
    return parts;
}

// Visible and hidden parts

bool TCV3DViaGear::IsAnythingVisible(int part) const
{
    const QList<int> &children = GetPlayer().GetChildren(part);
    // Only parts without children are asked. A group counts as visible as soon as one of them is,
    // whatever its own state.
    return children.isEmpty()
               ? GetPlayer().IsVisible(part)
               : std::any_of(children.begin(), children.end(), [this](int child) { return IsAnythingVisible(child); });
}

bool TCV3DViaGear::IsLinkVisible(const QString &linkText) const
{
    const QList<int> parts = GetPartsOfText(linkText);
    // An empty text counts as visible, but one for which no part is found does not.
    return linkText.isEmpty() ||
           std::any_of(parts.begin(), parts.end(), [this](int part) { return IsAnythingVisible(part); });
}

void TCV3DViaGear::SetLinkVisible(const QString &linkText, bool visible)
{
    SetPartsVisible(GetPartsOfText(linkText), visible);
}

#include "moc_via3d_gear.cpp"
