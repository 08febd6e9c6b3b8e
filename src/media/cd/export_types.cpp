/*
 * Describes the five kinds of medium in one table and remembers which was used last. A kind's
 * number is its place in the table, but the settings store its name, so rearranging the table does
 * not change what a stored choice means. What differs between the kinds is looked up in the
 * table's fields.
 */
#include "media/cd/export_types.h"

#include "config/program_settings.h"

namespace
{
const Setting<QString> lastExportType{u"PELMAR\\Export\\LastExportTyp"_s};
}

const QList<TMakeCDExportTypesDef> &ExportTypes()
{
    // Flags that an entry leaves out are false. The list is built at the first call and then kept,
    // so references into it remain valid.
    static const QList<TMakeCDExportTypesDef> types = {
        {.name = u"CD"_s,
         .caption = u"!!CD/DVD erstellen..."_s,
         .settingsKey = u"PELMAR\\Export\\CD"_s,
         .logFile = u"Log\\CreateCD.log"_s,
         .cdStart = true,
         .helpContext = 8080,
         .copiesData = true,
         .hasCDViewer = true,
         .offersOfflineViewer = true,
         .asksBeforeReplacing = true,
         .checksIndexLengths = true},
        {.name = u"STICK"_s,
         .caption = u"!!USB-Stick erstellen..."_s,
         .settingsKey = u"PELMAR\\Export\\USBStick"_s,
         .logFile = u"Log\\CreateUsbStick.log"_s,
         .helpContext = 8351,
         .copiesData = true,
         .hasCDViewer = true,
         .offersOfflineViewer = true},
        {.name = u"INTRANET"_s,
         .caption = u"!!Intranet Viewer erstellen..."_s,
         .settingsKey = u"PELMAR\\Export\\IntranetViewer"_s,
         .logFile = u"Log\\IntranetCd.log"_s,
         .cdStart = true,
         .helpContext = 8082,
         .hasCDViewer = true,
         .offersOfflineViewer = true},
        {.name = u"TABLET"_s,
         .caption = u"!!Tablet Katalog Offline erstellen..."_s,
         .settingsKey = u"PELMAR\\Export\\Tablet"_s,
         .logFile = u"Log\\CreateTablet.log"_s,
         .helpContext = 8353,
         .copiesData = true,
         .hasTabletViewer = true,
         .asksBeforeReplacing = true},
        {.name = u"CDANDTABLET"_s,
         .caption = u"!!Hybrid CD/DVD und Tablet Katalog Offline erstellen..."_s,
         .settingsKey = u"PELMAR\\Export\\CDAndTablet"_s,
         .logFile = u"Log\\CreateCDAndTablet.log"_s,
         .helpContext = 8354,
         .copiesData = true,
         .hasCDViewer = true,
         .hasTabletViewer = true,
         .asksBeforeReplacing = true},
    };
    return types;
}

int ExportTypeByName(const QString &name)
{
    const auto &types = ExportTypes();
    const auto type = std::ranges::find(types, name, &TMakeCDExportTypesDef::name);
    // Upper and lower case count: TABLET gives 3, while tablet gives 0, the same answer as for CD.
    return type == types.end() ? 0 : int(type - types.begin());
}

bool HasExported(TVakConfig &config)
{
    return config.KeyExists(lastExportType.key);
}

int GetLastExportType(TVakConfig &config)
{
    return ExportTypeByName(config.Read(lastExportType));
}

void SetLastExportType(TVakConfig &config, int index)
{
    // index must be a place in the table. This writes the key that HasExported looks for.
    config.Write(lastExportType, ExportTypes()[index].name);
}

QString GetMediaDatabaseType(int exportType, TVakConfig &config)
{
    // INTRANET alone does not copy its data, and so follows the configured type; the others get
    // the setting's default, whatever is configured.
    return ExportTypes()[exportType].copiesData ? Settings::databaseType.defaultValue
                                                : config.Read(Settings::databaseType);
}
