/*
 * Shows one quotation or order in a dialog, depending on m_side, and lets the user edit, save and
 * print it. The grids write straight into m_order, while the comment and the terms stay in their
 * edits until TakeFields copies them; ShowFields goes the other way. Save calls TakeFields first,
 * then compares GetOrderState with m_savedState to see whether there is something to write.
 * Entries taken from the basket are remembered in m_taken and leave the basket only after the
 * order has been saved.
 */
#include "host/orders/quotation_form.h"

#include "host/orders/companies_form.h"

#include "base/number_date_text.h"
#include "base/translation.h"
#include "catalogprint/forms/order_list_print.h"
#include "config/order_settings.h"
#include "db/delivery_terms.h"
#include "ui/choice_edits.h"
#include "ui/data_grid.h"
#include "ui/date_edits.h"
#include "ui/dialog_frame.h"
#include "ui/form_helpers.h"
#include "ui/grid_commands.h"
#include "ui/guarded.h"
#include "ui/language_edits.h"
#include "ui/saving.h"

#include <QTabWidget>

namespace
{
QString AmountText(double amount)
{
    return FormatFloatText('f', 0, 2, amount);
}

// Amounts are in whole cents, so that sums are what people add up. Small parts have prices with more decimals.
double ReadAmount(const QString &text, QString (*format)(double) = AmountText)
{
    double amount = 0;
    if (!TryTypedNumber(text, amount) || TextToFloatDot(format(amount)) != amount)
        throw CVException(TranslateText(u"!!Das ist kein Betrag:"_s) + u' ' + text);
    return amount;
}

// Unlike ReadAmount this limits the range, both ends included, and not the decimals: with a max of
// 100, 0, 7.25 and 100 pass, while -1 and 100.5 raise CVException.
double ReadNumber(const QString &text, double max)
{
    double number = 0;
    if (!TryTypedNumber(text, number) || number < 0 || number > max)
        throw CVException(TranslateText(u"!!Das ist keine passende Zahl:"_s) + u' ' + text);
    return number;
}

constexpr double maxPercent = 100;

QPushButton *AddButton(QBoxLayout &layout, const QString &name, const QString &caption, std::function<void()> onClick)
{
    auto *button = Named(name, new QPushButton(caption));
    QObject::connect(button, &QPushButton::clicked, button, Guarded(std::move(onClick)));
    layout.addWidget(button);
    return button;
}

// One row at a time, as the commands for removing work on the single row that GetSelectedRow
// gives.
DataGrid *NewGrid(const QString &name)
{
    auto *grid = Named(name, new DataGrid);
    grid->SetMultiSelect(false);
    return grid;
}

QWidget *NewPage(DataGrid *grid, GridCommands *commands)
{
    auto *page = new QWidget;
    auto *layout = new QVBoxLayout(page);
    layout->addWidget(grid);
    layout->addWidget(commands);
    return page;
}
} // namespace

