#include "dbbackends/h2_user_tables.h"

#include "base/file_system.h"
#include "base/shared_file.h"
#include "base/translation.h"
#include "base/wide_text.h"
#include "config/medium_identity.h"
#include "config/user_folder.h"
#include "db/model/table_names.h"
#include "dbbackends/database_settings.h"
#include "dbbackends/h2_files.h"

#include <QStorageInfo>

namespace
{
// What he does not want in a copy: its folder, and the former edition, or the time of the last of his own entries.
const Setting<QStringList> declinedEntries{u"USER\\Entries\\Declined"_s};
// Where he was told that only he sees what he enters.
const Setting<QString> privateCopy{u"USER\\Entries\\Private"_s};

// A disc or a locked stick: nobody can enter anything there, as long as it is that. On a share others may.
bool IsOnDisc(const QString &folder)
{
    const QStorageInfo disk(PathMap::ToNative(folder));
    return disk.isReadOnly() && !disk.device().contains(':') && !disk.device().startsWith("//");
}

// In each: which state of another database is in this one.
const QString markTable = u"JOINED"_s;

QString GetMark(SqlSession &session)
{
    return HasTable(session, markTable) ? SelectValue(session, u"select STATE from "_s + markTable) : QString();
}

void SetMark(SqlSession &session, const QString &mark)
{
    session.Execute(u"drop table if exists "_s + markTable);
    session.Execute(u"create table %1 as select cast(%2 as varchar) as STATE"_s.arg(markTable, Quoted(mark)));
}
} // namespace

struct H2UserTables::Former {
    QString folder;
    QString contentTime = {};
    std::list<Database> databases = {}; // one for all tables, or two as here

    Database &GetDatabase(const Database &shared)
    {
        return shared.name == databases.back().name ? databases.back() : databases.front();
    }
    QString GetName() const { return UniExtractFileName(folder) + u'/'; }
    QString GetState() const
    {
        QString state = GetName();
        for (const Database &database : databases)
            state += GetTime(database) + u'/';
        return state;
    }
};

H2UserTables::H2UserTables(TVakDbsDataBaseH2 &catalogue)
    : m_catalogue(catalogue), m_config(catalogue.GetConfig()), m_place(catalogue.m_place),
      m_entries(catalogue.m_entries),
      m_isMedium(UserFolder::IsMedium(m_config) && // one for an intranet shows the catalogue of its author
                 PathMap::IsInside(UniExtractFileDir(m_config.GetMainConfigFile()), catalogue.m_data.folder))
{
    const auto description = m_config.GetDataBaseDescription();
    m_tables = TablesOfUsers;
    m_tables.removeIf([&](const QString &table) { return !description->HasTable(table); });
    m_entries.folder = UniExtractFileDir(m_config.GetMainConfigFile()) + UserFolder::sharedEntries;
    m_place.folder = m_config.GetCatalogUserDirectory() + u"\\Waiting"_s;
}

TVakDbsDataBaseH2::Database &H2UserTables::GetShared(const QString &table) const
{
    return m_entries.lock ? m_entries : m_config.IsUserDataTable(table) ? m_catalogue.m_local : m_catalogue.m_data;
}

