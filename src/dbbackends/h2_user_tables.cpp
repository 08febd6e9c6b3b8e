#include "dbbackends/h2_user_tables.h"

#include "base/file_system.h"
#include "base/path_copy.h"
#include "base/path_map.h"
#include "base/shared_file.h"
#include "base/system_environment.h"
#include "base/translation.h"
#include "base/user_interaction.h"
#include "config/config_facade.h"
#include "config/user_folder.h"
#include "db/model/table_names.h"
#include "dbbackends/h2_files.h"

#include <QCryptographicHash>

#include <grp.h>
#include <pwd.h>
#include <unistd.h>

namespace
{
// On many systems everybody has one of his own. On others most share one, which does not list them.
bool IsGroupOfThisUserAlone(gid_t group)
{
    const struct group *members = getgrgid(group);
    if (group != getgid() || (members && *members->gr_mem))
        return false;
    setpwent();
    const auto done = qScopeGuard(endpwent);
    while (const passwd *account = getpwent()) {
        if (account->pw_gid == group && account->pw_uid != getuid())
            return false;
    }
    return true;
}

// Nobody else writes into the folder, so all that was entered there is this user's, whatever his name was then.
bool IsOfThisUserAlone(const QString &folder)
{
    const QFileInfo info(PathMap::ToNative(folder));
    return info.ownerId() == getuid() && !info.permission(QFile::WriteOther) &&
           (!info.permission(QFile::WriteGroup) || IsGroupOfThisUserAlone(info.groupId()));
}

// In the place of a catalogue: where that one lies.
const QString catalogueFile = u"\\Catalogue.txt"_s;

bool IsViewer(TVakConfig &config)
{
    return config.GetFileNameForKey(u"USER"_s) != config.GetMainConfigFile(); // has own settings, too
}

QString GetUser()
{
    return GetLoginUserName(true, true);
}

bool HasSameLogin(const QString &owner)
{
    const QString user = GetUser();
    return owner.endsWith(user.mid(user.indexOf(u'\\')));
}

QString DataOf(const QString &folder)
{
    return folder + u'\\' + UserFolder::dataFolder;
}

bool HoldsEntries(const QString &folder)
{
    return IsExistingFile(DataOf(folder) + u'\\' + UserFolder::databaseFile);
}

// Another state has other files. The number of the last state comes first.
QString DescribeFiles(const QString &folder)
{
    QStringList files(QString::number(ReadState(folder + u'\\' + UserFolder::databaseFile)));
    for (const QString &file : ListFilesInDirectory(folder, UserFolder::databaseFile + u'*'))
        files << UniExtractFileName(file) + u' ' + QString::number(QueryFileSize(file)) + u' ' +
                     QString::number(FileCrc32(file), 16);
    return files.join(u'\n');
}

// Those who have something in their baskets.
QStringList ReadBasketOwners(SqlSession &session)
{
    QStringList owners;
    const auto rows = session.Select(u"select distinct B_USER from BESTELL"_s);
    for (; !rows->IsEof(); rows->Next())
        owners << rows->Row().constFirst();
    return owners;
}

// In every database that holds entries; see H2UserTables::Received.
const QString receivedTable = u"RECEIVED"_s;

// Of a folder, also after the home folder got another name.
QString GetName(const QString &folder)
{
    return UniExtractFileName(UserFolder::GetCopyOfPlace({}, folder));
}

// Others can have a place of the same name, and so can the same user on another computer. A medium that is passed on
// does not tell whose places it knows.
QString NameInCatalogue(const QString &place)
{
    const QByteArray owner = GetUser().toUtf8() + QSysInfo::machineUniqueId();
    return place + u' ' + QString::fromLatin1(QCryptographicHash::hash(owner, QCryptographicHash::Sha256).toHex());
}

QString GetNameInCatalogue(const QString &folder)
{
    return NameInCatalogue(GetName(folder));
}

void TellOfRenumbered(const QStringList &quotations)
{
    if (!quotations.isEmpty())
        MessageDialog(TranslateWideText(u"!!Es gab Angebote mit gleicher Nummer. Diese haben eine neue:"_s) +
                          u"\r\n\r\n"_s + quotations.join(u"\r\n"_s),
                      mtInformation, {mbOK});
}
} // namespace

