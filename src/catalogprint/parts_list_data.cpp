/*
 * Holds the data of one assembly while it is printed: its entries, drawings and footnotes, and the
 * values of text fields. LoadModule clears the old assembly and reads the new one;
 * PrepareSheetIndex can then match entries to drawings, so that the walk goes sheet by sheet. The
 * position of the walk is kept in Data, which the Reset and Next methods change and a data state
 * copies. Entries and footnotes too long for a page are split into pieces that follow each other
 * in their list. Field values come from the database row, higher levels, plugins and the current
 * image.
 */
#include "catalogprint/parts_list_data.h"

#include "catalog/custom_properties.h"
#include "print/list_properties.h"

#include "base/number_date_text.h"
#include "config/config_facade.h"
#include "db/catalogue_db.h"
#include "db/drawing_variants.h"
#include "db/parts_list_rows.h"
#include "db/plugin_hooks.h"
#include "db/record_filter.h"
#include "db/sequence_list.h"

#include <QCollator>

#include <numeric>

namespace
{
const QStringList katalogKeyFields = {u"K_VARI"_s,  u"K_VER"_s,   u"K_SACH"_s, u"K_SVER"_s,
                                      u"K_LFDNR"_s, u"K_MATNR"_s, u"K_MVER"_s};

// Tells rows with the key columns of KATALOG from others. It asks whether the columns exist, not
// whether they have values; a null row is none.
bool IsKatalogRow(const TVakRecord *row)
{
    return row && std::ranges::all_of(katalogKeyFields, [row](const QString &field) { return row->HasField(field); });
}

// Leaves so many lines to the current piece. What remains goes to the next piece of the same thing, or to a new one.
template <typename Piece, typename IsSame>
void SplitPiece(std::vector<Piece> &pieces, int index, int lines, IsSame isSame)
{
    TLineRangeInfo &current = pieces.at(size_t(index)).Lines;
    // Asked before the range of the current piece changes, because IsSameEntry compares the end of
    // one piece with the start of the next.
    const bool goesOn = index + 1 < int(pieces.size()) && isSame(pieces[size_t(index)], pieces[size_t(index) + 1]);
    const TLineRangeInfo rest = {current.FirstLine + lines, current.LastLine};
    current.LastLine = rest.FirstLine - 1;
    // Pieces 0 to 3 and 4 to 9, split after 2 lines, become 0 to 1 and 2 to 9: the existing rest
    // grows at its front instead of a third piece being made.
    if (goesOn) {
        pieces[size_t(index) + 1].Lines.FirstLine = rest.FirstLine;
        return;
    }
    Piece next = pieces[size_t(index)];
    next.Lines = rest;
    pieces.insert(pieces.begin() + index + 1, std::move(next));
}

// Undoes a split: 0 to 3 and 4 to 9 become 0 to 9 again. Nothing happens at the last piece or when
// the next one belongs to something else.
template <typename Piece, typename IsSame>
void JoinPieces(std::vector<Piece> &pieces, int index, IsSame isSame)
{
    if (index + 1 >= int(pieces.size()) || !isSame(pieces[size_t(index)], pieces[size_t(index) + 1]))
        return;
    pieces[size_t(index)].Lines.LastLine = pieces[size_t(index) + 1].Lines.LastLine;
    pieces.erase(pieces.begin() + index + 1);
}

// Equal rows can follow each other as separate entries, so the line ranges must join up as well. A
// negative last line means an open end, which nothing can continue.
bool IsSameEntry(const TPrintPartsListEntry &a, const TPrintPartsListEntry &b)
{
    return a.Lines.LastLine >= 0 && b.Lines.FirstLine == a.Lines.LastLine + 1 && a.Row.SameValues(b.Row, {}, true);
}

// Plugin and item number identify a footnote, so the line ranges need not be compared.
bool IsSameFootNote(const TFootNoteEntry &a, const TFootNoteEntry &b)
{
    return a.PluginIndex == b.PluginIndex && a.ItemIndex == b.ItemIndex;
}
} // namespace

template <typename Call>
void TPrintDataObjectBaseStkListen::ForEachPlugin(Call call) const
{
    TPluginApiWrapper *plugins = GetPlugins();
    for (int plugin = 0; plugins && plugin < plugins->GetPluginCount(); ++plugin)
        call(*plugins, plugin);
}

