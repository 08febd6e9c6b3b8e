/*
 * Filters rows, nests transaction levels over a driver's Begin and End, and tells whether a
 * connection can be used again. The level links the last two: a lost connection is reported
 * quietly only at level 0.
 */
#include "dbbackends/sql_session.h"

#include "base/translation.h"

void ResultSet::Columns::Add(const QString &name, const TFieldInfo &info)
{
    names << MakeUniqueFieldName(names, name);
    infos.push_back(info);
}

CheckedRows::CheckedRows(std::unique_ptr<ResultSet> rows, std::function<bool(const ResultSet &row)> accepts)
    : m_rows(std::move(rows)), m_accepts(std::move(accepts))
{
    m_columns = std::make_shared<Columns>(m_rows->GetColumns());
    SkipRows();
}

void CheckedRows::Next()
{
    m_rows->Next();
    SkipRows();
}

void CheckedRows::SkipRows()
{
    while (!m_rows->IsEof() && !m_accepts(*m_rows))
        m_rows->Next();
    // IsEof and Row of the base class read these members, so they must follow each move of the
    // inner result.
    m_eof = m_rows->IsEof();
    m_row = m_rows->Row();
}

void SqlSession::EnterLevel(int level)
{
    // Counts a level only once its Begin has returned; from 0 to 2 it runs Begin(1), then
    // Begin(2).
    for (; m_level < level; ++m_level)
        Begin(m_level + 1);
}

void SqlSession::LeaveLevel(int level, bool commit)
{
    if (m_level < level)
        return;
    // Lowered first, so the level counts as left even if End raises. Leaving 2 from 3 gives 1,
    // with one End(2).
    m_level = level - 1;
    End(level, commit);
}

QString SelectValue(SqlSession &session, const QString &sql, const QStringList &values)
{
    const auto rows = session.Select(sql, values);
    return rows->IsEof() ? QString() : rows->Row().constFirst();
}

QStringList SelectColumn(SqlSession &session, const QString &sql, const QStringList &values)
{
    QStringList column;
    for (const auto rows = session.Select(sql, values); !rows->IsEof(); rows->Next())
        column << rows->Row().constFirst();
    return column;
}

bool IsStillOpen(SqlSession &session, const QElapsedTimer &lastUse)
{
    constexpr int surelyOpenMs = 1000;
    // Asks the server only after more than a second without use.
    if (session.IsOpen(lastUse.hasExpired(surelyOpenMs)))
        return true;
    if (session.GetLevel() > 0)
        throw CVException(
            TranslateWideText(u"!!Die Verbindung zur Datenbank war unterbrochen. Was zuletzt geändert wurde, ist "
                              "nicht gespeichert."_s));
    return false;
}
