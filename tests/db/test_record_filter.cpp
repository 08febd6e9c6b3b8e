/*
 * Checks how a set of criteria decides which database rows are kept, and how that set is stored,
 * loaded, reset to a preset and joined by a customer's filter. A criterion names table fields and
 * compares them with the selected values, either as a range or as a list of texts. Many values
 * that cannot be judged, such as a bound that is no number, let the row pass. The fixture gives
 * each test a configuration file in a temporary folder of its own.
 */
#include "db/record_filter.h"

#include "base/host_services.h"
#include "config/config_facade.h"
#include "db/plugin_filter.h"
#include "support/stored_temp_dir.h"

#include <gtest/gtest.h>

namespace
{
// Logic 0 keeps the rows that match and 1 drops them. The selected value stays empty, so the
// criterion has no effect until the caller sets one.
TVakFilterTyp SerialCriterion(quint8 kind = fkNumeric, int logic = 0)
{
    TVakFilterTyp criterion;
    criterion.Filtername = u"SNR"_s;
    criterion.Art = kind;
    criterion.FilterLogic = logic;
    criterion.FilterAktiv = true;
    criterion.Filteritems.Add(
        {.Tabelle = u"STRUKT"_s, .Von = u"S_FROM"_s, .Bis = u"S_TO"_s, .Art = kind, .Typ = fitRange});
    return criterion;
}

TVakFilterTyp TextCriterion(quint8 kind, int logic, const QStringList &values)
{
    TVakFilterTyp criterion;
    criterion.Filtername = u"TEXT"_s;
    criterion.Art = kind;
    criterion.FilterLogic = logic;
    criterion.FilterAktiv = true;
    criterion.FilterValue = values;
    // Without a Bis field and the range type, the one field is compared with the selected values.
    criterion.Filteritems.Add({.Tabelle = u"STRUKT"_s, .Von = u"S_TEXT"_s, .Art = kind});
    return criterion;
}

class RecordFilter : public testing::Test
{
protected:
    RecordFilter() { config.SetMainConfigFile(folder.Path(u"catalogue.cvk"_s), true); }

    // Declared before config and so destroyed after it: the folder is still there as long as
    // config exists.
    StoredTempDir folder;
    TVakConfigExe config;
};
} // namespace

TEST_F(RecordFilter, KeepsRowsWhoseRangeHoldsTheSerialNumber)
{
    // The values match FilterLogic, 0 to keep and 1 to drop.
    enum { Include, Exclude };
    // A bound of 0 or without text is open: 0 to 0 holds 345, while 400 to 0 still fails at its
    // lower bound. A12 is no number, so that row passes although 345 lies above 300. A negative
    // selection does not filter. The two longest numbers differ by one at the top of the 64-bit
    // range, where a double would make them equal. Enum fields ignore the range and count as a
    // match, so Exclude drops the row.
    const struct {
        quint8 kind;
        int logic;
        QString selected, from, to;
        bool passes;
    } cases[] = {
        {fkNumeric, Include, u"345"_s, u"100"_s, u"500"_s, true},
        {fkNumeric, Include, u"345"_s, u"400"_s, u"500"_s, false},
        {fkNumeric, Include, u"345"_s, u"0"_s, u"200"_s, false},
        {fkNumeric, Include, u"345"_s, u"400"_s, u"0"_s, false},
        {fkNumeric, Include, u"345"_s, u"0"_s, u"0"_s, true},
        {fkNumeric, Include, u"345"_s, u"345"_s, u"345"_s, true},
        {fkNumeric, Include, u"345"_s, u"400"_s, u""_s, false},
        {fkNumeric, Include, u"345"_s, u""_s, u"300"_s, false},
        {fkNumeric, Include, u"345"_s, u"A12"_s, u"300"_s, true},
        {fkNumeric, Include, u"345"_s, u""_s, u""_s, true},
        {fkNumeric, Include, u"-3"_s, u"400"_s, u"500"_s, true},
        {fkNumeric, Include, u"9223372036854775807"_s, u"1"_s, u"9223372036854775806"_s, false},
        {fkNumeric, Exclude, u"345"_s, u"100"_s, u"500"_s, false},
        {fkNumeric, Exclude, u"345"_s, u"400"_s, u"500"_s, true},
        {fkNumeric, Exclude, u"345"_s, u"100"_s, u""_s, true}, // half-open ranges know no exclusion
        {fkDate, Include, u"20240110"_s, u"20240101"_s, u"20240131"_s, true},
        {fkDate, Include, u"20240210"_s, u"20240101"_s, u"20240131"_s, false},
        {fkDate, Include, u"20240210"_s, u"20240100"_s, u"20240131"_s, true}, // no date
        {fkText, Include, u"345"_s, u"100"_s, u"500"_s, true},
        {fkText, Include, u"345"_s, u"1000"_s, u"2000"_s, false},
        {fkText, Exclude, u"345"_s, u"1000"_s, u"2000"_s, true},
        {fkText, Include, u"B"_s, u"A"_s, u""_s, true},
        {fkEnumField, Include, u"B"_s, u"X"_s, u"Z"_s, true},
        {fkEnumField, Exclude, u"B"_s, u"X"_s, u"Z"_s, false},
    };
    for (const auto &c : cases) {
        TVakFilter filter;
        // A filter put together by hand has to be marked as defined; loading one from a
        // configuration does that by itself.
        filter.Defined = true;
        filter.Add(SerialCriterion(c.kind, c.logic));
        // Set through the returned reference, so the change reaches the criterion inside the
        // filter.
        filter.GetFilterTyp(0).FilterValue = {c.selected};
        // The kind is a quint8, which a stream would print as a character, hence the int in the
        // message.
        EXPECT_EQ(filter.PassesFilter(u"STRUKT"_s, {{u"S_FROM"_s, c.from}, {u"S_TO"_s, c.to}}), c.passes)
            << int(c.kind) << ' ' << c.logic << ' ' << qPrintable(c.selected + u" in "_s + c.from + u'-' + c.to);
    }
}

