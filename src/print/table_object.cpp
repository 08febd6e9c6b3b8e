/*
 * Lays out and prints a table whose three blocks of rows share the same columns. Column data is
 * held in the cells, and the first data row is the one that is read for the whole table.
 * PrintObject starts a pass for each page: it selects the columns, prints the header and then item
 * after item until the room or the list ends. The list position, the column page and a few flags
 * carry over to the next pass. A table too wide for the page repeats the same items with its
 * further columns before it goes on in the list.
 */
#include "print/table_object.h"

#include "base/number_date_text.h"
#include "base/translation.h"
#include "print/page_engine.h"

// In the same order as blockKeys.
const QStringList TPrintTableObjectRows::Captions = {u"!!Überschriftenzeilen"_s, u"!!Datenzeilen"_s,
                                                     u"!!Abschnittsverweise"_s};

namespace
{
// The position is the kind of the block and also its place among the children of the table. Loops
// over the blocks run up to blockCount, so a new block needs its key here.
constexpr QLatin1StringView blockKeys[] = {"\\Headers"_L1, "\\Rows"_L1, "\\Sections"_L1};
constexpr int blockCount = int(std::size(blockKeys));
} // namespace

void TPrintTableObjectCell::CreateProperties()
{
    // Has to come first, because Pos, Name, Filter and others used below are created by it.
    TPrintTextObject::CreateProperties();
    constexpr int defaultWidth = 500;
    // Sets value and default together, so that a new cell counts as unchanged. These switches
    // belong to the column, and SetColumnInfo writes them to the cell of every row.
    const auto addBool = [this](const QString &name, const QString &caption, bool value) {
        auto &property = AddProperty<TPrintPropertyBool>(name, caption);
        property.Value = property.DefaultValue = value;
        property.Visible = false;
        return &property;
    };
    Width = &AddProperty<TPrintPropertyDimension>(u"Width"_s, u"!!Weite"_s);
    Width->Value = Width->DefaultValue = defaultWidth;
    Text = &AddProperty<TPrintPropertyTextData>(u"Text"_s, u"!!Text"_s);
    Text->Tables = {u"KATALOG"_s, u"MAT"_s, u"PREISE"_s};
    Matrix = addBool(u"Matrix"_s, u"!!Spalte für Variantenstückliste"_s, false);
    DynamicSize = addBool(u"DynamicSize"_s, u"!!Spalte dynamisch vergrößern"_s, false);
    // A new column is fixed and so appears on every column page until this is switched off.
    Fixed = addBool(u"Fixed"_s, u"!!Fixe Spalte"_s, true);
    BackColorSecondRow =
        &AddProperty<TPrintPropertyColorSecondRow>(u"BackColorSecondRow"_s, u"!!Hintergrundfarbe (alternierend)"_s);
    for (TPrintProperty *unused : std::initializer_list<TPrintProperty *>{Width, Pos, PrintOnPages, Name, Filter})
        unused->Visible = false;
    Name->Stored = false;
}

const TPrintPropertyColor &TPrintTableObjectCell::GetBackColor() const
{
    // AlternateRow is set by PrintRows just while the cell prints, so at other times the normal
    // color applies.
    return AlternateRow && BackColorSecondRow->Active() ? *BackColorSecondRow : *BackColor;
}

bool TPrintTableObjectCell::PrintObject()
{
    // A row that only fills the room is handled like suppressed text.
    RenderText(CellText, GetPageClippedPosition(), SuppressText || FillRow, true);
    return true;
}

bool TPrintTableObjectCell::CanAddTo(const TPrintConfigBaseObject &target) const
{
    return dynamic_cast<const TPrintTableObjectRow *>(&target);
}

void TPrintTableObjectCell::SetPlace(const QRectF &place)
{
    m_placed = true;
    WorkPosition.X = place.x();
    WorkPosition.Y = place.y();
    WorkPosition.Width = place.width();
    WorkPosition.Height = place.height();
}

