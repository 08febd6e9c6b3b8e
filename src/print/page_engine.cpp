/*
 * Builds a document in memory as a list of pages, each with its own setup and objects, and paints
 * a page on request. The setters change one shared drawing state and page setup; the setup is
 * copied to the current page, while a new text, line, box or picture takes the values it needs and
 * joins the end of that page's objects. So a page must exist, through NewDocument or AddPage,
 * before anything is drawn. Pages know their printer by its position in the printer list, which is
 * why both lists are emptied together.
 */
#include "print/page_engine.h"

namespace
{
constexpr int BeyondTheSheet = 100; // 1 cm
}

QRgb ToPrintColor(TColor color)
{
    constexpr TColor systemColor = TColor(0xFF000000);
    // A top byte of FF marks a system colour; the lower bytes are then its number, not a mixture
    // of red, green and blue.
    if ((color & systemColor) == systemColor) {
        const int number = color & 0xFFFFFF;
        return number == 5 || number == 24 ? qRgb(255, 255, 255) : qRgb(0, 0, 0); // backgrounds, all others
    }
    // Red lies in the lowest byte here but in the third of a QRgb: 0xFF8040 becomes red 64, green
    // 128, blue 255.
    return qRgb(color & 0xFF, color >> 8 & 0xFF, color >> 16 & 0xFF);
}

QSize PrintSource::GetPageSize(int index, int defaultPaper) const
{
    const TVPEPage *page = GetPage(index);
    if (!page)
        return {2100, 2970};
    // A copy, because the paper table overwrites width and height; the page keeps its own values.
    PageSetup setup = page->Setup;
    const QSize own(setup.Width, setup.Height);
    const bool hasPaper = setup.PaperSize != NoPaper;
    if (!hasPaper)
        setup.PaperSize = defaultPaper == CustomPaper ? PaperA4 : defaultPaper;
    // A custom code here is the page's own, since a custom default has become A4 above. No paper
    // is left only when the default is none as well.
    if (setup.PaperSize == CustomPaper || setup.PaperSize == NoPaper)
        return own;
    PaperSizeTable(setup.PaperSize, setup.Width, setup.Height);
    const QSize size(setup.Width, setup.Height), sheet = setup.Orientation == Landscape ? size.transposed() : size;
    // The bounded size equals the page's own only when the page fits both ways. On a default of
    // A4, 2000 x 2900 gives the A4 sheet, but an upright page of 2970 x 2100 is too wide and keeps
    // its size.
    return hasPaper || sheet.boundedTo(own) == own ? sheet : own;
}

TCVVPEngine::TCVVPEngine()
{
    ResetPageSetup();
}

TCVVPEngine::~TCVVPEngine() = default;

void TCVVPEngine::NewDocument()
{
    m_pages.clear();
    m_pagePrinters.clear();
    // The first page takes over this choice and the page setup, so both are reset before AddPage.
    m_selectedPagePrinter = -1;
    ResetPageSetup();
    AddPage();
}

bool TCVVPEngine::CloseDocument()
{
    m_graphics.Clear();
    m_pages.clear();
    m_pagePrinters.clear();
    m_selectedPagePrinter = -1;
    return true;
}

void TCVVPEngine::ResetPageSetup()
{
    ResetFont();
    PenWidth = 0;
    // Zero means that no page is current; ApplyPageSetup then leaves the pages alone.
    CurrentPage = 0;
    // The paper code outlives the reset; the other members return to their defaults.
    m_setup = {.PaperSize = m_setup.PaperSize};
    PrinterName.clear();
    Copies = 1;
    Transparent = true;
    PenColor = clBlack;
}

void TCVVPEngine::ResetFont()
{
    CharSpacing = 0;
    Rotation = 0;
    FontBold = FontItalic = FontStrikeOut = FontUnderline = false;
    FillColor = 0xFFFFFF;
    FontName = u"ARIAL"_s;
    FontSize = 10;
    TextAlignment = 0;
    TextColor = clBlack;
}

void TCVVPEngine::SetPaperSize(int code)
{
    m_setup.PaperSize = code;
    // The size from the table counts as upright, so landscape has to be chosen again after a
    // change of paper.
    m_setup.Orientation = Portrait;
    PaperSizeTable(code, m_setup.Width, m_setup.Height);
    ApplyPageSetup();
}

void TCVVPEngine::SetPageWidth(int width)
{
    m_setup.Width = width;
    ApplyPageSetup();
}

void TCVVPEngine::SetPageHeight(int height)
{
    m_setup.Height = height;
    ApplyPageSetup();
}

void TCVVPEngine::SetOrientation(int orientation)
{
    // Swaps only on a change, so landscape set twice stays landscape: 2100 x 2970 becomes 2970 x
    // 2100 once.
    if (orientation != m_setup.Orientation)
        std::swap(m_setup.Width, m_setup.Height);
    m_setup.Orientation = orientation;
    ApplyPageSetup();
}

