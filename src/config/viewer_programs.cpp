/*
 * Tells which viewer program belongs to a medium and judges programs and plug-in libraries by file
 * name, version text and product name. GetViewerProgramMode turns stored settings into a mode,
 * ViewerProgramByMode turns a mode into a path, and the former uses the latter to recognise the
 * desktop viewer.
 */
#include "config/viewer_programs.h"

#include "base/file_system.h"
#include "base/translation.h"
#include "base/user_interaction.h"
#include "base/wide_text.h"

QString ViewerProgramByMode(int mode, const QString &customPath)
{
    // The index is the ViewerMode value, so the order must follow the enum. vmCustom is 3, just
    // past the end, and gets customPath, as does -1.
    static const QStringList programs = {u"CdViewer\\Vak.exe"_s, u"CatalogViewer\\DODavidav.exe"_s,
                                         u"CatalogViewer\\RAVovodi.exe"_s};
    return mode >= 0 && mode < programs.size() ? FindInstalled(programs[mode]) : customPath;
}

int GetViewerProgramMode(IVakConfigNat &config, const QString &key, QString &programPath, int usual)
{
    programPath = config.ReadFileName(key);
    const int mode = config.ReadInteger(key + u"\\Mode"_s, -1);
    // A custom program without a path cannot be run, so it counts as not chosen. Modes 0 to 2 need
    // no path and pass.
    if (programPath.isEmpty() && (mode == -1 || mode == vmCustom))
        return usual;
    if (mode != -1)
        return mode;
    // Reached only without a stored mode: the path alone decides, compared without regard to case.
    return UpperCaseText(programPath) == UpperCaseText(ViewerProgramByMode(vmDesktop, {})) ? vmDesktop : vmCustom;
}

bool IsOldPluginDll(const QString &fileName)
{
    const QString name = LowerCaseText(UniExtractFileName(fileName));
    // The name is tested first, so that only files with a fitting name have their version read.
    return name.startsWith("vakplug"_L1) && name.endsWith(".dll"_L1) && !name.contains("lang_"_L1) &&
           CompareVersionStrings(GetFileVersionText(fileName), u"5.0"_s) < 0;
}

QStringList ListOldPluginDlls(const QString &folder)
{
    QStringList files;
    FindFilesToList(files, folder, u"VakPlug*.dll"_s);
    files.removeIf([](const QString &file) { return !IsOldPluginDll(file); });
    return files;
}

bool IsOlderFileVersion(const QString &fileA, const QString &fileB)
{
    return CompareVersionStrings(GetFileVersionText(fileA), GetFileVersionText(fileB)) < 0;
}

TMsgDlgBtn CheckViewerVersion(const QString &viewerFile, const QString &atelionFile)
{
    if (!UpperCaseText(viewerFile).contains("VAK.EXE"_L1) || !IsOlderFileVersion(viewerFile, atelionFile))
        return mbOK;
    const QString message = WideFormatText(
        TranslateWideText(u"!!Sie benutzen einen älteren CD/DVD-Viewers %s mit der aktuellen Atelion %s "_s),
        {GetFileVersionText(viewerFile), GetFileVersionText(atelionFile)});
    return MessageDialog(
        message + u"\r\n"_s +
            TranslateWideText(u"!!Es wird empfohlen Viewer und Atelion mit dem gleichen Versionsstand zu benutzen"_s),
        mtConfirmation, {mbOK, mbCancel});
}

bool IsJavaViewerFile(const QString &fileName)
{
    return GetProductNameLower(fileName).contains("javaviewer"_L1);
}

bool IsTabletCatalogueFile(const QString &fileName)
{
    return GetProductNameLower(fileName).contains("tablet catalogue offline"_L1);
}
