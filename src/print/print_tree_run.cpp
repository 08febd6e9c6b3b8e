// How a configuration becomes pages: sections, page templates and bands in their order, and what is done when all pages
// exist.

#include "print/print_tree.h"

#include "base/number_date_text.h"
#include "base/translation.h"
#include "base/user_interaction.h"
#include "print/page_engine.h"
#include "print/text_object.h"

#include <map>

namespace
{
constexpr TColor white = 0xFFFFFF;

// The sheet that the printer has, laid out as A4.
void SetPrinterPaper(TCVVPEngine &engine)
{
    engine.SetPaperSize(NoPaper);
    engine.SetPageWidth(2100);
    engine.SetPageHeight(2970);
}

// Counts containers as well as their contents: a page whose single band holds two pending objects
// gives 4. PrintPendingPages compares the count before and after a page to notice progress that
// the data state does not show.
int PendingObjects(const TPrintConfigBaseObject &object)
{
    int count = object.HasPendingOutput();
    for (int i = 0; i < object.GetChildCount(); ++i)
        count += PendingObjects(object.GetChild(i));
    return count;
}

// Whether something on it is printed on one side of the sheets only.
bool DependsOnSide(const TPrintConfigBaseObject &object)
{
    const auto *pageObject = dynamic_cast<const TPrintPageObject *>(&object);
    if (pageObject && pageObject->PrintOnPages->Value != TPrintPropertySatz::BothSides)
        return true;
    return std::ranges::any_of(object.ChildrenOfClass<TPrintConfigBaseObject>(),
                               [](const auto *child) { return DependsOnSide(*child); });
}

qint64 SheetArea(const PageSetup &setup)
{
    return qint64(setup.Width) * setup.Height;
}

// Both sides of a sheet of paper have one size.
void MatchSheetSides(TCVVPEngine &engine, int front)
{
    const int back = front + 1;
    const PageSetup frontSetup = engine.GetPageSetup(front);
    const PageSetup backSetup = engine.GetPageSetup(back);
    if (SheetArea(backSetup) < SheetArea(frontSetup)) {
        engine.SetPageSetup(back, frontSetup);
        engine.OffsetPage(back, frontSetup.Width - backSetup.Width, 0);
    } else if (SheetArea(frontSetup) < SheetArea(backSetup)) {
        engine.SetPageSetup(front, backSetup);
    }
}

bool HasPagesForEnd(const TCVVPEngine &engine)
{
    for (int page = 1; page <= engine.GetPageCount(); ++page) {
        const TPageAtEndObject *marker = engine.GetPageAtEndObject(page);
        if (marker && marker->Kind != TPageAtEndObject::Stays)
            return true;
    }
    return false;
}

// And they stay together when one of them goes to the end.
void MatchSheetMarkers(TCVVPEngine &engine, int front)
{
    TPageAtEndObject *markers[] = {engine.GetPageAtEndObject(front), engine.GetPageAtEndObject(front + 1)};
    int kind = TPageAtEndObject::Stays;
    // The numerically highest kind decides for the sheet, and a side without a marker counts as 0.
    for (const TPageAtEndObject *marker : markers)
        kind = std::max(kind, marker ? marker->Kind : 0);
    if (kind == TPageAtEndObject::Stays)
        return;
    for (int side = 0; side < 2; ++side) {
        if (!markers[side]) {
            auto marker = std::make_unique<TPageAtEndObject>();
            // Makes AddPlaceholderPage leave this side empty, since no template stands behind it.
            marker->PageIndex = TPageAtEndObject::BlankSide;
            markers[side] = marker.get();
            engine.SetPageAtEndObject(front + side, std::move(marker));
        }
        markers[side]->Kind = kind;
    }
}

// With a blank behind it. Nothing in a book whose language the program does not speak.
QString WordOfBook(const QString &word, const QString &language)
{
    const QString translated = TranslateText(word, language);
    const bool isGerman = translated == word.sliced(2);
    return isGerman && !language.isEmpty() && language != "DE"_L1 ? QString() : translated + u' ';
}

// Its text says which page lies at the end, a bar at the outer edge where to look for it.
void AddPlaceholderPage(TCVVPEngine &engine, const TPageAtEndObject &marker, TPrintDataObjectBase &data, bool duplex)
{
    engine.AddPage();
    engine.SelectPagePrinter({});
    SetPrinterPaper(engine);
    if (marker.PageIndex == TPageAtEndObject::BlankSide)
        return;
    engine.ResetFont();
    engine.FontSize = 20;
    const QString language = data.GetLanguages().value(0);
    const QString text = WordOfBook(u"!!Platzhalter für"_s, language) + marker.TemplateName + u"\r\n"_s +
                         WordOfBook(u"!!Seite"_s, language) + data.GetPageNumberText(marker.PageIndex);
    constexpr int centred = 2;
    engine.WriteText(0, 0, engine.PageWidth(), engine.PageHeight(), text, centred, centred, false, 1);
    constexpr int barWidth = 100;
    engine.PenWidth = 1;
    engine.PenColor = engine.FillColor = clBlack;
    engine.Transparent = false;
    // PageIndex counts from 0, so an odd index is the second side of a sheet, whose outer edge is
    // on the left. On a front page 2100 wide the bar covers 2000 to 2100.
    const bool isBack = duplex && marker.PageIndex % 2 == 1;
    const int left = isBack ? 0 : engine.PageWidth() - barWidth;
    engine.Box(left, barWidth, left + barWidth, engine.PageHeight() - barWidth);
    // Pen, fill and font are settings of the engine, not of the page, and are put back for
    // whatever is drawn next.
    engine.PenWidth = 0;
    engine.PenColor = engine.FillColor = white;
    engine.Transparent = true;
    engine.ResetFont();
}

// Marker and exchange calls count pages from 1, MovePage from 0. With A, B, C and A to be moved,
// the result is B, C, A. The same number is then looked at again, because B has slid into it. With
// a placeholder for B it is A, placeholder, C, B, and the loop goes on to C.
void MovePagesToEnd(TCVVPEngine &engine, TPrintDataObjectBase &data, bool duplex)
{
    for (int page = 1; page <= engine.GetPageCount();) {
        const TPageAtEndObject *marker = engine.GetPageAtEndObject(page);
        if (!marker || marker->Kind == TPageAtEndObject::Stays) {
            ++page;
            continue;
        }
        // Copied first, as clearing the marker destroys it. It has to be cleared before the move:
        // the page comes round again at the end and would otherwise be moved without end.
        const TPageAtEndObject moved = *marker;
        engine.SetPageAtEndObject(page, nullptr);
        if (moved.Kind == TPageAtEndObject::MovesToEnd) {
            engine.MovePage(page - 1, engine.GetPageCount() - 1);
            continue;
        }
        AddPlaceholderPage(engine, moved, data, duplex);
        engine.ExchangePages(page, engine.GetPageCount());
        ++page;
    }
}
} // namespace

