/*
 * Decides which places a catalogue may write to or take files from, and makes the copies. Places
 * are compared only after PathMap::FollowLinks has resolved their links, so a harmless name cannot
 * hide where a path really ends. Updates go through UpdateTarget, which holds the catalogue's
 * folder open and walks down from that handle. Files that the settings name pass IsPrivate first,
 * then get a name in the target folder that replaces no different file. Paths that a project file
 * names count once they are confirmed and recorded in the registry of the current user.
 */
#include "config/medium_files.h"

#include "base/path_copy.h"
#include "base/path_map.h"
#include "base/registry.h"
#include "base/translation.h"
#include "config/program_settings.h"
#include "config/user_folder.h"
#include "config/viewer_programs.h"

#include <QDirIterator>

#include <fcntl.h>
#include <unistd.h>

namespace
{
// Its values have the native places as their names.
const QString chosenPathsKey = Settings::registryKey + u"\\ChosenPaths"_s;

// Copies to a path below an open folder.
void CopyBelow(int folder, const QString &path, QFile &from, const QString &target, RunReport &report)
{
    // Handles one path component per call. For "bin/de/a.txt" it makes and opens "bin", then calls
    // itself with "de/a.txt", then with "a.txt", where name equals path and the file is written.
    // Each step starts from the handle of the folder just opened, so exchanging a folder higher up
    // no longer changes where the copy lands.
    const QString name = path.section(u'/', 0, 0);
    const QString place = u"/proc/self/fd/%1/"_s.arg(folder) + name;
    if (name == path)
        return CopyAsNewFile(from, place, target, report);
    MakeSharedFolder(place);
    // O_NOFOLLOW concerns only the last component: the number below /proc/self/fd still leads to
    // the open folder, but a link in the place of the subfolder makes open fail. MakeSharedFolder
    // alone could not tell such a link from a folder made just before.
    const int next = open(QFile::encodeName(place).constData(), O_PATH | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC);
    if (next < 0)
        throw EFCreateError(target);
    // Closes the handle also when a deeper call throws. The handles of all levels stay open until
    // the file is written.
    const auto release = qScopeGuard([next] { close(next); });
    CopyBelow(next, path.sliced(name.size() + 1), from, target, report);
}
} // namespace

void CheckPlacesOfUpdates(IVakConfigNat &config, const QStringList &folders)
{
    const QString folder = PathMap::FollowLinks(UniExtractFileDir(config.GetMainConfigFile()));
    // True when the home is this folder or lies below it, as with a project file put directly into
    // the home. A catalogue in a subfolder of its own there passes.
    if (PathMap::IsInside(folder, QDir::homePath()))
        throw CVException(WideFormatText(
            TranslateWideText(u"!!Der Katalog liegt zwischen Ihren eigenen Dateien in %s. Dort dürfen Updates nichts "
                              "schreiben. Bitte verschieben Sie ihn in einen eigenen Ordner."_s),
            {folder}));
    // The added slashes keep "/srv/kat2" from counting as part of "/srv/kat", while the folder
    // itself still counts as inside. An empty place, which links in a circle give, counts as
    // leading out.
    const auto leadsOut = [&folder](const QString &place) { return !(place + u'/').startsWith(folder + u'/'); };
    // Hidden and System are needed to see every link: without System, Qt leaves out links whose
    // target does not exist, and writing through such a link could create a file elsewhere. Linked
    // folders are listed but not entered, as FollowSymlinks is not set.
    QDirIterator entry(folder, QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot,
                       QDirIterator::Subdirectories);
    while (entry.hasNext()) {
        const QString link = entry.next();
        if (!entry.fileInfo().isSymbolicLink())
            continue;
        // Links that stay within the folder are allowed. Where the place is empty, the message
        // shows the link's own target instead.
        if (const QString place = PathMap::FollowLinks(link); leadsOut(place))
            throw CVException(WideFormatText(
                TranslateWideText(u"!!Im Ordner des Katalogs führt der Link %s nach %s. Dorthin dürfen Updates nichts "
                                  "schreiben. Bitte löschen Sie ihn, oder legen Sie an seine Stelle, was dort liegt. "
                                  "Der Ordner als Ganzes darf auf einem anderen Datenträger liegen."_s),
                {link, place.isEmpty() ? entry.fileInfo().symLinkTarget() : place}));
    }
    for (const QString &named : folders) {
        if (const QString place = PathMap::FollowLinks(named); !named.isEmpty() && leadsOut(place))
            throw CVException(WideFormatText(
                TranslateWideText(u"!!Nach den Einstellungen des Katalogs liegt ein Teil von ihm in %s. Updates dürfen "
                                  "nur in seinen eigenen Ordner schreiben (%s). Bitte bringen Sie alles dorthin."_s),
                {place, folder}));
    }
}

