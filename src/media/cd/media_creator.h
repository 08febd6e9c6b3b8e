#pragma once

#include "db/plugin_filter.h"
#include "media/cd/media_order.h"
#include "media/copy/copy_worker.h"

// After the configuration of a medium was changed: nobody needs its former state there.
void DeleteFormerConfiguration(const QString &folder);

// Makes a catalogue medium in a folder: the viewers with the catalogue's configuration "Vak.cvk", its data, documents
// and indexes.
//
//     TBrannokCDCreator creator(order, database, report);
//     if (creator.ExportCD())
//         ...
//
// Each step opens the medium's configuration itself, so it can also run alone on a medium that is there. Steps return
// false when they failed or the user cancelled; the messages say why.
class TVakStandardCDCreator
{
public:
    // What is given must live as long, but for the order. The wrapper is the customer's code, or null.
    TVakStandardCDCreator(const MediaOrder &order, TVakDbs &source, RunReport &report,
                          TPluginApiWrapper *wrapper = GetFilterWrapper());
    virtual ~TVakStandardCDCreator() = default;
    Q_DISABLE_COPY(TVakStandardCDCreator)

    // All steps in their order, with the outcome as last message; a former medium in the folder is replaced once the
    // new one is complete, but for what its users have entered. True when the medium is complete, though there may be
    // warnings, as of documents that do not exist.
    bool ExportCD();
    // After a run that failed: whether there was no room for the new medium beside the former one, which is still
    // there.
    bool NeedsRoomOfFormer() const;
    int GetErrorCount() const { return m_report.GetErrorCount(); }
    int GetWarningCount() const { return m_report.GetWarningCount(); }

    bool CopyViewerFiles();
    virtual bool CopyConfiguration();
    bool PrepareTabletViewer();
    bool CopyUserDocumentation();
    bool CreateDatabase();
    bool ConvertDrawings();

    // For a medium that is there: brings the programs that its installer runs, or where its data lie, up to date.
    bool CopyExtInstallerConfig();
    bool WriteDatabaseConfiguration();

    // Whether the catalogue has changes that no update has brought; filled by those who know these.
    static inline std::function<bool(TVakDbs &source, TVakConfig &medium)> HasUnsentChanges;

    // What the wizard proposes for this order, in place of what is there.
    virtual bool ProposesIdentifier() const { return false; }
    virtual QString ProposeIdentifier(const QString &current) { return current; }
    virtual void ProposeAuxIdentifiers(QStringList &identifiers) {}

protected:
    virtual std::unique_ptr<TVakCopyDBWorker> CreateCopyWorker(const CopySettings &settings,
                                                               const CopySelection &selection);
    QString GetConfigFile() const { return m_order.targetFolder + "\\Vak.cvk"_L1; }

    MediaOrder m_order; // its folder is another one until the medium is whole
    const QString m_folder;
    TVakDbs &m_source;
    TVakConfig &m_config; // of the source
    TPluginApiWrapper *const m_wrapper;
    LoggedRun m_report;

private:
    bool RunSteps();
    bool MakeParts();
    bool MakeBeside();
    void LogOutcome(bool isComplete);
    bool CheckViewer(const QString &program);
    bool CopyViewer(const QString &program, QStringList exclusions, const QString &startText);
    void ReportOutdatedPlugins(const QStringList &files);
    bool CopyPluginData();
    void WriteContentTimes(TVakConfig &target);
    bool UseSourceData();
    bool CopyData();
    bool BuildSearchIndex(TVakCopyToDb &copy);

    QString m_begin; // see ContentTime: what is published meanwhile may not be in the medium
    bool m_hasFormerMedium = false;
    bool m_hadNoRoom = false; // beside it
};

// The customer's media are named after their content; those for training are also installed under that name.
class TBrannokCDCreator : public TVakStandardCDCreator
{
public:
    using TVakStandardCDCreator::TVakStandardCDCreator;

    bool CopyConfiguration() override;
    bool ProposesIdentifier() const override { return true; }
    QString ProposeIdentifier(const QString &current) override;

protected:
    std::unique_ptr<TVakCopyDBWorker> CreateCopyWorker(const CopySettings &settings,
                                                       const CopySelection &selection) override;

private:
    QString GetTrainingProductName();
};

// While it lives, the catalogue shows what everybody sees in place of what its author looks at in the moment: media are
// for others.
class FilterForMedia
{
public:
    explicit FilterForMedia(TVakDbs &source);
    ~FilterForMedia();
    Q_DISABLE_COPY(FilterForMedia)

    // What the author chose for such media last, below this key, in place of the usual one.
    void Load(const QString &stateKey);

private:
    TVakDbs &m_source;
    const std::function<void(TVakDbsBase &)> m_onFilterChanged; // of the source: others go on with the author's own
};

// For automation: a CD with nodes of the navigation structure, and everything else as the author chose it last. The
// texts are the folder, the nodes and their versions, each list separated by tabs, whether prices stay out, the
// identifier and the log file, which can be empty. Nothing is asked. Raises CVException when the catalogue has no
// structure.
bool ExportCDBatch(TVakDbs &source, const QStringList &texts, RunReport &report);
