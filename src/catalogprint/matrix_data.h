#pragma once

#include "catalog/product_family.h"

// The parts list of a family of products as a table: a row for each part, a column for each product.
class TPrintMatrixData
{
public:
    // Only what fits the chosen machine, if asked for.
    void LoadProductFamily(TVakDbs &database, const VersionedKey &assembly, bool useDisplayFilter);

    int GetProductCount() const { return int(m_products.size()); }
    const TVakRecord *GetProduct(int index) const; // its header; null outside the table
    // Rows of KATALOG; where a part stands in several places, that of the first.
    const TVakRecords &GetParts() const { return m_parts; }
    double GetQuantity(int part, int product) const; // -1 outside the table

private:
    TVakRecords m_parts;
    std::vector<int> m_partRows; // in the matrix
    std::vector<TVakRecord> m_products;
    std::vector<int> m_productColumns;
    TPartProductMatrix m_matrix;
};

QString FormatMatrixQuantity(double quantity); // empty for 0
