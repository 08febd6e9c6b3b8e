/*
 * Keeps the drawings of the pool with their hotspots: drawings are rows of POOL, hotspots rows of
 * LINKS, and rows of IMAGES are the sheets that show a drawing. A TPoolEntry holds the drawings
 * that share number and version, and each TPoolZeichnung holds a THotSpotListe. Drawings and
 * hotspots are read on first access, under the key that was stored, not one edited since. Saving
 * goes down from entry to drawing to hotspots, each level with its own DbTransaction inside that
 * of the level above. The list remembers two keys, the stored and the coming one, so that after a
 * change of key the old rows are still found.
 */
#include "catalog/drawing_pool.h"

#include "base/file_system.h"
#include "base/merge.h"
#include "base/number_date_text.h"
#include "base/path_map.h"
#include "base/translation.h"
#include "catalog/references.h"

#include <set>

namespace
{
// The fields by which a sheet names its drawing. Language and usage are not among them, so a sheet
// means all files of that number and version.
const QStringList SheetDrawingFields = {u"I_IMAGES"_s, u"I_PVER"_s};

// Decides whether the key of a hotspot has two fields or four. HotspotFields and HotspotValues
// both ask here, so that their lists stay equally long.
bool HasLanguageFiles(TVakDbsBase &database)
{
    return database.GetConfig().GetDataBaseVersion() >= 3.6;
}

QStringList HotspotFields(TVakDbsBase &database)
{
    QStringList fields = {u"L_IMAGES"_s, u"L_VER"_s};
    if (HasLanguageFiles(database))
        fields << u"L_SPRACH"_s << u"L_USAGE"_s;
    return fields;
}

// In the order of HotspotFields, since the two lists are paired by position.
QStringList HotspotValues(TVakDbsBase &database, const DrawingFileKey &key)
{
    QStringList values = key.image.Values();
    if (HasLanguageFiles(database))
        values << key.language << key.usage;
    return values;
}

// Needs at least as many values as fields.
TVakRecord ToRecord(const QStringList &fields, const QStringList &values)
{
    TVakRecord record;
    for (qsizetype i = 0; i < fields.size(); ++i)
        record.SetValue(fields[i], values[i]);
    return record;
}

// The frame around a hotspot only makes sense as a whole.
const QStringList PlaceFields = {u"L_KOORD_L"_s, u"L_KOORD_O"_s, u"L_KOORD_R"_s, u"L_KOORD_U"_s};
// No field of LINKS, only a name under which the four coordinates are merged as one value: left
// 10, top 20, right 109 and bottom 59 become "10 20 109 59". Two moves of one hotspot can so never
// be mixed into a frame that nobody drew.
const QString PlaceName = u"Place"_s;

// By their numbers, which stay while they are in the list. New ones have none that others know.
using HotspotRows = QMap<QString, QMap<QString, QString>>;
HotspotRows RowsByNumber(const std::vector<THotSpot> &hotspots)
{
    HotspotRows rows;
    for (const THotSpot &hotspot : hotspots) {
        const QString number = hotspot.GetOriginalRecord().ValueOrEmpty(u"L_LFDNR"_s);
        // The count of rows so far keeps the names of new hotspots apart: with three rows present
        // the next one is "New" with a 3, the one after it "New" with a 4.
        QMap<QString, QString> &row = rows[number.isEmpty() ? u"New"_s + IntToStr5(int(rows.size())) : number];
        for (const QString &field : hotspot.GetRecord().Names()) {
            // Key fields are left out because Add and SetLfdNr set them again after the merge, the
            // coordinates because they follow as one value.
            if (!hotspot.IsKeyField(field) && field != "T_STAMP"_L1 && !PlaceFields.contains(field))
                row[field] = hotspot.GetRecord().Value(field);
        }
        row[PlaceName] = hotspot.GetRecord().GetValues(PlaceFields, false).join(u' ');
    }
    return rows;
}

// The reverse of RowsByNumber, on a copy because the place is taken out. Splitting keeps empty
// parts, so "10  109 59" still gives four values, the second one empty, and each coordinate meets
// its field.
TVakRecord ToHotspotRecord(QMap<QString, QString> row)
{
    const QStringList place = row.take(PlaceName).split(u' ');
    return ToRecord(row.keys() + PlaceFields, row.values() + place);
}

// What others have made of one, as MergeChanges names it.
QString DescribeHotspot(TVakDbs &database, const QString &name, const HotspotRows &loaded, const HotspotRows &stored)
{
    const QString text = u"L_TEXT"_s;
    // The name is the number of the hotspot, followed by a tab and the field if only one field is
    // concerned. Without a field the text stands for the whole hotspot.
    const QString number = name.section(u'\t', 0, 0);
    const QString hotspot = u"Hotspot \""_s + loaded[number][text] + u"\": "_s;
    if (!stored.contains(number))
        return hotspot + TranslateWideText(u"!!Der Datensatz wurde inzwischen gelöscht"_s);
    const QString field = name.contains(u'\t') ? name.section(u'\t', 1) : text;
    const QString caption = field == PlaceName ? TranslateText(u"!!Position"_s)
                                               : database.GetConfig().GetFieldDisplayName(u"LINKS"_s, field);
    return hotspot + caption + u" \""_s + stored[number][field] + u'"';
}

TVakRecord SheetDrawing(const VersionedKey &image)
{
    return ToRecord(SheetDrawingFields, image.Values());
}
} // namespace