// Replaces the whole setup of the current page, including what SetPageSetup gave it before.
void TCVVPEngine::ApplyPageSetup()
{
    if (CurrentPage > 0)
        Current().Setup = m_setup;
}

void TCVVPEngine::AddPage()
{
    m_pages.push_back(std::make_unique<TVPEPage>());
    // The new page is the last one, whichever was current before, so the count is its number.
    CurrentPage = GetPageCount();
    ApplyPageSetup();
    Current().PagePrinter = m_selectedPagePrinter;
}

TVPEPage &TCVVPEngine::PageAt(int pageNo) const
{
    // Number 0 wraps round to the largest size_t, so at() refuses it just like a number past the
    // end.
    return *m_pages.at(size_t(pageNo) - 1);
}

PageSetup TCVVPEngine::GetPageSetup(int pageNo) const
{
    return PageAt(pageNo).Setup;
}

void TCVVPEngine::SetPageSetup(int pageNo, const PageSetup &setup)
{
    PageAt(pageNo).Setup = setup;
}

void TCVVPEngine::ExchangePages(int pageNoA, int pageNoB)
{
    std::swap(m_pages.at(size_t(pageNoA) - 1), m_pages.at(size_t(pageNoB) - 1));
    // Bookmarks hold indexes, hence the - 1: exchanging pages 2 and 5 sends marks from index 1 to
    // 4 and from 4 to 1. A bad number has raised an exception above, before anything changed.
    RenumberBookMarks([a = pageNoA - 1, b = pageNoB - 1](int page) { return page == a ? b : page == b ? a : page; });
}

void TCVVPEngine::RenumberBookMarks(const std::function<int(int)> &newIndex)
{
    // A std::function, because the lambda calls itself for the children. The root goes through
    // newIndex as well.
    const std::function<void(TCVVPBookMark &)> renumber = [&](TCVVPBookMark &mark) {
        mark.Page = newIndex(mark.Page);
        for (int i = 0; i < mark.GetCount(); ++i)
            renumber(mark.GetChild(i));
    };
    renumber(m_bookMarks);
}

void TCVVPEngine::DeletePages(int firstIndex, int lastIndex)
{
    // Both indexes are included, and the last is cut to the document: with 5 pages, 3 to 9 removes
    // the pages at 3 and 4.
    const int end = std::min(lastIndex + 1, GetPageCount());
    if (firstIndex < end)
        m_pages.erase(m_pages.begin() + firstIndex, m_pages.begin() + end);
}

void TCVVPEngine::MovePage(int fromIndex, int toIndex)
{
    std::unique_ptr<TVPEPage> page = std::move(m_pages.at(fromIndex));
    m_pages.erase(m_pages.begin() + fromIndex);
    // The count is already one lower here, so the clamp allows the end at most. The target is the
    // index after the move: A B C D with 0 to 2 gives B C A D.
    m_pages.insert(m_pages.begin() + std::clamp(toIndex, 0, GetPageCount()), std::move(page));
    RenumberBookMarks([=](int page) { return MovedPageIndex(page, fromIndex, toIndex); });
}

void TCVVPEngine::OffsetPage(int pageNo, int dx, int dy)
{
    for (const auto &object : PageAt(pageNo).Objects)
        object->Offset(dx, dy);
}

TPageAtEndObject *TCVVPEngine::GetPageAtEndObject(int pageNo) const
{
    // The page stays the owner; the result is null when it has no such object.
    return PageAt(pageNo).PageAtEndObject.get();
}

void TCVVPEngine::SetPageAtEndObject(int pageNo, std::unique_ptr<TPageAtEndObject> object)
{
    PageAt(pageNo).PageAtEndObject = std::move(object);
}

template <typename Object>
Object &TCVVPEngine::Add()
{
    auto object = std::make_unique<Object>();
    // Taken before the pointer is moved. The object keeps its place on the heap when the list
    // grows, so the caller can fill it in afterwards.
    Object &added = *object;
    Current().Objects.push_back(std::move(object));
    return added;
}

void TCVVPEngine::WriteText(int x1, int y1, int x2, int y2, const QString &text, int hPlace, int vPlace, bool wordWrap,
                            double lineSpacing)
{
    WriteMixedText(x1, y1, x2, y2, EscapeMixedStringText(text), hPlace, vPlace, wordWrap, lineSpacing);
}

