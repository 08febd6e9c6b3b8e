/*
 * Loads the users and groups of a catalogue and decides whether a user may run a function. Reload
 * reads the users and, while rights are active, the groups with their member ids and denied
 * functions; HasRight then works on these lists without reading the database again. Stored older
 * function keys become newer ones in ReadGroups, and TVakGroup::Insert translates them back for
 * databases before version 4. Until Reload has run, rights count as inactive and HasRight allows
 * everything.
 */
#include "db/user_rights.h"

#include "base/translation.h"
#include "base/user_interaction.h"
#include "db/catalogue_db.h"

namespace
{
// Users and groups share this table and are told apart by U_TYPE. GROUPENTRY links a group (G_GID)
// to a user (G_UID), GROUPFUNC a group (F_UGID) to a function (F_FID).
const QString userGroupTable = u"USERGROUP"_s;
const QString groupEntryTable = u"GROUPENTRY"_s;
const QString groupFuncTable = u"GROUPFUNC"_s;

// One pair of the translation table. An older key may stand in several pairs: "Tools\Baugruppe"
// belongs to both "EditMenu\Modules" and "Tools\Modul".
struct FunctionKey {
    QString older; // as catalogues before version 4 store it
    QString newer;
};

// Several newer functions can have the older key of the one that they were split from.
const std::vector<FunctionKey> functionKeys = {
    {u"Extras"_s, u"Configuration"_s},
    {u"Extras\\Einstellungen"_s, u"Configuration\\Settings"_s},
    {u"Drucken\\Einstellungen"_s, u"Configuration\\PrintCatalog"_s},
    {u"Drucken\\ViewerStueckliste"_s, u"Configuration\\PrintModule"_s},
    {u"Drucken\\ViewerBestellung"_s, u"Configuration\\PrintOrder"_s},
    {u"Extras\\Aktualisierung"_s, u"Publish\\Update"_s},
    {u"Extras\\Benutzerverwaltung"_s, u"Configuration\\UserManagement"_s},
    {u"Import\\Komplett"_s, u"Import\\Complete"_s},
    {u"Import\\Stücklisten"_s, u"Import\\PartsList"_s},
    {u"Import\\Bilder/Icons"_s, u"Import\\DataTypes\\Pictures"_s},
    {u"Import\\Katalogstruktur"_s, u"Import\\CatalogStruct"_s},
    {u"Import\\Dokumentation"_s, u"Import\\Documentation"_s},
    {u"Import\\DokuLinks"_s, u"Import\\DocuLinks"_s},
    {u"Import\\VolltextIndex"_s, u"Import\\FulltextIndex"_s},
    {u"Import\\VolltextHistory"_s, u"Import\\History"_s},
    {u"Import\\PreisInfo"_s, u"Import\\Price"_s},
    {u"Import\\Zeichnungen"_s, u"Import\\Drawings"_s},
    {u"Import\\Bilderpool"_s, u"Import\\PicturePool"_s},
    {u"Tools\\EditIcons"_s, u"EditMenu\\DataTypes\\Pictures"_s},
    {u"Tools\\EditEnums"_s, u"EditMenu\\DataTypes\\Enums"_s},
    {u"Tools\\Baugruppe"_s, u"EditMenu\\Modules"_s},
    {u"Tools\\KapitelDelHierarchisch"_s, u"EditMenu\\DeleteChapters"_s},
    {u"Tools\\EditDokuLink"_s, u"EditMenu\\DocuLinks"_s},
    {u"Export"_s, u"Publish"_s},
    {u"Export\\CD"_s, u"Publish\\CD"_s},
    {u"Export\\CDSatz"_s, u"Publish\\CDSet"_s},
    {u"Export\\IntranetViewer"_s, u"Publish\\Intranet"_s},
    {u"Export\\Copy"_s, u"Publish\\CopyCatalog"_s},
    {u"Export\\HTML"_s, u"Publish\\HTML"_s},
    {u"Drucken\\Drucken"_s, u"Publish\\PrintCatalog"_s},
    {u"Test"_s, u"Preview"_s},
    {u"Test\\Viewer"_s, u"Preview\\CDViewer"_s},
    {u"Test\\TabletViewer"_s, u"Preview\\TabletViewer"_s},
    {u"Extras\\AnzeigePreise"_s, u"Preview\\Prices"_s},
    {u"Edit\\Struktur"_s, u"Edit\\Structur"_s},
    {u"Edit\\Zeichnung"_s, u"Edit\\Drawings"_s},
    {u"Edit\\Baugruppe"_s, u"Edit\\Modul"_s},
    {u"Edit\\Dokumente"_s, u"Edit\\Documents"_s},
    {u"Edit\\Kapitel"_s, u"Edit\\Chapter"_s},
    {u"Edit\\Dokulink"_s, u"Edit\\Doculink"_s},
    {u"Export\\AnyTable"_s, u"Tools\\ExportTable"_s},
    {u"Tools\\FehlendeZeichnungen"_s, u"Tools\\MissingDrawings"_s},
    {u"Tools\\Konsistenz"_s, u"Tools\\CheckConsistency"_s},
    {u"Tools\\Baugruppe"_s, u"Tools\\Modul"_s},
    {u"Tools\\BGDelHierarchisch"_s, u"Tools\\ModDelHierarchically"_s},
    {u"Tools\\KapitelDelHierarchisch"_s, u"Tools\\ChapterDelHierarchicall"_s},
    {u"Tools\\EditDokuLink"_s, u"Tools\\EditDocuLink"_s},
};

// Returns all newer keys of a stored one, so that denying an older function denies everything that
// was split from it. A key that is not in the table as an older one comes back unchanged, which
// lets keys already stored in the newer form pass.
QStringList NewerFunctionKeys(const QString &stored)
{
    QStringList keys;
    for (const FunctionKey &key : functionKeys) {
        if (key.older == stored)
            keys << key.newer;
    }
    return keys.isEmpty() ? QStringList(stored) : keys;
}

// The reverse direction has one result at most, taken from the first pair with this newer key.
// Functions without a pair keep their key.
QString OlderFunctionKey(const QString &function)
{
    const auto found = std::ranges::find(functionKeys, function, &FunctionKey::newer);
    return found == functionKeys.end() ? function : found->older;
}

// Being noreturn, it lets GetColumnValues end without a return value.
[[noreturn]] void RaiseNotImplemented()
{
    throw CVException(u"Nicht implementiert"_s);
}
} // namespace

