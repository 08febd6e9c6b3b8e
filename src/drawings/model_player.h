#pragma once

#include "base/xml_node.h"

#include <QMatrix4x4>
#include <QTimer>
#include <QVector3D>
#include <QWidget>

class TCVToolBar;

// Shows a 3D model so that a person can turn it, pick its parts and play it. All views of 3D drawings use it, each with
// the rules of its format. Whatever a file's extension, its content is a small XML document:
//
//     <Model password="..." user="..." userPassword="..." loadMilliseconds="200">
//       <Part id="F1" name="Frame" visible="false">
//         <Attribute group="Catalogue" name="Number" value="1020100"/>
//         <Box x="0" y="0" z="0" width="10" height="2" depth="4" color="#9AA5B1"/>
//         <Part id="F2" name="Bolt">...</Part>
//       </Part>
//       <View x="0" y="0" z="0" radius="10"/>
//       <Comment x="0" y="0" z="0" text="Grease here"/>
//       <Animation name="Take apart" seconds="2"><Move part="F2" x="0" y="5" z="0"/></Animation>
//       <UserEvent name="UEProcAct_Play" animation="Take apart" action="play"/>
//     </Model>
//
// The view is what the model's author wants to be seen first. The actions of events are "play", "reverse", "pause" and
// "start". Lengths have any unit; x goes right, y up and z to the viewer. All but the names may be left out. Parts are
// known by their numbers, in the document's order from 0 on.
class ModelPlayer : public QWidget
{
    Q_OBJECT

public:
    explicit ModelPlayer(QWidget *parent = nullptr);

    enum LoadError { Unreadable = 1, WrongPassword = 2 };

    // Takes the place of the model that is shown, and begins with everything as a new model has it. Returns at once;
    // OnLoaded or OnLoadFailed follows from the event loop, and neither of them after Close or another Load.
    struct Access {
        QString password;
        QString user; // for files that only some users may open
        QString userPassword;
    };
    void Load(const QByteArray &file, const Access &access = {});
    void Close();
    bool IsBusy() const { return m_loading.isActive(); }
    bool IsLoaded() const { return m_isLoaded; }
    std::function<void()> OnLoaded;
    std::function<void(LoadError error)> OnLoadFailed;
    // Why, for people.
    const QString &GetLoadErrorText() const { return m_loadErrorText; }
    // What is missing of a model that is shown; mostly empty.
    virtual QString GetLoadWarning() const { return {}; }

    // The tree of parts.
    int GetPartCount() const { return int(m_parts.size()); }
    const QList<int> &GetRoots() const { return m_roots; }
    const QList<int> &GetChildren(int part) const { return GetPart(part).children; }
    int GetParent(int part) const { return GetPart(part).parent; } // -1 for a root
    QString GetId(int part) const { return GetPart(part).id; }
    QString GetName(int part) const { return GetPart(part).name; }
    QStringList GetPath(int part) const; // names from the root to the part
    QList<int> GetPartsNamed(const QString &name) const { return m_partsByName.value(name); }
    // Without a group the first one of that name.
    QString GetAttribute(int part, const QString &group, const QString &name) const;

    // What is selected, shown or hidden includes what stands below it.
    void Select(const QList<int> &parts); // and nothing else; OnSelectionChanged does not follow
    const QList<int> &GetSelection() const { return m_selection; }
    void SetVisible(int part, bool visible);
    bool IsVisible(int part) const { return GetPart(part).visible; }
    void ShowAll(bool hiddenByFileToo = true);
    // What the file hides below them stays hidden.
    void ShowOnly(const QList<int> &parts);
    // -1 is the background. The player selects what is picked before it tells so.
    std::function<void(int part)> OnPicked;
    std::function<void()> OnSelectionChanged; // by the user
    std::function<void(int part)> OnHovered;  // -1: the mouse has left the part before
    std::function<void()> OnDoubleClicked;