// One shared set of functions, handed out by reference so that they can be replaced. Until then no
// hotspots are read from drawings, and importing just writes the file into the pool.
DrawingServices &GetDrawingServices()
{
    static DrawingServices services = {
        .readHotspots = [](TVakDbs &, const QString &, T2DStringArray &) { return false; },
        .importFile =
            [](TVakDbs &database, const QString &fileName, const VersionedKey &image, const QString &language,
               const QString &usage, QStringList &messages) {
                return database.WritePoolImageFromFile(image, &messages, fileName, usage, language);
            }};
    return services;
}

// Zero is accepted, a negative number raises CVException.
void THotSpot::SetLfdNr(int number)
{
    if (number < 0)
        throw CVException(TranslateText(u"!!Ungültige L_LFDNR"_s));
    GetRecord().SetValue(u"L_LFDNR"_s, IntToStr5(number));
}

// Where language and usage are not part of the hotspot's key, those of the drawing are dropped.
void THotSpot::SetDrawing(const DrawingFileKey &key)
{
    GetRecord().SetKey(u"L_IMAGES"_s, u"L_VER"_s, key.image);
    if (IsKeyField(u"L_SPRACH"_s) && IsKeyField(u"L_USAGE"_s)) {
        GetRecord().SetValue(u"L_SPRACH"_s, key.language);
        GetRecord().SetValue(u"L_USAGE"_s, key.usage);
    }
}

// QRect counts its last pixel as inside: a place at 10, 20 that is 100 wide and 40 high is stored
// with 109 on the right and 59 at the bottom.
void THotSpot::SetPlace(const QRect &place)
{
    SetIntegerValue(u"L_KOORD_L"_s, place.left());
    SetIntegerValue(u"L_KOORD_O"_s, place.top());
    SetIntegerValue(u"L_KOORD_R"_s, place.right());
    SetIntegerValue(u"L_KOORD_U"_s, place.bottom());
}

// Forgets hotspots and changes; the next access reads those of the new key. The list is reset
// before the key is copied, so the key must not be a reference to a member of this same list.
void THotSpotListe::SetKeys(TVakDbs &database, const DrawingFileKey &key)
{
    *this = {};
    m_database = &database;
    m_key = m_storedKey = key;
    m_loaded = false;
}

int THotSpotListe::Count()
{
    Load();
    return int(m_hotspots.size());
}

// The reference holds only until hotspots are added or removed. An index outside the list raises
// std::out_of_range.
THotSpot &THotSpotListe::GetHotSpot(int index)
{
    Load();
    return m_hotspots.at(index);
}

// Reads once, and not at all without a database. Methods that work on the hotspots call this
// first, as otherwise they would take an unread list for an empty one.
void THotSpotListe::Load()
{
    if (m_loaded || !m_database)
        return;
    m_loaded = true;
    TVakRecords rows;
    m_database->GetRecords(rows, u"LINKS"_s, HotspotFields(*m_database), HotspotValues(*m_database, m_key));
    rows.SortByFields({u"L_LFDNR"_s});
    for (const TVakRecord &row : rows)
        m_hotspots.emplace_back().LoadFromRecord(*m_database, row, true);
    // Has to come before the hotspots become their own originals, because RowsByNumber takes the
    // number from the original record.
    Renumber();
    for (THotSpot &hotspot : m_hotspots)
        hotspot.TakeOverAsOriginal(); // other numbers are no reason to write them
    // The common starting point for MergeOthersChanges, and for RemoveBlank the proof of what was
    // blank already.
    m_loadedHotspots = m_hotspots;
}

