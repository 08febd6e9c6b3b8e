/*
 * Base of the views that show a drawing: it keeps the links on the drawing and lays hints and
 * messages over the control that a view sets with SetViewControl. An event filter on that control
 * follows the mouse, and from its position come the link under it, the cursor and the hint. Double
 * clicks and page scrolls are told through the event queue. Links live until ClearLinks, which
 * also counts up the generation, so that queued calls for deleted links are dropped.
 */
#include "drawings/drawing_view.h"

#include "ui/form_helpers.h"
#include "ui/guarded.h"
#include "ui/program_colors.h"

#include "base/html_snippets.h"
#include "base/program_starter.h"
#include "base/shared_file.h"
#include "base/translation.h"

namespace
{
// A text that lies over the drawing.
QLabel *MakeOverlay(QWidget *parent, const QString &name)
{
    auto *label = new QLabel(parent);
    label->setObjectName(name);
    label->setFrameStyle(QFrame::Box | QFrame::Plain);
    label->setAutoFillBackground(true);
    label->hide();
    return label;
}

void SetColors(QLabel &label, const QColor &background, const QColor &text)
{
    QPalette palette = label.palette();
    palette.setColor(label.backgroundRole(), background);
    palette.setColor(label.foregroundRole(), text);
    label.setPalette(palette);
}
} // namespace

TCVImageView::TCVImageView(QWidget *parent) : QWidget(parent), m_hint(MakeOverlay(this, u"LinkHint"_s))
{
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    m_hint->setTextFormat(Qt::RichText);
    m_hint->setMargin(2);
    // Otherwise the hint would take the mouse events from the drawing when it lies under the
    // mouse.
    m_hint->setAttribute(Qt::WA_TransparentForMouseEvents);
    // The listener is looked up when an image is needed, so it may be set after construction.
    m_hint->setResourceProvider([this](const QUrl &source) {
        return OnHtmlImageNeeded ? QVariant(OnHtmlImageNeeded(source.toString())) : QVariant();
    });
}

TCVImageView::~TCVImageView() = default;

// Links

void TCVImageView::SetParam(const QString &name, const QString &value)
{
    // An empty value removes the entry instead of storing it.
    if (value.isEmpty())
        m_params.Remove(name);
    else
        m_params.SetValue(name, value);
}

void TCVImageView::ClearLinks()
{
    m_links.clear();
    // The pointer would dangle, and a new link at the same address would pass for the one whose
    // hint is already built.
    m_hintLink = nullptr;
    ++m_generation;
    m_hint->hide();
}

int TCVImageView::AddLink(TGearLink link)
{
    // Each link is allocated by itself, so pointers to it stay valid while the list grows.
    m_links.push_back(std::make_unique<TGearLink>(std::move(link)));
    return GetLinkCount() - 1;
}

// To find further links with the same text, call it again with the index after the last hit.
TGearLink *TCVImageView::FindLinkByText(const QString &text, int startIndex) const
{
    for (int i = startIndex; i < GetLinkCount(); ++i) {
        if (GetLink(i).Text == text)
            return &GetLink(i);
    }
    return nullptr;
}

// What shows the drawing within the control.
static QWidget *SurfaceOf(QWidget *control)
{
    const auto *area = qobject_cast<QAbstractScrollArea *>(control);
    return area ? area->viewport() : control;
}

// Sets and clears marks in one pass, so links that are not in the list lose theirs.
void TCVImageView::MarkLinksInList(const QStringList &texts)
{
    const QSet<QString> wanted(texts.begin(), texts.end());
    for (const auto &link : m_links)
        link->Marked = wanted.contains(link->Text);
    if (m_control)
        SurfaceOf(m_control)->update();
}

// Does not repaint, unlike MarkLinksInList.
void TCVImageView::UnmarkAllLinks()
{
    for (const auto &link : m_links)
        link->Marked = false;
}

bool TCVImageView::MarkingMatchesList(const QStringList &texts) const
{
    // Compares both ways: a marked link missing from the list is a difference, too. Texts without
    // a link do not matter.
    const QSet<QString> wanted(texts.begin(), texts.end());
    return std::all_of(m_links.begin(), m_links.end(),
                       [&](const auto &link) { return link->Marked == wanted.contains(link->Text); });
}

TCVImageView::LinkLook TCVImageView::GetLinkLook(const TGearLink &link) const
{
    // Colour and style fall back separately: a link with only a colour of its own takes its style
    // from the view.
    if (link.Marked)
        return {link.ColorMarked.isValid() ? link.ColorMarked : ColorLinkMarkiert,
                link.LinkStyleMarked.value_or(LinkStyleMarkiert)};
    return {link.Color.isValid() ? link.Color : ColorLink, link.LinkStyle.value_or(LinkStyle)};
}

// The mouse

