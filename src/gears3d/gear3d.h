#pragma once

#include "gears3d/model_player.h"
#include "viewers/drawing_view.h"
#include "viewers/viewer_kinds.h"

// The base of the views of 3D models: loading, hotspots, links and marks, which are the same for all formats. What a
// format does in its own way it overrides.
class Gear3D : public TCVImageView
{
    Q_OBJECT

public:
    Gear3D(ViewerKind kind, QWidget *parent);
    ~Gear3D() override;

    // Models of one kind are loaded one after the other. Without AsyncLoading this waits for the end, but not for ever.
    void LoadFromFile(const QString &fileName) override;
    bool LoadImageFromStream(QIODevice &stream, const QString &ext = {}) override;
    QString GetFileName() const override { return m_fileName; }
    bool IsImageLoaded() const override { return m_player->IsLoaded(); }
    void SetViewOptions(quint8 options) override;

    void LoadHotspots(THotSpotLinksArray &links) override;
    void ClearLinks() override;
    int AddLink(TGearLink link) override;
    void MarkLinksInList(const QStringList &texts) override;
    TGearLink *GetLinkAtCursor() const override { return m_current; }
    bool IsLinkVisible(const QString &linkText) const override;
    void SetLinkVisible(const QString &linkText, bool visible) override;
    bool HideSelectedParts() override { return ShowSelection(false); }
    bool ShowSelectedParts() override { return ShowSelection(true); }
    void ShowAllParts() override { m_player->ShowAll(); }

    QImage RenderToGraphic(const QSize &size) override { return m_player->SaveImage(size); }

protected:
    ModelPlayer &GetPlayer() const { return *m_player; }
    // Those that can carry a link, see TLinkSource.
    const QList<int> &GetLinkParts();
    // What a part is called in links, before the regular expression.
    virtual QString GetLinkName(int part) const { return GetPlayer().GetName(part); }
    QString GetLinkValueOf(int part) const;
    QString GetLinkTextOf(int part) const; // after the regular expression
    virtual bool BelongsTo(int part, const TGearLink &link) const;

private:
    void Start();
    void EndLoading();
    void CollectLinkParts(const QList<int> &parts, int levels, bool counted);
    TGearLink *FindLinkAbove(int part) const;
    QList<int> GetPartsOf(const QString &linkText) const;
    bool ShowSelection(bool visible);
    void Picked(int part);

    const ViewerKind m_kind;
    ModelPlayer *const m_player;
    QString m_fileName;
    QByteArray m_file; // until its turn comes
    QList<int> m_linkParts;
    bool m_linkPartsKnown = false;
    QHash<int, TGearLink *> m_links; // by part
    TGearLink *m_current = nullptr;
    bool m_picking = false;
};

// XVL drawings. Their names can go on behind "%" with a number that does not belong to them.
class TCVXvlGearNew : public Gear3D
{
    Q_OBJECT

public:
    explicit TCVXvlGearNew(QWidget *parent = nullptr) : Gear3D(vkXvl, parent) {}

protected:
    QString GetLinkName(int part) const override;
};
