#pragma once

#include "db/db_base.h"

#include <set>

// A drawing can be there in several usages ("3D", "PR" or none) and languages.
enum UsageKind {
    uk3D = 0,
    uk3DOtherLanguage = 1,
    ukPlain = 2,
    ukPlainOtherLanguage = 3,
    ukOther = 4,
    ukOtherOtherLanguage = 5
};
UsageKind GetUsageKind(const QString &usage, bool sameLanguage);
struct ImageVariant {
    std::set<UsageKind> kinds; // all that there are
    QString usage;             // of the one that fits best
    QString language;
    QString imageType; // empty for a plain drawing
};
// Raises CVException for an unknown usage.
ImageVariant FindImageVariant(TVakDbsBase &database, const VersionedKey &image, const QString &requestedUsage,
                              const QString &language);
// A free name for the drawing's file, in the folder or, without one, in that for temporary files. An image type "?" is
// looked up.
QString MakeDrawingFileName(TVakDbsBase &database, const VersionedKey &image, const QString &usage,
                            const QString &language, const QString &folder, const QString &imageType);
