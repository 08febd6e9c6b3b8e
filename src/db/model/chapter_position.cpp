/*
 * Describes places in the documentation as comparable values, keeps one start position for each
 * language and records which places were met. SetNode, SetRootNode and SetPosition all build on
 * SetEntry, which overwrites every field, so nothing of an earlier place is left behind.
 */
#include "db/model/chapter_position.h"

#include <algorithm>

void TDokuKapitelPosition::SetEntry(const QString &language, const VersionedKey &node, const QString &runningNumber)
{
    m_isEntry = true;
    m_language = language;
    m_node = node;
    m_runningNumber = runningNumber;
}

void TDokuKapitelPosition::SetNode(const QString &language, const VersionedKey &node)
{
    SetEntry(language, node, {});
    // Must follow SetEntry, which sets the flag.
    m_isEntry = false;
}

void TDokuKapitelPosition::SetRootNode(const QString &language)
{
    SetNode(language, {u"0"_s});
}

void TDokuKapitelPosition::SetPosition(const QString &language, const VersionedKey &node, const QString &runningNumber)
{
    SetEntry(language, node, runningNumber);
    m_isEntry = !runningNumber.isEmpty();
}

void TDokuRootKnotenData::SetStartPosition(const QString &language, bool enabled, const TDokuKapitelPosition &position)
{
    const TDokuKapitelPositionForKnotenData data = {language, enabled, position};
    const auto *found = Find(language);
    // Find returns a pointer to const, so its distance from the start gives the index to write to.
    if (found)
        m_items[found - m_items.data()] = data;
    else
        m_items.push_back(data);
}

// The pointer leads into the vector; adding a language or clearing the list can invalidate it.
const TDokuKapitelPositionForKnotenData *TDokuRootKnotenData::Find(const QString &language) const
{
    const auto item =
        std::find_if(m_items.begin(), m_items.end(), [&](const auto &item) { return item.language == language; });
    return item == m_items.end() ? nullptr : &*item;
}

void TKapitelVerwendung::Add(const QString &language, const VersionedKey &node, const QString &runningNumber,
                             const QString &subNodeLanguage, const VersionedKey &subNode)
{
    // One row leaves two marks: four strings for the entry, three for the node it leads to.
    // Contains must build its keys in the same order.
    m_entries.insert({language, node.number, node.version, runningNumber});
    m_nodes.insert({subNodeLanguage, subNode.number, subNode.version});
}

bool TKapitelVerwendung::Contains(const TDokuKapitelPosition &position) const
{
    const QStringList node = {position.GetPositionSprache(), position.GetPositionKnoten(), position.GetPositionKnVer()};
    return position.IsNode() ? m_nodes.contains(node)
                             : m_entries.contains(node + QStringList{position.GetEntryLfdNr()});
}

void TKapitelVerwendung::Clear()
{
    m_entries.clear();
    m_nodes.clear();
}
