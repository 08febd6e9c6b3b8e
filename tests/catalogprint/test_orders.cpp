/*
 * Tests how orders are reckoned, stored and printed, from the order tables up to the text of the
 * finished PDF. The fixture saves one sample order with two items and two charges, and several
 * tests load it again by its id, change it and save or print it. The printing tests replace the
 * preview with a function that exports a PDF and reads its text back, so their checks run against
 * what stands on the pages. Layouts, settings and order rows go through the stores of the fixture,
 * so a change has to be saved before the next print can show it.
 */
#include "base/number_date_text.h"
#include "base/translation.h"
#include "catalogprint/forms/catalogue_print.h"
#include "catalogprint/forms/order_addresses.h"
#include "catalogprint/forms/order_list_print.h"
#include "catalogprint/orders/order_data.h"
#include "catalogprint/orders/order_print_objects.h"
#include "catalogprint/orders/order_tables.h"
#include "config/order_settings.h"
#include "config/program_settings.h"
#include "db/delivery_terms.h"
#include "ui/data_grid.h"

#include "support/java_test.h"
#include "support/modal_window.h"
#include "support/run_tool.h"
#include "support/scripted_user.h"

#include "support/sample_forms.h"

namespace
{
// Supplies the sample order A1. Its quote side adds up to 124.85: 2.5 and 12.5 with 19 % tax give
// 2.975 and 14.875, and 100 and 7 come without tax. Several tests expect this number, so a change
// of the sample has to be followed there.
class Orders : public SampleForms
{
protected:
    // Puts the same price and tax on the quote side and the order side, so that the sides differ
    // in quantity, 3 against 2. The price is that of the whole line: nothing here multiplies it by
    // the quantity, and the totals expected below count 2.5 once.
    static void AddItem(TOrder &order, const QString &number, double price, double tax, bool isOrder)
    {
        TBasketItem &item = order.Basket.Add({});
        // This replaces the whole record, so it has to come before the single fields are set.
        item.GetRecord() = {{u"OI_MATNR"_s, number}, {u"OI_ISQUOTE"_s, u"1"_s}};
        item.GetRecord().SetBooleanValue(u"OI_ISORDER"_s, isOrder);
        for (const QString &side : {u"OI_Q"_s, u"OI_O"_s}) {
            item.GetRecord().SetFloatValue(side + "PRICE"_L1, price);
            item.GetRecord().SetFloatValue(side + "ITEMTAX"_L1, tax);
        }
        item.Values(osQuote).SetQuantity(3);
        item.Values(osOrder).SetQuantity(2);
        // The tab is there on purpose: after saving and loading, an underscore stands in its
        // place.
        item.Details.SetValue(u"MAT.M_TEXTNR"_s, u"Schraube\tM8"_s);
    }
    void SaveSample()
    {
        TOrder order;
        order.InitEmpty(database);
        order.GetRecord().SetValue(u"O_ID"_s, u"A1"_s);
        order.GetRecord().SetValue(u"O_UID"_s, u"U1"_s);
        order.GetRecord().SetValue(u"O_BILLID"_s, u"ADR1"_s);
        order.GetRecord().SetValue(u"O_USEWKZ"_s, u"CHF"_s);
        order.GetRecord().SetValue(u"O_QFTIME"_s, u"20260315"_s);
        AddItem(order, u"47.1"_s, 2.5, 19, true);
        AddItem(order, u"47.2"_s, 100, 0, false);
        // The tax rate comes before the amount: 12.5 with 19 % tax here, 7 without tax below.
        order.Charges.AddCharge(u"Fracht\tund Porto"_s, 19, 12.5);
        order.Charges.AddCharge(u"Zoll"_s, 0, 7);
        order.Details.SetValue(u"DeliveryTerm"_s, u"FOB"_s);
        order.Addresses[akBill].SetField(afName, u"Müller GmbH"_s);
        order.Insert(database, nullptr);
        Insert(u"USERTAB"_s, {{u"U_ID"_s, u"U1"_s}, {u"U_NAME"_s, u"Anna"_s}});
        // The city stands in this row and the company name in the order's own address, so a test
        // can tell which of the two a text came from.
        Insert(u"ADDRESS"_s, {{u"A_ID"_s, u"ADR1"_s}, {u"A_UID"_s, u"U1"_s}, {u"A_CITY"_s, u"Ulm"_s}});
    }
};
} // namespace

