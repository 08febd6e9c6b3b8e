/*
 * Reads a model of nested parts made of boxes and draws it with QPainter, without a 3D library.
 * Load parses the file and starts a timer; FinishLoading checks the access data and flattens the
 * tree into m_parts, where a parent stands before its children, an order that visibility and
 * movement rely on. Painting and hit testing both take their polygons from GetFaces, which
 * projects the boxes through GetCamera and sorts them from far to near. Animations only change
 * m_position, from 0 to 1, which GetMoves turns into an offset for each part.
 */
#include "drawings/model_player.h"

#include "ui/guarded.h"
#include "ui/tool_bars.h"

#include "base/translation.h"

namespace
{
constexpr float ViewAngle = 35;
constexpr int FrameMs = 40;
constexpr double ZoomStep = 1.2;
// From the front, a little from the right and from above; the model stands upright.
const QQuaternion StartRotation =
    QQuaternion::fromAxisAndAngle(1, 0, 0, 25) * QQuaternion::fromAxisAndAngle(0, 1, 0, -35);
// About 100,000 parts. More could not be turned without waiting.
constexpr qsizetype MaxFileSize = 10'000'000;

// The attribute names are parameters so that a box's size can be read like a point. Text that is
// not a number gives 0.
QVector3D ReadPoint(const XmlNode &element, const char *x = "x", const char *y = "y", const char *z = "z")
{
    const auto number = [&](const char *name) { return element.Attribute(QLatin1String(name)).toFloat(); };
    return {number(x), number(y), number(z)};
}

const XmlNode *FindByName(const XmlNode &parent, QLatin1StringView kind, const QString &name)
{
    for (const auto &child : parent.children) {
        if (child->name == kind && child->Attribute(u"name"_s) == name)
            return child.get();
    }
    return nullptr;
}

// Counted in bits, x, y and z, from the corner on.
QVector3D CornerOf(const QVector3D &corner, const QVector3D &size, int number)
{
    // Number 5, in bits 101, is the corner moved by the width and the depth but not by the height.
    return corner + QVector3D(number & 1 ? size.x() : 0, number & 2 ? size.y() : 0, number & 4 ? size.z() : 0);
}

// Each turns to the left when it is seen from outside, with its brightness.
const struct {
    int corners[4];
    // A percentage for QColor::lighter: 100 keeps the colour, 120 brightens the top and 75 darkens
    // the bottom.
    int brightness;
} boxFaces[] = {{{0, 2, 3, 1}, 85},  {{4, 5, 7, 6}, 100}, {{0, 1, 5, 4}, 75},
                {{2, 6, 7, 3}, 120}, {{0, 4, 6, 2}, 90},  {{1, 3, 7, 5}, 95}};

// Sums the cross products along the outline, which gives twice its signed area. The square (0,0),
// (0,10), (10,10), (10,0) runs down, right and up on the screen and gives -200, so it turns left.
// An outline seen edge-on gives 0 and does not count.
bool TurnsLeft(const QPolygonF &outline)
{
    double area = 0;
    for (qsizetype i = 0; i < outline.size(); ++i) {
        const QPointF &a = outline[i];
        // The remainder joins the last point to the first.
        const QPointF &b = outline[(i + 1) % outline.size()];
        area += a.x() * b.y() - b.x() * a.y();
    }
    return area < 0; // y goes down on the screen
}
} // namespace

ModelPlayer::ModelPlayer(QWidget *parent) : QWidget(parent)
{
    setObjectName(u"Player"_s);
    // Without tracking, moves would arrive only while a button is held, and Hover would miss the
    // rest.
    setMouseTracking(true);
    setFocusPolicy(Qt::ClickFocus); // for the keys of its menu
    m_loading.setSingleShot(true);
    connect(&m_loading, &QTimer::timeout, this, Guarded(this, &ModelPlayer::FinishLoading));
    connect(&m_frames, &QTimer::timeout, this, Guarded(this, &ModelPlayer::Advance));
}

// Loading

