#pragma once

#include "db/catalogue_db.h"
#include "print/list_properties.h"

// The assemblies of a book, in the order in which they are printed or listed.

// An assembly at one place of the catalogue's structure.
struct TPrintBaugruppenDaten {
    struct Step {
        VersionedKey assembly;
        QString level; // the type of its parts list

        bool operator==(const Step &) const = default;
    };

    TVakRecord Header;      // in which the assembly names itself
    TVakRecord Reference;   // the entry that opens it here; the header for the first one
    std::vector<Step> Path; // from the first assembly of the book to this one
    QString ChapterNumber;  // such as 2.1.3; empty for the first one

    VersionedKey GetKey() const { return Header.GetKey(u"K_VARI"_s, u"K_VER"_s); }
    const QString &GetLevel() const { return Path.back().level; }
    bool PathStartsWith(const TPrintBaugruppenDaten &other) const;
    // Names the assembly, and with its place also where it stands.
    QStringList GetIdentity(bool withPlace) const;
};

class TPrintBaugruppenDatenList
{
public:
    void Add(TPrintBaugruppenDaten module);
    void Clear() { *this = {}; }
    void Reorder(const std::vector<int> &order); // place N takes what stood at order[N]
    int Count() const { return int(m_modules.size()); }
    const TPrintBaugruppenDaten &operator[](int index) const { return m_modules[size_t(index)]; }
    const TPrintBaugruppenDaten *Get(int index) const; // null outside the list
    // Where the assembly stands, in order; null when it does not.
    const QList<int> *FindAll(const VersionedKey &assembly) const;
    auto begin() const { return m_modules.begin(); }
    auto end() const { return m_modules.end(); }

private:
    std::vector<TPrintBaugruppenDaten> m_modules;
    QHash<VersionedKey, QList<int>> m_places;
};

// What a run has to know of every assembly, read once.
class AssemblyReader
{
public:
    AssemblyReader(TVakDbs &database, bool useDisplayFilter)
        : m_database(database), m_useDisplayFilter(useDisplayFilter)
    {
    }

    struct Assembly {
        QString level;
        TVakRecords headers;
        TVakRecords inner; // the entries that open assemblies, in their order
        bool hasEntries = false;
    };
    const Assembly &Get(const VersionedKey &assembly);
    bool HasDrawings(const VersionedKey &assembly);

private:
    TVakDbs &m_database;
    const bool m_useDisplayFilter;
    std::map<VersionedKey, Assembly> m_assemblies;
    QHash<VersionedKey, bool> m_drawings;
};

// Applies the rules that keep assemblies out of a book.
class AssemblyRules
{
public:
    AssemblyRules(const std::vector<TPrintPropertyModuleFilterListElement> &rules, AssemblyReader &reader)
        : m_rules(rules), m_reader(reader)
    {
    }

    // As itself, or as one above another assembly.
    bool IsModuleShown(const VersionedKey &assembly, bool forContents, bool asAncestor);
    // With all those above it.
    bool ModulePasses(const TPrintBaugruppenDaten &module, bool forContents);
    // An assembly without a page of its own has that of the first one below it.
    bool UseSubModulesForPageNo(const VersionedKey &assembly);

private:
    bool Matches(const TPrintPropertyModuleFilterListElement &rule, const VersionedKey &assembly);
    bool HasShownDescendant(const VersionedKey &assembly);

    const std::vector<TPrintPropertyModuleFilterListElement> m_rules;
    AssemblyReader &m_reader;
    QHash<VersionedKey, bool> m_shownDescendants;
};
