#pragma once

#include "catalog/viewer_start.h"

class TVakFilter;

// Finds the place of a machine in the navigation structure, and makes the record filter show only what fits it.

struct MachineTarget {
    StructureNode node;
    QString module;
    QString version;
    QString problem; // for people: why there is no such place; empty when there is one

    bool IsFound() const { return problem.isEmpty(); }
};

// The node in which the module lies. While records are filtered, the way from there up to a start node must be visible.
MachineTarget FindStructureNode(TVakDbs &database, const QString &module, const QString &version);

// Series and serial number in one text of eight characters: XY12 and 345 are XY120345. Shorter or longer numbers are
// those of no machine.
QString MakeMachineNumber(const QString &series, const QString &serialNumber);
MachineTarget FindMachine(TVakDbs &database, const QString &machineNumber);

// Makes it the value of every criterion that tests the range of serial numbers. Nothing happens for an empty one.
void ApplySerialNumber(TVakFilter &filter, const QString &serialNumber);

// The fields that active criteria test but the catalogue does not have, "TABLE.FIELD": such a criterion hides nothing.
QStringList FindMissingFilterFields(TVakConfig &config, const TVakFilter &filter);
