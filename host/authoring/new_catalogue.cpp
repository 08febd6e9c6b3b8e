/*
 * Makes a new catalogue in an empty folder out of the sample. The form collects folder, name,
 * languages and database type, and MakeCatalogue does the work: it copies the sample's files,
 * removes the values that belong to its maker, writes the settings, and then creates the catalogue
 * and fills its tables from the texts. The order matters, because each step builds on the files
 * left by the one before. If a step fails, what was made so far is deleted.
 */
#include "host/authoring/new_catalogue.h"

#include "host/catalogue.h"
#include "host/sample_catalogue.h"

#include "base/file_system.h"
#include "base/path_copy.h"
#include "base/path_map.h"
#include "base/paths.h"
#include "base/translation.h"
#include "config/language_table.h"
#include "config/medium_identity.h"
#include "config/program_settings.h"
#include "db/model/database_types.h"
#include "import/price_import.h"
#include "serialstart/plant_variants.h"
#include "ui/dialog_frame.h"
#include "ui/form_helpers.h"
#include "ui/message_dialogs.h"
#include "ui/value_edits.h"

#include <QCollator>
#include <QRegularExpression>

#include <unicode/translit.h>

namespace
{
const QString documentFolder = u"documents"_s;
// The slash lets it be appended to a folder directly; for the name within the sample it is cut off
// again.
const QString enumerationFile = u"/enumerations.txt"_s;

// The plants and series are those of the sample's maker.
void RemoveForeignValues(const QString &folder)
{
    // Each match takes a whole line with its line break, so no empty lines remain. The space after
    // the word is required: a line that begins with "Werkstoff" stays.
    static const QRegularExpression foreign(u"^(Werk|Baureihe) .*\n"_s, QRegularExpression::MultilineOption);
    const QString fileName = PathMap::FromNative(folder + enumerationFile);
    WriteStringToFile(fileName, QString::fromUtf8(OpenFileForReading(fileName)->readAll()).remove(foreign).toUtf8());
}

// What the sample does not say in a language is there in English, for people to translate.
void AddLanguages(TVakConfig &config, const QStringList &languages)
{
    for (const QString &key : config.ReadSubKeysRecursive({})) {
        // Only keys marked in this way hold a text in several languages, with one subkey for each
        // language.
        if (config.ReadAttribute(key, u"CVSP"_s) != "ML"_L1)
            continue;
        TVakMultiSprache text;
        config.ReadMultiSprache(key, text, {});
        for (const QString &language : languages) {
            // Texts that are there are not overwritten. If a key has DE and EN and FR is wanted,
            // its new subkey FR gets the English text.
            if (!text.GetLanguages().contains(language))
                config.WriteString(key + u'\\' + language, text.GetText(u"EN"_s));
        }
    }
}

// Layouts keep the place for a logo, without that of the sample's maker.
void RemoveForeignLogo(TVakConfig &config)
{
    const QString logo = u"icons\\loader.png"_s;
    for (const QString &key : config.ReadSubKeysRecursive({})) {
        // Compares the value too, so other pictures in the layouts are kept. The key itself
        // remains, with an empty value.
        if (key.endsWith("\\File"_L1) && config.ReadString(key) == logo)
            config.WriteString(key, {});
    }
    config.DeleteKey(Settings::trainingPicture.key);
}

// Next year's edition belongs together with this one, so a year near this one does not count in a name. It may be
// everything that is there.
QString RemoveYear(const QString &name)
{
    QString rest = name;
    const int thisYear = QDate::currentDate().year();
    // Covers five years, from two before this one to two after it; an older year in a name is
    // taken as part of it. Separators in front go too: in 2027, "Parts, 2027/28" becomes "Parts".
    for (int year = thisYear - 2; year <= thisYear + 2; ++year) // also 2027/28, but not ZR2027
        rest.remove(QRegularExpression(u"[\\s,/_-]*(?<![A-Za-z0-9])%1([-/]\\d\\d)?(?![A-Za-z0-9])"_s.arg(year)));
    // A year in brackets leaves an empty pair behind: "Parts (2027)" is "Parts ()" at this point
    // and "Parts" afterwards.
    rest = rest.remove(u"()"_s).simplified();
    return rest.isEmpty() ? name : rest;
}

// With the letters that media accept, whatever the alphabet.
QString MakeIdentifier(const QString &name)
{
    UErrorCode error = U_ZERO_ERROR;
    // Other scripts are first turned into Latin letters, then these into ASCII by German rules, so
    // "Getränke" becomes "Getraenke". If ICU cannot provide this, the pointer is null and the name
    // goes through the file name filters as it is.
    const std::unique_ptr<icu::Transliterator> letters(
        icu::Transliterator::createInstance("Any-Latin; de-ASCII", UTRANS_FORWARD, error));
    icu::UnicodeString text(name.utf16(), name.size());
    if (letters)
        letters->transliterate(text);
    return KeepFileNameChars(ReplaceInvalidFileNameChars(QString::fromUtf16(text.getBuffer(), text.length())));
}

void WriteSettings(const QString &projectFile, const NewCatalogue &wanted)
{
    TVakConfigExe config;
    config.SetMainConfigFile(projectFile, true);
    ConfigCache cache(config);
    // These settings of the sample are not carried over into the new catalogue.
    for (const QString &key : {u"USER\\BestellAdressen"_s, u"USER\\Bestellung"_s, u"USER\\SNRFilter"_s,
                               u"USER\\Plugin\\BrannokStart\\SetFallbackLanguage"_s, Settings::priceCountry.key,
                               Settings::currency.key, Settings::priceCountries.key, Settings::priceCurrencies.key})
        config.DeleteKey(key);
    // By these two, users' settings and updates tell it from other catalogues.
    const QString name = RemoveYear(wanted.name);
    config.Write(Settings::programFolder, ReplaceInvalidFileNameChars(name));
    config.Write(Settings::catalogueIdentifier, MakeIdentifier(name));
    // German and English are added for the menus, whatever the languages of the texts: FR alone
    // gives FR, DE, EN. Duplicates are removed, with the first one keeping its place.
    QStringList menus = wanted.languages + QStringList{u"DE"_s, u"EN"_s};
    menus.removeDuplicates();
    config.Write(Settings::viewerLanguages, menus);
    for (const QString &key : {u"INSTALL\\AVAILLANG"_s, u"DATABASE\\LANGUAGES"_s, u"DATABASE\\Doku\\LANGUAGES"_s,
                               u"DATABASE\\SNRFilter\\Filter1\\FilterPreValues"_s})
        config.WriteStringList(key, wanted.languages);
    // The values that it begins with have texts in English.
    QStringList fallback = wanted.languages + QStringList(u"EN"_s);
    fallback.removeDuplicates();
    config.WriteStringList(u"DATABASE\\LANGUAGESFALLBACK"_s, fallback);
    AddLanguages(config, wanted.languages);
    RemoveForeignLogo(config);
    // The language of the running program need not be among the chosen ones, so it goes through
    // ValidateLanguage, once for the viewer and once for the data. The language lists are written
    // before that.
    config.Write(Settings::viewerLanguage, config.ValidateLanguage(TVakConfig::lkViewer, GetTranslationLanguage()));
    const QString language = config.ValidateLanguage(TVakConfig::lkDataBase, GetTranslationLanguage());
    for (const auto &setting : {Settings::databaseLanguage, Settings::documentLanguage})
        config.Write(setting, language);
    config.SetPdfPath(documentFolder);
    // Without a choice, the type in the sample's settings stays.
    if (!wanted.databaseType.isEmpty())
        config.Write(Settings::databaseType, wanted.databaseType);
    cache.Finish();
    UniDeleteFile(ReplaceFileExtension(projectFile, u".~cvk"_s)); // the sample's
    const DatabaseType *type = FindDatabaseType(config.GetDataBaseType());
    // File databases need no further settings here, and an unknown type cannot be configured.
    if (!type || type->IsFiles())
        return;
    TVakDbsExe server;
    // The server keeps a pointer to the configuration, which is declared earlier and so outlives
    // it.
    server.SetConfig(&config);
    server.Configure();
}
} // namespace

