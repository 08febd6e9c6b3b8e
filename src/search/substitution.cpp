/*
 * Follows substitution chains in both directions. Backwards, FindSubstituteUsages starts from the
 * sets that contain a part, goes from destination to source until it meets the first links, and
 * turns these into rows of the catalogue. Forwards, DescribeReplacements reads the chains that
 * start at a part or at its position and puts the contents of their destination sets into words.
 * ReadPartChains and ReadSetChains hand out plain chain rows and share ReadChains for the query
 * and the order.
 */
#include "search/substitution.h"

#include "base/translation.h"

namespace
{
const QString chainTable = u"S_CHAIN"_s;

// The first link of a chain, and where it holds.
struct TSubstSearchChain {
    VersionedKey assembly;
    QString lfdNr; // of one position in it
    VersionedKey part;
    VersionedKey source; // empty when it begins with a part
    VersionedKey dest;
    // Takes part only in the comparison: links that differ in nothing else are kept apart.
    int backFlag = 0;

    explicit TSubstSearchChain(const TVakRecord &row)
        : assembly(row.GetKey(u"SC_VARI"_s, u"SC_VER"_s)), lfdNr(row.ValueOrEmpty(u"SC_LFDNR"_s)),
          part(row.GetKey(u"SC_MATNR"_s, u"SC_MVER"_s)), source(row.GetKey(u"SC_ST_SOURCE"_s, u"SC_ST_SOURCE_VER"_s)),
          dest(row.GetKey(u"SC_ST_DEST"_s, u"SC_ST_DEST_VER"_s)), backFlag(row.ValueOrEmpty(u"SC_BACKFLAG"_s).toInt())
    {
    }
    // Compares all fields, so that CollectSetChains drops a link only when it is the same in every
    // respect.
    bool operator==(const TSubstSearchChain &) const = default;

