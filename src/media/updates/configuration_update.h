#pragma once

#include "base/run_report.h"
#include "config/config_facade.h"

// An update of the configuration: the author's new project file "Vak.cvk", with what belongs to it, as logos.

// Copies the files of the folder into the catalogue and takes over what the author configures; what belongs to the
// installation stays, as the database and its login. Tables that are described otherwise now are converted and keep
// their rows. The project file changes last and in one step, so that it never describes what the database lacks.
//
// Nobody is asked when unattended. False, with a message, when the update has no project file or the user does not want
// a table to be converted; other failures raise CVException. The project file is then the old one.
bool UpdateConfiguration(TVakConfig &config, const QString &folder, bool unattended, RunReport &report);
