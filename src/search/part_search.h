#pragma once

#include "db/catalogue_db.h"

#include <set>

// A search for parts. Its results come one by one, so that they can be shown while it goes on.
class TPartSearch
{
public:
    TPartSearch();
    ~TPartSearch();

    // The parts that match all criteria, one for each column of MAT, with "*" and "?" and without regard to case; none:
    // all parts. A column with SearchDisjunctive can come several times and then has to match once. Where a text is
    // missing in the language, the fallback languages count, as they do on the screen.
    void Start(TVakDbs &database, const TStuecklistenFelder &columns, const QStringList &criteria,
               const QString &language, const QStringList &wantedFields = {});
    void Stop();
    bool IsSearching() const { return bool(m_query); }

    // Looks at the next candidate and tells whether it belongs to the result; the record then holds at least its key,
    // whether it can be ordered, and the wanted fields. At its end, and when something is raised, the search stops.
    bool Next(TVakRecord &record);
    // The text in the language that a column of MAT names by its number. The last one of each column is not read again.
    QString ReadText(const QString &field, const QString &textNumber);

private:
    class TAbstractSearchQuery;
    class TVakDbsSearchQuery;
    class TSearchIndexQuery;

    std::unique_ptr<TAbstractSearchQuery> OpenQuery();
    std::unique_ptr<TAbstractSearchQuery> OpenTextQuery(TSqlSelect &select, const TStuecklistenFeld &column,
                                                        const QString &text) const;
    bool RecordMatchesCriteria(const TVakRecord &record);

    TVakDbs *m_database = nullptr;
    std::unique_ptr<TAbstractSearchQuery> m_query;
    TStuecklistenFelder m_columns;
    QStringList m_criteria;
    QStringList m_wantedFields;
    QString m_language;
    QSet<VersionedKey> m_found;
    struct Text {
        QString number;
        QString text;
    };
    QHash<QString, Text> m_texts; // by column
    QString m_searchedText;       // the column whose texts the query finds, if it finds texts
};

// Whether a parts list has the part.
bool IsPartUsed(TVakDbs &database, const VersionedKey &part);

// The modules that the navigation structure leads to, as far as the filter of the database shows them. They are read in
// slices.
class TTopModules
{
public:
    bool ApplyFilter = false;
    // False leaves a module out.
    std::function<bool(const VersionedKey &module, const TVakRecord &record)> OnAccept;

    // One slice; true when all are there.
    bool Load(TVakDbs &database, int budgetMs);
    // After the filter or the catalogue has changed.
    void Reset();
    QList<VersionedKey> GetModules() const { return {m_modules.begin(), m_modules.end()}; }

private:
    void AddMachines(TVakDbs &database);

    std::optional<OpenQuery> m_query;
    std::set<VersionedKey> m_modules;
    bool m_loaded = false;
};
