/*
 * Chooses the source of order data for printing and implements the one for the quotation system.
 * Loading and looking up values is left to m_data, while this code adds the order types and builds
 * the first layout. Prepare or LoadOrder has to run before the layout, the types or a value are
 * asked for, since these dereference m_config. BuildLayout makes two sections of the same
 * structure, in which a page holds one large band with the bands for header, items, charges and
 * totals.
 */
#include "catalogprint/orders/quotation_order_list.h"

#include "catalogprint/orders/basket_order_list.h"
#include "catalogprint/orders/order_layout.h"
#include "catalogprint/orders/order_print_objects.h"

#include "config/program_settings.h"

// The caller owns the result, which is not yet usable: it still needs Prepare or LoadOrder to get
// its configuration.
std::unique_ptr<TVakBestellListeBase> NewOrderListAdapter(TVakConfig &config)
{
    if (config.Read(Settings::quotationSystem))
        return std::make_unique<TVakBestellListeQuote>();
    return std::make_unique<TVakBestellListeNormal>();
}

// Enough for designing a layout without an order. The configuration is kept as a pointer and must
// live as long as this object uses it.
void TVakBestellListeQuote::Prepare(TVakConfig &config)
{
    m_config = &config;
    m_data.LoadFieldNames(config);
}

void TVakBestellListeQuote::LoadOrder(const QString &orderKey, bool asOrder, TVakDbs &database)
{
    // From here on the configuration of the database counts, even if Prepare was given another.
    m_config = &database.GetConfig();
    // IsOrder and IsQuote compare this later, so one stored record can be shown as either,
    // depending on asOrder.
    m_data.Kind = asOrder ? osOrder : osQuote;
    m_data.Load(orderKey, *m_config, database);
}

TBestellTypen TVakBestellListeQuote::GetOrderTypes() const
{
    TBestellTypen types;
    // The numbers are those that GetOrderType returns and BuildSection writes into its sections;
    // all three places must agree. Orders are the type checked at first.
    const std::pair<int, QString> captions[] = {{0, u"!!Bestellung"_s}, {2, u"!!Angebot"_s}};
    for (const auto &[number, caption] : captions) {
        TBestellTyp &type = types.items.emplace_back();
        type.Nr = number;
        type.Checked = number == 0;
        m_config->TranslateToMultiSprache(type.Texte, caption);
    }
    return types;
}

TPrintDatabaseTextValue TVakBestellListeQuote::GetFieldValue(int position, int charge, const QString &key,
                                                             const QString &) const
{
    TPrintDatabaseTextValue value;
    // The call also fills FieldName, which the price test below depends on. The language parameter
    // is not used here.
    value.Text = m_data.GetValue(position, charge, key, *m_config, value.FieldName);
    // Prices have their form already.
    if (IsOrderPriceField(value.FieldName))
        value.FieldName.clear();
    return value;
}

// Values of a higher assembly have a key of their own.
static QString GetFieldListKey(const TStuecklistenFeld &field)
{
    // A field named MAT.M_VER gives "MAT.M_VER.V" if it is a Verwendungsfeld and stays "MAT.M_VER"
    // otherwise, so both can stand in one list.
    return field.Verwendungsfeld ? field.GetName() + ".V"_L1 : field.GetName();
}

// The first layout: a section for quotations and one for orders

void TVakBestellListeQuote::BuildLayout(TPrintConfigBestell &layout)
{
    BuildSection(layout, false);
    BuildSection(layout, true);
}

