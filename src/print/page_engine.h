#pragma once

#include "base/font_data.h"
#include "print/page_document.h"

class QObject;
struct PrintJobSettings;

// What output components, the preview and the PDF file ask of a document. Pages count from 0.
class PrintSource
{
public:
    virtual ~PrintSource() = default;
    virtual int GetPageCount() const = 0;
    virtual const TVPEPage *GetPage(int index) const = 0; // null outside the document
    // Draws nothing for a page outside the document.
    virtual void PaintPage(int index, PrintCanvas &canvas) const = 0;

    // The sheet of a page as people see it. A page without a paper code takes the default one, and for that A4 where
    // the default names no size. It keeps its own size when it has no room there, or the default is none.
    QSize GetPageSize(int index, int defaultPaper) const;
};

// The page engine that all printing draws onto. Callers set the drawing state and add objects to the current page; each
// object keeps the state of that moment. The complete document goes to the preview, to printers or into a PDF file.
// Page numbers count from 1, page indexes from 0.
class TCVVPEngine : public PrintSource
{
public:
    TCVVPEngine();
    ~TCVVPEngine() override;

    // The state that new objects take.
    int CharSpacing = 0;
    int Rotation = 0;
    bool FontBold = false;
    bool FontItalic = false;
    bool FontStrikeOut = false;
    bool FontUnderline = false;
    QString FontName = u"ARIAL"_s;
    int FontSize = 10;
    int TextAlignment = 0; // 0 left, 1 right, 2 centre
    TColor TextColor = clBlack;
    int PenWidth = 0; // 0: boxes have no frame
    TColor PenColor = clBlack;
    bool Transparent = true; // boxes are not filled
    TColor FillColor = 0xFFFFFF;
    int CurrentPage = 0; // number of the page that takes new objects

    // For printing without a dialog.
    QString PrinterName;
    QString PrinterSetupFile; // counts when no printer of that name is installed
    int Copies = 1;
    bool Collate = false;
    bool UseOutputFile = false;
    QString OutputFileName;

    // The document. Named graphics and outline stay; CloseDocument removes the graphics too.
    void NewDocument();
    bool CloseDocument();
    bool HasPages() const { return !m_pages.empty(); }
    void SetTitle(const QString &title) { m_title = title; }
    const QString &GetTitle() const { return m_title; }

    // Page setup. The current page follows.
    void ResetPageSetup();
    void ResetFont();
    void SetPaperSize(int code);
    void SetPageWidth(int width);
    void SetPageHeight(int height);
    void SetOrientation(int orientation);
    void ApplyPageSetup();
    int PageWidth() const { return m_setup.Width; }
    int PageHeight() const { return m_setup.Height; }

    void AddPage();
    PageSetup GetPageSetup(int pageNo) const;
    void SetPageSetup(int pageNo, const PageSetup &setup);
    void ExchangePages(int pageNoA, int pageNoB); // the outline follows
    void DeletePages(int firstIndex, int lastIndex);
    void MovePage(int fromIndex, int toIndex); // the outline follows
    void OffsetPage(int pageNo, int dx, int dy);
    TPageAtEndObject *GetPageAtEndObject(int pageNo) const;
    void SetPageAtEndObject(int pageNo, std::unique_ptr<TPageAtEndObject> object);

    // New objects. A coordinate of exactly -1 is 1 cm beyond that edge of the sheet.
    void WriteText(int x1, int y1, int x2, int y2, const QString &text, int hPlace, int vPlace, bool wordWrap,
                   double lineSpacing);
    void WriteMixedText(int x1, int y1, int x2, int y2, const QString &text, int hPlace, int vPlace, bool wordWrap,
                        double lineSpacing);
    void Box(int x1, int y1, int x2, int y2);
    void Line(int x1, int y1, int x2, int y2);
    // See TVPEPictureObject.
    void Picture(int x1, int y1, int x2, int y2, const QString &fileName, int turned = 0,
                 const QString &shownName = {});
    // How large the text would be, wrapped at the width when the style asks for it.
    QSize MeasureText(PrintText text) const;
    QSize MeasureMixedText(const PrintText &text) const;

    void AddNamedGraphic(const QString &name, const PngPicture &png, double width, double height);
    bool HasNamedGraphic(const QString &name) const { return m_graphics.Find(name); }
    void ClearNamedGraphics() { m_graphics.Clear(); }
    const TNamedGraphicObjectList &GetNamedGraphics() const { return m_graphics; }

    void AddPagePrinter(const QString &name, const QString &settingsFile);
    bool HasPagePrinter(const QString &name) const;
    bool HasPagePrinters() const { return !m_pagePrinters.empty(); }
    void SelectPagePrinter(const QString &name); // of the current and all following pages; empty: none
    TCVPagePrinter GetPagePrinter(int pageNo) const;

    TCVVPBookMark &GetBookMarks() { return m_bookMarks; }
    const TCVVPBookMark &GetBookMarks() const { return m_bookMarks; }

    // Output of the whole document. Progress is shown, and can be cancelled; the operations that can be then return
    // false. Failures are raised, and leave neither a job nor half a file.
    void Preview(bool fitToMainWindow); // until the user closes it
    void SetInchRulers(bool inch) { m_inchRulers = inch; }
    std::optional<bool> GetInchRulers() const { return m_inchRulers; } // nothing: as the user measures
    QString GetPreviewCaption() const;
    QString PreviewNote;        // what people should know before they print
    void Print(QObject *owner); // asks how
    void PrintWithDialog(QObject *owner);
    // These ask nothing.
    bool PrintDocument();
    bool PrintWithPagePrinters(); // one job for each run of pages with the same printer
    bool PrintPages(const PrintJobSettings &settings);
    bool ExportPDF(QString fileName = {}); // without a name the user is asked
    void SetPrinterSetupFile(const QString &fileName) { PrinterSetupFile = fileName; }
    static bool EditPrinterSetupFile(const QString &fileName);
    QString GetJobTitle(int jobNo, bool withAppTitle) const; // can be a file's name

    int GetPageCount() const override { return int(m_pages.size()); }
    const TVPEPage *GetPage(int index) const override;
    void PaintPage(int index, PrintCanvas &canvas) const override;

private:
    TVPEPage &PageAt(int pageNo) const; // raises std::out_of_range when there is none
    TVPEPage &Current() { return PageAt(CurrentPage); }
    template <typename Object>
    Object &Add();
    void RenumberBookMarks(const std::function<int(int)> &newIndex);

    PageSetup m_setup;
    QString m_title;
    std::optional<bool> m_inchRulers;
    std::vector<std::unique_ptr<TVPEPage>> m_pages;
    std::vector<TCVPagePrinter> m_pagePrinters;
    int m_selectedPagePrinter = -1;
    TNamedGraphicObjectList m_graphics;
    TCVVPBookMark m_bookMarks;
};

// On paper the system's colours are black on white, whatever the desktop looks like.
QRgb ToPrintColor(TColor color);
