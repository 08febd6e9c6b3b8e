/*
 * Reads pictures from the table ICONS, keeps them in memory as PNG files and gives them out in the
 * wanted size or as HTML. A field value is split into names, and where the picture itself matters,
 * FindPicture looks in the cache, then among the recent misses, and only then in the database.
 * Each cached element holds the stored picture and gains smaller versions as they are asked for.
 * Pointers into the cache hold only until their element is dropped, so they are used at once and
 * not kept.
 */
#include "db/picture_types.h"

#include "base/html_snippets.h"
#include "base/paths.h"
#include "base/string_lists.h"
#include "db/catalogue_db.h"
#include "imaging/picture_convert.h"

#include <QBuffer>

namespace
{
constexpr int IconSize = 16;
constexpr int KeptPictures = 20;

const QString icons = u"ICONS"_s;
const QString printVersion = u"PRINT"_s;
} // namespace

// A PNG file stays as it is, for to make one takes long when the picture is large.
static bool ReadPicture(const QByteArray &file, PngPicture &png, QByteArray &pngFile)
{
    // Decoded even when the file's own bytes are kept, because SetPicture takes the width and
    // height from png.
    if (!LoadPictureAsPng(file, png))
        return false;
    pngFile = RasterExtensionOfData(file) == "png"_L1 ? file : png.SaveToData();
    return true;
}

bool TPictureElement::SetPicture(const QByteArray &file)
{
    PngPicture png;
    QByteArray pngFile;
    if (!ReadPicture(file, png, pngFile))
        return false;
    m_versions = {{QString(), pngFile}};
    m_size = {png.Width(), png.Height()};
    // The type of the file as it came, although the version kept is a PNG.
    m_fileExtension = RasterExtensionOfData(file);
    // The print version went with the old versions, so it must be looked for again.
    printLoaded = false;
    return true;
}

bool TPictureElement::SetPrintPicture(const QByteArray &file)
{
    PngPicture png;
    QByteArray pngFile;
    if (!ReadPicture(file, png, pngFile))
        return false;
    // m_size stays that of the normal picture, so a finer print version doesn't change
    // PictureSize.
    m_versions[printVersion] = pngFile;
    return true;
}

qint64 TPictureElement::Size() const
{
    return std::accumulate(m_versions.begin(), m_versions.end(), qint64(0),
                           [](qint64 sum, const auto &version) { return sum + version.second.size(); });
}

void TPictureElement::GetPicture(TCVPng &png, const PictureRequest &request)
{
    png.Clear();
    if (!HasPicture())
        return;
    QString name;
    QSize size;
    // Print goes before icon, and icon before height. An empty name means the stored picture; it
    // remains when there is no print version or the picture is small enough already.
    if (request.print) {
        name = m_versions.contains(printVersion) ? printVersion : QString();
    } else if (request.icon) {
        // Without limitIconWidth the height alone decides: a picture of 40 x 16 is then given as
        // stored, with it the ICON version is used.
        if (limitIconWidth || m_size.height() > IconSize) {
            name = u"ICON"_s;
            size = {IconSize, IconSize};
        }
    } else if (request.height > 0 && request.height < m_size.height()) {
        name = QString::number(request.height);
        // The width keeps the proportions but never falls to 0: 200 x 100 at height 25 becomes 50
        // x 25, while 2 x 300 at height 30 gives 0.2, which rounds to 0 and is raised to 1.
        size = {std::max(1, qRound(double(m_size.width()) * request.height / m_size.height())), request.height};
    }
    if (const auto version = m_versions.find(name); version != m_versions.end()) {
        png.LoadFromData(version->second);
    } else {
        // Only a smaller version can be missing here: PRINT was checked above, and HasPicture
        // means that SetPicture has stored the one without a name.
        png.LoadFromData(m_versions.at({}));
        ResizePng(png, size.width(), size.height(), request.icon && limitIconWidth);
        // Kept for the next request of this size. It adds to Size(), which Trim looks at only when
        // another picture is loaded.
        m_versions[name] = png.SaveToData();
    }
    png.Texts = texts;
}

TPictureElement *TPictureElementCache::Find(const QString &name)
{
    const auto found = m_elements.find(name);
    if (found == m_elements.end())
        return nullptr;
    // A counter serves as the clock: each hit or addition takes the next number, so the smallest
    // lastAccess is the picture unused for longest.
    found->second.lastAccess = ++m_accesses;
    return &found->second;
}

TPictureElement &TPictureElementCache::Add(const QString &name, TPictureElement element)
{
    element.lastAccess = ++m_accesses;
    // An unordered_map doesn't move its elements when it grows, so the reference outlasts later
    // additions, until this element is erased.
    return m_elements.insert_or_assign(name, std::move(element)).first->second;
}

void TPictureElementCache::Trim()
{
    qint64 total = 0;
    for (const auto &[name, element] : m_elements)
        total += element.Size();
    // Both limits must be exceeded. Of 22 pictures that are far too large together, two go and 20
    // stay, however large they are.
    while (Count() > KeptPictures && total > MaxCachedPictureBytes) {
        const auto oldest =
            std::ranges::min_element(m_elements, {}, [](const auto &entry) { return entry.second.lastAccess; });
        // Subtracted before the erase, which makes oldest invalid.
        total -= oldest->second.Size();
        m_elements.erase(oldest);
    }
}

bool RecentMisses::Contains(const QString &name) const
{
    return m_age.isValid() && !m_age.hasExpired(1000) && m_names.contains(name);
}

