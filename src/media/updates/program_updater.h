#pragma once

#include "base/run_report.h"
#include "config/config_facade.h"

// An update of the programs. The authoring program only keeps the files for its media. A viewer cannot replace itself:
// it lays the files ready and starts another program, which waits for the viewer to end, copies them, records the
// update and starts the viewer again.

// What the viewer leaves for the other program, in the folder with the files.
namespace ProgramHandOver
{
inline const QString fileName = u"ts_update.ini"_s;
inline const QString section = u"COMMON"_s;
inline const QString program = u"ORGEXE"_s; // that ends and is started again
inline const QString programTitle = u"ORGEXECAPTION"_s;
inline const QString parameters = u"ORGPARAM"_s;
inline const QString extraParameter = u"EXTPARAM"_s;
inline const QString projectFile = u"USECVK"_s; // of the catalogue, whose folder gets the files
inline const QString language = u"LANGUAGE"_s;
inline const QString processId = u"PROGID"_s;
inline const QString updateNumber = u"UPDATENR"_s;
} // namespace ProgramHandOver

// Copies the files into the catalogue. Raises CVException when one cannot be written.
void CopyProgramFiles(TVakConfig &config, const QString &folder, RunReport &report);
// Lays the files of the update ready. Raises CVException when that is not possible; then none are left.
void PrepareProgramUpdater(TVakConfig &config, const QString &folder, const QString &number, RunReport &report);
// Starts the installed program, never one that came with an update; with administrator rights where the catalogue needs
// them. False, with a message, when it did not start.
bool StartProgramUpdaterProcess(TVakConfig &config, RunReport &report);
