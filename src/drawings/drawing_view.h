#pragma once

#include "drawings/hotspot_table.h"

#include "base/containers.h"
#include "db/model/navigation_path.h"

#include <QRect>
#include <QWidget>

class QLabel;

// A place in a drawing that stands for an entry of the parts list. Colours and styles that are not given are those of
// the view.
struct TGearLink {
    QString Text;    // by which links are found and marked
    QString TextVer; // for the listener
    QString Kind;    // "N" or "G", for the listener
    QString ExtInfo; // which part of a 3D model it is, see MakeLinkKey
    QString Hint;    // an HTML snippet, see TextToHtml
    QRect Place;     // in the units of THotSpotLinksArray
    QColor Color;
    QColor ColorMarked;
    QColor HintColor;
    QColor HintFontColor;
    std::optional<TLinkStyle> LinkStyle;
    std::optional<TLinkStyle> LinkStyleMarked;
    bool Marked = false;
};

// From what the hotspots of a 3D model get their texts.
struct TLinkSource {
    QString AttributeGroup; // with the name an attribute of the part, else its name
    QString AttributeName;
    QString KeyExpression; // a regular expression that cuts the text out of the value; empty for the whole value
    int KeyExpressionGroup = 0;
    int Level = 0;          // how deep the parts are that get hotspots
    bool AllLevels = false; // what stands above them gets hotspots too
};

// What a view can do with its drawing. Each view adds bits that describe it to programs; these are used here.
enum ViewFlag : quint16 {
    vfDetailWindow = 0x0001,
    vfTransparent = 0x0004,  // ViewOption voTransparent has an effect
    vfZoomToMarked = 0x0008, // and voZoomToMarked
    vfHideParts = 0x0010,
    vfAnimation = 0x0020,     // the model can be played
    vfUserAnimation = 0x0040, // the model brings animation commands of its own
    vfComments = 0x0100,      // voComments has an effect
    vfZoom = 0x2000,
    vf3D = 0x4000,
    vfDraggable = 0x8000, // with the hand cursor
};

// What the user has switched on; each view takes the bits that mean something to it.
enum ViewOption : quint8 {
    voTransparent = 1,      // the parts of a model are seen through
    voZoomToMarked = 2,     // marking parts moves the view to them
    voMeasuring = 4,        // the viewer's measuring tools may be used
    voComments = 8,         // what the model's author has written into it is shown
    voNearestLinked = 16,   // a picked part stands for the nearest one above it that has a hotspot
    voNavigationTools = 32, // the viewer shows its own tools
    voNoWheelZoom = 64,
};

enum AnimationCommand { acBackwards = 0, acToStart = 1, acPause = 2, acPlay = 3 };

// Whether a model is fitted into the view after it was loaded: always, unless it is animated, never.
enum TImageFitMode : quint8 { ifmAlways = 0, ifmSet = 1, ifmNever = 2 };

// The base of all views of drawings. A view loads one drawing at a time, shows it with its links and tells its one
// listener what the user does with them. Coordinates of the drawing are those of its links; zoom is in per cent, 100
// shows the whole drawing. What a view cannot do, it leaves to the functions here, which do nothing.
class TCVImageView : public QWidget
{
    Q_OBJECT

public:
    explicit TCVImageView(QWidget *parent = nullptr);
    ~TCVImageView() override;

    // To be set before a drawing is loaded.
    TLinkSource LinkSource;
    TImageFitMode ImageFitMode = ifmAlways;
    bool AsyncLoading = false; // LoadFromFile may return before the drawing is there; then OnLoaded follows

    // A missing, empty or damaged file leaves the view without a drawing; the view then says why.
    virtual void LoadFromFile(const QString &fileName) = 0;
    // The whole content of a file; the extension tells its format where the content does not. Nothing is written to the
    // disk, so a drawing that was encrypted stays secret. False when there is no drawing afterwards.
    virtual bool LoadImageFromStream(QIODevice &stream, const QString &ext = {}) = 0;
    virtual QString GetFileName() const = 0; // empty without a drawing
    virtual bool IsImageLoaded() const = 0;
    std::function<void()> OnLoaded; // or failed, with AsyncLoading only

