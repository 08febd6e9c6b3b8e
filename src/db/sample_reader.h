#pragma once

#include "db/model/record.h"

#include <map>

class TVakDataBaseDescription;
class TVakDbsBase;

// The rows of the sample catalogue, by table. They hold every field of their table but the change stamp, as the
// database stores it; a blob field holds the name of the file that belongs there. The texts of fields in several
// languages are rows of the table SPRACHE.
using SampleTables = std::map<QString, TVakRecords>;

// Reads all text files of the folder; sample/README.md tells their format. What the description does not allow raises
// CVException with the file and the line.
SampleTables ReadSampleTables(const QString &folder, const TVakDataBaseDescription &description);

// Inserts the rows and their files into a database that has the tables, all or none. A value that does not arrive whole
// raises CVException.
void WriteSampleTables(TVakDbsBase &database, const SampleTables &tables);
