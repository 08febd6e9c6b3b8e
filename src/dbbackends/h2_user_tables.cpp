#include "dbbackends/h2_user_tables.h"

#include "base/file_system.h"
#include "base/ini_files.h"
#include "base/path_map.h"
#include "base/shared_file.h"
#include "base/system_environment.h"
#include "base/translation.h"
#include "base/user_interaction.h"
#include "base/wide_text.h"
#include "config/config_facade.h"
#include "config/user_folder.h"
#include "db/model/table_names.h"
#include "dbbackends/h2_files.h"

#include <QStorageInfo>

namespace
{
// Those for an intranet show the catalogue of their author, and are used like that.
bool HasOwnData(TVakConfig &medium, const QString &dataFolder)
{
    return PathMap::IsInside(UniExtractFileDir(medium.GetMainConfigFile()), dataFolder);
}

// A disc or a locked stick: nobody can enter anything there, as long as it is that. On a share others may.
bool IsOnDisc(const QString &folder)
{
    const QStorageInfo disk(PathMap::ToNative(folder));
    return disk.isReadOnly() && !disk.device().contains(':') && !disk.device().startsWith("//");
}

// Of a state of a database, whoever has written it.
QString GetStamp(const QString &file)
{
    return QString::number(FileStamp::Of(file).modified);
}

std::vector<QStringList> SelectAll(SqlSession &session, const QString &sql)
{
    std::vector<QStringList> all;
    for (const auto rows = session.Select(sql); !rows->IsEof(); rows->Next())
        all.push_back(rows->Row());
    return all;
}

// In the user's own folder, for the copy with these data. When their folder was made stays when it gets another name.
QString FindPlace(TVakConfig &config, const QString &data)
{
    const qint64 made = QFileInfo(PathMap::ToNative(data)).birthTime().toMSecsSinceEpoch();
    return config.GetCatalogUserDirectory() + u"\\Waiting\\"_s +
           (made > 0 ? QString::number(made) : QString::number(TextChecksum(UpperCaseText(data)), 16));
}

const QString discs = u"Discs"_s; // the place that all of them have in common

// Of a place: the path of its copy, and others by their names: whether what he has entered there shall appear here, and
// in which state it came.
const QString notesFile = u"\\Copy.ini"_s;
const QString copySection = u"Copy"_s, pathKey = u"Path"_s, answers = u"Appears"_s, received = u"Received"_s,
              returned = u"Returned"_s; // the state that a later copy at this path has taken into the catalogue
TMsgDlgBtn AskWhetherToShow(QStringList paths, const QString &present, bool isPrivate)
{
    for (QString &path : paths) {
        if (path == present)
            path = TranslateWideText(u"!!der früheren Kopie an dieser Stelle"_s);
    }
    paths.removeDuplicates(); // of editions that followed each other there
    const QString question =
        TranslateWideText(u"!!Sie haben in einer anderen Kopie dieses Katalogs etwas eingetragen, "
                          "zum Beispiel Notizen oder Bestellungen. Soll es auch hier erscheinen?"_s);
    const QString effect = TranslateWideText(isPrivate ? u"!!Andere sehen es erst, wenn Sie hier schreiben dürfen."_s
                                                       : u"!!Dann können es alle sehen, die diese Kopie benutzen."_s);
    return MessageDialogOwned(question + u' ' + effect + u"\r\n\r\n"_s +
                                  TranslateWideText(u"!!Eingetragen haben Sie es in:"_s) + u"\r\n"_s +
                                  paths.join(u"\r\n"_s),
                              mtConfirmation, {mbYes, mbNo, mbCancel}, mbCancel);
}
} // namespace

