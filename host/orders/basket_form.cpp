#include "host/orders/basket_form.h"

#include "host/orders/quotation_form.h"

#include "base/app_loop.h"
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
    m_type->setCurrentIndex(std::max(0, m_type->findData(header.type)));
    m_subject->setText(header.subject);
    m_subject->setMaxLength(GetFieldLength(GetConfig(), u"BEST_H"_s, u"B_BETREFF"_s));

    m_grid->SetColumns({{u"!!Teilenummer"_s, 16},
                        {u"!!Benennung"_s, 32},
                        {u"!!Menge"_s, 8, Qt::AlignRight},
                        {u"!!Bemerkung"_s, 20},
                        {u"!!Preis"_s, 12, Qt::AlignRight},
                        {u"!!Summe"_s, 12, Qt::AlignRight}});
    m_grid->SetMultiSelect(false);
    m_grid->OnCellText = [this](int row, int column) { return GetCellText(row, column); };
    m_grid->OnEdit = [this](int row, int column, const QString &text) { TakeText(row, column, text); };
    m_grid->SetEditor(Quantity, [](QWidget *parent, int, int) { return new TextFieldEdit(parent); });
    m_grid->SetEditor(Note, [this](QWidget *parent, int, int) {
        auto *edit = new TextFieldEdit(parent);
        edit->SetMaxLength(GetFieldLength(GetConfig(), u"BESTELL"_s, u"B_ADDDATA"_s));
        return edit;
    });

    auto *buttons = new TCVButtonPanel(dsCustom, {btSchliessen});
    m_grid->SetRowCommands({buttons->AddCustomButton(u"Remove"_s, u"!!Entfernen"_s, [this] {
        m_basket.Remove(m_grid->GetSelectedRow());
        ShowEntries();
    })});
    m_entryCommands << buttons->AddCustomButton(u"Clear"_s, u"!!Alles entfernen"_s, [this] {
        if (!ConfirmLoss(TranslateText(u"!!Sollen alle Teile aus dem Warenkorb entfernt werden?"_s)))
            return;
        m_basket.Clear();
        ShowEntries();
    });
    auto *fields = new QFormLayout;
    if (GetConfig().Read(Settings::quotationSystem)) {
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
    m_added->hide();
    layout->addWidget(m_added);
    layout->addWidget(m_grid, 1);
    layout->addWidget(m_total, 0, Qt::AlignRight);
    ResizeToText(150, 26);
    PrepareLayout();
    ShowEntries();
}

void BasketForm::ShowAdded(const Basket::Added &added)
{
    m_grid->SelectRow(added.entry);
    m_grid->setCurrentIndex(m_grid->model()->index(added.entry, Quantity)); // from where the keys lead on
    m_grid->setFocus();
    m_added->setVisible(added.former > 0);
    if (added.former > 0)
        m_added->setText(
            TranslateText(u"!!Menge im Warenkorb: bisher %1, jetzt %2"_s)
                .arg(ToLocaleDecimalText(FloatToTextDot(added.former)), GetCellText(added.entry, Quantity)));
    else
        AppLoop::Post(m_grid, [this] { m_grid->edit(m_grid->currentIndex()); });
}

void BasketForm::ShowEntries()
{
    const int count = m_basket.GetContents().GetCount();
    const int row = m_grid->GetSelectedRow();
    m_grid->SetRowCount(count);
    m_grid->Refresh();
    if (count > 0 && m_grid->GetSelectedRow() < 0)
        m_grid->SelectRow(std::clamp(row, 0, count - 1));
    for (QPushButton *command : m_entryCommands)
        command->setEnabled(count > 0);
    const QString total = m_basket.GetContents().GetTotalSum();
    m_total->setText(total.isEmpty() ? QString() : TranslateText(u"!!Summe vor Steuer:"_s) + u' ' + FormatPrice(total));
}

QString BasketForm::FormatPrice(const QString &price, bool isForOne) const
{
    double value = 0;
    if (!TryTextToFloatDot(price, value))
        return price;
    const QString text = isForOne ? UnitPriceText(value) : FormatFloatText('f', 0, 2, value);
    return (text + u' ' + GetConfig().GetCurrency()).trimmed();
}

QString BasketForm::GetCellText(int row, int column) const
{
    const TSimpleSB &contents = m_basket.GetContents();
    const TSimpleEntry &entry = contents.GetEntry(row);
    switch (column) {
    case PartNumber:
        return contents.GetEntryValue(row, u"MAT.M_MATNR"_s);
    case Description:
        return contents.GetEntryValue(row, u"MAT.M_TEXTNR"_s);
    case Quantity:
        return ToLocaleDecimalText(entry.Quantity);
    case Note:
        return entry.AddData;
    default:
        return column == Price ? FormatPrice(entry.Price, true) : FormatPrice(entry.Total);
    }
}

void BasketForm::TakeText(int row, int column, const QString &text)
{
    double quantity = 0;
    if (column == Note)
        m_basket.SetNote(row, text);
    else if (TryTypedNumber(text, quantity) && quantity > 0)
        m_basket.SetQuantity(row, quantity);
    else
        throw CVException(TranslateText(u"!!Das ist keine Menge:"_s) + u' ' + text);
    ShowEntries();
}

void BasketForm::SaveHeader()
{
    if (m_basket.GetContents().GetCount() > 0)
        m_basket.SetHeader({.type = m_type->currentData().toInt(), .subject = m_subject->text()});
}

void BasketForm::Print()
{
    m_grid->EndEditing();
    SaveHeader();
    PrintOrderList(*this, Basket::OrderKey);
}

void BasketForm::Quote(OrderSide side)
{
    m_grid->EndEditing();
    if (!EnsureOrderTables(GetConfig(), GetDbs()))
        return;
    TOrder order = NewQuotation(GetDbs());
    // A comment can be shorter than a subject. The whole text stands where there is no limit.
    const QString subject = m_subject->text();
    const int maxLength = GetFieldLength(GetConfig(), u"ORDERTAB"_s, u"O_COMMENT"_s);
    order.GetRecord().SetValue(u"O_COMMENT"_s, subject.left(maxLength));
    if (subject.size() > maxLength)
        order.Details.SetValue(u"AdditionalComments"_s, subject);
    QuotationForm form(this, std::move(order), side, m_basket);
    form.TakeBasket();
    form.ShowModal();
    if (form.IsSaved())
        accept(); // the basket is empty now
}
