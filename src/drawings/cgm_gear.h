#pragma once

#include "drawings/cgm_player.h"
#include "drawings/gear3d.h"

// CGM drawings. Links find all objects that are called as they say; their paths hold the ids of the objects.
class TCVIsoViewGear : public Gear3D
{
    Q_OBJECT

public:
    explicit TCVIsoViewGear(QWidget *parent = nullptr);

    quint16 GetViewFlags() const override;
    int GetZoom() const override { return GetCgmPlayer().GetZoom(); }
    void SetZoom(int percent) override { GetCgmPlayer().SetZoom(percent); }
    void SetControlMode(bool) override {}
    // What the drawing itself hides stays hidden.
    void ShowAllParts() override { GetPlayer().ShowAll(false); }
    void CenterOnLink(const TGearLink &link) override;
    // As it is seen.
    QImage RenderToGraphic(const QSize &size) override;
    QSize GetFittingSize(const QSize &size) const { return GetCgmPlayer().GetFittingSize(size); }

protected:
    void ShowViewerMissing() override;
    void ApplyOptions(quint8) override {}
    QString GetLinkValueOf(int part) const override;
    QStringList GetLinkPathOf(int part) const override;
    QString GetPartKey(int part) const override { return GetLinkValueOf(part); }
    QString GetLinkKey(const TGearLink &link) const override { return GetLinkValue(link.ExtInfo); }

private:
    CgmPlayer &GetCgmPlayer() const { return static_cast<CgmPlayer &>(GetPlayer()); }
    CgmMark GetMark(int part) const;
};

// The whole drawing for printing, as large as fits into the size. Null when it cannot be shown.
QImage RenderCgmFile(const QString &fileName, const QSize &size);
QSize MeasureCgmFile(const QString &fileName, const QSize &size); // of that picture
