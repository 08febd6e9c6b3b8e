#pragma once

#include "db/catalogue_db.h"
#include "db/model/navigation_path.h"

// Circuit diagrams: their sheets show items, such as a relay or a lamp. Nodes of a structure lead to the diagrams, and
// so do the assemblies that are linked with one.

// Whether the database can hold circuit diagrams.
bool IsEDocuSupported(TVakConfig &config);
// Whether it has a table for their texts.
bool HasSchematicTexts(TVakConfig &config);

// A place in the structure of the circuit diagrams: an entry, named by the node that it lies in and its running number
// there, or a node itself. The root is the node "0" without version.
class TEDocuPosition
{
public:
    void SetToEntry(const VersionedKey &node, const QString &runningNumber);
    void SetToNode(const VersionedKey &node);
    void SetToRoot() { *this = {}; }
    // An entry when there is a running number, else a node.
    void SetPosition(const VersionedKey &node, const QString &runningNumber);
    void Assign(const TEDocuPosition &source) { *this = source; }

    bool IsEntry() const { return m_isEntry; }
    bool IsNode() const { return !m_isEntry; }
    bool IsRoot() const { return *this == TEDocuPosition(); }
    const QString &GetKey() const { return m_node.number; }
    const QString &GetVersion() const { return m_node.version; }
    const QString &GetEntryLfdNr() const { return m_runningNumber; } // empty for a node
    bool Equals(const TEDocuPosition &other) const { return *this == other; }
    bool operator==(const TEDocuPosition &) const = default;

    bool Exists(TVakDbs &database) const;
    // Empty for what does not exist.
    QString GetTitle(TVakDbs &database, const QString &language) const;

private:
    bool ReadRecord(TVakDbs &database, TVakRecord &record) const;

    bool m_isEntry = false;
    VersionedKey m_node = {u"0"_s};
    QString m_runningNumber;
};

// A diagram, which keeps its texts in a table of its own: fields hold the ids of texts.
class TEDocuSchematic
{
public:
    TEDocuSchematic(TVakDbs &database, const VersionedKey &schema) { SetSchema(database, schema); }
    void SetSchema(TVakDbs &database, const VersionedKey &schema);
    const VersionedKey &GetSchema() const { return m_schema; }

    // In the language or else in the first fallback language that has it. Older diagrams hold the texts themselves.
    QString TranslateText(const QString &textId, const QString &language);
    // Its own title, else that of the first entry in the structure that leads to it; with a path only of those that its
    // assemblies are linked with.
    QString GetSchematicTitle(const QString &language, const TNavigationPath *path = nullptr);
    // Empty for a sheet that does not exist.
    QString GetSheetName(const QString &sheet, const QString &language);
    QString GetSheetTitle(const QString &sheet, const QString &language);

private:
    QString GetSheetText(const QString &field, const QString &sheet, const QString &language);

    TVakDbs *m_database = nullptr;
    VersionedKey m_schema;
    int m_dataVersion = 0;
    QHash<QString, TVakMultiSprache> m_texts; // by id; empty ones too
};

// An item of a diagram. Most have the type "I".
struct TEDocuFromMechanikLink {
    VersionedKey schema;
    QString itemType;
    QString itemId;

    bool operator==(const TEDocuFromMechanikLink &) const = default;
};
using TEDocuFromMechanikLinks = QList<TEDocuFromMechanikLink>;

// The sheet on which the item has its main place, and the id of that place. False when it has none.
bool FindItemMainPosition(TVakDbs &database, const TEDocuFromMechanikLink &item, QString &sheet, QString &id);

// The diagrams that are linked with an assembly of the path, as far as the record filter shows an entry of the
// structure that leads to them.
QList<VersionedKey> GetPathSchematics(TVakDbs &database, const TNavigationPath &path);
