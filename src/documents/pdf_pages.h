#pragma once

#include <QPdfDocument>
#include <QPdfSelection>
#include <QPdfView>

#include <optional>

class QPdfSearchModel;

// The pages of a PDF document, one below the other, with what was searched for and what the user has selected. Pages
// count from 0, places on them are points.
class PdfPages : public QPdfView
{
public:
    explicit PdfPages(QPdfDocument &document, QWidget *parent = nullptr);

    // Shows the next place of the text, from the one shown last or the first page in view on, and after the last one
    // the first. False when there is none; an empty text takes the marks away.
    bool Find(const QString &text, bool backwards = false);
    // How the pages are turned, see ReadPdfRotations: places of texts come as if they were not. Asked when they matter.
    std::function<const QList<int> &()> OnRotationsNeeded;
    // Where people are: the page that they went to, else the one in the upper part of the view.
    int GetCurrentPage() const { return m_currentPage; }
    void ShowPage(int page);
    std::function<void()> OnPageChanged;
    // Runs what gives the pages another size. What is seen stays.
    void KeepPlace(const std::function<void()> &change);
    // A click that selects nothing, at a place of the page as for texts.
    std::function<void(int page, const QPointF &place)> OnClick;
    // Over one page at most; empty without a selection.
    QString GetSelectedText() const;

protected:
    void paintEvent(QPaintEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void resizeEvent(QResizeEvent *event) override;

private:
    // Where the pages lie, from the top of the first one on.
    const std::vector<QRect> &GetPlaces() const;
    QTransform GetPlace(int page) const; // from the points of its texts to the viewport
    int GetPageAt(int y) const;          // of the viewport
    void ShowPlace(int page, const QRectF &place);
    void HasScrolled();
    void ScrollTo(const std::pair<int, double> &top);

    QPdfDocument &m_document;
    QPdfSearchModel *const m_search;
    int m_foundPage = -1; // of the place that is shown
    int m_found = -1;     // the place on it
    std::optional<QPdfSelection> m_selection;
    int m_selectionPage = -1;
    QPointF m_selectionStart;
    std::pair<int, double> m_top; // the page at the upper edge, and the part of it that lies above
    int m_currentPage = 0;
    bool m_keepsPlace = false;
    mutable std::vector<QRect> m_places;
    mutable std::pair<int, double> m_placesFor; // the width of the view and its zoom, 0: as wide as the view
};
