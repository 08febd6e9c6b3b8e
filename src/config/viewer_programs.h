#pragma once

#include "base/user_interaction.h"
#include "config/config_native.h"

// The viewer programs that an author can put onto a medium with the catalogue, and what lies beside them.

enum ViewerMode {
    vmDesktop = 0,
    vmCatalogue = 1, // works without network
    vmTablet = 2,
    vmCustom = 3 // a program that the author names
};

// customPath is the program of vmCustom, and of modes that do not exist.
QString ViewerProgramByMode(int mode, const QString &customPath);
// Reads the setting; older projects keep only the program. Until the author chooses one it is the usual one.
// programPath is that of vmCustom, whatever the mode.
int GetViewerProgramMode(IVakConfigNat &config, const QString &key, QString &programPath, int usual = vmCustom);

// The libraries for viewers before version 5, whose place the new ones take. Those with languages stay.
bool IsOldPluginDll(const QString &fileName);
QStringList ListOldPluginDlls(const QString &folder);

// By the versions beside the two programs.
bool IsOlderFileVersion(const QString &fileA, const QString &fileB);
// Warns when a medium would get a viewer older than the authoring program; mbCancel when the user stops there.
TMsgDlgBtn CheckViewerVersion(const QString &viewerFile, const QString &atelionFile);
bool IsJavaViewerFile(const QString &fileName);
bool IsTabletCatalogueFile(const QString &fileName);
