#include "base/path_copy.h"
#include "base/path_map.h"
#include "base/paths.h"
#include "base/translation.h"
#include "config/medium_files.h"
#include "db/fallback_language.h"
#include "media/updates/update_importer.h"

#include <ranges>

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

// Lists the package behind its update, and its number in place of the position that follows that of the update.
void TBrannokUpdateImporter::AddPackage(int updateIndex, const QString &language, QStringList &numbers)
{
    TVakUpdateItem &update = m_updates.Items(updateIndex);
    const QString number = update.UpdNr + language;
    if (m_updates.IndexOfUpdNr(number) < 0) {
        TVakUpdateItem &package = m_updates.Insert(updateIndex + 1);
        package.UpdNr = number;
        package.Katalogkennung = update.Katalogkennung;
        package.Datum = update.Datum;
        package.Verfuegbar = true;
        package.Zipdatei = StripFileExtension(update.GetZipFileName()) + u'\\' + language + u".zip"_s;
        package.Beschreibung = WideFormatText(TranslateWideText(u"!!Dokumente zum Update %s in der Sprache %s"_s),
                                              {update.UpdNr, language});
        package.Typ = UpdateTypes::documents;
        if (const qint64 size = PackageSize(update, language); size > 0)
            package.Groesse = TVakUpdates::FormatZipSize(size);
    }
    if (!numbers.contains(number))
        numbers.insert(numbers.indexOf(update.UpdNr) + 1, number);
}

// The size of a data update is that of all that is fetched for it.
void TBrannokUpdateImporter::AfterListDownload()
{
    for (int i = 0; i < m_updates.Count(); ++i) {
        TVakUpdateItem &update = m_updates.Items(i);
        qint64 size = update.GetSizeInBytes();
        for (const QString &language : GetNeededLanguages(update))
            size += PackageSize(update, language);
        update.Groesse = TVakUpdates::FormatZipSize(size);
    }
}

void TBrannokUpdateImporter::PrepareSelection(QStringList &numbers)
{
    for (const QString &number : QStringList(numbers.rbegin(), numbers.rend())) {
        const int index = m_updates.IndexOfUpdNr(number);
        if (index < 0)
            continue;
        for (const QString &language : GetNeededLanguages(m_updates.Items(index)))
            AddPackage(index, language, numbers);
    }
    // What the server lacked before can be there by now. It goes first, as it is older.
    const QStringList missing = m_config.Read(Settings::missingPackages);
    for (const QString &package : missing | std::views::reverse) {
        const QString number = package.chopped(2);
        if (m_installed.contains(number) && !m_installed.contains(package) && m_updates.IndexOfUpdNr(number) >= 0)
            AddPackage(m_updates.IndexOfUpdNr(number), package.right(2), numbers);
    }
}

QStringList TBrannokUpdateImporter::GetApplicableUpdates()
{
    QStringList numbers = TVakStandardUpdateImporter::GetApplicableUpdates();
    for (const QString &number : std::as_const(m_installed)) {
        const int index = m_updates.IndexOfUpdNr(number);
        if (index < 0 || !BelongsToCatalogue(m_updates.Items(index), m_config))
            continue;
        for (const QString &language : GetNeededLanguages(m_updates.Items(index))) {
            if (!m_installed.contains(number + language))
                AddPackage(index, language, numbers);
        }
    }
    return numbers;
}

QStringList TBrannokUpdateImporter::FindReplacedUpdates(const TVakUpdateItem &update)
{
    QStringList numbers = TVakStandardUpdateImporter::FindReplacedUpdates(update);
    if (update.Typ != UpdateTypes::documents)
        return numbers;
    const QString language = update.UpdNr.right(2);
    for (int i = m_updates.Count() - 1; i > m_updates.IndexOfUpdNr(update.UpdNr); --i) {
        const TVakUpdateItem &newer = m_updates.Items(i);
        if (newer.Typ == UpdateTypes::data && m_installed.contains(newer.UpdNr + language) &&
            BelongsToCatalogue(newer, m_config))
            AddPackage(i, language, numbers);
    }
    return numbers;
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
    UpdatePlaces(m_config).CheckFiles(folder + u"\\Doku"_s, m_documentFolder);
    return TCVPathCopy::CopyTree(folder + u"\\Doku"_s, m_documentFolder, m_report);
}