TEST_F(RecordFilter, KeepsRowsWithOneOfTheSelectedTexts)
{
    enum { Include, Exclude };
    // A pattern is tied to the start of the text but not to its end: A? followed by C accepts
    // ABCD, and A* refuses BA. Text without wildcards must match exactly, including case. A stored
    // text is split at commas and semicolons, and one match is enough. An empty text passes, but
    // one made only of separators does not. Without a selection, or with an empty one, the row
    // passes, as does a stored text that is no number under a numeric criterion.
    const struct {
        quint8 kind;
        int logic;
        QStringList selected;
        QString stored;
        bool passes;
    } cases[] = {
        {fkText, Include, {u"A*"_s}, u"ABC"_s, true},
        {fkText, Include, {u"A*"_s}, u"A"_s, true},
        {fkText, Include, {u"A*"_s}, u"BA"_s, false},
        {fkText, Exclude, {u"A*"_s}, u"ABC"_s, false},
        {fkText, Exclude, {u"A*"_s}, u"BA"_s, true},
        {fkText, Include, {u"A?C"_s}, u"ABCD"_s, true},
        {fkText, Include, {u"a"_s}, u"A"_s, false},
        {fkText, Include, {u"X"_s, u"Y"_s}, u"Y"_s, true},
        {fkText, Exclude, {u"X"_s, u"Y"_s}, u"Y"_s, false},
        {fkText, Include, {u"Y"_s}, u"X, Y"_s, true},
        {fkText, Include, {u"Y"_s}, u"X;Z"_s, false},
        {fkText, Include, {u"Y"_s}, u", ;"_s, false},
        {fkText, Include, {u"Y"_s}, u""_s, true},
        {fkText, Include, {}, u"X"_s, true},
        {fkText, Include, {u""_s}, u"X"_s, true},
        {fkEnumSetField, Include, {u"Y"_s}, u"<SOE>X</SOE><SOE>Y</SOE>"_s, true},
        {fkEnumSetField, Include, {u"Z"_s}, u"<SOE>X</SOE><SOE>Y</SOE>"_s, false},
        {fkNumeric, Include, {u"7"_s}, u"7"_s, true},
        {fkNumeric, Include, {u"7"_s}, u"8"_s, false},
        {fkNumeric, Exclude, {u"7"_s}, u"7"_s, false},
        {fkNumeric, Include, {u"7"_s}, u"eight"_s, true},
    };
    for (const auto &c : cases) {
        TVakFilter filter;
        filter.Defined = true;
        filter.Add(TextCriterion(c.kind, c.logic, c.selected));
        EXPECT_EQ(filter.PassesFilter(u"STRUKT"_s, {{u"S_TEXT"_s, c.stored}}), c.passes)
            << int(c.kind) << ' ' << c.logic << ' ' << qPrintable(c.selected.join(u'|') + u" in "_s + c.stored);
    }
}

