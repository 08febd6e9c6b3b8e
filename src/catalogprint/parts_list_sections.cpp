/*
 * Prints the assemblies of a catalogue one after another, with the pages that suit the type of
 * each. The outer section walks the modules of the shared data object and passes control to the
 * child section found for the module's level; that section walks the sheets of the assembly and
 * prints its pages, with nested sections slipped in between. The reading position lives in the
 * data object and not in the pages, so whether to go on is asked of the data after printing.
 * Counter, print state and sheet matching must be set up before the first sheet.
 */
#include "catalogprint/parts_list_sections.h"

#include "catalogprint/control_sections.h"
#include "catalogprint/page_index.h"

#include "base/translation.h"

namespace
{
// The last page of one of these kinds.
TPrintPage *FindLastPage(const std::vector<TPrintPage *> &pages, std::initializer_list<int> types)
{
    // Searches from the back. Null means that the section has no such page, which
    // PrintSheetRepeated() counts as finished.
    const auto found = std::find_if(pages.rbegin(), pages.rend(), [&](const TPrintPage *page) {
        return std::ranges::find(types, int(page->StkPageType->Value)) != types.end();
    });
    return found == pages.rend() ? nullptr : *found;
}

// Tells the pages that use up drawings or rows from the others, such as start and end pages.
bool ShowsDrawingsOrEntries(const TPrintPage &page)
{
    const int type = page.StkPageType->Value;
    return type == TPrintPropertyStkPageType::DrawingPage || type == TPrintPropertyStkPageType::PartsListPage ||
           type == TPrintPropertyStkPageType::DrawingAndPartsListPage;
}
} // namespace

bool IsInPartsListSection(const TPrintConfigBaseObject &target)
{
    return dynamic_cast<const TPrintStkLstTypSection *>(&target) || target.FindParentOfClass<TPrintStkLstTypSection>();
}

const QStringList &TPrintPropertyStkSortTyp::GetChoices() const
{
    // The order must follow the enum in the header, InSequence then Repeated, as PrintObject()
    // compares the value with it.
    static const QStringList choices = {u"!!Zeichnungen und Stückliste der Reihe nach"_s,
                                        u"!!Zeichnungen und Stückliste bei mehreren Blättern wiederholen"_s};
    return choices;
}

// All assemblies

void TPrintStkLstSection::CreateProperties()
{
    TPrintSection::CreateProperties();
    DisableProperties({Name, POffset});
    UseImageIndex =
        &AddProperty<TPrintPropertyUseImageIndex>(u"UseImageIndex"_s, u"!!Abgleich Zeichnung und Stückliste"_s);
}

QString TPrintStkLstSection::GetTypeCaption() const
{
    return TranslateText(u"!!Abschnitt für Stücklisten"_s);
}

bool TPrintStkLstSection::AcceptsChildClass(const QString &registeredName) const
{
    return IsRegisteredPrintClassOf<TPrintStkLstTypSection>(registeredName);
}

TPrintStkLstTypSection *TPrintStkLstSection::FindTypSection(const QString &type) const
{
    return FindSectionOfType<TPrintStkLstTypSection>(*this, type);
}

bool TPrintStkLstSection::PrintObject()
{
    auto &data = static_cast<TPrintDataObjectCatalog &>(*GetDataObject());
    // The filter's fields need their values before Matches() is asked. Leaving here adds no page
    // counter.
    ResolveFilterFields(data, *Filter);
    if (!Filter->Matches())
        return false;
    const PrintPageCounter &counter = PageCounter->Value;
    data.AddPageCounter(counter.NumberStyle, counter.Restart, counter.StartNumber);
    ResetPrintState();
    // The next page to be begun: after 12 pages this is 13. If no assembly prints a page, LastPage
    // stays 12 and lies before FirstPage.
    FirstPage = data.GetActPage() + 1;
    for (; !data.ModulesDone() && !data.CheckAbort(); data.NextModule()) {
        // Noted before the section prints, so it is the page on which the assembly begins, and
        // noted even when no section is found for it.
        data.NotePageOfEntry(data.GetCurrentEntry(), data.GetActPage() + 1, false);
        // The result is not used; CheckAbort() in the loop head decides whether the next module
        // follows.
        if (TPrintStkLstTypSection *section = FindTypSection(data.GetModuleLevel()))
            section->PrintObject();
    }
    LastPage = data.LastModulePage = data.GetActPage();
    return true;
}

