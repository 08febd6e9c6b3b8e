#pragma once

#include <QString>

// How an update treats a table.
enum UpdateMode : quint8 { umIgnore = 0, umNormal = 1, umOrgDB = 2 };
QString GetUpdateModeName(UpdateMode mode);
UpdateMode GetUpdateModeFromName(const QString &name); // umIgnore for any other name
