#pragma once

#include "catalog/viewer_start.h"

// A node of the documentation or of the circuit diagrams; with a running number only that entry of it.
struct CopyPlace {
    VersionedKey node;
    QString runningNumber;

    bool operator==(const CopyPlace &) const = default;
};

// What a run copies, with all that it refers to. Nothing comes twice, however often it is named.
struct CopySelection {
    QList<VersionedKey> nodes; // of the navigation structure
    QList<VersionedKey> assemblies;
    QList<CopyPlace> chapters;         // in all languages of the documentation
    TDokuRootKnotenData documentStart; // in place of the chapters: one for each language
    QList<CopyPlace> schematics;

    CopySelection() = default;
    // The nodes or, without any, what the viewer opens from there.
    CopySelection(const QList<VersionedKey> &chosenNodes, const TVakViewerStartPoint &start);
};
