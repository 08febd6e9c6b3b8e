#pragma once

#include "host/orders/basket.h"
#include "host/orders/quotation.h"

#include "ui/vak_form.h"

class DataGrid;
class FieldEdit;
class QLabel;
class QLineEdit;

// A quotation, or the order that came of it: the customer, the items with their prices, what is charged beside them and
// the terms.
class QuotationForm : public TVakForm
{
public:
    // The basket lives longer.
    QuotationForm(QObject *owner, TOrder order, OrderSide side, Basket &basket);

    // Adds what is in the basket. What of it is saved leaves the basket. The subject fills an empty comment.
    void TakeBasket(const QString &subject);

protected:
    void showEvent(QShowEvent *event) override;

private:
    QWidget *MakeHeader();
    QWidget *MakeItemPage();
    QWidget *MakeChargePage();
    QWidget *MakeTermPage();
    void ShowOrder();
    void ShowTotals();
    void ChooseAddress(AdressKind kind);
    void ShowAddresses();
    void TakePrice(TBasketItem &item, const QString &text);
    TBasketItem &ItemOfRow(int row) { return m_order.Basket.GetItem(m_order.Basket.IndexOfNth(m_side, row)); }
    // Empty when the item has none.
    QString GetPriceText(int row, double (TBasketItemCalcData::*price)() const, QString (*format)(double));
    void RemoveItem();
    void TakeFields();
    void ShowFields();
    bool Save(bool toPrint = false); // false when the user wants to go on
    void Print();

    TOrder m_order;
    const OrderSide m_side;
    Basket &m_basket;
    QList<int> m_taken;      // entries of the basket; the last items are made of them
    OrderState m_savedState; // empty until this side is in the database
    OrderState m_openedState;
    std::map<AdressKind, QLabel *> m_addresses;
    QPushButton *m_chooseDelivery = nullptr;
    QCheckBox *m_direct = nullptr;
    QLineEdit *const m_comment;
    DataGrid *const m_items;
    DataGrid *const m_charges;
    std::map<QString, FieldEdit *> m_terms; // by their names in the order's details
    QLabel *const m_totals;
    QAction *m_takeBasket = nullptr;
};
