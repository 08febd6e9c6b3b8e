/*
 * Collects what a data update brings for its report page, and lists the files that a finished page
 * needs. CollectUpdateReport lets a ReportCollector add the header, then the parts list rows, then
 * the documents, all into one page object. For both kinds of rows the settings give the columns
 * and a choice of rows, and the rows come from the exported XML files, not from a query of the
 * tables. The database only supplies texts for them. ListReportFiles works on its own, from the
 * HTML text in a folder.
 */
#include "media/updates/update_report.h"

#include "base/file_system.h"
#include "base/number_date_text.h"
#include "base/run_report.h"
#include "base/translation.h"
#include "db/catalogue_db.h"
#include "db/field_types.h"
#include "media/xml/xml_export.h"

#include <QLocale>

namespace
{
const QString reportKey = u"PELMAR\\Update\\UpdateReport"_s;

// The settings store these choices as numbers, so the order of the names must stay as it is. 0
// shows everything and is the default.
enum CatalogRowChoice { crAll, crAssemblyHeads, crAssemblies, crParts };
enum ChapterRowChoice { chAll, chChapters, chDocuments };

bool IsCatalogRowShown(int choice, const TVakRecord &row)
{
    switch (choice) {
    case crAll:
        return true;
    case crAssemblyHeads:
        return TVakDbs::IsBaugruppenKopf(row);
    case crAssemblies:
        // A row with an empty K_ART counts as an assembly, since only the value 1 makes it a part.
        return row.ValueOrEmpty(u"K_ART"_s) != "1"_L1;
    case crParts:
        return row.ValueOrEmpty(u"K_ART"_s) == "1"_L1;
    // A number that is not among the choices shows no rows.
    default:
        return false;
    }
}

bool IsChapterRowShown(int choice, const TVakRecord &row)
{
    const bool isChapter = row.ValueOrEmpty(u"K_KAP"_s) == "1"_L1;
    // For a number outside the enumeration all three terms are false, and nothing is shown.
    return choice == chAll || (choice == chChapters && isChapter) || (choice == chDocuments && !isChapter);
}

class ReportCollector
{
public:
    // Database, config and report are kept as references and must outlive the collector, while
    // folder and password are copied.
    ReportCollector(TVakDbs &database, const QString &folder, const QString &password, RunReport &report)
        : m_database(database), m_config(database.GetConfig()), m_folder(folder), m_password(password), m_report(report)
    {
        m_values.Init(&m_config, &database);
    }

    void AddHeader(TVakUpdateItem &update)
    {
        // The captions are taken by position: number, identifier, date, description, archive. A
        // change in the order of GetUpdateListCaptions would put wrong captions on the fields
        // here.
        const QStringList captions = GetUpdateListCaptions(u"EN"_s);
        const QString date = QLocale().toString(FromDateTime(update.Datum).date(), ShortDateFormat());
        page.fields << TExportField{u"UPD.NO"_s, captions[0], update.UpdNr}
                    << TExportField{u"UPD.CDID"_s, captions[1], update.Katalogkennung}
                    << TExportField{u"UPD.DATE"_s, captions[2], date}
                    << TExportField{u"UPD.DESCRIPTION"_s, captions[3], update.Beschreibung}
                    << TExportField{u"UPD.ZIPFILE"_s, captions[4], update.GetZipFileName()}
                    << TExportField{u"UPD.LOGO"_s, {}, u"logo.gif"_s}; // beside the template
    }

    void AddCatalogRows()
    {
        const TStuecklistenFelder columns = ReadColumns(u"\\KatFields"_s, u"UPDKAT."_s);
        const int choice = m_config.ReadInteger(reportKey + u"\\KatFields\\UpdateMode"_s, crAll);
        const QString language = m_config.GetDataBaseLanguage();
        ReadRows(RowTable, u"!!Inhalt des Updatereport für den Teilekatalog wird ermittelt"_s,
                 [&](const TVakRecord &row) {
                     // Deleted rows go through the same filter and are not dropped; DescribeState
                     // marks them.
                     if (IsCatalogRowShown(choice, row))
                         page.catalogRows.Add(DescribeCatalogRow(row, columns, language));
                 });
    }

    void AddDocumentRows()
    {
        const TStuecklistenFelder columns = ReadColumns(u"\\DokuFields"_s, u"UPDDOCU."_s);
        const int choice = m_config.ReadInteger(reportKey + u"\\DokuFields\\UpdateMode"_s, chAll);
        // Documents are described in the documentation language, parts lists in that of the
        // database. The two can differ.
        const QString language = m_config.GetDokuLanguage();
        ReadRows(u"KAPITEL"_s, u"!!Inhalt des Updatereport für die Dokumentation wird ermittelt"_s,
                 [&](const TVakRecord &row) {
                     if (IsChapterRowShown(choice, row))
                         page.documentRows.Add(DescribeChapterRow(row, columns, language));
                 });
    }

    UpdateReportPage page;

private:
    TStuecklistenFelder ReadColumns(const QString &key, const QString &prefix)
    {
        // Besides returning the columns, this adds their captions to the page, so it must run once
        // for each kind of row. The prefix keeps the kinds apart: a column X becomes UPDKAT.X for
        // parts lists and UPDDOCU.X for documents.
        TStuecklistenFelder columns;
        m_config.ReadStuecklistenFelder(reportKey + key, columns);
        for (int i = 0; i < columns.Count(); ++i) {
            const TStuecklistenFeld &column = columns.GetFeld(i);
            page.fields << TExportField{prefix + column.GetName(),
                                        column.Text.GetTextWithFallback(m_config.GetViewerLanguage())};
        }
        return columns;
    }

