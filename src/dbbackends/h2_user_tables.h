#pragma once

#include "dbbackends/entered_items.h"
#include "dbbackends/h2_backend.h"

// What users of a viewer enter in a medium, or in a catalogue that they cannot write: a database of its own, the place,
// stands for its tables.
//
// A medium that can be written holds the place, for all who use it, beside its data: it stays when those are made anew.
// For a write-protected one it lies in the user's own folder, for all its editions. Between these two nothing passes,
// but that a medium in which nobody has entered anything begins with what its user has in his own.
//
// The place of a catalogue lies in the user's own folder. At each opening it receives what has changed in the
// catalogue. Once that can be written, it receives what its user has changed in the place, and is used itself. For that
// the place also keeps all items as the catalogue had them the last time: what differs from them is the user's own.
//
// Works on the databases of the catalogue while they are opened.
class H2UserTables
{
public:
    explicit H2UserTables(TVakDbsDataBaseH2 &catalogue);

    // Which tables that are. To be called when the other databases are known, but not open yet.
    void Find();
    // To be called when they are open.
    void Open();

private:
    using Database = TVakDbsDataBaseH2::Database;

    bool PreparePlace(const QString &folder); // false when it cannot be written
    void BeginPlace();
    // Where there is no room for it, as on a full disk, the catalogue shows what it brings.
    void OpenPlace();
    static bool WantsNewFile(const Database &database, const QString &reason);
    // Gives its tables the structure that this catalogue describes.
    void Adapt();

    void Exchange();
    // Opens all, with a session of the place that sees both.
    void Link(bool writesCatalogue);
    void LinkTables(SqlSession &session, EnteredItems &items, const Database &other, const QString &place);
    // Whether there is something of the user's own, and the catalogue can take it.
    bool IsForCatalogue(const EnteredItems &items);
    void Receive(const EnteredItems &items);
    void GiveBack(EnteredItems &items);
    bool IsPlaceEmpty();
    void CopyOwn();
    void RenumberQuotations();

    Database &GetCatalogue(const QString &table) const
    {
        return m_catalogue.m_localTables.contains(table) ? m_catalogue.m_local : m_catalogue.m_data;
    }
    bool CanGiveBack(const QString &table) const { return !m_isMedium && !GetCatalogue(table).readOnly; }
    // Before a wait for another program, which may need what is open here. All are opened again when they are asked.
    void CloseAll();

    TVakDbsDataBaseH2 &m_catalogue;
    TVakConfig &m_config;
    Database &m_place;
    QSet<QString> &m_tables;
    const bool m_isMedium;
    const QString m_folder;  // of the place, in the user's own
    bool m_isShared = false; // the medium holds it
    std::unique_ptr<SqlSession> m_session;
    std::vector<EnteredItems> m_items;
    QStringList m_renumbered; // quotations
};
