#pragma once

#include "config/config_facade.h"

// What users searched for, offered again while they type.

enum SearchKind : quint8 { skUnknown = 0, skParts = 1, skDocu = 2, skCombi = 3, skSubst = 4, skEDocu = 5, skUser = 6 };

// The values of one field, oldest first.
class THistoryField
{
public:
    THistoryField(SearchKind kind, const QString &table, const QString &field) : Kind(kind), Table(table), Field(field)
    {
    }

    QString GetName() const { return Table + u'.' + Field; }
    bool HasValue(const QString &value) const { return Values.contains(value); }
    void AddValue(const QString &value);
    // The newest values that contain what is typed.
    QStringList GetSuggestions(const QString &typed) const;

    SearchKind Kind;
    QString Table;
    QString Field;
    QStringList Values;
};

class TAutoCompletionHistory
{
public:
    // root: the configuration key that the history is kept under.
    explicit TAutoCompletionHistory(const QString &root) : m_root(root) {}

    // Whether the catalogue wants values to be kept and offered.
    static bool IsEnabled(TVakConfig &config);
    void AddHistoryValue(SearchKind kind, const QString &table, const QString &field, const QString &value);
    QStringList GetHistorySuggestions(SearchKind kind, const QString &table, const QString &field,
                                      const QString &typed) const;
    // Both do nothing unless enabled.
    void LoadHistory(TVakConfig &config);
    void SaveHistory(TVakConfig &config) const;

private:
    const THistoryField *FindField(SearchKind kind, const QString &table, const QString &field) const;
    QString GetKey(SearchKind kind) const;

    const QString m_root;
    std::vector<THistoryField> m_fields; // in the order of their first values
};
