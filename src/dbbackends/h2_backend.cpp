/*
 * Keeps a catalogue in H2 databases, either in files that several programs share or on a server. A
 * request for a table finds its database, opens it for reading or writing and hands out the
 * session; queries across databases use a further connection with linked tables. With files, locks
 * settle who may write, and sessions are closed when idle, when others wait or when a file was
 * replaced. So a session should be fetched anew for each use and not kept. In a transaction
 * GiveWay does nothing, which is why its first write takes at once what it may need. Disconnect
 * closes everything and then tidies the files.
 */
#include "dbbackends/h2_backend.h"

#include "base/file_system.h"
#include "base/path_map.h"
#include "base/system_environment.h"
#include "base/translation.h"
#include "base/user_interaction.h"
#include "config/trusted_servers.h"
#include "dbbackends/database_settings.h"
#include "dbbackends/h2_files.h"
#include "dbbackends/h2_user_tables.h"

#include <QRandomGenerator>
#include <QRegularExpression>

#include <ranges>

namespace
{
// Serves as the beat of the timer, as the shortest time between two looks at the locks from other
// calls, and as the idle time after which a file open for writing is let go. One open for reading
// may stay idle for idleMs.
constexpr int lookIntervalMs = 300;
constexpr int idleMs = 10000;
constexpr int fileCorrupted = 90030;
// Of our own classes, which add the name.
constexpr int foreignDefinition = 90134;
constexpr int linkInPlaceOfFile = 90901;

// What this program has written counts even before it is committed; nobody else writes meanwhile.
const QString readUncommitted = u"SET SESSION CHARACTERISTICS AS TRANSACTION ISOLATION LEVEL READ UNCOMMITTED"_s;

// Everything behind a semicolon would be read as an option.
const QString &CheckedPath(const QString &path)
{
    // Applied to the server's name and path as well as to folders, since all of them become part
    // of the URL.
    if (path.contains(u';'))
        throw CVException(TranslateWideText(u"!!Ungültiger Verzeichnisname:"_s) + u' ' + path);
    return path;
}

// Why H2 cannot open a database, for people; its own words are for programmers. Nothing for other reasons.
QString ExplainH2Error(int errorCode)
{
    // The texts end in a colon because OpenSession appends the file or the server. A code that is
    // not listed gives an empty string, and OpenSession then shows H2's own message instead.
    switch (errorCode) {
    case fileCorrupted:
    case 90097: // read-only: its beginning is missing and cannot be made
    case 50000: // any other failure within H2
        return TranslateWideText(u"!!Die Datei der Datenbank ist beschädigt. Bitte eine Sicherung zurückspielen:"_s);
    case 90028: // input or output
    case 90031:
    case linkInPlaceOfFile:
        return TranslateWideText(u"!!Die Datei der Datenbank lässt sich nicht lesen oder schreiben:"_s);
    case 90067:
        return TranslateWideText(u"!!Der Server der Datenbank antwortet nicht:"_s);
    case 90048:
        return TranslateWideText(u"!!Die Datenbank hat das Format einer neueren Version:"_s);
    case foreignDefinition:
        return TranslateWideText(
            u"!!Die Datenbank enthält etwas, das nicht dieses Programm angelegt hat und das fremde "
            "Programme ausführen könnte. Sie wird nicht geöffnet:"_s);
    case 90049:
    case 28000:
        return TranslateWideText(u"!!Das Passwort passt nicht zur Datenbank, oder ihre Datei ist beschädigt:"_s);
    default:
        return {};
    }
}

} // namespace

// Committed rows are on the disk at once, whatever becomes of the program. Words that are key words of H2 today are
// names in older catalogues.
const QString TVakDbsDataBaseH2::commonOptions =
    u";WRITE_DELAY=0;MAX_LENGTH_INPLACE_LOB=131072;TRACE_LEVEL_FILE=0;NON_KEYWORDS=KEY,VALUE,"
    "YEAR,MONTH,DAY,HOUR,MINUTE,SECOND,INTERVAL,USER,GROUPS"_s;

TVakDbsDataBaseH2::TVakDbsDataBaseH2() : TVakDbsDataBaseSQL(u"H2Database"_s)
{
    m_persistStringType = pstWideString;
    // Through this list an instance that waits for a lock can have the others in the same program
    // let go of theirs.
    m_all << this;
    m_timer.setInterval(lookIntervalMs);
    m_timer.callOnTimeout([this] {
        try {
            // Events can still arrive while OpenFiles waits. Closing sessions at that moment would
            // take away what it is just setting up.
            if (!m_opening)
                GiveWay(true);
        } catch (const std::exception &e) {
            qWarning("A database could not be closed: %s", qUtf8Printable(GetExceptionTextW(e)));
        }
    });
}

TVakDbsDataBaseH2::~TVakDbsDataBaseH2()
{
    // Out of the list first, so that no other instance calls one that is half destroyed.
    // Exceptions are caught below, because one that left the destructor would end the program.
    m_all.removeOne(this);
    try {
        Disconnect();
    } catch (const std::exception &e) {
        qWarning("A database could not be closed: %s", qUtf8Printable(GetExceptionTextW(e)));
    }
}

bool TVakDbsDataBaseH2::IsDriverInstalled()
{
    return IsJdbcDriverInstalled(u"org.h2.Driver"_s);
}

QStringList TVakDbsDataBaseH2::FoldersWithoutDatabase(const QString &dataFolder, const QString &localFolder)
{
    QStringList folders;
    for (const auto &[folder, name] : {std::pair(dataFolder, dataName), std::pair(localFolder, localName)}) {
        if (!IsExistingFile(folder + u'\\' + name + u".mv.db"_s))
            folders << folder;
    }
    // Both databases can lie in the same folder, which is then named once.
    folders.removeDuplicates();
    return folders;
}

void TVakDbsDataBaseH2::MoveFiles(const QString &folder, const QString &newName)
{
    // Both databases are locked for writing before the folder is renamed. The local one comes
    // first, as in Connect; if two programs took them in different orders, each could wait for
    // what the other holds.
    TH2LockObject local(folder, localName, false, false);
    TH2LockObject data(folder, dataName, false, false);
    for (TH2LockObject *lock : {&local, &data})
        lock->LockForWrite();
    if (!UniRenameFile(folder, newName))
        throw EFCreateError(newName);
}