// Returns row numbers in sorted order instead of moving the rows. The first text decides and later
// ones break ties; rows that are equal keep their order. The rows "B", "a", "b" give 1, 0, 2, as
// case is ignored.
std::vector<int> SortedTexts(const std::vector<QStringList> &texts, const QString &language)
{
    const QLocale locale(LowerCaseText(language));
    // A language code that Qt does not know gives the C locale, and German order is used in its
    // place.
    QCollator alphabet(locale.language() == QLocale::C ? QLocale(QLocale::German) : locale);
    alphabet.setCaseSensitivity(Qt::CaseInsensitive);
    // Sort keys are made once for each text, so that the many comparisons of the sort need not
    // collate again.
    std::vector<std::vector<QCollatorSortKey>> keys;
    for (const QStringList &row : texts) {
        std::vector<QCollatorSortKey> &key = keys.emplace_back();
        for (const QString &text : row)
            key.push_back(alphabet.sortKey(MakeNaturalSortKey(text)));
    }
    std::vector<int> order(texts.size());
    std::iota(order.begin(), order.end(), 0);
    std::stable_sort(order.begin(), order.end(), [&keys](int a, int b) {
        return std::ranges::lexicographical_compare(keys[size_t(a)], keys[size_t(b)],
                                                    [](const auto &x, const auto &y) { return x < y; });
    });
    return order;
}

QStringList TPrintDataObjectBaseStkListen::GetTexts(const PrintFields &fields)
{
    QStringList texts;
    for (const TPrintPropertyTextDataField *field : fields)
        texts << field->DataValue.Text;
    return texts;
}

VersionedKey TPrintDataObjectBaseStkListen::GetModuleKey() const
{
    const TVakRecord *header = GetModuleRecord();
    return header ? header->GetKey(u"K_VARI"_s, u"K_VER"_s) : VersionedKey();
}

// Clearing comes first, since it also empties the lists filled here and tells the plugins of the
// new assembly. Sheets are not matched afterwards; that takes a call of PrepareSheetIndex.
void TPrintDataObjectBaseStkListen::LoadModule(const VersionedKey &assembly, const QString &language)
{
    ClearModule(assembly);
    LoadEntries(assembly);
    LoadImages(assembly, language);
}

// The cached drawing files and column lists are kept, since their keys do not depend on the
// assembly being printed.
void TPrintDataObjectBaseStkListen::ClearModule(const VersionedKey &assembly)
{
    Data = {};
    m_sheetCount = 0;
    m_footNotes.clear();
    Entries.clear();
    SortedRows.Clear();
    m_images.clear();
    ForEachPlugin([&](TPluginApiWrapper &plugins, int plugin) { plugins.BeginPrintModule(plugin, assembly); });
}

void TPrintDataObjectBaseStkListen::LoadEntries(const VersionedKey &assembly)
{
    QString level;
    TVakRecords rows;
    constexpr bool keepHeader = false;
    GetDbs().ReadStuecklisteRecords(level, rows, UseDisplayFilter, keepHeader, assembly);
    // The order by place is made first. The sort after it is stable, so that order remains among
    // equal rows, and remains as a whole when no sort fields are set.
    SortEntriesByPlace(GetDbs(), rows);
    SortRecords(rows, GetEntrySortProperty());
    SetEntries(rows);
}

void TPrintDataObjectBaseStkListen::SetEntries(const TVakRecords &rows)
{
    // SortedRows keeps the rows as they were loaded, while Entries can later be split or reduced.
    // Row numbers such as PartsImageRow refer to the former.
    SortedRows = rows;
    Entries.clear();
    for (const TVakRecord &row : rows)
        Entries.push_back({row, {}, {}});
}

TVakRecords TPrintDataObjectBaseStkListen::ReadImages(const VersionedKey &assembly)
{
    TVakRecords images;
    GetDbs().GetRecords(images, u"IMAGES"_s, {u"I_TIFFNAME"_s, u"I_VER"_s}, assembly.Values());
    if (UseDisplayFilter)
        ApplyDisplayFilter(GetDbs(), u"IMAGES"_s, images);
    // The order matters beyond printing: the position of an image in this list is the sheet number
    // that entries store in Sheets.
    images.SortByFieldKinds({u"I_BLATT"_s}, {feAutomatic});
    return images;
}

void TPrintDataObjectBaseStkListen::LoadImages(const VersionedKey &assembly, const QString &language)
{
    // Kept for GetCurrentImageFile, as the drawings are not written to files until one is asked
    // for.
    m_language = language;
    m_images.clear();
    for (const TVakRecord &image : ReadImages(assembly))
        m_images.push_back({image, {}});
}

QString TPrintDataObjectBaseStkListen::ProvideDrawing(const TVakRecord &image, const QString &language)
{
    const VersionedKey drawing = image.GetKey(u"I_IMAGES"_s, u"I_PVER"_s);
    const ImageVariant variant = FindImageVariant(GetDbs(), drawing, u"PR"_s, language);
    // The key has the language and usage of the variant found, not the language asked for, so two
    // languages that lead to the same variant share one file.
    const QStringList key = drawing.Values() << variant.usage << variant.language;
    if (const auto known = m_drawingFiles.find(key); known != m_drawingFiles.end())
        return known->second;
    const QString fileName = MakeDrawingFileName(GetDbs(), drawing, variant.usage, variant.language, {}, u"?"_s);
    AddTempFile(fileName);
    SetShownName(fileName, drawing.Values().join(u' ').trimmed());
    const bool wasRead = GetDbs().ReadPoolImageToFile(drawing, fileName, variant.language, variant.usage);
    // A failed read is remembered as an empty name, so the same drawing is not read again.
    return m_drawingFiles[key] = wasRead ? fileName : QString();
}

