#pragma once

#include "catalog/catalogue_node.h"

// How many of each part every product of a family has: parts are the rows, products the columns.
class TPartProductMatrix
{
public:
    int RowCount() const { return int(m_rows.size()); }
    int ProductCount() const { return m_productCount; }
    double GetAmount(int part, int product) const; // -1 outside the matrix

    void Clear(int productCount);
    void AddRow() { m_rows.emplace_back(m_productCount, 0); }
    void SetAmount(int part, int product, double amount) { m_rows.at(part)[product] = amount; }
    // False, and nothing done, for a row that does not exist and for the same one.
    bool ExchangeRows(int i, int j);
    void Reorder(const std::vector<int> &order); // the row at place N was row order[N]

private:
    int m_productCount = 0;
    std::vector<TFloatList> m_rows;
};

// A part with the places in the products' parts lists that it stands for, the first of which gave it its values.
struct TPartWithOriginalKeys : TStueckListenEntry {
    QList<TModuleId> originalKeys;
};

// The parts lists of all products as one. Entries are the same part when nothing but their place, their quantity and
// the numbers of their texts differs.
class TProductFamilyPartList
{
public:
    // Cancelled runs leave what was read so far.
    void Build(TVakDbs &database, std::vector<TKatalogKnoten> members, RunReport &report = RunReport::None());
    void Clear() { *this = {}; }

    int Count() const { return int(m_parts.size()); }
    TPartWithOriginalKeys &GetPart(int index) { return m_parts.at(index); }
    std::vector<TKatalogKnoten> &GetMembers() { return m_members; } // the products
    const TPartProductMatrix &GetMatrix() const { return m_matrix; }

private:
    void AddEntry(TVakDbs &database, int member, const TStueckListenEntry &entry);
    void SortParts();

    std::vector<TKatalogKnoten> m_members;
    std::vector<TPartWithOriginalKeys> m_parts;
    QHash<QStringList, int> m_places; // of the parts, by what makes them the same
    TPartProductMatrix m_matrix;
};

// An assembly whose parts list opens the products of a family.
class TProductFamily : public TKatalogKnoten
{
public:
    void Clear() override;
    // Reads the parts lists of all products.
    bool Load(TVakDbs &database, const VersionedKey &assembly, const QString &language = {}) override;

    TProductFamilyPartList &GetMergedParts() { return m_mergedParts; }

private:
    TProductFamilyPartList m_mergedParts;
};
