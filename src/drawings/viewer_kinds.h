#pragma once

#include "config/setting.h"

class TVakConfig;

// The formats that need a viewer of their own, which version of it the catalogue is made for, and which is installed.
enum ViewerKind { vkXvl = 1, vkJt = 2, vkCgm = 3, vk3DVia = 4 };

namespace Settings
{
inline const Setting<int> xvlViewerVersion{u"VIEWER\\ViewerVersion\\XVL"_s, 1};
inline const Setting<int> jtViewerVersion{u"VIEWER\\ViewerVersion\\JT"_s, 1};
// Of each kind, by its name, "_3DVIA" for the last one. "-" means that it is missing.
inline const Setting<QString> installedViewer{u"VIEWER\\InstalledViewer"_s, u"13.0"_s};
// Where each kind can be had, by the same names.
inline const Setting<QString> viewerDownload{u"VIEWER\\ViewerDownload"_s, {}};
// Checksums (CRC-32, in hexadecimal digits) of the tools that may convert XVL drawings; any other one is never started.
inline const Setting<QStringList> xvlConverterChecksums{u"VIEWER\\XVLViewer\\ConverterChecksums"_s};
} // namespace Settings

// Reads these settings; called at start and when another catalogue is opened.
void LoadViewerVersions(TVakConfig &config);
// 0 for formats with a single version, and before the settings are read.
int GetViewerVersion(int kind);
// Empty when it is missing. Views then say so in place of the drawing, see ShowViewerMissingPanel.
QString GetInstalledViewer(int kind);
QString GetViewerDownload(int kind); // empty when it is not known
QString GetViewerKindName(int kind); // empty for unknown kinds
// "XVL=1;JT=1;CGM=0;3DVIA=0", as the worker for drawings gets it.
QString BuildViewerVersionsText();
void ApplyViewerVersionsText(const QString &text);

const QList<quint32> &GetXvlConverterChecksums();
