#pragma once

#include "imaging/stored_pictures.h"

#include <QIcon>

// A picture to be shown. Its size counts device-independent pixels; drawings stay sharp at any pixel ratio.
class TPicture
{
public:
    TPicture() = default;
    TPicture(const QIcon &icon, const QSize &size) : m_icon(icon), m_size(size) {}
    explicit TPicture(const QImage &image);
    explicit TPicture(const PngPicture &png) : TPicture(png.ToImage()) {}
    explicit TPicture(const BitmapPicture &bitmap) : TPicture(bitmap.ToImage()) {}

    bool IsEmpty() const { return m_size.isEmpty(); }
    int Width() const { return m_size.width(); }
    int Height() const { return m_size.height(); }
    QSize Size() const { return m_size; }
    // For actions, buttons and lists.
    const QIcon &Icon() const { return m_icon; }
    // For labels and for drawing: pass the pixel ratio of the widget or device.
    QPixmap Pixmap(qreal pixelRatio) const { return m_icon.pixmap(m_size, pixelRatio); }
    QImage ToImage() const; // for files and paper, which are white

private:
    QIcon m_icon;
    QSize m_size;
};

// The icons of the user interface, by name in any letter case: "ImgBaugruppe", "ImgInfo_64". A name that does not exist
// gives the picture "ImgError". A theme library beside the program can replace each of them. User-interface thread
// only.

// Empty for an unknown name without fallback.
TPicture GetNamedPicture(const QString &name, bool useFallback = true);
int GetNamedPictureWidth(const QString &name);
bool NamedPictureExists(const QString &name);
inline void AssignNamedPicture(const QString &name, TPicture &picture)
{
    picture = GetNamedPicture(name);
}
void LoadNamedPicturePng(const QString &name, PngPicture &png);
void SaveNamedPictureToStream(const QString &name, QIODevice &stream);

// Replace the icons of assemblies and parts, as the catalogue's settings ask. An empty picture changes nothing.
void SetAssemblyPicture(const TPicture &picture);
void SetPartPicture(const TPicture &picture);

// Pictures of one size that lists, trees and tool bars show by index.
struct TPngImageList {
    QSize size = {16, 16};
    QList<QIcon> icons;
};

// Takes the size of the largest picture. Returns the index of the last one, -1 for no names.
int FillImageListFromNamedPictures(TPngImageList &imageList, const QStringList &names);
// False, and nothing added, for an unknown name.
bool AddNamedPictureToImageList(TPngImageList &imageList, const QString &name);
// Cuts a picture that shows several side by side into icons of the list's width.
void FillImageListFromStrip(TPngImageList &imageList, const QString &name);
