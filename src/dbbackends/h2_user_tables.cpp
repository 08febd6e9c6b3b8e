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

// Those who have something in their baskets.
QStringList ReadBasketOwners(SqlSession &session)
{
    QStringList owners;
    const auto rows = session.Select(u"select distinct B_USER from BESTELL"_s);
    for (; !rows->IsEof(); rows->Next())
        owners << rows->Row().constFirst();
    return owners;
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
// That copy stays, too, when all of it was taken over, so that the next time only what has changed since counts.
class H2UserTables::Place
{
public:
    // The copies lie below the folder.
    Place(H2UserTables &tables, const QString &place, const QString &folder)
        : m_tables(tables), m_place(place), m_copies(UserFolder::GetCopyOfPlace(folder, place))
    {
    }
    ~Place()
    {
        m_opened.clear();
        if (UniDirectoryExists(NewCopy()))
            DeleteDirectory(NewCopy(), true);
    }
    Q_DISABLE_COPY_MOVE(Place)

    // Whether something has come there since the last time. Then others who ask have to wait until this object goes.
    bool HasNews()
    {
        if (!HoldsEntries(m_place) || Describe(DataOf(m_place)) == ReadDescription(GetLastCopy()))
            return false;
        UniForceDirectories(m_copies);
        m_tables.CloseAll();
        m_turn = LockWithTimeOut(m_copies + u"\\Copy"_s, FileLock::Exclusive, true);
        Copy();
        return ReadDescription(NewCopy()) != ReadDescription(GetLastCopy());
    }
    EnteredItems ReadNews() { return Read(NewCopy()); }
    bool IsKnown() const { return !GetLastCopy().isEmpty(); }
    void Forget()
    {
        m_opened.clear();
        DeleteDirectory(m_copies, true);
    }
    // As it was the last time. Without it all counts as new, and what is there already is not added again.
    std::optional<EnteredItems> ReadKnown()
    {
        const QString copy = GetLastCopy();
        try {
            return copy.isEmpty() ? std::nullopt : std::optional(Read(copy));
        } catch (const std::exception &e) {
            qWarning("%s: %s", qUtf8Printable(copy), qUtf8Printable(GetExceptionTextW(e)));
            return std::nullopt;
        }
    }
    // To be called when the news cannot be read: whether somebody asked before. A damaged file is told of once.
    bool IsKnownAsUnreadable() const
    {
        const QString file = m_copies + u"\\Unreadable.txt"_s, description = ReadDescription(NewCopy());
        QByteArray known;
        ReadFileToString(file, known);
        WriteStringToFile(file, description.toUtf8());
        return known == description.toUtf8();
    }
    // Another program can have begun a new file there. Then what is missing was not deleted by anybody.
    bool IsStillSameFile() const
    {
        const QString file = u'\\' + UserFolder::databaseFile;
        return ReadState(DataOf(NewCopy()) + file) >= ReadState(DataOf(GetLastCopy()) + file);
    }
    // The former copy goes when the new one has its name.
    void RememberNews()
    {
        m_opened.clear();
        const QString last = GetLastCopy();
        const QString copy = m_copies + u'\\' + QString::number(UniExtractFileName(last).toInt() + 1);
        if (!UniRenameFile(NewCopy(), copy))
            throw EFCreateError(copy);
        if (!last.isEmpty())
            DeleteDirectory(last, true);
    }

private:
    QString NewCopy() const { return m_copies + u"\\New"_s; }

    QString GetLastCopy() const
    {
        int last = 0;
        for (const QString &copy : FindFoldersByMode(m_copies, RelativeTopOnly))
            last = std::max(last, copy.toInt());
        return last == 0 ? QString() : m_copies + u'\\' + QString::number(last);
    }

    static QString Describe(const QString &folder)
    {
        QStringList files;
        for (const QString &file : ListFilesInDirectory(folder, UserFolder::databaseFile + u'*'))
            files << UniExtractFileName(file) + u' ' + QString::number(QueryFileSize(file)) + u' ' +
                         QString::number(FileCrc32(file), 16);
        return files.join(u'\n');
    }

    static QString ReadDescription(const QString &copy)
    {
        QByteArray text;
        if (!copy.isEmpty())
            ReadFileToString(copy + u"\\Files.txt"_s, text);
        return QString::fromUtf8(text);
    }

    // Also while other programs have it open.
    void Copy()
    {
        const QString data = DataOf(m_place), copy = DataOf(NewCopy());
        TH2LockObject lock(data, TVakDbsDataBaseH2::localName, !IsDirectoryWritable(data), true);
        lock.LockForRead();
        DeleteDirectory(NewCopy(), true);
        UniForceDirectories(copy);
        for (const QString &file : ListFilesInDirectory(lock.GetActiveDir(), UserFolder::databaseFile + u'*'))
            CopyFileWithOptions(file, copy, true);
        WriteStringToFile(NewCopy() + u"\\Files.txt"_s, Describe(lock.GetActiveDir()).toUtf8());
    }

    EnteredItems Read(const QString &copy)
    {
        Database &database = m_opened.emplace_back(TVakDbsDataBaseH2::localName);
        database.folder = DataOf(copy);
        database.lock = std::make_unique<TH2LockObject>(database.folder, database.name, false, false);
        // A program that was ended while it wrote has left one that opens only for writing.
        database.openForWrite = GetH2State(TVakDbsDataBaseH2::GetFile(database), {}) < 0;
        database.session = m_tables.m_catalogue.OpenSession(database, database.openForWrite);
        return m_tables.Read(database);
    }

    H2UserTables &m_tables;
    const QString m_place;
    const QString m_copies;
    std::unique_ptr<FileLock> m_turn;
    std::list<Database> m_opened;
};

// All that was taken over from such folders, as it was there then.
class H2UserTables::TakenOver
{
public:
    explicit TakenOver(H2UserTables &tables)
    {
        for (const QString &folder : tables.GetFormerPlaces()) {
            std::optional<EnteredItems> items = m_places.emplace_back(tables, folder, tables.m_folder).ReadKnown();
            if (!items)
                continue;
            tables.ClaimBasket(*items, nullptr, folder);
            m_items.push_back(std::move(*items));
        }
    }
    std::vector<const EnteredItems *> Get() const
    {
        std::vector<const EnteredItems *> items;
        for (const EnteredItems &place : m_items)
            items.push_back(&place);
        return items;
    }

private:
    std::list<Place> m_places;
    std::list<EnteredItems> m_items;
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
    const bool isViewer =
        m_config.GetFileNameForKey(u"USER"_s) != m_config.GetMainConfigFile(); // has own settings, too
    if (m_catalogue.m_serverMode || !isViewer)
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

void H2UserTables::Open()
{
    const bool isNew = !m_tables.isEmpty() && !HoldsEntries(m_folder);
    if (!m_tables.isEmpty())
        OpenOwn();
    try {
        if (m_tables.isEmpty())
            GiveBack();
        else
            TakeOverPlaces();
    } catch (const std::exception &e) {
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
            RememberBeginning(!isThere);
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

// Who enters nothing there has nothing for the catalogue either.
void H2UserTables::RememberBeginning(bool isNew)
{
    Place beginning(*this, m_folder, m_folder);
    if (!isNew && beginning.IsKnown())
        return;
    m_catalogue.Close(m_own);
    try {
        WriteStringToFile(m_folder + catalogueFile, m_config.GetMainConfigFile().toUtf8());
        if (beginning.HasNews())
            beginning.RememberNews();
    } catch (const std::exception &) {
        if (isNew)
            DeleteFilesInDirectory(m_own.folder, m_own.name + u".mv.db*"_s, false, false);
        throw;
    }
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

EnteredItems H2UserTables::Read(const Database &database)
{
    QStringList tables = TablesOfUsers;
    tables.removeIf([&](const QString &table) { return !HasTable(*database.session, table); });
    return EnteredItems(m_config.GetDataBaseDescription(), tables,
                        [&](const QString &) -> SqlSession & { return *database.session; });
}

EnteredItems H2UserTables::ReadPresent()
{
    const auto sessionOf = [this](const QString &table) -> SqlSession & {
        return *m_catalogue.DatabaseOf(table).session;
    };
    const auto description = m_config.GetDataBaseDescription();
    QStringList tables = TablesOfUsers;
    tables.removeIf([&](const QString &table) {
        const bool isHere = m_tables.isEmpty() ? description->HasTable(table) : m_tables.contains(table);
        return !isHere || !HasTable(sessionOf(table), table);
    });
    return EnteredItems(description, tables, sessionOf);
}

// All or nothing.
void H2UserTables::Write(const ItemsChange &change)
{
    const bool hasOwn = !m_tables.isEmpty();
    // Catalogues get some of them with the first quotation.
    const auto description = m_config.GetDataBaseDescription();
    for (const QString &table : change.source.GetTables()) {
        if (!hasOwn && description->HasTable(table) && !m_catalogue.TableExists(table))
            m_catalogue.CreateTable(*description->FindTable(table), nullptr);
    }
    m_catalogue.StartTransaction(); // nothing gives way meanwhile
    auto undo = qScopeGuard([this] { m_catalogue.RollbackTransaction(); });
    m_catalogue.OpenAll(!hasOwn, !hasOwn, hasOwn);
    const ItemsUpdate update(change, ReadPresent());
    if (update.IsEmpty())
        return;
    update.Write([this](const QString &table) -> SqlSession & {
        SqlSession &session = *m_catalogue.DatabaseOf(table).session;
        session.EnterLevel(m_catalogue.GetLevel());
        return session;
    });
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
QStringList H2UserTables::GetFormerPlaces()
{
    QStringList places = UserFolder::GetFormerPlaces(m_config, m_mediumFolder);
    if (m_isMedium || UserFolder::IsSample(m_config.GetMainConfigFile()))
        return places;
    places.prepend(m_mediumFolder);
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
    TakeOverFormerBasket();
    std::exception_ptr failure;
    for (const QString &folder : GetFormerPlaces()) {
        try {
            TakeOver(folder);
        } catch (const std::exception &) {
            failure = std::current_exception(); // the others come all the same
        }
    }
    if (failure)
        std::rethrow_exception(failure);
}

void H2UserTables::TakeOver(const QString &folder)
{
    Place place(*this, folder, m_folder);
    if (!place.HasNews())
        return;
    std::optional<EnteredItems> news, known = place.ReadKnown();
    try {
        news = place.ReadNews();
    } catch (const std::exception &e) {
        if (!place.IsKnownAsUnreadable())
            throw;
        qWarning("%s: %s", qUtf8Printable(folder), qUtf8Printable(GetExceptionTextW(e)));
        return;
    }
    ClaimBasket(*news, known ? &*known : nullptr, folder);
    ItemsChange change{.source = *news};
    std::optional<TakenOver> taken;
    if (known) {
        change.base = &*known;
        change.isStillSameFile = place.IsStillSameFile();
    } else { // an earlier version can have moved it there from another one
        change.refused = taken.emplace(*this).Get();
    }
    Write(change);
    place.RememberNews();
}

void H2UserTables::GiveBack()
{
    const bool isViewer = m_config.GetFileNameForKey(u"USER"_s) != m_config.GetMainConfigFile();
    if (m_isMedium || !isViewer || m_catalogue.m_serverMode || m_catalogue.m_data.readOnly ||
        m_catalogue.m_local.readOnly)
        return;
    const QString copies = m_folder + u"\\Former"_s;
    TMsgDlgBtn answer = mbYes;
    if (HoldsEntries(m_folder))
        answer = GiveBackEntries();
    else if (!UniDirectoryExists(copies))
        answer = OfferPlaces();
    if (answer == mbCancel)
        DeleteDirectory(copies, true); // he is asked again
    else
        UniForceDirectories(copies);
}

// Whoever passes a catalogue on passes on what is in it. Just Enter decides nothing.
static TMsgDlgBtn AskForEntries()
{
    return MessageDialogOwned(
        TranslateWideText(u"!!Als ein Katalog dieses Namens schreibgeschützt war, vielleicht auf einer CD, haben Sie "
                          "etwas eingetragen, zum Beispiel Warenkörbe oder Notizen. Soll es in diesen Katalog kommen? "
                          "Jeder, der ihn benutzt, sieht es dann."_s),
        mtConfirmation, {mbYes, mbNo, mbCancel}, mbCancel);
}

TMsgDlgBtn H2UserTables::GiveBackEntries()
{
    Database waiting{TVakDbsDataBaseH2::localName};
    waiting.folder = DataOf(m_folder);
    m_catalogue.Prepare(waiting);
    CloseAll();
    waiting.lock->LockForWrite();
    if (!HoldsEntries(m_folder)) // another program has done it
        return mbYes;
    waiting.session = m_catalogue.OpenSession(waiting, true);
    const EnteredItems entries = Read(waiting);
    Place beginning(*this, m_folder, m_folder);
    const std::optional<EnteredItems> known = beginning.ReadKnown();

    const TakenOver taken(*this);
    ItemsChange change{.source = entries, .base = known ? &*known : nullptr};
    TMsgDlgBtn answer = mbYes;
    if (!taken.Get().empty()) {
        const int count = CountNew(change);
        change.refused = taken.Get();
        if (CountNew(change) < count && (answer = AskForEntries()) == mbYes)
            change.refused.clear();
    }
    Write(change);

    // The next time it begins with what the catalogue has then.
    waiting.session.reset();
    DeleteFilesInDirectory(waiting.folder, waiting.name + u".mv.db*"_s, false, false);
    waiting.lock->Release();
    waiting.lock->Cleanup();
    DeleteDirectory(waiting.folder, true);
    beginning.Forget();
    return answer;
}

TMsgDlgBtn H2UserTables::OfferPlaces()
{
    std::optional<TMsgDlgBtn> answer;
    for (const QString &folder : GetFormerPlaces()) {
        Place place(*this, folder, m_folder);
        if (!place.HasNews())
            continue;
        EnteredItems news = place.ReadNews();
        ClaimBasket(news, nullptr, folder);
        if (!answer && CountNew({.source = news}) > 0)
            answer = AskForEntries();
        if (answer == mbCancel)
            break;
        if (answer == mbYes)
            Write({.source = news});
        place.RememberNews();
    }
    return answer.value_or(mbYes);
}
