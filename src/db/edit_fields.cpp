/*
 * Puts together the columns that a dialog offers for editing a table and answers questions about
 * single fields, such as whether one is a key or has a fixed list of values. BuildEditFields
 * chooses the recipe by table: mostly the configured columns, or the standard ones if none are
 * configured, and then the fields that the dialog needs in any case, often hidden. EditFields
 * collects them, and as the first addition of a field wins, the order of the calls decides both
 * position and visibility. The functions at the end deal with the document folder, with fitting
 * text and with converting pictures.
 */
#include "db/edit_fields.h"

#include "base/file_system.h"
#include "base/general_routines.h"
#include "base/path_map.h"
#include "base/translation.h"
#include "db/parts_list_rows.h"
#include "imaging/picture_convert.h"

namespace
{
const QString editKey = u"DATABASE\\Edit\\"_s;

struct TableFields {
    QString table;
    QStringList fields;
};

// The result points into the given list, so it stays valid as long as that list; it is null for a
// table that is not listed.
const TableFields *FindTable(const std::vector<TableFields> &tables, const QString &table)
{
    const auto found = std::ranges::find(tables, table, &TableFields::table);
    return found == tables.end() ? nullptr : &*found;
}

// Offered for editing beside the fields that the user has added.
const std::vector<TableFields> standardFields = {
    {u"POOL"_s, {u"P_IMAGES"_s, u"P_SPRACH"_s, u"P_USAGE"_s}},
    {u"KATALOG"_s, {u"K_POS"_s, u"K_MATNR"_s, u"K_MENGE"_s, u"K_MENGEART"_s}},
    {u"MAT"_s, {u"M_MATNR"_s, u"M_TEXTNR"_s, u"M_BESTNR"_s, u"M_BESTFLAG"_s}},
    {u"DOKU"_s, {u"D_SPRACH"_s, u"D_NR"_s, u"D_TITEL"_s}},
    {u"KAPITEL"_s, {u"K_TEXT"_s, u"K_SEITE"_s, u"K_FETT"_s}},
    {u"IMAGES"_s, {u"I_IMAGES"_s, u"I_BLATT"_s}},
    {u"POOLENTRY"_s, {u"PE_IMAGES"_s}},
    {u"DOKULINK"_s, {u"D_TEXT"_s, u"D_SEITE"_s, u"D_KVARI"_s, u"D_MATNR"_s}},
    {u"STRUKT"_s, {u"S_TEXT"_s, u"S_ICON"_s, u"S_KVARI"_s}},
    {u"BEST_H"_s, {u"B_BETREFF"_s, u"B_VERSAND"_s, u"B_BDATUM"_s, u"B_DATUM"_s, u"B_ART"_s}},
};

// One list serves both DOKULINK and KAPITEL. The prefixes D_ and K_ keep their fields apart, so
// the names of the other table do no harm.
const QStringList chapterKeyFields = {u"K_KNOTEN"_s,  u"K_KNVER"_s,  u"K_SPRACH"_s,  u"K_LFDNR"_s,   u"K_KAP"_s,
                                      u"K_NR"_s,      u"K_NRVER"_s,  u"K_DSPRACH"_s, u"K_VKNOTEN"_s, u"K_VKNVER"_s,
                                      u"K_VSPRACH"_s, u"K_SEQNR"_s,  u"D_KNOTEN"_s,  u"D_KNVER"_s,   u"D_SPRACH"_s,
                                      u"D_LFDNR"_s,   u"D_KAP"_s,    u"D_NR"_s,      u"D_VER"_s,     u"D_DSPRACH"_s,
                                      u"D_VKNOTEN"_s, u"D_VKNVER"_s, u"D_VSPRACH"_s, u"D_KVARI"_s,   u"D_KVER"_s,
                                      u"D_KLFDNR"_s,  u"D_MATNR"_s,  u"D_MVER"_s,    u"D_SEQNR"_s};

// Beside T_STAMP, which all tables have.
const std::vector<TableFields> keyFields = {
    {u"DOKULINK"_s, chapterKeyFields},
    {u"KAPITEL"_s, chapterKeyFields},
    {u"KATALOG"_s, {u"K_SACH"_s, u"K_SVER"_s, u"K_LFDNR"_s, u"K_SEQNR"_s}},
    {u"IMAGES"_s, {u"I_TIFFNAME"_s, u"I_VER"_s, u"I_BLATT"_s}},
    {u"STRUKT"_s,
     {u"S_KNOTEN"_s, u"S_VER"_s, u"S_LFDNR"_s, u"S_TYP"_s, u"S_VKNOTEN"_s, u"S_VVER"_s, u"S_KVARI"_s, u"S_KVER"_s,
      u"S_SEQNR"_s}},
};

TStuecklistenFelder AllFields(const QString &table, TVakConfig &config)
{
    TStuecklistenFelder columns;
    FillStuecklistenFelderFromTable(columns, table, config);
    return columns;
}

void Append(TStuecklistenFelder &columns, const TStuecklistenFeld &column)
{
    columns.AddFeld(std::make_unique<TStuecklistenFeld>(column));
}

// The columns of one dialog while they are put together. No field comes twice.
class EditFields
{
public:
    EditFields(const QString &table, TVakConfig &config) : m_table(table), m_config(config) {}