QuotationForm::QuotationForm(QObject *owner, TOrder order, OrderSide side, Basket &basket)
    : TVakForm(owner), m_order(std::move(order)), m_side(side), m_basket(basket),
      m_comment(Named(u"Comment"_s, new QLineEdit(m_order.GetFieldText(u"O_COMMENT"_s)))), m_items(NewGrid(u"Items"_s)),
      m_charges(NewGrid(u"Charges"_s)), m_totals(Named(u"Totals"_s, new QLabel))
{
    setObjectName(u"QuotationForm"_s);
    // The edit stops at the length of the database field. TakeBasket relies on this to notice that
    // a subject was cut.
    m_comment->setMaxLength(GetFieldLength(GetConfig(), u"ORDERTAB"_s, u"O_COMMENT"_s));
    setWindowTitle(side == osOrder ? u"!!Bestellung"_s : u"!!Angebot"_s);
    auto *pages = Named(u"Notebook"_s, new QTabWidget);
    pages->addTab(MakeItemPage(), u"!!Positionen"_s);
    // Charges can be edited only in a quotation, but ShowOrder and TakeFields use m_charges on
    // both sides, so the grid is created for an order too.
    if (side == osQuote)
        pages->addTab(MakeChargePage(), u"!!Zusatzkosten"_s);
    pages->addTab(MakeTermPage(), u"!!Bedingungen"_s);

    auto *buttons = new TCVButtonPanel(dsDialog, {btOK, btAbbrechen});
    buttons->OnClickOk = [this] {
        if (Save())
            accept();
    };
    buttons->AddCustomButton(u"Print"_s, u"!!Speichern und drucken..."_s, [this] { Print(); });
    buttons->SetCustomButtonsLeft(true);
    QVBoxLayout *layout = LayOutDialog(this, nullptr, buttons);
    layout->addWidget(MakeHeader());
    layout->addWidget(pages, 1);
    m_totals->setAlignment(Qt::AlignRight);
    layout->addWidget(m_totals, 0, Qt::AlignRight);
    ResizeToText(150, 30);
    PrepareLayout();
    // Must come after the pages are made: it enables m_takeBasket, which is null until
    // MakeItemPage has run.
    ShowOrder();
    // An order that is not on this side yet leaves m_savedState empty, so that the first Save
    // writes it even if nobody has typed anything.
    if (m_order.IsOn(side))
        m_savedState = GetOrderState(m_order);
    // TakeFields comes first, so that a cell still being edited and the text in the edits count
    // too. There is something to lose only if the state differs both from that at opening and from
    // the last saved one: a value typed and put back, or one already saved by printing, raises no
    // question.
    AskBeforeLoss([this] {
        TakeFields();
        const OrderState state = GetOrderState(m_order);
        return state != m_openedState && state != m_savedState;
    });
}

QWidget *QuotationForm::MakeHeader()
{
    auto *header = new QWidget;
    auto *layout = new QFormLayout(header);
    layout->setContentsMargins({});
    // The order matters: m_chooseDelivery is overwritten on each pass and has to end up as the
    // button of akDeliver, which ShowAddresses enables and disables.
    const std::pair<AdressKind, QString> kinds[] = {{akBill, u"!!Kunde"_s}, {akDeliver, u"!!Lieferadresse"_s}};
    for (const auto &[kind, caption] : kinds) {
        auto *text = Named(GetAdressKindXmlTag(kind), new QLabel);
        text->setTextFormat(Qt::PlainText);
        text->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
        m_addresses[kind] = text;
        auto *row = new QHBoxLayout;
        row->addWidget(text, 1);
        m_chooseDelivery = AddButton(*row, u"Choose"_s + text->objectName(), u"!!Wählen..."_s,
                                     [this, kind = kind] { ChooseAddress(kind); });
        layout->addRow(caption, row);
    }
    if (m_side == osOrder) {
        m_direct = Named(u"Direct"_s, new QCheckBox(u"!!Direkt an den Kunden liefern"_s));
        // Set before the signal is connected, so that filling the box does not already run the
        // handler.
        m_direct->setChecked(m_order.IsDirect());
        connect(m_direct, &QCheckBox::toggled, this, [this](bool isDirect) {
            // The record has to change first, because ShowAddresses works out the delivery address
            // from m_order. The box exists for orders only; m_direct stays null in a quotation.
            m_order.GetRecord().SetBooleanValue(u"O_DIRECT"_s, isDirect);
            ShowAddresses();
        });
        layout->addRow(QString(), m_direct);
    }
    ShowAddresses();
    layout->addRow(u"!!Kommentar"_s, m_comment);
    return header;
}

