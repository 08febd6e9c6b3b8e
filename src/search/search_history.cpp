/*
 * Keeps the values searched for, in one list for each combination of search kind, table and field,
 * and offers those that fit what is being typed. The lists live in memory; LoadHistory replaces
 * them from the configuration and SaveHistory writes them back under numbered keys, which both
 * build with GetKey.
 */
#include "search/search_history.h"

#include "base/wide_text.h"
#include "config/program_settings.h"

#include <array>

namespace
{
// As the configuration calls them.
const std::array<QString, 7> SearchKindNames = {u"SearchUnknown"_s, u"SearchParts"_s, u"SearchDocu"_s, u"SearchCombi"_s,
                                                u"SearchSubst"_s,   u"SearchEDocu"_s, u"SearchUser"_s};
} // namespace

void THistoryField::AddValue(const QString &value)
{
    constexpr int maxValues = 101;
    // A value that is already known keeps its place and does not become the newest.
    if (value.isEmpty() || HasValue(value))
        return;
    // The oldest value makes room, so the list stays at 101.
    if (Values.size() == maxValues)
        Values.removeFirst();
    Values << value;
}

QStringList THistoryField::GetSuggestions(const QString &typed) const
{
    constexpr int maxSuggestions = 7;
    QStringList suggestions;
    // Otherwise the mask would be "**" and every value would fit.
    if (typed.isEmpty())
        return suggestions;
    const QString mask = u'*' + typed + u'*';
    // Goes backwards, because new values are appended, and stops after seven hits.
    for (auto value = Values.rbegin(); value != Values.rend() && suggestions.size() < maxSuggestions; ++value) {
        if (MatchesWildcard(*value, mask, 1, true))
            suggestions << *value;
    }
    return suggestions;
}

bool TAutoCompletionHistory::IsEnabled(TVakConfig &config)
{
    return config.Read(Settings::autoCompletion);
}

const THistoryField *TAutoCompletionHistory::FindField(SearchKind kind, const QString &table,
                                                       const QString &field) const
{
    const auto found = std::find_if(m_fields.begin(), m_fields.end(), [&](const THistoryField &known) {
        return known.Kind == kind && known.Table == table && known.Field == field;
    });
    // The pointer is good only until m_fields grows.
    return found == m_fields.end() ? nullptr : &*found;
}

void TAutoCompletionHistory::AddHistoryValue(SearchKind kind, const QString &table, const QString &field,
                                             const QString &value)
{
    const THistoryField *known = FindField(kind, table, field);
    // FindField gives a const pointer; its distance from the start of the vector is the index of
    // the entry that can be changed.
    THistoryField &entry = known ? m_fields[known - m_fields.data()] : m_fields.emplace_back(kind, table, field);
    entry.AddValue(value);
}

QStringList TAutoCompletionHistory::GetHistorySuggestions(SearchKind kind, const QString &table, const QString &field,
                                                          const QString &typed) const
{
    const THistoryField *known = FindField(kind, table, field);
    return known ? known->GetSuggestions(typed) : QStringList();
}

QString TAutoCompletionHistory::GetKey(SearchKind kind) const
{
    // The names are indexed by the kind, so their order has to follow the SearchKind enum.
    return m_root + u"\\AutoCompletion\\"_s + SearchKindNames[kind] + u"\\Feld"_s;
}

void TAutoCompletionHistory::LoadHistory(TVakConfig &config)
{
    // Happens even when the history is disabled, so no old values remain.
    m_fields.clear();
    if (!IsEnabled(config))
        return;
    for (int kind = skUnknown; kind <= skUser; ++kind) {
        for (int number = 0;; ++number) {
            const QString key = GetKey(SearchKind(kind)) + QString::number(number);
            const QStringList name = config.ReadString(key + u"\\Name"_s).split(u'.');
            // An empty name splits into one part and ends the kind. A gap does so too: with 0, 1
            // and 3 stored, 3 is not read.
            if (name.size() != 2)
                break;
            m_fields.emplace_back(SearchKind(kind), name[0], name[1]).Values =
                config.ReadStringList(key + u"\\Values"_s);
        }
    }
}

void TAutoCompletionHistory::SaveHistory(TVakConfig &config) const
{
    if (!IsEnabled(config))
        return;
    ConfigCache cache(config);
    std::map<SearchKind, int> counts;
    for (const THistoryField &field : m_fields) {
        // Each kind counts from 0, which leaves no gaps for LoadHistory. Fields of the kinds
        // parts, docu, parts get the numbers 0, 0 and 1.
        const QString key = GetKey(field.Kind) + QString::number(counts[field.Kind]++);
        config.WriteString(key + u"\\Name"_s, field.GetName());
        config.WriteStringList(key + u"\\Values"_s, field.Values);
    }
    cache.Finish();
}
