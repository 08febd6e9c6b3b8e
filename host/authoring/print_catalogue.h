#pragma once

class TVakForm;
struct VersionedKey;

// Lays out the whole catalogue, or when the user wants it the open assembly with all below it, and shows the pages,
// from where they are printed or saved. Asks which of the catalogue's layouts to use when there are several. The
// assembly may be null.
void PrintCatalogue(const TVakForm &form, const VersionedKey *open);