void ReportNoRoom(const TPrintConfigBaseObject &object)
{
    TPrintDataObjectBase *data = object.GetDataObject();
    const QString text = TranslateText(u"!!Die Tabelle hat nicht genug Platz um die Daten auszugeben"_s) + " ("_L1 +
                         TranslateText(object.GetTypeCaption()) + u')';
    data->SetStatusText(text);
    data->GetReport().Message(text, mlWarning);
}

bool TPrintConfigBase::PrintObject()
{
    // Checked before the plugins start, so that a refused run needs no PluginsAfterPrint.
    if (!m_data || !m_engine)
        throw CVException(u"Programmfehler: Die Druckkonfiguration hat keine Daten oder kein Dokument"_s);
    // The customer's code applies settings that must not outlive the run.
    PluginsBeforePrint();
    try {
        const bool printed = PrintPages();
        PluginsAfterPrint();
        return printed;
    } catch (...) {
        PluginsAfterPrint();
        throw;
    }
}

// An abort skips the printing, but FinishPrintRun still runs and the document still gets its page.
// The later steps build on each other: the page count is made even, the sides of a sheet are
// matched, and then pages move. Moving first would break up the pairs.
bool TPrintConfigBase::PrintPages()
{
    const WaitCursor waitCursor;
    BeginPrintRun();
    m_data->PrepareData();
    const bool printed = !m_data->CheckAbort() && PrintContent();
    if (!m_data->CheckAbort())
        m_data->RunAfterPrintObjects(*this, *m_engine);
    FinishPrintRun();
    if (!m_engine->HasPages())
        m_engine->AddPage(); // a document has one at least
    // Sheets that go to the end begin on a sheet of their own.
    if (Duplex->Value && m_engine->GetPageCount() % 2 != 0 && HasPagesForEnd(*m_engine))
        m_engine->AddPage();
    // Fronts are 1, 3, 5 and so on. The condition leaves out a last front that has no back page.
    for (int front = 1; Duplex->Value && front < m_engine->GetPageCount(); front += 2) {
        MatchSheetSides(*m_engine, front);
        MatchSheetMarkers(*m_engine, front);
    }
    MovePagesToEnd(*m_engine, *m_data, Duplex->Value);
    if (m_data->CheckAbort())
        return false;
    m_data->SetStatusText(TranslateText(u"!!Druck fertig erstellt"_s));
    return printed;
}

