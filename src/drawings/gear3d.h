#pragma once

#include "drawings/drawing_view.h"
#include "drawings/model_player.h"
#include "drawings/viewer_kinds.h"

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
    // Why the file could not be shown, or not as a whole; empty when the viewer is missing.
    QString GetLoadError() const { return IsImageLoaded() ? m_player->GetLoadWarning() : m_player->GetLoadErrorText(); }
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
    QImage RenderAsSeen() const override;

protected:
    ModelPlayer &GetPlayer() const { return *m_player; }

    virtual bool IsViewerInstalled() const { return !GetInstalledViewer(m_kind).isEmpty(); }
    // Where the viewer is called and what its page offers when it is missing.
    virtual void ShowViewerMissing();
    virtual QString DescribeLoadError(ModelPlayer::LoadError /*error*/) const { return m_player->GetLoadErrorText(); }
    // For viewers that only tell the number of an error.
    static QString FormatErrorCode(ModelPlayer::LoadError error);
    virtual void ModelLoaded() {}
    bool IsLoading() const; // or waiting for its turn
    virtual void ApplyOptions(quint8 options);
    // After loading, when a parameter changes later, and for the detail window.
    virtual void ApplyParams(ModelPlayer & /*player*/) {}

    // What a part is called in links, before the regular expression.
    virtual QString GetLinkValueOf(int part) const;
    virtual QStringList GetLinkPathOf(int part) const { return GetPlayer().GetPath(part); }
    virtual bool IsLinkValueAttribute() const;
    // Whether a hotspot's key has the value before the regular expression.
    virtual bool KeepsWholeValue() const { return true; }
    // A link belongs to the parts that have the same key.
    virtual QString GetPartKey(int part) const;
    virtual QString GetLinkKey(const TGearLink &link) const;
    virtual QList<int> FindPartsOf(const TGearLink &link);
    // Which parts can have links.
    struct LevelRules {
        int levels;
        bool all;                 // those above the first level with several parts too
        bool countsSingle = true; // a level with a single part, when a level above has several
    };
    virtual LevelRules GetLevelRules() const { return {qMax(1, LinkSource.Level), LinkSource.AllLevels}; }
    // The link that a click on the part stands for. The part becomes the one that is then selected.
    virtual TGearLink *GetPickedLink(int &part) const;
    bool IsPicking() const { return m_picking; }
    // What the detail window shows for these.
    virtual QList<int> GetDetailParts(const QList<int> &parts) const { return parts; }
    QList<int> GetPartsNamedLike(const QList<int> &parts) const;

    TGearLink *GetLinkOf(int part) const;                     // null when it has none
    int FindPartOf(const TGearLink &link) const;              // the first; -1: none
    QList<int> GetPartsOfText(const QString &linkText) const; // of all links with this text
    void SetPartsVisible(const QList<int> &parts, bool visible);

    void hideEvent(QHideEvent *event) override;
    void showEvent(QShowEvent *event) override;

    // Changes the part to the one above it that has the link, if there is one.
    TGearLink *FindLinkAbove(int &part) const;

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
    void LoadInto(ModelPlayer &player) const;
    void CollectLinkParts(const QList<int> &parts, const LevelRules &rules, bool counted);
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
    bool m_detailHidden = false; // until the view is seen again
};
