#pragma once

#include "media/cd/media_order.h"

class TVakDbs;

// What is new for those who have a medium of the catalogue: the programs of its viewer, or its settings. The names of
// files in lists are relative to the folder that they were found in.

// All files below the folder.
QStringList ListUpdateFiles(const QString &folder);
// The files below the folder that are missing or different below the reference's. Those whose names begin with a prefix
// do not count. Ends early when the run is cancelled.
QStringList CompareFolders(const QString &folder, const QString &referenceFolder, const QStringList &prefixes,
                           RunReport &report);
// Deletes the others.
void DeleteUnchangedFiles(const QString &folder, const QString &referenceFolder, RunReport &report);
// Whether one of the files is a program that the catalogue's installer starts as administrator.
bool NeedsAdminRights(const QStringList &files, TVakConfig &config);

// These put into the order's folder what the receivers of the reference lack, and return its files: none when nothing
// has changed, or with a message that says why not. The order tells how the medium would be made now; the reference is
// the project file of the one that they have.
QStringList CollectProgramUpdate(const MediaOrder &order, const QString &reference, TVakDbs &source, RunReport &report);
QStringList CollectConfigUpdate(MediaOrder order, const QString &reference, TVakDbs &source, RunReport &report);