// A folder where users have entered something that is not in sight here. It stays as it is: what is read is a copy.
class H2UserTables::Place
{
public:
    Place(H2UserTables &tables, const QString &place)
        : m_tables(tables), m_place(place), m_copies(UserFolder::GetCopyOfPlace(tables.m_folder, place))
    {
    }
    ~Place()
    {
        m_opened.reset();
        if (m_turn && UniDirectoryExists(GetCopy()))
            DeleteDirectory(GetCopy(), true);
    }
    Q_DISABLE_COPY_MOVE(Place)

    // Empty when nobody has entered anything there.
    QString GetState() const { return HoldsEntries(m_place) ? DescribeFiles(DataOf(m_place)) : QString(); }

    // Also while other programs have it open. Returns the state; empty while another window is at it, perhaps with a
    // question: what that one brings is seen here, too.
    QString Copy()
    {
        UniForceDirectories(m_copies);
        m_tables.CloseAll();
        m_turn = FileLock::TryLock(m_copies + u"\\Copy"_s, FileLock::Exclusive);
        if (!m_turn)
            return {};
        const QString data = DataOf(m_place), copy = DataOf(GetCopy());
        TH2LockObject lock(data, TVakDbsDataBaseH2::localName, !IsDirectoryWritable(data), true);
        lock.LockForRead();
        DeleteDirectory(GetCopy(), true);
        UniForceDirectories(copy);
        for (const QString &file : ListFilesInDirectory(lock.GetActiveDir(), UserFolder::databaseFile + u'*'))
            CopyFileWithOptions(file, copy, true);
        m_state = DescribeFiles(lock.GetActiveDir());
        return m_state;
    }

    SqlSession &Open()
    {
        Database &database = m_opened.emplace(TVakDbsDataBaseH2::localName);
        database.folder = DataOf(GetCopy());
        database.lock = std::make_unique<TH2LockObject>(database.folder, database.name, false, false);
        // A program that was ended while it wrote has left one that opens only for writing.
        database.openForWrite = GetH2State(TVakDbsDataBaseH2::GetFile(database), {}) < 0;
        database.session = m_tables.m_catalogue.OpenSession(database, database.openForWrite);
        return *database.session;
    }

    // To be called when it cannot be read: whether somebody asked before. A damaged file is told of once.
    bool IsKnownAsUnreadable() const
    {
        const QString file = m_copies + u"\\Unreadable.txt"_s;
        QByteArray known;
        ReadFileToString(file, known);
        WriteStringToFile(file, m_state.toUtf8());
        return known == m_state.toUtf8();
    }

    // What he did not want in this catalogue: the file there also changes when he only looks at it.
    QByteArray ReadRefused() const
    {
        QByteArray refused;
        ReadFileToString(GetRefusedFile(), refused);
        return refused;
    }
    void WriteRefused(const QByteArray &items) const { WriteStringToFile(GetRefusedFile(), items); }

private:
    QString GetCopy() const { return m_copies + u"\\New"_s; }
    QString GetRefusedFile() const
    {
        return m_copies + u"\\Refused-%1.txt"_s.arg(GetName(m_tables.GetCatalogueFolder()));
    }

    H2UserTables &m_tables;
    const QString m_place;
    const QString m_copies; // below the user's folder
    QString m_state;
    std::unique_ptr<FileLock> m_turn;
    std::optional<Database> m_opened;
};

H2UserTables::H2UserTables(TVakDbsDataBaseH2 &catalogue)
    : m_catalogue(catalogue), m_config(catalogue.GetConfig()), m_own(catalogue.m_own), m_tables(catalogue.m_ownTables),
      m_isMedium(UserFolder::IsMedium(m_config)), m_mediumFolder(m_config.GetCatalogUserDirectory()),
      m_folder(UserFolder::GetPlaceOfEntries(m_config, m_mediumFolder))
{
}

void H2UserTables::Find()
{
    // Prices are entered by users of a shared catalogue; those of a medium come with the next one.
    m_tables.clear();
    if (m_catalogue.m_serverMode || !IsViewer(m_config))
        return;
    const QString catalogue = UniExtractFileDir(m_config.GetMainConfigFile());
    const auto description = m_config.GetDataBaseDescription();
    QSet<QString> tables;
    for (const QString &table : TablesOfUsers) {
        const Database &database = m_catalogue.DatabaseOf(table);
        if (database.readOnly && PathMap::IsInside(catalogue, database.folder) && description->HasTable(table))
            tables.insert(table);
    }
    if (tables.isEmpty())
        return;
    m_own.folder = DataOf(m_folder);
    m_catalogue.Prepare(m_own);
    m_tables = tables;
}

