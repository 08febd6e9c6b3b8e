#pragma once

#include "base/run_report.h"
#include "config/config_native.h"

// To be called before an update, or what follows it, writes: only into the folder of the medium's project file, which
// can itself be a link. The settings of a medium and links in it can lead to any other place, also when it is the
// reference of an author. Raises CVException for a link below the folder that leads out, for each of the named folders
// that lies elsewhere, and when the medium lies among the files of the user's home.
void CheckPlacesOfUpdates(IVakConfigNat &config, const QStringList &folders = {});

// The folder of a medium's project file, for the files that an update brings. No link leads a copy out of it, also when
// somebody puts it there meanwhile: the program can have administrator rights.
class UpdateTarget
{
public:
    explicit UpdateTarget(IVakConfigNat &config); // raises EFOpenError
    ~UpdateTarget();
    Q_DISABLE_COPY_MOVE(UpdateTarget)

    // In place of a read-only file, too. Raises CVException when it cannot be written.
    void CopyFile(const QString &source, const QString &target, RunReport &report = RunReport::None()) const;

private:
    const QString m_root; // native, with "/" at its end
    const int m_handle;
};

// What a medium gets of the files that the settings name.

// The viewers that go along, and the folders in which authors publish. All that lies beside a viewer is copied, and it
// can be started, but a project file can come from anybody: what it names counts only for who has chosen that place
// himself, on this computer. The program's own viewers need no choice.
bool IsChosenPath(const QString &path);
void ChoosePath(const QString &path);

struct PathChoice {
    QString caption; // marked
    QString path;    // what is to be used
    QString named;   // what the project file names there
};
// To be called before such paths are used: what the user has entered himself is his choice, and he is asked once for
// all that he has only found there. False when he does not want it.
bool ConfirmPaths(const QList<PathChoice> &choices);
// Whether a path leads to something hidden outside of a folder, such as the catalogue's, or to what authors and users
// of any catalogue have entered and set. A stranger's catalogue can name the keys and settings of whoever publishes it.
bool IsPrivate(const QString &folder, const QString &path);
bool IsPrivate(IVakConfigNat &config, const QString &path);
// Authors have their documents, and the folder to which updates are sent, where they like. But a project file can come
// from anybody: this tells why nothing is written into a hidden folder, or one around the user's home.
QString FindPlaceProblem(IVakConfigNat &config, const QString &folder);
// Whether a file goes along with the viewer in the folder. Links can lead to single files that are not private, but to
// no whole folder: a stranger's viewer would take all of it. The report tells each link that stays behind, once.
bool GoesWithViewer(IVakConfigNat &config, const QString &folder, const QString &fileName, QStringList &leftBehind,
                    RunReport &report);
// Whether a file is there, and is not private.
bool CanTakeAlong(IVakConfigNat &config, const QString &fileName);
// What to tell of a file that did not go along.
QString GetLeftBehindText(IVakConfigNat &config, const QString &fileName);
// Lies beside our own viewer. Start.txt tells people to install what has this name.
inline const QString programPackage = u"\\machine-catalogue.deb"_s;
// Copies a file into a folder, where it gets a number behind its name when another one is there already, or when that
// is the package's. Returns the full name of the copy, or of an equal file there; empty when it cannot be copied.
QString CopyBesideOthers(const QString &fileName, const QString &folder, const QString &name = {});
// The same for one that the settings name; empty also when it is private.
QString TakeAlong(IVakConfigNat &config, const QString &fileName, const QString &folder);

// Keeps the delivered state of a subtree below "USER\CDORG", in place of the one kept before. Always true.
bool CopyToCDOrigin(IVakConfigNat &config, const QString &key);

// Copies the file named at key into a folder of the medium and names the copy in its configuration. False when there is
// a file name but no copy, with a message.
bool CopyLogoToMedia(IVakConfigNat &config, IVakConfigNat &targetConfig, const QString &key, RunReport &report,
                     const QString &targetDir, const QString &folder = u"Logo"_s);
// The same for all help files, into the folder "Help".
void CopyHelpFilesToMedia(IVakConfigNat &config, IVakConfigNat &targetConfig, RunReport &report,
                          const QString &targetDir);
// Copies the viewer's logos that exist. targetConfig may be null.
void CopyLogosToMedia(IVakConfigNat &config, IVakConfigNat *targetConfig, const QString &targetDir,
                      RunReport &report = RunReport::None());
