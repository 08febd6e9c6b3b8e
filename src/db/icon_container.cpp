/*
 * Finds icons by name, trying an image file first and a named picture second, and installs the
 * icons that the catalogue sets for assemblies, parts and the application. The picture list keeps
 * names and pictures in two parallel lists, so both must change together; their common index is
 * what Add returns.
 */
#include "db/icon_container.h"

#include "base/file_system.h"
#include "base/path_map.h"
#include "config/config_facade.h"
#include "imaging/picture_convert.h"

#include <QGuiApplication>

int TIconContainerPictureList::Add(const QString &name, const TPicture &picture)
{
    if (const int index = IndexOf(name); index >= 0)
        return index;
    TPicture added = picture;
    // A picture from the caller wins. If the name is that of an existing file that cannot be read,
    // named pictures are not tried and the result is -1.
    if (added.IsEmpty() && IsExistingFile(name)) {
        PngPicture png;
        if (LoadPictureFileAsPng(name, png))
            added = TPicture(png);
    } else if (added.IsEmpty()) {
        added = GetNamedPicture(name, false);
    }
    if (added.IsEmpty())
        return -1;
    m_names.append(name);
    m_pictures.append(added);
    m_maxWidth = std::max(m_maxWidth, added.Width());
    return int(m_names.size()) - 1;
}

int TIconContainerPictureList::AddAll(const QStringList &names)
{
    // Stays -1 for an empty list; a last name without a picture also gives -1, even when earlier
    // ones were added.
    int index = -1;
    for (const QString &name : names)
        index = Add(name);
    return index;
}

void TIconContainerPictureList::AssignPicture(const QString &name, TPicture &picture)
{
    if (const int index = Add(name); index >= 0)
        picture = m_pictures[index];
}

void TIconContainerPictureList::DropFileIcons()
{
    // Goes backwards so that a removal does not shift entries still to be visited. Indexes handed
    // out earlier may change.
    for (qsizetype i = m_names.size() - 1; i >= 0; --i) {
        if (IsExistingFile(m_names[i])) {
            m_names.removeAt(i);
            m_pictures.removeAt(i);
        }
    }
}

TPicture LoadIconFile(const QString &fileName, bool transparent)
{
    if (IsPngFile(fileName)) {
        PngPicture png;
        LoadPictureFileAsPng(fileName, png);
        return TPicture(png);
    }
    BitmapPicture bitmap;
    if (!LoadFileIntoBitmap(fileName, bitmap))
        return {};
    // A transparent colour that came with the file is kept if wanted; MakeTransparent has to
    // supply one only where it is missing.
    if (!transparent)
        bitmap.TransparentColor.reset();
    else if (!bitmap.TransparentColor)
        bitmap.MakeTransparent();
    return TPicture(bitmap);
}

// Empty when the catalogue has none of its own.
static TPicture ReadDefaultIcon(TVakConfig &config, const QString &key)
{
    const bool standard = config.ReadBoolAttribute(key, u"IsStandard"_s, true);
    const QString name = standard ? config.ReadString(key) : config.ReadFileName(key);
    if (name.isEmpty())
        return {};
    if (!IsExistingFile(name))
        return GetNamedPicture(name, false);
    return LoadIconFile(name, config.ReadBoolAttribute(key, u"IsTransparent"_s, true));
}

void InstallDefaultIcons(TVakConfig &config)
{
    // Set first so that icons of a former catalogue do not remain where the new one has none.
    SetAssemblyPicture(GetNamedPicture(u"ImgBaugruppeDefault"_s));
    SetPartPicture(GetNamedPicture(u"ImgBauteilDefault"_s));
    // A picture that cannot be read changes nothing.
    SetAssemblyPicture(ReadDefaultIcon(config, u"PELMAR\\DefaultIcons\\Baugruppe"_s));
    SetPartPicture(ReadDefaultIcon(config, u"PELMAR\\DefaultIcons\\Bauteil"_s));
}

bool SetApplicationIconFromConfig(TVakConfig &config)
{
    const QString file = config.ReadFileName(u"VIEWER\\Icon"_s, GetApplicationDir() + u"\\Corvane.ico"_s);
    // An icon file has a picture for every size; windows without an icon of their own follow the application.
    const QIcon icon(PathMap::ToNative(file));
    // An icon whose file could not be read has no sizes; the window icon then stays as it was.
    if (!IsExistingFile(file) || icon.availableSizes().isEmpty())
        return false;
    QGuiApplication::setWindowIcon(icon);
    return true;
}
