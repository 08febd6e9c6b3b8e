/*
 * Decides which published updates a catalogue takes, already has, needs next or needs once more.
 * ReadUpdateState gathers what is known of the catalogue in an UpdateState, and the searches put
 * their questions about single updates to its Accepts and Has. The order of the list counts as the
 * order of installation, so the searches go through it by index and return numbers in that order.
 * HasUnsentChanges uses the same state to find the newest data update that a medium would take,
 * and then looks for rows that were written later.
 */
#include "media/updates/update_plan.h"

#include "base/paths.h"
#include "catalog/viewer_start.h"
#include "config/config_facade.h"
#include "config/user_folder.h"
#include "db/database_setup.h"
#include "dbbackends/database_settings.h"
#include "media/updates/update_order.h"

namespace
{
// Has looks up the time of an update by these keys. A type without an entry, such as sync, gets an
// empty time, so that an update with a content time counts as present only through its number in
// the installed list.
const QHash<QString, Setting<QString>> contentTimes = {{UpdateTypes::data, Settings::mediumDataTime},
                                                       {UpdateTypes::prices, Settings::mediumPricesTime},
                                                       {UpdateTypes::configuration, Settings::mediumSettingsTime},
                                                       {UpdateTypes::program, Settings::mediumProgramTime}};

// What an update writes: the documents of a language, programs, or the catalogue. Prices come with data, too, and
// settings tell how both are read.
QString GetArea(const TVakUpdateItem &update)
{
    // The last two characters of the number are the language: 00012DE gives DE. Packages of one
    // language thus replace each other and leave those of other languages alone.
    if (update.Typ == UpdateTypes::documents)
        return update.UpdNr.right(2);
    const bool isCatalogue = update.Typ == UpdateTypes::prices || update.Typ == UpdateTypes::configuration;
    return isCatalogue ? UpdateTypes::data : update.Typ;
}

template <typename Condition>
QStringList FindNumbers(const TVakUpdates &updates, int first, const Condition &condition)
{
    QStringList numbers;
    for (int i = first; i < updates.Count(); ++i) {
        if (condition(updates.Items(i)))
            numbers << updates.Items(i).UpdNr;
    }
    return numbers;
}
} // namespace

bool UpdateState::Accepts(const TVakUpdateItem &update) const
{
    // Only data updates are tested for their part, which is in the third extra column. Where that
    // column is missing, value(2) is empty and the test is passed.
    const QString otherPart = update.Typ == UpdateTypes::data ? update.ExtCols.value(2) : QString();
    // Those of a stick are also for media with the same machines and all documents, but not the other way round.
    if (!otherPart.isEmpty() && otherPart != part && otherPart + u";0"_s != part)
        return false;
    return identifier.isEmpty() || identifier == "QVD"_L1 ||
           identifier.compare(update.Katalogkennung, Qt::CaseInsensitive) == 0;
}

bool UpdateState::Has(const TVakUpdateItem &update) const
{
    // Documents have no time of their own and are measured by that of the data.
    const QString type = update.Typ == UpdateTypes::documents ? UpdateTypes::data : update.Typ;
    const QString time = contentTime.value(type);
    // Times are compared as text, so their format must sort by age. An equal time counts as
    // present, and a number in the installed list is enough whatever the time says.
    return installed.contains(update.UpdNr) || time == ContentTime::always || update.GetContentTime() <= time;
}

bool HasOwnData(TVakConfig &config)
{
    QString data = config.Read(Settings::h2DataFolder);
    return !IsOnDatabaseServer(config) && StripBaseDirectory(UniExtractFileDir(config.GetMainConfigFile()), data);
}

UpdateState ReadUpdateState(TVakConfig &config)
{
    const bool isMedium = UserFolder::IsMedium(config);
    const bool hasData = isMedium && HasOwnData(config);
    UpdateState state{.identifier = config.GetKennung(false),
                      .part = GetCataloguePart(config),
                      .installed = config.Read(Settings::installedUpdates)};
    for (const auto &[type, setting] : contentTimes.asKeyValueRange()) {
        const bool isData = type == UpdateTypes::data || type == UpdateTypes::prices;
        // Outside a medium each of these types gets the time that covers every update. A medium
        // whose data lie elsewhere gets it for data and prices alone, and keeps its real times for
        // configuration and program.
        state.contentTime.insert(type, (isData ? hasData : isMedium) ? config.Read(setting) : ContentTime::always);
    }
    return state;
}