    virtual int GetImageWidth() const { return 1000; }
    virtual int GetImageHeight() const { return 1000; }
    virtual int GetColorDepth() const { return 1; }
    // The hotspots that the drawing itself or a file beside it names. For hidden views too.
    virtual void LoadHotspots(THotSpotLinksArray &links) = 0;

    // Settings of the viewer by name, such as "BGColorTop" or "FilePassword"; an empty value removes one.
    virtual void SetParam(const QString &name, const QString &value);
    QString GetParam(const QString &name) const { return m_params.GetValueDef(name); }
    const TMapStrToStr &GetParams() const { return m_params; }
    void CopyParams(const TMapStrToStr &source) { m_params = source; }

    virtual quint16 GetViewFlags() const { return m_viewFlags; } // ViewFlag
    quint8 GetViewOptions() const { return m_viewOptions; }      // ViewOption
    virtual void SetViewOptions(quint8 options) { m_viewOptions = options; }

    // Links. They stay where they are until ClearLinks.
    virtual void ClearLinks();
    // Returns its index.
    virtual int AddLink(TGearLink link);
    int GetLinkCount() const { return int(m_links.size()); }
    TGearLink &GetLink(int index) const { return *m_links.at(size_t(index)); }
    // Null when there is none from that index on.
    TGearLink *FindLinkByText(const QString &text, int startIndex = 0) const;
    // Marks these and no others.
    virtual void MarkLinksInList(const QStringList &texts);
    void MarkLinksByText(const QString &text) { MarkLinksInList({text}); }
    void UnmarkAllLinks();
    // Whether exactly these are marked.
    bool MarkingMatchesList(const QStringList &texts) const;
    // The whole drawing, in coordinates of its links. Null without one, and where links stand for objects of a model.
    virtual QRect GetExtent() const { return {}; }
    // Where a link is seen, in coordinates of the drawing, and the place that it needs to be seen there. Those of SVG
    // drawings stand in the coordinates of their texts.
    virtual QRect GetSeenPlace(const TGearLink &link) const { return link.Place; }
    virtual QRect GetPlaceFor(const TGearLink & /*link*/, const QRect &seen) const { return seen; }
    // The one under the mouse, or null.
    virtual TGearLink *GetLinkAtCursor() const = 0;
    std::function<void(TGearLink *link)> OnLinkClick; // null: beside all links
    std::function<void(TGearLink *link)> OnLinkDblClick;
    // With it a frame that the user draws in a flat drawing is a place for a link; only Shift still zooms to it.
    std::function<void(const QRect &place)> OnFrame;

    // How links without colours and styles of their own look.
    QColor ColorLink = QColor(0, 255, 0);
    QColor ColorLinkMarkiert = QColor(255, 128, 128);
    TLinkStyle LinkStyle = lsLine;
    TLinkStyle LinkStyleMarkiert = lsFull;
    struct LinkLook {
        QColor color;
        TLinkStyle style;
    };
    LinkLook GetLinkLook(const TGearLink &link) const;

    // The hint for the link under the mouse: an HTML snippet or plain text, at first the link's own.
    std::function<void(const TGearLink &link, bool is3D, QString &hint)> OnLinkHintTextNeeded;
    std::function<QImage(const QString &source)> OnHtmlImageNeeded; // for pictures in hints
    Qt::Alignment HintAlign = Qt::AlignHCenter;

    // The part that is seen.
    virtual int GetZoom() const { return 100; }
    virtual void SetZoom(int /*percent*/) {}
    virtual int GetMaxZoom() const { return 6000; }
    // The view's place in its own pixels. Returns the new zoom.
    virtual double ZoomToRect(const QRect & /*rect*/) { return 1; }
    virtual QPoint ClientToImage(const QPoint & /*point*/) const { return {1, 1}; }
    virtual void ScrollToImagePos(const QPoint & /*topLeft*/) {}
    virtual void ScrollBy(int /*dx*/, int /*dy*/) {} // screen pixels
    virtual void CenterOnLink(const TGearLink & /*link*/) {}
    // Null while the whole drawing is seen.
    virtual QRect GetVisibleImageRect() const { return {}; }
    // What is seen, as shares of the drawing's sides.
    virtual QRectF GetVisibleShare() const { return {0, 0, 1, 1}; }
    bool AllowMouseRepos = true;                // the drawing can be dragged
    std::function<void(int zoom)> OnZoomChange; // by the user
    // The user wants another drawing: so many pages on; INT_MAX the last, INT_MIN + 2 the first.
    std::function<void(int offset)> OnScrollPage;
    // The whole drawing with a frame around what is seen, in a window of the caller; it fills the parent.
    virtual void ShowPanWindow(QWidget * /*parent*/) {}
    virtual void ClosePanWindow() {}