std::vector<int> TPrintDataObjectBaseStkListen::GetSortedOrder(const TVakRecords &records,
                                                               const TPrintPropertySort &sort)
{
    // The values are written into a copy of the fields, since the sort property itself must stay
    // as it is.
    PrintFieldList sortFields = sort.Fields;
    const PrintFields fields = sortFields.GetFields();
    std::vector<QStringList> texts;
    for (const TVakRecord &record : records) {
        // No levels are passed, so among fields of higher levels just those of the top level can
        // get a text here; the others have no source row.
        FillDatabaseFieldValues(true, &record, {}, fields);
        FillDatabaseFieldValues(false, &record, {}, fields);
        texts.push_back(GetTexts(fields));
    }
    return SortedTexts(texts, GetLanguageCodeByNumber(1));
}

void TPrintDataObjectBaseStkListen::SortRecords(TVakRecords &records, const TPrintPropertySort &sort)
{
    // Without sort fields the given order stands.
    if (sort.Fields.GetFieldCount() == 0)
        return;
    TVakRecords sorted;
    sorted.Reserve(records.Count());
    for (int row : GetSortedOrder(records, sort))
        sorted.Add(records.GetRecord(row));
    records = std::move(sorted);
}

// Values

void TPrintDataObjectBaseStkListen::FillValues(const PrintFieldSource &source, const PrintFields &fields,
                                               bool placeholders)
{
    // Not every field finds a source below. Clearing them first keeps the text of the previous row
    // from being printed again.
    for (TPrintPropertyTextDataField *field : fields)
        field->DataValue = {};
    // The two calls share out the fields by HigherLevel.Active, so a field is filled by one of
    // them at most.
    FillDatabaseFieldValues(false, source.row, source.levels, fields);
    FillDatabaseFieldValues(true, source.row, source.levels, fields);
    for (TPrintPropertyTextDataField *field : fields) {
        if (field->Kind == fkFunction)
            field->DataValue.SetText(GetFunctionValue(field->Value, placeholders));
        else if (field->Kind == fkControlFile)
            field->DataValue.SetText(GetNamedValue(field->Value));
        else if (field->Kind == fkFixedText)
            field->DataValue.SetText(field->GetText(GetLanguageCodeByNumber(field->UserLanguage)));
    }
    // Plugin and image values come after those of the database because they replace what was set
    // for the same field.
    FillPluginFieldValues(source, fields);
    if (source.image)
        FillImageValues(*source.image, fields);
}

void TPrintDataObjectBaseStkListen::FillPluginFieldValues(const PrintFieldSource &source, const PrintFields &fields)
{
    // Plugins are asked only when both the row and the header of the assembly have the KATALOG key
    // columns.
    if (!IsKatalogRow(source.row) || !IsKatalogRow(GetModuleRecord()))
        return;
    QString table;
    QString name;
    for (TPrintPropertyTextDataField *field : fields) {
        if (field->Kind != fkDatabaseField || !SplitBracketedFieldName(field->Value, table, name))
            continue;
        QString text;
        const auto valueFrom = [&](TPluginApiWrapper &plugins, int plugin, const QString &recordTable,
                                   const TVakRecord &record) {
            // The line range limits the answer to the piece being printed when an entry is split
            // over pages.
            return plugins.GetFieldValue(plugin, {.table = table,
                                                  .field = name,
                                                  .configKind = PrintConfig ? PrintConfig->GetConfigKind() : 0,
                                                  .recordTable = recordTable,
                                                  .record = record,
                                                  .language = GetLanguageCode(field->Language),
                                                  .firstLine = source.lines.FirstLine,
                                                  .lastLine = source.lines.LastLine});
        };
        // Where several plugins know the field, the last one decides. Each is asked for the
        // KATALOG row first and for the image only if that gave nothing.
        ForEachPlugin([&](TPluginApiWrapper &plugins, int plugin) {
            if (!plugins.IsPluginField(plugin, table, name))
                return;
            text = valueFrom(plugins, plugin, u"KATALOG"_s, *source.row);
            if (text.isEmpty() && source.image)
                text = valueFrom(plugins, plugin, u"IMAGES"_s, *source.image);
        });
        // Set even when no plugin knows the field, so a bracketed name never keeps a value from
        // the database.
        field->DataValue.SetText(text);
    }
}

