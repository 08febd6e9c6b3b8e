#pragma once

#include "db/backend_base.h"

#include <QElapsedTimer>
#include <span>

// The rows of a select, from the first on. Values are texts, empty for null; "(BLOB)" stands for a blob.
class ResultSet
{
public:
    // Shared by all results of one form.
    struct Columns {
        void Add(const QString &name, const TFieldInfo &info);

        QStringList names; // upper case; those that occur again get a number
        std::vector<TFieldInfo> infos;
    };

    virtual ~ResultSet() = default;

    const Columns &GetColumns() const { return *m_columns; }
    const QStringList &Names() const { return m_columns->names; }
    bool IsEof() const { return m_eof; }
    const QStringList &Row() const { return m_row; } // as stored
    virtual void Next() = 0;
    virtual int GetRecordCount() = 0; // of all rows
    virtual QByteArray ReadBlob(int column) = 0;
    // Fetches what is left, but for blobs, so that the connection can be closed.
    virtual void Detach() {}

protected:
    std::shared_ptr<const Columns> m_columns;
    QStringList m_row;
    bool m_eof = true;
};

// The rows of another result that the check accepts. GetRecordCount still counts all.
class CheckedRows : public ResultSet
{
public:
    CheckedRows(std::unique_ptr<ResultSet> rows, std::function<bool(const ResultSet &row)> accepts);

    void Next() override;
    int GetRecordCount() override { return m_rows->GetRecordCount(); }
    QByteArray ReadBlob(int column) override { return m_rows->ReadBlob(column); }
    void Detach() override { m_rows->Detach(); }

private:
    void SkipRows();

    const std::unique_ptr<ResultSet> m_rows;
    const std::function<bool(const ResultSet &row)> m_accepts;
};

class SqlSession;
// The first value of the first row; empty when there is none.
QString SelectValue(SqlSession &session, const QString &sql, const QStringList &values = {});
// The first value of each.
QStringList SelectColumn(SqlSession &session, const QString &sql, const QStringList &values = {});

// One connection to a database, open while it lives, whatever driver serves it. Parameters are written "?" and bound as
// texts in their stored form. Prepared statements are kept and used again. Everything raises what the database reports.
class SqlSession
{
public:
    virtual ~SqlSession() = default;

    // Without parameters; changes of the structure too.
    virtual void Execute(const QString &sql) = 0;
    // Once for each row of values, in as few messages to a server as its driver can; a blob is bound before them. After
    // a failure some of the rows may be written.
    virtual void Update(const QString &sql, std::span<const QStringList> rows, const QByteArray *blob = nullptr) = 0;
    virtual std::unique_ptr<ResultSet> Select(const QString &sql, const QStringList &values = {}) = 0;
    virtual QStringList GetCachedStatements() = 0;
    // False once the server has closed it or, when it is asked, does not answer.
    virtual bool IsOpen(bool askServer) = 0;
    // Before its time. What is not committed is lost, and whatever is asked of it from now on fails.
    virtual void Close() = 0;

    // Transactions nest: the first level is one of the database, each further level a savepoint. Levels are entered
    // when something is written, so whoever only reads leaves the database alone.
    void EnterLevel(int level);
    // Ends this level and those within; nothing when it was not entered.
    void LeaveLevel(int level, bool commit);
    int GetLevel() const { return m_level; }

protected:
    // Level 1 is the transaction, each further one a savepoint in it.
    virtual void Begin(int level) = 0;
    virtual void End(int level, bool commit) = 0;

private:
    int m_level = 0;
};

// False when the server has ended it, as it does overnight or when it is started anew: then another one has to be
// opened. Raises CVException when what was not committed is lost with it.
bool IsStillOpen(SqlSession &session, const QElapsedTimer &lastUse);
