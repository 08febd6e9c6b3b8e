/*
 * Works out which updates from the source's update folder a medium already contains, and gives
 * their numbers to the creator of media. InstallContainedUpdates has to run first, as it sets the
 * hook through which the creator reaches FindContainedUpdates. That function reads the list of
 * updates, drops those that do not fit the catalogue or the order, and adds a number for each
 * language package on the medium.
 */
#include "media/updates/contained_updates.h"

#include "base/file_system.h"
#include "base/path_map.h"
#include "base/translation.h"
#include "media/cd/media_creator.h"
#include "media/updates/update_importer.h"
#include "media/updates/update_order.h"

namespace
{
// Data and configuration always count as contained; prices and programs depend on the order, and
// any other type does not count.
bool IsContained(const TVakUpdateItem &update, const MediaOrder &order, TVakDbs &source)
{
    if (update.Typ == UpdateTypes::prices)
        return HasPrices(order, source.GetConfig());
    if (update.Typ == UpdateTypes::program)
        return order.GetType().hasCDViewer;
    return update.Typ == UpdateTypes::data || update.Typ == UpdateTypes::configuration;
}

QStringList FindContainedUpdates(const MediaOrder &order, TVakDbs &source, TVakConfig &medium)
{
    TVakUpdates updates;
    updates.Folder = ReadUpdateFolder(source.GetConfig());
    // No configured folder is a normal case with nothing to list, whereas a configured one that
    // cannot be reached raises below.
    if (updates.Folder.isEmpty())
        return {};
    if (!UniDirectoryExists(updates.GetFolder())) // as a drive that is not there at night
        throw CVException(
            WideFormatText(TranslateWideText(u"!!Das Verzeichnis der Updates ist nicht da: %s. Das Medium "
                                             "bietet deshalb auch ältere an, als es selbst ist."_s),
                           {PathMap::ToNative(updates.GetFolder())}));
    updates.LoadToEdit(); // raises when the list is damaged
    QStringList languages = medium.GetDokuLanguages();
    // A language of the medium without a record in DOKU is dropped, so that its packages are not
    // taken as contained.
    languages.removeIf(
        [&](const QString &language) { return !source.RecordExists(u"DOKU"_s, {u"D_SPRACH"_s}, {language}); });
    QStringList numbers;
    for (int i = 0; i < updates.Count(); ++i) {
        const TVakUpdateItem &update = updates.Items(i);
        if (!update.Verfuegbar || !BelongsToCatalogue(update, medium) || !IsContained(update, order, source))
            continue;
        // Update 12 with packages for DE and FR, of which the medium has only DE, gives 12 and
        // 12DE.
        numbers << update.UpdNr;
        for (const QString &language : GetPackageLanguages(update)) {
            if (languages.contains(language))
                numbers << update.UpdNr + language;
        }
    }
    return numbers;
}
} // namespace

void InstallContainedUpdates()
{
    TVakStandardCDCreator::FindContainedUpdates = FindContainedUpdates;
}
