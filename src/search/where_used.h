#pragma once

#include "db/catalogue_db.h"

#include <map>
#include <set>

// Where a part or an assembly is built in: from the top modules of the catalogue down to the assemblies that contain
// it. The way up can touch thousands of rows, so the work is done in slices and goes on where the last one stopped.
class TSearchPartVerwendungCalcObject
{
public:
    enum Kind : quint8 {
        wuPart = 0,       // all places of the part
        wuSubstitute = 1, // the places where it can stand in for another part
        wuAssembly = 2
    };

    // Searched is the part or assembly.
    TSearchPartVerwendungCalcObject(TVakDbs &database, Kind kind, const VersionedKey &searched,
                                    const QList<VersionedKey> &topModules);

    // Asked between modules; true ends the slice.
    std::function<bool()> OnCancelQuery;
    // False leaves a row of KATALOG out.
    std::function<bool(const TVakRecord &record)> OnRecordFilter;

    // One slice of so many milliseconds, 0: all of the work. True when everything is found.
    bool Execute(int budgetMs);
    int GetFoundCount() const { return int(m_done.size() + m_queue.size()); }

    // The result. GetChildren lists the assemblies that lead from the last module of a path to the part; modules of the
    // path do not come again, so that cycles end. An assembly that lies in another one twice is there twice.
    QList<VersionedKey> GetTopModules() const;
    QList<VersionedKey> GetChildren(const QList<VersionedKey> &path) const;
    // Whether people can go on from there to the child: rows of parts can name an assembly, too.
    bool IsOpened(const VersionedKey &module, const VersionedKey &child) const
    {
        return m_opened.contains({module, child});
    }

private:
    void CollectStart();
    void ProcessModule(const VersionedKey &module);
    // The rows of KATALOG where both fields have these values.
    template <typename UseRow>
    void ReadRows(const QString &numberField, const QString &versionField, const VersionedKey &key, UseRow useRow);

    TVakDbs &m_database;
    const Kind m_kind;
    const VersionedKey m_searched;
    const std::set<VersionedKey> m_topModules;
    std::set<VersionedKey> m_queue;
    std::set<VersionedKey> m_done;
    std::multimap<VersionedKey, VersionedKey> m_hierarchy;    // modules with those below them that lead to the part
    std::set<std::pair<VersionedKey, VersionedKey>> m_opened; // those of them that a row opens
    bool m_collected = false;
};
