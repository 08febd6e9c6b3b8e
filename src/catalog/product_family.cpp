#include "catalog/product_family.h"

#include "base/number_date_text.h"
#include "db/model/multi_language_text.h"

namespace
{
// What entries that are the same part have in common. Texts count by what they say.
QStringList GetPartKey(TVakDbsBase &database, const TStueckListenEntry &entry)
{
    static const QSet<QString> ignored = {u"K_VARI"_s, u"K_VER"_s, u"K_LFDNR"_s, u"K_MENGE"_s, u"T_STAMP"_s};
    const auto description = database.GetConfig().GetDataBaseDescription();
    const TVakDataBaseTable *table = description->FindTable(RowTable);
    const TVakRecord &row = entry.GetRecord();
    QStringList key;
    for (int i = 0; i < row.FieldCount(); ++i) {
        const QString &name = row.Names().at(i);
        const TVakDataBaseField *field = table->FindField(name);
        if (!field || ignored.contains(name))
            continue;
        const TVakMultiSprache *texts = row.Values().at(i).isEmpty() ? nullptr : entry.GetMultiSprache(RowTable, name);
        key += texts ? texts->GetTexts() : QStringList(row.Values().at(i));
    }
    return key;
}
} // namespace

double TPartProductMatrix::GetAmount(int part, int product) const
{
    const bool isInside = part >= 0 && part < RowCount() && product >= 0 && product < m_productCount;
    return isInside ? m_rows[size_t(part)].at(product) : -1;
}

void TPartProductMatrix::Clear(int productCount)
{
    m_rows.clear();
    m_productCount = productCount;
}

bool TPartProductMatrix::ExchangeRows(int i, int j)
{
    if (i == j || std::min(i, j) < 0 || std::max(i, j) >= RowCount())
        return false;
    std::swap(m_rows[size_t(i)], m_rows[size_t(j)]);
    return true;
}

void TPartProductMatrix::Reorder(const std::vector<int> &order)
{
    std::vector<TFloatList> rows;
    for (const int row : order)
        rows.push_back(std::move(m_rows[size_t(row)]));
    m_rows = std::move(rows);
}

void TProductFamilyPartList::Build(TVakDbs &database, std::vector<TKatalogKnoten> members, RunReport &report)
{
    Clear();
    m_members = std::move(members);
    m_matrix.Clear(int(m_members.size()));
    report.Step({}, qint64(m_members.size()));
    for (int member = 0; member < int(m_members.size()) && !report.Cancelled(); ++member) {
        TKatalogKnoten &product = m_members[size_t(member)];
        report.Position(member, [&] { return product.GetKey().number; });
        for (int i = 0; i < product.GetPartsList().Count(); ++i)
            AddEntry(database, member, product.GetPartsList().GetEntry(i));
    }
    SortParts();
}

void TProductFamilyPartList::AddEntry(TVakDbs &database, int member, const TStueckListenEntry &entry)
{
    const QStringList key = GetPartKey(database, entry);
    const int place = m_places.value(key, Count());
    if (place == Count()) {
        m_places.insert(key, place);
        m_matrix.AddRow();
        TPartWithOriginalKeys &part = m_parts.emplace_back();
        static_cast<TStueckListenEntry &>(part) = entry;
        part.SetAssembly({});
    }
    const double quantity = entry.GetQuantity();
    m_matrix.SetAmount(place, member, quantity < 0 ? 1 : quantity); // what is no number is there once
    m_parts[size_t(place)].originalKeys.append({entry.GetAssembly(), entry.GetKLfdNr()});
}

// By their running numbers, which then begin at 1.
void TProductFamilyPartList::SortParts()
{
    const SortColumn byNumber = {.type = feAutomatic};
    const std::vector<int> order =
        SortedOrder(Count(), {&byNumber, 1}, [this](int part, int) { return m_parts[size_t(part)].GetKLfdNr(); });
    std::vector<TPartWithOriginalKeys> parts;
    for (const int part : order) {
        parts.push_back(std::move(m_parts[size_t(part)]));
        parts.back().SetKLfdNr(IntToStr5(int(parts.size())));
    }
    m_parts = std::move(parts);
    m_matrix.Reorder(order);
    m_places.clear();
}

void TProductFamily::Clear()
{
    TKatalogKnoten::Clear();
    m_mergedParts.Clear();
}

bool TProductFamily::Load(TVakDbs &database, const VersionedKey &assembly, const QString &language)
{
    Clear();
    const bool found = TKatalogKnoten::Load(database, assembly, language);
    m_mergedParts.Build(database, GetChildNodes(true));
    return found;
}