H2UserTables::H2UserTables(TVakDbsDataBaseH2 &catalogue)
    : m_catalogue(catalogue), m_config(catalogue.GetConfig()), m_place(catalogue.m_place),
      m_entries(catalogue.m_entries),
      m_isMedium(UserFolder::IsMedium(m_config) && HasOwnData(m_config, catalogue.m_data.folder))
{
    const auto description = m_config.GetDataBaseDescription();
    m_tables = TablesOfUsers;
    m_tables.removeIf([&](const QString &table) { return !description->HasTable(table); });
    m_entries.folder = UniExtractFileDir(m_config.GetMainConfigFile()) + UserFolder::sharedEntries;
}

bool H2UserTables::IsViewer(TVakConfig &config)
{
    return config.GetFileNameForKey(u"USER"_s) != config.GetMainConfigFile(); // has own settings, too
}

bool H2UserTables::IsWaiting(const QString &table) const
{
    return !IsDisc() && &m_catalogue.DatabaseOf(table) == &m_place;
}

TVakDbsDataBaseH2::Database &H2UserTables::GetShared(const QString &table) const
{
    return m_entries.lock ? m_entries : m_config.IsUserDataTable(table) ? m_catalogue.m_local : m_catalogue.m_data;
}

bool H2UserTables::IsDisc() const
{
    return m_isMedium && !m_entries.lock && IsOnDisc(m_catalogue.m_data.folder);
}

bool H2UserTables::IsAllReadOnly() const
{
    return std::ranges::all_of(m_tables, [this](const QString &name) { return GetShared(name).readOnly; });
}

bool H2UserTables::LacksEntries(const QString &table) const
{
    return m_isMedium && !m_entries.lock && !GetShared(table).readOnly;
}

void H2UserTables::Find(const QString &table, bool write)
{
    const Database &present = m_catalogue.DatabaseOf(table);
    const bool isOwnFile = &present == &m_place || &present == &m_entries;
    const bool isKnown = isOwnFile || !m_nextLook.hasExpired();
    const bool staysOpen = present.session && (present.openForWrite || (!write && isKnown));
    if (m_isBusy || m_catalogue.m_opening || staysOpen || !m_tables.contains(table))
        return;
    const QScopedValueRollback busy(m_isBusy, true);
    m_nextLook.setRemainingTime(300);
    FindFiles();
    if (m_place.lock)
        m_catalogue.LookAtRights();
    const bool isReadOnly = GetShared(table).readOnly;
    const auto canReturn = [this](const QString &name) {
        return &m_catalogue.DatabaseOf(name) == &m_place && !GetShared(name).readOnly;
    };
    const bool mustExchange = !std::exchange(m_isReceived, true) || std::ranges::any_of(m_tables, canReturn);
    const auto choose = [&] {
        for (const QString &name : std::as_const(m_tables))
            m_catalogue.m_databaseOf[name] = m_place.lock && GetShared(name).readOnly ? &m_place : &GetShared(name);
    };
    choose(); // windows can show something while the user is asked
    if (const QStringList others = mustExchange ? ChooseOthers() : QStringList();
        !others.isEmpty() || (mustExchange && m_place.lock))
        Exchange(table, others);
    if (write && (isReadOnly ? !m_place.lock : LacksEntries(table))) {
        Make(isReadOnly ? m_place : m_entries);
        if (isReadOnly && !IsDisc())
            m_news = TranslateWideText(u"!!Dieser Katalog ist schreibgeschützt. Was Sie eintragen, sehen nur Sie, bis "
                                       "er sich wieder beschreiben lässt."_s);
    }
    choose();
    if (&present != &m_catalogue.DatabaseOf(table))
        m_catalogue.ForgetFieldInfos();
    Tell();
}

void H2UserTables::FindFiles()
{
    if (m_isMedium)
        FindFile(m_entries);
    const QString &data = m_catalogue.m_data.folder;
    const QString folder =
        IsDisc() ? m_config.GetCatalogUserDirectory() + u"\\Waiting\\"_s + discs : FindPlace(m_config, data);
    if (folder != m_place.folder && UniDirectoryExists(data)) { // another copy can come in its place meanwhile
        m_catalogue.Close(m_place);
        m_place.lock.reset();
        m_place.folder = folder;
        m_isReceived = false;
    }
    FindFile(m_place);
}

