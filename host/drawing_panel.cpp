#include "host/drawing_panel.h"

#include "gears3d/gear_factory.h"
#include "ui/guarded.h"
#include "ui/tool_bars.h"

#include "base/translation.h"
#include "imaging/named_pictures.h"

namespace
{
QAction *AddViewAction(TCVToolBar &toolBar, const QString &name, const QString &picture, const QString &caption)
{
    auto *action = new QAction(GetNamedPicture(picture).Icon(), TranslateText(caption), &toolBar);
    action->setObjectName(name);
    toolBar.addAction(action);
    return action;
}
} // namespace

DrawingPanel::DrawingPanel(QWidget *parent)
    : QWidget(parent), m_toolBar(new TCVToolBar(nullptr, tstSmall)),
      m_zoomIn(AddViewAction(*m_toolBar, u"ZoomIn"_s, u"imgPanZoomPlus"_s, u"!!Vergrößern"_s)),
      m_zoomOut(AddViewAction(*m_toolBar, u"ZoomOut"_s, u"imgPanZoomMinus"_s, u"!!Verkleinern"_s)),
      m_showAll(AddViewAction(*m_toolBar, u"ShowAll"_s, u"imgPanExpand"_s, u"!!Ganze Zeichnung"_s)),
      m_showOverview(AddViewAction(*m_toolBar, u"ShowOverview"_s, u"imgPanMouseZoom"_s, u"!!Übersicht"_s)),
      m_overview(new QFrame(this))
{
    (new QVBoxLayout(this))->setContentsMargins({});
    m_showOverview->setCheckable(true);
    m_overview->setObjectName(u"Overview"_s);
    m_overview->setFrameStyle(QFrame::Box | QFrame::Plain);
    m_overview->hide();
    connect(m_zoomIn, &QAction::triggered, this, Guarded([this] { Zoom(1.5); }));
    connect(m_zoomOut, &QAction::triggered, this, Guarded([this] { Zoom(1 / 1.5); }));
    connect(m_showAll, &QAction::triggered, this, Guarded([this] { Zoom(0); }));
    connect(m_showOverview, &QAction::toggled, this, Guarded(this, &DrawingPanel::ShowOverview));
    UpdateButtons();
}

void DrawingPanel::ShowDrawing(const QByteArray &file, const QString &type, const std::vector<TGearLink> &links)
{
    if (!m_view || m_type != type)
        MakeView(type);
    QByteArray content = file;
    QBuffer stream(&content);
    stream.open(QIODevice::ReadOnly);
    m_view->LoadImageFromStream(stream, type);
    m_view->SetZoom(100);
    m_view->ClearLinks();
    for (const TGearLink &link : links)
        m_view->AddLink(link);
    UpdateButtons();
}

void DrawingPanel::MakeView(const QString &type)
{
    delete m_view;
    m_type = type;
    m_view = GetGearClass(type)(this);
    m_view->setObjectName(u"Drawing"_s);
    layout()->addWidget(m_view);
    m_view->OnLinkClick = [this](TGearLink *link) {
        if (link && OnLinkClick)
            OnLinkClick(link->Text);
    };
    m_view->OnLinkDblClick = [this](TGearLink *) {
        if (OnLinkDblClick)
            OnLinkDblClick();
    };
    m_view->OnLinkHintTextNeeded = [this](const TGearLink &link, bool, QString &hint) {
        if (OnHint)
            hint = OnHint(link.Text);
    };
    m_view->OnScrollPage = [this](int offset) {
        if (OnScrollPage)
            OnScrollPage(offset);
    };
    m_view->OnZoomChange = [this](int) { UpdateButtons(); };
    ShowOverview(m_showOverview->isChecked());
}

void DrawingPanel::MarkLinks(const QString &text)
{
    if (!m_view)
        return;
    m_view->MarkLinksByText(text);
    if (const TGearLink *link = m_view->FindLinkByText(text))
        m_view->CenterOnLink(*link);
}

void DrawingPanel::Zoom(double factor)
{
    m_view->SetZoom(qBound(100, qRound(m_view->GetZoom() * factor), m_view->GetMaxZoom()));
    UpdateButtons();
}

void DrawingPanel::UpdateButtons()
{
    const bool canZoom = m_view && m_view->IsImageLoaded() && m_view->GetViewFlags() & vfZoom;
    m_zoomIn->setEnabled(canZoom && m_view->GetZoom() < m_view->GetMaxZoom());
    m_zoomOut->setEnabled(canZoom && m_view->GetZoom() > 100);
    m_showAll->setEnabled(m_zoomOut->isEnabled());
    // The viewers of models have none.
    m_showOverview->setEnabled(canZoom && !(m_view->GetViewFlags() & vf3D));
}

void DrawingPanel::ShowOverview(bool show)
{
    m_overview->setVisible(show);
    if (!m_view)
        return;
    if (show)
        m_view->ShowPanWindow(m_overview);
    else
        m_view->ClosePanWindow();
    m_overview->raise();
}

void DrawingPanel::resizeEvent(QResizeEvent *)
{
    const QSize size = this->size() / 4;
    const int scrollBar = style()->pixelMetric(QStyle::PM_ScrollBarExtent);
    m_overview->setGeometry(QRect(rect().topRight() - QPoint(size.width() + scrollBar, 0), size));
}

#include "moc_drawing_panel.cpp"
