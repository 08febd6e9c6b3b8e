/*
 * Finds out from /proc which users hold files in the shared database folder open, and names them
 * in a modal dialog when an update has to wait. CheckDatabaseInUse first asks the configuration
 * and the kind of database whether a search is due; only then does GetUsersWithOpenFiles go
 * through the processes. An empty result lets the update go on.
 */
#include "media/transfer/forms/database_in_use.h"

#include "base/path_map.h"
#include "ui/dialog_frame.h"
#include "ui/form_helpers.h"

namespace
{
class TfrmDlgUpdInUse : public TVakForm
{
public:
    TfrmDlgUpdInUse(QObject *owner, const QStringList &users) : TVakForm(owner)
    {
        setObjectName(u"frmDlgUpdInUse"_s);
        setWindowTitle(u"!!Update Manager"_s);
        auto *list = Named(u"Lbx_User"_s, new QListWidget);
        list->addItems(users);
        QVBoxLayout *layout = LayOutDialog(this, new TCVTitle(u"!!Datenbank in Verwendung"_s),
                                           new TCVButtonPanel(dsDialog, {btOK, btAbbrechen}));
        layout->addWidget(NewText(u"!!Das Update kann nicht gestartet werden, da folgende Benutzer noch mit der "
                                  "Datenbank verbunden sind."_s));
        layout->addWidget(list);
        layout->addWidget(NewText(u"!!Bitte sorgen Sie dafür das keine weiteren Aktiviäten auf der Datenbank "
                                  "durchgeführt werden."_s));
        ResizeToText(60, 18);
        PrepareLayout();
    }

private:
    static QLabel *NewText(const QString &text)
    {
        auto *label = new QLabel(text);
        label->setWordWrap(true);
        return label;
    }
};
} // namespace

QStringList GetUsersWithOpenFiles(const QString &folder)
{
    QStringList users;
    // The links in /proc name resolved paths, so the folder has to be resolved too, or a symbolic
    // link in it would prevent a match. The slash at the end keeps /srv/data from matching files
    // in /srv/data2.
    const QString path = QDir(PathMap::ToNative(folder)).canonicalPath() + u'/';
    for (const QFileInfo &process : QDir(u"/proc"_s).entryInfoList({u"[1-9]*"_s}, QDir::Dirs)) {
        // This program's own open files do not count. A user who is already listed is skipped, so
        // each name appears once and no more of his processes are searched.
        if (process.fileName().toLongLong() == QCoreApplication::applicationPid() || users.contains(process.owner()))
            continue;
        const QFileInfoList files = QDir(process.filePath() + "/fd"_L1).entryInfoList(QDir::Files | QDir::System);
        if (std::any_of(files.begin(), files.end(),
                        [&](const QFileInfo &file) { return file.symLinkTarget().startsWith(path); }))
            users << process.owner();
    }
    return users;
}

bool CheckDatabaseInUse(TVakForm &owner)
{
    TVakConfig &config = owner.GetConfig();
    if (!config.Read(Settings::checkDatabaseInUse) || !owner.GetDbs().IsAdsDatabase())
        return false;
    const QString folder = config.Read(Settings::adsDataFolder);
    const QStringList users = folder.isEmpty() ? QStringList() : GetUsersWithOpenFiles(folder);
    if (users.isEmpty())
        return false;
    // Both buttons lead to the same result: the answer of the dialog is not used.
    TfrmDlgUpdInUse(&owner, users).ShowModal();
    return true;
}
