/*
 * Fills the rows of two catalogue tables, the contents and the keyword index, from the catalogue
 * data object, which also holds their list positions. For both tables PrepareRows fills the filter
 * fields and decides which rows are hidden, FillRows writes the cell texts, and RowsPrinted puts
 * off cells whose page numbers can still change. A contents row shows one entry, while a keyword
 * row shows a whole group whose values are joined. The keyword FillRows skips rows marked as
 * hidden, so PrepareRows has to run before it.
 */
#include "catalogprint/index_tables.h"

#include "catalogprint/catalogue_config.h"
#include "catalogprint/page_references.h"
#include "catalogprint/table_texts.h"
#include "db/parts_list_rows.h"

// True for the catalogue configuration itself as well as for whatever lies below one.
static bool IsInCatalogueConfig(const TPrintConfigBaseObject &target)
{
    return dynamic_cast<const TPrintConfig *>(&target) || target.FindParentOfClass<TPrintConfig>();
}

// Contents

bool TPrintInhaltObject::CanAddTo(const TPrintConfigBaseObject &target) const
{
    return IsInCatalogueConfig(target);
}

quint8 TPrintInhaltObject::GetRowTypes() const
{
    // The shift binds more tightly than the or, so this adds the one bit for section rows to the
    // kinds of the base class.
    return TPrintTableObject::GetRowTypes() | 1 << TPrintTableObjectRows::Sections;
}

int TPrintInhaltObject::GetRowBlockInheritedValue(int kind) const
{
    constexpr int sectionTexts = 7;
    return kind == TPrintTableObjectRows::Sections ? sectionTexts : TPrintTableObject::GetRowBlockInheritedValue(kind);
}

bool TPrintInhaltObject::GetRowBlockInheritedOption(int kind) const
{
    return kind != TPrintTableObjectRows::Sections && TPrintTableObject::GetRowBlockInheritedOption(kind);
}

quint8 TPrintInhaltObject::GetRowBlockFieldKinds(int kind) const
{
    const quint8 kinds = TPrintTableObject::GetRowBlockFieldKinds(kind);
    // Section rows lose the bit for part properties and keep the other kinds of fields.
    return kind == TPrintTableObjectRows::Sections ? kinds & ~(1 << fkPartProperty) : kinds;
}

// Picks the block by the current entry. Without a data object, or past the last entry, it falls
// back to the data block; the test for the object has to come first because Data() dereferences
// it.
TPrintTableObjectRows &TPrintInhaltObject::GetDataRows()
{
    const TPrintTOCData *entry = GetDataObject() ? Data().GetCurrentTocData() : nullptr;
    return GetRowBlock(entry && entry->Section ? TPrintTableObjectRows::Sections : TPrintTableObjectRows::Data);
}

const TPrintTOCData *TPrintInhaltObject::GetEntry(int kind) const
{
    // The head gets no entry even though the list already stands on one, so no values of that
    // entry get into it.
    return kind == TPrintTableObjectRows::Header ? nullptr : Data().GetCurrentTocData();
}

// An entry without a module, or no entry, leaves the source empty, and FillValues still runs so
// that the fields get their values for that case. The section columns come last, so they win where
// both write the same field.
void TPrintInhaltObject::FillFields(int kind, const PrintFields &fields, bool placeholders) const
{
    const TPrintTOCData *entry = GetEntry(kind);
    PrintFieldSource source;
    if (entry && entry->Module) {
        // Points into the module's own header, so the source must not outlive this call.
        source.row = &entry->Module->Header;
        source.levels = Data().GetLevels(*entry->Module);
    }
    Data().FillValues(source, fields, placeholders);
    if (entry)
        Data().FillSectionColumns(*entry, fields);
}

void TPrintInhaltObject::FillRows(int kind, TPrintTableObjectRows &rows)
{
    FillFields(kind, GetCellFields(rows), true);
    SetCellTexts(rows, Data().GetLanguages(), Data().GetViewerLanguage());
}

void TPrintInhaltObject::RowsPrinted(int kind, TPrintTableObjectRows &rows)
{
    // The entry is taken once, while the list still stands on it. For the head it is null and
    // nothing is put off.
    const auto isDeferred = [entry = GetEntry(kind)](const TPrintPropertyTextDataField &field) {
        return entry && IsPageFunction(field);
    };
    DeferPageCells(rows, Data(), isDeferred, [this](TPrintTableObjectCell &cell) {
        // The cell keeps the page and the index of the entry, because NextItem moves the list on
        // before the cell is filled.
        return std::make_unique<TAfterPrintObjectBaugruppenPageInhalt>(cell, Data().GetActPage(), Data().GetTocIndex());
    });
}

