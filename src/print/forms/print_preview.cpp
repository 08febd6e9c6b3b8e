/*
 * Shows the pages of a print source on the screen, with zoom, rulers and several ways to turn
 * pages. The form holds the current page and the zoom; a change of either goes through
 * RefreshPage, which resizes the paint box, asks it for a new picture and brings rulers, scroll
 * bar and buttons up to date. The paint box draws the page into an image from a timer, and its
 * paint event merely copies that image. Rulers and page share one conversion from lengths to
 * pixels, which keeps them aligned.
 */
#include "print/forms/print_preview.h"

#include "base/translation.h"
#include "imaging/named_pictures.h"
#include "print/printer_settings.h"
#include "ui/form_helpers.h"
#include "ui/tool_bars.h"

#include <QMouseEvent>
#include <QScrollArea>
#include <QScrollBar>
#include <QStatusBar>
#include <QTimer>

namespace
{
// ZoomIn and ZoomOut test these limits only before a step, so both must be values that the steps
// hit exactly: 25, 50, 75, 100, 150 and so on to 400.
constexpr int SmallestZoom = 25;
constexpr int LargestZoom = 400;
// Has to fit into the border that RefreshPage adds around the page, or the shadow is cut off.
constexpr int ShadowWidth = 3;
} // namespace

TCVPrinterBasicPreview::TCVPrinterBasicPreview(const PrintSource &source, double dpiX, double dpiY)
    : m_source(source), m_dpiX(dpiX), m_dpiY(dpiY), m_defaultPaper(GetPrinterPaperSize(GetDefaultPrinterName()))
{
}

// In the logical pixels of widgets, at the current zoom; whoever needs real pixels multiplies by
// the device's ratio.
QSize TCVPrinterBasicPreview::GetPagePixels(int index) const
{
    const QSize sheet = m_source.GetPageSize(index, m_defaultPaper);
    return {int(ToDeviceX(sheet.width())), int(ToDeviceY(sheet.height()))};
}

void TCVPrinterBasicPreview::PaintPage(int index, QPainter &painter)
{
    // In the pixels that the screen really has, or lines would differ in width.
    const double ratio = painter.device()->devicePixelRatioF();
    painter.save();
    painter.scale(1 / ratio, 1 / ratio);
    // The painter is scaled down by the ratio and the resolution raised by it, so the size stays
    // the same. With 96 dpi, a ratio of 1.5 and a zoom of 75 the canvas works at 96 * 1.5 * 0.75 =
    // 108 dpi.
    PrintCanvas canvas(painter, m_pictures, m_dpiX * ratio * Zoom / 100, m_dpiY * ratio * Zoom / 100);
    canvas.SetPreview(true);
    m_source.PaintPage(index, canvas);
    painter.restore();
}

// Shows a picture of the page. It is made between events, not while the window is painted: a drawing can take its time,
// and may wait for another program.
class TFormCVVakPreview::PaintBox : public QWidget
{
public:
    explicit PaintBox(TFormCVVakPreview &form) : m_form(form)
    {
        setObjectName(u"PaintBox"_s);
        // Without tracking, moves would arrive only while a button is held, and the markers on the
        // rulers would stand still.
        setMouseTracking(true);
    }

