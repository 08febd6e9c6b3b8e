#pragma once

#include "dbbackends/h2_locks.h"
#include "dbbackends/jdbc.h"
#include "dbbackends/sql_backend.h"

#include <QElapsedTimer>
#include <QTimer>

class H2UserTables;

// The file of a database lacks its last state, and the user does not want to go on with an older one.
class EOlderState : public CVException
{
public:
    using CVException::CVException;
};

// The catalogue in two H2 databases: "TSData" holds the catalogue's tables, "TSLocal" those of the user. Both are
// either files in folders that several programs share, or lie on an H2 server. What users of the viewer enter in media,
// and in catalogues that they cannot write, lies in databases of its own, see H2UserTables.
//
// Files can be open for writing in one program, or for reading in many. So a connection is opened when a statement
// needs it, and given up when others wait for the database or nothing has happened for a while.
class TVakDbsDataBaseH2 : public TVakDbsDataBaseSQL
{
public:
    TVakDbsDataBaseH2();
    ~TVakDbsDataBaseH2() override;

    static bool IsDriverInstalled();
    // Those of the two that lack the database which belongs there; in the stored form.
    static QStringList FoldersWithoutDatabase(const QString &dataFolder, const QString &localFolder);
    // Gives the folder with both databases another name, while no program has them open. Those that had can no longer
    // save.
    static void MoveFiles(const QString &folder, const QString &newName);

    quint8 GetDBFeatures() override { return TVakDbsDataBaseSQL::GetDBFeatures() | 0x34; }
    int GetDBLimit(int kind) override;
    qint64 GetMaxBlobSize() override { return 32 << 20; }
    bool HasCreateTablePermission() override { return !m_data.readOnly; }
    bool GetLoginPassword(QString &password) override;
    QStringList GetDatabaseInfo() override;
    bool IsPrivate(const QString &table, const QString &keyField, const QString &key) override;
    bool AddEntries(const QString &projectFile, QStringList *different) override;
    QStringList GetPlace() override;
    void DeleteDatabase() override;
    void BeginMaking() override;

    bool IsConnected() override { return m_connected; }
    void Connect(DbLogin &login) override;
    void Disconnect() override;
    QStringList GetCacheQueries() override;
    void CreateTable(const TVakDataBaseTable &table, QStringList *messages) override;
    bool TableExists(const QString &table) override;
    bool GetTableIndexes(const QString &table, QStringList &indexes) override;
    void InsertRecords(const QString &table, std::span<const TVakRecord> records) override;
    void UpdateRecord(const QString &table, const QStringList &keyFields, const QStringList &keyValues,
                      const TVakRecord &record, bool like) override;

protected:
    SqlSession &GetSession(const QString &table, bool write) override;
    SqlSession &GetSessionForSql(const QString &sql) override;
    void ChangeRows(const QString &table, const QString &where, std::span<const QStringList> rows,
                    const std::function<void(SqlSession &session)> &change) override;
    void LeaveLevel(int level, bool commit) override;
    bool IsReplaced() override;
    Conflict FindConflict(int errorCode) const override;
    void ReadSettings() override;
    ColumnTypes GetColumnTypes(const TVakDataBaseTable &table, const TVakDataBaseField &field) const override;
    QString GetConditionForAll(const QString &table) const override;

private:
    friend class H2UserTables;

    struct Database {
        QString name;
        QString folder;   // stored form
        QString password; // of the files
        bool readOnly = false;
        std::unique_ptr<TH2LockObject> lock;      // none on a server
        std::unique_ptr<TJDBCConnection> session; // open as the lock is held
        FileStamp opened;                         // its file, when that was opened for reading
        bool openForWrite = false;
        bool wasWritten = false;
        bool isNew = false;           // made by this connection
        bool wasOpen = false;         // in this connection
        bool takesOlderState = false; // its user has agreed
        QElapsedTimer lastUse;
    };

    inline static const QString dataName = u"TSData"_s;
    inline static const QString localName = u"TSLocal"_s;
    static const QString commonOptions; // of all connections

    // All of this program: one can hold what another waits for.
    inline static QList<TVakDbsDataBaseH2 *> m_all;

    void ReadFolders(TVakConfig &config, Database &data, Database &local) const;
    Database &DatabaseOf(const QString &table) { return *m_databaseOf.value(table, &m_data); }
    static bool IsWritable(const Database &database);
    // Copied over by somebody who knows of no locks, such as the next edition of a medium.
    static bool IsReplaced(const Database &database);
    void Prepare(Database &database);
    void LookAtRights();
    SqlSession &Open(Database &database, bool write);
    void OpenFiles(Database &database, bool write);
    // The same for the files: true when the database must be opened for writing, even if it shall only be read.
    bool LockFiles(Database &database, bool write);
    static QString GetFile(const Database &database);
    // All programs take the user's database first, then the catalogue's: whoever waits for the first holds nothing, and
    // whoever waits for the second will get it. Otherwise several that save at once would wait for each other for ever.
    // The catalogue's is open for writing only when it is the one that is written.
    void OpenAll(const Database *written = nullptr);
    void MakeLaterIndexes();
    void Close(Database &database);
    static void ShareFiles(const Database &database);
    void CloseJoins();
    // Whoever opens a catalogue whose database is missing shall not find an empty one in its place.
    void DeleteIfEmpty(Database &database);
    void Compact(Database &database);
    static void CompactSeveralFiles(const Database &database);
    QString GetUrl(const Database &database, bool write) const;
    QString GetLinkUrl(const Database &database) const;
    static QString GetUrlEnd(const Database &database, bool write);
    QString GetPassword(const Database &database) const;
    std::unique_ptr<TJDBCConnection> OpenSession(const Database &database, bool write);
    void OfferOlderState(Database &database);
    SqlSession &OpenJoins(const QStringList &localTables);
    SqlSession &OpenSheet(const QStringList &tables);
    // The user's own one also stands for what it shows together with that of all.
    Database &ReadFrom(const QString &table);
    QString GetSheetUrl() const { return u"jdbc:h2:mem:sheet%1"_s.arg(quintptr(this)) + commonOptions; }
    void GiveWayWhileWaiting(const Database &wanted);
    // Closes what others wait for, unless a transaction is open.
    void GiveWay(bool alsoWhenIdle);

    Database m_data{dataName};
    Database m_local{localName};
    Database m_entries{localName}; // of the users of a medium
    Database m_own{localName};     // of this user alone
    // In the order in which they are taken.
    const std::array<Database *, 4> m_databases{&m_own, &m_entries, &m_local, &m_data};
    QHash<QString, Database *> m_databaseOf;    // of tables that are not in the data, by their names in the description
    std::unique_ptr<H2UserTables> m_userTables; // only for viewers, and files
    Database *m_drawer = nullptr;               // of the rows that are being written, when it is another one
    // Sees both: a connection to the data with the tables of the user linked into it. Only for reading.
    std::unique_ptr<TJDBCConnection> m_joins;
    QSet<QString> m_linkedTables;
    // A database in memory that shows what the user has for himself together with what all have, see H2UserTables.
    std::unique_ptr<TJDBCConnection> m_sheet;
    QString m_userPassword;
    bool m_serverMode = false;
    QString m_server;
    int m_port = 0;
    QString m_serverPath;
    bool m_connected = false;
    bool m_opening = false;
    bool m_isBeingMade = false;
    std::vector<std::pair<QString, QString>> m_laterIndexes; // table and statement, while it is being made
    QTimer m_timer;
    QElapsedTimer m_lastLook; // at who else waits for the databases
};
