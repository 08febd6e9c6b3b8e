/*
 * Moves an author's update order between the stored settings and an UpdateOrder, and reads from a
 * reference project file what a new update must fit. Loading and saving each switch the variant of
 * the config through a scoped rollback, so that the caller's variant is back on return.
 */
#include "media/updates/update_order.h"

#include "base/file_system.h"

#include <QScopedValueRollback>

namespace
{
const Setting<QString> lastFilter{u"PELMAR\\Update\\CopyFilterMode"_s};
const Setting<bool> hasLog{u"PELMAR\\Update\\WriteLog"_s, false};
const Setting<FilePath> lastLog{u"PELMAR\\Update\\LogDateiName"_s, u"Log\\ImportLinks.log"_s};
} // namespace

UpdateOrder LoadUpdateOrder(TVakConfig &config, const QString &variant)
{
    UpdateOrder order{.medium = LoadMediaOrder(config, GetLastExportType(config), variant)};
    const QScopedValueRollback readVariant(config.ReadVariant, variant);
    order.reference = config.Read(Settings::updateReference);
    order.filter = GetUpdateModeFromName(config.Read(lastFilter));
    // Switch and name become one value here: an empty name means no log, and SaveUpdateOrder works
    // the switch out from that again.
    order.medium.log = {.fileName = config.Read(hasLog) ? config.Read(lastLog) : QString(),
                        .isUnicode = config.IsUnicodeLogFile()};
    return order;
}

void SaveUpdateOrder(const UpdateOrder &order, TVakConfig &config)
{
    ConfigCache cache(config);
    const QScopedValueRollback writeVariant(config.WriteVariant, order.medium.variant);
    config.Write(Settings::updateReference, order.reference);
    config.Write(lastFilter, GetUpdateModeName(order.filter));
    config.Write(hasLog, !order.medium.log.fileName.isEmpty());
    config.Write(lastLog, order.medium.log.fileName);
    // The variant is still switched at this point, as the rollback ends with the function.
    cache.Finish();
}

QStringList ReadInstalledUpdates(const QString &reference)
{
    if (!IsExistingFile(reference))
        return {};
    TVakConfigExe config;
    config.SetMainConfigFile(reference, true);
    return config.Read(Settings::installedUpdates);
}

QString ReadMediumIdentifier(const QString &reference)
{
    if (!IsExistingFile(reference)) // it would be made
        return {};
    TVakConfigExe config;
    config.SetMainConfigFile(reference, true);
    return config.Read(Settings::catalogueIdentifier);
}

QString ReadUpdateFolder(TVakConfig &config)
{
    const QString folder = config.ReadString(Settings::updateFolderKey);
    // A text with a percent sign, such as %SHARE%\Updates, is returned as it was stored, with its
    // variables in place. Only other texts go through ReadFileName.
    return folder.contains(u'%') ? folder : config.ReadFileName(Settings::updateFolderKey);
}
