/*
 * Adds selected, default and history values to a filter criterion and skips those it already has.
 * Selected values pass IsValidValue on their way in, singly or as a list. Defaults are stored
 * untested and meet that test only when ResetToFirstDefault selects one. The history takes real
 * values that are not among the defaults. The free functions translate the names of kinds, test
 * single values and tie a filter's name to a control through a child object.
 */
#include "db/model/filter_criteria.h"

#include "base/number_date_text.h"
#include "base/translation.h"
#include "db/model/database_description.h"

namespace
{
struct FilterKindInfo {
    QString name;
    quint8 fieldType;
};

// Indexed by FilterKind, so the rows must stay in the order of the enum.
const std::array<FilterKindInfo, FilterKindCount> FilterKinds = {{
    {u"!!Numerisch"_s, dtString},
    {u"!!AlphaNumerisch"_s, dtString},
    {u"!!Datum"_s, dtString},
    {u"!!Boolean"_s, dtString},
    {u"!!Datentyp Aufzählung"_s, dtEnum},
    {u"!!Datentyp Aufzählungsliste"_s, dtEnumSet},
    {u"!!Datentyp Datum"_s, dtDate},
    {u"!!Datentyp Boolean"_s, dtBoolean},
}};

// An unknown kind counts as the first.
const FilterKindInfo &GetKindInfo(int kind)
{
    return FilterKinds[kind >= 0 && kind < FilterKindCount ? kind : fkNumeric];
}
} // namespace

QString GetFilterKindName(int kind)
{
    return TranslateWideText(GetKindInfo(kind).name);
}

QString GetFilterItemTypeName(int type)
{
    return TranslateWideText(type == fitRange ? u"!!Bereichsgrenzen"_s : u"!!Einzelwerte"_s);
}

quint16 GetFilterKindFieldTypes(int kind)
{
    // A single bit is set, and the narrowing keeps it only for field types 0 to 15; type 3, for
    // example, would give 8.
    return quint16(1 << GetKindInfo(kind).fieldType);
}

void TVakFilteritems::CopyItemsOfTable(TVakFilteritems &target, const QString &table) const
{
    // Collected apart first, so that target may be this object itself.
    std::vector<TVakFilterItem> items;
    std::copy_if(m_items.begin(), m_items.end(), std::back_inserter(items),
                 [&](const TVakFilterItem &item) { return item.Tabelle == table; });
    target.m_items = std::move(items);
}

bool TVakFilterTyp::IsValidValue(const QString &text) const
{
    switch (Art) {
    case fkNumeric:
        return IsInt64Text(text);
    case fkDate:
    case fkDateField:
        return IsCompactDate(text);
    default:
        return true;
    }
}

// Lists can have tens of thousands of values.
static void AppendMissing(QStringList &list, const QStringList &texts)
{
    QSet<QString> known(list.begin(), list.end());
    for (const QString &text : texts) {
        // A grown set shows that the text was new. This drops repeats within texts too: with "a"
        // known, the list "a", "b", "b" adds one "b".
        const qsizetype count = known.size();
        known.insert(text);
        if (known.size() > count)
            list.append(text);
    }
}

void TVakFilterTyp::AddValue(const QString &text)
{
    if (!FilterValue.contains(text) && IsValidValue(text))
        FilterValue.append(text);
}

void TVakFilterTyp::AddValues(const QStringList &texts)
{
    QStringList valid = texts;
    RemoveInvalidValues(valid);
    AppendMissing(FilterValue, valid);
}

void TVakFilterTyp::AddDefaultValue(const QString &text)
{
    if (!FilterPreValues.contains(text))
        FilterPreValues.append(text);
}

void TVakFilterTyp::AddDefaultValues(const QStringList &texts)
{
    AppendMissing(FilterPreValues, texts);
}

void TVakFilterTyp::AddHistoryValue(const QString &text)
{
    if (!FilterPreValues.contains(text) && !FilterLookupValues.contains(text) && IsRealFilterValue(text))
        FilterLookupValues.append(text);
}

void TVakFilterTyp::ResetToFirstDefault()
{
    if (!FilterCombo && !FilterComboLookup)
        return;
    // Emptied even when there is no default. An invalid first default also leaves no selection, as
    // AddValue drops it.
    FilterValue.clear();
    if (HasDefaultValues())
        AddValue(FilterPreValues.first());
}

void TVakFilterTyp::RemoveInvalidValues(QStringList &list) const
{
    list.removeIf([this](const QString &text) { return !IsValidValue(text); });
}

QString TVakFilterTyp::GetCaption(const QString &language) const
{
    const QString caption = FilterText.GetText(language);
    return caption.isEmpty() ? u'(' + Filtername + u')' : caption;
}

QString TVakFilterTyp::GetCaption(const QString &language, const QStringList &fallbackLanguages) const
{
    const QString caption = FilterText.GetTextWithFallback(language, fallbackLanguages);
    // The other overload finds no caption here either and so gives the name in brackets.
    return caption.isEmpty() ? GetCaption(language) : caption;
}

bool IsRealFilterValue(const QString &text)
{
    return !text.isEmpty() && text != TranslateWideText(u"!!<Kein>"_s) &&
           text != TranslateWideText(u"!!mehrere Werte"_s);
}

bool IsDateFilterKind(int kind)
{
    return kind == fkDate || kind == fkDateField;
}

bool IsSelectableFilterValue(int kind, const QString &value)
{
    // "20230229" has eight digits but is refused, since 2023 has no 29 February.
    if (IsDateFilterKind(kind))
        return value.size() == 8 && QDate::fromString(value, u"yyyyMMdd"_s).isValid();
    return kind != fkNumeric || (IsInt64Text(value) && !value.startsWith(u'-'));
}

void AttachFilterName(QObject *control, const QString &name)
{
    new TFilterNamenObject(control, name);
}

QString GetAttachedFilterName(const QObject *component)
{
    // Direct children come in the order they were added, so the last one is the latest. Names
    // attached to nested controls are not found.
    const auto names = component->findChildren<TFilterNamenObject *>(QString(), Qt::FindDirectChildrenOnly);
    return names.isEmpty() ? QString() : names.last()->filterName;
}