// Rows of different queries have their fields in other places, and criteria change between two reads.
TEST_F(RecordFilter, FollowsChangedCriteriaAndOtherFieldOrders)
{
    TVakFilter filter;
    filter.Defined = true;
    filter.Add(TextCriterion(fkText, 0, {u"X"_s}));
    const auto passes = [&](const TVakRecord &record) { return filter.PassesFilter(u"STRUKT"_s, record); };
    EXPECT_FALSE(passes({{u"S_TEXT"_s, u"Y"_s}, {u"S_OTHER"_s, u"X"_s}}));
    // S_TEXT has moved to second place. If the position from the row before were reused, the Y of
    // S_OTHER would be compared and the row lost.
    EXPECT_TRUE(passes({{u"S_OTHER"_s, u"Y"_s}, {u"S_TEXT"_s, u"X"_s}}));
    // A row without the field cannot be judged and is kept.
    EXPECT_TRUE(passes({{u"S_OTHER"_s, u"Y"_s}}));
    // Changed in place after rows were already tested, so nothing prepared from the old selection
    // may be used for the next one.
    filter.GetFilterTyp(0).FilterValue = {u"Y"_s};
    EXPECT_TRUE(passes({{u"S_TEXT"_s, u"Y"_s}}));
    filter.FindByName(u"TEXT"_s)->FilterAktiv = false;
    EXPECT_TRUE(passes({{u"S_TEXT"_s, u"Z"_s}}));

    filter.FindByName(u"TEXT"_s)->FilterAktiv = true;
    TVakRecords records;
    // Only the two rows with exactly Y stay. Y1 goes, since a text without a wildcard does not
    // match as a beginning.
    for (const QString &text : {u"Y"_s, u"A"_s, u"Y1"_s, u"B"_s, u"Y"_s})
        records.Add({{u"S_TEXT"_s, text}});
    filter.FilterRecords(u"STRUKT"_s, records);
    EXPECT_EQ(records.Count(), 2);
}

TEST_F(RecordFilter, AlwaysKeepsTheRowOfTheAssemblyItself)
{
    TVakFilter filter;
    filter.Defined = true;
    TVakFilterTyp criterion = TextCriterion(fkText, 0, {u"X"_s});
    // The criterion now has an item for each of two tables, and only the one for the table in
    // question is applied.
    criterion.Filteritems.Add({.Tabelle = u"KATALOG"_s, .Von = u"K_WERK"_s, .Art = fkText});
    filter.Add(criterion);
    // Rows of KATALOG need their number and version fields. If one is missing an exception is
    // thrown, unlike a missing S_TEXT, which just lets the row pass.
    EXPECT_THROW(filter.PassesFilter(u"KATALOG"_s, {}), CVException);
    TVakRecord row = {{u"K_WERK"_s, u"Y"_s}, {u"K_VARI"_s, u"1"_s}, {u"K_SACH"_s, u"1"_s}, {u"K_VER"_s, u"A"_s}};
    EXPECT_THROW(filter.PassesFilter(u"KATALOG"_s, row), CVException);
    // Completes the row: K_VARI equals K_SACH and K_VER equals K_SVER, which marks the assembly
    // itself. It stays although its Y does not match the selected X.
    row.SetValue(u"K_SVER"_s, u"A"_s);
    EXPECT_TRUE(filter.PassesFilter(u"KATALOG"_s, row));
    // With another version it is an ordinary row, and the criterion drops it.
    row.SetValue(u"K_SVER"_s, u"B"_s);
    EXPECT_FALSE(filter.PassesFilter(u"KATALOG"_s, row));
}

