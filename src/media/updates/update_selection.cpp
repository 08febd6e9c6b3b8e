/*
 * Keeps the list of updates offered for a catalogue together with the user's choice, and tells
 * whether that choice may be installed. The importer must have fetched its list before Load builds
 * the rows from it; after each change to the catalogue, MarkInstalled brings them up to date.
 * GetChosenNumbers and FindOrderProblem then work on the rows alone and the settings.
 * HasNewUpdates goes the same way without a window, under a time limit, to learn whether there is
 * anything to offer.
 */
#include "media/updates/update_selection.h"

#include "base/app_loop.h"
#include "base/number_date_text.h"
#include "base/system_environment.h"
#include "base/text_table.h"
#include "base/translation.h"

#include <QElapsedTimer>

namespace
{
// Where none can be left out: the user may leave out the last ones, but none before.
const Setting<bool> chosenOneByOne{u"PELMAR\\Update\\UpdateSelSingle"_s, false};

const QStringList selectableTypes = {UpdateTypes::data,    UpdateTypes::prices,        UpdateTypes::sync,
                                     UpdateTypes::program, UpdateTypes::configuration, UpdateTypes::documents};

bool CanBeInstalled(const TVakUpdateItem &update)
{
    // An available update of some other type can still be listed, but gets no box.
    return update.Verfuegbar && selectableTypes.contains(update.Typ);
}

// Those that have an order. The packages of documents, as "00012DE", can come at any time.
QStringList GetSequence(QStringList numbers)
{
    // Example: 10, 9 and 00012DE become 9, 10. The package drops out because of its letters, and
    // the natural order puts 9 before 10, which a plain text order would not.
    numbers.removeIf([](const QString &number) { return !IsIntegerText(number); });
    SortStringsNatural(numbers);
    return numbers;
}
} // namespace

bool CanInstallUpdates(TVakDbs &database)
{
    TVakConfig &config = database.GetConfig();
    // A read-only catalogue rules it out at once. The database is asked for its permission only
    // when the flag before it is not set.
    return !config.IsReadOnly(false) && (config.GetPelmarIstRunning() || database.HasCreateTablePermission());
}

bool HasNewUpdates(TVakDbs &database)
{
    class ShortRun : public RunReport
    {
        void ShowPosition(const QString &, qint64, qint64) override
        {
            constexpr int limitMs = 3000;
            AppLoop::ProcessMessages();
            // The time runs from the creation of the report, but is looked at only when a position
            // is shown. Processing messages here keeps the program responsive during the wait.
            if (m_time.hasExpired(limitMs))
                Cancel();
        }
        void ShowMessage(const QString &, TMessageLogType, bool) override {} // a server that is not there is no news

        QElapsedTimer m_time = [] {
            QElapsedTimer time;
            time.start();
            return time;
        }();
    } report;
    TBrannokUpdateImporter importer(database, report);
    importer.Batch = true;
    // Tested before the fetch, so that nobody waits for a list of updates that they could not
    // install anyway.
    if (!CanInstallUpdates(database) && !CanBecomeAdministrator())
        return false;
    if (importer.FetchUpdateList() != UpdateListState::Read)
        return false;
    UpdateSelection selection(importer, database.GetConfig());
    selection.Load();
    const QStringList missing = database.GetConfig().Read(Settings::missingPackages);
    // Packages noted as missing could be chosen, but do not count as news.
    return std::ranges::any_of(selection.GetRows(), [&](const UpdateSelection::Row &row) {
        return row.canBeChosen && !missing.contains(row.update.UpdNr);
    });
}

UpdateSelection::UpdateSelection(TVakStandardUpdateImporter &importer, TVakConfig &config)
    : m_importer(importer), m_config(config)
{
}

void UpdateSelection::Load()
{
    m_rows.clear();
    const bool isFixed = m_config.Read(Settings::updatesFixed);
    const bool isFree = m_config.Read(chosenOneByOne);
    for (const QString &number : m_importer.GetApplicableUpdates()) {
        const int index = m_importer.GetUpdates().IndexOfUpdNr(number);
        if (index < 0)
            continue;
        Row row = {.update = m_importer.GetUpdates().Items(index)};
        row.update.GetZipFileName(); // names the archive
        row.canBeChosen = CanBeInstalled(row.update);
        m_rows.push_back(row);
    }
    // Must come before the choice below: it takes the box from updates that are already installed,
    // which would otherwise be chosen in advance.
    MarkInstalled();
    for (Row &row : m_rows) {
        // If none may be left out, each row with a box starts chosen. It is also locked, unless
        // the updates may be chosen one by one.
        row.isChosen = isFixed && row.canBeChosen;
        // Packages of documents take no part in the order.
        row.isFixed = row.isChosen && !isFree && row.update.Typ != UpdateTypes::documents;
    }
}