// The two sections differ in four things only: the type number, the title, the item columns and
// the price field. Whatever else is changed here changes quotations and orders alike.
void TVakBestellListeQuote::BuildSection(TPrintConfigBestell &layout, bool asOrder) const
{
    const OrderLayout builder(*this, *m_config);
    auto &section = layout.AddChild<TPrintBestellFormatTypSection>();
    section.OrderType->Value = asOrder ? 0 : 2;
    auto &page = section.AddChild<TPrintPage>();
    page.UseDataState->Value = false;
    TPrintBand &area =
        builder.CreateBand(page, u"!!Druckbereich"_s, {.height = 1900, .isAutomatic = false, .max = 1920});
    TPrintBand &header = builder.CreateBand(area, u"!!Kopfbereich"_s, {});
    header.BandDataControl->Value = TPrintPropertyBandDataControl::AtListStart;
    builder.CreateFixedText(header, {.left = 100, .top = 100, .width = 1300, .height = 90},
                            asOrder ? u"!!Bestellung"_s : u"!!Angebot"_s, {.size = 18});
    const OrderLayout::AddressBlock addresses[] = {{akDeliver, u"!!Lieferadresse:"_s, 100, 300, u"UserName"_s, true},
                                                   {akBill, u"!!Rechnungsadresse:"_s, 700, 300, u"UserName"_s, false},
                                                   {akBuyer, u"!!Besteller:"_s, 2200, 300, u"UserName"_s, false}};
    for (const OrderLayout::AddressBlock &address : addresses)
        builder.AddAddressBlock(header, address);
    auto &logo = header.AddChild<TPrintQuoteIconObject>();
    logo.Scale->Value = true;
    logo.Pos->Position = {.X = 2300, .Y = 100, .Width = 400, .Height = 200};
    // The alignment numbers used in this code count row by row in a grid of three by three: top
    // right is 0 * 3 + 2 = 2, middle left 1 * 3 + 0 = 3 and middle right 1 * 3 + 2 = 5.
    constexpr quint8 topRight = 2;
    logo.Align->Alignment = topRight;
    // Belongs to the page itself and not to the area, so it is independent of the bands in there.
    builder.CreatePageNumberText(page);
    AddTerms(builder, header);

    builder.CreateBand(area, u"!!Abstandhalter"_s, {.isAutomatic = false, .max = 100});
    // Used for the items and for the charges, which keeps their edges in line. The right edge is
    // 100 + 2600 = 2700, the same as that of the logo at 2300 + 400.
    const TPrintPosition tablePosition{
        .X = 100, .Width = 2600, .Height = 100, .MaxHeight = 3000, .MinHeight = 200, .AutoHeight = true};
    auto &table = builder.CreateBand(area, u"!!Detail"_s, {}).AddChild<TPrintViewerBestellLstObject>();
    table.Pos->Position = tablePosition;
    table.PrintOnlyIfDataAvailable->Value = true;
    table.BuildColumnsFromFields(GetItemColumns(asOrder),
                                 asOrder ? u"ORDERITEM.OI_OPRICE"_s : u"ORDERITEM.OI_QPRICE"_s);
    builder.CreateBand(area, u"!!Abstandhalter"_s, {.height = 50, .isAutomatic = false, .max = 100});
    TPrintBand &charges = builder.CreateBand(area, u"!!Zusatzkosten"_s, {.min = 200});
    charges.BandDataControl->Value = TPrintPropertyBandDataControl::AtListEnd;
    auto &chargeTable = charges.AddChild<TPrintViewerBestellQuoteAddCharges>();
    chargeTable.Pos->Position = tablePosition;
    chargeTable.PrintOnlyIfDataAvailable->Value = true;
    // Takes no type, so quotations and orders list their charges in the same columns.
    chargeTable.BuildColumns();
    TPrintBand &end = builder.CreateBand(area, u"!!Endbereich"_s, {.min = 200});
    end.BandDataControl->Value = TPrintPropertyBandDataControl::AtListEnd;
    AddTotals(builder, end);
}

TStuecklistenFelder TVakBestellListeQuote::GetItemColumns(bool asOrder) const
{
    TStuecklistenFelder fields;
    m_config->ReadStuecklistenFelder(
        asOrder ? u"QUOTATION\\Order\\BasketItemFields"_s : u"QUOTATION\\Quote\\BasketItemFields"_s, fields);
    // Without columns for this type, the general order fields are used.
    if (fields.Count() == 0)
        m_config->ReadStuecklistenFelder(u"DATABASE\\Bestellfelder"_s, fields);
    for (int i = 0; i < fields.Count(); ++i) {
        // The names become keys for the order data: MAT.M_VER as a Verwendungsfeld turns into
        // "POS.MAT.M_VER.V". Only this local list is renamed.
        fields.GetFeld(i).SetName("POS."_L1 + GetFieldListKey(fields.GetFeld(i)));
    }
    return fields;
}

