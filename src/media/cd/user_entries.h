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
    // Into a finished medium, which has none yet.
    void AddTo(TVakCopyToDb &medium);

    // While a medium is made again, or exchanged for the new one, its data lie in a folder beside them, which the
    // constructor takes. They go there in one step, so that nobody who has it open enters anything behind what is kept.
    // After an exception they are still where they were. Nothing happens when a run that failed has left some there.
    static void MoveDataAside(const QString &mediumFolder);
    static bool MoveDataBack(const QString &mediumFolder);
    static QString GetFormerFolder(const QString &mediumFolder);
    // Keeps only the entries of them, in a folder where they outlive a run that fails.
    static void KeepAside(const QString &mediumFolder);
    static QString GetAsideFolder(const QString &mediumFolder) { return mediumFolder + "\\Eingaben"_L1; }
    static void DeleteAside(const QString &mediumFolder);
    static QStringList ListAsideFolders(const QString &mediumFolder);

private:
    void CopyTo(const QString &folder);
    void CopyRows(IVakDbCopy &target);

    const QString m_folder;
    TVakConfigExe m_config;
    TVakDbsExe m_database;
    QString m_summary;
};