QWidget *QuotationForm::MakeItemPage()
{
    // Makes a column for a plain number from a getter and a setter of the values. The lambdas look
    // up the item by its row at each call and keep no reference, since removing an item moves the
    // rows.
    const auto number = [this](const QString &caption, int width, auto get, auto set, double max) {
        return GridColumn{
            {caption, width, Qt::AlignRight},
            [=, this](int row) { return NumberText((ItemOfRow(row).Values(m_side).*get)()); },
            [=, this](int row, const QString &text) { (ItemOfRow(row).Values(m_side).*set)(ReadNumber(text, max)); }};
    };
    using Values = TBasketItemCalcData;
    // Positions in the list of columns below, counted from 0. They have to follow when a column is
    // added or moved.
    constexpr int nameColumn = 1;
    constexpr int remarkColumn = 7;
    m_items->SetColumns(
        {{{u"!!Teilenummer"_s, 16}, [this](int row) { return ItemOfRow(row).GetMatNr(); }},
         {{u"!!Benennung"_s, 36}, [this](int row) { return ItemOfRow(row).GetDetail(u"MAT.M_TEXTNR"_s); }},
         number(u"!!Menge"_s, 9, &Values::GetQuantity, &Values::SetQuantity, 1'000'000),
         {{u"!!Einzelpreis"_s, 12, Qt::AlignRight},
          [this](int row) { return GetPriceText(row, &Values::GetItemPrice, UnitPriceText); },
          [this](int row, const QString &text) { TakePrice(ItemOfRow(row), text); }},
         number(u"!!Rabatt %"_s, 10, &Values::GetDiscount, &Values::SetDiscount, maxPercent),
         number(u"!!Steuer %"_s, 10, &Values::GetItemTax, &Values::SetItemTax, maxPercent),
         {{u"!!Summe"_s, 13, Qt::AlignRight},
          [this](int row) { return GetPriceText(row, &Values::GetPrice, AmountText); }},
         {{u"!!Bemerkung"_s, 16},
          [this](int row) { return ItemOfRow(row).GetDetail(TBasketItem::Remark); },
          [this](int row, const QString &text) { ItemOfRow(row).Details.SetValue(TBasketItem::Remark, text); }}},
        [this](int row) {
            // The setters of the columns change only quantity, price, discount or tax. The sum of
            // the item is worked out here after an edit, before ShowOrder shows it and the totals.
            ItemOfRow(row).Values(m_side).CalculatePrice();
            ShowOrder();
        });
    // Name and remark share what the amounts leave, so that all of them can be seen.
    m_items->horizontalHeader()->setStretchLastSection(false);
    for (const int column : {nameColumn, remarkColumn})
        m_items->horizontalHeader()->setSectionResizeMode(column, QHeaderView::Stretch);
    auto *commands = new GridCommands(*m_items);
    m_takeBasket = commands->Add(u"TakeBasket"_s, u"!!Warenkorb übernehmen"_s,
                                 [this] { TakeBasket(m_basket.GetHeader().subject); });
    m_items->SetRowCommands({commands->Add(
        u"RemoveItem"_s, u"!!Entfernen"_s, [this] { RemoveItem(); }, Qt::CTRL | Qt::Key_Delete)});
    return NewPage(m_items, commands);
}

QWidget *QuotationForm::MakeChargePage()
{
    // Here a row is the index of the charge itself, whereas the rows of m_items count only the
    // items of one side.
    const auto charge = [this](int row) -> TAdditionalCharge & { return m_order.Charges.GetCharge(row); };
    m_charges->SetColumns({{{u"!!Text"_s, 50},
                            [=](int row) { return charge(row).Description; },
                            [=](int row, const QString &text) { charge(row).Description = text; }},
                           {{u"!!Betrag"_s, 13, Qt::AlignRight},
                            [=](int row) { return AmountText(charge(row).Amount); },
                            [=](int row, const QString &text) { charge(row).Amount = ReadAmount(text); }},
                           {{u"!!Steuer %"_s, 10, Qt::AlignRight},
                            [=](int row) { return NumberText(charge(row).Tax); },
                            [=](int row, const QString &text) { charge(row).Tax = ReadNumber(text, maxPercent); }}},
                          [this](int) { ShowOrder(); });
    // A new charge starts with an amount of 0 and the tax of the first item on this side: if that
    // has 19 %, so does the charge. Without items it is 0 %.
    const auto add = [this] {
        // Taxed as the goods are.
        const double tax = m_order.Basket.CountOfKind(m_side) > 0 ? ItemOfRow(0).Values(m_side).GetItemTax() : 0;
        m_order.Charges.AddCharge(TranslateText(u"!!Fracht"_s), tax, 0);
        ShowOrder();
        // The new charge is the last one, and its row exists only after ShowOrder.
        m_charges->setCurrentIndex(m_charges->model()->index(m_order.Charges.Count() - 1, 0));
    };
    const auto remove = [this] {
        m_order.Charges.Delete(m_charges->GetSelectedRow());
        ShowOrder();
    };
    auto *commands = new GridCommands(*m_charges);
    commands->Add(u"AddCharge"_s, u"!!Hinzufügen"_s, add, Qt::Key_Insert);
    m_charges->SetRowCommands({commands->Add(u"RemoveCharge"_s, u"!!Entfernen"_s, remove, Qt::CTRL | Qt::Key_Delete)});
    return NewPage(m_charges, commands);
}