// Repeats page templates until nothing is pending or nothing helps. Any progress starts again at
// the first template with the usual rules. At the end of the list two more attempts follow: one
// keeps end pages that were taken back, the next cuts rows that are too high. Before the end, the
// first round without progress returns, as later templates may still take the rest.
bool PrintPendingPages(TPrintDataObjectBase &data, const std::vector<TPrintPage *> &pages, bool isEnd,
                       const std::function<bool(TPrintPage &)> &print)
{
    std::map<TPrintPage *, int> idlePages; // how often each was repeated in vain since something got further
    // One vain page is enough to give up, unless something on it is meant for one side: then the
    // next page, on the other side of the sheet, gets a try as well.
    const auto isGivenUp = [&](TPrintPage &page) { return idlePages[&page] > (DependsOnSide(page) ? 1 : 0); };
    enum { Usual, KeepingEndPages, CuttingRows } attempt = Usual;
    for (size_t i = 0;;) {
        if (i == pages.size()) {
            if (!isEnd || attempt == CuttingRows || pages.empty())
                return !data.CheckAbort();
            attempt = attempt == Usual ? KeepingEndPages : CuttingRows;
            i = 0;
        }
        TPrintPage &page = *pages[i++];
        page.CutsHighRows = attempt == CuttingRows;
        // Resets the flag on every way out of this round, including continue, return and
        // exceptions.
        const auto endCutting = qScopeGuard([&] { page.CutsHighRows = false; });
        if (!page.HasPendingOutput() || isGivenUp(page) || (attempt == KeepingEndPages && !page.m_wasTakenBack))
            continue;
        if (data.CheckAbort())
            return false;
        const auto before = data.CreateDataState();
        const int pendingBefore = PendingObjects(page);
        page.m_keepEndPage = attempt != Usual;
        const bool printed = print(page);
        page.m_keepEndPage = false;
        // A page that was skipped or taken back is not counted as vain, so the later attempts can
        // still use it.
        if (!printed)
            continue;
        // Progress is either a changed data state or fewer pending objects. A page that shows
        // neither would be repeated for ever without this count.
        if (data.CreateDataState()->IsEqual(*before) && PendingObjects(page) >= pendingBefore) {
            ++idlePages[&page];
            if (isGivenUp(page))
                ReportNoRoom(page);
            continue;
        }
        idlePages[&page] = 0;
        i = 0;
        attempt = Usual;
    }
}

// After each child the page templates so far are repeated while they have pending output. With
// templates A and B, A is repeated alone first, then A and B together, and just that last round
// counts as the end. The result of a child's PrintObject is ignored, since a skipped page returns
// false too.
bool PrintChildPages(TPrintConfigBaseObject &parent)
{
    TPrintDataObjectBase &data = *parent.GetDataObject();
    for (int i = 0; i < parent.GetChildCount(); ++i)
        parent.GetChild(i).ResetPrintState();
    std::vector<TPrintPage *> pages;
    for (int i = 0; i < parent.GetChildCount(); ++i) {
        if (data.CheckAbort())
            return false;
        parent.GetChild(i).PrintObject();
        if (auto *page = dynamic_cast<TPrintPage *>(&parent.GetChild(i)))
            pages.push_back(page);
        if (!pages.empty() && !PrintPendingPages(data, pages, i + 1 == parent.GetChildCount()))
            return false;
    }
    return true;
}

