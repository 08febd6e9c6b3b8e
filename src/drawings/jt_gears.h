#pragma once

#include "drawings/gear3d.h"
#include "drawings/gear_factory.h"

// JT drawings, in the viewer of today. Links find their parts by the path alone.
class TCVNewJTGear : public Gear3D
{
    Q_OBJECT

public:
    explicit TCVNewJTGear(QWidget *parent = nullptr) : TCVNewJTGear(0x569F, MakeView<TCVNewJTGear>, parent) {}

    bool LoadImageFromStream(QIODevice &stream, const QString &ext = {}) override;

protected:
    TCVNewJTGear(quint16 viewFlags, TGearClass gearClass, QWidget *parent)
        : Gear3D(vkJt, viewFlags, parent), m_class(gearClass)
    {
    }

    void ShowViewerMissing() override;
    void ApplyParams(ModelPlayer &player) override;
    QString GetLinkValueOf(int part) const override;
    bool IsLinkValueAttribute() const override { return !LinkSource.AttributeName.isEmpty(); }
    QString GetPartKey(int part) const override { return GetLinkPathOf(part).join(u'\n'); }
    QString GetLinkKey(const TGearLink &link) const override { return GetLinkPath(link.ExtInfo); }
    // Those that are called the same too.
    QList<int> GetDetailParts(const QList<int> &parts) const override { return GetPartsNamedLike(parts); }

private:
    const TGearClass m_class;
};

// The same in the older viewer, which cannot show parts as transparent, zoom to them or change its colours. Its
// pictures have the size of the view.
class TCVJTGear : public TCVNewJTGear
{
    Q_OBJECT

public:
    explicit TCVJTGear(QWidget *parent = nullptr) : TCVNewJTGear(0x5693, MakeView<TCVJTGear>, parent) {}

    void SetControlMode(bool) override {}
    QImage RenderToGraphic(const QSize &size) override;

protected:
    void ApplyOptions(quint8 options) override;
    void ApplyParams(ModelPlayer &) override {}
};

// Stands for a drawing that needs the other one of these viewers.
class TCVImageViewerBlock : public TCVImageView
{
    Q_OBJECT

public:
    explicit TCVImageViewerBlock(QWidget *parent = nullptr);

    void LoadFromFile(const QString &) override {}
    bool LoadImageFromStream(QIODevice &, const QString & = {}) override { return false; }
    QString GetFileName() const override { return {}; }
    bool IsImageLoaded() const override { return false; }
    void LoadHotspots(THotSpotLinksArray &) override {}
    TGearLink *GetLinkAtCursor() const override { return nullptr; }
};

// The view for the configured version of the viewer. A process holds only one of them: once a drawing was loaded in
// one, the other one needs a new start of the program.
TGearClass SelectJTGearClass();
