#pragma once

#include "print/page_engine.h"
#include "ui/vak_form.h"

class QScrollArea;
class QScrollBar;
class TCVToolBar;

// Pages as large as the zoom wants them. Lengths are tenths of a millimetre, as everywhere in printing.
class TCVPrinterBasicPreview
{
public:
    // The screen's dots per inch.
    TCVPrinterBasicPreview(const PrintSource &source, double dpiX, double dpiY);

    int Zoom = 100; // percent
    double ToDeviceX(double length) const { return length * m_dpiX * Zoom / 100 / 254; }
    double ToDeviceY(double length) const { return length * m_dpiY * Zoom / 100 / 254; }
    QSize GetPagePixels(int index) const;
    void PaintPage(int index, QPainter &painter);
    int GetPageCount() const { return m_source.GetPageCount(); }

private:
    const PrintSource &m_source;
    const double m_dpiX;
    const double m_dpiY;
    const int m_defaultPaper;
    PrintPictures m_pictures;
};

// Shows a document page by page, between rulers. A click on the page zooms in, a right click out; the wheel turns the
// pages.
class TFormCVVakPreview : public TVakForm
{
    Q_OBJECT

public:
    TFormCVVakPreview(QObject *owner, const PrintSource &source);

    void SetInchRulers(bool inch);
    void ShowNote(const QString &text);
    // The user wants to print the document, or to save it as PDF.
    std::function<void(TVakForm &form, bool pdf)> OnAction;

protected:
    void changeEvent(QEvent *event) override;
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    class PaintBox;
    class Ruler;

    QAction *AddButton(const QString &name, const QString &picture, const QString &hint, std::function<void()> click);
    void SetZoom(int zoom);
    void ZoomIn();
    void ZoomOut();
    void ShowPage(int index);
    void RefreshPage();
    void TurnByWheel(int delta);
    void SetMarker(QPoint place);

    TCVPrinterBasicPreview m_output;
    int m_page = 0; // from 0
    int m_wheelDelta = 0;
    TCVToolBar *const m_toolBar;
    QScrollArea *const m_scrollBox;
    PaintBox *const m_paintBox;
    Ruler *const m_leftRuler;
    Ruler *const m_topRuler;
    QLabel *const m_note;
    QLabel *const m_zoomText;
    QLabel *const m_pageText;
    QScrollBar *const m_scrollBar;
    QAction *m_zoomIn;
    QAction *m_zoomOut;
    QAction *m_first;
    QAction *m_previous;
    QAction *m_next;
    QAction *m_last;
};