bool TPrintSection::PrintObject()
{
    TPrintDataObjectBase &data = *GetDataObject();
    ResolveFilterFields(data, *Filter);
    if (!Filter->Matches())
        return false;
    const PrintPageCounter &counter = PageCounter->Value;
    data.AddPageCounter(counter.NumberStyle, counter.Restart, counter.StartNumber);
    // Page indexes count from 0, and the next page has not been started yet. With page 4 as the
    // current one and three pages printed, the section runs from 5 to 7. If it prints no page,
    // LastPage ends up one below FirstPage.
    FirstPage = data.GetActPage() + 1;
    if (!PrintChildren())
        return false;
    LastPage = data.GetActPage();
    return true;
}

void TPrintPage::BeginPrintRun()
{
    TPrintPropertyObject::BeginPrintRun();
    m_fillerPages.clear();
    m_wasTakenBack = CutsHighRows = false;
}

// A page whose filter did not match counts as having nothing pending, so PrintPendingPages does
// not repeat it for its children's sake.
bool TPrintPage::HasPendingOutput() const
{
    return !m_suppressed && std::ranges::any_of(ChildrenOfClass<TPrintConfigBaseObject>(),
                                                [](const auto *child) { return child->HasPendingOutput(); });
}

bool TPrintPage::HasPendingItems() const
{
    return !m_suppressed && std::ranges::any_of(ChildrenOfClass<TPrintConfigBaseObject>(),
                                                [](const auto *child) { return child->HasPendingItems(); });
}

bool TPrintPage::HasPendingRows() const
{
    return !m_suppressed && std::ranges::any_of(ChildrenOfClass<TPrintConfigBaseObject>(),
                                                [](const auto *child) { return child->HasPendingRows(); });
}

bool TPrintPage::PrintObject()
{
    // Must come before printing, as it stores the positions from which the objects start their
    // placement.
    LayoutChildren();
    const bool printed = PrintPageOnce();
    // Blank pages fill sheets as well, though nothing is printed on them.
    const auto addsPage = [this] {
        const int before = GetDataObject()->GetActPage();
        PrintPageOnce();
        return GetDataObject()->GetActPage() > before;
    };
    // Watches the page index instead of the result, and stops when a template is skipped and adds
    // nothing, which would otherwise loop for ever.
    while (NeedsFillerPage() && !GetDataObject()->CheckAbort() && addsPage()) {
    }
    return printed;
}

bool TPrintPage::NeedsFillerPage() const
{
    const PrintBrochurePages &brochure = BroschuerenFuellseite->Value;
    // Asks for at least four pages and then for a total that four divides, PagesFollows included.
    // After six pages, fillers are added up to twelve; FinishPages later takes away what is too
    // much.
    return brochure.Active &&
           (m_fillerPages.size() < 4 || (GetDataObject()->GetActPage() + 1 + brochure.PagesFollows) % 4 != 0);
}

bool TPrintPage::IsSkipped()
{
    TPrintDataObjectBase &data = *GetDataObject();
    ResolveFilterFields(data, *Filter);
    // Set before the other tests, because the pending queries read it even when the page is
    // skipped for another reason.
    m_suppressed = !Filter->Matches();
    if (m_suppressed || (UseDataState->Value && m_dataState.State == PrintDataState::NothingToPrint) ||
        !data.PageFlowAllows(PageDataFlow->DataFlow) || (OnlyDrawingExists->Value && !data.HasDrawings()))
        return true;
    // This speaks of the page before.
    const bool isBackPage = ActPageIsRight();
    if (PrintOnPages->Value == (isBackPage ? TPrintPropertySatz::FrontPages : TPrintPropertySatz::BackPages))
        return true;
    // Drawings are printed a little smaller where that saves a larger sheet.
    const int size = (MaxDrawingSize * 9 + 5) / 10;
    const auto &lengths = TPrintPropertyAutoPageSize::Lengths;
    return (AutoPageSize->FromSize != 0 && lengths[AutoPageSize->FromSize] >= size) ||
           (AutoPageSize->ToSize != 0 && lengths[AutoPageSize->ToSize] < size);
}

