#pragma once

#include "db/model/multi_language_text.h"
#include "db/model/versioned_key.h"

#include <map>
#include <memory>
#include <optional>

// The navigation structure while it is built, and the keys of its nodes.

// An entry: a row of the table STRUKT, with the entries of the node that it opens.
struct TStructurCreatorNodeObject {
    using List = std::vector<std::unique_ptr<TStructurCreatorNodeObject>>;

    TStructurCreatorNodeObject *parent = nullptr; // null at the top
    List children;
    QString caption;     // as the author sees it
    VersionedKey module; // the assembly that it stands for; empty for others
    QString sortText;    // its place among its siblings
    TVakMultiSprache texts;
    QString type;
    QString icon;
    VersionedKey start; // what entries of the types K, E and D lead to
    std::map<QString, QString> extraFields;

    QString node;   // that it lies in
    QString number; // its running number there
    QString opens;  // empty without children

    TStructurCreatorNodeObject &AddChild();
    // The entry itself and all below it, from top to bottom.
    qint64 CountAll() const;
};

// The kinds of entries that open something.
enum StructureEntry { sePartsCatalogue = 1, seCircuitDiagram = 2, seDocumentation = 3 };

struct StructureEntryType {
    StructureEntry kind;
    QString type;
    QString caption; // marked
    QString textId;
    QString icon;    // its name in the catalogue
    QString picture; // the program's, from which it is made
    QString textKey; // of the setting with its text
    QString text;    // marked; without such a setting
};
std::span<const StructureEntryType> GetStructureEntryTypes();
// Raises CVException for a number that is no kind.
const StructureEntryType &GetStructureEntryType(StructureEntry kind);
inline QString StructTextId(StructureEntry kind)
{
    return GetStructureEntryType(kind).textId;
}

// Names the nodes that the entries open after what they lead to. keyLength: the longest key that can be stored.
void AssignNodeKeys(const TStructurCreatorNodeObject::List &tree, int keyLength);

// A running number for an entry that follows one with the previous number among count siblings: the sort text as far as
// it fits, and letters where that does not tell it from those before. None when there is no such number of at most
// maxLength bytes.
std::optional<QString> MakeRunningNumber(const QString &sortText, const std::optional<QString> &previous, int count,
                                         int maxLength);
// Numbers the entries of a node, and those below them. Returns the entry after which there is no number left, or null.
const TStructurCreatorNodeObject *AssignRunningNumbers(const TStructurCreatorNodeObject::List &entries,
                                                       const QString &node, int maxLength);
