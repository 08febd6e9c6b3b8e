/*
 * Loads the merged parts list of a product family and keeps the products and parts that are to be
 * shown. The kept rows and columns remember their places in the full matrix, so that GetQuantity
 * can translate table positions into matrix positions.
 */
#include "catalogprint/matrix_data.h"

#include "base/number_date_text.h"
#include "db/record_filter.h"

void TPrintMatrixData::LoadProductFamily(TVakDbs &database, const VersionedKey &assembly, bool useDisplayFilter)
{
    *this = {};
    const auto isShown = [&](const TVakRecord &row) {
        return !useDisplayFilter || PassesDisplayFilter(database, u"KATALOG"_s, row);
    };
    TProductFamily family;
    family.Load(database, assembly);
    TProductFamilyPartList &parts = family.GetMergedParts();
    m_matrix = parts.GetMatrix();
    for (size_t i = 0; i < parts.GetMembers().size(); ++i) {
        const TVakRecord &product = parts.GetMembers()[i].GetHeader().GetRecord();
        if (!isShown(product))
            continue;
        m_products.push_back(product);
        // With the second of three products left out, the columns are 0 and 2, and table column 1
        // reads matrix column 2.
        m_productColumns.push_back(int(i));
    }
    for (int i = 0; i < parts.Count(); ++i) {
        const TPartWithOriginalKeys &part = parts.GetPart(i);
        TVakRecord row = part.GetRecord();
        if (!part.originalKeys.isEmpty()) {
            // A merged part gets the key and running number of its first original place before the
            // filter sees it.
            row.SetKey(u"K_VARI"_s, u"K_VER"_s, part.originalKeys.first().module);
            row.SetValue(u"K_LFDNR"_s, part.originalKeys.first().runningNumber);
        }
        // Only shown products count, so a part used solely by hidden ones is dropped.
        const auto has = [&](int column) { return m_matrix.GetAmount(i, column) != 0; };
        if (!isShown(row) || std::ranges::none_of(m_productColumns, has))
            continue;
        m_parts.Add(row);
        m_partRows.push_back(i);
    }
}

const TVakRecord *TPrintMatrixData::GetProduct(int index) const
{
    return index >= 0 && index < GetProductCount() ? &m_products[size_t(index)] : nullptr;
}

double TPrintMatrixData::GetQuantity(int part, int product) const
{
    // Tells a place outside the table, -1, from a part that is not used, 0.
    if (part < 0 || part >= m_parts.Count() || !GetProduct(product))
        return -1;
    return m_matrix.GetAmount(m_partRows[size_t(part)], m_productColumns[size_t(product)]);
}

QString FormatMatrixQuantity(double quantity)
{
    return quantity == 0 ? QString() : FormatFloatText('g', 0, 15, quantity);
}