// The skip test needs the record and its data state, so these are fetched before a page exists and
// again once it is the current one. Children print first and are rendered afterwards in a separate
// pass.
bool TPrintPage::PrintPageOnce()
{
    TPrintDataObjectBase &data = *GetDataObject();
    m_wasTakenBack = false;
    m_dataState = {};
    GetDataState(m_dataState);
    LayoutManager.Init(GetPrintWidth(), GetPrintHeight(), GetPrintHeight());
    MaxDrawingSize = 0;
    PrepareForRecord();
    if (IsSkipped()) {
        RewindData();
        return false;
    }
    // Taken before the page begins, so that an unwanted end page can be undone completely: page
    // deleted, data restored. m_wasTakenBack then tells PrintPendingPages that this template may
    // be tried again with its end page kept.
    const auto before = data.CreateDataState();
    StartPage();
    bool printed = false;
    if (!data.CheckAbort()) {
        PrepareForRecord();
        m_dataState = {};
        GetDataState(m_dataState);
        printed = TPrintPropertyObject::PrintObject();
    }
    if (PageIndexData->PageIsInPageIndex())
        data.AddPageInfo(FillPageInfo());
    for (int i = 0; i < GetChildCount(); ++i)
        GetChild(i).RenderObject();
    if (IsUnwantedEndPage()) {
        data.DeletePages(data.GetActPage(), data.GetActPage(), false, *GetEngine());
        RewindData();
        data.RestoreDataState(*before);
        m_wasTakenBack = true;
        return false;
    }
    if (printed)
        SelectSpecialPrinter();
    return printed;
}

void TPrintPage::StartPage()
{
    TPrintDataObjectBase &data = *GetDataObject();
    TCVVPEngine &engine = *GetEngine();
    const int page = data.GetActPage() + 1;
    // A new document has its first page already.
    if (page >= engine.GetPageCount())
        engine.AddPage();
    data.SetActPage(page);
    data.SelectEnginePage(page, engine);
    if (BroschuerenFuellseite->Value.Active)
        m_fillerPages.push_back(page);
    auto marker = std::make_unique<TPageAtEndObject>();
    marker->Kind = PageAtEnd->Value;
    marker->TemplateName = Name->Value;
    marker->PageIndex = page;
    // Pages that stay get a marker too, so its presence alone says nothing and readers must look
    // at Kind.
    engine.SetPageAtEndObject(engine.CurrentPage, std::move(marker));
    if (NotInPageNumbers->Value)
        data.AddUncountedPage(page);
    SetupEnginePage(page);
    if (FindParentOfClass(u"TPrintStkLstTypSection"_s))
        data.NotePageOfEntry(data.GetCurrentEntry(), page, !NotInContentList->Value && !NotInPageNumbers->Value);
}

// Width and height are set while the page is upright, and the final orientation comes last. Page
// types beyond the table fall back to A4. The current page is selected again at the end, since
// pageIndex may name another one.
void TPrintPage::SetupEnginePage(int pageIndex)
{
    TPrintDataObjectBase &data = *GetDataObject();
    TCVVPEngine &engine = *GetEngine();
    data.SelectEnginePage(pageIndex, engine);
    engine.SetOrientation(Portrait);
    const TPageSizeValue &size = PageSize->PageSize;
    constexpr int paperCodes[] = {CustomPaper, PaperA4, 1, 8, 4, NoPaper, 66, CustomPaper, CustomPaper};
    const int code = size.GetPageType() < std::size(paperCodes) ? paperCodes[size.GetPageType()] : PaperA4;
    if (code == NoPaper) {
        SetPrinterPaper(engine);
    } else {
        engine.SetPaperSize(code);
        if (code == CustomPaper) {
            engine.SetPageWidth(int(RoundCommercial(size.GetWidth())));
            engine.SetPageHeight(int(RoundCommercial(size.GetHeight())));
        }
    }
    engine.SetOrientation(QuerDruck->Value ? Landscape : Portrait);
    data.SelectEnginePage(data.GetActPage(), engine);
}