int TVakDbsDataBaseH2::GetDBLimit(int kind)
{
    return kind == dlIndexLength ? 600 : kind == dlStatementParameters ? 2000 : -1;
}

bool TVakDbsDataBaseH2::GetLoginPassword(QString &password)
{
    // An empty password means that the file is not encrypted, see GetUrlEnd. So false says that
    // there is none to tell, not that reading it failed.
    password = GetConfig().ReadEncryptedString(GetConfigSection() + u"\\Password"_s);
    return !password.isEmpty();
}

QStringList TVakDbsDataBaseH2::GetDatabaseInfo()
{
    return {u"VERSION="_s + Open(m_data, false).Select(u"select h2version()"_s)->Row().constFirst(),
            u"Max Java-Memory= %1 MB"_s.arg(GetJavaMaxHeapMB())};
}

bool TVakDbsDataBaseH2::IsPrivate(const QString &table, const QString &keyField, const QString &key)
{
    // Without user tables nothing is private. With no key field the question is about the table as
    // a whole, and the answer is whether its shared database is read-only. With a key it is
    // whether the user's own database has a row with that value.
    if (!m_userTables)
        return false;
    m_userTables->Find(table, false);
    return keyField.isEmpty() ? m_userTables->GetShared(table).readOnly
                              : m_userTables->HasOwn(table, BuildWhereClause(*this, {keyField}, u"="_s), {key});
}

bool TVakDbsDataBaseH2::AddEntries(const QString &projectFile, QStringList *different)
{
    if (!m_userTables)
        return false;
    m_userTables->Find(u"NOTIZ"_s, false); // a colleague's start can have added the file that was used here to another
    return m_userTables->AddEntries(projectFile, different);
}

QStringList TVakDbsDataBaseH2::GetPlace()
{
    // Names the place as a pair: computer or server, then folder or database. Upper case makes
    // spellings that differ only in case compare equal. It is read from the configuration and not
    // from the members, so it needs no connection.
    TVakConfig &config = GetConfig();
    const bool onServer = config.Read(Settings::h2OnServer);
    const QString &key = onServer ? Settings::h2ServerDatabase.key : Settings::h2DataFolder.key;
    return {UpperCaseText(onServer ? config.Read(Settings::h2Server) : GetLocalComputerName()),
            UpperCaseText(config.ReadFileName(key, Settings::h2DataFolder.defaultValue))};
}

// Connection

void TVakDbsDataBaseH2::ReadSettings()
{
    TVakConfig &config = GetConfig();
    const QString section = GetConfigSection();
    m_serverMode = config.Read(Settings::h2OnServer);
    m_server = config.Read(Settings::h2Server);
    m_port = config.Read(Settings::h2Port);
    m_serverPath = config.Read(Settings::h2ServerDatabase);
    m_userPassword = config.ReadEncryptedString(section + u"\\UserPassword"_s, u"qz"_s);
    ReadFolders(config, m_data, m_local);

    // Rebuilt with each reading of the settings, as the description can have other tables by then.
    // Just the tables of the user's data get an entry.
    m_databaseOf.clear();
    const auto description = config.GetDataBaseDescription();
    for (const TVakDataBaseTable &table : *description) {
        if (config.IsUserDataTable(table.name))
            m_databaseOf.insert(table.name, &m_local);
    }
}

void TVakDbsDataBaseH2::ReadFolders(TVakConfig &config, Database &data, Database &local) const
{
    // The local database gets no password here and keeps the one it has.
    data.password = config.ReadEncryptedString(GetConfigSection() + u"\\Password"_s);
    data.folder = config.Read(Settings::h2DataFolder);
    local.folder = config.GetLocalDataBaseFolder();
}

void TVakDbsDataBaseH2::Connect(DbLogin &)
{
    // The settings come first, because Prepare and GetUrl depend on the mode and the folders read
    // there.
    ReadSettings();
    ForgetFieldInfos();
    for (Database *database : {&m_data, &m_local}) {
        database->wasOpen = database->takesOlderState = false;
        Prepare(*database);
    }
    // Open refuses to work before this is set, so it is set ahead of the first attempt. If that
    // fails, Disconnect takes it back and releases the locks.
    m_connected = true;
    try {
        for (Database *database : {&m_local, &m_data}) {
            // Opened right away, although nobody has asked for a row yet: a damaged file or a
            // wrong password is reported at the start and not in the middle of the work, and a
            // missing file is created.
            Open(*database, false);
            if (!m_serverMode && database->openForWrite) // repaired or new; H2UserTables takes it for one in use
                Close(*database);
        }
        if (!m_serverMode && H2UserTables::IsViewer(GetConfig()))
            m_userTables = std::make_unique<H2UserTables>(*this);
    } catch (const std::exception &) {
        Disconnect();
        throw;
    }
    if (!m_serverMode)
        m_timer.start();
}

bool TVakDbsDataBaseH2::IsWritable(const Database &database)
{
    // A writable folder is not enough, since the file in it can be write-protected by itself.
    return !IsOnShareOfFileManager(database.folder) && IsDirectoryWritable(database.folder) &&
           !IsFileWriteProtected(database.folder + u'\\' + database.name + u".mv.db"_s, true);
}

void TVakDbsDataBaseH2::Prepare(Database &database)
{
    database.readOnly = false;
    // A server looks after its files itself, so no lock is made. Other methods test database.lock
    // for null to tell the two cases apart.
    if (m_serverMode)
        return;
    // The folder has to be there before its rights are examined and before a lock is made for it.
    UniForceDirectories(database.folder);
    database.readOnly = !IsWritable(database);
    database.lock =
        std::make_unique<TH2LockObject>(database.folder, database.name, database.readOnly, &database != &m_data);
    // The function keeps a reference to the database, which must therefore stay at its address as
    // long as the lock exists.
    database.lock->OnWait = [this, &database] { GiveWayWhileWaiting(database); };
}

