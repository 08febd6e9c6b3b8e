#pragma once

#include "db/catalogue_db.h"

// Whether the database can hold circuit diagrams.
bool IsEDocuSupported(TVakConfig &config);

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