void ModelPlayer::Close()
{
    // The timers stop before the model goes, because Advance uses m_model without checking it.
    m_loading.stop();
    m_frames.stop();
    m_isLoaded = false;
    m_model.reset();
    m_parts.clear();
    m_roots.clear();
    m_partsByName.clear();
    m_selection.clear();
    m_hovered = -1;
    m_animation.clear();
    m_animationState = Stopped;
    m_backwards = false;
    m_position = 0;
    m_transparent = m_showComments = m_measuring = false;
    update();
}

// Returns before the outcome is known: OnLoaded or OnLoadFailed tells it later, from the event
// loop. Errors in the file are caught here and not thrown to the caller.
void ModelPlayer::Load(const QByteArray &file, const Access &access)
{
    Close();
    m_access = access;
    // Must be set before ReadModel, which throws this very text when the data is not a model.
    m_loadErrorText = TranslateText(u"!!Die Datei enthält kein Modell."_s);
    int duration = 0;
    try {
        m_model = ReadModel(file);
        duration = m_model->Attribute(u"loadMilliseconds"_s).toInt();
    } catch (const std::exception &error) {
        // Told like a player of the format would tell it: later.
        m_loadErrorText = GetExceptionTextW(error);
    }
    // After an error the duration is still 0, so the failure is told as soon as the event loop
    // runs again.
    m_loading.start(duration);
}

std::unique_ptr<XmlNode> ModelPlayer::ReadModel(const QByteArray &file)
{
    if (!IsModel(file))
        throw CVException(m_loadErrorText);
    // Checked before parsing, so an oversized file costs no time or memory for its tree. Exactly
    // 10,000,000 bytes are still accepted.
    if (file.size() > MaxFileSize)
        throw CVException(TranslateText(u"!!Die Zeichnung ist zu groß."_s));
    return XmlNode::Read(file);
}

void ModelPlayer::FinishLoading()
{
    const bool isModel = m_model && m_model->name == "Model"_L1;
    // An attribute that is empty in the model demands nothing, so a model without a password opens
    // with whatever was given.
    const auto fits = [this](const QString &name, const QString &given) {
        const QString wanted = m_model->Attribute(name);
        return wanted.isEmpty() || wanted == given;
    };
    if (!isModel || !fits(u"password"_s, m_access.password) || !fits(u"user"_s, m_access.user) ||
        !fits(u"userPassword"_s, m_access.userPassword)) {
        // Only a real model gets the password text; otherwise the reason that Load stored is kept.
        if (isModel)
            m_loadErrorText = TranslateText(u"!!Das Kennwort ist falsch."_s);
        // Close does not touch m_loadErrorText, so the text outlives it.
        Close();
        if (OnLoadFailed)
            OnLoadFailed(isModel ? WrongPassword : Unreadable);
        return;
    }
    // The order matters: Fit needs the parts, and OnLoaded comes last because its receiver may
    // already show or zoom to parts.
    ReadParts(*m_model, -1);
    m_isLoaded = true;
    m_rotation = StartRotation;
    Fit();
    if (OnLoaded)
        OnLoaded();
}

// Numbers the parts depth first, so a parent has a lower number than all parts below it. A with
// children B and C, followed by D, gives 0, 1, 2, 3 with the parents -1, 0, 0, -1.
void ModelPlayer::ReadParts(const XmlNode &element, int parent)
{
    for (const auto &child : element.children) {
        if (child->name != "Part"_L1)
            continue;
        const int number = GetPartCount();
        // A part below one that the file hides is hidden too, whatever its own attribute says.
        const bool visible =
            child->Attribute(u"visible"_s) != "false"_L1 && (parent < 0 || !GetPart(parent).hiddenByFile);
        Part &part = m_parts.emplace_back();
        part.parent = parent;
        // Without an id the part's number serves as one; the moves of an animation find their
        // parts by it.
        part.id = child->Attribute(u"id"_s, QString::number(number));
        part.name = child->Attribute(u"name"_s);
        part.visible = visible;
        part.hiddenByFile = !visible;
        m_partsByName[part.name] << number;
        (parent < 0 ? m_roots : m_parts[size_t(parent)].children) << number;
        for (const auto &detail : child->children) {
            if (detail->name == "Attribute"_L1)
                part.attributes.push_back(
                    {detail->Attribute(u"group"_s), detail->Attribute(u"name"_s), detail->Attribute(u"value"_s)});
            else if (detail->name == "Box"_L1)
                part.boxes.push_back({ReadPoint(*detail), ReadPoint(*detail, "width", "height", "depth"),
                                      QColor(detail->Attribute(u"color"_s, u"#9AA5B1"_s))});
        }
        // Comes last because it appends to m_parts, into which part is a reference; nothing may
        // use part after this call.
        ReadParts(*child, number);
    }
}

