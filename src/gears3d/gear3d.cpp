/*
 * Shows 3D models through a ModelPlayer and ties their parts to links. Views of one kind take
 * turns: LoadImageFromStream puts a view into the queue, the first one starts, and EndLoading
 * takes it out and starts the next, whether the load succeeded, failed, ran out of time or was
 * replaced. Once a model is loaded, LoadHotspots lists the parts that can carry links and AddLink
 * ties links to parts by path and value. From then on m_links translates picks into links and
 * marked links into selected parts.
 */
#include "gears3d/gear3d.h"

#include "ui/guarded.h"

#include "base/app_loop.h"
#include "base/file_system.h"
#include "base/translation.h"
#include "db/text_patterns.h"

namespace
{
constexpr int LoadLimitMs = 60'000;

// The views that wait or load, by their kind; the first one loads.
QList<Gear3D *> &LoadQueue(ViewerKind kind)
{
    // The kind is the index, so its number must stay below the size of this array.
    static std::array<QList<Gear3D *>, 5> queues;
    return queues[size_t(kind)];
}
} // namespace

Gear3D::Gear3D(ViewerKind kind, QWidget *parent) : TCVImageView(parent), m_kind(kind), m_player(new ModelPlayer)
{
    m_viewFlags = vf3D;
    SetViewControl(m_player);
    m_player->OnLoaded = [this] { EndLoading(); };
    m_player->OnLoadFailed = [this](ModelPlayer::LoadError error) {
        ShowMessagePanel(TranslateText(u"!!Fehler beim Laden:"_s) + u' ' +
                         WideFormatText(TranslateText(u"!!Fehlercode %d"_s), {int(error)}));
        EndLoading();
    };
    m_player->OnPicked = [this](int part) { Picked(part); };
    m_player->OnHovered = [this](int part) { m_current = FindLinkAbove(part); };
}

Gear3D::~Gear3D()
{
    m_player->Close();
    // The queue holds plain pointers; a view left in it would be started by another one after its
    // end.
    EndLoading();
}

// Loading

void Gear3D::LoadFromFile(const QString &fileName)
{
    QByteArray content;
    if (IsExistingFile(fileName))
        ReadFileToString(fileName, content);
    // For a missing file the stream is empty, which still closes the old model and clears its
    // links.
    QBuffer stream(&content);
    stream.open(QIODevice::ReadOnly);
    LoadImageFromStream(stream);
    m_fileName = content.isEmpty() ? QString() : fileName;
}

bool Gear3D::LoadImageFromStream(QIODevice &stream, const QString &ext)
{
    m_player->Close();
    // Takes the view out of the queue if an earlier load has not ended, so that it is never in
    // there twice.
    EndLoading();
    ClearLinks();
    HideMessagePanel();
    // Part numbers belong to the model just closed, so GetLinkParts has to collect them again.
    m_linkPartsKnown = false;
    m_file = stream.readAll();
    m_fileName = m_file.isEmpty() ? QString() : u"FileStream."_s + ext;
    if (m_file.isEmpty())
        return false;
    if (GetInstalledViewer(m_kind).isEmpty()) {
        ShowViewerMissingPanel(GetViewerKindName(m_kind), {}, {});
        return false;
    }
    QList<Gear3D *> &queue = LoadQueue(m_kind);
    queue << this;
    // Behind others it only waits; EndLoading of the view ahead starts it.
    if (queue.first() == this)
        Start();
    if (AsyncLoading)
        return true;
    const QPointer<Gear3D> alive(this); // windows can be closed meanwhile
    // The limit runs from joining the queue, so the time that views ahead need counts against this
    // one.
    const bool ended = AppLoop::WaitUntil([&] { return !alive || !queue.contains(this); }, LoadLimitMs);
    if (alive && !ended) {
        m_player->Close();
        EndLoading();
    }
    return alive && IsImageLoaded();
}

void Gear3D::Start()
{
    m_player->Load(std::exchange(m_file, {}), GetParam(u"FilePassword"_s));
}

// However a load has ended, the next view of the kind has its turn.
void Gear3D::EndLoading()
{
    QList<Gear3D *> &queue = LoadQueue(m_kind);
    // Asked before the removal: a view that leaves from further back must not start the first one
    // a second time. An empty queue gives null here.
    const bool wasFirst = queue.value(0) == this;
    // A view outside the queue has ended already, so a repeated call neither starts another one
    // nor reports again.
    if (!queue.removeOne(this))
        return;
    if (wasFirst && !queue.isEmpty())
        queue.first()->Start();
    // Only the loaded model tells whether there are animations; the other flags stay as they are.
    m_viewFlags = quint16(m_player->GetAnimations().isEmpty() ? m_viewFlags & ~vfAnimation : m_viewFlags | vfAnimation);
    SetViewOptions(m_viewOptions);
    // Who waits in LoadImageFromStream gets the result from there instead.
    if (AsyncLoading && OnLoaded)
        OnLoaded();
}

void Gear3D::SetViewOptions(quint8 options)
{
    m_viewOptions = options;
    m_player->SetTransparent(options & voTransparent);
    m_player->SetShowComments(options & voComments);
    if (!(options & voMeasuring))
        m_player->SetMeasuring(false);
}

// Parts with links

const QList<int> &Gear3D::GetLinkParts()
{
    // The exchange sets the flag and returns its old value, so the tree is walked once for each
    // model. A later change of Level or AllLevels has no effect until the next load.
    if (!std::exchange(m_linkPartsKnown, true)) {
        m_linkParts.clear();
        CollectLinkParts(m_player->GetRoots(), qMax(1, LinkSource.Level), false);
    }
    return m_linkParts;
}

