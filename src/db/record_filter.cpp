/*
 * Lets each row through or drops it, by testing its fields against the values selected for the
 * active criteria and, where one is active, by asking the plug-in filter. LoadFromConfig joins
 * every criterion from two subtrees of the configuration, its definition and its state, which
 * belong together by index. PassesFilter then takes the tests of the row's table from m_tests, or
 * builds them from m_filters, lets them find the places of the fields and runs them. These tests
 * hold copies of the criteria, so whatever changes m_filters must also clear m_tests.
 */
#include "db/record_filter.h"

#include "db/db_base.h"

#include "base/host_services.h"
#include "base/number_date_text.h"
#include "base/paths.h"
#include "config/config_facade.h"
#include "db/model/enum_set.h"
#include "db/plugin_hooks.h"

namespace
{
// Equal in pairs in the row that stands for an assembly itself.
const std::array<QString, 4> HeaderFields = {u"K_VARI"_s, u"K_SACH"_s, u"K_VER"_s, u"K_SVER"_s};

// Nothing but this index ties a state to its definition: Filter2 below the one key goes with
// Filter2 below the other.
QString FilterKey(const QString &key, int index)
{
    return key + "\\Filter"_L1 + QString::number(index);
}

QString ItemKey(const QString &definitionKey, int index)
{
    return definitionKey + "\\Filteritems\\Item"_L1 + QString::number(index);
}

int ReadNumberAttribute(TVakConfig &config, const QString &key, const QString &name)
{
    return config.ReadAttribute(key, name).toInt(); // 0 for what is no number
}

// The other kinds, and unknown ones, are numbers.
bool IsTextKind(quint8 kind)
{
    // Dates are not listed here: ReadNumber turns them into numbers, so they are compared as such.
    return kind == fkText || kind == fkBoolean || kind == fkEnumField || kind == fkEnumSetField ||
           kind == fkBooleanField;
}

// Nothing for what is no number or date of the criterion's kind.
std::optional<qint64> ReadNumber(const QString &text, quint8 kind)
{
    const bool isDate = kind == fkDate || kind == fkDateField;
    // The form is tested first, since toLongLong alone would also take a sign or surrounding
    // blanks.
    if (isDate ? !IsCompactDate(text) : !IsDigitChars(text))
        return std::nullopt;
    bool ok = false;
    const qint64 number = text.toLongLong(&ok);
    // An empty text, or a number too large for qint64, ends here as no number.
    return ok ? std::optional(number) : std::nullopt;
}

// A limit of 0 is open; one below 0 opens the whole range.
bool InRange(qint64 lower, qint64 value, qint64 upper)
{
    // This has to come first: two equal limits further down demand exactly that value, so 0 to 0
    // would only hold 0.
    if (lower == 0 && upper == 0)
        return true;
    if ((lower == 0 && upper > 0 && value > upper) || (lower > 0 && upper == 0 && value < lower))
        return false;
    // Equal limits hold one value. From 100 to 200, 150 is inside and 250 is not; a reversed range
    // such as 200 to 100 holds nothing.
    return (lower != upper || value == lower) && (lower <= 0 || upper <= 0 || (lower <= value && value <= upper));
}

// What one item of a criterion asks of a row.
class ItemTest
{
public:
    ItemTest(const TVakFilterTyp &criterion, const TVakFilterItem &item)
        : m_kind(criterion.Art), m_type(item.Typ), m_exclude(criterion.FilterLogic == 1)
    {
        for (const QString &text : criterion.FilterValue) {
            // A selected text that is no number is marked by -1. It must not drop rows by a
            // comparison that makes no sense, so the number tests treat it as fitting.
            const qint64 number = ReadNumber(text, m_kind).value_or(-1);
            m_values.push_back({text, number});
            if (HasWildcards(text))
                m_masks << text;
            else
                m_texts << text;
            if (number >= 0)
                m_numbers << number;
            else
                m_fitsEveryNumber = true;
        }
    }

