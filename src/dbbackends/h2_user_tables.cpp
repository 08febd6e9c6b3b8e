/*
 * Decides which H2 database serves each table of entered items, and makes, adapts and joins these
 * databases. Find leads: it looks which files have come or gone, makes one before a first write,
 * and records the result in the catalogue's m_databaseOf and in m_shown, on which the later calls
 * rely. A drawer counts as present while its Database has a lock object, and the answer of
 * GetShared changes with that. TakeOver copies from one database into another and serves Make,
 * AddOthers and AddEntries. CloseAll lets go what other programs may need during a wait or a
 * question.
 */
#include "dbbackends/h2_user_tables.h"

#include "base/file_system.h"
#include "base/shared_file.h"
#include "base/translation.h"
#include "base/user_interaction.h"
#include "base/wide_text.h"
#include "config/medium_identity.h"
#include "config/user_folder.h"
#include "db/model/table_names.h"
#include "dbbackends/database_settings.h"
#include "dbbackends/h2_files.h"

#include <map>
#include <ranges>

namespace
{
// Where he was told that only he sees what he enters.
const Setting<QString> privateCopy{u"USER\\Entries\\Private"_s};

// Those of a stranger can name folders that belong to whoever opens them.
bool LieIn(const QString &projectFile, const QStringList &folders)
{
    // One path outside the project's folder is enough for false. The callers pass the files of
    // both databases, so a project in C:\Kat with its data in C:\Kat\Data but its local file on D:
    // does not pass.
    return std::ranges::all_of(
        folders, [&](const QString &folder) { return PathMap::IsInside(UniExtractFileDir(projectFile), folder); });
}
} // namespace

// The backslash after the project's folder keeps C:\Kat from matching data in C:\Kat2. m_items
// does not change afterwards, so pointers from FindItems hold as long as this object.
H2UserTables::H2UserTables(TVakDbsDataBaseH2 &catalogue)
    : m_catalogue(catalogue), m_config(catalogue.GetConfig()), m_own(catalogue.m_own), m_entries(catalogue.m_entries),
      m_isMedium(UserFolder::IsMedium(m_config) && // one for an intranet shows the catalogue of its author
                 catalogue.m_data.folder.startsWith(UniExtractFileDir(m_config.GetMainConfigFile()) + u'\\',
                                                    Qt::CaseInsensitive)),
      m_items(EnteredItems::Describe(*m_config.GetDataBaseDescription(),
                                     m_config.ReadBool(u"USER\\Bestellung\\BestUseGlobal"_s, false)))
{
    m_entries.folder = UniExtractFileDir(m_config.GetMainConfigFile()) + UserFolder::sharedEntries;
    m_own.folder = m_config.GetCatalogUserDirectory() + u"\\Private"_s;
    // Once links are followed, both folders can be the same place, and private rows would land in
    // what all share. With m_isMedium off, Find does not look for the shared file and LacksEntries
    // is false, so m_entries stays without a lock.
    if (PathMap::FollowLinks(m_entries.folder) == PathMap::FollowLinks(m_own.folder)) // a stranger's medium
        m_isMedium = false;
    m_entries.wasOpen = m_own.wasOpen = true; // nothing is made in their place
}

TVakDbsDataBaseH2::Database &H2UserTables::GetShared(const QString &table) const
{
    // Once the file in the folder Entries has a lock, it goes before the catalogue's own databases
    // for every table. A Find can change that, so ask again after it instead of keeping the
    // reference.
    return m_entries.lock ? m_entries : m_config.IsUserDataTable(table) ? m_catalogue.m_local : m_catalogue.m_data;
}

bool H2UserTables::LacksEntries(const QString &table) const
{
    return m_isMedium && !m_entries.lock && !GetShared(table).readOnly && // nothing is taken out of what is linked
           LieIn(m_config.GetMainConfigFile(), {GetFile(m_catalogue.m_data), GetFile(m_catalogue.m_local)});
}

const EnteredItems *H2UserTables::FindItems(const QString &table) const
{
    const auto items =
        std::ranges::find_if(m_items, [&](const EnteredItems &one) { return one.GetTables().contains(table); });
    // GetDrawer, TellDrawer, Show and IsOwn use the result without asking for null, so they may be
    // called only for tables that belong to an item.
    return items == m_items.end() ? nullptr : &*items;
}

