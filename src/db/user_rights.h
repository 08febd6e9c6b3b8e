#pragma once

#include "db/data_record.h"

#include <set>

class TVakDbs;

// A catalogue can say who works with it and what groups of users may not do. Functions are named by paths such as
// "Reports\Edit"; who may not do "Reports" may do nothing below it.

// A row of the table USERGROUP.
class TVakUserGroup : public TVakDatenSatz
{
public:
    QString GetId() const { return GetValue(GetTableName(), u"U_UGID"_s); }
    QString GetName() const { return GetValue(GetTableName(), u"U_NAME"_s); }

    bool IsValidKeyValue(const QString &, const QString &) const override { return true; }
    bool IsReferenced(TVakDbsBase &) const override { return false; }
    // Raises CVException, as updating and deleting references do.
    QStringList GetColumnValues(TVakDbsBase &database, const TStuecklistenFelder &columns) const override;

protected:
    TVakUserGroup(TVakDbsBase &database, const TVakRecord &record);
    // A new one. type is "U" for a user, "G" for a group and "A" for one of administrators.
    TVakUserGroup(TVakDbsBase &database, const QString &type);

    void UpdateReferences(TVakDbsBase &database) override;
    void DeleteReferences(TVakDbsBase &database) override;
};

class TVakUser : public TVakUserGroup
{
public:
    explicit TVakUser(TVakDbsBase &database) : TVakUserGroup(database, u"U"_s) {}
    TVakUser(TVakDbsBase &database, const TVakRecord &record) : TVakUserGroup(database, record) {}

    bool IsActive() const;
};

class TVakGroup : public TVakUserGroup
{
public:
    TVakGroup(TVakDbsBase &database, bool administrators) : TVakUserGroup(database, administrators ? u"A"_s : u"G"_s) {}
    // Without members and rights.
    TVakGroup(TVakDbsBase &database, const TVakRecord &record) : TVakUserGroup(database, record) {}

    bool IsAdministratorGroup() const { return GetValue(GetTableName(), u"U_TYPE"_s) == "A"_L1; }

    // Everything is allowed that is not denied.
    void SetRight(const QString &function, bool allowed);
    bool GetRight(const QString &function) const { return !m_denied.contains(function); }
    // Also looks at the functions above.
    bool IsAllowed(const QString &functionPath) const;

    void AddMember(const TVakUser &user);
    bool Contains(const TVakUser &user) const { return m_members.contains(user.GetId()); }
    const QStringList &GetMembers() const { return m_members; } // their ids

    // With members and rights.
    void Insert(TVakDbsBase &database, QStringList *warnings) override;

private:
    QStringList m_members;
    std::set<QString> m_denied;
};

// Tells what the current user may do.
class TVakUserAdmin
{
public:
    void SetDbs(TVakDbs *dbs) { m_dbs = dbs; } // not owned
    void SetCurrentUser(const QString &name) { m_currentUser = name; }
    const QString &GetCurrentUser() const { return m_currentUser; }
    bool LoadingBlocked = false;

    // To be called whenever the database may have changed; without a connection all stays as it was. When users and
    // groups cannot be read it raises, and with active rights nothing is allowed until a later call succeeds.
    void Reload();

    // An empty name is the current user. Everything is allowed while rights are not active and while there is no group.
    // A user must be active and in a group that may do it.
    bool HasRight(const QString &functionPath, const QString &userName = {}) const;
    bool GetRightsActive() const { return m_rightsActive; }

    // The rights of administrator groups count only in this mode. It can be switched on for their members alone; for
    // others a message says so unless the call is silent.
    void SetElevatedMode(bool on, bool silent = false);
    bool GetElevatedMode() const { return m_elevated; }

    // Names of users are compared without regard to case, those of groups exactly. Null when there is none.
    const TVakUser *FindUser(const QString &name) const;
    const TVakUser *FindUserById(const QString &id) const;
    const TVakGroup *FindGroup(const QString &name) const;
    QString GetUserId(const QString &name) const; // empty when there is no such user
    QString GetCurrentUserId() const { return GetUserId(m_currentUser); }
    const std::vector<TVakUser> &GetUsers() const { return m_users; }
    const std::vector<TVakGroup> &GetGroups() const { return m_groups; }

private:
    std::vector<TVakUser> ReadUsers() const;
    std::vector<TVakGroup> ReadGroups(const std::vector<TVakUser> &users) const;

    TVakDbs *m_dbs = nullptr;
    std::vector<TVakUser> m_users;
    std::vector<TVakGroup> m_groups;
    QString m_currentUser;
    bool m_rightsActive = false;
    bool m_unreadable = false;
    bool m_elevated = false;
};
