/*
 * Provides the objects that order layouts are made of: sections for one type of order, a band that
 * repeats for each item, tables, and the logo. In a run they work on the shared
 * TPrintDataObjectBestell, where the item band moves Positions.index on and the tables read their
 * values at the current places. They cast the data object without a check, which relies on
 * CanAddTo letting them into order layouts only. Table columns are first described as Column
 * records, from basket settings, field lists or fixed charges, and SetColumns then turns them into
 * cells.
 */
#include "catalogprint/orders/order_print_objects.h"

#include "catalogprint/orders/order_layout.h"
#include "catalogprint/table_texts.h"

#include "base/translation.h"
#include "config/program_settings.h"

namespace
{
constexpr double totalColumnWidth = 200;

// True for the layout itself, which the cast finds, and for what lies anywhere below it.
bool IsInOrderLayout(const TPrintConfigBaseObject &target)
{
    return dynamic_cast<const TPrintConfigBestell *>(&target) || target.FindParentOfClass<TPrintConfigBestell>();
}

// What belongs to quotations is offered where the catalogue has them.
bool IsInQuotationLayout(const TPrintConfigBaseObject &target)
{
    return IsInOrderLayout(target) && target.GetConfig().Read(Settings::quotationSystem);
}

// Puts the currency of the order behind a heading, unless the prices have it.
void AppendCurrency(TPrintPropertyTextData &text, TVakConfig &config)
{
    if (config.GetShowCurrencySymbol())
        return;
    // The number is taken before the field is added, so that it fits the field appended below: a
    // heading without fields gets " %1", one with a single field " %2". The plain format and those
    // of all its languages are extended alike, as the field list is common to them.
    const QString place = " %"_L1 + QString::number(text.Fields.GetFieldCount() + 1);
    text.FormatString += place;
    for (const QString &language : text.FormatStringMulti.GetLanguages())
        text.FormatStringMulti.SetText(language, text.FormatStringMulti.GetText(language) + place);
    AddDatabaseField(text, u"MISC.CURRENCY"_s);
}
} // namespace

// The type of an order

TBestellTypen TPrintPropertyOrderType::GetTypes() const
{
    const auto *layout = GetOwner() ? GetOwner()->FindParentOfClass<TPrintConfigBestell>() : nullptr;
    return layout ? layout->GetAdapter().GetOrderTypes() : TBestellTypen();
}

QString TPrintPropertyOrderType::GetLanguage() const
{
    return GetOwner()->GetConfig().GetViewerLanguage();
}

QString TPrintPropertyOrderType::GetDisplayText() const
{
    // Held in a variable because GetTypes returns a copy, and the pointer found in it is used
    // below. A number that the catalogue does not know is shown as it is.
    const TBestellTypen types = GetTypes();
    const TBestellTyp *type = types.FindByNr(Value);
    return type ? type->Texte.GetText(GetLanguage()) : QString::number(Value);
}

// SetChoice takes an index into this list, so the captions must keep the order of the types, with
// none left out.
QStringList TPrintPropertyOrderType::FillChoices() const
{
    QStringList captions;
    for (const TBestellTyp &type : GetTypes().items)
        captions << type.Texte.GetText(GetLanguage());
    return captions;
}

// Stores the number of the type, not the index, so the value does not depend on the order of the
// list. An index outside the list, such as -1 for no selection, gives 0.
void TPrintPropertyOrderType::SetChoice(int index)
{
    const TBestellTypen types = GetTypes();
    Value = index >= 0 && index < int(types.items.size()) ? types.items[size_t(index)].Nr : 0;
}

void TPrintBestellFormatTypSection::CreateProperties()
{
    TPrintSection::CreateProperties();
    DisableProperties({MainIndexData});
    OrderType = &AddProperty<TPrintPropertyOrderType>(u"OrderType"_s, u"!!Bestellungsart"_s);
}

// One class is registered under several names, and three of them preset the type:
// "TPrintQuoteTypSection" starts with 2. Under its own class name the value stays as
// CreateProperties left it, so the properties must exist before this is called.
void TPrintBestellFormatTypSection::InitFromRegistryName(const QString &name)
{
    const std::map<QString, int> types = {
        {u"TPrintOrderTypSection"_s, 0}, {u"TPrintRequestTypSection"_s, 1}, {u"TPrintQuoteTypSection"_s, 2}};
    if (const auto type = types.find(name); type != types.end())
        OrderType->Value = type->second;
}

