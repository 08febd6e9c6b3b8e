#pragma once

#include "config/setting.h"
#include "db/catalogue_db.h"
#include "drawings/drawing_view.h"

class QLabel;

// Drawings on their way into the catalogue's pool: pictures in compact formats, upright; SVG drawings whole and
// harmless; XVL drawings as all viewers can read them.

namespace Settings
{
inline const Setting<bool> imageWarnings{u"PELMAR\\ImgWarn\\ImageWarningsEnabled"_s, false};
inline const Setting<int> imageWarningsSize{u"PELMAR\\ImgWarn\\ImageWarningsSize"_s, 33554432}; // KB
inline const Setting<int> imageWarningsBw{u"PELMAR\\ImgWarn\\ImageWarningsBW"_s, 9000};         // pixels, 1 bit each
inline const Setting<int> imageWarningsColor{u"PELMAR\\ImgWarn\\ImageWarningsColor"_s, 3000};
} // namespace Settings

// From where the hotspots of 3D models get their texts.
void LoadLinkSourceSettings(TVakConfig &config, TLinkSource &linkSource);
// The passwords of XVL drawings, as settings of their viewer.
void LoadXvlSecurityParams(TVakConfig &config, TMapStrToStr &params);

struct DrawingPreparation {
    QString displayName = {}; // of the drawing, in messages
    bool keepTransparency = false;
    bool keepExtension = false; // of bitmaps, whatever they have become
};
// Returns a new temporary file, which the caller deletes, or the source when it can stay as it is. Raises CVException
// for a file that cannot be read. What the user should know is added to the messages, which may be null.
QString PrepareRasterFile(const QString &source, TVakConfig &config, QStringList *messages,
                          const DrawingPreparation &options = {});
// The same for drawings of any kind.
QString PrepareDrawingFile(const QString &source, TVakConfig &config, QStringList *messages,
                           const DrawingPreparation &options = {});

struct PoolImport {
    QString usage = {};
    QString language = {};
    bool report = true; // also what was changed and what is unusual, not only failures
};
// Puts a drawing into the pool, in place of an older one. False, with the reason in the messages, when it is not in the
// pool afterwards. Failures of the database raise.
bool ImportDrawingFile(TVakDbs &database, const VersionedKey &image, const QString &source, QStringList &messages,
                       const PoolImport &options = {});

// Shows the picture that a setting names. The label is visible only when there is one.
void LoadConfiguredImage(TVakConfig &config, const QString &key, QLabel &label);
