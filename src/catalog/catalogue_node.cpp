/*
 * Reads, changes, merges and saves one assembly as a unit of header row, parts list and drawing
 * sheets, where sheets refer to drawings of the pool. Loading reads the header at once and leaves
 * the sheets until they are first needed. From then on the sheets exist twice, as stored and as
 * worked on, and modification checks, merging and saving compare the two. A change of the
 * assembly's key is passed to both lists, while the stored copies keep the old key so that their
 * rows can still be found. Saving runs in one transaction: hold the rows, merge what others saved,
 * settle conflicts, renumber new sheets, then write.
 */
#include "catalog/catalogue_node.h"

#include "catalog/module_hierarchy.h"

#include "base/translation.h"
#include "db/edit_bracket.h"

namespace
{
// Decides which of the two pool accessors below works: GetPoolEntry from 3.6 on, GetPoolDrawing
// before it. Both need a database, which InitEmpty or LoadFromRecord sets.
bool HasPoolEntries(TVakDbsBase &database)
{
    return database.GetConfig().GetDataBaseVersion() >= 3.6;
}
} // namespace

void TKnotenZeichnung::SetAssembly(const VersionedKey &assembly)
{
    SetFieldValue(GetTableName(), u"I_TIFFNAME"_s, assembly.number);
    SetFieldValue(GetTableName(), u"I_VER"_s, assembly.version);
}

void TKnotenZeichnung::SetImage(const VersionedKey &image)
{
    SetFieldValue(GetTableName(), u"I_IMAGES"_s, image.number);
    SetFieldValue(GetTableName(), u"I_PVER"_s, image.version);
}

TPoolEntry &TKnotenZeichnung::GetPoolEntry()
{
    if (!m_database || !HasPoolEntries(*m_database))
        throw CVException(TranslateText(u"TKnotenZeichnung.GetPoolEntry only in Version >= 3.6"_s));
    // The entry is cached, but read again once the sheet names another image than the one it was
    // loaded for. The result of LoadByKey is not looked at, so getting a reference does not prove
    // that the pool has such an entry.
    if (!m_entry || m_entry->GetSavedKey() != GetImage())
        m_entry.emplace().LoadByKey(*m_database, GetImage().Values());
    return *m_entry;
}

TPoolZeichnung *TKnotenZeichnung::GetPoolDrawing()
{
    if (!m_database || HasPoolEntries(*m_database))
        return nullptr;
    if (!m_drawing)
        m_drawing.emplace().LoadByKey(*m_database, GetImage().Values());
    return &*m_drawing;
}

void TKnotenZeichnung::Clear()
{
    TVakDatenSatz::Clear();
    m_entry.reset();
    m_drawing.reset();
}

void TKnotenZeichnung::InitEmpty(TVakDbsBase &database)
{
    TVakDatenSatz::InitEmpty(database);
    m_database = &database;
}

void TKnotenZeichnung::LoadFromRecord(TVakDbsBase &database, const TVakRecord &record, bool takeOverAsOriginal)
{
    TVakDatenSatz::LoadFromRecord(database, record, takeOverAsOriginal);
    m_database = &database;
}

bool TKnotenZeichnung::IsValidKeyValue(const QString &field, const QString &value) const
{
    // Of the key fields just the assembly's number must not be blank; the others, such as the
    // version, may be empty. Fields outside the key are refused.
    return IsKeyField(field) && (field != "I_TIFFNAME"_L1 || !value.trimmed().isEmpty());
}

const TVakDatenSatz *TKnotenZeichnung::RecordOfTable(const QString &table) const
{
    // The cast is needed because looking up the drawing may read and cache it. From database
    // version 3.6 on the result for POOL is null.
    if (table == "POOL"_L1)
        return const_cast<TKnotenZeichnung *>(this)->GetPoolDrawing();
    return TVakDatenSatz::RecordOfTable(table);
}

void TKnotenZeichnungen::Init(TVakDbs &database, const VersionedKey &assembly)
{
    // Just notes whose sheets are meant; the first Load fetches the rows. Reset has to come first,
    // as it puts the key and the loaded mark back to their defaults.
    Reset(database);
    m_assembly = assembly;
    m_loaded = false;
}

