#pragma once

#include "catalog/viewer_start.h"

class TVakFilter;
class TVakFilterTyp;

// Finds the place of a machine in the navigation structure, and makes the record filter show only what fits it.

struct MachineTarget {
    bool isFound = false;
    VersionedKey node;
    VersionedKey module;
    QString problem; // tells people why there is no such place
};

// The node in which the module lies. While records are filtered, the way from there up to a start node must be visible.
MachineTarget FindStructureNode(TVakDbs &database, const VersionedKey &module);

// Series and serial number in one text of eight characters: XY12 and 345 are XY120345. Shorter and longer ones belong
// to no machine.
QString MakeMachineNumber(const QString &series, const QString &serialNumber);
MachineTarget FindMachine(TVakDbs &database, const QString &machineNumber);

// Whether it tests the range of serial numbers.
bool IsSerialNumber(const TVakFilterTyp &criterion);
// Makes it the value of every criterion that does. Nothing happens for an empty one.
void ApplySerialNumber(TVakFilter &filter, const QString &serialNumber);

// "TABLE.FIELD" for what active criteria test and the catalogue does not have: there they hide nothing.
QStringList FindMissingFilterFields(TVakConfig &config, const TVakFilter &filter);
