#pragma once

#include <QStringList>

class TVakDatenSatz;
class TVakDbsBase;
class TVakRecord;

// Whoever gives a part, an assembly, a drawing or a document another number leaves a trace in the table KEYVALUE, by
// which those who have it open find it again. Without one, as from older programs and before database version 3.5, it
// counts as deleted there.
void NoteRename(TVakDbsBase &database, const QString &table, const QStringList &from, const QStringList &to);
// What had this key was deleted, or is there again.
void ForgetRename(TVakDbsBase &database, const QString &table, const QStringList &key);
// The key that a row has now which people have open; empty when it has kept its own, or was deleted. Another row can
// have the former key by then.
QStringList FollowRename(TVakDbsBase &database, const TVakDatenSatz &row);

// Of the table KEYVALUE: the traces belong to the catalogue in which people work, and not into copies of it.
bool IsRenameTrace(const TVakRecord &row);
void ForgetAllRenames(TVakDbsBase &database);

// For runs that read a row now and its drawing or prices later, such as those that make a medium or a book.
class RenameWatch
{
public:
    explicit RenameWatch(TVakDbsBase &database);
    // For whoever waits for the run; empty when nobody has renamed anything since.
    QString GetWarning() const;

private:
    TVakDbsBase &m_database;
    const QStringList m_before; // the traces
};