TPrintPageInfo TPrintPage::FillPageInfo() const
{
    TPrintDataObjectBase &data = *GetDataObject();
    TPrintPageInfo info;
    info.Page = data.GetActPage();
    const std::vector<TPrintPropertyTextDataField *> fields = PageIndexData->Fields.GetFields();
    // Must come before the loop, which reads DataValue. Page number and page count are flagged as
    // well, because the count is not final while pages are still being added.
    data.FillFieldValues(fields);
    for (const TPrintPropertyTextDataField *field : fields) {
        const bool isFunction = field->Kind == fkFunction;
        info.Fields.push_back({.IsPageNumber = isFunction && field->Value == "Page"_L1,
                               .IsPageCount = isFunction && field->Value == "AllPages"_L1,
                               .Value = field->DataValue});
    }
    return info;
}

bool TPrintPage::IsUnwantedEndPage()
{
    if (m_keepEndPage || NotPrintAsEndPage->Value == TPrintPropertyPageNotPrintAsEndPage::Normal)
        return false;
    const quint8 unwanted = ActPageIsRight() ? TPrintPropertyPageNotPrintAsEndPage::NotAsFrontPage
                                             : TPrintPropertyPageNotPrintAsEndPage::NotAsBackPage;
    // Asked afresh, since m_dataState was taken before the children printed and cannot tell
    // whether this page finished the data.
    PrintDataState state;
    GetDataState(state);
    return state.AllDone && NotPrintAsEndPage->Value == unwanted;
}

// The setup file is written once for a printer name. As soon as one special printer is known,
// pages without one are assigned the empty name explicitly; until then nothing is selected.
void TPrintPage::SelectSpecialPrinter()
{
    TCVVPEngine &engine = *GetEngine();
    const QString &name = SpecialPrinter->Value;
    if (!name.isEmpty() && !engine.HasPagePrinter(name)) {
        const QString fileName = WriteDeviceSetupFile(name);
        if (!fileName.isEmpty())
            GetDataObject()->AddTempFile(fileName);
        engine.AddPagePrinter(name, fileName);
    }
    if (engine.HasPagePrinters())
        engine.SelectPagePrinter(name);
}

void TPrintPage::FinishPages()
{
    TPrintPropertyObject::FinishPages();
    const PrintBrochurePages &brochure = BroschuerenFuellseite->Value;
    if (!brochure.Active)
        return;
    // Pages were added until there were enough; those that turned out to be too many go again.
    TPrintDataObjectBase &data = *GetDataObject();
    // Works from the back, so the remaining indexes stay valid. With fillers 6 to 11 and nothing
    // following, 11 down to 8 are deleted. It stops at 7, because 8 pages fill whole sheets, and
    // at most three fillers remain.
    while (!m_fillerPages.empty()) {
        const int page = m_fillerPages.back();
        if (m_fillerPages.size() < 4 && (page + 1 + brochure.PagesFollows) % 4 == 0)
            return;
        m_fillerPages.pop_back();
        data.MovePage(page, data.GetMaxPage(), *GetEngine());
        data.DeletePages(data.GetMaxPage(), data.GetMaxPage(), true, *GetEngine());
    }
}

void TPrintBand::ResetPrintState()
{
    TPrintPageObject::ResetPrintState();
    m_pendingAtListEnd = false;
    // Page 0 is a real page, so -1 stands for not printed yet.
    m_firstPage = -1;
}

// m_pendingAtListEnd keeps a closing band pending that found no room, even if its children have
// nothing left. Without it the page would not be repeated for the band.
bool TPrintBand::HasPendingOutput() const
{
    return !m_filtered &&
           (m_pendingAtListEnd || std::ranges::any_of(ChildrenOfClass<TPrintConfigBaseObject>(),
                                                      [](const auto *child) { return child->HasPendingOutput(); }));
}

bool TPrintBand::HasPendingItems() const
{
    return !m_filtered && std::ranges::any_of(ChildrenOfClass<TPrintConfigBaseObject>(),
                                              [](const auto *child) { return child->HasPendingItems(); });
}

bool TPrintBand::HasPendingRows() const
{
    return !m_filtered && std::ranges::any_of(ChildrenOfClass<TPrintConfigBaseObject>(),
                                              [](const auto *child) { return child->HasPendingRows(); });
}

void TPrintBand::RenderObject()
{
    // What a skipped band holds is not to be seen on this page.
    for (int i = 0; m_printed && i < GetChildCount(); ++i)
        GetChild(i).RenderObject();
}

