#include "dbbackends/h2_user_tables.h"

#include "base/file_system.h"
#include "base/path_copy.h"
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

namespace
{
// In the place of a catalogue, once it holds what that has: where the catalogue lies.
const QString catalogueFile = u"\\Catalogue.txt"_s;
const QString dataFolder = u"\\Data"_s;
const QString databaseFile = dataFolder + u"\\TSLocal.mv.db"_s;

bool IsViewer(TVakConfig &config)
{
    return config.GetFileNameForKey(u"USER"_s) != config.GetMainConfigFile(); // has own settings, too
}

// Those for an intranet show the catalogue of their author, and are used like that.
bool HasOwnData(TVakConfig &medium, const QString &dataFolder)
{
    return PathMap::IsInside(UniExtractFileDir(medium.GetMainConfigFile()), dataFolder);
}

QString GetPlace(TVakConfig &config, bool isMedium, const QString &dataFolder)
{
    const QString folder = config.GetCatalogUserDirectory();
    return isMedium ? folder : folder + u"\\Waiting\\"_s + QString::number(TextChecksum(UpperCaseText(dataFolder)), 16);
}

QString GetUser()
{
    return GetLoginUserName(true, true);
}

std::vector<QStringList> SelectAll(SqlSession &session, const QString &sql, const QStringList &values = {})
{
    std::vector<QStringList> all;
    for (const auto rows = session.Select(sql, values); !rows->IsEof(); rows->Next())
        all.push_back(rows->Row());
    return all;
}

// Whoever works with the files of this user is the same, whatever his computer was called.
std::vector<QStringList> FindFormerBaskets(SqlSession &place, const EnteredItems &items)
{
    if (!items.AreOfUser())
        return {};
    const QString user = GetUser(), login = user.mid(user.indexOf(u'\\'));
    return SelectAll(place, items.SelectKeys() + " where B_USER <> ? and right(B_USER, ?) = ?"_L1,
                     {user, QString::number(login.size()), login});
}
} // namespace

H2UserTables::H2UserTables(TVakDbsDataBaseH2 &catalogue)
    : m_catalogue(catalogue), m_config(catalogue.GetConfig()), m_place(catalogue.m_own),
      m_tables(catalogue.m_ownTables),
      m_isMedium(UserFolder::IsMedium(m_config) && HasOwnData(m_config, catalogue.m_local.folder)),
      m_folder(GetPlace(m_config, m_isMedium, catalogue.m_local.folder))
{
}

void H2UserTables::Find()
{
    m_tables.clear();
    if (m_catalogue.m_serverMode || !IsViewer(m_config))
        return;
    const auto description = m_config.GetDataBaseDescription();
    const bool hasPlace = IsExistingFile(m_folder + databaseFile);
    for (const QString &table : TablesOfUsers) {
        if (description->HasTable(table) && (m_isMedium || hasPlace || GetCatalogue(table).readOnly))
            m_tables << table << EnteredItems::known + table;
    }
    if (m_tables.isEmpty())
        return;
    m_isShared =
        m_isMedium && PreparePlace(UniExtractFileDir(m_config.GetMainConfigFile()) + UserFolder::sharedEntries);
    if (!m_isShared)
        PreparePlace(m_folder + dataFolder);
}

bool H2UserTables::PreparePlace(const QString &folder)
{
    m_place.folder = folder;
    m_catalogue.Prepare(m_place);
    return !m_place.readOnly;
}

// Catalogues get other names, such as that of the year. Their readers go on with what they have entered.
void H2UserTables::BeginPlace()
{
    QString former;
    for (const QString &folder : FindFoldersByMode(UniExtractFileDir(m_folder), FullTopOnly)) {
        QByteArray catalogue;
        ReadFileToString(folder + catalogueFile, catalogue);
        const auto lastUse = [](const QString &place) { return FileStamp::Of(place + databaseFile).modified; };
        if (!catalogue.isEmpty() && !PathExists(QString::fromUtf8(catalogue)) && lastUse(folder) > lastUse(former))
            former = folder;
    }
    for (const QString &file : ListFilesInDirectory(former + dataFolder, u"TSLocal.mv.db*"_s))
        CopyFileWithOptions(file, m_place.folder, true);
}