TEST_F(RecordFilter, IsStoredInTheConfiguration)
{
    TVakFilter filter;
    filter.Add(SerialCriterion());
    filter.Add(TextCriterion(fkText, 1, {u"X"_s, u"Y"_s}));
    filter.GetFilterTyp(0).FilterText.SetText(u"DE"_s, u"Seriennummer"_s);
    // The second value is no number, so it does not come back for this numeric criterion.
    filter.GetFilterTyp(0).FilterValue = {u"345"_s, u"no number"_s};
    filter.GetFilterTyp(1).FilterHidden = true;
    filter.ImportFile = folder.Path(u"numbers.txt"_s);
    filter.SaveDefinitions(config);

    TVakFilter loaded;
    loaded.LoadFromConfig(config, nullptr);
    ASSERT_EQ(loaded.Count(), 2);
    EXPECT_TRUE(loaded.Defined);
    EXPECT_EQ(loaded.ImportFile, filter.ImportFile);
    // A caption is the text followed by the name in brackets. Without a text the bracketed name
    // takes its place, hence the doubled TEXT.
    EXPECT_EQ(loaded.GetFilterCaptions(u"DE"_s), (QStringList{u"Seriennummer (SNR)"_s, u"(TEXT) (TEXT)"_s}));
    EXPECT_EQ(loaded.GetFilterTyp(0).FilterValue, QStringList{u"345"_s});
    EXPECT_EQ(loaded.GetFilterTyp(1).FilterLogic, 1);
    EXPECT_TRUE(loaded.GetFilterTyp(1).FilterHidden);
    // The range 400 to 500 does not hold the loaded 345.
    EXPECT_FALSE(loaded.PassesFilter(u"STRUKT"_s, {{u"S_FROM"_s, u"400"_s}, {u"S_TO"_s, u"500"_s}}));
    // Y is excluded by logic 1, and being hidden does not stop the criterion from filtering.
    EXPECT_FALSE(loaded.PassesFilter(u"STRUKT"_s, {{u"S_TEXT"_s, u"Y"_s}}));

    // Loading again into the same object must clear what it held before, not only add what it
    // finds.
    config.DeleteKey(u"DATABASE\\SNRFilter"_s);
    loaded.LoadFromConfig(config, nullptr);
    EXPECT_FALSE(loaded.Defined);
    EXPECT_FALSE(loaded.IsFiltering());
}

TEST_F(RecordFilter, TellsWhenOtherCriteriaAreActive)
{
    TVakFilter filter;
    int changes = 0;
    filter.OnChange = [&](TVakFilter &) { ++changes; };
    // Stores four criteria with the given ones active and loads them into the same filter, which
    // has to compare its new state with the former one.
    const auto activate = [&](const QList<int> &indexes) {
        TVakFilter saved;
        for (int i = 0; i < 4; ++i) {
            TVakFilterTyp criterion;
            criterion.Filtername = QString::number(i);
            criterion.FilterAktiv = indexes.contains(i);
            saved.Add(criterion);
        }
        saved.SaveDefinitions(config);
        filter.LoadFromConfig(config, nullptr);
    };
    activate({});
    EXPECT_EQ(changes, 0);
    activate({0, 3});
    EXPECT_EQ(changes, 1);
    // As many criteria are active as before, and their indexes have the same sum, so comparing
    // counts or sums would miss the change.
    activate({1, 2});
    EXPECT_EQ(changes, 2);
    // The same set loaded again is no change.
    activate({1, 2});
    EXPECT_EQ(changes, 2);
}

