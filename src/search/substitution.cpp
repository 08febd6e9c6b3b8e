#include "search/substitution.h"

#include "db/model/string_sets.h"

namespace
{
const QString chainTable = u"S_CHAIN"_s;

// The first link of a chain, and where it holds.
struct TSubstSearchChain {
    QString vari, ver, lfdNr; // an assembly, or one position of it
    QString matNr, mVer;
    QString source, sourceVer; // empty when it begins with a part
    QString dest, destVer;
    int backFlag = 0;

    explicit TSubstSearchChain(const TVakRecord &row)
        : vari(row.ValueOrEmpty(u"SC_VARI"_s)), ver(row.ValueOrEmpty(u"SC_VER"_s)),
          lfdNr(row.ValueOrEmpty(u"SC_LFDNR"_s)), matNr(row.ValueOrEmpty(u"SC_MATNR"_s)),
          mVer(row.ValueOrEmpty(u"SC_MVER"_s)), source(row.ValueOrEmpty(u"SC_ST_SOURCE"_s)),
          sourceVer(row.ValueOrEmpty(u"SC_ST_SOURCE_VER"_s)), dest(row.ValueOrEmpty(u"SC_ST_DEST"_s)),
          destVer(row.ValueOrEmpty(u"SC_ST_DEST_VER"_s)), backFlag(row.ValueOrEmpty(u"SC_BACKFLAG"_s).toInt())
    {
    }
    bool operator==(const TSubstSearchChain &) const = default;

    bool IsSelfLink() const { return source == dest && sourceVer == destVer; }
};

// The first links of all chains that lead to the set, each once.
std::vector<TSubstSearchChain> CollectSetChains(TVakDbs &database, const QString &setNr, const QString &setVer)
{
    std::vector<TSubstSearchChain> chains;
    TCVStringsBTree sets; // those behind the current one were not visited yet
    sets.AddStrings({setNr, setVer});
    for (int i = 0; i < sets.GetCount(); ++i) {
        const QStringList set = sets.GetItem(i);
        TVakRecords rows;
        database.GetRecords(rows, chainTable, {u"SC_ST_DEST"_s, u"SC_ST_DEST_VER"_s}, set);
        for (const TVakRecord &row : rows) {
            const TSubstSearchChain chain(row);
            const bool isStart = (chain.source.isEmpty() && chain.sourceVer.isEmpty()) || chain.IsSelfLink();
            if (!isStart)
                sets.AddStrings({chain.source, chain.sourceVer});
            else if (std::find(chains.begin(), chains.end(), chain) == chains.end())
                chains.push_back(chain);
        }
    }
    return chains;
}

// The rows of the catalogue that the chain is about. One that only links sets is about none.
void ReadChainTargets(TVakDbs &database, TVakRecords &records, const TSubstSearchChain &chain)
{
    if (!chain.matNr.isEmpty() && !chain.vari.isEmpty())
        database.ReadKatalogRowsOfMaterial({chain.vari, chain.ver}, records, {chain.matNr, chain.mVer});
    else if (!chain.lfdNr.isEmpty() && !chain.vari.isEmpty())
        database.GetRecords(records, RowTable, {u"K_VARI"_s, u"K_VER"_s, u"K_LFDNR"_s},
                            {chain.vari, chain.ver, chain.lfdNr});
    else if (!chain.matNr.isEmpty())
        database.ReadVerwendungen({chain.matNr, chain.mVer}, records);
}

// Adds each row that a chain to the set is about once.
void FindChainUsages(TVakDbs &database, TVakRecords &records, const QString &setNr, const QString &setVer,
                     bool skipSelf)
{
    QSet<QStringList> known;
    for (const TSubstSearchChain &chain : CollectSetChains(database, setNr, setVer)) {
        if (skipSelf && chain.IsSelfLink() && chain.source == setNr && chain.sourceVer == setVer)
            continue;
        TVakRecords targets;
        ReadChainTargets(database, targets, chain);
        for (const TVakRecord &target : targets) {
            const QStringList key = target.GetValueList({u"K_VARI"_s, u"K_VER"_s, u"K_LFDNR"_s});
            if (!known.contains(key)) {
                known.insert(key);
                records.Add(target);
            }
        }
    }
}

void ReadChains(TVakDbsBase &database, TVakRecords &records, QStringList fields, QStringList values,
                const QStringList &emptyFields)
{
    fields += emptyFields;
    if (database.GetConfig().GetDataBaseVersion() >= 5.7)
        fields << u"SC_LFDNR"_s;
    values.resize(fields.size());
    database.GetRecords(records, chainTable, fields, values);
    records.SortByFieldKinds({u"SC_ST_DEST_SORT"_s}, {feAutomatic});
}
} // namespace

void FindSubstituteUsages(TVakDbs &database, TVakRecords &records, const QString &matNr, const QString &mVer,
                          bool skipSelf)
{
    records.Clear();
    TVakRecords sets;
    database.GetRecords(sets, u"S_ITEMS"_s, {u"SI_MATNR"_s, u"SI_MVER"_s}, {matNr, mVer});
    for (const TVakRecord &set : sets)
        FindChainUsages(database, records, set.ValueOrEmpty(u"SI_ST_NR"_s), set.ValueOrEmpty(u"SI_ST_VER"_s), skipSelf);
    records.SortByFields({u"K_VARI"_s, u"K_VER"_s});
}

int ReadPartChains(TVakDbsBase &database, TVakRecords &records, const QString &matNr, const QString &mVer)
{
    records.Clear();
    if (matNr.isEmpty() && mVer.isEmpty())
        return 0;
    ReadChains(database, records, {u"SC_MATNR"_s, u"SC_MVER"_s}, {matNr, mVer}, {u"SC_VARI"_s, u"SC_VER"_s});
    return records.Count();
}

bool ReadSetChains(TVakDbsBase &database, TVakRecords &records, const QString &setNr, const QString &setVer,
                   bool backFlag)
{
    ReadChains(database, records, {u"SC_ST_SOURCE"_s, u"SC_ST_SOURCE_VER"_s, u"SC_BACKFLAG"_s},
               {setNr, setVer, backFlag ? u"1"_s : u"0"_s}, {u"SC_VARI"_s, u"SC_VER"_s, u"SC_MATNR"_s, u"SC_MVER"_s});
    return records.Count() > 0;
}
