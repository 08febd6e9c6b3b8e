#include "drawings/xvl_gears.h"

#include "base/paths.h"
#include "ui/program_colors.h"

TGearClass SelectXvlGearClass()
{
    return GetViewerVersion(vkXvl) == 1 ? MakeView<TCVXvlGearNew> : MakeView<TCVXVLGearIE>;
}

// Both viewers

bool TCVXvlGearBase::LoadImageFromStream(QIODevice &stream, const QString &ext)
{
    return Gear3D::LoadImageFromStream(stream, ext);
}

void TCVXvlGearBase::ModelLoaded()
{
    const QStringList animations = GetPlayer().GetAnimations();
    m_animation = animations.value(0);
    m_animationAtStart = true;
    if (!animations.isEmpty())
        m_viewFlags |= vfAnimation;
    if (GetPlayer().HasUserEvent(u"UEProcAct_Play"_s))
        m_viewFlags |= vfUserAnimation;
    if (ImageFitMode == ifmNever || (ImageFitMode == ifmSet && !animations.isEmpty()))
        GetPlayer().ShowFirstView();
}

void TCVXvlGearBase::ApplyParams(ModelPlayer &player)
{
    const auto colorOf = [this](const QString &param, const QColor &otherwise) {
        TColor color;
        return TryTextToColor(GetParam(param), color) ? ResolveColor(color) : otherwise;
    };
    const QColor top = colorOf(u"BGColorTop"_s, Qt::white);
    player.SetBackground(top, CanShadeBackground() ? colorOf(u"BGColorBottom"_s, top) : top);
}

QString TCVXvlGearBase::GetLinkValueOf(int part) const
{
    const QString value = Gear3D::GetLinkValueOf(part);
    const qsizetype mark = IsLinkValueAttribute() ? -1 : value.indexOf(u'%');
    return mark < 2 ? value : value.left(mark - 1);
}

TGearLink *TCVXvlGearBase::GetPickedLink(int &part) const
{
    int named = part;
    while (named >= 0 && GetPlayer().GetName(named).isEmpty())
        named = GetPlayer().GetParent(named);
    if (named >= 0)
        part = named;
    return Gear3D::GetPickedLink(part);
}

// Animations

void TCVXvlGearBase::ControlAnimation(AnimationCommand command)
{
    ModelPlayer &player = GetPlayer();
    if (m_viewFlags & vfUserAnimation) {
        const QString events[] = {u"UEProcAct_Reverse"_s, u"UEProcAct_JumpOriginal"_s, u"UEProcAct_Pause"_s,
                                  u"UEProcAct_Play"_s};
        player.FireUserEvent(events[command]);
        return;
    }
    const ModelPlayer::AnimationState state = player.GetAnimationState();
    if (command == acToStart)
        return;
    if (command == acPause) {
        state == ModelPlayer::Paused ? player.Resume() : player.Pause();
        return;
    }
    const bool backwards = command == acBackwards;
    if (state != ModelPlayer::Stopped) {
        if (m_animationAtStart != backwards)
            player.Reverse();
        player.Resume();
    } else if (!backwards || !m_animationAtStart) {
        player.Play(m_animation, backwards);
    }
    m_animationAtStart = backwards;
}

bool TCVXvlGearBase::GetAnimationNames(QStringList &names)
{
    names.clear();
    if (!IsImageLoaded() || IsLoading())
        return false;
    names = GetPlayer().GetAnimations();
    names.removeIf([](const QString &name) { return name.startsWith("ProcAnim_"_L1); }); // steps of others
    return true;
}

void TCVXvlGearBase::PlayAnimation(int index)
{
    QStringList names;
    GetAnimationNames(names);
    const QString name = names.value(index);
    if (name.isEmpty())
        return;
    GetPlayer().JumpToStart();
    m_animation = name;
    m_animationAtStart = true;
}

// The older viewer

void TCVXVLGearIE::ShowViewerMissing()
{
    const QString link = GetViewerDownload(vkXvl);
    ShowViewerMissingPanel(u"!!XVL Player"_s, link, link);
}

bool TCVXVLGearIE::CanShadeBackground() const
{
    return CompareVersionStrings(GetInstalledViewer(vkXvl), u"8.3"_s) >= 0;
}

Gear3D::LevelRules TCVXVLGearIE::GetLevelRules() const
{
    LevelRules rules = Gear3D::GetLevelRules();
    rules.countsSingle = false;
    return rules;
}

QList<int> TCVXVLGearIE::GetDetailParts(const QList<int> &parts) const
{
    return IsPicking() ? parts : GetPartsNamedLike(parts);
}

// The viewer of today

bool TCVXvlGearNew::IsViewerInstalled() const
{
    return CompareVersionStrings(GetInstalledViewer(vkXvl), u"10.0"_s) >= 0;
}

void TCVXvlGearNew::ShowViewerMissing()
{
    const QString link = GetViewerDownload(vkXvl);
    ShowViewerMissingPanel(u"!!XVL Player Version 10 oder neuer"_s, link, link);
}

Gear3D::LevelRules TCVXvlGearNew::GetLevelRules() const
{
    return {.levels = Gear3D::GetLevelRules().levels, .all = true, .countsSingle = false};
}

// Where several are called so, the one with the whole path.
QList<int> TCVXvlGearNew::FindPartsOf(const TGearLink &link)
{
    const QString path = GetLinkPath(link.ExtInfo);
    if (!path.contains(u'\n'))
        return {};
    const QList<int> parts = GetPlayer().GetPartsNamed(path.section(u'\n', -1));
    QList<int> exact;
    std::copy_if(parts.begin(), parts.end(), std::back_inserter(exact),
                 [&](int part) { return GetPlayer().GetPath(part).join(u'\n') == path; });
    return exact.isEmpty() ? parts : exact;
}

TGearLink *TCVXvlGearNew::GetPickedLink(int &part) const
{
    TGearLink *link = TCVXvlGearBase::GetPickedLink(part);
    return m_viewOptions & voNearestLinked ? link : GetLinkOf(part);
}

TGearLink *TCVXvlGearNew::GetLinkAtCursor() const
{
    return CompareVersionStrings(GetInstalledViewer(vkXvl), u"12.0"_s) >= 0 ? Gear3D::GetLinkAtCursor() : nullptr;
}

void TCVXvlGearNew::DblClick()
{
    TellLater(OnLinkDblClick, Gear3D::GetLinkAtCursor());
}

bool TCVXvlGearNew::IsLinkVisible(const QString &linkText) const
{
    const QList<int> parts = GetPartsOfText(linkText);
    return !FindLinkByText(linkText) ||
           std::any_of(parts.begin(), parts.end(), [this](int part) { return GetPlayer().IsVisible(part); });
}

void TCVXvlGearNew::SetLinkVisible(const QString &linkText, bool visible)
{
    SetPartsVisible(GetPartsOfText(linkText), visible);
}

#include "moc_xvl_gears.cpp"
