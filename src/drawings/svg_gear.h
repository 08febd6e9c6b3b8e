#pragma once

#include "drawings/flat_view.h"
#include "drawings/svg_scene.h"

// Shows SVG drawings. A link belongs to the first text that reads like it and has no link yet. Links have thousandths
// of the drawing's units, and stand in the coordinates of their text, before the transformations around it.
class TCVSvgGear : public TCVImageViewMouseWheel
{
    Q_OBJECT

public:
    explicit TCVSvgGear(QWidget *parent = nullptr);

    // Also from the web, by an address.
    void LoadFromFile(const QString &fileName) override;
    bool LoadImageFromStream(QIODevice &stream, const QString &ext = {}) override;
    QString GetFileName() const override { return m_fileName; }
    bool IsImageLoaded() const override { return m_scene != nullptr; }
    int GetImageWidth() const override;
    int GetImageHeight() const override;
    int GetMaxZoom() const override { return 4000; }
    // Those of the texts that are seen.
    void LoadHotspots(THotSpotLinksArray &links) override;

    void ClearLinks() override;
    int AddLink(TGearLink link) override;
    QRect GetSeenPlace(const TGearLink &link) const override;
    QRect GetPlaceFor(const TGearLink &link, const QRect &seen) const override;

    QImage RenderToGraphic(const QSize &size) override;

protected:
    QPoint GetOrigin() const override;
    // Places are as narrow as their texts.
    QSize GetMarkMargin(const QSize &place, bool isRound) const override;

private:
    void Load(const QString &fileName, const std::function<QByteArray()> &read);
    void ReadTexts();

    std::unique_ptr<SvgScene> m_scene;
    QString m_fileName;
    QHash<QString, QList<int>> m_unlinkedTexts; // the elements with a text, in their order
    bool m_textsRead = false;
    QHash<const TGearLink *, QTransform> m_transforms; // from their texts to the drawing
};
