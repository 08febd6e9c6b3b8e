#include "media/cd/media_order.h"

#include "base/file_system.h"
#include "base/path_map.h"
#include "base/translation.h"
#include "config/program_settings.h"
#include "config/viewer_programs.h"
#include "db/database_setup.h"
#include "dbbackends/database_settings.h"
#include "dbbackends/h2_backend.h"
#include "dbbackends/h2_files.h"
#include "media/cd/medium_folder.h"
#include "search/fulltext_index.h"

#include <QScopedValueRollback>

namespace
{
enum Cipher { oldCipher = 0, newCipher = 1 };

// The password that the wizard offers again.
struct PasswordKeys {
    explicit PasswordKeys(int exportType) : readable(GetExportTypeKey(exportType) + "\\Password"_L1) {}

    QString readable; // of older catalogues
    QString encrypted = readable + "Enc"_L1;
};

QString ReadProgram(TVakConfig &config, const QString &key, ViewerMode usual)
{
    QString program;
    const int mode = GetViewerProgramMode(config, key, program, usual);
    return ViewerProgramByMode(mode, program);
}

// Folders without content are in nobody's way.
bool HoldsSomething(const QString &path)
{
    bool isFolder = UniDirectoryExists(path), isEmpty = true;
    if (isFolder)
        EnumerateDirectory(path, u"*"_s, [&](const QString &, const QFileInfo &) { return isEmpty = false; });
    return isFolder ? !isEmpty : PathExists(path);
}

// What a medium would replace in the folder though it belongs to no former one; empty when there is nothing.
QString FindForeignPart(const MediaOrder &order)
{
    const QString &target = order.targetFolder;
    if (IsMedium(target))
        return {};
    QStringList paths(target + u"\\Vak.cvk"_s);
    for (const QString &part : ListMediumParts(order))
        paths << target + part;
    const auto foreign = std::ranges::find_if(paths, HoldsSomething);
    return foreign == paths.end() ? QString() : *foreign;
}

bool Overlap(const QString &folderA, const QString &folderB)
{
    return PathMap::IsInside(folderA, folderB) || PathMap::IsInside(folderB, folderA);
}

// Also replaces a readable one.
void WriteMediaPassword(TVakConfig &config, int exportType, const QString &password)
{
    const PasswordKeys keys(exportType);
    ConfigCache cache(config);
    config.WriteEncryptedString(keys.encrypted, password, newCipher);
    config.DeleteKey(keys.readable);
    cache.Finish();
}
} // namespace

bool IsPriceExportActive(TVakConfig &config, const QString &variant)
{
    const QScopedValueRollback readVariant(config.ReadVariant, variant);
    return config.Read(Settings::pricesEnabled);
}

QList<VersionedKey> ReadNodeList(const QString &nodes, const QString &versions)
{
    QList<VersionedKey> keys;
    const QStringList versionList = versions.split(u'\t');
    for (const QString &node : nodes.split(u'\t', Qt::SkipEmptyParts))
        keys << VersionedKey{node, versionList.value(keys.size())};
    return keys;
}

MediaOrder LoadMediaOrder(TVakConfig &config, int exportType, const QString &variant)
{
    const QScopedValueRollback readVariant(config.ReadVariant, variant);
    MediaOrder order{.exportType = exportType, .variant = variant};
    const QString &key = order.GetType().settingsKey;
    const auto read = [&](const auto &setting) { return config.Read(setting.Of(key)); };

    order.targetFolder = StripTrailingDelimiters(read(Settings::mediaFolder));
    order.nodes = ReadStrukturRootNodes(config);
    order.start.LoadFromConfig(config, config.GetDokuLanguage());
    order.cdViewer = ReadProgram(config, Settings::cdViewerKey, vmDesktop);
    order.tabletViewer = ReadProgram(config, Settings::tabletViewerKey, vmTablet);
    if (order.GetType().hasTabletViewer && config.ReadBool(key + "\\TabletVariantEnabled"_L1, false))
        order.tabletVariant = config.ReadString(key + "\\TabletVariant"_L1);
    if (config.Read(Settings::hasIdentifier))
        order.identifier = config.Read(Settings::catalogueIdentifier);
    order.auxIdentifiers = config.Read(Settings::auxIdentifiers);
    if (order.GetType().copiesData && read(Settings::mediaHasPassword))
        order.password = ReadMediaPassword(config, exportType);
    order.allMaterials = read(Settings::mediaAllMaterials);
    order.updateFullText = read(Settings::mediaUpdateFullText);
    order.withoutPrices = read(Settings::mediaWithoutPrices);
    order.convertDrawings = read(Settings::mediaConvertDrawings);
    if (read(Settings::mediaHasLog))
        order.log = {.fileName = ReadMediaLogFile(config, exportType), .isUnicode = config.IsUnicodeLogFile()};
    return order;
}

