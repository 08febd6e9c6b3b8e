#pragma once

#include "catalog/structure_builder.h"

// The key of the settings for it.
inline const QString BrannokStructureKey = u"Plugin\\BrannokStart\\General"_s;

// The navigation structure as Brannok's catalogues have it: only assemblies of the configured types are machines, each
// with the plant that makes it and with all circuit diagrams that were recorded for it.
std::unique_ptr<TVakStructurCreator> CreateBrannokStructurCreator(TVakDbs &database, TVisObject &vis,
                                                                  RunReport &report);
// Those of the catalogue, by the types of their parts lists; also machines that the structure does not lead to.
QList<VersionedKey> ReadMachines(TVakDbs &database, const QStringList &levels);