TVakUserGroup::TVakUserGroup(TVakDbsBase &database, const TVakRecord &record) : TVakDatenSatz(userGroupTable)
{
    LoadFromRecord(database, record, true);
}

// The id is a fresh UUID in upper case. The name is not set here and is left to the caller.
TVakUserGroup::TVakUserGroup(TVakDbsBase &database, const QString &type) : TVakDatenSatz(userGroupTable)
{
    InitEmpty(database);
    SetFieldValue(userGroupTable, u"U_UGID"_s, QUuid::createUuid().toString().toUpper());
    SetFieldValue(userGroupTable, u"U_TYPE"_s, type);
}

QStringList TVakUserGroup::GetColumnValues(TVakDbsBase &, const TStuecklistenFelder &) const
{
    RaiseNotImplemented();
}

void TVakUserGroup::UpdateReferences(TVakDbsBase &)
{
    RaiseNotImplemented();
}

void TVakUserGroup::DeleteReferences(TVakDbsBase &)
{
    RaiseNotImplemented();
}

bool TVakUser::IsActive() const
{
    const TVakField inactive = GetRecord().FieldByName(u"U_INACTIVE"_s); // from data version 5.8 on
    // Without the column the field is unset, and the user counts as active.
    return !inactive || !inactive.GetAsBoolean();
}

// Only denials are stored, so allowing a function means removing its entry; allowing one that was
// not denied changes nothing.
void TVakGroup::SetRight(const QString &function, bool allowed)
{
    if (allowed)
        m_denied.erase(function);
    else
        m_denied.insert(function);
}

