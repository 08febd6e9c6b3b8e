#pragma once

#include "db/model/order_addresses.h"

class TVakConfig;

// Order types, saved addresses and required fields in the configuration.

// Without configured types: order, inquiry and quotation.
void LoadFromConfig(TBestellTypen &typen, TVakConfig &config);
// The caption of the type with that number; empty when there is none or the text is no number.
QString GetBestellTypText(TVakConfig &config, const QString &numberText, const QString &language);

// An address below its own key. An unknown kind there leaves the kind as it is.
void LoadFromConfig(TVakBestAdress &address, TVakConfig &config, const QString &key);
void SaveToConfig(const TVakBestAdress &address, TVakConfig &config, const QString &key);
// An address as orders keep it: the key is followed by the number of the column.
void LoadFromConfigNumbered(TVakBestAdress &address, TVakConfig &config, AdressKind kind, const QString &key);
void SaveToConfigNumbered(TVakBestAdress &address, TVakConfig &config, AdressKind kind, const QString &key);

// The address that the user's orders take when nobody chooses another one.
TVakBestAdress ReadDefaultAddress(TVakConfig &config, AdressKind kind);
void WriteDefaultAddress(TVakBestAdress address, TVakConfig &config, AdressKind kind);

// The required fields are kept elsewhere; loading clears them.
void LoadFromConfig(TBestAdressRecords &list, TVakConfig &config, const QString &key);
void SaveToConfig(TBestAdressRecords &list, TVakConfig &config, const QString &key);

// From baseKey when it is given. Else from the catalogue, then from the user's own older settings. Where nothing is
// stored the built-in ones of the kind apply. kindName is the stored name of the kind.
void ReadRequiredFields(TBestAdressRecords &list, TVakConfig &config, const QString &kindName,
                        const QString &baseKey = {});
void WriteRequiredFields(const TBestAdressRecords &list, TVakConfig &config, const QString &key);
// From the user's own older settings into the catalogue.
void MoveRequiredFieldsToDatabase(TBestAdressRecords &list, TVakConfig &config, const QString &kindName);
// Older projects keep the required fields of the order addresses with the user's settings.
void EnsureOrderAddressRequiredFields(TVakConfig &config);
