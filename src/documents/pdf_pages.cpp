/*
 * Extends QPdfView by search marks, text selection and a reading place that outlasts zooming and
 * resizing. GetPlaces works out where the pages lie, GetPlace turns that into a transform from
 * page points to the viewport, and painting, searching and the mouse all go through it, the mouse
 * in reverse. The reading place is a page with a fraction of its height: scrolling records it, and
 * KeepPlace restores it after a change of layout.
 */
#include "documents/pdf_pages.h"

#include <QPdfLink>
#include <QPdfSearchModel>
#include <QScopedValueRollback>
#include <QScreen>
#include <QScrollBar>

PdfPages::PdfPages(QPdfDocument &document, QWidget *parent)
    : QPdfView(parent), m_document(document), m_search(new QPdfSearchModel(this))
{
    setPageMode(PageMode::MultiPage);
    // Pages as wide as the view would else be too high with the bar and not high enough without it, for ever.
    setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOn);
    setDocument(&m_document);
    m_search->setDocument(&m_document);
    viewport()->setCursor(Qt::IBeamCursor);
    connect(&m_document, &QPdfDocument::statusChanged, this, [this] {
        // The next document can meet the same width and zoom, for which GetPlaces would return the
        // old places.
        m_places.clear();
        m_selection.reset();
        m_search->setSearchString({}); // forgets what it found in another document
        m_foundPage = m_found = -1;
        m_top = {};
        m_currentPage = 0;
    });
    connect(verticalScrollBar(), &QScrollBar::valueChanged, this, &PdfPages::HasScrolled);
}

// Places

// The view keeps this to itself.
const std::vector<QRect> &PdfPages::GetPlaces() const
{
    // The places are kept until the width or the zoom changes; 0 stands for fitted pages. They
    // have to agree with the layout of QPdfView, or marks and clicks miss the text.
    const bool isFitted = zoomMode() != ZoomMode::Custom;
    const std::pair wanted(viewport()->width(), isFitted ? 0 : zoomFactor());
    if (!m_places.empty() && wanted == m_placesFor)
        return m_places;
    m_placesFor = wanted;
    m_places.clear();
    const QMargins margins = documentMargins();
    const double dotsPerPoint = QGuiApplication::primaryScreen()->logicalDotsPerInch() / 72;
    int widest = 0;
    int top = margins.top();
    for (int page = 0; page < m_document.pageCount(); ++page) {
        const QSizeF points = m_document.pagePointSize(page);
        // A page of 600 by 900 points at 96 dots per inch is 800 by 1200 pixels. Fitted into 412
        // pixels with margins of 6, it is multiplied by 400 / 800 and becomes 400 by 600.
        QSize size = (points * dotsPerPoint * (isFitted ? 1 : zoomFactor())).toSize();
        if (isFitted)
            size *= double(viewport()->width() - margins.left() - margins.right()) / qMax(1, size.width());
        m_places.emplace_back(QPoint(0, top), size);
        widest = qMax(widest, size.width());
        top += size.height() + pageSpacing();
    }
    // Pages are centred in the viewport, or in the widest page with its margins if that needs
    // more. This takes a second pass, as the widest is known only after the first.
    const int width = qMax(widest + margins.left() + margins.right(), viewport()->width());
    for (QRect &place : m_places)
        place.moveLeft((width - place.width()) / 2);
    return m_places;
}

QTransform PdfPages::GetPlace(int page) const
{
    // Callers must make sure that the page exists and that OnRotationsNeeded is set, which is
    // called without a test.
    const QRect &place = GetPlaces().at(size_t(page));
    const QSizeF points = m_document.pagePointSize(page);
    const double width = points.width();
    const double height = points.height();
    QTransform turned;
    // Width and height are those of the page as it is seen, turned. At 90 a point (x, y) goes to
    // (height - y, x): on a page seen as 842 by 595 points, (100, 200) goes to (395, 100).
    switch (OnRotationsNeeded().value(page)) {
    case 90:
        turned = {0, 1, -1, 0, height, 0};
        break;
    case 180:
        turned = {-1, 0, 0, -1, width, height};
        break;
    case 270:
        turned = {0, -1, 1, 0, width - height, height};
        break;
    default:
        break;
    }
    // The leftmost is applied first: turning in points, then scaling to pixels, then moving by the
    // page's place less what is scrolled away.
    return turned * QTransform::fromScale(place.width() / width, place.height() / height) *
           QTransform::fromTranslate(place.left() - horizontalScrollBar()->value(),
                                     place.top() - verticalScrollBar()->value());
}