void H2UserTables::FindFile(Database &database)
{
    const bool isThere = IsExistingFile(GetFile(database)) && !m_unreadable.contains(GetFile(database));
    if (isThere == (database.lock != nullptr))
        return;
    m_catalogue.Close(database);
    database.lock.reset();
    if (!isThere)
        return;
    m_catalogue.Prepare(database);
    database.wasOpen = true; // nothing is made in its place
    try {
        m_catalogue.Open(database, false);
    } catch (const std::exception &e) {
        OfferNewFile(database, e);
        return FindFile(database);
    }
    if (&database == &m_entries && !database.readOnly)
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
    if (dynamic_cast<const EOlderState *>(&reason) || !database.lock->TryLockForWrite())
        MessageDialog(text, mtWarning, {mbOK});
    else if (ConfirmLoss(text + u"\r\n\r\n"_s + question))
        return RenameDatabase(TVakDbsDataBaseH2::GetFile(database), freeName);
    m_unreadable.insert(GetFile(database));
}

void H2UserTables::Make(Database &database)
{
    CloseAll();
    UniForceDirectories(database.folder);
    TH2LockObject lock(database.folder, database.name, false, true);
    lock.LockForWrite();
    if (IsExistingFile(GetFile(database))) { // somebody else was quicker, or it cannot be read
        lock.Release();
        m_catalogue.Prepare(database);
        m_catalogue.Open(database, true);
        Adapt(database);
        m_unreadable.remove(GetFile(database));
        return;
    }
    const auto held = Hold();
    // It gets its name when it is complete.
    Database made{u"TSLocalNew"_s};
    made.folder = database.folder;
    const auto deleteRest = [&] { DeleteFilesInDirectory(made.folder, u'*' + made.name + u'*', false, false); };
    deleteRest();
    const auto finish = qScopeGuard([&] {
        m_catalogue.Close(made);
        deleteRest();
    });
    m_catalogue.Prepare(made);
    m_catalogue.Open(made, true);
    Adapt(made);
    Receive(made);
    m_catalogue.Close(made);
    if (&database == &m_place)
        NotePath();
    RenameDatabase(GetFile(made), GetFile(database));
    m_catalogue.Prepare(database);
}

void H2UserTables::NotePath() const
{
    TBigIniFile notes(m_place.folder + notesFile, true);
    if (notes.ReadString(copySection, pathKey) != GetPath())
        notes.WriteString(copySection, pathKey, GetPath());
    notes.Finish();
}

