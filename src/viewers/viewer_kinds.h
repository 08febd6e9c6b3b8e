#pragma once

#include <QString>

class TVakConfig;

// The formats that need a viewer of their own, and which version of it the catalogue is set to.
enum ViewerKind { vkXvl = 1, vkJt = 2, vkCgm = 3, vk3DVia = 4 };

// Reads "VIEWER\ViewerVersion"; called once at start.
void LoadViewerVersions(TVakConfig &config);
// 0 for formats with a single version, and before the versions are loaded.
int GetViewerVersion(int kind);
QString GetViewerKindName(int kind); // empty for unknown kinds
// "XVL=1;JT=1;CGM=0;3DVIA=0", as the worker for drawings gets it.
QString BuildViewerVersionsText();