void H2UserTables::TellOfWaiting(TVakConfig &config)
{
    const QString folder = UserFolder::GetPlaceOfEntries(config, config.GetCatalogUserDirectory());
    if (!IsViewer(config) || UserFolder::IsMedium(config) || !HoldsEntries(folder))
        return;
    const QString note = DataOf(folder) + u"\\Told.txt"_s;
    const QByteArray state = QByteArray::number(ReadState(DataOf(folder) + u'\\' + UserFolder::databaseFile));
    QByteArray known;
    ReadFileToString(note, known);
    if (known == state)
        return;
    MessageDialog(TranslateWideText(u"!!Solange dieser Katalog schreibgeschützt war, kam alles, was Sie eingetragen "
                                    "haben, in Ihren eigenen Ordner. Jetzt liegt der Katalog auf einem Server und "
                                    "zeigt es nicht. Es ist nicht verloren, und sobald er wieder in Dateien liegt, "
                                    "die sich beschreiben lassen, kommt es hinein:"_s) +
                      u"\r\n\r\n"_s + PathMap::ToNative(folder),
                  mtInformation, {mbOK});
    try {
        WriteStringToFile(note, state);
    } catch (const std::exception &e) { // he is told again
        qWarning("%s", qUtf8Printable(GetExceptionTextW(e)));
    }
}

void H2UserTables::Open()
{
    const bool isNew = !m_tables.isEmpty() && !HoldsEntries(m_folder);
    if (!m_tables.isEmpty())
        OpenOwn();
    try {
        if (!m_tables.isEmpty()) {
            TakeOverFormerBasket();
            TakeOverFromCatalogue();
        } else if (CanReceive()) {
            GiveBack();
        } else {
            if (m_catalogue.m_serverMode)
                TellOfWaiting(m_config);
            return;
        }
        TakeOverPlaces();
    } catch (const std::exception &e) {
        CloseAll(); // after a full disk nothing can be read otherwise
        MessageDialog(TranslateWideText(u"!!Was Sie früher eingetragen haben, fehlt noch. Es ist nicht verloren, und "
                                        "beim nächsten Öffnen wird es wieder geholt:"_s) +
                          u"\r\n\r\n"_s + PathMap::ToNative(m_folder) + u"\r\n"_s + GetExceptionTextW(e),
                      mtWarning, {mbOK});
    }
    TellOfRenumbered(m_renumbered);
    if (isNew && !m_tables.isEmpty() && !m_isMedium)
        MessageDialog(TranslateWideText(u"!!Dieser Katalog ist schreibgeschützt. Was Sie eintragen, sehen nur Sie, bis "
                                        "er sich wieder beschreiben lässt."_s),
                      mtInformation, {mbOK});
}

// Where there is no room for them, as on a full disk, the medium shows what it brings.
void H2UserTables::OpenOwn()
{
    const QString file = m_own.folder + u'\\' + m_own.name + u".mv.db"_s;
    const bool isThere = IsExistingFile(file);
    const bool isComplete = ReadState(file) > 0;
    bool isOpen = false;
    try {
        // A program that was ended while it made the file has left one that opens only for writing.
        m_catalogue.Open(m_own, !isComplete);
        isOpen = true;
        Update();
        if (!m_isMedium)
            WriteStringToFile(m_folder + catalogueFile, m_config.GetMainConfigFile().toUtf8());
    } catch (const std::exception &e) {
        m_catalogue.Close(m_own);
        m_own.isNew = !isComplete;
        m_catalogue.DeleteIfEmpty(m_own, isThere);
        const QString reason = TranslateWideText(u"!!Notizen, Warenkorb und Bestellungen lassen sich nicht speichern. "
                                                 "Der Katalog zeigt nur, was er mitbringt."_s) +
                               u"\r\n\r\n"_s + GetExceptionTextW(e);
        const bool isUnreadable = isComplete && !isOpen && m_own.lock->TryLockForWrite();
        if (isUnreadable && WantsNewFile(m_own, reason))
            PutAside(m_own.lock->GetActiveDir(), m_own.name);
        m_own.lock->Release();
        if (isThere && !IsExistingFile(file)) // a program could not complete it, or it was put aside
            return OpenOwn();
        m_tables.clear();
        m_catalogue.ForgetFieldInfos();
        if (!isUnreadable)
            MessageDialog(reason, mtWarning, {mbOK});
    }
}

