#pragma once

#include "base/user_interaction.h"
#include "config/config_facade.h"

// Settings that travel with a catalogue: what its medium gets of them, and small answers that several programs need.

// What a medium is for: its name follows.
enum class DvdKind { Documentation = 0, Training = 1, Standard = 2 };

namespace Settings
{
// By which people tell the catalogue from others, and the lines that the viewer shows with it.
inline const Setting<bool> hasIdentifier{u"VIEWER\\MitKennung"_s, false};
inline const Setting<QString> catalogueIdentifier{u"VIEWER\\Kennung"_s};
inline const Setting<QStringList> auxIdentifiers{u"VIEWER\\AuxCdIdentifier"_s};
inline const Setting<DvdKind> dvdKind{u"Plugin\\VakPlug_Orven\\ApplicationType"_s, DvdKind::Standard};
// The customer's plants with their databases, for authors alone.
inline const QString plantVariantsKey = u"Plugin\\BrannokStart\\CVKVariants"_s;
} // namespace Settings

// By the versions beside the two programs.
bool IsOlderFileVersion(const QString &fileA, const QString &fileB);
// Warns when a medium would get a viewer older than the authoring program; mbCancel when the user stops there.
TMsgDlgBtn CheckViewerVersion(const QString &viewerFile, const QString &atelionFile);
bool IsJavaViewerFile(const QString &fileName);
bool IsTabletCatalogueFile(const QString &fileName);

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

// What the host says, else the catalogue's setting.
bool IsPriceEnabled(IVakConfigNat &config);
bool IsDataBaseVersionAtLeast46(TVakConfig &config);
// In the viewer's language; sourceText, marked, where nothing is configured.
QString ReadMultiSpracheText(TVakConfig &config, const QString &key, const QString &sourceText = {});
// The viewer's languages, then those that only the database has.
QStringList GetViewerAndDataBaseLanguages(TVakConfig &config);

// Older projects keep the required fields of the order addresses with the user's settings.
void EnsureOrderAddressRequiredFields(TVakConfig &config);
