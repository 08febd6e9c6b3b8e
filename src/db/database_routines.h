#pragma once

#include "db/catalogue_db.h"

#include <set>

class TPluginApiWrapper;
class TVisObject;

// Routines over the database that several parts of the system share.

// While it lives nobody learns that the database changes: it is connected anew, and again at the end, which tells
// everyone. Not to be used inside a transaction.
class QuietConnection
{
public:
    explicit QuietConnection(TVakDbsBase &database);
    ~QuietConnection();
    // Must be called at the end: raises when the database cannot be connected again.
    void Finish();
    QuietConnection(const QuietConnection &) = delete;
    QuietConnection &operator=(const QuietConnection &) = delete;

private:
    TVakDbsBase *m_database;
    const bool m_notify;
};

// Whether the database has every described field of the table, texts in the described length.
bool IsTableUpToDate(TVakDbsBase &database, const QString &table);
// The unique indexes, or all.
bool IndexesMatchDescription(TVakDbsBase &database, const QString &table, bool allIndexes);
// Arguments and result of TVakDbsBase::CreateDatabase; the user can have it tried again. False when the user gives up.
bool CreateDatabaseWithRetry(TVakDbsBase &database, bool setVersion, QStringList *messages = nullptr,
                             double version = 0, const QStringList &keepTables = {});
// Empties the tables. False, with an error message, at the first that fails.
bool DeleteTables(TVakDbsBase &database, const QStringList &tables, RunReport &report = RunReport::None());
// Adds a message for each index whose fields are longer together than maxLength. withOptional: also the indexes that
// not every back end has.
bool CheckIndexLengths(int maxLength, const TVakDataBaseDescription &description, const QString &language,
                       bool withOptional, QStringList &messages);
// Removes the names that the table in the database lacks.
void RemoveMissingFields(TVakDbsBase &database, const QString &table, QStringList &fields);
QStringList ListMultiLanguageFields(TVakConfig &config, const QString &table);
// Empty for a type of database that has none.
QString ReadDatabasePassword(TVakDbsBase &database);

// Columns for all fields of the table.
void FillStuecklistenFelderFromTable(TStuecklistenFelder &columns, const QString &table, TVakConfig &config);
// The fields of one table from the current row of a query that selects the columns in their order.
void ReadPartsListRowIntoRecord(TVakDbsBase &database, DbQuery query, const QString &table, TVakRecord &record,
                                const TStuecklistenFelder &columns);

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

// The heading of an assembly in one line; the default text for the root and for what has no header.
QString GetModuleHeadingLineIfHead(TVakDbs &database, TVisObject &vis, TPluginApiWrapper *wrapper,
                                   const VersionedKey &assembly, const QString &defaultText,
                                   const QString &columnLanguage, const QString &headingLanguage, bool fallback);
inline bool IsRootModuleKey(const VersionedKey &module)
{
    return module.IsRoot();
}
bool IsPlaceholderModuleKey(const VersionedKey &module);

// By their places in the parts list.
void SortEntriesByPlace(TVakDbsBase &database, TVakRecords &rows);
// The rows of one parts list as people see them: by the texts of the field that its type is sorted by, then by their
// places. The result is these texts, in that order; without such a field those of the places.
QStringList SortPartsList(TVakDbs &database, const QString &level, TVakRecords &rows);
// The entries that pass the record filter, in their order, and the type of the list.
TVakRecords ReadPartsList(TVakDbs &database, const VersionedKey &assembly, TEbenenDaten &level);
// The assembly that an entry stands for; empty for parts.
inline VersionedKey GetInnerAssembly(const TVakRecord &entry)
{
    return entry.GetKey(u"K_SACH"_s, u"K_SVER"_s);
}

// Whether the database's filter shows the record.
bool PassesDisplayFilter(TVakDbsBase &database, const QString &table, const TVakRecord &record);
void ApplyDisplayFilter(TVakDbsBase &database, const QString &table, TVakRecords &records);

// How an update treats a table.
enum UpdateMode : quint8 { umIgnore = 0, umNormal = 1, umOrgDB = 2 };
QString GetUpdateModeName(UpdateMode mode);
UpdateMode GetUpdateModeFromName(const QString &name); // umIgnore for any other name