    // The values of the item's fields; null when the row has no such field.
    bool Passes(const QString *from, const QString *to) const
    {
        // The kind of the criterion chooses between text and number, the type of the item between
        // one field and a pair of limits.
        const bool isText = IsTextKind(m_kind);
        switch (m_type) {
        case fitSingleValues:
            return !from || (isText ? PassesText(*from) : PassesNumber(*from));
        case fitRange:
            // An empty limit counts like a missing field, so the range is open on that side. With
            // both sides open the row passes without a look at the selected values.
            if (from && from->isEmpty())
                from = nullptr;
            if (to && to->isEmpty())
                to = nullptr;
            return (!from && !to) || (isText ? PassesTextRange(from, to) : PassesNumberRange(from, to));
        default:
            // An item of an unknown type drops the row, whatever its fields hold.
            return false;
        }
    }

private:
    struct SelectedValue {
        QString text;
        qint64 number; // below 0 it fits every row
    };

    // To include a row, one value must fit; to exclude none, each must.
    template <typename Fits>
    bool Decide(Fits fits) const
    {
        // The negation for an exclusion is the task of the given test, not of this method. If 5
        // and 9 are excluded, a row from 1 to 6 fails at 5, and that 9 lies outside does not save
        // it.
        return m_exclude ? std::all_of(m_values.begin(), m_values.end(), fits)
                         : std::any_of(m_values.begin(), m_values.end(), fits);
    }

    bool PassesNumber(const QString &text) const
    {
        // The numbers are compared, not their texts, so a stored 0012 matches a selected 12. A
        // stored text that is no number cannot be judged and passes.
        const std::optional<qint64> number = ReadNumber(text, m_kind);
        if (!number)
            return true;
        const bool matches = m_numbers.contains(*number);
        // An unreadable selected value lets every row in when including, but has no effect when
        // excluding.
        return m_exclude ? !matches : matches || m_fitsEveryNumber;
    }

    bool PassesNumberRange(const QString *from, const QString *to) const
    {
        const std::optional<qint64> lower = from ? ReadNumber(*from, m_kind) : std::nullopt;
        const std::optional<qint64> upper = to ? ReadNumber(*to, m_kind) : std::nullopt;
        // A limit that is filled but unreadable makes the whole range undecidable, so the row
        // passes.
        if ((from && !lower) || (to && !upper))
            return true;
        return Decide([&](const SelectedValue &value) {
            if (value.number < 0)
                return true;
            // With one limit alone the comparison is not turned round for an exclusion;
            // PassesTextRange does the same. Here at least one limit is there, as Passes has
            // already let go the rows without any.
            if (!upper)
                return value.number >= *lower;
            if (!lower)
                return value.number <= *upper;
            // The comparison with m_exclude turns the result round when excluding: for a row from
            // 100 to 200, a selected 150 passes when included and fails when excluded. A limit
            // that is stored as 0, unlike an empty one, gets here and is treated as open by
            // InRange.
            return InRange(*lower, value.number, *upper) != m_exclude;
        });
    }

    bool PassesText(const QString &stored) const
    {
        // A stored set is first written as a list, so that its members are tested one by one
        // below.
        const QString text = m_kind == fkEnumSetField ? SoeValuesToCommaText(stored) : stored;
        if (!HasListSeparator(text))
            return MatchesValues(text);
        QString list = text;
        // One part that passes is enough, also when excluding: with A excluded, "A;B" passes
        // because of B, while "A" alone fails. A list without any filled part drops the row.
        for (const QString &part : list.replace(u',', u';').split(u';')) {
            const QString trimmed = TrimText(part);
            if (!trimmed.isEmpty() && MatchesValues(trimmed))
                return true;
        }
        return false;
    }

    bool MatchesValues(const QString &text) const
    {
        // A row that says nothing in this field is not restricted by it, whether values are
        // included or excluded.
        if (text.isEmpty())
            return true;
        // The set answers at once, however many values are selected; the masks are only tried one
        // after another when it has no match.
        const bool matches = m_texts.contains(text) || std::ranges::any_of(m_masks, [&](const QString &mask) {
                                 return MatchesWildcard(text, mask, 0, false);
                             });
        return m_exclude ? !matches : matches || m_texts.contains(QString()); // an empty value fits every row
    }