// Parts

QStringList ModelPlayer::GetPath(int part) const
{
    // Climbs from the part to its root, so each name goes in front. A part of -1 gives an empty
    // path.
    QStringList path;
    for (; part >= 0; part = GetParent(part))
        path.prepend(GetName(part));
    return path;
}

QString ModelPlayer::GetAttribute(int part, const QString &group, const QString &name) const
{
    // An empty group matches every group, and the first match in file order wins.
    for (const auto &[ofGroup, ofName, value] : GetPart(part).attributes) {
        if ((group.isEmpty() || ofGroup == group) && ofName == name)
            return value;
    }
    return {};
}

// True if the part itself or one of its ancestors is in the list. Selecting an assembly thus
// colours everything below it. An empty list contains nothing.
bool ModelPlayer::IsWithin(int part, const QList<int> &parts) const
{
    while (part >= 0 && !parts.contains(part))
        part = GetParent(part);
    return part >= 0;
}

void ModelPlayer::Select(const QList<int> &parts)
{
    m_selection = parts;
    update();
}

void ModelPlayer::SetVisible(int part, bool visible)
{
    // Parts below this one have higher numbers, so the search can start here.
    for (int i = part; i < GetPartCount(); ++i) {
        if (IsWithin(i, {part}))
            m_parts[size_t(i)].visible = visible;
    }
    update();
}

void ModelPlayer::ShowAll(bool hiddenByFileToo)
{
    // Only ever switches parts on. Those that the file hides stay as they are unless they are
    // asked for too.
    for (Part &part : m_parts)
        part.visible |= hiddenByFileToo || !part.hiddenByFile;
    update();
}

void ModelPlayer::ShowOnly(const QList<int> &parts)
{
    const QSet<int> wanted(parts.begin(), parts.end());
    for (int i = 0; i < GetPartCount(); ++i) {
        Part &part = m_parts[size_t(i)];
        const Part *parent = part.parent < 0 ? nullptr : &GetPart(part.parent);
        // One pass is enough because the parent was decided earlier. A wanted part shows even if
        // the file hides it, and what is below follows it. A part hidden by the file stays hidden
        // below a parent that is not; below one that is, it shows, as it may only have inherited
        // the mark.
        part.visible =
            wanted.contains(i) || (parent && parent->visible && (!part.hiddenByFile || parent->hiddenByFile));
    }
    Fit();
}

// How it is shown

void ModelPlayer::LookAt(const QList<int> &parts)
{
    // Starts inside out, so that the first box sets both ends. If low is still above high
    // afterwards, no box was found, and centre and radius stay as they were.
    QVector3D low(1e9F, 1e9F, 1e9F);
    QVector3D high = -low;
    for (int i = 0; i < GetPartCount(); ++i) {
        if (!IsVisible(i) || (!parts.isEmpty() && !IsWithin(i, parts)))
            continue;
        for (const Box &box : GetPart(i).boxes) {
            const QVector3D end = box.corner + box.size;
            for (int axis = 0; axis < 3; ++axis) {
                low[axis] = qMin(low[axis], box.corner[axis]);
                high[axis] = qMax(high[axis], end[axis]);
            }
        }
    }
    if (low.x() <= high.x()) {
        m_center = (low + high) / 2;
        // Half the diagonal, the radius of a ball around all the boxes: 3 by 4 by 12 has the
        // diagonal 13 and gives 6.5. The lower limit keeps the camera's distance above zero for a
        // single point.
        m_radius = qMax(0.001F, (high - low).length() / 2);
    }
    m_zoom = 1;
    update();
}

