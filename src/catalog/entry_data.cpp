/*
 * Holds the factories of additional entry data and the list of pieces they make for one entry,
 * which passes menu clicks and requests on to the pieces that claim them.
 */
#include "catalog/entry_data.h"

#include <typeinfo>

static std::vector<EntryDataFactory> &EntryDataKinds()
{
    // Made on the first call, so kinds can be registered during static initialization, in whatever
    // order the modules come.
    static std::vector<EntryDataFactory> kinds;
    return kinds;
}

void RegisterAdditionalData(EntryDataFactory create)
{
    EntryDataKinds().push_back(std::move(create));
}

TPartListEntryAdditionalDataList::TPartListEntryAdditionalDataList()
{
    for (const EntryDataFactory &create : EntryDataKinds())
        m_items.push_back(create());
}

TPartListEntryAdditionalDataList::TPartListEntryAdditionalDataList(const TPartListEntryAdditionalDataList &other)
{
    *this = other;
}

TPartListEntryAdditionalDataList &
TPartListEntryAdditionalDataList::operator=(const TPartListEntryAdditionalDataList &other)
{
    if (this == &other)
        return *this;
    // The clones belong to the entry of this list, not to that of the other one. A
    // copy-constructed list has no pieces yet, so its clones get null until SetEntry is called.
    TStueckListenEntry *entry = m_items.empty() ? nullptr : m_items.front()->Entry;
    m_items.clear();
    for (const auto &item : other.m_items)
        m_items.push_back(item->Clone());
    SetEntry(entry);
    return *this;
}

void TPartListEntryAdditionalDataList::SetEntry(TStueckListenEntry *entry)
{
    for (const auto &item : m_items)
        item->Entry = entry;
}

bool TPartListEntryAdditionalDataList::IsEqual(const TPartListEntryAdditionalDataList &other) const
{
    // The type check comes first, so IsEqual is not reached with a piece of another kind.
    return std::ranges::equal(m_items, other.m_items,
                              [](const auto &a, const auto &b) { return typeid(*a) == typeid(*b) && a->IsEqual(*b); });
}

void TPartListEntryAdditionalDataList::MenuItemClicked(const QString &name)
{
    for (const auto &item : m_items) {
        if (item->HandlesMenuItem(name))
            item->MenuItemClicked(name);
    }
}

QString TPartListEntryAdditionalDataList::HandleRequest(const QString &request, const QString &argument)
{
    const auto item = std::ranges::find_if(m_items, [&](const auto &item) { return item->HandlesRequest(request); });
    return item == m_items.end() ? QString() : (*item)->HandleRequest(request, argument);
}