void TPrintDataObjectBaseStkListen::FillImageValues(const TVakRecord &image, const PrintFields &fields)
{
    const auto description = GetDbs().GetConfig().GetDataBaseDescription();
    for (TPrintPropertyTextDataField *field : fields) {
        // "IMAGES.I_BLATT" is cut at the dot into table and column; fields of other tables or of
        // columns that the row lacks are left alone.
        const QString name = field->Value.section(u'.', 1);
        if (field->Kind != fkDatabaseField || field->Value.section(u'.', 0, 0) != "IMAGES"_L1 || !image.HasField(name))
            continue;
        QString text = image.Value(name);
        // For a column with several languages the stored value serves to look up the text in the
        // language of the field.
        if (description->IsMultiLanguageField(u"IMAGES"_s, name))
            text = GetDbs().GetFieldLanguageText(u"IMAGES"_s, name, GetLanguageCode(field->Language), text, true);
        field->DataValue = {.Text = text, .FieldName = field->Value};
    }
}

const TVakRecord *TPrintDataObjectBaseStkListen::FindHigherLevelRow(const TPrintPropertyTextDataField &field,
                                                                    const PrintLevels &levels) const
{
    const TPrintConfigDataFromHigherLevel &wanted = field.HigherLevel;
    // Positions outside the list give null, so a level that does not exist leaves the field
    // without a source.
    const auto at = [&levels](int index) {
        return index >= 0 && index < int(levels.size()) ? levels[size_t(index)].header : nullptr;
    };
    switch (wanted.LevelType) {
    case TPrintConfigDataFromHigherLevel::TopLevel:
        return GetRootRecord();
    case TPrintConfigDataFromHigherLevel::InstallationPoint:
        return levels.empty() ? nullptr : levels.front().reference;
    case TPrintConfigDataFromHigherLevel::LevelsUp:
        return at(wanted.LevelCount);
    case TPrintConfigDataFromHigherLevel::OfPartsListType:
        // The search runs from the back of the list, and the correction then counts towards its
        // front: found at 3 with a correction of 1 gives level 2, with 4 it gives null. Each level
        // needs a header here.
        for (int i = int(levels.size()) - 1; i >= 0; --i) {
            if (at(i)->ValueOrEmpty(u"K_EBENE"_s) == wanted.TypeName)
                return at(i - wanted.TypeCorrection);
        }
    }
    return nullptr;
}

void TPrintDataObjectBaseStkListen::FillDatabaseFieldValues(bool higherLevel, const TVakRecord *row,
                                                            const PrintLevels &levels, const PrintFields &fields)
{
    // Fields of the row itself are filled together in one call. Those of higher levels go one at a
    // time, as each can have a different source row.
    PrintFields ofRow;
    for (TPrintPropertyTextDataField *field : fields) {
        if (field->HigherLevel.Active != higherLevel)
            continue;
        if (!higherLevel)
            ofRow.push_back(field);
        else if (const TVakRecord *source = FindHigherLevelRow(*field, levels))
            FillRowValues(*source, {field});
    }
    if (row && !ofRow.empty())
        FillRowValues(*row, ofRow);
}

// Most texts are filled again for each row, and always with the same columns.
const TStuecklistenFelder &TPrintDataObjectBaseStkListen::GetColumns(const PrintFields &fields)
{
    // Names and languages alternate in the key, so two fields give four texts and the loop below
    // takes them in pairs. The columns keep the order of the fields, on which FillRowValues
    // relies.
    QStringList names;
    for (const TPrintPropertyTextDataField *field : fields)
        names << field->Value << GetLanguageCode(field->Language);
    const auto [found, added] = m_columns.try_emplace(names);
    TStuecklistenFelder &columns = found->second;
    // The database description is applied just once, when this combination of fields and languages
    // is first seen.
    if (added) {
        for (qsizetype i = 0; i < names.size(); i += 2) {
            auto column = std::make_unique<TStuecklistenFeld>(names[i]);
            column->Sprache = names[i + 1];
            columns.AddFeld(std::move(column));
        }
        GetDbs().GetConfig().ApplyDataBaseDescription(columns);
    }
    return columns;
}