    void ShowPage()
    {
        // Until the new picture is ready an empty white sheet of the new size is shown, not the
        // page before.
        m_picture = {};
        PictureIsDue();
        update();
    }

protected:
    void paintEvent(QPaintEvent *) override
    {
        const QRect page({}, m_form.m_output.GetPagePixels(m_form.m_page));
        QPainter painter(this);
        painter.fillRect(page.translated(ShadowWidth, ShadowWidth), Qt::black);
        painter.fillRect(page, Qt::white);
        painter.drawImage(QPoint(), m_picture);
        // The new picture carries the new ratio, so the repaint after it asks no more and this
        // does not go round in circles.
        if (!m_picture.isNull() && m_picture.devicePixelRatio() != devicePixelRatioF()) // on another screen now
            PictureIsDue();
    }
    void mouseReleaseEvent(QMouseEvent *event) override
    {
        // On a release, buttons() no longer contains the released one; anything left means that
        // another is still held.
        if (event->modifiers() != Qt::NoModifier || event->buttons() != Qt::NoButton)
            return;
        if (event->button() == Qt::LeftButton)
            m_form.ZoomIn();
        else if (event->button() == Qt::RightButton)
            m_form.ZoomOut();
    }

private:
    void PictureIsDue()
    {
        // Several requests before the timer fires lead to one picture, because only the first
        // finds the flag unset.
        if (!std::exchange(m_isDue, true))
            QTimer::singleShot(0, this, Guarded([this] { MakePicture(); }));
    }
    void MakePicture()
    {
        // A drawing that waits may process events and so let the timer fire in here again. Leaving
        // at once loses nothing: m_isDue stays set, and the loop of the outer call goes round once
        // more.
        if (m_isBusy)
            return;
        m_isBusy = true;
        // Also resets the flag when the drawing throws; otherwise no picture would be made from
        // then on.
        const auto done = qScopeGuard([this] { m_isBusy = false; });
        while (std::exchange(m_isDue, false)) { // people turn pages while a drawing is waited for
            const double ratio = devicePixelRatioF();
            // A page of 600 x 800 at a ratio of 1.5 gets 900 x 1200 real pixels. With the ratio
            // set on the image, painters still count 600 x 800 on it.
            QImage picture(m_form.m_output.GetPagePixels(m_form.m_page) * ratio, QImage::Format_RGB32);
            picture.setDevicePixelRatio(ratio);
            picture.fill(Qt::white);
            QPainter painter(&picture);
            m_form.m_output.PaintPage(m_form.m_page, painter);
            // The painter has to let go of the image before it is moved away.
            painter.end();
            m_picture = std::move(picture);
        }
        update();
    }

    TFormCVVakPreview &m_form;
    QImage m_picture;
    bool m_isDue = false;
    bool m_isBusy = false;
};

// Counts millimetres or tenths of an inch. The one at the top also has the corner, with the unit.
class TFormCVVakPreview::Ruler : public QWidget
{
public:
    Ruler(TFormCVVakPreview &form, Qt::Orientation orientation) : m_form(form), m_orientation(orientation)
    {
        setObjectName(IsTop() ? u"pb_Top"_s : u"pb_Left"_s);
    }

    void SetInch(bool inch)
    {
        m_inch = inch;
        update();
    }
    // Where the mouse is in the window with the page; -1: elsewhere.
    void SetMarker(int marker)
    {
        // Mouse moves come in great numbers, and many leave one of the two coordinates as it was.
        if (std::exchange(m_marker, marker) != marker)
            update();
    }

