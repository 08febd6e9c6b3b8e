/*
 * Notices changes to KATALOG and MAT and marks the search indexes invalid once, when the outermost
 * bracket closes. The constructor counts the brackets and notes whether there is an index, the
 * write functions set the change flag, and End acts on both when the count is back at zero. A
 * bracket without such a write leaves the indexes alone.
 */
#include "db/edit_bracket.h"

#include "base/number_date_text.h"

namespace
{
const QString indexKey = u"SearchIndexKey"_s;
const QString partIndexKey = u"SearchMatIndexKey"_s;

// Of the brackets that are open, for all databases: only the user-interface thread edits.
int depth = 0;
bool hadIndex = false;
bool dataChanged = false;

// One that is being built counts as well: it may have been too early for the change.
bool HasAnyIndex(TVakDbsBase &database)
{
    // The connection is checked first, so that no key is read without one.
    return database.GetConnected() &&
           !(database.ReadKeyValue(indexKey).isEmpty() && database.ReadKeyValue(partIndexKey).isEmpty());
}

void ClearKeyValue(TVakDbsBase &database, const QString &key)
{
    if (!database.ReadKeyValue(key).isEmpty())
        database.WriteKeyValue(key, {});
}

template <typename Write>
void WriteInBracket(TVakDbsBase &database, Write write)
{
    // The order matters: the outermost constructor resets dataChanged, so it is set afterwards,
    // and before the write, so that a write failing halfway still counts. The explicit End lets a
    // failure to mark the indexes reach the caller, where the destructor would only log it.
    SearchIndexEdit edit(database);
    dataChanged = true;
    write();
    edit.End();
}
} // namespace

SearchIndexEdit::SearchIndexEdit(TVakDbsBase &database) : m_database(&database)
{
    if (depth == 0) {
        dataChanged = false;
        // Read now: another program may start to build the index while this one edits.
        hadIndex = IsSearchIndexAutoInvalidate(database.GetConfig()) && HasAnyIndex(database);
    }
    ++depth;
}

SearchIndexEdit::~SearchIndexEdit()
{
    // An exception that left a destructor would end the program.
    try {
        End();
    } catch (const std::exception &e) {
        qWarning("The search indexes could not be marked invalid: %s", qUtf8Printable(GetExceptionTextW(e)));
    }
}

void SearchIndexEdit::End()
{
    // Taking the pointer away makes a second End do nothing, so the destructor after an explicit
    // End does not lower depth twice.
    TVakDbsBase *database = std::exchange(m_database, nullptr);
    if (!database || --depth > 0 || !dataChanged)
        return;
    dataChanged = false;
    // hadIndex covers an index that was there when the outermost bracket opened, the second look
    // one that appeared since.
    if (IsSearchIndexAutoInvalidate(database->GetConfig()) && (hadIndex || HasAnyIndex(*database)))
        InvalidateSearchIndexes(*database);
}

void InsertKatalogRecord(TVakDbsBase &database, const TVakRecord &record, QStringList *warnings)
{
    WriteInBracket(database, [&] { database.InsertRecord(u"KATALOG"_s, record, warnings); });
}

void UpdateKatalogRecord(TVakDbsBase &database, const QStringList &keyFields, const QStringList &keyValues,
                         const TVakRecord &record, QStringList *warnings)
{
    WriteInBracket(database, [&] { database.UpdateRecord(u"KATALOG"_s, keyFields, keyValues, record, warnings); });
}

void DeleteKatalogRecord(TVakDbsBase &database, const QStringList &keyFields, const QStringList &keyValues)
{
    WriteInBracket(database, [&] { database.DeleteRecordWithTexts(u"KATALOG"_s, keyFields, keyValues); });
}

void InsertMatRecord(TVakDbsBase &database, const TVakRecord &record, QStringList *warnings)
{
    WriteInBracket(database, [&] { database.InsertRecord(u"MAT"_s, record, warnings); });
}

void UpdateMatRecord(TVakDbsBase &database, const QStringList &keyFields, const QStringList &keyValues,
                     const TVakRecord &record, QStringList *warnings)
{
    WriteInBracket(database, [&] { database.UpdateRecord(u"MAT"_s, keyFields, keyValues, record, warnings); });
}

void DeleteMatRecord(TVakDbsBase &database, const QStringList &keyFields, const QStringList &keyValues)
{
    WriteInBracket(database, [&] { database.DeleteRecordWithTexts(u"MAT"_s, keyFields, keyValues); });
}

bool IsSearchIndexValid(TVakDbsBase &database)
{
    // Another text under the key, such as that of an index still being built, does not count as
    // valid.
    return database.GetConfig().GetDataBaseVersion() >= 4.3 && database.GetConnected() &&
           database.ReadKeyValue(indexKey) == "Valid"_L1;
}

bool IsSearchIndexAutoInvalidate(TVakConfig &config)
{
    // Without the setting the value is 2, so edits mark nothing invalid until 3 is configured.
    return config.GetDataBaseVersion() >= 4.3 && config.ReadInteger(u"DATABASE\\Suche\\SucheStrategy"_s, 2) == 3;
}

void InvalidateSearchIndexes(TVakDbsBase &database)
{
    ClearKeyValue(database, indexKey);
    ClearKeyValue(database, partIndexKey);
    const QString today = DateToYYYYMMDD(Now());
    // The date is written at most once a day, and also when both keys were already empty.
    if (database.ReadKeyValue(u"SearchIndexInvalidDate"_s) != today)
        database.WriteKeyValue(u"SearchIndexInvalidDate"_s, today);
}
