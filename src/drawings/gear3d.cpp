/*
 * Loads 3D models into a ModelPlayer, one view of a kind at a time, and ties their parts to links.
 * A view queues itself in LoadQueue, and EndLoading passes the turn on, however the load went.
 * GetLinkParts walks the part tree once per load, LoadHotspots hands out keys for these parts, and
 * AddLink finds the parts again by such keys. Clicks arrive from the player through Picked, marks
 * from outside through MarkLinksInList, and m_picking keeps the two apart. The detail window has
 * its own player, which loads the same bytes from m_file.
 */
#include "drawings/gear3d.h"

#include "drawings/model_detail_window.h"

#include "ui/guarded.h"

#include "base/app_loop.h"
#include "base/file_system.h"
#include "base/translation.h"
#include "db/text_patterns.h"

namespace
{
// Counts from the moment a view joins the queue, so time spent behind other views uses it up too.
// With AsyncLoading it has no effect.
constexpr int LoadLimitMs = 60'000;

// The views that wait or load, by their kind; the first one loads.
QList<Gear3D *> &LoadQueue(ViewerKind kind)
{
    // The kind is the index and is not checked, so its value has to be below 5. The lists hold
    // bare pointers: a view must leave its list before it is destroyed.
    static std::array<QList<Gear3D *>, 5> queues;
    return queues[size_t(kind)];
}
} // namespace

Gear3D::Gear3D(ViewerKind kind, quint16 viewFlags, QWidget *parent, PlayerMaker makePlayer)
    : TCVImageView(parent), m_kind(kind), m_flagsOfKind(viewFlags), m_makePlayer(makePlayer), m_player(makePlayer())
{
    m_viewFlags = viewFlags;
    SetViewControl(m_player);
    m_player->OnLoaded = [this] {
        m_viewFlags = m_flagsOfKind;
        ModelLoaded();
        ApplyParams(*m_player);
        if (std::exchange(m_detailWanted, false))
            ShowDetailWindow(true);
        EndLoading(); // the listener may free the view
    };
    m_player->OnLoadFailed = [this](ModelPlayer::LoadError error) { LoadFailed(error); };
    m_player->OnPicked = [this](int part) { Picked(part); };
    m_player->OnHovered = [this](int part) {
        m_current = FindLinkAbove(part);
        UpdateLinkHint();
    };
}

Gear3D::~Gear3D()
{
    // The player is closed before EndLoading lets the next view start. Without EndLoading the
    // queue would keep a dead pointer, and the views behind this one would not get their turn.
    m_player->Close();
    EndLoading();
}

// Loading

void Gear3D::LoadFromFile(const QString &fileName)
{
    QByteArray content;
    if (IsExistingFile(fileName))
        ReadFileToString(fileName, content);
    QBuffer stream(&content);
    stream.open(QIODevice::ReadOnly);
    LoadImageFromStream(stream);
    m_fileName = content.isEmpty() ? QString() : fileName;
}

// With AsyncLoading true only means that the load is queued or started; otherwise it means that
// the model is there. The old model and its links go before the new data is checked, so an empty
// stream leaves an empty view.
bool Gear3D::LoadImageFromStream(QIODevice &stream, const QString &ext)
{
    // Has to be noted before CloseDetailWindow, which removes the evidence. OnLoaded opens the
    // window again once the new model is there.
    m_detailWanted |= IsDetailWindowShown() || std::exchange(m_detailHidden, false);
    CloseDetailWindow();
    m_player->Close();
    EndLoading();
    ClearLinks();
    HideMessagePanel();
    m_linkPartsKnown = false;
    m_file = stream.readAll();
    m_fileName = m_file.isEmpty() ? QString() : u"FileStream."_s + ext;
    if (m_file.isEmpty())
        return false;
    if (!IsViewerInstalled()) {
        ShowViewerMissing();
        return false;
    }
    QList<Gear3D *> &queue = LoadQueue(m_kind);
    queue << this;
    if (queue.first() == this)
        Start();
    if (AsyncLoading)
        return true;
    const QPointer<Gear3D> alive(this); // windows can be closed meanwhile
    // The wait ends when EndLoading has taken the view out of the queue, after success or failure,
    // or when the view is gone. Running out of time is treated like an end, so that one stuck
    // model does not hold up the views behind it.
    const bool ended = AppLoop::WaitUntil([&] { return !alive || !queue.contains(this); }, LoadLimitMs);
    if (alive && !ended) {
        m_player->Close();
        EndLoading();
    }
    return alive && IsImageLoaded();
}

void Gear3D::Start()
{
    ShowLoadingIndicator();
    LoadInto(*m_player);
}

