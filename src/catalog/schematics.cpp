#include "catalog/schematics.h"

#include "base/translation.h"

bool IsEDocuSupported(TVakConfig &config)
{
    return config.GetDataBaseVersion() >= 4.8;
}

void TEDocuPosition::SetToEntry(const VersionedKey &node, const QString &runningNumber)
{
    m_isEntry = true;
    m_node = node;
    m_runningNumber = runningNumber;
}

void TEDocuPosition::SetToNode(const VersionedKey &node)
{
    SetToEntry(node, {});
    m_isEntry = false;
}

void TEDocuPosition::SetPosition(const VersionedKey &node, const QString &runningNumber)
{
    SetToEntry(node, runningNumber);
    m_isEntry = !runningNumber.isEmpty();
}

bool TEDocuPosition::ReadRecord(TVakDbs &database, TVakRecord &record) const
{
    if (m_isEntry) {
        return database.GetRecord(record, u"ESTRUCT"_s, {u"ES_KEY"_s, u"ES_KEYVER"_s, u"ES_LFDNR"_s},
                                  m_node.Values() << m_runningNumber);
    }
    return database.GetRecord(record, u"ESTRUCT"_s, {u"ES_KEYDEST"_s, u"ES_KEYDESTVER"_s}, m_node.Values());
}

bool TEDocuPosition::Exists(TVakDbs &database) const
{
    TVakRecord record;
    return IsRoot() || ReadRecord(database, record);
}

QString TEDocuPosition::GetTitle(TVakDbs &database, const QString &language) const
{
    if (IsRoot())
        return TranslateWideText(u"!!Alle Schaltpläne"_s, language);
    TVakRecord record;
    if (!ReadRecord(database, record))
        return {};
    return database.GetFieldLanguageText(u"ESTRUCT"_s, u"ES_TITLE"_s, language, record.Value(u"ES_TITLE"_s), true);
}