// The rights can change while the catalogue is open. Where its share has gone nothing tells of rights.
void TVakDbsDataBaseH2::LookAtRights()
{
    for (Database *database : m_databases) {
        const QString file = database->folder + u'\\' + database->name + u".mv.db"_s;
        if (m_opening || !database->lock || (database->session && database->openForWrite) || !IsExistingFile(file))
            continue;
        // The two directions differ. One that was read-only needs folder and file to be writable;
        // one that was writable loses that through the protection of the file alone. When the
        // answer has changed, the lock is made anew as well, because it was built with the old
        // readOnly.
        if (database->readOnly ? IsWritable(*database) : IsFileWriteProtected(file, true)) {
            Close(*database);
            Prepare(*database);
        }
    }
}

// Indexes of a full table are sorted once; those of a growing one change with every row.
void TVakDbsDataBaseH2::BeginMaking()
{
    // Stays set until Disconnect has finished, where it also makes Compact treat a database of any
    // size.
    m_isBeingMade = true;
    const auto description = GetConfig().GetDataBaseDescription();
    for (const TVakDataBaseTable &table : *description) {
        if (!TableExists(table.name))
            continue;
        for (const QString &sql : GetCreateTableSql(table, nullptr)) {
            // Only plain indexes are put off. A statement that began with "create unique index"
            // would not match, and its index would stay and go on refusing duplicates.
            if (!sql.startsWith("create index "_L1))
                continue;
            // The third word of the statement is the name of the index: "create index IX_A on T
            // (F)" gives IX_A, counted from 0 as section 2.
            GetSession(table.name, true).Execute(u"drop index if exists "_s + sql.section(u' ', 2, 2));
            m_laterIndexes.emplace_back(table.name, sql);
        }
    }
}

void TVakDbsDataBaseH2::MakeLaterIndexes()
{
    // std::exchange empties the member before the first index is made. So a statement that fails
    // is not run again by a later Disconnect, such as that of the destructor.
    for (const auto &[table, sql] : std::exchange(m_laterIndexes, {}))
        GetSession(table, true).Execute(sql);
}

void TVakDbsDataBaseH2::Disconnect()
{
    // The indexes need open sessions and are made before anything is closed. A failure is kept and
    // raised as the last step, when the files and locks have been let go.
    std::exception_ptr failure;
    try {
        MakeLaterIndexes();
    } catch (const std::exception &) {
        failure = std::current_exception(); // it is closed all the same
    }
    m_timer.stop();
    m_connected = false;
    m_userTables.reset();
    for (Database *database : m_databases)
        Close(*database);
    for (Database *database : m_databases) {
        // Done after all sessions are closed, since what follows wants the files for writing. An
        // empty new database is removed before Compact looks at it. On a server there is no lock
        // and nothing to tidy.
        if (database->lock) {
            database->lock->Cleanup();
            DeleteIfEmpty(*database);
            Compact(*database);
        }
        database->lock.reset();
    }
    m_isBeingMade = false;
    if (failure)
        std::rethrow_exception(failure);
}

QString TVakDbsDataBaseH2::GetUrl(const Database &database, bool write) const
{
    // With "split:" H2 spreads a large database over several files. These are the .part files that
    // ShareFiles and Compact deal with.
    if (!m_serverMode)
        return u"jdbc:h2:split:"_s + CheckedPath(PathMap::ToNative(database.lock->GetActiveDir())) +
               GetUrlEnd(database, write);
    // The window stands still while the server waits for somebody's row, so that is done in short turns.
    return u"jdbc:h2:ssl://%1:%2/split:%3"_s.arg(CheckedPath(m_server), QString::number(m_port),
                                                 QString(CheckedPath(m_serverPath)).replace(u'\\', u'/')) +
           GetUrlEnd(database, write) + u";LOCK_TIMEOUT=1000"_s;
}

// For the connections that see several. A server has the other database beside it and need not connect to itself.
QString TVakDbsDataBaseH2::GetLinkUrl(const Database &database) const
{
    if (!m_serverMode)
        return GetUrl(database, database.openForWrite) + u";INIT="_s + readUncommitted;
    // The server tells where the data database lies, and the other one is taken from the same
    // folder: "/srv/cat/one" is cut at its last slash to "/srv/cat", and GetUrlEnd adds a slash
    // and the other name. m_joins must be connected by then.
    const QString path = SelectValue(*m_joins, u"call database_path()"_s);
    return u"jdbc:h2:"_s + path.left(path.lastIndexOf(u'/')) + GetUrlEnd(database, true) + u";INIT="_s +
           readUncommitted;
}

QString TVakDbsDataBaseH2::GetUrlEnd(const Database &database, bool write)
{
    return u'/' + database.name + (database.password.isEmpty() ? QString() : u";CIPHER=AES"_s) +
           (write ? QString() : u";ACCESS_MODE_DATA=r"_s) + commonOptions;
}

QString TVakDbsDataBaseH2::GetPassword(const Database &database) const
{
    // When the URL has CIPHER, H2 expects the password of the file, a space and the password of
    // the user in one string. This test must therefore agree with the one in GetUrlEnd.
    return database.password.isEmpty() ? m_userPassword : database.password + u' ' + m_userPassword;
}