void TCVImageView::SetViewControl(QWidget *control)
{
    // The view owns its control, and the old one is deleted here, so the new one must be another.
    // Null just removes it. The member is changed before the deletion, so nothing called meanwhile
    // finds the old control.
    delete std::exchange(m_control, control);
    if (!control)
        return;
    layout()->addWidget(control);
    control->installEventFilter(this);
    // In a scroll area the mouse events go to the viewport, so the filter has to sit there as
    // well.
    QWidget *surface = SurfaceOf(control);
    if (surface != control)
        surface->installEventFilter(this);
    // Without tracking, moves would come only while a button is pressed, and no hint would appear.
    surface->setMouseTracking(true);
    // The new control would otherwise cover the hint, which was created earlier.
    m_hint->raise();
}

bool TCVImageView::eventFilter(QObject *watched, QEvent *event)
{
    switch (event->type()) {
    case QEvent::MouseMove:
        m_mouse = static_cast<QMouseEvent *>(event)->position().toPoint();
        Guarded([this] { UpdateLinkHint(); })();
        break;
    case QEvent::Leave:
        // A place outside the drawing, so that no link counts as being under the mouse.
        m_mouse = {-1, -1};
        m_hint->hide();
        break;
    case QEvent::MouseButtonPress: // may come without a move, when a dialog over the drawing has closed
        m_mouse = static_cast<QMouseEvent *>(event)->position().toPoint();
        break;
    case QEvent::MouseButtonDblClick:
        m_mouse = static_cast<QMouseEvent *>(event)->position().toPoint();
        // What the surface does not take comes once more, from what is around it.
        if (static_cast<QMouseEvent *>(event)->button() == Qt::LeftButton && watched == SurfaceOf(m_control))
            DblClick();
        break;
    default:
        break;
    }
    return QWidget::eventFilter(watched, event);
}

void TCVImageView::DblClick()
{
    TellLater(OnLinkDblClick, GetLinkAtCursor());
}

// Calls the listener from the event loop, once the current mouse event is done, so it may replace
// the drawing or its links. A call still waiting when the view is destroyed is dropped.
void TCVImageView::TellLater(const std::function<void(TGearLink *link)> &listener, TGearLink *link)
{
    if (!listener)
        return;
    const auto tell = [this, listener, link, generation = m_generation] {
        // Null means that no link was hit and is always told. A link is told only if ClearLinks
        // has not run since, as the pointer would be dead.
        if (!link || generation == m_generation)
            listener(link);
    };
    QMetaObject::invokeMethod(this, Guarded(tell), Qt::QueuedConnection);
}

QString TCVImageView::BuildLinkHint(const TGearLink &link) const
{
    QString hint = link.Hint;
    if (OnLinkHintTextNeeded)
        OnLinkHintTextNeeded(link, GetViewFlags() & vf3D, hint);
    // The label shows rich text, so plain text has to be converted or its special characters would
    // be read as markup.
    return hint.isEmpty() || IsHtmlSnippet(hint) ? hint : TextToHtml(hint);
}

void TCVImageView::UpdateLinkHint()
{
    if (!m_control)
        return;
    const TGearLink *link = GetLinkAtCursor();
    if (m_control->cursor().shape() != GetCursorShape())
        m_control->setCursor(GetCursorShape());
    // Text and size are worked out only when the link changes; while the mouse stays on one link,
    // the hint just moves along.
    if (link && link != m_hintLink) {
        m_hint->setText(BuildLinkHint(*link));
        m_hint->setAlignment(HintAlign | Qt::AlignVCenter);
        SetColors(*m_hint, link->HintColor.isValid() ? link->HintColor : GetProgramColor(COLOR_INFOBK),
                  link->HintFontColor.isValid() ? link->HintFontColor : GetProgramColor(COLOR_INFOTEXT));
        // Measured without wrapping first: in a view 800 wide, a hint of 500 is wrapped and one of
        // 300 stays on its line.
        m_hint->setWordWrap(false);
        m_hint->setWordWrap(m_hint->sizeHint().width() > width() / 2);
        m_hint->resize(m_hint->sizeHint().boundedTo(size()));
    }
    m_hintLink = link;
    if (!link || m_hint->text().isEmpty()) {
        m_hint->hide();
        return;
    }
    // To the left of the mouse, so that the parts that usually stand to the right of their numbers stay in view.
    int x = m_mouse.x() - m_hint->width() - 10;
    // No room on the left: with the mouse at 100 and a hint 150 wide, x is -60, so the hint goes
    // to 120, right of the mouse.
    if (x < 0)
        x = m_mouse.x() + 20;
    // Keeps the hint inside the view: at height 600 with a hint 40 high, a mouse at 590 gives 560
    // instead of 599.
    m_hint->move(qMax(0, qMin(x, width() - m_hint->width())),
                 qMax(0, qMin(m_mouse.y() + 9, height() - m_hint->height())));
    m_hint->show();
    m_hint->raise();
}

Qt::CursorShape TCVImageView::GetCursorShape() const
{
    return GetLinkAtCursor() ? Qt::PointingHandCursor : Qt::ArrowCursor;
}

void TCVImageView::ShowContextMenu()
{
    if (!m_control)
        return;
    // Made up from the last known mouse position, so the control opens its menu as after a right
    // click.
    QContextMenuEvent event(QContextMenuEvent::Mouse, m_mouse, QCursor::pos());
    QCoreApplication::sendEvent(m_control, &event);
}