void ModelPlayer::Fit()
{
    LookAt({});
}

void ModelPlayer::ZoomTo(const QList<int> &parts)
{
    LookAt(parts);
}

// Takes centre and radius from the first View of the model, and keeps rotation and zoom. Needs a
// model, as m_model is used unchecked.
void ModelPlayer::ShowFirstView()
{
    const auto view = std::find_if(m_model->children.begin(), m_model->children.end(),
                                   [](const auto &child) { return child->name == "View"_L1; });
    if (view == m_model->children.end())
        return;
    m_center = ReadPoint(**view);
    m_radius = qMax(0.001F, (*view)->Attribute(u"radius"_s).toFloat());
    update();
}

void ModelPlayer::SetTransparent(bool transparent)
{
    m_transparent = transparent;
    update();
}

void ModelPlayer::SetShowComments(bool show)
{
    m_showComments = show;
    update();
}

void ModelPlayer::SetBackground(const QColor &top, const QColor &bottom)
{
    m_top = top;
    m_bottom = bottom;
    update();
}

void ModelPlayer::SetMeasuring(bool measuring)
{
    m_measuring = measuring;
    // The button exists only after MakeTools. Checking it from here does not emit triggered, so
    // this does not call itself again.
    if (m_measure)
        m_measure->setChecked(measuring);
    setCursor(measuring ? Qt::CrossCursor : Qt::ArrowCursor);
    update();
}

void ModelPlayer::MakeTools()
{
    m_tools = new TCVToolBar(this, tstSmall);
    m_tools->setObjectName(u"Tools"_s);
    m_tools->setAutoFillBackground(true);
    const auto add = [this](const QString &name, const QString &picture, const QString &caption, auto action) {
        QAction *command = m_tools->AddCommand(name, picture, caption);
        connect(command, &QAction::triggered, this, Guarded(action));
        return command;
    };
    const auto zoom = [this](double factor) { return [this, factor] { Zoom(factor, rect().center()); }; };
    m_navigation << add(u"SeeAll"_s, u"imgPanExpand"_s, u"!!Ganzes Modell"_s, [this] {
        m_rotation = StartRotation;
        Fit();
    });
    // One click equals two steps of the wheel: 1.2 times 1.2 is 1.44.
    m_navigation << add(u"ZoomModelIn"_s, u"imgPanZoomPlus"_s, u"!!Vergrößern"_s, zoom(ZoomStep * ZoomStep));
    m_navigation << add(u"ZoomModelOut"_s, u"imgPanZoomMinus"_s, u"!!Verkleinern"_s, zoom(1 / ZoomStep / ZoomStep));
    m_measure = add(u"Measure"_s, u"imgMeasure"_s, u"!!Messen"_s, [this] { SetMeasuring(m_measure->isChecked()); });
    m_measure->setCheckable(true);
}

void ModelPlayer::SetTools(bool navigation, bool measuring)
{
    if (!m_tools)
        MakeTools();
    for (QAction *action : std::as_const(m_navigation))
        action->setVisible(navigation);
    m_measure->setVisible(measuring);
    // Otherwise measuring could stay on with no button left to end it.
    if (!measuring)
        SetMeasuring(false);
    // A call before loading has finished leaves the bar hidden, so it has to be repeated
    // afterwards.
    m_tools->setVisible(m_isLoaded && (navigation || measuring));
    m_tools->adjustSize();
}

// Each call multiplies from the right, so a point passes them from the last to the first: moved to
// the centre, turned, pushed away, projected, and scaled to pixels with y going up.
QMatrix4x4 ModelPlayer::GetCamera(const QSize &size) const
{
    // At this distance a ball of the model's radius just fills the view angle. Radius 10 gives
    // about 33 at zoom 1 and half of that at zoom 2: zooming brings the camera closer and leaves
    // the angle alone.
    const float distance = m_radius / float(std::sin(qDegreesToRadians(ViewAngle / 2))) / m_zoom;
    QMatrix4x4 camera;
    camera.viewport(QRectF(QPointF(), size));
    // The narrower side decides, so that the model fits.
    const float aspect = float(size.width()) / float(qMax(1, size.height()));
    const float halfAngle = float(std::tan(qDegreesToRadians(ViewAngle / 2)));
    const float near = distance / 100;
    // In a view of 200 by 400 the aspect is 0.5, so the height doubles and the width keeps the
    // full angle. In a wide view the height keeps it.
    const float height = near * halfAngle / qMin(1.0F, aspect);
    camera.frustum(-height * aspect, height * aspect, -height, height, near, distance + m_radius * 100);
    camera.translate(0, 0, -distance);
    camera.rotate(m_rotation);
    camera.translate(-m_center);
    return camera;
}