bool TPrintBestellFormatTypSection::CanAddTo(const TPrintConfigBaseObject &target) const
{
    return IsInOrderLayout(target);
}

// The type is compared first, so a section for another type prints none of its children and
// returns false. An order to which no type applies has -1, which matches none of the presets.
bool TPrintBestellFormatTypSection::PrintObject()
{
    const auto &order = static_cast<TPrintDataObjectBestell &>(*GetDataObject());
    return order.GetOrderType() == OrderType->Value && TPrintSection::PrintObject();
}

// One item after the other

bool TPrintBandBestellPosition::CanAddTo(const TPrintConfigBaseObject &target) const
{
    return TPrintBand::CanAddTo(target) && IsInOrderLayout(target);
}

// The index equals the count once all items are done; an empty list has nothing pending from the
// start.
bool TPrintBandBestellPosition::HasPendingRows() const
{
    const auto &order = static_cast<TPrintDataObjectBestell &>(*GetDataObject());
    return order.Positions.index < order.GetPositionCount();
}

// Pending items override the answer of the base class. Without any, only a missing answer becomes
// NothingToPrint, so that what the base class found in the band still counts. AtListStart and
// AllDone are changed in one direction only, which keeps what the base class reported.
void TPrintBandBestellPosition::GetDataState(PrintDataState &state)
{
    TPrintBand::GetDataState(state);
    state.AtListStart |= static_cast<TPrintDataObjectBestell &>(*GetDataObject()).Positions.index == 0;
    if (HasPendingRows()) {
        state.State = PrintDataState::HasData;
        state.AllDone = false;
    } else if (state.State == PrintDataState::NoAnswer) {
        state.State = PrintDataState::NothingToPrint;
    }
}

bool TPrintBandBestellPosition::PrintObject()
{
    // A reference into the shared data object: moving it also moves the item from which fields in
    // the band take their values.
    int &index = static_cast<TPrintDataObjectBestell &>(*GetDataObject()).Positions.index;
    PrepareForRecord();
    for (; HasPendingRows() && (!ShouldPrint() || !IsWanted()); ++index)
        PrepareForRecord();
    // While texts are unfinished no new item is begun and the index stays. The answer is taken
    // before the band prints, so that both tests below use the same one.
    const bool mustWait = GetDataObject()->UnfinishedTexts > 0;
    const bool printed = HasPendingRows() && !mustWait && TPrintBand::PrintObject();
    // Without room the item waits for the next page.
    if (WasPrinted() && !mustWait)
        ++index;
    return printed;
}

// Tables

void OrderTable::CreateProperties()
{
    TPrintTableObject::CreateProperties();
    Name->Visible = false;
}

bool OrderTable::CanAddTo(const TPrintConfigBaseObject &target) const
{
    return IsInOrderLayout(target);
}

// The row number is not used: values come from the places reached in the data object. The fields
// must be filled before SetCellTexts makes texts of them.
void OrderTable::FillRows(int, TPrintTableObjectRows &rows)
{
    Data().FillFieldValues(GetCellFields(rows));
    SetCellTexts(rows, {}, Data().Language);
}

// Filters are judged by field values, so these are fetched for the current item before rows are
// hidden.
void OrderTable::PrepareRows(int, TPrintTableObjectRows &rows)
{
    Data().FillFieldValues(GetRowFilterFields(rows));
    HideFilteredRows(rows);
}