bool BringTheSame(const TVakUpdateItem &a, const TVakUpdateItem &b)
{
    return GetArea(a) == GetArea(b);
}

int FindNextUpdate(const TVakUpdates &updates, const UpdateState &state, const QStringList &wanted)
{
    for (int i = 0; i < updates.Count(); ++i) {
        // The first match in the list wins, not the first in wanted, so that updates are installed
        // in list order. Wanted numbers that are not in the list have no effect.
        if (wanted.contains(updates.Items(i).UpdNr) && !state.Has(updates.Items(i)))
            return i;
    }
    return -1;
}

QStringList FindReplacedUpdates(const TVakUpdates &updates, const UpdateState &state, const TVakUpdateItem &update)
{
    // Example with 1 data, 2 prices, 3 program and 4 configuration, all available, accepted and
    // installed: after 1 comes again, 2 and 4 are returned, for both write the catalogue area. 3
    // writes programs and stays out.
    return FindNumbers(updates, updates.IndexOfUpdNr(update.UpdNr) + 1, [&](const TVakUpdateItem &newer) {
        return newer.Verfuegbar && state.Accepts(newer) && state.installed.contains(newer.UpdNr) &&
               BringTheSame(update, newer);
    });
}

QStringList FindMissingUpdates(const TVakUpdates &updates, const UpdateState &state, const TVakUpdateItem &update,
                               bool withPrices)
{
    // Starts at 0, as gaps before the update matter as much as those behind it. What the medium
    // brought along is no gap, because Has covers it.
    return FindNumbers(updates, 0, [&](const TVakUpdateItem &other) {
        return other.Verfuegbar && other.UpdNr != update.UpdNr && state.Accepts(other) && !state.Has(other) &&
               BringTheSame(update, other) && (withPrices || other.Typ != UpdateTypes::prices);
    });
}

bool IsInUpdates(const TVakDataBaseTable &table, TVakConfig &config)
{
    return !config.IsUserDataTable(table.name) && (!table.IsUserTable() || table.userOptions.UseInUpdate);
}

bool HasUnsentChanges(TVakDbs &source, TVakConfig &medium)
{
    const UpdateState state = ReadUpdateState(medium);
    TVakUpdates updates;
    updates.Folder = ReadUpdateFolder(source.GetConfig());
    updates.Load();
    QString last;
    for (int i = 0; i < updates.Count(); ++i) {
        // The greatest time counts, not that of the last entry. Has is not asked here, so updates
        // that the medium already contains count too.
        if (updates.Items(i).Verfuegbar && updates.Items(i).Typ == UpdateTypes::data && state.Accepts(updates.Items(i)))
            last = std::max(last, updates.Items(i).ContentTime);
    }
    if (last.isEmpty())
        return false;
    // Brings the time into the form of T_STAMP, so that the database can compare the two directly.
    const QString sent = DateTimeToHexStamp(ToDateTime(ContentTime::ToTime(last).toLocalTime()));
    // Price lists are sent on their own, and the second has nothing that is sent. A new navigation structure writes the
    // others again, with its texts, from what the rest says.
    const QStringList apart = {u"PREISE"_s, u"KEYVALUE"_s, StructureTable, u"ICONS"_s};
    const auto description = source.GetConfig().GetDataBaseDescription();
    return std::ranges::any_of(*description, [&](const TVakDataBaseTable &table) {
        // Without a T_STAMP the age of a row cannot be told, and a table that the database lacks
        // could not be queried.
        if (apart.contains(table.name) || !table.HasField(u"T_STAMP"_s) || !IsInUpdates(table, source.GetConfig()) ||
            !source.TableExists(table.name))
            return false;
        const QString sql = u"select count(*) from %1 where T_STAMP > '%2' and T_STAMP <= '%3'%4"_s.arg(
            table.name, sent, NowToHexStamp(), // some have a word in place of the time
            table.name == TextTable ? u" and S_FELD <> 'STRUKT.S_TEXT'"_s : QString());
        const OpenQuery query(source, source.CreateAbfrageSqlString(sql, {}, {}));
        return source.GetFieldValueByIndex(query, 0).toInt() > 0;
    });
}