TPrintTableColumnInfo TPrintTableObjectCell::GetColumnInfo() const
{
    // Temporary and Printed are states of the run and not properties. They travel along so that a
    // cell added later agrees with its column.
    return {.Width = double(Width->Value),
            .Matrix = Matrix->Value,
            .DynamicSize = DynamicSize->Value,
            .Fixed = Fixed->Value,
            .Temporary = Temporary,
            .Printed = Printed};
}

void TPrintTableObjectCell::SetColumnInfo(const TPrintTableColumnInfo &info)
{
    Width->Value = int(RoundCommercial(info.Width));
    Matrix->Value = info.Matrix;
    DynamicSize->Value = info.DynamicSize;
    Fixed->Value = info.Fixed;
    Temporary = info.Temporary;
    Printed = info.Printed;
}

void TPrintTableObjectCell::AssignKeepSize(const TPrintTableObjectCell &other)
{
    // Has to be taken before Assign, which overwrites the width and the switches of the column.
    const TPrintTableColumnInfo info = GetColumnInfo();
    Assign(other);
    SetColumnInfo(info);
}

void TPrintTableObjectRow::CreateProperties()
{
    constexpr int defaultHeight = 100;
    Height = &AddProperty<TPrintPropertyDimension>(u"Height"_s, u"!!Höhe"_s);
    Height->Value = Height->DefaultValue = defaultHeight;
    RowFilter = &AddProperty<TPrintPropertyRowFilter>(u"RowFilter"_s, u"!!Zeilenfilter"_s);
    AutoHeight = &AddProperty<TPrintPropertyBool>(u"AutoHeight"_s, u"!!Höhe automatisch anpassen"_s);
    // With this on, Height is the least height and longer text makes the row grow.
    AutoHeight->Value = AutoHeight->DefaultValue = true;
}

void TPrintTableObjectRow::SetCellCount(int count)
{
    while (GetCellCount() < count)
        AddChild<TPrintTableObjectCell>();
    // The max turns a negative count into 0. Otherwise the loop would go on with no cell left and
    // ask for child -1.
    while (GetCellCount() > std::max(count, 0))
        DeleteChild(GetChild(GetCellCount() - 1));
}

bool TPrintTableObjectRow::CanHoldClass(const QString &registeredName) const
{
    return IsRegisteredPrintClassOf<TPrintTableObjectCell>(registeredName);
}

double TPrintTableObjectRow::GetRowHeight() const
{
    // With a Height of 100 and texts that need 80 and 140 the row gets 140, or 100 if AutoHeight
    // is off. The cells must have their widths by then.
    double height = Height->Value;
    for (int i = 0; AutoHeight->Value && i < GetCellCount(); ++i) {
        if (!GetCell(i).CellText.isEmpty())
            height = std::max(height, GetCell(i).GetTextAutoHeight());
    }
    return height;
}

void TPrintTableObjectRows::SetRowCount(int count)
{
    // Also a block that had no rows gets the columns of the table.
    const TPrintTableObject &table = GetTable();
    const int columns = table.GetColumnCount();
    // New rows are appended, each with a cell for every column and the data of that column;
    // surplus rows are removed from the end.
    while (GetRowCount() < count) {
        auto &row = AddChild<TPrintTableObjectRow>();
        row.SetCellCount(columns);
        for (int column = 0; column < columns; ++column)
            row.GetCell(column).SetColumnInfo(table.GetColumnInfo(column));
    }
    while (GetRowCount() > std::max(count, 0))
        DeleteChild(GetChild(GetRowCount() - 1));
}

void TPrintTableObjectRows::SetTableRowHeight(int row, double height)
{
    GetRow(row).Height->Value = int(RoundCommercial(height));
}