void MakeCatalogue(Catalogue &catalogue, const NewCatalogue &wanted)
{
    const QDir folder(wanted.folder);
    const bool isThere = folder.exists();
    // Hidden and system files count as content too. Since the folder starts out empty, a later
    // clean-up can delete everything in it without touching files of others.
    if (isThere && !folder.isEmpty(QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot))
        throw CVException(TranslateText(u"!!Dieser Ordner ist nicht leer:"_s) + u' ' + wanted.folder);
    SetLastingFolder({}); // it may be that of the open one, which somebody has deleted
    // Also brings the catalogue's folder itself into being if it is not there yet.
    if (!MakeSharedFolder(folder.absoluteFilePath(documentFolder)))
        throw EFolderCreateError(PathMap::FromNative(wanted.folder));
    // Runs when an exception leaves the function. It is set up only now, because before this there
    // is nothing of ours to delete. A folder that was there already is emptied but not removed.
    auto discard = qScopeGuard([&] {
        DeleteDirectoryTree(PathMap::FromNative(wanted.folder), !isThere); // its rights stay
    });
    const QString projectName = u"catalogue.cvk"_s;
    for (const QString &name : {projectName, enumerationFile.sliced(1), u"icons"_s, u"report"_s})
        CopyFromSample(name, wanted.folder);
    // Must be done before the tables are filled from the texts in this folder, or the sample's
    // values would get into the database.
    RemoveForeignValues(wanted.folder);
    const QString projectFile = PathMap::FromNative(folder.filePath(projectName));
    WriteSettings(projectFile, wanted);
    catalogue.Create(projectFile, [&] { FillTablesFromTexts(catalogue.Database(), wanted.folder, RunReport::None()); });
    // From here on the catalogue is complete and stays.
    discard.dismiss();
}

