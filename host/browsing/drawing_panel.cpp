/*
 * Shows one drawing at a time in a view whose class follows the drawing's type, with commands for
 * zooming, saving, models and animations around it. ShowDrawing is the way in: it makes a new view
 * when the type changes, loads the file, adds the links and refreshes the commands. The commands
 * act on whatever view is current, and UpdateButtons matches them to the flags and zoom of that
 * view. Clicks and other events of the view go out through the panel's handlers. Until the first
 * ShowDrawing there is no view, so several methods need that call first.
 */
#include "host/browsing/drawing_panel.h"

#include "drawings/gear3d.h"
#include "drawings/gear_factory.h"
#include "ui/form_helpers.h"
#include "ui/guarded.h"
#include "ui/message_dialogs.h"
#include "ui/tool_bars.h"

#include "base/translation.h"
#include "imaging/named_pictures.h"

DrawingPanel::DrawingPanel(QWidget *parent)
    : QWidget(parent), m_toolBar(new TCVToolBar(nullptr, tstSmall)),
      m_zoomIn(m_toolBar->AddCommand(u"ZoomIn"_s, u"imgPanZoomPlus"_s, u"!!Vergrößern"_s)),
      m_zoomOut(m_toolBar->AddCommand(u"ZoomOut"_s, u"imgPanZoomMinus"_s, u"!!Verkleinern"_s)),
      m_showAll(m_toolBar->AddCommand(u"ShowAll"_s, u"imgPanExpand"_s, u"!!Ganze Zeichnung"_s)),
      m_showOverview(m_toolBar->AddCommand(u"ShowOverview"_s, u"imgPan"_s, u"!!Übersicht"_s)),
      m_overview(Named(u"Overview"_s, new QFrame(this)))
{
    (new QVBoxLayout(this))->setContentsMargins({});
    m_showOverview->setCheckable(true);
    m_overview->setFrameStyle(QFrame::Box | QFrame::Plain);
    m_overview->setPalette(Qt::white); // as the drawing is; gives it a dark frame
    // A child is shown along with its parent unless it was hidden explicitly; this matches the
    // unchecked command.
    m_overview->hide();
    connect(m_zoomIn, &QAction::triggered, this, Guarded([this] { Zoom(1.5); }));
    connect(m_zoomOut, &QAction::triggered, this, Guarded([this] { Zoom(1 / 1.5); }));
    // The factor 0 gives a zoom of 0, which Zoom raises to its lower bound of 100.
    connect(m_showAll, &QAction::triggered, this, Guarded([this] { Zoom(0); }));
    connect(m_showOverview, &QAction::toggled, this, Guarded(this, &DrawingPanel::ShowOverview));
    AddPictureCommands();
    AddModelCommands();
    AddAnimationCommands();
    // Comes last because it uses m_chooseAnimation and the command lists, which the calls above
    // fill.
    UpdateButtons();
}

// A command of the context menu alone.
QAction *DrawingPanel::AddMenuCommand(const QString &name, const QString &picture, const QString &caption)
{
    auto *command = new QAction(GetNamedPicture(picture).Icon(), caption, this);
    command->setObjectName(name);
    TranslateComponentProperties(command);
    addAction(command);
    return command;
}

// Their keys work while the drawing has the focus.
void DrawingPanel::AddPictureCommands()
{
    setContextMenuPolicy(Qt::ActionsContextMenu);
    const auto add = [this](const QString &name, const QString &picture, const QString &caption,
                            const QKeySequence &keys, const std::function<void()> &action) {
        QAction *command = AddMenuCommand(name, picture, caption);
        command->setShortcut(keys);
        // The panel owns the action, but the focus is usually in the view inside it, so children
        // must count too. The keys also outlive a change of view.
        command->setShortcutContext(Qt::WidgetWithChildrenShortcut);
        connect(command, &QAction::triggered, this, Guarded(action));
        m_pictureCommands << command;
    };
    // Both actions use m_view unchecked. UpdateButtons keeps them disabled until an image is
    // loaded, and a disabled action does not react to its keys either.
    add(u"CopyDrawing"_s, u"imgToClipboard"_s, u"!!Zeichnung kopieren"_s, QKeySequence::Copy,
        [this] { m_view->CopyToClipboard(); });
    add(u"SaveDrawing"_s, u"imgSave"_s, u"!!Zeichnung speichern unter..."_s, QKeySequence::Save,
        [this] { SaveDrawing(); });
}