void H2UserTables::Find(const QString &table, bool write)
{
    const Database &present = m_catalogue.DatabaseOf(table);
    // A database that is open for writing stays as it is; one that is only read is left alone
    // until 300 ms after the last look. A write to one that is open for reading goes through the
    // whole search, as its drawer may have to be made first.
    const bool staysOpen = present.session && (present.openForWrite || (!write && !m_nextLook.hasExpired()));
    if (m_isBusy || m_catalogue.m_opening || staysOpen || !FindItems(table))
        return;
    // Should the work below lead back into Find, the inner call returns at once and does not sort
    // the drawers a second time. The flag is also reset when something raises.
    const QScopedValueRollback busy(m_isBusy, true);
    m_nextLook.setRemainingTime(300);
    FindFile(m_own);
    if (m_isMedium)
        FindFile(m_entries);
    m_catalogue.LookAtRights();
    // The exchange stands last in the condition, so the one offer is not used up while the shared
    // drawer is read-only. After it, AddOthers does not run again for this object.
    if (m_isMedium && !GetShared(table).readOnly && !std::exchange(m_hasOffered, true))
        AddOthers();
    // The fill is empty here: his own drawer starts without rows, while that of a medium still
    // gets what Make takes over from the catalogue.
    if (write && (IsOwn(table) ? !m_own.lock : LacksEntries(table)))
        Make(IsOwn(table) ? m_own : m_entries, [](Database *) {});
    m_shown.clear();
    for (const EnteredItems &items : m_items) {
        // This is decided once for each item, by its main table, so that new parts are not sent to
        // his own drawer while the item goes to that of all.
        const bool isOwn = m_own.lock && IsOwn(items.GetName());
        // Parts of two baskets would have the same numbers. A customer of all can have addresses that only he sees.
        const auto hasOwn = [&](const QString &name) { return HasOwn(name, {}, {}); };
        // Both drawers are shown for an item with a key when his own takes the new rows, or still
        // has a row in one of the tables. If he entered three quotations while the catalogue was
        // read-only and may write it now, isOwn is false, but hasOwn finds them and they stay
        // visible beside those of all.
        const bool showsBoth =
            !items.GetKey(items.GetName()).isEmpty() && (isOwn || std::ranges::any_of(items.GetTables(), hasOwn));
        for (const QString &name : items.GetTables()) {
            m_catalogue.m_databaseOf[name] = isOwn ? &m_own : &GetShared(name);
            if (showsBoth)
                m_shown << name;
        }
    }
    if (write && !IsOwn(table) && ShowsBoth(table)) // he can have been the first to quote
        Adapt(GetShared(table));
    // Different addresses mean that the table now lies in another drawer, whose columns can have
    // other lengths than those remembered.
    if (&present != &m_catalogue.DatabaseOf(table))
        m_catalogue.ForgetFieldInfos();
}

bool H2UserTables::HasRows(Database &database, const QString &table, const QString &where,
                           const QStringList &values) const
{
    SqlSession &session = m_catalogue.Open(database, false);
    // The condition follows the table name directly, so it has to begin with a space; an empty one
    // asks for any row at all. A table that the file does not have counts as one without rows.
    return HasTable(session, table) &&
           !SelectValue(session, u"select 1 from "_s + table + where + u" fetch first row only"_s, values).isEmpty();
}

TVakDbsDataBaseH2::Database *H2UserTables::GetDrawer(const QString &table, const TVakRecord &row)
{
    const EnteredItems &items = *FindItems(table);
    const QString key = items.GetKey(items.GetName());
    // His own drawer is searched for the item to which the new row refers. A position of quotation
    // 17 goes there when quotation 17 lies there, even if new quotations now go to all. In other
    // cases, and for the main table itself, the choice of Find applies.
    const bool belongsToOwn =
        table != items.GetName() && !key.isEmpty() &&
        HasOwn(items.GetName(), " where %1 = ?"_L1.arg(key), {row.ValueOrEmpty(items.GetKey(table))});
    return belongsToOwn ? &m_own : &m_catalogue.DatabaseOf(table);
}