void H2UserTables::Find(const QString &table, bool write)
{
    const Database &present = m_catalogue.DatabaseOf(table);
    const bool isKnown = &present == &m_place || &present == &m_entries || !m_nextLook.hasExpired();
    const bool mustTell = write && &present == &m_place && !m_isTold;
    const bool staysOpen = present.session && !mustTell && (present.openForWrite || (!write && isKnown));
    if (m_isBusy || m_isJoining || m_catalogue.m_opening || staysOpen || !m_tables.contains(table))
        return;
    const QScopedValueRollback busy(m_isBusy, true);
    m_nextLook.setRemainingTime(300);
    if (m_isMedium)
        FindFile(m_entries);
    if (m_place.lock)
        m_catalogue.LookAtRights();
    QStringList readOnly = m_tables;
    readOnly.removeIf([this](const QString &name) {
        const bool staysPrivate = m_readOnly && m_readOnly->contains(name) && m_catalogue.GetLevel() > 0;
        return !GetShared(name).readOnly && !staysPrivate; // what somebody is saving goes where it came from
    });
    const auto choose = [&] {
        for (const QString &name : std::as_const(m_tables))
            m_catalogue.m_databaseOf[name] = m_place.lock && readOnly.contains(name) ? &m_place : &GetShared(name);
    };
    if (m_readOnly != readOnly) {
        m_readOnly = readOnly;
        choose(); // windows can show something while the user is asked
        TakeFromFormer(table);
        m_catalogue.Close(m_place); // to be shown with what has come
        m_place.lock.reset();
        m_state.clear();
        FindFile(m_place);
        choose();
        GiveOwn(table);
    }
    FindFile(m_place);
    const bool isReadOnly = readOnly.contains(table);
    if (write && (isReadOnly ? !m_place.lock : LacksEntries(table)))
        Make(isReadOnly ? m_place : m_entries);
    m_isTold = m_isTold || (write && isReadOnly);
    if (write && isReadOnly != (m_config.Read(privateCopy) == GetPath())) {
        m_config.Write(privateCopy, isReadOnly ? GetPath() : QString());
        if (isReadOnly && !(m_isMedium && !m_entries.lock && IsOnDisc(m_catalogue.m_data.folder)))
            m_news = TranslateWideText(u"!!Dieser Katalog ist schreibgeschützt. Was Sie eintragen, sehen nur Sie, und "
                                       "was Sie löschen, fehlt nur Ihnen, bis er sich wieder beschreiben lässt."_s);
    }
    choose();
    if (&present != &m_catalogue.DatabaseOf(table))
        m_catalogue.ForgetFieldInfos();
    Tell();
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
        if (!m_unreadable.contains(GetFile(database)))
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
    m_unreadable.remove(GetFile(database));
    if (IsExistingFile(GetFile(database))) { // somebody else was quicker, or it could not be read
        lock.Release();
        m_catalogue.Prepare(database);
        m_catalogue.Open(database, true);
        Adapt(database);
        return;
    }
    const QScopedValueRollback joining(m_isJoining, true);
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
    if (&database == &m_entries) {
        for (Database *shared : ListShared()) { // what the medium brings
            m_catalogue.Open(*shared, false);
            Join(made, *shared, *shared, Way::Give);
        }
    }
    m_catalogue.Close(made);
    RenameDatabase(GetFile(made), GetFile(database));
    m_catalogue.Prepare(database);
}

// Fields that another edition has in addition stay, and nothing is cut.
void H2UserTables::Adapt(Database &database)
{
    const auto description = m_config.GetDataBaseDescription();
    const bool isShared = &database == &m_catalogue.m_local || &database == &m_catalogue.m_data;
    for (const QString &name : std::as_const(m_tables)) {
        if (isShared && &GetShared(name) != &database)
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
            if (column < 0 ||
                (field.GetFieldType() == dtString && columns.infos[size_t(column)].length < field.GetSize()))
                m_catalogue.Open(database, true)
                    .Execute(u"alter table %1 %2 column %3 %4"_s.arg(name, column < 0 ? u"add"_s : u"alter"_s,
                                                                     m_catalogue.GetDbFieldName(field.GetName()),
                                                                     m_catalogue.GetColumnType(table, field)));
        }
    }
}

// Of what lies in the shared databases. Where he writes there it changes by itself, until another copy replaces it.
QString H2UserTables::GetState() const
{
    QStringList states;
    const QString former = m_former ? m_former->GetState().remove(u'/') : QString();
    for (const Database *shared : ListShared())
        states << former + (m_readOnly->isEmpty()
                                ? shared->folder + QString::number(FileStamp::Of(shared->folder).identity)
                                : GetTime(*shared));
    return states.join(u'/');
}

void H2UserTables::Show()
{
    if (m_isJoining || !UniDirectoryExists(m_catalogue.m_data.folder)) // its share has gone
        return;
    const QString mark = GetMark(*m_place.session);
    if (m_state.isEmpty() || mark != m_state)
        m_state = GetState();
    if (mark == m_state)
        return;
    if (!m_place.openForWrite) {
        m_catalogue.Open(m_place, true); // which comes here again
        return;
    }
    const QScopedValueRollback joining(m_isJoining, true);
    const WaitCursor cursor;
    try {
        SetMark(*m_place.session, {});
        Adapt(m_place);
        m_ownNews.clear();
        m_ownBasket.clear();
        for (qsizetype i = 0; Database * shared : ListShared()) {
            const bool isShown = mark.section(u'/', i, i) == m_state.section(u'/', i, i);
            ++i;
            if (isShown)
                continue;
            m_catalogue.Open(*shared, false);
            Join(m_place, *shared, *shared);
        }
        if (m_former)
            VisitFormer(*m_former,
                        [this](Database &shared, Database &there) { Join(m_place, there, shared, Way::ShowFormer); });
        SetMark(*m_place.session, m_state);
    } catch (const std::exception &e) {
        m_unreadable.insert(GetFile(m_place)); // until the next opening
        TellFailure(m_place, e);
        throw;
    }
}