std::unique_ptr<TJDBCConnection> TVakDbsDataBaseH2::OpenSession(const Database &database, bool write)
{
    constexpr int databaseInUse = 90020;
    QString detail;
    try {
        return std::make_unique<TJDBCConnection>(GetUrl(database, write), H2UserName, GetPassword(database));
    } catch (const ECVJNIException &e) {
        // On a server the failure can come from a certificate that was refused. If it is trusted,
        // it is accepted and the connection is tried once more by calling this method again.
        // Otherwise it is given as the reason, ahead of H2's error code.
        const auto refused = m_serverMode ? TakeRefusedCertificate(m_server + u':' + QString::number(m_port))
                                          : std::optional<ServerCertificate>();
        if (refused && IsTrusted(*refused, GetConfig(), true)) {
            AcceptCertificate(*refused);
            return OpenSession(database, write);
        }
        if (refused) {
            detail = TranslateWideText(u"!!Das Zertifikat des Servers wurde abgelehnt"_s);
        } else if (e.ErrorCode == databaseInUse) {
            detail = TranslateWideText(
                &database != &m_data
                    ? u"!!Lokaltabellen werden schon exclusiv von einer anderer Instanz des Lumenos verwendet."_s
                    : u"!!Datenbank wird wahrscheinlich bereits exklusiv benutzt."_s);
            if (GetConfig().GetPelmarIstRunning())
                detail += u"\r\n"_s + TranslateWideText(u"!!Bitte beenden Sie alle Lumeno und starten Sie diese über "
                                                        "den Menüpunkt \"Vorschau\" aus der Atelion"_s);
        } else if (detail = ExplainH2Error(e.ErrorCode); !detail.isEmpty()) {
            detail += u' ' + (m_serverMode ? m_server + u'/' + m_serverPath : PathMap::ToNative(GetFile(database)));
            // Cuts the first line out of the message, behind the kind of exception: "SQLException:
            // NAME" followed by a line break and more text gives NAME. Without that marker the
            // result is empty.
            const QString name = e.Message().section(u"SQLException: "_s, 1).section(u"\r\n"_s, 0, 0);
            if (e.ErrorCode == foreignDefinition)
                detail += u"\r\n("_s + name + u')';
            else if (e.ErrorCode == linkInPlaceOfFile)
                detail += u"\r\n"_s + name + u": "_s + SystemErrorText(ELOOP);
        } else {
            detail = u'(' + e.Message() + u')';
        }
    } catch (const CVException &e) {
        detail = u'(' + e.Message() + u')';
    }
    // Both handlers end here, so a failed login reaches OpenFiles as a CVException with words for
    // people, whatever raised it.
    throw CVException(TranslateWideText(u"!!Datenbankanmeldung fehlgeschlagen"_s) + u"\r\n\r\n"_s + detail);
}

// On a server. Files have but one writer.
TVakDbsDataBaseSQL::Conflict TVakDbsDataBaseH2::FindConflict(int errorCode) const
{
    constexpr int rowsLocked = 50200;
    constexpr int changedMeanwhile = 90131;
    constexpr int deadlock = 40001;
    // After a lock that timed out or a row that was changed meanwhile, the statement can be
    // repeated. In a deadlock H2 has rolled back the whole transaction, so repeating the last
    // statement alone would lose those before it.
    if (errorCode == rowsLocked || errorCode == changedMeanwhile)
        return Conflict::Repeatable;
    return errorCode == deadlock ? Conflict::Undone : Conflict::None;
}

SqlSession &TVakDbsDataBaseH2::Open(Database &database, bool write)
{
    if (!m_connected)
        throw CVException(u"H2-Database is not connected"_s);
    // Others get their turn before a session is handed out. This can close the very database that
    // is asked for, which is then opened again below.
    GiveWay(false);
    if (m_serverMode && database.session && !IsStillOpen(*database.session, database.lastUse))
        Close(database);
    database.lastUse.start();
    // A session open for writing also serves for reading. One open for reading does not do for a
    // write, and OpenFiles replaces it.
    if (database.session && (database.openForWrite || !write))
        return *database.session;

    OpenFiles(database, write);
    return *database.session;
}

void TVakDbsDataBaseH2::OpenFiles(Database &database, bool write)
{
    if (m_opening) // a window is painted while the program waits
        throw CVException(TranslateWideText(u"!!Datenbank ist belegt"_s));
    const QScopedValueRollback opening(m_opening, true);
    Close(database);
    auto letGo = qScopeGuard([&] { Close(database); }); // or others would wait for nothing
    // Runs again when a file opened for reading was exchanged for another between the look in
    // LockFiles and the connection. If the file is still the same, or was opened for writing, the
    // failure is passed on.
    while (!database.session) {
        database.openForWrite = m_serverMode || LockFiles(database, write);
        try {
            database.session = OpenSession(database, database.openForWrite);
        } catch (const CVException &) {
            if (database.openForWrite || !IsReplaced(database))
                throw;
        }
    }
    if (m_serverMode) // which would take our zone
        ReadClock(*database.session,
                  u"call formatdatetime(current_timestamp, 'yyyy-MM-dd HH:mm:ss.SSS', 'en', 'UTC')"_s);
    letGo.dismiss();
    database.wasOpen = true;
    // Remains true after later openings for reading, so that Compact can tell at the end whether
    // this program had the file open for writing at some time. openForWrite speaks of the latest
    // session only.
    database.wasWritten = database.wasWritten || database.openForWrite;
    database.lastUse.start();
    m_lastLook.start(); // who has waited gets something done
}

// The last whole state of a damaged file. Once a user who may write has agreed, it is the last state for all.
void TVakDbsDataBaseH2::OfferOlderState(Database &database)
{
    const QString reason = ExplainH2Error(fileCorrupted) + u' ' + PathMap::ToNative(GetFile(database));
    QString question = TranslateWideText(u"!!Oder soll mit dem letzten vollständigen Stand weitergearbeitet werden, "
                                         "der darin steht? Was danach gespeichert wurde, fehlt dann."_s);
    // Who can only read gets the older state without a change to the file. The copy is mentioned
    // to those whose consent leads to a repair.
    if (!database.readOnly)
        question += u' ' + TranslateWideText(u"!!Die beschädigte Datei bleibt erhalten als %1."_s)
                               .arg(PathMap::ToNative(GetFreeName(database.folder, database.name)));
    database.lock->Release(); // nobody waits for the answer
    if (AskYesNo(reason + u"\r\n\r\n"_s + question) != mbYes)
        throw EOlderState(reason);
    // Spares people the same question on the next round of LockFiles and at later openings. It is
    // cleared there once the file is found Sound or Unreadable.
    database.takesOlderState = true;
}