void SaveMediaOrder(const MediaOrder &order, TVakConfig &config)
{
    const QScopedValueRollback writeVariant(config.WriteVariant, order.variant);
    const TMakeCDExportTypesDef &type = order.GetType();
    const auto write = [&](const auto &setting, const auto &value) {
        config.Write(setting.Of(type.settingsKey), value);
    };
    ConfigCache cache(config);
    write(Settings::mediaFolder, order.targetFolder);
    config.Write(Settings::cdViewerProgram, order.cdViewer);
    config.Write(Settings::tabletViewerProgram, order.tabletViewer);
    config.Write(Settings::hasIdentifier, !order.identifier.isEmpty());
    if (order.identifier.isEmpty())
        config.DeleteKey(Settings::catalogueIdentifier.key);
    else
        config.Write(Settings::catalogueIdentifier, order.identifier);
    config.Write(Settings::auxIdentifiers, order.auxIdentifiers);
    write(Settings::mediaAllMaterials, order.allMaterials);
    write(Settings::mediaUpdateFullText, order.updateFullText);
    if (type.copiesData && IsPriceExportActive(config, order.variant)) // else nobody was asked
        write(Settings::mediaWithoutPrices, order.withoutPrices);
    config.WriteString(type.settingsKey + "\\CopyDatabaseType"_L1, GetMediaDatabaseType(order.exportType, config));
    write(Settings::mediaHasPassword, !order.password.isEmpty());
    if (!order.password.isEmpty())
        WriteMediaPassword(config, order.exportType, order.password);
    write(Settings::mediaHasLog, !order.log.fileName.isEmpty());
    if (!order.log.fileName.isEmpty())
        write(Settings::mediaLog, order.log.fileName);
    if (type.hasTabletViewer)
        write(Settings::mediaConvertDrawings, order.convertDrawings);
    cache.Finish();
}

QString ReadMediaLogFile(TVakConfig &config, int exportType)
{
    const TMakeCDExportTypesDef &type = ExportTypes()[exportType];
    const QString chosen = config.Read(Settings::mediaLog.Of(type.settingsKey));
    return chosen.isEmpty() ? config.ExpandRelativePath(type.logFile) : chosen;
}

QString ReadMediaPassword(TVakConfig &config, int exportType)
{
    const PasswordKeys keys(exportType);
    const QString readable = config.ReadString(keys.readable);
    if (readable.isEmpty())
        return config.ReadEncryptedString(keys.encrypted);
    if (!config.IsReadOnly(false))
        WriteMediaPassword(config, exportType, readable);
    return readable;
}

QStringList ListMediumParts(const MediaOrder &order)
{
    QStringList parts = {u"\\Data"_s, u"\\Doku"_s, u"\\Lucene"_s, u"\\MatIndex"_s};
    const TMakeCDExportTypesDef &type = order.GetType();
    const auto hasLibraries = [](const QString &program) {
        return IsExistingFile(program) && (IsJavaViewerFile(program) || IsTabletCatalogueFile(program));
    };
    if ((type.hasCDViewer && hasLibraries(order.cdViewer)) ||
        (type.hasTabletViewer && hasLibraries(order.tabletViewer)))
        parts << u"\\lib"_s << u"\\rt"_s;
    return parts;
}

QString FindFolderProblem(const MediaOrder &order, TVakConfig &config)
{
    const QString &target = order.targetFolder;
    if (target.trimmed().isEmpty())
        return TranslateText(u"!!Das Verzeichnis darf nicht leer sein"_s);

    const TMakeCDExportTypesDef &type = order.GetType();
    if (const QString problem = FindShareProblem(target); type.copiesData && !problem.isEmpty())
        return problem;
    for (const QString &viewer :
         {type.hasCDViewer ? order.cdViewer : QString(), type.hasTabletViewer ? order.tabletViewer : QString()}) {
        if (!viewer.isEmpty() && PathMap::IsInside(UniExtractFileDir(viewer), target))
            return TranslateText(u"!!Das Ausgabeverzeichnis darf nicht gleich dem Viewerverzeichnis sein"_s);
    }

    const QScopedValueRollback readVariant(config.ReadVariant, order.variant);
    const QStringList sourceFolders = {config.Read(Settings::h2DataFolder), config.GetLocalDataBaseFolder(),
                                       config.GetPdfPath(), config.Read(Settings::fulltextFolder)};
    bool isSource = PathMap::IsInside(config.GetMainConfigFile(), target + "\\Vak.cvk"_L1);
    for (const QString &part : ListMediumParts(order)) {
        for (const QString &folder : sourceFolders)
            isSource = isSource || (!folder.isEmpty() && Overlap(folder, target + part));
    }
    if (isSource)
        return TranslateText(u"!!Im Ausgabeverzeichnis liegt der Katalog, aus dem das Medium entsteht"_s);
    const QString foreign = FindForeignPart(order);
    return foreign.isEmpty()
               ? QString()
               : WideFormatText(TranslateText(u"!!%s gehört zu keinem Medium und ginge verloren. Bitte wählen Sie ein "
                                              "anderes Ausgabeverzeichnis."_s),
                                {PathMap::ToNative(foreign)});
}

QString FindIndexProblem(const MediaOrder &order, TVakConfig &config)
{
    const int maximum = TVakDbsDataBaseH2().GetDBLimit(dlIndexLength);
    QStringList indexes;
    if (!order.GetType().checksIndexLengths ||
        CheckIndexLengths(maximum, *config.GetDataBaseDescription(), config.GetViewerLanguage(), false, indexes))
        return {};
    const QString emptyLine = u"\r\n\r\n"_s;
    return WideFormatText(TranslateText(u"!!Indizes übersteigen maximal zulässige Länge (%d)!"_s), {maximum}) + u' ' +
           TranslateText(u"!!Folgende Indexe sind betroffen:"_s) + emptyLine + indexes.join("\r\n"_L1) + emptyLine +
           TranslateText(u"!!Publizieren Katalog nicht möglich!"_s);
}

bool ExportExists(const MediaOrder &order)
{
    const TMakeCDExportTypesDef &type = order.GetType();
    const auto holds = [&](const QString &program) {
        return IsExistingFile(order.targetFolder + u'\\' + UniExtractFileName(program));
    };
    return type.asksBeforeReplacing &&
           ((type.hasCDViewer && holds(order.cdViewer)) || (type.hasTabletViewer && holds(order.tabletViewer)));
}