// What he has entered while he could only read.
void H2UserTables::GiveOwn(const QString &table)
{
    const QString news = std::exchange(m_ownNews, {});
    const bool hasBasket = !std::exchange(m_ownBasket, {}).isEmpty();
    const TMsgDlgBtn answer =
        news.isEmpty()
            ? mbNo
            : Ask(TranslateWideText(u"!!Sie dürfen hier schreiben. Sollen alle sehen, was Sie bisher nur für "
                                    "sich eingetragen haben? Bei \"Nein\" erscheint es hier nicht."_s),
                  u'/' + news);
    if (answer == mbNo && !hasBasket)
        return;
    try {
        if (LacksEntries(table) && (hasBasket || answer == mbYes))
            Make(m_entries);
        m_catalogue.Open(m_place, true);
        const QScopedValueRollback joining(m_isJoining, true);
        for (Database *shared : ListShared()) {
            if (shared->readOnly || LacksEntries(table))
                continue;
            Adapt(*shared);
            m_catalogue.Open(*shared, true); // from now on nobody else changes anything there
            Join(m_place, *shared, *shared);
            Join(*shared, m_place, *shared, answer == mbYes ? Way::Give : Way::GiveBaskets);
        }
        if (answer == mbCancel)
            SetMark(*m_place.session, {}); // he is asked again
    } catch (const std::exception &e) {
        TellFailure(m_place, e);
    }
}

// What people have entered in the edition before this one goes on here, for all, once one of them says so. Until then
// those who may only read see it in files of their own.
void H2UserTables::TakeFromFormer(const QString &table)
{
    m_isBehind = false;
    m_former.reset();
    const bool isReader = std::ranges::any_of(ListShared(), &Database::readOnly);
    const QString mark = LacksEntries(table) ? QString() : GetMark(m_catalogue.Open(*ListShared().front(), false));
    auto former = isReader && (!m_isMedium || !mark.isEmpty()) ? nullptr : FindFormer(); // a copied one shows enough
    const QString state = former ? former->GetState() : mark;
    if (mark == state || mark == u'/' + state) // which had nothing new
        return;
    bool hasNews = isReader && IsExistingFile(GetFile(m_place)); // which tells what is new
    try {
        if (hasNews)
            VisitFormer(*former, [](Database &, Database &) {});
        else if (hasNews = HasNews(*former); hasNews && isReader)
            Make(m_place);
    } catch (const std::exception &e) { // here nobody needs it
        qWarning("The former edition cannot be read: %s", qUtf8Printable(GetExceptionTextW(e)));
        return;
    }
    m_former = isReader ? former : nullptr;
    if (isReader)
        return;
    // A copy of it lacks nothing at first. What it lacks later was deleted here, and for news somebody has to agree.
    const bool isFirst = !mark.startsWith(former->GetName()),
               hasMet = !isFirst || mark.startsWith(u'/' + former->GetName());
    m_isBehind = isFirst && hasNews;
    if (m_isBehind) {
        const TMsgDlgBtn answer = Ask(
            TranslateWideText(u"!!Soll auch hier erscheinen, was alle in der früheren Ausgabe eingetragen haben?"_s) +
                u"\r\n\r\n"_s + PathMap::ToNative(former->folder),
            former->GetName());
        m_isBehind = answer != mbNo;
        if (answer != mbYes)
            return;
    }
    if (!m_isBehind && LacksEntries(table)) // and needs none
        return;
    try {
        if (LacksEntries(table))
            Make(m_entries);
        VisitFormer(*former, [&](Database &shared, Database &there) {
            Adapt(shared);
            m_catalogue.Open(shared, true);
            Join(shared, there, shared, hasMet ? Way::TakeFormer : Way::TakeNewFormer);
        });
        SetMark(m_catalogue.Open(*ListShared().front(), true), isFirst && !m_isBehind ? u'/' + state : state);
        m_isBehind = false;
    } catch (const std::exception &e) {
        TellFailure(former->databases.front(), e);
    }
}

