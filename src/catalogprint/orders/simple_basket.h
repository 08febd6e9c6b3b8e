#pragma once

#include "catalog/parts_list_type.h"
#include "db/catalogue_db.h"
#include "db/model/navigation_path.h"

// A part in the basket.
struct TSimpleEntry {
    TListKind ListKind = lkMechanik;
    QStringList Fields; // by the columns of the basket

    bool ManPart = false; // entered by hand
    VersionedKey assembly;
    QString KLfdnr;
    VersionedKey material; // as far as the program that ordered it has noted that
    VersionedKey schema;
    QString ItemType;
    QString ItemId;
    VersionedKey part; // of the schema
    QString Quantity;
    QString Price;
    QString Wkz;
    QString AddData;
    QString Total; // price by quantity; empty when one of them is no number
    bool UpdatedFromPlugin = false;
    TNavigationPath Path;
    int Origin = 0; // see ApiObjectKindName
};

// The basket as it is printed: the rows of BESTELL with their values in SBDETAIL. It only reads.
class TSimpleSB
{
public:
    // The columns that the basket shows. Without prices in the catalogue those of prices are hidden.
    void LoadColumns(TVakConfig &config);
    const TStuecklistenFelderTyp &GetColumns() const { return m_columns; }
    // Numbers and names of the origins of entries, which the settings can name a field for.
    void Load(TVakDbs &database, const QString &user, const QString &satzId);

    int GetCount() const { return int(m_entries.size()); }
    const TSimpleEntry &GetEntry(int index) const { return m_entries.at(size_t(index)); }
    // By "TABLE.FIELD", with a level behind it for values of higher assemblies.
    QString GetEntryValue(int index, const QString &key) const;
    TVakRecord FillRecord(int index) const;
    QString GetTotalSum() const; // empty when no entry has a total

private:
    TSimpleEntry ReadEntry(TVakDbs &database, const TVakRecord &row, const TVakRecords &details);
    void ReadValues(const TVakRecord &row, const TVakRecords &details, TSimpleEntry &entry) const;
    bool IsManualPart(const TSimpleEntry &entry) const;
    void CompletePrice(TVakDbs &database, TSimpleEntry &entry) const;
    QString ReadListedPrice(TVakDbs &database, const VersionedKey &material) const;
    QString LookupPrice(TVakDbs &database, const TSimpleEntry &entry) const;
    bool HasPriceColumn(bool TStuecklistenFeldTyp::*option, bool value) const;
    QString ColumnKey(size_t column, const TSimpleEntry &entry) const;

    TVakConfig *m_config = nullptr;
    TStuecklistenFelderTyp m_columns;
    bool m_pricesShown = false;
    QString m_originField; // "BESTELL.FIELD"; empty when it is not used
    std::vector<TSimpleEntry> m_entries;
};

// Whose orders this program shows: those of its user, or those that everybody shares.
QString GetOrderUser(TVakConfig &config);
// The order columns of that configuration key or, in older catalogues, of the key before.
TStuecklistenFelderTyp ReadOrderColumns(TVakConfig &config, const QString &key, const QString &oldKey);
// Whether "TABLE.FIELD" is how many are ordered.
bool IsQuantityField(const QString &name);
// The date of a stored day or time, as people write it; what is none stays as it is.
QString OrderDateText(const QString &stored);
