#pragma once

#include "base/string_lists.h"

#include <QList>
#include <QObject>
#include <QPointer>

#include <map>
#include <memory>
#include <unordered_map>

// Maps that are looked up by key and walked by position. Keys are texts, compared by code unit, or integers. Positions
// follow the keys' order while the map is sorted, else the order in which the keys came; deletions close the gap.
// Looking up and setting cost the same however large the map is; the order is worked out when a position is asked for,
// so a map belongs to one thread at a time even where it is only read.
//
// A map of std::unique_ptr owns its objects, a map of plain pointers does not.
template <typename Key, typename Value>
class KeyedMap
{
public:
    explicit KeyedMap(bool sorted = true) : m_sorted(sorted) {}

    int Count() const { return int(m_values.size()); }
    void Clear()
    {
        m_values.clear();
        m_order.clear();
        m_ordered = true;
    }
    bool Contains(const Key &key) const { return m_values.contains(key); }
    // -1 when the key is missing.
    int IndexOf(const Key &key) const
    {
        if (!Contains(key))
            return -1;
        Order();
        return int(Place(key));
    }

    // Adds the key or replaces its value.
    void SetValue(const Key &key, Value value)
    {
        const auto [entry, added] = m_values.insert_or_assign(key, std::move(value));
        if (added) {
            m_order.append(key);
            m_ordered = !m_sorted || (m_ordered && (m_order.size() == 1 || m_order.at(m_order.size() - 2) < key));
        }
    }
    // Null when the key is missing.
    const Value *Find(const Key &key) const
    {
        const auto found = m_values.find(key);
        return found == m_values.end() ? nullptr : &found->second;
    }
    Value *Find(const Key &key) { return const_cast<Value *>(std::as_const(*this).Find(key)); }
    // Leaves the value alone when the key is missing.
    bool TryGetValue(const Key &key, Value &value) const
    {
        const Value *found = Find(key);
        if (found)
            value = *found;
        return found;
    }
    Value GetValueDef(const Key &key, const Value &fallback = {}) const
    {
        const Value *found = Find(key);
        return found ? *found : fallback;
    }

    // Of a map of objects: null when the key is missing.
    auto GetObject(const Key &key) const
    {
        const Value *found = Find(key);
        return found ? std::to_address(*found) : nullptr;
    }

    // By position; one outside the map raises EListError.
    const Key &GetKeyAt(int index) const { return Order()[Checked(index)]; }
    const Value &GetValueAt(int index) const { return m_values.find(GetKeyAt(index))->second; }
    void GetEntry(int index, Key &key, Value &value) const
    {
        key = GetKeyAt(index);
        value = *Find(key);
    }
    // Ignores a position outside the map.
    void Delete(int index)
    {
        if (index >= 0 && index < Count())
            Remove(Order()[index]);
    }
    void Remove(const Key &key)
    {
        const qsizetype place = Place(key);
        if (m_values.erase(key)) // the key may be the one in the order, which goes last
            m_order.removeAt(place);
    }
    // In the current order.
    const QList<Key> &Keys() const { return Order(); }

    bool GetSorted() const { return m_sorted; }
    // Switching sorting off keeps the current order.
    void SetSorted(bool sorted)
    {
        Order();
        m_sorted = sorted;
        m_ordered = !sorted;
    }

private:
    const QList<Key> &Order() const
    {
        if (!m_ordered)
            std::sort(m_order.begin(), m_order.end());
        m_ordered = true;
        return m_order;
    }
    qsizetype Place(const Key &key) const
    {
        const auto found = m_sorted && m_ordered ? std::lower_bound(m_order.cbegin(), m_order.cend(), key)
                                                 : std::find(m_order.cbegin(), m_order.cend(), key);
        return found - m_order.cbegin();
    }
    int Checked(int index) const
    {
        if (index < 0 || index >= Count())
            throw EListError(u"Listenindex überschreitet das Maximum (%1)"_s.arg(index));
        return index;
    }

    std::unordered_map<Key, Value> m_values;
    mutable QList<Key> m_order;
    mutable bool m_ordered = true;
    bool m_sorted;
};

class TMapStrToStr : public KeyedMap<QString, QString>
{
public:
    using KeyedMap::KeyedMap;

    // Key, separator, value, separator for every pair; a separator inside them becomes "_".
    QString GetDelimitedText(const QString &sep) const;
    void SetDelimitedText(const QString &sep, const QString &text);
};
// Keys and values in turn, as the host reads them; released with FreeWideChars.
char16_t *MapToNullBasedStringW(const TMapStrToStr &map);

using TMapStrToInt = KeyedMap<QString, int>;
using TMapIntToInt = KeyedMap<int, int>;
using TMapIntToStr = KeyedMap<int, QString>;
template <typename T>
using TMapStrToObject = KeyedMap<QString, std::unique_ptr<T>>;
template <typename T>
using TMapIntToObject = KeyedMap<int, std::unique_ptr<T>>;
// Visited by the first key and, within it, by the second.
using TMapInt2ToInt = std::map<std::pair<int, int>, int>;

using TIntList = QList<int>;
using TIntListArray = QList<TIntList>;
using TListOfStrings = QList<QStringList>;
using TFloatList = QList<double>;

// Sees every event of the program before its receiver, for views that must notice clicks and keys aimed at windows
// embedded in them. Handlers are asked in the order in which they were made, until one sets handled; then nobody else
// sees the event.
class TObjectMethodeHandler : public QObject
{
    Q_OBJECT

public:
    explicit TObjectMethodeHandler(QObject *owner);
    ~TObjectMethodeHandler() override;

    std::function<void(QObject *receiver, QEvent *event, bool &handled)> OnMessage;
};