void TCVVPEngine::WriteMixedText(int x1, int y1, int x2, int y2, const QString &text, int hPlace, int vPlace,
                                 bool wordWrap, double lineSpacing)
{
    const auto orElse = [](int value, int edge) { return value == -1 ? edge : value; };
    const QPoint corner(orElse(x1, -BeyondTheSheet), orElse(y1, -BeyondTheSheet));
    // On a sheet 2100 wide, -1 for both x1 and x2 gives -100 and 2200, a box 2300 wide. The sheet
    // is that of the shared setup.
    const QPoint opposite(orElse(x2, PageWidth() + BeyondTheSheet), orElse(y2, PageHeight() + BeyondTheSheet));
    Add<TVPEWideStringTextObject>().Text = {
        .text = text,
        .box = QRectF(corner, QSizeF(opposite.x() - corner.x(), opposite.y() - corner.y())),
        .fontName = FontName,
        .fontSize = double(FontSize),
        .bold = FontBold,
        .italic = FontItalic,
        .underline = FontUnderline,
        .strikeOut = FontStrikeOut,
        .color = ToPrintColor(TextColor),
        .alignment = quint8(TextAlignment > 2 ? 0 : TextAlignment),
        .hPlace = quint8(hPlace),
        .vPlace = quint8(vPlace),
        .rotation = Rotation,
        .charSpacing = double(CharSpacing),
        .wordWrap = wordWrap,
        .lineSpacing = lineSpacing};
}

void TCVVPEngine::Line(int x1, int y1, int x2, int y2)
{
    auto &line = Add<TVPELineObject>();
    line.X1 = x1;
    line.Y1 = y1;
    line.X2 = x2;
    line.Y2 = y2;
    line.PenWidth = PenWidth;
    line.PenColor = ToPrintColor(PenColor);
}

void TCVVPEngine::Box(int x1, int y1, int x2, int y2)
{
    auto &box = Add<TVPEBoxObject>();
    box.X1 = x1;
    box.Y1 = y1;
    box.X2 = x2;
    box.Y2 = y2;
    box.PenWidth = PenWidth;
    box.PenColor = ToPrintColor(PenColor);
    box.Transparent = Transparent;
    box.FillColor = ToPrintColor(FillColor);
}

void TCVVPEngine::Picture(int x1, int y1, int x2, int y2, const QString &fileName, int turned, const QString &shownName)
{
    auto &picture = Add<TVPEPictureObject>();
    picture.Left = x1;
    picture.Top = y1;
    // The object holds a size instead of a second corner: 100 to 600 gives a width of 500.
    picture.Width = x2 - x1;
    picture.Height = y2 - y1;
    picture.FileName = fileName;
    picture.Turned = turned;
    picture.ShownName = shownName;
}

QSize TCVVPEngine::MeasureText(PrintText text) const
{
    // Escaped as in WriteText, so that the measured text is the one that is written. The parameter
    // is a copy, so the caller's text stays.
    text.text = EscapeMixedStringText(text.text);
    return MeasureMixedText(text);
}

QSize TCVVPEngine::MeasureMixedText(const PrintText &text) const
{
    return MeasurePrintText(text, m_graphics.GetProvider());
}

void TCVVPEngine::AddNamedGraphic(const QString &name, const PngPicture &png, double width, double height)
{
    m_graphics.Add(name, png, width, height);
}

void TCVVPEngine::AddPagePrinter(const QString &name, const QString &settingsFile)
{
    // The first settings file given for a name stays. Entries are only appended until the pages go
    // too, which keeps the indexes held by pages valid.
    if (!HasPagePrinter(name))
        m_pagePrinters.push_back({name, settingsFile});
}

bool TCVVPEngine::HasPagePrinter(const QString &name) const
{
    return std::ranges::find(m_pagePrinters, name, &TCVPagePrinter::Name) != m_pagePrinters.end();
}

void TCVVPEngine::SelectPagePrinter(const QString &name)
{
    const auto printer = std::ranges::find(m_pagePrinters, name, &TCVPagePrinter::Name);
    // An unknown name gives -1, no printer. The choice is kept because AddPage hands it to each
    // new page.
    m_selectedPagePrinter = printer == m_pagePrinters.end() ? -1 : int(printer - m_pagePrinters.begin());
    Current().PagePrinter = m_selectedPagePrinter;
}

TCVPagePrinter TCVVPEngine::GetPagePrinter(int pageNo) const
{
    const int index = PageAt(pageNo).PagePrinter;
    // A page without a printer gives an empty name, by which PrintWithPagePrinters recognises it.
    return index < 0 ? TCVPagePrinter() : m_pagePrinters.at(index);
}

const TVPEPage *TCVVPEngine::GetPage(int index) const
{
    return index >= 0 && index < GetPageCount() ? m_pages[index].get() : nullptr;
}

void TCVVPEngine::PaintPage(int index, PrintCanvas &canvas) const
{
    const TVPEPage *page = GetPage(index);
    if (!page)
        return;
    const MixedPictureProvider pictures = m_graphics.GetProvider();
    for (const auto &object : page->Objects)
        object->Draw(canvas, pictures);
}