QWidget *QuotationForm::MakeTermPage()
{
    auto *page = new QWidget;
    auto *layout = new QFormLayout(page);
    // The name serves as object name, as key in m_terms and as name of the order's detail. A field
    // added here is therefore loaded and saved by ShowFields and TakeFields without further code.
    // Renaming one would lose sight of the details already stored.
    const auto add = [&](const QString &name, const QString &caption, FieldEdit *edit) {
        m_terms[name] = Named(name, edit);
        edit->SetValue(m_order.GetDetail(name));
        layout->addRow(caption, edit);
    };
    // Both lists begin with an empty entry, so that no term need be chosen, and grow together, as
    // code and description belong together by position.
    QStringList codes = {{}}, descriptions = {{}};
    for (const TDefRefList &term : GetDeliveryTerms()) {
        codes << term.Code;
        descriptions << term.Description;
    }
    auto *deliveryTerm = new TCVComboTokenTextEdit;
    // An order may hold a term that is not in the list of today; it should not be lost by opening
    // the form.
    deliveryTerm->KeepUnlisted = true;
    deliveryTerm->SetItems(codes, descriptions);
    QStringList transportTypes;
    for (const TDefRefList &type : GetTransportTypes())
        transportTypes << TranslateText(type.Description);
    auto *transportType = new TextFieldEdit;
    transportType->SetChoices(transportTypes);
    auto *validity = new TCVDateEdit;
    validity->Init(GetConfig(), GetViewerLanguage());

    add(u"DeliveryTerm"_s, u"!!Lieferbedingungen"_s, deliveryTerm);
    add(u"NamedPlace"_s, u"!!Bestimmungsort"_s, new TextFieldEdit);
    add(u"TransportType"_s, u"!!Versandart"_s, transportType);
    add(u"PaymentTerm"_s, u"!!Zahlungsbedingungen"_s, new TextFieldEdit);
    add(u"Validity"_s, u"!!Angebot gültig bis"_s, validity);
    add(u"AdditionalComments"_s, u"!!Zusatzvereinbarungen"_s, new LinesEdit);
    return page;
}

// Texts and amounts

void QuotationForm::ShowOrder()
{
    m_items->ShowRows(m_order.Basket.CountOfKind(m_side));
    m_charges->ShowRows(m_order.Charges.Count());
    m_takeBasket->setEnabled(m_taken.isEmpty() && m_basket.GetContents().GetCount() > 0);
    ShowTotals();
}

void QuotationForm::ShowTotals()
{
    const auto part = [](const QString &caption, double amount) {
        return TranslateText(caption) + u' ' + AmountText(amount) + u"    "_s;
    };
    // A tax of 0 alone is no reason to warn: the rate may have been entered as 0. The hint appears
    // only if no rate is known either.
    const bool isTaxMissing = m_order.Basket.TaxTotal(m_side) == 0 && !IsTaxRateKnown(m_order, GetConfig());
    const QString missing = TranslateText(u"!!Für diese Preisliste ist kein Steuersatz eingetragen."_s) + u'\n';
    // The trimming applies to the last part alone and takes away its trailing gap, so that the
    // currency follows the grand total after one space.
    m_totals->setText((isTaxMissing ? missing : QString()) + part(u"!!Summe vor Steuer:"_s, m_order.NetTotal(m_side)) +
                      part(u"!!Steuer:"_s, m_order.TaxTotal(m_side)) +
                      part(u"!!Gesamtsumme:"_s, m_order.GrossTotal(m_side)).trimmed() + u' ' + m_order.GetCurrency());
}

