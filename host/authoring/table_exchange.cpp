/*
 * Writes the tables of the catalogue as XML files into a folder, with settings and documents, and
 * replaces tables by those of such a folder. An import goes through a fixed order: check the
 * folder, name what would be lost, take the settings, build TableImport again, convert old
 * structures, then replace the rows in one transaction. A version file tells whether this program
 * wrote the folder; if not, the plug-in library may adapt records and copies the documents one by
 * one. Dialogs and script commands use the same steps.
 */
#include "host/authoring/table_exchange.h"

#include "host/authoring/exchanged_files.h"
#include "host/catalogue.h"
#include "host/library/plugin_library.h"

#include "base/file_system.h"
#include "base/number_date_text.h"
#include "base/path_map.h"
#include "base/shared_file.h"
#include "base/string_lists.h"
#include "base/text_files.h"
#include "base/translation.h"
#include "base/user_interaction.h"
#include "catalog/document_copy.h"
#include "catalog/document_parser.h"
#include "catalog/module_hierarchy.h"
#include "config/medium_files.h"
#include "db/api_records.h"
#include "db/edit_bracket.h"
#include "db/renames.h"
#include "db/table_xml.h"
#include "import/price_import.h"

namespace
{
// Marks a folder that this program has written. It holds the version of the catalogue's data.
const QString versionFile = u"catalogue.version"_s;

QString TableFile(const QString &folder, const QString &table)
{
    return folder + u'\\' + table + u".XML"_s;
}

// Reads the folder once, in the constructor, and keeps the list of tables for the later steps. As
// that list depends on the description of the database, an object built before the settings change
// must not be used afterwards.
class TableImport
{
public:
    // Raises CVException when the folder has no tables.
    TableImport(TVakDbs &database, const PluginLibrary &library, const QString &folder)
        : m_database(database), m_library(library), m_folder(folder)
    {
        // The description decides, not the folder: XML files of tables that it does not name are
        // ignored, and tables without a file keep their rows.
        const auto description = database.GetConfig().GetDataBaseDescription();
        for (const TVakDataBaseTable &table : *description) {
            if (IsExistingFile(TableFile(folder, table.name)))
                m_tables << table.name;
        }
        if (m_tables.isEmpty())
            throw CVException(TranslateText(u"!!In diesem Ordner sind keine Tabellen."_s));
        // A file without lines gives an empty text and so 0, the same as no file: the folder is
        // then treated as that of another system.
        if (const QString file = folder + u'\\' + versionFile; IsExistingFile(file))
            m_ownVersion = ReadTextLines(file).value(0).toDouble();
        // The folder for documents matters only when the import brings some. It is checked here,
        // while nothing has been changed.
        const QString problem = FindPlaceProblem(database.GetConfig(), database.GetConfig().GetPdfPath());
        if (!problem.isEmpty() && UniDirectoryExists(ExportedDocuments(folder)))
            throw CVException(problem);
    }

    // A line for each table whose rows the import deletes, and for fields that it leaves out. Raises CVException when
    // what the folder has cannot take their place.
    QStringList DescribeLoss(RunReport &report) const
    {
        QStringList lines;
        const auto description = m_database.GetConfig().GetDataBaseDescription();
        for (const QString &table : m_tables) {
            const int rows = m_database.TableExists(table) ? m_database.GetTableRecordCount(table) : 0;
            // A table that is missing or empty has nothing to lose, so it gets no line.
            if (rows == 0)
                continue;
            const QString caption = description->FindTable(table)->GetDisplayText();
            // With the caption "Teile" for MAT and 12 rows the line is "Teile (MAT): 12
            // Datensätze"; without a caption of its own it is "MAT: 12 Datensätze".
            lines << WideFormatText(
                TranslateText(u"!!%s: %s Datensätze"_s),
                {caption == table ? table : WideFormatText(u"%s (%s)"_s, {caption, table}), CountText(rows)});
            if (const QString others = CheckTableXml(m_database, table, m_folder, report); !others.isEmpty())
                lines << others;
        }
        return lines;
    }

    // Brings tables with a former structure up to date, which no transaction allows. False when the user does not want
    // values to be cut; without questions that raises.
    bool PrepareTables(bool showDialog)
    {
        // Stops at the first table that the user refuses. Those converted before it stay
        // converted, as there is no transaction to take them back.
        return std::ranges::all_of(m_tables,
                                   [&](const QString &table) { return ConvertTable(m_database, table, showDialog); });
    }

