/*
 * Puts one embedded address list on a page for each kind of address and stores them all together
 * on OK. Changes stay in the lists until then, and closing asks first when one of them has any.
 */
#include "host/orders/order_addresses_form.h"

#include "host/orders/basket.h"
#include "host/orders/companies.h"

#include "catalogprint/forms/order_addresses.h"
#include "config/program_settings.h"
#include "ui/dialog_frame.h"

OrderAddressesForm::OrderAddressesForm(QObject *owner) : TVakForm(owner)
{
    setObjectName(u"OrderAddressesForm"_s);
    setWindowTitle(u"!!Adressen für Bestellungen"_s);
    auto *pages = new QTabWidget;
    pages->setObjectName(u"Kinds"_s);
    std::vector<TFormBestAdrGrid *> lists;
    // A quotation names its customer, and its order goes to him or to the dealer.
    const int kinds = GetConfig().Read(Settings::quotationSystem) ? akBill : AdressKindCount;
    // The kinds before akBill come first in the enumeration, so the lower limit leaves out just
    // the pages of the customer.
    for (int kind = 0; kind < kinds; ++kind) {
        auto *list = new TFormBestAdrGrid(this);
        list->SetAddressKind(AdressKind(kind));
        list->SetMode(TFormBestAdrGrid::mdEmbeddedEdit);
        // Lengths come from the order's header, where the texts end up. The customer number has
        // its column after those of the other fields, hence AdressColumnCount instead of its own
        // number.
        list->OnMaxLength = [this, kind](AdressField field) {
            const int number = field == afKndID ? AdressColumnCount : int(field);
            return GetFieldLength(GetConfig(), u"BEST_H"_s, Basket::GetAddressColumn(AdressKind(kind), number));
        };
        list->LoadSettings();
        auto *page = new QWidget;
        new QVBoxLayout(page);
        list->EmbedInto(page);
        pages->addTab(page, GetAdressKindCaption(AdressKind(kind), false));
        lists.push_back(list);
    }
    auto *buttons = new TCVButtonPanel(dsDialog, {btOK, btAbbrechen});
    // Closes only after the last list is stored; an exception from one of them skips accept.
    buttons->OnClickOk = [this, lists] {
        for (TFormBestAdrGrid *list : lists)
            list->Save();
        accept();
    };
    AskBeforeLoss([lists] { return std::ranges::any_of(lists, &TFormBestAdrGrid::GetChanged); });
    LayOutDialog(this, nullptr, buttons)->addWidget(pages);
    ResizeToText(150, 22);
    PrepareLayout();
}
