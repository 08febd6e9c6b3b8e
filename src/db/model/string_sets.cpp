/*
 * Keeps texts, pairs and tuples in hash containers for quick lookup. Hashing gives no usable
 * order, so the copying methods sort their results, while the tuple queue keeps a separate list
 * beside its set.
 */
#include "db/model/string_sets.h"

#include <algorithm>

QStringList TCVBTreeStringList::CopyToList(const QString &prefix) const
{
    QStringList list;
    for (const QString &text : m_texts)
        if (text.startsWith(prefix))
            list.append(text);
    std::sort(list.begin(), list.end());
    return list;
}

void TCVBTreeStringExList::AddPair(const QString &text, const QString &value)
{
    // QHash::insert would replace an existing value, so the check is what keeps the first one.
    if (!m_values.contains(text))
        m_values.insert(text, value);
}

QStringList TCVBTreeStringExList::CopyToList(const QString &prefix) const
{
    QStringList list;
    // The order comes from CopyToArray, which sorts by text first.
    for (const auto &[text, value] : CopyToArray(prefix))
        list.append(text);
    return list;
}

TextPairs TCVBTreeStringExList::CopyToArray(const QString &prefix) const
{
    TextPairs pairs;
    for (auto pair = m_values.begin(); pair != m_values.end(); ++pair)
        if (pair.key().startsWith(prefix))
            pairs.append({pair.key(), pair.value()});
    std::sort(pairs.begin(), pairs.end());
    return pairs;
}

bool TCVStringsBTree::AddStrings(const QStringList &tuple)
{
    // This check keeps m_order free of duplicates, so Delete can remove a single entry and leave
    // both containers in step.
    if (m_tuples.contains(tuple))
        return false;
    m_tuples.insert(tuple);
    m_order.append(tuple);
    return true;
}

bool TCVStringsBTree::Delete(const QStringList &tuple)
{
    const QStringList removed = tuple; // may be an item of the list
    return m_tuples.remove(removed) && m_order.removeOne(removed);
}

void TCVStringsBTree::Clear()
{
    m_tuples.clear();
    m_order.clear();
}

void TBlackWhiteCache2Strings::Clear()
{
    m_black.clear();
    m_white.clear();
}

TextPairs TBlackWhiteCache2Strings::GetWhitePairs() const
{
    TextPairs pairs(m_white.begin(), m_white.end());
    std::sort(pairs.begin(), pairs.end());
    return pairs;
}
