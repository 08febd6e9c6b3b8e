#include "dbbackends/sql_session.h"

void ResultSet::Columns::Add(const QString &name, const TFieldInfo &info)
{
    names << MakeUniqueFieldName(names, name);
    infos.push_back(info);
}

void SqlSession::EnterLevel(int level)
{
    while (m_level < level) {
        if (m_level == 0)
            Begin();
        else
            Execute(u"savepoint level%1"_s.arg(m_level + 1));
        ++m_level;
    }
}

void SqlSession::LeaveLevel(int level, bool commit)
{
    if (m_level < level)
        return;
    m_level = level - 1;
    if (level == 1)
        commit ? Commit() : Rollback();
    else if (!commit)
        Execute(u"rollback to savepoint level%1"_s.arg(level));
}