bool TVakDbsDataBaseH2::LockFiles(Database &database, bool write)
{
    const QString file = database.folder + u'\\' + database.name;
    // A database that was open before and has no file now does not count as new. Otherwise an
    // empty one would be created in its place when a drive had gone for a moment.
    const bool isNew = !database.wasOpen && !PathExists(file + u".mv.db"_s);
    if (isNew) {
        // Older versions of H2 kept their data under these endings. A new database beside such a
        // file would make the catalogue look empty.
        if (IsExistingFile(file + u".h2.db"_s) || IsExistingFile(file + u".data.db"_s))
            throw CVException(TranslateWideText(u"!!Die Datenbank hat das Format einer älteren Version:"_s) + u' ' +
                              file);
        write = true; // it is created
        database.isNew = true;
    }
    if (write)
        database.lock->LockForWrite();
    else
        database.lock->LockForRead();
    // When FollowEntries returns true, the path and the lock from above are not relied on any
    // longer, and everything starts again from the top.
    if (&database == &m_entries && m_userTables->FollowEntries(write))
        return LockFiles(database, write);
    // Where a link to it leads, its other files lie.
    const QString present = PathMap::FromNative(PathMap::FollowLinks(GetFile(database)));
    if (!isNew && !IsExistingFile(file + u".mv.db"_s)) // also when it went while this program waited
        throw CVException(TranslateWideText(u"!!Die Datenbank ist nicht mehr da. Vielleicht ist ihr Laufwerk "
                                            "nicht mehr verbunden, oder sie wird gerade neu erstellt. Es wurde "
                                            "nichts gespeichert:"_s) +
                          u' ' + PathMap::ToNative(database.folder));
    H2FileState state{};
    // A file that looks damaged but has just changed may still be in the middle of being written
    // or copied, so it is looked at again until it has been quiet for a while. The stamp is taken
    // before the state is read, so that a change in between shows up later in IsReplaced.
    database.lock->Wait([&] {
        database.opened = FileStamp::Of(present);
        state = FindH2FileState(present, database.password);
        return state == H2FileState::Sound || state == H2FileState::InTransaction || !HasJustChanged(present);
    });
    switch (state) {
    case H2FileState::Lost:
        throw CVException(ExplainH2Error(fileCorrupted) + u' ' + PathMap::ToNative(present));
    case H2FileState::Sound:
    // Unreadable is not judged here. The attempt to open the file follows, and OpenSession has
    // words for its errors, such as for a password that does not fit.
    case H2FileState::Unreadable:
        database.takesOlderState = false;
        break;
    case H2FileState::InTransaction:
        if (database.readOnly)
            throw CVException(TranslateWideText(u"!!Ein Programm wurde beendet, während es speicherte. Wer in diesem "
                                                "Verzeichnis schreiben darf, muss den Katalog einmal öffnen:"_s) +
                              u' ' + PathMap::ToNative(database.folder));
        // What the ended program left unfinished has to be undone by an opening for writing, so a
        // wish to read becomes one to write. Callers must therefore go by the returned value and
        // not by what they asked for.
        return write || LockFiles(database, true);
    case H2FileState::LacksLastChanges:
        if (std::ranges::find(m_databases, &database) == m_databases.end()) // another edition, whose users decide
            break;
        // This takes several rounds. A reader who has write rights is asked first, then comes back
        // with the lock for writing, and with takesOlderState set the file is copied and repaired.
        // Who may not write goes on with the older state after agreeing, and the file stays as it
        // is.
        if (!database.takesOlderState) {
            OfferOlderState(database);
        } else if (database.readOnly) {
            break;
        } else if (write) {
            // The copy comes first, because the repair works on the file itself. If copying
            // raises, the damaged file is still as it was.
            CopyDatabase(present, GetFreeName(database.folder, database.name));
            RecoverH2File(present, database.password);
            break;
        }
        return LockFiles(database, !database.readOnly); // somebody else may have agreed meanwhile
    }
    return write;
}

QString TVakDbsDataBaseH2::GetFile(const Database &database)
{
    return database.lock->GetActiveDir() + u'\\' + database.name + u".mv.db"_s;
}

void TVakDbsDataBaseH2::CloseJoins()
{
    // Queries that still read from a connection are detached before it goes. The list of linked
    // tables belongs to m_joins and is emptied with it; otherwise OpenJoins would take the tables
    // for linked in the next connection, too.
    if (m_joins)
        DetachQueries(*m_joins);
    m_joins.reset();
    m_linkedTables.clear();
    if (m_sheet)
        DetachQueries(*m_sheet);
    m_sheet.reset();
}

void TVakDbsDataBaseH2::Close(Database &database)
{
    // The joins can have files of several databases open, so they go first, whichever database is
    // closed. Otherwise the lock would be released while one of them still used the file.
    CloseJoins();
    if (database.session) {
        DetachQueries(*database.session);
        // After an opening for writing, H2 has to finish the file and new parts have to get their
        // rights. Both happen while the lock still keeps others out.
        if (database.openForWrite && database.lock) {
            database.session->CloseH2File();
            ShareFiles(database);
        }
        database.session.reset();
    }
    if (database.lock)
        database.lock->Release();
}

// Java makes them for this user alone: a new database, and the next file of one that has grown.
void TVakDbsDataBaseH2::ShareFiles(const Database &database)
{
    const QString folder = database.lock->GetActiveDir();
    const QString file = GetFile(database);
    if (database.isNew)
        ShareFilesOf(folder);
    for (const QString &part : ListFilesInDirectory(folder, database.name + u".mv.db.*.part"_s))
        TakeRights(part, file);
}

void TVakDbsDataBaseH2::DeleteIfEmpty(Database &database)
{
    // The exchange clears isNew in any case, so this is looked at once per creation. If the lock
    // cannot be had, somebody else is using the database and it stays.
    if (!std::exchange(database.isNew, false) || !database.lock->TryLockForWrite() ||
        !IsExistingFile(GetFile(database)))
        return;
    bool isEmpty = false;
    try {
        isEmpty = OpenSession(database, false)
                      ->Select(u"select 1 from INFORMATION_SCHEMA.TABLES where TABLE_SCHEMA = 'PUBLIC'"_s)
                      ->IsEof();
    } catch (const std::exception &) {
        // One that cannot be opened for this look is deleted only if it was never opened since
        // Connect. After a successful opening it can hold rows, and the failure may have another
        // cause.
        isEmpty = !database.wasOpen; // never complete, as on a full disk
    }
    if (isEmpty)
        DeleteFilesInDirectory(database.lock->GetActiveDir(), database.name + u".mv.db*"_s, false, false);
}