    // All tables or none. False when the run was cancelled.
    bool Run(RunReport &shown)
    {
        KeptMessages report(shown);
        // A return or an exception before Commit gives up the rows of all tables, also of those
        // that were read completely.
        DbTransaction transaction(m_database);
        for (const QString &table : std::as_const(m_tables)) {
            TableImportOptions options{.sourceVersion = m_ownVersion};
            // Records go through the library under two conditions: another system has written the
            // folder, and the library says that it handles this table. Others are imported as they
            // are.
            if (m_ownVersion == 0 && m_library.Call(HostCallback::IsImportTableHandled, ApiText(table)))
                options.onConvertRecord = [this](const QString &name, TVakRecord &record, double) {
                    Adjust(name, record);
                };
            if (!ImportTableFromXml(m_database, table, m_folder, options, report))
                return false;
        }
        // In a folder of this program the documents are copied together, after the rows that name
        // them. For one of another system Adjust has done it row by row.
        if (m_ownVersion > 0 && UniDirectoryExists(ExportedDocuments(m_folder)))
            CopyDocuments(m_database, ExportedDocuments(m_folder), m_database.GetConfig().GetPdfPath(), report, false);
        // CopyDocuments gives no result to test, so a cancellation during it is asked from the
        // report.
        if (report.Cancelled())
            return false;
        ForgetAllRenames(m_database); // of rows that are no longer there
        // Also when the export has brought indexes: they are of another state.
        if ((m_tables.contains(u"KATALOG"_s) || m_tables.contains(u"MAT"_s)) &&
            IsSearchIndexAutoInvalidate(m_database.GetConfig()))
            InvalidateSearchIndexes(m_database);
        if (m_tables.contains(u"PREISE"_s)) {
            NotePriceTime(m_database);
            OfferStoredPrices(m_database, RunReport::None());
        }
        if (m_tables.contains(u"KATALOG"_s))
            WarnOfClosedRows(m_database, report, [](const VersionedKey &) { return true; });
        transaction.Commit();
        messages << report.Take();
        // After Commit, so that the library finds the new rows when it looks.
        m_library.Call(HostCallback::DatabaseChanged);
        return true;
    }

    QStringList messages; // what people should know of the documents, and of rows that are not as they were

private:
    // Runs for each record of a table that the library handles, before the record is stored. When
    // the library declines, the record stays as it was read.
    void Adjust(const QString &table, TVakRecord &record)
    {
        const ApiChars own(RecordToApiText(record));
        char16_t *changed = nullptr;
        if (m_library.Call(HostCallback::AdjustImportRecord, ApiText(table), own.get(), &changed)) {
            // The changed text belongs to the library, which gets it back on each way out of this
            // block, also when reading it raises.
            const auto release = qScopeGuard([&] { m_library.Call(HostCallback::ReleaseText, changed); });
            // Emptied first, so that a field that the library has left out is gone and does not
            // keep its old value.
            record.Clear();
            ApiTextToRecord(changed, record);
        }
        // Done after the adjustment, because the library may have changed the file name.
        if (table == "DOKU"_L1)
            CopyDocument(record.ValueOrEmpty(u"D_FILE"_s));
    }

    // Right after its row: the library remembers the version that the file's name has.
    void CopyDocument(const QString &file)
    {
        const QString folder = m_database.GetConfig().GetPdfPath();
        // Rows without a file, web addresses and names that lead out of the document folder have
        // nothing to copy.
        if (file.isEmpty() || IsHttpUrl(file) || !PathMap::IsInside(folder, file))
            return;
        const QString source = ExportedDocuments(m_folder) + u'\\' + file;
        const QString target = m_database.ExpandDokuFileName(file);
        CopyFile(source, target);
        // Checked after copying, since the page is read at its target; one that did not arrive
        // cannot be searched.
        if (IsServedDocument(target) && IsExistingFile(target))
            CopyFilesOfPage(target, UniExtractFileDir(source), folder);
    }

    // Its pictures and style sheets, which name others in turn.
    void CopyFilesOfPage(const QString &page, const QString &sourceFolder, const QString &targetFolder)
    {
        QSet<QString> copied;
        // Parses the page until a pass finds nothing new, because files just copied can name more.
        // If the first pass copies a style sheet and the second a picture that it names, copied
        // grows from 0 to 1 to 2; the third adds nothing and ends the loop. The -1 lets the first
        // pass happen.
        for (qsizetype former = -1; former < copied.size();) {
            former = copied.size();
            TCVFileParser parser;
            parser.Parse(page);
            for (const QString &file : std::as_const(parser.References)) {
                const QString source = TCVFileParser::GetPlace(file, UniExtractFileDir(page), sourceFolder);
                // Both ends are checked: a reference may neither write outside the document folder
                // nor read outside the exported documents. The set keeps a file from being copied
                // twice, which also lets the loop end.
                if (source.isEmpty() || copied.contains(file) || !PathMap::IsInside(targetFolder, file) ||
                    !PathMap::IsInside(ExportedDocuments(m_folder), source))
                    continue;
                copied.insert(file);
                // A file that is missing in the export but present at the target is left alone.
                // When both are missing the copy is tried all the same, for the message that it
                // yields.
                if (IsExistingFile(source) || !IsExistingFile(file)) // tells what is missing
                    CopyFile(source, file);
            }
        }
    }