bool H2UserTables::WantsNewFile(const Database &database, const QString &reason)
{
    const QString copy = GetFreeName(database.lock->GetActiveDir(), database.name);
    const QString question =
        TranslateWideText(u"!!Soll eine neue Datei begonnen werden? Die jetzige bleibt erhalten als %1."_s)
            .arg(PathMap::ToNative(copy));
    return AskYesNo(reason + u"\r\n\r\n"_s + question) == mbYes;
}

void H2UserTables::Update()
{
    std::vector<const TVakDataBaseTable *> outdated;
    const auto description = m_config.GetDataBaseDescription();
    for (const QString &name : std::as_const(m_tables)) {
        const TVakDataBaseTable *table = description->FindTable(name);
        if (!IsUpToDate(*table))
            outdated.push_back(table);
    }
    if (outdated.empty())
        return;
    m_catalogue.StartTransaction(); // nothing gives way meanwhile
    const auto done = qScopeGuard([this] {
        m_catalogue.ForgetFieldInfos();
        m_catalogue.RollbackTransaction();
    });
    m_catalogue.OpenAll(false, false, true);
    for (const TVakDataBaseTable *table : outdated) {
        if (m_catalogue.TableExists(table->name))
            Widen(*table);
        else
            CopyFromCatalogue(*table);
    }
}

bool H2UserTables::IsUpToDate(const TVakDataBaseTable &table)
{
    const TMapStrToFieldInfo stored = m_catalogue.ReadTableFieldInfos(table.name);
    return std::ranges::all_of(table.fields, [&](const TVakDataBaseField &field) {
        const TFieldInfo *info = FindFieldInfo(&stored, field.GetName());
        return info && (field.GetFieldType() != dtString || info->length >= field.GetSize());
    });
}

// Fields that another edition has in addition stay, and nothing is cut.
void H2UserTables::Widen(const TVakDataBaseTable &table)
{
    const TMapStrToFieldInfo stored = m_catalogue.ReadTableFieldInfos(table.name);
    for (const TVakDataBaseField &field : table.fields) {
        const TFieldInfo *info = FindFieldInfo(&stored, field.GetName());
        if (info && (field.GetFieldType() != dtString || info->length >= field.GetSize()))
            continue;
        m_own.session->Execute(u"alter table %1 %2 column %3 %4"_s.arg(
            m_catalogue.GetDbTableName(table.name), info ? u"alter"_s : u"add"_s,
            m_catalogue.GetDbFieldName(field.GetName()), m_catalogue.GetColumnType(table, field)));
    }
}

void H2UserTables::CopyFromCatalogue(const TVakDataBaseTable &table)
{
    // Under another name until all rows are there.
    TVakDataBaseTable copy = table;
    copy.name = table.name + u"_NEW"_s;
    SqlSession &own = *m_own.session;
    own.Execute(u"drop table if exists "_s + copy.name);
    for (const QString &sql : m_catalogue.GetCreateTableSql(copy, nullptr))
        own.Execute(sql);
    const Database &medium = GetDatabaseOfCatalogue(table.name);
    if (HasTable(*medium.session, table.name)) {
        QStringList columns = medium.session->Select(u"select * from %1 where 1=2"_s.arg(table.name))->Names();
        columns.removeIf([&](const QString &column) { return !table.FindField(column); });
        const QString names = columns.join(u',');
        LinkTable(own, u"ON_MEDIUM"_s, table.name, m_catalogue.GetUrl(medium, medium.openForWrite),
                  m_catalogue.GetPassword(medium));
        own.Execute(u"insert into %1 (%2) select %2 from ON_MEDIUM"_s.arg(copy.name, names));
        own.Execute(u"drop table ON_MEDIUM"_s);
    }
    own.Execute(u"alter table %1 rename to %2"_s.arg(copy.name, table.name));
}

void H2UserTables::CloseAll()
{
    for (Database *database : m_catalogue.m_databases)
        m_catalogue.Close(*database);
}

