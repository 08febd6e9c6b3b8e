#pragma once

#include "base/path_map.h"
#include "base/user_interaction.h"
#include "config/config_facade.h"
#include "dbbackends/entered_items.h"
#include "dbbackends/h2_backend.h"

#include <QDeadlineTimer>

// Where the tables lie that users of a viewer fill. A catalogue that can be written holds them itself; a medium in its
// folder Entries, which comes with the first entry.
//
// What somebody enters who may only read these lies in a file of his own, one for all copies and editions of the
// catalogue, and so does what nobody else needs, such as his basket. The file holds nothing else: he sees it together
// with what others enter, see EnteredItems, and they see nothing of it before he says so. He is asked where he may
// write, and goes on there with all others.
class H2UserTables
{
    using Database = TVakDbsDataBaseH2::Database;

public:
    static bool IsViewer(TVakConfig &config) // who has own settings, too
    {
        return config.GetFileNameForKey(u"USER"_s) != config.GetMainConfigFile();
    }

    explicit H2UserTables(TVakDbsDataBaseH2 &catalogue);

    // To be called before a table is used: it can lie elsewhere than before, also while the catalogue is open.
    void Find(const QString &table, bool write);
    const EnteredItems *FindItems(const QString &table) const; // null for other tables
    // Makes a table in a database in memory that shows his own rows and those of the others.
    void Show(SqlSession &sheet, const QString &table);
    // Before rows are changed: his own file gets all of the items that are selected, once with each row of values.
    void TakeOver(SqlSession &sheet, const EnteredItems &kind, const QString &items, std::span<const QStringList> rows);
    // Where those who can write it have the table.
    Database &GetShared(const QString &table) const;
    // Adds what people have entered in another edition, and is missing here. False when nothing is.
    bool AddEntries(const QString &projectFile);
    // Whether databases are being joined: then none gives way.
    bool IsJoining() const { return m_isJoining; }
    // Whether only he sees what he enters: others can use the same numbers meanwhile.
    bool IsWaiting(const QString &table) const { return GetShared(table).readOnly; }

private:
    static QString GetFile(const Database &database) { return database.folder + u'\\' + database.name + u".mv.db"_s; }
    bool IsOwn(const QString &table) const { return FindItems(table)->IsOfOneUser() || GetShared(table).readOnly; }
    bool LacksEntries(const QString &table) const // the medium can be written, but nobody has
    {
        return m_isMedium && !m_entries.lock && !GetShared(table).readOnly;
    }
    void FindFile(Database &database); // gives it a lock when it is there
    void OfferNewFile(Database &database, const std::exception &reason);
    void Make(Database &database, const std::function<void(Database *made)> &fill = {});
    // Gives its tables the structure that this catalogue describes.
    void Adapt(Database &database);
    void LinkBoth(SqlSession &sheet, const EnteredItems &items) const;
    void Link(SqlSession &session, const QString &prefix, const EnteredItems &items, const Database &other,
              bool inMemory = false) const;
    std::unique_ptr<SqlSession> OpenWith(const EnteredItems &items, Database &shared, Database &other);
    void Give();
    QString GetPath() const { return PathMap::ToNative(m_catalogue.m_data.folder); }
    TMsgDlgBtn AskToGive(const QString &news);
    void OfferEditions();
    bool ReadEdition(TVakConfig &other, const QString &projectFile) const; // false: it is none
    void CloseAll();
    void TellFailure(const Database &database, const std::exception &reason);

    TVakDbsDataBaseH2 &m_catalogue;
    TVakConfig &m_config;
    Database &m_place;
    Database &m_entries;
    bool m_isMedium;
    const std::vector<EnteredItems> m_items;
    QSet<QString> m_unreadable;       // files
    QDeadlineTimer m_nextLook;        // at where the tables lie, when they are only read
    std::optional<QStringList> m_own; // kinds of items
    bool m_isBusy = false;
    bool m_isJoining = false;
    bool m_isTold = false; // that only he sees what he enters
    QString m_news;        // for the user, once nobody waits
};
