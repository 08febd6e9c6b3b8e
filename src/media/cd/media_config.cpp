/*
 * Builds the configuration of a medium from that of the catalogue and copies the files that it
 * names. WriteMediaConfiguration takes over everything, the standard settings first and the
 * current variant on top, and then overwrites or removes what a medium must have differently.
 * Secrets go after the last branch has come from the source, and the medium's own password is
 * written after that. The source is read through its ReadVariant, which some functions change for
 * a moment and restore by a rollback object. The functions for installers, documents and print
 * layouts also work alone on a target that exists.
 */
#include "media/cd/media_config.h"

#include "base/file_system.h"
#include "base/path_copy.h"
#include "base/path_map.h"
#include "base/translation.h"
#include "catalogprint/orders/order_print_config.h"
#include "catalogprint/viewer_parts_list.h"
#include "config/medium_files.h"
#include "config/medium_identity.h"
#include "config/order_settings.h"
#include "config/program_settings.h"
#include "db/plugin_filter.h"
#include "db/record_filter.h"
#include "dbbackends/database_settings.h"
#include "media/cd/external_installers.h"
#include "print/drawing_object.h"
#include "search/fulltext_index.h"

#include <QScopedValueRollback>

namespace
{
const QString variantsKey = u"Variants"_s;
const QString rootNodesKey = u"DATABASE\\Rootknoten"_s;
const QString userDocumentsKey = u"INSTALL\\USERDOCU"_s;

void ReportFile(RunReport &report, const QString &message, const QString &file)
{
    report.Message(WideFormatText(TranslateWideText(message), {PathMap::ToNative(file)}), mlError);
}

// Returns the name of the copy, which takes the place of nothing: a stranger's can be named like the viewer. Empty,
// with a message, when there is none.
QString CopyReported(TVakConfig &source, const QString &file, const QString &place, RunReport &report)
{
    const QString copy = TakeAlong(source, file, UniExtractFileDir(place));
    if (copy.isEmpty())
        report.Message(GetLeftBehindText(source, file), mlError);
    return copy;
}

// On the way down from the standard configuration one does not find what only the variant has.
void CopyKeysOfVariant(TVakConfig &source, TVakConfig &target, const QString &branch)
{
    // Lists what the variant has below the branch, but goes on with the path without the variant's
    // prefix. With the variant V1 and an empty branch, a child USER of Variants\V1 becomes the key
    // USER. If that key is valid for the variant, it is copied whole to its ordinary place in the
    // target; otherwise the search goes one level deeper, so that a variant with a few deep keys
    // does not replace the branches around them.
    const QString variantKey = variantsKey + u'\\' + source.ReadVariant;
    for (const QString &child : source.ReadSubKeys(ChildKey(variantKey, branch))) {
        const QString key = ChildKey(branch, child);
        if (source.IsVariantKeyValid(key, source.ReadVariant))
            target.CopyFrom(source, key);
        else
            CopyKeysOfVariant(source, target, key);
    }
}

void CopyVariants(const MediaOrder &order, TVakConfig &source, TVakConfig &target)
{
    // The full copy brought all variants along. The one of this medium already stands in the
    // ordinary keys, so just those that a tablet viewer can switch to come back below.
    target.DeleteKey(variantsKey);
    QStringList variants;
    if (order.GetType().hasTabletViewer)
        variants << source.ReadString(u"VIEWER\\OfflineTablet\\itssettings\\base\\cvkVariantForSmallDisplays"_s)
                 << order.tabletVariant;
    // Set after the list is filled, because the variant for small displays is a setting that is
    // read in the current variant. The variants themselves are then copied by their literal path,
    // without another variant laid over them.
    const QScopedValueRollback standard(source.ReadVariant, QString());
    for (const QString &variant : std::as_const(variants)) {
        const QString key = variantsKey + u'\\' + variant;
        // An empty name means the standard configuration, and the order's own variant is merged
        // already. A name without a key in the source is passed over.
        if (!variant.isEmpty() && variant != order.variant && source.KeyExists(key))
            target.CopyFrom(source, key);
    }
    // A copied variant can bring root nodes of its own, but the order decides which nodes the
    // medium has.
    target.DeleteKeyInAllVariants(rootNodesKey);
}

// From the variant where it has the key, else from the standard configuration.
void CopyKeyForVariant(TVakConfig &source, TVakConfig &target, const QString &key)
{
    // KeyExists is evaluated before the rollback object changes ReadVariant, so it still asks in
    // the current variant. When the key is missing there, the empty name selects the standard
    // configuration for the one copy below.
    const QScopedValueRollback variant(source.ReadVariant, source.KeyExists(key) ? source.ReadVariant : QString());
    target.CopyFrom(source, key);
}

// A medium has the passwords of this list, which its viewer needs, and no others: everybody who has it can read them.
// Nor does it concern the users which plants there are, where updates are published, or by which proxy the author
// reaches the web.
void RemoveSecrets(TVakConfig &target, const QString &databaseType)
{
    const QString update = u"USER\\Update\\"_s;
    // These are compared as beginnings of a key. The backslash at the end keeps a database type
    // from also matching another one whose name merely starts the same.
    const QStringList needed = {u"DATABASE\\"_s + databaseType + u'\\', Settings::fulltextPasswordKey,
                                u"VIEWER\\XVLViewer\\Security\\"_s, update + "Download\\Http\\Password"_L1,
                                update + "Download\\Ftp\\Password"_L1};
    static const QRegularExpression passwordName(u"passwor[dt]|kennwort"_s, QRegularExpression::CaseInsensitiveOption);
    // A key is secret if its Version attribute is 0 or 1, whatever its name, or if its last part
    // looks like a password and nothing lies below it.
    const auto isSecret = [&](const QString &path) {
        const QString cipher = target.ReadAttribute(path, u"Version"_s);
        // A table can have a field of such a name, with settings below it.
        return cipher == "0"_L1 || cipher == "1"_L1 ||
               (path.section(u'\\', -1).contains(passwordName) && target.ReadSubKeys(path).isEmpty());
    };
    for (const QString &path : target.ReadSubKeysRecursive({})) {
        // Variants repeat the ordinary keys below their name, so the prefix is cut off before
        // comparing: Variants\V1\USER\Update\Upload is judged as USER\Update\Upload. The deletion
        // still uses the full path.
        const bool isInVariant = path.startsWith(variantsKey + u'\\', Qt::CaseInsensitive);
        const QString key = isInVariant ? path.section(u'\\', 2) : path;
        const auto isBelow = [&](const QString &above) { return key.startsWith(above, Qt::CaseInsensitive); };
        // These go even if they hold no secret, and the list of needed passwords does not protect
        // them.
        const bool isOfAuthor = key.compare(update + "Upload"_L1, Qt::CaseInsensitive) == 0 ||
                                key.compare(Settings::plantVariantsKey, Qt::CaseInsensitive) == 0 ||
                                (isBelow(update) && key.contains("Proxy"_L1, Qt::CaseInsensitive));
        if (isOfAuthor || (isSecret(path) && std::ranges::none_of(needed, isBelow)))
            target.DeleteKey(path);
    }
}

// Users start with their own settings, but for some that the author has preset.
void WriteUserSettings(TVakConfig &source, TVakConfig &target)
{
    // Empties both branches, which the full copy has filled with the author's own settings. What
    // follows has to come after this, since it puts keys below USER back.
    target.DeleteSubKeys(u"USER"_s);
    target.DeleteSubKeys(u"PRINT"_s);
    // Called on the source before its keys are copied, so that whatever it sets there goes along.
    EnsureOrderAddressRequiredFields(source);
    for (const QString &key : {u"USER\\Bestellung"_s, u"DATABASE\\Bestellung\\Pflichtfelder"_s,
                               u"USER\\BestellAdressen"_s, u"USER\\ShowItemsOnImage"_s, u"USER\\DeleteLocal"_s})
        target.CopyFrom(source, key);
    // These fall back to the standard configuration when the variant lacks them, unlike the keys
    // above and below, which are copied as the current variant shows them.
    for (const QString &key : {u"USER\\Update"_s, Settings::updatesEnabled.key, u"USER\\Update\\Download"_s,
                               u"PELMAR\\Update\\MitUpdateMarks"_s, u"Plugin"_s})
        CopyKeyForVariant(source, target, key);
    for (const QString &key : {u"INSTALL"_s, u"USER\\Preis"_s})
        target.CopyFrom(source, key);

    const QString language = source.ReadString(u"INSTALL\\INSTVIEWERSPRACHE"_s, u"DE"_s);
    // With INSTVIEWERSPRACHE at FR and this switched on, all three languages become FR. Switched
    // off, FR applies to the viewer alone, and the data and documents keep the languages of the
    // source.
    const bool isSame = source.ReadBool(u"INSTALL\\SYNCSPRACHEN"_s, false);
    target.Write(Settings::viewerLanguage, language);
    target.Write(Settings::databaseLanguage, isSame ? language : source.GetDataBaseLanguage());
    target.Write(Settings::documentLanguage, isSame ? language : source.GetDokuLanguage());
}

// Nothing is chosen for the users. An update needs to know what the data were chosen by.
void WriteFilter(TVakFilter &dataFilter, TVakConfig &source, TVakConfig &target)
{
    // This is the filter by which the data were copied, with its values, under a key of its own.
    // It is not changed here: the filter that the users see is loaded separately below.
    if (source.Read(Settings::updatesEnabled))
        dataFilter.SaveStateToConfig(target, u"DATABASE\\SNRFilterExpSettings"_s);
    TVakFilter filter;
    filter.LoadFromConfig(source, GetFilterWrapper());
    for (int i = 0; i < filter.Count(); ++i) {
        TVakFilterTyp &criterion = filter.GetFilterTyp(i);
        // The criteria stay in the list for the users to fill in, but are switched off and lose
        // the author's values.
        criterion.FilterAktiv = false;
        criterion.FilterValue.clear();
    }
    filter.SaveStateToConfig(target);
}

// They lie beside the configuration, wherever the author has them.
void WriteViewerPrograms(const MediaOrder &order, TVakConfig &target)
{
    // With the target D:\Medium, a viewer C:\Programs\Viewer.exe is written as
    // D:\Medium\Viewer.exe. A medium without that kind of viewer gets an empty path, which
    // overwrites the author's from the full copy.
    for (const auto &[setting, isThere, program] :
         {std::tuple(Settings::cdViewerProgram, order.GetType().hasCDViewer, order.cdViewer),
          std::tuple(Settings::tabletViewerProgram, order.GetType().hasTabletViewer, order.tabletViewer)})
        target.Write(setting, isThere ? order.targetFolder + u'\\' + UniExtractFileName(program) : QString());
}

// Into the folder Icons, whose names then stand in the medium's configuration.
void CopyIcons(const QString &targetFolder, TVakConfig &source, TVakConfig &target, RunReport &report)
{
    // An icon whose file is missing is skipped without a message.
    const auto copyIcon = [&](const QString &key) {
        if (IsExistingFile(source.ReadFileName(key)))
            CopyLogoToMedia(source, target, key, report, targetFolder, u"Icons"_s);
    };
    UniForceDirectories(targetFolder + "\\Icons"_L1);
    const QString levelsKey = u"DATABASE\\Stueckliste\\Ebenen"_s;
    for (const QString &level : source.ReadSubKeys(levelsKey))
        copyIcon(levelsKey + u'\\' + level + "\\Icon"_L1);
    for (const QString &key : {u"PELMAR\\DefaultIcons\\Baugruppe"_s, u"PELMAR\\DefaultIcons\\Bauteil"_s}) {
        // Without the attribute the icon counts as the standard one and is not copied.
        if (!source.ReadBoolAttribute(key, u"IsStandard"_s, true))
            copyIcon(key);
    }
}

void CopyFiles(const QString &targetFolder, TVakConfig &source, TVakConfig &target, RunReport &report)
{
    CopyLogosToMedia(source, &target, targetFolder, report);
    for (const QString &key :
         {u"VIEWER\\Icon"_s, u"DATABASE\\Bestellung\\Logo"_s, u"Custom\\ImageAbout"_s, u"Custom\\Image"_s})
        CopyLogoToMedia(source, target, key, report, targetFolder);
    CopyHelpFilesToMedia(source, target, report, targetFolder);
    CopyIcons(targetFolder, source, target, report);
}

// Below the medium as it lies below the catalogue; what lies elsewhere goes into the given folder.
QString GetPlaceOnMedium(const QString &file, TVakConfig &source, const QString &targetFolder, const QString &elsewhere)
{
    // With the catalogue in C:\Cat and the target D:\M, the file C:\Cat\Docs\a.pdf goes to
    // D:\M\Docs\a.pdf. A file E:\x\a.pdf from outside goes to D:\M\HB\a.pdf if HB is the folder
    // given for such files.
    QString path = file;
    if (StripBaseDirectory(UniExtractFileDir(source.GetMainConfigFile()), path))
        return targetFolder + u'\\' + path;
    return targetFolder + u'\\' + elsewhere + u'\\' + UniExtractFileName(file);
}

template <typename Layout>
void CopyPrintLayout(TVakConfig &source, TVakConfig &target, RunReport &report)
{
    const auto layout = MakePrintObject<Layout>();
    layout->LoadStored(source);
    QStringList problems;
    // Works on the loaded layout, which is therefore saved to the target afterwards and not
    // before. Files that cause problems lead to warnings, and the layout is stored all the same.
    CopyPrintFiles(*layout, source, UniExtractFileDir(target.GetMainConfigFile()) + "\\Logo\\Print"_L1, problems);
    for (const QString &problem : std::as_const(problems))
        report.Message(problem, mlWarning);
    layout->SaveStored(target);
}
} // namespace

