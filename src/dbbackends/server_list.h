#pragma once

#include <QStringList>

// Nobody can list the database servers of a network any more, so people are offered those that they have entered
// before.
QStringList LoadAvailableServerlist(const QString &databaseType);
// The databases that Oracle's own file of names lists, and the folder where that is.
QStringList LoadOracleAliases();
QString GetOracleNamesFolder(); // native; empty when nothing tells
void RememberServer(const QString &databaseType, const QString &server);
