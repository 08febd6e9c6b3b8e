/*
 * Shows the entries of a Basket in a grid and passes what is typed there straight back to it. The
 * grid keeps no copy: its columns are functions that read the basket's contents by row number, so
 * ShowEntries has to run after each change to set the rows, the buttons and the total anew. Only
 * type and subject wait in the form's own fields, until closing or printing stores them with
 * SaveHeader. From here the entries go to the printed order list or, with the setting
 * quotationSystem, into a new quotation.
 */
#include "host/orders/basket_form.h"

#include "host/orders/quotation_form.h"

#include "base/number_date_text.h"
#include "base/translation.h"
#include "catalogprint/forms/order_list_print.h"
#include "catalogprint/orders/order_tables.h"
#include "config/order_settings.h"
#include "config/program_settings.h"
#include "db/field_types.h"
#include "ui/data_grid.h"
#include "ui/dialog_frame.h"
#include "ui/form_helpers.h"
#include "ui/grid_commands.h"
#include "ui/value_edits.h"

BasketForm::BasketForm(QObject *owner, Basket &basket)
    : TVakForm(owner), m_basket(basket), m_type(Named(u"Type"_s, new QComboBox)),
      m_subject(Named(u"Subject"_s, new QLineEdit)), m_added(Named(u"Added"_s, new QLabel)),
      m_grid(Named(u"Basket"_s, new DataGrid)), m_total(Named(u"Total"_s, new QLabel))
{
    setObjectName(u"BasketForm"_s);
    setWindowTitle(u"!!Warenkorb"_s);
    TBestellTypen types;
    LoadFromConfig(types, GetConfig());
    for (const TBestellTyp &type : types.items)
        m_type->addItem(type.Texte.GetTextWithFallback(GetViewerLanguage()), type.Nr);
    const Basket::Header header = basket.GetHeader();
    // findData gives -1 for a type that the settings do not list; the first one is selected then.
    m_type->setCurrentIndex(std::max(0, m_type->findData(header.type)));
    m_subject->setText(header.subject);
    m_subject->setMaxLength(GetFieldLength(GetConfig(), u"BEST_H"_s, u"B_BETREFF"_s));

    ShowColumns();
    m_grid->SetMultiSelect(false);
    auto *commands = new GridCommands(*m_grid);
    // Rows of the grid and entries of the basket have the same numbers, so the selected row can be
    // passed on as it is.
    const auto remove = [this] {
        m_basket.Remove({m_grid->GetSelectedRow()});
        m_added->clear();
        ShowEntries();
    };
    const auto clear = [this] {
        if (!ConfirmLoss(TranslateText(u"!!Sollen alle Teile aus dem Warenkorb entfernt werden?"_s)))
            return;
        m_basket.Remove(m_basket.GetEntries());
        // The text there speaks of the part added last, whose quantity no longer holds after a
        // removal.
        m_added->clear();
        ShowEntries();
    };
    m_grid->SetRowCommands(
        {commands->Add(u"Remove"_s, u"!!Entfernen"_s, remove, Qt::CTRL | Qt::Key_Delete),
         commands->Add(u"Clear"_s, u"!!Alles entfernen"_s, clear, Qt::CTRL | Qt::SHIFT | Qt::Key_Delete)});

    auto *buttons = new TCVButtonPanel(dsCustom, {btSchliessen});
    auto *fields = new QFormLayout;
    if (GetConfig().Read(Settings::quotationSystem)) {
        // In no layout, the box still needs a parent that deletes it. It is kept although hidden
        // because GetHeader reads the type from it.
        m_type->setParent(this); // each button makes one type
        m_type->hide();
        m_entryCommands << buttons->AddCustomButton(u"Quote"_s, u"!!Angebot..."_s, [this] { Quote(osQuote); })
                        << buttons->AddCustomButton(u"Order"_s, u"!!Bestellung..."_s, [this] { Quote(osOrder); });
    } else {
        fields->addRow(u"!!Bestellart"_s, m_type);
        m_entryCommands << buttons->AddCustomButton(u"Print"_s, u"!!Drucken..."_s, [this] { Print(); });
    }
    buttons->SetCustomButtonsLeft(true);
    fields->addRow(u"!!Betreff"_s, m_subject);
    QVBoxLayout *layout = LayOutDialog(this, nullptr, buttons);
    layout->addLayout(fields);
    layout->addWidget(m_grid, 1);
    auto *below = new QHBoxLayout;
    below->addWidget(commands, 1);
    below->addWidget(m_added, 1);
    below->addWidget(m_total);
    layout->addLayout(below);
    ResizeToText(150, 26);
    PrepareLayout();
    ShowEntries();
}

