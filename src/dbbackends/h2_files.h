#pragma once

#include "dbbackends/sql_session.h"

// The files of H2 databases, and what all that work with them need. File names have the stored form.

inline const QString H2UserName = QStringLiteral("cv");

// Why no database can be written in a folder that a file manager has opened, for people. Nothing for others.
QString FindShareProblem(const QString &folder);
// For a file that stays beside the database: what cannot be read may still be of value to somebody.
QString GetFreeName(const QString &folder, const QString &database);
// With all parts of the file. The main one is renamed last: until then there is no database of that name.
void RenameDatabase(const QString &file, const QString &newFile);
// No link in the place of a file leads a copy out of the new folder, or another file into it.
void CopyDatabase(const QString &file, const QString &newFile);

// Somebody may be copying another one over it without a lock, such as the next edition of a medium.
bool HasJustChanged(const QString &file);

bool HasTable(SqlSession &session, const QString &table);
ResultSet::Columns GetColumns(SqlSession &session, const QString &table);
QString Quoted(const QString &text); // as a text in a statement
// Makes a table of another database visible: in the session, for reading, or in a whole database in memory.
void LinkTable(SqlSession &session, const QString &name, const QString &table, const QString &url,
               const QString &password, bool inMemory = false);
