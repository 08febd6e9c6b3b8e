#pragma once

#include "db/catalogue_db.h"
#include "db/model/navigation_path.h"

// Which documents of a machine concern the parts list that somebody looks at. A document can name parts and assemblies:
// it is offered where the list has one of them, or lies below such an assembly. The others belong to the machine as a
// whole and are offered in its own list and in those directly below.
class MachineDocuments
{
public:
    // Finds the machine, on the way from the list up to the top: the nearest assembly of that type of list (any for an
    // empty one) that has a chapter in this language.
    bool FindMachine(TVakDbs &database, const TRelInfoData &place, const QString &listType, const QString &language);
    // Its number is that of the chapter. Empty when there is none.
    const VersionedKey &GetMachine() const { return m_machine; }

    // Reads what the list has. When only another row was selected, that row alone.
    void ReadParts(TVakDbs &database, const TRelInfoData &place);
    void Forget() { *this = {}; }

    // Of a document with that list of parts and assemblies, see ParseDocumentList, in a chapter of that type.
    bool IsOffered(const QString &visibleFormat, const QString &documentType) const;

private:
    struct Contents {
        QSet<VersionedKey> parts;
        QSet<VersionedKey> assemblies;

        void Add(const TVakRecord &entry);
    };

    VersionedKey m_machine;
    bool m_isDirectlyBelow = false; // the list is that of an assembly of the machine
    bool m_isMachineList = true;    // or the machine's own
    TNavigationPath m_path;         // of the list that was read
    VersionedKey m_list;
    Contents m_contents;
    Contents m_selected;
};
