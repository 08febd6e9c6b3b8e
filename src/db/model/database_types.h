#pragma once

#include "db/model/sql_dialects.h"

#include <span>

// A type of database that catalogues live in. The row here is the first thing that a new one needs; its back end and
// its settings dialog stand in tables of their own, by the same id.
struct DatabaseType {
    QString id;      // as the settings name it, compared exactly
    QString caption; // none: only old catalogues name it, and nothing opens it any more
    TVakSqlStatementClass dialect;
    TVakSqlStatementClass unicodeDialect; // where the tables hold wide text; none when it is the same
    // Of a database that is made of files: the key below which its folders and its password stand.
    QString filesKey;

    bool IsFiles() const { return !filesKey.isEmpty(); }
    QString LocalFolderKey() const { return filesKey + QStringLiteral("\\Verzeichnis\\Local"); }
    QString PasswordKey() const { return filesKey + QStringLiteral("\\Password"); }
};

std::span<const DatabaseType> AllDatabaseTypes();
const DatabaseType *FindDatabaseType(const QString &id); // null for any other

// The dialect of a type, null for any other. unicode: the tables hold wide text; only MySQL tells the two apart.
TVakSqlStatementClass GetSqlStatementClass(const QString &databaseType, bool unicode = false);