// A part without a price gets an empty cell instead of 0.00, which would look as if it were free.
QString QuotationForm::GetPriceText(int row, double (TBasketItemCalcData::*price)() const, QString (*format)(double))
{
    const TBasketItem &item = ItemOfRow(row);
    const TBasketItemCalcData values = item.Values(m_side);
    return item.HasPrice(m_side) ? format((values.*price)()) : QString();
}

void QuotationForm::TakePrice(TBasketItem &item, const QString &text)
{
    // Leaving the empty cell of a part without price changes nothing. Otherwise it would go on to
    // ReadAmount and might become free.
    if (text.isEmpty() && !item.HasPrice(m_side))
        return;
    item.Values(m_side).SetItemPrice(ReadAmount(text, UnitPriceText));
    if (!item.HasPrice(m_side)) // it is free now
        item.Details.SetValue(TBasketItem::CataloguePrice, u"0"_s);
}

// What was quoted stays in the quotation when it is not ordered.
void QuotationForm::RemoveItem()
{
    // The row counts only the items of this side, the index all items of the basket, including
    // those that belong to the other side alone.
    const int index = m_order.Basket.IndexOfNth(m_side, m_items->GetSelectedRow());
    TBasketItem &item = m_order.Basket.GetItem(index);
    if (item.IsQuote() && item.IsOrder()) {
        item.GetRecord().SetBooleanValue(m_side == osOrder ? u"OI_ISORDER"_s : u"OI_ISQUOTE"_s, false);
        item.Values(m_side).SetPrice(0); // the sums are those of all items
    } else {
        // Items taken from the basket are the last ones of the order, in the sequence of m_taken.
        // With 5 items of which 2 were taken, index 4 gives 4 - (5 - 2) = 1, the second entry;
        // index 2 gives -1, an item that was there before. This has to be worked out before Delete
        // changes the count.
        const qsizetype taken = index - (m_order.Basket.Count() - m_taken.size());
        if (taken >= 0) // what is taken out again stays in the basket: it may be for another customer
            m_taken.removeAt(taken);
        m_order.Basket.Delete(index);
    }
    ShowOrder();
}

void QuotationForm::TakeBasket(const QString &subject)
{
    AddBasket(m_order, m_side, m_basket.GetContents(), GetDbs());
    if (m_comment->text().isEmpty()) {
        m_comment->setText(subject);
        FieldEdit &terms = *m_terms.at(u"AdditionalComments"_s);
        // The edit has cut the subject if its text now differs. Additional comments that somebody
        // has already written are not replaced.
        if (m_comment->text() != subject && terms.GetValue().isEmpty()) // there the whole text has room
            terms.SetValue(subject);
    }
    // While this holds entries, ShowOrder keeps the button disabled, so that the same basket is
    // not added twice.
    m_taken = m_basket.GetEntries();
    ShowOrder();
}

void QuotationForm::ChooseAddress(AdressKind kind)
{
    const CompanyAddress former = GetOrderAddress(m_order, kind);
    CompaniesForm form(this, kind == akDeliver ? former.company : QString());
    form.SelectAddress(former.id);
    if (!form.ShowModal())
        return ShowAddresses(); // they may have been edited there
    const CompanyAddress address = *form.GetSelected();
    SetOrderAddress(m_order, kind, address);
    // Goods go where the bill goes, until somebody says otherwise.
    if (address.company != former.company)
        SetOrderAddress(m_order, akDeliver, address);
    ShowAddresses();
}

void QuotationForm::ShowAddresses()
{
    // As they are printed: where customers live now.
    for (const AdressKind kind : {akBuyer, akBill, akDeliver})
        SetOrderAddress(m_order, kind, ReadOrderAddress(GetDbs(), m_order, kind));
    const AdressKind delivery = GetDeliveryKind(m_order, m_side);
    const TVakBestAdress &chosen = m_order.Addresses[delivery];
    // The dealer's own one is entered when the order is saved.
    const bool isOwn = delivery == akBuyer && TakesOwnAddress(m_order, GetDbs(), akBuyer);
    m_addresses[akBill]->setText(GetAddressLine(m_order.Addresses[akBill]));
    m_addresses[akDeliver]->setText(GetAddressLine(isOwn ? ReadDefaultAddress(GetConfig(), akBuyer) : chosen));
    m_chooseDelivery->setEnabled(delivery == akDeliver);
}