void TKnotenZeichnungen::Reset(TVakDbs &database)
{
    // Clear leaves the loaded mark set, so after a bare Reset the list counts as read and empty
    // and Load asks the database nothing. That suits a new assembly. The database is set
    // afterwards because Clear drops the pointer too.
    Clear();
    m_database = &database;
}

void TKnotenZeichnungen::Load()
{
    if (m_loaded)
        return;
    m_loaded = true;
    TVakRecords rows;
    m_database->GetRecords(rows, u"IMAGES"_s, {u"I_TIFFNAME"_s, u"I_VER"_s}, m_assembly.Values());
    rows.SortByFieldKinds({u"I_BLATT"_s}, {feAutomatic});
    for (const TVakRecord &row : rows)
        m_storedSheets.emplace_back().LoadFromRecord(*m_database, row, true);
    // The working copy starts equal to the stored one. From here on edits go to m_sheets, and
    // m_storedSheets keeps what was read, so that Save can tell which sheets were removed.
    m_sheets = m_storedSheets;
}

int TKnotenZeichnungen::Count()
{
    Load();
    return int(m_sheets.size());
}

TKnotenZeichnung &TKnotenZeichnungen::GetDrawing(int index)
{
    Load();
    return m_sheets.at(index);
}

TKnotenZeichnung &TKnotenZeichnungen::AddSheet()
{
    Load();
    // The new number is the highest one plus one, and gaps are not filled: with sheets 1, 2 and 5
    // the new one gets 6. A number that is no integer counts as 0 here. The first sheet of an
    // empty list gets 1.
    int last = 0;
    for (const TKnotenZeichnung &sheet : m_sheets)
        last = std::max(last, sheet.GetRecord().ValueOrEmpty(u"I_BLATT"_s).toInt());
    TKnotenZeichnung &sheet = m_sheets.emplace_back();
    sheet.InitEmpty(*m_database);
    sheet.SetAssembly(m_assembly);
    sheet.SetFieldValue(u"IMAGES"_s, u"I_BLATT"_s, QString::number(last + 1));
    // This mark makes Save insert the sheet instead of updating it, and lets merging and
    // renumbering tell it from loaded sheets.
    sheet.AddFlag(u"New"_s);
    return sheet;
}

void TKnotenZeichnungen::RemoveSheet(int index)
{
    Load();
    m_sheets.erase(m_sheets.begin() + index);
}

void TKnotenZeichnungen::Exchange(int index, int other)
{
    TKnotenZeichnung &first = GetDrawing(index);
    TKnotenZeichnung &second = GetDrawing(other);
    for (const QString &field : first.GetRecord().Names()) {
        // Key fields stay where they are, so both rows keep their identity and saving updates them
        // in place.
        if (first.IsKeyField(field))
            continue;
        const QString value = first.GetRecord().Value(field);
        first.GetRecord().SetValue(field, second.GetRecord().ValueOrEmpty(field));
        second.GetRecord().SetValue(field, value);
    }
}

void TKnotenZeichnungen::SetAssembly(const VersionedKey &assembly)
{
    // Must come before the key changes: a list not yet read has to be fetched under the old key,
    // as the rows are still stored under it. The stored copies are left alone for the same reason.
    Load();
    m_assembly = assembly;
    for (TKnotenZeichnung &sheet : m_sheets)
        sheet.SetAssembly(assembly);
}

bool TKnotenZeichnungen::IsModified() const
{
    // A list that was never read has both vectors empty and so counts as unmodified, without a
    // query.
    return m_sheets.size() != m_storedSheets.size() || std::ranges::any_of(m_sheets, &TKnotenZeichnung::IsModified);
}