    // The thickness follows the font, so changeEvent has to report a new font to the layout.
    QSize sizeHint() const override
    {
        const int textSize = IsTop() ? fontMetrics().height() : fontMetrics().horizontalAdvance(u"0000"_s);
        const int thickness = textSize + ScaleToDpi(12);
        return {thickness, thickness};
    }

protected:
    void paintEvent(QPaintEvent *) override
    {
        QPainter painter(this);
        // The top ruler also lies above the left one. Its zero is moved by the width of that one,
        // to stand over the left edge of the page.
        const int start = IsTop() ? m_form.m_leftRuler->width() : 0;
        const QRect rest = rect().adjusted(start, 0, 0, 0);
        painter.setPen(palette().color(QPalette::WindowText));
        if (IsTop())
            painter.drawText(QRect(0, 0, start, height()), Qt::AlignCenter, m_inch ? u"inch"_s : u"cm"_s);
        DrawEdge(painter, start);
        // Keeps marker and ticks out of the corner. It is set before the painter is moved, since
        // rest counts from the widget's own edge.
        painter.setClipRect(rest);
        painter.translate(start, 0);
        // Drawn before the ticks, so that these and the numbers stay legible on top of it.
        if (m_marker >= 0) {
            painter.setPen(QPen(palette().color(QPalette::Highlight), 2));
            DrawAcross(painter, m_marker, ScaleToDpi(18));
        }
        // DrawEdge and the marker have changed the pen.
        painter.setPen(palette().color(QPalette::WindowText));
        DrawTicks(painter, (IsTop() ? width() : height()) - start);
    }

private:
    bool IsTop() const { return m_orientation == Qt::Horizontal; }
    int Edge() const { return (IsTop() ? height() : width()) - 3; }
    // Lengths are in tenths of a millimetre: 10 units are 100 of them in centimetre mode and 254
    // in inch mode. At 96 dpi and a zoom of 100 that makes 37 and 96 pixels.
    int RulerPos(int unit) const
    {
        const double length = unit * 10 * (m_inch ? 2.54 : 1);
        return int(IsTop() ? m_form.m_output.ToDeviceX(length) : m_form.m_output.ToDeviceY(length));
    }
    // How many units there are from tick to tick; 0: no room for any.
    int GetStep() const
    {
        // Converted to 96 dpi, so that the limits hold on any screen. Centimetres there have 37
        // pixels at a zoom of 100 and a tick for each unit, 18 at 50 and one for every second, 9
        // at 25 and one for every fourth.
        const double tenUnits = RulerPos(10) * 96.0 / logicalDpiX();
        return tenUnits > 25 ? 1 : tenUnits > 10 ? 2 : tenUnits > 5 ? 4 : tenUnits > 2 ? 10 : 0;
    }
    // How many units there are from number to number, so that they stay apart.
    int GetLabelStep() const
    {
        const int room = IsTop() ? fontMetrics().horizontalAdvance(u"000"_s) : fontMetrics().height();
        // If a number needs 21 pixels and the zoom is 25 at 96 dpi, 10 units offer 9 pixels, 20
        // offer 18 and 50 offer 47, so every fifth centimetre gets its number. All steps are
        // multiples of ten, as DrawTicks divides by ten for the text.
        for (int step : {10, 20, 50}) {
            if (RulerPos(step) >= room)
                return step;
        }
        return 100;
    }
    static int GetTickLength(int unit)
    {
        if (unit >= 1000)
            return unit % 40 == 0 ? 12 : unit % 10 == 0 ? 8 : 5;
        return unit % 10 == 0 ? 12 : unit % 5 == 0 ? 8 : 5;
    }

    void DrawEdge(QPainter &painter, int start) const
    {
        const QColor grey = palette().color(QPalette::Mid);
        if (IsTop()) {
            // Starting two pixels early joins these lines to the two at the right edge of the left
            // ruler.
            painter.drawLine(start - 2, height() - 1, width(), height() - 1);
            painter.setPen(grey);
            painter.drawLine(start - 2, height() - 2, width(), height() - 2);
        } else {
            painter.drawLine(width() - 1, 0, width() - 1, height());
            painter.setPen(grey);
            painter.drawLine(width() - 2, 0, width() - 2, height());
        }
    }
    void DrawAcross(QPainter &painter, int place, int length) const
    {
        if (IsTop())
            painter.drawLine(place, Edge() - length, place, Edge());
        else
            painter.drawLine(Edge() - length, place, Edge(), place);
    }
    void DrawTicks(QPainter &painter, int length) const
    {
        const int step = GetStep();
        const int labelStep = GetLabelStep();
        const QScrollArea &area = *m_form.m_scrollBox;
        const int scrolled = (IsTop() ? area.horizontalScrollBar() : area.verticalScrollBar())->value();
        // A step of 0 must not enter the loop, which would divide by it. The loop ends because
        // places grow with the unit.
        for (int unit = 0; step > 0; ++unit) {
            // Scrolled by 100 pixels, at 96 dpi and a zoom of 100, unit 30 lies at 113 - 100 = 13
            // and is labelled 3.
            const int place = RulerPos(unit) - scrolled;
            if (place > length)
                return;
            if (place < 0)
                continue;
            if (unit % step == 0)
                DrawAcross(painter, place, ScaleToDpi(GetTickLength(unit)));
            if (unit % labelStep == 0)
                DrawLabel(painter, place, QString::number(unit / 10));
        }
    }
    void DrawLabel(QPainter &painter, int place, const QString &text) const
    {
        // Larger than any number needs; the alignment pushes the text into the corner next to its
        // tick.
        constexpr int room = 100;
        if (IsTop())
            painter.drawText(QRect(place + 3, Edge() - ScaleToDpi(7) - room, room, room),
                             Qt::AlignLeft | Qt::AlignBottom, text);
        else
            painter.drawText(QRect(Edge() - ScaleToDpi(8) - room, place, room, room), Qt::AlignRight | Qt::AlignTop,
                             text);
    }

