#pragma once

#include "drawings/flat_view.h"

#include "imaging/raster_image.h"

// Shows pictures: scanned drawings, photographs. What is done to pictures without showing them, RasterImage does.
class TCVGearDll : public TCVImageViewMouseWheel
{
    Q_OBJECT

public:
    explicit TCVGearDll(QWidget *parent = nullptr);

    void LoadFromFile(const QString &fileName) override;
    bool LoadImageFromStream(QIODevice &stream, const QString &ext = {}) override;
    QString GetFileName() const override { return m_fileName; }
    bool IsImageLoaded() const override { return m_picture.HasImage(); }
    int GetImageWidth() const override { return m_picture.GetImageWidth(); }
    int GetImageHeight() const override { return m_picture.GetImageHeight(); }
    int GetColorDepth() const override { return m_picture.GetColorDepth(); }
    // Those of the ".sen" file beside the picture.
    void LoadHotspots(THotSpotLinksArray &links) override;

    const RasterImage &GetPicture() const { return m_picture; }
    QImage RenderToGraphic(const QSize &size) override;
    QSize GetPictureSize() const override { return m_picture.Image().size(); }
    // For printing, see RasterImage.
    void SaveImageToFile(const QString &fileName, int maxSize) override;
    void CopyToClipboard() override;

private:
    void PictureChanged();

    RasterImage m_picture;
    QString m_fileName;
};