// The numbers are assigned in one go and return by position, so the order of the hotspots stays.
void THotSpotListe::Renumber()
{
    TIntList numbers;
    for (const THotSpot &hotspot : m_hotspots)
        numbers << hotspot.GetLfdNr();
    AssignSequenceNumbers(numbers, false);
    for (size_t i = 0; i < m_hotspots.size(); ++i)
        m_hotspots[i].SetLfdNr(numbers[i]);
}

void THotSpotListe::Add(const THotSpot &hotspot)
{
    Load();
    m_hotspots.push_back(hotspot);
    m_hotspots.back().SetDrawing(m_key);
    // One more than the hotspot before it: after 7 comes 8, and the first of a list gets 1.
    m_hotspots.back().SetLfdNr(m_hotspots.size() > 1 ? m_hotspots[m_hotspots.size() - 2].GetLfdNr() + 1 : 1);
    m_modified = true;
}

// The others keep their numbers, so 1, 2, 3 without the second is 1, 3: the merge recognizes
// hotspots by them. The index must be a valid one.
void THotSpotListe::Remove(int index)
{
    Load();
    m_hotspots.erase(m_hotspots.begin() + index);
    m_modified = true;
}

void THotSpotListe::SetDrawing(const DrawingFileKey &key)
{
    // Before the key changes, since Load looks under m_key and would find nothing under one that
    // is not stored yet. The stored key stays, for Save to delete the old rows.
    Load();
    m_key = key;
    for (THotSpot &hotspot : m_hotspots)
        hotspot.SetDrawing(key);
}

// For rows that have already moved in the database. An unread list only needs the key and will
// find them there.
void THotSpotListe::TakeOverMovedKey(const DrawingFileKey &key)
{
    if (m_loaded)
        SetDrawing(key);
    m_key = m_storedKey = key;
}

// Counts as loaded, or the next access would bring back the stored rows, and as modified, so that
// the emptiness gets saved.
void THotSpotListe::MakeEmpty()
{
    m_hotspots.clear();
    m_loaded = true;
    m_modified = true;
}

// Replaces all hotspots, in memory only. If the drawing cannot be read, the list stays empty and
// modified.
bool THotSpotListe::BuildFromDrawing(const QString &fileName)
{
    MakeEmpty();
    T2DStringArray links;
    // One column for each of the eight fields below.
    links.SetColCount(8);
    if (!GetDrawingServices().readHotspots(*m_database, fileName, links))
        return false;
    // The columns of THotSpotLinksArray; the second and third only have a place since hotspots know their language.
    const QStringList fields = {u"L_TEXT"_s,    u"L_TEXTVER"_s, u"L_EXTINFO"_s, u"L_ART"_s,
                                u"L_KOORD_L"_s, u"L_KOORD_O"_s, u"L_KOORD_R"_s, u"L_KOORD_U"_s};
    for (int row = 0; row < links.RowCount(); ++row) {
        const QString text = links.GetCell(0, row).trimmed();
        if (text.isEmpty())
            continue;
        TVakRecord record;
        for (int column = 0; column < fields.size(); ++column) {
            if (HasLanguageFiles(*m_database) || (column != 1 && column != 2))
                record.SetValue(fields[column], column == 0 ? text : links.GetCell(column, row));
        }
        THotSpot hotspot;
        hotspot.LoadFromRecord(*m_database, record, false);
        Add(hotspot);
    }
    return true;
}

QStringList THotSpotListe::MergeOthersChanges(bool keepMine)
{
    if (!IsModified()) {
        // The key is copied first because SetKeys resets the list that owns it.
        if (m_database) // another number of the drawing writes them, too
            SetKeys(*m_database, DrawingFileKey(m_storedKey));
        return {};
    }
    // A second list reads what is stored now, while this one still has what was loaded and what
    // was changed here.
    THotSpotListe stored;
    stored.SetKeys(*m_database, m_storedKey);
    stored.Load();
    const HotspotRows theirs = RowsByNumber(stored.m_hotspots);
    QStringList both;
    const HotspotRows loaded = RowsByNumber(m_loadedHotspots);
    const HotspotRows merged = MergeChanges(loaded, RowsByNumber(m_hotspots), theirs, keepMine, both);
    m_hotspots.clear();
    for (const auto &[number, row] : merged.asKeyValueRange()) {
        THotSpot hotspot;
        hotspot.LoadFromRecord(*m_database, ToHotspotRecord(row), false);
        Add(hotspot);
        // Known hotspots get their number back; the "New" names are no integers and keep the one
        // from Add. As digits sort before letters, new ones come last and count on from the last
        // known number.
        if (IsIntegerText(number))
            m_hotspots.back().SetLfdNr(number.toInt());
    }
    for (QString &name : both)
        name = DescribeHotspot(*m_database, name, loaded, theirs);
    return both;
}

