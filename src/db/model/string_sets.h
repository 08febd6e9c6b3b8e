#pragma once

#include <QHash>
#include <QSet>
#include <QStringList>

// What was seen before: sets of texts and of tuples of texts, and answers that are known. Letter case counts.

using TextPairs = QList<std::pair<QString, QString>>;

class TCVBTreeStringList
{
public:
    void Add(const QString &text) { m_texts.insert(text); }
    bool Contains(const QString &text) const { return m_texts.contains(text); }
    void Clear() { m_texts.clear(); }
    // The texts that begin with the prefix, sorted by code unit.
    QStringList CopyToList(const QString &prefix = {}) const;

private:
    QSet<QString> m_texts;
};

// Texts that each carry a second one.
class TCVBTreeStringExList
{
public:
    // The first value of a text stays.
    void AddPair(const QString &text, const QString &value);
    bool Contains(const QString &text) const { return m_values.contains(text); }
    void Clear() { m_values.clear(); }
    QStringList CopyToList(const QString &prefix = {}) const;
    TextPairs CopyToArray(const QString &prefix = {}) const;

private:
    QHash<QString, QString> m_values;
};

// Tuples in the order in which they were added, each once: a work queue without repeats.
class TCVStringsBTree
{
public:
    // False when the tuple is there already.
    bool AddStrings(const QStringList &tuple);
    bool ContainsValues(const QStringList &tuple) const { return m_tuples.contains(tuple); }
    int GetCount() const { return int(m_order.size()); }
    const QStringList &GetItem(int index) const { return m_order.at(index); }
    // False when there is no such tuple. Quick for the first one.
    bool Delete(const QStringList &tuple);
    void Clear();

private:
    QSet<QStringList> m_tuples;
    QList<QStringList> m_order;
};

// Yes (white) and no (black) for pairs of texts. A pair may be both; the caller asks first for what counts.
class TBlackWhiteCache2Strings
{
public:
    void AddBlack(const QString &a, const QString &b) { m_black.insert({a, b}); }
    void AddWhite(const QString &a, const QString &b) { m_white.insert({a, b}); }
    bool IsBlack(const QString &a, const QString &b) const { return m_black.contains({a, b}); }
    bool IsWhite(const QString &a, const QString &b) const { return m_white.contains({a, b}); }
    void Clear();
    void ClearBlack() { m_black.clear(); }
    // Sorted by code unit.
    TextPairs GetWhitePairs() const;

private:
    QSet<std::pair<QString, QString>> m_black;
    QSet<std::pair<QString, QString>> m_white;
};