// Those with something new for this copy. Asks until he says Yes or No.
QStringList H2UserTables::ChooseOthers()
{
    const QString places = UniExtractFileDir(m_place.folder) + u'\\', own = UniExtractFileName(m_place.folder);
    const auto readNotes = [&](const QString &name) {
        return std::make_unique<const TBigIniFile>(places + name + notesFile);
    };
    const auto getFile = [&](const QString &name) { return places + name + u'\\' + m_place.name + u".mv.db"_s; };
    const bool isPrivate = IsAllReadOnly();
    if (m_place.lock)
        NotePath(); // it may have got another name
    TBigIniFile notes(m_place.folder + notesFile, true);
    QStringList names = FindFoldersByMode(places, RelativeTopOnly);
    names.removeIf([&](const QString &name) {
        return name == own || !IsExistingFile(getFile(name)) ||
               readNotes(name)->ReadString(copySection, returned) == GetStamp(getFile(name));
    });
    std::ranges::sort(names, std::greater()); // later editions have got what is in the earlier ones
    for (const QString &name : std::as_const(names)) {
        const auto other = readNotes(name);
        // The next edition in the place of the former, or a backup, has been made since he used that.
        const bool isNext =
            isPrivate && other->ReadString(copySection, pathKey) == GetPath() &&
            own.toLongLong() > QFileInfo(PathMap::ToNative(getFile(name))).lastModified().toMSecsSinceEpoch();
        const bool isShared = IsDisc() && other->ReadBool(answers, own, false); // he has said so there
        if (notes.ValueExists(answers, name) || !(isNext || isShared))
            continue;
        notes.WriteBool(answers, name, true);
        for (const QString &one : isNext ? other->ReadSection(answers) : QStringList()) {
            if (!notes.ValueExists(answers, one))
                notes.WriteBool(answers, one, other->ReadBool(answers, one, false));
        }
    }
    TMsgDlgBtn answer = mbYes;
    for (const QString &name : std::as_const(names)) {
        if (notes.ValueExists(answers, name) || answer != mbYes ||
            notes.ReadString(received, name) == GetStamp(getFile(name)))
            continue;
        if (!HasNews(places + name)) {
            notes.WriteString(received, name, GetStamp(getFile(name)));
            continue;
        }
        QStringList group = names, paths; // those that go with it
        group.removeIf([&](const QString &one) {
            return notes.ValueExists(answers, one) || !(one == name || readNotes(name)->ValueExists(received, one) ||
                                                        readNotes(one)->ValueExists(received, name));
        });
        for (const QString &one : std::as_const(group))
            paths << readNotes(one)->ReadString(copySection, pathKey);
        CloseAll(); // nobody waits for the answer
        answer = AskWhetherToShow(paths, GetPath(), isPrivate);
        for (const QString &one : answer == mbCancel ? QStringList() : group)
            notes.WriteBool(answers, one, answer == mbYes);
    }
    if (notes.Changed())
        UniForceDirectories(m_place.folder);
    notes.Finish();
    names.removeIf([&](const QString &name) {
        return !notes.ReadBool(answers, name, false) ||
               (isPrivate && notes.ReadString(received, name) == GetStamp(getFile(name)));
    });
    return names;
}

// Whether a place of another copy holds something that has never been in this one. So nobody is asked in vain.
bool H2UserTables::HasNews(const QString &folder)
{
    Database place{m_place.name};
    place.folder = folder;
    const auto close = qScopeGuard([&] { m_catalogue.Close(place); });
    const auto isNew = [&](EnteredItems &items) {
        Database &own = m_place.lock ? m_place : GetShared(items.GetName());
        SqlSession &present = m_catalogue.Open(own, false);
        if (!HasTable(*place.session, items.GetName()))
            return false;
        if (!Link(*place.session, items, own, false))
            return !place.session->Select(items.SelectOwn())->IsEof();
        const QString had = items.SelectStates() + (items.HasSeen(present) ? u" union "_s + items.SelectSeen() : u""_s);
        const QString known = LinkSelect(*place.session, own, had);
        return !place.session->Select(items.SelectOwn() + u" except "_s + known)->IsEof();
    };
    const auto held = Hold();
    try {
        if (m_place.lock && m_place.folder < folder) // the order in which Exchange takes them
            m_catalogue.Open(m_place, false);
        m_catalogue.Prepare(place);
        m_catalogue.Open(place, false);
        auto kinds = EnteredItems::Describe(*m_config.GetDataBaseDescription());
        return std::ranges::any_of(kinds, isNew);
    } catch (const std::exception &) { // told once it is needed
        return true;
    }
}