    TFormCVVakPreview &m_form;
    const Qt::Orientation m_orientation;
    bool m_inch = false;
    int m_marker = -1;
};

// The paint box and the rulers get the form while it is still being built, so their constructors
// may only keep the reference.
TFormCVVakPreview::TFormCVVakPreview(QObject *owner, const PrintSource &source)
    : TVakForm(owner), m_output(source, logicalDpiX(), logicalDpiY()),
      m_toolBar(Named(u"toolBar"_s, new TCVToolBar(nullptr, tstSmall))),
      m_scrollBox(Named(u"ScrollBox"_s, new QScrollArea)), m_paintBox(new PaintBox(*this)),
      m_leftRuler(new Ruler(*this, Qt::Vertical)), m_topRuler(new Ruler(*this, Qt::Horizontal)),
      m_note(Named(u"lblNote"_s, new QLabel)), m_zoomText(Named(u"lblZoom"_s, new QLabel)),
      m_pageText(Named(u"lblPage"_s, new QLabel)), m_scrollBar(Named(u"Scrollbar"_s, new QScrollBar(Qt::Horizontal)))
{
    setObjectName(u"FormCVVakPreview"_s);
    setWindowFlag(Qt::WindowMaximizeButtonHint);
    AddButton(u"btnPrint"_s, u"ImgPrinter"_s, u"!!Drucken..."_s, [this] {
        OnAction(*this, false);
    })->setShortcut(QKeySequence::Print);
    m_toolBar->addSeparator();
    m_zoomIn = AddButton(u"btnZoomIn"_s, u"ImgZoomPlus"_s, u"!!Zoom+"_s, [this] { ZoomIn(); });
    m_zoomOut = AddButton(u"btnZoomOut"_s, u"ImgZoomMinus"_s, u"!!Zoom-"_s, [this] { ZoomOut(); });
    m_toolBar->addSeparator();
    m_first = AddButton(u"btnFirst"_s, u"ImgBackModul"_s, u"!!Erste Seite"_s, [this] { ShowPage(0); });
    m_previous = AddButton(u"btnPrevious"_s, u"ImgBack"_s, u"!!Vorherige Seite"_s, [this] { ShowPage(m_page - 1); });
    m_next = AddButton(u"btnNext"_s, u"ImgForward"_s, u"!!Nächste Seite"_s, [this] { ShowPage(m_page + 1); });
    m_last = AddButton(u"btnLast"_s, u"ImgForwardModul"_s, u"!!Letzte Seite"_s,
                       [this] { ShowPage(m_output.GetPageCount() - 1); });
    m_toolBar->addSeparator();
    AddButton(u"btnPDF"_s, u"ImgPDF"_s, u"!!PDF erzeugen"_s, [this] { OnAction(*this, true); });
    QAction *close = AddButton(u"btnClose"_s, u"ImgCloseBtn"_s, u"!!Schließen"_s, [this] { reject(); });
    static_cast<QToolButton *>(m_toolBar->widgetForAction(close))->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);

    m_scrollBox->setFrameShape(QFrame::NoFrame);
    m_scrollBox->setBackgroundRole(QPalette::Mid);
    m_scrollBox->setWidget(m_paintBox);
    m_scrollBox->viewport()->setMouseTracking(true);
    for (QWidget *watched : {m_scrollBox->viewport(), static_cast<QWidget *>(m_paintBox)})
        watched->installEventFilter(this);
    // The rulers subtract the scrolled distance when they paint, so each scrolling has to repaint
    // them.
    for (const QScrollBar *bar : {m_scrollBox->horizontalScrollBar(), m_scrollBox->verticalScrollBar()})
        connect(bar, &QScrollBar::valueChanged, this, [this] {
            m_leftRuler->update();
            m_topRuler->update();
        });

    auto *status = Named(u"stbMain"_s, new QStatusBar);
    m_note->setWordWrap(true);
    m_note->setMargin(ScaleToDpi(6));
    m_note->hide();
    m_scrollBar->setFocusPolicy(Qt::StrongFocus);
    // A click beside the handle turns one page; Qt's default would be ten.
    m_scrollBar->setPageStep(1);
    status->addWidget(m_zoomText);
    status->addWidget(m_pageText);
    status->addWidget(m_scrollBar, 1);
    connect(m_scrollBar, &QScrollBar::valueChanged, this, Guarded([this](int page) { ShowPage(page); }));

    auto *page = new QGridLayout;
    page->setSpacing(0);
    page->addWidget(m_topRuler, 0, 0, 1, 2);
    page->addWidget(m_leftRuler, 1, 0);
    page->addWidget(m_scrollBox, 1, 1);
    page->setColumnStretch(1, 1);
    page->setRowStretch(1, 1);
    auto *layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->setSpacing(0);
    layout->addWidget(m_toolBar);
    layout->addWidget(m_note);
    layout->addLayout(page, 1);
    layout->addWidget(status);
    // Only the American system gets inches; the British one, which Qt tells apart, gets
    // centimetres.
    SetInchRulers(QLocale::system().measurementSystem() == QLocale::ImperialUSSystem);
    ResizeToText(130, 60);
    PrepareLayout();
    m_scrollBox->setFocus();
    // Set directly, as there is no middle to keep yet, and before RefreshPage, which computes the
    // page size from it.
    m_output.Zoom = 75;
    RefreshPage();
}

