/*
 * Keeps the fixed choices of an order in static arrays inside the functions and hands them out as
 * spans, so that a span stays valid after the call and nothing is built anew for the next one.
 */
#include "db/delivery_terms.h"

std::span<const TDefRefList> GetDeliveryTerms()
{
    static const TDefRefList terms[] = {
        {u"EXW"_s, u"!!Ex Works (EXW)"_s},
        {u"FCA"_s, u"!!Free Carrier (FCA)"_s},
        {u"FAS"_s, u"!!Free Alongside Ship (FAS)"_s},
        {u"FOB"_s, u"!!Free On Board (FOB)"_s},
        {u"CFR"_s, u"!!Cost and Freight (CFR)"_s},
        {u"CIF"_s, u"!!Cost, Insurance and Freight (CIF)"_s},
        {u"CPT"_s, u"!!Carriage paid to (CPT)"_s},
        {u"CIP"_s, u"!!Carriage and Insuracne paid to (CIP)"_s}, // spelt as the translations know it
        {u"DAF"_s, u"!!Delivered at Frontier (DAF)"_s},
        {u"DES"_s, u"!!Delivered ex Ship (DES)"_s},
        {u"DEQ"_s, u"!!Delivered ex Quay (DEQ)"_s},
        {u"DDU"_s, u"!!Delivered duty unpaid (DDU)"_s},
        {u"DDP"_s, u"!!Delivered Duty Paid (DDP)"_s},
    };
    return terms;
}

std::span<const TDefRefList> GetTransportTypes()
{
    // These entries have no code, so a search by Code cannot tell them apart.
    static const TDefRefList types[] = {
        {{}, u"!!Luftfracht"_s}, {{}, u"!!Bahntransport"_s}, {{}, u"!!Container-Packing"_s}};
    return types;
}

std::span<const TDefLookupField> GetOrderLookupFields()
{
    static const TDefLookupField fields[] = {{u"DeliveryTerm"_s, u"!!Lieferbedingungen:"_s, 1},
                                             {u"TransportType"_s, u"!!Versandart:"_s, 0}};
    return fields;
}

// The comparison is exact: "FOB" gives "!!Free On Board (FOB)", still with its mark and
// untranslated, while "fob" matches nothing and comes back as it is.
QString GetDeliveryTermDescription(const QString &code)
{
    for (const TDefRefList &term : GetDeliveryTerms()) {
        if (term.Code == code)
            return term.Description;
    }
    return code;
}
