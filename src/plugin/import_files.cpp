#include "plugin/import_files.h"

#include "base/file_system.h"
#include "base/number_date_text.h"
#include "base/path_copy.h"
#include "base/path_map.h"
#include "base/translation.h"
#include "config/config_facade.h"

#include <QDateTime>

namespace
{
const QString smallPicture = u"LOWRES"_s;

QString rememberedVersion; // of the last document

struct ImportField {
    QString table;
    QString field;
    QString marker = {};
    bool isFile = false; // keeps its extension
};

const std::vector<ImportField> &ImportFields()
{
    static const std::vector<ImportField> fields = {
        {u"DOKU"_s, u"D_NR"_s},
        {.table = u"DOKU"_s, .field = u"D_FILE"_s, .isFile = true},
        {u"IMAGES"_s, u"I_IMAGES"_s, smallPicture, true},
        {u"POOLENTRY"_s, u"PE_IMAGES"_s, smallPicture, true},
        {u"POOL"_s, u"P_IMAGES"_s, smallPicture, true},
        {u"ESTRUCT"_s, u"ES_LFDNR"_s, u"xxx"_s},
        {u"ESTRUCT"_s, u"ES_KEYDEST"_s, u"xxx"_s},
        {u"ESTRUCT"_s, u"ES_DESTSCHEMAENTRY"_s, u"xxx"_s},
        {u"ESCHEMAENTRY"_s, u"EH_SCHEMAENTRY"_s},
        {u"ESCHEMAENTRY"_s, u"EH_SCHEMA"_s},
        {u"ESCHEMAHEAD"_s, u"EH_SCHEMA"_s},
    };
    return fields;
}

// "07", "7" and "-1", also with more behind them, but no longer number.
bool IsVersionSuffix(const QString &suffix)
{
    return suffix == u'-' || (IsIntegerText(suffix.left(2)) && !(suffix.size() > 2 && IsIntegerText(suffix.left(3))));
}

// The part behind the last "_" of the name; that of a folder is none.
qsizetype SuffixPosition(const QString &name)
{
    const qsizetype position = name.lastIndexOf(u'_');
    return position > std::max(name.lastIndexOf(u'\\'), name.lastIndexOf(u'/')) ? position : -1;
}

// Returns whether the name had a marker or a version; that is then in version.
bool StripNameSuffix(QString &name, const QString &marker, bool keepExtension, QString *version = nullptr)
{
    const QString extension = keepExtension ? UniExtractFileExt(name) : QString();
    QString stripped = name;
    qsizetype position = SuffixPosition(stripped);
    if (position >= 0 && !marker.isEmpty() && stripped.indexOf(marker, position) >= 0) {
        stripped.truncate(position);
        position = SuffixPosition(stripped);
    }
    if (const QString suffix = position < 0 ? QString() : stripped.mid(position + 1); IsVersionSuffix(suffix)) {
        stripped.truncate(position);
        if (version)
            *version = suffix.left(2);
    }
    if (stripped == name)
        return false;
    name = stripped + extension;
    return true;
}

bool IsAdjusted(const ImportField &field, const TVakRecord &record)
{
    if (field.marker == smallPicture)
        return !record.ValueOrEmpty(field.field).contains("\\TOP"_L1);
    // Short keys before a "_" are those of nodes without versions.
    const qsizetype separator = field.table == "ESTRUCT"_L1 ? record.ValueOrEmpty(u"ES_KEY"_s).indexOf(u'_') : -1;
    return separator < 0 || separator > 2;
}

QString BackupFileName(const QString &file)
{
    return AddTrailingBackslash(UniExtractFileDir(file)) + u"$$"_s + StripFileExtension(file, true) + u'_' +
           QDateTime::currentDateTime().toString(u"yyyyMMdd'T'HHmmss"_s) + UniExtractFileExt(file);
}

void AddFileMessage(QStringList &messages, const QString &message, const QString &file)
{
    messages << WideFormatText(TranslateWideText(message), {PathMap::ToNative(file)});
}

void MoveOver(const QString &file, const QString &newName, QStringList &messages)
{
    UniDeleteFile(newName);
    if (!UniRenameFile(file, newName))
        AddFileMessage(messages, u"!!Datei %s kann nicht umbenannt werden"_s, file);
}

QString HotspotFileOf(const QString &graphic)
{
    return ReplaceFileExtension(graphic, u".sen"_s);
}

// In steps of two seconds.
int DateDifference(const QString &fileA, const QString &fileB)
{
    return std::abs(QueryFileAge(fileA) - QueryFileAge(fileB));
}

void RetireOldGraphic(const QString &file, QStringList &messages)
{
    AddFileMessage(messages, u"!!Alte Grafikdatei gefunden! (%s)"_s, file);
    const QString hotspots = HotspotFileOf(file);
    const bool belongsToIt = IsExistingFile(hotspots) && DateDifference(hotspots, file) < 5;
    const QString backup = BackupFileName(file);
    MoveOver(file, backup, messages);
    if (belongsToIt)
        MoveOver(hotspots, HotspotFileOf(backup), messages);
}

// All pictures of the drawing, whatever their version.
QStringList FindGraphics(const QString &folder, const QString &drawing)
{
    QStringList files;
    for (const QString &mask : {u"*.png"_s, u"*.tif"_s, u"*.jpg"_s})
        FindFilesToList(files, folder, drawing + mask);
    files.removeIf([&](const QString &file) {
        QString name = StripFileExtension(file, true);
        StripNameSuffix(name, smallPicture, false);
        return UpperCaseText(name) != UpperCaseText(drawing);
    });
    return files;
}
} // namespace

