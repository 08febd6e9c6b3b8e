#pragma once

#include "db/catalogue_db.h"
#include "dbbackends/entered_items.h"
#include "dbbackends/h2_backend.h"

#include "base/file_system.h"
#include "base/user_interaction.h"

// What users of a viewer enter where a catalogue or medium cannot be written: a database in their own folder stands for
// its tables. Baskets, quotations and notes that earlier versions kept elsewhere come there, too, and what was entered
// in a catalogue of several people goes into it as soon as it can be written.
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
    // For a catalogue on a server, which gets nothing of what was entered while it lay in write-protected files.
    static void TellOfWaiting(TVakConfig &config);

    // How another place was when a database received what it has from there. That database itself keeps it, so it is
    // right for each copy of the database and each backup.
    struct Received {
        QString place;
        QString files;    // their state; the number of the last one comes first
        QByteArray items; // that were there; see EnteredItems::Save
        QByteArray here;  // those that both had afterwards, with their numbers here

        qint64 GetNumber() const { return files.section(u'\n', 0, 0).toLongLong(); }
    };
    // For a medium that is made anew with the entries of its users. Else they would get back what they have ordered.
    static void CopyReceived(TVakDbs &source, TVakDbs &target);

private:
    using Database = TVakDbsDataBaseH2::Database;
    class Place;

    void OpenOwn();
    static bool WantsNewFile(const Database &database, const QString &reason);
    // Gives them the structure that this catalogue describes. New ones begin with the rows of the catalogue.
    void Update();
    bool IsUpToDate(const TVakDataBaseTable &table);
    void Widen(const TVakDataBaseTable &table);
    void CopyFromCatalogue(const TVakDataBaseTable &table);

    // Whose basket is this user's, of those that lie in a folder; empty when he has one.
    QString FindFormerUser(QStringList owners, const QString &folder);
    void TakeOverFormerBasket();
    void ClaimBasket(EnteredItems &entries, EnteredItems *before, const QString &folder);

    // Where else he can have entered something, also with earlier versions.
    QStringList GetPlaces();
    void TakeOverPlaces();
    void TakeOver(const QString &folder);
    std::vector<EnteredItems> ReadTaken();
    void TakeOverFromCatalogue();
    bool CanReceive() const;
    void GiveBack();
    // Asks once before others see what may have been meant for another catalogue.
    bool MayOthersSee(const QString &folder);

    QString GetCatalogueFolder() const { return UniExtractFileDir(m_config.GetMainConfigFile()); }
    Database &GetReceiver() const { return m_tables.isEmpty() ? m_catalogue.m_local : m_own; }
    Database &GetDatabaseOfCatalogue(const QString &table) const
    {
        return m_catalogue.m_localTables.contains(table) ? m_catalogue.m_local : m_catalogue.m_data;
    }
    // Before a wait for another program, which may need what is open here. All are opened again when they are asked.
    void CloseAll();
    EnteredItems Read(const EnteredItems::GetSession &sessionOf);
    EnteredItems ReadPresent();
    EnteredItems ReadCatalogue();
    static std::vector<Received> ReadReceived(SqlSession &session, const QString &place = {}); // else of all
    static void WriteReceived(SqlSession &session, const Received &received);
    static void MakeReceived(SqlSession &session);
    static std::optional<Received> FindReceived(SqlSession &session, const QString &place);
    int CountNew(const ItemsChange &change);
    void Write(const ItemsChange &change, const std::vector<Received> &received);

    TVakDbsDataBaseH2 &m_catalogue;
    TVakConfig &m_config;
    Database &m_own;
    QSet<QString> &m_tables;
    const bool m_isMedium;
    const QString m_mediumFolder; // of the user, for all editions
    const QString m_folder;       // for what he enters here
    QStringList m_renumbered;     // quotations
    std::optional<TMsgDlgBtn> m_answer;
};
