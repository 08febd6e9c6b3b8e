#pragma once

#include "base/path_map.h"
#include "base/user_interaction.h"
#include "config/config_facade.h"
#include "dbbackends/entered_items.h"
#include "dbbackends/h2_backend.h"

#include <QDeadlineTimer>
#include <list>

// Where the tables lie that users of a viewer fill. A catalogue that can be written holds them itself; a medium in its
// folder Entries, which comes with the first entry.
//
// What somebody enters who may only read these lies in a file of his own, one for all copies and editions of the
// catalogue. It also holds what others have entered in the copy that he uses, so the program works with one database.
// Whoever opens the file finds this copy in it: theirs is exchanged, his own stays.
//
// Others see nothing of it before he says so. He is asked where he may write, and goes on there with all others. They
// get what was entered in the former edition, too, when that lies beside this one and one of them agrees.
class H2UserTables
{
public:
    static bool IsViewer(TVakConfig &config) // who has own settings, too
    {
        return config.GetFileNameForKey(u"USER"_s) != config.GetMainConfigFile();
    }

    explicit H2UserTables(TVakDbsDataBaseH2 &catalogue);

    // To be called before a table is used: it can lie elsewhere than before, also while the catalogue is open.
    void Find(const QString &table, bool write);
    // To be called when the user's own file was opened. Another window can have left another copy in it.
    void Show();
    // Whether databases are being joined: then none gives way.
    bool IsJoining() const { return m_isJoining; }
    // Whether the table will be joined with another one, whose users go on meanwhile.
    bool IsWaiting(const QString &table) const { return m_isBehind || &m_catalogue.DatabaseOf(table) == &m_place; }

private:
    using Database = TVakDbsDataBaseH2::Database;
    struct Former; // the edition before this one

    static QString GetFile(const Database &database) { return database.folder + u'\\' + database.name + u".mv.db"_s; }
    static QString GetTime(const Database &one) { return QString::number(FileStamp::Of(GetFile(one)).modified); }
    // Where those who can write it have the table.
    Database &GetShared(const QString &table) const;
    std::vector<Database *> ListShared() const
    {
        return m_entries.lock ? std::vector{&m_entries} : std::vector{&m_catalogue.m_local, &m_catalogue.m_data};
    }
    bool LacksEntries(const QString &table) const // the medium can be written, but nobody has
    {
        return m_isMedium && !m_entries.lock && !GetShared(table).readOnly;
    }
    void FindFile(Database &database); // gives it a lock when it is there
    void OfferNewFile(Database &database, const std::exception &reason);
    void Make(Database &database);
    // Gives its tables the structure that this catalogue describes.
    void Adapt(Database &database);

    QString GetState() const;
    void GiveOwn(const QString &table);
    void TakeFromFormer(const QString &table);
    std::shared_ptr<Former> FindFormer();
    void VisitFormer(Former &former, const std::function<void(Database &shared, Database &there)> &visit);
    bool HasNews(Former &former);
    // The first ones are EnteredItems::Peer.
    enum class Way { Show, ShowFormer, TakeFormer, TakeNewFormer, Give, GiveBaskets };
    // Those tables that lie in the shared database here.
    void Join(const Database &here, const Database &there, const Database &shared, Way way = Way::Show);
    bool LinkTables(SqlSession &session, const EnteredItems &items, const Database &other) const; // false: it lacks one
    // A table or select of the other database, which works it out by itself.
    QString Link(SqlSession &session, const QString &name, const Database &other, const QString &select) const;
    QString GetPath() const { return PathMap::ToNative(m_catalogue.m_data.folder); }
    TMsgDlgBtn Ask(const QString &question, const QString &entries);
    void CloseAll();
    void TellFailure(const Database &database, const std::exception &reason);
    void Tell();

    TVakDbsDataBaseH2 &m_catalogue;
    TVakConfig &m_config;
    Database &m_place;
    Database &m_entries;
    const bool m_isMedium;
    QStringList m_tables;
    QSet<QString> m_unreadable;            // files
    QDeadlineTimer m_nextLook;             // at where the tables lie, when they are only read
    std::optional<QStringList> m_readOnly; // tables
    std::shared_ptr<Former> m_former;      // which he sees, too, because those who may write here do not go on with it
    QString m_state;                       // of this copy, as his own file shows it
    bool m_isBusy = false;
    bool m_isJoining = false;
    bool m_isTold = false;   // that only he sees what he enters
    bool m_isBehind = false; // nobody has taken over what was entered in the former edition
    QString m_ownNews;       // when he has entered the last of what others here lack
    QString m_ownBasket;     // the same for what nobody else sees
    QStringList m_copies;    // names of what others have changed, too
    QString m_news;          // for the user, once nobody waits
};