    bool IsSelfLink() const { return source == dest; }
};

// The first links of all chains that lead to the set, each once.
std::vector<TSubstSearchChain> CollectSetChains(TVakDbs &database, const VersionedKey &target)
{
    // Goes backwards, set by set. If part A leads to set 1 and set 1 to set 2, a search for set 2
    // first finds the link from 1 and queues set 1, then finds the link from A, which has no
    // source set and is kept.
    std::vector<TSubstSearchChain> chains;
    // Each set is queued once at most, so chains that run in a circle come to an end.
    QSet<VersionedKey> known = {target};
    for (QList<VersionedKey> sets = {target}; !sets.isEmpty();) {
        TVakRecords rows;
        database.GetRecords(rows, chainTable, {u"SC_ST_DEST"_s, u"SC_ST_DEST_VER"_s}, sets.takeFirst().Values());
        for (const TVakRecord &row : rows) {
            const TSubstSearchChain chain(row);
            // The self link has to be caught here: its source is the set being read, which is
            // already known, so the other branch would drop it silently.
            if (chain.source.IsEmpty() || chain.IsSelfLink()) {
                if (std::find(chains.begin(), chains.end(), chain) == chains.end())
                    chains.push_back(chain);
            } else if (!known.contains(chain.source)) {
                known.insert(chain.source);
                sets << chain.source;
            }
        }
    }
    return chains;
}

// The rows of the catalogue that the chain is about. One that only links sets is about none.
void ReadChainTargets(TVakDbs &database, TVakRecords &records, const TSubstSearchChain &chain)
{
    // The first case that fits wins: a part within one assembly, then a position of an assembly,
    // then a part wherever it is used. A chain with a part, an assembly and a position therefore
    // goes by the part.
    if (!chain.part.number.isEmpty() && !chain.assembly.number.isEmpty())
        database.ReadKatalogRowsOfMaterial(chain.assembly, records, chain.part);
    else if (!chain.lfdNr.isEmpty() && !chain.assembly.number.isEmpty())
        database.GetRecords(records, RowTable, {u"K_VARI"_s, u"K_VER"_s, u"K_LFDNR"_s},
                            chain.assembly.Values() << chain.lfdNr);
    else if (!chain.part.number.isEmpty())
        database.ReadVerwendungen(chain.part, records);
}

// Adds each row that a chain to the set is about once.
void FindChainUsages(TVakDbs &database, TVakRecords &records, const VersionedKey &set, bool skipSelf)
{
    // Several chains can be about the same row, for instance one for the part everywhere and one
    // for it in a single assembly. These three fields tell whether the row is already there.
    QSet<QStringList> known;
    for (const TSubstSearchChain &chain : CollectSetChains(database, set)) {
        // Leaves out only the self link of the set asked for. A self link of a set further back in
        // the chain still counts.
        if (skipSelf && chain.IsSelfLink() && chain.source == set)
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
    // The added fields have no values yet; resizing fills up with empty strings, so fields must be
    // complete by now. From 5.7 on, ReadPartChains ends up with five fields: two with the part's
    // values and three, SC_VARI, SC_VER and SC_LFDNR, with empty ones.
    values.resize(fields.size());
    database.GetRecords(records, chainTable, fields, values);
    records.SortByFieldKinds({u"SC_ST_DEST_SORT"_s}, {feAutomatic});
}
// The parts that come together; empty when it is only the replaced part itself.
Replacements DescribeSet(TVakDbs &database, const VersionedKey &set, const VersionedKey &replaced,
                         const QString &language)
{
    TVakRecords items;
    database.GetRecords(items, u"S_ITEMS"_s, {u"SI_ST_NR"_s, u"SI_ST_VER"_s}, set.Values());
    items.SortByFieldKinds({u"SI_LFDNR"_s}, {feAutomatic});
    QStringList numbers, texts;
    bool isOther = false;
    for (const TVakRecord &item : items) {
        const VersionedKey part = item.GetKey(u"SI_MATNR"_s, u"SI_MVER"_s);
        const QString quantity = item.ValueOrEmpty(u"SI_MENGE"_s);
        const bool isOne = quantity.isEmpty() || quantity == "1"_L1;
        // One different part is enough: a set that contains the replaced part beside a new one is
        // described in full. A set without items describes nothing.
        isOther |= part != replaced;
        // Two of A and one of B give "2 × A + B". The quantity is compared as text, so only an
        // empty one and exactly "1" are left unsaid.
        numbers << (isOne ? QString() : quantity + u" \u00d7 "_s) + part.number;
        texts << numbers.last() + u' ' + database.GetMaterialText(part, language, true);
    }
    return isOther ? Replacements{numbers.join(u" + "_s), texts.join(u" + "_s)} : Replacements();
}
} // namespace

void FindSubstituteUsages(TVakDbs &database, TVakRecords &records, const VersionedKey &part, bool skipSelf)
{
    // FindChainUsages only adds rows, so the list is emptied once before the first set and sorted
    // once after the last.
    records.Clear();
    TVakRecords sets;
    database.GetRecords(sets, u"S_ITEMS"_s, {u"SI_MATNR"_s, u"SI_MVER"_s}, part.Values());
    for (const TVakRecord &set : sets)
        FindChainUsages(database, records, set.GetKey(u"SI_ST_NR"_s, u"SI_ST_VER"_s), skipSelf);
    records.SortByFields({u"K_VARI"_s, u"K_VER"_s});
}

std::optional<QSet<VersionedKey>> ReadFewSubstitutes(TVakDbs &database)
{
    constexpr int few = 5000;
    // Counting first avoids loading a big table; 5000 rows are still read. Callers must tell the
    // missing result, which means unknown, from an empty set, which means that there are no
    // substitutes.
    if (database.GetTableRecordCount(u"S_ITEMS"_s) > few)
        return std::nullopt;
    TVakRecords items;
    database.GetAllRecords(items, u"S_ITEMS"_s);
    QSet<VersionedKey> parts;
    for (const TVakRecord &item : items)
        parts << item.GetKey(u"SI_MATNR"_s, u"SI_MVER"_s);
    return parts;
}

Replacements DescribeReplacements(TVakDbs &database, const VersionedKey &part, const QString &language,
                                  const TVakRecord *row)
{
    const double version = database.GetConfig().GetDataBaseVersion();
    if (version < 5.1 || part.IsEmpty())
        return {};
    TVakRecords chains;
    // Only links with SC_BACKFLAG 0 are read, here and for the position below.
    database.GetRecords(chains, chainTable, {u"SC_MATNR"_s, u"SC_MVER"_s, u"SC_BACKFLAG"_s}, part.Values() << u"0"_s);
    const VersionedKey shown = row ? row->GetKey(u"K_VARI"_s, u"K_VER"_s) : VersionedKey();
    // From 5.7 on a chain can name a position instead of a part. This query asks for empty part
    // fields and the first one for the given part, so no chain comes twice.
    if (row && version >= 5.7) {
        TVakRecords ofPosition;
        database.GetRecords(ofPosition, chainTable,
                            {u"SC_VARI"_s, u"SC_VER"_s, u"SC_LFDNR"_s, u"SC_BACKFLAG"_s, u"SC_MATNR"_s, u"SC_MVER"_s},
                            shown.Values() << row->Value(u"K_LFDNR"_s) << u"0"_s << QString() << QString());
        for (const TVakRecord &chain : ofPosition)
            chains.Add(chain);
    }
    // Sorted only now, so that the chains of the position take their places among those of the
    // part.
    chains.SortByFieldKinds({u"SC_ST_DEST_SORT"_s}, {feAutomatic});
    QStringList numbers, texts;
    for (const TVakRecord &chain : chains) {
        const VersionedKey assembly = chain.GetKey(u"SC_VARI"_s, u"SC_VER"_s);
        // A chain without an assembly holds everywhere and stays. For a row, one that names
        // another assembly is dropped.
        if (row && !assembly.IsEmpty() && assembly != shown)
            continue;
        auto [number, text] = DescribeSet(database, chain.GetKey(u"SC_ST_DEST"_s, u"SC_ST_DEST_VER"_s), part, language);
        if (text.isEmpty())
            continue;
        // Without a row, chains limited to one assembly are listed as well, so the text has to say
        // where they hold. The numbers carry no such note.
        if (!row && !assembly.IsEmpty()) {
            TVakRecord head;
            database.ReadBaugruppenKopf(head, assembly);
            const QString name = database.GetMaterialText(head.GetKey(u"K_MATNR"_s, u"K_MVER"_s), language, true);
            text +=
                u" ("_s + WideFormatText(TranslateWideText(u"!!nur in %s"_s), {assembly.number + u' ' + name}) + u')';
        }
        numbers << number;
        texts << text;
    }
    if (texts.isEmpty())
        return {};
    // Both lists lose their duplicates separately and need not match by index afterwards. If the
    // same set replaces the part in two assemblies, its number appears once, but its text twice,
    // with a different assembly each time.
    numbers.removeDuplicates();
    texts.removeDuplicates();
    const QString caption = TranslateWideText(u"!!Kann ersetzt werden durch:"_s) + u' ';
    return {caption + numbers.join(u"; "_s), caption + texts.join(u"; "_s)};
}

int ReadPartChains(TVakDbsBase &database, TVakRecords &records, const VersionedKey &part)
{
    records.Clear();
    // An empty key names no part. The query would ask for chains with empty part fields instead,
    // such as those that lead from a set.
    if (part.IsEmpty())
        return 0;
    ReadChains(database, records, {u"SC_MATNR"_s, u"SC_MVER"_s}, part.Values(), {u"SC_VARI"_s, u"SC_VER"_s});
    return records.Count();
}

bool ReadSetChains(TVakDbsBase &database, TVakRecords &records, const VersionedKey &set, bool backFlag)
{
    ReadChains(database, records, {u"SC_ST_SOURCE"_s, u"SC_ST_SOURCE_VER"_s, u"SC_BACKFLAG"_s},
               set.Values() << (backFlag ? u"1"_s : u"0"_s), {u"SC_VARI"_s, u"SC_VER"_s, u"SC_MATNR"_s, u"SC_MVER"_s});
    return records.Count() > 0;
}