    void ReadRows(const QString &table, const QString &text, const std::function<void(const TVakRecord &)> &take)
    {
        const auto description = m_config.GetDataBaseDescription();
        // The table must be in the description, for the result of FindTable is used without a
        // test. The description stays in a local variable as long as the reader works with its
        // table.
        XmlExportReader reader(m_folder, m_password, *description->FindTable(table));
        m_report.Step(TranslateWideText(text), reader.GetMaxRowCount());
        qint64 count = 0;
        // Position counts each row that was read, also those that the filter then leaves out, to
        // go with the row count given to Step. After a cancel the page keeps the rows collected so
        // far.
        for (TVakRecord row; !m_report.Cancelled() && reader.Next(row); m_report.Position(++count))
            take(row);
    }

    // The page shows deleted rows as such.
    static TVakRecord DescribeState(const TVakRecord &row)
    {
        TVakRecord described;
        // The stamp is passed on for deleted rows alone, so that its presence is the mark.
        if (row.IsDeleted())
            described.SetValue(u"T_STAMP"_s, row.Value(u"T_STAMP"_s));
        return described;
    }

    TVakRecord DescribeCatalogRow(const TVakRecord &row, const TStuecklistenFelder &columns, const QString &language)
    {
        // The texts are used by the index of their column below, so both must come from the same
        // column list.
        const QStringList texts = m_database.FillStuecklistenZeileTexts(
            columns, {.assembly = row.GetKey(u"K_VARI"_s, u"K_VER"_s), .katalog = &row}, {}, language, true);
        TVakRecord described = DescribeState(row);
        for (int i = 0; i < columns.Count(); ++i) {
            const TStuecklistenFeld &column = columns.GetFeld(i);
            // Columns in several languages keep the text as it was filled in; others are turned
            // into their display text for the one language.
            described.SetValue(column.GetFieldName(),
                               column.multiLanguage ? texts[i] : GetText(column, texts[i], language));
        }
        return described;
    }

    TVakRecord DescribeChapterRow(const TVakRecord &row, const TStuecklistenFelder &columns, const QString &language)
    {
        TVakRecord document;
        // The document belonging to the chapter row, found by its language, number and version. It
        // supplies the columns that the row itself does not have.
        m_database.ReadDokuRecord(document, row.ValueOrEmpty(u"K_DSPRACH"_s), row.GetKey(u"K_NR"_s, u"K_NRVER"_s));
        TVakRecord described = DescribeState(row);
        for (int i = 0; i < columns.Count(); ++i) {
            const TStuecklistenFeld &column = columns.GetFeld(i);
            const QString &field = column.GetFieldName();
            QString text;
            if (field == "K_TEXT"_L1)
                text = GetChapterText(row, language);
            // Reached for other columns, and for K_TEXT when no chapter name was found. A field of
            // the row wins over that of the document even when it is empty, because HasField asks
            // for the field and not for its value.
            if (text.isEmpty())
                text = GetText(column, (row.HasField(field) ? row : document).ValueOrEmpty(field), language);
            described.SetValue(field, text);
        }
        return described;
    }

    // A document stands under the name of its chapter.
    QString GetChapterText(const TVakRecord &row, const QString &language)
    {
        const VersionedKey node = row.GetKey(u"K_KNOTEN"_s, u"K_KNVER"_s);
        // A chapter is found by its node and its running number K_LFDNR. Any other row has only
        // the node to go by, which is looked up as a reference.
        return row.ValueOrEmpty(u"K_KAP"_s) == "1"_L1
                   ? m_database.GetKapitelText(language, node, row.ValueOrEmpty(u"K_LFDNR"_s))
                   : m_database.GetKapitelTextByReference(language, node);
    }

    QString GetText(const TStuecklistenFeld &column, const QString &value, const QString &language)
    {
        return m_values.GetValueDisplayText(column.GetTableName(), column.GetFieldName(), value, language);
    }

    TVakDbs &m_database;
    TVakConfig &m_config;
    const QString m_folder;
    const QString m_password;
    RunReport &m_report;
    TVisObject m_values;
};
} // namespace

UpdateReportPage CollectUpdateReport(TVakDbs &database, const QString &exportFolder, const QString &password,
                                     TVakUpdateItem &update, RunReport &report)
{
    ReportCollector collector(database, exportFolder, password, report);
    // The order of these calls is the order of the page's fields: header, parts list columns,
    // document columns.
    collector.AddHeader(update);
    collector.AddCatalogRows();
    collector.AddDocumentRows();
    // The page is a member and not a local variable, so without std::move it would be copied with
    // all its rows.
    return std::move(collector.page);
}

QStringList ListReportFiles(const QString &folder)
{
    const QString report = folder + u'\\' + updateReportFile;
    if (!IsExistingFile(report))
        return {};
    QStringList files = {updateReportFile};
    const QString page = QString::fromUtf8(OpenFileForReading(report)->readAll());
    // Matches quoted names without a path, so only files beside the page: "logo.gif" is found,
    // "img/logo.gif" is not. Excluding the colon keeps out web addresses and drive letters.
    static const QRegularExpression quotedName(u"\"([^\"<>/\\\\:]+\\.(?:png|gif|jpe?g|bmp|svg|css))\""_s,
                                               QRegularExpression::CaseInsensitiveOption);
    for (auto name = quotedName.globalMatch(page); name.hasNext();) {
        const QString file = name.next().captured(1);
        // A picture used twice is listed once, also when the page writes it as Logo.gif and
        // logo.gif. Names without a file in the folder are left out.
        if (!files.contains(file, Qt::CaseInsensitive) && IsExistingFile(folder + u'\\' + file))
            files << file;
    }
    return files;
}
