#pragma once

#include "dbbackends/sql_session.h"

// The files of H2 databases, and what all that work with them need. File names have the stored form.

inline const QString H2UserName = QStringLiteral("cv");

// For a copy that stays beside the database.
QString GetFreeName(const QString &folder, const QString &database);
// The main file comes last: until then there is no database of that name.
void RenameDatabase(const QString &folder, const QString &database, const QString &newName);
// Gives the files such a name: what cannot be read may still be of value to somebody. A backup belongs into its former
// place.
void PutAside(const QString &folder, const QString &database);

bool HasTable(SqlSession &session, const QString &table);
// Makes a table of another database visible in the session, for reading.
void LinkTable(SqlSession &session, const QString &name, const QString &table, const QString &url,
               const QString &password);
