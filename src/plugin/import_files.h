#pragma once

#include "db/model/record.h"

class TVakConfig;

// Data from other systems name documents and drawings with a version, as in "12345_07", and mark small pictures, as in
// "12345_07_LOWRES.tif". The catalogue keeps neither: these change the records while the authoring program imports
// them, and find the files that belong to them.

bool IsImportTableHandled(const QString &table);

// Takes versions and marks off the names in the record; false when there are none. The version of a document is
// remembered for its file, which is copied next.
bool AdjustImportRecord(const QString &table, TVakRecord &record);
// False, with a message, when the file cannot be copied; one that does not exist only gets a message.
bool CopyImportFile(const QString &source, const QString &target, QStringList &messages);

// Finds the newest picture of the drawing, whose name is relative to the folder of pictures, and gives older ones other
// names. fileName becomes that of the newest one.
void PrepareImportGraphic(TVakConfig &config, const QString &rootFolder, QString &fileName, QStringList &messages);