void DrawingPanel::SaveDrawing()
{
    // Characters that file names may not contain become underscores: "A/B:1" is suggested as
    // "A_B_1.png". An empty name stays empty instead of becoming a bare ".png".
    static const QRegularExpression notInNames(uR"re([\\/:*?"<>|])re"_s);
    QString fileName = QString(DrawingName).replace(notInNames, u"_"_s);
    if (!fileName.isEmpty())
        fileName += u".png"_s;
    if (!ExecuteSaveFileDialog(u"png"_s, TranslateText(u"!!PNG-Bild|*.png|JPEG-Bild|*.jpg;*.jpeg|Bitmap|*.bmp"_s), {},
                               TranslateText(u"!!Zeichnung speichern"_s), fileName))
        return;
    const WaitCursor waiting;
    SavePicture(m_view->RenderToGraphic(m_view->GetPictureSize()), fileName);
}

// What the views of models can do, each as far as its viewer can.
void DrawingPanel::AddModelCommands()
{
    // The flag stored with each action decides in UpdateButtons whether it is visible. Adding it
    // to the panel as well puts it into the context menu.
    const auto add = [this](ViewFlag flag, const QString &name, const QString &picture, const QString &caption) {
        QAction *action = m_toolBar->AddCommand(name, picture, caption);
        m_modelCommands.emplace_back(flag, action);
        addAction(action);
        return action;
    };
    // Each option is one bit of m_options, which must fit into 8 bits: with 5 set, switching off
    // bit 4 leaves 1. The panel keeps the value so that ShowDrawing can pass it on to the next
    // view.
    const auto makeOption = [this](QAction *action, ViewOption option) {
        action->setCheckable(true);
        connect(action, &QAction::toggled, this, Guarded([this, option](bool on) {
                    m_options = quint8(on ? m_options | option : m_options & ~option);
                    m_view->SetViewOptions(m_options);
                }));
    };
    connect(add(vfHideParts, u"HideParts"_s, u"imgHideSelected"_s, u"!!Markierte Teile ausblenden"_s),
            &QAction::triggered, this, Guarded([this] { m_view->HideSelectedParts(); }));
    QAction *showParts = AddMenuCommand(u"ShowParts"_s, u"imgVisible"_s, u"!!Markierte Teile wieder zeigen"_s);
    connect(showParts, &QAction::triggered, this, Guarded([this] { m_view->ShowSelectedParts(); }));
    m_modelCommands.emplace_back(vfHideParts, showParts);
    connect(add(vfHideParts, u"ShowAllParts"_s, u"imgShowAllParts"_s, u"!!Alle Teile zeigen"_s), &QAction::triggered,
            this, Guarded([this] { m_view->ShowAllParts(); }));
    makeOption(add(vfTransparent, u"Transparent"_s, u"imgSemiTrans"_s, u"!!Teile durchsichtig zeigen"_s),
               voTransparent);
    makeOption(add(vfZoomToMarked, u"ZoomToMarked"_s, u"imgFocus"_s, u"!!Markierte Teile groß zeigen"_s),
               voZoomToMarked);
    m_modelCommands.emplace_back(vfComments,
                                 AddMenuCommand(u"Comments"_s, u"imgNotiz"_s, u"!!Kommentare im Modell zeigen"_s));
    // Takes the action from the entry added just before, so nothing may be inserted between the
    // two statements.
    makeOption(m_modelCommands.back().second, voComments);
    connect(add(vfDetailWindow, u"Detail"_s, u"ImgDetailWindow"_s, u"!!Markierte Teile in eigenem Fenster"_s),
            &QAction::triggered, this, Guarded([this] { m_view->ShowDetailWindow(!m_view->IsDetailWindowShown()); }));
}

