#pragma once

#include "base/logged_run.h"
#include "base/shared_file.h"
#include "db/catalogue_db.h"
#include "db/plugin_filter.h"
#include "media/transfer/web_client.h"
#include "media/updates/update_plan.h"
#include "media/xml/xml_import.h"

// Below the import folder, where the course of earlier runs is kept.
inline const QString UpdateLogFolder = u"updateLog"_s;

// What updates bring, one bit for each type of update.
enum SelectedKind : quint8 {
    ukData = 1,
    ukPrices = 2,
    ukSync = 4,
    ukProgram = 8,
    ukConfiguration = 16,
    ukDocuments = 32
};
Q_DECLARE_FLAGS(SelectedKinds, SelectedKind)
Q_DECLARE_OPERATORS_FOR_FLAGS(SelectedKinds)

enum class UpdateListState {
    NotFetched, // it could not be had from where the catalogue gets its updates, or the user has cancelled
    WrongFormat,
    Read
};

// Fetches the published updates of a catalogue and installs them: data, prices, documents, configuration and programs.
//
//     TBrannokUpdateImporter importer(database, report);
//     if (importer.FetchUpdateList() == UpdateListState::Read)
//         importer.RunUpdates(importer.GetApplicableUpdates());
//
// An update is installed as a whole and then recorded in the catalogue's configuration. One that fails, or that is
// interrupted at any moment, is not recorded and can be installed again; the run ends with it.
class TVakStandardUpdateImporter
{
public:
    // What is given must live as long. Cancelling the report stops a run. The hooks are the customer's code, or null.
    TVakStandardUpdateImporter(TVakDbs &database, RunReport &report, TPluginApiWrapper *hooks = GetFilterWrapper());
    virtual ~TVakStandardUpdateImporter();
    Q_DISABLE_COPY(TVakStandardUpdateImporter)

    // With the list and the archives, in place of the configured server. Can name environment variables as %NAME%.
    QString OfflineFolder;
    // Nobody is there: messages and questions about the list go to the report, and no reports are shown.
    bool Batch = false;
    // With the number of the update, or searchIndexStep.
    std::function<void(const QString &update)> OnUpdateStarted;
    std::function<void(const QString &update)> OnUpdateFinished;
    // Tables of a data update that are done; the report tells the progress of each.
    std::function<void(int position, int max)> OnOverallProgress;
    inline static const QString searchIndexStep = u"SEARCHINDEX"_s;

    UpdateListState FetchUpdateList();
    // The numbers of the listed updates that this catalogue can take, also of those it has.
    QStringList GetApplicableUpdates();
    // Installs the updates of these numbers in the order of the list, but for those that the catalogue has.
    void RunUpdates(const QStringList &numbers);
    // For updates of the type K: has the customer's code bring its data up to date.
    void RunSyncStep();

    TVakUpdates &GetUpdates() { return m_updates; }
    // What the catalogue has. Only changed by WriteUpdateList in the catalogue, and here.
    const UpdateState &GetState() const { return m_state; }
    // Also what other programs have installed meanwhile.
    void ReadState();
    // Of all available updates, until others are chosen.
    SelectedKinds GetSelectedKinds() const { return m_selectedKinds; }
    void ComputeSelectedKinds(const QStringList &numbers);
    // Where updates are fetched to and unpacked. Known once the list was fetched.
    const QString &GetImportFolder() const { return m_importFolder; }

    // The catalogue has other data now and must be read again.
    bool IsDataChanged() const { return m_dataChanged; }
    // Another program waits for this one to end, to replace its files.
    bool IsProgramUpdateStarted() const { return m_programUpdateStarted; }

    // Needs forms. Filled at start; without it no reports are shown.
    static std::function<void(TVakDbs &database, const QString &importFolder, const QStringList &numbers)> ShowReports;

protected:
    // The list was read anew. May add packages of documents behind their updates.
    virtual void AfterListDownload() {}
    virtual std::unique_ptr<TImportXMLToTable> CreateTableImporter(const QString &password);
    // False when the documents were not all imported.
    virtual bool ImportDocumentPackage(const TVakUpdateItem &update, const QString &folder) { return false; }

    void Tell(const QString &markedText, TMessageLogType type = mlNormal);

    TVakDbs &m_database;
    TVakConfig &m_config;
    TPluginApiWrapper *const m_hooks;
    LoggedRun m_report;
    TVakUpdates m_updates;
    UpdateState m_state;
    QString m_documentFolder;

private:
    void Connect();
    bool Download(const QString &name, const QString &target);
    UpdateListState ReadList();
    bool LoadUpdateList();
    void ShowListMessage(const QString &markedText);
    void ForwardMessages(const QStringList &messages, TMessageLogType type);
    QString GetNamedValue(const QString &name) const;
    bool KeepsLastUpdate() const;

    void NoteAsMissing(const QString &number);
    void ShowReportsOf(const QStringList &numbers);
    void WantPackages();
    bool InstallUpdate(TVakUpdateItem update);
    std::unique_ptr<FileLock> WaitForTurn(const QString &file);
    bool IsInstalledMeanwhile(const TVakUpdateItem &update);
    bool CameWithMedium(const TVakUpdateItem &update, const QString &folder);
    void CompleteList();
    void ForgetReplacedUpdates(const TVakUpdateItem &update);
    bool FetchAndImport(const TVakUpdateItem &update, const QString &name);
    bool DownloadAndUnpack(const TVakUpdateItem &update, const QString &archive, const QString &folder);
    bool FetchArchive(const TVakUpdateItem &update, const QString &archive, const QString &folder);
    bool UnpackArchive(const TVakUpdateItem &update, const QString &archive, const QString &folder);
    bool ImportInTurn(const TVakUpdateItem &update, const QString &folder);
    bool ImportUpdate(const TVakUpdateItem &update, const QString &folder);
    bool ImportContent(const TVakUpdateItem &update, const QString &folder);
    bool ImportDataUpdate(const QString &folder);
    bool ImportTables(const QString &folder);
    bool ImportPriceUpdate(const QString &folder, const QString &format);
    bool ImportProgramUpdate(const TVakUpdateItem &update, const QString &folder);
    void RecordInstalledUpdate(const QString &number);
    void DeleteUnpackedFolder(const QString &folder, bool keepReport);
    void BuildSearchIndex();

    TCVWebClient m_webClient;
    QString m_transferProblem; // of the last download; empty when there is just no such file
    QString m_importFolder;
    QStringList m_wanted; // what this run is to install
    SelectedKinds m_selectedKinds;
    bool m_dataChanged = false;
    bool m_needsSearchIndex = false;
    bool m_programUpdateStarted = false;
};

// The customer's data updates come without their documents, which lie in a package for each language. The importer
// offers and fetches those that the installation needs.
class TBrannokUpdateImporter : public TVakStandardUpdateImporter
{
public:
    using TVakStandardUpdateImporter::TVakStandardUpdateImporter;

protected:
    void AfterListDownload() override;
    std::unique_ptr<TImportXMLToTable> CreateTableImporter(const QString &password) override;
    bool ImportDocumentPackage(const TVakUpdateItem &update, const QString &folder) override;

private:
    QStringList GetNeededLanguages(const TVakUpdateItem &update);
    void AddPackage(int updateIndex, const QString &language);
};
