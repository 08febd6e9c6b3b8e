#include "media/updates/program_updates.h"

#include "base/file_system.h"
#include "base/path_copy.h"
#include "base/path_map.h"
#include "base/translation.h"
#include "config/medium_files.h"
#include "config/user_folder.h"
#include "media/cd/external_installers.h"
#include "media/cd/media_creator.h"
#include "media/updates/update_list.h"
#include "media/updates/update_order.h"

namespace
{
const QString projectFile = u"Vak.cvk"_s;

// What lies in these comes from other makers, and from the users of a medium that the viewer was taken from.
const QStringList foreignFolders = {u"Adobe"_s, UserFolder::sharedEntries.sliced(1)};

// Nor may the keys of a medium change: its documents are enciphered with them.
void RemoveLocalFiles(QStringList &files)
{
    RemoveListEntriesByFileName(files, {u"vakde.chw"_s, u"vaken.chw"_s, u"vakfr.chw"_s, u"vak.~cvk"_s, u"thumbs.db"_s,
                                        u"pspspbrwsw.jbf"_s, u"catalogue.keys"_s});
    // Packages are installed by hand, and each build of one differs.
    files.removeIf([](const QString &file) { return file.endsWith(".deb"_L1, Qt::CaseInsensitive); });
}

bool HasPrefix(const QString &name, const QStringList &prefixes)
{
    return std::ranges::any_of(prefixes,
                               [&](const QString &prefix) { return name.startsWith(prefix, Qt::CaseInsensitive); });
}

void ReportCount(const QString &text, const QStringList &files, RunReport &report)
{
    report.Message(WideFormatText(TranslateWideText(text), {int(files.size())}));
}
} // namespace

QStringList ListUpdateFiles(const QString &folder)
{
    QStringList files;
    FindFilesToList(files, folder, u"*.*"_s, false, true, true);
    return files;
}

QStringList CompareFolders(const QString &folder, const QString &referenceFolder, const QStringList &prefixes,
                           RunReport &report)
{
    QStringList changed;
    const QStringList files = ListUpdateFiles(folder);
    report.Step({}, files.size());
    for (int i = 0; i < files.size() && !report.Cancelled(); ++i) {
        const QString name = u'\\' + files[i];
        if (!HasPrefix(files[i], prefixes) && !CompareFiles(folder + name, referenceFolder + name))
            changed << files[i];
        report.Position(i + 1);
    }
    return changed;
}

void DeleteUnchangedFiles(const QString &folder, const QString &referenceFolder, RunReport &report)
{
    for (const QString &file : ListUpdateFiles(folder)) {
        const QString name = u'\\' + file;
        if (!report.Cancelled() && CompareFiles(folder + name, referenceFolder + name))
            DeleteFileQuiet(folder + name);
    }
}

bool NeedsAdminRights(const QStringList &files, TVakConfig &config)
{
    TVakExtInstList installers;
    installers.LoadFromConfig(config);
    const auto nameOf = [](const QString &file) { return UniExtractFileName(file).toLower(); };
    for (int i = 0; i < installers.Count(); ++i) {
        const TVakExtInstall &installer = *installers.Items(i);
        if (installer.NeedAdmin && std::ranges::find(files, nameOf(installer.InstallExe), nameOf) != files.end())
            return true;
    }
    return false;
}

QStringList CollectProgramUpdate(const MediaOrder &order, const QString &reference, TVakDbs &source, RunReport &report)
{
    report.Message(TranslateWideText(u"!!Verwendetes Refernzverzeichnis:"_s) + u' ' +
                   PathMap::ToNative(order.cdViewer));
    if (!IsExistingFile(order.cdViewer)) {
        report.Message(TranslateWideText(u"!!Viewer nicht gefunden"_s), mlError);
        return {};
    }
    const QString &folder = order.targetFolder;
    const QString referenceFolder = UniExtractFileDir(reference);
    TVakStandardCDCreator(order, source, report).CopyExtInstallerConfig();
    report.Message(TranslateWideText(u"!!Bestimme geänderte Dateien externe Installer"_s));
    DeleteUnchangedFiles(folder, referenceFolder, report);

    report.Message(TranslateWideText(u"!!Bestimme geänderte Programmdateien"_s));
    const QString viewerFolder = UniExtractFileDir(order.cdViewer);
    QStringList programs = CompareFolders(viewerFolder, referenceFolder, foreignFolders, report);
    RemoveLocalFiles(programs);
    RemoveListEntriesByFileName(programs, {projectFile.toLower()});
    QStringList leftBehind;
    programs.removeIf([&](const QString &program) {
        return !GoesWithViewer(source.GetConfig(), viewerFolder, viewerFolder + u'\\' + program, leftBehind, report);
    });
    for (const QString &program : std::as_const(programs))
        CopyFileWithProgress(viewerFolder + u'\\' + program, folder + u'\\' + program);

    QStringList files = ListUpdateFiles(folder);
    if (files == QStringList(projectFile)) {
        // It lists the installers, and they can have changed alone.
        TVakConfigExe former, current;
        former.SetMainConfigFile(reference, true);
        current.SetMainConfigFile(folder + u'\\' + projectFile, true);
        if (current.IsEqual(former, u"INSTALL\\ExtInstaller"_s))
            files.clear();
    }
    ReportCount(u"!!%d Programmdateien sind zur exportierten CD geändert"_s, files, report);
    return files;
}

QStringList CollectConfigUpdate(MediaOrder order, const QString &reference, TVakDbs &source, RunReport &report)
{
    report.Message(TranslateWideText(u"!!Bestimme geänderte Konfiguration"_s));
    TVakConfig &config = source.GetConfig();
    TVakConfigExe referenceConfig;
    referenceConfig.SetMainConfigFile(reference, true);
    if (!config.Read(Settings::updatesEnabled)) {
        report.Message(TranslateWideText(u"!!Updatemanager wurde deaktiviert!"_s), mlError);
        return {};
    }
    if (referenceConfig.Read(Settings::updateProtection) != config.Read(Settings::updateProtection)) {
        report.Message(TranslateWideText(u"!!Inkompatible Konfiguration des Updatemanagers in Referenzkatalog und "
                                         "gewählter Variante"_s),
                       mlError);
        return {};
    }
    order.password.clear(); // the receivers keep theirs
    order.withInstallers = false;
    TVakStandardCDCreator creator(order, source, report);
    if (!creator.CopyConfiguration() || !creator.WriteDatabaseConfiguration())
        return {};
    QStringList files = CompareFolders(order.targetFolder, UniExtractFileDir(reference), foreignFolders, report);
    RemoveLocalFiles(files);
    ReportCount(u"!!%d Konfigurationsdateien sind zur exportierten CD geändert"_s, files, report);
    // Without it viewers do not take the others.
    if (!files.isEmpty() && !files.contains(projectFile))
        files << projectFile;
    return files;
}
