/*
 * Finds the caption of a position in the documentation and whether the database holds it, by node
 * and running number for an entry, otherwise by node alone.
 */
#include "base/translation.h"
#include "db/catalogue_db.h"
#include "db/model/chapter_position.h"

QString TDokuKapitelPosition::GetCaption(TVakDbs &database) const
{
    if (IsRootNode())
        return TranslateWideText(u"!!gesamte Dokumentation"_s);
    return IsEntry() ? database.GetKapitelText(m_language, m_node, m_runningNumber)
                     : database.GetKapitelTextByReference(m_language, m_node);
}

bool TDokuKapitelPosition::ExistsInDatabase(TVakDbs &database) const
{
    const QString table = u"KAPITEL"_s;
    if (IsEntry())
        return database.RecordExists(table, {u"K_SPRACH"_s, u"K_KNOTEN"_s, u"K_KNVER"_s, u"K_LFDNR"_s},
                                     {m_language, m_node.number, m_node.version, m_runningNumber});
    // A node that is no entry exists as soon as a row refers to it; node "0" counts as existing
    // without a query.
    return m_node.number == "0"_L1 || database.RecordExists(table, {u"K_VSPRACH"_s, u"K_VKNOTEN"_s, u"K_VKNVER"_s},
                                                            {m_language, m_node.number, m_node.version});
}