// A level with a single part does not count: models often lie in one part that stands for the whole.
void Gear3D::CollectLinkParts(const QList<int> &parts, int levels, bool counted)
{
    // With Level 1 and a single root that has three children, the root level does not count and
    // levels stays 1, so the walk goes down. The three children count, levels falls to 0, they are
    // added and nothing below them is visited. AllLevels would add the root too.
    counted |= parts.size() > 1;
    levels -= counted;
    for (int part : parts) {
        if (counted || LinkSource.AllLevels)
            m_linkParts << part;
        if (levels > 0)
            CollectLinkParts(m_player->GetChildren(part), levels, false);
    }
}

QString Gear3D::GetLinkValueOf(int part) const
{
    // An attribute needs both its group and its name; if one is missing, the part's name is taken.
    const bool fromAttribute = !LinkSource.AttributeGroup.isEmpty() && !LinkSource.AttributeName.isEmpty();
    return fromAttribute ? m_player->GetAttribute(part, LinkSource.AttributeGroup, LinkSource.AttributeName)
                         : GetLinkName(part);
}

QString Gear3D::GetLinkTextOf(int part) const
{
    const QString value = GetLinkValueOf(part);
    if (LinkSource.KeyExpression.isEmpty())
        return value;
    return ExtractRegExprMatch(LinkSource.KeyExpression, value, LinkSource.KeyExpressionGroup, false);
}

void Gear3D::LoadHotspots(THotSpotLinksArray &links)
{
    links.Clear();
    const bool fromAttribute = !LinkSource.AttributeGroup.isEmpty() && !LinkSource.AttributeName.isEmpty();
    for (qsizetype i = 0; i < GetLinkParts().size(); ++i) {
        const int part = GetLinkParts()[i];
        // The index in GetLinkParts, also counted for parts without a text: if the second of three
        // has none, the rows get 0 and 2.
        const QString place = QString::number(i);
        if (const QString text = GetLinkTextOf(part); !text.isEmpty())
            AddHotspotRow(links, text, {}, MakeLinkKey(m_player->GetPath(part), GetLinkValueOf(part), fromAttribute),
                          u"N"_s, place, place, place, place);
    }
}

// Links

void Gear3D::ClearLinks()
{
    // These pointers lead to links of the base class, so they go before the base clears its own.
    m_links.clear();
    m_current = nullptr;
    TCVImageView::ClearLinks();
}

bool Gear3D::BelongsTo(int part, const TGearLink &link) const
{
    // LoadHotspots puts the same path and value into the key. The value is the one before
    // KeyExpression, so parts whose extracted texts are equal can still be told apart. Several
    // parts can fit one link.
    return GetLinkPath(link.ExtInfo) == m_player->GetPath(part).join(u'\n') &&
           GetLinkValue(link.ExtInfo) == GetLinkValueOf(part);
}

int Gear3D::AddLink(TGearLink link)
{
    if (!IsImageLoaded())
        return 0;
    const int index = TCVImageView::AddLink(std::move(link));
    for (int part : GetLinkParts()) {
        // A part keeps the first link that fits; later ones do not replace it.
        if (!m_links.contains(part) && BelongsTo(part, GetLink(index)))
            m_links[part] = &GetLink(index);
    }
    return index;
}

QList<int> Gear3D::GetPartsOf(const QString &linkText) const
{
    QList<int> parts;
    for (auto link = m_links.cbegin(); link != m_links.cend(); ++link) {
        if (link.value()->Text == linkText)
            parts << link.key();
    }
    return parts;
}

void Gear3D::MarkLinksInList(const QStringList &texts)
{
    if (m_picking)
        return;
    TCVImageView::MarkLinksInList(texts);
    QList<int> marked;
    for (auto link = m_links.cbegin(); link != m_links.cend(); ++link) {
        if (link.value()->Marked)
            marked << link.key();
    }
    m_player->Select(marked);
    if (m_viewOptions & voZoomToMarked)
        m_player->ZoomTo(marked);
}

TGearLink *Gear3D::FindLinkAbove(int part) const
{
    // Climbs until a part has a link, so a pick on an unlinked part inside a linked assembly gives
    // the link of the assembly. A negative number, for no part, gives null.
    while (part >= 0 && !m_links.contains(part))
        part = m_player->GetParent(part);
    return part < 0 ? nullptr : m_links[part];
}

void Gear3D::Picked(int part)
{
    // The player shows what was picked; listeners that mark its link must not change that.
    const QScopedValueRollback picking(m_picking, true);
    m_current = FindLinkAbove(part);
    // Also called when no link was found, with null.
    if (OnLinkClick)
        OnLinkClick(m_current);
}

bool Gear3D::IsLinkVisible(const QString &linkText) const
{
    const QList<int> parts = GetPartsOf(linkText);
    // A text without parts counts as visible; of several parts, one visible is enough.
    return parts.isEmpty() ||
           std::any_of(parts.begin(), parts.end(), [&](int part) { return m_player->IsVisible(part); });
}

void Gear3D::SetLinkVisible(const QString &linkText, bool visible)
{
    for (int part : GetPartsOf(linkText))
        m_player->SetVisible(part, visible);
}

bool Gear3D::ShowSelection(bool visible)
{
    for (int part : m_player->GetSelection())
        m_player->SetVisible(part, visible);
    return true;
}

// XVL

QString TCVXvlGearNew::GetLinkName(int part) const
{
    const QString name = Gear3D::GetLinkName(part);
    const qsizetype mark = name.indexOf(u'%');
    // Cuts off the character before the "%" as well: in "Bolt %3" the mark is at 5 and "Bolt"
    // remains. Below 2 there is no mark, or nothing would be left, so the name stays whole.
    return mark < 2 ? name : name.left(mark - 1);
}

#include "moc_gear3d.cpp"
