#pragma once

#include "config/config_facade.h"

// What a medium gets for the tablet viewer that it carries. File names have the stored form.

inline const QString tabletViewerConfigName = u"vak_viewer.config"_s;

// Writes the settings file of the viewer on the medium: the viewer's own one, with what the catalogue says over it.
// configFileName is the medium's configuration as the viewer sees it. Always true; raises when it cannot be written.
bool WriteTabletViewerConfig(TVakConfig &config, const QString &sourceFile, const QString &targetFile,
                             const QString &configFileName, const QString &variant);

// Writes the logo that the catalogue shows at its start as PNG. written is the file, empty without a logo; an empty
// fileName makes a temporary one. Raises when it cannot be written.
void ExportSplashImage(TVakConfig &config, const QString &fileName, QString &written);

// The program beside the viewer that converts drawings, or the viewer itself.
QString GetPreConversionProgram(const QString &viewerProgram);
// Lets the viewer convert all drawings of its medium beforehand; logFile gets what it says. Raises CVException when it
// cannot be started.
bool RunImagesPreConversion(const QString &viewerProgram, const QString &language, const QString &logFile,
                            const std::function<bool()> &isCancelled = {});