bool IsImportTableHandled(const QString &table)
{
    const std::vector<ImportField> &fields = ImportFields();
    return std::any_of(fields.begin(), fields.end(), [&](const ImportField &field) { return field.table == table; });
}

bool AdjustImportRecord(const QString &table, TVakRecord &record)
{
    rememberedVersion.clear();
    bool changed = false;
    for (const ImportField &field : ImportFields()) {
        if (field.table != table || !IsAdjusted(field, record))
            continue;
        QString value = record.ValueOrEmpty(field.field);
        if (!StripNameSuffix(value, field.marker, field.isFile, table == "DOKU"_L1 ? &rememberedVersion : nullptr))
            continue;
        record.SetValue(field.field, value);
        changed = true;
    }
    if (table == "DOKU"_L1 && record.ValueOrEmpty(u"D_SPRACH"_s) == "Z2"_L1) {
        record.SetValue(u"D_SPRACH"_s, u"US"_s);
        changed = true;
    }
    return changed;
}

bool CopyImportFile(const QString &source, const QString &target, QStringList &messages)
{
    const QString versioned = rememberedVersion.isEmpty()
                                  ? source
                                  : StripFileExtension(source) + u'_' + rememberedVersion + UniExtractFileExt(source);
    const QString file = IsExistingFile(versioned) ? versioned : source;
    if (!IsExistingFile(file)) {
        AddFileMessage(messages, u"!!Datei %s nicht gefunden!"_s, versioned);
        return true;
    }
    const qint32 formerAge = QueryFileAge(target);
    const bool isReplaced = IsExistingFile(target);
    try {
        if (isReplaced && CompareFiles(file, target))
            return true; // it keeps its time, or the next update would carry it
        CopyFileWithProgress(file, target);
    } catch (const std::exception &) {
        AddFileMessage(messages, u"!!Datei %s kann nicht kopiert werden"_s, file);
        return false;
    }
    // Each version has a date of its own, the same in every time zone. Without one the copy has the time of its source.
    if (!rememberedVersion.isEmpty()) {
        const QDateTime date = QDateTime(QDate(2013, 1, 1), QTime(10, 0))
                                   .addSecs(QDateTime::currentDateTime().offsetFromUtc())
                                   .addDays(rememberedVersion.toInt());
        SetFileAgeByName(target, DosDateTime(date));
    }
    // Updates and the document search only look at what is newer.
    if (isReplaced && quint32(QueryFileAge(target)) <= quint32(formerAge))
        SetFileAgeByName(target, DosDateTime(FromDosDateTime(formerAge).addSecs(2)));
    return true;
}

void PrepareImportGraphic(TVakConfig &config, const QString &rootFolder, QString &fileName, QStringList &messages)
{
    if (fileName.isEmpty() || UniExtractFileName(fileName).startsWith("TOP_"_L1))
        return;
    const QString key = u"PELMAR\\IMPORT\\Excel\\BildPfad"_s;
    const QString setting = config.ReadString(key);
    const QString pictures = StripTrailingDelimiters(
        rootFolder.isEmpty() || setting.isEmpty() ? config.ReadFileName(key) : ExpandRelativePath(setting, rootFolder));
    const QString folder = UniExtractFileDir(pictures + u'\\' + fileName);
    QString drawing = StripFileExtension(fileName, true);
    StripNameSuffix(drawing, smallPicture, false);
    if (drawing.size() <= 4 || !PathMap::IsInside(pictures, folder)) {
        AddFileMessage(messages, u"!!Ungültige Zeichnungsangabe: %s"_s, fileName);
        return;
    }
    QStringList graphics = FindGraphics(folder, drawing);
    if (graphics.isEmpty())
        return;
    QString newest = graphics.takeFirst();
    for (const QString &graphic : std::as_const(graphics)) {
        const bool isNewer = QueryFileAge(graphic) > QueryFileAge(newest);
        RetireOldGraphic(isNewer ? newest : graphic, messages);
        if (isNewer)
            newest = graphic;
    }
    const QString hotspots = HotspotFileOf(newest);
    if (IsExistingFile(hotspots) && DateDifference(hotspots, newest) > 5)
        MoveOver(hotspots, BackupFileName(hotspots), messages);
    if (!IsExistingFile(hotspots))
        AddFileMessage(messages, u"!!Keine Hotspot-Datei gefunden! (%s)"_s, hotspots);
    StripBaseDirectory(pictures, newest);
    fileName = UpperCaseText(newest);
}