void TPrintTableObjectRows::InsertRow(int index)
{
    // The new row starts at the end and is swapped upwards, so the others keep their order. With 4
    // rows and index 1 the swaps are 4-3, 3-2 and 2-1. An index past the end leaves it last.
    SetRowCount(GetRowCount() + 1);
    // Must precede the swaps: row 0 is the model here, and with index 0 the new row would take
    // that place.
    NormalizeColumns();
    for (int row = GetRowCount() - 1; row > index; --row)
        ExchangeRows(row, row - 1);
}

void TPrintTableObjectRows::DeleteRow(int index)
{
    if (index >= 0 && index < GetRowCount() && CanDeleteRow())
        DeleteChild(GetChild(index));
}

void TPrintTableObjectRows::NormalizeColumns()
{
    // Row 0 is the model for the others. A block with one row or none stays as it is.
    for (int row = 1; row < GetRowCount(); ++row) {
        GetRow(row).SetCellCount(GetColumnCount());
        for (int column = 0; column < GetColumnCount(); ++column)
            GetCell(column, row).SetColumnInfo(GetCell(column, 0).GetColumnInfo());
    }
}

bool TPrintTableObjectRows::IsHidden() const
{
    // Also true for a block without rows.
    return std::ranges::all_of(ChildrenOfClass<TPrintTableObjectRow>(), &TPrintTableObjectRow::Hidden);
}

bool TPrintTableObjectRows::CanHoldClass(const QString &registeredName) const
{
    return IsRegisteredPrintClassOf<TPrintTableObjectRow>(registeredName);
}

const TPrintTableObject &TPrintTableObjectRows::GetTable() const
{
    // The cast is unchecked: a block has to be the child of a table, and this must not be called
    // before it is.
    return static_cast<const TPrintTableObject &>(*GetParent());
}

int TPrintTableObjectRows::GetInheritedValue() const
{
    return GetTable().GetRowBlockInheritedValue(GetBlockKind());
}

bool TPrintTableObjectRows::GetInheritedOption() const
{
    return GetTable().GetRowBlockInheritedOption(GetBlockKind());
}

quint8 TPrintTableObjectRows::GetInheritedSetting(const TPrintProperty &) const
{
    return GetTable().GetRowBlockFieldKinds(GetBlockKind());
}

void TPrintTableObject::CreateProperties()
{
    constexpr double defaultHeight = 2000;
    constexpr int defaultColumns = 3;
    TPrintPageObject::CreateProperties();
    Frame = &AddProperty<TPrintPropertyFrame>(u"Frame"_s, u"!!Rahmen"_s);
    Font = &AddProperty<TPrintPropertyFont>(u"Font"_s, u"!!Schriftart"_s);
    PrintOnlyIfDataAvailable =
        &AddProperty<TPrintPropertyBool>(u"PrintOnlyIfDataAvailable"_s, u"!!Nur drucken falls Daten anliegen"_s);
    PrintAllRows = &AddProperty<TPrintPropertyBool>(u"PrintAllRows"_s, u"!!Druckbereich mit leeren Zeilen auffüllen"_s);
    Pos->Position.Height = defaultHeight;
    Pos->Position.AutoHeightAllowed = true;
    Align->Visible = Name->Visible = false;
    // All blocks must exist before the first gets rows, because SetRowCount asks the table for its
    // columns and the table looks them up in the data block.
    for (int kind = 0; kind < blockCount; ++kind)
        AddChild<TPrintTableObjectRows>();
    for (int kind = 0; kind < blockCount; ++kind)
        GetRowBlock(kind).SetRowCount(1);
    SetColumnCount(defaultColumns);
}

void TPrintTableObject::PrepareRows(int, TPrintTableObjectRows &rows)
{
    // Also brings back the rows that CutRows has hidden for the item before.
    for (int row = 0; row < rows.GetRowCount(); ++row)
        rows.GetRow(row).Hidden = false;
}

template <typename Change>
void TPrintTableObject::ForEachRow(Change change) const
{
    // Goes through all blocks, so that no row gets out of step with the columns of the others.
    for (int kind = 0; kind < blockCount; ++kind) {
        for (int row = 0; row < GetRowBlock(kind).GetRowCount(); ++row)
            change(GetRowBlock(kind).GetRow(row));
    }
}