QHash<QString, QString> TKnotenZeichnungen::RenumberNewSheets(const VersionedKey &storedAssembly)
{
    QHash<QString, QString> changed;
    if (!m_loaded || std::ranges::none_of(m_sheets, [](const auto &sheet) { return sheet.HasFlag(u"New"_s); }))
        return changed;
    const auto numberOf = [](const TVakRecord &row) { return row.ValueOrEmpty(u"I_BLATT"_s); };
    TVakRecords rows;
    // Example: sheets 1 and 2 were loaded, 3 was added here, and meanwhile somebody else saved a
    // sheet 3. Then others is {3} and last is 3, so the new sheet becomes 4 and the result maps 3
    // to 4. Without a clash the new sheets keep their numbers.
    m_database->GetRecords(rows, u"IMAGES"_s, {u"I_TIFFNAME"_s, u"I_VER"_s}, storedAssembly.Values());
    QSet<QString> others;
    int last = 0;
    for (const TVakRecord &row : rows) {
        others.insert(numberOf(row));
        last = std::max(last, numberOf(row).toInt());
    }
    // Numbers that were loaded here are not foreign. A new sheet may thus reuse the number of one
    // removed here, since Save deletes before it inserts.
    for (const TKnotenZeichnung &sheet : m_storedSheets)
        others.remove(numberOf(sheet.GetOriginalRecord()));
    // Own sheets count as well, so that a fresh number cannot hit another new sheet: with 3 and 4
    // added here and a foreign 3, the 3 becomes 5 and the 4 stays.
    for (const TKnotenZeichnung &sheet : m_sheets)
        last = std::max(last, numberOf(sheet.GetRecord()).toInt());
    for (TKnotenZeichnung &sheet : m_sheets) {
        const QString number = numberOf(sheet.GetRecord());
        if (!sheet.HasFlag(u"New"_s) || !others.contains(number))
            continue;
        changed[number] = QString::number(++last);
        sheet.SetFieldValue(u"IMAGES"_s, u"I_BLATT"_s, changed[number]);
    }
    return changed;
}

QHash<QString, VersionedKey> TKnotenZeichnungen::GetImages()
{
    Load();
    QHash<QString, VersionedKey> images;
    for (const TKnotenZeichnung &sheet : m_sheets)
        images[sheet.GetRecord().ValueOrEmpty(u"I_BLATT"_s)] = sheet.GetImage();
    return images;
}

