#pragma once

#include <QString>

class TVakConfig;

// The icon of a parts-list level, or of the default level for an unknown name. Empty unless the file exists.
QString GetEbeneIconFile(TVakConfig &config, const QString &levelName);
bool IsEbeneIconTransparent(TVakConfig &config, const QString &levelName);