// The handle is opened from m_root, so m_root must stay declared before it in the class. From here
// on the handle means this very folder, even if another one is put under its name.
UpdateTarget::UpdateTarget(IVakConfigNat &config)
    : m_root(PathMap::FollowLinks(UniExtractFileDir(config.GetMainConfigFile())) + u'/'),
      m_handle(open(QFile::encodeName(m_root).constData(), O_PATH | O_DIRECTORY | O_CLOEXEC))
{
    // Somebody can have exchanged the folder itself.
    const QString projectFile = PathMap::FollowLinks(config.GetMainConfigFile()).mid(m_root.size());
    // Looks for the project file relative to the handle, not by its full path, so this also proves
    // that the right folder was opened. A failed open ends here too, because the check fails with
    // a handle of -1.
    if (faccessat(m_handle, QFile::encodeName(projectFile).constData(), F_OK, 0) != 0) {
        // The destructor does not run when a constructor throws, so the handle is closed here.
        close(m_handle);
        throw EFOpenError(config.GetMainConfigFile());
    }
}

UpdateTarget::~UpdateTarget()
{
    close(m_handle);
}

void UpdateTarget::CopyFile(const QString &source, const QString &target, RunReport &report) const
{
    // With m_root "/srv/kat/", the target "/srv/kat/bin/a.txt" becomes "bin/a.txt" for CopyBelow.
    // Links that exist now are resolved here and must end below m_root; one that appears
    // afterwards in place of a folder is refused by CopyBelow.
    const QString path = PathMap::FollowLinks(target);
    if (!path.startsWith(m_root))
        throw EFCreateError(target, ELOOP);
    QFile from;
    OpenToRead(from, source);
    CopyBelow(m_handle, path.sliced(m_root.size()), from, target, report);
}

bool CopyToCDOrigin(IVakConfigNat &config, const QString &key)
{
    // "\VIEWER\Logos" and "VIEWER\Logos" both end up in "USER\CDORG\VIEWER\Logos".
    const QString source = key.startsWith(u'\\') ? key.mid(1) : key;
    const QString target = u"USER\\CDORG\\"_s + source;
    ConfigCache cache(config);
    // Deleted first, so that keys which the source no longer has do not survive in the kept state.
    config.DeleteKey(target);
    CopyConfigSubtree(config, source, config, target);
    cache.Finish();
    return true;
}

bool IsChosenPath(const QString &path)
{
    // The program's own viewers are compared as plain text, other paths by the place their links
    // lead to.
    const auto isOwn = [&](ViewerMode mode) { return path == ViewerProgramByMode(mode, {}); };
    const QString place = PathMap::FollowLinks(path); // empty when links lead in a circle
    return std::ranges::any_of(std::array{vmDesktop, vmCatalogue, vmTablet}, isOwn) ||
           (!place.isEmpty() && RegValuePresent(RegistryStore::CurrentUser, chosenPathsKey, place));
}

void ChoosePath(const QString &path)
{
    // Stores the resolved place. Another link to it then counts as chosen too, but a link that is
    // later turned elsewhere has to be confirmed again.
    if (!IsChosenPath(path))
        RegWriteText(RegistryStore::CurrentUser, chosenPathsKey, PathMap::FollowLinks(path), u"1"_s);
}