// Baskets belong to a user of a computer. Either gets another name when it is renamed, or when the user has moved to
// another computer with all his files.
QString H2UserTables::FindFormerUser(QStringList owners, const QString &folder)
{
    if (owners.contains(GetUser()))
        return {};
    // The catalogue can have brought baskets of others.
    SqlSession &catalogue = m_catalogue.Open(GetDatabaseOfCatalogue(u"BESTELL"_s), false);
    if (HasTable(catalogue, u"BESTELL"_s)) {
        const QStringList brought = ReadBasketOwners(catalogue);
        owners.removeIf([&](const QString &owner) { return brought.contains(owner); });
    }
    const auto sameLogin = std::ranges::find_if(owners, HasSameLogin);
    if (sameLogin != owners.end())
        return *sameLogin;
    // Those of a catalogue can be of colleagues who have emptied theirs since.
    return m_isMedium && IsOfThisUserAlone(folder) ? owners.value(0) : QString();
}

void H2UserTables::TakeOverFormerBasket()
{
    if (!m_tables.contains(u"BESTELL"_s))
        return;
    m_catalogue.StartTransaction(); // nothing gives way meanwhile
    auto undo = qScopeGuard([this] { m_catalogue.RollbackTransaction(); });
    m_catalogue.OpenAll(false, false, false);
    const QString former = FindFormerUser(ReadBasketOwners(*m_own.session), m_own.folder);
    if (former.isEmpty())
        return;
    m_catalogue.OpenAll(false, false, true);
    m_own.session->EnterLevel(m_catalogue.GetLevel());
    for (const QString &table : {u"BESTELL"_s, u"BEST_H"_s, u"SBDETAIL"_s}) {
        if (!HasTable(*m_own.session, table))
            continue;
        m_own.session->Update(u"delete from %1 where B_USER = ?"_s.arg(table), std::array{QStringList(GetUser())});
        m_own.session->Update(u"update %1 set B_USER = ? where B_USER = ?"_s.arg(table),
                              std::array{QStringList{GetUser(), former}});
    }
    undo.dismiss();
    m_catalogue.CommitTransaction();
}

void H2UserTables::ClaimBasket(EnteredItems &entries, EnteredItems *before, const QString &folder)
{
    for (EnteredItems *state : {&entries, before}) {
        if (!state)
            continue;
        // An earlier version can have renamed it meanwhile.
        const QString former = FindFormerUser(state->GetBasketOwners(), folder);
        if (!former.isEmpty())
            state->RenameBasketOwner(former, GetUser());
        if (m_isMedium)
            continue;
        // Those of others were there when it was begun, and may be ordered since.
        QStringList owners = state->GetBasketOwners();
        owners.removeIf([](const QString &owner) { return !owner.isEmpty() && !HasSameLogin(owner); });
        state->KeepBasketsOf(owners);
    }
}

EnteredItems H2UserTables::Read(const EnteredItems::GetSession &sessionOf)
{
    const auto description = m_config.GetDataBaseDescription();
    QStringList tables = TablesOfUsers;
    tables.removeIf([&](const QString &table) {
        const bool isHere = m_tables.isEmpty() ? description->HasTable(table) : m_tables.contains(table);
        return !isHere || !HasTable(sessionOf(table), table);
    });
    return EnteredItems(description, tables, sessionOf);
}

EnteredItems H2UserTables::ReadPresent()
{
    return Read([this](const QString &table) -> SqlSession & { return *m_catalogue.DatabaseOf(table).session; });
}

// Of others only what everybody shares.
EnteredItems H2UserTables::ReadCatalogue()
{
    EnteredItems items =
        Read([this](const QString &table) -> SqlSession & { return *GetDatabaseOfCatalogue(table).session; });
    items.KeepBasketsOf({QString(), GetUser()});
    return items;
}

std::vector<H2UserTables::Received> H2UserTables::ReadReceived(SqlSession &session, const QString &place)
{
    std::vector<Received> received;
    if (!HasTable(session, receivedTable))
        return received;
    const auto rows = session.Select(
        u"select PLACE, FILES, ITEMS, HERE from %1 where ? in (PLACE, '')"_s.arg(receivedTable), {place});
    for (; !rows->IsEof(); rows->Next())
        received.push_back({rows->Row()[0], rows->Row()[1], rows->ReadBlob(2), rows->ReadBlob(3)});
    return received;
}

void H2UserTables::MakeReceived(SqlSession &session)
{
    session.Execute(
        u"create table if not exists %1 (PLACE nvarchar(400) primary key, FILES ntext, ITEMS image, HERE image)"_s.arg(
            receivedTable));
}