void H2UserTables::TellDrawer(const QString &table)
{
    const bool isPrivate = GetShared(table).readOnly;
    // The setting holds the path of the catalogue for which he was told. At the first private
    // entry isPrivate is true and the comparison false, so the path is stored; at the second both
    // are true and nothing happens. Once the catalogue can be written, the path is cleared, and a
    // later write protection is told again. A path of another catalogue stays, as false then
    // equals false.
    if (FindItems(table)->IsOfOneUser() || isPrivate == (m_config.Read(privateCopy) == GetPath()))
        return;
    m_config.Write(privateCopy, isPrivate ? GetPath() : QString());
    if (isPrivate && !(m_isMedium && !m_entries.lock && IsOnDisc(m_catalogue.m_data.folder)))
        m_news = TranslateWideText(u"!!Dieser Katalog ist schreibgeschützt. Was Sie eintragen, bleibt in Ihrem eigenen "
                                   "Ordner: Nur Sie sehen es."_s);
}

void H2UserTables::TellNews()
{
    if (m_news.isEmpty() || m_catalogue.GetLevel() > 0)
        return;
    CloseAll(); // nobody waits for the answer
    // The exchange empties m_news before the dialog opens, so a call that comes while it is shown
    // does not show the text twice.
    MessageDialog(std::exchange(m_news, {}), mtInformation, {mbOK});
}

void H2UserTables::Show(SqlSession &sheet, const QString &table)
{
    const EnteredItems &items = *FindItems(table);
    if (HasTable(sheet, items.GetName()))
        return;
    // With one drawer the links carry the plain table names. With two, the prefixes keep tables of
    // the same name apart until items.Show brings them together.
    if (!ShowsBoth(table))
        return Link(sheet, {}, items, m_own, true);
    Link(sheet, u"MINE_"_s, items, m_own, true);
    Link(sheet, u"THEIR_"_s, items, GetShared(items.GetName()), true);
    items.Show(sheet);
}

void H2UserTables::Link(SqlSession &session, const QString &prefix, const EnteredItems &items, const Database &other,
                        bool inMemory) const
{
    // The caller must have opened the other database, since its session is asked for its tables. A
    // table that it lacks gets no link, so whoever reads the links has to expect gaps.
    for (const QString &table : items.GetTables()) {
        if (HasTable(*other.session, table))
            LinkTable(session, prefix + table, table, m_catalogue.GetLinkUrl(other), m_catalogue.GetPassword(other),
                      inMemory);
    }
}

QStringList H2UserTables::FindEntries(const QString &folder)
{
    const QDir place(PathMap::ToNative(folder));
    const QString own = GetNameOfFolder(folder, {}) + u".mv.db"_s;
    const bool isJoined = QFileInfo(place.path()).isWritable(); // else the one that was copied last is the newest
    // Thirteen digits are required, so TSLocalNew, which Make is still filling, is not found. As
    // all these names have the same length, sorting by name puts the lowest number first, while
    // QDir::Time puts the latest change first.
    QStringList files = place.entryList({u"TSLocal"_s + u"[0-9]"_s.repeated(13) + u".mv.db"_s},
                                        QDir::Files | QDir::NoSymLinks, isJoined ? QDir::Name : QDir::Time);
    if (files.removeOne(own))
        files.prepend(own);
    // Files whose rights do not fit the folder go to the end, and both groups keep their order. So
    // even the file that belongs there loses its first place when its rights differ. The first
    // name is the database in use, and AddOthers takes the rest as copies.
    std::ranges::stable_partition(files, [&](const QString &name) { return HasRightsOfFolder(place.filePath(name)); });
    return files.replaceInStrings(u".mv.db"_s, QString());
}

QString H2UserTables::GetNameOfFolder(const QString &folder, const QString &otherwise)
{
    const QDateTime made = QFileInfo(PathMap::ToNative(folder)).birthTime(); // not every file system knows it
    // The milliseconds are padded to 13 digits, so 999999999999 gives TSLocal0999999999999, which
    // fits the pattern of FindEntries and sorts by time. Callers choose the substitute to suit
    // them: an empty one matches no file in FindEntries, and the present name makes AddOthers see
    // no difference.
    return made.isValid() ? u"TSLocal%1"_s.arg(made.toMSecsSinceEpoch(), 13, 10, QChar(u'0')) : otherwise;
}

