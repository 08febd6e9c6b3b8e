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

    // The parts list that is shown, and the row selected there.
    void SetPlace(const TRelInfoData &place);
    void Forget() { *this = {}; }

    // Of a document with that list of parts and assemblies, see ParseDocumentList, in a chapter of that type. The parts
    // list is read for the first document that has one.
    bool IsOffered(TVakDbs &database, const QString &visibleFormat, const QString &documentType);

private:
    struct Contents {
        QSet<VersionedKey> parts;
        QSet<VersionedKey> assemblies;

        void Add(const TVakRecord &entry);
    };

    void ReadParts(TVakDbs &database);

    VersionedKey m_machine;
    bool m_isDirectlyBelow = false; // the list is that of an assembly of the machine
    bool m_isMachineList = true;    // or the machine's own
    TRelInfoData m_place;
    std::optional<Contents> m_list;
    std::optional<Contents> m_selected;
};