// Projects each visible part's boxes, moved by the animation, and keeps the faces that look
// towards the viewer, the farthest first.
std::vector<ModelPlayer::Face> ModelPlayer::GetFaces(const QSize &size) const
{
    const QMatrix4x4 camera = GetCamera(size);
    const std::vector<QVector3D> moves = GetMoves();
    std::vector<Face> faces;
    for (int i = 0; i < GetPartCount(); ++i) {
        if (!IsVisible(i))
            continue;
        const bool selected = IsWithin(i, m_selection);
        for (const Box &box : GetPart(i).boxes) {
            std::array<QVector3D, 8> corners;
            for (int corner = 0; corner < 8; ++corner)
                corners[size_t(corner)] = camera.map(CornerOf(box.corner + moves[size_t(i)], box.size, corner));
            for (const auto &[numbers, brightness] : boxFaces) {
                Face face{i, 0, {}, (selected ? QColor(255, 96, 96) : box.color).lighter(brightness)};
                for (int number : numbers) {
                    const QVector3D &corner = corners[size_t(number)];
                    // The camera's y goes up and the painter's goes down.
                    face.outline << QPointF(corner.x(), size.height() - corner.y());
                    // Adds up to the mean depth of the four corners, which grows with the
                    // distance.
                    face.distance += corner.z() / 4;
                }
                // Faces turn left when seen from outside, so one that turns right shows its back
                // and is covered by the front of its own box.
                if (TurnsLeft(face.outline))
                    faces.push_back(std::move(face));
            }
        }
    }
    // Nearer faces are painted over farther ones. A stable sort keeps faces of equal depth in the
    // same order from one frame to the next.
    std::stable_sort(faces.begin(), faces.end(), [](const Face &a, const Face &b) { return a.distance > b.distance; });
    return faces;
}

void ModelPlayer::Paint(QPainter &painter, const QSize &size) const
{
    QLinearGradient background(0, 0, 0, size.height());
    background.setColorAt(0, m_top);
    background.setColorAt(1, m_bottom);
    painter.fillRect(QRect({0, 0}, size), background);
    painter.setRenderHint(QPainter::Antialiasing);
    for (Face &face : GetFaces(size)) {
        // A full alpha of 255 becomes 85. Selected parts keep theirs and stand out.
        if (m_transparent && !IsWithin(face.part, m_selection))
            face.color.setAlpha(face.color.alpha() / 3);
        painter.setPen(face.color.darker(150));
        painter.setBrush(face.color);
        painter.drawPolygon(face.outline);
    }
    if (!m_showComments || !m_isLoaded)
        return;
    painter.setPen(Qt::darkBlue);
    for (const auto &child : m_model->children) {
        // Comments pass through the same camera as the parts but are drawn after them, so no part
        // covers them.
        const QVector3D place = GetCamera(size).map(ReadPoint(*child));
        if (child->name == "Comment"_L1)
            painter.drawText(QPointF(place.x(), size.height() - place.y()), child->Attribute(u"text"_s));
    }
}

QImage ModelPlayer::SaveImage(const QSize &size) const
{
    if (!m_isLoaded)
        return {};
    // A new QImage has undefined contents; Paint fills the whole area with the background first.
    QImage picture(size, QImage::Format_RGB32);
    QPainter painter(&picture);
    Paint(painter, size);
    return picture;
}