void H2UserTables::Exchange(const QString &table, const QStringList &others)
{
    CloseAll();
    const auto held = Hold();
    std::list<Database> places; // of the others
    const auto finish = qScopeGuard([&] {
        for (Database &place : places)
            m_catalogue.Close(place);
    });
    const auto tellFailure = [&](const Database &place, const std::exception &e) {
        m_news = TranslateWideText(u"!!Was Sie selbst eingetragen haben und was im Katalog dazugekommen ist, ließ "
                                   "sich nicht verbinden. Nichts ist verloren, und beim nächsten Öffnen wird es "
                                   "wieder versucht:"_s) +
                 u"\r\n\r\n"_s + PathMap::ToNative(place.folder) + u"\r\n"_s + GetExceptionTextW(e);
    };
    try {
        if (!m_place.lock)
            Make(m_place);
        if (LacksEntries(table))
            Make(m_entries);
        // A window with one of the others may want this one, so all take them in one order, and begin with none.
        CloseAll();
        const QString own = UniExtractFileName(m_place.folder);
        QStringList names = others + QStringList(own);
        names.sort();
        for (const QString &name : std::as_const(names)) {
            if (name == own) {
                m_catalogue.Open(m_place, true);
                continue;
            }
            Database &place = places.emplace_back(m_place.name);
            place.folder = UniExtractFileDir(m_place.folder) + u'\\' + name;
            m_catalogue.Prepare(place);
            try {
                m_catalogue.Open(place, true);
            } catch (const std::exception &e) { // the one of this copy works without it
                tellFailure(place, e);
                places.pop_back();
            }
        }
        Adapt(m_place);
        for (const QString &name : std::as_const(m_tables)) // from now on nobody else changes anything there
            m_catalogue.Open(GetShared(name), !GetShared(name).readOnly);
        Join(places);
        Receive(m_place);
        if (IsAllReadOnly())
            return;
        GiveBack();
        if (std::ranges::none_of(m_tables, [this](const QString &name) { return GetShared(name).readOnly; }))
            DeletePlace();
        else
            Receive(m_place); // now both have the same
    } catch (const std::exception &e) {
        CloseAll();                                                // after a full disk nothing can be read otherwise
        if (!others.isEmpty() || IsExistingFile(GetFile(m_place))) // else another window of the user was quicker
            tellFailure(m_place, e);
    }
}

// This needs no order of the places, and another time changes nothing: all learn first what he has changed or deleted
// in any of them.
void H2UserTables::Join(std::list<Database> &places)
{
    if (places.empty())
        return;
    TBigIniFile notes(m_place.folder + notesFile, true);
    for (const EnteredItems &items : EnteredItems::Describe(*m_config.GetDataBaseDescription())) {
        items.MakeKnown(*m_place.session);
        items.See(*m_place.session, items.SelectLost());
    }
    std::vector<std::pair<std::unique_ptr<TJDBCConnection>, std::vector<EnteredItems>>> links;
    for (Database &place : places) {
        auto &[session, kinds] = links.emplace_back(m_catalogue.OpenSession(m_place, true),
                                                    EnteredItems::Describe(*m_config.GetDataBaseDescription()));
        std::erase_if(kinds, [&](EnteredItems &items) {
            if (!Link(*session, items, place))
                return true;
            items.MakeKnown(*session);
            items.MakeKnown(*place.session);
            items.See(*place.session, items.SelectOwn());
            items.Keep(*session, u"OWN_"_s, LinkSelect(*session, place, items.SelectOwn()));
            items.See(*session, items.Keep(*session, u"LOST_"_s, LinkSelect(*session, place, items.SelectLost())));
            return false;
        });
    }
    auto place = places.begin();
    for (const auto &[session, kinds] : links) {
        const QString name = UniExtractFileName(place->folder);
        for (const EnteredItems &items : kinds)
            JoinItems(*session, items);
        m_catalogue.Close(*place);
        const QString state = GetStamp(GetFile(*place));
        notes.WriteString(received, name, state);
        TBigIniFile other(place->folder + notesFile, true);
        if (!IsAllReadOnly() && other.ReadString(copySection, pathKey) == GetPath())
            other.WriteString(copySection, returned, state);
        other.Finish();
        ++place;
    }
    notes.Finish();
}

void H2UserTables::JoinItems(SqlSession &session, const EnteredItems &items)
{
    const QString own = u"select * from OWN_"_s + items.GetName(), lost = u"select * from LOST_"_s + items.GetName();
    const QString here = items.Keep(session, u"HERE_"_s, items.SelectStates());
    if (!items.Choose(session, items.SelectNew(own, here)))
        return;
    items.SetStamp(session, {}); // where the catalogue has others of these, they come again beside his
    const QString changedByBoth = u"(%1) intersect (%2)"_s.arg(
        items.SelectChosen(), items.SelectKeys(u"%1 except %2 except %3"_s.arg(here, items.SelectKnown(), lost)));
    session.EnterLevel(1);
    for (const QStringList &key : SelectAll(session, changedByBoth))
        m_copies << items.Rename(session, key);
    items.Take(session);
    items.Forget(session, items.SelectChosen(), lost);
    items.See(session, own);
    m_copies << items.GiveOwnNumbers(session);
    session.LeaveLevel(1, true);
}

