#pragma once

#include "media/cd/media_order.h"

// What a medium gets of the catalogue's configuration. The source is read in its current variant.

// All settings of the catalogue as this medium needs them, with the files that they name in its folder. Passwords and
// logins of the authors stay behind.
void WriteMediaConfiguration(const MediaOrder &order, TVakDbs &sourceData, TVakConfig &target, RunReport &report);

// Where the medium has its data. Makes these folders.
void WriteDatabaseSettings(const MediaOrder &order, TVakConfig &target);

// Copies the installers' programs to the medium and lists them there; those that do not exist are left out.
void CopyExternalInstallers(const QString &targetFolder, TVakConfig &source, TVakConfig &target, RunReport &report);

// Manuals and the like, in the languages that there are.
void CopyUserDocuments(const QString &targetFolder, TVakConfig &source, TVakConfig &target, RunReport &report);

// The print layouts of parts lists and orders, with their pictures.
void CopyPrintConfigurations(TVakConfig &source, TVakConfig &target, RunReport &report);
