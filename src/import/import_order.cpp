/*
 * Takes an import from its settings to its result. LoadImportTable gathers the files, the text
 * format and the columns; RunImport checks the order and carries it out within one transaction;
 * RunImportAlone does the same for callers that cannot show an exception to a person. The load and
 * save functions work in pairs on the same keys, so a key must be changed in both.
 */
#include "import/import_order.h"

#include "base/file_system.h"
#include "base/path_map.h"
#include "base/translation.h"

// Settings store the place in this list. New separators belong at the end, since moving an entry
// would change the meaning of settings already stored.
const QStringList TextSeparators = {u"(Tab)"_s, u";"_s, u","_s, u":"_s, u"#"_s, u"@"_s, u"|"_s, u"<"_s, u"~"_s, u"&"_s};

void ImportOrder::Check(TVakDbs &, QStringList &problems) const
{
    for (const ImportTable *table : GetTables()) {
        if (const QString problem = FindFileProblem(*table, true); !problem.isEmpty())
            problems << problem;
    }
    // An empty name means that no log file is wanted, so there is nothing to check.
    if (const QString problem = log.fileName.isEmpty() ? QString() : FindLogProblem(log); !problem.isEmpty())
        problems << problem;
}

void RunImport(TVakDbs &database, const ImportOrder &order, RunReport &report, ImportResult &result)
{
    result = {};
    ImportRun run(database, report, order.log);
    // The counts are set on leaving, so the caller gets them even when Execute throws; isStored is
    // then still false from the reset above. The guard must stand after the run, because it reads
    // from it and is destroyed first.
    const auto count = qScopeGuard([&] {
        result.errors = run.GetErrorCount();
        result.warnings = run.GetWarningCount();
    });
    result.isStored = run.Execute([&] {
        QStringList problems;
        order.Check(database, problems); // the files may have changed, and nobody else looks when it runs by itself
        for (const QString &problem : std::as_const(problems))
            run.Message(problem, mlError);
        // A single problem keeps the import from starting. As the check happens inside the run,
        // its problems reach the log and the error count like those of the import.
        return problems.isEmpty() && order.Import(run);
    });
}

ImportResult RunImportAlone(TVakDbs &database, const ImportOrder &order, RunReport &report)
{
    ImportResult result;
    try {
        RunImport(database, order, report, result);
    } catch (const std::exception &) {
        // With an error counted, the log tells what happened, and the result with isStored false
        // is enough. Without one, the exception came from outside the logged part, such as the
        // setup of the run, and would otherwise vanish.
        if (result.errors == 0)
            throw;
    }
    return result;
}

QString FindFileProblem(const ImportTable &table, bool inOneLine)
{
    if (table.isRequired && table.files.isEmpty())
        return TranslateWideText(u"!!Bitte wählen Sie mindestens eine Datei aus!"_s);
    QStringList missing = table.files;
    // Works on a copy with the paths as they were given; they become native afterwards, for the
    // message alone.
    missing.removeIf(IsExistingFile);
    if (missing.isEmpty())
        return {};
    std::ranges::transform(missing, missing.begin(), PathMap::ToNative);
    return TranslateWideText(u"!!Datei nicht gefunden:"_s) + (inOneLine ? u" "_s : u"\r\n\r\n"_s) +
           missing.join(inOneLine ? ", "_L1 : "\r\n"_L1);
}

TCVAsciiImportOptions LoadTextFormat(TVakConfig &config, const QString &key)
{
    const int separator = config.ReadInteger(key + "\\Trennzeichen"_L1, 0);
    return {.Separator = separator > 0 ? TextSeparators.value(separator) : u"\t"_s,
            .RemoveQuotes = config.ReadBool(key + "\\Hochkommata"_L1, false),
            .MultiLine = config.ReadBool(key + "\\Mehrzeilig"_L1, false),
            .AnsiAsUtf8 = config.ReadBool(key + "\\AnsiAsUTF8"_L1, false)};
}

void SaveTextFormat(TVakConfig &config, const QString &key, const TCVAsciiImportOptions &options)
{
    // A tab is not found in the list, gives -1 and is stored as 0, which LoadTextFormat turns back
    // into a tab.
    config.WriteInteger(key + "\\Trennzeichen"_L1, std::max(0, int(TextSeparators.indexOf(options.Separator))));
    config.WriteBool(key + "\\Hochkommata"_L1, options.RemoveQuotes);
    config.WriteBool(key + "\\Mehrzeilig"_L1, options.MultiLine);
    config.WriteBool(key + "\\AnsiAsUTF8"_L1, options.AnsiAsUtf8);
}

void LoadColumns(TVakConfig &config, const QString &key, ImportTable &table)
{
    table.mapping.LoadFromConfig(config, key + "\\Felder"_L1);
    // Settings without this key are taken as counting from the first filled column; ReadRows deals
    // with such mappings.
    table.mapping.CountsFromColumnA = config.ReadBool(key + "\\SpaltenAbA"_L1, false);
    table.hasHeader = config.ReadBool(key + "\\Ueberschrift"_L1, true);
    table.trimLeft = config.ReadBool(key + "\\TrimLeadingSpaces"_L1, true);
}

void SaveColumns(TVakConfig &config, const QString &key, const ImportTable &table)
{
    table.mapping.SaveToConfig(config, key + "\\Felder"_L1);
    config.WriteBool(key + "\\SpaltenAbA"_L1, table.mapping.CountsFromColumnA);
    config.WriteBool(key + "\\Ueberschrift"_L1, table.hasHeader);
    config.WriteBool(key + "\\TrimLeadingSpaces"_L1, table.trimLeft);
}

ImportTable LoadImportTable(TVakConfig &config, const ImportKeys &keys, const std::vector<AnzRec> &systemFields)
{
    ImportTable table{.files = config.ReadFileNameList(keys.files)};
    // Without a key the table keeps the defaults of ImportTable, here and for the columns below.
    if (!keys.format.isEmpty())
        table.textOptions = LoadTextFormat(config, keys.format);
    table.mapping.SystemFieldDefs = systemFields;
    if (!keys.mapping.isEmpty())
        LoadColumns(config, keys.mapping, table);
    return table;
}