void TVakDbsDataBaseH2::Compact(Database &database)
{
    // 16 << 20 is 16 * 1,048,576 = 16,777,216 bytes. A file below that is left alone, unless
    // m_isBeingMade is set.
    constexpr qint64 worthwhileSize = 16 << 20;
    if (!std::exchange(database.wasWritten, false) || !database.lock->TryLockForWrite())
        return;
    const QString file = GetFile(database);
    if (QueryFileSize(file) < worthwhileSize && !m_isBeingMade) // what is being made is sent out as it is
        return;
    // The database is whole at any moment, so it only keeps its size when this fails.
    const auto attempt = [](const std::function<void()> &step) {
        try {
            step();
        } catch (const std::exception &e) {
            qWarning("A database keeps its size: %s", qUtf8Printable(GetExceptionTextW(e)));
        }
    };
    // Where there is a second file, a compacted first one would not fit the old parts beside it.
    // So the database is written anew into another folder, and the lock exchanges the whole set.
    if (IsExistingFile(file + u".1.part"_s) && !m_isBeingMade) {
        attempt([&] { CompactSeveralFiles(database); });
        database.lock->Release();
        attempt([&] { database.lock->Cleanup(); });
        return;
    }
    // What it writes takes the place of the file, not of a link to it.
    attempt([&] { CompactH2File(PathMap::FromNative(PathMap::FollowLinks(file)), database.password); });
}

void TVakDbsDataBaseH2::CompactSeveralFiles(const Database &database)
{
    database.lock->ReplaceFiles([&](const QString &folder) {
        return CompactH2FileInto(GetFile(database), database.password, folder + u'\\' + database.name + u".mv.db"_s);
    });
}

bool TVakDbsDataBaseH2::IsReplaced(const Database &database)
{
    // Compares the file with the stamp that LockFiles took. One open for writing is left out,
    // because the program's own writing changes the stamp.
    return database.lock && !database.openForWrite && FileStamp::Of(GetFile(database)) != database.opened;
}

bool TVakDbsDataBaseH2::IsReplaced()
{
    // Says no within a transaction, in which GiveWay would not close anything either.
    return GetLevel() == 0 &&
           std::ranges::any_of(m_databases, [](const Database *one) { return one->session && IsReplaced(*one); });
}

void TVakDbsDataBaseH2::GiveWay(bool alsoWhenIdle)
{
    // Closing a session in the middle of a transaction would lose what it has not committed yet.
    if (GetLevel() > 0 || (m_userTables && m_userTables->IsJoining()))
        return;
    // Open calls this again and again, so there the locks are asked at most once in
    // lookIntervalMs, while the timer asks on each beat. Whether a file open for reading was
    // replaced is checked on every call.
    const bool looksForOthers = alsoWhenIdle || !m_lastLook.isValid() || m_lastLook.hasExpired(lookIntervalMs);
    if (looksForOthers)
        m_lastLook.start();
    bool mustRelease = false;
    for (Database *database : m_databases) {
        if (!database->session || !database->lock)
            continue;
        // With the limits above, a session for reading that was last used 4000 ms ago stays open,
        // while one for writing is let go. An open query keeps a database from counting as idle,
        // but not from being closed when others wait; Close detaches the query then.
        const bool idle = alsoWhenIdle &&
                          database->lastUse.hasExpired(database->openForWrite ? lookIntervalMs : idleMs) &&
                          !HasOpenQueries(*database->session);
        // Who waits for the user's database needs the other one next. Nobody sees what goes into a file that was
        // replaced, as by a backup.
        const auto isGone = [database] {
            return database->openForWrite && !database->isNew &&
                   FileStamp::Of(GetFile(*database)).identity != database->opened.identity;
        };
        // The flag is carried through the loop: when one database must be let go, those after it
        // in m_databases go as well, and those before it stay.
        mustRelease = mustRelease || (looksForOthers && (database->lock->MustRelease() || isGone()));
        if (!idle && !mustRelease && !IsReplaced(*database))
            continue;
        Close(*database);
        if (idle)
            database->lock->Cleanup();
    }
}

void TVakDbsDataBaseH2::GiveWayWhileWaiting(const Database &wanted)
{
    // Who holds it can need those that all take after it.
    for (Database *later : m_databases | std::views::reverse) {
        // Goes from the end up to the wanted one. With A, B and C in this order, a wait for B
        // closes C and leaves A. One that is in a transaction stays open in any case.
        if (later == &wanted)
            break;
        if (later->session && later->session->GetLevel() == 0)
            Close(*later);
    }
    for (TVakDbsDataBaseH2 *other : m_all) {
        if (other != this)
            other->GiveWay(true);
    }
}

void TVakDbsDataBaseH2::OpenAll(const Database *written)
{
    Database &shared = m_entries.lock ? m_entries : m_local; // where all enter something
    QList<Database *> used = m_databaseOf.values() << &m_data << &shared;
    if (m_own.lock)
        used << &m_own;
    // Opening one database can wait, and others may be closed during that time. So each pass
    // starts with isOpen set to true, the check at its end takes that back if one is missing, and
    // the loop ends when all that are needed are open together. The order is that of m_databases,
    // not that of used.
    bool isOpen = false;
    while (!std::exchange(isOpen, true)) {
        for (Database *database : m_databases) {
            // For reading, written is null and everything is opened for reading. For a write, the
            // database meant, the user's own and the shared one, unless that is read-only, are
            // opened for writing; the others are just read.
            if (used.contains(database))
                Open(*database, written && (database == written || database == &m_own ||
                                            (database == &shared && !shared.readOnly)));
        }
        for (const Database *database : used)
            isOpen = isOpen && database->session; // or it gave way meanwhile
    }
}