int TPrintTableObject::GetColumnCount() const
{
    // At least 1 even without data rows, so callers can count on a column.
    return std::max(1, GetRowBlock(TPrintTableObjectRows::Data).GetColumnCount());
}

void TPrintTableObject::SetColumnCount(int count)
{
    ForEachRow([=](TPrintTableObjectRow &row) { row.SetCellCount(count); });
}

TPrintTableColumnInfo TPrintTableObject::GetColumnInfo(int column) const
{
    const TPrintTableObjectRows &rows = GetRowBlock(TPrintTableObjectRows::Data);
    // The first data row speaks for the whole table. A column beyond its cells yields the plain
    // defaults.
    return column < rows.GetColumnCount() ? rows.GetCell(column, 0).GetColumnInfo() : TPrintTableColumnInfo();
}

void TPrintTableObject::SetColumnInfo(int column, const TPrintTableColumnInfo &info)
{
    // Each row needs a cell at this index, so the column count has to be set before.
    ForEachRow([&](TPrintTableObjectRow &row) { row.GetCell(column).SetColumnInfo(info); });
}

void TPrintTableObject::ExchangeColumns(int a, int b)
{
    ForEachRow([=](TPrintTableObjectRow &row) { row.ExchangeChildren(a, b); });
}

void TPrintTableObject::InsertColumn(int index)
{
    // Works like InsertRow: appended in every row, then swapped to the left until it stands at the
    // index.
    SetColumnCount(GetColumnCount() + 1);
    for (int column = GetColumnCount() - 1; column > index; --column)
        ExchangeColumns(column, column - 1);
}

void TPrintTableObject::DeleteColumn(int index)
{
    // The last remaining column cannot be deleted, in line with the minimum in GetColumnCount.
    if (index < 0 || index >= GetColumnCount() || GetColumnCount() == 1)
        return;
    ForEachRow([=](TPrintTableObjectRow &row) { row.DeleteChild(row.GetCell(index)); });
}

void TPrintTableObject::RemoveTemporaryColumns()
{
    // Runs backwards, since deleting a column moves the later ones down by one and a forward loop
    // would skip some.
    for (int column = GetColumnCount(); column-- > 0;) {
        if (GetColumnInfo(column).Temporary)
            DeleteColumn(column);
    }
}

void TPrintTableObject::LoadFromConfig(TVakConfig &config, const QString &path)
{
    LoadProperties(config, path);
    for (int kind = 0; kind < blockCount; ++kind) {
        TPrintTableObjectRows &rows = GetRowBlock(kind);
        // Removes the rows made by CreateProperties, or the loaded ones would be added to them.
        rows.FreeChildren();
        rows.LoadFromConfig(config, path + blockKeys[kind]);
    }
    TPrintTableObjectRows &data = GetRowBlock(TPrintTableObjectRows::Data);
    // Column data is read from the first data row, so there has to be one even if none was stored.
    data.SetRowCount(std::max(1, data.GetRowCount()));
    // Gives every row as many cells as the data block has columns, also where fewer or more were
    // stored.
    SetColumnCount(GetColumnCount());
}

void TPrintTableObject::SaveToConfig(TVakConfig &config, const QString &path) const
{
    config.WriteString(path + "\\ClassName"_L1, GetClassName());
    SaveProperties(config, path);
    for (int kind = 0; kind < blockCount; ++kind)
        GetRowBlock(kind).SaveToConfig(config, path + blockKeys[kind]);
}

void TPrintTableObject::GetDataState(PrintDataState &state)
{
    TPrintPageObject::GetDataState(state);
    state.AtListStart |= IsAtListStart();
    state.Add(!IsAtListEnd());
}