    // A field that is already there keeps its place, width and visibility. Adding it again as
    // hidden therefore does not hide it, and the functions below rely on this.
    void Add(const TStuecklistenFeld &column, bool visible = true)
    {
        if (columns.IndexOfFieldName(column.GetFieldName()) >= 0)
            return;
        Append(columns, column);
        // Set on the copy that was just appended, so the source column stays as it was.
        columns.GetFeld(columns.Count() - 1).Visible = visible;
    }
    void Add(const TStuecklistenFelder &source)
    {
        for (int i = 0; i < source.Count(); ++i)
            Add(source.GetFeld(i));
    }
    // Names that the table's description does not have are skipped silently, so a list may name
    // fields that a database lacks.
    void AddFields(const QStringList &fields, bool visible)
    {
        const TStuecklistenFelder all = AllFields(m_table, m_config);
        for (const QString &field : fields) {
            if (const TStuecklistenFeld *column = all.FindFeldByParts(m_table, field))
                Add(*column, visible);
        }
    }
    void SetWidth(const QString &field, int width)
    {
        if (TStuecklistenFeld *column = columns.FindFeldByParts(m_table, field))
            column->Breite = width;
    }
    // Only makes a column narrower: with a limit of 50, a width of 80 becomes 50 and one of 30
    // stays.
    void LimitWidth(const QString &field, int width)
    {
        if (TStuecklistenFeld *column = columns.FindFeldByParts(m_table, field))
            column->Breite = std::min(column->Breite, width);
    }