    // Either limit may be null here, but not both.
    bool PassesTextRange(const QString *from, const QString *to) const
    {
        // Enumerations and Booleans have no order.
        if (m_kind != fkText && m_kind != fkBoolean)
            return !(m_exclude && from && to);
        // Texts are compared letter by letter, not by their numeric value: a selected "10" lies
        // between "1" and "5". The result is turned round for an exclusion only when both limits
        // are there.
        return Decide([&](const SelectedValue &value) {
            const bool aboveLower = !from || CompareTextOrdinal(value.text, *from) >= 0;
            const bool belowUpper = !to || CompareTextOrdinal(value.text, *to) <= 0;
            return (aboveLower && belowUpper) != (m_exclude && from && to);
        });
    }

    quint8 m_kind;
    quint8 m_type;
    bool m_exclude;
    std::vector<SelectedValue> m_values; // for ranges
    // For single values, of which there can be tens of thousands.
    QSet<QString> m_texts;
    // Selected values with wildcards, which a look-up in m_texts could not find.
    QStringList m_masks;
    QSet<qint64> m_numbers;
    bool m_fitsEveryNumber = false;
};
} // namespace

// All that is tested in the rows of one table.
class TVakFilter::TableTests
{
public:
    TableTests(const TVakFilter &filter, const QString &table) : m_isKatalog(table == "KATALOG"_L1)
    {
        // Goes by name, so of several criteria with the same name the first one supplies the
        // tests.
        for (const QString &name : filter.GetActiveFilterNames()) {
            const TVakFilterTyp &criterion = filter.m_filters[filter.IndexOfName(name)];
            // Without this an including criterion for which nothing is selected would drop the
            // rows, as no value could fit.
            if (criterion.FilterValue.isEmpty())
                continue;
            // The items of all criteria go into one list, and a row has to pass each of them. A
            // table that no item names gets an empty list, which lets its rows through.
            for (const TVakFilterItem &item : criterion.Filteritems) {
                if (item.Tabelle == table)
                    m_items.push_back(
                        {ItemTest(criterion, item), UpperCaseFieldName(item.Von), UpperCaseFieldName(item.Bis)});
            }
        }
    }

    // To be called before the others. The rows of one result share their names, so that fields are looked up once.
    void FindFields(const TVakRecord &record)
    {
        // Only the shared storage is compared, not the names themselves, which is quick enough for
        // every row. As m_names holds on to that storage, it cannot be freed and used again for
        // other names.
        if (!m_names.isEmpty() && m_names.isSharedWith(record.Names()))
            return;
        // Stays empty until all places are found: if a missing field raises below, the next call
        // starts anew instead of working with half of the places.
        m_names.clear();
        for (Item &item : m_items) {
            item.fromPlace = record.IndexOfField(item.fromField);
            item.toPlace = record.IndexOfField(item.toField);
        }
        if (m_isKatalog) {
            for (size_t i = 0; i < HeaderFields.size(); ++i) {
                record.FieldByName(HeaderFields[i], true); // raises when it is missing
                m_headerPlaces[i] = record.IndexOfField(HeaderFields[i]);
            }
        }
        m_names = record.Names();
    }

    // Whether the row stands for its assembly itself.
    bool IsHeaderRow(const TVakRecord &record) const
    {
        // The table is asked first, as the places are only filled for KATALOG. A row counts when
        // K_VARI equals K_SACH and K_VER equals K_SVER.
        const QStringList &values = record.Values();
        return m_isKatalog && values[m_headerPlaces[0]] == values[m_headerPlaces[1]] &&
               values[m_headerPlaces[2]] == values[m_headerPlaces[3]];
    }

    bool Pass(const TVakRecord &record) const
    {
        // A place below 0 becomes null, which ItemTest takes for a missing field. The pointers
        // lead into the record and are not kept beyond the test.
        const auto value = [&](int place) { return place < 0 ? nullptr : &record.Values().at(place); };
        return std::all_of(m_items.begin(), m_items.end(), [&](const Item &item) {
            return item.test.Passes(value(item.fromPlace), value(item.toPlace));
        });
    }

private:
    struct Item {
        ItemTest test;
        QString fromField;
        QString toField;
        int fromPlace = -1;
        int toPlace = -1;
    };

    const bool m_isKatalog;
    std::vector<Item> m_items;
    std::array<int, 4> m_headerPlaces = {};
    QStringList m_names; // of the records that the places hold for
};