    // How it is shown.
    void Fit();
    void ZoomTo(const QList<int> &parts);
    void ShowFirstView(); // as the author wants it; else nothing changes
    void SetTransparent(bool transparent);
    void SetShowComments(bool show);
    void SetBackground(const QColor &top, const QColor &bottom);
    void SetMeasuring(bool measuring); // dragging measures in place of turning
    bool IsMeasuring() const { return m_measuring; }
    // The player's own buttons: to see all again and to zoom, and to measure.
    void SetTools(bool navigation, bool measuring);

    QStringList GetAnimations() const;
    enum AnimationState { Stopped, Playing, Paused };
    AnimationState GetAnimationState() const { return m_animationState; }
    // From where the model stands, forwards or backwards; forwards from its end it begins again.
    void Play(const QString &animation, bool backwards = false);
    void Pause();
    void Resume();
    void Reverse(); // changes the direction
    void JumpToStart();
    bool HasUserEvent(const QString &name) const;
    void FireUserEvent(const QString &name); // ignores one that the model does not have
    std::function<void()> OnAnimationChanged;

    // The view as it is, as a picture of that size. Null without a model.
    QImage SaveImage(const QSize &size) const;

protected:
    // For players of other formats. Raises CVException for a file that it cannot read.
    virtual std::unique_ptr<XmlNode> ReadModel(const QByteArray &file);
    static bool IsModel(const QByteArray &file) { return file.first(qMin(file.size(), qsizetype(100))).contains('<'); }
    virtual void LookAt(const QList<int> &parts); // none: all
    virtual void Paint(QPainter &painter, const QSize &size) const;
    virtual int PartAt(const QPointF &point) const; // -1 for the background
    virtual void Drag(const QPointF &moved);
    virtual void Zoom(double factor, const QPointF &around);

    void paintEvent(QPaintEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void mouseDoubleClickEvent(QMouseEvent *event) override;
    void wheelEvent(QWheelEvent *event) override;
    void leaveEvent(QEvent *event) override;

private:
    struct Box {
        QVector3D corner;
        QVector3D size;
        QColor color;
    };
    struct Part {
        int parent;
        QString id;
        QString name;
        bool visible;
        bool hiddenByFile;
        std::vector<Box> boxes;
        std::vector<std::array<QString, 3>> attributes; // group, name, value
        QList<int> children;
    };
    struct Face {
        int part;
        float distance;
        QPolygonF outline;
        QColor color;
    };

    const Part &GetPart(int part) const { return m_parts.at(size_t(part)); }
    void FinishLoading();
    void ReadParts(const XmlNode &element, int parent);
    std::vector<QVector3D> GetMoves() const; // of each part, as the animation stands
    void Advance();
    void SetAnimationState(AnimationState state);
    bool IsWithin(int part, const QList<int> &parts) const;
    QMatrix4x4 GetCamera(const QSize &size) const;
    // Those that can be seen, the farthest first.
    std::vector<Face> GetFaces(const QSize &size) const;
    void Hover(int part);
    void MakeTools();

    Access m_access;
    QTimer m_loading;
    QString m_loadErrorText;
    bool m_isLoaded = false;
    std::unique_ptr<XmlNode> m_model;
    std::vector<Part> m_parts;
    QList<int> m_roots;
    QHash<QString, QList<int>> m_partsByName;
    QList<int> m_selection;
    int m_hovered = -1;

    QVector3D m_center;
    float m_radius = 1;
    float m_zoom = 1;
    QQuaternion m_rotation;
    bool m_transparent = false;
    bool m_showComments = false;
    QColor m_top = Qt::white;
    QColor m_bottom = Qt::white;
    bool m_measuring = false;
    TCVToolBar *m_tools = nullptr;
    QList<QAction *> m_navigation;
    QAction *m_measure = nullptr;
    QPointF m_pressedAt;
    QPointF m_draggedTo;
    bool m_dragged = false;

    QString m_animation;
    AnimationState m_animationState = Stopped;
    bool m_backwards = false;
    double m_position = 0; // of the animation, from 0 to 1
    QTimer m_frames;
};
