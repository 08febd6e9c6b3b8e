#pragma once

#include <QString>

#include <functional>
#include <memory>
#include <vector>

class TStueckListenEntry;

// What other modules keep beside an entry of a parts list. A kind is registered once; every entry then has one piece of
// it, which is copied, compared and asked with the entry.
class TPartListEntryAdditionalDataAbstract
{
public:
    virtual ~TPartListEntryAdditionalDataAbstract() = default;
    virtual std::unique_ptr<TPartListEntryAdditionalDataAbstract> Clone() const = 0;
    // The other one is of the same kind.
    virtual bool IsEqual(const TPartListEntryAdditionalDataAbstract &other) const = 0;
    virtual bool HandlesMenuItem(const QString &name) const = 0;
    virtual void MenuItemClicked(const QString &name) = 0;
    virtual bool HandlesRequest(const QString &request) const = 0;
    virtual QString HandleRequest(const QString &request, const QString &argument) = 0;

    // Owns this; it sets itself.
    TStueckListenEntry *Entry = nullptr;
};

using EntryDataFactory = std::function<std::unique_ptr<TPartListEntryAdditionalDataAbstract>()>;
// For entries that are made from now on.
void RegisterAdditionalData(EntryDataFactory create);

// The pieces of one entry, in the order in which their kinds were registered.
class TPartListEntryAdditionalDataList
{
public:
    TPartListEntryAdditionalDataList(); // one of each kind
    TPartListEntryAdditionalDataList(const TPartListEntryAdditionalDataList &other);
    TPartListEntryAdditionalDataList &operator=(const TPartListEntryAdditionalDataList &other);

    int Count() const { return int(m_items.size()); }
    TPartListEntryAdditionalDataAbstract &GetItem(int index) const { return *m_items.at(index); }
    void SetEntry(TStueckListenEntry *entry);
    bool IsEqual(const TPartListEntryAdditionalDataList &other) const;
    void MenuItemClicked(const QString &name); // all that handle it
    // The answer of the first that handles it; empty when none does.
    QString HandleRequest(const QString &request, const QString &argument);

private:
    std::vector<std::unique_ptr<TPartListEntryAdditionalDataAbstract>> m_items;
};
