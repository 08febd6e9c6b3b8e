/*
 * Builds the heading of an assembly from a template and a list of fields that belong to the level
 * named in the assembly's header row. Each field gets its value from the database, the page
 * options or the plugin wrapper, and the values fill the template by position. BuildModuleHeading
 * does this work; the one-line functions call it through GetModuleHeading and then replace the
 * line breaks.
 */
#include "db/module_heading.h"

#include "base/general_routines.h"
#include "db/field_types.h"
#include "db/plugin_hooks.h"

namespace
{
QString GetPageValue(const QString &field, const ModuleHeadingOptions &options)
{
    // Any other page field gives an empty text.
    if (field == "PageNr"_L1)
        return options.pageNr;
    return field == "PageCount"_L1 ? options.pageCount : QString();
}
} // namespace

QString BuildModuleHeading(TVakDbs &database, TVisObject &vis, TPluginApiWrapper *wrapper, const TNavigationPath &path,
                           const VersionedKey &assembly, const QString &columnLanguage, const QString &headingLanguage,
                           bool fallback, const ModuleHeadingOptions &options)
{
    TVakRecord header;
    if (!database.ReadBaugruppenKopf(header, assembly))
        return {};

    TVakConfig &config = database.GetConfig();
    const auto levels = config.GetStuecklistenDescription();
    QString heading;
    QStringList fields;
    // A level without a description leaves the heading empty and so leads to the default below.
    if (const TEbenenDaten *level = levels->GetEbene(header.ValueOrEmpty(u"K_EBENE"_s))) {
        const QString language = headingLanguage.isEmpty() ? config.GetViewerLanguage() : headingLanguage;
        heading = (options.secondRow ? level->UeberschriftText2 : level->UeberschriftText).GetText(language);
        fields = options.secondRow ? level->UeberschriftFelder2 : level->UeberschriftFelder;
    }
    // Only the first heading has a default. Its fields are replaced together with the template,
    // because "%1" and "%2" refer to positions in that list.
    if (heading.isEmpty()) {
        if (options.secondRow)
            return {};
        heading = u"%1 (%2)"_s;
        fields = QStringList{u"MAT.M_MATNR"_s, u"MAT.M_TEXTNR"_s};
    }

    const auto description = config.GetDataBaseDescription();
    // The table is what stands before the first point: "MAT" in "MAT.M_MATNR".
    const auto isDescribed = [&](const QString &field) { return description->HasTable(field.section(u'.', 0, 0)); };
    TStuecklistenFelder columns;
    for (const QString &field : fields) {
        // Fields of tables that the description does not know are left out of the database
        // request; the loop further down gives them their values.
        if (isDescribed(field))
            columns.AddFeld(std::make_unique<TStuecklistenFeld>(field));
    }
    config.ApplyDataBaseDescription(columns);
    const QStringList columnValues = database.FillStuecklistenZeileTexts(columns,
                                                                         {.assembly = assembly,
                                                                          .lfdNr = header.ValueOrEmpty(u"K_LFDNR"_s),
                                                                          .sheet = QString::number(options.sheet),
                                                                          .katalog = &header},
                                                                         {}, columnLanguage, fallback);

    QStringList values;
    // Counts the database columns only, so it lags behind the position in fields. With
    // MAT.M_MATNR, FUNCTION.PageNr, MAT.M_TEXTNR and only MAT described, columnValues has two
    // entries and values gets three. Both loops must therefore use the same test and the same
    // order.
    int column = 0;
    for (const QString &name : fields) {
        const QString table = name.section(u'.', 0, 0);
        const QString field = name.section(u'.', 1);
        // A described table comes before the page fields and the wrapper.
        if (isDescribed(name))
            values << vis.GetValueDisplayText(table, field, columnValues.at(column++), columnLanguage);
        else if (table == "FUNCTION"_L1)
            values << GetPageValue(field, options);
        else if (wrapper)
            values << wrapper->GetHeaderText({.table = table,
                                              .field = field,
                                              .assembly = assembly,
                                              .sheet = options.sheet,
                                              .columnLanguage = columnLanguage,
                                              .headingLanguage = headingLanguage,
                                              .path = path});
        else
            values << QString();
    }
    const QString text = FillTemplate(heading, values);
    // An empty value may leave empty brackets behind: number 4711 without a name gives "4711 ()",
    // which becomes "4711". When every value has text, the result stays untouched, including
    // brackets that belong to the template.
    return values.contains(QString()) ? QString(text).remove(" ()"_L1) : text; // without a name
}

QString GetModuleHeadingLine(TVakDbs &database, TVisObject &vis, TPluginApiWrapper *wrapper,
                             const TNavigationPath &path, const VersionedKey &assembly, const QString &columnLanguage,
                             const QString &headingLanguage, bool fallback)
{
    // The pair has to be replaced first, or one line break would become two blanks.
    return GetModuleHeading(database, vis, wrapper, path, assembly, columnLanguage, headingLanguage, fallback)
        .replace("\r\n"_L1, " "_L1)
        .replace(u'\r', u' ')
        .replace(u'\n', u' ');
}

QString GetModuleHeadingLineIfHead(TVakDbs &database, TVisObject &vis, TPluginApiWrapper *wrapper,
                                   const VersionedKey &assembly, const QString &defaultText,
                                   const QString &columnLanguage, const QString &headingLanguage, bool fallback)
{
    // The header row of a parts list names the assembly itself as its part, so number and version
    // are bound twice. The root is sorted out before the database is asked.
    if (assembly.IsRoot() || !database.RecordExists(u"KATALOG"_s, {u"K_VARI"_s, u"K_VER"_s, u"K_SACH"_s, u"K_SVER"_s},
                                                    assembly.Values() + assembly.Values()))
        return defaultText;
    // The navigation path is empty here, and the wrapper receives it that way.
    return GetModuleHeadingLine(database, vis, wrapper, {}, assembly, columnLanguage, headingLanguage, fallback);
}

bool IsPlaceholderModuleKey(const VersionedKey &module)
{
    // The version must be empty too; "$$" with a version is an ordinary key.
    return module == VersionedKey{u"$$"_s};
}