    void CopyFile(const QString &source, const QString &target)
    {
        // The library does the copying and writes its remarks into this buffer, one per line; an
        // empty text means that there are none.
        const ApiChars lines(AllocApiWideBuffer(HostLongTextCapacity));
        m_library.Call(HostCallback::CopyImportFile, 0, 0, 0, 0, ApiText(PathMap::ToNative(source)),
                       ApiText(PathMap::ToNative(target)), lines.get());
        if (const QString text = QString::fromUtf16(lines.get()); !text.isEmpty())
            messages << SplitLines(text);
    }

    TVakDbs &m_database;
    const PluginLibrary &m_library;
    const QString m_folder;
    QStringList m_tables;
    double m_ownVersion = 0; // 0: another system has written them
};

// The settings come along while a catalogue has no assemblies; later they are its own. The tables may need them: they
// describe their fields.
void TakeSettings(Catalogue &catalogue, const QString &folder)
{
    const QString rows = u"KATALOG"_s;
    const QString projectFile = catalogue.Config().GetMainConfigFile();
    TVakDbs &database = catalogue.Database();
    // Settings are read only while KATALOG is missing or empty, and the catalogue is opened again
    // only if some were taken.
    if ((!database.TableExists(rows) || database.GetTableRecordCount(rows) == 0) && ImportSettings(folder, projectFile))
        catalogue.Reopen();
}

// What a failed export has written into a folder that had nothing that people see.
void DeleteExport(const QString &folder, bool isNewFolder)
{
    const QDir exported(PathMap::ToNative(folder));
    // Hidden entries are not listed here, nor does the check for an empty folder in ExportTables
    // see them, so they stay.
    for (const QFileInfo &entry : exported.entryInfoList(QDir::AllEntries | QDir::NoDotAndDotDot)) {
        const QString path = PathMap::FromNative(entry.filePath());
        // A link to a folder is removed like a file; what it points to is not touched.
        if (entry.isDir() && !entry.isSymLink())
            DeleteDirectoryTree(path, true);
        else
            UniDeleteFile(path);
    }
    // A folder that the user had before stays, though empty. rmdir removes a folder only when
    // nothing is left in it.
    if (isNewFolder)
        QDir().rmdir(exported.path());
}

// Into a new or empty folder: nothing else may be taken for a part of it. False when the run was cancelled.
bool ExportTables(TVakDbs &database, const QString &folder, RunReport &report, QStringList &messages)
{
    // Has to be asked before the next line creates the folder.
    const bool isNewFolder = !UniDirectoryExists(folder);
    UniForceDirectories(folder);
    if (!QDir(PathMap::ToNative(folder)).isEmpty())
        throw CVException(
            WideFormatText(TranslateText(u"!!Der Ordner %s ist nicht leer."_s), {PathMap::ToNative(folder)}));
    bool isComplete = false;
    // Must stand after the check for an empty folder: DeleteExport clears everything visible in
    // it, which would otherwise be files of the user. From here on a cancelled or failed export is
    // tidied up.
    const auto tidyUp = qScopeGuard([&] {
        if (!isComplete)
            DeleteExport(folder, isNewFolder);
    });
    TVakConfig &config = database.GetConfig();
    QStringList warnings;
    const auto description = config.GetDataBaseDescription(); // as it is now, whatever changes meanwhile
    for (const TVakDataBaseTable &table : *description) {
        TExportTableToXMLClass writer(database, folder);
        writer.BlobSubFolders = true;
        // Traces of renames in KEYVALUE are left out, and an import forgets those of its database
        // as well. Rows of other tables are all accepted.
        writer.OnFilterRecord = [](const QString &name, const TVakRecord &row, bool &accept) {
            accept = name != "KEYVALUE"_L1 || !IsRenameTrace(row);
        };
        if (database.TableExists(table.name) && !writer.ExportTable(table.name, {}, &warnings, report))
            return false;
    }
    // A single warning makes the export fail, and the guard then deletes what has been written.
    if (!warnings.isEmpty())
        throw CVException(warnings.join(u"\r\n"_s));
    ExportSettings(config, folder);
    KeptMessages kept(report);
    UniForceDirectories(ExportedDocuments(folder));
    CopyDocuments(database, config.GetPdfPath(), ExportedDocuments(folder), kept, true);
    if (kept.Cancelled())
        return false;
    messages = kept.Take();
    // Written last, so a folder with this file has its tables, settings and documents complete.
    // The import reads the number as m_ownVersion.
    ReplaceAtomically(folder + u'\\' + versionFile, QByteArray::number(config.GetDataBaseVersion()));
    isComplete = true;
    return true;
}
} // namespace