QAction *TFormCVVakPreview::AddButton(const QString &name, const QString &picture, const QString &hint,
                                      std::function<void()> click)
{
    auto *action = new QAction(GetNamedPicture(picture).Icon(), hint, this);
    action->setObjectName(name);
    connect(action, &QAction::triggered, this, Guarded([click = std::move(click)] { click(); }));
    m_toolBar->addAction(action);
    return action;
}

void TFormCVVakPreview::ShowNote(const QString &text)
{
    m_note->setText(text);
    m_note->setVisible(!text.isEmpty());
}

void TFormCVVakPreview::SetInchRulers(bool inch)
{
    m_leftRuler->SetInch(inch);
    m_topRuler->SetInch(inch);
}

// What was in the middle stays there.
void TFormCVVakPreview::SetZoom(int zoom)
{
    // Scrolled to 200 in a window of 400, the middle is at 400, which is 4 for each percent of
    // zoom 100. At 150 it lies at 600, and the bar goes to 600 - 200 = 400.
    QScrollBar *bars[] = {m_scrollBox->horizontalScrollBar(), m_scrollBox->verticalScrollBar()};
    double middles[2];
    for (int i = 0; i < 2; ++i)
        middles[i] = (bars[i]->value() + bars[i]->pageStep() / 2.0) / m_output.Zoom;
    m_output.Zoom = zoom;
    // Has to come before the bars are set: it resizes the page and with it their ranges, which
    // would otherwise cut the new values.
    RefreshPage();
    for (int i = 0; i < 2; ++i)
        bars[i]->setValue(int(middles[i] * zoom - bars[i]->pageStep() / 2.0));
}

