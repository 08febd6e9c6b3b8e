#include "media/updates/program_updater.h"

#include "base/file_system.h"
#include "base/ini_files.h"
#include "base/path_copy.h"
#include "base/path_map.h"
#include "base/program_starter.h"
#include "base/system_environment.h"
#include "base/translation.h"
#include "config/medium_files.h"
#include "media/updates/update_list.h"

#include <QGuiApplication>

namespace
{
const QStringList excludedFiles = {u"thumbs.db"_s, u"pspspbrwsw.jbf"_s};

// Of the user's own: what lies there is copied over programs, maybe with administrator rights.
QString GetUpdaterFolder(TVakConfig &config)
{
    return PathMap::FromNative(PathMap::DataFolder()) + u"\\Corvane\\updater\\"_s + config.GetKennung(false);
}

void MakePrivateFolder(const QString &folder)
{
    const QString path = PathMap::ToNative(folder);
    if (DeleteDirectory(folder, true) != 0 || !UniForceDirectories(folder) ||
        !QFile::setPermissions(path, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner))
        throw EFolderCreateError(folder);
}

void WriteHandOver(TVakConfig &config, const QString &fileName, const QString &number)
{
    TBigIniFile file(fileName);
    static const QRegularExpression lineEnd(u"[\\r\\n]"_s); // a folder's name can have them, and begin another line
    const auto write = [&file](const QString &key, QString value) {
        file.WriteString(ProgramHandOver::section, key, value.remove(lineEnd));
    };
    write(ProgramHandOver::program, GetApplicationExeName());
    write(ProgramHandOver::programTitle, QGuiApplication::applicationDisplayName());
    write(ProgramHandOver::parameters, CommandLineText());
    write(ProgramHandOver::extraParameter, ProgramHandOver::extraParameter);
    write(ProgramHandOver::projectFile, config.GetMainConfigFile());
    write(ProgramHandOver::language, config.GetViewerLanguage());
    write(ProgramHandOver::processId, QString::number(QCoreApplication::applicationPid()));
    write(ProgramHandOver::updateNumber, number);
    file.Finish();
}
} // namespace

void CopyProgramFiles(TVakConfig &config, const QString &folder, RunReport &report)
{
    CheckPlacesOfUpdates(config);
    const UpdateTarget target(config);
    QStringList files;
    FindFilesToList(files, folder, u"*.*"_s, false, true);
    for (const QString &file : files) {
        const QString name = file.toLower();
        if (name != "vak.cvk"_L1 && name != ProgramHandOver::fileName)
            target.CopyFile(folder + u'\\' + file, UniExtractFileDir(config.GetMainConfigFile()) + u'\\' + file,
                            report);
    }
}

void PrepareProgramUpdater(TVakConfig &config, const QString &folder, const QString &number, RunReport &report)
{
    const QString target = GetUpdaterFolder(config);
    MakePrivateFolder(target);
    auto discard = qScopeGuard([&] { DeleteDirectory(target, true); });
    if (!TCVPathCopy::CopyTreeExcluding(folder, target, excludedFiles, report))
        throw CVException(WideFormatText(TranslateWideText(u"!!Die Dateien konnten nicht nach %s kopiert werden"_s),
                                         {PathMap::ToNative(target)}));
    WriteHandOver(config, target + u'\\' + ProgramHandOver::fileName, number);
    discard.dismiss();
}

bool StartProgramUpdaterProcess(TVakConfig &config, RunReport &report)
{
    const QString program = FindInstalled(u"ts_update.exe"_s);
    if (!IsExistingFile(program)) {
        report.Message(WideFormatText(TranslateWideText(u"!!Datei %s existiert nicht"_s), {PathMap::ToNative(program)}),
                       mlWarning);
        return false;
    }
    const QString handOver = GetUpdaterFolder(config) + u'\\' + ProgramHandOver::fileName;
    if (ShellExecuteVerb(program, config.IsReadOnly(false) ? u"runas"_s : QString(), {PathMap::ToNative(handOver)}))
        return true;
    report.Message(TranslateWideText(u"!!Fehler bei Start von Programmupdate"_s), mlWarning);
    return false;
}
