/*
 * Compares definitions of tables, fields and indexes with the configuration's description of the
 * database and, if the user agrees, enters what is missing. EnsureConfiguredFields leads through
 * it: CheckConfiguredFields collects the gaps, two questions follow, AddTableFieldsToConfig writes
 * the description and converts tables, and at the end the database itself can be checked. The
 * questions come before the first write, so a refusal leaves the configuration as it was.
 * Configuration and database are separate: a field can be described in the one and still be absent
 * from the other.
 */
#include "db/customer_tables.h"

#include "base/string_lists.h"
#include "base/translation.h"
#include "base/user_interaction.h"
#include "config/config_facade.h"
#include "db/database_setup.h"
#include "db/db_base.h"
#include "db/table_xml.h"

namespace
{
// What the configuration gives the tables and fields that it alone knows.
constexpr quint8 TableFlags = 0x06;
constexpr quint8 MultiLanguageFieldFlags = 0x10;

bool AskToAddFields(QStringList messages)
{
    messages.prepend(TranslateText(u"!!Folgende Konfigurationsfehler wurden festgestellt: "_s));
    messages << QString()
             << TranslateText(u"!!Sollen die neuen Tabellen/Felder in die Konfiguration eingetragen werden?"_s);
    return MessageDialog(JoinLines(messages), mtConfirmation, {mbYes, mbNo}) == mbYes;
}

// False when the user wants to stop.
bool AskToConvertTables(TVakDbsBase &database, bool &convert)
{
    // Whoever may create tables has three ways: Yes converts, No goes on with convert false, so
    // that the configuration alone is extended, and Cancel stops the command.
    if (database.HasCreateTablePermission()) {
        const TMsgDlgBtn answer = MessageDialog(TranslateText(u"!!Sollen die Tabellen konvertiert werden?"_s),
                                                mtConfirmation, {mbYes, mbNo, mbCancel});
        convert = answer == mbYes;
        return answer == mbYes || answer == mbNo;
    }
    convert = false;
    const QString question =
        JoinLines({TranslateText(u"!!Aktueller Datenbankbenutzer kann keine Änderungen an der Datenbank vornehmen!"_s),
                   TranslateText(u"!!Tabellen könnne nicht konvertiert werden!"_s), QString(),
                   TranslateText(u"!!Wollen sie fortfahren?"_s)});
    return MessageDialog(question, mtConfirmation, {mbYes, mbCancel}) == mbYes;
}

bool AddMissingFields(TVakConfig &config, TVakDbsBase &database, std::span<const TVakFieldDef> fieldDefs,
                      std::span<const TVakIndexDef> indexDefs, std::span<const TVakTableDef> tableDefs)
{
    QStringList messages;
    QStringList tables;
    // The check fills both lists: messages for the user, tables for the conversion. When nothing
    // is missing, no question is asked and the connection stays as it is.
    if (CheckConfiguredFields(config, fieldDefs, messages, tables))
        return true;
    bool convert = false;
    if (!AskToAddFields(messages) || !AskToConvertTables(database, convert))
        return false;
    QuietConnection connection(database);
    const WaitCursor cursor;
    // With convert false an empty list is passed on, and no table of the database is touched.
    AddTableFieldsToConfig(config, database, convert ? tables : QStringList(), fieldDefs, indexDefs, tableDefs);
    connection.Finish();
    return true;
}

// Looks at all the definitions, not just at those newly entered, because a field may have been
// described earlier without its table having been converted. The search ends at the first field
// that is absent, so the message cannot name the fields.
bool HasDatabaseFields(TVakDbsBase &database, std::span<const TVakFieldDef> fieldDefs)
{
    const auto exists = [&](const TVakFieldDef &def) { return database.DbFieldExists(def.Table, def.Field); };
    if (std::ranges::all_of(fieldDefs, exists))
        return true;
    ShowErrorMessage(JoinLines({TranslateText(u"!!Benötigte Felder sind nur in der Konfiguration aber nicht in der "
                                              "Datenbank vorhanden."_s),
                                TranslateText(u"!!Funktion kann nicht ausgeführt werden!"_s)}));
    return false;
}
} // namespace

