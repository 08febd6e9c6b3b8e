#include "config/media_settings.h"

#include "base/host_services.h"
#include "base/number_date_text.h"
#include "base/path_copy.h"
#include "base/translation.h"
#include "config/order_settings.h"
#include "config/program_settings.h"

namespace
{
void ReportNotCopied(RunReport &report, const QString &fileName)
{
    report.Message(WideFormatText(TranslateWideText(u"!!Datei %s kann nicht kopiert werden"_s), {fileName}), mlWarning);
}

// Copies a file into a folder of the medium and stores its name at key. False when it is missing or cannot be copied.
bool CopyNamedFile(const QString &fileName, const QString &targetDir, IVakConfigNat &targetConfig, const QString &key)
{
    if (!IsExistingFile(fileName))
        return false;
    const QString copy = targetDir + u'\\' + UniExtractFileName(fileName);
    try {
        CopyFileWithProgress(fileName, copy);
        targetConfig.WriteFileName(key, copy);
        return true;
    } catch (const std::exception &) {
        return false;
    }
}
} // namespace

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

bool CopyToCDOrigin(IVakConfigNat &config, const QString &key)
{
    const QString source = key.startsWith(u'\\') ? key.mid(1) : key;
    const QString target = u"USER\\CDORG\\"_s + source;
    ConfigCache cache(config);
    config.DeleteKey(target);
    CopyConfigSubtree(config, source, config, target);
    cache.Finish();
    return true;
}

bool CopyLogoToMedia(IVakConfigNat &config, IVakConfigNat &targetConfig, const QString &key, RunReport &report,
                     const QString &targetDir, const QString &folder)
{
    const QString fileName = config.ReadFileName(key);
    if (fileName.isEmpty() ||
        CopyNamedFile(fileName, StripTrailingDelimiters(targetDir) + u'\\' + folder, targetConfig, key))
        return true;
    ReportNotCopied(report, fileName);
    return false;
}

void CopyHelpFilesToMedia(IVakConfigNat &config, IVakConfigNat &targetConfig, RunReport &report,
                          const QString &targetDir)
{
    const QString helpDir = StripTrailingDelimiters(targetDir) + u"\\Help"_s;
    for (const QString &path : config.ReadSubKeysRecursive(u"HELPFILES"_s)) {
        const QString key = u"HELPFILES\\"_s + path;
        const QString fileName = config.ReadFileName(key);
        if (!fileName.isEmpty() && !CopyNamedFile(fileName, helpDir, targetConfig, key))
            ReportNotCopied(report, fileName);
    }
}

void CopyLogosToMedia(IVakConfigNat &config, IVakConfigNat *targetConfig, const QString &targetDir)
{
    for (const QString &name : config.ReadSubKeys(u"VIEWER\\Logos"_s)) {
        const QString key = u"VIEWER\\Logos\\"_s + name;
        const QString fileName = config.ReadFileName(key);
        if (!IsExistingFile(fileName))
            continue;
        const QString copy = u"LOGO\\"_s + UniExtractFileName(fileName);
        CopyFileWithProgress(fileName, StripTrailingDelimiters(targetDir) + u'\\' + copy);
        if (targetConfig)
            targetConfig->WriteString(key, copy);
    }
}

bool IsPriceEnabled(IVakConfigNat &config)
{
    const QString hostValue = HostServices::Current().GetHostGlobalValue(u"PriceEnabled"_s);
    return hostValue.isEmpty() ? config.Read(Settings::pricesEnabled) : TextToBool(hostValue);
}

bool IsDataBaseVersionAtLeast46(TVakConfig &config)
{
    return config.GetDataBaseVersion() >= 4.6;
}

QString ReadMultiSpracheText(TVakConfig &config, const QString &key, const QString &sourceText)
{
    TVakMultiSprache texts;
    config.ReadMultiSprache(key, texts, sourceText);
    return texts.GetText(config.GetViewerLanguage());
}

QStringList GetViewerAndDataBaseLanguages(TVakConfig &config)
{
    QStringList codes = config.GetViewerLanguages();
    for (const QString &code : config.GetDataBaseLanguages()) {
        if (!codes.contains(code))
            codes.append(code);
    }
    return codes;
}

void EnsureOrderAddressRequiredFields(TVakConfig &config)
{
    for (const QString &kind : {u"Absender"_s, u"Empfänger"_s}) {
        if (config.KeyExists(u"DATABASE\\Bestellung\\Pflichtfelder\\"_s + kind))
            continue;
        TBestAdressRecords addresses;
        MoveRequiredFieldsToDatabase(addresses, config, kind);
    }
}
