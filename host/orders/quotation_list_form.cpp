/*
 * Fills a grid with the records of ORDERTAB and lets the user open, order, delete or export them.
 * ShowQuotations reads the orders into m_orders and the billing names into m_customers; the
 * columns look into both by row number, so a row of the grid is an index into m_orders. Open and
 * Delete read the selected order anew by its O_ID, because the list may be older than the
 * database, and refresh the list after their work. Export passes on the ids of the whole list.
 */
#include "host/orders/quotation_list_form.h"

#include "host/orders/quotation_form.h"

#include "base/system_environment.h"
#include "base/translation.h"
#include "catalogprint/orders/simple_basket.h"
#include "ui/data_grid.h"
#include "ui/dialog_frame.h"
#include "ui/grid_commands.h"
#include "ui/message_dialogs.h"

QuotationListForm::QuotationListForm(QObject *owner) : TVakForm(owner), m_basket(GetDbs()), m_grid(new DataGrid)
{
    setObjectName(u"QuotationListForm"_s);
    setWindowTitle(u"!!Angebote und Bestellungen"_s);
    m_grid->setObjectName(u"Quotations"_s);
    // Looks into m_orders at each call and keeps no record, so the columns show the new orders
    // once ShowQuotations has replaced them.
    const auto value = [this](int row, const QString &field) { return m_orders.GetRecord(row).Value(field); };
    const auto customer = [=, this](int row) { return m_customers.value(value(row, u"O_BILLID"_s)); };
    m_grid->SetColumns({{{u"!!Nummer"_s, 10}, [=](int row) { return value(row, u"O_DISPID"_s); }},
                        {{u"!!Kunde"_s, 36}, customer},
                        {{u"!!Kommentar"_s, 36}, [=](int row) { return value(row, u"O_COMMENT"_s); }},
                        {{u"!!Angeboten"_s, 14}, [=](int row) { return OrderDateText(value(row, u"O_QFTIME"_s)); }},
                        {{u"!!Bestellt"_s, 14}, [=](int row) { return OrderDateText(value(row, u"O_OFTIME"_s)); }}},
                       {});
    // Customer and comment share what the others leave, so that all of them can be seen.
    m_grid->horizontalHeader()->setStretchLastSection(false);
    for (const int column : {1, 2})
        m_grid->horizontalHeader()->setSectionResizeMode(column, QHeaderView::Stretch);
    m_grid->SetMultiSelect(false);
    m_grid->OnActivate = [this](int) { Open(false); };

    auto *commands = new GridCommands(*m_grid);
    m_grid->SetRowCommands({commands->Add(u"Open"_s, u"!!Öffnen..."_s, [this] { Open(false); }),
                            commands->Add(u"Order"_s, u"!!Bestellung..."_s, [this] { Open(true); }),
                            commands->Add(
                                u"Delete"_s, u"!!Löschen"_s, [this] { Delete(); }, Qt::Key_Delete)});
    // Kept in a member because ShowQuotations switches it off while the list is empty.
    m_export = commands->Add(u"Export"_s, u"!!Liste exportieren..."_s, [this] { Export(); });
    QVBoxLayout *layout = LayOutDialog(this, nullptr, new TCVButtonPanel(dsCustom, {btSchliessen}));
    layout->addWidget(m_grid, 1);
    layout->addWidget(commands);
    ResizeToText(145, 26);
    PrepareLayout();
    // Has to come after the columns and m_export are set, since it uses both.
    ShowQuotations();
}