bool ConfirmPaths(const QList<PathChoice> &choices)
{
    QStringList lines;
    for (const PathChoice &choice : choices) {
        // Only a path equal to what the project file names is asked about. If the file names "/a"
        // and the user entered "/b", then "/b" is his own choice and gets no line.
        if (choice.path == choice.named && !IsChosenPath(choice.path))
            lines << TranslateText(choice.caption) + u": "_s + PathMap::FollowLinks(choice.path);
    }
    const QString question =
        TranslateText(u"!!Die Projektdatei nennt, was Sie auf diesem Computer noch nicht selbst gewählt haben:"_s) +
        u"\r\n\r\n"_s + lines.join(u"\r\n"_s) + u"\r\n\r\n"_s +
        TranslateText(u"!!Stammt sie von jemand anderem, so kann sie zu Ihren eigenen Dateien führen: In Ordner wird "
                      "geschrieben, und alles neben einem Viewer geht mit. Wollen Sie das verwenden?"_s);
    if (!lines.isEmpty() && !ConfirmLoss(question))
        return false;
    // Also records what the user entered himself, so that he is not asked when the project file
    // names it next time. After a refusal nothing is recorded.
    for (const PathChoice &choice : choices)
        ChoosePath(choice.path);
    return true;
}

bool IsPrivate(const QString &folder, const QString &path)
{
    const QString own = PathMap::FollowLinks(folder);
    const QString place = PathMap::FollowLinks(path), name = QFileInfo(place).fileName();
    // Tests the name of the resolved file, so a link called "logo.png" to a database is still
    // found. "Kat.mv.db.old" matches as well, since the text may stand anywhere in the name.
    return name.contains(".mv.db"_L1, Qt::CaseInsensitive) || SameTextNoCase(name, UserFolder::settingsFile) ||
           name.endsWith("cvk"_L1, Qt::CaseInsensitive) || // with passwords, also the former state
           PathMap::LeadsAstray(own, place, own);
}

bool IsPrivate(IVakConfigNat &config, const QString &path)
{
    return IsPrivate(UniExtractFileDir(config.GetMainConfigFile()), path);
}

QString FindPlaceProblem(IVakConfigNat &config, const QString &folder)
{
    const QString own = PathMap::FollowLinks(UniExtractFileDir(config.GetMainConfigFile()));
    const QString place = PathMap::FollowLinks(folder);
    // No problem for an unset folder. The home itself and folders around it, such as "/home", are
    // refused; an ordinary folder below the home is not refused by this test.
    if (folder.isEmpty() || (!PathMap::IsInside(place, QDir::homePath()) && !PathMap::LeadsAstray(own, place, own)))
        return {};
    return WideFormatText(
        TranslateWideText(u"!!Die Einstellungen des Katalogs führen zu Ihren eigenen Dateien in %s. "
                          "Dorthin wird nichts geschrieben. Bitte wählen Sie einen anderen Ordner."_s),
        {place});
}

bool GoesWithViewer(IVakConfigNat &config, const QString &folder, const QString &fileName, QStringList &leftBehind,
                    RunReport &report)
{
    QString link = fileName; // or a folder around it
    // Climbs until the parent lies in the viewer's folder, which leaves the link that leads out.
    // If "/v/data" links to "/docs", the file "/v/data/x.txt" gives "/v/data". The file must be
    // named below the folder, or the climb has no end there.
    while (!PathMap::IsInside(folder, UniExtractFileDir(link)))
        link = UniExtractFileDir(link);
    // link still equals fileName only when the file itself is the link. After a climb it is a
    // whole linked folder, which never goes along.
    if (PathMap::IsInside(folder, link) || (link == fileName && !IsPrivate(config, link)))
        return true;
    // All files below one linked folder yield the same link, so the list keeps the message to one.
    if (leftBehind.contains(link))
        return false;
    leftBehind << link;
    report.Message(WideFormatText(TranslateWideText(u"!!Ein Link führt vom Viewer zu %s. Nur eine Kopie an seiner "
                                                    "Stelle geht mit."_s),
                                  {PathMap::FollowLinks(link)}),
                   mlWarning);
    return false;
}

