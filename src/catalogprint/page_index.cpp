/*
 * Prints a directory of pages and fills its columns with the texts noted for those pages. For the
 * pages before it, the section prints at once; for those that follow, it leaves an object with the
 * run that prints the index later and moves its pages to the place noted. PrintIndexNow does the
 * printing in both cases. The table takes its column texts from the current row of the page index
 * list, and cells with index columns or page numbers are handed over to be written once the
 * numbers are known.
 */
#include "catalogprint/page_index.h"

#include "catalogprint/page_references.h"
#include "catalogprint/table_texts.h"

#include "base/number_date_text.h"
#include "base/translation.h"
#include "print/page_engine.h"

namespace
{
// An index of the pages that follow: printed at the end and moved to its place.
class TPageIndexAfterPrintObject : public TPageIndexAfterPrintObjectBase
{
public:
    // Built when the section is reached. It notes the index that the first page of the directory
    // is to have and the data state of that moment, as the run has gone on when Execute is called.
    TPageIndexAfterPrintObject(TPrintPageIndexSection &section, TPrintDataObjectCatalog &data)
        : m_section(section), m_data(data), m_position(data.GetActPage() + 1), m_state(data.CreateDataState())
    {
    }

    bool Execute() override
    {
        TCVVPEngine &engine = *m_section.GetEngine();
        // Sides follow the final place, not the place of printing: an index that starts at page
        // index 10 but belongs at 3 is 7 pages off, an odd number, so left and right are swapped.
        m_section.InvertPageSide = (m_data.GetActPage() + 1 - m_position) % 2 != 0;
        const auto before = m_data.CreateDataState();
        m_data.RestoreDataState(*m_state);
        const auto restore = qScopeGuard([&] {
            m_section.InvertPageSide = false;
            m_data.RestoreDataState(*before);
        });
        const int last = m_data.GetActPage();
        m_section.PrintIndexNow();
        // What follows stays on its side of the sheet.
        if ((m_data.GetActPage() - last) % 2 != 0) {
            // An odd number of index pages would turn the sides of those behind them. With three
            // printed, one more page is counted in and four are moved.
            const int page = m_data.GetActPage() + 1;
            if (page >= engine.GetPageCount())
                engine.AddPage();
            m_data.SetActPage(page);
        }
        const int count = m_data.GetActPage() - last;
        // The source goes up with i because a page moved forward leaves those behind it at their
        // index: with last 9 and position 3, page 10 goes to 3, then 11 to 4.
        for (int i = 0; i < count; ++i)
            m_data.MovePage(last + 1 + i, m_position + i, engine);
        return true;
    }

private:
    TPrintPageIndexSection &m_section;
    TPrintDataObjectCatalog &m_data;
    const int m_position;
    const std::unique_ptr<TPrintDataObjectDataStateObject> m_state;
};

// A cell with the numbers of a listed page.
class TAfterPrintObjectPageIndexData : public AfterPrintCell
{
public:
    TAfterPrintObjectPageIndexData(TPrintTableObjectCell &cell, int page, int listedPage)
        : AfterPrintCell(cell, page), m_listedPage(listedPage)
    {
    }

    void PageMoved(int from, int to) override
    {
        AfterPrintCell::PageMoved(from, to);
        // The listed page can be moved as well as the page of the cell, so both indexes have to
        // follow until the text is written.
        m_listedPage = MovedPageIndex(m_listedPage, from, to);
    }

protected:
    void FillPageFields(TPrintDataObjectBase &run, const PrintFields &fields) override
    {
        AfterPrintCell::FillPageFields(run, fields);
        auto &data = static_cast<TPrintDataObjectCatalog &>(run);
        for (TPrintPropertyTextDataField *field : fields) {
            const int column = GetPageIndexColumn(*field);
            if (column < 1 || m_listedPage < 0)
                continue;
            // The numbers of the listed page are filled in before its texts are read below, so
            // that these can contain them.
            data.FillPageNumbers(m_listedPage);
            const TPrintPageInfo *info = data.GetPageInfo(m_listedPage);
            if (info && column <= int(info->Fields.size()))
                field->DataValue = info->Fields[size_t(column) - 1].Value;
        }
    }

private:
    int m_listedPage;
};

bool IsDeferredField(const TPrintPropertyTextDataField &field)
{
    return GetPageIndexColumn(field) >= 0 || field.IsPageNumber();
}
} // namespace

int GetPageIndexColumn(const TPrintPropertyTextDataField &field)
{
    // "PageIndex.Column3" gives 3. A name without anything behind the prefix, or with no number
    // there, gives -1 like a field of another kind.
    qint32 number = -1;
    const QString name = field.Value.section(u'.', 1);
    constexpr qsizetype prefix = 6; // "Column"
    if (field.Kind != fkDatabaseField || field.Value.section(u'.', 0, 0) != "PageIndex"_L1 || name.size() <= prefix ||
        !TryTextToInteger(name.sliced(prefix), number))
        return -1;
    return number;
}

