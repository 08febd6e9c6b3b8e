#include "catalog/schematics.h"

#include "base/translation.h"

bool IsEDocuSupported(TVakConfig &config)
{
    return config.GetDataBaseVersion() >= 4.8;
}

void TEDocuPosition::SetToEntry(const QString &key, const QString &version, const QString &runningNumber)
{
    m_isEntry = true;
    m_key = key;
    m_version = version;
    m_runningNumber = runningNumber;
}

void TEDocuPosition::SetToNode(const QString &key, const QString &version)
{
    m_isEntry = false;
    m_key = key;
    m_version = version;
    m_runningNumber.clear();
}

void TEDocuPosition::SetPosition(const QString &key, const QString &version, const QString &runningNumber)
{
    if (runningNumber.isEmpty())
        SetToNode(key, version);
    else
        SetToEntry(key, version, runningNumber);
}

bool TEDocuPosition::ReadRecord(TVakDbs &database, TVakRecord &record) const
{
    if (m_isEntry) {
        return database.GetRecord(record, u"ESTRUCT"_s, {u"ES_KEY"_s, u"ES_KEYVER"_s, u"ES_LFDNR"_s},
                                  {m_key, m_version, m_runningNumber});
    }
    return database.GetRecord(record, u"ESTRUCT"_s, {u"ES_KEYDEST"_s, u"ES_KEYDESTVER"_s}, {m_key, m_version});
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