std::span<const TVakFieldDef> GetCustomerFieldDefs()
{
    // Static, because the returned span only points to the array. The fields of a table stand
    // together: CheckConfiguredFields starts a new heading when the table changes from one missing
    // field to the next.
    static const TVakFieldDef fields[] = {
        {u"U_SERNO"_s, u"U_SERNO"_s, 20, ltMatNr, dtString, false, u"!!Seriennummer"_s},
        {u"U_SERNO"_s, u"U_MODNO"_s, 20, ltMatNr, dtString, false, u"!!Baugruppe"_s},
        {u"U_SERNO"_s, u"U_MODVER"_s, 5, ltVersion, dtString, false, u"!!Baugruppe Version"_s},
        {u"U_SERNO"_s, u"U_APPL"_s, 10, ltUserDefined, dtString, false, u"!!Applikation ID"_s},
        {u"U_PRODUCTS"_s, u"P_PARID"_s, 5, ltLfdnr, dtString, false, u"!!Parent Ebenennummer"_s},
        {u"U_PRODUCTS"_s, u"P_KEYID"_s, 5, ltLfdnr, dtString, false, u"!!Ebenennummer"_s},
        {u"U_PRODUCTS"_s, u"P_KEY"_s, 20, ltMatNr, dtString, false, u"!!Produktschlüssel"_s},
        {u"U_PRODUCTS"_s, u"P_MODNO"_s, 20, ltMatNr, dtString, false, u"!!Baugruppe"_s},
        {u"U_PRODUCTS"_s, u"P_MODVER"_s, 5, ltVersion, dtString, false, u"!!Baugruppe Version"_s},
        {u"U_PRODUCTS"_s, u"P_SORT"_s, 5, ltLfdnr, dtString, false, u"!!Sortierung"_s},
        {u"U_PRODTEXT"_s, u"P_KEY"_s, 24, ltMatNr, dtString, false, u"!!Schlüssel"_s},
        {u"U_PRODTEXT"_s, u"P_TEXT"_s, 50, ltTextLang, dtString, true, u"!!Text"_s},
        {u"U_PRODTEXT"_s, u"P_PICTO"_s, 24, ltMatNr, dtPicture, false, u"!!Produktbild"_s},
        {u"KATALOG"_s, u"K_WERK"_s, 2, ltUserDefined, dtEnum, false, u"!!Werk"_s},
        {u"KATALOG"_s, u"K_LEVEL"_s, 3, ltUserDefined, dtString, false, u"!!Level"_s},
        {u"KATALOG"_s, u"K_ANWENDUNG"_s, 10, ltUserDefined, dtEnum, false, u"!!Anwendung"_s},
        {u"KATALOG"_s, u"K_BAUREIHE"_s, 5, ltUserDefined, dtEnum, false, u"!!Baureihe"_s},
        {u"KATALOG"_s, u"K_SERIEVON"_s, 5, ltUserDefined, dtString, false, u"!!Seriennummer von"_s},
        {u"KATALOG"_s, u"K_SERIEBIS"_s, 5, ltUserDefined, dtString, false, u"!!Seriennummer bis"_s},
        {u"KATALOG"_s, u"K_FUNKTION"_s, 15, ltUserDefined, dtString, false, u"!!Funktion"_s},
        {u"KATALOG"_s, u"K_FUNKTIONSGRUPPE"_s, 3, ltUserDefined, dtEnum, false, u"!!Funktionsgruppe"_s},
        {u"STRUKT"_s, u"S_WERK"_s, 2, ltUserDefined, dtEnum, false, u"!!Werk"_s},
        {u"DOKU"_s, u"D_WERK"_s, 2, ltUserDefined, dtEnum, false, u"!!Werk"_s},
        {u"DOKU"_s, u"D_LEVEL"_s, 3, ltUserDefined, dtString, false, u"!!Level"_s},
        {u"DOKU"_s, u"D_VISIBLEFORMAT"_s, 10, ltUserDefined, dtMemo, false, u"!!Sichtbar für Material"_s},
        {u"KAPITEL"_s, u"K_WERK"_s, 2, ltUserDefined, dtEnum, false, u"!!Werk"_s},
        {u"KAPITEL"_s, u"K_LEVEL"_s, 3, ltUserDefined, dtString, false, u"!!Level"_s},
        {u"KAPITEL"_s, u"K_ANWENDUNG"_s, 10, ltUserDefined, dtEnum, false, u"!!Anwendung"_s},
        {u"KAPITEL"_s, u"K_SERIEVON"_s, 5, ltUserDefined, dtString, false, u"!!Seriennummer von"_s},
        {u"KAPITEL"_s, u"K_SERIEBIS"_s, 5, ltUserDefined, dtString, false, u"!!Seriennummer bis"_s},
        {u"KAPITEL"_s, u"K_FALLBACKSPRACHE"_s, 3, ltSprkrzl, dtString, false, u"!!Rückfallsprache"_s},
        {u"KAPITEL"_s, u"K_DOCTYPE"_s, 3, ltUserDefined, dtEnum, false, u"!!Dokumentenart"_s},
    };
    return fields;
}

std::span<const TVakIndexDef> GetCustomerIndexDefs()
{
    // The names in Fields stand in the order of the index. For U_PRODUCTS the three together are
    // unique, so the same P_KEY may stand under several values of P_PARID.
    static const TVakIndexDef indexes[] = {
        {u"U_SERNO"_s, u"U_SERNO"_s, true},
        {u"U_PRODUCTS"_s, u"P_PARID,P_KEYID,P_KEY"_s, true},
        {u"U_PRODTEXT"_s, u"P_KEY"_s, true},
    };
    return indexes;
}