int PdfPages::GetPageAt(int y) const
{
    // The gap below a page counts as part of it, and what lies below the last page as the last.
    // Without pages the result is -1, so callers test for that first.
    const auto &places = GetPlaces();
    const auto page = std::find_if(places.begin(), places.end(), [&](const QRect &place) {
        return place.bottom() + pageSpacing() >= y + verticalScrollBar()->value();
    });
    return int(qMin(page - places.begin(), std::ssize(places) - 1));
}

void PdfPages::ShowPlace(int page, const QRectF &place)
{
    const QRect shown = GetPlace(page).mapRect(place).toAlignedRect();
    if (!viewport()->rect().contains(shown)) {
        // The middle of the place comes to the middle of the width and a third down the height.
        // With a viewport 900 high, the bar at 2000 and the place at 1500, the bar goes to 2000 +
        // 1500 - 300 = 3200, and the place is then at 300.
        horizontalScrollBar()->setValue(horizontalScrollBar()->value() + shown.center().x() - viewport()->width() / 2);
        verticalScrollBar()->setValue(verticalScrollBar()->value() + shown.center().y() - viewport()->height() / 3);
    }
    viewport()->update();
}

void PdfPages::HasScrolled()
{
    // While the layout changes, the bar moves without the reader; recording that would lose the
    // place KeepPlace is to restore.
    if (m_keepsPlace || m_document.pageCount() == 0)
        return;
    const int page = GetPageAt(0);
    const QRect &place = GetPlaces().at(size_t(page));
    // With the page's top at 1200, a height of 600 and the bar at 1500, the fraction is 0.5. If
    // the page later starts at 2400 and is 1200 high, ScrollTo sets the bar to 3000.
    m_top = {page, double(verticalScrollBar()->value() - place.top()) / qMax(1, place.height())};
    // The current page is the one a third down the view, not the one whose last lines are still at
    // the top.
    m_currentPage = GetPageAt(viewport()->height() / 3);
    if (OnPageChanged)
        OnPageChanged();
}

void PdfPages::ScrollTo(const std::pair<int, double> &top)
{
    const QRect &place = GetPlaces().at(size_t(top.first));
    verticalScrollBar()->setValue(place.top() + qRound(top.second * place.height()));
}

void PdfPages::ShowPage(int page)
{
    if (page < 0 || page >= m_document.pageCount())
        return;
    // Moving the bar runs HasScrolled, which sets the same fields from where the bar could really
    // go. So they have to be set after it.
    ScrollTo({page, 0});
    m_top = {page, 0}; // also before the view has its size, and for the last pages, which fill it together
    m_currentPage = page;
    if (OnPageChanged)
        OnPageChanged();
}

void PdfPages::KeepPlace(const std::function<void()> &change)
{
    // Stays set during ScrollTo too, so that rounding does not shift the place a little with each
    // change.
    const QScopedValueRollback keeps(m_keepsPlace, true);
    change();
    if (m_document.pageCount() > 0)
        ScrollTo(m_top);
}

void PdfPages::resizeEvent(QResizeEvent *event)
{
    KeepPlace([&] { QPdfView::resizeEvent(event); });
}

// Searching