// Builds one heading row and one data row, with a second data row as soon as a single column has
// additional data. Row heights follow the font at the time of the call, so the font has to be set
// before.
void OrderTable::SetColumns(const std::vector<Column> &columns, bool withSides)
{
    constexpr quint8 topRight = 2;
    constexpr int languageOfPrint = -1;
    constexpr double margin = 10;
    const bool hasAddData = std::ranges::any_of(columns, &Column::hasAddData);
    TPrintTableObjectRows &head = GetHeaderRows();
    TPrintTableObjectRows &body = GetDataRows();
    head.SetRowCount(1);
    body.SetRowCount(hasAddData ? 2 : 1);
    SetColumnCount(int(columns.size()));
    // 50 at font size 8, and in proportion for others: size 9 gives 56.25, rounded to 56, and size
    // 12 gives 75. A negative size counts by its amount.
    const double height = RoundCommercial(50.0 * std::abs(Font->PrintFont.Size) / 8);
    for (TPrintTableObjectRows *rows : {&head, &body}) {
        for (int row = 0; row < rows->GetRowCount(); ++row)
            rows->SetTableRowHeight(row, height);
    }

    const auto prepare = [&](TPrintTableObjectCell &cell, const Column &column, bool hasTop, bool hasBottom) {
        // Fields are appended later, so a cell that is set up again would otherwise keep its old
        // ones as well.
        cell.Text->Clear();
        cell.Text->UserLanguage = languageOfPrint;
        cell.Align->Margins = {margin, margin, margin, margin};
        cell.Align->Alignment = column.isRight ? topRight : 0;
        cell.WordWrap->Value = true;
        cell.Frame->Frame = LinesFrame(hasTop, hasBottom);
        if (withSides) {
            cell.Frame->Frame.SetFrameStyle(TPrintFrame::FullFrame);
            cell.Frame->Frame.SetPenWidth(1);
        }
    };
    for (int i = 0; i < int(columns.size()); ++i) {
        const Column &column = columns[size_t(i)];
        // Read, changed and written back, so that the other settings of the column remain.
        TPrintTableColumnInfo info = GetColumnInfo(i);
        info.Width = column.width;
        SetColumnInfo(i, info);
        TPrintTableObjectCell &heading = head.GetCell(i, 0);
        prepare(heading, column, true, true);
        heading.Font->PrintFont.Style |= TCVPrintFont::Bold;
        // The caption has to be there before AppendCurrency, which extends the languages that it
        // finds.
        heading.Text->FormatStringMulti = column.caption;
        if (column.isPrice)
            AppendCurrency(*heading.Text, GetConfig());
        // The bottom line belongs under the last row of an item. With a second row the first one
        // goes without, so that both read as one entry.
        prepare(body.GetCell(i, 0), column, false, !hasAddData);
        AddDatabaseField(*body.GetCell(i, 0).Text, column.key);
        if (!hasAddData)
            continue;
        // Columns without additional data get an empty cell here too, so that the bottom line runs
        // across the whole table.
        prepare(body.GetCell(i, 1), column, false, true);
        if (column.hasAddData)
            AddDatabaseField(*body.GetCell(i, 1).Text, u"ADD.DATA"_s);
    }
}

bool TPrintViewerBestellLstObject::HasTotalColumn() const
{
    return GetConfig().ReadBool(u"DATABASE\\Bestellung\\Gesamtpreis"_s, false);
}

OrderTable::Column TPrintViewerBestellLstObject::MakeTotalColumn(const QString &priceField) const
{
    Column column{.width = totalColumnWidth, .key = priceField, .isPrice = true, .isRight = true};
    GetConfig().TranslateToMultiSprache(column.caption, u"!!Summe"_s);
    return column;
}

// Spreads the visible columns over the width of the table in proportion to their settings and
// returns where the total column lies. With a table width of 1900 and a total of 200, 1700 remain;
// settings of 100 and 300 become 425 and 1275, and the total starts at 1700.
TPrintViewerBestellLstObject::TotalColumn
TPrintViewerBestellLstObject::BuildColumnsFromBasketType(const TStuecklistenFelderTyp &type, const QString &priceField)
{
    // Hidden columns are dropped before the widths are added up; otherwise their share would stay
    // as a gap.
    std::vector<TStuecklistenFeldTyp> shown;
    std::ranges::copy_if(type.Columns, std::back_inserter(shown), &TStuecklistenFeldTyp::Visible);
    double widths = 0;
    for (const TStuecklistenFeldTyp &column : shown)
        widths += column.Breite;
    const double room = Pos->Position.Width - (HasTotalColumn() ? totalColumnWidth : 0);
    std::vector<Column> columns;
    TotalColumn total;
    for (const TStuecklistenFeldTyp &column : shown) {
        const bool isPrice = column.IsPriceField(lkMechanik);
        // The lower limit of 1 avoids a division by zero when the settings add up to nothing.
        columns.push_back({.caption = column.Text,
                           .width = double(RoundCommercial(room * column.Breite / std::max(widths, 1.0))),
                           .key = "POS."_L1 + column.GetKey(),
                           .isPrice = isPrice,
                           .isRight = isPrice,
                           .hasAddData = column.AddData});
        // Adds the rounded widths, so that the total begins exactly where the last column ends.
        total.left += columns.back().width;
    }
    if (HasTotalColumn()) {
        columns.push_back(MakeTotalColumn(priceField));
        total.width = totalColumnWidth;
    } else {
        // The left edge was summed up in any case; without a total column it must not reach the
        // caller.
        total = {};
    }
    SetColumns(columns, false);
    return total;
}

