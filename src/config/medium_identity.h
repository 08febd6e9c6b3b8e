#pragma once

#include "config/setting.h"

// What a medium is for: its name follows.
enum class DvdKind { Documentation = 0, Training = 1, Standard = 2 };

namespace Settings
{
// By which people tell the catalogue from others, and the lines that the viewer shows with it.
inline const Setting<bool> hasIdentifier{u"VIEWER\\MitKennung"_s, false};
inline const Setting<QString> catalogueIdentifier{u"VIEWER\\Kennung"_s};
inline const Setting<QStringList> auxIdentifiers{u"VIEWER\\AuxCdIdentifier"_s};
inline const Setting<DvdKind> dvdKind{u"Plugin\\VakPlug_Orven\\ApplicationType"_s, DvdKind::Standard};
// Whether users get updates at all. Media that were made without cannot be referred to.
inline const Setting<bool> updatesEnabled{u"VIEWER\\MitUpdate"_s, false};
// The numbers of the updates that were installed.
inline const Setting<QStringList> installedUpdates{u"PELMAR\\Update\\UpdateList"_s};
// Of when each kind of content of a medium is, see ContentTime. Empty: it has none of that kind.
inline const Setting<QString> mediumDataTime{u"PELMAR\\Medium\\Data"_s};
inline const Setting<QString> mediumPricesTime{u"PELMAR\\Medium\\Prices"_s};
inline const Setting<QString> mediumSettingsTime{u"PELMAR\\Medium\\Settings"_s};
inline const Setting<QString> mediumProgramTime{u"PELMAR\\Medium\\Program"_s};
// Whether the viewer on a medium starts its catalogue. Authors' catalogues do not have it.
inline const Setting<bool> mediumStart{u"VIEWER\\CD-Start"_s, false};
// Of a medium that was made without prices: its updates bring none either.
inline const Setting<bool> mediumHasPrices{u"PELMAR\\Update\\MitPreisen"_s, true};
// The customer's plants with their databases, for authors alone.
inline const QString plantVariantsKey = u"Plugin\\BrannokStart\\CVKVariants"_s;
} // namespace Settings