SqlSession &TVakDbsDataBaseH2::GetSession(const QString &table, bool write)
{
    // The rights are examined only when the write needs a new opening. In a series of writes the
    // session is already open for writing, and the look at the disk is spared.
    if (const Database &present = DatabaseOf(table); write && !(present.session && present.openForWrite))
        LookAtRights();
    if (m_userTables)
        m_userTables->Find(table, write);
    if (!write)
        return m_userTables && m_userTables->ShowsBoth(table) ? OpenSheet({table}) : Open(DatabaseOf(table), false);
    // Once something is written, nothing can be let go until the end. So a transaction takes at once all it may need.
    // The user's own comes before the others, which a basket does not need.
    Database &database = m_drawer ? *m_drawer : DatabaseOf(table);
    if (GetLevel() > 0 && !m_serverMode && &database != &m_own)
        OpenAll(&database);
    return Open(database, true);
}

SqlSession &TVakDbsDataBaseH2::GetSessionForSql(const QString &sql)
{
    // A text in quotes is matched as one piece, so a table's name inside it is not taken for a
    // table: in "select F from T where G = 'NOTIZ'" the last match still has its quotes, and no
    // table is called that. Other words are simply looked up, names of columns included.
    static const QRegularExpression textOrName(u"'[^']*'|\\w+"_s, QRegularExpression::UseUnicodePropertiesOption);
    const auto description = GetConfig().GetDataBaseDescription();
    QStringList localTables;
    Database *local = nullptr;
    bool hasOthers = false;
    for (auto it = textOrName.globalMatch(sql); it.hasNext();) {
        const QString name = UpperCaseText(it.next().captured());
        if (m_userTables)
            m_userTables->Find(name, false);
        Database *const database = &ReadFrom(name);
        if (database == &m_data) {
            // Words that are no table at all also lead to m_data, so the description has to
            // confirm the name before it counts.
            hasOthers = hasOthers || description->HasTable(name);
            continue;
        }
        hasOthers = hasOthers || (localTables.size() > 0 && database != local);
        local = database;
        localTables << name;
    }
    if (!local)
        return Open(m_data, false);
    // Tables from different databases need links. If all lie in the user's own database, the sheet
    // is used, and for one other database its plain session will do. Queries without such tables
    // have gone to m_data above.
    return hasOthers ? OpenJoins(localTables) : local == &m_own ? OpenSheet(localTables) : Open(*local, false);
}

SqlSession &TVakDbsDataBaseH2::OpenSheet(const QStringList &tables)
{
    OpenAll(); // what gives way now takes the sheet along
    if (!m_sheet)
        m_sheet = std::make_unique<TJDBCConnection>(GetSheetUrl(), H2UserName, GetPassword(m_own));
    for (const QString &table : tables)
        m_userTables->Show(*m_sheet, table);
    return *m_sheet;
}

TVakDbsDataBaseH2::Database &TVakDbsDataBaseH2::ReadFrom(const QString &table)
{
    return m_userTables && m_userTables->ShowsBoth(table) ? m_own : DatabaseOf(table);
}

void TVakDbsDataBaseH2::ChangeRows(const QString &table, const QString &where, std::span<const QStringList> rows,
                                   const std::function<void(SqlSession &session)> &change)
{
    // Called for its effect, not for the session: within a transaction it opens what the write may
    // need before HasRows looks for the rows.
    if (m_userTables)
        GetSession(table, true);
    if (!m_userTables || !m_userTables->ShowsBoth(table))
        return TVakDbsDataBaseSQL::ChangeRows(table, where, rows, change);
    // While m_drawer is set, GetSession leads the inherited code to that database. Each of the two
    // is changed only if it has a row that matches, so the shared one is not touched for rows that
    // the user alone has.
    for (Database *drawer : {&m_userTables->GetShared(table), &m_own}) {
        const QScopedValueRollback changed(m_drawer, drawer);
        if (std::ranges::any_of(
                rows, [&](const QStringList &values) { return m_userTables->HasRows(*drawer, table, where, values); }))
            TVakDbsDataBaseSQL::ChangeRows(table, where, rows, change);
    }
}

void TVakDbsDataBaseH2::InsertRecords(const QString &table, std::span<const TVakRecord> records)
{
    if (records.empty() || !m_userTables || !m_userTables->FindItems(table))
        return TVakDbsDataBaseSQL::InsertRecords(table, records);
    GetSession(table, true);
    // The first record decides for all of them, so one call must not mix rows that belong in
    // different databases.
    const QScopedValueRollback changed(m_drawer, m_userTables->GetDrawer(table, records.front()));
    std::vector<TVakRecord> rows(records.begin(), records.end());
    for (TVakRecord &row : rows) {
        // The upper bound is left out, so the numbers run from 10000 to 99999. Each row draws its
        // own.
        if (m_drawer == &m_own && row.HasField(u"N_LFDNR"_s)) // others can number a note on the same in the same way
            row.SetValue(u"N_LFDNR"_s, QString::number(QRandomGenerator::global()->bounded(10000, 100000)));
    }
    TVakDbsDataBaseSQL::InsertRecords(table, rows);
    m_userTables->TellDrawer(table);
    m_userTables->TellNews();
}

void TVakDbsDataBaseH2::UpdateRecord(const QString &table, const QStringList &keyFields, const QStringList &keyValues,
                                     const TVakRecord &record, bool like)
{
    // True when the record does no more than set the first key field to the value it already has,
    // such as A = 5 where A is 5. Such an update changes nothing and only holds the row. With
    // files it is enough to open the database for writing, as that keeps out other writers.
    const bool onlyHolds = record.Names() == keyFields.mid(0, 1) && record.Values() == keyValues.mid(0, 1);
    if (onlyHolds && !m_serverMode) // files have but one writer
        GetSession(table, true);
    else
        TVakDbsDataBaseSQL::UpdateRecord(table, keyFields, keyValues, record, like);
}