// Fixed columns are there on every page; the others share the room that these leave. Returns the page of each column.
std::vector<int> TPrintTableObject::GetColumnPages(int &pages) const
{
    const double width = Pos->Position.Width;
    double fixedWidth = 0;
    // The room of the fixed columns is taken off on every page, so their sum has to be known
    // before the others are spread.
    for (int column = 0; column < GetColumnCount(); ++column)
        fixedWidth += GetColumnInfo(column).Fixed ? GetColumnWidth(column) : 0;
    std::vector<int> columnPages;
    double used = 0;
    // Ends as the index of the last page and not as a count: 0 means that all columns fit on one.
    pages = 0;
    for (int column = 0; column < GetColumnCount(); ++column) {
        const TPrintTableColumnInfo info = GetColumnInfo(column);
        if (!info.Fixed) {
            // Width 1000, 200 of it fixed, others of 500, 400 and 300: the second would need 1100
            // and opens page 1, where the third still fits with 900. The test for used lets a
            // column that is too wide by itself have a page, without an empty one before it.
            if (used != 0 && width < info.Width + used + fixedWidth) {
                ++pages;
                used = 0;
            }
            used += info.Width;
        }
        columnPages.push_back(info.Fixed ? -1 : pages);
    }
    return columnPages;
}

bool TPrintTableObject::HasMoreColumnPages(int index) const
{
    int pages = 0;
    GetColumnPages(pages);
    // pages is the last index, so with 1 there is more after page 0 but not after page 1.
    return index < pages;
}

void TPrintTableObject::ComputeColumnPages()
{
    int pages = 0;
    const std::vector<int> columnPages = GetColumnPages(pages);
    for (int column = 0; column < GetColumnCount(); ++column) {
        // Fixed columns have page -1 and are printed with every part.
        const bool printed = columnPages[column] < 0 || columnPages[column] == GetColumnPage();
        ForEachRow([=](TPrintTableObjectRow &row) { row.GetCell(column).Printed = printed; });
    }
}

void TPrintTableObject::BeginPrintRun()
{
    TPrintPageObject::BeginPrintRun();
    m_filtered = m_printIncomplete = m_isRowTooHigh = false;
}

bool TPrintTableObject::HasPendingRows() const
{
    // A pass that printed nothing asks for no further page, since a row that fits nowhere would
    // otherwise do so without end. The exception is a row that is too high where the page allows
    // cutting it.
    return !m_filtered && (!m_printIncomplete || (m_isRowTooHigh && CutsHighRows())) && !IsAtListEnd();
}

bool TPrintTableObject::CutsHighRows() const
{
    const TPrintPage *page = TPrintPropertyObject::FindParentOfClass<TPrintPage>();
    return page && page->CutsHighRows;
}

void TPrintTableObject::BeginPlacement()
{
    TPrintPageObject::BeginPlacement();
    // Sets Printed in the cells, which the sum of the widths below depends on.
    ComputeColumnPages();
    double width = 0;
    bool isDynamic = false;
    bool hasMatrix = false;
    for (int column = 0; column < GetColumnCount(); ++column) {
        const TPrintTableColumnInfo info = GetColumnInfo(column);
        if (!info.Printed)
            continue;
        width += info.Width;
        isDynamic |= info.DynamicSize;
        hasMatrix |= info.Matrix;
    }
    const double configured = Pos->Position.Width;
    // Columns of 700 in a table set to 1000 make it 700 wide, or 1000 if one is dynamic; with 900
    // of columns in a table set to 600, a dynamic one leads to 900. A matrix column keeps the set
    // width in any case.
    WorkPosition.Width = hasMatrix ? configured : isDynamic ? std::max(width, configured) : width;
}