bool CanTakeAlong(IVakConfigNat &config, const QString &fileName)
{
    return IsExistingFile(fileName) && !IsPrivate(config, fileName);
}

QString GetLeftBehindText(IVakConfigNat &config, const QString &fileName)
{
    const QString text = IsPrivate(config, fileName) ? u"!!Die Datei %s ist versteckt, liegt nicht im Ordner des "
                                                       "Katalogs und geht nicht mit."_s
                                                     : u"!!Datei %s kann nicht kopiert werden"_s;
    return WideFormatText(TranslateWideText(text), {PathMap::ToNative(fileName)});
}

QString TakeAlong(IVakConfigNat &config, const QString &fileName, const QString &folder)
{
    return CanTakeAlong(config, fileName) ? CopyBesideOthers(fileName, folder) : QString();
}

QString CopyBesideOthers(const QString &fileName, const QString &folder, const QString &name)
{
    QString newName = name.isEmpty() ? UniExtractFileName(fileName) : name;
    while (newName.endsWith(u'.')) // sticks leave it out, and one file would take the place of another
        newName.chop(1);
    // A name counts as taken when something different lies there, or when it is the package's,
    // even if no package is there yet. An equal file leaves its name free, so the result can be a
    // file that exists already; it is then returned without copying.
    const QString copy = FindFreeName(folder + u'\\' + newName, [&](const QString &taken) {
        return taken.endsWith(programPackage, Qt::CaseInsensitive) ||
               (PathExists(taken) && !CompareFiles(fileName, taken));
    });
    return IsExistingFile(copy) || UniCopyFile(fileName, copy, true) ? copy : QString();
}

static QString TakeAlongOrTell(IVakConfigNat &config, const QString &fileName, const QString &folder, RunReport &report)
{
    const QString copy = TakeAlong(config, fileName, folder);
    if (copy.isEmpty())
        report.Message(GetLeftBehindText(config, fileName), mlWarning);
    return copy;
}

bool CopyLogoToMedia(IVakConfigNat &config, IVakConfigNat &targetConfig, const QString &key, RunReport &report,
                     const QString &targetDir, const QString &folder)
{
    const QString fileName = config.ReadFileName(key);
    if (fileName.isEmpty())
        return true;
    const QString copy = TakeAlongOrTell(config, fileName, StripTrailingDelimiters(targetDir) + u'\\' + folder, report);
    targetConfig.WriteFileName(key, copy); // without one also in place of the author's own path
    return !copy.isEmpty();
}

void CopyHelpFilesToMedia(IVakConfigNat &config, IVakConfigNat &targetConfig, RunReport &report,
                          const QString &targetDir)
{
    // The result is not needed: a file that fails has been reported, and the others still follow.
    for (const QString &path : config.ReadSubKeysRecursive(u"HELPFILES"_s))
        CopyLogoToMedia(config, targetConfig, u"HELPFILES\\"_s + path, report, targetDir, u"Help"_s);
}

void CopyLogosToMedia(IVakConfigNat &config, IVakConfigNat *targetConfig, const QString &targetDir, RunReport &report)
{
    const QString folder = StripTrailingDelimiters(targetDir) + u'\\';
    for (const QString &name : config.ReadSubKeys(u"VIEWER\\Logos"_s)) {
        const QString key = u"VIEWER\\Logos\\"_s + name;
        const QString fileName = config.ReadFileName(key);
        // A logo that does not exist is passed over without a message; one that exists but stays
        // behind is reported.
        const QString copy =
            IsExistingFile(fileName) ? TakeAlongOrTell(config, fileName, folder + u"LOGO"_s, report) : QString();
        // Written relative to the medium: with the folder "E:\kat\", the copy "E:\kat\LOGO\a.png"
        // becomes "LOGO\a.png". Without a copy the text is empty.
        if (targetConfig)
            targetConfig->WriteString(key, copy.mid(folder.size()));
    }
}