QStringList TKnotenZeichnungen::MergeOthersChanges(const VersionedKey &storedAssembly, bool keepMine)
{
    // Without changes here there is nothing to bring together, and Save will not write the sheets
    // either.
    if (!m_loaded || !IsModified())
        return {};
    const VersionedKey assembly = m_assembly;
    SetAssembly(storedAssembly); // its new number is no change of the sheets
    // Sheets are matched by the number they were loaded with, which is the one their stored row
    // has.
    const auto numberOf = [](const TKnotenZeichnung &sheet) {
        return sheet.GetOriginalRecord().ValueOrEmpty(u"I_BLATT"_s);
    };
    TVakRecords rows;
    m_database->GetRecords(rows, u"IMAGES"_s, {u"I_TIFFNAME"_s, u"I_VER"_s}, storedAssembly.Values());
    QHash<QString, const TVakRecord *> stored;
    // The map points into rows, and the next one into m_sheets; neither container may be changed
    // while the maps are in use. That is why the result is built in separate vectors and moved in
    // at the end.
    for (const TVakRecord &row : rows)
        stored[row.ValueOrEmpty(u"I_BLATT"_s)] = &row;
    QHash<QString, const TKnotenZeichnung *> mine;
    std::vector<TKnotenZeichnung> added;
    for (const TKnotenZeichnung &sheet : m_sheets) {
        if (sheet.HasFlag(u"New"_s))
            added.push_back(sheet);
        else
            mine[numberOf(sheet)] = &sheet;
    }

    QStringList both;
    for (const TKnotenZeichnung &loaded : m_storedSheets) {
        const TVakRecord *row = stored.value(numberOf(loaded));
        const TKnotenZeichnung *sheet = mine.value(numberOf(loaded));
        // Passes over sheets that cannot be in conflict: those unchanged here, those changed here
        // to just what is stored now, and those removed on both sides.
        if (sheet ? !sheet->IsModified() || (row && sheet->GetRecord().SameValues(*row, {}, true)) : !row)
            continue;
        // Compares the row as it was loaded with the row as it is now, hence what others did. No
        // difference means that the change was made here alone, which is no conflict.
        const QStringList changes =
            row ? loaded.DescribeDifferences(*m_database, *row)
                : QStringList(TranslateWideText(u"!!Der Datensatz wurde inzwischen gelöscht"_s));
        if (!changes.isEmpty())
            both << (TranslateText(u"!!Blatt"_s) + u' ' + numberOf(loaded) + u": "_s + changes.join(u", "_s));
    }
    // Sheets exchange their drawings: half of one order and half of another would lose some.
    std::vector<TKnotenZeichnung> sheets, storedSheets;
    for (const TKnotenZeichnung &loaded : m_storedSheets) {
        const TVakRecord *row = stored.value(numberOf(loaded));
        const TKnotenZeichnung *sheet = mine.value(numberOf(loaded));
        // Without any conflict each sheet is decided by itself, and a removal here counts as a
        // change here. A single conflict makes keepMine decide for all loaded sheets alike.
        const bool isMine = both.isEmpty() ? !sheet || sheet->IsModified() : keepMine;
        if (row)
            storedSheets.emplace_back().LoadFromRecord(*m_database, *row, true);
        // The side that counts has removed the sheet, so it is dropped.
        if (isMine ? !sheet : !row)
            continue;
        // Starting from the stored row makes the present database state the original, so that the
        // later check for foreign changes compares with it; the values from here are then laid
        // over it. If others deleted the row but the sheet is to stay, it is marked as new,
        // because an update would find no row.
        sheets.push_back(row ? storedSheets.back() : *sheet);
        if (!row)
            sheets.back().AddFlag(u"New"_s);
        else if (isMine)
            sheets.back().GetRecord() = sheet->GetRecord();
    }
    // New sheets are kept whichever side counts. Their numbers may clash with foreign ones until
    // RenumberNewSheets has run.
    sheets.insert(sheets.end(), added.begin(), added.end());
    m_sheets = std::move(sheets);
    m_storedSheets = std::move(storedSheets);
    SetAssembly(assembly);
    return both;
}

void TKnotenZeichnungen::Save(QStringList *warnings)
{
    if (!m_loaded || !IsModified())
        return;
    const auto savedSheet = [](const TKnotenZeichnung &sheet) {
        return sheet.GetOriginalRecord().ValueOrEmpty(u"I_BLATT"_s);
    };
    DbTransaction transaction(*m_database);
    QSet<QString> kept;
    for (const TKnotenZeichnung &sheet : m_sheets) {
        if (!sheet.HasFlag(u"New"_s))
            kept.insert(savedSheet(sheet));
    }
    // Removed sheets go first, which frees their numbers for the inserts below. A row that
    // somebody else has already deleted is passed over.
    for (TKnotenZeichnung &sheet : m_storedSheets) {
        if (kept.contains(savedSheet(sheet)) ||
            !m_database->RecordExists(u"IMAGES"_s, sheet.GetKeyFields(),
                                      sheet.GetOriginalRecord().GetValues(sheet.GetKeyFields(), false)))
            continue;
        sheet.RequireUnchanged(*m_database);
        sheet.Delete(*m_database);
    }
    for (TKnotenZeichnung &sheet : m_sheets) {
        if (sheet.HasFlag(u"New"_s)) {
            sheet.Insert(*m_database, warnings);
        } else if (sheet.IsModified()) {
            sheet.RequireUnchanged(*m_database);
            sheet.Update(*m_database, warnings);
        }
    }
    transaction.Commit();
    // Read anew, without the marks of new ones.
    m_loaded = false;
    m_sheets.clear();
    m_storedSheets.clear();
}

TKatalogKnoten &TKatalogKnoten::operator=(const TKatalogKnoten &source)
{
    m_database = source.m_database;
    m_language = source.m_language;
    m_isNew = source.m_isNew;
    m_header = source.m_header;
    m_partsList = source.m_partsList;
    m_sheets = source.m_sheets;
    // The handler captures the object it belongs to, so it has to be bound anew: one taken over
    // from the source would change the source's lists. The copy constructor comes through here
    // too, as does a growing vector of nodes, because the class has no move operations.
    WatchKey();
    return *this;
}

