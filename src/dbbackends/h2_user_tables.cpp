#include "dbbackends/h2_user_tables.h"

#include "base/file_system.h"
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

#include <QDir>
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

// Of a place: the path of its copy, none once another one lies there; then the names of the places whose entries it has
// got, or, with a minus, shall not get.
const QString notesFile = u"\\Copy.txt"_s;
const QString discs = u"Discs"_s; // the place that all of them have in common
QStringList ReadNotes(const QString &place)
{
    QByteArray text;
    ReadFileToString(place + notesFile, text);
    return QString::fromUtf8(text).split(u'\n');
}

void WriteNotes(const QString &place, const QString &path, const QStringList &others)
{
    UniForceDirectories(place);
    WriteStringToFile(place + notesFile, (QStringList(path) + others).join(u'\n').toUtf8());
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
    const bool isNew = !std::exchange(m_isReceived, true);
    const auto canReturn = [this](const QString &name) {
        return &m_catalogue.DatabaseOf(name) == &m_place && !GetShared(name).readOnly;
    };
    if (m_place.lock && (isNew || std::ranges::any_of(m_tables, canReturn)))
        Exchange(table);
    const auto choose = [&] {
        for (const QString &name : std::as_const(m_tables))
            m_catalogue.m_databaseOf[name] = m_place.lock && GetShared(name).readOnly ? &m_place : &GetShared(name);
    };
    choose(); // windows can show something while the user is asked
    if (const QStringList others = isNew ? ChooseOthers() : QStringList(); !others.isEmpty())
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
    if (&database == &m_place)
        WriteNotes(m_place.folder, GetPath(), ReadNotes(m_place.folder).mid(1));
    // It gets its name when it is complete.
    UseNewFile(database, {}, [&](Database &made) {
        Receive(made);
        m_catalogue.Close(made);
        RenameDatabase(GetFile(made), GetFile(database));
    });
    m_catalogue.Prepare(database);
}

void H2UserTables::UseNewFile(const Database &neighbour, const QString &origin,
                              const std::function<void(Database &)> &use)
{
    Database made{u"TSLocalNew"_s};
    made.folder = neighbour.folder;
    const auto deleteRest = [&] { DeleteFilesInDirectory(made.folder, u'*' + made.name + u'*', false, false); };
    deleteRest();
    const auto finish = qScopeGuard([&] {
        m_catalogue.Close(made);
        deleteRest();
    });
    if (!origin.isEmpty()) {
        TH2LockObject lock(origin, neighbour.name, false, true);
        lock.LockForRead();
        CopyDatabase(lock.GetActiveDir() + u'\\' + neighbour.name + u".mv.db"_s, GetFile(made));
    }
    m_catalogue.Prepare(made);
    m_catalogue.Open(made, true);
    Adapt(made);
    use(made);
}

QStringList H2UserTables::ChooseOthers()
{
    const QString places = UniExtractFileDir(m_place.folder) + u'\\', path = GetPath();
    const auto isInPlace = [&](const QString &name) { return ReadNotes(places + name).constFirst() == path; };
    const QStringList present = ReadNotes(m_place.folder);
    if (m_place.lock && present.constFirst() != path) // it has got another name
        WriteNotes(m_place.folder, path, present.mid(1));
    // The last one used first: it may have got the entries of others.
    QStringList names = QDir(PathMap::ToNative(places)).entryList(QDir::Dirs | QDir::NoDotAndDotDot, QDir::Time);
    names.removeOne(UniExtractFileName(m_place.folder));
    std::ranges::stable_partition(names, isInPlace);
    QStringList known = present, taken, offered, paths, refused;
    for (const QString &name : std::as_const(names)) {
        const QStringList notes = ReadNotes(places + name);
        if (notes.constFirst().isEmpty() || !IsExistingFile(places + name + u'\\' + m_place.name + u".mv.db"_s))
            continue;
        const bool isSettled = known.contains(name) || present.contains(u'-' + name);
        const bool isThere = name != discs && !isInPlace(name) && QFileInfo::exists(notes.constFirst());
        if (!isSettled && isThere && !IsAllReadOnly())
            continue; // until it has gone he finds it there
        known << notes;
        if (isSettled)
            continue;
        if (isInPlace(name) && IsAllReadOnly() && name != discs) {
            taken << name;
            continue;
        }
        offered << name;
        refused << u'-' + name;
        paths << notes.constFirst();
    }
    if (offered.isEmpty())
        return taken;
    CloseAll();
    const QString question = u"!!Sie haben in einer anderen Kopie dieses Katalogs etwas eingetragen, zum Beispiel "
                             "Notizen oder Bestellungen. Soll es auch hier erscheinen? Wenn Sie hier schreiben "
                             "dürfen, sehen es dann alle, die diese Kopie benutzen."_s;
    const TMsgDlgBtn answer = MessageDialogOwned(TranslateWideText(question) + u"\r\n\r\n"_s + paths.join(u"\r\n"_s),
                                                 mtConfirmation, {mbYes, mbNo, mbCancel}, mbCancel);
    if (answer == mbNo)
        WriteNotes(m_place.folder, path, present.mid(1) + refused);
    return answer == mbYes ? taken + offered : taken;
}

