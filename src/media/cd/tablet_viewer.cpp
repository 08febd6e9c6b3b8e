/*
 * Prepares what the tablet viewer on a medium needs: its settings file, the start logo as PNG and
 * drawings converted beforehand. The settings come from a table that names their place and
 * default; each is read from the catalogue in the medium's variant and written over the viewer's
 * own file. The conversion is left to another process, whose exit code is the result.
 */
#include "media/cd/tablet_viewer.h"

#include "base/path_copy.h"
#include "base/path_map.h"
#include "base/program_starter.h"
#include "config/dom_config_file.h"
#include "config/viewer_programs.h"
#include "imaging/picture_convert.h"

namespace
{
// Settings of the viewer with their place in its file. In the catalogue they stand below the folder given.
struct ViewerSetting {
    // The key starts with a backslash, since it is appended to this folder for reading; the target
    // file gets the key alone.
    QString folder;
    QString key;
    // Its type also selects how the value is read and written: 4000 makes a setting an integer,
    // true a flag.
    std::variant<bool, int, QString> defaultValue;
};

const QList<ViewerSetting> &ViewerSettings()
{
    static const QString viewer = u"VIEWER\\OfflineTablet"_s;
    static const QString orders = u"DATABASE\\Bestellung\\OfflineTablet"_s;
    static const QList<ViewerSetting> settings = {
        {viewer, u"\\itssettings\\tabletCatalog\\showHierarchyIcons"_s, true},
        {viewer, u"\\itssettings\\base\\cvkVariantForSmallDisplays"_s, QString()},
        {viewer, u"\\itssettings\\base\\cvkVariantByUrlAllowed"_s, false},
        {viewer, u"\\itssettings\\userInterfaceLocalization\\j2eeStartScreen"_s, u"!!Für fehlende Parameter"_s},
        {viewer, u"\\cvsettings\\system\\imageUseSvgConversion"_s, true},
        {viewer, u"\\cvsettings\\system\\imageSvgConversionMaxWidthHeight"_s, 4000},
        {viewer, u"\\itssettings\\tabletCatalog\\simpleHierarchyTexts"_s, true},
        {viewer, u"\\itssettings\\tabletCatalog\\alignedColumnWidthsInLists"_s, true},
        {viewer, u"\\itssettings\\tabletCatalog\\internalBasketCombinedView"_s, false},
        {viewer, u"\\itssettings\\tabletCatalog\\noLogoOnSmallDisplays"_s, true},
        {orders, u"\\itssettings\\shoppingbasket\\add\\method"_s, u"!!Popup ohne Wechsel zum Warenkorb"_s},
        {orders, u"\\itssettings\\shoppingbasket\\add\\integerQty"_s, true},
    };
    return settings;
}

void CopySetting(TVakConfig &config, const ViewerSetting &setting, TVakConfigXML &target)
{
    const QString source = setting.folder + setting.key;
    if (const bool *flag = std::get_if<bool>(&setting.defaultValue))
        target.WriteBool(setting.key, config.ReadBool(source, *flag));
    else if (const int *number = std::get_if<int>(&setting.defaultValue))
        target.WriteInteger(setting.key, config.ReadInteger(source, *number));
    else
        target.WriteString(setting.key, config.ReadString(source, std::get<QString>(setting.defaultValue)));
}
} // namespace

bool WriteTabletViewerConfig(TVakConfig &config, const QString &sourceFile, const QString &targetFile,
                             const QString &configFileName, const QString &variant)
{
    // When the source is the target itself, or does not exist, the file already at the target is
    // what gets changed. Names that differ only in case count as the same file.
    if (IsExistingFile(sourceFile) && UpperCaseText(sourceFile) != UpperCaseText(targetFile))
        CopyFileWithProgress(sourceFile, targetFile);
    TVakConfigXML target;
    target.LoadFromFile(targetFile);
    // The caller's configuration is only borrowed: its variant returns at the end of the function,
    // also after an exception.
    const QScopedValueRollback readVariant(config.ReadVariant, variant);
    target.BeginCache();
    for (const ViewerSetting &setting : ViewerSettings())
        CopySetting(config, setting, target);
    // These two come from the caller and not from the table, as they point to the medium's
    // configuration instead of the author's.
    target.WriteString(u"itssettings\\base\\cvkPath"_s, configFileName);
    target.WriteString(u"itssettings\\base\\cvkVariant"_s, variant);
    target.EndCache();
    return true;
}

void ExportSplashImage(TVakConfig &config, const QString &fileName, QString &written)
{
    written.clear();
    const QString logo = config.ReadFileName(u"VIEWER\\Logos\\Start"_s);
    PngPicture picture;
    if (!IsExistingFile(logo) || !LoadPictureFileAsPng(logo, picture))
        return;
    // The name is set before the file is saved, so after an exception it can stand for a file that
    // is missing or not whole. On the early returns it stays empty.
    written = fileName.isEmpty() ? MakeTempFileName(u"splash.png"_s) : fileName;
    picture.SaveToFile(written);
}

// The converter is taken only if the viewer is a tablet catalogue file and the converter lies in
// the same folder.
QString GetPreConversionProgram(const QString &viewerProgram)
{
    const QString converter = UniExtractFileDir(viewerProgram) + u"\\DODavidav.exe"_s;
    return IsTabletCatalogueFile(viewerProgram) && IsExistingFile(converter) ? converter : viewerProgram;
}

bool RunImagesPreConversion(const QString &viewerProgram, const QString &language, const QString &logFile,
                            const std::function<bool()> &isCancelled)
{
    // The other process does not know the stored form of file names, so the log file is passed in
    // the native one.
    const QStringList arguments = {u"-args"_s,
                                   u"design=CorvaneBase"_s,
                                   u"language="_s + language,
                                   u"admin=true"_s,
                                   u"forcePreConvert=autoClose"_s,
                                   u"preConvertImageCacheDir=imageCache"_s,
                                   u"preConvertOutputLogFile="_s + PathMap::ToNative(logFile)};
    // Any exit code but 0 counts as failure.
    return StartProcessAndWait(GetPreConversionProgram(viewerProgram), arguments, isCancelled,
                               UniExtractFileDir(viewerProgram)) == 0;
}
