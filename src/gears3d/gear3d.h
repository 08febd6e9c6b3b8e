#pragma once

#include "gears3d/model_player.h"
#include "viewers/drawing_view.h"
#include "viewers/viewer_kinds.h"

#include <QPointer>

class ModelDetailWindow;

// The base of the views of 3D models: loading, hotspots, links and marks, which are the same for all formats. What a
// format does in its own way it overrides.
class Gear3D : public TCVImageView
{
    Q_OBJECT

public:
    using PlayerMaker = ModelPlayer *(*)();
    static ModelPlayer *MakeModelPlayer() { return new ModelPlayer; }

    Gear3D(ViewerKind kind, quint16 viewFlags, QWidget *parent, PlayerMaker makePlayer = MakeModelPlayer);
    ~Gear3D() override;

    // Models of one kind are loaded one after the other. Without AsyncLoading this waits for the end, but not for ever.
    void LoadFromFile(const QString &fileName) override;
    bool LoadImageFromStream(QIODevice &stream, const QString &ext = {}) override;
    QString GetFileName() const override { return m_fileName; }
    bool IsImageLoaded() const override { return m_player->IsLoaded(); }
    void SetViewOptions(quint8 options) override;
    void SetParam(const QString &name, const QString &value) override;
    void SetControlMode(bool zoomToMarked) override;

    void LoadHotspots(THotSpotLinksArray &links) override;
    void ClearLinks() override;
    int AddLink(TGearLink link) override;
    void MarkLinksInList(const QStringList &texts) override;
    TGearLink *GetLinkAtCursor() const override { return m_current; }
    bool IsLinkVisible(const QString &linkText) const override;
    void SetLinkVisible(const QString &linkText, bool visible) override;
    bool HideSelectedParts() override;
    bool ShowSelectedParts() override;
    void ShowAllParts() override { m_player->ShowAll(); }
    bool IsDetailWindowShown() const override;
    void ShowDetailWindow(bool show) override;

    QImage RenderToGraphic(const QSize &size) override { return m_player->SaveImage(size); }

protected:
    ModelPlayer &GetPlayer() const { return *m_player; }

    // Where the viewer is called and what its page offers when it is missing.
    virtual void ShowViewerMissing();
    virtual QString DescribeLoadError(ModelPlayer::LoadError /*error*/) const { return m_player->GetLoadErrorText(); }
    virtual void ApplyOptions(quint8 options);
    // After loading, when a parameter changes later, and for the detail window.
    virtual void ApplyParams(ModelPlayer & /*player*/) {}

    // What a part is called in links, before the regular expression.
    virtual QString GetLinkValueOf(int part) const;
    virtual QStringList GetLinkPathOf(int part) const { return GetPlayer().GetPath(part); }
    virtual bool IsLinkValueAttribute() const;
    // A link belongs to the parts that have the same key.
    virtual QString GetPartKey(int part) const;
    virtual QString GetLinkKey(const TGearLink &link) const;
    // Whether a level with a single part counts, when a level above has several.
    virtual bool CountsSingleParts() const { return true; }
    // What the detail window shows for these.
    virtual QList<int> GetDetailParts(const QList<int> &parts) const { return parts; }

    TGearLink *GetLinkOf(int part) const;        // null when it has none
    int FindPartOf(const TGearLink &link) const; // the first; -1: none

private:
    // One that can carry a link, see TLinkSource.
    struct LinkPart {
        int part;
        QString text; // after the regular expression
    };
    const std::vector<LinkPart> &GetLinkParts();
    void Start();
    void LoadFailed(ModelPlayer::LoadError error);
    void EndLoading();
    void CollectLinkParts(const QList<int> &parts, int levels, bool counted);
    TGearLink *FindLinkAbove(int &part) const;
    void SetSelectionVisible(bool visible);
    void Picked(int part);
    void UpdateDetailWindow();
    void CloseDetailWindow();

    const ViewerKind m_kind;
    const quint16 m_flagsOfKind;
    const PlayerMaker m_makePlayer;
    ModelPlayer *const m_player;
    QString m_fileName;
    QByteArray m_file;
    std::vector<LinkPart> m_linkParts;
    QMultiHash<QString, int> m_partsByKey;
    bool m_linkPartsKnown = false;
    std::vector<std::pair<int, TGearLink *>> m_links; // with their parts
    QHash<int, TGearLink *> m_linkOfPart;             // the first of each
    TGearLink *m_current = nullptr;
    bool m_picking = false;
    QPointer<ModelDetailWindow> m_detailWindow;
    bool m_detailWanted = false; // with the next drawing
};

// XVL drawings. Their names can go on behind "%" with a number that does not belong to them.
class TCVXvlGearNew : public Gear3D
{
    Q_OBJECT

public:
    explicit TCVXvlGearNew(QWidget *parent = nullptr) : Gear3D(vkXvl, 0x5F9F, parent) {}

protected:
    QString DescribeLoadError(ModelPlayer::LoadError error) const override;
    QString GetLinkValueOf(int part) const override;
    bool CountsSingleParts() const override { return false; }
};
