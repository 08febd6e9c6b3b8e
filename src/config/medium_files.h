#pragma once

#include "base/run_report.h"
#include "config/config_native.h"

// What a medium gets of the files that the settings name.

// Keeps the delivered state of a subtree below "USER\CDORG", in place of the one kept before. Always true.
bool CopyToCDOrigin(IVakConfigNat &config, const QString &key);

// Copies the file named at key into a folder of the medium and names the copy in its configuration. False when there is
// a file name but no copy, with a message.
bool CopyLogoToMedia(IVakConfigNat &config, IVakConfigNat &targetConfig, const QString &key, RunReport &report,
                     const QString &targetDir, const QString &folder = u"Logo"_s);
// The same for all help files, into the folder "Help".
void CopyHelpFilesToMedia(IVakConfigNat &config, IVakConfigNat &targetConfig, RunReport &report,
                          const QString &targetDir);
// Copies the viewer's logos that exist. targetConfig may be null.
void CopyLogosToMedia(IVakConfigNat &config, IVakConfigNat *targetConfig, const QString &targetDir);