bool TPrintBand::IsWanted()
{
    PrintDataState ownData;
    GetDataState(ownData);
    PrintDataState pageData;
    // Start and end of the list are judged by the whole page, data by the band itself. With no
    // page above it, pageData keeps its initial values.
    if (TPrintPage *page = TPrintPropertyObject::FindParentOfClass<TPrintPage>())
        page->GetDataState(pageData);
    switch (BandDataControl->Value) {
    case TPrintPropertyBandDataControl::WithData:
        return ownData.State == PrintDataState::HasData;
    case TPrintPropertyBandDataControl::AtListStart:
        // With whole texts the list may find room only on the next page, which this would take again.
        return pageData.AtListStart && (!GetDataObject()->KeepsWholeTexts || !WasPrintedBefore());
    case TPrintPropertyBandDataControl::AtListEnd:
        return pageData.AllDone;
    }
    return true;
}

bool TPrintBand::WasPrintedBefore() const
{
    // A band first printed on the current page does not count; it must have been on an earlier
    // one.
    return m_firstPage >= 0 && m_firstPage < GetDataObject()->GetActPage();
}

// Lifts the band's own maximum for the rest of a text, so what the parent still has free is the
// limit. This has to follow LayoutManager.Init, which sets the limit that is replaced here. Pos is
// not changed, so the next normal page has the old maximum again.
void TPrintBand::UseWholePage()
{
    const TPrintLayoutManager *manager = GetParentLayoutManager();
    if (!Pos->Position.AutoHeight || !manager)
        return;
    WorkPosition.MaxHeight = std::numeric_limits<int>::max();
    LayoutManager.SetLimit(manager->GetAvailableHeight(WorkPosition));
}

// A fixed height is returned as it is, whatever room there is. Otherwise the smaller of MaxHeight
// and free height counts: 800 and 300 give 300, but no value if MinHeight is 400, which tells
// PrintObject to leave the band out.
std::optional<double> TPrintBand::GetHeightLimit(double height)
{
    const TPrintPosition &position = Pos->Position;
    if (!position.AutoHeight)
        return height;
    double limit = position.MaxHeight;
    if (const TPrintLayoutManager *manager = GetParentLayoutManager())
        limit = std::min(limit, manager->GetAvailableHeight(WorkPosition));
    return limit < position.MinHeight ? std::nullopt : std::optional(limit);
}

bool TPrintBand::PrintObject()
{
    m_printed = false;
    if (GetDataObject()->CheckAbort())
        return false;
    const bool isAtListEnd = BandDataControl->Value == TPrintPropertyBandDataControl::AtListEnd;
    // Set before ShouldPrint, and read by the children's ShouldPrint through their parent. A band
    // that goes on also skips IsWanted, so the rest of a text is printed even where the band would
    // not start.
    OnlyGoesOn = GetDataObject()->UnfinishedTexts > 0 &&
                 std::ranges::any_of(ChildrenOfClass<TPrintDataTextObject>(), &TPrintDataTextObject::HasRest);
    if (!ShouldPrint() || !(OnlyGoesOn || IsWanted())) {
        RewindData();
        return false;
    }
    BeginPlacement();
    const QSizeF size = GetPrintRect(false).size();
    const std::optional<double> limit = GetHeightLimit(size.height());
    // Other bands without room leave no note here; their children still report what is pending.
    // EndPlacement is not reached in that case, so the parent's manager gets no final position.
    m_pendingAtListEnd = !limit && isAtListEnd;
    if (!limit) {
        RewindData();
        return false;
    }
    LayoutManager.Init(size.width(), std::min(size.height(), *limit), *limit);
    if (OnlyGoesOn)
        UseWholePage();
    m_printed = true;
    if (m_firstPage < 0)
        m_firstPage = GetDataObject()->GetActPage();
    const bool printed = TPrintPageObject::PrintObject();
    // The height is known only after the children have printed, and EndPlacement must pass it on
    // so that what follows is placed below the real end.
    if (Pos->Position.AutoHeight)
        WorkPosition.Height = LayoutManager.GetMaxBottom();
    EndPlacement();
    return printed;
}