void QuotationListForm::ShowQuotations()
{
    m_customers.clear();
    const Companies companies(GetDbs());
    for (const CompanyAddress &address : companies.GetAddresses())
        m_customers.insert(address.id, GetAddressName(address.texts));
    // The row number is good only for the old m_orders, so the id is taken from it before the new
    // records come in.
    const int row = m_grid->GetSelectedRow();
    const QString selected = row < 0 ? QString() : m_orders.GetRecord(row).Value(u"O_ID"_s);
    TVakRecords orders; // the list can be painted while the database is busy
    GetDbs().GetRecords(orders, u"ORDERTAB"_s, {}, {});
    for (const TVakRecord &record : std::as_const(orders)) {
        // Only a billing address that the address book lacks costs the loading of an order. The
        // name is then stored under its id, so three orders with the same missing address load
        // just one of them.
        const QString address = record.Value(u"O_BILLID"_s);
        if (address.isEmpty() || m_customers.contains(address))
            continue;
        TOrder order; // it has him as he was saved with it
        order.LoadFromRecord(GetDbs(), record, true);
        order.LoadAddresses(GetDbs());
        m_customers.insert(address, GetAddressName(order.Addresses[akBill]));
    }
    constexpr bool descending = true;
    // Descending by number; orders with the same number follow by their order time, the latest
    // first.
    orders.SortByFieldKinds({u"O_DISPID"_s, u"O_OFTIME"_s}, {feAutomatic, feNormal}, descending);
    m_orders = std::move(orders);
    // Follows the move at once, so that the grid's count and the records agree. The order selected
    // before is looked up by its id, as its row may have changed.
    m_grid->ShowRows(m_orders.Count(), m_orders.IndexOfValues({u"O_ID"_s}, {selected}));
    m_export->setEnabled(m_orders.Count() > 0);
}

void QuotationListForm::Open(bool toOrder)
{
    // Throws when the order can no longer be loaded, before any form is shown.
    TOrder order;
    if (!order.LoadById(GetDbs(), m_orders.GetRecord(m_grid->GetSelectedRow()).Value(u"O_ID"_s)))
        throw CVException(TranslateText(u"!!Der Datensatz wurde inzwischen gelöscht"_s));
    // An order that is ordered already is opened as it is. Otherwise GetOrderOf supplies the one
    // to go on with, and its user may be another than the one logged in.
    if (toOrder && !order.IsOrdered()) {
        order = GetOrderOf(GetDbs(), order);
        if (const QString user = order.GetCUser(); user != GetLoginUserName(false)) // his order goes on here
            ShowInfoMessage(TranslateText(u"!!Dieses Angebot hat inzwischen %1 bestellt."_s).arg(user));
    }
    // Without toOrder, an order that never was a quotation still opens on the order side, while
    // one that is both quoted and ordered opens as the quotation. This is settled before the order
    // is moved into the form.
    const OrderSide side = toOrder || (order.IsOrdered() && !order.IsQuoted()) ? osOrder : osQuote;
    order.Basket.TranslateNames(GetDbs());
    QuotationForm(this, std::move(order), side, m_basket).ShowModal();
    ShowQuotations();
}

void QuotationListForm::Delete()
{
    TOrder order;
    // An order that is gone already needs no question and no deletion; the list is just read
    // again.
    const bool isThere = order.LoadById(GetDbs(), m_orders.GetRecord(m_grid->GetSelectedRow()).Value(u"O_ID"_s));
    const QString question = !order.IsOrdered() ? u"!!Soll das Angebot %1 gelöscht werden?"_s
                             : order.IsQuoted() ? u"!!Soll das Angebot %1 mit seiner Bestellung gelöscht werden?"_s
                                                : u"!!Soll die Bestellung %1 gelöscht werden?"_s;
    if (isThere && !ConfirmLoss(TranslateText(question).arg(order.GetDispId())))
        return;
    // Stands below the question, so that a refusal leaves the list as it is, and refreshes it even
    // when DeleteQuotation throws.
    const auto show = qScopeGuard([this] { ShowQuotations(); });
    if (isThere)
        DeleteQuotation(GetDbs(), order);
}

void QuotationListForm::Export()
{
    QString fileName;
    const QString title = TranslateText(u"!!Angebote exportieren"_s);
    if (!ExecuteSaveFileDialog(u"csv"_s, TranslateText(u"!!Tabellen (*.csv)"_s) + u"|*.csv"_s, {}, title, fileName))
        return;
    // Takes every order in the sequence of the list, whatever is selected.
    QStringList ids;
    for (const TVakRecord &order : m_orders)
        ids << order.Value(u"O_ID"_s);
    ExportQuotations(GetDbs(), ids, fileName, *UserInteraction::Current().StartProgress(title, true, true));
}