void TKatalogKnoten::Clear()
{
    m_database = nullptr;
    m_isNew = false;
    m_header.Clear();
    m_partsList.Clear();
    m_sheets.Clear();
}

void TKatalogKnoten::InitNew(TVakDbs &database)
{
    Clear();
    m_database = &database;
    m_language = database.GetConfig().GetDataBaseLanguage();
    m_header.InitEmpty(database);
    m_isNew = true;
    WatchKey();
    m_partsList.Reset(database);
    m_sheets.Reset(database);
}

bool TKatalogKnoten::Load(TVakDbs &database, const VersionedKey &assembly, const QString &language)
{
    Clear();
    m_database = &database;
    const bool found = m_header.LoadAssembly(database, assembly);
    const bool isRoot = m_header.IsRootZero() || m_header.IsRootDollar();
    // A root takes the database language even if another one is asked for.
    m_language = language.isEmpty() || isRoot ? database.GetConfig().GetDataBaseLanguage() : language;
    WatchKey();
    m_partsList.Init(database, assembly);
    m_sheets.Init(database, assembly);
    return found;
}

void TKatalogKnoten::WatchKey()
{
    m_header.OnKeyChanged = [this](TVakDatenSatz &, const QString &table, const QString &field, const QString &,
                                   const QString &) {
        if (table != RowTable || (field != "K_VARI"_L1 && field != "K_VER"_L1))
            return;
        // Whichever of the two fields changed, the lists get the whole key. Ways of setting the
        // key that do not fire OnKeyChanged must call SetAssembly on both lists themselves, as
        // Rename does.
        m_partsList.SetAssembly(m_header.GetKey());
        m_sheets.SetAssembly(m_header.GetKey());
    };
}

bool TKatalogKnoten::IsValid()
{
    return m_database && m_header.IsConsistent() && m_partsList.IsValid();
}

VersionedKey TKatalogKnoten::GetKey() const
{
    return m_header.GetKey();
}

std::vector<TKatalogKnoten> TKatalogKnoten::GetChildNodes(bool unique)
{
    std::vector<TKatalogKnoten> nodes;
    QSet<VersionedKey> known;
    for (int i = 0; i < m_partsList.Count(); ++i) {
        const TStueckListenEntry &entry = m_partsList.GetEntry(i);
        // With unique, number and version together count as the same assembly. The entries come
        // from the list in memory, unsaved ones included, but each node is loaded from the
        // database, in its language.
        if (!entry.IsSubAssembly() || (unique && known.contains(entry.GetSubAssembly())))
            continue;
        known.insert(entry.GetSubAssembly());
        nodes.emplace_back().Load(*m_database, entry.GetSubAssembly());
    }
    return nodes;
}

void TKatalogKnoten::Rename(const VersionedKey &assembly)
{
    // These setters do not fire OnKeyChanged, so the lists get the finished key in one step below
    // and do not pass through a mix of new number and old version.
    m_header.SetKVari(assembly.number);
    m_header.SetKVer(assembly.version);
    m_partsList.SetAssembly(assembly);
    m_sheets.SetAssembly(assembly);
}

bool TKatalogKnoten::IsModified() const
{
    return m_header.IsModified() || m_partsList.IsModified() || m_sheets.IsModified();
}

