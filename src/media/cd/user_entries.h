#pragma once

#include "media/copy/catalogue_copy.h"

// What users have entered in a medium: baskets, quotations, addresses and notes. They are all that cannot be made again
// from the author's catalogue.
class UserEntries
{
public:
    // Those of the medium in the folder, also when it is being made again. Raises CVException, with a text for people,
    // when they cannot be read.
    static std::unique_ptr<UserEntries> Find(const QString &mediumFolder);
    // Of the catalogue in the folder; none without it.
    explicit UserEntries(const QString &folder);
    ~UserEntries() { m_database.SetConnected(false); }
    Q_DISABLE_COPY_MOVE(UserEntries)

    // For people: what there is and how much; empty when there is nothing.
    const QString &GetSummary() const { return m_summary; }
    // Within the transaction of the target, which must have no such rows yet.
    void CopyTo(IVakDbCopy &target);

    // While a medium is made again they are set aside in its folder, where they outlive a run that fails.
    static QString GetAsideFolder(const QString &mediumFolder) { return mediumFolder + "\\Eingaben"_L1; }
    // Removes the data of the medium in one step, so that nobody who has it open enters anything behind what is kept.
    // After an exception they are still there.
    static void TakeData(const QString &mediumFolder, bool areKept);
    static void DeleteAside(const QString &mediumFolder);

private:
    void CopyTo(const QString &folder);

    const QString m_folder;
    TVakConfigExe m_config;
    TVakDbsExe m_database;
    QString m_summary;
};