bool CheckConfiguredFields(TVakConfig &config, std::span<const TVakFieldDef> fieldDefs, QStringList &messages,
                           QStringList &tablesToAdd)
{
    const auto description = config.GetDataBaseDescription();
    QStringList missingTables;
    std::vector<const TVakFieldDef *> missingFields;
    for (const TVakFieldDef &def : fieldDefs) {
        const TVakDataBaseTable *table = description->FindTable(def.Table);
        // A missing table is reported once by its name, without its fields: if U_SERNO is unknown,
        // its four definitions give one entry in missingTables and one in tablesToAdd. If just
        // U_MODVER is missing from it, the table goes to tablesToAdd and the field to
        // missingFields.
        if (table && table->HasField(def.Field))
            continue;
        if (table)
            missingFields.push_back(&def);
        else if (!missingTables.contains(def.Table))
            missingTables << def.Table;
        if (!tablesToAdd.contains(def.Table))
            tablesToAdd << def.Table;
    }

    const QString indent(10, u' ');
    if (!missingTables.isEmpty())
        messages << QString() << TranslateText(u"!!Folgende Tabellen fehlen: "_s) << indent + missingTables.join(u',');

    QString table;
    QString line;
    // Joins field names to lines of limited width. The width is tested before a name is added: a
    // line of 50 characters still takes another name, one of 51 is put out first. std::exchange
    // empties the line at the same time, so that the next name starts without a comma.
    for (const TVakFieldDef *def : missingFields) {
        if (def->Table != table) {
            if (!line.isEmpty())
                messages << indent + std::exchange(line, {});
            table = def->Table;
            messages << QString()
                     << WideFormatText(TranslateText(u"!!Folgende Felder für Tabelle %s fehlen: "_s), {table});
        } else if (line.size() > 50) {
            messages << indent + std::exchange(line, {});
        }
        line += line.isEmpty() ? def->Field : u',' + def->Field;
    }
    if (!line.isEmpty())
        messages << indent + line;
    return missingTables.isEmpty() && missingFields.empty();
}

void AddTableFieldsToConfig(TVakConfig &config, TVakDbsBase &database, const QStringList &tablesToConvert,
                            std::span<const TVakFieldDef> fieldDefs, std::span<const TVakIndexDef> indexDefs,
                            std::span<const TVakTableDef> tableDefs)
{
    const QStringList languages = config.GetDataBaseLanguages();
    // The changes are made in a description of its own, filled from the configuration, and reach
    // the configuration with the one write after both loops.
    TVakDataBaseDescription description;
    config.AssignDataBaseDescription(description);
    for (const TVakFieldDef &def : fieldDefs) {
        TVakDataBaseTable *table = description.FindTable(def.Table);
        if (!table)
            table = &description.AddTable(def.Table, {}, TableFlags);
        // The options also replace those of a table that was described before; a table without an
        // entry in tableDefs keeps what it has. This stands before the test for the field, so that
        // a table with all its fields gets its options too.
        const auto options = std::ranges::find(tableDefs, def.Table, &TVakTableDef::Name);
        if (options != tableDefs.end())
            table->userOptions = {.UseInUpdate = options->UseInUpdate,
                                  .AllwaysCopy = options->AllwaysCopy,
                                  .UseInFilter = options->UseInFilter};
        // A field that is described already keeps its size, type and captions, even where the
        // definition differs.
        if (table->HasField(def.Field))
            continue;
        TVakDataBaseField &field =
            description.AddField(def.Table, def.Field, {}, def.Size, def.FieldType,
                                 def.MultiLanguage ? MultiLanguageFieldFlags : 0, def.LengthType, def.MultiLanguage);
        if (def.Caption.isEmpty())
            continue;
        for (const QString &language : languages)
            field.Bezeichnung.SetText(language, TranslateText(def.Caption, language));
    }
    for (const TVakIndexDef &def : indexDefs) {
        TVakDataBaseTable *table = description.FindTable(def.Table);
        // "P_PARID,P_KEYID,P_KEY" gives three names. The test with HasIndex keeps a second run
        // from adding the same index again; a table that is not described is passed over.
        const QStringList fields = def.Fields.split(u',');
        if (table && !table->HasIndex(fields, def.Unique, def.Option, def.Uppercase, true))
            table->userIndexes.push_back(
                {.Fields = fields, .Unique = def.Unique, .Uppercase = def.Uppercase, .optional = def.Option});
    }
    config.WriteDataBaseDescription(description);
    for (const QString &table : tablesToConvert)
        ConvertTable(database, table, true);
}

bool EnsureConfiguredFields(TVakConfig &config, TVakDbsBase &database, std::span<const TVakFieldDef> fieldDefs,
                            std::span<const TVakIndexDef> indexDefs, std::span<const TVakTableDef> tableDefs,
                            bool checkDatabase)
{
    // Described does not mean present: with a yes to the entry and a no to the conversion
    // AddMissingFields returns true, yet with checkDatabase a field that the database lacks makes
    // the result false. The database is checked after a refusal too, so its message can follow the
    // questions.
    const bool described = AddMissingFields(config, database, fieldDefs, indexDefs, tableDefs);
    return (!checkDatabase || HasDatabaseFields(database, fieldDefs)) && described;
}
