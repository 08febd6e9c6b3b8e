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

    // The window opens with the cursor in the quantity of a new part. Of one that was there it says how many it was.
    void ShowAdded(const Basket::Added &added);

    void reject() override
    {
        SaveHeader();
        TVakForm::reject();
    }

private:
    enum Column { PartNumber, Description, Quantity, Note, Price, Total };

    QString GetCellText(int row, int column) const;
    void TakeText(int row, int column, const QString &text);
    QString FormatPrice(const QString &price, bool isForOne = false) const;
    void ShowEntries();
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
