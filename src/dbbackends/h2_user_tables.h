#pragma once

#include "base/path_map.h"
#include "config/config_facade.h"
#include "dbbackends/entered_items.h"
#include "dbbackends/h2_backend.h"

#include <QDeadlineTimer>

// Where lies what users of a viewer enter? Each item in one of two drawers:
// - that of all: the catalogue itself, or the folder Entries of a medium, which comes with the first entry;
// - his own: a file in his folder, one for all copies and editions of the catalogue, which only he sees.
// New things go into that of all where he may write it, else into his own; his settings and, unless all have one, his
// basket always lie there. He sees both drawers together, but only one basket, and changes and deletes an item where it
// lies.
class H2UserTables
{
    using Database = TVakDbsDataBaseH2::Database;

public:
    static bool IsViewer(TVakConfig &config) // who has own settings, too
    {
        return config.GetFileNameForKey(u"USER"_s) != config.GetMainConfigFile();
    }

    explicit H2UserTables(TVakDbsDataBaseH2 &catalogue);

    // To be called before a table is used: its drawers can come and go, also while the catalogue is open. The catalogue
    // then knows the one for new rows.
    void Find(const QString &table, bool write);
    const EnteredItems *FindItems(const QString &table) const; // null for other tables
    Database &GetShared(const QString &table) const;           // the drawer of all
    // The drawer for a new row. A part of an item, such as a position of a quotation, goes where that lies.
    Database *GetDrawer(const QString &table, const TVakRecord &row);
    // Whether there is something in his own drawer that is shown together with what all have.
    bool ShowsBoth(const QString &table) const { return m_shown.contains(table); }
    // In a database in memory: the table with the rows that he sees.
    void Show(SqlSession &sheet, const QString &table);
    // Whether his own drawer has such a row.
    bool HasOwn(const QString &table, const QString &where, const QStringList &values) const
    {
        return m_own.lock && HasRows(m_own, table, where, values);
    }
    bool HasRows(Database &database, const QString &table, const QString &where, const QStringList &values) const;

    // After something new was entered: the first time, he should know when only he sees it.
    void TellDrawer(const QString &table);
    void TellNews(); // once no transaction keeps others waiting
    // Takes over what people have entered in another edition, see EnteredItems.
    bool AddEntries(const QString &projectFile, QStringList *different);
    // Once the file of all is locked: whoever writes gives it the name that belongs to its folder. True when it has
    // another name now, and must be locked again.
    bool FollowEntries(bool write);
    // Whether databases are being joined: then none gives way.
    bool IsJoining() const { return m_isJoining; }

private:
    static QString GetFile(const Database &database) { return database.folder + u'\\' + database.name + u".mv.db"_s; }
    QString GetPath() const { return PathMap::ToNative(m_catalogue.m_data.folder); }
    bool IsOwn(const QString &table) const { return FindItems(table)->IsOfOneUser() || GetShared(table).readOnly; }
    bool LacksEntries(const QString &table) const; // the medium can be written, but nobody has
    // In a folder Entries. All use the first, which all can use: that which belongs there, else the oldest. Others have
    // come with a medium that was copied over this one, and are added by whoever may write; until then readers use the
    // one that was changed last. Links can lead to what only one user may see.
    static QStringList FindEntries(const QString &folder);
    // Of the one that belongs there: when the folder was made. So what is copied over it from another one replaces
    // nothing.
    static QString GetNameOfFolder(const QString &folder, const QString &otherwise);
    void FindFile(Database &database); // gives it a lock when it is there
    void OfferNewFile(Database &database, const std::exception &reason);
    void Make(Database &database, const std::function<void(Database *made)> &fill);
    // Gives its tables the structure that this catalogue describes.
    void Adapt(Database &database);
    void Link(SqlSession &session, const QString &prefix, const EnteredItems &items, const Database &other,
              bool inMemory = false) const;
    bool TakeOver(const EnteredItems &items, Database &database, Database &other, QStringList *different);
    // What has come with a medium that was copied over this one; when nobody has entered anything, what the user wants.
    void AddOthers();
    bool ReadEdition(TVakConfig &other, const QString &projectFile) const; // false: it is none
    void CloseAll();

    TVakDbsDataBaseH2 &m_catalogue;
    TVakConfig &m_config;
    Database &m_own;
    Database &m_entries;
    bool m_isMedium;
    const std::vector<EnteredItems> m_items;
    QSet<QString> m_shown;      // tables, see ShowsBoth
    QSet<QString> m_unreadable; // files
    QDeadlineTimer m_nextLook;  // at where the tables lie, when they are only read
    bool m_hasOffered = false;  // other editions
    bool m_isBusy = false;
    bool m_isJoining = false;
    QString m_news; // for the user
};
