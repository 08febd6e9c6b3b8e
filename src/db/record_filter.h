#pragma once

#include "config/program_settings.h"
#include "db/model/filter_criteria.h"
#include "db/model/record.h"

class TPluginApiWrapper;
class TVakConfig;
class TVakDbsBase;

// Decides which records of the catalogue's tables are visible: every active criterion tests fields of the record
// against the values that the user selected, most often the serial number of the machine against the range that a part
// is valid for. The criteria belong to the catalogue ("DATABASE\SNRFilter"), the selected values to the user
// ("USER\SNRFilter").
//
// The filter is asked for every row that is read. What it tests in a table is worked out at the first row and kept
// until a criterion may have changed: reach for a criterion again, by index or name, whenever you change it.
class TVakFilter
{
public:
    TVakFilter();
    ~TVakFilter();

    // Fired by LoadFromConfig when other criteria are active than before.
    std::function<void(TVakFilter &sender)> OnChange;
    QString ImportFile;          // the file or folder last used to import values
    bool Defined = false;        // the catalogue has criteria at all
    bool Modified = false;       // set by the filter panel, cleared by each load
    bool PluginFiltering = true; // whether the plug-in filter is asked

    // Rebuilds everything. The wrapper may be null; it must live as long as the filter or until the next load.
    void LoadFromConfig(TVakConfig &config, TPluginApiWrapper *wrapper,
                        const QString &stateKey = Settings::filterStateKey);
    // These replace the whole subtree.
    void SaveDefinitions(TVakConfig &config);
    void SaveStateToConfig(TVakConfig &config, const QString &stateKey = Settings::filterStateKey);
    void StoreUserState(TVakConfig *config, bool resetAll, bool ignoreLocks);
    // Resets what is not locked to the state that the catalogue presets.
    void ApplyPresetState(TVakConfig *config, bool resetAll, bool ignoreLocks);
    void Add(const TVakFilterTyp &typ);
    void Clear();

    bool PassesFilter(const QString &table, const TVakRecord &record) const;
    void FilterRecords(const QString &table, TVakRecords &records) const;
    bool IsFiltering() const { return HasActiveFilter() || PluginFilterActive(); }
    bool HasActiveFilter() const;
    bool HasActiveVisibleFilter() const;
    bool PluginFilterActive() const;
    bool ShowFilterPanel() const { return Defined && (m_authoringMode || !AllHidden()); }
    bool AllHidden() const;
    // "TABLE.FIELD" of every described field that is tested in the given tables.
    QStringList GetFilteredFields(TVakConfig &config, const QStringList &tables) const;
    bool FiltersTable(TVakConfig &config, const QString &table) const;

    int Count() const { return int(m_filters.size()); }
    TVakFilterTyp &GetFilterTyp(int index);
    const TVakFilterTyp &GetFilterTyp(int index) const { return m_filters.at(index); }
    // The first of that exact name; null, or -1, when there is none.
    TVakFilterTyp *FindByName(const QString &name);
    int IndexOfName(const QString &name) const;
    QString NameAt(int index) const;
    QStringList GetActiveFilterNames() const;
    QString GetFilterCaption(const QString &name, const QString &language) const;
    QStringList GetFilterCaptions(const QString &language) const;

private:
    class TableTests;
    TableTests &GetTests(const QString &table) const;

    std::vector<TVakFilterTyp> m_filters;
    QList<int> m_activeWhenLoaded;
    TPluginApiWrapper *m_wrapper = nullptr;
    bool m_authoringMode = false;
    mutable std::map<QString, std::unique_ptr<TableTests>> m_tests; // by table; empty after a change
};

// Whether the database's filter shows the record.
bool PassesDisplayFilter(TVakDbsBase &database, const QString &table, const TVakRecord &record);
void ApplyDisplayFilter(TVakDbsBase &database, const QString &table, TVakRecords &records);