void TPrintViewerBestellLstObject::BuildColumnsFromFields(const TStuecklistenFelder &fields, const QString &priceField)
{
    // A price field that is already among the fields is not added again as a total, and then no
    // width is set aside for it.
    const bool hasTotal = HasTotalColumn() && fields.IndexOfFieldName(priceField) < 0;
    const double room = Pos->Position.Width - (hasTotal ? totalColumnWidth : 0);
    double widths = 0;
    for (int i = 0; i < fields.VisibleCount(); ++i)
        widths += fields.GetVisibleFeld(i)->Breite;
    std::vector<Column> columns;
    for (int i = 0; i < fields.VisibleCount(); ++i) {
        const TStuecklistenFeld &field = *fields.GetVisibleFeld(i);
        // Price headings get the currency only together with a total column.
        columns.push_back({.caption = field.Text,
                           .width = double(RoundCommercial(room * field.Breite / std::max(widths, 1.0))),
                           .key = field.GetName(),
                           .isPrice = hasTotal && field.GetName().endsWith(".P_PREIS"_L1)});
    }
    if (hasTotal)
        columns.push_back(MakeTotalColumn("POS."_L1 + priceField));
    SetColumns(columns, true);
}

bool TPrintViewerBestellQuoteAddCharges::CanAddTo(const TPrintConfigBaseObject &target) const
{
    return IsInQuotationLayout(target);
}

// Charges that are left always count as data. At the end of the list an answer from the base class
// is kept, and only a missing one becomes NothingToPrint.
void TPrintViewerBestellQuoteAddCharges::GetDataState(PrintDataState &state)
{
    TPrintPageObject::GetDataState(state);
    if (!IsAtListEnd())
        state.State = PrintDataState::HasData;
    else if (state.State == PrintDataState::NoAnswer)
        state.State = PrintDataState::NothingToPrint;
}

void TPrintViewerBestellQuoteAddCharges::BuildColumns()
{
    std::vector<Column> columns = {{.width = 500, .key = u"ADDCHARGES.TEXT"_s},
                                   {.width = 200, .key = u"ADDCHARGES.AMOUNT"_s},
                                   {.width = 200, .key = u"ADDCHARGES.TAX"_s}};
    // Matched to the columns by index, so both lists need the same length and order.
    const QString captions[] = {u"!!Text"_s, u"!!Betrag"_s, u"!!Steuer"_s};
    for (size_t i = 0; i < columns.size(); ++i)
        GetConfig().TranslateToMultiSprache(columns[i].caption, captions[i]);
    SetColumns(columns, true);
}

QString TPrintQuoteIconObject::GetTypeCaption() const
{
    return TranslateText(u"!!Firmenlogo"_s) + u' ' + Name->Value;
}

bool TPrintQuoteIconObject::CanAddTo(const TPrintConfigBaseObject &target) const
{
    return IsInQuotationLayout(target);
}

// Comes from the adapter of the run; one that does not override GetDealerLogoFile gives an empty
// name.
QString TPrintQuoteIconObject::GetDrawingFile()
{
    return static_cast<TPrintDataObjectBestell &>(*GetDataObject()).GetDealerLogoFile();
}

// Has to run before a layout is loaded, as AcceptsChildClass asks for registered classes. The
// three extra section names must match those in InitFromRegistryName; a name unknown there would
// leave the type at its default.
void RegisterOrderPrintClasses()
{
    RegisterPrintClass<TPrintConfigBestell>(u"TPrintConfigBestell"_s, InNoLayout);
    RegisterPrintClass<TPrintBestellFormatTypSection>(u"TPrintBestellFormatTypSection"_s, InOrders);
    for (const QString &name : {u"TPrintQuoteTypSection"_s, u"TPrintOrderTypSection"_s, u"TPrintRequestTypSection"_s})
        RegisterPrintClass<TPrintBestellFormatTypSection>(name, InOrders, false);
    RegisterPrintClass<TPrintBandBestellPosition>(u"TPrintBandBestellPosition"_s, InOrders);
    RegisterPrintClass<TPrintViewerBestellLstObject>(u"TPrintViewerBestellLstObject"_s, InOrders);
    RegisterPrintClass<TPrintViewerBestellQuoteAddCharges>(u"TPrintViewerBestellQuoteAddCharges"_s, InOrders);
    RegisterPrintClass<TPrintQuoteIconObject>(u"TPrintQuoteIconObject"_s, InOrders);
}