// Both are defined here because the map owns TableTests, whose full type is known only in this
// file.
TVakFilter::TVakFilter() = default;
TVakFilter::~TVakFilter() = default;

void TVakFilter::LoadFromConfig(TVakConfig &config, TPluginApiWrapper *wrapper, const QString &stateKey)
{
    // Kept as text, because Defined is derived from it at the end.
    const QString count = config.ReadAttribute(Settings::filterKey, u"Count"_s);
    // Everything is collected in local lists first, so the present criteria stay usable until the
    // new ones are complete.
    std::vector<TVakFilterTyp> filters;
    QList<int> active;
    for (int i = 0; i < count.toInt(); ++i) {
        const QString definition = FilterKey(Settings::filterKey, i);
        const QString state = FilterKey(stateKey, i);
        TVakFilterTyp criterion;
        criterion.Filtername = config.ReadString(definition + "\\Filtername"_L1);
        criterion.FilterLogic = config.ReadInteger(definition + "\\FilterLogic"_L1, 0);
        criterion.FilterAktiv = config.ReadBool(state + "\\FilterAktiv"_L1, false);
        criterion.FilterHidden = config.ReadBool(state + "\\FilterHidden"_L1, false);
        if (criterion.FilterAktiv)
            active.append(i);
        criterion.Art = quint8(ReadNumberAttribute(config, definition, u"Art"_s));
        config.ReadMultiSprache(definition + "\\FilterText"_L1, criterion.FilterText);
        criterion.FilterValue = config.ReadStringList(state + "\\FilterValue"_L1);
        criterion.FilterPreValues = config.ReadStringList(state + "\\FilterPreValues"_L1);
        // The proposals stored with the state come first and those of the definition are added to
        // them. This must precede the check below, which covers both.
        criterion.AddDefaultValues(config.ReadStringList(definition + "\\FilterPreValues"_L1));
        criterion.FilterLookupValues = config.ReadStringList(state + "\\FilterLookupValues"_L1);
        for (QStringList *values : {&criterion.FilterValue, &criterion.FilterPreValues, &criterion.FilterLookupValues})
            criterion.RemoveInvalidValues(*values);
        criterion.FilterCombo = config.ReadBool(definition + "\\FilterCombo"_L1, false);
        criterion.FilterComboLookup = config.ReadBool(definition + "\\FilterComboLookup"_L1, false);

        const int itemCount = ReadNumberAttribute(config, definition + "\\Filteritems"_L1, u"Count"_s);
        for (int k = 0; k < itemCount; ++k) {
            const QString key = ItemKey(definition, k);
            TVakFilterItem item;
            item.Name = config.ReadAttribute(key, u"Name"_s);
            item.Tabelle = config.ReadAttribute(key, u"Tabelle"_s);
            item.Von = config.ReadAttribute(key, u"Von"_s);
            item.Bis = config.ReadAttribute(key, u"Bis"_s);
            item.Typ = quint8(ReadNumberAttribute(config, key, u"Typ"_s));
            item.Art = quint8(ReadNumberAttribute(config, key, u"Art"_s));
            config.ReadMultiSprache(key + "\\FilterText"_L1, item.FilterText);
            criterion.Filteritems.Add(item);
        }
        filters.push_back(std::move(criterion));
    }
    // Without criteria, ImportFile keeps its former value; Clear does not touch it either.
    if (!filters.empty()) {
        const QString folder = ExtractPathUpToDelimiter(config.GetMainConfigFile(), u"\\"_s);
        ImportFile = config.ReadFileName(stateKey + "\\FilterImport"_L1, StripTrailingDelimiters(folder));
    }

    // Clear also sets Defined to false and drops the old tests, so it has to run before the new
    // values are set.
    Clear();
    m_filters = std::move(filters);
    m_wrapper = wrapper;
    m_authoringMode = config.GetPelmarIstRunning();
    Modified = false;
    Defined = !count.isEmpty() && count != "0"_L1;
    // Indices are compared, not values: if 0 and 2 were active and still are, nothing is fired,
    // even when other values are selected. It comes last so that the handler finds the new state
    // complete.
    if (std::exchange(m_activeWhenLoaded, active) != active && OnChange)
        OnChange(*this);
}

