#pragma once

#include "ui/vak_form.h"

namespace Settings
{
// Whether updates wait until nobody else uses a database that is a shared folder.
inline const Setting<bool> checkDatabaseInUse{u"PELMAR\\Update\\WithNetCheck"_s, false};
inline const Setting<FilePath> adsDataFolder{u"DATABASE\\AdsTable\\Verzeichnis\\Data"_s};
} // namespace Settings

// The users of other programs on this computer that hold files in the folder open; programs that the system does not
// let this one look into are left out.
QStringList GetUsersWithOpenFiles(const QString &folder);

// True when the catalogue's database is such a folder and others use it: the user is told who they are, and the update
// must not start.
bool CheckDatabaseInUse(TVakForm &owner);