void TPrintDataObjectBaseStkListen::FillRowValues(const TVakRecord &row, const PrintFields &fields)
{
    // The key columns are read below, so a row without them is passed over and its fields stay as
    // they are.
    if (!IsKatalogRow(&row))
        return;
    PrintFields columnFields;
    const VersionedKey assembly = row.GetKey(u"K_VARI"_s, u"K_VER"_s);
    const QString lfdNr = row.Value(u"K_LFDNR"_s);
    for (TPrintPropertyTextDataField *field : fields) {
        if (field->Kind == fkDatabaseField)
            columnFields.push_back(field);
        if (field->Kind != fkPartProperty)
            continue;
        // A part can have several properties of the same name. Their values are put below each
        // other, one to a line.
        QStringList values;
        for (const TCustomProperty &property :
             GetCustomProperties(GetDbs(), {assembly, lfdNr, row.GetKey(u"K_MATNR"_s, u"K_MVER"_s)},
                                 GetLanguageCode(field->Language))) {
            if (property.name == field->Value)
                values << property.value;
        }
        field->DataValue.SetText(values.join("\r\n"_L1));
    }
    if (columnFields.empty())
        return;
    constexpr bool fallback = true;
    const QStringList texts = GetDbs().FillStuecklistenZeileTexts(
        GetColumns(columnFields), {.assembly = assembly, .lfdNr = lfdNr, .sheet = {}, .katalog = &row}, {},
        GetLanguageCodeByNumber(1), fallback);
    // The texts come in the order of the columns, which is that of columnFields, so the same index
    // fits both.
    for (size_t i = 0; i < columnFields.size(); ++i)
        columnFields[i]->DataValue = {.Text = texts[qsizetype(i)], .FieldName = columnFields[i]->Value};
}

QString TPrintDataObjectBaseStkListen::GetPluginFieldValue(const QString &table, const QString &field)
{
    TPluginApiWrapper *plugins = GetPlugins();
    const TVakRecord *module = GetModuleRecord();
    QString value;
    // Asks for the assembly as a whole, not for the current entry. As in FillPluginFieldValues,
    // the last plugin that knows the field decides, and the image is asked when the header gives
    // nothing.
    for (int plugin = 0; plugins && module && plugin < plugins->GetPluginCount(); ++plugin) {
        if (!plugins->IsPluginField(plugin, table, field))
            continue;
        constexpr int pictureFile = 1;
        const auto valueFrom = [&](const QString &recordTable, const TVakRecord &record) {
            return plugins->GetFieldValue(plugin, {.table = table,
                                                   .field = field,
                                                   .valueKind = pictureFile,
                                                   .recordTable = recordTable,
                                                   .record = record,
                                                   .language = GetLanguageCodeByNumber(1)});
        };
        value = valueFrom(u"KATALOG"_s, *module);
        if (const TVakRecord *image = GetCurrentImageRecord(); image && value.isEmpty())
            value = valueFrom(u"IMAGES"_s, *image);
    }
    return value;
}

void TPrintDataObjectBaseStkListen::FillFieldValues(const PrintFields &fields)
{
    // For texts outside the entry rows: the header of the assembly serves as the row, with the
    // current image and without a limit on lines.
    FillValues(
        {.row = GetModuleRecord(), .image = GetCurrentImageRecord(), .levels = GetHigherLevelRecords(), .lines = {}},
        fields, false);
}

// Sheets

void TPrintDataObjectBaseStkListen::PrepareSheetIndex(int minimum, const QString &field, bool bySheetField)
{
    // A count of 0 is left when no field is given or there are fewer drawings than the minimum;
    // the entries are then not matched.
    m_sheetCount = 0;
    if (field.isEmpty() || int(m_images.size()) < minimum)
        return;
    m_sheetCount = int(m_images.size());
    if (bySheetField)
        MatchByField(field);
    else
        MatchByPosition(field);
    // Entries without a drawing were put on the number after the last one. With three drawings
    // such an entry has sheet 3, and the count becomes 4. Sheets are in rising order, so the last
    // is the highest.
    for (const TPrintPartsListEntry &entry : Entries) {
        if (!entry.Sheets.isEmpty())
            m_sheetCount = std::max(m_sheetCount, entry.Sheets.last() + 1);
    }
}

// What each entry shows in the field.
QStringList TPrintDataObjectBaseStkListen::GetEntryTexts(const QString &field)
{
    TStuecklistenFelder columns;
    columns.AddFeld(std::make_unique<TStuecklistenFeld>(field));
    GetDbs().GetConfig().ApplyDataBaseDescription(columns);
    // The texts are compared with stored values, so they are taken in the language of the database
    // and not in that of the book.
    const QString language = GetDbs().GetConfig().GetDataBaseLanguage();
    QStringList texts;
    for (const TPrintPartsListEntry &entry : Entries) {
        texts << GetDbs().FillStuecklistenZeileTexts(columns,
                                                     {.assembly = entry.Row.GetKey(u"K_VARI"_s, u"K_VER"_s),
                                                      .lfdNr = entry.Row.Value(u"K_LFDNR"_s),
                                                      .sheet = {},
                                                      .katalog = &entry.Row},
                                                     {}, language, true);
    }
    return texts;
}