void H2UserTables::Open()
{
    if (m_tables.isEmpty())
        return;
    CloseAll();
    const bool isNew = !m_isMedium && !IsExistingFile(m_folder + catalogueFile);
    OpenPlace();
    try {
        if (!m_tables.isEmpty() && !m_place.readOnly && (!m_isShared || IsPlaceEmpty()))
            Exchange();
        if (!m_tables.isEmpty() && isNew)
            WriteStringToFile(m_folder + catalogueFile, m_catalogue.m_local.folder.toUtf8());
    } catch (const std::exception &e) {
        CloseAll(); // after a full disk nothing can be read otherwise
        if (isNew)
            m_tables.clear();
        MessageDialog(TranslateWideText(u"!!Was Sie selbst eingetragen haben und was im Katalog dazugekommen ist, ließ "
                                        "sich nicht verbinden. Nichts ist verloren, und beim nächsten Öffnen wird es "
                                        "wieder versucht:"_s) +
                          u"\r\n\r\n"_s + PathMap::ToNative(m_folder) + u"\r\n"_s + GetExceptionTextW(e),
                      mtWarning, {mbOK});
    }
    m_tables.removeIf(
        [this](const QString &table) { return table.startsWith(EnteredItems::known) || CanGiveBack(table); });
    m_catalogue.ForgetFieldInfos();
    if (!m_renumbered.isEmpty())
        MessageDialog(TranslateWideText(u"!!Es gab Angebote mit gleicher Nummer. Diese haben eine neue:"_s) +
                          u"\r\n\r\n"_s + m_renumbered.join(u"\r\n"_s),
                      mtInformation, {mbOK});
    if (isNew && !m_tables.isEmpty())
        MessageDialog(TranslateWideText(u"!!Dieser Katalog ist schreibgeschützt. Was Sie eintragen, sehen nur Sie, bis "
                                        "er sich wieder beschreiben lässt."_s),
                      mtInformation, {mbOK});
}