void TCVImageView::FireZoomChange()
{
    if (OnZoomChange)
        OnZoomChange(GetZoom());
}

void TCVImageView::FireScrollPage(int offset)
{
    if (OnScrollPage) // later, as for TellLater
        QMetaObject::invokeMethod(this, Guarded([listener = OnScrollPage, offset] { listener(offset); }),
                                  Qt::QueuedConnection);
}

// Messages

void TCVImageView::ShowLoadingIndicator()
{
    // Calls do not add up: however often it was shown, hiding it once removes it.
    if (m_loading)
        return;
    m_loading = MakeOverlay(this, u"Loading"_s);
    m_loading->setText(TranslateText(u"!!Laden..."_s));
    m_loading->setAlignment(Qt::AlignCenter);
    m_loading->setMargin(fontMetrics().height() / 2);
    m_loading->adjustSize();
    if (IsControlShowing(this)) {
        m_loading->move(rect().center() - m_loading->rect().center());
        m_loading->raise();
    } else {
        // A view that is not on screen cannot show a child, so the label becomes a window of its
        // own.
        m_loading->setWindowFlags(Qt::ToolTip);
        CenterOverActiveForm(m_loading);
    }
    m_loading->show();
    UpdateMainFormNow();
}

void TCVImageView::HideLoadingIndicator()
{
    delete std::exchange(m_loading, nullptr);
}

void TCVImageView::ShowMessagePanel(const QString &html)
{
    if (!m_message) {
        // Created at first use; the layout then makes it a child of this view, which deletes it.
        m_message = new QLabel;
        m_message->setObjectName(u"Message"_s);
        m_message->setTextFormat(Qt::RichText);
        m_message->setAlignment(Qt::AlignCenter);
        m_message->setWordWrap(true);
        m_message->setMargin(fontMetrics().height());
        m_message->setTextInteractionFlags(Qt::LinksAccessibleByMouse | Qt::LinksAccessibleByKeyboard);
        connect(m_message, &QLabel::linkActivated, this, Guarded([](const QString &link) {
                    if (IsHttpUrl(link)) // the catalogue's author names it, maybe a stranger
                        ProgramLauncher::OpenDocument(link);
                }));
        layout()->addWidget(m_message);
    }
    m_message->setText(html);
    m_message->show();
    // Message and control share the layout, so only one of them is visible at a time.
    if (m_control)
        m_control->hide();
}

void TCVImageView::HideMessagePanel()
{
    if (m_message)
        m_message->hide();
    if (m_control)
        m_control->show();
}

void TCVImageView::ShowViewerMissingPanel(const QString &viewerName, const QString &downloadLink,
                                          const QString &downloadCaption)
{
    ShowMessagePanel(BuildViewerMissingHtml(viewerName, downloadLink, downloadCaption));
    // Comes second, because ShowMessagePanel creates the label if there is none yet.
    m_message->setToolTip(downloadLink);
}

QString BuildViewerMissingHtml(const QString &viewerName, const QString &downloadLink, const QString &downloadCaption)
{
    const QString message =
        WideFormatText(TranslateText(u"!!Zum Anzeigen der Zeichnung installieren<br>Sie bitte den %s."_s),
                       {TranslateText(viewerName)});
    if (!IsHttpUrl(downloadLink))
        return u"<html><p align=\"center\">%1<br></p></html>"_s.arg(message);
    // All four texts are filled in at once, so a "%20" in the link is not taken for a placeholder.
    // Escaping keeps a quotation mark from ending the attribute.
    return u"<html><p align=\"center\">%1<br> %2 <a href=\"%3\">%4</a></p></html>"_s.arg(
        message, TranslateText(u"!!Download unter"_s), downloadLink.toHtmlEscaped(), downloadCaption.toHtmlEscaped());
}

// Pictures

void TCVImageView::SaveImageToFile(const QString &fileName, int /*maxSize*/)
{
    // The maximum size is ignored here; the picture is asked for at 2000 x 2000. A null picture
    // leaves no file.
    const QImage picture = RenderToGraphic({2000, 2000});
    if (!picture.isNull())
        SavePicture(picture, fileName);
}

void TCVImageView::CopyToClipboard()
{
    const QImage picture = RenderToGraphic({500, 500});
    if (!picture.isNull())
        QGuiApplication::clipboard()->setImage(picture);
}

void SavePicture(const QImage &picture, const QString &fileName)
{
    const QString ext = LowerCaseText(GetFileExtWithoutDot(fileName));
    // Any other extension gets BMP data: "plan.tif" would hold a bitmap.
    const char *format = ext == "png"_L1 ? "png" : ext == "jpg"_L1 || ext == "jpeg"_L1 ? "jpg" : "bmp";
    // Only PNG keeps transparency; for the other formats the alpha channel is dropped.
    const QImage written = qstrcmp(format, "png") ? picture.convertToFormat(QImage::Format_RGB888) : picture;
    ReplaceAtomically(fileName, [&](QIODevice &device) {
        if (!written.save(&device, format))
            throw EWriteError(fileName);
    });
}

#include "moc_drawing_view.cpp"
