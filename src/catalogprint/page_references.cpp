/*
 * Writes table cells whose numbers are known only later. DeferPageCells suppresses the text of
 * such cells and leaves an object with the run for those printed; its Execute later selects the
 * page, fills the fields and renders the text in the old place. Derived classes differ just in how
 * they fill the fields.
 */
#include "catalogprint/page_references.h"

#include "catalogprint/table_texts.h"

AfterPrintCell::AfterPrintCell(TPrintTableObjectCell &cell, int page)
    : TAfterPrintObject(page), m_cell(MakePrintObject<TPrintTableObjectCell>()), m_rect(cell.GetPageClippedPosition())
{
    // The object outlives the row being printed, so it works on a copy of the cell and on the
    // rectangle of this moment.
    m_cell->Assign(cell);
    m_cell->WorkPosition = cell.WorkPosition;
}

AfterPrintCell::~AfterPrintCell() = default;

void AfterPrintCell::Execute(TPrintConfigBaseObject &config, TCVVPEngine &engine)
{
    TPrintDataObjectBase &data = *config.GetDataObject();
    data.SelectEnginePage(Page, engine);
    // The reference is taken before the move below empties m_cell. Execute can therefore run once
    // only, and the guard removes the cell from the tree again.
    TPrintTableObjectCell &cell = *m_cell;
    config.TakeOverChild(std::move(m_cell)); // from which it learns of the run
    const auto leave = qScopeGuard([&] { config.DeleteChild(cell); });
    FillPageFields(data, cell.Text->Fields.GetFields());
    constexpr bool noText = false;
    constexpr bool withFrame = false;
    cell.RenderText(cell.Text->GetText(data.GetLanguages(), data.GetViewerLanguage()), m_rect, noText, withFrame);
}

void AfterPrintCell::FillPageFields(TPrintDataObjectBase &data, const PrintFields &fields)
{
    data.FillPageNumberFields(fields, Page);
}

void TAfterPrintObjectBaugruppenPage::FillPageFields(TPrintDataObjectBase &run, const PrintFields &fields)
{
    auto &data = static_cast<TPrintDataObjectCatalog &>(run);
    for (TPrintPropertyTextDataField *field : fields) {
        // Fields that are not one of these three functions keep the value they had in the table.
        if (field->Kind != fkFunction)
            continue;
        if (field->Value == "Page"_L1)
            field->DataValue.SetText(data.GetModulePageText(m_module));
        else if (field->Value == "AllPages"_L1)
            field->DataValue.SetText(data.GetModulePageCountText(m_module));
        else if (field->Value == "Chapters"_L1)
            field->DataValue.SetText(data.GetModuleChapterText(m_module));
    }
}

void TAfterPrintObjectBaugruppenPageInhalt::FillPageFields(TPrintDataObjectBase &run, const PrintFields &fields)
{
    static_cast<TPrintDataObjectCatalog &>(run).FillTocPageFields(fields, m_tocIndex);
}

void DeferPageCells(const TPrintTableObjectRows &rows, TPrintDataObjectBase &data,
                    const std::function<bool(const TPrintPropertyTextDataField &field)> &isDeferred,
                    const std::function<std::unique_ptr<TAfterPrintObject>(TPrintTableObjectCell &cell)> &makeObject)
{
    for (int row = 0; row < rows.GetRowCount(); ++row) {
        for (int column = 0; !rows.GetRow(row).Hidden && column < rows.GetColumnCount(); ++column) {
            TPrintTableObjectCell &cell = rows.GetCell(column, row);
            // Set for cells without such a field too, which clears an earlier suppression. Printed
            // must be up to date here, so this is called after the rows are printed; hidden rows
            // are passed over.
            cell.SuppressText = std::ranges::any_of(cell.Text->Fields.GetFields(),
                                                    [&](const auto *field) { return isDeferred(*field); });
            if (cell.SuppressText && cell.Printed)
                data.AddAfterPrintObject(makeObject(cell));
        }
    }
}

void DeferPageNumbers(const TPrintTableObjectRows &rows, TPrintDataObjectBase &data)
{
    DeferPageCells(
        rows, data, std::mem_fn(&TPrintPropertyTextDataField::IsPageNumber),
        [&](TPrintTableObjectCell &cell) { return std::make_unique<AfterPrintCell>(cell, data.GetActPage()); });
}