void TPrintInhaltObject::PrepareRows(int kind, TPrintTableObjectRows &rows)
{
    if (const PrintFields fields = GetRowFilterFields(rows); !fields.empty()) {
        FillFields(kind, fields, false);
        const TPrintTOCData *entry = Data().GetCurrentTocData();
        // The depth is the length of the module's path: a path of three steps gives 3, an entry
        // without a module 0.
        const size_t depth = entry && entry->Module ? entry->Module->Path.size() : 0;
        for (TPrintPropertyTextDataField *field : fields) {
            // Must follow FillFields, which writes the same fields.
            if (field->Kind == fkFunction && field->Value == "Hirarchy"_L1)
                field->DataValue.SetText(QString::number(depth));
        }
    }
    HideFilteredRows(rows);
}

// Keywords

namespace
{
// The pages of a group of keywords.
class KeywordPagesCell : public AfterPrintCell
{
public:
    KeywordPagesCell(TPrintTableObjectCell &cell, int page, std::vector<int> pages)
        : AfterPrintCell(cell, page), m_pages(std::move(pages))
    {
    }

    // The pages are kept as indices, not as printed numbers. When a page moves, the cell's own
    // page and each page of the group have to shift by the same rule, or the texts would name the
    // wrong pages.
    void PageMoved(int from, int to) override
    {
        AfterPrintCell::PageMoved(from, to);
        for (int &page : m_pages)
            page = MovedPageIndex(page, from, to);
    }

protected:
    void FillPageFields(TPrintDataObjectBase &run, const PrintFields &fields) override
    {
        AfterPrintCell::FillPageFields(run, fields);
        QStringList numbers;
        for (int page : m_pages)
            numbers << run.GetPageNumberText(page);
        // The cast holds because these cells are made only by the keyword table, whose data object
        // is a catalogue.
        const auto &options = static_cast<TPrintDataObjectCatalog &>(run).GetPrintConfig()->GetGrouping().Value;
        for (TPrintPropertyTextDataField *field : fields) {
            // Replaces what the base class wrote for the single page of the cell. The joining is
            // the same as in FillRows, so both ways give the same form of list.
            if (field->Kind == fkFunction && field->Value == "Page"_L1)
                field->DataValue.SetText(JoinKeywordValues(numbers, options));
        }
    }

private:
    std::vector<int> m_pages;
};
} // namespace

// Keeps the first of equal texts, and only different ones count towards the limit. With A, B, A,
// C, a limit of 2, the separator "/" and the placeholder "+", the second A is skipped, C is the
// third text, and the result is "A/B+". Without C it is "A/B", as the placeholder appears only
// when something was left out.
QString JoinKeywordValues(const QStringList &values, const TPrintPropertyGrouping::Options &options)
{
    QString joined;
    QSet<QString> known;
    for (const QString &value : values) {
        if (known.contains(value))
            continue;
        known.insert(value);
        if (options.LimitNumValues && known.size() > options.MaxNumValues)
            return joined + options.PlaceHolder;
        joined += (joined.isEmpty() ? QString() : options.Separator) + value;
    }
    return joined;
}

bool TPrintStichWortObject::CanAddTo(const TPrintConfigBaseObject &target) const
{
    return IsInCatalogueConfig(target);
}

int TPrintStichWortObject::GetSubItemCount(int kind)
{
    // Each keyword of the group counts as one item; rows of other kinds cannot be divided.
    return kind == TPrintTableObjectRows::Data ? Data().GetKeywordGroupSize() : 1;
}

void TPrintStichWortObject::SetSubItemLimit(int kind, int count)
{
    if (kind == TPrintTableObjectRows::Data)
        Data().ResizeKeywordGroup(count);
}

void TPrintStichWortObject::ClearSubItemLimit(int kind)
{
    if (kind == TPrintTableObjectRows::Data)
        Data().JoinKeywordGroupContinuation();
}

// Pairs the records with the keyword numbers by their position in both lists. Kinds other than
// data rows give an empty group, which the callers take to mean that there is nothing to print or
// to test.
std::vector<TPrintStichWortObject::Entry> TPrintStichWortObject::GetGroup(int kind) const
{
    TVakRecords records;
    std::vector<int> keywords;
    if (kind == TPrintTableObjectRows::Data)
        Data().GetKeywordGroupRecords(records, keywords);
    std::vector<Entry> group;
    for (size_t i = 0; i < keywords.size(); ++i)
        group.push_back({records.GetRecord(int(i)), keywords[i]});
    return group;
}

void TPrintStichWortObject::FillFields(const Entry &entry, const PrintFields &fields) const
{
    const TPrintBaugruppenDaten *module = Data().GetKeywordModule(entry.keyword);
    // The source points at the entry's record, so the entry has to live until the call returns. A
    // keyword without a module gets empty levels.
    Data().FillValues({.row = &entry.record,
                       .image = nullptr,
                       .levels = module ? Data().GetLevels(*module) : PrintLevels(),
                       .lines = {}},
                      fields, false);
}