bool TVakGroup::IsAllowed(const QString &functionPath) const
{
    // Walks from the function up to its topmost parent: "Import\DataTypes\Pictures", then
    // "Import\DataTypes", then "Import". One denial on the way is enough to refuse. The loop must
    // end before a path without a backslash is cut, as lastIndexOf would give -1 there.
    for (QString path = functionPath;; path.truncate(path.lastIndexOf(u'\\'))) {
        if (!GetRight(path))
            return false;
        if (!path.contains(u'\\'))
            return true;
    }
}

void TVakGroup::AddMember(const TVakUser &user)
{
    if (!Contains(user))
        m_members << user.GetId();
}

void TVakGroup::Insert(TVakDbsBase &database, QStringList *warnings)
{
    const bool olderKeys = database.GetConfig().GetDataBaseVersion() < 4;
    // A set, because several newer keys can share an older one: "EditMenu\Modules" and
    // "Tools\Modul" both become "Tools\Baugruppe" and must give one row.
    std::set<QString> denied;
    for (const QString &function : m_denied)
        denied.insert(olderKeys ? OlderFunctionKey(function) : function);

    DbTransaction transaction(database);
    TVakUserGroup::Insert(database, warnings);
    // Members and rights are replaced as a whole: rows left from an earlier save go first, so that
    // removed members and lifted denials do not remain. All of it shares one transaction with the
    // group's own row.
    database.DeleteRecords(groupEntryTable, {u"G_GID"_s}, {GetId()});
    database.DeleteRecords(groupFuncTable, {u"F_UGID"_s}, {GetId()});
    for (const QString &member : m_members)
        database.InsertRecord(groupEntryTable, {{u"G_GID"_s, GetId()}, {u"G_UID"_s, member}}, warnings);
    for (const QString &function : denied) {
        database.InsertRecord(groupFuncTable, {{u"F_UGID"_s, GetId()}, {u"F_FID"_s, function}, {u"F_ALLOW"_s, u"0"_s}},
                              warnings);
    }
    transaction.Commit();
}

void TVakUserAdmin::Reload()
{
    if (LoadingBlocked || !m_dbs || !m_dbs->GetConnected())
        return;
    // Stays set if anything below throws, which makes HasRight refuse while rights are active. It
    // is cleared only after both lists are in place.
    m_unreadable = true;
    const bool hasUsers = m_dbs->GetConfig().GetDataBaseDescription()->HasTable(userGroupTable); // older ones do not
    m_rightsActive = hasUsers && m_dbs->GetConfig().ReadBool(u"PELMAR\\Rights\\Active"_s, false);
    // Both lists are read into locals first, so a failed read leaves the previous users and groups
    // together. Users are read even while rights are inactive; groups are then left empty.
    std::vector<TVakUser> users = hasUsers ? ReadUsers() : std::vector<TVakUser>();
    std::vector<TVakGroup> groups;
    if (m_rightsActive)
        groups = ReadGroups(users);
    // Pointers that the Find methods returned earlier become invalid here.
    m_users = std::move(users);
    m_groups = std::move(groups);
    m_unreadable = false;
}

std::vector<TVakUser> TVakUserAdmin::ReadUsers() const
{
    TVakRecords records;
    m_dbs->GetRecords(records, userGroupTable, {u"U_TYPE"_s}, {u"U"_s});
    std::vector<TVakUser> users;
    QSet<QString> names;
    for (const TVakRecord &record : records) {
        const TVakUser &user = users.emplace_back(*m_dbs, record);
        // Names are compared in upper case because FindUser ignores case: "Miller" and "MILLER"
        // would be two users that it cannot tell apart.
        const QString name = UpperCaseText(user.GetName());
        if (names.contains(name))
            throw CVException(u"Duplicate UserName"_s);
        names.insert(name);
    }
    return users;
}