double TPrintTableObject::LayoutRowCells(TPrintTableObjectRows &rows) const
{
    // What the printed columns leave of the table's width goes to a dynamic one.
    double room = WorkPosition.Width;
    for (int column = 0; column < GetColumnCount(); ++column)
        room -= GetColumnInfo(column).Printed ? GetColumnWidth(column) : 0;
    double height = 0;
    for (int i = 0; i < rows.GetRowCount(); ++i) {
        TPrintTableObjectRow &row = rows.GetRow(i);
        if (row.Hidden)
            continue;
        double x = 0;
        double extra = std::max(room, 0.0);
        for (int column = 0; column < row.GetCellCount(); ++column) {
            TPrintTableObjectCell &cell = row.GetCell(column);
            double width = cell.Width->Value;
            if (cell.DynamicSize->Value) {
                width += extra;
                // The first printed dynamic column takes all the extra room. One that belongs to
                // another page is measured with it but does not use it up.
                extra = cell.Printed ? 0 : extra;
            }
            // The width has to be set before GetRowHeight is asked, as the height of wrapped text
            // depends on it. Place and height within the block follow below.
            cell.SetPlace({x, 0, width, 0});
            // Columns of other pages take no space here, so the printed ones close up.
            x += cell.Printed ? width : 0;
        }
        // Also by the cells of other pages, so that the rows are equally high on all of them.
        const double rowHeight = row.GetRowHeight();
        for (int column = 0; column < row.GetCellCount(); ++column) {
            // Counts from the top of the block; PrintRows moves it to its place in the table.
            row.GetCell(column).WorkPosition.Y = height;
            row.GetCell(column).WorkPosition.Height = rowHeight;
        }
        height += rowHeight;
    }
    return height;
}

void TPrintTableObject::PrintRows(TPrintTableObjectRows &rows, double top, bool fill, bool alternate)
{
    // Adds to the positions, so it may run once for each layout. All rows are moved before
    // RowsPrinted is called, which thus sees their final places.
    for (int i = 0; i < rows.GetRowCount(); ++i) {
        for (int column = 0; !rows.GetRow(i).Hidden && column < rows.GetRow(i).GetCellCount(); ++column)
            rows.GetCell(column, i).WorkPosition.Y += top;
    }
    // Rows that only fill the room hold no data and are not announced.
    if (!fill)
        RowsPrinted(rows.GetBlockKind() == TPrintTableObjectRows::Header ? 0 : 1, rows);
    for (int i = 0; i < rows.GetRowCount(); ++i) {
        for (int column = 0; !rows.GetRow(i).Hidden && column < rows.GetRow(i).GetCellCount(); ++column) {
            TPrintTableObjectCell &cell = rows.GetCell(column, i);
            if (!cell.Printed)
                continue;
            cell.FillRow = fill;
            cell.AlternateRow = alternate;
            cell.PrintObject();
            // Reset at once, as the same cells serve the next item and are also asked for their
            // color outside of printing.
            cell.FillRow = cell.AlternateRow = false;
        }
    }
}

double TPrintTableObject::GetAvailableHeight() const
{
    const TPrintLayoutManager *manager = GetParentLayoutManager();
    // Without a layout manager nothing limits the height.
    return manager ? manager->GetAvailableHeight(WorkPosition) : std::numeric_limits<double>::max();
}

bool TPrintTableObject::PrintHeader(Pass &pass)
{
    TPrintTableObjectRows &rows = GetHeaderRows();
    PrepareRows(0, rows);
    FillRows(0, rows);
    const double height = LayoutRowCells(rows);
    // Nothing has been printed yet at this point, so the caller can leave the table to another
    // page.
    if (height > pass.available)
        return false;
    PrintRows(rows, 0, false, false);
    pass.used = height;
    return true;
}