    TStuecklistenFelder columns;

private:
    const QString m_table;
    TVakConfig &m_config;
};

TStuecklistenFelder StandardFields(const QString &table, TVakConfig &config)
{
    TStuecklistenFelder columns = AllFields(table, config);
    // Runs backwards because deleting a column moves the later ones down.
    for (int i = columns.Count() - 1; i >= 0; --i) {
        if (!IsStandardEditField(config, table, columns.GetFeld(i).GetFieldName()))
            columns.DeleteFeld(i);
    }
    return columns;
}

// Reads the columns that are configured under the key and drops repetitions. The result is empty
// when nothing is configured, which callers take as the sign to use their standard fields.
TStuecklistenFelder ConfiguredFields(const QString &key, TVakConfig &config)
{
    TStuecklistenFelder configured;
    config.ReadStuecklistenFelder(editKey + key, configured);
    TStuecklistenFelder columns;
    for (int i = 0; i < configured.Count(); ++i) {
        const TStuecklistenFeld &column = configured.GetFeld(i);
        // A multilingual field may come once for each language, so there the language is part of
        // the comparison.
        const bool there =
            column.multiLanguage
                ? columns.IndexOfTableFieldSprache(column.GetTableName(), column.GetFieldName(), column.Sprache) >= 0
                : columns.IndexOfTableField(column.GetTableName(), column.GetFieldName()) >= 0;
        if (!there)
            Append(columns, column);
    }
    return columns;
}

TStuecklistenFelder ConfiguredOrStandardFields(const QString &key, const QString &table, TVakConfig &config)
{
    TStuecklistenFelder columns = ConfiguredFields(key, config);
    return columns.Count() > 0 ? columns : StandardFields(table, config);
}

// What the columns of a parts list require of its parts.
void RequireAsPartsLists(TStuecklistenFelder &fields, TVakConfig &config)
{
    // One parts list that requires a field is enough. The flag is only ever set here, never
    // cleared, and columns that the dialog lacks are not added.
    const auto types = config.GetStuecklistenDescription();
    for (int type = 0; type < types->Count(); ++type) {
        const TEbenenDaten &columns = types->GetEbeneByIndex(type);
        for (int i = 0; i < columns.Count(); ++i) {
            const TStuecklistenFeld &column = columns.GetFeld(i);
            TStuecklistenFeld *field = fields.FindFeldByParts(column.GetTableName(), column.GetFieldName());
            if (field && column.MussFeld)
                field->MussFeld = true;
        }
    }
}

// The text first, then the configured columns, then all others for the dialog alone.
void AddChapterFields(EditFields &edit, const QString &key, const QString &table, const QString &textField,
                      TVakConfig &config)
{
    edit.AddFields({textField}, true);
    edit.Add(ConfiguredOrStandardFields(key, table, config));
    const TStuecklistenFelder all = AllFields(table, config);
    // Fields that were added above stay visible, since Add passes over them; only the remaining
    // ones come in hidden.
    for (int i = 0; i < all.Count(); ++i)
        edit.Add(all.GetFeld(i), false);
}

void AddStructureFields(EditFields &edit, TVakConfig &config)
{
    const QString table = u"STRUKT"_s;
    const TStuecklistenFelder columns = ConfiguredOrStandardFields(u"Structure"_s, table, config);
    // Moves the text to the front with the settings of its own column; the next call then skips
    // it. If the configuration leaves the text out, it is not added.
    if (const TStuecklistenFeld *text = columns.FindFeldByParts(table, u"S_TEXT"_s))
        edit.Add(*text);
    edit.Add(columns);
    // Keys that the dialog needs even if the configuration does not name them. One that is already
    // among the columns, such as S_KVARI from the standard fields, keeps its visibility.
    edit.AddFields({u"S_KNOTEN"_s, u"S_VER"_s, u"S_LFDNR"_s, u"S_VKNOTEN"_s, u"S_VVER"_s, u"S_KVARI"_s, u"S_KVER"_s},
                   false);
}

void AddDocumentFields(EditFields &edit, TVakConfig &config)
{
    // Assigned directly instead of through Add, as there is nothing to merge with yet.
    edit.columns = ConfiguredFields(u"Dokumentenpool"_s, config);
    if (edit.columns.Count() == 0) {
        edit.columns = StandardFields(u"DOKU"_s, config);
        // Only for the standard columns: a configured width is left as it is.
        edit.SetWidth(u"D_SPRACH"_s, 6);
    }
    edit.AddFields({u"D_SPRACH"_s, u"D_NR"_s, u"D_FILE"_s}, false);
    if (config.GetDataBaseVersion() >= 3.2)
        edit.AddFields({u"D_VER"_s}, false);
    // Comes last so that the limits hold for configured and standard columns as well as for the
    // D_FILE just added.
    edit.LimitWidth(u"D_TITEL"_s, 50);
    edit.LimitWidth(u"D_FILE"_s, 50);
}

void AddDrawingFields(EditFields &edit, TVakConfig &config)
{
    edit.columns = ConfiguredFields(u"Zeichnungspool"_s, config);
    if (edit.columns.Count() == 0) {
        edit.columns = StandardFields(u"POOL"_s, config);
        edit.SetWidth(u"P_SPRACH"_s, 6);
        edit.SetWidth(u"P_USAGE"_s, 6);
    }
    // The configuration may name the drawing's data itself, which is not offered as a column.
    edit.columns.DeleteFeldByName(u"POOL.P_DATA"_s);
    edit.AddFields({u"P_IMAGES"_s, u"P_VER"_s}, false);
    // Language and usage belong to a drawing's key from 3.6 on, so they are added even to a
    // configuration that leaves them out.
    if (config.GetDataBaseVersion() >= 3.6)
        edit.AddFields({u"P_SPRACH"_s, u"P_USAGE"_s}, true);
    if (config.GetDataBaseVersion() >= 2.9)
        edit.AddFields({u"P_IMGTYPE"_s}, false);
}

void AddUserFields(EditFields &edit, const QString &table, TVakConfig &config)
{
    const TStuecklistenFelder all = AllFields(table, config);
    for (int i = 0; i < all.Count(); ++i) {
        if (IsUserTableField(config, table, all.GetFeld(i).GetFieldName()))
            edit.Add(all.GetFeld(i));
    }
}
} // namespace

