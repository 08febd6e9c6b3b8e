#pragma once

#include "drawings/drawing_view.h"

class QComboBox;
class TCVToolBar;

// A drawing in the view that its format needs, with buttons for what every view can do.
class DrawingPanel : public QWidget
{
    Q_OBJECT

public:
    explicit DrawingPanel(QWidget *parent = nullptr);

    // For the caller to place.
    TCVToolBar *GetToolBar() const { return m_toolBar; }

    // The type is the extension that the drawing's file had; empty for a picture. An empty file shows nothing.
    void ShowDrawing(const QByteArray &file, const QString &type, const std::vector<TGearLink> &links);
    // In place of those that are there.
    void ShowLinks(const std::vector<TGearLink> &links);
    bool Is3D() const;
    // What is seen of the drawing, as shares of its sides.
    QRectF GetVisibleShare() const;
    QImage GetSeenModel() const; // see TCVImageView::RenderAsSeen
    // A small place in the middle of what is seen, in the units of the links.
    QRect GetMiddle() const;
    // See TCVImageView. Links count from 0, in the order in which they were shown.
    QRect GetSeenPlace(int link) const;
    QRect GetPlaceFor(int link, const QRect &seen) const;
    // The hotspots that the drawing itself has: texts, or the objects of a model.
    THotSpotLinksArray GetOwnHotspots() const;
    // Links of such a drawing stand for its objects, wherever these are.
    bool HasObjects() const;
    // The links with this text. The first of them comes into view, unless the user has just clicked one of them. False
    // when there is none.
    bool MarkLinks(const QString &text);

    QString DrawingName; // offered when the drawing is saved
    // Before each drawing, for the catalogue's settings of its viewer.
    std::function<void(TCVImageView &view)> OnSettingsNeeded;
    std::function<void(const QString &text)> OnLinkClick;
    std::function<void(const TGearLink &link)> OnLinkDblClick;
    std::function<QString(const TGearLink &link)> OnHint;
    // The user has drawn a frame with the mouse; without it the drawing is moved.
    std::function<void(const QRect &place)> OnFrame;
    std::function<void(int offset)> OnScrollPage;

protected:
    void resizeEvent(QResizeEvent *event) override;

private:
    QAction *AddMenuCommand(const QString &name, const QString &picture, const QString &caption);
    void AddPictureCommands();
    void SaveDrawing();
    void AddModelCommands();
    void AddAnimationCommands();
    void MakeView(const QString &type);
    void Zoom(double factor);
    void UpdateButtons();
    void ShowOverview(bool show);

    TCVImageView *m_view = nullptr;
    QString m_type;
    bool m_isClicking = false; // the drawing stays under the mouse
    TCVToolBar *const m_toolBar;
    QAction *const m_zoomIn;
    QAction *const m_zoomOut;
    QAction *const m_showAll;
    QAction *const m_showOverview;
    QList<QAction *> m_pictureCommands;
    std::vector<std::pair<ViewFlag, QAction *>> m_modelCommands;
    QComboBox *m_animations = nullptr;
    QAction *m_chooseAnimation = nullptr;
    quint8 m_options = voNavigationTools | voNearestLinked | voMeasuring;
    QFrame *const m_overview;
};