// One assembly

void TPrintStkLstTypSection::CreateProperties()
{
    TPrintSection::CreateProperties();
    // Filter is not read when this section prints: FindTypSection() chooses it by EbenenTyp
    // instead.
    DisableProperties({Name, MainIndexData, Filter});
    EbenenTyp = &AddProperty<TPrintPropertyString>(u"EbenenTyp"_s, u"!!Stücklistentyp"_s);
    PrintTyp = &AddProperty<TPrintPropertyStkSortTyp>(u"PrintTyp"_s, u"!!Druckreihenfolge"_s);
    UseImageIndex =
        &AddProperty<TPrintPropertyUseImageIndex>(u"UseImageIndex"_s, u"!!Abgleich Zeichnung und Stückliste"_s);
}

QString TPrintStkLstTypSection::GetTypeCaption() const
{
    return TranslateText(u"!!Stücklistentyp"_s) + u' ' + EbenenTyp->Value;
}

bool TPrintStkLstTypSection::AcceptsChildClass(const QString &registeredName) const
{
    return TPrintSection::AcceptsChildClass(registeredName) ||
           IsRegisteredPrintClassOf<TPrintPageIndexSection>(registeredName) ||
           IsRegisteredPrintClassOf<TPrintPageNumberConfigSection>(registeredName);
}

bool TPrintStkLstTypSection::CanAddTo(const TPrintConfigBaseObject &target) const
{
    return dynamic_cast<const TPrintStkLstSection *>(&target);
}

TPrintDataObjectCatalog &TPrintStkLstTypSection::GetCatalogData() const
{
    // The cast is unchecked, so the section may print only with a data object of this class.
    return static_cast<TPrintDataObjectCatalog &>(*GetDataObject());
}

void TPrintStkLstTypSection::MatchSheets()
{
    const TUseImageIndexValue &use = UseImageIndex->Value;
    if (!use.Enabled)
        return;
    TPrintDataObjectCatalog &data = GetCatalogData();
    constexpr int minimum = 2;
    if (use.Typ != TUseImageIndexValue::AsPartsListType) {
        data.PrepareSheetIndex(minimum, use.Field, use.Typ == TUseImageIndexValue::BySheetIndex);
        return;
    }
    const auto levels = GetConfig().GetStuecklistenDescription();
    if (const TEbenenDaten *level = levels->GetEbene(data.GetModuleLevel())) {
        // With AsPartsListType the level supplies the field: its sheet index field if one is set,
        // else its key field, and the flag says which it was. Without a level nothing is prepared.
        const bool bySheet = !level->BlattIndexFeld.isEmpty();
        data.PrepareSheetIndex(minimum, bySheet ? level->BlattIndexFeld : level->KeyFeld, bySheet);
    }
}

// Sections between the pages come once, before the page that follows them.
void TPrintStkLstTypSection::PrintChildSections(const TPrintPage *before)
{
    // Starts at the first child each time; the set holds back what was printed before. With
    // children S1, P1, S2, P2, page P1 brings S1, and P2 passes S1 again but prints just S2. A
    // null page matches no child, so the walk reaches the end.
    for (int i = 0; i < GetChildCount() && &GetChild(i) != before; ++i) {
        auto *section = dynamic_cast<TPrintSection *>(&GetChild(i));
        if (section && m_printedSections.insert(section).second)
            section->PrintObject();
    }
}

bool TPrintStkLstTypSection::PrintPageWithSections(TPrintPage &page)
{
    PrintChildSections(&page);
    return page.PrintObject();
}

// Each page in its order, and again while it has more to show. False after an abort.
bool TPrintStkLstTypSection::PrintPages(const std::vector<TPrintPage *> &pages, bool repeatDataPages)
{
    // After each page, those collected so far get the chance to continue. With repeatDataPages
    // false, pages with drawings or entries are left out of that list, so they print once per call
    // and their rest stays for the caller.
    TPrintDataObjectCatalog &data = GetCatalogData();
    const auto print = [this](TPrintPage &page) { return PrintPageWithSections(page); };
    std::vector<TPrintPage *> printed;
    for (TPrintPage *page : pages) {
        if (data.CheckAbort())
            return false;
        print(*page);
        if (repeatDataPages || !ShowsDrawingsOrEntries(*page))
            printed.push_back(page);
        if (!PrintPendingPages(data, printed, page == pages.back(), print))
            return false;
    }
    return true;
}