void UpdateSelection::MarkInstalled()
{
    for (Row &row : m_rows) {
        // Stores the new state and returns the old one. Rows whose state is unchanged are skipped
        // and so keep the user's choice.
        const bool wasInstalled = std::exchange(row.isInstalled, m_importer.GetState().Has(row.update));
        if (wasInstalled == row.isInstalled)
            continue;
        // An update that has to come once more gets its box back, but neither chosen nor locked.
        row.canBeChosen = !row.isInstalled && CanBeInstalled(row.update);
        row.isFixed = row.isChosen = false;
    }
}

void UpdateSelection::Forbid()
{
    for (Row &row : m_rows)
        row.canBeChosen = row.isFixed = row.isChosen = false;
}

void UpdateSelection::Toggle(int row)
{
    // An index outside the rows throws, also a negative one, which the cast turns into a huge
    // number.
    Row &toggled = m_rows.at(size_t(row));
    if (toggled.canBeChosen && !toggled.isFixed)
        toggled.isChosen = !toggled.isChosen;
}

void UpdateSelection::Choose(const QStringList &numbers)
{
    // Locked rows are no exception here: those that are not among the numbers lose their mark.
    // Numbers without a row have no effect.
    for (Row &row : m_rows)
        row.isChosen = row.canBeChosen && numbers.contains(row.update.UpdNr);
}

void UpdateSelection::ChooseAll()
{
    for (Row &row : m_rows)
        row.isChosen = row.canBeChosen;
}

QStringList UpdateSelection::GetChosenNumbers() const
{
    QStringList numbers;
    for (const Row &row : m_rows) {
        if (row.isChosen)
            numbers << row.update.UpdNr;
    }
    return numbers;
}

bool UpdateSelection::NeedsAdministrator() const
{
    return std::ranges::any_of(m_rows, [](const Row &row) {
        return row.isChosen && row.update.Typ == UpdateTypes::program &&
               std::ranges::any_of(row.update.ExtCols, [](const QString &column) {
                   // The columns have the form name=value. Blanks around the name and its case do
                   // not matter, so " needadmin =1" is recognised, and TextToBool judges the 1.
                   return column.section(u'=', 0, 0).trimmed().compare("NeedAdmin"_L1, Qt::CaseInsensitive) == 0 &&
                          TextToBool(column.section(u'=', 1));
               });
    });
}

QString UpdateSelection::FindOrderProblem() const
{
    const QStringList numbers = GetChosenNumbers();
    const QStringList chosen = GetSequence(numbers);
    // With only packages of documents chosen, the sequence is empty though the choice is not.
    // There is no order to check then.
    if (!m_config.Read(Settings::updatesFixed) || (chosen.isEmpty() && !numbers.isEmpty()))
        return {};
    if (!m_config.Read(chosenOneByOne)) // all are chosen that there are
        return chosen.isEmpty() ? GetNoUpdateMessage() : QString();
    QStringList missing;
    for (const Row &row : m_rows) {
        // Updates that cannot be chosen count as well, so one that is not available leaves a gap
        // that later ones cannot skip.
        if (!row.isInstalled)
            missing << row.update.UpdNr;
    }
    // The choice must be the beginning of what is missing. With 4, 5 and 6 missing, 4 and 5 pass,
    // as they equal the first two; 4 and 6 fail against 4 and 5. An empty choice fails too.
    const bool isWithoutGap = !chosen.isEmpty() && GetSequence(missing).mid(0, chosen.size()) == chosen;
    return isWithoutGap ? QString() : TranslateWideText(u"!!Falsche Reihenfolge oder keine Aktualisierung gewählt!"_s);
}

QString UpdateSelection::GetNoUpdateMessage() const
{
    QStringList kinds;
    if (m_importer.GetSelectedKinds().testFlag(ukData))
        kinds << TranslateWideText(u"!!Datenupdate"_s);
    if (m_importer.GetSelectedKinds().testFlag(ukPrices))
        kinds << TranslateWideText(u"!!Preisupdate"_s);
    const QString message = TranslateWideText(u"!!Keine Aktualisierung vorhanden!"_s);
    return kinds.isEmpty() ? message : kinds.join(u'/') + u"\n "_s + message;
}
