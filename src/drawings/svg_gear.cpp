/*
 * Shows an SvgScene in an integer view by counting in thousandths of the drawing's units. Load is
 * the one way in: it drops the old scene with its links, reads and parses the new one, and sets
 * name and size from what came of it. Links are added afterwards; each takes the transformation of
 * a text that reads like it, if one is left, and its place is mapped through that.
 */
#include "drawings/svg_gear.h"

#include "drawings/svg_hotspots.h"
#include "drawings/svg_render.h"

#include "base/file_system.h"
#include "base/file_transfer.h"
#include "base/translation.h"
#include "base/user_interaction.h"

namespace
{
constexpr int UnitsOfLinks = 1000;         // in one of the drawing
constexpr qsizetype SlowDrawing = 200'000; // bytes; people see that it is being loaded
constexpr qint64 MaxDownload = 100'000'000;

QRect MapPlace(const QTransform &transform, const QRect &place)
{
    // A turned rectangle comes back as the upright one around it.
    const QRectF units(QPointF(place.topLeft()) / UnitsOfLinks, QPointF(place.bottomRight()) / UnitsOfLinks);
    const QRectF mapped = transform.mapRect(units);
    return {(mapped.topLeft() * UnitsOfLinks).toPoint(), (mapped.bottomRight() * UnitsOfLinks).toPoint()};
}

std::unique_ptr<SvgScene> MakeScene(const QByteArray &file)
{
    auto scene = std::make_unique<SvgScene>(file);
    const QRectF &box = scene->GetViewBox();
    for (double coordinate : {box.left(), box.top(), box.right(), box.bottom(), box.width(), box.height()}) {
        // In thousandths a coordinate must fit into an int, so the limit is 2147483 units. Width
        // and height are tested too: edges at -2000000 and 2000000 pass, but the 4000000 between
        // them do not.
        if (qAbs(coordinate) > INT_MAX / UnitsOfLinks)
            throw UndrawableSvg();
    }
    return scene;
}
} // namespace

TCVSvgGear::TCVSvgGear(QWidget *parent) : TCVImageViewMouseWheel(parent)
{
    m_viewFlags = vfZoom;
    GetBox().OnRender = [this](const QRect &part, const QSize &size) {
        const QRectF units(QPointF(part.topLeft()) / UnitsOfLinks, QSizeF(part.size()) / UnitsOfLinks);
        // The view counts from the drawing's corner: with a view box from -50 on, a part at 10000
        // is rendered from -40.
        return m_scene->Render(units.translated(m_scene->GetViewBox().topLeft()), size);
    };
}

void TCVSvgGear::LoadFromFile(const QString &fileName)
{
    Load(fileName, [&] {
        // A name that is neither an address nor an existing file leaves the buffer empty; Load
        // then shows neither a drawing nor a message.
        QBuffer file;
        file.open(QIODevice::ReadWrite);
        FileTransfer transfer;
        transfer.MaxSize = MaxDownload;
        if (IsHttpUrl(fileName))
            transfer.Get(fileName, file);
        else if (IsExistingFile(fileName))
            ReadFileToString(fileName, file.buffer());
        return file.data();
    });
}

bool TCVSvgGear::LoadImageFromStream(QIODevice &stream, const QString &)
{
    Load(u"FileStream.svg"_s, [&] { return stream.readAll(); });
    return m_scene != nullptr;
}

void TCVSvgGear::Load(const QString &fileName, const std::function<QByteArray()> &read)
{
    // Goes with the scene, since the unlinked texts are element numbers of the old one.
    ClearLinks();
    m_scene.reset();
    HideMessagePanel();
    const WaitCursor waiting;
    try {
        const QByteArray file = read();
        if (file.size() > SlowDrawing)
            ShowLoadingIndicator();
        if (!file.isEmpty())
            m_scene = MakeScene(file);
    } catch (const std::exception &e) {
        ShowMessagePanel(TranslateText(u"!!Fehler beim Laden:"_s).toHtmlEscaped() + u' ' +
                         GetExceptionTextW(e).toHtmlEscaped());
    }
    HideLoadingIndicator();
    m_fileName = m_scene ? fileName : QString();
    SetDrawingSize(m_scene ? (m_scene->GetViewBox().size() * UnitsOfLinks).toSize() : QSize());
}

int TCVSvgGear::GetImageWidth() const
{
    return m_scene ? qRound(m_scene->GetViewBox().width()) : 0;
}

int TCVSvgGear::GetImageHeight() const
{
    return m_scene ? qRound(m_scene->GetViewBox().height()) : 0;
}

QPoint TCVSvgGear::GetOrigin() const
{
    return m_scene ? (m_scene->GetViewBox().topLeft() * UnitsOfLinks).toPoint() : QPoint();
}

QImage TCVSvgGear::RenderToGraphic(const QSize &size)
{
    return m_scene ? RenderWholeDrawing(*m_scene, size) : QImage();
}

// Links

QSize TCVSvgGear::GetMarkMargin(const QSize &place, bool isRound) const
{
    const int narrow = qMin(place.width(), place.height());
    return isRound ? place * 0.3 : QSize(narrow, narrow) / 5;
}

QRect TCVSvgGear::GetSeenPlace(const TGearLink &link) const
{
    // A link without a text of its own has no entry, and the identity that value() returns leaves
    // its place alone.
    return MapPlace(m_transforms.value(&link), link.Place);
}

QRect TCVSvgGear::GetPlaceFor(const TGearLink &link, const QRect &seen) const
{
    return MapPlace(m_transforms.value(&link).inverted(), seen);
}

void TCVSvgGear::ClearLinks()
{
    // The keys are addresses of the links that the base class is about to drop.
    m_transforms.clear();
    m_unlinkedTexts.clear();
    m_textsRead = false;
    TCVImageViewMouseWheel::ClearLinks();
}

void TCVSvgGear::ReadTexts()
{
    const QList<int> elements = FindLinkTexts(*m_scene);
    const std::vector<SvgScene::Text> texts = m_scene->ReadTexts(elements);
    for (size_t i = 0; i < texts.size(); ++i)
        m_unlinkedTexts[TrimText(texts[i].text)] << elements[qsizetype(i)];
    m_textsRead = true;
}

int TCVSvgGear::AddLink(TGearLink link)
{
    if (!m_scene)
        return 0;
    if (!m_textsRead)
        ReadTexts();
    const int index = TCVImageViewMouseWheel::AddLink(std::move(link));
    const TGearLink &added = GetLink(index);
    // Taking the element out leaves the next one to the next link of the same text: with two texts
    // "12", the second link gets the second.
    if (const auto texts = m_unlinkedTexts.find(added.Text); texts != m_unlinkedTexts.end() && !texts->isEmpty())
        m_transforms[&added] = m_scene->GetCtm(texts->takeFirst());
    return index;
}

void TCVSvgGear::LoadHotspots(THotSpotLinksArray &links)
{
    links.Clear();
    if (m_scene)
        CreateTextLinks(*m_scene, links);
}

#include "moc_svg_gear.cpp"