void TVakFilter::SaveDefinitions(TVakConfig &config)
{
    ConfigCache cache(config);
    // Deleting first keeps criteria and items beyond the new counts from staying behind.
    config.DeleteKey(Settings::filterKey);
    config.WriteIntegerAttribute(Settings::filterKey, u"Count"_s, Count());
    for (int i = 0; i < Count(); ++i) {
        const TVakFilterTyp &criterion = m_filters[i];
        const QString key = FilterKey(Settings::filterKey, i);
        config.WriteString(key + "\\Filtername"_L1, criterion.Filtername);
        config.WriteInteger(key + "\\FilterLogic"_L1, criterion.FilterLogic);
        config.WriteBool(key + "\\FilterCombo"_L1, criterion.FilterCombo);
        config.WriteBool(key + "\\FilterComboLookup"_L1, criterion.FilterComboLookup);
        // The list also holds what LoadFromConfig took from the state, so those proposals become
        // part of the definition.
        config.WriteStringList(key + "\\FilterPreValues"_L1, criterion.FilterPreValues);
        config.WriteMultiSprache(key + "\\FilterText"_L1, criterion.FilterText);
        config.WriteIntegerAttribute(key, u"Art"_s, criterion.Art);
        config.WriteIntegerAttribute(key + "\\Filteritems"_L1, u"Count"_s, criterion.Filteritems.Count());
        for (int k = 0; k < criterion.Filteritems.Count(); ++k) {
            const TVakFilterItem &item = criterion.Filteritems.GetItem(k);
            const QString itemKey = ItemKey(key, k);
            config.WriteAttribute(itemKey, u"Name"_s, item.Name);
            config.WriteMultiSprache(itemKey + "\\FilterText"_L1, item.FilterText);
            config.WriteAttribute(itemKey, u"Tabelle"_s, item.Tabelle);
            config.WriteAttribute(itemKey, u"Von"_s, item.Von);
            config.WriteAttribute(itemKey, u"Bis"_s, item.Bis);
            config.WriteIntegerAttribute(itemKey, u"Typ"_s, item.Typ);
            config.WriteIntegerAttribute(itemKey, u"Art"_s, item.Art);
        }
    }
    // The state has to follow the definitions: if the first criterion was removed, the old state
    // of Filter1 would otherwise belong to the criterion that is now Filter1.
    SaveStateToConfig(config, Settings::filterStateKey);
    cache.Finish();
}

void TVakFilter::SaveStateToConfig(TVakConfig &config, const QString &stateKey)
{
    ConfigCache cache(config);
    config.DeleteKey(stateKey);
    config.WriteFileName(stateKey + "\\FilterImport"_L1, ImportFile);
    // No count is written here, since LoadFromConfig takes it from the definitions.
    for (int i = 0; i < Count(); ++i) {
        const TVakFilterTyp &criterion = m_filters[i];
        const QString key = FilterKey(stateKey, i);
        config.WriteBool(key + "\\FilterAktiv"_L1, criterion.FilterAktiv);
        config.WriteBool(key + "\\FilterHidden"_L1, criterion.FilterHidden);
        config.WriteStringList(key + "\\FilterValue"_L1, criterion.FilterValue);
        config.WriteStringList(key + "\\FilterPreValues"_L1, criterion.FilterPreValues);
        config.WriteStringList(key + "\\FilterLookupValues"_L1, criterion.FilterLookupValues);
    }
    if (!config.WriteVariant.isEmpty())
        config.MarkVariantKeyValid(stateKey, config.WriteVariant);
    cache.Finish();
}

void TVakFilter::StoreUserState(TVakConfig *config, bool resetAll, bool ignoreLocks)
{
    // Without criteria a state that is already stored is left as it is, instead of being replaced
    // by an empty one.
    if (!Defined)
        return;
    // Works in memory first, so with a null config the criteria are reset but nothing is written.
    ApplyPresetState(config, resetAll, ignoreLocks);
    if (config)
        SaveStateToConfig(*config, Settings::filterStateKey);
}