// Hotspots that were blank when loaded stay, so nobody is warned about old data. If number 2 was
// stored blank and number 5 has lost its text since, only 5 goes.
void THotSpotListe::RemoveBlank(QStringList &warnings)
{
    std::set<int> stored;
    const auto isBlank = [](const THotSpot &hotspot) {
        return hotspot.GetRecord().ValueOrEmpty(u"L_TEXT"_s).trimmed().isEmpty();
    };
    for (const THotSpot &hotspot : m_loadedHotspots) {
        if (isBlank(hotspot))
            stored.insert(hotspot.GetLfdNr());
    }
    const auto removed = std::erase_if(
        m_hotspots, [&](const THotSpot &hotspot) { return isBlank(hotspot) && !stored.contains(hotspot.GetLfdNr()); });
    if (removed == 0)
        return;
    m_modified = true;
    warnings
        << TranslateText(u"!!Zeichnung \"%1\": Hotspots ohne Text wurden nicht gespeichert."_s).arg(m_key.image.number);
}

void THotSpotListe::Save(QStringList *warnings)
{
    // Without this, a list that was never read would delete its rows and insert none.
    Load();
    DbTransaction transaction(*m_database);
    DeleteFromDatabase();
    for (THotSpot &hotspot : m_hotspots)
        hotspot.Insert(*m_database, warnings);
    transaction.Commit();
    m_storedKey = m_key;
    m_modified = false;
}

// Under the stored key, as that is where the rows lie even if the drawing has been given another
// one.
void THotSpotListe::DeleteFromDatabase()
{
    if (m_database)
        m_database->DeleteRecordsWithTexts(u"LINKS"_s, HotspotFields(*m_database),
                                           HotspotValues(*m_database, m_storedKey));
}

DrawingFileKey TPoolZeichnung::GetKey() const
{
    const TVakRecord &record = GetRecord();
    return {record.GetKey(u"P_IMAGES"_s, u"P_VER"_s), record.ValueOrEmpty(u"P_SPRACH"_s),
            record.ValueOrEmpty(u"P_USAGE"_s)};
}

void TPoolZeichnung::SetImage(const VersionedKey &image)
{
    SetFieldValue(GetTableName(), u"P_IMAGES"_s, image.number);
    SetFieldValue(GetTableName(), u"P_VER"_s, image.version);
}

void TPoolZeichnung::Clear()
{
    TVakDatenSatz::Clear();
    m_hotspots = {};
}

void TPoolZeichnung::InitEmpty(TVakDbsBase &database)
{
    TVakDatenSatz::InitEmpty(database);
    m_hotspots.SetKeys(static_cast<TVakDbs &>(database), {});
    // Otherwise the first access would search for hotspots under the empty key.
    m_hotspots.MakeEmpty();
}

// The record comes first because the key of the hotspots is taken from it.
void TPoolZeichnung::LoadFromRecord(TVakDbsBase &database, const TVakRecord &record, bool takeOverAsOriginal)
{
    TVakDatenSatz::LoadFromRecord(database, record, takeOverAsOriginal);
    m_hotspots.SetKeys(static_cast<TVakDbs &>(database), GetKey());
}

void TPoolZeichnung::Insert(TVakDbsBase &database, QStringList *warnings)
{
    DbTransaction transaction(database);
    TVakDatenSatz::Insert(database, warnings);
    m_hotspots.SetDrawing(GetKey());
    m_hotspots.Save(warnings);
    transaction.Commit();
}

// Unchanged hotspots are not written again; when only the key changes, UpdateReferences moves
// their rows.
void TPoolZeichnung::Update(TVakDbsBase &database, QStringList *warnings)
{
    DbTransaction transaction(database);
    // Made of the old hotspots.
    if (m_hotspots.IsModified() && GetRecord().HasField(u"P_WEBINFO"_s))
        GetRecord().SetValue(u"P_WEBINFO"_s, {});
    TVakDatenSatz::Update(database, warnings);
    if (m_hotspots.IsModified())
        m_hotspots.Save(warnings);
    transaction.Commit();
}

