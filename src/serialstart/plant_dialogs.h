#pragma once

class QObject;
class TBrannokDBConfigItem;
class TBrannokDBConfigList;
class TVakForm;

// The dialogs for one plant of serialstart/plant_variants.h. They change it only after OK, and then return true.

// The type of its database with its settings and the viewer's login. Asks for the plant's name first when it has none.
bool EditPlantDatabase(TBrannokDBConfigItem &plant, const TBrannokDBConfigList &list, TVakForm *owner);
// Updates, and what its media are made as.
bool EditVariantExtras(TBrannokDBConfigItem &plant, QObject *owner);
