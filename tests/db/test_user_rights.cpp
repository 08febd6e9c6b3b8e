/*
 * Checks which functions a user may use, as it follows from his groups, from the functions above
 * the one asked for and from elevated mode. The fixture shares one database and one configuration
 * between the tests' helpers and the TVakUserAdmin. Users and groups are stored first, then Reload
 * is called, and then rights are asked for.
 */
#include "db/user_rights.h"

#include "support/catalogue/test_catalogue.h"
#include "support/scripted_user.h"

namespace
{
struct UserRights : testing::Test, TestCatalogue {
    UserRights()
    {
        config.WriteBool(u"PELMAR\\Rights\\Active"_s, true);
        admin.SetDbs(&database);
        // The case differs from the stored Firma\Anna on purpose: user names are compared without
        // regard to it.
        admin.SetCurrentUser(u"FIRMA\\anna"_s);
    }

    TVakUser AddUser(const QString &name)
    {
        TVakUser user(database);
        user.SetFieldValue(u"USERGROUP"_s, u"U_NAME"_s, name);
        user.Insert(database, nullptr);
        return user;
    }
    void AddGroup(const QString &name, const TVakUser &member, const QStringList &denied, bool administrators = false)
    {
        TVakGroup group(database, administrators);
        group.SetFieldValue(u"USERGROUP"_s, u"U_NAME"_s, name);
        group.AddMember(member);
        for (const QString &function : denied)
            group.SetRight(function, false);
        group.Insert(database, nullptr);
    }
    // Writes the row past TVakGroup, so that a key can be stored in its older spelling. The group
    // must have been loaded by Reload before, because its number is looked up in admin.
    void Deny(const QString &group, const QString &storedFunction)
    {
        database.InsertRecord(
            u"GROUPFUNC"_s,
            {{u"F_UGID"_s, admin.FindGroup(group)->GetId()}, {u"F_FID"_s, storedFunction}, {u"F_ALLOW"_s, u"0"_s}},
            nullptr);
    }

    TVakUserAdmin admin;
};
} // namespace

TEST_F(UserRights, FollowGroupsAndTheFunctionsAbove)
{
    const TVakUser anna = AddUser(u"Firma\\Anna"_s);
    TVakUser berta = AddUser(u"berta"_s);
    admin.Reload();
    EXPECT_TRUE(admin.HasRight(u"Reports"_s)) << "there is no group yet";

    AddGroup(u"Leser"_s, anna, {u"Reports\\Edit"_s, u"Import"_s});
    AddGroup(u"Berichte"_s, berta, {u"Reports"_s});
    admin.Reload();
    EXPECT_TRUE(admin.HasRight(u"Reports\\Start"_s));
    EXPECT_FALSE(admin.HasRight(u"Reports\\Edit"_s));
    // A denied function takes all below it along: Import is denied, so Import\DataTypes\Pictures
    // is too. In the other direction nothing happens: Reports\Edit is denied, yet Reports\Start
    // stays allowed.
    EXPECT_FALSE(admin.HasRight(u"Import\\DataTypes\\Pictures"_s));
    EXPECT_FALSE(admin.HasRight(u"Reports\\Start"_s, u"BERTA"_s));
    EXPECT_TRUE(admin.HasRight(u"Import"_s, u"berta"_s));
    // As soon as there are groups, a user who is not stored has no rights.
    EXPECT_FALSE(admin.HasRight(u"Import"_s, u"carla"_s));

    berta.SetFieldValue(u"USERGROUP"_s, u"U_INACTIVE"_s, u"1"_s);
    berta.Update(database, nullptr);
    admin.Reload();
    EXPECT_FALSE(admin.HasRight(u"Import"_s, u"berta"_s));

    config.WriteBool(u"PELMAR\\Rights\\Active"_s, false);
    admin.Reload();
    EXPECT_TRUE(admin.HasRight(u"Import"_s, u"berta"_s));
}

TEST_F(UserRights, OfAdministratorsCountInElevatedMode)
{
    const TVakUser anna = AddUser(u"Firma\\Anna"_s);
    AddGroup(u"Leser"_s, anna, {u"Import"_s});
    AddGroup(u"Verwalter"_s, anna, {}, true);
    admin.Reload();
    EXPECT_FALSE(admin.HasRight(u"Import"_s));
    admin.SetElevatedMode(true);
    // One group that allows a function is enough, but a group of administrators counts in elevated
    // mode only.
    EXPECT_TRUE(admin.HasRight(u"Import"_s));
    admin.SetElevatedMode(false);
    EXPECT_FALSE(admin.HasRight(u"Import"_s));

    AddGroup(u"Gäste"_s, AddUser(u"berta"_s), {u"Import"_s});
    admin.Reload();
    admin.SetCurrentUser(u"berta"_s);
    ScriptedUser user;
    // One message is scripted for two refused calls; the second passes true and has to stay
    // silent.
    user.Expect(u"Aktion nicht erlaubt"_s);
    admin.SetElevatedMode(true);
    admin.SetElevatedMode(true, true);
    EXPECT_FALSE(admin.GetElevatedMode());
}

TEST_F(UserRights, AllowNothingWhileTheyCannotBeRead)
{
    const TVakUser anna = AddUser(u"Firma\\Anna"_s);
    admin.Reload();
    EXPECT_TRUE(admin.HasRight(u"Import"_s));
    // The name differs from the first one in case only, so Reload finds the same user twice and
    // throws. The rights loaded before must not live on after that.
    const TVakUser again = AddUser(u"firma\\anna"_s);
    EXPECT_THROW(admin.Reload(), CVException);
    EXPECT_FALSE(admin.HasRight(u"Import"_s));

    database.DeleteRecords(u"USERGROUP"_s, {u"U_UGID"_s}, {again.GetId()});
    admin.Reload();
    EXPECT_TRUE(admin.HasRight(u"Import"_s));
}

TEST_F(UserRights, UnderstandTheKeysOfOlderCatalogues)
{
    const TVakUser anna = AddUser(u"Firma\\Anna"_s);
    AddGroup(u"Leser"_s, anna, {});
    admin.Reload();
    Deny(u"Leser"_s, u"Extras\\Benutzerverwaltung"_s);
    Deny(u"Leser"_s, u"Tools\\Baugruppe"_s);
    admin.Reload();
    EXPECT_FALSE(admin.HasRight(u"Configuration\\UserManagement"_s));
    // One function became two; neither may come back.
    EXPECT_FALSE(admin.HasRight(u"EditMenu\\Modules"_s));
    EXPECT_FALSE(admin.HasRight(u"Tools\\Modul"_s));
    EXPECT_TRUE(admin.HasRight(u"Tools"_s));

    config.SetDataBaseVersion(3.9);
    AddGroup(u"Alte"_s, AddUser(u"berta"_s), {u"EditMenu\\Modules"_s, u"Tools\\Modul"_s});
    admin.Reload();
    // In a catalogue of this version both new functions are written back under their one older
    // key, from which the two denials are read again.
    EXPECT_TRUE(database.RecordExists(u"GROUPFUNC"_s, {u"F_UGID"_s, u"F_FID"_s},
                                      {admin.FindGroup(u"Alte"_s)->GetId(), u"Tools\\Baugruppe"_s}));
    EXPECT_FALSE(admin.HasRight(u"Tools\\Modul"_s, u"berta"_s));

    config.SetDataBaseVersion(3.2); // knows no users
    admin.Reload();
    // The stored denial is still there, but without users in the catalogue everything is allowed.
    EXPECT_TRUE(admin.HasRight(u"Tools\\Modul"_s, u"berta"_s));
}
