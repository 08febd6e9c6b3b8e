#pragma once

#include "host/orders/companies.h"

class RunReport;
class TSimpleSB;

// What a dealer does with quotations and with the orders that come of them.

TOrder NewQuotation(TVakDbs &database);
// With the prices of the catalogue and the tax in the order's own currency and country, which may not be those that the
// user sees.
void AddBasket(TOrder &order, OrderSide side, const TSimpleSB &basket, TVakDbs &database);
// Whether somebody has entered the tax rate of the order's country, if only 0.
bool IsTaxRateKnown(const TOrder &order, TVakConfig &config);
// The order that came of a quotation. They share their number, but are stored apart, so that neither changes with the
// other. A new one has the parts at the prices of the catalogue, the customer and the comment, not what was agreed.
TOrder GetOrderOf(TVakDbs &database, const TOrder &quotation);

// Number and text of those that the total leaves out.
QStringList GetPartsWithoutPrice(const TOrder &order, OrderSide side);

QString NumberText(double number); // as people type it
// All that is saved of it by names, to see what somebody has changed. An item counts as a whole, as its sum depends on
// all of it.
using OrderState = QMap<QString, QString>;
OrderState GetOrderState(const TOrder &order);
// Whether saving brings in another address than it names: until it is ordered, it names its maker, his supplier and his
// customer as they are now. Where none was entered yet, everybody brings his own.
bool TakesOwnAddress(const TOrder &order, TVakDbs &database, AdressKind kind, bool alsoOrdered = false);
// What its maker has corrected in these addresses since it was ordered, a line for each field.
QStringList ListChangedAddresses(const TOrder &order, TVakDbs &database);
// Gives a new one its number, and each the user's own addresses that it takes; what was ordered takes corrected ones
// only when asked to. What others have changed since it was loaded stays; raises EOthersChanges where both have changed
// the same, until the answer knows it.
void SaveQuotation(TVakDbs &database, TOrder &order, OrderSide side, const EOthersChanges::Answer &answer = {},
                   bool withChangedAddresses = false);
// Raises CVException when somebody else has changed it since.
void DeleteQuotation(TVakDbs &database, const TOrder &seen);

// A line for each of them, as other programs take it over. The last value is the time when it was ordered.
void ExportQuotations(TVakDbs &database, const QStringList &ids, const QString &fileName, RunReport &report);
