#pragma once

#include "db/plugin_filter.h"
#include "media/copy/copy_worker.h"
#include "media/updates/update_list.h"
#include "media/updates/update_order.h"

// Makes the archive of an update that stands in the list of published ones. Only what differs from the reference goes
// into it. It is put together in a temporary folder, and available once the archive is whole.
//
//     TBrannokUpdateCreator creator(order, database, report);
//     if (creator.BuildUpdate(updates, index))
//         ...
class TVakStandardUpdateCreator
{
public:
    // What is given must live as long, but for the order. The wrapper is the customer's code, or null.
    TVakStandardUpdateCreator(const UpdateOrder &order, TVakDbs &source, RunReport &report,
                              TPluginApiWrapper *wrapper = GetFilterWrapper());
    virtual ~TVakStandardUpdateCreator() = default;
    Q_DISABLE_COPY(TVakStandardUpdateCreator)

    // With the outcome as last message. False when it failed, was cancelled or there is nothing new. What people can
    // have of the update already stays; this becomes another one, see TVakUpdates::MakeNewest.
    bool BuildUpdate(TVakUpdates &updates, int index);

    // The page for the receivers of the last data update, for the author to read; empty without one.
    const QString &GetReportFile() const { return m_reportFile; }

protected:
    virtual std::unique_ptr<TVakCopyDBWorker> CreateCopyWorker(const CopySettings &settings,
                                                               const CopySelection &selection);

    LoggedRun m_report;

private:
    bool Publish(TVakUpdates &updates, int index);
    void WarnOfMissingUpdates(const TVakUpdates &updates, const TVakUpdateItem &update, TVakConfig &reference);
    QStringList BuildDocumentPackages(const QMap<QString, QString> &folders, const QString &updateArchive);
    void PackUpdate(const QString &folder, const QStringList &files, const QString &archive);
    bool ExportChanges(const QString &folder, TVakUpdateItem &update);
    QString GetReferenceFolder() const;
    bool CheckTableStructures(TVakConfig &reference);
    void WriteReport(const QString &folder, const QString &password, TVakUpdateItem &update);

    UpdateOrder m_order;
    TVakDbs &m_source;
    TVakConfig &m_config; // of the source
    TPluginApiWrapper *const m_wrapper;
    QString m_reportFile;
};

// The documents of the customer's updates have archives of their own, one for each language, so that viewers fetch only
// what they show.
class TBrannokUpdateCreator : public TVakStandardUpdateCreator
{
public:
    using TVakStandardUpdateCreator::TVakStandardUpdateCreator;

protected:
    std::unique_ptr<TVakCopyDBWorker> CreateCopyWorker(const CopySettings &settings,
                                                       const CopySelection &selection) override;
};

// For automation: publishes a new data update with nodes of the navigation structure, and everything else as the author
// chose it last. The texts are the reference, the nodes (none: all of them) and their versions, each list separated by
// tabs, the folder of the updates and the log file, which can be empty. What could not be built does not come into the
// list. Raises CVException when the catalogue has no structure or the list cannot be read.
bool RunUpdateBatch(TVakDbs &source, const QStringList &texts, RunReport &report);
