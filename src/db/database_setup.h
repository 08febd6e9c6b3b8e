#pragma once

#include "db/db_base.h"

// Making the database of a catalogue, and comparing it with its description.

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

// Whether the catalogue's rows lie on the disk of a database server.
bool IsOnDatabaseServer(TVakConfig &config);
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
