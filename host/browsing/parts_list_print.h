#pragma once

#include "db/model/navigation_path.h"

class AssemblyView;
class TPrintConfigStkListe;
class TVakForm;

enum class PrintedDrawings {
    AsSeen,   // the sheet on the screen, as far as it is seen there, with the whole parts list
    AllSheets // each with the entries that belong to it
};

// Prints the open assembly as the catalogue lays out parts lists, and shows the pages.
void PrintShownAssembly(const TVakForm &form, const AssemblyView &view, PrintedDrawings drawings);
void PrintShownAssembly(const TVakForm &form, const AssemblyView &view, PrintedDrawings drawings,
                        TPrintConfigStkListe &layout);