void Gear3D::LoadInto(ModelPlayer &player) const
{
    // Reads from m_file and not from the disk, so the detail window can load the model later even
    // if it came from a stream.
    player.Load(m_file, {.password = GetParam(u"FilePassword"_s),
                         .user = GetParam(u"AccessControlUser"_s),
                         .userPassword = GetParam(u"AccessControlPassword"_s)});
}

bool Gear3D::IsLoading() const
{
    return LoadQueue(m_kind).contains(this);
}

QString Gear3D::FormatErrorCode(ModelPlayer::LoadError error)
{
    return WideFormatText(TranslateText(u"!!Fehlercode %d"_s), {int(error)});
}

void Gear3D::LoadFailed(ModelPlayer::LoadError error)
{
    m_viewFlags = 1;
    ShowMessagePanel(TranslateText(u"!!Fehler beim Laden:"_s) + u' ' + DescribeLoadError(error).toHtmlEscaped());
    EndLoading();
}

void Gear3D::ShowViewerMissing()
{
    const QString link = GetViewerDownload(m_kind);
    ShowViewerMissingPanel(GetViewerKindName(m_kind), link, link);
}

// However a load has ended, the next view of the kind has its turn.
void Gear3D::EndLoading()
{
    // A view that is not queued has nothing to end, so a second call does nothing. The place is
    // read before the removal: with A loading and B and C waiting, the end of A starts B, while
    // closing B leaves A loading and C next.
    QList<Gear3D *> &queue = LoadQueue(m_kind);
    const bool wasFirst = queue.value(0) == this;
    if (!queue.removeOne(this))
        return;
    if (wasFirst && !queue.isEmpty())
        queue.first()->Start();
    HideLoadingIndicator();
    // Gives the player the options again for the new model. Old and new options are equal here, so
    // the XOR in SetViewOptions yields 0 and no zoom follows.
    SetViewOptions(m_viewOptions);
    // Also reached after a failure, so the listener has to ask whether a model is there.
    if (AsyncLoading && OnLoaded)
        OnLoaded();
}

void Gear3D::SetViewOptions(quint8 options)
{
    const bool zoomChanges = (options ^ m_viewOptions) & voZoomToMarked;
    TCVImageView::SetViewOptions(options);
    ApplyOptions(options);
    if (zoomChanges)
        SetControlMode(options & voZoomToMarked);
}

void Gear3D::SetControlMode(bool zoomToMarked)
{
    m_player->ZoomTo(zoomToMarked ? m_player->GetSelection() : QList<int>());
}

void Gear3D::SetParam(const QString &name, const QString &value)
{
    TCVImageView::SetParam(name, value);
    // Without a model the value just waits: OnLoaded applies the parameters after loading.
    if (IsImageLoaded())
        ApplyParams(*m_player);
}

void Gear3D::ApplyOptions(quint8 options)
{
    m_player->SetTransparent(options & voTransparent);
    m_player->SetShowComments(options & voComments);
    m_player->SetTools(options & voNavigationTools, options & voMeasuring);
}

// Parts with links

const std::vector<Gear3D::LinkPart> &Gear3D::GetLinkParts()
{
    // Only LoadImageFromStream resets the flag. A change of LinkSource after the first call
    // therefore shows up with the next load, not before.
    if (!std::exchange(m_linkPartsKnown, true)) {
        m_linkParts.clear();
        m_partsByKey.clear();
        CollectLinkParts(m_player->GetRoots(), GetLevelRules(), false);
    }
    return m_linkParts;
}

// A level with a single part does not count: models often lie in one part that stands for the whole.
void Gear3D::CollectLinkParts(const QList<int> &parts, const LevelRules &rules, bool counted)
{
    // Say the root A is alone and has the children B and C, and B has D and E. With one level, A
    // is skipped, B and C are added, and levels drops from 1 to 0, which ends the walk. With two
    // levels D and E follow; with rules.all A is added too.
    counted |= parts.size() > 1;
    LevelRules below = rules;
    below.levels -= counted;
    for (int part : parts) {
        if (counted || rules.all) {
            QString text = GetLinkValueOf(part);
            if (!LinkSource.KeyExpression.isEmpty())
                text = ExtractRegExprMatch(LinkSource.KeyExpression, text, LinkSource.KeyExpressionGroup, false);
            m_linkParts.push_back({part, text});
            if (const QString key = GetPartKey(part); !key.isEmpty())
                m_partsByKey.insert(key, part);
        }
        if (below.levels > 0)
            CollectLinkParts(m_player->GetChildren(part), below, counted && rules.countsSingle);
    }
}