// Returns the columns in the order of the dialog, hidden ones included. A table without a recipe
// of its own gets all its fields.
TStuecklistenFelder BuildEditFields(const QString &table, TVakConfig &config)
{
    EditFields edit(table, config);
    if (table == "DOKULINK"_L1) {
        AddChapterFields(edit, u"Dokulink"_s, table, u"D_TEXT"_s, config);
    } else if (table == "KAPITEL"_L1) {
        AddChapterFields(edit, u"Kapitel"_s, table, u"K_TEXT"_s, config);
    } else if (table == "IMAGES"_L1) {
        edit.Add(ConfiguredOrStandardFields(u"Images"_s, table, config));
    } else if (table == "STRUKT"_L1) {
        AddStructureFields(edit, config);
    } else if (table == "MAT"_L1) {
        edit.columns = ConfiguredFields(u"Material"_s, config);
        if (edit.columns.Count() == 0) {
            edit.columns = StandardFields(table, config);
            // Applies to the standard columns only; configured ones bring their own required
            // flags.
            RequireAsPartsLists(edit.columns, config);
        }
        edit.AddFields({u"M_MATNR"_s, u"M_VER"_s}, false);
    } else if (table == "DOKU"_L1) {
        AddDocumentFields(edit, config);
    } else if (table == "POOL"_L1) {
        AddDrawingFields(edit, config);
    } else if (table == "POOLENTRY"_L1) {
        edit.columns = BuildPoolEntryEditFields(config);
    } else {
        edit.columns = AllFields(table, config);
    }
    // Hidden columns are marked too.
    for (int i = 0; i < edit.columns.Count(); ++i)
        edit.columns.GetFeld(i).Editing = true;
    // A member is not moved implicitly on return, so without std::move the columns would be
    // copied.
    return std::move(edit.columns);
}

TStuecklistenFelder BuildPoolEntryEditFields(TVakConfig &config)
{
    const QString table = u"POOLENTRY"_s;
    EditFields edit(table, config);
    edit.columns = StandardFields(table, config);
    // Ends in the branch for POOL, which does not come back here, so the two functions do not call
    // each other endlessly. The version of an entry is shown exactly when that of the drawing is;
    // if the drawing has no such column, it is not added at all.
    const TStuecklistenFelder drawing = BuildEditFields(u"POOL"_s, config);
    if (const TStuecklistenFeld *version = drawing.FindFeld(u"POOL.P_VER"_s))
        edit.AddFields({u"PE_VER"_s}, version->Visible);
    return std::move(edit.columns);
}