void TVakFilter::ApplyPresetState(TVakConfig *config, bool resetAll, bool ignoreLocks)
{
    // Without the user's file the same key gives what the catalogue's own configuration presets.
    TVakFilter preset;
    const QString userFile = u"USER"_s;
    // In authoring mode, without a config or when the file cannot be disabled, preset stays empty
    // and the criteria below are only switched off.
    if (config && !config->GetPelmarIstRunning() && config->SetFileDisabled(userFile, true)) {
        // Enables the user's file again even if loading raises; otherwise later reads would miss
        // it.
        const auto enable = qScopeGuard([&] { config->SetFileDisabled(userFile, false); });
        preset.LoadFromConfig(*config, nullptr, Settings::filterStateKey);
    }
    const QStringList locked =
        ignoreLocks ? QStringList() : HostServices::Current().GetHostValueList(u"LockedFilter"_s);
    for (TVakFilterTyp &criterion : m_filters) {
        // A locked criterion keeps both its values and whether it is active.
        if (locked.contains(criterion.Filtername))
            continue;
        // A hidden criterion stays active unless everything is reset. Its values can still be
        // replaced by a preset below.
        if (resetAll || !criterion.FilterHidden)
            criterion.FilterAktiv = false;
        const auto isPreset = [&](const TVakFilterTyp &other) {
            return other.FilterAktiv && other.Filtername == criterion.Filtername;
        };
        const auto found = std::find_if(preset.m_filters.begin(), preset.m_filters.end(), isPreset);
        // Only an active preset replaces the values. A criterion without one keeps its selected
        // values, though it may now be inactive.
        if (found != preset.m_filters.end()) {
            criterion.FilterValue = found->FilterValue;
            criterion.FilterAktiv = true;
        }
    }
    // The loop changes the criteria directly, not by GetFilterTyp, so the tests are dropped here.
    // OnChange is not fired.
    m_tests.clear();
}

void TVakFilter::Add(const TVakFilterTyp &typ)
{
    m_filters.push_back(typ);
    m_tests.clear();
}

void TVakFilter::Clear()
{
    Defined = false;
    m_filters.clear();
    m_tests.clear();
}

TVakFilter::TableTests &TVakFilter::GetTests(const QString &table) const
{
    // Tables without any tests get an entry too, so they are not worked out again for each row.
    std::unique_ptr<TableTests> &tests = m_tests[table];
    if (!tests)
        tests = std::make_unique<TableTests>(*this, table);
    return *tests;
}

bool TVakFilter::PassesFilter(const QString &table, const TVakRecord &record) const
{
    const bool askPlugin = PluginFilterActive();
    // The usual way out when nothing filters, before any field is looked up.
    if (!askPlugin && !HasActiveFilter())
        return true;
    TableTests &tests = GetTests(table);
    tests.FindFields(record);
    // The header row is let through before the plug-in or a criterion is asked, so neither can
    // hide an assembly by its own row. Other rows need the consent of both.
    return tests.IsHeaderRow(record) || ((!askPlugin || m_wrapper->PassesFilter(table, record)) && tests.Pass(record));
}

void TVakFilter::FilterRecords(const QString &table, TVakRecords &records) const
{
    // Moves the records that stay to the front in their old order; what is left behind them is no
    // longer of use.
    const auto end = std::remove_if(records.begin(), records.end(),
                                    [&](const TVakRecord &record) { return !PassesFilter(table, record); });
    // The number is taken before the first deletion, as the iterators may not survive it. Of 10
    // records with 7 kept, those at 9, 8 and 7 are deleted.
    for (auto dropped = records.end() - end; dropped > 0; --dropped)
        records.Delete(records.Count() - 1);
}

bool TVakFilter::HasActiveFilter() const
{
    // An active criterion counts even when no value is selected for it; its rows then pass in
    // TableTests.
    return Defined && std::any_of(m_filters.begin(), m_filters.end(),
                                  [](const TVakFilterTyp &criterion) { return criterion.FilterAktiv; });
}

bool TVakFilter::HasActiveVisibleFilter() const
{
    return Defined && std::any_of(m_filters.begin(), m_filters.end(), [this](const TVakFilterTyp &criterion) {
               return criterion.FilterAktiv && (m_authoringMode || !criterion.FilterHidden);
           });
}

