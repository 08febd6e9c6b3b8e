#pragma once

#include "config/config_facade.h"

class QObject;

// The login that the viewer uses without asking, see config/login_infos.h. Only some databases know that of the system.
void EditLoginInfos(const QString &databaseType, bool showNTSecurity, TVakConfig &config, QObject *owner = nullptr);
// Asks for a login; false, and the values as they were, when the user cancels.
bool AskLoginInfos(bool showNTSecurity, QString &user, QString &password, bool &useNTSecurity,
                   QObject *owner = nullptr);
