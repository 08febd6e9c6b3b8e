/*
 * Holds the program's one filter object and its wrapper, and answers questions about fields and
 * records through them. Registration only stores the functions that create them;
 * InstallPluginFilter makes the object and the wrapper, and the registered filter itself is made
 * by the first question that needs it. Where no filter exists, records pass, but questions for
 * fields get false.
 */
#include "db/plugin_filter.h"

namespace
{
std::function<std::unique_ptr<TBasePluginFilterImplementation>()> createImplementation;
std::function<std::unique_ptr<TBaseFilterWrapper>()> createWrapper;
std::unique_ptr<TGlobalFilterObject> filterObject;
std::unique_ptr<TBaseFilterWrapper> filterWrapper;
} // namespace

TBasePluginFilterImplementation *TGlobalFilterObject::EnsureImplementation()
{
    // Without a registered filter each question tries again, so one that is registered later is
    // still found. Once made, it stays as long as this object.
    if (!m_implementation && createImplementation)
        m_implementation = createImplementation();
    return m_implementation.get();
}

bool TGlobalFilterObject::GetFilterFields(QStringList &fields)
{
    const TBasePluginFilterImplementation *filter = EnsureImplementation();
    if (!filter)
        return false;
    for (int i = 0; i < filter->TableCount(); ++i) {
        // Fields of the tables before the failing one stay in the list, so it is incomplete when
        // the result is false.
        if (!GetTableFields(filter->TableName(i), fields))
            return false;
    }
    return true;
}

bool TGlobalFilterObject::GetTableFields(const QString &table, QStringList &fields)
{
    TBasePluginFilterImplementation *filter = EnsureImplementation();
    return filter && filter->GetTableFilterFields(table, fields);
}

bool TGlobalFilterObject::PassesRecord(const QString &table, const TVakRecord &record)
{
    TBasePluginFilterImplementation *filter = EnsureImplementation();
    if (!filter)
        return true;
    filter->PrepareCheck();
    // Asked anew for each record, so a change of database takes effect at once. m_database must
    // hold a function, as calling an empty std::function throws.
    return filter->PassesRecord(table, record, m_database());
}

bool TGlobalFilterObject::HandlesTable(const QString &table)
{
    const TBasePluginFilterImplementation *filter = EnsureImplementation();
    return filter && filter->HandlesTable(table);
}

void TGlobalFilterObject::SetEnabled(bool enabled)
{
    // Not through EnsureImplementation, which would make the filter just to switch it.
    if (m_implementation)
        m_implementation->SetEnabled(enabled);
    Notify();
}

void TGlobalFilterObject::Notify()
{
    if (m_implementation)
        m_implementation->Changed();
}

bool TBaseFilterWrapper::IsFilterActive()
{
    // True once the object is installed, even if no filter is registered; PassesFilter then lets
    // the records through.
    return PluginFilterExists();
}

bool TBaseFilterWrapper::PassesFilter(const QString &table, const TVakRecord &record)
{
    return PluginFilterPasses(table, record);
}

bool TBaseFilterWrapper::GetFilterFields(int, QStringList &fields)
{
    return GetPluginFilterFields(fields);
}

void RegisterPluginFilterClass(std::function<std::unique_ptr<TBasePluginFilterImplementation>()> create)
{
    createImplementation = std::move(create);
}

void RegisterFilterWrapperClass(std::function<std::unique_ptr<TBaseFilterWrapper>()> create)
{
    createWrapper = std::move(create);
}

void InstallPluginFilter(std::function<TVakDbsBase *()> database)
{
    filterObject = std::make_unique<TGlobalFilterObject>(std::move(database));
    // createWrapper is read only here, so a wrapper registered later waits for the next
    // installation.
    filterWrapper = createWrapper ? createWrapper() : std::make_unique<TBaseFilterWrapper>();
}

void RemovePluginFilter()
{
    // The wrapper goes first, because its hooks lead to the filter object.
    filterWrapper.reset();
    filterObject.reset();
}

TGlobalFilterObject *GetGlobalFilterObject()
{
    return filterObject.get();
}

TBaseFilterWrapper *GetFilterWrapper()
{
    return filterWrapper.get();
}

bool PluginFilterExists()
{
    return filterObject != nullptr;
}

bool GetPluginFilterFields(QStringList &fields)
{
    fields.clear();
    return filterObject && filterObject->GetFilterFields(fields);
}

bool PluginFilterPasses(const QString &table, const TVakRecord &record)
{
    return !filterObject || filterObject->PassesRecord(table, record);
}