bool Gear3D::IsLinkValueAttribute() const
{
    return !LinkSource.AttributeGroup.isEmpty() && !LinkSource.AttributeName.isEmpty();
}

QString Gear3D::GetLinkValueOf(int part) const
{
    return IsLinkValueAttribute() ? m_player->GetAttribute(part, LinkSource.AttributeGroup, LinkSource.AttributeName)
                                  : m_player->GetName(part);
}

void Gear3D::LoadHotspots(THotSpotLinksArray &links)
{
    links.Clear();
    const std::vector<LinkPart> &parts = GetLinkParts();
    for (size_t i = 0; i < parts.size(); ++i) {
        const auto &[part, text] = parts[i];
        // The position in the list of link parts, not of the row: if the second of three parts has
        // no text, the two rows carry 0 and 2.
        const QString place = QString::number(i);
        if (!text.isEmpty())
            AddHotspotRow(links, text, {},
                          MakeLinkKey(GetLinkPathOf(part), KeepsWholeValue() ? GetLinkValueOf(part) : text,
                                      IsLinkValueAttribute()),
                          u"N"_s, place, place, place, place);
    }
}

// Links

void Gear3D::ClearLinks()
{
    // These hold pointers to links of the base class, so they are dropped before it clears its
    // own.
    m_links.clear();
    m_linkOfPart.clear();
    m_current = nullptr;
    m_picking = false; // a click can open another model, whose links are marked
    TCVImageView::ClearLinks();
}

QString Gear3D::GetPartKey(int part) const
{
    // Must be built exactly as GetLinkKey builds it from a stored link. Part "Bolt" with the path
    // A, B gives "A\nB\rBolt" on both sides, provided the link kept the whole value.
    return GetLinkPathOf(part).join(u'\n') + u'\r' + GetLinkValueOf(part);
}

QString Gear3D::GetLinkKey(const TGearLink &link) const
{
    return GetLinkPath(link.ExtInfo) + u'\r' + GetLinkValue(link.ExtInfo);
}

int Gear3D::AddLink(TGearLink link)
{
    if (!IsImageLoaded())
        return 0;
    const int index = TCVImageView::AddLink(std::move(link));
    // From here on the pointer to the stored link is used, so that link must stay at its address
    // until ClearLinks.
    TGearLink &added = GetLink(index);
    for (int part : FindPartsOf(added)) {
        m_links.emplace_back(part, &added);
        // If several links name one part, the first one added answers clicks, while m_links keeps
        // them all for marking.
        if (!m_linkOfPart.contains(part))
            m_linkOfPart[part] = &added;
    }
    return index;
}

QList<int> Gear3D::FindPartsOf(const TGearLink &link)
{
    // Called for its effect: the first call after a load fills m_partsByKey.
    GetLinkParts();
    return m_partsByKey.values(GetLinkKey(link));
}

TGearLink *Gear3D::GetLinkOf(int part) const
{
    return m_linkOfPart.value(part);
}

int Gear3D::FindPartOf(const TGearLink &link) const
{
    // Compares addresses, so a copy of a link gives -1.
    const auto found =
        std::find_if(m_links.begin(), m_links.end(), [&](const auto &one) { return one.second == &link; });
    return found == m_links.end() ? -1 : found->first;
}

QList<int> Gear3D::GetPartsOfText(const QString &linkText) const
{
    QList<int> parts;
    for (const auto &[part, link] : m_links) {
        if (link->Text == linkText)
            parts << part;
    }
    return parts;
}

void Gear3D::MarkLinksInList(const QStringList &texts)
{
    if (m_picking || !IsImageLoaded())
        return;
    TCVImageView::MarkLinksInList(texts);
    QList<int> marked;
    for (const auto &[part, link] : m_links) {
        if (link->Marked && !marked.contains(part))
            marked << part;
    }
    // The user may have moved the view since.
    if (marked == m_player->GetSelection())
        return;
    m_player->Select(marked);
    if (m_viewOptions & voZoomToMarked)
        SetControlMode(true);
    UpdateDetailWindow();
}

TGearLink *Gear3D::FindLinkAbove(int &part) const
{
    // Climbs until a part has a link. If 9 lies in 5, 5 lies in 2, and only 5 has a link, then 9
    // becomes 5. If none is found, the caller's part stays unchanged.
    int above = part;
    while (above >= 0 && !m_linkOfPart.contains(above))
        above = m_player->GetParent(above);
    if (above < 0)
        return nullptr;
    part = above;
    return m_linkOfPart[above];
}

