#pragma once

#include <QString>

class Catalogue;
class RunReport;
class TVakDbsBase;

// Opens the sample catalogue, which every user has in the own data folder: there it can be changed and tried. It is
// made from the folder "sample" of the program at the first start, and again when people want it because it is damaged
// or the program has a newer one.
void OpenSampleCatalogue(Catalogue &catalogue);
// Makes it anew. What was changed in it is lost.
void RemakeSampleCatalogue(Catalogue &catalogue);

// For other catalogues that begin with something of it.

// Copies a file, or a folder with all in it, from the program's folder "sample". Native.
void CopyFromSample(const QString &name, const QString &folder);
// Fills the tables of a new catalogue with what the text files in its folder say, and removes these files.
void FillTablesFromTexts(TVakDbsBase &database, const QString &nativeFolder, RunReport &report);
