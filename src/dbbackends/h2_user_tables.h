#pragma once

#include "base/path_map.h"
#include "dbbackends/entered_items.h"
#include "dbbackends/h2_backend.h"

#include <QDeadlineTimer>
#include <list>

// Where the tables lie that users of a viewer fill. A catalogue that can be written holds them itself; a medium in its
// folder Entries, which comes with the first entry.
//
// Who may only read these has a place in his own folder, which comes with his first entry. It holds all that he sees
// and, beside each table, that as he received it: what differs is his own. At each opening the place receives what has
// changed in the catalogue. Once he may write, the catalogue receives what is his own, and the place goes.
//
// Every copy has a place of its own, but all discs share one. Nobody can tell for certain which copy is which, so what
// somebody has entered in one stays there for him whatever comes, and others receive it as well. A copy at the path of
// another one does so by itself, as it mostly is the next edition or a backup. Elsewhere, or where others would see it,
// he is asked.
//
// Each place knows what its user has ever had there or received from another one, as keys with their states. So nothing
// comes twice, and nothing comes back that he has changed or deleted anywhere, in whatever order he uses the copies.
class H2UserTables
{
public:
    static bool IsViewer(TVakConfig &config);

    explicit H2UserTables(TVakDbsDataBaseH2 &catalogue);

    // To be called before a table is used: it can lie elsewhere than before, also while the catalogue is open.
    void Find(const QString &table, bool write);
    // Whether it is in a place of which the catalogue will receive it.
    bool IsWaiting(const QString &table) const;

private:
    using Database = TVakDbsDataBaseH2::Database;

    static QString GetFile(const Database &database) { return database.folder + u'\\' + database.name + u".mv.db"_s; }
    // Where those who can write it have the table.
    Database &GetShared(const QString &table) const;
    bool IsDisc() const;
    bool IsAllReadOnly() const;
    QString GetPath() const { return PathMap::ToNative(m_catalogue.m_data.folder); }
    bool LacksEntries(const QString &table) const; // the medium can be written, but nobody has
    // Gives those a lock that are there.
    void FindFiles();
    void FindFile(Database &database);
    void OfferNewFile(Database &database, const std::exception &reason);

    void Make(Database &database);
    void NotePath() const;
    QStringList ChooseOthers();
    bool HasNews(const QString &folder);
    void Exchange(const QString &table, const QStringList &others);
    void Join(std::list<Database> &places); // of other copies
    void JoinItems(SqlSession &session, const EnteredItems &items);
    // Gives its tables the structure that this catalogue describes.
    void Adapt(Database &database);
    // What has changed where the tables are shared.
    void Receive(const Database &target);
    void ReceiveItems(SqlSession &session, const EnteredItems &items, const QString &states);
    void GiveBack();
    void DeletePlace();
    bool Link(SqlSession &session, EnteredItems &items, const Database &other, bool write = true) const;
    QString LinkSelect(SqlSession &session, const Database &other, const QString &select) const;
    void CloseAll();
    auto Hold() // nothing gives way until the end
    {
        m_catalogue.StartTransaction();
        return qScopeGuard([this] {
            CloseAll();
            m_catalogue.RollbackTransaction();
        });
    }
    void Tell();

    TVakDbsDataBaseH2 &m_catalogue;
    TVakConfig &m_config;
    Database &m_place;
    Database &m_entries;
    const bool m_isMedium;
    QStringList m_tables;
    QSet<QString> m_unreadable; // files
    QDeadlineTimer m_nextLook;  // at where the tables lie, when they are only read
    bool m_isBusy = false;
    bool m_isReceived = false;
    QStringList m_copies; // names of what others have changed, too
    QString m_news;       // for the user, once nobody waits
};