void H2UserTables::WriteReceived(SqlSession &session, const Received &received)
{
    const std::array key{QStringList(received.place)};
    session.Update(u"delete from %1 where PLACE = ?"_s.arg(receivedTable), key);
    session.Update(u"insert into %1 (ITEMS, PLACE, FILES) values (?, ?, ?)"_s.arg(receivedTable),
                   std::array{QStringList{received.place, received.files}}, &received.items);
    session.Update(u"update %1 set HERE = ? where PLACE = ?"_s.arg(receivedTable), key, &received.here);
}

void H2UserTables::CopyReceived(TVakDbs &source, TVakDbs &target)
{
    auto *const from = dynamic_cast<TVakDbsDataBaseH2 *>(source.GetVakDbsDataBase());
    auto *const to = dynamic_cast<TVakDbsDataBaseH2 *>(target.GetVakDbsDataBase());
    if (!from || !to)
        return;
    const std::vector<Received> received = ReadReceived(from->Open(from->m_local, false));
    if (received.empty())
        return;
    SqlSession &session = to->Open(to->m_local, true);
    MakeReceived(session);
    for (const Received &place : received)
        WriteReceived(session, place);
}

std::optional<H2UserTables::Received> H2UserTables::FindReceived(SqlSession &session, const QString &place)
{
    std::vector<Received> received = ReadReceived(session, place);
    return received.empty() ? std::nullopt : std::optional(std::move(received.front()));
}

// All or nothing.
void H2UserTables::Write(const ItemsChange &change, const std::vector<Received> &received)
{
    const bool hasOwn = !m_tables.isEmpty();
    // Catalogues get some of them with the first quotation.
    const auto description = m_config.GetDataBaseDescription();
    for (const QString &table : change.source.GetTables()) {
        if (!hasOwn && description->HasTable(table) && !m_catalogue.TableExists(table))
            m_catalogue.CreateTable(*description->FindTable(table), nullptr);
    }
    if (!HasTable(m_catalogue.Open(GetReceiver(), false), receivedTable))
        MakeReceived(m_catalogue.Open(GetReceiver(), true));
    m_catalogue.StartTransaction(); // nothing gives way meanwhile
    auto undo = qScopeGuard([this] { m_catalogue.RollbackTransaction(); });
    m_catalogue.OpenAll(!hasOwn, !hasOwn, hasOwn);
    const auto sessionOf = [this](Database &database) -> SqlSession & {
        database.session->EnterLevel(m_catalogue.GetLevel());
        return *database.session;
    };
    const ItemsUpdate update(change, ReadPresent());
    update.Write([&](const QString &table) -> SqlSession & { return sessionOf(m_catalogue.DatabaseOf(table)); });
    SqlSession &receiver = sessionOf(GetReceiver());
    const QByteArray shared = update.GetShared(change.source).Save();
    for (Received place : received) {
        if (!change.source.IsEmpty())
            place.here = shared;
        WriteReceived(receiver, place);
    }
    undo.dismiss();
    m_catalogue.CommitTransaction();
    m_renumbered += update.GetRenumbered();
}

// How many items it would bring.
int H2UserTables::CountNew(const ItemsChange &change)
{
    m_catalogue.StartTransaction(); // nothing gives way meanwhile
    const auto done = qScopeGuard([this] { m_catalogue.RollbackTransaction(); });
    m_catalogue.OpenAll(false, false, false);
    return ItemsUpdate(change, ReadPresent()).CountNew();
}

// Earlier versions made no difference between a medium and a catalogue that cannot be written.
QStringList H2UserTables::GetPlaces()
{
    QStringList places = UserFolder::GetFormerPlaces(m_config, m_mediumFolder);
    if (UserFolder::IsSample(m_config.GetMainConfigFile()))
        return places;
    if (m_tables.isEmpty() || !m_isMedium)
        places.prepend(m_mediumFolder);
    if (m_isMedium)
        return places;
    // Catalogues get other names, and servers are reached by other ways.
    for (const QString &folder : FindFoldersByMode(UniExtractFileDir(m_folder), FullTopOnly)) {
        QByteArray catalogue;
        ReadFileToString(folder + catalogueFile, catalogue);
        if (!catalogue.isEmpty() && !PathExists(QString::fromUtf8(catalogue)))
            places << folder;
    }
    return places;
}

