#pragma once

class Catalogue;

// Opens the sample catalogue, which every user has in the own data folder: there it can be changed and tried. It is
// made from the folder "sample" of the program at the first start, and again when people want it because it is damaged
// or the program has a newer one.
void OpenSampleCatalogue(Catalogue &catalogue);
// Makes it anew. What was changed in it is lost.
void RemakeSampleCatalogue(Catalogue &catalogue);