QStringList TPoolZeichnung::MergeOthersChanges(TVakDbsBase &database, bool keepMine)
{
    return TVakDatenSatz::MergeOthersChanges(database, keepMine) + m_hotspots.MergeOthersChanges(keepMine);
}

void TPoolZeichnung::UpdateReferences(TVakDbsBase &database)
{
    const VersionedKey oldImage = GetOriginalRecord().GetKey(u"P_IMAGES"_s, u"P_VER"_s);
    const DrawingFileKey oldKey{oldImage, GetOriginalRecord().ValueOrEmpty(u"P_SPRACH"_s),
                                GetOriginalRecord().ValueOrEmpty(u"P_USAGE"_s)};
    // Compared with language and usage, so a change of these alone moves the hotspots, too.
    if (oldKey == GetKey())
        return;
    const QStringList fields = HotspotFields(database);
    database.UpdateRecord(u"LINKS"_s, fields, HotspotValues(database, oldKey),
                          ToRecord(fields, HotspotValues(database, GetKey())), nullptr);
    // Sheets know only number and version. Where they do not follow the single file,
    // TPoolEntry::UpdateReferences moves them with the whole entry.
    if (!HasLanguageAndUsage())
        database.UpdateRecord(u"IMAGES"_s, SheetDrawingFields, oldImage.Values(), SheetDrawing(GetKey().image),
                              nullptr);
    m_hotspots.TakeOverMovedKey(GetKey());
}

void TPoolZeichnung::DeleteReferences(TVakDbsBase &)
{
    m_hotspots.DeleteFromDatabase();
}

bool TPoolZeichnung::IsReferenced(TVakDbsBase &database) const
{
    return database.RecordExists(u"IMAGES"_s, SheetDrawingFields,
                                 GetOriginalRecord().GetKey(u"P_IMAGES"_s, u"P_VER"_s).Values());
}

// Only key fields can be valid here, and of these only the number must not be blank; version,
// language and usage may be.
bool TPoolZeichnung::IsValidKeyValue(const QString &field, const QString &value) const
{
    return IsKeyField(field) && (field != "P_IMAGES"_L1 || !value.trimmed().isEmpty());
}

bool TPoolZeichnung::IsValidLanguageCode(TVakDbsBase &database, const QString &code) const
{
    return code.isEmpty() || TVakDatenSatz::IsValidLanguageCode(database, code);
}

// Writes the hotspots at once, without waiting for Update. An empty file name imports nothing and
// removes all hotspots. On failure it returns without Commit, with the reason in the messages as
// far as it is known.
bool TPoolZeichnung::ImportFile(TVakDbs &database, const QString &fileName, QStringList &messages)
{
    if (!fileName.isEmpty() && !IsExistingFile(fileName)) {
        messages << WideFormatText(TranslateText(u"!!Kann Datei %s nicht finden"_s), {PathMap::ToNative(fileName)});
        return false;
    }
    DbTransaction transaction(database);
    THotSpotListe before = m_hotspots;
    const DrawingFileKey key = GetKey();
    if (!fileName.isEmpty() &&
        !GetDrawingServices().importFile(database, fileName, key.image, key.language, key.usage, messages))
        return false;
    if (fileName.isEmpty())
        m_hotspots.MakeEmpty();
    else
        m_hotspots.BuildFromDrawing(fileName);
    // If saving or committing raises, the list gets back the hotspots from before; only after
    // Commit may it keep the new ones.
    auto restore = qScopeGuard([&] { m_hotspots = std::move(before); });
    m_hotspots.Save(nullptr);
    transaction.Commit();
    restore.dismiss();
    return true;
}

// Unread and empty are different states: only the first makes this read. It looks under the saved
// key, so the files are found even when the entry has been renumbered but not yet stored.
std::vector<TPoolZeichnung> &TPoolEntry::GetDrawings()
{
    if (!m_drawings) {
        m_drawings.emplace();
        TVakRecords rows;
        if (m_database)
            m_database->GetRecordsWithoutBlobs(rows, u"POOL"_s, {u"P_IMAGES"_s, u"P_VER"_s}, GetSavedKey().Values(),
                                               false);
        for (const TVakRecord &row : rows)
            m_drawings->emplace_back().LoadFromRecord(*m_database, row, true);
    }
    return *m_drawings;
}