void ModelPlayer::paintEvent(QPaintEvent *)
{
    QPainter painter(this);
    Paint(painter, size());
    if (!m_measuring || !m_dragged)
        return;
    // In the distance of the model's middle.
    const float unitsPerPixel = 2 * m_radius / m_zoom / float(qMax(1, qMin(width(), height())));
    // With radius 10, zoom 2 and a narrower side of 400 pixels, one pixel is 0.025 units, so a
    // line of 100 pixels reads 2.5.
    painter.setPen(Qt::red);
    painter.drawLine(m_pressedAt, m_draggedTo);
    painter.drawText(m_draggedTo + QPointF(5, -5),
                     locale().toString(QLineF(m_pressedAt, m_draggedTo).length() * unitsPerPixel, 'f', 1));
}

// The mouse

int ModelPlayer::PartAt(const QPointF &point) const
{
    // Uses the same faces as the painting and searches them from the end, so the part on top at
    // this point is found; -1 if there is none.
    const std::vector<Face> faces = GetFaces(size());
    const auto face = std::find_if(faces.rbegin(), faces.rend(), [&](const Face &candidate) {
        return candidate.outline.containsPoint(point, Qt::OddEvenFill);
    });
    return face == faces.rend() ? -1 : face->part;
}

void ModelPlayer::mousePressEvent(QMouseEvent *event)
{
    m_pressedAt = m_draggedTo = event->position();
    m_dragged = false;
}

void ModelPlayer::mouseMoveEvent(QMouseEvent *event)
{
    const QPointF moved = event->position() - m_draggedTo;
    if (!(event->buttons() & Qt::LeftButton)) {
        Hover(PartAt(event->position()));
        return;
    }
    // Once past the threshold it remains a drag until the next press, even if the mouse comes
    // back, so the release does not select.
    m_dragged |= (event->position() - m_pressedAt).manhattanLength() >= QApplication::startDragDistance();
    if (!m_dragged)
        return;
    // Moves only after the threshold is passed, so the first turn includes the distance covered
    // until then.
    m_draggedTo = event->position();
    if (!m_measuring)
        Drag(moved);
    update();
}

void ModelPlayer::Drag(const QPointF &moved)
{
    // Multiplied from the left, the new turn follows the screen's axes however the model already
    // lies. Two pixels make one degree.
    m_rotation = QQuaternion::fromEulerAngles(float(moved.y()) / 2, float(moved.x()) / 2, 0) * m_rotation;
}

void ModelPlayer::mouseReleaseEvent(QMouseEvent *event)
{
    if (event->button() != Qt::LeftButton || m_dragged || !m_isLoaded)
        return;
    const int part = PartAt(event->position());
    // A click beside the model clears the selection, and OnPicked then gets -1.
    Select(part < 0 ? QList<int>() : QList{part});
    Guarded([&] {
        if (OnPicked)
            OnPicked(part);
        if (OnSelectionChanged)
            OnSelectionChanged();
    })();
}

void ModelPlayer::mouseDoubleClickEvent(QMouseEvent *)
{
    if (OnDoubleClicked)
        Guarded(OnDoubleClicked)();
}

void ModelPlayer::wheelEvent(QWheelEvent *event)
{
    Zoom(event->angleDelta().y() > 0 ? ZoomStep : 1 / ZoomStep, event->position());
    update();
}

void ModelPlayer::Zoom(double factor, const QPointF &)
{
    // Limits the result, not the factor: 55 times 1.2 would be 66 and becomes 60.
    m_zoom = qBound(0.1F, m_zoom * float(factor), 60.0F);
    update();
}

void ModelPlayer::leaveEvent(QEvent *)
{
    Hover(-1);
}

void ModelPlayer::Hover(int part)
{
    // Mouse moves within the same part are not reported again.
    if (std::exchange(m_hovered, part) != part && OnHovered)
        Guarded(OnHovered)(part);
}

// Animations

QStringList ModelPlayer::GetAnimations() const
{
    QStringList names;
    // The empty span is for the time without a loaded model, when m_model may be null.
    for (const auto &child : m_isLoaded ? std::span(m_model->children) : std::span<const std::unique_ptr<XmlNode>>()) {
        if (child->name == "Animation"_L1)
            names << child->Attribute(u"name"_s);
    }
    return names;
}