std::vector<TVakGroup> TVakUserAdmin::ReadGroups(const std::vector<TVakUser> &users) const
{
    TVakRecords records;
    m_dbs->GetRecords(records, userGroupTable, {u"U_TYPE"_s}, {u"G"_s});
    TVakRecords administrators;
    m_dbs->GetRecords(administrators, userGroupTable, {u"U_TYPE"_s}, {u"A"_s});
    // Ordinary and administrator groups form one list sorted by name, so a name must be unique
    // across both kinds. FindGroup relies on that.
    records.AppendCopies(administrators);
    records.SortByFields({u"U_NAME"_s});

    std::vector<TVakGroup> groups;
    QSet<QString> names;
    for (const TVakRecord &record : records) {
        TVakGroup &group = groups.emplace_back(*m_dbs, record);
        if (names.contains(group.GetName()))
            throw CVException(u"Duplicate GroupName"_s);
        names.insert(group.GetName());

        TVakRecords entries;
        m_dbs->GetRecords(entries, groupEntryTable, {u"G_GID"_s}, {group.GetId()});
        // Goes through the known users rather than the entries, so an entry whose user does not
        // exist is dropped.
        for (const TVakUser &user : users) {
            if (entries.IndexOfValues({u"G_UID"_s}, {user.GetId()}) >= 0)
                group.AddMember(user);
        }
        TVakRecords functions;
        m_dbs->GetRecords(functions, groupFuncTable, {u"F_UGID"_s}, {group.GetId()});
        for (const TVakRecord &function : functions) {
            // Rows that allow something add nothing, since whatever is not denied is allowed.
            if (function.FieldByName(u"F_ALLOW"_s, true).GetAsInt64() != 0)
                continue;
            for (const QString &key : NewerFunctionKeys(function.Value(u"F_FID"_s)))
                group.SetRight(key, false);
        }
    }
    return groups;
}

bool TVakUserAdmin::HasRight(const QString &functionPath, const QString &userName) const
{
    if (!m_rightsActive)
        return true;
    // Must come before the test for empty groups: after a failed first load there are no groups,
    // and that test would allow everything.
    if (m_unreadable)
        return false;
    if (m_groups.empty())
        return true;
    const TVakUser *user = FindUser(userName.isEmpty() ? m_currentUser : userName);
    if (!user || !user->IsActive())
        return false;
    // One group that allows the function is enough, even if another group of the user denies it.
    // Somebody who is only in administrator groups has no rights until elevated mode is on.
    return std::ranges::any_of(m_groups, [&](const TVakGroup &group) {
        return (m_elevated || !group.IsAdministratorGroup()) && group.Contains(*user) && group.IsAllowed(functionPath);
    });
}

void TVakUserAdmin::SetElevatedMode(bool on, bool silent)
{
    const TVakUser *user = FindUser(m_currentUser);
    const bool isAdministrator = user && std::ranges::any_of(m_groups, [&](const TVakGroup &group) {
                                     return group.IsAdministratorGroup() && group.Contains(*user);
                                 });
    // Switching off works for everybody. Switching on needs a member of an administrator group, or
    // a mode that is already on and then stays on.
    m_elevated = on && (m_elevated || isAdministrator);
    if (!isAdministrator && !silent)
        ShowErrorMessage(TranslateText(u"!!Aktion nicht erlaubt"_s));
}

// The result points into m_users and holds until the next successful Reload.
const TVakUser *TVakUserAdmin::FindUser(const QString &name) const
{
    const auto found =
        std::ranges::find_if(m_users, [&](const TVakUser &user) { return SameTextNoCase(user.GetName(), name); });
    return found == m_users.end() ? nullptr : &*found;
}

const TVakUser *TVakUserAdmin::FindUserById(const QString &id) const
{
    const auto found = std::ranges::find(m_users, id, &TVakUser::GetId);
    return found == m_users.end() ? nullptr : &*found;
}

const TVakGroup *TVakUserAdmin::FindGroup(const QString &name) const
{
    // The list is filled only while rights are active; otherwise every name gives null.
    const auto found = std::ranges::find(m_groups, name, &TVakGroup::GetName);
    return found == m_groups.end() ? nullptr : &*found;
}

QString TVakUserAdmin::GetUserId(const QString &name) const
{
    const TVakUser *user = FindUser(name);
    return user ? user->GetId() : QString();
}