void TKatalogKnoten::CheckEntries(int &refused)
{
    std::optional<QSet<VersionedKey>> above;
    QSet<VersionedKey> knownParts;
    const auto refuse = [](const QString &text, const VersionedKey &key) {
        throw CVException(TranslateText(text).arg(TrimText(key.number + u' ' + key.version)));
    };
    for (int i = 0; i < m_partsList.Count(); ++i) {
        // Set before the checks, so that after an exception the caller knows which entry was
        // refused.
        refused = i;
        const TStueckListenEntry &entry = m_partsList.GetEntry(i);
        const QStringList named = {u"K_MATNR"_s, u"K_MVER"_s, u"K_SACH"_s, u"K_SVER"_s, u"K_ART"_s};
        // Entries that name the same as when they were loaded are not checked, so an old entry
        // with a missing part does not block other work.
        if (!entry.NewInList &&
            entry.GetRecord().GetValues(named, false) == entry.GetOriginalRecord().GetValues(named, false))
            continue;
        const VersionedKey part = entry.GetRecord().GetKey(u"K_MATNR"_s, u"K_MVER"_s);
        if (!part.IsEmpty() && !knownParts.contains(part)) {
            if (!m_database->RecordExists(PartTable, {PartNumber, u"M_VER"_s}, part.Values()))
                refuse(u"!!Das Material \"%1\" gibt es nicht."_s, part);
            knownParts.insert(part);
        }
        const VersionedKey inner = entry.GetSubAssembly();
        // An entry that opens no assembly is still checked if it names this one.
        if (inner.IsEmpty() || (!entry.IsSubAssembly() && inner != GetKey()))
            continue;
        // Determined once, when the first entry needs it. If A contains B and A is now entered in
        // B, the set for B holds A and B, and A is refused. A new assembly lies in no other, so
        // its own key is enough. The saved key finds the stored places; the present key is added
        // because it may differ after a rename.
        if (!above)
            above = IsNew() ? QSet{GetKey()} : GetAssembliesAbove(*m_database, m_header.GetSavedKey()) + QSet{GetKey()};
        if (above->contains(inner))
            refuse(u"!!Die Baugruppe \"%1\" kann nicht in sich selbst liegen."_s, inner);
        // Comes after the check for a loop: a new or renamed assembly that names itself is not
        // stored under that key yet and would otherwise be reported as missing.
        if (!m_database->BaugruppeExists(inner))
            refuse(u"!!Die Baugruppe \"%1\" gibt es nicht."_s, inner);
    }
    refused = -1;
}

QString TKatalogKnoten::GetSheetField() const
{
    const auto levels = m_database->GetConfig().GetStuecklistenDescription();
    const TEbenenDaten *level = levels->GetEbene(m_header.GetKEbene());
    // The setting has the form TABLE.FIELD, of which FIELD is returned. An unknown type of parts
    // list, or a setting without a dot, gives an empty string, and callers then leave the entries
    // alone.
    return level ? level->BlattIndexFeld.section(u'.', 1) : QString();
}

// The entries that were put on them here follow.
void TKatalogKnoten::RenumberNewSheets()
{
    const QHash<QString, QString> changed = m_sheets.RenumberNewSheets(m_header.GetSavedKey());
    const QString field = changed.isEmpty() ? QString() : GetSheetField();
    for (int i = 0; !field.isEmpty() && i < m_partsList.Count(); ++i) {
        TStueckListenEntry &entry = m_partsList.GetEntry(i);
        const QString sheet = entry.GetRecord().ValueOrEmpty(field);
        // Only entries whose sheet was set here mean the new sheet. If the new 3 became 4, an
        // entry stored with 3 means the foreign sheet 3 and must keep its number.
        if (changed.contains(sheet) && entry.IsFieldModified(RowTable, field))
            entry.SetFieldValue(RowTable, field, changed[sheet]);
    }
}

