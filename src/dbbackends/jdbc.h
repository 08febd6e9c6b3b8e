#pragma once

#include "base/file_transfer.h"
#include "base/java_bridge.h"
#include "dbbackends/sql_session.h"

// Whether the Java machine runs and has this driver's class.
bool IsJdbcDriverInstalled(const QString &className);

// Gives back the space that the file of an H2 database no longer needs. Nobody may have the database open.
void CompactH2File(const QString &file, const QString &password);
// The same into another file, which may become several. False when it is not worth it; then there is none.
bool CompactH2FileInto(const QString &file, const QString &password, const QString &target);
// Makes the last whole state of a damaged file the one that it opens with.
void RecoverH2File(const QString &file, const QString &password);

// State in H2File.java has the same in the same order.
enum class H2FileState {
    Sound,
    InTransaction,    // a program ended in one, which must be undone by opening the database for writing
    LacksLastChanges, // H2 would open it in an older state, without a word
    Unreadable,       // opening it tells why
    Lost,             // H2 would open it without any table, and write over it
};
H2FileState FindH2FileState(const QString &file, const QString &password);

// The certificate for which the last connection to a server of H2 was refused, since the system does not know it.
std::optional<ServerCertificate> TakeRefusedCertificate(const QString &server);
// From now on connections of this program are not refused for it.
void AcceptCertificate(const ServerCertificate &certificate);

// The error code where a driver has no other for a server that does not answer.
inline constexpr int JdbcNoAnswer = -1;

// A database that is reached through Java. Errors are ECVJNIException; those of SQL carry their error code.
class TJDBCConnection : public SqlSession
{
public:
    TJDBCConnection(const QString &url, const QString &user, const QString &password);
    ~TJDBCConnection() override;

    void Execute(const QString &sql) override;
    void Update(const QString &sql, std::span<const QStringList> rows, const QByteArray *blob = nullptr) override;
    std::unique_ptr<ResultSet> Select(const QString &sql, const QStringList &values = {}) override;
    QStringList GetCachedStatements() override;
    bool IsOpen(bool askServer) override;
    void Close() override;
    // Ends all connections to an H2 database that was written, so that the file is sound whatever happens meanwhile.
    void CloseH2File();

    // By their descriptions from Java.
    using KnownColumns = std::vector<std::pair<QString, std::shared_ptr<const ResultSet::Columns>>>;

protected:
    void Begin(int level) override;
    void End(int level, bool commit) override;

private:
    // What a call of the Java session answers, however long that takes.
    JniLocal<> WaitForAnswer(JniLocal<> answer) const;

    QString m_server; // for people; none for files
    JniLocal<> m_session;
    KnownColumns m_knownColumns;
};
