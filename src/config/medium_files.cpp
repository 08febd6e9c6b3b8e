#include "config/medium_files.h"

#include "base/path_copy.h"
#include "base/path_map.h"
#include "base/translation.h"
#include "config/program_settings.h"

namespace
{
void ReportNotCopied(RunReport &report, const QString &fileName)
{
    report.Message(
        WideFormatText(TranslateWideText(u"!!Datei %s kann nicht kopiert werden"_s), {PathMap::ToNative(fileName)}),
        mlWarning);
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

UpdatePlaces::UpdatePlaces(IVakConfigNat &config)
{
    if (config.GetPelmarIstRunning())
        return;
    const QString folder = UniExtractFileDir(config.GetMainConfigFile());
    m_folder = PathMap::FollowLinks(folder);
    m_documents = PathMap::FollowLinks(config.Read(Settings::pdfFolder)) + u'/';
    m_isHome = PathMap::IsInside(folder, PathMap::FromNative(QDir::homePath()));
}

void UpdatePlaces::Check(const QString &target) const
{
    if (m_folder.isEmpty() || target.isEmpty()) // where no folder is named nothing is written
        return;
    if (m_isHome)
        throw CVException(WideFormatText(
            TranslateWideText(u"!!Der Katalog liegt zwischen Ihren eigenen Dateien in %s. Dort dürfen Updates nichts "
                              "schreiben. Bitte verschieben Sie ihn in einen eigenen Ordner."_s),
            {m_folder}));
    const QString place = PathMap::FollowLinks(target);
    const auto isBelow = [&place](const QString &folder) { return (place + u'/').startsWith(folder); };
    const bool isDocument = m_documents != m_folder + u'/' && isBelow(m_documents);
    const QString named = isDocument ? m_documents : place;
    // Other desktops leave such files wherever they show a folder, also in that of the author's viewer.
    static const QRegularExpression hidden(u"/\\.(?!(DS_Store|directory|_[^/]*)$)"_s);
    if (isBelow(m_folder + u'/') && !named.mid(m_folder.size()).contains(hidden))
        return;
    const QString native = PathMap::ToNative(target);
    throw CVException(WideFormatText(
        TranslateWideText(u"!!Updates dürfen nur in den Ordner des Katalogs schreiben (%s), nicht nach %s. "
                          "Bitte bringen Sie alles, was zum Katalog gehört, in diesen Ordner. Als Ganzes darf er auf "
                          "einem anderen Datenträger liegen."_s),
        {m_folder, native == place || place.isEmpty() ? native : native + u" → "_s + place}));
}

void UpdatePlaces::CheckFiles(const QString &source, const QString &target) const
{
    QStringList files;
    FindFilesToList(files, source, u"*.*"_s, false, true);
    for (const QString &file : std::as_const(files))
        Check(target + u'\\' + file);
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