// Finds the number of lines of the item that still fit; the others follow on the next page.
bool TPrintTableObject::ShortenItem(const Pass &pass, TPrintTableObjectRows &rows)
{
    // Halves the range between a number that fits and one that does not. With 8 lines of which 5
    // fit it tries 4, 6 and 5. The caller must have found that the whole item is too high, as the
    // full count is taken as too many without a test.
    int fitting = 0;
    for (int tooMany = GetSubItemCount(1); tooMany - fitting > 1;) {
        const int lines = fitting + std::max(1, (tooMany - fitting) / 2);
        SetSubItemLimit(1, lines);
        PrepareRows(1, rows);
        FillRows(1, rows);
        (LayoutRowCells(rows) + pass.used <= pass.available ? fitting : tooMany) = lines;
    }
    // On a page without data one line is taken even if it does not fit, as the page would
    // otherwise make no progress; PrintItem then cuts it.
    if (fitting == 0 && !pass.hasData && CutsHighRows())
        fitting = 1;
    // The last number tried may have been too many, so the limit is set again. Nothing is printed
    // here: PrintItem is called once more and fills the rows under this limit.
    if (fitting > 0)
        SetSubItemLimit(1, fitting);
    else
        ClearSubItemLimit(1);
    return fitting > 0;
}

// Rows that would get less than their least height are left out.
double TPrintTableObject::CutRows(TPrintTableObjectRows &rows, double room)
{
    double height = 0;
    for (int i = 0; i < rows.GetRowCount(); ++i) {
        TPrintTableObjectRow &row = rows.GetRow(i);
        // Ends the room here, which hides all rows that follow. With 250 left and rows of least
        // height 100 that need 100, 180 and 100, the first stays, the second is cut to 150 and the
        // third is left out. Only the last visible row gets shorter, so the places from
        // LayoutRowCells remain right.
        if (room - height < std::max(row.Height->Value, 1))
            room = height;
        row.Hidden = row.Hidden || height >= room;
        if (row.Hidden)
            continue;
        const double rowHeight = std::min(row.GetRowHeight(), room - height);
        for (int column = 0; column < row.GetCellCount(); ++column)
            row.GetCell(column).WorkPosition.Height = rowHeight;
        height += rowHeight;
    }
    return height;
}

bool TPrintTableObject::PrintItem(Pass &pass, bool fill)
{
    // Returns true if the loop is to go on, which includes an item that was only shortened and
    // comes up again.
    TPrintTableObjectRows &rows = GetDataRows();
    PrepareRows(1, rows);
    if (fill) {
        // The cells still hold the texts of the item before.
        for (int row = 0; row < rows.GetRowCount(); ++row) {
            for (int column = 0; column < rows.GetRow(row).GetCellCount(); ++column)
                rows.GetCell(column, row).CellText.clear();
        }
        // A filling row needs some height, even if the item before had all its rows hidden.
        if (rows.GetRowCount() > 0 && rows.IsHidden())
            rows.GetRow(0).Hidden = false;
    } else {
        FillRows(1, rows);
    }
    double height = LayoutRowCells(rows);
    // A row without height would never use up the room, and the loop in PrintItems would not end.
    if (fill && height <= 0)
        return false;
    if (height + pass.used > pass.available) {
        // Other columns of the item have been printed as it is.
        if (!fill && !pass.end && GetSubItemCount(1) > 1 && ShortenItem(pass, rows))
            return true;
        // Something stands on this page already, so the item can wait for the next one, where it
        // has more room.
        if (fill || pass.hasData)
            return false;
        // Remembers that this was met before, so that it is reported once until a pass prints data
        // again.
        const bool isReported = std::exchange(m_isRowTooHigh, true);
        height = CutsHighRows() ? CutRows(rows, pass.available - pass.used) : 0;
        if (height <= 0)
            return false;
        if (!isReported)
            ReportNoRoom(*this);
    }
    // Items count from 0, so the second, fourth and so on get the alternate color.
    PrintRows(rows, pass.used, fill, pass.items % 2 == 1);
    // An item with all rows hidden is not counted, which keeps the colors alternating for what is
    // seen.
    pass.items += !rows.IsHidden();
    pass.used += height;
    pass.hasData = true;
    if (!fill)
        NextItem();
    return true;
}