void H2UserTables::OpenPlace()
{
    const QString file = m_place.folder + u'\\' + m_place.name + u".mv.db"_s;
    const bool isThere = IsExistingFile(file);
    const bool isComplete = ReadState(file) > 0;
    bool isOpen = false;
    try {
        if (!isThere && !m_isMedium)
            BeginPlace();
        // A program that was ended while it made the file has left one that opens only for writing.
        m_catalogue.Open(m_place, !isComplete);
        isOpen = true;
        Adapt();
    } catch (const std::exception &e) {
        m_catalogue.Close(m_place);
        m_place.isNew = !isComplete;
        m_catalogue.DeleteIfEmpty(m_place, isThere);
        const QString reason = TranslateWideText(u"!!Notizen, Warenkorb und Bestellungen lassen sich nicht speichern. "
                                                 "Der Katalog zeigt nur, was er mitbringt."_s) +
                               u"\r\n\r\n"_s + GetExceptionTextW(e);
        const bool isUnreadable = isComplete && !isOpen && m_place.lock->TryLockForWrite();
        if (isUnreadable && WantsNewFile(m_place, reason))
            PutAside(m_place.lock->GetActiveDir(), m_place.name);
        m_place.lock->Release();
        if (isThere && !IsExistingFile(file)) // a program could not complete it, or it was put aside
            return OpenPlace();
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

// Fields that another edition has in addition stay, and nothing is cut.
void H2UserTables::Adapt()
{
    const auto description = m_config.GetDataBaseDescription();
    for (const QString &name : std::as_const(m_tables)) {
        TVakDataBaseTable table = *description->FindTable(QString(name).remove(EnteredItems::known));
        table.name = name;
        if (!m_catalogue.TableExists(name)) {
            m_catalogue.CreateTable(table, nullptr);
            continue;
        }
        const TMapStrToFieldInfo stored = m_catalogue.ReadTableFieldInfos(name);
        for (const TVakDataBaseField &field : table.fields) {
            const TFieldInfo *info = FindFieldInfo(&stored, field.GetName());
            if (!info || (field.GetFieldType() == dtString && info->length < field.GetSize()))
                m_catalogue.Open(m_place, true)
                    .Execute(u"alter table %1 %2 column %3 %4"_s.arg(name, info ? u"alter"_s : u"add"_s,
                                                                     m_catalogue.GetDbFieldName(field.GetName()),
                                                                     m_catalogue.GetColumnType(table, field)));
        }
    }
}

void H2UserTables::CloseAll()
{
    for (Database *database : m_catalogue.m_databases)
        m_catalogue.Close(*database);
}

void H2UserTables::Exchange()
{
    m_catalogue.StartTransaction(); // nothing gives way meanwhile
    const auto done = qScopeGuard([this] {
        m_session.reset();
        m_catalogue.RollbackTransaction();
    });
    Link(false);
    if (m_isShared && !IsPlaceEmpty()) // somebody else was quicker
        return;
    if (std::ranges::any_of(m_items, [this](const EnteredItems &items) { return IsForCatalogue(items); }))
        Link(true);
    for (EnteredItems &items : m_items) {
        const bool isGivenBack = IsForCatalogue(items);
        if (isGivenBack || !CanGiveBack(items.GetTable()))
            Receive(items);
        if (isGivenBack)
            GiveBack(items);
    }
    if (m_isShared && IsExistingFile(m_folder + databaseFile))
        CopyOwn();
}

// Also nothing that was there once: it knows what it began with.
bool H2UserTables::IsPlaceEmpty()
{
    SqlSession &session = m_catalogue.Open(m_place, false);
    return std::ranges::all_of(
        m_tables, [&](const QString &table) { return session.Select(u"select 1 from "_s + table)->IsEof(); });
}

// Who has copied a disc to the disk finds there what he has entered.
void H2UserTables::CopyOwn()
{
    Database own{TVakDbsDataBaseH2::localName};
    own.folder = m_folder + dataFolder;
    m_catalogue.Prepare(own);
    const auto close = qScopeGuard([&] {
        m_session.reset();
        m_catalogue.Close(own);
    });
    m_catalogue.Open(own, false);
    m_session = m_catalogue.OpenSession(m_place, true);
    for (EnteredItems &items : m_items) {
        LinkTables(*m_session, items, own, EnteredItems::here);
        Receive(items);
    }
}

void H2UserTables::Link(bool writesCatalogue)
{
    m_session.reset();
    CloseAll(); // whoever waits for the place holds nothing
    const auto isGiven = [&](const Database &database) { return writesCatalogue && !m_isMedium && !database.readOnly; };
    m_catalogue.OpenAll(isGiven(m_catalogue.m_data), isGiven(m_catalogue.m_local), true);
    m_session = m_catalogue.OpenSession(m_place, true);
    const auto description = m_config.GetDataBaseDescription();
    m_items = EnteredItems::Describe(*description);
    for (EnteredItems &items : m_items) {
        Database &catalogue = GetCatalogue(items.GetTable());
        for (const QString &table : items.GetTables()) {
            // Catalogues get some of them with the first quotation.
            if (isGiven(catalogue) && !HasTable(*catalogue.session, table)) {
                for (const QString &sql : m_catalogue.GetCreateTableSql(*description->FindTable(table), nullptr))
                    catalogue.session->Execute(sql);
            }
        }
        LinkTables(*m_session, items, catalogue, EnteredItems::here);
    }
}

void H2UserTables::LinkTables(SqlSession &session, EnteredItems &items, const Database &other, const QString &place)
{
    for (const QString &name : items.GetTables()) {
        const QString table = place + name;
        const bool isThere = HasTable(*other.session, table);
        const Database &database = isThere ? other : m_place;
        // What others have in their baskets stays their own business.
        const QString condition = !isThere            ? u"1=2"_s
                                  : items.AreOfUser() ? u"B_USER in ('', '%1')"_s.arg(GetUser().replace(u'\'', u"''"_s))
                                                      : u"1=1"_s;
        const QString link = EnteredItems::there + table;
        LinkTable(session, link, u"(select * from %1 where %2)"_s.arg(table, condition),
                  m_catalogue.GetUrl(database, database.openForWrite), m_catalogue.GetPassword(database));
        items.KeepFields(name, session.Select(u"select * from %1 where 1=2"_s.arg(link))->Names());
    }
}

bool H2UserTables::IsForCatalogue(const EnteredItems &items)
{
    return CanGiveBack(items.GetTable()) &&
           !m_session->Select(items.SelectChanged(EnteredItems::here, EnteredItems::known))->IsEof();
}

// A further edition of a medium takes away nothing that lay in the one before.
void H2UserTables::Receive(const EnteredItems &items)
{
    m_session->EnterLevel(1);
    for (const QStringList &key : FindFormerBaskets(*m_session, items))
        items.Rename(*m_session, key, QStringList(GetUser()) + key.sliced(1));
    m_session->LeaveLevel(1, true);
    if (!items.Choose(*m_session, m_isMedium ? items.SelectNew(EnteredItems::there, EnteredItems::known)
                                             : items.SelectChanged(EnteredItems::there, EnteredItems::known)))
        return;
    const QString own = items.SelectChanged(EnteredItems::here, EnteredItems::known);
    const QString different = items.SelectChanged(EnteredItems::here, EnteredItems::there);
    const auto changedByBoth =
        SelectAll(*m_session, u"(%1) intersect (%2) intersect (%3)"_s.arg(items.SelectChosen(), own, different));
    m_session->EnterLevel(1);
    for (const QStringList &key : changedByBoth) // both versions stay
        items.Rename(*m_session, key, key);
    items.Take(*m_session);
    items.Remember(*m_session);
    m_session->LeaveLevel(1, true);
}

void H2UserTables::GiveBack(EnteredItems &items)
{
    if (m_config.GetDataBaseDescription()->FindField(u"ORDERTAB"_s, u"O_DISPID"_s) && items.GetTable() == "ORDERTAB"_L1)
        RenumberQuotations();
    Database &catalogue = GetCatalogue(items.GetTable());
    {
        const auto session = m_catalogue.OpenSession(catalogue, true);
        for (const QString &place : {EnteredItems::here, EnteredItems::known})
            LinkTables(*session, items, m_place, place);
        items.Choose(*session, items.SelectChanged(EnteredItems::there, EnteredItems::there + EnteredItems::known));
        session->EnterLevel(1);
        items.Take(*session);
        session->LeaveLevel(1, true);
    }
    Receive(items); // now both have the same
}

// Customers know them by their numbers, so each has one of its own.
void H2UserTables::RenumberQuotations()
{
    int last = 0;
    for (const QStringList &row : SelectAll(*m_session, u"select O_DISPID from ORDERTAB"_s))
        last = std::max(last, row.constFirst().toInt());
    for (const QStringList &row : SelectAll(
             *m_session, u"select O_ID, O_DISPID from ORDERTAB where O_ID not in (select O_ID from THERE_ORDERTAB) "
                         "and O_DISPID in (select O_DISPID from THERE_ORDERTAB)"_s)) {
        const QString number = QString::number(++last);
        m_session->Update(u"update ORDERTAB set O_DISPID = ? where O_ID = ?"_s,
                          std::array{QStringList{number, row[0]}});
        m_renumbered << row[1] + u" → "_s + number;
    }
}