void CopyPrintConfigurations(TVakConfig &source, TVakConfig &target, RunReport &report)
{
    CopyPrintLayout<TPrintConfigStkListe>(source, target, report);
    CopyPrintLayout<TPrintConfigBestell>(source, target, report);
}

void WriteMediaConfiguration(const MediaOrder &order, TVakDbs &sourceData, TVakConfig &target, RunReport &report)
{
    TVakConfig &source = sourceData.GetConfig();
    {
        // The inner block ends this rollback before the variant is asked for again. First
        // everything is copied as the standard configuration has it, then the variant's keys
        // overwrite their counterparts.
        const QScopedValueRollback standard(source.ReadVariant, QString());
        target.CopyFrom(source, {});
    }
    if (!source.ReadVariant.isEmpty())
        CopyKeysOfVariant(source, target, {});
    WriteStrukturRootNodes(target, order.nodes);
    // A medium has either chosen nodes or a start point; with nodes, the start point of the order
    // is not written.
    if (order.nodes.isEmpty())
        order.start.SaveToConfig(target);
    target.ChangeGlobalPriceConfig(false, true);
    CopyVariants(order, source, target);
    WriteUserSettings(source, target);
    WriteFilter(sourceData.GetFilter(), source, target);
    target.WriteBool(u"PELMAR\\IMPORT\\Preise\\WriteLog"_s, false);
    SetLastExportType(target, order.exportType);
    target.Write(Settings::mediaAllMaterials.Of(order.GetType().settingsKey), order.allMaterials);
    target.Write(Settings::catalogueIdentifier, order.identifier);
    target.Write(Settings::auxIdentifiers, order.auxIdentifiers);
    WriteViewerPrograms(order, target);
    // Needs the target to be filled already, because the copying also changes names in its
    // configuration, which the full copy would overwrite.
    CopyFiles(order.targetFolder, source, target, report);
    CopyPrintConfigurations(source, target, report);
    if (order.withInstallers)
        CopyExternalInstallers(order.targetFolder, source, target, report);

    const QString databaseType = GetMediaDatabaseType(order.exportType, source);
    // Has to follow the last copying from the source, since branches such as INSTALL or
    // USER\Update could bring secrets back. The settings of this database type are spared.
    RemoveSecrets(target, databaseType);
    // Without data of its own the medium works on the catalogue's database and keeps the password
    // for it, which RemoveSecrets has spared.
    if (!order.GetType().copiesData)
        return;
    // A copied database has the password of the order, not the catalogue's. Without one the key
    // must go, or the catalogue's password would stay on the medium. Written before RemoveSecrets,
    // the key would merely be spared, but the catalogue's value could not be told from it.
    const QString passwordKey = u"DATABASE\\"_s + databaseType + u"\\Password"_s;
    if (order.password.isEmpty())
        target.DeleteKey(passwordKey);
    else
        target.WriteEncryptedString(passwordKey, order.password, 1);
}