// Combines fields of the part from MAT with the user's fields from S_ITEMS. A configured list gets
// only the missing fields of the part and is returned without changing the Editing flags.
TStuecklistenFelder BuildSubstSetItemEditFields(TVakConfig &config)
{
    EditFields edit(u"MAT"_s, config);
    edit.columns = ConfiguredFields(u"SubstSetItem"_s, config);
    // Must be asked before the additions below, after which the list is no longer empty.
    const bool configured = edit.columns.Count() > 0;
    edit.AddFields({u"M_MATNR"_s}, true);
    edit.AddFields({u"M_VER"_s}, false);
    edit.AddFields({u"M_TEXTNR"_s}, true);
    if (configured)
        return std::move(edit.columns);

    const int partFields = edit.columns.Count(); // they belong to the part and are not edited here
    AddUserFields(edit, u"S_ITEMS"_s, config);
    // With M_MATNR, M_VER and M_TEXTNR present, partFields is 3 and the user's fields from index 3
    // on become editable.
    for (int i = partFields; i < edit.columns.Count(); ++i)
        edit.columns.GetFeld(i).Editing = true;
    return std::move(edit.columns);
}

TStuecklistenFelder BuildMatrixDialogDefaultColumns(TVakConfig &config)
{
    // AddFields looks names up in one table only, so the position from KATALOG needs a collector
    // of its own. Its columns are then moved into the one for MAT, which keeps the position in
    // front.
    EditFields katalog(u"KATALOG"_s, config);
    katalog.AddFields({u"K_POS"_s}, true);
    EditFields edit(u"MAT"_s, config);
    edit.columns = std::move(katalog.columns);
    edit.AddFields({u"M_MATNR"_s, u"M_TEXTNR"_s, u"M_BESTNR"_s, u"M_BESTFLAG"_s}, true);
    AddUserFields(edit, u"KATALOG"_s, config);
    return std::move(edit.columns);
}

// For a table without an entry in keyFields, every field but T_STAMP passes as a non-key field:
// M_MATNR of MAT gives true, K_LFDNR of KATALOG false.
bool IsNonKeyField(const QString &table, const QString &field)
{
    const TableFields *keys = FindTable(keyFields, table);
    return field != "T_STAMP"_L1 && !(keys && keys->fields.contains(field));
}

// A user field is accepted before anything else is checked. Otherwise the field must be in
// standardFields, and language and usage of a drawing also need version 3.6.
bool IsStandardEditField(TVakConfig &config, const QString &table, const QString &field)
{
    if (IsUserTableField(config, table, field))
        return true;
    if ((field == "P_SPRACH"_L1 || field == "P_USAGE"_L1) && config.GetDataBaseVersion() < 3.6)
        return false;
    const TableFields *standard = FindTable(standardFields, table);
    return standard && standard->fields.contains(field);
}

bool IsUserTableField(TVakConfig &config, const QString &table, const QString &field)
{
    const auto description = config.GetDataBaseDescription();
    const TVakDataBaseField *described = description->FindField(table, field);
    // A field that the description does not know is not a user field.
    return described && described->IsUserField();
}

// Values are matched by position, so the query must select its fields in exactly the order of the
// columns. The record's former content is lost.
void ReadQueryRowIntoRecord(TVakDbsBase &database, const TStuecklistenFelder &columns, DbQuery query,
                            TVakRecord &record)
{
    record.Clear();
    for (int i = 0; i < columns.Count(); ++i)
        record.SetValue(columns.GetFeld(i).GetFieldName(), database.GetFieldValueByIndex(query, i));
}

// Must name the same fields as FillFixedValueList; one named only here would get an empty list.
bool HasFixedValueList(const QString &table, const QString &field)
{
    return IsLevelField(table, field) || (table == "POOL"_L1 && (field == "P_SPRACH"_L1 || field == "P_USAGE"_L1)) ||
           (table == "ENUM"_L1 && field == "E_SHOWICON"_L1);
}

