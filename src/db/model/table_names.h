#pragma once

#include <QStringList>

// The catalogue's tables that many ask for.
inline const QString PartTable = u"MAT"_s;
inline const QString PartNumber = u"M_MATNR"_s;    // of a part in its table
inline const QString RowTable = u"KATALOG"_s;      // the rows of parts lists
inline const QString StructureTable = u"STRUKT"_s; // the navigation structure
inline const QString TextTable = u"SPRACHE"_s;     // all multi-language texts
inline const QString EnumTable = u"ENUM"_s; // in references it stands for the enumeration that is named as the field

// What users of a viewer enter: baskets, notes, quotations with their addresses, and their own settings.
inline const QStringList TablesOfUsers = {u"BESTELL"_s, u"BEST_H"_s,      u"SBDETAIL"_s,  u"SBADR"_s,
                                          u"NOTIZ"_s,   u"ORDERTAB"_s,    u"ORDERITEM"_s, u"USERTAB"_s,
                                          u"ADDRESS"_s, u"USERSETTINGS"_s};
