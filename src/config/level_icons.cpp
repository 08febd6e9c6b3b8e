#include "config/level_icons.h"

#include "base/file_system.h"
#include "config/config_facade.h"

QString GetEbeneIconFile(TVakConfig &config, const QString &levelName)
{
    const auto description = config.GetStuecklistenDescription();
    const TEbenenDaten *level = description->GetEbene(levelName);
    return level && IsExistingFile(level->Icon) ? level->Icon : QString();
}

bool IsEbeneIconTransparent(TVakConfig &config, const QString &levelName)
{
    const auto description = config.GetStuecklistenDescription();
    const TEbenenDaten *level = description->GetEbene(levelName);
    return !level || level->Transparent;
}