// Whichever ends first, the drawings or the parts list, begins anew beside the rest of the other.
bool TPrintStkLstTypSection::PrintSheetRepeated(const std::vector<TPrintPage *> &pages)
{
    using Type = TPrintPropertyStkPageType;
    TPrintDataObjectCatalog &data = GetCatalogData();
    const TPrintPage *drawings = FindLastPage(pages, {Type::DrawingPage, Type::DrawingAndPartsListPage});
    const TPrintPage *entries = FindLastPage(pages, {Type::PartsListPage, Type::DrawingAndPartsListPage});
    // A missing page must count as done, or the loop below would wait for items that nothing
    // prints.
    const auto drawingsDone = [&] { return !drawings || !drawings->HasPendingItems(); };
    const auto entriesDone = [&] { return !entries || !entries->HasPendingRows(); };
    for (TPrintPage *page : pages)
        page->CutsHighRows = ShowsDrawingsOrEntries(*page); // no other takes what such a page leaves
    if (!PrintPages(pages, false))
        return false;
    std::vector<TPrintPage *> repeated = pages;
    // The first pass has printed the start pages. The caller's list is left as it is.
    std::erase_if(repeated, [](const TPrintPage *page) { return page->StkPageType->Value == Type::StartPage; });
    // Taken once, after the first pass, and kept for all further ones. With one drawing and rows
    // for three pages, the drawings are done now and the rows are not, so two more passes show the
    // drawing again beside the next rows.
    const bool repeatDrawings = drawingsDone();
    const bool repeatEntries = entriesDone();
    while (!drawingsDone() || !entriesDone()) {
        // Taken before the resets: what is reset and printed to its end again compares as equal,
        // so just progress in the other part makes a difference.
        const auto before = data.CreateDataState();
        if (repeatDrawings)
            data.ResetImages();
        if (repeatEntries)
            data.ResetEntries();
        if (!PrintPages(repeated, false))
            return false;
        // A pass that moved nothing forward would repeat forever. The message ends this sheet, and
        // the result stays true so that the next sheets still print.
        if (data.CreateDataState()->IsEqual(*before)) {
            ReportNoRoom(*this);
            break;
        }
    }
    return true;
}

bool TPrintStkLstTypSection::PrintObject()
{
    TPrintDataObjectCatalog &data = GetCatalogData();
    // The same section object serves several assemblies, and each needs its nested sections anew.
    m_printedSections.clear();
    const PrintPageCounter &counter = PageCounter->Value;
    data.AddPageCounter(counter.NumberStyle, counter.Restart, counter.StartNumber);
    ResetPrintState();
    MatchSheets();
    std::vector<TPrintPage *> pages;
    std::vector<TPrintPage *> endPages;
    // End pages are held back until the last sheet is through; the order within both lists stays
    // that of the tree.
    for (TPrintPage *page : ChildrenOfClass<TPrintPage>())
        (page->StkPageType->Value == TPrintPropertyStkPageType::EndPage ? endPages : pages).push_back(page);

    for (data.ResetSheet(); !data.AllSheetsDone(); data.NextSheet()) {
        const bool isRepeated = PrintTyp->Value == TPrintPropertyStkSortTyp::Repeated;
        if (!(isRepeated ? PrintSheetRepeated(pages) : PrintPages(pages, true)))
            return false;
        // Start pages belong to the first sheet. With three sheets they come once, the other pages
        // for each sheet, and the end pages once.
        std::erase_if(pages, [](const TPrintPage *page) {
            return page->StkPageType->Value == TPrintPropertyStkPageType::StartPage;
        });
    }
    if (!PrintPages(endPages, true))
        return false;
    // Null asks for the sections that stand behind the last page, and for others not printed yet.
    PrintChildSections(nullptr);
    return true;
}