TGearLink *Gear3D::GetPickedLink(int &part) const
{
    int linked = part;
    TGearLink *link = FindLinkAbove(linked);
    // Without voNearestLinked the clicked part itself stays selected, even if the link belongs to
    // a part further up.
    if (link && m_viewOptions & voNearestLinked)
        part = linked;
    return link;
}

void Gear3D::Picked(int part)
{
    // The player shows what was picked; listeners that mark its link must not change that.
    m_picking = true;
    UnmarkAllLinks();
    int selected = part;
    m_current = GetPickedLink(selected);
    if (selected != part)
        m_player->Select({selected});
    UpdateDetailWindow();
    // m_picking stays set until this has run. The guard clears it even when the listener throws,
    // and asks alive first because the listener may have closed the view.
    const auto tell = [this, alive = QPointer(this)](TGearLink *link) {
        const auto picked = qScopeGuard([alive] {
            if (alive)
                alive->m_picking = false;
        });
        // A copy, so that the function still exists if the view goes away during the call.
        if (const auto listener = OnLinkClick)
            listener(link);
    };
    TellLater(tell, m_current);
}

// Visible and hidden parts

bool Gear3D::IsLinkVisible(const QString &linkText) const
{
    // A text without a link, or a link without a part, counts as visible. Of several parts only
    // the one from FindPartOf is asked.
    const TGearLink *link = FindLinkByText(linkText);
    const int part = link ? FindPartOf(*link) : -1;
    return part < 0 || m_player->IsVisible(part);
}

void Gear3D::SetLinkVisible(const QString &linkText, bool visible)
{
    for (const auto &[part, text] : GetLinkParts()) {
        if (text == linkText)
            m_player->SetVisible(part, visible);
    }
}

void Gear3D::SetPartsVisible(const QList<int> &parts, bool visible)
{
    for (int part : parts)
        m_player->SetVisible(part, visible);
}

bool Gear3D::HideSelectedParts()
{
    SetPartsVisible(m_player->GetSelection(), false);
    return true;
}

bool Gear3D::ShowSelectedParts()
{
    SetPartsVisible(m_player->GetSelection(), true);
    return true;
}

QImage Gear3D::RenderAsSeen() const
{
    constexpr int printedSize = 2500;
    // The longer side becomes 2500: a view of 1000 x 500 gives a picture of 2500 x 1250.
    return m_player->SaveImage(size().scaled(printedSize, printedSize, Qt::KeepAspectRatio));
}

// The detail window

bool Gear3D::IsDetailWindowShown() const
{
    return m_detailWindow && m_detailWindow->isVisible();
}

void Gear3D::ShowDetailWindow(bool show)
{
    CloseDetailWindow();
    m_detailWanted = false;
    if (!show || !IsImageLoaded())
        return;
    m_detailWindow = new ModelDetailWindow(*this, m_makePlayer());
    if (DetailWindowBounds.isValid())
        m_detailWindow->setGeometry(DetailWindowBounds);
    ApplyParams(m_detailWindow->GetPlayer());
    LoadInto(m_detailWindow->GetPlayer());
    m_detailWindow->show();
    // Has to follow show(), since UpdateDetailWindow skips a window that is not visible.
    UpdateDetailWindow();
}

// It comes and goes with the view, whose window may show other pages.
void Gear3D::hideEvent(QHideEvent *event)
{
    TCVImageView::hideEvent(event);
    // Spontaneous events come from the window system, for example when the window is minimised;
    // the detail window is then left alone.
    if (event->spontaneous() || !IsDetailWindowShown())
        return;
    m_detailWindow->hide();
    m_detailHidden = true;
}

void Gear3D::showEvent(QShowEvent *event)
{
    TCVImageView::showEvent(event);
    if (std::exchange(m_detailHidden, false) && m_detailWindow)
        m_detailWindow->show();
}

QList<int> Gear3D::GetPartsNamedLike(const QList<int> &parts) const
{
    // A set, so that parts sharing a name do not bring the same matches twice. The order of the
    // result is not fixed.
    QSet<QString> names;
    for (int part : parts)
        names << m_player->GetName(part);
    QList<int> found;
    for (const QString &name : std::as_const(names))
        found << m_player->GetPartsNamed(name);
    return found;
}

void Gear3D::CloseDetailWindow()
{
    if (m_detailWindow)
        DetailWindowBounds = m_detailWindow->geometry();
    delete m_detailWindow;
}

void Gear3D::UpdateDetailWindow()
{
    if (IsDetailWindowShown())
        m_detailWindow->ShowParts(GetDetailParts(m_player->GetSelection()));
}

#include "moc_gear3d.cpp"
