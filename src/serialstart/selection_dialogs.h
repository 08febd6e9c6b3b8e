#pragma once

#include "catalog/schematics.h"
#include "db/model/chapter_position.h"

#include <QObject>

// Dialogs in which authors choose a place in a tree of the catalogue. What is given changes only with OK, which is what
// true means.

struct ChapterChoice {
    TDokuKapitelPosition root;
    bool useFilter = true;     // shows only what passes the record filter
    bool chaptersOnly = false; // otherwise documents can be chosen too
    QString language = {};     // of the caption of the root; empty: that of the user
};
bool SelectDokuKapitel(QObject *owner, TDokuKapitelPosition &position, const ChapterChoice &choice);

struct AssemblyChoice {
    VersionedKey root = {u"0"_s};
    bool useFilter = true;
    QString language = {};
};
bool SelectBaugruppe(QObject *owner, VersionedKey &module, const AssemblyChoice &choice = {});

struct SchematicChoice {
    TEDocuPosition root = {};
    bool allowPositions = true; // otherwise only entries that show a circuit diagram can be chosen
};
bool SelectSchematic(QObject *owner, TEDocuPosition &position, const SchematicChoice &choice = {});