bool IsLevelField(const QString &table, const QString &field)
{
    return table == "KATALOG"_L1 && field == "K_EBENE"_L1;
}

bool IsOrderDateField(const QString &table, const QString &field)
{
    return table == "BEST_H"_L1 && (field == "B_DATUM"_L1 || field == "B_BDATUM"_L1);
}

void FillFixedValueList(TVakConfig &config, const QString &table, const QString &field, QStringList &list)
{
    list.clear();
    if (IsLevelField(table, field))
        list = config.GetStuecklistenEbenenNames(true);
    else if (table == "POOL"_L1 && field == "P_USAGE"_L1)
        list = {u""_s, u"3D"_s, u"PR"_s};
    else if (table == "POOL"_L1 && field == "P_SPRACH"_L1)
        list = QStringList(u"--"_s) + config.GetDataBaseLanguages();
    else if (table == "ENUM"_L1 && field == "E_SHOWICON"_L1)
        list = {u"0"_s, u"1"_s, u"2"_s};
    // Keeps the first of equal entries, so the order stays.
    list.removeDuplicates();
}

QString GetFieldDisplayValue(const QString &value, const QString &table, const QString &field)
{
    return value.isEmpty() && table == "POOL"_L1 && field == "P_SPRACH"_L1 ? u"--"_s : value;
}

QString GetDocumentPoolPath(TVakDbsBase &database)
{
    return database.GetConfig().GetPdfPath();
}

bool DocumentPoolExists(TVakDbsBase &database)
{
    return UniDirectoryExists(GetDocumentPoolPath(database));
}

// Succeeds when the folder exists and is not read-only. The error pointer may be null; otherwise
// it is emptied on success, and on failure gets the translated message with the folder on a second
// line.
bool CheckDocumentPool(TVakDbsBase &database, QString *error)
{
    const QString folder = GetDocumentPoolPath(database);
    QString message;
    if (!UniDirectoryExists(folder))
        message = u"!!Verzeichnis für Dokumentenpool fehlt."_s;
    else if (HasFileAttr(folder, faReadOnly))
        message = u"!!Verzeichnis für Dokumentenpool ist schreibgeschützt."_s;
    if (error)
        *error = message.isEmpty() ? QString() : TranslateText(message) + u"\r\n"_s + PathMap::ToNative(folder);
    return message.isEmpty();
}

QString FitCharCase(const QString &text, EditCharCase charCase)
{
    switch (charCase) {
    case ecUpperCase:
        return UpperCaseText(text);
    case ecLowerCase:
        return LowerCaseText(text);
    default:
        return text;
    }
}

// Shortens the text, not the suffix: "ABCDEFGH" with "-1" and length 6 gives "ABCD-1". If trailing
// blanks made the text too long, it is padded again, so "AB" with six blanks gives "AB", two
// blanks and "-1". A suffix that is itself longer than the length keeps only its last characters.
QString FitSuffixIntoLength(const QString &text, const QString &suffix, int length)
{
    if (text.size() + suffix.size() <= length)
        return text + suffix;
    const QString kept = TrimRightText(text.left(length)).leftJustified(length - suffix.size(), u' ', true);
    return (kept + suffix).right(length);
}

// A missing source file counts as success and leaves pngFile untouched, so true alone does not
// mean that there is a picture. After a conversion pngFile names a new temporary file, which is
// not deleted here.
bool ConvertImageToInternalPng(const QString &sourceFile, QString &pngFile, QString *error)
{
    if (!IsExistingFile(sourceFile))
        return true;
    TCVPng png;
    if (!LoadPictureFileAsPng(sourceFile, png)) {
        if (error)
            *error = TranslateText(u"!!Die Datei konnte nicht in das interne Format gewandelt werden."_s);
        return false;
    }
    pngFile = MakeTempFileName(u"PNG"_s);
    png.SaveToFile(pngFile);
    return true;
}