void TPrintPageIndexSection::CreateProperties()
{
    TPrintSection::CreateProperties();
    Direction = &AddProperty<TPrintPropertyBool>(u"Direction"_s, u"!!Verzeichnis für die folgenden Seiten"_s);
}

QString TPrintPageIndexSection::GetTypeCaption() const
{
    return TranslateText(u"!!Abschnitt Seitenverzeichnis"_s);
}

bool TPrintPageIndexSection::ActPageIsRight() const
{
    // Page indexes start at 0, so index 0 is a right page and index 1 a left one, unless the sides
    // are swapped for a later move.
    return ((GetDataObject()->GetActPage() + 1) % 2 != 0) != InvertPageSide;
}

bool TPrintPageIndexSection::PrintObject()
{
    auto &data = static_cast<TPrintDataObjectCatalog &>(*GetDataObject());
    if (!data.BeginPageIndex())
        return true;
    bool printed = true;
    // The object takes its data state here, before EndPageIndex, so that the index can be printed
    // later from the state in which it was begun.
    if (Direction->Value)
        data.SetPendingPageIndex(std::make_unique<TPageIndexAfterPrintObject>(*this, data));
    else
        printed = PrintIndexNow();
    data.EndPageIndex();
    return printed;
}

// The index lists its own pages too, so it is printed anew until they are all in it.
bool TPrintPageIndexSection::PrintIndexNow()
{
    auto &data = static_cast<TPrintDataObjectCatalog &>(*GetDataObject());
    const int start = data.GetActPage();
    int end = start;
    bool newPageSeen = false;
    data.OnPageInfoAdded = [&newPageSeen] { newPageSeen = true; };
    // The callback refers to a local variable, so it must be gone when this method is left.
    const auto release = qScopeGuard([&] { data.OnPageInfoAdded = {}; });
    bool printed = false;
    while (!data.CheckAbort()) {
        // With start 4, a first pass that prints pages 5 and 6 sets end to 6. The next pass
        // deletes both, goes back to 4 and prints again with their infos in the list. A pass that
        // adds no page info is the last.
        if (end > start) {
            constexpr bool keepPageInfos = true;
            data.DeletePages(start + 1, end, keepPageInfos, *GetEngine());
            data.SetActPage(start);
        }
        data.PreparePageIndexList(end, start + 1, Direction->Value);
        printed = TPrintSection::PrintObject();
        if (!std::exchange(newPageSeen, false))
            break;
        end = data.GetActPage();
    }
    return printed;
}

bool TPrintPageIndexTable::CanAddTo(const TPrintConfigBaseObject &target) const
{
    return dynamic_cast<const TPrintPageIndexSection *>(&target) || target.FindParentOfClass<TPrintPageIndexSection>();
}

void TPrintPageIndexTable::ResolvePageIndexFields(const PrintFields &fields) const
{
    // Fields of other kinds are collected and filled in one call. An index column beyond the texts
    // of the page stays empty, as does one without a current row.
    PrintFields others;
    for (TPrintPropertyTextDataField *field : fields) {
        field->DataValue = {};
        const int column = GetPageIndexColumn(*field);
        if (column < 0) {
            others.push_back(field);
            continue;
        }
        const TPrintPageInfo *info = Data().GetCurrentPageIndexInfo();
        if (info && column >= 1 && column <= int(info->Fields.size()))
            field->DataValue = info->Fields[size_t(column) - 1].Value;
    }
    if (!others.empty())
        Data().FillFieldValues(others);
}

void TPrintPageIndexTable::FillRows(int, TPrintTableObjectRows &rows)
{
    ResolvePageIndexFields(GetCellFields(rows));
    SetCellTexts(rows, {}, Data().GetViewerLanguage());
}

void TPrintPageIndexTable::RowsPrinted(int, TPrintTableObjectRows &rows)
{
    // Both the current page and the listed page are noted now, because the list moves on before
    // the cell is written.
    DeferPageCells(rows, Data(), IsDeferredField, [this](TPrintTableObjectCell &cell) {
        return std::make_unique<TAfterPrintObjectPageIndexData>(cell, Data().GetActPage(),
                                                                Data().GetCurrentPageIndexPage());
    });
}

void TPrintPageIndexTable::PrepareRows(int, TPrintTableObjectRows &rows)
{
    // The filter decides by field values, so these are resolved before rows are hidden.
    if (const PrintFields fields = GetRowFilterFields(rows); !fields.empty())
        ResolvePageIndexFields(fields);
    HideFilteredRows(rows);
}
