#pragma once

#include "base/run_report.h"
#include "db/catalogue_db.h"
#include "db/model/string_sets.h"

#include <set>

// Where assemblies lie. Each can be opened from the parts lists of many others, which in turn lie in others, up to the
// whole catalogue.

// Tests entries and their parts, each part once.
class EntryFilter
{
public:
    explicit EntryFilter(TVakDbs &database);

    bool Passes(const TVakRecord &row);

private:
    TVakDbs &m_database;
    const bool m_testsParts;
    QHash<VersionedKey, bool> m_parts;
};

// The shortest way down from the root: the root itself, then what follows below, without the target. Empty when the
// target is missing or lies elsewhere. Of several such ways the first in the order of the entries counts. With the
// filter only entries that pass it lead on.
QList<VersionedKey> FindModulePath(TVakDbs &database, const VersionedKey &root, const VersionedKey &target,
                                   bool useFilter);

// The assembly itself and all that it lies in.
QSet<VersionedKey> GetAssembliesAbove(TVakDbsBase &database, const VersionedKey &assembly);

// Rows of parts can name an assembly, too, as tables of other systems do. Warns of those in the given parts lists,
// since somebody may expect that they open it.
void WarnOfClosedRows(TVakDbs &database, RunReport &report, const std::function<bool(const VersionedKey &)> &isMeant);

// Answers for one root whether an assembly lies below it, the root included. It looks down from the root, in slices of
// time, and knows every answer once that is complete; until then it looks up from the assembly in question.
//
// What was found stays until Reset, also when the catalogue changes. For the thread of the user interface.
class TModuleSearchCache
{
public:
    // The database must live as long.
    TModuleSearchCache(TVakDbs &database, const VersionedKey &root);
    bool IsFor(const TVakDbs &database, const VersionedKey &root) const
    {
        return &m_database == &database && m_root == root;
    }
    void Reset();

    bool IsBelowRoot(const VersionedKey &module);
    // Whether entries that pass the record filter lead there.
    bool IsBelowRootFiltered(const VersionedKey &module);

    // How many assemblies are known so far to lie below the root.
    int KnownCount() const { return int(m_queue.size()) + int(m_done.size()); }
    bool IsComplete() const { return m_queue.empty(); }
    bool UsesSearchIndex() const { return m_useSearchIndex; }
    // Until more are known than that, or all.
    void ExpandUntil(int count);
    // Tells of each assembly when it is found, until the handler answers false.
    using FoundHandler = std::function<bool(const VersionedKey &module)>;
    void ExpandWithCallback(const FoundHandler &onFound);
    bool IsSmallerThan(int count);
    bool IsSmallerThanMax() { return IsSmallerThan(GetMaxSubmodules()); }
    // Above this size the hierarchy is not read in idle time.
    int GetMaxSubmodules() const;
    // One slice of it; true while more is left.
    bool IdleWork();
    // What is known after a moment or, with full, all of them. Sorted.
    QList<VersionedKey> GetModules(bool full);

private:
    void Expand(int limitMs); // at least one step
    bool ExpandNext(const FoundHandler &onFound);
    bool IsInIndex(const VersionedKey &module);
    bool FindUpwards(const VersionedKey &module);
    bool FindUpwardsFiltered(const VersionedKey &module);

    TVakDbs &m_database;
    const VersionedKey m_root;
    TBlackWhiteCache2Strings m_below;
    TBlackWhiteCache2Strings m_valid; // the same for entries that pass the filter
    std::set<VersionedKey> m_queue;   // found, but not what lies below them
    QSet<VersionedKey> m_done;
    bool m_useSearchIndex = false;
};

// One that is in use, or else a new one.
std::shared_ptr<TModuleSearchCache> GetModuleSearchCache(TVakDbs &database, const VersionedKey &root);
