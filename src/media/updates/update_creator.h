#pragma once

#include "db/database_routines.h"
#include "db/plugin_filter.h"
#include "media/cd/media_order.h"
#include "media/copy/copy_worker.h"
#include "media/updates/update_list.h"

namespace Settings
{
// Whether users get updates at all. Media that were made without cannot be referred to.
inline const Setting<bool> updatesEnabled{u"VIEWER\\MitUpdate"_s, false};
// Above 0 there are updates of programs and of the configuration too.
inline const Setting<int> updateProtection{u"PELMAR\\Update\\CryptionMode"_s, 0};
inline const Setting<bool> updateSizes{u"PELMAR\\Update\\UpdateShowZipSize"_s, false}; // stand in the list
} // namespace Settings

// What an author orders: an update for those who have a medium of the catalogue. File names have the stored form.
struct UpdateOrder {
    QString reference; // the project file of that medium
    // How it would be made now. An update has no folder, identifier or password of its own.
    MediaOrder medium;
    UpdateMode filter = umIgnore;
};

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

    // With the outcome as last message. False when it failed, was cancelled or there is nothing new; a former archive
    // of the update then stays.
    bool BuildUpdate(TVakUpdates &updates, int index);

    // The page for the receivers of the last data update, for the author to read; empty without one.
    const QString &GetReportFile() const { return m_reportFile; }

protected:
    virtual std::unique_ptr<TVakCopyDBWorker> CreateCopyWorker(const CopySettings &settings,
                                                               const CopySelection &selection);

    LoggedRun m_report;

private:
    bool Publish(TVakUpdates &updates, int index);
    QStringList BuildDocumentPackages(const QMap<QString, QString> &folders, const QString &updateArchive);
    void PackUpdate(const QString &folder, const QStringList &files, const QString &archive);
    bool ExportChanges(const QString &folder, TVakUpdateItem &update);
    bool CheckTableStructures(TVakConfig &reference);
    void WriteReport(const QString &folder, const QString &password, TVakUpdateItem &update);

    const UpdateOrder m_order;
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
