/*
 * Helper functions on top of a database connection and its configuration. They compare tables with
 * the configured description, create the database or clear its tables while reporting to the user,
 * pick the stored variant of an image, and read and sort parts lists. Several take a different
 * path by data version, because older databases lack some columns or use other keys. Apart from
 * QuietConnection, which holds a changed connection setting for its lifetime, they keep no state
 * between calls. ReadPartsList shows the usual order for parts lists: read the records, find their
 * level, then sort by that level.
 */
#include "db/database_routines.h"

#include "base/file_system.h"
#include "base/general_routines.h"
#include "base/translation.h"
#include "base/user_interaction.h"
#include "db/model/database_types.h"
#include "db/model/partslist_columns.h"
#include "db/module_heading.h"
#include "db/record_filter.h"
#include "db/sequence_list.h"

namespace
{
const QString pool = u"POOL"_s;
// The position of a name is the number of its UpdateMode; both conversions at the end of the file
// rely on this order.
const QStringList updateModeNames = {u"Ignore"_s, u"Normal"_s, u"OrgDB"_s};

// It takes over whether it notifies when it connects.
void Reconnect(TVakDbsBase &database, bool notify)
{
    database.SetConnected(false);
    database.SetNotifyChangeDataBase(notify);
    database.SetConnected(true);
}
} // namespace

// Connects the database again with notification off for the lifetime of the object. The former
// setting is read in the initializer list, before Reconnect overwrites it. The database must
// outlive this object, which keeps a pointer to it.
QuietConnection::QuietConnection(TVakDbsBase &database)
    : m_database(&database), m_notify(database.GetNotifyChangeDataBase())
{
    Reconnect(database, false);
}

QuietConnection::~QuietConnection()
{
    // Null means that Finish has already taken over the reconnecting.
    if (!m_database)
        return;
    // This also runs while another exception unwinds the stack, and an exception leaving a
    // destructor would end the program. A failure is therefore only logged here; callers who need
    // to know of it call Finish.
    try {
        Reconnect(*m_database, m_notify);
    } catch (const std::exception &e) {
        qWarning("The database could not be connected again: %s", qUtf8Printable(GetExceptionTextW(e)));
    }
}

void QuietConnection::Finish()
{
    // The pointer is cleared before reconnecting, so if Reconnect throws, the exception reaches
    // the caller and the destructor does not try a second time. Call this at most once, as there
    // is no database left afterwards.
    Reconnect(*std::exchange(m_database, nullptr), m_notify);
}

// True when the table is described, exists, and has every described field. String fields must also
// have exactly the described length; for other types being there is enough. Additional fields in
// the database go unnoticed, because only the description is walked through.
bool IsTableUpToDate(TVakDbsBase &database, const QString &table)
{
    const auto description = database.GetConfig().GetDataBaseDescription();
    const TVakDataBaseTable *described = description->FindTable(table);
    return described && database.TableExists(table) && std::ranges::all_of(described->fields, [&](const auto &field) {
               quint8 type = 0;
               int length = 0;
               bool caseInsensitive = false;
               return database.GetFieldInfo(table, field.GetName(), type, length, caseInsensitive, true) &&
                      (field.GetFieldType() != dtString || field.GetSize() == length);
           });
}

bool IndexesMatchDescription(TVakDbsBase &database, const QString &table, bool allIndexes)
{
    return database.CheckTableIndexes(table, nullptr, allIndexes);
}

bool CreateDatabaseWithRetry(TVakDbsBase &database, bool setVersion, QStringList *messages, double version,
                             const QStringList &keepTables)
{
    // Each round is a full attempt. A result of false and an exception both end in the dialog, and
    // only the answer "Retry" starts another round.
    for (;;) {
        QString message;
        try {
            if (database.CreateDatabase(setVersion, messages, version, keepTables))
                return true;
            message = TranslateWideText(u"!!Die Datenbank kann nicht erstellt werden."_s);
        } catch (const std::exception &e) {
            // The hint that the viewer may be running is given only when the configuration reports
            // it as running and the error is not a CVDBException; the original error text follows
            // in either case.
            const bool viewerMayRun =
                database.GetConfig().GetPelmarIstRunning() && !dynamic_cast<const CVDBException *>(&e);
            message = TranslateWideText(viewerMayRun ? u"!!Die Datenbank kann nicht erstellt werden, evtl. ist im "
                                                       "Moment der CD/DVD Viewer gestartet."_s
                                                     : u"!!Die Datenbank kann nicht erstellt werden."_s) +
                      u"\r\n\r\n"_s + TranslateWideText(u"!!Die ursprüngliche Fehlermeldung ist:"_s) + u"\r\n"_s +
                      GetExceptionTextW(e);
        }
        if (MessageDialogOwned(message, mtError, {mbAbort, mbRetry}, mbAbort) != mbRetry)
            return false;
    }
}