// Tests one keyword against the filter of one row. The values are written into the filter's own
// fields, so each call overwrites those of the call before, and the result counts only for this
// entry.
bool TPrintStichWortObject::PassesFilter(const Entry &entry, const TPrintTableObjectRow &row) const
{
    const PrintFields fields = row.RowFilter->GetFields();
    if (fields.empty())
        return true;
    FillFields(entry, fields);
    for (TPrintPropertyTextDataField *field : fields) {
        if (field->Kind == fkFunction && field->Value == "Hirarchy"_L1) {
            const int module = Data().FindModuleIndex(GetNamedAssembly(entry.record), 0);
            // The depth is that of the assembly that the record names, and it is set after
            // FillFields so that it stays.
            field->DataValue.SetText(QString::number(Data().GetPathDepth(module)));
        }
    }
    return row.RowFilter->Matches();
}

QString TPrintStichWortObject::GetKeywordVariableText(const QString &name, int keyword) const
{
    const bool isPage = name == "Page"_L1;
    // Only the page and the chapters depend on the keyword; other functions have one value for the
    // whole run.
    if (!isPage && name != "Chapters"_L1)
        return Data().GetFunctionValue(name, false);
    const int page = Data().GetKeywordPage(keyword);
    // A negative page means that the keyword has none, and its text stays empty.
    return page < 0 ? QString() : isPage ? Data().GetPageNumberText(page) : Data().GetChapterTextOfPage(page);
}

void TPrintStichWortObject::FillRows(int kind, TPrintTableObjectRows &rows)
{
    const TPrintPropertyGrouping::Options &options = Data().GetPrintConfig()->GetGrouping().Value;
    const std::vector<Entry> group = GetGroup(kind);
    for (int i = 0; i < rows.GetRowCount(); ++i) {
        TPrintTableObjectRow &row = rows.GetRow(i);
        if (row.Hidden)
            continue;
        // The fields of all cells in the row go into one list, so that one index serves both a
        // field and its collected values.
        PrintFields fields;
        for (int column = 0; column < row.GetCellCount(); ++column) {
            const PrintFields ofCell = row.GetCell(column).Text->Fields.GetFields();
            fields.insert(fields.end(), ofCell.begin(), ofCell.end());
        }
        std::vector<QStringList> values(fields.size());
        for (const Entry &entry : group) {
            // A row stays visible if one keyword passes, but the others must still not add their
            // values to it.
            if (!PassesFilter(entry, row))
                continue;
            // The fields are reused for each keyword, so their texts have to be collected before
            // the next one is filled in.
            FillFields(entry, fields);
            for (size_t field = 0; field < fields.size(); ++field) {
                values[field] << (fields[field]->Kind == fkFunction
                                      ? GetKeywordVariableText(fields[field]->Value, entry.keyword)
                                      : fields[field]->DataValue.Text);
            }
        }
        // Keywords on pages 3, 3 and 5 give the two texts 3 and 5 with the separator between them.
        for (size_t field = 0; field < fields.size(); ++field)
            fields[field]->DataValue.Text = JoinKeywordValues(values[field], options);
    }
    SetCellTexts(rows, Data().GetLanguages(), Data().GetViewerLanguage());
}

// An index of pages that is still to be put before them changes their numbers.
void TPrintStichWortObject::RowsPrinted(int kind, TPrintTableObjectRows &rows)
{
    // With no such index pending the group stays empty, no cell is put off, and the numbers from
    // FillRows stand.
    const std::vector<Entry> group = Data().HasPendingPageIndex() ? GetGroup(kind) : std::vector<Entry>();
    const auto isDeferred = [&](const TPrintPropertyTextDataField &field) {
        return !group.empty() && field.IsPageNumber();
    };
    DeferPageCells(rows, Data(), isDeferred, [&](TPrintTableObjectCell &cell) {
        std::vector<int> pages;
        for (const Entry &entry : group) {
            const int page = Data().GetKeywordPage(entry.keyword);
            // The same test as in FillRows, so the list filled in later holds the pages of the
            // same keywords.
            if (page >= 0 && PassesFilter(entry, static_cast<const TPrintTableObjectRow &>(*cell.GetParent())))
                pages.push_back(page);
        }
        return std::make_unique<KeywordPagesCell>(cell, Data().GetActPage(), std::move(pages));
    });
}

void TPrintStichWortObject::PrepareRows(int kind, TPrintTableObjectRows &rows)
{
    if (kind == TPrintTableObjectRows::Header) {
        // The head belongs to no keyword, so its filters are judged on empty values.
        for (TPrintPropertyTextDataField *field : GetRowFilterFields(rows))
            field->DataValue = {};
        HideFilteredRows(rows);
        return;
    }
    const std::vector<Entry> group = GetGroup(kind);
    for (int i = 0; !group.empty() && i < rows.GetRowCount(); ++i) {
        TPrintTableObjectRow &row = rows.GetRow(i);
        // Hidden only if no keyword of the group passes. A row without filter fields passes with
        // the first one, and an empty group leaves the rows as they are.
        row.Hidden = std::ranges::none_of(group, [&](const Entry &entry) { return PassesFilter(entry, row); });
    }
}