bool ChooseTablesToImport(Catalogue &catalogue, const PluginLibrary &library)
{
    const QString title = TranslateText(u"!!Tabellen importieren"_s);
    QString folder;
    if (!UserInteraction::Current().ChooseFolder(title, folder))
        return false;
    const QString question = u"!!Die Tabellen des Ordners ersetzen diese im Katalog. Was sie jetzt enthalten, geht "
                             "verloren. Fortfahren?"_s;
    QStringList loss;
    {
        // The progress window lives in this block and is closed before the question appears.
        // Nothing is changed up to here, so cancelling has no consequences.
        const auto report = UserInteraction::Current().StartProgress(title, true, true);
        loss = TableImport(catalogue.Database(), library, folder).DescribeLoss(*report);
        if (report->Cancelled())
            return false;
    }
    // When the catalogue has no rows to lose, the import starts without a question.
    if (!loss.isEmpty() &&
        MessageDialogWithLines(TranslateText(question), loss, mtWarning, {mbYes, mbNo}, mbNo) != mbYes)
        return false;
    TakeSettings(catalogue, folder);
    // Built anew, because the settings just taken can describe other tables, and the catalogue may
    // have been opened again.
    TableImport import(catalogue.Database(), library, folder);
    // Conversion comes first, as it cannot happen inside the transaction that Run opens. The
    // progress window is opened after it, so it does not cover its questions.
    if (!import.PrepareTables(true) || !import.Run(*UserInteraction::Current().StartProgress(title, true, false)))
        return false;
    MessageDialogWithLines(TranslateText(u"!!Die Tabellen sind importiert."_s), import.messages, mtInformation, {mbOK},
                           mbOK);
    return true;
}

void ChooseFolderToExport(Catalogue &catalogue)
{
    const QString title = TranslateText(u"!!Tabellen exportieren"_s);
    QString folder;
    QStringList messages;
    if (!UserInteraction::Current().ChooseFolder(title, folder) ||
        !ExportTables(catalogue.Database(), folder, *UserInteraction::Current().StartProgress(title, true, false),
                      messages))
        return;
    const QString text = u"!!Die Tabellen liegen im Ordner %s, mit den Einstellungen und Dokumenten."_s;
    MessageDialogWithLines(WideFormatText(TranslateText(text), {PathMap::ToNative(folder)}), messages, mtInformation,
                           {mbOK}, mbOK);
}

QList<ScriptCommand> TableCommands(Catalogue &catalogue, const PluginLibrary &library)
{
    const auto folderOf = [](const QStringList &arguments) {
        // A relative name counts from the current folder: "out" started in C:\data becomes
        // C:\data\out.
        return PathMap::FromNative(QFileInfo(arguments.first()).absoluteFilePath());
    };
    // Catalogue and library are held by reference, so both must live as long as the list of
    // commands.
    const auto import = [&catalogue, &library, folderOf](const QStringList &arguments) {
        const QString folder = folderOf(arguments);
        TableImport(catalogue.Database(), library, folder); // raises before anything is changed
        TakeSettings(catalogue, folder);
        TableImport tables(catalogue.Database(), library, folder);
        // The result needs no check: without questions a value that would be cut raises an
        // exception.
        tables.PrepareTables(false);
        tables.Run(RunReport::None());
        return tables.messages;
    };
    const auto exportAll = [&catalogue, folderOf](const QStringList &arguments) {
        QStringList messages;
        ExportTables(catalogue.Database(), folderOf(arguments), RunReport::None(), messages);
        return messages;
    };
    return {{u"import-tables"_s, u"FOLDER"_s, u"replace tables by those in the XML files of a folder"_s, import},
            {u"export-tables"_s, u"FOLDER"_s, u"write all tables as XML files into a new folder"_s, exportAll}};
}
