#include "base/path_copy.h"
#include "base/path_map.h"
#include "base/paths.h"
#include "base/translation.h"
#include "config/medium_files.h"
#include "db/fallback_language.h"
#include "media/updates/update_importer.h"

static qint64 PackageSize(const TVakUpdateItem &update, const QString &language)
{
    const qsizetype position = GetPackageLanguages(update).indexOf(language);
    return TVakUpdates::ParseZipSize(update.ExtCols.value(1).split(u',').value(position));
}

// Whether others use this installation, too: it is not in the user's own folder and they can read it.
static bool IsForEverybody(TVakConfig &config)
{
    const QString folder = UniExtractFileDir(config.GetMainConfigFile());
    return !PathMap::IsInside(PathMap::FromNative(QDir::homePath()), folder) &&
           QFile::permissions(PathMap::ToNative(folder)) & (QFile::ReadGroup | QFile::ReadOther);
}

// The author's reference catalogue has all documents.
QStringList TBrannokUpdateImporter::GetNeededLanguages(const TVakUpdateItem &update)
{
    const QStringList packed = GetPackageLanguages(update);
    if (packed.isEmpty() || m_config.GetPelmarIstRunning())
        return packed;
    if (IsForEverybody(m_config)) {
        QStringList used = packed;
        used.removeIf([&](const QString &language) {
            return language != m_config.GetDokuLanguage() &&
                   !m_database.RecordExists(u"DOKU"_s, {u"D_SPRACH"_s}, {language});
        });
        return used;
    }
    QStringList languages = {m_config.GetDokuLanguage()};
    if (languages.first() != "DE"_L1 && languages.first() != "EN"_L1)
        languages << GetBrannokFallbackLanguage(m_config);
    languages.removeIf([&](const QString &language) { return !packed.contains(language); });
    return languages;
}

// Behind its update.
void TBrannokUpdateImporter::AddPackage(int updateIndex, const QString &language)
{
    TVakUpdateItem &update = m_updates.Items(updateIndex);
    TVakUpdateItem &package = m_updates.Insert(updateIndex + 1);
    package.UpdNr = update.UpdNr + language;
    package.Katalogkennung = update.Katalogkennung;
    package.Datum = update.Datum;
    package.ContentTime = update.ContentTime;
    package.Verfuegbar = update.Verfuegbar;
    package.Zipdatei = StripFileExtension(update.GetZipFileName()) + u'\\' + language + u".zip"_s;
    package.Beschreibung =
        WideFormatText(TranslateWideText(u"!!Dokumente zum Update %s in der Sprache %s"_s), {update.UpdNr, language});
    package.Typ = UpdateTypes::documents;
    if (const qint64 size = PackageSize(update, language); size > 0)
        package.Groesse = TVakUpdates::FormatZipSize(size);
}

// The size of a data update is that of all that is fetched for it.
void TBrannokUpdateImporter::AfterListDownload()
{
    for (int i = m_updates.Count() - 1; i >= 0; --i) {
        TVakUpdateItem &update = m_updates.Items(i);
        qint64 size = update.GetSizeInBytes();
        for (const QString &language : GetNeededLanguages(update)) {
            size += PackageSize(update, language);
            AddPackage(i, language);
        }
        update.Groesse = TVakUpdates::FormatZipSize(size);
    }
}

std::unique_ptr<TImportXMLToTable> TBrannokUpdateImporter::CreateTableImporter(const QString &password)
{
    return std::make_unique<TBrannokImportXMLToTable>(m_database, password, m_report);
}

bool TBrannokUpdateImporter::ImportDocumentPackage(const TVakUpdateItem &update, const QString &folder)
{
    m_report.Message(
        WideFormatText(TranslateWideText(u"!!Dokumente für Sprache %s und Update Nr. %s werden importiert"_s),
                       {update.UpdNr.right(2), update.UpdNr}));
    const UpdateTarget target(m_config);
    TCVPathCopy copy;
    copy.CopyFile = [&](const QString &source, const QString &place) { target.CopyFile(source, place); };
    return copy.Execute(folder + u"\\Doku"_s, m_documentFolder, m_report);
}