SqlSession &TVakDbsDataBaseH2::OpenJoins(const QStringList &localTables)
{
    QStringList own = localTables;
    own.removeIf([this](const QString &table) { return &ReadFrom(table) != &m_own; });
    // The databases are opened before the connection for the joins is made. Opening can close
    // another session, which takes m_joins along, and the URLs of the links depend on how each
    // database was opened.
    if (own.isEmpty())
        OpenAll();
    else
        OpenSheet(own);
    if (!m_joins) {
        m_joins = OpenSession(m_data, m_data.openForWrite);
        m_joins->Execute(readUncommitted);
    }
    for (const QString &table : localTables) {
        // Links are added when a query first needs them and serve later ones until CloseJoins
        // drops them all.
        if (m_linkedTables.contains(table))
            continue;
        const Database &database = ReadFrom(table);
        LinkTable(*m_joins, GetDbTableName(table), table, &database == &m_own ? GetSheetUrl() : GetLinkUrl(database),
                  GetPassword(database));
        m_linkedTables.insert(table);
    }
    return *m_joins;
}

void TVakDbsDataBaseH2::LeaveLevel(int level, bool commit)
{
    if (!commit)
        CloseJoins(); // what they have taken over may be undone
    std::exception_ptr failure;
    for (Database *database : m_databases | std::views::reverse) { // the user's own last: a share can be gone
        if (!database->session)
            continue;
        try {
            // After the first failure the remaining databases are left without a commit, even if
            // one was asked for. What was committed before it stays, so the order of the loop
            // matters.
            database->session->LeaveLevel(level, commit && !failure);
        } catch (const std::exception &) {
            failure = std::current_exception();
            // After a write that failed, as on a full disk, H2 answers nothing more until it is opened again.
            if (level == 1)
                Close(*database);
        }
    }
    // Raised after the loop, so that one failure does not keep the other sessions in the
    // transaction.
    if (failure)
        std::rethrow_exception(failure);
    // GiveWay did nothing during the transaction. If that is over now, those who wait get their
    // turn here.
    GiveWay(false);
    if (m_userTables && commit)
        m_userTables->TellNews();
}

QStringList TVakDbsDataBaseH2::GetCacheQueries()
{
    return m_data.session ? m_data.session->GetCachedStatements() : QStringList();
}

// Structure

void TVakDbsDataBaseH2::DeleteDatabase()
{
    // This does not need a connection: the settings are read here, and the locks are made for the
    // purpose and not taken from the databases.
    ReadSettings();
    if (m_serverMode)
        return;
    for (Database *database : {&m_data, &m_local}) {
        if (!UniDirectoryExists(database->folder))
            continue;
        TH2LockObject lock(database->folder, database->name, false, false);
        lock.LockForWrite();
        if (!DeleteFilesInDirectory(database->folder, database->name + u".*"_s, false, false))
            throw CVException(TranslateWideText(u"!!Die Datenbank kann nicht gelöscht werden:"_s) + u' ' +
                              database->folder);
        lock.Release();
        lock.Cleanup();
    }
}

void TVakDbsDataBaseH2::CreateTable(const TVakDataBaseTable &table, QStringList *messages)
{
    CloseJoins(); // they know the table as it was
    TVakDbsDataBaseSQL::CreateTable(table, messages);
}

bool TVakDbsDataBaseH2::TableExists(const QString &table)
{
    return HasTable(GetSession(table, false), table);
}

bool TVakDbsDataBaseH2::GetTableIndexes(const QString &table, QStringList &indexes)
{
    // Sorted so that the columns of an index arrive together and in their sequence. The name is
    // compared in upper case, as H2 stores names written without quotes.
    indexes = JoinIndexColumns(
        *GetSession(table, false)
             .Select(u"select INDEX_NAME, COLUMN_NAME from INFORMATION_SCHEMA.INDEX_COLUMNS where TABLE_SCHEMA = "
                     "'PUBLIC' and TABLE_NAME = ? order by INDEX_NAME, ORDINAL_POSITION"_s,
                     {UpperCaseText(table)}));
    return true;
}

TVakDbsDataBaseSQL::ColumnTypes TVakDbsDataBaseH2::GetColumnTypes(const TVakDataBaseTable &table,
                                                                  const TVakDataBaseField &field) const
{
    int indexes = 0;
    int upperCaseIndexes = 0;
    for (int i = 0; i < table.IndexCount(); ++i) {
        const TVakDataBaseIndex &index = table.GetIndex(i);
        if (index.Fields.contains(field.GetName())) {
            ++indexes;
            upperCaseIndexes += index.Uppercase;
        }
    }
    // The column ignores case only if it is in at least one index and each of these is an
    // upper-case one. Two of two give varchar_ignorecase; one of two, or no index at all, gives
    // nvarchar.
    const bool ignoresCase = indexes > 0 && indexes == upperCaseIndexes;
    const QString text = ignoresCase ? u"varchar_ignorecase"_s : u"nvarchar"_s;
    // Booleans, integers and short texts cannot be null, and a row that leaves them out gets '0',
    // 0 or an empty text. A field of size 40 becomes nvarchar(40) not null DEFAULT ('').
    return {.longText = u"ntext"_s,
            .blob = u"image"_s,
            .boolean = u"nvarchar(1) not null DEFAULT ('0')"_s,
            .integer = u"int not null DEFAULT 0"_s,
            .text = text + u"(%1) not null DEFAULT ('')"_s.arg(field.GetSize())};
}

// Without a condition H2 takes the rows in the order of any index, such as that of the texts by the alphabet, which
// takes far longer and lets the file grow.
QString TVakDbsDataBaseH2::GetConditionForAll(const QString &table) const
{
    const auto description = GetConfig().GetDataBaseDescription();
    const QString field = description->GetPrimaryKeyFields(table).value(0);
    if (field.isEmpty())
        return {};
    // The bound must be one that no row lies below, or rows would be missing from the result. For
    // an integer it is -2147483648, the least that an int column can hold, and for a text the
    // empty one. A table without a primary key gets no condition.
    const bool isNumber = description->IsIntegerField(table, field);
    return u" where "_s + GetDbFieldName(CheckedName(field)) + u" >= "_s +
           (isNumber ? QString::number(std::numeric_limits<qint32>::min()) : u"''"_s);
}