bool H2UserTables::FollowEntries(bool write)
{
    // Once, as some shares tell another time after each change. A working copy keeps its name.
    if (write && !m_entries.wasWritten && m_entries.lock->GetActiveDir() == m_entries.folder) {
        // This is set before the attempt, so the renaming is not tried again, even when a file of
        // that name was there already.
        m_entries.wasWritten = true;
        const QString own = GetFile({GetNameOfFolder(m_entries.folder, m_entries.name), m_entries.folder});
        if (!PathExists(own))
            RenameDatabase(GetFile(m_entries), own);
    }
    // The name is looked up afresh under the lock, since this program or another one can have
    // renamed the file after it was found.
    const QString former = std::exchange(m_entries.name, FindEntries(m_entries.folder).value(0));
    if (m_entries.name.isEmpty() || m_entries.name == former)
        return false;
    m_catalogue.Prepare(m_entries);
    return true;
}

void H2UserTables::FindFile(Database &database)
{
    if (&database == &m_entries && !database.lock)
        database.name = FindEntries(database.folder).value(0);
    // Brings the lock object into line with the disk: a file without a lock is prepared and
    // opened, a lock without a file is dropped. A file known as unreadable counts as absent. The
    // recursion ends because each round changes something: the lock goes, or the file is renamed
    // or noted in m_unreadable.
    const bool isThere = IsExistingFile(GetFile(database)) && !m_unreadable.contains(GetFile(database));
    if (isThere == (database.lock != nullptr))
        return;
    m_catalogue.Close(database);
    database.lock.reset();
    if (!isThere)
        return FindFile(database); // it can have been added to another one
    m_catalogue.Prepare(database);
    try {
        m_catalogue.Open(database, false);
    } catch (const std::exception &e) {
        if (!m_unreadable.contains(GetFile(database)))
            OfferNewFile(database, e);
        return FindFile(database);
    }
    if (!database.readOnly)
        Adapt(database);
}

// Until the user wants one, the catalogue shows what it brings. Whoever wants no older state of it wants no empty one.
void H2UserTables::OfferNewFile(Database &database, const std::exception &reason)
{
    const QString text = TranslateWideText(u"!!Notizen, Warenkorb und Bestellungen lassen sich nicht speichern. Der "
                                           "Katalog zeigt nur, was er mitbringt."_s) +
                         u"\r\n\r\n"_s + GetExceptionTextW(reason);
    const QString freeName = GetFreeName(database.folder, database.name);
    const QString question = TranslateWideText(u"!!Soll eine neue Datei begonnen werden? Die jetzige bleibt erhalten "
                                               "als %1."_s)
                                 .arg(PathMap::ToNative(freeName));
    // Nothing new is offered for an older state, or while another program holds the database.
    // After consent the file only changes its name and is not noted as unreadable, so that a new
    // one can take its place. Otherwise its path is remembered, which keeps the question from
    // coming back at every look.
    if (dynamic_cast<const EOlderState *>(&reason) || !database.lock->TryLockForWrite())
        MessageDialog(text, mtWarning, {mbOK});
    else if (ConfirmLoss(text + u"\r\n\r\n"_s + question))
        return RenameDatabase(TVakDbsDataBaseH2::GetFile(database), freeName);
    m_unreadable.insert(GetFile(database));
}