// An entry that names no sheet stands on all of them, one that names none of the assembly on one after the last.
void TPrintDataObjectBaseStkListen::MatchByField(const QString &field)
{
    const QStringList texts = GetEntryTexts(field);
    for (size_t i = 0; i < Entries.size(); ++i) {
        // With sheets named 1, 2 and 3, the text "1,3" gives the indexes 0 and 2, an empty text
        // gives 0, 1 and 2, and "7" gives 3, the one after the last.
        const QStringList named = texts[qsizetype(i)].split(u',');
        QList<int> &sheets = Entries[i].Sheets;
        sheets.clear();
        for (int sheet = 0; sheet < int(m_images.size()); ++sheet) {
            if (texts[qsizetype(i)].isEmpty() || named.contains(m_images[size_t(sheet)].row.ValueOrEmpty(u"I_BLATT"_s)))
                sheets << sheet;
        }
        if (sheets.isEmpty())
            sheets << int(m_images.size());
    }
}

void TPrintDataObjectBaseStkListen::MatchByPosition(const QString &field)
{
    const QStringList texts = GetEntryTexts(field);
    // Cleared before the loop over the sheets, because that loop adds to an entry once for each
    // sheet on which its text is found.
    for (TPrintPartsListEntry &entry : Entries)
        entry.Sheets.clear();
    for (int sheet = 0; sheet < int(m_images.size()); ++sheet) {
        TVakRecords links;
        GetDbs().GetRecords(links, u"LINKS"_s, {u"L_IMAGES"_s, u"L_VER"_s, u"L_ART"_s},
                            m_images[size_t(sheet)].row.GetKey(u"I_IMAGES"_s, u"I_PVER"_s).Values() << u"N"_s);
        // The links of a drawing are read once and their texts put in a set, against which all
        // entries are then tested.
        QSet<QString> positions;
        for (const TVakRecord &link : links)
            positions.insert(link.ValueOrEmpty(u"L_TEXT"_s));
        for (size_t i = 0; i < Entries.size(); ++i) {
            if (positions.contains(texts[qsizetype(i)]))
                Entries[i].Sheets << sheet;
        }
    }
    // Known only when every sheet has been seen. Unlike in MatchByField, an entry with an empty
    // text comes here too, unless a link has an empty text as well.
    for (TPrintPartsListEntry &entry : Entries) {
        if (entry.Sheets.isEmpty())
            entry.Sheets << int(m_images.size());
    }
}

// The entry index is not set back, just moved on to an entry of sheet 0. ResetEntries is what
// starts again at the first one.
void TPrintDataObjectBaseStkListen::ResetSheet()
{
    Data.SheetIndex = 0;
    SkipToSheet();
}

void TPrintDataObjectBaseStkListen::NextSheet()
{
    // Raised before the resets, because ResetEntries looks for the first entry that stands on the
    // new sheet.
    ++Data.SheetIndex;
    ResetImages();
    ResetEntries();
    Data.FootNoteIndex = 0;
    // Footnotes are collected anew for each sheet; the plugins are then told of the new sheet.
    m_footNotes.clear();
    ForEachPlugin([&](TPluginApiWrapper &plugins, int plugin) {
        plugins.PrintRowChanged(plugin, GetModuleKey(), Data.SheetIndex);
    });
}

void TPrintDataObjectBaseStkListen::DropEntriesWithoutSheet()
{
    if (UsesSheetIndex()) {
        const int images = int(m_images.size());
        // Removes entries that stand just on the extra sheet after the last drawing. Positions in
        // Entries change by this, so an entry index from before no longer fits.
        std::erase_if(Entries, [=](const TPrintPartsListEntry &entry) {
            return std::ranges::none_of(entry.Sheets, [=](int sheet) { return sheet < images; });
        });
    }
}

// Entries

void TPrintDataObjectBaseStkListen::SkipToSheet()
{
    // Moves on to the next entry of the current sheet, or to the end if there is none. An entry
    // already on the sheet stays, and without a sheet index nothing is skipped.
    while (UsesSheetIndex() && !EntriesDone() && !Entries[size_t(Data.EntryIndex)].Sheets.contains(Data.SheetIndex))
        ++Data.EntryIndex;
}

void TPrintDataObjectBaseStkListen::ResetEntries()
{
    // A flag of its own is needed, since the first entry of a sheet need not have index 0 after
    // the skip.
    Data.AtFirstEntry = true;
    SetEntryIndex(0);
}

void TPrintDataObjectBaseStkListen::NextEntry()
{
    Data.AtFirstEntry = false;
    SetEntryIndex(Data.EntryIndex + 1);
}

void TPrintDataObjectBaseStkListen::SetEntryIndex(int index)
{
    // The index can end up higher than asked for when that entry is not on the current sheet.
    // AtFirstEntry is left to the caller.
    Data.EntryIndex = index;
    SkipToSheet();
}

const TPrintPartsListEntry *TPrintDataObjectBaseStkListen::GetCurrentPartsListEntry() const
{
    return EntriesDone() ? nullptr : &Entries[size_t(Data.EntryIndex)];
}