void H2UserTables::TakeOverPlaces()
{
    std::exception_ptr failure;
    for (const QString &folder : GetPlaces()) {
        try {
            if (m_answer != mbCancel)
                TakeOver(folder);
        } catch (const std::exception &) {
            failure = std::current_exception(); // the others come all the same
        }
    }
    if (failure)
        std::rethrow_exception(failure);
}

// Whoever passes a catalogue on passes on what is in it. Just Enter decides nothing.
bool H2UserTables::MayOthersSee(const QString &folder)
{
    if (m_answer)
        return m_answer == mbYes;
    CloseAll(); // others go on meanwhile
    m_answer = MessageDialogOwned(
        TranslateWideText(u"!!Als ein Katalog dieses Namens schreibgeschützt war, vielleicht auf einer CD, haben "
                          "Sie etwas eingetragen, zum Beispiel Warenkörbe oder Notizen. Soll es in diesen Katalog "
                          "kommen? Jeder, der ihn benutzt, sieht es dann."_s) +
            u"\r\n\r\n"_s +
            TranslateWideText(u"!!Es bleibt auch, wo es ist, und ist dort zu sehen, sobald der Katalog "
                              "schreibgeschützt ist. Nach \"Nein\" werden Sie wieder gefragt, wenn dort etwas "
                              "dazugekommen ist:"_s) +
            u"\r\n"_s + PathMap::ToNative(folder),
        mtConfirmation, {mbYes, mbNo, mbCancel}, mbCancel);
    return m_answer == mbYes;
}

void H2UserTables::TakeOver(const QString &folder)
{
    Place place(*this, folder);
    Received news{.place = m_tables.isEmpty() ? GetNameInCatalogue(folder) : GetName(folder),
                  .files = place.GetState(),
                  .items = {},
                  .here = {}};
    std::optional<Received> known;
    const auto isKnown = [&] {
        known = FindReceived(m_catalogue.Open(GetReceiver(), false), news.place);
        return known && known->files == news.files;
    };
    if (news.files.isEmpty() || isKnown())
        return;
    news.files = place.Copy();
    if (news.files.isEmpty() || isKnown()) // another program has done it meanwhile
        return;
    std::optional<EnteredItems> entries, given;
    try {
        SqlSession &session = place.Open();
        entries = Read([&](const QString &) -> SqlSession & { return session; });
        if (const auto received = FindReceived(session, GetName(GetCatalogueFolder())))
            given.emplace(received->here);
    } catch (const std::exception &e) {
        if (!place.IsKnownAsUnreadable())
            throw;
        qWarning("%s: %s", qUtf8Printable(folder), qUtf8Printable(GetExceptionTextW(e)));
        return;
    }
    news.items = entries->Save();
    std::optional<EnteredItems> base;
    if (known)
        base.emplace(known->items);
    ClaimBasket(*entries, base ? &*base : nullptr, folder);
    ItemsChange change{.source = *entries, .given = given ? &*given : nullptr};
    std::vector<EnteredItems> taken;
    if (known) {
        change.base = &*base;
        change.isStillSameFile = news.GetNumber() >= known->GetNumber();
    } else { // an earlier version can have moved it there from another one
        taken = ReadTaken();
        for (const EnteredItems &items : taken)
            change.refused.push_back(&items);
    }
    if (!m_tables.isEmpty() || CountNew(change) == 0)
        return Write(change, {news});
    const EnteredItems refused(place.ReadRefused());
    ItemsChange further = change;
    further.refused.push_back(&refused);
    if (CountNew(further) > 0) {
        if (MayOthersSee(folder))
            return Write(change, {news});
        if (m_answer == mbCancel) // he is asked again
            return;
        place.WriteRefused(news.items);
    }
    news.items = known ? known->items : QByteArray();
    news.here = known ? known->here : QByteArray();
    Write({.source = EnteredItems()}, {news});
}

// All that has come from elsewhere, as it was there then.
std::vector<EnteredItems> H2UserTables::ReadTaken()
{
    std::vector<EnteredItems> taken;
    for (Database *database : {&m_own, &m_catalogue.m_local}) {
        if (database == &m_own && m_tables.isEmpty())
            continue;
        for (const Received &received : ReadReceived(m_catalogue.Open(*database, false))) {
            taken.emplace_back(received.items);
            ClaimBasket(taken.back(), nullptr, m_folder);
        }
    }
    return taken;
}