TEST(OrderTables, AreMadeWhereTheyAreMissing)
{
    TestCatalogue catalogue;
    ScriptedUser user;
    // Two questions are answered for the first call. The second call finds the tables in place, so
    // no third answer is prepared.
    user.Expect(u"eingetragen werden"_s, mbYes);
    user.Expect(u"konvertiert werden"_s, mbYes);
    EXPECT_TRUE(EnsureOrderTables(catalogue.config, catalogue.database));
    EXPECT_TRUE(EnsureOrderTables(catalogue.config, catalogue.database)); // without a question
    // That the tables can be used is shown by a round trip with little more than an id in the
    // order.
    TOrder order;
    order.InitEmpty(catalogue.database);
    order.GetRecord().SetValue(u"O_ID"_s, u"1"_s);
    order.Insert(catalogue.database, nullptr);
    EXPECT_TRUE(order.LoadById(catalogue.database, u"1"_s));
}

// Each sum is the one that people get from the rounded ones beside it.
TEST_F(Orders, AddUpToTheCent)
{
    const struct {
        double quantity, itemPrice, discount, price;
    } lines[] = {{3, 7.6, 10, 20.52}, {2.5, 0.29, 0, 0.73}, {1, 1.15, 10, 1.04}, {1, 0.29, 50, 0.15}, {7, 0.1, 0, 0.7}};
    // One item serves all cases. Quantity, item price and discount are set anew on each pass, so
    // nothing is carried over from the case before.
    TBasketItem item;
    for (const auto &line : lines) {
        TBasketItemCalcData values = item.Values(osQuote);
        values.SetQuantity(line.quantity);
        values.SetItemPrice(line.itemPrice);
        values.SetDiscount(line.discount);
        // Takes the discount off quantity times item price and rounds to the cent, halves upwards:
        // 3 * 7.6 = 22.8 less 10 % is 20.52, and 2.5 * 0.29 = 0.725 becomes 0.73. Halves such as
        // 0.145 have no exact binary form, so plain rounding of the double could miss the expected
        // 0.15.
        values.CalculatePrice();
        EXPECT_EQ(values.GetPrice(), line.price) << line.itemPrice;
    }

    // Sums of doubles may differ far behind the decimal point, so amounts are compared as texts
    // with two decimals.
    const auto text = [](double amount) { return FormatFloatText('f', 0, 2, amount); };
    // The fixed seed gives the same prices in every run, so a failing run number can be repeated.
    QRandomGenerator random(1);
    for (int run = 0; run < 200; ++run) {
        TOrder order;
        qint64 cents = 0;
        // Cents times per mille stay whole numbers: 250 cents at 190 per mille are 47500 parts,
        // which is 47.5 cents. The expected tax is therefore free of binary rounding.
        qint64 taxParts = 0; // 1/1000 of a cent
        for (int i = 0; i < 30; ++i) {
            const int price = int(random.bounded(100'000));
            // Rates of 19.0 % and 8.1 % alternate, so the total has to mix two taxes.
            const int perMille = i % 2 == 0 ? 190 : 81;
            AddItem(order, {}, price / 100.0, perMille / 10.0, false);
            cents += price;
            taxParts += qint64(price) * perMille;
        }
        // The tax is rounded once, on the sum and not for each item, with halves going up: 47500
        // parts become 48 cents.
        const qint64 tax = (taxParts + 500) / 1000;
        EXPECT_EQ(text(order.NetTotal(osQuote)), text(double(cents) / 100));
        EXPECT_EQ(text(order.TaxTotal(osQuote)), text(double(tax) / 100));
        // The gross total has to equal the rounded net plus the rounded tax. An assertion ends the
        // test at the first run that fails instead of reporting up to 200 of them.
        ASSERT_EQ(text(order.GrossTotal(osQuote)), text(double(cents + tax) / 100)) << run;
    }
}

TEST_F(Orders, ComeBackAsTheyWereSaved)
{
    SaveSample();
    TOrder order;
    ASSERT_TRUE(order.LoadById(database, u"A1"_s));
    ASSERT_EQ(order.Basket.Count(), 2);
    EXPECT_EQ(order.Basket.GetItem(1).GetMatNr(), u"47.2"_s);
    EXPECT_EQ(order.Basket.GetItem(0).GetFieldText(u"MAT.M_TEXTNR"_s, false, osQuote), u"Schraube_M8"_s);
    EXPECT_EQ(order.Basket.GetItem(0).GetFieldText(u"KATALOG.K_MENGE"_s, false, osOrder), u"2"_s);
    // Positions count from 0 and just the first item is marked as ordered, so there is no second
    // one to find.
    EXPECT_EQ(order.Basket.IndexOfNth(osOrder, 1), -1);
    ASSERT_EQ(order.Charges.Count(), 2);
    EXPECT_EQ(order.Charges.GetCharge(0).Description, u"Fracht_und Porto"_s);
    EXPECT_DOUBLE_EQ(order.Charges.GetCharge(1).Amount, 7);
    EXPECT_EQ(order.Addresses[akBill].GetField(afName), u"Müller GmbH"_s);
    // 2.975 + 100 + 14.875 + 7 = 124.85, with both charges included.
    EXPECT_DOUBLE_EQ(order.GrossTotal(osQuote), 2.5 * 1.19 + 100 + 12.5 * 1.19 + 7);
    // The order side takes both items but no charges. The result is not rounded: 2.975 + 100 =
    // 102.975.
    EXPECT_DOUBLE_EQ(order.GrossTotal(osOrder), 2.5 * 1.19 + 100);

    // Saving under a changed id has to take the item rows along. If rows were left under A1, the
    // query, which has no condition, would show them too.
    order.GetRecord().SetValue(u"O_ID"_s, u"A2"_s);
    order.Update(database, nullptr);
    EXPECT_EQ(Select(u"SELECT OI_OID FROM ORDERITEM ORDER BY OI_LFDNR"_s), QStringList({u"A2"_s, u"A2"_s}));
    order.Delete(database);
    EXPECT_EQ(Select(u"SELECT OI_OID FROM ORDERITEM"_s), QStringList());

    TAdditionalCharges written; // by programs with another decimal sign
    // Tabs separate the parts, which explains why a tab inside a description cannot be kept. The
    // amount is read with a comma as well as the tax with a point, and the last description, which
    // has neither amount nor tax, makes no charge.
    written.LoadFromText(u"\t"_s, u"Description=Fracht\tAmount=12,50\tTax=19.00\tDescription=?\t"_s);
    ASSERT_EQ(written.Count(), 1);
    EXPECT_DOUBLE_EQ(written.GrossTotal(), 12.5 * 1.19);
}

TEST_F(Orders, AFailedSaveLeavesTheOldOrder)
{
    SaveSample();
    TOrder order;
    order.LoadById(database, u"A1"_s);
    // A column that the table lacks makes the save fail. It sits in the second item, so a save
    // that writes the items in turn has already begun when the error comes.
    order.Basket.GetItem(1).GetRecord().SetValue(u"OI_UNKNOWN"_s, u"x"_s);
    const ExpectedJavaErrors errors;
    EXPECT_THROW(order.Update(database, nullptr), std::exception);
    // Both old rows must still be there: replacing the items has to take effect as a whole or not
    // at all.
    EXPECT_EQ(Select(u"SELECT OI_MATNR FROM ORDERITEM ORDER BY OI_LFDNR"_s), QStringList({u"47.1"_s, u"47.2"_s}));
}

TEST_F(Orders, GiveTheirTextsForPrinting)
{
    SaveSample();
    config.WriteBool(u"VIEWER\\Preis\\PreisMitWKZ"_s, true);
    TVakOrderData data;
    // The sections and captions asked for below are available before an order is loaded; they need
    // just the field names.
    data.LoadFieldNames(config);
    EXPECT_EQ(data.GetSections(TVakOrderData::ForCharges), QStringList({u"ADDCHARGES"_s, u"MISC"_s}));
    EXPECT_EQ(data.GetSections(TVakOrderData::ForAll),
              QStringList({u"POS"_s, u"Supplier"_s, u"Buyer"_s, u"Bill"_s, u"Deliver"_s, u"MISC"_s}));
    EXPECT_EQ(data.GetFieldCaption(u"MISC"_s, u"Validity"_s, u"DE"_s), u"Angebot gültig bis"_s);

    data.Load(u"A1"_s, config, database);
    EXPECT_EQ(data.GetItemCount(), 2);
    // The item tax is 2.5 * 19 % = 0.475, shown as 0.48, and leaves out the tax of the charges,
    // while the total price includes them. The sample sets an address id for the bill alone, so
    // the supplier's city is empty.
    const std::pair<QString, QString> texts[] = {{u"MISC.POS-NO"_s, u"1"_s},
                                                 {u"MISC.O_QFTIME"_s, QDate(2026, 3, 15).toString(ShortDateFormat())},
                                                 {u"MISC.Validity"_s, {}},
                                                 {u"MISC.DeliveryTerm"_s, u"Free On Board (FOB)"_s},
                                                 {u"MISC.CURRENCY"_s, u"CHF"_s},
                                                 {u"MISC.ITEMSUM-Tax"_s, u"0.48 CHF"_s},
                                                 {u"MISC.TOTAL-PRICE"_s, u"124.85 CHF"_s},
                                                 {u"ADDCHARGES.TAX"_s, u"19.0 %"_s},
                                                 {u"ADDCHARGES.AMOUNT"_s, u"12.50 CHF"_s},
                                                 {u"Bill.UserName"_s, u"Anna"_s},
                                                 {u"Bill.City"_s, u"Ulm"_s},
                                                 {u"Supplier.City"_s, {}},
                                                 {u"POS.MAT.M_MATNR"_s, u"47.1"_s},
                                                 {u"POS.ORDERITEM.OI_QPRICE"_s, u"2.50 CHF"_s}};
    QString field;
    for (const auto &[name, expected] : texts)
        EXPECT_EQ(data.GetValue(0, 0, name, config, field), expected) << name.toStdString();
    // Switching the side needs no new loading. One of the two items is marked as ordered, so the
    // count falls to 1.
    data.Kind = osOrder;
    EXPECT_EQ(data.GetItemCount(), 1);
}

namespace
{
// Searches depth first, starting with the object itself, and gives the first table found or null.
// The table still belongs to its layout, so the pointer is good no longer than the layout is.
OrderTable *FindTable(TPrintConfigBaseObject &object)
{
    if (auto *table = dynamic_cast<OrderTable *>(&object))
        return table;
    for (int i = 0; i < object.GetChildCount(); ++i) {
        if (OrderTable *table = FindTable(object.GetChild(i)))
            return table;
    }
    return nullptr;
}

// Prints into a file and gives its text, line by line.
class OrderLists : public Orders
{
protected:
    OrderLists()
    {
        config.DeleteKey(u"VIEWER\\Print\\Bestell"_s); // what is built where none is stored
        InstallCataloguePrint(config);
        // The function keeps a pointer to this fixture, so the destructor has to take it out of
        // the shared forms again. Each print replaces the text of the one before.
        PrintForms::Current().preview = [this](TCVVPEngine &engine, bool) {
            engine.ExportPDF(folder.Path(u"order.pdf"_s));
            text = QString::fromUtf8(RunTool(u"pdftotext"_s, {u"-layout"_s, folder.Native(u"order.pdf"_s), u"-"_s}));
            // The columns of the layout are padded with spaces and pages end with form feeds. Runs
            // of both shrink to one space so that expected texts can span columns, as in
            // "Gesamtsumme: 1175.00"; line breaks stay.
            text.replace(QRegularExpression(u"[ \\f]+"_s), u" "_s);
        };
    }
    ~OrderLists() override { PrintForms::Current() = {}; }

    void ExpectTexts(const QStringList &expected) const
    {
        for (const QString &part : expected)
            EXPECT_TRUE(text.contains(part)) << part.toStdString() << '\n' << text.toStdString();
    }

    StoredTempDir folder;
    QString text;
};
} // namespace

TEST_F(OrderLists, PrintTheBasket)
{
    config.Write(Settings::quotationSystem, false);
    config.WriteBool(u"USER\\Bestellung\\BestUseGlobal"_s, true);
    Insert(u"BEST_H"_s, {{u"B_SATZID"_s, u"1"_s},
                         {u"B_USER"_s, {}},
                         {u"B_ART"_s, u"0"_s},
                         {u"B_BETREFF"_s, u"Frühjahr"_s},
                         {u"B_ABS1"_s, u"Hof Keller"_s},
                         {u"B_EMPF1"_s, u"Teile AG"_s}});
    // Writes an item row and its detail row under the same three key fields, which is how the part
    // number finds its item. The price of 12.5 is for one piece.
    const auto add = [&](const QString &number, const QString &part, const QString &quantity) {
        const TVakRecord key = {{u"B_SATZID"_s, u"1"_s}, {u"B_USER"_s, {}}, {u"B_LFDNR"_s, number}};
        TVakRecord row = key;
        row.SetValue(u"B_TYP"_s, u"Mechanik"_s);
        row.SetValue(u"B_QUANTITY"_s, quantity);
        row.SetValue(u"B_PRICE"_s, u"12.5"_s);
        Insert(u"BESTELL"_s, row);
        TVakRecord detail = key;
        detail.SetValue(u"B_KEY"_s, u"MAT.M_MATNR"_s);
        detail.SetValue(u"B_VALUE"_s, part);
        Insert(u"SBDETAIL"_s, detail);
    };
    add(u"2"_s, u"ZWEI"_s, u"3"_s);
    add(u"10"_s, u"ZEHN"_s, u"2"_s); // there is a gap between them
    PrintOrderList(owner, u"1"_s);
    // 3 pieces at 12.5 give 37.50, and 2 more pieces bring the total to 62.50.
    ExpectTexts({u"Bestellung"_s, u"Hof Keller"_s, u"Teile AG"_s, u"Frühjahr"_s, u"ZWEI"_s, u"37.50"_s, u"62.50"_s,
                 u"Seite 1 von 1"_s});
    // Items are ordered by number. Compared as texts, "10" would come before "2" and turn the two
    // round.
    EXPECT_LT(text.indexOf(u"ZWEI"_s), text.indexOf(u"ZEHN"_s));
    // No head with this id was inserted, so there is nothing to print.
    EXPECT_THROW(PrintOrderList(owner, u"7"_s), CVException);

    // A long one goes on with its headings; the total stands below the last item.
    for (int number = 11; number < 100; ++number)
        add(QString::number(number), u"T%1"_s.arg(number), u"1"_s);
    PrintOrderList(owner, u"1"_s);
    const QString total = u"Gesamtsumme: 1175.00"_s;
    ExpectTexts({total});
    EXPECT_GT(text.indexOf(total), text.indexOf(u"T99"_s));
    EXPECT_EQ(text.count(u"Gesamtsumme"_s), 1);
    // Every page has one page number, so equal counts mean that the column headings are repeated
    // on each page.
    EXPECT_EQ(text.count(u"Materialnummer"_s), text.count(u"Seite "_s));
    // For one piece the unit price and the line price are both 12.50, which makes two for each of
    // the 89 items. The first two items show it just as their unit price.
    EXPECT_EQ(text.count(u"12.50"_s), 2 * 89 + 2);

    // Each head of the table can say how many pages there are.
    const auto layout = MakePrintObject<TPrintConfigBestell>();
    // With no layout stored, this yields the built-in one, which can then be changed and saved as
    // the user's own.
    layout->LoadStored(config);
    TPrintPropertyTextData &heading = *FindTable(*layout)->GetHeaderRows().GetCell(0, 0).Text;
    heading.Clear();
    // The placeholder is filled by the first field added below, here the number of all pages.
    heading.FormatStringMulti.SetText(u"DE"_s, u"%1 Blatt"_s);
    TPrintPropertyTextDataField pageCount;
    pageCount.Kind = fkFunction;
    pageCount.Value = u"AllPages"_s;
    heading.Fields.AddField(pageCount);
    layout->SaveStored(config);
    PrintOrderList(owner, u"1"_s);
    const auto pages = text.count(u"Seite "_s);
    EXPECT_GT(pages, 2);
    // The number must be the final one even on the first page: with 4 pages, "4 Blatt" has to
    // appear 4 times.
    EXPECT_EQ(text.count(u"%1 Blatt"_s.arg(pages)), pages);
}

TEST_F(OrderLists, PrintQuotations)
{
    SaveSample();
    constexpr bool asOrder = false;
    PrintOrderList(owner, u"A1"_s, asOrder);
    ExpectTexts({u"Angebot"_s, u"47.1"_s, u"47.2"_s, u"Fracht_und Porto"_s, u"Ulm"_s, u"124.85"_s});
    EXPECT_THROW(PrintOrderList(owner, u"A1"_s), CVException); // nothing was ordered yet

    // Terms that the program offers have room in the lines of the layout.
    TOrder order;
    ASSERT_TRUE(order.LoadById(database, u"A1"_s));
    // The order stores the code while the print shows the translated description. Finding the
    // whole description proves that it was not cut.
    for (const TDefRefList &term : GetDeliveryTerms()) {
        order.Details.SetValue(u"DeliveryTerm"_s, term.Code);
        order.Update(database, nullptr);
        PrintOrderList(owner, u"A1"_s, asOrder);
        ExpectTexts({TranslateText(term.Description)});
    }

    // What these cut is named, but for addresses.
    const QString longText = u"30 Tage netto, 14 Tage 2 % Skonto, Teillieferungen nach Absprache"_s;
    order.Details.SetValue(u"PaymentTerm"_s, longText);
    // The name is made too long as well, but a single message is prepared: the one about the
    // payment term.
    order.Addresses[akBill].SetField(afName, longText + longText);
    order.Update(database, nullptr);
    ScriptedUser user;
    user.Expect(u"Platz für lange Texte hat \"Zusatzvereinbarungen\""_s, mbOK);
    PrintOrderList(owner, u"A1"_s, asOrder);
    // A short text again, so that the later prints do not bring up the message once more.
    order.Details.SetValue(u"PaymentTerm"_s, u"30 Tage netto"_s);
    order.Update(database, nullptr);

    // What was agreed goes on on the next pages; items and total stand behind it.
    const auto printTerms = [&](int count, int copies = 1) {
        QStringList terms;
        for (int i = 0; i < count; ++i)
            terms << u"Abrede<%1>"_s.arg(i);
        order.Details.SetValue(u"AdditionalComments"_s, terms.join(u"\r\n"_s));
        order.Update(database, nullptr);
        PrintOrderList(owner, u"A1"_s, asOrder);
        for (const QString &part : terms)
            EXPECT_EQ(text.count(part), copies) << part.toStdString();
        for (const QString &part : {u"124.85"_s, u"47.2"_s})
            EXPECT_EQ(text.count(part), 1) << part.toStdString();
        EXPECT_GT(text.indexOf(u"47.2"_s), text.indexOf(terms.last()));
        EXPECT_GT(text.indexOf(u"124.85"_s), text.indexOf(u"47.2"_s));
    };
    printTerms(200);

    // So they do where it takes just the first page, and where another text goes on, too.
    const auto layout = MakePrintObject<TPrintConfigBestell>();
    layout->LoadStored(config);
    // Two steps up from the table: past the band that holds it to the area whose bands are changed
    // below.
    TPrintConfigBaseObject &area = *FindTable(*layout)->GetParent()->GetParent();
    TPrintDataTextObject *comments = nullptr;
    for (auto *band : area.ChildrenOfClass<TPrintBand>()) {
        band->Pos->Position.MaxHeight = 3000;
        for (auto *part : band->ChildrenOfClass<TPrintDataTextObject>()) {
            // The text that grows with its content is the one for the comments. If a layout had
            // more of them, the last would be taken.
            if (part->Pos->Position.AutoHeight)
                comments = part;
        }
    }
    comments->Pos->Position.MaxHeight = 3000;
    layout->SaveStored(config);
    printTerms(28);
    comments->Pos->Position.Align = TPrintPosition::AtTop;
    // The copy stands in the same band and shows the same comments, so from here on each line is
    // expected twice.
    comments->CloneInto(*comments->GetParent());
    layout->SaveStored(config);
    printTerms(200, 2);
}

TEST_F(Orders, AddressesAreKeptWithTheirDefault)
{
    config.DeleteKey(u"USER\\Bestellung"_s);
    config.DeleteKey(u"USER\\BestellAdressen"_s);
    TFormBestAdrGrid form(&owner);
    form.SetAddressKind(akSupplier);
    form.LoadSettings();
    // The commands act on the selected row, which after an entry is the new one. The test relies
    // on this when it sets the default and deletes.
    const auto run = [&](const QString &command) { Find<QAction>(form, command).trigger(); };
    const auto enter = [&](const QString &company, const QString &city) {
        // Prepared before the command runs, since the command does not return until its dialog is
        // closed.
        WhenModal([=](QDialog &dialog) {
            Find<QLineEdit>(dialog, u"Edit_E_Firma1"_s).setText(company);
            Find<QLineEdit>(dialog, u"Edit_E_Strasse"_s).setText(u"Weg 1"_s);
            Find<QLineEdit>(dialog, u"Edit_E_PLZ"_s).setText(u"12345"_s);
            Find<QLineEdit>(dialog, u"Edit_E_Ort"_s).setText(city);
            Find<QPushButton>(dialog, u"btnOk"_s).click();
            // With an empty company the OK button leaves the dialog open. Rejecting it then raises
            // the question about discarding the changes, which is answered with yes.
            if (dialog.isVisible())
                dialog.reject();
        });
        run(u"miNew"_s);
    };
    ScriptedUser user;
    user.Expect(u"Feld Firma darf nicht leer sein"_s);
    user.Expect(u"Änderungen verworfen"_s, mbYes);
    enter({}, u"Ulm"_s);
    enter(u"A"_s, u"Ulm"_s);
    enter(u"B"_s, u"Bonn"_s);
    // B was entered last and becomes the default, so the settings of the order receive its city,
    // Bonn.
    run(u"miDefault"_s);
    enter(u"C"_s, u"Kiel"_s);
    ASSERT_TRUE(form.Save());
    const QString key = u"USER\\BestellAdressen\\Empfänger"_s;
    EXPECT_EQ(config.ReadString(u"USER\\Bestellung\\EMPFAENGER6"_s), u"Bonn"_s);

    run(u"miDelete"_s); // C
    run(u"miDelete"_s); // B, the default: A takes its place
    ASSERT_TRUE(form.Save());
    EXPECT_EQ(config.ReadString(u"USER\\Bestellung\\EMPFAENGER6"_s), u"Ulm"_s);
    // The first save wrote three addresses. The second has to remove the keys that are no longer
    // needed, or the deleted addresses would come back on loading.
    EXPECT_TRUE(config.KeyExists(key + "\\ADRESS0"_L1));
    EXPECT_FALSE(config.KeyExists(key + "\\ADRESS1"_L1));
    EXPECT_FALSE(config.KeyExists(key + "\\ADRESS2"_L1));
}
