/*
 * Finds pictures by name. A registry, filled on the first lookup, maps upper-case names to files
 * in the resources, and FindPicture makes each picture from its file when it is first asked for
 * and keeps it. GetNamedPicture adds the fallback, and the loading, saving and image list
 * functions build on it. The registry is shared static state without a lock, so calls must stay on
 * one thread.
 */
#include "imaging/named_pictures.h"

#include "base/file_system.h"
#include "base/path_map.h"
#include "base/wide_text.h"
#include "imaging/palette_icon.h"

#include <QDir>
#include <QImageReader>
#include <QPainter>
#include <QResource>

// Stands outside the namespace because Q_INIT_RESOURCE declares a function, which the linker would
// otherwise look for inside that namespace.
static void InitResources()
{
    Q_INIT_RESOURCE(named_pictures);
}

namespace
{
// A name in pictures wins over the same name in files, which is how a replaced icon hides its
// file.
struct Registry {
    QHash<QString, QString> files; // by upper-case name
    QHash<QString, TPicture> pictures;
};

Registry &GetRegistry()
{
    static Registry registry;
    return registry;
}

void AddFiles(const QString &folder)
{
    for (const QFileInfo &file : QDir(folder).entryInfoList(QDir::Files))
        GetRegistry().files[UpperCaseText(file.completeBaseName())] = file.filePath();
}

void LoadNamedPicturesOnce()
{
    // A filled table is the sign that loading is done.
    if (!GetRegistry().files.isEmpty())
        return;
    InitResources();
    AddFiles(u":/pictures"_s);
    // A theme holds pictures below "/theme", in the binary form of Qt's resource compiler: only data, nothing that
    // runs.
    const QString theme = StripFileExtension(GetApplicationExeName()) + u"theme.dll"_s;
    // Runs after the built-in folder, so that theme files take over the names they share. If
    // registering fails, the built-in files stay.
    if (IsExistingFile(theme) && QResource::registerResource(PathMap::ToNative(theme)))
        AddFiles(u":/theme"_s);
    // Pixmaps must not outlive the application.
    qAddPostRoutine([] { GetRegistry() = {}; });
}

// A number at the end of a name is the height: ImgInfo_64. Others are as high as their drawing.
QSize SizeOf(const QString &name, const QString &file)
{
    // IMGINFO_64 with a drawing of 32 x 16 gives 128 x 64: the width is left unbounded, so the
    // height alone decides. Without an underscore the whole name is parsed, which gives 0 for text
    // and so the drawn size.
    const QSize drawn = QImageReader(file).size();
    const int height = name.mid(name.lastIndexOf(u'_') + 1).toInt();
    return height > 8 ? drawn.scaled(INT_MAX, height, Qt::KeepAspectRatio) : drawn;
}

// Null for an unknown name. The pointer leads into the hash and holds only until the next
// insertion, so callers copy the picture at once.
const TPicture *FindPicture(const QString &name)
{
    LoadNamedPicturesOnce();
    Registry &registry = GetRegistry();
    const QString key = UpperCaseText(name);
    if (const auto found = registry.pictures.constFind(key); found != registry.pictures.cend())
        return &*found;
    const auto file = registry.files.constFind(key);
    if (file == registry.files.cend())
        return nullptr;
    const QIcon icon = file->endsWith(".svg"_L1) ? MakePaletteIcon(*file) : QIcon(*file);
    return &*registry.pictures.insert(key, TPicture(icon, SizeOf(key, *file)));
}

// The key must be in upper case already. Loading first also registers the clean-up that releases
// the pixmap before the application ends.
void ReplacePicture(const QString &key, const TPicture &picture)
{
    LoadNamedPicturesOnce();
    if (!picture.IsEmpty())
        GetRegistry().pictures[key] = picture;
}
} // namespace

TPicture::TPicture(const QImage &image) : m_icon(QPixmap::fromImage(image)), m_size(image.size()) {}

QImage TPicture::ToImage() const
{
    // Must live until the pixmap is drawn, since the colours are chosen at that moment.
    const IconsOnPaper paper;
    return Pixmap(1).toImage();
}

TPicture GetNamedPicture(const QString &name, bool useFallback)
{
    const TPicture *picture = FindPicture(name);
    // The exception comes only when the fallback picture is missing too.
    if (!picture && useFallback) {
        picture = FindPicture(u"ImgError"_s);
        if (!picture)
            throw CVException(u"TNamedPictureList.GetPicture: "_s + name + u" can not find any Pictures"_s);
    }
    return picture ? *picture : TPicture();
}

int GetNamedPictureWidth(const QString &name)
{
    return GetNamedPicture(name).Width();
}

bool NamedPictureExists(const QString &name)
{
    return FindPicture(name) != nullptr;
}

void LoadNamedPicturePng(const QString &name, PngPicture &png)
{
    png = PngPicture(GetNamedPicture(name).ToImage());
}

void SaveNamedPictureToStream(const QString &name, QIODevice &stream)
{
    PngPicture png;
    LoadNamedPicturePng(name, png);
    png.SaveToStream(stream);
}

void SetAssemblyPicture(const TPicture &picture)
{
    ReplacePicture(u"IMGBAUGRUPPE"_s, picture);
}

void SetPartPicture(const TPicture &picture)
{
    ReplacePicture(u"IMGBAUTEIL"_s, picture);
}

int FillImageListFromNamedPictures(TPngImageList &imageList, const QStringList &names)
{
    imageList = {{1, 1}, {}};
    for (const QString &name : names) {
        const TPicture picture = GetNamedPicture(name);
        // Each side grows by itself: 16 x 32 and 24 x 16 give 24 x 32.
        imageList.size = imageList.size.expandedTo(picture.Size());
        imageList.icons.append(picture.Icon());
    }
    return int(imageList.icons.size()) - 1;
}

bool AddNamedPictureToImageList(TPngImageList &imageList, const QString &name)
{
    const TPicture picture = GetNamedPicture(name, false);
    if (!picture.IsEmpty())
        imageList.icons.append(picture.Icon());
    return !picture.IsEmpty();
}

// The list's width must be set before and be positive, as it is the step of the loop. A rest
// narrower than that is dropped: a strip of 40 at width 16 gives two icons.
void FillImageListFromStrip(TPngImageList &imageList, const QString &name)
{
    const TPicture strip = GetNamedPicture(name);
    const int width = imageList.size.width();
    imageList.icons.clear();
    for (int left = 0; left + width <= strip.Width(); left += width) {
        QIcon icon;
        for (const int pixelRatio : {1, 2, 3}) {
            QPixmap pixmap(QSize(width, strip.Height()) * pixelRatio);
            // Set before painting, so that the offset counts device-independent pixels and is the
            // same for each ratio.
            pixmap.setDevicePixelRatio(pixelRatio);
            pixmap.fill(Qt::transparent);
            QPainter(&pixmap).drawPixmap(-left, 0, strip.Pixmap(pixelRatio));
            icon.addPixmap(pixmap);
        }
        imageList.icons.append(icon);
    }
}