// Stops at the first exception, reports it and returns false; tables handled before it stay
// cleared. An empty list counts as success.
bool DeleteTables(TVakDbsBase &database, const QStringList &tables, RunReport &report)
{
    try {
        for (const QString &table : tables) {
            report.Message(WideFormatText(TranslateWideText(u"!!Tabelle %s wird gelöscht"_s), {table}), mlNormal, true);
            // One table per call, so that the message above names the table being worked on.
            database.ClearTables({table});
        }
    } catch (const std::exception &e) {
        report.Message(TranslateWideText(u"!!Datenbank erzeugen"_s) + u": "_s + GetExceptionTextW(e), mlError);
        return false;
    }
    return true;
}

// Adds up the field sizes of each index and lists those above maxLength. It goes on after a hit,
// so messages names all of them, not just the first. With a limit of 255, fields of 200 and 60
// give a line ending in "-> 260"; a sum of exactly 255 still fits.
bool CheckIndexLengths(int maxLength, const TVakDataBaseDescription &description, const QString &language,
                       bool withOptional, QStringList &messages)
{
    bool allFit = true;
    for (const TVakDataBaseTable &table : description) {
        for (int i = 0; i < table.IndexCount(); ++i) {
            const TVakDataBaseIndex &index = table.GetIndex(i);
            if (index.optional && !withOptional)
                continue;
            int length = 0;
            QStringList fields;
            for (const QString &name : index.Fields) {
                // A name that the table description does not know adds nothing to the length and
                // is missing from the message.
                if (const TVakDataBaseField *field = table.FindField(name)) {
                    length += field->GetSize();
                    fields << WideFormatText(u"%s (%d)"_s, {field->GetDisplayText(language), field->GetSize()});
                }
            }
            if (length <= maxLength)
                continue;
            messages << WideFormatText(u"%s (%s) -> %d"_s, {table.GetDisplayText(), fields.join(u", "_s), length});
            allFit = false;
        }
    }
    return allFit;
}

void RemoveMissingFields(TVakDbsBase &database, const QString &table, QStringList &fields)
{
    // Shortens the caller's list in place; the remaining fields keep their order.
    fields.removeIf([&](const QString &field) { return !database.FieldExists(table, field); });
}

// Goes by the description alone, without asking the database. A table that is not described gives
// an empty list.
QStringList ListMultiLanguageFields(TVakConfig &config, const QString &table)
{
    QStringList names;
    const auto description = config.GetDataBaseDescription();
    if (const TVakDataBaseTable *described = description->FindTable(table)) {
        for (const TVakDataBaseField &field : described->fields) {
            if (field.MehrSprachig)
                names << field.GetName();
        }
    }
    return names;
}

QString ReadDatabasePassword(TVakDbsBase &database)
{
    TVakConfig &config = database.GetConfig();
    const DatabaseType *type = FindDatabaseType(config.GetDataBaseType());
    // Only file-based database types have their password read here, under a key that depends on
    // the type. Other or unknown types give an empty text.
    return type && type->IsFiles() ? config.ReadEncryptedString(type->PasswordKey()) : QString();
}

void FillStuecklistenFelderFromTable(TStuecklistenFelder &columns, const QString &table, TVakConfig &config)
{
    // Cleared before the lookup, so an undescribed table leaves no columns of an earlier call
    // behind.
    columns.Clear();
    const auto description = config.GetDataBaseDescription();
    const TVakDataBaseTable *described = description->FindTable(table);
    if (!described)
        return;
    const QStringList languages = config.GetViewerLanguages();
    for (const TVakDataBaseField &field : described->fields) {
        // Blob fields get no column, so a column's position can differ from the position of its
        // field in the description.
        if (field.GetFieldType() == dtBlob)
            continue;
        auto column = std::make_unique<TStuecklistenFeld>(table + u'.' + field.GetName());
        field.FillDisplayTexts(column->Text, languages);
        column->Breite = field.GetSize();
        column->multiLanguage = field.MehrSprachig;
        if (field.MehrSprachig)
            column->Sprache = config.GetDataBaseLanguage();
        columns.AddFeld(std::move(column));
    }
}

