#pragma once

#include "catalog/document_links.h"
#include "db/model/navigation_path.h"

class PluginLibrary;
class QMenu;

// What the library knows about parts lists and their entries; nothing while it is not loaded.

// The customer's lines above the parts list at the end of the path.
QStringList GetHeadingLines(const PluginLibrary &library, const TNavigationPath &path, const QString &language);

// A text in a drawing of the last assembly of the path that refers to another place.
struct DrawingReference {
    const PluginLibrary &library;
    const TNavigationPath &path;
    QString text;

    // In a large catalogue both take seconds.
    bool LeadsAnywhere() const;
    // False when it leads nowhere, or the user cancels. What lies in a circuit diagram is shown at once: then assembly
    // is empty.
    bool Follow(VersionedKey &assembly) const;
};

// An entry has the documents of its part in that assembly, else those of the part, else those of the assembly inside.
struct EntryDocuments {
    const PluginLibrary &library;
    QString language;
    VersionedKey assembly;
    VersionedKey part;
    VersionedKey inner;

    bool Exist() const;
    TVakRecords GetLinks() const; // of DOKULINK, each with a document
};

// The library's commands for an assembly.
void AddLibraryCommands(QMenu &menu, const PluginLibrary &library, const VersionedKey &assembly);
