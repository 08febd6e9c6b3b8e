#pragma once

#include "drawings/gear3d.h"
#include "drawings/gear_factory.h"

// XVL drawings, as far as both of their viewers agree. The names of parts can go on behind "%" with a text that does
// not belong to them.
class TCVXvlGearBase : public Gear3D
{
    Q_OBJECT

public:
    bool LoadImageFromStream(QIODevice &stream, const QString &ext = u"XV3"_s) override;

    void ControlAnimation(AnimationCommand command) override;
    bool GetAnimationNames(QStringList &names) override;
    // Of all animations of the model, also those that GetAnimationNames leaves out. It plays with the next command.
    void PlayAnimation(int index) override;

protected:
    explicit TCVXvlGearBase(QWidget *parent) : Gear3D(vkXvl, 0x5F9F, parent) {}

    void ModelLoaded() override;
    void ApplyParams(ModelPlayer &player) override;
    virtual bool CanShadeBackground() const { return true; }
    QString GetLinkValueOf(int part) const override;
    // Parts without a name belong to the next one above that has one.
    TGearLink *GetPickedLink(int &part) const override;

private:
    QString m_animation;
    bool m_animationAtStart = true;
};

// In the older viewer. Links find their parts by path and value.
class TCVXVLGearIE : public TCVXvlGearBase
{
    Q_OBJECT

public:
    explicit TCVXVLGearIE(QWidget *parent = nullptr) : TCVXvlGearBase(parent) {}

protected:
    void ShowViewerMissing() override;
    QString DescribeLoadError(ModelPlayer::LoadError error) const override { return FormatErrorCode(error); }
    bool CanShadeBackground() const override;
    LevelRules GetLevelRules() const override;
    // A click shows the part itself, a mark all parts that are called the same.
    QList<int> GetDetailParts(const QList<int> &parts) const override;
};

// In the viewer of today. Links find the part that is called like the end of their path, wherever it is.
class TCVXvlGearNew : public TCVXvlGearBase
{
    Q_OBJECT

public:
    explicit TCVXvlGearNew(QWidget *parent = nullptr) : TCVXvlGearBase(parent) {}

    // Only newer versions tell where the mouse is.
    TGearLink *GetLinkAtCursor() const override;
    bool IsLinkVisible(const QString &linkText) const override;
    void SetLinkVisible(const QString &linkText, bool visible) override;
    // What the drawing itself hides stays hidden.
    void ShowAllParts() override { GetPlayer().ShowAll(false); }

protected:
    bool IsViewerInstalled() const override;
    void ShowViewerMissing() override;
    LevelRules GetLevelRules() const override;
    QList<int> FindPartsOf(const TGearLink &link) override;
    // Parts below one with a link stand for it only with voNearestLinked.
    TGearLink *GetPickedLink(int &part) const override;
    QList<int> GetDetailParts(const QList<int> &parts) const override { return GetPartsNamedLike(parts); }
    void DblClick() override;
};

// The view for the configured version of the viewer.
TGearClass SelectXvlGearClass();
