/*
 * Keeps the assemblies of a book as an ordered list and decides which of them are shown. The list
 * holds each assembly with its path and an index from key to places, so both have to change
 * together. AssemblyReader fetches rows and drawings from the database once for each key, and
 * AssemblyRules asks it whenever a rule has to be matched. Rule answers thus rest on cached data,
 * and a new reader is needed to see changed rows.
 */
#include "catalogprint/assembly_list.h"

#include "db/parts_list_rows.h"
#include "db/record_filter.h"

bool TPrintBaugruppenDaten::PathStartsWith(const TPrintBaugruppenDaten &other) const
{
    // The sizes are compared first, since std::equal would otherwise run past the end of a shorter
    // Path. A path starts with itself.
    return other.Path.size() <= Path.size() && std::equal(other.Path.begin(), other.Path.end(), Path.begin());
}

QStringList TPrintBaugruppenDaten::GetIdentity(bool withPlace) const
{
    QStringList identity = GetKey().Values();
    if (withPlace) {
        identity << Reference.GetValues({u"K_VARI"_s, u"K_VER"_s, u"K_LFDNR"_s}, false);
        for (const Step &step : Path)
            identity << step.assembly.Values();
    }
    return identity;
}

void TPrintBaugruppenDatenList::Add(TPrintBaugruppenDaten module)
{
    // The place is noted before the push, while Count() is still the new index and the module has
    // not been moved from. Places are appended in ascending order, which the binary searches over
    // FindAll rely on.
    m_places[module.GetKey()] << Count();
    m_modules.push_back(std::move(module));
}

void TPrintBaugruppenDatenList::Reorder(const std::vector<int> &order)
{
    // Clear() also empties the index, which Add then builds anew. The order must name each old
    // place once, because a module is moved out when taken: {2, 0, 1} puts the old third one
    // first.
    std::vector<TPrintBaugruppenDaten> modules = std::move(m_modules);
    Clear();
    for (int place : order)
        Add(std::move(modules[size_t(place)]));
}

const TPrintBaugruppenDaten *TPrintBaugruppenDatenList::Get(int index) const
{
    return index >= 0 && index < Count() ? &m_modules[size_t(index)] : nullptr;
}

const QList<int> *TPrintBaugruppenDatenList::FindAll(const VersionedKey &assembly) const
{
    const auto found = m_places.constFind(assembly);
    return found == m_places.constEnd() ? nullptr : &*found;
}

const AssemblyReader::Assembly &AssemblyReader::Get(const VersionedKey &assembly)
{
    // The entry is made before reading, so an assembly without rows is remembered too. References
    // into a std::map survive later insertions, which HasShownDescendant needs while it loops over
    // one assembly and reads others.
    const auto [found, added] = m_assemblies.try_emplace(assembly);
    Assembly &read = found->second;
    if (!added)
        return read;
    TVakRecords rows;
    constexpr bool keepHeader = true;
    m_database.ReadStuecklisteRecords(read.level, rows, m_useDisplayFilter, keepHeader, assembly);
    SortEntriesByPlace(m_database, rows);
    for (const TVakRecord &row : rows) {
        if (TVakDbs::IsBaugruppenKopf(row)) {
            // An entry by which the assembly contains itself looks like a head without a type.
            if (read.headers.Count() == 0 || !row.ValueOrEmpty(u"K_EBENE"_s).isEmpty())
                read.headers.Add(row);
            continue;
        }
        read.hasEntries = true;
        if (!GetNamedAssembly(row).IsEmpty())
            read.inner.Add(row);
    }
    return read;
}

bool AssemblyReader::HasDrawings(const VersionedKey &assembly)
{
    const auto found = m_drawings.constFind(assembly);
    if (found != m_drawings.constEnd())
        return *found;
    TVakRecords images;
    m_database.GetRecords(images, u"IMAGES"_s, {u"I_TIFFNAME"_s, u"I_VER"_s}, assembly.Values());
    if (m_useDisplayFilter)
        ApplyDisplayFilter(m_database, u"IMAGES"_s, images);
    return *m_drawings.insert(assembly, images.Count() > 0);
}

bool AssemblyRules::Matches(const TPrintPropertyModuleFilterListElement &rule, const VersionedKey &assembly)
{
    switch (rule.FilterFunction) {
    case TPrintPropertyModuleFilterListElement::OfPartsListType:
        // Those that came from elsewhere can lack one. Without a name the root is meant.
        return rule.Value.isEmpty() ? assembly.IsRoot() : m_reader.Get(assembly).level == rule.Value;
    case TPrintPropertyModuleFilterListElement::WithoutDrawings:
        return !m_reader.HasDrawings(assembly);
    case TPrintPropertyModuleFilterListElement::WithoutEntries:
        return !m_reader.Get(assembly).hasEntries;
    }
    return false;
}

bool AssemblyRules::IsModuleShown(const VersionedKey &assembly, bool forContents, bool asAncestor)
{
    return std::ranges::none_of(m_rules, [&](const TPrintPropertyModuleFilterListElement &rule) {
        // A rule hides only if its flag for this role is set and contents are not exempt. Matches
        // comes last because it may read the database.
        if (!(asAncestor ? rule.HideChilds : rule.HideModule) || (forContents && rule.ShowInDirectory) ||
            !Matches(rule, assembly))
            return false;
        // HasShownDescendant asks with forContents false, so it never gets back to this branch and
        // the recursion ends.
        const bool isListedForOthers = forContents && rule.ShowInDirectoryIfValidChilds && !rule.HideChilds;
        return !isListedForOthers || !HasShownDescendant(assembly);
    });
}

bool AssemblyRules::HasShownDescendant(const VersionedKey &assembly)
{
    const auto known = m_shownDescendants.constFind(assembly);
    if (known != m_shownDescendants.constEnd())
        return *known;
    // The visited set ends the search where assemblies contain each other. Branches below an
    // assembly that hides its children are not followed.
    QSet<VersionedKey> visited = {assembly};
    QList<VersionedKey> waiting = {assembly};
    while (!waiting.isEmpty()) {
        for (const TVakRecord &entry : m_reader.Get(waiting.takeLast()).inner) {
            const VersionedKey inner = GetNamedAssembly(entry);
            if (visited.contains(inner))
                continue;
            visited.insert(inner);
            if (IsModuleShown(inner, false, false))
                return *m_shownDescendants.insert(assembly, true);
            if (IsModuleShown(inner, false, true))
                waiting << inner;
        }
    }
    return *m_shownDescendants.insert(assembly, false);
}

bool AssemblyRules::ModulePasses(const TPrintBaugruppenDaten &module, bool forContents)
{
    const size_t last = module.Path.size() - 1;
    // With path A, B, C and forContents, A is judged by the rules for pages, B by those for
    // contents, and C as itself below. Path must not be empty.
    for (size_t i = 0; i < last; ++i) {
        if (!IsModuleShown(module.Path[i].assembly, forContents && i + 1 == last, true))
            return false;
    }
    return IsModuleShown(module.GetKey(), forContents, false);
}

bool AssemblyRules::UseSubModulesForPageNo(const VersionedKey &assembly)
{
    return std::ranges::none_of(m_rules, [&](const TPrintPropertyModuleFilterListElement &rule) {
        return !rule.UseSubModulesForPageNo && Matches(rule, assembly);
    });
}
