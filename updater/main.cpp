#include "media/updates/program_updater.h"
#include "media/updates/update_list.h"
#include "ui/message_dialogs.h"

#include "base/app_loop.h"
#include "base/file_system.h"
#include "base/ini_files.h"
#include "base/language_plugins.h"
#include "base/path_map.h"
#include "base/program_starter.h"
#include "base/translation.h"
#include "config/path_settings.h"

#include <QApplication>

#include <cerrno>
#include <csignal>
#include <pwd.h>
#include <unistd.h>

// Brings an update of the programs into the catalogue of a viewer that has laid it ready and ends: ts_update.exe FILE,
// see ProgramHandOver. Then the viewer starts again.

namespace
{
constexpr int viewerEndMs = 120'000;

void Install(const TBigIniFile &handOver, const QString &folder)
{
    const auto read = [&](const QString &key) { return handOver.ReadString(ProgramHandOver::section, key); };
    const auto report = UserInteraction::Current().StartProgress(read(ProgramHandOver::programTitle), false, false);
    report->Step(TranslateWideText(u"!!Das Programm wird aktualisiert"_s));
    const pid_t viewer = read(ProgramHandOver::processId).toInt();
    const auto hasEnded = [viewer] { return viewer <= 0 || (kill(viewer, 0) != 0 && errno == ESRCH); };
    if (!AppLoop::WaitUntil(hasEnded, viewerEndMs))
        throw CVException(
            TranslateWideText(u"!!Das Programm wurde nicht beendet und kann nicht aktualisiert werden."_s));

    const QString projectFile = read(ProgramHandOver::projectFile);
    if (!IsExistingFile(projectFile)) // otherwise it would be made
        throw EFOpenError(projectFile, ENOENT);
    TVakConfigExe config;
    config.SetMainConfigFile(projectFile, true);
    CopyProgramFiles(config, folder, *report);
    QStringList installed = config.Read(Settings::installedUpdates);
    if (const QString number = read(ProgramHandOver::updateNumber); !installed.contains(number))
        installed << number;
    WriteUpdateList(config, installed);
}
} // namespace

int main(int argc, char **argv)
{
    // Where the caller has his drives is a setting of his own.
    if (const passwd *caller = FindCaller())
        qputenv("HOME", caller->pw_dir);
    const QApplication application(argc, argv);
    if (argc != 2 || QFileInfo(QFile::decodeName(argv[1])).fileName() != ProgramHandOver::fileName) {
        fputs("This program is started by a catalogue viewer that is to be updated.\n", stderr);
        return 1;
    }
    PathSettings::Load().Apply();
    TCVLPluginManager languages;
    InstallLanguagePluginManager(&languages);
    InstallUserWindows(nullptr);
    try {
        const QString fileName = PathMap::FromNative(QCoreApplication::arguments().at(1));
        const QString folder = UniExtractFileDir(fileName);
        const TBigIniFile handOver(fileName);
        const auto read = [&](const QString &key) { return handOver.ReadString(ProgramHandOver::section, key); };
        SetTranslationLanguage(read(ProgramHandOver::language));
        try {
            Install(handOver, folder);
        } catch (const std::exception &e) {
            ShowExceptionMessage(
                e); // the viewer is as it was, or has some of the new files, and offers the update again
        }
        DeleteDirectory(folder, true);
        if (!StartForCaller(read(ProgramHandOver::program),
                            ProgramLauncher::SplitArguments(read(ProgramHandOver::parameters))))
            throw CVException(TranslateWideText(u"!!Fehler bei Neustart des Viewers"_s));
    } catch (const std::exception &e) {
        ShowExceptionMessage(e);
        return 1;
    }
    return 0;
}
