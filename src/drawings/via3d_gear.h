#pragma once

#include "drawings/gear3d.h"

// 3DVIA drawings. Their parts are known by ids; links name one, or the ids from the top down to it, joined with dots.
class TCV3DViaGear : public Gear3D
{
    Q_OBJECT

public:
    explicit TCV3DViaGear(QWidget *parent = nullptr);

    bool LoadImageFromStream(QIODevice &stream, const QString &ext = u"SMG"_s) override;
    TGearLink *GetLinkAtCursor() const override;
    // Whether anything of its parts is seen.
    bool IsLinkVisible(const QString &linkText) const override;
    void SetLinkVisible(const QString &linkText, bool visible) override;
    // What the drawing itself hides stays hidden.
    void ShowAllParts() override { GetPlayer().ShowAll(false); }

protected:
    void ShowViewerMissing() override;
    QString DescribeLoadError(ModelPlayer::LoadError error) const override { return FormatErrorCode(error); }
    void ApplyOptions(quint8 options) override;
    QString GetLinkValueOf(int part) const override;
    QStringList GetLinkPathOf(int part) const override { return {GetPlayer().GetId(part)}; }
    bool KeepsWholeValue() const override { return false; }
    QString GetPartKey(int part) const override { return GetPlayer().GetId(part); }
    QString GetLinkKey(const TGearLink &link) const override { return GetLinkPath(link.ExtInfo); }
    QList<int> FindPartsOf(const TGearLink &link) override;
    LevelRules GetLevelRules() const override;
    // A click on any part selects the whole that has the link.
    TGearLink *GetPickedLink(int &part) const override { return FindLinkAbove(part); }

private:
    QString GetIdPath(int part) const;
    bool IsAnythingVisible(int part) const;
};