void DrawingPanel::AddAnimationCommands()
{
    const auto add = [this](ViewFlag flag, AnimationCommand command, const QString &name, const QString &picture,
                            const QString &caption) {
        QAction *action = m_toolBar->AddCommand(name, picture, caption);
        m_modelCommands.emplace_back(flag, action);
        connect(action, &QAction::triggered, this, Guarded([this, command] { m_view->ControlAnimation(command); }));
    };
    m_animations = Named(u"Animations"_s, new QComboBox);
    m_animations->setToolTip(TranslateText(u"!!Animation"_s));
    // UpdateButtons shows and hides the list through this action.
    m_chooseAnimation = m_toolBar->addWidget(m_animations);
    // This signal comes only when the user chooses, so filling the list in ShowDrawing starts no
    // animation.
    connect(m_animations, &QComboBox::activated, this, Guarded([this](int index) { m_view->PlayAnimation(index); }));
    add(vfUserAnimation, acToStart, u"ToStart"_s, u"imgAnimStop"_s, u"!!Animation an den Anfang"_s);
    add(vfAnimation, acBackwards, u"PlayBackwards"_s, u"imgAnimBack"_s, u"!!Animation rückwärts abspielen"_s);
    add(vfAnimation, acPause, u"Pause"_s, u"imgAnimPause"_s, u"!!Animation anhalten"_s);
    add(vfAnimation, acPlay, u"Play"_s, u"imgAnimPlay"_s, u"!!Animation abspielen"_s);
}

void DrawingPanel::ShowDrawing(const QByteArray &file, const QString &type, const std::vector<TGearLink> &links)
{
    // A view of the same type is used again; only another type costs a new one.
    if (!m_view || m_type != type)
        MakeView(type);
    // Asked for every drawing, also when the view is reused, and before the file is loaded.
    if (OnSettingsNeeded)
        OnSettingsNeeded(*m_view);
    QByteArray content = file;
    QBuffer stream(&content);
    stream.open(QIODevice::ReadOnly);
    m_view->LoadImageFromStream(stream, type);
    m_view->setVisible(!file.isEmpty()); // it would complain that there is nothing
    // The view may be new and know nothing of the options chosen earlier.
    m_view->SetViewOptions(m_options);
    m_view->SetZoom(100);
    ShowLinks(links);
    QStringList animations;
    m_view->GetAnimationNames(animations);
    // The position in this list is what PlayAnimation receives, so the names must stay in the
    // view's order.
    m_animations->clear();
    m_animations->addItems(animations);
    UpdateButtons();
}

void DrawingPanel::ShowLinks(const std::vector<TGearLink> &links)
{
    m_view->ClearLinks();
    for (const TGearLink &link : links)
        m_view->AddLink(link);
}

bool DrawingPanel::Is3D() const
{
    return m_view && m_view->GetViewFlags() & vf3D;
}

QRectF DrawingPanel::GetVisibleShare() const
{
    return m_view ? m_view->GetVisibleShare() : QRectF(0, 0, 1, 1);
}

QImage DrawingPanel::GetSeenModel() const
{
    return m_view && m_view->IsImageLoaded() ? m_view->RenderAsSeen() : QImage();
}

// An empty rectangle when the number is beyond the last link. It must not be negative, and a view
// must exist.
QRect DrawingPanel::GetSeenPlace(int link) const
{
    return link < m_view->GetLinkCount() ? m_view->GetSeenPlace(m_view->GetLink(link)) : QRect();
}

// Without such a link the given place comes back unchanged.
QRect DrawingPanel::GetPlaceFor(int link, const QRect &seen) const
{
    return link < m_view->GetLinkCount() ? m_view->GetPlaceFor(m_view->GetLink(link), seen) : seen;
}

THotSpotLinksArray DrawingPanel::GetOwnHotspots() const
{
    THotSpotLinksArray hotspots;
    if (m_view && m_view->IsImageLoaded())
        m_view->LoadHotspots(hotspots);
    return hotspots;
}

// The cast gives null for another class and also when there is no view, so both mean false.
bool DrawingPanel::HasObjects() const
{
    return qobject_cast<const Gear3D *>(m_view);
}

// A small square around the centre of the view, in image coordinates. Both offsets come from the
// width: at 800 by 600 they are 20, so the corners (379, 279) and (419, 319) are converted.
QRect DrawingPanel::GetMiddle() const
{
    const QPoint middle = m_view->rect().center();
    const QPoint corner = QPoint(m_view->width(), m_view->width()) / 40;
    return {m_view->ClientToImage(middle - corner), m_view->ClientToImage(middle + corner)};
}