// Fields that another edition has in addition stay, and nothing is cut.
void H2UserTables::Adapt(Database &database)
{
    const auto description = m_config.GetDataBaseDescription();
    for (const QString &name : std::as_const(m_tables)) {
        const TVakDataBaseTable &table = *description->FindTable(name);
        if (!HasTable(m_catalogue.Open(database, false), name)) {
            for (const QString &sql : m_catalogue.GetCreateTableSql(table, nullptr))
                m_catalogue.Open(database, true).Execute(sql);
            continue;
        }
        const ResultSet::Columns columns =
            m_catalogue.Open(database, false).Select(u"select * from %1 where 1=2"_s.arg(name))->GetColumns();
        for (const TVakDataBaseField &field : table.fields) {
            const qsizetype column = columns.names.indexOf(field.GetName());
            if (column < 0 ||
                (field.GetFieldType() == dtString && columns.infos[size_t(column)].length < field.GetSize()))
                m_catalogue.Open(database, true)
                    .Execute(u"alter table %1 %2 column %3 %4"_s.arg(name, column < 0 ? u"add"_s : u"alter"_s,
                                                                     m_catalogue.GetDbFieldName(field.GetName()),
                                                                     m_catalogue.GetColumnType(table, field)));
        }
    }
}

void H2UserTables::Receive(const Database &target)
{
    const WaitCursor cursor;
    const auto session = m_catalogue.OpenSession(target, true);
    for (EnteredItems &items : EnteredItems::Describe(*m_config.GetDataBaseDescription())) {
        Database &other = GetShared(items.GetName());
        m_catalogue.Open(other, false);
        items.MakeKnown(*session);
        const QString stamp = GetStamp(TVakDbsDataBaseH2::GetFile(other));
        if (items.GetStamp(*session) == stamp || !Link(*session, items, other))
            continue;
        if (items.HasSeen(*other.session))
            items.See(*session, LinkSelect(*session, other, items.SelectSeen() + u" union "_s + items.SelectLost()));
        ReceiveItems(*session, items, LinkSelect(*session, other, items.SelectStates()));
        items.SetStamp(*session, stamp);
    }
}

void H2UserTables::ReceiveItems(SqlSession &session, const EnteredItems &items, const QString &states)
{
    const QString known = items.SelectKnown(), there = items.Keep(session, u"THERE_"_s, states);
    if (!items.Choose(session, items.SelectChanged(there, known)))
        return;
    const QString here = items.Keep(session, u"HERE_"_s, items.SelectStates());
    const QString changedByBoth = u"(%1) intersect (%2) intersect (%3)"_s.arg(
        items.SelectChosen(), items.SelectChanged(here, known), items.SelectChanged(here, there));
    session.EnterLevel(1);
    for (const QStringList &key : SelectAll(session, changedByBoth))
        m_copies << items.Rename(session, key);
    items.Take(session);
    items.Remember(session, there);
    m_copies << items.GiveOwnNumbers(session);
    session.LeaveLevel(1, true);
}