TEST_F(RecordFilter, ReturnsToThePresetStateExceptForLockedCriteria)
{
    struct LockingHost : HostServices {
        QStringList GetHostValueList(const QString &name) override
        {
            // Other lists stay empty, so only the criterion called locked is protected.
            return name == "LockedFilter"_L1 ? QStringList{u"locked"_s} : QStringList();
        }
    };
    const auto former = HostServices::Install(std::make_unique<LockingHost>());
    const auto criterion = [](const QString &name, bool active, bool hidden, const QString &value) {
        TVakFilterTyp result;
        result.Filtername = name;
        result.Art = fkText;
        result.FilterAktiv = active;
        result.FilterHidden = hidden;
        result.FilterValue = {value};
        return result;
    };
    TVakFilter preset;
    // The one criterion that is active in the preset; the other three are stored as inactive.
    preset.Add(criterion(u"preset"_s, true, false, u"from the catalogue"_s));
    for (const QString &name : {u"open"_s, u"hidden"_s, u"locked"_s})
        preset.Add(criterion(name, false, false, {}));
    preset.SaveDefinitions(config);
    // Keys below USER go to a second file, apart from the main file with the preset.
    config.SetFileForKey(u"USER"_s, folder.Path(u"user.cvk"_s), true);

    TVakFilter filter;
    filter.Defined = true;
    // The opposite of the preset in every criterion: this one is off, the others are on, and all
    // have values of their own.
    filter.Add(criterion(u"preset"_s, false, false, u"mine"_s));
    filter.Add(criterion(u"open"_s, true, false, u"mine"_s));
    filter.Add(criterion(u"hidden"_s, true, true, u"mine"_s));
    filter.Add(criterion(u"locked"_s, true, false, u"mine"_s));
    // With both flags false only open and visible criteria return to the preset: preset is
    // switched on and open off, while hidden and locked stay active.
    filter.StoreUserState(&config, false, false);
    EXPECT_EQ(filter.GetActiveFilterNames(), (QStringList{u"preset"_s, u"hidden"_s, u"locked"_s}));
    EXPECT_EQ(filter.GetFilterTyp(0).FilterValue, QStringList{u"from the catalogue"_s});
    // With both flags true the hidden and the locked criterion are reset as well.
    filter.ApplyPresetState(&config, true, true);
    EXPECT_EQ(filter.GetActiveFilterNames(), QStringList{u"preset"_s});

    TVakFilter stored;
    // Gives the state written by StoreUserState. The later ApplyPresetState changed only the
    // filter in memory.
    stored.LoadFromConfig(config, nullptr);
    EXPECT_EQ(stored.GetActiveFilterNames(), (QStringList{u"preset"_s, u"hidden"_s, u"locked"_s}));
    HostServices::Install(nullptr);
}

TEST_F(RecordFilter, AsksTheFilterOfTheCustomer)
{
    struct CustomerFilter : TBasePluginFilterImplementation {
        CustomerFilter() { Tables = {u"MAT"_s}; }
        bool GetTableFilterFields(const QString &table, QStringList &fields) override
        {
            fields << table + ".M_MATNR"_L1;
            return true;
        }
        bool PassesRecord(const QString &, const TVakRecord &record, TVakDbsBase *) override
        {
            return record.Value(u"M_MATNR"_s) != "secret"_L1;
        }
    };
    // Holds only while no other test leaves a plugin filter installed, which is why this one
    // removes its own at the end.
    EXPECT_FALSE(PluginFilterExists());
    // The factory supplies no filter. The wrapper attached on loading already makes IsFiltering
    // true, but no fields are reported and every row passes.
    InstallPluginFilter([] { return nullptr; });
    TVakFilter filter;
    filter.LoadFromConfig(config, GetFilterWrapper());
    // The old entry shows that the list is replaced once a plugin answers, not extended.
    QStringList fields = {u"old"_s};
    EXPECT_TRUE(filter.IsFiltering());
    EXPECT_FALSE(GetPluginFilterFields(fields));
    EXPECT_TRUE(filter.PassesFilter(u"MAT"_s, {{u"M_MATNR"_s, u"secret"_s}}));

    // Registered after the filter was loaded, and still used by it, because the filter asks
    // through the wrapper.
    RegisterPluginFilterClass([] { return std::make_unique<CustomerFilter>(); });
    EXPECT_TRUE(GetPluginFilterFields(fields));
    EXPECT_EQ(fields, QStringList{u"MAT.M_MATNR"_s});
    EXPECT_FALSE(filter.PassesFilter(u"MAT"_s, {{u"M_MATNR"_s, u"secret"_s}}));
    EXPECT_TRUE(filter.PassesFilter(u"MAT"_s, {{u"M_MATNR"_s, u"4711"_s}}));
    // There are no criteria of its own, so without the plugin nothing is left to filter.
    filter.PluginFiltering = false;
    EXPECT_FALSE(filter.IsFiltering());
    RemovePluginFilter();
    RegisterPluginFilterClass(nullptr);
}