// The entries stay on their drawings, also when another order counts than that in which they were put there.
QStringList TKatalogKnoten::MergeOthersSheets(bool keepMine)
{
    if (!m_sheets.IsModified())
        return {};
    const VersionedKey storedAssembly = m_header.GetSavedKey();
    // Has to be taken before the merge, which replaces the sheets; afterwards nobody could tell
    // which drawing a number set here stood for.
    const QHash<QString, VersionedKey> mine = m_sheets.GetImages();
    const QStringList both = m_sheets.MergeOthersChanges(storedAssembly, keepMine);
    const QString field = GetSheetField();
    if (field.isEmpty())
        return both;
    TKnotenZeichnungen others;
    others.Init(*m_database, storedAssembly);
    const QHash<QString, VersionedKey> stored = others.GetImages();
    const QHash<QString, VersionedKey> now = m_sheets.GetImages();
    if (!m_partsList.IsModified()) { // else it goes on from the stored rows already
        m_partsList.Init(*m_database, storedAssembly);
        m_partsList.SetAssembly(GetKey());
    }
    for (int i = 0; i < m_partsList.Count(); ++i) {
        TStueckListenEntry &entry = m_partsList.GetEntry(i);
        const QString sheet = entry.GetRecord().ValueOrEmpty(field);
        const bool isMine = entry.IsFieldModified(RowTable, field);
        // The drawing the entry was meant to be on: a number set here is read by the sheets as
        // they were here, any other by the stored ones.
        const VersionedKey image = (isMine ? mine : stored).value(sheet);
        if (image.IsEmpty() || now.value(sheet) == image)
            continue;
        // The entry follows its drawing. Example: stored are 1 with A and 2 with B, and the two
        // were exchanged here. An untouched entry on 1 belongs to A, which is now on 2, so it gets
        // 2.
        if (const QString place = now.key(image); !place.isEmpty())
            entry.SetFieldValue(RowTable, field, place);
        else if (isMine && !mine.key(now.value(sheet)).isEmpty()) // it would get the drawing of another sheet
            entry.SetFieldValue(RowTable, field, entry.GetOriginalRecord().ValueOrEmpty(field));
    }
    return both;
}

void TKatalogKnoten::Hold()
{
    const QStringList key = m_header.GetSavedKey().Values();
    // The four fields are two pairs, K_VARI with K_VER and K_SACH with K_SVER, so the key is given
    // twice. It is the saved key, since the stored rows do not know a new one yet.
    HoldRows(*m_database, RowTable, {u"K_VARI"_s, u"K_VER"_s, u"K_SACH"_s, u"K_SVER"_s}, key + key);
}

void TKatalogKnoten::Save(QStringList *warnings, const EOthersChanges::Answer &answer, const QStringList &othersChanges)
{
    SearchIndexEdit edit(*m_database);
    DbTransaction transaction(*m_database);
    // All rows: who renames a part or an assembly changes single ones.
    HoldRows(*m_database, RowTable, {u"K_VARI"_s, u"K_VER"_s}, m_header.GetSavedKey().Values());
    QStringList both = othersChanges;
    if (!IsNew()) {
        // The parts list is merged before the sheets, because MergeOthersSheets corrects sheet
        // numbers in the merged entries.
        both += m_header.MergeOthersChanges(*m_database, answer.keepMine);
        both += m_partsList.MergeOthersChanges(answer.keepMine);
        both += MergeOthersSheets(answer.keepMine);
    } else if (TMaterial &part = m_header.GetMaterial(); part.IsModified()) {
        // A new assembly has no stored rows to merge with, but its part may have been changed by
        // others. The header then takes over the part's key as it is after the merge.
        both += part.MergeOthersChanges(*m_database, answer.keepMine);
        m_header.GetRecord().SetKey(u"K_MATNR"_s, u"K_MVER"_s, part.GetKey());
    }
    // Conflicts of all three are gathered first, so that one answer can cover them, and nothing of
    // the assembly is written before it is there.
    EOthersChanges::RequireAnswer(both, answer);
    if (IsNew())
        m_header.Insert(*m_database, warnings);
    // Needs the merged sheets and must run before either list is saved, as it changes sheet
    // numbers in both.
    RenumberNewSheets();
    // The header last: it moves what still has the old key.
    m_partsList.Save(warnings);
    m_sheets.Save(warnings);
    if (m_header.GetOriginalRecord().GetKey(u"K_MATNR"_s, u"K_MVER"_s) != m_header.GetMaterialKey())
        m_header.UpdateForced(*m_database, warnings); // its places in other assemblies get the part too
    if (m_header.IsModified())
        m_header.Update(*m_database, warnings);
    transaction.Commit();
    edit.End();
    // Cleared after the commit, so that an assembly whose saving failed is still new and is
    // inserted at the next try.
    m_isNew = false;
}
