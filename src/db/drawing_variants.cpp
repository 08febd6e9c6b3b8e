/*
 * Looks up in table POOL which variant of a drawing fits a wanted usage and language best, and
 * makes a file name with the extension that belongs to a variant. The database version decides how
 * much can be asked: from 2.9 on the image type is read, from 3.6 on language and usage as well.
 * Both functions find their rows by the drawing's number and version.
 */
#include "db/drawing_variants.h"

#include "base/file_system.h"

static const QString pool = u"POOL"_s;

UsageKind GetUsageKind(const QString &usage, bool sameLanguage)
{
    if (usage == "3D"_L1)
        return sameLanguage ? uk3D : uk3DOtherLanguage;
    if (usage.isEmpty())
        return sameLanguage ? ukPlain : ukPlainOtherLanguage;
    return sameLanguage ? ukOther : ukOtherOtherLanguage;
}

ImageVariant FindImageVariant(TVakDbsBase &database, const VersionedKey &image, const QString &requestedUsage,
                              const QString &language)
{
    const double dataVersion = database.GetConfig().GetDataBaseVersion();
    const QStringList keyFields = {u"P_IMAGES"_s, u"P_VER"_s};
    ImageVariant found;
    // Here usage and language are not read: at most the image type is filled in, and kinds stays
    // empty.
    if (dataVersion < 3.6) {
        TVakRecord row;
        if (dataVersion >= 2.9 && database.GetRecord(row, pool, keyFields, image.Values()))
            found.imageType = row.ValueOrEmpty(u"P_IMGTYPE"_s);
        return found;
    }

    QStringList usages; // the best first
    if (requestedUsage == "3D"_L1)
        usages = {u"3D"_s, {}, u"PR"_s};
    else if (requestedUsage == "PR"_L1)
        usages = {u"PR"_s, {}, u"3D"_s};
    else if (requestedUsage.isEmpty())
        usages = {{}, u"PR"_s, u"3D"_s};
    else
        throw CVException(u"Unknown Image-Usage"_s);

    TVakRecords rows;
    database.GetRecords(rows, pool, keyFields, image.Values());
    // One more than the worst possible rank, 2 * 2 + 1 = 5, so that the first suitable row is
    // accepted.
    qsizetype best = 2 * usages.size();
    for (const TVakRecord &row : rows) {
        const QString usage = row.Value(u"P_USAGE"_s);
        const QString rowLanguage = row.Value(u"P_SPRACH"_s);
        const qsizetype place = usages.indexOf(usage);
        if (place < 0)
            continue;
        // Recorded before the language is checked, so that kinds also names variants that cannot
        // be chosen.
        found.kinds.insert(GetUsageKind(usage, rowLanguage == language));
        // Usage counts before language. When "3D" is wanted, a 3D row in the language has rank 0,
        // a 3D row without language 1 and a plain row in the language 2.
        const qsizetype rank = 2 * place + (rowLanguage.isEmpty() ? 1 : 0);
        if ((rowLanguage != language && !rowLanguage.isEmpty()) || rank >= best)
            continue;
        best = rank;
        found.usage = usage;
        found.language = rowLanguage;
        found.imageType = row.ValueOrEmpty(u"P_IMGTYPE"_s);
        if (found.imageType == "2D"_L1)
            found.imageType.clear();
    }
    return found;
}

QString MakeDrawingFileName(TVakDbsBase &database, const VersionedKey &image, const QString &usage,
                            const QString &language, const QString &folder, const QString &imageType)
{
    QString extension = imageType;
    if (imageType == u'?') {
        extension.clear();
        const double dataVersion = database.GetConfig().GetDataBaseVersion();
        QStringList keyFields = {u"P_IMAGES"_s, u"P_VER"_s};
        QStringList keyValues = image.Values();
        if (dataVersion >= 3.6) {
            keyFields << u"P_SPRACH"_s << u"P_USAGE"_s;
            keyValues << language << usage;
        }
        TVakRecord row;
        if (dataVersion >= 2.9 && database.GetRecord(row, pool, keyFields, keyValues))
            extension = row.ValueOrEmpty(u"P_IMGTYPE"_s);
    }
    // Also reached when the lookup found no row or an empty type.
    if (extension.isEmpty())
        extension = u"tif"_s;
    return folder.isEmpty() ? MakeTempFileName(extension) : MakeRandomFileName(folder, extension);
}