bool TVakFilter::PluginFilterActive() const
{
    return PluginFiltering && m_wrapper && m_wrapper->IsFilterActive();
}

bool TVakFilter::AllHidden() const
{
    // Also true when there is not a single criterion.
    return !Defined || std::all_of(m_filters.begin(), m_filters.end(),
                                   [](const TVakFilterTyp &criterion) { return criterion.FilterHidden; });
}

QStringList TVakFilter::GetFilteredFields(TVakConfig &config, const QStringList &tables) const
{
    if (!IsFiltering())
        return {};
    const auto description = config.GetDataBaseDescription();
    QStringList fields;
    const auto add = [&](const QString &table, const QString &field) {
        // Names that the database description does not know are left out, so the result can be
        // used as a list of real fields.
        if (!field.isEmpty() && tables.contains(table) && description->FindField(table, field))
            fields.append(table + u'.' + field);
    };
    for (const TVakFilterTyp &criterion : m_filters) {
        if (!criterion.FilterAktiv)
            continue;
        for (const TVakFilterItem &item : criterion.Filteritems) {
            add(item.Tabelle, item.Von);
            // Single values often name one field twice; it is listed once for each item. Different
            // items can still repeat it.
            if (item.Bis != item.Von)
                add(item.Tabelle, item.Bis);
        }
    }
    if (PluginFilterActive()) {
        for (int plugin = 0; plugin < m_wrapper->GetPluginCount(); ++plugin) {
            QStringList names;
            m_wrapper->GetFilterFields(plugin, names);
            // Split at the first dot. A name without a dot gives an empty field, which add passes
            // over.
            for (const QString &name : names)
                add(name.section(u'.', 0, 0), name.section(u'.', 1));
        }
    }
    return fields;
}

bool TVakFilter::FiltersTable(TVakConfig &config, const QString &table) const
{
    return !GetFilteredFields(config, {table}).isEmpty();
}

TVakFilterTyp &TVakFilter::GetFilterTyp(int index)
{
    // The caller may write through the reference, so the tests are dropped beforehand. Do not keep
    // it: a later change through it goes unnoticed, and Add or a new load can make it invalid.
    m_tests.clear();
    return m_filters.at(index);
}

TVakFilterTyp *TVakFilter::FindByName(const QString &name)
{
    const int index = IndexOfName(name);
    return index < 0 ? nullptr : &GetFilterTyp(index);
}

int TVakFilter::IndexOfName(const QString &name) const
{
    const auto found = std::find_if(m_filters.begin(), m_filters.end(),
                                    [&](const TVakFilterTyp &criterion) { return criterion.Filtername == name; });
    return found == m_filters.end() ? -1 : int(found - m_filters.begin());
}

QString TVakFilter::NameAt(int index) const
{
    // Unlike GetFilterTyp, which raises, a wrong index gives an empty name.
    return index >= 0 && index < Count() ? m_filters[index].Filtername : QString();
}

QStringList TVakFilter::GetActiveFilterNames() const
{
    // Hidden criteria are included, and Defined is not asked, unlike in HasActiveFilter.
    QStringList names;
    for (const TVakFilterTyp &criterion : m_filters) {
        if (criterion.FilterAktiv && !names.contains(criterion.Filtername))
            names.append(criterion.Filtername);
    }
    return names;
}

QString TVakFilter::GetFilterCaption(const QString &name, const QString &language) const
{
    const int index = IndexOfName(name);
    return index < 0 ? QString() : m_filters[index].GetCaption(language);
}

QStringList TVakFilter::GetFilterCaptions(const QString &language) const
{
    // One caption for each criterion, active or not, in the order of m_filters, so a place in this
    // list is also the index for GetFilterTyp.
    QStringList captions;
    for (const TVakFilterTyp &criterion : m_filters)
        captions.append(criterion.GetCaption(language) + " ("_L1 + criterion.Filtername + u')');
    return captions;
}

bool PassesDisplayFilter(TVakDbsBase &database, const QString &table, const TVakRecord &record)
{
    return database.GetFilter().PassesFilter(table, record);
}

void ApplyDisplayFilter(TVakDbsBase &database, const QString &table, TVakRecords &records)
{
    database.GetFilter().FilterRecords(table, records);
}
