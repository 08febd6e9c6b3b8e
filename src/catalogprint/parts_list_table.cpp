/*
 * Fills the rows of a parts list table from the current assembly and its current entry, and widens
 * the table to one matrix column per product. Cells first get their values from a field source and
 * then their texts, and matrix columns are filled a second time with the data of their product.
 * Page numbers stay placeholders until the cells are resolved later. The inserted columns are
 * temporary and must go before the table is expanded again.
 */
#include "catalogprint/parts_list_table.h"

#include "catalogprint/page_references.h"
#include "catalogprint/parts_list_sections.h"
#include "catalogprint/table_texts.h"
#include "db/parts_list_rows.h"

PrintFieldSource PartsListTable::GetSource(int kind) const
{
    const TPrintDataObjectBaseStkListen &data = Data();
    // The row stays null when there is no current entry, and callers have to allow for that. It
    // points into the data object's entry, so it must not be kept beyond that entry.
    PrintFieldSource source{
        .row = nullptr, .image = data.GetCurrentImageRecord(), .levels = data.GetHigherLevelRecords(), .lines = {}};
    if (kind == TPrintTableObjectRows::Header) {
        source.row = data.GetModuleRecord();
    } else if (const TPrintPartsListEntry *entry = data.GetCurrentPartsListEntry()) {
        source.row = &entry->Row;
        source.lines = entry->Lines;
    }
    return source;
}

void PartsListTable::FillCells(int kind, TPrintTableObjectRows &rows, bool placeholders)
{
    // Texts are put together from the field values, so the values must come first.
    Data().FillValues(GetSource(kind), GetCellFields(rows), placeholders);
    SetCellTexts(rows, Data().GetLanguages(), Data().GetViewerLanguage());
}

bool TPrintStkLstObject::CanAddTo(const TPrintConfigBaseObject &target) const
{
    return IsInPartsListSection(target);
}

TPrintDataObjectCatalog &TPrintStkLstObject::GetCatalogData() const
{
    return static_cast<TPrintDataObjectCatalog &>(*GetDataObject());
}

void TPrintStkLstObject::RewindData()
{
    TPrintTableObject::RewindData();
    // Takes back the columns inserted for the products, so the table has its own columns again.
    RemoveTemporaryColumns();
}

int TPrintStkLstObject::GetSubItemCount(int kind)
{
    // Only a data row can be split over its lines; other kinds count as one piece.
    return kind == TPrintTableObjectRows::Data ? GetCatalogData().GetEntryLineCount(GetCellFields(GetDataRows())) : 1;
}

void TPrintStkLstObject::SetSubItemLimit(int kind, int count)
{
    if (kind == TPrintTableObjectRows::Data)
        GetCatalogData().SplitEntry(count);
}

void TPrintStkLstObject::ClearSubItemLimit(int kind)
{
    // Undoes the split made by SetSubItemLimit().
    if (kind == TPrintTableObjectRows::Data)
        GetCatalogData().JoinEntry();
}

void TPrintStkLstObject::FillRows(int kind, TPrintTableObjectRows &rows)
{
    TPrintDataObjectCatalog &data = GetCatalogData();
    constexpr bool placeholders = true; // for the numbers of pages that do not exist yet
    FillCells(kind, rows, placeholders);
    // Counts matrix columns alone: if columns 1 and 2 of four are matrix columns, they show
    // products 0 and 1.
    int product = 0;
    for (int column = 0; column < GetColumnCount(); ++column) {
        const TPrintTableColumnInfo info = GetColumnInfo(column);
        if (!info.Matrix)
            continue;
        FillMatrixColumn(column, product, kind, rows);
        const TVakRecord *record = data.GetMatrix() ? data.GetMatrix()->GetProduct(product) : nullptr;
        if (kind == TPrintTableObjectRows::Header && info.Printed && record)
            data.RecordKeyword(*record, data.GetCurrentEntry());
        // Counted even when the column is not printed, so a hidden column keeps its product and
        // the ones after it do not shift.
        ++product;
    }
}

void TPrintStkLstObject::FillMatrixColumn(int column, int product, int kind, TPrintTableObjectRows &rows)
{
    TPrintDataObjectCatalog &data = GetCatalogData();
    PrintFieldSource source = GetSource(kind);
    // A header describes the product of its column; a data row keeps the entry as its source and
    // differs by the quantity alone.
    if (kind == TPrintTableObjectRows::Header)
        source.row = data.GetMatrix() ? data.GetMatrix()->GetProduct(product) : nullptr;
    const PrintFields fields = GetCellFields(rows, column);
    data.FillValues(source, fields, true);
    // Must follow FillValues(), which would otherwise overwrite the quantity, and precede the
    // texts built below.
    if (kind == TPrintTableObjectRows::Data)
        SetMatrixQuantities(product, fields);
    for (int row = 0; row < rows.GetRowCount(); ++row) {
        TPrintTableObjectCell &cell = rows.GetCell(column, row);
        cell.CellText = cell.Text->GetText(data.GetLanguages(), data.GetViewerLanguage());
    }
}

