#pragma once

#include "config/config_facade.h"

// The login that the viewer uses without asking, kept for each type of database. False, and the values as they were,
// when the user is to be asked.
bool ReadLoginInfos(TVakConfig &config, const QString &databaseType, QString &user, QString &password,
                    bool &useNTSecurity);
// Without automatic nothing else is kept.
void WriteLoginInfos(TVakConfig &config, const QString &databaseType, bool automatic, const QString &user,
                     const QString &password, bool useNTSecurity);