bool PdfPages::Find(const QString &text, bool backwards)
{
    const int count = m_document.pageCount();
    if (text != m_search->searchString()) {
        m_search->setSearchString(text);
        m_foundPage = -1;
    }
    // Comes before the return, so that an empty text also removes the old marks.
    viewport()->update();
    if (text.isEmpty() || count == 0)
        return false;
    int page = m_foundPage < 0 ? GetPageAt(0) : m_foundPage;
    // Chosen so that the first step below leads to hit 0 when searching forwards, and to -1
    // backwards, which no page has, so that the search moves on to the page before.
    qsizetype place = m_foundPage < 0 ? (backwards ? 0 : -1) : m_found;
    // The first page comes twice: what lies before the place where the search began comes last.
    for (int searched = 0; searched <= count; ++searched) {
        const QList<QPdfLink> places = m_search->resultsOnPage(page);
        // On the first page the search goes on from the last hit; every later page starts with its
        // first hit, or its last when going backwards. As the first page comes again at the end, a
        // single hit in the document is found anew each time.
        place = searched == 0 ? place + (backwards ? -1 : 1) : backwards ? places.size() - 1 : 0;
        if (place >= 0 && place < places.size()) {
            m_foundPage = page;
            m_found = int(place);
            ShowPlace(page, places[place].rectangles().value(0));
            return true;
        }
        // Adding count - 1 is a step back without negative numbers: of 10 pages, 0 is followed by
        // 9.
        page = (page + (backwards ? count - 1 : 1)) % count;
    }
    return false;
}

void PdfPages::paintEvent(QPaintEvent *event)
{
    QPdfView::paintEvent(event);
    // Without marks to draw, GetPlace is not called, and so the file is not read for rotations.
    if (m_document.pageCount() == 0 || (m_search->searchString().isEmpty() && !m_selection))
        return;
    QPainter painter(viewport());
    painter.setCompositionMode(QPainter::CompositionMode_Multiply); // the text stays readable
    const int last = GetPageAt(viewport()->height());
    for (int page = GetPageAt(0); page <= last; ++page) {
        const QTransform place = GetPlace(page);
        const QList<QPdfLink> found =
            m_search->searchString().isEmpty() ? QList<QPdfLink>() : m_search->resultsOnPage(page);
        for (qsizetype i = 0; i < found.size(); ++i) {
            const bool isShown = page == m_foundPage && i == m_found;
            for (const QRectF &rect : found[i].rectangles())
                painter.fillRect(place.mapRect(rect), isShown ? QColor(255, 170, 60) : QColor(255, 240, 120));
        }
        painter.setPen(Qt::NoPen);
        painter.setBrush(QColor(150, 200, 255));
        if (m_selection && page == m_selectionPage) {
            for (const QPolygonF &line : m_selection->bounds())
                painter.drawPolygon(place.map(line));
        }
    }
}

// Selecting

QString PdfPages::GetSelectedText() const
{
    // This sign stands for a hyphen at the end of a line with the break behind it.
    static const QRegularExpression divided(u"\uFFFE(?=\\p{Ll})"_s);
    // A sign before a small letter goes, so that the halves of a divided word join; the others
    // become hyphens. The removal must come first, as the replacement leaves no sign to find.
    return m_selection ? m_selection->text().remove(divided).replace(QChar(0xFFFE), u'-') : QString();
}

void PdfPages::mousePressEvent(QMouseEvent *event)
{
    if (event->button() != Qt::LeftButton || m_document.pageCount() == 0) {
        QPdfView::mousePressEvent(event);
        return;
    }
    m_selection.reset();
    m_selectionPage = GetPageAt(event->position().toPoint().y());
    // Kept in points of the page, so that the start stays at the same text when the view scrolls
    // during the drag.
    m_selectionStart = GetPlace(m_selectionPage).inverted().map(event->position());
    viewport()->update();
}

void PdfPages::mouseMoveEvent(QMouseEvent *event)
{
    if (!(event->buttons() & Qt::LeftButton) || m_selectionPage < 0)
        return;
    // The page is that of the press even when the mouse has moved over another, so a selection
    // stays within one page.
    const QPointF end = GetPlace(m_selectionPage).inverted().map(event->position());
    m_selection = m_document.getSelection(m_selectionPage, m_selectionStart, end);
    viewport()->update();
}

void PdfPages::mouseReleaseEvent(QMouseEvent *event)
{
    // A press that selected no text counts as a click, even if the mouse moved a little. What is
    // reported is where it began, in points of the page.
    const bool isClick = event->button() == Qt::LeftButton && m_selectionPage >= 0 && GetSelectedText().isEmpty();
    QPdfView::mouseReleaseEvent(event);
    if (isClick && OnClick)
        OnClick(m_selectionPage, m_selectionStart);
}