// A sheet counts if its assembly has a row in which it is both the assembly and the part: for
// I_TIFFNAME "A1" with version "0" that is the row A1, 0, A1, 0. One such sheet is enough.
bool TPoolEntry::IsUsedByAssembly(TVakDbsBase &database) const
{
    TVakRecords sheets;
    database.GetRecords(sheets, u"IMAGES"_s, SheetDrawingFields, GetSavedKey().Values());
    return std::ranges::any_of(sheets, [&](const TVakRecord &sheet) {
        const QStringList assembly = sheet.GetKey(u"I_TIFFNAME"_s, u"I_VER"_s).Values();
        return database.RecordExists(RowTable, {u"K_VARI"_s, u"K_VER"_s, u"K_SACH"_s, u"K_SVER"_s},
                                     assembly + assembly);
    });
}

void TPoolEntry::Clear()
{
    TVakDatenSatz::Clear();
    m_drawings.reset();
}

void TPoolEntry::InitEmpty(TVakDbsBase &database)
{
    TVakDatenSatz::InitEmpty(database);
    m_database = &database;
    // A new entry has no files, so GetDrawings need not look for any.
    m_drawings.emplace();
}

void TPoolEntry::LoadFromRecord(TVakDbsBase &database, const TVakRecord &record, bool takeOverAsOriginal)
{
    TVakDatenSatz::LoadFromRecord(database, record, takeOverAsOriginal);
    m_database = &database;
}

void TPoolEntry::Insert(TVakDbsBase &database, QStringList *warnings)
{
    DbTransaction transaction(database);
    TVakDatenSatz::Insert(database, warnings);
    for (TPoolZeichnung &drawing : GetDrawings()) {
        drawing.SetImage(GetKey());
        drawing.Insert(database, warnings);
    }
    transaction.Commit();
}

void TPoolEntry::Update(TVakDbsBase &database, QStringList *warnings)
{
    DbTransaction transaction(database);
    // Before the entry itself, while the saved key is still the one under which the drawings lie.
    for (TPoolZeichnung &drawing : GetDrawings()) {
        drawing.SetImage(GetKey());
        // Without an original number the drawing was never stored, so there is no row to update.
        if (drawing.GetOriginalRecord().ValueOrEmpty(u"P_IMAGES"_s).isEmpty())
            drawing.Insert(database, warnings);
        else if (drawing.IsModified())
            drawing.Update(database, warnings);
    }
    TVakDatenSatz::Update(database, warnings);
    transaction.Commit();
}

void TPoolEntry::Delete(TVakDbsBase &database)
{
    DbTransaction transaction(database);
    // Each drawing is deleted on its own, so that its hotspots go with it.
    for (TPoolZeichnung &drawing : GetDrawings())
        drawing.Delete(database);
    TVakDatenSatz::Delete(database);
    transaction.Commit();
    // Only after Commit: if deleting fails, the entry still has its drawings.
    m_drawings->clear();
}

bool TPoolEntry::IsReferenced(TVakDbsBase &database) const
{
    return database.RecordExists(u"IMAGES"_s, SheetDrawingFields, GetSavedKey().Values());
}

// Matches and replaces number and version only, so each file keeps its language and usage.
void TPoolEntry::UpdateReferences(TVakDbsBase &database)
{
    if (GetSavedKey() == GetKey())
        return;
    database.UpdateRecord(u"IMAGES"_s, SheetDrawingFields, GetSavedKey().Values(), SheetDrawing(GetKey()), nullptr);
    // Files that somebody else has added since these were read.
    for (const auto &[table, fields] : {std::pair(u"POOL"_s, QStringList{u"P_IMAGES"_s, u"P_VER"_s}),
                                        std::pair(u"LINKS"_s, QStringList{u"L_IMAGES"_s, u"L_VER"_s})})
        database.UpdateRecord(table, fields, GetSavedKey().Values(), ToRecord(fields, GetKey().Values()), nullptr);
    MoveDrawingReferences(database, GetSavedKey(), GetKey());
}

// All sheets or none: a single one whose assembly is in use keeps the others as well.
void TPoolEntry::DeleteReferences(TVakDbsBase &database)
{
    if (!IsUsedByAssembly(database))
        database.DeleteRecordsWithTexts(u"IMAGES"_s, SheetDrawingFields, GetSavedKey().Values());
}
