#pragma once

class QObject;

// Shows the author the wizard that imports prices, see price_import.h; true when it did.
bool ShowPriceImport(QObject *owner);