void RecentMisses::Add(const QString &name)
{
    // Later names don't restart the timer, so one added after 900 ms counts for about 100 ms only.
    if (!m_age.isValid() || m_age.hasExpired(1000)) {
        m_names.clear();
        m_age.start();
    }
    m_names.insert(name);
}

void TDataTypePicture::Reload()
{
    m_cache.Clear();
    m_missing.Clear();
}

QStringList TDataTypePicture::GetPictureNames(const FieldValue &v)
{
    QStringList names = SplitTextMultiSep(v.value, {u","_s, u";"_s});
    // Empty pieces, as between the commas of "A,,B", are no names.
    names.removeAll(QString());
    const auto *config = v.ConfigOf<TPictureTypeConfig>();
    QStringList sorted;
    // The order in the field stands when SortNames returns false.
    if (names.size() > 1 && config && config->useConfiguredOrder && config->pictures.SortNames(sorted, names))
        return sorted;
    return names;
}

// Empty when there is none.
QByteArray TDataTypePicture::ReadIcon(const QString &name, const QString &field)
{
    QBuffer data;
    data.open(QIODevice::ReadWrite);
    m_dbs->ReadBlob(icons, {u"I_ICON"_s}, {name}, field, data);
    return data.data();
}

bool TDataTypePicture::LoadIconFromDb(TPictureElement &element, const QString &name)
{
    if (!element.SetPicture(ReadIcon(name, u"I_DATA"_s)))
        return false;
    TVakRecord row;
    // For older databases the row stays empty, so the hint is skipped below.
    if (m_config.GetDataBaseVersion() > 3.8)
        m_dbs->GetRecord(row, icons, {u"I_ICON"_s}, {name});
    if (const QString textNr = row.ValueOrEmpty(u"I_HINT"_s); !textNr.isEmpty()) {
        for (const QString &language : m_config.GetViewerLanguages())
            element.texts.SetText(language, m_dbs->GetFieldLanguageText(icons, u"I_HINT"_s, language, textNr, true));
    }
    return true;
}

TPictureElement *TDataTypePicture::FindPicture(const QString &name, bool print)
{
    TPictureElement *element = m_cache.Find(name);
    // An element is enough unless its print version is wanted and was not looked for yet. Without
    // a connection, or after a recent miss, what the cache has is returned as it is, perhaps null.
    if ((element && (!print || element->printLoaded)) || !m_dbs || !m_dbs->GetConnected() || name.isEmpty() ||
        m_missing.Contains(name))
        return element;
    try {
        if (!element) {
            TPictureElement loaded;
            if (!LoadIconFromDb(loaded, name)) {
                m_missing.Add(name);
                return nullptr;
            }
            // Trimmed before the addition, so no erase follows that could make element invalid.
            m_cache.Trim();
            element = &m_cache.Add(name, std::move(loaded));
        }
        if (print) {
            // Set before the read, so that a print version that is missing or fails is not asked
            // for again; GetPicture then uses the stored picture.
            element->printLoaded = true;
            if (m_config.GetDataBaseVersion() >= 4.4)
                element->SetPrintPicture(ReadIcon(name, u"I_DATAPRT"_s));
        }
    } catch (const std::exception &e) {
        qWarning("Picture %s: %s", qUtf8Printable(name), qUtf8Printable(GetExceptionTextW(e)));
        // After an error the name rests like a miss. If only the print version failed, element is
        // set already and is still returned.
        m_missing.Add(name);
    }
    return element;
}

bool TDataTypePicture::GetPicturePng(TCVPng &png, QSize &size, const QString &name, const PictureRequest &request)
{
    png.Clear();
    size = {};
    // When only the answer is wanted, the print version is not fetched.
    TPictureElement *element = FindPicture(name, request.print && !request.existsOnly);
    if (!element || request.existsOnly)
        return element;
    element->GetPicture(png, request);
    size = request.print ? element->PictureSize() : QSize(png.Width(), png.Height());
    return png.HasImage();
}

void TDataTypePicture::GetPicturePngs(TCVPngs &pngs, const FieldValue &v, const PictureRequest &request)
{
    pngs.Clear();
    TCVPng png;
    QSize size;
    for (const QString &name : GetPictureNames(v)) {
        // Names without a picture are skipped, so pngs can be shorter than the list of names.
        if (GetPicturePng(png, size, name, request))
            pngs.Add(png);
    }
}

QString TDataTypePicture::ValueToHtml(const FieldValue &v, bool enclose)
{
    QString html;
    for (const QString &name : GetPictureNames(v))
        html += ImageTag(name);
    return EncloseInHtml(html, enclose);
}

QString TDataTypePicture::ValueToImageHtml(const FieldValue &v, bool enclose, HtmlPictures &pictures)
{
    QString html;
    pictures.names = GetPictureNames(v);
    pictures.files.clear();
    for (const QString &name : pictures.names) {
        // Each name gets an entry, found or not, so files and names match by index.
        pictures.files << QString::fromLatin1(EncodeFileNameForHtml(name));
        const TPictureElement *element = FindPicture(name, false);
        QString source = element ? name + u'.' + element->FileExtension() : name;
        if (!pictures.folder.isEmpty())
            source =
                StripTrailingDelimiters(pictures.folder) + u'/' + QString::fromLatin1(EncodeFileNameForHtml(source));
        html += ImageTag(source);
    }
    return EncloseInHtml(html, enclose);
}

QString TDataTypePicture::FieldValueToPrintText(const FieldValue &v)
{
    QString text;
    for (const QString &name : GetPictureNames(v))
        text += MakeCodedValue(name);
    return text;
}
