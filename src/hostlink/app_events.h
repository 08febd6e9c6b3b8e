#pragma once

#include "db/model/chapter_position.h"
#include "db/model/navigation_path.h"
#include "db/model/record.h"

class TVakForm;

// What forms ask the program to show or do. A form looks whether the event has a handler before it offers the feature;
// the main window of the library provides those that its host can do. Each handler gets the form that asks.
struct TVakAppEvents {
    std::function<void(TVakForm *sender, const QString &language, const VersionedKey &document, const QString &page)>
        OnShowDocument;
    std::function<bool(TVakForm *sender, const VersionedKey &document)> OnIsValidDokument;
    std::function<bool(TVakForm *sender, const VersionedKey &assembly)> OnIsValidBaugruppe;
    std::function<void(TVakForm *sender)> OnDoBestellung;
    // Rows with M_MATNR, M_VER, M_BESTFLAG and K_MENGE for the order list. flag1 and flag2 go to the host as they are;
    // path leads to the assembly and may be null. Returns whether the host took them.
    std::function<bool(TVakForm *sender, const TVakRecords &parts, bool flag1, bool flag2, const TNavigationPath *path)>
        OnShowParts;
    std::function<void(TVakForm *sender, const VersionedKey &assembly)> OnShowAssembly;
    // A row of a parts list.
    std::function<void(TVakForm *sender, const VersionedKey &assembly, const QString &lfdNr)> OnShowCatalogEntry;
    // lfdNr, when it is not empty, is a row of the last assembly.
    std::function<void(TVakForm *sender, const TNavigationPath &path, const QString &lfdNr)> OnNavigatePath;
    // Returns whether there was something to show.
    std::function<bool(TVakForm *sender, const TDokuKapitelPosition &entry)> OnShowChapterEntry;
    std::function<void(TVakForm *sender, const QString &text)> OnOpenText;
    std::function<void(TVakForm *sender, const QString &text1, const QString &text2, const QString &text3,
                       const TNavigationPath &path)>
        OnShowPathParts;
    std::function<void(TVakForm *sender, const QString &text1, const QString &text2, const QString &text3,
                       const QString &text4)>
        OnShowMarkedItem;
};
extern TVakAppEvents gAppEvents;
