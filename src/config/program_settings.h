#pragma once

#include "config/setting.h"

// The settings that several folders read.
namespace Settings
{
// Of what belongs to the user and to no catalogue, below the registry's current user.
inline const QString registryKey = u"SOFTWARE\\Corvane\\Pelmar"_s;

inline const Setting<QString> databaseType{u"DATABASE\\TYP"_s, u"H2Database"_s};
// Tables are emptied by making them anew.
inline const Setting<bool> createOnDelete{u"DATABASE\\CreateOnDelete"_s, true};
inline const Setting<FilePath> pdfFolder{u"DATABASE\\Doku\\PDFPath"_s};
inline const Setting<bool> autoCompletion{u"DATABASE\\Suche\\AutoCompletion"_s, false};

inline const Setting<QStringList> viewerLanguages{u"VIEWER\\LANGUAGES"_s, {u"DE"_s}};
inline const Setting<QString> viewerLanguage{u"USER\\ViewerSprache"_s, u"DE"_s};
inline const Setting<QString> databaseLanguage{u"USER\\DataBaseSprache"_s, u"DE"_s};
inline const Setting<QString> documentLanguage{u"USER\\DokuSprache"_s, u"DE"_s};

inline const Setting<bool> pricesEnabled{u"VIEWER\\Preis\\aktiv"_s, false};
inline const Setting<QString> currency{u"USER\\Preis\\aktwkz"_s, u"EUR"_s};
inline const Setting<QString> priceCountry{u"USER\\Preis\\aktlkz"_s, u"DE"_s};
// How all prices are shown, from before each price field had settings of its own.
inline const Setting<bool> samePriceFormat{u"VIEWER\\Preis\\PreisGlobalVisConfig"_s, false};
inline const Setting<bool> showCurrency{u"VIEWER\\Preis\\PreisMitWKZ"_s, false};
inline const Setting<bool> showTextForNoPrice{u"VIEWER\\Preis\\FillPreis"_s, false};

// Whether the catalogue shows documents.
inline const Setting<bool> withDocuments{u"VIEWER\\MitDoku"_s, true};
inline const Setting<QString> defaultPartsListLevel{u"DATABASE\\Stueckliste\\StdEbene"_s};
// Whether orders begin as quotations, with addresses, taxes and additional charges.
inline const Setting<bool> quotationSystem{u"DATABASE\\Bestellung\\QuotationSystem"_s, false};
// Whether people write the way of shipping themselves, in place of choosing one of the list.
inline const Setting<bool> ownShippingWay{u"DATABASE\\Bestellung\\BestellVersandMitEdit"_s, false};
// Below it a list of texts for each language.
inline const QString shippingWaysKey = u"DATABASE\\Bestellung\\Versandart\\"_s;
inline const QString partsListInfoKey = u"DATABASE\\RelatedInfo\\Stueckliste"_s;
// The criteria that choose what fits a machine belong to the catalogue, the selected values to the user.
inline const QString filterKey = u"DATABASE\\SNRFilter"_s;
inline const QString filterStateKey = u"USER\\SNRFilter"_s;

// The folder of the program below that of the user.
inline const Setting<QString> programFolder{u"INSTALL\\INSTDIR"_s, u"Corvane"_s};
// That of the sample catalogue. Copies of it name it too.
inline const QString sampleFolder = u"sample"_s;
inline const Setting<bool> useLocalFolder{u"INSTALL\\USELOCALPATH"_s, false};
} // namespace Settings