void WriteDatabaseSettings(const MediaOrder &order, TVakConfig &target)
{
    const QString &folder = order.targetFolder;
    const QString data = folder + "\\Data"_L1;
    // A medium with its own data uses the default database type from local files, whatever the
    // catalogue uses. The server settings are therefore deleted below, not just switched off.
    target.Write(Settings::databaseType, Settings::databaseType.defaultValue);
    target.Write(Settings::h2DataFolder, data);
    target.Write(Settings::h2LocalFolder, data);
    target.DeleteKey(u"DATABASE\\AdsTable\\PersistStringType"_s);
    for (const QString &key : {Settings::h2Server.key, Settings::h2Port.key, Settings::h2ServerDatabase.key})
        target.DeleteKey(key);
    target.Write(Settings::maxTransactionRows.Of(u"DATABASE\\H2Database"_s), 10'000);
    target.Write(Settings::h2OnServer, false);
    target.SetPdfPath(folder + "\\Doku"_L1);
    target.Write(Settings::fulltextFolder, folder + "\\Lucene"_L1);
    // The folder for the full-text index is named above but not made here.
    for (const QString &needed : {data, folder + "\\Doku"_L1})
        UniForceDirectories(needed);
}

void CopyExternalInstallers(const QString &targetFolder, TVakConfig &source, TVakConfig &target, RunReport &report)
{
    TVakExtInstList installers;
    installers.LoadFromConfig(source);
    // Runs backwards because Delete moves the later entries down: the entries still to be visited
    // keep their numbers.
    for (int i = installers.Count() - 1; i >= 0; --i) {
        QString &program = installers.Items(i)->InstallExe;
        // The number keeps programs of the same name from different folders apart. It is the
        // number in the source: if the second of three is missing, the third is stored as
        // Install1, but a program from outside the catalogue still lies in ExtInstaller\2.
        const QString place = GetPlaceOnMedium(program, source, targetFolder, u"ExtInstaller\\"_s + QString::number(i));
        if (!IsExistingFile(program)) {
            ReportFile(report, u"!!Datei %s nicht gefunden!"_s, program);
            installers.Delete(i);
        } else if (const QString copy = CopyReported(source, program, place, report); !copy.isEmpty()) {
            program = copy;
        }
    }
    installers.SaveToConfig(target);
}

void CopyUserDocuments(const QString &targetFolder, TVakConfig &source, TVakConfig &target, RunReport &report)
{
    const QString sourceFolder = UniExtractFileDir(source.GetMainConfigFile());
    // Each lies inside the other only if both are the same folder. The target's entries then stay
    // as they are.
    if (PathMap::IsInside(sourceFolder, targetFolder) && PathMap::IsInside(targetFolder, sourceFolder))
        return; // they are there
    TVakMultiSprache documents;
    source.ReadMultiSprache(userDocumentsKey, documents);
    documents.SetFileMode(true);
    const QStringList available = source.GetAvailableLanguages();
    bool isTold = false;
    QMap<QString, QString> copies; // several languages can share one
    for (const QString &language : documents.GetLanguages()) {
        const QString file = source.ExpandFileName(userDocumentsKey, documents.GetText(language));
        if (file.isEmpty() || !available.contains(language))
            continue;
        // The exchange returns the old value, so the message comes once, before the first
        // document, and not at all when there is none.
        if (!std::exchange(isTold, true))
            report.Message(TranslateWideText(u"!!Zusatzdokumentation wird kopiert"_s));
        if (!IsExistingFile(file) && !copies.contains(file))
            ReportFile(report, u"!!Datei %s existiert nicht"_s, file);
        else if (!copies.contains(file))
            copies[file] = CopyReported(source, file, GetPlaceOnMedium(file, source, targetFolder, u"HB"_s), report);
        // Reading the map with brackets also enters an empty copy for a missing file, so a second
        // language with the same file does not report it again. An empty copy leaves the text of
        // that language unchanged.
        if (const QString copy = copies[file]; !copy.isEmpty())
            documents.SetText(language, copy);
    }
    if (isTold)
        target.WriteMultiSprache(userDocumentsKey, documents);
}