void H2UserTables::Exchange(const QString &table, const QStringList &others)
{
    CloseAll();
    const auto held = Hold();
    try {
        if (!m_place.lock)
            Make(m_place);
        if (LacksEntries(table))
            Make(m_entries);
        m_catalogue.Open(m_place, true);
        Adapt(m_place);
        for (const QString &name : std::as_const(m_tables)) // from now on nobody else changes anything there
            m_catalogue.Open(GetShared(name), !GetShared(name).readOnly);
        Receive(m_place);
        const QString places = UniExtractFileDir(m_place.folder) + u'\\';
        for (const QString &other : others) {
            UseNewFile(m_place, places + other, [this](Database &made) {
                Receive(made, &m_place);
                GiveBack(made, &m_place);
            });
            const QStringList notes = ReadNotes(places + other);
            WriteNotes(m_place.folder, GetPath(), (ReadNotes(m_place.folder).mid(1) << other) + notes.mid(1));
            if (notes.constFirst() == GetPath())
                WriteNotes(places + other, {}, notes.mid(1)); // until it comes back
        }
        if (IsAllReadOnly())
            return;
        GiveBack(m_place);
        if (std::ranges::none_of(m_tables, [this](const QString &name) { return GetShared(name).readOnly; }))
            DeletePlace();
        else
            Receive(m_place); // now both have the same
    } catch (const std::exception &e) {
        CloseAll();                                                // after a full disk nothing can be read otherwise
        if (!others.isEmpty() || IsExistingFile(GetFile(m_place))) // else another window of the user was quicker
            m_news = TranslateWideText(u"!!Was Sie selbst eingetragen haben und was im Katalog dazugekommen ist, ließ "
                                       "sich nicht verbinden. Nichts ist verloren, und beim nächsten Öffnen wird es "
                                       "wieder versucht:"_s) +
                     u"\r\n\r\n"_s + PathMap::ToNative(m_place.folder) + u"\r\n"_s + GetExceptionTextW(e);
    }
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

void H2UserTables::Receive(const Database &target, Database *source)
{
    const WaitCursor cursor;
    const auto session = m_catalogue.OpenSession(target, true);
    for (EnteredItems &items : EnteredItems::Describe(*m_config.GetDataBaseDescription())) {
        Database &other = source ? *source : GetShared(items.GetName());
        m_catalogue.Open(other, false);
        items.MakeKnown(*session);
        const QString stamp = GetStamp(TVakDbsDataBaseH2::GetFile(other));
        if (items.GetStamp(*session) == stamp || !Link(*session, items, other))
            continue;
        ReceiveItems(*session, items, LinkSelect(*session, other, items.SelectStates()));
        items.SetStamp(*session, stamp);
    }
}

void H2UserTables::ReceiveItems(SqlSession &session, const EnteredItems &items, const QString &states)
{
    const auto keep = [&](const QString &table, const QString &select) {
        session.Execute(u"create local temporary table %1 as %2"_s.arg(table + items.GetName(), select));
        return u"select * from "_s + table + items.GetName();
    };
    const QString known = items.SelectKnown(), there = keep(u"THERE_"_s, states);
    if (!items.Choose(session, items.SelectChanged(there, known)))
        return;
    const QString here = keep(u"HERE_"_s, items.SelectStates());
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

void H2UserTables::GiveBack(const Database &source, Database *target)
{
    const auto description = m_config.GetDataBaseDescription();
    for (EnteredItems &items : EnteredItems::Describe(*description)) {
        Database &shared = target ? *target : GetShared(items.GetName());
        if (shared.readOnly)
            continue;
        const auto session = m_catalogue.OpenSession(shared, true);
        for (const QString &table : items.GetTables()) {
            if (HasTable(*session, table))
                continue;
            for (const QString &sql : m_catalogue.GetCreateTableSql(*description->FindTable(table), nullptr))
                session->Execute(sql);
        }
        Link(*session, items, source);
        const QString own = items.SelectChanged(items.SelectStates(), items.SelectKnown());
        if (!items.Choose(*session, LinkSelect(*session, source, own)))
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
}

// False when it has no such tables.
bool H2UserTables::Link(SqlSession &session, EnteredItems &items, const Database &other) const
{
    for (const QString &table : items.GetTables()) {
        if (!HasTable(*other.session, table))
            return false;
        const QString link = EnteredItems::from + table;
        LinkTable(session, link, table, m_catalogue.GetUrl(other, other.openForWrite), m_catalogue.GetPassword(other));
        items.KeepFields(table, session.Select(u"select * from %1 where 1=2"_s.arg(link))->Names());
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
