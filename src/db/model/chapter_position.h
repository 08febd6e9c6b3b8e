#pragma once

#include "db/model/versioned_key.h"

#include <QSet>

#include <vector>

class TVakDbs;

// A place in the documentation: an entry of a chapter, named by the chapter and its running number there, or a chapter
// itself ("node"). The root node of a language is "0" without a version.
class TDokuKapitelPosition
{
public:
    TDokuKapitelPosition() = default;

    void SetEntry(const QString &language, const VersionedKey &node, const QString &runningNumber);
    void SetNode(const QString &language, const VersionedKey &node);
    void SetRootNode(const QString &language);
    // An entry when there is a running number, else a node.
    void SetPosition(const QString &language, const VersionedKey &node, const QString &runningNumber);
    void Clear() { *this = {}; }
    void Assign(const TDokuKapitelPosition &source) { *this = source; }
    void SetSprache(const QString &language) { m_language = language; }

    bool IsEntry() const { return m_isEntry; }
    bool IsNode() const { return !m_isEntry; }
    bool IsRootNode() const { return IsNode() && m_node.IsRoot(); }
    const QString &GetSprache() const { return m_language; }
    const QString &GetPositionSprache() const { return m_language; }
    const VersionedKey &GetPositionKey() const { return m_node; }
    const QString &GetPositionKnoten() const { return m_node.number; }
    const QString &GetPositionKnVer() const { return m_node.version; }
    const QString &GetEntryLfdNr() const { return m_runningNumber; } // empty for a node
    bool operator==(const TDokuKapitelPosition &) const = default;

    // From the catalogue's rows, which the folder db reads. Empty when there is no such place.
    QString GetCaption(TVakDbs &database) const;
    bool ExistsInDatabase(TVakDbs &database) const;

private:
    bool m_isEntry = false;
    QString m_language;
    VersionedKey m_node;
    QString m_runningNumber;
};

// Where the documentation of a language begins.
struct TDokuKapitelPositionForKnotenData {
    QString language;
    bool Enabled = true;
    TDokuKapitelPosition position; // may lie in another language
};

class TDokuRootKnotenData
{
public:
    // Replaces the position of that language or adds it.
    void SetStartPosition(const QString &language, bool enabled, const TDokuKapitelPosition &position);
    // Null when there is none.
    const TDokuKapitelPositionForKnotenData *Find(const QString &language) const;
    int GetCount() const { return int(m_items.size()); }
    const TDokuKapitelPositionForKnotenData &GetItem(int index) const { return m_items.at(index); }
    void Clear() { m_items.clear(); }
    void Assign(const TDokuRootKnotenData &source) { *this = source; }

private:
    std::vector<TDokuKapitelPositionForKnotenData> m_items;
};

// The places that were met while the chapters were walked.
class TKapitelVerwendung
{
public:
    // The key fields of a row of the table KAPITEL: the entry, and the node that it leads to.
    void Add(const QString &language, const VersionedKey &node, const QString &runningNumber,
             const QString &subNodeLanguage, const VersionedKey &subNode);
    bool Contains(const TDokuKapitelPosition &position) const;
    void Clear();

private:
    QSet<QStringList> m_entries;
    QSet<QStringList> m_nodes;
};

// What a chapter tree keeps of the row behind each of its items. The names are those of the table's fields.
struct TDokuKnotenObject {
    bool IsDocument() const { return !K_NR.isEmpty(); }
    QString GetKey() const { return IsDocument() ? K_NR : K_KNOTEN; }
    QString GetVersionOrText() const { return IsDocument() ? K_TEXT : K_KNVER; }
    QString GetLfdNr() const { return IsDocument() ? QString() : K_LFDNR; }
    QString GetSprache() const { return IsDocument() ? K_DSPRACH : K_SPRACH; }

    QString K_DSPRACH, K_NR, K_NRVER, K_SEITE;
    QString K_SPRACH, K_KNOTEN, K_KNVER, K_LFDNR;
    QString K_VSPRACH, K_VKNOTEN, K_VKNVER;
    QString K_TEXT;
    QString furtherFieldName, furtherFieldValue; // one more field that is configured
    bool K_EXTVIEW = false;
    bool resultKnown = false; // of a question that the tree asks only once for an item
    bool result = false;
};
