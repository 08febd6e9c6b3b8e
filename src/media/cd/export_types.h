#pragma once

#include "config/config_facade.h"

// The kinds of medium, and all that differs between them: who wants to know asks the columns, never for a kind.

struct TMakeCDExportTypesDef {
    QString name;        // in settings
    QString caption;     // marked
    QString settingsKey; // of what the author chose for media of this kind
    QString logFile;     // relative to the catalogue's folder, where none was chosen
    bool cdStart;        // the viewer's setting on the medium
    int helpContext;
    // Without it the medium works on the catalogue's own data: it has neither prices to leave out nor a password, and
    // no installer.
    bool copiesData;
    // The programs that it can carry. A tablet's also needs settings of its own, and starts with a parts list.
    bool hasCDViewer;
    bool offersOfflineViewer;
    bool hasTabletViewer;
    bool asksBeforeReplacing; // when the output folder has a viewer already
    bool checksIndexLengths;
};

// By the kinds' numbers, from 0.
const QList<TMakeCDExportTypesDef> &ExportTypes();

// Index 0 for a name that does not exist.
int ExportTypeByName(const QString &name);
// Whether an author has made media before, or has chosen how.
bool HasExported(TVakConfig &config);
int GetLastExportType(TVakConfig &config);
void SetLastExportType(TVakConfig &config, int index);
inline const QString &GetExportTypeKey(int index)
{
    return ExportTypes()[index].settingsKey;
}
inline bool GetExportTypeCDStart(int index)
{
    return ExportTypes()[index].cdStart;
}
// Of the medium: the catalogue's own where it works on that one's data.
QString GetMediaDatabaseType(int exportType, TVakConfig &config);