// What a new place begins with, and what was entered in a medium while it could be written. A catalogue gets back what
// was entered in its place, so that always begins with what it has.
void H2UserTables::TakeOverFromCatalogue()
{
    Received news{.place = GetName(GetCatalogueFolder()), .files = {}, .items = {}, .here = {}};
    QStringList files;
    for (const Database *database : {&m_catalogue.m_local, &m_catalogue.m_data}) {
        const QString file = TVakDbsDataBaseH2::GetFile(*database);
        files << QString::number(ReadState(file)) << QString::number(QueryFileSize(file));
    }
    news.files = files.join(u'\n');
    const std::optional<Received> known = FindReceived(m_catalogue.Open(m_own, false), news.place);
    if (known && (!m_isMedium || known->files == news.files))
        return;
    const std::optional<Received> given =
        FindReceived(m_catalogue.Open(m_catalogue.m_local, false), GetNameInCatalogue(m_folder));
    const EnteredItems base(known ? known->items : QByteArray()), givenItems(given ? given->here : QByteArray());

    m_catalogue.StartTransaction(); // nothing gives way meanwhile
    auto undo = qScopeGuard([this] { m_catalogue.RollbackTransaction(); });
    m_catalogue.OpenAll(false, false, false);
    if (!known && !given && ReadCatalogue().IsEmpty()) // as on each CD
        return;
    m_catalogue.OpenAll(false, false, true);
    const EnteredItems entries = ReadCatalogue();
    news.items = entries.Save();
    Write({.source = entries,
           .base = &base,
           .given = &givenItems,
           .isStillSameFile = !known || news.GetNumber() >= known->GetNumber()},
          {news});
    undo.dismiss();
    m_catalogue.CommitTransaction();
}

bool H2UserTables::CanReceive() const
{
    return IsViewer(m_config) && !m_catalogue.m_serverMode && !m_catalogue.m_data.readOnly &&
           !m_catalogue.m_local.readOnly;
}

// What was entered in the place of this catalogue alone. The next time that begins with what the catalogue has then.
void H2UserTables::GiveBack()
{
    if (m_isMedium || !HoldsEntries(m_folder))
        return;
    Database waiting{TVakDbsDataBaseH2::localName};
    waiting.folder = DataOf(m_folder);
    m_catalogue.Prepare(waiting);
    CloseAll();
    waiting.lock->LockForWrite();
    if (!HoldsEntries(m_folder)) // another program has done it
        return;
    waiting.openForWrite = true;
    waiting.session = m_catalogue.OpenSession(waiting, true);
    EnteredItems entries = Read([&](const QString &) -> SqlSession & { return *waiting.session; });
    entries.KeepBasketsOf({QString(), GetUser()});

    std::optional<EnteredItems> base;
    std::vector<Received> others;
    std::vector<EnteredItems> taken;
    for (Received &received : ReadReceived(*waiting.session)) {
        if (received.place == GetName(GetCatalogueFolder())) {
            base.emplace(received.items);
            continue;
        }
        taken.emplace_back(received.items);
        ClaimBasket(taken.back(), nullptr, m_folder);
        received.place = NameInCatalogue(received.place);
        others.push_back(std::move(received));
    }
    ItemsChange change{.source = entries, .base = base ? &*base : nullptr};
    if (!taken.empty()) {
        const int count = CountNew(change);
        for (const EnteredItems &items : taken)
            change.refused.push_back(&items);
        const bool concernsThem = CountNew(change) < count;
        if (concernsThem && !m_answer) {
            m_catalogue.Close(waiting); // a second window opens meanwhile
            MayOthersSee(m_mediumFolder);
            return GiveBack();
        }
        if (concernsThem && m_answer == mbYes)
            change.refused.clear();
    }
    for (size_t i = 0; m_answer.value_or(mbYes) != mbYes && i < others.size(); ++i) {
        EnteredItems done = taken[i]; // ordered, changed or deleted since
        done.RemoveSame(entries);
        others[i].items = done.Save();
        if (m_answer == mbCancel) // he is asked again for the rest
            others[i].files.clear();
    }
    Write(change, others);

    waiting.session.reset();
    DeleteFilesInDirectory(waiting.folder, waiting.name + u".mv.db*"_s, false, false);
    waiting.lock->Release();
    waiting.lock->Cleanup();
    DeleteDirectory(waiting.folder, true);
}