void DrawingPanel::MakeView(const QString &type)
{
    // Must be read before the old view is deleted, as the focus is lost with it.
    const bool hadFocus = m_view && HasFocusWithin(m_view);
    delete m_view;
    m_type = type;
    m_view = GetGearClass(type)(this);
    m_view->setObjectName(u"Drawing"_s);
    layout()->addWidget(m_view);
    if (hadFocus) // for the keys that go on to the next sheet
        m_view->setFocus();
    m_view->OnLinkClick = [this](TGearLink *link) {
        // While the handler runs, MarkLinks does not centre the drawing, so it stays put under the
        // mouse. The flag is restored even if the handler throws.
        const QScopedValueRollback clicking(m_isClicking, true);
        if (link && OnLinkClick)
            OnLinkClick(link->Text);
    };
    m_view->OnLinkDblClick = [this](TGearLink *link) {
        if (link && OnLinkDblClick)
            OnLinkDblClick(TGearLink(*link)); // the drawing may go meanwhile
    };
    m_view->OnLinkHintTextNeeded = [this](const TGearLink &link, bool, QString &hint) {
        if (OnHint)
            hint = OnHint(link);
    };
    // Copied as it is now, while the handlers around it are looked up at each call. Setting
    // OnFrame later reaches only the next view.
    m_view->OnFrame = OnFrame;
    m_view->OnScrollPage = [this](int offset) {
        if (OnScrollPage)
            OnScrollPage(offset);
    };
    m_view->OnZoomChange = [this](int) { UpdateButtons(); };
    // Connects the new view to the overview if that is switched on.
    ShowOverview(m_showOverview->isChecked());
}

// Tells whether a link has this text, and brings it to the centre unless a click led here.
bool DrawingPanel::MarkLinks(const QString &text)
{
    if (!m_view)
        return false;
    m_view->MarkLinksByText(text);
    const TGearLink *link = m_view->FindLinkByText(text);
    if (link && !m_isClicking)
        m_view->CenterOnLink(*link);
    return link;
}

void DrawingPanel::Zoom(double factor)
{
    // Kept between 100 and the view's maximum, which must not be below 100. Zooming out from 120
    // gives 80 and thus 100; zooming in from 100 gives 150.
    m_view->SetZoom(qBound(100, qRound(m_view->GetZoom() * factor), m_view->GetMaxZoom()));
    UpdateButtons();
}

void DrawingPanel::UpdateButtons()
{
    for (QAction *command : std::as_const(m_pictureCommands))
        command->setEnabled(m_view && m_view->IsImageLoaded());
    for (const auto &[flag, command] : m_modelCommands)
        command->setVisible(m_view && m_view->IsImageLoaded() && m_view->GetViewFlags() & flag);
    // The list has entries only after ShowDrawing has made a view, so the count also protects the
    // access to m_view. A single animation needs no choice.
    m_chooseAnimation->setVisible(m_animations->count() > 1 && !(m_view->GetViewFlags() & vfUserAnimation));
    const bool canZoom = m_view && m_view->IsImageLoaded() && m_view->GetViewFlags() & vfZoom;
    m_zoomIn->setEnabled(canZoom && m_view->GetZoom() < m_view->GetMaxZoom());
    m_zoomOut->setEnabled(canZoom && m_view->GetZoom() > 100);
    m_showAll->setEnabled(m_zoomOut->isEnabled());
    m_showOverview->setEnabled(canZoom && !(m_view->GetViewFlags() & vf3D));
    // The viewers of models have their own buttons for this.
    const bool isModel = m_view && m_view->IsImageLoaded() && !(m_view->GetViewFlags() & vfZoom);
    // With nothing loaded they stay visible but disabled, since isModel and canZoom are both
    // false.
    for (QAction *action : {m_zoomIn, m_zoomOut, m_showAll, m_showOverview})
        action->setVisible(!isModel);
}

void DrawingPanel::ShowOverview(bool show)
{
    m_overview->setVisible(show);
    // The frame alone is set then; MakeView calls again once there is a view.
    if (!m_view)
        return;
    if (show)
        m_view->ShowPanWindow(m_overview);
    else
        m_view->ClosePanWindow();
    // A view made later lies above its older siblings and would cover the frame.
    m_overview->raise();
}

void DrawingPanel::resizeEvent(QResizeEvent *)
{
    const QSize size = this->size() / 4;
    const int scrollBar = style()->pixelMetric(QStyle::PM_ScrollBarExtent);
    // The frame is in no layout, so it is placed here: a quarter of each side, at the top right
    // and clear of a scroll bar. At 800 by 600 with a bar of 16 it measures 200 by 150 and starts
    // at x = 583.
    m_overview->setGeometry(QRect(rect().topRight() - QPoint(size.width() + scrollBar, 0), size));
}

#include "moc_drawing_panel.cpp"
