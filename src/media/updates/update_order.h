#pragma once

#include "db/update_mode.h"
#include "media/cd/media_order.h"

namespace Settings
{
// Above 0 there are updates of programs and of the configuration too.
inline const Setting<int> updateProtection{u"PELMAR\\Update\\CryptionMode"_s, 0};
// What the author chose last, as the order below; the folder is read with ReadUpdateFolder.
inline const QString updateFolderKey = u"PELMAR\\Update\\Downloadpath"_s;
inline const Setting<QString> updateVariant{u"PELMAR\\Update\\SelectedConfig"_s};
} // namespace Settings

// What an author orders: an update for those who have a medium of the catalogue. File names have the stored form.
struct UpdateOrder {
    QString reference; // the project file of that medium
    // How it would be made now. An update has no folder, identifier or password of its own.
    MediaOrder medium;
    UpdateMode filter = umIgnore;
};

// The order that the settings describe, with what the author chose last.
UpdateOrder LoadUpdateOrder(TVakConfig &config, const QString &variant);
// But for the content and the viewer.
void SaveUpdateOrder(const UpdateOrder &order, TVakConfig &config);

// The numbers of the updates that the reference has; new ones go behind them.
QStringList ReadInstalledUpdates(const QString &reference);
// That of the medium of a project file, whose users take only updates that carry it. Empty when it has none of its own.
QString ReadMediumIdentifier(const QString &reference);
// Where the updates are published. It can name environment variables as %NAME%.
QString ReadUpdateFolder(TVakConfig &config);