void TPrintTableObject::PrintItems(Pass &pass)
{
    TPrintDataObjectBase &data = *GetDataObject();
    while (!data.CheckAbort()) {
        // A later part of the columns stops where the first part ended, even if there is still
        // room for more items.
        const bool isPartDone = pass.end && GetListPosition() >= *pass.end;
        const bool fill = isPartDone || IsAtListEnd();
        // After the last item the loop goes on with empty rows if PrintAllRows is set, until one
        // no longer fits.
        if ((fill && !PrintAllRows->Value) || !PrintItem(pass, fill))
            return;
    }
}

// All parts of the columns show the same items. Where a later part has less room, it goes on on the next page.
void TPrintTableObject::FinishColumnPage(int first, const Pass &pass)
{
    const int columnPage = GetColumnPage();
    // This part stopped early, so column page and list position stay and the next pass carries on
    // with the same columns.
    if (pass.end && GetListPosition() < *pass.end)
        return;
    // After the last part the list position stays where it is, and the first columns go on with
    // the next items.
    if (!HasMoreColumnPages(columnPage)) {
        SetColumnPage(0);
        return;
    }
    TPrintDataObjectBase::RowRange &rows = GetDataObject()->WideTableRows[GetClassName()];
    // The first part sets the range for the others. If it printed items 0 to 9, the range is 0 to
    // 10, and the list returns to 0 for the next columns.
    if (columnPage == 0)
        rows = {first, GetListPosition()};
    SetColumnPage(columnPage + 1);
    SetListPosition(rows.first);
}

void TPrintTableObject::PrintPass()
{
    const TPrintPosition &position = Pos->Position;
    // Must be read before printing, which moves the position on.
    const int first = GetListPosition();
    BeginPlacement();
    // Assumed until data has been printed; HasPendingRows relies on it after the pass.
    m_printIncomplete = true;
    const QRectF rect = GetPageClippedPosition();
    const double room = GetAvailableHeight();
    // With automatic height, a MaxHeight of 2000 and 1200 left on the page give 1200; otherwise
    // the table's own height counts, also limited by what is left.
    Pass pass{.available = std::min(position.AutoHeight ? position.MaxHeight : rect.height(), room)};
    if (GetColumnPage() > 0)
        pass.end = GetDataObject()->WideTableRows[GetClassName()].end;
    // Too little room for the least height is no failure: the data is set back and the table tries
    // again on the next page.
    if (position.AutoHeight && pass.available < position.MinHeight) {
        m_printIncomplete = false;
        RewindData();
    } else if (PrintHeader(pass)) {
        PrintItems(pass);
    }
    if (pass.hasData) {
        m_printIncomplete = m_isRowTooHigh = false;
        QRectF used = rect;
        // The frame goes around the rows that were printed, not around the whole height set for
        // the table.
        used.setHeight(pass.used);
        DrawFrame(Frame->Frame, used, *GetEngine(), std::nullopt);
        FinishColumnPage(first, pass);
    }
    if (position.AutoHeight)
        WorkPosition.Height = pass.used;
    // Where most of the page is taken it waits for the next one.
    if (position.AutoHeight && position.Align <= TPrintPosition::AtTop && room < position.MaxHeight / 2)
        m_printIncomplete = false;
    // Nothing could be printed although items remain, and no other page is being waited for.
    if (m_printIncomplete && !IsAtListEnd())
        ReportNoRoom(*this);
    EndPlacement();
}

bool TPrintTableObject::PrintObject()
{
    // Cleared here as well, since the pass may be skipped and an old value would stop the table
    // from asking for another page.
    m_printIncomplete = false;
    // Texts that still continue from before go first; the table keeps its position and waits.
    const bool mustWait = GetDataObject()->UnfinishedTexts > 0;
    if (ShouldPrint() && !mustWait && !(IsAtListEnd() && PrintOnlyIfDataAvailable->Value))
        PrintPass();
    // Done after the pass, which still needs these columns, and also when nothing was printed.
    RemoveTemporaryColumns();
    return true;
}

void TPrintTableObject::PaintLayout(const TPrintPainter &painter) const
{
    DrawLayoutFrame(painter);
    DrawLayoutCaption(TranslateText(GetTypeCaption()), painter);
}