// Column i of the list must belong to result column i of the query. Columns of other tables are
// skipped but still count: if the first and third belong to the table, indexes 0 and 2 are read.
void ReadPartsListRowIntoRecord(TVakDbsBase &database, DbQuery query, const QString &table, TVakRecord &record,
                                const TStuecklistenFelder &columns)
{
    record.Clear();
    for (int i = 0; i < columns.Count(); ++i) {
        const TStuecklistenFeld &column = columns.GetFeld(i);
        if (column.GetTableName() == table)
            record.SetValue(column.GetFieldName(), database.GetFieldValueByIndex(query, i));
    }
}

// Only "3D" and the empty usage have kinds of their own; any other text, "PR" included, counts as
// other.
UsageKind GetUsageKind(const QString &usage, bool sameLanguage)
{
    if (usage == "3D"_L1)
        return sameLanguage ? uk3D : uk3DOtherLanguage;
    if (usage.isEmpty())
        return sameLanguage ? ukPlain : ukPlainOtherLanguage;
    return sameLanguage ? ukOther : ukOtherOtherLanguage;
}

// Picks the best row of an image for the requested usage and language, and collects in kinds which
// variants there are. Without a fitting row, usage, language and type stay at their defaults,
// though kinds may be filled.
ImageVariant FindImageVariant(TVakDbsBase &database, const VersionedKey &image, const QString &requestedUsage,
                              const QString &language)
{
    const double dataVersion = database.GetConfig().GetDataBaseVersion();
    const QStringList keyFields = {u"P_IMAGES"_s, u"P_VER"_s};
    ImageVariant found;
    // Below 3.6 rows are not told apart by usage or language, so a single record supplies at most
    // the image type. Below 2.9 the type is not read either.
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
    // The highest possible rank is one less than this, so the first fitting row always beats the
    // start value.
    qsizetype best = 2 * usages.size();
    for (const TVakRecord &row : rows) {
        const QString usage = row.Value(u"P_USAGE"_s);
        const QString rowLanguage = row.Value(u"P_SPRACH"_s);
        const qsizetype place = usages.indexOf(usage);
        if (place < 0)
            continue;
        // Inserted before the language test, so variants in other languages are recorded even
        // though they cannot be chosen.
        found.kinds.insert(GetUsageKind(usage, rowLanguage == language));
        // Usage weighs more than language, and a row in the wanted language comes before one
        // without a language. If "3D" is requested, a "3D" row without language has rank 1 and
        // beats a plain row in the right language with rank 2. On equal rank the earlier row
        // stays.
        const qsizetype rank = 2 * place + (rowLanguage.isEmpty() ? 1 : 0);
        if ((rowLanguage != language && !rowLanguage.isEmpty()) || rank >= best)
            continue;
        best = rank;
        found.usage = usage;
        found.language = rowLanguage;
        found.imageType = row.ValueOrEmpty(u"P_IMGTYPE"_s);
        // "2D" is passed on as an empty type, for which MakeDrawingFileName uses the extension
        // "tif".
        if (found.imageType == "2D"_L1)
            found.imageType.clear();
    }
    return found;
}

QString MakeDrawingFileName(TVakDbsBase &database, const VersionedKey &image, const QString &usage,
                            const QString &language, const QString &folder, const QString &imageType)
{
    QString extension = imageType;
    // A question mark asks for the type to be looked up; any other text is taken as the extension
    // itself.
    if (imageType == u'?') {
        extension.clear();
        const double dataVersion = database.GetConfig().GetDataBaseVersion();
        QStringList keyFields = {u"P_IMAGES"_s, u"P_VER"_s};
        QStringList keyValues = image.Values();
        // From 3.6 on language and usage belong to the key. Fields and values are matched by
        // position, so both lists have to grow in the same order.
        if (dataVersion >= 3.6) {
            keyFields << u"P_SPRACH"_s << u"P_USAGE"_s;
            keyValues << language << usage;
        }
        TVakRecord row;
        if (dataVersion >= 2.9 && database.GetRecord(row, pool, keyFields, keyValues))
            extension = row.ValueOrEmpty(u"P_IMGTYPE"_s);
    }
    if (extension.isEmpty())
        extension = u"tif"_s;
    return folder.isEmpty() ? MakeTempFileName(extension) : MakeRandomFileName(folder, extension);
}

// An assembly has a heading when KATALOG holds an entry in which it is its own part. The key
// values are therefore passed twice, for the assembly columns and for the part columns. The root
// and assemblies without such an entry get defaultText.
QString GetModuleHeadingLineIfHead(TVakDbs &database, TVisObject &vis, TPluginApiWrapper *wrapper,
                                   const VersionedKey &assembly, const QString &defaultText,
                                   const QString &columnLanguage, const QString &headingLanguage, bool fallback)
{
    if (assembly.IsRoot() || !database.RecordExists(u"KATALOG"_s, {u"K_VARI"_s, u"K_VER"_s, u"K_SACH"_s, u"K_SVER"_s},
                                                    assembly.Values() + assembly.Values()))
        return defaultText;
    return GetModuleHeadingLine(database, vis, wrapper, {}, assembly, columnLanguage, headingLanguage, fallback);
}

