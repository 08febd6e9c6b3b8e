#pragma once

#include "catalog/structure_builder.h"

// The form in which the author has the navigation structure made. Its settings lie below the option key.

// The author chooses the assembly to start with and what the structure shall hold, and watches it grow.
void ShowStructureGenerator(QObject *owner, StructurCreatorFactory creator, const QString &optionKey);
// Runs by itself, with the stored settings but for those given. The messages go to the list file, where one is named,
// as UTF-16. True when the new structure is stored.
bool RunStructureGenerator(QObject *owner, StructurCreatorFactory creator, const QString &optionKey,
                           bool createDocuRoot, const VersionedKey &startModule, const QString &listFile);
