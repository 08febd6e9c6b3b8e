#pragma once

#include "config/config_facade.h"

// Small answers from the catalogue's settings that several folders need.

// What the host says, else the catalogue's setting.
bool IsPriceEnabled(IVakConfigNat &config);
bool IsDataBaseVersionAtLeast46(TVakConfig &config);
// In the viewer's language; sourceText, marked, where nothing is configured.
QString ReadMultiSpracheText(TVakConfig &config, const QString &key, const QString &sourceText = {});
// The viewer's languages, then those that only the database has.
QStringList GetViewerAndDataBaseLanguages(TVakConfig &config);
