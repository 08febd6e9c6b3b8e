#pragma once

#include "dbbackends/entered_items.h"
#include "dbbackends/h2_backend.h"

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

private:
    using Database = TVakDbsDataBaseH2::Database;
    class Place;
    class TakenOver;

    void OpenOwn();
    static bool WantsNewFile(const Database &database, const QString &reason);
    // Gives them the structure that this catalogue describes. New ones begin with the rows of the catalogue.
    void Update();
    bool IsUpToDate(const TVakDataBaseTable &table);
    void Widen(const TVakDataBaseTable &table);
    void CopyFromCatalogue(const TVakDataBaseTable &table);
    // What the place has then is no news for the catalogue later.
    void RememberBeginning(bool isNew);

    // Whose basket is this user's, of those that lie in a folder; empty when he has one.
    QString FindFormerUser(QStringList owners, const QString &folder);
    void TakeOverFormerBasket();
    void ClaimBasket(EnteredItems &entries, EnteredItems *before, const QString &folder);

    // Where earlier versions kept what he has entered.
    QStringList GetFormerPlaces();
    void TakeOverPlaces();
    void TakeOver(const QString &folder);
    // These ask before others see what may have been meant for another catalogue.
    void GiveBack();
    TMsgDlgBtn GiveBackEntries();
    TMsgDlgBtn OfferPlaces();

    Database &GetDatabaseOfCatalogue(const QString &table) const
    {
        return m_catalogue.m_localTables.contains(table) ? m_catalogue.m_local : m_catalogue.m_data;
    }
    // Before a wait for another program, which may need what is open here. All are opened again when they are asked.
    void CloseAll();
    EnteredItems Read(const Database &database);
    EnteredItems ReadPresent();
    int CountNew(const ItemsChange &change);
    void Write(const ItemsChange &change);

    TVakDbsDataBaseH2 &m_catalogue;
    TVakConfig &m_config;
    Database &m_own;
    QSet<QString> &m_tables;
    const bool m_isMedium;
    const QString m_mediumFolder; // of the user, for all editions
    const QString m_folder;       // for what he enters here
    QStringList m_renumbered;     // quotations
};