void H2UserTables::Make(Database &database, const std::function<void(Database *made)> &fill)
{
    CloseAll();
    UniForceDirectories(database.folder);
    if (&database == &m_own) // homes can be open to others
        QFile::setPermissions(PathMap::ToNative(m_own.folder), QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
    // The lock is held until the new file has its name. When two programs find no file, the second
    // gets past this point after the first is done, and then takes the branch for an existing
    // file.
    TH2LockObject lock(database.folder, m_catalogue.localName, false, true);
    lock.LockForWrite();
    if (&database == &m_entries && (database.name = FindEntries(database.folder).value(0)).isEmpty())
        database.name = m_catalogue.localName + QString::number(QDateTime::currentMSecsSinceEpoch());
    m_unreadable.remove(GetFile(database));
    if (IsExistingFile(GetFile(database))) { // somebody else was quicker, or it could not be read
        // Prepare and Open work with the lock of the database itself, so this one is released
        // before.
        lock.Release();
        m_catalogue.Prepare(database);
        m_catalogue.Open(database, true);
        Adapt(database);
        return fill(&database);
    }
    // It gets its name when it is complete.
    Database made{u"TSLocalNew"_s, database.folder};
    // Removes what a broken run has left, and serves the guard below when something raises. After
    // the renaming at the end the guard finds nothing of this name. The guard closes first, so
    // that the files are no longer in use when they are deleted.
    const auto deleteRest = [&] { DeleteFilesInDirectory(made.folder, u'*' + made.name + u'*', false, false); };
    deleteRest();
    const auto finish = qScopeGuard([&] {
        m_catalogue.Close(made);
        deleteRest();
    });
    m_catalogue.Prepare(made);
    m_catalogue.Open(made, true);
    Adapt(made);
    fill(&made);
    QStringList present;
    for (const EnteredItems &items : m_items) {
        // m_entries has no lock yet, so GetShared still answers with the catalogue's own
        // databases. What fill has brought is already in the new file at this point.
        if (&database == &m_entries && !items.IsOfOneUser()) // what the medium brings
            TakeOver(items, made, GetShared(items.GetName()), &present);
    }
    // The file is closed before it gets its final name, so others do not find a half-written one.
    // Prepare then gives the drawer its lock, and GetShared starts to answer with it if it is that
    // of a medium.
    m_catalogue.Close(made);
    RenameDatabase(GetFile(made), GetFile(database));
    m_catalogue.Prepare(database);
}

// Fields that another edition has in addition stay, and nothing is cut.
void H2UserTables::Adapt(Database &database)
{
    const auto description = m_config.GetDataBaseDescription();
    // In the catalogue's two databases only the tables that GetShared assigns to them are looked
    // at; the other drawers get the tables of all items.
    const bool isShared = &database == &m_catalogue.m_local || &database == &m_catalogue.m_data;
    for (const QString &name : TablesOfUsers) {
        if (!FindItems(name) || (isShared && &GetShared(name) != &database))
            continue;
        const TVakDataBaseTable &table = *description->FindTable(name);
        if (!HasTable(m_catalogue.Open(database, false), name)) {
            for (const QString &sql : m_catalogue.GetCreateTableSql(table, nullptr))
                m_catalogue.Open(database, true).Execute(sql);
            continue;
        }
        const ResultSet::Columns columns = GetColumns(m_catalogue.Open(database, false), name);
        for (const TVakDataBaseField &field : table.fields) {
            const qsizetype column = columns.names.indexOf(field.GetName());
            // A text column of length 40 is altered when the description says 60, but one of 80
            // stays. The database is opened for writing only when a difference is found, so one
            // that fits already keeps nobody waiting.
            if (column < 0 ||
                (field.GetFieldType() == dtString && columns.infos[size_t(column)].length < field.GetSize()))
                m_catalogue.Open(database, true)
                    .Execute(u"alter table %1 %2 column %3 %4"_s.arg(
                        name, column < 0 ? u"add"_s : u"alter"_s,
                        m_catalogue.GetDbFieldName(CheckedName(field.GetName())),
                        m_catalogue.GetColumnType(table, field)));
        }
    }
}

bool H2UserTables::TakeOver(const EnteredItems &items, Database &database, Database &other, QStringList *different)
{
    // Neither database may give way before the rows are copied; IsJoining passes this on.
    const QScopedValueRollback joining(m_isJoining, true);
    m_catalogue.Open(other, false);
    m_catalogue.Open(database, true);
    const auto session = m_catalogue.OpenSession(database, true);
    Link(*session, u"FROM_"_s, items, other);
    for (const QString &table : items.GetTables()) { // nothing is cut
        // Widens the target before anything is copied. If NAME has 40 characters here and 60 in
        // the linked table, the query yields NAME with the data type varchar(60), which completes
        // the statement below. Without a linked table the join finds nothing, and nothing is
        // altered.
        const QString longer =
            u"select quote_ident(t.COLUMN_NAME) || ' set data type varchar(' || f.CHARACTER_MAXIMUM_LENGTH "
            "|| ')' from INFORMATION_SCHEMA.COLUMNS t join INFORMATION_SCHEMA.COLUMNS f on f.COLUMN_NAME "
            "= t.COLUMN_NAME and f.DATA_TYPE = t.DATA_TYPE and f.CHARACTER_MAXIMUM_LENGTH > "
            "t.CHARACTER_MAXIMUM_LENGTH where t.TABLE_NAME = '%1' and f.TABLE_NAME = 'FROM_%1'"_s;
        for (const QString &column : SelectColumn(*session, longer.arg(table)))
            session->Execute(u"alter table %1 alter column "_s.arg(table) + column);
    }
    return items.TakeOver(*session, different);
}

void H2UserTables::AddOthers()
try {
    // That gives it the name that belongs there. Or a copy in which people only look would replace, when it comes back,
    // what was entered meanwhile.
    if (m_entries.lock && m_entries.name != GetNameOfFolder(m_entries.folder, m_entries.name))
        m_catalogue.Open(m_entries, true);
    for (const QString &name : FindEntries(m_entries.folder).mid(1)) {
        Database copy{name, m_entries.folder};
        if (!m_entries.lock || !QFileInfo(PathMap::ToNative(GetFile(copy))).isReadable())
            continue; // whoever can read it adds it
        m_catalogue.Prepare(copy);
        // A copy without a session could not be opened. It is renamed under the lock of a writer,
        // so later searches pass it over. One that was opened but failed while joining keeps its
        // name and can be tried again.
        const auto tellOnce = qScopeGuard([&] { // that it cannot be read
            if (!copy.session && copy.lock->TryLockForWrite())
                UniRenameFile(GetFile(copy), GetFreeName(copy.folder, copy.name));
        });
        for (const EnteredItems &items : m_items)
            TakeOver(items, m_entries, copy, nullptr);
        if (!copy.lock->MustRelease()) // else somebody goes on in it
            RenameDatabase(GetFile(copy), GetFreeName(copy.folder, copy.name));
        m_catalogue.GiveWay(false); // to whoever wants to save
    }
    // For D:\Kat\2\K.ini the folder is D:\Kat and projectName is \K.ini, so editions are sought in
    // the neighbouring folders, by a project file of the same name.
    const QString project = m_config.GetMainConfigFile(), folder = UniExtractFileDir(UniExtractFileDir(project)),
                  beside = folder + u'\\', projectName = u'\\' + UniExtractFileName(project);
    if (!FindEntries(m_entries.folder).isEmpty() || !LacksEntries(m_items.back().GetName()) || HasMounts(folder))
        return;
    // By how new their content is, then by when somebody last entered something.
    std::map<std::pair<QString, qint64>, QString, std::greater<>> editions;
    for (const QString &name : FindFoldersByMode(beside, RelativeTopOnly)) {
        const QString there = beside + name + UserFolder::sharedEntries;
        const FileStamp entries = FileStamp::Of(GetFile({FindEntries(there).value(0), there}));
        TVakConfigExe other;
        if (entries.Exists() && ReadEdition(other, beside + name + projectName))
            editions.emplace(std::pair(other.Read(Settings::mediumDataTime), entries.modified), name);
    }
    if (editions.empty())
        return;
    // The map sorts downwards, so the edition with the newest data comes first and is preselected.
    // Of two with the same data time and the same change time only the first found is listed.
    const QStringList names(std::views::values(editions).begin(), std::views::values(editions).end());
    CloseAll(); // nobody waits for the answer
    const int chosen = UserInteraction::Current().ChooseFromList(
        TranslateWideText(u"!!Einträge einer anderen Ausgabe"_s),
        TranslateWideText(u"!!Hier hat noch niemand etwas eingetragen. Aus welcher Ausgabe sollen Notizen, Kunden und "
                          "Bestellungen übernommen werden? Später geht das im Menü Datei."_s),
        names, names.constFirst());
    if (chosen >= 0)
        AddEntries(beside + names[chosen] + projectName, nullptr);
} catch (const std::exception &e) {
    CloseAll(); // nobody waits for the answer
    MessageDialog(TranslateWideText(u"!!Die Einträge ließen sich nicht übernehmen:"_s) + u"\r\n\r\n"_s +
                      GetExceptionTextW(e),
                  mtWarning, {mbOK});
}

bool H2UserTables::ReadEdition(TVakConfig &other, const QString &projectFile) const
{
    try { // it can be damaged, or just being copied
        // On success the caller goes on using the configuration that is loaded here. The same name
        // of the user's folder marks it as an edition of this catalogue.
        other.SetMainConfigFile(projectFile, true);
        return UserFolder::GetName(other) == UserFolder::GetName(m_config);
    } catch (const std::exception &e) {
        qWarning("The other edition cannot be read: %s", qUtf8Printable(GetExceptionTextW(e)));
        return false;
    }
}

bool H2UserTables::AddEntries(const QString &projectFile, QStringList *different)
{
    const QString folder = UniExtractFileDir(projectFile) + UserFolder::sharedEntries;
    const QStringList files = FindEntries(folder);
    // The file names are those of this catalogue; ReadFolders adds the folders of the other
    // edition.
    Database local{m_catalogue.m_local.name}, data{m_catalogue.m_data.name};
    TVakConfigExe config;
    const bool isEdition = ReadEdition(config, projectFile);
    m_catalogue.ReadFolders(config, data, local);
    if (!isEdition || (m_isMedium && files.isEmpty() && !LieIn(projectFile, {GetFile(data), GetFile(local)})))
        throw CVException(TranslateWideText(u"!!Das ist keine Ausgabe dieses Katalogs:"_s) + u' ' +
                          PathMap::ToNative(projectFile));
    if (files.isEmpty() && !IsExistingFile(GetFile(data))) // it lies on a server
        throw EFOpenError(GetFile(data), ENOENT);
    const auto close = qScopeGuard([&] { CloseAll(); }); // after a full disk nothing can be read otherwise
    bool hasChanged = false;
    std::exception_ptr failure;
    const auto takeOver = [&](Database &entries, Database *made) {
        bool hasTaken = false;
        for (const EnteredItems &items : m_items) {
            const QString &name = items.GetName();
            // With files in Entries everything comes from these, otherwise each item from the
            // database in which the other edition keeps its main table.
            Database &other = !files.isEmpty() ? entries : config.IsUserDataTable(name) ? local : data;
            if (items.IsOfOneUser() || !IsExistingFile(GetFile(other)) ||
                FileStamp::Of(GetFile(other)) == FileStamp::Of(GetFile(GetShared(name)))) // which is this edition
                continue;
            if (!other.lock)
                m_catalogue.Prepare(other);
            if (!made)
                Adapt(GetShared(name));
            // TakeOver stands before the "or"; behind it, the first success would skip all further
            // items.
            hasTaken = TakeOver(items, made ? *made : GetShared(name), other, different) || hasTaken;
        }
        return hasTaken;
    };
    const auto takeAll = [&](Database *made) {
        // Runs once even without files, as the catalogue's own databases are then the source and
        // entries stays unused. Three files give three rounds.
        for (qsizetype i = 0; i == 0 || i < files.size(); ++i) {
            Database entries{files.value(i), folder};
            try {
                hasChanged = takeOver(entries, made) || hasChanged;
            } catch (const std::exception &) { // the others can be read
                failure = std::current_exception();
            }
        }
        // Raised inside Make, this lets its guard delete the unfinished file. If something could
        // be taken over, the new file is completed first, and the failure is raised at the end all
        // the same.
        if (failure && !hasChanged) // nothing is made for a part, and all is offered again
            std::rethrow_exception(failure);
    };
    if (LacksEntries(m_items.back().GetName()))
        Make(m_entries, takeAll);
    else
        takeAll(nullptr);
    if (failure)
        std::rethrow_exception(failure);
    return hasChanged;
}

// Before a wait for another program, which may need what is open here. All are opened again when they are asked.
void H2UserTables::CloseAll()
{
    for (Database *database : m_catalogue.m_databases) {
        // A session inside a transaction stays open, since closing it would break the transaction
        // off.
        if (!database->session || database->session->GetLevel() == 0)
            m_catalogue.Close(*database);
    }
}