int TPrintDataObjectBaseStkListen::GetEntryLineCount(const PrintFields &fields)
{
    const TPrintPartsListEntry *entry = GetCurrentPartsListEntry();
    // An entry takes at least one line; the plugin field with the most lines decides, whether it
    // counts them for the row or for the image.
    int lines = 1;
    if (entry && IsKatalogRow(&entry->Row) && IsKatalogRow(GetModuleRecord())) {
        const TVakRecord *image = GetCurrentImageRecord();
        QString table;
        QString name;
        for (const TPrintPropertyTextDataField *field : fields) {
            if (field->Kind != fkDatabaseField || !SplitBracketedFieldName(field->Value, table, name))
                continue;
            ForEachPlugin([&](TPluginApiWrapper &plugins, int plugin) {
                if (!plugins.IsPluginField(plugin, table, name))
                    return;
                const auto count = [&](const QString &recordTable, const TVakRecord &record) {
                    lines = std::max(lines, plugins.GetFieldLineCount(
                                                plugin, {.table = table,
                                                         .field = name,
                                                         .configKind = PrintConfig ? PrintConfig->GetConfigKind() : 0,
                                                         .recordTable = recordTable,
                                                         .record = record,
                                                         .language = GetLanguageCode(field->Language)}));
                };
                count(u"KATALOG"_s, entry->Row);
                if (image)
                    count(u"IMAGES"_s, *image);
            });
        }
    }
    // The count so far is that of the whole entry. The range of the piece reduces it to the lines
    // that this piece still has.
    return entry ? entry->Lines.Count(lines) : lines;
}

void TPrintDataObjectBaseStkListen::SplitEntry(int lines)
{
    // The current entry keeps the given number of lines and the rest stands right behind it, so
    // NextEntry goes on with it on the next page.
    if (!EntriesDone())
        SplitPiece(Entries, Data.EntryIndex, lines, IsSameEntry);
}

void TPrintDataObjectBaseStkListen::JoinEntry()
{
    // Takes the rest back into the current entry, for when a split is to be made elsewhere or not
    // at all.
    if (!EntriesDone())
        JoinPieces(Entries, Data.EntryIndex, IsSameEntry);
}

// Drawings

void TPrintDataObjectBaseStkListen::KeepOnlyImage(int index)
{
    // An index out of range keeps all images. Sheet numbers count positions in this list, so this
    // belongs before PrepareSheetIndex.
    if (index >= 0 && index < int(m_images.size()))
        m_images = {m_images[size_t(index)]};
}

int TPrintDataObjectBaseStkListen::GetImageCount() const
{
    const int count = int(m_images.size());
    // By sheets there is one drawing at a time, and none on the extra sheet: with three drawings,
    // sheets 0 to 2 give 1 and sheet 3 gives 0.
    return UsesSheetIndex() ? int(Data.SheetIndex < count) : count;
}

const TVakRecord *TPrintDataObjectBaseStkListen::GetCurrentImageRecord() const
{
    // Without sheets this is the image before ImageIndex, while GetCurrentImageFile takes
    // ImageIndex itself. At 2 the record is that of image 1 and the file that of image 2; at 0
    // both are of image 0.
    const int index = UsesSheetIndex() ? Data.SheetIndex : std::max(0, Data.ImageIndex - 1);
    return index < int(m_images.size()) ? &m_images[size_t(index)].row : nullptr;
}

QString TPrintDataObjectBaseStkListen::GetCurrentImageFile()
{
    if (ImagesDone())
        return {};
    Image &image = m_images[size_t(UsesSheetIndex() ? Data.SheetIndex : Data.ImageIndex)];
    // An unset file has not been tried yet, an empty one was tried without success. The attempt is
    // thus made once for each image.
    if (!image.file) {
        image.file = ProvideDrawing(image.row, m_language);
        if (image.file->isEmpty()) // there is none in the language of the book
            image.file = ProvideDrawing(image.row, GetDbs().GetConfig().GetDataBaseLanguage());
    }
    return *image.file;
}

const TVakRecord *TPrintDataObjectBaseStkListen::GetPartsImageRow() const
{
    // Counts in SortedRows, so splitting or dropping entries does not shift it.
    const int row = Data.PartsImageRow;
    return row >= 0 && row < SortedRows.Count() ? &SortedRows.GetRecord(row) : nullptr;
}

// Footnotes

