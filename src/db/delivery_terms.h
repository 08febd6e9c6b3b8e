#pragma once

#include "base/wide_text.h"

// Fixed lists that orders choose from. Descriptions are marked.

struct TDefRefList {
    QString Code;
    QString Description;
};

// Incoterms 2000
std::span<const TDefRefList> GetDeliveryTerms();
std::span<const TDefRefList> GetTransportTypes();

struct TDefLookupField {
    QString Name;
    QString Caption;
    int Number;
};
std::span<const TDefLookupField> GetOrderLookupFields();

// The code itself when it is unknown.
QString GetDeliveryTermDescription(const QString &code);
