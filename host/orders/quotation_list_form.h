#pragma once

#include "host/orders/basket.h"
#include "host/orders/quotation.h"

#include "ui/vak_form.h"

class DataGrid;

// The quotations that the catalogue keeps, the last ones first. From here they are opened, changed and ordered.
class QuotationListForm : public TVakForm
{
public:
    explicit QuotationListForm(QObject *owner);

private:
    void ShowQuotations();
    void Open(bool toOrder); // what is selected, or the order that came of it
    void Delete();
    void Export();

    Basket m_basket;
    TVakRecords m_orders;
    QHash<QString, QString> m_customers; // by their addresses
    DataGrid *const m_grid;
    QAction *m_export;
};