bool IsPlaceholderModuleKey(const VersionedKey &module)
{
    return module == VersionedKey{u"$$"_s};
}

void SortEntriesByPlace(TVakDbsBase &database, TVakRecords &rows)
{
    // From version 4.6 on K_SEQNR decides and K_LFDNR orders entries with the same number; older
    // databases are sorted by K_LFDNR alone.
    const QStringList fields =
        DbVersionAtLeast46(database) ? QStringList{u"K_SEQNR"_s, u"K_LFDNR"_s} : QStringList{u"K_LFDNR"_s};
    rows.SortByFieldKinds(fields, {feAutomatic, feAutomatic});
}

// Sorts rows in place and returns the text each was sorted by, so that text i belongs to row i
// afterwards.
QStringList SortPartsList(TVakDbs &database, const QString &level, TVakRecords &rows)
{
    SortEntriesByPlace(database, rows);
    const auto types = database.GetConfig().GetStuecklistenDescription();
    const TEbenenDaten *type = types->GetEbene(level);
    const QString place = DbVersionAtLeast46(database) ? u"K_SEQNR"_s : u"K_LFDNR"_s;
    QStringList texts;
    // Without a sort field of its own, or with the place as that field, the order made above is
    // already final.
    if (!type || type->SortFeld.isEmpty() || type->SortFeld == "KATALOG."_L1 + place) {
        for (const TVakRecord &row : rows)
            texts << row.ValueOrEmpty(place);
        return texts;
    }

    TStuecklistenFelder column;
    column.AddFeld(std::make_unique<TStuecklistenFeld>(type->SortFeld));
    database.GetConfig().ApplyDataBaseDescription(column);
    const QString language = database.GetConfig().GetDataBaseLanguage();
    // The texts are all made before any row is moved, because each call gets a pointer to its row.
    for (const TVakRecord &row : rows)
        texts << database
                     .FillStuecklistenZeileTexts(column,
                                                 {.assembly = row.GetKey(u"K_VARI"_s, u"K_VER"_s),
                                                  .lfdNr = row.ValueOrEmpty(u"K_LFDNR"_s),
                                                  .katalog = &row},
                                                 {}, language, true)
                     .value(0);
    const SortColumn byText = {.type = feAutomatic};
    TVakRecords sorted;
    QStringList sortedTexts;
    // The order consists of indexes into the old list. Texts "C", "A", "B" give 1, 2, 0, and each
    // record is moved out once. The comparison reads only texts, which stays unchanged, and rows
    // is replaced after the loop.
    for (const int row : SortedOrder(rows.Count(), {&byText, 1}, [&](int row, int) { return texts.at(row); })) {
        sorted.Add(std::move(rows.GetRecord(row)));
        sortedTexts << texts.at(row);
    }
    rows = std::move(sorted);
    return sortedTexts;
}

TVakRecords ReadPartsList(TVakDbs &database, const VersionedKey &assembly, TEbenenDaten &level)
{
    QString levelKey;
    TVakRecords records;
    // Supplies the level key along with the records; the level lookup and the sorting below both
    // need it, so this call comes first.
    database.ReadStuecklisteRecords(levelKey, records, true, false, assembly);
    const auto levels = database.GetConfig().GetStuecklistenDescription();
    // If the key has no level in the description, the caller's level keeps its former content.
    if (const TEbenenDaten *found = levels->GetEbene(levelKey))
        level = *found;
    SortPartsList(database, levelKey, records);
    return records;
}

bool PassesDisplayFilter(TVakDbsBase &database, const QString &table, const TVakRecord &record)
{
    return database.GetFilter().PassesFilter(table, record);
}

void ApplyDisplayFilter(TVakDbsBase &database, const QString &table, TVakRecords &records)
{
    database.GetFilter().FilterRecords(table, records);
}

QString GetUpdateModeName(UpdateMode mode)
{
    // A mode without a name gives an empty text, since value() checks the index.
    return updateModeNames.value(mode);
}

UpdateMode GetUpdateModeFromName(const QString &name)
{
    // An unknown name has index -1, which is raised to 0 and so means the first mode, "Ignore".
    // Upper and lower case matter.
    return UpdateMode(std::max(qsizetype(0), updateModeNames.indexOf(name)));
}