void H2UserTables::GiveBack()
{
    const auto description = m_config.GetDataBaseDescription();
    for (EnteredItems &items : EnteredItems::Describe(*description)) {
        Database &shared = GetShared(items.GetName());
        if (shared.readOnly)
            continue;
        const auto session = m_catalogue.OpenSession(shared, true);
        for (const QString &table : items.GetTables()) {
            if (HasTable(*session, table))
                continue;
            for (const QString &sql : m_catalogue.GetCreateTableSql(*description->FindTable(table), nullptr))
                session->Execute(sql);
        }
        Link(*session, items, m_place);
        items.MakeKnown(*session);
        items.See(*session, LinkSelect(*session, m_place, items.SelectOwn() + u" union "_s + items.SelectSeen()));
        const QString own = items.SelectChanged(items.SelectStates(), items.SelectKnown());
        if (!items.Choose(*session, LinkSelect(*session, m_place, own)))
            continue;
        session->EnterLevel(1);
        items.Take(*session);
        session->LeaveLevel(1, true);
    }
}

void H2UserTables::DeletePlace()
{
    m_place.session->CloseH2File();
    m_place.session.reset();
    for (const QString &folder : {m_place.folder, m_place.lock->GetActiveDir()})
        DeleteFilesInDirectory(folder, m_place.name + u".mv.db*"_s, false, false);
    m_place.lock.reset();
    // What came from others is in the catalogue now, where anybody may delete it. So it does not come again.
    TBigIniFile notes(m_place.folder + notesFile, true);
    for (const QString &name : notes.ReadSection(received)) {
        if (notes.ValueExists(answers, name))
            notes.WriteBool(answers, name, false);
    }
    notes.EraseSection(received);
    notes.Finish();
}

// False when it has no such tables.
bool H2UserTables::Link(SqlSession &session, EnteredItems &items, const Database &other, bool write) const
{
    const auto description = m_config.GetDataBaseDescription();
    for (const QString &table : items.GetTables()) {
        if (!HasTable(*other.session, table))
            return false;
        const QString link = EnteredItems::from + table;
        LinkTable(session, link, table, m_catalogue.GetUrl(other, other.openForWrite), m_catalogue.GetPassword(other));
        const auto getColumns = [&](const QString &name) {
            return session.Select(u"select * from %1 where 1=2"_s.arg(name))->GetColumns();
        };
        const ResultSet::Columns present = getColumns(table), theirs = getColumns(link);
        items.KeepFields(table, theirs.names);
        for (TVakDataBaseField field : description->FindTable(table)->fields) { // another edition can have longer ones
            const qsizetype column = present.names.indexOf(field.GetName()),
                            there = theirs.names.indexOf(field.GetName());
            if (!write || field.GetFieldType() != dtString || column < 0 || there < 0 ||
                present.infos[size_t(column)].length >= theirs.infos[size_t(there)].length)
                continue;
            field.SetSize(theirs.infos[size_t(there)].length);
            session.Execute(u"alter table %1 alter column %2 %3"_s.arg(
                table, m_catalogue.GetDbFieldName(field.GetName()),
                m_catalogue.GetColumnType(*description->FindTable(table), field)));
        }
    }
    return true;
}

// The other database works it out by itself.
QString H2UserTables::LinkSelect(SqlSession &session, const Database &other, const QString &select) const
{
    const QString link = u"FROM_SELECT"_s;
    session.Execute(u"drop table if exists "_s + link);
    LinkTable(session, link, u'(' + select + u')', m_catalogue.GetUrl(other, other.openForWrite),
              m_catalogue.GetPassword(other));
    return u"select * from "_s + link;
}

// Before a wait for another program, which may need what is open here. All are opened again when they are asked.
void H2UserTables::CloseAll()
{
    for (Database *database : m_catalogue.m_databases) {
        if (!database->session || database->session->GetLevel() == 0)
            m_catalogue.Close(*database);
    }
}

void H2UserTables::Tell()
{
    m_copies.removeAll(QString());
    if (!m_copies.isEmpty())
        m_news = TranslateWideText(u"!!Das haben inzwischen auch andere geändert, oder sie verwenden dieselbe "
                                   "Nummer. Ihre Fassung steht daneben:"_s) +
                 u"\r\n\r\n"_s + std::exchange(m_copies, {}).join(u"\r\n"_s);
    if (!m_news.isEmpty())
        MessageDialog(std::exchange(m_news, {}), mtInformation, {mbOK});
}