// Keeping

void QuotationForm::TakeFields()
{
    // A cell still being edited has to reach m_order first, or its text would be missing from what
    // is compared and saved.
    m_items->EndEditing();
    m_charges->EndEditing();
    m_order.GetRecord().SetValue(u"O_COMMENT"_s, m_comment->text());
    for (const auto &[name, edit] : m_terms) {
        if (!edit->IsValid())
            throw CVException(TranslateText(u"!!Das ist kein Datum:"_s) + u' ' + edit->GetValue());
        m_order.Details.SetValue(name, edit->GetValue());
    }
}

void QuotationForm::ShowFields()
{
    m_comment->setText(m_order.GetFieldText(u"O_COMMENT"_s));
    for (const auto &[name, edit] : m_terms)
        edit->SetValue(m_order.GetDetail(name));
    if (m_direct)
        m_direct->setChecked(m_order.IsDirect());
    ShowAddresses();
    ShowOrder();
}

void QuotationForm::showEvent(QShowEvent *event)
{
    // Taken once, at the first showing, so whatever was put into the order before then counts as
    // opened and not as a change. TakeFields runs first because later states are also read after
    // it: what the edits make of the values must not look like somebody's change.
    if (m_openedState.isEmpty()) {
        TakeFields();
        m_openedState = GetOrderState(m_order);
    }
    TVakForm::showEvent(event);
}

bool QuotationForm::Save(bool toPrint)
{
    TakeFields();
    const auto isOther = [&](const TVakBestAdress &address) {
        return TakesOwnAddress(m_order, GetDbs(), address.kind);
    };
    // Equal states are not enough: if SaveQuotation would still bring in another address, the
    // order has to be written again.
    const bool isSaved = GetOrderState(m_order) == m_savedState && std::ranges::none_of(m_order.Addresses, isOther);
    if (GetDeliveryKind(m_order, m_side) == akDeliver && GetOrderAddress(m_order, akBill).id.isEmpty())
        throw CVException(TranslateText(u"!!Bitte wählen Sie den Kunden."_s));
    const QStringList parts = GetPartsWithoutPrice(m_order, m_side);
    // Pressing OK on an unchanged order does not repeat the warning, but printing does.
    if (!parts.isEmpty() && (toPrint || !isSaved))
        MessageDialogWithLines(TranslateText(u"!!Diese Teile haben keinen Preis. Die Summe enthält sie nicht."_s),
                               parts, mtWarning, {mbOK}, mbOK);
    if (!isSaved) {
        if (!SaveWithOthersChanges(
                [&](const EOthersChanges::Answer &answer) { SaveQuotation(GetDbs(), m_order, m_side, answer); }))
            return false;
        // Read again after saving, as SaveQuotation may have changed m_order itself, with a
        // number, addresses or what others have changed.
        m_savedState = GetOrderState(m_order);
    }
    if (!m_taken.isEmpty()) { // also when that failed the first time
        // Its subject was theirs: what is left may be for another customer.
        m_basket.SetHeader({.type = m_basket.GetHeader().type});
        m_basket.Remove(m_taken);
        // Cleared last: if removing the entries raises an exception, m_taken still holds them and
        // the next Save tries again, even with nothing left to write.
        m_taken.clear();
    }
    return true;
}

void QuotationForm::Print()
{
    if (!Save(true))
        return;
    // Only who has ordered knows whether it has gone out with the former ones.
    const QStringList addresses = ListChangedAddresses(m_order, GetDbs());
    if (!addresses.isEmpty() &&
        MessageDialogWithLines(
            TranslateText(u"!!Diese Bestellung hat noch frühere Adressen. Soll sie die neuen bekommen?"_s), addresses,
            mtConfirmation, {mbYes, mbNo}, mbNo) == mbYes) {
        SaveQuotation(GetDbs(), m_order, m_side, {}, true);
        m_savedState = GetOrderState(m_order);
    }
    ShowFields(); // with what others have changed
    // Gets the id and not m_order, so everything to be printed has to be saved by now.
    PrintOrderList(*this, m_order.GetId(), m_side == osOrder, m_order.GetDispId());
}
