/*
 * Draws a picture in the zooming view it inherits and keeps that view in step with it. Each way of
 * loading replaces m_picture and m_fileName and then calls PictureChanged, which gives the view
 * its size and shows or hides the error.
 */
#include "drawings/raster_view.h"

#include "base/file_system.h"

TCVGearDll::TCVGearDll(QWidget *parent) : TCVImageViewMouseWheel(parent)
{
    m_viewFlags = vfZoom | vfDraggable | 0x1000;
    GetBox().OnRender = [this](const QRect &part, const QSize &size) { return m_picture.Scaled(part, size); };
}

void TCVGearDll::LoadFromFile(const QString &fileName)
{
    // Emptied first, so that a name without a file leaves neither the old picture nor its name.
    m_picture = {};
    m_fileName.clear();
    if (IsExistingFile(fileName) && m_picture.LoadFromFile(fileName))
        m_fileName = fileName;
    PictureChanged();
}

bool TCVGearDll::LoadImageFromStream(QIODevice &stream, const QString &)
{
    m_fileName =
        m_picture.LoadImageFromStream(stream) ? "FileStream" + FileTypeExtension(m_picture.GetFileType()) : QString();
    PictureChanged();
    return m_picture.HasImage();
}

void TCVGearDll::PictureChanged()
{
    SetDrawingSize(m_picture.Image().size());
    if (const QString error = m_picture.GetLastErrorText(); error.isEmpty())
        HideMessagePanel();
    else
        ShowMessagePanel(error.toHtmlEscaped());
}

void TCVGearDll::LoadHotspots(THotSpotLinksArray &links)
{
    ReadHotspotsBeside(m_fileName, links);
}

QImage TCVGearDll::RenderToGraphic(const QSize &size)
{
    if (!m_picture.HasImage())
        return {};
    const QSize whole = m_picture.Image().size();
    // Fits the whole picture into size: one of 4000 by 1000 asked for at 200 by 200 becomes 200 by
    // 50. A very thin one still keeps one pixel.
    return m_picture.Scaled(QRect({0, 0}, whole), whole.scaled(size, Qt::KeepAspectRatio).expandedTo({1, 1}));
}

void TCVGearDll::SaveImageToFile(const QString &fileName, int maxSize)
{
    if (m_picture.HasImage())
        m_picture.SaveImageToFile(fileName, maxSize);
}

void TCVGearDll::CopyToClipboard()
{
    if (m_picture.HasImage())
        QGuiApplication::clipboard()->setImage(m_picture.Image());
}

#include "moc_raster_view.cpp"
