#pragma once

#include "catalog/reference_targets.h"
#include "ui/vak_form.h"

// Follows the references of parts lists and drawings, see reference_targets.h. The user is in the assembly, to which
// the path leads.

// Whether the reference leads anywhere. Shows nothing.
bool CheckDestinationModule(TVakDbs &database, const VersionedKey &assembly, const TNavigationPath &path,
                            const QString &reference);

// Finds the assembly, or has the program show the item of a circuit diagram; then destination stays empty. Where there
// are several the user chooses. False when there is none, or the user cancels.
bool SelectDestinationModule(TVakForm &mainWindow, const VersionedKey &assembly, const TNavigationPath &path,
                             const QString &reference, VersionedKey &destination);
