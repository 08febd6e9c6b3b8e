#include "host/authoring/data_import.h"

#include "host/catalogue.h"
#include "host/library/plugin_library.h"

#include "base/file_system.h"
#include "base/path_map.h"
#include "base/string_lists.h"
#include "base/translation.h"
#include "base/user_interaction.h"
#include "db/api_records.h"
#include "db/table_xml.h"

namespace
{
class TableImport
{
public:
    TableImport(TVakDbs &database, const PluginLibrary &library, const QString &folder)
        : m_database(database), m_library(library), m_folder(folder)
    {
    }

    bool Run(RunReport &report)
    {
        QStringList tables;
        for (const TVakDataBaseTable &table : *m_database.GetConfig().GetDataBaseDescription()) {
            if (IsExistingFile(m_folder + u'\\' + table.name + u".XML"_s))
                tables << table.name;
        }
        if (tables.isEmpty())
            throw CVException(TranslateText(u"!!In diesem Ordner sind keine Tabellen."_s));
        DbTransaction transaction(m_database);
        for (const QString &table : std::as_const(tables)) {
            TableImportOptions options;
            if (m_library.Call(HostCallback::IsImportTableHandled, ApiText(table)))
                options.onConvertRecord = [this](const QString &name, TVakRecord &record, double) {
                    Adjust(name, record);
                };
            if (!ImportTableFromXml(m_database, table, m_folder, options, report))
                return false;
        }
        transaction.Commit();
        return true;
    }

    QStringList messages;

private:
    void Adjust(const QString &table, TVakRecord &record)
    {
        const ApiChars own(RecordToApiText(record));
        char16_t *changed = nullptr;
        if (m_library.Call(HostCallback::AdjustImportRecord, ApiText(table), own.get(), &changed)) {
            const auto release = qScopeGuard([&] { m_library.Call(HostCallback::ReleaseText, changed); });
            record.Clear();
            ApiTextToRecord(changed, record);
        }
        if (table == "DOKU"_L1)
            CopyDocument(record.ValueOrEmpty(u"D_FILE"_s));
    }

    // Right after its row: the library remembers the version that the file's name has.
    void CopyDocument(const QString &file)
    {
        if (file.isEmpty() || IsHttpUrl(file) || !PathMap::IsInside(m_database.GetConfig().GetPdfPath(), file))
            return;
        const QString source = m_folder + u"\\documents\\"_s + file;
        const QString target = m_database.ExpandDokuFileName(file);
        const ApiChars lines(AllocApiWideBuffer(HostLongTextCapacity));
        m_library.Call(HostCallback::CopyImportFile, 0, 0, 0, 0, ApiText(PathMap::ToNative(source)),
                       ApiText(PathMap::ToNative(target)), lines.get());
        if (const QString text = QString::fromUtf16(lines.get()); !text.isEmpty())
            messages << SplitLines(text);
    }

    TVakDbs &m_database;
    const PluginLibrary &m_library;
    const QString m_folder;
};
} // namespace

QStringList ImportTables(Catalogue &catalogue, const PluginLibrary &library, const QString &folder, RunReport &report,
                         bool &done)
{
    TableImport import(catalogue.Database(), library, folder);
    done = import.Run(report);
    if (done)
        library.Call(HostCallback::DatabaseChanged);
    return import.messages;
}

bool ChooseTablesToImport(Catalogue &catalogue, const PluginLibrary &library)
{
    const QString title = TranslateText(u"!!Tabellen importieren"_s);
    QString folder;
    if (!UserInteraction::Current().ChooseFolder(title, folder))
        return false;
    bool done = false;
    QStringList messages;
    {
        const auto report = UserInteraction::Current().StartProgress(title, true, false);
        messages = ImportTables(catalogue, library, folder, *report, done);
    }
    if (done)
        MessageDialogWithLines(TranslateText(u"!!Die Tabellen sind importiert."_s), messages, mtInformation, {mbOK},
                               mbOK);
    return done;
}

QList<ScriptCommand> ImportCommands(Catalogue &catalogue, const PluginLibrary &library)
{
    const auto import = [&](const QStringList &arguments) {
        bool done = false;
        const QString folder = PathMap::FromNative(QFileInfo(arguments.first()).absoluteFilePath());
        return ImportTables(catalogue, library, folder, RunReport::None(), done);
    };
    return {{u"import-tables"_s, u"FOLDER"_s, u"replace tables by those of another system, in XML files"_s, import}};
}