// The last one that was published before this: a medium with entries, or a catalogue that was copied for the next year.
std::shared_ptr<H2UserTables::Former> H2UserTables::FindFormer()
{
    const QString project = m_config.GetMainConfigFile(), own = UniExtractFileDir(project),
                  beside = UniExtractFileDir(own) + u'\\';
    const auto getContentTime = [this](TVakConfig &config, Database &data) {
        return m_isMedium ? config.Read(Settings::mediumDataTime)
                          : SelectValue(m_catalogue.Open(data, false),
                                        u"select KV_VALUE from KEYVALUE where KV_KEY = 'ContentTime'"_s);
    };
    const QString time = getContentTime(m_config, m_catalogue.m_data);
    std::shared_ptr<Former> latest;
    for (const QString &name : FindFoldersByMode(beside, RelativeTopOnly)) {
        Former former{beside + name};
        const QString file = former.folder + u'\\' + UniExtractFileName(project);
        if (SameTextNoCase(former.folder, own) || !IsExistingFile(file))
            continue;
        try { // it can be damaged, locked, or just being copied
            TVakConfigExe other;
            other.SetMainConfigFile(file, true);
            if (UserFolder::IsMedium(other) != m_isMedium ||
                UserFolder::GetName(other) != UserFolder::GetName(m_config))
                continue;
            Database &local = former.databases.emplace_back(m_catalogue.m_local.name);
            if (m_isMedium)
                local.folder = former.folder + UserFolder::sharedEntries;
            else
                m_catalogue.ReadFolders(other, former.databases.emplace_back(m_catalogue.m_data.name), local);
            if (!std::ranges::all_of(former.databases,
                                     [](const Database &one) { return IsExistingFile(GetFile(one)); }))
                continue;
            for (Database &database : former.databases)
                m_catalogue.Prepare(database);
            former.contentTime = getContentTime(other, former.databases.back());
            m_catalogue.Close(former.databases.back());
        } catch (const std::exception &e) {
            qWarning("The former edition cannot be read: %s", qUtf8Printable(GetExceptionTextW(e)));
            continue;
        }
        if (former.contentTime < time && (!latest || latest->contentTime < former.contentTime))
            latest = std::make_shared<Former>(std::move(former));
    }
    return latest;
}

// Opens its databases beside those here.
void H2UserTables::VisitFormer(Former &former, const std::function<void(Database &shared, Database &there)> &visit)
{
    const QScopedValueRollback joining(m_isJoining, true);
    const WaitCursor cursor;
    const auto close = qScopeGuard([&] {
        for (Database &database : former.databases)
            m_catalogue.Close(database);
    });
    for (Database *shared : ListShared()) {
        Database &there = former.GetDatabase(*shared);
        m_catalogue.Open(there, false);
        visit(*shared, there);
    }
}

// Whether it holds something that was never here.
bool H2UserTables::HasNews(Former &former)
{
    bool hasNews = false;
    VisitFormer(former, [&](Database &shared, Database &there) {
        const auto here = EnteredItems::Describe(m_catalogue.Open(shared, false));
        for (const EnteredItems &items : EnteredItems::Describe(*there.session)) {
            const auto present = std::ranges::find(here, items.GetName(), &EnteredItems::GetName);
            if (hasNews || &GetShared(items.GetName()) != &shared || present == here.end())
                continue;
            const QString states = u"select STATE from (%1)"_s,
                          past = present->HasLists(*shared.session) ? u" union "_s + present->SelectPast() : QString(),
                          had = Link(*there.session, u"FROM_HAD"_s, shared, states.arg(present->SelectStates()) + past);
            hasNews = !there.session->Select(states.arg(items.SelectStates()) + u" except "_s + had)->IsEof();
        }
    });
    return hasNews;
}