// Reads the new quantity from the grid, so the rows must be shown before. A part that was there 2
// times and is there 5 times now gives 2 and 5 in the text; with former 0 the text stays as it is.
void BasketForm::ShowAdded(const Basket::Added &added)
{
    m_grid->setCurrentIndex(m_grid->model()->index(added.entry, QuantityColumn)); // what is typed goes there
    m_grid->setFocus();
    if (added.former > 0)
        m_added->setText(TranslateText(u"!!Menge im Warenkorb: bisher %1, jetzt %2"_s)
                             .arg(ToLocaleDecimalText(FloatToTextDot(added.former)),
                                  m_grid->GetCellText(added.entry, QuantityColumn)));
}

// The buttons that work on the whole basket are off while it is empty, and an empty total hides
// its caption too.
void BasketForm::ShowEntries()
{
    const int count = m_basket.GetContents().GetCount();
    m_grid->ShowRows(count);
    for (QPushButton *command : m_entryCommands)
        command->setEnabled(count > 0);
    const QString total = m_basket.GetContents().GetTotalSum();
    m_total->setText(total.isEmpty() ? QString() : TranslateText(u"!!Summe vor Steuer:"_s) + u' ' + FormatPrice(total));
}

// What cannot be read as a number is shown unchanged and without a currency. A sum gets two
// decimals, the price for one piece those that UnitPriceText gives it. Trimming removes the blank
// that is left when no currency is set.
QString BasketForm::FormatPrice(const QString &price, bool isForOne) const
{
    double value = 0;
    if (!TryTextToFloatDot(price, value))
        return price;
    const QString text = isForOne ? UnitPriceText(value) : FormatFloatText('f', 0, 2, value);
    return (text + u' ' + GetConfig().GetCurrency()).trimmed();
}

void BasketForm::ShowColumns()
{
    // The field is captured by value, because the grid calls these functions long after
    // ShowColumns has returned.
    const auto value = [this](const QString &field) {
        return [this, field](int row) { return m_basket.GetContents().GetEntryValue(row, field); };
    };
    const auto entry = [this](int row) -> const TSimpleEntry & { return m_basket.GetContents().GetEntry(row); };
    // Raises before the basket is touched, so after a text, a zero or a negative number the old
    // quantity stays.
    const auto takeQuantity = [this](int row, const QString &text) {
        double quantity = 0;
        if (!TryTypedNumber(text, quantity) || quantity <= 0)
            throw CVException(TranslateText(u"!!Das ist keine Menge:"_s) + u' ' + text);
        m_basket.SetQuantity(row, quantity);
        m_added->clear();
    };
    m_grid->SetColumns(
        {{{u"!!Teilenummer"_s, 16}, value(u"MAT.M_MATNR"_s)},
         {{u"!!Benennung"_s, 30}, value(u"MAT.M_TEXTNR"_s)},
         {{u"!!Menge"_s, 8, Qt::AlignRight},
          [entry](int row) { return ToLocaleDecimalText(entry(row).Quantity); },
          takeQuantity},
         {{u"!!Bemerkung"_s, 20},
          [entry](int row) { return entry(row).AddData; },
          [this](int row, const QString &text) { m_basket.SetNote(row, text); },
          GetFieldLength(GetConfig(), u"BESTELL"_s, u"B_ADDDATA"_s)},
         {{u"!!Preis"_s, 12, Qt::AlignRight}, [=, this](int row) { return FormatPrice(entry(row).Price, true); }},
         {{u"!!Summe"_s, 12, Qt::AlignRight}, [=, this](int row) { return FormatPrice(entry(row).Total); }}},
        [this](int) { ShowEntries(); });
}

// Without any type in the box the current data is empty and the type becomes 0.
Basket::Header BasketForm::GetHeader() const
{
    return {.type = m_type->currentData().toInt(), .subject = m_subject->text()};
}

void BasketForm::SaveHeader()
{
    if (m_basket.GetContents().GetCount() > 0)
        m_basket.SetHeader(GetHeader());
}

// Editing ends first, so that a quantity still being typed gets into the basket. The print
// receives only the key of the order, therefore type and subject have to be stored before it
// starts.
void BasketForm::Print()
{
    m_grid->EndEditing();
    SaveHeader();
    PrintOrderList(*this, Basket::OrderKey);
}

// The quotation form works on the same basket and may take entries out of it. The counts before
// and after tell whether it did: from 5 to 3 the subject is cleared, from 5 to 5 it stays for the
// next try. With nothing left this window closes as well.
void BasketForm::Quote(OrderSide side)
{
    m_grid->EndEditing();
    if (!EnsureOrderTables(GetConfig(), GetDbs()))
        return;
    QuotationForm form(this, NewQuotation(GetDbs()), side, m_basket);
    form.TakeBasket(m_subject->text());
    const qsizetype count = m_basket.GetEntries().size();
    form.ShowModal();
    if (m_basket.GetEntries().size() < count)
        m_subject->clear(); // it was that of the quotation: what is left may be for another customer
    m_added->clear();
    ShowEntries();
    if (m_basket.GetEntries().isEmpty())
        accept();
}
