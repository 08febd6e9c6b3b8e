#pragma once

#include "catalog/schematics.h"

// Drawings and parts lists refer to other places by texts: the function number of an assembly, as "01.02.03/5", or the
// designation of an item in a circuit diagram, which begins with "-" or "=".

bool IsElectricalReference(const QString &reference);

// As assemblies write their function numbers: "01.02.03 / 05".
QString NormalizeFunctionNumber(const QString &reference);

// The headers of the assemblies, of the same version as the given one, whose function number begins so. None when the
// reference holds no function number, or the given assembly does not exist.
TVakRecords FindAssembliesByFunction(TVakDbs &database, const VersionedKey &assembly, const QString &reference);

// The items with this designation in the diagrams that the path leads to, each once.
TEDocuFromMechanikLinks FindLinkedItems(TVakDbs &database, const QString &reference, const TNavigationPath &path);
