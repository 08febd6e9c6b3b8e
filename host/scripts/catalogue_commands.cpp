/*
 * Gives scripts commands that open, make, read and change a catalogue. The functions in
 * CatalogueCommands check and split the words and pass them to the helpers above or to the
 * catalogue's own code; the lines they return are the output, and errors leave as exceptions. File
 * names are first made absolute against the current folder. The commands share the one Catalogue
 * they get by reference, so what open, sample or new-catalogue has opened is what config, sql and
 * the others work on.
 */
#include "host/scripts/catalogue_commands.h"

#include "host/authoring/new_catalogue.h"
#include "host/catalogue.h"
#include "host/sample_catalogue.h"

#include "base/file_system.h"
#include "base/path_map.h"
#include "catalog/customer_structure.h"
#include "catalog/forms/structure_form.h"
#include "catalog/product_family.h"
#include "dbbackends/sql_backend.h"

namespace
{
// Settings are read only as what they were stored.
int TypeOfNewValue(const QString &value)
{
    bool isNumber = false;
    // Only the success counts, not the number: 12 is an integer, while 12a, a number too large for
    // int, and true in small letters are texts.
    value.toInt(&isNumber);
    return isNumber ? cvInteger : value == "True"_L1 || value == "False"_L1 ? cvBoolean : cvString;
}

QStringList ReadOrWriteKey(TVakConfig &config, const QStringList &arguments)
{
    const QString &key = arguments.first();
    // A guess for a key that does not exist yet; several words are a text. ReadRawData can replace
    // it by the stored type, which is the only way that cvStringList gets in here.
    int type = arguments.size() == 2 ? TypeOfNewValue(arguments[1]) : cvString;
    QString value;
    config.ReadRawData(key, type, value);
    if (arguments.size() == 1)
        return type == cvStringList ? config.ReadStringList(key) : QStringList(value);
    // A key keeps its type.
    if (type == cvStringList)
        config.WriteStringList(key, arguments.mid(1));
    else
        config.WriteRawData(key, type, arguments.mid(1).join(u' '));
    return {};
}

QStringList ReadRows(TVakDbs &database, const QString &sql)
{
    QStringList lines;
    const OpenQuery query(database, database.CreateAbfrageSqlString(sql, {}, {}));
    for (TVakRecord row; !database.IsEof(query); database.NextRecord(query)) {
        database.GetAbfrageRecord(query, row);
        // The names come from the first row, so a query without rows gives no lines at all, not
        // even the names.
        if (lines.isEmpty())
            lines << row.Names().join(u'\t');
        lines << row.Values().join(u'\t');
    }
    return lines;
}

// A line for each part: its number, then its quantity in each product.
QStringList ReadFamily(TVakDbs &database, const QString &assembly)
{
    TProductFamily family;
    if (!family.Load(database, {assembly}))
        throw CVException(u"there is no assembly "_s + assembly);
    TProductFamilyPartList &parts = family.GetMergedParts();
    QStringList line;
    // The heads come from the members, the quantities below from the matrix; the columns match
    // only while both keep the products in the same order.
    for (const TKatalogKnoten &product : parts.GetMembers())
        line << product.GetKey().number;
    QStringList lines = {u"K_MATNR\t"_s + line.join(u'\t')};
    for (int part = 0; part < parts.Count(); ++part) {
        // Starts a new line in the same list. Part P1 with the quantities 2 and 0 gives P1, 2 and
        // 0 with tabs between them.
        line = {parts.GetPart(part).GetRecord().Value(u"K_MATNR"_s)};
        for (int product = 0; product < parts.GetMatrix().ProductCount(); ++product)
            line << QString::number(parts.GetMatrix().GetAmount(part, product));
        lines << line.join(u'\t');
    }
    return lines;
}

// For servers whose administrator makes the tables. Returns the warnings; those about a server need its connection.
QStringList WriteTableScript(Catalogue &catalogue, const QString &type, const QString &file)
{
    const auto other = GetBackEndTypes().find(type);
    if (other == GetBackEndTypes().end())
        throw CVException(u"there is no database type "_s + type);
    // Declared outside the branch, because backEnd only points to it and the loop below still
    // needs it.
    std::unique_ptr<TVakDbsDataBaseSQL> ownBackEnd;
    auto *backEnd = static_cast<TVakDbsDataBaseSQL *>(catalogue.Database().GetVakDbsDataBase());
    // The catalogue's own back end is taken when the type fits. Another type gets a new one, which
    // has the settings but is not connected here.
    if (backEnd->GetDatabaseType() != type) {
        ownBackEnd = other->second.create();
        ownBackEnd->SetConfig(&catalogue.Config());
        backEnd = ownBackEnd.get();
    }
    QStringList lines, warnings;
    const auto description = catalogue.Config().GetDataBaseDescription();
    for (const TVakDataBaseTable &table : *description)
        lines += backEnd->GetCreateTableScript(table, &warnings);
    // The file holds only the SQL; the warnings go back to the script.
    WriteStringToFile(PathMap::FromNative(QFileInfo(file).absoluteFilePath()), lines.join(u"\r\n"_s).toUtf8());
    return warnings;
}
} // namespace

