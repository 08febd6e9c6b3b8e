#include "dbbackends/sql_session.h"

void ResultSet::Columns::Add(const QString &name, const TFieldInfo &info)
{
    names << MakeUniqueFieldName(names, name);
    infos.push_back(info);
}

void SqlSession::EnterLevel(int level)
{
    for (; m_level < level; ++m_level)
        Begin(m_level + 1);
}

void SqlSession::LeaveLevel(int level, bool commit)
{
    if (m_level < level)
        return;
    m_level = level - 1;
    End(level, commit);
}

QString SelectValue(SqlSession &session, const QString &sql, const QStringList &values)
{
    const auto rows = session.Select(sql, values);
    return rows->IsEof() ? QString() : rows->Row().constFirst();
}
