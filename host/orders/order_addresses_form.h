#pragma once

#include "ui/vak_form.h"

// The user's addresses for orders, with those that are taken when nobody chooses: a page for each kind. OK stores them.
class OrderAddressesForm : public TVakForm
{
public:
    explicit OrderAddressesForm(QObject *owner);
};
