#pragma once

#include "catalog/schematics.h"
#include "db/model/chapter_position.h"

namespace Settings
{
// Whether authors may tick several nodes of the navigation structure.
inline const Setting<bool> severalRootNodes{u"DATABASE\\Rootknoten\\Struktur\\MultiSelect"_s, false};
} // namespace Settings

// Where the viewer opens the parts catalogue, the documentation and the circuit diagrams, each of which can be switched
// off. Kept below "DATABASE\Rootknoten".
class TVakViewerStartPoint
{
public:
    TVakViewerStartPoint();

    bool PartsEnabled = true;
    VersionedKey Module = {u"0"_s};
    bool DokuEnabled = true;
    TDokuKapitelPosition DokuPosition;
    bool LanguageDependentDoku = false; // then DokuRootData holds a position for each language
    TDokuRootKnotenData DokuRootData;
    bool EDocuEnabled = true;
    TEDocuPosition EDocuPosition;

    // The documentation position gets that language.
    void LoadFromConfig(TVakConfig &config, const QString &language);
    void SaveToConfig(TVakConfig &config) const;
    // Names the machines and documents that it opens; "0" are all of them.
    QString GetPart() const;

    // Null leaves the position as it is.
    void SetParts(bool enabled, const VersionedKey &module);
    void SetDoku(bool enabled, const TDokuKapitelPosition *position);
    void SetEDocu(bool enabled, const TEDocuPosition *position);
};

// A place of a start point that the catalogue lacks.
struct StartProblem {
    enum Place { None, Parts, Schematics, Documentation, DocumentationOfLanguage };
    Place place = None;
    int language = 0; // the index of its start
    QString text;     // for people
};
// The first one. What the catalogue does not offer at all does not matter.
StartProblem FindStartProblem(const TVakViewerStartPoint &start, TVakDbs &database);

// Where the documentation starts at that chapter, it then does at the same one under its new number.
void RenameDokuStart(TVakConfig &config, const VersionedKey &oldChapter, const VersionedKey &newChapter);
// The same for the circuit diagrams.
void RenameEDocuStart(TVakConfig &config, const VersionedKey &oldNode, const VersionedKey &newNode);

// Whether the catalogue has a navigation structure (table STRUKT).
bool HasStructure(TVakDbsBase &database);
// The nodes at which it begins.
QList<VersionedKey> ReadStrukturRootNodes(TVakConfig &config);
// Replaces them all.
void WriteStrukturRootNodes(TVakConfig &config, const QList<VersionedKey> &nodes);
inline bool HasStrukturRootNodes(TVakConfig &config)
{
    return !ReadStrukturRootNodes(config).isEmpty();
}
// The nodes that hold the entries for the whole catalogue, all documents and all circuit diagrams.
inline const QString catalogueRoot = u"Stuel"_s, documentationRoot = u"DOKU"_s, diagramRoot = u"EDOKU"_s;
// What the node of an assembly is called, unless another one has that name.
QString GetNodeName(const VersionedKey &assembly);
// Whether the nodes stand for all machines.
bool HoldAllMachines(const QList<VersionedKey> &nodes);
// Names the part of a catalogue that a medium has by where it begins. All ways to the whole one have the same name.
QString GetCataloguePart(TVakConfig &config);

// Whether entries of that type (S_TYP) open a parts catalogue, a documentation or a circuit diagram.
bool IsStructureStartType(const QString &type);