void TFormCVVakPreview::ZoomIn()
{
    if (m_output.Zoom < LargestZoom)
        SetZoom(m_output.Zoom + (m_output.Zoom >= 100 ? 50 : 25));
}

void TFormCVVakPreview::ZoomOut()
{
    // At exactly 100 the step down is 25 but the step up is 50, so both directions pass through
    // the same values.
    if (m_output.Zoom > SmallestZoom)
        SetZoom(m_output.Zoom - (m_output.Zoom > 100 ? 50 : 25));
}

void TFormCVVakPreview::ShowPage(int index)
{
    // Callers may go past either end: on the first page, the one before is -1 and becomes 0. The
    // inner max keeps the upper limit from falling below the lower one when there are no pages,
    // which std::clamp does not allow.
    const int page = std::clamp(index, 0, std::max(0, m_output.GetPageCount() - 1));
    if (std::exchange(m_page, page) != page)
        RefreshPage();
}

void TFormCVVakPreview::RefreshPage()
{
    constexpr int border = 10;
    const int count = m_output.GetPageCount();
    m_paintBox->resize(m_output.GetPagePixels(m_page) + QSize(border, border));
    m_paintBox->ShowPage();
    m_leftRuler->update();
    m_topRuler->update();
    {
        // The bar's signal leads to ShowPage; a new range or value set here must not turn the page
        // in the middle of a refresh.
        const QSignalBlocker blocker(m_scrollBar);
        m_scrollBar->setRange(0, std::max(0, count - 1));
        m_scrollBar->setValue(m_page);
    }
    m_first->setEnabled(m_page > 0);
    m_previous->setEnabled(m_page > 0);
    m_next->setEnabled(m_page < count - 1);
    m_last->setEnabled(m_page < count - 1);
    m_zoomIn->setEnabled(m_output.Zoom < LargestZoom);
    m_zoomOut->setEnabled(m_output.Zoom > SmallestZoom);
    m_zoomText->setText(u"%1 %"_s.arg(m_output.Zoom));
    m_pageText->setText(u"%1 / %2"_s.arg(m_page + 1).arg(count));
}

// Touch pads send many small turns.
void TFormCVVakPreview::TurnByWheel(int delta)
{
    constexpr int notch = 120;
    m_wheelDelta += delta;
    // Three turns of 50 add up to 150: one page, and 30 are kept for the next turn. Division
    // rounds towards zero, so -150 likewise gives -1 and leaves -30. A positive turn goes back.
    const int pages = m_wheelDelta / notch;
    m_wheelDelta -= pages * notch;
    ShowPage(m_page - pages);
}

void TFormCVVakPreview::SetMarker(QPoint place)
{
    m_leftRuler->SetMarker(place.y());
    m_topRuler->SetMarker(place.x());
}

void TFormCVVakPreview::changeEvent(QEvent *event)
{
    TVakForm::changeEvent(event);
    if (event->type() == QEvent::FontChange) {
        m_leftRuler->updateGeometry();
        m_topRuler->updateGeometry();
    }
}

// For the page and what is around it.
bool TFormCVVakPreview::eventFilter(QObject *watched, QEvent *event)
{
    switch (event->type()) {
    case QEvent::Wheel:
        TurnByWheel(static_cast<QWheelEvent *>(event)->angleDelta().y());
        // Ends the event here, or the scroll area would scroll as well as turn the page.
        return true;
    case QEvent::MouseMove:
        // The event may come from the paint box, which moves when scrolled; the rulers need the
        // place within the viewport.
        SetMarker(
            m_scrollBox->viewport()->mapFromGlobal(static_cast<QMouseEvent *>(event)->globalPosition().toPoint()));
        break;
    case QEvent::Leave:
        SetMarker({-1, -1});
        break;
    default:
        break;
    }
    return TVakForm::eventFilter(watched, event);
}

#include "moc_print_preview.cpp"