std::vector<QVector3D> ModelPlayer::GetMoves() const
{
    std::vector<QVector3D> moves(m_parts.size());
    const XmlNode *animation = m_isLoaded ? FindByName(*m_model, "Animation"_L1, m_animation) : nullptr;
    if (!animation || m_position == 0)
        return moves;
    // The offset of each part at position 1, by its id. Parts that are not named get a zero vector
    // from the lookup.
    QHash<QString, QVector3D> ends;
    for (const auto &move : animation->children)
        ends[move->Attribute(u"part"_s)] = ReadPoint(*move);
    for (size_t i = 0; i < moves.size(); ++i) {
        moves[i] = ends.value(m_parts[i].id) * float(m_position);
        // The parent's sum is already complete, as it has a lower number. At position 0.5 a parent
        // that moves by 10 gives 5, and its child with a move of 4 gets 2 + 5 = 7.
        if (m_parts[i].parent >= 0)
            moves[i] += moves[size_t(m_parts[i].parent)];
    }
    return moves;
}

void ModelPlayer::SetAnimationState(AnimationState state)
{
    if (state == Playing)
        m_frames.start(FrameMs);
    else
        m_frames.stop();
    // The state is stored before the callback runs, which comes only on a change.
    if (std::exchange(m_animationState, state) != state && OnAnimationChanged)
        OnAnimationChanged();
}

void ModelPlayer::Play(const QString &animation, bool backwards)
{
    // Also protects Advance, which relies on finding the animation by its name.
    if (!GetAnimations().contains(animation))
        return;
    // Another animation starts at its beginning, or at its end when it runs backwards. The same
    // one goes on from where it is, except that playing forwards from the end starts over.
    if (std::exchange(m_animation, animation) != animation)
        m_position = backwards ? 1 : 0;
    else if (!backwards && m_position == 1)
        m_position = 0;
    m_backwards = backwards;
    SetAnimationState(Playing);
}

void ModelPlayer::Advance()
{
    const XmlNode *animation = FindByName(*m_model, "Animation"_L1, m_animation);
    const double seconds = qMax(0.1, animation->Attribute(u"seconds"_s, u"2"_s).toDouble());
    // With 2 seconds a frame of 40 ms adds 0.02, so a full run takes 50 frames. The limits make
    // the last step land exactly on 0 or 1, which the comparison below needs.
    m_position = qBound(0.0, m_position + (m_backwards ? -1 : 1) * FrameMs / 1000.0 / seconds, 1.0);
    update();
    if (m_position == (m_backwards ? 0 : 1))
        SetAnimationState(Stopped);
}

void ModelPlayer::Pause()
{
    // Only a running animation can be paused, so Resume cannot start one that has stopped.
    if (m_animationState == Playing)
        SetAnimationState(Paused);
}

void ModelPlayer::Resume()
{
    if (m_animationState == Paused)
        SetAnimationState(Playing);
}

void ModelPlayer::Reverse()
{
    // Only turns the direction: a running animation follows from the next frame, and one at rest
    // stays at rest.
    m_backwards = !m_backwards;
}

void ModelPlayer::JumpToStart()
{
    // Set before the state, so that OnAnimationChanged already finds the start position.
    m_position = 0;
    update();
    SetAnimationState(Stopped);
}

bool ModelPlayer::HasUserEvent(const QString &name) const
{
    return m_isLoaded && FindByName(*m_model, "UserEvent"_L1, name);
}

void ModelPlayer::FireUserEvent(const QString &name)
{
    const XmlNode *event = m_isLoaded ? FindByName(*m_model, "UserEvent"_L1, name) : nullptr;
    if (!event)
        return;
    const QString action = event->Attribute(u"action"_s);
    // Actions other than pause and start play the named animation, and only "reverse" plays it
    // backwards.
    if (action == "pause"_L1)
        Pause();
    else if (action == "start"_L1)
        JumpToStart();
    else
        Play(event->Attribute(u"animation"_s), action == "reverse"_L1);
}

#include "moc_model_player.cpp"
