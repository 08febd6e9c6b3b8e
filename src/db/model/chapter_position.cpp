#include "db/model/chapter_position.h"

#include <algorithm>

TDokuKapitelPosition::TDokuKapitelPosition(bool isEntry, const QString &language, const QString &node,
                                           const QString &version, const QString &runningNumber)
    : m_isEntry(isEntry), m_language(language), m_node(node), m_version(version), m_runningNumber(runningNumber)
{
}

void TDokuKapitelPosition::SetEntry(const QString &language, const QString &node, const QString &version,
                                    const QString &runningNumber)
{
    *this = TDokuKapitelPosition(true, language, node, version, runningNumber);
}

void TDokuKapitelPosition::SetNode(const QString &language, const QString &node, const QString &version)
{
    *this = TDokuKapitelPosition(false, language, node, version, {});
}

void TDokuKapitelPosition::SetRootNode(const QString &language)
{
    SetNode(language, u"0"_s, {});
}

void TDokuKapitelPosition::SetPosition(const QString &language, const QString &node, const QString &version,
                                       const QString &runningNumber)
{
    if (runningNumber.isEmpty())
        SetNode(language, node, version);
    else
        SetEntry(language, node, version, runningNumber);
}

bool TDokuKapitelPosition::IsRootNode() const
{
    return IsNode() && m_node == "0"_L1 && m_version.isEmpty();
}

void TDokuRootKnotenData::SetStartPosition(const QString &language, bool enabled, const TDokuKapitelPosition &position)
{
    const TDokuKapitelPositionForKnotenData data = {language, enabled, position};
    const auto *found = Find(language);
    if (found)
        m_items[found - m_items.data()] = data;
    else
        m_items.push_back(data);
}

const TDokuKapitelPositionForKnotenData *TDokuRootKnotenData::Find(const QString &language) const
{
    const auto item =
        std::find_if(m_items.begin(), m_items.end(), [&](const auto &item) { return item.language == language; });
    return item == m_items.end() ? nullptr : &*item;
}

void TKapitelVerwendung::Add(const QString &language, const QString &node, const QString &version,
                             const QString &runningNumber, const QString &subNodeLanguage, const QString &subNode,
                             const QString &subNodeVersion)
{
    m_entries.insert({language, node, version, runningNumber});
    m_nodes.insert({subNodeLanguage, subNode, subNodeVersion});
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
