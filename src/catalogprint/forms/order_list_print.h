#pragma once

#include <QString>

class TVakBestellListeBase;
class TVakForm;

// Prints an order of the basket or, where the catalogue has quotations, one of these, as the catalogue lays it out, and
// shows the pages. asOrder: what was ordered, not what was quoted. number: by which people know it; empty for the key.
// Raises CVException when there is no such order.
void PrintOrderList(TVakForm &owner, const QString &orderKey, bool asOrder = true, const QString &number = {});

// Lets the user choose a field of orders, "GROUP.FIELD"; empty when none was chosen.
QString ChooseOrderField(TVakBestellListeBase &adapter, const QString &current, int fieldKind);