QList<ScriptCommand> CatalogueCommands(Catalogue &catalogue)
{
    const auto open = [&catalogue](const QStringList &arguments) {
        catalogue.Open(PathMap::FromNative(QFileInfo(arguments.first()).absoluteFilePath()));
        return QStringList();
    };
    const auto sample = [&catalogue](const QStringList &arguments) {
        if (arguments.isEmpty())
            OpenSampleCatalogue(catalogue);
        else if (arguments.first() == "new"_L1)
            RemakeSampleCatalogue(catalogue);
        else
            throw CVException(u"use: sample [new]"_s);
        return QStringList();
    };
    const auto make = [&catalogue](const QStringList &arguments) {
        if (arguments.isEmpty())
            throw CVException(u"use: new-catalogue FOLDER [NAME [LANGUAGE...]]"_s);
        const QString folder = QFileInfo(arguments.first()).absoluteFilePath();
        const QStringList languages = arguments.mid(2);
        // Missing words have defaults: the folder /work/Brakes alone gives the name Brakes and the
        // languages DE and EN. Languages can only follow a name, as they start at the third word.
        MakeCatalogue(catalogue, {.folder = folder,
                                  .name = arguments.value(1, QFileInfo(folder).fileName()),
                                  .languages = languages.isEmpty() ? QStringList{u"DE"_s, u"EN"_s} : languages});
        return QStringList();
    };
    const auto config = [&catalogue](const QStringList &arguments) {
        return ReadOrWriteKey(catalogue.Config(), arguments);
    };
    const auto sql = [&catalogue](const QStringList &arguments) {
        // The statement comes as separate words and is put together again.
        return ReadRows(catalogue.Database(), arguments.join(u' '));
    };
    const auto tableScript = [&catalogue](const QStringList &arguments) {
        if (arguments.size() != 2)
            throw CVException(u"use: table-script TYPE FILE"_s);
        return WriteTableScript(catalogue, arguments[0], arguments[1]);
    };
    const auto family = [&catalogue](const QStringList &arguments) {
        return ReadFamily(catalogue.Database(), arguments.value(0));
    };
    const auto structure = [&catalogue](const QStringList &arguments) {
        if (arguments.size() < 2)
            throw CVException(u"use: make-structure MODULE FILE [documents]"_s);
        const QString log = PathMap::FromNative(QFileInfo(arguments.at(1)).absoluteFilePath());
        // Just the exact word documents turns the flag on; another third word is ignored. The
        // error names the log as the script wrote it, not by its absolute path.
        if (!RunStructureGenerator(&catalogue.FormOwner(), CreateBrannokStructurCreator, BrannokStructureKey,
                                   arguments.value(2) == "documents"_L1, {arguments.first()}, log))
            throw CVException(u"the structure was not made; see "_s + arguments.at(1));
        return QStringList();
    };
    // Each function keeps a reference to the catalogue, which must outlive the list.
    return {
        {u"open"_s, u"FILE"_s, u"open the catalogue of this project file"_s, open},
        {u"sample"_s, u"[new]"_s, u"open the sample catalogue, made anew if asked"_s, sample},
        {u"new-catalogue"_s, u"FOLDER [NAME [LANGUAGE...]]"_s,
         u"make an empty catalogue in a new or empty folder, and open it"_s, make},
        {u"config"_s, u"KEY [VALUE...]"_s,
         u"print or change a setting of the catalogue; a new one is a number, True, False or a text"_s, config},
        {u"sql"_s, u"SELECT..."_s, u"print rows of the catalogue, their names first, with tabs between the columns"_s,
         sql},
        {u"table-script"_s, u"TYPE FILE"_s,
         u"write the SQL that makes the tables in ADOMSSQL, OracleNative or MySQLNative, and print its warnings"_s,
         tableScript},
        {u"family"_s, u"ASSEMBLY"_s, u"print the parts of all products in an assembly, with the quantity in each"_s,
         family},
        {u"make-structure"_s, u"MODULE FILE [documents]"_s,
         u"make the navigation structure from an assembly, 0 for all, and write its log to the file"_s, structure},
    };
}
