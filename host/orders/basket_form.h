#pragma once

#include "host/orders/basket.h"

#include "catalogprint/orders/order.h"

#include "ui/vak_form.h"

class DataGrid;
class QComboBox;
class QLabel;
class QLineEdit;

// The basket, with amounts and notes that can be changed. It prints the order or, where the catalogue has quotations,
// makes one of them.
class BasketForm : public TVakForm
{
public:
    BasketForm(QObject *owner, Basket &basket);

    // What is typed next is its quantity. Of a part that was there already the window says how many it was.
    void ShowAdded(const Basket::Added &added);

    void reject() override
    {
        if (GetHeader() != m_basket.GetHeader()) // whoever only looks changes nothing
            SaveHeader();
        TVakForm::reject();
    }

private:
    static constexpr int QuantityColumn = 2;

    void ShowColumns();
    QString FormatPrice(const QString &price, bool isForOne = false) const;
    void ShowEntries();
    Basket::Header GetHeader() const;
    void SaveHeader();
    void Print();
    void Quote(OrderSide side);

    Basket &m_basket;
    QComboBox *const m_type;
    QLineEdit *const m_subject;
    QLabel *const m_added;
    DataGrid *const m_grid;
    QLabel *const m_total;
    QList<QPushButton *> m_entryCommands;
};