NewCatalogueForm::NewCatalogueForm(QObject *owner, Catalogue &catalogue)
    : TCVForm(owner), m_catalogue(catalogue), m_folder(Named(u"Folder"_s, new PathEdit(PathEdit::Folder))),
      m_name(Named(u"Name"_s, new QLineEdit)), m_type(Named(u"DatabaseType"_s, new QComboBox))
{
    setObjectName(u"NewCatalogueForm"_s);
    setWindowTitle(u"!!Neuer Katalog"_s);
    m_folder->setMinimumWidth(TextWidth(*this, 50));
    auto *title = new TCVTitle(u"!!Ein leerer Katalog mit den üblichen Einstellungen"_s);
    title->SetSubCaption(u"!!Der Name, ohne Jahr, unterscheidet ihn bei den Empfängern von anderen Katalogen."_s);
    auto *buttons = new TCVButtonPanel(dsDialog, {btOK, btAbbrechen});
    buttons->OnClickOk = [this] { TakeOver(); };
    FillTypes();

    auto *fields = new QFormLayout;
    fields->addRow(u"!!Neuer oder leerer Ordner:"_s, m_folder);
    fields->addRow(u"!!Name des Katalogs:"_s, m_name);
    fields->addRow(u"!!Datenbank:"_s, m_type);
    auto *languages = new QGroupBox(u"!!Sprachen der Texte und Dokumente"_s);
    auto *choices = new QWidget;
    choices->setLayout(MakeLanguages());
    (new QVBoxLayout(languages))->addWidget(ScrollWhereTooSmall(choices));
    QVBoxLayout *layout = LayOutDialog(this, title, buttons);
    layout->addLayout(fields);
    layout->addWidget(languages);
    PrepareLayout();
    // Many languages could make the form taller than the screen; the choices can scroll, so a
    // limit of 90 percent is enough.
    resize(sizeHint().boundedTo(screen()->availableSize() * 0.9));
}

QLayout *NewCatalogueForm::MakeLanguages()
{
    for (const LanguageTableRow &language : BuiltInLanguageTable()) {
        if (language.code == "IW"_L1) // the former code of Hebrew
            continue;
        auto *box = new QCheckBox(language.caption);
        // The code travels as the object name, from which TakeOver reads it.
        box->setObjectName(language.code);
        box->setChecked(language.code == "EN"_L1 || language.code == GetTranslationLanguage());
        m_languages << box;
    }
    // A sorted copy for display. m_languages keeps the order of the table, in which the chosen
    // languages are also stored.
    QList<QCheckBox *> shown = m_languages;
    std::ranges::sort(shown, QCollator(QLocale::German),
                      [](const QCheckBox *box) { return TranslateText(box->text()); });
    constexpr int columns = 4;
    auto *grid = new QGridLayout;
    // Fills row by row: the sixth box, with i = 5, goes to row 1, column 1.
    for (int i = 0; i < shown.size(); ++i)
        grid->addWidget(shown[i], i / columns, i % columns);
    return grid;
}

void NewCatalogueForm::FillTypes()
{
    QStringList ids, names;
    TVakDbsExe().GetDatabaseTypes(ids, names, false);
    for (int i = 0; i < ids.size(); ++i) {
        // Types without an installed driver are not offered. The entry shows the name and carries
        // the id as its data.
        if (IsDatabaseDriverInstalled(ids[i]))
            m_type->addItem(names[i], ids[i]);
    }
    // findData gives -1 if the default is not offered; the first entry is then chosen. With no
    // entries at all, the type stays empty and WriteSettings leaves the sample's.
    m_type->setCurrentIndex(std::max(0, m_type->findData(Settings::databaseType.defaultValue)));
}

void NewCatalogueForm::TakeOver()
{
    NewCatalogue wanted{.folder = QFileInfo(PathMap::ToNative(m_folder->GetValue())).absoluteFilePath(),
                        .name = m_name->text().trimmed(),
                        .languages = {},
                        .databaseType = m_type->currentData().toString()};
    for (const QCheckBox *box : m_languages) {
        if (box->isChecked())
            wanted.languages << box->objectName();
    }
    // Shows the message and puts the focus where something is missing. The callers return with it,
    // so the form stays open.
    const auto refuse = [](const QString &text, QWidget *where) {
        ShowErrorMessage(TranslateText(text));
        FocusControlSafe(where);
    };
    // Looks at the field itself, as the path in wanted has already been made absolute.
    if (m_folder->GetValue().isEmpty())
        return refuse(u"!!Der Ordner fehlt."_s, m_folder);
    if (wanted.name.isEmpty())
        return refuse(u"!!Der Name fehlt."_s, m_name);
    if (wanted.languages.isEmpty())
        return refuse(u"!!Der Katalog braucht eine Sprache."_s, m_languages.first());
    // If this throws, accept is not reached and the entries can be corrected.
    MakeCatalogue(m_catalogue, wanted);
    accept();
}

#include "moc_new_catalogue.cpp"