    // Pictures of the drawing. Nothing is written when it cannot be drawn.
    // As large as fits into the size; null when that is not possible.
    virtual QImage RenderToGraphic(const QSize & /*size*/) { return {}; }
    // For people who save it.
    virtual QSize GetPictureSize() const { return {2000, 2000}; }
    // As it is turned, with what is hidden and marked; null for flat drawings, see GetVisibleShare.
    virtual QImage RenderAsSeen() const { return {}; }
    virtual void SaveImageToFile(const QString &fileName, int maxSize);
    virtual void CopyToClipboard();

    // 3D models.
    virtual bool IsLinkVisible(const QString & /*linkText*/) const { return true; }
    virtual void SetLinkVisible(const QString & /*linkText*/, bool /*visible*/) {}
    virtual bool HideSelectedParts() { return false; }
    virtual bool ShowSelectedParts() { return false; }
    virtual void ShowAllParts() {}
    virtual void SetControlMode(bool /*zoomToMarked*/) {}
    virtual void ControlAnimation(AnimationCommand /*command*/) {}
    // False while the model is still being loaded.
    virtual bool GetAnimationNames(QStringList & /*names*/) { return true; }
    virtual void PlayAnimation(int /*index*/) {}
    // A window of its own with the marked parts alone.
    virtual bool IsDetailWindowShown() const { return false; }
    virtual void ShowDetailWindow(bool /*show*/) {}
    QRect DetailWindowBounds; // where it opens

    // At the mouse. The viewer's own menu, where it has one.
    virtual void ShowContextMenu();

protected:
    // The widget that shows the drawing. It fills the view, which owns it from now on; the view sees its mouse events.
    void SetViewControl(QWidget *control);
    QWidget *GetViewControl() const { return m_control; }
    // Where the mouse is in the view control; outside it when the mouse has left.
    QPoint GetMousePos() const { return m_mouse; }

    bool eventFilter(QObject *watched, QEvent *event) override;
    virtual void DblClick();
    // Calls a listener from the event loop, because it may open another drawing in place of this one. A link that has
    // gone by then is not told.
    void TellLater(const std::function<void(TGearLink *link)> &listener, TGearLink *link);
    // Shows, moves or hides the hint and gives the mouse its form.
    void UpdateLinkHint();
    virtual Qt::CursorShape GetCursorShape() const;

    void FireZoomChange();
    void FireScrollPage(int offset);

    // "!!Laden...", in the view or, while that is not to be seen, in the middle of the active window.
    void ShowLoadingIndicator();
    void HideLoadingIndicator();
    // In place of the drawing, until the next HideMessagePanel.
    void ShowMessagePanel(const QString &html);
    void HideMessagePanel();
    void ShowViewerMissingPanel(const QString &viewerName, const QString &downloadLink, const QString &downloadCaption);

    quint16 m_viewFlags = 0;
    quint8 m_viewOptions = voNavigationTools;

private:
    QString BuildLinkHint(const TGearLink &link) const;

    std::vector<std::unique_ptr<TGearLink>> m_links;
    TMapStrToStr m_params;
    QWidget *m_control = nullptr;
    QPoint m_mouse{-1, -1};
    const TGearLink *m_hintLink = nullptr; // whose hint is prepared
    int m_generation = 0;                  // of the links
    QLabel *const m_hint;
    QLabel *m_message = nullptr;
    QLabel *m_loading = nullptr;
};

// The page of a view whose viewer is not installed. Without a link only that sentence.
QString BuildViewerMissingHtml(const QString &viewerName, const QString &downloadLink, const QString &downloadCaption);

// As PNG for ".png", as JPEG for ".jpg" and ".jpeg", else as a bitmap. Raises CVException; an existing file is then
// still whole.
void SavePicture(const QImage &picture, const QString &fileName);