void TPrintStkLstObject::SetMatrixQuantities(int product, const PrintFields &fields) const
{
    const TPrintDataObjectCatalog &data = GetCatalogData();
    const TPrintPartsListEntry *entry = data.GetCurrentPartsListEntry();
    for (TPrintPropertyTextDataField *field : fields) {
        // A quantity field that refers to a higher level keeps the value it already has.
        if (field->Kind != fkDatabaseField || field->Value != "KATALOG.K_MENGE"_L1 || field->HigherLevel.Active)
            continue;
        // Without an entry, a matrix or a product for this column, the quantity counts as 0.
        const double quantity = entry && data.GetMatrix() && data.GetMatrix()->GetProduct(product)
                                    ? data.GetMatrix()->GetQuantity(entry->MatrixPart, product)
                                    : 0;
        field->DataValue.SetText(FormatMatrixQuantity(quantity));
    }
}

void TPrintStkLstObject::RowsPrinted(int kind, TPrintTableObjectRows &rows)
{
    TPrintDataObjectCatalog &data = GetCatalogData();
    const TVakRecord *row = GetSource(kind).row;
    const bool isEntry = kind == TPrintTableObjectRows::Data;
    if (isEntry && row)
        data.RecordKeyword(*row, data.GetCurrentEntry());
    const VersionedKey inner = row ? GetNamedAssembly(*row) : VersionedKey();
    // A header refers to the current assembly, an entry to the one it names, searched from behind
    // the current position: at entry 4 the search starts at 5. An entry that names none gets -1.
    const int module = !isEntry          ? data.GetCurrentEntry()
                       : inner.IsEmpty() ? -1
                                         : data.FindModuleIndex(inner, data.GetCurrentEntry() + 1);
    DeferPageCells(rows, data, IsPageFunction, [&](TPrintTableObjectCell &cell) {
        return std::make_unique<TAfterPrintObjectBaugruppenPage>(cell, data.GetActPage(), module);
    });
}

void TPrintStkLstObject::PrepareRows(int kind, TPrintTableObjectRows &rows)
{
    TPrintDataObjectCatalog &data = GetCatalogData();
    if (const PrintFields fields = GetRowFilterFields(rows); !fields.empty()) {
        const PrintFieldSource source = GetSource(kind);
        // No placeholders here, as the filter has to judge by real values.
        data.FillValues(source, fields, false);
        for (TPrintPropertyTextDataField *field : fields) {
            if (field->Kind == fkFunction && field->Value == "Hirarchy"_L1) {
                // Searched from the first module, unlike in RowsPrinted(). The depth is set after
                // FillValues() so that it is not overwritten.
                const int module = source.row ? data.FindModuleIndex(GetNamedAssembly(*source.row), 0) : -1;
                field->DataValue.SetText(QString::number(data.GetPathDepth(module)));
            }
        }
    }
    // Runs even when no filter field needed a value.
    HideFilteredRows(rows);
}

int TPrintStkLstObject::CountMatrixColumns() const
{
    int count = 0;
    for (int column = 0; column < GetColumnCount(); ++column)
        count += GetColumnInfo(column).Matrix;
    return count;
}

void TPrintStkLstObject::ExpandMatrixColumns()
{
    // Comes first, so that the count below covers the table's own columns and repeated calls do
    // not pile up copies. It also happens when there is no matrix.
    RemoveTemporaryColumns();
    const TPrintMatrixData *matrix = GetCatalogData().GetMatrix();
    if (!matrix || !HasMatrixColumns())
        return;
    // One matrix column and four products give three insertions. More columns than products are
    // left as they are.
    for (int count = CountMatrixColumns(); count < matrix->GetProductCount(); ++count)
        InsertMatrixColumn();
}

void TPrintStkLstObject::InsertMatrixColumn()
{
    int column = 0;
    // Has no upper bound and relies on the check for matrix columns in ExpandMatrixColumns().
    while (!GetColumnInfo(column).Matrix)
        ++column;
    // The first matrix column is the model for every copy, placed directly behind it: columns A
    // and B with four products become A, A, A, B.
    InsertColumn(column + 1);
    for (const int kind : {TPrintTableObjectRows::Header, TPrintTableObjectRows::Data}) {
        TPrintTableObjectRows &rows = GetRowBlock(kind);
        for (int row = 0; row < rows.GetRowCount(); ++row)
            rows.GetCell(column + 1, row).Assign(rows.GetCell(column, row));
    }
    TPrintTableColumnInfo info = GetColumnInfo(column);
    // Marks the copy for RemoveTemporaryColumns(); the rest of the settings are those of the
    // model.
    info.Temporary = true;
    SetColumnInfo(column + 1, info);
}

bool HasMatrixTable(const TPrintConfigBaseObject &object)
{
    const auto *table = dynamic_cast<const TPrintStkLstObject *>(&object);
    if (table && table->HasMatrixColumns())
        return true;
    // Goes down the tree child by child, so a table at any depth is found, and stops at the first
    // one.
    return std::ranges::any_of(object.ChildrenOfClass<TPrintConfigBaseObject>(),
                               [](const auto *child) { return HasMatrixTable(*child); });
}