void TVakBestellListeQuote::AddTerms(const OrderLayout &builder, TPrintBand &header) const
{
    constexpr quint8 middleLeft = 3;
    const std::pair<QString, QString> terms[] = {{u"!!Bestellnummer"_s, u"O_DISPID"_s},
                                                 {u"!!Lieferbedingungen:"_s, u"DeliveryTerm"_s},
                                                 {u"!!Bestimmungsort:"_s, u"NamedPlace"_s},
                                                 {u"!!Versandart:"_s, u"TransportType"_s},
                                                 {u"!!Zahlungsbedingungen:"_s, u"PaymentTerm"_s},
                                                 {u"!!Angebot gültig bis:"_s, u"Validity"_s},
                                                 {u"!!Zusatzvereinbarungen:"_s, {}}};
    // Seven labels, 50 apart, stand at 380 to 680. After the loop top is 730, which is the fixed
    // position of the comments below; another term means moving them down by 50.
    double top = 380;
    for (const auto &[label, field] : terms) {
        builder.CreateFixedText(header, {.left = 1300, .top = top, .width = 400}, label,
                                {.style = TCVPrintFont::Bold, .alignment = middleLeft});
        // The last label has no field beside it, because its text takes the full width underneath.
        if (!field.isEmpty())
            builder.CreateFieldText(header, {.left = 1750, .top = top, .width = 400}, "MISC."_L1 + field,
                                    {.alignment = middleLeft});
        top += 50;
    }
    // As high as what was agreed; the table begins below it and still has room on the page.
    constexpr double fewLines = 150;
    // A reference into the new text object, so the assignments below change the layout itself. The
    // width of 850 reaches from the labels at 1300 to the end of the values at 1750 + 400 = 2150,
    // just short of the address at 2200.
    TPrintPosition &comments =
        builder
            .CreateFieldText(header, {.left = 1300, .top = 730, .width = 850, .height = fewLines},
                             u"MISC.AdditionalComments"_s, {})
            .Pos->Position;
    comments.AutoHeight = true;
    comments.MinHeight = fewLines;
    // At its highest the text ends at 730 + 800 = 1530 of the 1900 that the area has.
    comments.MaxHeight = 800;
}

void TVakBestellListeQuote::AddTotals(const OrderLayout &builder, TPrintBand &end) const
{
    constexpr quint8 middleRight = 5;
    const OrderLayout::TextStyle style{.style = TCVPrintFont::Bold, .alignment = middleRight};
    // Adds one block of three lines, 550 for the label and 250 for the value. Blocks start 850
    // apart, which leaves a gap of 50: the first ends at 900 and the next begins at 950. The array
    // type fixes the number of lines at three.
    const auto addColumn = [&](double left, const std::array<std::pair<QString, QString>, 3> &lines) {
        double top = 50;
        for (const auto &[label, field] : lines) {
            builder.CreateFixedText(end, {.left = left, .top = top, .width = 550}, label, style);
            builder.CreateFieldText(end, {.left = left + 550, .top = top, .width = 250}, "MISC."_L1 + field, style);
            top += 50;
        }
    };
    addColumn(100, {{{u"!!Summe vor Steuer:"_s, u"ITEMSUM-NoTax"_s},
                     {u"!!Steuer:"_s, u"ITEMSUM-Tax"_s},
                     {u"!!Summe:"_s, u"ITEMSUM-Total"_s}}});
    addColumn(950, {{{u"!!Summe vor Steuer:"_s, u"AddCharge-NoTax"_s},
                     {u"!!Steuer:"_s, u"AddCharge-Tax"_s},
                     {u"!!Summe:"_s, u"AddCharge-Total"_s}}});
    addColumn(1800, {{{u"!!Gesamtsumme vor Steuer:"_s, u"TOTAL-NOTAX"_s},
                      {u"!!Steuer:"_s, u"TOTAL-TAX"_s},
                      {u"!!Gesamtsumme:"_s, u"TOTAL-PRICE"_s}}});
}