// Brings what has changed there, or what belongs to the other one alone.
void H2UserTables::Join(const Database &here, const Database &there, const Database &shared, Way way)
{
    const auto session = m_catalogue.OpenSession(here, true);
    const auto others = EnteredItems::Describe(*there.session);
    const QString none = u"select 0 as STATE where 1=2"_s;
    for (const EnteredItems &items : EnteredItems::Describe(*session)) {
        if (&GetShared(items.GetName()) != &shared || (way == Way::GiveBaskets && !items.IsOfOneUser()))
            continue;
        const auto theirs = std::ranges::find(others, items.GetName(), &EnteredItems::GetName);
        if (items.IsEmpty(*session) && (theirs == others.end() || theirs->IsEmpty(*there.session)))
            continue;
        items.MakeLists(*session);
        const bool isThere = theirs != others.end() && LinkTables(*session, items, there);
        const bool hasLists = isThere && theirs->HasLists(*there.session);
        const auto select = [&](const QString &link, const QString &sql) { return Link(*session, link, there, sql); };
        if (way < Way::Give) {
            const QString states = isThere ? select(u"FROM_STATES"_s, theirs->SelectStates())
                                           : u"select * from (%1) where 1=2"_s.arg(items.SelectStates());
            const QString seen = hasLists ? select(u"FROM_SEEN"_s, theirs->SelectSeen()) : none;
            m_copies << items.Join(*session, states, seen, EnteredItems::Peer(way));
            if (&here != &m_place)
                items.AddSeen(*session, seen);
            else if (way == Way::Show && !there.readOnly) {
                QString &news = items.IsOfOneUser() ? m_ownBasket : m_ownNews;
                news = std::max(news, items.GetNews(*session, seen));
            }
        } else if (isThere) {
            const QString own = select(u"FROM_STATES"_s, hasLists ? theirs->SelectOwn() : theirs->SelectStates());
            const bool moves = hasLists && items.IsOfOneUser();
            items.Take(*session, own, moves ? select(u"FROM_SEEN"_s, theirs->SelectLost()) : none);
            if (&there == &m_place)
                theirs->SetGiven(*there.session);
        }
    }
}

bool H2UserTables::LinkTables(SqlSession &session, const EnteredItems &items, const Database &other) const
{
    for (const QString &table : items.GetTables()) {
        if (!HasTable(*other.session, table))
            return false;
        const ResultSet::Columns present = GetColumns(session, table), theirs = GetColumns(*other.session, table);
        Link(session, EnteredItems::from + table, other, table);
        for (qsizetype i = 0; i < theirs.names.size(); ++i) { // nothing is cut
            const qsizetype column = present.names.indexOf(theirs.names[i]);
            const int length = theirs.infos[size_t(i)].length;
            if (column >= 0 && theirs.infos[size_t(i)].fieldType == dtString &&
                present.infos[size_t(column)].length < length)
                session.Execute(u"alter table %1 alter column %2 set data type varchar(%3)"_s.arg(
                    table, theirs.names[i], QString::number(length)));
        }
    }
    return true;
}

QString H2UserTables::Link(SqlSession &session, const QString &name, const Database &other, const QString &select) const
{
    session.Execute(u"drop table if exists "_s + name);
    LinkTable(session, name, select.contains(u' ') ? u'(' + select + u')' : select,
              m_catalogue.GetUrl(other, other.openForWrite), m_catalogue.GetPassword(other));
    return u"select * from "_s + name;
}

// A No holds until he has entered something more.
TMsgDlgBtn H2UserTables::Ask(const QString &question, const QString &entries)
{
    const QString declined = GetPath() + u" < "_s + entries;
    const QStringList answers = m_config.Read(declinedEntries).filter(declined.left(declined.lastIndexOf(u'/') + 1));
    if (!answers.isEmpty() && answers.last() >= declined)
        return mbNo;
    CloseAll(); // nobody waits for the answer
    const TMsgDlgBtn answer = MessageDialogOwned(question, mtConfirmation, {mbYes, mbNo, mbCancel}, mbCancel);
    if (answer == mbNo)
        m_config.Write(declinedEntries, m_config.Read(declinedEntries) << declined);
    return answer;
}

void H2UserTables::TellFailure(const Database &database, const std::exception &reason)
{
    CloseAll(); // after a full disk nothing can be read otherwise
    m_news = TranslateWideText(u"!!Was Sie selbst eingetragen haben und was im Katalog dazugekommen ist, ließ "
                               "sich nicht verbinden. Nichts ist verloren, und beim nächsten Öffnen wird es "
                               "wieder versucht:"_s) +
             u"\r\n\r\n"_s + PathMap::ToNative(database.folder) + u"\r\n"_s + GetExceptionTextW(reason);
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
