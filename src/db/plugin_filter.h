#pragma once

#include "db/plugin_hooks.h"

class TVakDbsBase;

// A record filter written as code, which the customer's units may register. The record filter and the host ask it
// through the program's one TGlobalFilterObject; without a registered filter every record passes.

class TBasePluginFilterImplementation
{
public:
    virtual ~TBasePluginFilterImplementation() = default;

    virtual void SetEnabled(bool enabled) { m_enabled = enabled; }
    // Called before each record.
    virtual void PrepareCheck() {}
    virtual bool HandlesTable(const QString &table) const { return Tables.contains(table); }
    // The criteria or the database are others now.
    virtual void Changed() {}
    // Adds the fields of the table that the filter tests, as "TABLE.FIELD".
    virtual bool GetTableFilterFields(const QString &table, QStringList &fields) = 0;
    virtual bool PassesRecord(const QString &table, const TVakRecord &record, TVakDbsBase *database) = 0;

    bool IsEnabled() const { return m_enabled; }
    int TableCount() const { return int(Tables.size()); }
    QString TableName(int index) const { return Tables.value(index); }

protected:
    QStringList Tables; // that the filter tests; filled by the derived class

private:
    bool m_enabled = false;
};

// Makes the registered filter when the first question needs it.
class TGlobalFilterObject
{
public:
    // database gives the one that records are tested with, or null; it is asked when a record is tested.
    explicit TGlobalFilterObject(std::function<TVakDbsBase *()> database) : m_database(std::move(database)) {}

    // False when there is no filter, or when it has no answer for one of its tables.
    bool GetFilterFields(QStringList &fields);
    bool GetTableFields(const QString &table, QStringList &fields);
    bool PassesRecord(const QString &table, const TVakRecord &record);
    bool HandlesTable(const QString &table);
    // These two do nothing before the first question.
    void SetEnabled(bool enabled);
    void Notify();

private:
    TBasePluginFilterImplementation *EnsureImplementation();

    const std::function<TVakDbsBase *()> m_database;
    std::unique_ptr<TBasePluginFilterImplementation> m_implementation;
};

// Leads the filter's hooks to the registered filter. Wrappers of the customer derive from it.
class TBaseFilterWrapper : public TPluginApiWrapper
{
public:
    int GetPluginCount() override { return 1; }
    bool IsFilterActive() override;
    bool PassesFilter(const QString &table, const TVakRecord &record) override;
    bool GetFilterFields(int plugin, QStringList &fields) override;
};

// To be called at start, before InstallPluginFilter.
void RegisterPluginFilterClass(std::function<std::unique_ptr<TBasePluginFilterImplementation>()> create);
void RegisterFilterWrapperClass(std::function<std::unique_ptr<TBaseFilterWrapper>()> create);
// From here until RemovePluginFilter there are a filter object and a wrapper.
void InstallPluginFilter(std::function<TVakDbsBase *()> database);
void RemovePluginFilter();

// Null while there is none.
TGlobalFilterObject *GetGlobalFilterObject();
TBaseFilterWrapper *GetFilterWrapper();
bool PluginFilterExists();
// fields is cleared first.
bool GetPluginFilterFields(QStringList &fields);
bool PluginFilterPasses(const QString &table, const TVakRecord &record);