std::optional<TFootNoteEntry> TPrintDataObjectBaseStkListen::FindNextFootNote()
{
    TPluginApiWrapper *plugins = GetPlugins();
    if (!plugins)
        return {};
    const VersionedKey assembly = GetModuleKey();
    TFootNoteEntry next;
    // Goes on behind the last one collected. Pieces of a split footnote share its item number, so
    // adding one leads to the next footnote even then.
    if (!m_footNotes.empty())
        next = {m_footNotes.back().PluginIndex, m_footNotes.back().ItemIndex + 1, {}};
    const auto isThere = [&] {
        return next.PluginIndex >= 0 && next.ItemIndex < plugins->GetFootNoteCount(next.PluginIndex, assembly);
    };
    // Passes over plugins without further footnotes. If plugin 0 has none and plugin 1 has two,
    // the results are items 0 and 1 of plugin 1, then nothing.
    while (!isThere()) {
        if (++next.PluginIndex >= plugins->GetPluginCount())
            return {};
        next.ItemIndex = 0;
    }
    return next;
}

bool TPrintDataObjectBaseStkListen::FootNotesDone()
{
    // More than a question: it fetches footnotes until the index is covered. The methods below
    // call it before they use m_footNotes. The plugins are asked again at the end of the list, so
    // footnotes they report later are still found.
    while (Data.FootNoteIndex >= int(m_footNotes.size())) {
        const std::optional<TFootNoteEntry> next = FindNextFootNote();
        if (!next)
            return true;
        m_footNotes.push_back(*next);
    }
    return false;
}

int TPrintDataObjectBaseStkListen::GetFootNoteLineCount()
{
    if (FootNotesDone())
        return 0;
    const TFootNoteEntry &note = m_footNotes[size_t(Data.FootNoteIndex)];
    // The plugin gives the lines of the whole footnote, and the range reduces them to those of
    // this piece.
    return note.Lines.Count(GetPlugins()->GetFootNoteRow(note.PluginIndex, GetModuleKey(), note.ItemIndex));
}

void TPrintDataObjectBaseStkListen::SplitFootNote(int lines)
{
    // As with entries, the rest follows as the next item, and FindNextFootNote does not run until
    // that is used up.
    if (!FootNotesDone())
        SplitPiece(m_footNotes, Data.FootNoteIndex, lines, IsSameFootNote);
}

void TPrintDataObjectBaseStkListen::JoinFootNote()
{
    if (!FootNotesDone())
        JoinPieces(m_footNotes, Data.FootNoteIndex, IsSameFootNote);
}

void TPrintDataObjectBaseStkListen::FillFootNoteValues(const PrintFields &fields)
{
    if (FootNotesDone())
        return;
    const TFootNoteEntry &note = m_footNotes[size_t(Data.FootNoteIndex)];
    QString table;
    QString name;
    for (TPrintPropertyTextDataField *field : fields) {
        // Only the plugin that the footnote came from is asked; fields it does not know keep their
        // value.
        if (field->Kind != fkDatabaseField || !SplitBracketedFieldName(field->Value, table, name) ||
            !GetPlugins()->IsPluginField(note.PluginIndex, table, name))
            continue;
        field->DataValue.SetText(
            GetPlugins()->GetFootNoteText(note.PluginIndex, {.assembly = GetModuleKey(),
                                                             .footNote = note.ItemIndex,
                                                             .table = table,
                                                             .field = name,
                                                             .language = GetLanguageCode(field->Language),
                                                             .firstLine = note.Lines.FirstLine,
                                                             .lastLine = note.Lines.LastLine}));
    }
}

// The run

bool TPrintDataObjectBaseStkListen::PageFlowAllows(const TPageDataFlowValue &flow)
{
    // A page is left out if the marker it must avoid holds, or the one it needs does not. With
    // DoOnlyPrintCondition "EndOfModuleEntry" it waits until the entries are done. A condition
    // that names no marker has no effect.
    const std::pair<QLatin1StringView, bool> markers[] = {{"BeginOfModuleEntry"_L1, Data.AtFirstEntry},
                                                          {"EndOfModuleEntry"_L1, EntriesDone()},
                                                          {"BeginOfModuleImages"_L1, NoImageYet()},
                                                          {"EndOfModuleImages"_L1, ImagesDone()}};
    return std::ranges::none_of(markers, [&flow](const auto &marker) {
        return (flow.DoNotPrintCondition == marker.first && marker.second) ||
               (flow.DoOnlyPrintCondition == marker.first && !marker.second);
    });
}

std::unique_ptr<TPrintDataObjectDataStateObject> TPrintDataObjectBaseStkListen::CreateDataState()
{
    auto state = std::make_unique<TPrintDataObjectBaseStkListenDataStateObject>();
    // The position alone is copied, not the lists. Splits made after this remain when the state is
    // restored, and the state fits just the assembly that was loaded.
    state->Data = Data;
    return state;
}

void TPrintDataObjectBaseStkListen::RestoreDataState(const TPrintDataObjectDataStateObject &state)
{
    // The state must come from CreateDataState of this class, as the cast does not check it.
    Data = static_cast<const TPrintDataObjectBaseStkListenDataStateObject &>(state).Data;
}
